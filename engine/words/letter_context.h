// Letters that look the same, told apart by those beside them: 0 and O in "10:02", l, I and 1 in
// "lista_01.png", 5 and S in "S52". These rules have the last word, after all passes.
#ifndef DORVANE_ENGINE_WORDS_LETTER_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_LETTER_CONTEXT_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words that no lexicon knows. Readings that were clear stay.
void SettleLookAlikes(WordChunk& word);

// Tells a 0 that stands by itself from the word "O" of many languages.
void SettleLoneZero(WordChunk& word);

// Comments of programs start with "//", which lexicons take for "II", and "yes / no" has an I for
// them.
void SettleSlashes(WordChunk& word);

// What looks like an E, a C or a 6 behind an amount may be its currency: "12,50 €".
void SettleEuroSigns(WordChunk& word);

// In front of an amount it may look like an E, a C or a t.
void SettlePoundSigns(WordChunk& word);

// In small print "1,150.00" may read "1.150.00", but its comma reaches lower than its point.
void SettleMarksOfNumbers(WordChunk& word);

// A bar reaches below the capitals beside it. In "I. INTRODUCTION" nothing does.
void SettleBarsAmongCapitals(WordChunk& word);

// In tight print they touch, and were cut into "wvvw.example.com".
void JoinWsOfAddresses(WordChunk& word);

// Within a sentence "la" is more likely than "Ia" and "in" than "In", where the language has both.
void SettleFirstStroke(WordChunk& word);

// Dictionaries number what a word means, as in "leap n. 1. a jump", and "34 (1)" is an issue.
void SettleLoneOne(WordChunk& word);

// Small italics lose the arms of an f, so that "of" reads "o|" or "o/". For a word that no lexicon
// knows.
void SettleWornF(WordChunk& word);

// In "Part III, page 2" the lexicon knows "Ill", which only a sentence starts with.
void SettleRomanThree(WordChunk& word);

// Whether a name from `first` to `last` ends in a 1, as "file1" does, and not in an l: it reads so
// first, isn't the plain bar that a 1 is in no font, and no lexicon knows the word with an l.
bool EndsInOne(const Letter& first, const Letter& last);

// The next line may go on with the sentence, when this one is gone already.
void NoteFinishedLine(const TextLineRec& line);

void LetterContextReset();  // before and after each run

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_LETTER_CONTEXT_H_
