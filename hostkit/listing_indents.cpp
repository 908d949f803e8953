#include "hostkit/listing_indents.h"

#include <algorithm>
#include <cmath>

#include "engine/runtime/median.h"

namespace dorvane {
namespace {

double MiddleOf(const LETTER& letter) {
  return letter.x + letter.width / 2.0;
}

bool IsDigit(const LETTER& letter) {
  return letter.code >= u'0' && letter.code <= u'9';
}
// Those of Greek and Cyrillic are nearly all as wide as one another in any type, so that they tell
// nothing.
bool IsLetterOrDigit(const LETTER& letter) {
  constexpr char16_t kFirstGreek = 0x370;
  const char16_t small = letter.code | 0x20;
  return (small >= u'a' && small <= u'z') || IsDigit(letter) ||
         (letter.code >= u'\xC0' && letter.code < kFirstGreek);
}

// The number that a line begins with.
struct LineNumber {
  explicit LineNumber(std::span<const LETTER> letters) {
    constexpr size_t kMostDigits = 5;
    const auto end = std::ranges::find_if_not(letters, IsDigit);
    const auto next =
        std::find_if(end, letters.end(), [](const LETTER& letter) { return letter.code != u' '; });
    const auto digits = static_cast<size_t>(end - letters.begin());
    if (digits == 0 || digits > kMostDigits || (end == next && next != letters.end())) return;
    value = 0;
    for (const LETTER& letter : letters.first(digits)) value = 10 * value + letter.code - u'0';
    if (next != letters.end()) distance = MiddleOf(*next) - MiddleOf(end[-1]);
  }

  int value = -1;       // if it has one
  double distance = 0;  // from its last digit to the next letter
};

struct Line {
  double start;           // the middle of its first letter
  double pitch = 0;       // from one letter to the next, mostly; 0 if there are too few to tell
  bool is_typed = false;  // that's so for nearly all
  int32_t baseline;
  LineNumber number;

  // Digits are as wide as one another in any type, and marks may have been read as one.
  explicit Line(std::span<const LETTER> letters)
      : start(MiddleOf(letters.front())), baseline(letters.front().baseline), number(letters) {
    constexpr size_t kFewest = 5;
    constexpr double kNear = 0.2, kNearlyAll = 0.87;
    std::vector<double> pitches;
    for (size_t i = 1; i < letters.size(); ++i) {
      const LETTER &before = letters[i - 1], &letter = letters[i];
      const bool are_digits = IsDigit(before) && IsDigit(letter);
      if (IsLetterOrDigit(before) && IsLetterOrDigit(letter) && !are_digits) {
        pitches.push_back(MiddleOf(letter) - MiddleOf(before));
      }
    }
    if (pitches.size() < kFewest) return;
    const double middle = Median(pitches);
    // On the page as it lay, the lines of a turned one run in other ways.
    if (middle <= 0 || 4 * middle < letters.front().font_height) return;
    pitch = middle;
    const auto near = std::ranges::count_if(
        pitches, [this](double other) { return std::abs(other - pitch) <= kNear * pitch; });
    is_typed = static_cast<double>(near) >= kNearlyAll * static_cast<double>(pitches.size());
  }

  // Below it, in the same type as far as the line can tell.
  bool GoesOn(const Line& above, double of_listing) const {
    constexpr double kAlike = 0.06;
    return baseline > above.baseline &&
           (pitch == 0 || (is_typed && std::abs(pitch - of_listing) <= kAlike * of_listing));
  }
};

std::vector<Line> LinesOf(std::span<const LETTER> letters) {
  std::vector<Line> lines;
  for (size_t first = 0, i = 0; i < letters.size(); ++i) {
    if ((letters[i].flags & kLetterLineEnd) == 0 && i + 1 < letters.size()) continue;
    lines.emplace_back(letters.subspan(first, i + 1 - first));
    first = i + 1;
  }
  return lines;
}

// Between most baselines. There are at least two.
int32_t UsualStep(std::span<const Line> lines) {
  std::vector<int32_t> steps;
  for (size_t i = 1; i < lines.size(); ++i) {
    steps.push_back(lines[i].baseline - lines[i - 1].baseline);
  }
  return Median(steps);
}

// Whether the lines count on from each other.
bool IsNext(const Line& line, const Line& above) {
  return above.number.value >= 0 && line.number.value == above.number.value + 1;
}

bool IsNumbered(std::span<const Line> lines, size_t line) {
  return (line > 0 && IsNext(lines[line], lines[line - 1])) ||
         (line + 1 < lines.size() && IsNext(lines[line + 1], lines[line]));
}

// How many places lie between a line's number and what stands behind it.
size_t BehindNumber(const Line& line, double pitch) {
  const auto places = std::lround(line.number.distance / pitch);
  return line.number.distance > 0 ? static_cast<size_t>(std::max(places - 1, 1L)) : 0;
}

}  // namespace

std::vector<ListingLine> LinesOfListings(std::span<const LETTER> letters) {
  constexpr ptrdiff_t kFewestLines = 3;  // that tell their type
  constexpr double kLeastIndent = 1.5;   // in places
  const std::vector<Line> lines = LinesOf(letters);
  std::vector<ListingLine> result(lines.size());
  for (auto first = lines.begin(); first != lines.end();) {
    auto end = first + 1;
    while (first->is_typed && end != lines.end() && end->GoesOn(end[-1], first->pitch)) ++end;
    if (std::count_if(first, end, [](const Line& line) { return line.is_typed; }) >= kFewestLines) {
      const auto [leftmost, rightmost] = std::ranges::minmax_element(first, end, {}, &Line::start);
      const double left = leftmost->start;
      // A margin that isn't quite upright reaches the next place, too.
      const bool has_indents = rightmost->start - left >= kLeastIndent * first->pitch;
      const int32_t step = UsualStep({first, end});
      for (auto line = first; line != end; ++line) {
        ListingLine& listed = result[static_cast<size_t>(line - lines.begin())];
        const bool is_numbered = IsNumbered({first, end}, static_cast<size_t>(line - first));
        if (has_indents || is_numbered) {
          listed.indent = static_cast<size_t>(std::lround((line->start - left) / first->pitch));
        }
        if (is_numbered) {
          listed.behind_number = BehindNumber(*line, first->pitch);
        }
        listed.is_typed = true;
        listed.goes_on = line + 1 != end && 5 * (line[1].baseline - line->baseline) < 6 * step;
      }
    }
    first = end;
  }
  return result;
}

}  // namespace dorvane
