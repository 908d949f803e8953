/*
 * Builds the mask of solid regions and corrects it in later steps. The basic way is the same in
 * several places: erosion leaves cores that thin print doesn't have, and the regions grow back
 * from them within a mask of dense ink, with strips of white cut out so that neighbours don't
 * join. Further functions add areas of bars, release lines of text, grow the regions into ink
 * beside them, take border lines off and close gaps. The masks differ in scale by factors of two,
 * so steps that combine them reduce or expand first.
 */
#include "engine/prep/solid_mask.h"

#include <algorithm>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/image_region.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"

namespace dorvane {
namespace {

using enum ReconstructMode;

// Lengths are parts of 75 to the inch, as PrepMaskParams::Across and Down take them.
constexpr int kCoreSide = 5;

Bitmap Smoothed(const Bitmap& mask) {
  Bitmap smooth = BitmapCloneBlank(mask);
  MorphCompound(mask, smooth, 2, SmoothingGroups::kBoth, 1);
  return smooth;
}

// White that runs through half of the image parts what lies on either side of it.
Bitmap Corridors(const Bitmap& mask) {
  // The filter runs on the inverse, so what comes back is white marked as set, ready to be removed
  // from a mask.
  return MaskLongRuns(MaskInverse(mask), mask.width() / 2, mask.height() / 2);
}

// Rules are one pixel thick at this scale, where they're no part of something larger.
void RemoveThinLines(const PrepMaskParams& params, Bitmap& ink) {
  constexpr int kLeastLine = 10;
  Bitmap lines = BitmapCloneBlank(ink), thick = BitmapCloneBlank(ink);
  MorphOpenLine(ink, lines, params.Across(kLeastLine));
  MorphOpenVLine(ink, thick, params.Down(kLeastLine));
  MaskAdd(lines, thick);
  // The upright lines are already in lines, so thick is used again, for ink at least two pixels
  // wide and high. Taking it out of lines saves the solid areas, which have long runs as well.
  MorphOpen(ink, thick, kStrelBox2x2);
  MaskRemove(lines, thick);
  MaskRemove(ink, lines);
}

// Joins dense ink into areas, which wide strips of white keep apart, and drops thin strokes.
Bitmap DenseAreas(const PrepMaskParams& params, const Bitmap& ink) {
  constexpr int kTall = 10;
  Bitmap tall = BitmapCloneBlank(ink);
  BitmapRunFilterV(ink, params.Down(kTall), tall);

  constexpr int kWidth = 2, kHeight = 3;
  Bitmap strokes = BitmapCloneBlank(ink), cores = BitmapCloneBlank(ink);
  // At least 2, because opening with a single pixel would keep every stroke.
  MorphOpenLine(ink, strokes, std::max(params.Across(kWidth), 2));
  MorphOpenVLine(strokes, cores, params.Down(kHeight));
  // The cores only pick strokes; the strokes they touch come back whole.
  Bitmap areas = MaskReached(cores, strokes, kEightConnected);
  MaskAdd(areas, tall);

  constexpr int kWideWhite = 40, kTallWhite = 30;
  // The white is measured before the closing, which could bridge it, and removed after. The limits
  // of a quarter of the image let a small image have such strips too.
  const Bitmap white =
      MaskLongRuns(MaskInverse(areas), std::min(params.Across(kWideWhite), ink.width() / 4),
                   std::min(params.Down(kTallWhite), ink.height() / 4));
  areas = MaskClosedByBox(areas, 3, 3);
  MaskRemove(areas, white);
  return areas;
}

// Only cuts the thinnest connections.
Bitmap OpenedAreas(const PrepMaskParams& params, const Bitmap& ink) {
  constexpr int kEnough = 60;
  // A direction is opened by two pixels only from 60 to the inch up. With 75 across and 50 down,
  // the element is two wide and one high; with both lower, it is a point and the ink stays as it
  // is.
  const bool is_wide = params.resolution.x >= kEnough, is_high = params.resolution.y >= kEnough;
  Bitmap areas = BitmapCloneBlank(ink);
  MorphOpen(
      ink, areas,
      is_wide ? (is_high ? kStrelBox2x2 : kStrelH2Left) : (is_high ? kStrelV2Bottom : kStrelPoint));
  return areas;
}

// Adds a pixel on every side, twice, but stays within the mask.
void Grow(Bitmap& part, const Strel& element, const Bitmap& mask) {
  // Keeping to the mask after each step stops the second one from starting outside it, so a gap of
  // one pixel isn't crossed.
  for (int i = 0; i < 2; ++i) {
    MorphDilate(part, part, element);
    MaskKeep(part, mask);
  }
}

// The edges of the image.
Bitmap Bands(const Bitmap& like, const Strel& line) {
  // A full image loses its sides where the line would stick out. Taking the rest away leaves
  // strips there: left and right for a level line, top and bottom for an upright one.
  Bitmap all = MaskInverse(BitmapCloneBlank(like));
  MaskRemove(all, MaskAfter(MorphErode, all, line));
  return all;
}

// Whether many strokes run down through the image, and white between them. Screens and large type
// look the same at a reduced scale.
bool AreBars(const Bitmap& ink) {
  constexpr int64_t kLeastWhite = 15, kMost = 60;  // percent
  constexpr int kFewest = 12;
  int count = 0;
  // Counts the strokes on the middle row, which is quick and turns away ink with fewer than
  // twelve.
  ImageRegion(ink).VisitRuns(ink.height() / 2, InkColour::kBlack, [&count](IpRun) { ++count; });
  if (count < kFewest) return false;
  const auto area_through = [&ink](IpRunMeasure colour) {
    EngineVector<int32_t> counts(static_cast<size_t>(ink.height()) + 1);
    BitmapColumnRunHistogram(ink, counts, {.measure = colour, .edge_runs = true});
    int64_t pixels = 0;
    // Columns count where a run has nine tenths of the height or more: with a height of 100 there
    // are 101 entries, and the sum starts at 90. Length times count gives the pixels in such runs.
    for (size_t length = counts.size() * 9 / 10; length < counts.size(); ++length) {
      pixels += static_cast<int64_t>(length) * counts[length];
    }
    return pixels;
  };
  const int64_t area = int64_t{ink.width()} * ink.height();
  const int64_t white = area_through(IpRunMeasure::kWhite);
  // On 200 by 100 pixels, white columns need 3000 of the 20000 and both colours together 12000.
  return 100 * white >= kLeastWhite * area &&
         100 * (white + area_through(IpRunMeasure::kBlack)) >= kMost * area;
}

// Bars along the sides of the image, and what runs from there along the other direction.
Bitmap BorderLines(const PrepMaskParams& params, const Bitmap& mask) {
  constexpr int kBlock = 18, kBand = 17;
  // Erosion across, opening down and dilation across leave what is large both ways. These blocks
  // are removed, so that a picture at the side isn't taken for a border line.
  Bitmap blocks = MaskAfter(MorphErodeLine, mask, params.Across(kBlock));
  MorphOpenVLine(blocks, blocks, params.Down(kBlock));
  MorphDilateLine(blocks, blocks, params.Across(kBlock));
  Grow(blocks, kStrelBox3x3, mask);
  Bitmap thin = BitmapClone(mask);
  MaskRemove(thin, blocks);

  const auto long_runs = [&thin](auto filter, int least) {
    Bitmap runs = BitmapCloneBlank(thin);
    filter(thin, least, runs);
    return runs;
  };
  // Upright runs of at least so many tenths of the height: 7 means 700 rows of 1000.
  const auto tall = [&](int tenths) {
    return long_runs(BitmapRunFilterV, thin.height() * tenths / 10);
  };
  const auto wide = [&](int tenths) {
    return long_runs(BitmapRunFilterH, thin.width() * tenths / 10);
  };
  const Bitmap sides = Bands(thin, StrelHLine(params.Across(kBand)));
  // Upright lines must cover seven tenths of the height and touch the strip at a side. They are
  // then widened, and level runs of three tenths that meet them are added.
  Bitmap lines = MaskReached(sides, tall(7), kFourConnected);
  MorphDilateLine(lines, lines, 3);
  MaskKeep(lines, thin);
  Bitmap branches = wide(3);
  Grow(branches, kStrelPlus3, thin);
  // The lines join the branches because growth stays within the second mask, and has to start
  // inside it.
  MaskAdd(branches, lines);
  lines = MaskReached(lines, branches, kFourConnected);

  const Bitmap ends = Bands(thin, StrelVLine(params.Down(kBand)));
  Bitmap bars = MaskReached(ends, wide(7), kFourConnected);
  Grow(bars, StrelVLine(3), thin);
  // The same again from top and bottom, with level bars as the start. The upright branches may be
  // shorter here, three tenths, but must reach a side.
  branches = MaskReached(sides, tall(3), kFourConnected);
  Grow(branches, kStrelPlus3, thin);
  MaskAdd(branches, bars);
  MaskAdd(lines, MaskReached(bars, branches, kFourConnected));
  return lines;
}

}  // namespace

// Works in place on solid and ink, so the caller can't use either as before. The cores of solid
// are grown back within the dense ink, closed, and written to mask at twice the scale. False means
// that no core was left; ink is then untouched.
bool SolidMaskBuild(Bitmap& solid, Bitmap& ink, const PrepMaskParams& params, SolidOutline outline,
                    Bitmap& mask) {
  BitmapFillMargins(mask, false);
  const int core_width = params.Across(kCoreSide), core_height = params.Down(kCoreSide);
  MorphErodeLine(solid, solid, core_width);
  MorphErodeVLine(solid, solid, core_height);
  if (BitmapIsEmpty(solid)) return false;

  RemoveThinLines(params, ink);
  const Bitmap areas = params.is_worn ? OpenedAreas(params, ink) : DenseAreas(params, ink);
  const Bitmap found = MaskReached(solid, areas, params.is_worn ? kFourConnected : kEightConnected);
  Bitmap closed = MaskClosedByBox(found, core_width, core_height);
  // Corridors come from the areas before closing, since closing may already have filled them.
  MaskRemove(closed, Corridors(found));
  if (outline == SolidOutline::kSmoothed) closed = Smoothed(closed);
  BitmapExpand2(closed, mask);
  BitmapFillMargins(mask, false);
  return true;
}

bool SolidMaskAddBars(const Bitmap& page, const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  constexpr int kHeight = 15, kGap = 6, kWidth = 60;
  // Tall strokes are joined across small gaps, and what is then still narrow is dropped. That only
  // gives candidates, as type can look the same here; AreBars decides on the page at full scale.
  Bitmap bars = MaskAfter(MorphOpenVLine, bitmaps.page_level1, params.Down(kHeight));
  MorphCloseLine(bars, bars, params.Across(kGap));
  MorphOpenLine(bars, bars, params.Across(kWidth));
  const auto [x_shift, y_shift] = params.resolution.shifts;
  bool found = false;
  for (const CcrObject& component : CcrExtract(bars, {.with_shapes = true})) {
    const Rect& box = component.box;
    const Bitmap ink = BitmapCopyArea(page, box.left << x_shift, box.top << y_shift,
                                      box.Width() << x_shift, box.Height() << y_shift);
    if (!AreBars(ink)) continue;
    // The shape is drawn at half its scale, which is the scale of the solid mask.
    RunShapeDraw(component.shape, bitmaps.solid_mask, {.x_shift = -1, .y_shift = -1});
    found = true;
  }
  return found;
}

Bitmap SolidMaskReleaseLines(const CcrResult& pieces, const PrepMaskParams& params,
                             PrepBitmaps& bitmaps) {
  constexpr int kSmallest = 3, kLargest = 14, kWidestSpace = 14;
  constexpr int32_t kShortestLine = 10;  // in heights of small letters
  const auto [x_shift, y_shift] = params.resolution.shifts;
  // Between the middles of letters there is white from line to line, however close these are. The
  // pieces lack those as narrow as an l, so that spaces are wider than on the page.
  Bitmap middles = BitmapCloneBlank(bitmaps.page_level1);
  RectList others;
  for (const CcrObject& piece : pieces) {
    // Pieces come in page coordinates and are brought to the scale of page_level1, where the
    // middles are drawn.
    const Rect box = {piece.box.left >> x_shift, piece.box.top >> y_shift,
                      piece.box.right >> x_shift, piece.box.bottom >> y_shift};
    if (box.Height() > params.Down(kLargest) || box.Width() > 2 * params.Across(kLargest)) {
      others.push_back(box);
    } else if (box.Height() >= params.Down(kSmallest)) {
      // A quarter is taken off above and below: of a box 12 high the middle 6 rows are filled.
      RowsFillBox(middles, RectGrown(box, 0, -box.Height() / 4));
    }
  }
  // Joins the middles of letters and words along a line. The white left between lines keeps them
  // apart.
  MorphCloseLine(middles, middles, params.Across(kWidestSpace));
  Bitmap released = BitmapCloneBlank(bitmaps.solid_mask);
  for (const CcrObject& line : CcrExtract(middles)) {
    if (line.box.Height() > params.Down(kLargest) ||
        line.box.Width() < kShortestLine * line.box.Height()) {
      // Too high for one line, or too short: middles 6 high must join to a width of 60.
      continue;
    }
    // A large piece that crosses the line's middle speaks for a picture, so the line stays in the
    // solid mask.
    const auto covers = [&line](const Rect& other) {
      return other.top < line.box.MiddleY() && other.bottom > line.box.MiddleY() &&
             other.left < line.box.right && other.right > line.box.left;
    };
    if (std::ranges::any_of(others, covers)) continue;
    // Gives back some of the height taken off before: 6 rows become 10. The shift then brings the
    // box to the solid mask's scale.
    const Rect box = RectGrown(line.box, 0, line.box.Height() / 3);
    RowsFillBox(released, {box.left >> 1, box.top >> 1, box.right >> 1, box.bottom >> 1});
  }
  // Cut to the solid mask first, so that exactly what is returned leaves it.
  MaskKeep(released, bitmaps.solid_mask);
  MaskRemove(bitmaps.solid_mask, released);
  return released;
}

void SolidMaskGrow(const Bitmap& lines_beside, PrepBitmaps& bitmaps) {
  Bitmap& solid = bitmaps.solid_mask;
  Bitmap ink = MaskReduced(bitmaps.page_level1);
  // Taken before the solid regions are added to ink, because the search for text needs the page's
  // ink alone.
  const Bitmap coarse_ink = MaskReduced(ink);
  MaskAdd(ink, solid);
  // Ink that survives the erosion brings back what it is connected to, so thin strokes standing
  // alone are left out.
  const Bitmap thick =
      MaskReduced(MaskReached(MaskAfter(MorphErode, ink, kStrelBox2x2), ink, kEightConnected));
  const Bitmap coarse_solid = MaskReduced(solid);

  // Lines of text: what closes up both ways, and is long and low.
  constexpr int kTextGap = 20, kTextLength = 9;
  Bitmap others = BitmapClone(coarse_ink);
  // Ink within a pixel of a solid region isn't considered as text, as it may be the region's own
  // edge.
  MaskRemove(others, MaskAfter(MorphDilate, coarse_solid, kStrelBox3x3));
  const Bitmap closed = MaskAfter(MorphClose, others, kStrelBox4x4);
  Bitmap lines = MaskAfter(MorphCloseLine, closed, kTextGap);
  // Only what is closed both across and down counts, so a lone row of letters doesn't stretch up
  // or down.
  MaskKeep(lines, MaskAfter(MorphCloseVLine, closed, kTextGap));
  MorphOpenLine(lines, lines, kTextLength);
  Bitmap text =
      MaskReached(MaskAfter(MorphDilate, lines, kStrelBox3x3), coarse_ink, kFourConnected);
  // The caller's lines may be a bitmap without memory, and are then passed over.
  if (lines_beside) MaskAdd(text, MaskReduced(lines_beside));

  constexpr int kInkGap = 30;
  Bitmap room = BitmapClone(coarse_ink);
  MaskRemove(room, text);
  MaskAdd(room, coarse_solid);
  MorphClose(room, room, kStrelBox6x6);
  // The closing may have filled space over the text again, so the text is cut out a second time.
  MaskRemove(room, text);
  MaskKeep(room, MaskAfter(MorphCloseVLine, thick, kInkGap));
  MaskKeep(room, MaskAfter(MorphCloseLine, thick, kInkGap));
  // Growth starts from the solid regions and follows connected room, so ink apart from them isn't
  // added.
  MaskAdd(solid, MaskExpanded(MaskReached(coarse_solid, room, kFourConnected)));
  // Comes last, since page_level1 is read above. What is now solid leaves the page's ink, at a
  // shift of one for the scale.
  BitmapCombineScaled(bitmaps.page_level1, solid, 1, 1, RasterOpCode::kAndNot);
}

void SolidMaskBorderClean(const PrepMaskParams& params, Bitmap& mask, Bitmap& page_level2_text) {
  Bitmap rest = MaskReduced(mask);
  const Bitmap borders = BorderLines(params, rest);
  // Without border lines both masks stay as they were.
  if (BitmapIsEmpty(borders)) return;
  MaskRemove(rest, borders);
  // Goes to the text before the cores are looked for, so small pieces that the mask is about to
  // lose are kept there.
  MaskAdd(page_level2_text, MaskExpanded(rest));
  Bitmap cores = MaskAfter(MorphErodeLine, rest, params.Across(kCoreSide));
  MorphErodeVLine(cores, cores, params.Down(kCoreSide));
  mask = MaskExpanded(MaskReached(cores, rest, kEightConnected));
}

void SolidMaskClose(const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  Bitmap& solid = bitmaps.solid_mask;
  // The text, thinned by erosion, only helps to find the corridors. It isn't closed into the solid
  // mask itself.
  Bitmap filled = BitmapClone(solid);
  if (bitmaps.text_mask) MaskAdd(filled, MaskAfter(MorphErode, bitmaps.text_mask, kStrelBox5x5));
  Bitmap barrier = Corridors(filled);
  MaskAdd(barrier, bitmaps.h_rule_mask);
  MaskAdd(barrier, bitmaps.v_rule_mask);

  constexpr int kWidestGap = 20;
  Bitmap closed = MaskClosedByBox(solid, params.Across(kWidestGap), params.Down(kWidestGap));
  // The barrier is removed after the closing, which would otherwise join regions across a rule or
  // a corridor. Smoothing comes after that and works on the edges as cut.
  MaskRemove(closed, barrier);
  solid = Smoothed(closed);
}

}  // namespace dorvane
