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
PixPointer GroundOf(Pix* lightest, int32_t line = kLine) {
  constexpr int32_t kWord = 15;  // squares
  const PixPointer across = OpenedGrey(WithoutGaps(lightest, kWord, 1).get(), 1, line);
  const PixPointer down = OpenedGrey(WithoutGaps(lightest, 1, kWord).get(), line, 1);
  return Checked(pixMinOrMax(nullptr, across.get(), down.get(), L_CHOOSE_MIN));
}

}  // namespace

SheetSquares SquaresOf(Pix* grey, int32_t side) {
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
    for (int32_t x = 0; x < width; ++x) {
      uint8_t light = 0, dark = 255;
      for (int32_t i = x * side; i < (x + 1) * side; ++i) {
        light = std::max<uint8_t>(light, GET_DATA_BYTE(most.data(), i));
        dark = std::min<uint8_t>(dark, GET_DATA_BYTE(least.data(), i));
      }
      SET_DATA_BYTE(lightest[y], x, light);
      SET_DATA_BYTE(contrast[y], x, light - dark);
    }
  }
  squares.ground = GroundOf(squares.lightest.get());
  return squares;
}

SheetSquares WithoutHeadings(const SheetSquares& squares) {
  constexpr int32_t kHeading = 23;  // squares; its strokes are thinner than a line
  Pix* const lightest = squares.lightest.get();
  const PixPointer lines = GroundOf(lightest, kHeading);
  const PixPointer thick = OpenedGrey(lightest, kLine, kLine);
  const PixPointer ground = Checked(pixMinOrMax(nullptr, lines.get(), thick.get(), L_CHOOSE_MAX));
  return {.lightest = Checked(pixClone(lightest)),
          .ground = Checked(pixMinOrMax(nullptr, squares.ground.get(), ground.get(), L_CHOOSE_MIN)),
          .contrast = Checked(pixClone(squares.contrast.get()))};
}

TurnedSquares OnTheirCorner(const SheetSquares& squares) {
  constexpr double kTurn = std::numbers::pi / 4;
  const int32_t width = pixGetWidth(squares.lightest.get());
  const int32_t height = pixGetHeight(squares.lightest.get());
  const auto side = static_cast<int32_t>((width + height) * std::cos(kTurn));
  const PictureMap to_former =
      PictureMap::OfTurn(kTurn, {1.0 * side, 1.0 * side}, {1.0 * width, 1.0 * height});
  const auto turned = [&](Pix* greys) {
    PixPointer result = Checked(pixCreate(side, side, 8));
    const PixRows from(greys), to(result.get());
    for (int32_t y = 0; y < side; ++y) {
      for (int32_t x = 0; x < side; ++x) {
        const PicturePoint former = to_former({x + 0.5, y + 0.5});
        const int32_t from_x = std::clamp(static_cast<int32_t>(former.x), 0, width - 1);
        const int32_t from_y = std::clamp(static_cast<int32_t>(former.y), 0, height - 1);
        SET_DATA_BYTE(to[y], x, GET_DATA_BYTE(from[from_y], from_x));
      }
    }
    return result;
  };
  TurnedSquares result = {.squares = {.lightest = turned(squares.lightest.get()),
                                      .ground = nullptr,
                                      .contrast = turned(squares.contrast.get())},
                          .to_former = to_former};
  result.squares.ground = GroundOf(result.squares.lightest.get());
  return result;
}

PixPointer WithoutGaps(Pix* grey, int32_t width, int32_t height) {
  const int32_t room = std::max(width, height);
  const PixPointer roomy = Checked(pixAddContinuedBorder(grey, room, room, room, room));
  return Checked(pixRemoveBorder(ClosedGrey(roomy.get(), width, height).get(), room));
}

}  // namespace dorvane
