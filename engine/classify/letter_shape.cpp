/*
 * Measures the ink of a letter for the classifiers: row extents, side profiles, lean, stroke
 * width, pixel count and glyph bitmaps. A letter has its ink either in the blobs of its combs or
 * in a glyph bitmap of its own, and most measures go through one visitor that gives runs in page
 * coordinates for both. The glyph functions work in the bitmap's own rows and columns instead, so
 * results of the two kinds must not be mixed without adding the box's corner.
 */
#include "engine/classify/letter_shape.h"

#include <algorithm>
#include <span>

#include "engine/classify/word.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Calls visit(const Span&) for every run of ink; runs may reach out of the letter's box.
template <typename Visit>
void ForEachRun(const Letter& letter, Visit visit) {
  // Glyph runs count from the bitmap's corner and are moved to the page here. The loop below then
  // has nothing to visit, so no ink is reported twice.
  if (letter.combs == nullptr) {
    ForEachRunOfGlyph(letter, [&](int row, int first, int last) {
      const Rect& box = letter.box;
      visit(Span{box.top + row, box.left + first, box.left + last});
    });
  }
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    if ((comb->blob->flags & kBlobRemoved) != 0) continue;
    for (const Span& span : comb->blob->spans) visit(span);
  }
}

// The length below which half of the runs lie. `counts` tells how many there are of each length,
// and `total` how many in all.
int MedianRun(std::span<const int32_t> counts, int total) {
  // The rank of the middle run, counted from 0: 5 for ten runs, 0 for a single one. `total` must
  // be at least 1 and no more than `counts` holds, or the loop below would run past the end.
  const int middle = std::min((total + 1) / 2, total - 1);
  int median = 0, before = 0;
  while (before + counts[static_cast<size_t>(median)] <= middle) {
    before += counts[static_cast<size_t>(median++)];
  }
  const int until = before + counts[static_cast<size_t>(median)];
  // The middle lies among the first runs of this length, right behind many shorter ones.
  const bool is_shorter = until - middle > middle - before && before > middle - middle / 4;
  // With five runs of length 3 and five of length 4 the middle is rank 5, the first of length 4,
  // and the answer is 3. With four and six it is 4, as four shorter runs are not above 5 - 5 / 4.
  return is_shorter ? median - 1 : median;
}

}  // namespace

EngineVector<InkExtent> LetterRowExtents(const Letter& letter) {
  return LetterRowExtents(letter, letter.box);
}

// One extent for each row of the box, in page columns, with runs cut to the box. Runs of the same
// row merge, so white between them is not seen; a row without ink keeps an empty extent.
EngineVector<InkExtent> LetterRowExtents(const Letter& letter, const Rect& box) {
  EngineVector<InkExtent> extents(static_cast<size_t>(box.Height()));
  ForEachRun(letter, [&](const Span& run) {
    if (run.row < box.top || run.row > box.bottom) return;
    const int first = std::max(run.first, box.left);
    const int last = std::min(run.last, box.right);
    if (first <= last) extents[static_cast<size_t>(run.row - box.top)].Add(first, last);
  });
  return extents;
}

// Columns are those of the page, not of the box; -1 stands for a row without ink.
EngineVector<int32_t> LetterLeftProfile(const Letter& letter) {
  EngineVector<int32_t> profile;
  for (const InkExtent& row : LetterRowExtents(letter)) {
    profile.push_back(row.HasInk() ? row.first : -1);
  }
  return profile;
}

EngineVector<int32_t> LetterRightProfile(const Letter& letter) {
  EngineVector<int32_t> profile;
  for (const InkExtent& row : LetterRowExtents(letter)) {
    profile.push_back(row.HasInk() ? row.last : -1);
  }
  return profile;
}

// Pairs each row of the upper third with its mirror row in the lower third. Paired rows lie
// rows_between apart on average, and `lean` counts both sides, hence the 2. For 30 rows that is
// ten pairs, 20 rows apart, and the sum must reach 58, since 58 * 7 is the first product above
// 400. A letter of fewer than three rows has no pairs, and `lean > 0` makes it false.
bool LeansFar(const Letter& letter) {
  constexpr int kLeastLean = 7;  // rows for each column
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const size_t third = rows.size() / 3;
  int64_t lean = 0;  // of both sides, summed over the rows of the upper and the lower third
  for (size_t row = 0; row < third; ++row) {
    const InkExtent &upper = rows[row], &lower = rows[rows.size() - 1 - row];
    if (!upper.HasInk() || !lower.HasInk()) return false;
    lean += upper.first + upper.last - lower.first - lower.last;
  }
  const auto rows_between = static_cast<int64_t>(rows.size() - third);
  return lean > 0 && lean * kLeastLean >= 2 * rows_between * static_cast<int64_t>(third);
}

// The median length of the horizontal runs, leaving out an eighth of the height at the top and at
// the bottom, where bars and serifs would count as strokes. A box of 20 by 30 skips 3 rows at each
// end and calls runs of up to 11 short.
void LetterStrokeWidth(Letter& letter) {
  const int height = letter.box.Height();
  const int width = letter.box.Width();
  const int smaller_side = std::min(height, width);
  const int short_limit = smaller_side / 16 + smaller_side / 2;
  const int margin = height / 8;

  EngineVector<int32_t> counts(static_cast<size_t>(width) + 1);  // by length
  int all = 0, short_ones = 0;
  ForEachRun(letter, [&](const Span& run) {
    if (run.row < letter.box.top + margin || run.row > letter.box.bottom - margin) return;
    const int length = run.last - run.first + 1;
    // Runs may reach out of the box, and a longer one would index past the end of `counts`.
    if (length > width) return;
    ++counts[static_cast<size_t>(length)];
    ++all;
    short_ones += length <= short_limit;
  });
  // When there are enough short runs, the median is theirs alone. `counts` is ordered by length,
  // so passing a smaller total is enough to leave the long ones out.
  const bool enough_short_ones = short_ones > std::max(1, all / 16);
  const int total = enough_short_ones ? short_ones : all;
  letter.stroke_width =
      total == 0 ? 0 : static_cast<uint16_t>(std::min(MedianRun(counts, total), smaller_side));
}

int64_t LetterPixelCount(const Letter& letter) {
  int64_t pixels = 0;
  if (letter.combs == nullptr) {
    ForEachRunOfGlyph(letter, [&](int, int first, int last) { pixels += last - first + 1; });
  }
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    pixels += comb->blob->pixel_count;
  }
  return pixels;
}

// Blobs further left are allowed if they end clear of the baseline, as an opening quotation mark
// does. With x-height 24 they must end at least 2 rows above it. The loop stops at the first blob
// that is not further left, so it relies on the blobs being ordered by their left edge.
bool MayOpenWord(const WordChunk& word, const Letter& letter) {
  if (letter.box.left == word.box.left) return true;
  if (word.line == nullptr || !word.line->references.is_known) return false;
  const LineReferences& line = word.line->references;
  const Blob* blob = word.blobs;
  while (blob != nullptr && blob->box.left < letter.box.left) {
    if (12 * (line.baseline - blob->box.bottom) < line.x_height) return false;
    blob = blob->next;
  }
  return word.blobs != nullptr;
}

// The result refers to the letter's own glyph or to `scratch`, so both must outlive its use.
// `scratch` is filled only when the letter has no glyph.
const ByteMap& LetterGlyph(const Letter& letter, ByteMap& scratch) {
  if (!letter.glyph.IsEmpty()) return letter.glyph;
  scratch.Reset(letter.box.Width(), letter.box.Height());
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    ByteMapPaintRuns(*comb->blob, letter.box, 1, scratch);
  }
  return scratch;
}

GlyphSize LetterGlyphSize(const Letter& letter) {
  if (!letter.glyph.IsEmpty()) return {letter.glyph.width, letter.glyph.height};
  return {letter.box.Width(), letter.box.Height()};
}

InkGrid LetterInkGrid(const Letter& letter, int columns, int rows) {
  const auto [width, height] = LetterGlyphSize(letter);
  InkGrid grid(width, height, columns, rows);
  ForEachRunOfGlyph(letter, [&](int row, int first, int last) { grid.AddRun(row, first, last); });
  return grid;
}

int ItalicLeanAt(int row) {
  return row / 4;
}

// Moves each row right by a quarter of its distance from the top, which undoes a lean to the
// right. The last row moves furthest and sets the extra width: 20 rows need 19 / 4 = 4 more
// columns.
ByteMap UprightGlyph(const ByteMap& italic) {
  ByteMap upright(italic.width + ItalicLeanAt(italic.height - 1), italic.height);
  for (int y = 0; y < italic.height; ++y) {
    std::copy_n(italic.Row(y), italic.width, upright.Row(y) + ItalicLeanAt(y));
  }
  return upright;
}

ByteMap TightUprightGlyph(const ByteMap& italic) {
  ByteMap upright = UprightGlyph(italic);
  int top = 0, left = 0;
  ByteMapInkBox(upright, top, left);
  return upright;
}

// The stem must be at least 1.2 x-heights high: 24 rows for an x-height of 20. Its narrowest row
// in the upper half, leaving out the very top, must have at least 0.7 of the median width of the
// lower half: with a median of 5, 4 passes and 3 does not. A row without ink counts as 0, so a gap
// like that under the dot of an i fails.
bool IsStemOfL(const EngineVector<InkExtent>& rows, int32_t x_height) {
  if (x_height <= 0 || 5 * static_cast<int>(rows.size()) < 6 * x_height) return false;
  EngineVector<int> widths;
  for (const InkExtent& row : rows) widths.push_back(row.HasInk() ? row.last - row.first + 1 : 0);
  const auto middle = widths.begin() + static_cast<std::ptrdiff_t>(widths.size() / 2);
  const auto below_top = widths.begin() + static_cast<std::ptrdiff_t>(widths.size() / 12 + 1);
  const int narrowest = *std::min_element(below_top, middle);
  return 10 * narrowest >= 7 * Median(EngineVector<int>(middle, widths.end()));
}

}  // namespace dorvane
