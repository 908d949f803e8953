#include "pagescan/page_overview.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <utility>

#include "pagescan/photographs.h"
#include "pagescan/sheet.h"
#include "pictures/grey_rows.h"

namespace dorvane {
namespace {

constexpr int32_t kSmaller = 3;  // than the picture: then printed dots are greys
constexpr int32_t kPlace = 4;    // pixels; no picture is narrower

int32_t WhiteOf(Pix* grey) {
  constexpr int32_t kGrain = 6;  // greys by which paper is darker in places
  return PaperOf(grey).grey - kGrain;
}

}  // namespace

PixPointer WithWhitePaper(Pix* picture) {
  return Checked(
      pixGammaTRC(nullptr, picture, 1, 0, WhiteOf(Grey(Checked(pixClone(picture))).get())));
}

PixPointer OverviewOf(Pix* picture) {
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  if (std::min(width, height) < kPlace * kSmaller) return nullptr;
  if (pixGetDepth(picture) != 1) {
    const int32_t white = WhiteOf(picture);
    GreyRows small(width, height, kSmaller);
    const PixRows rows(picture);
    std::vector<uint32_t> plain(static_cast<size_t>(pixGetWpl(picture)));
    for (int32_t y = 0; y < height; ++y) {
      for (size_t i = 0; i < plain.size(); ++i) plain[i] = __builtin_bswap32(rows[y][i]);
      const auto* const greys = reinterpret_cast<const uint8_t*>(plain.data());
      std::transform(
          greys, greys + width, small.Next(),
          [most = static_cast<uint8_t>(white)](uint8_t grey) { return std::min(grey, most); });
      small.Take();
    }
    return Checked(pixGammaTRC(nullptr, small.Picture().get(), 1, 0, white));
  }
  constexpr l_int32 kAtOnce = 8 * kSmaller;  // columns that are made smaller at once; others go
  const PixPointer whole = Checked(pixAddBorderGeneral(picture, 0, kAtOnce, 0, 0, 0));
  const PixPointer shares = Checked(pixScaleToGray3(whole.get()));
  return Smoothed(Clipped(shares.get(), 0, 0, width / kSmaller, height / kSmaller).get());
}

std::vector<ShapeBox> PhotographsIn(Pix* overview, const PictureCorners& corners, int32_t width,
                                    int32_t height) {
  constexpr PhotographSearch kSearch = {
      .times_smaller = kSmaller, .place = kPlace, .paper = 225, .gap = 5};
  width /= kSmaller;
  height /= kSmaller;
  if (overview == nullptr || std::min(width, height) < kPlace) return {};
  PhotographSearch any_area = kSearch;
  any_area.fewest_greys = 0;
  if (FindPhotographs(overview, any_area).empty()) return {};  // as on most pages
  PictureCorners small = corners;
  for (PicturePoint& corner : small) corner = {corner.x / kSmaller, corner.y / kSmaller};
  const PixPointer seen = SeenFromAbove(overview, small).picture;
  const PixPointer page = Checked(pixScaleToSize(seen.get(), width, height));
  return FindPhotographs(page.get(), kSearch);
}

}  // namespace dorvane
