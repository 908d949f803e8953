// The records of the page-text document: zones with their characters and lines, white runs, tables,
// rule lines and pictures.
//
// A zone keeps its characters in one array; lines, white runs, font changes and attribute events
// name places in it (positions). Coordinates are tenths of a millimetre unless a field says pixels;
// x grows to the right, y downwards. Lines stand in page coordinates until the page is finalised;
// from then on they are relative to their zone (DocPage::are_lines_relative).
#ifndef DORVANE_ENGINE_DOCUMENT_DOCUMENT_RECORDS_H_
#define DORVANE_ENGINE_DOCUMENT_DOCUMENT_RECORDS_H_

#include <array>
#include <cstdint>

#include "engine/classify/code_page_table.h"
#include "engine/document/doc_list.h"
#include "engine/runtime/engine_string.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct DocLine;
struct DocTable;
struct DocZone;
struct LineBlockList;
struct LineGroup;
struct FuzzyAverage;

inline constexpr int32_t kDocUnset = -2;      // of coordinates, fonts and counts
inline constexpr int32_t kNoConfidence = -1;  // of characters and words
inline constexpr int32_t kNoSkew = 3810;      // as a slope divisor
inline constexpr int kLastDocZone = 2500;
inline constexpr int kLastDocFont = 1000;

constexpr Rect kUnsetDocBox = {kDocUnset, kDocUnset, kDocUnset, kDocUnset};

struct DocChar {
  int16_t confidence = kNoConfidence;  // 0 to 1000
  uint8_t code = 0;                    // in the engine's code page; kUnrecognisedCode
  Rect box;                            // pixels; -1 when it has none
  bool is_hosts = false;               // the host has read it
};

// What is known of a word as a whole. It stands where the word begins: in its line, or in the white
// run before it.
struct DocWord {
  int32_t confidence = kNoConfidence;  // the lowest of its letters; 0 when they were not scored
  int32_t mark = 0;                    // above 0: recognition has marked the word
  Rect box;                            // pixels or tenths of a millimetre (Setting::kBoxesInPixels)
  int32_t baseline = 0;
};

// What a white run tells of tabs. Set by format analysis.
enum TabFlag : uint16_t {
  kNumberFollows = 0x1,
  kNullValueFollows = 0x2,
  kNumberPrecedes = 0x4,
  kNullValuePrecedes = 0x8,
  kLabelOrChannel = 0x10,
  kWideWhite = 0x20,
  kVeryWideWhite = 0x40,
  kRuleCrosses = 0x80,
  kTabChannel = 0x100,

  kValueFollows = kNumberFollows | kNullValueFollows,
  kValuePrecedes = kNumberPrecedes | kNullValuePrecedes,
};

// The space between two words of a line, with or without leader characters.
struct WhiteMarkup {
  bool HasLeader() const { return leader != 0; }

  WhiteMarkup* next = nullptr;
  WhiteMarkup* previous = nullptr;
  WhiteMarkup* next_tab = nullptr;  // chains DocLine::first_tab
  DocLine* line = nullptr;
  int32_t sequence = 0;  // lines and white runs of a page are numbered together
  int32_t start = kDocUnset;
  int32_t end = kDocUnset;
  int32_t leader_start = kDocUnset;
  int32_t leader_end = kDocUnset;
  Rect leader_box;
  uint8_t leader = 0;
  uint8_t second_leader = 0;
  uint16_t tab_flags = 0;  // TabFlag
  int32_t position = 0;    // of the character that follows
  DocWord word;            // that follows
};

// 'U' toggles underlining, 'H' is a soft hyphen, 'Q' marks an uncertain character; 'B' and 'S'
// toggle what recognition has set apart; 'i' carries text.
struct LineAttrEvent {
  LineAttrEvent* next = nullptr;
  LineAttrEvent* previous = nullptr;
  int32_t position = 0;
  char tag = 0;
  EngineString text;
};

struct FontChange {
  FontChange* next = nullptr;
  FontChange* previous = nullptr;
  int32_t font = 0;
  int32_t position = 0;
  DocLine* line = nullptr;  // that was open when the font changed
};

// A box at the start of a line that the lines beside it give way to, such as a large initial.
struct LineLeadBox {
  int32_t kind = 0;
  int32_t line_count = kDocUnset;  // that it spans
  Rect box;
};

enum DocLineFlag : uint32_t {
  kStartsWithNumber = 0x1,
  kStartsWithNullValue = 0x2,
  kLineInactive = 0x4,  // lies in a LineBlock of its zone, and only then
  kEvenlySpaced = 0x8,  // in a run of aligned lines
  kListItem = 0x10,     // stands for itself
  kApartLeft = 0x40,    // this and the next keep the line's extent out of the zone's
  kApartRight = 0x80,
  kHangingLabel = 0x100,  // its paragraph begins with a label that stands out
  kLineCentred = 0x200,
  kLineUnderlined = 0x400,
  kLineItalic = 0x800,
  kLineBold = 0x1000,
  kLineWritten = 0x2000,
  kObstacleLeft = 0x4000,
  kObstacleRight = 0x8000,
  kObstacleBelow = 0x10000,
  kObstacleAbove = 0x20000,
  kParagraphEnds = 0x40000,
  kLineInPhotograph = 0x80000,  // which shows it already
};

struct DocLine {
  bool IsDeleted() const { return first_position < 0; }
  bool IsActive() const { return !IsDeleted() && (flags & kLineInactive) == 0; }
  int32_t CharCount() const { return last_position - first_position + 1; }
  int32_t Across() const { return right - left; }

  DocLine* next = nullptr;
  DocLine* previous = nullptr;
  DocZone* zone = nullptr;
  DocList<WhiteMarkup> whites;
  DocList<LineAttrEvent> events;
  FontChange* first_font_change = nullptr;  // of the zone's, those of this line
  FontChange* last_font_change = nullptr;
  WhiteMarkup* first_tab = nullptr;    // the white runs that may be tabs
  WhiteMarkup* label_white = nullptr;  // ends the label that the line begins with

  int32_t number = 0;    // from 0, in its zone
  int32_t sequence = 0;  // see WhiteMarkup
  uint32_t flags = 0;    // DocLineFlag
  int32_t first_position = 0;
  int32_t last_position = -1;

  int32_t left = 0;
  int32_t right = 0;
  int32_t true_left = 0;  // stays when `left` becomes the indent beside an obstacle
  int32_t true_right = 0;
  int32_t baseline = 0;
  int32_t obstacle_height = 0;

  int32_t start_font = 0;
  int32_t main_font = kDocUnset;
  int32_t largest_font = kDocUnset;
  bool has_single_font = false;
  bool is_centred = false;     // while centred lines are sought
  uint32_t margins_taken = 0;  // while white channels are sought
  int32_t paragraph_id = 0;

  DocWord first_word;
  bool has_lead_box = false;
  LineLeadBox lead_box;
};

// Text zones and regions of headers and footers.
enum class DocZoneKind : int32_t {
  kText = 1,
  kCaption = 2,
  kSeparate = 3,
  kList = 4,
  kHeaderLeft = 5,
  kHeaderCentre = 6,
  kHeaderRight = 7,
  kFooterLeft = 8,
  kFooterCentre = 9,
  kFooterRight = 10,
};
constexpr bool IsBodyKind(DocZoneKind kind) {
  return kind == DocZoneKind::kText || kind == DocZoneKind::kList;
}
constexpr bool IsHeaderKind(DocZoneKind kind) {
  return kind >= DocZoneKind::kHeaderLeft && kind <= DocZoneKind::kHeaderRight;
}
constexpr bool IsFooterKind(DocZoneKind kind) {
  return kind >= DocZoneKind::kFooterLeft && kind <= DocZoneKind::kFooterRight;
}

enum DocZoneState : uint32_t {
  kZoneChanged = 0x1,
  kZoneAnalysed = 0x2,  // format analysis leaves it alone from then on
  kZoneSplit = 0x4,
  kZoneObstacleLeft = 0x8,
  kZoneObstacleRight = 0x10,
  kZoneObstacleInside = 0x20,
  kZoneNumbered = 0x80,
};

enum DocLayoutFlag : uint32_t {
  kGroupStart = 0x1,    // the first zone of a group with common columns
  kRuledColumns = 0x2,  // rule lines part the columns of its group
  kTableCell = 0x4,     // has a DocTable
  kTableZone = 0x10,
  kContinuedBelow = 0x100,  // by the next zone of its column
  kListZone = 0x200,
  kCaptionAbove = 0x400,     // its picture
  kEvenColumns = 0x800,      // the columns of its group begin and end at common rows
  kOrderlyColumns = 0x1000,  // the same, more strictly
  kAtRightEdge = 0x4000,     // of the page, and narrow
  kFlowsOn = 0x10000,        // its text goes on in the next column
};

struct DocSpan {
  int32_t start = 0;
  int32_t end = 0;
};

// How the lines of a zone run, as far as format analysis has found out.
enum class ZoneText : int32_t {
  kUnset = kDocUnset,
  kFlush = 1,  // right edges agree
  kRagged = 2,
  kCentred = 3,
  kItems = 4,  // lines that stand for themselves
};

struct DocZone {
  bool HasLayoutFlags(uint32_t mask) const { return (layout_flags & mask) != 0; }

  DocZone* next = nullptr;
  DocZone* previous = nullptr;
  int32_t id = kDocUnset;  // 1 to kLastDocZone
  int32_t order = 0;       // in the output, or in its compound zone
  EngineString name;       // this and the marks: at most 59 bytes
  EngineString begin_mark;
  EngineString end_mark;
  int32_t code_page = kWesternCodePage;
  EngineVector<int32_t> languages;  // at most 89

  EngineVector<DocChar> characters;
  DocList<DocLine> lines;
  DocList<FontChange> font_changes;
  int32_t font = 0;          // the zone begins with it
  int32_t current_font = 0;  // while lines come in

  Rect box = kUnsetDocBox;       // as it was given
  Rect text_box = kUnsetDocBox;  // around its lines
  int32_t line_left = kDocUnset;
  int32_t line_right = kDocUnset;
  int32_t group_top = 0;
  int32_t group_bottom = 0;
  Rect borders = {0, 0, 0, 0};  // 1 where the border of a table cell is drawn
  bool is_marked = false;       // read as white on black; framed in the page text, never joined

  uint32_t state = 0;         // DocZoneState
  uint32_t layout_flags = 0;  // DocLayoutFlag
  DocZoneKind kind = DocZoneKind::kText;
  DocTable* table = nullptr;
  int32_t table_id = kDocUnset;
  int32_t column_count = 0;  // of its group
  int32_t column_number = kDocUnset;
  int32_t column_index = kDocUnset;  // in its group's columns, or its table's
  EngineVector<DocSpan> columns;     // empty, or column_count of them, on a group's first zone
  int32_t cell_zone = kDocUnset;     // the picture in a table cell, negative for none
  int32_t first_column = kDocUnset;  // this and the next three: of a table cell
  int32_t last_column = kDocUnset;
  int32_t first_row = kDocUnset;
  int32_t last_row = kDocUnset;
  int32_t alignment = 0;           // of a table cell's text: 0 left, 2 in the middle, 3 right
  int32_t vertical_alignment = 0;  // 0 at the top, 2 in the middle

  LineGroup* groups = nullptr;
  LineBlockList* blocks = nullptr;

  // Set while the zone is analysed.
  ZoneText text_kind = ZoneText::kUnset;
  FuzzyAverage* dominant_left = nullptr;  // this and the next two: of most paragraphs
  FuzzyAverage* dominant_right = nullptr;
  FuzzyAverage* dominant_spacing = nullptr;
  int32_t paragraph_indent = kDocUnset;  // see ParagraphIndent
};

// Recognised tables, and those that layout analysis has found. Column i reaches from boundary i to
// boundary i + 1.
struct DocTable {
  int ColumnCount() const { return static_cast<int>(columns.size()) - 1; }
  int RowCount() const { return static_cast<int>(rows.size()) - 1; }

  DocTable* next = nullptr;
  DocTable* previous = nullptr;
  int32_t id = kDocUnset;  // that of its zone
  Rect box = {0, 0, 0, 0};
  EngineVector<int32_t> columns = EngineVector<int32_t>(1);
  EngineVector<int32_t> rows = EngineVector<int32_t>(1);
  uint32_t flags = 8;
  int32_t reference_count = 0;
};

// A zone without text: a picture.
struct DocExtraZone {
  DocExtraZone* next = nullptr;
  DocExtraZone* previous = nullptr;
  int32_t id = 0;
  int32_t order = 0;
  int32_t picture_compression = 0;
  EngineString name;
  Rect box;
  Rect working_box;                    // of layout analysis and the writers
  const DocLine* next_line = nullptr;  // that it stands above; null: it's outside of all text zones
};

enum class DocRuleStyle : int32_t { kSingle = 1, kDouble = 2, kTriple = 3 };

struct DocRuleLine {
  DocRuleLine* next = nullptr;
  DocRuleLine* previous = nullptr;
  int32_t number = 0;
  bool is_image_rule = false;  // found in the image, not drawn by a zone
  bool is_horizontal = true;
  bool is_in_text_zone = false;  // writers don't draw it
  DocRuleStyle style = DocRuleStyle::kSingle;
  int32_t centre_x = 0;
  int32_t centre_y = 0;
  int32_t length = 0;
  int32_t thickness = 0;
  int32_t second_width = 0;
};

enum DocPageFlag : uint32_t {
  kLayoutMatters = 0x4,  // Setting::kDocumentLayout was on
  kPageFinalised = 0x8,
};

// What finalisation finds out about the page as a whole.
struct DocPageExtents {
  Rect text;
  int32_t content_left = 0;
  int32_t content_right = 0;
  int32_t zones_top = 0;
  int32_t zones_bottom = 0;
  Rect pictures;  // all -1 without any
  int32_t body_top = 0;
  int32_t body_bottom = 0;
  int32_t header_top = 0;
  int32_t footer_bottom = 0;
};

struct DocPage {
  bool IsStarted() const { return orientation != 0; }

  int32_t number = 0;
  char orientation = 0;    // 'P' or 'L', 0 before the page starts
  int32_t sheet_code = 1;  // 2: written as 'F'
  int32_t rotation = 0;
  int32_t applied_skew = 0;  // that coordinates have been corrected for
  int32_t x_resolution = 0;
  int32_t y_resolution = 0;
  bool is_recognised = false;  // else it was loaded as page text
  int32_t skew = kNoSkew;
  Rect box = {0, 0, 0, 0};
  // The page's paper, where the resolution was chosen for its letters: 0.5 is half as wide and high
  // as the lengths of this document say.
  double size_on_paper = 1;

  DocList<DocZone> zones;  // in the order of output
  DocList<DocExtraZone> extra_zones;
  DocList<DocRuleLine> rule_lines;
  DocList<DocTable> tables;

  // By code: what it stands for here, where that isn't what the code page says; 0 for all others.
  std::array<char16_t, 256> other_letters = {};

  int32_t last_local_id = 0;  // of page-local paragraph records, counted downwards
  uint32_t flags = 0;         // DocPageFlag
  bool are_lines_relative = false;
  bool ends_with_paragraph = false;  // else its last paragraph may run on
  DocPageExtents extents;
};

enum class DocFontStyle : int32_t {
  kUnset = kDocUnset,
  kRoman = 1,
  kBold = 2,
  kItalic = 3,
  kBoldItalic = 4,
};

enum class DocFontFaceClass : int32_t { kUnset = kDocUnset, kS = 1, kT = 2, kSerif = 3, kR = 4 };

struct DocFont {
  static constexpr int32_t kUnsetWidth = -3;
  static constexpr int32_t kProportional = -4;  // as a pitch

  bool IsSet() const { return char_width != kUnsetWidth; }

  std::array<char, 24> name = {};
  int32_t char_width = kUnsetWidth;  // micrometres; 2540 is 10 characters per inch
  int32_t line_height = kDocUnset;   // tenths of a millimetre, derived from the point size
  std::array<int32_t, 3> heights = {kDocUnset, kDocUnset, kDocUnset};  // micrometres
  int32_t pitch = kDocUnset;                                           // characters per inch
  DocFontStyle style = DocFontStyle::kUnset;
  DocFontFaceClass face_class = DocFontFaceClass::kUnset;
  bool is_defined = false;       // by the document
  bool is_used_on_page = false;  // set by the writers
  int32_t point_size = 0;
  int32_t width_percent = 0;  // of the face's normal width
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_DOCUMENT_RECORDS_H_
