#include "engine/words/run/word_split.h"

#include <gtest/gtest.h>

#include "engine/words/building/word_building.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/words/records/word_runs.h"
#include "testkit/drawn_line.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// The foot of an italic f fills most of the space before it.
TEST(WordSplit, WordsPartBeforeAnItalicF) {
  testkit::WordReader reader;
  const std::string text =
      "reviewing the facts about\nsummer in Oklahoma, for instance, and\nfascination for editors\n"
      "only a few of them\n";
  const testkit::TextPage page =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Caladea", "Italic"), .points = 11});
  EXPECT_EQ(reader.ReadTrueLines(page), text);
}

// And so does the foot of any j.
TEST(WordSplit, WordsPartBeforeAJ) {
  testkit::WordReader reader;
  const std::string text = "an object, jumps at jilt, jars and jam\n";
  const testkit::TextPage page =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Caladea", "Italic"), .points = 8});
  EXPECT_EQ(reader.ReadTrueLines(page), text);
}

// Below the baseline an underscore isn't a foot that fills a space.
TEST(WordSplit, AnItalicUnderscoreStaysInItsWord) {
  testkit::WordReader reader;
  const std::string text = "set R_HOME or X_NAME and some_of_them\n";
  for (const char* family : {"Caladea", "Liberation Serif", "Liberation Mono"}) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family, "Italic"), .points = 10});
    EXPECT_EQ(reader.ReadTrueLines(page), text) << family;
  }
}

// All figures are equally wide, and a 1 leaves much of that white. Numbers are no words that would
// speak for a cut.
TEST(WordSplit, CodesStayWhole) {
  testkit::WordReader reader;
  const std::string text = "TL-7710 Pruning shears\nTL-7101 Hand rake\nGX-1018 Food 2.5KG\n";
  for (const double points : {9, 10, 11}) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont("Lato"), .points = points});
    EXPECT_EQ(reader.ReadTrueLines(page), text);
  }
}

// The cells of a table may touch, and a narrow blank is hardly wider than what letters have.
TEST(WordSplit, FiguresAndWordsPart) {
  testkit::WordReader reader;
  const testkit::TextStyle plain = {.points = 10};
  const testkit::TextStyle before_blank = {.points = 10, .tracking = 0.6};
  const testkit::TextStyle serif = {.font = testkit::InstalledFont("Charis SIL"), .points = 10};
  testkit::TextStyle serif_before_blank = serif;
  serif_before_blank.tracking = 1.2;
  const struct {
    testkit::TextBlock line;
    const char* text;
  } kCases[] = {
      {{.runs = {{"at Orchard Wa", plain}, {"y", before_blank}, {"76 in", plain}}},
       "at Orchard Way 76 in\n"},
      {{.runs = {{"since 2001Night editor", plain}}}, "since 2001 Night editor\n"},
      {{.runs = {{"on the 12th of log10", plain}}}, "on the 12th of log10\n"},
      {{.runs = {{"a village o", serif}, {"f", serif_before_blank}, {"1738", serif}}},
       "a village of 1738\n"},
  };
  for (const auto& [line, text] : kCases) {
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawPage({}, {line})), text);
  }
}

// Lexicons know the parts of "view|res", "GRAY|SCALE" and "no-w|rap", but there is no blank.
TEST(WordSplit, NoWordPartsWhereThereIsNoWhite) {
  testkit::WordReader reader;
  const std::string text = "viewres GRAYSCALE SKIPSPEC CONTROL\nthe --no-wrap or [OPTION]\n";
  for (const char* style : {"Regular", "Italic"}) {
    for (const double points : {9, 10, 11}) {
      const testkit::TextPage page = testkit::DrawText(
          text, {.font = testkit::InstalledFont("Liberation Serif", style), .points = points});
      EXPECT_EQ(reader.ReadTrueLines(page), text) << style << ", " << points;
    }
  }
}

// Typewriters leave white on both sides of narrow letters. One half that is a word proves no blank.
TEST(WordSplit, TypedNamesInProseStayWhole) {
  testkit::WordReader reader;
  const testkit::TextStyle prose = {.points = 10};
  const testkit::TextStyle typed = {.font = testkit::InstalledFont("Liberation Mono"), .points = 9};
  for (const std::string name : {"pdflatex", "fstat", "pgfkeys", "\\fi"}) {
    const testkit::TextPage page =
        testkit::DrawPage({}, {{.runs = {{"Then ", prose}, {name, typed}, {" has to be", prose}}}});
    EXPECT_EQ(reader.ReadTrueLines(page), "Then " + name + " has to be\n");
  }
}

// Only the widest gap is cut at first. What lies behind it is looked at again unless it is a word.
TEST(WordSplit, APieceThatIsNoWordIsCutAgain) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const testkit::TextPage page = testkit::DrawText("inch half  of them were");
  testkit::DrawnLine line(page);
  line.ReadTruly(page);
  WordChunk& word = *line.word(1);
  WordJoinNext(word, line.word(2));
  WordJoinNext(word, line.word(3));
  word.flags |= kLetterPassDone;

  const auto cut = [](WordChunk& whole) {
    return SplitWord(whole, LetterGapTableOf(whole), kLaterRun);
  };
  ASSERT_TRUE(cut(word));
  WordChunk* rest = word.next;
  EXPECT_EQ(testkit::DrawnLine::TextOf(word) + ' ' + testkit::DrawnLine::TextOf(*rest),
            "half ofthem");
  EXPECT_EQ(rest->flags & kLetterPassDone, 0U);
  WordFree(rest);
}

// In a tight line, words tell a blank that is hardly wider than the gaps between letters.
TEST(WordSplit, WordsTellNarrowBlanks) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const testkit::TextStyle plain = {.points = 14}, before_blank = {.points = 14, .tracking = 1.6};
  const struct {
    const char *start, *end, *first_word;
  } kCases[] = {{"system bu", "also there", "but"}, {"system ba", "olso there", "batolso"}};
  for (const auto& [start, end, first_word] : kCases) {
    const testkit::TextPage page =
        testkit::DrawPage({}, {{.runs = {{start, plain}, {"t", before_blank}, {end, plain}}}});
    testkit::DrawnLine line(page);
    line.ReadTruly(page);
    line.record().spacing.word_gap_floor = 12;
    WordChunk& word = *line.word(1);
    const bool is_cut = SplitWord(word, LetterGapTableOf(word), kLaterRun);
    EXPECT_EQ(testkit::DrawnLine::TextOf(word), first_word);
    if (is_cut) WordFree(word.next);
  }
}

// Where letters stand close to each other, so do words.
TEST(WordSplit, TightTypeHasNarrowBlanks) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const testkit::TextStyle tight = {
      .font = testkit::InstalledFont("Liberation Sans", "Bold"), .points = 18, .tracking = -1};
  const struct {
    double tracking;  // before each blank
    std::string words;
  } kCases[] = {{1.5, "Total to pay"}, {0, "Totaltopay"}};
  for (const auto& [tracking, words] : kCases) {
    testkit::TextStyle before_blank = tight;
    before_blank.tracking = tracking;
    const testkit::TextPage page = testkit::DrawPage({}, {{.runs = {{"Tota", tight},
                                                                    {"l", before_blank},
                                                                    {"t", tight},
                                                                    {"o", before_blank},
                                                                    {"pay", tight}}}});
    testkit::DrawnLine line(page);
    line.ReadTruly(page);
    line.record().spacing.word_gap_floor = 20;
    WordChunk& word = *line.word(0);
    SplitWord(word, LetterGapTableOf(word), kLaterRun);
    std::string text = testkit::DrawnLine::TextOf(word);
    while (WordChunk* next = word.next) {
      text += ' ' + testkit::DrawnLine::TextOf(*next);
      word.next = next->next;
      WordFree(next);
    }
    EXPECT_EQ(text, words);
  }
}

// Where a line has wide blanks, too, several narrow ones may be left in what counts as one word.
TEST(WordSplit, SeveralNarrowBlanksAreFoundAtOnce) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const struct {
    double tracking;  // before each blank
    std::string start, end, words;
  } kCases[] = {{2.2, "syste", "of", "system but also of"},
                {2.2, "yste", "of", "ystem but also of"},  // began in the line above
                {1.3, "syste", "for", "system but also for"}};
  for (const auto& [tracking, start, end, words] : kCases) {
    const testkit::TextStyle plain = {.points = 14},
                             before_blank = {.points = 14, .tracking = tracking};
    const testkit::TextPage page = testkit::DrawPage({}, {{.runs = {{"political " + start, plain},
                                                                    {"m", before_blank},
                                                                    {"bu", plain},
                                                                    {"t", before_blank},
                                                                    {"als", plain},
                                                                    {"o", before_blank},
                                                                    {end + " us", plain}}}});
    testkit::DrawnLine line(page);
    line.ReadTruly(page);
    line.record().spacing.word_gap_floor = 14;
    WordChunk& word = *line.word(1);
    SplitWord(word, LetterGapTableOf(word), kLaterRun);
    std::string text = testkit::DrawnLine::TextOf(word);
    while (WordChunk* next = word.next != line.word(2) ? word.next : nullptr) {
      text += ' ' + testkit::DrawnLine::TextOf(*next);
      word.next = next->next;
      WordFree(next);
    }
    EXPECT_EQ(text, words) << tracking;
  }
}

// An italic J reaches back below a narrow blank.
TEST(WordSplit, WordsPartBehindAFullStop) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const testkit::TextStyle plain = {.points = 14}, before_blank = {.points = 14, .tracking = 0.4};
  const testkit::TextStyle italic = {.font = testkit::InstalledFont("Liberation Serif", "Italic"),
                                     .points = 14};
  const struct {
    testkit::TextStyle mark, behind;
    const char *text_behind, *first_word;
  } kCases[] = {{before_blank, italic, "Journal of", "liver."},
                {plain, plain, "Max of", "liver.Max"}};
  for (const auto& [mark, behind, text_behind, first_word] : kCases) {
    const testkit::TextPage page = testkit::DrawPage(
        {}, {{.runs = {{"the liver", plain}, {".", mark}, {text_behind, behind}}}});
    testkit::DrawnLine line(page);
    line.ReadTruly(page);
    WordChunk& word = *line.word(1);
    const bool is_cut = SplitWord(word, LetterGapTableOf(word), kLaterRun);
    EXPECT_EQ(testkit::DrawnLine::TextOf(word), first_word);
    if (is_cut) WordFree(word.next);
  }
}

}  // namespace
}  // namespace dorvane
