#include "engine/words/page/halved_letters.h"

#include <string>

#include "engine/classify/known_word.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/words/page/letter_shade.h"

namespace dorvane {
namespace {

// Whether a letter and the next one are sure, in a word that a lexicon knows.
bool AreSure(const PageWord& word, const PageRun& run, size_t place) {
  return run.is_known && !word.characters[place].IsDoubtful() &&
         !word.characters[place + 1].IsDoubtful();
}

// Whether they may be halves, so that it's worth a look. Few sure letters of known words touch.
bool MayBeHalves(const PageWord& word, const PageRun& run, size_t place) {
  const int32_t gap = word.characters[place + 1].box.left - word.characters[place].box.right - 1;
  return 6 * gap <= (AreSure(word, run, place) ? 0 : word.x_height) &&
         IsOfClass(word.text[place], kLetterClass) && IsOfClass(word.text[place + 1], kLetterClass);
}

struct PrintedLetter {
  char reading = 0;  // none
  float unlike = 1;
};

// The letter of the alphabet that looks most like the ink of this place of the word.
PrintedLetter LetterPrintedAt(const Rect& box, const PageWord& word, const PageRun& run,
                              const PageAlphabet& alphabet) {
  const LetterShade shade(box, word.CellSize());
  const PageAlphabet::Peer peer = alphabet.NearestTo(
      {&word, word.TextOf(run), run.begin, &shade, box.Width(), box.Height()})[0];
  if (peer.letter == nullptr) return {};
  return {peer.kind, shade.PartUnlike(*peer.letter->shade)};
}

// Where the letters may well be right, only the ink tells that they are one: "modern" is a word,
// too. Long names are in no lexicon, whether they are read well or not, and there "li" is nearly an
// h.
bool MayStandIn(const PageWord& word, const PageRun& run, size_t place, PrintedLetter printed) {
  constexpr float kAlike = 0.055f, kSame = 0.04f;
  constexpr size_t kLong = 5;
  if (printed.unlike >= (AreSure(word, run, place) ? kSame : kAlike)) return false;
  std::string text(word.TextOf(run));
  if (!run.is_known && text.size() >= kLong && printed.unlike < kSame) return true;
  text.replace(place - run.begin, 2, 1, printed.reading);
  SelectZoneLanguage(word.zone, word.box);
  return IsKnownWord(text);
}

}  // namespace

void JoinHalvedLetters(PageWords& page, const PageAlphabet& alphabet) {
  const auto is_odd = [&alphabet](const PageWord& word, size_t place) {
    return alphabet.OddnessOf(word, place) > PageAlphabet::kOdd;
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
        const PrintedLetter printed = LetterPrintedAt(both, word, run, alphabet);
        if (!MayStandIn(word, run, place, printed)) continue;
        page.recut.push_back({{first, second}, {both}, {printed.reading}, "halved letters"});
      }
    }
  }
}

}  // namespace dorvane
