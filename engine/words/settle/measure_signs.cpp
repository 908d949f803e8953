#include "engine/words/settle/measure_signs.h"

#include <algorithm>
#include <string>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/number_characters.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/records/letter_choice.h"

namespace dorvane {
namespace {

constexpr char kFirstNoteSign = '\xB9', kSquareSign = '\xB2', kCubeSign = '\xB3';
constexpr char kPlusMinusSign = '\xB1', kDivisionSign = '\xF7', kMicroSign = '\xB5';

// Greek and Cyrillic pages have a letter in its place.
bool HasDivisionSign() {
  const int page = StatusGet(StatusWord::kCodePage);
  return page != kGreekCodePage && page != kCyrillicCodePage;
}

// What the rows of the letter look like from its top to its foot: '-' for a bar as wide as the
// letter, '.' for a stem or a dot in its middle, ' ' for white, each once for all its rows. Empty
// when there is more to see than these, or the letter is narrow. Rows at the edge of a bar may be
// anything.
std::string BarsAndDots(const Letter& letter) {
  const int width = letter.box.Width();
  if (3 * width < 2 * letter.box.Height()) return "";  // an i
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const int middle = letter.box.left + letter.box.right;
  std::string parts;
  int others = 0;
  for (const InkExtent& row : rows) {
    const int reach = row.HasInk() ? row.last - row.first + 1 : 0;
    char part = ' ';
    if (8 * reach >= 7 * width) {
      part = '-';
    } else if (reach > 0) {
      const bool is_central = 4 * std::abs(row.first + row.last - middle) <= width;
      if (5 * reach > 2 * width || !is_central) {
        if (8 * ++others > static_cast<int>(rows.size())) return "";
        continue;
      }
      part = '.';
    }
    // The serif of an old-style 1 has no arm above it, only uneven ink.
    const bool is_edge = part == '-' && parts == "." && 8 * (&row - rows.data()) < std::ssize(rows);
    if (is_edge) parts.clear();
    if (!parts.ends_with(part)) parts += part;
  }
  return parts;
}

// White beside its stem from the top down to where the bowl of a p is long closed. Further right,
// a µ may have a serif.
bool IsOpenAtTop(const Letter& letter) {
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  const int first = glyph.width * 2 / 5, last = glyph.width / 2;
  for (int y = 0; y < glyph.height / 2; ++y) {
    const uint8_t* row = glyph.Row(y);
    if (std::any_of(row + first, row + last + 1, [](uint8_t pixel) { return pixel != 0; })) {
      return false;
    }
  }
  return true;
}

// "µg" and "µmol" begin with the sign, and have no more letters.
bool MayBeginUnit(const Letter* before, const Letter& letter) {
  constexpr int kMostBehind = 3;
  int letters = 0;
  for (const Letter* next = letter.next; FirstReadingIs(next, kLetterClass); next = next->next) {
    ++letters;
  }
  return !FirstReadingIs(before, kLetterClass) && letters <= kMostBehind;
}

// What has a square or a cube: the letters before its figure, from their beginning.
bool MayHavePower(const std::string& letters) {
  constexpr std::string_view kLengths[] = {"mm", "cm", "dm", "km", "ft", "in", "yd"};
  return letters.size() == 1 || std::ranges::find(kLengths, letters) != std::end(kLengths);
}

// The sign for the raised figure; 0 where the page has none. No power is a 1.
char RaisedSignOf(const Letter& figure, bool is_behind_number) {
  char sign = 0;
  if (figure.Text() == "2") sign = kSquareSign;
  if (figure.Text() == "3") sign = kCubeSign;
  if (is_behind_number && ReadsAsStroke(&figure)) sign = kFirstNoteSign;
  return CharClassTest(static_cast<uint8_t>(sign), kPunctuation) ? sign : 0;
}

// Figures that stand raised side by side; none without a first one.
struct RaisedFigures {
  bool IsSingle() const { return first == last; }
  bool ArePence() const { return first->next == last && last->next == nullptr; }

  Letter* first = nullptr;
  Letter* last = nullptr;
};

// Level with the one before it, however the line leans.
bool IsLevelWith(const Letter& before, const Letter& letter) {
  return (FirstReadingIs(&letter, kDigit) || ReadsAsStroke(&letter)) &&
         StandAlike(letter.box, before.box, before.box.Height() / 4);
}

// Neither a sign of money nor a 1 ever hangs below the line, nor does what ends beside its foot.
bool EndsBesideStandingOne(const WordChunk& word, const Letter& figure) {
  for (const Letter* letter = word.letters; letter != &figure; letter = letter->next) {
    const bool may_hang = (OldStyleExtent(letter->FirstCode()) & kBottomAtDescender) != 0;
    const bool is_standing = IsMoneySign(*letter) || (FirstReadingIs(letter, kDigit) && !may_hang);
    const int lower = figure.box.bottom - letter->box.bottom;
    if (is_standing && 8 * std::abs(lower) <= figure.box.Height()) return true;
  }
  return false;
}

// As the 1 of an old-style "91" seems to be raised. A line says nothing of a price in large type.
bool StandOnLine(const WordChunk& word, const Letter& before, const RaisedFigures& figures) {
  if (EndsBesideStandingOne(word, before)) return false;
  for (const Letter* letter = figures.first; letter != figures.last->next; letter = letter->next) {
    if (!MayStandBesideHanging(before, *letter)) return false;
  }
  if (word.line == nullptr) return false;
  const LineReferences& references = word.line->references;
  const Rect& box = figures.first->box;
  return references.is_known && before.box.Height() < 2 * references.x_height &&
         8 * (references.baseline - box.bottom) <= box.Height() + 8;
}

RaisedFigures RaisedFiguresFrom(const WordChunk& word, const Letter& before, Letter& first) {
  if (!IsRaisedBehind(before, first)) return {};
  RaisedFigures figures{&first, &first};
  while (const Letter* next = figures.last->next) {
    if (!IsLevelWith(*figures.last, *next) && !IsRaisedBehind(before, *next)) break;
    figures.last = figures.last->next;
  }
  return StandOnLine(word, before, figures) ? RaisedFigures() : figures;
}

// The whole page may still tell that an E is the £ of a price, and an O its zero.
bool MayBeOfPrice(const WordChunk& word, const Letter& letter) {
  if (ReadsAsStroke(&letter)) return true;
  if (letter.Text() == "O" && LetterFindGuess(letter, "0") != nullptr) return true;
  if (&letter != word.letters) return false;
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (guess->IsSingleChar() && IsMoneySign(guess->text[0])) return true;
  }
  return false;
}

// Whether nothing but marks that end a number stands between it and its note: "(471.1)3", but not
// the power of "10-5". Codes have none, a raised 0 counts degrees, and what goes on may be a
// fraction.
bool AreBehindNumber(const WordChunk& word, const RaisedFigures& figures, const Letter& last) {
  const auto is_closing = [](const Letter& letter) {
    constexpr std::string_view kClosing = ".,;:)]%";
    return kClosing.find(letter.Text()) != kClosing.npos;
  };
  bool has_ended = false;
  for (const Letter* letter = word.letters; letter != figures.first; letter = letter->next) {
    const bool is_of_code = FirstReadingIs(letter, kLetterClass) &&
                            !(figures.ArePence() && MayBeOfPrice(word, *letter));
    if (has_ended ? !is_closing(*letter) : is_of_code) return false;
    has_ended |= letter == &last;
  }
  for (const Letter* behind = figures.last->next; behind != nullptr; behind = behind->next) {
    if (!is_closing(*behind)) return false;
  }
  return !(figures.IsSingle() && figures.first->Text() == "0");
}

// What is left of the frame around a tag is thinner than any letter of a sentence.
bool IsOfFrame(const WordChunk& word) {
  return 12 * word.box.Width() < word.box.Height();
}

// As prices do, but not the sentences that notes belong to.
bool StandsApart(const WordChunk& word) {
  const int least = word.box.Height();
  const WordChunk *previous = word.previous, *next = word.next;
  return (previous == nullptr || word.box.left - previous->box.right > least ||
          IsOfFrame(*previous)) &&
         (next == nullptr || next->box.left - word.box.right > least || IsOfFrame(*next));
}

// Before pence, as in "£4.99". It may be raised with them, but the full stop before a note isn't.
bool IsPointOfPrice(const WordChunk& word, const Letter& base, const Letter& mark,
                    const RaisedFigures& figures) {
  if (mark.Text() != ".") return false;
  if (3 * (base.box.bottom - mark.box.bottom) >= base.box.Height()) return true;
  return figures.ArePence() && (IsMoneySign(*word.letters) || StandsApart(word));
}

// Before a raised figure, a small ring is no sign of degrees, but the old-style zero of "£1.09".
bool IsZeroOfPence(const Letter& base, const Letter& ring) {
  return ring.Text() == CodeText(kDegreeSign) && FirstReadingIs(ring.next, kDigit) &&
         ring.next->next == nullptr && IsRaisedBehind(base, *ring.next);
}

}  // namespace

void SettleRaisedFigures(WordChunk& word) {
  std::string letters;
  const Letter* base = nullptr;  // the last character of full height
  Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (base != nullptr && IsZeroOfPence(*base, *letter)) ReadAs(*letter, '0');
    const RaisedFigures figures =
        base != nullptr ? RaisedFiguresFrom(word, *base, *letter) : RaisedFigures();
    if (figures.first == nullptr) {
      if (FirstReadingIs(letter, kLetterOrDigit)) base = letter;
      if (!FirstReadingIs(letter, kLetterClass)) letters.clear();
      if (FirstReadingIs(letter, kLetterClass)) letters += letter->Text();
      continue;
    }
    const bool is_behind_number =
        FirstReadingIs(base, kDigit) || (figures.ArePence() && MayBeOfPrice(word, *base));
    const char sign = figures.IsSingle() ? RaisedSignOf(*letter, is_behind_number) : 0;
    const bool is_apart =
        is_behind_number
            ? AreBehindNumber(word, figures, *base)
            : MayHavePower(letters) && !FirstReadingIs(figures.last->next, kLetterOrDigit);
    if (is_apart && sign != 0) {
      ReadAs(*letter, sign);
    } else if (is_apart && is_behind_number && !IsPointOfPrice(word, *base, *before, figures)) {
      before->flags |= kBlankBehind;
    }
    letters.clear();
    letter = figures.last;
  }
}

void SettlePlusMinus(WordChunk& word) {
  if (VietnameseEnabled()) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const std::string parts = BarsAndDots(*letter);
    if (parts == ".-. -" || parts == ".-.-") ReadAs(*letter, kPlusMinusSign);
    if (parts == ". - ." && HasDivisionSign()) ReadAs(*letter, kDivisionSign);
  }
}

void SettleMicro(WordChunk& word) {
  if (VietnameseEnabled()) return;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (letter->Text() == "p" && MayBeginUnit(before, *letter) && IsOpenAtTop(*letter)) {
      ReadAs(*letter, kMicroSign);
    }
  }
}

}  // namespace dorvane
