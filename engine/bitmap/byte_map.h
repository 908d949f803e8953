// A ByteMap is the 8-bit image of one character: 0 is background, any other byte ink, and the
// ink's values tell the pieces of the character apart. Letters carry one as their glyph, and the
// classifiers see nothing but a ByteMap brought to a small fixed size.
#ifndef DORVANE_ENGINE_BITMAP_BYTE_MAP_H_
#define DORVANE_ENGINE_BITMAP_BYTE_MAP_H_

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct ByteMap {
  ByteMap() = default;
  ByteMap(int new_width, int new_height) { Reset(new_width, new_height); }

  // Takes a new size and clears every pixel. A map whose size only shrinks allocates nothing.
  void Reset(int new_width, int new_height) {
    width = new_width;
    height = new_height;
    pixels.assign(static_cast<size_t>(width) * static_cast<size_t>(height), 0);
  }
  bool IsEmpty() const { return pixels.empty(); }

  uint8_t* Row(int y) {
    return pixels.data() + static_cast<size_t>(y) * static_cast<size_t>(width);
  }
  const uint8_t* Row(int y) const {
    return pixels.data() + static_cast<size_t>(y) * static_cast<size_t>(width);
  }

  int width = 0;
  int height = 0;
  EngineVector<uint8_t> pixels;  // row by row, no gaps
  uint16_t code = 0;             // the owner's
};

// A bit for each pixel that is ink, the lowest one for the first.
inline constexpr size_t kInkBits = 64;  // no more pixels at once
uint64_t InkBits(std::span<const uint8_t> pixels);

// Calls use(first, last) for the columns of each run of ink in the row.
template <typename Use>
void ForEachRunOfRow(const ByteMap& map, int row, Use use) {
  const std::span<const uint8_t> pixels(map.Row(row), static_cast<size_t>(map.width));
  int first = 0;
  bool is_ink = false;
  for (size_t x = 0; x < pixels.size(); x += kInkBits) {
    const uint64_t ink = InkBits(pixels.subspan(x, std::min(pixels.size() - x, kInkBits)));
    for (uint64_t changes = ink ^ (ink << 1 | is_ink); changes != 0; changes &= changes - 1) {
      const int change = static_cast<int>(x) + std::countr_zero(changes);
      if (is_ink) use(first, change - 1);
      first = change;
      is_ink = !is_ink;
    }
  }
  if (is_ink) use(first, map.width - 1);
}

// Copies the ink of `source` into `target` with its corner at (x, y), clipped.
void ByteMapPaste(const ByteMap& source, ByteMap& target, int x, int y);

int64_t ByteMapInkCount(const ByteMap& map);

bool ByteMapIsColumnWhite(const ByteMap& map, int x);

// Whether white parts it from top to bottom, or lies at a side.
bool ByteMapHasWhiteColumn(const ByteMap& map);

// Crops the map to its ink and tells where that began. False, and no change, without ink.
bool ByteMapInkBox(ByteMap& map, int& top, int& left);

// Straightens a small slant and thins the rows to about two fifths; rows with a long run stay.
void ByteMapDeslant(ByteMap& map);

// Resamples the source into the target's size by area: see InkGrid::Draw. False, and no change,
// when the source holds no ink. The target has at most InkGrid::kMostColumns columns.
bool ByteMapRescale(const ByteMap& source, ByteMap& target);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BYTE_MAP_H_
