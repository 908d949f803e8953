// The part of the format text that other programs read: fonts, tables and paragraphs, measured in
// tenths of a millimetre and in half characters or half lines.
#include <algorithm>
#include <cstdlib>

#include "engine/classify/lexicon_registry.h"
#include "engine/document/document_queries.h"
#include "engine/document/format_text_writer.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/page_document.h"
#include "engine/document/page_geometry.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/table_relations.h"

namespace dorvane {
namespace {

using Writer = FormatTextWriter;

bool HasSamples(const FuzzyAverage* average) {
  return average != nullptr && average->count > 0;
}

// ---- Fonts ----

void MarkUsed(int32_t font) {
  if (DocFont* record = DocFontGet(font)) record->is_used_on_page = true;
}

// Whatever the text mentions.
void MarkUsedFonts() {
  // WriteHeader picks its fonts by the flag set here, so this has to run before it. Flags are only
  // added: a font that was marked earlier stays marked.
  const FormatLists& formats = LearntFormats();
  for (const FuzzyAverage* average : formats.averages) {
    for (; average != nullptr; average = average->next) MarkUsed(average->font);
  }
  for (const PpdRecord& paragraph : formats.paragraphs) MarkUsed(paragraph.font);
  for (const TpdRecord& table : formats.tables) MarkUsed(table.font);
}

// Its own, or that of the nearest font that has one.
int32_t PointSize(int32_t font) {
  constexpr int32_t kUsual = 10;
  // The search goes outwards, the lower id first: if font 5 has no size, font 4 has 9 and font 6
  // has 12, the answer is 9. The ids run past both ends of the table, so DocFontGet has to answer
  // null for those.
  for (int32_t distance = 0; distance <= kLastDocFont; ++distance) {
    for (const int32_t near : {font - distance, font + distance}) {
      const DocFont* record = DocFontGet(near);
      if (record != nullptr && record->point_size != 0) return record->point_size;
    }
  }
  return kUsual;
}

// A style that is unset or unknown counts as ROMAN, so STYLE= is not left without a word.
std::string_view StyleName(DocFontStyle style) {
  switch (style) {
    case DocFontStyle::kBold:
      return "BOLD";
    case DocFontStyle::kItalic:
      return "ITALIC";
    case DocFontStyle::kBoldItalic:
      return "BOLD/ITALIC";
    default:
      return "ROMAN";
  }
}

// The id must belong to a font that exists, because the record is used without a test. WriteHeader
// passes only ids it has found before.
void WriteFont(Writer& writer, int32_t id, int32_t scaling) {
  // Tenths of a millimetre to points, with 254 tenths and 72 points to the inch; adding 127 rounds
  // to the nearest. A height of 42 gives (3024 + 127) / 254 = 12.
  const auto points = [](int32_t tenths) { return (tenths * 72 + 127) / 254; };
  const DocFont& font = *DocFontGet(id);
  // The view ends at the first zero, so the name needs one behind its last character.
  const std::string_view name = font.name.data();
  writer.Text("\n");
  writer.Line("FONTID", {id});
  writer.Text("NAME=").Text(name.empty() ? "<UN-NAMED>" : name).Text("\n");
  writer.Text("STYLE=").Text(StyleName(font.style)).Text("\n");
  writer.Line("COLW", {points(font.char_width)});
  writer.Line("LINEH", {points(font.line_height)});
  if (font.pitch == DocFont::kProportional)
    writer.Text("PITCH=VAR\n");
  else
    writer.Line("PITCH", {font.pitch});
  // Scaling is in per cent, and the 50 rounds: a scaling of 85 and a size of 10 give (850 + 50) /
  // 100 = 9.
  writer.Line("PTSIZE", {(scaling * PointSize(id) + 50) / 100});
  writer.Line("WIDTH", {font.width_percent});
}

// ---- The header ----

template <typename Records>
int32_t Count(const Records& records, int32_t& largest_id) {
  // The largest id is carried from one call to the next, so the caller starts it at 0 and ends
  // with the maximum of both lists.
  int32_t count = 0;
  for (const auto& record : records) {
    largest_id = std::max(largest_id, record.id);
    ++count;
  }
  return count;
}

void WriteMark(Writer& writer, std::string_view keyword, Setting setting) {
  // A mark of zero means none: the view gets length 0, and the line ends right behind the equals
  // sign.
  const char mark = static_cast<char>(LanguageMark(setting));
  writer.Text(keyword).Text("=").Text(std::string_view(&mark, mark != 0 ? 1 : 0)).Text("\n");
}

std::string_view PaperName(PaperSize paper) {
  switch (paper) {
    case PaperSize::kLegal:
      return "LEGAL";
    case PaperSize::kA3:
      return "A3";
    case PaperSize::kA4:
      return "A4";
    case PaperSize::kLetter:
      break;
  }
  return "LETTER";
}

void WriteHeader(Writer& writer) {
  PageDocument& document = CurrentDocument();
  const FormatLists& formats = LearntFormats();
  writer.Text("VERSION=").Text(kFormatTextVersion).Text("\n\n");
  WriteMark(writer, "DECSEP", Setting::kDecimalSeparator);
  WriteMark(writer, "THOUSEP", Setting::kThousandsSeparator);
  writer.Text("\n");

  int32_t largest_id = 0;
  // It doesn't matter which of the two calls runs first, as the maximum comes out the same.
  const int32_t count = Count(formats.paragraphs, largest_id) + Count(formats.tables, largest_id);
  writer.Line("NUM_PPD", {count});
  writer.Line("MAX_PPD_NUM", {largest_id});
  writer.Text(" \n");

  EngineVector<int32_t> fonts;
  // Ids are gathered in rising order, which lets MAX_FONT_NUM take the last one.
  for (int32_t id = 0; id <= kLastDocFont; ++id) {
    const DocFont* font = DocFontGet(id);
    if (font != nullptr && font->is_used_on_page) fonts.push_back(id);
  }
  // One more than the number of font blocks that follow: fonts 0, 2 and 5 give NUM_FONT=4 and
  // MAX_FONT_NUM=5.
  writer.Line("NUM_FONT", {static_cast<int64_t>(fonts.size()) + 1});
  writer.Line("MAX_FONT_NUM", {fonts.empty() ? 0 : fonts.back()});
  writer.Text(" \n");

  const PageGeometry geometry = FaPageGeometry(document);
  const Rect &portrait = geometry.portrait, &landscape = geometry.landscape;
  writer.Text("\nPAGESIZE=").Text(PaperName(geometry.paper)).Text("\n\n");
  writer.Line("PTMARG", {portrait.top, portrait.left, portrait.right, portrait.bottom});
  writer.Line("LTMARG", {landscape.top, landscape.left, landscape.right, landscape.bottom});
  writer.Line("SCALING", {geometry.scaling});
  for (const int32_t id : fonts) WriteFont(writer, id, document.largest_scaling);
}

// ---- Descriptions ----

void FaFuzzyWrite(Writer& writer, const FuzzyAverage& average) {
  int32_t value = FuzzyAverageMean(average), halves = 0;
  if (average.type == FuzzyType::kLineSpacing) {
    halves = ToHalfUnits(value, DocFontOrDefault(average.font).line_height);
  } else {
    // The smallest sample decides here, not the mean: if it lies less than four quarters of a
    // character from the edge, the average is written as 0. A right fit is exempt.
    const bool is_at_edge =
        average.type != FuzzyType::kRightFit && ToQuarterChars(average.min, average.font) < 4;
    // A right fit is told by its largest sample. Both changes of the value must come before the
    // half characters are worked out from it.
    if (average.type == FuzzyType::kRightFit) value = average.max;
    if (is_at_edge) value = 0;
    halves = ToHalfChars(value, average.font);
    // Below one whole character the first number drops to 0, while the second keeps the measured
    // value.
    if (halves < 2) halves = 0;
  }
  writer.Number(halves).Text(" ").Number(value);
}

void WriteAverage(Writer& writer, std::string_view keyword, const FuzzyAverage& average) {
  writer.Text(keyword).Text("=");
  FaFuzzyWrite(writer, average);
  writer.Text("\n");
}

void WriteSpacing(Writer& writer, const FuzzyAverage* spacing, int32_t font) {
  if (!HasSamples(spacing)) return;
  // Half lines are taken from the font of the record, whereas FaFuzzyWrite uses the font of the
  // average itself.
  const int32_t mean = FuzzyAverageMean(*spacing);
  writer.Line("LINESP", {ToHalfUnits(mean, DocFontOrDefault(font).line_height), mean});
}

void WriteMarks(Writer& writer, const FormatMarks& marks) {
  // Only an exact 1 counts as yes; with any other value the line is left out.
  if (marks.underlined == 1) writer.Text("UNDERLINED\n");
  if (marks.first_superscript == 1) writer.Text("1SUPER\n");
  if (marks.bullet == 1) writer.Text("BULLET\n");
}

void WriteEdges(Writer& writer, const PpdRecord& paragraph) {
  const FuzzyAverage* first = paragraph.Average(FuzzyType::kFirstLineLeft);
  const FuzzyAverage* others = paragraph.Average(FuzzyType::kOtherLinesLeft);
  const FuzzyAverage* tab = paragraph.Average(FuzzyType::kFirstTab);
  // Centred paragraphs put the first-line average under ALIGN instead of L1MARG, and leave before
  // the justification and tab stop lines.
  if (paragraph.kind == ParagraphKind::kCentred) {
    if (HasSamples(first)) WriteAverage(writer, "ALIGN", *first);
    if (HasSamples(others)) WriteAverage(writer, "LMARG", *others);
    return;
  }
  if (paragraph.justification == Justification::kFlush) writer.Text("JUST=FLUSH\n");
  if (paragraph.justification == Justification::kRagged) writer.Text("JUST=RAGGED\n");
  if (first != nullptr) WriteAverage(writer, "L1MARG", *first);
  // When no other lines were measured, the tab position stands in for the left margin. It is then
  // written twice, as LMARG and as TABSTOP.
  if (!HasSamples(others)) others = tab;
  if (HasSamples(others)) WriteAverage(writer, "LMARG", *others);
  if (!HasSamples(tab)) return;
  writer.Text("TABSTOP=");
  FaFuzzyWrite(writer, *tab);
  writer.Text(" LEFT 0 0\n");
}

void WriteParagraph(Writer& writer, const PpdRecord& paragraph, bool has_aliases) {
  writer.Line("PPDID", {paragraph.id});
  if (has_aliases) {
    // The wider tolerances are shared state, so nothing may return between these two calls, or
    // later comparisons would go on with them.
    FaTolerancesWiden();
    const PpdRecord* alias = PpdFindAlias(paragraph);
    FaTolerancesRestore();
    if (alias != nullptr) writer.Line("ALIAS", {alias->id});
  }
  writer.Text(paragraph.kind == ParagraphKind::kCentred ? "TYPE=CENTERED\n" : "TYPE=NORMAL\n");
  writer.Line("COUNT", {paragraph.usage_count});
  // The mask turns the unset value -2 into 65534 and leaves ordinary font numbers as they are.
  writer.Line("FONT", {paragraph.font & 0xFFFF});
  WriteSpacing(writer, paragraph.Average(FuzzyType::kLineSpacing), paragraph.font);
  WriteEdges(writer, paragraph);
  WriteMarks(writer, paragraph.marks);
}

// Each name brings its own spaces, which keep it apart from the numbers on both sides.
std::string_view TabName(TabKind kind) {
  switch (kind) {
    case TabKind::kRight:
      return " RIGHT ";
    case TabKind::kDecimal:
      return " DECIMAL ";
    case TabKind::kCentre:
      return " CENTER ";
    default:
      return " LEFT ";
  }
}

// The column must have a position; WriteTable leaves out those without one.
void WriteTabStop(Writer& writer, const TpdColumn& column, const RelationRecord& relation) {
  const auto pair = [&](int32_t i) {
    writer.Number(column.between_numbers[i]).Text(" ").Number(column.between[i]);
  };
  writer.Text("TABSTOP=");
  FaFuzzyWrite(writer, *column.position);
  writer.Text(TabName(column.kind));
  const int counters = column.kind == TabKind::kDecimal ? 6 : 2;
  for (int i = 0; i < counters; ++i) writer.Number(column.counters[i]).Text(" ");

  // The first relation column that ends at or behind this column's right edge. With ends at 300,
  // 700 and 1200, a right edge of 650 gives index 1; beyond 1200 the index is 3, one past the
  // last.
  const auto place = std::ranges::find_if(
      relation.columns, [&](const DocSpan& common) { return common.end >= column.right; });
  const int64_t index = place - relation.columns.begin();
  writer.Number(index).Text(" ").Number(index).Text("  ");
  pair(0);
  writer.Text("  ").Number(column.last_between).Text("\n");
  // Pairs 0 to last_between are written. Pair 0 stands on the line of the tab stop, the others on
  // a second line: with a last_between of 2 that line holds pairs 1 and 2.
  if (column.last_between <= 0) return;
  writer.Text("        ");
  pair(1);
  for (int32_t i = 2; i <= column.last_between; ++i) {
    writer.Text("  ");
    pair(i);
  }
  writer.Text("\n");
}

void WriteTable(Writer& writer, const TpdRecord& table, const RelationRecord& relation) {
  writer.Line("PPDID", {table.id});
  writer.Text("TYPE=TABLE\n");
  writer.Line("COUNT", {table.usage_count});
  writer.Line("FONT", {table.font & 0xFFFF});
  WriteSpacing(writer, table.line_spacing, table.font);
  for (const TpdColumn& column : table.columns) {
    if (column.position != nullptr) WriteTabStop(writer, column, relation);
  }
  WriteMarks(writer, table.marks);
}

void WriteRelation(Writer& writer, const RelationRecord& relation) {
  writer.Text("\nRELATION_BEGIN\n");
  // The columns come before the tables, because the tab stops of the tables name them by index.
  for (const DocSpan& column : relation.columns) {
    writer.Text("\nCOLUMN_POS=").Number(column.start).Text(" ").Number(column.end);
  }
  writer.Text("\n");
  for (const TpdRecord* table : relation.tables) WriteTable(writer, *table, relation);
  writer.Text("RELATION_END\n\n");
}

}  // namespace

void FaExportWrite(FormatTextForm form, FormatTextSink put) {
  Writer writer(put);
  const FormatLists& formats = LearntFormats();
  MarkUsedFonts();
  WriteHeader(writer);
  // Only paragraphs are looked at, so a text with nothing but tables also gets this plain
  // paragraph with id 0.
  if (formats.paragraphs.IsEmpty()) {
    writer.Text("\nPPDID=0\nTYPE=NORMAL\nCOUNT=1\nFONT=0\nJUST=RAGGED\n");
  }
  for (const RelationRecord& relation : formats.relations) WriteRelation(writer, relation);
  writer.Text("\n");
  for (const PpdRecord& paragraph : formats.paragraphs) {
    writer.Text("\n");
    WriteParagraph(writer, paragraph, form == FormatTextForm::kWithAliases);
  }
  writer.Text("END\n");
  // The state stands behind END, the line up to which StateReader::Read skips everything.
  if (form == FormatTextForm::kWithState) FaStateWrite(writer);
}

}  // namespace dorvane
