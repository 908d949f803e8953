// Centred lines: headings, verses, the cells of a table. A line is centred in its zone, between the
// margins of the paragraphs around it, or with the lines next to it. Runs of such lines are tried
// as a whole, because a ragged paragraph may have a line that only looks centred.
#include <algorithm>
#include <cstdlib>

#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/label_paragraphs.h"
#include "engine/document/line_groups.h"
#include "engine/document/page_document.h"
#include "engine/document/paragraph_description.h"

namespace dorvane {
namespace {

// The least width of a line that FindEndOfHeading can judge, and the width above which
// HasRunningText takes a tab for a sign of running text.
constexpr int32_t kTenCharacters = 10;

// Table cells have their own test against the cell's box, in TableCellCentered. The public tests
// ask this too, so they answer false for such zones whoever calls them.
bool CanBeCentred(const DocZone& zone) {
  return !zone.HasLayoutFlags(kTableCell) && !IsHeaderKind(zone.kind) && !IsFooterKind(zone.kind);
}

int32_t Centre(const DocLine& line) {
  return (line.left + line.right) / 2;
}
// Null is accepted, so that loops can run off the end of the zone.
bool IsMarked(const DocLine* line) {
  return line != nullptr && line->is_centred;
}
// The member at the head of the list holds the group's last line, which is the first one as well
// only in a group of one line.
bool IsOneLine(const LineGroup& group) {
  return group.first_line == group.members->line;
}
const PpdRecord& ParagraphOf(const LineGroup& group) {
  return *group.members->paragraph;
}

// `line` may be null.
void Unmark(DocLine* line) {
  // Goes on to the end of the zone, not of the group, because CenteredRunCount may have marked
  // lines of later groups.
  for (; line != nullptr; line = DocLineNextActive(*line)) line->is_centred = false;
}

// The division comes last, so that rounding happens once: for a char_width of 195, ten characters
// are 200 * 10 / 100 = 20 wide.
int32_t CharactersWide(int32_t count, const DocLine& line) {
  return (DocFontOrDefault(line.main_font).char_width + 5) * count / 100;
}

// Both margins are at least so many percent of the space, and alike.
bool IsCentredBetween(const DocLine& line, DocSpan space, int32_t least_percent) {
  constexpr int32_t kNarrowSpace = 80, kAlike = 12;  // quarter characters
  const int32_t width = space.end - space.start;
  if (width <= 0 || ToQuarterChars(width, line.main_font) < kNarrowSpace) return false;
  // The braces make std::minmax return values. Called with two plain arguments it would return
  // references to temporaries that are gone by the next line.
  const auto [less, more] = std::minmax({line.left - space.start, space.end - line.right});
  // A negative margin means that the line sticks out of the space. The least percentage must be
  // above zero: it turns away a line without margins before the division by their sum.
  if (less < 0 || int64_t{less} * 100 / width < least_percent) return false;
  // Margins of 40 and 48 pass, as 4800 / 88 is 54. Margins of 40 and 50 give 55 and pass only if
  // the difference of 10 is less than twelve quarter characters.
  return int64_t{more} * 100 / (less + more) < 55 ||
         ToQuarterChars(more - less, line.main_font) < kAlike;
}

// ---- Between the margins of other paragraphs ----

bool CenteredBetweenAverages(const DocLine& line, const FuzzyAverage* left,
                             const FuzzyAverage* right) {
  constexpr int32_t kLeastMargin = 5;
  if (left == nullptr || right == nullptr) return false;
  DocSpan space = {FuzzyAverageMean(*left), FuzzyAverageMean(*right)};
  // A right fit yields a range for the margin, and its middle is taken as the edge: 1800 to 1900
  // gives 1850.
  if (right->type == FuzzyType::kRightFit) {
    const DocSpan fit = RightFitRange(*right);
    space.end = (fit.start + fit.end) / 2;
  }
  return IsCentredBetween(line, space, kLeastMargin);
}

// Null when the group says nothing of the margins.
const PpdRecord* LongParagraph(const LineGroup& group) {
  constexpr int32_t kLinesBelow = 4;
  const LineGroupMember& member = *group.members;
  const bool is_long = member.line->number >= group.first_line->number + kLinesBelow;
  return is_long && member.paragraph->kind == ParagraphKind::kNormal ? member.paragraph : nullptr;
}

bool CenteredInParagraph(const DocLine& line, const PpdRecord* paragraph) {
  if (paragraph == nullptr) return false;
  // A flush paragraph has its right margin in another slot than the rest. If either slot turns out
  // null, the answer is no.
  const bool is_flush = paragraph->justification == Justification::kFlush;
  return CenteredBetweenAverages(
      line, paragraph->Average(FuzzyType::kOtherLinesLeft),
      paragraph->Average(is_flush ? FuzzyType::kFlushRight : FuzzyType::kRightFit));
}

bool CenteredInNeighbour(const LineGroup& group) {
  const DocLine& line = *group.first_line;
  const PpdRecord *above = nullptr, *below = nullptr;
  // Each find replaces the one before, so the nearest long paragraph above is left at the end. The
  // search below can stop at its first find.
  for (const LineGroup* other = line.zone->groups; other != &group && other != nullptr;
       other = other->next) {
    if (const PpdRecord* paragraph = LongParagraph(*other)) above = paragraph;
  }
  for (const LineGroup* other = group.next; other != nullptr && below == nullptr;
       other = other->next) {
    below = LongParagraph(*other);
  }
  return CenteredInParagraph(line, below) || CenteredInParagraph(line, above);
}

bool CenteredAsLearnt(const DocLine& line) {
  const FuzzyAverage* left = line.zone->dominant_left;
  // Right of the zone's dominant left margin and not explained by it. This makes up for a learnt
  // format that was used only once.
  const bool is_indented =
      left != nullptr && !FaValueAccepts(line.left, *left) && line.left > FuzzyAverageMean(*left);
  for (const PpdRecord& paragraph : LearntFormats().paragraphs) {
    // In a centred paragraph this slot is compared with the middle of the line, not with its left
    // edge.
    const FuzzyAverage* centre = paragraph.Average(FuzzyType::kFirstLineLeft);
    if (paragraph.kind == ParagraphKind::kCentred && centre != nullptr &&
        (paragraph.usage_count >= 2 || is_indented) && FaValueAccepts(Centre(line), *centre)) {
      return true;
    }
  }
  return false;
}

// ---- Runs of centred lines ----

// A paragraph of the zone, or else a learnt one, has the same value in the slot.
bool IsUsualIn(FuzzyType slot, const FuzzyAverage& average, const DocZone& zone) {
  for (const LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    // Labelled and centred groups are no witnesses for the usual margins. LineGroupIsCentered
    // reads the marks in the zone, so the answer can change while the walk sets and clears them.
    if (group->first_line->label_white != nullptr || LineGroupIsCentered(*group)) continue;
    for (const LineGroupMember* member = group->members; member != nullptr; member = member->next) {
      const FuzzyAverage* other = member->paragraph->Average(slot);
      if (other != nullptr && FaCompatible(&average, other)) return true;
    }
  }
  for (const PpdRecord& paragraph : LearntFormats().paragraphs) {
    const FuzzyAverage* other = paragraph.Average(slot);
    if (paragraph.kind == ParagraphKind::kNormal && other != nullptr &&
        FaCompatible(&average, other)) {
      return true;
    }
  }
  return false;
}

// How many lines below are centred with the group's first one, each with the one before. Marks
// them.
int CenteredRunCount(const LineGroup* group) {
  int count = 0;
  DocLine* line = group->first_line;
  // `line` is the last line that joined the run and `below` the candidate. `group` moves along
  // until it is the one that holds `below`.
  for (DocLine* below = line; (below = DocLineNextActive(*below)) != nullptr;) {
    while (group != nullptr && group->members->line->number < below->number) group = group->next;
    if (group == nullptr) break;
    const PpdRecord& paragraph = ParagraphOf(*group);
    // Lines of other kinds of paragraphs are passed over and don't end the run.
    if (paragraph.kind != ParagraphKind::kNormal) continue;
    if (IsOneLine(*group)) {
      // A single line that starts right of the middle is passed over too: after a line from 400 to
      // 800, one that starts at 650 is skipped. In a longer group, a first line flush with the
      // others is the shape of ordinary text and ends the run.
      if (below->left > Centre(*line)) continue;
    } else if (FaCompatible(paragraph.Average(FuzzyType::kFirstLineLeft),
                            paragraph.Average(FuzzyType::kOtherLinesLeft))) {
      break;
    }
    if (!CenteredWith(*line, *below)) break;
    // The group's first line isn't marked here. Visit marks it once the count is enough, or else
    // PassOrdinary takes these marks back.
    below->is_centred = true;
    ++count;
    line = below;
  }
  return count;
}

// Decides whether a run that begins with a group's first line is only part of a paragraph.
class RunTest {
 public:
  // `previous`: the ordinary paragraph above, null for none.
  RunTest(LineGroup& group, const LineGroup* previous)
      : group_(group),
        previous_(previous),
        line_(*group.first_line),
        last_(*group.members->line),
        paragraph_(ParagraphOf(group)) {}

  bool IsRejected() const;

 private:
  // A run may go on into later groups, so the mark alone wouldn't stop a loop at the end of this
  // group.
  bool IsWithin(const DocLine* line) const {
    return IsMarked(line) && line->number <= last_.number;
  }
  const FuzzyAverage* Average(FuzzyType type) const { return paragraph_.Average(type); }

  // Null when all lines look like a heading; otherwise the first that doesn't.
  const DocLine* FindEndOfHeading() const;
  bool HasRunningText(const DocLine* line) const;
  bool BreaksOff() const;  // what stands around is part of the same paragraph
  bool LinesUpWith(const DocLine& near) const;
  bool FollowsLabel() const;
  bool LooksLikeParagraph() const;
  bool HasUsualMargins() const;

  LineGroup& group_;
  const LineGroup* const previous_;
  const DocLine& line_;
  const DocLine& last_;
  const PpdRecord& paragraph_;
};

const DocLine* RunTest::FindEndOfHeading() const {
  constexpr int32_t kLargeType = 14, kTopLines = 3;
  for (const DocLine* line = &line_; IsWithin(line); line = DocLineNextActive(*line)) {
    const int pieces = LineTextRunsIn(*line, line->left, line->right);
    // A line without characters or text runs, or a very narrow one, ends the search with null as
    // if all were a heading, and IsRejected then lets the run stand.
    if (line_.CharCount() <= 0 || line->CharCount() <= 0 || pieces == 0 ||
        line->Across() < CharactersWide(kTenCharacters, *line)) {
      return nullptr;
    }
    // The lines with the lowest numbers count as large in any type size.
    const bool is_large =
        DocFontOrDefault(line->main_font).point_size > kLargeType || line->number < kTopLines;
    // Either 80 percent of the characters are capitals, or at most 5 percent of the pieces start
    // small. One small start among 20 pieces is allowed (100 <= 100), one among 12 is too many
    // (100 > 60).
    const bool has_capitals = 100 * LineCapitalCount(*line) >= 80 * line->CharCount() ||
                              100 * LinePiecesStartingSmall(*line) <= 5 * pieces;
    if (line->label_white != nullptr || !is_large || !has_capitals) return line;
  }
  return nullptr;
}

bool RunTest::HasRunningText(const DocLine* line) const {
  // Starts at the line that broke the heading, so hyphens and wide tabs in the heading lines above
  // it don't count.
  for (; IsWithin(line); line = DocLineNextActive(*line)) {
    if (LineEndsHyphenated(*line)) return true;
    for (const WhiteMarkup* tab = line->first_tab; tab != nullptr; tab = tab->next_tab) {
      if (tab->end - tab->start > CharactersWide(kTenCharacters, *line)) return true;
    }
  }
  return false;
}

bool RunTest::LinesUpWith(const DocLine& near) const {
  const int32_t one = QuarterCharsToTenthMm(1, line_.main_font);
  const int32_t three = QuarterCharsToTenthMm(3, line_.main_font);
  const int32_t left = near.left - line_.left, right = near.right - line_.right;
  // Edges that move by opposite amounts keep the centre. With `one` at 5 and `three` at 15, shifts
  // of 10 and -10 add up to 0 and don't line up, while 10 and 0 do. A left shift of 5 or less
  // lines up whatever the right edge does.
  return std::abs(left) <= one || (std::abs(left) <= three && std::abs(left + right) > one);
}

bool RunTest::BreaksOff() const {
  const bool is_one_line = &line_ == &last_;
  const DocLine* below = DocLineNextActive(line_);
  if (below == nullptr || below->is_centred) {
    // The last line of a longer group may be off centre, but not together with the line before it.
    if (!is_one_line && !last_.is_centred && !IsMarked(DocLinePrevActive(last_))) return true;
    if (below == nullptr || below->number >= last_.number) return false;
    const DocLine* next = DocLineNextActive(*below);
    // The second line is marked and isn't the group's last. If the third is marked and within the
    // group too, the three count as part of one paragraph.
    return IsWithin(next);
  }
  if (!is_one_line) return true;
  DocLine* above = DocLinePrevActive(line_);
  if (above != nullptr && LinesUpWith(*above)) {
    // The two lines share a margin, so neither is centred. The walk has already passed the line
    // above, so its mark has to go here, although this is only a test by its name.
    above->is_centred = false;
    return true;
  }
  return LinesUpWith(*below);
}

bool RunTest::FollowsLabel() const {
  // Without an ordinary paragraph above, even a label of the line's own isn't considered.
  if (previous_ == nullptr) return false;
  const WhiteMarkup* label = line_.label_white != nullptr
                                 ? line_.label_white
                                 : LabelWhiteFind(*previous_->first_line, *group_.members);
  // The text must start right behind the label, within a quarter character.
  return label != nullptr &&
         std::abs(label->end - line_.left) <= QuarterCharsToTenthMm(1, line_.main_font);
}

bool RunTest::LooksLikeParagraph() const {
  const FuzzyAverage* first = Average(FuzzyType::kFirstLineLeft);
  const FuzzyAverage* others = Average(FuzzyType::kOtherLinesLeft);
  if (&line_ != &last_) {
    // A first line level with the others or indented is how a paragraph begins. One that starts
    // further left speaks for centring.
    return FaCompatible(first, others) || FuzzyAverageMean(*first) > FuzzyAverageMean(*others);
  }
  const DocLine* below = DocLineNextActive(line_);
  // A single line is judged by its list flag or by the line below it, which starts at the same
  // place in ordinary text.
  return (line_.flags & kListItem) != 0 ||
         (below != nullptr && first != nullptr && FaValueAccepts(below->left, *first));
}

// Each group of the run begins where other paragraphs of the zone have their margins.
bool RunTest::HasUsualMargins() const {
  const DocZone& zone = *line_.zone;
  const auto is_usual = [&zone](const FuzzyAverage* average,
                                std::initializer_list<FuzzyType> slots) {
    return average != nullptr && std::ranges::any_of(slots, [&](FuzzyType slot) {
             return IsUsualIn(slot, *average, zone);
           });
  };
  constexpr auto kFirst = FuzzyType::kFirstLineLeft, kOthers = FuzzyType::kOtherLinesLeft,
                 kTab = FuzzyType::kFirstTab;
  // The first group that fits no usual margin saves the run. Callers pass a group whose first line
  // is marked; for another the loop wouldn't run and the answer would be true.
  for (const LineGroup* group = &group_; group != nullptr && group->first_line->is_centred;
       group = group->next) {
    const PpdRecord& paragraph = ParagraphOf(*group);
    const FuzzyAverage* others = paragraph.Average(kOthers);
    const FuzzyAverage* tab = paragraph.Average(kTab);
    // Either the start of the first line or its first tab has to be usual.
    if (!is_usual(paragraph.Average(kFirst), {kFirst, kOthers}) &&
        !is_usual(tab, {kFirst, kOthers, kTab})) {
      return false;
    }
    // If the second line is centred as well, the margin of the other lines must also be usual, or
    // equal to the tab.
    if (!IsOneLine(*group) && others != nullptr &&
        IsMarked(DocLineNextActive(*group->first_line)) && !is_usual(others, {kFirst, kOthers}) &&
        (tab == nullptr || !FaCompatible(others, tab))) {
      return false;
    }
  }
  return true;
}

bool RunTest::IsRejected() const {
  // A heading passes before all other tests. BreaksOff can clear a mark, so it runs only when the
  // tests before it leave the matter open.
  const DocLine* end = FindEndOfHeading();
  if (end == nullptr) return false;
  if (HasRunningText(end)) return true;
  const FuzzyAverage* tab = Average(FuzzyType::kFirstTab);
  const FuzzyAverage* others = Average(FuzzyType::kOtherLinesLeft);
  // The text behind the label starts where the other lines do, as in a list entry with a hanging
  // indent.
  if (line_.label_white != nullptr && tab != nullptr && others != nullptr &&
      FaValueAccepts(FuzzyAverageMean(*tab), *others)) {
    return true;
  }
  if (BreaksOff() || FollowsLabel()) return true;
  // The shape of the group counts against it only when its first line has no other support for
  // being centred.
  if (!LineGroupIsCentered(group_) && LooksLikeParagraph()) return true;
  return HasUsualMargins();
}

bool CenteredRunReject(LineGroup& group, const LineGroup* previous) {
  return RunTest(group, previous).IsRejected();
}

// ---- Groups of their own ----

// What is left of the group below its centred lines stays one paragraph.
void SplitOffCentredLines(DocZone& zone, LineGroup* group) {
  // All that is needed of the group is taken out before LineGroupFree. After that, the old
  // paragraph must not be touched through this copy.
  const LineGroupMember old = *group->members;
  const Justification justification = old.paragraph->justification;
  DocLine* line = group->first_line;
  LineGroupFree(zone, group);
  // Each centred line becomes a group of its own. The first unmarked line ends this, and marked
  // lines further down stay in the rest.
  for (; IsMarked(line) && line->number <= old.line->number; line = DocLineNextActive(*line)) {
    line->flags |= kLineCentred;
    LineGroupAtLine(*line, ParagraphKind::kCentred);
  }
  if (line == nullptr || line->number > old.line->number) return;
  // Starts as one line and is extended until it ends where the old group did. The test above
  // ensures that this end isn't already behind it.
  LineGroupMember& rest = *LineGroupAtLine(*line, ParagraphKind::kNormal)->members;
  while (rest.line != old.line) LineGroupMemberExtend(rest);
  rest.is_done = old.is_done;
  rest.runs_on = old.runs_on;
  rest.flush_vote = old.flush_vote;
  rest.ragged_vote = old.ragged_vote;
  // A justification that the new paragraph already has takes precedence over the old one.
  if (rest.paragraph->justification == Justification::kUndecided &&
      justification != Justification::kUndecided) {
    PpdSetJustify(*rest.paragraph, justification);
  }
}

void CenteredLinesRegroup(DocZone& zone) {
  for (LineGroup *group = zone.groups, *next; group != nullptr; group = next) {
    // Read before the split, which frees the group.
    next = group->next;
    if (group->first_line->is_centred) SplitOffCentredLines(zone, group);
  }
}

// ---- The pass ----

// Many short lines in a narrow zone, with words parted or labels among them, are ordinary text.
bool IsNarrowText(const DocZone& zone) {
  constexpr int kShortLine = 6;
  if (zone.text_kind == ZoneText::kUnset || zone.text_kind == ZoneText::kCentred) return false;
  int lines = 0, short_lines = 0, structured = 0;
  for (const DocLine* line = DocLineFirstActive(zone); line != nullptr;
       line = DocLineNextActive(*line)) {
    ++lines;
    short_lines += LineTextRunsIn(*line, line->left, line->right) < kShortLine;
    // A hyphen counts only in ragged text and a label only in flush text. Zones of other kinds
    // have no structured lines and so never pass the test below.
    structured += (zone.text_kind == ZoneText::kRagged && LineEndsHyphenated(*line)) ||
                  (zone.text_kind == ZoneText::kFlush && line->label_white != nullptr);
  }
  const DocSpan words = ZoneWordSpan(zone);
  // Of 20 lines, 15 short and 2 structured ones are enough: 1500 > 1400 and 200 > 100. The words
  // must also take up less than a third of the page's width. A zone without lines fails, as 0 > 0
  // is false.
  const Rect& page = CurrentDocument().page.box;
  return 100 * short_lines > 70 * lines && 100 * structured > 5 * lines &&
         3 * (words.end - words.start) < page.Across();
}

// Goes down the groups once, marks runs of centred lines and clears those that are rejected. It
// sets marks only; the groups are split afterwards by CenteredLinesRegroup.
class CentredLinesWalk {
 public:
  explicit CentredLinesWalk(DocZone& zone) : zone_(zone) {}

  void Run() {
    for (LineGroup* group = zone_.groups; group != nullptr;) group = Visit(*group);
  }

 private:
  // Both answer where the walk goes on.
  LineGroup* Visit(LineGroup& group);
  LineGroup* CheckRun(LineGroup* group, int count);

  LineGroup* PassOrdinary(LineGroup& group) {
    previous_ = &group;
    Unmark(group.first_line);
    return group.next;
  }
  bool IsKept(LineGroup& group, int count) const;

  DocZone& zone_;
  const LineGroup* previous_ = nullptr;  // the last ordinary paragraph
};

LineGroup* CentredLinesWalk::Visit(LineGroup& group) {
  const PpdRecord& paragraph = ParagraphOf(group);
  DocLine& line = *group.first_line;
  const DocLine& last = *group.members->line;
  // Three or more flush lines are ordinary text, even where a run from above has marked them.
  if (paragraph.kind == ParagraphKind::kNormal && last.number >= line.number + 2 &&
      paragraph.justification == Justification::kFlush) {
    return PassOrdinary(group);
  }
  int count = 0;
  // A first line that is already marked comes up in zones of kCentred, where runs aren't checked.
  // Elsewhere CheckRun goes past the marked groups itself.
  if (!line.is_centred) {
    count = CenteredRunCount(&group);
    // Among items, two lines below have to agree, as a single match says too little there.
    const int enough = zone_.text_kind == ZoneText::kItems ? 2 : 1;
    if (count < enough && !LineGroupIsCentered(group)) return PassOrdinary(group);
    line.is_centred = true;
    for (DocLine* below = DocLineNextActive(line); below != nullptr && below->number <= last.number;
         below = DocLineNextActive(*below)) {
      // Adds lines of the group that are centred in the zone by themselves, though the run didn't
      // reach them.
      if (CenteredLine(*below)) below->is_centred = true;
    }
  }
  return zone_.text_kind == ZoneText::kCentred ? group.next : CheckRun(&group, count);
}

LineGroup* CentredLinesWalk::CheckRun(LineGroup* group, int count) {
  // Visit has marked the first line, so this takes at least one step and the walk can't stand
  // still. Unmark clears all that follows as well, so after a rejection the loop ends at the next
  // group, which Visit then tries afresh.
  for (; group != nullptr && group->first_line->is_centred; group = group->next) {
    if (!IsKept(*group, count) && CenteredRunReject(*group, previous_)) Unmark(group->first_line);
  }
  return group;
}

// Without asking whether it is only part of a paragraph.
bool CentredLinesWalk::IsKept(LineGroup& group, int count) const {
  const DocLine& line = *group.first_line;
  const DocLine& last = *group.members->line;
  const bool has_wide_label =
      line.label_white != nullptr && (line.label_white->tab_flags & kWideWhite) != 0;
  // Such lines must pass the full test, however well they match the lines below.
  if (count < 2 || has_wide_label || (line.flags & kListItem) != 0) return false;
  LineGroup* next = group.next;
  while (next != nullptr && ParagraphOf(*next).kind != ParagraphKind::kNormal) next = next->next;
  // The next ordinary group is tested with this one as its paragraph above. If it holds as
  // centred, it vouches for this one.
  if (next != nullptr && next->first_line->is_centred && !CenteredRunReject(*next, &group)) {
    return true;
  }
  // Otherwise the group may have two lines at most, the last of them centred, and the paragraph
  // that follows must start at another left edge.
  return last.is_centred && last.number < line.number + 2 &&
         (next == nullptr || AlignDiff(line.left, next->first_line->left, false, line) != 0);
}

// ---- Table cells ----

struct CellMargins {
  int32_t left = 0;
  int32_t right = 0;
};
// Lines count from line_left and the box doesn't, so line_left is added back. With true_left 100,
// true_right 380, line_left 220 and a box from 200 to 700, the margins are 120 and 100.
CellMargins MarginsOf(const DocLine& line) {
  const DocZone& cell = *line.zone;
  return {line.true_left + cell.line_left - cell.box.left,
          cell.box.right - line.true_right - cell.line_left};
}

bool TableCellCentered(DocZone& cell) {
  constexpr int32_t kWideMargin = 90, kAlike = 20;
  DocLine* first = DocLineFirst(cell);
  for (const DocLine* line = first; line != nullptr; line = DocLineNext(*line)) {
    const auto [left, right] = MarginsOf(*line);
    // Two margins above 90 pass even when they differ. Margins of 80 and 95 pass as alike, but 80
    // and 100 fail.
    if (std::min(left, right) <= kWideMargin && std::abs(left - right) >= kAlike) return false;
  }
  // Marks are set only when all lines have passed, so a cell that fails is left unchanged.
  for (DocLine* line = first; line != nullptr; line = DocLineNext(*line)) line->is_centred = true;
  CenteredLinesRegroup(cell);
  return first != nullptr;
}

bool IsAtRight(const DocZone& cell) {
  constexpr int32_t kNarrowMargin = 60;
  for (const DocLine* line = DocLineFirst(cell); line != nullptr; line = DocLineNext(*line)) {
    const auto [left, right] = MarginsOf(*line);
    if (left <= right + kNarrowMargin || right >= kNarrowMargin) return false;
  }
  return true;
}

}  // namespace

bool CenteredLine(const DocLine& line) {
  constexpr int32_t kLeastOfLines = 25, kLeastOfWords = 10;  // percent
  const DocZone& zone = *line.zone;
  if (!CanBeCentred(zone)) return false;
  // Moves the space to where lines are counted from: with line_left at 220 and the text box at
  // 200, the space starts at -20.
  const int32_t start = zone.line_left - zone.text_box.left;
  // Against the full line width, a quarter must be free on each side, so the line fills half of it
  // at most. Against the span of the words it may fill up to 80 percent.
  return IsCentredBetween(line, {-start, ZoneLineSpan(zone) - start}, kLeastOfLines) ||
         IsCentredBetween(line, ZoneWordSpan(zone), kLeastOfWords);
}

bool CenteredWith(const DocLine& a, const DocLine& b) {
  const DocZone& zone = *a.zone;
  if (!CanBeCentred(zone)) return false;
  const bool is_a_smaller =
      DocFontOrDefault(a.main_font).char_width < DocFontOrDefault(b.main_font).char_width;
  // The font with the narrower characters sets the stricter tolerance.
  const int32_t tolerance = QuarterCharsToTenthMm(3, is_a_smaller ? a.main_font : b.main_font);
  const int32_t left = a.left - b.left, right = a.right - b.right;
  // A shared left or right edge explains the lines without centring, so two lines of equal width
  // never pass. With a tolerance of 30, shifts of 40 and -30 do: both exceed 15 and their mean is
  // 5.
  if (std::abs(left) < tolerance / 2 || std::abs(right) < tolerance / 2 ||
      std::abs((left + right) / 2) > tolerance) {
    return false;
  }
  const DocSpan words = ZoneWordSpan(zone);
  const int32_t middle = (words.start + words.end) / 2;
  // The centre must lie between half and one and a half times the middle of the words, for a
  // middle of 800 from 400 to 1200. Only `a` is tested, so the order of the arguments matters.
  return 2 * Centre(a) >= middle && middle + middle / 2 >= Centre(a);
}

bool LineGroupIsCentered(const LineGroup& group) {
  const DocLine& line = *group.first_line;
  const DocZone& zone = *line.zone;
  if (!CanBeCentred(zone)) return false;
  if (CenteredLine(line) || CenteredInNeighbour(group)) return true;
  // Among items, other centred lines and learnt formats don't count.
  if (zone.text_kind == ZoneText::kItems) return false;
  for (const DocLine* other = DocLineFirstActive(zone); other != nullptr;
       other = DocLineNextActive(*other)) {
    if (other->is_centred && CenteredWith(line, *other)) return true;
  }
  return CenteredAsLearnt(line);
}

void CenteredLinesPass(DocZone& zone) {
  if (!CanBeCentred(zone)) return;
  // Old marks go first, so that narrow text is left without any. The groups are split only after
  // the walk, because its tests read the paragraphs as they were.
  Unmark(DocLineFirstActive(zone));
  if (IsNarrowText(zone)) return;
  CentredLinesWalk(zone).Run();
  CenteredLinesRegroup(zone);
}

void TableCellAlignment(DocZone& zone) {
  constexpr int32_t kLeft = 0, kTop = 0, kMiddle = 2, kRight = 3;
  constexpr int32_t kLeastGap = 21, kAlike = 20;
  if (!zone.HasLayoutFlags(kTableCell)) return;
  // This also splits the groups of a centred cell into single lines.
  const bool is_centred = TableCellCentered(zone);
  zone.alignment = is_centred ? kMiddle : IsAtRight(zone) ? kRight : kLeft;
  zone.vertical_alignment = kTop;
  const DocLine* first = DocLineFirst(zone);
  // Only a cell with centred lines can be in the middle vertically as well.
  if (!is_centred || first == nullptr) return;
  // Baselines count from the top of the text box. A first baseline of 60, a font height of 40, a
  // text box at 310 and a cell from 300 to 400 leave 30 above. A last baseline of 60 leaves 30
  // below, so the text is in the middle.
  const int32_t top =
      first->baseline - DocFontCoreHeight(first->main_font) + zone.text_box.top - zone.box.top;
  const int32_t bottom = zone.box.bottom - DocLineLast(zone)->baseline - zone.text_box.top;
  if (std::min(top, bottom) >= kLeastGap && std::abs(top - bottom) < kAlike) {
    zone.vertical_alignment = kMiddle;
  }
}

}  // namespace dorvane
