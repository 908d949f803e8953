// The letters of the page whose ink was kept, and those among them that prove how the page prints
// their kind, as they stand in known words.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PROVEN_LETTERS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PROVEN_LETTERS_H_

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/letter_shade.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

struct PageLetter {
  char Reading() const { return meant != 0 ? meant : word->text[place]; }

  // Of one slant and about as large, but not of words that read the same: one that was misread
  // would prove itself.
  bool MayCompareWith(const PageLetter& other) const {
    const int reach = std::max(height / 6, 2);
    // Both are one question: processors guess the answer to each, and here they are often wrong.
    const bool is_higher_or_lower = std::abs(other.height - height) > reach;
    const bool is_wider_or_narrower = std::abs(other.width - width) > reach;
    return !(is_higher_or_lower | is_wider_or_narrower) &&
           other.word->is_italic == word->is_italic && other.text != text;
  }

  const PageWord* word;
  std::string_view text;  // that it stands in
  size_t place;           // in its word
  const LetterShade* shade;
  int32_t width, height;
  char meant = 0;  // where its word proves it as another
};

EngineVector<PageLetter> LettersOf(const PageWords& page, const PageWord& word, const PageRun& run);
EngineVector<PageLetter> ProvenLettersOf(const PageWords& page);

// Letters that are read well differ less from the nearest one of their kind.
inline constexpr float kOddLetter = 0.03f;

// How little a character looks like the proven letters of its kind: 0 where there are none, 1 if
// none of these is about as large, and for marks within a word. Looks no further once it isn't odd.
float OddnessOf(const PageWords& page, const PageWord& word, size_t place,
                const EngineVector<PageLetter>& proven);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PROVEN_LETTERS_H_
