// What the rest of the page says of a word: where "F8240" and "K8686" stand above "T919O", that
// ends with a figure, too. Between numbers an I is a 1, and so it is in "Hall I" beside a "Hall 2",
// and in "I September 2021". In "0.5 I" it's an l. "ios. od." are 10s. 0d., "IKG" is 1KG, and
// "SY8 IDA" is a postcode.
#ifndef DORVANE_ENGINE_WORDS_PAGE_EXPECTED_KINDS_H_
#define DORVANE_ENGINE_WORDS_PAGE_EXPECTED_KINDS_H_

#include <cstddef>
#include <string>
#include <string_view>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

class ExpectedKinds {
 public:
  // The words must be sorted. What they read may change later.
  explicit ExpectedKinds(const EngineVector<PageWord>& words);

  // One for each character of a word: 0 for a figure, A for a capital, l for litres, and a blank
  // where nothing is expected.
  std::string Of(size_t word) const;

 private:
  EngineVector<std::string_view> PeersByWordBefore(size_t word) const;

  const EngineVector<PageWord>& words_;
  EngineVector<size_t> by_word_before_;  // all words, sorted by the one before them
  EngineVector<size_t> places_;          // where each of them stands there
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_EXPECTED_KINDS_H_
