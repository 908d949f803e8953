#include "engine/output/veld_line_writer.h"

#include <algorithm>
#include <array>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/document/document_queries.h"
#include "engine/output/page_text_buffer.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

std::array<char, 3> LeaderText(uint8_t leader, uint8_t second_leader) {
  return {static_cast<char>(leader), static_cast<char>(second_leader), 0};
}

// Fields at the end that say nothing are left out.
void WriteShortened(char tag, std::span<const VeldField> fields, size_t fewest) {
  size_t count = fields.size();
  while (count > fewest && fields[count - 1] == VeldField(0)) --count;
  VeldRecordWrite(tag, fields.first(count));
}

void VeldWordBox(const Rect& box, int32_t baseline, bool is_leader) {
  VeldRecordWrite('b', {box.left, box.top, box.right, box.bottom, baseline, is_leader ? 1 : 0});
}

void PutCharacter(uint8_t code) {
  if (code == '[') PageTextPutByte(code);
  PageTextPutByte(code);
}

void PutCharacters(char character, int32_t count) {
  for (int32_t i = 0; i < count; ++i) PageTextPutByte(static_cast<uint8_t>(character));
}

}  // namespace

VeldOptions::VeldOptions(OutputFormat format)
    : in_reading_order(format == OutputFormat::kVeldLayout),
      is_for_loading(format == OutputFormat::kVeldColumns),
      word_confidences(SettingGet(Setting::kWordConfidences) != 0),
      word_boxes(SettingGet(Setting::kWordBoxes) != 0),
      character_confidences(SettingGet(Setting::kCharacterConfidences) != 0),
      character_boxes(SettingGet(Setting::kCharacterBoxes) != 0),
      lowest_confidence(SettingGet(Setting::kLowestConfidence)),
      highest_confidence(SettingGet(Setting::kHighestConfidence)) {}

void VeldLineWriter::StartZone(const DocZone& zone) {
  zone_ = &zone;
  font_change_ = zone.font_changes.first;
  font_is_due_ = true;
  is_underlined_ = mark_is_open_ = is_carried_ = false;
  taken_line_ = nullptr;
}

void VeldLineWriter::VeldLineRecords(const DocLine& line, const LineBlock* block, int32_t indent,
                                     VeldLineKind kind) {
  line_ = &line;
  block_ = block;
  kind_ = kind;
  event_ = line.events.first;
  column_ = 0;
  VeldLineStart(indent);
  VeldWordRecords();
  VeldLineRest();
}

void VeldLineWriter::VeldLineStart(int32_t indent) {
  const int32_t font = FontAtPosition(*zone_, line_->first_position);
  const int found = block_ != nullptr ? BlockColumnAtWhite(nullptr, *line_, *block_) : -1;
  column_ = std::max(found, 0);
  if (!options_.in_reading_order) {
    const VeldField fields[] = {
        zone_->id,        VeldPlace(zone_->text_box.left),       line_->true_left,
        line_->number,    zone_->text_box.top + line_->baseline, static_cast<char>(kind_),
        line_->main_font, CharsInWidth(0, indent, false, font),  found + 1};
    WriteShortened('s', fields, 7);
  }
  has_initial_ = line_->has_lead_box;
  joins_initial_ = has_initial_ && line_->lead_box.kind == 1;
  VeldInitialRecord();
  if (line_->first_word.mark > 0) VeldRecordWrite('v', {line_->first_word.mark});
  VeldFirstFont();
}

void VeldLineWriter::VeldInitialRecord() {
  if (!line_->has_lead_box) return;
  const auto& [kind, line_count, box] = line_->lead_box;
  VeldRecordWrite('u', {box.top, box.left, box.right, box.bottom, kind, line_count});
}

// Each zone tells its own.
void VeldLineWriter::VeldFirstFont() {
  if (!font_is_due_) return;
  font_is_due_ = false;
  VeldFontRecord(FontAtPosition(*zone_, line_->first_position));
  while (font_change_ != nullptr && font_change_->position <= line_->first_position) {
    font_change_ = font_change_->next;
  }
}

// Each word is told with its confidence and its box, whatever the host wants to know: they can't be
// had again.
void VeldLineWriter::VeldLineToLoad(const DocLine& line) {
  line_ = &line;
  block_ = nullptr;
  event_ = line.events.first;
  const int32_t zone_left = zone_->text_box.left;
  VeldRecordWrite('s',
                  {zone_->id, zone_left, line.true_left - zone_left, line.number, line.baseline});
  VeldInitialRecord();
  const DocWord& word = line.first_word;
  VeldRecordWrite('w', {word.confidence});
  if (word.mark > 0) VeldRecordWrite('v', {word.mark});
  VeldFirstFont();
  VeldWordBox(word.box, word.baseline, false);
  VeldWordRecords();
  VeldLineRest();
}

void VeldLineWriter::VeldWordRecords() {
  const WhiteMarkup* before = nullptr;
  const WhiteMarkup* after = line_->whites.first;
  int32_t first = line_->first_position;
  if (after != nullptr && after->position <= first) {
    // The line begins with a gap, which reaches from the zone's edge.
    WhiteMarkup gap = *after;
    if (!options_.is_for_loading) gap.start = 0;
    VeldGap(gap);
    before = after;
    after = after->next;
  }
  for (;;) {
    const int32_t last = after != nullptr ? after->position - 1 : line_->last_position;
    VeldCharRecords(first, last, before, after);
    if (after == nullptr) break;
    VeldGap(*after);
    first = after->position;
    before = after;
    after = after->next;
  }
}

// ---- Gaps ----

void VeldLineWriter::VeldGap(const WhiteMarkup& gap) {
  if (options_.is_for_loading) return VeldGapToLoad(gap);
  const int column = block_ != nullptr ? BlockColumnAtWhite(&gap, *line_, *block_) : -1;
  if (column >= 0) {
    VeldColumnGap(gap, column);
  } else if (kind_ == VeldLineKind::kParagraph && line_->label_white != nullptr &&
             gap.position == line_->label_white->position) {
    VeldTabRecord(gap);
  } else if (options_.in_reading_order) {
    VeldGapText(gap);
  } else if (gap.HasLeader()) {
    VeldGapRecord(gap, 0, 0);
  } else {
    const bool was_open = mark_is_open_;
    SetUnderlineMark(false);
    VeldGapRecord(gap, 0, 0);
    SetUnderlineMark(was_open);
  }
  if (gap.word.mark > 0) VeldRecordWrite('v', {gap.word.mark});
}

void VeldLineWriter::VeldColumnGap(const WhiteMarkup& gap, int column) {
  const bool was_open = mark_is_open_;
  if (!IsUnderlineGap(&gap)) SetUnderlineMark(false);
  if (options_.in_reading_order) {
    VeldColumnText(gap, column);
  } else {
    const int32_t font = FontAtPosition(*zone_, gap.position);
    const int32_t end = std::max(gap.end, gap.start + 1);
    VeldGapRecord(gap, std::max(CharsInWidth(gap.start, end, true, font), 1), column - column_);
  }
  column_ = column;
  SetUnderlineMark(was_open);
}

void VeldLineWriter::VeldGapToLoad(const WhiteMarkup& gap) {
  const int32_t left = std::max(line_->true_left, gap.start);
  const int32_t width = std::max(gap.end - left, 0);
  if (gap.HasLeader()) {
    const auto leader = LeaderText(gap.leader, gap.second_leader);
    VeldWordBox(gap.leader_box, gap.word.baseline, gap.previous != nullptr);
    VeldRecordWrite('l', {leader.data(), left, width, gap.sequence});
  } else {
    VeldRecordWrite('h', {left, width, gap.sequence});
  }
  const DocWord& word = gap.word;
  if (word.confidence != kNoConfidence) VeldRecordWrite('w', {word.confidence});
  if (word.mark > 0) VeldRecordWrite('v', {word.mark});
  if (word.confidence != kNoConfidence) VeldWordBox(word.box, word.baseline, false);
}

// Behind the label of a list's item.
void VeldLineWriter::VeldTabRecord(const WhiteMarkup& gap) {
  const bool was_open = mark_is_open_;
  if (!IsUnderlineGap(&gap)) SetUnderlineMark(false);
  if (options_.in_reading_order) {
    VeldRecordWrite('T');
  } else {
    const int32_t font = FontAtPosition(*zone_, gap.position);
    VeldGapRecord(gap, std::max(CharsInWidth(gap.start, gap.end, true, font), 1), 0);
  }
  SetUnderlineMark(was_open);
}

// `characters` is 0 for a plain gap between two words.
void VeldLineWriter::VeldGapRecord(const WhiteMarkup& gap, int32_t characters, int32_t columns) {
  if (characters > 0 && joins_initial_) {
    joins_initial_ = false;
    return;
  }
  const int32_t left = zone_->text_box.left + gap.start;
  const int32_t width = std::max(gap.end - gap.start, characters > 0 ? 1 : 0);
  if (gap.HasLeader()) {
    const auto leader = LeaderText(gap.leader, gap.second_leader);
    const VeldField fields[] = {leader.data(), left, width, characters, columns};
    WriteShortened('l', fields, 3);
  } else {
    const VeldField fields[] = {left, width, gap.sequence, characters, columns};
    WriteShortened('h', fields, 3);
  }
}

void VeldLineWriter::VeldGapText(const WhiteMarkup& gap) {
  if (!gap.HasLeader()) {
    if (!joins_initial_) PutCharacters(' ', 1);
    joins_initial_ = false;
    return;
  }
  constexpr int32_t kShortestLeader = 3;
  const int32_t font = FontAtPosition(*zone_, gap.position);
  const int32_t count = CharsInWidth(gap.start, gap.end, true, font);
  const auto leader = static_cast<char>(gap.leader);
  if (count < kShortestLeader || !HasLongLeader(gap)) {
    if (leader != '_') SetUnderlineMark(false);
    PutCharacters(' ', count);
  } else if (gap.second_leader != 0) {
    for (int32_t i = 0; i < count / 2; ++i) {
      PutCharacter(gap.leader);
      PutCharacter(gap.second_leader);
    }
  } else {
    PutCharacters(mark_is_open_ && leader == '_' ? ' ' : leader, count);
  }
}

// Text that stands in a column is told with its width, so that a reader can align it.
void VeldLineWriter::VeldColumnText(const WhiteMarkup& gap, int column) {
  const BlockColumn& place = block_->columns[static_cast<size_t>(column)];
  const int32_t first = std::max(gap.position, line_->first_position);
  const WhiteMarkup* next = gap.next;
  while (next != nullptr && BlockColumnAtWhite(next, *line_, *block_) < 0) next = next->next;
  const int32_t last = next != nullptr ? next->position - 1 : line_->last_position;

  int32_t indent = 0;
  if (place.kind == TabKind::kLeft || place.kind == TabKind::kCentre) {
    indent = CharsInWidth(place.left, gap.end, false, FontAtPosition(*zone_, first));
  }
  int32_t end = last + 1;
  if (place.kind == TabKind::kDecimal) {
    const int separator = LanguageMark(Setting::kDecimalSeparator);
    const auto is_separator = [&](int32_t position) {
      return zone_->characters[static_cast<size_t>(position)].code == separator;
    };
    int32_t found = last;
    while (found >= first && !is_separator(found)) --found;
    if (found >= first) end = found;
  }
  const int32_t width = end - first + LineWhiteChars(*line_, first, std::min(end, last)) + indent;
  const auto leader = LeaderText(place.leader, place.second_leader);
  PutCharacters(' ', 1);
  VeldRecordWrite('z', {column + 1, gap.HasLeader() ? leader.data() : "",
                        width - LineRejectCount(*line_, first, end - 1), width});
  PutCharacters(' ', indent);
}

// ---- Words and characters ----

void VeldLineWriter::VeldWordStart(int32_t first, const DocWord& word) {
  if (is_carried_) {
    is_carried_ = false;
    is_underlined_ = !TakeUnderlineEvents(*line_, first);
    const bool starts_inside = zone_->characters[static_cast<size_t>(first)].code != '_';
    SetUnderlineMark(is_underlined_ && starts_inside);
  }
  int32_t font = kDocUnset;
  for (; font_change_ != nullptr && font_change_->position <= first;
       font_change_ = font_change_->next) {
    if (DocFontGet(font_change_->font) != nullptr) font = font_change_->font;
  }
  if (font != kDocUnset && font != document_.current_font) VeldFontRecord(font);
  if (options_.is_for_loading) return;
  if (options_.word_confidences) VeldRecordWrite('w', {word.confidence});
  if (options_.word_boxes && word.confidence <= options_.highest_confidence) {
    VeldWordBox(word.box, word.baseline, false);
  }
}

void VeldLineWriter::VeldCharRecords(int32_t first, int32_t last, const WhiteMarkup* before,
                                     const WhiteMarkup* after) {
  if (first > last) return;
  const DocWord& word = before != nullptr ? before->word : line_->first_word;
  VeldWordStart(first, word);

  // Nobody has looked at what such a word says.
  const bool is_hidden = word.confidence == 0 && !options_.word_confidences;
  for (int32_t position = first; position <= last; ++position) {
    const DocChar& character = zone_->characters[static_cast<size_t>(position)];
    ApplyEvents(position);
    const bool opens_word = position == first && block_ == nullptr && !IsUnderlineGap(before) &&
                            CharClassTest(character.code, kPunctuation);
    SetUnderlineMark(is_underlined_ && character.code != '_' && !opens_word);

    const bool is_unknown = character.code == kUnrecognisedCode;
    if (options_.character_confidences && !is_unknown && !is_hidden &&
        character.confidence >= options_.lowest_confidence &&
        character.confidence <= options_.highest_confidence) {
      VeldRecordWrite('q', {character.confidence});
    }
    if (options_.character_boxes) {
      const Rect& box = character.box;
      VeldRecordWrite('Y', {box.left, box.top, box.right, box.bottom});
    }
    if (is_unknown || is_hidden) {
      VeldRecordWrite('E');
    } else {
      PutCharacter(character.code);
    }
  }

  if (is_underlined_ && !IsUnderlineGap(after) && TakeUnderlineEvents(*line_, last + 1)) {
    is_underlined_ = false;
    SetUnderlineMark(false);
  }
  if (has_initial_) VeldRecordWrite('J');
  has_initial_ = false;
}

// What stands behind the last character.
void VeldLineWriter::VeldLineRest() {
  bool is_underlined = is_underlined_;
  for (; event_ != nullptr; event_ = event_->next) {
    if (event_->tag == 'U') {
      if (!IsTaken(*line_, *event_)) is_underlined = !is_underlined;
      continue;
    }
    if (event_->tag == 'H') SetUnderlineMark((is_underlined_ = is_underlined));
    VeldEventWrite(*event_);
  }
  if (is_underlined == is_underlined_) return;
  // An underline that ends here and begins again in the next line is one.
  const DocLine* next = DocLineNext(*line_);
  const bool goes_on = mark_is_open_ == is_underlined_ && next != nullptr &&
                       TakeUnderlineEvents(*next, next->first_position);
  if (!goes_on) SetUnderlineMark((is_underlined_ = is_underlined));
}

void VeldLineWriter::VeldFontRecord(int32_t font) {
  if (DocFont* used = DocFontGet(font)) used->is_used_on_page = true;
  document_.current_font = font;
  VeldRecordWrite('c', {font});
}

// ---- Events and underlining ----

void VeldLineWriter::ApplyEvents(int32_t position) {
  for (; event_ != nullptr && event_->position <= position; event_ = event_->next) {
    if (event_->tag != 'U') {
      VeldEventWrite(*event_);
    } else if (!IsTaken(*line_, *event_)) {
      is_underlined_ = !is_underlined_;
    }
  }
}

void VeldLineWriter::CarryUnderline() {
  is_carried_ = is_carried_ || is_underlined_;
  is_underlined_ = false;
}

void VeldLineWriter::SetUnderlineMark(bool is_open) {
  if (is_open != mark_is_open_) VeldRecordWrite('U');
  mark_is_open_ = is_open;
}

// Looks ahead to the events at a place, which then count no more. True when together they change
// anything.
bool VeldLineWriter::TakeUnderlineEvents(const DocLine& line, int32_t position) {
  bool changes = false;
  for (const LineAttrEvent* event = &line == line_ ? event_ : line.events.first;
       event != nullptr && event->position <= position; event = event->next) {
    if (event->tag == 'U' && event->position == position && !IsTaken(line, *event))
      changes = !changes;
  }
  taken_line_ = &line;
  taken_position_ = position;
  return changes;
}

bool VeldLineWriter::IsTaken(const DocLine& line, const LineAttrEvent& event) const {
  return &line == taken_line_ && event.position == taken_position_;
}

}  // namespace dorvane
