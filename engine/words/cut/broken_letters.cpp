#include "engine/words/cut/broken_letters.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/lines/line_measures.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/number_row.h"

namespace dorvane {
namespace {

bool IsOfXHeight(const Rect& box, const LineReferences& line) {
  const int margin = line.x_height / 8 + 1;
  const int mean_line = line.baseline - line.x_height;
  return 2 * box.top > line.top + mean_line && std::abs(box.Height() - line.x_height) <= margin &&
         std::abs(box.bottom - line.baseline) <= margin;
}

// The measured height of an x is that of a middling letter. Where high ones are many, as in
// "Henry VIII", it may be too large. But then the line has letters that are clearly lower.
bool IsHigherThanLowLetters(int height, const TextLineRec& line) {
  int low = 0, all = 0;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    for (const Blob* blob = word->blobs; blob != nullptr; blob = blob->next) {
      const int other = blob->box.Height();
      if (8 * other < 5 * height) continue;
      ++all;
      low += 8 * other <= 7 * height;
    }
  }
  return 5 * low > all;
}

// Whether it reads as an l, an L, a bracket or what else is as high as a capital.
bool ReadsHigh(const Letter& letter) {
  if (letter.guesses == nullptr) return false;
  const uint32_t top = CharExtentGet(letter.guesses->FirstCode(), kTopMask);
  return (top & kTopAtCapitalLine) != 0 && (top & kTopAtXLine) == 0;
}

// Clear small letters whose capitals have the same shape, as a c, may read as those.
bool IsClearSmallLetter(const Letter& letter) {
  constexpr int kClear = 600;
  if (!FirstReadingIs(&letter, kCapital)) return false;
  const char small = static_cast<char>(CharAltCode(letter.FirstCode()));
  const Guess* guess = LetterFindGuess(letter, {&small, 1});
  return guess != nullptr && guess->confidence >= kClear;
}

// An m whose last stem broke off looks like "rn". But a part is there to make one letter.
void RemovePairsAndHighReadings(Letter& letter, const LineReferences& line) {
  const bool is_low = IsOfXHeight(letter.box, line);
  while (letter.guesses != nullptr &&
         (!letter.guesses->IsSingleChar() || (is_low && ReadsHigh(letter)))) {
    Guess* first = letter.guesses;
    LetterRemoveGuess(letter, first);
  }
}

// A whole letter of Turkish.
bool IsDotlessI(const Letter& letter) {
  return StatusGet(StatusWord::kCodePage) == kTurkishCodePage &&
         LetterFindGuess(letter, "\xFD") != nullptr;
}

// One that keeps its serif or the start of an arch may read as nothing.
bool IsPart(const Letter& letter, const TextLineRec& line) {
  constexpr int kBadReading = 400;
  return !IsDotlessI(letter) && IsOfXHeight(letter.box, line.references) &&
         3 * letter.box.Width() <= 2 * letter.box.Height() + 3 &&
         (ReadsSingleStroke(&letter) || (ReadsHigh(letter) && !IsClearSmallLetter(letter)) ||
          letter.Text() == "," || LetterTopConfidence(&letter) < kBadReading) &&
         !IsHigherThanLowLetters(letter.box.Height(), line);
}

bool MayBeWide(const Letter& letter) {
  return std::string_view("mwMW").find(static_cast<char>(letter.guesses->FirstCode())) !=
         std::string_view::npos;
}

bool IsOfLetterSize(const Letter& letter, const LineReferences& line) {
  return 3 * letter.box.Height() > 2 * line.x_height;
}

// The tail of an a or t, which looks like a comma but ends with its letter, or the ear of an r,
// which floats like no other dot.
bool IsBrokenOff(const Letter& piece, const Letter& before, const LineReferences& line) {
  const Rect& box = piece.box;
  const bool is_dash = 2 * box.Width() > 3 * box.Height();
  if (is_dash || !IsOfLetterSize(before, line) || 2 * box.Height() > line.x_height) return false;
  const bool is_low = 2 * (line.baseline - box.top) < line.x_height;
  if (!is_low) {
    return IsOfXHeight(before.box, line) && box.bottom < line.baseline &&
           box.top > line.baseline - line.x_height - 2;
  }
  return box.bottom <= before.box.bottom && 2 * box.Height() > 3 * box.Width();
}

// The drop at the end of an f looks like an apostrophe behind it, and the end of a T's left arm
// like one before it.
bool MayBeDropOf(const Letter& letter, const Letter& piece, const LineReferences& line) {
  const int lowest = line.baseline - line.x_height + line.x_height / 10;
  return 2 * piece.box.Height() <= line.x_height && piece.box.bottom <= lowest &&
         4 * letter.box.Height() > 5 * line.x_height &&
         4 * std::abs(piece.box.top - letter.box.top) <= line.x_height;
}

// As what it may be up there. It often looks like a full stop. No mark is as short as
// a speck.
int ConfidenceOfRaised(const Letter& piece, const LineReferences& line) {
  if (3 * piece.box.Height() < line.x_height) return 0;
  const Guess* guess = piece.guesses;
  while (guess != nullptr && CharExtentTest(guess->FirstCode(), kBottomAtBaseline)) {
    guess = guess->next;
  }
  return guess != nullptr ? guess->confidence : 0;
}

// "11th" with old-style ones, which are as low as the stems of an n.
bool IsOrdinalNumber(const Letter* letter) {
  int figures = 0;
  for (; FirstReadingIs(letter, kDigit) || ReadsSingleStroke(letter); letter = letter->next) {
    ++figures;
  }
  return figures > 1 && letter != nullptr && letter->Text() == "t" && letter->next != nullptr &&
         letter->next->Text() == "h" && !FirstReadingIs(letter->next->next, kLetterOrDigit);
}

// The word's letters, and the ways to join neighbours of which one is a part. The word becomes the
// row of letters that reads best, where no part should be left over.
class Mending {
 public:
  Mending(WordChunk& word, const LetterLimits& limits)
      : word_(word), line_(word.line->references), limits_(limits) {
    // There a low bar is the 1 of old-style figures.
    const bool is_number =
        NumberKindOf(word.letters) != NumberKind::kNone || IsOrdinalNumber(word.letters);
    for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      const bool is_piece = !places_.empty() && IsBrokenOff(*letter, *places_.back().letter, line_);
      const bool may_be_drop =
          !places_.empty() && MayBeDropOf(*places_.back().letter, *letter, line_);
      places_.push_back({.letter = letter,
                         .is_part = is_piece || (!is_number && IsPart(*letter, *word.line)),
                         .is_piece = is_piece,
                         .may_be_drop = may_be_drop});
    }
  }

  bool HasParts() const {
    return std::any_of(places_.begin(), places_.end(),
                       [](const Place& p) { return p.is_part || p.may_be_drop; });
  }

  void Run() {
    for (size_t i = places_.size(); i-- > 0;) ChooseFrom(i);
    Letter** link = &word_.letters;
    for (size_t i = 0; i < places_.size(); i += places_[i].length) {
      Place& place = places_[i];
      if (place.joined == nullptr) {
        link = &place.letter->next;
        continue;
      }
      Letter* last = places_[i + place.length - 1].letter;
      place.joined->next = std::exchange(last->next, nullptr);
      LetterFreeChain(std::exchange(*link, place.joined.release()));
      link = &(*link)->next;
    }
  }

 private:
  static constexpr size_t kMostParts = 4;
  static constexpr int kLeftOver = -500;  // what a part by itself is worth

  struct Place {
    Letter* letter;
    bool is_part;
    bool is_piece;           // broken off the letter before it
    bool may_be_drop;        // or else an apostrophe
    size_t length = 1;       // of the best letter that starts here
    LetterPointer joined{};  // that letter, if it has more than one part
    int64_t worth = 0;       // of the best row from here to the end
  };

  // A hairline that went leaves a gap as wide as an n is inside.
  bool AreClose(const Letter& left, const Letter& right) const {
    return 3 * (right.box.left - left.box.right) <= line_.x_height;
  }

  int64_t WorthFrom(size_t place) const {
    return place < places_.size() ? places_[place].worth : 0;
  }

  void ChooseFrom(size_t first) {
    Place& start = places_[first];
    int width = start.letter->box.Width();
    const int confidence = start.is_part       ? kLeftOver
                           : start.may_be_drop ? ConfidenceOfRaised(*start.letter, line_)
                                               : LetterTopConfidence(start.letter);
    start.worth = int64_t{confidence} * width + WorthFrom(first + 1);
    bool has_part = start.is_part;
    for (size_t last = first + 1; last < std::min(first + kMostParts, places_.size()); ++last) {
      const Letter& added = *places_[last].letter;
      const bool is_drop = places_[last].may_be_drop && last == first + 1;
      if (!AreClose(*places_[last - 1].letter, added) || !IsOfLetterSize(*start.letter, line_) ||
          (!places_[last].is_piece && !is_drop && !IsOfLetterSize(added, line_))) {
        return;
      }
      width += added.box.Width();
      has_part |= places_[last].is_part;
      if (has_part || is_drop) Consider(first, last, width);
      if (is_drop) return;
    }
  }

  // Takes the letters from `first` to `last` for one if the row gets better by it.
  void Consider(size_t first, size_t last, int width) {
    Place& start = places_[first];
    if (int64_t{kFullConfidence} * width + WorthFrom(last + 1) <= start.worth) return;
    LetterPointer joined = Joined(*start.letter, *places_[last].letter);
    if (joined == nullptr) return;
    const int64_t worth = int64_t{LetterTopConfidence(joined.get())} * width + WorthFrom(last + 1);
    if (worth > start.worth && (!places_[last].may_be_drop || joined->Text() == "f")) {
      start.joined = std::move(joined);
      start.length = last - first + 1;
      start.worth = worth;
    }
  }

  // Whether the reading fits the size.
  bool IsWhole(const Letter& joined) const {
    return !ReadsSingleStroke(&joined) &&
           (4 * joined.box.Width() <= 5 * line_.x_height || MayBeWide(joined));
  }

  // The letters from `first` to `last` as one; null when that reads as none.
  LetterPointer Joined(const Letter& first, const Letter& last) const {
    constexpr int kReadable = 300;
    if (first.next == &last && AreRAndNApart(word_, first, last)) return nullptr;
    int blobs = 0;
    for (const Letter* letter = &first; letter != last.next; letter = letter->next) {
      blobs += LetterCombCount(*letter);
    }
    LetterPointer joined = LetterFromBlobs(word_, *first.combs->blob, blobs, blobs, limits_);
    RecognizeLetter(word_, *joined, limits_.mode, true);
    RemovePairsAndHighReadings(*joined, line_);
    const bool is_readable = LetterTopConfidence(joined.get()) >= kReadable;
    return is_readable && IsWhole(*joined) ? std::move(joined) : nullptr;
  }

  WordChunk& word_;
  const LineReferences& line_;
  const LetterLimits& limits_;
  EngineVector<Place> places_;
};

}  // namespace

void JoinBrokenLetters(WordChunk& word, const LetterLimits& limits) {
  if (word.line == nullptr || !TellsXHeight(word.line->references)) return;
  Mending mending(word, limits);
  if (mending.HasParts()) mending.Run();
}

}  // namespace dorvane
