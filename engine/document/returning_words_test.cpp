/*
 * Checks MendReturningWords on drawn pages whose true letters are known. Each test draws and wears
 * a text, sets up a zone over its image and then has Tell report a reading, right or spoilt, with
 * the boxes of the printed letters. Only then are the words mended and the text of the first zone
 * compared. The reading must be told before the mending, which works on the current document's
 * page.
 */
#include "engine/document/returning_words.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <string>
#include <string_view>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/page_document.h"
#include "testkit/text_page.h"
#include "testkit/told_page.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Prints a text and tells what it was read as. Where a word has lost or gained letters, they share
// out its width.
void Tell(const testkit::TextPage& page, std::string_view readings, int confidence,
          int first_italic = INT_MAX) {
  testkit::ToldPage told;
  // Font 1 is upright and font 2 italic, and they differ in nothing else, so slant is all that
  // tells them apart.
  for (const int font : {1, 2}) {
    told.Token('f', {font, std::string_view("T"), font == 1 ? 'R' : 'I', 'q', 2000, 'V', 20, 14, 6,
                     12, 100});
  }
  told.Zone(1, {0, 0, page.image.width - 1, page.image.height - 1}).Line(1, 100);
  const std::vector<Rect> words = page.Boxes(&testkit::TrueChar::word);
  // Printed and read words are paired by their order alone, so both texts need the same number of
  // words.
  for (size_t word = 0; word < words.size(); ++word) {
    const Rect& box = words[word];
    const std::string_view reading = readings.substr(0, readings.find(' '));
    // The last word has no space behind it. Without the minimum, one character too many would be
    // taken from the view.
    readings.remove_prefix(std::min(reading.size() + 1, readings.size()));
    std::vector<Rect> letters;
    for (const testkit::TrueChar& character : page.chars) {
      if (character.word == static_cast<int>(word)) letters.push_back(character.box);
    }
    const auto count = static_cast<int32_t>(reading.size());
    if (word > 0) told.Gap();
    if (static_cast<int>(word) == first_italic) told.Token('c', {2});
    for (int32_t i = 0; i < count; ++i) {
      // Neighbouring shares meet without overlap: six letters in a width of 50 take offsets 0 to
      // 7, 8 to 15, 16 to 24 and so on, the last ending at 49.
      const Rect part = {box.left + box.Width() * i / count, box.top,
                         box.left + box.Width() * (i + 1) / count - 1, box.bottom};
      // With equal counts each letter gets its true box, as in "hacbour" for "harbour". "mon<lh"
      // has six letters for the five of "month", so it gets shares.
      const Rect& letter =
          letters.size() == reading.size() ? letters[static_cast<size_t>(i)] : part;
      told.Token('Y', {letter.left, letter.top, letter.right, letter.bottom});
      told.Token('q', {confidence});
      VeldCharAdd(static_cast<uint8_t>(reading[static_cast<size_t>(i)]));
    }
  }
  told.EndLine().End();
}

TEST(ReturningWords, DoubtfulWordsAreThoseThatLookTheSame) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // These words stand ahead of each case and give "harbour" and "month" a second place on the
  // page. They are also part of the expected text, so a change to one of them fails the test.
  const std::string known = "the harbour came back each month, an open fjord ";
  const struct {
    const char *printed, *read, *mended;
    // Confidence decides some cases: "mouth" for "month" is mended at 950 but stays at the default
    // of 1000.
    int confidence = 1000;
  } cases[] = {
      {"(harbour) is", "(hacbour) is", "(harbour) is"},
      {"harbour, is", "h>nbour, is", "harbour, is"},
      {"month is", "mon<lh is", "month is"},
      {"Torben Tarben Torben", "Torben Tarben Torben", "Torben Tarben Torben"},
      {"Torben Torben is", "Torben Tcrben is", "Torben Torben is"},
      {"month is", "mouth is", "month is", 950},
      {"month is", "mouth is", "mouth is"},
      // Worn until it looks like another word, but right.
      {"month mouth is", "mouth mouth is", "mouth mouth is", 950},
      {"harbaur is", "harbaur is", "harbaur is"},
      {"B12 is B17", "B12 is B1?", "B12 is B1?"},
      {"/* is /*", "/* is I*", "/* is I*"},
  };
  for (const auto& [printed, read, mended, confidence] : cases) {
    const testkit::TextPage page =
        Worn(testkit::DrawText(known + printed, {.points = 9}), testkit::kOfficeScan, 7);
    const testkit::ZonedPage zoned(page.image);
    Tell(page, known + read, confidence);
    DocPage& document = CurrentDocument().page;
    MendReturningWords(document);
    EXPECT_EQ(testkit::TextOf(*document.zones.first), known + mended + "/");
  }
  PageDocumentNewPage();
}

// An italic a looks like no upright one, but an italic u does.
TEST(ReturningWords, LettersAreComparedWithThoseOfTheirSlant) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const testkit::TextStyle upright = {.font = testkit::InstalledFont("Lato"), .points = 7},
                           italic = {.font = testkit::InstalledFont("Lato", "Italic"), .points = 7};
  const std::string known = "the harbour came back each month, but ", months = "Jan Jun";
  const testkit::TextPage page =
      Worn(testkit::DrawPage({}, {{.runs = {{known, upright}, {months, italic}}}}),
           testkit::kOfficeScan, 1);
  const testkit::ZonedPage zoned(page.image);
  // Word 7, counted from zero, is "Jan", so the italic font starts there. At 950 a wrong likeness
  // could change a word, yet both months must stay as read.
  Tell(page, known + months, 950, 7);
  DocPage& document = CurrentDocument().page;
  MendReturningWords(document);
  EXPECT_EQ(testkit::TextOf(*document.zones.first), known + months + "/");
  PageDocumentNewPage();
}

}  // namespace
}  // namespace dorvane
