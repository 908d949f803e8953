/*
 * Stores lexicon sets and character filters in two registries and hands them out by number. A set
 * keeps only the numbers of its items, unchecked, and they are looked up when they are needed, so
 * a filter may be deleted while a set still names it. Readers get 0 or something empty for a set
 * number that names nothing.
 */
#include "engine/classify/lexicon_sets.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr size_t kMaxFilterCharacters = 257;

// Records by number, from 1 on. The numbers of deleted records at the end are given out again.
template <typename Record>
class Registry {
 public:
  int Add(Record record) {
    records_.push_back(std::move(record));
    return static_cast<int>(records_.size());
  }
  // A slot in the middle stays empty so that the later numbers hold. With 1, 2 and 3 there,
  // deleting 2 keeps 3 in place; deleting 3 then removes both slots, and the next record becomes
  // 2.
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

struct LexiconSet {
  EngineVector<int> unused;
  EngineVector<int> lexicons;
  EngineVector<int> filters;
  int language_set = 0;
  int flag = 0;
};

struct LexiconSetState {
  Registry<LexiconSet> sets;
  Registry<EngineVector<char>> filters;
};

constinit LexiconSetState g_state;

}  // namespace

int CreateCharFilter(std::string_view characters) {
  // Ends at the first zero or after 257 characters; without a zero, find gives npos and the
  // minimum is 257.
  characters = characters.substr(0, std::min(characters.find('\0'), kMaxFilterCharacters));
  return g_state.filters.Add({characters.begin(), characters.end()});
}

int DeleteCharFilter(int id) {
  return g_state.filters.Delete(id) ? 0 : Result(EngineError::kBadArgument);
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
  return g_state.sets.Add(std::move(set));
}

void DeleteLexiconSet(int id) {
  g_state.sets.Delete(id);
}

EngineVector<LexiconSetEntry> LexiconSetGetItems(int id) {
  EngineVector<LexiconSetEntry> items;
  const LexiconSet* set = g_state.sets.Find(id);
  if (set == nullptr) return items;
  for (const int item : set->unused) items.push_back({LexiconItem::kUnused, item});
  for (const int item : set->lexicons) items.push_back({LexiconItem::kLexicon, item});
  for (const int item : set->filters) items.push_back({LexiconItem::kCharFilter, item});
  // Added even when it is 0. The items come grouped by kind, not in the order they were given.
  items.push_back({LexiconItem::kLanguageSet, set->language_set});
  return items;
}

std::span<const int> LexiconSetLexicons(int id) {
  const LexiconSet* set = g_state.sets.Find(id);
  return set != nullptr ? std::span<const int>(set->lexicons) : std::span<const int>();
}

int LexiconSetLanguageSet(int id) {
  const LexiconSet* set = g_state.sets.Find(id);
  return set != nullptr ? set->language_set : 0;
}

int LexiconSetFlag(int id) {
  const LexiconSet* set = g_state.sets.Find(id);
  return set != nullptr ? set->flag : 0;
}

std::string_view LexiconSetCharFilter(int id) {
  const LexiconSet* set = g_state.sets.Find(id);
  if (set == nullptr || set->filters.empty()) return {};
  // The last filter named is the one in force. If it has been deleted, the result is empty, which
  // lets all characters through. The view points into the stored filter and must not outlive it.
  const EngineVector<char>* filter = g_state.filters.Find(set->filters.back());
  return filter != nullptr ? std::string_view(filter->data(), filter->size()) : std::string_view();
}

void LexiconSetsFree() {
  // Numbers start from 1 again after this.
  g_state.filters.Clear();
  g_state.sets.Clear();
}

}  // namespace dorvane
