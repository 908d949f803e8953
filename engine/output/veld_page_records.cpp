#include "engine/output/veld_page_records.h"

#include "engine/document/document_queries.h"
#include "engine/output/veld_records.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

char ZoneLetter(const DocZone& zone) {
  if (zone.HasLayoutFlags(kTableZone)) return 'T';
  return zone.HasLayoutFlags(kTableCell) ? 'c' : 'C';
}

char StyleLetter(DocFontStyle style) {
  switch (style) {
    case DocFontStyle::kBold:
      return 'B';
    case DocFontStyle::kItalic:
      return 'I';
    case DocFontStyle::kBoldItalic:
      return 'T';
    default:
      return 'R';
  }
}

char FaceLetter(DocFontFaceClass face) {
  switch (face) {
    case DocFontFaceClass::kT:
      return 't';
    case DocFontFaceClass::kSerif:
      return 'q';
    case DocFontFaceClass::kR:
      return 'r';
    default:
      return 's';
  }
}

char RuleLetter(DocRuleStyle style) {
  if (style == DocRuleStyle::kDouble) return 'd';
  return style == DocRuleStyle::kTriple ? 't' : 's';
}

}  // namespace

void VeldHeaderRecords(const PageDocument& document, char variant) {
  VeldRecordOnNewLine('a', {"VELD.12.0", variant, kEngineVersion});
  VeldRecordOnNewLine('d', {document.has_name ? document.name.c_str() : ""});
}

void VeldPageRecord(const DocPage& page, int number, bool has_layout) {
  const Rect& box = page.box;
  VeldRecordOnNewLine(
      'p', {number, page.orientation, has_layout ? 1 : 0, page.sheet_code == 2 ? 'F' : 'S',
            page.rotation, page.applied_skew, page.x_resolution, page.y_resolution, box.left,
            box.top, box.right, box.bottom, SettingGet(Setting::kPlainLayout) == 1 ? 1 : 0,
            SettingGet(Setting::kKeepZoneLayout) == 1 ? 1 : 0,
            SettingGet(Setting::kBoxesInPixels) == 1 ? 2 : 1});
}

void VeldZoneRecord(const DocPage& page, DocZone& zone, int32_t order) {
  Rect& text = zone.text_box;
  if (text.left == kDocUnset) text.left = page.extents.text.left;
  if (text.right == kDocUnset) text.right = page.extents.text.right;
  const Rect& box = zone.box;
  const Rect& borders = zone.borders;
  VeldRecordOnNewLine(
      't', {zone.id, order == kOwnOrder ? zone.order : order, VeldPlace(text.top), text.Down(),
            ZoneLetter(zone), zone.begin_mark.c_str(), zone.end_mark.c_str(), zone.name.c_str(),
            box.top, box.left, box.right, box.bottom, borders.top, borders.left, borders.bottom,
            borders.right, zone.is_marked ? 1 : 0});
}

void VeldExtraZoneRecord(const DocPage& page, std::span<const OutputZone> selection) {
  const auto write = [](const DocExtraZone& zone, int32_t order) {
    const Rect& box = zone.box;
    const Rect& working_box = zone.working_box;
    VeldRecordOnNewLine('x', {zone.id, order, zone.picture_compression, box.left, box.top,
                              box.right, box.bottom, zone.name.c_str(), working_box.left,
                              working_box.top, working_box.right, working_box.bottom});
  };
  if (selection.empty()) {
    for (const DocExtraZone& zone : page.extra_zones) write(zone, zone.order);
    return;
  }
  for (size_t i = 0; i < selection.size(); ++i) {
    if (selection[i].selected != kExtraSelected) continue;
    const DocExtraZone* const zone = DocExtraZoneById(page, selection[i].zone);
    if (zone == nullptr) return;
    write(*zone, static_cast<int32_t>(i));
  }
}

void VeldRuleRecords(const DocPage& page) {
  for (const DocRuleLine& rule : page.rule_lines) {
    VeldRecordOnNewLine('r',
                        {rule.centre_x, rule.centre_y, rule.is_horizontal ? 'H' : 'V', rule.length,
                         RuleLetter(rule.style), rule.thickness, rule.second_width, rule.number,
                         rule.is_image_rule ? 'I' : 'R', rule.is_in_text_zone ? 1 : 0});
  }
}

void VeldFontRecords(const PageDocument& document) {
  constexpr int32_t kDefaultWidth = 2540;
  for (int32_t i = 0; i <= kLastDocFont; ++i) {
    const DocFont& font = document.fonts[static_cast<size_t>(i)];
    if (i != 0 && !font.is_defined) continue;
    const int32_t width = i == 0 && !font.IsSet() ? kDefaultWidth : font.char_width;
    VeldRecordOnNewLine(
        'f', {i, font.name.data(), StyleLetter(font.style), FaceLetter(font.face_class), width,
              font.pitch == DocFont::kProportional ? 'V' : 'F', font.heights[0] / 100,
              font.heights[1] / 100, font.heights[2] / 100, font.point_size, font.width_percent});
  }
}

void VeldLanguageRecord(const DocZone& zone) {
  EngineVector<VeldField> fields = {zone.code_page};
  fields.insert(fields.end(), zone.languages.begin(), zone.languages.end());
  if (zone.languages.empty()) fields.push_back(0);
  VeldRecordWrite('O', fields);
}

}  // namespace dorvane
