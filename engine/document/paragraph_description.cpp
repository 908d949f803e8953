/*
 * Builds, compares and learns the records that say how a paragraph looks. A local record starts
 * from a line or as a copy and gathers averages in its slots; the comparisons then weigh two
 * records slot by slot, and the learning functions move a record into the document's permanent
 * list or merge it into one that is there. Local and permanent records come from one pool and
 * share averages that count their holders, so a record has to go through PpdDelete, which releases
 * the slots before it frees the memory.
 */
#include "engine/document/paragraph_description.h"

#include <algorithm>
#include <array>

#include "engine/document/description_marks.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<PpdRecord> g_paragraphs{"paragraph", kFormatAnalysisLifetime, 60};

// PpdDelete releases, PpdCompatible compares and PpdMergeDelete merges just these slots. A slot
// left out here would keep its average held after the record is gone.
constexpr std::array kSlots = {FuzzyType::kLineSpacing,    FuzzyType::kFirstLineLeft,
                               FuzzyType::kOtherLinesLeft, FuzzyType::kFirstTab,
                               FuzzyType::kFlushRight,     FuzzyType::kRightFit};

// Both are indented to the same side, or not at all. `slot` counts against the lines after the
// first.
bool IndentsAgree(const PpdRecord& a, const PpdRecord& b, FuzzyType slot) {
  // The indent of `a` picks the test, so the order of the arguments matters: 10 against 1 agrees,
  // since both are positive, but 1 against 10 doesn't, since 10 is outside -6 to 6. An indent of
  // exactly 6 or -6 agrees with whatever `b` has. Both records must have kOtherLinesLeft, which
  // the lambda reads without a test.
  constexpr int32_t kIndent = 6;
  const auto indent = [slot](const PpdRecord& paragraph) {
    return FuzzyAverageQuarterMean(*paragraph.Average(slot)) -
           FuzzyAverageQuarterMean(*paragraph.Average(FuzzyType::kOtherLinesLeft));
  };
  if (a.Average(slot) == nullptr || b.Average(slot) == nullptr) return true;
  const int32_t of_a = indent(a), of_b = indent(b);
  if (of_a < -kIndent) return of_b < 0;
  if (of_a > kIndent) return of_b > 0;
  return of_a == -kIndent || of_a == kIndent || (of_b >= -kIndent && of_b <= kIndent);
}

// The line after b's paragraph isn't nearer than a's lines are to each other.
bool SpacingAllows(const PpdRecord& a, const PpdRecord& b) {
  const FuzzyAverage* spacing = a.Average(FuzzyType::kLineSpacing);
  return spacing == nullptr || b.spacing_below == kDocUnset ||
         FuzzyToQuarterUnits(b.spacing_below, *spacing) + 1 >= FuzzyAverageQuarterMean(*spacing);
}

bool HasSlotsOf(const PpdRecord& paragraph, const PpdRecord& other) {
  return std::ranges::all_of(kSlots, [&](FuzzyType slot) {
    return other.Average(slot) == nullptr || paragraph.Average(slot) != nullptr;
  });
}

// Of the permanent records that look like this one the most used, and of these the last. A record
// is like itself, so this leads on only to more used or later ones.
const PpdRecord& MostUsedAlike(const PpdRecord& paragraph) {
  // Candidates are compared with `paragraph` itself, not with the best one so far. A permanent
  // `paragraph` also meets itself in the list and takes the place back from an equally used record
  // before it, so that a tie goes to the later one.
  const PpdRecord* found = &paragraph;
  for (const PpdRecord& other : LearntFormats().paragraphs) {
    if (other.usage_count < found->usage_count) continue;
    if (&other == &paragraph || (other.font == paragraph.font && HasSlotsOf(other, paragraph) &&
                                 PpdCompatible(paragraph, other))) {
      found = &other;
    }
  }
  return *found;
}

}  // namespace

// --- Local ones ---

PpdRecord* PpdInitPage(ParagraphKind kind) {
  // Local ids count down within the page, while PpdMakePermanent counts up within the document.
  return g_paragraphs.New(
      PpdRecord{.id = --CurrentDocument().page.last_local_id, .usage_count = 1, .kind = kind});
}

PpdRecord* PpdInitPermanent() {
  PpdRecord* paragraph = g_paragraphs.New();
  LearntFormats().paragraphs.Append(paragraph);
  return paragraph;
}

PpdRecord* PpdCreateForLine(const DocLine& line, ParagraphKind kind) {
  PpdRecord* paragraph = PpdInitPage(kind);
  // The font has to be set first, because PpdFuzzyAdd passes it on with each value.
  paragraph->font = line.main_font;
  if (kind == ParagraphKind::kCentred) {
    // For centred text this slot holds the middle of the line, not its left edge: a line from 100
    // to 300 adds 200. PpdCompatible compares nothing but this slot for two centred records.
    PpdFuzzyAdd((line.left + line.right) >> 1, *paragraph, FuzzyType::kFirstLineLeft);
  } else {
    PpdFuzzyAdd(line.left, *paragraph, FuzzyType::kFirstLineLeft);
    if (line.label_white != nullptr) {
      PpdFuzzyAdd(line.label_white->end, *paragraph, FuzzyType::kFirstTab);
    }
  }
  const DocLine* next = DocLineNext(line);
  if (next != nullptr) paragraph->spacing_below = next->baseline - line.baseline;
  return paragraph;
}

PpdRecord* PpdCopy(const PpdRecord& paragraph) {
  PpdRecord* copy = g_paragraphs.New(paragraph);
  // The links came along with the copied fields and belong to the original's place in its list.
  copy->next = copy->previous = nullptr;
  copy->id = --CurrentDocument().page.last_local_id;
  for (FuzzyAverage*& slot : copy->averages) {
    if (slot == nullptr) continue;
    FuzzyAverage* average = slot;
    // Listed averages are shared with the original. An unlisted one gets a twin, whose references
    // start from 0 because those counted so far belong to holders of the original;
    // FuzzyAverageHold then puts the twin in the slot.
    if (!average->IsListed()) {
      average = FuzzyAverageNew(slot->type, slot->font);
      *average = *slot;
      average->page_references = 0;
    }
    FuzzyAverageHold(slot, average, false);
  }
  return copy;
}

void PpdDelete(PpdRecord* paragraph) {
  // The slots go first, as releasing them depends on whether the record is permanent, and
  // unlinking must come before the memory is returned.
  for (const FuzzyType slot : kSlots) PpdReleaseFuzzy(*paragraph, slot);
  if (paragraph->IsPermanent()) LearntFormats().paragraphs.Remove(paragraph);
  g_paragraphs.Free(paragraph);
}

void PpdDrop(PpdRecord* paragraph) {
  if (--paragraph->usage_count <= 0 || !paragraph->IsPermanent()) PpdDelete(paragraph);
}

void PpdSetJustify(PpdRecord& paragraph, Justification justification) {
  // A record keeps one kind of right edge once it is decided: flush gives up kRightFit, anything
  // else gives up kFlushRight.
  PpdReleaseFuzzy(paragraph, justification == Justification::kFlush ? FuzzyType::kRightFit
                                                                    : FuzzyType::kFlushRight);
  paragraph.justification = justification;
}

void PpdFuzzyAdd(int32_t value, PpdRecord& paragraph, FuzzyType slot) {
  FuzzySlotAdd(value, paragraph.Slot(slot), slot, paragraph.font, paragraph.IsPermanent());
}

void RightFitAdd(int32_t value, int32_t fit, PpdRecord& paragraph) {
  FuzzyAverage*& slot = paragraph.Slot(FuzzyType::kRightFit);
  if (slot == nullptr)
    PpdFuzzyAdd(value, paragraph, FuzzyType::kRightFit);
  else
    FuzzyAverageSample(value, *slot);
  // `extra` keeps the smallest fit seen: 180, 170 and 175 leave 170. `slot` is a reference to the
  // record's pointer, so it already shows the average that PpdFuzzyAdd has just made.
  slot->extra = slot->extra == kDocUnset ? fit : std::min(slot->extra, fit);
}

void PpdReleaseFuzzy(PpdRecord& paragraph, FuzzyType slot) {
  FuzzyAverageRelease(paragraph.Slot(slot), paragraph.IsPermanent());
}

// --- Comparing ---

bool PpdCompatible(const PpdRecord& a, const PpdRecord& b) {
  if (a.kind != b.kind) return false;
  const auto is_compatible = [&](FuzzyType slot) {
    return FaCompatible(a.Average(slot), b.Average(slot));
  };
  if (a.kind == ParagraphKind::kCentred) return is_compatible(FuzzyType::kFirstLineLeft);

  // An undecided record goes with either justification, so two records that both match a third
  // needn't match each other.
  const bool is_decided =
      a.justification != Justification::kUndecided && b.justification != Justification::kUndecided;
  const bool has_tab = a.Average(FuzzyType::kFirstTab) != nullptr;
  if (is_decided && a.justification != b.justification) return false;
  // Either both have a tab or neither has, which a comparison of averages alone wouldn't settle.
  if (has_tab != (b.Average(FuzzyType::kFirstTab) != nullptr)) return false;
  if (!std::ranges::all_of(kSlots, is_compatible)) return false;
  if (a.Average(FuzzyType::kOtherLinesLeft) != nullptr &&
      b.Average(FuzzyType::kOtherLinesLeft) != nullptr &&
      (!IndentsAgree(a, b, FuzzyType::kFirstLineLeft) ||
       !IndentsAgree(a, b, FuzzyType::kFirstTab))) {
    return false;
  }
  // Spacing is tested both ways, since each test sets the distance below one record against the
  // line spacing of the other.
  return SpacingAllows(a, b) && SpacingAllows(b, a) && MarksAgree(a.marks, b.marks);
}

bool PpdEqual(const PpdRecord& a, const PpdRecord& b) {
  return a.font == b.font && PpdCompatible(a, b);
}

PpdRecord* PpdFindPermanent(const PpdRecord& paragraph) {
  for (PpdRecord& other : LearntFormats().paragraphs) {
    if (PpdEqual(paragraph, other)) return &other;
  }
  return nullptr;
}

PpdRecord* PpdFindInPath(const LineGroupMember& member, std::span<LineGroupMember* const> path) {
  for (const LineGroupMember* earlier : path) {
    // Members from this one on don't count, and a shared record isn't reported as its own equal.
    if (earlier == &member) break;
    if (earlier->paragraph != member.paragraph &&
        PpdEqual(*member.paragraph, *earlier->paragraph)) {
      return earlier->paragraph;
    }
  }
  return nullptr;
}

// A record that has an alias cannot be one: along a chain they take turns, from its end on.
const PpdRecord* PpdFindAlias(const PpdRecord& paragraph) {
  const PpdRecord* alias = &MostUsedAlike(paragraph);
  bool has_alias = false;
  // Each step leads to a more used or a later record, so the walk ends. The last record has no
  // alias, the one before it has, the one before that has none: a walk of 1 or 3 steps returns the
  // alias, one of 0 or 2 returns null.
  for (const PpdRecord* record = &paragraph;; has_alias = !has_alias) {
    const PpdRecord* next = &MostUsedAlike(*record);
    if (next == record) break;
    record = next;
  }
  return has_alias ? alias : nullptr;
}

// --- Learning ---

void PpdMakePermanent(PpdRecord& paragraph) {
  // The averages change along with the record, because PpdReleaseFuzzy later releases them
  // according to the record's own state.
  for (FuzzyAverage*& slot : paragraph.averages) FuzzySlotMakePermanent(slot);
  paragraph.id = ++LearntFormats().last_id;
  LearntFormats().paragraphs.InsertAfter(nullptr, &paragraph);
}

void PpdFillUnset(PpdRecord& a, PpdRecord& b) {
  FillUnset(a.font, b.font);
  FillUnset(a.spacing_below, b.spacing_below);
  FillUnsetMarks(a.marks, b.marks);
  // Equal values, also two undecided ones, need nothing. Otherwise at most one side is undecided
  // and takes the other's.
  if (a.justification == b.justification) return;
  if (a.justification == Justification::kUndecided) PpdSetJustify(a, b.justification);
  if (b.justification == Justification::kUndecided) PpdSetJustify(b, a.justification);
}

void PpdMergeDelete(PpdRecord* merged, PpdRecord& target) {
  PpdRecord& source = *merged;
  // Settled before the slots are merged, since PpdSetJustify empties the right-edge slot that no
  // longer fits.
  if (target.justification == Justification::kUndecided &&
      source.justification != Justification::kUndecided) {
    PpdSetJustify(target, source.justification);
  }
  TakeSmallerSpacing(source.spacing_below, target.spacing_below);
  for (const FuzzyType slot : kSlots) {
    FuzzySlotMerge(source.Slot(slot), source.IsPermanent(), target.Slot(slot));
  }
  TakeUnsetMarks(source.marks, target.marks);
  target.usage_count += source.usage_count;
  // Moves the target to the head of the list, where PpdFindPermanent, which returns the first
  // match, comes to it early. `merged` is freed below, so its holders must have been given another
  // record.
  LearntFormats().paragraphs.Remove(&target);
  LearntFormats().paragraphs.InsertAfter(nullptr, &target);
  PpdDelete(merged);
}

}  // namespace dorvane
