/*
 * Finds small round blobs above the height of an x and follows each down a slight slant to the
 * first ink below it. The pairs serve to put each dot right behind its stem in the word's chain,
 * and to tell when a letter's reading doesn't suit the dots in its box. They point to the word's
 * own blobs, and without known line measures there are none.
 */
#include "engine/words/cut/hanging_dots.h"

#include <algorithm>
#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter.h"
#include "engine/lines/blob.h"

namespace dorvane {
namespace {

constexpr int kSlant = 5;  // so many rows down, ink that leans a little is a column further left

bool HasInkAt(const Blob& blob, int x, int y) {
  return x >= blob.box.left && x <= blob.box.right && y >= blob.box.top && y <= blob.box.bottom &&
         std::any_of(blob.spans.begin(), blob.spans.end(), [x, y](const Span& span) {
           return span.row == y && span.first <= x && span.last >= x;
         });
}

// As large as a stroke is wide, and above the height of an x.
bool MayBeDot(const Blob& blob, const LineReferences& line) {
  // With strokes 4 wide, the shorter side must be at least 3 and the longer at most 9. But 3 by 6
  // is too long, as 12 is more than 10.
  const int stroke = line.median_stroke_width;
  const int width = blob.box.Width(), height = blob.box.Height();
  return blob.box.bottom < line.baseline - line.x_height + 1 &&
         4 * std::min(width, height) >= 3 * stroke && std::max(width, height) <= 2 * stroke + 1 &&
         2 * std::max(width, height) <= 3 * std::min(width, height) + 1;
}

// The first ink below the dot.
HangingDot FindStem(const WordChunk& word, Blob& dot, int x_height) {
  const Rect& box = dot.box;
  for (int y = box.bottom + 1; y <= box.bottom + x_height / 2; ++y) {
    // From a dot with its middle at column 40, row 10, this looks at column 38 in row 20.
    const int x = box.MiddleX() - (y - box.MiddleY()) / kSlant;
    for (Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
      if (blob == &dot || (blob->flags & kBlobRemoved) != 0) continue;
      if (HasInkAt(*blob, x, y)) return {&dot, blob, x, y};
    }
  }
  return {};
}

}  // namespace

EngineVector<HangingDot> FindHangingDots(const WordChunk& word) {
  EngineVector<HangingDot> dots;
  // In Vietnamese, accents hang over the next letter, too.
  if (word.line == nullptr || !word.line->references.is_known || VietnameseEnabled()) return dots;
  const LineReferences& line = word.line->references;
  for (Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    if ((blob->flags & kBlobRemoved) != 0 || !MayBeDot(*blob, line)) continue;
    const HangingDot dot = FindStem(word, *blob, line.x_height);
    // Ink no higher than half an x, such as another dot, is no stem.
    if (dot.stem != nullptr && 2 * dot.stem->box.Height() > line.x_height) dots.push_back(dot);
  }
  return dots;
}

void MoveDotsToTheirStems(WordChunk& word) {
  const EngineVector<HangingDot> dots = FindHangingDots(word);
  for (auto dot = dots.rbegin(); dot != dots.rend(); ++dot) {  // the first one comes out in front
    BlobMoveBehind(word.blobs, *dot->dot, *dot->stem);
  }
}

bool HasStrangeDot(const EngineVector<HangingDot>& dots, const Letter& letter) {
  if (dots.empty() || letter.guesses == nullptr) return false;
  const int count = static_cast<int>(std::ranges::count_if(dots, [&letter](const HangingDot& dot) {
    const Rect &box = letter.box, &inner = dot.dot->box;
    return inner.left >= box.left && inner.right <= box.right && inner.top >= box.top &&
           dot.stem_x >= box.left && dot.stem_x <= box.right && dot.stem_y <= box.bottom;
  }));
  if (count == 0) return false;
  int fewest = 1, most = 1;  // pieces above letters
  for (const char c : letter.Text()) most = std::max(most, CharWeight(static_cast<uint8_t>(c)));
  if (letter.guesses->IsSingleChar()) fewest = most;
  // Several characters are strange only if none has a separate piece, a single one also if it
  // needs more dots than were found. With a weight of 3 and one dot, 1 < 2 holds; with a weight of
  // 2, 1 < 1 doesn't.
  return most == 1 || count < fewest - 1;
}

}  // namespace dorvane
