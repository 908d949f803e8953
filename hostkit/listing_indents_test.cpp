/*
 * Checks what LinesOfListings() tells of made-up lines of text: their indents, the blanks behind
 * line numbers and the empty lines between them. Letters() sets strings as placed letters, with a
 * width for each character from the test, and IndentsOf() keeps only the indents of the result.
 */
#include "hostkit/listing_indents.h"

#include <gtest/gtest.h>

#include <string>

namespace dorvane {
namespace {

constexpr int kPitch = 12;

// Each letter as wide as `width` tells, in the middle of its place; blanks at the start are none.
template <class WidthOf>
std::vector<LETTER> Letters(const std::vector<std::string>& lines, WidthOf width) {
  std::vector<LETTER> letters;
  uint16_t baseline = 100;
  for (const std::string& line : lines) {
    double x = 50;
    for (const char character : line) {
      const double place = width(character);
      LETTER letter = {};
      // One pixel is left free on both sides, which keeps the middle in place: at x 50 and a pitch
      // of 12, the letter starts at 51, is 10 wide and has its middle at 56.
      letter.x = static_cast<uint16_t>(x + 1);
      letter.width = static_cast<uint16_t>(place - 2);
      letter.baseline = baseline;
      letter.code = static_cast<char16_t>(character);
      // A blank is left out while its line has no letter yet, but x still moves on. So only the
      // place of the first letter tells the indent.
      const bool is_margin =
          character == ' ' && (letters.empty() || (letters.back().flags & kLetterLineEnd) != 0);
      if (!is_margin) letters.push_back(letter);
      x += place;
    }
    // Each line needs a character that isn't blank, or the flag would go to the line before.
    letters.back().flags = kLetterLineEnd;
    baseline = static_cast<uint16_t>(baseline + 20);
  }
  return letters;
}

std::vector<size_t> IndentsOf(const std::vector<LETTER>& letters) {
  std::vector<size_t> indents;
  for (const TypedLine& line : LinesOfListings(letters)) indents.push_back(line.indent);
  return indents;
}

const std::vector<std::string> kProgram = {"while (boats.any()) {", "    for (auto boat : boats)",
                                           "        boat.cross();", "    wait();", "}"};

TEST(ListingIndents, OnlyTypeOfOneWidthHasPlaces) {
  const auto typed = [](char) { return kPitch; };
  // Narrow letters take 7 and others 14, so the same text has no common pitch, and all five
  // indents are expected to be 0.
  const auto printed = [](char character) {
    return std::string(" ijltf.()").find(character) != std::string::npos ? 7 : 14;
  };
  EXPECT_EQ(IndentsOf(Letters(kProgram, typed)), (std::vector<size_t>{0, 4, 8, 4, 0}));
  EXPECT_EQ(IndentsOf(Letters(kProgram, printed)), std::vector<size_t>(5));
}

TEST(ListingIndents, LinesMayBeNumbered) {
  const std::vector<std::string> lines = {" 8 def total(items):", " 9     for item in items:",
                                          "10         count(item)", "11", "12 print(total)"};
  std::vector<size_t> behind_numbers;
  const std::vector<LETTER> letters = Letters(lines, [](char) { return kPitch; });
  for (const TypedLine& line : LinesOfListings(letters)) {
    behind_numbers.push_back(line.behind_number);
  }
  // The blanks between number and text; a number alone has 0. The blank before 8 and 9 counts as
  // indent instead.
  EXPECT_EQ(behind_numbers, (std::vector<size_t>{1, 5, 9, 0, 1}));
  EXPECT_EQ(IndentsOf(letters), (std::vector<size_t>{1, 1, 0, 0, 0}));
}

TEST(ListingIndents, AMarginMayLean) {
  // The last two lines start one place further right, which must not count as an indent.
  EXPECT_EQ(IndentsOf(Letters({"page_order", "start_file", " stop_file", " stop_page_number"},
                              [](char) { return kPitch; })),
            std::vector<size_t>(4));
}

TEST(ListingIndents, NumbersInRowsAreNoListing) {
  const auto typed = [](char) { return kPitch; };
  EXPECT_EQ(IndentsOf(Letters({"1,480.25", "  371.90", "   64.17", "  908.11"}, typed)),
            std::vector<size_t>(4));
}

TEST(ListingIndents, LinesThatRunDownHaveNone) {
  std::vector<LETTER> letters = Letters(kProgram, [](char) { return kPitch; });
  // All letters of a line now share one x, so there are no places along it to count.
  for (LETTER& letter : letters) letter.x = letter.baseline;
  EXPECT_EQ(IndentsOf(letters), std::vector<size_t>(5));
}

TEST(ListingIndents, OnlyWhiteMakesAnEmptyLine) {
  std::vector<LETTER> letters = Letters(kProgram, [](char) { return kPitch; });
  for (LETTER& letter : letters) {
    // Baselines 100, 120, 140, 160, 180 become 100, 120, 160, 180, 200: a gap of 40 below the
    // second line, and 20 elsewhere.
    if (letter.baseline > 120) letter.baseline += 20;  // below the second line
  }
  std::vector<std::optional<bool>> empty;
  for (const TypedLine& line : LinesOfListings(letters)) empty.push_back(line.is_empty_below);
  // Nothing follows the last line, so it has no answer rather than false.
  EXPECT_EQ(empty, (std::vector<std::optional<bool>>{false, true, false, false, std::nullopt}));
}

}  // namespace
}  // namespace dorvane
