#include "engine/words/measure/raised_print.h"

#include <algorithm>

#include "engine/lines/blob.h"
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

}  // namespace

bool IsInRaisedPrint(const WordChunk& word, const Rect& box) {
  if (word.line == nullptr || !word.line->references.is_known) return false;
  const int32_t x_height = word.line->references.x_height;
  // Lines of marks and dirt don't know how high an x is.
  if (word.box.Height() > 4 * x_height) return false;
  // Words at the ends of a line that leans or curves may stand above its baseline as a whole.
  const int32_t baseline = std::min(word.line->references.baseline, word.box.bottom);
  const auto is_raised = [baseline, x_height](const Rect& other) {
    const int32_t rise = baseline - other.bottom;
    return rise > 1 && 5 * rise >= x_height;
  };
  if (!is_raised(box)) return false;
  // Of the blobs that are raised side by side, one must be a figure or a letter, which are higher
  // than degree signs and most quotation marks. Narrow ones that look alike are strokes of those.
  int blobs = 0, narrow = 0;
  int32_t least_height = 0, most_height = 0;
  bool has_box = false, has_figure = false;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    const Rect& other = blob->box;
    if (!is_raised(other) || HasInkBelow(word, *blob)) {
      if (has_box) break;
      blobs = narrow = 0;
      has_figure = false;
      continue;
    }
    const int32_t height = other.Height();
    least_height = blobs > 0 ? std::min(least_height, height) : height;
    most_height = blobs > 0 ? std::max(most_height, height) : height;
    ++blobs;
    narrow += 9 * other.Width() <= 5 * height;
    has_box |= other.left <= box.right && other.right >= box.left;
    has_figure |= 4 * height >= 3 * x_height && 3 * (baseline - other.bottom) >= x_height;
  }
  const bool are_strokes = narrow == blobs && most_height - least_height <= most_height / 16 + 1;
  return has_box && has_figure && blobs > 1 && !are_strokes;
}

}  // namespace dorvane
