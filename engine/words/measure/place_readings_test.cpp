#include "engine/words/measure/place_readings.h"

#include <gtest/gtest.h>

#include "testkit/letter_art.h"
#include "testkit/made_word.h"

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
  ty.insert(ty.begin(), 2, ".#..........");
  ReferenceBands bands;
  bands.x.value = 2;
  bands.base.value = 7;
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

}  // namespace
}  // namespace dorvane
