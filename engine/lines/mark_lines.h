// Lines of marks alone, such as "..." or a dash between paragraphs. Line building finds them within
// the text of a zone; this tells zoning about those that it has parted from their text.
#ifndef DORVANE_ENGINE_LINES_MARK_LINES_H_
#define DORVANE_ENGINE_LINES_MARK_LINES_H_

#include "engine/lines/line_record.h"

namespace dorvane {

// The box of such a line when the zone has some of it and nothing stands beside it; else it's
// empty. The marks are measured by the letters of the text around them.
Rect ZoneFindMarkLine(int zone, const ZoneLineList& text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_MARK_LINES_H_
