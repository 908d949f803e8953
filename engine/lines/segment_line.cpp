#include "engine/lines/segment_line.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "engine/lines/blob_shape.h"
#include "engine/lines/fragment_tracker.h"
#include "engine/lines/ink_extents.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/rule_segments.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// The blob as seen from both sides of the stroke: where its ink begins and ends at each step along
// it. "Along" are the columns of a horizontal stroke, "across" its rows; vertical ones the other
// way round.
struct Profile {
  EngineVector<InkExtent> extents;
  int32_t along = 0;   // where it starts on the page
  int32_t across = 0;  // the side of the box that it was taken from

  int32_t size() const { return static_cast<int32_t>(extents.size()); }
  const InkExtent& operator[](int32_t i) const { return extents[static_cast<size_t>(i)]; }

  // The ends are worn; the line is sought between them.
  int32_t begin() const { return size() >> 4; }
  int32_t end() const { return size() - (size() >> 4); }
};

// A line of ink is one edge of the stroke.
enum class Edge { kFar, kNear };  // the bottom or right one, the top or left one
int32_t EdgeOf(const InkExtent& extent, Edge edge) {
  return edge == Edge::kFar ? extent.last : extent.first;
}

int32_t ThicknessOf(const InkExtent& extent) {
  return extent.last - extent.first;
}
bool IsNearly(int32_t thickness, int32_t expected, int32_t tolerance = 1) {
  return std::abs(thickness - expected) <= tolerance;
}

// --- Whether there is a stroke ---

struct LineFit {
  int32_t intercept = 0;
  int32_t slope = 256;  // in 1/256 pixel a step

  int32_t At(int32_t i) const { return intercept + slope * i / 256; }
};

// The straight line nearest to one edge, from a few dozen samples.
LineFit ProfileLineFit(const Profile& profile, Edge edge) {
  const int32_t n = profile.size();
  const int32_t step = n < 40 ? 1 : (n + 20) / 40;
  int64_t sum_i = 0, sum_d = 0, sum_ii = 0, sum_di = 0, count = 0;
  for (int32_t i = profile.begin(); i < profile.end(); i += step) {
    if (!profile[i].HasInk()) continue;
    const int64_t d = EdgeOf(profile[i], edge) - profile.across;
    sum_i += i;
    sum_d += d;
    sum_ii += int64_t{i} * i;
    sum_di += d * i;
    ++count;
  }
  if (count == 0) return {};
  const int64_t numerator = count * sum_di - sum_i * sum_d;
  const int64_t denominator = count * sum_ii - sum_i * sum_i;
  const int64_t slope = denominator != 0 ? 256 * numerator / denominator : 0;
  const int64_t offset = (sum_d + count / 2 - (slope * sum_i + 128) / 256) / count;
  return {profile.across + static_cast<int32_t>(offset), static_cast<int32_t>(slope)};
}

// The thickness that most of the profile between the letters has. None when letters cover too much
// of it, or when the far edge jumps.
std::optional<int32_t> ProfileThicknessMode(const Profile& profile) {
  constexpr int32_t kThicknesses = 100;
  std::array<int32_t, kThicknesses> counts{};
  for (const InkExtent& extent : profile.extents) {
    const int32_t thickness = ThicknessOf(extent);
    if (thickness >= 0 && thickness < kThicknesses) ++counts[static_cast<size_t>(thickness)];
  }
  const int32_t n = profile.size();
  int32_t thinner = 0;
  size_t mode = 1;
  for (;; ++mode) {
    if (mode == kThicknesses - 1) return std::nullopt;
    const int32_t before = counts[mode - 1], here = counts[mode], after = counts[mode + 1];
    if ((mode == 1 || here >= before) && here > after && before + here + after >= n / 12) break;
    thinner += before;
    if (thinner > n / 8) return std::nullopt;
  }
  const auto thickness = static_cast<int32_t>(mode);
  const InkExtent* previous = nullptr;
  for (int32_t i = profile.begin(); i < profile.end(); ++i) {
    const InkExtent& extent = profile[i];
    if (!IsNearly(ThicknessOf(extent), thickness)) continue;
    if (previous != nullptr && previous->last - extent.last > thickness + 1) return std::nullopt;
    previous = &extent;
  }
  return thickness;
}

// The thickness of the stroke that has this edge, if the edge is straight and nearly level.
std::optional<int32_t> FindStroke(const Profile& profile, Edge edge, int32_t tolerance) {
  constexpr int32_t kSteepest = 48;
  const LineFit fit = ProfileLineFit(profile, edge);
  if (std::abs(fit.slope) > kSteepest) return std::nullopt;
  int32_t outliers = 0;
  for (int32_t i = profile.begin(); i < profile.end(); ++i) {
    const int32_t distance = EdgeOf(profile[i], edge) - fit.At(i);
    if (!profile[i].HasInk() || std::abs(distance) > tolerance) ++outliers;
  }
  if (outliers > profile.size() >> 2) return std::nullopt;
  return ProfileThicknessMode(profile);
}

// --- Cutting it out ---

struct Stroke {
  const Profile& profile;
  int32_t thickness;
  bool is_vertical;
};

RuleSegment RuleSegmentFromProfile(const Stroke& stroke) {
  const Profile& profile = stroke.profile;
  const auto is_regular = [&stroke](const InkExtent& extent) {
    return ThicknessOf(extent) >= 1 && IsNearly(ThicknessOf(extent), stroke.thickness, 2);
  };
  const auto middle = [](const InkExtent& extent) { return (extent.first + extent.last) / 2; };
  const auto& extents = profile.extents;
  const int32_t start = middle(*std::find_if(extents.begin(), extents.end(), is_regular));
  const int32_t end = middle(*std::find_if(extents.rbegin(), extents.rend(), is_regular));
  const int32_t last = profile.along + profile.size() - 1;
  RuleSegment segment{profile.along, start, last, end, stroke.thickness, stroke.is_vertical};
  if (stroke.is_vertical) {
    std::swap(segment.x0, segment.y0);
    std::swap(segment.x1, segment.y1);
  }
  return segment;
}

// Where the stroke runs behind the letters that touch it: at each step as at the nearest one that
// shows it alone.
EngineVector<InkExtent> BandOf(const Stroke& stroke) {
  const Profile& profile = stroke.profile;
  const int32_t n = profile.size();
  const auto is_regular = [&](int32_t i) {
    return i < n && IsNearly(ThicknessOf(profile[i]), stroke.thickness);
  };
  int32_t nearest = 0;
  while (!is_regular(nearest)) ++nearest;
  EngineVector<InkExtent> band(profile.extents.size());
  for (int32_t i = 0; i < n; ++i) {
    if (nearest < i) {
      const int32_t ahead = 2 * i - nearest - 1;
      if (is_regular(ahead)) {
        nearest = ahead;
      } else if (is_regular(ahead + 1)) {
        nearest = ahead + 1;
      }
    }
    band[static_cast<size_t>(i)] = profile[nearest];
  }
  return band;
}

// A descender that passes through an underline, and the columns that it takes there.
struct Crossing {
  int32_t first;  // of its run just below the underline
  int32_t last;
  int32_t row_above;
  EngineVector<InkExtent> columns = {};
};

int32_t MiddleOf(const Span& span) {
  return (span.first + span.last) / 2;
}

// Its columns lie where the runs just above and just below the underline overlap, or between the
// two when they miss each other by little.
void AddCrossingColumns(const Blob& blob, Crossing& crossing) {
  constexpr int32_t kWidestMiss = 2;
  const auto row = std::ranges::equal_range(blob.spans, crossing.row_above, {}, &Span::row);
  for (const Span& above : row) {
    const int32_t first = std::max(above.first, crossing.first);
    const int32_t last = std::min(above.last, crossing.last);
    if (first - last > kWidestMiss) continue;
    const InkExtent columns{std::min(first, last), std::max(first, last)};
    if (!crossing.columns.empty() && columns.first <= crossing.columns.back().last) {
      crossing.columns.back().Add(columns.first, columns.last);
    } else {
      crossing.columns.push_back(columns);
    }
  }
}

// From left to right.
EngineVector<InkExtent> CrossingColumns(const Blob& blob, const Profile& profile,
                                        const EngineVector<InkExtent>& band) {
  const int32_t least_height = 1 + (CurrentResolution().min_char_height >> 1);
  EngineVector<Crossing> crossings;
  for (const Span& span : blob.spans) {
    const int32_t middle = MiddleOf(span) - profile.along;
    const InkExtent& stroke = band[static_cast<size_t>(middle)];
    if (span.row == stroke.last + 2 && profile[middle].first < stroke.first - least_height &&
        profile[middle].last > stroke.last + 2) {
      crossings.push_back({span.first, span.last, stroke.first - 2});
    }
  }
  std::ranges::sort(crossings, {}, &Crossing::first);
  EngineVector<InkExtent> columns;
  for (size_t i = 0; i < crossings.size();) {
    Crossing& crossing = crossings[i];
    for (++i; i < crossings.size() && crossings[i].first <= crossing.last; ++i) {
      crossing.last = std::max(crossing.last, crossings[i].last);
    }
    AddCrossingColumns(blob, crossing);
    columns.insert(columns.end(), crossing.columns.begin(), crossing.columns.end());
  }
  return columns;
}

// Takes the underline away, but for the descenders.
EngineVector<Span> WithoutUnderline(const Blob& blob, const Profile& profile,
                                    const EngineVector<InkExtent>& band) {
  const EngineVector<InkExtent> crossings = CrossingColumns(blob, profile, band);
  EngineVector<Span> rest;
  for (const Span& span : blob.spans) {
    const InkExtent& stroke = band[static_cast<size_t>(MiddleOf(span) - profile.along)];
    if (span.row < stroke.first - 1 || span.row > stroke.last + 1) {
      rest.push_back(span);
      continue;
    }
    const auto covers = [&span](int32_t x) { return span.first <= x && x <= span.last; };
    for (const InkExtent& crossing : crossings) {
      const bool is_there =
          !rest.empty() && rest.back().row == span.row && rest.back().last >= crossing.first;
      if (is_there || (!covers(crossing.first) && !covers(crossing.last))) continue;
      rest.push_back({span.row, crossing.first, crossing.last});
    }
  }
  return rest;
}

// Takes a vertical stroke away. Runs that reach out of it end at its edge; of those that stick out
// on both sides the longer part stays.
EngineVector<Span> WithoutUpright(const Blob& blob, const Profile& profile,
                                  const EngineVector<InkExtent>& band) {
  EngineVector<Span> rest;
  for (Span span : blob.spans) {
    const InkExtent& stroke = band[static_cast<size_t>(span.row - profile.along)];
    const bool starts_inside = stroke.first <= span.first && span.first <= stroke.last;
    const bool ends_inside = stroke.first <= span.last && span.last <= stroke.last;
    if (starts_inside && ends_inside) continue;
    if (span.last >= stroke.first && span.first <= stroke.last) {
      const bool right_is_longer = span.last - stroke.last >= stroke.first - span.first;
      if (starts_inside || (!ends_inside && right_is_longer)) {
        span.first = stroke.last;
      } else {
        span.last = stroke.first;
      }
    }
    rest.push_back(span);
  }
  return rest;
}

// What the stroke had held together falls into its parts.
void TrackPieces(const Blob& blob, const EngineVector<Span>& spans, bool is_vertical,
                 Blob*& pieces) {
  const int32_t smallest = CurrentPage().y_resolution / 90;
  auto next = spans.begin();
  const auto source = [&](Span& run, int& zone) {
    if (next == spans.end()) return TrackerEndCode::kEndOfInput;
    run = *next++;
    zone = blob.zone_id;
    return TrackerEndCode::kNone;
  };
  FragmentTracker tracker(IpConnectivity::kEight);
  for (Blob* piece = nullptr; tracker.NextBlob(source, piece) == TrackerEndCode::kNone;) {
    const Rect& box = piece->box;
    if ((is_vertical ? box.Across() : box.Down()) < smallest) {
      BlobFree(piece);
      continue;
    }
    piece->flags |= (blob.flags & kBlobCut) | kBlobSplitPiece;
    piece->next = pieces;
    pieces = piece;
  }
}

// A stroke at the edge of the page is the shadow of a scanner, together with all that it touches.
bool IsAtPageEdge(const Rect& box, bool is_vertical) {
  const int32_t margin = CurrentResolution().x >> 2;
  const PageRecord& page = CurrentPage();
  if (!is_vertical) return page.height - box.bottom < margin;
  return box.left < margin || box.right > page.width - margin;
}

void SplitBlobAtSegment(const Blob& blob, const Stroke& stroke, Blob*& pieces) {
  if (IsAtPageEdge(blob.box, stroke.is_vertical)) return;
  RuleSegment segment = RuleSegmentFromProfile(stroke);
  segment.flags = blob.flags;
  segment.zone_id = blob.zone_id;
  RuleSegmentFile(segment);
  const EngineVector<InkExtent> band = BandOf(stroke);
  const EngineVector<Span> rest = stroke.is_vertical ? WithoutUpright(blob, stroke.profile, band)
                                                     : WithoutUnderline(blob, stroke.profile, band);
  TrackPieces(blob, rest, stroke.is_vertical, pieces);
}

// --- The search ---

// In a tall blob with loops the letters of other lines hang on the stroke: only what lies nearest
// to one side counts.
constexpr int32_t kDeepestLook = 100;

Profile ProfileOf(const Blob& blob, const Rect& box, bool is_vertical) {
  if (is_vertical) return {BlobRowExtents(blob, box), box.top, box.left};
  return {BlobColumnExtents(blob, box), box.left, box.top};
}

Profile ProfileFromFarSide(const Blob& blob, bool is_vertical) {
  Rect box = blob.box;
  if (BlobHoleCount(blob) > 0) {
    int32_t& side = is_vertical ? box.left : box.top;
    side = std::max(side, (is_vertical ? box.right : box.bottom) - kDeepestLook + 1);
  }
  return ProfileOf(blob, box, is_vertical);
}

Profile ProfileFromNearSide(const Blob& blob, bool is_vertical) {
  Rect box = blob.box;
  int32_t& side = is_vertical ? box.right : box.bottom;
  side = std::min(side, (is_vertical ? box.left : box.top) + kDeepestLook - 1);
  return ProfileOf(blob, box, is_vertical);
}

bool HidesNearSide(const Blob& blob, bool is_vertical) {
  const int32_t depth = is_vertical ? blob.box.Width() : blob.box.Height();
  const bool is_tall = blob.box.Down() > CurrentResolution().max_char_height;
  return depth > kDeepestLook && (is_tall || BlobHoleCount(blob) > 0);
}

}  // namespace

bool FitSegmentLine(Blob* blob, bool is_vertical, Blob*& pieces) {
  const RecognitionResolution& resolution = CurrentResolution();
  const int32_t width = blob->box.Across();
  if (BlobHoleCount(*blob) > width / resolution.min_char_width) return false;
  const int32_t tolerance = (is_vertical ? resolution.x : resolution.y) / 40;

  Profile profile = ProfileFromFarSide(*blob, is_vertical);
  std::optional<int32_t> thickness = FindStroke(profile, Edge::kFar, tolerance);
  if (!thickness) {
    if (HidesNearSide(*blob, is_vertical)) profile = ProfileFromNearSide(*blob, is_vertical);
    thickness = FindStroke(profile, Edge::kNear, tolerance);
  }
  if (!thickness) return false;
  SplitBlobAtSegment(*blob, {profile, *thickness, is_vertical}, pieces);
  BlobFree(blob);
  return true;
}

}  // namespace dorvane
