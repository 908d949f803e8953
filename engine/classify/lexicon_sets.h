// What a zone is read with: its languages, its lexicons and the characters that may occur.
//
// A zone names one lexicon set by its number. Set 1 is there from the start, with the default
// characters, for zones that name none.
#ifndef DORVANE_ENGINE_CLASSIFY_LEXICON_SETS_H_
#define DORVANE_ENGINE_CLASSIFY_LEXICON_SETS_H_

#include <span>
#include <string_view>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

enum class LexiconItem : int { kUnused = 1, kCharFilter = 2, kLexicon = 3, kLanguageSet = 4 };

struct LexiconSetEntry {
  LexiconItem kind;
  int id;

  friend bool operator==(const LexiconSetEntry&, const LexiconSetEntry&) = default;
};

// The last language set counts. kNoSuchProperty for another kind, and nothing is made then.
int CreateLexiconSet(std::span<const LexiconSetEntry> items, int flag);
void DeleteLexiconSet(int id);
EngineVector<LexiconSetEntry> LexiconSetGetItems(int id);
std::span<const int> LexiconSetLexicons(int id);
int LexiconSetLanguageSet(int id);              // 0 without one
std::string_view LexiconSetCharFilter(int id);  // empty: all characters
int LexiconSetFlag(int id);

int CreateCharFilter(std::string_view characters);  // at most 257; returns its id
int DeleteCharFilter(int id);

void LexiconSetsFree();  // with the filters

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LEXICON_SETS_H_
