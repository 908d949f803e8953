// Frames and tables: horizontal rules of one length that lie below one another, and the text
// between them. A pair with vertical rules at its sides may be a ruled table, the others are text
// in a frame.
#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "engine/prep/join_passes.h"

namespace dorvane {
namespace {

// A horizontal rule that may grow into a frame. FindRulesBeside goes by found_box, since the rows
// of a table have to be told by where its rules were before the joins.
struct Rule {
  TracedZone traced;
  Rect found_box;  // before it took over others
  bool has_joined = false;
};

// On the area between two rules; kEnd also for all rules that lie lower.
enum class Verdict { kFrame, kTable, kTryNext, kEnd };

// The upper rule of a pair becomes the frame, the lower one is joined to it, and the frame is then
// tried against the next rule down. Zones that were taken over stay in their lists and are passed
// over by is_gone, so iterators and comparisons by address hold.
class FrameFinder {
 public:
  FrameFinder(const JoinScale& scale, ZoneUnion& joined)
      : scale_(scale),
        joined_(joined),
        others_(TracedZonesOf({ZoneClass::kText, ZoneClass::kVerticalRule, ZoneClass::kPicture})) {
    for (TracedZone& rule : TracedZonesOf({ZoneClass::kHorizontalRule})) {
      // Copied before the next line moves the rule away.
      const Rect box = rule.box();
      rules_.push_back({std::move(rule), box});
    }
  }

  void JoinRules() {
    for (auto upper = rules_.begin(); upper != rules_.end(); ++upper) {
      if (upper->traced.is_gone) continue;
      for (auto lower = upper + 1; lower != rules_.end(); ++lower) {
        const Verdict verdict = Test(*upper, *lower);
        // Right only while the rules come from top to bottom, as no rule after this one is tried
        // with the same upper one.
        if (verdict == Verdict::kEnd) break;
        if (verdict != Verdict::kTryNext) {
          JoinPair(*upper, *lower, verdict == Verdict::kTable);
        }
      }
    }
  }

  // Decides which tables are tables, and takes their text into them.
  void FillTables() {
    for (Rule& rule : rules_) {
      if (!rule.traced.is_gone && rule.traced.type == ZoneType::kTable) FillTable(rule.traced);
    }
  }

  void FillFrames() {
    for (Rule& rule : rules_) {
      if (!rule.traced.is_gone && rule.traced.type == ZoneType::kFramed) FillFrame(rule.traced);
    }
  }

 private:
  // What lies between two rules.
  struct Between {
    int count = 0;
    int64_t area = 0;
    int32_t least_right = std::numeric_limits<int32_t>::max(), greatest_left = 0;
    int frame_rules = 0;
    bool is_crossed = false;
  };

  // A text counts when it begins and ends no more than a tenth of an inch beyond the rules; it may
  // overlap them by a fifth of an inch in height.
  Between LookBetween(const Rect& upper, const Rect& lower) const {
    const int32_t x_inch = scale_.x_inch, y_inch = scale_.y_inch;
    const int32_t inner_left = std::max(upper.left, lower.left);
    const int32_t inner_right = std::min(upper.right, lower.right);
    const int32_t outer_left = std::min(upper.left, lower.left) - x_inch / 10;
    const int32_t outer_right = std::max(upper.right, lower.right) + x_inch / 10;
    const int32_t top = upper.bottom - y_inch / 5, bottom = lower.top + y_inch / 5;

    Between found;
    for (const TracedZone& zone : others_) {
      if (found.is_crossed) break;
      if (zone.is_gone) continue;
      const Rect& box = zone.box();
      const bool begins_inside = box.left >= outer_left && box.left <= inner_right;
      const bool ends_inside = box.right >= inner_left && box.right <= outer_right;
      // Stands before the test of height, as a side rule may run past both horizontal rules. It's
      // enough that it touches the area.
      if (zone.zone_class == ZoneClass::kVerticalRule && begins_inside && ends_inside &&
          box.bottom >= top && box.top <= bottom) {
        ++found.frame_rules;
      }
      if (box.bottom < upper.bottom || box.top > lower.top || box.top < top ||
          box.bottom > bottom) {
        continue;
      }
      if (zone.zone_class == ZoneClass::kText) {
        // Text that comes within a third of an inch of both ends goes across the whole width, so
        // the pair can't be joined.
        if (box.left <= inner_left + x_inch / 3 && box.right >= inner_right - x_inch / 3) {
          found.is_crossed = true;
        }
        if (zone.height() < y_inch / 20) continue;
        if (begins_inside && ends_inside) {
          ++found.count;
          found.area += PolygonArea(zone.outline);
          found.least_right = std::min(found.least_right, box.right);
          found.greatest_left = std::max(found.greatest_left, box.left);
        }
      }
      if ((box.left < outer_left && ends_inside) || (begins_inside && box.right > outer_right)) {
        found.is_crossed = true;
      }
    }
    return found;
  }

  // Another rule between the two that goes further than they do.
  bool IsCutByRule(const Rule& upper, const Rule& lower) const {
    const Rect &a = upper.traced.box(), &b = lower.traced.box();
    const int32_t reach = scale_.x_inch / 5;
    return std::ranges::any_of(rules_, [&](const Rule& rule) {
      if (rule.traced.is_gone || &rule == &upper || &rule == &lower) return false;
      const Rect& box = rule.traced.box();
      const bool begins_outside =
          box.left < std::min(a.left, b.left) - reach && box.right > std::max(a.left, b.left);
      const bool ends_outside =
          box.right > std::max(a.right, b.right) + reach && box.left < std::min(a.right, b.right);
      return (begins_outside || ends_outside) && box.top < b.top && box.bottom > a.bottom;
    });
  }

  Verdict Test(const Rule& upper, const Rule& lower) const {
    const int32_t x_inch = scale_.x_inch, y_inch = scale_.y_inch;
    const Rect &a = upper.traced.box(), &b = lower.traced.box();
    // Two single rules may be two inches apart at most. A frame that has joined before is held
    // only by the limits of area and distance below.
    if (!upper.has_joined && b.top > a.top + 2 * y_inch) return Verdict::kEnd;
    if (lower.traced.is_gone) return Verdict::kTryNext;

    const int32_t width = upper.traced.width();
    const int64_t area = int64_t{b.bottom - a.bottom} * width;
    const int64_t most_area = int64_t{2} * scale_.text_width * scale_.text_height / 3;
    // The left ends may differ by less than an eighth of the distance in height: for rules 160
    // rows apart 19 columns pass, 20 don't. Two rules with the same top fail here, even with equal
    // left ends.
    if (std::abs(width - lower.traced.width()) > x_inch / 5 ||
        8 * std::abs(a.left - b.left) >= std::abs(a.top - b.top) || area > most_area ||
        b.top > 3 * scale_.text_width / 4 + a.bottom) {
      return Verdict::kTryNext;
    }

    // The first rows of a table, and rows far apart, show by text in columns what they are.
    const Between found = LookBetween(a, b);
    const bool goes_on = upper.has_joined && b.top < a.bottom + 3 * y_inch / 2;
    // Columns show when one text ends before another begins, give or take a fifth of an inch. At
    // 200 dots per inch, texts at 100 to 300 and 320 to 600 give 300 <= 360; lines at 100 to 600
    // and 110 to 590 give 590 <= 150 and fail.
    const bool has_columns =
        found.count > 0 && found.least_right <= found.greatest_left + x_inch / 5;
    if (!goes_on && !has_columns) return Verdict::kEnd;

    if (upper.has_joined) {
      if (found.count < 1) return Verdict::kTryNext;
    } else {
      // A first pair has to show more than a later one: two texts if it's narrower than half the
      // text width, else three.
      if (found.count < (2 * width < scale_.text_width ? 2 : 3)) return Verdict::kTryNext;
      if (b.top >= a.bottom + y_inch && 10 * found.area > 7 * area) return Verdict::kTryNext;
    }
    if (found.is_crossed || IsCutByRule(upper, lower)) return Verdict::kEnd;
    return found.frame_rules >= 2 ? Verdict::kTable : Verdict::kFrame;
  }

  // Once a table, the frame stays one here: a later pair without vertical rules doesn't set the
  // type back. FillTable has the last word.
  void JoinPair(Rule& upper, Rule& lower, bool is_table) {
    TracedZone& frame = upper.traced;
    joined_.Join(lower.traced, frame, MergeAxis::kWidth);
    frame.zone_class = ZoneClass::kText;
    if (is_table) frame.type = ZoneType::kTable;
    if (frame.type != ZoneType::kTable) frame.type = ZoneType::kFramed;
    upper.has_joined = true;
    ZoneUpdate(frame.zone,
               {{ZoneProperty::kClass, frame.zone_class}, {ZoneProperty::kType, frame.type}});
  }

  // In a table there are several vertical rules to the left of its text and to the right of it.
  void FillTable(TracedZone& table) {
    // Gathered over all cells. Vertical rules 1, 2 and 3 around two columns give 1 and 2 to the
    // left of text and 2 and 3 to the right, so both are several. A mere box has one on each side
    // and loses its type.
    VerticalRules left, right;
    for (TracedZone& text : others_) {
      if (text.is_gone || text.zone_class != ZoneClass::kText) continue;
      if (!IsCellOf(text.box(), table.box())) continue;
      FindRulesBeside(text.box(), table.box(), left, right);
      // The text goes in even if the table then turns out to be none. The mark below keeps a later
      // table or frame from taking the removed zone again.
      joined_.Append(text.zone, table.zone);
      text.is_gone = true;
      ZoneRemove(text.zone);
    }
    if (left.are_several && right.are_several) return;
    table.type = ZoneType::kPlain;
    ZoneSetInt(table.zone, ZoneProperty::kType, table.type);
  }

  // At a side, text may stick out by a twelfth of an inch if it also reaches at least an eighth of
  // an inch into the table: 20 columns out and 30 in at 240 dots per inch.
  bool IsCellOf(const Rect& text, const Rect& table) const {
    const int32_t x_inch = scale_.x_inch;
    if (text.top < table.top || text.bottom > table.bottom) return false;
    const bool sticks_out_left = text.left < table.left && (text.left < table.left - x_inch / 12 ||
                                                            text.right < table.left + x_inch / 8);
    const bool sticks_out_right =
        text.right > table.right &&
        (text.right > table.right + x_inch / 12 || text.left > table.right - x_inch / 8);
    return !sticks_out_left && !sticks_out_right;
  }

  // Tells one rule from several without a list: 5, 5, 7 sets are_several at the 7, and it stays
  // set. Zone 0 stands for none so far.
  struct VerticalRules {
    int zone = 0;
    bool are_several = false;

    void Add(int rule) {
      if (zone != 0 && zone != rule) are_several = true;
      zone = rule;
    }
  };

  void FindRulesBeside(const Rect& text, const Rect& table, VerticalRules& left,
                       VerticalRules& right) const {
    const int32_t reach = scale_.x_inch / 12;
    // The row of the table that the text is in, between the horizontal rules next to it.
    int32_t top = table.top, bottom = std::max(text.bottom, table.bottom);
    for (const Rule& rule : rules_) {
      const Rect& box = rule.found_box;
      if (box.top < table.top || box.bottom > table.bottom || box.left < table.left - reach ||
          box.left > table.right || box.right < table.left || box.right > table.right + reach ||
          box.left >= text.right || box.right <= text.left) {
        continue;
      }
      // These are doubled middles. With rules at rows 100 to 102, 200 to 202 and 300 to 302, text
      // at 215 to 235 has 450; 202 and 402 lie above it and 602 below, so the row goes from 201 to
      // 301. It's widened if the text reaches past that.
      const int32_t middle = box.top + box.bottom, text_middle = text.top + text.bottom;
      if (middle <= text_middle && box.bottom >= top) top = std::min(text.top, middle / 2);
      if (middle >= text_middle && box.top <= bottom) bottom = std::max(text.bottom, middle / 2);
    }

    // For the row from 201 to 301 these are 226 and 276. A vertical rule has to reach into that
    // middle half, so one that just ends in this row doesn't count.
    const int32_t first_quarter = (bottom + 3 * top) >> 2, last_quarter = (top + 3 * bottom) >> 2;
    for (const TracedZone& rule : others_) {
      const Rect& box = rule.box();
      if (rule.zone_class != ZoneClass::kVerticalRule || box.bottom <= table.top ||
          box.top >= table.bottom || box.left < table.left - reach ||
          box.right > table.right + reach || box.top >= last_quarter ||
          box.bottom <= first_quarter) {
        continue;
      }
      if (box.left + box.right <= text.left + text.right) left.Add(rule.zone);
      if (box.left + box.right >= text.left + text.right) right.Add(rule.zone);
    }
  }

  void FillFrame(TracedZone& frame) {
    const int32_t x_reach = scale_.x_inch / 12, y_reach = scale_.y_inch / 7;
    // A copy, so that the limits stay those of the joined rules while the frame takes in more.
    const Rect around = frame.box();
    const auto take = [&](TracedZone& zone) {
      const Rect& box = zone.box();
      if (zone.is_gone || &zone == &frame || zone.zone_class == ZoneClass::kPicture) return;
      if (box.left >= around.left - x_reach && box.left <= around.right &&
          box.right >= around.left && box.right <= around.right + x_reach &&
          box.top >= around.top - y_reach && box.bottom <= around.bottom + y_reach) {
        joined_.Join(zone, frame, MergeAxis::kWidth);
      }
    };
    for (Rule& rule : rules_) take(rule.traced);
    for (TracedZone& zone : others_) take(zone);
  }

  const JoinScale& scale_;
  ZoneUnion& joined_;
  EngineVector<Rule> rules_;
  TracedZones others_;
};

}  // namespace

// The order matters: tables take their text first, and what's left may go into frames. A table
// that FillTables turned plain isn't filled as a frame afterwards.
void ZonesMergeByClass(const JoinScale& scale, ZoneUnion& joined) {
  FrameFinder finder(scale, joined);
  finder.JoinRules();
  finder.FillTables();
  finder.FillFrames();
}

}  // namespace dorvane
