#include "engine/words/settle/line_marks.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/font_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/runtime/status.h"
#include "engine/words/building/underlines.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/words/settle/quote_marks.h"
#include "engine/words/settle/yeru.h"
#include "engine/words/verify/line_end_hyphen.h"

namespace dorvane {
namespace {

// --- Signs that fell into a small character above, a stroke and one below ---

bool LooksLikeRing(const Letter& letter) {
  const Guess* guess = letter.guesses;
  if (guess == nullptr || !guess->IsSingleChar()) return false;
  const int code = guess->FirstCode();
  switch (StatusGet(StatusWord::kCodePage)) {
    case kCyrillicCodePage:
      if (code == 0xCE || code == 0xEE) return true;
      break;
    case kGreekCodePage:
      if (code == 0xCF || code == 0xEF || code == 0xF3) return true;
      break;
    default:
      break;
  }
  return code == '0' || code == 'O' || code == 'a' || code == 'o' || code == kDegreeSign ||
         CharIsOrdinal(code);
}

bool IsUnread(const Letter& letter) {
  return letter.guesses == nullptr || letter.guesses->FirstCode() == kRejectedCode;
}

int Overlap(const Letter& left, const Letter& right) {
  return std::min(left.box.right, right.box.right) - std::max(left.box.left, right.box.left);
}

// `small` is what a letter of the line is higher than.
bool StandsAtFoot(const Letter& stroke, const Letter& last, int small) {
  return last.box.Height() < small && last.box.top > stroke.box.top &&
         last.box.bottom - stroke.box.bottom < 3 && Overlap(stroke, last) >= 2;
}
bool StandsAtHead(const Letter& first, const Letter& stroke, int small) {
  return first.box.Height() < small && first.box.bottom < stroke.box.bottom &&
         stroke.box.top - first.box.top < 3 && Overlap(first, stroke) >= 2;
}

bool AreRings(const Letter& first, const Letter& last) {
  const bool first_is_ring = LooksLikeRing(first);
  const bool last_is_ring = LooksLikeRing(last);
  return (first_is_ring && (last_is_ring || IsUnread(last))) || (last_is_ring && IsUnread(first)) ||
         first.Text() == CodeText(kDegreeSign);
}

// In some fonts the rings of a percent sign don't reach over its stroke.
bool ArePercentRings(const Letter& first, const Letter& last) {
  return LooksLikeRing(first) && LooksLikeRing(last) && first.box.bottom < last.box.MiddleY();
}

// Empty when the figures are those of no such sign, or the code page lacks it. No page has one for
// eighths.
std::string FractionOf(const Letter& first, const Letter& last) {
  constexpr std::string_view kEighths = "1357";
  const std::string_view above = first.Text(), below = last.Text();
  if (below == "8" && above.size() == 1 && kEighths.find(above) != kEighths.npos) {
    return std::string(above) + "/8";
  }
  const int code = below == "2"   ? kHalf
                   : below != "4" ? 0
                   : above == "3" ? kThreeQuarters
                                  : kQuarter;
  if (code == 0 || !CharClassTest(code, kAfterDigit)) return {};
  return std::string(1, static_cast<char>(code));
}

// As in "1/2/1973", whose figures may be as low as those of a fraction.
bool IsOfDate(const Letter* before, const Letter& last) {
  const auto is_slash = [](const Letter* letter) {
    return letter != nullptr && letter->Text().starts_with('/');
  };
  return is_slash(before) || is_slash(last.next);
}

// The sign that begins with this letter, and its last part.
struct BrokenSign {
  std::string text = {};
  Letter* last = nullptr;
};
BrokenSign FindBrokenSign(Letter& first, int small) {
  Letter* second = first.next;
  if (second == nullptr) return {};
  Letter* third = second->next;
  if (third != nullptr && second->Text().starts_with('/')) {
    if (ArePercentRings(first, *third)) return {"%", third};
    if (StandsAtHead(first, *second, small) && StandsAtFoot(*second, *third, small)) {
      return {AreRings(first, *third) ? "%" : FractionOf(first, *third), third};
    }
  }
  // A figure that touches the stroke makes a V with it, or nothing.
  const bool is_joined = IsUnread(first) || first.Text() == "V" || first.Text() == "v";
  if (!is_joined || !StandsAtFoot(first, *second, small)) return {};
  return {FractionOf(first, *second), second};
}

void JoinBrokenSigns(WordChunk& word, const TextLineRec& line) {
  constexpr int kConfidence = 500;
  const int height = line.references.is_known ? line.references.bottom - line.references.top + 1
                                              : line.box.Height();
  const Letter* before = nullptr;
  for (Letter* first = word.letters; first != nullptr; before = first, first = first->next) {
    const BrokenSign sign = FindBrokenSign(*first, height / 4 + height / 2);
    if (sign.text.empty() || !CharIsKnown(static_cast<uint8_t>(sign.text[0]))) continue;
    if (sign.text != "%" && IsOfDate(before, *sign.last)) continue;
    first = WordMergeLetters(word, first, sign.last);
    GuessInsert(*first, sign.text, nullptr, kConfidence, 0);
    if (sign.text.size() == 1) RecognizeLetter(word, *first, kFirstRun, true);
  }
}

// "1⅛" is no "11/8".
void PartFractions(WordChunk& word) {
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    const std::string text(letter->Text());
    const bool is_fraction = text.size() == 3 && text[1] == '/';
    const bool is_behind_figure = FirstReadingIs(before, kDigit) || ReadsAsStroke(before);
    if (is_fraction && is_behind_figure) ReadAs(*letter, '-' + text);
  }
}

// --- Dashes ---

bool IsTyped(const WordChunk& word) {
  const FontRecord* font = word.font_id != 0 ? FontRecordGet(word.font_id) : nullptr;
  return font != nullptr && font->pitch.FirstLeads();
}

// The least width of a long dash. A typewriter's hyphen is about as wide as its letters, and others
// than long ones join words, numbers and options, too.
struct LongDash {
  explicit LongDash(const TextLineRec& line) {
    const WordChunk* word = line.first_word;
    while (word != nullptr && !IsTyped(*word)) word = word->next;
    const int width = line.spacing.letter_width;
    by_itself = word != nullptr ? width + width / 4 : width;
    const int of_type = std::min(line.references.x_height * 4 / 3, 2 * width);  // or of narrow type
    in_word = std::max(by_itself, of_type);
  }
  int Width(const WordChunk& word) const {
    return word.letters != nullptr && word.letters->next == nullptr ? by_itself : in_word;
  }

  int by_itself;
  int in_word;
};

// Letters are read whatever their size is, so a hyphen may have come as a dash.
void ShortenDash(Letter& letter, int long_width) {
  const bool is_dash = letter.Text().size() == 1 && CharIsLongDash(letter.FirstCode());
  if (is_dash && letter.box.Width() < long_width) GuessChangeText(*letter.guesses, "-");
}

// Two hyphens are of one length. The parts of a worn dash are not.
bool ArePartsOfDash(const Letter& left, const Letter& right, int long_width) {
  const int gap = right.box.left - left.box.right - 1;
  const int width = left.box.Width(), other = right.box.Width();
  return gap <= 0 ||
         (6 * gap <= long_width && 4 * std::abs(width - other) > std::max(width, other));
}

// Wide hyphens are long dashes, and so are several that touch each other.
void JoinDashes(WordChunk& word, int long_width) {
  Letter* dash = nullptr;
  Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = before->next) {
    ShortenDash(*letter, long_width);
    const std::string_view text = letter->Text();
    if (text == "-") {
      if (letter->box.Width() >= long_width) GuessChangeText(*letter->guesses, CodeText(kEmDash));
      if (dash == nullptr) {
        dash = letter;
      } else if (ArePartsOfDash(*dash, *letter, long_width) &&
                 GuessChangeText(*dash->guesses, CodeText(kEmDash))) {
        dash->box.right = letter->box.right;
        before->next = letter->next;
        LetterFree(letter);
        continue;
      }
    } else if (text == "--") {
      GuessChangeText(*letter->guesses, CodeText(kEmDash));
    } else if (text.starts_with('-')) {
      dash = nullptr;
    }
    before = letter;
  }
}

// Words made of marks alone are printed like the word behind them.
void SettleMarkWords(TextLineRec& line) {
  WordChunk* first = line.first_word;
  while (first != nullptr && (first->flags & kSpecialOrJoined) == 0) first = first->next;
  WordChunk* end = first;
  for (; end != nullptr && (end->flags & kSpecialOrJoined) != 0; end = end->next) {
    for (const Letter* letter = end->letters; letter != nullptr; letter = letter->next) {
      if (TextHasClass(letter->Text(), kLetterOrDigit)) return;
    }
  }
  for (WordChunk* word = first; word != end; word = word->next) {
    word->flags &= ~kSpecialOrJoined;
    word->font_id = end != nullptr ? end->font_id : 0;
  }
}

}  // namespace

void DashPercentPass(TextLineRec& line) {
  const int width = line.spacing.letter_width;
  const LongDash long_dash(line);
  // Worn letters fall into narrow pieces.
  const int join_gap = std::max(width / 4 + width / 2, line.references.x_height / 2);
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    if (IsHostsWord(*word)) continue;
    JoinBrokenSigns(*word, line);
    PartFractions(*word);
    JoinYeru(*word);
    QuoteMarksFix(*word, join_gap);
    JoinDashes(*word, long_dash.Width(*word));
  }
  SoftHyphenMark(line);
  LineUnderlines(line);
  SettleMarkWords(line);
}

}  // namespace dorvane
