#include "pagescan/page_photographs.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <utility>

#include "pagescan/even_light.h"
#include "pagescan/ink.h"
#include "pagescan/photograph_edges.h"
#include "pagescan/photographs.h"
#include "pagescan/picture_titles.h"
#include "pagescan/print_size.h"
#include "pagescan/steep_page.h"

namespace dorvane {
namespace {

constexpr int32_t kSmallPlace = 3;  // pixels of the smaller page

// Whether the ink has nothing where some letters of a title are.
bool LacksLetters(Pix* ink, const std::vector<TitleLetter>& letters) {
  constexpr int64_t kMany = 20;     // a part of them
  constexpr int64_t kNothing = 10;  // a part of a letter's box
  const auto lacking = std::ranges::count_if(letters, [ink](const TitleLetter& letter) {
    const auto& [left, top, width, height] = letter.box;
    return kNothing * CountPixels(Clipped(ink, left, top, width, height).get()) < width * height;
  });
  return kMany * lacking > std::ssize(letters);
}

// Whether there is hardly anything but one grey beside the letters of the title: light text on a
// screen, whose words may be too short for rows.
bool IsPlainGround(Pix* part, const std::vector<TitleLetter>& letters) {
  constexpr l_float32 kDarkest = 0.1f, kLightest = 0.9f;  // other letters take less
  constexpr l_float32 kGrain = 6;                         // greys
  const PixPointer ground = Checked(pixCreate(pixGetWidth(part), pixGetHeight(part), 1));
  pixSetAll(ground.get());
  for (const TitleLetter& letter : letters) {
    const auto& [left, top, width, height] = letter.box;
    pixRasterop(ground.get(), left, top, width, height, PIX_CLR, nullptr, 0, 0);
  }
  return GreyUnder(part, ground.get(), 0, 0, kLightest) -
             GreyUnder(part, ground.get(), 0, 0, kDarkest) <=
         kGrain;
}

// Whether the title takes little of its photograph, as those of smooth ones do that have no ink
// beside it.
bool IsSmall(const std::vector<TitleLetter>& title, Pix* photograph) {
  constexpr int64_t kLeast = 10;  // times as much as the boxes of the letters
  int64_t covered = 0;
  for (const TitleLetter& letter : title) covered += int64_t{letter.box.width} * letter.box.height;
  return kLeast * covered < int64_t{pixGetWidth(photograph)} * pixGetHeight(photograph);
}

// A panel, or a sheet in the shade, whose ink is text: lines that slope, or more letters in rows
// than a title has, or such that aren't sharp enough for one. A sheet may lie on its side.
bool IsGroundOfText(Pix* ink, const std::vector<TitleLetter>& title) {
  constexpr double kLevel = 2 * kDegree;
  constexpr ptrdiff_t kMostOfTitle = 100;
  constexpr int64_t kShortWord = 3;  // receipts have many, far apart
  std::vector<ShapeBox> shapes = ShapeBoxes(ink);
  const std::optional<LineDirection> lines = DirectionOfLines(shapes);
  if (lines && std::abs(lines->slope) > kLevel) return true;
  if (lines && !lines->are_upright) {
    for (auto& [left, top, width, height] : shapes) {
      std::swap(left, top);
      std::swap(width, height);
    }
  }
  std::erase_if(shapes, [](const ShapeBox& shape) { return shape.height < kSmallestLetter; });
  const std::vector<ShapeBox> letters = LetterBoxes(shapes);
  const int64_t in_rows = CountInRows(letters);
  const bool is_title = in_rows <= std::min(std::ssize(title), kMostOfTitle) && IsSmall(title, ink);
  if (2 * in_rows > std::ssize(shapes)) return !is_title;
  const int64_t in_words = CountInRows(letters, kShortWord);
  if (in_words > kMostOfTitle && 2 * in_words > std::ssize(shapes)) return true;
  return 5 * in_rows > std::ssize(shapes) &&
         (in_rows > kMostOfTitle || 5 * std::ssize(title) < 4 * in_rows);
}

// Rather than of letters, as a panel is that lies in the shade.
bool IsFullOfScraps(Pix* ink) {
  constexpr int64_t kFewest = 1000, kShortWord = 3;
  std::vector<ShapeBox> shapes = ShapeBoxes(ink);
  std::erase_if(shapes, [](const ShapeBox& shape) { return shape.height < kSmallestLetter; });
  return std::ssize(shapes) > kFewest &&
         4 * CountInRows(LetterBoxes(shapes), kShortWord) < std::ssize(shapes);
}

// Where a sheet with text lies in the photograph of a table that is as light: there are more
// letters than a title has, and hardly any ink but theirs.
std::optional<ShapeBox> FindTextOfSheet(Pix* ink, const std::vector<TitleLetter>& letters) {
  constexpr ptrdiff_t kMostOfTitle = 100;
  if (std::ssize(letters) <= kMostOfTitle) return std::nullopt;
  int32_t left = pixGetWidth(ink), top = pixGetHeight(ink), right = 0, bottom = 0;
  int64_t of_letters = 0;
  for (const TitleLetter& letter : letters) {
    const ShapeBox& box = letter.box;
    const int32_t edge = box.height;
    left = std::min(left, std::max(box.left - edge, 0));
    top = std::min(top, std::max(box.top - edge, 0));
    right = std::max(right, std::min(box.Right() + edge, pixGetWidth(ink)));
    bottom = std::max(bottom, std::min(box.Bottom() + edge, pixGetHeight(ink)));
    of_letters += CountPixels(Clipped(ink, box.left, box.top, box.width, box.height).get());
  }
  const ShapeBox text = {left, top, right - left, bottom - top};
  const int64_t all = CountPixels(Clipped(ink, left, top, text.width, text.height).get());
  return all <= 2 * of_letters ? std::optional(text) : std::nullopt;
}

// Printed dots stand closer together than letters do. Smoothed, they are the greys that they stand
// for.
PixPointer WithoutPrintedDots(PixPointer grey) {
  constexpr int32_t kCoarsest = 6, kMiddle = 128;
  constexpr int64_t kRoom = 150;  // pixels that a letter has at least, in a picture with a title
  const auto has_dots = [](Pix* picture) {
    const std::vector<ShapeBox> shapes = ShapeBoxes(DarkerThan(picture, kMiddle).get());
    return kRoom * std::ssize(shapes) > int64_t{pixGetWidth(picture)} * pixGetHeight(picture) ||
           2 * OutsidePictures(shapes).size() < shapes.size();
  };
  PixPointer smooth = Checked(pixClone(grey.get()));
  for (int32_t reach = 1; reach <= kCoarsest && has_dots(smooth.get()); ++reach) {
    smooth = Checked(pixBlockconvGray(grey.get(), nullptr, reach, reach));
  }
  return smooth;
}

// What fills the letter's box from side to side, and from top to bottom. Something else may show in
// a corner.
PixPointer InkOf(const TitleLetter& letter, Pix* part) {
  constexpr int32_t kMost = 80;  // percent
  PixPointer ink = DarkerThan(part, letter.threshold);
  const std::vector<PixPart> shapes = ConnectedShapes(ink.get(), 8, letter.box.width * kMost / 100,
                                                      letter.box.height * kMost / 100);
  if (shapes.empty()) return ink;
  const auto& [shape, left, top] = shapes[0];
  pixClearAll(ink.get());
  pixRasterop(ink.get(), left, top, pixGetWidth(shape.get()), pixGetHeight(shape.get()), PIX_SRC,
              shape.get(), 0, 0);
  return ink;
}

// Strokes are black at their middle and as light as paper beside them.
void Draw(const TitleLetter& letter, Pix* photograph, int32_t left, int32_t top, Pix* even) {
  const auto& [letter_left, letter_top, width, height] = letter.box;
  PixPointer part = Clipped(photograph, letter_left, letter_top, width, height);
  left += letter_left;
  top += letter_top;
  if (letter.is_light) part = Checked(pixInvert(nullptr, part.get()));
  const PixPointer ink = InkOf(letter, part.get());
  const PixPointer with_edges = Checked(pixDilateBrick(nullptr, ink.get(), 3, 3));
  const auto print = static_cast<int32_t>(GreyUnder(part.get(), ink.get(), 0, 0, 0.5f));
  const int32_t to_paper = 2 * std::max(letter.threshold - print, 1);
  for (int32_t y = 0; y < height; ++y) {
    const uint32_t* const mask = PixRow(with_edges.get(), y);
    const uint32_t* const from = PixRow(part.get(), y);
    uint32_t* const to = PixRow(even, top + y);
    for (int32_t x = 0; x < width; ++x) {
      if (!GET_DATA_BIT(mask, x)) continue;
      const int32_t lighter = std::clamp<int32_t>(GET_DATA_BYTE(from, x) - print, 0, to_paper);
      const int32_t drawn = GET_DATA_BYTE(to, left + x);
      SET_DATA_BYTE(to, left + x, std::min(kPaper * lighter / to_paper, drawn));
    }
  }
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
  PixPointer round = Checked(pixCreate(width, height, 1));
  for (int32_t y = 0; y < pixGetHeight(shape.get()); ++y) {
    const uint32_t* const row = PixRow(shape.get(), y);
    int32_t first = 0, end = pixGetWidth(shape.get());
    while (first < end && !GET_DATA_BIT(row, first)) ++first;
    while (end > first && !GET_DATA_BIT(row, end - 1)) --end;
    pixRasterop(round.get(), left + first, top + y, end - first, 1, PIX_SET, nullptr, 0, 0);
  }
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
    part = WithoutPrintedDots(std::move(part));
    const std::vector<TitleLetter> letters = FindTitles(part.get());
    const PixPointer part_ink =
        Checked(pixAnd(nullptr, Clipped(ink.get(), left, top, width, height).get(), shape.get()));
    const bool is_text =
        IsGroundOfText(part_ink.get(), letters) || IsPlainGround(part.get(), letters);
    if (is_text && !LacksLetters(part_ink.get(), letters)) {
      continue;
    }
    if (const std::optional<ShapeBox> text = FindTextOfSheet(part_ink.get(), letters)) {
      const PixPointer sheet =
          Clipped(even, left + text->left, top + text->top, text->width, text->height);
      pixRasterop(even, left, top, width, height, PIX_SET, nullptr, 0, 0);
      pixRasterop(even, left + text->left, top + text->top, text->width, text->height, PIX_SRC,
                  sheet.get(), 0, 0);
      continue;
    }
    const PixPointer round = RoundShapeIn(part.get(), paper_);
    pixPaintThroughMask(even, (round ? round : shape).get(), left, top, kPaper);
    for (const TitleLetter& letter : letters) Draw(letter, part.get(), left, top, even);
    if (letters.empty()) blank.push_back(box);
  }
  return blank;
}

}  // namespace dorvane
