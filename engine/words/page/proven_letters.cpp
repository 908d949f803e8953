#include "engine/words/page/proven_letters.h"

namespace dorvane {

std::optional<PageLetter> LetterAt(const PageWords& page, const PageWord& word,
                                   std::string_view text, size_t place) {
  const PageCharacter& character = word.characters[place];
  const LetterShade* shade = page.ShadeOf(character);
  if (shade == nullptr) return std::nullopt;
  return PageLetter{&word, text, place, shade, character.box.Width(), character.box.Height()};
}

EngineVector<PageLetter> LettersOf(const PageWords& page, const PageWord& word,
                                   const PageRun& run) {
  EngineVector<PageLetter> letters;
  for (size_t place = run.begin; place < run.end; ++place) {
    const std::optional<PageLetter> letter = LetterAt(page, word, word.TextOf(run), place);
    if (letter) letters.push_back(*letter);
  }
  return letters;
}

EngineVector<PageLetter> ProvenLettersOf(const PageWords& page) {
  EngineVector<PageLetter> proven;
  for (const PageWord& word : page.words) {
    for (const PageRun& run : word.runs) {
      if (!run.ProvesLetters()) continue;
      const EngineVector<PageLetter> letters = LettersOf(page, word, run);
      proven.insert(proven.end(), letters.begin(), letters.end());
    }
  }
  return proven;
}

}  // namespace dorvane
