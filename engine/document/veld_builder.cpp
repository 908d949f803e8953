/*
 * Applies the tokens of a page text to the current document. VeldTokenWrite picks a handler by the
 * tag, and the handlers share the state in Building(): the current zone, line and table, and the
 * boxes and confidence that later characters or leaders take over. A zone must come before its
 * lines, and a line before its words and attributes. Characters go to the end of their zone's
 * list, in which each line holds a range of positions. Cells that name a table by its id are
 * linked to it when the page ends.
 */
#include "engine/document/veld_builder.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/font_table.h"
#include "engine/document/document_lifetime.h"
#include "engine/document/page_document.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

constexpr size_t kMaxZoneText = 59;

void ReportBadToken() {
  ReportFatalStep(FatalStepCode::kBadPageTextToken);
}

DocPage& Page() {
  return CurrentDocument().page;
}
PageBuilding& Building() {
  return CurrentDocument().building;
}

// False after the report.
bool CheckZoneId(int32_t id) {
  const bool is_valid = id >= 1 && id <= kLastDocZone;
  if (!is_valid) ReportBadToken();
  return is_valid;
}

// The line that a token needs, or null after the report.
DocLine* NeedLine() {
  // After LeaveLine a missing line is expected, and the callers just drop the token. Without that
  // mark the sender broke the order, which is an error.
  if (Building().line == nullptr && !Building().skips_line) ReportBadToken();
  return Building().line;
}

// Gives up the line on purpose: until the next StartLine succeeds, NeedLine returns null without a
// report, so that one line without a zone doesn't spoil the rest of the page.
void LeaveLine() {
  Building().line = nullptr;
  Building().skips_line = true;
}

// Positions index the characters of the whole zone, not of the line. An empty line has its
// last_position just before its first_position, so this is right for it, too.
int32_t NextPosition(const DocLine& line) {
  return line.last_position + 1;
}

// A white run holds the word that follows it, so the word being built is that of the last run or,
// before any run, the line's first word.
DocWord& LastWord(DocLine& line) {
  return line.whites.IsEmpty() ? line.first_word : line.whites.last->word;
}

// Text from outside says 65535 for none.
int16_t ToConfidence(int32_t value) {
  // The cast turns 65535 into -1.
  return static_cast<int16_t>(value);
}

// The first text that fits stays, even if the zone is told again. A longer one is left out whole,
// not cut.
void SetZoneText(EngineString& text, std::string_view value) {
  if (text.empty() && value.size() <= kMaxZoneText) text = value;
}

// --- Document and page ---

std::string_view NameFromSettings() {
  const char* name = SettingGetString(Setting::kDocumentName);
  return name == nullptr ? "" : name;
}

// An empty name asks for the one in the settings. A name of more than 255 bytes is cut.
void SetDocumentName(std::string_view name) {
  constexpr size_t kMaxName = 255;
  if (name.empty()) name = NameFromSettings();
  CurrentDocument().name = name.substr(0, kMaxName);
}

void WriteHeader(const VeldToken& token) {
  constexpr std::string_view kFormat = "VELD.12.0";
  constexpr char kVariant = 'L';
  constexpr size_t kMaxVersion = 15;
  PageDocument& document = CurrentDocument();
  document.due |= kEachDocumentDue;
  document.has_header = true;
  if (document.is_page_open) ReportBadToken();
  if (!token.Text(0).starts_with(kFormat)) ReportFatalStep(FatalStepCode::kPageTextVersion);
  if (token.Character(1) != kVariant) ReportFatalStep(FatalStepCode::kPageTextVersion);
  // Fonts of each text get numbers behind the others, and after many texts those of the first.
  document.font_base = document.highest_font <= kLastDocFont / 2 ? document.highest_font : 0;
  SetDocumentName("");
  document.has_name = !document.name.empty();
  document.has_metric_paper = SettingGet(Setting::kMetricPaper) != 0;
  document.largest_scaling = SettingGet(Setting::kLargestScaling);
  if (token.Text(2).size() <= kMaxVersion) document.producer_version = token.Text(2);
}

void WriteDocumentName(const VeldToken& token) {
  if (CurrentDocument().is_page_open) ReportBadToken();
  SetDocumentName(token.Text(0));
  CurrentDocument().has_name = true;
}

void StartPage(const VeldToken& token) {
  PageDocument& document = CurrentDocument();
  // The old page must go before the fields of the new one are set.
  PageDocumentClear();
  document.due |= kEachPageDue;
  document.is_page_open = true;
  document.is_changed = true;
  StateClear(EngineState::kPageTextAnalysed);
  DocPage& page = document.page;
  page.number = token.Number(0);
  page.orientation = token.Character(1) == 'L' ? 'L' : 'P';
  page.sheet_code = token.Character(3) == 'F' ? 2 : 1;
  page.rotation = token.Number(4);
  page.x_resolution = token.Number(6);
  page.y_resolution = token.Number(7);
  page.is_recognised = !StateHasAny(EngineState::kLoadingPageText);
  // Skew and settings are taken from the token only while page text is loaded. For a recognised
  // page the settings in force stay.
  if (page.is_recognised) return;
  page.applied_skew = token.Number(5);
  SettingSet(Setting::kPlainLayout, token.Number(12) == 1);
  SettingSet(Setting::kKeepZoneLayout, token.Number(13) == 1);
  SettingSet(Setting::kBoxesInPixels, token.Number(14) == 2);
}

void EndPage(const VeldToken& token) {
  DocPage& page = Page();
  page.skew = token.Number(0);
  page.box = {token.Place(1), token.Place(2), token.Place(3), token.Place(4)};
  // Cells name their table by its id, and the table may be defined after them, so the links are
  // made only now. Zones that JoinTable has linked already are passed over.
  for (DocZone& zone : page.zones) {
    if (!zone.HasLayoutFlags(kTableCell) || zone.table != nullptr) continue;
    zone.table = DocTableById(page, zone.table_id);
    // Without its table it is an ordinary zone.
    if (zone.table == nullptr) zone.layout_flags &= ~uint32_t{kTableCell};
  }
  CurrentDocument().ClosePage();
}

// --- Zones and what is not text ---

void StartZone(const VeldToken& token) {
  const int32_t id = token.Number(0);
  if (!CheckZoneId(id)) return;
  // A reference to the entry for this id, so that a new zone is entered there as well. An id that
  // is told again updates the zone it has, whose lines stay.
  DocZone*& zone = Building().zones[id];
  if (zone == nullptr) {
    zone = DocZoneNew();
    Page().zones.Append(zone);
  }
  if (Building().zone != zone) LeaveLine();
  Building().zone = zone;
  zone->id = id;
  zone->order = token.Number(1);
  zone->text_box.top = token.Place(2);
  // Top and height become an inclusive bottom: 100 and 401 give 500.
  zone->text_box.bottom = ToPlace(token.Place(2) + token.Place(3) - 1);
  if (token.Character(4) == 'T') zone->layout_flags |= kTableZone;
  SetZoneText(zone->begin_mark, token.Text(5));
  SetZoneText(zone->end_mark, token.Text(6));
  SetZoneText(zone->name, token.Text(7));
  zone->box = {.left = token.Place(9),
               .top = token.Place(8),
               .right = token.Place(10),
               .bottom = token.Place(11)};
  zone->borders = {.left = token.Number(13),
                   .top = token.Number(12),
                   .right = token.Number(15),
                   .bottom = token.Number(14)};
  zone->is_marked = token.Number(16) == 1;
}

// Writers go through the zones kind by kind: text of an unknown one would be lost.
DocZoneKind ToZoneKind(int32_t number) {
  const bool is_known = number >= static_cast<int32_t>(DocZoneKind::kText) &&
                        number <= static_cast<int32_t>(DocZoneKind::kFooterRight);
  return is_known ? static_cast<DocZoneKind>(number) : DocZoneKind::kText;
}

void SetZoneLayout(const VeldToken& token) {
  constexpr size_t kFirstPair = 11;
  DocZone* zone = Building().zone;
  if (zone == nullptr) return;
  zone->table_id = token.Number(0);
  zone->kind = ToZoneKind(token.Number(1));
  zone->column_count = token.Number(2);
  zone->column_number = token.Number(3);
  zone->cell_zone = token.Number(4);
  zone->first_column = token.Number(5);
  zone->last_column = token.Number(6);
  zone->first_row = token.Number(7);
  zone->last_row = token.Number(8);
  zone->column_index = token.Number(9);
  zone->layout_flags = static_cast<uint32_t>(token.Number(10));
  // The columns of a group come with its first zone only.
  VectorFree(zone->columns);
  // The pairs of bounds begin at argument 11, so two columns need 15 arguments. With fewer pairs
  // than columns the list stays empty instead of being half filled.
  const size_t pairs = token.args.size() < kFirstPair ? 0 : (token.args.size() - kFirstPair) / 2;
  if (zone->column_count <= 0 || pairs < static_cast<size_t>(zone->column_count)) return;
  zone->columns.resize(zone->column_count);
  for (size_t i = 0; i < zone->columns.size(); ++i) {
    zone->columns[i] = {token.Place(kFirstPair + 2 * i), token.Place(kFirstPair + 2 * i + 1)};
  }
}

void SetZoneLanguages(const VeldToken& token) {
  constexpr size_t kMaxLanguages = 89;
  if (Building().zone == nullptr) return;
  Building().zone->code_page = token.Number(0);
  EngineVector<int32_t>& languages = Building().zone->languages;
  languages.clear();
  for (size_t i = 1; i < token.args.size() && languages.size() < kMaxLanguages; ++i) {
    // A zero ends the list early.
    if (token.Number(i) == 0) break;
    languages.push_back(token.Number(i));
  }
}

// `count` pairs of bounds: where each column begins, and where the last one ends.
void ReadBoundaries(const VeldToken& token, size_t first, size_t count,
                    EngineVector<int32_t>& boundaries) {
  // The pairs (0, 90) and (100, 200) give 0, 100, 200: of the ends, only the last is kept. A count
  // of 0 leaves a single 0.
  boundaries.assign(count + 1, 0);
  for (size_t i = 0; i < count; ++i) boundaries[i] = token.Place(first + 2 * i);
  if (count > 0) boundaries[count] = token.Place(first + 2 * count - 1);
}

void DefineTable(const VeldToken& token) {
  constexpr size_t kFirstPair = 8;
  DocPage& page = Page();
  DocTable* table = DocTableById(page, token.Number(0));
  if (table == nullptr) {
    table = DocTableNew(page);
    table->id = token.Number(0);
    table->box = {token.Place(1), token.Place(2), token.Place(3), token.Place(4)};
  }
  // A table told again becomes the current one for JoinTable, too. It gets new boundaries but
  // keeps its box.
  Building().table = table;
  const size_t pairs = token.args.size() < kFirstPair ? 0 : (token.args.size() - kFirstPair) / 2;
  // The counts are cut to the pairs that are really there, columns first. Fourteen arguments hold
  // 3 pairs, so 2 columns and 500 rows become 2 and 1. Without this, the boundaries would grow to
  // whatever count the token tells, filled with zeros.
  const size_t columns = std::clamp<int64_t>(token.Number(5), 0, pairs);
  const size_t rows = std::clamp<int64_t>(token.Number(6), 0, pairs - columns);
  ReadBoundaries(token, kFirstPair, columns, table->columns);
  ReadBoundaries(token, kFirstPair + 2 * columns, rows, table->rows);
}

void JoinTable() {
  DocZone* zone = Building().zone;
  if (zone == nullptr || Building().table == nullptr) return;
  zone->layout_flags |= kTableCell;
  zone->table = Building().table;
  zone->table_id = Building().table->id;
}

void AddExtraZone(const VeldToken& token) {
  if (!CheckZoneId(token.Number(0))) return;
  DocExtraZone* zone = DocExtraZoneNew(Page());
  zone->id = token.Number(0);
  zone->order = token.Number(1);
  zone->picture_compression = token.Number(2);
  zone->box = {std::max(token.Place(3), 0), std::max(token.Place(4), 0), token.Place(5),
               token.Place(6)};
  zone->working_box = zone->box;
  SetZoneText(zone->name, token.Text(7));
}

void AddRuleLine(const VeldToken& token) {
  DocRuleLine* rule = DocRuleLineNew(Page());
  rule->centre_x = token.Place(0);
  rule->centre_y = token.Place(1);
  // Any letter but V means a horizontal rule, and any but d and t a single one, so missing
  // arguments give a single horizontal rule.
  rule->is_horizontal = token.Character(2) != 'V';
  rule->length = token.Place(3);
  rule->style = token.Character(4) == 'd'   ? DocRuleStyle::kDouble
                : token.Character(4) == 't' ? DocRuleStyle::kTriple
                                            : DocRuleStyle::kSingle;
  rule->thickness = token.Place(5);
  rule->second_width = token.Place(6);
  rule->number = token.Number(7);
  rule->is_image_rule = token.Character(8) == 'I';
  rule->is_in_text_zone = token.Number(9) != 0;
}

// --- Lines ---

// Makes a zone current. The line of another zone can't go on then.
void SelectZone(int32_t id) {
  if (!CheckZoneId(id)) return;
  DocZone* zone = Building().zones[id];
  // An id whose zone was not told ends the line, too, but the current zone then stays as it was.
  if (Building().line != nullptr && Building().line->zone != zone) LeaveLine();
  if (zone != nullptr) Building().zone = zone;
}

void AddAttribute(char tag, std::string_view text = {}) {
  if (DocLine* line = NeedLine()) LineAttrNew(*line, tag, NextPosition(*line))->text = text;
  // The state flips even if no line took the attribute, so that the next line still knows whether
  // its text is underlined.
  if (tag == 'U') Building().is_underlined = !Building().is_underlined;
}

// An underline ends with its line and begins again in the next one.
void CarryUnderline() {
  if (!Building().is_underlined) return;
  AddAttribute('U');
  // AddAttribute has just flipped the state. It must stay set, or the next line would not begin
  // with an underline.
  Building().is_underlined = true;
}

// An unset value gives way to any other, whatever number kDocUnset is.
void TakeSmaller(int32_t& value, int32_t other) {
  if (value == kDocUnset || other < value) value = other;
}
void TakeLarger(int32_t& value, int32_t other) {
  if (value == kDocUnset || other > value) value = other;
}

// A line belongs to its zone from its start, so that none is lost if its end never comes.
void StartLine(const VeldToken& token) {
  // The old line is left before the checks, so that after a token with an unknown zone the text is
  // dropped and not added to the old line.
  LeaveLine();
  const int32_t id = token.Number(0);
  if (!CheckZoneId(id) || Building().zones[id] == nullptr) return;
  DocZone& zone = *Building().zones[id];
  DocLine* line = DocLineNew(zone);
  if (!zone.lines.IsEmpty()) {
    line->number = zone.lines.last->number + 1;
    // The previous baseline serves until EndLine tells the line's own.
    line->baseline = zone.lines.last->baseline;
  }
  zone.lines.Append(line);
  line->first_position = static_cast<int32_t>(zone.characters.size());
  // This makes an empty range; the first character raises last_position to first_position.
  line->last_position = line->first_position - 1;
  line->left = line->true_left = ToPlace(token.Place(1) + token.Place(2));
  line->right = line->left + 1;
  line->sequence = token.Number(3);
  // The zone's font goes on into the new line unless ChangeFont comes before its first character.
  line->start_font = zone.current_font;
  TakeSmaller(zone.text_box.left, token.Place(1));
  TakeSmaller(zone.line_left, line->left);
  Building().zone = &zone;
  Building().line = line;
  Building().skips_line = false;
  Building().has_first_word_box = false;
  // This writes to the current line, so it must come after the new line is set.
  CarryUnderline();
}

void EndLine(const VeldToken& token) {
  DocLine* line = NeedLine();
  if (line == nullptr) return;
  CarryUnderline();
  line->right = ToPlace(token.Place(0) - token.Place(1));
  if (line->right == line->left) ++line->right;
  line->baseline = token.Place(2);
  TakeLarger(line->zone->text_box.right, token.Place(0));
  TakeLarger(line->zone->line_right, line->right);
  // A zone that begins without text has a deleted line there.
  if (line->last_position < 0) line->first_position = -1;
}

void SetLeadBox(const VeldToken& token) {
  DocLine* line = Building().line;
  if (line == nullptr) return;
  line->has_lead_box = true;
  line->lead_box = {.kind = token.Number(4),
                    .box = {.left = token.Place(1),
                            .top = token.Place(0),
                            .right = token.Place(2),
                            .bottom = token.Place(3)}};
}

// --- Words and white runs ---

void SetWordBox(const VeldToken& token) {
  DocLine* line = NeedLine();
  if (line == nullptr) return;
  Rect box = {token.Place(0), token.Place(1), std::max(token.Place(2), 1),
              std::max(token.Place(3), 1)};
  if (box.right == box.left) ++box.right;
  // The box of a line's first leader is not always told apart from that of its first word.
  const bool is_leader =
      token.Number(5) != 0 || (line->whites.IsEmpty() && Building().has_first_word_box);
  if (is_leader) {
    // The box waits here until AddWhite gives it to the run of the leader.
    Building().leader_box = box;
    return;
  }
  LastWord(*line).box = box;
  LastWord(*line).baseline = token.Place(4);
  Building().has_first_word_box = true;
}

// Where a line has several leaders in one gap, those near each other become one; of others the
// longest stays.
void AddLeader(WhiteMarkup& white, std::string_view characters, int32_t start, int32_t end) {
  constexpr int kSeparateGap = 20;  // in percent of both together
  const int32_t span = end - white.leader_start;
  const bool is_first = white.leader_start == kDocUnset;
  // With 100 to 200 held, 210 to 260 leaves a gap of 10 in 160, or 6 percent, and both become 100
  // to 260. For 250 to 300 the gap is 50 in 200, or 25 percent, and the shorter newcomer is
  // dropped. For 300 to 420 it is 31 percent, and the longer newcomer takes over.
  const bool is_separate =
      !is_first && span > 0 && (start - white.leader_end) * 100 / span >= kSeparateGap;
  if (!is_first && !is_separate) {
    // Joined leaders keep the characters of the one that came first.
    white.leader_start = std::min(start, white.leader_start);
    white.leader_end = std::max(end, white.leader_end);
    return;
  }
  if (is_separate && end - start <= white.leader_end - white.leader_start) return;
  white.leader_start = start;
  white.leader_end = end;
  white.leader = characters.empty() ? 0 : static_cast<uint8_t>(characters[0]);
  white.second_leader = characters.size() < 2 ? 0 : static_cast<uint8_t>(characters[1]);
}

void AddWhite(const VeldToken& token) {
  DocLine* line = NeedLine();
  if (line == nullptr) return;
  const bool has_leader = token.tag == 'l';
  // A leader's token has its characters in front, which moves the numbers up by one.
  const size_t first = has_leader ? 1 : 0;
  const int32_t x = token.Place(first);
  int32_t start = std::max(x, line->left);
  WhiteMarkup* white = line->whites.last;
  // A run told right after another, with no character between them, widens that one, so that a gap
  // has a single record. A new run can't begin before the end of the previous one.
  if (white == nullptr || white->position != NextPosition(*line)) {
    if (white != nullptr) start = std::max(x, white->end);
    white = WhiteMarkupNew(*line);
  }
  // The end counts from the x that was told, not from the corrected start: x 100 and width 30 in a
  // line that begins at 120 give 120 to 130. The end can't fall before the start.
  int32_t end = std::max(start, ToPlace(x + token.Place(first + 1)));
  white->sequence = token.Number(first + 2);
  if (has_leader) {
    white->leader_box = Building().leader_box;
    if (white->start != kDocUnset) start = std::max(start, white->start);
    end = std::max(end, start);
    AddLeader(*white, token.Text(0), start, end);
  }
  if (white->start == kDocUnset) white->start = start;
  white->end = std::max(white->end, end);
  // The word behind the run begins afresh. Boxes, confidences and marks reach it through LastWord
  // from now on.
  white->word = {};
  white->position = NextPosition(*line);
}

// --- Fonts ---

void ChangeFont(const VeldToken& token) {
  // DefineFont adds the same base, so a number means the same font in both tokens.
  const int32_t font = token.Number(0) + CurrentDocument().font_base;
  if (font < 0 || font > kLastDocFont) return ReportBadToken();
  DocLine* line = NeedLine();
  if (line == nullptr) return;
  DocZone& zone = *line->zone;
  const int32_t position = NextPosition(*line);
  if (position == line->first_position) line->start_font = font;
  const bool is_new = zone.current_font != font;
  zone.current_font = font;
  // Before the zone's first character, a font is that of the zone and needs no record. Later, only
  // a different font makes one, even at the start of a line. With fonts 2, 3, 3, 2 told before
  // characters 0 to 3, zone.font is 2 and the records stand at positions 1 and 3.
  if (zone.characters.empty()) zone.font = font;
  if (!is_new || zone.characters.empty()) return;
  FontChange* change = FontChangeNew();
  change->font = font;
  change->line = line;
  change->position = position;
  zone.font_changes.Append(change);
  line->last_font_change = change;
  if (line->first_font_change == nullptr) line->first_font_change = change;
}

// The index of a letter in `letters`, plus 1. An unknown one is reported and changes nothing.
template <typename Code>
void SetByLetter(Code& code, char letter, std::string_view letters) {
  const size_t index = letters.find(letter);
  if (index == letters.npos) return ReportBadToken();
  // In "RBIT" the letter B gives 2, so the values of the type must follow the order of the
  // letters, beginning with 1.
  code = static_cast<Code>(index + 1);
}

// Adds a lead to the size and rounds to the nearest whole, 3600 being half the divisor. For 10
// points, 254,000 + 38,100 + 3600 = 295,700 gives 41. For 13, the lead is 92,456, and the result
// is 59.
int32_t LineHeightOfPoints(int64_t points) {
  const int64_t lead = points < 9    ? 25'400
                       : points < 11 ? 38'100
                       : points < 13 ? 50'800
                                     : (points * 177'800 + 12) / 25;
  return static_cast<int32_t>((points * 25'400 + lead + 3600) / 7200);
}

void DefineFont(const VeldToken& token) {
  constexpr size_t kMaxName = 20;
  constexpr int32_t kWidest = 16'000, kMicronsInInch = 25'400;
  constexpr int32_t kHeightScale = 100, kLargestSize = 5000;
  PageDocument& document = CurrentDocument();
  const int32_t index = token.Number(0) + document.font_base;
  if (index < 0 || index > kLastDocFont) return ReportBadToken();
  document.highest_font = std::max(document.highest_font, index);
  DocFont& font = document.fonts[index];
  font.is_defined = true;
  // A name that is too long leaves the old one in place. Clearing first keeps the tail of a longer
  // old name from standing behind a shorter new one.
  if (const std::string_view name = token.Text(1); name.size() <= kMaxName) {
    font.name = {};
    std::ranges::copy(name, font.name.begin());
  }
  SetByLetter(font.style, token.Character(2), "RBIT");
  SetByLetter(font.face_class, token.Character(3), "stqr");
  font.char_width = std::min(token.Number(4), kWidest);
  const char pitch = token.Character(5);
  if (pitch == 'V') {
    font.pitch = DocFont::kProportional;
  } else if (pitch == 'F' || pitch == 'U') {
    font.pitch = kDocUnset;
  } else {
    ReportBadToken();
  }
  // A width below 1 must be caught before the division further down. Such a font gets the default
  // width and no pitch, even if it was told as proportional.
  if (font.char_width < 1) {
    font.char_width = kTenToAnInch;
    font.pitch = kDocUnset;
  } else if (font.pitch == kDocUnset) {
    // The pitch is the number of characters to the inch, rounded: a width of 2540 gives (25,400 +
    // 1270) / 2540 = 10.
    font.pitch = (kMicronsInInch + font.char_width / 2) / font.char_width;
  }
  for (size_t i = 0; i < font.heights.size(); ++i) {
    // Heights that are not positive leave what the font had. The same holds for the point size
    // below, so the line height is worked out from the stored size and not from the token.
    if (const int32_t height = token.Number(6 + i); height > 0) {
      font.heights[i] = height * kHeightScale;
    }
  }
  if (token.Number(9) > 0) font.point_size = std::min(token.Number(9), kLargestSize);
  font.width_percent = token.Number(10);
  font.line_height = LineHeightOfPoints(font.point_size);
}

}  // namespace

// Only the end or the dropping of a page gives another result than kGoOn. Bad tokens are reported
// by the handlers and don't show in the result.
VeldResult VeldTokenWrite(const VeldToken& token) {
  switch (token.tag) {
    case 'a':
      WriteHeader(token);
      break;
    case 'd':
      WriteDocumentName(token);
      break;
    case 'p':
      StartPage(token);
      break;
    case 'g':
      EndPage(token);
      return VeldResult::kPageEnds;
    case 'Z':
      if (CurrentDocument().is_page_open) PageDocumentClear();
      return VeldResult::kPageDropped;
    case 't':
      StartZone(token);
      break;
    case 'G':
      SetZoneLayout(token);
      break;
    case 'O':
      SetZoneLanguages(token);
      break;
    case 'j':
      DefineTable(token);
      break;
    case 'n':
      JoinTable();
      break;
    case 'x':
      AddExtraZone(token);
      break;
    case 'r':
      AddRuleLine(token);
      break;
    case 's':
      StartLine(token);
      break;
    case 'y':
      EndLine(token);
      break;
    case 'e':
      SelectZone(token.Number(0));
      break;
    case 'u':
      SetLeadBox(token);
      break;
    case 'b':
      SetWordBox(token);
      break;
    case 'w':
      if (DocLine* line = NeedLine()) LastWord(*line).confidence = ToConfidence(token.Number(0));
      break;
    case 'v':
      if (DocLine* line = Building().line) {
        // Without an argument the mark is 1, not the 0 that Number would give.
        LastWord(*line).mark = token.args.empty() ? 1 : token.Number(0);
      }
      break;
    case 'h':
    case 'l':
      AddWhite(token);
      break;
    case 'c':
      ChangeFont(token);
      break;
    case 'f':
      DefineFont(token);
      break;
    case 'Y':
      // Box and confidence stay until they are told again, so several characters can share them.
      Building().char_box = {token.Place(0), token.Place(1), token.Place(2), token.Place(3)};
      break;
    case 'q':
      Building().confidence = ToConfidence(token.Number(0));
      break;
    case 'E':
      VeldCharAdd(kUnrecognisedCode);
      break;
    case 'B':
    case 'H':
    case 'Q':
    case 'S':
    case 'U':
    case 'i':
      AddAttribute(token.tag, token.Text(0));
      break;
    default:  // tags that only page text has
      break;
  }
  return VeldResult::kGoOn;
}

bool VeldCharIsBlank(uint8_t code) {
  constexpr std::string_view kBlanks = "\t\n\f\r ";
  return kBlanks.find(static_cast<char>(code)) != kBlanks.npos;
}

void VeldCharAdd(uint8_t code) {
  if (VeldCharIsBlank(code)) return;
  // Text before any zone is an error. In a zone without a current line, the character is just
  // dropped.
  if (Building().zone == nullptr) return ReportBadToken();
  DocLine* line = Building().line;
  if (line == nullptr) return;
  // The character and the raised last_position belong together: the current line's range must end
  // at the last character of its zone, or NextPosition would give wrong positions to attributes,
  // white runs and font changes.
  line->zone->characters.push_back(
      {Building().confidence, code, Building().char_box, Building().is_hosts});
  ++line->last_position;
}

}  // namespace dorvane
