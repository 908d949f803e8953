// Bitmaps turned by quarters: for pages and zones that stand sideways, and to bring columns to
// filters that work along rows. Margins of 32 pixels throughout.
#ifndef DORVANE_ENGINE_BITMAP_BITMAP_TURN_H_
#define DORVANE_ENGINE_BITMAP_BITMAP_TURN_H_

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// Clockwise and counter-clockwise. The destination has the source's height as its width and the
// source's width as its height.
void BitmapRotate90Cw(const Bitmap& source, Bitmap& destination);
void BitmapRotate90Ccw(const Bitmap& source, Bitmap& destination);

// The same into a new bitmap with the source's margins.
Bitmap BitmapRotate90Cw(const Bitmap& source);
Bitmap BitmapRotate90Ccw(const Bitmap& source);

// The destination may be the source.
void BitmapRotate180(const Bitmap& source, Bitmap& destination);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BITMAP_TURN_H_
