#include "engine/words/page/page_comparisons.h"

#include <algorithm>

#include "engine/words/page/halved_letters.h"
#include "engine/words/page/look_alike_judge.h"
#include "engine/words/page/money_signs.h"
#include "engine/words/page/page_digits.h"
#include "engine/words/page/page_letters.h"
#include "engine/words/page/returning_words.h"

namespace dorvane {

const PageWords& ComparePageCharacters() {
  PageWords& page = NotedWords();
  std::ranges::stable_sort(page.words, {}, &PageWord::Order);
  SettleMoneySigns(page);
  SettlePageDigits(page);
  SettlePageLetters(page);
  JudgeLookAlikes(page);
  MendReturningWords(page);
  JoinHalvedLetters(page);
  return page;
}

}  // namespace dorvane
