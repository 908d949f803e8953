// Morphology of bitmaps: ink shrunk, grown, opened and closed by structuring elements (strel.h), by
// lines and by the runs of rows and columns. Page preparation finds strokes and rule lines with it,
// joins letters into lines and removes specks.
//
//   MorphOpenLine(page, strokes, 40);  // horizontal strokes of 40 pixels and more
//   MorphClose(mask, mask, kStrelBox3x3);
//
// Everything outside the image counts as white, whatever the margins hold, and the destination's
// margins end up blank. The two bitmaps have the same size and may be the same one. Any margins
// will do; those of 32 on two different bitmaps save a copy.
#ifndef DORVANE_ENGINE_BITMAP_MORPHOLOGY_H_
#define DORVANE_ENGINE_BITMAP_MORPHOLOGY_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/strel.h"

namespace dorvane {

// Ink where every cell of the element finds what it asks for.
void MorphErode(const Bitmap& source, Bitmap& destination, const Strel& element);

// The element drawn at every pixel of ink. Its cells for background have no part in it.
void MorphDilate(const Bitmap& source, Bitmap& destination, const Strel& element);

// Erosion, then dilation: what the element fits into. Dilation, then erosion: gaps that it does not
// fit into are filled, and no ink is lost at the image's edges.
void MorphOpen(const Bitmap& source, Bitmap& destination, const Strel& element);
void MorphClose(const Bitmap& source, Bitmap& destination, const Strel& element);

// What a box of any size fits into.
void MorphOpenBox(const Bitmap& source, Bitmap& destination, int width, int height);

// By horizontal lines; a line of 1 or less copies.
inline void MorphErodeLine(const Bitmap& source, Bitmap& destination, int length) {
  MorphErode(source, destination, StrelHLine(length));
}
inline void MorphDilateLine(const Bitmap& source, Bitmap& destination, int length,
                            LineReach reach = LineReach::kBothSides) {
  MorphDilate(source, destination, StrelHLine(length, reach));
}
inline void MorphOpenLine(const Bitmap& source, Bitmap& destination, int length) {
  MorphOpen(source, destination, StrelHLine(length));
}
inline void MorphCloseLine(const Bitmap& source, Bitmap& destination, int length) {
  MorphClose(source, destination, StrelHLine(length));
}

// By vertical lines.
inline void MorphErodeVLine(const Bitmap& source, Bitmap& destination, int length) {
  MorphErode(source, destination, StrelVLine(length));
}
inline void MorphDilateVLine(const Bitmap& source, Bitmap& destination, int length) {
  MorphDilate(source, destination, StrelVLine(length));
}
inline void MorphOpenVLine(const Bitmap& source, Bitmap& destination, int length) {
  MorphOpen(source, destination, StrelVLine(length));
}
inline void MorphCloseVLine(const Bitmap& source, Bitmap& destination, int length) {
  MorphClose(source, destination, StrelVLine(length));
}

// Horizontal lines of any length, from 1 on. Erosion drops runs of up to n pixels and takes the
// last n - 1 from longer ones; its bitmaps must differ. Dilation adds the source's runs, n - 1
// pixels longer to the right, to what the destination holds.
void MorphErodeRunsH(const Bitmap& source, Bitmap& destination, int n);
void MorphDilateRunsH(const Bitmap& source, Bitmap& destination, int n);

// The destination becomes the source without the black runs of up to n pixels, along rows (H) or
// columns (V).
void BitmapRunFilterH(const Bitmap& source, int n, Bitmap& destination);
void BitmapRunFilterV(const Bitmap& source, int n, Bitmap& destination);

// Fills the white gaps of up to `longest` pixels in each row or column. A gap at the image's edge
// stays, or counts like any other.
enum class EdgeGaps { kKeep, kFill };
void RunLengthClose(const Bitmap& source, Bitmap& destination, int longest,
                    EdgeGaps edge_gaps = EdgeGaps::kKeep);
void RunLengthCloseV(const Bitmap& source, Bitmap& destination, int longest,
                     EdgeGaps edge_gaps = EdgeGaps::kKeep);

// Thickens and smooths strokes: in each round, pixels turn to ink where the elements of the
// HitMissSet that belong to the shape, 1 to 5, find an outline. Each shape has two groups of steps.
enum class SmoothingGroups { kNone = 0, kSecond = 1, kFirst = 2, kBoth = 3 };
void MorphCompound(const Bitmap& source, Bitmap& destination, int shape, SmoothingGroups groups,
                   int rounds);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_MORPHOLOGY_H_
