/*
 * Cuts a glyph in two at its thinnest column, looked for in the middle half only, and drops that
 * column.
 */
#include "datakit/broken_letter.h"

#include <cstdlib>
#include <utility>

namespace dorvane::datakit {
namespace {

int InkOfColumn(const ByteMap& glyph, int x) {
  int ink = 0;
  for (int y = 0; y < glyph.height; ++y) ink += glyph.Row(y)[x] != 0;
  return ink;
}

// Of equally thin places the one nearest to the middle.
int ThinnestColumn(const ByteMap& glyph) {
  // Pairs compare by ink first, then by distance from the middle, doubled to stay in whole
  // numbers.
  const auto weakness = [&](int x) {
    return std::pair(InkOfColumn(glyph, x), std::abs(2 * x - glyph.width));
  };
  // A width of 12 leaves columns 3 to 8 to choose from.
  int thinnest = glyph.width / 4;
  for (int x = thinnest + 1; x < glyph.width * 3 / 4; ++x) {
    if (weakness(x) < weakness(thinnest)) thinnest = x;
  }
  return thinnest;
}

}  // namespace

std::optional<LetterHalves> BreakLetter(const ByteMap& glyph) {
  constexpr int kLeastWidth = 12;
  if (glyph.width < kLeastWidth) return std::nullopt;
  const int lost = ThinnestColumn(glyph);
  // The stroke may fill at most a third of the height, as 3 rows of 9.
  if (3 * InkOfColumn(glyph, lost) > glyph.height) return std::nullopt;
  LetterHalves halves{ByteMap(lost, glyph.height), ByteMap(glyph.width - lost - 1, glyph.height)};
  ByteMapPaste(glyph, halves.left, 0, 0);
  ByteMapPaste(glyph, halves.right, -lost - 1, 0);
  int top = 0, left = 0;
  // A half without any ink means that nothing was broken. The offsets aren't needed.
  if (!ByteMapInkBox(halves.left, top, left) || !ByteMapInkBox(halves.right, top, left)) {
    return std::nullopt;
  }
  return halves;
}

}  // namespace dorvane::datakit
