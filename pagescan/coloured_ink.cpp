#include "pagescan/coloured_ink.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <numeric>
#include <utility>
#include <vector>

#include "engine/runtime/median.h"
#include "pagescan/even_light.h"
#include "pagescan/photographs.h"
#include "pagescan/print_size.h"
#include "pictures/bricks.h"

namespace dorvane {
namespace {

constexpr size_t kPlanes = 3;
constexpr float kWhite = 255;
constexpr int32_t kLargeGrey = 40;  // pixels a side; smaller ones may be letters that have faded

// The red, green and blue of a picture as greys each. Where it is in greys, one picture is all of
// them.
using Planes = std::array<PixPointer, kPlanes>;
Planes AllOf(PixPointer grey) {
  return {Checked(pixClone(grey.get())), Checked(pixClone(grey.get())), std::move(grey)};
}
bool AreOne(const Planes& planes) {
  return planes[0].get() == planes[1].get();
}

// What `make` makes of each plane.
template <class Make>
Planes EachOf(const Planes& planes, Make make) {
  if (AreOne(planes)) return AllOf(make(planes[0].get()));
  return {make(planes[0].get()), make(planes[1].get()), make(planes[2].get())};
}

Planes PlanesOf(Pix* colours, bool has_colours) {
  if (!has_colours) {
    const bool is_grey = pixGetDepth(colours) == 8;
    return AllOf(is_grey ? Checked(pixCopy(nullptr, colours)) : Grey(Checked(pixClone(colours))));
  }
  const int32_t width = pixGetWidth(colours), height = pixGetHeight(colours);
  const PixRows from(colours);
  Planes planes;
  for (size_t i = 0; i < kPlanes; ++i) {
    planes[i] = Checked(pixCreateNoInit(width, height, 8));
    const PixRows to(planes[i].get());
    const size_t shift = 24 - 8 * i;
    for (int32_t y = 0; y < height; ++y) {
      const uint32_t* const row = from[y];
      uint8_t* const greys = to.Plain(y);
      for (int32_t x = 0; x < width; ++x) greys[x] = static_cast<uint8_t>(row[x] >> shift);
    }
    TurnFromPlain(planes[i].get());
  }
  return planes;
}

Planes PartOf(const Planes& planes, const ShapeBox& box) {
  return EachOf(planes, [&box](Pix* plane) {
    return Clipped(plane, box.left, box.top, box.width, box.height);
  });
}

// What is left of a shape without its long level and upright runs: nothing of a frame or a table.
// Those of a stamp, which lies askew, are short for the thickness of its strokes.
int64_t CountBesideRules(Pix* shape, int32_t shortest) {
  constexpr float kThickness = 7;  // times
  l_float32 half = 0;              // of the thickness
  pixFindAreaPerimRatio(shape, nullptr, &half);
  shortest = std::max(shortest, static_cast<int32_t>(kThickness * 2 * half));
  PixPointer rules = Opened(shape, shortest, 1);
  const PixPointer uprights = Opened(shape, 1, shortest);
  pixOr(rules.get(), rules.get(), uprights.get());
  rules = Dilated(rules.get(), 3, 3);
  return CountPixels(Checked(pixSubtract(nullptr, shape, rules.get())).get());
}

// Many programs write greys as colours.
bool HasColours(Pix* colours) {
  if (pixGetDepth(colours) == 8) return false;
  const PixRows rows(colours);
  for (int32_t y = 0; y < pixGetHeight(colours); ++y) {
    uint32_t others = 0;  // greens and blues that aren't as light as the red and green beside them
    for (int32_t x = 0; x < pixGetWidth(colours); ++x) others |= rows[y][x] ^ rows[y][x] >> 8;
    if ((others & 0x00FFFF00) != 0) return true;
  }
  return false;
}

// Panels and pictures are thicker than any stroke, even of a stamp with heavy letters.
bool IsGround(Pix* part) {
  constexpr int32_t kThickest = 30, kThickestOfLetter = 70;  // pixels
  constexpr int32_t kShareOfLetter = 3;
  const int32_t side = std::min(pixGetWidth(part), pixGetHeight(part));
  const int32_t thickest = std::clamp(side / kShareOfLetter, kThickest, kThickestOfLetter);
  l_int32 is_empty = 0;
  pixZero(Eroded(part, thickest, thickest).get(), &is_empty);
  return !is_empty;
}

// Paper in the shade is as white as elsewhere. What is no larger than a stamp is no shade.
Planes InEvenLight(Planes planes, PaperLight light) {
  constexpr l_int32 kStamp = 15;  // places where the light was measured
  if (!light.map) return planes;
  light.map = ClosedGrey(light.map.get(), kStamp, kStamp);
  return EachOf(planes, [&light](Pix* plane) { return EvenlyLit(plane, light); });
}

uint32_t PaperOfPlane(const PixPointer& plane) {
  return static_cast<uint32_t>(PaperOf(plane.get()).grey);
}

// Not a sheet that was photographed in yellow light, where black letters have some colour, too.
bool HasWhitePaper(const Planes& planes) {
  std::array<uint32_t, kPlanes> paper;
  std::ranges::transform(planes, paper.begin(), PaperOfPlane);
  const auto [darkest, lightest] = std::ranges::minmax(paper);
  return 5 * darkest >= 4 * lightest;
}

// A stroke of one colour, and the plane in which this colour is the lightest: there the stroke is
// hardly seen, and print that it crosses is nearly as black as ever.
struct ColouredStroke {
  size_t Darkest() const {
    return static_cast<size_t>(std::ranges::min_element(ink) - ink.begin());
  }
  // 0 for a grey that is paler than print.
  float Colour() const {
    const auto [darkest, lightest] = std::ranges::minmax(ink);
    return lightest - darkest;
  }

  PixPart part;
  size_t plane;
  int64_t area;                    // pixels
  std::array<float, kPlanes> ink;  // its grey in each plane
  int64_t crossed;                 // pixels of print
  float print;                     // their grey in the plane
};

// An area of the page in shares of its paper's red, green and blue.
class ColouredArea {
 public:
  // Without colours, ink that is paler than print is told from it.
  ColouredArea(Planes planes, const ShapeBox& box, bool has_colours)
      : box_(box), has_colours_(has_colours), planes_(std::move(planes)) {
    std::ranges::transform(planes_, paper_.begin(), PaperOfPlane);
    for (size_t i = 0; i < (has_colours ? kPlanes : 1); ++i) {
      pixMultConstantGray(planes_[i].get(), kWhite / static_cast<float>(paper_[i]));
    }
    if (has_colours) {
      FindInks();
    } else {
      FindGreys();
    }
  }

  // Not the ground of a slide.
  bool IsNearlyAllWhite() const {
    return 5 * CountPixels(white_.get()) > 4 * int64_t{box_.width} * box_.height;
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

  // The coloured rims that scanners leave at black letters are no strokes. Lower and narrower ones
  // than `smallest` are left out.
  std::vector<ColouredStroke> Strokes(int32_t smallest = 1) const {
    constexpr int32_t kThinnest = 2, kPrint = 9;  // pixels: that a stroke has, and that it crosses
    constexpr int32_t kLongLine = 40;             // pixels to each side; it may be thinner
    constexpr float kLeastColour = 35, kOfInk = 0.4f;
    std::vector<ColouredStroke> strokes;
    const PixPointer pale = has_colours_ ? nullptr : PaleStrokes();
    for (size_t i = 0; i < (pale ? 1 : kPlanes); ++i) {
      Pix* const coloured = pale ? pale.get() : coloured_[i].get();
      const PixPointer seeds = Eroded(coloured, kThinnest, kThinnest);
      const PixPointer ink = InkAround(seeds.get(), coloured);
      for (const auto& [line, left, top] : ConnectedShapes(coloured, 8, kLongLine, kLongLine)) {
        pixRasterop(ink.get(), left, top, pixGetWidth(line.get()), pixGetHeight(line.get()),
                    PIX_SRC | PIX_DST, line.get(), 0, 0);
      }
      const PixPointer closed = Checked(pixCloseSafeBrick(nullptr, ink.get(), kPrint, kPrint));
      for (PixPart& part : ConnectedShapes(closed.get(), 8, smallest, smallest)) {
        const int64_t area = CountPixels(part.mask.get());
        ColouredStroke stroke = {std::move(part), i, area, {}, 0, 0};
        PixPointer inner = Within(stroke.part, seeds.get());
        if (CountPixels(inner.get()) == 0) inner = Within(stroke.part, ink.get());
        for (size_t k = 0; k < kPlanes; ++k) {
          stroke.ink[k] =
              GreyUnder(planes_[k].get(), inner.get(), stroke.part.left, stroke.part.top, kOfInk);
        }
        if (stroke.ink[i] < black_limit_ || (has_colours_ && stroke.Colour() < kLeastColour) ||
            !LiesOnPaper(stroke.part) || IsGround(Within(stroke.part, ink.get()).get())) {
          continue;
        }
        Pix* const print = has_colours_ ? neutral_.get() : black_.get();
        stroke.crossed = CountPixels(PrintUnder(stroke, print).get());
        if (stroke.crossed > 0) stroke.print = GreyOfCovered(stroke);
        strokes.push_back(std::move(stroke));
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

  // `grey` shows what `colours` does. Its paper is seen where the stroke was, and print as dark as
  // beside it.
  void Remove(const ColouredStroke& stroke, Pix* colours, Pix* grey) const {
    constexpr int32_t kEdge = 2;  // pixels
    const auto& [mask, left, top] = Grown(stroke.part, kEdge);
    const int32_t first = std::max(-left, 0), upper = std::max(-top, 0);
    const int32_t end = std::min(pixGetWidth(mask.get()), box_.width - left);
    const int32_t lower = std::min(pixGetHeight(mask.get()), box_.height - top);
    const auto plane = static_cast<int32_t>(stroke.plane);
    const float paper = static_cast<float>(Brightness(paper_[0], paper_[1], paper_[2])) /
                        static_cast<float>(paper_[stroke.plane]);
    const int32_t bytes = pixGetDepth(colours) / 8, byte = bytes == 1 ? 0 : plane;
    const PixRows of_stroke(mask.get()), as_lit(colours), to(grey);
    const std::array<PixRows, kPlanes> from = {PixRows(planes_[0].get()), PixRows(planes_[1].get()),
                                               PixRows(planes_[2].get())};
    for (int32_t y = upper; y < lower; ++y) {
      for (int32_t x = first; x < end; ++x) {
        if (!GET_DATA_BIT(of_stroke[y], x)) continue;
        const int32_t at = left + x;
        std::array<uint32_t, kPlanes> light;
        for (size_t i = 0; i < kPlanes; ++i) light[i] = GET_DATA_BYTE(from[i][top + y], at);
        const auto even = static_cast<float>(std::max(light[stroke.plane], 1U));
        const auto came = static_cast<float>(GET_DATA_BYTE(as_lit[top + y], bytes * at + byte));
        const float white = std::min(paper * kWhite * came / even, kWhite);
        SET_DATA_BYTE(to[top + y], at, static_cast<int32_t>(white * ShareOfPaper(stroke, light)));
      }
    }
  }

 private:
  // How light the print is that a stroke covers, told by its lightest plane. Most pictures have
  // their colours blurred, and the edges of strokes are dark there, but no darker in grey.
  static float ShareOfPaper(const ColouredStroke& stroke, const std::array<uint32_t, kPlanes>& at) {
    constexpr float kDarkestInk = 0.75f;  // where a stamp was pressed harder
    const auto share = [](float light, float print, float ink) {
      return std::clamp((light - print) / std::max(ink - print, kDarker), 0.0f, 1.0f);
    };
    const auto light = static_cast<float>(at[stroke.plane]);
    const float ink = stroke.ink[stroke.plane];
    if (stroke.Colour() <= 0) return share(light, stroke.print, kDarkestInk * ink);
    // More ink has more colour.
    const float colour = (light - static_cast<float>(at[stroke.Darkest()])) / stroke.Colour();
    const float by_colour = share(
        light, stroke.print, std::clamp(kWhite - colour * (kWhite - ink), kDarkestInk * ink, ink));
    const float grey_ink = 0.3f * stroke.ink[0] + 0.5f * stroke.ink[1] + 0.2f * stroke.ink[2];
    const float covered = std::max(std::min(2 * colour, 1.0f), colour);
    const float grey =
        std::clamp(kWhite - covered * (kWhite - grey_ink), kDarkestInk * grey_ink, kWhite);
    const float print = std::max(grey_ink - (ink - stroke.print), 0.0f);
    return std::max(by_colour, share(Brightness(at[0], at[1], at[2]), print, grey));
  }

  // What is darker than the ink and hangs together with print beside it. Ink that covers print lets
  // through less of it.
  PixPointer PrintUnder(const ColouredStroke& stroke, Pix* beside) const {
    constexpr int32_t kEdge = 2;  // pixels
    const PixPart around = Grown(stroke.part, kEdge);
    const auto limit = static_cast<int32_t>(stroke.ink[stroke.plane] - kDarker);
    const auto& [left, top, width, height] = BoxOf(around);
    const int32_t first = std::max(left, 0), upper = std::max(top, 0);
    const PixPointer plane = Clipped(planes_[stroke.plane].get(), first, upper,
                                     left + width - first, top + height - upper);
    const PixPointer dark =
        Within({Checked(pixClone(around.mask.get())), left - first, top - upper},
               DarkerThan(plane.get(), limit).get());
    const PixPointer print = InkAround(Within(around, beside).get(), dark.get());
    Pix* const mask = stroke.part.mask.get();
    return Checked(
        pixAnd(nullptr, mask,
               Clipped(print.get(), kEdge, kEdge, pixGetWidth(mask), pixGetHeight(mask)).get()));
  }

  // Stamps that were put on a page by a program lighten the print below them, and give it their
  // colour. 0 where it's as black as beside them.
  float GreyOfCovered(const ColouredStroke& stroke) const {
    constexpr float kLeast = 0.8f;        // of the stroke's colour
    constexpr int32_t kShareOfPrint = 7;  // the rest may lie between strokes
    const PixPointer print = PrintUnder(stroke, black_.get());
    const auto& [mask, left, top] = stroke.part;
    const PixRows rows(print.get()), light(planes_[stroke.plane].get()),
        dark(planes_[stroke.Darkest()].get());
    std::vector<float> greys;
    for (int32_t y = 0; y < pixGetHeight(print.get()); ++y) {
      for (int32_t x = 0; x < pixGetWidth(print.get()); ++x) {
        if (!GET_DATA_BIT(rows[y], x)) continue;
        const auto grey = static_cast<float>(GET_DATA_BYTE(light[top + y], left + x));
        const auto other = static_cast<float>(GET_DATA_BYTE(dark[top + y], left + x));
        const float colour = has_colours_ ? (grey - other) / stroke.Colour() : 1;
        const bool is_darker =
            grey < kWhite - colour * (kWhite - stroke.ink[stroke.plane]) - kDarker;
        if (colour >= kLeast && is_darker) greys.push_back(grey);
      }
    }
    if (greys.empty() || kShareOfPrint * std::ssize(greys) < CountPixels(print.get())) return 0;
    const auto darkest = greys.begin() + std::ssize(greys) / 4;
    std::ranges::nth_element(greys, darkest);
    return *darkest;
  }

  // Most of what is around it is white. On slides all may be coloured or black.
  bool LiesOnPaper(const PixPart& part) const {
    constexpr int32_t kEdge = 3, kAround = 9;  // pixels
    PixPart ring = Grown(part, kAround);
    const PixPart inner = Grown(part, kEdge);
    pixRasterop(ring.mask.get(), kAround - kEdge, kAround - kEdge, pixGetWidth(inner.mask.get()),
                pixGetHeight(inner.mask.get()), PIX_NOT(PIX_SRC) & PIX_DST, inner.mask.get(), 0, 0);
    return 2 * CountPixels(Within(ring, white_.get()).get()) > CountPixels(ring.mask.get());
  }

  void FindInks() {
    constexpr uint32_t kColourful = 30;
    for (PixPointer* ink :
         {&coloured_[0], &coloured_[1], &coloured_[2], &black_, &neutral_, &white_}) {
      *ink = Checked(pixCreate(box_.width, box_.height, 1));
    }
    const PixRows red(planes_[0].get()), green(planes_[1].get()), blue(planes_[2].get());
    const PixRows black(black_.get()), neutral(neutral_.get()), white(white_.get());
    const std::array<PixRows, kPlanes> coloured = {
        PixRows(coloured_[0].get()), PixRows(coloured_[1].get()), PixRows(coloured_[2].get())};
    for (int32_t y = 0; y < box_.height; ++y) {
      for (int32_t x = 0; x < box_.width; ++x) {
        const std::array<uint32_t, kPlanes> light = {
            GET_DATA_BYTE(red[y], x), GET_DATA_BYTE(green[y], x), GET_DATA_BYTE(blue[y], x)};
        const auto [least, most] = std::ranges::minmax_element(light);
        if (*least > kPrinted) SET_DATA_BIT(white[y], x);
        if (*most - *least >= kColourful) {
          SET_DATA_BIT(coloured[static_cast<size_t>(most - light.begin())][y], x);
        } else {
          if (*most < black_limit_) SET_DATA_BIT(black[y], x);
          if (*most < kNeutral) SET_DATA_BIT(neutral[y], x);
        }
      }
    }
  }

  void FindGreys() {
    Pix* const grey = planes_[0].get();
    black_limit_ = LimitOfPrint();
    black_ = DarkerThan(grey, static_cast<int32_t>(black_limit_));
    neutral_ = DarkerThan(grey, kNeutral);
    const PixPointer printed = DarkerThan(grey, kPrinted + 1);
    coloured_[0] = Checked(pixSubtract(nullptr, printed.get(), black_.get()));
    white_ = Checked(pixInvert(nullptr, printed.get()));
  }

  // What is much paler than most print is other ink, however dark.
  uint32_t LimitOfPrint() const {
    constexpr uint32_t kPaler = 50;
    std::array<int64_t, kBlack> counts = {};
    const PixRows rows(planes_[0].get());
    for (int32_t y = 0; y < box_.height; ++y) {
      for (int32_t x = 0; x < box_.width; ++x) {
        const uint32_t grey = GET_DATA_BYTE(rows[y], x);
        if (grey < kBlack) ++counts[grey];
      }
    }
    const int64_t most = std::accumulate(counts.begin(), counts.end(), int64_t{0}) / 4;
    uint32_t print = 0;
    for (int64_t darker = 0; print < kBlack && darker <= most; ++print) darker += counts[print];
    return std::min(print + kPaler, kBlack);
  }

  // Words in grey, as links are on a page that had colours, stand in level lines.
  static void RemoveLines(Pix* pale) {
    constexpr int64_t kFewest = 5;
    for (const std::vector<ShapeBox>& row : RowsOfLetters(LetterBoxes(ShapeBoxes(pale)))) {
      const int32_t highest = std::ranges::max(row, {}, &ShapeBox::height).height;
      if (std::ssize(row) < kFewest || highest > kLargeGrey) continue;
      std::vector<int32_t> feet;
      for (const ShapeBox& letter : row) feet.push_back(letter.Bottom());
      const int32_t foot = Median(feet), little = 1 + highest / 8;
      const auto in_common =
          std::ranges::count_if(feet, [=](int32_t it) { return std::abs(it - foot) <= little; });
      if (3 * in_common < 2 * std::ssize(row)) continue;
      for (const auto& [left, top, width, height] : row) {
        pixRasterop(pale, left, top, width, height, PIX_CLR, nullptr, 0, 0);
      }
    }
  }

  // The edges of print are as grey as a pale stroke, which they touch where that crosses it.
  PixPointer PaleStrokes() const {
    constexpr int32_t kEdge = 2;  // pixels
    constexpr int32_t kAround = 2 * kEdge + 1;
    Pix* const pale = coloured_[0].get();
    const PixPointer print = Dilated(black_.get(), kAround, kAround);
    const PixPointer beside = Checked(pixSubtract(nullptr, pale, print.get()));
    PixPointer strokes = Dilated(beside.get(), kAround, kAround);
    pixAnd(strokes.get(), strokes.get(), pale);
    RemoveLines(strokes.get());
    return strokes;
  }

  static constexpr uint32_t kBlack = 110, kNeutral = 180, kPrinted = 200;  // or darker
  static constexpr float kDarker = 30;  // than ink is print that it covers

  ShapeBox box_;
  bool has_colours_;
  uint32_t black_limit_ = kBlack;
  std::array<uint32_t, kPlanes> paper_ = {};  // its grey in each plane
  Planes planes_, coloured_;
  PixPointer black_, neutral_, white_;
};

// Black print that has faded, or was photographed, may look a little blue. Greys with much black
// all over are a pattern.
bool CrossesPrint(const ColouredStroke& stroke, int64_t fewest) {
  constexpr float kLeastColour = 50;
  const int32_t side =
      std::min(pixGetWidth(stroke.part.mask.get()), pixGetHeight(stroke.part.mask.get()));
  const bool is_grey = stroke.Colour() <= 0 && side >= kLargeGrey &&
                       2 * CountBesideRules(stroke.part.mask.get(), kLargeGrey) > stroke.area;
  return stroke.crossed >= fewest && (is_grey || stroke.Colour() >= kLeastColour);
}

bool IsWithin(int32_t reach, const ShapeBox& a, const ShapeBox& b) {
  return a.left < b.Right() + reach && a.top < b.Bottom() + reach && a.Right() > b.left - reach &&
         a.Bottom() > b.top - reach;
}

// Thin strokes are paler, but their colour is the same.
bool HaveSameColour(const ColouredStroke& a, const ColouredStroke& b) {
  constexpr float kMost = 0.06f;  // of what it takes from white
  const auto share = [](const ColouredStroke& stroke, size_t i) {
    const float all = std::accumulate(stroke.ink.begin(), stroke.ink.end(), 0.0f);
    return (kWhite - stroke.ink[i]) / (kPlanes * kWhite - all);
  };
  for (size_t i = 0; i < kPlanes; ++i) {
    if (std::abs(share(a, i) - share(b, i)) > kMost) return false;
  }
  return true;
}

bool HaveSameInk(const ColouredStroke& a, const ColouredStroke& b) {
  constexpr float kMost = 25;  // greys
  for (size_t i = 0; i < kPlanes; ++i) {
    if (std::abs(a.ink[i] - b.ink[i]) > kMost) return false;
  }
  return true;
}

int64_t AreaOfInk(const ColouredStroke& like, const std::vector<ColouredStroke>& parts) {
  int64_t area = 0;
  for (const ColouredStroke& part : parts) {
    if (HaveSameInk(like, part)) area += part.area;
  }
  return area;
}

// As the words of a stamp are by its frame, which may have gaps.
bool Surrounds(const PixPart& frame, const ShapeBox& box) {
  const int32_t x = box.left + box.width / 2 - frame.left, y = box.top + box.height / 2 - frame.top;
  const int32_t width = pixGetWidth(frame.mask.get()), height = pixGetHeight(frame.mask.get());
  if (x <= 0 || y <= 0 || x >= width || y >= height) return false;
  const auto has_ink = [&frame](const ShapeBox& side) {
    return CountPixels(
               Clipped(frame.mask.get(), side.left, side.top, side.width, side.height).get()) > 0;
  };
  return has_ink({0, y, x, 1}) && has_ink({x, y, width - x, 1}) && has_ink({x, 0, 1, y}) &&
         has_ink({x, y, 1, height - y});
}

// Words of a stamp may stand beside the print, and would be read into its lines. They have the ink
// of the strokes that cross it, and stand as near to these as letters do. An ink of which there's
// more elsewhere is what the page was printed with; false where that's all there is.
bool AddOtherParts(std::vector<ColouredStroke> others, std::vector<ColouredStroke>* strokes) {
  constexpr int32_t kLowest = 8;  // pixels
  std::erase_if(others,
                [](const ColouredStroke& other) { return BoxOf(other.part).height < kLowest; });
  std::vector<ColouredStroke> near;
  const auto stands_near = [&](const ColouredStroke& other) {
    const ShapeBox box = BoxOf(other.part);
    const auto is_near = [&](const ColouredStroke& stroke) {
      const ShapeBox beside = BoxOf(stroke.part);
      return (HaveSameInk(stroke, other) &&
              IsWithin(std::min(box.height, beside.height), box, beside)) ||
             (HaveSameColour(stroke, other) && Surrounds(stroke.part, box));
    };
    return std::ranges::any_of(*strokes, is_near) || std::ranges::any_of(near, is_near);
  };
  for (size_t found = 1; found > 0;) {
    const auto first = std::partition(others.begin(), others.end(), std::not_fn(stands_near));
    found = static_cast<size_t>(others.end() - first);
    std::move(first, others.end(), std::back_inserter(near));
    others.erase(first, others.end());
  }
  const auto printed = std::partition(near.begin(), near.end(), [&](const ColouredStroke& part) {
    return AreaOfInk(part, others) < part.area;
  });
  std::move(printed, near.end(), std::back_inserter(others));
  std::move(near.begin(), printed, std::back_inserter(*strokes));
  return std::ranges::any_of(*strokes, [&](const ColouredStroke& stroke) {
    return AreaOfInk(stroke, others) < AreaOfInk(stroke, *strokes);
  });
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

PixPointer WithoutColouredStrokes(Pix* colours, std::vector<ShapeBox> places) {
  constexpr int64_t kFewest = 12, kFewestOfOthers = 5;  // pixels of print
  const bool has_colours = HasColours(colours);
  const auto has_stroke = [=](const ColouredArea& area) {
    return std::ranges::any_of(
        area.Strokes(has_colours ? 1 : kLargeGrey),
        [](const ColouredStroke& stroke) { return CrossesPrint(stroke, kFewest); });
  };
  // Any print has some grey, and a page isn't lit for that.
  const auto may_have_stroke = [=](const ShapeBox& place) {
    const PixPointer part = Clipped(colours, place.left, place.top, place.width, place.height);
    const ColouredArea area(PlanesOf(part.get(), has_colours), place, has_colours);
    if (has_colours) return area.HasColours(kFewest) && has_stroke(area);
    return area.IsMostlyWhite({0, 0, place.width, place.height}) && has_stroke(area);
  };
  if (std::ranges::none_of(places, may_have_stroke)) return nullptr;
  const bool is_grey = pixGetDepth(colours) == 8;
  PixPointer grey = Grey(Checked(is_grey ? pixCopy(nullptr, colours) : pixClone(colours)));
  Planes lit = InEvenLight(PlanesOf(colours, has_colours), LightOf(grey.get()));
  if (!HasWhitePaper(lit)) return nullptr;
  std::vector<ShapeBox> stamps;
  std::ranges::copy_if(places, std::back_inserter(stamps), [&](const ShapeBox& place) {
    return has_stroke(ColouredArea(PartOf(lit, place), place, has_colours));
  });
  if (stamps.empty()) return nullptr;
  const ColouredArea page(std::move(lit), {0, 0, pixGetWidth(colours), pixGetHeight(colours)},
                          has_colours);
  std::erase_if(stamps, [&page](const ShapeBox& stamp) { return !page.IsMostlyWhite(stamp); });
  if (!page.IsNearlyAllWhite()) return nullptr;
  std::vector<ColouredStroke> strokes = page.Strokes(), others;
  if (!page.HasPrintBeside(strokes)) return nullptr;
  // Other parts of a stamp may cross little print, but stand as near as this one is large.
  const auto first =
      std::partition(strokes.begin(), strokes.end(), [&](const ColouredStroke& stroke) {
        return CrossesPrint(stroke, kFewestOfOthers) &&
               std::ranges::any_of(stamps, [&](const ShapeBox& stamp) {
                 return IsWithin(std::max(stamp.width, stamp.height), BoxOf(stroke.part), stamp);
               });
      });
  std::move(first, strokes.end(), std::back_inserter(others));
  strokes.erase(first, strokes.end());
  if (!AddOtherParts(std::move(others), &strokes)) return nullptr;
  for (const ColouredStroke& stroke : strokes) page.Remove(stroke, colours, grey.get());
  return grey;
}

}  // namespace dorvane
