#include "engine/words/measure/raised_print.h"

#include <algorithm>
#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_properties.h"
#include "engine/classify/letter.h"
#include "engine/lines/blob.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// As below the upper part of a broken letter, or of a question mark. The one that leans doesn't
// stand over its dot, but it ends there.
bool HasInkBelow(const WordChunk& word, const Blob& upper) {
  const Rect& box = upper.box;
  const Span& end = upper.spans.back();
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    const Rect& other = blob->box;
    if (other.top <= box.bottom) continue;
    const int32_t shared = std::min(box.right, other.right) - std::max(box.left, other.left) + 1;
    if (2 * shared >= std::min(box.Width(), other.Width()) ||
        (end.first <= other.right && end.last >= other.left)) {
      return true;
    }
  }
  return false;
}

// What is raised side by side, from left to right.
class RaisedRun {
 public:
  RaisedRun(const WordChunk& word, const Rect& asked)
      : x_height_(word.line->references.x_height),
        // Words at the ends of a line that leans or curves may stand above its baseline as a whole.
        baseline_(std::min(word.line->references.baseline, word.box.bottom)),
        asked_(asked) {
    const int32_t height = word.box.Height();
    if (height <= 4 * x_height_) return;
    // A line of small print says nothing of a price in large type. Its old-style figures may hang.
    x_height_ = height / 3;
    baseline_ = word.box.bottom - height / 4;
  }

  bool IsRaised(const Rect& box) const {
    const int32_t rise = baseline_ - box.bottom;
    return rise > 1 && 8 * rise >= x_height_;
  }

  void Add(const Rect& box) {
    const int32_t height = box.Height();
    least_height_ = pieces_ > 0 ? std::min(least_height_, height) : height;
    most_height_ = pieces_ > 0 ? std::max(most_height_, height) : height;
    ++pieces_;
    narrow_pieces_ += 9 * box.Width() <= 5 * height;
    has_asked_ |= box.left <= asked_.right && box.right >= asked_.left;
    has_figure_ |= 4 * height >= 3 * x_height_ && 3 * (baseline_ - box.bottom) >= x_height_;
  }

  // Behind its last piece. False when it's the one with the box that was asked for.
  bool End() {
    if (has_asked_) return false;
    pieces_ = narrow_pieces_ = 0;
    has_figure_ = false;
    return true;
  }

  // One piece must be a figure or a letter, which are higher than degree signs and most quotation
  // marks. Narrow ones that look alike are strokes of those.
  bool IsPrintAroundAsked() const {
    const bool are_strokes =
        narrow_pieces_ == pieces_ && most_height_ - least_height_ <= most_height_ / 16 + 1;
    return has_asked_ && has_figure_ && pieces_ > 1 && !are_strokes;
  }

 private:
  int32_t x_height_, baseline_;
  Rect asked_;
  int pieces_ = 0, narrow_pieces_ = 0;
  int32_t least_height_ = 0, most_height_ = 0;
  bool has_asked_ = false, has_figure_ = false;
};

}  // namespace

bool IsInRaisedPrint(const WordChunk& word, const Rect& box) {
  if (word.line == nullptr || !word.line->references.is_known) return false;
  // Lines of marks and dirt don't know how high an x is.
  if (word.box.Height() > 8 * word.line->references.x_height) return false;
  RaisedRun run(word, box);
  if (!run.IsRaised(box)) return false;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    if (run.IsRaised(blob->box) && !HasInkBelow(word, *blob)) {
      run.Add(blob->box);
    } else if (!run.End()) {
      break;
    }
  }
  // Finished words have their letters alone.
  const Letter* letter = word.blobs == nullptr ? word.letters : nullptr;
  for (; letter != nullptr; letter = letter->next) {
    if (run.IsRaised(letter->box)) {
      run.Add(letter->box);
    } else if (!run.End()) {
      break;
    }
  }
  return run.IsPrintAroundAsked();
}

bool IsPointOfRaised(const Rect& point, const Rect& pence) {
  return 3 * std::abs(pence.bottom - point.bottom) <= point.Height() + 3;
}

bool IsRaisedBehind(const Letter& before, const Letter& letter) {
  const int height = before.box.Height();
  const bool is_small =
      FirstReadingIs(&before, kLetterClass) || 10 * letter.box.Height() <= 9 * height;
  return (FirstReadingIs(&letter, kDigit) || ReadsAsStroke(&letter)) && is_small &&
         3 * (before.box.bottom - letter.box.bottom) >= height &&
         4 * (letter.box.top - before.box.top) <= height;
}

bool MayStandBesideHanging(const Letter& hanging, const Letter& figure) {
  if (!FirstReadingIs(&hanging, kDigit) ||
      (OldStyleExtent(hanging.FirstCode()) & kBottomAtDescender) == 0) {
    return false;
  }
  const bool is_digit = FirstReadingIs(&figure, kDigit);
  const int extent = is_digit ? OldStyleExtent(figure.FirstCode()) : kBottomAtBaseline;
  const int ninths = is_digit && (extent & kTopAtCapitalLine) != 0 ? 7 : 5;
  return (extent & kBottomAtBaseline) != 0 &&
         9 * figure.box.Height() >= ninths * hanging.box.Height();
}

bool IsInIndex(const WordChunk& word, const Letter& letter) {
  if (!FirstReadingIs(&letter, kLetterOrDigit) || word.line == nullptr ||
      !word.line->references.is_known) {
    return false;
  }
  const Rect& box = letter.box;
  if (word.blobs == nullptr && word.letters == nullptr) return false;
  const int32_t x_height = word.line->references.x_height;
  const int32_t baseline = word.line->references.baseline, mean_line = baseline - x_height;
  const Rect& first = word.blobs != nullptr ? word.blobs->box : word.letters->box;
  const bool is_word_low = 8 * (first.top - mean_line) > x_height;
  const bool is_mark = 5 * box.Height() < 3 * x_height;
  return !is_word_low && !is_mark && 4 * (box.top - mean_line) > x_height &&
         3 * (box.bottom - baseline) > x_height;
}

bool IsVerseNumber(const WordChunk& word, const Letter& letter) {
  // What was cut from its neighbour may be a part of a Y, and a 0 may be a degree sign.
  if (&letter != word.letters || letter.next == nullptr || letter.HasFlags(kCutRight) ||
      !FirstReadingIs(&letter, kDigit) || letter.Text() == "0" || word.line == nullptr ||
      !word.line->references.is_known) {
    return false;
  }
  const Rect& box = letter.box;
  const int32_t x_height = word.line->references.x_height;
  const int32_t baseline = std::min(word.line->references.baseline, word.box.bottom);
  const auto is_raised = [=](const Rect& b) { return 3 * (baseline - b.bottom) > x_height; };
  // Apostrophes are short and narrow.
  const int32_t top = baseline - box.top;
  const bool is_figure = 9 * box.Height() >= 4 * top || 5 * box.Width() >= 3 * box.Height();
  return is_raised(box) && !is_raised(letter.next->box) && top > x_height && is_figure;
}

}  // namespace dorvane
