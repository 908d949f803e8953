/*
 * Leads the host through one word after another and holds the latest answer back. HostWordOffer
 * negotiates a word, collects the one that waited and puts the new one in g_waiting.
 * HostWordNegotiate builds the map from the letters and asks about the whole word or, through
 * HostWordDialog, group by group. Answers stay in the map until HostWordCollect has them applied
 * to the letters, so AskAgain can start over from what recognition had read.
 */
#include "engine/words/host_words/host_words.h"

#include <utility>

#include "engine/classify/letter.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/trace.h"
#include "engine/words/host_words/host_word_answer.h"
#include "engine/words/host_words/host_word_map.h"
#include "engine/words/host_words/host_word_request.h"
#include "engine/words/records/word_runs.h"

namespace dorvane {
namespace {

struct WaitingWord {
  WordChunk* word = nullptr;
  HostWordMap map;
  HostWordCode answer = HostWordCode::kNotTold;
};
WaitingWord g_waiting;
const ReadingState g_waiting_state(g_waiting);

HostWordAnswer Ask(const WordChunk& word, HostWordMap& map, const HostWordFocus& focus) {
  return HostWordRequest(word, map, focus, {g_waiting.word, &g_waiting.map});
}

bool HasInk(const WordChunk& word, int number) {
  const Letter* letter = word.letters;
  while (letter != nullptr && --number > 0) letter = letter->next;
  return letter != nullptr && letter->HasInk();
}

HostWordFocus FirstFocus(const HostWordMap& map) {
  // Without a doubtful letter the dialog begins at letter 1.
  const int letter = std::max(map.FirstDoubtful(), 1);
  return {letter, letter};
}

// Goes through the doubtful letters until the host has no more to say.
HostWordCode HostWordDialog(const WordChunk& word, HostWordMap& map) {
  HostWordFocus focus = FirstFocus(map);
  for (;;) {
    const HostWordAnswer answer = Ask(word, map, focus);
    const int after = map.GroupAfter(focus.last), before = map.GroupBefore(focus.first);
    // The focus grows only onto a letter with ink, but it may move onto one without.
    const bool has_after = after != 0 && HasInk(word, after);
    const bool has_before = before != 0 && HasInk(word, before);
    switch (answer.code) {
      case HostWordCode::kDone:
      case HostWordCode::kAccept:
      case HostWordCode::kCancel:
        return answer.code;
      case HostWordCode::kNextGroup: {
        const int next = map.FirstDoubtful(focus.last + 1);
        // With no doubtful letter left, kNextGroup itself becomes the result.
        if (next == 0) return answer.code;
        focus = {next, map.GroupEnd(next)};
        break;
      }
      case HostWordCode::kGrowRight:
        if (has_after) focus.last = map.GroupEnd(after);
        break;
      case HostWordCode::kGrowLeft:
        if (has_before) focus.first = before;
        break;
      case HostWordCode::kMoveRight:
        if (after != 0) focus = {after, map.GroupEnd(after)};
        break;
      case HostWordCode::kMoveLeft:
        // If a "k" stands for letters 1 to 3, moving left from letter 4 takes in all three at
        // once.
        if (before != 0) focus = {before, map.GroupEnd(before)};
        break;
      case HostWordCode::kRestart:
        // A reply sent with the restart is in the map by now; building it anew drops that one and
        // all earlier ones. The caller never gets kRestart from this dialog.
        map.Build(word);
        focus = FirstFocus(map);
        break;
      // HostWordSetAnswer stores no code above kCancel, so none is expected here.
      default:
        ReportFatalStep(FatalStepCode::kInconsistentWord);
        return HostWordCode::kCancel;
    }
  }
}

HostWordCode HostWordNegotiate(const WordChunk& word, HostWordMap& map) {
  if (!map.Build(word)) return HostWordCode::kNotTold;
  if (SettingGet(Setting::kHostAnswersWords) != 1) return HostWordDialog(word, map);
  for (;;) {
    // The default focus covers the whole word. Codes that move a focus only lead to the same
    // question again, with any reply already in the map.
    switch (const HostWordAnswer answer = Ask(word, map, {}); answer.code) {
      case HostWordCode::kDone:
      case HostWordCode::kRestart:
      case HostWordCode::kAccept:
      case HostWordCode::kCancel:
        return answer.code;
      default:
        break;
    }
  }
}

void AskAgain() {
  if (g_waiting.word == nullptr) return;
  HostWordMap map;
  HostWordCode answer;
  do {
    answer = HostWordNegotiate(*g_waiting.word, map);
  } while (answer == HostWordCode::kRestart);
  g_waiting.map = std::move(map);
  g_waiting.answer = answer;
}

}  // namespace

int HostWordOffer(WordChunk*& word) {
  if (word->letters == nullptr) return -1;
  WaitingWord offered{.word = word, .map = {}};
  // Only whole words come back with kRestart: the host first goes over the waiting word again,
  // then over this one.
  while ((offered.answer = HostWordNegotiate(*word, offered.map)) == HostWordCode::kRestart) {
    AskAgain();
    // If the questions are turned off by now, the word stays with the caller and the waiting one
    // goes on waiting.
    if (SettingGet(Setting::kVerifyWordsByHost) == 0) return 0;
  }
  if (offered.answer == HostWordCode::kNotTold) {
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      HostWordDropCombs(*letter);
    }
    return 0;
  }
  WordQueueUnlink(*word);
  // Has to come before g_waiting is overwritten, or the earlier word and its answer would be lost.
  // The caller's pointer now names that word, while offered.word keeps the new one.
  word = HostWordCollect();
  g_waiting = std::move(offered);
  return 0;
}

void HostWordExchangeRun() {
  if (HostWordTakeRestart()) AskAgain();
}

WordChunk* HostWordPendingWord() {
  return g_waiting.word;
}

WordChunk* HostWordCollect() {
  // Emptied first, so the word no longer counts as waiting while its answer is applied.
  WaitingWord waiting = std::exchange(g_waiting, {});
  if (waiting.word == nullptr) return nullptr;
  SelectZoneLanguage(*waiting.word);
  if (!waiting.map.IsEmpty()) HostWordApplyReply(*waiting.word, waiting.map, waiting.answer);
  return waiting.word;
}

void HostWordRelease(const WordChunk& word) {
  if (g_waiting.word == &word) g_waiting = {};
}

bool IsHostsWord(const WordChunk& word) {
  // A waiting word is known by its address, as its letters carry no mark of the answer yet. Later,
  // one letter whose first guess is from the host is enough.
  if (&word == g_waiting.word) return true;
  const Letter* letter = word.letters;
  while (letter != nullptr &&
         (letter->guesses == nullptr || (letter->guesses->sources & kFromHost) == 0)) {
    letter = letter->next;
  }
  return letter != nullptr;
}

}  // namespace dorvane
