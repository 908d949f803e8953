#include "ipcore/ip_morphology.h"

#include <algorithm>

#include "ipcore/ip_blit.h"
#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

// The image is worked in strips of rows that stay in the fastest cache. A strip is copied into one
// flat run of pixels: its rows follow each other with so many white pixels between them that no
// offset of the element leads from one row into another. So a shift by any offset is one shift of
// the whole run, and the last pixel's right neighbour needs no care.
//
// A solid rectangle, the usual element, is built by doubling: an image joined with itself shifted
// by 1, then by 2, then by 4, covers 8 pixels in 3 steps. Any other element takes a step a cell.

constexpr int kBits = 32;
constexpr int64_t kLeastStripRows = 32;
constexpr int64_t kStripWords = 2048;  // that most strips hold
constexpr int64_t kLeastWords = 8;     // that are worth a loop of their own

struct Dilation {
  static constexpr uint32_t kStart = 0;
  static constexpr uint32_t Join(uint32_t a, uint32_t b) { return a | b; }
};
struct Erosion {
  static constexpr uint32_t kStart = ~0u;
  static constexpr uint32_t Join(uint32_t a, uint32_t b) { return a & b; }
};

// The source pixels that the result at a pixel depends on lie in this box around it.
struct Reach {
  int64_t left, right, top, bottom;
};

// An offset of the whole image's size or more leads outside it from everywhere, so that larger
// ones need no larger strips.
Reach ElementReach(const IpStrel& element, bool mirrored, int64_t width, int64_t height) {
  const auto clip = [](int64_t offset, int64_t limit) { return std::clamp(offset, -limit, limit); };
  const int64_t left = -int64_t{element.origin_x};
  const int64_t top = -int64_t{element.origin_y};
  const int64_t right = left + element.width - 1;
  const int64_t bottom = top + element.height - 1;
  return mirrored ? Reach{clip(-right, width), clip(-left, width), clip(-bottom, height),
                          clip(-top, height)}
                  : Reach{clip(left, width), clip(right, width), clip(top, height),
                          clip(bottom, height)};
}

bool IsSolid(const IpStrel& element) {
  const int64_t count = int64_t{element.width} * element.height;
  return std::all_of(element.cells, element.cells + count,
                     [](uint8_t cell) { return cell == kIpCellHit; });
}

template <typename Operation>
class Morphology {
 public:
  Morphology(IpContext* context, const IpStrel& element, int64_t width, int64_t height)
      : element_(element),
        solid_(IsSolid(element)),
        width_(width),
        height_(height),
        reach_(ElementReach(element, kMirrored, width, height)),
        row_words_(IpRowWords(width + std::max({-reach_.left, reach_.right, int64_t{0}}))),
        strip_rows_(std::min(height, std::max({kLeastStripRows, kStripWords / row_words_,
                                               reach_.bottom - reach_.top}))),
        above_(std::max<int64_t>(-reach_.top, 0) + 1),
        below_(std::max<int64_t>(reach_.bottom, 0) + 1),
        source_(context, static_cast<size_t>((above_ + strip_rows_ + below_) * row_words_)),
        result_(context, static_cast<size_t>(strip_rows_ * row_words_)) {}

  IpStatus Run(IpRows destination, IpSourceRows source) {
    if (!source_ || !result_) return kIpNoMemory;
    for (int64_t top = 0; top < height_; top += strip_rows_) {
      const int64_t rows = std::min(strip_rows_, height_ - top);
      source_words_ = (above_ + rows + below_) * row_words_;
      Load(source, top, rows);
      if (solid_) {
        JoinRectangle(rows);
      } else {
        std::fill_n(result_.get(), rows * row_words_, Operation::kStart);
        JoinCells(rows);
      }
      Store(destination, top, rows);
    }
    return kIpOk;
  }

 private:
  static constexpr bool kMirrored = Operation::kStart == 0;

  // One more row than the element reaches above and below takes the shifts' overhang.
  void Load(IpSourceRows source, int64_t top, int64_t rows) {
    uint32_t* row = source_.get();
    const int64_t image_words = IpRowWords(width_);
    for (int64_t y = top - above_; y < top + rows + below_; ++y, row += row_words_) {
      int64_t used = 0;
      if (y >= 0 && y < height_) {
        std::copy_n(source[y], image_words, row);
        row[image_words - 1] &= IpLastWordMask(width_);
        used = image_words;
      }
      std::fill_n(row + used, row_words_ - used, 0u);
    }
  }

  void Store(IpRows destination, int64_t top, int64_t rows) const {
    const int64_t last = IpRowWords(width_) - 1;
    const uint32_t mask = IpLastWordMask(width_);
    const uint32_t* row = result_.get();
    for (int64_t y = top; y < top + rows; ++y, row += row_words_) {
      uint32_t* target = destination[y];
      std::copy_n(row, last, target);
      target[last] = (target[last] & ~mask) | (row[last] & mask);
    }
  }

  // Takes the strip, shifted by an offset, into the result: set(result, word) for each word.
  template <typename Set>
  void TakeShifted(int64_t rows, int64_t dx, int64_t dy, Set set) {
    const uint32_t* shifted = source_.get() + (above_ + dy) * row_words_ + (dx >> 5);
    uint32_t* result = result_.get();
    const int left = static_cast<int>(dx & 31);
    const int right = kBits - 1 - left;
    for (int64_t i = 0; i < rows * row_words_; ++i) {
      set(result[i], shifted[i] << left | shifted[i + 1] >> 1 >> right);
    }
  }

  void JoinCells(int64_t rows) {
    const uint8_t* cell = element_.cells;
    for (int y = 0; y < element_.height; ++y) {
      for (int x = 0; x < element_.width; ++x, ++cell) {
        const int64_t dx = std::clamp(Offset(x, element_.origin_x), reach_.left, reach_.right);
        const int64_t dy = std::clamp(Offset(y, element_.origin_y), reach_.top, reach_.bottom);
        if (*cell == kIpCellHit) {
          TakeShifted(rows, dx, dy,
                      [](uint32_t& to, uint32_t word) { to = Operation::Join(to, word); });
        } else if (*cell == kIpCellMiss && !kMirrored) {
          TakeShifted(rows, dx, dy,
                      [](uint32_t& to, uint32_t word) { to = Operation::Join(to, ~word); });
        }
      }
    }
  }
  static int64_t Offset(int cell, int origin) {
    const int64_t offset = int64_t{cell} - origin;
    return kMirrored ? -offset : offset;
  }

  void JoinRectangle(int64_t rows) {
    const int64_t columns = reach_.right - reach_.left + 1;
    for (int64_t covered = 1; covered < columns;) {
      int64_t step = std::min(covered, columns - covered);
      if (const int64_t words = step / kBits; words >= kLeastWords) {
        JoinFurtherOn(words);
        step = words * kBits;
      } else {
        step = std::min(step, int64_t{kBits - 1});
        JoinColumns(static_cast<int>(step));
      }
      covered += step;
    }
    const int64_t lines = reach_.bottom - reach_.top + 1;
    for (int64_t covered = 1; covered < lines;) {
      const int64_t step = std::min(covered, lines - covered);
      JoinFurtherOn(step * row_words_);
      covered += step;
    }
    TakeShifted(rows, reach_.left, reach_.top, [](uint32_t& to, uint32_t word) { to = word; });
  }

  // Joins every pixel of the strip with the one `step` columns or so many words further on. The
  // strip's last pixels have none; they lie in the overhang.
  void JoinColumns(int step) {
    uint32_t* strip = source_.get();
    for (int64_t i = 0; i + 1 < source_words_; ++i) {
      strip[i] = Operation::Join(strip[i], strip[i] << step | strip[i + 1] >> (kBits - step));
    }
  }
  void JoinFurtherOn(int64_t words) {
    uint32_t* strip = source_.get();
#pragma GCC ivdep  // what lies further on is read before it's written
    for (int64_t i = 0; i < source_words_ - words; ++i) {
      strip[i] = Operation::Join(strip[i], strip[i + words]);
    }
  }

  const IpStrel& element_;
  const bool solid_;
  const int64_t width_, height_;
  const Reach reach_;
  const int64_t row_words_;
  const int64_t strip_rows_;  // high elements need high strips, or most rows would be loaded often
  const int64_t above_, below_;  // rows of the strip before and after those computed
  int64_t source_words_ = 0;     // of the strip
  const IpWork<uint32_t> source_;
  const IpWork<uint32_t> result_;
};

IP_WIDE_LOOPS
IpStatus Run(Morphology<Dilation>& dilation, IpRows destination, IpSourceRows source) {
  return dilation.Run(destination, source);
}

IP_WIDE_LOOPS
IpStatus Run(Morphology<Erosion>& erosion, IpRows destination, IpSourceRows source) {
  return erosion.Run(destination, source);
}

// An element of one cell copies the image or leaves the destination as it is.
IpStatus CopyByCell(IpContext* context, IpRows destination, IpSourceRows source, int64_t width,
                    int64_t height, int op) {
  return IpBlit(context, {destination.first, destination.stride}, 0, 0, static_cast<int>(width),
                static_cast<int>(height), op | kIpBlitUnbounded, {source.first, source.stride});
}

template <typename Operation>
IpStatus Apply(IpContext* context, IpRows destination, IpSourceRows source, int32_t full_width,
               int32_t full_height, const IpStrel& element) {
  const int64_t width = int64_t{full_width} - 2 * kIpMargin;
  const int64_t height = int64_t{full_height} - 2 * kIpMargin;
  if (width < 0 || height < 0 || !source.Hold(width) || !destination.Hold(width) ||
      element.width < 1 || element.height < 1 || element.cells == nullptr) {
    return kIpBadArgument;
  }
  if (width == 0 || height == 0) return kIpOk;
  destination = destination.Inside();
  source = source.Inside();
  if (element.width == 1 && element.height == 1) {
    const bool erosion = Operation::kStart != 0;
    if (*element.cells == kIpCellHit) {
      return CopyByCell(context, destination, source, width, height, kIpBlitCopy);
    }
    if (*element.cells == kIpCellMiss && erosion) {
      return CopyByCell(context, destination, source, width, height, kIpBlitCopyInverted);
    }
    return kIpOk;
  }
  if (destination.first == source.first) return kIpBadArgument;
  Morphology<Operation> morphology(context, element, width, height);
  return Run(morphology, destination, source);
}

}  // namespace

IpStatus IpDilate(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                  int32_t height, const IpStrel& element) {
  return Apply<Dilation>(context, destination, source, width, height, element);
}

IpStatus IpErode(IpContext* context, IpRows destination, IpSourceRows source, int32_t width,
                 int32_t height, const IpStrel& element) {
  return Apply<Erosion>(context, destination, source, width, height, element);
}

}  // namespace dorvane
