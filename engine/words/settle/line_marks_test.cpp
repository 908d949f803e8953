/*
 * Checks the pass that joins and sorts the marks of a line. Most tests build a line from lists of
 * letter texts, change the boxes, fonts or measures that a rule depends on, then run the pass and
 * compare the text, with words parted by blanks. The boxes matter as much as the texts, since
 * signs, dashes and quotes are told by width, height and gap. Tests of rules also file segments
 * outside the line and must clear them again. A few draw real pages and read them whole.
 */
#include "engine/words/settle/line_marks.h"

#include <gtest/gtest.h>

#include "engine/classify/font_table.h"
#include "engine/classify/letter.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/rule_segments.h"
#include "engine/words/records/word_records.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::WordReader;

// A line of words whose letters stand in cells of 20 columns; '/' reaches into its neighbours.
class LineOfWords {
 public:
  // Builds the linked lists that the pass walks. Each letter takes a cell of 20 columns but is 18
  // wide, so two columns stay free between neighbours, and a word begins 20 columns behind the
  // last cell of the one before.
  explicit LineOfWords(const std::vector<std::vector<std::string>>& words) : line_(LineAlloc()) {
    // Without known reference lines the pass takes the height of the line from this box. Parts of
    // a percent sign or fraction must then be lower than 22 rows, three quarters of it.
    line_->box = {0, 100, 400, 130};
    line_->spacing.letter_width = 20;
    int left = 0;
    for (const std::vector<std::string>& letters : words) {
      WordChunk* word = WordAlloc();
      word->line = line_;
      word->previous = line_->last_word;
      (word->previous != nullptr ? word->previous->next : line_->first_word) = word;
      line_->last_word = word;
      // Points to the link that the next letter goes into, so the first letter needs no case of
      // its own.
      Letter** end = &word->letters;
      for (const std::string& text : letters) {
        Letter* letter = *end = LetterAlloc();
        end = &letter->next;
        letter->box = BoxOf(text, left, letters);
        letter->guesses = GuessAlloc();
        GuessSetText(*letter->guesses, text);
        left += 20;
      }
      WordBoxFromLetters(*word);
      left += 20;
    }
  }
  // The object owns the line, and the line its words and letters. Pointers that a test takes from
  // it end here, and those to letters that the pass joins to others end even earlier.
  ~LineOfWords() { LineFreeWithWords(line_); }

  // After the pass: letters of a word one behind the other, a space between words.
  std::string Read() {
    // Running the pass changes the line, so boxes and measures have to be set before. Each letter
    // left must have a guess, as the loop below follows it without asking.
    DashPercentPass(*line_);
    std::string text;
    for (const WordChunk* word = line_->first_word; word != nullptr; word = word->next) {
      if (!text.empty()) text += ' ';
      for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
        text += letter->guesses->Text();
      }
    }
    return text;
  }

  TextLineRec& line() { return *line_; }

 private:
  static Rect BoxOf(const std::string& text, int left, const std::vector<std::string>& letters) {
    // Reaches 3 columns over the rings on either side, where the pass asks for 2. For a slash at
    // 40 the ring before ends at 35 and the stroke begins at 32.
    if (text == "/") return {left - 8, 100, left + 23, 130};
    // Only words with a slash get low figures: o and 3 at the head of the stroke, O and 8 at its
    // foot. An "a" keeps its full height, which is why "5a/a" is no percent sign.
    const bool is_ring = std::find(letters.begin(), letters.end(), "/") != letters.end();
    if (is_ring && (text == "o" || text == "3")) return {left, 100, left + 15, 108};
    if (is_ring && (text == "O" || text == "8")) return {left, 122, left + 15, 130};
    return {left, 100, left + 17, 130};
  }

  TextLineRec* line_;
};

TEST(LineMarks, JoinsWhatBelongsTogether) {
  const WordReader reader;
  reader.SelectEnglish();
  // "3", "/" and "8" become one letter "3/8", which gets a hyphen because the figure 2 stands
  // before it. In "3/8/19" the second slash makes it a date, and nothing is joined. The hyphens of
  // "a--b" are 2 columns apart, near enough for one dash, but equally long, so they stay two. A
  // hyphen behind letters turns soft (\xAD) only in the last word of the line, and the one behind
  // "19" stays.
  const struct {
    std::vector<std::vector<std::string>> words;
    const char* expected;
  } cases[] = {
      {{{"5", "o", "/", "O"}}, "5%"},
      {{{"2", "3", "/", "8"}}, "2-3/8"},
      {{{"3", "/", "8", "/", "1", "9"}}, "3/8/19"},
      {{{"5", "a", "/", "a"}}, "5a/a"},  // not higher and lower
      {{{"\x91", "\x91", "N", "o", "\x92", "\x92"}}, "\"No\""},
      {{{"d", "o", "n", "\x91", "t"}}, "don't"},
      {{{"`", "'", "N", "o", "'", "`"}}, "\"No\""},  // worn
      {{{"`", "`", "N", "o", "`", "`"}}, "\"No\""},
      {{{"d", "o", "n", "`", "t"}}, "don't"},
      {{{"`", "l", "s"}, {"-", "l", "`"}}, "`ls -l`"},
      {{{"D", "=", "`", "l", "s"}, {"-", "l", "`"}}, "D=`ls -l`"},
      {{{"a", "-", "-", "b"}}, "a--b"},           // apart
      {{{"w", "o", "r", "-"}, {"a"}}, "wor- a"},  // not at the end of the line
      {{{"a"}, {"w", "o", "r", "-"}}, "a wor\xAD"},
      {{{"1", "9", "-"}}, "19-"},
  };
  for (const auto& [words, expected] : cases) EXPECT_EQ(LineOfWords(words).Read(), expected);
}

// The first stroke of the quotation mark stands over the comma.
// With spelling off nobody knows the quotes of the language.
TEST(LineMarks, QuotesWithoutALanguageStayPlain) {
  const WordReader reader;
  // Straight and curly strokes pair up all the same, while the single one before "tis" stays as it
  // is.
  EXPECT_EQ(LineOfWords({{"'", "'", "N", "o", "'", "\x92"}, {"'", "t", "i", "s"}}).Read(),
            "\"No\" 'tis");
}

TEST(LineMarks, DashesThatTouchAreOneLongOne) {
  const WordReader reader;
  reader.SelectEnglish();
  LineOfWords words({{"a", "-", "-"}});
  Letter* dash = words.line().first_word->letters->next;
  // Closes the gap: the first hyphen ends at 37 and the second now begins at 38. The pass keeps
  // the first, stretches it to the end of the second at 57 and frees the second, so only `dash`
  // may be used afterwards.
  dash->next->box.left = dash->box.right + 1;
  EXPECT_EQ(words.Read(), "a\x97");
  EXPECT_EQ(dash->box.right, 57);
}

TEST(LineMarks, PartsOfAWornDashAreOfUnevenLength) {
  const WordReader reader;
  reader.SelectEnglish();
  for (const auto& [left_part, expected] : {std::pair(10,
                                                      "a\x97"
                                                      "B"),
                                            std::pair(18, "a--B")}) {
    LineOfWords words({{"a", "-", "-", "B"}});
    Letter* dash = words.line().first_word->letters->next;
    // Moves the left edge only, so the gap stays at 2 columns. Widths of 10 and 18 differ by 8,
    // and 4 * 8 is more than 18, so they are parts of one dash. Two of 18 don't differ.
    dash->box.left = dash->box.right - left_part + 1;
    EXPECT_EQ(words.Read(), expected);
  }
}

TEST(LineMarks, DashesNarrowerThanALetterAreHyphens) {
  const WordReader reader;
  reader.SelectEnglish();
  LineOfWords words({{"a", "\x97", "b", "\x96", "c", "\x96", "d"}});
  Letter* dash = words.line().first_word->letters->next->next->next->next->next;
  // Makes the last dash 20 columns wide, just the letter width, so it stays \x96. The other two
  // are 18 wide and become hyphens.
  dash->box.right = dash->box.left + 19;
  EXPECT_EQ(words.Read(),
            "a-b-c\x96"
            "d");
}

// With a fixed pitch a hyphen is as wide as a letter.
TEST(LineMarks, TypedHyphensAreNoDashes) {
  const WordReader reader;
  reader.SelectEnglish();
  LineOfWords words({{"a", "\x97", "b", "-", "c", "-", "d"}});
  WordChunk& word = *words.line().first_word;
  word.font_id = 2;
  // A leading pitch makes the word count as typed, which raises the least width of a long dash
  // from 20 to 25 columns.
  FontRecordInit(word.font_id)->pitch.first = 1;
  int width = 21;
  for (Letter* letter = word.letters->next; letter != nullptr; letter = letter->next->next) {
    // The three marks get widths of 22, 24 and 26, as both edges count. Only the last reaches 25,
    // and so it becomes long though it was read as a hyphen.
    letter->box.right = letter->box.left + width;
    width += 2;
  }
  EXPECT_EQ(words.Read(),
            "a-b-c\x97"
            "d");
}

// "(0-9)" with a wide hyphen, but "here - and" in the same width.
TEST(LineMarks, MediumDashesJoinWords) {
  const WordReader reader;
  reader.SelectEnglish();
  LineOfWords words({{"a", "-", "b"}, {"-"}, {"-", "c"}, {"d", "-", "e"}});
  // With an x-height of 20 a dash inside a word must be 20 * 4 / 3 = 26 columns wide, but one that
  // is a word by itself only 20.
  words.line().references = {.is_known = true, .baseline = 130, .x_height = 20};
  for (WordChunk* word = words.line().first_word; word != nullptr; word = word->next) {
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      // 23 columns in all words but the last: enough for the dash that stands alone, too few in
      // "a-b" and "-c". In the last word it is 30, and long.
      if (letter->Text() == "-") letter->box.right = letter->box.left + (word->next ? 22 : 29);
    }
  }
  EXPECT_EQ(words.Read(),
            "a-b \x97 -c d\x97"
            "e");
}

TEST(LineMarks, NoQuotesJoinAcrossAnUnreadLetter) {
  const WordReader reader;
  reader.SelectEnglish();
  LineOfWords words({{"a", "\x92", "?", "\x92"}});
  WordChunk& word = *words.line().first_word;
  Letter* unread = word.letters->next->next;
  // Takes away the guesses altogether, so Read() can't be used here. The test runs the pass itself
  // and counts the letters.
  LetterFreeGuesses(*unread);
  // Brings the second mark within 2 columns of the first, so that distance alone wouldn't keep
  // them apart.
  unread->next->box.left = unread->box.left;
  DashPercentPass(words.line());
  EXPECT_EQ(WordLetterCount(word), 4);
}

// They're as high as small letters, and brackets are higher.
TEST(LineMarks, LowBracketsSideBySideAreAngleQuotes) {
  const WordReader reader;
  reader.SelectEnglish();
  // The brackets are 31 rows high. Small letters of 31 are level with them and make the pairs
  // angle quotes; with 20 the brackets stand higher and stay. "(a)" has no two side by side.
  for (const int x_height : {20, 31}) {
    LineOfWords words({{"{", "(", "N", "o", ")", ")"}, {"(", "a", ")"}});
    words.line().references.x_height = x_height;
    for (Letter* letter = words.line().first_word->letters; letter != nullptr;
         letter = letter->next) {
      // Closes the gaps in the first word, since the boxes come 2 columns apart.
      if (letter->next != nullptr) letter->box.right = letter->next->box.left - 1;
    }
    EXPECT_EQ(words.Read(), x_height == 31 ? "\xABNo\xBB (a)" : "{(No)) (a)");
  }
}

TEST(LineMarks, TouchingUnderscoresAreTwo) {
  WordReader reader;
  const std::string text = "def __init__(self, my_name):\n";
  for (const auto& [family, style] : {std::pair("Liberation Sans", "Regular"),
                                      {"DejaVu Sans Mono", "Bold"},
                                      {"Nimbus Mono PS", "Regular"}}) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family, style), .points = 10});
    EXPECT_EQ(reader.ReadTrueLines(page), text) << family;
  }
}

// Some of these stars look like other signs.
TEST(LineMarks, TheNumberOfACardIsMaskedByStars) {
  WordReader reader;
  const std::string text = "DEBIT MASTERCARD\n************7739\nAUTH CODE 249248\n";
  for (const double points : {8, 10}) {
    const testkit::TextStyle style = {.font = testkit::InstalledFont("DejaVu Sans Mono"),
                                      .points = points};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text) << points;
  }
}

// "});" doesn't tell how high small letters are.
TEST(LineMarks, BracketsAloneInTheirLineAreNoQuotes) {
  const WordReader reader;
  reader.SelectEnglish();
  LineOfWords words({{"}", ")", ";"}});
  // The same x-height that turns pairs into angle quotes above. Without a letter or figure in the
  // line it must not.
  words.line().references.x_height = 31;
  EXPECT_EQ(words.Read(), "});");
}

// The Russian letter of a soft sign and a stem, whose ink doesn't touch.
TEST(LineMarks, StemsJoinTheirSoftSign) {
  const WordReader reader;
  StatusSet(StatusWord::kCodePage, 1251);
  // In this code page \xFC is the soft sign and \xFB the letter it forms with a stem. The stem may
  // be a bar, unread or a narrow \xF2; at 24 the \xF2 stays a letter of its own, and \xE3 does so
  // even at 15.
  const struct {
    std::string stem;  // empty: not read
    int width;
    const char* expected;
  } cases[] = {
      {"|", 5, "\xFB"},         {"\xF2", 15, "\xFB"},      // a narrow "т" is a stem with serifs
      {"", 15, "\xFB"},         {"\xF2", 24, "\xFC\xF2"},  // a true one
      {"\xE3", 15, "\xFC\xE3"},                            // "г" is as narrow: "деньги"
  };
  for (const auto& c : cases) {
    LineOfWords words({{"\xFC", c.stem}});
    Letter& stem = *words.line().first_word->letters->next;
    stem.box.right = stem.box.left + c.width;
    stem.piece_count = 1;
    EXPECT_EQ(words.Read(), c.expected);
  }
}

// Three words: "aa" from 0 to 37, "b" from 60 to 77 and "c" from 100 to 117, all down to row 130.
TEST(LineMarks, RulesUnderlineWordsAndBecomeBlanks) {
  const WordReader reader;
  reader.SelectEnglish();
  // Row 134 is just below the letters and 130 level with their feet. A rule may mark words as
  // underlined, fill a gap with a blank or, like those of tables, do neither. Under "b" and "c" it
  // does both: two words are marked, and the gap between them gets a "_" of its own.
  const struct {
    const char* what;
    int left, right, row;
    const char* expected;
    int underlined;
    // 0 stands for no second piece, so none can begin at column 0.
    int piece_before = 0;  // of the same rule, from this column on
  } cases[] = {
      {"under one word", 58, 79, 134, "aa b c", 1},
      {"under two words and their gap", 58, 120, 134, "aa b _ c", 2},
      {"far below", 58, 79, 170, "aa b c", 0},
      {"in a short gap", 38, 59, 130, "aa_b c", 0},
      {"under a short gap and parts of both words", 22, 70, 134, "aa b c", 0},
      {"in a short gap, other pieces under a word", 38, 59, 134, "aa b c", 0, 5},
      {"behind the last word", 120, 240, 130, "aa b c____", 0},
      {"of a table", -100, 900, 134, "aa b c", 0},
      {"of a table with an upright", 122, 900, 130, "aa b c", 0, -300},
  };
  for (const auto& c : cases) {
    LineOfWords words({{"a", "a"}, {"b"}, {"c"}});
    words.line().spacing.letter_height = 30;
    words.line().spacing.word_gap = 20;
    RuleSegmentFile({.x0 = c.left, .y0 = c.row, .x1 = c.right, .y1 = c.row, .thickness = 2});
    if (c.piece_before != 0) {
      // The piece before ends 16 columns short of the other, in the same row. It shows that the
      // pass looks at the whole rule: the piece from 38 to 59 alone lies in a gap, but with one
      // under "aa" it makes no blank.
      RuleSegmentFile(
          {.x0 = c.piece_before, .y0 = c.row, .x1 = c.left - 16, .y1 = c.row, .thickness = 2});
    }
    EXPECT_EQ(words.Read(), c.expected) << c.what;
    int underlined = 0;
    for (const WordChunk* word = words.line().first_word; word != nullptr; word = word->next) {
      underlined += (word->marks & kUnderlined) != 0;
    }
    EXPECT_EQ(underlined, c.underlined) << c.what;
    // Filed segments outlive the line, and the next case would find them as well.
    RuleSegmentsFree();
  }
}

}  // namespace
}  // namespace dorvane
