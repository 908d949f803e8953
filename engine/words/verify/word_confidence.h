// What a word's readings are worth in the end: the confidence network weighs each letter with the
// features of its word.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_WORD_CONFIDENCE_H_
#define DORVANE_ENGINE_WORDS_VERIFY_WORD_CONFIDENCE_H_

#include "engine/classify/neural_net.h"
#include "engine/classify/word.h"

namespace dorvane {

// No lexicon knows which number is right, so a figure stays doubtful that looks nearly as much like
// something else. To be asked as long as its other readings are there.
void DoubtFigures(const WordChunk& word);

void LineConfidenceRescore(TextLineRec& line);

// Marks suspect letters and answers whether there are any. Only a suspect word gets the new
// confidences.
bool WordConfidenceCheck(WordChunk& word);

// Called with every letter that the network weighs and with what the network sees of it, so that
// networks can be trained. Null otherwise.
using ConfidenceWitness = void (*)(const Letter& letter, const NnValues& inputs);
void SetConfidenceWitness(ConfidenceWitness witness);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_WORD_CONFIDENCE_H_
