/*
 * Goes through neighbouring letters, and where the first is tall and the second has a small raised
 * piece close to it, builds both anew with that piece on the other side. The new pair is read
 * while the old one stays in the word, and replaces it only if the readings favour the change. The
 * blob chain is then brought into line with the new letters.
 */
#include "engine/words/cut/hanging_drops.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"

namespace dorvane {
namespace {

bool IsTall(const Letter& letter, const LineReferences& line) {
  return 4 * letter.box.Height() > 5 * line.x_height;
}

// A piece that ends above the mean line and starts close to the letter before. What reads clearly
// with it has a dot or an accent.
Blob* FindDrop(const Letter& before, const Letter& letter, const LineReferences& line) {
  constexpr int kClear = 700;
  const int mean_line = line.baseline - line.x_height;
  // A letter of one piece is passed over, so that something is left when the drop goes.
  if (letter.combs == nullptr || letter.combs->next == nullptr ||
      LetterTopConfidence(&letter) >= kClear) {
    return nullptr;
  }
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    const Rect& box = comb->blob->box;
    // With an x 20 high, the piece may be 10 high, start 5 columns to the right of the letter
    // before, and have its top 5 rows from that letter's. One that overlaps the letter before
    // gives a negative distance and passes.
    if (box.bottom <= mean_line && 2 * box.Height() <= line.x_height &&
        4 * (box.left - before.box.right) <= line.x_height &&
        4 * std::abs(box.top - before.box.top) <= line.x_height) {
      return comb->blob;
    }
  }
  return nullptr;
}

void TakeBlob(Letter& letter, Blob* blob) {
  LetterAddComb(letter, blob);
  BoxUnion(letter.box, blob->box);
  ++letter.piece_count;
}

LetterPointer LetterWith(const Letter& letter, Blob* drop) {
  LetterPointer with(LetterAlloc());
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    TakeBlob(*with, comb->blob);
  }
  TakeBlob(*with, drop);
  return with;
}

LetterPointer LetterWithout(const Letter& letter, const Blob* drop) {
  LetterPointer rest(LetterAlloc());
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    if (comb->blob != drop) TakeBlob(*rest, comb->blob);
  }
  return rest;
}

void Replace(Letter*& place, LetterPointer letter) {
  letter->next = std::exchange(place->next, nullptr);
  LetterFree(std::exchange(place, letter.release()));
}

}  // namespace

void ReturnHangingDrops(WordChunk& word, const LetterLimits& limits) {
  if (word.line == nullptr || !word.line->references.is_known) return;
  const LineReferences& line = word.line->references;
  for (Letter** link = &word.letters; *link != nullptr && (*link)->next != nullptr;
       link = &(*link)->next) {
    Blob* drop = IsTall(**link, line) ? FindDrop(**link, *(*link)->next, line) : nullptr;
    if (drop == nullptr) continue;
    LetterPointer f = LetterWith(**link, drop);
    LetterPointer rest = LetterWithout(*(*link)->next, drop);
    RecognizeLetter(word, *f, limits.mode, true);
    RecognizeLetter(word, *rest, limits.mode, true);
    const int as_read = LetterTopConfidence(*link) + LetterTopConfidence((*link)->next);
    // A tie keeps the old letters: 600 and 500 give way to 850 and 300, but not to 700 and 400.
    const bool is_better = LetterTopConfidence(f.get()) + LetterTopConfidence(rest.get()) > as_read;
    // The dot of an i leaves a stem.
    if (is_better && f->Text().ends_with('f') && !FirstReadingIs(rest.get(), kClosingMark) &&
        !ReadsSingleStroke(rest.get())) {
      // This comes before the swap because the old letter doesn't hold the drop yet, so its last
      // blob marks the place.
      BlobMoveBehind(word.blobs, *drop, *LetterLastBlob(**link));  // as those of any letter
      Replace((*link)->next, std::move(rest));
      Replace(*link, std::move(f));
    }
  }
}

}  // namespace dorvane
