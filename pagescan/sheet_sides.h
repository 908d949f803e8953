// The four straight sides of a sheet, and the corners where they meet, in a small picture of it.
#ifndef DORVANE_PAGESCAN_SHEET_SIDES_H_
#define DORVANE_PAGESCAN_SHEET_SIDES_H_

#include <cstdint>
#include <optional>

#include "pictures/picture_map.h"
#include "pictures/pix_pointer.h"

namespace dorvane {

inline constexpr int32_t kDarkerThanPaper = 82;  // percent of it, at most, are the greys around it
inline constexpr double kWithinEdge = 2.5;       // pixels of the sheet's edge that are left out

double Distance(PicturePoint a, PicturePoint b);
double AreaOf(const PictureCorners& corners);

// A scan may have a dark rim, too. Only a sheet that lies on a table leaves much room beside it
// when it goes on beyond the picture.
bool FillsPicture(const PictureCorners& corners, int32_t width, int32_t height);

// The corners of a part of the sheet, or of more than it, told in parts of its sides.
PictureCorners PartOf(const PictureCorners& sheet, double left, double right, double top,
                      double bottom);

// The corners of what is lighter than anything around it, unless that is the whole picture. Each
// side can be seen or, where it's as light as `paper` there, lies beyond the picture.
std::optional<PictureCorners> FindLighterPlace(Pix* grey, uint32_t paper);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_SHEET_SIDES_H_
