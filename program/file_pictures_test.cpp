/*
 * Writes small PNG files, reads them back and asks FilePictures for a part, first of a thin rule
 * and then of paper in falling light. The overview may be null here, since Part() doesn't use it.
 */
#include "program/file_pictures.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>

#include "pictures/pix_parts.h"
#include "testkit/page_image.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

// Rules that are taken for pictures, for instance.
TEST(FilePictures, FlatOnesAreNoReasonToComplain) {
  const testkit::TemporaryFolder folder;
  testkit::PageImage image(200, 100);
  image.Fill({20, 40, 180, 42});
  image.WritePng(folder.Path("page.png"), 300);
  const ImageFile file(folder.Path("page.png"));
  const HostPage page(file.ReadPage(0), file.path(), 0);
  FilePictures pictures(file, page, nullptr);
  testing::internal::CaptureStderr();
  // At 3 pixels high, the part is lower than a full place of 4, so the blank check has to do with
  // places of 3.
  const PagePicture picture =
      pictures.Part({{{20, 40}, {180, 40}, {180, 43}, {20, 43}}}, {160, 3}, {});
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  EXPECT_FALSE(picture.jpeg.empty());
}

// A shadow that falls over the paper looks like a photograph.
TEST(FilePictures, PaperInUnevenLightIsNone) {
  const testkit::TemporaryFolder folder;
  for (const bool has_line : {false, true}) {
    const PixPointer image(pixCreate(200, 100, 8));
    for (int y = 0; y < 100; ++y) {
      for (int x = 0; x < 200; ++x) {
        // From x = 120 on the light falls by 1 a pixel, from 250 to 171 at the right edge, so 4
        // neighbours differ by 3 at most, far below the 24 of an edge.
        const bool is_line = has_line && y >= 40 && y < 43 && x > 20;
        pixSetPixel(image.get(), x, y,
                    is_line ? 0 : static_cast<l_uint32>(250 - std::max(x - 120, 0)));
      }
    }
    pixSetResolution(image.get(), 300, 300);
    pixWrite(folder.Path("page.png").c_str(), image.get(), IFF_PNG);
    const ImageFile file(folder.Path("page.png"));
    const HostPage page(file.ReadPage(0), file.path(), 0);
    FilePictures pictures(file, page, nullptr);
    const PagePicture picture =
        pictures.Part({{{0, 0}, {200, 0}, {200, 100}, {0, 100}}}, {200, 100}, {});
    EXPECT_EQ(picture.jpeg.empty(), !has_line);
  }
}

}  // namespace
}  // namespace dorvane
