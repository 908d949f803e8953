// The pages of a TIFF, which may have other images beside them.
#ifndef DORVANE_PICTURES_TIFF_PAGES_H_
#define DORVANE_PICTURES_TIFF_PAGES_H_

#include <cstdint>
#include <cstdio>
#include <vector>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"
#include "pictures/stored_picture.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Their places in the file. Small versions and masks of a page are none of their own. A file that
// was cut off names a next image that it lacks: that counts as a page, which then can't be read.
std::vector<uint64_t> TiffPages(std::FILE* file);

// As picture_formats.h wants them.
StatedSize SizeOfTiffPage(PictureSource& source);
StoredPicture StoredTiffPage(PictureSource& source);
PixPointer ReadTiffPage(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_TIFF_PAGES_H_
