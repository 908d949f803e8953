// A RegionQuery turns the ink of a zone, or of any part of an image, into fragments. Each zone has
// one over the page; other passes make theirs for a moment, over bitmaps of their own.
//
//   SpanAllocator allocator{.image = page, .x_resolution = 300, .y_resolution = 300};
//   RegionQuery query{.allocator = &allocator, .shape = std::move(zone_shape)};
//   const FragmentVector fragments = RegionQueryExtract(query);
//
// Fragments ask their owner about their shape and holes later on, so the owner, its allocator and
// the image stay until the fragments are gone. A query that can't stay takes the shapes at once and
// names another owner.
//
// Only tests call BitmapExtractFragments so far.
#ifndef DORVANE_ENGINE_FRAGMENTS_REGION_QUERY_H_
#define DORVANE_ENGINE_FRAGMENTS_REGION_QUERY_H_

#include <cstdint>
#include <optional>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/image_region.h"
#include "engine/bitmap/run_shape.h"
#include "engine/fragments/fragment_containers.h"
#include "engine/runtime/rect.h"
#include "ipcore/ip_components.h"
#include "ipcore/ip_function_ref.h"

namespace dorvane {

// The image that queries look into.
struct SpanAllocator {
  const Bitmap& image;
  int32_t left = 0, top = 0;  // where it lies on the page
  int32_t x_resolution = 0, y_resolution = 0;
};

struct RegionQuery {
  const SpanAllocator* allocator = nullptr;
  IpConnectivity connectivity = IpConnectivity::kFour;
  bool inverted = false;               // fragments are white on black
  const RegionQuery* owner = nullptr;  // whom fragments ask; null: the query itself

  // The region, in pixels of the image: what lies both in the box and under the shape, if any.
  Rect box = {0, 0, kMaxPageSide, kMaxPageSide};
  std::optional<RunShape> shape = {};
  ShapeScale scale = {};  // of the shape
};

// Whether two regions of an image hold the same ink: where they differ, it is blank.
bool RegionsHoldSameInk(const RegionQuery& a, const RegionQuery& b);

// What becomes of a fragment that has just been found, and whether to look for more.
enum class ExtractAnswer { kDrop, kKeep, kDropAndStop, kKeepAndStop };
using ExtractFilter = IpFunctionRef<ExtractAnswer(Fragment& fragment)>;
inline constexpr auto kKeepAllFragments = [](Fragment&) { return ExtractAnswer::kKeep; };

// Drops specks of up to 10 pixels.
inline constexpr auto SmallComponentFilter = [](Fragment& fragment) {
  return fragment.pixel_count > 10 ? ExtractAnswer::kKeep : ExtractAnswer::kDrop;
};

// The fragments of the region, with coordinates of the page.
enum class FragmentShapes { kOnDemand, kAtOnce };
FragmentVector RegionQueryExtract(const RegionQuery& query,
                                  FragmentShapes shapes = FragmentShapes::kOnDemand,
                                  ExtractFilter filter = kKeepAllFragments);

// The connected parts of some runs: pieces of a fragment that is being taken apart. They keep their
// shapes, as the image doesn't show them by themselves. The query gives connectivity and owner.
FragmentVector RunListExtract(const RunShape& runs, const RegionQuery& query,
                              ExtractFilter filter = kKeepAllFragments);

// The fragment as the image shows it; empty when it doesn't any more.
RunShape RegionQueryFindShape(const RegionQuery& query, const Fragment& fragment);

// All fragments of a bitmap, with their shapes and without an owner.
FragmentVector BitmapExtractFragments(const Bitmap& bitmap,
                                      IpConnectivity connectivity = IpConnectivity::kEight,
                                      ExtractFilter filter = kKeepAllFragments);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_FRAGMENTS_REGION_QUERY_H_
