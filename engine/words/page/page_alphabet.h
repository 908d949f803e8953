// How the page prints its letters, told by those in known words: made once, when its digits are
// settled, and asked by all who compare letters (page_letters.h, look_alike_judge.h,
// returning_words.h, halved_letters.h).
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_ALPHABET_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_ALPHABET_H_

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <span>
#include <string_view>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/letter_shade.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

struct PageLetter {
  char Reading() const { return word->text[place]; }

  // About as large, but not of words that read the same: one that was misread would prove itself.
  bool MayCompareWith(const PageLetter& other) const {
    const int reach = std::max(height / 6, 2);
    // Both are one question: processors guess the answer to each, and here they are often wrong.
    const bool is_higher_or_lower = std::abs(other.height - height) > reach;
    const bool is_wider_or_narrower = std::abs(other.width - width) > reach;
    return !(is_higher_or_lower | is_wider_or_narrower) && other.text != text;
  }

  const PageWord* word;
  std::string_view text;  // that it stands in
  size_t place;           // in its word
  const LetterShade* shade;
  int32_t width, height;
};

// One that looks like another, and what it shows.
struct NearLetter {
  int difference = std::numeric_limits<int>::max();
  const PageLetter* letter = nullptr;
  char kind = 0;
};

// The few that look most like a letter, the nearest first. Where there are fewer, the others are
// endlessly far.
using NearestLetters = std::array<NearLetter, 5>;

// Puts those of a kind among them that are nearer.
void FindNearest(const PageLetter& letter, std::span<const PageLetter> others,
                 NearestLetters& nearest, char kind = 0);

// Those of a run whose ink was kept.
EngineVector<PageLetter> LettersOf(const PageWords& page, const PageWord& word, const PageRun& run);

class PageAlphabet {
 public:
  explicit PageAlphabet(const PageWords& page);

  // The letters that show how the page prints one, upright or in italics.
  EngineVector<PageLetter>& Of(char letter, bool is_italic) {
    return kinds_[is_italic][static_cast<uint8_t>(letter)];
  }
  const EngineVector<PageLetter>& Of(char letter, bool is_italic) const {
    return kinds_[is_italic][static_cast<uint8_t>(letter)];
  }

  // Those that show how it prints what looks alike, in numbers and short words, too. Their profile
  // is known, but not each one's shade.
  const EngineVector<PageLetter>& LookAlikes() const { return look_alikes_; }

  NearestLetters NearestTo(const PageLetter& letter) const;

  // How little a character looks like those of its kind: 0 where there are none, 1 if none of these
  // is about as large, and for marks within a word. Letters that are read well differ less than
  // kOdd from the nearest one, and it looks no further then.
  static constexpr float kOdd = 0.03f;
  float OddnessOf(const PageWord& word, size_t place) const;

 private:
  const PageWords& page_;
  std::array<std::array<EngineVector<PageLetter>, 256>, 2> kinds_;
  EngineVector<PageLetter> look_alikes_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_ALPHABET_H_
