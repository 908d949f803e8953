// Listings in plain text. What a line of a program means may depend on how far it is indented, and
// no paragraphs part them.
#ifndef DORVANE_HOSTKIT_LISTING_INDENTS_H_
#define DORVANE_HOSTKIT_LISTING_INDENTS_H_

#include <cstddef>
#include <span>
#include <vector>

#include "hostkit/host_api.h"

#pragma GCC visibility push(default)

namespace dorvane {

struct ListingLine {
  size_t indent = 0;         // the spaces before it
  size_t behind_number = 0;  // those behind its number, where the lines are numbered
  // The next line stands right below, so that none is empty between them, even if another paragraph
  // begins there.
  bool goes_on = false;
  bool is_typed = false;  // all its characters are as wide
};

// For each line of a text. Nothing is set but where several lines are in type whose characters are
// all as wide.
std::vector<ListingLine> LinesOfListings(std::span<const LETTER> letters);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_LISTING_INDENTS_H_
