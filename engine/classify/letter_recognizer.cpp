#include "engine/classify/letter_recognizer.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string_view>

#include "engine/classify/adaptive_templates.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/comparison_sign.h"
#include "engine/classify/composed_letters.h"
#include "engine/classify/confusable_net.h"
#include "engine/classify/fraction_sign.h"
#include "engine/classify/ink_decisions.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/net_passes.h"
#include "engine/classify/reading_listener.h"
#include "engine/classify/stems_of_m.h"
#include "engine/classify/stroke_letter.h"
#include "engine/classify/underlined_letter.h"
#include "engine/classify/word.h"
#include "engine/classify/worn_glyph.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// By the caller's pass mode.
struct RecognizeMode {
  int learnt_floor;      // lowest confidence of what the document has taught
  int coarse_threshold;  // readings below it are weak on a coarse page
  uint32_t done;
};
constexpr std::array<RecognizeMode, 3> kRecognizeModes = {{
    {110, 250, kChosenInMode0},
    {100, 400, kChosenInMode1},
    {100, 200, kChosenInMode2},
}};

int WeakThreshold(int mode) {
  if (!LexiconsLoaded()) return 700;
  return PageIsCoarse() ? kRecognizeModes[static_cast<size_t>(mode)].coarse_threshold : 400;
}

constexpr uint32_t kChosenInAnyMode = kChosenInMode0 | kChosenInMode1 | kChosenInMode2;

// Learnt glyphs are coarse. In small type an n fills the same few cells as an o whose top and
// bottom are worn.
bool IsTooSmallForLearntGlyphs(const Letter& letter) {
  constexpr int kPerInch = 17;  // small letters of 8 points are lower
  return kPerInch * letter.box.Height() <= CurrentResolution().y;
}

// Whether something about the letter asks for a new classification, however good its readings are.
bool MustBeClassified(const WordChunk& word, const Letter& letter, int learnt, uint32_t done) {
  if (letter.HasFlags(kClassifyAgain) && !letter.HasFlags(kChosenInAnyMode)) return true;
  if (letter.HasFlags(kMinorityKind | kSkipTemplates)) return true;
  const bool is_only_learnt = learnt > 0 && !letter.HasFlags(kChosenInAnyMode);
  if (is_only_learnt && IsTooSmallForLearntGlyphs(letter)) return true;
  const bool reads_digit =
      letter.guesses != nullptr && CharClassTest(letter.guesses->FirstCode(), kDigit);
  if (reads_digit && !letter.HasFlags(done)) return true;
  if (letter.HasFlags(kPiecesCutAway) && learnt == 0) return true;
  return (letter.HasFlags(kCapitalDropped) || (word.flags & kTopsFitUpperLine) != 0) &&
         !PageIsCoarse() && !DotMatrixFlag();
}

// Weak readings behind a strong one are dropped; a c and an e stay together.
void PruneGuesses(Letter& letter) {
  constexpr int kSureReading = 500;
  if (LetterTopConfidence(&letter) <= kSureReading) return;
  const int least = LetterTopConfidence(&letter) - kSureReading;
  const auto reads_c_or_e = [](const Guess& guess) {
    return guess.text[0] == 'c' || guess.text[0] == 'e';
  };
  const bool keeps_c_and_e = reads_c_or_e(*letter.guesses);
  Guess* cursor = letter.guesses;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if (cursor->confidence < least && !(keeps_c_and_e && reads_c_or_e(*cursor))) {
      LetterRemoveGuess(letter, cursor);
    }
  }
}

// A whole word whose letters touch is as long and dark as a dash, but not as flat. A letter that
// has filled in is as round as a full stop, but not as small.
void RemoveTallMarks(const WordChunk& word, Letter& letter) {
  if (word.line == nullptr || !word.line->references.is_known) return;
  const int height = letter.box.Height(), x_height = XHeightOf(word);
  // In a line of dots or dashes the x-height is theirs, even when a letter stands between them.
  const int least_height = CurrentResolution().min_char_height;
  const bool has_letters = word.line->box.Height() >= least_height;
  const int letter_height = has_letters ? std::max(x_height, least_height) : x_height;
  // In a line of capitals the x-height is too small, and in filled-in print too large.
  const bool is_tall_in_line =
      4 * height > 3 * x_height && 9 * height > 4 * word.line->box.Height();
  const bool is_letter_sized =
      height >= least_height && (is_tall_in_line || 8 * height > 7 * x_height);
  const auto is_too_tall = [=](int code) {
    if (code == '.') return is_letter_sized;
    return 2 * height > letter_height && CharIsFlatStroke(code);
  };
  Guess* cursor = nullptr;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if (cursor->IsSingleChar() && is_too_tall(cursor->FirstCode()))
      LetterRemoveGuess(letter, cursor);
  }
}

// Whether there is white on both sides, from the top of the line to its bottom.
bool HasOwnColumns(const WordChunk& word, const Letter& letter) {
  constexpr int kLeastGap = 3;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    if (blob != letter.combs->blob && blob->box.left - letter.box.right < kLeastGap &&
        letter.box.left - blob->box.right < kLeastGap) {
      return false;
    }
  }
  return true;
}

// A full stop of very small print may be twice as wide as it is high, and then looks like a dash.
// But no dash is so short, nor lies on the baseline. The feet of broken letters do, under their
// stems. That of an amount in figures of double height looks like a # that has filled in.
void ReadFlatStop(const WordChunk& word, Letter& letter) {
  constexpr int kConfidence = 700;
  const LineReferences& line = word.line->references;
  const int x_height = XHeightOf(word);
  const Rect& box = letter.box;
  const bool is_one_blob = letter.combs != nullptr && letter.combs->next == nullptr;
  const bool is_read = letter.guesses != nullptr && letter.Text() != "#";
  if (is_read || !is_one_blob || !BlobIsSolid(*letter.combs->blob)) return;
  const bool is_short = 3 * box.Width() <= x_height && box.Width() <= 2 * box.Height();
  const bool is_low = 8 * std::abs(box.bottom - line.baseline) <= x_height;
  if (is_short && is_low && HasOwnColumns(word, letter)) {
    LetterFreeGuesses(letter);
    GuessInsertCode(letter, '.', kConfidence, kFromClassifier);
  }
}

// Some Vietnamese letters keep the accent that the templates have found, and an i its dot when they
// see nothing else.
bool KeepsItsAccent(const Letter& letter) {
  constexpr int kClearDot = 700;
  const Guess& first = *letter.guesses;
  if (first.FirstCode() == 'i' && first.next == nullptr && first.confidence >= kClearDot)
    return true;
  constexpr std::array kCodes = {22, 23, 24, 26, 27, 29, 30};
  return std::find(kCodes.begin(), kCodes.end(), letter.guesses->FirstCode()) != kCodes.end();
}

}  // namespace

int RecognizeLetter(const WordChunk& word, Letter& letter, int mode, bool only_if_weak,
                    LetterOrigin origin) {
  const RecognizeMode& limits = kRecognizeModes[static_cast<size_t>(mode)];
  LetterStrokeWidth(letter);
  int best = LetterTopConfidence(&letter);
  int learnt = 0;
  if (!letter.HasFlags(kSkipTemplates)) {
    learnt = MpdPrecheckLetter(letter, word, limits.learnt_floor, mode);
    best = std::max(best, learnt);
  }
  if ((only_if_weak && best < WeakThreshold(mode)) ||
      MustBeClassified(word, letter, learnt, limits.done)) {
    ChooseBlobCandidates(letter, word, mode, origin);
    letter.flags |= limits.done;
    letter.flags &= ~(kPiecesCutAway | kSkipTemplates | kCapitalDropped);
  }
  letter.flags &= ~kClassifyAgain;
  RemoveTallMarks(word, letter);

  CheckStrokeLetter(letter, !LexiconsLoaded());
  ReadDottedStem(letter);
  ReadDotlessT(letter);
  const bool is_line_known = word.line != nullptr && word.line->references.is_known;
  if (is_line_known) {
    ReadFootlessStem(letter, XHeightOf(word));
    if (origin != LetterOrigin::kPiece) ReadFlatStop(word, letter);
  }
  if (NnPass1Gate(letter) && !KeepsItsAccent(letter)) NnPass1(letter);
  if (VietnameseEnabled()) ReadComposedLetter(word, letter, mode);
  if (DigitNetGate(letter)) DigitNetPass(letter);
  SettleWornDigit(letter);
  ReadFractionSign(letter);
  ReadStackedFraction(letter);
  ReadComparisonSign(letter);
  SettleWornLetter(letter);
  SettleLearntDigit(letter);
  TellMFromRn(letter);
  DropLettersOfOnes(letter, is_line_known ? XHeightOf(word) : 0);
  BhDecision(letter);
  EDecision(letter);
  CommaPeriodDecision(letter);
  if (StatusGet(StatusWord::kCodePage) == kCyrillicCodePage) ConfusableLetterNet(letter);
  PruneGuesses(letter);
  ReadUnderlinedLetter(word, letter, mode);
  if (ReadingListener* listener = CurrentReadingListener()) listener->OnLetterRead(word, letter);
  return LetterTopConfidence(&letter);
}

}  // namespace dorvane
