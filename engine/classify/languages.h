// Which languages, lexicons and characters a zone is read with.
//
// A zone names one LexiconSet by its number. The set names lexicons, character filters and one
// language set: either a single language by its id, or several under an id from 256 on.
#ifndef DORVANE_ENGINE_CLASSIFY_LANGUAGES_H_
#define DORVANE_ENGINE_CLASSIFY_LANGUAGES_H_

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

class EngineStream;

inline constexpr int kVietnameseId = 31;

// Two languages of the host change how some letters are decided.
void SetHostLanguages(bool language_124, bool vietnamese);
bool Language124Enabled();
bool VietnameseEnabled();

// --- Language sets ---

int CreateLanguageSet(std::span<const int> languages);  // returns its id
void UnloadLanguageSets();
std::span<const int> RegisteredLanguages();
std::span<const int> LanguageSetLanguages(int set);  // empty when there is no such set

// --- The table of alphabets, "charsettable.chr" ---

struct CharsetTableRow {
  int language = 0;  // 0 when the row is empty
  int kind = 0;      // 1: without lists of letters
  uint32_t value = 0;
  EngineVector<char> name;
  EngineVector<char> alphabet;
  EngineVector<char> script_letters;  // occur in the language without being its own
};

// 0, kBadCharsetTable or kCharsetTableLoaded. What doesn't fit is cut off: names after 29 bytes,
// lists after 255 letters, rows of languages that don't exist.
int LoadCharsetTable(EngineStream& stream);
const CharsetTableRow* CharsetTableFind(int language);
void CharsetTableFree();

// --- Character filters ---

int CreateCharFilter(std::string_view characters);  // at most 257; returns its id
int DeleteCharFilter(int id);

// --- Lexicon sets ---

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

void LanguagesInit();
void LanguagesShutdown();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LANGUAGES_H_
