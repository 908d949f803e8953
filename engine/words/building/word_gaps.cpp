#include "engine/words/building/word_gaps.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>

#include "engine/zones/letter_cells.h"

// Here a gap runs from a right edge to the next left one, and widths and heights are measured
// likewise, one short of a count of pixels.

namespace dorvane {
namespace {

// A line of stars or bullets: all of one size, and about as wide as high. So may letters be, as in
// "A B C D", but not with as much ink each.
bool AreAllOneMark(std::span<const Blob* const> blobs) {
  constexpr size_t kFewest = 2;
  const Rect& first = blobs.front()->box;
  const auto ink = static_cast<int>(blobs.front()->pixel_count);
  const int size = std::max(first.Width(), first.Height());
  const int tolerance = std::max(size / 8, 1);
  return blobs.size() >= kFewest && 4 * std::min(first.Width(), first.Height()) >= 3 * size &&
         std::ranges::all_of(blobs, [&](const Blob* blob) {
           return std::abs(blob->box.Width() - first.Width()) <= tolerance &&
                  std::abs(blob->box.Height() - first.Height()) <= tolerance &&
                  6 * std::abs(static_cast<int>(blob->pixel_count) - ink) <= ink;
         });
}

}  // namespace

WordGaps::WordGaps(TextLineRec& line, const Blob* first, KnownSpacing& known)
    : line_(line.references) {
  for (const Blob* blob = first; blob != nullptr; blob = blob->next) {
    blobs_.push_back(blob);
  }
  const TypedPlaces& places = line_.places.IsNone() && GoesOnInPlaces(blobs_, known.typed_line)
                                  ? known.typed_line
                                  : line_.places;
  const LineTypes found =
      places.IsNone() ? FindLineTypes(blobs_, known.pitches) : PlaceTypedLine(blobs_, places);
  known.typed_line = PlacesOfTypedLine(found);
  places_ = found.blobs;
  types_.resize(found.pitches.size());
  EngineVector<BlobRuns> runs(types_.size());
  // The dots of a leader say nothing about the gaps of the text on both sides of it.
  const auto is_of_leader = [this](size_t blob) {
    return (blobs_[blob]->flags & kBlobLeader) != 0;
  };
  for (size_t begin = 0, end = 0; begin < blobs_.size(); begin = end) {
    const auto type = static_cast<size_t>(places_[begin].type);
    while (end < blobs_.size() && places_[end].type == places_[begin].type &&
           is_of_leader(end) == is_of_leader(begin)) {
      ++end;
    }
    if (is_of_leader(begin)) continue;
    runs[type].push_back(std::span<const Blob* const>(blobs_).subspan(begin, end - begin));
    types_[type].blobs += static_cast<int>(end - begin);
  }
  for (size_t i = 0; i < types_.size(); ++i) {
    Type& type = types_[i];
    if (type.blobs == 0) continue;
    if (type.blobs > types_[main_type_].blobs) main_type_ = i;
    type.pitch = found.pitches[i];
    if (type.HasPlaces()) {
      FixedPitchStats(runs[i], type.pitch, type.spacing);
      type.limit.gap = static_cast<int>(type.pitch / 4);
    } else {
      type.limit = GapStats(runs[i], line_, known.blank, type.spacing);
      const bool has_letters = type.spacing.letter_height > 0;
      if (!has_letters && line_.is_known) {
        type.limit.gap = std::max(type.limit.gap, line_.x_height / 2);  // dots
      }
    }
  }
  const Type& main = types_[main_type_];
  for (Type& type : types_) {
    // A large letter alone has no gaps to measure.
    if (type.HasPlaces() || type.limit.white || type.limit.gap > 0) continue;
    type.limit = main.limit;
    const LineSpacing letter = std::exchange(type.spacing, main.spacing);
    type.spacing.letter_width = letter.letter_width;
    type.spacing.letter_height = letter.letter_height;
  }
  line.spacing = main.spacing;
  if (line.spacing.letter_height > 0 && AreAllOneMark(blobs_)) {
    // All their gaps are alike, but marks without blanks between them nearly touch.
    for (Type& type : types_) type.limit = {blobs_.front()->box.Width() * 2 / 3, std::nullopt};
  }
}

// The foot of a j reaches under the space before it.
int WordGaps::LeftAboveBaseline(const Blob& blob) const {
  const int left = blob.box.left;
  if (!line_.is_known || blob.box.bottom <= line_.baseline + line_.x_height / 6) return left;
  const int lowest_row = line_.baseline - line_.x_height / 10;
  int above = blob.box.right;
  for (const Span& span : blob.spans) {
    if (span.row <= lowest_row) above = std::min(above, static_cast<int>(span.first));
  }
  return above < blob.box.right ? above : left;
}

// Many types leave more white beside a hyphen than between letters. It's a dash that ends the line
// or stands close to what lies on its other side: where one stands between blanks, both are alike.
double WordGaps::WhiteOfHyphen(size_t previous, size_t next) const {
  constexpr double kWhite = 0.07;
  const auto is_dash = [this](size_t blob) {
    const Rect& box = blobs_[blob]->box;
    const int rise = line_.baseline - box.MiddleY();
    return 3 * box.Width() > 4 * box.Height() && 5 * box.Height() < 2 * line_.x_height &&
           4 * rise > line_.x_height && 4 * rise < 3 * line_.x_height;
  };
  const auto are_close = [this](size_t left) {
    const std::optional<WordWhite>& white = TypeOf(left).limit.white;
    return white && !white->Parts({blobs_[left], blobs_[left + 1]});
  };
  const bool is_before = is_dash(next) && (next + 1 == blobs_.size() || are_close(next));
  const bool is_behind = is_dash(previous) && previous > 0 && are_close(previous - 1);
  return is_before || is_behind ? kWhite : 0;
}

// The small number before a line of a program belongs to no place, but lies in one or two.
bool WordGaps::StandOutOfStep(size_t previous, size_t next) const {
  constexpr double kWidestStep = 1.4;  // in places
  const Rect &left = blobs_[previous]->box, &right = blobs_[next]->box;
  const double pitch = TypeOf(previous).pitch;
  // Of the last and the first place, where letters touch.
  const double from = std::max((left.left + left.right) / 2.0, left.right - pitch / 2);
  const double to = std::min((right.left + right.right) / 2.0, right.left + pitch / 2);
  return &TypeOf(previous) == &TypeOf(next) && pitch > 0 && to - from > kWidestStep * pitch;
}

// "May 11, 2018" in prose, whose figures nearly always keep a pitch: the comma and the blank behind
// it take one place together. A typed comma stands in the middle of its own.
bool WordGaps::IsBlankOfDate(size_t previous, size_t next) const {
  constexpr double kLeastBlank = 0.5, kNearestTypedMark = 0.97;  // in places
  const auto is_prose = [](const Type& type) { return type.blobs > 0 && !type.HasPlaces(); };
  const Type& type = TypeOf(previous);
  if (previous == 0 || !type.HasPlaces() || &type != &TypeOf(next) ||
      std::ranges::none_of(types_, is_prose)) {
    return false;
  }
  const Rect &mark = blobs_[previous]->box, &figure = blobs_[next]->box;
  const bool is_comma = 5 * mark.Height() > 6 * mark.Width() &&
                        2 * mark.Height() < figure.Height() && mark.top > figure.MiddleY();
  const int from_figure = mark.right - blobs_[previous - 1]->box.MiddleX();
  return is_comma && figure.left - mark.right > kLeastBlank * type.pitch &&
         from_figure < kNearestTypedMark * type.pitch;
}

bool WordGaps::IsBetween(size_t previous, size_t next) const {
  const std::optional<bool> is_parted = LetterCellsPart(blobs_[previous]->box, blobs_[next]->box);
  if (is_parted) return *is_parted;
  const Type &type = TypeOf(previous), &next_type = TypeOf(next);
  const int right = type.HasPlaces() ? places_[previous].Right() : blobs_[previous]->box.right;
  const int left = next_type.HasPlaces() ? places_[next].Left() : LeftAboveBaseline(*blobs_[next]);
  const int gap = left - right;
  if (type.limit.white && next_type.limit.white) {
    const Neighbours neighbours{blobs_[previous], blobs_[next]};
    const double allowance = WhiteOfHyphen(previous, next);
    return type.limit.white->Parts(neighbours, allowance) ||
           (&next_type != &type && next_type.limit.white->Parts(neighbours, allowance));
  }
  // Where typed words and prose meet, a blank may be narrower than a free place.
  const int limit = (type.HasPlaces() ? type : next_type).limit.gap;
  const std::optional<WordWhite>& white = (type.HasPlaces() ? next_type : type).limit.white;
  const bool is_blank_of_prose =
      white && white->Parts({blobs_[previous], blobs_[next]}, WhiteOfHyphen(previous, next));
  if (StandOutOfStep(previous, next) || IsBlankOfDate(previous, next)) return true;
  if (gap <= (is_blank_of_prose ? limit / 2 : limit)) return false;
  return !EndsTypedWord(previous, next, gap);
}

std::optional<double> WordGaps::BlankBetween(size_t previous, size_t next) const {
  const std::optional<WordWhite>& white = TypeOf(previous).limit.white;
  const std::optional<WordWhite>& next_white = TypeOf(next).limit.white;
  if (!white || !next_white) return std::nullopt;
  const Neighbours neighbours{blobs_[previous], blobs_[next]};
  return std::max(white->Blank(neighbours), next_white->Blank(neighbours));
}

// Typed words may stand on a panel of their own, which leaves white before a comma of the prose.
bool WordGaps::EndsTypedWord(size_t previous, size_t next, int gap) const {
  if (!TypeOf(previous).HasPlaces() || TypeOf(next).HasPlaces()) return false;
  const Rect &mark = blobs_[next]->box, &letter = blobs_[previous]->box;
  const bool is_low = mark.top > letter.MiddleY() && mark.bottom >= letter.bottom;
  const bool has_blank_behind =
      next + 1 == blobs_.size() || 3 * (blobs_[next + 1]->box.left - mark.right) > 2 * gap;
  return is_low && has_blank_behind;
}

TypedPlaces WordGaps::PlacesOf(size_t first, size_t end) const {
  const TypedPlaces& places = places_[first].places;
  const bool is_one =
      std::all_of(places_.begin() + static_cast<ptrdiff_t>(first),
                  places_.begin() + static_cast<ptrdiff_t>(end),
                  [&places](const TypedBlob& blob) { return blob.places.start == places.start; });
  return is_one ? places : TypedPlaces{};
}

std::optional<LineSpacing> WordGaps::OwnSpacing(size_t first, size_t end) const {
  EngineVector<int> blobs(types_.size());
  for (size_t i = first; i < end; ++i) ++blobs[static_cast<size_t>(places_[i].type)];
  const auto most =
      static_cast<size_t>(std::max_element(blobs.begin(), blobs.end()) - blobs.begin());
  if (blobs[main_type_] == blobs[most]) return std::nullopt;
  return types_[most].spacing;
}

}  // namespace dorvane
