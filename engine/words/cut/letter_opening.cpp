#include "engine/words/cut/letter_opening.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/classify/character_properties.h"
#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// As the first letter of a pair has it, or as the second.
enum class Opening { kUnclear, kOfFirst, kOfSecond };

// The bowl of a b turns back to the stem. The leg of an h goes straight down.
Opening FootOpening(const Letter& letter) {
  const EngineVector<int32_t> right = LetterRightProfile(letter);
  const ptrdiff_t height = std::ssize(right), foot = height / 12 + 1;
  const int32_t widest = *std::max_element(right.begin() + height / 2, right.end());
  const int32_t turn = widest - *std::max_element(right.end() - foot, right.end());
  if (20 * turn >= 3 * letter.box.Width()) return Opening::kOfSecond;
  return turn == 0 ? Opening::kOfFirst : Opening::kUnclear;
}

// The rows of white above and below the ink in a letter's middle; all of them where there is none.
struct MiddleWhite {
  explicit MiddleWhite(const Letter& letter) {
    ByteMap scratch;
    const ByteMap& glyph = LetterGlyph(letter, scratch);
    height = glyph.height;
    for (int x = 2 * glyph.width / 5; x <= 3 * glyph.width / 5; ++x) {
      int top = 0, bottom = 0;
      while (top < height && glyph.Row(top)[x] == 0) ++top;
      while (bottom < height && glyph.Row(height - 1 - bottom)[x] == 0) ++bottom;
      above = std::max(above, top);
      below = std::max(below, bottom);
    }
  }

  int height = 0, above = 0, below = 0;
};

// Between its stems an n has white below its arch, and a u above it.
Opening MiddleOpening(const Letter& letter) {
  const MiddleWhite white(letter);
  if (5 * std::abs(white.above - white.below) < 2 * white.height) return Opening::kUnclear;
  return white.below > white.above ? Opening::kOfFirst : Opening::kOfSecond;
}

// A u that is closed above is the a of italics.
void ReadClosedUAsA(Letter& letter) {
  constexpr int kSure = 600;
  if (letter.Text() != "u" || letter.guesses->confidence >= kSure) return;
  const MiddleWhite white(letter);
  if (4 * std::max(white.above, white.below) > white.height) return;
  GuessInsert(letter, "a", nullptr, letter.guesses->confidence + 1, kFromClassifier);
}

// An o turns back at its foot, where the a of italics goes on to the next letter.
void ReadFootedOAsA(Letter& letter) {
  const std::string_view text = letter.Text();
  Guess* a = text == "o" || text == "O" || text == "0" ? LetterFindGuess(letter, "a") : nullptr;
  if (a != nullptr && a->style.italic == kMarkYes && FootOpening(letter) == Opening::kOfFirst) {
    LetterPreferGuess(letter, a, letter.guesses, 0);
  }
}

void LeaveUnread(Letter& letter) {
  constexpr int kConfidence = 600;
  LetterFreeGuesses(letter);
  GuessInsertCode(letter, kUnrecognisedCode, kConfidence, kFromClassifier);
}

// The strokes of a "≈" are waves.
void DropWavesAsBars(Letter& letter) {
  if (letter.Text() != "=" || letter.combs == nullptr) return;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    const Rect& box = comb->blob->box;
    const int64_t area = int64_t{box.Width()} * box.Height();
    if (10 * int64_t{comb->blob->pixel_count} > 6 * area) return;
  }
  LeaveUnread(letter);
}

// The ink of a wave strays from any line. That of a dash in skewed print does so only by the steps
// from one row of pixels to the next.
void ReadLeaningDash(Letter& letter) {
  constexpr double kMostOfSteps = 0.12;  // as a variance, in rows
  if (letter.Text() != "~" || letter.piece_count > 1 || letter.HasFlags(kCutLeft | kCutRight)) {
    return;
  }
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  double columns = 0, x_sum = 0, y_sum = 0, x_squares = 0, y_squares = 0, products = 0;
  for (int x = 0; x < glyph.width; ++x) {
    double rows = 0, pixels = 0;
    for (int y = 0; y < glyph.height; ++y) {
      if (glyph.Row(y)[x] == 0) continue;
      rows += y;
      ++pixels;
    }
    if (pixels == 0) continue;
    const double centre = rows / pixels;
    ++columns;
    x_sum += x;
    y_sum += centre;
    x_squares += x * x;
    y_squares += centre * centre;
    products += x * centre;
  }
  if (columns < 2) return;
  const double slope = (columns * products - x_sum * y_sum) / (columns * x_squares - x_sum * x_sum);
  const double variance =
      (y_squares - y_sum * y_sum / columns - slope * (products - x_sum * y_sum / columns)) /
      columns;
  if (variance > kMostOfSteps) return;
  LetterReadAs(letter, "-", kFromClassifier);
}

// An Ω, which few character sets have, is open below and stands on two feet. Better unread than a
// figure: "560 Ω" is no "5600".
void DropRingsOnFeet(Letter& letter) {
  constexpr std::string_view kRings = "0OoQDGU\xB0";
  if (kRings.find(letter.Text().front()) == kRings.npos || letter.piece_count > 1) return;
  const MiddleWhite white(letter);
  if (3 * white.below < 2 * white.height) return;
  const Rect& box = letter.box;
  const EngineVector<int32_t> left = LetterLeftProfile(letter), right = LetterRightProfile(letter);
  const int32_t slack = box.Width() / 12;
  if (left.back() > box.left + slack || right.back() < box.right - slack) return;
  LeaveUnread(letter);
}

}  // namespace

void TellByOpening(Letter& letter) {
  if (letter.guesses == nullptr) return;
  DropRingsOnFeet(letter);
  DropWavesAsBars(letter);
  ReadLeaningDash(letter);
  ReadClosedUAsA(letter);
  ReadFootedOAsA(letter);
  struct Pair {
    std::string_view first, second;
    Opening (*opening)(const Letter& letter);
  };
  static constexpr Pair kPairs[] = {{"h", "b", FootOpening}, {"n", "u", MiddleOpening}};
  for (const auto& [first, second, opening] : kPairs) {
    const bool is_first = letter.Text() == first;
    if (!is_first && letter.Text() != second) continue;
    Guess* other = LetterFindGuess(letter, is_first ? second : first);
    const Opening other_opening = is_first ? Opening::kOfSecond : Opening::kOfFirst;
    if (other == nullptr || opening(letter) != other_opening) return;
    LetterPreferGuess(letter, other, letter.guesses, 0);
    return;
  }
}

}  // namespace dorvane
