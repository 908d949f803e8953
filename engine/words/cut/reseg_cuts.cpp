/*
 * Builds the list of places where a word's image may be cut, each with a path of one column per
 * row, a confidence and the extent of the ink beside it. ResegCutsBuild() sends a typewritten word
 * to CutAtEdge() and other words to CutsBuilder, which first threads paths between neighbouring
 * letters and then looks inside wide ones, between their blobs (BlobCuts) and along the cheapest
 * ways down (CutPaths). MeasureCut() has to run on a cut before cuts are merged or sorted, as both
 * go by `position`. ResegFindCuts() uses the same path search between two given cuts and leaves
 * the context as it is.
 */
#include "engine/words/cut/reseg_cuts.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/classify/letter_recognizer.h"
#include "engine/classify/letter_shape.h"
#include "engine/lines/blob.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/prep/preprocessing.h"
#include "engine/words/cut/reseg_paths.h"
#include "engine/words/cut/reseg_profiles.h"
#include "engine/words/measure/band_check.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"

namespace dorvane {
namespace {

constexpr int kSure = 700;         // letters read with more confidence aren't cut
constexpr int kSureCut = 1000;     // the ends of the word
constexpr int kBestPath = 850;     // a cut through a letter, at no cost
constexpr double kMostInk = 0.35;  // that such a cut may cross

// Falls evenly from 850 at no cost to 0 at the limit: a cost of 30 with a limit of 120 gives 850 -
// 212 = 638. A negative cost counts as none. The limit must not be 0.
int PathConfidence(int cost, int limit) {
  return kBestPath - kBestPath * std::max(cost, 0) / limit;
}

// --- A cut's surroundings ---

// Finds the ink that the cut crosses, and where the letters on both sides of it end.
void MeasureCut(const ResegContext& context, int window, ResegCut& cut) {
  // Both ends start at the far side, so that the first row replaces them. They may cross: right_x
  // lies beyond left_x where the letters reach over each other.
  const ByteMap& image = context.image;
  cut.left_x = image.width;
  cut.right_x = 0;
  cut.ink_rows = 0;
  cut.ink_stretches = 0;
  bool was_ink = false;
  for (int y = 0; y < image.height; ++y) {
    const uint8_t* row = image.Row(y);
    const int x = cut.path[static_cast<size_t>(y)];
    // The top row has no row above it. Its last_x is x itself, which ends the test below before
    // row -1 is read.
    const int last_x = y > 0 ? cut.path[static_cast<size_t>(y - 1)] : x;
    // Between two pixels that touch diagonally there is no way through.
    const bool slips_through = x != last_x && row[x] == 0 && image.Row(y - 1)[last_x] == 0 &&
                               image.Row(y - 1)[x] != 0 && row[last_x] != 0;
    // A slip between diagonal pixels counts as crossed ink though the path's own pixel is white.
    // Otherwise a cut through a thin slanted stroke would seem to cost nothing.
    const bool is_ink = row[x] != 0 || slips_through;
    if (is_ink) {
      ++cut.ink_rows;
      if (!was_ink) ++cut.ink_stretches;
    }
    was_ink = is_ink;
    if (row[x] != 0) {
      cut.left_x = std::min(cut.left_x, x);
      cut.right_x = std::max(cut.right_x, x);
      continue;
    }
    // Looks for the nearest ink on both sides, at most `window` columns away. With the path at 20,
    // a window of 5 and ink at 17 and 22, this row offers 17 for right_x and 22 for left_x; alone
    // it would put the position at 19.
    int left = x - 1;
    while (left >= 0 && left > x - window && row[left] == 0) --left;
    int right = x + 1;
    while (right < image.width && right < x + window && row[right] == 0) ++right;
    cut.right_x = std::max(cut.right_x, std::max(left, 0));
    cut.left_x = std::min(cut.left_x, std::min(right, image.width - 1));
  }
  cut.position = (cut.left_x + cut.right_x) / 2;
}

// In each row the left path's column is looked at and the right one's is not, so where the paths
// share a column there is nothing between them.
bool HasInkBetween(const ByteMap& image, const ResegCut& a, const ResegCut& b) {
  for (int y = 0; y < image.height; ++y) {
    const auto [from, to] =
        std::minmax(a.path[static_cast<size_t>(y)], b.path[static_cast<size_t>(y)]);
    const uint8_t* row = image.Row(y);
    if (std::any_of(row + from, row + to, [](uint8_t pixel) { return pixel != 0; })) return true;
  }
  return false;
}

// Of two cuts through the same ink the more confident one stays.
void MergeCuts(const ByteMap& image, EngineVector<ResegCut>& cuts) {
  // Cuts at the same position are ordered by their bottom column. That needs a path with at least
  // one row, so the word's two ends, whose paths are empty, must not be in the list yet.
  std::stable_sort(cuts.begin(), cuts.end(), [](const ResegCut& a, const ResegCut& b) {
    return std::pair(a.position, a.path.back()) < std::pair(b.position, b.path.back());
  });
  for (size_t i = 1; i < cuts.size();) {
    ResegCut& a = cuts[i - 1];
    ResegCut& b = cuts[i];
    // Cuts count as the same when they cross equally many rows of ink and no ink lies between
    // them. Those that cross no ink are all kept, however close they are.
    if (a.ink_rows == 0 || a.ink_rows != b.ink_rows || HasInkBetween(image, a, b)) {
      ++i;
      continue;
    }
    // On a tie the left one stays. `i` doesn't move on, so the survivor is compared with the next
    // cut too.
    cuts.erase(cuts.begin() + static_cast<ptrdiff_t>(a.confidence < b.confidence ? i - 1 : i));
  }
}

// --- Cuts between letters ---

// How a cut finds its way between two letters that reach into each other's columns.
enum class Threading {
  kFromMiddle,    // every row starts between the letters
  kFollows,       // starts where the row above was cut
  kFollowsStrict  // and gives up when the letters are entangled
};

// Makes one cut between two letters. Their boxes and profiles are in page coordinates, while the
// path holds columns of the word's image, hence the subtractions of word.left.
class LetterGap {
 public:
  LetterGap(const ResegContext& context, const Letter& left, const Letter& right)
      : context_(context), left_(left), right_(right) {}

  std::optional<ResegCut> Cut(Threading threading) {
    const Rect& word = context_.word.box;
    const int unit = std::max({context_.letter_gap, context_.letter_width / 4, 1});
    // The free columns between the boxes; below 1 they touch or overlap, and a straight line at
    // the middle won't do.
    const int gap = right_.box.left - left_.box.right - 1;
    const int middle = (left_.box.right + right_.box.left) / 2;
    path_.assign(static_cast<size_t>(context_.image.height),
                 static_cast<uint16_t>(std::clamp(middle, word.left, word.right) - word.left));
    int narrowest = std::min(unit, gap);
    if (gap < 1) {
      narrowest = unit;
      if (!Thread(middle, threading, narrowest)) return std::nullopt;
    }
    const bool is_sure =
        LetterTopConfidence(&left_) > kSure || LetterTopConfidence(&right_) > kSure;
    ResegCut cut;
    // The confidence grows with the narrowest place, up to one `unit`. With a unit of 6, a gap of
    // 2 gives 33 + 850 = 883, or 933 beside a letter that was read surely. Where the ink overlaps
    // by 3 columns, `narrowest` is -3 and 800 remains.
    cut.confidence = std::clamp(narrowest * 100 / unit + (is_sure ? 900 : kBestPath), 0, kSureCut);
    cut.path = std::move(path_);
    return cut;
  }

 private:
  bool Thread(int middle, Threading threading, int& narrowest) {
    const Rect& word = context_.word.box;
    const EngineVector<int32_t> left_ink = LetterRightProfile(left_);
    const EngineVector<int32_t> right_ink = LetterLeftProfile(right_);
    if (threading == Threading::kFollowsStrict && !context_.is_italic && IsEntangled(right_ink)) {
      return false;
    }
    // The path may leave the two letters by one column at most, and never the word.
    const int lowest = std::max(word.left, std::min(left_.box.left, right_.box.left) - 1);
    const int highest = std::min(std::max(left_.box.right, right_.box.right) + 1, word.right);
    int column = std::clamp(middle, lowest, highest);
    const int first = column;
    for (int y = 0; y < context_.image.height; ++y) {
      const int row = word.top + y;
      // Starting afresh keeps a bulge in one row from shifting the rows below it. The other ways
      // keep the column until ink pushes it aside.
      if (threading == Threading::kFromMiddle) column = first;
      const bool in_left = row >= left_.box.top && row <= left_.box.bottom;
      const bool in_right = row >= right_.box.top && row <= right_.box.bottom;
      // `a` is the last ink column of the left letter in this row and `b` the first of the right
      // one. A negative entry stands for a row without ink, where the far side of the letter's box
      // is taken instead, so that the row hardly constrains the path.
      int a = in_left ? left_ink[static_cast<size_t>(row - left_.box.top)] : 0;
      int b = in_right ? right_ink[static_cast<size_t>(row - right_.box.top)] : 0;
      if (in_left && a < 0) a = left_.box.left;
      if (in_right && b < 0) b = right_.box.right;
      if (in_left && in_right) {
        narrowest = std::min(narrowest, b - a);
        // The letters touch here and leave no free column, so the cut runs on the first pixel of
        // the right one.
        if (a == b - 1) {
          column = b;
        } else if (a >= column) {
          // Moves just far enough to clear the ink: with a = 10 and b = 14, a column of 9 becomes
          // 11, and one of 16 becomes 13.
          column = std::min(a + 1, highest);
        } else if (column >= b) {
          column = std::max(b - 1, lowest);
        }
      } else if (in_left && column <= a) {
        column = std::min(a + 1, highest);
      } else if (in_right && column >= b) {
        column = std::max(b - 1, lowest);
      }
      path_[static_cast<size_t>(y)] = static_cast<uint16_t>(column - word.left);
    }
    return true;
  }

  // True when the right letter reaches past the whole left one.
  bool IsEntangled(const EngineVector<int32_t>& right_ink) const {
    const Rect& box = left_.box;
    const int last = std::min(box.bottom + 2 + 2 * box.Down(), right_.box.bottom);
    // The rows stay within the right letter's box, which is what its profile is indexed by. Rows
    // without ink are negative and prove nothing.
    for (int row = right_.box.top; row <= last; ++row) {
      const int x = right_ink[static_cast<size_t>(row - right_.box.top)];
      if (x >= 0 && x < box.left) return true;
    }
    return false;
  }

  const ResegContext& context_;
  const Letter& left_;
  const Letter& right_;
  EngineVector<uint16_t> path_;
};

// --- Cuts inside letters ---

int PercentOf(int part, int whole) {
  return whole > 0 ? std::max(part, 0) * 100 / whole : 0;
}
// In percent of the lower box: rows 10 to 19 and 15 to 34 share 5 of 10, which is 50. Boxes that
// share no row give 0.
int VerticalOverlap(const Rect& a, const Rect& b) {
  const int rows = std::min(a.bottom, b.bottom) - std::max(a.top, b.top) + 1;
  return PercentOf(rows, std::min(a.Height(), b.Height()));
}
// The same for columns, measured against the narrower box, so a dot wholly above a wide stem gives
// 100.
int HorizontalOverlap(const Rect& a, const Rect& b) {
  const int columns = std::min(a.right, b.right) - std::max(a.left, b.left) + 1;
  return PercentOf(columns, std::min(a.Width(), b.Width()));
}

// A letter whose blobs are letters by themselves. Slanted ones reach under each other.
class BlobCuts {
 public:
  BlobCuts(ResegContext& context, const Letter& letter) : context_(context), letter_(letter) {}

  // CollectParts() adds to `parts_` without emptying it, so an object is good for one call.
  void AddTo(EngineVector<ResegCut>& cuts, size_t most) {
    if (!CollectParts()) return;
    for (size_t i = 1; i < parts_.size() && cuts.size() < most; ++i) {
      if (!MayBePart(i)) continue;
      if (std::optional<ResegCut> cut = CutBetween(parts_[i - 1], parts_[i])) {
        cuts.push_back(std::move(*cut));
      }
    }
  }

 private:
  // A blob, with the dot above it.
  struct Part {
    Rect box;
    bool is_small;
    const Blob* blob;
    const Blob* dot = nullptr;
  };

  // In heavy print the stem of an i has no more ink than a dot of thin print, but it is taller.
  bool IsSmall(const Blob& blob) const {
    // With strokes 4 wide, a blob is small up to 48 pixels and 9 rows. The product is taken in 64
    // bits so that it can't overflow.
    const int64_t stroke = context_.stroke_width;
    return int64_t{blob.pixel_count} <= 3 * stroke * stroke && blob.box.Height() <= 2 * stroke + 1;
  }

  bool CollectParts() {
    // Blobs that are thinner than this either way become no part, so specks don't count towards
    // the two or three parts asked for below.
    const int least = std::max(context_.stroke_width - 1, 2);
    for (const LetterComb* comb = letter_.combs; comb != nullptr; comb = comb->next) {
      const Blob* blob = comb->blob;
      if ((blob->flags & kBlobRemoved) == 0 && blob->box.Width() >= least &&
          blob->box.Height() >= least) {
        parts_.push_back({blob->box, IsSmall(*blob), blob});
      }
    }
    // By their middles; the sums are twice the middle, which avoids halves. Cuts are later made
    // between neighbours in this order.
    std::sort(parts_.begin(), parts_.end(), [](const Part& a, const Part& b) {
      return a.box.left + a.box.right < b.box.left + b.box.right;
    });
    // A part that was joined is erased, which brings the next one to the same index, so `i` moves
    // on only when nothing was joined.
    for (size_t i = 0; i < parts_.size();) i += !JoinDot(i);
    return (parts_.size() == 2 || parts_.size() == 3) &&
           !std::all_of(parts_.begin(), parts_.end(), [](const Part& p) { return p.is_small; });
  }

  // True when the part was a dot. It goes to the stem below it then.
  bool JoinDot(size_t index) {
    const Part dot = parts_[index];
    if (!dot.is_small) return false;
    // The stem must lie wholly below the dot, have no dot yet, and share at least half of the
    // narrower one's columns.
    const auto stem = std::find_if(parts_.begin(), parts_.end(), [&dot](const Part& part) {
      return !part.is_small && part.dot == nullptr && dot.box.bottom < part.box.top &&
             HorizontalOverlap(dot.box, part.box) >= 50;
    });
    if (stem == parts_.end()) return false;
    BoxUnion(stem->box, dot.box);
    stem->dot = dot.blob;
    parts_.erase(parts_.begin() + static_cast<ptrdiff_t>(index));
    return true;
  }

  // Dots, accents and strokes above each other belong to one letter.
  bool MayBePart(size_t second) const {
    const Part& a = parts_[second - 1];
    const Part& b = parts_[second];
    const Rect& box = letter_.box;
    // Two small parts side by side are no pair of letters, nor is a small one at the lower left
    // corner of the whole letter a letter before the next.
    if (a.is_small && b.is_small) return false;
    if (second == 1 && a.is_small && a.box.bottom == box.bottom && a.box.left == box.left) {
      return false;
    }
    if (b.is_small && b.box.right <= std::max(a.box.right, b.box.right) &&
        b.box.left >= std::min(a.box.left, b.box.left) &&
        b.box.bottom <= std::min(a.box.top, b.box.top) + 3 * box.Height() / 10) {
      return false;
    }
    const bool may_overlap = context_.is_italic && context_.broken_class == 0;
    // Two large parts that share less than 41 percent of the lower one's rows lie above each other
    // rather than side by side. Only italics in a line whose letters haven't fallen apart may
    // still be cut there.
    if (!a.is_small && !b.is_small && VerticalOverlap(a.box, b.box) < 41) return may_overlap;
    const bool has_dot = a.dot != nullptr || b.dot != nullptr;  // so it's an i or a j
    return HorizontalOverlap(a.box, b.box) < 50 || may_overlap || has_dot;
  }

  std::optional<ResegCut> CutBetween(const Part& a, const Part& b) {
    Letter left, right;
    // Blobs may reach beyond the letter's box. What is left must have at least two rows and two
    // columns, and neither part's columns may hold all of the other's, since no cut would then
    // have one on each side.
    left.box = Clip(a.box);
    right.box = Clip(b.box);
    const auto is_proper = [](const Rect& box) {
      return box.top < box.bottom && box.left < box.right;
    };
    const auto holds = [](const Rect& outer, const Rect& inner) {
      return inner.left >= outer.left && inner.right <= outer.right;
    };
    if (!is_proper(left.box) || !is_proper(right.box) || holds(left.box, right.box) ||
        holds(right.box, left.box)) {
      return std::nullopt;
    }
    const int left_confidence = Read(left, a);
    const int right_confidence = Read(right, b);
    std::optional<ResegCut> cut;
    // Reading both parts decides: 650 and 150 are doubtful, but 720 and 150 are not, because one
    // sure letter is enough. Italics are cut even when in doubt.
    const bool is_doubtful = left_confidence <= kSure && right_confidence <= kSure &&
                             std::min(left_confidence, right_confidence) < 200;
    if (!is_doubtful || context_.is_italic) {
      cut = LetterGap(context_, left, right)
                .Cut(a.is_small ? Threading::kFollowsStrict : Threading::kFollows);
    }
    // Read() has given both letters contents. They are freed only now because LetterGap refers to
    // the letters, and the early return above comes before there are any.
    LetterFreeContents(left);
    LetterFreeContents(right);
    return cut;
  }

  Rect Clip(const Rect& box) const {
    const Rect& outer = letter_.box;
    return {std::max(box.left, outer.left), std::max(box.top, outer.top),
            std::min(box.right, outer.right), std::min(box.bottom, outer.bottom)};
  }

  int Read(Letter& letter, const Part& part) {
    // A stem is read together with its dot. The confidence is taken last, after the letter's place
    // on the line has been checked as well.
    for (const Blob* blob : {part.blob, part.dot}) {
      if (blob == nullptr) continue;
      LetterAddComb(letter, const_cast<Blob*>(blob));
      ++letter.piece_count;
    }
    RecognizeLetter(context_.word, letter, kFinalRun, true);
    LetterPositionCheck(context_.word, context_.bands, letter);
    return LetterTopConfidence(&letter);
  }

  ResegContext& context_;
  const Letter& letter_;
  EngineVector<Part> parts_;
};

// Below the baseline a cut goes straight down beside what reaches there: descenders stay whole.
// False when there is no straight way.
bool StraightenBelow(const ByteMap& image, const CutBand& band, int base_row,
                     EngineVector<uint16_t>& path) {
  const auto is_ink = [&image](int x, int y) { return image.Row(y)[x] != 0; };
  // Looks for ink on the path below the baseline. If there is none, the path is good as it is.
  int y = base_row;
  while (y < band.rows && !is_ink(path[static_cast<size_t>(y)], y)) ++y;
  if (y == band.rows) return true;
  const auto is_free = [&](int x) {
    for (int row = base_row; row < band.rows; ++row) {
      if (is_ink(x, row)) return false;
    }
    return true;
  };
  // Tries columns further and further left until one is free in all rows from the baseline down.
  // With the path at 17 and ink in columns 15 to 18 there, it ends at 14. At the band's first
  // column it gives up and leaves the path unchanged.
  int x = path[static_cast<size_t>(base_row)];
  while (x > band.first_x && !is_free(x)) --x;
  if (x <= band.first_x) return false;
  std::fill(path.begin() + base_row, path.end(), static_cast<uint16_t>(x));
  return true;
}

// A band may have fewer rows than the image, but MeasureCut() reads a column for each row of it,
// so the last column is repeated. The path must not be empty.
void CompletePath(int rows, EngineVector<uint16_t>& path) {
  path.resize(static_cast<size_t>(rows), path.back());
}

class CutsBuilder {
 public:
  explicit CutsBuilder(ResegContext& context) : context_(context) {
    const int image_width = context.image.width;
    // Each of these rests on the one before. A letter width of 20 and strokes of 3 give a usual
    // width of 20, a least width of 12 unless the resolution asks for more, and a window of 6.
    usual_width_ = std::max(context.letter_width, 2 * context.stroke_width);
    least_width_ =
        std::max(static_cast<int>(0.6 * usual_width_), CurrentResolution().min_char_width);
    window_ = (least_width_ + 1) / 2;
    gap_ = std::max(context.letter_gap, 3);
    // The last place is for the word's end.
    most_cuts_ = std::max(static_cast<size_t>(image_width / std::clamp(window_, 3, 10)),
                          context.letters.size() + 2) -
                 1;
  }

  void Build() {
    // Cuts between letters come first, so that those inside letters can't use up the room. The
    // limit is at least one more than the number of letters, so there is room for all of these.
    EngineVector<ResegCut> inner;
    for (size_t i = 1; i < context_.letters.size() && inner.size() + 1 < most_cuts_; ++i) {
      AddBetween(i, inner);
    }
    for (size_t i = 0; i < context_.letters.size(); ++i) {
      if (IsWorthCutting(i)) AddInside(*context_.letters[i], inner);
    }
    // The positions found here are what MergeCuts() sorts by.
    for (ResegCut& cut : inner) MeasureCut(context_, std::max(window_, 5), cut);
    MergeCuts(context_.image, inner);

    // The ends join after merging, as they have no paths. Only the inner cuts have been sorted, so
    // the first end must go in before them and the last one after.
    ResegCut first, last;
    first.confidence = last.confidence = kSureCut;
    first.letter = 0;
    last.left_x = last.right_x = last.position = context_.image.width - 1;
    context_.cuts.push_back(std::move(first));
    std::move(inner.begin(), inner.end(), std::back_inserter(context_.cuts));
    context_.cuts.push_back(std::move(last));
  }

 private:
  void AddBetween(size_t index, EngineVector<ResegCut>& cuts) {
    const Letter& left = *context_.letters[index - 1];
    const Letter& right = *context_.letters[index];
    // Letters that are out of order or lie one within the other get no cut, as neither would be
    // wholly on its own side.
    if (right.box.left < left.box.left || left.box.right > right.box.right) return;
    std::optional<ResegCut> cut = LetterGap(context_, left, right).Cut(Threading::kFromMiddle);
    // There is always a cut here: only Threading::kFollowsStrict can give up.
    cut->letter = static_cast<int>(index);
    cuts.push_back(std::move(*cut));
  }

  bool IsWorthCutting(size_t index) const {
    // The distance assumed at the word's ends, where there is no neighbour.
    constexpr int kFar = 100;
    constexpr int kReadable = 401;
    const EngineVector<Letter*>& letters = context_.letters;
    const Letter& letter = *letters[index];
    const int width = letter.box.Width();
    const int confidence = LetterTopConfidence(&letter);
    if (confidence > kSure || width <= least_width_) return false;
    const bool is_last = index + 1 == letters.size();
    const int gap_after = is_last ? kFar : letters[index + 1]->box.left - letter.box.right + 1;
    const int gap_before = index == 0 ? kFar : letter.box.left - letters[index - 1]->box.right + 1;
    const int nearer = std::min(gap_after, gap_before);
    // A letter that stands apart and is no wider than usual is one letter. The exception is the
    // last of the word when it is in several pieces.
    if (nearer > gap_ + 1 && width < usual_width_ && !(letter.piece_count > 1 && is_last)) {
      return false;
    }
    // Of the rest, those are cut that nearly touch a neighbour, read badly, or have a gap inside
    // in a line whose letters seldom fall apart. With `gap_` at 6, nearly touching means 3 or
    // less.
    return nearer <= std::max(gap_ / 2, 2) || confidence < kReadable ||
           (letter.widest_inner_gap >= 2 && context_.broken_class < 2);
  }

  void AddInside(const Letter& letter, EngineVector<ResegCut>& cuts) {
    const size_t most = most_cuts_ - 1;
    if (!DotMatrixFlag() && !letter.HasFlags(kCutRight) && letter.piece_count > 1) {
      BlobCuts(context_, letter).AddTo(cuts, most);
    }
    // Keeps the cut away from the letter's sides, where it would only shave off an edge: a letter
    // in columns 10 to 40 with a window of 6 is searched from 14 to 36.
    const int word_left = context_.word.box.left;
    const CutBand band = MakeCutBand(context_, letter.box.left - word_left + window_ - 2,
                                     letter.box.right - word_left - window_ + 2);
    // With 24 rows from mean line to baseline, a band of fewer than 16 columns is refused. Italics
    // are exempt.
    const bool is_too_narrow = !context_.is_italic && context_.HasLines() &&
                               3 * band.Width() < 2 * (context_.XHeight() + 1);
    if (band.Width() < 1 || band.rows == 0 || is_too_narrow) return;
    // The scores have to be there before the search below, which is told to heed them.
    ScoreColumns(context_, band, letter);

    const int limit = CutCostLimit(context_, band.rows, kMostInk);
    const int rows = context_.image.height;
    CutPaths paths(context_, band, 2, window_, CutPaths::Scores::kHeeded);
    while (cuts.size() < most && paths.Pick(std::max(window_, 3), limit)) {
      ResegCut cut;
      cut.confidence = PathConfidence(paths.cost(), limit);
      cut.path = paths.path();
      // The path still has only the band's rows here. If no straight way is found, it is used as
      // it was.
      if (const int base_row = BaseRow(); base_row >= 0 && base_row < band.rows) {
        StraightenBelow(context_.image, band, base_row, cut.path);
      }
      CompletePath(rows, cut.path);
      cuts.push_back(std::move(cut));
    }
  }

  // The first row below the baseline, or -1.
  int BaseRow() const {
    // Leaves a margin of a 32nd of the word's height: for a word of 64 rows from row 100 and a
    // lowest baseline of 150, the row is 2 + 151 - 100 = 53. The result may lie outside the image,
    // so the caller checks it.
    const RefBand& base = context_.bands.base;
    const Rect& word = context_.word.box;
    return base.count > 0 ? word.Height() / 32 + base.max + 1 - word.top : -1;
  }

  ResegContext& context_;
  int usual_width_;
  int least_width_;  // of a letter that may be two
  int window_;
  int gap_;
  size_t most_cuts_;
};

// --- Cuts between places ---

// The cheapest way down near the column where two places meet.
ResegCut CutAtEdge(const ResegContext& context, double edge) {
  constexpr int kBorder = 2;
  // The edge is given on the page. With a pitch of 30 the path may stray 3 columns from it, and
  // the band has 2 more on each side as a border.
  const int column = static_cast<int>(std::lround(edge)) - context.word.box.left;
  const int reach = std::max(static_cast<int>(context.places.pitch / 10), 2);
  const CutBand band = MakeCutBand(context, column - reach - kBorder, column + reach + kBorder);
  ResegCut cut;
  cut.confidence = kSureCut;
  CutPaths paths(context, band, kBorder, 2 * reach, CutPaths::Scores::kIgnored);
  // No cost is too high, since the word has to be cut here whatever ink is in the way. If there is
  // still no path, a straight line at the edge takes its place.
  if (paths.Pick(0, INT_MAX)) {
    cut.path = paths.path();
  } else {
    cut.path.push_back(static_cast<uint16_t>(std::clamp(column, 0, context.image.width - 1)));
  }
  CompletePath(context.image.height, cut.path);
  MeasureCut(context, reach, cut);
  return cut;
}

// --- Cuts inside a letter that reads badly ---

// The ink between two cuts. That of italics is set upright, so that a straight way down follows
// their strokes.
class UprightInk {
 public:
  UprightInk(const ResegContext& context, const ResegCut& left, const ResegCut& right)
      : context_(context), left_(left), right_(right) {
    // Upright print needs no copy; `image_` stays empty, and the other methods must ask for `lean`
    // before they use it or LeanAt(), which would divide by 0.
    if (context.lean == 0) return;
    const ByteMap& word = context.image;
    // Row y moves right by y / lean columns, 3 for row 12 with a lean of 4. The extra width holds
    // the bottom row, which moves furthest.
    image_.Reset(word.width + LeanAt(word.height - 1), word.height);
    for (int y = 0; y < word.height; ++y) {
      const auto row = static_cast<size_t>(y);
      // An empty path is an end of the word, so the row is taken up to the image's side. Where the
      // two cuts cross, the row stays empty.
      const int first = left.path.empty() ? 0 : left.path[row];
      const int last = right.path.empty() ? word.width - 1 : right.path[row];
      if (first <= last) {
        std::copy(word.Row(y) + first, word.Row(y) + last + 1, image_.Row(y) + first + LeanAt(y));
      }
    }
  }

  CutBand Band() const {
    if (context_.lean == 0) return MakeCutBand(context_, left_.left_x, right_.right_x);
    // Without any ink the range stays reversed, first after last.
    int first = image_.width, last = 0;
    for (int y = 0; y < image_.height; ++y) {
      const uint8_t* row = image_.Row(y);
      for (int x = 0; x < image_.width; ++x) {
        if (row[x] == 0) continue;
        first = std::min(first, x);
        last = std::max(last, x);
      }
    }
    return MakeCutBand(image_, false, first, last);
  }

  EngineVector<uint16_t> PathInWord(EngineVector<uint16_t> path) const {
    // Comes first because the loop below goes through all rows of the image. There each column
    // moves back by what its row was shifted: 23 in row 12 becomes 20 with a lean of 4.
    CompletePath(context_.image.height, path);
    if (context_.lean == 0) return path;
    for (int y = 0; y < context_.image.height; ++y) {
      uint16_t& x = path[static_cast<size_t>(y)];
      x = static_cast<uint16_t>(std::clamp(x - LeanAt(y), 0, context_.image.width - 1));
    }
    return path;
  }

 private:
  int LeanAt(int y) const { return y / context_.lean; }

  const ResegContext& context_;
  const ResegCut& left_;
  const ResegCut& right_;
  ByteMap image_;
};

}  // namespace

// Adds to the context's cuts without emptying them, so they must be empty before.
void ResegCutsBuild(ResegContext& context) {
  if (context.places.IsNone()) {
    CutsBuilder(context).Build();
    return;
  }
  const PlaceRange range = WordPlaces(context.word);
  ResegCut first, last;
  first.confidence = last.confidence = kSureCut;
  last.left_x = last.right_x = last.position = context.image.width - 1;
  context.cuts.push_back(std::move(first));
  // The first place begins at the word's start, which is a cut already, so n places give n - 1
  // cuts between the ends. They go in as the places follow each other and are not merged.
  for (int place = range.first + 1; place < range.end; ++place) {
    context.cuts.push_back(CutAtEdge(context, context.places.LeftEdge(place)));
  }
  context.cuts.push_back(std::move(last));
}

EngineVector<ResegCut> ResegFindCuts(const ResegContext& context, const ResegCut& left,
                                     const ResegCut& right) {
  constexpr size_t kMostCuts = 3;
  EngineVector<ResegCut> cuts;
  const UprightInk ink(context, left, right);
  const CutBand band = ink.Band();
  if (band.Width() < 1 || band.rows == 0) return cuts;
  // The smallest of the three counts: a letter width of 23, a band of 30 columns and strokes of 4
  // allow 5, 14 and 3, so the border is 3.
  const int border =
      std::min({(context.letter_width + 2) / 5, band.Width() / 2 - 1, context.stroke_width - 1});
  // Where letters often touch, a cut may cross more ink.
  const int limit = CutCostLimit(context, band.rows, context.merged_class > 0 ? 0.5 : kMostInk);
  CutPaths paths(context, band, border, band.Width(), CutPaths::Scores::kIgnored);
  while (cuts.size() < kMostCuts && paths.Pick(context.letter_width / 5, limit)) {
    ResegCut cut;
    cut.confidence = PathConfidence(paths.cost(), limit);
    cut.path = ink.PathInWord(paths.path());
    // Measured in the word's own image, so the path must have been set back to its slant before.
    MeasureCut(context, 5, cut);
    // A cut that lands on or beyond its neighbours would leave no letter between them and break
    // the order from left to right. It doesn't count towards the three.
    if (cut.position <= left.position || cut.position >= right.position) continue;
    cuts.push_back(std::move(cut));
  }
  std::sort(cuts.begin(), cuts.end(),
            [](const ResegCut& a, const ResegCut& b) { return a.position < b.position; });
  return cuts;
}

}  // namespace dorvane
