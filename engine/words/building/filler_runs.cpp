/*
 * Finds words that are rows of one small sign and makes their letters read alike. FillerRunCheck
 * counts adjoining fillers in the word, adds at most one from a neighbouring word, and from three
 * on calls FillerRunApply. That settles on one sign, marks the word as finished and puts the sign
 * in front of the guesses of the other letters in the row. It acts only near large blobs or beside
 * a word that is already marked, so the marks of one word influence the next.
 */
#include "engine/words/building/filler_runs.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

constexpr std::string_view kFillers = ".*-=+~";

bool IsFiller(const Guess* guess) {
  return guess != nullptr && guess->text[0] != 0 &&
         kFillers.find(guess->text[0]) != std::string_view::npos;
}

bool MayBeFiller(const Letter& letter) {
  const Guess* guess = letter.guesses;
  while (guess != nullptr && !IsFiller(guess)) guess = guess->next;
  return guess != nullptr;
}

// Both are low, or equally high.
bool AreAlike(const Letter& a, const Letter& b) {
  const int a_height = a.box.Down(), b_height = b.box.Down();
  const int taller = std::max(a_height, b_height);
  // With a least character height of 20, signs under 10 are alike whatever their heights. Above
  // that, 16 goes with 12 but not with 11, as the difference must stay below 16 / 4 + 1.
  return taller < CurrentResolution().min_char_height / 2 ||
         taller - std::min(a_height, b_height) < taller / 4 + 1;
}

int Tolerance() {
  return CurrentResolution().min_char_height / 4 + 1;
}

bool AreInRow(const Letter& a, const Letter& b) {
  return StandAlike(a.box, b.box, Tolerance());
}

bool GoesOn(const Letter& letter, const Letter& next) {
  const int width = letter.box.Across();
  const int next_width = next.box.Across();
  // A next sign of several blobs ends the row. With a tolerance of 6, widths of 8 and 11 go
  // together, as the limit is min(6, 8 / 2); 8 and 13 do not.
  return (next.combs == nullptr || next.combs->next == nullptr) && AreInRow(letter, next) &&
         std::abs(next_width - width) <= std::min(Tolerance(), std::min(width, next_width) / 2);
}

bool IsMarked(const WordChunk* word) {
  return word != nullptr && (word->marks & (kLeaderWord | kFillerRun)) != 0;
}

// The filler that at least half of the letters read as; 0 when there is none.
char CommonFiller(const WordChunk& word) {
  int letters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) ++letters;
  if (letters < 3) return 0;
  // The first sign in the order of kFillers that reaches the number wins, even if a later one is
  // more frequent.
  for (const char filler : kFillers) {
    int count = 0;
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      if (letter->guesses != nullptr && letter->guesses->text[0] == filler) ++count;
    }
    if (count >= letters / 2) return filler;
  }
  return 0;
}

void FillerRunApply(WordChunk& word) {
  // The old mark goes first, so that it lasts only if the tests below hold again.
  word.marks &= static_cast<uint16_t>(~kFillerRun);
  if ((word.marks & kNearLargeBlobs) == 0 && !IsMarked(word.previous) && !IsMarked(word.next)) {
    return;
  }
  const char filler = CommonFiller(word);
  if (filler == 0) return;
  word.flags |= kWordFinished | kMatchedLexicon;
  word.marks |= kFillerRun;
  const auto reads_filler = [filler](const Letter& letter) {
    return letter.guesses != nullptr && letter.guesses->text[0] == filler;
  };
  // This search needs no test for the end: from three letters on, letters / 2 is at least 1, so
  // CommonFiller has seen the sign as a first reading.
  const Letter* first = word.letters;
  while (!reads_filler(*first)) first = first->next;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // What stands higher is none of them, as the quotation mark behind "I know....".
    if (reads_filler(*letter) || !AreInRow(*letter, *first)) continue;
    Guess* guess = GuessAlloc();
    GuessSetText(*guess, {&filler, 1});
    // The older readings are kept behind the new one.
    guess->next = letter->guesses;
    letter->guesses = guess;
  }
}

}  // namespace

Guess* LeaderReading(const Letter& letter) {
  Guess* guess = letter.guesses;
  while (guess != nullptr && !CharClassTest(guess->FirstCode(), kLeader)) guess = guess->next;
  return guess;
}

bool FillerNeighbourTest(const WordChunk& word, const WordChunk* neighbour, WordSide side,
                         int& count) {
  if (neighbour == nullptr || word.letters == nullptr || neighbour->letters == nullptr) {
    return false;
  }
  const bool is_behind = side == WordSide::kRight;
  const Letter& mine = is_behind ? *LastLetter(word) : *word.letters;
  const Letter& other = is_behind ? *neighbour->letters : *LastLetter(*neighbour);
  // Any guess of the neighbour's letter will do, not just its first.
  if (!AreAlike(mine, other) || !MayBeFiller(other)) return false;
  ++count;
  return true;
}

bool FillerRunCheck(WordChunk& word) {
  constexpr int kShortestRun = 3;
  if ((word.marks & (int{kBlobLetterSize} | kNearLargeBlobs)) == 0 || word.letters == nullptr) {
    return false;
  }
  const Letter* letter = word.letters;
  // Goes to the first of two adjoining fillers, as to the first dot in "a...", from where the
  // count reaches 3. Without such a pair it stops at the last letter, and the count of 1 can
  // become 2 at most.
  while (letter->next != nullptr &&
         !(IsFiller(letter->guesses) && IsFiller(letter->next->guesses))) {
    letter = letter->next;
  }
  int count = 1;
  for (; letter->next != nullptr && IsFiller(letter->next->guesses); letter = letter->next) {
    if (!GoesOn(*letter, *letter->next)) return false;
    ++count;
  }
  // The word behind is asked only when there is none with letters in front. The results can be
  // ignored, as the count carries them.
  if (word.previous != nullptr && word.previous->letters != nullptr) {
    FillerNeighbourTest(word, word.previous, WordSide::kLeft, count);
  } else {
    FillerNeighbourTest(word, word.next, WordSide::kRight, count);
  }
  if (count < kShortestRun) return false;
  FillerRunApply(word);
  return true;
}

}  // namespace dorvane
