// Parts of a page from its file, which is only decoded again for a page that has pictures.
#ifndef DORVANE_PROGRAM_FILE_PICTURES_H_
#define DORVANE_PROGRAM_FILE_PICTURES_H_

#include <utility>

#include "hostkit/host_page.h"
#include "hostkit/image_file.h"
#include "hostkit/page_pictures.h"

#pragma GCC visibility push(default)

namespace dorvane {

class FilePictures final : public PagePictures {
 public:
  // File and page must live as long. The overview is what ImageFile::ReadPage() made.
  FilePictures(const ImageFile& file, const HostPage& page, PixPointer overview);

  std::vector<HostRect> Photographs(const PictureCorners& corners, HostPoint size) override;
  PagePicture Part(const PictureCorners& corners, HostPoint size,
                   std::span<const HostRect> text) override;

 private:
  void Read();

  const ImageFile& file_;
  const HostPage& page_;
  const PixPointer overview_;
  PixPointer picture_;         // 8 or 32 bits a pixel, on white paper
  int32_t times_smaller_ = 1;  // than in the file
  bool is_ink_ = false;        // the file has 1 bit a pixel
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PROGRAM_FILE_PICTURES_H_
