/*
 * Finds dark discs that hold one or two light letters and turns these into dark print on paper.
 * Shapes that are large and nearly square are tested for a round rim and for close neighbours;
 * then the paper inside is gathered as a drawing and its parts are measured as letters. A Disc
 * must have run FindDrawing before HasLetters can answer. All discs are found before the first is
 * turned, because the picture may be the ink itself and turning would change what the tests read.
 */
#include "pagescan/discs.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numbers>
#include <utility>

#include "pagescan/even_light.h"
#include "pagescan/print_size.h"
#include "pictures/bricks.h"

namespace dorvane {
namespace {

class Disc {
 public:
  // The middle is that of the pixels, hence the - 1: a box at 70 that is 61 wide has its middle at
  // 100 and a radius of 30.5. The ink is not owned and must outlive the disc.
  Disc(const ShapeBox& box, Pix* ink)
      : box_(box),
        ink_(ink),
        x_(box.left + (box.width - 1) / 2.0),
        y_(box.top + (box.height - 1) / 2.0),
        radius_((box.width + box.height) / 4.0) {}

  // Whether ink ends at the rim nearly all the way round, and letters around it are none of it.
  bool IsRound() const {
    constexpr double kInside = 0.93, kOutside = 1.06;
    constexpr int32_t kRays = 64;
    int32_t fitting = 0;
    for (int32_t ray = 0; ray < kRays; ++ray) {
      const double angle = 2 * std::numbers::pi * ray / kRays;
      fitting += IsInk(angle, kInside) && !IsInk(angle, kOutside);
    }
    // At least 61 of the 64 rays must fit, so three may meet a flaw or a neighbour.
    return 20 * fitting >= 19 * kRays;
  }

  void FindDrawing() {
    light_ = Checked(pixCreate(box_.width, box_.height, 1));
    ForEachPixel([&](int32_t x, int32_t y, bool is_inside) {
      if (!is_inside || GET_DATA_BIT(PixRow(ink_, y), x)) return;
      // Stays within the drawing only because the caller admits nearly square boxes. At 55 by 60,
      // the inside reaches 25.3 pixels from the middle, and the box 27.
      SET_DATA_BIT(PixRow(light_.get(), y - box_.top), x - box_.left);
    });
    parts_ = ShapeBoxes(light_.get());
  }

  // Whether its drawing is a figure or a letter, or two: higher than wide, in strokes.
  bool HasLetters() const {
    const auto is_letter = [&](const ShapeBox& part) {
      // From 0.6 to 1.3 times the radius: for 30.5, heights of 19 to 39 pass.
      if (10 * part.height < 6 * radius_ || 10 * part.height > 13 * radius_ ||
          part.width > part.height) {
        return false;
      }
      const int32_t thickest = part.height / 4 + 2;
      const PixPointer shape = Clipped(light_.get(), part.left, part.top, part.width, part.height);
      // Something is left only where a square of that size fits into the shape. A figure 24 high
      // may have strokes up to 7 thick, since 8 would leave a pixel.
      const PixPointer solid = Eroded(shape.get(), thickest, thickest);
      return CountPixels(solid.get()) == 0;
    };
    // A disc without a drawing needs its own check, as all_of holds for no parts.
    if (parts_.empty() || parts_.size() > 2 || !std::ranges::all_of(parts_, is_letter)) {
      return false;
    }
    const ShapeBox &first = parts_.front(), &last = parts_.back();
    // Two parts must stand side by side: tops nearly level, and no column shared.
    return parts_.size() == 1 ||
           (std::abs(first.top - last.top) <= 2 + first.height / 10 &&
            std::max(first.left, last.left) >= std::min(first.Right(), last.Right()));
  }

  // As print on paper. The picture is evenly lit, or has 1 bit a pixel.
  void Turn(Pix* picture) const {
    const bool is_grey = pixGetDepth(picture) > 1;
    int32_t darkest = kPaper;
    // The darkest grey must be known before the second pass overwrites the pixels.
    ForEachPixel([&](int32_t x, int32_t y, bool is_inside) {
      if (is_inside && is_grey) {
        darkest = std::min<int32_t>(darkest, GET_DATA_BYTE(PixRow(picture, y), x));
      }
    });
    ForEachPixel([&](int32_t x, int32_t y, bool is_inside) {
      l_uint32* const row = PixRow(picture, y);
      if (is_grey) {
        // Brighter greys count as paper; mirrored, they would come out darker than `darkest`.
        const int32_t grey = std::min<int32_t>(GET_DATA_BYTE(row, x), kPaper);
        // Mirrors the greys, so that the darkest becomes kPaper and kPaper the darkest. The rim
        // becomes paper whatever it was.
        SET_DATA_BYTE(row, x, is_inside ? kPaper + darkest - grey : kPaper);
      } else if (is_inside && !GET_DATA_BIT(row, x)) {
        SET_DATA_BIT(row, x);
      } else {
        CLEAR_DATA_BIT(row, x);
      }
    });
  }

 private:
  bool IsInk(double angle, double distance) const {
    const auto x = static_cast<int32_t>(std::lround(x_ + distance * radius_ * std::cos(angle)));
    const auto y = static_cast<int32_t>(std::lround(y_ + distance * radius_ * std::sin(angle)));
    // Beyond the page there is no ink, so a disc that touches its edge can still be round.
    return x >= 0 && y >= 0 && x < pixGetWidth(ink_) && y < pixGetHeight(ink_) &&
           GET_DATA_BIT(PixRow(ink_, y), x);
  }

  // With the blurred ones around it.
  template <typename Visit>
  void ForEachPixel(Visit visit) const {
    constexpr int32_t kEdge = 2;
    constexpr double kRim = 0.88;
    const int32_t end_x = std::min(box_.Right() + kEdge, pixGetWidth(ink_));
    const int32_t end_y = std::min(box_.Bottom() + kEdge, pixGetHeight(ink_));
    for (int32_t y = std::max(box_.top - kEdge, 0); y < end_y; ++y) {
      for (int32_t x = std::max(box_.left - kEdge, 0); x < end_x; ++x) {
        const double away = std::hypot(x - x_, y - y_);
        // For a radius of 30.5, pixels up to 32.5 away are visited, and those up to 26.8 count as
        // inside. The ring between is the rim, which is no part of the drawing.
        if (away <= radius_ + kEdge) visit(x, y, away <= kRim * radius_);
      }
    }
  }

  ShapeBox box_;
  Pix* ink_;
  double x_, y_, radius_;
  PixPointer light_;  // its drawing, as large as its box
  std::vector<ShapeBox> parts_;
};

// The letters of a headline stand closer, and are as high.
bool IsLetterOfLine(const ShapeBox& shape, const std::vector<ShapeBox>& shapes) {
  return std::ranges::any_of(shapes, [&](const ShapeBox& other) {
    // Negative where the two share columns, so the shape does not count as its own neighbour.
    const int32_t gap = std::max(other.left - shape.Right(), shape.left - other.Right());
    return 3 * other.height >= 2 * shape.height && gap >= 0 && 4 * gap <= shape.height &&
           other.top < shape.Bottom() && shape.top < other.Bottom();
  });
}

std::vector<Disc> FindDiscsWithLetters(const std::vector<ShapeBox>& shapes, Pix* ink) {
  const int32_t smallest = 2 * UsualHeight(LetterBoxes(shapes));
  std::vector<Disc> discs;
  for (const ShapeBox& shape : shapes) {
    // A height of 60 admits widths from 55 to 65.
    if (shape.height < smallest || 12 * std::abs(shape.width - shape.height) > shape.height) {
      continue;
    }
    Disc disc(shape, ink);
    if (!disc.IsRound() || IsLetterOfLine(shape, shapes)) continue;
    disc.FindDrawing();
    if (disc.HasLetters()) discs.push_back(std::move(disc));
  }
  return discs;
}

}  // namespace

bool TurnLettersOnDiscs(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture) {
  const std::vector<Disc> discs = FindDiscsWithLetters(shapes, ink);
  for (const Disc& disc : discs) disc.Turn(picture);
  return !discs.empty();
}

}  // namespace dorvane
