#include "engine/document/format_records.h"

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

struct {
  Pool<LineGroup> groups{"line group", kFormatAnalysisLifetime, 60};
  Pool<LineGroupMember> members{"line group member", kFormatAnalysisLifetime, 60};
} g_records;

}  // namespace

int32_t FuzzyAverageMean(const FuzzyAverage& average) {
  return average.count < 1 ? kDocUnset : (average.sum + average.count / 2) / average.count;
}

// Groups stand in the order of their lines.
LineGroup* LineGroupAtLine(DocLine& line, ParagraphKind kind) {
  LineGroup** link = &line.zone->groups;
  while (*link != nullptr && (*link)->first_line->number < line.number) link = &(*link)->next;
  if (*link != nullptr && (*link)->first_line == &line) return *link;
  LineGroup* group = g_records.groups.New();
  group->next = *link;
  group->first_line = &line;
  group->members = g_records.members.New();
  group->members->group = group;
  group->members->line = &line;
  group->members->paragraph = PpdCreateForLine(line, kind);
  *link = group;
  return group;
}

void LineGroupsFree(DocZone& zone) {
  while (LineGroup* group = zone.groups) {
    while (LineGroupMember* member = group->members) {
      if (member->paragraph->id < 1) PpdDelete(member->paragraph);
      group->members = member->next;
      g_records.members.Free(member);
    }
    zone.groups = group->next;
    g_records.groups.Free(group);
  }
}

}  // namespace dorvane
