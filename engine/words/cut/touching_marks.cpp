#include "engine/words/cut/touching_marks.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/number_characters.h"
#include "engine/words/measure/letter_gaps.h"

namespace dorvane {
namespace {

// Where the mark lies in the letter's glyph: from row `top` on, behind column `neck`. The tail of a
// comma reaches back under the foot of the letter.
struct MarkPlace {
  bool Contains(int x, int y) const {
    x += is_italic ? ItalicLeanAt(y) : 0;
    return (y >= top && x > neck) || (y > foot && x >= tail);
  }

  int top;
  int neck;
  int foot;
  int tail;
  bool is_italic = false;  // its columns are those of the upright glyph then
};

// The last column with ink in these rows, or -1.
int RightEdge(const ByteMap& glyph, int first_row, int end_row) {
  int right = -1;
  for (int y = first_row; y < end_row; ++y) {
    const uint8_t* row = glyph.Row(y);
    for (int x = glyph.width - 1; x > right; --x) {
      if (row[x] != 0) right = x;
    }
  }
  return right;
}

// Low down a mark sticks out to the right of the letter's middle. It is as thick as a stroke, and
// thicker than the serif that leads to it.
std::optional<MarkPlace> FindMark(const ByteMap& glyph, int baseline, int x_height, int stroke) {
  const int top = std::max(baseline - x_height / 2, 0);
  const int body_top = std::max(baseline - 3 * x_height / 4, 0);
  if (top >= glyph.height) return std::nullopt;
  const int body_right = RightEdge(glyph, body_top, top);
  if (body_right < 0) return std::nullopt;

  // Column by column, the last one first.
  const int right = RightEdge(glyph, top, glyph.height);
  EngineVector<int> ink;
  for (int x = right; x > body_right; --x) {
    ink.push_back(0);
    for (int y = top; y < glyph.height; ++y) ink.back() += glyph.Row(y)[x] != 0;
  }
  const auto reach = ink.begin() + std::min<ptrdiff_t>(stroke, std::ssize(ink));
  const auto thickest = std::max_element(ink.begin(), reach);
  if (thickest == reach || *thickest < std::max({3 * stroke / 4, x_height / 5, 3}))
    return std::nullopt;
  const auto thinnest = std::min_element(thickest, ink.end());
  const int width = std::min(static_cast<int>(thinnest - ink.begin()), *thickest + *thickest / 3);
  if (3 * *thinnest > 2 * *thickest || 4 * width < 3 * std::min(stroke, *thickest))
    return std::nullopt;

  const int neck = right - width;
  const int tail = std::max(neck - stroke, 0);
  int foot = glyph.height - 1;
  while (foot > top && std::all_of(glyph.Row(foot), glyph.Row(foot) + tail,
                                   [](uint8_t pixel) { return pixel == 0; })) {
    --foot;
  }
  const bool has_tail = glyph.height - 1 - foot > x_height / 8;
  if (!has_tail) foot = glyph.height - 1;
  return MarkPlace{top, neck, foot, tail};
}

// The ink of the mark, or all other, as a letter of its own.
LetterPointer CutOut(const Letter& whole, const ByteMap& glyph, const MarkPlace& place,
                     bool is_mark) {
  LetterPointer part(LetterAlloc());
  part->glyph = glyph;
  for (int y = 0; y < glyph.height; ++y) {
    for (int x = 0; x < glyph.width; ++x) {
      if (place.Contains(x, y) != is_mark) part->glyph.Row(y)[x] = 0;
    }
  }
  int top = 0, left = 0;
  ByteMapInkBox(part->glyph, top, left);
  part->box.left = whole.box.left + left;
  part->box.top = whole.box.top + top;
  part->box.right = part->box.left + part->glyph.width - 1;
  part->box.bottom = part->box.top + part->glyph.height - 1;
  part->piece_count = is_mark ? 1 : whole.piece_count;
  part->flags = is_mark ? kCutLeft : kCutRight;
  return part;
}

// How well it reads as a mark. Commas go below the letter; full stops don't, and are round.
int MarkConfidence(const Letter& mark, const Letter& body, int x_height) {
  const bool goes_below = mark.box.bottom - body.box.bottom > x_height / 8;
  if (!goes_below && 2 * mark.box.Height() > 3 * mark.box.Width()) return 0;
  const Guess* guess = LetterFindGuess(mark, goes_below ? "," : ".");
  return guess != nullptr ? guess->confidence : 0;
}

// The letter alone, and behind it the mark; null when that reads too weakly, or the two worse than
// the whole, which is worth `confidence`.
Letter* PartMark(const WordChunk& word, const Letter& whole, int confidence, int least_of_mark,
                 RunMode mode) {
  const LineReferences& line = word.line->references;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(whole, scratch);
  const bool is_italic = WordIsItalic(word);
  std::optional<MarkPlace> place =
      FindMark(is_italic ? UprightGlyph(glyph) : glyph, line.baseline - whole.box.top,
               line.x_height, std::max<int>(whole.stroke_width, 2));
  if (!place) return nullptr;
  place->is_italic = is_italic;
  LetterPointer body = CutOut(whole, glyph, *place, false),
                mark = CutOut(whole, glyph, *place, true);
  RecognizeLetter(word, *mark, mode, true);
  const int mark_confidence = MarkConfidence(*mark, *body, line.x_height);
  if (mark_confidence < least_of_mark ||
      RecognizeLetter(word, *body, mode, true) + mark_confidence <= 2 * confidence) {
    return nullptr;
  }
  body->next = mark.release();
  return body.release();
}

// No small letter has a piece of its own at the foot, but the arm of an f may hang over a full
// stop.
bool HasPieceAtFoot(const WordChunk& word, const Letter& letter) {
  const LineReferences& line = word.line->references;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    const Rect& box = blob->box;
    if (box.left > letter.box.MiddleX() && box.right <= letter.box.right &&
        box.top > line.baseline - line.x_height / 2 && box.bottom <= letter.box.bottom) {
      return true;
    }
  }
  return false;
}

// The foot of a 1 is as thick to the right of its stem as to the left. With a point behind it, it's
// thicker.
bool IsThickerAtRight(const Letter& letter) {
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  const int height = glyph.height;
  const auto ink_in = [&glyph](int row) {
    const uint8_t *const first = glyph.Row(row), *const end = first + glyph.width;
    const auto has_ink = [](uint8_t pixel) { return pixel != 0; };
    const auto left = std::find_if(first, end, has_ink) - first;
    const auto right =
        std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), has_ink);
    return std::pair(left, right.base() - first);
  };
  if (glyph.IsEmpty()) return false;
  const auto [stem, stem_end] = ink_in(height / 2);
  const auto aside = stem_end - stem;
  int left = 0, right = 0;
  for (int y = height * 2 / 3; y < height; ++y) {
    const auto [first, end] = ink_in(y);
    left += stem - first >= aside;
    right += end - stem_end >= aside;
  }
  return right > 1 && 2 * right >= 3 * left && 8 * right >= height;
}

// "12:15": no hour has a point.
bool IsInHour(const Letter& letter) {
  const Letter* behind = &letter;
  while (behind != nullptr && FigureLike(*behind) != 0) behind = behind->next;
  return behind != nullptr && behind->Text() == ":" && FirstReadingIs(behind->next, kDigit) &&
         FirstReadingIs(behind->next->next, kDigit);
}

// "1L25" is 11.25, and so may be "1125". At its start, "L25" is a code.
bool IsOneWithPoint(const Letter& letter, const Letter* before) {
  if (letter.next == nullptr || FigureLike(*letter.next) == 0 || IsInHour(*letter.next)) {
    return false;
  }
  if (!FirstReadingIs(before, kDigit) && !FirstReadingIs(letter.next, kDigit)) return false;
  const bool is_behind_figure = before != nullptr && FigureLike(*before) != 0;
  const bool may_be_one = ReadsSingleStroke(&letter) ? before == nullptr || is_behind_figure
                                                     : letter.Text() == "L" && is_behind_figure;
  return may_be_one && IsThickerAtRight(letter);
}

// What the letter's reading is worth. A capital behind a small letter is none: "pL" is "pl."
int WorthOf(const WordChunk& word, const Letter& letter, const Letter* before, bool holds_point) {
  constexpr int kStrange = 300;
  const int confidence = LetterTopConfidence(&letter);
  const bool is_strange = (FirstReadingIs(&letter, kCapital) && before != nullptr &&
                           FirstReadingIs(before, kSmallLetter)) ||
                          (FirstReadingIs(&letter, kSmallLetter) && HasPieceAtFoot(word, letter)) ||
                          holds_point;
  return is_strange ? std::min(confidence, kStrange) : confidence;
}

}  // namespace

void PartTouchingMarks(WordChunk& word, RunMode mode) {
  constexpr int kSure = 700;
  constexpr int kReadable = 400;
  constexpr int kLikely = 300;  // between figures, where hardly anything else stands
  if (word.line == nullptr || !word.line->references.is_known) return;
  const LineReferences& line = word.line->references;
  const Letter* before = nullptr;
  for (Letter** link = &word.letters; *link != nullptr; before = *link, link = &(*link)->next) {
    Letter* whole = *link;
    const Letter* next = whole->next;
    const bool holds_point = IsOneWithPoint(*whole, before);
    const bool is_last = next == nullptr || CharIsBracket(next->FirstCode()) ||
                         next->box.bottom < line.baseline - line.x_height / 2 || holds_point;
    const int confidence = WorthOf(word, *whole, before, holds_point);
    if (!is_last || confidence >= kSure) continue;
    Letter* parted = PartMark(word, *whole, confidence, holds_point ? kLikely : kReadable, mode);
    if (parted == nullptr) continue;
    parted->next->next = std::exchange(whole->next, nullptr);
    *link = parted;
    LetterFree(whole);
    link = &parted->next;
  }
}

}  // namespace dorvane
