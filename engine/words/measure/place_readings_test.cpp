/*
 * Checks that the place of a letter settles what its shape leaves open. Both tests set the mean
 * line and baseline by hand, run OfferReadingsByPlace on one letter and compare its text.
 */
#include "engine/words/measure/place_readings.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "testkit/drawn_line.h"
#include "testkit/letter_art.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(PlaceReadings, FirstLetterOfPairWithYIsKnownByItsHeight) {
  const std::vector<std::string> ry = {
      "##.##.##..##",  //
      ".###.#.#..#.",  //
      ".#.....#..#.",  //
      ".#......##..",  //
      "########.#..",  //
      "........#...",  //
      "......##....",
  };
  std::vector<std::string> ty = ry;
  // Ink on the left alone makes StepAtTop 2, and 10 * 2 exceeds the x-height of 5, so ry goes.
  // Without these rows the step is 0 and ty goes.
  ty.insert(ty.begin(), 2, ".#..........");
  ReferenceBands bands;
  bands.x.value = 2;
  bands.base.value = 7;
  // OfferReadingsByPlace returns at once when either count is 0.
  bands.x.count = bands.base.count = 1;
  testkit::MadeWord word({"x 700"});
  for (const auto& [art, expected] : {std::pair(ry, "ry"), std::pair(ty, "ty")}) {
    testkit::DrawnLetter pair(art);
    GuessInsert(pair.letter, "ty", nullptr, 846, kFromClassifier);
    GuessInsert(pair.letter, "ry", nullptr, 842, kFromClassifier);
    OfferReadingsByPlace(*word, bands, pair.letter);
    EXPECT_EQ(pair.letter.Text(), expected);
    EXPECT_EQ(pair.letter.guesses->next, nullptr) << "no lexicon may choose the other";
  }
}

// A line of amounts like "132.8p" seems to have a lower baseline, as the p looks like a capital.
TEST(PlaceReadings, AFullStopStandsAsLowAsTheFigureBeforeIt) {
  SetRecognitionResolution(300, 300);
  testkit::WordReader reader;
  reader.SelectEnglish();
  const testkit::TextPage page = testkit::DrawText("2.8p");
  testkit::DrawnLine line(page);
  line.ReadTruly(page);
  Letter& point = *line.word(0)->letters->next;
  ReferenceBands bands;
  bands.x.count = bands.base.count = 1;
  bands.x.value = line.word(0)->letters->box.top;
  Blob& next = *line.word(0)->blobs->next->next;
  const int32_t foot = next.box.bottom, up = 2 * point.box.Height();
  const struct {
    int32_t raised_by, next_raised_by;  // that of pence, with them
    const char* read;
  } kCases[] = {{0, 0, "."}, {up, up, "."}, {0, 0, "\xB7"}};
  // The point's box carries over: in the last case it is still raised from the second, but the
  // next blob is back on its foot, so they aren't level and the point becomes a middle dot.
  for (const auto& [raised_by, next_raised_by, read] : kCases) {
    next.box.bottom = foot - next_raised_by;
    // Measured from a baseline this low even the unraised point would float, but FootBeside stops
    // at the foot of the figure before it.
    bands.base.value = line.word(0)->letters->box.bottom + 2 * point.box.Height();
    point.box.top -= raised_by;
    point.box.bottom -= raised_by;
    OfferReadingsByPlace(*line.word(0), bands, point);
    EXPECT_EQ(point.Text(), read);
  }
}

}  // namespace
}  // namespace dorvane
