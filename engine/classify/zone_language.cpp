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
int LexiconSetOf(int zone, const Rect& word) {
  const int own = ZoneGetInt(zone, ZoneProperty::kLexiconSet);
  if (own > 0 || !ZoneTypeIsCompound(zone)) return own;
  const int part = ZoneChainFindOverlap(zone, word);
  return part > 0 ? ZoneGetInt(part, ZoneProperty::kLexiconSet) : own;
}

}  // namespace

void SelectZoneLanguage(int zone, const Rect& word) {
  if (zone == g_current.zone && !ZoneTypeIsCompound(zone)) return;
  g_current.zone = zone;
  const int lexicon_set = LexiconSetOf(zone, word);
  if (lexicon_set == g_current.lexicon_set) return;
  g_current.lexicon_set = lexicon_set;
  CharacterSetSelect(LexiconSetLanguageSet(lexicon_set), LexiconSetCharFilter(lexicon_set));
  SelectLanguageLexicons(lexicon_set);
}

void SelectZoneLanguage(const WordChunk& word) {
  SelectZoneLanguage(word.zone_id, word.box);
}

}  // namespace dorvane
