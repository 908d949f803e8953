// Pictures, halftones and noise within a text zone, told from its text by their texture.
//
// Texture has places: only where page preparation has found pictures or solid regions, or where
// specks crowd, does it count as such. On pages without any of this the pass ends early.
#include <algorithm>
#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"
#include "engine/fragments/fragment_shape.h"
#include "engine/lines/fragment_texture.h"
#include "engine/lines/line_passes.h"
#include "engine/zones/page_record.h"
#include "engine/zones/working_resolution.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr uint32_t kMostRuns = 65'536;  // fragments with more have no shape

// The place shifts down and RectDraw up, hence the minus signs.
void PaintBox(const FragmentBox& box, Bitmap& mask, const PolygonPlace& place) {
  RectDraw(box, mask,
           {.x0 = place.x0, .y0 = place.y0, .x_shift = -place.x_shift, .y_shift = -place.y_shift});
}

Bitmap Reconstruct(Bitmap& marker, Bitmap& mask) {
  constexpr int kRounds = 4;
  Bitmap reached = BitmapCloneBlank(mask);
  MorphReconstruct(marker, mask, reached, ReconstructMode::kEightConnected, kRounds);
  return reached;
}

// --- Places of texture ---

// A mask over the zone's part of the page, at half the scale of zone labels.
struct ZoneMask {
  // Left and top are rounded down, right and bottom to the nearest. With a shift of 4, page
  // columns 100 to 1000 become mask columns 6 to 63, a width of 58. The bitmap starts blank, and
  // stays so if there are neither reserved regions nor crowded specks.
  ZoneMask(int zone, const LineBuildParams& params) {
    const ReductionShifts shifts = ZoningReductionShifts(params.x_resolution, params.y_resolution);
    place.x_shift = shifts.x + 1;
    place.y_shift = shifts.y + 1;
    const Rect box = RectIntersection(ZoneGetBox(zone), CurrentPage().Box());
    place.x0 = box.left >> place.x_shift;
    place.y0 = box.top >> place.y_shift;
    const int32_t right = (box.right + (1 << (place.x_shift - 1))) >> place.x_shift;
    const int32_t bottom = (box.bottom + (1 << (place.y_shift - 1))) >> place.y_shift;
    bitmap = Bitmap(right - place.x0 + 1, bottom - place.y0 + 1);
  }

  bool HoldsCentreOf(const Fragment& fragment) const {
    const FragmentBox& box = fragment.box;
    const int32_t x = (box.MiddleX() >> place.x_shift) - place.x0;
    const int32_t y = (box.MiddleY() >> place.y_shift) - place.y0;
    return x >= 0 && x < bitmap.width() && y >= 0 && y < bitmap.height() &&
           BitmapGetPixel(bitmap, x, y);
  }

  Bitmap bitmap;
  PolygonPlace place;
};

// The parts of the zone where page preparation has found pictures under text, or solid regions.
void AddReservedRegions(int zone, ZoneMask& mask) {
  // The regions are drawn apart first; then the zone's shape goes into the mask and is cut down to
  // them. This must come before AddSpeckledRegions, as the And would wipe out specks that were
  // already there.
  Bitmap reserved = BitmapCloneBlank(mask.bitmap);
  bool is_any = false;
  for (const int region : {kPictureTextZone, kSolidRegionsZone}) {
    if (ZoneCheck(region) != region) continue;
    for (const Rect& box : ZoneRectList(region)) PaintBox(box, reserved, mask.place);
    is_any = true;
  }
  if (!is_any) return;
  ZonePaint(zone, mask.bitmap, mask.place);
  RasterOp(reserved, mask.bitmap, RasterOpCode::kAnd);
}

// At 300 dpi a speck is at most 3 by 3 pixels, and its runs average no more than 3. Counting at
// least one run avoids a division by zero. Below 100 dpi the limits are 0, so ink of any size is
// too large.
bool IsSpeck(const Fragment& fragment, const LineBuildParams& params) {
  const int32_t width = params.x_resolution / 100;
  const int32_t height = params.y_resolution / 100;
  const uint32_t runs = std::max(fragment.run_count, 1u);
  return fragment.box.Width() <= width && fragment.box.Height() <= height &&
         static_cast<int32_t>(fragment.pixel_count) <= width * height &&
         static_cast<int32_t>(fragment.pixel_count / runs) <= width;
}

// Where specks crowd, seen at twice the mask's scale.
void AddSpeckledRegions(const FragmentVector& fragments, const LineBuildParams& params,
                        ZoneMask& mask) {
  Bitmap specks(2 * mask.bitmap.width(), 2 * mask.bitmap.height());
  // One shift less and twice the origin name the same spot: mask column 6 at a shift of 4 and
  // column 12 at a shift of 3 both begin at page column 96.
  const PolygonPlace place = {.x_shift = mask.place.x_shift - 1,
                              .y_shift = mask.place.y_shift - 1,
                              .x0 = 2 * mask.place.x0,
                              .y0 = 2 * mask.place.y0};
  for (const SmartFragmentPointer& fragment : fragments) {
    if (IsSpeck(*fragment, params)) PaintBox(fragment->box, specks, place);
  }
  Bitmap crowds = BitmapCloneBlank(specks);
  // The dilation closes small gaps between specks; the erosion leaves ink just where a block of 6
  // by 6 is filled, which thinly scattered specks do not give. From these cores the crowds are
  // grown back.
  MorphDilate(specks, crowds, kStrelBox2x2);
  MorphErode(crowds, specks, kStrelBox6x6);
  const Bitmap regions = Reconstruct(specks, crowds);
  Bitmap reduced = BitmapCloneBlank(mask.bitmap);
  BitmapScale(regions, reduced, 1);
  RasterOp(reduced, mask.bitmap, RasterOpCode::kOr);
}

// --- Statistics ---

// Stroke widths of text and of texture, with their cumulative counts.
class Strokes {
 public:
  // To be used in order: Add, then Finish once, then the questions. At least one bin is needed.
  explicit Strokes(size_t bins) : counts_(bins) {}

  void Add(int32_t bin, int32_t count = 1) {
    counts_[std::min(static_cast<size_t>(std::max(bin, 0)), counts_.size() - 1)] += count;
  }
  void Finish() {
    for (size_t i = 1; i < counts_.size(); ++i) counts_[i] += counts_[i - 1];
  }

  int64_t Total() const { return counts_.back(); }
  int64_t UpTo(int32_t bin) const {
    return bin < 0 ? 0 : counts_[std::min(static_cast<size_t>(bin), counts_.size() - 1)];
  }

  // The first bin from `first` to `last` with at least so much of the total up to it; else `last`.
  int32_t Reach(int percent, int32_t first, int32_t last) const {
    // With 200 counted, 10 percent stops at the first bin that has 20 up to it. With nothing
    // counted it stops at `first`.
    int32_t bin = first;
    while (bin < last && 100 * UpTo(bin) < percent * Total()) ++bin;
    return bin;
  }

 private:
  EngineVector<int64_t> counts_;
};

// Smooth fragments count as text and rough ones as texture. What is neither is left out, and so
// are smooth fragments too small to show a stroke: at 300 dpi, those up to 10 pixels wide or high.
// The least of 2 bins keeps run_counts from being empty.
struct Statistics {
  Statistics(FragmentVector& fragments, const LineBuildParams& params, const ZoneMask& mask)
      : bins(static_cast<size_t>(std::max(params.x_resolution / 2, 2))),
        text(bins),
        texture(bins),
        text_runs(bins) {
    const int32_t small_width = std::min(params.x_resolution / 30, 10);
    const int32_t small_height = std::min(params.y_resolution / 30, 10);
    EngineVector<int32_t> run_counts(bins - 1);
    textures.reserve(fragments.size());
    for (SmartFragmentPointer& fragment : fragments) {
      const FragmentTexture measured = MeasureTexture(*fragment, params.x_resolution, run_counts);
      textures.push_back(measured);
      if (measured.IsSmooth() && fragment->box.Width() > small_width &&
          fragment->box.Height() > small_height) {
        text.Add(measured.stroke - 1);
        if (mask.HoldsCentreOf(*fragment)) {
          for (int32_t i = 0; i < measured.longest_run; ++i) {
            text_runs.Add(i, run_counts[static_cast<size_t>(i)]);
          }
        }
      } else if (measured.IsRough()) {
        texture.Add(measured.stroke - 1);
      }
      // The counts are shared by the fragments, so what this one filled is cleared for the next.
      std::fill_n(run_counts.begin(), measured.longest_run, 0);
    }
    for (Strokes* strokes : {&text, &texture, &text_runs}) strokes->Finish();
  }

  // Must stay ahead of the strokes: they are sized from it, and members are set up in the order
  // they are declared.
  const size_t bins;
  EngineVector<FragmentTexture> textures;  // of each fragment
  Strokes text;
  Strokes texture;
  Strokes text_runs;  // of text within the mask
};

// --- Decisions ---

// Shrinks the mask to where there is texture, and answers how much of it there is, and of text.
struct Areas {
  int64_t texture = 0;
  int64_t text = 0;
};
// Plainly rough fragments within the mask are the seeds of texture; less rough ones extend it but
// cannot start it. With 100 pixels, a score of 301 makes a seed and one of 201 to 300 an
// extension. Without a seed the mask ends up blank and the texture area is 0.
Areas FindTexture(const FragmentVector& fragments, const Statistics& statistics, ZoneMask& mask) {
  constexpr int kLowMask = 10;
  Bitmap marker = BitmapCloneBlank(mask.bitmap);
  Bitmap rough = BitmapCloneBlank(mask.bitmap);
  Bitmap text = BitmapCloneBlank(mask.bitmap);
  for (size_t i = 0; i < fragments.size(); ++i) {
    const FragmentTexture& texture = statistics.textures[i];
    const FragmentBox& box = fragments[i]->box;
    if (texture.IsSmooth()) {
      PaintBox(box, text, mask.place);
    } else if (texture.score > 3 * texture.pixels) {
      PaintBox(box, marker, mask.place);
    } else if (texture.score > 2 * texture.pixels) {
      PaintBox(box, rough, mask.place);
    }
  }
  RasterOp(marker, rough, RasterOpCode::kOr);
  RasterOp(mask.bitmap, marker, RasterOpCode::kAnd);
  MorphClose(marker, marker, kStrelBox6x6);
  // Seeds smaller than the element vanish, so a mask of fewer than 10 rows gets a smaller one.
  MorphOpen(marker, marker, mask.bitmap.height() < kLowMask ? kStrelBox3x3 : kStrelBox5x5);
  RasterOp(rough, mask.bitmap, RasterOpCode::kOr);
  Bitmap closed = BitmapCloneBlank(mask.bitmap);
  MorphClose(mask.bitmap, closed, kStrelBox6x6);
  // The mask is replaced by the closed regions that a seed reaches, a little widened. These may go
  // beyond the places it started from.
  MorphDilate(Reconstruct(marker, closed), mask.bitmap, kStrelBox6x6);

  // Widening fills gaps between letters and lines, so that text is measured as an area, as the
  // texture is.
  MorphDilate(text, text, kStrelBox6x6);
  MorphDilate(text, text, kStrelBox6x6);
  return {.texture = BitmapCountPixels(mask.bitmap), .text = BitmapCountPixels(text)};
}

// Where the strokes of text are thick enough, an opening takes the texture off them. How thick it
// may be, and whether all fragments are cut before they are sorted or only the text afterwards.
struct Opening {
  int32_t before = 0;  // 0: none
  int32_t after = 0;
};
Opening ChooseOpening(const Statistics& statistics) {
  constexpr int32_t kMost = 5;
  const Strokes& text = statistics.text;
  const Strokes& texture = statistics.texture;
  // Thin strokes would be lost.
  if (10 * text.UpTo(0) >= text.Total()) return {};
  // Bins are one less than stroke widths. Suppose text strokes are 5 pixels wide, bin 4, and
  // texture strokes 1 pixel, bin 0. Then thin is 4, limit is the lesser of 4 and 4 - 2, so 2, and
  // most_texture is 0. `after` becomes 0 and is returned as a thickness of 1.
  const int32_t thin = text.Reach(10, 1, kMost);
  if (thin <= 1) return {};

  const int32_t limit = std::min(text.Reach(3, 0, kMost), text.Reach(30, 0, 7) - 2);
  const int32_t most_texture = texture.Reach(75, 0, std::clamp(limit - 1, 0, kMost));
  // At a limit of 0 no opening is thin enough; the -1 is returned as 0, which is none.
  int32_t after = most_texture == limit ? -1 : most_texture;
  int32_t thickness = thin - 2;
  if (thin == 2) {
    thickness = std::min(after, 1);
    after = -1;
  }
  const int32_t nearly_all_texture = texture.Reach(90, 0, std::clamp(thickness - 1, 0, kMost));
  const int32_t before = std::max(after, nearly_all_texture);
  const Strokes& runs = statistics.text_runs;
  const bool spares_text = 10 * runs.UpTo(std::max(before, 0)) <= runs.Total();
  return {.before = spares_text ? 0 : before + 1, .after = after + 1};
}

// Clear cases go by score per pixel: of 70 pixels, a score below 50 is text, and one of 100 or
// more is not.
bool IsText(const FragmentTexture& texture, const Statistics& statistics) {
  if (texture.score * 7 < texture.pixels * 5) return true;
  if (texture.score * 7 >= texture.pixels * 10) return false;
  // In between, it depends on whether text or texture has strokes like this.
  const int32_t bin = std::min(texture.stroke - 1, static_cast<int32_t>(statistics.bins) - 2);
  // Compares text strokes up to this width with texture strokes of this width or more. A twentieth
  // of the text's strokes is enough by itself: 10 of 200. At bin 0 the question about -1 answers
  // 0.
  const int64_t text = statistics.text.UpTo(bin);
  const int64_t other = statistics.texture.Total() - statistics.texture.UpTo(bin - 1);
  return other <= 4 * text || 5 * statistics.text.Total() <= 100 * text;
}

FragmentVector TakeText(const FragmentVector& fragments, const Statistics& statistics,
                        const ZoneMask& mask) {
  FragmentVector text;
  for (size_t i = 0; i < fragments.size(); ++i) {
    if (!mask.HoldsCentreOf(*fragments[i]) || IsText(statistics.textures[i], statistics)) {
      text.push_back(fragments[i]);
    }
  }
  return text;
}

// Where columns are finer than rows, the elements are flatter. At 200 by 100 dpi a thickness of 1
// gives kStrelH2Left and a larger one kStrelBox3x2. Beyond 2 the element grows no more.
const Strel& OpeningElement(int32_t thickness, const LineBuildParams& params) {
  const int32_t x = params.x_resolution;
  const int32_t y = params.y_resolution;
  if (thickness == 1) return 3 * x < 4 * y ? kStrelBox2x2 : kStrelH2Left;
  if (x < y || 4 * y >= 3 * x) return kStrelBox3x3;
  return x <= 2 * y ? kStrelBox3x2 : kStrelH3;
}

// Draws fragments that lie close together into one image, opens it and takes the ink apart again.
class Reopener {
 public:
  Reopener(const RegionQuery& owner, const Strel& element) : owner_(owner), element_(element) {}

  void Process(FragmentVector& batch, const FragmentBox& box, FragmentVector& result) const {
    if (batch.empty()) return;
    Bitmap image = BitmapForBox(box);
    for (SmartFragmentPointer& fragment : batch) {
      FragmentDrawInto(*fragment, image, {.x0 = box.left, .y0 = box.top});
    }
    batch.clear();
    MorphOpen(image, image, element_);
    // The corner of the box puts the pieces back in their place on the page. With four-connection,
    // parts that touch just at a corner come apart.
    const SpanAllocator allocator{.image = image, .left = box.left, .top = box.top};
    const RegionQuery query{
        .allocator = &allocator, .connectivity = IpConnectivity::kFour, .owner = &owner_};
    FragmentVector pieces = RegionQueryExtract(query, FragmentShapes::kAtOnce, [](Fragment& piece) {
      piece.is_component = false;  // of the page
      return ExtractAnswer::kKeep;
    });
    result.insert(result.end(), std::make_move_iterator(pieces.begin()),
                  std::make_move_iterator(pieces.end()));
  }

 private:
  const RegionQuery& owner_;
  const Strel& element_;
};

// Large fragments and those outside the mask go through untouched. The others are gathered while
// their common box holds at most 360,000 pixels, say 600 by 600. A fragment that would break the
// limit has the batch processed first and then starts the next one. The result need not keep the
// order of the input.
FragmentVector Reopen(const FragmentVector& fragments, const Reopener& reopener,
                      const ZoneMask& mask) {
  constexpr int64_t kLargeArea = 360'001;  // such images cost too much
  const auto is_large = [](const FragmentBox& box) {
    return int64_t{box.Width()} * box.Height() >= kLargeArea;
  };
  FragmentVector result;
  FragmentVector batch;
  FragmentBox batch_box;
  for (const SmartFragmentPointer& fragment : fragments) {
    if (is_large(fragment->box) || !mask.HoldsCentreOf(*fragment)) {
      result.push_back(fragment);
      continue;
    }
    FragmentBox box = batch_box;
    BoxUnion(box, fragment->box);
    if (is_large(box)) {
      reopener.Process(batch, batch_box, result);
      box = fragment->box;
    }
    batch.push_back(fragment);
    batch_box = box;
  }
  // What is still gathered would otherwise be lost.
  reopener.Process(batch, batch_box, result);
  return result;
}

}  // namespace

// A false answer means too little texture to matter: `text` is untouched then, but `fragments` may
// already have lost some.
bool ZoneFragmentClassify(const RegionQuery& query, int zone, FragmentVector& fragments,
                          FragmentVector& text, const LineBuildParams& params) {
  std::erase_if(fragments, [](const SmartFragmentPointer& fragment) {
    return fragment->run_count > kMostRuns;
  });
  ZoneMask mask(zone, params);
  AddReservedRegions(zone, mask);
  AddSpeckledRegions(fragments, params, mask);
  // The flag comes from an earlier pass that found much texture. Small components go after
  // AddSpeckledRegions, which needs them to find the crowded places, and before anything is
  // measured.
  if (ZoneTestFlags(zone, ZoneFlag::kSpeckled)) {
    std::erase_if(fragments, [&mask](const SmartFragmentPointer& fragment) {
      return SmallComponentFilter(*fragment) == ExtractAnswer::kDrop &&
             mask.HoldsCentreOf(*fragment);
    });
  }
  // A mask pixel stands for 2 to the sum of the shifts: 256 page pixels at 4 and 4. With less than
  // a twenty-fifth of the zone covered, the pass ends.
  const int64_t mask_area = BitmapCountPixels(mask.bitmap)
                            << (mask.place.x_shift + mask.place.y_shift);
  if (mask_area * 25 < ZoneArea(zone)) return false;

  // Measured before FindTexture, which changes the mask that text_runs depends on.
  const Statistics statistics(fragments, params, mask);
  const Areas areas = FindTexture(fragments, statistics, mask);
  if (areas.text >= 25 * areas.texture) return false;

  // What lies outside of the texture is text as it stands.
  const Opening opening = ChooseOpening(statistics);
  const auto reopen = [&](const FragmentVector& cut, int32_t thickness) {
    return Reopen(cut, Reopener(query, OpeningElement(thickness, params)), mask);
  };
  if (opening.before > 0) {
    FragmentVector pieces = reopen(fragments, opening.before);
    // Cutting made new fragments, and statistics are matched to fragments by index, so they are
    // measured again.
    text = TakeText(pieces, Statistics(pieces, params, mask), mask);
  } else {
    text = TakeText(fragments, statistics, mask);
    if (opening.after > 0) text = reopen(text, opening.after);
  }
  // Text covers less than five times the area of the texture. The flag takes effect from the next
  // pass over the zone.
  if (20 * areas.text < 100 * areas.texture) ZoneSetFlags(zone, ZoneFlag::kSpeckled);
  return true;
}

}  // namespace dorvane
