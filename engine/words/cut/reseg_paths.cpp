/*
 * Solves a band of the word's image row by row from the top, keeping for each column the cheapest
 * way to reach it, and then hands out paths one by one. The constructor does all the solving:
 * SolveRow reads the row above from states_, writes its own to next_states_ and notes the steps in
 * directions_. Pick takes the cheapest unused column of the last row, follows directions_ back up
 * and has MarkUsed note both ends, so the next call looks elsewhere.
 */
#include "engine/words/cut/reseg_paths.h"

#include <algorithm>
#include <array>

#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// Paid for each stroke that is entered, on top of its ink: at 10 a row straight down, 6 rows of
// ink in one piece cost 30 + 60 = 90, in two pieces 120.
constexpr int kEntersInk = 30;
constexpr int kPassesCorner = 7;

// What a step into a pixel costs when the path comes from the left, from above and from the right.
using StepCosts = std::array<int, 3>;
constexpr StepCosts kFree = {0, 0, 0};
constexpr StepCosts kClosed = {100, 100, 100};

// Letters of an italic word lean, and cuts between them do, too. What goes to the right through ink
// crosses a stroke.
const StepCosts& CostsOf(const ResegContext& context, bool leans, bool is_ink, int score) {
  static constexpr StepCosts kPaper = {4, 0, 3}, kItalicPaper = {4, 0, 1};
  static constexpr StepCosts kInk = {15, 10, 14}, kItalicInk = {25, 10, 11};
  if (score > 0) return kFree;
  if (!is_ink) return leans ? kItalicPaper : kPaper;
  if (context.is_very_light) return kClosed;
  return leans ? kItalicInk : kInk;
}

}  // namespace

CutBand MakeCutBand(const ByteMap& image, bool leans, int first_x, int last_x) {
  CutBand band{&image, leans, std::max(first_x, 0), std::min(last_x, image.width - 1), 0};
  if (band.Width() <= 0) return band;
  for (int y = image.height - 1; y >= 0 && band.rows == 0; --y) {
    const uint8_t* row = image.Row(y) + band.first_x;
    if (std::any_of(row, row + band.Width(), [](uint8_t pixel) { return pixel != 0; })) {
      band.rows = y + 1;
    }
  }
  return band;
}

int CutCostLimit(const ResegContext& context, int rows, double factor) {
  // Straight down, a row of ink costs 10. With 40 rows, a factor of 0.5 and strokes of 5, 200 is
  // capped to 115; if merged_class is below 2, a broken_class of 2 leaves 86. One entry into ink
  // comes on top, which makes 116.
  int limit = static_cast<int>(10 * rows * factor);
  if (context.stroke_width > 0) limit = std::min(limit, 23 * context.stroke_width);
  if (context.merged_class < 2) {
    if (context.broken_class == 2) limit = limit * 3 / 4;
    if (context.broken_class > 2) limit /= 2;
  }
  return kEntersInk + limit;
}

CutPaths::CutPaths(const ResegContext& context, const CutBand& band, int border, int window,
                   Scores scores)
    : context_(context), scores_(scores), band_(band) {
  const auto width = static_cast<size_t>(std::max(band.Width(), 0));
  states_.resize(width);
  marks_.resize(width);
  directions_.resize(width * static_cast<size_t>(band.rows));
  // A border of 2 or more keeps the neighbours that SolveRow reads, one column to each side,
  // inside the band.
  if (band.rows > 0) Solve(std::max(border, 2), window);
}

void CutPaths::Solve(int border, int window) {
  const int width = band_.Width();
  const uint8_t* ink = band_.image->Row(0) + band_.first_x;
  for (int column = 0; column < width; ++column) {
    const bool is_border = column < border || column >= width - border;
    const int cost = is_border ? kEntersInk * band_.rows : ink[column] != 0 ? kEntersInk : 0;
    states_[static_cast<size_t>(column)] = {cost, 0};
  }
  // SolveRow writes only the columns between the borders, so both buffers need the border costs
  // before they are swapped.
  next_states_ = states_;

  // The path goes down, so it drifts to the left in letters that lean to the right.
  const int left_limit = band_.leans ? 5 * window / 2 : window;
  // With a window of 4, upright print may drift up to 3 columns either way, leaning print up to 9
  // to the left but only 1 to the right.
  const int right_limit = band_.leans ? std::max(window / 2, 1) : window;
  // GapReward counts in pixels whatever the size of the print, so tall images get none: at a
  // y_resolution of 400, those of more than 200 rows.
  const bool is_large =
      band_.image->height > 150 && band_.image->height > CurrentPage().y_resolution / 2;
  for (int row = 1; row < band_.rows; ++row) {
    SolveRow(row, border, left_limit, right_limit, !is_large);
    std::swap(states_, next_states_);
  }
}

void CutPaths::SolveRow(int row, int border, int left_limit, int right_limit, bool rewards_gaps) {
  const int width = band_.Width();
  const uint8_t* ink = band_.image->Row(row) + band_.first_x;
  const uint8_t* above = band_.image->Row(row - 1) + band_.first_x;
  const EngineVector<int32_t>& scores = context_.profile.scores;
  int8_t* directions = directions_.data() + static_cast<size_t>(row) * static_cast<size_t>(width);
  for (int column = border; column < width - border; ++column) {
    const auto at = static_cast<size_t>(column);
    const bool is_ink = ink[column] != 0;
    const int score = scores.empty() || scores_ == Scores::kIgnored
                          ? 0
                          : scores[at + static_cast<size_t>(band_.first_x)];
    const StepCosts& steps = CostsOf(context_, band_.leans, is_ink, score);
    const auto cost_from = [&](int side) {
      int cost =
          states_[at + static_cast<size_t>(side)].cost + steps[static_cast<size_t>(side + 1)];
      if (is_ink) {
        if (above[column + side] == 0) cost += kEntersInk;
      } else if (side != 0 && above[column] != 0 && above[column + side] == 0 &&
                 ink[column + side] != 0) {
        // A diagonal step between two pixels of ink that touch at their corners enters no ink, but
        // it does cross the stroke.
        cost += kPassesCorner;
      }
      return cost;
    };
    State best = {cost_from(0), states_[at].drift};
    int8_t direction = 0;
    // A step from the side must be strictly cheaper, so ties go straight down. Drift is the start
    // column minus this one, so coming from the left lowers it.
    if (const int cost = cost_from(-1);
        cost < best.cost && 1 - states_[at - 1].drift < right_limit) {
      best = {cost, states_[at - 1].drift - 1};
      direction = -1;
    }
    if (const int cost = cost_from(1); cost < best.cost && states_[at + 1].drift + 1 < left_limit) {
      best = {cost, states_[at + 1].drift + 1};
      direction = 1;
    }
    if (!is_ink && rewards_gaps) best.cost -= GapReward(ink, column);
    next_states_[at] = best;
    directions[column] = direction;
  }
}

// A path through a narrow gap is likely to be a real cut.
int CutPaths::GapReward(const uint8_t* ink, int column) const {
  constexpr int kWide = 3;
  const auto distance = [&](int side) {
    for (int i = 1; i < kWide; ++i) {
      const int x = column + i * side;
      if (x < 0 || x >= band_.Width()) return kWide;
      if (ink[x] != 0) return i;
    }
    return kWide;
  };
  // A gap of one column gets 6 in each row. In a gap of two, the left column gets 3 and the right
  // one 4. Distances start at 1, so index 0 is never read.
  static constexpr int kRewards[kWide + 1][kWide + 1] = {// by the distances to both sides
                                                         {},
                                                         {0, 6, 3, 1},
                                                         {0, 4, 2, 1},
                                                         {0, 1, 1, 0}};
  return kRewards[distance(-1)][distance(1)];
}

bool CutPaths::Pick(int spacing, int limit) {
  if (band_.rows == 0) return false;
  int end = -1;
  for (int column = 0; column < band_.Width(); ++column) {
    const State& state = states_[static_cast<size_t>(column)];
    if (end >= 0 && state.cost > states_[static_cast<size_t>(end)].cost) continue;
    // A path that shares only its end or only its start with earlier picks still counts as new.
    const bool is_used = (marks_[static_cast<size_t>(column)] & kNearEnd) != 0 &&
                         (marks_[static_cast<size_t>(column + state.drift)] & kNearStart) != 0;
    if (!is_used) end = column;
  }
  // If the cheapest is over the limit, the other unused ones are, too. After a failure path_ and
  // cost_ still hold the last pick.
  if (end < 0 || states_[static_cast<size_t>(end)].cost > limit) return false;
  const State& state = states_[static_cast<size_t>(end)];
  cost_ = state.cost;
  MarkUsed(end, end + state.drift, spacing);

  path_.resize(static_cast<size_t>(band_.rows));
  const auto width = static_cast<size_t>(band_.Width());
  int column = end;
  for (size_t row = path_.size(); row-- > 0;) {
    path_[row] = static_cast<uint16_t>(band_.first_x + column);
    column += directions_[row * width + static_cast<size_t>(column)];
  }
  return true;
}

void CutPaths::MarkUsed(int end, int start, int spacing) {
  const int width = band_.Width();
  const auto mark = [&](int column, uint8_t marks) {
    if (column >= 0 && column < width) marks_[static_cast<size_t>(column)] |= marks;
  };
  for (int offset = -spacing; offset <= spacing; ++offset) {
    mark(end + offset, kNearEnd);
    mark(start + offset, kNearStart);
  }
  // The whole of a gap counts as one place.
  const auto is_empty = [&](int column) {
    for (int row = 0; row < band_.rows; ++row) {
      if (band_.image->Row(row)[band_.first_x + column] != 0) return false;
    }
    return true;
  };
  // Goes on from the edge of the marked range to the first column with ink; otherwise a wide gap
  // could be picked several times.
  for (int column = end - spacing; column >= 0 && is_empty(column); --column) {
    mark(column, kNearEnd | kNearStart);
  }
  for (int column = end + spacing; column < width && is_empty(column); ++column) {
    mark(column, kNearEnd | kNearStart);
  }
}

}  // namespace dorvane
