#include "engine/prep/page_frames.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_changes.h"
#include "engine/prep/page_strips.h"
#include "engine/zones/letter_cells.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kRoughness = 3;  // pixels

// What a component may be, by its size and how much of that is ink.
struct Sizes {
  bool MayBeTickBox(const Rect& box) const {
    return 5 * std::abs(box.Width() - box.Height()) <= box.Height() && box.Height() <= y_inch / 4;
  }
  // A letter is never so much wider than high, nor so high.
  bool MayBeBox(const Rect& box) const {
    return box.Width() >= x_inch / 6 && box.Height() >= y_inch / 10 &&
           (2 * box.Width() >= 3 * box.Height() || box.Height() >= y_inch);
  }
  // Some rows cross two strokes, unlike those of a slanted line, whose box may be the whole page.
  bool MayHaveSides(const Rect& box, int32_t runs) const {
    return 2 * (runs - box.Height()) >= std::min(y_inch / 3, 3 * box.Height() / 4);
  }
  // Even a short word fills much of its frame where it touches it.
  bool MayBeAroundWord(const Rect& box, int64_t ink) const {
    return 5 * ink < 3 * RectArea(box) && box.Height() >= y_inch / 10 && box.Height() <= y_inch / 3;
  }
  bool MayBeFrame(const Rect& box, int64_t ink) const {
    return 2 * ink < RectArea(box) && (MayBeTickBox(box) || MayBeBox(box));
  }

  int32_t x_inch, y_inch;
};

Bitmap Drawn(const RunShape& shape) {
  Bitmap ink = BitmapForBox(shape.box);
  RunShapeDraw(shape, ink, {.x0 = shape.box.left, .y0 = shape.box.top});
  return ink;
}

// Corners may be round.
void ClearCorners(Bitmap& ink) {
  const int32_t side = std::min(ink.width(), ink.height()) / 3;
  const int32_t right = ink.width() - side, bottom = ink.height() - side;
  for (const int32_t x : {0, right}) {
    for (const int32_t y : {0, bottom}) RowsClearBox(ink, {x, y, x + side - 1, y + side - 1});
  }
}

// How long a stroke must be to be a rule of something so large.
int32_t LengthOfRule(int32_t size, int32_t inch) {
  return std::min(inch / 3, 3 * size / 4);
}

// The strokes along rows that are as long. Those of a scan have rough edges, and steps where they
// slope.
Bitmap StrokesAcross(const Bitmap& ink, int32_t length) {
  Bitmap strokes = MaskAfter(MorphDilate, ink, StrelVLine(kRoughness));
  MorphOpenLine(strokes, strokes, length);
  MaskKeep(strokes, ink);
  return strokes;
}
Bitmap StrokesDown(const Bitmap& ink, int32_t length) {
  Bitmap strokes = MaskAfter(MorphDilate, ink, StrelHLine(kRoughness));
  MorphOpenVLine(strokes, strokes, length);
  MaskKeep(strokes, ink);
  return strokes;
}

// A grid may be open on its left or right: its cells are closed.
bool HasSides(const Bitmap& across, const Bitmap& down, bool is_grid) {
  const int32_t right = across.width() - 1, bottom = across.height() - 1;
  const bool has_left = RectCountInk({0, 0, right / 4, bottom}, down) > 0;
  const bool has_right = RectCountInk({right - right / 4, 0, right, bottom}, down) > 0;
  return RectCountInk({0, 0, right, bottom / 4}, across) > 0 &&
         RectCountInk({0, bottom - bottom / 4, right, bottom}, across) > 0 &&
         (is_grid ? has_left || has_right : has_left && has_right);
}

// A rule with thin sides on it, at even distances: boxes for one letter each that are open at the
// top, or have only ticks between the letters.
bool IsComb(const Bitmap& across, const Bitmap& down, int32_t y_inch) {
  constexpr int32_t kFewestBoxes = 3;
  const int32_t height = across.height();
  if (height > y_inch / 2) return false;
  const Rect rule = BitmapInkBounds(across);
  if (4 * rule.top < 3 * height || 10 * rule.Width() < 9 * across.width()) return false;
  EngineVector<Rect> sides;
  for (const CcrObject& side : CcrExtract(down)) sides.push_back(side.box);
  const auto boxes = static_cast<int32_t>(sides.size()) - 1;
  if (boxes < kFewestBoxes) return false;
  const int32_t step = across.width() / boxes;
  if (step > 4 * height || height > 3 * step) return false;
  std::ranges::sort(sides, {}, &Rect::left);
  for (int32_t i = 0; i <= boxes; ++i) {
    const Rect& side = sides[static_cast<size_t>(i)];
    const int32_t place = i * (across.width() - 1) / boxes;
    if (8 * side.Width() > step || 5 * side.Height() < 4 * height ||
        5 * std::abs(side.MiddleX() - place) > step) {
      return false;
    }
  }
  return true;
}

int32_t HighestLetter(int32_t y_inch) {
  return y_inch / 5;
}

// Removes what is no letter. False when something is larger than one.
bool KeepLetters(Bitmap& ink, int32_t y_inch) {
  const int32_t dot = y_inch / 50;
  Bitmap dots = BitmapCloneBlank(ink);
  for (const CcrObject& part : CcrExtract(ink, {.with_shapes = true})) {
    if (part.box.Height() > HighestLetter(y_inch)) return false;
    if (std::max(part.box.Width(), part.box.Height()) <= dot) RunShapeDraw(part.shape, dots);
  }
  MaskRemove(ink, dots);
  return true;
}

// A component as a frame, a grid or a comb, which is made of thin rules. Letters that touch them
// are no part of it. Nothing when it isn't one. `ink` is the component as it is drawn.
PageFrame FrameOf(const RunShape& shape, Bitmap ink, int32_t x_inch, int32_t y_inch) {
  constexpr int kCellsOfGrid = 4;
  const Bitmap across = StrokesAcross(ink, LengthOfRule(ink.width(), x_inch));
  const Bitmap down = StrokesDown(ink, LengthOfRule(ink.height(), y_inch));
  if (!HasSides(across, down, RunShapeHoleCount(shape) >= kCellsOfGrid) &&
      !IsComb(across, down, y_inch)) {
    return {};
  }
  if (!BitmapIsEmpty(MaskAfter(MorphOpenVLine, across, y_inch / 20))) return {};
  Bitmap letters = BitmapClone(ink);
  MaskRemove(letters, across);
  MaskRemove(letters, down);
  if (RunShapeHoleCount(shape) == 1) ClearCorners(letters);
  // What is as small as a letter holds none. An m has four sides, too, and then some.
  const int share = shape.box.Height() > HighestLetter(y_inch) ? 2 : 20;
  if (share * BitmapCountPixels(letters) > BitmapCountPixels(ink) ||
      !KeepLetters(letters, y_inch)) {
    return {};
  }
  MaskRemove(ink, letters);
  PageFrame frame = {BitmapToRunShape(ink), BitmapToRunShape(across), BitmapToRunShape(down)};
  for (RunShape* part : {&frame.ink, &frame.rows, &frame.uprights}) {
    RunShapeExpandX(*part, 0, shape.box.left, shape.box.top);
  }
  return frame;
}

// The white rectangles that a component encloses, within its box. Corners may be round.
EngineVector<Rect> RectanglesIn(const Bitmap& ink, int32_t least_width, int32_t y_inch) {
  const Rect inner = {1, 1, ink.width() - 2, ink.height() - 2};
  EngineVector<Rect> boxes;
  for (const CcrObject& hole : CcrExtract(ink, {.connectivity = IpConnectivity::kFour,
                                               .white = true,
                                               .least_width = least_width,
                                               .least_height = y_inch / 14})) {
    const bool is_full = 10 * int64_t{hole.pixel_count} >= 9 * RectArea(hole.box);
    if (is_full && RectIntersection(hole.box, inner) == hole.box) boxes.push_back(hole.box);
  }
  return boxes;
}

// As those of a chart do. The cells of a table have sides in common, or sides that touch.
bool StandApart(const EngineVector<Rect>& boxes, int32_t y_inch) {
  const int32_t reach = y_inch / 14;
  for (size_t i = 0; i < boxes.size(); ++i) {
    for (size_t j = 0; j < i; ++j) {
      if (RectsOverlap(RectGrown(boxes[i], reach, reach), boxes[j])) return false;
    }
  }
  return boxes.size() > 1;
}

// In a drawing, white may end at something larger than the side of a box.
bool EndsAtLargerInk(const Rect& white, const Bitmap& ink, int32_t distance) {
  const Rect whole = {0, 0, ink.width() - 1, ink.height() - 1};
  const auto ink_within = [&](int32_t reach) {
    return RectCountInk(RectIntersection(RectGrown(white, reach, reach), whole), ink);
  };
  return 2 * (ink_within(distance) - ink_within(distance - 1)) > white.Width() + white.Height();
}

// Removes letters that touch the lines. The heads of arrows are heavier than the strokes of
// letters.
void RemoveLetters(Bitmap& lines, const Bitmap& strokes, int32_t y_inch) {
  const int32_t heavy = y_inch / 24;
  Bitmap heads = MaskAfter(MorphOpenLine, lines, heavy);
  MorphOpenVLine(heads, heads, heavy);
  Bitmap others = BitmapClone(lines);
  MaskRemove(others, strokes);
  Bitmap marks = BitmapClone(others);
  MaskAdd(marks, heads);
  MaskRemove(others, MaskReached(heads, marks, ReconstructMode::kEightConnected));
  Bitmap letters = BitmapCloneBlank(lines);
  for (const CcrObject& piece : CcrExtract(others, {.with_shapes = true})) {
    if (piece.box.Height() <= HighestLetter(y_inch)) RunShapeDraw(piece.shape, letters);
  }
  MaskRemove(lines, letters);
}

// The boxes of a chart, and last the lines between them, which make one component with them.
// Nothing when no box holds text.
PageFrames ChartOf(const RunShape& shape, const Bitmap& ink, const EngineVector<Rect>& boxes,
                   const Bitmap& page, int32_t x_inch, int32_t y_inch) {
  const Rect whole = {0, 0, ink.width() - 1, ink.height() - 1};
  const int32_t left = shape.box.left, top = shape.box.top;
  PageFrames chart;
  Bitmap lines = BitmapClone(ink), sides = BitmapCloneBlank(ink);
  for (const Rect& inside : boxes) {
    const Rect on_page = {left + inside.left, top + inside.top, left + inside.right,
                          top + inside.bottom};
    if (100 * RectCountInk(on_page, page) < RectArea(inside)) continue;
    if (EndsAtLargerInk(inside, ink, y_inch / 18)) continue;
    const Rect box = RectIntersection(RectGrown(inside, y_inch / 40, y_inch / 40), whole);
    RunShape part = BitmapToRunShape(MaskPart(ink, box));
    RunShapeExpandX(part, 0, left + box.left, top + box.top);
    PageFrame frame = FrameOf(part, Drawn(part), x_inch, y_inch);
    if (frame.uprights.IsEmpty()) continue;
    RunShapeDraw(frame.ink, sides, {.x0 = left, .y0 = top});
    RowsClearBox(lines, inside);  // letters that touch a side
    chart.push_back(std::move(frame));
  }
  if (chart.empty()) return chart;
  MaskRemove(lines, sides);
  const Bitmap across = StrokesAcross(lines, LengthOfRule(ink.width(), x_inch));
  const Bitmap down = StrokesDown(lines, LengthOfRule(ink.height(), y_inch));
  Bitmap strokes = BitmapClone(across);
  MaskAdd(strokes, down);
  RemoveLetters(lines, strokes, y_inch);
  // What is left beside the strokes and is larger than the head of an arrow.
  Bitmap others = BitmapClone(lines), slanted = BitmapCloneBlank(lines);
  MaskRemove(others, strokes);
  for (const CcrObject& piece : CcrExtract(others, {.with_shapes = true})) {
    if (piece.box.Height() > HighestLetter(y_inch)) RunShapeDraw(piece.shape, slanted);
  }
  PageFrame rest = {BitmapToRunShape(lines), BitmapToRunShape(across), BitmapToRunShape(down),
                    BitmapToRunShape(slanted)};
  for (RunShape* part : {&rest.ink, &rest.rows, &rest.uprights, &rest.slanted}) {
    RunShapeExpandX(*part, 0, left, top);
  }
  if (!rest.ink.IsEmpty()) chart.push_back(std::move(rest));
  return chart;
}

// In some typefaces an o or a D is made of four straight strokes. It is heavier than a box, and
// round at corners.
bool IsSquareLetter(const Bitmap& ink) {
  const int32_t side = std::max(std::min(ink.width(), ink.height()) / 8, 1);
  const int32_t right = ink.width() - side, bottom = ink.height() - side;
  int64_t in_corners = 0;
  for (const int32_t x : {0, right}) {
    for (const int32_t y : {0, bottom}) {
      in_corners += RectCountInk({x, y, x + side - 1, y + side - 1}, ink);
    }
  }
  return in_corners <= 2 * int64_t{side} * side &&
         3 * BitmapCountPixels(ink) > int64_t{ink.width()} * ink.height();
}

// Four straight strokes, each within a quarter of the box from its edge.
bool HasStrokeAtEachSide(const Bitmap& ink, const Rect& box) {
  const int32_t reach = std::min(box.Width(), box.Height()) / 4;
  const auto has_stroke = [&](Rect line, int32_t step_x, int32_t step_y) {
    for (int32_t i = 0; i < reach; ++i) {
      if (6 * RectCountInk(line, ink) >= 5 * RectArea(line)) return true;
      line = {line.left + step_x, line.top + step_y, line.right + step_x, line.bottom + step_y};
    }
    return false;
  };
  return has_stroke({box.left, box.top, box.right, box.top}, 0, 1) &&
         has_stroke({box.left, box.bottom, box.right, box.bottom}, 0, -1) &&
         has_stroke({box.left, box.top, box.left, box.bottom}, 1, 0) &&
         has_stroke({box.right, box.top, box.right, box.bottom}, -1, 0);
}

// Strokes around nothing of its own.
bool IsTickBox(const Bitmap& ink) {
  const int32_t width = ink.width(), height = ink.height();
  const int32_t reach = std::min(width, height) / 4;
  return RectCountInk({reach, reach, width - 1 - reach, height - 1 - reach}, ink) == 0 &&
         HasStrokeAtEachSide(ink, {0, 0, width - 1, height - 1});
}

// Those that hold the day of a date, or its month.
bool IsPairOfCells(const EngineVector<Rect>& boxes) {
  return boxes.size() == 2 && StandAlike(boxes[0], boxes[1], kRoughness);
}

// That of the thinnest side of a frame; letters or the next frame may touch the others.
int32_t ThicknessAround(const Rect& inside, const Bitmap& ink, int32_t most) {
  const auto& [left, top, right, bottom] = inside;
  int32_t thinnest = most;
  const auto measure = [&](Rect line, int32_t step_x, int32_t step_y) {
    int32_t thickness = 0;
    while (thickness < thinnest && 4 * RectCountInk(line, ink) >= 3 * RectArea(line)) {
      line = {line.left + step_x, line.top + step_y, line.right + step_x, line.bottom + step_y};
      ++thickness;
    }
    thinnest = thickness;
  };
  measure({left, top - 1, right, top - 1}, 0, -1);
  measure({left, bottom + 1, right, bottom + 1}, 0, 1);
  measure({left - 1, top, left - 1, bottom}, -1, 0);
  measure({right + 1, top, right + 1, bottom}, 1, 0);
  return thinnest;
}

// Whether it is what many noughts hold: a stroke that rises from the left to the right.
bool IsStrokeOfNought(const Bitmap& middle) {
  const int32_t right = middle.width() - 1, bottom = middle.height() - 1;
  const Rect at_left = BitmapInkBounds(MaskPart(middle, {0, 0, 0, bottom}));
  const Rect at_right = BitmapInkBounds(MaskPart(middle, {right, 0, right, bottom}));
  return at_right.top >= 0 && at_right.bottom < at_left.top;
}

// Letters have round corners, and at most a bar in their middle.
bool IsAroundWord(const Rect& inside, int32_t thickness, const Bitmap& ink, const Bitmap& middle) {
  const int32_t half = (thickness + 1) / 2;
  const auto& [left, top, right, bottom] = RectGrown(inside, half, half);
  const auto is_inked = [&ink](const Rect& line) {
    return 20 * RectCountInk(line, ink) >= 19 * RectArea(line);
  };
  return 5 * thickness <= inside.Height() && is_inked({left, top, right, top}) &&
         is_inked({left, bottom, right, bottom}) && is_inked({left, top, left, bottom}) &&
         is_inked({right, top, right, bottom}) &&
         5 * BitmapInkBounds(middle).Height() >= 2 * inside.Height() && !IsStrokeOfNought(middle);
}

// Frames as low as a line and close around its words, like those of the links in a document. They
// part nothing, unlike the cells of a table, which stand side by side. That of the next line may
// touch them. None when the component is something else.
PageFrames WordFramesOf(const Rect& place, const Bitmap& ink, const Bitmap& page, int32_t x_inch,
                        int32_t y_inch) {
  const Rect whole = {0, 0, ink.width() - 1, ink.height() - 1};
  const auto on_page = [&place](const Rect& box) -> Rect {
    return {place.left + box.left, place.top + box.top, place.left + box.right,
            place.top + box.bottom};
  };
  Bitmap strokes = MaskAfter(MorphOpenLine, ink, x_inch / 16);  // without most of the letters
  MaskAdd(strokes, MaskAfter(MorphOpenVLine, ink, y_inch / 14));
  EngineVector<Rect> insides;
  for (const CcrObject& hole : CcrExtract(strokes, {.connectivity = IpConnectivity::kFour,
                                                   .white = true,
                                                   .least_width = x_inch / 18,
                                                   .least_height = y_inch / 14})) {
    const Rect& box = hole.box;
    if (RectIntersection(box, RectGrown(whole, -1, -1)) != box) continue;
    const int64_t area = RectArea(box);
    const bool is_filled = 20 * RectCountInk(on_page(box), page) >= area;
    const auto is_beside = [&box](const Rect& other) {
      return box.top < other.bottom && other.top < box.bottom;
    };
    if (box.Height() > HighestLetter(y_inch) || 4 * int64_t{hole.pixel_count} < 3 * area ||
        !is_filled || std::ranges::any_of(insides, is_beside)) {
      return {};
    }
    insides.push_back(box);
  }
  PageFrames frames;
  for (const Rect& inside : insides) {
    const int32_t thickness = ThicknessAround(inside, ink, y_inch / 40);
    const Rect middle = RectGrown(inside, -inside.Width() / 4, -inside.Height() / 5);
    if (!IsAroundWord(inside, thickness, ink, MaskPart(page, on_page(middle)))) return {};
    const int32_t most = 3 * thickness / 2 + 1;
    const Rect box = RectIntersection(RectGrown(inside, most, most), whole);
    const Bitmap part = MaskPart(ink, box);
    Bitmap sides = StrokesAcross(part, std::min(x_inch / 3, inside.Width()));
    MaskAdd(sides, StrokesDown(part, inside.Height()));
    RunShape frame = BitmapToRunShape(sides);
    if (frame.IsEmpty()) continue;
    RunShapeExpandX(frame, 0, on_page(box).left, on_page(box).top);
    frames.push_back({std::move(frame), {}, {}});
  }
  return frames;
}

bool IsInPicture(const Rect& box) {
  for (const int picture : ZoneWalk(ZoneClass::kPicture)) {
    if (RectIntersection(ZoneGetBox(picture), box) == box) return true;
  }
  return false;
}

bool IsBlank(int zone) {
  RunShape built;
  const ZoneShape own = ZoneGetRunShape(zone, built);
  return own.shape != nullptr &&
         RunShapeCountInk(*own.shape, PageView(CurrentPage()), {.y_shift = own.row_shift}) == 0;
}

// The masks of rules have no sides of tick boxes, or of those around single letters.
void AddSides(const PageFrame& box) {
  const auto& [left, top, right, bottom] = box.ink.box;
  const int64_t length = 2 * (int64_t{right} - left + bottom - top);
  const int32_t thickness = static_cast<int32_t>((RunShapeArea(box.ink) + length / 2) / length);
  const int32_t half = thickness / 2;
  for (const int32_t y : {top + half, bottom - half}) {
    RuleLinesHorizontal().push_back({left, y, right, y, thickness});
  }
  for (const int32_t x : {left + half, right - half}) {
    RuleLinesVertical().push_back({x, top, x, bottom, thickness});
  }
}

// The lines of a chart, which go round nothing.
bool IsBetweenBoxes(const PageFrame& frame) {
  return !frame.slanted.IsEmpty() || RunShapeHoleCount(frame.ink) == 0;
}

// Tells the building of words which of them hold single letters, and which ticks. `rest` is the
// page without them.
void FindLetterCells(const PageFrames& frames, const Bitmap& rest) {
  const int32_t x_inch = CurrentPage().x_resolution, y_inch = CurrentPage().y_resolution;
  EngineVector<Rect> insides;
  for (const PageFrame& frame : frames) {
    const Rect& place = frame.ink.box;
    Bitmap ink = Drawn(frame.ink);
    const bool is_open = RunShapeHoleCount(frame.ink) == 0;
    if (is_open) RowsFillBox(ink, {0, 0, ink.width() - 1, 0});
    for (const Rect& box : RectanglesIn(ink, x_inch / 10, y_inch)) {
      Rect inside = {place.left + box.left, place.top + box.top, place.left + box.right,
                     place.top + box.bottom};
      // Letters rise above ticks.
      if (is_open) inside.top = std::clamp(inside.bottom - inside.Width(), 0, inside.top);
      insides.push_back(inside);
    }
  }
  LetterCellsFind(insides, rest);
  const Sizes sizes{x_inch, y_inch};
  EngineVector<Rect> small;
  for (const PageFrame& frame : frames) {
    if (frame.rows.IsEmpty() && sizes.MayBeTickBox(frame.ink.box)) small.push_back(frame.ink.box);
  }
  TickBoxesKeep(small);
}

// Zoning takes a box for a table. Without its rules, the text in it is like any other.
void TreatBoxesAsText(const PageFrames& frames) {
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    const ZoneType type = ZoneGetType(zone);
    if (type != ZoneType::kTable && type != ZoneType::kFramed) continue;
    bool has_box = false, has_grid = false;
    for (const PageFrame& frame : frames) {
      if (!RectsOverlap(frame.ink.box, ZoneGetBox(zone))) continue;
      if (IsBetweenBoxes(frame)) continue;
      (RunShapeHoleCount(frame.ink) == 1 ? has_box : has_grid) = true;
    }
    if (has_box && !has_grid) ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kPlain}});
  }
}

constexpr CcrOptions kPieces = {.least_width = 12, .least_height = 12};  // pixels

// Few pieces of a page need their shapes.
CcrObject WithShape(const CcrObject& piece, const Bitmap& page) {
  CcrOptions options = kPieces;
  options.with_shapes = true;
  const auto is_it = [&piece](const IpFoundComponent& found) {
    return found.seed_column == piece.seed_x && found.seed_row == piece.seed_y;
  };
  CcrResult found = CcrExtract({page, piece.box}, options, is_it);
  return found.empty() ? piece : std::move(found.front());
}

}  // namespace

CcrResult PagePieces() {
  return CcrExtract(PageView(CurrentPage()), kPieces);
}

PageFrames FindPageFrames(const CcrResult& pieces) {
  const Bitmap page = PageView(CurrentPage());
  const int32_t x_inch = CurrentPage().x_resolution, y_inch = CurrentPage().y_resolution;
  const Sizes sizes{x_inch, y_inch};
  PageFrames frames;
  // Few letters have straight strokes at all sides, and fewer stand in line with their like.
  const auto is_one_of_many = [&](const Rect& box) {
    const auto is_like = [&box](const CcrObject& piece) {
      const Rect& other = piece.box;
      return other != box && std::abs(box.Width() - other.Width()) <= kRoughness &&
             std::abs(box.Height() - other.Height()) <= kRoughness &&
             (std::abs(box.top - other.top) <= kRoughness ||
              std::abs(box.left - other.left) <= kRoughness);
    };
    return HasStrokeAtEachSide(page, box) && std::ranges::any_of(pieces, is_like);
  };
  // A tick box, or one around a figure or a short word, which holds more than its own ink, or is
  // one of many.
  const auto may_be_small_box = [&](const Rect& box, int64_t ink) {
    return sizes.MayBeTickBox(box) ||
           (!sizes.MayBeBox(box) && box.Height() <= y_inch / 2 &&
            (5 * RectCountInk(box, page) > 6 * ink || is_one_of_many(box)));
  };
  const auto may_be_frame = [&](const Rect& box, int64_t ink, int32_t runs) {
    if (!sizes.MayHaveSides(box, runs)) return false;
    // Most letters of that size have no strokes at all sides.
    if (3 * ink < 2 * RectArea(box) && may_be_small_box(box, ink))
      return HasStrokeAtEachSide(page, box);
    return sizes.MayBeFrame(box, ink) ||
           (sizes.MayBeAroundWord(box, ink) && HasStrokeAtEachSide(page, box));
  };
  for (const CcrObject& piece : pieces) {
    if (!may_be_frame(piece.box, piece.pixel_count, piece.run_count)) continue;
    CcrObject object = WithShape(piece, page);
    RunShape& shape = object.shape;
    if (shape.IsEmpty()) continue;  // it has too many runs
    const Bitmap ink = Drawn(shape);
    PageFrames around_words = WordFramesOf(shape.box, ink, page, x_inch, y_inch);
    if (!around_words.empty()) {
      std::ranges::move(around_words, std::back_inserter(frames));
      continue;
    }
    if (3 * int64_t{object.pixel_count} >= 2 * RectArea(object.box)) continue;
    if (may_be_small_box(object.box, object.pixel_count)) {
      if (IsTickBox(ink) && !IsSquareLetter(ink)) {
        frames.push_back({std::move(shape), {}, {}});
      } else if (IsPairOfCells(RectanglesIn(ink, x_inch / 10, y_inch))) {
        PageFrame frame = FrameOf(shape, BitmapClone(ink), x_inch, y_inch);
        if (!frame.ink.IsEmpty()) frames.push_back({std::move(frame.ink), {}, {}});
      }
      continue;
    }
    if (!sizes.MayBeFrame(object.box, object.pixel_count)) continue;
    const EngineVector<Rect> boxes = RectanglesIn(ink, x_inch / 6, y_inch);
    if (!StandApart(boxes, y_inch)) {
      PageFrame frame = FrameOf(shape, BitmapClone(ink), x_inch, y_inch);
      if (!frame.uprights.IsEmpty()) {
        frames.push_back(std::move(frame));
        continue;
      }
    }
    std::ranges::move(ChartOf(shape, ink, boxes, page, x_inch, y_inch), std::back_inserter(frames));
  }
  return frames;
}

Bitmap FrameRulesMask(const PageFrames& frames, RunShape PageFrame::*rules, const Bitmap& like,
                      const ReductionShifts& scale) {
  Bitmap mask = BitmapCloneBlank(like);
  for (const PageFrame& frame : frames) {
    RunShapeDraw(frame.*rules, mask, {.x_shift = -scale.x, .y_shift = -scale.y});
  }
  return mask;
}

Bitmap WithoutFrames(const PageFrames& frames, const Bitmap& page) {
  Bitmap ink = BitmapCloneBlank(page), rest = BitmapClone(page);
  for (const PageFrame& frame : frames) RunShapeDraw(frame.ink, ink);
  MaskRemove(rest, ink);
  return rest;
}

void ErasePageFrames(const PageFrames& frames) {
  if (frames.empty()) return LetterCellsFree();
  for (const PageFrame& frame : frames) {
    if (IsInPicture(frame.ink.box)) continue;
    PageErase(frame.ink);
    if (frame.rows.IsEmpty() && !IsBetweenBoxes(frame)) AddSides(frame);
  }
  FindLetterCells(frames, PageView(CurrentPage()));
  TreatBoxesAsText(frames);
  ZoneLinesResetAll();
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (!ZoneIsOfHost(zone) && IsBlank(zone)) ZoneRemove(zone);
  }
}

void HideFramesFromHostZones() {
  const PageFrames frames = FindPageFrames();
  LetterCellsFree();
  if (frames.empty()) return PageLinesDropHostImage();
  EngineVector<uint32_t> memory;
  const PageRecord image = PageCopy(CurrentPage(), memory);
  for (const PageFrame& frame : frames) PageErase(frame.ink, image);
  FindLetterCells(frames, PageView(image));
  PageLinesSetHostImage(image, std::move(memory));
}

}  // namespace dorvane
