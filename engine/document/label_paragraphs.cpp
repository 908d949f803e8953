/*
 * Handles paragraphs that begin with a label, such as a number, and a white gap before their text.
 * PpdLabelTabs finds that gap in the first line of each group of a zone and records its end as the
 * paragraph's first tab. LabelParagraphJoin then compares a group with the labelled ones of its
 * zone and lets it share their description, so it relies on the `label_white` and first tab set
 * before. BlockAsLabelledParagraphs turns a table block with labels in its first column into such
 * paragraphs, but only if a permanent description already matches.
 */
#include "engine/document/label_paragraphs.h"

#include <algorithm>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/line_groups.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/paragraph_votes.h"
#include "engine/document/word_patterns.h"

namespace dorvane {
namespace {

using Text = std::span<const DocChar>;

// Of its line.
Text TextBefore(const WhiteMarkup& white) {
  // Starts at the beginning of the line, so for a later white the text includes the words before
  // earlier whites.
  return ZoneCharacters(*white.line->zone, white.line->first_position, white.position - 1);
}

bool LabelsAlike(const WhiteMarkup& a, const WhiteMarkup& b) {
  const Text text_a = TextBefore(a), text_b = TextBefore(b);
  const bool both_have_text = !text_a.empty() && !text_b.empty();
  const bool same_end = both_have_text && text_a.back().code == text_b.back().code;
  if (ClassifyWordPattern(text_a) != WordPattern::kNone &&
      ClassifyWordPattern(text_b) != WordPattern::kNone &&
      (same_end || (IsDigit(text_a.back()) && IsDigit(text_b.back())))) {
    return true;
  }
  if (RomanNumeralField(text_a) && RomanNumeralField(text_b)) return true;
  // Compares numerals behind which the same mark stands, as in "iv." and "v.". `same_end` also
  // ensures that both texts have a last character to take off.
  if (same_end && RomanNumeralField(text_a.first(text_a.size() - 1)) &&
      RomanNumeralField(text_b.first(text_b.size() - 1))) {
    return true;
  }
  return !text_a.empty() && std::ranges::all_of(text_a, IsDigit) &&
         std::ranges::all_of(text_b, IsDigit);
}

// Both labels end with the same mark.
bool EndWithSameMark(const WhiteMarkup& a, const WhiteMarkup& b) {
  const Text text_a = TextBefore(a), text_b = TextBefore(b);
  if (text_a.empty() || text_b.empty() || text_a.back().code != text_b.back().code) return false;
  const uint8_t code = text_a.back().code;
  return code == ')' || code == '-' || code == '.' || code == ':' || code == kEmDash;
}

// A line without text in the first column continues the paragraph above it.
bool HasLabel(const DocLine& line, const LineBlock& block) {
  return LineTextRunsIn(line, block.columns[0].left, block.columns[0].right) != 0;
}

template <typename Visit>
void ForEachLabelLine(const LineBlock& block, Visit visit) {
  for (DocLine* line = block.first_line; line != nullptr; line = DocLineNext(*line)) {
    // Ends by line number, with the last line included. The visitor can't stop the walk.
    if (line->number > block.last_line->number) break;
    visit(*line);
  }
}

bool AddFitting(int32_t value, PpdRecord& paragraph, FuzzyType slot) {
  const FuzzyAverage* average = paragraph.Average(slot);
  // PpdFuzzyAdd would start a new average for a value that doesn't fit. Here that is a failure
  // instead, and the slot stays as it was. An empty slot takes any value.
  if (average != nullptr && !FaValueAccepts(value, *average)) return false;
  PpdFuzzyAdd(value, paragraph, slot);
  return true;
}

// A line without a label only has to match the left edge of the other lines. One with a label must
// match in its left edge, its right end and the start of its text. On failure some values may have
// been added already, so the caller throws the paragraph away.
bool AddLabelledLine(const DocLine& line, const LineBlock& block, PpdRecord& paragraph) {
  if (!HasLabel(line, block)) {
    return AddFitting(line.left, paragraph, FuzzyType::kOtherLinesLeft);
  }
  const ColumnSpan text = LineColumnSpan(block.columns[1], line);
  const int32_t fit = LineFitWidth(line);
  const FuzzyAverage* usual_fit = paragraph.Average(FuzzyType::kRightFit);
  if (!AddFitting(line.left, paragraph, FuzzyType::kFirstLineLeft) || text.IsEmpty() ||
      (usual_fit != nullptr && !FaRangeClose(line.right, fit, *usual_fit))) {
    return false;
  }
  RightFitAdd(line.right, fit, paragraph);
  return AddFitting(text.start, paragraph, FuzzyType::kFirstTab);
}

// Null when the lines don't look like such paragraphs.
PpdRecord* DescribeAsLabelled(const LineBlock& block) {
  const TpdRecord& table = *block.description;
  // A page record made for the trial: it is deleted here on failure and belongs to the caller on
  // success.
  PpdRecord* paragraph = PpdInitPage(ParagraphKind::kNormal);
  paragraph->font = table.font;
  paragraph->spacing_below = table.spacing_below;
  if (table.line_spacing != nullptr) {
    PpdFuzzyAdd(FuzzyAverageMean(*table.line_spacing), *paragraph, FuzzyType::kLineSpacing);
  }
  PpdFuzzyAdd(block.columns[1].right, *paragraph, FuzzyType::kFlushRight);
  bool fits = true;
  // After the first line that fails, the rest are visited but no longer added.
  ForEachLabelLine(
      block, [&](const DocLine& line) { fits = fits && AddLabelledLine(line, block, *paragraph); });
  if (fits) return paragraph;
  PpdDelete(paragraph);
  return nullptr;
}

void TakeDescription(LineGroupMember& member, PpdRecord& paragraph) {
  PpdRecord* own = std::exchange(member.paragraph, &paragraph);
  // Counted before the old description is dropped, in case both are the same one.
  ++paragraph.usage_count;
  PpdDrop(own);
}

// The block begins inside a paragraph, whose first lines stand before it.
void DescribeContinuation(LineGroupMember& member, const TpdRecord& table,
                          const PpdRecord& labelled) {
  PpdRecord& own = *member.paragraph;
  // A permanent description is shared, so it is left as it is.
  if (own.IsPermanent()) return;
  PpdFuzzyAdd(member.line->left, own, FuzzyType::kOtherLinesLeft);
  if (table.line_spacing != nullptr) {
    PpdFuzzyAdd(FuzzyAverageMean(*table.line_spacing), own, FuzzyType::kLineSpacing);
  }
  if (PpdRecord* known = PpdFindPermanent(own)) {
    member.paragraph = known;
    PpdMergeDelete(&own, *known);
    return;
  }
  // Comes before the loop below, which holds the averages with permanent references.
  PpdMakePermanent(own);
  own.justification = labelled.justification;
  for (const FuzzyType slot : {FuzzyType::kFlushRight, FuzzyType::kRightFit}) {
    // FuzzyAverageHold overwrites the slot, so what it has must be released first. Afterwards both
    // descriptions share one average, or the slot is empty if `labelled` has none.
    PpdReleaseFuzzy(own, slot);
    FuzzyAverageHold(own.Slot(slot), labelled.Average(slot), true);
  }
}

void CloseMember(LineGroupMember* member, DocLine& last_line) {
  if (member == nullptr) return;
  member->line = &last_line;
  member->is_done = true;
  // True when the group has more than one line.
  member->runs_on = member->group->first_line != &last_line;
  const Justification justification = member->paragraph->justification;
  // Taken after the member's line and `runs_on` are set, since the member is passed along. The
  // vote goes only to the field of the paragraph's own justification.
  const int32_t vote = LabelledEndVote(*member, justification);
  (justification == Justification::kFlush ? member->flush_vote : member->ragged_vote) = vote;
}

}  // namespace

WhiteMarkup* LabelWhiteFind(const DocLine& line, const LineGroupMember& member) {
  constexpr int32_t kFirstGap = 2, kLaterGap = 8;  // quarter characters
  WhiteMarkup* best = nullptr;
  int64_t best_score = 0;
  const auto offer = [&](WhiteMarkup& white) {
    // Favours whites that are wide and far to the left. In a line ending at 500, a white from 100
    // to 120 scores 20 * 380 = 7600 and one from 300 to 330 only 30 * 170 = 5100. A white that
    // reaches the end of the line scores 0 and is never taken.
    const int64_t score = int64_t{white.end - white.start} * (line.right - white.end);
    if (score > best_score) {
      best = &white;
      best_score = score;
    }
  };

  // The following lines start where the text behind the label does.
  const DocLine* next = member.line != &line ? DocLineNext(line) : nullptr;
  if (next != nullptr && AlignDiff(line.left, next->left, false, line) < 0) {
    for (WhiteMarkup& white : line.whites) {
      // A label's gap must end in the left half of the line.
      if (white.end >= (line.left + line.right) / 2) break;
      if (AlignDiff(white.end, next->left, false, line) != 0) continue;
      const bool is_tab = (white.tab_flags & kVeryWideWhite) != 0;
      // In a group of two lines that are centered alike, the second may start farther right just
      // because it is shorter, so its left edge proves nothing.
      if (next == member.line && !is_tab && CenteredWith(line, *next)) break;
      offer(white);
    }
  }
  for (WhiteMarkup& white : line.whites) {
    // The first white needs little width, since a label is often a single word. A later one must
    // be wider than two characters to differ from an ordinary space between words.
    const int32_t least_gap = &white == line.whites.first ? kFirstGap : kLaterGap;
    if ((white.tab_flags & kVeryWideWhite) != 0 ||
        (ToQuarterChars(white.end - white.start, line.main_font) > least_gap &&
         ClassifyWordPattern(TextBefore(white)) != WordPattern::kNone)) {
      offer(white);
    }
  }
  return best;
}

void PpdLabelTabs(DocZone& zone, const DocZone* previous) {
  const LineGroup* last = previous != nullptr ? previous->groups : nullptr;
  while (last != nullptr && last->next != nullptr) last = last->next;
  // The last group of the previous zone goes on into this one, so this zone's first line may be
  // the middle of a paragraph and isn't searched for a label.
  const bool runs_in = last != nullptr && last->members->runs_on;

  for (LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    const LineGroupMember& member = *group->members;
    DocLine& line = *group->first_line;
    if (member.paragraph->kind != ParagraphKind::kNormal) continue;
    const auto text = LineCharacters(line);
    // Passes over single lines that end in an underscore.
    if (member.line == &line && !text.empty() && text.back().code == '_') continue;
    // A white that is already set is kept, and its end still counts as a tab below.
    if (line.label_white == nullptr) {
      if (group == zone.groups && runs_in) continue;
      line.label_white = LabelWhiteFind(line, member);
      if (line.label_white == nullptr) continue;
    }
    PpdFuzzyAdd(line.label_white->end, *member.paragraph, FuzzyType::kFirstTab);
  }
}

bool BlockAsLabelledParagraphs(LineBlock& block) {
  PpdRecord* paragraph = DescribeAsLabelled(block);
  if (paragraph == nullptr) return false;
  // Without a first tab no line had a label. Up to here neither lines nor groups have been
  // changed, so the caller can go on with the block as a table.
  PpdRecord* known =
      paragraph->Average(FuzzyType::kFirstTab) != nullptr ? PpdFindPermanent(*paragraph) : nullptr;
  if (known == nullptr) {
    PpdDelete(paragraph);
    return false;
  }
  PpdSetJustify(*paragraph, known->justification);

  LineGroupMember* member = nullptr;
  DocLine* above = nullptr;
  ForEachLabelLine(block, [&](DocLine& line) {
    // Makes the line active again, now as part of a paragraph.
    line.flags &= ~uint32_t{kLineInactive};
    if (HasLabel(line, block)) {
      // The previous paragraph ends with the line above. Nothing is closed at the first line of
      // the block.
      if (above != nullptr) CloseMember(member, *above);
      member = LineGroupAtLine(line, ParagraphKind::kNormal)->members;
      TakeDescription(*member, *known);
      line.label_white = nullptr;
      for (WhiteMarkup& white : line.whites) {
        // Each match overwrites the one before, so the last white that starts no farther right
        // than the second column is kept.
        if (white.start <= block.columns[1].left) line.label_white = &white;
      }
    } else if (member == nullptr) {
      member = LineGroupAtLine(line, ParagraphKind::kNormal)->members;
      DescribeContinuation(*member, *block.description, *known);
    }
    above = &line;
  });
  if (above != nullptr) CloseMember(member, *above);
  // Only now do the samples of the block go into the known description; this also disposes of the
  // trial one.
  PpdMergeDelete(paragraph, *known);
  return true;
}

bool LabelParagraphJoin(LineGroup& group, const DocZone& zone) {
  LineGroupMember& member = *group.members;
  DocLine& line = *group.first_line;
  PpdRecord& own = *member.paragraph;
  for (const LineGroup* other = zone.groups; other != nullptr; other = other->next) {
    PpdRecord& labelled = *other->members->paragraph;
    const DocLine& labelled_line = *other->first_line;
    const WhiteMarkup* label = labelled_line.label_white;
    const FuzzyAverage* tab = labelled.Average(FuzzyType::kFirstTab);
    if (label == nullptr || tab == nullptr || labelled.kind != ParagraphKind::kNormal) continue;

    // Would it be alike if it had the label?
    PpdRecord tried = own;
    // The pointer is put in without taking a reference, so `tried` serves for the comparison only
    // and must not be released.
    tried.Slot(FuzzyType::kFirstTab) = labelled.Average(FuzzyType::kFirstTab);
    // A single line tells nothing about line spacing or the left edge of further lines, so these
    // are borrowed and can't spoil the comparison.
    if (member.line == &line) {
      for (const FuzzyType slot : {FuzzyType::kLineSpacing, FuzzyType::kOtherLinesLeft}) {
        tried.Slot(slot) = labelled.Average(slot);
      }
    }
    if (!PpdEqual(tried, labelled)) continue;
    // Looks for the first white that ends where the other paragraph's text starts.
    WhiteMarkup* white = line.whites.first;
    while (white != nullptr && !FaValueAccepts(white->end, *tab)) white = white->next;
    if (white == nullptr) continue;
    const WhiteMarkup* first = labelled_line.whites.first;
    // A label of one word is compared by its kind. If the white isn't the first of its line, the
    // other label must reach past its first white too, and the same closing mark is enough.
    const bool is_alike = white == line.whites.first ? LabelsAlike(*white, *label)
                                                     : first != label && first->next != nullptr &&
                                                           EndWithSameMark(*white, *label);
    if (!is_alike) continue;

    PpdFillUnset(own, labelled);
    // What only this group knows is passed on as a single sample of its mean. This has to happen
    // before TakeDescription, which drops `own`.
    for (const FuzzyType slot : {FuzzyType::kOtherLinesLeft, FuzzyType::kLineSpacing}) {
      const FuzzyAverage* average = own.Average(slot);
      if (average != nullptr && labelled.Average(slot) == nullptr) {
        PpdFuzzyAdd(FuzzyAverageMean(*average), labelled, slot);
      }
    }
    TakeDescription(member, labelled);
    // Lets this group serve as a labelled example when later groups are compared.
    line.label_white = white;
    return true;
  }
  return false;
}

}  // namespace dorvane
