// Listings in plain text, whose white means something (engine/document/typed_lines.h).
#ifndef DORVANE_HOSTKIT_LISTING_INDENTS_H_
#define DORVANE_HOSTKIT_LISTING_INDENTS_H_

#include <span>
#include <vector>

#include "engine/document/typed_lines.h"
#include "hostkit/host_api.h"

#pragma GCC visibility push(default)

namespace dorvane {

// For each line of a text.
std::vector<TypedLine> LinesOfListings(std::span<const LETTER> letters);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_LISTING_INDENTS_H_
