// An image file of any kind that Leptonica reads, page by page: a multi-page TIFF has several, all
// others one. A damaged page does not keep the others from being read.
#ifndef DORVANE_HOSTKIT_IMAGE_FILE_H_
#define DORVANE_HOSTKIT_IMAGE_FILE_H_

#include <cstdint>
#include <string>
#include <vector>

#include "hostkit/page_scan.h"

#pragma GCC visibility push(default)

namespace dorvane {

class ImageFile {
 public:
  // This and ReadPage throw std::runtime_error with one line that names the file and the reason.
  explicit ImageFile(std::string path);

  const std::string& path() const { return path_; }
  int32_t PageCount() const { return static_cast<int32_t>(page_offsets_.size()); }
  PageScan ReadPage(int32_t number) const;  // from 0

 private:
  PixPointer Decode(int32_t number) const;

  std::string path_;
  std::vector<uint8_t> content_;
  bool is_tiff_ = false;
  std::vector<size_t> page_offsets_;  // of a TIFF's pages in the file; 0 for the first
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_IMAGE_FILE_H_
