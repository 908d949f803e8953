/*
 * Writes the content of one page in layers: rule lines and table frames first, then the text of
 * each zone. PdfPageWriter picks the look from the settings and hands the document to a Writer,
 * which opens one text object around all zones and leaves the lines to PdfLineWriter. Boxes
 * interrupt that text object, and render mode and fill colour carry over from zone to zone, so the
 * order of the calls matters.
 */
#include "engine/output/pdf_page_writer.h"

#include <algorithm>

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/output/pdf_document.h"
#include "engine/output/pdf_emitters.h"
#include "engine/output/pdf_line_writer.h"
#include "engine/output/text_runs.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

void WriteRule(const DocRuleLine& rule, int32_t page_height) {
  const int32_t length = PdfUnits(rule.length);
  PdfPoint start = PdfPointAt(rule.centre_x, rule.centre_y, page_height);
  (rule.is_horizontal ? start.x : start.y) -= length / 2;
  // The end is measured from the start, so halving an odd length loses nothing. A rule of 100
  // points centred at 100 runs from 50 to 150.
  PdfPoint end = start;
  (rule.is_horizontal ? end.x : end.y) += length;
  PdfRuleLine(start, end, PdfUnits(rule.thickness));
}

// Whether text stands on most of the rule: its underline, or a line to write on, which are written
// with the text.
bool IsUnderText(const DocRuleLine& rule, const DocPage& page) {
  // Here y grows downwards, so a positive distance lies below the baseline.
  constexpr int32_t kFarthest = 25, kAbove = 5;  // tenths of a millimetre, from the baseline
  if (!rule.is_horizontal) return false;
  const int32_t left = rule.centre_x - rule.length / 2, right = left + rule.length;
  int32_t covered = 0;
  for (const DocZone& zone : page.zones) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      for (TextRuns runs(page, *line); !runs.IsAtEnd(); runs.Next()) {
        const int32_t below = rule.centre_y - runs->baseline;
        if (below < -kAbove || below > kFarthest) continue;
        // Adds up the overlap with each run; runs beside the rule would give negative values and
        // count as 0.
        covered += std::max(std::min(runs->right, right) - std::max(runs->left, left), 0);
      }
    }
  }
  // More than two thirds must be covered. Under text 80 wide, a rule of 80 passes with 240 > 160,
  // and one of 600 fails with 240 < 1200.
  return 3 * covered > 2 * rule.length;
}

// Holds what stays the same for a page. The height must be declared before lines_, which is built
// from it.
class Writer {
 public:
  Writer(const DocPage& page, PdfPageLook look)
      : page_(page),
        is_hidden_(look == PdfPageLook::kHidden),
        page_height_(page.box.Down()),
        lines_(page, page_height_, look == PdfPageLook::kAsPrinted) {}

  void Run() {
    PdfContentBegin();
    // Before the text object, as paths may not stand inside one. A page of hidden text gets no
    // lines at all.
    if (!is_hidden_) WriteStructure();
    PdfTextBegin();
    PdfRenderMode(false);
    for (const DocZone& zone : page_.zones) {
      // A zone without lines is skipped whole, with its black box if it is marked.
      if (DocLineFirst(zone) != nullptr) WriteZone(zone);
    }
    PdfTextEnd();
    PdfContentEnd();
  }

 private:
  PdfPoint At(int32_t x, int32_t y) const { return PdfPointAt(x, y, page_height_); }

  void WriteStructure() const {
    for (const DocRuleLine& rule : page_.rule_lines) {
      // Only rules in a text zone can be left out as underlines; the others are drawn even close
      // to text.
      if (!rule.is_in_text_zone || !IsUnderText(rule, page_)) WriteRule(rule, page_height_);
    }
    for (const DocZone& zone : page_.zones) {
      if (zone.table == nullptr) continue;
      const Rect& box = zone.box;
      PdfZoneFrame(At(box.left, box.top), At(box.right, box.bottom), zone.borders);
    }
  }

  void WriteZone(const DocZone& zone) {
    if (is_hidden_) PdfRenderMode(true);
    if (zone.is_marked) {
      if (!is_hidden_) {
        // The box goes first, to lie beneath the letters, and while the fill colour is still
        // black.
        PdfTextEnd();
        PdfBlackBox(At(zone.box.left, zone.box.top), At(zone.box.right, zone.box.bottom));
        PdfTextBegin();
      }
      PdfFillWhite();
    }
    lines_.StartZone(zone);
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      // On a hidden page this must be false: PdfLineWrite would otherwise end such a line by
      // making all text after it visible.
      const bool is_shown_already = !is_hidden_ && (line->flags & kLineInPhotograph) != 0;
      lines_.PdfLineWrite(*line, is_shown_already);
    }
    // Back to black for the next zone's text and for the next box.
    if (zone.is_marked) PdfFillBlack();
    if (is_hidden_) PdfRenderMode(true);
  }

  const DocPage& page_;
  const bool is_hidden_;
  const int32_t page_height_;
  PdfLineWriter lines_;
};

}  // namespace

void PdfPageWriter() {
  PageDocument& document = CurrentDocument();
  document.StartWriting();
  const auto look = static_cast<PdfPageLook>(SettingGet(Setting::kPdfPageLook));
  // Nothing is written here, not even an empty stream. A page without zones loses its rule lines,
  // too.
  if (look == PdfPageLook::kEmpty || document.page.zones.IsEmpty()) return;
  Writer(document.page, look).Run();
}

}  // namespace dorvane
