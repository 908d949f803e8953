#include "engine/words/verify/misread_letters.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_walk.h"

namespace dorvane {
namespace {

constexpr char kUnread = static_cast<char>(kRejectedCode);

struct ReadLetter {
  bool IsMark() const {
    return !is_weak && !CharClassTest(static_cast<uint8_t>(reading), kLetterOrDigit);
  }

  Letter* letter;
  char reading;
  bool is_weak;  // it may be anything
};
using ReadLetters = EngineVector<ReadLetter>;

// Worn letters look like marks, too, but are higher than most.
ReadLetter AsRead(Letter& letter, int word_height) {
  constexpr int kWeak = 300;
  if (letter.guesses == nullptr || letter.guesses->FirstCode() == kRejectedCode) {
    return {&letter, kUnread, true};
  }
  const Guess& first = *letter.guesses;
  const bool may_be_letter =
      FirstReadingIs(&letter, kLetterOrDigit) || 2 * letter.box.Height() > word_height;
  // The 3 of "y3" isn't as sure as others, for its place alone.
  const bool is_weak = first.confidence < kWeak && (first.marks & kRaisedReading) == 0;
  return {&letter, first.text[0], may_be_letter && is_weak};
}

// An i without its dot, and an r or t without its arm, look like an old-style 1. What is higher is
// an l. But behind capitals "1o" ends a code, as in HU10.
void ForgetOnesAmongLetters(ReadLetters& letters, int x_height) {
  constexpr size_t kShortest = 4;
  if (letters.size() < kShortest) return;
  const auto is_of = [](const ReadLetter& letter, uint32_t classes) {
    return CharClassTest(static_cast<uint8_t>(letter.reading), classes);
  };
  for (size_t i = 1; i + 1 < letters.size(); ++i) {
    const bool may_be_ten =
        i + 2 == letters.size() && letters[i + 1].reading == 'o' && is_of(letters[i - 1], kCapital);
    if (letters[i].reading == '1' && !may_be_ten && is_of(letters[i - 1], kLetterClass) &&
        is_of(letters[i + 1], kSmallLetter)) {
      Letter* const letter = letters[i].letter;
      const bool is_l = x_height > 0 && 3 * letter->box.Height() >= 4 * x_height;
      letters[i] = {letter, is_l ? 'l' : kUnread, !is_l};
    }
  }
}

// The letters of a word without the marks around it. None in one with a hyphen or with letters that
// were read as several.
ReadLetters LettersOfWord(const WordChunk& word) {
  ReadLetters letters;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const bool is_single = letter->guesses == nullptr || letter->guesses->IsSingleChar();
    if (!is_single || FirstReadingIs(letter, kHyphenMark)) return {};
    letters.push_back(AsRead(*letter, word.box.Height()));
    if (letters.size() == 1 && letters[0].IsMark()) letters.clear();
  }
  while (!letters.empty() && letters.back().IsMark()) letters.pop_back();
  ForgetOnesAmongLetters(letters, XHeightOf(word));
  return letters;
}

// Lexicons know few names, and no half of a word that was broken at a line's end. What reads well
// there is right.
bool MayDoubtClearLetters(const WordChunk& word, const ReadLetters& letters) {
  constexpr size_t kShortest = 5;
  return word.previous != nullptr && letters.size() >= kShortest &&
         std::ranges::all_of(letters, [](const ReadLetter& letter) {
           return letter.reading == kUnread ||
                  CharClassTest(static_cast<uint8_t>(letter.reading), kSmallLetter);
         });
}

// All words of the lexicons that have other letters in so many places.
class WordSearch {
 public:
  WordSearch(const ReadLetters& letters, std::string_view alphabet, bool doubts_clear_letters)
      : letters_(letters), alphabet_(alphabet), doubts_clear_letters_(doubts_clear_letters) {}

  const EngineVector<std::string>& Find(size_t changes) {
    found_.clear();
    const ZoneLexicons* zone = CurrentZoneLexicons();
    if (zone == nullptr) return found_;
    for (const Lexicon* lexicon : zone->lexicons) {
      if (const auto start = LexiconCursorAtClass(*lexicon, 0)) Walk(*lexicon, *start, changes);
    }
    return found_;
  }

 private:
  // Goes on behind the letters of text_.
  void Walk(const Lexicon& lexicon, LexiconCursor cursor, size_t changes) {
    const size_t place = text_.size();
    if (place == letters_.size()) {
      const bool is_new = std::ranges::find(found_, text_) == found_.end();
      if (changes == 0 && is_new && LexiconCursorAccept(lexicon, cursor) != 0) {
        found_.push_back(text_);
      }
      return;
    }
    const auto step = [&](char character, size_t changes_left) {
      LexiconCursor next = cursor;
      if (!LexiconCursorStep(lexicon, static_cast<uint8_t>(character), next)) return;
      text_ += character;
      Walk(lexicon, next, changes_left);
      text_.pop_back();
    };
    const auto& [letter, reading, is_weak] = letters_[place];
    if (reading != kUnread) step(reading, changes);
    if (changes == 0 || !(is_weak || doubts_clear_letters_)) return;
    for (const char character : alphabet_) {
      if (character != reading) step(character, changes - 1);
    }
  }

  const ReadLetters& letters_;
  const std::string_view alphabet_;
  const bool doubts_clear_letters_;
  std::string text_;
  EngineVector<std::string> found_;
};

int LikenessTo(char character, const WordChunk& word, Letter& letter) {
  if (const Guess* known = LetterFindGuess(letter, {&character, 1})) return known->confidence;
  if (!letter.HasInk()) return 0;
  const int code = static_cast<uint8_t>(character);
  ChooseBlobCandidatesFor(letter, word, 1, {&code, 1});
  Guess* const added = LetterFindGuess(letter, {&character, 1});
  if (added == nullptr) return 0;
  const int confidence = added->confidence;
  LetterDetachGuess(letter, added);
  GuessFree(added);
  return confidence;
}

// How much the letters that the text changes look like those it has; 0 when one hardly does.
int Likeness(const std::string& text, const WordChunk& word, const ReadLetters& letters) {
  constexpr int kLeast = 200, kLeastOfUnread = 160, kLeastPercent = 40;
  int lowest = kFullConfidence;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto& [letter, reading, is_weak] = letters[i];
    if (text[i] == reading) continue;
    const int likeness = LikenessTo(text[i], word, *letter);
    const int own = LetterTopConfidence(letter);
    if (likeness < (reading == kUnread ? kLeastOfUnread : kLeast) ||
        100 * likeness < kLeastPercent * own || IsSurelyOther(*letter, likeness)) {
      return 0;
    }
    lowest = std::min(lowest, likeness);
  }
  return lowest;
}

bool ChangesOnlyWeakLetters(const std::string& text, const ReadLetters& letters) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != letters[i].reading && !letters[i].is_weak) return false;
  }
  return true;
}

// Empty when none of the words will do.
std::string MostLikely(const EngineVector<std::string>& words, const WordChunk& word,
                       const ReadLetters& letters) {
  std::string best;
  int highest = 0;
  for (const std::string& text : words) {
    const int likeness = Likeness(text, word, letters);
    if (likeness <= highest) continue;
    highest = likeness;
    best = text;
  }
  if (best.empty() && words.size() == 1 && ChangesOnlyWeakLetters(words[0], letters)) {
    return words[0];
  }
  return best;
}

// Lexicons don't tell capitals from small letters. All but the first are as the others of the word,
// and a small m or the like is only as high as the lowest of them.
bool IsCapitalInWord(const ReadLetters& letters, const Letter& letter, int code) {
  int lowest = letter.box.Height();
  for (const ReadLetter& other : letters) {
    if (other.letter == letters[0].letter || other.letter == &letter) continue;
    if (FirstReadingIs(other.letter, kCapital)) return true;
    lowest = std::min(lowest, other.letter->box.Height());
  }
  return &letter == letters[0].letter && CharExtentTest(code, kTopAtXLine) &&
         5 * letter.box.Height() > 6 * lowest;
}

void Prefer(const std::string& text, const ReadLetters& letters) {
  for (size_t i = 0; i < text.size(); ++i) {
    const auto& [letter, reading, is_weak] = letters[i];
    if (text[i] == reading) continue;
    const int code = static_cast<uint8_t>(text[i]);
    const int confidence = LetterTopConfidence(letter);
    GuessInsertCode(*letter, IsCapitalInWord(letters, *letter, code) ? CharAltCode(code) : code,
                    confidence, kFromConfusables);
  }
}

}  // namespace

bool MendMisreadLetters(WordChunk& word) {
  constexpr size_t kLettersForAChange = 5, kMostChanges = 2, kShortestWithHole = 3;
  const CharacterSet* set = CurrentCharacterSet();
  if (set == nullptr || (word.flags & kMatchedLexicon) != 0) return false;
  const ReadLetters letters = LettersOfWord(word);
  const bool has_hole = std::ranges::find(letters, kUnread, &ReadLetter::reading) != letters.end();
  const size_t most_changes =
      std::clamp<size_t>(letters.size() / kLettersForAChange,
                         has_hole && letters.size() >= kShortestWithHole, kMostChanges);
  const std::string_view alphabet(set->letters_by_frequency, sizeof set->letters_by_frequency);
  WordSearch search(letters, alphabet.substr(0, alphabet.find(char{0})),
                    MayDoubtClearLetters(word, letters));
  for (size_t changes = 1; changes <= most_changes; ++changes) {
    const std::string text = MostLikely(search.Find(changes), word, letters);
    if (text.empty()) continue;
    Prefer(text, letters);
    return true;
  }
  return false;
}

}  // namespace dorvane
