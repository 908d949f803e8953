#include "engine/words/cut/specks.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/lines/worn_dot.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"
#include "engine/words/building/word_building.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// The usual length of a run of ink. Most runs cross a stem, but in a word of few letters they may
// cross one that has filled in, or the foot of a 2. Then the line knows better. And where a whole
// line has filled in, strokes are at least no wider than those of fat types.
int StrokeWidth(const WordChunk& word) {
  constexpr int kFewBlobs = 3, kFattestOfX = 3;
  const LineReferences& line = word.line->references;
  EngineVector<int32_t> runs;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    for (const Span& span : blob->spans) runs.push_back(span.last - span.first + 1);
  }
  if (runs.empty()) return 0;
  const int own = Median(runs), usual = line.median_stroke_width;
  const bool is_longer = WordBlobCount(word) <= kFewBlobs ? own > usual : 2 * own > 3 * usual;
  const int stroke = usual > 0 && is_longer ? usual : own;
  return line.x_height > 0 ? std::min(stroke, line.x_height / kFattestOfX) : stroke;
}

// What lies so near to other ink may have broken off it.
bool TouchesOther(const WordChunk& word, const Blob& blob) {
  for (const Blob* other = word.blobs; other != nullptr; other = other->next) {
    if (other == &blob) continue;
    const Rect &a = blob.box, &b = other->box;
    const int across = std::max(a.left - b.right, b.left - a.right);
    const int down = std::max(a.top - b.bottom, b.top - a.bottom);
    if (std::max(across, down) <= 1) return true;
  }
  return false;
}

// Whether it's no piece of a letter, but would be read as a mark: there is white between its
// columns and those of all other ink, or it lies at the baseline with white all around.
bool StandsApart(const WordChunk& word, const Blob& blob, int stroke) {
  constexpr int kLeastGap = 3;
  const auto is_near = [](const Rect& a, int first, int last, int gap) {
    return a.left - last < gap && first - a.right < gap;
  };
  const Rect& box = blob.box;
  const LineReferences& line = word.line->references;
  bool has_own_columns = true;
  bool is_low = line.is_known && box.bottom >= line.baseline - stroke;
  for (const Blob* other = word.blobs; other != nullptr; other = other->next) {
    if (other == &blob || !is_near(box, other->box.left, other->box.right, stroke + kLeastGap)) {
      continue;
    }
    has_own_columns &= !is_near(box, other->box.left, other->box.right, kLeastGap);
    is_low &= std::ranges::none_of(other->spans, [&](const Span& span) {
      return span.row >= box.top - stroke && span.row <= box.bottom + stroke &&
             is_near(box, span.first, span.last, stroke + 1);
    });
  }
  return has_own_columns || is_low;
}

// Above the middle of a letter like x, where only quotes and the like stand.
bool IsAboveMiddle(const WordChunk& word, const Blob& blob) {
  const LineReferences& line = word.line->references;
  return line.is_known && 2 * (line.baseline - blob.box.bottom) > line.x_height;
}

bool IsDotInWord(const WordChunk& word, const Blob& blob) {
  const LineReferences& line = word.line->references;
  if (!line.is_known) return false;
  const Blob* other = word.blobs;
  while (other != nullptr &&
         !IsDotOfStem(blob.box, {other->box, other->pixel_count, std::ssize(other->spans)},
                      line.x_height)) {
    other = other->next;
  }
  return other != nullptr;
}

// The point of a question or an exclamation mark, which ends as high above the baseline as no
// letter does.
bool IsPointOfMark(const WordChunk& word, const Blob& blob) {
  const LineReferences& line = word.line->references;
  const Rect& point = blob.box;
  if (!line.is_known || 6 * std::abs(line.baseline - point.bottom) > line.x_height) return false;
  for (const Blob* other = word.blobs; other != nullptr; other = other->next) {
    const Rect& mark = other->box;
    const int gap = point.top - mark.bottom;
    if (mark.left <= point.left && point.right <= mark.right && 0 < gap &&
        2 * gap < line.x_height && mark.top < line.baseline - line.x_height &&
        2 * mark.Height() > line.x_height) {
      return true;
    }
  }
  return false;
}

// Whether it stands where a full stop does. In fat print these are small beside its strokes.
bool IsAtFootOfLetter(const WordChunk& word, const Blob& blob) {
  const LineReferences& line = word.line->references;
  if (line.dot_ink == 0) return false;
  const Blob* other = word.blobs;
  while (other != nullptr &&
         (other == &blob || !IsWornFullStop(blob.box, blob.pixel_count, other->box, line))) {
    other = other->next;
  }
  return other != nullptr;
}

// Whether it's the point of an amount: it has white on both sides, unlike the broken foot of a 1,
// and more of it than dirt.
bool IsPointOfAmount(const WordChunk& word, const Blob& blob) {
  constexpr int kLeastWhite = 8;  // for one part of the x-height
  const LineReferences& line = word.line->references;
  const Rect& point = blob.box;
  const Blob *before = nullptr, *behind = nullptr;
  for (const Blob* other = word.blobs; other != nullptr; other = other->next) {
    const Rect& box = other->box;
    if (box.right < point.left && (before == nullptr || box.right > before->box.right)) {
      before = other;
    }
    if (box.left > point.right && (behind == nullptr || box.left < behind->box.left)) {
      behind = other;
    }
  }
  if (before == nullptr || behind == nullptr) return false;
  const int white = std::min(point.left - before->box.right, behind->box.left - point.right) - 1;
  return kLeastWhite * white > line.x_height &&
         PartsFigures(point, blob.pixel_count, before->box, behind->box, line);
}

// As few words have. Where nobody knows how large dots are, each may.
bool HasLessThanADot(const WordChunk& word) {
  const int64_t dot = word.line->references.dot_ink;
  const Blob* blob = word.blobs;
  while (blob != nullptr && dot > 0 && blob->pixel_count >= dot) blob = blob->next;
  return blob != nullptr;
}

// Whether the ink is too small for any mark in print of such strokes.
bool IsSpeck(const WordChunk& word, const Blob& blob, int64_t stroke) {
  constexpr int kThinnestStroke = 5;  // thinner print falls into pieces as small as specks
  const int64_t square = stroke * stroke, ink = blob.pixel_count;
  const int64_t dot = word.line->references.dot_ink;
  if (2 * ink >= square || (dot > 0 && ink >= dot) || IsPointOfMark(word, blob) ||
      IsAtFootOfLetter(word, blob)) {
    return false;
  }
  if (StandsApart(word, blob, static_cast<int>(stroke))) {
    // Even the smallest full stop fills three tenths of a square of the stroke's width, and a
    // quote half of it.
    if (IsAboveMiddle(word, blob)) return 2 * ink < square;
    return 10 * ink < (IsPointOfAmount(word, blob) ? square : 3 * square);
  }
  return stroke >= kThinnestStroke && 3 * ink < square && !TouchesOther(word, blob) &&
         !IsDotInWord(word, blob) && !IsDotOfPair(word, blob.box);
}

// Whether it reads as a small mark, but has less ink than those of the text.
bool IsSpeckReadAsMark(const Letter& letter, const LineReferences& line) {
  constexpr std::string_view kQuotes = "'`\x91\x92", kOthers = ".,-\xB7";
  const std::string_view text = letter.Text();
  const bool is_quote = text.size() == 1 && kQuotes.find(text) != kQuotes.npos;
  if (!is_quote && (text.size() != 1 || kOthers.find(text) == kOthers.npos)) return false;
  const int64_t ink = LetterPixelCount(letter);
  const bool is_less_than_quote = is_quote && ink <= line.dot_ink;
  return ink > 0 && (is_less_than_quote || IsLessThanADot(letter.box, ink, line));
}

// Whether it ends above the foot of the line and of the letters beside it. Some figures hang below
// the line, but then they begin as low as an x does.
bool Floats(const TextLineRec& line, const Letter& mark, const Letter* before,
            const Letter* behind) {
  const std::optional<int32_t> baseline = BaselineUnder(line, mark);
  if (!baseline || !FirstReadingIs(before != nullptr ? before : behind, kLetterOrDigit)) {
    return false;
  }
  const bool is_in_number = FirstReadingIs(before, kDigit) && FirstReadingIs(behind, kDigit);
  int32_t foot = *baseline;
  for (const Letter* beside : {before, behind}) {
    if (FirstReadingIs(beside, kLetterOrDigit)) foot = std::min(foot, beside->box.bottom);
    if (is_in_number) foot = std::min(foot, beside->box.top + line.references.x_height);
  }
  return 5 * (foot - mark.box.bottom) > line.references.x_height;
}

// Print has no full stop that floats. In small pictures of text nothing is so exact. `before` and
// `behind` are the letters beside it, of which there is one.
bool IsFloatingFullStop(const TextLineRec& line, const Letter& letter, const Letter* before,
                        const Letter* behind) {
  constexpr int kLeastXHeight = 15;
  return line.references.x_height >= kLeastXHeight && letter.Text() == "." &&
         Floats(line, letter, before, behind);
}

// `before` and `behind` are the letters beside it.
bool IsSpeckBeside(const TextLineRec& line, const Letter& mark, const Letter* before,
                   const Letter* behind) {
  if (before == nullptr && behind == nullptr) return false;
  // Between letters no full stop is expected, but many a speck.
  const bool may_stand =
      behind == nullptr || (FirstReadingIs(before, kDigit) && FirstReadingIs(behind, kDigit));
  if (before != nullptr && may_stand && mark.Text() == ".") {
    const int64_t ink = LetterPixelCount(mark);
    if (IsWornFullStop(mark.box, ink, before->box, line.references) ||
        (behind != nullptr &&
         PartsFigures(mark.box, ink, before->box, behind->box, line.references))) {
      return false;
    }
  }
  return IsSpeckReadAsMark(mark, line.references) || IsFloatingFullStop(line, mark, before, behind);
}

}  // namespace

bool IsDotOfPair(const WordChunk& word, const Rect& dot) {
  if (word.line == nullptr) return false;
  const int reach = word.line->references.x_height / 2;
  const auto is_twin = [&](const Rect& box) {
    const int gap = std::max(box.left - dot.right, dot.left - box.right);
    return gap > 0 && gap <= reach && std::abs(box.top - dot.top) <= 1 &&
           std::abs(box.bottom - dot.bottom) <= 1;
  };
  const auto is_letter = [&](const Rect& box) {
    return box.left <= dot.left && dot.right <= box.right && box.Height() > reach &&
           dot.bottom < box.top && box.top - dot.bottom <= reach;
  };
  bool has_twin = false, has_letter = false;
  for (const Blob* other = word.blobs; other != nullptr; other = other->next) {
    has_twin |= is_twin(other->box);
    has_letter |= is_letter(other->box);
  }
  return has_twin && has_letter;
}

void DropSpecks(WordChunk& word) {
  assert(word.letters == nullptr);
  const int64_t stroke = HasLessThanADot(word) ? StrokeWidth(word) : 0;
  const auto is_speck = [&](const Blob& blob) { return IsSpeck(word, blob, stroke); };
  const Blob* ink = word.blobs;
  while (ink != nullptr && is_speck(*ink)) ink = ink->next;
  if (ink == nullptr) return;  // a dash, whose runs are no strokes
  word.box = {};
  for (Blob** link = &word.blobs; *link != nullptr;) {
    Blob* blob = *link;
    if (is_speck(*blob)) {
      *link = blob->next;
      BlobFree(blob);
    } else {
      BoxUnion(word.box, blob->box);
      link = &blob->next;
    }
  }
}

void DropSpecksAmongLetters(WordChunk& word) {
  Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr;) {
    Letter* const mark = std::exchange(letter, letter->next);
    if (!IsSpeckBeside(*word.line, *mark, before, letter)) {
      before = mark;
      continue;
    }
    WordRemoveLetter(word, mark);
    if (before != nullptr && letter != nullptr &&
        letter->box.left - before->box.right > SpacingOf(word).word_gap) {
      before->flags |= kBlankBehind;
    }
  }
}

}  // namespace dorvane
