/*
 * Rates the finished lines by how well their fragments sit on the rows that the line's references
 * give. Each fragment gets a misfit from 0 to 1, which is summed per line both as letters and as
 * ink; irregular lines are then marked down. The shares of letters and ink that fit make up the
 * ratio, and the lead of one kind of letter over the other the confidence.
 */
#include "engine/lines/vote_score.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/lines/line_measures.h"

namespace dorvane {
namespace {

struct ReferenceRows {
  // Rows count downwards, so the mean line is above the baseline: a baseline of 100 and an
  // x-height of 20 give 80, and 110 for half_below.
  explicit ReferenceRows(const LineReferences& references)
      : top(references.top),
        mean_line(references.baseline - references.x_height),
        baseline(references.baseline),
        half_below(references.baseline + references.x_height / 2),
        bottom(references.bottom) {}

  int32_t top, mean_line, baseline;
  int32_t half_below;  // half a letter below the baseline
  int32_t bottom;
};

int32_t CostBetween(const FragmentBox& box, int32_t top, int32_t bottom) {
  return std::abs(box.top - top) + std::abs(box.bottom - bottom);
}

// A mark lies on one of the rows, and never fits as well as a letter.
float MarkMisfit(const FragmentBox& box, const ReferenceRows& rows, float x_height) {
  int32_t cost = CostBetween(box, rows.top, rows.top);
  for (const int32_t row : {rows.baseline, rows.half_below, rows.mean_line, rows.bottom}) {
    cost = std::min(cost, CostBetween(box, row, row));
  }
  // The clamp keeps marks near the middle whatever their cost: for an x-height of 20, a cost of 4
  // gives 0.2 and is raised to 0.5, one of 30 gives 1.5 and is lowered to 0.6.
  return std::clamp(static_cast<float>(cost) / x_height, 0.5f, 0.6f);
}

// A letter reaches from one row to another.
float LetterMisfit(const FragmentBox& box, const ReferenceRows& rows, float x_height,
                   bool is_narrow) {
  struct Fit {
    int32_t cost;
    float least;
  };
  // The second number is the least misfit of that form, so just a letter between mean line and
  // baseline can reach 0. With rows at 70, 80, 100 and 106, a box from 71 to 100 costs 9, 1, 15
  // and 7; the second wins with 1 / 20 = 0.05, raised to 0.1.
  std::array<Fit, 4> fits = {{{CostBetween(box, rows.mean_line, rows.baseline), 0},
                              {CostBetween(box, rows.top, rows.baseline), 0.1f},
                              {CostBetween(box, rows.mean_line, rows.bottom), 0.1f},
                              {CostBetween(box, rows.top, rows.bottom), 0.2f}}};
  // A narrow fragment of full height is a bracket or a bar.
  const auto end = fits.end();
  auto best = std::ranges::min_element(fits, {}, &Fit::cost);
  if (is_narrow && best == end - 1)
    best = std::min_element(fits.begin(), end - 1, [](Fit a, Fit b) { return a.cost < b.cost; });
  return std::max(std::min(static_cast<float>(best->cost) / x_height, 1.0f), best->least);
}

// 0 for a letter in its place, 1 for anything that is no letter.
float Misfit(const Fragment& fragment, const ReferenceRows& rows, int32_t x_height,
             const LineBuildParams& params) {
  const FragmentBox& box = fragment.box;
  const int32_t width = box.Width();
  const int32_t height = box.Height();
  const int32_t x_resolution = params.x_resolution;
  const int32_t y_resolution = params.y_resolution;
  // Whole x-heights beyond two: for an x-height of 20, a height of 59 gives 0 and 60 gives 1,
  // which alone makes a full misfit.
  const int32_t too_tall = height > 2 * x_height ? (height - 2 * x_height) / x_height : 0;
  const auto size = static_cast<float>(x_height);
  const float aspect = std::max(static_cast<float>(int64_t{width} * y_resolution) /
                                    static_cast<float>(int64_t{x_height} * x_resolution),
                                1.0f);
  const auto runs = static_cast<float>(fragment.run_count);
  const float most_runs = aspect * 4 * static_cast<float>(height);
  // Jumps to more than a half as soon as the limit is passed: 100 runs where 80 are allowed give
  // 100 / 160 = 0.625.
  const float busy = runs > most_runs ? runs / (2 * most_runs) : 0;
  const bool is_narrow = 2 * int64_t{width} * y_resolution < 3 * int64_t{height} * x_resolution;
  const float place = 3 * height < x_height ? MarkMisfit(box, rows, size)
                                            : LetterMisfit(box, rows, size, is_narrow);
  return std::min(busy + static_cast<float>(too_tall) + place, 1.0f);
}

// The test for 0 also keeps 0 / 0 out when nothing was counted.
float Share(float part, float rest) {
  return part == 0 ? 0 : part / (part + rest);
}

}  // namespace

VoteScore OrientationVoteScore(OrientationVote& vote) {
  float fit = 0, misfit = 0;  // in letters
  float text_ink = 0;
  auto other_ink = static_cast<float>(TotalPixels(vote.fragments));
  for (LineRecord& line : vote.lines) {
    line.zone_id = 0;
    LineComputeReferences(line);
    const int32_t x_height = line.references.x_height;
    // Misfits are divided by the x-height. A line without one counts neither as fit nor as misfit.
    if (x_height == 0) continue;

    const ReferenceRows rows(line.references);
    float line_fit = 0, line_misfit = 0, fit_ink = 0, misfit_ink = 0;
    for (const SmartFragmentPointer& fragment : line.main) {
      if (fragment->box.IsEmpty()) continue;
      const float part = Misfit(*fragment, rows, x_height, vote.params);
      const auto ink = static_cast<float>(fragment->pixel_count);
      line_fit += 1 - part;
      line_misfit += part;
      fit_ink += (1 - part) * ink;
      misfit_ink += part * ink;
    }
    // Where a third of a line fits badly, the rest of it counts less, down to nothing.
    const float regularity =
        std::clamp((line_fit - 2 * line_misfit) / (line_misfit + 2.0f), 0.0f, 1.0f);
    // A line with a fit of 10 and a misfit of 4 has a regularity of 2 / 6. Its letters count fully
    // as fit, and two thirds of them again as misfit, while its ink is shared out between the two
    // sums.
    fit += line_fit;
    misfit += (1 - regularity) * line_fit + line_misfit;
    text_ink += fit_ink * regularity;
    other_ink += fit_ink * (1 - regularity) + misfit_ink;
  }
  const auto [fewer, more] = std::minmax({fit, misfit});
  // The 5 holds back the confidence of few letters: 20 against 5 give 15 / 30 = 0.5, but 4 against
  // 1 just 3 / 10.
  VoteScore score = {.ratio = (Share(fit, misfit) + Share(text_ink, other_ink)) * 0.5f,
                     .confidence = (more - fewer) / (more + 5.0f + fewer)};
  // Ink can pull the ratio to the other side of a half than the letters are on; such a
  // contradiction says nothing.
  if ((score.ratio > 0.5f) != (fit > misfit)) score.confidence = 0;
  return score;
}

}  // namespace dorvane
