/*
 * Keeps a zone's groups as a linked list sorted by first line, each with a list of members.
 * Searches and removals walk by a pointer to the link, so that the head needs no case of its own.
 * Freeing a group frees its members, and with them the paragraph descriptions that aren't
 * permanent.
 */
#include "engine/document/line_groups.h"

#include "engine/document/paragraph_description.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

struct {
  Pool<LineGroup> groups{"line group", kFormatAnalysisLifetime, 60};
  Pool<LineGroupMember> members{"line group member", kFormatAnalysisLifetime, 60};
} g_records;

}  // namespace

// Groups stand in the order of their lines.
LineGroup* LineGroupAtLine(DocLine& line, ParagraphKind kind) {
  LineGroup** link = &line.zone->groups;
  while (*link != nullptr && (*link)->first_line->number < line.number) link = &(*link)->next;
  // A group that is found stays as it is, and `kind` has no effect.
  if (*link != nullptr && (*link)->first_line == &line) return *link;
  LineGroup* group = g_records.groups.New();
  group->next = *link;
  group->first_line = &line;
  group->members = LineGroupMemberNew(*group, line, PpdCreateForLine(line, kind));
  *link = group;
  return group;
}

// The member isn't in the group's list yet: the caller links it in, and LineGroupMemberFree relies
// on that.
LineGroupMember* LineGroupMemberNew(LineGroup& group, DocLine& line, PpdRecord* paragraph) {
  LineGroupMember* member = g_records.members.New();
  member->group = &group;
  member->line = &line;
  member->paragraph = paragraph;
  return member;
}

// The member must be in this group's list and have a description, as neither is tested.
void LineGroupMemberFree(LineGroup& group, LineGroupMember* member) {
  LineGroupMember** link = &group.members;
  while (*link != member) link = &(*link)->next;
  *link = member->next;
  if (!member->paragraph->IsPermanent()) PpdDelete(member->paragraph);
  g_records.members.Free(member);
}

void LineGroupFree(DocZone& zone, LineGroup* group) {
  while (group->members != nullptr) LineGroupMemberFree(*group, group->members);
  LineGroup** link = &zone.groups;
  while (*link != group) link = &(*link)->next;
  *link = group->next;
  g_records.groups.Free(group);
}

void LineGroupsFree(DocZone& zone) {
  while (zone.groups != nullptr) LineGroupFree(zone, zone.groups);
}

}  // namespace dorvane
