/*
 * Gathers the letters for which the page has a shade, taking as proof only those in runs that
 * vouch for their letters, and measures how far one character is from the nearest proven letter
 * that it may be compared with. Each PageLetter points into the words and shades of the page, so
 * these must stay where they are while a list of them is in use.
 */
#include "engine/words/page/proven_letters.h"

#include <optional>

#include "engine/classify/text_characters.h"

namespace dorvane {
namespace {

PageLetter LetterWith(const LetterShade& shade, const PageWord& word, const PageRun& run,
                      size_t place) {
  const Rect& box = word.characters[place].box;
  return {&word, word.TextOf(run), place, &shade, box.Width(), box.Height()};
}

}  // namespace

EngineVector<PageLetter> LettersOf(const PageWords& page, const PageWord& word,
                                   const PageRun& run) {
  EngineVector<PageLetter> letters;
  for (size_t place = run.begin; place < run.end; ++place) {
    const LetterShade* shade = page.ShadeOf(word.characters[place]);
    if (shade != nullptr) letters.push_back(LetterWith(*shade, word, run, place));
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

float OddnessOf(const PageWords& page, const PageWord& word, size_t place,
                const EngineVector<PageLetter>& proven) {
  if (!IsOfClass(word.text[place], kLetterClass)) return 1;
  // The runs must stand in order, and one must end after this place: the result is used unchecked.
  const PageRun& run = *std::ranges::find_if(
      word.runs, [place](const PageRun& candidate) { return place < candidate.end; });
  const PageCharacter& character = word.characters[place];
  // Out here because the letter below keeps a pointer to it through the whole loop.
  std::optional<LetterShade> of_page;
  const LetterShade* shade = page.ShadeOf(character);
  if (shade == nullptr) {
    if (!run.is_known) return 1;  // letters that touch, and nothing shows that they're right
    shade = &of_page.emplace(character.box, word.CellSize());
  }
  const PageLetter letter = LetterWith(*shade, word, run, place);
  bool is_shown = false;
  float least = 1;
  for (const PageLetter& other : proven) {
    if (other.Reading() != letter.Reading()) continue;
    // Asked before sizes are compared: a proven letter of this slant but of another size leaves
    // the result at 1, while one of the other slant alone leaves it at 0.
    is_shown |= other.word->is_italic == word.is_italic;
    if (!letter.MayCompareWith(other)) continue;
    least = std::min(least, letter.shade->PartUnlike(*other.shade));
    if (least <= kOddLetter) break;
  }
  return is_shown ? least : 0;
}

}  // namespace dorvane
