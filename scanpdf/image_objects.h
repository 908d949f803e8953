// Pictures as objects of a PDF, whose data are those of the picture.
#ifndef DORVANE_SCANPDF_IMAGE_OBJECTS_H_
#define DORVANE_SCANPDF_IMAGE_OBJECTS_H_

#include <cstdint>
#include <string>
#include <vector>

#include "engine/output/pdf_objects.h"
#include "pictures/stored_picture.h"

namespace dorvane {

class ImageObjects {
 public:
  explicit ImageObjects(PdfObjects& pdf) : pdf_(pdf) {}

  int32_t Put(const StoredPicture& picture);  // answers its number

 private:
  std::string ColourSpace(const StoredPicture& picture);

  PdfObjects& pdf_;
  std::vector<uint8_t> profile_;  // the last one: all pages of a scanner have the same
  int32_t profile_number_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_SCANPDF_IMAGE_OBJECTS_H_
