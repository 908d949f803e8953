/*
 * Keeps the sets of languages under their ids, a list of the languages that occur in them and two
 * flags of the host. CreateLanguageSet fills both lists, and the lookups read them until
 * UnloadLanguageSets empties them. LanguagesInit makes the default set; LanguagesShutdown frees
 * the sets along with the lexicon sets and the charset table.
 */
#include "engine/classify/languages.h"

#include <algorithm>

#include "engine/classify/charset_table.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

constexpr int kLastSingleLanguage = 255;

struct LanguageSet {
  int id;
  EngineVector<int> languages;
};

struct LanguageState {
  bool language_124 = false;
  bool vietnamese = false;
  EngineVector<LanguageSet> language_sets;
  EngineVector<int> registered;
  int last_set = kLastSingleLanguage;
};

constinit LanguageState g_languages;

LanguageSet* FindLanguageSet(int id) {
  for (LanguageSet& set : g_languages.language_sets) {
    if (set.id == id) return &set;
  }
  return nullptr;
}

}  // namespace

void SetHostLanguages(bool language_124, bool vietnamese) {
  g_languages.language_124 = language_124;
  g_languages.vietnamese = vietnamese;
}
bool Language124Enabled() {
  return g_languages.language_124;
}
bool VietnameseEnabled() {
  return g_languages.vietnamese;
}

int CreateLanguageSet(std::span<const int> languages) {
  const bool is_single = languages.size() == 1;
  // Asking again for a single language gives the set that exists; several languages get a new set
  // each time, even if the same ones were asked for before.
  if (is_single && FindLanguageSet(languages[0]) != nullptr) return languages[0];
  auto& registered = g_languages.registered;
  for (const int language : languages) {
    if (std::find(registered.begin(), registered.end(), language) == registered.end()) {
      registered.push_back(language);
    }
  }
  // {3} gets id 3, while the first set of several languages gets 255 + 1 = 256 and the next one
  // 257.
  const int id = is_single ? languages[0] : g_languages.last_set + 1;
  g_languages.language_sets.push_back({id, {languages.begin(), languages.end()}});
  if (!is_single) g_languages.last_set = id;
  return id;
}

void UnloadLanguageSets() {
  VectorFree(g_languages.language_sets);
  VectorFree(g_languages.registered);
  // Numbering starts at 256 again, so ids from before must not be used any more. The host's flags
  // stay.
  g_languages.last_set = kLastSingleLanguage;
}

std::span<const int> RegisteredLanguages() {
  return g_languages.registered;
}

std::span<const int> LanguageSetLanguages(int set) {
  const LanguageSet* found = FindLanguageSet(set);
  return found != nullptr ? std::span<const int>(found->languages) : std::span<const int>();
}

void LanguagesInit() {
  // Zones without a set of their own are read with set 1: the default characters.
  const int default_language[] = {0};
  const LexiconSetEntry item{LexiconItem::kLanguageSet, CreateLanguageSet(default_language)};
  CreateLexiconSet({&item, 1}, 1);
}

void LanguagesShutdown() {
  UnloadLanguageSets();
  LexiconSetsFree();
  CharsetTableFree();
}

}  // namespace dorvane
