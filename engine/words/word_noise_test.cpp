#include "engine/words/word_noise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/words/filler_runs.h"
#include "engine/words/word_stages.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// In the last run a word that no lexicon knows is text if its letters are.
TEST(WordNoise, LettersOfAnUnknownWordAreText) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  struct Case {
    std::vector<std::string> letters;
    uint16_t first_sources;
    bool is_noise;
  };
  const Case kCases[] = {
      {{"d 600", "o 600", "x 600", "y 600"}, kFromClassifier, false},
      {{"d 600", "o 600", "x 600", "y 600"}, kFromLearnt | kFromSteadiestTemplate, false},
      {{". 600", "1 600"}, kFromClassifier, false},
      {{", 600", "l 600 1 590"}, kFromClassifier, false},
      {{"~ 600", "o 100", "~ 600", "y 100"}, kFromClassifier, true},
      {{"7 120", ". 900", "5 120", "0 800"}, kFromClassifier, false},  // figures below the baseline
      {{"7 120", ". 900", "5 120", "0 130"}, kFromClassifier, true},
  };
  for (const Case& test : kCases) {
    testkit::MadeWord word(test.letters);
    word->marks |= kBlobLetterSize;
    word.letter(0).guesses->sources = test.first_sources;
    EXPECT_EQ(WordNoiseTest(*word, kFinalRun), test.is_noise) << word.Text();
  }
}

// Some of a row of dots may read as something else; a mark above them is none of the row.
TEST(FillerRuns, OnlyWhatStandsInTheRowBecomesAFiller) {
  SetRecognitionResolution(300, 300);
  testkit::MadeWord word({". 900", ". 900", ". 900", ", 900", "' 900"});
  word->marks |= int{kBlobLetterSize} | kNearLargeBlobs;
  for (int i = 0; i < 4; ++i) word.letter(i).box.top = 24;
  word.letter(4).box.bottom = 8;
  EXPECT_TRUE(FillerRunCheck(*word));
  EXPECT_EQ(word.Text(), "....'");
}

// Each of them is a word, so small that it would be dirt if it stood alone; so is "..." at either
// end of a line.
TEST(WordNoise, SpacedFullStopsAreText) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  for (const char* family : {"Liberation Sans", "Lato"}) {
    const std::string text = reader.ReadTrueLines(testkit::DrawText(
        "Well . . . I do not know . . . maybe.\n... The next day came and went ...\n",
        {.font = testkit::InstalledFont(family), .points = 11}));
    EXPECT_EQ(std::count(text.begin(), text.end(), '.'), 13) << text;
  }
}

// They reach far beyond the small letters beside them.
TEST(WordNoise, ANarrowLetterMayEndItsLine) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const std::string text = "a b c d e f\nRow a j\nmeans x = f\n";
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(
                text, {.font = testkit::InstalledFont("Liberation Serif"), .points = 11})),
            text);
}

// In such a line most characters are no higher than the strokes of a letter.
TEST(WordNoise, DashesMayStandAroundAPageNumber) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  for (const double points : {10, 12}) {
    const std::string text = reader.ReadTrueLines(testkit::DrawText(
        "– 8 –\n", {.font = testkit::InstalledFont("Liberation Serif"), .points = points}));
    EXPECT_NE(text.find('8'), text.npos) << points;
  }
}

// Beside a letter it would be read as a mark, and below one as a part of it.
TEST(WordNoise, SpecksGoButDotsAndPiecesOfLettersStay) {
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
TEST(WordNoise, AWornFullStopStaysBehindAFigure) {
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

TEST(WordNoise, NoWordOfProseBeginsWithAFullStop) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  for (const auto& [read, text] :
       {std::pair(".Such", "Such"), {".such", ".such"}, {".Xqz", ".Xqz"}, {".5", ".5"}}) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    DropMarkBeforeWord(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(WordNoise, BulletsStandBeforeText) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const struct {
    bool has_text_before, has_text_behind;
    int size;
    bool is_noise;
  } kCases[] = {{false, true, 12, false},
                {true, true, 6, false},
                {true, false, 12, true},
                {false, true, 6, true}};
  for (const auto& [has_text_before, has_text_behind, size, is_noise] : kCases) {
    testkit::MadeWord bullet({"\x95 900"}), before = testkit::MadeWord::Of("tea"),
                                            behind = testkit::MadeWord::Of("tea");
    bullet->marks |= int{kBlobLetterSize} | kNearLargeBlobs;
    before->marks |= kBlobLetterSize;
    behind->marks |= kBlobLetterSize;
    bullet->previous = has_text_before ? before.get() : nullptr;
    bullet->next = has_text_behind ? behind.get() : nullptr;
    bullet.line().references = {.is_known = true, .baseline = 29, .x_height = 20};
    bullet.letter(0).box = bullet->box = {100, 100, 100 + size - 1, 100 + size - 1};
    EXPECT_EQ(WordNoiseTest(*bullet, kFirstRun), is_noise) << size << has_text_behind;
    bullet->previous = bullet->next = nullptr;
  }
}

// Its ink is less than that of a full stop, but it stands above a stem, however wide its foot is.
TEST(WordNoise, AWornDotStaysWithItsTypedLetter) {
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

TEST(WordNoise, WornDotsStayAboveTheirLetterInPairs) {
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

TEST(WordNoise, AWornPointStaysWithItsQuestionMark) {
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
TEST(WordNoise, AFilledInFigureKeepsItsFullStop) {
  SetRecognitionResolution(300, 300);
  testkit::TextPage page = testkit::DrawText("8. not", {.points = 12});
  page.image.Fill(page.chars[0].box);
  const Rect& stop = page.chars[1].box;
  page.image.Fill({stop.left, stop.top, stop.right, stop.top + 1}, false);
  testkit::DrawnLine line(page);
  DropSpecks(*line.word(0));
  EXPECT_EQ(WordBlobCount(*line.word(0)), 2);
}

// Heavily typed letters have no strokes. How small their full stop may be is told by the dots of i,
// or else by the height of the letters.
TEST(WordNoise, FilledLettersKeepTheirFullStop) {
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

  testkit::WordReader reader_{DORVANE_SOURCE_DIR "/data"};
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

TEST_F(SpecksAmongText, HalfAFullStopIsOneAtItsPlace) {
  testkit::TextPage page = page_;
  const Rect& dot = page.chars.back().box;
  page.image.Fill({dot.left, dot.top, dot.right, dot.top + dot.Height() / 3}, false);
  page.image.Fill({dot.right - 1, dot.top, dot.right, dot.bottom}, false);
  EXPECT_EQ(Read(page), text_);
}

// Even a speck as large as the dots of the text. What it had joined are two words.
TEST_F(SpecksAmongText, NoFullStopFloats) {
  const Rect &s = page_.chars[3].box, &a = page_.chars[11].box;
  for (const Rect& speck : {Rect{s.right + 3, s.bottom - 12, s.right + 7, s.bottom - 8},
                            Rect{a.right + 3, a.bottom - 34, a.right + 7, a.bottom - 30}}) {
    EXPECT_EQ(ReadWith(speck), text_) << speck.left;
  }
}

// A full stop would stand there, too.
TEST(WordNoise, ASpeckBetweenWordsIsNoText) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  testkit::TextPage page = testkit::DrawText("TRENCHES             27\n", {.points = 14});
  const Rect &left = page.chars[7].box, &right = page.chars[8].box;
  const int middle = (left.right + right.left) / 2;
  page.image.Fill({middle, left.bottom - 2, middle + 1, left.bottom});
  EXPECT_EQ(reader.ReadTrueLines(page), "TRENCHES 27\n");
}

}  // namespace
}  // namespace dorvane
