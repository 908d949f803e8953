#include "ipcore/ip_rotate.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "ipcore/ip_trig.h"

namespace dorvane {
namespace {

constexpr int32_t kOne = 65536;        // shears are 16-bit fractions
constexpr int32_t kSmallestShear = 3;  // anything less moves no pixel of a page
constexpr int32_t kRowsPerProgress = 256;

// Rounded product of a length and a shear.
int32_t ShearOf(int32_t length, int64_t shear) {
  return static_cast<int32_t>((length * shear + kOne / 2) / kOne);
}

// Words that are assembled at once: what a vector register of any machine holds.
constexpr int kBlockWords = 4;
using Block = uint32_t __attribute__((vector_size(kBlockWords * sizeof(uint32_t))));

// Which source rows an output row is made of. Its columns are cut into segments, each taken from
// one row further up than the segment to its left. A block of the output is made of `layers`
// source blocks below each other, of which each mask lets through one segment. Layers without a
// segment do no harm: it is quicker to mask them out than to tell them apart.
class IpShearSegments {
 public:
  IpShearSegments(IpContext* context, int32_t width, int depth, int32_t shear)
      : words_(IpRowWords(width, depth)),
        layers_(MostSegmentsInABlock(depth, shear)),
        first_rows_(context, static_cast<size_t>(blocks())),
        masks_(context, static_cast<size_t>(blocks() * layers_ * kBlockWords), IpWorkStart::kZero) {
    if (*this) Cut(width, depth, shear);
  }

  explicit operator bool() const { return first_rows_ && masks_; }
  int64_t words() const { return words_; }
  int64_t blocks() const { return (words_ + kBlockWords - 1) / kBlockWords; }
  int layers() const { return layers_; }
  int32_t rows() const { return rows_; }  // from the first segment's up to the last one's

  // How far up the first source row of a block lies, and the masks from there on upwards.
  int32_t first_row(int64_t block) const { return first_rows_[static_cast<size_t>(block)]; }
  const uint32_t* masks(int64_t block) const {
    return masks_.get() + block * layers_ * kBlockWords;
  }

 private:
  // Lengths are 12-bit fractions.
  static int32_t Length(int32_t shear) { return (1 << 28) / shear; }
  static int MostSegmentsInABlock(int depth, int32_t shear) {
    const int shortest = Length(shear) / 4096;
    return (kBlockWords * 32 / depth - 2) / shortest + 2;
  }

  void Cut(int32_t width, int depth, int32_t shear) {
    const int32_t whole = Length(shear) / 4096, fraction = Length(shear) % 4096;
    const int32_t pixels_per_word = 32 / depth;
    int32_t error = 0, row = 0;
    for (int32_t x = 0; x < width; ++row) {
      const int32_t end = std::min(width, x + whole + (error < 0));
      error += error < 0 ? 4096 - fraction : -fraction;
      while (x < end) {
        const int32_t word = x / pixels_per_word, start = word * pixels_per_word;
        const int32_t block = word / kBlockWords;
        const int32_t stop = std::min(end, start + pixels_per_word);
        int32_t& first_row = first_rows_[static_cast<size_t>(block)];
        if (x == block * kBlockWords * pixels_per_word) first_row = row;
        const int32_t layer = block * layers_ + row - first_row;
        masks_[static_cast<size_t>(layer * kBlockWords + word % kBlockWords)] =
            IpLastWordMask(stop - start, depth) & ~0u >> (x - start) * depth;
        x = stop;
      }
      rows_ = row + 1;
    }
  }

  int64_t words_;
  int layers_;
  int32_t rows_ = 0;
  IpWork<int32_t> first_rows_;
  IpWork<uint32_t> masks_;
};

// The source rows that the next output rows are made of, in a frame of white: output rows may
// then overwrite the image, and no pixel needs to be tested for lying outside.
class RowWindow {
 public:
  // Keeps `kept` rows besides the newest; pixels may be asked for up to `reach` columns outside.
  RowWindow(IpContext* context, int32_t width, int depth, int32_t kept, int32_t spare,
            int32_t reach)
      : words_(IpRowWords(width, depth)),
        margin_(IpRowWords(reach, depth) + kBlockWords),
        pitch_(words_ + 2 * margin_),
        kept_(kept),
        capacity_(kept + 1 + spare),
        newest_(kept - 1),
        white_(depth == 1 ? 0 : ~0u),
        last_word_mask_(IpLastWordMask(width, depth)),
        rows_(context, static_cast<size_t>(pitch_ * capacity_)) {
    if (rows_) std::fill_n(rows_.get(), pitch_ * capacity_, white_);
  }

  explicit operator bool() const { return static_cast<bool>(rows_); }
  int64_t pitch() const { return pitch_; }
  const uint32_t* newest() const { return rows_.get() + newest_ * pitch_ + margin_; }

  // Without a source, the row is white.
  void Push(const uint32_t* source) {
    if (++newest_ == capacity_) {
      std::copy_n(rows_.get() + (capacity_ - kept_) * pitch_, kept_ * pitch_, rows_.get());
      newest_ = kept_;
    }
    uint32_t* row = rows_.get() + newest_ * pitch_ + margin_;
    if (source == nullptr) {
      std::fill_n(row, words_, white_);
    } else {
      std::copy_n(source, words_, row);
      row[words_ - 1] = (row[words_ - 1] & last_word_mask_) | (white_ & ~last_word_mask_);
    }
  }

 private:
  int64_t words_, margin_, pitch_, kept_, capacity_, newest_;
  uint32_t white_, last_word_mask_;
  IpWork<uint32_t> rows_;
};

// A word or a block of them.
template <typename Pixels>
Pixels Load(const uint32_t* words) {
  Pixels pixels;
  std::memcpy(&pixels, words, sizeof(pixels));
  return pixels;
}

// The same from `bits` after the given word on, 0 to 31.
template <typename Pixels>
Pixels PixelsAt(const uint32_t* word, int bits) {
  return Load<Pixels>(word) << bits | Load<Pixels>(word + 1) >> 1 >> (31 - bits);
}

void AssembleRow(const IpShearSegments& segments, const RowWindow& window, int64_t shift,
                 uint32_t* output) {
  const uint32_t* newest = window.newest() + (shift >> 5);
  const int64_t pitch = window.pitch(), words = segments.words();
  const int bits = static_cast<int>(shift & 31), layers = segments.layers();
  for (int64_t i = 0; i < segments.blocks(); ++i) {
    const uint32_t* source = newest + i * kBlockWords - segments.first_row(i) * pitch;
    const uint32_t* masks = segments.masks(i);
    Block block = {};
    for (int layer = 0; layer < layers; ++layer, source -= pitch, masks += kBlockWords) {
      block |= PixelsAt<Block>(source, bits) & Load<Block>(masks);
    }
    const int64_t first = i * kBlockWords;
    if (first + kBlockWords <= words) {
      std::memcpy(output + first, &block, sizeof(block));
    } else {
      std::memcpy(output + first, &block, static_cast<size_t>(words - first) * sizeof(uint32_t));
    }
  }
}

// Where the source has two black pixels side by side in two rows, a segment that would leave white
// below the white of the output's previous row is taken from one column further left.
void AssembleConnectedRow(const IpShearSegments& segments, const RowWindow& window, int64_t shift,
                          int depth, const uint32_t* previous, uint32_t* output) {
  const auto black = [depth](uint32_t word) {
    constexpr uint32_t kTopBits[] = {0, ~0u, 0xAAAAAAAA, 0, 0x88888888, 0, 0, 0, 0x80808080};
    return (depth == 1 ? word : ~word) & kTopBits[depth];
  };
  for (int64_t i = 0; i < segments.words(); ++i) {
    const int64_t block = i / kBlockWords;
    const uint32_t* source = window.newest() + i - segments.first_row(block) * window.pitch();
    uint32_t word = 0;
    for (int j = 0; j < segments.layers(); ++j, source -= window.pitch()) {
      const auto moved = [&](const uint32_t* row, int64_t by) {
        return PixelsAt<uint32_t>(row + (by >> 5), static_cast<int>(by & 31));
      };
      const auto black_in_both_rows = [&](int64_t by) {
        return black(moved(source, by)) & black(moved(source - window.pitch(), by));
      };
      const uint32_t mask = segments.masks(block)[j * kBlockWords + i % kBlockWords];
      const uint32_t pairs = black_in_both_rows(shift) & (black_in_both_rows(shift - depth) |
                                                          black_in_both_rows(shift + depth));
      const bool breaks = (pairs & ~black(previous[i]) & mask) != 0;
      word |= moved(source, breaks ? shift - depth : shift) & mask;
    }
    output[i] = word;
  }
}

}  // namespace

IpStatus IpRotate(IpContext* context, IpRows image, int32_t width, int32_t height, int32_t angle,
                  int depth, bool connect_strokes, int x_resolution, int y_resolution) {
  if (depth != 1 && depth != 2 && depth != 4 && depth != 8) return kIpBadDepth;
  if (angle < -kIpMaxRotation || angle > kIpMaxRotation) return kIpAngleOutOfRange;
  const bool square = std::abs(x_resolution - y_resolution) <= 1;
  if (!square && (x_resolution == 0 || y_resolution == 0)) return kIpBadArgument;
  if (width < 1 || height < 1) return kIpOk;
  if (!image.Hold(width, depth)) return kIpBadArgument;
  if (context == nullptr) return kIpNoMemory;

  int32_t sine = 0;
  if (const IpStatus status = IpSinQ15(context, angle, &sine); status != kIpOk) return status;
  const int64_t shear = std::abs(2 * sine);
  const int64_t columns = square ? shear : x_resolution * shear / y_resolution;  // per row
  const int64_t rows = square ? shear : y_resolution * shear / x_resolution;     // per column
  if (columns < kSmallestShear || rows < kSmallestShear) return kIpOk;
  // Pixels so far from square would shear by more than they measure.
  if (columns >= kOne || rows >= kOne) return kIpBadArgument;

  const IpShearSegments segments(context, width, depth, static_cast<int32_t>(rows));
  if (!segments) return kIpNoMemory;
  const int32_t half_down = ShearOf(width / 2, rows);
  const int32_t half_across = ShearOf(height / 2, columns);
  const int32_t reach = std::min(width, half_across + 1) + 1;
  RowWindow window(context, width, depth, segments.rows() + segments.layers(), height / 32, reach);
  if (!window) return kIpNoMemory;
  if (IpCancelled(context)) return kIpCancelled;

  // Turning the other way is the same with the rows taken from the bottom.
  const auto row_at = [&](int32_t y) { return image[angle > 0 ? y : height - 1 - y]; };
  for (int32_t newest = 0; newest < height + half_down; ++newest) {
    window.Push(newest < height ? row_at(newest) : nullptr);
    const int32_t y = newest - half_down;
    if (y < 0) continue;
    const auto moved = static_cast<int32_t>(y * columns / kOne);
    const int64_t shift = int64_t{std::clamp(moved - half_across, -width, width)} * depth;
    if (connect_strokes && y > 0) {
      AssembleConnectedRow(segments, window, shift, depth, row_at(y - 1), row_at(y));
    } else {
      AssembleRow(segments, window, shift, row_at(y));
    }
    if (y % kRowsPerProgress == 0 && IpCancelled(context)) return kIpCancelled;
  }
  return kIpOk;
}

}  // namespace dorvane
