// Blocks of text that have nothing to do with each other, though they stand side by side: the menu
// beside an e-mail, two receipts on one scanner. Each has line heights of its own, while all cells
// of a table's row stand on one line, or are centred on one.
#ifndef DORVANE_ENGINE_PREP_TEXT_PANELS_H_
#define DORVANE_ENGINE_PREP_TEXT_PANELS_H_

#include <optional>

#include "engine/prep/text_cells.h"

namespace dorvane {

struct TextPanels {
  TextCells left, right;
  TextCells above, below;  // what stands over or under both
};

// Parts the text at one gutter, where its sides differ most. They may hold further panels.
std::optional<TextPanels> FindTextPanels(const TextCells& cells);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TEXT_PANELS_H_
