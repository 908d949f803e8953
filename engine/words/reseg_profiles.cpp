/*
 * Scores the columns of a word's image as places for a cut and marks those where none belongs. The
 * first call of ScoreColumns measures the whole word into context.profile and later calls reuse
 * that, so they don't notice a change to the image. Each call then handles one band: dips score,
 * the best of each run stays, and round parts are excluded last. ForbidCut marks the columns
 * around a given cut in the same scores.
 */
#include "engine/words/reseg_profiles.h"

#include <algorithm>

#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

constexpr int kReach = 3;  // of a curvature, to both sides

struct Curvatures {
  EngineVector<int32_t> top;  // above 0 where the ink dips
  EngineVector<int32_t> bottom;
  EngineVector<int32_t> count;
};

// The mean of a column and its neighbours, as far as they have ink.
EngineVector<int32_t> Smooth(const EngineVector<int32_t>& profile) {
  // Means come from the untouched profile, so that one doesn't feed the next. A sharp edge
  // softens: tops of 0, 0, 30, 30 become 0, 10, 20, 30.
  EngineVector<int32_t> smooth = profile;
  for (size_t x = 0; x < profile.size(); ++x) {
    if (profile[x] < 0) continue;
    int sum = 0;
    int count = 0;
    for (size_t i = x > 0 ? x - 1 : 0; i <= std::min(x + 1, profile.size() - 1); ++i) {
      if (profile[i] < 0) continue;
      sum += profile[i];
      ++count;
    }
    smooth[x] = sum / count;
  }
  return smooth;
}

void MeasureColumns(ResegContext& context) {
  ColumnProfile& profile = context.profile;
  const ByteMap& image = context.image;
  const auto width = static_cast<size_t>(image.width);
  // -1 stands for a column without ink, since row 0 is a valid top.
  profile.top.assign(width, -1);
  profile.bottom.assign(width, -1);
  profile.count.assign(width, -1);
  profile.scores.assign(width, 0);
  for (int y = 0; y < image.height; ++y) {
    const uint8_t* row = image.Row(y);
    for (size_t x = 0; x < width; ++x) {
      if (row[x] == 0) continue;
      if (profile.top[x] < 0) profile.top[x] = y;
      profile.bottom[x] = y;
      profile.count[x] = std::max(profile.count[x], 0) + 1;
    }
  }
  for (EngineVector<int32_t>* values : {&profile.top, &profile.bottom, &profile.count}) {
    *values = Smooth(*values);
  }
}

// Second differences, where the profile turns.
EngineVector<int32_t> Curvature(const EngineVector<int32_t>& profile, const CutBand& band) {
  EngineVector<int32_t> result(profile.size());
  const int last = std::min(band.last_x, static_cast<int>(profile.size()) - 1 - kReach);
  for (int x = std::max(band.first_x, kReach); x <= last; ++x) {
    const int32_t* at = profile.data() + x;
    // A column without ink within reach leaves the result at 0.
    if (std::any_of(at - kReach, at + kReach + 1, [](int32_t value) { return value < 0; })) {
      continue;
    }
    const int before = at[0] - at[-kReach];
    const int after = at[kReach] - at[0];
    // A slope that keeps its direction doesn't turn. Tops of 10, 14 and 10, kReach columns apart,
    // give 4 and -4, so -8.
    if ((before > 0 && after > 0) || (before < 0 && after < 0)) continue;
    result[static_cast<size_t>(x)] = after - before;
  }
  return result;
}

// Of neighbouring columns with a score only the best one keeps it.
void KeepPeaks(int32_t* scores, int width) {
  for (int x = 0; x < width;) {
    if (scores[x] <= 0) {
      ++x;
      continue;
    }
    int end = x;
    while (end < width && scores[end] > 0) ++end;
    const int32_t* best = std::max_element(scores + x, scores + end);
    for (; x < end; ++x) {
      if (scores + x != best) scores[x] = 0;
    }
  }
}

// The round parts of letters are no places for a cut, unless the ink's height steps there.
void ExcludeRounds(ResegContext& context, const CutBand& band, const Curvatures& curvatures) {
  const ColumnProfile& profile = context.profile;
  const int rows = context.image.height;
  const int step = context.HasLines() ? (context.XHeight() + 1) / 2 : rows / 4;
  const int low_step = std::min(step, rows / 6);
  const bool sees_low_steps = context.HasLines() && !PageIsCoarse();
  const int cap_limit = context.bands.x.max - context.word.box.top;

  const int width = band.Width();
  EngineVector<uint8_t> is_round(static_cast<size_t>(width));
  for (int i = 0; i < width; ++i) {
    const auto x = static_cast<size_t>(band.first_x + i);
    is_round[static_cast<size_t>(i)] =
        curvatures.top[x] < 0 || curvatures.bottom[x] < 0 || curvatures.count[x] < 0;
  }
  const auto clear_run = [&](int i, int direction) {
    // Frees the whole round run that touches the step, up to the first column that isn't round.
    for (; i >= 0 && i < width && is_round[static_cast<size_t>(i)] != 0; i += direction) {
      is_round[static_cast<size_t>(i)] = 0;
    }
  };
  for (int i = 0; i + 1 < width; ++i) {
    const auto x = static_cast<size_t>(band.first_x + i);
    const int top = profile.top[x];
    const int next_top = profile.top[x + 1];
    if (top < 0 || next_top < 0) continue;
    const int top_before = x > 0 && profile.top[x - 1] >= 0 ? profile.top[x - 1] : top;
    // Rows count downwards, so only a top that drops to the right is a step. Smoothing spreads an
    // edge, which is why the low kind compares columns two apart.
    const bool steps = next_top - top > step ||
                       (sees_low_steps && top < cap_limit && next_top - top_before > low_step);
    if (!steps) continue;
    clear_run(i, -1);
    clear_run(i + 1, 1);
  }
  for (int i = 0; i < width; ++i) {
    if (is_round[static_cast<size_t>(i)] != 0) {
      context.profile.scores[static_cast<size_t>(band.first_x + i)] = ColumnProfile::kExcluded;
    }
  }
}

}  // namespace

void ScoreColumns(ResegContext& context, const CutBand& band, const Letter& letter) {
  ColumnProfile& profile = context.profile;
  if (profile.scores.empty()) MeasureColumns(context);
  if (context.is_italic) return;
  int32_t* scores = profile.scores.data() + band.first_x;
  const int width = band.Width();
  const int stroke = context.stroke_width;
  const int height = context.HasLines() ? context.XHeight() + 1 : 0;  // 0: not known
  // Too narrow for two letters: at height 30, 19 columns are excluded and 20 are not.
  if (height > 0 && 2 * height > 3 * width) {
    std::fill_n(scores, width, ColumnProfile::kExcluded);
    return;
  }

  Curvatures curvatures = {Curvature(profile.top, band), Curvature(profile.bottom, band),
                           Curvature(profile.count, band)};
  for (int i = 0; i < width; ++i) {
    const auto x = static_cast<size_t>(band.first_x + i);
    if (profile.top[x] < 0) continue;
    // A dip in the upper edge comes out negative and is turned round here; ExcludeRounds relies on
    // this sign.
    const int top = curvatures.top[x] = -curvatures.top[x];
    const int bottom = curvatures.bottom[x];
    const int count = curvatures.count[x];
    // Notched from both sides, with less ink between: tops of 10, 14, 10 and bottoms of 30, 26, 30
    // give 8 + 8 + 16 = 32.
    if (top > 0 && bottom > 0 && count > 0) {
      scores[i] = top + bottom + count;
    } else if (height > 0 && 10 * top > 8 * height && 10 * count > 2 * height) {
      // A deep dip from above is enough by itself: at height 30, top must exceed 24 and count 6.
      scores[i] = top + count;
    }
  }
  KeepPeaks(scores, width);
  // Keeps cuts away from the band's ends. With a stroke of 4 the margin is 6 columns at height 12
  // and 10 at height 20; an unknown height takes the narrower one.
  const int margin = 2 * height < 7 * stroke ? 3 * stroke / 2 : 5 * stroke / 2;
  for (int i = 0; i < std::min(margin, width); ++i) scores[i] = scores[width - 1 - i] = 0;
  // A letter taller than wide gets no peaks, but its round parts are still marked.
  if (letter.box.Height() > letter.box.Width()) {
    std::replace_if(
        scores, scores + width, [](int32_t score) { return score > 0; }, 0);
  }
  // Comes after the peaks because it overwrites them. A column where all three curvatures are
  // above 0 is never round, so only dips from above alone can be lost.
  if (!context.is_italic) ExcludeRounds(context, band, curvatures);
}

void ForbidCut(ResegContext& context, const ResegCut& cut) {
  EngineVector<int32_t>& scores = context.profile.scores;
  if (scores.empty() || cut.path.empty()) return;
  const auto [left, right] = std::minmax_element(cut.path.begin(), cut.path.end());
  // One more column on each side, within the image: a path through columns 12 to 15 forbids 11 to
  // 16.
  const size_t first = *left > 0 ? *left - 1u : 0;
  const size_t last = std::min<size_t>(*right + 1u, scores.size() - 1);
  std::fill(scores.begin() + static_cast<ptrdiff_t>(first),
            scores.begin() + static_cast<ptrdiff_t>(last) + 1, int32_t{ColumnProfile::kForbidden});
}

}  // namespace dorvane
