// The zones of the page-text document, as layout analysis sees them.
#ifndef DORVANE_ENGINE_LAYOUT_DOCUMENT_BACKEND_H_
#define DORVANE_ENGINE_LAYOUT_DOCUMENT_BACKEND_H_

#include "engine/document/page_document.h"
#include "engine/document/text_output.h"
#include "engine/layout/callback_table.h"

namespace dorvane {

// Works on a page that it doesn't own and that has to outlive it. ZoneWords, ZoneHasLetterRow,
// ZoneTrialRecognize, ZoneListMerge and ZoneReclassify keep their defaults, so passes that ask for
// words or trial recognition get nothing here, and merging a list reports that nothing changed.
class LaDocumentPage final : public LaCallbackTable {
 public:
  explicit LaDocumentPage(DocPage& page) : page_(page) {}

  Rect PageBox() override { return page_.box; }
  EngineVector<LaZone> Zones() override;
  EngineVector<LaPicture> Pictures() override;
  EngineVector<LaRuleLine> RuleLines() override;

  Rect ZoneBox(uint32_t zone) override { return Zone(zone).box; }
  // The text box is a separate field, which SetZoneBox leaves alone. After a box has been set, the
  // two can differ until the text box is measured again.
  Rect ZoneTextBox(uint32_t zone) override { return Zone(zone).text_box; }
  LaZoneText ZoneText(uint32_t zone) override;
  int32_t ZoneLineCount(uint32_t zone) override;
  DocZoneKind ZoneKind(uint32_t zone) override { return Zone(zone).kind; }
  int32_t ZoneColumnNumber(uint32_t zone) override { return Zone(zone).column_number; }
  bool ZoneMark(uint32_t zone) override { return Zone(zone).is_marked; }
  bool ZoneFlag(uint32_t zone, DocLayoutFlag flag) override {
    return Zone(zone).HasLayoutFlags(flag);
  }
  EngineVector<LaExtent> ZoneLines(uint32_t zone) override;
  LaCellBorders ZoneBorders(uint32_t zone) override;
  LaTableInfo Table(uint32_t table) override;

  bool ZoneJoin(uint32_t zone, uint32_t other) override;
  int32_t ZoneTextPass(uint32_t zone, ZoneSplitMode mode, int32_t position) override;
  void TextOutReset() override { text_output_.Reset(); }
  bool TextOutAddLines(uint32_t zone, uint32_t new_zone, int32_t first_word,
                       int32_t last_word) override;
  // Only here does the text output receive the page. Words added since the last reset stay out of
  // it until this call.
  void TextOutCommit() override { text_output_.Commit(page_); }
  void SetZoneBox(uint32_t zone, const Rect& box) override { Zone(zone).box = box; }
  void SetZoneBorders(uint32_t zone, const LaCellBorders& borders) override;
  Rect PictureBox(uint32_t picture) override;
  void SetPictureBox(uint32_t picture, const Rect& box) override;

  // The zones change their places in the page when the order ends; what was never named comes last.
  void OutputOrderBegin() override { order_.clear(); }
  void OutputOrderAppend(uint32_t zone) override;
  void OutputOrderEnd() override;

  void SetZoneKind(uint32_t zone, DocZoneKind kind) override { Zone(zone).kind = kind; }
  void SetZoneFlag(uint32_t zone, DocLayoutFlag flag, bool value) override;
  void SetZoneColumnCount(uint32_t zone, int32_t count) override {
    Zone(zone).column_count = count;
  }
  void SetZoneColumns(uint32_t zone, std::span<const LaExtent> columns) override;
  // The column number can be read back through ZoneColumnNumber. The column index below is a field
  // of its own, and setting one doesn't change the other.
  void SetZoneColumnNumber(uint32_t zone, int32_t number) override {
    Zone(zone).column_number = number;
  }
  void SetZoneColumnIndex(uint32_t zone, int32_t index) override {
    Zone(zone).column_index = index;
  }
  void SetZoneCellZone(uint32_t zone, int32_t picture) override { Zone(zone).cell_zone = picture; }
  void SetZoneCell(const LACellRgn& cell) override;
  void SetZoneAlignment(uint32_t zone, int32_t code) override { Zone(zone).alignment = code; }
  void SetTable(uint32_t table, std::span<const int32_t> column_bounds, int32_t rows) override;

 private:
  DocZone& Zone(uint32_t zone) const;

  DocPage& page_;
  // Pointers to zones that the page owns, filled between the begin and end of an order. No named
  // zone may be destroyed in between, because OutputOrderEnd relinks them through these pointers.
  EngineVector<DocZone*> order_;
  // Lives as long as this object, so it must be reset before a new set of copies is begun.
  TextOutput text_output_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_DOCUMENT_BACKEND_H_
