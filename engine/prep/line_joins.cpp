// Zones that belong together by their place: words of one line, text and the rule under it, small
// pieces and the column beside them.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/join_passes.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

TracedZones PlainTextZones() {
  TracedZones zones = TracedZonesOf({ZoneClass::kText});
  std::erase_if(zones, [](const TracedZone& zone) { return IsFrameOrTable(zone.type); });
  return zones;
}

// A text zone between the rules that are next to it.
struct TextOnLine {
  TracedZone traced;
  int32_t top = 0;  // follows the line as the zone grows along it
  int32_t height = 0;
  // Zero stands for no rule near by. JoinAlongLine wants both numbers equal, so two zones without
  // rules match as well.
  int rule_above = 0, rule_below = 0;

  int32_t bottom() const { return top + height; }
};

// Picks the closest rule above and below. It must lie within a quarter of an inch and run along
// the box but for a fortieth of an inch at each end: 75 and 7 at 300 pixels to the inch. A rule
// that overlaps the box's edge counts too.
void FindRules(const TracedZones& rules, const JoinScale& scale, TextOnLine& text) {
  const Rect& box = text.traced.box();
  const int32_t nearest = scale.y_inch / 4, overhang = scale.x_inch / 40;
  const TracedZone *above = nullptr, *below = nullptr;
  for (const TracedZone& rule : rules) {
    const Rect& line = rule.box();
    if (line.left > box.left + overhang || line.right + overhang < box.right) continue;
    if (line.top <= box.top && box.top - line.bottom <= nearest &&
        (above == nullptr || line.bottom > above->box().bottom)) {
      above = &rule;
    }
    if (line.bottom >= box.bottom && line.top - box.bottom <= nearest &&
        (below == nullptr || line.top < below->box().top)) {
      below = &rule;
    }
  }
  if (above != nullptr) text.rule_above = above->zone;
  if (below != nullptr) text.rule_below = below->zone;
}

// The outline's area divided by its height gives a mean width, which for a stepped outline is less
// than that of its box. A height of zero can't divide, so the box's width serves there.
bool IsTiny(const TextOnLine& text, const JoinScale& scale) {
  const int64_t mean_width = text.height > 0 ? PolygonArea(text.traced.outline) / text.height
                                             : int64_t{text.traced.width()};
  return mean_width < scale.x_inch / 8 && text.height < scale.y_inch / 8;
}

// Joins a zone with those to its right until a gap or another line comes.
void JoinAlongLine(TextOnLine& text, std::span<TextOnLine> later, const JoinScale& scale,
                   ZoneUnion& joined) {
  // `later` has to be sorted by left edge, as the first zone of the line that is too far away ends
  // the search.
  const int32_t near = scale.y_inch / 12;
  for (TextOnLine& next : later) {
    if (next.traced.is_gone || next.rule_above != text.rule_above ||
        next.rule_below != text.rule_below || std::abs(next.top - text.top) >= near ||
        next.top > text.bottom() || next.bottom() < text.top) {
      continue;
    }
    if (next.top + near < text.top || next.bottom() > text.bottom() + near) return;
    const int32_t gap = next.traced.box().left - text.traced.box().right;
    // At 300 pixels to the inch both ways, the factor is 1200 / 900, 1 in whole numbers. Text 40
    // high gives max(40, 75) = 75; with the fifteenth of an inch below, gaps up to 20 pass, or
    // less in a narrow text width.
    const int32_t widest =
        std::min(scale.text_width / 5,
                 std::max(4 * scale.x_inch / (3 * scale.y_inch) * text.height, scale.x_inch / 4));
    if (gap > widest || gap > scale.x_inch / 15) return;
    if (next.bottom() + near < text.bottom()) continue;
    joined.Join(next.traced, text.traced);
    // Each zone is compared with the one joined last, so a leaning line is followed: at 300 pixels
    // to the inch, tops of 100, 115 and 130 join, though the last is 30 below the first and the
    // limit is 25.
    text.top = next.top;
  }
}

// How a small text zone finds the zones at its sides.
class Neighbours {
 public:
  Neighbours(const JoinScale& scale, TracedZones& zones) : scale_(scale), zones_(zones) {}

  struct Found {
    TracedZone* zone = nullptr;
    int32_t distance = kNoEdge;
  };

  // Measures from up to four rows of the small zone's side to the outlines of zones that cover its
  // rows. Outlines may be stepped, so a single row could miss the nearest part.
  Found Nearest(const TracedZone& small, LookDirection direction) const {
    const Rect& box = small.box();
    const bool is_right = direction == LookDirection::kRight;
    const SideExtents sides = PolygonSideExtents(small.outline);
    const int32_t side_middle = is_right ? (sides.right_top + sides.right_bottom) / 2
                                         : (sides.left_top + sides.left_bottom) / 2;
    Found nearest;
    for (TracedZone& zone : zones_) {
      const Rect& other = zone.box();
      if (zone.is_gone || &zone == &small || !CoversRowsOf(other, box)) continue;
      if (is_right ? other.right <= box.right : other.left >= box.left) continue;
      for (const int32_t y : {side_middle, box.MiddleY(), box.top, box.bottom}) {
        if (y <= other.top || y >= other.bottom) continue;
        const int32_t distance =
            PolygonEdgeDistance({is_right ? box.right : box.left, y}, zone.outline, direction);
        if (distance < nearest.distance) nearest = {&zone, distance};
      }
    }
    return nearest;
  }

 private:
  bool CoversRowsOf(const Rect& other, const Rect& box) const {
    const int32_t tolerance = scale_.y_inch / 30;
    return other.top <= box.top + tolerance && other.bottom + tolerance >= box.bottom &&
           other.bottom > box.top && other.top < other.bottom && other.top <= box.bottom;
  }

  // The list mustn't be resized while this is in use, or the pointers in Found dangle.
  const JoinScale& scale_;
  TracedZones& zones_;
};

// At 300 pixels to the inch: up to 100 wide and 150 high, up to 225 wide and 100 high, or up to 75
// wide at any height.
bool IsSmall(const TracedZone& zone, const JoinScale& scale) {
  const int32_t x_inch = scale.x_inch, y_inch = scale.y_inch;
  return (zone.width() <= x_inch / 3 && zone.height() <= y_inch / 2) ||
         (zone.width() <= 3 * x_inch / 4 && zone.height() <= y_inch / 3) ||
         zone.width() <= x_inch / 4;
}

// Null when the zone stays alone. A distance to the left counts half as much again: a piece that
// begins a line is nearer to its line than one that ends the line beside it.
TracedZone* ChooseNeighbour(const TracedZone& small, const Neighbours& neighbours, bool is_worn,
                            const JoinScale& scale) {
  const Neighbours::Found right = neighbours.Nearest(small, LookDirection::kRight);
  const Neighbours::Found left = neighbours.Nearest(small, LookDirection::kLeft);
  const int32_t x_inch = scale.x_inch;
  // kNoEdge is kept as it is, so that it still means nothing found. At 300 pixels to the inch, a
  // left distance of 10 counts as 15 and is near; 11 counts as 16 and isn't.
  const int32_t left_distance = left.distance == kNoEdge ? kNoEdge : int32_t{3} * left.distance / 2;
  const bool is_wide = small.width() > x_inch / 4;
  // Such a narrow, upright piece stays alone: each return below that names a zone rules it out.
  const bool is_upright_on_worn_page = !is_wide && small.height() > scale.y_inch / 4 && is_worn;
  const bool left_is_near = left_distance <= x_inch / 20;

  if (right.distance <= x_inch / 3) {
    if (right.distance <= left_distance && !is_upright_on_worn_page) return right.zone;
    return left_is_near && !is_upright_on_worn_page ? left.zone : nullptr;
  }
  if (left_is_near && !is_upright_on_worn_page) return left.zone;
  if (!left_is_near && is_wide) return nullptr;
  const bool is_far = right.distance >= x_inch / 2;
  return is_far || (small.height() > scale.y_inch / 4 && is_worn) ? nullptr : right.zone;
}

// Whether the outline runs over ink of a mask at the label map's scale.
bool OutlineCrosses(const OrthoPolygon& outline, const Bitmap& mask) {
  const int x_shift = ZoningShiftX(1), y_shift = ZoningShiftY(1);
  // Starting at the last point brings in the edge that closes the outline. Only the edges are
  // tested, so a rule that lies wholly inside goes unnoticed.
  Point from = outline.points.back();
  for (const Point to : outline.points) {
    const Rect edge = {std::min(from.x, to.x) >> x_shift, std::min(from.y, to.y) >> y_shift,
                       std::max(from.x, to.x) >> x_shift, std::max(from.y, to.y) >> y_shift};
    if (RectCountInk(edge, mask) > 0) return true;
    from = to;
  }
  return false;
}

}  // namespace

void ZonesMergeOverlapping(const JoinScale& scale, ZoneUnion& joined) {
  const TracedZones rules = TracedZonesOf({ZoneClass::kHorizontalRule});
  EngineVector<TextOnLine> texts;
  for (TracedZone& zone : PlainTextZones()) {
    const int32_t top = zone.box().top, height = zone.height();
    TextOnLine& text = texts.emplace_back(TextOnLine{std::move(zone), top, height});
    FindRules(rules, scale, text);
  }
  std::ranges::stable_sort(texts, {},
                           [](const TextOnLine& text) { return text.traced.box().left; });
  for (auto text = texts.begin(); text != texts.end(); ++text) {
    // High or tiny zones don't begin a line, but a zone to their left can still take them in.
    if (text->traced.is_gone || text->height > scale.y_inch / 3 || IsTiny(*text, scale)) continue;
    JoinAlongLine(*text, {text + 1, texts.end()}, scale, joined);
  }
}

// Compares each row of the label map with the one above. Where two zones touch and fit, the upper
// one goes into the lower. The map isn't redrawn, so zone_at looks up what a label's zone has
// become by now.
void ZonesJoinVertical(const JoinScale& scale, const LabelEquivTable& table, ZoneUnion& joined) {
  // What was joined with a picture doesn't count as text above a rule.
  const auto zone_at = [&](uint16_t label) {
    if (label == 0 || label > kLastHostZone) return 0;
    const int root = joined.RootOf(label);
    return root != label && ZoneGetClass(root) == ZoneClass::kPicture ? 0 : root;
  };
  // Other zones may join a framed zone below them. Otherwise the lower zone must be a rule, and
  // neither may be a table or a cell.
  const auto may_join = [](int upper, int lower) {
    const auto is_ruled = [](int zone) {
      const ZoneType type = ZoneGetType(zone);
      return type == ZoneType::kTable || type == ZoneType::kTableCell;
    };
    return ZoneGetType(lower) == ZoneType::kFramed ||
           (!is_ruled(upper) && !is_ruled(lower) &&
            ZoneGetClass(lower) == ZoneClass::kHorizontalRule);
  };

  const int32_t reach = scale.x_inch / 6;
  const Rect& area = table.labelled;
  for (int32_t y = std::max(area.top, 1); y <= area.bottom; ++y) {
    const uint16_t *const row = table.map.Row(y), *const row_above = table.map.Row(y - 1);
    for (int32_t x = area.left; x <= area.right; ++x) {
      if (row[x] == row_above[x] || row[x] == 0 || row_above[x] == 0) continue;
      const int upper = zone_at(row_above[x]), lower = zone_at(row[x]);
      if (upper == 0 || lower == 0 || upper == lower || !may_join(upper, lower)) continue;

      // The lower zone may stick out by a sixth of an inch at either side, and three quarters of
      // the narrower width must be shared. At 300 pixels to the inch, text from 100 to 900 takes a
      // rule from 60 to 700: 40 of 50 allowed, and 600 of 640 shared.
      const Rect above = ZoneGetBox(upper), below = ZoneGetBox(lower);
      const int32_t overlap = std::min(above.right, below.right) - std::max(above.left, below.left);
      const int32_t width = std::min(above.Across(), below.Across());
      if (below.left + reach < above.left || below.right > above.right + reach ||
          int64_t{overlap} * 100 < int64_t{width} * 75) {
        continue;
      }
      Rect both = above;
      BoxUnion(both, below);
      // The lower zone is the one that stays, so a rule has to take on the class of the upper zone
      // before that is removed.
      if (ZoneGetClass(lower) == ZoneClass::kHorizontalRule) {
        ZoneSetInt(lower, ZoneProperty::kClass, ZoneGetClass(upper));
      }
      ZoneUpdate(lower, {},
                 EngineVector<Point>{{both.left, both.top},
                                     {both.right, both.top},
                                     {both.right, both.bottom},
                                     {both.left, both.bottom}});
      joined.Append(upper, lower);
      ZoneRemove(upper);
    }
  }
}

void SmallTextZonesJoinNeighbour(const Bitmap& v_rules, bool is_worn, const JoinScale& scale,
                                 ZoneUnion& joined) {
  TracedZones zones = PlainTextZones();
  const Neighbours neighbours(scale, zones);
  for (TracedZone& zone : zones) {
    if (zone.is_gone || zone.height() == 0 || !IsSmall(zone, scale)) continue;
    TracedZone* const neighbour = ChooseNeighbour(zone, neighbours, is_worn, scale);
    if (neighbour == nullptr) continue;
    // Merged as a trial: when the outline would cross a vertical rule, neither zone has been
    // changed yet. An empty mask of rules leaves the test out.
    OrthoPolygon both = PolygonMerge(zone.outline, neighbour->outline, MergeAxis::kHeight);
    if (v_rules && OutlineCrosses(both, v_rules)) continue;
    ZoneOutlinesUnion(zone.zone, neighbour->zone, neighbour->zone);
    joined.Join(zone, *neighbour, std::move(both));
  }
}

}  // namespace dorvane
