// How much a character that looks like others is one of them, told by its shape alone: a zero is
// narrower than an O, and a 1 has a flag. That counts in codes, and on pages whose words and
// numbers prove no such character.
#ifndef DORVANE_ENGINE_WORDS_PAGE_SHAPE_PRICES_H_
#define DORVANE_ENGINE_WORDS_PAGE_SHAPE_PRICES_H_

#include <cstddef>
#include <string_view>

#include "engine/words/page/page_words.h"
#include "engine/words/page/proven_forms.h"

namespace dorvane {

// Whether the page's zeros have a dot or a bar within, so that a plain ring is an O. Some may have
// lost it in worn print.
struct MarkedZeros {
  bool are_most = false, are_all = false;
};
MarkedZeros MarkedZerosOf(const EngineVector<PageWord>& words);

// Of these forms, each of the character's family. All are free without ink.
FormPrices PricesOfShape(const PageWord& word, size_t place, std::string_view forms,
                         bool has_marked_zeros);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_SHAPE_PRICES_H_
