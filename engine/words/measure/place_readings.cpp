#include "engine/words/measure/place_readings.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/raised_print.h"

namespace dorvane {
namespace {

struct PlacedLetter {
  bool BeginsWord() const { return letter.box.left <= word.box.left; }
  bool EndsWord() const { return letter.box.right >= word.box.right; }

  const WordChunk& word;
  const Letter& letter;
  const Guess& guess;  // its first
  int32_t x_line, baseline;
};

// Each rule answers the character that its place makes of a letter, or kNone.
constexpr int kNone = 0;

// A straight stroke, or half of a quotation mark. A raised 1 has a flag.
bool IsBar(const Letter& letter) {
  const int64_t width = letter.box.Width(), height = letter.box.Height();
  return 3 * height >= 4 * width && 3 * LetterPixelCount(letter) >= 2 * width * height;
}

// Thin print leaves a dot of it, which no letter stands under. Alone a dot may be dirt.
bool IsAllOfApostrophe(const PlacedLetter& at) {
  const Rect& box = at.letter.box;
  const int code = at.guess.FirstCode();
  if ((code != '.' && code != kBulletMark) || box.top >= at.x_line ||
      (at.BeginsWord() && at.EndsWord()) || at.letter.HasFlags(kCutLeft | kCutRight)) {
    return false;
  }
  const Blob* blob = at.word.blobs;
  while (blob != nullptr && (blob->box.top <= box.bottom || blob->box.left > box.right ||
                             blob->box.right < box.left)) {
    blob = blob->next;
  }
  return blob == nullptr;
}

// A short stroke high above the baseline is an apostrophe, whatever else is a stroke, too. In many
// fonts it's a raised comma. The figures of notes are higher.
int ApostropheAt(const PlacedLetter& at) {
  const Rect& box = at.letter.box;
  const int code = at.guess.FirstCode();
  const int32_t height = box.Height(), above_baseline = at.baseline - box.top;
  if (2 * box.bottom >= at.x_line + at.baseline || 5 * height >= 3 * above_baseline ||
      IsEndOfSerif(box, at.x_line, at.baseline)) {
    return kNone;
  }
  const bool looks_like_it = at.guess.IsSingleChar() && (CharShapeTest(code, kSingleStroke) ||
                                                         code == ',' || IsAllOfApostrophe(at));
  return (looks_like_it && 2 * height < above_baseline) || IsBar(at.letter) ? '\'' : kNone;
}

// The character that a raised letter stands for: "2ª", "n.º", "°C".
int RaisedSignAt(const PlacedLetter& at) {
  const int32_t height = at.letter.box.Height();
  const bool is_raised = 3 * (at.baseline - at.letter.box.bottom) >= height &&
                         4 * height <= 5 * (at.baseline - at.x_line);
  if (!is_raised || !at.guess.IsSingleChar() || IsInRaisedPrint(at.word, at.letter.box))
    return kNone;
  const int ordinal = OrdinalLike(at.guess.FirstCode());
  if (!at.BeginsWord() && CharIsOrdinal(ordinal)) return ordinal;
  return ordinal == kMasculineOrdinal ? kDegreeSign : kNone;
}

// In many Greek book faces a κ is a curved cross, as a χ is. But it ends on the baseline, and is no
// higher than an x. Some new ones have a χ that does so, too: there the lexicons decide.
int KappaAt(const PlacedLetter& at) {
  constexpr int kKappa = 0xEA;
  constexpr std::string_view kCrosses = "\xF7\xD7xX";
  if (StatusGet(StatusWord::kCodePage) != kGreekCodePage ||
      (at.word.flags & kMatchedLexicon) != 0 || !at.guess.IsSingleChar() ||
      kCrosses.find(at.guess.text[0]) == kCrosses.npos) {
    return kNone;
  }
  const int32_t slack = (at.baseline - at.x_line) / 6;
  const bool is_small = std::abs(at.letter.box.top - at.x_line) <= slack &&
                        std::abs(at.letter.box.bottom - at.baseline) <= slack;
  return is_small ? kKappa : kNone;
}

// Where the letter before the mark ends, if that's above the baseline: a line of "132.8p" seems to
// have a lower one, as the p looks like a capital.
int32_t FootBeside(const PlacedLetter& at) {
  const Rect& mark = at.letter.box;
  int32_t foot = at.x_line;
  for (const Blob* blob = at.word.blobs; blob != nullptr; blob = blob->next) {
    const Rect& box = blob->box;
    const bool is_near = box.left < mark.left && mark.left - box.right < at.baseline - at.x_line;
    if (is_near && box.Height() > mark.Height()) foot = std::max(foot, box.bottom);
  }
  return foot > at.x_line ? std::min(foot, at.baseline) : at.baseline;
}

bool IsLevelWithNext(const PlacedLetter& at) {
  const Rect& mark = at.letter.box;
  const Blob* next = nullptr;
  for (const Blob* blob = at.word.blobs; blob != nullptr; blob = blob->next) {
    const bool is_behind = blob->box.left > mark.right && blob->box.Height() > mark.Height();
    if (is_behind && (next == nullptr || blob->box.left < next->box.left)) next = blob;
  }
  return next != nullptr && IsPointOfRaised(mark, next->box);
}

// A dot that floats within a word is the one of "col·legi", and Greek has one as its semicolon. It
// has the shape of a full stop, so only its place tells. Vietnamese has a letter in its place of
// the code page.
int MiddleDotAt(const PlacedLetter& at) {
  const CharacterSet* characters = CurrentCharacterSet();
  const bool is_dot = at.guess.IsSingleChar() &&
                      (at.guess.FirstCode() == '.' || at.guess.FirstCode() == kBulletMark);
  if (!is_dot || at.BeginsWord() || at.letter.HasFlags(kCutLeft | kCutRight) ||
      (at.EndsWord() && StatusGet(StatusWord::kCodePage) != kGreekCodePage) ||
      characters == nullptr || !characters->enabled[kMiddleDot] ||
      !CharClassTest(kMiddleDot, kPunctuation)) {
    return kNone;
  }
  const Rect& box = at.letter.box;
  const bool floats = box.top > at.x_line && FootBeside(at) - box.bottom >= box.Height();
  return floats && !IsLevelWithNext(at) ? kMiddleDot : kNone;
}

// As in "(¡ojo!)" and "¡¡".
bool IsBehindOpeningMarks(const PlacedLetter& at) {
  const Letter* before = at.word.letters;
  if (before == nullptr || before->box.left >= at.letter.box.left) return false;
  while (before != nullptr && before->box.left < at.letter.box.left) {
    if (!FirstReadingIs(before, kOpeningMark)) return false;
    before = before->next;
  }
  return true;
}

// Where a word is short, what looks like an i has moved its lines.
bool HangsBelowNext(const PlacedLetter& at) {
  const Rect& box = at.letter.box;
  const Blob* next = nullptr;
  for (const Blob* blob = at.word.blobs; blob != nullptr; blob = blob->next) {
    const bool is_beside = next == nullptr || blob->box.left <= next->box.right;
    const bool is_larger = next == nullptr || blob->box.Height() > next->box.Height();
    if (blob->box.left > box.right && is_beside && is_larger) next = blob;
  }
  const int32_t slack = box.Height() / 6;
  return next != nullptr && 2 * next->box.Height() > box.Height() &&
         box.top + slack >= next->box.top && box.bottom > next->box.bottom + slack;
}

// In types without serifs it's an i, but hangs from the mean line.
int InvertedExclamationAt(const PlacedLetter& at) {
  constexpr int kInvertedExclamation = 161;
  const int32_t slack = (at.baseline - at.x_line) / 6;
  const bool hangs =
      at.letter.box.top >= at.x_line - slack && at.letter.box.bottom > at.baseline + slack;
  return at.guess.Text() == "i" && CharIsKnown(kInvertedExclamation) &&
                 CharClassTest(kInvertedExclamation, kPunctuation) &&
                 (MayOpenWord(at.word, at.letter) || IsBehindOpeningMarks(at)) &&
                 (hangs || HangsBelowNext(at))
             ? kInvertedExclamation
             : kNone;
}

// How many rows the ink on the left side of a letter starts above that on the right.
int32_t StepAtTop(const Letter& letter) {
  const int32_t right_third = letter.box.left + 2 * letter.box.Width() / 3;
  int32_t rows = 0;
  for (const InkExtent& row : LetterRowExtents(letter)) {
    if (row.HasInk() && row.last >= right_third) break;
    ++rows;
  }
  return rows;
}

// Touching pairs with a y look alike. But an r is as high as the y, and a t a little higher. No
// word tells better: "Cty." is no "Cry."
void TellRyFromTy(Letter& letter, int32_t x_height) {
  Guess *ty = LetterFindGuess(letter, "ty"), *ry = LetterFindGuess(letter, "ry");
  if (ty == nullptr || ry == nullptr) return;
  LetterRemoveGuess(letter, 10 * StepAtTop(letter) > x_height ? ry : ty);
}

// An I and an l stand on the baseline, but the 1 of a note doesn't.
void DropStrokes(Letter& letter) {
  Guess* cursor = nullptr;
  while (const Guess* guess = LetterNextGuess(letter, cursor)) {
    const int code = guess->FirstCode();
    if (guess->IsSingleChar() && CharShapeTest(code, kSingleStroke) &&
        !CharClassTest(code, kDigit)) {
      LetterRemoveGuess(letter, cursor);
    }
  }
}

}  // namespace

bool IsEndOfSerif(const Rect& mark, int32_t mean_line, int32_t baseline) {
  return 2 * mark.bottom <= mean_line + baseline &&
         7 * (mean_line - mark.top) < baseline - mean_line;
}

void OfferReadingsByPlace(const WordChunk& word, const ReferenceBands& bands, Letter& letter) {
  if (bands.x.count == 0 || bands.base.count == 0) return;
  for (const auto find_at :
       {ApostropheAt, RaisedSignAt, KappaAt, MiddleDotAt, InvertedExclamationAt}) {
    const Guess* guess = letter.guesses;
    if (guess == nullptr) return;
    const int code = find_at({word, letter, *guess, bands.x.value, bands.base.value});
    if (code == kNone) continue;
    const int confidence = std::min(guess->confidence + 1, kFullConfidence);
    const bool is_allowed = GuessInsertCode(letter, code, confidence, guess->sources) != nullptr;
    if (is_allowed && code == '\'') DropStrokes(letter);
  }
  TellRyFromTy(letter, bands.base.value - bands.x.value);
}

}  // namespace dorvane
