// Enlargement of bordered images of 1, 2, 4 or 8 bits a pixel: every pixel becomes a block of 2,
// 4, 8 or 16 by as many equal pixels.
//
// `width` and `height` are the source's and count the margins; the destination's image is larger
// by the factor, with margins of the same size. Its rows are written in whole words: bits after
// the last pixel come from the source's, that is from a clear margin.
//
// kIpBadArgument for an image without pixels, kIpBadDepth for any other depth; nothing is written.
#ifndef DORVANE_IPCORE_IP_EXPAND_H_
#define DORVANE_IPCORE_IP_EXPAND_H_

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

IpStatus IpExpand2(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                   int32_t height, int depth = 1);
IpStatus IpExpand4(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                   int32_t height, int depth = 1);
IpStatus IpExpand8(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                   int32_t height, int depth = 1);
IpStatus IpExpand16(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                    int32_t height, int depth = 1);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_EXPAND_H_
