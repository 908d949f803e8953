// Lines of marks alone, such as "..." or a dash between paragraphs. Line building finds them within
// the text of a zone; this tells zoning about those that it has parted from their text.
#ifndef DORVANE_ENGINE_LINES_MARK_LINES_H_
#define DORVANE_ENGINE_LINES_MARK_LINES_H_

#include "engine/lines/line_record.h"

namespace dorvane {

struct MarkLine {
  Rect box;
  bool is_dash = false;  // a single one, as in a table's cells without an amount
};

// Such a line when the zone has some of it and nothing stands close beside it; else its box is
// empty. The marks are measured by the letters of the text around them.
MarkLine ZoneFindMarkLine(int zone, const ZoneLineList& text);

// Whether the zone holds nothing but a full stop or a comma behind a letter of the text, which is
// another zone.
bool ZoneIsStopOf(int text, int zone);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_MARK_LINES_H_
