/*
 * Prepares one word for being cut and read again. ResegContextBuild first takes measures from the
 * lines around, then marks blobs that lie off the word's line and rebuilds the letters without
 * them. The blobs left are painted into a labelled image, from which the slant is judged, and the
 * letters move from the word into the context. The order matters: marking needs the reference
 * bands, painting needs the final word box, and the slant is voted on while the word still has its
 * letters. The context's destructor frees those letters that were not handed back to the word.
 */
#include "engine/words/cut/reseg_context.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/font_table.h"
#include "engine/classify/languages.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/preprocessing.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// A reading counts only above this: one of exactly 400 is passed over.
constexpr int kSureReading = 400;   // its marks count
constexpr int kSureWithDirt = 700;  // stays when dirt goes

// The next pointer is read after the visit, so `visit` must neither free nor unlink the letter it
// is given.
template <typename Visit>
void ForEachLetter(const WordChunk& word, Visit visit) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) visit(*letter);
}

// --- What the lines around say ---

struct LetterStatistics {
  // A line without an estimate adds nothing, so the sums may still be 0 after this.
  void Add(const TextLineRec& line) {
    if (line.estimate == nullptr) return;
    const Estimate& estimate = *line.estimate;
    characters += estimate.character_count;
    merged += estimate.multi_count;
    broken += estimate.short_count;
    extra_pieces += estimate.shortfall_sum;
    confidences += estimate.confidence_sum;
  }

  int64_t characters = 0;
  int64_t merged = 0;
  int64_t broken = 0;
  int64_t extra_pieces = 0;
  int64_t confidences = 0;
};

// The comparison is strict: with {0, 15, 30, 100} a share of 0 gives class 0, 15 gives 1 and 16
// gives 2.
int CountBelow(const std::array<int, 4>& thresholds, int64_t value) {
  return static_cast<int>(std::count_if(thresholds.begin(), thresholds.end(),
                                        [value](int threshold) { return threshold < value; }));
}

void SetLetterClasses(const TextLineRec& line, ResegContext& context) {
  constexpr int kEnough = 20;
  LetterStatistics sums;
  sums.Add(line);
  // Decided once, from the line itself: a line with 20 characters speaks alone, while a shorter
  // one takes in both neighbours that are near, even if the first would have been enough.
  const bool needs_more = sums.characters < kEnough;
  const auto is_near = [](const TextLineRec& upper, const TextLineRec& lower) {
    return lower.box.top - upper.box.bottom < CurrentResolution().y;
  };
  if (needs_more && line.previous != nullptr && is_near(*line.previous, line)) {
    sums.Add(*line.previous);
  }
  if (needs_more && line.next != nullptr && is_near(line, *line.next)) sums.Add(*line.next);
  // With so few characters the context keeps the values it had. This also keeps the divisions
  // below from dividing by 0.
  if (sums.characters < 5) return;
  context.merged_class = CountBelow({0, 15, 30, 100}, 100 * sums.merged / sums.characters);
  context.broken_class = CountBelow({0, 5, 15, 100}, 100 * sums.broken / sums.characters);
  // Letters that fall into many pieces count as one class worse. With 10 broken letters and a
  // shortfall of 13, the excess is 100 * 3 / 10 = 30, above 20, so the class goes up; a shortfall
  // of 12 gives just 20 and leaves it.
  if (context.broken_class < 3 && sums.broken >= 1 &&
      100 * (sums.extra_pieces - sums.broken) / sums.broken > 20) {
    ++context.broken_class;
  }
  context.usual_confidence = static_cast<int>(sums.confidences / sums.characters);
}

struct SlantVotes {
  // Votes are counted by reading, not by letter: a letter with two guesses above the limit votes
  // twice.
  void Add(const WordChunk& word) {
    ForEachLetter(word, [this](const Letter& letter) {
      for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
        if (guess->confidence <= kSureReading) continue;
        ++readings;
        italic += guess->style.italic == kMarkYes;
      }
    });
  }

  int readings = 0;
  int italic = 0;
};

// Strokes stand out most among the columns when these lean as they do. `lean` is in rows a column;
// below 0 columns lean to the left.
int64_t StrokesAlong(const ByteMap& image, int lean) {
  // Each row is shifted so that strokes with this lean fall into one column; `lean` must not be 0.
  // With 30 rows and a lean of 5, the lowest row moves 5 columns to the right, and for -5 as far
  // to the left of the top row.
  const int widest = image.height / std::abs(lean);
  EngineVector<int64_t> columns(static_cast<size_t>(image.width + widest + 1));
  for (int y = 0; y < image.height; ++y) {
    const uint8_t* row = image.Row(y);
    int64_t* column = columns.data() + (lean > 0 ? y / lean : widest - y / -lean);
    for (int x = 0; x < image.width; ++x) column[x] += row[x] != 0;
  }
  int64_t sum = 0;
  // The squares reward ink that gathers: four pixels in one column give 16, spread over four
  // columns only 4.
  for (const int64_t ink : columns) sum += ink * ink;
  return sum;
}

// Tries leans to the right from 3 to 8 rows a column. On a tie the steeper slant, tried first,
// stays; an image without ink gives 0.
int LeanOf(const ByteMap& image) {
  constexpr int kSteepest = 3, kSlightest = 8;
  int best = 0;
  int64_t most = 0;
  for (int lean = kSteepest; lean <= kSlightest; ++lean) {
    const int64_t strokes = StrokesAlong(image, lean);
    if (strokes > most) {
      most = strokes;
      best = lean;
    }
  }
  return best;
}

// A word that can hardly be read leans as its strokes do. When those don't tell, it leans as the
// nearest words of its line do, or of the line above.
bool IsItalic(const WordChunk& word, const ByteMap& image) {
  // A known font settles it, and neither readings nor strokes are asked.
  if (const FontRecord* font = FontRecordGet(word.font_id)) return (font->flags & kFontItalic) != 0;
  constexpr int kEnough = 5, kLean = 5;
  SlantVotes votes;
  votes.Add(word);
  if (votes.readings >= kEnough) return 2 * votes.italic > votes.readings;
  const int64_t right = StrokesAlong(image, kLean), left = StrokesAlong(image, -kLean);
  // The strokes decide only when the two sums differ by more than a tenth of the left one. With
  // left at 1000, a right sum of 1101 means italic, while 1080 leaves it to the neighbours.
  if (10 * std::abs(right - left) > left) return right > left;

  const WordChunk *before = word.previous, *behind = word.next;
  // Goes outwards by one word on each side a round, adding to the word's own votes, until there
  // are five or the line ends.
  while (votes.readings < kEnough && (before != nullptr || behind != nullptr)) {
    if (before != nullptr) votes.Add(*std::exchange(before, before->previous));
    if (behind != nullptr) votes.Add(*std::exchange(behind, behind->next));
  }
  const TextLineRec* above = word.line != nullptr ? word.line->previous : nullptr;
  for (const WordChunk* other = above != nullptr ? above->first_word : nullptr;
       other != nullptr && votes.readings < kEnough; other = other->next) {
    votes.Add(*other);
  }
  // Needs a true majority, so a tie or no votes at all means upright.
  return 2 * votes.italic > votes.readings;
}

// In small capitals and the like the tops of all letters lie near the mean line.
bool TopsFitUpperLine(const WordChunk& word, const ReferenceBands& bands) {
  if (bands.cap.count < 1 || bands.x.count < 1 || DotMatrixFlag()) return false;
  int letters = 0, near_top = 0, near_upper = 0;
  int readings = 0, capitals = 0;
  int64_t top_squares = 0, upper_squares = 0;
  // Letters that begin below the middle of the x-height, as commas and full stops do, say nothing
  // about the tops.
  const int middle = (bands.x.value + bands.base.value) / 2;
  ForEachLetter(word, [&](const Letter& letter) {
    if (letter.box.top > middle) return;
    const int64_t to_top = std::abs(letter.box.top - bands.cap.value);
    const int64_t to_upper = std::abs(letter.box.top - bands.x.value);
    ++letters;
    near_top += to_top < to_upper;
    near_upper += to_upper < to_top;
    for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
      if (guess->confidence <= kSureReading) continue;
      ++readings;
      if (!CharClassTest(guess->FirstCode(), kCapital)) continue;
      ++capitals;
      top_squares += to_top * to_top;
      upper_squares += to_upper * to_upper;
    }
  });
  if (letters < 3) return false;
  // Goes on when all sure readings are capitals, which includes having none, or when at least
  // three readings have a majority of capitals: 2 of 3 will do, 2 of 4 won't.
  if (readings != capitals && (readings < 3 || 2 * capitals <= readings)) return false;
  const bool fits_top = top_squares <= upper_squares && (near_top < 1 || near_upper > 0) &&
                        (readings < 4 || readings != capitals || near_top <= near_upper);
  return !fits_top;
}

// The pounds of a price beside its small pence, or beside the goods. Most of the word begins as
// high as capitals would, and ends lower than any letter.
bool IsOfLargerType(const WordChunk& word, const ReferenceBands& bands) {
  // Blobs are weighed by width, so a few wide figures outweigh several narrow specks. With an
  // x-height of 24 a blob is large if it begins at least 3 rows above the mean line and has a
  // third of its height below the baseline: 20 rows of 60.
  const int x_height = bands.base.value - bands.x.value;
  int large = 0, all = 0;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    const Rect& box = blob->box;
    const bool is_large = 8 * (bands.x.value - box.top) >= x_height &&
                          3 * (box.bottom - bands.base.value) >= box.Height();
    all += box.Width();
    if (is_large) large += box.Width();
  }
  return 2 * large > all;
}

// A letter that stands alone may have taken its lines from a piece of itself, and reaches far below
// them then.
bool FitsBands(const WordChunk& word, const ReferenceBands& bands) {
  // Without both lines there is nothing to compare with, so the bands are kept.
  if (bands.x.count == 0 || bands.base.count == 0) return true;
  if (IsOfLargerType(word, bands)) return false;
  // Only lines that rest on a single letter each are doubted further. With the mean line at 40,
  // the baseline at 60 and the descender at 66, a word may reach down to row 86; at 87 its bands
  // are thrown away.
  if (bands.x.count != 1 || bands.base.count != 1) return true;
  const int x_height = bands.base.value - bands.x.value;
  const int lowest = std::max(bands.base.value, bands.descender.value);
  return word.box.bottom - lowest <= x_height;
}

// Later steps overwrite earlier ones: the line's spacing comes first, then the correction for
// broken letters, and last the word's own box if it is special or joined. The bands have to be
// settled before the tops are compared with them.
void SetNeighbourStats(ResegContext& context) {
  constexpr int kVeryLightInk = 1200;
  WordChunk& word = context.word;
  context.has_bands = ReferenceBandsFromEstimate(word, context.bands);
  if (!FitsBands(word, context.bands)) {
    context.bands = {};
    context.has_bands = false;
  }
  if (const TextLineRec* line = word.line) {
    SetLetterClasses(*line, context);
    const LineSpacing& spacing = SpacingOf(word);
    context.letter_gap = spacing.letter_gap;
    context.letter_width = spacing.letter_width;
    context.letter_height = spacing.letter_height;
    context.is_light = line->light_ink;
    context.is_very_light = line->light_ink && line->ink_density < kVeryLightInk;
    if ((word.flags & kSpecialOrJoined) == 0) context.places = WordTypedPlaces(word);
  }
  int& width = context.letter_width;
  if (context.broken_class == 3) {
    // Where letters are this badly broken, the width is at least three quarters of the height: 30
    // for a height of 40.
    width = std::max(width, context.letter_height - context.letter_height / 4);
  }
  if ((word.flags & kSpecialOrJoined) != 0) {
    context.letter_height = word.box.Height();
    width = context.letter_height * 3 / 4;
  }
  if (TopsFitUpperLine(word, context.bands)) word.flags |= kTopsFitUpperLine;
}

// --- Blobs that don't belong to the word's line ---

// An ọ or ț, whose plain form ends on the baseline, or a y whose tail broke off.
bool HasPieceBelow(const Letter& letter) {
  // Such a letter has a piece under the baseline by rights, and IsReadLow keeps that piece from
  // being marked as an outlier.
  const int code = letter.FirstCode(), plain = CharLookalikeKey(code);
  const bool is_marked = plain != 0 && CharExtentTest(code, kBottomAtDescender) &&
                         !CharExtentTest(plain, kBottomAtDescender);
  return letter.piece_count > 1 && (is_marked || code == 'y');
}

// Underscores stand lower than any letter, and read as hyphens until their place counts, or as
// tildes where they are bent. Two may touch.
bool IsReadLow(const WordChunk& word, const Blob& blob) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // A blob usually lies within its letter's columns. Two underscores that touch are one blob,
    // wider than either letter, so a letter lying wholly inside the blob counts, too.
    const bool has_blob = letter->box.left <= blob.box.left && letter->box.right >= blob.box.right;
    if ((has_blob || RectIntersection(letter->box, blob.box) == letter->box) &&
        letter->Text().size() == 1 &&
        (CharIsFlatStroke(letter->FirstCode()) || letter->Text() == "~" ||
         HasPieceBelow(*letter))) {
      return true;
    }
  }
  return false;
}

// Vietnamese letters have a dot there, whatever they touch.
bool IsDotBelowLetter(const WordChunk& word, const Blob& dot) {
  if (!VietnameseEnabled()) return false;
  for (const Blob* letter = word.blobs; letter != nullptr; letter = letter->next) {
    // The dot has to lie within the letter's columns and be small and close: under a letter 30
    // rows high it may be 10 high and begin up to 10 rows below.
    const int height = letter->box.Height();
    if (letter->box.left <= dot.box.left && letter->box.right >= dot.box.right &&
        letter->box.bottom < dot.box.top && 3 * dot.box.Height() <= height &&
        3 * (dot.box.top - letter->box.bottom) <= height) {
      return true;
    }
  }
  return false;
}

// Whether most letters reach higher and lower than the mark. The word itself stands off its line
// then, as a time does beside lessons of two lines each.
bool StandsBesideLetters(const WordChunk& word, const Rect& mark) {
  int letters = 0, beside = 0;
  for (const Blob* letter = word.blobs; letter != nullptr; letter = letter->next) {
    // Only blobs at least twice as high as the mark are asked. If there are none, the answer is
    // false and MarkOutside marks the blob.
    if (letter->box.Height() < 2 * mark.Height()) continue;
    ++letters;
    beside += letter->box.top < mark.MiddleY() && letter->box.bottom > mark.MiddleY();
  }
  return 2 * beside > letters;
}

// Marks the blobs below `lowest_top` and those above `highest_bottom`.
bool MarkOutside(WordChunk& word, int lowest_top, int highest_bottom) {
  bool has_marked = false;
  for (Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    // The exceptions for underscores and dots hold for blobs below only; one that ends too high is
    // spared just by StandsBesideLetters.
    const bool is_below =
        blob->box.top > lowest_top && !IsReadLow(word, *blob) && !IsDotBelowLetter(word, *blob);
    if (!is_below && blob->box.bottom >= highest_bottom) continue;
    if (StandsBesideLetters(word, blob->box)) continue;
    // Only newly marked blobs count, so a word whose outliers were marked before doesn't ask for
    // another rebuild.
    has_marked |= (blob->flags & kBlobRemoved) == 0;
    blob->flags |= kBlobRemoved;
  }
  return has_marked;
}

// Works in two passes. The first uses the outermost rows seen in the bands, the second the tighter
// typical values, and only where these lie far enough apart. Returns true when a blob was newly
// marked.
bool MarkOutliers(ResegContext& context) {
  constexpr int kNoBound = 32'767;
  WordChunk& word = context.word;
  const ReferenceBands& bands = context.bands;
  if (word.line == nullptr) return false;
  const LineReferences& line = word.line->references;
  const bool has_accents = CharsetOption();
  // The tolerance grows with the line: 100 rows from top to baseline give 14 with accents and 7
  // without. For an unknown line it comes to 0.
  const int tolerance = static_cast<int>((has_accents ? 0.14 : 0.07) *
                                         (line.is_known ? line.baseline - line.top + 1 : 1));
  const bool has_cap = bands.cap.count > 0;
  const bool has_descender = bands.descender.count > 0;

  if (!has_cap && !has_descender) return false;
  // A band without letters leaves its bound at 0 or at kNoBound, so that side rules out next to
  // nothing.
  int upper = 0;
  if (has_cap) upper = bands.x.count > 0 ? std::min(bands.cap.min, bands.x.min) : bands.cap.min;
  int lower = kNoBound;
  if (has_descender) {
    lower =
        bands.base.count > 0 ? std::max(bands.descender.max, bands.base.max) : bands.descender.max;
  }
  bool has_marked = MarkOutside(word, lower, upper - tolerance);
  if (bands.base.count == 0) return has_marked;

  // A cap line at most 6 rows above the baseline, or a descender at most 2 below it, is too close
  // to draw a bound from. The second pass is left out only when neither side has more to offer.
  const bool is_flat_above = !has_cap || bands.cap.value >= bands.base.value - 6;
  const bool is_flat_below = !has_descender || bands.descender.value <= bands.base.value + 2;
  if (is_flat_above && is_flat_below) return has_marked;
  // Halfway between baseline and descender: for 100 and 112 the bound is 106, and a blob that
  // begins at row 107 is too low. Above, a cap line at 40 with a tolerance of 7 and no accents
  // gives 32, and a blob that ends at row 31 is too high.
  const int lowest = has_descender ? (bands.descender.value + bands.base.value) / 2 : kNoBound;
  const int highest = has_cap ? bands.cap.value - tolerance - (has_accents ? 2 : 1) : 0;
  has_marked |= MarkOutside(word, lowest, highest);
  return has_marked;
}

// Spans are in page coordinates and the glyph starts at the letter's box, so the box must still
// match the glyph; cropping comes afterwards. A span is clipped to the glyph: 98 to 105 in a
// letter that begins at 100 clears columns 0 to 5.
void ErasePixels(Letter& letter, const Blob& blob) {
  for (const Span& span : blob.spans) {
    const int y = span.row - letter.box.top;
    if (y < 0 || y >= letter.glyph.height) continue;
    const int first = std::max(span.first - letter.box.left, 0);
    const int last = std::min(span.last - letter.box.left, letter.glyph.width - 1);
    if (first <= last) std::fill_n(letter.glyph.Row(y) + first, last - first + 1, uint8_t{0});
  }
}

// The letter's box shrinks to its ink, and its glyph with it.
void CropToInk(Letter& letter) {
  int top = 0, left = 0;
  // A glyph without ink is emptied, while the box stays as it was.
  if (!ByteMapInkBox(letter.glyph, top, left)) {
    letter.glyph = {};
    return;
  }
  letter.box.left += left;
  letter.box.top += top;
  // Right and bottom follow from the glyph's size after the call above and from the moved left and
  // top, so they come last.
  letter.box.right = letter.box.left + letter.glyph.width - 1;
  letter.box.bottom = letter.box.top + letter.glyph.height - 1;
}

void DropRemovedBlobs(Letter& letter) {
  bool has_dropped = false;
  // `link` points to the pointer that leads to the current comb, so the first comb is unlinked
  // just like any other.
  for (LetterComb** link = &letter.combs; *link != nullptr;) {
    LetterComb* comb = *link;
    // A marked blob that lies wholly beside the letter's box stays in its list and doesn't count
    // as dropped.
    const Rect& box = comb->blob->box;
    if ((comb->blob->flags & kBlobRemoved) == 0 || box.right < letter.box.left ||
        box.left > letter.box.right) {
      link = &comb->next;
      continue;
    }
    if (!letter.glyph.IsEmpty()) ErasePixels(letter, *comb->blob);
    *link = comb->next;
    LetterCombFree(comb);
    has_dropped = true;
  }
  if (!has_dropped) return;
  // What was read with them says little.
  if (LetterTopConfidence(&letter) < kSureWithDirt) {
    LetterFreeGuesses(letter);
    letter.flags |= kPiecesCutAway;
  }
  if (letter.combs == nullptr) {
    letter.glyph = {};
  } else if (!letter.glyph.IsEmpty()) {
    CropToInk(letter);
  } else {
    // Without a glyph there is no ink to crop to, so the box is put together again from the blobs
    // that stay.
    letter.box = {};
    for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
      BoxUnion(letter.box, comb->blob->box);
    }
  }
}

// A letter that was cut out of the word's image knows no blobs, but may have their ink.
void CutToRows(Letter& letter, const Rect& box) {
  // Only rows outside the word's new box are cleared; columns are left alone. Letters with blobs
  // are left to DropRemovedBlobs, which in turn does nothing for letters without any.
  if (letter.combs != nullptr || letter.glyph.IsEmpty()) return;
  for (int y = 0; y < letter.glyph.height; ++y) {
    const int row = letter.box.top + y;
    if (row < box.top || row > box.bottom) {
      std::fill_n(letter.glyph.Row(y), letter.glyph.width, uint8_t{0});
    }
  }
  CropToInk(letter);
}

// As an earlier search may have left it, and its letters were built again.
bool HasLostAllBlobs(const WordChunk& word) {
  // Blobs marked earlier are not new to MarkOutliers, so this check is what sends such a word to
  // RebuildLetters, which then fails. A word that has no blobs at all gives false.
  const Blob* blob = word.blobs;
  while (blob != nullptr && (blob->flags & kBlobRemoved) != 0) blob = blob->next;
  return word.blobs != nullptr && blob == nullptr;
}

// False when no blob is left.
bool RebuildLetters(WordChunk& word) {
  // The new box is worked out first, so on failure the word's box and letters are still untouched.
  Rect box;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    if ((blob->flags & kBlobRemoved) == 0) BoxUnion(box, blob->box);
  }
  if (box.IsEmpty()) return false;
  word.box = box;
  ForEachLetter(word, [&box](Letter& letter) {
    CutToRows(letter, box);
    DropRemovedBlobs(letter);
  });
  return true;
}

// --- The word's ink and letters ---

void PaintBlobs(ResegContext& context) {
  // A pixel holds its blob's place in `context.blobs` plus 1, with 0 for paper: label 3 is
  // `blobs[2]`. A byte has room for 255 labels, so blobs after that are listed but not painted.
  // Removed blobs keep their place, too, which leaves the other labels in step with the list.
  constexpr size_t kMostLabels = UINT8_MAX;
  const WordChunk& word = context.word;
  for (Blob* blob = word.blobs; blob != nullptr; blob = blob->next) context.blobs.push_back(blob);
  std::stable_sort(context.blobs.begin(), context.blobs.end(), [](const Blob* a, const Blob* b) {
    return a->box.left + a->box.right < b->box.left + b->box.right;
  });
  context.image.Reset(word.box.Width(), word.box.Height());
  for (size_t i = 0; i < std::min(context.blobs.size(), kMostLabels); ++i) {
    if ((context.blobs[i]->flags & kBlobRemoved) != 0) continue;
    ByteMapPaintRuns(*context.blobs[i], word.box, static_cast<uint8_t>(i + 1), context.image);
  }
}

// The word gives up its letters here: they go to the context or are freed, and `word.letters` is
// null afterwards. Letters without ink or reaching out of the word's box are not kept.
void TakeLetters(ResegContext& context) {
  const Rect& box = context.word.box;
  context.letters.reserve(static_cast<size_t>(WordLetterCount(context.word)));  // while it has them
  Letter* next = std::exchange(context.word.letters, nullptr);
  while (Letter* letter = next) {
    next = std::exchange(letter->next, nullptr);
    if (letter->HasInk() && letter->box.left >= box.left && letter->box.right <= box.right &&
        letter->box.top >= box.top && letter->box.bottom <= box.bottom) {
      context.letters.push_back(letter);
    } else {
      LetterFree(letter);
    }
  }
}

void SetStrokeWidth(ResegContext& context) {
  int count = 0;
  int sum = 0;
  for (const Letter* letter : context.letters) {
    if (letter->stroke_width < 1) continue;
    ++count;
    sum += letter->stroke_width;
  }
  // The mean is rounded to the nearest: widths of 3, 4 and 4 give (22 + 3) / 6 = 4. Without any
  // measured letter the former value stays.
  if (count > 0) context.stroke_width = (2 * sum + count) / (2 * count);
  const int stroke = context.stroke_width;
  // A letter is taken to be no wider than ten strokes: with a stroke of 4, a width of 50 becomes
  // 40. Thinner strokes set no limit, as a pixel more or less changes them too much.
  if (stroke >= 4 && context.letter_width > 10 * stroke) context.letter_width = 10 * stroke;
}

}  // namespace

// Null means that there is nothing to search, but what becomes of the letters differs. A word with
// 100 letters or more, or one that is too narrow, still has them; one without blobs or without
// usable letters has lost them.
std::unique_ptr<ResegContext> ResegContextBuild(WordChunk& word, RunMode mode) {
  constexpr int kTooManyLetters = 100;
  auto context = std::make_unique<ResegContext>(word);
  SetNeighbourStats(*context);
  if (WordLetterCount(word) >= kTooManyLetters) return nullptr;
  if ((MarkOutliers(*context) || HasLostAllBlobs(word)) && !RebuildLetters(word)) {
    LetterFreeChain(std::exchange(word.letters, nullptr));
    return nullptr;
  }
  // Asked only now, because the rebuild may have made the box narrower.
  if (word.box.Width() < CurrentResolution().min_char_width) return nullptr;
  PaintBlobs(*context);
  // Has to come before TakeLetters, since the votes are read from the word's own letters.
  context->is_italic = IsItalic(word, context->image);
  if (context->is_italic) context->lean = LeanOf(context->image);
  context->dots = FindHangingDots(word);
  TakeLetters(*context);
  if (context->letters.empty()) return nullptr;
  SetStrokeWidth(*context);
  if (mode == kFinalRun) context->width_factor = 3.0;
  return context;
}

// Frees every letter that didn't go back to the word; several chunks may share one. Takes no
// memory: there may be none left.
ResegContext::~ResegContext() {
  // The flag marks what must stay: first the letters the word has now, then each one put on the
  // list to be freed. A letter shared by two chunks is therefore listed once and freed once.
  ForEachLetter(word, [](Letter& kept) { kept.flags |= kIsSettled; });
  Letter* dropped = nullptr;
  const auto drop = [&dropped](Letter* letter) {
    if (letter == nullptr || letter->HasFlags(kIsSettled)) return;
    letter->flags |= kIsSettled;
    letter->next = std::exchange(dropped, letter);
  };
  for (Letter* letter : letters) drop(letter);
  for (const auto& chunk : chunks) drop(chunk->letter);
  LetterFreeChain(dropped);
  // The flag serves only this clean-up and is taken off the kept letters again.
  ForEachLetter(word, [](Letter& kept) { kept.flags &= ~kIsSettled; });
}

// Replaces the painted blobs with ink from the page, closed and then thickened so that small gaps
// fill up. Afterwards pixels are only 0 or 1, so they no longer tell which blob they belong to.
void ResegRefineImage(ResegContext& context) {
  const Rect& box = context.word.box;
  const Bitmap& page = ZoneImage(context.word.zone_id);  // without the frames around letters
  ByteMap& image = context.image;
  Bitmap ink(image.width, image.height);
  Bitmap result(image.width, image.height);
  // Without memory for the bitmaps the former image stays in use.
  if (!ink || !result) return;
  // The word's box may reach over the edge of the page; only rows and columns that exist there are
  // copied, and the rest stays blank.
  const Rect seen = RectIntersection(box, {0, 0, page.width() - 1, page.height() - 1});
  for (int y = seen.top; y <= seen.bottom; ++y) {
    BitSpanAdd(page.Row(y), seen.left, seen.right, ink.Row(y - box.top), seen.left - box.left);
  }
  MorphClose(ink, result, kStrelV2Bottom);
  MorphDilate(result, ink, kStrelV2Bottom);
  const PixelOrderScope order(ink, PixelOrder::kEngine);
  image.Reset(image.width, image.height);
  for (int y = 0; y < image.height; ++y) {
    uint8_t* const row = image.Row(y);
    BitRowVisitRuns(ink.Row(y), 0, image.width,
                    [row](int first, int last) { std::fill(row + first, row + last + 1, 1); });
  }
}

}  // namespace dorvane
