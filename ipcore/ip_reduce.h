// Reduction of 1-bit images by 2, 4, 8 and 16, for the smaller pages and masks that page
// preparation looks at.
//
// Each halving turns a block of 2 x 2 pixels into one, black when at least `threshold` of the four
// are: 1 keeps every stroke, 4 only solid areas. The larger factors are chains of halvings, each
// with a threshold of its own.
//
// Images are given without a border. The caller chooses the size of the destination, normally the
// source's divided by the factor and rounded down, and the source has all the rows this takes.
// Columns without a source are white, and so are the bits after the last pixel of a row.
#ifndef DORVANE_IPCORE_IP_REDUCE_H_
#define DORVANE_IPCORE_IP_REDUCE_H_

#include <cstdint>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

// By 2. `width` and `height` are the destination's. Any threshold but 1, 2 and 3 means all four.
IpStatus IpScale(IpContext* context, IpRows destination, int32_t width, int32_t height,
                 IpSourceRows source, int32_t source_width, int threshold);

// By 4, 8 and 16, the first halving's threshold first.
IpStatus IpScaleXY(IpContext* context, IpRows destination, int32_t width, int32_t height,
                   IpSourceRows source, int32_t source_width, int threshold1, int threshold2);
IpStatus IpScaleXYThreshold(IpContext* context, IpRows destination, int32_t width, int32_t height,
                            IpSourceRows source, int32_t source_width, int threshold1,
                            int threshold2, int threshold3);
IpStatus IpScaleXYThreshold2(IpContext* context, IpRows destination, int32_t width, int32_t height,
                             IpSourceRows source, int32_t source_width, int threshold1,
                             int threshold2, int threshold3, int threshold4);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_REDUCE_H_
