// How high the capitals and the small letters of the page's types are, told by those of which only
// one is that high: a B and a b.
//
// In most faces without serifs an I and an l are the same bar, but small letters reach above
// capitals there.
#ifndef DORVANE_ENGINE_WORDS_PAGE_TYPE_HEIGHTS_H_
#define DORVANE_ENGINE_WORDS_PAGE_TYPE_HEIGHTS_H_

#include <array>
#include <cstdint>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

class TypeHeights {
 public:
  explicit TypeHeights(const EngineVector<PageWord>& words);

  // Lines without small letters take their capitals for such. Others of the page tell how high
  // small letters are beside these.
  int32_t XHeightOf(const PageWord& word) const;

  // Whether it's as low as an x, and lower than any capital: these nearly reach as high as a b.
  bool IsLow(int32_t height, const PageWord& word) const;

  // How much likelier a height is that of a small letter than of a capital; 0 where the page
  // doesn't tell.
  float LeadOfSmall(int32_t height, const PageWord& word) const;

 private:
  struct Heights {
    void Add(float height) {
      ++count;
      sum += height;
      squares += height * height;
    }
    float Mean() const { return sum / count; }
    float Variance() const;

    float count = 0, sum = 0, squares = 0;
  };
  struct Type {
    Heights capitals, small;
  };

  std::array<EngineVector<Type>, 2> types_;  // typed or not, by the height of an x
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_TYPE_HEIGHTS_H_
