// The search for the best way through a zone's paragraphs. Each way takes one member of a group,
// goes on behind its last line, and loses points for whatever makes neighbours look like one
// paragraph, or like none that the document knows.
//
// It runs twice, for ragged text and for justified text. The number of ways is limited, so the
// first ones tried are those that end paragraphs early.
#include <algorithm>
#include <utility>

#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/line_groups.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/paragraph_votes.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

// A way starts with this score and loses points from it; the bonus in Run is capped at it too.
constexpr int32_t kBestScore = 30000;
constexpr int32_t kUnlikely = 40;  // points for what neighbours hardly do

// Paragraphs whose justification is known keep it in either search.
int32_t VoteFor(Justification searched, const LineGroupMember& member) {
  // An undecided record is read as the justification being searched for, so the same member can be
  // an end in one run and not in the other.
  const Justification own = member.paragraph->justification;
  const Justification justification = own == Justification::kUndecided ? searched : own;
  return justification == Justification::kFlush ? member.flush_vote : member.ragged_vote;
}

// ---- Right edges ----

enum class Side { kSame, kLeft, kRight };

// Where the lines of `a` end, seen from those of `b`.
Side FuzzyAveragesDisjoint(const FuzzyAverage* a, const FuzzyAverage* b) {
  constexpr int32_t kTolerance = 16;
  // kSame also stands for "can't tell": with an average missing or a negative mean there is no
  // evidence that the edges differ.
  if (a == nullptr || b == nullptr) return Side::kSame;
  const int32_t mean_a = FuzzyAverageMean(*a), mean_b = FuzzyAverageMean(*b);
  if (mean_a < 0 || mean_b < 0) return Side::kSame;
  const bool is_a_flush = a->type == FuzzyType::kFlushRight;
  const bool is_b_flush = b->type == FuzzyType::kFlushRight;
  const auto is_within = [](int32_t value, DocSpan span, int32_t wider) {
    return value >= span.start - wider && value <= span.end + wider;
  };
  bool overlaps = false;
  // Two flush edges must accept each other's mean; one accepting the other isn't enough.
  if (is_a_flush && is_b_flush) {
    overlaps = FaValueAccepts(mean_a, *b) && FaValueAccepts(mean_b, *a);
  } else if (is_a_flush) {
    overlaps = is_within(mean_a, RightFitRange(*b), 2 * QuarterCharsToTenthMm(kTolerance, b->font));
  } else {
    const DocSpan range = RightFitRange(*a);
    const int32_t wider = QuarterCharsToTenthMm(kTolerance, a->font) / 2;
    overlaps = is_b_flush ? is_within(mean_b, range, wider)
                          : FaRangeClose(range.start - wider, range.end + wider, *b);
  }
  if (overlaps) return Side::kSame;
  return mean_a <= mean_b ? Side::kLeft : Side::kRight;
}

FuzzyAverage RightEdgeOf(const DocLine& line) {
  // An average of one sample, so that a single line can be compared like a paragraph. It belongs
  // to no pool and lives in the caller's frame: use it for the comparison and don't keep its
  // address in a Neighbour.
  return {.type = FuzzyType::kRightFit,
          .font = line.main_font,
          .min = line.right,
          .max = line.right,
          .extra = line.right,
          .count = 1,
          .sum = line.right};
}

const FuzzyAverage* RightAverage(const PpdRecord& paragraph) {
  // An undecided record may hold both averages; then the fit is the one compared.
  const FuzzyAverage* fit = paragraph.Average(FuzzyType::kRightFit);
  return fit != nullptr ? fit : paragraph.Average(FuzzyType::kFlushRight);
}

int32_t MeanOf(const FuzzyAverage* average) {
  return average != nullptr ? FuzzyAverageMean(*average) : kDocUnset;
}

// ---- What a paragraph is compared with ----

// The last paragraph of several lines, and the longest of the single lines since.
struct Neighbour {
  // Borrowed pointers into records and lines. That makes a Neighbour cheap to copy with each way,
  // and the records must keep their averages while the search runs.
  const FuzzyAverage* right = nullptr;
  const FuzzyAverage* other_lines = nullptr;
  const FuzzyAverage* first_line = nullptr;
  const FuzzyAverage* spacing = nullptr;
  const DocLine* single_line = nullptr;
};

bool AreUnlikelyNeighbours(const PpdRecord& paragraph, const DocLine& last,
                           const Neighbour& above) {
  const FuzzyAverage* right = RightAverage(paragraph);
  const FuzzyAverage* others = paragraph.Average(FuzzyType::kOtherLinesLeft);
  const FuzzyAverage* first = paragraph.Average(FuzzyType::kFirstLineLeft);
  // Once single lines stand in between, the longest of them alone decides. It is unlikely as a
  // paragraph of its own when it reaches further right than this paragraph and begins at its first
  // line's left or right of it: it could be that first line.
  if (above.single_line != nullptr) {
    const FuzzyAverage edge = RightEdgeOf(*above.single_line);
    const int32_t left = above.single_line->left;
    return FuzzyAveragesDisjoint(&edge, right) == Side::kRight && first != nullptr &&
           (FaValueAccepts(left, *first) || left > FuzzyAverageMean(*first));
  }
  if (above.right == nullptr) return false;
  const bool is_first_alike = FaCompatible(first, above.first_line);
  const int32_t first_moved = MeanOf(first) - MeanOf(above.first_line);
  switch (FuzzyAveragesDisjoint(right, above.right)) {
    // With the same right edge, the left edges have to explain the break. If the other lines
    // agree, a different first line is odd only when the paragraph above had an indent of its own.
    // If they differ, it is odd that the first lines agree or that the two edges move apart: first
    // line from 100 to 90 while the others go from 80 to 95.
    case Side::kSame: {
      if (!LineEvenlySpaced(last)) return false;
      if (FaCompatible(others, above.other_lines)) {
        return !is_first_alike && !FaCompatible(above.other_lines, above.first_line);
      }
      const int32_t others_moved = MeanOf(others) - MeanOf(above.other_lines);
      return is_first_alike || (first_moved < 0 && others_moved >= 0) ||
             (first_moved > 0 && others_moved < 0);
    }
    // A block set narrower usually draws in on both sides. An edge further left is therefore odd
    // with a first line that stayed or also went left, and the case below mirrors this.
    case Side::kLeft:
      return is_first_alike || first_moved < 0;
    case Side::kRight:
      return is_first_alike || first_moved > 0;
  }
  return false;
}

int32_t ParagraphNeighbourPenalty(const LineGroupMember& member, Neighbour& above) {
  const PpdRecord& paragraph = *member.paragraph;
  const DocLine& last = *member.line;
  const FuzzyAverage* first = paragraph.Average(FuzzyType::kFirstLineLeft);
  if (member.group->first_line != &last) {
    // Compared before `above` is replaced. The new value has no single line, so that count starts
    // afresh behind a paragraph of several lines.
    const bool is_unlikely = AreUnlikelyNeighbours(paragraph, last, above);
    above = {.right = RightAverage(paragraph),
             .other_lines = paragraph.Average(FuzzyType::kOtherLinesLeft),
             .first_line = first,
             .spacing = paragraph.Average(FuzzyType::kLineSpacing)};
    return is_unlikely ? kUnlikely : 0;
  }
  bool is_unlikely = false;
  // The first single line behind a longer paragraph costs nothing; from the second one on, a line
  // reaching beyond that paragraph from the same or a greater indent does.
  if (above.right != nullptr && above.single_line != nullptr) {
    const FuzzyAverage edge = RightEdgeOf(last);
    is_unlikely =
        FuzzyAveragesDisjoint(&edge, above.right) == Side::kRight &&
        (FaCompatible(above.first_line, first) || MeanOf(above.first_line) < MeanOf(first));
  }
  // Longest means furthest right: after lines ending at 150, 180 and 160 the one at 180 is kept.
  if (above.single_line == nullptr || last.right > above.single_line->right) {
    above.single_line = &last;
  }
  return is_unlikely ? kUnlikely : 0;
}

// ---- The search ----

// Takes part in every way that goes through it, so what doesn't depend on the way is found once.
struct Reading {
  LineGroupMember* member = nullptr;
  int32_t penalty = 0;
  bool is_marked = false;  // lines that were found centred before
  bool is_unknown = false;
};

struct GroupReadings {
  int32_t first_line = 0;  // its number
  EngineVector<Reading> readings;
};

bool LineGroupMarkedStart(const LineGroupMember& member) {
  const DocLine& line = *member.line;
  // A line already flagged as centred counts at once. Otherwise the reading must be a single line
  // that shares its centre with some flagged line of the zone.
  if ((line.flags & kLineCentred) != 0) return true;
  if (&line != member.group->first_line) return false;
  for (const DocLine* other = DocLineFirstActive(*line.zone); other != nullptr;
       other = DocLineNextActive(*other)) {
    if (other != &line && (other->flags & kLineCentred) != 0 && CenteredWith(line, *other)) {
      return true;
    }
  }
  return false;
}

// The line below is nearer than it would be behind such a paragraph.
bool IsBelowTooNear(const LineGroupMember& member) {
  const PpdRecord& paragraph = *member.paragraph;
  const int32_t height = DocFontOrDefault(paragraph.font).line_height;
  const DocLine* below = DocLineNext(*member.line);
  // A distance of two line heights or more isn't used as evidence: with a height of 40, a
  // spacing_below of 79 is tested and one of 80 isn't.
  return paragraph.spacing_below != kDocUnset && paragraph.spacing_below < 2 * height &&
         below != nullptr &&
         below->baseline - member.line->baseline <
             QuarterUnitsScale(1, height) + paragraph.spacing_below;
}

Reading Read(LineGroupMember& member) {
  constexpr int32_t kRarelyUsed = 2, kNotLearnt = 8, kTooNear = 10;
  const DocList<PpdRecord>& learnt = LearntFormats().paragraphs;
  Reading reading = {.member = &member, .is_marked = LineGroupMarkedStart(member)};
  if (const PpdRecord* known = PpdFindPermanent(*member.paragraph)) {
    int32_t more_used = 0;
    for (const PpdRecord& other : learnt) {
      // A balance, not a count: each more used record adds 1 and each less used one takes 1 away.
      // With uses of 9, 5, 2 and 1, the record used twice gets 2 - 1 = 1 and is penalised, the one
      // used 5 times gets 1 - 2 = -1 and isn't.
      more_used +=
          (other.usage_count > known->usage_count) - (other.usage_count < known->usage_count);
    }
    if (more_used > 0) reading.penalty = kRarelyUsed;
  } else {
    // While nothing has been learnt, being unknown tells nothing. Marked lines take this penalty
    // but not the further one for unknown looks in Extended.
    if (!learnt.IsEmpty()) reading.penalty = kNotLearnt;
    reading.is_unknown = !reading.is_marked;
  }
  if (member.paragraph->kind == ParagraphKind::kNormal && IsBelowTooNear(member)) {
    reading.penalty += kTooNear;
  }
  return reading;
}

class ParagraphSearch {
 public:
  explicit ParagraphSearch(DocZone& zone);

  struct Result {
    ParagraphPath path;
    int32_t score = 0;
  };
  Result Run(Justification justification);

 private:
  // Passed by value down the recursion, so going back to try another member needs no undoing.
  struct Way {
    int32_t score = kBestScore;
    int32_t paragraphs = 0;
    Justification justification = Justification::kUndecided;  // of the last one
    Neighbour above;
  };
  void ParagraphPathEnumerate(size_t group, const Way& way);
  Way Extended(Way way, const Reading& reading) const;
  void Finish(const Way& way);
  // A member where the paragraph goes on can't end it, except at the zone's last line, where the
  // text has to stop.
  bool MayChoose(const Reading& reading) const {
    return VoteFor(justification_, *reading.member) != kParagraphGoesOn ||
           reading.member->line == last_line_;
  }

  const DocZone& zone_;
  const DocLine* const last_line_;
  EngineVector<GroupReadings> groups_;

  Justification justification_ = Justification::kRagged;
  int ways_ = 0, most_ways_ = 0;
  ParagraphPath path_;
  Result best_;
};

// The readings are made once and serve both runs, so the learnt formats must not change between
// them.
ParagraphSearch::ParagraphSearch(DocZone& zone) : zone_(zone), last_line_(DocLineLastActive(zone)) {
  for (LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    GroupReadings& readings = groups_.emplace_back();
    readings.first_line = group->first_line->number;
    for (LineGroupMember* member = group->members; member != nullptr; member = member->next) {
      readings.readings.push_back(Read(*member));
    }
  }
}

ParagraphSearch::Way ParagraphSearch::Extended(Way way, const Reading& reading) const {
  constexpr int32_t kUnknown = 16, kEndsAtMargin = 10;
  const LineGroupMember& member = *reading.member;
  const PpdRecord& paragraph = *member.paragraph;
  way.score -= reading.penalty;
  // Marked lines aren't counted and so escape the charge that Finish makes for each paragraph.
  way.paragraphs += !reading.is_marked;
  // The path must not hold this member yet. An unknown look is charged where no earlier member has
  // an equal record, so a new format that repeats is cheaper than several new ones.
  if (reading.is_unknown && PpdFindInPath(member, path_) == nullptr) way.score -= kUnknown;
  const Justification justification = paragraph.justification == Justification::kUndecided
                                          ? justification_
                                          : paragraph.justification;
  // Exchanged before the kind is tested, so paragraphs of other kinds also pass their
  // justification on. They leave `way.above` alone, and the next normal paragraph is compared with
  // the normal one before them.
  const Justification above = std::exchange(way.justification, justification);
  if (paragraph.kind != ParagraphKind::kNormal) return way;

  if (above != Justification::kUndecided && above != justification) way.score -= kUnlikely;
  const FuzzyAverage* spacing = paragraph.Average(FuzzyType::kLineSpacing);
  const Neighbour& neighbour = way.above;
  // Same left edges, but another line spacing and another right edge. This has to come before
  // ParagraphNeighbourPenalty, which overwrites the neighbour that the reference points to.
  if (spacing != nullptr && neighbour.spacing != nullptr &&
      member.line != member.group->first_line && !FaCompatible(spacing, neighbour.spacing) &&
      FaCompatible(paragraph.Average(FuzzyType::kFirstLineLeft), neighbour.first_line) &&
      FaCompatible(paragraph.Average(FuzzyType::kOtherLinesLeft), neighbour.other_lines) &&
      FuzzyAveragesDisjoint(RightAverage(paragraph), neighbour.right) != Side::kSame) {
    way.score -= kUnlikely;
  }
  // The last line of a flush paragraph tends to stop short, so one that reaches the margin looks
  // as if it went on.
  if (justification == Justification::kFlush && zone_.dominant_right != nullptr &&
      FaValueAccepts(member.line->right, *zone_.dominant_right)) {
    way.score -= kEndsAtMargin;
  }
  way.score -= ParagraphNeighbourPenalty(member, way.above);
  return way;
}

void ParagraphSearch::Finish(const Way& way) {
  constexpr int32_t kEachParagraph = 4;
  ++ways_;
  // The charge favours fewer paragraphs: 3 of them and 16 points lost give 30000 - 16 - 12 =
  // 29972. On a tie the way found first stays.
  const int32_t score = way.score - kEachParagraph * way.paragraphs;
  if (score <= best_.score && !best_.path.empty()) return;
  best_.score = std::max(score, best_.score);
  best_.path = path_;
}

void ParagraphSearch::ParagraphPathEnumerate(size_t group, const Way& way) {
  // Groups without an allowed end are stepped over, and no paragraph of the path begins there.
  while (group < groups_.size() &&
         std::ranges::none_of(groups_[group].readings,
                              [this](const Reading& reading) { return MayChoose(reading); })) {
    ++group;
  }
  if (group == groups_.size()) {
    Finish(way);
    return;
  }
  int32_t certain_end = last_line_->number;
  for (const Reading& reading : groups_[group].readings) {
    if (VoteFor(justification_, *reading.member) == kNewParagraph) {
      certain_end = std::min(certain_end, reading.member->line->number);
    }
  }
  for (const Reading& reading : groups_[group].readings) {
    // ways_ can get one past the limit, which Run reads as the sign that the ways were used up.
    if (ways_ > most_ways_) return;
    const int32_t last = reading.member->line->number;
    if (last > certain_end || !MayChoose(reading)) continue;
    size_t next = group + 1;
    while (next < groups_.size() && groups_[next].first_line <= last) ++next;
    // Extended looks at the path as it was before this member, so the member is pushed afterwards.
    // path_ is shared by all levels, and each push needs its pop.
    const Way longer = Extended(way, reading);
    path_.push_back(reading.member);
    ParagraphPathEnumerate(next, longer);
    path_.pop_back();
  }
}

ParagraphSearch::Result ParagraphSearch::Run(Justification justification) {
  constexpr int kLikely = 1600, kUnlikelyKind = 240, kSpentBonus = 100;
  const bool is_ragged = justification == Justification::kRagged;
  const ZoneText expected = is_ragged ? ZoneText::kRagged : ZoneText::kFlush;
  justification_ = justification;
  ways_ = 0;
  // The kind that the zone's text is thought to have gets the wide search. A zone without a known
  // kind gets the narrow one both times.
  most_ways_ = zone_.text_kind == expected ? kLikely : kUnlikelyKind;
  best_ = {};
  TraceStep(TraceStepCode::kWorkUnit);
  // An empty path with score 0; if this holds in both runs, ParagraphKindSearch returns an empty
  // path.
  if (StateHasAny(EngineState::kOutputCloseRequested)) return {};
  ParagraphPathEnumerate(0, {});
  // A search that used up its ways may have missed better ones, so ragged text gets some points
  // back, up to the cap: 29950 becomes 30000, not 30050.
  if (is_ragged && ways_ > most_ways_ && zone_.text_kind != ZoneText::kFlush) {
    best_.score = std::min(best_.score + kSpentBonus, kBestScore);
  }
  return std::move(best_);
}

}  // namespace

ParagraphPath ParagraphKindSearch(DocZone& zone) {
  if (zone.groups == nullptr) return {};
  ParagraphSearch search(zone);
  ParagraphSearch::Result ragged = search.Run(Justification::kRagged);
  ParagraphSearch::Result flush = search.Run(Justification::kFlush);
  // A tie goes to ragged. Undecided records get the winner's justification only now, because
  // PpdSetJustify releases right-edge averages that both runs read.
  const bool is_flush = ragged.score < flush.score;
  ParagraphPath& path = is_flush ? flush.path : ragged.path;
  for (LineGroupMember* member : path) {
    if (member->paragraph->justification == Justification::kUndecided) {
      PpdSetJustify(*member->paragraph, is_flush ? Justification::kFlush : Justification::kRagged);
    }
  }
  // `path` is a reference to a part of a result, so without the move it would be copied.
  return std::move(path);
}

void LineGroupsKeepBestPath(DocZone& zone, const ParagraphPath& path) {
  // One pass is enough because the path has its members in the order of the groups. An empty path
  // frees all groups.
  auto chosen = path.begin();
  for (LineGroup *group = zone.groups, *next; group != nullptr; group = next) {
    // Read before the group may be freed; `other` below does the same for members.
    next = group->next;
    if (chosen == path.end() || (*chosen)->group != group) {
      group->first_line->label_white = nullptr;
      LineGroupFree(zone, group);
      continue;
    }
    for (LineGroupMember *member = group->members, *other; member != nullptr; member = other) {
      other = member->next;
      if (member != *chosen) LineGroupMemberFree(*group, member);
    }
    ++chosen;
  }
}

}  // namespace dorvane
