/*
 * Serves layout analysis from the zone table of the current page and stores its results there.
 * Zone ids are zone numbers throughout. Boxes and lengths are converted between the pixels of the
 * zone table and units of 1/254 inch on the way through, while kinds, flags and columns are kept
 * in the ZoneLayout of a zone, and type and output order as zone properties. OutputOrderEnd has to
 * follow the last OutputOrderAppend, because it places pictures and rules after the highest number
 * given.
 */
#include "engine/layout/zone_table_backend.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "engine/document/page_tokens.h"
#include "engine/fragments/fragment.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/runtime/settings.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// One unit is a tenth of a millimetre.
constexpr int32_t kUnitsPerInch = 254;

// Shared by all LaZoneTable objects. While it is null, ZoneTrialRecognize has no result.
LaTrialFunction g_trial = nullptr;

// Half the divisor is added to round to the nearest unit: 100 pixels at 300 dpi are 85 units.
// Above 254 dpi a unit is coarser than a pixel, so a value may not survive the way back: 101
// pixels become 86 units and then 102 pixels. The dpi must not be 0.
int32_t ToUnits(int32_t pixels, int32_t dpi) {
  return (pixels * kUnitsPerInch + dpi / 2) / dpi;
}
int32_t ToPixels(int32_t units, int32_t dpi) {
  return static_cast<int32_t>((int64_t{units} * dpi + kUnitsPerInch / 2) / kUnitsPerInch);
}

Rect ToUnits(const Rect& box) {
  // The two axes may differ in resolution, so each coordinate is scaled by its own.
  const PageRecord& page = CurrentPage();
  return {ToUnits(box.left, page.x_resolution), ToUnits(box.top, page.y_resolution),
          ToUnits(box.right, page.x_resolution), ToUnits(box.bottom, page.y_resolution)};
}
Rect ToPixels(const Rect& box) {
  const PageRecord& page = CurrentPage();
  return {ToPixels(box.left, page.x_resolution), ToPixels(box.top, page.y_resolution),
          ToPixels(box.right, page.x_resolution), ToPixels(box.bottom, page.y_resolution)};
}

// A zone as the zone table counts it.
int Number(uint32_t zone) {
  return static_cast<int>(zone);
}

bool IsRuleZone(ZoneType type) {
  return type == ZoneType::kVerticalRule || type == ZoneType::kHorizontalRule;
}

// The type of a plain zone that gets this kind.
ZoneType TypeOf(DocZoneKind kind, const ZoneLayout& layout, ZoneType before) {
  switch (kind) {
    case DocZoneKind::kCaption:
      // Captions take one of two types by their column number: 1 gives kEdgeText, 2 and above give
      // kCaption.
      return layout.column_number < 2 ? ZoneType::kEdgeText : ZoneType::kCaption;
    case DocZoneKind::kSeparate:
      return ZoneType::kSeparate;
    case DocZoneKind::kList:
      return ZoneType::kList;
    default:
      if (IsHeaderKind(kind)) return ZoneType::kHeader;
      // Kinds without a type of their own, such as plain text, leave the type as it was.
      return IsFooterKind(kind) ? ZoneType::kFooter : before;
  }
}

void AddRules(const EngineVector<RuleLine>& rules, bool horizontal, EngineVector<LaRuleLine>& lines,
              uint32_t& id) {
  const PageRecord& page = CurrentPage();
  for (const RuleLine& rule : rules) {
    // Counted before the test below, so a skipped rule still uses up its number and the ids match
    // places in the full rule lists.
    ++id;
    if (RuleLineInTextZone(rule, horizontal)) continue;
    lines.push_back({.id = id,
                     .horizontal = horizontal,
                     .centre_x = ToUnits((rule.x0 + rule.x1) / 2, page.x_resolution),
                     .centre_y = ToUnits((rule.y0 + rule.y1) / 2, page.y_resolution),
                     .length = horizontal ? ToUnits(rule.x1 - rule.x0, page.x_resolution)
                                          : ToUnits(rule.y1 - rule.y0, page.y_resolution)});
  }
}

// The words of a zone, in pixels.
EngineVector<LaWord> FindWords(int zone) {
  EngineVector<LaWord> words;
  int32_t number = 0;
  // Walks the fragments of a line and its word starts side by side. The word starts are iterators
  // into the same list and must come in its order, or a start that was passed over would block the
  // later ones.
  for (const LineRecord& line : BuildZoneLines(zone)) {
    // Counts from 1, and a line that yields no word still takes a number.
    ++number;
    auto start = line.word_starts.begin();
    Rect box;
    const auto finish = [&] {
      // The box is still empty when the first word starts, so nothing is added then.
      if (!box.IsEmpty()) words.push_back({number, box});
      box = {};
    };
    for (auto fragment = line.main.begin(); fragment != line.main.end(); ++fragment) {
      if (start != line.word_starts.end() && *start == fragment) {
        finish();
        ++start;
      }
      BoxUnion(box, (*fragment)->box);
    }
    // No word start follows the last word, so the end of the line has to close it.
    finish();
  }
  return words;
}

// Whether two marks or more, and at least half of them, are as high as one another and stand on one
// row.
bool IsLetterRow(const LineRecord& line) {
  // A twenty-fifth of an inch: 12 pixels at 300 dpi. Smaller marks can't found a row, though they
  // count in its total.
  const int32_t lowest_letter = CurrentPage().y_resolution / 25;
  return std::ranges::any_of(line.main, [&](const SmartFragmentPointer& letter) {
    // A tenth of the height, but at least one pixel: marks 30 high may differ by 3.
    const int32_t height = letter->box.Height(), play = std::max(1, height / 10);
    const auto alike = std::ranges::count_if(line.main, [&](const SmartFragmentPointer& other) {
      return std::abs(other->box.Height() - height) <= play &&
             std::abs(other->box.bottom - letter->box.bottom) <= play;
    });
    // The count includes the letter itself, so 2 means one companion. Three alike are enough among
    // six marks, but not among seven.
    return height >= lowest_letter && alike >= 2 && 2 * alike >= std::ssize(line.main);
  });
}

}  // namespace

void SetLaTrial(LaTrialFunction trial) {
  g_trial = trial;
}

LaZoneTable::LaZoneTable() {
  ZoneLayoutsOfPage();
}

Rect LaZoneTable::PageBox() {
  const PageRecord& page = CurrentPage();
  return ToUnits(Rect{0, 0, page.width, page.height});
}

EngineVector<LaZone> LaZoneTable::Zones() {
  EngineVector<LaZone> zones;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    const ZoneType type = ZoneGetType(zone);
    // Rules reach the analysis through RuleLines instead. Table cells are not handed out as zones
    // here.
    if (IsRuleZone(type) || type == ZoneType::kTableCell) continue;
    // Only separate and list types are passed on; anything else starts as text.
    DocZoneKind kind = DocZoneKind::kText;
    if (type == ZoneType::kSeparate) kind = DocZoneKind::kSeparate;
    if (type == ZoneType::kList) kind = DocZoneKind::kList;
    zones.push_back({.id = static_cast<uint32_t>(zone), .kind = kind});
  }
  return zones;
}

EngineVector<LaPicture> LaZoneTable::Pictures() {
  EngineVector<LaPicture> pictures;
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    pictures.push_back({static_cast<uint32_t>(zone), ToUnits(ZoneGetBox(zone))});
  }
  return pictures;
}

EngineVector<LaRuleLine> LaZoneTable::RuleLines() {
  EngineVector<LaRuleLine> lines;
  // One counter runs through both calls, so the vertical rules continue after the horizontal ones:
  // with three horizontal rules the first vertical one is 4.
  uint32_t id = 0;
  AddRules(RuleLinesHorizontal(), true, lines, id);
  AddRules(RuleLinesVertical(), false, lines, id);
  return lines;
}

Rect LaZoneTable::ZoneBox(uint32_t zone) {
  const Rect box = ZoneGetBox(Number(zone));
  return box.IsEmpty() ? box : ToUnits(box);
}

LaZoneText LaZoneTable::ZoneText(uint32_t zone) {
  LaZoneText text;
  // Without image statistics the caller gets the defaults of LaZoneText.
  if (const ZoneImageStats* stats = ZoneImageStatsOf(Number(zone))) {
    text.text_height = ToUnits(stats->line_height, CurrentPage().y_resolution);
    text.style_b = stats->texture_ratio >= 41 && stats->texture_score >= 50;
    // Handed on as measured, unlike the height, which is converted. The analysis compares it only
    // after dividing by the text size.
    text.stroke = stats->stroke_width;
  }
  return text;
}

int32_t LaZoneTable::ZoneLineCount(uint32_t zone) {
  const ZoneImageStats* stats = ZoneImageStatsOf(Number(zone));
  // At least 1, because the line count serves as a weight and is divided by when attributes are
  // averaged.
  return stats == nullptr ? 1 : std::max(stats->line_count, 1);
}

DocZoneKind LaZoneTable::ZoneKind(uint32_t zone) {
  ZoneLayout& layout = ZoneLayoutOf(Number(zone));
  const ZoneType type = ZoneGetType(Number(zone));
  // Reading also updates the stored kind: a list or separate type in the zone table overrides what
  // the layout held.
  if (type == ZoneType::kList) layout.kind = DocZoneKind::kList;
  if (type == ZoneType::kSeparate) layout.kind = DocZoneKind::kSeparate;
  return layout.kind;
}

int32_t LaZoneTable::ZoneColumnNumber(uint32_t zone) {
  return ZoneLayoutOf(Number(zone)).column_number;
}

bool LaZoneTable::ZoneMark(uint32_t zone) {
  return ZoneGetInt(Number(zone), ZoneProperty::kInversion) ==
         static_cast<int>(ZoneInversion::kWhiteOnBlack);
}

bool LaZoneTable::ZoneFlag(uint32_t zone, DocLayoutFlag flag) {
  ZoneLayout& layout = ZoneLayoutOf(Number(zone));
  // For a compound zone the question itself sets the flag, and it stays set in the layout.
  if (flag == kTableZone && ZoneTypeIsCompound(Number(zone))) layout.layout_flags |= kTableZone;
  return (layout.layout_flags & flag) != 0;
}

EngineVector<LaWord> LaZoneTable::ZoneWords(uint32_t zone) {
  EngineVector<LaWord> words = FindWords(Number(zone));
  for (LaWord& word : words) word.box = ToUnits(word.box);
  return words;
}

bool LaZoneTable::ZoneHasLetterRow(uint32_t zone) {
  // One picture anywhere on the page is enough to answer no, since the row might belong to it. The
  // lines are then not even built.
  const bool may_be_of_picture = ZoneClassCount(ZoneClass::kPicture) > 0;
  return !may_be_of_picture && std::ranges::any_of(BuildZoneLines(Number(zone)), IsLetterRow);
}

std::optional<LaTrial> LaZoneTable::ZoneTrialRecognize(uint32_t zone, int32_t certain_characters) {
  LaTrial trial;
  // A trial function that reports failure and one that was never set look the same to the caller.
  if (g_trial == nullptr || !g_trial(Number(zone), certain_characters, trial)) return std::nullopt;
  return trial;
}

bool LaZoneTable::ZoneJoin(uint32_t zone, uint32_t other) {
  const int a = Number(zone), b = Number(other);
  // Compound zones are never joined, nor are zones of different inversion.
  if (ZoneTypeIsCompound(a) || ZoneTypeIsCompound(b) ||
      ZoneGetInt(a, ZoneProperty::kInversion) != ZoneGetInt(b, ZoneProperty::kInversion)) {
    return false;
  }
  const ZoneType type = ZoneGetType(a), other_type = ZoneGetType(b);
  const bool one_is_list =
      type != other_type && (type == ZoneType::kList || other_type == ZoneType::kList);
  if (one_is_list && SettingGet(Setting::kKeepListZones) == 1) return false;
  // Taken before the merge, like the types above, because b may be gone afterwards.
  const DocZoneKind other_kind = ZoneLayoutOf(b).kind;
  if (ZonesMergePair(a, b) <= 0) return false;
  // Needed only when a is the list. If b was the list, a already has the type of text and keeps
  // it.
  if (one_is_list && type == ZoneType::kList) {  // a list joined with text is text
    ZoneSetInt(a, ZoneProperty::kType, other_type);
    ZoneLayoutOf(a).kind = other_kind;
  }
  return true;
}

bool LaZoneTable::ZoneListMerge(std::span<const uint32_t> zones) {
  const EngineVector<int> numbers(zones.begin(), zones.end());
  return ZonesMerge(numbers, {.takes_rules = true, .must_be_connected = true}) >= 0;
}

void LaZoneTable::ZoneReclassify(uint32_t zone) {
  // Class and type change in one update. As a blank, the zone no longer turns up in the walks over
  // text zones, so it gets no place in the output order.
  ZoneUpdate(Number(zone), {{ZoneProperty::kClass, ZoneClass::kBlank},
                            {ZoneProperty::kType, ZoneType::kPictureGap}});
}

void LaZoneTable::SetPictureBox(uint32_t picture, const Rect& box) {
  // The box arrives in units and has to be turned back into pixels for the zone table.
  ZoneReshapeAvoidingOthers(Number(picture), ToPixels(box));
}

void LaZoneTable::OutputOrderAppend(uint32_t zone) {
  // Zones are numbered in the order of the calls, so the caller's sequence is the reading order.
  // Appending a zone twice leaves it with the later number.
  ZoneSetInt(Number(zone), ZoneProperty::kOutputOrder, next_order_);
  ++next_order_;
}

void LaZoneTable::OutputOrderEnd() {
  // Looks for the highest number among the text zones, then numbers the pictures and lastly the
  // rules from there. If it is 5, two pictures get 6 and 7 and a rule gets 8.
  int32_t order = 0;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    order = std::max(order, ZoneGetInt(zone, ZoneProperty::kOutputOrder));
  }
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    ZoneSetInt(zone, ZoneProperty::kOutputOrder, ++order);
  }
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    // Rules belong to the text class but are not among the zones given to the analysis, so they
    // get their places here.
    if (IsRuleZone(ZoneGetType(zone))) ZoneSetInt(zone, ZoneProperty::kOutputOrder, ++order);
  }
}

void LaZoneTable::SetZoneKind(uint32_t zone, DocZoneKind kind) {
  const int number = Number(zone);
  ZoneLayout& layout = ZoneLayoutOf(number);
  // The kind is stored for any zone, but the type below changes only for plain ones: table cells
  // and compound zones would otherwise lose the type that marks them as such.
  layout.kind = kind;
  const ZoneType type = ZoneGetType(number);
  if (type == ZoneType::kTableCell) {
    layout.layout_flags |= kTableCell;
    return;
  }
  if (ZoneTypeIsCompound(number)) return;
  const ZoneType new_type = TypeOf(kind, layout, type);
  if (new_type != type) ZoneSetInt(number, ZoneProperty::kType, new_type);
}

void LaZoneTable::SetZoneFlag(uint32_t zone, DocLayoutFlag flag, bool value) {
  ZoneLayout& layout = ZoneLayoutOf(Number(zone));
  // Changes just this flag and leaves the others alone.
  layout.layout_flags = value ? layout.layout_flags | flag : layout.layout_flags & ~flag;
}

void LaZoneTable::SetZoneColumnNumber(uint32_t zone, int32_t number) {
  // For captions this is the id of the picture, which ReadKind gets back through ZoneColumnNumber.
  ZoneLayoutOf(Number(zone)).column_number = number;
}

void LaZoneTable::SetZoneColumnIndex(uint32_t zone, int32_t index) {
  ZoneLayoutOf(Number(zone)).column_index = index;
}

void LaZoneTable::SetZoneCell(const LACellRgn& cell) {
  // A cell may span several columns and rows, so the first and last of each are stored.
  ZoneLayout& layout = ZoneLayoutOf(Number(cell.id));
  layout.first_column = cell.first_column;
  layout.last_column = cell.last_column;
  layout.first_row = cell.first_row;
  layout.last_row = cell.last_row;
}

}  // namespace dorvane
