#include "engine/classify/touching_tops.h"

#include <gtest/gtest.h>

#include "testkit/letter_art.h"

namespace dorvane {
namespace {

TEST(TouchingTops, TextsRiseWhereTheInkDoes) {
  const struct {
    std::vector<std::string> ink;
    std::vector<const char*> texts, others;
  } kCases[] = {
      {{"#......#",  // hi
        "#.......", "#.......", "####...#", "#..#...#", "#..#...#", "#..#...#", "########"},
       {"hi", "ki", "ti"},
       {"in", "th", "lu", "ri"}},
      {{"..#.....",  // th
        "..#.....", "..#.....", "########", "#.#....#", "#.#....#", "#.#....#", "#######."},
       {"th", "tt", "di"},
       {"ld"}},
      {{"########",  // rr
        "#...#...", "#...#...", "########"},
       {"rr", "rn"},
       {"ri"}}};
  for (const auto& [ink, texts, others] : kCases) {
    const testkit::DrawnLetter drawn(ink, 20, 100);
    const TouchingTops tops(drawn.letter);
    for (const char* text : texts) EXPECT_TRUE(tops.MayBe(text)) << text;
    for (const char* text : others) EXPECT_FALSE(tops.MayBe(text)) << text;
  }
}

}  // namespace
}  // namespace dorvane
