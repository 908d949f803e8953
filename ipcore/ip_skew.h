// How far the text lines of a page slope, measured before the page is turned level.
//
// The lower edges of the ink are followed at a few places for a first estimate. The search then
// looks around it for the slope along which rows of pixels differ most from the rows just below:
// read along its own slope, a line of text begins and ends at once.
#ifndef DORVANE_IPCORE_IP_SKEW_H_
#define DORVANE_IPCORE_IP_SKEW_H_

#include <cstdint>

#include "ipcore/ip_context.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

// The angle is the one that IpRotate levels the lines with: negative when they fall to the right,
// in units of IpSinQ15. The confidence goes from 0 to 100. Both are 0 when the page has too little
// text to tell, which is no failure, and whenever the result is not kIpOk; impossible arguments
// leave them as they were.
//
// The image has 1 bit a pixel and is only read. Every row_step-th row takes part in the search; 4
// is plenty for a page.
//
// When the host cancels the search, the result is what its progress callback answered.
IpStatus IpSkewDetect(IpContext* context, IpSourceRows rows, int32_t width, int32_t height,
                      int32_t row_step, int32_t* angle, uint32_t* confidence, int x_resolution,
                      int y_resolution);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_SKEW_H_
