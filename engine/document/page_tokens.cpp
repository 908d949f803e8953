/*
 * Turns what is known of a page into tagged argument lists and hands them to VeldTokenWrite.
 * SendPageStart sets the order: header, page, text zones with their languages, layout and grid,
 * then pictures. Fonts take a longer path: SendFontChange marks a number in g_used_fonts,
 * SendUsedFonts later describes the marked ones, and ForgetUsedFonts clears the marks. Rule lines
 * go out by a call of their own. Pixel positions pass through TenthMmFromX or TenthMmFromY, which
 * read the resolution of the current page, so that page must be in place first.
 */
#include "engine/document/page_tokens.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/classify/font_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/document/page_document.h"
#include "engine/document/zone_layout.h"
#include "engine/lines/rule_segments.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// Indexed by font number, hence one slot more than kFontTableFull: that number itself is valid.
std::array<bool, kFontTableFull + 1> g_used_fonts;

// Rounds to the nearest tenth, halves away from zero. At 300 pixels to the inch 100 pixels give
// (25400 + 150) / 300 = 85, and -100 pixels give -85. Integer division cuts towards zero, so
// `half` must carry the sign of the product. A resolution of zero or less gives 0 instead of a
// division by zero.
int32_t TenthMm(int32_t value, int32_t resolution) {
  constexpr int64_t kTenthMmInInch = 254;
  if (resolution <= 0) return 0;
  // The constant has 64 bits, so 10000000 * 254 = 2540000000 fits, which 32 bits couldn't hold.
  const int64_t product = value * kTenthMmInInch;
  const int64_t half = product < 0 ? -resolution / 2 : resolution / 2;
  return static_cast<int32_t>((product + half) / resolution);
}

// A missing string becomes an empty one, since a string_view must not be built from a null
// pointer.
std::string_view ZoneText(int zone, ZoneProperty property) {
  const char* text = ZoneGetString(zone, property);
  return text == nullptr ? "" : text;
}

// For lists whose length is known at run time only; SendToken takes those written out in braces.
void Send(char tag, const EngineVector<VeldArg>& args) {
  VeldTokenWrite({tag, args});
}

void SendZoneLanguages(int zone) {
  EngineVector<VeldArg> args = {StatusGet(StatusWord::kCodePage)};
  const int set = ZoneGetInt(zone, ZoneProperty::kLexiconSet);
  for (const int language : LanguageSetLanguages(LexiconSetLanguageSet(set))) {
    args.push_back(language);
  }
  Send('O', args);
}

// Eleven fixed values, then a start and an end for each column: three columns make 11 + 6 = 17
// arguments. A value added to the fixed ones would move the column pairs along.
void SendZoneLayout(const ZoneLayout& layout) {
  EngineVector<VeldArg> args = {layout.table_id,
                                static_cast<int32_t>(layout.kind),
                                layout.column_count,
                                layout.column_number,
                                layout.cell_zone,
                                layout.first_column,
                                layout.last_column,
                                layout.first_row,
                                layout.last_row,
                                layout.column_index,
                                static_cast<int32_t>(layout.layout_flags)};
  for (const DocSpan& column : layout.columns) {
    args.push_back(TenthMmFromX(column.start));
    args.push_back(TenthMmFromX(column.end));
  }
  Send('G', args);
}

// `order` is the output order for a zone of the walk, but the place in the chain for a part of a
// compound zone. Without a layout the borders go out as zeros, so the 't' token keeps its length,
// and no 'G' token follows. Borders are sent as the layout holds them, with no conversion here.
void SendZoneStart(int zone, int order) {
  const Rect box = ZoneGetBox(zone);
  const ZoneLayout* layout = kZoneLayout.Get(zone);
  const Rect borders = layout == nullptr ? Rect{0, 0, 0, 0} : layout->borders;
  const int32_t top = TenthMmFromY(box.top);
  const bool is_cell = ZoneGetType(zone) == ZoneType::kTableCell;
  const bool is_inverted =
      ZoneGetInt(zone, ZoneProperty::kInversion) == static_cast<int>(ZoneInversion::kWhiteOnBlack);
  SendToken('t', {zone, order, top, TenthMmFromY(box.Down()), is_cell ? 'c' : 'C',
                  ZoneText(zone, ZoneProperty::kBeginMark), ZoneText(zone, ZoneProperty::kEndMark),
                  ZoneText(zone, ZoneProperty::kName), top, TenthMmFromX(box.left),
                  TenthMmFromX(box.right), TenthMmFromY(box.bottom), borders.top, borders.left,
                  borders.bottom, borders.right, is_inverted ? 1 : 0});
  SendZoneLanguages(zone);
  if (layout != nullptr) SendZoneLayout(*layout);
  if (ZoneTypeIsCompound(zone)) SendTableGrid(zone);
}

// The words of a compound zone go to the zones of its chain, so these must be known, too.
void SendTextZones() {
  // While a page is prepared, zones are tried one by one, and their text is thrown away.
  const bool is_trial = StateHasAny(EngineState::kPreprocessing);
  const int tried = StatusGet(StatusWord::kZoneInWork);
  for (const int zone : ZoneWalk(kTextZonesInOutputOrder)) {
    // In a trial the tried zone still brings its whole chain, as the parts below aren't compared
    // with `tried`.
    if (is_trial && zone != tried) continue;
    // A table cell is passed over here; it goes out when the chain of a compound zone leads to it.
    if (zone > kLastDocZone || ZoneGetType(zone) == ZoneType::kTableCell) continue;
    SendZoneStart(zone, ZoneGetInt(zone, ZoneProperty::kOutputOrder));
    if (!ZoneTypeIsCompound(zone)) continue;
    int order = 0;
    // Zero or a negative number ends the chain. A chain that led back into itself would keep this
    // loop running.
    for (int part = ZoneGetInt(zone, ZoneProperty::kNextInChain); part > 0;
         part = ZoneGetInt(part, ZoneProperty::kNextInChain)) {
      // Counted before the range check: if the second of three parts lies beyond kLastDocZone, the
      // other two get 1 and 3.
      ++order;
      if (part <= kLastDocZone) SendZoneStart(part, order);
    }
  }
}

// Unlike text zones, pictures aren't held back during a trial.
void SendPictures() {
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    if (zone > kLastDocZone) continue;
    const Rect box = ZoneGetBox(zone);
    SendToken('x', {zone, ZoneGetInt(zone, ZoneProperty::kOutputOrder),
                    ZoneGetInt(zone, ZoneProperty::kPictureCompression), TenthMmFromX(box.left),
                    TenthMmFromY(box.top), TenthMmFromX(box.right), TenthMmFromY(box.bottom),
                    ZoneText(zone, ZoneProperty::kName)});
  }
}

// The name is the face letter, followed by 'C' or 'E' if the width is unusual. Width 100 at size
// 10 gives the face alone, width 79 adds 'C', width 141 adds 'E'. A sans serif of size 20 or more
// gets 'C' whatever its width, so 'C' wins over 'E'.
void SendFont(int number, const FontRecord& font) {
  constexpr int kNarrow = 80, kWide = 141, kHeadlineSize = 20;
  const bool is_wide = font.width_percent >= kWide;
  const bool is_large_sans = font.size >= kHeadlineSize && (font.flags & kFontSansSerif) != 0;
  const bool is_condensed = font.width_percent < kNarrow || is_large_sans;
  const std::array<char, 2> name = {font.face, is_condensed ? 'C' : 'E'};
  const size_t name_length = is_condensed || is_wide ? 2 : 1;
  const bool is_bold = (font.flags & kFontBold) != 0;
  const bool is_italic = (font.flags & kFontItalic) != 0;
  SendToken('f', {number, std::string_view(name.data(), name_length),
                  is_bold ? (is_italic ? 'T' : 'B') : (is_italic ? 'I' : 'R'),
                  (font.flags & kFontSerif) != 0 ? 'q' : 's', font.char_width,
                  (font.flags & kFontFixedPitch) != 0 ? 'F' : 'V',
                  TenthMmFromY(font.big_height.mean), TenthMmFromY(font.small_height.mean),
                  TenthMmFromY(font.third_height.mean), font.size, font.width_percent});
}

// Told by its middle and length: x from 100 to 400 and y from 50 to 54 give the middle (250, 52)
// and 300 pixels of length, all converted to tenths.
void SendRuleLine(const RuleLine& rule, bool is_horizontal, int number) {
  const int32_t length =
      is_horizontal ? TenthMmFromX(rule.x1 - rule.x0) : TenthMmFromY(rule.y1 - rule.y0);
  SendToken('r', {TenthMmFromX((rule.x0 + rule.x1) / 2), TenthMmFromY((rule.y0 + rule.y1) / 2),
                  is_horizontal ? 'H' : 'V', length, 's', TenthMmFromY(rule.thickness), 0, number,
                  'I', RuleLineInTextZone(rule, is_horizontal) ? 1 : 0});
}

}  // namespace

void SendToken(char tag, std::initializer_list<VeldArg> args) {
  VeldTokenWrite({tag, args});
}

// The two directions may differ in resolution, so a horizontal measure must not go through the
// vertical function.
int32_t TenthMmFromX(int32_t x) {
  return TenthMm(x, CurrentPage().x_resolution);
}
int32_t TenthMmFromY(int32_t y) {
  return TenthMm(y, CurrentPage().y_resolution);
}

// The flag is only read here: calls made before it is set send the header again.
void SendHeader() {
  if (CurrentDocument().has_header) return;
  SendToken('a', {std::string_view("VELD.12.0"), 'L', std::string_view(kEngineVersion)});
  SendToken('d', {std::string_view()});
}

void SendPageStart() {
  SendHeader();
  const PageRecord& page = CurrentPage();
  // Compared in tenths, not pixels. 1728 by 1100 pixels at 204 by 98 to the inch are 2152 by 2851
  // tenths, so the page is upright although it has more pixels across. A square page counts as
  // 'P'.
  const bool is_landscape = TenthMmFromX(page.width) > TenthMmFromY(page.height);
  SendToken('p', {0, is_landscape ? 'L' : 'P', 1, 'S', StatusGet(StatusWord::kPageRotation), 0,
                  page.x_resolution, page.y_resolution});
  SendTextZones();
  SendPictures();
}

void SendTableGrid(int zone) {
  const ZoneGrid* grid = kZoneGrid.Get(zone);
  // Without edges the counts below would come out as -1.
  if (grid == nullptr || grid->columns.empty() || grid->rows.empty()) return;
  EngineVector<VeldArg> args = {zone,
                                TenthMmFromX(grid->box.left),
                                TenthMmFromY(grid->box.top),
                                TenthMmFromX(grid->box.right),
                                TenthMmFromY(grid->box.bottom),
                                static_cast<int32_t>(grid->columns.size()) - 1,
                                static_cast<int32_t>(grid->rows.size()) - 1,
                                0};
  // The grid holds edges, the token holds spans: edges 0, 300 and 900 become the count 2 and the
  // pairs 0, 300 and 300, 900, before conversion. Inner edges are therefore sent twice.
  for (size_t i = 1; i < grid->columns.size(); ++i) {
    args.push_back(TenthMmFromX(grid->columns[i - 1]));
    args.push_back(TenthMmFromX(grid->columns[i]));
  }
  for (size_t i = 1; i < grid->rows.size(); ++i) {
    args.push_back(TenthMmFromY(grid->rows[i - 1]));
    args.push_back(TenthMmFromY(grid->rows[i]));
  }
  Send('j', args);
}

bool SendFontChange(int font) {
  // The range check must stay ahead of the mark below, which would otherwise write past the end of
  // the array.
  if (font > kFontTableFull || FontRecordGet(font) == nullptr) return false;
  SendToken('c', {font});
  g_used_fonts[font] = true;
  return true;
}

void SendUsedFonts() {
  // With no font marked, the table isn't finalised either.
  if (std::ranges::find(g_used_fonts, true) == g_used_fonts.end()) return;
  FontTableFinalise();
  for (int font = 1; font <= kFontTableFull; ++font) {
    // Looked up again after the table is finalised; a number without a record is left out. The
    // marks stay, so a second call sends the same fonts again.
    const FontRecord* record = g_used_fonts[font] ? FontRecordGet(font) : nullptr;
    if (record != nullptr) SendFont(font, *record);
  }
}

void ForgetUsedFonts() {
  g_used_fonts.fill(false);
}

void SendRuleLines(int32_t text_width, int32_t text_height) {
  constexpr int kShortest = 100;
  EngineVector<RuleLine> underlines;
  for (const RuleSegment& rule : RuleSegmentsHorizontal()) {
    if (rule.underlines_word) {
      underlines.push_back({rule.x0, rule.y0, rule.x1, rule.y1, rule.thickness, true});
    }
  }
  // Must come before the loops below, which leave out lines by their underlines_word flag.
  RuleLinesMarkNear(underlines);
  int number = 0;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    // With a text width of 1550 the limit is 15: a line of 15 pixels is dropped, one of 16 is
    // sent. Dropped lines use up no number.
    if (rule.underlines_word || rule.x1 - rule.x0 <= text_width / kShortest) continue;
    SendRuleLine(rule, true, number++);
  }
  for (const RuleLine& rule : RuleLinesVertical()) {
    if (rule.underlines_word || rule.y1 - rule.y0 <= text_height / kShortest) continue;
    // Numbers run on from the horizontal lines: after three of those, the first vertical one is
    // number 3.
    SendRuleLine(rule, false, number++);
  }
}

bool RuleLineInTextZone(const RuleLine& rule, bool is_horizontal) {
  const auto lies_in = [](int32_t value, int32_t low, int32_t high) {
    return value >= low && value <= high;
  };
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    const Rect box = ZoneGetBox(zone);
    const auto has_column = [&](int32_t x) { return lies_in(x, box.left, box.right); };
    const auto has_row = [&](int32_t y) { return lies_in(y, box.top, box.bottom); };
    // The middle must lie within the zone along the line, and at least one of its two sides across
    // it. In a box of x 100 to 500 and y 200 to 300, a horizontal line of x 50 to 250 and y 198 to
    // 201 counts: its middle is 150, and 201 is inside. Edges belong to the box.
    const bool is_inside =
        is_horizontal
            ? has_column((rule.x0 + rule.x1) / 2) && (has_row(rule.y0) || has_row(rule.y1))
            : has_row((rule.y0 + rule.y1) / 2) && (has_column(rule.x0) || has_column(rule.x1));
    if (is_inside) return true;
  }
  return false;
}

}  // namespace dorvane
