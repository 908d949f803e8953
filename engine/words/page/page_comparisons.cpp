#include "engine/words/page/page_comparisons.h"

#include <algorithm>
#include <iterator>

#include "engine/classify/character_set.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/engine_state.h"
#include "engine/runtime/trace.h"
#include "engine/words/page/halved_letters.h"
#include "engine/words/page/look_alike_judge.h"
#include "engine/words/page/money_signs.h"
#include "engine/words/page/page_alphabet.h"
#include "engine/words/page/page_digits.h"
#include "engine/words/page/page_letters.h"
#include "engine/words/page/returning_words.h"

namespace dorvane {
namespace {

void CompareCharacters(PageWords& page) {
  std::ranges::stable_sort(page.words, {}, &PageWord::Order);
  const auto ask = [&page](auto judge, auto&... alphabet) {
    TraceStep(TraceStepCode::kWorkUnit);
    if (!StateHasAny(EngineState::kCancelRequested)) judge(page, alphabet...);
  };
  ask(SettleMoneySigns);
  ask(SettlePageDigits);
  PageAlphabet alphabet(page);
  ask(SettlePageLetters, alphabet);
  ask(JudgeLookAlikes, alphabet);
  ask(MendReturningWords, alphabet);
  ask(JoinHalvedLetters, alphabet);
}

bool MayHaveAllCharacters(const PageWord& word) {
  SelectZoneLanguage(word.zone, word.box);
  return !HasCharacterFilter();
}

}  // namespace

// Where a zone has few characters, other letters had to become one of them, and prove nothing about
// the rest of the page. So that is compared first, and then helps to tell theirs.
const PageWords& ComparePageCharacters() {
  PageWords& page = NotedWords();
  const auto limited = std::ranges::stable_partition(page.words, MayHaveAllCharacters);
  EngineVector<PageWord> later(std::move_iterator(limited.begin()),
                               std::move_iterator(limited.end()));
  page.words.erase(limited.begin(), limited.end());
  CompareCharacters(page);
  if (later.empty()) return page;
  for (PageWord& word : page.words) word.is_final = true;
  std::ranges::move(later, std::back_inserter(page.words));
  CompareCharacters(page);
  return page;
}

}  // namespace dorvane
