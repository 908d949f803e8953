// Tidies a page before its regions are grouped: aligned pictures, running headers and footers,
// captions and frames.
#include <algorithm>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

constexpr int32_t kLineHeight = 71;
constexpr int32_t kNearEdge = 35;

bool IsSeparate(const LATextRgn& region) {
  return region.subtype == TextRegionSubtype::kSeparate;
}

// Back to plain text goes what is more than twice as high as the lowest of its kind.
void DropTall(LaPage& page, TextRegionSubtype subtype) {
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

// Whether text goes on right below or above a line. Then it's the column's first or last one, which
// coarse images part from the others.
bool GoesOn(const LATextRgn& line, const LaTextList& neighbours) {
  return std::any_of(neighbours.begin(), neighbours.end(), [&line](const LATextRgn* text) {
    return LaGap(line, *text) < line.Height() && LaColumnsAligned(line, *text);
  });
}

void MarkHeaders(LaPage& page) {
  constexpr int32_t kNearTop = 254;
  const int32_t most_size = (LaPageTextSize(page) * 24 + 50) / 100;
  const int32_t content_top = page.stats.ContentTop();
  for (LATextRgn& region : page.regions.texts) {
    if (region.IsPlainBody() && region.Height() <= kLineHeight &&
        (!region.place || (region.place->upper.empty() && !GoesOn(region, region.place->lower))) &&
        region.weight <= 1 && region.Top() - content_top <= kNearTop && region.size <= most_size) {
      region.subtype = TextRegionSubtype::kHeader;
    }
  }
  int32_t edge = kLaFar;
  for (const LATextRgn& region : page.regions.texts) {
    if (IsSeparate(region)) continue;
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
    second = std::max(second, std::min(lowest, bottom));
    lowest = std::max(lowest, bottom);
  }
  return second;
}

void MarkFooters(LaPage& page) {
  const int32_t most_size = (LaPageTextSize(page) * 35 + 50) / 100;
  for (LATextRgn& region : page.regions.texts) {
    if (region.IsPlainBody() && region.Height() <= kLineHeight &&
        (!region.place || (region.place->lower.empty() && !GoesOn(region, region.place->upper))) &&
        region.weight <= 2 && region.size <= most_size) {
      region.subtype = TextRegionSubtype::kFooter;
    }
  }
  int32_t edge = 0;
  for (const LATextRgn& region : page.regions.texts) {
    if (!IsSeparate(region)) edge = std::max(edge, region.Bottom());
  }
  edge = std::max(edge, SecondTallBottom(page));
  for (LATextRgn& region : page.regions.texts) {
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
    MarkHeaders(page);
    MarkFooters(page);
    LaHeaderFooterPositions(page);
  }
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
  MergeAll(page, TextRegionSubtype::kHeader);
  MergeAll(page, TextRegionSubtype::kFooter);
}

void LaHeaderFooterReset(LaPage& page) {
  for (LATextRgn& region : page.regions.texts) {
    if (region.subtype == TextRegionSubtype::kHeader ||
        region.subtype == TextRegionSubtype::kFooter) {
      region.subtype = TextRegionSubtype::kPlain;
    }
  }
}

}  // namespace dorvane
