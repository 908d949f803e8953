/*
 * Splits the lines of a zone into paragraphs, first keeping rival readings and then choosing among
 * them. ParagraphGroupsBuild opens a group at a line and grows its members by votes; each end
 * opens a group at the next active line, and each doubt adds a member that goes on. ParagraphKinds
 * works on those groups, so it must come second: it spreads known justification, keeps the best
 * path, finds tabs and centred lines, and makes the descriptions permanent. Only then are labelled
 * blocks and paragraphs taken in. The groups hanging on the zone are the state that the steps
 * share.
 */
#include "engine/document/paragraph_analysis.h"

#include <algorithm>
#include <cstdlib>

#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"
#include "engine/document/label_paragraphs.h"
#include "engine/document/line_groups.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/paragraph_indent.h"
#include "engine/document/table_relations.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// So many readings of a zone stay open at most; behind them an uncertain paragraph simply ends.
constexpr int kMostForks = 2000;

// The vote that counts for the member. 1 stands for any uncertain one.
int32_t VoteOnNextLine(LineGroupMember& member) {
  PpdRecord& paragraph = *member.paragraph;
  if (paragraph.justification == Justification::kUndecided) {
    // Tried again at each line until it is settled, as every further line adds evidence.
    const Justification justification = JustifyVote(member);
    if (justification != Justification::kUndecided) PpdSetJustify(paragraph, justification);
  }
  LineStartVote(member);
  // Read again, because the vote above may just have settled it.
  const bool is_undecided = paragraph.justification == Justification::kUndecided;
  // While the justification is open, the member holds one vote for each case. If they differ, say
  // one for going on and one for an end, the answer is 1, which makes GrowMember keep both
  // readings.
  return is_undecided && member.flush_vote != member.ragged_vote ? 1 : MemberVote(member);
}

// A second reading, in which the paragraph goes on.
void Fork(LineGroupMember& member) {
  // The description is copied before the next line is added, so the reading that ends here keeps
  // its averages free of that line.
  LineGroupMember* fork =
      LineGroupMemberNew(*member.group, *member.line, PpdCopy(*member.paragraph));
  fork->next = member.next;
  // Placed right behind its origin, where the walk in ParagraphGroupsBuild comes to it next.
  member.next = fork;
  LineGroupMemberExtend(*fork);
  fork->flush_vote = fork->ragged_vote = kParagraphGoesOn;
  // Must follow LineGroupMemberExtend, which sets the flag to true.
  fork->runs_on = false;
}

// The last line may be longer than all before.
void EndAtLine(LineGroupMember& member) {
  member.is_done = true;
  DocLine* next = DocLineNextActive(*member.line);
  if (next != nullptr) LineGroupAtLine(*next, ParagraphKind::kNormal);
  PpdRecord& paragraph = *member.paragraph;
  const int32_t right = member.line->right;
  const FuzzyAverage* fit = paragraph.Average(FuzzyType::kRightFit);
  const FuzzyAverage* flush = paragraph.Average(FuzzyType::kFlushRight);
  // A short last line would spoil the averages, so it counts only if it reaches beyond the
  // smallest right edge so far. With 790 and 800 before it, a line ending at 300 is left out and
  // one ending at 820 is added.
  if (fit != nullptr && fit->min < right) RightFitAdd(right, right, paragraph);
  if (flush != nullptr && flush->min < right) {
    PpdFuzzyAdd(right, paragraph, FuzzyType::kFlushRight);
  }
}

void GrowMember(LineGroupMember& member, int& forks) {
  while (!member.is_done) {
    const int32_t vote = VoteOnNextLine(member);
    const DocLine* next = DocLineNextActive(*member.line);
    if (vote == kNewParagraph) {
      // Cleared for a voted end only; an end forced by the branches below leaves the flag as it
      // was.
      member.runs_on = false;
    } else if (next == nullptr || next->label_white != nullptr) {
      // The end is certain here whatever the justification, so both votes are made to say so. This
      // check must stay before the one for going on: without a next line LineGroupMemberExtend
      // changes nothing, and the loop would not end.
      member.flush_vote = member.ragged_vote = kNewParagraph;
    } else if (vote == kParagraphGoesOn) {
      LineGroupMemberExtend(member);
      continue;
    } else if (vote > 0 && forks < kMostForks) {
      // The member itself still ends below; the fork carries the other reading. Once the limit is
      // reached, just the end remains.
      ++forks;
      Fork(member);
    }
    EndAtLine(member);
  }
}

// ---- Justification ----

// The first certain end of a paragraph whose justification is known. Groups that lie inside an
// earlier reading don't count.
LineGroupMember* FindDecidedEnd(LineGroup* group) {
  int32_t last_number = -1;
  for (; group != nullptr; group = group->next) {
    if (group->first_line->number <= last_number) continue;
    for (LineGroupMember* member = group->members; member != nullptr; member = member->next) {
      last_number = std::max(last_number, member->line->number);
      if (MemberVote(*member) != kNewParagraph) continue;
      if (member->paragraph->justification != Justification::kUndecided) return member;
      // A certain end with unknown justification is no answer, but it closes the readings before
      // it, so the next group is looked at afresh.
      last_number = -1;
      break;
    }
  }
  return nullptr;
}

// Fills in undecided paragraphs and leaves decided ones alone. Stops at the first group behind
// `last_number`, so it relies on groups standing in the order of their first lines.
void Justify(LineGroup* group, int32_t last_number, Justification justification) {
  for (; group != nullptr && group->first_line->number <= last_number; group = group->next) {
    for (LineGroupMember* member = group->members; member != nullptr; member = member->next) {
      if (member->paragraph->justification == Justification::kUndecided) {
        PpdSetJustify(*member->paragraph, justification);
      }
    }
  }
}

// Paragraphs between two that are justified alike are so, too. When all of the zone agree, the rest
// follows them.
void JustifyRuns(DocZone& zone) {
  // With ends found as flush, flush, ragged, what lies between the first two becomes flush, while
  // the stretch between the second and third stays open. Both flags are then set, so the zone has
  // no common answer either.
  bool is_flush = false, is_ragged = false;
  for (LineGroupMember* first = FindDecidedEnd(zone.groups); first != nullptr;) {
    const Justification justification = first->paragraph->justification;
    (justification == Justification::kFlush ? is_flush : is_ragged) = true;
    LineGroupMember* last = first;
    LineGroupMember* next = FindDecidedEnd(last->group->next);
    while (next != nullptr && next->paragraph->justification == justification) {
      last = next;
      next = FindDecidedEnd(last->group->next);
    }
    Justify(first->group, last->line->number, justification);
    first = next;
  }
  // Equal flags mean either no decided end at all or ends of both kinds.
  if (is_flush == is_ragged || zone.lines.IsEmpty()) return;
  Justify(zone.groups, zone.lines.last->number,
          is_flush ? Justification::kFlush : Justification::kRagged);
}

// ---- Labels ----

void LabelledBlocksToParagraphs(DocZone& zone) {
  if (zone.blocks == nullptr) return;
  EngineVector<LineBlock*>& blocks = zone.blocks->blocks;
  for (size_t i = 0; i < blocks.size();) {
    LineBlock& block = *blocks[i];
    // The call converts the block as well as testing it, so what follows runs for converted blocks
    // only.
    if (block.columns.size() != 2 || !BlockAsLabelledParagraphs(block)) {
      ++i;
      continue;
    }
    // The relation must let go of the block while it still stands in the list.
    if (RelationRecord* relation = RelationRemoveBlock(block)) RelationRebuild(*relation, false);
    // The next block moves into place `i`, so the index stays: after the first of three goes, the
    // second is at 0.
    LineBlockListRemove(*zone.blocks, i);
  }
}

void JoinLabelledParagraphs(DocZone& zone) {
  for (LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    const DocLine& line = *group->first_line;
    // For paragraphs that have a gap in their first line but no label found at it yet.
    if (group->members->paragraph->kind == ParagraphKind::kNormal && line.label_white == nullptr &&
        !line.whites.IsEmpty()) {
      LabelParagraphJoin(*group, zone);
    }
  }
}

}  // namespace

// Gives the signed difference, or 0 within the tolerance, the limit included. With a tolerance of
// 12, 100 against 88 gives 0, 101 against 88 gives 13, and the reverse -13.
int32_t AlignDiff(int32_t a, int32_t b, bool by_line_height, const DocLine& line) {
  const int32_t tolerance = by_line_height
                                ? QuarterUnitsScale(1, DocFontOrDefault(line.main_font).line_height)
                                : QuarterCharsToTenthMm(3, line.main_font);
  return std::abs(a - b) > tolerance ? a - b : 0;
}

// No spacing is measured across an obstacle.
void LineGroupMemberExtend(LineGroupMember& member) {
  PpdRecord& paragraph = *member.paragraph;
  const DocLine& old = *member.line;
  DocLine* line = DocLineNext(old);
  if (line == nullptr) return;
  member.line = line;
  member.runs_on = true;
  if ((line->flags & kObstacleAbove) == 0 && (old.flags & kObstacleBelow) == 0) {
    PpdFuzzyAdd(line->baseline - old.baseline, paragraph, FuzzyType::kLineSpacing);
  }
  if (paragraph.kind != ParagraphKind::kNormal) return;
  PpdFuzzyAdd(line->left, paragraph, FuzzyType::kOtherLinesLeft);
  if (paragraph.justification != Justification::kFlush) {
    // The right edge of the old line is added now, when it is known not to be the last. An
    // undecided paragraph gathers both averages, since either may be needed.
    RightFitAdd(old.right, LineFitWidth(old), paragraph);
  }
  if (paragraph.justification != Justification::kRagged) {
    PpdFuzzyAdd(old.right, paragraph, FuzzyType::kFlushRight);
  }
  const DocLine* next = DocLineNext(*line);
  paragraph.spacing_below = next != nullptr ? next->baseline - line->baseline : kDocUnset;
}

void LineGroupPpdsMakePermanent(DocZone& zone) {
  for (LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    // Looks at the first member alone, so the best path must have been kept before.
    LineGroupMember& member = *group->members;
    PpdRecord* paragraph = member.paragraph;
    if (!paragraph->IsPermanent()) {
      if (PpdRecord* known = PpdFindPermanent(*paragraph)) {
        // The member is moved to the known description before its own is deleted, or it would
        // point to a deleted one.
        member.paragraph = known;
        PpdMergeDelete(paragraph, *known);
      } else {
        PpdMakePermanent(*paragraph);
      }
    }
    // A label belongs to a paragraph's first line, so those on its later lines are cleared.
    for (DocLine* line = group->first_line; line != member.line && line != nullptr;) {
      line = line->next;
      if (line != nullptr) line->label_white = nullptr;
    }
  }
}

// Groups and members come in while the walk is under way, always behind it.
void ParagraphGroupsBuild(DocZone& zone) {
  DocLine* line = DocLineFirstActive(zone);
  if (line == nullptr) return;
  int forks = 0;
  zone.paragraph_indent = ParagraphIndent(zone);
  LineGroupAtLine(*line, ParagraphKind::kNormal);
  for (LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    // The next pointer is read after growing, so a fork added by GrowMember is still reached.
    for (LineGroupMember* member = group->members; member != nullptr; member = member->next) {
      GrowMember(*member, forks);
    }
  }
}

void ParagraphKinds(DocZone& zone, const DocZone* previous) {
  constexpr int kPasses = 3;  // centred lines and labels depend on each other
  JustifyRuns(zone);
  const ParagraphPath path = ParagraphKindSearch(zone);
  // The search may have been broken off, so its path isn't used, and the groups keep their open
  // readings.
  if (StateHasAny(EngineState::kOutputCloseRequested)) return;
  LineGroupsKeepBestPath(zone, path);
  for (int pass = 0; pass < kPasses; ++pass) {
    PpdLabelTabs(zone, previous);
    CenteredLinesPass(zone);
  }
  TableCellAlignment(zone);
  PpdLabelTabs(zone, previous);
  LineGroupPpdsMakePermanent(zone);
  // Comes after the descriptions are made permanent, as blocks are matched against paragraphs the
  // document already knows.
  LabelledBlocksToParagraphs(zone);
  JoinLabelledParagraphs(zone);
}

}  // namespace dorvane
