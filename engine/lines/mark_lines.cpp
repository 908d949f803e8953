// Lines of marks alone: "...", ". . .", a dash between paragraphs or a rule of dashes. They are too
// low for the search for lines, and would be taken for dirt. So they are known by the text around
// them: the marks are as large as its own, and no letter stands near enough for them to belong to
// it.
#include "engine/lines/mark_lines.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/lines/line_passes.h"
#include "engine/lines/zone_lines.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

using MarkRow = EngineVector<FragmentList::iterator>;  // in any order

constexpr int32_t kWidestPitch = 3;  // of dots, in x-heights

RowRange RowsOf(const MarkRow& marks) {
  RowRange rows = DeskewedRows(**marks.front());
  for (const FragmentList::iterator mark : marks) {
    const RowRange other = DeskewedRows(**mark);
    rows = {std::min(rows.top, other.top), std::max(rows.bottom, other.bottom)};
  }
  return rows;
}

struct Surroundings {
  int32_t distance = kMaxPageSide;         // to the nearest line above or below
  const LineRecord* letters = nullptr;     // the nearest whose letters have been measured
  int32_t letter_distance = kMaxPageSide;  // to that
};

Surroundings SurroundingsOf(RowRange rows, const ZoneLineList& lines) {
  Surroundings around;
  for (const LineRecord& line : lines) {
    const int32_t distance = std::max(line.text.top - rows.bottom, rows.top - line.text.bottom);
    around.distance = std::min(around.distance, distance);
    if (!line.has_reference_rows || distance >= around.letter_distance) continue;
    around.letters = &line;
    around.letter_distance = distance;
  }
  return around;
}

bool IsBar(const Fragment& mark, int32_t height, int32_t x_height) {
  const int32_t width = mark.box.Width();
  return 3 * width > x_height && width < 3 * x_height && 2 * height < width &&
         10 * int64_t{mark.pixel_count} > 8 * int64_t{width} * height;
}

bool IsDash(const Fragment& mark, int32_t x_height) {
  return IsBar(mark, mark.box.Height(), x_height);
}

// Dashes are only a few pixels high, and scaling may leave them one more, half filled. Then only
// their place tells them from dirt: in a row at even distances, or in the column of a table.
bool IsWornDash(const Fragment& mark, int32_t x_height) {
  return IsBar(mark, mark.box.Height() - 1, x_height);
}

// A star or a bullet.
bool IsOrnament(const Fragment& mark, int32_t x_height) {
  const int32_t width = mark.box.Width(), height = mark.box.Height();
  const int32_t larger = std::max(width, height), smaller = std::min(width, height);
  return 3 * larger > x_height && larger < x_height && 4 * smaller >= 3 * larger &&
         3 * int64_t{mark.pixel_count} > int64_t{width} * height;
}

bool IsDot(const Fragment& mark, int32_t x_height) {
  const int32_t width = mark.box.Width(), height = mark.box.Height();
  const int32_t size = std::max(width, height);
  return 8 * size >= x_height && 2 * size <= x_height && 3 * std::min(width, height) >= 2 * size;
}

// At least three of them at even distances.
bool AreEvenlySpaced(const MarkRow& marks, int32_t x_height) {
  constexpr size_t kFewest = 3;
  if (marks.size() < kFewest) return false;
  EngineVector<int32_t> lefts;
  for (const FragmentList::iterator mark : marks) lefts.push_back((*mark)->box.left);
  std::ranges::sort(lefts);
  const int32_t pitch = (lefts.back() - lefts.front()) / static_cast<int32_t>(lefts.size() - 1);
  for (size_t i = 1; i < lefts.size(); ++i) {
    if (4 * std::abs(lefts[i] - lefts[i - 1] - pitch) > pitch) return false;
  }
  return pitch < kWidestPitch * x_height;
}

// "--", which opens comments and options.
bool AreDoubleDash(const MarkRow& marks, int32_t x_height) {
  if (marks.size() != 2) return false;
  const auto [left, right] =
      std::minmax((*marks[0])->box, (*marks[1])->box,
                  [](const Rect& a, const Rect& b) { return a.left < b.left; });
  return right.left - left.right < x_height && std::abs(right.top - left.top) <= 1 &&
         5 * std::abs(right.Width() - left.Width()) <= left.Width();
}

// Whether a single star or bullet begins its line or stands in the middle. Elsewhere it's dirt.
bool HasItsPlace(const Rect& mark, const ZoneLineList& lines, int32_t x_height) {
  int32_t left = kMaxPageSide, right = 0;
  for (const LineRecord& line : lines) {
    for (const SmartFragmentPointer& fragment : line.main) {
      left = std::min(left, fragment->box.left);
      right = std::max(right, fragment->box.right);
    }
  }
  return std::abs(mark.left - left) < x_height ||
         std::abs(mark.MiddleX() - (left + right) / 2) < 2 * x_height;
}

// Whether it begins, ends or has its middle where a line of its column does.
bool IsAligned(const Rect& mark, const ZoneLineList& lines, int32_t x_height) {
  return std::ranges::any_of(lines, [&](const LineRecord& line) {
    if (line.main.empty()) return false;
    const Rect text = BoundingBox(line.main);
    const int32_t apart =
        std::min({std::abs(mark.left - text.left), std::abs(mark.right - text.right),
                  std::abs(mark.MiddleX() - text.MiddleX())});
    return 4 * apart <= x_height;
  });
}

// The marks of a worn row are no longer alike. But many still stand side by side, low and close.
bool AreWornRow(const MarkRow& marks, int32_t x_height) {
  constexpr size_t kMany = 12;
  constexpr int32_t kLong = 10;  // x-heights
  if (marks.size() < kMany) return false;
  const RowRange rows = RowsOf(marks);
  int32_t left = kMaxPageSide, right = 0, inked = 0;
  for (const FragmentList::iterator mark : marks) {
    left = std::min(left, (*mark)->box.left);
    right = std::max(right, (*mark)->box.right);
    inked += (*mark)->box.Width();
  }
  const int32_t length = right - left + 1;
  return 2 * rows.Height() <= x_height && length >= kLong * x_height && 2 * inked >= length;
}

// Where no letters are, the height of figures passes for the x-height, and is a third more.
bool IsSingleDash(const Fragment& mark, const ZoneLineList& lines, int32_t x_height) {
  const auto is_any = [&](bool (&is_dash)(const Fragment&, int32_t)) {
    return is_dash(mark, x_height) || is_dash(mark, 3 * x_height / 4);
  };
  return is_any(IsDash) || (is_any(IsWornDash) && IsAligned(mark.box, lines, x_height));
}

bool AreMarks(const MarkRow& marks, const ZoneLineList& lines, int32_t x_height) {
  const auto are_all = [&](bool (&is_mark)(const Fragment&, int32_t)) {
    return std::ranges::all_of(
        marks, [&](FragmentList::iterator mark) { return is_mark(**mark, x_height); });
  };
  if (marks.size() == 1) {
    const Fragment& mark = **marks.front();
    return IsSingleDash(mark, lines, x_height) ||
           (IsOrnament(mark, x_height) && HasItsPlace(mark.box, lines, x_height));
  }
  return (are_all(IsWornDash) && AreDoubleDash(marks, x_height)) ||
         ((are_all(IsWornDash) || are_all(IsDot) || are_all(IsOrnament)) &&
          AreEvenlySpaced(marks, x_height)) ||
         AreWornRow(marks, x_height);
}

// Whether the marks stand too far from the nearest line to be its accents or dots. A row of stars
// hardly looks like accents, nor does a long one of dashes. It may stand close below the tails of
// the line above, or above capitals.
bool StandApart(const MarkRow& marks, int32_t distance, int32_t x_height) {
  const bool are_stars = marks.size() > 1 && std::ranges::all_of(marks, [&](auto mark) {
                           return IsOrnament(**mark, x_height);
                         });
  return 5 * distance > (are_stars || AreWornRow(marks, x_height) ? 1 : 3) * x_height;
}

// Small fragments that share rows, the upper ones first.
EngineVector<MarkRow> FindRows(LineBuilder& builder) {
  struct SmallFragment {
    RowRange rows;
    FragmentList::iterator place;
  };
  EngineVector<SmallFragment> small;
  for (auto place = builder.working.begin(); place != builder.working.end(); ++place) {
    if ((*place)->box.Height() < builder.params.min_text_height) {
      small.push_back({DeskewedRows(**place), place});
    }
  }
  std::ranges::sort(small, {}, [](const SmallFragment& mark) { return mark.rows.top; });
  EngineVector<MarkRow> rows;
  int32_t bottom = -1;
  for (const SmallFragment& mark : small) {
    if (mark.rows.top > bottom) rows.emplace_back();
    rows.back().push_back(mark.place);
    bottom = std::max(bottom, mark.rows.bottom);
  }
  return rows;
}

// It stands at the letter's foot, or hangs down from there. In wide type, it has much white around
// it.
bool IsStopBehind(const Rect& letter, const Rect& mark) {
  const int32_t height = letter.Height(), gap = mark.left - letter.right;
  return 5 * mark.Height() <= 3 * height && mark.Width() <= 2 * mark.Height() && gap > 0 &&
         4 * gap <= 3 * height && 2 * (letter.bottom - mark.top) < height + 2 &&
         mark.top <= letter.bottom && 8 * (letter.bottom - mark.bottom) <= height;
}

}  // namespace

bool ZoneIsStopOf(int text, int zone) {
  const FragmentVector marks = RegionQueryExtract(ZoneRegionQuery(zone));
  if (marks.size() != 1) return false;
  const Rect& mark = marks.front()->box;
  const int64_t area = int64_t{mark.Width()} * mark.Height();
  const Rect rows = ZoneGetBox(text);
  const bool is_beside = mark.top <= rows.bottom && mark.bottom >= rows.top;
  if (2 * int64_t{marks.front()->pixel_count} < area || !is_beside) return false;
  return std::ranges::any_of(BuildZoneLines(text), [&mark](const LineRecord& line) {
    return std::ranges::any_of(line.main, [&mark](const SmartFragmentPointer& letter) {
      return IsStopBehind(letter->box, mark);
    });
  });
}

MarkLine ZoneFindMarkLine(int zone, const ZoneLineList& text) {
  const Rect box = ZoneGetBox(zone);
  const LineRecord* const letters = SurroundingsOf({box.top, box.bottom}, text).letters;
  if (letters == nullptr) return {};
  RegionQuery query = ZoneRegionQuery(zone);
  query.shape.reset();
  query.box = RectGrown(box, kWidestPitch * letters->x_height_rows, 0);
  FragmentList fragments;
  for (SmartFragmentPointer& fragment : RegionQueryExtract(query)) {
    fragments.push_back(std::move(fragment));
  }
  MarkRow marks;
  for (auto place = fragments.begin(); place != fragments.end(); ++place) marks.push_back(place);
  const int32_t x_height = letters->x_height_rows;
  if (marks.empty() || !AreMarks(marks, text, x_height)) return {};
  return {BoundingBox(fragments),
          marks.size() == 1 && IsSingleDash(**marks.front(), text, x_height)};
}

void LineBuilderFindMarkLines(LineBuilder& builder) {
  ZoneLineList found;
  for (const MarkRow& marks : FindRows(builder)) {
    const RowRange rows = RowsOf(marks);
    const Surroundings around = SurroundingsOf(rows, builder.lines);
    if (around.letters == nullptr) continue;
    const int32_t x_height = around.letters->x_height_rows;
    if (!StandApart(marks, around.distance, x_height) ||
        !AreMarks(marks, builder.lines, x_height)) {
      continue;
    }
    // The bars of "=====" are one line.
    const bool goes_on = !found.empty() && 2 * (rows.top - found.back().text.bottom) < x_height;
    LineRecord& line = goes_on ? found.back() : found.emplace_back();
    line.claim = line.band = line.text = {goes_on ? line.text.top : rows.top, rows.bottom};
    line.letters_beside = around.letters;
    for (const FragmentList::iterator mark : marks) {
      line.main.splice(line.main.end(), builder.working, mark);
    }
    FragmentListSortByLeft(line.main);
  }
  while (!found.empty()) {
    const auto place = std::ranges::find_if(builder.lines, [&found](const LineRecord& line) {
      return line.text.top > found.front().text.top;
    });
    builder.lines.splice(place, found, found.begin());
  }
}

void MarkLineBorrowReferences(LineRecord& line) {
  const LineReferences& letters = line.letters_beside->references;
  LineReferences& references = line.references;
  const bool are_dots = line.main.size() > 1 && IsDot(*line.main.front(), letters.x_height);
  references.baseline = line.box.bottom + (are_dots ? 0 : letters.x_height / 2);
  references.top = references.baseline - (letters.baseline - letters.top);
  references.bottom = std::max(references.baseline, line.box.bottom);
  references.x_height = letters.x_height;
  references.median_height = letters.median_height;
  references.stroke_width_2_percent = letters.stroke_width_2_percent;
  references.stroke_width_5_percent = letters.stroke_width_5_percent;
  references.median_stroke_width_by_count = letters.median_stroke_width_by_count;
  references.median_stroke_width = letters.median_stroke_width;
}

}  // namespace dorvane
