/*
 * Checks the extraction of components and the statistics built on it. Leptonica serves as an
 * independent judge on pages of text, and random regions are taken apart and drawn again to show
 * that no pixel is lost, added or given out twice. Further tests go to the limits: the greatest
 * number of runs in a shape, the widest page, a throwing filter, a cancelled run and a lack of
 * memory. The statistics are compared with values worked out by hand on one small drawing of four
 * parts.
 */
#include "engine/bitmap/components.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <random>
#include <stdexcept>
#include <tuple>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/component_stats.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/status.h"
#include "testkit/bitmap_art.h"
#include "testkit/failing_heap.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using testkit::BitmapFromArt;
using testkit::PageImage;
using testkit::RandomBitmap;

// Left, top, right, bottom and ink.
using Found = std::vector<std::tuple<int, int, int, int, int>>;

// Sorting removes the order of discovery, in which the two libraries may differ.
Found Sorted(const CcrResult& result) {
  Found found;
  for (const auto& [box, ink, runs, x, y, shape] : result) {
    found.emplace_back(box.left, box.top, box.right, box.bottom, ink);
  }
  std::sort(found.begin(), found.end());
  return found;
}

Found LeptonicaComponents(const PageImage& page, int connectivity) {
  PIX* pix = pixCreate(page.width, page.height, 1);
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x) {
      if (page.Get(x, y)) pixSetPixel(pix, x, y, 1);
    }
  }
  PIXA* parts = nullptr;
  BOXA* boxes = pixConnComp(pix, &parts, connectivity);
  Found found;
  for (int i = 0; i < boxaGetCount(boxes); ++i) {
    int x = 0, y = 0, width = 0, height = 0, ink = 0;
    boxaGetBoxGeometry(boxes, i, &x, &y, &width, &height);
    // A clone shares the image and raises its reference count, so it has to be destroyed in each
    // round as well as the array that holds it.
    PIX* part = pixaGetPix(parts, i, L_CLONE);
    pixCountPixels(part, &ink, nullptr);
    pixDestroy(&part);
    // Leptonica gives a width and a height, while the engine's boxes include their last column and
    // row.
    found.emplace_back(x, y, x + width - 1, y + height - 1, ink);
  }
  boxaDestroy(&boxes);
  pixaDestroy(&parts);
  pixDestroy(&pix);
  std::sort(found.begin(), found.end());
  return found;
}

TEST(CcrExtract, AgreesWithLeptonicaOnDrawnAndWornPages) {
  const testkit::TextPage page = testkit::DrawText(
      "Fix \"jugs\" of 100% wax; I\u00e4mbic \u00f6de!\nWhite space, ij, & broken strokes?\n", {},
      200);
  const PageImage pages[] = {page.image, testkit::Worn(page, testkit::kPhotocopy, 1).image,
                             testkit::Worn(page, testkit::kFax, 2).image};
  for (const PageImage& image : pages) {
    const Bitmap bitmap = testkit::BitmapFromPage(image);
    const Found four = Sorted(CcrExtract(bitmap, {.connectivity = IpConnectivity::kFour}));
    const Found eight = Sorted(CcrExtract(bitmap));
    // Keeps the comparisons below from passing on pages with next to nothing on them.
    EXPECT_GT(eight.size(), 50u);
    EXPECT_EQ(four, LeptonicaComponents(image, 4));
    EXPECT_EQ(eight, LeptonicaComponents(image, 8));
  }
}

// Regions, scales, colours and pixel orders: the components drawn again are what the region holds.
TEST(CcrExtract, TakesRegionsApartWithoutLoss) {
  std::mt19937 random(7);
  for (int round = 0; round < 300; ++round) {
    const int width = 1 + static_cast<int>(random() % 90);
    const int height = 1 + static_cast<int>(random() % 40);
    Bitmap image = RandomBitmap(width, height, random());
    const ShapeScale scale{.x_shift = static_cast<int>(random() % 3),
                           .y_shift = static_cast<int>(random() % 3),
                           .x_offset = static_cast<int>(random() % 5) - 2,
                           .y_offset = static_cast<int>(random() % 5) - 2};
    const Bitmap mask = RandomBitmap(40, 20, random(), 70);
    const RunShape shape = BitmapToRunShape(mask);
    const Rect box = {static_cast<int>(random() % 20) - 5, static_cast<int>(random() % 10) - 5, 70,
                      30};
    const bool white = random() % 2 == 0;
    ImageRegion region(image, shape, scale);
    region.ClipTo(box);
    // The region was made before the turn and refers to the image, so half of the rounds read its
    // rows in the library's pixel order. The image is turned back before single pixels are looked
    // at.
    if (random() % 2 == 0) image.TurnTo(PixelOrder::kLibrary);
    const CcrResult parts = CcrExtract(region, {.white = white, .with_shapes = true});
    image.TurnTo(PixelOrder::kEngine);

    Bitmap drawn(width, height);
    for (const CcrObject& part : parts) {
      EXPECT_EQ(RunShapeArea(part.shape), part.pixel_count);
      // Nothing of this part may have been drawn yet, so the parts don't overlap. The seed must
      // lie in one of the part's own runs.
      EXPECT_EQ(RunShapeCountInk(part.shape, drawn), 0);
      const auto row = part.shape.Row(part.seed_y);
      EXPECT_TRUE(std::any_of(row.begin(), row.end(), [&part](const ShapeRun& run) {
        return run.first <= part.seed_x && part.seed_x <= run.last;
      }));
      RunShapeDraw(part.shape, drawn);
    }
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        // From page to mask the shift comes first, then the offset: with a shift of 1 and an
        // offset of -2, column 9 belongs to mask column 9 / 2 + 2 = 6, the half being cut off.
        const int mask_x = (x >> scale.x_shift) - scale.x_offset;
        const int mask_y = (y >> scale.y_shift) - scale.y_offset;
        const bool inside = mask_x >= 0 && mask_x < 40 && mask_y >= 0 && mask_y < 20 &&
                            BitmapGetPixel(mask, mask_x, mask_y) && x >= box.left && y >= box.top &&
                            x <= box.right && y <= box.bottom;
        ASSERT_EQ(BitmapGetPixel(drawn, x, y), inside && BitmapGetPixel(image, x, y) != white)
            << "round " << round << " at " << x << ", " << y;
      }
    }
  }
}

TEST(CcrExtract, KeepsShapesOfUpTo65536Runs) {
  Bitmap comb(513, 256);
  BitSpanSet(comb.Row(0), 0, 512);
  for (int y = 1; y < 256; ++y) {
    // Every row below the first has 257 runs of one pixel, at columns 0 to 512. The 255 rows make
    // 65,535 runs, and the bar on top that joins them is the 65,536th.
    for (int x = 0; x < 513; x += 2) BitSpanSet(comb.Row(y), x, x);
  }
  CcrResult parts = CcrExtract(comb, {.with_shapes = true});
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_EQ(parts[0].run_count, 65'536);
  EXPECT_EQ(RunShapeArea(parts[0].shape), parts[0].pixel_count);

  Bitmap longer(513, 257);
  BitmapBlit(comb, 0, 0, 513, 256, longer, 0, 0, kIpBlitOr);
  // One more pixel below the leftmost tooth adds the run that is too many.
  BitSpanSet(longer.Row(256), 0, 0);
  parts = CcrExtract(longer, {.with_shapes = true});
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_EQ(parts[0].run_count, 65'537);
  EXPECT_TRUE(parts[0].shape.IsEmpty());
  // Drawing takes the component's own runs and not a RunShape, so the limit doesn't apply to it.
  EXPECT_TRUE(BitmapEqual(CcStatsDrawFiltered(longer, {}), longer));
}

TEST(CcrExtract, EndsWhenItsFilterThrowsOrTheHostCancels) {
  Bitmap dots(1, kMaxPageSide);
  for (int y = 0; y < dots.height(); y += 2) BitSpanSet(dots.Row(y), 0, 0);
  int seen = 0;
  EXPECT_THROW(CcrExtract(dots, {},
                          [&seen](const IpFoundComponent&) {
                            if (++seen == 3) throw std::runtime_error("enough");
                            return true;
                          }),
               std::runtime_error);
  // No component was handed to the filter after the one at which it threw.
  EXPECT_EQ(seen, 3);

  EXPECT_EQ(CcrExtract(dots).size(), 16'000u);
  StateSet(EngineState::kCancelRequested);
  const size_t found = CcrExtract(dots).size();
  // Cleared before anything is checked, so the request doesn't reach other tests.
  StateClear(EngineState::kCancelRequested);
  // The host is first asked after 600 rows, and with a dot in every other row about 300 components
  // have ended by then.
  EXPECT_GT(found, 200u);
  EXPECT_LT(found, 400u);
}

TEST(CcrExtract, EndsWithoutMemory) {
  const Bitmap image = RandomBitmap(64, 40, 3);
  const int64_t used = MemoryUseGet().used;
  int request = 0;
  // Each round lets a later request for memory fail, until one passes without a refusal. The
  // extraction must stop exactly when a request was refused, and the memory in use must be back at
  // its old value either way; the result is dropped at once, so success leaves nothing behind.
  for (bool refused = true; refused;) {
    testkit::FailingHeap heap(++request);
    bool stopped = false;
    try {
      CcrExtract(image, {.with_shapes = true});
    } catch (const EngineStop& stop) {
      stopped = stop.code == EngineError::kOutOfMemory;
    }
    refused = heap.Refused();
    ASSERT_EQ(stopped, refused) << "request " << request;
    ASSERT_EQ(MemoryUseGet().used, used);
  }
  // Shows that the rounds did reach a number of different requests.
  EXPECT_GT(request, 10);
}

TEST(CcrExtract, ReachesTheEndsOfTheWidestPage) {
  Bitmap line(kMaxPageSide, 1);
  BitSpanSet(line.Row(0), 0, 0);
  BitSpanSet(line.Row(0), kMaxPageSide - 2, kMaxPageSide - 1);
  const CcrResult parts = CcrExtract(line);
  ASSERT_EQ(parts.size(), 2u);
  // The second part touches the last column, and its box must include it.
  EXPECT_EQ(parts[1].box, (Rect{kMaxPageSide - 2, 0, kMaxPageSide - 1, 0}));
  EXPECT_TRUE(CcrExtract(Bitmap(0, 0)).empty());
  EXPECT_TRUE(CcrExtract({line, Rect()}).empty());
}

// A bar, a solid square, a ring and a point.
Bitmap SomeParts() {
  return BitmapFromArt({
      "#####.....###.",
      ".......##.#.#.",
      ".......##.###.",
      "#.............",
  });
}

TEST(CcStats, MeasuresComponents) {
  const CcRecords records = CcStatsCollectList(SomeParts());
  ASSERT_EQ(records.size(), 4u);
  const CcValues bar = {0, 0, 5, 1, 5, 5, 100, 500};
  const CcValues ring = {10, 0, 3, 3, 8, 9, 88, 100};
  const CcStats stats = CcStatsCompute(records);
  EXPECT_EQ(stats.count, 4);
  EXPECT_EQ(stats.widest, bar);
  EXPECT_EQ(stats.tallest, ring);
  EXPECT_EQ(stats.largest, ring);
  EXPECT_EQ(stats.inkiest, ring);
  EXPECT_EQ(stats.densest, bar);
  // All means are cut off: the widths 5, 2, 3 and 1 add up to 11 and give 2, the densities 100,
  // 100, 88 and 100 add up to 388 and give 97.
  EXPECT_EQ(stats.mean, (CcValues{4, 1, 2, 1, 4, 4, 97, 200}));
  EXPECT_EQ(stats.mean_square.width, (25 + 4 + 9 + 1) / 4);
  // Of an even number the upper middle one counts: 3 of the widths 1, 2, 3, 5, and 5 of the inks
  // 1, 4, 5, 8.
  EXPECT_EQ(CcStatsMedians(records).width, 3);
  EXPECT_EQ(CcStatsMedians(records).ink, 5);

  EXPECT_EQ(CcStatsFilter(records, {}).size(), 4u);
  // Both bounds are included, so the square of width 2 and the ring of width 3 stay.
  EXPECT_EQ(CcStatsFilter(records, {.width = 2}, {.width = 3}),
            (CcRecords{{7, 1, 2, 2, 4}, {10, 0, 3, 3, 8}}));
  EXPECT_EQ(CcStatsCompute({}).mean, CcValues());
}

TEST(CcStats, DrawsWhatLiesWithinTheBounds) {
  const Bitmap parts = SomeParts();
  const Rect box = {6, 0, 13, 3};
  // The box leaves out the bar and the point, and the ring fails with 88 percent. The square
  // begins at column 7, which is column 1 of the image.
  EXPECT_EQ(testkit::BitmapArt(CcStatsDrawFiltered({parts, box}, {.density = 90})),
            (testkit::Art{"........", ".##.....", ".##.....", "........"}));
  EXPECT_EQ(CcStatsCollectList({parts, box})[0].x, 1);
}

}  // namespace
}  // namespace dorvane
