/*
 * Checks what listeners hear about words on their way through the passes, and when a figure stays
 * in doubt after a word is finished. The first test reads a drawn page; the others build words
 * from lists of readings with their confidences, such as "1 800 l 700", and need no picture.
 */
#include "engine/words/run/word_stages.h"

#include <gtest/gtest.h>

#include <sstream>
#include <utility>

#include "testkit/made_word.h"
#include "testkit/rule_effects.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"
#include "testkit/word_story.h"

namespace dorvane {
namespace {

// The story follows the word at one point, here the middle of "quiet", so its neighbour "harbour"
// must not turn up.
TEST(WordStages, TellAListenerWhatBecomesOfAWord) {
  testkit::WordReader reader;
  const testkit::TextPage page = testkit::DrawText("a quiet harbour\n", {});
  const Rect word = page.Boxes(&testkit::TrueChar::word)[1];
  std::ostringstream text;
  testkit::WordStory story(text, word.MiddleX(), word.MiddleY());
  SetReadingListener(&story);
  reader.ReadTrueLines(page);
  SetReadingListener(nullptr);
  EXPECT_NE(text.str().find("first run, recognition: \"quiet\""), std::string::npos) << text.str();
  EXPECT_EQ(text.str().find("harbour"), std::string::npos) << text.str();
}

// But a 0 is a 0 beside figures, however much it looks like an O.
TEST(WordStages, AFigureThatMayBeAnotherStaysDoubtful) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // 720 against 701 is close enough for doubt, 720 against 500 isn't. In the second case the rival
  // is the letter O, and the figure 7 stands beside it.
  for (const auto& [readings, is_doubtful] :
       {std::pair("9 720 0 701", true), {"0 720 O 719", false}, {"9 720 0 500", false}}) {
    testkit::MadeWord word({readings, "7 900"});
    LineWordsFinish(*word);
    EXPECT_EQ(word.letter(0).guesses->confidence < 500, is_doubtful) << readings;
  }
}

TEST(WordStages, TellWhatRulesDoToWords) {
  testkit::MadeWord word({"a 900", "1 800 l 700", "l 800"});
  testkit::RuleEffects effects;
  const auto settle = [&](const char* rule, const char* reading) {
    Letter& stroke = word.letter(1);
    LetterMakeFirstGuess(stroke, LetterFindGuess(stroke, reading), 0);
    effects.OnPass(*word.get(), rule, kFirstRun);
  };
  effects.OnPass(*word.get(), "recognition", kFirstRun);
  // No rule runs here; the test changes the reading itself and names a rule for it. The truth is
  // "all", so going from "a1l" to "all" helps, and the way back harms.
  settle("letters", "l");
  settle("figures", "1");
  effects.OnPass(*word.get(), "end", kFirstRun);
  effects.OnPageRule(word.letter(1).box, "page", "l");
  testkit::PageReading reading = {"all", {}};
  for (int i = 0; i < 3; ++i) {
    const Rect& box = word.letter(i).box;
    reading.letters.emplace_back().box = {box.left, box.top, box.right, box.bottom};
  }
  effects.AddPage(reading, "all", testkit::ScoreReading("all", reading.text));
  std::ostringstream text;
  effects.Print(text);
  EXPECT_EQ(text.str(),
            "\nchanged helped harmed  by\n"
            "      1      1      0  letters; 1 put back by figures\n"
            "      1      0      1  figures; 1 put back by page\n"
            "                         1  all became a1l\n"
            "      1      1      0  page\n");
}

}  // namespace
}  // namespace dorvane
