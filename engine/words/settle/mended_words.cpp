#include "engine/words/settle/mended_words.h"

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/known_word.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/text_characters.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/building/word_building.h"
#include "engine/words/cut/accent_pieces.h"
#include "engine/words/cut/letter_building.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/words/settle/digit_runs.h"
#include "engine/words/verify/misread_letters.h"
#include "engine/words/verify/print_clarity.h"
#include "engine/words/verify/text_language.h"
#include "engine/words/verify/word_verification.h"

namespace dorvane {
namespace {

// Looks the word up as it reads now. What the lexicons know well is stored at once.
bool StoreIfKnown(WordChunk& word) {
  const WordVerdict verdict = VerifyWordScore(word, kFinalRun);
  if ((verdict.flags & kMatchedLexicon) == 0 ||
      (static_cast<uint32_t>(verdict.word_class) & kFallbackWord) != 0) {
    return false;
  }
  WordChunk* verified = &word;
  VerifyWord(verified, kFinalRun);
  return true;
}

// What a letter hardly looks like isn't its meaning.
bool IsNear(const Guess& guess, const Letter& letter) {
  constexpr int kFarBehind = 200;
  return guess.confidence + kFarBehind >= letter.guesses->confidence;
}

int LettersWithoutMarks(const WordChunk& word) {
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    count += FirstReadingIs(letter, kLetterOrDigit);
  }
  return count;
}

// A letter that reads so clearly has lost nothing.
bool IsWhole(const Letter& letter) {
  constexpr int kClear = 900;
  return LetterTopConfidence(&letter) >= kClear;
}

// --- Two letters that are one ---

// The other half of a letter that may have been read as two: the next one, or itself where it reads
// as both. Null for none: "incl." is no "ind.", as halves stand closer together than letters.
const Letter* SecondHalf(const WordChunk& word, const Letter& first) {
  if (first.Text().size() == 2) return &first;
  const Letter* next = first.next;
  if (first.Text().size() != 1 || next == nullptr || next->Text().size() != 1) return nullptr;
  const int32_t gap = next->box.left - first.box.right;
  return gap <= 0 || 2 * gap < SpacingOf(word).letter_gap ? next : nullptr;
}

// The letter that both halves look like; 0 for most. What reads as "rr" may be an m, too, if it
// looks as much like "rn".
char WholeLetter(const Letter& first, const Letter& second) {
  if (&first != &second) return LetterLikeBoth(first.Text()[0], second.Text()[0]);
  for (const Guess* guess = first.guesses; guess != nullptr; guess = guess->next) {
    const std::string_view text = guess->Text();
    const char whole =
        text.size() == 2 && IsNear(*guess, first) ? LetterLikeBoth(text[0], text[1]) : '\0';
    if (whole != 0) return whole;
  }
  return '\0';
}

// Joins halves from this letter on, if a lexicon then knows the word around the last that was
// joined. It stands at `joined` in `text`, as the letters before read.
bool JoinHalves(WordChunk& word, Letter* letter, std::string text, size_t joined, int most) {
  if (letter == nullptr) return joined < text.size() && IsKnownWord(RunAround(text, joined));
  const size_t place = text.size();
  text += letter->Text();
  if (JoinHalves(word, letter->next, text, joined, most)) return true;
  const Letter* second = most > 0 ? SecondHalf(word, *letter) : nullptr;
  const char whole = second != nullptr ? WholeLetter(*letter, *second) : '\0';
  if (whole == 0) return false;
  text.replace(place, text.npos, 1, whole);
  if (!JoinHalves(word, second->next, text, place, most - 1)) return false;
  WordMergeLettersAs(word, letter, second, {&whole, 1}, LetterTopConfidence(letter));
  return true;
}

// "rnodern" is modern. Where a type's thin strokes are lost, "cornrnon" is common.
bool DigraphResplitPass(WordChunk& word) {
  constexpr int kMostHalved = 2;
  return (word.flags & kMatchedLexicon) == 0 &&
         JoinHalves(word, word.letters, {}, std::string::npos, kMostHalved) && StoreIfKnown(word);
}

// --- Single letters ---

// The end of a tail that broke off stands below the letter.
bool HasPieceOfTail(const WordChunk& word, const Letter& letter) {
  const Rect& box = letter.box;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    const Rect& piece = blob->box;
    if (piece.top > box.bottom && 2 * (piece.top - box.bottom) < box.Height() &&
        piece.left + 2 >= box.left && piece.right <= box.MiddleX() + 1) {
      return true;
    }
  }
  return false;
}

// An underline that was cut off may have had the tail of a y with it. A whole v in a short word is
// one: lexicons know "Prey", but not the "Prev" of many pages.
bool MayHaveLostItsTail(const WordChunk& word, const Letter& letter) {
  constexpr int kShortWord = 4;
  return letter.combs == nullptr || letter.HasFlags(kHoldsSplitPiece) ||
         WordLetterCount(word) > kShortWord;
}

bool OfferYForV(WordChunk& word) {
  bool is_known = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* v = LetterFindGuess(*letter, "v");
    if (v == nullptr) continue;
    const bool has_piece = HasPieceOfTail(word, *letter);
    const bool is_offered = LetterFindGuess(*letter, "y") != nullptr;
    if (!has_piece && (is_offered || !MayHaveLostItsTail(word, *letter))) continue;
    const StyleMarks style = v->style;
    GuessInsert(*letter, "y", &style, v->confidence * 9 / 10, v->sources);
    is_known |= StoreIfKnown(word);
  }
  return is_known;
}

// Hairlines are the first to go in faint print: the bars of an e and an f, the foot of a b, the
// arch of an n. Where such print was mended, some stand at the wrong end, and the letter reads
// well as its twin. So only the word tells, and a short one only among others that lexicons know:
// French has an "ont".
struct Twin {
  char read, meant;
  bool in_short_words;
};
constexpr Twin kTwins[] = {{'c', 'e', true}, {'e', 'c', true},  {'u', 'n', true},
                           {'n', 'u', true}, {'h', 'b', false}, {'l', 'f', false}};

bool OfferTwin(Letter& letter, bool is_short) {
  constexpr int kBehind = 170;  // so that a word of three letters changes in one at most
  const Twin* twin = std::ranges::find_if(kTwins, [&](const Twin& t) {
    return letter.Text() == std::string_view(&t.read, 1) && (t.in_short_words || !is_short);
  });
  if (twin == std::end(kTwins) || IsWhole(letter)) return false;
  const std::string_view meant(&twin->meant, 1);
  Guess* guess = LetterFindGuess(letter, meant);
  if (guess == nullptr) {
    const StyleMarks style = letter.guesses->style;
    guess = GuessInsert(letter, meant, &style, 0, kFromConfusables);
    if (guess == nullptr) return false;
    guess->marks |= kRestrictedReading;
  }
  const int confidence = letter.guesses->confidence - kBehind;
  if (confidence > guess->confidence) {  // what templates saw counts for nothing beside it
    guess->confidence = static_cast<uint16_t>(confidence);
    guess->sources = kFromConfusables;
  }
  return true;
}

bool RestoreHairlines(WordChunk& word) {
  constexpr int kLongWord = 5;
  if ((word.flags & kMatchedLexicon) != 0) return false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // "png-width" is no "pug-width".
    if (letter->guesses != nullptr && CharIsFlatStroke(letter->FirstCode())) return false;
  }
  const bool is_short = LettersWithoutMarks(word) < kLongWord;
  if (is_short && !StandsAmongKnownWords(word)) return false;
  bool is_offered = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    is_offered |= OfferTwin(*letter, is_short);
  }
  if (is_offered && StoreIfKnown(word)) return true;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    LetterRemoveGuessesByMask(*letter, kRestrictedReading);
  }
  return false;
}

// Letters of a second alphabet may be meant as those that look the same in the language's own.
bool ReplaceScriptLetters(WordChunk& word) {
  bool is_kept = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (HasInkOfAccent(*letter)) continue;
    for (size_t i = 0; letter->guesses != nullptr && i < letter->guesses->Text().size(); ++i) {
      Guess* guess = letter->guesses;
      const char character = guess->text[i];
      const int code = static_cast<uint8_t>(character);
      CharSpellings spellings(code, kReadingSpelling);
      if (!CharIsScriptLetter(code) || !spellings.Next()) continue;
      const Guess* own = LetterFindGuess(*letter, spellings.text);
      if (own != nullptr && !IsNear(*own, *letter)) continue;  // a clear n is no п
      guess->text[i] = spellings.text[0];
      is_kept = StoreIfKnown(word);
      if (!is_kept) guess->text[i] = character;
    }
  }
  return is_kept;
}

// --- Letters that were cut ---

// The one letter that two halves of a blob look like, if it's far more frequent than both together.
std::string_view CutLetter(const Letter& left, const Letter& right) {
  constexpr std::string_view kCutLetters[][3] = {{"r", "n", "m"}, {"c", "l", "d"}, {"v", "v", "w"}};
  if (!left.HasFlags(kCutRight) || !right.HasFlags(kCutLeft)) return {};
  for (const auto& [first, second, whole] : kCutLetters) {
    if (left.Text() == first && right.Text() == second) return whole;
  }
  return {};
}

Blob* FindBlob(const WordChunk& word, int32_t left, int32_t right) {
  Blob* blob = word.blobs;
  while (blob != nullptr && (blob->box.left != left || blob->box.right != right)) blob = blob->next;
  return blob;
}

// --- Greek ---

bool IsAccentLetter(const Letter& letter) {
  if (letter.guesses == nullptr) return false;
  const int code = letter.guesses->FirstCode();
  const LexiconHeaderTable& header = LexiconHeader();
  return code != 0 && (code == '\'' || code == header.opening_single_quote ||
                       code == header.closing_single_quote);
}

// The letter with the accent that was printed before it; 0 when there is none.
int AccentedForm(const Letter& letter) {
  constexpr int kAccentPosition = 13;
  if (letter.guesses == nullptr) return 0;
  const int code = letter.guesses->FirstCode();
  const LookalikeGroup* group =
      CharClassTest(code, kTakesAccentBefore) ? LookalikeGroupFind(code) : nullptr;
  const int accented = group != nullptr ? group->AtPosition(kAccentPosition) : 0;
  return CharIsKnown(accented) ? accented : 0;
}

void SetCode(Guess& guess, int code) {
  const char text = static_cast<char>(code);
  GuessChangeText(guess, {&text, 1});
}

// An accent in front of a capital is a letter of its own until it is joined with it.
void GreekAccentJoin(WordChunk& word) {
  Letter* letter = word.letters;
  while (letter != nullptr && letter->guesses == nullptr) letter = letter->next;
  if (letter == nullptr || !IsAccentLetter(*letter)) return;

  for (; letter != nullptr; letter = letter->next) {
    if (!IsAccentLetter(*letter)) continue;
    if (letter->next != nullptr) {
      Letter* accented = letter->next;
      if (accented->guesses == nullptr || IsAccentLetter(*accented)) continue;
      const int code = AccentedForm(*accented);
      if (code == 0) return;
      SetCode(*letter->guesses, code);
      letter->guesses->confidence = accented->guesses->confidence;
      WordRemoveLetter(word, accented);
      return;
    }
    // The accent stands alone at the end; it belongs to the next word.
    Letter* accented = word.next != nullptr ? word.next->letters : nullptr;
    const int code =
        accented != nullptr && !IsAccentLetter(*accented) ? AccentedForm(*accented) : 0;
    if (code == 0) return;
    SetCode(*accented->guesses, code);
    WordRemoveLetter(word, letter);
    return;
  }
}

}  // namespace

void VyConfusionPass(WordChunk& word) {
  if (SettingGet(Setting::kSecondOpinion) == 0) return;
  if (LexiconsLoaded() && LexiconsKnowLanguage() &&
      (DigraphResplitPass(word) || OfferYForV(word) || RestoreHairlines(word) ||
       ReplaceScriptLetters(word) || (MendMisreadLetters(word) && StoreIfKnown(word)))) {
    return;
  }
  if (!WordDigitRunPass(word) || StatusGet(StatusWord::kCodePage) != kGreekCodePage) return;
  GreekAccentJoin(word);
  GreekMapInnerLetters(word);
}

void RejoinCutLetters(WordChunk& word) {
  const LetterLimits limits = LetterLimitsFor(word, kFinalRun);
  for (Letter** link = &word.letters; *link != nullptr && (*link)->next != nullptr;
       link = &(*link)->next) {
    Letter *left = *link, *right = left->next;
    const std::string_view meant = CutLetter(*left, *right);
    Blob* blob = meant.empty() ? nullptr : FindBlob(word, left->box.left, right->box.right);
    if (blob == nullptr) continue;
    LetterPointer whole = LetterFromBlobs(word, *blob, 1, 1, limits);
    RecognizeLetter(word, *whole, kFinalRun, true);
    if (whole->Text() != meant) continue;
    whole->next = std::exchange(right->next, nullptr);
    LetterFreeChain(std::exchange(*link, whole.release()));
  }
}

void GreekMapInnerLetters(WordChunk& word) {
  Letter* first = word.letters;
  while (first != nullptr && !FirstReadingIs(first, kLetterOrDigit)) first = first->next;
  if (first == nullptr) return;
  for (Letter* letter = first->next; letter != nullptr; letter = letter->next) {
    Guess* guess = letter->guesses;
    if (guess == nullptr || !CharClassTest(guess->FirstCode(), kCapital)) continue;
    if (const int key = CharLookalikeKey(guess->FirstCode())) SetCode(*guess, key);
  }
}

}  // namespace dorvane
