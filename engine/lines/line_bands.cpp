#include "engine/lines/line_bands.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace dorvane {
namespace {

// The lines of a zone by the rows that they reach over: each fragment of a long page meets only a
// few of them.
class LinesByRow {
 public:
  struct Place {
    LineRecord* line;
    int32_t top, bottom;  // of the highest line from here on, and of the lowest up to here
  };

  template <typename RowsOf>
  LinesByRow(ZoneLineList& lines, RowsOf rows_of) {
    for (LineRecord& line : lines) {
      const RowRange rows = rows_of(line);
      places_.push_back({&line, rows.top, rows.bottom});
    }
    for (size_t i = 1; i < places_.size(); ++i) {
      places_[i].bottom = std::max(places_[i].bottom, places_[i - 1].bottom);
    }
    for (size_t i = places_.size(); i-- > 1;) {
      places_[i - 1].top = std::min(places_[i - 1].top, places_[i].top);
    }
  }

  // All lines that reach into the rows, in their order, and perhaps some others.
  std::span<Place> Near(RowRange rows) {
    const auto first = std::ranges::lower_bound(places_, rows.top, {}, &Place::bottom);
    return {first, std::ranges::upper_bound(places_, rows.bottom, {}, &Place::top)};
  }

  // Tells that the line now reaches over these, too.
  void Grow(Place& place, RowRange rows) {
    for (Place& other : std::span(&place, places_.data() + places_.size())) {
      if (other.bottom >= rows.bottom) break;
      other.bottom = rows.bottom;
    }
    for (Place* other = &place; other->top > rows.top; --other) {
      other->top = rows.top;
      if (other == places_.data()) break;
    }
  }

 private:
  EngineVector<Place> places_;
};

}  // namespace

BandSearch::BandSearch(LineBuilder& builder, FragmentList& source, RowRange rows,
                       ZoneLineList& lines)
    : params_(builder.params),
      source_(source),
      lines_(lines),
      profile_(builder.profile),
      first_(rows.top),
      end_(rows.bottom + 1) {}

template <typename Filter>
bool BandSearch::BuildProfile(Filter belongs) {
  std::fill(profile_.begin() + first_, profile_.begin() + end_, 0);
  for (const SmartFragmentPointer& fragment : source_) {
    const int32_t height = fragment->box.Height();
    if (height < params_.min_text_height || height > params_.max_text_height) continue;
    const RowRange rows = DeskewedRows(*fragment);
    if (!belongs(rows)) continue;
    const int32_t width = fragment->box.Width();
    for (int32_t row = rows.top; row <= rows.bottom; ++row) At(row) += width;
  }
  int64_t sum = 0;
  for (int32_t row = first_; row < end_; ++row) sum += At(row);
  if (sum == 0) return false;
  // Where little stands on much paper, any ink still stands out.
  mean_ = std::max(static_cast<int32_t>(sum / (end_ - first_)), 1);
  return true;
}

// Text of the usual size stands out against the mean of the profile. What is left, a short last
// line or a small caption, only has to stand out against nothing.
bool BandSearch::FindLines() {
  if (!BuildProfile([](RowRange) { return true; })) return false;
  FindBands(mean_, Order::kAppend);
  ClearBands();
  FindBands(params_.min_text_height, Order::kByTop);
  if (KeepLoneLetters()) FindBands(mean_, Order::kByTop);
  JoinCutLines();
  return !lines_.empty();
}

// Large letters may stand out only in the rows of the small text beside them, and the rings of a
// "%" or the raised figures of a price leave a valley there. Then most of what stands in one of the
// two bands stands in both.
void BandSearch::JoinCutLines() {
  struct Ink {
    RowRange band;
    int32_t width = 0, reaching = 0;
  };
  EngineVector<Ink> bands;
  for (const LineRecord& line : lines_) bands.push_back({line.band});
  for (const SmartFragmentPointer& fragment : source_) {
    const RowRange rows = DeskewedRows(*fragment);
    const int32_t width = fragment->box.Width();
    const bool may_be_rule = rows.Height() > 5 * width;
    if (rows.Height() < params_.min_text_height || may_be_rule) continue;
    const auto upper = std::ranges::lower_bound(bands, rows.top, {},
                                                [](const Ink& ink) { return ink.band.bottom; });
    if (upper == bands.end() || upper->band.top > rows.bottom) continue;
    upper->width += width;
    const auto lower = std::next(upper);
    if (lower == bands.end()) continue;
    const int32_t half = lower->band.Height() / 2;
    const int32_t from_bottom = rows.bottom - lower->band.bottom;
    if (std::abs(from_bottom) <= half) upper->reaching += width;
  }
  auto line = lines_.begin();
  for (auto ink = bands.begin(); ink != bands.end(); ++ink) {
    const auto upper = line++;
    if (ink->reaching == 0) continue;
    const int32_t in_upper = ink->width, in_lower = ink->reaching + std::next(ink)->width;
    if (3 * ink->reaching <= 2 * std::min(in_upper, in_lower)) continue;
    line->band.top = upper->band.top;
    lines_.erase(upper);
  }
}

int32_t BandSearch::HighestBand() const {
  int32_t highest = 0;
  for (const LineRecord& line : lines_) highest = std::max(highest, line.band.Height());
  return highest;
}

// Leaves in the profile only what stands beside no band, however narrow: an I or a 1 can be a line.
// What is higher than every line is a rule rather than a letter.
bool BandSearch::KeepLoneLetters() {
  const int32_t highest = HighestBand();
  LinesByRow lines(lines_, [](const LineRecord& line) { return line.band; });
  return BuildProfile([&](RowRange rows) {
    return rows.Height() <= highest &&
           std::ranges::none_of(lines.Near(rows), [&](const LinesByRow::Place& place) {
             const RowRange band = place.line->band;
             return band.top <= rows.bottom && rows.top <= band.bottom;
           });
  });
}

// A band goes from the valley above the rows that reach the threshold to the valley below them.
void BandSearch::FindBands(int32_t threshold, Order order) {
  const int32_t least_height = params_.min_text_height;
  int32_t previous_bottom = first_;
  int32_t row = first_;
  while (true) {
    while (row < end_ && At(row) < threshold) ++row;
    row = std::min(row, end_ - 1);
    const int32_t top = FindTop(row, previous_bottom, threshold);
    if (top >= end_ - least_height) break;
    while (row < end_ && At(row) >= threshold) ++row;
    const int32_t bottom = FindBottom(row, threshold);
    if (bottom - top >= least_height) AddLine({top, bottom}, order);
    if (bottom >= end_ - std::max(least_height, 1)) break;
    previous_bottom = bottom;
    row = bottom + 1;
  }
  DropDuplicates();
}

// The two walks differ in how soon a slope counts as the next line's.
int32_t BandSearch::FindTop(int32_t start, int32_t first, int32_t threshold) {
  int32_t top = start;
  for (int32_t row = start - 1; row >= first; --row) {
    const int32_t lowest = At(top);
    if (At(row) < lowest) {
      top = row;
    } else if (row < start - params_.min_text_height &&
               (lowest <= threshold / 2 || At(row) - lowest >= threshold / 4)) {
      break;
    }
  }
  return top;
}

int32_t BandSearch::FindBottom(int32_t start, int32_t threshold) {
  int32_t bottom = start;
  for (int32_t row = start + 1; row < end_; ++row) {
    const int32_t lowest = At(bottom);
    if (At(row) < lowest) {
      bottom = row;
    } else if (row > start + params_.min_text_height &&
               (lowest < threshold / 2 || At(row) - lowest > threshold / 4)) {
      break;
    }
  }
  return bottom;
}

void BandSearch::AddLine(RowRange band, Order order) {
  auto place = lines_.end();
  if (order == Order::kByTop) {
    place = std::ranges::find_if(
        lines_, [&band](const LineRecord& line) { return line.band.top >= band.top; });
  }
  lines_.emplace(place)->band = band;
}

void BandSearch::DropDuplicates() {
  for (auto line = lines_.begin(); line != lines_.end();) {
    const auto next = std::next(line);
    if (next != lines_.end() &&
        std::abs(next->band.top - line->band.top) <= params_.min_text_height) {
      lines_.erase(line);
    }
    line = next;
  }
}

// Takes the bands that have become lines out of the profile, down to the last row of the valleys
// around them, so that a second search finds what else there is.
void BandSearch::ClearBands() {
  const int32_t rise = params_.min_text_height;
  int32_t previous_bottom = 0;
  for (const LineRecord& line : lines_) {
    int32_t top = line.band.top;
    for (int32_t row = top - 1; row >= previous_bottom; --row) {
      if (At(row) <= At(top)) {
        top = row;
      } else if (At(row) - At(top) >= rise) {
        break;
      }
    }
    int32_t bottom = line.band.bottom;
    for (int32_t row = bottom + 1; row < end_; ++row) {
      if (At(row) <= At(bottom)) {
        bottom = row;
      } else if (At(row) - At(bottom) >= rise) {
        break;
      }
    }
    std::fill(profile_.begin() + top, profile_.begin() + bottom + 1, 0);
    previous_bottom = bottom;
  }
}

void BandSearch::AssignFragments() {
  for (auto line = lines_.begin(); line != lines_.end(); ++line) {
    const RowRange band = line->band;
    const int32_t half = band.Down() / 2;
    const auto next = std::next(line);
    const int32_t highest =
        line == lines_.begin() ? 0 : (std::prev(line)->band.bottom + band.top) / 2;
    const int32_t lowest = next == lines_.end() ? end_ - 1 : (next->band.top + band.bottom) / 2;
    line->claim = {std::max(band.top - half, highest), std::min(band.bottom + half, lowest)};
  }
  ClaimLettersBesideStars();
  AssignToLines(source_, params_.min_text_height, lines_);
}

// The stars of "************1234" have more ink than the figures, and their rows alone become the
// band. What reaches out of it and stands beside no other is still of that line.
void BandSearch::ClaimLettersBesideStars() {
  const int32_t highest = HighestBand();
  LinesByRow lines(lines_, [](const LineRecord& line) {
    return RowRange{std::min(line.band.top, line.claim.top),
                    std::max(line.band.bottom, line.claim.bottom)};
  });
  for (const SmartFragmentPointer& fragment : source_) {
    const RowRange rows = DeskewedRows(*fragment);
    if (rows.Height() < params_.min_text_height || rows.Height() > highest) continue;
    const auto claims = [&rows](const LinesByRow::Place& place) {
      return RangeMostlyCovered(place.line->claim, rows);
    };
    const auto stands_beside = [&rows](const LinesByRow::Place& place) {
      return RangeOverlapLength(place.line->band, rows) > 0;
    };
    const std::span<LinesByRow::Place> near = lines.Near(rows);
    if (std::ranges::any_of(near, claims) || std::ranges::count_if(near, stands_beside) != 1) {
      continue;
    }
    const auto beside = std::ranges::find_if(near, stands_beside);
    RowRange& claim = beside->line->claim;
    claim = {std::min(claim.top, rows.top), std::max(claim.bottom, rows.bottom)};
    lines.Grow(*beside, claim);
  }
}

void AssignToLines(FragmentList& fragments, int32_t least_height, ZoneLineList& lines) {
  LinesByRow by_row(lines, [](const LineRecord& line) { return line.claim; });
  for (auto fragment = fragments.begin(); fragment != fragments.end();) {
    const auto current = fragment++;
    if ((*current)->box.Height() < least_height) continue;
    const RowRange rows = DeskewedRows(**current);
    for (const auto& [line, top, bottom] : by_row.Near(rows)) {
      if (line->claim.bottom < rows.top) continue;
      if (line->claim.top > rows.bottom) break;
      if (!RangeMostlyCovered(line->claim, rows)) continue;
      line->main.splice(line->main.end(), fragments, current);
      break;
    }
  }
  for (LineRecord& line : lines) FragmentListSortByLeft(line.main);
}

}  // namespace dorvane
