/*
 * Takes a word through a table of passes, and runs it again as more of the page is known.
 * RunWordStages first asks whether the word is done as it stands; if not, RunOnce sweeps the table
 * and leaves in the word's state what it waits for, which WordIsDue reads later.
 * RunQueuedWordStages brings the first word of the queue to its end without waiting.
 * LineWordsFinish then settles a finished word's readings, unlinks it from the queue and counts
 * it. A pass may free the word, so callers have to test the pointer for null after a run.
 */
#include "engine/words/run/word_stages.h"

#include <algorithm>
#include <string>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/figure_style.h"
#include "engine/classify/letter.h"
#include "engine/classify/reading_listener.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/word_event.h"
#include "engine/words/building/word_building.h"
#include "engine/words/cut/line_vote.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/measure/word_font.h"
#include "engine/words/page/case_judge.h"
#include "engine/words/page/page_words.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/run/word_boundaries.h"
#include "engine/words/run/word_completion.h"
#include "engine/words/settle/digit_runs.h"
#include "engine/words/settle/marks_by_place.h"
#include "engine/words/settle/mended_words.h"
#include "engine/words/settle/numbers.h"
#include "engine/words/settle/punctuation.h"
#include "engine/words/settle/settled_readings.h"
#include "engine/words/verify/word_confidence.h"
#include "engine/words/verify/word_verification.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

void RecognizeWord(WordChunk*& word, RunMode mode) {
  WordRecognizeStage(word, mode);
  if (word == nullptr) return;
  ReadLoneStroke(*word);
  PreferOnesToBrackets(*word);
  ReadDotBetweenWords(*word);
  NoteFigureStyle(*word);
}

// A pass may free the word; it leaves null then.
using WordPass = void (*)(WordChunk*& word, RunMode mode);

struct WordStage {
  const char* name;
  WordPass pass;
  uint32_t required;  // all of them
  // One of them is enough to pass over the row.
  uint32_t skipped_by;
  // Taken away after the pass, so those that the pass itself has set go too.
  uint32_t clears;
};

// The order matters. Recognition takes kWordVerified away, so the rows that need it are passed
// over until a later pass sets it again. That is why the letter pass stands here twice: once for
// words that come in verified, and once behind the verification for those that have just become
// so. kLetterPassDone keeps it from running twice.
constexpr WordStage kWordStageTable[] = {
    {"recognition", RecognizeWord, 0, kPassesDone | kWordFinished,
     kWordVerified | kPunctuationDone | kMatchedLexicon},
    {"punctuation", CheckWordPunctuation, 0, kPunctuationDone | kWordFinished, 0},
    {"letter pass", WordLetterPass, kWordVerified, kLetterPassDone | kWordFinished, 0},
    {"line vote", LineVotePass, kWordVerified, kLineVoteDone | kWordFinished, 0},
    {"verification", VerifyWord, 0, kWordVerified | kWordFinished, 0},
    {"letter pass", WordLetterPass, kWordVerified, kLetterPassDone | kWordFinished, 0},
    {"punctuation", CheckWordPunctuation, kMatchedLexicon, kWordFinished, 0},
    {"font", InheritWordFont, 0, kFontPassDone, 0},
};

// A word is run again when so many more templates or lines are there.
constexpr uint32_t kMoreTemplates = 32;
constexpr int kMoreLines = 6;
// As a retry line it leaves the wait to the templates.
constexpr uint16_t kNoRetryLine = UINT16_MAX;

struct WordStages {
  WordChunk* event_word = nullptr;  // whose box the host got as the one in work
};
constinit WordStages g_stages;
const ReadingState g_stages_state(g_stages);

int MostPasses() {
  return PageIsCoarse() ? 5 : 4;
}

uint32_t TemplateCount() {
  return static_cast<uint32_t>(StatusGet(StatusWord::kTemplateClasses));
}

bool EveryLetterHasGuess(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) return false;
  }
  return true;
}

// The event goes out twice for a word, when it is taken up and when another one takes its place.
// Words are told apart by address, so a freed word must not stay in event_word.
void ReportWordInWork(WordChunk& word) {
  WordChunk*& reported = g_stages.event_word;
  if (reported == &word) return;
  if (reported != nullptr) ReportWordBox(WordEventKind::kInWork, *reported);
  ReportWordBox(WordEventKind::kInWork, word);
  reported = &word;
}

// --- One word ---

// Which passes a word goes through again when it is run once more.
void ForgetPasses(WordChunk& word, RunMode mode) {
  const bool keeps_results = (word.flags & kSpecialOrJoined) != 0
                                 ? EveryLetterHasGuess(word)
                                 : (word.flags & kKeepPassResults) != 0;
  if (keeps_results || word.state == kLastRun) return;
  if (word.state == kWaitingForLines) {
    // kPassesDone stays, so a word that has it isn't recognized anew; these three passes are open
    // again.
    word.flags &= ~(kPunctuationDone | kLetterPassDone | kLineVoteDone);
  } else if (mode == kFinalRun ||
             (word.state == kWaitingForMore && (word.flags & kMatchedLexicon) == 0)) {
    // Without kPassesDone the recognition row is open again. A word that waited for more but
    // matched the lexicon keeps its reading until the final run.
    word.flags &= ~(kPassesDone | kLetterPassDone);
  }
}

// Sweeps the table until a pass sets kPassesDone or kWordFinished. While both are missing, the
// next sweep starts with a new recognition.
void RunPasses(WordChunk*& word, RunMode mode) {
  SelectFigureStyle(*word);
  do {
    for (const WordStage& stage : kWordStageTable) {
      if ((word->flags & stage.required) != stage.required ||
          (word->flags & stage.skipped_by) != 0) {
        continue;
      }
      ReportWordInWork(*word);
      stage.pass(word, mode);
      if (word == nullptr) {
        // A new word may get the same address, and ReportWordInWork would take it for the one
        // already reported.
        g_stages.event_word = nullptr;
        return;
      }
      word->flags &= ~stage.clears;
      ReportPass(*word, stage.name, mode);
    }
  } while ((word->flags & (kPassesDone | kWordFinished)) == 0);
}

// The share of finished words is scaled by how far down the page has been prepared. With 30 of 40
// words finished and row 1000 of 2000 reached, that is 3000 * 1000 / (40 * 2000), or 37 percent.
void UpdateProgress() {
  const int64_t started = StatusGet(StatusWord::kWordsStarted);
  int64_t done = int64_t{100} * StatusGet(StatusWord::kWordsFinished);
  int64_t all = started;
  if (LowestPreparedRow() > 0) {
    done *= LowestPreparedRow();
    all *= CurrentPage().height;
  }
  StatusSet(StatusWord::kProgressPercent, all > 0 ? static_cast<int32_t>(done / all) : 0);
}

WordRun CountFinished(WordChunk& word) {
  if (StatusGet(StatusWord::kCodePage) == kGreekCodePage) GreekMapInnerLetters(word);
  StatusSet(StatusWord::kWordsFinished, 1);
  UpdateProgress();
  return WordRun::kFinished;
}

WordRun RunOnce(WordChunk*& word, RunMode mode) {
  // Must come before the state is set to kReady, as it goes by what the word has waited for.
  ForgetPasses(*word, mode);
  if (word->state != kLastRun) word->state = kReady;
  if (mode == kFinalRun) word->flags &= ~kVerdictOpen;
  ++word->pass_count;
  RunPasses(word, mode);
  if (word == nullptr) return WordRun::kGone;
  if ((word->marks & kRunPassesAgain) != 0) {
    word->marks &= ~kRunPassesAgain;
    word->flags &= ~kPassesDone;
  }
  word->template_mark = TemplateCount() + kMoreTemplates;

  if (WordPassDone(word, mode)) return CountFinished(*word);
  // After the final run there is nothing to wait for. The word may still exist then, so kGone
  // alone doesn't mean that it was freed.
  if (word == nullptr || mode == kFinalRun) return WordRun::kGone;
  const bool was_last = word->state == kLastRun;
  if (mode == kFirstRun && !was_last) {
    word->state = kWaitingForLines;
    return WordRun::kWaitsForLines;
  }
  if (was_last) {
    word->state = kReady;
    return CountFinished(*word);
  }
  if (word->pass_count >= MostPasses()) {
    word->state = kWaitingForEnd;
    return WordRun::kLimitReached;
  }
  // The first wait also ends by lines: with 10 prepared now, the word is due at 16. Later waits
  // end by templates alone.
  word->retry_line = word->retry_line == 0 ? static_cast<uint16_t>(PreparedLineCount() + kMoreLines)
                                           : kNoRetryLine;
  word->state = kWaitingForMore;
  return WordRun::kWaits;
}

// --- Finished words ---

// A word that may as well be no text at all is rejected: then only that reading stays. Otherwise
// every letter keeps its first one.
bool WordGuessPrune(WordChunk& word) {
  const auto is_reject = [](const Guess& guess) { return guess.FirstCode() == kRejectedCode; };
  const bool is_inner = word.previous != nullptr && word.next != nullptr;
  const int trusted = kFromSteadiestTemplate | (is_inner ? kFromLearnt : 0);

  bool may_be_rejected = (word.flags & kMatchedLexicon) == 0;
  bool reads_as_reject = true;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    reads_as_reject &= guess != nullptr && is_reject(*guess);
    // Goes down to the reject reading or to a trusted one, whichever comes first. If one letter
    // meets a trusted reading first, or has no reject reading, the whole word is spared.
    while (guess != nullptr && !is_reject(*guess) && (guess->sources & trusted) == 0) {
      guess = guess->next;
    }
    may_be_rejected &= guess != nullptr && is_reject(*guess);
  }
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* kept = letter->guesses;
    while (may_be_rejected && !is_reject(*kept)) kept = kept->next;
    if (kept == nullptr) continue;
    // The kept guess must leave the chain before the rest of it is freed.
    LetterDetachGuess(*letter, kept);
    LetterFreeGuesses(*letter);
    letter->guesses = kept;
    kept->next = nullptr;
  }
  return may_be_rejected || reads_as_reject;
}

// Texts that are rarely read wrong, and look like no others.
bool IsDistinctive(const Guess& guess) {
  constexpr int kSure = 600;
  if (guess.confidence < kSure) return false;
  for (const char c : guess.Text()) {
    if (std::string_view("1Iil").find(c) != std::string_view::npos ||
        CharClassTest(static_cast<uint8_t>(c), kPunctuation)) {
      return false;
    }
  }
  return true;
}

std::string FirstReadings(const WordChunk& word) {
  std::string text;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    text += letter->guesses != nullptr ? letter->guesses->Text() : "~";
  }
  return text;
}

void SettleBaseline(WordChunk& word) {
  if (word.baseline_row != 0) return;
  const WordChunk* neighbour = word.next != nullptr ? word.next : word.previous;
  if (neighbour != nullptr) word.baseline_row = neighbour->baseline_row;
  if (word.baseline_row == 0) word.baseline_row = word.box.bottom;
}

}  // namespace

WordRun RunWordStages(WordChunk*& word, RunMode mode) {
  const bool waited_for_lines = word->state == kWaitingForLines;
  // A word may be done without another run, say by what was learnt since. The mode is capped so
  // that this check isn't yet the final one.
  if (WordPassDone(word, waited_for_lines ? kFirstRun : std::min(mode, kLaterRun))) {
    return CountFinished(*word);
  }
  return word != nullptr ? RunOnce(word, mode) : WordRun::kGone;
}

bool WordIsDue(const WordChunk& word) {
  switch (word.state) {
    case kWaitingForMore:
      return word.template_mark <= TemplateCount() || word.retry_line <= PreparedLineCount();
    case kWaitingForLines: {
      const TextLineRec* line = word.line;
      if (line == nullptr) return true;
      // Either the line has its estimate and a line after it, or nothing down to its bottom is
      // still being prepared.
      return (line->estimate != nullptr && line->next != nullptr) ||
             !LinePreparationPending(word.zone_id, line->box.bottom);
    }
    default:
      return word.state != kWaitingForEnd;
  }
}

WordChunk* RunQueuedWordStages() {
  WordChunk* word = WordQueueFirst();
  SelectZoneLanguage(*word);
  for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
    if (!letter->HasFlags(kChosenInMode1)) continue;
    // The word may be freed or get other letters here, so the loop must not go on; both branches
    // return at once.
    RunWordStages(word, kFinalRun);
    return word;
  }
  if (WordPassDone(word, word->state != kWaitingForLines ? kLaterRun : kFirstRun)) {
    CountFinished(*word);
    return word;
  }
  if (word != nullptr && RunOnce(word, kLaterRun) != WordRun::kFinished && word != nullptr) {
    RunWordStages(word, kFinalRun);
  }
  return word;
}

void LineWordsFinish(WordChunk& word) {
  ReportPass(word, "completion", kFinalRun);
  SelectFigureStyle(word);
  SettleReadings(word);
  if (!IsHostsWord(word)) JudgeCase(word);
  SettleBaseline(word);
  NotePageWord(word);
  DoubtFigures(word);
  // Drops the other guesses of the letters, so the steps that weigh one reading against another
  // have to come before it.
  const bool is_rejected = WordGuessPrune(word);
  ReportPass(word, "end", kFinalRun);
  WordQueueUnlink(word);
  if (WordEventsEnabled()) {
    ReportWordBox(WordEventKind::kLeftQueue, word);
    ReportWordEvent(BoxOnPage(word, word.box), word.verification_class, FirstReadings(word));
  }
  if (g_stages.event_word == &word) g_stages.event_word = nullptr;
  // Rejected words leave both counts, so that they don't shift the progress.
  if (is_rejected) {
    StatusSet(StatusWord::kWordsStarted, -1);
    StatusSet(StatusWord::kWordsFinished, -1);
  } else {
    CountCharacters(word);
  }
}

// A letter without a guess counts as read but not as trusted; an empty or rejected reading counts
// as neither. For "a", a letter without guesses and a suspect "m", read is 1 + 1 + 1 + 1 = 4 and
// trusted 1 + 1 = 2.
void CountCharacters(const WordChunk& word) {
  int read = 1;  // the word itself
  int trusted = 1;
  int certain = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    if (guess == nullptr) {
      ++read;
      continue;
    }
    const int length = static_cast<int>(guess->Text().size());
    if (length == 0 || guess->FirstCode() == kRejectedCode) continue;
    read += length;
    if (!letter->HasFlags(kSuspect)) trusted += length;
    if (IsDistinctive(*guess)) certain += length;
  }
  StatusSet(StatusWord::kItemsRead, read);
  StatusSet(StatusWord::kItemsTrusted, trusted);
  if (certain > 0) StatusSet(StatusWord::kCharactersCertain, certain);
}

// Sends the closing event while the word still has its box, then drops the pointer to it.
void WordEventWordRelease(const WordChunk& word) {
  if (g_stages.event_word != &word) return;
  ReportWordBox(WordEventKind::kInWork, word);
  g_stages.event_word = nullptr;
}

}  // namespace dorvane
