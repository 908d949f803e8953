// Words in their exact spelling, for those that a lexicon accepts in no other: "McAdam". They come
// with the lexicons.
#ifndef DORVANE_ENGINE_CLASSIFY_WORD_LIST_H_
#define DORVANE_ENGINE_CLASSIFY_WORD_LIST_H_

#include <string_view>

namespace dorvane {

class EngineStream;

// Adds a list to the words that are there: 0, or kBadDataFile and nothing added.
int WordListLoad(EngineStream& stream);
bool WordListHas(std::string_view word);
void WordListFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_WORD_LIST_H_
