#include "engine/words/cut/specks.h"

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

// Beside a letter it would be read as a mark, and below one as a part of it.
TEST(Specks, SpecksGoButDotsAndPiecesOfLettersStay) {
  SetRecognitionResolution(300, 300);
  const testkit::TextPage page = testkit::DrawText("rise -", {.points = 20});
  const Rect& r = page.chars[0].box;
  const auto blobs_with_speck = [&page](int x, int y, int width = 2, int height = 1) {
    testkit::TextPage dirty = page;
    dirty.image.Fill({x, y, x + width - 1, y + height - 1});
    testkit::DrawnLine line(dirty);
    for (const size_t word : {0, 1}) DropSpecks(*line.word(word));
    return WordBlobCount(*line.word(0)) + WordBlobCount(*line.word(1));
  };
  constexpr int kBlobs = 6;
  EXPECT_EQ(blobs_with_speck(r.left + 4, r.bottom + 6), kBlobs);
  EXPECT_EQ(blobs_with_speck(r.left - 6, r.top), kBlobs);
  EXPECT_EQ(blobs_with_speck(r.right - 2, r.MiddleY() + 2), kBlobs + 1);
  // What is large enough for a full stop is too small for a quote.
  EXPECT_EQ(blobs_with_speck(r.left - 9, r.top - 6, 4, 4), kBlobs);
  EXPECT_EQ(blobs_with_speck(r.left - 9, r.bottom - 3, 4, 4), kBlobs + 1);
}

// Most runs of a 2 cross its foot or its neck, which are wider than stems.
TEST(Specks, AWornFullStopStaysBehindAFigure) {
  SetRecognitionResolution(300, 300);
  testkit::TextPage page = testkit::DrawText(
      "2. not", {.font = testkit::InstalledFont("Liberation Sans"), .points = 12});
  const Rect& stop = page.chars[1].box;
  page.image.Fill(stop, false);
  page.image.Fill({stop.left, stop.bottom - 2, stop.left + 1, stop.bottom});
  testkit::DrawnLine line(page);
  line.record().references.median_stroke_width = 4;
  DropSpecks(*line.word(0));
  EXPECT_EQ(WordBlobCount(*line.word(0)), 2);
}

// Its ink is less than that of a full stop, but it stands above a stem, however wide its foot is.
TEST(Specks, AWornDotStaysWithItsTypedLetter) {
  SetRecognitionResolution(300, 300);
  testkit::TextPage page = testkit::DrawText(
      "min", {.font = testkit::InstalledFont("Liberation Mono", "Bold"), .points = 12});
  const Rect& letter = page.chars[1].box;
  const int32_t x_height = page.chars[0].box.Height();
  const int32_t dot_bottom = letter.bottom - x_height - 4;
  page.image.Fill({letter.left, letter.top, letter.right, letter.bottom - x_height}, false);
  page.image.Fill({letter.MiddleX() - 1, dot_bottom - 1, letter.MiddleX() + 1, dot_bottom});
  testkit::DrawnLine line(page);
  line.record().references.x_height = x_height;
  DropSpecks(*line.word(0));
  EXPECT_EQ(WordBlobCount(*line.word(0)), 4);
}

TEST(Specks, WornDotsStayAboveTheirLetterInPairs) {
  SetRecognitionResolution(300, 300);
  for (const int dots : {1, 2}) {
    testkit::TextPage page = testkit::DrawText("zoom", {.points = 20});
    const Rect& o = page.chars[1].box;
    for (int dot = 0; dot < dots; ++dot) {
      const int left = o.MiddleX() - 8 + 12 * dot;
      page.image.Fill({left, o.top - 8, left + 2, o.top - 6});
    }
    testkit::DrawnLine line(page);
    line.record().references.x_height = o.Height();
    DropSpecks(*line.word(0));
    EXPECT_EQ(WordBlobCount(*line.word(0)), dots == 2 ? 6 : 4);
  }
}

TEST(Specks, AWornPointStaysWithItsQuestionMark) {
  SetRecognitionResolution(300, 300);
  testkit::TextPage page = testkit::DrawText("why?", {.points = 12});
  const Rect& mark = page.chars[3].box;
  page.image.Fill({mark.left, mark.bottom - 6, mark.right, mark.bottom}, false);
  page.image.Fill({mark.MiddleX() - 1, mark.bottom - 1, mark.MiddleX(), mark.bottom});
  testkit::DrawnLine line(page);
  line.record().references.x_height = page.chars[0].box.Height();
  DropSpecks(*line.word(0));
  EXPECT_EQ(WordBlobCount(*line.word(0)), 5);
}

// The runs of an 8 without openings are no strokes.
TEST(Specks, AFilledInFigureKeepsItsFullStop) {
  SetRecognitionResolution(300, 300);
  testkit::TextPage page = testkit::DrawText("8. not", {.points = 12});
  page.image.Fill(page.chars[0].box);
  const Rect& stop = page.chars[1].box;
  page.image.Fill({stop.left, stop.top, stop.right, stop.top + 1}, false);
  testkit::DrawnLine line(page);
  DropSpecks(*line.word(0));
  EXPECT_EQ(WordBlobCount(*line.word(0)), 2);
}

// In fat print it's small beside the strokes. A piece of the foot of a 1 lies at its side.
TEST(Specks, AFatAmountKeepsItsSmallPoint) {
  SetRecognitionResolution(300, 300);
  for (const bool is_of_foot : {false, true}) {
    testkit::TextPage page = testkit::DrawText(
        "3.45", {.font = testkit::InstalledFont("Liberation Sans", "Bold"), .points = 14});
    const Rect& point = page.chars[1].box;
    page.image.Fill(point, false);
    const int32_t left = is_of_foot ? page.chars[0].box.right + 3 : point.left + 1;
    page.image.Fill({left, point.bottom - 2, left + 2, point.bottom});
    testkit::DrawnLine line(page);
    line.record().references.x_height = 3 * page.chars[0].box.Height() / 4;
    DropSpecks(*line.word(0));
    EXPECT_EQ(WordBlobCount(*line.word(0)), is_of_foot ? 3 : 4);
  }
}

// A small one beside fat strokes is known by its place.
TEST(Specks, FatLettersKeepTheirSmallFullStop) {
  SetRecognitionResolution(300, 300);
  testkit::TextPage page = testkit::DrawText("sees.", {.points = 12});
  for (size_t i = 0; i < 4; ++i) page.image.Fill(page.chars[i].box);
  const Rect& stop = page.chars[4].box;
  page.image.Fill(stop, false);
  page.image.Fill({stop.left, stop.bottom - 3, stop.left + 2, stop.bottom});
  testkit::DrawnLine line(page);
  line.record().references.dot_ink = 16;
  line.record().references.x_height = page.chars[0].box.Height();
  DropSpecks(*line.word(0));
  EXPECT_EQ(WordBlobCount(*line.word(0)), 5);
}

// Heavily typed letters have no strokes. How small their full stop may be is told by the dots of i,
// or else by the height of the letters.
TEST(Specks, FilledLettersKeepTheirFullStop) {
  SetRecognitionResolution(300, 300);
  testkit::TextPage page = testkit::DrawText("sees. It", {.points = 12});
  for (size_t i = 0; i < 4; ++i) page.image.Fill(page.chars[i].box);
  const struct {
    int32_t dot_ink, x_height;
    int blobs;
  } kCases[] = {{0, 0, 4}, {12, 0, 5}, {0, page.chars[0].box.Height(), 5}};
  for (const auto& [dot_ink, x_height, blobs] : kCases) {
    testkit::DrawnLine line(page);
    line.record().references.dot_ink = dot_ink;
    line.record().references.x_height = x_height;
    DropSpecks(*line.word(0));
    EXPECT_EQ(WordBlobCount(*line.word(0)), blobs) << dot_ink;
  }
}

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
  DropSpecksAmongLetters(word);
  EXPECT_EQ(testkit::DrawnLine::TextOf(word), "4.1");

  // Both hang, and begin where an x does.
  for (Letter* figure : {word.letters, word.letters->next->next}) {
    figure->box.top = word.letters->next->box.bottom - record.references.x_height;
    figure->box.bottom = word.letters->next->box.bottom + 7;
    EstimateAddLetter(word, *figure, *record.estimate);
  }
  DropSpecksAmongLetters(word);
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
