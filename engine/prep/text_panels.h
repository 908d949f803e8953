// Blocks of text that have nothing to do with each other, though they stand side by side: the menu
// beside an e-mail, two receipts on one scanner, the lists on a card of commands. Each has line
// heights of its own, while all cells of a table's row stand on one line, or are centred on one.
#ifndef DORVANE_ENGINE_PREP_TEXT_PANELS_H_
#define DORVANE_ENGINE_PREP_TEXT_PANELS_H_

#include <optional>

#include "engine/prep/text_cells.h"

namespace dorvane {

struct TextPanels {
  Gutter gutter;
  bool are_lists = false;  // whose entries stand beside what they mean
  TextCells left = {}, right = {};
  TextCells above = {}, below = {};  // what stands over or under both
};

// Parts the text at one gutter, where its sides differ most. They may hold further panels.
std::optional<TextPanels> FindTextPanels(const TextCells& cells);

// The gutters between lists that fill the page from top to bottom, as its only panels. They are
// read like pages, the left one first.
EngineVector<Gutter> FindListGutters(const TextCells& cells);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TEXT_PANELS_H_
