/*
 * Marks the columns where the outline of touching letters has a notch, so that the steps of
 * CutPaths into them are free. ScoreColumns has MeasureColumns fill in the top, bottom and ink
 * count of the image's columns when the context has no scores yet, and then looks for sharp turns
 * in them within the band. KeepPeaks thins out what it finds, the margins are cleared, and the
 * rest stays in the context's profile for later paths.
 */
#include "engine/words/cut/reseg_profiles.h"

#include <algorithm>

namespace dorvane {
namespace {

constexpr int kReach = 3;  // of a curvature, to both sides

// The mean of a column and its neighbours, as far as they have ink.
EngineVector<int32_t> Smooth(const EngineVector<int32_t>& profile) {
  // The means go to a copy, so that they are taken from measured values and not from smoothed
  // ones.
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
    if (std::any_of(at - kReach, at + kReach + 1, [](int32_t value) { return value < 0; })) {
      continue;
    }
    const int before = at[0] - at[-kReach];
    const int after = at[kReach] - at[0];
    if ((before > 0 && after > 0) || (before < 0 && after < 0)) continue;
    // As y grows downwards, a notch from above with tops of 10, 16 and 10 gives -6 - 6 = -12, and
    // one from below with bottoms of 30, 24 and 30 gives 12.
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

}  // namespace

void ScoreColumns(ResegContext& context, const CutBand& band, const Letter& letter) {
  ColumnProfile& profile = context.profile;
  if (profile.scores.empty()) MeasureColumns(context);
  // Italic columns keep the zeros from MeasureColumns, so scores exist but draw no path.
  if (context.is_italic) return;
  int32_t* scores = profile.scores.data() + band.first_x;
  const int width = band.Width();
  const int stroke = context.stroke_width;
  const int height = context.HasLines() ? context.XHeight() + 1 : 0;  // 0: not known

  const EngineVector<int32_t> tops = Curvature(profile.top, band);
  const EngineVector<int32_t> bottoms = Curvature(profile.bottom, band);
  const EngineVector<int32_t> counts = Curvature(profile.count, band);
  for (int i = 0; i < width; ++i) {
    const auto x = static_cast<size_t>(band.first_x + i);
    if (profile.top[x] < 0) continue;
    const int top = -tops[x], bottom = bottoms[x], count = counts[x];
    if (top > 0 && bottom > 0 && count > 0) {
      scores[i] = top + bottom + count;
    } else if (height > 0 && 10 * top > 8 * height && 10 * count > 2 * height) {
      // A notch from above alone has to be deep: at a height of 20, top must be at least 17 and
      // count at least 5.
      scores[i] = top + count;
    }
  }
  KeepPeaks(scores, width);
  // At a height of 20 and strokes of 5, 40 isn't below 35, so 12 columns are cleared at each end;
  // at a height of 16 it's 7. With strokes measured, an unknown height takes the narrow margin.
  const int margin = 2 * height < 7 * stroke ? 3 * stroke / 2 : 5 * stroke / 2;
  for (int i = 0; i < std::min(margin, width); ++i) scores[i] = scores[width - 1 - i] = 0;
  // A letter taller than it is wide gets no scores, and the band loses those that earlier calls
  // left in it.
  if (letter.box.Height() > letter.box.Width()) {
    std::replace_if(
        scores, scores + width, [](int32_t score) { return score > 0; }, 0);
  }
}

}  // namespace dorvane
