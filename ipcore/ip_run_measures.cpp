/*
 * Counts run lengths and pitches into a histogram of the caller's, and the set bits of a
 * rectangle. Both histogram functions go through Check first, so that they refuse alike, and hand
 * the lengths they accept to a LengthCounter, which picks the place and the amount. Along rows the
 * runs come from IpVisitRuns; along columns words are compared with the row above, and the row
 * where each column's run began is remembered. Histograms are added to and not cleared, so several
 * calls can be summed in one. IpCountBits stands apart and needs no context.
 */
#include "ipcore/ip_run_measures.h"

#include <algorithm>
#include <bit>

#include "ipcore/ip_row_scan.h"

namespace dorvane {
namespace {

class LengthCounter {
 public:
  // The options are copied, but the histogram is only viewed and must outlive the counter.
  LengthCounter(const IpRunCounting& counting, std::span<uint32_t> histogram)
      : counting_(counting), histogram_(histogram) {}

  // With 6 places, a length of 9 is dropped, or with `overflow` goes into place 5. There it adds
  // 1, or when weighted its full 9 and not 5.
  void Add(int32_t length) const {
    auto place = static_cast<size_t>(length);
    if (place >= histogram_.size()) {
      // An empty histogram has no last place: size() - 1 would wrap round.
      if (!counting_.overflow || histogram_.empty()) return;
      place = histogram_.size() - 1;
    }
    histogram_[place] += counting_.weighted ? static_cast<uint32_t>(length) : 1;
  }

 private:
  IpRunCounting counting_;
  std::span<uint32_t> histogram_;
};

// The order decides which status wins: a pitch with edge runs is a bad argument even without a
// context, while a missing context comes before a bad measure or rectangle.
IpStatus Check(const IpContext* context, const IpSourceRows& image, int32_t x, int32_t y,
               int32_t width, const IpRunCounting& counting) {
  const bool pitch = counting.measure == IpRunMeasure::kPitch;
  if (pitch && counting.edge_runs) return kIpBadArgument;
  if (context == nullptr) return kIpNoMemory;
  const bool known =
      pitch || counting.measure == IpRunMeasure::kWhite || counting.measure == IpRunMeasure::kBlack;
  // Added in 64 bits, so that a large x and width cannot wrap to an end that seems to fit.
  const bool inside = x >= 0 && y >= 0 && width >= 0 && image.Hold(int64_t{x} + width);
  return known && inside ? kIpOk : kIpBadArgument;
}

// Relies on runs coming from left to right. In columns 0 to 9 with runs that begin at 0, 4 and 7,
// only 7 - 4 = 3 counts, since the run at 0 may have begun earlier. The first run found never
// counts, as `start` is still the span's first column.
void CountPitches(const uint32_t* row, IpRun columns, const LengthCounter& counter) {
  int32_t start = columns.first;  // of the run before; one at the span's end may begin outside
  IpVisitRuns(row, columns, true, [&](IpRun run) {
    if (start > columns.first) counter.Add(run.first - start);
    start = run.first;
  });
}

}  // namespace

IpStatus IpRunLengthHistogram(IpContext* context, IpSourceRows image, int32_t x, int32_t y,
                              int32_t width, int32_t height, int32_t row_step,
                              const IpRunCounting& counting, std::span<uint32_t> histogram) {
  const IpStatus status = Check(context, image, x, y, width, counting);
  if (status != kIpOk) return status;
  if (row_step < 1) return kIpBadArgument;

  const LengthCounter counter(counting, histogram);
  const IpRun columns{x, x + width - 1};
  // 64 bits keep the last step past the end from overflowing.
  for (int64_t line = y; line < int64_t{y} + height; line += row_step) {
    if (counting.measure == IpRunMeasure::kPitch) {
      CountPitches(image[line], columns, counter);
      continue;
    }
    IpVisitRuns(image[line], columns, counting.measure == IpRunMeasure::kBlack, [&](IpRun run) {
      const bool inner = run.first > columns.first && run.last < columns.last;
      if (inner || counting.edge_runs) counter.Add(run.Length());
    });
  }
  return kIpOk;
}

// Rows are compared with the row above, a word at a time; only pixels that differ from it begin or
// end a run of their column.
IpStatus IpColumnRunLengthHistogram(IpContext* context, IpSourceRows image, int32_t x, int32_t y,
                                    int32_t width, int32_t height, const IpRunCounting& counting,
                                    std::span<uint32_t> histogram) {
  const IpStatus status = Check(context, image, x, y, width, counting);
  if (status != kIpOk) return status;
  if (width == 0 || height < 1) return kIpOk;

  const LengthCounter counter(counting, histogram);
  const bool pitch = counting.measure == IpRunMeasure::kPitch;
  // Turns white pixels into set bits, so that the loop below deals with runs of set bits only.
  const uint32_t flip = counting.measure == IpRunMeasure::kWhite ? ~0u : 0;
  const int32_t first_word = x / 32, last_word = (x + width - 1) / 32;
  // Where the run of each column begins, in rows from the top. 0 is the edge: without edge runs,
  // what begins there does not count.
  IpWork<int32_t> starts(context, static_cast<size_t>(last_word - first_word + 1) * 32,
                         IpWorkStart::kZero);
  if (!starts) return kIpNoMemory;

  // One round more than there are rows: the row after the last counts as clear and ends the runs
  // that reach the bottom. Only edge runs need it.
  for (int32_t line = 0; line <= height; ++line) {
    const uint32_t* above = line > 0 ? image[int64_t{y} + line - 1] : nullptr;
    const uint32_t* row = line < height ? image[int64_t{y} + line] : nullptr;
    if (row == nullptr && !counting.edge_runs) break;
    for (int32_t word = first_word; word <= last_word; ++word) {
      uint32_t inside = ~0u;
      if (word == first_word) inside &= ~0u >> x % 32;
      if (word == last_word) inside &= IpLastWordMask(int64_t{x} + width);
      // Flipped before it is masked; the other way round, columns outside the rectangle would turn
      // into set bits.
      const uint32_t pixels = row == nullptr ? 0 : (row[word] ^ flip) & inside;
      const uint32_t before = above == nullptr ? 0 : (above[word] ^ flip) & inside;
      for (uint32_t edges = pixels ^ before; edges != 0;) {
        const int bit = std::countl_zero(edges);
        const uint32_t pixel = 0x80000000u >> bit;
        edges ^= pixel;
        int32_t& start = starts[static_cast<size_t>((word - first_word) * 32 + bit)];
        const bool begins = (pixels & pixel) != 0;
        if (begins == pitch && (start > 0 || counting.edge_runs)) counter.Add(line - start);
        if (begins) start = line;
      }
    }
  }
  return kIpOk;
}

// A rectangle that is empty or does not fit the row counts as 0, so the result cannot tell a
// refusal from a blank area.
uint32_t IpCountBits(IpSourceRows image, int32_t x, int32_t y, int32_t width, int32_t height,
                     int depth) {
  if (x < 0 || y < 0 || width < 1 || !image.Hold(int64_t{x} + width, depth)) return 0;
  // The rectangle in bits, with `end_bit` just past it. At depth 8, x = 3 and width 2 give bits 24
  // to 39, which lie in words 0 and 1.
  const int64_t first_bit = int64_t{x} * depth, end_bit = (int64_t{x} + width) * depth;
  const int64_t first_word = first_bit / 32, last_word = (end_bit - 1) / 32;
  const uint32_t first_mask = ~0u >> first_bit % 32, last_mask = IpLastWordMask(end_bit);
  int count = 0;
  for (int64_t line = y; line < int64_t{y} + height; ++line) {
    const uint32_t* row = image[line];
    // Within one word both masks must apply together; taken as a first and a last word, it would
    // be counted twice.
    if (first_word == last_word) {
      count += std::popcount(row[first_word] & first_mask & last_mask);
      continue;
    }
    count += std::popcount(row[first_word] & first_mask);
    for (int64_t word = first_word + 1; word < last_word; ++word) count += std::popcount(row[word]);
    count += std::popcount(row[last_word] & last_mask);
  }
  return static_cast<uint32_t>(count);
}

}  // namespace dorvane
