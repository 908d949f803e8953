// Reconstruction: the parts of a mask that a marker reaches. Zoning keeps whole components this
// way once a few sure pixels of them are known.
#ifndef DORVANE_ENGINE_BITMAP_RECONSTRUCT_H_
#define DORVANE_ENGINE_BITMAP_RECONSTRUCT_H_

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// What a marker pixel inside the mask reaches.
enum class ReconstructMode {
  kFourConnected = 3,
  kEightConnected = 4,
  kVerticalRun = 5,
  kHorizontalRun = 6,
};

// Moves what the marker reaches from the mask to the output. All three have the same size, else
// the answer is -3.
//
// The connected modes work on whole words when all margins are at least 32: the output is made
// anew, and at most `rounds` passes, never more than 4, are made over the image, each down and up
// again, which may leave the far end of a winding shape unreached.
//
// The run modes, and the connected ones with less margin, reach everything. They add to what the
// output holds, take the marker's pixels outside the mask from it, and ask for one layout (-3).
int MorphReconstruct(Bitmap& marker, Bitmap& mask, Bitmap& output, ReconstructMode mode,
                     int rounds);

// What the marker reaches, as an image of its own.
Bitmap BitmapReached(const Bitmap& marker, const Bitmap& mask, ReconstructMode mode, int rounds);

enum class HoleFill {
  kFourConnectedInk = 3,  // holes may not leak through corners of the ink
  kEightConnectedInk = 4,
};

// The destination becomes the source with every hole filled: background that does not reach the
// edge of the image. It may be the source itself. -3 when the sizes differ.
int BitmapFillHoles(const Bitmap& source, Bitmap& destination, HoleFill ink);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RECONSTRUCT_H_
