// Reads the page text that the engine writes into a tree: zones with their characters in reading
// order, and the fonts that they are printed in.
//
// Records come before the character that they describe: its box, its confidence, the gap before
// it. They gather in a current box, which the character then takes into its zone. A line begins
// with a box that holds no character but tells where the line is.
//
// Any text can be read. What makes no sense is left out, with a line in the warning file, and all
// coordinates lie within what a page can have.
#ifndef DORVANE_HOST_VELD_PARSER_H_
#define DORVANE_HOST_VELD_PARSER_H_

#include <cstdint>
#include <cstdio>
#include <deque>
#include <list>
#include <optional>
#include <string>
#include <string_view>

#include "engine/runtime/rect.h"

namespace dorvane {

struct VELD_FONTINFO {
  int32_t id = 0;
  int32_t column_width = 0;  // in 1/1000 mm; 0 when it isn't known
  int32_t height = 0;        // in 1/10 mm; likewise
  uint8_t style = 0;         // LETTER::style: pitch, serifs, weight and slope have two bits each
  uint8_t size = 0;          // in points
};

// A gap that is filled with dots, dashes or a line.
struct VELD_LEADER {
  uint8_t character = 0;
  int32_t left = 0, width = 0;  // in 1/10 mm
  int32_t most_marks = 0;       // how many letters it may become
};

struct VELD_STLINE {
  int32_t left = 0;  // of the line's text, in pixels
  int32_t baseline = 0;
};

struct VELD_CBOX {
  std::optional<VELD_STLINE> line;  // a line begins here, and there is no character
  uint8_t character = 0;            // in the engine's code page
  Rect box = {0, 0, 0, 0};
  int32_t baseline = -1;    // -1: as the line has it
  int32_t confidence = 50;  // in percent, 0 for a certain character
  int32_t spaces_before = 0;
  bool ends_line = false;
  bool ends_paragraph = false;        // this and the next: where a line ends
  int32_t line_feeds = 0;             // to the next line; 0 at the end of a zone
  bool space_follows = false;         // see MarkParagraphs
  bool hyphen_follows = false;        // that the engine took out of a broken word
  std::optional<VELD_LEADER> leader;  // follows the character
  uint8_t style = 0;                  // as in the font
  uint8_t size = 10;
  const VELD_FONTINFO* font = nullptr;
};

struct VELD_TZONE {
  int32_t id = 0;
  int32_t order = 0;  // the index of the host's zone
  char kind = 0;      // 'T' a table, 'c' a cell, 'C' any other
  std::deque<VELD_CBOX> boxes;
  std::list<VELD_TZONE> cells;  // of a table
};

struct VELD_STPAGE {
  int32_t x_resolution = 0, y_resolution = 0;
  std::list<VELD_TZONE> zones;  // by their order
  std::deque<VELD_FONTINFO> fonts;
};

inline constexpr int32_t kMostPixels = 0xFFFF;
int32_t ToPixels(int32_t tenths_of_mm, int32_t resolution);

// The boxes point to the fonts of `page`, which is filled in place for that reason.
void ParseVeld2Obj(std::string_view text, VELD_STPAGE& page, std::FILE* warnings);

// A line for the warning file; null for none.
void WarnLog(std::FILE* file, const char* format, ...) __attribute__((format(printf, 2, 3)));

}  // namespace dorvane

#endif  // DORVANE_HOST_VELD_PARSER_H_
