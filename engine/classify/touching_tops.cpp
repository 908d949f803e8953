#include "engine/classify/touching_tops.h"

#include <algorithm>

#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// The small letters that are higher than an x, those whose left or right edge surely is, and those
// where it never is. An i may have lost its dot, and some typefaces have a low t.
constexpr std::string_view kRises = "bdfhijkl";
constexpr std::string_view kRisesLeft = "bfhkl", kLowLeft = "acdegmnopqrsuvwxyz";
constexpr std::string_view kRisesRight = "dfl", kLowRight = "abceghkmnopqrsuvwxyz";

bool Has(std::string_view characters, char character) {
  return characters.find(character) != std::string_view::npos;
}

}  // namespace

TouchingTops::TouchingTops(const Letter& letter) {
  constexpr int kTopPart = 5;  // of the height; an x ends below it
  const Rect& box = letter.box;
  InkExtent top;
  const int32_t rows = std::max(box.Height() / kTopPart, 1);
  for (const InkExtent& row :
       LetterRowExtents(letter, {box.left, box.top, box.right, box.top + rows - 1})) {
    if (row.HasInk()) top.Add(row.first, row.last);
  }
  if (!top.HasInk()) return;
  left_ = 100 * (top.first - box.left) / box.Width();
  right_ = 100 * (box.right - top.last) / box.Width();
}

bool TouchingTops::MayBe(std::string_view text) const {
  constexpr int kFarIn = 50, kFarInAtRight = 33;  // strokes lean to the right in italics
  constexpr int kAtEdge = 13;
  if (std::ranges::none_of(text, [](char character) { return Has(kRises, character); })) {
    return true;
  }
  const char first = text.front(), last = text.back();
  return !(Has(kRisesLeft, first) && left_ > kFarIn) &&
         !(Has(kLowLeft, first) && left_ < kAtEdge) &&
         !(Has(kRisesRight, last) && right_ > kFarInAtRight) &&
         !(Has(kLowRight, last) && right_ < kAtEdge);
}

}  // namespace dorvane
