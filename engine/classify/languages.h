// Which languages there are, and the sets of them that zones are read with.
//
// A language set is a single language by its id, or several under an id from 256 on. A zone names
// it through its lexicon set (lexicon_sets.h).
#ifndef DORVANE_ENGINE_CLASSIFY_LANGUAGES_H_
#define DORVANE_ENGINE_CLASSIFY_LANGUAGES_H_

#include <span>

namespace dorvane {

int CreateLanguageSet(std::span<const int> languages);  // returns its id
void UnloadLanguageSets();
std::span<const int> RegisteredLanguages();          // of all sets
std::span<const int> LanguageSetLanguages(int set);  // empty when there is no such set

// Languages that rules name. Their lexicons have the same numbers.
inline constexpr int kEnglishId = 1;
inline constexpr int kFrenchId = 3;
inline constexpr int kVietnameseId = 31;
inline constexpr int kRomanianId = 40;
inline constexpr int kPlainEnglishId = 47;  // without accents, beside languages of other code pages

// Two languages of the host change how some letters are decided.
void SetHostLanguages(bool language_124, bool vietnamese);
bool Language124Enabled();
bool VietnameseEnabled();

// Start and end of everything that names languages: their sets, alphabets and lexicon sets.
void LanguagesInit();
void LanguagesShutdown();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LANGUAGES_H_
