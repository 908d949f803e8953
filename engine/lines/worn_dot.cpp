/*
 * Estimates how much ink the dots and full stops of a zone's lines have, and judges by that
 * whether a small fragment is such a mark. LeastInkOfDots gathers samples from the lines, and
 * ZoneLinePass stores its result as dot_ink in their references, where the tests at the end read
 * it. With a dot_ink of 0 the lower bounds taken from it hold for any ink, and place and size
 * decide. Sizes are compared with fractions of the x-height, largely multiplied out so that
 * rounding doesn't shift the limits.
 */
#include "engine/lines/worn_dot.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/lines/line_measures.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// A box at most half an x-height wide passes at once. A wider one needs about one run per row, 5/4
// at most, and runs that average no more than 3/5 of the x-height: with 20 for both height and
// x-height, up to 25 runs of 12 pixels on average. An n has two runs on most rows and fails.
bool IsStem(const LetterInk& letter, int32_t x_height) {
  if (2 * letter.box.Width() <= x_height) return true;
  const bool has_one_stroke = 4 * letter.runs <= 5 * int64_t{letter.box.Height()};
  return has_one_stroke && 5 * letter.pixels <= 3 * letter.runs * x_height;
}

void AddDots(const FragmentList& marks, const LettersByColumn& letters, int32_t x_height,
             EngineVector<int32_t>& inks) {
  for (const SmartFragmentPointer& mark : marks) {
    if (2 * mark->box.Height() > x_height || !IsDotOfAny(*mark, letters, x_height)) continue;
    inks.push_back(static_cast<int32_t>(mark->pixel_count));
  }
}

// Close behind a letter and at its foot, where nothing but full stops is so small.
bool StandsAsFullStop(const Rect& mark, const Rect& letter, int32_t x_height) {
  // Boxes include their last column, so a gap of 1 means that no white is between them.
  const int32_t gap = mark.left - letter.right;
  // The arm of a T may reach over it.
  return -letter.Width() / 2 < gap && 2 * gap <= x_height &&
         std::abs(mark.bottom - letter.bottom) <= 1 && 3 * letter.Height() > 2 * x_height;
}

void AddFullStops(const LineRecord& line, EngineVector<int32_t>& inks) {
  const int32_t x_height = line.references.x_height;
  const Fragment* before = nullptr;
  for (const SmartFragmentPointer& mark : line.main) {
    // The fragment before may itself be a mark. It is then too low to pass for a letter, so of
    // three dots in a row just the first one counts.
    if (before != nullptr && 2 * mark->box.Height() <= x_height &&
        2 * mark->box.Width() <= x_height && StandsAsFullStop(mark->box, before->box, x_height)) {
      inks.push_back(static_cast<int32_t>(mark->pixel_count));
    }
    before = mark.get();
  }
}

// Dirt at the foot of a figure is no point of an amount, as the figures aren't further apart there.
void AddPoints(const LineRecord& line, EngineVector<int32_t>& inks) {
  const Fragment *before = nullptr, *point = nullptr;
  for (const SmartFragmentPointer& behind : line.main) {
    // A window of three neighbours slides along the line; before is still null for the first two
    // fragments.
    if (before != nullptr &&
        PartsFigures(point->box, point->pixel_count, before->box, behind->box, line.references)) {
      inks.push_back(static_cast<int32_t>(point->pixel_count));
    }
    before = std::exchange(point, behind.get());
  }
}

// Unlike dirt, the points of a table of amounts are many and all as large. Without those, or with
// much dirt among them, none is left.
void KeepAlike(EngineVector<int32_t>& inks, size_t fewest) {
  // Taken before anything is erased, as the last step compares what is left with it.
  const size_t all = inks.size();
  if (all >= fewest) {
    const int32_t usual = Median(EngineVector<int32_t>(inks));
    // Keeps what is within a third of the median: 17 to 33 pixels where that is 25.
    std::erase_if(inks, [usual](int32_t ink) { return 3 * std::abs(ink - usual) > usual; });
  }
  // With 24 points and 4 bits of dirt, 24 of 28 stay and are enough; with 24 bits of dirt only
  // half would stay, and the list is emptied.
  if (all < fewest || 4 * inks.size() < 3 * all) inks.clear();
}

}  // namespace

// For an x-height of 20 the stem is 15 to 25 high and the gap 3 to 10.
bool IsDotOfStem(const Rect& speck, const LetterInk& letter, int32_t x_height) {
  const Rect& stem = letter.box;
  const int32_t gap = stem.top - speck.bottom;
  return speck.left >= stem.left && speck.right <= stem.right &&
         std::abs(stem.Height() - x_height) <= x_height / 4 && 8 * gap >= x_height &&
         2 * gap <= x_height && IsStem(letter, x_height);
}

bool IsDotOfAny(const Fragment& speck, const LettersByColumn& letters, int32_t x_height) {
  // The left column is enough to look up: a stem that passes covers all columns of the speck, and
  // so this one too.
  return letters.AnyOf(speck.box.left, speck.box.left, [&](const Fragment& letter) {
    return IsDotOfStem(speck.box, {letter.box, letter.pixel_count, letter.run_count}, x_height);
  });
}

int32_t LeastInkOfDots(const ZoneLineList& lines) {
  constexpr size_t kFewestDots = 10, kFewestFullStops = 5;
  constexpr size_t kFewestPoints = 10, kManyFullStops = 20;
  constexpr double kLighterDots = 0.1;  // nearly every dot has more
  constexpr double kOtherMarks = 0.75;  // of those at a letter's foot, as dirt is lighter
  EngineVector<int32_t> dots, full_stops, points;
  for (const LineRecord& line : lines) {
    const LettersByColumn letters(line.main);
    AddDots(line.main, letters, line.references.x_height, dots);
    AddDots(line.secondary, letters, line.references.x_height, dots);
    AddFullStops(line, full_stops);
    AddPoints(line, points);
  }
  // Gives the value that the share of the inks lies below or level with, and reorders the list. Of
  // 24 inks, a share of 0.1 picks the third smallest. The list must not be empty, which the
  // callers check first.
  const auto ink_above = [](EngineVector<int32_t>& inks, double share) {
    const auto place =
        inks.begin() + static_cast<ptrdiff_t>(share * static_cast<double>(inks.size()));
    std::nth_element(inks.begin(), place, inks.end());
    return *place;
  };
  // Too few dots to go by. Points come first, since they are harder to mistake than full stops,
  // which have to be twice as many to count.
  if (dots.size() < kFewestDots) {
    KeepAlike(points, kFewestPoints);
    KeepAlike(full_stops, kManyFullStops);
    EngineVector<int32_t>& alike = points.empty() ? full_stops : points;
    // Apostrophes, and the full stops of smaller print beside the amounts, have less.
    return alike.empty() ? 0 : ink_above(alike, kLighterDots) / 2;
  }
  const int32_t least = ink_above(dots, kLighterDots);
  // Some types have smaller full stops.
  return full_stops.size() < kFewestFullStops ? least
                                              : std::min(least, ink_above(full_stops, kOtherMarks));
}

bool IsLessThanADot(const Rect& box, int64_t pixels, const LineReferences& line) {
  // The limit is three quarters: up to 18 pixels where dot_ink is 24. Without a known dot_ink
  // nothing that has ink is less.
  return 4 * pixels <= 3 * int64_t{line.dot_ink} && box.Width() <= 2 * box.Height();
}

bool IsWornFullStop(const Rect& box, int64_t pixels, const Rect& letter,
                    const LineReferences& line) {
  // Half is less than the three quarters of IsLessThanADot, so a mark between the two can meet
  // both tests.
  return 2 * pixels >= line.dot_ink && StandsAsFullStop(box, letter, line.x_height);
}

bool PartsFigures(const Rect& point, int64_t pixels, const Rect& before, const Rect& behind,
                  const LineReferences& line) {
  constexpr int64_t kLeastInk = 4;  // dust on clean pages is smaller
  const int32_t x_height = line.x_height;
  // The white columns between the figures, as if the point weren't there. For an x-height of 16
  // there must be 6 to 15 of them.
  const int32_t white = behind.left - before.right - 1;
  const auto stands_at_foot = [&point](const Rect& figure) {
    return std::abs(point.bottom - figure.bottom) <= 1;
  };
  // One foot is enough, so that a neighbour whose foot lies higher or lower doesn't hide the
  // point.
  return pixels >= kLeastInk && 4 * pixels >= line.dot_ink && 2 * point.Height() <= x_height &&
         3 * std::min(before.Height(), behind.Height()) > 2 * x_height &&
         point.left > before.right && point.right < behind.left && 3 * white > x_height &&
         white < x_height && (stands_at_foot(before) || stands_at_foot(behind));
}

bool PartsWords(const Rect& dot, int64_t pixels, const Rect& before, const Rect& behind,
                const LineReferences& line) {
  const int32_t x_height = LeastXHeight(line);
  const int32_t above_foot = std::min(before.bottom, behind.bottom) - dot.bottom;
  const int32_t white_before = dot.left - before.right, white_behind = behind.left - dot.right;
  // Lets width and height differ by a third, and a pixel's rounding: by 2 for a dot 5 high.
  const bool is_round = 3 * std::abs(dot.Width() - dot.Height()) <= dot.Height() + 1;
  return is_round && 2 * pixels >= line.dot_ink && 5 * dot.Height() <= 2 * x_height &&
         std::min(before.Height(), behind.Height()) > 2 * dot.Height() &&
         4 * above_foot > x_height && above_foot <= x_height &&
         4 * std::min(white_before, white_behind) > x_height &&
         std::max(white_before, white_behind) < 3 * x_height &&
         3 * std::abs(white_before - white_behind) <= white_before + white_behind;
}

}  // namespace dorvane
