#include "engine/words/run/word_stages.h"

#include <gtest/gtest.h>

#include <sstream>

#include "testkit/made_word.h"
#include "testkit/rule_effects.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"
#include "testkit/word_story.h"

namespace dorvane {
namespace {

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

TEST(WordStages, TellWhatRulesDoToWords) {
  testkit::MadeWord word({"a 900", "1 800 l 700", "l 800"});
  testkit::RuleEffects effects;
  const auto settle = [&](const char* rule, const char* reading) {
    Letter& stroke = word.letter(1);
    LetterMakeFirstGuess(stroke, LetterFindGuess(stroke, reading), 0);
    effects.OnPass(*word.get(), rule, kFirstRun);
  };
  effects.OnPass(*word.get(), "recognition", kFirstRun);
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
