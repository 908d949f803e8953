/*
 * Checks where a line is cut into words, in two ways. The earlier tests draw text in installed
 * fonts, read it back through a WordReader and compare strings, so recognition takes part in the
 * result. The later ones set the recognition resolution, make a chain of blobs from pixel boxes
 * and ask WordGaps itself, with blobs counted from the left. WordGaps keeps pointers to the blobs
 * and a reference into the line, so the chain is freed after the last question and the line has to
 * live as long.
 */
#include "engine/words/building/word_gaps.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "engine/lines/recognition_resolution.h"
#include "testkit/blob_chain.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Lines whose words can't be told by one gap for all letters.
TEST(WordGaps, LinesReadWithTheirBlanks) {
  // A case without a third value is drawn in the Regular style. Each text ends with a line break
  // because the reading is compared with it whole.
  const struct {
    const char* family;
    const char* text;
    const char* style = "Regular";
  } cases[] = {
      {"Liberation Mono", "apt-get --help /etc/inetd.conf 00:10:DC:27 pxelinux.0\n"},
      {"Lato", "Tel. 01584 496 017 and 07700 900 123\n"},
      {"Liberation Serif", "a | b | c and x | y\n"},
      {"Lato", "Home | News | Contact\n"},
      {"Caladea", "N L Q\n"},
      {"Caladea", "1 2 3 4\n"},
      {"Caladea", "4 E 2 Q\n"},
      {"DejaVu Sans", "07/02/1988\n"},
      {"Lato", "The HAProxy server\n"},
      {"Caladea", "65 471 may 18 11 281 come +1 413 367 8119 5:44\n"},
      {"Caladea", "Thursday April 21 1913 was cold\n"},
      {"Caladea", "drives the van 14 61 101 -10.2\n"},
      {"Lato", "the name [ CASCADE ] or [ IF EXISTS ] goes here\n"},
      {"Caladea", "the name [ CASCADE ] or [ IF EXISTS ] goes here\n"},
      {"Liberation Serif", "see file-1 or part:1 of chapter 1 in step 1: here\n"},
      {"DejaVu Serif", "see No.1 and log10 or A10 of chapter 1 in step 1: here\n"},
      {"Liberation Sans", "Italy and I saw all 1 or 11 of No.1 here\n"},
      {"DejaVu Serif", "Ann Miller in the shop      901      54 117      +11.2\n"},
      {"CMU Serif", "NATIONAL CAPITALS AND VOLATILE STATES\n", "Italic"},
      {"C059", "if 9 of the half 6 of 1861 or of Kelford fill the first of five leaf-roofs\n"},
  };
  testkit::WordReader reader;
  for (const auto& test : cases) {
    const testkit::TextPage page = testkit::DrawText(
        test.text, {.font = testkit::InstalledFont(test.family, test.style), .points = 11});
    std::string words = test.text;  // whatever the blanks between them are
    // Only a blank behind a blank counts as a repetition, so the double l of "Miller" survives.
    // "shop      901" becomes "shop 901": a wide gap is expected to part words, not to come back
    // as several blanks.
    const auto is_blank_behind = [](char a, char b) { return a == ' ' && b == ' '; };
    words.erase(std::unique(words.begin(), words.end(), is_blank_behind), words.end());
    EXPECT_EQ(reader.ReadTrueLines(page), words) << test.family;
  }
}

// Narrow letters of a typewriter font stand in wide white. What stands between two ` is set in one.
TEST(WordGaps, TypedWordsInProseStayWhole) {
  // The parts between the marks alternate, beginning with prose. A text that began with a mark
  // would yield an empty first part, which keeps the order.
  const std::string texts[] = {
      "An `optional` and `important` part is `debian-archive-stretch-stable.gpg` here.\n",
      "One of `INSERT`, `UPDATE`, `DELETE`, `EXCLUSIVE` or `true` is set.\n",
      "This is `style=\"filled\"`, as in the `--reinstall` of `btree_gin` or `nodeflate`.\n",
  };
  testkit::WordReader reader;
  for (const auto& [prose, typed] : {std::pair("Liberation Serif", "Liberation Mono"),
                                     {"Lato", "DejaVu Sans Mono"},
                                     {"Liberation Sans", "Nimbus Mono PS"}}) {
    const testkit::TextStyle styles[] = {{.font = testkit::InstalledFont(prose), .points = 11},
                                         {.font = testkit::InstalledFont(typed), .points = 10}};
    for (const std::string& text : texts) {
      testkit::TextBlock line;
      std::istringstream parts(text);
      // The split is at the mark and not at line breaks, so the last part keeps its line break.
      for (std::string part; std::getline(parts, part, '`');) {
        // The number of runs so far picks the style, and it is read before the run is added: "An "
        // finds 0 and is prose, "optional" finds 1 and is typed.
        line.runs.push_back({part, styles[line.runs.size() % 2]});
      }
      std::string words = text;
      std::erase(words, '`');
      EXPECT_EQ(reader.ReadTrueLines(testkit::DrawPage({.width = 800, .height = 100}, {line})),
                words)
          << typed;
    }
  }
}

// Most answers have nothing but capitals and figures, with more white than print has. Where others
// prove the pitch, the questions beside them have none.
TEST(WordGaps, TypedAnswersBesidePrintedQuestionsStayWhole) {
  // The blank behind a question belongs to the typed part, as does the line break: " 04 11
  // 1972\n". The cut between question and answer therefore has a typewriter's blank in it.
  const std::string forms[] = {
      "Date of birth` 04 11 1972\n`Account number` 10 448 271\n`Name of spouse` OTTILIE WILLING\n",
      "Rent paid` every Monday morning\n`Born on` 23 11 1951 in Thorley\n"
      "`Sort code` 40 11 17 since March\n`Name of bank` Midland, Hill Street\n",
  };
  testkit::WordReader reader;
  // The answers keep their 12 points while the print beside them changes, so the two types of a
  // line differ in size by more or less.
  for (const double points : {7.0, 10.0}) {
    for (const char* typed : {"Nimbus Mono PS", "Liberation Mono"}) {
      const testkit::TextStyle styles[] = {
          {.font = testkit::InstalledFont("Liberation Sans"), .points = points},
          {.font = testkit::InstalledFont(typed), .points = 12}};
      for (const std::string& form : forms) {
        testkit::TextBlock block;
        std::istringstream parts(form);
        for (std::string part; std::getline(parts, part, '`');) {
          block.runs.push_back({part, styles[block.runs.size() % 2]});
        }
        std::string words = form;
        std::erase(words, '`');
        EXPECT_EQ(reader.ReadTrueLines(testkit::DrawPage({}, {block})), words)
            << typed << " beside " << points << " points";
      }
    }
  }
}

// In some types a hyphen has nearly as much white beside it as a narrow blank is wide.
TEST(WordGaps, HyphensBelongToTheirWords) {
  testkit::WordReader reader;
  // One hyphen gets more white behind it, in "E-7", and one gets it in front, at the end of the
  // line. The two dashes between blanks must still be words of their own, so white beside a hyphen
  // can't simply be ignored.
  const testkit::TextStyle plain = {.font = testkit::InstalledFont("Caladea"), .points = 11};
  testkit::TextStyle before_hyphen = plain, behind_hyphen = plain;
  before_hyphen.tracking = 1.2;
  behind_hyphen.tracking = 0.9;
  const testkit::TextBlock line = {.runs = {{"the red - or blue - house E", plain},
                                            {"-", behind_hyphen},
                                            {"7 of the proc", plain},
                                            {"e", before_hyphen},
                                            {"-", plain}}};
  // The hyphen that ends the line is expected as a soft hyphen, U+00AD, the others as plain ones.
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawPage({.width = 1500, .height = 100}, {line})),
            "the red - or blue - house E-7 of the proce\u00AD\n");
}

// Most of such a line are quotation marks, which say nothing of its letters.
TEST(WordGaps, AShortWordInQuotesIsRead) {
  testkit::WordReader reader;
  for (const char* family : {"Liberation Serif", "Liberation Sans"}) {
    const std::string text = reader.ReadTrueLines(testkit::DrawText(
        "\u201CNo.\u201D\n", {.font = testkit::InstalledFont(family), .points = 11}));
    // Only the word is looked for, so the test leaves open how the quotation marks are read.
    EXPECT_NE(text.find("No."), text.npos) << text;
  }
}

// Typed words often stand on a panel that is a little wider than they are.
TEST(WordGaps, ACommaBehindATypedWordIsNoWord) {
  testkit::WordReader reader;
  const testkit::TextStyle prose = {.font = testkit::InstalledFont("Liberation Serif"),
                                    .points = 11},
                           typed = {.font = testkit::InstalledFont("Liberation Mono"),
                                    .points = 10},
                           edge = {.font = prose.font, .points = 8};
  // The blank of 8 points plays the edge of the panel. EndsTypedWord lets a low mark stay with the
  // typed word if the white behind it is more than two thirds of that before it, so the blank
  // after the comma matters as well.
  const testkit::TextPage page = testkit::DrawPage(
      {.width = 500, .height = 100},
      {{.runs = {
            {"Set the ", prose}, {"important", typed}, {" ", edge}, {", then go.\n", prose}}}});
  EXPECT_EQ(reader.ReadTrueLines(page), "Set the important, then go.\n");
}

// In a tight line a blank of prose is much narrower than a free place of the typed word before it.
TEST(WordGaps, ATypedWordInQuotesEndsAtABlank) {
  testkit::WordReader reader;
  const testkit::TextStyle prose = {.font = testkit::InstalledFont("Liberation Serif"),
                                    .points = 10},
                           typed = {.font = testkit::InstalledFont("Liberation Mono"),
                                    .points = 10},
                           tight = {.font = prose.font, .points = 5};
  // Beside prose that sees a blank, IsBetween halves the limit of the typed word. With a pitch of
  // 25 pixels the limit is 6, or 3 once halved, so a gap of 5 parts the words only because of the
  // halving.
  const testkit::TextPage page = testkit::DrawPage(
      {.width = 1200, .height = 100},
      {{.runs = {
            {"\"/dev/sda\"", typed}, {" ", tight}, {"has the major device number\n", prose}}}});
  EXPECT_EQ(reader.ReadTrueLines(page), "\"/dev/sda\" has the major device number\n");
}

// Their blanks are no wider than the white of spaced words, but like others of the page.
TEST(WordGaps, LettersAsFarApartAsWordsAreWords) {
  // The line of prose has to come first and on the same page: what the lines of letters can't tell
  // about their blanks is to come from it.
  const std::string text =
      "The answers are as follows\nb c d f g\nJ F M A M J J A S\nM 4 N 5 P 6\n"
      "A B C D E F 10 11 12 G H K L\n";
  testkit::WordReader reader;
  for (const char* family : {"Nimbus Sans", "Liberation Serif"}) {
    const testkit::TextStyle style = {.font = testkit::InstalledFont(family), .points = 11};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text) << family;
  }
}

// A few letters keep a pitch by chance, but not beneath the places of the line above.
TEST(WordGaps, AShortLineGoesOnWithTheTypedOneAboveIt) {
  const std::string text =
      "The true branch is empty, and the other one is made in any case\n"
      "\\ifnum 1=2 this is printed when both are alike\n\\fi\n"
      "\\ifx this is printed when both are unlike\nfill\n";
  testkit::WordReader reader;
  for (const char* family : {"Liberation Mono", "Nimbus Mono PS", "DejaVu Sans Mono"}) {
    const testkit::TextStyle prose = {.font = testkit::InstalledFont("Liberation Serif"),
                                      .points = 11},
                             typed = {.font = testkit::InstalledFont(family), .points = 10};
    // The line break stays with the prose, and the typed part starts at the backslash. WordGaps
    // replaces the known places with each line it measures, so a short line can lean only on the
    // one measured just before it.
    const size_t listing = text.find('\n') + 1;
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawPage(
                  {.width = 1800, .height = 400},
                  {{.runs = {{text.substr(0, listing), prose}, {text.substr(listing), typed}}}})),
              text)
        << family;
  }
}

// It's cut there where its letters touch.
TEST(WordGaps, ATypedWordInProseHasPlaces) {
  SetRecognitionResolution(300, 300);
  std::vector<Rect> boxes;
  int left = 100;
  // Boxes include their last pixel, so letters lie 4 apart from edge to edge, and 12 more follow
  // the word.
  const auto add_prose = [&] {
    for (const int width : {17, 9, 22, 14, 19}) {
      boxes.push_back({left, 100, left + width - 1, 130});
      left += width + 3;
    }
    left += 12;
  };
  add_prose();
  // Each letter is centred in a place 27 wide. Between those 8 and 5 wide the gap is 22, from 332
  // to 354, yet only 19 part the prose from the typed word, from 192 to 211. No single limit would
  // do for both.
  for (const int width : {20, 18, 5, 20, 8, 5, 19, 20}) {
    const int start = left + (27 - width) / 2;
    boxes.push_back({start, 108, start + width - 1, 130});
    left += 27;
  }
  left += 12;
  add_prose();
  Blob* const first = testkit::MakeBlobChain(boxes);
  TextLineRec line{};
  KnownSpacing known;
  const WordGaps gaps(line, first, known);
  // The end of a range is not part of it: blobs 0 to 4 are prose, 5 to 12 typed, and 13 is prose
  // again.
  EXPECT_TRUE(gaps.PlacesOf(0, 5).IsNone());
  EXPECT_NEAR(gaps.PlacesOf(5, 13).pitch, 27, 0.2);
  EXPECT_TRUE(gaps.PlacesOf(5, 14).IsNone());  // with a letter of prose
  BlobFreeChain(first);
}

// "Dec 19, 2020      8936      205.10": figures keep a pitch in prose, too, and the comma with its
// blank is as wide as one of them.
TEST(WordGaps, ADateHasABlankBehindItsComma) {
  SetRecognitionResolution(300, 300);
  std::vector<Rect> boxes = {{358, 100, 384, 133}, {389, 110, 410, 133}, {414, 110, 432, 133}};
  const auto add_figures = [&boxes](const std::vector<std::pair<int, int>>& columns) {
    for (const auto& [left, right] : columns) boxes.push_back({left, 100, right, 133});
  };
  add_figures({{451, 470}, {476, 498}});
  // IsBlankOfDate accepts this comma at a pitch of 27.3: the white behind it is 16, more than half
  // a place, and its right edge lies 22 from the middle of the 9, less than 0.97 of a place, or
  // 26.5.
  boxes.push_back({503, 128, 509, 140});
  add_figures({{525, 544}, {551, 574}, {579, 599}, {605, 628}});
  add_figures({{962, 981}, {989, 1009}, {1015, 1036}, {1043, 1064}});
  add_figures({{1783, 1802}, {1809, 1829}, {1835, 1859}});
  boxes.push_back({1863, 128, 1869, 133});
  add_figures({{1875, 1895}, {1902, 1922}});
  Blob* const first = testkit::MakeBlobChain(boxes);
  TextLineRec line{};
  KnownSpacing known;
  known.pitches.Add(27.3, 50);
  const WordGaps gaps(line, first, known);
  EXPECT_FALSE(gaps.IsBetween(4, 5));
  EXPECT_TRUE(gaps.IsBetween(5, 6));
  EXPECT_FALSE(gaps.IsBetween(16, 17)) << "a point";
  BlobFreeChain(first);
}

// "Mon 408.89 1,564.67": typed figures leave as much white behind a comma, but it has its own
// place.
TEST(WordGaps, ATypedAmountHasNoBlank) {
  constexpr int kPitch = 30;
  SetRecognitionResolution(300, 300);
  std::vector<Rect> boxes = {{58, 100, 89, 133}, {93, 110, 114, 133}, {118, 110, 138, 133}};
  int left = 200;
  for (const char character : std::string("408.89 1,564.67")) {
    if (character == ',') boxes.push_back({left + 7, 127, left + 15, 140});
    if (character == '.') boxes.push_back({left + 10, 127, left + 17, 133});
    // Blank, comma and point sort before '0'. A blank adds no box but still takes up its place.
    if (character >= '0') boxes.push_back({left + 3, 100, left + 26, 133});
    left += kPitch;
  }
  Blob* const first = testkit::MakeBlobChain(boxes);
  TextLineRec line{};
  KnownSpacing known;
  known.pitches.Add(kPitch, 50);
  const WordGaps gaps(line, first, known);
  // The loop starts at the 4, behind the three letters. Blob 8 is the last 9 of 408.89, with the
  // free place behind it. The comma, blob 10, has 18 pixels of white behind it, enough for a date,
  // but ends about 30 from the middle of the 1, beyond the 29.1 that a date allows.
  for (size_t i = 3; i + 1 < boxes.size(); ++i) {
    EXPECT_EQ(gaps.IsBetween(i, i + 1), i == 8) << i;
  }
  BlobFreeChain(first);
}

// The small number before a line of a program belongs to no place.
TEST(WordGaps, ANumberBesideTypedLettersStandsApart) {
  SetRecognitionResolution(300, 300);
  TextLineRec line{};
  // Places given with the line are used as they are, with no search for a pitch, which four blobs
  // could hardly prove.
  line.references.places = {.pitch = 20, .start = 200};
  Blob* const first = testkit::MakeBlobChain(
      {{161, 108, 173, 127}, {177, 108, 189, 127}, {205, 100, 219, 130}, {223, 100, 238, 130}});
  KnownSpacing known;
  const WordGaps gaps(line, first, known);
  EXPECT_FALSE(gaps.IsBetween(0, 1));
  // StandOutOfStep measures from 183, the middle of the second figure, to 212, the middle of the
  // first letter: 29, just over 1.4 places of 20. The two figures are 16 apart by the same
  // measure, the letters 18.5.
  EXPECT_TRUE(gaps.IsBetween(1, 2));
  EXPECT_FALSE(gaps.IsBetween(2, 3));
  BlobFreeChain(first);
}

}  // namespace
}  // namespace dorvane
