#include "engine/words/page/returning_words.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <numeric>
#include <optional>
#include <ranges>
#include <span>
#include <string_view>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/known_word.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/engine_state.h"
#include "engine/runtime/median.h"
#include "engine/runtime/trace.h"
#include "engine/words/page/letter_shade.h"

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
  bool is_known;      // to a lexicon, as numbers are
  size_t times = 0;   // that the page has it
  size_t number = 0;  // that all of these share
};

using Words = EngineVector<Word>;

void CountWords(Words& words) {
  EngineVector<std::string_view> texts;
  texts.reserve(words.size());
  for (const Word& word : words) texts.push_back(word.text);
  std::ranges::sort(texts);
  for (Word& word : words) {
    const auto same = std::ranges::equal_range(texts, word.text);
    word.times = same.size();
    word.number = static_cast<size_t>(same.begin() - texts.begin());
  }
}

// One letter beside marks is no word: "I*" would come back for each "/*".
Words WordsOf(const PageWords& page) {
  constexpr std::string_view kMarks = ".,:;!?()\"'-\x91\x92\x93\x94";  // and curly quotes
  constexpr ptrdiff_t kFewestLetters = 2;
  Words words;
  for (const PageWord& word : page.words) {
    const size_t first = word.text.find_first_not_of(kMarks);
    if (first == word.text.npos || word.x_height <= 0) continue;
    const size_t end = word.text.find_last_not_of(kMarks) + 1;
    const std::string_view text = std::string_view(word.text).substr(first, end - first);
    if (std::ranges::count_if(text, IsLetterOrFigure) < kFewestLetters) continue;
    SelectZoneLanguage(word.zone, word.box);
    words.push_back({&word, first, text, {}, LexiconsAcceptString(text)});
    for (const PageCharacter& character : words.back().Characters()) {
      BoxUnion(words.back().box, character.box);
    }
  }
  CountWords(words);
  return words;
}

// --- Whether two words look the same ---

// How many characters must change to get from one to the other. `row` is room to count in.
int Distance(std::string_view a, std::string_view b, EngineVector<int>& row) {
  row.resize(b.size() + 1);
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

// Or in nothing. Whether a letter is a capital, its line tells better than another place, and so do
// the neighbours of what may be a figure: "od" may be a word, but 2s. 0d. is a price.
bool DifferInFormOnly(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, [](char one, char other) {
    const std::optional<LookAlike> look = LookAlikeOf(one), other_look = LookAlikeOf(other);
    return CharLexByte(static_cast<uint8_t>(one)) == CharLexByte(static_cast<uint8_t>(other)) ||
           (look && other_look && look->family == kRounds && other_look->family == kRounds);
  });
}

// Numbers differ in one figure, and nothing else tells them apart.
bool HasFigure(std::string_view text) {
  return std::ranges::any_of(text, IsFigure);
}

int32_t SlackInWidth(int32_t width) {
  constexpr int32_t kLeast = 3;  // pixels
  return kLeast + width / 40;
}

bool AreOfOneSize(const Rect& a, const Rect& b) {
  constexpr int32_t kSlackInHeight = 5;
  return std::abs(a.Width() - b.Width()) <= SlackInWidth(a.Width()) &&
         std::abs(a.Height() - b.Height()) <= kSlackInHeight;
}

// What the texts of two words tell is told once for all that have them, as a long page has most of
// its words many times.
class WordsByText {
 public:
  using Same = std::span<const Word* const>;  // words of one text, in the order of the page

  explicit WordsByText(const Words& words) : alike_(words.size()) {
    for (const Word& word : words) words_.push_back(&word);
    std::ranges::stable_sort(words_, {}, &Word::number);
    for (size_t i = 0; i < words_.size(); i += words_[i]->times) {
      if (!HasFigure(words_[i]->text)) texts_.push_back(TextOf(*words_[i]));
    }
  }

  // Those of each text that the word's may be instead.
  const EngineVector<Same>& Like(const Word& word) {
    std::optional<EngineVector<Same>>& alike = alike_[word.number];
    if (!alike) {
      alike.emplace();
      const Text own = TextOf(word);
      for (const Text& other : texts_) {
        if (MayBe(own, other)) alike->push_back(WordsWith(other.number, other.times));
      }
    }
    return *alike;
  }

 private:
  struct Text {
    uint64_t letters;          // a bit for each that it has; some share one
    int length, most_changes;  // that make it of another one
    int32_t narrowest, widest;
    size_t number, times;
    std::string_view text;
  };

  Same WordsWith(size_t number, size_t times) const { return Same(words_).subspan(number, times); }

  Text TextOf(const Word& word) const {
    uint64_t letters = 0;
    for (const char letter : word.text) letters |= uint64_t{1} << (letter & 63);
    const int length = static_cast<int>(word.text.size());
    const auto [narrowest, widest] = std::ranges::minmax(
        WordsWith(word.number, word.times) |
        std::views::transform([](const Word* same) { return same->box.Width(); }));
    return {letters, length,      (length + 1) / 2, narrowest,
            widest,  word.number, word.times,       word.text};
  }

  bool MayBe(const Text& own, const Text& other) {
    const int32_t slack = SlackInWidth(own.widest);
    return other.narrowest <= own.widest + slack && other.widest >= own.narrowest - slack &&
           std::popcount(own.letters & ~other.letters) <= other.most_changes &&
           std::popcount(other.letters & ~own.letters) <= other.most_changes &&
           other.number != own.number && !DifferInFormOnly(own.text, other.text) &&
           Distance(own.text, other.text, row_) <= other.most_changes;
  }

  EngineVector<const Word*> words_;  // one text after the other
  EngineVector<Text> texts_;
  EngineVector<std::optional<EngineVector<Same>>> alike_;  // by the number of a text
  EngineVector<int> row_;
};

// Where two words differ. Each has a letter there: what one has lost, a neighbour has taken.
struct DifferentPart {
  DifferentPart(const Word& a, const Word& b) {
    const size_t shorter = std::min(a.text.size(), b.text.size());
    while (front < shorter && a.text[front] == b.text[front]) ++front;
    while (back < shorter - front && a.text.rbegin()[back] == b.text.rbegin()[back]) ++back;
    if (front + back == shorter) --(front > 0 ? front : back);
  }

  std::span<const PageCharacter> Of(const Word& word) const {
    return word.Characters().subspan(front, word.text.size() - front - back);
  }

  size_t front = 0, back = 0;  // what both have
};

struct Shift {
  Shift operator-() const { return {-right, -down}; }

  int32_t right, down;
};

Rect Moved(const Rect& box, Shift by) {
  return {box.left + by.right, box.top + by.down, box.right + by.right, box.bottom + by.down};
}

// From one word to the same place in the other one, by the letters that both have.
Shift ShiftBetween(const Word& word, const Word& other, const DifferentPart& part) {
  EngineVector<int32_t> right, down;
  const auto add = [&](const Rect& from, const Rect& to) {
    right.push_back(to.left - from.left);
    down.push_back(to.bottom - from.bottom);
  };
  const auto letters = word.Characters(), others = other.Characters();
  for (size_t i = 0; i < part.front; ++i) add(letters[i].box, others[i].box);
  for (size_t i = 0; i < part.back; ++i) add(letters.rbegin()[i].box, others.rbegin()[i].box);
  if (right.empty()) add(word.box, other.box);
  return {Median(right), Median(down)};
}

// How much they differ there at most, in the place of a letter that one of them has. Once it's as
// much as `limit`, the rest isn't looked at.
float UnlikenessOf(const Word& word, const Word& other, const DifferentPart& part, float limit) {
  const Shift shift = ShiftBetween(word, other, part);
  EngineVector<Rect> letters;
  for (const PageCharacter& letter : part.Of(word)) letters.push_back(letter.box);
  for (const PageCharacter& letter : part.Of(other)) letters.push_back(Moved(letter.box, -shift));
  const Rect all = RectListBounds(letters);
  const float cell_size = word.of->CellSize();
  float most = 0;
  for (const Rect& letter : letters) {
    const Rect box = {letter.left, all.top, letter.right, all.bottom};
    const LetterShade shade(box, cell_size), of_other(Moved(box, shift), cell_size);
    most = std::max(most, shade.PartUnlike(of_other));
    if (most >= limit) break;
  }
  return most;
}

// --- Which of two readings it has ---

int32_t LeastConfidence(std::span<const PageCharacter> letters) {
  return std::ranges::min(letters, {}, &PageCharacter::confidence).confidence;
}

// Lexicons know few names, and most short ones have a known word beside them.
bool MayBeShortName(std::string_view text) {
  constexpr size_t kLongest = 5;
  return text.size() <= kLongest && IsCapital(text[0]);
}

// A word of the lexicon, too, may be another one, but only where these of its letters aren't quite
// sure: the "cl" of "closed" is a fairly good d. So may a short name: "Kehl" is no "Kohl". And
// short words are as soon changed into a wrong word as into the right one.
bool IsDoubtful(const Word& word, std::span<const PageCharacter> letters) {
  constexpr size_t kShort = 2;
  constexpr int32_t kSure = 800;
  if (!word.is_known && !MayBeShortName(word.text)) return true;
  return (!word.is_known || word.text.size() > kShort) && LeastConfidence(letters) < kSure;
}

// How odd the letters of a word are. Each is looked at once, however many words are like it.
class Oddness {
 public:
  Oddness(const Word& word, const PageAlphabet& alphabet)
      : word_(word), alphabet_(alphabet), known_(word.text.size()) {}

  // Of the oddest letter there.
  float In(const DifferentPart& part) {
    float most = 0;
    for (size_t place = part.front; place < known_.size() - part.back; ++place) {
      if (!known_[place]) known_[place] = alphabet_.OddnessOf(*word_.of, word_.first + place);
      most = std::max(most, *known_[place]);
    }
    return most;
  }

 private:
  const Word& word_;
  const PageAlphabet& alphabet_;
  EngineVector<std::optional<float>> known_;
};

// How much two words may differ that are the same one. "Mill" and "Hill" are both names, and differ
// little: the better the letters of a known word read, the more it must look like the other one.
float MostUnlikeness(const Word& word, const DifferentPart& part) {
  constexpr float kMost = 0.12f, kLessIfSure = 0.04f;
  if (!word.is_known) return kMost;
  return kMost - kLessIfSure * static_cast<float>(LeastConfidence(part.Of(word))) / kFullConfidence;
}

// Whether a letter of the word looks like no other of its kind, while those of the other one do or
// are far less odd. In small print, "out" and "not" differ little: a known word must look more like
// the other one than its letters do like theirs.
bool HasLettersOf(const Word& other, const Word& word, const DifferentPart& part, float oddness,
                  const PageAlphabet& alphabet) {
  constexpr float kMostOdd = 2 * PageAlphabet::kOdd;
  float limit = MostUnlikeness(word, part);
  if (word.is_known) limit = std::min(limit, oddness);
  if (UnlikenessOf(word, other, part, limit) >= limit) return false;
  return Oddness(other, alphabet).In(part) <= std::clamp(oddness / 2, PageAlphabet::kOdd, kMostOdd);
}

// Of two words that a lexicon knows the one that returns more often is the right one. If none does,
// it's the one whose letters are much surer.
bool IsBetterProven(const Word& other, const Word& word, const DifferentPart& part) {
  constexpr int32_t kMuchSurer = 100;
  if (!word.is_known) return true;
  if (other.times != word.times) return other.times > word.times;
  return LeastConfidence(part.Of(other)) >= LeastConfidence(part.Of(word)) + kMuchSurer;
}

// The word elsewhere on the page that this one is: only that one has the letters that are printed
// here. Null where there is none. No word of the lexicon is one that is none.
const Word* TwinOf(const Word& word, WordsByText& words, const PageAlphabet& alphabet) {
  if (!IsDoubtful(word, word.Characters())) return nullptr;
  Oddness oddness(word, alphabet);
  EngineVector<const Word*> alike;
  for (const WordsByText::Same same : words.Like(word)) {
    const Word& first = *same.front();
    const DifferentPart part(word, first);
    if ((word.is_known && first.times < word.times) || !IsDoubtful(word, part.Of(word))) continue;
    const size_t before = alike.size();
    for (const Word* other : same) {
      if (AreOfOneSize(word.box, other->box)) alike.push_back(other);
    }
    if (alike.size() > before &&
        (oddness.In(part) <= PageAlphabet::kOdd || LosesWord(word.text, first.text))) {
      alike.resize(before);
    }
  }
  std::ranges::sort(alike);  // in the order of the page
  for (const Word* other : alike) {
    const DifferentPart part(word, *other);
    if (IsBetterProven(*other, word, part) &&
        HasLettersOf(*other, word, part, oddness.In(part), alphabet)) {
      return other;
    }
  }
  return nullptr;
}

// The letters of the twin where both differ, as they stand in the word.
RecutLetters LettersFrom(const Word& twin, const Word& word) {
  const DifferentPart part(word, twin);
  const Shift shift = ShiftBetween(twin, word, part);
  RecutLetters letters{.rule = "returning words"};
  for (const PageCharacter& letter : part.Of(word)) letters.read.push_back(letter.box);
  for (const PageCharacter& letter : part.Of(twin)) {
    letters.boxes.push_back(Moved(letter.box, shift));
  }
  letters.meant = twin.text.substr(part.front, letters.boxes.size());
  return letters;
}

}  // namespace

void MendReturningWords(PageWords& page, const PageAlphabet& alphabet) {
  constexpr size_t kWordsPerUnit = 100;
  const Words words = WordsOf(page);
  WordsByText by_text(words);
  for (size_t i = 0; i < words.size(); ++i) {
    const Word& word = words[i];
    if (i % kWordsPerUnit == kWordsPerUnit - 1) {
      TraceStep(TraceStepCode::kWorkUnit);
      if (StateHasAny(EngineState::kCancelRequested)) return;
    }
    if (word.of->is_final) continue;
    SelectZoneLanguage(word.of->zone, word.box);
    const Word* twin = TwinOf(word, by_text, alphabet);
    if (twin != nullptr) page.recut.push_back(LettersFrom(*twin, word));
  }
}

}  // namespace dorvane
