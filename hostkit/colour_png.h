// PNGs in full colour, as photographs and screenshots are. Their colours would take four times the
// memory of the greys that a page is read from, so they never exist all at once.
#ifndef DORVANE_HOSTKIT_COLOUR_PNG_H_
#define DORVANE_HOSTKIT_COLOUR_PNG_H_

#include <cstdint>
#include <span>

#include "hostkit/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// The picture in grey. Null for files of any other kind and for damaged ones.
PixPointer GreyOfColourPng(std::span<const uint8_t> content);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_COLOUR_PNG_H_
