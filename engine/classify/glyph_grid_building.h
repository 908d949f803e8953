// How a letter's ink becomes the template that later letters are compared with.
#ifndef DORVANE_ENGINE_CLASSIFY_GLYPH_GRID_BUILDING_H_
#define DORVANE_ENGINE_CLASSIFY_GLYPH_GRID_BUILDING_H_

#include "engine/classify/glyph_grid.h"
#include "engine/classify/letter.h"

namespace dorvane {

MpdTemplate* MpdTemplateBuild(const Letter& letter, MpdCellSize cell);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_GLYPH_GRID_BUILDING_H_
