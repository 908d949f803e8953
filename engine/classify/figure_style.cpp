#include "engine/classify/figure_style.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"

namespace dorvane {
namespace {

struct FigureVotes {
  int old_style = 0;
  int lining = 0;
};
FigureVotes g_votes;

int DigitOf(const Letter& letter) {
  constexpr int kReadable = 400, kNone = -1;
  const Guess* guess = letter.guesses;
  const bool is_digit = guess != nullptr && guess->IsSingleChar() &&
                        guess->confidence >= kReadable && CharClassTest(guess->FirstCode(), kDigit);
  return is_digit ? guess->FirstCode() : kNone;
}

// Two neighbours whose old-style forms end at different lines can't be mistaken.
void Vote(const Letter& left, const Letter& right) {
  const int digit = DigitOf(left), next = DigitOf(right);
  if (digit < 0 || next < 0) return;
  const auto stands = [](int code, int line) {
    return (OldStyleExtent(code) & (kTopMask | kBottomMask) & line) != 0 ? 1 : 0;
  };
  const int lower = stands(digit, kBottomAtDescender) - stands(next, kBottomAtDescender);
  const int higher = stands(digit, kTopAtCapitalLine) - stands(next, kTopAtCapitalLine);
  if (lower == 0 && higher == 0) return;
  const int height = std::min(left.box.Height(), right.box.Height());
  const int steps =
      lower * (left.box.bottom - right.box.bottom) + higher * (right.box.top - left.box.top);
  const int lines = (lower != 0) + (higher != 0);
  if (6 * steps >= lines * height) ++g_votes.old_style;
  if (10 * steps <= lines * height) ++g_votes.lining;
}

}  // namespace

void NoteFigureStyle(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->next != nullptr) Vote(*letter, *letter->next);
  }
}

bool FiguresAreOldStyle() {
  return g_votes.old_style > g_votes.lining;
}

int OldStyleExtent(int digit) {
  switch (digit) {
    case '0':
    case '1':
    case '2':
      return kTopAtXLine | kBottomAtBaseline;
    case '6':
    case '8':
      return kTopAtCapitalLine | kBottomAtBaseline;
    default:
      return kTopAtXLine | kBottomAtDescender;
  }
}

void FigureStyleReset() {
  g_votes = {};
}

}  // namespace dorvane
