// The zones of the current page, as layout analysis sees them.
#ifndef DORVANE_ENGINE_LAYOUT_ZONE_TABLE_BACKEND_H_
#define DORVANE_ENGINE_LAYOUT_ZONE_TABLE_BACKEND_H_

#include "engine/document/zone_layout.h"
#include "engine/layout/callback_table.h"

namespace dorvane {

class LaZoneTable final : public LaCallbackTable {
 public:
  LaZoneTable();  // gives every text zone a ZoneLayout

  Rect PageBox() override;
  EngineVector<LaZone> Zones() override;  // not those that only stand for rules or table cells
  EngineVector<LaPicture> Pictures() override;
  EngineVector<LaRuleLine> RuleLines() override;

  Rect ZoneBox(uint32_t zone) override;
  LaZoneText ZoneText(uint32_t zone) override;
  int32_t ZoneLineCount(uint32_t zone) override;
  DocZoneKind ZoneKind(uint32_t zone) override;
  int32_t ZoneColumnNumber(uint32_t zone) override;
  bool ZoneMark(uint32_t zone) override;
  bool ZoneFlag(uint32_t zone, DocLayoutFlag flag) override;
  EngineVector<LaWord> ZoneWords(uint32_t zone) override;
  bool ZoneHasLetterRow(uint32_t zone) override;
  std::optional<LaTrial> ZoneTrialRecognize(uint32_t zone, int32_t certain_characters) override;

  bool ZoneJoin(uint32_t zone, uint32_t other) override;
  bool ZoneListMerge(std::span<const uint32_t> zones) override;
  void ZoneReclassify(uint32_t zone) override;
  Rect PictureBox(uint32_t picture) override { return ZoneBox(picture); }
  void SetPictureBox(uint32_t picture, const Rect& box) override;

  void OutputOrderBegin() override { next_order_ = 1; }
  void OutputOrderAppend(uint32_t zone) override;
  void OutputOrderEnd() override;

  void SetZoneKind(uint32_t zone, DocZoneKind kind) override;
  void SetZoneFlag(uint32_t zone, DocLayoutFlag flag, bool value) override;
  void SetZoneColumnNumber(uint32_t zone, int32_t number) override;
  void SetZoneColumnIndex(uint32_t zone, int32_t index) override;
  void SetZoneCell(const LACellRgn& cell) override;

 private:
  int32_t next_order_ = 1;
};

// Recognises a zone to see whether it holds text. Recognition lies above layout analysis and hangs
// itself in here.
using LaTrialFunction = bool (*)(int zone, int32_t certain_characters, LaTrial& trial);
void SetLaTrial(LaTrialFunction trial);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_ZONE_TABLE_BACKEND_H_
