/*
 * Prints a known sentence with one more phrase, wears the image, pretends that it was read as
 * given, and expects JoinHalvedLetters to mend just the split letters. Where the print and the
 * reading are the same, nothing may change, so true pairs such as "cl" and "rn" are guarded as
 * well.
 */
#include "engine/words/page/halved_letters.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/misread_page.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

TEST(HalvedLetters, BothLookLikeOneThatThePageHasElsewhere) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Gives the page whole letters to compare with, such as d, m and h, beside a real "cl" and "rn".
  const std::string known = "the old clock behind a door comes from him and corn must be made ";
  const struct {
    const char *printed, *read, *mended;
  } cases[] = {
      {"day is", "clay is", "day is"},
      {"clay is", "clay is", "clay is"},
      {"same is", "sarne is", "same is"},
      {"Rotterdam is", "Rotterclam is", "Rotterdam is"},  // in no lexicon
      {"barn is", "barn is", "barn is"},
      {"hall had Eliane", "hall had Eliane", "hall had Eliane"},  // whose "li" is nearly an h
      {"may they", "may the}'", "may they"},
      {"had is", "hac' is", "had is"},
      // The page has no such capital.
      {"When is", "\\Vhen is", "When is"},
      {"THE BAND is", "TIIE BANI) is", "THE BAND is"},
      {"(AI) is", "(AI) is", "(AI) is"},
      {"www.a is", "wvvw.a is", "www.a is"},
  };
  for (const auto& [printed, read, mended] : cases) {
    const testkit::TextPage page =
        Worn(testkit::DrawText(known + printed, {.points = 9}), testkit::kOfficeScan, 7);
    // No line uses it by name, but it must outlive the call below, which needs a current page.
    const testkit::ZonedPage zoned(page.image);
    EXPECT_EQ(testkit::Mended(JoinHalvedLetters, page, known + read), known + mended);
  }
}

}  // namespace
}  // namespace dorvane
