// What layout analysis writes into the zones it has found, for the page text: their place in groups
// with common columns, and the grid of a table. In pixels.
#ifndef DORVANE_ENGINE_DOCUMENT_ZONE_LAYOUT_H_
#define DORVANE_ENGINE_DOCUMENT_ZONE_LAYOUT_H_

#include <cstdint>

#include "engine/document/document_records.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

// The fields mean what they mean in a DocZone.
struct ZoneLayout {
  int32_t table_id = kDocUnset;
  DocZoneKind kind = DocZoneKind::kText;
  int32_t column_count = 0;
  EngineVector<DocSpan> columns;
  int32_t column_number = kDocUnset;
  int32_t cell_zone = -1;
  int32_t first_column = -1;
  int32_t last_column = -1;
  int32_t first_row = -1;
  int32_t last_row = -1;
  uint32_t layout_flags = 0;
  int32_t column_index = 0;
  Rect borders = {0, 0, 0, 0};
};

struct ZoneGrid {
  Rect box;
  EngineVector<int32_t> columns;  // boundaries: one more than there are columns
  EngineVector<int32_t> rows;
};

inline constexpr ZoneAttachment<ZoneLayout> kZoneLayout(ZoneProperty::kLayoutInfo);
inline constexpr ZoneAttachment<ZoneGrid> kZoneGrid(ZoneProperty::kLayoutTable);

// Once, at start-up.
void ZoneLayoutInit();

// Made when a zone has none yet.
ZoneLayout& ZoneLayoutOf(int zone);

// Gives every text zone of the page one, with what its type tells.
void ZoneLayoutsOfPage();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_ZONE_LAYOUT_H_
