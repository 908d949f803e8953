/*
 * Works out the character columns that the lines of a zone share. Each horizontal position has a
 * Place; the first pass marks where lines and wide gaps begin and end, and every pass notes how
 * many characters must fit before them. TextColumnSolve then joins neighbouring marks into one
 * column and pushes columns right where the room is too small. Passes repeat because a joined
 * column changes what other lines need further right.
 */
#include "engine/output/text_columns.h"

#include <algorithm>
#include <utility>

#include "engine/classify/font_table.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"

namespace dorvane {
namespace {

// Of a character, in tenths of a millimetre.
int32_t CharWidth(int32_t font) {
  const DocFont* const record = DocFontGet(font);
  return (record != nullptr ? record->char_width : kTenToAnInch) / 100;
}

// The most frequent character width in the zone's lines.
int32_t TextDominantWidth(const DocZone& zone) {
  // Each line votes once with the width of its main font. Widths above the limit go into the last
  // slot, which is why the vector has one more than the limit.
  constexpr int32_t kLeastLimit = 27;
  int32_t limit = kLeastLimit;
  for (int32_t font = 0; font <= kLastDocFont; ++font) {
    if (DocFontGet(font) != nullptr) limit = std::max(limit, CharWidth(font) + 2);
  }
  EngineVector<int32_t> counts(static_cast<size_t>(limit) + 1);
  for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    const int32_t width = CharWidth(line->main_font);
    if (width >= 1) ++counts[static_cast<size_t>(std::min(width, limit))];
  }
  const auto most = std::ranges::max_element(counts);
  // The first of equal counts wins, so the narrower width. A zone without usable lines gives 1, as
  // columns must not have a width of 0.
  return *most == 0 ? 1 : static_cast<int32_t>(most - counts.begin());
}

// Lines may reach beyond the zone's box. The clamp keeps the table between 1 and 32768 places, so
// At always has one to return.
int32_t LargestPlace(const DocZone& zone) {
  int32_t largest = std::max(zone.box.right, zone.line_right);
  for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    largest = std::max(largest, line->true_right);
  }
  return std::clamp(largest, 0, int32_t{INT16_MAX});
}

}  // namespace

TextColumns::TextColumns(const DocZone& zone)
    : font_(ZoneDominantFont(zone)),
      width_(TextDominantWidth(zone)),
      places_(static_cast<size_t>(LargestPlace(zone)) + 1) {
  // What a line needs moves the columns of others, whose text then needs more in its turn.
  constexpr int kPasses = 5;
  for (int pass = 0; pass < kPasses; ++pass) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      // Marks are set in the first pass only: repeating them would inflate the counts and replace
      // shared columns by unshared ones.
      TextLineColumns(*line, pass == 0);
    }
    TextColumnSolve();
  }
  TextColumnSolve();
}

// 1.6 characters, rounded: with a width of 20 a gap is wide from 32 on.
bool TextColumns::IsWideGap(const WhiteMarkup& gap, const DocLine& line) {
  return gap.end - gap.start >= (16 * CharWidth(line.main_font) + 5) / 10;
}

// Gaps may lie outside the zone.
const TextColumns::Place& TextColumns::At(int32_t x) const {
  return places_[static_cast<size_t>(std::clamp(x, 0, static_cast<int32_t>(places_.size()) - 1))];
}

void TextColumns::Mark(int32_t x) {
  Place& place = At(x);
  ++place.marks;
  place.column = CharsInWidth(0, x, false, font_);
}

void TextColumns::TextLineColumns(const DocLine& line, bool is_first_pass) {
  if (is_first_pass) {
    Mark(line.true_left);
    Place& start = At(line.true_left);
    start.needed = std::max(start.needed, start.column);
  }
  int32_t count = At(line.true_left).column;
  int32_t position = line.first_position;
  for (const WhiteMarkup& gap : line.whites) {
    ++count;
    if (!IsWideGap(gap, line)) continue;
    // Every gap was counted as one space, but a wide one is measured by itself, hence the -1. From
    // column 10, "ab cd" before a wide gap gives 10 + 1 + 1 + 4 - 1 = 15.
    count += std::max(gap.position - position, 0) - 1;
    TextGapColumns(gap, count, is_first_pass);
    position = gap.position;
  }
  if (is_first_pass) Mark(line.true_right);
}

// `count` characters stand before the gap, and then before the text behind it.
void TextColumns::TextGapColumns(const WhiteMarkup& gap, int32_t& count, bool is_first_pass) {
  if (is_first_pass) Mark(gap.start);
  Place& start = At(gap.start);
  // The gap starts no earlier than another line needs at this place, and the rest of this line
  // moves along.
  count = start.needed = std::max(start.needed, count);
  if (is_first_pass) Mark(gap.end);
  count += CharsInWidth(gap.start, gap.end, false, font_);
  At(gap.end).needed = std::max(At(gap.end).needed, count);
}

// With a width of 20, marks up to 9 apart are joined, but none 20 or more from the first. The
// place with the most marks gives the column, the rightmost among equals. The shift never shrinks
// on the way right: if 15 characters are needed at column 12, this column and all behind it move
// by at least 3.
void TextColumns::TextColumnSolve() {
  const size_t longest_gap = static_cast<size_t>(4 * width_ + 5) / 10;
  int32_t shift = 0;
  for (size_t first = 0; first < places_.size(); ++first) {
    if (places_[first].marks == 0) continue;
    size_t last = first, main = first;
    int32_t needed = places_[first].needed;
    const size_t end = std::min(first + static_cast<size_t>(width_), places_.size());
    for (size_t x = first + 1; x < end && x - last <= longest_gap + 1; ++x) {
      if (places_[x].marks == 0) continue;
      last = x;
      if (places_[x].marks >= places_[main].marks) main = x;
      needed = std::max(needed, places_[x].needed);
    }
    const Place shared = places_[main];
    shift = std::max(shift, needed - shared.column);
    for (size_t x = first; x <= last; ++x) {
      Place& place = places_[x];
      if (place.marks == 0) continue;
      place.column = shared.column;
      place.shared_marks = shared.marks;
      place.shift = shift;
      place.needed = needed;
    }
    first = last;
  }
}

}  // namespace dorvane
