// An image of the image library's layout for tests and benchmarks: any depth, any margin, pixels
// by coordinates. Slow and obvious on purpose.
#ifndef DORVANE_TESTKIT_PACKED_IMAGE_H_
#define DORVANE_TESTKIT_PACKED_IMAGE_H_

#include <cstdint>
#include <random>
#include <vector>

#include "ipcore/ip_rows.h"

namespace dorvane::testkit {

struct PackedImage {
  PackedImage(int image_width, int image_height, int image_margin = 0, int image_depth = 1)
      : width(image_width), height(image_height), margin(image_margin), depth(image_depth) {
    stride = (static_cast<uint32_t>(width + 2 * margin) * depth + 31) / 32 * 4;
    words.resize(size_t{stride / 4} * static_cast<size_t>(height + 2 * margin));
  }

  // Every pixel takes any value with the same chance; at depth 1, `percent` of them are ink.
  static PackedImage Random(int width, int height, unsigned seed, int percent = 50, int margin = 0,
                            int depth = 1) {
    PackedImage image(width, height, margin, depth);
    std::mt19937 random(seed);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        image.Set(x, y,
                  depth == 1 ? random() % 100 < static_cast<unsigned>(percent)
                             : random() & ((1u << depth) - 1));
      }
    }
    return image;
  }

  uint32_t* Buffer() { return words.data(); }
  IpRows Rows() { return {Buffer(), stride}; }
  IpSourceRows Source() { return {Buffer(), stride}; }
  uint32_t* Row(int y) {
    return words.data() + size_t{stride / 4} * static_cast<size_t>(y + margin);
  }
  int FullWidth() const { return width + 2 * margin; }
  int FullHeight() const { return height + 2 * margin; }

  // Pixels of the margin have coordinates below 0 or beyond the size.
  uint32_t Get(int x, int y) const {
    const size_t bit = static_cast<size_t>(x + margin) * depth;
    const uint32_t word = words[size_t{stride / 4} * static_cast<size_t>(y + margin) + bit / 32];
    return word >> (32 - depth - bit % 32) & ((1u << depth) - 1);
  }
  void Set(int x, int y, uint32_t value) {
    const size_t bit = static_cast<size_t>(x + margin) * depth;
    uint32_t& word = words[size_t{stride / 4} * static_cast<size_t>(y + margin) + bit / 32];
    const int shift = static_cast<int>(32 - depth - bit % 32);
    word = (word & ~(((1u << depth) - 1) << shift)) | value << shift;
  }

  bool SamePixels(const PackedImage& other) const {
    if (width != other.width || height != other.height) return false;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        if (Get(x, y) != other.Get(x, y)) return false;
      }
    }
    return true;
  }

  int width, height, margin, depth;
  uint32_t stride;  // bytes
  std::vector<uint32_t> words;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PACKED_IMAGE_H_
