// Structuring elements: the small grids of cells that morphology (morphology.h) lays on every pixel
// of a bitmap, with their origin on the pixel itself. All elements are constants.
//
// Boxes and rounded shapes clean, grow and shrink images. The elements of the HitMissSet also ask
// for background: erosion by one of them finds every place where ink and background lie as drawn.
//
// Only tests call StrelLibraryGet so far.
#ifndef DORVANE_ENGINE_BITMAP_STREL_H_
#define DORVANE_ENGINE_BITMAP_STREL_H_

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "ipcore/ip_strel.h"

namespace dorvane {

struct Strel {
  static constexpr size_t kMostCells = 78;

  int width = 0, height = 0;
  int origin_x = 0, origin_y = 0;
  std::array<uint8_t, kMostCells> cells = {};  // IpStrelCell, row by row

  // Rows are separated by '/'. A '1' lies on ink, a '2' on background, a '.' on anything, like what
  // is missing at the end of a row.
  constexpr Strel(std::string_view drawing, int x, int y) : height(1), origin_x(x), origin_y(y) {
    int column = 0;
    for (const char cell : drawing) {
      column = cell == '/' ? 0 : column + 1;
      height += cell == '/';
      width = std::max(width, column);
    }
    size_t row = 0, next = 0;
    for (const char cell : drawing) {
      if (cell == '/') {
        next = row += static_cast<size_t>(width);
        continue;
      }
      if (cell != '.') cells[next] = static_cast<uint8_t>(cell - '0');
      ++next;
    }
  }

  // A rectangle of ink.
  constexpr Strel(int box_width, int box_height, int x, int y)
      : width(box_width), height(box_height), origin_x(x), origin_y(y) {
    std::fill_n(cells.begin(), width * height, uint8_t{kIpCellHit});
  }
};

inline constexpr Strel kStrelPoint(1, 1, 0, 0);
inline constexpr Strel kStrelBox2x2(2, 2, 0, 0);
inline constexpr Strel kStrelBox3x3(3, 3, 1, 1);
inline constexpr Strel kStrelBox4x4(4, 4, 1, 1);
inline constexpr Strel kStrelBox5x5(5, 5, 2, 2);
inline constexpr Strel kStrelBox6x6(6, 6, 2, 2);
inline constexpr Strel kStrelBox3x2(3, 2, 1, 0);
inline constexpr Strel kStrelBox2x3(2, 3, 0, 1);
inline constexpr Strel kStrelBox4x2(4, 2, 1, 0);
inline constexpr Strel kStrelBox2x4(2, 4, 0, 1);
inline constexpr Strel kStrelBox5x3(5, 3, 2, 1);
inline constexpr Strel kStrelBox3x5(3, 5, 1, 2);

// Named after where the origin lies.
inline constexpr Strel kStrelH2Left(2, 1, 0, 0);
inline constexpr Strel kStrelH2Right(2, 1, 1, 0);
inline constexpr Strel kStrelV2Bottom(1, 2, 0, 1);
inline constexpr Strel kStrelH3(3, 1, 1, 0);
inline constexpr Strel kStrelH3Left(3, 1, 0, 0);
inline constexpr Strel kStrelH3Right(3, 1, 2, 0);

inline constexpr Strel kStrelPlus3(".1./111/.1.", 1, 1);
inline constexpr Strel kStrelRound4(".11./1111/1111/.11.", 1, 1);
inline constexpr Strel kStrelDisk6("..11../.1111./111111/111111/.1111./..11..", 2, 2);
inline constexpr Strel kStrelRound4x3(".11./1111/.11.", 1, 1);
inline constexpr Strel kStrelRound3x4(".1./111/111/.1.", 1, 1);
inline constexpr Strel kStrelDiagUp(".1/1.", 0, 0);
inline constexpr Strel kStrelDiagDown("1./.1", 0, 0);

// A horizontal line of 1 to 62 pixels; longer and shorter ones count as those. It lies around the
// origin, an even one with its extra pixel to the right, except that a line of 2 has it to the
// left; or it ends at the origin and reaches to the left alone.
enum class LineReach { kBothSides, kLeft };
Strel StrelHLine(int length, LineReach reach = LineReach::kBothSides);

// A vertical line of 1 to 39 pixels, an even one with its extra pixel above the origin. Lines
// longer than 21 come in steps of 3, rounded down.
Strel StrelVLine(int length);

// Boxes and short lines for callers that know them by number, 0 to 16; null for any other.
const Strel* StrelLibraryGet(int number);

inline constexpr int kHitMissCount = 48;
const Strel& HitMissSet(int number);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_STREL_H_
