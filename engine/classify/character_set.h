// The character sets behind character_codes.h: one for each language, made from the recognition
// data.
//
// The default set (language 0) comes with the recognition data of a code page. A language brings
// its own with its lexicon file, or gets a copy of the default set cut down to its alphabet. Before
// a zone is read, the set of its languages becomes the current one, narrowed by the zone's
// character filter.
//
// Only tests call CharacterSetSelectById so far.
#ifndef DORVANE_ENGINE_CLASSIFY_CHARACTER_SET_H_
#define DORVANE_ENGINE_CLASSIFY_CHARACTER_SET_H_

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "engine/classify/character_properties.h"

namespace dorvane {

class EngineStream;

inline constexpr int kDefaultLanguage = 0;
inline constexpr int kFirstLanguageSet = 256;  // ids from here on stand for several languages

struct CharInfo {
  static constexpr int kMaxSpellings = 10;
  struct Spelling {
    uint8_t name;  // index into the table of spelling names
    uint16_t kind;

    friend bool operator==(const Spelling&, const Spelling&) = default;
  };

  std::span<Spelling> Spellings() { return {spellings, spelling_count}; }
  std::span<const Spelling> Spellings() const { return {spellings, spelling_count}; }

  bool exists = false;
  uint16_t unicode = 0;
  uint16_t second_value = 0;
  uint8_t alt_code = 0;
  uint8_t linked_codes[2] = {};
  uint8_t lookalike_key = 0;
  uint8_t group_position = 0;
  char name[16] = "unnamed";
  uint16_t shape = 0;
  uint16_t style = 0;
  uint16_t extent = 0;
  uint16_t role = 0;
  uint32_t char_class = 0;
  Spelling spellings[kMaxSpellings] = {};
  uint8_t spelling_count = 0;
  uint8_t generator_slot = 0;
  uint8_t lexicon_byte = 0;
  uint8_t weight = 1;
};

using CharFlags = std::array<bool, kCharCodes>;

struct CharacterSet {
  static constexpr int kMaxCodeString = 10;

  int language = 0;
  bool has_filter = false;
  bool has_accents = false;      // letters to be told apart by their accents, other than 'i'
  bool has_own_accents = false;  // such letters of the language's own alphabet
  std::array<CharInfo, kCharCodes> chars;
  CharFlags known = {};
  CharFlags filtered = {};  // in place of `known` while there is a filter
  CharFlags refused = {};   // marks that a filter lets be read, but not stay in the text
  CharFlags enabled = {};   // known ones and the codes linked to them
  std::array<bool, 16> positions = {};
  char code_string[kMaxCodeString + 1] = {};  // known single strokes: I l 1 and the like
  char letters_by_frequency[26] = {};

  const CharFlags& Known() const { return has_filter ? filtered : known; }
};

// Reads a set from a data file: 0 or kBadDataFile, with nothing kept. The set of a language that
// has one already is read past.
int CharsetSectionLoad(int language, int code_page, EngineStream& stream);
int CharsetOptionStringLoad(int language, EngineStream& stream);

// Makes the missing sets of all registered languages that have an alphabet.
void BuildCharacterSets(bool select);

// Makes the set of a language, or of a set of languages, the current one. An empty filter allows
// all characters. Without such a set the default one serves.
void CharacterSetSelect(int language, std::string_view filter);
bool CharacterSetSelectById(int language);
bool HasDefaultCharacterSet();

// Frees all sets; no set is current then.
void CharacterSetsFree();

// While substitutions are on, a filter also allows what its characters may be read as.
void SetEnableSubstitutions(bool enable);

const CharacterSet* CurrentCharacterSet();
bool LanguageIsEnglish();   // that of the current one
bool HasCharacterFilter();  // the current one
int CharsetCodePage();

// The letter that two characters look like side by side, as r and n an m; 0 for most.
char LetterLikeBoth(char first, char second);

std::span<const LookalikeGroup> LookalikeGroups();
const char* SpellingText(uint8_t name);  // CharInfo::Spelling::name

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_CHARACTER_SET_H_
