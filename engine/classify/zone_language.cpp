#include "engine/classify/zone_language.h"

#include "engine/classify/character_set.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/word.h"
#include "engine/runtime/reading_state.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kNone = -1;

// Languages may be loaded anew between two readings.
struct ZoneLanguageState {
  int zone = kNone;
  int lexicon_set = kNone;
};
ZoneLanguageState g_current;
const ReadingState g_current_state(g_current);

// The part of a compound zone that the word lies in may be written in a language of its own.
int LexiconSetOf(const WordChunk& word) {
  const int own = ZoneGetInt(word.zone_id, ZoneProperty::kLexiconSet);
  if (own > 0 || !ZoneTypeIsCompound(word.zone_id)) return own;
  const int part = ZoneChainFindOverlap(word.zone_id, word.box);
  return part > 0 ? ZoneGetInt(part, ZoneProperty::kLexiconSet) : own;
}

}  // namespace

void SelectZoneLanguage(const WordChunk& word) {
  if (word.zone_id == g_current.zone && !ZoneTypeIsCompound(word.zone_id)) return;
  g_current.zone = word.zone_id;
  const int lexicon_set = LexiconSetOf(word);
  if (lexicon_set == g_current.lexicon_set) return;
  g_current.lexicon_set = lexicon_set;
  CharacterSetSelect(LexiconSetLanguageSet(lexicon_set), LexiconSetCharFilter(lexicon_set));
  SelectLanguageLexicons(lexicon_set);
}

}  // namespace dorvane
