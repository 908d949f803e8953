/*
 * Cuts a zone into upright strips and finds the bands of rows in each that may be lines.
 * VoteMakeStrips measures the fragments, places the borders where little ink stands and gives each
 * strip an empty profile; VoteFindBands fills the profiles, turns them into bands and judges
 * whether the zone holds lines. They have to run in this order, with vote.rows set before, and the
 * profiles are freed at the end of the second. The strips stay sorted by their first column, which
 * StripOf relies on and SplitStrip preserves.
 */
#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <functional>
#include <utility>

#include "engine/lines/vote_steps.h"
#include "engine/runtime/histogram.h"
#include "engine/runtime/median.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// Doubtful zones get wider strips and thicker strokes: there is less to see in them.
bool IsDoubtful(const OrientationVote& vote) {
  return vote.is_noisy || vote.is_speckled;
}

// Takes two passes, because the least height that the second one goes by depends on the median
// height from the first. The masses are added to what the vote holds, so a second call would count
// them twice.
void MeasureFragments(OrientationVote& vote) {
  const int32_t x_resolution = vote.params.x_resolution;
  const int32_t y_resolution = vote.params.y_resolution;
  vote.is_speckled = ZoneTestFlags(vote.zone_id, ZoneFlag::kSpeckled);
  size_t small_count = 0;
  Histogram heights;
  HistogramResize(heights, 2 * y_resolution);
  for (const SmartFragmentPointer& fragment : vote.fragments) {
    const int32_t height = fragment->box.Height();
    // At 300 rows to the inch, a height of 11 is small (275 < 300) and 12 is not. Small fragments
    // stay out of the median height, which specks would pull down.
    if (height * 25 < y_resolution) {
      vote.small_mass += fragment->pixel_count;
      ++small_count;
    } else {
      vote.large_mass += fragment->pixel_count;
      HistogramCount(heights, height);
    }
  }
  vote.median_height = HistogramPercentile(heights, 50);
  vote.is_noisy = 3 * small_count > vote.fragments.size();
  // The median can lower the least height, but not raise it. In doubtful zones it stays as the
  // parameters have it, so that specks don't come in as text.
  if (!IsDoubtful(vote)) {
    vote.min_height = std::min(vote.median_height * 3 / 4, vote.min_height);
  }

  Histogram widths, thicknesses;
  HistogramResize(widths, 2 * x_resolution);
  HistogramResize(thicknesses, 2 * x_resolution);
  for (const SmartFragmentPointer& fragment : vote.fragments) {
    const int32_t height = fragment->box.Height();
    if (height < vote.min_height) continue;
    HistogramCount(widths, fragment->box.Width());
    // Height is the divisor below. The width of such a fragment has been counted all the same.
    if (height == 0) continue;
    const auto pixels = int64_t{fragment->pixel_count};
    // One and a half times the mean ink of a row: 120 pixels on 20 rows give 180 / 20 = 9.
    HistogramCount(thicknesses, static_cast<int32_t>((pixels + pixels / 2) / height));
  }
  vote.median_width = HistogramPercentile(widths, 50);
  vote.median_thickness = HistogramPercentile(thicknesses, 50);
}

// For each column, how many strokes stand there, in rows of the vote. `margin` columns of nothing
// lie on either side.
EngineVector<float> ColumnWeights(const OrientationVote& vote, int32_t margin) {
  const FragmentBox& box = vote.box;
  const int32_t width = box.Width();
  // One entry more than the columns and margins need, since the loop below runs up to and
  // including the right edge.
  EngineVector<float> weights(static_cast<size_t>(width + 2 * margin + 1));
  for (const SmartFragmentPointer& fragment : vote.fragments) {
    const FragmentBox& place = fragment->box;
    const RowRange rows = DeskewedRows(*fragment);
    // Leaves out empty boxes, whose height can't serve as a divisor, and fragments outside the
    // zone's box or rows.
    if (place.IsEmpty() || place.left >= box.right || place.right <= box.left ||
        rows.top >= vote.rows.bottom || rows.bottom <= vote.rows.top) {
      continue;
    }
    constexpr uint32_t kMostStrokes = 4;
    const auto height = static_cast<uint32_t>(place.Height());
    // Runs per row, rounded, and at most 4: 50 runs on 20 rows give (50 + 10) / 20 = 3. The limit
    // keeps a single busy fragment from outweighing the letters around it.
    const uint32_t strokes = std::min((fragment->run_count + height / 2) / height, kMostStrokes);
    const int32_t last = std::min(place.right - box.left, width);
    for (int32_t x = std::max(place.left - box.left, 0); x <= last; ++x) {
      weights[static_cast<size_t>(x + margin)] += static_cast<float>(strokes);
    }
  }
  return weights;
}

// The weights, each with its neighbours, which count less and less up to `reach` columns away.
IntProfile SmoothedColumns(const OrientationVote& vote, int32_t reach) {
  // A margin as wide as the reach lets the sums below read past both edges of the box without
  // leaving the array.
  const EngineVector<float> weights = ColumnWeights(vote, reach);
  const auto width = static_cast<size_t>(vote.box.Width());
  EngineVector<float> sums(width);
  for (int32_t offset = -reach; offset <= reach; ++offset) {
    // The weight falls with the square of the distance: for a reach of 4 it is 1, 9/16, 4/16, 1/16
    // and 0. The reach must be at least 1, as its square is the divisor.
    const int32_t nearness = reach - std::abs(offset);
    const float factor =
        static_cast<float>(nearness * nearness) / static_cast<float>(reach * reach);
    const float* source = &weights[static_cast<size_t>(reach + offset)];
    for (size_t x = 0; x < width; ++x) sums[x] += source[x] * factor;
  }
  constexpr float kMost = 65535;
  IntProfile columns(width);
  for (size_t x = 0; x < width; ++x) columns[x] = static_cast<int32_t>(std::min(sums[x], kMost));
  return columns;
}

// A place where one strip may end and the next begin, with the smoothed weight of that column;
// less weight makes a better border.
struct Border {
  int32_t column;  // from the left edge of the box
  int32_t weight;
};

// The emptiest column near each multiple of the strip's width; then none too close to another, and
// none too far from the next.
EngineVector<Border> FindBorders(const IntProfile& columns, int32_t strip_width,
                                 int32_t strip_count) {
  EngineVector<Border> found = {{0, 0}};
  for (int32_t strip = 1; strip < strip_count; ++strip) {
    // Each search runs from one multiple up to just before the next. The first starts a full strip
    // width in, so the border at the left edge is never too close to another and stays.
    const auto first = static_cast<size_t>(strip * strip_width);
    const size_t column = IntProfileFindPeak(
        columns, first, first + static_cast<size_t>(strip_width) - 1, PeakKind::kLeast);
    found.push_back({static_cast<int32_t>(column), columns[column]});
  }

  EngineVector<Border> borders;
  bool is_dropped = false;
  for (size_t i = 0; i < found.size(); ++i) {
    const bool is_alive = !std::exchange(is_dropped, false);
    if (is_alive && i + 1 < found.size() &&
        found[i + 1].column - found[i].column < 4 * strip_width / 5) {
      // Of two that are too close the heavier goes, or the first on a tie. For a width of 100,
      // borders at 190 with weight 5 and at 210 with weight 2 leave just 210.
      if (found[i].weight >= found[i + 1].weight) continue;
      // The next one is marked here and left out in its own turn. It doesn't compete with the one
      // behind it then, so it can't remove that as well.
      is_dropped = true;
    }
    if (is_alive) borders.push_back(found[i]);
  }

  for (size_t i = 1; i < borders.size();) {
    const int32_t before = borders[i - 1].column;
    if (borders[i].column - before <= 2 * strip_width) {
      ++i;
      continue;
    }
    // The index stays where it is, so the left half of the gap is checked again before the loop
    // goes on to the right half. For a width of 100, a gap from 0 to 210 gets a border at 105.
    const int32_t middle = (before + borders[i].column) / 2;
    borders.insert(borders.begin() + static_cast<ptrdiff_t>(i),
                   {middle, columns[static_cast<size_t>(middle)]});
  }
  return borders;
}

// Adds the fragment's weight to its rows: twice to the middle third of a letter, where there is
// most of a line.
void AddToProfile(const OrientationVote& vote, const Fragment& fragment, uint32_t weight,
                  EngineVector<uint32_t>& profile) {
  const int32_t height = fragment.box.Height();
  const int32_t first = fragment.box.top + fragment.row_offset - vote.rows.top;
  // The profile covers just vote.rows, so each fragment has to lie within them once it is
  // deskewed.
  assert(first >= 0 && first + height <= static_cast<int32_t>(profile.size()));
  // A fragment of 30 rows gets double weight on rows 10 to 19. For one no higher than half the
  // median, a third is set to the full height, which leaves no middle, so dots and dashes aren't
  // favoured.
  const int32_t third = height > vote.median_height / 2 ? height / 3 : height;
  for (int32_t row = 0; row < height; ++row) {
    const bool is_middle = row >= third && row < height - third;
    profile[static_cast<size_t>(first + row)] += is_middle ? 2 * weight : weight;
  }
}

void FillProfiles(OrientationVote& vote) {
  const LineBuildParams& params = vote.params;
  // Strokes are measured in columns and needed in rows, hence the two resolutions.
  int64_t stroke = int64_t{vote.median_thickness} * params.y_resolution / params.x_resolution;
  if (IsDoubtful(vote)) stroke *= 5;
  for (const SmartFragmentPointer& fragment : vote.fragments) {
    // At least 1, as it divides the ink below.
    const int32_t height = std::max(fragment->box.Height(), 1);
    if (height < vote.min_height || height > params.max_text_height) continue;
    const int32_t width = fragment->box.Width();

    // The ink of a row, but no more than strokes have at that width.
    const int64_t ink = (height / 2 + int64_t{fragment->pixel_count}) / height;
    // With strokes of 4 and a median height of 30, a bar 30 wide and 3 high may add 30 * 4 / 30 =
    // 4 to a row, though its ink is 30. Without the limit, rules and solid blobs would make peaks
    // that hide the text.
    const int64_t limit = width * stroke / std::max(height, std::min(width, vote.median_height));
    const auto weight = static_cast<uint32_t>(std::min(ink, limit));
    const size_t last = StripOf(vote, fragment->box.right);
    // A fragment counts with its full weight in each strip that it touches, not with the part of
    // it that lies there.
    for (size_t strip = StripOf(vote, fragment->box.left); strip <= last; ++strip) {
      AddToProfile(vote, *fragment, weight, vote.strips[strip].profile);
    }
  }
}

int32_t MedianGap(const EngineVector<ProfileBand>& bands) {
  EngineVector<int32_t> gaps;
  for (size_t i = 1; i < bands.size(); ++i) {
    // Bands that were parted at a valley have a gap of 1, since the second starts on the row
    // behind the valley.
    gaps.push_back(bands[i].rows.top - bands[i - 1].rows.bottom);
  }
  if (gaps.empty()) return -1;
  return Median(gaps);
}

struct BandSums {
  int64_t peaks = 0;
  int64_t valleys = 0;

  void Add(const EngineVector<ProfileBand>& bands) {
    for (const ProfileBand& band : bands) {
      peaks += band.peak;
      // A valley between two bands belongs to both, so each takes half of it.
      valleys += (band.start_valley + band.end_valley) / 2;
    }
  }
};

// Where lines run straight across the zone, the peaks of its strips add up, and so do the valleys.
float Coherence(const BandSums& zone, const BandSums& strips) {
  const float peaks =
      strips.peaks == 0
          ? 1.0f
          : static_cast<float>(static_cast<double>(zone.peaks) / static_cast<double>(strips.peaks));
  // A tenth of the peaks is added to both sums of valleys, so that small valleys sway the result
  // little; the 1 keeps the divisor above zero.
  const double base = 1 + static_cast<double>(zone.peaks) / 10;
  auto valleys = static_cast<float>((static_cast<double>(strips.valleys) + base) /
                                    (static_cast<double>(zone.valleys) + base));
  // With peaks of 900 in the zone and 1000 in the strips, and valleys of 100 and 10, the base is
  // 91, the valleys give 101 / 191 = 0.53 and the result is 0.9 * 0.53 = 0.48. Valleys over 0.8
  // cost nothing, nor do those over 0.75 if the peaks nearly add up.
  if (valleys > 0.8f) valleys = 1;
  return valleys > 0.75f && peaks > 0.98f ? peaks : peaks * valleys;
}

int64_t PeaksOf(const EngineVector<ProfileBand>& bands) {
  BandSums sums;
  sums.Add(bands);
  return sums.peaks;
}

// How far the lines of a strip go on further down in the next one, in rows.
struct StepDown {
  int32_t at_head = 0, at_foot = 0;
};

// The peaks that are left when two neighbouring strips become one, of those that they had.
float SharedPeaks(const VoteStrip& left, const VoteStrip& right, StepDown down) {
  EngineVector<uint32_t> both = left.profile;
  const ptrdiff_t rows = std::ssize(both);
  for (ptrdiff_t row = 0; row < rows; ++row) {
    // The shift changes evenly from head to foot: on 100 rows with -2 at the head and 4 at the
    // foot, row 50 takes row 50 - 2 + 3 = 51. Rows that fall outside the profile add nothing.
    const ptrdiff_t from = row + down.at_head + (down.at_foot - down.at_head) * row / rows;
    if (from >= 0 && from < rows) {
      both[static_cast<size_t>(row)] += right.profile[static_cast<size_t>(from)];
    }
  }
  // Both strips must have bands, or the divisor is 0; Continuity skips the pairs where one has
  // none.
  return static_cast<float>(PeaksOf(ProfileBands(both, 0))) /
         static_cast<float>(PeaksOf(left.bands) + PeaksOf(right.bands));
}

// All of them, where lines go on from strip to strip, if some rows further up or down. On a
// photographed page these may be more at its foot than at its head. Columns needn't go on in the
// next one, so what counts is the middle of all pairs.
float Continuity(const OrientationVote& vote) {
  constexpr int32_t kSteepest = 6;  // columns for a row
  EngineVector<float> pairs;
  for (size_t i = 1; i < vote.strips.size(); ++i) {
    const VoteStrip &left = vote.strips[i - 1], &right = vote.strips[i];
    if (left.bands.empty() || right.bands.empty()) continue;
    const int32_t reach = (left.last_column - left.first_column) / kSteepest;
    // A quarter of a letter's height is fine enough to meet a line, and the least step of 1 keeps
    // the loops moving when the median is 0.
    const int32_t step = std::max(vote.median_height / 4, 1);
    float most = 0;
    StepDown best;
    const auto try_step = [&](StepDown down) {
      const float shared = SharedPeaks(left, right, down);
      if (shared > most) best = down;
      most = std::max(most, shared);
    };
    for (int32_t down = -reach; down <= reach; down += step) try_step({down, down});
    // Kept aside, since try_step overwrites the best shift while the second loop still needs its
    // centre. That loop tilts around it: from 4, a change of 6 tries -2 at the head and 10 at the
    // foot.
    const int32_t middle = best.at_head;
    for (int32_t more = -reach / 2; more <= reach / 2; more += step) {
      try_step({middle - more, middle + more});
    }
    pairs.push_back(most);
  }
  // Without a pair to compare, the strips count as continuous, so the zone isn't given up for lack
  // of evidence.
  return pairs.empty() ? 1 : Median(pairs);
}

// Noise, hatching and patterns of dots have bands, too, but others in each strip.
bool HoldsNoLines(const OrientationVote& vote) {
  constexpr size_t kManyFragments = 500, kManyStrips = 6;
  constexpr float kNotStraight = 0.7f, kBroken = 0.94f;
  // Continuity builds many profiles and so comes last, after the cheap tests. It still needs the
  // strips' profiles.
  return vote.fragments.size() >= kManyFragments && vote.strips.size() >= kManyStrips &&
         vote.coherence < kNotStraight && Continuity(vote) < kBroken;
}

}  // namespace

void VoteMakeStrips(OrientationVote& vote) {
  MeasureFragments(vote);
  const int32_t x_resolution = vote.params.x_resolution;
  FragmentBox& box = vote.box;
  box = BoundingBox(vote.fragments);
  // At least a quarter of an inch, or a whole one in doubtful zones. The 1 keeps the division
  // below from failing when the medians are 0.
  int32_t strip_width = std::max({x_resolution / 4, 10 * vote.median_width, 1});
  if (IsDoubtful(vote)) strip_width = std::max(strip_width, x_resolution);

  // Strips of the same width that cover the box to the column.
  const int32_t strip_count = box.Across() / strip_width + 1;
  // Rounded up, so the box may grow a little: 1001 columns in 4 strips give 1004 / 4 = 251, and
  // the box becomes 1004 wide. The right edge must be moved before the columns are weighed, as
  // FindBorders reads up to the new one.
  strip_width = (box.Width() - 1 + strip_count) / strip_count;
  box.right = box.left + strip_count * strip_width;

  const int32_t reach = std::max(std::min(x_resolution / 8, vote.median_width), 1);
  const IntProfile columns = SmoothedColumns(vote, reach);
  const auto row_count = static_cast<size_t>(vote.rows.Height());
  vote.strips.clear();
  for (const Border& border : FindBorders(columns, strip_width, strip_count)) {
    const int32_t column = box.left + border.column;
    // Each strip first reaches to the edge of the box and is shortened when the next one starts,
    // so there is no gap between them and the last keeps the edge.
    if (!vote.strips.empty()) vote.strips.back().last_column = column - 1;
    VoteStrip& strip = vote.strips.emplace_back();
    strip.profile.resize(row_count);
    strip.first_column = column;
    strip.last_column = box.right;
  }
}

void VoteFindBands(OrientationVote& vote) {
  FillProfiles(vote);
  EngineVector<uint32_t> zone_profile(static_cast<size_t>(vote.rows.Height()));
  BandSums strip_sums;
  for (VoteStrip& strip : vote.strips) {
    // The zone's profile is the sum of those of the strips, so a fragment across two strips counts
    // twice here as well, and the peaks of both can be compared.
    std::ranges::transform(zone_profile, strip.profile, zone_profile.begin(), std::plus());
    strip.bands = ProfileBands(strip.profile, vote.rows.top);
    strip.median_gap = MedianGap(strip.bands);
    strip_sums.Add(strip.bands);
  }
  BandSums zone_sums;
  zone_sums.Add(ProfileBands(zone_profile, vote.rows.top));
  vote.coherence = Coherence(zone_sums, strip_sums);
  // Needs the coherence from the line above, and the profiles that the next line frees.
  vote.holds_no_lines = HoldsNoLines(vote);
  for (VoteStrip& strip : vote.strips) VectorFree(strip.profile);
}

// For rows 0 to 7 with 0, 4, 10, 3, 2, 5, 8, 0, the band starts at row 1 and peaks at 10. It falls
// at 3, as 6 < 10, and its valley is the 2 in row 4; the 5 is more than twice that, so the band
// ends at 4 and another runs from 5 to the end at 8.
EngineVector<ProfileBand> ProfileBands(std::span<const uint32_t> profile, int32_t first_row) {
  enum class Stage { kOutside, kRising, kFalling } stage = Stage::kOutside;
  EngineVector<ProfileBand> bands;
  ProfileBand band;
  int32_t lowest = 0;
  int32_t lowest_row = 0;
  const auto end_band = [&](int32_t row, int32_t valley) {
    band.rows.bottom = row;
    band.end_valley = valley;
    bands.push_back(band);
  };
  int32_t row = first_row;
  for (const uint32_t entry : profile) {
    const auto value = static_cast<int32_t>(entry);
    if (stage == Stage::kOutside) {
      if (value != 0) {
        band = {.rows = {row, row}, .peak = value};
        stage = Stage::kRising;
      }
    } else if (stage == Stage::kRising) {
      band.peak = std::max(band.peak, value);
      if (2 * int64_t{value} < band.peak) {
        lowest = value;
        lowest_row = row;
        stage = Stage::kFalling;
      }
    } else if (value == 0) {
      end_band(row, 0);
      stage = Stage::kOutside;
    } else if (value > 2 * int64_t{lowest}) {
      // The band ends at the valley, not at the row where the rise was noticed. The next one
      // starts right behind it, and the same value closes one and opens the other.
      end_band(lowest_row, lowest);
      band = {.rows = {lowest_row + 1, row}, .peak = value, .start_valley = lowest};
      stage = Stage::kRising;
    } else if (value < lowest) {
      lowest = value;
      lowest_row = row;
    }
    ++row;
  }
  if (stage != Stage::kOutside) end_band(row, 0);
  return bands;
}

// Finds the last strip that starts at or before the column: with strips from 0, 100 and 200,
// column 150 gives index 1. Columns right of the zone give the last strip, since the ends of
// strips aren't looked at. There must be at least one strip.
size_t StripOf(const OrientationVote& vote, int32_t column) {
  const auto after = std::ranges::upper_bound(vote.strips, column, {}, &VoteStrip::first_column);
  return after == vote.strips.begin() ? 0 : static_cast<size_t>(after - vote.strips.begin()) - 1;
}

int32_t SplitStrip(OrientationVote& vote, int32_t column) {
  const size_t index = StripOf(vote, column);
  VoteStrip& strip = vote.strips[index];
  if (column == strip.first_column) return column;
  if (column == strip.last_column) return column + 1;
  // The copy takes over bands, median gap and tracks as they are, so a caller that wants a track
  // in one half alone has to take it out of the other. Column 150 of a strip from 100 to 199 gives
  // 100 to 150 and 151 to 199, and 151 is returned.
  VoteStrip right = strip;
  right.first_column = column + 1;
  strip.last_column = column;
  // Moves the strips behind it, so references into the list and indices beyond this strip that a
  // caller holds no longer fit.
  vote.strips.insert(vote.strips.begin() + static_cast<ptrdiff_t>(index) + 1, std::move(right));
  return column + 1;
}

}  // namespace dorvane
