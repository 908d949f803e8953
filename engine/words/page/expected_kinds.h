// What the rest of the page says of a word: where "F8240" and "K8686" stand above "T919O", that
// ends with a figure, too. Between numbers an I is a 1, and in "0.5 I" it's an l. "ios. od." are
// 10s. 0d., "IKG" is 1KG, and "SY8 IDA" is a postcode.
#ifndef DORVANE_ENGINE_WORDS_PAGE_EXPECTED_KINDS_H_
#define DORVANE_ENGINE_WORDS_PAGE_EXPECTED_KINDS_H_

#include <cstddef>
#include <string>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

// One for each character of a word: 0 for a figure, A for a capital, l for litres, and a blank
// where nothing is expected. The words must be sorted.
std::string ExpectedKindsOf(const EngineVector<PageWord>& words, size_t word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_EXPECTED_KINDS_H_
