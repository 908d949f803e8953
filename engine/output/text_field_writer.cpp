/*
 * Turns the zones of the current page document into single characters for PlainTextCharacters.
 * Control goes from a zone to its lines, and within a line words and gaps take turns: WriteWord
 * sends the characters up to a gap, then WriteGap fills the gap and notes what the next word has
 * to know. The state they share (column, hidden word, large initial) is set anew for each line
 * that is written. Written lines are flagged in the document itself, so the result also depends on
 * what was written before.
 */
#include "engine/output/text_field_writer.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/output/page_text_request.h"
#include "engine/output/plain_text_characters.h"
#include "engine/output/text_columns.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

// Asked before the page and again before each zone, so a request to close that arrives within a
// zone takes effect at the next one.
bool IsClosed() {
  return StateHasAny(EngineState::kOutputCloseRequested);
}

class FieldWriter {
 public:
  explicit FieldWriter(OutputFormat format)
      : characters_(format),
        has_field_marks_(SettingGet(Setting::kFormFields) != 0),
        repeats_lines_(SettingGet(Setting::kRepeatLines) != 0),
        suspect_below_(SettingGet(Setting::kLowestConfidence)),
        reject_mark_(MarkSetting(Setting::kRejectMark)),
        suspect_mark_(MarkSetting(Setting::kSuspectMark)) {}

  void Run(std::span<const OutputZone> zones);

 private:
  void TextZoneWriter(const DocZone& zone);
  void WriteLines(const DocZone& zone);
  void TextLineWrite(DocLine& line, const TextColumns& columns);
  void WriteGap(const WhiteMarkup& gap, const DocLine& line, const TextColumns& columns);
  void WriteWord(const DocLine& line, int32_t first, int32_t end);
  void WriteText(std::string_view text);
  // Whatever stands in a line has to go through here, suspect marks included, because WriteGap
  // measures from column_. WriteText does not count, as field marks stand on lines of their own.
  void Write(uint8_t code) {
    characters_.TextCharWrite(code);
    ++column_;
  }
  void EndLines(int32_t count) {
    for (; count > 0; --count) characters_.TextLineEnd();
  }

  PlainTextCharacters characters_;
  const bool has_field_marks_;
  const bool repeats_lines_;
  const int32_t suspect_below_;
  const uint8_t reject_mark_;
  const uint8_t suspect_mark_;

  // The line.
  int32_t column_ = 1;          // of the next character
  bool is_hidden_ = false;      // nobody has looked at what the next word says
  bool joins_initial_ = false;  // no gap between a large initial and its word
};

void FieldWriter::Run(std::span<const OutputZone> zones) {
  TraceStep(TraceStepCode::kWorkUnit);
  if (IsClosed()) return;
  characters_.Start();
  PageDocument& document = CurrentDocument();
  const auto write = [&](const DocZone& zone) {
    TextZoneWriter(zone);
    document.primary_font = zone.font;
  };
  if (zones.empty()) {
    for (const DocZone& zone : document.page.zones) write(zone);
  }
  // The list decides the order; ids that the page does not have are passed over.
  for (const OutputZone& wanted : zones) {
    if (wanted.selected != kTextSelected) continue;
    const DocZone* const zone = DocZoneById(document.page, wanted.zone);
    if (zone == nullptr) continue;
    write(*zone);
    ForEachTableCell(*zone, write);
  }
  TraceStep(TraceStepCode::kWorkUnit);
}

void FieldWriter::TextZoneWriter(const DocZone& zone) {
  TraceStep(TraceStepCode::kWorkUnit);
  if (IsClosed()) return;
  characters_.SetCodePage(zone.code_page);
  const auto mark = [](const EngineString& own, std::string_view general) {
    return own.empty() ? general : std::string_view(own);
  };
  if (has_field_marks_) {
    WriteText(mark(zone.begin_mark, "<beginfield>"));
    EndLines(1);
  }
  // A zone without edges writes no lines. As the field of a form it still gets both marks,
  // otherwise it leaves nothing, not even the empty line.
  const bool has_place = std::max(zone.box.right, zone.line_right) != kDocUnset &&
                         std::min(zone.box.left, zone.line_left) != kDocUnset;
  if (has_place) WriteLines(zone);
  if (has_field_marks_) {
    WriteText(mark(zone.end_mark, "<endfield>"));
    // One line end closes the mark's line, the other leaves an empty line before the next zone.
    // Without marks the last text line has already ended, so one is enough below.
    EndLines(2);
  } else if (has_place) {
    EndLines(1);
  }
}

void FieldWriter::WriteLines(const DocZone& zone) {
  constexpr int32_t kMostLineEnds = 3;
  // One grid for the whole zone, so that words below each other in different lines fall into the
  // same column.
  const TextColumns columns(zone);
  for (DocLine *line = DocLineFirst(zone), *next; line != nullptr; line = next) {
    next = DocLineNext(*line);
    TextLineWrite(*line, columns);
    int32_t distance = 1;
    const DocFont* const font = DocFontGet(line->main_font);
    if (next != nullptr && font != nullptr && font->line_height > 0) {
      const int32_t height = font->line_height;
      // Rounds to whole lines: with a height of 40, a baseline 65 further down gives (65 + 20) /
      // 40 = 2 line ends, so one empty line. The clamp keeps lines that stand level apart, and
      // limits large distances to two empty lines.
      distance =
          std::clamp((next->baseline - line->baseline + height / 2) / height, 1, kMostLineEnds);
    }
    EndLines(distance);
  }
}

void FieldWriter::TextLineWrite(DocLine& line, const TextColumns& columns) {
  // The flag outlives this writer, and ColumnsWriter tests the same one.
  if (!repeats_lines_ && (line.flags & kLineWritten) != 0) return;
  line.flags |= kLineWritten;
  // No gap precedes the first word, so its state is set here; for later words WriteGap does it.
  is_hidden_ = line.first_word.confidence == 0;
  joins_initial_ = line.has_lead_box && line.lead_box.kind == 1;
  column_ = 1;
  for (int32_t indent = columns.Column(line.true_left); indent > 0; --indent) Write(' ');

  int32_t position = line.first_position;
  for (const WhiteMarkup& gap : line.whites) {
    WriteWord(line, position, gap.position);
    WriteGap(gap, line, columns);
    // A gap may be placed before the line's first character. WriteWord then writes nothing, and
    // the maximum keeps the position from going back, which would write characters twice.
    position = std::max(position, gap.position);
  }
  WriteWord(line, position, line.last_position + 1);
  if (line.events.last != nullptr && line.events.last->tag == 'H') Write('-');
}

void FieldWriter::WriteWord(const DocLine& line, int32_t first, int32_t end) {
  // `end` is exclusive, while last_position is the last character itself.
  for (int32_t position = first; position < std::min(end, line.last_position + 1); ++position) {
    const DocChar& character = line.zone->characters[static_cast<size_t>(position)];
    if (character.code == kUnrecognisedCode || is_hidden_) {
      Write(reject_mark_);
      continue;
    }
    // A negative confidence is never suspect, and neither is one equal to the limit: with 200, a
    // character of 100 is marked and one of 200 is not.
    const bool is_suspect = 0 <= character.confidence && character.confidence < suspect_below_;
    if (is_suspect) Write(suspect_mark_);
    Write(character.code);
  }
}

void FieldWriter::WriteGap(const WhiteMarkup& gap, const DocLine& line,
                           const TextColumns& columns) {
  constexpr int32_t kManyMarks = 5;
  // Has to come before the returns below, since the next word needs it even when the gap itself is
  // not shown.
  is_hidden_ = gap.word.confidence == 0;
  if (joins_initial_) {
    joins_initial_ = false;
    return;
  }
  const bool is_space = !TextColumns::IsWideGap(gap, line) && columns.Marks(gap.start) < kManyMarks;
  // Column() counts from 0 and column_ from 1. After "ab" column_ is 3; if the next word belongs
  // at Column() 10, `end` is 11 and eight characters fill the gap. When the text has already
  // reached that place, one blank still keeps the words apart.
  const int32_t end = columns.Column(gap.end) + 1;
  if (is_space || end - column_ < 2) {
    Write(' ');
    return;
  }
  const uint8_t fill = gap.HasLeader() && gap.leader != '_' ? gap.leader : uint8_t{' '};
  while (column_ < end) Write(fill);
}

void FieldWriter::WriteText(std::string_view text) {
  for (const char character : text) characters_.TextCharWrite(static_cast<uint8_t>(character));
}

}  // namespace

void TextFieldWriter(const PageTextRequest& request) {
  FieldWriter(request.format).Run(request.zones);
}

}  // namespace dorvane
