/*
 * Manages letters, their combs and their guesses, which come from three pools, and keeps a
 * letter's guesses in order of confidence. A reading enters through GuessInsert or
 * LetterMergeGuess: the list is sorted if confidences were changed in place, guesses with the same
 * text are taken out and strengthened, and the result is put back where it belongs. Other
 * functions move a guess to the front or let one win over another. Freeing a letter gives back its
 * combs, guesses and learnt template, but not the blobs.
 */
#include "engine/classify/letter.h"

#include <algorithm>
#include <cstring>

#include "engine/classify/character_codes.h"
#include "engine/classify/glyph_grid.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constexpr uint32_t kLifetime = kPageLifetime | kPassLifetime;
// Guesses that differ in one of these marks are separate readings even with the same text, so
// neither strengthens the other.
constexpr uint16_t kKeptApart = kRaisedReading | kLoweredReading;

struct LetterPools {
  Pool<Letter> letters{"letter", kLifetime, 40};
  Pool<LetterComb> combs{"comb", kLifetime, 40};
  Pool<Guess> guesses{"guess", kLifetime, 80};
};

constinit LetterPools g_pools;

bool IsSorted(const Guess* guess) {
  for (; guess != nullptr && guess->next != nullptr; guess = guess->next) {
    if (guess->next->confidence > guess->confidence) return false;
  }
  return true;
}

// Behind every guess of the same confidence, so that equals keep the order of their arrival.
void InsertSorted(Letter& letter, Guess* guess) {
  Guess** link = &letter.guesses;
  while (*link != nullptr && (*link)->confidence >= guess->confidence) link = &(*link)->next;
  guess->next = *link;
  *link = guess;
}

void InsertChain(Letter& letter, Guess* chain) {
  while (chain != nullptr) {
    Guess* guess = chain;
    chain = chain->next;
    InsertSorted(letter, guess);
  }
}

// InsertSorted stops at the first lower guess and so needs an ordered list, but GuessSetConfidence
// can change a confidence without moving its guess.
void SortIfNeeded(Letter& letter) {
  if (!IsSorted(letter.guesses)) LetterSortGuesses(letter);
}

bool Contradict(uint8_t mark, uint8_t other) {
  return (mark == kMarkYes && other == kMarkNo) || (mark == kMarkNo && other == kMarkYes);
}

void Strengthen(Guess& guess, const StyleMarks& style, int confidence, uint16_t sources) {
  if (style.serif != 0) guess.style.serif = style.serif;
  if (style.italic != 0) guess.style.italic = style.italic;
  const int old = guess.confidence;
  const bool known_source = (sources & ~guess.sources) == 0;
  // 600 met by 500 from a new source gives 600 - 300 + 500 = 800, and two values up to 1000 never
  // give more than 1000. From a known source it stays 600. One new bit among several makes the
  // source new.
  guess.confidence =
      static_cast<uint16_t>(known_source ? std::max(old, confidence)
                                         : old - old * confidence / kFullConfidence + confidence);
  guess.sources |= sources;
  guess.marks &= static_cast<uint16_t>(~kLoweredByBands);
}

// Takes the guesses that the reading strengthens out of the list, strengthened. The walk ends
// behind the list's first guess when that is one of them.
Guess* MergeDuplicates(Letter& letter, std::string_view text, const StyleMarks& style,
                       int confidence, uint16_t sources, uint16_t marks) {
  Guess* merged = nullptr;
  for (Guess** link = &letter.guesses; *link != nullptr;) {
    Guess* guess = *link;
    // Several guesses can pass: an undecided style contradicts neither a guess marked italic nor
    // one marked as not italic. Those that the walk reaches are strengthened one by one and stay
    // separate.
    if (guess->Text() != text || ((guess->marks ^ marks) & kKeptApart) != 0 ||
        Contradict(guess->style.serif, style.serif) ||
        Contradict(guess->style.italic, style.italic)) {
      link = &guess->next;
      continue;
    }
    Strengthen(*guess, style, confidence, sources);
    *link = guess->next;
    guess->next = merged;
    merged = guess;
    if (link == &letter.guesses) break;
  }
  return merged;
}

}  // namespace

Letter* LetterAlloc() {
  return g_pools.letters.New();
}

void LetterFreeContents(Letter& letter) {
  while (letter.combs != nullptr) {
    LetterComb* comb = letter.combs;
    letter.combs = comb->next;
    LetterCombFree(comb);
  }
  LetterFreeGuesses(letter);
  MpdTemplateFree(letter.learnt_template);
  letter.learnt_template = nullptr;
  letter.glyph = {};
}

void LetterFree(Letter* letter) {
  LetterFreeContents(*letter);
  LetterRelease(letter);
}

void LetterFreeChain(Letter* letter) {
  while (letter != nullptr) {
    Letter* next = letter->next;
    LetterFree(letter);
    letter = next;
  }
}

void LetterRelease(Letter* letter) {
  g_pools.letters.Free(letter);
}

void LetterAddComb(Letter& letter, Blob* blob) {
  LetterComb** end = &letter.combs;
  while (*end != nullptr) end = &(*end)->next;
  *end = g_pools.combs.New(nullptr, blob);
}

void LetterCombFree(LetterComb* comb) {
  g_pools.combs.Free(comb);
}

void LetterDropOutsideCombs(Letter& letter) {
  for (LetterComb** link = &letter.combs; *link != nullptr;) {
    LetterComb* comb = *link;
    const Rect& box = comb->blob->box;
    const bool overlaps = box.left <= letter.box.right && box.right >= letter.box.left &&
                          box.top <= letter.box.bottom && box.bottom >= letter.box.top;
    if (overlaps) {
      link = &comb->next;
    } else {
      *link = comb->next;
      LetterCombFree(comb);
    }
  }
}

void ByteMapFromRuns(Letter& letter, ByteMap& map) {
  map.Reset(letter.box.Width(), letter.box.Height());
  letter.ink_count = 0;
  int label = 0;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    // Values run from 1; blobs after the 255th share 255, since 256 would turn to 0 in a byte.
    label = std::min(label + 1, 255);
    letter.ink_count += ByteMapPaintRuns(*comb->blob, letter.box, static_cast<uint8_t>(label), map);
  }
}

int LetterInkColumnMean(Letter& letter) {
  int64_t pixels = 0;
  int64_t column_sum = 0;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    for (const Span& span : comb->blob->spans) {
      if (span.row < letter.box.top || span.row > letter.box.bottom) continue;
      const int64_t first = std::max(span.first, letter.box.left) - letter.box.left;
      const int64_t last = std::min(span.last, letter.box.right) - letter.box.left;
      if (first > last) continue;
      pixels += last - first + 1;
      // The sum of the columns from first to last; the product is even, so the half is exact.
      column_sum += (first + last) * (last - first + 1) / 2;
    }
  }
  letter.ink_count = static_cast<int32_t>(pixels);
  if (pixels == 0) return 0;
  // The mean of the pixels' centres, hence the added half: a run over columns 0 to 3 has 4 pixels
  // and the sum 6, and (4 + 12) * 5 / 4 = 20, its middle at 2.0. With ink it is at least 5, so 0
  // means no ink and the sign below is never lost.
  const int mean = static_cast<int>((pixels + 2 * column_sum) * 5 / pixels);
  const bool several_blobs = letter.combs->next != nullptr;
  return several_blobs ? -mean : mean;
}

bool FirstReadingIs(const Letter* letter, uint32_t char_class) {
  return letter != nullptr && letter->guesses != nullptr &&
         CharClassTest(letter->guesses->FirstCode(), char_class);
}

// The letter's own reading plays no part: the h of "The" counts since T stands before it and e
// behind it, but without the e it wouldn't.
bool IsAmongSmallLetters(const Letter* before, const Letter& letter) {
  return FirstReadingIs(before, kSmallLetter) ||
         (FirstReadingIs(before, kCapital) && FirstReadingIs(letter.next, kSmallLetter));
}

bool ReadsSingleStroke(const Letter* letter) {
  const Guess* guess = letter != nullptr ? letter->guesses : nullptr;
  return guess != nullptr && guess->IsSingleChar() &&
         CharShapeTest(guess->FirstCode(), kSingleStroke);
}

bool IsMarkOfNumbers(const Letter& letter) {
  constexpr std::string_view kMarks = ".,:;()[]";
  // Without the test of size an empty text would pass, as find matches it at 0, and so would "()".
  return letter.Text().size() == 1 && kMarks.find(letter.Text()) != kMarks.npos;
}

Guess* LetterNextGuess(const Letter& letter, Guess*& cursor) {
  cursor = cursor == nullptr ? letter.guesses : cursor->next;
  return cursor;
}

void LetterUnlinkGuess(Letter& letter, Guess*& cursor) {
  // The cursor now stands on the guess before, or on null if it was the first, so that
  // LetterNextGuess goes on with the one that followed.
  cursor = LetterDetachGuess(letter, cursor);
}

void LetterRemoveGuess(Letter& letter, Guess*& cursor) {
  Guess* guess = cursor;
  LetterUnlinkGuess(letter, cursor);
  GuessFree(guess);
}

Guess* LetterDetachGuess(Letter& letter, Guess* guess) {
  Guess* before = nullptr;
  // The guess has to be in this letter's list, as the walk ends nowhere else.
  for (Guess* other = letter.guesses; other != guess; other = other->next) before = other;
  (before == nullptr ? letter.guesses : before->next) = guess->next;
  guess->next = nullptr;
  return before;
}

void LetterFreeGuesses(Letter& letter) {
  while (letter.guesses != nullptr) {
    Guess* guess = letter.guesses;
    letter.guesses = guess->next;
    GuessFree(guess);
  }
}

void LetterRemoveGuessesByMask(Letter& letter, uint16_t marks) {
  Guess* cursor = nullptr;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if ((cursor->marks & marks) != 0) LetterRemoveGuess(letter, cursor);
  }
}

Guess* LetterFindGuess(const Letter& letter, std::string_view text) {
  Guess* guess = letter.guesses;
  while (guess != nullptr && guess->Text() != text) guess = guess->next;
  return guess;
}

Guess* GuessInsert(Letter& letter, std::string_view text, const StyleMarks* style, int confidence,
                   uint16_t sources) {
  const StyleMarks marks = style != nullptr ? *style : StyleMarks{};
  text = text.substr(0, Guess::kMaxText);
  if (!TextIsKnown(text)) return nullptr;
  if (text.size() == 1) {
    const int code = static_cast<uint8_t>(text[0]);
    // A character that prints in parts is the likelier reading of several blobs.
    const bool several_blobs = letter.combs != nullptr && letter.combs->next != nullptr;
    if (several_blobs && CharShapeTest(code, kSeparateParts)) {
      confidence = std::min(confidence + confidence / 8, kFullConfidence);
    }
  }
  SortIfNeeded(letter);
  // With marks of 0, a raised or lowered reading of the same text isn't touched, and the plain one
  // stands beside it.
  Guess* result = MergeDuplicates(letter, text, marks, confidence, sources, 0);
  if (result == nullptr) {
    result = g_pools.guesses.TryNew();
    if (result == nullptr) return nullptr;
    result->style = marks;
    GuessSetText(*result, text);
    GuessSetConfidence(*result, confidence, sources);
  }
  SortIfNeeded(letter);
  InsertChain(letter, result);
  return result;
}

Guess* GuessInsertCode(Letter& letter, int code, int confidence, uint16_t sources) {
  const char text = static_cast<char>(code);
  return GuessInsert(letter, {&text, 1}, nullptr, confidence, sources);
}

Guess* LetterMergeGuess(Letter& letter, Guess* guess) {
  SortIfNeeded(letter);
  // When the reading is there already, the guess only hands over its style, confidence and sources
  // and is freed, so the caller must go on with the returned one.
  Guess* merged = MergeDuplicates(letter, guess->Text(), guess->style, guess->confidence,
                                  guess->sources, guess->marks);
  if (merged != nullptr) {
    GuessFree(guess);
    guess = merged;
  } else {
    guess->next = nullptr;
  }
  SortIfNeeded(letter);
  InsertChain(letter, guess);
  return guess;
}

void LetterInsertGuessChain(Letter& letter, Guess* chain) {
  SortIfNeeded(letter);
  InsertChain(letter, chain);
}

void LetterSortGuesses(Letter& letter) {
  Guess* guesses = letter.guesses;
  letter.guesses = nullptr;
  InsertChain(letter, guesses);
}

void LetterMakeFirstGuess(Letter& letter, Guess* guess, uint16_t sources) {
  LetterDetachGuess(letter, guess);
  GuessSetConfidence(*guess, kFullConfidence, sources);
  // Put in front by hand: InsertSorted would place it behind others that also have 1000.
  guess->next = letter.guesses;
  letter.guesses = guess;
}

bool LetterReadAs(Letter& letter, std::string_view text, uint16_t sources) {
  // Taken before the insertion, which may change what stands first. A reading at 400 behind a
  // first one of 700 moves to the front with 700; in a letter without guesses the value is 0.
  const uint16_t confidence = letter.guesses != nullptr ? letter.guesses->confidence : uint16_t{0};
  Guess* guess = LetterFindGuess(letter, text);
  if (guess == nullptr) guess = GuessInsert(letter, text, nullptr, confidence, sources);
  if (guess == nullptr) return false;
  LetterDetachGuess(letter, guess);
  GuessSetConfidence(*guess, std::max(confidence, guess->confidence), sources);
  guess->next = letter.guesses;
  letter.guesses = guess;
  return true;
}

int LetterPreferGuess(Letter& letter, Guess* winner, Guess* loser, int code) {
  // Nothing changes if the winner leads already. A tie is not enough: at 900 each, the loser drops
  // to 720.
  if (loser != nullptr && (winner == nullptr || loser->confidence >= winner->confidence)) {
    if (winner == nullptr) {
      GuessInsertCode(letter, code, loser->confidence, 0);
    } else {
      winner->confidence = loser->confidence;
    }
    loser->confidence = static_cast<uint16_t>(loser->confidence * 80 / 100);
    LetterSortGuesses(letter);
  }
  return LetterTopConfidence(&letter);
}

Guess* GuessAlloc() {
  return g_pools.guesses.New();
}
void GuessFree(Guess* guess) {
  g_pools.guesses.Free(guess);
}

void GuessSetText(Guess& guess, std::string_view text) {
  const size_t length = text.copy(guess.text, Guess::kMaxText);
  // Clears the rest, as IsSingleChar looks at text[1]: with "h" written over "fi", the i would
  // remain. Even behind six characters there is room for a zero.
  std::memset(guess.text + length, 0, sizeof guess.text - length);
}

// Only this guess is looked at: if another one has the new text already, both stay in the list.
bool GuessChangeText(Guess& guess, std::string_view text) {
  if ((guess.sources & kFromHost) != 0 || !TextIsKnown(text)) return false;
  GuessSetText(guess, text);
  return true;
}

}  // namespace dorvane
