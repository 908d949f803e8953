#include "engine/words/page/page_comparisons.h"

#include <algorithm>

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

const PageWords& ComparePageCharacters() {
  PageWords& page = NotedWords();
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
  return page;
}

}  // namespace dorvane
