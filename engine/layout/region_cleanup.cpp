// Tidies a page before its regions are grouped: aligned pictures, running headers and footers,
// captions and frames.
#include <algorithm>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// The greatest height of a header or footer line, about 7 mm, and the spare below a tall region in
// SecondTallBottom.
constexpr int32_t kLineHeight = 71;
constexpr int32_t kNearEdge = 35;

bool IsSeparate(const LATextRgn& region) {
  return region.subtype == TextRegionSubtype::kSeparate;
}

// Back to plain text goes what is more than twice as high as the lowest of its kind.
void DropTall(LaPage& page, TextRegionSubtype subtype) {
  // Half of kLaFar, so that doubling it below still fits in 32 bits. With heights of 20, 30 and 45
  // the limit is 40, and the 45 goes back to plain.
  int32_t lowest = kLaFar / 2;
  for (const LATextRgn& region : page.regions.texts) {
    if (region.subtype == subtype) lowest = std::min(lowest, region.Height());
  }
  for (LATextRgn& region : page.regions.texts) {
    if (region.subtype == subtype && region.Height() > 2 * lowest) {
      region.subtype = TextRegionSubtype::kPlain;
    }
  }
}

// Whether text goes on from a line to one side. Then it's the first or last line of its column,
// which coarse images part from the others, or the first or last row of a table.
bool GoesOn(const LATextRgn& line, LaTextList LaIdListBlock::*side) {
  if (!line.place) return false;
  for (const LATextRgn* next : (*line.place).*side) {
    if (!LaColumnsAligned(line, *next)) continue;
    const int32_t gap = LaGap(line, *next);
    // A gap under half the line's height is proof enough: for a height of 40, up to 19.
    if (2 * gap < line.Height()) return true;
    if (!next->place || next->Height() > kLineHeight) continue;
    const LaTextList& further = (*next->place).*side;
    if (std::any_of(further.begin(), further.end(), [&](const LATextRgn* text) {
          // Otherwise a third text must follow at a similar distance, as in evenly spaced rows. A
          // gap of 30 before a gap of 20 still counts, since 60 is not more than 60.
          return 2 * gap <= 3 * LaGap(*next, *text) && LaColumnsAligned(*next, *text);
        })) {
      return true;
    }
  }
  return false;
}

void MarkHeaders(LaPage& page) {
  constexpr int32_t kNearTop = 254;
  // The page size is five times the mean, so this allows about 1.2 times the mean: 12 points at a
  // page size of 50. Footers get 35 percent, which is 18.
  const int32_t most_size = (LaPageTextSize(page) * 24 + 50) / 100;
  const int32_t content_top = page.stats.ContentTop();
  for (LATextRgn& region : page.regions.texts) {
    if (region.IsPlainBody() && region.Height() <= kLineHeight &&
        (!region.place || region.place->upper.empty()) && !GoesOn(region, &LaIdListBlock::lower) &&
        region.weight <= 1 && region.Top() - content_top <= kNearTop && region.size <= most_size) {
      region.subtype = TextRegionSubtype::kHeader;
    }
  }
  int32_t edge = kLaFar;
  for (const LATextRgn& region : page.regions.texts) {
    if (IsSeparate(region)) continue;
    // Other text counts as if it began 35 units higher. With the top header at 100 and body text
    // at 120, the edge is 85, and a header at 120 or below goes back to plain: a header has to
    // start above the body text and less than 35 units below the topmost header.
    edge = std::min(edge, region.subtype == TextRegionSubtype::kHeader
                              ? region.Top()
                              : std::max(region.Top() - kNearEdge, 0));
  }
  for (LATextRgn& region : page.regions.texts) {
    if (region.subtype == TextRegionSubtype::kHeader &&
        (region.Top() >= edge + kNearEdge || (region.weight > 1 && region.Top() >= edge))) {
      region.subtype = TextRegionSubtype::kPlain;
    }
  }
  // Comes last, so that headers already turned back don't set the lowest height.
  DropTall(page, TextRegionSubtype::kHeader);
}

// The bottom that the second-lowest tall region reaches, with a line to spare.
int32_t SecondTallBottom(const LaPage& page) {
  constexpr int32_t kTall = 113;
  int32_t lowest = 0, second = 0;
  for (const LATextRgn& region : page.regions.texts) {
    if (IsSeparate(region) || region.subtype == TextRegionSubtype::kFooter ||
        region.Height() <= kTall) {
      continue;
    }
    const int32_t bottom = region.Bottom() + kLineHeight;
    // Keeps the two greatest values in one walk. Bottoms of 500, 900 and 700, spare included, give
    // second values of 0, 500 and 700. With fewer than two tall regions the result is 0 and has no
    // effect on the edge.
    second = std::max(second, std::min(lowest, bottom));
    lowest = std::max(lowest, bottom);
  }
  return second;
}

void MarkFooters(LaPage& page) {
  const int32_t most_size = (LaPageTextSize(page) * 35 + 50) / 100;
  for (LATextRgn& region : page.regions.texts) {
    // Looser than for headers: two lines are allowed, and there is no limit on the distance from
    // the page's end, which the edge below takes care of.
    if (region.IsPlainBody() && region.Height() <= kLineHeight &&
        (!region.place || region.place->lower.empty()) && !GoesOn(region, &LaIdListBlock::upper) &&
        region.weight <= 2 && region.size <= most_size) {
      region.subtype = TextRegionSubtype::kFooter;
    }
  }
  int32_t edge = 0;
  for (const LATextRgn& region : page.regions.texts) {
    if (!IsSeparate(region)) edge = std::max(edge, region.Bottom());
  }
  // Beside two tall columns a footer must reach at least 36 units below the bottom of the
  // second-lowest: 71 to spare less the tolerance of 35.
  edge = std::max(edge, SecondTallBottom(page));
  for (LATextRgn& region : page.regions.texts) {
    // One line may end up to 35 units above the edge, but a footer of several lines has to reach
    // the edge itself.
    if (region.subtype == TextRegionSubtype::kFooter &&
        (region.Bottom() < std::max(edge - kNearEdge, 0) ||
         (region.weight > 1 && region.Bottom() < edge))) {
      region.subtype = TextRegionSubtype::kPlain;
    }
  }
  DropTall(page, TextRegionSubtype::kFooter);
}

// From left to right. One that can't be joined starts anew.
void MergeAll(LaPage& page, TextRegionSubtype subtype) {
  LATextRgn* first = nullptr;
  for (LATextRgn* region : LaCollectBySubtype(page, {subtype})) {
    // After a failed join, later regions are tried against the one that failed, not against the
    // earlier ones.
    if (first == nullptr || !LaMergePair(page, *first, *region)) first = region;
  }
  LaStatsCollectText(page);
}

}  // namespace

void LaCleanupRegions(LaPage& page) {
  LaBetweenFlags(page);
  LaNeighbourPass(page);
  LaSideFlags(page);
  LaGroupSideBySide(page);
  if (!LaPageShortTest(page)) {
    // Headers go first: a line that stays a header is no longer plain body text, so MarkFooters
    // can't take it. Positions wait until both have turned back their doubtful cases.
    MarkHeaders(page);
    MarkFooters(page);
    LaHeaderFooterPositions(page);
  }
  // Neighbours are sought a second time because subtypes may have changed since the first pass.
  LaNeighbourPass(page);
  LaCaptionScorePass(page);
  LaFramePass(page);
  LaStatsCollectText(page);
}

void LaHeaderFooterPositions(LaPage& page) {
  for (LATextRgn& region : page.regions.texts) {
    if (region.subtype == TextRegionSubtype::kHeader ||
        region.subtype == TextRegionSubtype::kFooter) {
      region.position = LaHorizontalPosition(page, region);
    }
  }
}

void LaMergeHeadersFooters(LaPage& page) {
  // Two separate walks, so that a header is not joined to a footer.
  MergeAll(page, TextRegionSubtype::kHeader);
  MergeAll(page, TextRegionSubtype::kFooter);
}

void LaHeaderFooterReset(LaPage& page) {
  for (LATextRgn& region : page.regions.texts) {
    if (region.subtype == TextRegionSubtype::kHeader ||
        region.subtype == TextRegionSubtype::kFooter) {
      // A list that was taken for a header or footer comes back as plain text, not as a list. The
      // position stays as it was.
      region.subtype = TextRegionSubtype::kPlain;
    }
  }
}

}  // namespace dorvane
