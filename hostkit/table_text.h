// Tables in plain text. Letters take other widths there than on the page, so the cells of a column
// only stand below one another if all rows agree about where it begins.
#ifndef DORVANE_HOSTKIT_TABLE_TEXT_H_
#define DORVANE_HOSTKIT_TABLE_TEXT_H_

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

namespace dorvane {

// What stands between two wide gaps of a line.
struct LineCell {
  std::u16string text;
  int32_t left = 0, right = 0;  // on the page
  int32_t spaces = 0;           // before it, as the page has them
  int32_t baseline = 0, font_height = 0;
  bool is_typed = false;  // in type whose characters are all as wide: a single space parts words
};
using LineCells = std::vector<LineCell>;

// The lines of a page, each ended by '\n'. Empty ones part its paragraphs.
std::u16string TextOfLines(std::span<const LineCells> lines);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_TABLE_TEXT_H_
