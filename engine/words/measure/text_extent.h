// How high a text reaches, from what its characters have in common.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_TEXT_EXTENT_H_
#define DORVANE_ENGINE_WORDS_MEASURE_TEXT_EXTENT_H_

#include <string_view>

namespace dorvane {

// Of the extents of the characters (character_codes.h) those of the bottom, and those of the top.
int StringAttrClassHigh(std::string_view text);
int StringAttrClassLow(std::string_view text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_TEXT_EXTENT_H_
