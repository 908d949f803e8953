#include "engine/lines/line_course.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <span>
#include <utility>

#include "engine/runtime/median.h"
#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

using Letters = std::span<const FragmentBox>;

// How far the course moves each letter down, `most` at most.
IP_WIDE_LOOPS void FindShifts(Letters letters, const LevelShift& course, int32_t most,
                              int32_t* shifts) {
  const LevelShift level = course;
  for (size_t i = 0; i < letters.size(); ++i) {
    const int32_t shift = level.At(letters[i].MiddleX());
    shifts[i] = std::max(std::min(shift, most), -most);
  }
}

// How sharply the rows of letters stand apart once a course is made level: the sum of the squares
// of a row profile. Only boxes count, so a probe costs two steps for each letter and one for each
// row.
class RowSharpness {
 public:
  explicit RowSharpness(const FragmentBox& box) : box_(box) {
    const double steepest = std::tan(0.20944);  // 12 degrees
    margin_ = static_cast<int32_t>(steepest * box.Across());
    steps_.resize(static_cast<size_t>(box.Down() + 3 + 2 * margin_));
  }

  double Of(Letters letters, const LevelShift& course) {
    shifts_.resize(std::max(shifts_.size(), letters.size()));
    FindShifts(letters, course, margin_, shifts_.data());
    size_t first = steps_.size(), last = 0;
    const int32_t* next_shift = shifts_.data();
    for (const FragmentBox& letter : letters) {
      const int32_t shift = margin_ - box_.top + *next_shift++;
      const auto top = static_cast<size_t>(shift + letter.top);
      const auto below = static_cast<size_t>(shift + letter.bottom + 1);
      ++steps_[top];
      --steps_[below];
      first = std::min(first, top);
      last = std::max(last, below);
    }
    int64_t sum = 0;
    int64_t count = 0;
    for (size_t row = first; row <= last; ++row) {
      count += std::exchange(steps_[row], 0);
      sum += count * count;
    }
    return static_cast<double>(sum);
  }

 private:
  const FragmentBox box_;
  int32_t margin_;  // how far a course may move a letter, up or down
  EngineVector<int32_t> steps_;
  EngineVector<int32_t> shifts_;  // of the letters in work
};

// Dust is lower than any letter, and needs no finer steps.
int32_t LetterHeight(Letters letters) {
  constexpr int32_t kLowestLetter = 6;
  EngineVector<int32_t> heights;
  for (const FragmentBox& letter : letters) heights.push_back(letter.Height());
  return std::max(Median(heights), kLowestLetter);
}

constexpr double kSteepestSkew = 7.0;  // nobody scans a page like that

double DegreesOf(double tangent) {
  return std::atan(tangent) * 180.0 / std::numbers::pi;
}

struct ScoredAngle {
  double angle;
  double score;
};

class CourseSearch {
 public:
  explicit CourseSearch(const FragmentVector& fragments)
      : letters_(BoxesFromLeft(fragments)),
        box_(BoundingBox(fragments)),
        column_(letters_[letters_.size() / 2].MiddleX()),
        sharpness_(box_) {}

  LevelShift Find() {
    constexpr size_t kFewestForBends = 150;
    constexpr double kSharperWhenBent = 1.1;
    const LevelShift straight = Straight(SkewAngle());
    if (letters_.size() < kFewestForBends || RunsLevel(straight)) return straight;
    const LevelShift bent = FindBentCourse();
    if (std::abs(bent.slope) > TangentOf(kSteepestSkew)) return straight;
    // An address may stand at the right below a letterhead: bent lines would run through both, but
    // neither would be level itself.
    const bool is_bent =
        sharpness_.Of(letters_, bent) > kSharperWhenBent * sharpness_.Of(letters_, straight) &&
        SharpnessOfQuarters(bent) > SharpnessOfQuarters(straight);
    return is_bent ? bent : straight;
  }

 private:
  // No page of text has as many letters as noise has fragments. Of those, some tell as much.
  static EngineVector<FragmentBox> BoxesFromLeft(const FragmentVector& fragments) {
    constexpr size_t kEnough = 50'000;
    const size_t step = fragments.size() / kEnough + 1;
    EngineVector<FragmentBox> boxes;
    for (size_t i = 0; i < fragments.size(); i += step) boxes.push_back(fragments[i]->box);
    std::ranges::sort(boxes, {}, &FragmentBox::MiddleX);
    return boxes;
  }

  LevelShift Straight(double angle) const { return {TangentOf(angle), 0, 0, column_}; }
  ScoredAngle Probe(double angle) { return {angle, sharpness_.Of(letters_, Straight(angle))}; }

  // The best angle between -12 and 12 degrees, by golden section.
  ScoredAngle FindBestAngle(double tolerance) {
    const double root = std::sqrt(5.0);
    const double shorter = (3.0 - root) / 2.0;
    const double longer = (root - 1.0) / 2.0;
    double low = -12.0, high = 12.0;
    ScoredAngle left = Probe(low + (high - low) * shorter);
    ScoredAngle right = Probe(low + (high - low) * longer);
    while (high - low > tolerance) {
      if (left.score > right.score) {
        high = right.angle;
        right = left;
        left = Probe(low + (high - low) * shorter);
      } else {
        low = left.angle;
        left = right;
        right = Probe(low + (high - low) * longer);
      }
    }
    return left.score > right.score ? left : right;
  }

  // In degrees; 0 when the letters don't tell.
  double SkewAngle() {
    constexpr size_t kFewestLetters = 50;
    constexpr size_t kFewestForSteepText = 150;
    const int32_t width = box_.Across();
    if (letters_.size() < kFewestLetters || width == 0 || box_.top == box_.bottom) return 0;

    const double tolerance = DegreesOf(2.0 / width);
    ScoredAngle best = FindBestAngle(tolerance);
    if (std::abs(best.angle) < tolerance || std::abs(best.angle) > kSteepestSkew) best.angle = 0;
    if (!(best.score > Probe(0).score)) best.angle = 0;

    // The search may have climbed the wrong hill; most pages lie nearly straight.
    if (std::abs(best.angle) > 0.5) {
      double angle = -0.5;
      for (int i = 0; i < 10; ++i, angle += 0.1) {
        const ScoredAngle near = Probe(angle);
        if (near.score > best.score) best = near;
      }
    }
    best = SharperHill(best);
    if (best.angle > 2.0 && letters_.size() < kFewestForSteepText) return 0;
    return best.angle;
  }

  // They soon tell which angles are worth a look at all.
  EngineVector<FragmentBox> SomeLetters() const {
    constexpr size_t kEnough = 400;
    EngineVector<FragmentBox> some;
    for (size_t i = 0; i < letters_.size(); i += letters_.size() / kEnough + 1) {
      some.push_back(letters_[i]);
    }
    return some;
  }

  // Names with figures far to their right also look level when each name stands beside the figures
  // of the next row. But then neither names nor figures are level themselves.
  ScoredAngle SharperHill(ScoredAngle best) {
    constexpr double kClearlySharper = 1.02, kNearlyAsSharp = 0.8;
    constexpr double kSteepest = 3.0;  // few scans of tables are steeper
    const double step = DegreesOf(letter_height_ / 8.0 / Reach(letters_));
    double quarters = SharpnessOfQuarters(Straight(best.angle));
    const EngineVector<FragmentBox> some = SomeLetters();
    const double least = kNearlyAsSharp * sharpness_.Of(some, Straight(best.angle));
    for (double angle = -kSteepest; angle <= kSteepest; angle += step) {
      if (sharpness_.Of(some, Straight(angle)) < least) continue;  // as nearly all are
      const ScoredAngle other = Probe(angle);
      if (other.score <= kClearlySharper * best.score) continue;
      const double sharpness = SharpnessOfQuarters(Straight(angle));
      if (sharpness <= quarters) continue;
      best = other;
      quarters = sharpness;
    }
    return best;
  }

  // By how much the rows of some letters differ from one another.
  double Contrast(Letters letters, const LevelShift& course) {
    double ink = 0;
    for (const FragmentBox& letter : letters) ink += letter.Height();
    return std::sqrt(std::max(sharpness_.Of(letters, course) - ink * ink / box_.Height(), 0.0));
  }

  template <typename Measure>
  static double SumOfQuarters(Letters letters, Measure measure) {
    constexpr size_t kQuarters = 4;
    double sum = 0;
    for (size_t i = 0; i < kQuarters; ++i) {
      const size_t first = letters.size() * i / kQuarters;
      const size_t end = letters.size() * (i + 1) / kQuarters;
      sum += measure(letters.subspan(first, end - first));
    }
    return sum;
  }

  double SharpnessOfQuarters(const LevelShift& course) {
    return SumOfQuarters(letters_, [&](Letters quarter) { return sharpness_.Of(quarter, course); });
  }

  // Where lines run level, each quarter of their letters has its rows where all others have them,
  // and then the contrasts add up.
  bool RunsLevel(const LevelShift& course) {
    constexpr double kAlike = 0.9;
    const double sum =
        SumOfQuarters(letters_, [&](Letters quarter) { return Contrast(quarter, course); });
    return Contrast(letters_, course) > kAlike * sum;
  }

  // In the middle a bend is hardly more than a slope. From there the search reaches out further and
  // further, so that the course is always nearly right where it goes on.
  LevelShift FindBentCourse() {
    constexpr size_t kMiddlePart = 4;
    size_t count = letters_.size() / kMiddlePart;
    LevelShift course = FindSlope(Middle(count));
    while (true) {
      Improve(course, Middle(count));
      if (count == letters_.size()) return course;
      count = std::min(count + count / 5, letters_.size());
    }
  }

  Letters Middle(size_t count) const {
    return Letters(letters_).subspan((letters_.size() - count) / 2, count);
  }

  // How far the letters reach from the column where nothing moves.
  double Reach(Letters letters) const {
    const int32_t left = letters.front().MiddleX(), right = letters.back().MiddleX();
    return std::max({column_ - left, right - column_, 1});
  }

  LevelShift FindSlope(Letters letters) {
    const double steepest = TangentOf(kSteepestSkew);
    const double step = letter_height_ / 8.0 / Reach(letters);
    LevelShift best = Straight(0);
    double best_sharpness = 0;
    for (double slope = -steepest; slope <= steepest; slope += step) {
      const LevelShift course = {slope, 0, 0, column_};
      const double sharpness = sharpness_.Of(letters, course);
      if (sharpness <= best_sharpness) continue;
      best = course;
      best_sharpness = sharpness;
    }
    return best;
  }

  // Moves the ends of the lines up and down, by smaller and smaller steps, while that helps.
  void Improve(LevelShift& course, Letters letters) {
    const double reach = Reach(letters);
    double best_sharpness = sharpness_.Of(letters, course);
    const auto try_step = [&](double LevelShift::*term, double step) {
      LevelShift next = course;
      next.*term += step;
      const double sharpness = sharpness_.Of(letters, next);
      if (sharpness <= best_sharpness) return false;
      course = next;
      best_sharpness = sharpness;
      return true;
    };
    for (const double part_of_letter : {4, 8, 16}) {
      const double slope = letter_height_ / part_of_letter / reach;
      const double bend = slope / reach, twist = bend / reach;
      bool is_better = true;
      while (is_better) {
        is_better = false;
        for (const double sign : {1, -1}) {
          is_better |= try_step(&LevelShift::slope, sign * slope);
          is_better |= try_step(&LevelShift::bend, sign * bend);
          is_better |= try_step(&LevelShift::twist, sign * twist);
        }
      }
    }
  }

  const EngineVector<FragmentBox> letters_;  // from left to right
  const FragmentBox box_;
  const int32_t column_;  // in the middle of the letters
  const int32_t letter_height_ = LetterHeight(letters_);
  RowSharpness sharpness_;
};

}  // namespace

double TangentOf(double degrees) {
  return std::tan(degrees * std::numbers::pi / 180.0);
}

LevelShift CourseOfFragments(const FragmentVector& fragments) {
  return fragments.empty() ? LevelShift{} : CourseSearch(fragments).Find();
}

RowRange DeskewFragments(FragmentList& fragments, const LevelShift& course) {
  if (fragments.empty()) return {};
  int32_t highest = 0;
  for (SmartFragmentPointer& fragment : fragments) {
    fragment->row_offset = course.At(fragment->box.MiddleX());
    highest = std::min(highest, fragment->row_offset);
  }
  for (SmartFragmentPointer& fragment : fragments) fragment->row_offset += 1 - highest;
  return DeskewedRows(fragments);
}

}  // namespace dorvane
