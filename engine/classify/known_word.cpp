/*
 * Judges words by the lexicons together with their capitals, so that a caller can tell whether a
 * change would lose a word. LosesWord compares two readings through IsKnownWord, which adds a
 * check of case to the lexicons' answer; StandsAmongKnownWords looks at the flags of the
 * neighbours instead.
 */
#include "engine/classify/known_word.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/word.h"
#include "engine/classify/word_list.h"

namespace dorvane {
namespace {

// Vietnamese: "MụC" is how "MỤC" reads.
bool MayBeCapital(char character) {
  return IsCapital(character) || CharIsOfBothCases(static_cast<uint8_t>(character));
}

// "JavaScript" has a capital within, as both its parts are words.
bool HasUsualCase(std::string_view text) {
  constexpr size_t kShortestPart = 2;
  const auto is_small = [](char character) { return !MayBeCapital(character); };
  // Also returns for an empty text, so what follows has a first character and at least one capital
  // to find.
  if (std::ranges::none_of(text, IsCapital) || std::ranges::none_of(text, is_small)) return true;
  // Lexicons know "II" and "ix", but nobody prints "Ii" or "Ix".
  if (text[0] == 'I' && text.find_first_not_of("Iivx") == text.npos) return false;
  size_t last = text.size() - 1;
  while (!IsCapital(text[last])) --last;
  if (last == 0) return true;
  // "passWord" splits at 4 into "pass" and "Word"; "worD" fails, as the split leaves a single
  // letter behind it.
  return last >= kShortestPart && text.size() - last >= kShortestPart &&
         IsKnownWord(text.substr(0, last)) && LexiconsAcceptString(text.substr(last));
}

}  // namespace

bool IsKnownWord(std::string_view text) {
  return std::ranges::none_of(text, IsFigure) && LexiconsAcceptString(text) &&
         (HasUsualCase(text) || WordListHas(text));
}

bool LosesWord(std::string_view read, std::string_view meant) {
  return read.size() > 1 && !std::ranges::all_of(meant, IsFigure) && !IsKnownWord(meant) &&
         IsKnownWord(read);
}

bool StandsAmongKnownWords(const WordChunk& word) {
  int known = 0;
  for (const WordChunk* other : {word.previous, word.next}) {
    if (other == nullptr) continue;
    const bool is_known = (other->flags & (kMatchedLexicon | kFitsPattern)) == kMatchedLexicon;
    // An unknown neighbour that begins with a small letter settles it; other unknown ones merely
    // don't count.
    if (!is_known && FirstReadingIs(other->letters, kSmallLetter)) return false;
    known += is_known;
  }
  return known > 0;
}

}  // namespace dorvane
