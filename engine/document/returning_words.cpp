#include "engine/document/returning_words.h"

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
#include "engine/classify/reading_listener.h"
#include "engine/classify/zone_language.h"
#include "engine/document/document_queries.h"
#include "engine/document/word_patterns.h"
#include "engine/document/word_picture.h"

namespace dorvane {
namespace {

// Without the marks around it.
struct PageWord {
  std::span<const DocChar> Characters() const {
    return ZoneCharacters(*zone, first, first + static_cast<int32_t>(text.size()) - 1);
  }

  DocZone* zone;
  int32_t first;  // position
  EngineString text;
  Rect box;
  bool is_known;  // to a lexicon
  bool is_italic;
};

using PageWords = EngineVector<PageWord>;

bool IsItalic(const DocZone& zone, int32_t position) {
  const DocFontStyle style = DocFontOrDefault(FontAtPosition(zone, position)).style;
  return style == DocFontStyle::kItalic || style == DocFontStyle::kBoldItalic;
}

void AddWord(DocZone& zone, int32_t first, int32_t end, PageWords& words) {
  constexpr int32_t kFewCharacters = 2;
  const auto is_mark = [&zone](int32_t position) {
    constexpr std::string_view kMarks = ".,;:!?()\"'-";
    return kMarks.find(static_cast<char>(zone.characters[position].code)) != kMarks.npos;
  };
  while (first < end && is_mark(end - 1)) --end;
  while (first < end && is_mark(first)) ++first;
  if (end - first < kFewCharacters) return;
  PageWord word{&zone, first, {}, {}, false, IsItalic(zone, first)};
  for (const DocChar& character : ZoneCharacters(zone, first, end - 1)) {
    word.text += static_cast<char>(character.code);
    BoxUnion(word.box, character.box);
  }
  word.is_known = LexiconsAcceptString(word.text);
  words.push_back(std::move(word));
}

PageWords WordsOf(DocPage& page) {
  PageWords words;
  for (DocZone& zone : page.zones) {
    for (DocLine& line : zone.lines) {
      if (line.IsDeleted()) continue;
      int32_t first = line.first_position;
      for (const WhiteMarkup& white : line.whites) {
        AddWord(zone, std::exchange(first, white.position), white.position, words);
      }
      AddWord(zone, first, line.last_position + 1, words);
    }
  }
  return words;
}

// A word of the lexicon, too, may be another one. Where none of its letters is in doubt, it isn't,
// and short ones are as soon changed into a wrong word as into the right one.
bool IsDoubtful(const PageWord& word) {
  constexpr size_t kShort = 2;
  constexpr int16_t kSure = 990;  // as nearly all letters of clean pages are
  return !word.is_known ||
         (word.text.size() > kShort &&
          std::ranges::min(word.Characters(), {}, &DocChar::confidence).confidence < kSure);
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

bool MayBeSame(const PageWord& word, const PageWord& other) {
  constexpr int kSlackInWidth = 3, kSlackInHeight = 5;
  const int32_t width = word.box.Width();
  return std::abs(other.box.Width() - width) <= kSlackInWidth + width / 40 &&
         std::abs(other.box.Height() - word.box.Height()) <= kSlackInHeight &&
         !DifferInCaseOnly(word.text, other.text) &&
         2 * Distance(word.text, other.text) <= static_cast<int>(other.text.size()) + 1;
}

// In each letter of the first one.
bool LooksLike(const PageWord& word, const WordPicture& picture, const WordPicture& other,
               WordPicture::Shift shift) {
  constexpr float kMostDifference = 0.12f;  // twice what wear does to most letters
  return std::ranges::all_of(word.Characters(), [&](const DocChar& letter) {
    return picture.DifferenceFrom(other, shift, letter.box.left - 1, letter.box.right + 1,
                                  kMostDifference) <= kMostDifference;
  });
}

bool LookTheSame(const PageWord& a, const PageWord& b) {
  const WordPicture picture_a(a.box), picture_b(b.box);
  const WordPicture::Shift shift = picture_a.ShiftTo(picture_b);
  return LooksLike(a, picture_a, picture_b, shift) && LooksLike(b, picture_b, picture_a, -shift);
}

// --- Which of two readings it has ---

// How the page prints a character, by the known words that have it.
class LetterSamples {
 public:
  struct Sample {
    const PageWord* word;
    Rect box;
    WordPicture picture;
  };

  explicit LetterSamples(const PageWords& words) : words_(words) {}

  const EngineVector<Sample>& Of(uint8_t code) {
    std::optional<EngineVector<Sample>>& samples = samples_[code];
    if (!samples) samples = Find(code);
    return *samples;
  }

 private:
  EngineVector<Sample> Find(uint8_t code) const {
    constexpr size_t kEnough = 24;
    EngineVector<Sample> samples;
    for (const PageWord& word : words_) {
      if (!word.is_known || word.text.find(static_cast<char>(code)) == word.text.npos) continue;
      for (const DocChar& letter : word.Characters()) {
        if (letter.code == code) samples.push_back({&word, letter.box, WordPicture(letter.box)});
      }
      if (samples.size() >= kEnough) break;
    }
    return samples;
  }

  const PageWords& words_;
  std::array<std::optional<EngineVector<Sample>>, 256> samples_;
};

// How little a letter of the word looks like those of its kind in others. Looks no further when one
// is as near as `enough`.
float OddnessOf(const DocChar& letter, const PageWord& word, LetterSamples& samples, float enough,
                float without_others) {
  constexpr int kMostOthers = 12;
  std::optional<WordPicture> picture;
  int count = 0;
  float least = std::numeric_limits<float>::infinity();
  for (const LetterSamples::Sample& other : samples.Of(letter.code)) {
    const int32_t wider = other.box.Width() - letter.box.Width();
    const int32_t higher = other.box.Height() - letter.box.Height();
    if (std::abs(higher) > 3 + letter.box.Height() / 8 || other.word->text == word.text) continue;
    if (other.word->is_italic != word.is_italic) continue;  // an a has two forms, but a u has one
    if (!picture) picture.emplace(letter.box);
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

// Of the oddest letter there. Within a word, marks are odd.
float OddnessIn(const DifferentPart& part, const PageWord& word, LetterSamples& samples,
                float enough, float without_others) {
  float most = 0;
  for (size_t i = part.front; i < word.text.size() - part.back; ++i) {
    const DocChar& letter = word.Characters()[i];
    const bool is_mark = !CharClassTest(letter.code, kLetterOrDigit);
    most = std::max(most, is_mark ? 1 : OddnessOf(letter, word, samples, enough, without_others));
  }
  return most;
}

// Numbers differ in one figure, and nothing else tells them apart.
bool HasFigure(const PageWord& word) {
  return std::ranges::any_of(word.Characters(), IsDigit);
}

// Of two words that a lexicon knows the one that returns more often is the right one.
bool IsMoreCommon(const PageWord& word, const PageWord& other, const PageWords& words) {
  return word.is_known && std::ranges::count(words, word.text, &PageWord::text) >
                              std::ranges::count(words, other.text, &PageWord::text);
}

// The word elsewhere on the page that this one is: only that one has the letters that are printed
// here. Null where there is none. No word of the lexicon is one that is none.
const PageWord* TwinOf(const PageWord& word, const PageWords& words, LetterSamples& samples) {
  constexpr float kOdd = 0.04f, kClear = 3;
  for (const PageWord& other : words) {
    if (!MayBeSame(word, other) || HasFigure(other) || LosesWord(word.text, other.text) ||
        !MayBeReadAs(*word.zone, word.Characters(), other.text) ||
        IsMoreCommon(word, other, words) || !LookTheSame(word, other)) {
      continue;
    }
    const DifferentPart part(word.text, other.text);
    const float oddness = OddnessIn(part, word, samples, kOdd, 0);
    if (oddness > kOdd && oddness > kClear * OddnessIn(part, other, samples, 0, kOdd)) {
      return &other;
    }
  }
  return nullptr;
}

// --- Taking over a reading ---

// The letters of the twin, where they stand in the word.
EngineVector<DocChar> LettersFrom(const PageWord& twin, const PageWord& word) {
  const std::span<const DocChar> letters = twin.Characters();
  EngineVector<DocChar> moved(letters.begin(), letters.end());
  const int32_t right = word.box.left - twin.box.left, down = word.box.top - twin.box.top;
  for (DocChar& letter : moved) {
    letter.box.left += right;
    letter.box.right += right;
    letter.box.top += down;
    letter.box.bottom += down;
  }
  return moved;
}

}  // namespace

void MendReturningWords(DocPage& page) {
  struct Mend {
    const PageWord* word;
    EngineVector<DocChar> letters;
  };
  const PageWords words = WordsOf(page);
  LetterSamples samples(words);
  EngineVector<Mend> mends;
  for (const PageWord& word : words) {
    if (!IsDoubtful(word)) continue;
    SelectZoneLanguage(word.zone->id, word.box);
    const PageWord* twin = TwinOf(word, words, samples);
    if (twin == nullptr) continue;
    mends.push_back({&word, LettersFrom(*twin, word)});
    ReportPageRule(word.box, "returning words", twin->text);
  }
  // From the last one, as those behind it move.
  while (!mends.empty()) {
    const auto& [word, letters] = mends.back();
    ReplaceCharacters(*word->zone, word->first, static_cast<int32_t>(word->text.size()), letters);
    mends.pop_back();
  }
}

}  // namespace dorvane
