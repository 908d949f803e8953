/*
 * Looks up and joins the rows that a line takes at sampled columns, and finds the row to cut
 * between two lines. A column without a sample borrows the rows of a near one. Joining moves the
 * fragments over but copies the samples, and leaves it to the caller to set absorbed_into, which
 * LiveTrack follows.
 */
#include "engine/lines/line_track.h"

#include <algorithm>
#include <iterator>

#include "engine/fragments/fragment_shape.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

void TakeFragments(LineTrack& track, LineTrack& other) {
  FragmentList& fragments = track.fragments.Change();
  fragments.splice(fragments.end(), other.fragments.Change());
  track.peak_sum += other.peak_sum;
}

}  // namespace

RowRange TrackRowsAt(const LineTrack& track, int32_t column) {
  const LineTrack::Samples& samples = track.samples;
  if (samples.empty()) return kNoRows;
  // The first sample beyond the column. One at the column itself is thus `before`, at distance 0,
  // and wins.
  const auto after = samples.upper_bound(column);
  if (after == samples.begin()) return after->second;
  const auto before = std::prev(after);
  if (after == samples.end() || column - before->first < after->first - column) {
    return before->second;
  }
  return after->second;
}

RowRange TrackRowsOver(const LineTrack& track, int32_t first, int32_t end) {
  const LineTrack::Samples& samples = track.samples;
  if (samples.empty()) return kNoRows;
  auto sample = samples.upper_bound(first);
  if (sample != samples.begin()) --sample;
  // With samples at 0, 100, 200 and 300, the columns 120 to 210 take those from 100 to 300: the
  // first sample at or beyond the end still counts.
  RowRange rows = sample->second;
  while (sample->first < end && ++sample != samples.end()) rows = RangeUnion(rows, sample->second);
  return rows;
}

LineTrack& LiveTrack(LineTrack& track) {
  LineTrack* live = &track;
  while (live->absorbed_into != nullptr) live = live->absorbed_into;
  return *live;
}

void LineTrackMerge(LineTrack& track, LineTrack& other) {
  TakeFragments(track, other);
  // Inserting into a map skips columns that it already has, so the track's own rows stand.
  track.samples.insert(other.samples.begin(), other.samples.end());
}

void LineTrackAbsorb(LineTrack& track, LineTrack& other) {
  TakeFragments(track, other);
  if (track.samples.empty()) {
    track.samples = other.samples;
    return;
  }
  const int32_t first = track.samples.begin()->first;
  const int32_t last = track.samples.rbegin()->first;
  // Lookups must see the old samples only. With own ones at 0 and 100 and others at 40 and 60,
  // column 60 takes the rows at 100; if 40 were already in, it would be nearer.
  LineTrack::Samples merged = track.samples;
  for (const auto& [column, rows] : other.samples) {
    const bool is_inside = column >= first && column <= last;
    merged[column] = is_inside ? RangeUnion(rows, TrackRowsAt(track, column)) : rows;
  }
  track.samples.swap(merged);
}

IntProfile FragmentRowProfile(const FragmentList& fragments, const FragmentBox& box) {
  IntProfile profile(static_cast<size_t>(box.Height()));
  for (const SmartFragmentPointer& fragment : fragments) {
    const RunShape& shape = FragmentGetShape(*fragment);
    for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
      // The box must take in all rows of the fragments after their offsets, or the index leaves
      // the profile.
      int32_t& ink = profile[static_cast<size_t>(y + fragment->row_offset - box.top)];
      for (const ShapeRun& run : shape.Row(y)) ink += run.Length();
    }
  }
  return profile;
}

int32_t ProfileMedian(const IntProfile& profile) {
  if (profile.empty()) return 0;
  return Median(IntProfile(profile));
}

bool FindCutRow(const IntProfile& profile, int32_t first_row, RowRange upper, RowRange lower,
                ProfileRow& cut) {
  const int32_t from = upper.bottom - upper.Height() / 4;
  const int32_t to = lower.top + lower.Height() / 4;
  // When the lines overlap deeply, `from` lies below `to`, so the two are put in order before they
  // become indices.
  const int32_t top = std::max(std::min(from, to) - first_row, 0);
  const int32_t bottom =
      std::min(std::max(from, to) - first_row, static_cast<int32_t>(profile.size()) - 1);
  if (top > bottom) return false;
  const size_t row = IntProfileFindPeak(profile, static_cast<size_t>(top),
                                        static_cast<size_t>(bottom), PeakKind::kLeast);
  cut = {first_row + static_cast<int32_t>(row), profile[row]};
  return true;
}

}  // namespace dorvane
