#include "pagescan/pale_rules.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "pagescan/ways.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kReach = 2;  // pixels from any part of a rule, which is one or two thick

// A row or column of pixels, with those beside it.
class PixelLine {
 public:
  PixelLine(const Ways& ways, int32_t number) : ways_(ways), number_(number) {}

  // Whether another line is there, and its ground.
  bool HasBeside(int32_t beside) const {
    const int32_t number = number_ + beside;
    return number >= kReach && number < ways_.across() - kReach;
  }
  PixelLine Beside(int32_t beside) const { return {ways_, number_ + beside}; }

  // The one across it, at that pixel.
  PixelLine Crossing(int32_t at) const { return {ways_.Crossing(), at}; }

  int32_t number() const { return number_; }
  int32_t size() const { return ways_.along(); }
  int32_t Grey(int32_t at, int32_t beside = 0) const { return ways_.Grey(at, number_ + beside); }
  void Set(int32_t at, int32_t grey) const { ways_.Set(at, number_, grey); }

 private:
  Ways ways_;
  int32_t number_;
};

// How much darker a pixel may be than its ground. Print exceeds what is pale.
constexpr int32_t kPaleRule = 90, kDarkRule = 255;

inline bool StandsOut(const PixelLine& line, int32_t at, int32_t most) {
  constexpr int32_t kLeast = 12, kWhite = 255;
  const int32_t grey = line.Grey(at);
  if (grey > kWhite - kLeast) return false;  // as most are
  const int32_t ground = std::min(line.Grey(at, -kReach), line.Grey(at, kReach));
  return ground - grey >= kLeast && ground - grey <= most;
}

// The last pixel of a rule, which others may cross.
int32_t EndOfRule(const PixelLine& line, int32_t at, int32_t step, int32_t most) {
  const int32_t crossing = 4 + kReach;
  int32_t end = at;
  for (; at >= 0 && at < line.size() && std::abs(at - end) <= crossing; at += step) {
    if (StandsOut(line, at, most)) end = at;
  }
  return end;
}

constexpr int32_t kEven = 6;  // greys that differ by no more are the same

// On a screen, a rule has the same grey all along. The edges of what was scanned have not.
bool IsEven(const PixelLine& line, int32_t first, int32_t last, int32_t grey) {
  int32_t even = 0;
  for (int32_t at = first; at <= last; ++at) even += std::abs(line.Grey(at) - grey) <= kEven;
  return 4 * even >= 3 * (last - first);
}

// The edges of dark rules are pale as well. They are no rules of their own, and no ground.
bool IsPartOfDarker(const PixelLine& line, int32_t at, int32_t most) {
  const int32_t grey = line.Grey(at);
  for (const int32_t side : {-1, 1}) {
    const int32_t beyond = side * (kReach + 1);
    if (line.HasBeside(side) && line.Grey(at, beyond) - grey > most) return true;
  }
  for (int32_t beside = 1 - kReach; beside < kReach; ++beside) {
    if (line.Grey(at, beside) < grey - kEven) return true;
  }
  return false;
}

// Whether it goes on in a row beside its own, as a rule that slopes does. Without some of its
// pieces, the others would no longer be known as one.
bool Slopes(const PixelLine& line, int32_t end, int32_t step) {
  constexpr int32_t kBeyond = 4, kPixels = 32;  // along it
  const int32_t first = end + step * kBeyond, last = first + step * kPixels;
  if (std::min(first, last) < 0 || std::max(first, last) >= line.size()) return false;
  return std::ranges::any_of(std::array{-2, -1, 1, 2}, [=](int32_t side) {
    if (!line.HasBeside(side)) return false;
    int32_t pixels = 0;
    for (int32_t at = first; at != last; at += step) {
      pixels += StandsOut(line.Beside(side), at, kDarkRule);
    }
    return 2 * pixels >= kPixels;
  });
}

// What is thicker would lose its middle alone.
bool IsThick(const PixelLine& line, int32_t at) {
  return std::abs(line.Grey(at, -1) - line.Grey(at)) <= kEven &&
         std::abs(line.Grey(at, 1) - line.Grey(at)) <= kEven;
}

// The same is true of one that a lens has blurred.
bool IsBlurred(const PixelLine& line, int32_t first, int32_t last) {
  int32_t blurred = 0;
  for (int32_t at = first; at <= last; ++at) {
    const int32_t ground = std::min(line.Grey(at, -kReach), line.Grey(at, kReach));
    const int32_t lighter = std::max(line.Grey(at, -1), line.Grey(at, 1));
    blurred += 3 * (ground - lighter) > ground - line.Grey(at);
  }
  return 2 * blurred > last - first;
}

// Where a rule hardly slopes, its pixels are the same for long, but those that it covers in part
// change. They would stay.
bool HasEvenEdges(const PixelLine& line, int32_t at, int32_t first, int32_t last) {
  constexpr int32_t kLeast = 12;  // greys
  const int32_t ground = std::min(line.Grey(at, -kReach), line.Grey(at, kReach));
  return std::ranges::all_of(std::array{-1, 1}, [&](int32_t side) {
    const int32_t grey = line.Grey(at, side);
    return ground - grey < kLeast || IsEven(line.Beside(side), first, last, grey);
  });
}

constexpr int32_t kPrint = 40;  // greys darker than the rule; letters may end on it

// It gets the grey of what lies beside it, to one side.
void ClearRule(const PixelLine& line, int32_t first, int32_t last, int32_t grey, int32_t beside) {
  for (int32_t i = first; i <= last; ++i) {
    if (grey - line.Grey(i) <= kPrint) line.Set(i, line.Grey(i, beside));
  }
}

// A frame around a word has sides that are no longer than letters. They stand at the ends of a
// rule.
void RemoveShortSides(const PixelLine& rule, int32_t first, int32_t last, int32_t grey) {
  constexpr int32_t kShortest = 10;
  for (const int32_t beyond : {-kReach, -1, 1, kReach}) {
    const int32_t end = beyond < 0 ? first + beyond : last + beyond;
    if (end < kReach || end >= rule.size() - kReach) continue;
    const PixelLine side = rule.Crossing(end);
    for (const int32_t step : {-1, 1}) {
      const int32_t from = rule.number() + step * kReach;
      if (from < 0 || from >= side.size() || std::abs(side.Grey(from) - grey) > kEven) continue;
      const int32_t to = EndOfRule(side, from, step, kPaleRule);
      const int32_t top = std::min(from, to), foot = std::max(from, to);
      if (foot - top < kShortest || !IsEven(side, top, foot, grey)) continue;
      ClearRule(side, std::max(top - kReach, 0), std::min(foot + kReach, side.size() - 1), grey,
                beyond < 0 ? -kReach : kReach);
    }
  }
}

// False when no rule is there that is longer than any letter.
bool RemoveRule(const PixelLine& line, int32_t at, int32_t most) {
  const int32_t shortest = 30 * kReach;
  if (!StandsOut(line, at, most) || IsThick(line, at) || IsPartOfDarker(line, at, most)) {
    return false;
  }
  const int32_t first = EndOfRule(line, at, -1, most), last = EndOfRule(line, at, 1, most);
  const int32_t grey = line.Grey(at);
  if (last - first < shortest || !IsEven(line, first, last, grey)) return false;
  if (IsBlurred(line, first, last) || !HasEvenEdges(line, at, first, last)) return false;
  if (Slopes(line, first, -1) || Slopes(line, last, 1)) return false;
  ClearRule(line, first, last, grey, -kReach);
  if (most == kPaleRule) RemoveShortSides(line, first, last, grey);
  return true;
}

// Frames around cells look carved: their pale sides stand close to the dark ones of the next cells.
// Left alone, those look like brackets. True when there were any.
bool RemoveDarkSides(const PixelLine& pale, int32_t at) {
  bool is_carved = false;
  for (int32_t gap = kReach; gap <= 2 * kReach; ++gap) {
    for (const int32_t beside : {-gap, gap}) {
      is_carved |= pale.HasBeside(beside) && RemoveRule(pale.Beside(beside), at, kDarkRule);
    }
  }
  return is_carved;
}

}  // namespace

void RemovePaleRules(Pix* grey) {
  constexpr int32_t kStep = 24;
  bool has_frames = false;
  for (const bool is_row : {true, false}) {
    const Ways ways(grey, is_row);
    for (int32_t i = kReach; i < ways.across() - kReach; ++i) {
      const PixelLine line(ways, i);
      for (int32_t at = 0; at < line.size(); at += kStep) {
        if (!RemoveRule(line, at, kPaleRule)) continue;
        // The bars of a code on a label have pale edges, too, but only upright ones.
        if (is_row || has_frames) has_frames |= RemoveDarkSides(line, at);
      }
    }
  }
}

}  // namespace dorvane
