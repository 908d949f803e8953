// The groups of a zone: the lines at which paragraphs start, each with the readings of how far its
// paragraph reaches. Analysis makes them, and so do writers for lines that it has left out.
#ifndef DORVANE_ENGINE_DOCUMENT_LINE_GROUPS_H_
#define DORVANE_ENGINE_DOCUMENT_LINE_GROUPS_H_

#include "engine/document/format_records.h"

namespace dorvane {

// The group that starts at a line. There is one from then on.
LineGroup* LineGroupAtLine(DocLine& line, ParagraphKind kind);

// Frees the groups of a zone with their members, and the descriptions that are nobody else's.
void LineGroupsFree(DocZone& zone);
void LineGroupFree(DocZone& zone, LineGroup* group);
LineGroupMember* LineGroupMemberNew(LineGroup& group, DocLine& line, PpdRecord* paragraph);
void LineGroupMemberFree(LineGroup& group, LineGroupMember* member);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_LINE_GROUPS_H_
