#include "engine/words/settle/specks.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"
#include "testkit/drawn_line.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// The 4 of some types hangs below the line, and its baseline then runs too low.
TEST(Specks, APointBesideAHangingFigureDoesNotFloat) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  SetRecognitionResolution(300, 300);
  const testkit::TextPage page = testkit::DrawText("4.1", {.points = 12});
  testkit::DrawnLine line(page);
  line.ReadTruly(page);
  TextLineRec& record = line.record();
  record.references.x_height = 22;
  record.estimate = EstimateCreate();
  WordChunk& word = *line.word(0);
  word.letters->box.bottom += 7;
  EstimateAddLetter(word, *word.letters, *record.estimate);
  DropSpecks(word);
  EXPECT_EQ(testkit::DrawnLine::TextOf(word), "4.1");

  // Both hang, and begin where an x does.
  for (Letter* figure : {word.letters, word.letters->next->next}) {
    figure->box.top = word.letters->next->box.bottom - record.references.x_height;
    figure->box.bottom = word.letters->next->box.bottom + 7;
    EstimateAddLetter(word, *figure, *record.estimate);
  }
  DropSpecks(word);
  EXPECT_EQ(testkit::DrawnLine::TextOf(word), "4.1");
}

class SpecksAmongText : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }

  std::string Read(const testkit::TextPage& page) {
    const testkit::ZonedPage zoned(page.image, page.dpi);
    return reader_.Read(zoned.AddPageZone());
  }

  std::string ReadWith(const Rect& speck) {
    testkit::TextPage dirty = page_;
    dirty.image.Fill(speck);
    return Read(dirty);
  }

  testkit::WordReader reader_;
  const std::string text_ =
      "This is still a thin little thing.\nIt will sit in his big ship, sir.\n";
  const testkit::TextPage page_ =
      testkit::DrawText(text_, {.font = testkit::InstalledFont("Liberation Serif"), .points = 14});
};

// As large as the strokes, and so near to letters that it may be a mark of them, or join two words.
TEST_F(SpecksAmongText, WhatIsLessThanTheDotsOfTheTextIsNoMark) {
  const Rect &s = page_.chars[5].box, &a = page_.chars[11].box, &l = page_.chars[10].box;
  const struct {
    int x, y;
  } kSpecks[] = {
      {s.right + 2, s.bottom - 2}, {a.left - 5, a.MiddleY()}, {l.right + 4, l.bottom - 2}};
  for (const auto& [x, y] : kSpecks) EXPECT_EQ(ReadWith({x, y, x + 2, y + 2}), text_) << x;
}

// Some types have much smaller ones than dots, and amounts have no dots to compare them with.
TEST_F(SpecksAmongText, SmallFullStopsStayWhereAllAre) {
  const std::string amounts = "12.50 38.40 27.95 64.20 83.75\n";
  const std::pair<std::string, std::string> kTexts[] = {
      {"This is still 1.5 inches. It will sit.\nIn 3.7 bits, i.e. his ship is thin. It is.\n",
       "Regular"},
      {amounts + amounts + amounts + amounts, "Bold"}};
  for (const auto& [text, weight] : kTexts) {
    testkit::TextPage page = testkit::DrawText(
        text, {.font = testkit::InstalledFont("Liberation Serif", weight), .points = 14});
    for (const testkit::TrueChar& character : page.chars) {
      const Rect& dot = character.box;
      if (character.code != '.') continue;
      page.image.Fill(dot, false);
      page.image.Fill({dot.left + 1, dot.bottom - 3, dot.left + 4, dot.bottom});
    }
    EXPECT_EQ(Read(page), text);
  }
}

TEST_F(SpecksAmongText, HalfAFullStopIsOneAtItsPlace) {
  const std::string text = "This is still 1.5 inches thin.\nIt will sit in his big ship, sir.\n";
  testkit::TextPage page =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Liberation Serif"), .points = 14});
  for (const testkit::TrueChar& character : page.chars) {
    const Rect& dot = character.box;
    if (character.code != '.') continue;
    page.image.Fill({dot.left, dot.top, dot.right, dot.top + dot.Height() / 3}, false);
    page.image.Fill({dot.right - 1, dot.top, dot.right, dot.bottom}, false);
  }
  EXPECT_EQ(Read(page), text);
}

// Thin print leaves little more of them than the dots of its letters have.
TEST_F(SpecksAmongText, ApostrophesWornToADotStay) {
  const std::string text =
      "It is still 'thin' in this ship.\nHis sister's little bits didn't sit in it.\n";
  testkit::TextPage page =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Liberation Serif"), .points = 14});
  for (const testkit::TrueChar& character : page.chars) {
    const Rect& mark = character.box;
    if (character.code != '\'') continue;
    page.image.Fill(mark, false);
    page.image.Fill({mark.left - 1, mark.top, mark.left + 5, mark.top + 7});
  }
  EXPECT_EQ(Read(page), text);
}

// Even a speck as large as the dots of the text. What it had joined are two words.
TEST_F(SpecksAmongText, NoFullStopFloats) {
  const Rect &s = page_.chars[3].box, &a = page_.chars[11].box;
  for (const Rect& speck : {Rect{s.right + 3, s.bottom - 12, s.right + 7, s.bottom - 8},
                            Rect{a.right + 3, a.bottom - 34, a.right + 7, a.bottom - 30}}) {
    EXPECT_EQ(ReadWith(speck), text_) << speck.left;
  }
}

}  // namespace
}  // namespace dorvane
