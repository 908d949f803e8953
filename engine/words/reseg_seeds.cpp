/*
 * Makes the chunks that the search starts with, each spanning two cuts, and passes along the
 * letter already there when a chunk holds just that one. If the word has places, each gets one
 * chunk. Otherwise each cut but the last starts a series of longer and longer spans, which can end
 * early at a letter that reads well. The cuts must exist before this, and the chunks are indexed
 * after the last is added.
 */
#include "engine/words/reseg_seeds.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/words/reseg_chunks.h"
#include "engine/words/word_records.h"

namespace dorvane {
namespace {

constexpr int kSureReading = 700;

// A single stroke is never sure, however well it reads, as it may be part of a wider letter.
bool IsSureLetter(const Letter& letter) {
  return LetterTopConfidence(&letter) > kSureReading && !ReadsSingleStroke(&letter);
}

// A full stop or a comma, which may stand under the arm of the letter before it.
bool IsLowMark(const Letter& letter) {
  constexpr int kFairMark = 500;
  const int code = LetterTopConfidence(&letter) >= kFairMark ? letter.guesses->FirstCode() : 0;
  return code == '.' || code == ',';
}

// Whether two letters look like the parts of one.
bool MayBeOne(const Letter& letter, const Letter& next) {
  if (letter.guesses == nullptr || next.guesses == nullptr) return true;
  const int a = letter.guesses->FirstCode();
  const int b = next.guesses->FirstCode();
  if (a == '(' || b == ')') return true;
  return (a == 'n' && ReadsSingleStroke(&next)) || (a == 'i' && b == 'i') || a == kRejectedCode ||
         b == kRejectedCode || a == 0 || b == 0 || a == '\'' || b == '\'';
}

// Lengthens the span cut by cut: "continue" drops one span but goes on to longer ones, "return"
// ends the series.
void SeedFrom(ResegContext& context, int first_cut) {
  const EngineVector<Letter*>& letters = context.letters;
  const int word_left = context.word.box.left;
  const int first_letter = context.Cut(first_cut).letter;
  const int most_letters = context.broken_class >= 2 ? 4 : 3;
  bool has_chunk = false;
  bool goes_on = false;  // past letters that are sure
  for (int cut = first_cut + 1; cut <= context.LastCut(); ++cut) {
    const bool ends_word = cut == context.LastCut();
    // A cut's letter is the one after it, so 3 makes letter 2 the last of the span; 0 or less
    // gives -1, no letter.
    const int last_letter =
        ends_word ? static_cast<int>(letters.size()) - 1 : std::max(context.Cut(cut).letter, 0) - 1;
    Letter* last = last_letter >= 0 ? letters[static_cast<size_t>(last_letter)] : nullptr;
    if (has_chunk && !goes_on && cut != first_cut + 1 && last != nullptr && IsSureLetter(*last)) {
      return;
    }
    if (has_chunk && ends_word && first_letter != last_letter && last != nullptr &&
        IsLowMark(*last)) {
      return;
    }
    Letter* known = nullptr;
    if (first_letter != ResegCut::kNoLetter && last != nullptr) {
      // With a limit of 3, letters 2 to 4 may join, but not 2 to 5.
      if (last_letter - first_letter >= most_letters) continue;
      if (last_letter == first_letter) known = last;
    }
    const int left = first_letter != ResegCut::kNoLetter
                         ? letters[static_cast<size_t>(first_letter)]->box.left - word_left
                         : context.Cut(first_cut).left_x;
    const int right = last != nullptr ? last->box.right - word_left : context.Cut(cut).right_x;
    const int width = right - left + 1;
    if (width < 1) continue;
    if (known == nullptr) {
      if (width > context.MostColumns() && has_chunk) return;
      const bool is_sure =
          context.Cut(first_cut).confidence >= 900 && context.Cut(cut).confidence >= 900;
      // At a letter width of 20, spans under 6 columns are dropped unless both cuts are sure.
      if (width < 3 * context.letter_width / 10 && !is_sure) continue;
    } else if (last_letter + 1 < static_cast<int>(letters.size())) {
      const Letter& next = *letters[static_cast<size_t>(last_letter) + 1];
      const auto reads = [](const Letter& letter, int code) {
        return letter.guesses != nullptr && letter.guesses->FirstCode() == code;
      };
      // In "()x" the first bracket gets no chunk of its own, only joined ones; in "f()" nothing
      // follows the pair, so it does.
      if (reads(*known, '(') && reads(next, ')') &&
          last_letter + 2 < static_cast<int>(letters.size())) {
        continue;
      }
      // Stays set for the rest of the series, so that sure letters no longer end it.
      goes_on |= MayBeOne(*known, next);
    }
    AddChunk(context, first_cut, cut, known, width);
    has_chunk = true;
    if (known != nullptr && IsSureLetter(*known) && !goes_on) return;
  }
}

// Each place has one character, which may have been read already.
void SeedPlace(ResegContext& context, int cut) {
  // Cuts and places run in step: if the word's first place is 4, cut 2 begins place 6.
  const int place = WordPlaces(context.word).first + cut;
  Letter* known = nullptr;
  for (Letter* letter : context.letters) {
    const PlaceRange range = context.places.Of(letter->box.left, letter->box.right);
    if (place < range.first || place >= range.end) continue;
    // A second letter in this place, or one that covers several places, leaves the chunk without a
    // known letter.
    if (known != nullptr || range.Count() > 1) {
      known = nullptr;
      break;
    }
    known = letter;
  }
  AddChunk(context, cut, cut + 1, known, context.Columns(cut, cut + 1));
}

}  // namespace

void ResegSeedChunks(ResegContext& context) {
  if (!context.places.IsNone()) {
    for (int cut = 0; cut < context.LastCut(); ++cut) SeedPlace(context, cut);
    IndexChunks(context);
    return;
  }
  for (int cut = 0; cut < context.LastCut(); ++cut) SeedFrom(context, cut);
  IndexChunks(context);
}

}  // namespace dorvane
