#include "engine/words/cut/reseg_seeds.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/words/cut/reseg_chunks.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

constexpr int kSureReading = 700;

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

// The ink between two cuts, as the letters that the word came with tell it.
struct SeedSpan {
  int first_letter = ResegCut::kNoLetter;  // the one that starts at the first cut, if any does
  int last_letter = ResegCut::kNoLetter;   // the one that ends at the last cut, if any does
  int width = 0;
  bool ends_word = false;

  bool HasBothEnds() const {
    return first_letter != ResegCut::kNoLetter && last_letter != ResegCut::kNoLetter;
  }
  bool IsOneLetter() const { return HasBothEnds() && first_letter == last_letter; }
};

SeedSpan SpanBetween(const ResegContext& context, int first_cut, int last_cut) {
  const EngineVector<Letter*>& letters = context.letters;
  const ResegCut& first = context.Cut(first_cut);
  const ResegCut& last = context.Cut(last_cut);
  SeedSpan span;
  span.ends_word = last_cut == context.LastCut();
  span.first_letter = first.letter;
  const int next_letter = span.ends_word ? static_cast<int>(letters.size()) : last.letter;
  if (next_letter > 0) span.last_letter = next_letter - 1;

  const int word_left = context.word.box.left;
  const int left = span.first_letter != ResegCut::kNoLetter
                       ? letters[static_cast<size_t>(span.first_letter)]->box.left - word_left
                       : first.left_x;
  const int right = span.last_letter != ResegCut::kNoLetter
                        ? letters[static_cast<size_t>(span.last_letter)]->box.right - word_left
                        : last.right_x;
  span.width = right - left + 1;
  return span;
}

// Whether a span that is longer than others from its first cut ends in a letter that wants none
// before it: one that reads well, or the mark that ends the word.
bool EndsInLetterOfItsOwn(const ResegContext& context, const SeedSpan& span, bool joins_letters) {
  if (span.last_letter == ResegCut::kNoLetter) return false;
  const Letter& last = *context.letters[static_cast<size_t>(span.last_letter)];
  if (!joins_letters && IsSureLetter(last)) return true;
  return span.ends_word && span.first_letter != span.last_letter && IsLowMark(last);
}

bool HasTooManyLetters(const ResegContext& context, const SeedSpan& span) {
  const int most_letters = context.broken_class >= 2 ? 4 : 3;
  return span.HasBothEnds() && span.last_letter - span.first_letter >= most_letters;
}

// Only cuts that are certain make a letter as narrow as that.
bool IsSliver(const ResegContext& context, int first_cut, int last_cut, int width) {
  constexpr int kCertainCut = 900;
  const bool is_cut_out = context.Cut(first_cut).confidence >= kCertainCut &&
                          context.Cut(last_cut).confidence >= kCertainCut;
  return width < 3 * context.letter_width / 10 && !is_cut_out;
}

// "()" ends a word, as in main(); anywhere else it is a round letter that fell apart.
bool IsHalfOfRing(const EngineVector<Letter*>& letters, size_t index) {
  const auto reads = [&letters](size_t at, int code) {
    return letters[at]->guesses != nullptr && letters[at]->guesses->FirstCode() == code;
  };
  return index + 2 < letters.size() && reads(index, '(') && reads(index + 1, ')');
}

// Makes the chunks that start at `first_cut`, the shortest one first. A letter that reads well ends
// them, whether it is the first chunk or comes after others, and so does the width of a letter.
// After a letter that may be a part of one, the letters that follow are joined to it however well
// they read.
void SeedFrom(ResegContext& context, int first_cut) {
  const EngineVector<Letter*>& letters = context.letters;
  bool has_chunk = false;
  bool joins_letters = false;
  for (int cut = first_cut + 1; cut <= context.LastCut(); ++cut) {
    const SeedSpan span = SpanBetween(context, first_cut, cut);
    if (has_chunk && EndsInLetterOfItsOwn(context, span, joins_letters)) return;
    if (span.width < 1 || HasTooManyLetters(context, span)) continue;

    if (!span.IsOneLetter()) {
      if (has_chunk && span.width > context.MostColumns()) return;
      if (IsSliver(context, first_cut, cut, span.width)) continue;
      AddChunk(context, first_cut, cut, nullptr, span.width);
      has_chunk = true;
      continue;
    }

    const size_t index = static_cast<size_t>(span.last_letter);
    if (IsHalfOfRing(letters, index)) continue;
    Letter* letter = letters[index];
    joins_letters |= index + 1 < letters.size() && MayBeOne(*letter, *letters[index + 1]);
    AddChunk(context, first_cut, cut, letter, span.width);
    has_chunk = true;
    if (IsSureLetter(*letter) && !joins_letters) return;
  }
}

// Each place has one character, which may have been read already.
void SeedPlace(ResegContext& context, int cut) {
  const int place = WordPlaces(context.word).first + cut;
  Letter* known = nullptr;
  for (Letter* letter : context.letters) {
    const PlaceRange range = context.places.Of(letter->box.left, letter->box.right);
    if (place < range.first || place >= range.end) continue;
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
