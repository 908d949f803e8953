// PNGs in grey or in full colour, as scans, photographs and screenshots are. Their colours would
// take four times the memory of the greys that a page is read from, so they become grey row by row.
#ifndef DORVANE_PICTURES_GREY_PNG_H_
#define DORVANE_PICTURES_GREY_PNG_H_

#include <cstdint>
#include <span>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// The picture in grey, maybe made smaller. White paper shows where it's transparent; dark, if all
// that it has is as light as white paper. Null for damaged files, and for those that don't have 8
// bits a channel; one that is made smaller may have 16.
PixPointer GreyOfPng(std::span<const uint8_t> content, int32_t times_smaller = 1,
                     bool* has_colours = nullptr);

// As picture_formats.h wants them.
StatedSize SizeOfPng(PictureSource& source);
PixPointer ReadPng(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_GREY_PNG_H_
