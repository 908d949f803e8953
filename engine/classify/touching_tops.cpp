#include "engine/classify/touching_tops.h"

#include <algorithm>

#include "engine/classify/letter_shape.h"
#include "engine/runtime/median.h"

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

// Whether it's so for the glyph of the character, or for half of a glyph of several where these
// have it at that end.
template <typename Test>
bool AnyEnd(const Letter& letter, std::string_view text, char character, Test test) {
  const Rect& box = letter.box;
  if (text.size() == 1) return text[0] == character && test(box);
  return (text.front() == character && test(Rect{box.left, box.top, box.MiddleX(), box.bottom})) ||
         (text.back() == character &&
          test(Rect{box.MiddleX() + 1, box.top, box.right, box.bottom}));
}

// An f reaches farther beyond its stem to the right, other than the serifs of an I.
bool HasHook(const Letter& letter, const Rect& half) {
  const auto extent_of = [&](int from, int to) {  // in percent of the height
    const int32_t height = half.Height();
    InkExtent extent;
    for (const InkExtent& row :
         LetterRowExtents(letter, {half.left, half.top + height * from / 100, half.right,
                                   half.top + height * to / 100})) {
      if (row.HasInk()) extent.Add(row.first, row.last);
    }
    return extent;
  };
  const InkExtent top = extent_of(0, 15), stem = extent_of(55, 75);  // between bar and foot
  if (!top.HasInk() || !stem.HasInk()) return true;
  const int32_t hook = top.last - stem.last - std::max(stem.first - top.first, 0);
  return 3 * hook > stem.last - stem.first + 1;
}

// A t is wider where its bar is than below; a serif at its top is none.
bool HasBar(const Letter& letter, const Rect& half) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter, half);
  const size_t bar = rows.size() / 6, stem = rows.size() / 2, foot = rows.size() * 5 / 6;
  EngineVector<int> widths;
  for (const InkExtent& row : rows) widths.push_back(row.HasInk() ? row.last - row.first + 1 : 0);
  if (foot <= stem) return true;
  const auto at = [&](size_t row) { return widths.begin() + static_cast<std::ptrdiff_t>(row); };
  return 3 * *std::max_element(at(bar), at(stem)) >=
         4 * Median(EngineVector<int>(at(stem), at(foot)));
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

bool LacksHook(const Letter& letter, std::string_view text) {
  return AnyEnd(letter, text, 'f', [&](const Rect& half) { return !HasHook(letter, half); });
}

bool LacksBar(const Letter& letter, std::string_view text) {
  return AnyEnd(letter, text, 't', [&](const Rect& half) { return !HasBar(letter, half); });
}

bool LacksDot(const Letter& letter, std::string_view text, int32_t x_height) {
  return AnyEnd(letter, text, 'i', [&](const Rect& half) {
    return IsStemOfL(LetterRowExtents(letter, half), x_height);
  });
}

}  // namespace dorvane
