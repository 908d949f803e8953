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
#include "engine/runtime/memory.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/runtime/word_event.h"
#include "engine/words/building/word_building.h"
#include "engine/words/cut/line_vote.h"
#include "engine/words/cut/specks.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/measure/word_font.h"
#include "engine/words/page/case_judge.h"
#include "engine/words/page/look_alike_judge.h"
#include "engine/words/page/page_comparisons.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/run/word_boundaries.h"
#include "engine/words/run/word_completion.h"
#include "engine/words/run/zone_dust.h"
#include "engine/words/settle/digit_runs.h"
#include "engine/words/settle/look_alike_words.h"
#include "engine/words/settle/marks_by_place.h"
#include "engine/words/settle/punctuation.h"
#include "engine/words/settle/settled_readings.h"
#include "engine/words/verify/text_proof.h"
#include "engine/words/verify/word_verification.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

void RecognizeWord(WordChunk*& word, RunMode mode) {
  WordRecognizeStage(word, mode);
  if (word == nullptr) return;
  ReadLoneStroke(*word);
  ReadDotBetweenWords(*word);
  NoteFigureStyle(*word);
}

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
constexpr uint16_t kNoRetryLine = UINT16_MAX;

// So many words had to wait that they are finished before more are prepared.
constexpr int kManyWaitingWords = 20;
constexpr WordResult kFinishWaitingWords = static_cast<WordResult>(1);

struct WordStages {
  WordResult input = WordResult::kWord;  // the last result of LinePrepare that was no word
  WordChunk* event_word = nullptr;       // whose box the host got as the one in work
  int32_t words_when_low = 0;            // words started when memory was found low
  ZoneDust dust;
};
constinit WordStages g_stages;
const ReadingState g_stages_state(g_stages);

bool IsCancelled() {
  return StateHasAny(EngineState::kCancelRequested);
}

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
    word.flags &= ~(kPunctuationDone | kLetterPassDone | kLineVoteDone);
  } else if (mode == kFinalRun ||
             (word.state == kWaitingForMore && (word.flags & kMatchedLexicon) == 0)) {
    word.flags &= ~(kPassesDone | kLetterPassDone);
  }
}

void RunPasses(WordChunk*& word, RunMode mode) {
  do {
    for (const WordStage& stage : kWordStageTable) {
      if ((word->flags & stage.required) != stage.required ||
          (word->flags & stage.skipped_by) != 0) {
        continue;
      }
      ReportWordInWork(*word);
      stage.pass(word, mode);
      if (word == nullptr) {
        g_stages.event_word = nullptr;
        return;
      }
      word->flags &= ~stage.clears;
      ReportPass(*word, stage.name, mode);
    }
  } while ((word->flags & (kPassesDone | kWordFinished)) == 0);
}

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
    while (guess != nullptr && !is_reject(*guess) && (guess->sources & trusted) == 0) {
      guess = guess->next;
    }
    may_be_rejected &= guess != nullptr && is_reject(*guess);
  }
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* kept = letter->guesses;
    while (may_be_rejected && !is_reject(*kept)) kept = kept->next;
    if (kept == nullptr) continue;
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

// What the filter of the zone has no room for was only read for the sake of the letters beside it.
void DropRefusedMarks(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses != nullptr && CharIsRefused(letter->guesses->FirstCode())) {
      LetterFreeGuesses(*letter);
      word.marks &= static_cast<uint16_t>(~kLeaderWord);
    }
  }
}

void LineWordsFinish(WordChunk& word) {
  ReportPass(word, "completion", kFinalRun);
  SettleReadings(word);
  DropRefusedMarks(word);
  if (!IsHostsWord(word)) JudgeCase(word);
  SettleBaseline(word);
  NoteLookAlikes(word);
  const bool is_rejected = WordGuessPrune(word);
  NoteForComparisons(word);
  ReportPass(word, "end", kFinalRun);
  WordQueueUnlink(word);
  if (WordEventsEnabled()) {
    ReportWordBox(WordEventKind::kLeftQueue, word);
    ReportWordEvent(BoxOnPage(word, word.box), word.verification_class, FirstReadings(word));
  }
  if (g_stages.event_word == &word) g_stages.event_word = nullptr;
  if (is_rejected) {
    StatusSet(StatusWord::kWordsStarted, -1);
    StatusSet(StatusWord::kWordsFinished, -1);
  } else {
    CountCharacters(word);
  }
}

// --- The queue ---

// The first word of the queue is run to its end; null when it was freed.
WordChunk* RunQueuedWordStages() {
  WordChunk* word = WordQueueFirst();
  SelectZoneLanguage(*word);
  for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
    if (!letter->HasFlags(kChosenInMode1)) continue;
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

bool IsDue(const WordChunk& word) {
  switch (word.state) {
    case kWaitingForMore:
      return word.template_mark <= TemplateCount() || word.retry_line <= PreparedLineCount();
    case kWaitingForLines: {
      const TextLineRec* line = word.line;
      if (line == nullptr) return true;
      return (line->estimate != nullptr && line->next != nullptr) ||
             !LinePreparationPending(word.zone_id, line->box.bottom);
    }
    default:
      return word.state != kWaitingForEnd;
  }
}

// Runs the waiting words whose time has come, until one is finished. Counts those that must wait
// on.
WordChunk* RunDueWords(int& waiting) {
  WordChunk* word = WordQueueFirst();
  while (word != nullptr) {
    if (word->sequence <= SettingGet(Setting::kQueuedWordLimit)) return RunQueuedWordStages();
    if (IsDue(*word)) {
      SelectZoneLanguage(*word);
      if (RunWordStages(word, kLaterRun) == WordRun::kFinished) return word;
      if (word == nullptr) return nullptr;
    } else if (word->state != kWaitingForLines) {
      ++waiting;
    }
    word = word->queue_next;  // its passes may have joined it with its neighbours
  }
  return nullptr;
}

// In a run that only seeks text, what the word has read counts though it isn't finished.
bool ProvesText(const WordChunk& word) {
  if (!SeeksText()) return false;
  if (!HasSoughtText(word)) {
    TextProofAdd(word);
    return false;
  }
  CountCharacters(word);
  return true;
}

bool TextIsProven() {
  return SeeksText() && StatusGet(StatusWord::kItemsRead) > 0;
}

// Takes new words up to the first one of the next line, or until one is finished at once.
WordChunk* PrepareWords() {
  const TextLineRec* line = nullptr;
  bool is_first = true;
  for (WordChunk* word = nullptr; (g_stages.input = LinePrepare(word)) == WordResult::kWord;) {
    StatusSet(StatusWord::kWordsStarted, 1);
    TraceStep(TraceStepCode::kWorkUnit);
    word->flags = kLetterPassDone | kLineVoteDone;
    if ((word->marks & kLeaderWord) == 0) DropSpecks(*word);
    WordQueueAppend(*word);
    if (IsCancelled()) return nullptr;
    SelectZoneLanguage(*word);
    if (std::exchange(is_first, false)) line = word->line;
    const WordRun result = RunWordStages(word, kFirstRun);
    if (word != nullptr && g_stages.dust.IsDust(*word)) {
      WordFree(word);
      continue;
    }
    if (result == WordRun::kFinished) return word;
    if (word != nullptr && ProvesText(*word)) return nullptr;
    if (MemoryIsLow()) {
      g_stages.input = WordResult::kNothingYet;
      return nullptr;
    }
    if (word == nullptr) continue;
    const Guess* guess = word->letters != nullptr ? word->letters->guesses : nullptr;
    if (word->line != line || (guess != nullptr && (guess->marks & kGuessLearnt) != 0)) {
      return nullptr;
    }
  }
  return nullptr;
}

// The host may learn that memory is short, and stop the run.
void ReportLowMemory() {
  if (g_stages.input != WordResult::kNothingYet || !MemoryIsLow() || !WordQueueIsEmpty()) return;
  const int32_t words = StatusGet(StatusWord::kWordsStarted);
  if (words == std::exchange(g_stages.words_when_low, words)) {
    TraceStep(TraceStepCode::kMemoryLow);
  }
}

WordChunk* CollectHostWord() {
  WordChunk* word = HostWordCollect();
  if (word == nullptr) return nullptr;
  FeedWordEstimates(*word, WordFeed::kHost);
  return word;
}

// What to do after the waiting words had their turn.
enum class NextStep { kPrepare, kFinishQueue };

NextStep ChooseNextStep(int waiting) {
  const WordChunk* first = WordQueueFirst();
  WordResult& input = g_stages.input;
  if (input == WordResult::kWord) {
    if (SettingGet(Setting::kVerifyWordsByHost) == 0 || waiting <= kManyWaitingWords) {
      return NextStep::kPrepare;
    }
    input = kFinishWaitingWords;
  }
  if (input == kFinishWaitingWords) {
    if (first != nullptr && first->state != kWaitingForLines) return NextStep::kFinishQueue;
    input = WordResult::kWord;
    return NextStep::kPrepare;
  }
  if (input == WordResult::kInputEnd) {
    input = WordResult::kWord;
    return NextStep::kPrepare;
  }
  if (input == WordResult::kNothingYet && !MemoryIsLow()) input = WordResult::kWord;
  return NextStep::kFinishQueue;
}

// The finished word, or why there is none. Null and kWord: not yet.
WordResult NextFinishedWord(WordChunk*& word) {
  WordResult& input = g_stages.input;
  for (;;) {
    if (SettingGet(Setting::kVerifyWordsByHost) == 0) {
      if ((word = CollectHostWord()) != nullptr) return WordResult::kWord;
    }
    if (HostWordPendingWord() != nullptr) HostWordExchangeRun();
    TraceStep(TraceStepCode::kWorkUnit);
    if (IsCancelled()) return WordResult::kPageEnd;

    int waiting = 0;
    if (WordQueueIsEmpty()) {
      if (input == WordResult::kNothingYet || input == kFinishWaitingWords) {
        input = WordResult::kWord;
      }
      if (input != WordResult::kWord) {
        if ((word = CollectHostWord()) != nullptr) return WordResult::kWord;
        return std::exchange(input, WordResult::kWord);
      }
    } else if (input != WordResult::kNothingYet) {
      if ((word = RunDueWords(waiting)) != nullptr) return WordResult::kWord;
    }

    if (ChooseNextStep(waiting) == NextStep::kFinishQueue) {
      while (!WordQueueIsEmpty()) {
        if ((word = RunQueuedWordStages()) != nullptr) return WordResult::kWord;
      }
      if (input == WordResult::kPageEnd && (word = CollectHostWord()) != nullptr) {
        return WordResult::kWord;
      }
      const WordResult result = std::exchange(input, WordResult::kWord);
      if (result != kFinishWaitingWords) return result;
    }
    if ((word = PrepareWords()) != nullptr) return WordResult::kWord;
    if (TextIsProven()) return WordResult::kNothingYet;
    ReportLowMemory();
  }
}

}  // namespace

WordRun RunWordStages(WordChunk*& word, RunMode mode) {
  const bool waited_for_lines = word->state == kWaitingForLines;
  if (WordPassDone(word, waited_for_lines ? kFirstRun : std::min(mode, kLaterRun))) {
    return CountFinished(*word);
  }
  return word != nullptr ? RunOnce(word, mode) : WordRun::kGone;
}

WordResult RecognizeLineWords(WordChunk*& word) {
  word = nullptr;
  const WordResult result = NextFinishedWord(word);
  if (word != nullptr) LineWordsFinish(*word);
  return result;
}

void WordEventWordRelease(const WordChunk& word) {
  if (g_stages.event_word != &word) return;
  ReportWordBox(WordEventKind::kInWork, word);
  g_stages.event_word = nullptr;
}

}  // namespace dorvane
