#include "engine/words/page/page_alphabet.h"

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

void FindNearest(const PageLetter& letter, std::span<const PageLetter> others,
                 NearestLetters& nearest, char kind) {
  for (const PageLetter& other : others) {
    if (!letter.MayCompareWith(other)) continue;
    const int difference = letter.shade->DifferenceFrom(*other.shade, nearest.back().difference);
    if (difference >= nearest.back().difference) continue;
    size_t at = nearest.size() - 1;
    for (; at > 0 && nearest[at - 1].difference > difference; --at) nearest[at] = nearest[at - 1];
    nearest[at] = {difference, &other, kind};
  }
}

EngineVector<PageLetter> LettersOf(const PageWords& page, const PageWord& word,
                                   const PageRun& run) {
  EngineVector<PageLetter> letters;
  for (size_t place = run.begin; place < run.end; ++place) {
    const LetterShade* shade = page.ShadeOf(word.characters[place]);
    if (shade != nullptr) letters.push_back(LetterWith(*shade, word, run, place));
  }
  return letters;
}

PageAlphabet::PageAlphabet(const PageWords& page) : page_(page) {
  for (const PageWord& word : page.words) {
    for (const PageRun& run : word.runs) {
      if (!run.ProvesLetters()) continue;
      for (const PageLetter& letter : LettersOf(page, word, run)) {
        Of(letter.Reading(), word.is_italic).push_back(letter);
      }
    }
  }
}

NearestLetters PageAlphabet::NearestTo(const PageLetter& letter) const {
  NearestLetters nearest;
  const auto& kinds = kinds_[letter.word->is_italic];
  for (size_t kind = 0; kind < kinds.size(); ++kind) {
    FindNearest(letter, kinds[kind], nearest, static_cast<char>(kind));
  }
  return nearest;
}

float PageAlphabet::OddnessOf(const PageWord& word, size_t place) const {
  if (!IsOfClass(word.text[place], kLetterClass)) return 1;
  const PageRun& run = *std::ranges::find_if(
      word.runs, [place](const PageRun& candidate) { return place < candidate.end; });
  const PageCharacter& character = word.characters[place];
  std::optional<LetterShade> of_page;
  const LetterShade* shade = page_.ShadeOf(character);
  if (shade == nullptr) {
    if (!run.is_known) return 1;  // letters that touch, and nothing shows that they're right
    shade = &of_page.emplace(character.box, word.CellSize());
  }
  const EngineVector<PageLetter>& alike = Of(word.text[place], word.is_italic);
  if (alike.empty()) return 0;
  const PageLetter letter = LetterWith(*shade, word, run, place);
  float least = 1;
  for (const PageLetter& other : alike) {
    if (!letter.MayCompareWith(other)) continue;
    least = std::min(least, shade->PartUnlike(*other.shade));
    if (least <= kOdd) break;
  }
  return least;
}

}  // namespace dorvane
