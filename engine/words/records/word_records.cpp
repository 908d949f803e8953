/*
 * Makes, links, measures and frees words and lines, which live in two pools. Words hang in a
 * line's list and in the reading queue at once, so WordFree takes them out of both before the
 * memory goes back. Merging replaces letters within a word, and the box functions recompute
 * extents from letters or words afterwards. Lines can go with or without their words.
 */
#include "engine/words/records/word_records.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/lines/blob.h"
#include "engine/runtime/pool.h"
#include "engine/words/records/estimate_record.h"
#include "engine/words/records/word_runs.h"

namespace dorvane {
namespace {

constinit Pool<WordChunk> g_words{"wordchunk", kPageLifetime | kPassLifetime, 80};
constinit Pool<TextLineRec> g_lines{"line", kPageLifetime | kPassLifetime, 20};
constinit WordHooks g_hooks;

// Grows from kUnknownBox, so that also boxes without an area count.
void AddBox(Rect& box, const Rect& other) {
  box = {std::min(box.left, other.left), std::min(box.top, other.top),
         std::max(box.right, other.right), std::max(box.bottom, other.bottom)};
}

}  // namespace

WordChunk* WordAlloc() {
  return g_words.New();
}

// The chain must have at least one blob, as the zone is taken from the first. The box isn't
// computed here.
WordChunk* WordCreateFromBlobs(Blob* first) {
  WordChunk* word = WordAlloc();
  word->blobs = first;
  word->flags = kNewWord;
  word->zone_id = first->zone_id;
  return word;
}

// The first two hooks see the word still linked and with its letters. The last one runs when blobs
// and letters are already freed, so it may compare the word's address but must not follow those
// chains.
void WordFree(WordChunk* word) {
  g_hooks.host_words(*word);
  g_hooks.word_events(*word);
  WordQueueUnlink(*word);
  WordUnlinkFromLine(*word);
  BlobFreeChain(word->blobs);
  LetterFreeChain(word->letters);
  g_hooks.word_building(*word);
  g_words.Free(word);
}

void SetWordHooks(const WordHooks& hooks) {
  g_hooks = hooks;
}

void WordUnlinkFromLine(WordChunk& word) {
  if (TextLineRec* line = word.line) {
    // The line's ends move while the word still knows its neighbours. For a line's sole word both
    // become null.
    if (line->first_word == &word) line->first_word = word.next;
    if (line->last_word == &word) line->last_word = word.previous;
  }
  if (word.previous != nullptr) word.previous->next = word.next;
  if (word.next != nullptr) word.next->previous = word.previous;
  word.next = nullptr;
  word.previous = nullptr;
}

int WordBlobCount(const WordChunk& word) {
  int count = 0;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) ++count;
  return count;
}

// Measures how well the letters' centres keep to the middles of their places. A word with nothing
// to judge, such as one of low marks alone, keeps its places, since 0 >= 0.
TypedPlaces WordTypedPlaces(const WordChunk& word) {
  constexpr double kLeastAgreement = 0.7, kLeastAmongProse = 0.85;
  constexpr double kMostWhite = 0.4;  // beside letters that touch, as a part of a place
  const TypedPlaces& places = word.places;
  if (places.IsNone()) return {};
  // Marks lie anywhere in their places, and so do pieces of letters and letters that touch.
  const int lowest = word.box.Height() / 2;
  double agreement = 0;
  int letters = 0;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    if ((blob->flags & kBlobRemoved) != 0 || blob->box.Height() < lowest) continue;
    const PlaceRange own = places.Of(blob->box.left, blob->box.right);
    if (own.Count() > 1) {
      // A wide letter of ordinary print reaches into the next place, but two that touch fill both.
      if (blob->box.Width() < (own.Count() - kMostWhite) * places.pitch) ++letters;
      continue;
    }
    const double middle = (places.LeftEdge(own.first) + places.LeftEdge(own.end)) / 2;
    const double centre = (blob->box.left + blob->box.right + 1) / 2.0;
    // Gives 1 for a centre in the middle of its place, 0 for one a quarter of the pitch off and -1
    // at half the pitch. Letters at random offsets thus cancel out.
    agreement += std::cos(2 * std::numbers::pi * (centre - middle) / places.pitch);
    ++letters;
  }
  const bool is_among_prose = word.line == nullptr || word.line->references.places.IsNone();
  const double least = is_among_prose ? kLeastAmongProse : kLeastAgreement;
  return agreement >= least * letters ? places : TypedPlaces{};
}

PlaceRange WordPlaces(const WordChunk& word) {
  const TypedPlaces& places = word.places;
  // Starts reversed, so the first blob sets both ends. Without a blob that counts it's returned
  // like this, and its length has no meaning.
  PlaceRange all{INT_MAX, INT_MIN};
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    if ((blob->flags & kBlobRemoved) != 0) continue;
    const PlaceRange own = places.Of(blob->box.left, blob->box.right);
    all = {std::min(all.first, own.first), std::max(all.end, own.end)};
  }
  return all;
}

int WordLetterCount(const WordChunk& word) {
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr && count < kManyLetters;
       letter = letter->next) {
    ++count;
  }
  return count;
}

// `first` must be in the word and `last` at or behind it, or the walks run off the list. The old
// letters are freed, so pointers to them are void afterwards.
Letter* WordMergeLetters(WordChunk& word, Letter* first, const Letter* last) {
  Letter* merged = LetterAlloc();
  merged->box = first->box;
  for (const Letter* letter = first; letter != last->next; letter = letter->next) {
    BoxUnion(merged->box, letter->box);
    merged->piece_count += letter->piece_count;
    merged->ink_count += letter->ink_count;
  }
  Letter** link = &word.letters;
  while (*link != first) link = &(*link)->next;
  Letter* const end = last->next;
  while (first != end) {
    for (const LetterComb* comb = first->combs; comb != nullptr; comb = comb->next) {
      const Rect& box = comb->blob->box;
      // Compares with the finished box of the merged letter, which is why the boxes are joined in
      // a loop of their own before.
      if (box.left <= merged->box.right && box.right >= merged->box.left) {
        LetterAddComb(*merged, comb->blob);
      }
    }
    LetterFree(std::exchange(first, first->next));
  }
  merged->next = end;
  return *link = merged;
}

Letter* WordMergeLettersAs(WordChunk& word, Letter* first, const Letter* last,
                           std::string_view text, int confidence) {
  // Has to come before the merge, which can't be undone once the old letters are freed.
  if (!TextIsKnown(text)) return first;
  Letter* merged = WordMergeLetters(word, first, last);
  GuessInsert(*merged, text, nullptr, confidence, kFromClassifier);
  return merged;
}

Letter* LastLetter(const WordChunk& word) {
  Letter* letter = word.letters;
  while (letter != nullptr && letter->next != nullptr) letter = letter->next;
  return letter;
}

bool LineHasText(const TextLineRec& line) {
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (FirstReadingIs(letter, kLetterOrDigit)) return true;
    }
  }
  return false;
}

// Without letters the box stays kUnknownBox.
void WordBoxFromLetters(WordChunk& word) {
  word.box = kUnknownBox;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    AddBox(word.box, letter->box);
  }
}

void ReportWordBox(WordEventKind kind, const WordChunk& word) {
  ReportBoxEvent(kind, BoxOnPage(word, word.box));
}

void LineBoxFromWords(TextLineRec& line) {
  line.box = kUnknownBox;
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    AddBox(line.box, word->box);
    word->line = &line;
  }
}

TextLineRec* LineAlloc() {
  return g_lines.New();
}

// Words that remain keep their pointer to this line, so they must be freed or given another one
// before it's used again.
void LineFree(TextLineRec* line) {
  if (line->estimate != nullptr) EstimateFree(line->estimate);
  g_lines.Free(line);
}

// The loop gets on because WordFree moves first_word, which it does just for words whose line
// pointer is this line. LineBoxFromWords sets that pointer.
void LineFreeWithWords(TextLineRec* line) {
  while (line->first_word != nullptr) WordFree(line->first_word);
  LineFree(line);
}

void LinePoolRelease() {
  g_lines.ForEach([](TextLineRec* line) { LineFreeWithWords(line); });
}

}  // namespace dorvane
