// The part of the format text that this engine reads again: every record, field by field.
#include <algorithm>
#include <span>

#include "engine/document/document_queries.h"
#include "engine/document/format_text_writer.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/page_document.h"
#include "engine/document/table_relations.h"

namespace dorvane {
namespace {

using Writer = FormatTextWriter;

// Of paragraphs and tables that are alike.
constexpr int32_t kMostCounted = 65535;

// Of a list that has to fit into one line.
constexpr size_t kMostInLine = 40;

// Fields without a sign: kDocUnset reads 65534.
template <typename Value>
int64_t Word(Value value) {
  // Keeps the low 16 bits, so a negative value wraps: -1 comes out as 65535.
  return static_cast<uint16_t>(value);
}

// 1 for the first of its list, 0 for none.
int64_t FaFuzzyIndex(const FuzzyAverage* average) {
  if (average == nullptr) return 0;
  int64_t index = 1;
  // Counts only within the list of the average's own type, so the place means nothing without that
  // type. An average that isn't linked into its list gives 0 as well, the same as an empty slot.
  const FuzzyAverage* other = LearntFormats().averages[FuzzyListOf(average->type)];
  for (; other != nullptr && other != average; other = other->next) ++index;
  return other != nullptr ? index : 0;
}

void WriteAverages(Writer& writer, int list) {
  const FuzzyAverage* average = LearntFormats().averages[list];
  // An empty list leaves no trace in the text, not even its opening line.
  if (average == nullptr) return;
  writer.Line("permfztype", {list});
  // These ids must count exactly as FaFuzzyIndex does, from 1 in list order, since paragraphs,
  // tables and page values name averages by that number.
  for (int64_t id = 1; average != nullptr; average = average->next, ++id) {
    // A sum that is too large for readers goes with fewer samples, so that the mean is right.
    const int64_t sum = std::clamp<int64_t>(average->sum, -INT32_MAX, INT32_MAX);
    // With 5,000,000 samples at 1900 the sum is 9,500,000,000. It is cut to 2,147,483,647, and the
    // count becomes that divided by 1900, which is 1,130,254. Dividing the two gives 1900 again.
    const int64_t count = sum == average->sum ? average->count : sum / FuzzyAverageMean(*average);
    writer.Line("  permfz", {});
    writer.Line("    id", {id});
    writer.Line("    fztype", {static_cast<int64_t>(average->type)});
    writer.Line("    count", {count});
    writer.Line("    font", {average->font});
    writer.Line("    mn", {average->min});
    writer.Line("    mx", {average->max});
    // Only these two types give a meaning to the extra value, so the others go without the line.
    if (average->type == FuzzyType::kRightFit || average->type == FuzzyType::kTabPosition) {
      writer.Line("    u", {average->extra});
    }
    writer.Line("    xavg", {sum});
    writer.Line("  endpermfz", {});
  }
  writer.Line("endpermfztype", {});
}

void WriteParagraph(Writer& writer, const PpdRecord& paragraph) {
  writer.Line("ppd", {});
  writer.Line("  compid", {paragraph.id});
  writer.Line("  type", {static_cast<int64_t>(paragraph.kind)});
  // The count stops at 65535 here, while the record itself keeps counting: 1,000,000 is written as
  // 65535.
  writer.Line("  inst", {std::min(paragraph.usage_count, kMostCounted)});
  writer.Line("  primfont", {Word(paragraph.font)});
  writer.Line("  mnspbelow", {paragraph.spacing_below});
  // A centred paragraph has no rule of justification to tell.
  if (paragraph.kind == ParagraphKind::kNormal) {
    writer.Line("  jrule", {Word(paragraph.justification)});
  }
  const auto& averages = paragraph.averages;
  // One place for each slot in the order of FuzzyType, from line spacing to right fit. An empty
  // slot must still write its 0, or the ones behind it would move up.
  writer.Line("  ppdfz",
              {FaFuzzyIndex(averages[0]), FaFuzzyIndex(averages[1]), FaFuzzyIndex(averages[2]),
               FaFuzzyIndex(averages[3]), FaFuzzyIndex(averages[4]), FaFuzzyIndex(averages[5])});
  writer.Line("endppd", {});
}

void WriteColumn(Writer& writer, const TpdColumn& column) {
  // In the order of TpdColumn::counters, which the loop below pairs with these names by index.
  constexpr std::string_view kCounters[] = {"    tsmxtancur", "    tsmxtacur",   "    dtsmxccncur",
                                            "    dtsmxcccur", "    dtsmxrtncur", "    dtsmxrtcur"};
  const auto value_of = [](uint16_t value) { return value; };
  // The field holds the number in use minus one, so 0 still writes one entry. It has to stay
  // between 0 and 7, as both arrays have eight entries.
  const size_t used = column.last_between + 1;
  writer.Line("  tabstop", {});
  writer.Line("    ts", {FaFuzzyIndex(column.position)});
  writer.Line("    tstype", {Word(column.kind)});
  writer.Line("    leader", {column.leader, column.second_leader});
  for (size_t i = 0; i < column.counters.size(); ++i) {
    writer.Line(kCounters[i], {column.counters[i]});
  }
  writer.Line("    maxnextcol", {column.last_between});
  writer.List("    maxbetweenncur", std::span(column.between_numbers).first(used), value_of);
  writer.List("    maxbetweencur", std::span(column.between).first(used), value_of);
}

void WriteTable(Writer& writer, const TpdRecord& table) {
  writer.Line("tpd", {});
  writer.Line("  compid", {table.id});
  writer.Line("  inst", {std::min(table.usage_count, kMostCounted)});
  writer.Line("  primfont", {Word(table.font)});
  writer.Line("  ivspfz", {FaFuzzyIndex(table.line_spacing)});
  for (const TpdColumn& column : table.columns) WriteColumn(writer, column);
  // The edges follow as two lists over all columns, in the same order as the tabstop blocks before
  // them.
  writer.List("  lfcol", table.columns, [](const TpdColumn& column) { return column.left; });
  writer.List("  rtcol", table.columns, [](const TpdColumn& column) { return column.right; });
  writer.Line("endtpd", {});
}

void WriteRelation(Writer& writer, const RelationRecord& relation) {
  // A relation may hold up to 400 tables, but FormatTextReader takes at most 300 bytes and 51
  // values from a line. Forty ids of five digits, with a blank each, need 240 bytes. The rest is
  // left out.
  const auto tables =
      std::span(relation.tables).first(std::min(relation.tables.size(), kMostInLine));
  const auto columns =
      std::span(relation.columns).first(std::min(relation.columns.size(), kMostInLine));
  writer.Line("relation", {});
  // Counts the shortened list, so that the number agrees with the ids that follow.
  writer.Line("  ntpds", {static_cast<int64_t>(tables.size())});
  writer.List(
      "  reltpd", tables, [](const TpdRecord* table) { return table->id; }, " ");
  writer.Line("  ncols", {static_cast<int64_t>(columns.size())});
  writer.List("  lfedge", columns, [](const DocSpan& column) { return column.start; });
  writer.List("  rtedge", columns, [](const DocSpan& column) { return column.end; });
  writer.Line("endrelation", {});
}

void WriteFont(Writer& writer, int32_t id, const DocFont& font) {
  // The view ends at the first zero byte, so the array has to hold one.
  const std::string_view name = font.name.data();
  writer.Line("font", {});
  writer.Line("  id", {id});
  // The reader keeps a name as raw text and doesn't split it into numbers, so blanks within it
  // survive.
  if (!name.empty()) writer.Text("  name=").Text(name).Text("\n");
  writer.Line("  style", {Word(font.style)});
  writer.Line("  colw", {font.char_width});
  writer.Line("  lineht", {Word(font.line_height)});
  writer.Line("  htbigwod", {font.heights[0]});
  writer.Line("  htsmwd", {font.heights[1]});
  writer.Line("  pitch", {Word(font.pitch)});
  writer.Line("  ptsize", {font.point_size});
  writer.Line("  width", {font.width_percent});
  writer.Line("endfont", {});
}

void WritePageValues(Writer& writer, const PageDocument& document) {
  constexpr std::string_view kMeasures[] = {"pgwd",      "pght",    "pgTopMarg",
                                            "pgBotMarg", "pgLMarg", "pgRMarg"};
  // Writes the type along with the place, because a place counts only within the list of one type.
  // A missing average has no line.
  const auto write_average = [&writer](std::string_view keyword, const FuzzyAverage* average) {
    if (average == nullptr) return;
    writer.Line(keyword, {static_cast<int64_t>(average->type), FaFuzzyIndex(average)});
  };
  writer.Line("cfont", {Word(document.current_font)});
  writer.Line("pv_primfont", {Word(document.primary_font)});
  for (size_t i = 0; i < document.paper_measures.size(); ++i) {
    writer.Line(kMeasures[i], {document.paper_measures[i]});
  }
  writer.Line("bi", {document.is_list_open ? 1 : 0});
  write_average("cfz_bpvsp", document.paragraph_distance);
  // The margins of the current list go out only while it is open; those of the next one don't
  // depend on that.
  if (document.is_list_open) {
    write_average("bi_lmarg", document.list_left_margin);
    write_average("bi_rmarg", document.list_right_margin);
  }
  write_average("mrnpnbi_lmarg", document.next_list_left_margin);
  write_average("mrnpnbi_rmarg", document.next_list_right_margin);
}

}  // namespace

// The order matters to whoever reads the text: averages come first because paragraphs, tables and
// page values refer to their places, and tables come before the relations that name them by id. A
// reference to something not yet read is refused as a fault.
void FaStateWrite(Writer& writer) {
  const FormatLists& formats = LearntFormats();
  for (int list = 0; list < kFuzzyTypes; ++list) WriteAverages(writer, list);
  for (const PpdRecord& paragraph : formats.paragraphs) WriteParagraph(writer, paragraph);
  for (const TpdRecord& table : formats.tables) WriteTable(writer, table);
  for (const RelationRecord& relation : formats.relations) WriteRelation(writer, relation);
  for (int32_t id = 0; id <= kLastDocFont; ++id) {
    // Ids without a font are skipped, and so are fonts that the page doesn't use.
    const DocFont* font = DocFontGet(id);
    if (font != nullptr && font->is_used_on_page) WriteFont(writer, id, *font);
  }
  WritePageValues(writer, CurrentDocument());
  writer.Line("end", {});
}

}  // namespace dorvane
