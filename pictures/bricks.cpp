/*
 * Spreads, shrinks and opens ink and greys by a rectangle, which is split into a stretch across
 * and one down. Both kinds share JoinStretch(), which about doubles what is joined with each step,
 * so a side of 300 takes 9 steps instead of 299. Ink goes through JoinedBy(), 32 pixels to a word,
 * and greys go through ChooseAround(), a byte to a pixel. Sides have to be at least 1.
 */
#include "pictures/bricks.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

#include "ipcore/ip_wide_loops.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr size_t kBits = 32;

enum class Ink { kAny, kAll };

uint32_t Joined(Ink ink, uint32_t a, uint32_t b) {
  return ink == Ink::kAny ? a | b : a & b;
}

// Joins each pixel of a row with the one so many before it. There's room before the row.
void JoinAcross(Ink ink, const uint32_t* row, size_t words, size_t step, uint32_t* joined) {
  // The leftmost pixel is the highest bit of a word. A step of 40 looks one word back, shifts it
  // right by 8 and fills up from the word before that. The shift of `far` is in two parts, as a
  // single one by 32 would be undefined when `bits` is 0.
  const uint32_t *const near = row - step / kBits, *const far = near - 1;
  const size_t bits = step % kBits;
  for (size_t i = 0; i < words; ++i) {
    joined[i] = Joined(ink, row[i], near[i] >> bits | far[i] << 1 << (kBits - 1 - bits));
  }
}

// A stretch of so many pixels is joined by steps that grow with what has been joined.
template <class Join>
void JoinStretch(size_t length, Join join) {
  // Stretches may overlap, since joining a pixel twice changes nothing, but a step longer than
  // `joined` would leave gaps. A length of 11 takes steps of 1, 2, 4 and 3.
  for (size_t joined = 1; joined < length;) {
    const size_t step = std::min(joined, length - joined);
    join(step);
    joined += step;
  }
}

// The stretches end so far behind the pixels that they are joined for.
struct Stretch {
  size_t length, behind;
};

// Around the image there is no ink.
struct InkRows {
  size_t words, height;
  uint32_t last_word;  // its pixels of the image
};

// `row` and `next` have so much room on both sides.
IP_WIDE_LOOPS
void JoinAllAcross(Ink ink, const InkRows& image, const PixRows& from, const Stretch& across,
                   size_t room, uint32_t* row, uint32_t* next, uint32_t* to) {
  for (size_t y = 0; y < image.height; ++y, to += image.words) {
    std::copy_n(from[static_cast<int32_t>(y)], image.words, row);
    row[image.words - 1] &= image.last_word;
    // Joined rows run into this room, so it still holds what the row before left there. The room
    // in front is never written and stays 0.
    std::fill_n(row + image.words, room, 0);
    JoinStretch(across.length, [&](size_t step) {
      JoinAcross(ink, row, image.words + room, step, next);
      std::swap(row, next);
    });
    // Pixel x now has those from x - length + 1 to x, so the row moves left by `behind`. With a
    // length of 3 and 1 behind, x gets x - 1 to x + 1.
    const uint32_t* const behind = row + across.behind / kBits;
    const size_t bits = across.behind % kBits;
    for (size_t i = 0; i < image.words; ++i) {
      to[i] = behind[i] << bits | behind[i + 1] >> 1 >> (kBits - 1 - bits);
    }
    to[image.words - 1] &= image.last_word;
  }
}

IP_WIDE_LOOPS
void JoinAllDown(Ink ink, const InkRows& image, const Stretch& down, uint32_t* rows) {
  const size_t words = image.words;
  JoinStretch(down.length, [&](size_t step) {
    // Going upwards, the rows above are still as they were before this step, so one buffer is
    // enough. Rows closer to the top than the step have no ink above them, which empties them for
    // kAll and changes nothing for kAny.
    for (size_t y = image.height + down.behind; y-- > 0;) {
      uint32_t* const joined = rows + y * words;
      if (y >= step) {
        const uint32_t* const above = joined - step * words;
        for (size_t i = 0; i < words; ++i) joined[i] = Joined(ink, joined[i], above[i]);
      } else if (ink == Ink::kAll) {
        std::fill_n(joined, words, 0);
      }
    }
  });
}

PixPointer JoinedBy(Ink ink, const Stretch& across, const Stretch& down, Pix* pix) {
  const auto width = static_cast<size_t>(pixGetWidth(pix));
  const auto height = static_cast<size_t>(pixGetHeight(pix));
  const size_t words = (width + kBits - 1) / kBits, room = across.length / kBits + 2;
  const InkRows image = {words, height, ~uint32_t{0} << (words * kBits - width)};
  std::vector<uint32_t> row(words + 2 * room), next(row.size());
  std::vector<uint32_t> rows((height + down.behind) * words);
  JoinAllAcross(ink, image, PixRows(pix), across, room, &row[room], &next[room], rows.data());
  JoinAllDown(ink, image, down, rows.data());
  PixPointer result = Checked(pixCreateTemplateNoInit(pix));
  const PixRows to(result.get());
  for (size_t y = 0; y < height; ++y) {
    std::copy_n(&rows[(y + down.behind) * words], words, to[static_cast<int32_t>(y)]);
  }
  return result;
}

enum class Grey { kDarkest, kLightest };

IP_WIDE_LOOPS
void Choose(Grey which, const uint8_t* a, const uint8_t* b, size_t count, uint8_t* chosen) {
  for (size_t i = 0; i < count; ++i) {
    chosen[i] = which == Grey::kDarkest ? std::min(a[i], b[i]) : std::max(a[i], b[i]);
  }
}

// Each pixel becomes the one of those around it. What lies beyond the edges doesn't count.
void ChooseAround(Grey which, size_t across, size_t down, Pix* plain) {
  const auto width = static_cast<size_t>(pixGetWidth(plain));
  const auto height = static_cast<size_t>(pixGetHeight(plain));
  // The value that loses against any other, so the margin has no say.
  const uint8_t beyond = which == Grey::kDarkest ? UINT8_MAX : 0;
  std::vector<uint8_t> row(width + across - 1), next(row.size());
  std::vector<uint8_t> rows((height + down - 1) * width, beyond);
  for (size_t y = 0; y < height; ++y) {
    std::ranges::fill(row, beyond);
    std::copy_n(PlainRow(plain, static_cast<int32_t>(y)), width, &row[across / 2]);
    // Entries from `left` on lack a part of their stretch. The steps add up to across - 1, so
    // `width` entries remain, and entry x covers the pixels from x - across / 2 on.
    size_t left = row.size();
    JoinStretch(across, [&](size_t step) {
      left -= step;
      Choose(which, row.data(), &row[step], left, next.data());
      std::swap(row, next);
    });
    std::copy_n(row.begin(), width, &rows[(y + down / 2) * width]);
  }
  size_t left = height + down - 1;
  JoinStretch(down, [&](size_t step) {
    left -= step;
    // Downwards here, because each row takes from one below that this step hasn't changed yet.
    for (size_t y = 0; y < left; ++y) {
      uint8_t* const chosen = &rows[y * width];
      Choose(which, chosen, chosen + step * width, width, chosen);
    }
  });
  for (size_t y = 0; y < height; ++y) {
    std::copy_n(&rows[y * width], width, PlainRow(plain, static_cast<int32_t>(y)));
  }
}

PixPointer ChosenTwice(Grey first, Grey second, int32_t width, int32_t height, Pix* grey) {
  PixPointer plain = PlainGrey(grey);
  for (const Grey which : {first, second}) {
    ChooseAround(which, static_cast<size_t>(width), static_cast<size_t>(height), plain.get());
  }
  TurnFromPlain(plain.get());
  return plain;
}

}  // namespace

PixPointer OpenedGrey(Pix* grey, int32_t width, int32_t height) {
  return ChosenTwice(Grey::kDarkest, Grey::kLightest, width, height, grey);
}

PixPointer ClosedGrey(Pix* grey, int32_t width, int32_t height) {
  return ChosenTwice(Grey::kLightest, Grey::kDarkest, width, height, grey);
}

PixPointer Dilated(Pix* ink, int32_t width, int32_t height) {
  const auto stretch = [](int32_t side) {
    return Stretch{static_cast<size_t>(side), static_cast<size_t>(side / 2)};
  };
  return JoinedBy(Ink::kAny, stretch(width), stretch(height), ink);
}

PixPointer Eroded(Pix* ink, int32_t width, int32_t height) {
  const auto stretch = [](int32_t side) {
    // For even sides this mirrors Dilated(): with 4, this looks from x - 2 to x + 1 and that from
    // x - 1 to x + 2. Otherwise Opened() would shift the ink.
    return Stretch{static_cast<size_t>(side), static_cast<size_t>(side - 1 - side / 2)};
  };
  return JoinedBy(Ink::kAll, stretch(width), stretch(height), ink);
}

PixPointer Opened(Pix* ink, int32_t width, int32_t height) {
  return Dilated(Eroded(ink, width, height).get(), width, height);
}

}  // namespace dorvane
