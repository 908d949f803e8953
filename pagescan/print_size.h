// How large the smallest and the largest print of a picture are. Print stands in rows of letters of
// much the same height, which tells it from drawings and dust.
#ifndef DORVANE_PAGESCAN_PRINT_SIZE_H_
#define DORVANE_PAGESCAN_PRINT_SIZE_H_

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

inline constexpr int32_t kSmallestLetter = 5;  // pixels; what is lower is a dot or dust

// A picture made of black dots consists of thousands of shapes, and many are as high as small
// letters. They stand closer together than the smallest print does.
std::vector<ShapeBox> OutsidePictures(const std::vector<ShapeBox>& shapes);

// Those that may be letters.
std::vector<ShapeBox> LetterBoxes(const std::vector<ShapeBox>& shapes);

// The neighbour on the left of each letter in its row, or the letter itself. They go from left to
// right.
std::vector<size_t> LettersBefore(const std::vector<ShapeBox>& letters);

// For what runs down the page: rows become columns, and columns rows.
ShapeBox Flipped(const ShapeBox& shape);

// More take long to be put into rows, and are the grain of a picture.
inline constexpr size_t kMostLetters = 20'000;

// The letters of each row from left to right. A row may be a single letter.
std::vector<std::vector<ShapeBox>> RowsOfLetters(std::vector<ShapeBox> letters);

// Marks below one another may be letters of as many lines of text, or dashes or letters of a line
// that runs down the page. Those of text have their heads, feet or middles in common with letters
// beside them.
bool StandInLinesOfText(const std::vector<ShapeBox>& column, const std::vector<ShapeBox>& letters);

// How many letters stand in rows of so many or more. They may slope a little.
int64_t CountInRows(std::vector<ShapeBox> letters, int64_t fewest = 6);

// Tables of contents have more dots than letters, and so have dashed frames.
std::vector<ShapeBox> WithoutLeaders(std::vector<ShapeBox> shapes, Pix* ink);

// Heights in pixels; 0 where there is too little print to tell.
struct PrintSizes {
  int32_t text = 0;                  // a quarter of all print is lower
  double smallest = 0, largest = 0;  // the mean of its letters
};

// Dots and dashes of leaders and rules are no print, and neither are those of dashed frames.
PrintSizes MeasurePrint(std::vector<ShapeBox> shapes, Pix* ink);

// The same for small letters that have fallen into so many pieces that they look like dust.
PrintSizes MeasureBrokenPrint(Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PRINT_SIZE_H_
