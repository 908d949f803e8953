#include "engine/lines/typed_places.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <iterator>
#include <numbers>
#include <utility>

#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Of ordinary print a third agrees at most.
constexpr double kTypedAgreement = 0.7;

// Where letters of a line stand, from left to right.
struct Ink {
  double centre;
  int32_t width;
  bool is_low;  // no figure or capital
};
using Inks = EngineVector<Ink>;

// Marks lie anywhere in their places, and are lower than `least` of the usual height.
Inks InksOf(const LineRecord& line, int32_t height, double least = 0.5) {
  Inks inks;
  for (const SmartFragmentPointer& fragment : line.main) {
    const FragmentBox& box = fragment->box;
    if (box.Height() < least * height || box.Height() > 2 * height) continue;
    inks.push_back({(box.left + box.right + 1) / 2.0, box.Width(), 8 * box.Height() < 7 * height});
  }
  return inks;
}

using LinePointers = EngineVector<const LineRecord*>;

// Of capitals and most small letters with a stem.
int32_t LetterHeightOf(const LineRecord& line) {
  return line.references.baseline - line.references.top + 1;
}

int32_t LetterHeight(const LinePointers& lines) {
  EngineVector<int32_t> heights;
  for (const LineRecord* line : lines) heights.push_back(LetterHeightOf(*line));
  return heights.empty() ? 0 : Median(heights);
}

// Points to where in their places the letters stand, the farther the more they agree: 1 for each.
std::complex<double> SumOfPhases(const Inks& inks, double pitch) {
  std::complex<double> sum = 0;
  for (const Ink& ink : inks) {
    // Letters that touch take a place each.
    const double places = std::max(std::round(ink.width / pitch), 1.0);
    const double first = ink.centre - (places - 1) * pitch / 2;
    sum += std::polar(1.0, 2 * std::numbers::pi * first / pitch);
  }
  return sum;
}

// How well these letters of all lines agree, 1 at most; 0 when it can't be more than `least`.
double Agreement(const EngineVector<Inks>& lines, size_t letters, double pitch, double least) {
  const auto all = static_cast<double>(letters);
  double sum = 0, left = all;
  for (const Inks& inks : lines) {
    sum += std::abs(SumOfPhases(inks, pitch));
    left -= static_cast<double>(inks.size());
    if (sum + left <= least * all) return 0;
  }
  return sum / all;
}

// The pitch that letters near to one another agree on best; 0 when they hardly agree on any.
double RoughPitch(const EngineVector<Inks>& lines, int32_t height) {
  constexpr size_t kNeighbours = 3;
  constexpr double kStep = 0.01, kHardly = 0.5;
  EngineVector<double> distances(static_cast<size_t>(12 * height));  // how many, in half columns
  int pairs = 0;
  for (const Inks& inks : lines) {
    for (size_t i = 0; i < inks.size(); ++i) {
      for (size_t k = i + 1; k < std::min(i + 1 + kNeighbours, inks.size()); ++k) {
        if (std::max(inks[i].width, inks[k].width) >= height) continue;  // may touch another
        const int distance = static_cast<int>(2 * (inks[k].centre - inks[i].centre));
        if (distance < 0 || distance >= std::ssize(distances)) continue;
        ++distances[static_cast<size_t>(distance)];
        ++pairs;
      }
    }
  }
  while (!distances.empty() && distances.back() == 0) distances.pop_back();
  double best = 0, most = kHardly * pairs;
  const double end = 1.6 * height;
  for (double pitch = 0.5 * height; pitch < end;) {
    constexpr int kAtOnce = 2;  // pitches
    using Values [[gnu::vector_size(kAtOnce * sizeof(double))]] = double;
    Values pitches, step, cosine = Values{} + 1, sum = {};
    for (int i = 0; i < kAtOnce; ++i, pitch += kStep * height) {
      pitches[i] = pitch;
      step[i] = std::cos(std::numbers::pi / pitch);
    }
    // Each cosine follows from the two before.
    Values before = step;
    for (const double count : distances) {
      sum += count * cosine;
      before = std::exchange(cosine, 2 * step * cosine - before);
    }
    for (int i = 0; i < kAtOnce && pitches[i] < end; ++i) {
      if (sum[i] <= most) continue;
      most = sum[i];
      best = pitches[i];
    }
  }
  return best;
}

// How many places lie from one letter to the next, as the median of those that are within the
// range; 0 without any.
double MedianStep(const EngineVector<Inks>& lines, double pitch, double from, double to) {
  constexpr double kWidestLetter = 1.2;  // in places
  EngineVector<double> steps;
  for (const Inks& inks : lines) {
    for (size_t i = 1; i < inks.size(); ++i) {
      if (std::max(inks[i].width, inks[i - 1].width) > kWidestLetter * pitch) continue;
      const double step = (inks[i].centre - inks[i - 1].centre) / pitch;
      if (step >= from && step < to) steps.push_back(step);
    }
  }
  return steps.empty() ? 0 : Median(steps);
}

// Figures keep a pitch in nearly all types, and those of a table may agree on places, as may the
// month that stands in each row. But they stand nearer to each other than that, or their blanks and
// points take no whole place.
bool AreFiguresOfPrint(const EngineVector<Inks>& lines, double pitch) {
  constexpr double kFarthest = 1.5, kTooNear = 0.92;
  constexpr double kNearestBlank = 1.25, kFarthestBlank = 2.25, kNarrowBlank = 1.75;
  const double blank = MedianStep(lines, pitch, kNearestBlank, kFarthestBlank);
  const double step = MedianStep(lines, pitch, 0, kFarthest);
  return (step != 0 && step < kTooNear) || (blank != 0 && blank < kNarrowBlank);
}

// Their names, whose small letters fall everywhere, may be short beside many figures.
bool SmallLettersStray(const EngineVector<Inks>& lines, double pitch) {
  constexpr size_t kFew = 8;
  constexpr double kOfPrint = 0.33;
  size_t letters = 0;
  double agreement = 0;
  for (const Inks& inks : lines) {
    Inks low;
    std::ranges::copy_if(inks, std::back_inserter(low), &Ink::is_low);
    const std::complex<double> all = SumOfPhases(inks, pitch);
    agreement += (SumOfPhases(low, pitch) * std::conj(all)).real() / std::abs(all);
    letters += low.size();
  }
  return letters >= kFew && agreement < kOfPrint * static_cast<double>(letters);
}

// The pitch that most letters of all lines agree on; 0 unless it is beyond doubt.
double FindPitch(const EngineVector<Inks>& lines, int32_t height) {
  constexpr size_t kLongLine = 8, kManyLetters = 40, kEnoughLetters = 18;
  constexpr double kAgreementOfFew = 0.85;
  constexpr double kReach = 0.02, kStep = 0.0005;
  EngineVector<Inks> long_lines;  // in short ones letters agree by chance
  size_t letters = 0;
  for (const Inks& inks : lines) {
    if (inks.size() < kLongLine) continue;
    letters += inks.size();
    long_lines.push_back(inks);
  }
  if (letters < kEnoughLetters) return 0;
  const double rough = RoughPitch(long_lines, height);
  double best = 0, most = letters < kManyLetters ? kAgreementOfFew : kTypedAgreement;
  for (double pitch = rough * (1 - kReach); pitch < rough * (1 + kReach); pitch += rough * kStep) {
    const double agreement = Agreement(long_lines, letters, pitch, most);
    if (agreement <= most) continue;
    most = agreement;
    best = pitch;
  }
  const bool is_typed =
      best > 0 && !AreFiguresOfPrint(long_lines, best) && !SmallLettersStray(long_lines, best);
  return is_typed ? best : 0;
}

// Tills and labels print some lines in letters of twice the width, each in two places of the page.
// Letters that touch in pairs are as wide, but not from one end of a line to the other.
bool IsTwiceAsWide(const Inks& inks, double pitch) {
  constexpr double kWide = 1.2, kTouching = 2.8;  // in places
  constexpr size_t kFewest = 3;
  const auto count_from = [&](double places) {
    return std::ranges::count_if(inks, [=](const Ink& ink) { return ink.width > places * pitch; });
  };
  return inks.size() >= kFewest && 3 * count_from(kWide) > 2 * std::ssize(inks) &&
         4 * count_from(kTouching) < std::ssize(inks);
}

// The small print of a form stands in no places, though an answer beside it is typed.
TypedPlaces PlacesOf(const LineRecord& line, int32_t height, double page_pitch) {
  constexpr double kSmallPrint = 0.4;
  const Inks inks = InksOf(line, height, kSmallPrint);
  const double pitch = IsTwiceAsWide(inks, page_pitch) ? 2 * page_pitch : page_pitch;
  const std::complex<double> sum = SumOfPhases(inks, pitch);
  if (inks.empty() || std::abs(sum) < kTypedAgreement * static_cast<double>(inks.size())) return {};
  return {pitch, (std::arg(sum) / std::numbers::pi - 1) * pitch / 2};
}

// Tills print in several sizes, and each has a pitch of its own. Where the usual size has none, the
// few letters of another agree by chance.
void PlaceOtherSizes(const ZoneLineList& lines, bool is_typed, EngineVector<TypedPlaces>& places) {
  struct Unplaced {
    const LineRecord* line;
    TypedPlaces* places;
  };
  EngineVector<Unplaced> left;
  size_t i = 0;
  for (const LineRecord& line : lines) {
    if (places[i].IsNone() && !line.main.empty()) left.push_back({&line, &places[i]});
    ++i;
  }
  while (!left.empty()) {
    LinePointers of_all;
    for (const Unplaced& other : left) of_all.push_back(other.line);
    const int32_t height = LetterHeight(of_all);
    const auto others = std::partition(left.begin(), left.end(), [height](const Unplaced& other) {
      return 8 * std::abs(LetterHeightOf(*other.line) - height) <= std::max(height, 0);
    });
    if (others - left.begin() == std::ssize(places)) return;  // all together have no pitch
    EngineVector<Inks> inks;
    for (auto one = left.begin(); one != others; ++one) inks.push_back(InksOf(*one->line, height));
    const double pitch = FindPitch(inks, height);
    is_typed = is_typed || pitch > 0;
    if (!is_typed) return;
    for (size_t k = 0; k < inks.size() && pitch > 0; ++k) {
      *left[k].places = PlacesOf(*left[k].line, height, pitch);
    }
    left.erase(left.begin(), others);
  }
}

}  // namespace

PlaceRange TypedPlaces::Of(int32_t left, int32_t right) const {
  constexpr double kOverhang = 0.35;
  const double first = (left - start) / pitch, end = (right + 1 - start) / pitch;
  const int middle = static_cast<int>(std::floor((first + end) / 2));
  return {std::min(static_cast<int>(std::floor(first + kOverhang)), middle),
          std::max(static_cast<int>(std::ceil(end - kOverhang)), middle + 1)};
}

EngineVector<TypedPlaces> TypedPlacesOf(const ZoneLineList& lines, double& page_pitch) {
  LinePointers all;
  for (const LineRecord& line : lines) {
    if (!line.main.empty()) all.push_back(&line);
  }
  const int32_t height = LetterHeight(all);
  EngineVector<Inks> inks;
  for (const LineRecord& line : lines) inks.push_back(InksOf(line, height));
  if (const double pitch = FindPitch(inks, height); pitch > 0) page_pitch = pitch;
  EngineVector<TypedPlaces> places(lines.size());
  if (page_pitch > 0) {
    std::ranges::transform(lines, places.begin(), [&](const LineRecord& line) {
      return PlacesOf(line, height, page_pitch);
    });
  }
  PlaceOtherSizes(lines, page_pitch > 0, places);
  return places;
}

}  // namespace dorvane
