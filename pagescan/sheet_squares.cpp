/*
 * Shrinks a grey picture to one pixel for each square of its pixels and works out what ground its
 * print stands on. SquaresOf gathers the lightest grey and the contrast, and GroundOf then needs
 * the lightest greys alone. OnTheirCorner samples both at half a right angle and has the ground
 * worked out anew; its map leads from the turned squares back to the former ones.
 */
#include "pagescan/sheet_squares.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <numbers>
#include <vector>

#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kLine = 7;  // squares

// What lines of letters stand on, whether they run across or down. The light between dark letters
// spreads along their line; lines of light letters are thinner than any ground.
PixPointer GroundOf(Pix* lightest) {
  constexpr int32_t kWord = 15;  // squares
  // Closing joins light letters into a band, which the opening across it removes if it is under 7
  // squares thick. The other direction may keep that band, so the darker result counts.
  PixPointer ground = OpenedGrey(WithoutGaps(lightest, kWord, 1).get(), 1, kLine);
  const PixPointer down = OpenedGrey(WithoutGaps(lightest, 1, kWord).get(), kLine, 1);
  uint8_t* const greys = PlainRow(ground.get(), 0);  // the darker of both, in any order
  const uint8_t* const others = PlainRow(down.get(), 0);
  const ptrdiff_t pixels = ptrdiff_t{4} * pixGetWpl(ground.get()) * pixGetHeight(ground.get());
  for (ptrdiff_t i = 0; i < pixels; ++i) greys[i] = std::min(greys[i], others[i]);
  return ground;
}

}  // namespace

SheetSquares SquaresOf(Pix* grey, int32_t side) {
  // Pixels left over at the right and lower edge belong to no square: 1003 pixels at 4 a side give
  // 250 squares.
  const int32_t width = pixGetWidth(grey) / side, height = pixGetHeight(grey) / side;
  SheetSquares squares = {.lightest = Checked(pixCreate(width, height, 8)),
                          .ground = nullptr,
                          .contrast = Checked(pixCreate(width, height, 8))};
  const PixRows from(grey), lightest(squares.lightest.get()), contrast(squares.contrast.get());
  std::vector<uint8_t> most(size_t{4} * static_cast<size_t>(pixGetWpl(grey))), least(most.size());
  for (int32_t y = 0; y < height; ++y) {
    std::ranges::fill(most, uint8_t{0});
    std::ranges::fill(least, uint8_t{255});
    for (int32_t i = 0; i < side; ++i) {
      const uint8_t* const row = from.Plain(y * side + i);
      for (size_t x = 0; x < most.size(); ++x) {
        most[x] = std::max(most[x], row[x]);
        least[x] = std::min(least[x], row[x]);
      }
    }
    // Leptonica keeps pixels in 32-bit words, whose bytes run backwards on little-endian machines.
    // Neighbours matter only from here on, so one reversal for each row of squares is enough.
    for (size_t word = 0; word < most.size(); word += 4) {  // from left to right
      std::reverse(&most[word], &most[word] + 4);
      std::reverse(&least[word], &least[word] + 4);
    }
    // Each pass reaches one column further right. With 4 a side, three passes make most[8] the
    // lightest of columns 8 to 11, which is square 2. Going up in x matters: most[x + 1] must
    // still be that of the pass before.
    for (int32_t behind = 1; behind < side; ++behind) {
      for (size_t x = 0; x + 1 < most.size(); ++x) {
        most[x] = std::max(most[x], most[x + 1]);
        least[x] = std::min(least[x], least[x + 1]);
      }
    }
    for (int32_t x = 0; x < width; ++x) {
      const auto first = static_cast<size_t>(x * side);
      SET_DATA_BYTE(lightest[y], x, most[first]);
      SET_DATA_BYTE(contrast[y], x, most[first] - least[first]);
    }
  }
  squares.ground = GroundOf(squares.lightest.get());
  return squares;
}

TurnedSquares OnTheirCorner(const SheetSquares& squares) {
  constexpr double kTurn = std::numbers::pi / 4;
  const int32_t width = pixGetWidth(squares.lightest.get());
  const int32_t height = pixGetHeight(squares.lightest.get());
  // Room for the whole turned picture: 100 by 60 squares need 113 a side.
  const auto side = static_cast<int32_t>((width + height) * std::cos(kTurn));
  const PictureMap to_former =
      PictureMap::OfTurn(kTurn, {1.0 * side, 1.0 * side}, {1.0 * width, 1.0 * height});
  TurnedSquares result = {.squares = {.lightest = Checked(pixCreate(side, side, 8)),
                                      .ground = nullptr,
                                      .contrast = Checked(pixCreate(side, side, 8))},
                          .to_former = to_former};
  const PixRows lightest(squares.lightest.get()), contrast(squares.contrast.get());
  const PixRows to_lightest(result.squares.lightest.get()),
      to_contrast(result.squares.contrast.get());
  for (int32_t y = 0; y < side; ++y) {
    for (int32_t x = 0; x < side; ++x) {
      const PicturePoint former = to_former({x + 0.5, y + 0.5});
      // Corners that fall outside the former picture repeat its nearest edge square.
      const int32_t from_x = std::clamp(static_cast<int32_t>(former.x), 0, width - 1);
      const int32_t from_y = std::clamp(static_cast<int32_t>(former.y), 0, height - 1);
      SET_DATA_BYTE(to_lightest[y], x, GET_DATA_BYTE(lightest[from_y], from_x));
      SET_DATA_BYTE(to_contrast[y], x, GET_DATA_BYTE(contrast[from_y], from_x));
    }
  }
  // The bricks lie only across or down, so a turned copy of the former ground would miss slanting
  // lines that are level now.
  result.squares.ground = GroundOf(result.squares.lightest.get());
  return result;
}

PixPointer WithoutGaps(Pix* grey, int32_t width, int32_t height) {
  // A dark strip 3 wide at the edge grows to 18 with a border of 15, too wide for the closing to
  // fill.
  const int32_t room = std::max(width, height);
  const PixPointer roomy = Checked(pixAddContinuedBorder(grey, room, room, room, room));
  return Checked(pixRemoveBorder(ClosedGrey(roomy.get(), width, height).get(), room));
}

}  // namespace dorvane
