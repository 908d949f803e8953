#include "engine/classify/ink_decisions.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

bool StartsWithEither(const Letter& letter, char a, char b) {
  const Guess* first = letter.guesses;
  return first != nullptr && first->confidence != 0 && (first->text[0] == a || first->text[0] == b);
}

// The lowest ink row of each column, -1 for columns without ink.
EngineVector<int32_t> ColumnBottoms(const ByteMap& glyph) {
  EngineVector<int32_t> bottoms(static_cast<size_t>(glyph.width), -1);
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* row = glyph.Row(y);
    for (int x = 0; x < glyph.width; ++x) {
      if (row[x] != 0) bottoms[static_cast<size_t>(x)] = y;
    }
  }
  return bottoms;
}

// The lower outline of a b or an h.
class BhOutline {
 public:
  enum class Answer { kUndecided, kB, kH };

  explicit BhOutline(Letter& letter) : stroke_(letter.stroke_width) {
    ByteMap glyph;
    ByteMapFromRuns(letter, glyph);
    bottoms_ = ColumnBottoms(glyph);
    width_ = glyph.width;
    last_row_ = glyph.height - 1;
  }

  Answer Decide() const {
    // A b may have broken below, but its bowl still ends in a curve.
    if (HasGap()) return EndsHigh(width_ - 1) ? Answer::kUndecided : Answer::kH;
    return RightSideIsRaised() ? Answer::kB : Answer::kUndecided;
  }

 private:
  int Bottom(int column) const { return bottoms_[static_cast<size_t>(column)]; }

  // The opening between the legs of an h: behind the foot of the stem the outline rises, stays up
  // for at least half a stroke and then falls back to the second foot.
  bool HasGap() const {
    const int end = width_ - 1 - stroke_ / 2;
    int foot = 0;
    while (foot < end && Bottom(foot) < last_row_ - last_row_ / 8) ++foot;
    const int fall = (last_row_ + 4) / 8;
    int leg = foot;  // the column before the second leg
    while (leg < end && Bottom(leg + 1) - Bottom(leg) <= fall) ++leg;
    if (leg >= end || leg < 1) return false;

    const int rows =
        (stroke_ * CurrentResolution().y + CurrentResolution().x / 2) / CurrentResolution().x;
    const int highest_foot = last_row_ - (rows + 1) / 2;
    const int needed = (stroke_ + 1) / 2;
    int raised = 0;
    const int scan_end = std::max(leg + 1, width_ - 1);
    for (int x = std::max(foot + 1, leg - (stroke_ + 1) / 2); x < scan_end; ++x) {
      if (Bottom(x) <= highest_foot) {
        if (++raised >= needed && x >= leg) return true;
      } else if (x > leg) {
        break;
      } else {
        raised = 0;
      }
    }
    return false;
  }

  bool EndsHigh(int column) const {
    return last_row_ - Bottom(column) >= std::max((last_row_ + 1) / 16, 2);
  }

  // The bowl of a b ends in a curve.
  bool RightSideIsRaised() const {
    int raised = 0;
    for (int x = std::max(width_ - 1 - stroke_, 0); x < width_; ++x) raised += EndsHigh(x);
    return raised >= stroke_ - (stroke_ + 2) / 4;
  }

  int stroke_;
  int width_ = 0;
  int last_row_ = 0;
  EngineVector<int32_t> bottoms_;
};

// How many pixels of the row follow one another, at most.
int LongestRun(const ByteMap& glyph, int y) {
  const uint8_t* row = glyph.Row(y);
  int longest = 0, run = 0;
  for (int x = 0; x < glyph.width; ++x) {
    run = row[x] != 0 ? run + 1 : 0;
    longest = std::max(longest, run);
  }
  return longest;
}

// Whether a bar crosses the middle of the letter, with white above and below. It counts little in a
// comparison of whole glyphs, but of the round letters only an e has one.
bool HasCrossbar(Letter& letter) {
  ByteMap glyph;
  ByteMapFromRuns(letter, glyph);
  const auto is_bar = [&](int y) { return 4 * LongestRun(glyph, y) >= 3 * glyph.width; };
  const int last = glyph.height - 1 - glyph.height / 4;
  int top = glyph.height / 5;  // here the arc of a round letter is as long as a bar, if it's heavy
  while (top <= last && is_bar(top)) ++top;  // of a filled letter or a heavy arc
  while (top <= last && !is_bar(top)) ++top;
  int below = top;
  while (below <= last && is_bar(below)) ++below;
  return top <= last && below <= last;
}

enum class Mark { kUndecided, kComma, kPeriod };

// The thin tail of a comma may have broken off. What is left of it hangs from the right half of the
// dot, for more than one row.
bool HasRestOfTail(const Blob& blob) {
  constexpr size_t kRows = 2, kFewestRows = 6;
  if (blob.spans.size() < kFewestRows) return false;
  return std::all_of(blob.spans.end() - kRows, blob.spans.end(), [&blob](const Span& span) {
    return 2 * span.first > blob.box.left + blob.box.right;
  });
}

// A comma is longer than wide, and long for the thickness of its stroke.
Mark CommaPeriodShape(const Letter& letter) {
  const Blob& blob = *letter.combs->blob;
  if (blob.spans.empty()) return Mark::kUndecided;
  if (HasRestOfTail(blob)) return Mark::kComma;
  EngineVector<int32_t> lengths;
  for (const Span& span : blob.spans) lengths.push_back(span.last - span.first + 1);

  const int height = letter.box.Height();
  const int y = CurrentResolution().y;
  const int length = (height * CurrentResolution().x + y / 2) / y;
  if (length <= letter.box.Width()) return Mark::kPeriod;
  const int ratio = length * 64 / Median(lengths);
  if (ratio >= 121) {
    const Span& top = blob.spans.front();
    const Span& bottom = blob.spans.back();
    const bool is_tiny_box =
        ratio == 128 && height <= 4 && top.first == bottom.first && top.last == bottom.last;
    return is_tiny_box ? Mark::kPeriod : Mark::kComma;
  }
  return ratio < 90 || height < 8 ? Mark::kPeriod : Mark::kUndecided;
}

}  // namespace

void BhDecision(Letter& letter) {
  if (!StartsWithEither(letter, 'b', 'h') || letter.combs == nullptr) return;
  Guess* b = LetterFindGuess(letter, "b");
  Guess* h = LetterFindGuess(letter, "h");
  if (b == nullptr && h == nullptr) return;
  const BhOutline::Answer answer = BhOutline(letter).Decide();
  if (answer == BhOutline::Answer::kB) LetterPreferGuess(letter, b, h, 'b');
  if (answer == BhOutline::Answer::kH) LetterPreferGuess(letter, h, b, 'h');
}

void EDecision(Letter& letter) {
  constexpr std::string_view kOtherRound = "cCoO";
  const auto is_other = [&](const Guess& guess) {
    return guess.IsSingleChar() && kOtherRound.find(guess.text[0]) != kOtherRound.npos;
  };
  Guess* first = letter.guesses;
  Guess* e = LetterFindGuess(letter, "e");
  if (e == nullptr || letter.combs == nullptr || (e != first && !is_other(*first)) ||
      !HasCrossbar(letter)) {
    return;
  }
  if (e != first) {
    LetterPreferGuess(letter, e, first, 'e');
    // The capitals that look like a c or an o would make the word's small letters doubtful.
    Guess* cursor = letter.guesses;
    while (const Guess* guess = LetterNextGuess(letter, cursor)) {
      if (CharClassTest(guess->FirstCode(), kCapital)) LetterRemoveGuess(letter, cursor);
    }
    return;
  }
  // Templates and bar agree, so that no lexicon may ask for a c.
  Guess* cursor = first;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if (is_other(*cursor)) LetterRemoveGuess(letter, cursor);
  }
}

void CommaPeriodDecision(Letter& letter) {
  if (!StartsWithEither(letter, ',', '.')) return;
  if (letter.combs == nullptr || letter.combs->next != nullptr) return;
  Guess* comma = LetterFindGuess(letter, ",");
  Guess* period = LetterFindGuess(letter, ".");
  const Mark mark = CommaPeriodShape(letter);
  if (mark == Mark::kComma) LetterPreferGuess(letter, comma, period, ',');
  if (mark == Mark::kPeriod) LetterPreferGuess(letter, period, comma, '.');
}

}  // namespace dorvane
