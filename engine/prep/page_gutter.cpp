#include "engine/prep/page_gutter.h"

#include <algorithm>
#include <cstdlib>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/int_profile.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/run_profile.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"

namespace dorvane {
namespace {

// A unit is a pixel of level 3, about a twenty-fifth of an inch.
constexpr int32_t kDistance = 4;  // that pages keep from the middle of their gutter

// Where there are lines of text.
Rect ContentBounds(const Bitmap& ink) {
  constexpr int kWidestGap = 20, kShortestLine = 10;
  Bitmap lines = BitmapCloneBlank(ink);
  MorphCloseLine(ink, lines, kWidestGap);
  MorphOpenLine(lines, lines, kShortestLine);
  return BitmapInkBounds(lines);
}

// A headline, or a line of the only page.
bool IsCrossedByText(const Bitmap& ink, const IpRun& columns) {
  constexpr int kWordSpace = 5;
  Bitmap lines = BitmapCloneBlank(ink);
  MorphCloseLine(ink, lines, kWordSpace);
  const CcrResult crossing = CcrExtract(lines, {}, [&](const IpFoundComponent& line) {
    const Rect box = BoxOf(line);
    return box.left < columns.first - kDistance && box.right > columns.last + kDistance;
  });
  return !crossing.empty();
}

// The columns that are white over most of the content's height, as white as can be found. Those
// that reach the edge of the middle lie between columns of one page.
EngineVector<IpRun> WhiteColumns(const Bitmap& ink, const Rect& middle) {
  const EngineVector<LongestRun> white =
      LongestRunProfile(ink, RunColour::kWhite, RunDirection::kColumns, middle);
  EngineVector<IpRun> found;
  for (int percent = 95; percent >= 90 && found.empty(); --percent) {
    for (int32_t x = middle.left; x <= middle.right; ++x) {
      const int32_t length = white[static_cast<size_t>(x - middle.left)].length;
      if (100 * length < percent * middle.Height()) continue;
      if (found.empty() || found.back().last != x - 1) found.push_back({x, x});
      found.back().last = x;
    }
    std::erase_if(found, [&middle](const IpRun& run) {
      return run.first == middle.left || run.last == middle.right;
    });
  }
  return found;
}

// Where the book was copied without being pressed flat, its gutter is a dark line.
std::optional<PageGutter> DarkGutter(const Bitmap& ink, const Rect& middle) {
  const int32_t first = middle.left / 8 * 8;
  IntProfile profile(static_cast<size_t>((middle.right - first) / 8 * 8 + 8));
  BitmapColumnProfile(ink, middle, profile);
  const size_t peak =
      IntProfileFindPeak(profile, static_cast<size_t>(middle.left - first),
                         static_cast<size_t>(middle.right - first), PeakKind::kGreatest);
  if (10 * profile[peak] < 9 * middle.Height()) return std::nullopt;
  const int32_t column = first + static_cast<int32_t>(peak);
  return PageGutter{column - kDistance, column + kDistance};
}

// In columns of the ink.
std::optional<PageGutter> GutterIn(const Bitmap& ink) {
  constexpr int32_t kSmallestContent = 25;
  const Rect content = ContentBounds(ink);
  if (content.Width() < kSmallestContent || content.Height() < kSmallestContent) {
    return std::nullopt;
  }
  const int32_t centre = (content.left + content.right + 1) / 2;
  const int32_t third = content.Width() / 3;
  const Rect middle = {content.left + third, content.top, content.right - third, content.bottom};

  EngineVector<IpRun> candidates = WhiteColumns(ink, middle);
  if (candidates.empty()) return DarkGutter(ink, middle);
  const auto distance = [centre](const IpRun& run) {
    return std::max({run.first - centre, centre - run.last, 0});
  };
  std::ranges::stable_sort(candidates, {}, distance);
  for (const IpRun& columns : candidates) {
    if (IsCrossedByText(ink, columns)) continue;
    const int32_t cut = std::clamp(centre, columns.first, columns.last);
    const int32_t left_end = std::max(cut - kDistance, columns.first);
    return PageGutter{left_end, std::max(std::min(cut + kDistance, columns.last), left_end + 1)};
  }
  return std::nullopt;
}

// A page that is higher than wide holds columns, not pages.
bool IsWide(const PageRecord& page) {
  return int64_t{page.width} * page.y_resolution >= int64_t{page.height} * page.x_resolution;
}

// Pictures, and the shadow around them.
Bitmap LargeSolids(const Bitmap& level3_solid) {
  Bitmap solid = BitmapCloneBlank(level3_solid);
  MorphOpen(level3_solid, solid, kStrelBox6x6);
  MorphDilate(solid, solid, kStrelBox5x5);
  return solid;
}

// The dark edges of the scan: all that hangs together with the edge of the image.
Bitmap ScanEdges(const Bitmap& ink) {
  const int right = ink.width() - 1, bottom = ink.height() - 1;
  Bitmap frame = BitmapCloneBlank(ink);
  for (const Rect& side : {Rect{0, 0, right, 0}, Rect{0, 0, 0, bottom},
                           Rect{right, 0, right, bottom}, Rect{0, bottom, right, bottom}}) {
    RowsFillBox(frame, side);
  }
  return MaskReached(frame, ink, ReconstructMode::kEightConnected);
}

}  // namespace

std::optional<PageGutter> FindGutter(const PageRecord& page, const PrepBitmaps& bitmaps) {
  if (!IsWide(page)) return std::nullopt;
  Bitmap ink = MaskReduced(MaskReduced(bitmaps.page_level1));
  MaskRemove(ink, LargeSolids(bitmaps.page_level3_solid));
  MaskRemove(ink, ScanEdges(ink));
  const std::optional<PageGutter> gutter = GutterIn(ink);
  if (!gutter) return std::nullopt;
  const int32_t scale = page.stride * 8 / ink.width();
  return PageGutter{(gutter->left_end + 1) * scale - 1, gutter->right_start * scale};
}

}  // namespace dorvane
