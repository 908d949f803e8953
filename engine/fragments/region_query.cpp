/*
 * Finds connected components in a region of an image, or in a list of runs, and turns them into
 * fragments. The search over an image works in its pixels, and Move then shifts the result to the
 * page; a later lookup of a shape goes the other way with the fragment's box. Both extractions
 * pass what they find through File, where the filter decides whether it is kept and whether the
 * search goes on. Shapes left out at first are found by repeating the search inside the fragment's
 * box.
 */
#include "engine/fragments/region_query.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/components.h"

namespace dorvane {
namespace {

ImageRegion RegionOf(const RegionQuery& query) {
  const Bitmap& image = query.allocator->image;
  ImageRegion region = query.shape ? ImageRegion(image, *query.shape, query.scale) : image;
  region.ClipTo(query.box);
  return region;
}

const RegionQuery* OwnerOf(const RegionQuery& query) {
  // One step only: if the owner names an owner too, that one isn't followed.
  return query.owner != nullptr ? query.owner : &query;
}

Fragment FragmentOf(const IpFoundComponent& found) {
  return {.box = BoxOf(found),
          .pixel_count = static_cast<uint32_t>(found.pixel_count),
          .run_count = static_cast<uint32_t>(found.run_count),
          .seed_column = found.seed_column,
          .seed_row = found.seed_row,
          .shape = RunShapeFromRunList(found)};
}

// From the image to the page.
void Move(Fragment& fragment, const SpanAllocator& image) {
  // Box, seed and shape must shift together, since a later lookup compares box and seed in page
  // coordinates.
  Rect& box = fragment.box;
  box = {box.left + image.left, box.top + image.top, box.right + image.left,
         box.bottom + image.top};
  fragment.seed_column += image.left;
  fragment.seed_row += image.top;
  RunShapeExpandX(fragment.shape, 0, image.left, image.top);
}

// Adds the fragment if the filter keeps it.
IpNext File(Fragment fragment, ExtractFilter filter, FragmentVector& fragments) {
  // Until it is kept, `created` holds the only reference, so a dropped fragment is freed on
  // return.
  SmartFragmentPointer created = FragmentCreate(std::move(fragment));
  const ExtractAnswer answer = filter(*created);
  if (answer == ExtractAnswer::kKeep || answer == ExtractAnswer::kKeepAndStop) {
    fragments.push_back(std::move(created));
  }
  return answer == ExtractAnswer::kDrop || answer == ExtractAnswer::kKeep ? IpNext::kGoOn
                                                                          : IpNext::kStop;
}

// Adds where the region's spans of a row begin, and where they have ended.
void AddEnds(const ImageRegion& region, int32_t y, EngineVector<int32_t>& ends) {
  // The caller walks the rows of both regions together, so a row may lie outside this one.
  if (y < region.bounds().top || y > region.bounds().bottom) return;
  region.VisitSpans(y, [&ends](IpRun span) {
    // A span from 3 to 5 adds 3 and 6. Ends are added in pairs, so their number stays even, which
    // the caller relies on.
    if (span.first <= span.last) ends.insert(ends.end(), {span.first, span.last + 1});
  });
}

}  // namespace

// Between the first end and the second one, the third and the fourth ... of both regions together,
// a column belongs to one of them alone.
bool RegionsHoldSameInk(const RegionQuery& a, const RegionQuery& b) {
  const ImageRegion in_a = RegionOf(a), in_b = RegionOf(b);
  Rect rows = in_a.bounds();
  BoxUnion(rows, in_b.bounds());
  // Both queries must look into the same image, as only this one is read.
  const Bitmap& image = a.allocator->image;
  EngineVector<int32_t> ends;
  for (int32_t y = rows.top; y <= rows.bottom; ++y) {
    ends.clear();
    AddEnds(in_a, y, ends);
    AddEnds(in_b, y, ends);
    // Say one region covers columns 0 to 9 and the other 0 to 5. The sorted ends are 0, 0, 6, 10:
    // the first pair is empty, and the second has columns 6 to 9 searched for ink. Spans that
    // merely touch give empty pairs too.
    std::ranges::sort(ends);
    for (size_t i = 0; i < ends.size(); i += 2) {
      int x = ends[i];
      if (x < ends[i + 1] && BitRowNextSet(image.Row(y), x, ends[i + 1]) >= 0) return false;
    }
  }
  return true;
}

FragmentVector RegionQueryExtract(const RegionQuery& query, FragmentShapes shapes,
                                  ExtractFilter filter) {
  FragmentVector fragments;
  const CcrOptions options = {.connectivity = query.connectivity,
                              .white = query.inverted,
                              .with_shapes = shapes == FragmentShapes::kAtOnce};
  ExtractComponents(RegionOf(query), options, [&](const IpFoundComponent& found) {
    Fragment fragment = FragmentOf(found);
    // Owner and page coordinates are set before the filter is asked, so it can already rely on
    // them.
    fragment.owner = OwnerOf(query);
    Move(fragment, *query.allocator);
    return File(std::move(fragment), filter, fragments);
  });
  return fragments;
}

FragmentVector RunListExtract(const RunShape& runs, const RegionQuery& query,
                              ExtractFilter filter) {
  FragmentVector pieces;
  int32_t y = runs.box.top;
  // Called once for each row from the top of the runs, so `y` keeps step with the search.
  const auto next_row = [&](IpRowRuns& row) {
    for (const ShapeRun& run : runs.Row(y)) row.Add(run);
    ++y;
    return IpNext::kGoOn;
  };
  const auto add = [&](const IpFoundComponent& found) {
    Fragment piece = FragmentOf(found);
    piece.owner = OwnerOf(query);
    // Keeps FragmentGetShape from searching the image for a piece that isn't a component there.
    // The piece isn't moved either, as it keeps the coordinates of the runs.
    piece.is_component = false;
    return File(std::move(piece), filter, pieces);
  };
  ExtractComponents({.first_row = runs.box.top,
                     .row_count = runs.box.Height(),
                     .connectivity = query.connectivity,
                     .with_runs = true},
                    next_row, add);
  return pieces;
}

// Within its own box the fragment falls into the same component again. Another one may fill the
// same box, but it has another seed.
RunShape RegionQueryFindShape(const RegionQuery& query, const Fragment& fragment) {
  const SpanAllocator& image = *query.allocator;
  const Rect& box = fragment.box;
  ImageRegion region = RegionOf(query);
  // Back from the page to the image: with the image at left 100, a box that begins at 130 begins
  // at pixel 30.
  region.ClipTo(
      {box.left - image.left, box.top - image.top, box.right - image.left, box.bottom - image.top});
  // Connectivity and colour have to be those of the extraction, or the ink could fall into other
  // components and none would match.
  const CcrOptions options = {
      .connectivity = query.connectivity, .white = query.inverted, .with_shapes = true};
  RunShape shape;
  ExtractComponents(region, options, [&](const IpFoundComponent& found) {
    Fragment candidate = FragmentOf(found);
    Move(candidate, image);
    if (candidate.box != box || candidate.seed_column != fragment.seed_column ||
        candidate.seed_row != fragment.seed_row) {
      return IpNext::kGoOn;
    }
    shape = std::move(candidate.shape);
    return IpNext::kStop;
  });
  return shape;
}

FragmentVector BitmapExtractFragments(const Bitmap& bitmap, IpConnectivity connectivity,
                                      ExtractFilter filter) {
  const SpanAllocator allocator{.image = bitmap};
  const RegionQuery query{.allocator = &allocator, .connectivity = connectivity};
  FragmentVector fragments = RegionQueryExtract(query, FragmentShapes::kAtOnce, filter);
  // The query and its allocator end with this call, so no fragment may go on pointing to them.
  // That is why the shapes are taken at once.
  for (SmartFragmentPointer& fragment : fragments) fragment->owner = nullptr;
  return fragments;
}

}  // namespace dorvane
