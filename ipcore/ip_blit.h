// IpBlit combines a rectangle of one image, or a constant, into a rectangle of another: bit by
// bit, through any of the sixteen functions of two bits, at any depth and alignment. Copying,
// clearing and filling, and OR and AND of whole images all go through it. Both images have the same
// depth.
//
//   IpBlit(context, {page, stride}, x, y, width, height, kIpBlitOr | kIpBlitUnbounded,
//          {glyph, glyph_stride}, 0, 0);
//
// Rectangles of one image must not overlap, unless they are the same.
#ifndef DORVANE_IPCORE_IP_BLIT_H_
#define DORVANE_IPCORE_IP_BLIT_H_

#include <cstdint>

#include "ipcore/ip_context.h"

namespace dorvane {

// Bits 1 to 4 hold the truth table of f(source, destination): f(0,0), f(0,1), f(1,0), f(1,1).
enum IpBlitOp : int {
  kIpBlitClear = 0,
  kIpBlitNor = 2,
  kIpBlitClearWhereSource = 4,
  kIpBlitCopyInverted = 6,
  kIpBlitSourceWhereClear = 8,
  kIpBlitInvert = 10,
  kIpBlitXor = 12,
  kIpBlitNand = 14,
  kIpBlitAnd = 16,
  kIpBlitXnor = 18,
  kIpBlitNothing = 20,
  kIpBlitOrInverted = 22,
  kIpBlitCopy = 24,
  kIpBlitOrDestinationInverted = 26,
  kIpBlitOr = 28,
  kIpBlitSet = 30,

  // To be joined with one of the above. Without it the rectangle is clipped to both images'
  // sizes; with it only to column 0 and row 0 of the destination: the sizes are not looked at,
  // and the caller keeps the rectangle inside both buffers.
  kIpBlitUnbounded = 1,
  // Without a source, the source is all ones instead of all zeros.
  kIpBlitOnes = 32,
};

// One side of a blit. Positions and sizes are in pixels; positions count from the origin.
template <typename Word>
struct IpBlitImage {
  Word* rows = nullptr;  // row 0
  uint32_t stride = 0;   // bytes
  int depth = 1;
  int width = 0, height = 0;
  int origin_x = 0, origin_y = 0;
  bool byte_order = false;  // as the engine keeps its images
};
using IpBlitTarget = IpBlitImage<uint32_t>;
using IpBlitSource = IpBlitImage<const uint32_t>;

// `op` is an IpBlitOp with its flags. A rectangle without pixels writes nothing and gives kIpOk;
// kIpBadArgument for a negative size, also one left by clipping at the left or the top; kIpBadDepth
// for an unknown depth or two that differ.
IpStatus IpBlit(IpContext* context, const IpBlitTarget& destination, int x, int y, int width,
                int height, int op, const IpBlitSource& source = {}, int source_x = 0,
                int source_y = 0);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_BLIT_H_
