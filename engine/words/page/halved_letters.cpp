#include "engine/words/page/halved_letters.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "engine/classify/character_set.h"
#include "engine/classify/known_word.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/words/page/letter_shade.h"

namespace dorvane {
namespace {

// What a letter reads as whose strokes have parted or were cut: one character of each.
struct Halves {
  std::string_view first, second;
  char whole;
};
constexpr std::string_view kStems = "Il1|";
constexpr Halves kHalves[] = {
    {kStems, ")", 'D'}, {kStems, kStems, 'H'}, {"\\V", "V", 'W'}, {"v", "v", 'w'}};

// A character and the next one.
struct Pair {
  Pair(const PageWord& the_word, size_t the_place)
      : word(the_word),
        place(the_place),
        first(word.characters[place].box),
        second(word.characters[place + 1].box),
        both(first) {
    BoxUnion(both, second);
    const auto holds_both = [this](const PageRun& r) {
      return r.begin <= place && place + 1 < r.end;
    };
    const auto found = std::ranges::find_if(word.runs, holds_both);
    if (found != word.runs.end()) run = *found;
  }

  // Whether both are sure, in a word that a lexicon knows.
  bool IsSure() const {
    return run.is_known && !word.characters[place].IsDoubtful() &&
           !word.characters[place + 1].IsDoubtful();
  }

  // The letters and figures around them, if they are one.
  std::string TextWith(char one) const {
    std::string text = word.text;
    text.replace(place, 2, 1, one);
    return std::string(RunAround(text, place));
  }

  const PageWord& word;
  size_t place;
  Rect first, second, both;
  PageRun run = {0, word.text.size(), false};  // or else the whole word
  int32_t gap = second.left - first.right - 1;
};

// Many a page has no other capital of the kind, so the lexicons tell. Brackets reach below the
// line, where no half does.
char LetterOfWord(const Pair& pair) {
  const char first = pair.word.text[pair.place], second = pair.word.text[pair.place + 1];
  const auto* halves = std::ranges::find_if(kHalves, [first, second](const Halves& h) {
    return h.first.find(first) != h.first.npos && h.second.find(second) != h.second.npos;
  });
  if (halves == std::end(kHalves) || pair.run.is_known || 2 * pair.gap > pair.word.x_height ||
      !StandAlike(pair.first, pair.second, pair.first.Height() / 8)) {
    return 0;
  }
  const std::string text = pair.TextWith(halves->whole);
  const bool is_known = text == "www" || (text.size() > 1 && IsKnownWord(text));
  return is_known ? halves->whole : char{0};
}

// How odd the odder one looks. A mark may be the foot of the letter beside it, and
// only that one counts.
float OddnessOf(const Pair& pair, const PageAlphabet& alphabet) {
  float oddness = -1;
  for (const size_t place : {pair.place, pair.place + 1}) {
    if (!IsOfClass(pair.word.text[place], kLetterClass)) continue;
    oddness = std::max(oddness, alphabet.OddnessOf(pair.word, place));
  }
  return oddness < 0 ? 1 : oddness;
}

// The letter of the page that looks most like the ink of both; 0 where they are rather two.
char PrintedAs(const Pair& pair, const PageAlphabet& alphabet) {
  constexpr float kAlike = 0.055f, kSame = 0.04f;
  constexpr size_t kLong = 4;
  const PageWord& word = pair.word;
  const char first = word.text[pair.place], second = word.text[pair.place + 1];
  const bool is_sure = pair.IsSure();
  const bool is_of_letters = IsOfClass(first, kLetterClass) && IsOfClass(second, kLetterClass);
  // Few sure letters of known words touch.
  if (6 * pair.gap > (is_of_letters && !is_sure ? word.x_height : 0) || IsOfClass(first, kDigit) ||
      IsOfClass(second, kDigit)) {
    return 0;
  }
  const float oddness = OddnessOf(pair, alphabet);
  const bool is_odd = oddness > PageAlphabet::kOdd;
  if (is_of_letters && !is_odd && (pair.run.is_known || LetterLikeBoth(first, second) == 0)) {
    return 0;
  }

  const LetterShade shade(pair.both, word.CellSize());
  const NearLetter peer = alphabet.NearestTo({&word, word.TextOf(pair.run), pair.run.begin, &shade,
                                              pair.both.Width(), pair.both.Height()})[0];
  if (peer.letter == nullptr) return 0;
  const float unlike = shade.PartUnlike(*peer.letter->shade);
  // Where letters may well be right, only the ink tells that they are one: "modern" is a word, too.
  const float most_unlike = !is_of_letters ? std::min(kSame, oddness) : is_sure ? kSame : kAlike;
  if (unlike >= most_unlike) return 0;
  // Long names are in no lexicon, whether they are read well or not, and there "li" is nearly an h.
  const std::string text = pair.TextWith(peer.kind);
  const bool is_name = is_odd && !pair.run.is_known && text.size() >= kLong && unlike < kSame;
  return is_name || IsKnownWord(text) ? peer.kind : char{0};
}

}  // namespace

void JoinHalvedLetters(PageWords& page, const PageAlphabet& alphabet) {
  for (const PageWord& word : page.words) {
    if (word.x_height <= 0 || word.is_final) continue;
    SelectZoneLanguage(word.zone, word.box);
    for (size_t place = 0; place + 1 < word.text.size(); ++place) {
      const Pair pair(word, place);
      char one = LetterOfWord(pair);
      if (one == 0) one = PrintedAs(pair, alphabet);
      if (one == 0) continue;
      page.recut.push_back({{pair.first, pair.second}, {pair.both}, {one}, "halved letters"});
      ++place;
    }
  }
}

}  // namespace dorvane
