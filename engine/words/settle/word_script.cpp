#include "engine/words/settle/word_script.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/accent_pieces.h"
#include "engine/words/measure/letter_gaps.h"

namespace dorvane {
namespace {

enum class Script { kNone, kOwn, kLatin };

bool IsLetter(char c) {
  return CharClassTest(static_cast<uint8_t>(c), kLetterClass);
}

// The second part of a Russian ы is read as a letter that the language doesn't have.
Script ScriptOf(char c) {
  constexpr int kFirstOfCodePage = 0x80;
  const int code = static_cast<uint8_t>(c);
  if (!IsLetter(c)) return Script::kNone;
  if (code < kFirstOfCodePage) return Script::kLatin;
  return CharIsScriptLetter(code) ? Script::kNone : Script::kOwn;
}

bool IsIn(const Guess& guess, Script script) {
  const std::string_view text = guess.Text();
  return !text.empty() &&
         std::ranges::all_of(text, [script](char c) { return ScriptOf(c) == script; });
}

Guess* FindIn(const Letter& letter, Script script) {
  Guess* guess = letter.guesses;
  while (guess != nullptr && !IsIn(*guess, script)) guess = guess->next;
  return guess;
}

bool ReadsLetter(const Letter& letter) {
  return letter.guesses != nullptr && !letter.guesses->Text().empty() &&
         IsLetter(letter.guesses->text[0]);
}

// --- Which script it is ---

// How well the letters read in each of the two, summed up.
struct ScriptVote {
  int Lead(Script script) const { return script == Script::kOwn ? own - latin : latin - own; }

  int own = 0, latin = 0;
  int letters = 0;
};

bool IsSpelledAs(const Guess& latin, const Guess& own, CharSpelling kind) {
  CharSpellings spellings(latin.FirstCode(), kind);
  while (spellings.Next()) {
    if (own.Text() == spellings.text) return true;
  }
  return false;
}

// An a is the same letter to the eye in both. An m looks like a Russian т in italics alone: in
// upright print, a т that comes with an m is none.
void Count(const Letter& letter, bool is_italic, ScriptVote& vote) {
  constexpr int kFarAhead = 50;
  if (!ReadsLetter(letter)) return;
  ++vote.letters;
  const Guess *own = FindIn(letter, Script::kOwn), *latin = FindIn(letter, Script::kLatin);
  if (own != nullptr && latin != nullptr) {
    if (IsSpelledAs(*latin, *own, kTemplateSpelling)) return;
    if (!is_italic && own->confidence < latin->confidence + kFarAhead &&
        IsSpelledAs(*latin, *own, kReadingSpelling)) {
      own = nullptr;
    }
  }
  if (own != nullptr) vote.own += own->confidence;
  if (latin != nullptr) vote.latin += latin->confidence;
}

ScriptVote VoteOf(const WordChunk& word, const Letter* first, const Letter* end) {
  ScriptVote vote;
  const bool is_italic = WordIsItalic(word);
  for (const Letter* letter = first; letter != end; letter = letter->next) {
    Count(*letter, is_italic, vote);
  }
  return vote;
}

// Letters that all look alike in both scripts tell nothing.
Script ClearScriptOf(const ScriptVote& vote) {
  constexpr int kClearLead = 400;
  return vote.Lead(Script::kLatin) >= kClearLead ? Script::kLatin
         : vote.Lead(Script::kOwn) >= kClearLead ? Script::kOwn
                                                 : Script::kNone;
}
Script ClearScriptOf(const WordChunk& word) {
  return ClearScriptOf(VoteOf(word, word.letters, nullptr));
}

// Whether the first word that tells, on either side, is Latin.
bool IsBesideLatin(const WordChunk& word) {
  for (WordChunk* WordChunk::*const side : {&WordChunk::previous, &WordChunk::next}) {
    const WordChunk* other = word.*side;
    while (other != nullptr && ClearScriptOf(*other) == Script::kNone) other = other->*side;
    if (other != nullptr && ClearScriptOf(*other) == Script::kLatin) return true;
  }
  return false;
}

// --- Reading in it ---

Guess* ReadAgainIn(const WordChunk& word, Letter& letter, Script script) {
  constexpr int kCandidates = 4;
  EngineVector<int> wanted;
  for (int code = 'A'; code < 256; ++code) {
    const char character = static_cast<char>(code);
    if (ScriptOf(character) == script) wanted.push_back(code);
  }
  ChooseBlobCandidatesFor(letter, word, kCandidates, wanted);
  return FindIn(letter, script);
}

void ReadIn(const WordChunk& word, Letter& letter, Script script) {
  if (!ReadsLetter(letter) || IsIn(*letter.guesses, script)) return;
  Guess* guess = FindIn(letter, script);
  if (guess == nullptr) guess = ReadAgainIn(word, letter, script);
  if (guess != nullptr) LetterMakeFirstGuess(letter, guess, 0);
}

bool Reads(const Letter& letter, int code) {
  return letter.guesses != nullptr && letter.guesses->FirstCode() == code;
}

// Addresses and the C of degrees are Latin wherever they stand.
bool IsAlwaysLatin(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (Reads(*letter, '@') || (Reads(*letter, kDegreeSign) && letter->next != nullptr))
      return true;
  }
  return false;
}

// Names of models and numbers of articles are Latin in all countries, if their letters allow:
// "AB-410" and "X5", but "Т-34". What stands behind a number is a unit or a house's letter, and a
// longer row of letters is a word: "СТРОКА1".
bool IsCode(const WordChunk& word) {
  constexpr int kMostLetters = 4;
  int letters = 0;
  bool has_digit = false, has_hyphen = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (ReadsLetter(*letter)) {
      if (!FirstReadingIs(letter, kCapital)) return false;
      ++letters;
    } else if (letters > 0 && !has_digit) {
      has_digit = FirstReadingIs(letter, kDigit);
      has_hyphen |= FirstReadingIs(letter, kHyphenMark);
      if (!has_digit && !has_hyphen) return false;
    } else if (letters == 0 && FirstReadingIs(letter, kDigit)) {
      return false;
    }
  }
  return has_digit && letters <= kMostLetters && (letters > 1 || !has_hyphen);
}

// The parts of "USB-кабель" are words for themselves. One that tells nothing goes with the others,
// as in "USB-C".
void DecidePart(const WordChunk& word, Letter* first, const Letter* end) {
  const ScriptVote vote = VoteOf(word, first, end);
  if (vote.letters == 0) return;
  Script script = ClearScriptOf(vote);
  if (script == Script::kNone) script = ClearScriptOf(word);
  // The only letter of "GNOME" that tells is the G.
  constexpr int kSlightLead = 150;
  const bool leads = vote.Lead(Script::kLatin) >= kSlightLead;
  const bool is_latin = IsAlwaysLatin(word) || script == Script::kLatin ||
                        (script == Script::kNone && (leads || IsCode(word) || IsBesideLatin(word)));
  for (Letter* letter = first; letter != end; letter = letter->next) {
    ReadIn(word, *letter, is_latin ? Script::kLatin : Script::kOwn);
  }
}

bool MixesScripts(const WordChunk& word) {
  bool has_own = false, has_other = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!ReadsLetter(*letter)) continue;
    (IsIn(*letter->guesses, Script::kOwn) ? has_own : has_other) = true;
  }
  return has_own && has_other;
}

// --- Languages that share the Latin alphabet ---

// Names bring letters of other languages into a text. They are rarer than its own ones.
void PreferOwnLetters(WordChunk& word) {
  const auto is_foreign = [](const Guess& guess) {
    return std::ranges::any_of(guess.Text(), [](char c) {
      return IsLetter(c) && CharIsScriptLetter(static_cast<uint8_t>(c));
    });
  };
  constexpr int kFarBehind = 300;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* guess = letter->guesses;
    if (guess == nullptr || !is_foreign(*guess) || HasInkOfAccent(*letter)) continue;
    while (guess != nullptr && (is_foreign(*guess) || !IsLetter(guess->text[0]))) {
      guess = guess->next;
    }
    if (guess != nullptr && guess->confidence + kFarBehind > letter->guesses->confidence) {
      LetterMakeFirstGuess(*letter, guess, 0);
    }
  }
}

}  // namespace

void WordScriptDecide(WordChunk& word) {
  const int32_t code_page = StatusGet(StatusWord::kCodePage);
  const bool is_known = (word.flags & kMatchedLexicon) != 0;
  if (code_page != kGreekCodePage && code_page != kCyrillicCodePage) {
    if (!is_known) PreferOwnLetters(word);
    return;
  }
  // The English "more" is a word in Russian letters, too.
  const bool is_other = ClearScriptOf(word) == Script::kLatin && IsBesideLatin(word);
  if (is_known && !is_other && !MixesScripts(word) && !IsAlwaysLatin(word) && !IsCode(word)) return;
  for (Letter* first = word.letters; first != nullptr;) {
    Letter* end = first;
    while (end != nullptr && !FirstReadingIs(end, kHyphenMark)) end = end->next;
    DecidePart(word, first, end);
    first = end != nullptr ? end->next : nullptr;
  }
}

}  // namespace dorvane
