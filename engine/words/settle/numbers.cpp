#include "engine/words/settle/numbers.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/figure_style.h"
#include "engine/classify/fraction_sign.h"
#include "engine/classify/letter.h"
#include "engine/classify/number_characters.h"
#include "engine/classify/worn_glyph.h"
#include "engine/lines/line_measures.h"
#include "engine/words/building/word_building.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/words/settle/old_style_ones.h"

namespace dorvane {
namespace {

// --- What a letter is in a number ---

// An old-style zero is round and smaller than other figures, but larger than a ring, and lower.
bool IsSmallZero(const Letter* before, const Letter& letter) {
  return letter.Text() == CodeText(kDegreeSign) && before != nullptr && FigureLike(*before) != 0 &&
         5 * letter.box.Height() >= 3 * before->box.Height() &&
         letter.box.bottom > before->box.MiddleY();
}

// What the letter looks like most among figures; 0 for none, and for letters that are clearly
// others.
char FigureMeantBy(const Letter& letter) {
  constexpr int kClear = 300;
  const char like = FigureLike(letter);
  if (like == 0 && LetterTopConfidence(&letter) > kClear) return 0;
  if (const Guess* guess = FindOfClass(letter, kDigit)) return guess->text[0];
  return like == 0 && LetterFindGuess(letter, "I") != nullptr ? '1' : like;
}

// An o beside 12 is lower than a 0 unless the figures are old-style ones, and no 1 has a dot.
bool StandsAsFigure(const Letter& letter, char figure, int figure_height) {
  constexpr std::string_view kLowFigures = "012";
  if (letter.Text() == "i" && letter.piece_count > 1) return false;
  return 8 * letter.box.Height() >= 7 * figure_height ||
         (FiguresAreOldStyle() && kLowFigures.find(figure) != kLowFigures.npos);
}

// "ios." is 10s.: at its beginning, an i without a dot is an old-style 1.
bool IsUndottedOne(const Letter* before, const Letter& letter) {
  return before == nullptr && FiguresAreOldStyle() && letter.Text() == "i" &&
         letter.piece_count == 1 && LetterFindGuess(letter, "1") != nullptr;
}

struct Figures {
  std::string text = {};
  bool are_clear = false;  // by their own ink
};

// None for what can't stand in a number. Beside digits, whose height is 0 where there are none,
// more may be old-style ones.
Figures FiguresIn(const Letter* before, const Letter& letter, int figure_height) {
  if (FirstReadingIs(&letter, kDigit)) return {std::string(letter.Text()), true};
  if (IsSmallZero(before, letter)) return {"0", true};
  if (IsUndottedOne(before, letter)) return {"1", true};
  if (std::string ones = OldStyleOnesIn(letter, figure_height > 0); !ones.empty()) {
    return {ones, true};
  }
  const char figure = FigureMeantBy(letter);
  if (figure == 0 || !StandsAsFigure(letter, figure, figure_height)) return {};
  return {{figure}};
}

// --- What a number is ---

bool IsSpeck(const Letter& letter) {
  return letter.FirstCode() == kRejectedCode;
}

// "B12", "12S"
bool MayBeOfCode(const Letter& letter) {
  constexpr std::string_view kLetters = "SBOZ";
  return letter.Text().size() == 1 && kLetters.find(letter.Text()) != kLetters.npos;
}

// An old-style zero that reads as an o counts as high as the 6 beside it, too.
int FigureHeightOf(const Letter& letter) {
  const bool is_low = FiguresAreOldStyle() && FirstReadingIs(&letter, kLetterClass);
  return is_low ? letter.box.Height() * 7 / 5 : FigureHeight(letter);
}

// "35p", "12s", "10d", and the years of "the 1960s". A 5 is as high as the figures before it.
// Whether a stroke counts litres or is a 1, only the page tells, but no litre has a half behind it.
bool IsUnit(const Letter* before, const Letter& letter) {
  if (FirstReadingIs(letter.next, kLetterOrDigit)) return false;
  if (letter.next != nullptr && IsFractionSign(letter.next->FirstCode())) return false;
  return letter.Text() == "p" || letter.Text() == "l" || letter.Text() == "d" ||
         (letter.Text() == "s" && before != nullptr && FigureLike(*before) != 0 &&
          8 * letter.box.Height() < 7 * FigureHeightOf(*before));
}

// "11th"
bool BeginsEndingOfOrdinal(const Letter& letter) {
  return letter.Text() == "t" && letter.next != nullptr && letter.next->Text() == "h" &&
         !FirstReadingIs(letter.next->next, kLetterOrDigit);
}

// The letters from the first figure to the last one, without the marks and the unit around them.
struct Range {
  Letter* first = nullptr;
  const Letter* end = nullptr;
};

Range WithoutMarks(const WordChunk& word) {
  Range range;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    const bool is_ring = letter->Text() == CodeText(kDegreeSign);
    if (!FirstReadingIs(letter, kLetterOrDigit) && letter->Text() != "|" && !is_ring) continue;
    if (BeginsEndingOfOrdinal(*letter)) break;
    if (range.first == nullptr) range.first = letter;
    if (!IsUnit(before, *letter)) range.end = letter->next;
  }
  return range;
}

// 0 without digits.
int HeightOfDigits(const Range& range) {
  if (range.first == nullptr) return 0;
  const bool begins_with_one = IsUndottedOne(nullptr, *range.first) ||
                               !OldStyleOnesIn(*range.first, false).empty();  // "no" is 110
  int height = begins_with_one ? FigureHeightOf(*range.first) : 0;
  for (const Letter* letter = range.first; letter != range.end; letter = letter->next) {
    if (FirstReadingIs(letter, kDigit)) height = std::max(height, FigureHeight(*letter));
  }
  return height;
}

constexpr int kAnyHeight = 1;  // of figures that none among them tells

// Old-style ones and zeros look like letters, but no word of these has a sign of money before it:
// "£Ioo".
bool IsRoundSum(const WordChunk& word, const Range& range) {
  const Letter* before = word.letters;
  while (before != range.first && before->next != range.first) before = before->next;
  if (before == range.first || !IsMoneySign(*before)) return false;
  size_t figures = 0;
  for (const Letter* letter = range.first; letter != range.end; letter = letter->next) {
    if (IsMarkWithinNumbers(*letter)) continue;
    const std::string text = FiguresIn(nullptr, *letter, kAnyHeight).text;
    if (text.empty() || text.find_first_not_of("01") != text.npos) return false;
    figures += text.size();
  }
  return figures > 1;
}

// Most of its figures are clear ones; fewer will do where marks part it like an amount or a date.
bool IsNumber(const Range& range, int figure_height) {
  size_t clear = 0, others = 0, marks = 0, behind_mark = 0;
  bool has_mark = false;
  const Letter* last = nullptr;
  for (const Letter* letter = range.first; letter != range.end; letter = letter->next) {
    if (IsSpeck(*letter)) continue;
    if (IsMarkWithinNumbers(*letter)) {
      has_mark = letter->Text() != "-";  // "1851-B" has two parts
      behind_mark = 0;
      ++marks;
    } else {
      const Figures figures = FiguresIn(last, *letter, figure_height);
      if (figures.text.empty()) return false;
      (figures.are_clear ? clear : others) += figures.text.size();
      behind_mark += figures.text.size();
    }
    last = letter;
  }
  if (range.end != nullptr && IsFractionSign(range.end->FirstCode())) return true;
  if (clear == 0 || (others > 0 && figure_height == 0) || MayBeOfCode(*range.first)) return false;
  const std::string_view unit = range.end != nullptr ? range.end->Text() : std::string_view();
  const bool has_unit = unit == "p" || unit == "d" || unit == "s" || unit == "t";  // of "10th"
  if (clear + others == 1 && IsUndottedOne(nullptr, *range.first)) return false;   // "is"
  const bool begins_with_zero = FiguresIn(nullptr, *range.first, figure_height).text[0] == '0';
  if (has_unit && unit != "p" && begins_with_zero) return false;  // "o1d"
  if (unit != "p" && !has_mark && MayBeOfCode(*last)) return false;
  const bool has_cents = has_mark && behind_mark == 2;
  const bool is_date = marks == 2 && clear >= 2;
  return has_cents || is_date || (clear >= others && (clear >= 2 || has_unit));
}

// Between figures: "12.50", "1,200", "10:30".
bool HasPoint(const WordChunk& word) {
  constexpr std::string_view kPoints = ".,:";
  const Letter* before = nullptr;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const bool is_point =
        letter->Text().size() == 1 && kPoints.find(letter->Text()) != kPoints.npos;
    if (is_point && FirstReadingIs(before, kDigit) && FirstReadingIs(letter->next, kDigit)) {
      return true;
    }
    before = letter;
  }
  return false;
}

// --- Dates ---

// A stroke may as well be a 1: "215/60" is a size.
bool MayBeSlashOfDate(const Letter& letter) {
  constexpr std::string_view kLikeSlash = "/Jjz!(){}[]";
  const std::string_view text = letter.Text();
  if (FirstReadingIs(&letter, kDigit) || ReadsAsStroke(&letter)) return false;
  return (text.size() == 1 && kLikeSlash.find(text) != text.npos) ||
         LetterFindGuess(letter, "/") != nullptr;
}

// The slashes of a word that is a date if it has one behind a day or month of so many figures each.
struct DateSlashes {
  Letter* first = nullptr;
  Letter* second = nullptr;
};
DateSlashes SlashesBehind(Letter* letter, size_t first_figures, size_t second_figures) {
  const auto pass_figures = [&letter](size_t count) {
    for (; count > 0 && FirstReadingIs(letter, kDigit) && letter->Text().size() == 1; --count) {
      letter = letter->next;
    }
    return count == 0 && letter != nullptr;
  };
  DateSlashes slashes;
  if (!pass_figures(first_figures) || !MayBeSlashOfDate(*letter)) return {};
  slashes.first = std::exchange(letter, letter->next);
  if (!pass_figures(second_figures) || !MayBeSlashOfDate(*letter)) return {};
  slashes.second = std::exchange(letter, letter->next);
  constexpr size_t kShortYear = 2, kYear = 4;
  size_t figures = 0;
  for (; FirstReadingIs(letter, kDigit); letter = letter->next) figures += letter->Text().size();
  return letter == nullptr && (figures == kShortYear || figures == kYear) ? slashes : DateSlashes();
}

// --- Rules ---

// A frame around a table is higher than a figure, or only a piece of it is left above or below the
// number. The number of a note begins within the rows of the figures before it.
bool IsRuleBeside(const Letter* figure, const Letter& letter) {
  if (!FirstReadingIs(figure, kDigit) || !ReadsAsStroke(&letter)) return false;
  const Rect &rows = figure->box, &box = letter.box;
  const int margin = rows.Height() / 4;
  return 2 * box.Height() > 3 * rows.Height() || box.bottom < rows.top + margin ||
         box.top > rows.bottom - margin;
}

// What is left of the lines under a sum may be several strokes.
void DropStrokesBelowNumber(WordChunk& word) {
  const Letter* figure = nullptr;
  for (Letter *letter = word.letters, *next; letter != nullptr; letter = next) {
    next = letter->next;
    if (figure != nullptr && ReadsAsStroke(letter) && letter->box.top > figure->box.bottom) {
      WordRemoveLetter(word, letter);
    } else if (FirstReadingIs(letter, kDigit)) {
      figure = letter;
    }
  }
}

// The 1 of a price is much higher than its raised pence, too, but begins where they do.
bool IsBeforePence(const Letter& stroke) {
  const Letter *const first = stroke.next, *const last = first->next;
  return last != nullptr && last->next == nullptr && IsRaisedBeside(first->box, stroke.box) &&
         IsRaisedBeside(last->box, stroke.box);
}

}  // namespace

void ReadSlashesOfDate(WordChunk& word) {
  const auto may_read_slash = [](const Letter& letter) {
    return letter.Text() == "z" || LetterFindGuess(letter, "/") != nullptr;
  };
  for (const size_t first : {2, 1}) {
    for (const size_t second : {2, 1}) {
      const DateSlashes slashes = SlashesBehind(word.letters, first, second);
      if (slashes.first == nullptr) continue;
      const bool is_clear = slashes.first->Text() == "/" || slashes.second->Text() == "/";
      if (!is_clear && !(may_read_slash(*slashes.first) && may_read_slash(*slashes.second))) {
        continue;
      }
      for (Letter* slash : {slashes.first, slashes.second}) {
        if (slash->Text() != "/") LetterReadAs(*slash, "/", kFromVerification);
      }
      return;
    }
  }
}

void DropRulesBesideNumber(WordChunk& word) {
  DropStrokesBelowNumber(word);
  Letter* const first = word.letters;
  Letter* last = first;
  const Letter* before = nullptr;
  for (; last != nullptr && last->next != nullptr; last = last->next) before = last;
  if (before == nullptr) return;
  // "[5|" will end in a bracket.
  const bool is_before = IsRuleBeside(first->next, *first) && !IsBeforePence(*first),
             is_behind = IsRuleBeside(before, *last) && first->Text() != "[";
  if (is_before == is_behind) return;  // "|5|"
  WordRemoveLetter(word, is_before ? first : last);
}

void ReadNumbers(WordChunk& word) {
  const Range range = WithoutMarks(word);
  if (range.first == nullptr) return;
  const bool is_sum = IsRoundSum(word, range);
  const int figure_height = is_sum ? kAnyHeight : HeightOfDigits(range);
  if (!is_sum && !IsNumber(range, figure_height)) return;
  const Letter* before = nullptr;
  for (Letter* letter = range.first; letter != range.end; letter = letter->next) {
    if (IsSpeck(*letter)) continue;
    if (!IsMarkWithinNumbers(*letter) && !FirstReadingIs(letter, kDigit)) {
      LetterReadAs(*letter, FiguresIn(before, *letter, figure_height).text, kFromVerification);
    }
    before = letter;
  }
}

void ReadFiguresAsShown(WordChunk& word) {
  const bool is_amount = HasPoint(word);
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* const shown = FigureOrCapitalShownInstead(*letter);
    if (shown == nullptr || (is_amount && !CharClassTest(shown->FirstCode(), kDigit))) continue;
    // The lexicons have judged the word by the form that both share.
    std::swap(shown->text, letter->guesses->text);
  }
}

void PreferOnesToBrackets(WordChunk& word) {
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    const auto is_alongside = [letter](const Letter* figure) {
      return FirstReadingIs(figure, kDigit) &&
             StandAlike(figure->box, letter->box, figure->box.Height() / 12);
    };
    if (letter->Text() == "]" && (is_alongside(before) || is_alongside(letter->next))) {
      ReadAs(*letter, '1');
    }
  }
}

}  // namespace dorvane
