#include "engine/lines/blob_shape.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

TEST(BlobShape, HoldsTheBlobAtFullAndAtReducedScale) {
  Blob blob;
  blob.spans = {{5, 10, 12}, {5, 14, 14}, {6, 12, 15}, {7, 15, 20}};
  const RunShape shape = BlobToRunShape(blob);
  EXPECT_EQ(shape.box, (Rect{10, 5, 20, 7}));
  EXPECT_EQ(RunShapeArea(shape), 14);

  // Rows 5 | 6, 7 and columns in fours.
  const RunShape reduced = BlobToRunShape(blob, 2, 1);
  EXPECT_EQ(reduced.runs, (EngineVector<ShapeRun>{{2, 3}, {3, 5}}));
  EXPECT_EQ(reduced.box, (Rect{2, 2, 5, 3}));
}

}  // namespace
}  // namespace dorvane
