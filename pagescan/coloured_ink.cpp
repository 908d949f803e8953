#include "pagescan/coloured_ink.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <utility>

#include "pagescan/even_light.h"
#include "pagescan/photographs.h"
#include "pagescan/print_size.h"

namespace dorvane {
namespace {

constexpr size_t kPlanes = 3;
constexpr std::array<l_int32, kPlanes> kColours = {COLOR_RED, COLOR_GREEN, COLOR_BLUE};

// What is left of a shape without its long level and upright runs: nothing of a frame or a table.
int64_t CountBesideRules(Pix* shape, int32_t shortest) {
  PixPointer rules = Checked(pixOpenBrick(nullptr, shape, shortest, 1));
  const PixPointer uprights = Checked(pixOpenBrick(nullptr, shape, 1, shortest));
  pixOr(rules.get(), rules.get(), uprights.get());
  rules = Checked(pixDilateBrick(nullptr, rules.get(), 3, 3));
  return CountPixels(Checked(pixSubtract(nullptr, shape, rules.get())).get());
}

// Panels and pictures are thicker than any stroke, even of a stamp with heavy letters.
bool IsGround(Pix* part) {
  constexpr int32_t kThickest = 30, kThickestOfLetter = 70;  // pixels
  constexpr int32_t kShareOfLetter = 3;
  const int32_t side = std::min(pixGetWidth(part), pixGetHeight(part));
  const int32_t thickest = std::clamp(side / kShareOfLetter, kThickest, kThickestOfLetter);
  l_int32 is_empty = 0;
  pixZero(Checked(pixErodeBrick(nullptr, part, thickest, thickest)).get(), &is_empty);
  return !is_empty;
}

// Paper in the shade is as white as elsewhere. What is no larger than a stamp is no shade.
PixPointer InEvenLight(Pix* colours) {
  constexpr l_int32 kStamp = 15;  // places where the light was measured
  PaperLight light = LightOf(Grey(Checked(pixClone(colours))).get());
  if (!light.map) return Checked(pixClone(colours));
  light.map = Checked(pixCloseGray(light.map.get(), kStamp, kStamp));
  std::array<PixPointer, kPlanes> planes;
  for (size_t i = 0; i < kPlanes; ++i) {
    const PixPointer plane = Checked(pixGetRGBComponent(colours, kColours[i]));
    planes[i] = EvenlyLit(plane.get(), light);
  }
  return Checked(pixCreateRGBImage(planes[0].get(), planes[1].get(), planes[2].get()));
}

// A stroke of one colour, and the plane in which this colour is the lightest: there the stroke is
// hardly seen, and print that it crosses is as black as ever.
struct ColouredStroke {
  PixPart part;
  size_t plane;
  float grey;  // of its ink
};

// An area of the page in shares of its paper's red, green and blue.
class ColouredArea {
 public:
  ColouredArea(Pix* colours, const ShapeBox& box) : box_(box) {
    constexpr float kWhite = 255;
    const PixPointer part = Clipped(colours, box.left, box.top, box.width, box.height);
    for (size_t i = 0; i < kPlanes; ++i) {
      planes_[i] = Checked(pixGetRGBComponent(part.get(), kColours[i]));
      paper_[i] = PaperOf(planes_[i].get()).grey;
      pixMultConstantGray(planes_[i].get(), kWhite / static_cast<float>(paper_[i]));
      coloured_[i] = Checked(pixCreate(box.width, box.height, 1));
    }
    black_ = Checked(pixCreate(box.width, box.height, 1));
    white_ = Checked(pixCreate(box.width, box.height, 1));
    FindInks();
  }

  // Not the ground of a slide, nor a sheet that was photographed in yellow light, where black
  // letters have some colour, too.
  bool IsWhitePaper() const {
    const auto [darkest, lightest] = std::ranges::minmax(paper_);
    return 5 * darkest >= 4 * lightest &&
           5 * CountPixels(white_.get()) > 4 * int64_t{box_.width} * box_.height;
  }

  bool HasColours(int64_t fewest) const {
    return std::ranges::any_of(
        coloured_, [=](const PixPointer& ink) { return CountPixels(ink.get()) >= fewest; });
  }

  // Unlike where a photograph is.
  bool IsMostlyWhite(const ShapeBox& place) const {
    const auto& [left, top, width, height] = place;
    return 2 * CountPixels(Clipped(white_.get(), left, top, width, height).get()) >
           int64_t{width} * height;
  }

  // Those with so many black pixels between coloured ones. Letters of a coloured word that only
  // stand beside black print have none, and the coloured rims that scanners leave at black letters
  // are no strokes.
  std::vector<ColouredStroke> StrokesOverPrint(int64_t fewest) const {
    constexpr int32_t kThinnest = 2, kPrint = 9;  // pixels: that a stroke has, and that it crosses
    std::vector<ColouredStroke> strokes;
    for (size_t i = 0; i < kPlanes; ++i) {
      Pix* const coloured = coloured_[i].get();
      const PixPointer seeds = Checked(pixErodeBrick(nullptr, coloured, kThinnest, kThinnest));
      const PixPointer ink = InkAround(seeds.get(), coloured);
      const PixPointer closed = Checked(pixCloseSafeBrick(nullptr, ink.get(), kPrint, kPrint));
      for (PixPart& part : ConnectedShapes(closed.get(), 8)) {
        const PixPointer of_stroke = Within(part, ink.get());
        if (CountPixels(Within(part, black_.get()).get()) < fewest || IsGround(of_stroke.get()) ||
            !LiesOnPaper(part)) {
          continue;
        }
        const float grey = GreyUnder(planes_[i].get(), of_stroke.get(), part.left, part.top, 0.25f);
        if (grey < kBlack || IsFaint(of_stroke.get(), part)) continue;
        strokes.push_back({std::move(part), i, grey});
      }
    }
    return strokes;
  }

  // Strokes that print is made of are black at their middle, too, where they're thick.
  bool HasPrintBeside(const std::vector<ColouredStroke>& strokes) const {
    int64_t crossed = 0;
    for (const ColouredStroke& stroke : strokes) {
      crossed += CountPixels(Within(stroke.part, black_.get()).get());
    }
    return 2 * crossed < CountPixels(black_.get());
  }

  // As light as paper in the evenly lit picture, and print as dark as beside the stroke.
  void Remove(const ColouredStroke& stroke, Pix* even) const {
    constexpr int32_t kEdge = 2;  // pixels
    const auto& [mask, left, top] = Grown(stroke.part, kEdge);
    const int32_t first = std::max(-left, 0), upper = std::max(-top, 0);
    const int32_t end = std::min(pixGetWidth(mask.get()), box_.width - left);
    const int32_t lower = std::min(pixGetHeight(mask.get()), box_.height - top);
    const PixRows of_stroke(mask.get()), from(planes_[stroke.plane].get()), to(even);
    for (int32_t y = upper; y < lower; ++y) {
      for (int32_t x = first; x < end; ++x) {
        if (!GET_DATA_BIT(of_stroke[y], x)) continue;
        const auto grey = static_cast<float>(GET_DATA_BYTE(from[top + y], left + x));
        SET_DATA_BYTE(to[box_.top + top + y], box_.left + left + x,
                      static_cast<int32_t>(kPaper * std::min(grey / stroke.grey, 1.0f)));
      }
    }
  }

 private:
  // Most of what is around it is white. On slides all may be coloured or black.
  bool LiesOnPaper(const PixPart& part) const {
    constexpr int32_t kEdge = 3, kAround = 9;  // pixels
    PixPart ring = Grown(part, kAround);
    const PixPart inner = Grown(part, kEdge);
    pixRasterop(ring.mask.get(), kAround - kEdge, kAround - kEdge, pixGetWidth(inner.mask.get()),
                pixGetHeight(inner.mask.get()), PIX_NOT(PIX_SRC) & PIX_DST, inner.mask.get(), 0, 0);
    return 2 * CountPixels(Within(ring, white_.get()).get()) > CountPixels(ring.mask.get());
  }

  // Black print that has faded, or was photographed, may look a little blue.
  bool IsFaint(Pix* of_stroke, const PixPart& part) const {
    constexpr float kLeast = 50, kHalf = 0.5f;
    std::array<float, kPlanes> greys;
    for (size_t i = 0; i < kPlanes; ++i) {
      greys[i] = GreyUnder(planes_[i].get(), of_stroke, part.left, part.top, kHalf);
    }
    const auto [darkest, lightest] = std::ranges::minmax(greys);
    return lightest - darkest < kLeast;
  }

  void FindInks() {
    constexpr uint32_t kColourful = 30, kWhite = 200;
    const PixRows red(planes_[0].get()), green(planes_[1].get()), blue(planes_[2].get());
    const PixRows black(black_.get()), white(white_.get());
    const std::array<PixRows, kPlanes> coloured = {
        PixRows(coloured_[0].get()), PixRows(coloured_[1].get()), PixRows(coloured_[2].get())};
    for (int32_t y = 0; y < box_.height; ++y) {
      for (int32_t x = 0; x < box_.width; ++x) {
        const std::array<uint32_t, kPlanes> light = {
            GET_DATA_BYTE(red[y], x), GET_DATA_BYTE(green[y], x), GET_DATA_BYTE(blue[y], x)};
        const auto [least, most] = std::ranges::minmax_element(light);
        if (*least > kWhite) SET_DATA_BIT(white[y], x);
        if (*most - *least >= kColourful) {
          SET_DATA_BIT(coloured[static_cast<size_t>(most - light.begin())][y], x);
        } else if (*most < kBlack) {
          SET_DATA_BIT(black[y], x);
        }
      }
    }
  }

  static constexpr uint32_t kBlack = 110;

  ShapeBox box_;
  std::array<int32_t, kPlanes> paper_ = {};  // its grey in each plane
  std::array<PixPointer, kPlanes> planes_, coloured_;
  PixPointer black_, white_;
};

// Whether the part is as near to a part of a stamp as others of its parts.
bool IsNear(const ShapeBox& stamp, const PixPart& part) {
  const int32_t reach = std::max(stamp.width, stamp.height);
  return part.left < stamp.Right() + reach && part.top < stamp.Bottom() + reach &&
         part.left + pixGetWidth(part.mask.get()) > stamp.left - reach &&
         part.top + pixGetHeight(part.mask.get()) > stamp.top - reach;
}

}  // namespace

std::vector<ShapeBox> PlacesOfCrossedInk(const std::vector<ShapeBox>& shapes, Pix* ink) {
  constexpr int32_t kSmallest = 20, kAround = 8;  // pixels
  constexpr int64_t kFewest = 100;                // pixels, some strokes of a letter
  const int32_t smallest = std::max(2 * UsualHeight(shapes), kSmallest);
  const auto is_large = [smallest](const ShapeBox& shape) {
    return std::min(shape.width, shape.height) >= smallest;
  };
  if (std::ranges::none_of(shapes, is_large)) return {};
  std::vector<ShapeBox> letters;  // from the top: a page of grain has very many
  std::ranges::copy_if(shapes, std::back_inserter(letters), [smallest](const ShapeBox& shape) {
    return shape.height >= kSmallestLetter && shape.height < smallest;
  });
  std::ranges::sort(letters, {}, &ShapeBox::top);
  // Large letters have nothing within their boxes.
  const auto has_letter_within = [&](const ShapeBox& large) {
    if (!is_large(large)) return false;
    const auto first = std::ranges::upper_bound(letters, large.top - smallest, {}, &ShapeBox::top);
    const auto end = std::ranges::lower_bound(letters, large.Bottom(), {}, &ShapeBox::top);
    return std::any_of(first, end, [&large](const ShapeBox& letter) {
      return letter.left < large.Right() && letter.Right() > large.left &&
             letter.Bottom() > large.top;
    });
  };
  if (std::ranges::none_of(shapes, has_letter_within)) return {};
  const PixPointer seeds = Checked(pixCreateTemplate(ink));
  for (const ShapeBox& shape : shapes) {
    if (!is_large(shape)) continue;
    pixRasterop(seeds.get(), shape.left, shape.top, shape.width, 1, PIX_SRC, ink, shape.left,
                shape.top);
  }
  const PixPointer large = InkAround(seeds.get(), ink);
  std::vector<ShapeBox> places;
  for (const auto& [shape, left, top] : ConnectedShapes(large.get(), 8, smallest, smallest)) {
    const int32_t width = pixGetWidth(shape.get()), height = pixGetHeight(shape.get());
    const bool is_solid = 5 * CountPixels(shape.get()) > 3 * int64_t{width} * height;
    if (is_solid || CountBesideRules(shape.get(), smallest) < kFewest) continue;
    const int32_t first = std::max(left - kAround, 0), upper = std::max(top - kAround, 0);
    places.push_back({first, upper, std::min(left + width + kAround, pixGetWidth(ink)) - first,
                      std::min(top + height + kAround, pixGetHeight(ink)) - upper});
  }
  return places;
}

bool RemoveColouredStrokes(Pix* colours, const std::vector<ShapeBox>& places, Pix* even) {
  constexpr int64_t kFewest = 12, kFewestOfOthers = 5;  // pixels of print
  const auto may_have_stroke = [colours](const ShapeBox& place) {
    return ColouredArea(colours, place).HasColours(kFewest);
  };
  if (std::ranges::none_of(places, may_have_stroke)) return false;
  const PixPointer lit = InEvenLight(colours);
  std::vector<ShapeBox> stamps;
  std::ranges::copy_if(places, std::back_inserter(stamps), [&lit](const ShapeBox& place) {
    return !ColouredArea(lit.get(), place).StrokesOverPrint(kFewest).empty();
  });
  if (stamps.empty()) return false;
  const ColouredArea page(lit.get(), {0, 0, pixGetWidth(even), pixGetHeight(even)});
  std::erase_if(stamps, [&page](const ShapeBox& stamp) { return !page.IsMostlyWhite(stamp); });
  // Other parts of a stamp may cross little print, but stand near.
  std::vector<ColouredStroke> strokes = page.StrokesOverPrint(kFewestOfOthers);
  std::erase_if(strokes, [&stamps](const ColouredStroke& stroke) {
    return std::ranges::none_of(
        stamps, [&stroke](const ShapeBox& stamp) { return IsNear(stamp, stroke.part); });
  });
  if (strokes.empty() || !page.IsWhitePaper() || !page.HasPrintBeside(strokes)) return false;
  for (const ColouredStroke& stroke : strokes) page.Remove(stroke, even);
  return true;
}

}  // namespace dorvane
