#include "engine/words/run/waiting_words.h"

#include <cstdint>
#include <utility>

#include "engine/classify/letter.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/engine_state.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/run/word_completion.h"
#include "engine/words/run/word_stages.h"
#include "engine/words/verify/text_proof.h"

namespace dorvane {
namespace {

// So many words had to wait that they are finished before more are prepared.
constexpr int kManyWaitingWords = 20;
constexpr WordResult kFinishWaitingWords = static_cast<WordResult>(1);

struct WaitingWords {
  WordResult input = WordResult::kWord;  // the last result of LinePrepare that was no word
  int32_t words_when_low = 0;            // words started when memory was found low
};
constinit WaitingWords g_waiting;
const ReadingState g_waiting_state(g_waiting);

bool IsCancelled() {
  return StateHasAny(EngineState::kCancelRequested);
}

// Runs the waiting words whose time has come, until one is finished. Counts those that must wait
// on.
WordChunk* RunDueWords(int& waiting) {
  WordChunk* word = WordQueueFirst();
  while (word != nullptr) {
    if (word->sequence <= SettingGet(Setting::kQueuedWordLimit)) return RunQueuedWordStages();
    if (WordIsDue(*word)) {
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
  for (WordChunk* word = nullptr; (g_waiting.input = LinePrepare(word)) == WordResult::kWord;) {
    StatusSet(StatusWord::kWordsStarted, 1);
    TraceStep(TraceStepCode::kWorkUnit);
    word->flags = kLetterPassDone | kLineVoteDone;
    WordQueueAppend(*word);
    if (IsCancelled()) return nullptr;
    SelectZoneLanguage(*word);
    if (std::exchange(is_first, false)) line = word->line;
    const WordRun result = RunWordStages(word, kFirstRun);
    if (result == WordRun::kFinished) return word;
    if (word != nullptr && ProvesText(*word)) return nullptr;
    if (MemoryIsLow()) {
      g_waiting.input = WordResult::kNothingYet;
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
  if (g_waiting.input != WordResult::kNothingYet || !MemoryIsLow() || !WordQueueIsEmpty()) return;
  const int32_t words = StatusGet(StatusWord::kWordsStarted);
  if (words == std::exchange(g_waiting.words_when_low, words)) {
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
  WordResult& input = g_waiting.input;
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
  WordResult& input = g_waiting.input;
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

WordResult RecognizeLineWords(WordChunk*& word) {
  word = nullptr;
  const WordResult result = NextFinishedWord(word);
  if (word != nullptr) LineWordsFinish(*word);
  return result;
}

}  // namespace dorvane
