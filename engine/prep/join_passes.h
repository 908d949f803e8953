// The single passes of zone_joins.h, and what they share.
//
// Each pass looks at copies of the zones' outlines, which follow the joins that it makes. Like the
// limits they are compared with, widths and heights are distances between outer pixels here,
// without + 1.
#ifndef DORVANE_ENGINE_PREP_JOIN_PASSES_H_
#define DORVANE_ENGINE_PREP_JOIN_PASSES_H_

#include <array>
#include <cstdint>
#include <initializer_list>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/label_map.h"
#include "engine/bitmap/polygon.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

// The masks of the page at the label map's scale. Those that haven't been made are empty bitmaps.
struct ZoneJoinMasks {
  const Bitmap& text;
  const Bitmap& solid;
  const Bitmap& picture;
  const Bitmap& h_rules;
  const Bitmap& v_rules;
  bool is_worn = false;  // see PrepMaskParams
};

struct TracedZone {
  int zone = 0;
  ZoneClass zone_class = ZoneClass::kText;
  ZoneType type = ZoneType::kPlain;
  OrthoPolygon outline;
  bool is_gone = false;

  const Rect& box() const { return outline.bounds; }
  int32_t width() const { return box().Across(); }
  int32_t height() const { return box().Down(); }
  int64_t box_area() const { return int64_t{width()} * height(); }
};
using TracedZones = EngineVector<TracedZone>;

// The zones with polygons of some classes, class by class.
TracedZones TracedZonesOf(std::initializer_list<ZoneClass> classes);

void SortByArea(TracedZones& zones);  // the largest first

// Rules between text make no zones of their own when they're done: frames, tables and their cells.
inline bool IsFrameOrTable(ZoneType type) {
  return type == ZoneType::kFramed || type == ZoneType::kTable || type == ZoneType::kTableCell;
}

// Makes the joins, and knows which zone each one has become part of.
class ZoneUnion {
 public:
  ZoneUnion();

  void Join(TracedZone& gone, TracedZone& zone, OrthoPolygon outline);
  void Join(TracedZone& gone, TracedZone& zone, MergeAxis axis = MergeAxis::kHeight) {
    Join(gone, zone, PolygonMerge(gone.outline, zone.outline, axis));
  }

  // The zone's area belongs to nobody any more.
  void Drop(TracedZone& zone);

  // For joins that have no outlines at hand.
  void Append(int gone, int zone);

  // The zone that has taken over this one at last, itself, or 0.
  int RootOf(int zone) const;

  void Relabel(LabelEquivTable& table) const;

 private:
  std::array<uint16_t, kLastHostZone + 1> parents_;
};

// What the passes measure by: an inch of the page, and how far its text reaches.
struct JoinScale {
  JoinScale();

  int32_t x_inch, y_inch;
  int32_t text_width, text_height;
};

// Pictures take in pieces of pictures, and text that is a part of them.
void PictureZonesAbsorbPictures(const JoinScale& scale, ZoneUnion& joined);
void PictureZonesAbsorbText(const ZoneJoinMasks& masks, const JoinScale& scale, ZoneUnion& joined);

// Horizontal rules that lie below one another become frames and tables.
void ZonesMergeByClass(const JoinScale& scale, ZoneUnion& joined);

// Joins text on one line between the same rules.
void ZonesMergeOverlapping(const JoinScale& scale, ZoneUnion& joined);

// Joins text and the rule right under it.
void ZonesJoinVertical(const JoinScale& scale, const LabelEquivTable& table, ZoneUnion& joined);

// Small text zones join the nearest zone on their line, but not across vertical rules.
void SmallTextZonesJoinNeighbour(const Bitmap& v_rules, bool is_worn, const JoinScale& scale,
                                 ZoneUnion& joined);

// Joins text and rules that lie in a text zone, and drops specks.
void TextZonesAbsorbContained(const JoinScale& scale, ZoneUnion& joined);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_JOIN_PASSES_H_
