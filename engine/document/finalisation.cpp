// The order of the steps matters: places are corrected while lines still stand in page coordinates,
// and fonts are in order before anything is measured in them.
#include "engine/document/finalisation.h"

#include <algorithm>
#include <cassert>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/font_passes.h"
#include "engine/document/format_analysis.h"
#include "engine/document/page_document.h"
#include "engine/document/paragraph_votes.h"
#include "engine/document/word_space_pass.h"
#include "engine/document/zone_metrics.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

bool IsClosed() {
  return StateHasAny(EngineState::kOutputCloseRequested);
}

// ---- Skew ----

// Recognition has followed skewed lines, but everything else still stands where it was on the
// image. It moves sideways, the more the lower it stands.
class Shear {
 public:
  // What is left when a part of the skew has been corrected before.
  Shear(int32_t skew, int32_t applied) {
    const int32_t rest = skew > 0 ? kNoSkew - skew : -kNoSkew - skew;
    const int32_t divisor = skew + LinearInterpolate(applied, 0, skew, rest);
    if (divisor > -kNoSkew && divisor < kNoSkew) divisor_ = divisor;
  }

  bool IsNeeded() const { return divisor_ != 0; }
  void Move(int32_t& x, int32_t y) const {
    if (IsNeeded()) x += (y + (divisor_ >> 1)) / divisor_;
    x = std::max(x, 0);
  }
  void Move(Rect& box, int32_t y) const {
    Move(box.left, y);
    Move(box.right, y);
  }

 private:
  int32_t divisor_ = 0;
};

void DocTableShear(const Shear& shear, DocTable& table) {
  const int32_t y = table.box.top + table.box.Down() / 2;
  shear.Move(table.box, y);
  for (int32_t& column : table.columns) shear.Move(column, y);
}

void ExtraZoneShear(const Shear& shear, DocExtraZone& zone) {
  const int32_t y = zone.box.top + zone.box.Down() / 2;
  shear.Move(zone.box, y);
  shear.Move(zone.working_box, y);
}

void PageZoneRescale(DocPage& page) {
  const Shear shear(page.skew, page.applied_skew);
  shear.Move(page.box.left, page.box.top);
  shear.Move(page.box.right, page.box.bottom);
  DocZoneGroupSpans(page);
  for (DocTable& table : page.tables) DocTableShear(shear, table);
  for (DocRuleLine& rule : page.rule_lines) shear.Move(rule.centre_x, rule.centre_y);
  for (DocExtraZone& zone : page.extra_zones) ExtraZoneShear(shear, zone);
  if (shear.IsNeeded()) page.applied_skew = page.skew;
}

// ---- Zones ----

// Page text may bring zones without text. Fields of a form are wanted all the same.
void DropEmptyZones(DocPage& page) {
  const bool keeps_fields = SettingGet(Setting::kFormFields) == 1;
  for (DocZone *zone = page.zones.first, *next; zone != nullptr; zone = next) {
    next = zone->next;
    if (!zone->characters.empty()) continue;
    zone->lines.Clear(DocLineFree);
    zone->font_changes.Clear(FontChangeFree);
    if (keeps_fields || zone->HasLayoutFlags(kTableCell | kTableZone)) continue;
    page.zones.Remove(zone);
    DocZoneFree(zone);
  }
}

void ForgetTabs(DocPage& page) {
  for (const DocZone& zone : page.zones) {
    for (DocLine& line : zone.lines) {
      for (WhiteMarkup& white : line.whites) white.next_tab = nullptr;
      line.first_tab = nullptr;
    }
  }
}

// Whatever is found out about lines, their text stays.
[[maybe_unused]] int64_t CharacterCount(const DocPage& page) {
  int64_t count = 0;
  for (const DocZone& zone : page.zones) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      count += line->CharCount();
    }
  }
  return count;
}

// False when the output was closed meanwhile.
bool AnalyseZones(DocPage& page) {
  const DocZone* previous = nullptr;
  for (DocZone& zone : page.zones) {
    if ((zone.state & kZoneAnalysed) != 0) continue;
    ZoneFormatAnalysis(zone, previous);
    if (IsClosed()) return false;
    ZoneBlockAnalysis(zone);
    if (IsClosed()) return false;
    RelationsCommit(zone);
    if (IsClosed()) return false;
    zone.state |= kZoneAnalysed;
    previous = &zone;
    for (const LineGroup* group = zone.groups; group != nullptr; group = group->next) {
      group->members->line->flags |= kParagraphEnds;
    }
  }
  return true;
}

// ---- The page's end ----

// A paragraph that reaches down to the foot of the page may go on on the next one.
bool MayRunOn(const DocPage& page, const LineGroupMember& paragraph) {
  constexpr int32_t kWideFoot = 762, kNarrowFoot = 508;
  const int32_t foot = page.box.bottom - page.extents.text.bottom;
  return foot <= kWideFoot && (foot <= kNarrowFoot || MemberVote(paragraph) == kNewParagraph);
}

void DecidePageEnd(PageDocument& document) {
  DocPage& page = document.page;
  page.ends_with_paragraph = true;
  const DocZone& zone = *page.zones.last;
  LineGroupMember* paragraph = nullptr;
  for (LineGroup* group = zone.groups; group != nullptr; group = group->next) {
    paragraph = group->members;
    paragraph->line->paragraph_id = paragraph->paragraph->id;
  }
  if (paragraph == nullptr) return;
  const bool has_blocks = zone.blocks != nullptr && !zone.blocks->blocks.empty();
  const DocLine* block_end = has_blocks ? zone.blocks->blocks.back()->last_line : nullptr;
  if (block_end != nullptr && block_end->number > paragraph->line->number) {
    document.primary_font = block_end->main_font;
    return;
  }
  document.primary_font = paragraph->line->main_font;
  if (paragraph->paragraph->kind != ParagraphKind::kNormal) return;
  page.ends_with_paragraph = !MayRunOn(page, *paragraph);
  if (page.ends_with_paragraph) paragraph->runs_on = false;
}

}  // namespace

void FinalizePageDocument(Finalisation purpose) {
  PageDocument& document = CurrentDocument();
  DocPage& page = document.page;
  TraceStep(TraceStepCode::kWorkUnit);
  if (IsClosed() || !page.IsStarted()) return;
  page.ends_with_paragraph = true;
  if (page.zones.IsEmpty()) return;
  if (SettingGet(Setting::kDocumentLayout) == 1) page.flags |= kLayoutMatters;
  page.flags |= kPageFinalised;

  if (purpose == Finalisation::kAnalysis) PageZoneRescale(page);
  if (page.is_recognised) ZoneFontRelationsPass(page);
  for (DocZone& zone : page.zones) ZoneLineAttributes(zone);
  if (!page.is_recognised) DropEmptyZones(page);
  ForgetTabs(page);
  // Lines that stand in their zones already have been through the rest.
  if (!page.are_lines_relative) {
    if (page.is_recognised) PageWordSpacePass(page);
    if (page.zones.IsEmpty()) return;
    DocZoneMetricsFromLines(page, true);
  }
  if (purpose == Finalisation::kOutput) return;
  [[maybe_unused]] const int64_t characters = CharacterCount(page);
  if (!page.are_lines_relative) DocZonesFinalizeMetrics(document);
  if (page.zones.IsEmpty() || !AnalyseZones(page)) return;
  assert(CharacterCount(page) == characters);
  TraceStep(TraceStepCode::kWorkUnit);
  if (!IsClosed()) DecidePageEnd(document);
}

}  // namespace dorvane
