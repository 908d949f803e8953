#include "pagescan/panels.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "pagescan/even_ground.h"
#include "pagescan/light_print.h"
#include "pagescan/print_size.h"
#include "pictures/bricks.h"

namespace dorvane {
namespace {

constexpr l_int32 kRim = 5;   // pixels; the even part of a ground ends so far from its edge
constexpr l_int32 kBand = 3;  // times as wide as high, as no letter is

l_float32 GreyOf(Pix* grey, const PixPart& part, l_float32 share) {
  return GreyUnder(grey, part.mask.get(), part.left, part.top, share);
}

constexpr l_int32 kLeastWidth = 24, kLeastHeight = 8;  // pixels of a ground

// Large even parts, looked for on a smaller picture if there is much of it. The larger ones come
// first, as smaller ones may lie on them.
std::vector<PixPart> EvenParts(Pix* grey) {
  constexpr int64_t kMuch = 10'000'000;
  const l_int32 scale = int64_t{pixGetWidth(grey)} * pixGetHeight(grey) > kMuch ? 2 : 1;
  constexpr uint8_t kEdge = 12;  // what is weaker may be noise
  const PixPointer looked_at = scale == 1 ? Checked(pixClone(grey)) : HalfAsLarge(grey);
  std::vector<PixPart> parts;
  for (const auto& [shape, x, y] :
       ConnectedShapes(EvenPixels(looked_at.get(), kEdge).get(), 4, kLeastWidth, kLeastHeight)) {
    parts.push_back({Checked(pixExpandReplicate(shape.get(), scale)), x * scale, y * scale});
  }
  std::ranges::stable_sort(parts, std::greater(), [](const PixPart& part) {
    return int64_t{pixGetWidth(part.mask.get())} * pixGetHeight(part.mask.get());
  });
  return parts;
}

// The ground of the whole picture has nothing around it.
bool IsPaper(Pix* grey, const PixPart& even) {
  const l_int32 width = pixGetWidth(even.mask.get()), height = pixGetHeight(even.mask.get());
  return width + 2 * kRim >= pixGetWidth(grey) && height + 2 * kRim >= pixGetHeight(grey);
}

struct Panel {
  PixPart area;
  l_float32 ground, print = 0, around;  // greys
  bool is_empty = false;
};

// The pixels in the gaps of a panel's ground that are nearer to its print than to its ground. What
// is open to the paper around is no print: heavy letters leave that out. Only in a band, which is
// no letter, print may reach the edge.
PixPointer LightPrint(Pix* grey, const PixPart& gaps, const Panel& panel) {
  const l_int32 width = pixGetWidth(gaps.mask.get()), height = pixGetHeight(gaps.mask.get());
  const l_int32 left = std::max(gaps.left - kRim, 0), top = std::max(gaps.top - kRim, 0);
  const PixPointer clipped =
      Clipped(grey, left, top, gaps.left + width + kRim - left, gaps.top + height + kRim - top);
  const auto middle = static_cast<l_int32>((panel.ground + panel.print) / 2);
  PixPointer light = DarkerThan(clipped.get(), middle);
  pixInvert(light.get(), light.get());
  if (width < kBand * height) light = Checked(pixRemoveBorderConnComps(light.get(), 4));
  return Within({Checked(pixClone(gaps.mask.get())), gaps.left - left, gaps.top - top},
                light.get());
}

// Whether it has straight edges above and below, but for a few tails of letters.
bool IsBox(Pix* even) {
  constexpr l_int32 kInside = 1;  // the outer row may be ragged
  const l_int32 width = pixGetWidth(even), height = pixGetHeight(even);
  return std::ranges::all_of(std::array{kInside, height - 1 - kInside}, [=](l_int32 y) {
    l_int32 count = 0;
    return pixCountPixelsInRow(even, y, &count, nullptr) == 0 && 3 * count >= 2 * width;
  });
}

PixPointer WithHolesFilled(Pix* even) {
  const PixPointer holes = Checked(pixHolesByFilling(even, 8));
  return Checked(pixOr(nullptr, even, holes.get()));
}

// The ground with its print. Letters may touch the edge of a box, and are no holes then: they stand
// between two pixels of a row or a column, unlike what is beside a box that lies askew. In a narrow
// band, all that stands between two pixels of a row belongs to it.
PixPointer WithGapsFilled(Pix* even) {
  if (IsBox(even)) {
    PixPointer filled = Checked(pixRotateOrth(even, 1));
    FillRows(filled.get());
    filled = Checked(pixRotateOrth(filled.get(), 3));
    FillRows(filled.get());
    return filled;
  }
  PixPointer filled = WithHolesFilled(even);
  if (pixGetWidth(even) >= kBand * pixGetHeight(even)) FillRows(filled.get());
  return filled;
}

// Whether an empty ground is a band between lines of text. Taken for a picture, it would hide them.
bool PartsText(Pix* grey, const PixPart& even) {
  constexpr l_int32 kShareOfPage = 4;
  const l_int32 width = pixGetWidth(even.mask.get()), height = pixGetHeight(even.mask.get());
  return width >= kBand * height && kShareOfPage * width >= pixGetWidth(grey);
}

// Letters that touch have a ragged edge. So have panels whose print reaches it, but those are boxes
// or wider than any word.
bool IsHeavyWord(Pix* grey, const PixPart& even) {
  return !IsBox(even.mask.get()) && !PartsText(grey, even) &&
         !HasSmoothEdge(WithHolesFilled(even.mask.get()).get());
}

// A ground has print in its gaps, and fills most of the rectangle around it.
std::optional<Panel> PanelOf(Pix* grey, const PixPart& even, float light_ground) {
  constexpr l_float32 kDarkest = 0.03f, kLightest = 0.97f, kHalf = 0.5f;
  constexpr l_float32 kLeastContrast = 40;
  Panel panel;
  panel.ground = GreyOf(grey, even, kHalf);
  if (panel.ground >= light_ground) return {};  // as most paper between rules
  panel.area = {WithGapsFilled(even.mask.get()), even.left, even.top};
  const PixPart gaps = {Checked(pixSubtract(nullptr, panel.area.mask.get(), even.mask.get())),
                        even.left, even.top};
  const int64_t area = CountPixels(panel.area.mask.get());
  const int64_t rectangle = int64_t{pixGetWidth(even.mask.get())} * pixGetHeight(even.mask.get());
  panel.is_empty = CountPixels(gaps.mask.get()) == 0;
  if ((panel.is_empty && !PartsText(grey, even)) || 5 * area < 3 * rectangle) return {};
  if (8 * int64_t{CountPixels(even.mask.get())} < area) return {};  // the rules around cells

  // Most even parts are paper between rules. What they hold may be the whole page. A panel at the
  // edge of a sheet has paper on one side, and on the others a table that may be as dark.
  constexpr l_int32 kAround = 2;  // pixels
  constexpr l_float32 kOneSide = 0.75f, kFarLighter = 2;
  const PixPart ring = RingAround(Grown(panel.area, kRim), kAround);
  panel.around = GreyOf(grey, ring, kHalf);
  const l_float32 paper = GreyOf(grey, ring, kOneSide);
  if (paper > kFarLighter * panel.around) panel.around = paper;
  if (panel.ground >= kSameGround * panel.around) return {};

  if (panel.is_empty) {
    if (panel.ground < kLeastContrast) return {};  // as dark as ink
    return panel;
  }
  const l_float32 darkest = GreyOf(grey, gaps, kDarkest);
  const l_float32 lightest = GreyOf(grey, gaps, kLightest);
  const bool is_light = lightest - panel.ground > panel.ground - darkest;
  panel.print = is_light ? lightest : darkest;
  if (std::abs(panel.print - panel.ground) < kLeastContrast) return {};
  // Heavy letters have gaps, too, which stand in a row where such letters touch.
  if (is_light &&
      (LineHeightOfPrint(LightPrint(grey, gaps, panel).get(), area, kSmallestLetter) == 0 ||
       IsHeavyWord(grey, even))) {
    return {};
  }
  return panel;
}

// How many pixels beside a panel are darker than what is around it.
l_int32 RimOf(const Panel& panel, Pix* grey) {
  constexpr l_float32 kHalf = 0.5f, kNearly = 0.9f;
  const l_float32 light = panel.ground + kNearly * (panel.around - panel.ground);
  l_int32 rim = 0;
  while (rim < kRim && GreyOf(grey, RingAround(Grown(panel.area, rim), 1), kHalf) < light) ++rim;
  return rim;
}

// At its edge, what is around a panel looks like light print. The left and right of a band may be
// blurred further than its long sides, which tell how wide the rim is.
PixPart BlurredRim(const Panel& panel, Pix* grey) {
  const l_int32 rim = RimOf(panel, grey);
  if (pixGetWidth(panel.area.mask.get()) < kBand * pixGetHeight(panel.area.mask.get())) {
    return RingAround(panel.area, rim);
  }
  PixPart wider = RingAround(panel.area, rim + 1);
  const l_int32 width = pixGetWidth(wider.mask.get()), height = pixGetHeight(wider.mask.get());
  for (const l_int32 row : {0, height - 1}) {
    pixRasterop(wider.mask.get(), 0, row, width, 1, PIX_CLR, nullptr, 0, 0);
  }
  return wider;
}

// The ground becomes as light as what is around it, and the print black.
void Level(const Panel& panel, const PixPart& part, Pix* grey) {
  const l_int32 bottom = std::min(part.top + pixGetHeight(part.mask.get()), pixGetHeight(grey));
  const l_int32 right = std::min(part.left + pixGetWidth(part.mask.get()), pixGetWidth(grey));
  for (l_int32 y = std::max(0, part.top); y < bottom; ++y) {
    l_uint32* row = PixRow(grey, y);
    const l_uint32* mask = PixRow(part.mask.get(), y - part.top);
    for (l_int32 x = std::max(0, part.left); x < right; ++x) {
      if (!GET_DATA_BIT(mask, x - part.left)) continue;
      const l_float32 share = (GET_DATA_BYTE(row, x) - panel.print) / (panel.ground - panel.print);
      SET_DATA_BYTE(row, x, static_cast<l_int32>(panel.around * std::clamp(share, 0.0f, 1.0f)));
    }
  }
}

// The head of a box may have the colour of the frame that runs on around the rest. What is thicker
// than that frame, and as wide as the box.
std::vector<PixPart> HeadsInFrame(const PixPart& even) {
  constexpr l_int32 kThicker = 6;  // pixels
  const l_int32 width = pixGetWidth(even.mask.get()), height = pixGetHeight(even.mask.get());
  if (2 * int64_t{CountPixels(even.mask.get())} > int64_t{width} * height) return {};
  const PixPointer thick = Opened(even.mask.get(), kThicker, kThicker);
  std::vector<PixPart> heads =
      ConnectedShapes(thick.get(), 4, std::max(width - kThicker, kLeastWidth), kLeastHeight);
  std::erase_if(heads,
                [=](const PixPart& head) { return 2 * pixGetHeight(head.mask.get()) > height; });
  for (PixPart& head : heads) {
    head.left += even.left;
    head.top += even.top;
  }
  return heads;
}

void LayOnPaper(const Panel& panel, Pix* grey) {
  if (panel.print < panel.ground) {
    const l_int32 rim = panel.is_empty ? RimOf(panel, grey) : kRim;
    Level(panel, Grown(panel.area, rim), grey);  // a frame stays
    return;
  }
  const PixPart rim = BlurredRim(panel, grey);
  Level(panel, panel.area, grey);
  pixSetMaskedGeneral(grey, rim.mask.get(), static_cast<l_uint32>(panel.around), rim.left, rim.top);
}

// Whether an even part is another cell of the table's head that a panel belongs to.
bool IsBeside(const Panel& panel, const PixPart& other, Pix* grey) {
  constexpr l_float32 kSame = 12, kHalf = 0.5f;
  const ShapeBox a = BoxOf(panel.area), b = BoxOf(other);
  const l_int32 play = a.height / 4;
  const l_int32 gap = std::max(a.left, b.left) - std::min(a.Right(), b.Right());
  return std::abs(a.top - b.top) <= play && std::abs(a.Bottom() - b.Bottom()) <= play && gap >= 0 &&
         2 * gap <= a.height && std::abs(panel.ground - GreyOf(grey, other, kHalf)) <= kSame;
}

}  // namespace

PixPointer WithoutPanels(PixPointer grey, PanelPrint print,
                         std::vector<ShapeBox>* with_light_print) {
  const float light_ground = LightGround(grey.get());
  bool is_changed = false;
  std::vector<Panel> with_light;
  const auto lay_on_paper = [&](Panel panel) {
    if (!is_changed) grey = Checked(pixCopy(nullptr, grey.get()));
    is_changed = true;
    LayOnPaper(panel, grey.get());
    if (panel.print > panel.ground) with_light.push_back(std::move(panel));
  };
  const auto remove = [&](const PixPart& even) {
    std::optional<Panel> panel = PanelOf(grey.get(), even, light_ground);
    if (!panel || (print == PanelPrint::kLight && panel->print < panel->ground)) return false;
    lay_on_paper(*std::move(panel));
    return true;
  };
  std::vector<PixPart> others;
  for (PixPart& even : EvenParts(grey.get())) {
    if (IsPaper(grey.get(), even) || remove(even)) continue;
    std::ranges::for_each(HeadsInFrame(even), remove);
    others.push_back(std::move(even));
  }
  // A cell may hold a single letter, or nothing: those beside it tell what it is.
  for (size_t i = 0; i < with_light.size(); ++i) {
    const auto beside = std::ranges::partition(
        others, [&](const PixPart& other) { return !IsBeside(with_light[i], other, grey.get()); });
    for (const PixPart& other : beside) {
      lay_on_paper({.area = {WithGapsFilled(other.mask.get()), other.left, other.top},
                    .ground = with_light[i].ground,
                    .print = with_light[i].print,
                    .around = with_light[i].around});
    }
    others.erase(beside.begin(), beside.end());
  }
  if (with_light_print != nullptr) {
    for (const Panel& panel : with_light) with_light_print->push_back(BoxOf(panel.area));
  }
  return grey;
}

}  // namespace dorvane
