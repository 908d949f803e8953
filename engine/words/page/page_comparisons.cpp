#include "engine/words/page/page_comparisons.h"

#include "engine/words/page/page_digits.h"
#include "engine/words/page/page_letters.h"

namespace dorvane {

void NoteForComparisons(const WordChunk& word) {
  NotePageDigits(word);
  NotePageLetters(word);
}

EngineVector<SettledCharacter> ComparePageCharacters() {
  constexpr struct {
    const char* name;
    EngineVector<SettledCharacter> (*settle)();
  } kComparisons[] = {
      {"page digits", SettlePageDigits},
      {"page letters", SettlePageLetters},
  };
  EngineVector<SettledCharacter> all;
  for (const auto& [name, settle] : kComparisons) {
    for (SettledCharacter& character : settle()) {
      character.rule = name;
      all.push_back(character);
    }
  }
  return all;
}

}  // namespace dorvane
