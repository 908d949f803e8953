// Pages drawn from text, together with the truth about them: which character stands where, on
// which baseline, in which word and line. What the engine reads and finds is compared with it.
//
//   TextPage line = DrawText("Hello, world");                     // as large as the text needs
//   TextPage page = DrawPage(kA4, {{.runs = {{text}}, .columns = 2}});
//
// Lengths are in points (72 to the inch), results in pixels. The same call always draws the same.
#ifndef DORVANE_TESTKIT_TEXT_PAGE_H_
#define DORVANE_TESTKIT_TEXT_PAGE_H_

#include <string>
#include <vector>

#include "testkit/font.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

struct TextRun {
  std::string text;  // UTF-8; '\n' ends a paragraph
  TextStyle style = {};
};

enum class Alignment { kLeft, kCentre, kRight, kJustified };

// A piece of running text in one or more columns. What does not fit into its height is left out.
struct TextBlock {
  std::vector<TextRun> runs;
  double left = 0, top = 0;  // from the corner of the page's margins
  double width = 0;          // 0: up to the right margin
  double height = 0;         // 0: down to the lower margin
  int columns = 1;
  double gutter = 18;         // between two columns
  double line_spacing = 1.2;  // from baseline to baseline, in sizes of the line's largest font
  double indent = 0;          // of the first line of a paragraph
  Alignment alignment = Alignment::kLeft;
};

struct PageSetup {
  // 0: as large as the text needs. Lines then break only where a block has a width, and where the
  // text says so.
  double width = 0, height = 0;
  double margin = 18;  // on all sides
  int dpi = 300;
};

inline constexpr PageSetup kA4 = {.width = 595, .height = 842, .margin = 64};

struct TrueChar {
  char32_t code = 0;
  Rect box;             // tight around its ink
  double baseline = 0;  // the row that letters like x end on, at this character
  int run = 0;          // all of these count from 0 through the whole page
  int word = 0;
  int line = 0;
  int block = 0;
};

struct TextPage {
  // The text as a reader would type it: a space between words, a line end between lines.
  std::string Text() const;

  // The boxes of all words, lines or blocks: Boxes(&TrueChar::line).
  std::vector<Rect> Boxes(int TrueChar::*part) const;

  PageImage image;
  GreyImage ink;  // the same before it was turned to 1 bit
  int dpi = 0;
  std::vector<TrueChar> chars;  // those with ink, as they are read
};

TextPage DrawPage(const PageSetup& setup, const std::vector<TextBlock>& blocks);

TextPage DrawText(const std::string& text, const TextStyle& style = {}, int dpi = 300);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_TEXT_PAGE_H_
