// The picture of a page as a PDF can hold it: as it is in its file where that's possible, or else
// coded anew. Only what lost some detail in its file may lose a little more.
#ifndef DORVANE_SCANPDF_SHOWN_PICTURE_H_
#define DORVANE_SCANPDF_SHOWN_PICTURE_H_

#include <cstdint>

#include "hostkit/image_file.h"
#include "pictures/stored_picture.h"

namespace dorvane {

struct ShownPicture {
  StoredPicture picture;      // never of PictureCoding::kOther
  int32_t times_smaller = 1;  // than in the file, where there's no room for all of it
};

// `is_damaged`: a part of the picture is missing in the file, which readers of a PDF don't forgive.
// Throws std::runtime_error when the picture can't be had.
ShownPicture ReadShownPicture(const ImageFile& file, int32_t number, bool is_damaged);

}  // namespace dorvane

#endif  // DORVANE_SCANPDF_SHOWN_PICTURE_H_
