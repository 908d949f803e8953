/*
 * Finds a line of print above a long black bar at the top of the page, thickens it if it's dotted,
 * and sets the row band to begin below it. The searcher splits the top three inches of level 1 at
 * the bars, takes the first band with enough strokes, and accepts or refuses it by its place,
 * margins and run lengths. Bars and ink are looked for in reduced images, but run lengths in the
 * page itself, so places go back and forth by the shifts. HeaderBandZone reads just the row band,
 * so it has to run after HeaderBandDetect.
 */
#include "engine/prep/header_band.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <span>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/int_profile.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/run_profile.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/row_band.h"
#include "engine/runtime/settings.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

struct Interval {
  int32_t first, last;
};

// Where the values reach the threshold, each narrowed to where they are near its greatest one.
EngineVector<Interval> BarIntervals(std::span<const LongestRun> runs, int32_t threshold) {
  EngineVector<Interval> intervals;
  const auto count = static_cast<int32_t>(runs.size());
  const auto value = [runs](int32_t i) { return runs[static_cast<size_t>(i)].length; };
  for (int32_t i = 0; i < count; ++i) {
    if (value(i) < threshold) continue;
    Interval bar = {i, i};
    int32_t greatest = 0;
    // Moves the outer loop's own i, so the next bar is looked for behind this one.
    for (; i < count && value(i) >= threshold; ++i) greatest = std::max(greatest, value(i));
    bar.last = i - 1;
    // Cuts off the ragged edges of a bar. Lengths of 80, 99, 100, 94 and 85 with a threshold of 80
    // give 95: the first row moves to the 99 and the last to the 94.
    const int32_t near = greatest * 95 / 100;
    while (value(bar.first) < near) ++bar.first;
    for (int32_t end = bar.first + 1; end < bar.last; ++end) {
      if (value(end) <= near) bar.last = end;
    }
    intervals.push_back(bar);
  }
  return intervals;
}

// Black runs of one direction by their length.
struct RunCounts {
  int32_t short_runs = 0, medium = 0, long_runs = 0;
  int32_t peak = 0;  // the most frequent of the short lengths

  RunCounts() = default;
  // Bin 0 and the last bin are in none of the sums. At 200 dots per inch with 51 bins, runs of 1
  // and 2 pixels are short, 3 to 20 medium and 21 to 49 long. Below 100 dots per inch none are
  // short, so peak stays 0 and nothing is dotted.
  RunCounts(std::span<const int32_t> counts, int32_t resolution) {
    const auto end = static_cast<int32_t>(counts.size()) - 1;
    const int32_t short_end = std::min(resolution / 100, end - 1);
    const int32_t medium_end = std::min(resolution / 10, end - 1);
    const auto sum = [counts](int32_t first, int32_t last) {
      int32_t total = 0;
      for (int32_t i = first; i <= last; ++i) total += counts[static_cast<size_t>(i)];
      return total;
    };
    short_runs = sum(1, short_end);
    medium = sum(short_end + 1, medium_end);
    long_runs = sum(medium_end + 1, end - 1);
    const auto shortest = counts.begin() + 1;
    if (short_end >= 1) {
      peak = static_cast<int32_t>(std::max_element(shortest, shortest + short_end) - shortest) + 1;
    }
  }

  int32_t All() const { return short_runs + medium + long_runs; }
  bool IsDotted() const { return short_runs > medium + long_runs && peak >= 1; }
  bool IsMostlyLong() const { return long_runs > short_runs + medium; }
};

// Text at the top of the page, in rows of the page; other lengths in hundredths of an inch.
struct HeaderBand {
  int32_t top = 0, bottom = 0;
  int32_t bar_end = 0;
  int32_t position = 0;  // of its top
  int32_t left = 0, right = 0, width = 0;
  int32_t gap = 0;  // down to the end of the bar
  RunCounts across, down;
  // In pixels of the page: the lengths of the lines to dilate with. Below 2 there is no dilation.
  int32_t grow_x = 0, grow_y = 0;

  int32_t Height() const { return bottom - top + 1; }
};

class HeaderSearcher {
 public:
  HeaderSearcher(const PageRecord& page, const PrepMaskParams& params, HeaderSearch search,
                 const Bitmap& level1)
      : page_(page),
        shifts_(params.resolution.shifts),
        search_(search),
        limit_(std::min(params.resolution.y * 6 / 10, level1.height() - 1)) {
    constexpr int32_t kWord = 32;
    const int32_t rows = std::min(3 * params.resolution.y, level1.height() - 1);
    // Rounded up to a multiple of 32, so the height also divides by 4 for the reduced image; 250
    // rows become 256.
    top_ = Bitmap(level1.width(), (rows + kWord - 1) / kWord * kWord);
    BitmapCopyWords(level1, top_);
    reduced_ = Bitmap(top_.width() / 4, top_.height() / 4);
    BitmapScaleXY(top_, reduced_, 2, 1);
    // Closing has to come first: it joins the letters to words, and opening then removes what's
    // still shorter than 4 pixels. The other way round, thin letters would be lost.
    MorphCloseLine(reduced_, reduced_, 4);
    MorphOpenLine(reduced_, reduced_, 4);
  }

  std::optional<HeaderBand> Find() const {
    const EngineVector<LongestRun> runs = LongestRunProfile(
        top_, RunColour::kBlack, RunDirection::kRows, {0, 0, top_.width() - 1, top_.height() - 1});
    int32_t first = 0;
    for (const Interval& bar : BarIntervals(runs, (page_.width >> shifts_.x) * 8 / 10)) {
      if (first > limit_) break;
      const auto band = BandAbove(first, bar);
      // Letters give many black runs down the columns: a band of 20 rows needs over 140. With
      // fewer, the search goes on below this bar.
      if (band && band->down.All() > 7 * band->Height()) return band;
      first = bar.last + 1;
    }
    return std::nullopt;
  }

  // Judges the one band that Find returned; after a refusal no other band is tried.
  bool Accepts(const HeaderBand& band) const {
    using enum HeaderSearch;
    const int32_t y = page_.y_resolution;
    if (band.Height() > y / 3) return false;
    const int32_t below = band.bar_end >> (shifts_.y + 2);
    const Rect text = InkOf(below, below + (y / 4 >> (shifts_.y + 2)) - 1);
    const auto margins_differ = [&](int32_t least) {
      const HeaderBand lower = MarginsOf(text);
      return std::abs(lower.left - band.left) >= least &&
             std::abs(lower.right - band.right) >= least;
    };
    const bool has_text_below = !text.IsEmpty() && band.gap < 50;
    // Text close below that shares a margin with the band, on one side at least, makes the band
    // look like part of the page's own text, set off by a rule.
    if (search_ == kRoughPage && has_text_below && !margins_differ(10)) return false;
    if (search_ == kVeryRoughPage &&
        ((has_text_below && !margins_differ(25)) || band.position >= 15 || band.gap < 26)) {
      return false;
    }
    if ((search_ == kExpected || search_ == kCoarsePage) && band.position < 15) return true;
    if (band.across.IsMostlyLong() || band.down.IsMostlyLong() || band.width < 100) return false;
    if (band.position < 20) return true;
    if (search_ == kRoughPage || band.width < 200 || band.Height() > y / 6) return false;
    // Only kExpected and kCoarsePage get this far. A rough page was refused just above, and on a
    // very rough one the band lies less than 0.15 inch down by now and was accepted.
    return (band.left >= 100 && band.right < 50) || (band.left < 100 && band.right < 100) ||
           band.left < 50;
  }

 private:
  // The ink in rows of the reduced image; empty without any.
  Rect InkOf(int32_t first_row, int32_t last_row) const {
    const int32_t end = std::min(last_row, reduced_.height() - 1);
    if (first_row > end) return {};
    Bitmap rows(reduced_.width(), end - first_row + 1);
    BitmapCopyRect(reduced_, 0, first_row, rows.width(), rows.height(), rows, 0, 0);
    Rect ink = BitmapInkBounds(rows);
    if (ink.left < 0) return {};
    return {ink.left, ink.top + first_row, ink.right, ink.bottom + first_row};
  }

  HeaderBand MarginsOf(const Rect& ink) const {
    const int32_t x = page_.x_resolution, shift = shifts_.x + 2;
    const int32_t left = ink.left << shift;
    // The last page column that the ink covers: with a shift of 3, reduced columns 5 to 10 stand
    // for 40 to 87. The reduced image may reach past the page, so this is held to its width.
    const int32_t right = std::min((ink.right + 1) << shift, page_.width) - 1;
    HeaderBand band;
    band.left = left * 100 / x;
    band.right = (page_.width - 1 - right) * 100 / x;
    band.width = (right - left + 1) * 100 / x;
    return band;
  }

  std::optional<HeaderBand> BandAbove(int32_t first_row, const Interval& bar) const {
    const int32_t height = (bar.first - first_row) << shifts_.y;
    if (height <= page_.y_resolution / 16) return std::nullopt;
    const Rect ink = InkOf(first_row / 4, (bar.first - 1) / 4);
    if (ink.IsEmpty()) return std::nullopt;
    const int32_t y = page_.y_resolution, shift = shifts_.y + 2;
    HeaderBand band = MarginsOf(ink);
    band.top = ink.top << shift;
    band.bottom = std::min((ink.bottom + 1) << shift, page_.height) - 1;
    band.bar_end = ((bar.last + 1) << shifts_.y) - 1;
    band.position = band.top * 100 / y;
    band.gap = (band.bar_end - band.bottom) * 100 / y;
    Measure(band);
    return band;
  }

  void Measure(HeaderBand& band) const {
    // The bounds come from the coarse image, so only the middle three quarters are measured: 18 of
    // 24 rows, from the fourth on.
    const int32_t height = band.Height(), middle = std::max(height * 3 / 4, 1);
    const Bitmap rows = PageRows(page_, band.top + (height - middle) / 2, middle);
    const auto bins = static_cast<size_t>(std::max(page_.x_resolution, page_.y_resolution) / 4 + 1);
    constexpr IpRunCounting kCounting = {.edge_runs = true};
    IntProfile across(bins), down(bins);
    BitmapRunHistogram(rows, across, 1, kCounting);
    BitmapColumnRunHistogram(rows, down, kCounting);
    band.across = RunCounts(across, page_.x_resolution);
    band.down = RunCounts(down, page_.y_resolution);
    // The smaller the dots, the longer the line: at 200 dots per inch a peak of 1 gives 3, a peak
    // of 2 gives 2.
    if (band.across.IsDotted()) band.grow_x = page_.x_resolution / 60 - (band.across.peak - 1);
    if (band.down.IsDotted()) band.grow_y = page_.y_resolution / 50 - (band.down.peak - 1);
    if (band.grow_y < 2) return;
    // Makes room for the dilated print, half a line above and below. The bottom stays where it was
    // if it would reach the last row of the bar; position and gap keep the values found before.
    band.top = std::max(band.top - band.grow_y / 2, 0);
    const int32_t bottom = band.bottom + band.grow_y / 2;
    if (bottom >> shifts_.y < band.bar_end >> shifts_.y) band.bottom = bottom;
  }

  const PageRecord& page_;
  const ReductionShifts shifts_;
  const HeaderSearch search_;
  const int32_t limit_;  // bands begin above it
  Bitmap top_;           // the top of level 1,
  Bitmap reduced_;       // and a quarter of it, letters joined to words
};

}  // namespace

void HeaderBandDetect(const PageRecord& page, const PrepMaskParams& params, HeaderSearch search,
                      const Bitmap& page_level1) {
  const HeaderSearcher searcher(page, params, search, page_level1);
  const std::optional<HeaderBand> band = searcher.Find();
  if (!band || !searcher.Accepts(*band)) return;
  // Nothing is copied back after the dilations, so they rely on PageRows giving the page's own
  // pixels.
  Bitmap rows = PageRows(page, band->top, band->Height());
  if (band->grow_x > 1) MorphDilateLine(rows, rows, band->grow_x);
  if (band->grow_y > 1) MorphDilateVLine(rows, rows, band->grow_y);
  RowBandSetTop(band->bottom);
  if (search == HeaderSearch::kVeryRoughPage) PageSetCoarse();
}

void HeaderBandZone() {
  const int32_t bottom = RowBandGetTop();
  if (bottom <= 0) return;
  const int32_t right = CurrentPage().width - 1;
  const PartitionScope memory(Partition::kPermanent);
  ZoneUpdate(kNewZone, {{ZoneProperty::kType, ZoneType::kSeparate}},
             EngineVector<Point>{{0, 0}, {right, 0}, {right, bottom}, {0, bottom}});
}

}  // namespace dorvane
