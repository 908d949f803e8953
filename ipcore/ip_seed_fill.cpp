#include "ipcore/ip_seed_fill.h"

#include <algorithm>
#include <optional>

namespace dorvane {
namespace {

// Rows are taken 64 pixels at a time. The last group of a row may reach into the right margin and
// its neighbour into the next row's left one; both are clear and stay so.
uint64_t Load(const uint32_t* words) {
  return uint64_t{words[0]} << 32 | words[1];
}

void Store(uint32_t* words, uint64_t pixels) {
  words[0] = static_cast<uint32_t>(pixels >> 32);
  words[1] = static_cast<uint32_t>(pixels);
}

// Both take seeds inside the mask. To the left, the carry of an addition runs through each mask
// run from its lowest seed on; to the right, the reach doubles with each step.
uint64_t GrowLeft(uint64_t seeds, uint64_t mask) {
  return mask & (~(mask + seeds) | seeds);
}

uint64_t GrowRight(uint64_t seeds, uint64_t mask) {
  for (int reach = 1; reach < 64; reach *= 2) {
    seeds |= mask & seeds >> reach;
    mask &= mask >> reach;
  }
  return seeds;
}

// Goes on to the left of `words`, whose first pixel is set, for as long as the mask does.
uint32_t RunOnLeft(uint32_t* words, const uint32_t* mask) {
  uint32_t written = 0;
  while (*words >> 31 != 0 && (mask[-1] & ~words[-1] & 1) != 0) {
    *--words |= static_cast<uint32_t>(GrowLeft(1, *--mask));
    ++written;
  }
  return written;
}

// Sets every mask run of the row that holds a pixel of it or touches one of the neighbouring row.
// Only whole runs of it are set already if it `is_filled`.
template <bool kCorners>
uint32_t FillRow(uint32_t* row, const uint32_t* mask, const uint32_t* neighbour, int64_t words,
                 bool is_filled) {
  uint32_t written = 0;
  uint64_t from_left = 0;  // the last pixel of the group before, as the first one of this
  for (int64_t i = 0; i < words; i += 2) {
    const uint64_t inside = Load(mask + i);
    if (inside == 0) {
      from_left = 0;
      continue;
    }
    uint64_t touched = Load(neighbour + i);
    if (kCorners) {
      touched |=
          touched << 1 | touched >> 1 | uint64_t{neighbour[i - 1]} << 63 | neighbour[i + 2] >> 31;
    }
    const uint64_t old = Load(row + i);
    uint64_t filled = (old | touched | from_left) & inside;
    if (is_filled && filled == old) {
      from_left = filled << 63;
      continue;
    }
    if (filled != 0 && filled != inside) filled = GrowRight(GrowLeft(filled, inside), inside);
    from_left = filled << 63;
    if (filled != old) {
      Store(row + i, filled);
      ++written;
    }
    if (filled >> 63 != 0) written += RunOnLeft(row + i, mask + i);
  }
  return written;
}

struct Images {
  IpRows destination;
  IpSourceRows seed, mask;
  int64_t words;  // of a row
  int64_t height;

  // The destination's row as the fill finds it.
  void PrepareRow(int64_t y, bool clip) const {
    uint32_t* row = destination[y];
    if (seed[y] != row) std::copy_n(seed[y], words, row);
    if (!clip) return;
    const uint32_t* inside = mask[y];
    for (int64_t i = 0; i < words; ++i) row[i] &= inside[i];
  }
};

std::optional<Images> InsideOf(IpRows destination, IpSourceRows seed, IpSourceRows mask,
                               int32_t full_width, int32_t full_height) {
  if (!destination.Hold(full_width) || !seed.Hold(full_width) || !mask.Hold(full_width)) {
    return std::nullopt;
  }
  return Images{destination.Inside(), seed.Inside(), mask.Inside(),
                IpRowWords(full_width - 2 * kIpMargin), full_height - 2 * kIpMargin};
}

template <bool kCorners>
IpStatus SeedFill(const std::optional<Images>& images, bool first_call, uint32_t* written) {
  if (!images || written == nullptr) return kIpBadArgument;
  const auto& [rows, seed, mask, words, height] = *images;
  *written = 0;
  for (int64_t y = 0; y < height; ++y) {
    images->PrepareRow(y, first_call);
    *written += FillRow<kCorners>(rows[y], mask[y], rows[y - 1], words, !first_call);
  }
  for (int64_t y = height - 1; y >= 0; --y) {
    *written += FillRow<kCorners>(rows[y], mask[y], rows[y + 1], words, true);
  }
  return kIpOk;
}

}  // namespace

IpStatus IpSeedFill4(IpContext*, IpRows destination, IpSourceRows seed, IpSourceRows mask,
                     int32_t full_width, int32_t full_height, bool first_call, uint32_t* written) {
  return SeedFill<false>(InsideOf(destination, seed, mask, full_width, full_height), first_call,
                         written);
}

IpStatus IpSeedFill8(IpContext*, IpRows destination, IpSourceRows seed, IpSourceRows mask,
                     int32_t full_width, int32_t full_height, bool first_call, uint32_t* written) {
  return SeedFill<true>(InsideOf(destination, seed, mask, full_width, full_height), first_call,
                        written);
}

}  // namespace dorvane
