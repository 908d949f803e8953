#include "engine/words/cut/number_row.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/number_characters.h"
#include "engine/words/cut/reseg_chunks.h"
#include "engine/words/cut/reseg_path_table.h"

namespace dorvane {
namespace {

// What a reading is to a number; marks stand for themselves.
constexpr char kFigure = '0', kOther = 'x', kStrange = '?';

// How far a word has gone as a number: "$12,345.60", "7.12.1998-3/1999", "4th", "T1234". Letters
// and the like stand before its first figure and behind its last one.
class NumberForm {
 public:
  static constexpr size_t kForms = 22;

  // False when no number goes on like this.
  bool Add(char part, bool is_money) {
    if (part == kStrange) return false;
    const bool is_point = part == '.' || part == ',';
    if (part == kFigure) {
      const bool is_group = (mark_ == ',' && !may_be_decimals_) || (mark_ == '.' && is_money);
      if (place_ == Place::kTail || (is_group && figures_ == 3)) return false;
      place_ = Place::kFigures;
      figures_ = std::min(figures_ + 1, kMany);
    } else if (place_ == Place::kLead) {
      return part == '-' || (!is_money && (part == '.' || part == kOther));  // "No.4"
    } else if (!IsWhole() || (part == '%' && (is_money || figures_ == 0))) {
      return false;
    } else if (place_ == Place::kTail || figures_ == 0 || part == kOther || part == '%' ||
               (is_point && !MayEndGroup(part, is_money))) {
      *this = {};
      place_ = Place::kTail;
    } else {
      may_be_decimals_ = part == ',' && mark_ == 0 && figures_ == 1 && !is_money;
      mark_ = is_point ? part : char{};
      figures_ = 0;
    }
    return true;
  }

  bool HasPoint() const { return mark_ != 0; }

  // "1,2" is two numbers.
  bool IsWhole() const { return mark_ != ',' || figures_ != 1; }

  size_t Index() const {
    if (place_ != Place::kFigures) return place_ == Place::kLead ? 0 : 1;
    const int mark = mark_ == '.' ? 1 : mark_ != ',' ? 0 : may_be_decimals_ ? 3 : 2;
    return static_cast<size_t>(2 + mark * (kMany + 1) + figures_);
  }

 private:
  enum class Place : uint8_t { kLead, kFigures, kTail };
  static constexpr int kMany = 4;

  // Between two points or commas. Dates have groups of two.
  bool MayEndGroup(char part, bool is_money) const {
    return mark_ == 0 || figures_ == 3 ||
           (mark_ == '.' && part == '.' && figures_ < 3 && !is_money);
  }

  Place place_ = Place::kLead;
  char mark_ = 0;                 // the point or comma before the last figures
  int figures_ = 0;               // behind the last mark
  bool may_be_decimals_ = false;  // "0,9285", but not "12,9285"
};

bool IsFigures(const Guess& reading) {
  return reading.text[0] != 0 && std::ranges::all_of(reading.Text(), [](char character) {
           return CharClassTest(static_cast<uint8_t>(character), kDigit);
         });
}

bool IsOneOf(const Guess& reading, std::string_view characters) {
  return reading.IsSingleChar() && characters.find(reading.text[0]) != characters.npos;
}

// All dashes look the same, and a worn one like a tilde.
bool IsDash(const Guess& reading) {
  return IsOneOf(reading, "~") || (reading.IsSingleChar() && CharIsFlatStroke(reading.FirstCode()));
}

bool IsInnerMark(const Guess& reading) {
  return IsOneOf(reading, ".,:/") || IsDash(reading);
}

bool IsMoney(const Guess* reading) {
  return reading != nullptr && reading->IsSingleChar() && IsMoneySign(reading->text[0]);
}

bool IsMoney(const Letter* letter) {
  return letter != nullptr && IsMoney(letter->guesses);
}

char PartOf(const Guess& reading) {
  if (IsFigures(reading)) return kFigure;
  if (IsDash(reading)) return '-';
  if (IsInnerMark(reading) || IsOneOf(reading, "%")) return reading.text[0];
  return reading.FirstCode() == kRejectedCode || reading.text[0] == '&' ? kStrange : kOther;
}

// The first of a letter's readings that a number may have there. Null for none.
Guess* NumberReading(const Letter& letter) {
  Guess* reading = letter.guesses;
  if (reading == nullptr || IsInnerMark(*reading)) return reading;
  const bool is_mark = !CharClassTest(reading->FirstCode(), kLetterOrDigit);
  while (reading != nullptr && !(is_mark ? IsInnerMark(*reading) : IsFigures(*reading))) {
    reading = reading->next;
  }
  return reading;
}

constexpr int kFairFigure = 300;

// An O is a 0 in a number, and a stroke a 1.
char PartOf(const Letter* letter) {
  if (letter == nullptr || letter->guesses == nullptr) return kStrange;
  const Guess& first = *letter->guesses;
  const Guess* reading = NumberReading(*letter);
  const bool is_likely =
      reading != nullptr &&
      (reading == &first || IsInnerMark(*reading) ||
       (reading->confidence >= kFairFigure && 4 * reading->confidence >= 3 * first.confidence));
  if (is_likely) return PartOf(*reading);
  return ReadsSingleStroke(letter) ? kFigure : PartOf(first);
}

// A 1 looks like an L with a point behind its foot, and like a J with one before it. So do clear
// ones of some types.
bool IsOneWithPoint(const Letter& letter) {
  constexpr int kClear = 600;
  if (!ReadsSingleStroke(&letter)) return false;
  const int confidence = letter.guesses->confidence;
  const auto may_be = [&](std::string_view text) {
    const Guess* other = LetterFindGuess(letter, text);
    return other != nullptr && 3 * other->confidence >= confidence;
  };
  return may_be("L") || (confidence < kClear && may_be("J"));
}

// A small piece at the left, as the point before a tightly set figure is, or a dot of the colon.
bool StartsWithPoint(const Letter& letter) {
  const Rect& box = letter.box;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    const Rect& piece = comb->blob->box;
    if (piece.left == box.left && 3 * piece.Height() < box.Height() &&
        3 * piece.Width() < box.Width()) {
      return true;
    }
  }
  return false;
}

bool MayHoldPoint(const Letter& letter) {
  return IsOneWithPoint(letter) || StartsWithPoint(letter);
}

// Figures that touch look like others: 21 like 11.
bool IsPair(const Letter* letter) {
  return LetterTopConfidence(letter) > 0 && !letter->guesses->IsSingleChar();
}

// Figures are all about as wide, but for the 1. In some types a 4 is wider, too.
int WidthOfFigure(const Letter& letter) {
  const int width = letter.box.Width();
  return letter.Text() == "4" ? 5 * width / 6 : width;
}

// Tells whether a word's letters make a number; they are added from left to right.
class NumberCheck {
 public:
  static constexpr int kAnyWidth = std::numeric_limits<int>::max();

  void Add(const Letter* letter) {
    const char part = PartOf(letter);
    is_broken_ |= !form_.Add(part, is_money_);
    AddToSyllable(letter, part);
    const bool is_money = IsMoney(letter);
    is_money_ |= is_money;
    others_ += part == kStrange || (part == kOther && !is_money);
    if (part != kFigure) return;
    is_broken_ |= IsPair(letter) || MayHoldPoint(*letter);
    // Behind a sign of money, old-style ones and zeros read as letters: "£Ioo".
    figures_ += is_money_ || FirstReadingIs(letter, kDigit);
    has_clear_ |= !ReadsSingleStroke(letter) && FigureLike(*letter) != '0';
    // With a point at its foot, a 2 may read so, too.
    if (ReadsSingleStroke(letter) && 3 * letter->box.Width() < 2 * letter->box.Height()) return;
    ++broad_figures_;
    const int width = WidthOfFigure(*letter);
    next_width_ = std::max(next_width_, std::min(width, widest_));
    widest_ = std::max(widest_, width);
  }

  NumberKind Kind() const {
    if (figures_ <= std::max(others_, 1) || is_code_) return NumberKind::kNone;
    if (is_broken_ || widest_ > MostWidth()) return NumberKind::kBroken;
    if (others_ > 0) return NumberKind::kNone;
    if (is_money_ || form_.HasPoint()) return NumberKind::kSound;
    return has_clear_ ? NumberKind::kFigures : NumberKind::kNone;
  }

  // With a point that touches it, a figure is wider.
  int MostWidth() const { return broad_figures_ > 2 ? 5 * next_width_ / 4 : kAnyWidth; }

  // Whether it breaks the number wherever it stands. Marks do so only by their places.
  bool IsStrange(const Letter* letter) const {
    const char part = PartOf(letter);
    if (part != kFigure) return part == kStrange || (part == kOther && !IsMoney(letter));
    return IsPair(letter) || MayHoldPoint(*letter) || WidthOfFigure(*letter) > MostWidth();
  }

 private:
  // Two clear letters or more between marks make a code: "13-cv-899".
  void AddToSyllable(const Letter* letter, char part) {
    constexpr int kClear = 600;
    if (part == kOther) {
      const bool is_clear = FirstReadingIs(letter, kLetterClass) && !IsPair(letter) &&
                            LetterTopConfidence(letter) >= kClear;
      syllable_ = is_clear && syllable_ >= 0 ? syllable_ + 1 : kNoSyllable;
      return;
    }
    const bool is_mark = part != kFigure && part != kStrange;
    is_code_ |= is_mark && syllable_ > 1;
    syllable_ = is_mark ? 0 : kNoSyllable;
  }

  static constexpr int kNoSyllable = -1;

  NumberForm form_;
  bool is_money_ = false;
  bool is_broken_ = false;
  bool is_code_ = false;
  int syllable_ = kNoSyllable;  // its clear letters since the last mark
  bool has_clear_ = false;      // an "On" whose n is broken reads as 011
  int figures_ = 0, others_ = 0;
  int broad_figures_ = 0;
  int widest_ = 0, next_width_ = 0;  // of those
};

NumberCheck CheckOf(const ResegContext& context, const ResegRow& row) {
  NumberCheck check;
  for (auto chunk = row.chunks.rbegin(); chunk != row.chunks.rend(); ++chunk) {
    if (!IsDroppedSerif(context, **chunk)) check.Add((*chunk)->letter);
  }
  return check;
}

// Follows all pieces of the word, and what a number may have next. What a way is worth is told as
// for rows (reseg_path_table.h).
class NumberSearch {
 public:
  NumberSearch(const ResegContext& context, const ResegRow& best)
      : context_(context),
        best_(best),
        is_money_(std::ranges::any_of(
            best.chunks, [](const ResegChunk* chunk) { return IsMoney(chunk->letter); })),
        most_width_(CheckOf(context, best).MostWidth()),
        ways_(context.cuts.size()) {
    ways_[0][0].is_open = true;
    for (int cut = 0; cut < context.LastCut(); ++cut) {
      for (ResegChunk* chunk : context.Cut(cut).starting) {
        if (chunk != nullptr && LetterTopConfidence(chunk->letter) > 0) Follow(*chunk);
      }
    }
  }

  ReadRow Row() const {
    const Way* way = nullptr;
    for (const Way& end : ways_.back()) {
      if (!end.is_open || !end.form.IsWhole() || end.cost > 0) continue;
      if (way == nullptr || end.cost < way->cost) way = &end;
    }
    ReadRow row;
    while (way != nullptr && way->chunk != nullptr) {
      if (way->reading != nullptr) {
        row.chunks.push_back(way->chunk);
        row.readings.emplace_back(way->reading->Text());
      }
      way = &ways_[static_cast<size_t>(way->chunk->first_cut)][way->before];
    }
    return row;
  }

 private:
  // The best one to a cut, of those that leave the number in one form there.
  struct Way {
    bool is_open = false;
    NumberForm form;
    int64_t cost = 0;                // what it's worth less than required
    ResegChunk* chunk = nullptr;     // the last one
    const Guess* reading = nullptr;  // null for a serif that is left out
    size_t before = 0;               // the form where the chunk starts
  };
  using Ways = std::array<Way, NumberForm::kForms>;

  void Follow(ResegChunk& chunk) {
    if (IsDroppedSerif(context_, chunk)) {
      const ChunkValue worth = ValueOf(context_, chunk, WordKind::kNumber);
      FollowFrom(chunk, nullptr, kStrange, {0, worth.weight});
      if (chunk.last_cut == context_.LastCut()) return;
    }
    Guess* const first = chunk.letter->guesses;
    Guess* const reading = NumberReading(*chunk.letter);
    if (reading != nullptr) FollowAs(chunk, *reading, PartOf(*reading));
    if (reading != nullptr && IsInnerMark(*reading)) {
      for (Guess* other = reading->next; other != nullptr; other = other->next) {
        if (IsInnerMark(*other)) FollowAs(chunk, *other, PartOf(*other));
      }
    }
    if (reading == first || std::ranges::find(best_.chunks, &chunk) == best_.chunks.end()) return;
    Guess* outside = first;
    while (outside != nullptr && PartOf(*outside) == kStrange) outside = outside->next;
    if (outside != nullptr) FollowAs(chunk, *outside, kOther);
  }

  void FollowAs(ResegChunk& chunk, Guess& reading, char part) {
    const bool is_figure = WidthOfFigure(*chunk.letter) <= most_width_ &&
                           reading.confidence >= kFairFigure && !MayHoldPoint(*chunk.letter);
    if (part == kFigure && !is_figure) return;
    const bool is_cut_out = chunk.letter->HasFlags(kCutLeft | kCutRight);
    const bool is_colon = part == ':' && chunk.letter->piece_count > 1;
    if (is_cut_out && !is_colon && (part == ':' || part == '-')) return;  // pieces of a figure
    Guess* const first = std::exchange(chunk.letter->guesses, &reading);
    const ChunkValue worth = ValueOf(context_, chunk, WordKind::kNumber);
    chunk.letter->guesses = first;
    if (worth.value > 0) FollowFrom(chunk, &reading, part, worth);
  }

  void FollowFrom(ResegChunk& chunk, const Guess* reading, char part, const ChunkValue& worth) {
    constexpr int kLeastPercent = 90;
    const int64_t cost = best_.average * kLeastPercent / 100 * worth.weight - worth.value;
    const bool is_behind_money = is_money_ && !IsMoney(reading);
    // A point that has to be cut out may be the foot of a figure, so it makes no date.
    if (part == '.' && chunk.letter->HasFlags(kCutLeft | kCutRight)) part = ',';
    const Ways& starts = ways_[static_cast<size_t>(chunk.first_cut)];
    for (size_t i = 0; i < starts.size(); ++i) {
      const Way& start = starts[i];
      Way next = {true, start.form, start.cost + cost, &chunk, reading, i};
      if (!start.is_open || (reading != nullptr && !next.form.Add(part, is_behind_money))) continue;
      Way& end = ways_[static_cast<size_t>(chunk.last_cut)][next.form.Index()];
      if (!end.is_open || next.cost < end.cost) end = next;
    }
  }

  const ResegContext& context_;
  const ResegRow& best_;
  const bool is_money_;
  const int most_width_;
  EngineVector<Ways> ways_;  // to each cut
};

}  // namespace

NumberKind NumberKindOf(const ResegContext& context, const ResegRow& row) {
  return CheckOf(context, row).Kind();
}

NumberKind NumberKindOf(const Letter* letters) {
  NumberCheck check;
  for (const Letter* letter = letters; letter != nullptr; letter = letter->next) check.Add(letter);
  return check.Kind();
}

EngineVector<ResegChunk*> ChunksThatBreakNumber(const ResegContext& context, const ResegRow& row) {
  const NumberCheck check = CheckOf(context, row);
  const auto is_strange = [&check](const ResegChunk* chunk) {
    return check.IsStrange(chunk->letter);
  };
  const bool has_strange = std::ranges::any_of(row.chunks, is_strange);
  EngineVector<ResegChunk*> open;
  for (size_t i = 0; i < row.chunks.size(); ++i) {
    const ResegChunk* chunk = row.chunks[i];
    if (has_strange ? !is_strange(chunk) : PartOf(chunk->letter) == kFigure) continue;
    // What isn't a letter of its own has ink of its neighbours, but for figures that touch.
    const size_t beside = IsPair(chunk->letter) ? 0 : 1;
    const size_t first = i - std::min(i, beside);
    const size_t end = std::min(i + beside + 1, row.chunks.size());
    open.insert(open.end(), row.chunks.begin() + static_cast<ptrdiff_t>(first),
                row.chunks.begin() + static_cast<ptrdiff_t>(end));
  }
  return open;
}

ReadRow FindNumberRow(const ResegContext& context, const ResegRow& best) {
  return NumberSearch(context, best).Row();
}

}  // namespace dorvane
