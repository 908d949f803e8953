// Measures of 1-bit images: histograms of run lengths along rows and columns, from which the
// engine reads stroke widths, line spacing and character pitch, and the ink of a rectangle.
//
// Rectangles are given in pixels from the image's first row and word, and must lie in the image.
//
// Only tests call IpCountBits so far.
#ifndef DORVANE_IPCORE_IP_RUN_MEASURES_H_
#define DORVANE_IPCORE_IP_RUN_MEASURES_H_

#include <cstdint>
#include <span>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

enum class IpRunMeasure {
  kWhite = 0,  // lengths of white runs
  kBlack = 1,  // lengths of black runs
  kPitch = 2,  // from the first pixel of a black run to the first pixel of the next
};

struct IpRunCounting {
  IpRunMeasure measure = IpRunMeasure::kBlack;
  // Runs that touch an end of the measured span count with their length inside it. Otherwise they
  // do not count at all, as they may go on outside. Not for kPitch.
  bool edge_runs = false;
  bool overflow = false;  // what is too long for the histogram goes into its last place
  bool weighted = false;  // a run adds its length instead of 1
};

// Add the runs of a rectangle to histogram[length]. Rows: of every `row_step`-th row only.
IpStatus IpRunLengthHistogram(IpContext* context, IpSourceRows image, int32_t x, int32_t y,
                              int32_t width, int32_t height, int32_t row_step,
                              const IpRunCounting& counting, std::span<uint32_t> histogram);
IpStatus IpColumnRunLengthHistogram(IpContext* context, IpSourceRows image, int32_t x, int32_t y,
                                    int32_t width, int32_t height, const IpRunCounting& counting,
                                    std::span<uint32_t> histogram);

// The set bits of the rectangle's pixels; at depth 1 the number of black pixels.
uint32_t IpCountBits(IpSourceRows image, int32_t x, int32_t y, int32_t width, int32_t height,
                     int depth = 1);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_RUN_MEASURES_H_
