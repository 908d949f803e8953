/*
 * Visits every zone of the page and goes through its lines twice. The first pass counts the lines
 * that turn bold after a line that doesn't end bold, split by whether that line ends a sentence.
 * If sentence ends clearly prevail, the second pass sets kParagraphEnds on the lines above the
 * entries.
 */
#include "engine/document/bold_entries.h"

#include <algorithm>
#include <span>

#include "engine/document/document_queries.h"

namespace dorvane {
namespace {

bool IsBoldAt(const DocZone& zone, int32_t position) {
  const DocFontStyle style = DocFontOrDefault(FontAtPosition(zone, position)).style;
  return style == DocFontStyle::kBold || style == DocFontStyle::kBoldItalic;
}

// A zone's first line has no line above and gives false, so callers may use DocLinePrev without a
// null test.
bool BeginsBold(const DocLine& line) {
  const DocLine* const above = DocLinePrev(line);
  return above != nullptr && IsBoldAt(*line.zone, line.first_position) &&
         !IsBoldAt(*line.zone, above->last_position);
}

// Behind the last word may be a bracket or a quotation mark.
bool EndsSentence(const DocLine& line) {
  constexpr size_t kLast = 2;
  const std::span<const DocChar> text = LineCharacters(line);
  for (const DocChar& character : text.last(std::min(text.size(), kLast))) {
    if (character.code == '.' || character.code == '!' || character.code == '?') return true;
  }
  return false;
}

void PartEntries(const DocZone& zone) {
  constexpr int kFewest = 3;
  int entries = 0, others = 0;
  for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    if (BeginsBold(*line)) ++(EndsSentence(*DocLinePrev(*line)) ? entries : others);
  }
  // One other bold start holds back three entries, since 3 <= 3 * 1, but not four.
  if (entries < kFewest || entries <= 3 * others) return;
  for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    DocLine* const above = DocLinePrev(*line);
    if (BeginsBold(*line) && EndsSentence(*above)) above->flags |= kParagraphEnds;
  }
}

}  // namespace

void PartBoldEntries(DocPage& page) {
  for (const DocZone& zone : page.zones) PartEntries(zone);
}

}  // namespace dorvane
