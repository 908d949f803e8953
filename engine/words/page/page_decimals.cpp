/*
 * Gathers the marks between a digit and just two figures as each word is noted, and once all are
 * in, reports low commas as points; both steps share g_decimals, which must be reset between
 * pages.
 */
#include "engine/words/page/page_decimals.h"

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Marks with two figures behind them.
struct PageDecimals {
  EngineVector<int32_t> points;  // their heights
  EngineVector<Rect> commas;
};
constinit PageDecimals g_decimals;

bool HasTwoFiguresBehind(const Letter& mark) {
  const Letter* first = mark.next;
  // A third letter or figure rules the mark out: "12,50" counts, "1,234" doesn't.
  return FirstReadingIs(first, kDigit) && FirstReadingIs(first->next, kDigit) &&
         !FirstReadingIs(first->next->next, kLetterOrDigit);
}

}  // namespace

void NotePageDecimals(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Letter* mark = letter->next;
    if (mark == nullptr || !FirstReadingIs(letter, kDigit) || !HasTwoFiguresBehind(*mark)) continue;
    if (mark->Text() == ".") g_decimals.points.push_back(mark->box.Height());
    if (mark->Text() == ",") g_decimals.commas.push_back(mark->box);
  }
}

EngineVector<SettledCharacter> SettlePageDecimals() {
  constexpr size_t kFewestPoints = 5, kPointsForAComma = 4;
  EngineVector<SettledCharacter> settled;
  const size_t points = g_decimals.points.size();
  // One comma needs five points, two need eight. Commas that are more frequent may be how the page
  // writes its sums.
  if (points < kFewestPoints || points < kPointsForAComma * g_decimals.commas.size())
    return settled;
  const int32_t height = Median(g_decimals.points);
  for (const Rect& comma : g_decimals.commas) {
    // Up to one and a half times the median: with points 6 high, a comma of 9 passes and one of 10
    // doesn't.
    if (2 * comma.Height() <= 3 * height) settled.push_back({comma, ',', '.'});
  }
  return settled;
}

void PageDecimalsReset() {
  g_decimals = {};
}

}  // namespace dorvane
