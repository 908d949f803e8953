#include "engine/classify/languages.h"

#include <algorithm>
#include <optional>

#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr int kLastSingleLanguage = 255;
constexpr size_t kMaxFilterCharacters = 257;

// Records by number, from 1 on. The numbers of deleted records at the end are given out again.
template <typename Record>
class Registry {
 public:
  int Add(Record record) {
    records_.push_back(std::move(record));
    return static_cast<int>(records_.size());
  }
  bool Delete(int id) {
    if (Find(id) == nullptr) return false;
    records_[static_cast<size_t>(id - 1)].reset();
    while (!records_.empty() && !records_.back()) records_.pop_back();
    return true;
  }
  const Record* Find(int id) const {
    if (id < 1 || id > static_cast<int>(records_.size())) return nullptr;
    const std::optional<Record>& record = records_[static_cast<size_t>(id - 1)];
    return record ? &*record : nullptr;
  }
  void Clear() { VectorFree(records_); }

 private:
  EngineVector<std::optional<Record>> records_;
};

struct LanguageSet {
  int id;
  EngineVector<int> languages;
};

struct LexiconSet {
  EngineVector<int> unused;
  EngineVector<int> lexicons;
  EngineVector<int> filters;
  int language_set = 0;
  int flag = 0;
};

struct LanguageState {
  bool language_124 = false;
  bool vietnamese = false;
  EngineVector<LanguageSet> language_sets;
  EngineVector<int> registered;
  int last_set = kLastSingleLanguage;
  Registry<EngineVector<char>> filters;
  Registry<LexiconSet> lexicon_sets;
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
  if (is_single && FindLanguageSet(languages[0]) != nullptr) return languages[0];
  auto& registered = g_languages.registered;
  for (const int language : languages) {
    if (std::find(registered.begin(), registered.end(), language) == registered.end()) {
      registered.push_back(language);
    }
  }
  const int id = is_single ? languages[0] : g_languages.last_set + 1;
  g_languages.language_sets.push_back({id, {languages.begin(), languages.end()}});
  if (!is_single) g_languages.last_set = id;
  return id;
}

void UnloadLanguageSets() {
  VectorFree(g_languages.language_sets);
  VectorFree(g_languages.registered);
  g_languages.last_set = kLastSingleLanguage;
}

std::span<const int> RegisteredLanguages() {
  return g_languages.registered;
}

std::span<const int> LanguageSetLanguages(int set) {
  const LanguageSet* found = FindLanguageSet(set);
  return found != nullptr ? std::span<const int>(found->languages) : std::span<const int>();
}

int CreateCharFilter(std::string_view characters) {
  characters = characters.substr(0, std::min(characters.find('\0'), kMaxFilterCharacters));
  return g_languages.filters.Add({characters.begin(), characters.end()});
}

int DeleteCharFilter(int id) {
  return g_languages.filters.Delete(id) ? 0 : Result(EngineError::kBadArgument);
}

int CreateLexiconSet(std::span<const LexiconSetEntry> items, int flag) {
  LexiconSet set;
  set.flag = flag;
  for (const LexiconSetEntry& item : items) {
    switch (item.kind) {
      case LexiconItem::kUnused:
        set.unused.push_back(item.id);
        break;
      case LexiconItem::kCharFilter:
        set.filters.push_back(item.id);
        break;
      case LexiconItem::kLexicon:
        set.lexicons.push_back(item.id);
        break;
      case LexiconItem::kLanguageSet:
        set.language_set = item.id;
        break;
      default:
        return Result(EngineError::kNoSuchProperty);
    }
  }
  return g_languages.lexicon_sets.Add(std::move(set));
}

void DeleteLexiconSet(int id) {
  g_languages.lexicon_sets.Delete(id);
}

EngineVector<LexiconSetEntry> LexiconSetGetItems(int id) {
  EngineVector<LexiconSetEntry> items;
  const LexiconSet* set = g_languages.lexicon_sets.Find(id);
  if (set == nullptr) return items;
  for (const int item : set->unused) items.push_back({LexiconItem::kUnused, item});
  for (const int item : set->lexicons) items.push_back({LexiconItem::kLexicon, item});
  for (const int item : set->filters) items.push_back({LexiconItem::kCharFilter, item});
  items.push_back({LexiconItem::kLanguageSet, set->language_set});
  return items;
}

std::span<const int> LexiconSetLexicons(int id) {
  const LexiconSet* set = g_languages.lexicon_sets.Find(id);
  return set != nullptr ? std::span<const int>(set->lexicons) : std::span<const int>();
}

int LexiconSetLanguageSet(int id) {
  const LexiconSet* set = g_languages.lexicon_sets.Find(id);
  return set != nullptr ? set->language_set : 0;
}

int LexiconSetFlag(int id) {
  const LexiconSet* set = g_languages.lexicon_sets.Find(id);
  return set != nullptr ? set->flag : 0;
}

std::string_view LexiconSetCharFilter(int id) {
  const LexiconSet* set = g_languages.lexicon_sets.Find(id);
  if (set == nullptr || set->filters.empty()) return {};
  const EngineVector<char>* filter = g_languages.filters.Find(set->filters.back());
  return filter != nullptr ? std::string_view(filter->data(), filter->size()) : std::string_view();
}

void LanguagesInit() {
  // Zones without a set of their own are read with set 1: the default characters.
  const int default_language[] = {0};
  const LexiconSetEntry item{LexiconItem::kLanguageSet, CreateLanguageSet(default_language)};
  CreateLexiconSet({&item, 1}, 1);
}

void LanguagesShutdown() {
  UnloadLanguageSets();
  g_languages.filters.Clear();
  g_languages.lexicon_sets.Clear();
  CharsetTableFree();
}

}  // namespace dorvane
