// Through a LaCallbackTable layout analysis sees a page and writes what it found: the zones that
// page preparation has just made, or those of the page text. Measures are 1/254 inch or tenths of a
// millimetre.
//
// What a backend doesn't know or can't do answers as the defaults here do. Fields of zones mean
// what they mean in a DocZone.
#ifndef DORVANE_ENGINE_LAYOUT_CALLBACK_TABLE_H_
#define DORVANE_ENGINE_LAYOUT_CALLBACK_TABLE_H_

#include <cstdint>
#include <optional>
#include <span>

#include "engine/document/document_records.h"
#include "engine/document/zone_split.h"
#include "engine/layout/region.h"

namespace dorvane {

struct LaZone {
  uint32_t id = 0;
  DocZoneKind kind = DocZoneKind::kText;  // kText, kSeparate or kList
  int32_t table_id = -1;
};

struct LaPicture {
  uint32_t id = 0;
  Rect box;
};

struct LaRuleLine {
  uint32_t id = 0;  // from 1
  bool horizontal = false;
  int32_t centre_x = 0;
  int32_t centre_y = 0;
  int32_t thickness = 1;
  int32_t length = 0;
};

// How the text of a zone looks; -1 is unknown.
struct LaZoneText {
  int32_t point_size = -1;
  int32_t text_height = 0;
  int32_t style_a = -1;
  bool style_b = false;
  bool pitch = true;
  int32_t stroke = -1;  // its width, in any unit: compared within a page
};

struct LaWord {
  int32_t line = 0;  // from 1
  Rect box;
};

// What a trial recognition of a zone counts.
struct LaTrial {
  int32_t items_read = 0;
  int32_t characters_certain = 0;
};

struct LaTableInfo {
  Rect box;
  int32_t rows = 0;
  EngineVector<int32_t> column_bounds;
};

class LaCallbackTable {
 public:
  virtual ~LaCallbackTable() = default;

  virtual Rect PageBox() = 0;
  virtual EngineVector<LaZone> Zones() = 0;  // with text
  virtual EngineVector<LaPicture> Pictures() = 0;
  virtual EngineVector<LaRuleLine> RuleLines() = 0;  // those that don't belong to text

  virtual Rect ZoneBox(uint32_t zone) = 0;
  virtual Rect ZoneTextBox(uint32_t zone) { return ZoneBox(zone); }
  virtual LaZoneText ZoneText(uint32_t zone) = 0;
  virtual int32_t ZoneLineCount(uint32_t zone) = 0;  // at least 1
  virtual DocZoneKind ZoneKind(uint32_t zone) = 0;
  virtual int32_t ZoneColumnNumber(uint32_t) { return kDocUnset; }
  virtual bool ZoneMark(uint32_t zone) = 0;  // white on black
  virtual bool ZoneFlag(uint32_t zone, DocLayoutFlag flag) = 0;
  virtual EngineVector<LaWord> ZoneWords(uint32_t) { return {}; }
  virtual EngineVector<LaExtent> ZoneLines(uint32_t) { return {}; }
  // Whether letters stand there for sure, by their places alone.
  virtual bool ZoneHasLetterRow(uint32_t) { return false; }
  // Ends once it has read something, and as many characters for certain as that.
  virtual std::optional<LaTrial> ZoneTrialRecognize(uint32_t, int32_t /*certain_characters*/) {
    return std::nullopt;
  }
  virtual LaCellBorders ZoneBorders(uint32_t) { return {}; }
  virtual LaTableInfo Table(uint32_t) { return {}; }

  // Joins the second zone into the first, or all into the first. False: nothing has changed.
  virtual bool ZoneJoin(uint32_t, uint32_t) { return false; }
  virtual bool ZoneListMerge(std::span<const uint32_t>) { return false; }
  // Splits a zone with text. The id of the new zone, -1 when nothing has changed.
  virtual int32_t ZoneTextPass(uint32_t, ZoneSplitMode, int32_t /*position*/) { return -1; }
  // Copies words of a zone, a range of one line at a time, to new zones. They stand in the page
  // once they are committed. False: nothing was copied.
  virtual void TextOutReset() {}
  virtual bool TextOutAddLines(uint32_t /*zone*/, uint32_t /*new_zone*/, int32_t /*first_word*/,
                               int32_t /*last_word*/) {
    return false;
  }
  virtual void TextOutCommit() {}
  // Sets a zone aside: it is no text.
  virtual void ZoneReclassify(uint32_t) {}
  virtual void SetZoneBox(uint32_t, const Rect&) {}
  virtual void SetZoneBorders(uint32_t, const LaCellBorders&) {}
  virtual Rect PictureBox(uint32_t picture) = 0;  // empty: there is no such picture
  virtual void SetPictureBox(uint32_t picture, const Rect& box) = 0;

  // The output order: every zone once between begin and end, which gives the rest their places.
  virtual void OutputOrderBegin() = 0;
  virtual void OutputOrderAppend(uint32_t zone) = 0;
  virtual void OutputOrderEnd() = 0;

  virtual void SetZoneKind(uint32_t zone, DocZoneKind kind) = 0;
  virtual void SetZoneFlag(uint32_t zone, DocLayoutFlag flag, bool value) = 0;
  // The columns of its group. Only the group's first zone carries the spans.
  virtual void SetZoneColumnCount(uint32_t, int32_t /*count*/) {}
  virtual void SetZoneColumns(uint32_t, std::span<const LaExtent>) {}
  virtual void SetZoneColumnNumber(uint32_t zone, int32_t number) = 0;
  virtual void SetZoneColumnIndex(uint32_t zone, int32_t index) = 0;
  virtual void SetZoneCellZone(uint32_t, int32_t /*picture*/) {}
  virtual void SetZoneCell(const LACellRgn& cell) = 0;  // its rows and columns
  virtual void SetZoneAlignment(uint32_t, int32_t /*code*/) {}
  virtual void SetTable(uint32_t, std::span<const int32_t> /*column_bounds*/, int32_t /*rows*/) {}
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_CALLBACK_TABLE_H_
