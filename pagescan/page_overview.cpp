/*
 * Makes the small grey picture of a page and finds photographs in it later. OverviewOf() measures
 * the paper, shrinks the rows and then stretches the greys until paper is white; a picture of 1
 * bit is only copied, and turned into greys when it's searched. PhotographsIn() first tries the
 * picture as it lies, and only if something turns up does it straighten the page between its
 * corners and search again. WithWhitePaper() does the whitening alone, at full size.
 */
#include "pagescan/page_overview.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <utility>

#include "pagescan/photographs.h"
#include "pagescan/sheet.h"
#include "pictures/grey_rows.h"

namespace dorvane {
namespace {

constexpr int32_t kSmaller = 3;  // than the picture: then printed dots are greys
constexpr int32_t kPlace = 4;    // pixels; no picture is narrower

// Greys from here on become white: with paper of 230, those from 224.
int32_t WhiteOf(Pix* grey) {
  constexpr int32_t kGrain = 6;  // greys by which paper is darker in places
  return PaperOf(grey).grey - kGrain;
}

// The same as pixGammaTRC(), which looks at each pixel by itself.
void Lighten(int32_t white, Pix* grey) {
  // With an exponent of 1 the curve is a straight line from 0 to `white`, and all above is 255. If
  // white is 204, a grey of 102 becomes 128.
  Numa* lighter = numaGammaTRC(1, 0, static_cast<l_float32>(white));
  std::array<uint8_t, 256> greys = {};
  for (size_t i = 0; i < greys.size(); ++i) {
    l_int32 value = 0;
    numaGetIValue(lighter, static_cast<l_int32>(i), &value);
    greys[i] = static_cast<uint8_t>(value);
  }
  numaDestroy(&lighter);
  // The picture is one run of bytes here, with the padding of its rows. As each byte is changed by
  // itself, their order within words doesn't matter.
  uint8_t* const first = PlainRow(grey, 0);  // in any order
  std::transform(first, PlainRow(grey, pixGetHeight(grey)), first,
                 [&greys](uint8_t value) { return greys[value]; });
}

// A picture of 1 bit a pixel in grey. Much of a page is white, where 32 pixels are made at once.
PixPointer SharesOfInk(Pix* ink) {
  static_assert(kSmaller == 3);
  constexpr size_t kAtOnce = 32;
  // By how many of three pixels below one another are black, for three columns: the lower bits of
  // these numbers, and the higher ones before them.
  static constexpr auto kGreys = [] {
    std::array<uint8_t, 64> greys;
    for (uint32_t i = 0; i < greys.size(); ++i) {
      // A black pixel of the nine takes 255 / 9 away: one leaves 227, and all nine, with both
      // numbers 7, leave 3 + 2 * 3 = 9 shares and so 0.
      greys[i] =
          static_cast<uint8_t>(255 - (std::popcount(i % 8) + 2 * std::popcount(i / 8)) * 255 / 9);
    }
    return greys;
  }();
  const auto width = static_cast<size_t>(pixGetWidth(ink) / kSmaller);
  const auto words = static_cast<size_t>(pixGetWpl(ink));
  PixPointer shares =
      Checked(pixCreate(static_cast<l_int32>(width), pixGetHeight(ink) / kSmaller, 8));
  // Blocks without ink are skipped below and have to be white already.
  pixSetAll(shares.get());
  const PixRows from(ink), to(shares.get());
  for (int32_t y = 0; y < pixGetHeight(shares.get()); ++y) {
    const uint32_t *const a = from[3 * y], *const b = from[3 * y + 1], *const c = from[3 * y + 2];
    for (size_t x = 0; x < width; x += kAtOnce) {
      // Three words hold the 96 pixels of a block. The fourth stays 0, as word + 1 is read even
      // for the last one.
      std::array<uint64_t, 4> low = {}, high = {};
      const size_t first = 3 * x / 32;
      for (size_t i = 0; i < std::min<size_t>(3, words - first); ++i) {
        const uint32_t above = a[first + i], middle = b[first + i], below = c[first + i];
        // Adds three bits in each of 32 columns at once: the odd one out is the lower bit, the
        // majority the higher. Two black pixels give 0 and 1, which is 2.
        low[i] = above ^ middle ^ below;
        high[i] = (above & middle) | (above & below) | (middle & below);
      }
      if ((low[0] | low[1] | low[2] | high[0] | high[1] | high[2]) == 0) continue;
      for (size_t i = 0; i < std::min(kAtOnce, width - x); ++i) {
        // Three columns may lie across two words: for i = 10 they are bits 30 to 32, so two words
        // are joined and shifted by 31.
        const size_t word = 3 * i / 32, shift = 61 - 3 * i % 32;
        const uint64_t lows = (low[word] << 32 | low[word + 1]) >> shift & 7;
        const uint64_t highs = (high[word] << 32 | high[word + 1]) >> shift & 7;
        SET_DATA_BYTE(to[y], x + i, kGreys[highs << 3 | lows]);
      }
    }
  }
  return shares;
}

}  // namespace

PixPointer WithWhitePaper(Pix* picture) {
  return Checked(
      pixGammaTRC(nullptr, picture, 1, 0, WhiteOf(Grey(Checked(pixClone(picture))).get())));
}

PixPointer OverviewOf(Pix* picture) {
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  // Below 12 pixels a side, not even one place would be left in the small picture.
  if (std::min(width, height) < kPlace * kSmaller) return nullptr;
  if (pixGetDepth(picture) != 1) {
    const int32_t white = WhiteOf(picture);
    GreyRows small(width, height, kSmaller);
    const PixRows rows(picture);
    std::vector<uint32_t> plain(static_cast<size_t>(pixGetWpl(picture)));
    for (int32_t y = 0; y < height; ++y) {
      // Leptonica keeps the leftmost pixel in the highest byte of a word. Swapped, the bytes stand
      // in reading order on a little-endian machine.
      for (size_t i = 0; i < plain.size(); ++i) plain[i] = __builtin_bswap32(rows[y][i]);
      const auto* const greys = reinterpret_cast<const uint8_t*>(plain.data());
      // Greys are capped before the rows shrink, so that no pixel counts as brighter than paper.
      // Lighten() then stretches what is left.
      std::transform(
          greys, greys + width, small.Next(),
          [most = static_cast<uint8_t>(white)](uint8_t grey) { return std::min(grey, most); });
      small.Take();
    }
    PixPointer overview = small.Picture();
    Lighten(white, overview.get());
    return overview;
  }
  return Checked(pixCopy(nullptr, picture));
}

std::vector<ShapeBox> PhotographsIn(Pix* overview, const PictureCorners& corners, int32_t width,
                                    int32_t height) {
  constexpr PhotographSearch kSearch = {
      .times_smaller = kSmaller, .place = kPlace, .paper = 225, .gap = 5};
  width /= kSmaller;
  height /= kSmaller;
  if (overview == nullptr || std::min(width, height) < kPlace) return {};
  PixPointer greys;
  if (pixGetDepth(overview) == 1) {
    // `greys` owns the new picture and has to outlive the use of `overview`, which points to it
    // from here on.
    greys = Smoothed(SharesOfInk(overview).get());
    overview = greys.get();
  }
  // This search is laxer and goes over the page as it lies, which saves straightening those
  // without photographs.
  PhotographSearch any_area = kSearch;
  any_area.fewest_greys = 0;
  if (FindPhotographs(overview, any_area).empty()) return {};  // as on most pages
  PictureCorners small = corners;
  // The corners come in pixels of the full picture, but both kinds of overview are three times
  // smaller by now.
  for (PicturePoint& corner : small) corner = {corner.x / kSmaller, corner.y / kSmaller};
  const PixPointer seen = SeenFromAbove(overview, small).picture;
  const PixPointer page = Checked(pixScaleToSize(seen.get(), width, height));
  return FindPhotographs(page.get(), kSearch);
}

}  // namespace dorvane
