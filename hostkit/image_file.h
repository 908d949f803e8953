// An image file of any kind in picture_formats.h, page by page: a TIFF may have several, so may PNM
// and BMP pictures that stand one behind the other, all others have one. A damaged page does not
// keep the others from being read. Only one page at a time takes memory, and huge ones are made
// smaller while they're decoded. Pictures are turned as viewers show them, where a JPEG or TIFF
// says how.
#ifndef DORVANE_HOSTKIT_IMAGE_FILE_H_
#define DORVANE_HOSTKIT_IMAGE_FILE_H_

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "pagescan/page_scan.h"
#include "pictures/picture_formats.h"

#pragma GCC visibility push(default)

namespace dorvane {

class ImageFile {
 public:
  // "-" is standard input. This and ReadPage throw std::runtime_error with one line that names the
  // file and the reason.
  explicit ImageFile(std::string path);

  const std::string& path() const { return path_; }
  int32_t PageCount() const { return static_cast<int32_t>(pages_.size()); }

  // Pages are counted from 0. `overview` is for FilePictures.
  PageScan ReadPage(int32_t number, PixPointer* overview = nullptr,
                    PageNotUpright not_upright = PageNotUpright::kStays) const;

  // The same page as if it had lain another way, turned clockwise by so many quarters.
  PageScan ReadTurned(int32_t number, int32_t quarters, PixPointer* overview = nullptr,
                      PageNotUpright not_upright = PageNotUpright::kStays) const;

  // As it is in the file, but for its size; throws as well.
  struct Picture {
    PixPointer pixels;
    int32_t times_smaller = 1;
  };
  Picture ReadPicture(int32_t number) const;
  StoredPicture ReadStored(int32_t number) const;  // throws as well

 private:
  struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  using FilePointer = std::unique_ptr<std::FILE, CloseFile>;

  static FilePointer CopyOfStream(std::FILE* stream, const std::string& name);
  std::string NameOf(int32_t number) const;
  PictureSource SourceOf(int32_t number) const;
  Picture Decode(PictureSource& source, Colours colours) const;
  // Null without any, or where they take too much room.
  PixPointer ReadColoursOf(PictureSource& source, int32_t width, int32_t height) const;
  template <class Read>
  auto OfPage(int32_t number, Read read) const;  // what goes wrong is told with the page's name

  std::string path_;
  FilePointer file_;
  const PictureFormat* format_ = nullptr;
  std::vector<uint64_t> pages_;  // their places in the file
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_IMAGE_FILE_H_
