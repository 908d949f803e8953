#include "engine/words/settle/bar_height.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// No lexicon knows them.
TEST(BarHeight, TellsTheLettersOfNames) {
  testkit::WordReader reader;
  // H, K and Z show the height of capitals, d, h and k that of small letters; two of each are the
  // least that counts.
  const std::string text = "Hadi Kahn had Zack, Ilan and Iulia\n";
  for (const char* family : {"DejaVu Sans", "Lato", "Liberation Sans"}) {
    const testkit::TextStyle style = {.font = testkit::InstalledFont(family), .points = 12};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text) << family;
  }
}

}  // namespace
}  // namespace dorvane
