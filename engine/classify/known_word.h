// What holds for all who speak when a word has been read: none of them turns a word that a lexicon
// knows into one that none knows.
#ifndef DORVANE_ENGINE_CLASSIFY_KNOWN_WORD_H_
#define DORVANE_ENGINE_CLASSIFY_KNOWN_WORD_H_

#include <string_view>

namespace dorvane {

struct WordChunk;

// In this case, too: "word", "Word", "WORD" and "passWord", but not "worD".
bool IsKnownWord(std::string_view text);

// Numbers are in no lexicon, but no less than words; and single letters stand for anything, as in
// "l'aria".
bool LosesWord(std::string_view read, std::string_view meant);

// Whether the words beside it were found in a lexicon, but for names and numbers: then it's in a
// language that they know, and no "ont" or "même" quoted from another.
bool StandsAmongKnownWords(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_KNOWN_WORD_H_
