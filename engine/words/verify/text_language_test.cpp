/*
 * Feeds made-up words to NoteWordOfText and checks what the language questions and VerifyWord make
 * of them. The word counts are global, so the tests that rest on them call ReadingState::ForgetAll
 * first; the common words outlast that call and are emptied by TakeOtherLanguage.
 */
#include "engine/words/verify/text_language.h"

#include <gtest/gtest.h>

#include "engine/runtime/reading_state.h"
#include "engine/words/verify/word_verification.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

std::string Verified(const std::vector<std::string>& letters) {
  MadeWord word(letters);
  VerifyWord(word.get(), kLaterRun);
  return word.Text();
}

TEST(TextLanguage, LexiconsOnlyMendTextThatTheyKnow) {
  constexpr int kManyWords = 30;
  testkit::WordReader reader;
  reader.SelectEnglish();
  // The o is 367 - 129 = 238 behind the e here; in the next word the l is just 6 behind the 1.
  const std::vector<std::string> bene = {"b 832", "e 367 o 129", "n 303", "e 455"};
  const std::vector<std::string> line = {"1 706 l 700", "i 900", "n 900", "e 900"};
  ReadingState::ForgetAll();
  EXPECT_EQ(Verified(bene), "bone");
  // Only the o and the s reach 600. As 4 * 2 is less than 3 * 5, IsClear turns the word down and
  // it isn't counted as an ordinary one.
  MadeWord worn({"h 350", "o 700", "i 400", "s 700", "c 500"});
  for (int i = 0; i < kManyWords; ++i) NoteWordOfText(*worn, false);
  EXPECT_EQ(Verified(bene), "bone") << "worn letters are misread in any language";
  MadeWord latin = MadeWord::Of("uirtus");
  for (int i = 0; i < kManyWords; ++i) NoteWordOfText(*latin, false);
  EXPECT_EQ(Verified(bene), "bene");
  EXPECT_EQ(Verified(line), "line") << "look-alikes are no other letters";
  MadeWord english = MadeWord::Of("house");
  // From 0 known words of 30, the counts pass one halving and end at 21 of 36.
  for (int i = 0; i < kManyWords; ++i) NoteWordOfText(*english, true);
  EXPECT_EQ(Verified(bene), "bone") << "the language may change";
  ReadingState::ForgetAll();
}

TEST(TextLanguage, LettersOfOtherAlphabetsReadAsAMixture) {
  constexpr int kManyWords = 60;
  testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char* text;
    bool is_known, is_other_alphabet;
  } kCases[] = {{"paCCeHJI", false, true}, {"paCCeHJI", true, false}, {"uirtus", false, false},
                {"XK47B", false, false},   {"paCCeHJI", false, true}, {"house", true, false}};
  ReadingState::ForgetAll();
  for (const auto& [text, is_known, is_other_alphabet] : kCases) {
    MadeWord word = MadeWord::Of(text);
    // The counts carry over from case to case. 60 words are more than kMany, so each case halves
    // them at least once and outweighs what came before.
    for (int i = 0; i < kManyWords; ++i) NoteWordOfText(*word, is_known);
    EXPECT_EQ(TextIsOfOtherAlphabet(), is_other_alphabet) << text << is_known;
  }
  ReadingState::ForgetAll();
}

TEST(TextLanguage, CommonWordsTellWhichOtherOneItIs) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  // The names hold four different Spanish words, one short of kFewest. In the row that starts in
  // English, seven French words aren't more than twice the four English ones.
  const struct {
    std::vector<std::string_view> words;
    std::string_view language;
  } kCases[] = {
      {{"Nie", "jest", "si\xEA", "przez", "oraz,", "dla"}, "polish"},
      {{"za", "pod", "Iub", "na", "w", "dIa"}, "polish"},  // a short letter in plain type
      {{"Og", "ikke", "af", "med", "blev", "det"}, "danish"},
      {{"3TO", "OT", "6bI", "BbI", "HX", "KaK"}, "russian"},
      {{"de", "la", "Cruz", "del", "los", "de", "la", "del", "de"}, ""},  // names
      {{"the", "and", "of", "with", "les", "des", "est", "dans", "une", "pour", "que"}, ""},
      {{}, ""},
  };
  TakeOtherLanguage();
  for (const auto& [words, language] : kCases) {
    for (const std::string_view text : words) NoteWordOfText(*MadeWord::Of(text), false);
    ReadingState::ForgetAll();
    EXPECT_EQ(TakeOtherLanguage(), language);
  }
}

}  // namespace
}  // namespace dorvane
