// Two facing pages of a book on one image. Each is read by itself, the left one first.
#ifndef DORVANE_ENGINE_PLAN_FACING_PAGES_H_
#define DORVANE_ENGINE_PLAN_FACING_PAGES_H_

#include <optional>

#include "engine/plan/text_cells.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// The blank columns between the two pages, from what stands on them. Nothing for a single page.
std::optional<Gutter> FindBookGutter(TextCells cells, const PageRecord& image);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_FACING_PAGES_H_
