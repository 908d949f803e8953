/*
 * Shrinks 1-bit images by halving them one to four times, a word of 32 pixels at a time. The
 * leftmost pixel is the highest bit of a word, and the shifts rely on that. Functions with several
 * thresholds pass them as an array to Reduce, which leaves chains of nothing but 1 or nothing but
 * 4 to ReduceMerged and splits other chains in two, with an image in between; a single threshold
 * goes to IpScale. All paths end in HalveRows, after which the last word of the output row is
 * masked.
 */
#include "ipcore/ip_reduce.h"

#include <algorithm>
#include <span>

#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

constexpr int kAny = 1;  // thresholds
constexpr int kAll = 4;

// Leaves the answer for every block of 2 x 2 pixels at its left column.
template <int kThreshold>
uint32_t CountBlocks(uint32_t upper, uint32_t lower) {
  // `any` marks columns with some black, `both` those with two black pixels, and the shift by one
  // brings the right column onto the left. Take 10 above 11: `any` is 11 and `both` is 10, so at
  // the left column full_column and ink_in_each_column are both set, which means at least three.
  // `both & both << 1` is clear there, so it is not four. What ends up at right columns is
  // meaningless and GatherPairs drops it.
  const uint32_t any = upper | lower, both = upper & lower;
  const uint32_t full_column = both | both << 1, ink_in_each_column = any & any << 1;
  if constexpr (kThreshold == kAny) return any | any << 1;
  if constexpr (kThreshold == 2) return full_column | ink_in_each_column;
  if constexpr (kThreshold == 3) return full_column & ink_in_each_column;
  return both & both << 1;
}

// Moves the left column of every pair to the lower half of the word.
uint32_t GatherPairs(uint32_t pairs) {
  // Each step closes the gaps between groups of 1, 2, 4 and then 8 bits. In 0x80000002, bits 31
  // and 1 end up as bits 15 and 0, which gives 0x8001.
  pairs = pairs >> 1 & 0x55555555;
  pairs = (pairs | pairs >> 1) & 0x33333333;
  pairs = (pairs | pairs >> 2) & 0x0F0F0F0F;
  pairs = (pairs | pairs >> 4) & 0x00FF00FF;
  return (pairs | pairs >> 8) & 0x0000FFFF;
}

// Two rows of `source_words` words become one of `words`; what has no source is white.
template <int kThreshold>
void HalveRows(const uint32_t* __restrict upper, const uint32_t* __restrict lower,
               int64_t source_words, uint32_t* __restrict destination, int64_t words) {
  const auto halve = [&](int64_t i) {
    return GatherPairs(CountBlocks<kThreshold>(upper[i], lower[i]));
  };
  const int64_t whole_words = std::min(words, source_words / 2);
  for (int64_t i = 0; i < whole_words; ++i) {
    destination[i] = halve(2 * i) << 16 | halve(2 * i + 1);
  }
  if (whole_words == words) return;
  // Here the source has run out first. With 5 source words for 4, words 0 to 3 make the first two,
  // word 4 the upper half of the third, and the rest stays white.
  std::fill(destination + whole_words, destination + words, 0);
  if (source_words % 2 != 0) destination[whole_words] = halve(source_words - 1) << 16;
}

IP_WIDE_LOOPS
void HalveRows(int threshold, const uint32_t* upper, const uint32_t* lower, int64_t source_words,
               uint32_t* destination, int64_t words) {
  switch (threshold) {
    case kAny:
      return HalveRows<kAny>(upper, lower, source_words, destination, words);
    case 2:
      return HalveRows<2>(upper, lower, source_words, destination, words);
    case 3:
      return HalveRows<3>(upper, lower, source_words, destination, words);
    default:
      return HalveRows<kAll>(upper, lower, source_words, destination, words);
  }
}

IP_WIDE_LOOPS
void MergeRow(const uint32_t* row, int64_t words, int threshold, uint32_t* merged) {
  if (threshold == kAny) {
    for (int64_t x = 0; x < words; ++x) merged[x] |= row[x];
  } else {
    for (int64_t x = 0; x < words; ++x) merged[x] &= row[x];
  }
}

// Source words up to the end of the last whole block.
int64_t WordsInBlocks(int32_t source_width, int factor) {
  // With a factor of 4, a width of 65 counts as 64 and so as two words: the last pixel belongs to
  // no whole block, and its word is not read.
  return source_width < factor ? 0 : IpRowWords(source_width / factor * int64_t{factor});
}

// Reduction by any power of two when one black pixel is enough, or a white one too much: the rows
// of a block are merged first, and the merged row is then halved as often as it takes.
IpStatus ReduceMerged(IpContext* context, IpRows destination, int32_t width, int32_t height,
                      IpSourceRows source, int32_t source_width, int factor, int threshold) {
  const int64_t source_words = WordsInBlocks(source_width, factor);
  const IpWork<uint32_t> work(context, 2 * static_cast<size_t>(source_words));
  if (!work) return kIpNoMemory;

  for (int32_t y = 0; y < height; ++y) {
    // Set anew for each row, since an odd number of swaps leaves the two buffers exchanged.
    uint32_t* merged = work.get();
    uint32_t* halved = merged + source_words;
    std::copy_n(source[int64_t{y} * factor], source_words, merged);
    for (int i = 1; i < factor; ++i) {
      MergeRow(source[int64_t{y} * factor + i], source_words, threshold, merged);
    }
    int64_t words = source_words;
    for (int left = factor; left > 2; left /= 2) {
      // The merged row serves as both rows, so just its columns are combined. The result goes to
      // the other buffer because HalveRows requires that its destination does not overlap what it
      // reads. For a factor of 8 this runs twice, and the third halving writes to the destination.
      HalveRows(threshold, merged, merged, words, halved, (words + 1) / 2);
      words = (words + 1) / 2;
      std::swap(merged, halved);
    }
    uint32_t* row = destination[y];
    HalveRows(threshold, merged, merged, words, row, IpRowWords(width));
    row[IpRowWords(width) - 1] &= IpLastWordMask(width);
  }
  return kIpOk;
}

IpStatus Reduce(IpContext* context, IpRows destination, int32_t width, int32_t height,
                IpSourceRows source, int32_t source_width, std::span<const int> thresholds) {
  if (width < 1 || height < 1) return kIpOk;
  if (thresholds.size() == 1) {
    return IpScale(context, destination, width, height, source, source_width, thresholds[0]);
  }
  if (!destination.Hold(width) || !source.Hold(source_width)) return kIpBadArgument;
  const int first = thresholds[0];
  if ((first == kAny || first == kAll) &&
      std::ranges::count(thresholds, first) == std::ssize(thresholds)) {
    return ReduceMerged(context, destination, width, height, source, source_width,
                        1 << thresholds.size(), first);
  }

  // Four thresholds split into two and two, three into two and one, two into one and one. A part
  // can then qualify for ReduceMerged: 1, 1, 4, 4 becomes two merged reductions by 4.
  const size_t halvings_before = thresholds.size() > 2 ? 2 : 1;
  const auto after = thresholds.subspan(halvings_before);
  // The destination's size times the factor still to come: for a width of 100 and thresholds 2, 1,
  // 3, the image in between is 200 wide.
  const int32_t between_width = width << after.size(), between_height = height << after.size();
  const int64_t between_words = IpRowWords(between_width);
  const IpWork<uint32_t> between(context, static_cast<size_t>(between_words * between_height));
  if (!between) return kIpNoMemory;
  const auto stride = static_cast<uint32_t>(between_words * 4);
  const IpStatus status = Reduce(context, {between.get(), stride}, between_width, between_height,
                                 source, source_width, thresholds.first(halvings_before));
  if (status != kIpOk) return status;
  return Reduce(context, destination, width, height, {between.get(), stride}, between_width, after);
}

}  // namespace

IpStatus IpScale(IpContext*, IpRows destination, int32_t width, int32_t height, IpSourceRows source,
                 int32_t source_width, int threshold) {
  if (width < 1 || height < 1) return kIpOk;
  if (!destination.Hold(width) || !source.Hold(source_width)) return kIpBadArgument;
  const int64_t words = IpRowWords(width), source_words = WordsInBlocks(source_width, 2);
  for (int32_t y = 0; y < height; ++y) {
    uint32_t* row = destination[y];
    HalveRows(threshold, source[2 * int64_t{y}], source[2 * int64_t{y} + 1], source_words, row,
              words);
    // HalveRows fills whole words, so bits after the last pixel can be black until this point. The
    // test of the width above ensures that there is a last word.
    row[words - 1] &= IpLastWordMask(width);
  }
  return kIpOk;
}

IpStatus IpScaleXY(IpContext* context, IpRows destination, int32_t width, int32_t height,
                   IpSourceRows source, int32_t source_width, int threshold1, int threshold2) {
  const int thresholds[] = {threshold1, threshold2};
  return Reduce(context, destination, width, height, source, source_width, thresholds);
}

IpStatus IpScaleXYThreshold(IpContext* context, IpRows destination, int32_t width, int32_t height,
                            IpSourceRows source, int32_t source_width, int threshold1,
                            int threshold2, int threshold3) {
  const int thresholds[] = {threshold1, threshold2, threshold3};
  return Reduce(context, destination, width, height, source, source_width, thresholds);
}

IpStatus IpScaleXYThreshold2(IpContext* context, IpRows destination, int32_t width, int32_t height,
                             IpSourceRows source, int32_t source_width, int threshold1,
                             int threshold2, int threshold3, int threshold4) {
  const int thresholds[] = {threshold1, threshold2, threshold3, threshold4};
  return Reduce(context, destination, width, height, source, source_width, thresholds);
}

}  // namespace dorvane
