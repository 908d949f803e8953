#include "pictures/inflated_png.h"

#include <libdeflate.h>
#include <png.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <functional>
#include <memory>
#include <numeric>
#include <string_view>
#include <vector>

namespace dorvane {
namespace {

// The compressed pixels, which may stand in several chunks. Empty when one of them is damaged, or
// the file doesn't end as it should.
std::vector<uint8_t> CompressedPixels(std::span<const uint8_t> chunks) {
  constexpr std::array<uint8_t, 12> kEnd = {0, 0, 0, 0, 'I', 'E', 'N', 'D', 0xAE, 0x42, 0x60, 0x82};
  constexpr std::string_view kPixels = "IDAT";
  constexpr size_t kLength = 4, kChecksum = 4;  // bytes before the chunk's kind and behind its data
  std::vector<uint8_t> pixels;
  pixels.reserve(chunks.size());
  if (chunks.size() < kEnd.size() || !std::ranges::equal(chunks.last(kEnd.size()), kEnd)) return {};
  for (;;) {
    const size_t size = kPixels.size() + png_get_uint_32(chunks.data());
    chunks = chunks.subspan(kLength);
    if (!std::ranges::equal(chunks.first(kPixels.size()), kPixels)) return pixels;
    if (size + kChecksum + kEnd.size() > chunks.size()) return {};
    if (libdeflate_crc32(0, chunks.data(), size) != png_get_uint_32(&chunks[size])) return {};
    pixels.insert(pixels.end(), &chunks[kPixels.size()], &chunks[size]);
    chunks = chunks.subspan(size + kChecksum);
  }
}

// Without the checksum at their end, as chunks have their own.
bool Inflate(std::span<const uint8_t> compressed, uint8_t* to, size_t size) {
  constexpr size_t kHeader = 2;
  if (compressed.size() < kHeader) return false;
  const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> inflater(
      libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
  const auto data = compressed.subspan(kHeader);
  return inflater && libdeflate_deflate_decompress(inflater.get(), data.data(), data.size(), to,
                                                   size, nullptr) == LIBDEFLATE_SUCCESS;
}

constexpr size_t kBehind = 7;  // bytes behind the rows that may be read, too

// Rows are stored as what sets their bytes apart from a forecast, made from the same channel of the
// pixels to the left, above, and left of that.
template <size_t kChannels, class Forecast>
void AddForecast(const uint8_t* above, uint8_t* row, size_t size, Forecast forecast) {
  const auto add = [&](size_t i, int left, int above_left) {
    row[i] = static_cast<uint8_t>(row[i] + forecast(left, above[i], above_left));
  };
  for (size_t i = 0; i < kChannels; ++i) add(i, 0, 0);
  for (size_t i = kChannels; i < size; ++i) add(i, row[i - kChannels], above[i - kChannels]);
}

template <size_t kBytes>
bool AreZeros(const uint8_t* bytes) {
  std::array<uint64_t, kBytes / sizeof(uint64_t)> words;
  std::memcpy(words.data(), bytes, kBytes);
  return std::accumulate(words.begin(), words.end(), uint64_t{0}, std::bit_or()) == 0;
}

// The forecast is the one of the three that is nearest to what they would be on a slope. Most rows
// of colours are stored with it. As each byte waits for the one to the left, all channels of a
// pixel are restored at once. Behind one that is as that above it, nothing but zeros means that the
// others are, too.
template <size_t kChannels>
void AddNearest(const uint8_t* above, uint8_t* row, size_t size) {
  using Bytes = uint8_t __attribute__((vector_size(8)));
  using Channels = int16_t __attribute__((vector_size(16)));
  using TwiceAsMany = uint8_t __attribute__((vector_size(16)));  // whose sums don't carry over
  const auto load = [](const uint8_t* pixel) {  // in one go, with some bytes behind it
    Bytes bytes;
    std::memcpy(&bytes, pixel, sizeof(bytes));
    return __builtin_convertvector(bytes, Channels);
  };
  const auto size_of = [](Channels change) { return change < 0 ? -change : change; };
  constexpr size_t kPixels = 8 * kChannels;  // bytes that are looked at together
  Channels left = {}, above_left = {};
  bool is_as_above = true;  // the pixel to the left
  for (size_t i = 0, end = 0; i < size; i = end) {
    end = std::min(i + kPixels, size);
    if (is_as_above && end == i + kPixels && AreZeros<kPixels>(row + i)) {
      std::copy_n(above + i, kPixels, row + i);
      left = above_left = load(above + end - kChannels);
      continue;
    }
    for (; i < end; i += kChannels) {
      const Channels upper = load(above + i);
      const Channels across = upper - above_left, down = left - above_left;
      const Channels from_left = size_of(across), from_above = size_of(down);
      const Channels from_above_left = size_of(across + down);
      const Channels nearer = from_above <= from_above_left ? upper : above_left;
      const Channels as_near = from_above <= from_above_left ? from_above : from_above_left;
      const Channels nearest = from_left <= as_near ? left : nearer;
      left = Channels(TwiceAsMany(load(row + i)) + TwiceAsMany(nearest));
      above_left = upper;
      const auto restored = std::bit_cast<uint64_t>(__builtin_convertvector(left, Bytes));
      std::memcpy(row + i, &restored, kChannels);
    }
    is_as_above = std::memcmp(row + end - kChannels, above + end - kChannels, kChannels) == 0;
  }
}

// False when there is no such way to store a row.
template <size_t kChannels>
bool Restore(int way, const uint8_t* above, uint8_t* row, size_t size) {
  const auto add = [=](auto forecast) {
    AddForecast<kChannels>(above, row, size, forecast);
    return true;
  };
  switch (way) {
    case PNG_FILTER_VALUE_NONE:
      return true;
    case PNG_FILTER_VALUE_SUB:
      return add([](int left, int, int) { return left; });
    case PNG_FILTER_VALUE_UP:
      return add([](int, int upper, int) { return upper; });
    case PNG_FILTER_VALUE_AVG:
      return add([](int left, int upper, int) { return (left + upper) / 2; });
    case PNG_FILTER_VALUE_PAETH:
      AddNearest<kChannels>(above, row, size);
      return true;
    default:
      return false;
  }
}

}  // namespace

// Above the first row lies one of zeros. Before that is room for rows that are filled up to whole
// words, and so may be longer by two bytes than those here with the one before them. Behind the
// last row is room for what is read with its last pixel.
size_t InflatedPng::RoomFor(size_t row_size, size_t height) {
  return sizeof(uint32_t) + 2 * height + row_size + (row_size + 1) * height + kBehind;
}

InflatedPng::InflatedPng(std::span<const uint8_t> chunks, size_t channels, size_t row_size,
                         size_t height, uint8_t* room)
    : channels_(channels), row_size_(row_size) {
  const size_t size = (row_size + 1) * height;
  uint8_t* const first = room + RoomFor(row_size, height) - kBehind - size;
  std::fill_n(first - row_size, row_size, uint8_t{0});
  if (Inflate(CompressedPixels(chunks), first, size)) next_ = first;
}

const uint8_t* InflatedPng::NextRow() {
  if (next_ == nullptr) return nullptr;
  uint8_t *const row = next_ + 1, *const above = next_ - row_size_;
  const auto restore = channels_ == 1 ? Restore<1> : channels_ == 3 ? Restore<3> : Restore<4>;
  const bool is_sound = restore(*next_, above, row, row_size_);
  next_ = is_sound ? row + row_size_ : nullptr;
  return is_sound ? row : nullptr;
}

}  // namespace dorvane
