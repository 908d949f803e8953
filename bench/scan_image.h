// The first page of an image file, for programs that draw over it.
#ifndef DORVANE_BENCH_SCAN_IMAGE_H_
#define DORVANE_BENCH_SCAN_IMAGE_H_

#include <string>
#include <utility>
#include <vector>

#include "hostkit/image_file.h"
#include "testkit/page_image.h"

namespace dorvane {

// Reads the first page in its constructor and moves the pixels and box lists out of the scan, so
// they belong to this object and outlive the scan without being copied.
struct ScanImage {
  explicit ScanImage(const std::string& file) {
    PageScan scan = ImageFile(file).ReadPage(0, nullptr, PageNotUpright::kIsTurned);
    dpi = scan.x_resolution;
    image.width = scan.width;
    image.height = scan.height;
    image.stride = static_cast<size_t>(scan.row_bytes);
    image.bytes = std::move(scan.bits);
    photographs = std::move(scan.photographs);
    text_boxes = std::move(scan.text_boxes);
    is_level = scan.is_level;
    slope = scan.slope;
  }

  testkit::PageImage image;
  // The horizontal resolution alone; a scan whose vertical resolution differs does not show it
  // here.
  int dpi = 0;
  std::vector<ShapeBox> photographs, text_boxes;
  bool is_level = false;
  double slope = 0;
};

}  // namespace dorvane

#endif  // DORVANE_BENCH_SCAN_IMAGE_H_
