#include "engine/classify/glyph_top.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

namespace dorvane {
namespace {

constexpr int kNoCut = -1;

struct RowInk {
  int Span() const { return last - first + 1; }

  int first = 0;  // columns; 0 without ink
  int last = 0;
  int count = 0;
};
using RowInks = EngineVector<RowInk>;

RowInk MeasureRow(const uint8_t* row, int width) {
  RowInk ink;
  for (int x = 0; x < width; ++x) {
    if (row[x] == 0) continue;
    if (ink.count == 0) ink.first = x;
    ink.last = x;
    ++ink.count;
  }
  return ink;
}

// Finds the gap below an accent, or the lowest neck between `begin` and `end`: a row that is no
// wider than the one before and narrower than the next. Around a true neck the ink changes much.
int FindNeckCut(const RowInks& rows, int begin, int end) {
  for (int y = begin; y < end; ++y) {
    if (rows[y].count == 0) return y;
  }
  int best = kNoCut;
  int neck = kNoCut;
  for (int y = begin; y < end; ++y) {
    const int span = rows[y].Span();
    const bool narrows = best == kNoCut || span < rows[y - 1].Span() || span == rows[best].Span();
    if (!narrows) continue;
    best = y;
    if (rows[y + 1].Span() > span) neck = y;
  }
  if (neck <= begin) return kNoCut;

  int change = 0;
  for (int y = std::max(begin, best - 3) + 1; y < std::min(end, best + 3); ++y) {
    change = std::max(change, std::abs(rows[y].count - rows[y - 1].count));
  }
  if (100 * change / rows[best].Span() < 20) return kNoCut;
  const bool is_solid = rows[neck].count == rows[neck].Span();
  const bool solid_above = rows[neck - 1].count >= rows[neck - 1].Span();
  return is_solid && !solid_above ? neck : neck + 1;
}

// Finds the row from which on only the right quarter of the letter has ink: a horn beside it.
int FindHornCut(const RowInks& rows, int begin, int end, int width) {
  const int quarter = 3 * width / 4;
  bool wider_above = false;
  for (int y = begin; y < end; ++y) {
    if (rows[y].first >= quarter) return wider_above ? y : kNoCut;
    wider_above |= rows[y].last < quarter;
  }
  return kNoCut;
}

// The column left of the rightmost run of ink.
int LeftOfLastRun(const uint8_t* row, int width) {
  int x = width - 1;
  while (x >= 0 && row[x] == 0) --x;
  while (x >= 0 && row[x] != 0) --x;
  return std::max(x, 0);
}

// Clears the top of a horn that reaches into the lower rows of an accent.
void TrimHorn(ByteMap& top) {
  int row = top.height - 1;
  int column = INT_MAX;  // left of the horn in all rows so far
  for (int below = INT_MAX; row > 0; --row) {
    const uint8_t* pixels = top.Row(row);
    if (below != INT_MAX && MeasureRow(pixels, top.width).last < below) break;
    below = LeftOfLastRun(pixels, top.width);
    column = std::min(column, below);
  }
  const int rows = top.height - 1 - row;
  if (rows == 0 || rows > top.height / 2 || column < 2 * top.width / 3) return;
  for (++row; row < top.height; ++row) {
    std::fill(top.Row(row) + column + 1, top.Row(row) + top.width, uint8_t{0});
  }
}

}  // namespace

ByteMap NnGlyphTopCrop(const ByteMap& glyph, bool has_horn) {
  if (glyph.IsEmpty()) return {};
  const int begin = glyph.height * 12 / 100;
  const int end = glyph.height / 2;
  RowInks rows(static_cast<size_t>(end) + 1);
  for (int y = 0; y <= end; ++y) rows[y] = MeasureRow(glyph.Row(y), glyph.width);

  int cut = FindNeckCut(rows, begin, end);
  if (cut == kNoCut && has_horn) cut = FindHornCut(rows, begin, end, glyph.width);
  if (cut == kNoCut) return {};

  ByteMap top(glyph.width, cut);
  ByteMapPaste(glyph, top, 0, 0);
  if (has_horn) TrimHorn(top);
  int first_row = 0, first_column = 0;
  return ByteMapInkBox(top, first_row, first_column) ? top : ByteMap{};
}

}  // namespace dorvane
