#include "engine/words/settle/sentence_context.h"

#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/sentence_start.h"

namespace dorvane {
namespace {

bool IsInCapitals(const WordChunk& word) {
  return FirstReadingIs(word.letters, kCapital) && FirstReadingIs(word.letters->next, kCapital);
}

// Beside one of them at least, and no other word.
bool StandsAmongCapitals(const WordChunk& word) {
  const WordChunk *before = word.previous, *next = word.next;
  return (before != nullptr || next != nullptr) && (before == nullptr || IsInCapitals(*before)) &&
         (next == nullptr || IsInCapitals(*next));
}

// The only letter or digit of "O", "(0)" and "O(s)"; null when figures follow, and in "O'Neil".
Letter* LoneCharacter(const WordChunk& word) {
  Letter* lone = FirstBehindOpeningMarks(word);
  if (!FirstReadingIs(lone, kLetterOrDigit) || FirstReadingIs(lone->next, kLetterOrDigit))
    return nullptr;
  if (lone->next != nullptr && lone->next->Text() == "'" &&
      FirstReadingIs(lone->next->next, kLetterClass)) {
    return nullptr;
  }
  for (const Letter* letter = lone->next; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kDigit)) return nullptr;
  }
  return lone;
}

// The word that the capital is by itself; 0 if there is none. Poets begin English sentences with an
// O, but others write "0 errors". The word of Greek has a letter of its own that looks the same.
char UsualWord(const Guess& capital) {
  if (LanguageIsEnglish()) return 0;
  if (LexiconsAcceptString(capital.Text())) return capital.text[0];
  CharSpellings twins(capital.FirstCode(), kTemplateSpelling);
  while (twins.Next()) {
    if (CharClassTest(static_cast<uint8_t>(twins.text[0]), kCapital) &&
        LexiconsAcceptString(twins.text))
      return twins.text[0];
  }
  return 0;
}

// In most types the capital is nearly round. A zero is so only where figures are as low as an o.
bool IsTooRoundForZero(const WordChunk& word, const Letter& letter) {
  constexpr int kRound = 86;  // percent of its height
  const int32_t width = letter.box.Width(), height = letter.box.Height();
  const int32_t x_height = word.line != nullptr ? word.line->references.x_height : 0;
  return x_height > 0 && 5 * height > 6 * x_height && 100 * width > kRound * height;
}

}  // namespace

// In "O gato" it is a word, which only the beginning of a sentence and titles in capitals, as
// "PODANIE O ZWROT", have a capital for.
void SettleLoneZero(WordChunk& word) {
  constexpr std::string_view kOtherRoundLetters = "CDGQU";
  Letter* letter = LoneCharacter(word);
  if (letter == nullptr || FirstReadingIs(letter, kSmallLetter)) return;
  Guess* zero = LetterFindGuess(*letter, "0");
  Guess* capital = FindNear(*letter, kCapital);
  if (zero == nullptr || capital == nullptr || FindNear(*letter, kDigit) != zero ||
      kOtherRoundLetters.find(capital->text[0]) != kOtherRoundLetters.npos) {
    return;
  }
  if (LanguageIsEnglish() && IsTooRoundForZero(word, *letter)) {
    LetterMakeFirstGuess(*letter, capital, 0);
    return;
  }
  const bool may_be_word = StartsSentence(word) || StandsAmongCapitals(word);
  const char usual_word = may_be_word ? UsualWord(*capital) : 0;
  ReadAs(*letter, usual_word != 0 ? usual_word : '0');
}

}  // namespace dorvane
