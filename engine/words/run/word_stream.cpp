/*
 * Hands out the words of a page one at a time, with the ends of lines, zones and the page between
 * them. NextRecognizedWord empties the current line, kept in g_stream, and then has RecognizeLine
 * fetch another. That one looks for a line that is finished and, if there is none, pulls words
 * from the recognition until one is, after which the line as a whole is judged and unlinked from
 * its zone. LineRecReset has to come before the first word, and LineRecRelease after the last.
 */
#include "engine/words/run/word_stream.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/glyph_grid.h"
#include "engine/classify/letter.h"
#include "engine/classify/zone_language.h"
#include "engine/lines/blob.h"
#include "engine/lines/next_line.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/words/building/word_building.h"
#include "engine/words/building/zone_text_lines.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/word_font.h"
#include "engine/words/page/case_judge.h"
#include "engine/words/page/page_marks.h"
#include "engine/words/records/sentence_start.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/run/waiting_words.h"
#include "engine/words/run/word_boundaries.h"
#include "engine/words/run/word_completion.h"
#include "engine/words/run/word_stages.h"
#include "engine/words/settle/line_marks.h"
#include "engine/words/verify/text_proof.h"
#include "engine/words/verify/word_confidence.h"
#include "engine/zones/zone_row_scan.h"

namespace dorvane {
namespace {

struct WordStream {
  TextLineRec* line = nullptr;  // whose words are being handed out
  int zone = 0;                 // of the last line
  WordResult last_result = WordResult::kWord;
  WordResult input = WordResult::kWord;   // an end that the last lines had to go before
  std::optional<int32_t> enough_certain;  // characters, in a trial
};
constinit WordStream g_stream;
const ReadingState g_stream_state(g_stream);

bool TrialIsDecided() {
  // With a limit of 0 the trial is decided as soon as something has been read; without a limit it
  // isn't a trial.
  return g_stream.enough_certain && StatusGet(StatusWord::kItemsRead) > 0 &&
         StatusGet(StatusWord::kCharactersCertain) >= *g_stream.enough_certain;
}

// The first zone whose uppermost line can't change any more, or 0.
int ZoneWithFinishedLine() {
  const QueueTops waiting = WordQueueTops();
  for (const int zone : ZoneWalk(kTextZonesInOutputOrder)) {
    const TextLineRec* line = kZoneTextLines.Get(zone);
    // A queued word that starts above the line's bottom may still belong to it. With the bottom at
    // row 120, a waiting word at 110 holds the line back, one at 120 doesn't.
    if (line == nullptr || waiting[static_cast<size_t>(zone)] < line->box.bottom) continue;
    if (!ZoneHasPendingWord(zone, line->box.bottom)) return zone;
  }
  return 0;
}

// The zone whose end is due, or 0. Zones end one after the other, in their order.
int ZoneThatEnds() {
  for (const int zone : ZoneWalk(kTextZonesInOutputOrder)) {
    if (ZoneTestFlags(zone, ZoneFlag::kFinished)) continue;
    const bool has_ended = kZoneTextLines.Get(zone) == nullptr &&
                           ZoneTestFlags(zone, ZoneFlag::kWordsPrepared) &&
                           !ZoneHasPendingWord(zone, ZoneGetBox(zone).bottom);
    // The first unfinished zone decides. A later one that is through has to wait for it.
    return has_ended ? zone : 0;
  }
  return 0;
}

// --- Finished words ---

bool IsNoText(const Letter& letter) {
  if (letter.guesses == nullptr) return false;                   // somebody may still read it
  if ((letter.guesses->sources & kFromHost) != 0) return false;  // a part of its word all the same
  const std::string_view text = letter.guesses->Text();
  // True for an empty text as well.
  return std::all_of(text.begin(), text.end(), [](char c) { return c == kRejectedCode; });
}

void ReleaseScratch(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    MpdTemplateFree(std::exchange(letter->learnt_template, nullptr));
    while (letter->combs != nullptr) {
      LetterCombFree(std::exchange(letter->combs, letter->combs->next));
    }
  }
  BlobFreeChain(std::exchange(word.blobs, nullptr));
}

// Takes what is no text out of the word, and files its line. A word without text is freed.
void LineWordsCleanup(WordChunk& word) {
  for (Letter** link = &word.letters; *link != nullptr;) {
    if (IsNoText(**link)) {
      // The link stays where it is, so the letter that moves up is tested next.
      LetterFree(std::exchange(*link, (*link)->next));
    } else {
      link = &(*link)->next;
    }
  }
  if ((word.marks & kLeaderWord) == 0) WordBoxFromLetters(word);
  if (word.letters == nullptr) {
    // Noted before the word is freed, as the line may have to shrink or go with it.
    TextLineRec* line = word.line;
    const int zone = word.zone_id;
    WordFree(&word);
    if (line == nullptr) return;
    if (line->first_word != nullptr) {
      LineBoxFromWords(*line);
    } else {
      if (line->estimate != nullptr) ZoneTextLineUnlink(zone, *line);
      LineFree(line);
    }
    return;
  }
  constexpr int kAnyEstimate = 1;
  if (word.line == nullptr || word.line->estimate == nullptr) WordAttachToLine(word, kAnyEstimate);
  ReleaseScratch(word);
}

// --- Lines ---

// A zone whose uppermost line is finished, or why there is none. `zone` is 0 then.
WordResult FindFinishedLine(int& zone) {
  WordResult& input = g_stream.input;
  zone = ZoneWithFinishedLine();
  if (zone != 0) return WordResult::kWord;
  // This end was found earlier but lines had to go first; now that none is finished it is
  // reported, once.
  if (input != WordResult::kWord) return std::exchange(input, WordResult::kWord);
  int last_zone = 0;
  for (;;) {
    if (TrialIsDecided()) {
      input = WordResult::kPageEnd;
      break;
    }
    WordChunk* word = nullptr;
    input = RecognizeLineWords(word);
    if (input == WordResult::kWord && word != nullptr) {
      // Must be read before the cleanup, which may free the word.
      last_zone = word->zone_id;
      LineWordsCleanup(*word);
      const TextLineRec* line = kZoneTextLines.Get(last_zone);
      if (line != nullptr && !ZoneHasPendingWord(last_zone, line->box.bottom)) {
        zone = last_zone;
        return WordResult::kWord;
      }
    } else if (input == WordResult::kWord || input == WordResult::kNothingYet) {
      if (MemoryIsLow()) TraceStep(TraceStepCode::kMemoryLow);
    } else {
      break;
    }
  }
  // Lines left in the zone of the last word go out before the end does. The end stays in
  // g_stream.input, and a later call reports it when no finished line is left.
  if (input == WordResult::kPageEnd && last_zone != 0 && kZoneTextLines.Get(last_zone) != nullptr) {
    zone = last_zone;
    return WordResult::kWord;
  }
  return std::exchange(input, WordResult::kWord);
}

WordResult RecognizeLine(TextLineRec*& line, int& zone) {
  int found = 0;
  const WordResult result = FindFinishedLine(found);
  if (result != WordResult::kWord) return result;
  zone = found;
  line = kZoneTextLines.Get(zone);
  if (line->first_word != nullptr) SelectZoneLanguage(*line->first_word);
  NoteFinishedLine(*line);
  JoinWordsWithoutBlank(*line);
  DashPercentPass(*line);
  for (WordChunk* word = line->first_word; word != nullptr; word = word->next) LineFontPass(*word);
  // The heights are noted for the whole line before its words are judged, so the two loops can't
  // be merged.
  if (MayHaveBothCases()) NoteCaseHeights(*line);
  for (WordChunk* word = line->first_word; word != nullptr; word = word->next) {
    if (!IsHostsWord(*word)) JudgeCase(*word);
  }
  NotePageMarks(*line);
  // From here on the zone no longer holds the line; NextRecognizedWord frees it.
  ZoneTextLineUnlink(zone, *line);
  return WordResult::kWord;
}

// The line's words were read as if it ran level. Puts them back where they stand on the page.
void PutBackOnPage(TextLineRec& line) {
  const LevelShift& level = line.references.level;
  if (level.IsNone()) return;
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    // Uses the box as it was read, so this has to come before the box is moved.
    word->baseline_row -= level.At(word->box.MiddleX());
    word->box = level.OnPage(word->box);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->box = level.OnPage(letter->box);
    }
    if ((word->marks & kLeaderWord) == 0) WordBoxFromLetters(*word);
  }
  if (line.estimate == nullptr) return;
  int32_t& divisor = line.estimate->slope_divisor;
  const double slope =
      (divisor == Estimate::kNoSlope ? 0 : 1.0 / divisor) - level.SlopeAt(line.box.MiddleX());
  // The divisor is the inverse of the slope: 1/200 less a shift of 0.001 leaves 0.004, so 250. A
  // slope below 1/kNoSlope counts as level, which also keeps a slope of 0 out of the division.
  const bool is_level = std::abs(slope) * Estimate::kNoSlope < 1;
  divisor = is_level ? Estimate::kNoSlope : static_cast<int32_t>(std::lround(1 / slope));
}

void FreeLinesOfZones() {
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    while (TextLineRec* line = kZoneTextLines.Get(zone)) {
      ZoneTextLineUnlink(zone, *line);
      LineFreeWithWords(line);
    }
  }
}

// --- Words of the current line ---

// The letter behind which a blank or the host's answer parts the word, or null.
Letter* FindSplit(const WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->HasFlags(kBlankBehind) && letter->next != nullptr) return letter;
    const Guess* guess = letter->guesses;
    if (guess == nullptr || (guess->marks & kSplitMark) == 0) continue;
    // Behind the last letter there is nothing to part, so the word stays whole. The same holds for
    // a blank there.
    if ((guess->sources & kFromHost) != 0) return letter->next != nullptr ? letter : nullptr;
    ReportFatalStep(FatalStepCode::kInconsistentWord);
  }
  return nullptr;
}

// Takes the next word out of the line. Its line pointer stays.
WordChunk* TakeWord(TextLineRec& line) {
  WordChunk* word = line.first_word;
  Letter* split = FindSplit(*word);
  if (split == nullptr) {
    WordUnlinkFromLine(*word);
    return word;
  }
  WordChunk* left = WordAlloc();
  *left = *word;
  // The copy must not share the queue links, neighbours and blobs of the original, which stays in
  // the line and keeps them.
  left->queue_next = nullptr;
  left->queue_previous = nullptr;
  left->next = nullptr;
  left->previous = nullptr;
  left->blobs = nullptr;
  // With a blank behind the second of four letters, the copy keeps two and the original the other
  // two. The original is still the line's first word, so the next call hands it out or splits it
  // again.
  word->letters = std::exchange(split->next, nullptr);
  WordBoxFromLetters(*left);
  WordBoxFromLetters(*word);
  return left;
}

WordResult EndOfPage() {
  FreeLinesOfZones();
  if (g_stream.zone != 0) ZoneSetFlags(g_stream.zone, ZoneFlag::kFinished);
  // Forgets the trial's limit and a pending end, too.
  g_stream = {};
  return WordResult::kPageEnd;
}

}  // namespace

WordResult NextRecognizedWord(WordChunk*& word, int& zone) {
  WordStream& stream = g_stream;
  word = nullptr;
  if (stream.line == nullptr || stream.line->first_word == nullptr) {
    // An empty line is reported as kLineEnd first and freed on the call after that. Words handed
    // out still point to their line, so that pointer is good only until then.
    if (stream.last_result == WordResult::kLineEnd) {
      LineFree(std::exchange(stream.line, nullptr));
    } else if (stream.line != nullptr) {
      return stream.last_result = WordResult::kLineEnd;
    }
    if (const int ended = ZoneThatEnds()) {
      zone = ended;
      ZoneSetFlags(zone, ZoneFlag::kFinished);
      return stream.last_result = WordResult::kZoneEnd;
    }
    stream.last_result = RecognizeLine(stream.line, stream.zone);
    if (stream.last_result == WordResult::kPageEnd) return EndOfPage();
    if (stream.last_result != WordResult::kWord) return stream.last_result;
    zone = stream.zone;
    // Comes before the shift, so it sees the words as they were read, in the levelled line.
    LineConfidenceRescore(*stream.line);
    PutBackOnPage(*stream.line);
    if (stream.line->first_word == nullptr) return stream.last_result = WordResult::kLineEnd;
  }
  word = TakeWord(*stream.line);
  return stream.last_result = WordResult::kWord;
}

void WordStreamInit() {
  // Among these, WordEventWordRelease lets go of the word in work, whose pointer would otherwise
  // outlive it.
  SetWordHooks({.host_words = HostWordRelease,
                .word_events = WordEventWordRelease,
                .word_building = WordReleaseCurrent});
}

void LineRecReset(ZoneSource zones, std::optional<int32_t> enough_certain) {
  // The limit is set after this, because g_stream is among the states that are forgotten.
  ReadingState::ForgetAll();
  g_stream.enough_certain = enough_certain;
  ZoneLineIterStart(std::move(zones));
  // True for a limit of 0 but not for a missing one, as an empty optional doesn't equal 0.
  if (enough_certain == 0) SeekText();
}

void LineRecRelease() {
  ZoneLineIterEnd();
  // Clears g_stream before the pool goes, so that no pointer to a line is left in it.
  ReadingState::ForgetAll();
  LinePoolRelease();
}

}  // namespace dorvane
