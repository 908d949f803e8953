// Whether the text of the page runs along its rows or its columns.
#ifndef DORVANE_ENGINE_PREP_TEXT_DIRECTION_H_
#define DORVANE_ENGINE_PREP_TEXT_DIRECTION_H_

#include "engine/bitmap/bitmap.h"

namespace dorvane {

enum class TextDirection { kHorizontal, kVertical };

// Looks at PrepBitmaps::page_level1 without its rules, and sets StatusWord::kTextDirection.
TextDirection TextDirectionTest(const Bitmap& page_level1);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TEXT_DIRECTION_H_
