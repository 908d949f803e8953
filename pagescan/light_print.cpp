#include "pagescan/light_print.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "ipcore/ip_wide_loops.h"
#include "pagescan/print_size.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Those parts of the ink that have a long solid edge. Rules that join a box to a table are no part
// of it.
std::vector<PixPart> SolidAreas(Pix* ink, l_int32 thicker_than_rule) {
  constexpr l_int32 kCell = 4;  // pixels to each side
  constexpr l_int32 kEdge = 8;  // cells; the bars of letters are shorter
  if (pixGetWidth(ink) < kEdge * kCell || pixGetHeight(ink) < kCell) return {};
  PixPointer edges = SolidCells(ink);
  if (!HasInkAsLong(kEdge, edges.get())) return {};  // as on most pages
  edges = Opened(edges.get(), kEdge, 1);
  const PixPointer seeds = Checked(pixExpandReplicate(edges.get(), kCell));
  const PixPointer thick = Opened(ink, thicker_than_rule, thicker_than_rule);
  std::vector<PixPart> areas = ConnectedShapes(thick.get(), 4, kEdge * kCell, kCell);
  std::erase_if(areas, [&seeds](const PixPart& area) {
    return CountPixels(Within(area, seeds.get()).get()) == 0;
  });
  return areas;
}

// Lines that lie askew run into each other across a wide area, but not within a column of it.
int32_t ColumnOf(const ShapeBox& shape) {
  constexpr int32_t kWidth = 400;  // pixels
  return shape.left / kWidth;
}

std::vector<ShapeBox> ShapesFromTop(Pix* light) {
  std::vector<ShapeBox> shapes = ShapeBoxes(light);
  std::ranges::sort(shapes, {},
                    [](const ShapeBox& shape) { return std::pair(ColumnOf(shape), shape.top); });
  return shapes;
}

// Letters stand side by side, unlike the holes of a heavy 8 or of a nought with a stroke.
int64_t CountSideBySide(std::vector<ShapeBox> letters) {
  std::ranges::sort(letters, {}, &ShapeBox::left);
  int64_t count = 0;
  int32_t right = 0;
  for (const ShapeBox& letter : letters) {
    if (count > 0 && 2 * right > letter.left + letter.Right()) continue;
    right = letter.Right();
    ++count;
  }
  return count;
}

// Sums up the greys of other rows in each column: the next one comes, and the last one goes.
IP_WIDE_LOOPS
void MoveDown(const uint8_t* next, const uint8_t* last, std::span<uint16_t> columns) {
  for (size_t x = 0; x < columns.size(); ++x) {
    columns[x] = static_cast<uint16_t>(columns[x] + next[x] - last[x]);
  }
}

}  // namespace

bool HasSmoothEdge(Pix* area) {
  constexpr l_float32 kLongest = 1.1f;  // for one of the rectangle around it
  l_float32 length = 0;
  return pixFindPerimSizeRatio(area, nullptr, &length) == 0 && length <= kLongest;
}

// Letters stand in lines with dark rows between them, and most are nearly half as high as their
// line, or higher. What a photograph leaves out lies anywhere. The cells of a table, the bars of a
// barcode and the insides of heavy letters fill the rectangles around them, as few letters do.
int32_t LineHeightOfPrint(Pix* light, int64_t area, int32_t lowest_letter) {
  constexpr int64_t kFewest = 2;
  constexpr int64_t kMostOfArea = 40, kMostOfRectangles = 75, kLeastInLines = 75;  // percent
  const std::vector<ShapeBox> shapes = ShapesFromTop(light);
  int64_t most_letters = 0, in_lines = 0, all = 0, rectangles = 0;
  int32_t highest_line = 0;
  for (auto shape = shapes.begin(); shape != shapes.end();) {
    const int32_t top = shape->top, column = ColumnOf(*shape);
    int32_t bottom = top;
    auto end = shape;
    for (; end != shapes.end() && ColumnOf(*end) == column && end->top <= bottom; ++end) {
      bottom = std::max(bottom, end->Bottom());
    }
    const int32_t line_height = bottom - top;
    highest_line = std::max(highest_line, line_height);
    std::vector<ShapeBox> letters;
    for (; shape != end; ++shape) {
      rectangles += int64_t{shape->width} * shape->height;
      if (shape->height < lowest_letter) continue;
      all += shape->height;
      if (5 * shape->height < 2 * line_height) continue;
      in_lines += shape->height;
      letters.push_back(*shape);
    }
    most_letters = std::max(most_letters, CountSideBySide(std::move(letters)));
  }
  const int64_t pixels = CountPixels(light);
  const bool is_print = most_letters >= kFewest && 100 * in_lines >= kLeastInLines * all &&
                        100 * pixels <= kMostOfArea * area &&
                        100 * pixels <= kMostOfRectangles * rectangles;
  return is_print ? highest_line : 0;
}

// Letters take less room than what they stand on, and so differ more from the mean around them:
// cubes of the differences add up to their side. A badly lit page is dark, too, or a sheet on a
// dark table, but its ink is darker.
bool IsLightOnDark(Pix* grey) {
  constexpr int32_t kDark = 128, kAround = 20;  // a grey, and pixels to each side
  constexpr int32_t kStep = 3;                  // some pixels tell enough
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const int64_t pixels = int64_t{(width + kStep - 1) / kStep} * ((height + kStep - 1) / kStep);
  int64_t bright = 0;
  for (int32_t y = 0; y < height; y += kStep) {
    const l_uint32* row = PixRow(grey, y);
    for (int32_t x = 0; x < width; x += kStep) bright += GET_DATA_BYTE(row, x) >= kDark;
    if (2 * bright > pixels) return false;  // as nearly all pages are
  }

  const PixPointer plain = PlainGrey(grey);
  const PixRows rows(plain.get());
  const std::vector<uint8_t> nothing(static_cast<size_t>(width));
  std::vector<uint16_t> columns(nothing.size());   // sums of the rows around one
  std::vector<int32_t> up_to(nothing.size() + 1);  // of the columns from the left
  int64_t lighter = 0;
  for (int32_t y = -kAround; y < height; ++y) {
    const int32_t next = y + kAround, last = y - kAround - 1;
    MoveDown(next < height ? rows.Plain(next) : nothing.data(),
             last >= 0 ? rows.Plain(last) : nothing.data(), columns);
    if (y < 0 || y % kStep != 0) continue;
    std::inclusive_scan(columns.begin(), columns.end(), up_to.begin() + 1, std::plus(), int32_t{0});
    const int32_t around = std::min(next + 1, height) - std::max(last + 1, 0);  // rows
    for (int32_t x = 0; x < width; x += kStep) {
      const int32_t left = std::max(x - kAround, 0), right = std::min(x + kAround + 1, width);
      const int32_t sum = up_to[static_cast<size_t>(right)] - up_to[static_cast<size_t>(left)];
      const int32_t area = around * (right - left);
      const int64_t difference = rows.Plain(y)[x] - (sum + area / 2) / area;
      lighter += difference * difference * difference;
    }
  }
  return lighter > 0;
}

void TurnLightPrint(Pix* ink, double letter_height) {
  constexpr double kLeastHeight = 8;  // pixels; what is lower may be a speck
  constexpr double kThickerThanRule = 4;
  constexpr l_int32 kHighestBox = 5;  // for one of its highest line
  constexpr l_int32 kRim = 3;         // pixels; where the edge of a box may be too thin to be solid
  const auto lowest_letter = static_cast<l_int32>(std::max(letter_height / 2, kLeastHeight));
  const auto thicker_than_rule =
      static_cast<l_int32>(std::max(letter_height / 3, kThickerThanRule));
  for (const PixPart& solid : SolidAreas(ink, thicker_than_rule)) {
    const PixPart rim = Grown(solid, kRim);
    const auto& [x, y, width, height] = BoxOf(rim);
    const PixPointer around = Checked(pixCreate(width, height, 1));
    pixRasterop(around.get(), 0, 0, width, height, PIX_SRC, ink, x, y);
    const PixPointer dark = InkAround(Within(rim, ink).get(), around.get());
    const PixPointer light = Checked(pixHolesByFilling(dark.get(), 4));
    const PixPointer box = Checked(pixOr(nullptr, dark.get(), light.get()));
    pixRasterop(light.get(), 0, 0, width, height, PIX_NOT(PIX_SRC) & PIX_DST, ink, x, y);
    const int32_t line_height =
        LineHeightOfPrint(light.get(), CountPixels(box.get()), lowest_letter);
    if (height > kHighestBox * line_height) continue;
    if (!HasSmoothEdge(Opened(box.get(), thicker_than_rule, thicker_than_rule).get())) continue;
    pixRasterop(ink, x, y, width, height, PIX_NOT(PIX_SRC) & PIX_DST, box.get(), 0, 0);
    pixRasterop(ink, x, y, width, height, PIX_SRC | PIX_DST, light.get(), 0, 0);
  }
}

}  // namespace dorvane
