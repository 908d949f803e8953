/*
 * Writes the text of one zone: its opening records, then its paragraphs and its blocks of columns
 * in the order of their lines, each line closed by a line end. The lines themselves are left to
 * lines_, which also keeps the underline. After each paragraph or block, EndParagraph stores the
 * baseline, spacing and font that VeldLineSpacingCheck measures the next one against. Open lists
 * and their margins are kept in the document, not in the zone, so a list can run on from one zone
 * into the next.
 */
#include "engine/output/veld_zone_writer.h"

#include <algorithm>

#include "engine/document/document_queries.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/line_groups.h"
#include "engine/output/veld_page_records.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

constexpr int32_t kMostLineFeeds = 3;

int32_t LineHeight(int32_t font) {
  const DocFont* found = DocFontGet(font);
  return found != nullptr ? found->line_height : kDocUnset;
}

// An average without any values counts as missing, just like a null one.
int32_t MeanOr(const FuzzyAverage* average, int32_t value) {
  return average != nullptr && average->count > 0 ? FuzzyAverageMean(*average) : value;
}

int32_t LineFeeds(int32_t distance, int32_t line_height) {
  // Keeps the division away from 0. Otherwise the distance is rounded to whole lines: with a
  // height of 40, a distance of 50 gives 70 / 40 = 1 and one of 60 gives 80 / 40 = 2.
  if (line_height < 1) return 1;
  return std::clamp((distance + line_height / 2) / line_height, 1, kMostLineFeeds);
}

int32_t VeldBlankLinesAfter(const DocLine& line) {
  // Counts inactive lines too, so a block below a paragraph is measured as well. The last line of
  // a zone gets 0.
  const DocLine* next = DocLineNext(line);
  return next == nullptr ? 0
                         : LineFeeds(next->baseline - line.baseline, LineHeight(line.main_font));
}

// Inside a paragraph.
int32_t VeldParagraphSpacing(const FuzzyAverage* line_spacing) {
  if (line_spacing == nullptr) return 1;
  return LineFeeds(FuzzyAverageMean(*line_spacing), LineHeight(line_spacing->font));
}

const DocLine& LastLine(const LineGroup& group) {
  // The list of members begins with the last line of the group, so the group must not be empty.
  return *group.members->line;
}

const FuzzyAverage* LineSpacing(const LineGroup& group) {
  return group.members->paragraph->Average(FuzzyType::kLineSpacing);
}

FuzzyAverage* LeftMargin(const PpdRecord& paragraph) {
  return paragraph.Average(FuzzyType::kOtherLinesLeft);
}

FuzzyAverage* RightMargin(const PpdRecord& paragraph) {
  // Ragged paragraphs keep their right margin in another average than the rest, so the two kinds
  // are looked up apart.
  const bool is_ragged = paragraph.justification == Justification::kRagged;
  return paragraph.Average(is_ragged ? FuzzyType::kRightFit : FuzzyType::kFlushRight);
}

// Averages of a single page may be gone when the next paragraph is compared.
bool IsKept(const FuzzyAverage* average) {
  return average != nullptr && average->IsListed();
}

int32_t CharacterCount(const LineGroup& group) {
  int32_t count = 0;
  for (const DocLine* line = group.first_line;
       line != nullptr && line->number <= LastLine(group).number; line = DocLineNextActive(*line)) {
    count += line->CharCount() + LineWhiteChars(*line, line->first_position, line->last_position);
  }
  return count;
}

}  // namespace

VeldZoneWriter::VeldZoneWriter(PageDocument& document, const VeldOptions& options)
    : document_(document), options_(options), lines_(document, options) {}

void VeldZoneWriter::VeldZoneBody(DocZone& zone, int32_t order) {
  zone_ = &zone;
  lines_.StartZone(zone);
  is_in_marked_text_ = false;
  // The first paragraph of a zone has nothing above it to be measured from. written_half_lines_
  // stays as it is, so a distance that was already told isn't repeated in the next zone.
  last_baseline_ = last_line_spacing_ = kDocUnset;

  const bool is_kept_list =
      zone.kind == DocZoneKind::kList && SettingGet(Setting::kKeepListZones) != 0;
  // The same bare tag stands at the start and at the end of the list zone.
  if (is_kept_list) VeldRecordWrite('M');
  if (options_.in_reading_order) {
    VeldZoneBoxRecord(order);
  } else {
    VeldRecordWrite('e', {zone.id});
  }
  VeldLanguageRecord(zone);

  DocLine* line = DocLineFirstActive(zone);
  const std::span<LineBlock* const> blocks = zone.blocks != nullptr
                                                 ? std::span<LineBlock* const>(zone.blocks->blocks)
                                                 : std::span<LineBlock* const>();
  auto block = blocks.begin();
  while (line != nullptr || block != blocks.end()) {
    if (block != blocks.end() &&
        (line == nullptr || line->number >= (*block)->first_line->number)) {
      EndParagraph(VeldLineBlockRecords(**block), (*block)->description->line_spacing);
      ++block;
    } else {
      const LineGroup& group = *LineGroupAtLine(*line, ParagraphKind::kNormal);
      const DocLine& last = VeldLineGroupRecords(group);
      EndParagraph(last, LineSpacing(group));
      // Goes on from the last line of the group, so the lines within it aren't taken up again.
      line = DocLineNextActive(last);
    }
  }

  if (is_kept_list) VeldRecordWrite('M');
  // Cells and the last zone get none, nor does a zone that stands before the start of a group. 1
  // says that the text flows on, 2 that it doesn't.
  if (zone.kind == DocZoneKind::kText && !zone.HasLayoutFlags(kTableCell) && zone.next != nullptr &&
      !zone.next->HasLayoutFlags(kGroupStart)) {
    VeldRecordWrite('X', {zone.HasLayoutFlags(kFlowsOn) ? 1 : 2});
  }
}

void VeldZoneWriter::VeldZoneBoxRecord(int32_t order) const {
  const Rect& text = zone_->text_box;
  const Rect& page_text = document_.page.extents.text;
  // Without an edge of its own, the zone takes that of the page's text. An unset bottom gives an
  // unset height, since a difference with it would mean nothing.
  const int32_t left = text.left == kDocUnset ? page_text.left : text.left;
  const int32_t right = text.right == kDocUnset ? page_text.right : text.right;
  const int32_t height = text.bottom == kDocUnset ? kDocUnset : text.bottom - text.top + 1;
  const Rect& box = zone_->box;
  const Rect& borders = zone_->borders;
  VeldSeparatorWrite();
  // Both edges belong to the box, so 100 to 180 is 81 wide. A negative order stands for the zone's
  // own.
  VeldRecordWrite('D', {order < 0 ? zone_->order : order, left, text.top, right - left + 1, height,
                        box.left, box.top, box.right, box.bottom,
                        VeldBorders{borders.top != 0, borders.left != 0, borders.bottom != 0,
                                    borders.right != 0}});
  VeldSeparatorWrite();
}

// ---- Paragraphs and blocks ----

const DocLine& VeldZoneWriter::VeldLineGroupRecords(const LineGroup& group) {
  const PpdRecord& paragraph = *group.members->paragraph;
  const bool is_normal = paragraph.kind == ParagraphKind::kNormal;
  // Comes before the record of the paragraph, while the baseline of the paragraph above is still
  // stored.
  VeldLineSpacingCheck(*group.first_line);
  VeldParagraphRecord(group);
  StartMarkedText();
  // For a paragraph the underline is taken up once here and closed at the last line;
  // VeldLineBlockRecords does both for each line.
  lines_.CarryUnderline();

  const DocLine& last = LastLine(group);
  const int32_t line_feeds = VeldParagraphSpacing(LineSpacing(group));
  int32_t indent = group.first_line->left;
  if (is_normal) indent = MeanOr(paragraph.Average(FuzzyType::kFirstLineLeft), indent);
  for (DocLine* line = group.first_line; line != nullptr && line->number <= last.number;
       line = DocLineNextActive(*line)) {
    if (!IsDue(*line)) continue;
    lines_.VeldLineRecords(*line, nullptr, indent,
                           is_normal ? VeldLineKind::kParagraph : VeldLineKind::kCentred);
    // Meant for the next line: the first line has an indent of its own, and the others share the
    // paragraph's left margin where it is known.
    indent = line->true_left;
    if (is_normal) indent = MeanOr(LeftMargin(paragraph), indent);
    const bool is_last = line->number == last.number;
    if (is_last) lines_.CloseUnderline();
    // Within the paragraph the mean spacing counts, behind the last line the real distance to the
    // next one.
    VeldLineEnd(*line, is_last, is_last, is_last ? VeldBlankLinesAfter(*line) : line_feeds);
  }
  // Looks ahead to the next paragraph, so that the list is closed before anything of that
  // paragraph is written.
  if (document_.is_list_open && !ListGoesOn(group)) CloseList();
  return last;
}

const DocLine& VeldZoneWriter::VeldLineBlockRecords(const LineBlock& block) {
  VeldLineSpacingCheck(*block.first_line);
  if (options_.in_reading_order) VeldRecordWrite('F', {block.description->id});
  StartMarkedText();

  const int32_t line_feeds = VeldParagraphSpacing(block.description->line_spacing);
  // Takes every line up to the last, not just the active ones, since the lines of a block may be
  // inactive.
  for (DocLine* line = block.first_line; line != nullptr && line->number <= block.last_line->number;
       line = DocLineNext(*line)) {
    if (!IsDue(*line)) continue;
    lines_.CarryUnderline();
    lines_.VeldLineRecords(*line, &block, line->true_left, VeldLineKind::kTable);
    lines_.CloseUnderline();
    const bool is_last = line->number == block.last_line->number;
    // In reading order the lines before the last end soft; in the other form each line of the
    // block ends hard.
    VeldLineEnd(*line, is_last, is_last || !options_.in_reading_order,
                is_last ? VeldBlankLinesAfter(*line) : line_feeds);
  }
  return *block.last_line;
}

bool VeldZoneWriter::IsDue(DocLine& line) const {
  // Asking also marks the line as written, so this may be called just once per line and run. A
  // kRepeatLines of 0 leaves out lines that an earlier run has written.
  if ((line.flags & kLineWritten) != 0 && SettingGet(Setting::kRepeatLines) == 0) return false;
  line.flags |= kLineWritten;
  return true;
}

void VeldZoneWriter::VeldLineEnd(const DocLine& line, bool is_last, bool ends_hard,
                                 int32_t line_feeds) {
  const Rect& text = zone_->text_box;
  int32_t zone_right = VeldPlace(text.right);
  // Marked text runs over all paragraphs of the zone and ends with its last line, before the line
  // end record.
  if (is_last && is_in_marked_text_ && DocLineNext(line) == nullptr) {
    VeldRecordWrite('R', {0});
    zone_right = 0;
  }
  const char end = ends_hard ? 'H' : 'S';
  if (options_.in_reading_order) {
    VeldRecordWrite('N', {end});
  } else {
    VeldRecordWrite(
        'y', {zone_right, text.Across() - line.right, text.top + line.baseline, line_feeds, end});
  }
  VeldSeparatorWrite();
}

void VeldZoneWriter::EndParagraph(const DocLine& last_line, const FuzzyAverage* line_spacing) {
  last_baseline_ = last_line.baseline;
  last_line_spacing_ = MeanOr(line_spacing, kDocUnset);
  // Stored in the document, because the next paragraph measures its distance by the font of this
  // one.
  document_.primary_font = last_line.main_font;
}

void VeldZoneWriter::StartMarkedText() {
  // Marks the start once per zone, whether a paragraph or a block comes first; VeldZoneBody resets
  // the flag.
  if (!zone_->is_marked || is_in_marked_text_) return;
  VeldRecordWrite('R', {1});
  is_in_marked_text_ = true;
}

// Tells how far apart paragraphs stand, whenever that changes.
void VeldZoneWriter::VeldLineSpacingCheck(const DocLine& first_line) {
  // With an obstacle above or at the start of a zone, the distance says nothing about the spacing
  // of paragraphs.
  if ((first_line.flags & kObstacleAbove) != 0 || last_baseline_ == kDocUnset) return;
  const int32_t font = document_.primary_font;
  FuzzyAverage* distance = PermFuzzyAverageAdd(first_line.baseline - last_baseline_,
                                               FuzzyType::kParagraphDistance, font);
  // Has to be compared before the new average is stored. Another average makes the record due even
  // if the number of half lines stays the same.
  if (distance != document_.paragraph_distance) written_half_lines_ = kDocUnset;
  FuzzyValueSet(document_.paragraph_distance, distance);

  const int32_t mean = FuzzyAverageMean(*distance);
  const int32_t height = LineHeight(font);
  // The unit is the line spacing of the paragraph above if it is plausible for the font, else the
  // height of the font. With a height of 40, a spacing from 20 to 50 is taken.
  const bool fits = last_line_spacing_ >= height / 2 && last_line_spacing_ <= height + height / 4;
  const int32_t half_lines = ToHalfUnits(mean, fits ? last_line_spacing_ : height);
  if (half_lines == written_half_lines_) return;
  VeldRecordWrite('V', {mean, half_lines});
  written_half_lines_ = half_lines;
}

// ---- Lists: paragraphs that are indented against the text before them ----

void VeldZoneWriter::VeldParagraphRecord(const LineGroup& group) {
  const PpdRecord& paragraph = *group.members->paragraph;
  if (paragraph.kind == ParagraphKind::kNormal) {
    // Before the paragraph's own record, so that the [K of a list stands in front of its first
    // paragraph.
    if (!document_.is_list_open) OpenList(paragraph);
    if (options_.in_reading_order) VeldRecordWrite('P', {paragraph.id});
  } else if (options_.in_reading_order) {
    VeldRecordWrite('C', {paragraph.id, CharacterCount(group)});
  }
}

// If the paragraph begins one; else the next one is compared with it.
void VeldZoneWriter::OpenList(const PpdRecord& paragraph) {
  FuzzyAverage* const left = LeftMargin(paragraph);
  FuzzyAverage* const right = RightMargin(paragraph);
  const FuzzyAverage* const outer_left = document_.next_list_left_margin;
  const FuzzyAverage* const outer_right = document_.next_list_right_margin;
  // The right margin has to be the very same average, not just an equal value, and the left one
  // has to lie further in: an outer mean of 10 and an inner one of 40 open a list.
  if (outer_left != nullptr && outer_right != nullptr && right == outer_right &&
      MeanOr(left, kDocUnset) > FuzzyAverageMean(*outer_left)) {
    // Noted in both forms of output, though the tag is written in reading order alone.
    document_.is_list_open = true;
    FuzzyValueSet(document_.list_left_margin, left);
    FuzzyValueSet(document_.list_right_margin, right);
    if (options_.in_reading_order) VeldRecordWrite('K');
    return;
  }
  // The margins to compare with change only while no list is open, so they stay those of the text
  // around it.
  if (IsKept(left)) FuzzyValueSet(document_.next_list_left_margin, left);
  if (IsKept(right)) FuzzyValueSet(document_.next_list_right_margin, right);
}

bool VeldZoneWriter::ListGoesOn(const LineGroup& group) const {
  const LineGroup* next = group.next;
  // At the end of a zone the first paragraph of the zone behind it decides; if there is none, the
  // list ends.
  if (next == nullptr && zone_->next != nullptr) next = zone_->next->groups;
  if (next == nullptr) return false;
  const PpdRecord& paragraph = *next->members->paragraph;
  const FuzzyAverage* const left = LeftMargin(paragraph);
  const FuzzyAverage* const right = RightMargin(paragraph);
  return paragraph.kind == ParagraphKind::kNormal &&
         (left == nullptr || left == document_.list_left_margin) &&
         (right == nullptr || right == document_.list_right_margin);
}

void VeldZoneWriter::CloseList() {
  if (document_.is_list_open && options_.in_reading_order) VeldRecordWrite('L');
  document_.is_list_open = false;
}

}  // namespace dorvane
