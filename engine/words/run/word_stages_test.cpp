#include "engine/words/run/word_stages.h"

#include <gtest/gtest.h>

#include <sstream>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"
#include "testkit/word_story.h"

namespace dorvane {
namespace {

TEST(WordStages, TellAListenerWhatBecomesOfAWord) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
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

}  // namespace
}  // namespace dorvane
