#include "engine/words/page/halved_letters.h"

#include <optional>
#include <string>

#include "engine/classify/known_word.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/words/page/letter_shade.h"
#include "engine/words/page/proven_letters.h"

namespace dorvane {
namespace {

// Whether a letter and the next one may be halves, so that it's worth a look. Few sure letters of
// known words touch.
bool MayBeHalves(const PageWord& word, const PageRun& run, size_t place) {
  const PageCharacter &first = word.characters[place], &second = word.characters[place + 1];
  const int32_t gap = second.box.left - first.box.right - 1;
  const bool is_sure = run.is_known && !first.IsDoubtful() && !second.IsDoubtful();
  return 6 * gap <= (is_sure ? 0 : word.x_height) && IsOfClass(word.text[place], kLetterClass) &&
         IsOfClass(word.text[place + 1], kLetterClass);
}

struct PrintedLetter {
  char reading = 0;  // none
  float unlike = 1;
};

// The proven letter that looks most like the ink of this place of the word.
PrintedLetter LetterPrintedAt(const Rect& box, const PageWord& word, const PageRun& run,
                              const EngineVector<PageLetter>& proven) {
  const PageLetter place{&word, word.TextOf(run), run.begin, nullptr, box.Width(), box.Height()};
  std::optional<LetterShade> shade;
  PrintedLetter printed;
  for (const PageLetter& letter : proven) {
    if (!place.MayCompareWith(letter)) continue;
    if (!shade) shade.emplace(box, word.CellSize());
    const float unlike = shade->PartUnlike(*letter.shade);
    if (unlike < printed.unlike) printed = {letter.Reading(), unlike};
  }
  return printed;
}

// Long names are in no lexicon, whether they are read well or not. There the ink alone must tell an
// h from "li".
bool MayStandIn(const PageWord& word, const PageRun& run, size_t place, PrintedLetter printed) {
  constexpr float kSame = 0.055f, kSameInNames = 0.04f;
  constexpr size_t kLong = 5;
  if (printed.unlike >= kSame) return false;
  std::string text(word.TextOf(run));
  const bool may_be_name = !run.is_known && text.size() >= kLong;
  if (may_be_name && printed.unlike < kSameInNames) return true;
  text.replace(place - run.begin, 2, 1, printed.reading);
  SelectZoneLanguage(word.zone, word.box);
  return IsKnownWord(text);
}

}  // namespace

void JoinHalvedLetters(PageWords& page) {
  const EngineVector<PageLetter> proven = ProvenLettersOf(page);
  const auto is_odd = [&](const PageWord& word, size_t place) {
    return IsOdd(page, word, place, proven);
  };
  for (const PageWord& word : page.words) {
    if (word.x_height <= 0) continue;
    for (const PageRun& run : word.runs) {
      for (size_t place = run.begin; place + 1 < run.end; ++place) {
        if (!MayBeHalves(word, run, place) || !(is_odd(word, place) || is_odd(word, place + 1))) {
          continue;
        }
        const Rect first = word.characters[place].box, second = word.characters[place + 1].box;
        Rect both = first;
        BoxUnion(both, second);
        const PrintedLetter printed = LetterPrintedAt(both, word, run, proven);
        if (!MayStandIn(word, run, place, printed)) continue;
        page.recut.push_back({{first, second}, {both}, {printed.reading}, "halved letters"});
      }
    }
  }
}

}  // namespace dorvane
