// The pieces of text lines that wide gaps set apart, over all text zones of the page, and what the
// pieces between two gutters have in common.
#ifndef DORVANE_ENGINE_PLAN_TEXT_CELLS_H_
#define DORVANE_ENGINE_PLAN_TEXT_CELLS_H_

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

#include "engine/fragments/fragment.h"
#include "engine/lines/line_record.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct TextCell {
  int zone = 0;
  int32_t line = 0;     // cells of one line share its number
  int32_t size = 0;     // of its letters: an em, as far as their heights tell
  int32_t longest = 0;  // side of a letter
  double stroke = 0;    // how thick its letters are drawn
  Rect box = {};
  Rect first_word = {};
  int32_t baseline = 0;  // in the middle
  double slope = 0;      // of the zone's text: by how many rows it goes down in a column
  const LineRecord* source = nullptr;  // there as long as the zone keeps its lines
  Fragment* first_letter = nullptr;    // likewise
  int32_t words = 0;
  bool is_figure = false;  // its letters are as high as one another, as those of numbers are
  bool is_date = false;    // that ends in a year: "Jan 2013 to May 2014"
  bool begins_with_number = false;
  bool holds_number = false;  // among its words, as "noon to 8 pm" does
  bool ends_in_colon = false;
  bool ends_in_stop = false;
  bool ends_in_reference = false;  // "York, 12", as in an index
  bool ends_in_blank = false;      // to be filled in, before the line goes on
  bool holds_leader = false;       // to a page number

  // Where its line would go on.
  double BaselineAt(int32_t column) const { return baseline + slope * (column - box.MiddleX()); }
};
using TextCells = EngineVector<TextCell>;

// Those of the page's zones, without specks.
TextCells FindTextCells();

// Parts cells before the letters `starts`, as narrow as the gaps before them may be. Those at which
// other cells of their lines were parted are to be among them.
TextCells PartedCells(const TextCells& cells, std::span<const Fragment* const> starts);

TextCells CellsOf(std::span<const TextCells> rows);

int32_t LetterSize(const TextCells& cells);
double SlopeOf(const TextCells& cells);
Rect BoundsOf(const TextCells& cells);

// Whether it's in larger type than text of this size.
inline bool IsHeading(const TextCell& cell, int32_t letter_size) {
  return 5 * cell.size >= 6 * letter_size;
}
// The same for type that no line of text is mistaken for.
inline bool IsLarge(const TextCell& cell, int32_t letter_size) {
  return 3 * cell.size >= 4 * letter_size;
}
// Whether the type of both may be the same.
bool AreOfOneSize(const TextCell& a, const TextCell& b);

// Blank space that reaches past all cells, with some on both sides, and is wider than a letter, or
// than `narrowest`.
struct Gutter {
  int32_t left, right;

  friend bool operator==(const Gutter&, const Gutter&) = default;
};
EngineVector<Gutter> FindGutters(const TextCells& cells);
EngineVector<Gutter> FindGutters(const TextCells& cells, int32_t narrowest);

// From left to right. Cells without gutters are a single part.
EngineVector<TextCells> PartsBetweenGutters(const TextCells& cells);
EngineVector<TextCells> PartsBetween(const EngineVector<Gutter>& gutters, const TextCells& cells);

// From its first letter to the last one. There may be specks beside them.
Gutter ColumnsOf(const TextCell& cell);

// Between the words of a cell, or between letters that stand as far apart: dirt in a gutter may
// join two words.
struct WordSpace {
  Gutter gap;
  const Fragment* next_letter;
};
EngineVector<WordSpace> SpacesIn(const TextCell& cell);

struct TextColumn {
  explicit TextColumn(TextCells all);

  ptrdiff_t size() const { return std::ssize(lines); }
  // Whether the line ends where the next word doesn't fit.
  bool IsFull(ptrdiff_t line) const;
  // How many of its lines are full, with however few words, or end in a full stop: nearly all of
  // prose.
  ptrdiff_t CountLinesOfProse() const;
  // Whether most of its lines are such, rather than entries of a word or a number each.
  bool HoldsProse() const;
  bool HasRowWith(const TextCell& line) const;
  // How many of its lines stand beside one of `other`.
  ptrdiff_t CountRowsWith(const TextColumn& other) const;

  TextCells cells;
  // From top to bottom, each as one cell: justified prose has gaps as wide as those of a table.
  TextCells lines;
  int32_t letter_size = 0;
  Rect box;
  double pitch = 0;   // from line to line, and
  double length = 0;  // of a line, on average: both in letter sizes
  // Numbers or dates.
  bool holds_figures = false;
  bool holds_references = false;
  bool holds_blanks = false;
  bool is_of_cells = false;     // as the rows of a table are
  bool runs_on = false;         // many of its lines are full
  bool is_running = false;      // long lines, as those of prose
  bool is_flush_right = false;  // entries that end at the right edge, unlike justified prose

 private:
  bool HasRoom(ptrdiff_t line) const;
  bool IsOfCells() const;
  bool StartsAlike() const;
  bool IsFlushRight() const;
};

// How close the lines of its paragraphs are set: there may be more white between these. A few lines
// may be closer, where nothing reaches below the baseline of a paragraph.
int32_t ClosestPitch(const TextColumn& column);

// Cells on one line, from left to right; the uppermost line first.
EngineVector<TextCells> PlanRows(TextCells cells);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_TEXT_CELLS_H_
