/*
 * Fills the readings of a letter from its shape. The signature classifier puts candidates into a
 * local list, worn print may be weighed again, and the networks may give a confidence of their
 * own; ApplyCandidates then gives the letter what is left. The second entry point is narrower: it
 * asks the signature classifier about the wanted characters and nobody else.
 */
#include "engine/classify/letter_candidates.h"

#include <algorithm>
#include <array>

#include "engine/classify/candidate_readings.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/net_opinion.h"
#include "engine/classify/signature_classifier.h"
#include "engine/classify/worn_glyph.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/prep/preprocessing.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

// Below this confidence the networks are asked, too; by the caller's pass mode.
constexpr std::array kNetThresholds = {700, 600, 500};

bool WantsSecondOpinion(const SignatureCandidateList& list, const Letter& letter, int mode,
                        LetterOrigin origin, int confidence) {
  if (ReadsSectionSign(list) || PageIsCoarse() || list.candidates.empty() ||
      SettingGet(Setting::kSecondOpinion) == 0 ||
      (origin == LetterOrigin::kPiece && LexiconsLoaded())) {
    return false;
  }
  const int height = letter.box.Height();
  // With lexicons loaded, a letter of middling height and confidence 650 goes to the networks in
  // mode 0, where the limit is 700, but not in mode 1, where it is 600. Without lexicons
  // confidence and height do not matter.
  return !LexiconsLoaded() || height <= kSmallLetterHeight ||
         confidence < kNetThresholds[static_cast<size_t>(mode)] ||
         height > CurrentResolution().tall_letter_limit;
}

// In small print the thin strokes are the first to go. Pieces on trial are left alone: to the
// network any ink is some letter.
bool MayBeWorn(const Letter& letter, LetterOrigin origin) {
  constexpr int kPerInch = 8;
  // At a vertical resolution of 300 this takes in word letters of up to 37 rows, as 8 * 37 = 296.
  return PageIsCoarse() ||
         (origin == LetterOrigin::kWord && kPerInch * letter.box.Height() <= CurrentResolution().y);
}

// What the letter looks like: the confidence of the first candidate.
int ChooseBlobCandidatesScore(SignatureCandidateList& list, Letter& letter, const WordChunk& word,
                              int mode, LetterOrigin origin) {
  const int confidence = SignatureClassifyLetter(list, letter, &word, mode);
  // This may change the list, but `confidence` was taken before it and is what counts when the
  // networks give no opinion.
  if (MayBeWorn(letter, origin)) WeighWornLetter(list, letter);
  if (!WantsSecondOpinion(list, letter, mode, origin, confidence)) return confidence;
  return NnSecondOpinion(list, letter).value_or(confidence);
}

}  // namespace

int ChooseBlobCandidates(Letter& letter, const WordChunk& word, int mode, LetterOrigin origin) {
  letter.flags &= ~(kJoinsNext | kJoinsPrevious);
  SignatureCandidateList list;
  const int best = ChooseBlobCandidatesScore(list, letter, word, mode, origin);
  if (list.candidates.empty() || best == 0) return 0;
  // The floor never exceeds a fifth of the best. With best 800 and score_floor 300 it is 160, not
  // 500; with score_floor 700 it is 100.
  const int floor = std::min(std::max(best - list.score_floor, 0), best / 5);
  const bool is_drawn_piece = origin == LetterOrigin::kPiece && !letter.glyph.IsEmpty();
  return ApplyCandidates(letter, list,
                         {.floor = floor,
                          .is_first_in_word = MayOpenWord(word, letter),
                          .sources = static_cast<uint16_t>(is_drawn_piece ? kFromSegmentTest : 0)});
}

void ChooseBlobCandidatesFor(Letter& letter, const WordChunk& word, int count,
                             std::span<const int> wanted) {
  letter.flags &= ~(kJoinsNext | kJoinsPrevious);
  SignatureCandidateList list;
  SignatureClassifyFor(list, letter, &word, count, wanted);
  ApplyCandidates(letter, list,
                  {.wanted = wanted,
                   .is_first_in_word = MayOpenWord(word, letter),
                   .marks = kRestrictedReading});
}

}  // namespace dorvane
