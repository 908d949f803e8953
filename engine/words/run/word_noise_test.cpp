#include "engine/words/run/word_noise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/words/building/filler_runs.h"
#include "testkit/blob_chain.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// In the last run a word that no lexicon knows is text if its letters are.
TEST(WordNoise, LettersOfAnUnknownWordAreText) {
  testkit::WordReader reader;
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
      {{"3 120", "5 120", "p 800"}, kFromClassifier, false},
      {{"3 120", "5 120", "p 300"}, kFromClassifier, true},
      {{"* 600", "* 600", "* 600", "* 600", "* 600", "1 800", "2 800"}, kFromClassifier, false},
      {{"* 600", "* 600", "* 600", "* 600", "7 120", "~ 120", "2 120"}, kFromClassifier, false},
      {{"~ 120", "* 600", "* 600", "* 600", "~ 120", "2 120", "3 120"}, kFromClassifier, false},
      {{"* 600", "* 600", "~ 600", "~ 120", "~ 120", "~ 120"}, kFromClassifier, true},
      {{"< 600", "/ 800", "u 800", "l 800", "> 800"}, kFromClassifier, false},
  };
  for (const Case& test : kCases) {
    testkit::MadeWord word(test.letters);
    word->marks |= kBlobLetterSize;
    word.letter(0).guesses->sources = test.first_sources;
    EXPECT_EQ(WordNoisePass(*word, kFinalRun), test.is_noise) << word.Text();
  }
}

// Ink as large as the letters beside it is text, though nobody can read it. What is higher, or
// reaches below them, may be the rim of a hole. Known words are text, too, however worn.
TEST(WordNoise, UnreadablePrintIsNoNoise) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const std::vector<std::string> amount = {"3 700", "8 700", ". 700", "0 700", "0 700"};
  const std::vector<std::string> worn = {"C 240", "o 130", "d 240", "e 150"};
  const struct {
    std::vector<std::string> beside;
    uint32_t flags;
    int top, bottom;
    bool is_noise;
  } kCases[] = {{amount, 0, 0, 29, false},
                {amount, 0, -30, 29, true},
                {amount, 0, 12, 41, true},
                {worn, 0, 0, 29, true},
                {worn, kMatchedLexicon, 0, 29, false}};
  for (const auto& [beside, flags, top, bottom, is_noise] : kCases) {
    testkit::MadeWord word({"! 130", "t 230"}), next(beside);
    next->flags |= flags;
    word->marks |= kBlobLetterSize;
    word->blobs = testkit::MakeBlobChain({{0, top, 19, bottom}, {23, top, 42, bottom}});
    for (Blob* blob = word->blobs; blob != nullptr; blob = blob->next) blob->pixel_count = 200;
    word->next = next.get();
    EXPECT_EQ(WordNoisePass(*word, kFinalRun), is_noise) << top << ' ' << bottom;
    EXPECT_EQ(word.Text(), is_noise ? "\x01\x01" : "~~");
    word->next = nullptr;
  }
}

// Each letter is a thin stroke over another. Of a letter or two, dirt may look like that.
TEST(WordNoise, WornLettersMayHaveComeApart) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  for (const int count : {2, 5}) {
    testkit::MadeWord word(std::vector<std::string>(static_cast<size_t>(count), "( 130"));
    testkit::MadeWord amount = testkit::MadeWord::Of("38.00");
    std::vector<Rect> strokes;
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      strokes.push_back({letter->box.left, 0, letter->box.left + 3, 12});
      strokes.push_back({letter->box.left, 17, letter->box.left + 3, 29});
    }
    word->marks |= kBlobLetterSize;
    word->blobs = testkit::MakeBlobChain(strokes);
    for (Blob* blob = word->blobs; blob != nullptr; blob = blob->next) blob->pixel_count = 50;
    word->next = amount.get();
    EXPECT_EQ(WordNoisePass(*word, kFinalRun), count == 2);
    word->next = nullptr;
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
  testkit::WordReader reader;
  for (const char* family : {"Liberation Sans", "Lato"}) {
    const std::string text = reader.ReadTrueLines(testkit::DrawText(
        "Well . . . I do not know . . . maybe.\n... The next day came and went ...\n",
        {.font = testkit::InstalledFont(family), .points = 11}));
    EXPECT_EQ(std::count(text.begin(), text.end(), '.'), 13) << text;
  }
}

// In commands they stand alone.
TEST(WordNoise, TypedFullStopsMayBeWords) {
  testkit::WordReader reader;
  const std::string text = "copy .. all the files\nfind . -name notes\nread the old lines\n";
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(
                text, {.font = testkit::InstalledFont("Liberation Mono"), .points = 11})),
            text);
}

// They reach far beyond the small letters beside them.
TEST(WordNoise, ANarrowLetterMayEndItsLine) {
  testkit::WordReader reader;
  const std::string text = "a b c d e f\nRow a j\nmeans x = f\n";
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(
                text, {.font = testkit::InstalledFont("Liberation Serif"), .points = 11})),
            text);
}

// Nothing but its height tells it from a scratch.
TEST(WordNoise, AOneMayStandFarFromTheWordsOfItsRow) {
  testkit::WordReader reader;
  const std::string gap(30, ' ');
  const std::string rows = "Leeds United" + gap + "1\nYork Rovers" + gap + "  1\n";
  for (const char* family : {"Liberation Sans", "Liberation Serif"}) {
    const std::string text = reader.ReadTrueLines(
        testkit::DrawText(rows, {.font = testkit::InstalledFont(family), .points = 10}));
    EXPECT_EQ(std::ranges::count(text, '1'), 2) << text;
  }
}

// In such a line most characters are no higher than the strokes of a letter.
TEST(WordNoise, DashesMayStandAroundAPageNumber) {
  testkit::WordReader reader;
  for (const double points : {10, 12}) {
    const std::string text = reader.ReadTrueLines(testkit::DrawText(
        "– 8 –\n", {.font = testkit::InstalledFont("Liberation Serif"), .points = points}));
    EXPECT_NE(text.find('8'), text.npos) << points;
  }
}

TEST(WordNoise, BulletsStandBeforeText) {
  testkit::WordReader reader;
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
    EXPECT_EQ(WordNoisePass(*bullet, kFirstRun), is_noise) << size << has_text_behind;
    bullet->previous = bullet->next = nullptr;
  }
}

// Dust between two columns stands before lines, too.
TEST(WordNoise, BulletsOfAListAreOfOneSize) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  for (const int other_size : {12, 7}) {
    testkit::MadeWord dot({". 860 \x95 850"}), text = testkit::MadeWord::Of("tea"),
                                               other({". 860 \x95 850"});
    TextLineRec above;  // lists that go on are told by their next lines
    dot->marks |= int{kBlobLetterSize} | kNearLargeBlobs;
    text->marks |= kBlobLetterSize;
    dot->next = text.get();
    dot.line().previous = &above;
    dot.line().next = &other.line();
    dot.letter(0).box = dot->box = {100, 10, 111, 21};
    other.letter(0).box = other->box = other.line().box = {100, 60, 99 + other_size, 71};
    text->box.left = 140;
    WordNoisePass(*dot, kFirstRun);
    EXPECT_EQ(dot.Text(), other_size == 12 ? "\x95" : ".");
    dot->next = nullptr;
    dot.line().previous = dot.line().next = nullptr;
  }
}

// "I can", in a face whose I is a bar. Those of a table reach below the line or stand further off.
TEST(WordNoise, ABarAtTheHeadOfALineMayBeAnI) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const struct {
    const char* next;
    int top, bottom, gap;
    const char* text;
  } kCases[] = {{"can", 0, 29, 12, "I"},
                {"can", -4, 37, 12, "|"},
                {"can", 0, 29, 200, "|"},
                {"12", 0, 29, 12, "|"}};
  for (const auto& [next, top, bottom, gap, text] : kCases) {
    testkit::MadeWord bar({"| 760 I 758 l 756"}), behind = testkit::MadeWord::Of(next);
    bar->marks |= int{kBlobLetterSize} | kNearLargeBlobs;
    bar.line().references = {.is_known = true, .top = 0, .baseline = 29, .x_height = 20};
    bar.letter(0).box = bar->box = {100, top, 104, bottom};
    behind->box = {104 + gap, 8, 160 + gap, 29};
    bar->next = behind.get();
    EXPECT_FALSE(WordNoisePass(*bar, kFirstRun));
    EXPECT_EQ(bar.Text(), text) << next << gap;
    bar->next = nullptr;
  }
}

// A full stop would stand there, too.
TEST(WordNoise, ASpeckBetweenWordsIsNoText) {
  testkit::WordReader reader;
  testkit::TextPage page = testkit::DrawText("TRENCHES             27\n", {.points = 14});
  const Rect &left = page.chars[7].box, &right = page.chars[8].box;
  const int middle = (left.right + right.left) / 2;
  page.image.Fill({middle, left.bottom - 2, middle + 1, left.bottom});
  EXPECT_EQ(reader.ReadTrueLines(page), "TRENCHES 27\n");
}

// Typed bars are, though they look much the same.
TEST(WordNoise, ARuleBetweenCellsIsNoText) {
  constexpr int kBefore = 20, kBeyond = 16, kWidth = 3;  // pixels
  testkit::WordReader reader;
  for (const char* family : {"Liberation Sans", "Liberation Serif", "DejaVu Sans"}) {
    testkit::TextPage page = testkit::DrawText("Pay date          Tax period\n",
                                               {.font = testkit::InstalledFont(family)});
    const Rect &left = page.chars[6].box, &right = page.chars[7].box;
    const int x = right.left - kBefore;
    page.image.Fill({x, right.top - kBeyond, x + kWidth - 1, left.bottom + kBeyond});
    EXPECT_EQ(reader.ReadTrueLines(page), "Pay date Tax period\n") << family;
    const std::string bars = "Home | News | Contact\n";
    EXPECT_EQ(
        reader.ReadTrueLines(testkit::DrawText(bars, {.font = testkit::InstalledFont(family)})),
        bars)
        << family;
  }
}

}  // namespace
}  // namespace dorvane
