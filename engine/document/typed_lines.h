// Lines in type whose characters are all as wide: listings, and what a typewriter wrote. There the
// white counts: what a line of a program means may depend on how far it is indented.
//
// Plain text and page writers both ask here. It's a header alone, as the host's side doesn't link
// the engine.
#ifndef DORVANE_ENGINE_DOCUMENT_TYPED_LINES_H_
#define DORVANE_ENGINE_DOCUMENT_TYPED_LINES_H_

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/runtime/median.h"

namespace dorvane {

struct LineCharacter {
  char16_t code = 0;  // blanks between words are characters, too
  double middle = 0;  // along the line
};

struct PlacedLine {
  std::vector<LineCharacter> characters;
  int32_t baseline = 0;
  int32_t font_height = 0;
};

struct TypedLine {
  bool IsTyped() const { return pitch > 0; }

  double pitch = 0;          // from one character to the next; 0 where the line isn't typed
  bool is_listed = false;    // as most lines around it, it ends before the next word would have to
  size_t indent = 0;         // the blanks before it
  size_t behind_number = 0;  // those behind its number, where the lines are numbered
  // Whether a line is empty below, whatever paragraphs there are. Unset where the white is neither
  // that of a line nor of two, and below the last one.
  std::optional<bool> is_empty_below;
};

namespace typed_lines {

inline bool IsDigit(const LineCharacter& character) {
  return character.code >= u'0' && character.code <= u'9';
}
// Those of Greek and Cyrillic are nearly all as wide as one another in any type, so that they tell
// nothing.
inline bool IsLetter(const LineCharacter& character) {
  constexpr char16_t kFirstGreek = 0x370;
  const char16_t small = character.code | 0x20;
  return (small >= u'a' && small <= u'z') ||
         (character.code >= u'\xC0' && character.code < kFirstGreek);
}

// The number that a line begins with.
struct LineNumber {
  explicit LineNumber(std::span<const LineCharacter> line) {
    constexpr size_t kMostDigits = 5;
    const auto end = std::ranges::find_if_not(line, IsDigit);
    const auto next = std::find_if(
        end, line.end(), [](const LineCharacter& character) { return character.code != u' '; });
    const auto digits = static_cast<size_t>(end - line.begin());
    if (digits == 0 || digits > kMostDigits || (end == next && next != line.end())) return;
    value = 0;
    for (const LineCharacter& digit : line.first(digits)) value = 10 * value + digit.code - u'0';
    if (next != line.end()) distance = next->middle - end[-1].middle;
  }

  int value = -1;       // if it has one
  double distance = 0;  // from its last digit to the next character
};

struct Line {
  double start, end;      // the middles of its first character and of its last
  double first_word = 0;  // how long that is
  double pitch = 0;       // mostly; 0 if there are too few letters to tell
  bool is_typed = false;  // that's so for nearly all
  int32_t baseline;
  LineNumber number;

  // Digits are as wide as one another in any type, and marks may have been read as one.
  explicit Line(const PlacedLine& line)
      : start(line.characters.front().middle),
        end(line.characters.back().middle),
        baseline(line.baseline),
        number(line.characters) {
    const auto blank = std::ranges::find(line.characters, u' ', &LineCharacter::code);
    if (blank != line.characters.begin()) first_word = blank[-1].middle - start;
    constexpr size_t kFewest = 5;
    constexpr double kNear = 0.2, kNearlyAll = 0.87;
    std::vector<double> pitches;
    for (size_t i = 1; i < line.characters.size(); ++i) {
      const LineCharacter &before = line.characters[i - 1], &character = line.characters[i];
      const bool tells = IsLetter(before) ? IsLetter(character) || IsDigit(character)
                                          : IsDigit(before) && IsLetter(character);
      if (tells) pitches.push_back(character.middle - before.middle);
    }
    if (pitches.size() < kFewest) return;
    const double middle = Median(pitches);
    // On the page as it lay, the lines of a turned one run in other ways.
    if (middle <= 0 || 4 * middle < line.font_height) return;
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

  // How many places lie between its number and what stands behind it.
  size_t BehindNumber(double place) const {
    const auto places = std::lround(number.distance / place);
    return number.distance > 0 ? static_cast<size_t>(std::max(places - 1, 1L)) : 0;
  }
};

// Whether there was room for the first word of the next line. Typists leave some, and no typed
// column is as narrow as many listings are.
inline bool HasRoom(const Line& line, const Line& next, double left, double right, double pitch) {
  constexpr double kSpare = 8, kNarrowest = 45;  // places
  return line.end + next.first_word + (1 + kSpare) * pitch <
         std::max(right, left + kNarrowest * pitch);
}

// Between most baselines. There are at least two.
inline int32_t UsualStep(std::span<const Line> lines) {
  std::vector<int32_t> steps;
  for (size_t i = 1; i < lines.size(); ++i) {
    steps.push_back(lines[i].baseline - lines[i - 1].baseline);
  }
  return Median(steps);
}

// Whether the lines count on from each other.
inline bool IsNext(const Line& line, const Line& above) {
  return above.number.value >= 0 && line.number.value == above.number.value + 1;
}

inline bool IsNumbered(std::span<const Line> lines, size_t line) {
  return (line > 0 && IsNext(lines[line], lines[line - 1])) ||
         (line + 1 < lines.size() && IsNext(lines[line + 1], lines[line]));
}

}  // namespace typed_lines

// For each line of a text, none of them empty. Nothing is set but where several lines are typed.
inline std::vector<TypedLine> FindTypedLines(std::span<const PlacedLine> text) {
  using typed_lines::Line;
  constexpr ptrdiff_t kFewestLines = 3;  // that tell their type
  constexpr double kLeastIndent = 1.5;   // in places
  const std::vector<Line> lines(text.begin(), text.end());
  std::vector<TypedLine> result(lines.size());
  auto free = lines.begin();  // behind the last typed lines
  for (auto first = free, end = first; first != lines.end(); first = end) {
    const double pitch = first->pitch;
    end = first + 1;
    while (first->is_typed && end != lines.end() && end->GoesOn(end[-1], pitch)) ++end;
    if (std::count_if(first, end, [](const Line& line) { return line.is_typed; }) >= kFewestLines) {
      const int32_t step = typed_lines::UsualStep({first, end});
      const auto is_right_above = [step](const Line& line, const Line& below) {
        const int32_t down = below.baseline - line.baseline;
        return down > 0 && 5 * down < 6 * step;
      };
      while (first != free && first[-1].pitch == 0 && is_right_above(first[-1], *first)) --first;
      const auto [leftmost, rightmost] = std::ranges::minmax_element(first, end, {}, &Line::start);
      const double left = leftmost->start;
      // A margin that isn't quite upright reaches the next place, too.
      const bool has_indents = rightmost->start - left >= kLeastIndent * pitch;
      const double right = std::max_element(first, end, [](const Line& a, const Line& b) {
                             return a.end < b.end;
                           })->end;
      int pairs = 0, short_lines = 0;  // of lines with another right below
      for (auto line = first; line + 1 != end; ++line) {
        if (!is_right_above(*line, line[1])) continue;
        ++pairs;
        short_lines += typed_lines::HasRoom(*line, line[1], left, right, pitch);
      }
      for (auto line = first; line != end; ++line) {
        TypedLine& typed = result[static_cast<size_t>(line - lines.begin())];
        const bool is_numbered =
            typed_lines::IsNumbered({first, end}, static_cast<size_t>(line - first));
        if (has_indents || is_numbered) {
          typed.indent = static_cast<size_t>(std::lround((line->start - left) / pitch));
        }
        if (is_numbered) typed.behind_number = line->BehindNumber(pitch);
        typed.pitch = pitch;
        typed.is_listed = 2 * short_lines > pairs;
        if (line + 1 == end) continue;
        const bool is_empty_below = 2 * (line[1].baseline - line->baseline) >= 3 * step;
        if (is_empty_below || is_right_above(*line, line[1])) typed.is_empty_below = is_empty_below;
      }
      free = end;
    }
  }
  return result;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TYPED_LINES_H_
