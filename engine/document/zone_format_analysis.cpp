/*
 * Finds out how the lines of a zone are laid out: which belong to lists, how they form paragraphs,
 * and whether the text is flush, centred, ragged or made of items. The steps pass their results on
 * in flags of the lines and fields of the zone, so their order counts: runs of even spacing are
 * marked before lists are looked for, and lists before the kind of text is judged. Paragraphs are
 * built twice; the first round yields the usual edges and spacing, which the zone holds only for
 * the second.
 */
#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/line_groups.h"
#include "engine/document/paragraph_analysis.h"
#include "engine/document/tab_whites.h"
#include "engine/document/table_analysis.h"
#include "engine/document/word_patterns.h"

namespace dorvane {
namespace {

// ---- Runs of evenly spaced lines ----

bool AreAligned(const DocLine& upper, const DocLine& lower) {
  return std::abs(upper.left - lower.left) <= QuarterCharsToTenthMm(3, upper.main_font);
}

// Nothing where a line is missing.
using Gap = std::optional<int32_t>;
Gap GapBetween(const DocLine* upper, const DocLine* lower) {
  if (upper == nullptr || lower == nullptr) return std::nullopt;
  return lower->baseline - upper->baseline;
}
const DocLine* Below(const DocLine* line) {
  return line != nullptr ? DocLineNext(*line) : nullptr;
}
int32_t GapTolerance(const DocLine& line) {
  return QuarterUnitsScale(1, DocFontOrDefault(line.main_font).line_height);
}

// This line and the two below it are aligned, and nothing above or below is nearer to them.
bool StartsEvenRun(const DocLine& line, const DocLine* above) {
  const DocLine* next = Below(&line);
  const DocLine* after_next = Below(next);
  // after_next is null when next is, so this one test lets the gaps below be read without a check.
  if (after_next == nullptr || !AreAligned(line, *next) || !AreAligned(*next, *after_next)) {
    return false;
  }
  const int32_t gap = *GapBetween(&line, next), next_gap = *GapBetween(next, after_next);
  const Gap gap_above = GapBetween(above, &line);
  const Gap gap_below = GapBetween(after_next, Below(after_next));
  const int32_t tolerance = GapTolerance(line);
  // A missing neighbour does no harm, as the run's own gap stands in for it. With a tolerance of
  // 10, gaps of 50 and 55 start a run, but not when the line above is only 38 away, as 38 < 50 -
  // 10.
  return std::abs(gap - next_gap) <= tolerance &&
         gap_below.value_or(next_gap) >= next_gap - GapTolerance(*next) &&
         gap_above.value_or(gap) >= gap - tolerance;
}

bool GoesOnWithRun(const DocLine& line, const DocLine& above) {
  if (!AreAligned(above, line)) return false;
  const int32_t gap = *GapBetween(&above, &line), tolerance = GapTolerance(line);
  return std::abs(GapBetween(DocLinePrev(above), &above).value_or(gap) - gap) <= tolerance &&
         GapBetween(&line, Below(&line)).value_or(gap) >= gap - tolerance;
}

// The last line of a run doesn't have the flag.
void EvenSpacingRuns(DocZone& zone) {
  DocLine* above = nullptr;
  bool has_just_started = false;
  for (DocLine* line = DocLineFirst(zone); line != nullptr;
       above = line, line = DocLineNext(*line)) {
    line->flags &= ~uint32_t{kEvenlySpaced};
    if (above != nullptr && (above->flags & kEvenlySpaced) != 0) {
      // StartsEvenRun has already tested the second line of a run; from the third on, each line is
      // tested by itself.
      if (std::exchange(has_just_started, false) || GoesOnWithRun(*line, *above)) {
        line->flags |= kEvenlySpaced;
        continue;
      }
      // The run ended with the line above, so that one loses its flag. This line may still start a
      // run of its own.
      above->flags &= ~uint32_t{kEvenlySpaced};
    }
    has_just_started = StartsEvenRun(*line, above);
    if (has_just_started) line->flags |= kEvenlySpaced;
  }
  // Closes a run that reaches the end of the zone. ListRunMark steps to the next line wherever it
  // finds the flag, and would step onto null here.
  if (above != nullptr) above->flags &= ~uint32_t{kEvenlySpaced};
}

// ---- Lists ----

using Text = std::span<const DocChar>;

bool IsNumeral(const DocChar& character) {
  return CharClassTest(character.code, kNumbering);
}

// Like a number, with at most one character that is none.
bool IsNumberWord(Text word) {
  // Unrecognised characters don't count against the word. An empty word passes, and so does one of
  // a single character, whatever it is.
  return std::ranges::count_if(word, [](const DocChar& character) {
           return !IsNumeral(character) && character.code != kUnrecognisedCode;
         }) <= 1;
}

Text LineLastWord(const DocLine& line) {
  // White runs behind the last character, such as a leader, are passed over. If none is left, the
  // whole line is the word.
  const WhiteMarkup* white = line.whites.last;
  while (white != nullptr && white->position > line.last_position) white = white->previous;
  const int32_t first = white != nullptr ? white->position : line.first_position;
  return ZoneCharacters(*line.zone, first, line.last_position);
}

bool EndsWithUnderscore(const DocLine& line) {
  const Text text = LineCharacters(line);
  const WhiteMarkup* white = line.whites.last;
  return (!text.empty() && text.back().code == '_') ||
         (white != nullptr && white->position > line.last_position && white->leader == '_');
}

bool EndsWithSoftHyphen(const DocLine& line) {
  return !line.events.IsEmpty() && line.events.last->tag == 'H';
}

// A word goes on in the next line.
bool EndsWithinWord(const DocLine& line) {
  // The hyphen may or may not be among the characters, so it is dropped before the last letter is
  // looked at.
  Text text = LineCharacters(line);
  if (!text.empty() && text.back().code == '-') text = text.first(text.size() - 1);
  return LineEndsHyphenated(line) && !text.empty() && CharClassTest(text.back().code, kSmallLetter);
}

struct LineRun {
  template <typename Test>
  int Count(Test test) const {
    int count = 0;
    int left = lines;
    // The count ends the walk, not a null line: the lines after the run stay out, and an empty run
    // may have a null first line.
    for (const DocLine* line = first; left > 0; line = DocLineNext(*line), --left) {
      count += test(*line);
    }
    return count;
  }
  template <typename Test>
  bool IsUnder(int percent, Test test) const {
    // Strict, in whole numbers: 3 of 4 lines are not under 75 percent, as 300 < 300 is false.
    return 100 * Count(test) < percent * lines;
  }

  DocLine* first = nullptr;
  int lines = 0;
};

bool StartsLikeItem(const DocLine& line) {
  const Text text = LineCharacters(line);
  return !text.empty() &&
         (CharClassTest(text[0].code, kCapital | kNumbering) || text[0].code == '(');
}

// Lines of verse, names one below the other.
bool IsListByStarts(const LineRun& run) {
  constexpr int kShortRun = 4;
  const int starts = run.Count(StartsLikeItem);
  if (run.lines < 3) return false;
  // Of 5 lines, 4 are enough, as 400 >= 400.
  if (run.lines > kShortRun) return 100 * starts >= 80 * run.lines;
  if (run.lines == kShortRun && starts == run.lines) return true;
  // Left are runs of three lines, and those of four where not all start like items. Three must do
  // so, and a single line that ends with a comma or within a word makes the run plain text.
  return starts >= 3 && run.Count([](const DocLine& line) {
    const Text text = LineCharacters(line);
    return EndsWithinWord(line) || EndsWithSoftHyphen(line) ||
           (!text.empty() && text.back().code == ',');
  }) == 0;
}

// Each measure is the share of lines with one look of a list, such as markers or numbers at either
// end. If one measure reaches its limit, the run is a list at once. If none does, or soft hyphens
// show that words are parted, the starts of the lines decide.
bool IsList(const LineRun& run) {
  const bool looks_like_text =
      run.IsUnder(75, EndsWithUnderscore) && run.IsUnder(75, LineStartsWithMarker) &&
      run.IsUnder(90,
                  [](const DocLine& line) {
                    const Text text = LineCharacters(line);
                    return !text.empty() && (IsNumeral(text[0]) || text[0].code == '(');
                  }) &&
      run.IsUnder(60,
                  [](const DocLine& line) {
                    const Text word = LineLastWord(line);
                    // An empty word counts as a number, so back() is only called on a word that
                    // has characters.
                    return IsNumberWord(word) || word.back().code == ')';
                  }) &&
      run.IsUnder(40, [](const DocLine& line) { return IsNumberWord(LineFirstWord(line)); });
  const bool has_parted_words = !run.first->events.IsEmpty() && run.Count(EndsWithSoftHyphen) > 0;
  return looks_like_text || has_parted_words ? IsListByStarts(run) : true;
}

// Lines that all end with a number, below a heading.
void MarkNumberedZone(DocZone& zone) {
  constexpr int kLeastLines = 10;
  DocLine* first = DocLineFirst(zone);
  LineRun rest = {.first = first != nullptr ? DocLineNext(*first) : nullptr};
  for (const DocLine* line = rest.first; line != nullptr; line = DocLineNext(*line)) ++rest.lines;
  const int numbered = rest.Count([](const DocLine& line) {
    const Text text = LineCharacters(line);
    return !text.empty() && IsNumeral(text.back());
  });
  // Of 10 lines, 8 must end with a number, as 7 give 700 <= 700. Once the zone passes, the lines
  // without a number are marked as well.
  if (rest.lines < kLeastLines || 100 * numbered <= 70 * rest.lines) return;
  zone.state |= kZoneNumbered;
  for (DocLine* line = rest.first; line != nullptr; line = DocLineNext(*line)) {
    line->flags |= kListItem;
  }
}

void ListRunMark(DocZone& zone) {
  for (DocLine* line = DocLineFirst(zone); line != nullptr;) {
    LineRun run = {.first = line, .lines = 1};
    // The flag says that the next line is in the run too, so the walk ends on the last line of the
    // run.
    while ((line->flags & kEvenlySpaced) != 0) {
      line = DocLineNext(*line);
      ++run.lines;
    }
    DocLine* end = DocLineNext(*line);
    if (run.lines > 1) {
      const bool is_list = zone.HasLayoutFlags(kTableZone) || IsList(run);
      for (DocLine* item = run.first; item != end; item = DocLineNext(*item)) {
        // A run that is no list loses the flag, while a line that stands alone keeps what it had.
        item->flags = is_list ? item->flags | kListItem : item->flags & ~uint32_t{kListItem};
      }
    }
    line = end;
  }
  // Comes last, as the loop above could take the flag from these lines again.
  MarkNumberedZone(zone);
}

// ---- The kind of text ----

// Lines that end at the same place.
struct EdgeCluster {
  // The numbers arrive in the order of the right edges, so they are sorted first. No number may
  // occur twice: 4, 5, 6 passes, as 6 = 4 + 2, and 4, 6, 7 does not.
  bool HasThreeInARow() {
    std::ranges::sort(numbers);
    for (size_t i = 2; i < numbers.size(); ++i) {
      if (numbers[i] == numbers[i - 2] + 2) return true;
    }
    return false;
  }
  int Count() const { return static_cast<int>(numbers.size()); }

  EngineVector<int32_t> numbers;
  int32_t start = 0;
  int64_t sum = 0;
};

EngineVector<EdgeCluster> ClusterRightEdges(const DocZone& zone) {
  constexpr size_t kMostLines = 60;
  constexpr int32_t kNear = 8;
  EngineVector<const DocLine*> lines;
  for (const DocLine* line = DocLineFirstActive(zone); line != nullptr && lines.size() < kMostLines;
       line = DocLineNextActive(*line)) {
    lines.push_back(line);
  }
  std::ranges::stable_sort(lines, std::greater(), &DocLine::right);
  EngineVector<EdgeCluster> clusters;
  for (const DocLine* line : lines) {
    // start stays at the farthest edge, so a cluster can't creep on from line to line: after 500,
    // an edge at 492 still belongs to it, and 491 opens a new one.
    if (clusters.empty() || line->right < clusters.back().start - kNear) {
      clusters.emplace_back().start = line->right;
    }
    clusters.back().numbers.push_back(line->number);
    clusters.back().sum += line->right;
  }
  return clusters;
}

bool IsFlush(const DocZone& zone) {
  constexpr int kFewLines = 5, kManyLines = 15;
  EngineVector<EdgeCluster> clusters = ClusterRightEdges(zone);
  int lines = 0;
  EdgeCluster* largest = nullptr;
  for (EdgeCluster& cluster : clusters) {
    // Clusters go from right to left, so the first one that falls short of a fifth of the farthest
    // edge ends the count. With 1000, a mean of 200 stays and 199 doesn't.
    if (cluster.sum / cluster.Count() * 5 < clusters[0].start) break;
    lines += cluster.Count();
    if (largest == nullptr || cluster.Count() > largest->Count()) largest = &cluster;
  }
  // This also catches a zone without active lines, where there is no cluster and largest is null.
  if (lines < kFewLines) return false;
  if (lines < kManyLines) return largest->HasThreeInARow();
  // The farthest edge needs more than a fifth of the lines, the most common one more than half: of
  // 15 lines, 4 or 8.
  return (clusters[0].Count() * 5 > lines && clusters[0].HasThreeInARow()) ||
         (largest->Count() * 2 > lines && largest->HasThreeInARow());
}

ZoneText ZoneTextKind(const DocZone& zone) {
  constexpr int kFewLines = 10;
  if (IsFlush(zone)) return ZoneText::kFlush;
  int lines = 0, centred = 0, items = 0;
  const LineGroup* group = zone.groups;
  for (const DocLine* line = DocLineFirstActive(zone); line != nullptr;
       line = DocLineNextActive(*line)) {
    while (group != nullptr && group->first_line->number < line->number) group = group->next;
    // A paragraph of one line counts as an item: its group starts with this line, and the group's
    // first member ends with it.
    const bool is_paragraph =
        group != nullptr && group->first_line == line && group->members->line == line;
    ++lines;
    centred += (line->flags & kLineCentred) != 0;
    items += (line->flags & kListItem) != 0 || is_paragraph;
  }
  // Of 10 lines this is 7, so 8 must be centred or items.
  const int most = 3 * lines >> 2;
  if (lines < kFewLines) return ZoneText::kRagged;
  if (centred > most) return ZoneText::kCentred;
  return items > most ? ZoneText::kItems : ZoneText::kRagged;
}

// ---- What most paragraphs have ----

template <typename Better>
FuzzyAverage* BestAverage(const DocZone& zone, FuzzyType slot, Better better) {
  FuzzyAverage* best = nullptr;
  for (const LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    // Only the first member of each group is asked. Paragraphs without this value are passed over,
    // and between equals the earlier one stays.
    FuzzyAverage* average = group->members->paragraph->Average(slot);
    if (average != nullptr && (best == nullptr || better(*average, *best))) best = average;
  }
  return best;
}

// Takes the average with the highest count among first lines and among other lines, then the one
// farther left. First lines at 120 and others at 100 give 100; hanging first lines at 80 give 80.
FuzzyAverage* DominantLeft(const DocZone& zone) {
  const auto has_more = [](const FuzzyAverage& a, const FuzzyAverage& b) {
    return a.count > b.count;
  };
  FuzzyAverage* others = BestAverage(zone, FuzzyType::kOtherLinesLeft, has_more);
  FuzzyAverage* first = BestAverage(zone, FuzzyType::kFirstLineLeft, has_more);
  if (others == nullptr || first == nullptr) return others != nullptr ? others : first;
  return FuzzyAverageMean(*first) < FuzzyAverageMean(*others) ? first : others;
}

// Paragraphs can share an average, so pointers are compared here, not values. The one shared by
// most paragraphs wins, and between equals the one with the smaller spacing.
FuzzyAverage* DominantSpacing(const DocZone& zone) {
  const auto paragraphs_with = [&zone](const FuzzyAverage& average) {
    int count = 0;
    for (const LineGroup* group = zone.groups; group != nullptr; group = group->next) {
      count += group->members->paragraph->Average(FuzzyType::kLineSpacing) == &average;
    }
    return count;
  };
  int most = 0;
  return BestAverage(
      zone, FuzzyType::kLineSpacing, [&](const FuzzyAverage& a, const FuzzyAverage& b) {
        // The first average becomes the best without a comparison, so its count is made up for
        // here.
        most = std::max(most, paragraphs_with(b));
        const int count = paragraphs_with(a);
        return count > most || (count == most && FuzzyAverageMean(a) < FuzzyAverageMean(b));
      });
}

void FindDominants(DocZone& zone) {
  const bool is_flush = zone.text_kind == ZoneText::kFlush;
  const bool is_text = is_flush || zone.text_kind == ZoneText::kRagged;
  const auto reaches_farther = [](const FuzzyAverage& a, const FuzzyAverage& b) {
    return FuzzyAverageMean(a) > FuzzyAverageMean(b);
  };
  FuzzyValueSet(zone.dominant_left, is_text ? DominantLeft(zone) : nullptr);
  FuzzyValueSet(zone.dominant_right,
                is_flush ? BestAverage(zone, FuzzyType::kFlushRight, reaches_farther) : nullptr);
  FuzzyValueSet(zone.dominant_spacing, DominantSpacing(zone));
}

void ForgetDominants(DocZone& zone) {
  for (FuzzyAverage** value : {&zone.dominant_left, &zone.dominant_right, &zone.dominant_spacing}) {
    FuzzyValueSet(*value, nullptr);
  }
}

// Lines that looked centred at first, and then turned out to be part of a paragraph.
void UnmarkOrdinaryLines(const DocZone& zone) {
  for (const LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    const LineGroupMember& member = *group->members;
    if (member.paragraph->kind == ParagraphKind::kCentred) continue;
    for (DocLine* line = group->first_line; line != nullptr && line->number <= member.line->number;
         line = DocLineNext(*line)) {
      line->flags &= ~uint32_t{kLineCentred};
    }
  }
}

}  // namespace

void ZoneFormatAnalysis(DocZone& zone, const DocZone* previous) {
  if (DocLineFirst(zone) == nullptr || (zone.state & kZoneAnalysed) != 0) return;
  const bool may_have_tabs =
      zone.kind != DocZoneKind::kSeparate && !IsHeaderKind(zone.kind) && !IsFooterKind(zone.kind);
  if (may_have_tabs) TabWhiteClassify(zone);
  EvenSpacingRuns(zone);
  ListRunMark(zone);
  ZoneTableAnalysis(zone);
  ParagraphGroupsBuild(zone);
  // Without paragraphs, text_kind stays as it was.
  if (zone.groups == nullptr) return;
  ParagraphKinds(zone, previous);
  zone.text_kind = ZoneTextKind(zone);

  // Now that it is known how most paragraphs look, they are found again.
  FindDominants(zone);
  // The dominant values are picked from the averages of these groups, so they have to be set
  // before the groups are freed.
  LineGroupsFree(zone);
  ParagraphGroupsBuild(zone);
  ParagraphKinds(zone, previous);
  UnmarkOrdinaryLines(zone);
  ForgetDominants(zone);
}

}  // namespace dorvane
