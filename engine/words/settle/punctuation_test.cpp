#include "engine/words/settle/punctuation.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/code_page_table.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/status.h"
#include "engine/words/building/zone_text_lines.h"
#include "engine/words/measure/band_check.h"
#include "engine/words/settle/marks_by_place.h"
#include "testkit/character_set_writer.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;
using testkit::DrawText;
using testkit::TextPage;

class Punctuation : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  // Every letter that looks like another one reads as that first.
  static void ReadAsTwins(DrawnLine& line, const TextPage& page, std::string_view twins) {
    line.ReadTruly(page, 600);
    for (size_t i = 0; i < line.size(); ++i) {
      for (Letter* letter = line.word(i)->letters; letter != nullptr; letter = letter->next) {
        const size_t place = twins.find(letter->guesses->text[0]);
        if (place == std::string_view::npos) continue;
        GuessInsertCode(*letter, static_cast<uint8_t>(twins[place ^ 1]), 700, kFromClassifier);
      }
    }
  }

  static std::string CheckAll(DrawnLine& line, RunMode mode = kFirstRun) {
    std::string text;
    for (size_t i = 0; i < line.size(); ++i) {
      CheckWordPunctuation(line.word(i), mode);
      if (i > 0) text += ' ';
      text += DrawnLine::TextOf(*line.word(i));
    }
    return text;
  }

  testkit::WordReader reader_;
};

constexpr std::string_view kBothCases = "cCoOpPsSuUvVwWxXzZ";

TEST_F(Punctuation, HeightTellsCapitalsFromSmallLetters) {
  const std::string text = "Cover Zebras window SCOUT paper Victor Xerox Swiss UPSET suppose";
  for (const char* family : {"Liberation Serif", "Liberation Sans", "Caladea"}) {
    const TextPage page = DrawText(text, {.font = testkit::InstalledFont(family)});
    DrawnLine line(page);
    ReadAsTwins(line, page, kBothCases);
    EXPECT_EQ(CheckAll(line), text) << family;
  }
}

// Figures beside a 0 tell that it's no o, but not that nothing in their row is a small letter.
TEST_F(Punctuation, ALoneXStaysSmallBesideFigures) {
  const TextPage page = DrawText("x 0 48");
  DrawnLine line(page);
  line.ReadTruly(page, 850);
  GuessInsertCode(*line.word(0)->letters, 'X', 840, kFromClassifier);
  GuessInsertCode(*line.word(1)->letters, 'o', 840, kFromClassifier);
  line.word(2)->flags |= kMatchedLexicon;
  WordChunk* word = line.word(0);
  CheckWordPunctuation(word, kFinalRun);
  EXPECT_EQ(DrawnLine::TextOf(*word), "x");
}

// The only letter of a price may be a p or a P, which says nothing of the lines.
TEST_F(Punctuation, FiguresBeforeAnOpenLetterStandOnTheirLine) {
  const TextPage page = DrawText("167.5p");
  DrawnLine line(page);
  line.ReadTruly(page);
  WordChunk& price = *line.word(0);
  GuessInsertCode(*LastLetter(price), 'P', 890, kFromClassifier);
  ReferenceBands bands;
  WordReferenceBands(price, BandsFor::kWordItself, bands);
  for (const Letter* letter = price.letters; letter != nullptr; letter = letter->next) {
    EXPECT_FALSE(letter->HasFlags(kHasRaisedReading)) << letter->Text();
  }
}

// Nor does it in small print, where its foot soon counts as their baseline.
TEST_F(Punctuation, TheLetterOfAPriceLeavesItsFiguresAsTheyAre) {
  const testkit::TextStyle small = {.font = testkit::InstalledFont("Liberation Serif"),
                                    .points = 8.5};
  EXPECT_EQ(reader_.ReadTrueLines(DrawText("168.6p\n", small, 200)), "168.6p\n");
}

// An old-style 9 hangs below the line by its form, and a 6 may be lower than the d behind it.
TEST_F(Punctuation, OldStyleFiguresBeforeAscendersStayFigures) {
  const std::string text = "56s. 5d. 34s. 9d. 28s. 6d. 39s. 9d.\n";
  for (const char* family : {"CMU Serif", "CMU Concrete"}) {
    const testkit::TextStyle style = {
        .font = testkit::InstalledFont(family), .points = 12, .old_style = true};
    EXPECT_EQ(reader_.ReadTrueLines(DrawText(text, style)), text) << family;
  }
}

// "1" beside the small figures of a price, where it's as high as a bar.
TEST_F(Punctuation, SmallerNeighboursDoNotTell) {
  const testkit::TextStyle large = {.font = testkit::InstalledFont("Liberation Sans"),
                                    .points = 24},
                           small = {.font = large.font, .points = 11};
  const TextPage page = testkit::DrawPage({}, {{.runs = {{"1", large}, {" 69", small}}}});
  DrawnLine line(page);
  line.ReadTruly(page, 600);
  GuessInsertCode(*line.word(0)->letters, '|', 590, kFromClassifier);
  const int rise = line.word(1)->box.top - line.word(0)->box.top;
  const auto raise = [rise](Rect& box) {
    box.top -= rise;
    box.bottom -= rise;
  };
  raise(line.word(1)->box);
  for (Letter* letter = line.word(1)->letters; letter != nullptr; letter = letter->next) {
    raise(letter->box);
  }
  EXPECT_EQ(CheckAll(line, kFinalRun), "1 69");
}

// All its letters end at one level, which may be either.
TEST_F(Punctuation, NeighboursTellWhatAWordCannot) {
  const TextPage page = DrawText("some cows");
  DrawnLine line(page);
  for (const uint32_t flags : {0U, uint32_t{kMatchedLexicon}}) {
    ReadAsTwins(line, page, kBothCases);
    line.word(0)->flags = line.word(1)->flags = 0;
    CheckWordPunctuation(line.word(0), kFirstRun);
    line.word(0)->flags = flags;
    CheckWordPunctuation(line.word(1), kFirstRun);
    EXPECT_EQ(DrawnLine::TextOf(*line.word(1)), flags != 0 ? "cows" : "COWS");
  }
}

TEST_F(Punctuation, PlaceTellsMarks) {
  const std::string text = "didn't, they're 'here', well-known";
  const TextPage page = DrawText(text);
  DrawnLine line(page);
  ReadAsTwins(line, page, ",'-_");
  EXPECT_EQ(CheckAll(line), text);
}

// A bent one looks like a tilde.
TEST_F(Punctuation, AHyphenOnTheBaselineIsAnUnderscore) {
  for (const char* family : {"Liberation Sans", "Lato"}) {
    const TextPage page = DrawText("my_own-file", {.font = testkit::InstalledFont(family)});
    for (const char* reading : {"-", "~"}) {
      DrawnLine line(page);
      line.ReadTruly(page);
      GuessSetText(*line.word(0)->letters->next->next->guesses, reading);
      EXPECT_EQ(CheckAll(line), "my_own-file") << family << reading;
    }
  }
}

TEST_F(Punctuation, WornHyphensLookLikeDotsAndTildes) {
  const TextPage page = DrawText("an e-mail");
  const struct {
    const char* first;
    const char* second;
    const char* read;
  } kCases[] = {{"\xB7", "", "an e-mail"}, {"~", "\x96", "an e-mail"}, {"~", "", "an e~mail"}};
  for (const auto& [first, second, read] : kCases) {
    DrawnLine line(page);
    line.ReadTruly(page, 600);
    Letter& hyphen = *line.word(1)->letters->next;
    GuessSetText(*hyphen.guesses, first);
    if (*second != 0) GuessInsert(hyphen, second, nullptr, 300, kFromClassifier);
    EXPECT_EQ(CheckAll(line), read);
  }
}

TEST_F(Punctuation, NothingAboveTheBaselineIsAnUnderscore) {
  const TextPage page = DrawText("a file-name");
  DrawnLine line(page);
  line.ReadTruly(page);
  for (size_t i = 0; i < line.size(); ++i) WordAttachToLine(*line.word(i), 0);
  GuessSetText(*line.word(1)->letters->next->next->next->next->guesses, "_");
  EXPECT_EQ(CheckAll(line), "a file-name");
}

TEST_F(Punctuation, WhatHangsFromTheBaselineIsAComma) {
  const std::string text = "Paid 2,851.75";
  for (const char* family : {"Liberation Sans", "CMU Typewriter Text"}) {  // whose marks are large
    const TextPage page = DrawText(text, {.font = testkit::InstalledFont(family)});
    constexpr const char* kRejected = "\x01";
    for (const char* reading : {"1", "/", "r", "'", "\x91", kRejected, ","}) {
      DrawnLine line(page);
      line.ReadTruly(page);
      for (size_t i = 0; i < line.size(); ++i) WordAttachToLine(*line.word(i), 0);
      Letter& comma = *line.word(1)->letters->next;
      GuessSetText(*comma.guesses, reading);
      if (reading == kRejected) GuessInsert(comma, ",", nullptr, 100, kFromClassifier);
      EXPECT_EQ(CheckAll(line), text) << family << ' ' << reading;
    }
  }
}

TEST_F(Punctuation, ACommaIsNoTurkishIWithoutDot) {
  const uint16_t code_page = StatusGet(StatusWord::kCodePage);
  StatusSet(StatusWord::kCodePage, kTurkishCodePage);
  const TextPage page = DrawText("Paid 90,00", {.font = testkit::InstalledFont("Liberation Sans")});
  DrawnLine line(page);
  line.ReadTruly(page);
  for (size_t i = 0; i < line.size(); ++i) WordAttachToLine(*line.word(i), 0);
  Letter& comma = *line.word(1)->letters->next->next;
  GuessSetText(*comma.guesses, "\xFD");
  GuessInsertCode(comma, 'l', comma.guesses->confidence - 1, kFromClassifier);
  EXPECT_EQ(CheckAll(line), "Paid 90,00");
  StatusSet(StatusWord::kCodePage, code_page);
}

TEST_F(Punctuation, ADaggerHangsFromTheBaseline) {
  const char* const text = "that half\x86 of it\x86 left";
  const TextPage page = DrawText("that half† of it† left");
  DrawnLine line(page);
  line.ReadTruly(page);
  for (size_t i = 0; i < line.size(); ++i) {
    WordAttachToLine(*line.word(i), 0);
    for (Letter* letter = line.word(i)->letters; letter != nullptr; letter = letter->next) {
      const bool is_dagger = letter->guesses == nullptr;  // as its code is none of Unicode's
      GuessInsertCode(*letter, kDagger, 800, kFromClassifier);
      if (is_dagger) GuessInsertCode(*letter, 'f', 900, kFromClassifier);
    }
  }
  EXPECT_EQ(CheckAll(line), text);

  // A t that looks more like a dagger stands on the baseline all the same.
  for (Letter* letter = line.word(0)->letters; letter != nullptr; letter = letter->next) {
    if (letter->Text() == "t") GuessInsertCode(*letter, kDagger, kFullConfidence, kFromClassifier);
  }
  EXPECT_EQ(CheckAll(line), text);

  // So does one that looks like nothing else.
  for (Letter* letter = line.word(0)->letters; letter != nullptr; letter = letter->next) {
    if (letter->Text() != "t") continue;
    LetterFreeGuesses(*letter);
    GuessInsertCode(*letter, kDagger, 900, kFromClassifier);
  }
  EXPECT_EQ(CheckAll(line), text);
}

TEST_F(Punctuation, NoCommaIsAsTallAsACapital) {
  const TextPage page = DrawText("Here I am");
  DrawnLine line(page);
  line.ReadTruly(page);
  for (size_t i = 0; i < line.size(); ++i) WordAttachToLine(*line.word(i), 0);
  GuessSetText(*line.word(1)->letters->guesses, ",");
  EXPECT_EQ(CheckAll(line), "Here l am");  // or an I, as the lexicons will say
}

// Worn ones read badly, and as anything.
TEST_F(Punctuation, ASolidDotOnTheBaselineIsAFullStop) {
  const TextPage page = DrawText("Said Ernst.");
  DrawnLine line(page);
  line.ReadTruly(page);
  for (size_t i = 0; i < line.size(); ++i) WordAttachToLine(*line.word(i), 0);
  Letter* last = line.word(1)->letters;
  while (last->next != nullptr) last = last->next;
  for (const auto& [code, confidence] : {std::pair('e', 190), {'+', 710}}) {
    LetterFreeGuesses(*last);
    GuessInsertCode(*last, code, confidence, kFromClassifier);
    EXPECT_EQ(CheckAll(line), "Said Ernst.");
  }
}

// Of letters like v, faint print leaves a stroke that looks like a backslash.
TEST_F(Punctuation, ABackslashNoHigherThanAnXIsAV) {
  const TextPage page = DrawText("In C:\\Data over");
  DrawnLine line(page);
  line.ReadTruly(page);
  for (size_t i = 0; i < line.size(); ++i) WordAttachToLine(*line.word(i), 0);
  GuessSetText(*line.word(2)->letters->next->guesses, "\\");
  EXPECT_EQ(CheckAll(line), "In C:\\Data over");
}

// A w leaves two.
TEST_F(Punctuation, TwoLowBackslashesAreAW) {
  const TextPage page = DrawText("know who lives now\n", {.points = 10, .weight = -0.17});
  const std::string text = reader_.ReadTrueLines(testkit::Worn(page, testkit::kThinned, 4));
  EXPECT_NE(text.find(" who lives "), std::string::npos) << text;
}

// Whichever round letter it was, one of its readings makes a word.
TEST_F(Punctuation, ADotAsHighAsAnXIsALetterThatHasFilledIn) {
  const TextPage page = DrawText("screws.");
  DrawnLine line(page);
  line.record().references.x_height = page.chars[1].box.Height();
  for (const char* dot : {".", "\x95"}) {
    line.ReadTruly(page);
    Letter& filled = *line.word(0)->letters->next->next->next;
    LetterFreeGuesses(filled);
    GuessInsert(filled, dot, nullptr, 700, kFromClassifier);
    EXPECT_EQ(CheckAll(line), "screws.");
    EXPECT_NE(LetterFindGuess(filled, "o"), nullptr);
  }
}

TEST_F(Punctuation, AStrokeWithADotIsAnI) {
  const TextPage page = DrawText("fishing hill");
  DrawnLine line(page);
  ReadAsTwins(line, page, "il");
  for (size_t i = 0; i < line.size(); ++i) {
    for (Letter* letter = line.word(i)->letters; letter != nullptr; letter = letter->next) {
      LetterStrokeWidth(*letter);
    }
  }
  EXPECT_EQ(CheckAll(line).substr(0, 7), "fishing");
}

TEST_F(Punctuation, ALargeFullStopIsABullet) {
  const TextPage page = DrawText("one \u2022 two . six");
  DrawnLine line(page);
  line.ReadTruly(page);
  for (const size_t i : {1, 3}) {
    LetterFreeGuesses(*line.word(i)->letters);
    GuessInsertCode(*line.word(i)->letters, '.', 700, kFromClassifier);
  }
  EXPECT_EQ(CheckAll(line), "one \x95 two . six");
  EXPECT_NE(line.word(1)->flags & kWordFinished, 0U);
}

// In some fonts they look the same, and the classifier knows only one of them. A straight
// apostrophe has the shape of an l.
TEST_F(Punctuation, ARaisedMarkOrStrokeIsAnApostrophe) {
  for (const char* reading : {",", ".", "1"}) {
    const TextPage page = DrawText("Joe's cat, his");
    DrawnLine line(page);
    line.ReadTruly(page);
    GuessSetText(*line.word(0)->letters->next->next->next->guesses, reading);
    EXPECT_EQ(CheckAll(line), "Joe's cat, his") << reading;
  }
}

// Nor does it stand on the baseline, as all other strokes do. The 1 of a note has a flag.
TEST_F(Punctuation, AStraightStrokeHighAboveTheLineIsHalfOfAQuote) {
  for (const char* reading : {"1", "t", "\x01"}) {
    const TextPage page =
        DrawText("he didn't say ''No''", {.font = testkit::InstalledFont("Liberation Sans")});
    DrawnLine line(page);
    line.ReadTruly(page);
    for (size_t i = 0; i < line.size(); ++i) {
      for (Letter* letter = line.word(i)->letters; letter != nullptr; letter = letter->next) {
        if (letter->Text() == "'") GuessSetText(*letter->guesses, reading);
      }
    }
    EXPECT_EQ(CheckAll(line), "he didn't say ''No''") << reading;
  }
}

TEST_F(Punctuation, LinesReadWithTheirCaseAndMarks) {
  const std::string text =
      "Why not? Mrs. Cox asked twice; he didn't know. So Zoe, Vic\n"
      "and C. Owens (born 1809) saw us: six cows, one ox, no zoo.\n";
  for (const char* family : {"Liberation Serif", "Liberation Sans", "Caladea"}) {
    const testkit::TextStyle style{.font = testkit::InstalledFont(family), .points = 11};
    EXPECT_EQ(reader_.ReadTrueLines(DrawText(text, style)), text) << family;
  }
}

// In some fonts a raised 1 is as high as an apostrophe.
TEST_F(Punctuation, FootnoteSignsAreFigures) {
  const TextPage page = DrawText("Robert Allen,¹² the result¹³ of it.²¹\n",
                                 {.font = testkit::InstalledFont("Lato"), .points = 12});
  EXPECT_EQ(reader_.ReadTrueLines(page), "Robert Allen,12 the result13 of it.21\n");
}

// The small figures of a price: a 6 may look like a ring, and a bold 8 is as dark as a stroke.
TEST_F(Punctuation, RaisedFiguresAreThoseThatTheirInkShows) {
  const std::string ring(1, static_cast<char>(kDegreeSign));
  const std::pair<std::string, const char*> kCases[] = {
      {ring + " 737 o 368 6 368", "56"}, {ring + " 737 o 368 0 368", "50"},
      {ring + " 737 o 368", "50"},       {"' 714 8 357 s 357 3 357", "58"},
      {"' 796 7 398 1 398", "51"},       {"' 796", "51"}};
  for (const auto& [readings, text] : kCases) {
    testkit::MadeWord word({"5 900", readings});
    MakeRaisedFigures(*word);
    EXPECT_EQ(word.Text(), text) << readings;
  }
}

// Behind a number, behind a full stop, and in front of their notes.
TEST_F(Punctuation, TheNumbersOfNotesAreNoMarks) {
  const struct {
    const char *family, *printed, *text;
  } kCases[] = {{"Caladea", "in 1986,¹³ and\n", "in 1986, 13 and\n"},
                {"Caladea", "¹ Variously known\n", "1 Variously known\n"},
                {"Lato", "dug. ²and the ⁴but ⁵Then\n", "dug. 2and the 4but 5Then\n"},
                {"Lato", "weaker.¹⁰ Then it\n", "weaker.10 Then it\n"},
                {"Lato", "at 25 °C\n", "at 25 °C\n"}};
  for (const auto& [family, printed, text] : kCases) {
    const TextPage page = DrawText(printed, {.font = testkit::InstalledFont(family), .points = 11});
    EXPECT_EQ(reader_.ReadTrueLines(page), text);
  }
}

TEST_F(Punctuation, MarksOfListsAreBullets) {
  const TextPage page = DrawText("■ Lock the shed\n✔ Feed the cat\nI met a man\n",
                                 {.font = testkit::InstalledFont("DejaVu Sans"), .points = 11});
  EXPECT_EQ(reader_.ReadTrueLines(page), "• Lock the shed\n• Feed the cat\nI met a man\n");
}

// It has lines of its own, which aren't those of the text that it belongs to.
TEST_F(Punctuation, SmallPrintMayStandRaised) {
  const struct {
    const char *family, *text, *raised, *read;
  } kCases[] = {{"DejaVu Serif", "The keeper had seven goats", "[17]", "[17]"},
                {"Liberation Sans", "The lamp was first lit in 1871", "[1]", "[1]"},
                {"Carlito", "The fair begins on the 21", "st", "st"},
                {"Liberation Serif", "All of these cells are 10", "\u22125", "-5"}};
  for (const auto& [family, text, raised, read] : kCases) {
    const testkit::PageSetup setup = {.margin = 18};
    const testkit::FontFile& font = testkit::InstalledFont(family);
    const testkit::TextBlock line = {.runs = {{text, {.font = font, .points = 11}}}};
    const int end = DrawPage(setup, {line}).chars.back().box.right;
    TextPage page = DrawPage(setup, {line,
                                     {.runs = {{raised, {.font = font, .points = 7}}},
                                      .left = (end + 3) * 72.0 / setup.dpi - setup.margin}});
    for (testkit::TrueChar& character : page.chars) {
      character.line = 0;
      character.baseline = page.chars[0].baseline;
    }
    EXPECT_EQ(reader_.ReadTrueLines(page), std::string(text) + read + '\n') << family;
  }
}

// An exponent that was taken for a word. What the host has read stays as it is, and so do old-style
// figures, which reach below the line in their full size.
TEST_F(Punctuation, RaisedMarksJoinTheirWord) {
  for (const auto& [raised, is_hosts] :
       {std::pair(0, false), {14, false}, {14, true}, {-16, false}}) {
    const TextPage page = DrawText("metres 2 wide");
    DrawnLine line(page);
    line.ReadTruly(page);
    WordChunk& mark = *line.word(1);
    const int left = mark.box.left - line.word(0)->box.right - 4;
    for (Rect* box : {&mark.box, &mark.letters->box}) {
      *box = {box->left - left, box->top - raised, box->right - left, box->bottom - raised};
    }
    if (is_hosts) line.word(0)->letters->guesses->sources |= kFromHost;
    CheckWordPunctuation(line.word(1), kFirstRun);
    const bool is_joined = raised > 0 && !is_hosts;
    EXPECT_EQ(DrawnLine::TextOf(mark), is_joined ? "metres2" : "2");
    EXPECT_EQ((mark.marks & kHasJoinedMark) != 0, is_joined);
    if (is_joined) line.word(0) = nullptr;
  }
}

// Nothing in "it" tells where small letters begin, and printed lines are uneven.
TEST_F(Punctuation, SmallLettersBesideTallOnesAreNoMark) {
  const TextPage page = DrawText("it can");
  DrawnLine line(page);
  line.ReadTruly(page);
  WordChunk& word = *line.word(1);
  const int left = word.box.left - line.word(0)->box.right - 4;
  word.box = {word.box.left - left, word.box.top + 1, word.box.right - left, word.box.bottom + 1};
  CheckWordPunctuation(line.word(1), kFirstRun);
  EXPECT_EQ(DrawnLine::TextOf(word), "can");
}

// The dot of an "i" counts only while its ink is there to tell it from the stem.
TEST_F(Punctuation, TopsOfLettersWithAccents) {
  const TextPage page = DrawText("i");
  DrawnLine line(page);
  line.ReadTruly(page);
  Letter& letter = *line.word(0)->letters;
  letter.flags |= kStackedPieces;
  EXPECT_GT(LetterCorrectedTop(letter, "i"), letter.box.top + letter.box.Height() / 5);
  EXPECT_EQ(LetterCorrectedTop(letter, "l"), letter.box.top);
  while (LetterComb* comb = letter.combs) {
    letter.combs = comb->next;
    LetterCombFree(comb);
  }
  EXPECT_EQ(LetterCorrectedTop(letter, "i"), letter.box.top);
}

// Vietnamese letters have two, one above the other or side by side.
TEST_F(Punctuation, NoMarkIsTheTopOfALetter) {
  const TextPage plain = DrawText("o");
  for (const char* text : {"ö", "ố", "ổ", "ộ"}) {
    const TextPage page = DrawText(text, {.font = testkit::InstalledFont("DejaVu Serif", "Book")});
    DrawnLine line(page);
    line.ReadTruly(page);
    Letter& letter = *line.word(0)->letters;
    letter.flags |= kStackedPieces;
    const int32_t top = LetterCorrectedTop(letter, "\xF6");
    EXPECT_NEAR(page.chars[0].baseline - top, plain.chars[0].box.Height(), 3) << text;
  }
}

// Capitals from row 80, small letters from 90, the baseline at 110 and descenders to 118.
ReferenceBands BandsOfLine() {
  ReferenceBands bands;
  const auto set = [](RefBand& band, int value) {
    band.value = value;
    band.count = 1;
  };
  set(bands.cap, 80);
  set(bands.x, 90);
  set(bands.base, 110);
  set(bands.descender, 118);
  return bands;
}

// Letters that re-segmentation has made.
TEST_F(Punctuation, LettersOffTheirLinesLoseConfidence) {
  const struct {
    char reading;
    int top, bottom, confidence;
  } kCases[] = {
      {'o', 90, 110, 800}, {'o', 80, 110, 560}, {'O', 90, 110, 400}, {'O', 80, 110, 800},
      {'g', 90, 118, 800}, {'g', 90, 111, 400}, {'x', 90, 118, 400}, {'x', 90, 101, 400},
      {'x', 80, 95, 0},    {'-', 98, 102, 800}, {'-', 108, 112, 0},  {'"', 80, 90, 800},
      {'"', 100, 110, 0},  {'(', 80, 118, 800}, {'(', 92, 108, 0},   {'j', 80, 118, 800},
      {'j', 90, 110, 400},
  };
  const ReferenceBands bands = BandsOfLine();
  const WordChunk word;
  for (const auto& test : kCases) {
    Letter letter;
    letter.box = {0, test.top, 15, test.bottom};
    GuessInsertCode(letter, test.reading, 800, kFromClassifier);
    LetterPositionCheck(word, bands, letter);
    EXPECT_EQ(letter.guesses->confidence, test.confidence) << test.reading << ' ' << test.top;
    LetterFreeContents(letter);
  }
}

// Beside old figures, which have several heights, the lines of a word may be far off.
TEST_F(Punctuation, TwoClearDotsAreAColonAtAnyHeight) {
  const WordChunk word;
  for (const int confidence : {600, 950}) {
    Letter letter;
    letter.box = {0, 70, 5, 100};
    letter.piece_count = 2;
    GuessInsertCode(letter, ':', confidence, kFromClassifier);
    LetterPositionCheck(word, BandsOfLine(), letter);
    EXPECT_EQ(letter.Text() == ":" && letter.guesses->confidence == 950, confidence == 950);
    LetterFreeContents(letter);
  }
}

// A κ in the shape of a χ stands on the baseline, the other hangs below it.
TEST(GreekLetters, AreToldByTheirPlace) {
  constexpr int kKappa = 0xEA, kChi = 0xF7;
  ASSERT_TRUE(testkit::LoadCharacters({{.code = kKappa}, {.code = kChi}}));
  StatusSet(StatusWord::kCodePage, kGreekCodePage);
  ReferenceBands bands;
  bands.x.value = 90;
  bands.base.value = 110;
  bands.x.count = bands.base.count = 1;
  const struct {
    int bottom;
    uint32_t word_flags;
    int expected;
  } kCases[] = {{110, 0, kKappa}, {118, 0, kChi}, {110, kMatchedLexicon, kChi}};
  for (const auto& [bottom, word_flags, expected] : kCases) {
    Letter letter;
    letter.box = {0, 90, 15, bottom};
    GuessInsertCode(letter, kChi, 800, kFromClassifier);
    WordChunk word;
    word.flags = word_flags;
    LetterPositionCheck(word, bands, letter);
    EXPECT_EQ(letter.FirstCode(), expected);
    LetterFreeContents(letter);
  }
  CharacterSetsFree();
  StatusInit();
}

}  // namespace
}  // namespace dorvane
