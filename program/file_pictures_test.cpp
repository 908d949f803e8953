#include "program/file_pictures.h"

#include <gtest/gtest.h>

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
  const PagePicture picture =
      pictures.Part({{{20, 40}, {180, 40}, {180, 43}, {20, 43}}}, {160, 3}, {});
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  EXPECT_FALSE(picture.jpeg.empty());
}

}  // namespace
}  // namespace dorvane
