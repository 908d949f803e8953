/*
 * Measures the print in text zones and attaches the results to them. A measurement frees the
 * earlier stats, then looks at each zone twice: first for run lengths in the page's own rows and
 * line heights on the reduced page, then for the long edges of its letters. The line counts add up
 * in a total shared by the whole page. Once zones have stats, their texture alone can be measured
 * again for a page that was turned, before layout analysis runs. The reduced page and the shifts
 * passed with it must belong to the current page.
 */
#include "engine/prep/zone_image_stats.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <numeric>
#include <span>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/bitmap_turn.h"
#include "engine/bitmap/image_region.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/layout_hooks.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/median.h"
#include "engine/runtime/pool.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

Pool<ZoneImageStats> g_pool("zone image stats", kPageLifetime, 32);
constexpr ZoneAttachment<ZoneImageStats> kStats(ZoneProperty::kImageStats);

struct State {
  int line_total = -1;
};
State g_state;

void Release(ZoneImageStats* stats) {
  g_pool.Free(stats);
}

// A part of the reduced page that holds a zone, and the zone's shape drawn over it.
struct ZoneView {
  ZoneView(int zone, const ReductionShifts& reduction) : shifts(reduction) {
    const Rect box = RectIntersection(ZoneGetBox(zone), CurrentPage().Box());
    // The view is widened to whole groups of eight columns: reduced columns 13 to 50 become 8 to
    // 55, a shape 48 wide. Zone pixels are painted relative to this corner, so x0 and y0 must go
    // along wherever the shape is laid over a page.
    x0 = (box.left >> shifts.x) & ~7;
    y0 = box.top >> shifts.y;
    const int32_t end = ((box.right >> shifts.x) | 7) + 1;
    shape = Bitmap(end - x0, (box.bottom >> shifts.y) - y0 + 1);
    ZonePaint(zone, shape, {.x_shift = shifts.x, .y_shift = shifts.y, .x0 = x0, .y0 = y0});
  }

  ReductionShifts shifts;
  int32_t x0 = 0, y0 = 0;
  Bitmap shape;
};

// The first place where the counts up to it make half of them all.
size_t MedianPlace(std::span<const int32_t> counts) {
  const int64_t total = std::accumulate(counts.begin(), counts.end(), int64_t{0});
  int64_t sum = 0;
  for (size_t i = 0; i < counts.size(); ++i) {
    sum += counts[i];
    // Doubling the sum avoids fractions and takes the lower middle: counts {0, 3, 1, 2} make 6 and
    // give place 1, where the sum is 3. If all counts are 0, the first place is returned at once.
    if (2 * sum >= total) return i;
  }
  return 0;
}

// How many lines of text lie below one another at most: the image falls into bands, and the bands
// into columns of pixels, which cross the lines.
int32_t LineCrossings(const Bitmap& image, int32_t line_height, const ReductionShifts& shifts) {
  constexpr int32_t kMostBands = 20;
  // A row of the turned image is a column of the zone, so each long black run in it is one line of
  // text being crossed.
  const Bitmap turned = BitmapRotate90Cw(image);
  const ImageRegion region(turned);
  // A band is five line heights wide, changed from reduced rows to reduced columns by way of page
  // pixels. With a line height of 10 and shifts of 1 down and 3 across, that is (20 * 5) >> 3 = 12
  // columns.
  const int32_t band_rows =
      std::clamp(((line_height << shifts.y) * 5) >> shifts.x, 1, std::max(turned.height(), 1));
  const int32_t least_run = std::max(line_height / 3, 1);
  const int32_t end = std::min(turned.height(), kMostBands * band_rows);
  int32_t most = 0;
  EngineVector<int32_t> counts;
  for (int32_t first = 0; first < end; first += band_rows) {
    counts.clear();
    for (int32_t y = first; y < std::min(first + band_rows, end); ++y) {
      int32_t count = 0;
      region.VisitRuns(y, InkColour::kBlack,
                       [&](IpRun run) { count += run.last - run.first + 1 >= least_run; });
      // Columns that cross no line are left out, or the white between words and columns would pull
      // the median down.
      if (count > 0) counts.push_back(count);
    }
    if (counts.empty()) continue;
    // The median keeps a few odd columns from deciding for a band, and the maximum keeps short
    // bands from hiding a long one: medians of 3, 12 and 9 give 12.
    most = std::max(most, Median(counts));
  }
  return most;
}

// How many runs of each length there are in some rows of the page itself.
EngineVector<int32_t> RowRuns(const ZoneView& view, InkColour ink) {
  const PageRecord& page = CurrentPage();
  const Bitmap rows = PageRows(page, 0, page.height);
  const RunShape shape = BitmapToRunShape(view.shape);
  constexpr int32_t kLongest = 1023;
  // Runs over half an inch are dropped as too long for strokes. At 300 dots per inch the lengths 0
  // to 150 are kept; the cap bounds the table at high resolutions.
  const int32_t longest = std::min(page.x_resolution / 2, kLongest);
  EngineVector<int32_t> counts(static_cast<size_t>(longest) + 1);
  if (shape.IsEmpty()) return counts;
  // The shape is in reduced pixels. The shifts and offsets lay it over the full rows, so the run
  // lengths come out in page pixels.
  const ImageRegion region(rows, shape,
                           {.x_shift = view.shifts.x,
                            .y_shift = view.shifts.y,
                            .x_offset = view.x0,
                            .y_offset = view.y0});
  const int32_t step = 4 << view.shifts.y;
  for (int32_t y = region.bounds().top; y <= region.bounds().bottom; y += step) {
    region.VisitRuns(y, ink, [&](IpRun run) {
      const int32_t length = run.last - run.first + 1;
      if (length <= longest) ++counts[static_cast<size_t>(length)];
    });
  }
  return counts;
}

// Runs that differ by less than a hundredth of half an inch count as equal.
int32_t TypicalRun(std::span<const int32_t> runs) {
  // At 300 dots per inch the unit is 2, so lengths 6 and 7 share class 3, which is given back as
  // 6. Below 100 the quotient would be 0, and the divisions need at least 1.
  const int32_t unit = std::max((CurrentPage().x_resolution + 100) / 200, 1);
  EngineVector<int32_t> counts((runs.size() - 1) / static_cast<size_t>(unit) + 1);
  for (size_t i = 0; i < runs.size(); ++i) counts[i / static_cast<size_t>(unit)] += runs[i];
  const auto peak = std::ranges::max_element(counts);
  const int64_t total = std::accumulate(counts.begin(), counts.end(), int64_t{0});
  const auto frequent = static_cast<int32_t>(peak - counts.begin());
  const auto median = static_cast<int32_t>(MedianPlace(counts));
  // Touching letters and bars add long runs that push the median up, so a shorter peak wins if it
  // holds more than a quarter of the runs. A peak within a tenth of the median wins too. Without
  // runs both places are 0, neither test holds, and the result is 0.
  const bool is_clear = frequent < median && int64_t{*peak} * 4 > total;
  const bool is_near = std::abs(frequent - median) * 100 < median * 10;
  return (is_clear || is_near ? frequent : median) * unit;
}

// The mean of the runs about as long as the typical one, in hundredths of a pixel.
int32_t StrokeWidth(std::span<const int32_t> runs, int32_t typical) {
  // Each round averages the lengths from half to one and a half times the last width. With equally
  // many runs of 3 and 4 pixels and a typical run of 2, the width goes from 200 to 300, as 4 is
  // still outside, then to 350, where it stays.
  int64_t width = std::max(typical, 1) * int64_t{100};
  for (int round = 0; round < 3; ++round) {  // the typical run is a rough place to begin at
    int64_t count = 0, sum = 0;
    for (size_t length = 1; length < runs.size(); ++length) {
      const auto hundredths = static_cast<int64_t>(length) * 100;
      if (2 * hundredths < width || 2 * hundredths > 3 * width) continue;
      count += runs[length];
      sum += runs[length] * hundredths;
    }
    // With nothing near the width, the last value stands, which also avoids a division by zero.
    if (count == 0) break;
    width = sum / count;
  }
  return static_cast<int32_t>(width);
}

// Fills in the run length, stroke width, line height and line count. The first two come from the
// page itself, as thin strokes would be lost at the reduced scale; the others from the reduced
// image, whose letters are first smeared into bars.
void MeasureLines(int zone, const Bitmap& page, const ReductionShifts& shifts,
                  ZoneImageStats& stats) {
  const ZoneView view(zone, shifts);
  const bool is_inverted = ZoneIsInvertedFlag(zone);
  const EngineVector<int32_t> runs =
      RowRuns(view, is_inverted ? InkColour::kWhite : InkColour::kBlack);
  stats.run_length = TypicalRun(runs);
  stats.stroke_width = StrokeWidth(runs, stats.run_length);

  const Bitmap& shape = view.shape;
  Bitmap image =
      BitmapCopyArea(page, view.x0, view.y0, shape.width(), shape.height(), shape.margins());
  // Inverting must come before the cut to the shape, or everything outside the zone would become
  // ink.
  if (is_inverted) image = MaskInverse(image);
  MaskKeep(image, shape);

  // Letters are joined to lines, but columns of small print stay apart.
  const int32_t x_resolution = CurrentPage().x_resolution;
  // The gap is an inch at most. Where strokes are thin, up to a twentieth of an inch, twice the
  // typical white height between the lines limits it further.
  int32_t gap = x_resolution >> shifts.x;
  if (stats.run_length <= x_resolution / 20) {
    gap = std::min(2 * ColumnRunMedian(image, IpRunMeasure::kWhite), gap);
  }
  RunLengthClose(image, image, std::min(gap, image.width() - 1));
  // Closing may have filled white that lies outside the shape, so the shape is applied again.
  MaskKeep(image, shape);
  // Now that letters are bars, black runs down the columns are as long as a line is high.
  // LineCrossings takes this in reduced rows, while the stats hold page rows.
  const int32_t line_height = ColumnRunMedian(image, IpRunMeasure::kBlack);
  stats.line_height = line_height << shifts.y;
  stats.line_count = LineCrossings(image, line_height, shifts);
}

// Long edges have white on their left in some rows below each other, and ink two pixels further on.
// Slanted ones go one pixel to the left from each of these rows to the next.
struct EdgeRows {
  int count = 0;  // 3 or 4; 0 where a page's resolutions have none
  int distance = 0;
  bool halves_height = false;
};
EdgeRows EdgeRowsFor(const PageRecord& page) {
  constexpr int32_t kFine = 250;
  // A resolution of 200 by 100 gives 200 and so three rows at a distance of 2, which cover as much
  // paper as a distance of 4 at 200 by 200. With 100 by 200 the aspect is 50, and the height is
  // halved first to make the pixels square.
  const int32_t aspect = page.x_resolution * 100 / page.y_resolution;
  const bool is_square = aspect >= 96 && aspect <= 104;
  if (page.x_resolution >= kFine || page.y_resolution >= kFine) {
    if (is_square) return {4, 4};
  } else if (aspect >= 191 && aspect <= 209) {
    return {3, 2};
  } else if (is_square) {
    return {3, 4};
  } else if (aspect >= 49 && aspect <= 52) {
    return {3, 4, true};
  }
  return {};
}

// Turns pixels of ink into those where an edge begins, in place.
IP_WIDE_LOOPS
void FindEdges(uint32_t* words, ptrdiff_t count) {
  for (ptrdiff_t i = 0; i < count; ++i) {
    // The leftmost pixel is the highest bit, so the shift brings the pixel two to the right into
    // place. Going upwards is what allows working in place: words[i + 1] must still hold ink. The
    // word after the last is read too.
    words[i] = ~words[i] & (words[i] << 2 | words[i + 1] >> 30);
  }
}

// The long edges that begin in the first of these rows.
IP_WIDE_LOOPS
void FindLongEdges(const std::array<const uint32_t*, 4>& rows, const std::array<int, 4>& slant,
                   size_t words, uint32_t* __restrict slanted, uint32_t* __restrict upright) {
  const auto [a, b, c, d] = rows;
  const auto moved = [](const uint32_t* row, size_t i, int by) {
    // The shift is split in two because `by` may be 0, and a shift of a 32-bit word by 32 is
    // undefined.
    return row[i] << by | row[i + 1] >> 1 >> (31 - by);
  };
  for (size_t i = 0; i < words; ++i) {
    // With three rows, c and d are the same row and its slant is 0, so the fourth term changes
    // nothing.
    upright[i] = a[i] & b[i] & c[i] & d[i];
    slanted[i] = moved(a, i, slant[0]) & moved(b, i, slant[1]) & moved(c, i, slant[2]) & d[i];
  }
}

// How many edges end, as far as it matters.
int32_t CountEnds(const Bitmap& edges) {
  constexpr int32_t kEnough = 21;
  int32_t count = 0;
  for (int32_t y = 0; y < edges.height() && count < kEnough; ++y) {
    const uint32_t *const row = edges.Words(y), *const below = edges.Words(y + 1),
                          *const last = edges.Words(y + 2);
    for (int i = 0; i < edges.words_per_row(); ++i) {
      const uint32_t next = row[i] << 1 | row[i + 1] >> 31;
      const uint32_t others =
          row[i] | below[i] | below[i] << 1 | below[i + 1] >> 31 | last[i] << 2 | last[i + 1] >> 30;
      // An edge pixel counts as an end if it is the left one of its group and no edge goes on near
      // it in the next two rows.
      count += std::popcount(next & ~others);
    }
  }
  return std::min(count, kEnough);
}

void MeasureTexture(int zone, ZoneImageStats& stats) {
  const PageRecord& page = CurrentPage();
  const EdgeRows edges = EdgeRowsFor(page);
  if (edges.count == 0) return;
  const Rect box = RectIntersection(ZoneGetBox(zone), page.Box());
  if (box.IsEmpty()) return;

  // The zone's shape is painted first and the page's ink is then combined with it by AND, which
  // leaves just the ink inside the zone.
  Bitmap ink = BitmapForBox(box);
  ZonePaint(zone, ink, {.x0 = box.left, .y0 = box.top});
  BitmapBlit(PageRows(page, 0, page.height), box.left, box.top, box.Width(), box.Height(), ink, 0,
             0, kIpBlitAnd);
  if (edges.halves_height) {
    Bitmap halved(ink.width(), ink.height() / 2);
    BitmapHalveHeight(ink, halved, RasterOpCode::kOr);
    ink = std::move(halved);
  }
  ink.TurnTo(PixelOrder::kLibrary);
  FindEdges(ink.Words(0), ink.Words(ink.height()) - ink.Words(0));
  const auto words = static_cast<size_t>(ink.words_per_row());
  EngineVector<uint32_t> slanted(words), upright(words);
  int64_t slanted_count = 0, upright_count = 0;
  for (int32_t y = 0; y < ink.height(); ++y) {
    const auto row = [&](int number) { return ink.Words(y + number * edges.distance); };
    const int last = edges.count - 1;
    // With four rows the slants are 3, 2 and 1, so an edge must move 3 pixels to the left between
    // the first row and the last.
    FindLongEdges({row(0), row(1), row(2), row(last)}, {last, last - 1, last - 2}, words,
                  slanted.data(), upright.data());
    slanted_count += BitCountInk(slanted);
    upright_count += BitCountInk(upright);
    // Row y can be overwritten here because later rounds read rows further down.
    for (size_t i = 0; i < words; ++i) row(0)[i] = slanted[i] | upright[i];
  }

  stats.texture_count = CountEnds(ink);
  const int64_t edge_count = slanted_count + upright_count;
  stats.texture_ratio = edge_count > 0 ? static_cast<int32_t>(slanted_count * 100 / edge_count) : 0;
  // The score is lowest where the ratio is undecided. At a ratio of 40 the distance is 21, and
  // even the full 21 ends give just 50; at a ratio of 0 it is 4.2, and 21 ends give 99.
  const double distance = 210.0 / (std::abs(stats.texture_ratio - 40) + 10);
  stats.texture_score = static_cast<int32_t>(100 / (1 + std::exp(distance - stats.texture_count)));
}

}  // namespace

int32_t ColumnRunMedian(const Bitmap& image, IpRunMeasure measure) {
  EngineVector<int32_t> counts(static_cast<size_t>(image.height()) + 1);
  BitmapColumnRunHistogram(image, counts, {.measure = measure, .edge_runs = true});
  // Without any runs the median place is 0, so the lower bound makes the result 1.
  return static_cast<int32_t>(std::max<size_t>(MedianPlace(counts), 1));
}

void ZoneImageStatsMeasure(const Bitmap& page, const ReductionShifts& shifts) {
  kStats.ReleaseWith<Release>();
  g_state.line_total = 0;
  for (const int zone : ZoneWalk(kTextZonesInOutputOrder)) {
    const ZoneType type = ZoneGetType(zone);
    if (type == ZoneType::kVerticalRule || type == ZoneType::kHorizontalRule) continue;
    // A zone wholly off the page would give ZoneView an empty box, so it gets no stats.
    if (RectIntersection(ZoneGetBox(zone), CurrentPage().Box()).IsEmpty()) continue;
    ZoneImageStats* const stats = g_pool.New();
    kStats.Set(zone, stats);
    MeasureLines(zone, page, shifts, *stats);
    MeasureTexture(zone, *stats);
    g_state.line_total += stats->line_count;
  }
}

const ZoneImageStats* ZoneImageStatsOf(int zone) {
  return kStats.Get(zone);
}

int ZoneImageStatTotal() {
  return g_state.line_total;
}

void ZoneImageStatsReset() {
  g_state = {};
}

void RezoneByZoneStats() {
  bool has_stats = false;
  for (const int zone : ZoneWalk(kTextZonesInOutputOrder)) {
    ZoneImageStats* const stats = kStats.Get(zone);
    if (stats == nullptr) continue;
    has_stats = true;
    // Half a turn keeps heights and run lengths, but right edges become left ones, and FindEdges
    // looks at left edges. The line values are therefore kept.
    MeasureTexture(zone, *stats);
  }
  if (!has_stats) return;
  // The box masks are there just for the time of the layout hook and are freed right after it.
  BoxZoneMasksCreate();
  Layout().auto_zone();
  BoxZoneMasksFree();
}

}  // namespace dorvane
