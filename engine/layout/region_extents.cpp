// The free space around regions, and what stands beside them.
#include <algorithm>

#include "engine/layout/layout_passes.h"

namespace dorvane {
namespace {

// Kept beside pictures and text. A neighbour that ends at 100 lets the space start at 111, which
// leaves ten units between them. Rulings get no clearance, so the space reaches right up to them.
constexpr int32_t kClearance = 11;
constexpr int32_t kInset = 10;

// A region's free space along one axis, between the regions that meet a band on the other axis.
struct FreeSpace {
  // `clearance` is what stays free beside the neighbour.
  void EndAt(int32_t first, int32_t last, int32_t clearance) {
    // The outer min keeps the space from cutting into the region. For a region from 200 to 400, a
    // neighbour from 50 to 150 moves the start to 161, while one from 50 to 250 stops it at 200. A
    // neighbour that sticks out on both sides limits both ends, and one that lies within the
    // region's span limits neither.
    if (first < region.start) {
      space.start = std::min(std::max(space.start, last + clearance), region.start);
    }
    if (last > region.end) {
      space.end = std::max(std::min(space.end, first - clearance), region.end);
    }
  }

  LaExtent region;
  LaExtent space;
};

void FindHorizontalExtent(LaPage& page, LARgn& region, int32_t inset) {
  const int32_t centre = region.TopPlusBottom() / 2;
  // A positive inset narrows the band but not past the centre, so a low region still has a band of
  // one unit: 100 to 110 with an inset of 10 becomes 105 to 105. A negative inset widens it, here
  // to 90 to 120.
  const int32_t top = std::min(centre, region.Top() + inset);
  const int32_t bottom = std::max(centre, region.Bottom() - inset);
  FreeSpace free = {{region.Left(), region.Right()},
                    {page.stats.ContentLeft(), page.stats.ContentRight()}};
  const auto end_at = [&](const LARgn& other, int32_t clearance) {
    // The region is itself in one of the lists walked below, so it must be left out by address.
    if (&other != &region && other.Top() <= bottom && other.Bottom() >= top) {
      free.EndAt(other.Left(), other.Right(), clearance);
    }
  };
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged) end_at(picture, kClearance);
  }
  for (const LATextRgn& text : page.regions.texts) end_at(text, kClearance);
  for (const LAVRulingRgn& ruling : page.regions.v_rulings) end_at(ruling, 0);
  region.across = free.space;
  // Grows only, so that it covers the furthest space found for any region so far.
  page.stats.extra_right = std::max(page.stats.extra_right, free.space.end);
}

void FindVerticalExtent(LaPage& page, LARgn& region, int32_t inset) {
  const int32_t centre = region.LeftPlusRight() / 2;
  const int32_t left = std::min(centre, region.Left() + inset);
  const int32_t right = std::max(centre, region.Right() - inset);
  // There is no lower limit: where nothing stands below, the end stays at kLaFar, so the height of
  // this extent is no real measure.
  FreeSpace free = {{region.Top(), region.Bottom()}, {0, kLaFar}};
  const auto end_at = [&](const LARgn& other, int32_t clearance) {
    if (&other != &region && other.Left() <= right && other.Right() >= left) {
      free.EndAt(other.Top(), other.Bottom(), clearance);
    }
  };
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged) end_at(picture, kClearance);
  }
  for (const LATextRgn& text : page.regions.texts) end_at(text, kClearance);
  for (const LAHRulingRgn& ruling : page.regions.h_rulings) end_at(ruling, 0);
  region.down = free.space;
}

}  // namespace

void LaWideFlags(LaPage& page) {
  // A fifth of the text width, rounded. It lowers the bar where the text is narrow: a width of 800
  // gives 160, under the 191 that the constructor asks for. Flags already set stay set.
  const int32_t wide = (page.stats.TextWidth() * 20 + 50) / 100;
  for (LATextRgn& region : page.regions.texts) region.wide |= region.Width() >= wide;
}

void LaExtentsAll(LaPage& page) {
  // Merged pictures keep the extents they had, and they don't limit others either.
  for (LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged) FindHorizontalExtent(page, picture, kInset);
  }
  for (LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged) FindVerticalExtent(page, picture, kInset);
  }
  const auto inset = [](const LATextRgn& text) {
    // Captions ignore what overlaps just the outer ten units of their edge, while other text is
    // also limited by what passes within ten units of it.
    return text.subtype == TextRegionSubtype::kCaption ? kInset : -kInset;
  };
  for (LATextRgn& text : page.regions.texts) FindHorizontalExtent(page, text, inset(text));
  for (LATextRgn& text : page.regions.texts) FindVerticalExtent(page, text, inset(text));
  // Comes after the horizontal walks, which may have raised extra_right.
  LaScanBufferFit(page);
}

void LaSideFlags(LaPage& page) {
  constexpr int32_t kMargin = 15;
  const LaPageStats& stats = page.stats;
  for (LATextRgn& region : page.regions.texts) {
    if (!region.IsBodyText() || !region.wide || !region.place) continue;
    // A region whose free space spans the whole content has nothing beside it, so the scan can be
    // skipped.
    if (region.across.start <= stats.ContentLeft() && region.across.end >= stats.ContentRight()) {
      continue;
    }
    const int32_t top = region.Top() + kMargin;
    // For low regions the band shrinks to one unit instead of turning over: 100 to 120 gives 115
    // to 115.
    const int32_t bottom = std::max(region.Bottom() - kMargin, top);
    for (const LATextRgn& other : page.regions.texts) {
      if (!other.IsBodyText() || other.Top() > bottom || other.Bottom() < top) continue;
      // The region meets itself in this walk, but the strict comparisons keep it from counting.
      // Text that sticks out on both sides sets both flags. Flags are set here and not cleared.
      if (other.Left() < region.Left()) {
        region.place->text_on_left = true;
        region.place->wide_text_on_left |= other.wide;
      }
      if (other.Right() > region.Right()) {
        region.place->text_on_right = true;
        region.place->wide_text_on_right |= other.wide;
      }
    }
  }
}

void LaRightEdgeMarks(LaPage& page) {
  constexpr int32_t kNarrow = 126;
  for (LATextRgn& region : page.regions.texts) {
    // On a page 2100 wide, this means a start at 1890 or further right.
    if (region.Width() < kNarrow && region.Left() >= page.stats.width * 90 / 100) {
      region.at_right_edge = true;
    }
  }
}

void LaBorderNoiseRemove(LaPage& page) {
  // The page width below is read from the statistics, so they have to be collected first.
  if (!page.pre_pass_done) LaStatsCollect(page);
  const int32_t width = page.stats.width;
  // Pages from 800 units up get the full margin of 100.
  const int32_t margin = std::min(width / 8, 100);
  const auto is_text = [&](const LATextRgn& region) {
    // Small regions need at least 151 by 71 units to pass as text. Larger ones pass at 101 wide,
    // or when narrower if they keep clear of both margins: a strip of 60 by 2000 that starts at 10
    // fails, while the same strip in the middle of the page passes.
    if (region.Area() <= 50'000) return region.Width() >= 151 && region.Height() >= 71;
    return region.Width() > 45 && region.Height() > 45 &&
           (region.Width() >= 101 || (region.Left() > margin && region.Right() < width - margin));
  };
  for (LATextRgn& region : page.regions.texts) {
    if (!is_text(region)) LaDropBorderNoise(page.regions, region, width);
  }
}

}  // namespace dorvane
