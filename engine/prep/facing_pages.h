// What stands side by side from the top of the image to its foot, each with a layout of its own:
// two facing pages of a book, or the panels of a leaflet. Each is read by itself, the left one
// first.
#ifndef DORVANE_ENGINE_PREP_FACING_PAGES_H_
#define DORVANE_ENGINE_PREP_FACING_PAGES_H_

#include <optional>

#include "engine/prep/text_cells.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// The blank columns between the two pages, from what stands on them. Nothing for a single page.
std::optional<Gutter> FindBookGutter(TextCells cells, const PageRecord& image);

// The blank columns between panels that hold lists or tables, as a card with the commands of a
// program does. The columns of a single table are no panels.
EngineVector<Gutter> FindPanelGutters(const TextCells& cells);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_FACING_PAGES_H_
