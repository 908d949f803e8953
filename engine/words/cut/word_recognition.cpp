#include "engine/words/cut/word_recognition.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/lines/rule_segments.h"
#include "engine/lines/segment_line.h"
#include "engine/words/building/filler_runs.h"
#include "engine/words/building/zone_text_lines.h"
#include "engine/words/cut/broken_letters.h"
#include "engine/words/cut/hanging_dots.h"
#include "engine/words/cut/hanging_drops.h"
#include "engine/words/cut/kerned_apostrophes.h"
#include "engine/words/cut/letter_building.h"
#include "engine/words/cut/number_row.h"
#include "engine/words/cut/reseg_chunks.h"
#include "engine/words/cut/resegmentation.h"
#include "engine/words/cut/touching_marks.h"
#include "engine/words/records/word_records.h"
#include "engine/words/verify/text_proof.h"

namespace dorvane {
namespace {

// --- New letters from the blobs ---

constexpr int kSureLetter = 180, kClearLetter = 700;

// An i or j, where another letter reaches over or under it.
bool StartsWithDottedStem(const Letter& letter) {
  if (letter.piece_count < 3) return false;
  const LetterComb* comb = letter.combs;
  const Rect &stem = comb->blob->box, &dot = comb->next->blob->box;
  const Rect& next = comb->next->next->blob->box;
  return dot.bottom < stem.top && dot.MiddleX() >= stem.left && dot.MiddleX() <= stem.right &&
         3 * dot.Height() <= stem.Height() && 3 * dot.Width() <= 2 * stem.Height() &&
         4 * stem.Width() <= 3 * stem.Height() && 3 * next.Height() >= 2 * stem.Height();
}

// How many blobs at the start of the letter are one character, by the way they stand: above each
// other, or one within the width of the other.
int LeadingGroup(const Letter& letter) {
  if (StartsWithDottedStem(letter)) return 2;
  const LetterComb* comb = letter.combs;
  Rect group = comb->blob->box;
  int count = 1;
  for (comb = comb->next; comb != nullptr; comb = comb->next, ++count) {
    const Rect& box = comb->blob->box;
    const int across = std::min(group.right, box.right) - std::max(group.left, box.left);
    if (across < 0) break;
    const int down = std::min(group.bottom, box.bottom) - std::max(group.top, box.top);
    const int smaller_height = std::min(group.Down(), box.Down());
    const bool is_stacked = 2 * down < smaller_height;
    const int covered = across + across / 2 + 1;
    if (!is_stacked && covered < group.Across() && covered < box.Across()) break;
    BoxUnion(group, box);
  }
  return count;
}

// How many blobs to try after these; 0 when there is nothing left to try. Only the final run takes
// blobs apart that look like one character.
int NextTry(const Letter& letter, bool is_final) {
  const int blobs = letter.piece_count;
  if (is_final) return blobs - 1;
  const int group = LeadingGroup(letter);
  return group == blobs ? 0 : std::max(blobs - group, group);
}

// Letters that touch are read as one. Blobs apart are rather letters of their own.
bool ReadsSeveralFromPieces(const Letter& letter) {
  return letter.piece_count > 1 && letter.guesses != nullptr && !letter.guesses->IsSingleChar();
}

// ".1" has the outline of a j or a 4, ",2" that of a 2, and ":3", where it leans, that of a 5.
bool StartsWithPoints(const Letter& letter) {
  const int group = LeadingGroup(letter);
  if (group > 2 || group == letter.piece_count) return false;
  const Rect& box = letter.box;
  int lowest = 0;
  const LetterComb* comb = letter.combs;
  for (int i = 0; i < group; ++i, comb = comb->next) {
    const Rect& point = comb->blob->box;
    if (2 * point.Height() >= box.Height()) return false;
    lowest = std::max(lowest, point.top);
  }
  return lowest > box.top + box.Height() / 2;
}

// A point or a colon may begin under the right side of the figure before it: "4:".
bool EndsWithPoint(const Letter& letter) {
  if (letter.piece_count < 2) return false;
  const LetterComb* last = letter.combs;
  while (last->next != nullptr) last = last->next;
  const Rect &point = last->blob->box, &box = letter.box;
  return point.right == box.right && 3 * point.Height() < box.Height() &&
         2 * point.left > box.left + box.right && 4 * (point.top - box.top) > box.Height();
}

// Letters that lean reach over each other: "II" has the outline of an H, and "l:" that of an l.
bool StartsWithBar(const Letter& letter) {
  const Rect &bar = letter.combs->blob->box, &box = letter.box;
  return letter.piece_count > 1 && LeadingGroup(letter) == 1 &&
         8 * bar.Height() >= 7 * box.Height() && 3 * bar.Width() <= 2 * bar.Height();
}

// Builds and reads the word's next letter, which starts with the blob, and adds it to the word.
// Begins with several blobs and takes fewer until the letter reads well. Returns its last blob.
Blob* SegmentLetter(WordChunk& word, Blob& start, const LetterLimits& limits, Letter**& end) {
  constexpr int kMostBlobs = 5;
  const bool is_final = limits.mode == kFinalRun;
  LetterPointer best;
  int best_confidence = 0;
  int with_point = 0;  // what the letter must be better than without the point behind it
  for (int most = kMostBlobs; most > 0;) {
    LetterPointer letter = LetterFromBlobs(word, start, most, 0, limits);
    BoxUnion(word.box, letter->box);
    const int confidence = RecognizeBuiltLetter(word, *letter, limits);
    if (letter->HasFlags(kJoinsNext | kJoinsPrevious)) {
      *end = letter.release();
      const Letter* merged = LetterMergeRetry(word, *end, limits);
      // The letter before may be part of it now.
      for (end = &word.letters; *end != nullptr;) end = &(*end)->next;
      return LetterLastBlob(*merged);
    }

    const bool starts_with_other =
        StartsWithPoints(*letter) || StartsWithBar(*letter) || StartsWithDottedStem(*letter);
    const bool ends_with_point = EndsWithPoint(*letter);
    const int sure = starts_with_other || ends_with_point ? kClearLetter : kSureLetter;
    const bool is_sure = confidence >= std::max(sure, with_point) && letter->guesses != nullptr &&
                         !ReadsSeveralFromPieces(*letter);
    if (ends_with_point) with_point = std::max(with_point, confidence);
    most = is_sure ? 0 : ends_with_point ? letter->piece_count - 1 : NextTry(*letter, is_final);
    if (best == nullptr || is_sure || (is_final && confidence > best_confidence)) {
      best = std::move(letter);
      best_confidence = confidence;
    }
  }
  *end = best.release();
  Blob* last = LetterLastBlob(**end);
  end = &(*end)->next;
  return last;
}

void MarkStackedPieces(Letter& letter) {
  Rect seen;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    const Rect& box = comb->blob->box;
    if (!seen.IsEmpty() && (box.top > seen.bottom || box.bottom < seen.top)) {
      letter.flags |= kStackedPieces;
    }
    BoxUnion(seen, box);
  }
}

// --- Leaders ---

// The letter that stands for all of a leader; null when the word is none.
Letter* LeaderLetterPick(const WordChunk& word) {
  struct Tally {
    int code = 0;
    int count = 0;
    Letter* last = nullptr;
  };
  std::array<Tally, 4> tallies;
  int letters = 0, unread = 0, leaders = 0;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next, ++letters) {
    if (letter->guesses == nullptr) ++unread;
    const Guess* reading = LeaderReading(*letter);
    if (reading == nullptr) continue;
    const int code = reading->FirstCode();
    ++leaders;
    const auto tally = std::find_if(tallies.begin(), tallies.end(), [code](const Tally& other) {
      return other.count == 0 || other.code == code;
    });
    if (tally != tallies.end()) *tally = {code, tally->count + 1, letter};
  }
  const Tally& pick =
      *std::max_element(tallies.begin(), tallies.end(),
                        [](const Tally& a, const Tally& b) { return a.count < b.count; });
  const bool is_clear = letters >= 4 && unread / 4 + unread / 8 + leaders > letters / 2;
  return pick.count >= (is_clear ? 3 : 20) ? pick.last : nullptr;
}

// Dots and dashes may be too small to be read, look like letters that have filled in, or run
// together here and there. Where many marks stand in a row and most are solid, their shape tells
// what they are. Null when it doesn't.
Letter* LeaderLetterByShape(const WordChunk& word) {
  constexpr int kFewest = 5, kConfidence = 700;
  int letters = 0, solid = 0, dots = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next, ++letters) {
    solid += letter->combs->next == nullptr && BlobIsSolid(*letter->combs->blob);
    dots += 2 * letter->box.Width() < 3 * letter->box.Height();
  }
  if (letters < kFewest || 2 * solid <= letters) return nullptr;
  Letter& letter = *word.letters->next;  // text may have cut off the first one
  const LineReferences& line = word.line->references;
  // A line of dashes alone is measured by them.
  const bool is_alone = line.x_height > 0 && line.x_height < 2 * letter.box.Height();
  const bool is_low =
      line.is_known && !is_alone && letter.box.bottom > line.baseline - line.x_height / 8;
  const char mark = 3 * dots > letters ? '.' : is_low ? '_' : '-';
  return GuessInsertCode(letter, mark, kConfidence, 0) != nullptr ? &letter : nullptr;
}

// Round dots look like bullets, but those are larger.
void ReadSmallBulletAsDot(const WordChunk& word, Letter& letter) {
  if (letter.FirstCode() == kBulletMark && LetterFindGuess(letter, ".") != nullptr &&
      2 * letter.box.Height() < XHeightOf(word)) {
    LetterReadAs(letter, ".", kFromClassifier);
  }
}

void KeepOneBlob(WordChunk& word, Letter& letter) {
  Blob* kept = letter.combs->blob;
  while (letter.combs != nullptr) {
    LetterComb* comb = letter.combs;
    letter.combs = comb->next;
    LetterCombFree(comb);
  }
  LetterAddComb(letter, kept);
  for (Letter* other = word.letters; other != nullptr;) {
    Letter* next = other->next;
    if (other != &letter) LetterFree(other);
    other = next;
  }
  word.letters = &letter;
  letter.next = nullptr;
  for (Blob* blob = word.blobs; blob != nullptr;) {
    Blob* next = blob->next;
    if (blob != kept) BlobFree(blob);
    blob = next;
  }
  word.blobs = kept;
  kept->next = nullptr;
}

void FinishLeader(WordChunk& word) {
  Letter* letter = LeaderLetterPick(word);
  const int code = letter != nullptr ? letter->FirstCode() : 0;
  if (letter == nullptr || code == '_' || code == '~' || code == '=') {
    // Dots that run together look like underscores, and worn dashes like other marks.
    Letter* const by_shape = LeaderLetterByShape(word);
    if (by_shape != nullptr) letter = by_shape;
  }
  if (letter != nullptr) {
    ReadSmallBulletAsDot(word, *letter);
    KeepOneBlob(word, *letter);
    return;
  }
  for (letter = word.letters; letter != nullptr; letter = letter->next) {
    letter->combs->blob->flags &= static_cast<uint16_t>(~kBlobLeader);
  }
  word.marks &= static_cast<uint16_t>(~kLeaderWord);
}

// --- Letters that are read again ---

// A narrow letter whose ink lies to one side may be a stem that lost its other half.
void MarkLopsidedStem(Letter& letter, bool is_first, int stroke_width) {
  const int code = letter.FirstCode();
  const bool may_have_dot = code == ':' || code == 'I' || code == 'i';
  if ((!may_have_dot && code != '1' && code != 'l') || stroke_width == 0 ||
      2 * letter.box.Width() >= letter.box.Height()) {
    return;
  }
  const int ink_column = std::abs(LetterInkColumnMean(letter));
  if (ink_column == 0) return;
  const int lean = (5 * letter.box.Width() - ink_column) / stroke_width;
  const int limit = may_have_dot ? 4 : 6;
  const uint32_t request = may_have_dot ? uint32_t{kMergeRequested} : 0;
  if (lean < -limit && !is_first) letter.flags |= kJoinsPrevious | request;
  if (lean > limit && letter.next != nullptr) letter.flags |= kJoinsNext | request;
}

// Letters of thin strokes that are pieces by what they and their neighbours read.
void MarkPieces(const WordChunk& word, Letter& letter) {
  const bool is_first = &letter == word.letters;
  const Letter* next = letter.next;
  const int code = letter.FirstCode();
  if (code == kRejectedCode) {
    const bool is_close =
        next != nullptr && next->box.left - letter.box.right < SpacingOf(word).letter_gap / 2 + 1;
    if (next != nullptr && (is_close || is_first)) {
      letter.flags |= kJoinsNext;
    } else if (!is_first) {
      letter.flags |= kJoinsPrevious;
    }
  }
  MarkLopsidedStem(letter, is_first, word.line->references.median_stroke_width);
  if (next == nullptr || next->guesses == nullptr) return;
  const int next_code = next->guesses->FirstCode();
  if (code == ')' && next_code != ',' && next_code != '.') {
    letter.flags |= kJoinsPrevious | kMergeRequested;
  }
  if (code == 'i' && next_code == 'i') letter.flags |= kJoinsNext | kMergeRequested;
}

Letter* LetterMergeMarks(WordChunk& word, Letter* letter, const LetterLimits& limits) {
  MarkPieces(word, *letter);
  if (letter->HasFlags(kJoinsNext | kJoinsPrevious)) {
    letter = LetterMergeApply(word, letter, limits);
  }
  letter->flags &= ~kMergeRequested;
  return letter;
}

// Whether a waiting word's letters are so weak that other cuts are worth a search.
bool NeedsOtherCuts(const WordChunk& word) {
  constexpr int kWeakLetter = 250;
  bool previous_is_weak = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || letter->guesses->confidence < kSureLetter) return true;
    const bool is_weak = letter->guesses->confidence < kWeakLetter;
    if (is_weak && previous_is_weak) return true;
    previous_is_weak = is_weak;
  }
  return false;
}

// Whether letters that touch may have been read as one, and not well: as a pair or a wide letter.
bool HasDoubtfulPair(const WordChunk& word) {
  constexpr int kSurePair = 700, kWeakLetter = 400;
  const int wide = 5 * word.line->spacing.letter_width / 4;
  EngineVector<HangingDot> dots;
  if (WordTypedPlaces(word).IsNone()) dots = FindHangingDots(word);
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    if (guess == nullptr) continue;
    if (HasStrangeDot(dots, *letter)) return true;
    if (LooksLikePair(*guess)) {
      if (guess->confidence < kSurePair) return true;
    } else if (letter->piece_count == 1 && letter->box.Width() >= wide &&
               guess->confidence < kWeakLetter) {
      return true;
    }
  }
  return false;
}

// Whether each letter of a typewritten word has a place of its own.
bool FillsPlaces(const WordChunk& word) {
  const TypedPlaces places = WordTypedPlaces(word);
  if (places.IsNone()) return true;
  int next = WordPlaces(word).first;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const PlaceRange range = places.Of(letter->box.left, letter->box.right);
    if (range.first != next || range.Count() != 1) return false;
    next = range.end;
  }
  return true;
}

// Prose may keep the pitch of typed words beside it by chance. But no typed letter is wider than
// its place, and a typewriter has no ligatures.
bool IsNotTyped(const WordChunk& word) {
  constexpr int kSure = 600;
  const TypedPlaces places = WordTypedPlaces(word);
  if (places.IsNone() || !word.line->references.places.IsNone()) return false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (LetterTopConfidence(letter) < kSure) continue;
    const int taken = places.Of(letter->box.left, letter->box.right).Count();
    if (letter->guesses->IsSingleChar() ? taken > 1 : taken == 1) return true;
  }
  return false;
}

bool AsksForItsLettersAgain(const WordChunk& word) {
  if ((word.flags & kKeepLetters) != 0) return true;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->HasFlags(kMinorityKind | kMergeRequested) || !letter->HasInk()) return true;
  }
  return false;
}

void RecognizeWaitingWord(WordChunk& word) {
  if (word.letters == nullptr) {
    SegmentWord(word, kFirstRun);
  } else if (!AsksForItsLettersAgain(word) && NeedsOtherCuts(word)) {
    WordResegment(word, kLaterRun);
  } else {
    RerecognizeWord(word, kLaterRun);
  }
}

// --- Rule lines through a word ---

// The underline of a single sign is hardly longer than that, and makes it unreadable. Those of
// other words in its row show where it lies.
Blob* FindUnderlinedSign(const WordChunk& word) {
  constexpr int kWeakReading = 350;
  const Rect place = BoxOnPage(word, word.box);
  const auto is_at_foot = [&place](const RuleSegment& rule) {
    const int row = RuleRowAt(rule, place.MiddleX());
    return 8 * std::abs(row - place.bottom) <= place.Height();
  };
  if (2 * place.Width() > 3 * place.Height() ||
      std::ranges::none_of(RuleSegmentsHorizontal(), is_at_foot)) {
    return nullptr;
  }
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (LetterTopConfidence(letter) >= kWeakReading) return nullptr;
  }
  Blob* blob = word.blobs;
  while (blob != nullptr && (blob->box.bottom < word.box.bottom ||
                             4 * blob->box.Width() < 3 * word.box.Width() || BlobIsSolid(*blob))) {
    blob = blob->next;
  }
  return blob;
}

// A blob nearly as long as the word, in a letter that nobody could read.
Blob* FindRuleBlob(const WordChunk& word) {
  if (Blob* const sign = FindUnderlinedSign(word)) return sign;
  const int width = word.box.Across();
  if (width < 2 * word.box.Down()) return nullptr;
  for (Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    if (8 * blob->box.Across() < 7 * width) continue;
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      if (letter->guesses != nullptr) continue;
      for (const LetterComb* comb = letter->combs; comb != nullptr; comb = comb->next) {
        if (comb->blob == blob) return blob;
      }
    }
    return nullptr;
  }
  return nullptr;
}

void InsertByLeftEdge(WordChunk& word, Blob* blob) {
  Blob** link = &word.blobs;
  while (*link != nullptr && (*link)->box.left <= blob->box.left) link = &(*link)->next;
  blob->next = *link;
  *link = blob;
}

// Frees the word, and its line, too, when no other word stands in it.
void FreeEmptyWord(WordChunk*& word) {
  TextLineRec* line = word->line;
  const int zone = word->zone_id;
  WordFree(word);
  word = nullptr;
  if (line == nullptr || line->first_word != nullptr) return;
  ZoneTextLineUnlink(zone, *line);
  LineFree(line);
}

// Takes a rule line out of the ink of the word. True when there was one: the word's letters are
// gone then, and the word, too, if it was nothing else.
bool WordRuleBlobSplit(WordChunk*& word) {
  Blob* rule = FindRuleBlob(*word);
  if (rule == nullptr) return false;
  Blob** link = &word->blobs;
  while (*link != rule) link = &(*link)->next;
  Blob* after = rule->next;
  Blob* pieces = nullptr;
  if (!FitSegmentLine(rule, false, pieces)) return false;
  *link = after;
  LetterFreeChain(word->letters);
  word->letters = nullptr;
  while (pieces != nullptr) {
    Blob* piece = pieces;
    pieces = piece->next;
    InsertByLeftEdge(*word, piece);
  }
  if (word->blobs == nullptr) {
    FreeEmptyWord(word);
    return true;
  }
  word->box = {};
  for (const Blob* blob = word->blobs; blob != nullptr; blob = blob->next) {
    BoxUnion(word->box, blob->box);
  }
  return true;
}

}  // namespace

void SegmentWord(WordChunk& word, RunMode mode) {
  // A word of so many blobs is no text; one letter is enough to give up on it.
  constexpr int kNoWord = 192;
  LetterFreeChain(word.letters);
  word.letters = nullptr;
  const LetterLimits limits = LetterLimitsFor(word, mode);
  const bool is_leader = (word.marks & kLeaderWord) != 0;
  const bool is_word = is_leader || WordBlobCount(word) <= kNoWord;
  MoveDotsToTheirStems(word);
  MoveLettersBehindApostrophes(word);
  Letter** end = &word.letters;
  for (Blob* start = word.blobs; start != nullptr;) {
    start = SegmentLetter(word, *start, limits, end)->next;
    if (!is_word) break;
  }
  if (is_word && !is_leader) {
    ReturnHangingDrops(word, limits);
    JoinBrokenLetters(word, limits);
    PartTouchingMarks(word, mode);
  }
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    MarkStackedPieces(*letter);
  }
  if (is_leader) FinishLeader(word);
}

void RerecognizeWord(WordChunk& word, RunMode mode) {
  constexpr int kThickStroke = 4;
  constexpr uint32_t kAsksForIt = kSuspect | kSkipTemplates | kMinorityKind | kMergeRequested;
  const LetterLimits limits = LetterLimitsFor(word, mode);
  const bool has_thin_strokes = word.line->references.median_stroke_width < kThickStroke;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (has_thin_strokes && letter->guesses != nullptr && !letter->HasFlags(kMergeRequested)) {
      letter = LetterMergeMarks(word, letter, limits);
    }
    if (!letter->HasFlags(kAsksForIt) || !letter->HasInk()) continue;
    const Letter* before = letter;
    if (letter->HasFlags(kMergeRequested)) letter = LetterMergeRetry(word, letter, limits);
    if (letter == before) RecognizeBuiltLetter(word, *letter, limits);
    letter->flags &= ~(kMinorityKind | kMergeRequested);
  }
}

void WordRecognizeStage(WordChunk*& word, RunMode mode) {
  if ((word->flags & kSkipRecognition) != 0) {
    word->flags |= kPassesDone;
    return;
  }
  word->flags &= ~kSegmented;
  switch (mode) {
    case kFirstRun:
      word->flags |= kSegmented;
      SegmentWord(*word, mode);
      if (IsNotTyped(*word)) word->places = {};
      if (HasDoubtfulPair(*word) || !FillsPlaces(*word)) {
        if (!HasSoughtText(*word)) WordResegment(*word, mode);
      } else if (NumberKindOf(word->letters) == NumberKind::kBroken && !NeedsOtherCuts(*word) &&
                 !HasSoughtText(*word) && !WordResegmentAsNumber(*word, mode)) {
        SegmentWord(*word, mode);
      }
      break;
    case kLaterRun:
      RecognizeWaitingWord(*word);
      break;
    default:
      WordResegment(*word, mode);
      if (WordRuleBlobSplit(word) && word != nullptr) SegmentWord(*word, mode);
  }
  if (word == nullptr) return;
  word->flags |= kPassesDone;
  word->marks &= static_cast<uint16_t>(~kRunPassesAgain);
}

}  // namespace dorvane
