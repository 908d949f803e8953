// A picture as its file stores it, for documents that take over the data without decoding them. How
// a file's kind of picture becomes one stands in the table of picture_formats.cpp. What cameras
// note beside the pixels, as where and with what a picture was taken, is left behind.
#ifndef DORVANE_PICTURES_STORED_PICTURE_H_
#define DORVANE_PICTURES_STORED_PICTURE_H_

#include <cstdint>
#include <span>
#include <vector>

#include "pictures/picture_source.h"

#pragma GCC visibility push(default)

namespace dorvane {

enum class PictureCoding {
  kOther,     // has to be decoded; only its colour profile and its loss are told here
  kJpeg,      // baseline or progressive
  kJpeg2000,  // in boxes
  kPng,       // rows of pixels, filtered and deflated as in a PNG
  kFax,       // group 4
};

struct StoredPicture {
  PictureCoding coding = PictureCoding::kOther;
  int32_t width = 0, height = 0;
  int32_t bits = 0, channels = 0;  // of each channel, and how many a pixel has
  std::vector<uint8_t> data = {};
  std::vector<uint8_t> palette = {};  // red, green and blue of each colour, if pixels are numbers
  std::vector<uint8_t> profile = {};  // ICC
  bool is_negative = false;  // a fax that is white on black, or four inks of which 0 is most
  int orientation = 1;       // as in jpeg_orientation.h
  bool has_loss = false;     // its file left out what is hardly seen
};

// The strips of a picture, each of them a JPEG, as one. Empty where their pixels are coded in
// different ways.
std::vector<uint8_t> JoinedJpeg(std::span<const std::vector<uint8_t>> strips, int32_t height);

// Of whole files, and likewise of a JPEG within another file.
StoredPicture StoredJpeg(std::span<const uint8_t> jpeg);
StoredPicture StoredPng(std::span<const uint8_t> png);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_STORED_PICTURE_H_
