// Listings in plain text. What a line of a program means may depend on how far it is indented.
#ifndef DORVANE_HOSTKIT_LISTING_INDENTS_H_
#define DORVANE_HOSTKIT_LISTING_INDENTS_H_

#include <cstddef>
#include <span>
#include <vector>

#include "hostkit/host_api.h"

#pragma GCC visibility push(default)

namespace dorvane {

// How many spaces stand before each line of a text: none but where several lines are set in type
// whose characters are all as wide.
std::vector<size_t> IndentsOfListings(std::span<const LETTER> letters);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_LISTING_INDENTS_H_
