#include "engine/words/page/returning_words.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <numeric>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/known_word.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/words/page/look_alike_forms.h"
#include "engine/words/page/word_picture.h"

namespace dorvane {
namespace {

// Without the marks around it.
struct Word {
  std::span<const PageCharacter> Characters() const {
    return std::span(of->characters).subspan(first, text.size());
  }

  const PageWord* of;
  size_t first;  // of its characters
  std::string_view text;
  Rect box;
  bool is_known;  // to a lexicon, as numbers are
};

using Words = EngineVector<Word>;

// One letter beside marks is no word: "I*" would come back for each "/*".
Words WordsOf(const PageWords& page) {
  constexpr std::string_view kMarks = ".,:;!?()\"'-\x91\x92\x93\x94";  // and curly quotes
  constexpr ptrdiff_t kFewestLetters = 2;
  Words words;
  for (const PageWord& word : page.words) {
    const size_t first = word.text.find_first_not_of(kMarks);
    if (first == word.text.npos) continue;
    const size_t end = word.text.find_last_not_of(kMarks) + 1;
    const std::string_view text = std::string_view(word.text).substr(first, end - first);
    if (std::ranges::count_if(text, IsLetterOrFigure) < kFewestLetters) continue;
    SelectZoneLanguage(word.zone, word.box);
    words.push_back({&word, first, text, {}, LexiconsAcceptString(text)});
    for (const PageCharacter& character : words.back().Characters()) {
      BoxUnion(words.back().box, character.box);
    }
  }
  return words;
}

// --- Whether two words look the same ---

// How many characters must change to get from one to the other.
int Distance(std::string_view a, std::string_view b) {
  EngineVector<int> row(b.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (size_t i = 0; i < a.size(); ++i) {
    int diagonal = std::exchange(row[0], static_cast<int>(i) + 1);
    for (size_t j = 0; j < b.size(); ++j) {
      const int changed = diagonal + (a[i] != b[j]);
      diagonal = row[j + 1];
      row[j + 1] = std::min({diagonal + 1, row[j] + 1, changed});
    }
  }
  return row.back();
}

// Or in nothing. Whether a letter is a capital, its line tells better than another place.
bool DifferInCaseOnly(std::string_view a, std::string_view b) {
  const auto without_case = [](char code) { return CharLexByte(static_cast<uint8_t>(code)); };
  return std::ranges::equal(a, b, {}, without_case, without_case);
}

bool MayBeSame(const Word& word, const Word& other) {
  constexpr int kSlackInWidth = 3, kSlackInHeight = 5;
  const int32_t width = word.box.Width();
  return std::abs(other.box.Width() - width) <= kSlackInWidth + width / 40 &&
         std::abs(other.box.Height() - word.box.Height()) <= kSlackInHeight &&
         !DifferInCaseOnly(word.text, other.text) &&
         2 * Distance(word.text, other.text) <= static_cast<int>(other.text.size()) + 1;
}

// In each letter of the first one.
bool LooksLike(const Word& word, const WordPicture& picture, const WordPicture& other,
               WordPicture::Shift shift) {
  constexpr float kMostDifference = 0.12f;  // twice what wear does to most letters
  return std::ranges::all_of(word.Characters(), [&](const PageCharacter& letter) {
    return picture.DifferenceFrom(other, shift, letter.box.left - 1, letter.box.right + 1,
                                  kMostDifference) <= kMostDifference;
  });
}

bool LookTheSame(const Word& a, const Word& b) {
  const WordPicture picture_a(a.box), picture_b(b.box);
  const WordPicture::Shift shift = picture_a.ShiftTo(picture_b);
  return LooksLike(a, picture_a, picture_b, shift) && LooksLike(b, picture_b, picture_a, -shift);
}

// --- Which of two readings it has ---

// How the page prints a character, by the known words that have it.
class LetterSamples {
 public:
  struct Sample {
    const Word* word;
    Rect box;
    WordPicture picture;
  };

  explicit LetterSamples(const Words& words) : words_(words) {}

  const EngineVector<Sample>& Of(char reading) {
    std::optional<EngineVector<Sample>>& samples = samples_[static_cast<uint8_t>(reading)];
    if (!samples) samples = Find(reading);
    return *samples;
  }

 private:
  EngineVector<Sample> Find(char reading) const {
    constexpr size_t kEnough = 24;
    EngineVector<Sample> samples;
    for (const Word& word : words_) {
      if (!word.is_known) continue;
      for (size_t place = 0; place < word.text.size(); ++place) {
        const Rect& box = word.Characters()[place].box;
        if (word.text[place] == reading) samples.push_back({&word, box, WordPicture(box)});
      }
      if (samples.size() >= kEnough) break;
    }
    return samples;
  }

  const Words& words_;
  std::array<std::optional<EngineVector<Sample>>, 256> samples_;
};

// How little a letter of the word looks like those of its kind in others. Looks no further when one
// is as near as `enough`. Within a word, marks are odd.
float OddnessOf(const Word& word, size_t place, LetterSamples& samples, float enough,
                float without_others) {
  constexpr int kMostOthers = 12;
  if (!IsLetterOrFigure(word.text[place])) return 1;
  const Rect& box = word.Characters()[place].box;
  std::optional<WordPicture> picture;
  int count = 0;
  float least = std::numeric_limits<float>::infinity();
  for (const LetterSamples::Sample& other : samples.Of(word.text[place])) {
    const int32_t wider = other.box.Width() - box.Width();
    const int32_t higher = other.box.Height() - box.Height();
    if (std::abs(higher) > 3 + box.Height() / 8 || other.word->text == word.text) continue;
    if (other.word->of->is_italic != word.of->is_italic) continue;  // an a has two forms, a u one
    if (!picture) picture.emplace(box);
    least =
        std::min(least, picture->DifferenceFrom(other.picture, {wider / 2, higher / 2}, enough));
    if (least <= enough || ++count == kMostOthers) break;
  }
  return picture ? least : without_others;
}

// Where two words differ.
struct DifferentPart {
  DifferentPart(std::string_view a, std::string_view b) {
    const size_t shorter = std::min(a.size(), b.size());
    while (front < shorter && a[front] == b[front]) ++front;
    while (back < shorter - front && a.rbegin()[back] == b.rbegin()[back]) ++back;
  }

  size_t front = 0, back = 0;  // what both have
};

// A word of the lexicon, too, may be another one, but only where its letters are in doubt; and
// short ones are as soon changed into a wrong word as into the right one.
bool IsDoubtful(const Word& word, const DifferentPart& part) {
  constexpr size_t kShort = 2;
  constexpr int32_t kSure = 750;
  const auto letters =
      word.Characters().subspan(part.front, word.text.size() - part.front - part.back);
  return !word.is_known || (word.text.size() > kShort &&
                            std::ranges::any_of(letters, [](const PageCharacter& letter) {
                              return letter.confidence < kSure;
                            }));
}

// Of the oddest letter there.
float OddnessIn(const DifferentPart& part, const Word& word, LetterSamples& samples, float enough,
                float without_others) {
  float most = 0;
  for (size_t i = part.front; i < word.text.size() - part.back; ++i) {
    most = std::max(most, OddnessOf(word, i, samples, enough, without_others));
  }
  return most;
}

// Numbers differ in one figure, and nothing else tells them apart.
bool HasFigure(const Word& word) {
  return std::ranges::any_of(word.text, IsFigure);
}

// Of two words that a lexicon knows the one that returns more often is the right one.
bool IsMoreCommon(const Word& word, const Word& other, const Words& words) {
  return word.is_known && std::ranges::count(words, word.text, &Word::text) >
                              std::ranges::count(words, other.text, &Word::text);
}

// The word elsewhere on the page that this one is: only that one has the letters that are printed
// here. Null where there is none. No word of the lexicon is one that is none.
const Word* TwinOf(const Word& word, const Words& words, LetterSamples& samples) {
  constexpr float kOdd = 0.04f, kClear = 3;
  for (const Word& other : words) {
    if (!MayBeSame(word, other) || HasFigure(other)) continue;
    const DifferentPart part(word.text, other.text);
    if (!IsDoubtful(word, part) || LosesWord(word.text, other.text) ||
        IsMoreCommon(word, other, words) || !LookTheSame(word, other)) {
      continue;
    }
    const float oddness = OddnessIn(part, word, samples, kOdd, 0);
    if (oddness > kOdd && oddness > kClear * OddnessIn(part, other, samples, 0, kOdd)) {
      return &other;
    }
  }
  return nullptr;
}

// The letters of the twin where both differ, as they stand in the word.
RecutLetters LettersFrom(const Word& twin, const Word& word) {
  DifferentPart part(word.text, twin.text);
  // Each of both has some.
  const size_t shorter = std::min(word.text.size(), twin.text.size());
  if (part.front + part.back == shorter) --(part.front > 0 ? part.front : part.back);
  RecutLetters letters;
  for (size_t i = part.front; i < word.text.size() - part.back; ++i) {
    letters.read.push_back(word.Characters()[i].box);
  }
  const int32_t right = word.box.left - twin.box.left, down = word.box.top - twin.box.top;
  for (size_t i = part.front; i < twin.text.size() - part.back; ++i) {
    const Rect& box = twin.Characters()[i].box;
    letters.boxes.push_back(
        {box.left + right, box.top + down, box.right + right, box.bottom + down});
    letters.meant += twin.text[i];
  }
  return letters;
}

}  // namespace

void MendReturningWords(PageWords& page) {
  const Words words = WordsOf(page);
  LetterSamples samples(words);
  for (const Word& word : words) {
    SelectZoneLanguage(word.of->zone, word.box);
    const Word* twin = TwinOf(word, words, samples);
    if (twin != nullptr) page.recut.push_back(LettersFrom(*twin, word));
  }
}

}  // namespace dorvane
