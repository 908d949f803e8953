#include "engine/lines/worn_dot.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

bool IsStem(const LetterInk& letter, int32_t x_height) {
  if (2 * letter.box.Width() <= x_height) return true;
  const bool has_one_stroke = 4 * letter.runs <= 5 * int64_t{letter.box.Height()};
  return has_one_stroke && 5 * letter.pixels <= 3 * letter.runs * x_height;
}

void AddDots(const FragmentList& marks, const LineRecord& line, EngineVector<int32_t>& inks) {
  const int32_t x_height = line.references.x_height;
  for (const SmartFragmentPointer& mark : marks) {
    if (2 * mark->box.Height() > x_height) continue;
    const bool is_dot = std::ranges::any_of(line.main, [&](const SmartFragmentPointer& letter) {
      return IsDotOfStem(mark->box, {letter->box, letter->pixel_count, letter->run_count},
                         x_height);
    });
    if (is_dot) inks.push_back(static_cast<int32_t>(mark->pixel_count));
  }
}

}  // namespace

bool IsDotOfStem(const Rect& speck, const LetterInk& letter, int32_t x_height) {
  const Rect& stem = letter.box;
  const int32_t gap = stem.top - speck.bottom;
  return speck.left >= stem.left && speck.right <= stem.right &&
         std::abs(stem.Height() - x_height) <= x_height / 4 && 8 * gap >= x_height &&
         2 * gap <= x_height && IsStem(letter, x_height);
}

int32_t LeastInkOfDots(const ZoneLineList& lines) {
  constexpr size_t kFewestDots = 10, kLighter = 10;  // one of so many
  EngineVector<int32_t> inks;
  for (const LineRecord& line : lines) {
    AddDots(line.main, line, inks);
    AddDots(line.secondary, line, inks);
  }
  if (inks.size() < kFewestDots) return 0;
  const auto least = inks.begin() + static_cast<ptrdiff_t>(inks.size() / kLighter);
  std::nth_element(inks.begin(), least, inks.end());
  return *least;
}

bool IsLessThanADot(const Rect& box, int64_t pixels, const LineReferences& line) {
  return 4 * pixels <= 3 * int64_t{line.dot_ink} && box.Width() <= 2 * box.Height();
}

bool IsWornFullStop(const Rect& box, int64_t pixels, const Rect& letter,
                    const LineReferences& line) {
  const int32_t gap = box.left - letter.right;
  return 2 * pixels >= line.dot_ink && 0 < gap && 2 * gap <= line.x_height &&
         std::abs(box.bottom - letter.bottom) <= 1 && 3 * letter.Height() > 2 * line.x_height;
}

}  // namespace dorvane
