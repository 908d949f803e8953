/*
 * Collects the letters that a page's surest words prove, sorted by reading and by upright or
 * italic print, so that doubtful ones can be compared with them. The constructor fills these kinds
 * and, by a separate test, the list of look-alikes. NearestTo then searches all kinds of the same
 * slant for the closest shapes, while OddnessOf asks only how well a letter fits the kind it was
 * read as. The letters point into the page's words, which must stay in place as long as they are
 * used.
 */
#include "engine/words/page/page_alphabet.h"

#include <optional>

#include "engine/classify/text_characters.h"
#include "engine/words/page/look_alike_forms.h"

namespace dorvane {
namespace {

PageLetter LetterWith(const LetterShade* shade, const PageWord& word, const PageRun& run,
                      size_t place) {
  const Rect& box = word.characters[place].box;
  return {&word, word.TextOf(run), place, shade, box.Width(), box.Height()};
}

// A 1 alone may be an I, "11" may be "II", and "00" the end of "WOO".
bool IsNumber(std::string_view run) {
  // "10" passes by having both, "27" by a figure other than these two; "11" and "00" fail.
  const bool has_both = run.find('0') != run.npos && run.find('1') != run.npos;
  return std::ranges::all_of(run, IsFigure) &&
         (has_both || run.find_first_not_of("01") != run.npos);
}

// Numbers and words whose letters aren't all like others. The classifiers tell an S from a 5 well
// enough for that.
bool ProvesLookAlikes(const PageWord& word, const PageRun& run) {
  // A known word made up only of other look-alikes proves nothing, since swapping them might give
  // another word.
  const auto is_clear = [](char character) {
    const std::optional<LookAlike> place = LookAlikeOf(character);
    return !place || place->family == kTwins;
  };
  return IsNumber(word.TextOf(run)) ||
         (run.is_known && std::ranges::any_of(word.TextOf(run), is_clear));
}

}  // namespace

// Keeps `nearest` sorted with the closest first, and may be called again with the same one to go
// on with other letters. It keeps pointers into `others`, which must outlive it.
void FindNearest(const PageLetter& letter, std::span<const PageLetter> others,
                 NearestLetters& nearest, char kind) {
  for (const PageLetter& other : others) {
    if (!letter.MayCompareWith(other)) continue;
    // The last entry is the one to beat, so its difference serves as the limit.
    const int difference = letter.shade->DifferenceFrom(*other.shade, nearest.back().difference);
    if (difference >= nearest.back().difference) continue;
    size_t at = nearest.size() - 1;
    // Larger differences move back one place and the last drops out: 15 put into 10, 20, 30 leaves
    // 10, 15, 20. Of equal ones, the earlier stays in front.
    for (; at > 0 && nearest[at - 1].difference > difference; --at) nearest[at] = nearest[at - 1];
    nearest[at] = {difference, &other, kind};
  }
}

EngineVector<PageLetter> LettersOf(const PageWords& page, const PageWord& word,
                                   const PageRun& run) {
  EngineVector<PageLetter> letters;
  // `place` counts from the start of the word, not of the run.
  for (size_t place = run.begin; place < run.end; ++place) {
    const LetterShade* shade = page.ShadeOf(word.characters[place]);
    if (shade != nullptr) letters.push_back(LetterWith(shade, word, run, place));
  }
  return letters;
}

PageAlphabet::PageAlphabet(const PageWords& page) : page_(page) {
  for (const PageWord& word : page.words) {
    for (const PageRun& run : word.runs) {
      if (run.ProvesLetters()) {
        for (const PageLetter& letter : LettersOf(page, word, run)) {
          Of(letter.Reading(), word.is_italic).push_back(letter);
        }
      }
      if (!ProvesLookAlikes(word, run)) continue;
      for (size_t place = run.begin; place < run.end; ++place) {
        if (!word.characters[place].profile || !word.LookAlikeAt(place)) continue;
        // Unlike in LettersOf, the shade isn't checked here, so it may be null in this list.
        look_alikes_.push_back(LetterWith(page.ShadeOf(word.characters[place]), word, run, place));
      }
    }
  }
}

NearestLetters PageAlphabet::NearestTo(const PageLetter& letter) const {
  NearestLetters nearest;
  const auto& kinds = kinds_[letter.word->is_italic];
  for (size_t kind = 0; kind < kinds.size(); ++kind) {
    // The index of a kind is the code of its character. All kinds share one result, so close
    // shapes found early tighten the limit for later ones.
    FindNearest(letter, kinds[kind], nearest, static_cast<char>(kind));
  }
  return nearest;
}

float PageAlphabet::OddnessOf(const PageWord& word, size_t place) const {
  if (!IsOfClass(word.text[place], kLetterClass)) return 1;
  // Only the ends are tested, which finds the right run as long as runs are in order and each
  // letter is in one.
  const PageRun& run = *std::ranges::find_if(
      word.runs, [place](const PageRun& candidate) { return place < candidate.end; });
  const PageCharacter& character = word.characters[place];
  // Declared out here because `shade` may point to it until the loop below is done.
  std::optional<LetterShade> of_page;
  const LetterShade* shade = page_.ShadeOf(character);
  if (shade == nullptr) {
    if (!run.is_known) return 1;  // letters that touch, and nothing shows that they're right
    shade = &of_page.emplace(character.box, word.CellSize());
  }
  const EngineVector<PageLetter>& alike = Of(word.text[place], word.is_italic);
  // Without any sample of this reading nothing speaks against the letter; where samples exist but
  // none may be compared, the result stays 1.
  if (alike.empty()) return 0;
  const PageLetter letter = LetterWith(shade, word, run, place);
  float least = 1;
  for (const PageLetter& other : alike) {
    if (!letter.MayCompareWith(other)) continue;
    least = std::min(least, shade->PartUnlike(*other.shade));
    // One good match is enough. A result up to kOdd is thus not always the least, and only tells
    // that the letter isn't odd.
    if (least <= kOdd) break;
  }
  return least;
}

}  // namespace dorvane
