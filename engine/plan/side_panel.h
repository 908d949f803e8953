// A panel at the side of a page, as menus, leaflets and curricula vitae have one: from the top of
// the sheet to its foot it has a ground of its own. It's read by itself, however level its lines
// are with the rows beside it.
#ifndef DORVANE_ENGINE_PLAN_SIDE_PANEL_H_
#define DORVANE_ENGINE_PLAN_SIDE_PANEL_H_

#include <cstdint>
#include <optional>
#include <span>

#include "engine/plan/text_cells.h"

namespace dorvane {

// The blank columns between its text and all other text of the page. `boxes` are those that
// FindTextBoxes() found.
std::optional<Gutter> FindSidePanel(const TextCells& cells, std::span<const Rect> boxes,
                                    int32_t page_height);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_SIDE_PANEL_H_
