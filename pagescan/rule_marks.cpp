/*
 * Tells dotted and dashed rules from letters by the marks of the pixels along one line. Dashes
 * looks for starts at even distances and answers where they run and how far apart they are.
 * AreFineDots measures no distances, but asks that hardly any gap is wide and that letters are
 * few.
 */
#include "pagescan/rule_marks.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

#include "engine/runtime/median.h"

namespace dorvane {

std::optional<DashRow> Dashes(const std::vector<RuleMark>& marks) {
  constexpr size_t kFew = 4, kFewestLengths = 8;
  constexpr float kUneven = 1.5f;        // pixels, for a few
  constexpr float kCellsDiffer = 0.05f;  // for one of the distance
  constexpr float kFewestEven = 0.69f;   // for one of all; small letters have fewer
  constexpr ptrdiff_t kFarthest = 4;     // from one to the next, in their own lengths
  const auto ink = std::ranges::count(marks, RuleMark::kInk);
  if (kFarthest * ink < ink + std::ranges::count(marks, RuleMark::kGap)) return std::nullopt;
  std::vector<float> starts;  // of the dashes since a letter
  std::vector<DashRow> few;
  for (size_t at = 1; at < marks.size(); ++at) {
    if (marks[at] == RuleMark::kLetter) starts.clear();
    if (marks[at] != RuleMark::kInk || marks[at - 1] != RuleMark::kGap) continue;
    starts.push_back(static_cast<float>(at));
    if (starts.size() <= kFew) continue;
    // Five starts give four distances, and their mean is the period. A letter begins the count
    // anew, so a run without one needs twelve dashes for eight stretches.
    const float first = *(starts.end() - 1 - kFew), last = starts.back();
    few.push_back({first, last, (last - first) / kFew});
  }
  if (few.size() < kFewestLengths) return std::nullopt;
  const auto all = static_cast<float>(few.size());
  std::vector<float> periods;
  for (const DashRow& stretch : few) periods.push_back(stretch.period);
  const float usual = Median(std::move(periods));
  // Up to a period of 7.5 pixels the limit is 0.375, and beyond that a twentieth of the period.
  const float most = std::max(kUneven / kFew, kCellsDiffer * usual);
  std::erase_if(few,
                [=](const DashRow& stretch) { return std::abs(stretch.period - usual) > most; });
  const auto even = static_cast<float>(few.size());
  // Each even stretch stands for one period, and together they must fill over half the line: 13 of
  // them for 200 marks at a period of 8.
  if (even <= kFewestEven * all || 2 * even * usual <= static_cast<float>(marks.size())) {
    return std::nullopt;
  }
  return DashRow{few.front().first, few.back().last, usual};
}

bool AreFineDots(const std::vector<RuleMark>& marks) {
  constexpr int32_t kWidest = 2;  // pixels
  int32_t gap = 0, in_wide_gaps = 0;
  for (const RuleMark mark : marks) {
    gap = mark == RuleMark::kGap ? gap + 1 : 0;
    // Only pixels beyond the second count: a gap of 5 adds 3.
    in_wide_gaps += gap > kWidest;
  }
  // Of 400 marks, 3 such pixels pass and 4 don't. Without marks the answer is false.
  return 100 * in_wide_gaps < std::ssize(marks) &&
         3 * std::ranges::count(marks, RuleMark::kLetter) < std::ssize(marks);
}

}  // namespace dorvane
