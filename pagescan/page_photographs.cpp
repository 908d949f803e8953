#include "pagescan/page_photographs.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <optional>

#include "pagescan/even_light.h"
#include "pagescan/ink.h"
#include "pagescan/photograph_edges.h"
#include "pagescan/photographs.h"
#include "pagescan/print_size.h"
#include "pagescan/steep_page.h"

namespace dorvane {
namespace {

constexpr int32_t kSmallPlace = 3;  // pixels of the smaller page

// A screen: there is hardly anything but one grey, and words may be too short for rows.
bool IsPlainGround(Pix* part) {
  constexpr l_float32 kDarkest = 0.1f, kLightest = 0.9f;  // letters take less
  constexpr l_float32 kGrain = 6;                         // greys
  l_uint32 darkest = 0, lightest = 0;
  pixGetRankValue(part, 1, kDarkest, &darkest);
  pixGetRankValue(part, 1, kLightest, &lightest);
  return lightest - darkest <= kGrain;
}

// A panel, or a sheet in the shade, whose ink is text: letters in rows, or in lines that slope. A
// sheet may lie on its side. A picture on it may have many more scraps than there are letters, but
// hardly any of them stand in rows.
bool IsGroundOfText(Pix* ink) {
  constexpr double kLevel = 2 * kDegree;
  constexpr ptrdiff_t kFewestInWords = 100;
  constexpr int64_t kShortWord = 3;  // receipts have many, far apart
  std::vector<ShapeBox> shapes = ShapeBoxes(ink);
  const std::optional<LineDirection> lines = DirectionOfLines(shapes);
  if (lines && std::abs(lines->slope) > kLevel) return true;
  if (lines && !lines->are_upright) std::ranges::transform(shapes, shapes.begin(), Flipped);
  std::erase_if(shapes, [](const ShapeBox& shape) { return shape.height < kSmallestLetter; });
  const std::vector<ShapeBox> letters = LetterBoxes(shapes);
  if (10 * CountInRows(letters) > std::ssize(shapes)) return true;
  const int64_t in_words = CountInRows(letters, kShortWord);
  return in_words > kFewestInWords && 2 * in_words > std::ssize(shapes);
}

// Rather than of letters, as a panel is that lies in the shade.
bool IsFullOfScraps(Pix* ink) {
  constexpr int64_t kFewest = 1000, kShortWord = 3;
  std::vector<ShapeBox> shapes = ShapeBoxes(ink);
  std::erase_if(shapes, [](const ShapeBox& shape) { return shape.height < kSmallestLetter; });
  return std::ssize(shapes) > kFewest &&
         4 * CountInRows(LetterBoxes(shapes), kShortWord) < std::ssize(shapes);
}

// A round one, filled from side to side, as text that is set around it reaches into the corners of
// its box. Null for others: they may be light at an edge.
PixPointer RoundShapeIn(Pix* part, int32_t paper) {
  constexpr int32_t kLeast = 90;  // percent of the box
  constexpr int32_t kCorner = 8;  // times smaller than the box
  const int32_t width = pixGetWidth(part), height = pixGetHeight(part);
  const std::vector<PixPart> shapes = ConnectedShapes(DarkerThan(part, paper).get(), 8,
                                                      width * kLeast / 100, height * kLeast / 100);
  if (shapes.size() != 1) return nullptr;
  const auto& [shape, left, top] = shapes[0];
  FillRows(shape.get());
  PixPointer round = Checked(pixCreate(width, height, 1));
  pixRasterop(round.get(), left, top, pixGetWidth(shape.get()), pixGetHeight(shape.get()), PIX_SRC,
              shape.get(), 0, 0);
  const int32_t corner_width = width / kCorner, corner_height = height / kCorner;
  for (const int32_t x : {0, width - corner_width}) {
    for (const int32_t y : {0, height - corner_height}) {
      const PixPointer corner = Clipped(round.get(), x, y, corner_width, corner_height);
      if (CountPixels(corner.get()) > 0) return nullptr;
    }
  }
  return round;
}

}  // namespace

PagePhotographs::PagePhotographs(Pix* grey, bool is_cut_out) {
  constexpr double kLeastPaper = 0.2;       // a page may be one photograph
  constexpr double kLeastEvenPaper = 0.25;  // of a sheet that was scanned
  constexpr int32_t kWhite = 255, kDarkest = 240, kGrain = 6;
  constexpr int32_t kSmallest = 100;
  constexpr double kLeastCovered = 0.7;  // the shade on a sheet has any form
  constexpr int32_t kFewPixels = 1000;   // to the shorter side: photographs are small there, too
  if (std::min(pixGetWidth(grey), pixGetHeight(grey)) < kSmallest) return;
  const PixPointer half = HalfAsLarge(grey);
  const auto find = [&](Pix* smaller, int32_t times_smaller) {
    PixPointer small = Smoothed(smaller);
    PaperGrey paper = PaperOf(small.get());
    is_uneven_ = is_cut_out && paper.share < kLeastEvenPaper;
    if (is_uneven_) {
      small = EvenlyLit(small.get(), LightOf(small.get()));
      paper = PaperOf(small.get());
      if (paper.share < kLeastEvenPaper) return;
    }
    paper_ = paper.share < kLeastPaper ? kDarkest : kDarkest * (paper.grey - kGrain) / kWhite;
    times_smaller_ = times_smaller;
    photographs_ = FindPhotographs(small.get(), {.times_smaller = times_smaller,
                                                 .place = kSmallPlace,
                                                 .paper = paper_,
                                                 .gap = 1,
                                                 .least_covered = kLeastCovered});
  };
  find(HalfAsLarge(half.get()).get(), 4);
  const bool has_few_pixels = std::min(pixGetWidth(grey), pixGetHeight(grey)) < kFewPixels;
  if (photographs_.empty() && has_few_pixels) find(half.get(), 2);
  if (photographs_.empty()) return;
  grey_ = is_uneven_ ? EvenlyLit(grey, LightOf(grey)) : Checked(pixCopy(nullptr, grey));
}

void PagePhotographs::LeaveOut(const std::vector<ShapeBox>& grounds) {
  std::erase_if(photographs_, [&](const ShapeBox& photograph) {
    int64_t covered = 0;
    for (const ShapeBox& ground : grounds) {
      const int32_t width =
          std::min(photograph.Right(), ground.Right()) - std::max(photograph.left, ground.left);
      const int32_t height =
          std::min(photograph.Bottom(), ground.Bottom()) - std::max(photograph.top, ground.top);
      const int64_t shared = int64_t{std::max(width, 0)} * std::max(height, 0);
      // A photograph may stand on a panel.
      if (2 * shared > int64_t{ground.width} * ground.height) covered += shared;
    }
    return 2 * covered > int64_t{photograph.width} * photograph.height;
  });
}

std::vector<ShapeBox> PagePhotographs::LeavePrintAlone(Pix* even) const {
  if (photographs_.empty()) return {};
  std::vector<ShapeBox> blank;
  const PixPointer ink = Ink(even);
  const PhotographEdges edges(grey_.get(), paper_, times_smaller_ * kSmallPlace);
  std::vector<Photograph> photographs = edges.Exactly(photographs_);
  if (is_uneven_) {
    std::erase_if(photographs, [&](const Photograph& photograph) {
      const auto& [left, top, width, height] = photograph.box;
      return !IsFullOfScraps(Clipped(ink.get(), left, top, width, height).get());
    });
  }
  for (const Photograph& photograph : photographs) edges.RestorePaperBeside(photograph, even);
  for (const auto& [box, shape] : photographs) {
    const auto& [left, top, width, height] = box;
    const PixPointer outside = Checked(pixInvert(nullptr, shape.get()));
    PixPointer part = Clipped(grey_.get(), left, top, width, height);
    pixSetMasked(part.get(), outside.get(), UINT8_MAX);
    const PixPointer part_ink =
        Checked(pixAnd(nullptr, Clipped(ink.get(), left, top, width, height).get(), shape.get()));
    if (IsGroundOfText(part_ink.get()) || IsPlainGround(part.get())) continue;
    const PixPointer round = RoundShapeIn(part.get(), paper_);
    pixPaintThroughMask(even, (round ? round : shape).get(), left, top, kPaper);
    blank.push_back(box);
  }
  return blank;
}

}  // namespace dorvane
