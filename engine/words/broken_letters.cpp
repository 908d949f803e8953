/*
 * Joins neighbouring letters that are the pieces of one broken letter, such as the stems of an n
 * or m. JoinBrokenLetters walks the word, picks close neighbours of which at least one looks like
 * a lone stem, and has their blobs recognised as one letter. The result replaces them only when it
 * reads clearly. Without known line references nothing is done, as x height and baseline decide
 * what passes for a stem.
 */
#include "engine/words/broken_letters.h"

#include <cstdlib>

#include "engine/classify/letter_recognizer.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/words/reseg_chunks.h"

namespace dorvane {
namespace {

bool IsBarOfXHeight(const Letter& letter, const LineReferences& line) {
  // With an x height of 24 the margin is 5: a bar 24 high may be up to 17 wide, and its height and
  // foot may each be off by 5.
  const int margin = line.x_height / 6 + 1;
  return 3 * letter.box.Width() <= 2 * letter.box.Height() + margin &&
         std::abs(letter.box.Height() - line.x_height) <= margin &&
         std::abs(letter.box.bottom - line.baseline) <= margin;
}

// The left part keeps its serif or the start of an arch, and may read as nothing.
bool IsLeftPart(const Letter& letter, const LineReferences& line) {
  constexpr int kBadReading = 400;
  return IsBarOfXHeight(letter, line) &&
         (ReadsSingleStroke(&letter) || LetterTopConfidence(&letter) < kBadReading);
}

bool IsRightPart(const Letter& letter, const LineReferences& line) {
  return IsBarOfXHeight(letter, line) && ReadsSingleStroke(&letter);
}

// Marks are no part of them.
bool IsOfLetterSize(const Letter& letter, const LineReferences& line) {
  return 3 * letter.box.Height() > 2 * line.x_height;
}

// Without a white column between them, or with a single one.
bool AreClose(const Letter& left, const Letter& right) {
  return right.box.left - left.box.right <= CurrentResolution().x / 100;
}

// The letters from `first` to `last` as one; null when that's no clear letter.
Letter* JoinedClearly(const WordChunk& word, const Letter& first, const Letter& last,
                      const LetterLimits& limits) {
  constexpr int kClear = 550;
  // The new letter is described by its first blob and a number of blobs, so those of every letter
  // up to `last` are counted.
  int blobs = 0;
  for (const Letter* letter = &first; letter != last.next; letter = letter->next) {
    blobs += LetterCombCount(*letter);
  }
  Letter* joined = LetterFromBlobs(word, *first.combs->blob, blobs, blobs, limits);
  RecognizeLetter(word, *joined, limits.mode, true);
  // A join that again reads as a single stroke proves nothing, since a piece can do so by itself.
  // The caller owns the letter that is returned.
  if (joined->guesses != nullptr && joined->guesses->confidence >= kClear &&
      joined->guesses->IsSingleChar() && !ReadsSingleStroke(joined)) {
    return joined;
  }
  LetterFree(joined);
  return nullptr;
}

}  // namespace

void JoinBrokenLetters(WordChunk& word, const LetterLimits& limits) {
  if (word.line == nullptr || !word.line->references.is_known) return;
  const LineReferences& line = word.line->references;
  for (Letter** link = &word.letters; *link != nullptr; link = &(*link)->next) {
    Letter* first = *link;
    Letter* second = first->next;
    if (second == nullptr) return;
    if (!AreClose(*first, *second) || (!IsLeftPart(*first, line) && !IsRightPart(*second, line)) ||
        !IsOfLetterSize(*first, line) || !IsOfLetterSize(*second, line)) {
      continue;
    }
    Letter* third = second->next;
    Letter* last = second;
    Letter* joined = nullptr;
    // Three are tried before two, or else the first two stems of an m could be taken for an n.
    if (third != nullptr && AreClose(*second, *third) && IsLeftPart(*second, line) &&
        IsRightPart(*third, line)) {
      joined = JoinedClearly(word, *first, *third, limits);
      if (joined != nullptr) last = third;
    }
    if (joined == nullptr) joined = JoinedClearly(word, *first, *second, limits);
    if (joined == nullptr) continue;
    joined->next = last->next;
    // The chain is cut behind the last piece, or LetterFreeChain would free the rest of the word
    // too.
    last->next = nullptr;
    *link = joined;
    LetterFreeChain(first);
  }
}

}  // namespace dorvane
