#include "engine/words/cut/strange_signs.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_properties.h"
#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// How many rows are white below the ink in the glyph's middle; all where there is none.
int WhiteBelowMiddle(const ByteMap& glyph) {
  int most = 0;
  for (int x = 2 * glyph.width / 5; x <= 3 * glyph.width / 5; ++x) {
    int rows = 0;
    while (rows < glyph.height && glyph.Row(glyph.height - 1 - rows)[x] == 0) ++rows;
    most = std::max(most, rows);
  }
  return most;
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
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  if (3 * WhiteBelowMiddle(glyph) < 2 * glyph.height) return;
  const Rect& box = letter.box;
  const EngineVector<int32_t> left = LetterLeftProfile(letter), right = LetterRightProfile(letter);
  const int32_t slack = box.Width() / 12;
  if (left.back() > box.left + slack || right.back() < box.right - slack) return;
  LeaveUnread(letter);
}

}  // namespace

void SettleStrangeSigns(Letter& letter) {
  if (letter.guesses == nullptr) return;
  DropRingsOnFeet(letter);
  DropWavesAsBars(letter);
  ReadLeaningDash(letter);
}

}  // namespace dorvane
