// The loaded lexicons by their number, and which of them a zone's words are looked up in.
//
// Lexicons come with the data files: one for each language, the addresses, and the user lexicon,
// which takes words at run time. The words of a zone are looked up in the lexicons of its
// languages and in the user lexicon.
#ifndef DORVANE_ENGINE_CLASSIFY_LEXICON_REGISTRY_H_
#define DORVANE_ENGINE_CLASSIFY_LEXICON_REGISTRY_H_

#include <cstdint>
#include <string_view>

#include "engine/classify/lexicon.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/settings.h"

namespace dorvane {

class EngineStream;

inline constexpr int kAddressLexicon = 12;  // of mail and web; the last one of a lexicon file
inline constexpr int kUserLexicon = 48;

// Loads a data file's lexicons: all of them, or only the first. After a failure no lexicon at all
// is left.
int LexiconSectionLoad(EngineStream& stream, bool all);

const Lexicon* LexiconMapFind(int id);  // null when it isn't loaded
bool LexiconsLoaded();                  // words can be looked up
bool LexiconsAcceptString(std::string_view text);

// Words for the user lexicon, in the engine's code page. 0, kNoTable without that lexicon,
// kOutOfMemory for a word that it can't take, or kNotAllowed.
int AddLexiconWord(std::string_view text, uint32_t classes);
void UserLexiconCommit();  // drops them

void LexiconStateFree();

// --- The lexicons of a zone ---

struct ZoneLexicons {
  uint32_t user_classes = 0;  // of the words added at run time that count here
  int mode = 0;               // 1: words of the loaded lexicons count, too
  EngineVector<const Lexicon*> lexicons;
};

// Makes the lexicons of a lexicon set the current ones. False when it has no languages; there are
// no current ones then, and also after lexicons were loaded or freed.
bool SelectLanguageLexicons(int lexicon_set);
const ZoneLexicons* CurrentZoneLexicons();

// --- A language's punctuation ---

// Characters of the engine's code page, 0 where there is none.
struct LexiconHeaderTable {
  uint8_t thousands_separator = 0;
  uint8_t decimal_separator = 0;
  uint8_t opening_single_quote = 0;
  uint8_t closing_single_quote = 0;
  uint8_t opening_double_quote = 0;
  uint8_t closing_double_quote = 0;
  bool comma_before_small_letter = false;  // a '.' there is read as ','
};

int LexiconHeaderRead(EngineStream& stream);  // 0, or kBadDataFile and nothing changed
const LexiconHeaderTable& LexiconHeader();

// One of the six marks: as the setting says, or else as the language has it.
uint8_t LanguageMark(Setting setting);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LEXICON_REGISTRY_H_
