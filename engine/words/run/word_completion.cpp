/*
 * Tests whether a word needs more passes and, on the way, lets its readings teach. WordPassDone
 * runs the test, which marks doubtful letters, passes the word through gates set by its flags and
 * the run mode, and last weighs the remaining doubts against the lexicons' verdict. The test is no
 * mere query: it strengthens or removes guesses, sets and clears word flags, and feeds the line's
 * estimate and the templates even when its answer is no. Templates learnt from one word can then
 * support weak readings in another. Marks on each guess keep repeated calls from teaching the same
 * reading twice.
 */
#include "engine/words/run/word_completion.h"

#include <string_view>

#include "engine/classify/adaptive_templates.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/reading_listener.h"
#include "engine/classify/template_store.h"
#include "engine/classify/text_characters.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/words/building/word_building.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/settle/mended_words.h"
#include "engine/words/verify/line_end_hyphen.h"
#include "engine/words/verify/word_confidence.h"

namespace dorvane {
namespace {

// Either flag is enough wherever this is tested, and clearing it takes both back.
constexpr uint32_t kAccepted = kMatchedLexicon | kFitsPattern;
// Asked for through HasAll, so one missing pass is enough to fail.
constexpr uint32_t kAllPasses =
    kPassesDone | kWordVerified | kPunctuationDone | kFontPassDone | kLetterPassDone;
// Below this confidence, templates are asked for support in each run; from it on, only in the
// final run.
constexpr int kFirmReading = 600;

// Readings that something beside the letter's own image speaks for.
constexpr uint16_t kConfirmedSources = kFromSteadiestTemplate | kFromSteadyTemplate | kFromHost;

bool HasAll(const WordChunk& word, uint32_t flags) {
  return (word.flags & flags) == flags;
}

bool IsRejected(const Guess& guess) {
  return guess.FirstCode() == kRejectedCode;
}

bool HasVerifiedClass(const WordChunk& word, uint32_t classes) {
  // The value must be positive before it is cast: -1 would become 0xFFFFFFFF and match any class.
  return word.verification_class > 0 &&
         (static_cast<uint32_t>(word.verification_class) & classes) != 0;
}

bool IsLastOfLine(const WordChunk& word) {
  return word.line != nullptr && word.line->last_word == &word;
}

// A signature of zero means that no lexicon entry can be named as the source of the readings.
WordFeed FeedOf(const WordChunk& word) {
  return word.verification_signature != 0 ? WordFeed::kLexicon : WordFeed::kLetters;
}

// --- Doubtful letters ---

// What the document has taught may speak for a weak reading.
void StrengthenByTemplates(Guess& guess) {
  const MpdAlter* alter = MpdFindAlter(guess);
  if (alter == nullptr) return;
  if (alter->quality >= kLearntQuality) {
    const int confidence = MpdMatchConfidence(guess.match_distance, *alter, guess.confidence);
    GuessSetConfidence(guess, confidence, kFromSteadyTemplate);
  }
  // No else here: a template that passes both limits goes through both steps, and this match
  // starts from the guess's confidence as the first step left it.
  if (alter->quality >= kSteadiestQuality) {
    const int confidence = MpdMatchConfidence(guess.match_distance, *alter, guess.confidence);
    GuessSetConfidence(guess, confidence, kFromSteadiestTemplate);
  }
}

// Another reading comes close to the first one.
bool HasRival(const Letter& letter, RunMode mode) {
  // With 700 for the first reading, a different text at 500 is a rival, as the lead is 200; at 499
  // the lead is 201 and clear.
  constexpr int kClearLead = 201, kClearDistance = 20;
  const Guess& first = *letter.guesses;
  const Guess* second = first.next;
  if (second != nullptr && first.confidence - second->confidence < kClearLead &&
      first.Text() != second->Text()) {
    return true;
  }
  // Confidence may hide a close call between learnt shapes, so their distances are compared as
  // well: with 30 for the first, another learnt reading is a rival up to 49. Before the final run
  // it counts only if its template can still be found.
  if ((first.sources & kFromLearnt) == 0) return false;
  for (const Guess* other = second; other != nullptr; other = other->next) {
    if ((other->sources & kFromLearnt) != 0 &&
        other->match_distance < first.match_distance + kClearDistance &&
        (mode == kFinalRun || MpdFindAlter(*other) != nullptr)) {
      return true;
    }
  }
  return false;
}

// The letter must have a guess that is no reject. Strengthening comes first because it may add the
// very source that the final run demands; without such a source even a high confidence is doubtful
// there. Otherwise a lexicon match can make up for low confidence or a rival, unless verification
// has noted another reading.
bool IsSound(const WordChunk& word, Letter& letter, RunMode mode) {
  Guess& guess = *letter.guesses;
  if (guess.confidence < kFirmReading || mode == kFinalRun) StrengthenByTemplates(guess);
  if (mode == kFinalRun && (guess.sources & kConfirmedSources) == 0) return false;
  if (guess.confidence >= kFirmReading && !HasRival(letter, mode)) return true;
  return (word.flags & kMatchedLexicon) != 0 && (word.verification_flags & kOtherReading) == 0;
}

struct LetterSize {
  int width = 0;
  int height = 0;
};

// The size of letters around the word.
LetterSize UsualLetterSize(const WordChunk& word, bool all_rejected) {
  const TextLineRec* line = word.line;
  // A line that holds nothing but this rejected word has no better letters to measure by, so a
  // neighbouring line is taken, the one above first.
  if (all_rejected && line != nullptr && line->first_word == line->last_word) {
    line = line->previous != nullptr ? line->previous : line->next;
  }
  if (line != nullptr && line->spacing.letter_width != 0 && line->spacing.letter_height != 0) {
    return {line->spacing.letter_width, line->spacing.letter_height};
  }
  // Integer division: a resolution of 300 gives a size of 9.
  return {CurrentResolution().x / 32, CurrentResolution().y / 32};
}

// Small ink that reads as nothing is noise, and no reason to go on.
bool IsSoundReject(const WordChunk& word, Letter& letter, bool all_rejected, RunMode mode) {
  constexpr int kFairTemplate = 200;
  const LetterSize usual = UsualLetterSize(word, all_rejected);
  // With a usual letter 20 wide and 30 high, ink of at most 15 by 15 passes as noise. Both limits
  // must hold, so a long thin stroke does not.
  if (letter.box.Height() <= usual.height / 2 &&
      letter.box.Width() <= usual.width - usual.width / 4) {
    return true;
  }
  if (mode == kFinalRun) return false;
  const Guess* second = letter.guesses->next;
  const Guess* third = second != nullptr ? second->next : nullptr;
  // A larger reject is accepted before the final run unless the third guess has a steadiest
  // template behind it and a confidence of at least 200.
  if (third == nullptr || (third->sources & kFromSteadiestTemplate) == 0 ||
      third->confidence < kFairTemplate) {
    return true;
  }
  Guess* rejected = letter.guesses;
  // With the reject gone, the readings behind it get their chance. The letter counts as doubtful
  // for now, so that the word is looked at again.
  LetterRemoveGuess(letter, rejected);
  return false;
}

// Marks the letters whose reading is still doubtful. True when there are none.
bool DoubtfulLetterMarks(const WordChunk& word, bool all_rejected, RunMode mode) {
  bool all_sound = true;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // Each letter is marked first and cleared only if sound, and the loop does not stop at the
    // first doubt: KeepsDoubts later relies on the marks of all letters.
    letter->flags |= kSuspect;
    const bool is_sound =
        letter->guesses != nullptr &&
        (IsRejected(*letter->guesses) ? IsSoundReject(word, *letter, all_rejected, mode)
                                      : IsSound(word, *letter, mode));
    if (is_sound) letter->flags &= ~kSuspect;
    all_sound &= is_sound;
  }
  return all_sound;
}

// In a word that the lexicons know, most doubts about single letters are settled. True when some
// stay.
bool KeepsDoubts(const WordChunk& word, RunMode mode) {
  constexpr uint32_t kPartsOfWords = kLetterClass | kHyphenMark | kInnerMark | kStandsAlone;
  bool keeps_doubts = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!letter->HasFlags(kSuspect)) continue;
    bool stays = letter->guesses == nullptr;
    if (!stays) {
      const Guess& guess = *letter->guesses;
      // Inside the word, only characters that belong in words are let off. The last letter is
      // exempt from this, as a closing mark may stand there.
      stays = letter->next != nullptr && guess.FirstCode() != kSoftHyphen &&
              !CharClassTest(guess.FirstCode(), kPartsOfWords);
      if (!stays && mode == kFinalRun && (guess.sources & kConfirmedSources) == 0) {
        const MpdAlter* alter = MpdFindAlter(guess);
        // A template that came from this same word would only confirm itself, so it settles
        // nothing.
        stays = alter == nullptr || alter->word == word.verification_signature;
      }
    }
    if (!stays) letter->flags &= ~kSuspect;
    keeps_doubts |= stays;
  }
  return keeps_doubts;
}

// --- What a trusted word teaches ---

bool WordTemplateWorthy(const WordChunk& word) {
  constexpr std::string_view kSingleStrokes = "1Iil";
  if ((word.flags & kTeachesNothing) != 0 || HasVerifiedClass(word, kMarkedWords)) return false;
  const bool has_both_cases = MayHaveBothCases();
  int characters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) continue;
    for (const char character : letter->guesses->Text()) {
      if (!has_both_cases && IsOfClass(character, kLetterClass)) return false;
      ++characters;
      // One letter or digit that is more than a bare stroke settles it: "In" is accepted at the n.
      if (CharClassTest(static_cast<uint8_t>(character), kLetterOrDigit) &&
          kSingleStrokes.find(character) == std::string_view::npos) {
        return true;
      }
    }
  }
  // A character alone may teach even if it is a stroke or a mark. Where both cases may occur, "I"
  // passes but "Il" does not; a word without any readings has a count of 0 and fails.
  return characters == 1;
}

// Callers must make sure that there is a guess and that it is not yet marked as learnt; neither is
// checked here.
void LearnLetter(const WordChunk& word, Letter& letter, MpdEvidence evidence, uint32_t signature) {
  Guess& guess = *letter.guesses;
  if (word.line != nullptr && word.line->estimate != nullptr) {
    LetterStatsAdd(letter, guess, *word.line->estimate);
  }
  MpdMatchLetter(letter, guess, evidence, signature);
  guess.marks |= kGuessLearnt;
  // A letter cut off on its right is only part of the joined ink, so the run that begins with it
  // is learnt too.
  if (letter.HasFlags(kCutRight)) MpdMatchLetterRun(letter, evidence, signature);
}

// Without a verdict of lexicons only the clear readings are learnt.
void LearnClearLetters(const WordChunk& word) {
  constexpr int kFairReading = 170, kClearLead = 81;
  // The confidence must be above 170 and the lead at least 81: 400 before 320 is passed over, 400
  // before 319 is learnt.
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    if (guess == nullptr || (guess->marks & kGuessLearnt) != 0 ||
        guess->confidence <= kFairReading ||
        (guess->next != nullptr && guess->confidence - guess->next->confidence < kClearLead)) {
      continue;
    }
    LearnLetter(word, *letter, MpdEvidence::kLetters, 0);
  }
}

// --- The test ---

// Fives that were only offered because the letter looks like a known s are taken back, and the word
// is looked up without them. True when there were any.
bool TakeBackFives(WordChunk& word) {
  bool found = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* five = letter->guesses;
    // Only the first guess is looked at, and a five that the classifier itself has also read
    // stays.
    if (five == nullptr || (five->marks & kFiveOfGenerator) == 0 ||
        (five->sources & kFromClassifier) != 0) {
      continue;
    }
    LetterRemoveGuess(*letter, five);
    letter->flags |= kSkipTemplates;
    found = true;
  }
  // Acceptance may have rested on the five. Without kPassesDone the word also fails the completion
  // test until its passes have run again.
  if (found) word.flags &= ~(kAccepted | kPassesDone);
  return found;
}

// The next line may still join a word that ends with a hyphen, unless the word is a mark alone.
bool MayGoOnInNextLine(const WordChunk& word) {
  const int narrow = CurrentResolution().min_char_width;
  // With a least character width of 6, the word must be wider than 9.
  return word.box.Width() > narrow + narrow / 2 && MayEndWithHyphen(word);
}

bool AllRejected(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || !IsRejected(*letter->guesses)) return false;
  }
  return true;
}

// Finds the doubtful letters. True when there are any.
bool CheckLetters(WordChunk& word, RunMode mode) {
  // Includes the lexicon match, so that a finished word gets through the later gates without being
  // judged anew.
  constexpr uint32_t kNothingLeft =
      kPassesDone | kWordVerified | kPunctuationDone | kLetterPassDone | kMatchedLexicon;
  const bool is_finished = (word.flags & kWordFinished) != 0;
  const bool all_rejected = AllRejected(word);
  const bool has_doubts =
      (!is_finished || all_rejected) && !DoubtfulLetterMarks(word, all_rejected, mode);
  if (is_finished && !has_doubts) word.flags |= kNothingLeft;
  return has_doubts;
}

// All passes are done. True when what they found will do.
bool ResultIsGood(WordChunk& word, RunMode mode, bool has_doubts) {
  const bool is_leader = (word.marks & kLeaderWord) != 0;
  // Teaching comes before the verdict, so a word that is sent back below may already have taught.
  if (HasAll(word, kAllPasses | kMatchedLexicon) || is_leader) {
    FeedWordEstimates(word, FeedOf(word));
  } else if (((!LexiconsLoaded() && mode != kFinalRun) ||
              (mode == kFinalRun && HasVerifiedClass(word, kFallbackWord))) &&
             WordTemplateWorthy(word)) {
    LearnClearLetters(word);
  }
  if ((word.flags & kVerdictOpen) != 0) return false;
  if (is_leader) return true;

  const bool was_segmented = (word.flags & kSegmented) != 0;
  // Without a lexicon match, doubts are tolerated in a fallback word alone.
  if (has_doubts && (word.flags & kMatchedLexicon) == 0) {
    if (!HasVerifiedClass(word, kFallbackWord)) return false;
  } else if (has_doubts && KeepsDoubts(word, mode)) {
    // Doubts that outlast the final run cost the word its lexicon match. Before that, a segmented
    // word may pass with them, while an unsegmented one goes back if there are lexicons.
    if (mode == kFinalRun) word.flags &= ~kMatchedLexicon;
    if (LexiconsLoaded() && (mode == kFinalRun || !was_segmented)) return false;
  }
  // Also catches a segmented word whose match was dropped just above while no lexicons are loaded.
  if ((word.flags & kMatchedLexicon) == 0 && was_segmented) return false;

  if (((word.flags & kAccepted) == 0 && mode != kFinalRun) || !LexiconsLoaded()) {
    VyConfusionPass(word);
    ReportPass(word, "mended words", mode);
  }
  if ((word.flags & kCommaRefused) == 0) return true;
  // The open verdict makes later calls fail at the check above for as long as the flag stays set.
  word.flags = (word.flags & ~kAccepted) | kVerdictOpen;
  return false;
}

bool WordCompletionTest(WordChunk& word, RunMode mode) {
  if (word.letters == nullptr) return false;
  // Must come before the gates: for a finished word this sets the flags that they ask for.
  const bool has_doubts = CheckLetters(word, mode);
  if ((word.verification_flags & kOtherReading) != 0 && mode != kFinalRun) {
    word.flags &= ~kAccepted;
  }
  if ((word.flags & kAccepted) == 0 && mode == kFinalRun) {
    VyConfusionPass(word);
    ReportPass(word, "mended words", mode);
  }
  if ((word.flags & kPassesDone) == 0) return false;

  // From here on the line's estimate may learn the letters, whatever the verdict; templates have
  // to wait for a feed that says what speaks for the reading.
  FeedWordEstimates(word, WordFeed::kEstimateOnly);
  if (mode != kFinalRun && (word.flags & kAccepted) != 0 && TakeBackFives(word)) return false;
  if (IsLastOfLine(word)) {
    FeedWordEstimates(word, WordFeed::kLineEnd);
    if (mode != kFinalRun && MayGoOnInNextLine(word)) return false;
  }
  // In the first run a word that merely fits a pattern teaches but is not done yet; the others
  // need all passes and a lexicon match.
  if (mode == kFirstRun) {
    if (word.line == nullptr || word.line->estimate == nullptr) return false;
    if ((word.flags & kFitsPattern) != 0) {
      FeedWordEstimates(word, WordFeed::kLetters);
      return false;
    }
    if (!HasAll(word, kAllPasses | kMatchedLexicon)) return false;
  }
  // A matched word that has no font yet teaches its letters but goes back, even in the final run.
  if ((word.flags & (kWordFinished | kMatchedLexicon)) == kMatchedLexicon && word.font_id == 0) {
    FeedWordEstimates(word, FeedOf(word));
    return false;
  }
  return HasAll(word, kAllPasses) && ResultIsGood(word, mode, has_doubts);
}

}  // namespace

bool WordPassDone(WordChunk*& word, RunMode mode) {
  const bool is_done = WordCompletionTest(*word, mode);
  // The host is asked about words that are done and, in the final run, about the rest too, but
  // only if the confidence check picks them.
  if (SettingGet(Setting::kVerifyWordsByHost) == 0 || (!is_done && mode != kFinalRun) ||
      !WordConfidenceCheck(*word)) {
    return is_done;
  }
  // A word still waiting with the host is exchanged before the next one is offered.
  if (HostWordPendingWord() != nullptr) HostWordExchangeRun();
  HostWordOffer(word);
  // The offer takes the pointer by reference and may leave it null, so the word must not be
  // touched before this check.
  if (word == nullptr) return false;
  FeedWordEstimates(*word, WordFeed::kHost);
  return true;
}

bool ZoneHasPendingWord(int zone, int32_t row) {
  // A word can wait in three places: lines in preparation, the queue, or with the host. For the
  // last, one that begins exactly at the row does not count.
  if (LinePreparationPending(zone, row) || WordQueueHasWordAbove(zone, row)) return true;
  const WordChunk* with_host = HostWordPendingWord();
  return with_host != nullptr && with_host->zone_id == zone && with_host->box.top < row;
}

void FeedWordEstimates(WordChunk& word, WordFeed feed) {
  if (!WordTemplateWorthy(word)) return;
  Estimate* estimate = word.line != nullptr ? word.line->estimate : nullptr;
  const bool is_leader = (word.marks & kLeaderWord) != 0;
  // Estimate and templates have separate marks, so a reading fed early to the estimate can still
  // be learnt as a template by a later call.
  const bool is_learnt = feed != WordFeed::kEstimateOnly && feed != WordFeed::kLineEnd;
  bool has_fed = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* guess = letter->guesses;
    if (guess == nullptr || (guess->sources & kFromResegmentation) != 0 ||
        guess->Text().find(static_cast<char>(kRejectedCode)) != std::string_view::npos) {
      continue;
    }
    has_fed = true;
    if ((guess->marks & kFedToEstimate) == 0 && estimate != nullptr &&
        (word.flags & kSpecialOrJoined) == 0) {
      EstimateAddLetter(word, *letter, *estimate);
      if (is_leader) EstimateAddWordBox(word, *estimate);
      guess->marks |= kFedToEstimate;
    }
    // A reading that goes against the letter's look may serve the estimate, but would spoil a
    // template.
    if (is_learnt && (guess->marks & (kGuessLearnt | kAgainstItsLook)) == 0) {
      // The cast carries the number over, so the first three values of WordFeed must stay in step
      // with MpdEvidence.
      LearnLetter(word, *letter, static_cast<MpdEvidence>(feed),
                  static_cast<uint32_t>(word.verification_signature));
    }
  }
  // The line above may still take a word away.
  if (has_fed && feed != WordFeed::kLineEnd && estimate != nullptr && !is_leader &&
      !ZoneHasPendingWord(word.zone_id, word.line->box.bottom)) {
    // The line is known to exist here, since the estimate was taken from it.
    EstimateAddNeighbours(word, *estimate);
  }
}

}  // namespace dorvane
