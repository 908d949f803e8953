#include "engine/words/cut/word_recognition.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <utility>

#include "engine/words/cut/letter_building.h"
#include "engine/words/verify/word_verification.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;
using testkit::DrawText;
using testkit::TextPage;

// Words in a real font, read with the real recognition data.
class WordRecognition : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  testkit::WordReader reader_;
};

std::string Lower(std::string text) {
  std::transform(text.begin(), text.end(), text.begin(),
                 [](unsigned char c) { return std::tolower(c); });
  return text;
}

// The blobs that its letters hold: "2 1 1".
std::string BlobCounts(const WordChunk& word) {
  std::string counts;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!counts.empty()) counts += ' ';
    counts += std::to_string(LetterCombCount(*letter));
  }
  return counts;
}

// Capitals and small letters of one shape are told apart later, by their height in the line.
TEST_F(WordRecognition, ReadsCleanPrint) {
  const std::string text =
      "the quick brown fox jumps over that lazy dog while 25 wizards are judging (half) of it";
  DrawnLine line(DrawText(text));
  std::string read;
  for (size_t i = 0; i < line.size(); ++i) {
    WordRecognizeStage(line.word(i), kFirstRun);
    VerifyWord(line.word(i), kFirstRun);
    if ((line.word(i)->flags & kVerdictOpen) != 0) VerifyWord(line.word(i), kLaterRun);
    if (!read.empty()) read += ' ';
    read += Lower(DrawnLine::TextOf(*line.word(i)));
  }
  EXPECT_EQ(read, text);
}

// Templates took them for "Sister SlSlCf", "sjsler sislei" and "SICddy sleddy".
TEST_F(WordRecognition, SmallPrintMayHaveLostThinStrokes) {
  const std::pair<std::string, uint32_t> kCases[] = {
      {"sister sister\n", 4}, {"sister sister\n", 11}, {"steady steady\n", 4}};
  for (const auto& [text, seed] : kCases) {
    const testkit::TextPage page =
        testkit::Worn(testkit::DrawText(text, {.points = 7.5}),
                      {.blur = 0.5, .spread = -0.2, .roughness = 0.15}, seed);
    EXPECT_EQ(reader_.ReadTrueLines(page), text) << seed;
  }
}

// It's no longer than the sign, and only those beside it tell what it is.
TEST_F(WordRecognition, ASignMayTouchItsUnderline) {
  for (const char* family : {"Liberation Sans", "Liberation Serif", "Lato"}) {
    TextPage page = DrawText("Code      %      Amount\n",
                             {.font = testkit::InstalledFont(family), .points = 9});
    const int foot = static_cast<int>(page.chars[0].baseline);
    for (const Rect& word : page.Boxes(&testkit::TrueChar::word)) {
      page.image.Fill({word.left - 2, foot, word.right + 2, foot + 6});
    }
    const testkit::ZonedPage zoned(page.image, page.dpi);
    EXPECT_EQ(reader_.Read(zoned.AddPageZone()), "Code % Amount\n") << family;
  }
}

TEST_F(WordRecognition, CutsWordsIntoLetters) {
  const struct {
    const char* text;
    const char* blobs;
  } kCases[] = {
      {"inn", "2 1 1"}, {"fiji", "1 2 2 2"}, {"a:b;c", "1 2 1 2 1"},
      {"50%", "1 1 3"}, {"why!", "1 1 1 2"}, {"d\xC3\xA9j\xC3\xA0", "1 2 2 2"},
      {"by.", "1 1 1"},
  };
  for (const auto& [text, blobs] : kCases) {
    DrawnLine line(DrawText(text));
    SegmentWord(*line.word(0), kFirstRun);
    EXPECT_EQ(BlobCounts(*line.word(0)), blobs) << text;
  }
}

// It stands below the arm of the letter before it.
TEST_F(WordRecognition, MarksInItalicsAreLettersOfTheirOwn) {
  const struct {
    const char* family;
    const char* text;
    const char* blobs = "1 1 1";
    double points = 14, tracking = 0;
  } kCases[] = {{"Liberation Serif", "Mr."},
                {"Liberation Serif", "by."},
                {"Liberation Serif", "at."},
                {"Caladea", "U.K"},
                {"Caladea", "7.5"},
                {"Caladea", "4.7", "1 1 1", 12, -0.5},
                {"Charis SIL", "0:30", "1 2 1 1", 9, -0.5},
                {"Liberation Sans", "8:20", "1 2 1 1", 9, -0.5}};
  for (const auto& [family, text, blobs, points, tracking] : kCases) {
    DrawnLine line(DrawText(text, {.font = testkit::InstalledFont(family, "Italic"),
                                   .points = points,
                                   .tracking = tracking}));
    SegmentWord(*line.word(0), kFirstRun);
    EXPECT_EQ(BlobCounts(*line.word(0)), blobs) << text;
  }
}

// Those of a colon that leans far stand side by side, and looked like a full stop and a raised dot.
TEST_F(WordRecognition, ALeaningColonKeepsBothDots) {
  DrawnLine line(DrawText("10:30", {.points = 12, .slant = 0.4}));
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(BlobCounts(*line.word(0)), "1 1 2 1 1");
  EXPECT_EQ(DrawnLine::TextOf(*line.word(0)).substr(2, 1), ":");
}

// Its upper dot is the first to be looked at where the lower one is a little worn.
TEST_F(WordRecognition, AColonUnderAnArmKeepsBothDots) {
  for (const auto& [text, blobs] : {std::pair("LIMIT:", "1 1 1 1 1 2"), {"SKY:", "1 1 1 2"}}) {
    TextPage page = DrawText(text, {.font = testkit::InstalledFont("Liberation Sans")});
    const Rect& letter = page.chars[page.chars.size() - 2].box;
    const Rect colon = page.chars.back().box;
    const testkit::PageImage dots = page.image.Crop(colon);
    page.image.Fill(colon, false);
    for (int y = 0; y < dots.height; ++y) {
      for (int x = 0; x < dots.width; ++x) {
        const bool is_worn = x == 0 && 2 * y > dots.height;
        if (dots.Get(x, y) && !is_worn) page.image.Set(letter.right - 2 + x, colon.top + y);
      }
    }
    DrawnLine line(page);
    SegmentWord(*line.word(0), kFirstRun);
    EXPECT_EQ(BlobCounts(*line.word(0)), blobs) << text;
  }
}

// Together they look like 's.
TEST_F(WordRecognition, AnApostropheIsNoPartOfTheLetterBehindIt) {
  DrawnLine line(DrawText(
      "n\u2019t", {.font = testkit::InstalledFont("Liberation Serif", "Italic"), .points = 11}));
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(BlobCounts(*line.word(0)), "1 1 1");
}

// Too much ink lengthens the arm of the r, so that it's no clear letter.
TEST_F(WordRecognition, AFullStopIsNoPieceOfAnInkyR) {
  TextPage page =
      DrawText("Mr.", {.font = testkit::InstalledFont("Caladea", "Regular"), .points = 8});
  const Rect& r = page.chars[1].box;
  page.image.Fill({r.right, r.top, r.right + 4, r.top + 3}, true);
  DrawnLine line(page);
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(BlobCounts(*line.word(0)), "1 1 1");
}

TEST_F(WordRecognition, AFullStopIsNoPieceOfLettersThatTouch) {
  TextPage page = DrawText("energy.");
  const Rect& g = page.chars[4].box;
  const Rect& y = page.chars[5].box;
  for (int x = g.right - 3; x <= y.left + 3; ++x) {
    page.image.Set(x, y.top, true);
    page.image.Set(x, y.top + 1, true);
  }
  DrawnLine line(page);
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(BlobCounts(*line.word(0)), "1 1 1 1 1 1");
  WordRecognizeStage(line.word(0), kFinalRun);
  EXPECT_EQ(DrawnLine::TextOf(*line.word(0)), "energy.");
}

// Thin print loses so many columns at this place of a letter, in percent of its width: the arch of
// an n, what leads to the ear of an r. The last word is whole and stays so.
TEST_F(WordRecognition, PartsOfABrokenLetterAreOneAgain) {
  const struct {
    const char* text;
    size_t broken;
    int place, columns;
    const char* blobs;
  } kCases[] = {{"the", 1, 40, 1, "1 2 1"},  {"and", 1, 40, 1, "1 2 1"},
                {"and", 1, 40, 5, "1 2 1"},  {"sun", 1, 40, 5, "1 2 1"},
                {"far", 2, 65, 3, "1 1 2"},  {"farm", 3, 65, 3, "1 1 1 2"},
                {"ill", 2, 100, 0, "2 1 1"}, {"I'm", 0, 100, 0, "1 1 1"}};
  for (const auto& [text, broken, place, columns, blobs] : kCases) {
    TextPage page = DrawText(text);
    const Rect& box = page.chars[broken].box;
    const int left = box.left + place * box.Width() / 100;
    page.image.Fill({left, box.top, left + columns - 1, box.bottom}, false);
    DrawnLine line(page);
    LineReferences& references = line.record().references;
    references.x_height = 19;
    references.top = references.baseline - 27;
    SegmentWord(*line.word(0), kFirstRun);
    EXPECT_EQ(BlobCounts(*line.word(0)), blobs) << text;
    EXPECT_EQ(DrawnLine::TextOf(*line.word(0)), text);
  }
}

// Too short a word tells its line too little.
std::string ReadWithHeights(const TextPage& page, const Rect& tall, const Rect& small) {
  DrawnLine line(page);
  LineReferences& references = line.record().references;
  references.x_height = small.Height();
  references.top = references.baseline - tall.Height();
  SegmentWord(*line.word(0), kFirstRun);
  WordRecognizeStage(line.word(0), kFinalRun);
  return DrawnLine::TextOf(*line.word(0));
}

TEST_F(WordRecognition, TheDropOfAnFIsNoApostrophe) {
  TextPage page = DrawText("of", {.font = testkit::InstalledFont("C059", "Roman"), .points = 12});
  const Rect& f = page.chars[1].box;
  page.image.Fill({f.MiddleX(), f.top, f.MiddleX() + 3, f.bottom}, false);
  page.image.Fill({f.MiddleX(), f.MiddleY() - 4, f.right, f.bottom}, false);
  EXPECT_EQ(ReadWithHeights(page, f, page.chars[0].box), "of");
}

TEST_F(WordRecognition, TheDropOfAFigureIsNoPoint) {
  TextPage page = DrawText("45", {.font = testkit::InstalledFont("P052", "Roman"), .points = 12});
  const Rect& five = page.chars[1].box;
  const int x = five.left + five.Width() / 4;
  page.image.Fill({x, five.MiddleY() + 4, x, five.bottom}, false);
  EXPECT_EQ(ReadWithHeights(page, five, {0, 1, 0, 2 * five.Height() / 3}), "45");
}

// It hangs over the o, which looks like a b with it.
TEST_F(WordRecognition, TheDropOfAnFIsNoPartOfTheNextLetter) {
  TextPage page = DrawText("for", {.font = testkit::InstalledFont("C059", "Roman"), .points = 11});
  const Rect& f = page.chars[0].box;
  page.image.Fill({f.MiddleX(), f.top, f.MiddleX() + 2, f.bottom}, false);
  EXPECT_EQ(ReadWithHeights(page, f, page.chars[1].box), "for");
}

// The arm breaks off straight or aslant.
TEST_F(WordRecognition, TheArmOfATIsNoQuotationMark) {
  for (const int lean : {0, 1}) {
    TextPage page = DrawText(
        "The", {.font = testkit::InstalledFont("Liberation Serif", "Regular"), .points = 12});
    const Rect& t = page.chars[0].box;
    for (int y = t.top; y <= t.MiddleY(); ++y) {
      const int x = t.left + t.Width() / 4 + 2 - lean * (y - t.top);
      page.image.Fill({x, y, x + 1, y}, false);
    }
    DrawnLine line(page);
    LineReferences& references = line.record().references;
    references.x_height = page.chars[2].box.Height();
    references.top = references.baseline - t.Height();
    SegmentWord(*line.word(0), kFirstRun);
    WordRecognizeStage(line.word(0), kFinalRun);
    EXPECT_EQ(DrawnLine::TextOf(*line.word(0)), "The");
  }
}

TEST_F(WordRecognition, LeaningCapitalsThatReachOverEachOtherStayApart) {
  DrawnLine line(DrawText(
      "XII", {.font = testkit::InstalledFont("Liberation Serif", "Italic"), .points = 12}));
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(BlobCounts(*line.word(0)), "1 1 1");
}

// Where many letters are high, a middling one is as high as a t, and capitals hardly higher.
TEST_F(WordRecognition, CapitalsSideBySideAreNoBrokenLetter) {
  DrawnLine line(DrawText("VIII ran on"));
  LineReferences& references = line.record().references;
  references.x_height = 26;
  references.top = references.baseline - 31;
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(DrawnLine::TextOf(*line.word(0)), "VIII");
}

// As worn print shows a C whose ends nearly meet.
TEST_F(WordRecognition, AnOpenRingMayBeAC) {
  TextPage page = DrawText("OITY", {.points = 14});
  const Rect& ring = page.chars[0].box;
  const int middle = ring.MiddleY();
  for (int y = middle - 2; y <= middle + 3; ++y) {
    for (int x = ring.MiddleX(); x <= ring.right; ++x) page.image.Set(x, y, false);
  }
  DrawnLine line(page);
  WordRecognizeStage(line.word(0), kFirstRun);
  VerifyWord(line.word(0), kLaterRun);
  EXPECT_EQ(Lower(DrawnLine::TextOf(*line.word(0))), "city");
}

// The letter with a white column in its middle.
TextPage WithCut(TextPage page, int character) {
  const Rect& box = page.chars[static_cast<size_t>(character)].box;
  const int x = box.MiddleX();
  for (int y = box.top; y <= box.bottom; ++y) {
    page.image.Set(x, y, false);
    page.image.Set(x + 1, y, false);
  }
  return page;
}

TEST_F(WordRecognition, PiecesBecomeOneLetterOnRequest) {
  for (const bool from_left : {true, false}) {
    DrawnLine line(WithCut(DrawText("goat"), 1));
    WordChunk& word = *line.word(0);
    SegmentWord(word, kFirstRun);
    ASSERT_EQ(BlobCounts(word), "1 1 1 1 1");
    Letter* left = word.letters->next;
    (from_left ? left : left->next)->flags |= from_left ? kJoinsNext : kJoinsPrevious;
    const LetterLimits limits = LetterLimitsFor(word, kFirstRun);
    const Letter* joined = LetterMergeRetry(word, from_left ? left : left->next, limits);
    EXPECT_EQ(word.letters->next, joined);
    EXPECT_EQ(BlobCounts(word), "1 2 1 1");
    EXPECT_NE(LetterFindGuess(*joined, "o"), nullptr) << testkit::ReadingsOf(*joined);
  }
}

TEST(LetterBuilding, AnRAndAnNAsFarApartAsLettersAreNoM) {
  constexpr int kGap = 6;
  const struct {
    const char *left, *right;
    int gap;
    bool are_apart;
  } kCases[] = {{"r 300", "n 400", 6, true},
                {"r 300", "n 400", 4, true},
                {"r 300", "n 400", 2, false},
                {"l 300", "n 400", 6, false}};
  for (const auto& [left, right, gap, are_apart] : kCases) {
    testkit::MadeWord word({left, right});
    word->line->spacing.letter_gap = kGap;
    word.letter(1).box.left = word.letter(0).box.right + gap;
    EXPECT_EQ(AreRAndNApart(*word.get(), word.letter(0), word.letter(1)), are_apart)
        << left << ", " << right << ", " << gap;
  }
}

// A 1 without a foot asks for it, and with the point before it looks like a 4.
TEST_F(WordRecognition, LettersThatReadWorseTogetherStayApart) {
  for (const char* text : {"7.15", "1111", "all"}) {
    DrawnLine line(
        DrawText(text, {.font = testkit::InstalledFont("Liberation Sans"), .points = 6}));
    WordChunk& word = *line.word(0);
    SegmentWord(word, kFirstRun);
    Letter* letter = word.letters->next->next;
    letter->flags |= kJoinsPrevious;
    EXPECT_EQ(LetterMergeRetry(word, letter, LetterLimitsFor(word, kLaterRun)), letter) << text;

    // So do those of which the right one isn't built yet.
    letter = word.letters->next;
    LetterFreeChain(std::exchange(letter->next, nullptr));
    letter->flags |= kJoinsNext;
    EXPECT_EQ(LetterMergeRetry(word, letter, LetterLimitsFor(word, kLaterRun)), letter) << text;
  }
}

TEST_F(WordRecognition, RequestsThatNobodyCanMeetEnd) {
  DrawnLine line(DrawText("a b"));
  WordChunk& word = *line.word(0);
  SegmentWord(word, kFirstRun);
  for (const uint32_t request : {kJoinsNext, kJoinsPrevious}) {
    word.letters->flags |= request;
    EXPECT_EQ(LetterMergeRetry(word, word.letters, LetterLimitsFor(word, kLaterRun)), word.letters);
    EXPECT_FALSE(word.letters->HasFlags(kJoinsNext | kJoinsPrevious));
  }
}

TEST_F(WordRecognition, ALeaderBecomesOneLetter) {
  DrawnLine line(DrawText(std::string(30, '.')));
  WordChunk& dots = *line.word(0);
  dots.marks |= kLeaderWord;
  SegmentWord(dots, kFirstRun);
  EXPECT_EQ(DrawnLine::TextOf(dots), ".");
  EXPECT_EQ(BlobCounts(dots), "1");
  EXPECT_EQ(WordBlobCount(dots), 1);
  EXPECT_TRUE(dots.marks & kLeaderWord);

  // Round dots look like bullets, but are far lower than an x.
  std::string bullets;
  for (int i = 0; i < 30; ++i) bullets += "•";
  for (const auto& [x_height, text] : {std::pair(20, "\x95"), std::pair(40, ".")}) {
    DrawnLine round(DrawText(bullets, {.points = 10}));
    WordChunk& leader = *round.word(0);
    leader.marks |= kLeaderWord;
    round.record().references.x_height = x_height;
    SegmentWord(leader, kFirstRun);
    EXPECT_EQ(DrawnLine::TextOf(leader), text);
  }

  // What can't be read, or reads as a letter, is named by its shape. A line without letters is as
  // high as its marks.
  const struct {
    int width, height, x_height;
    const char* text;
  } kMarks[] = {{9, 9, 0, "."}, {9, 2, 0, "_"}, {9, 2, 2, "-"}};
  for (const auto& mark : kMarks) {
    TextPage page = DrawText(std::string(30, 'o'));
    for (const testkit::TrueChar& character : page.chars) {
      const auto& [left, top, right, bottom] = character.box;
      page.image.Fill(character.box, false);
      page.image.Fill({left, bottom - mark.height + 1, left + mark.width - 1, bottom});
    }
    DrawnLine marks(page);
    WordChunk& leader = *marks.word(0);
    leader.marks |= kLeaderWord;
    marks.record().references.x_height = mark.x_height;
    SegmentWord(leader, kFirstRun);
    VerifyWord(marks.word(0), kFirstRun);
    EXPECT_EQ(DrawnLine::TextOf(leader), mark.text);
    EXPECT_TRUE(leader.marks & kLeaderWord) << mark.text;
  }

  DrawnLine text(DrawText("clear"));
  WordChunk& word = *text.word(0);
  word.marks |= kLeaderWord;
  SegmentWord(word, kFirstRun);
  EXPECT_EQ(WordBlobCount(word), 5);
  EXPECT_FALSE(word.marks & kLeaderWord);
}

TEST_F(WordRecognition, AWordThatIsARuleGoes) {
  DrawnLine line(DrawText("so ________"));
  WordChunk*& rule = line.word(1);
  ASSERT_EQ(WordBlobCount(*rule), 1);
  WordRecognizeStage(rule, kFirstRun);
  LetterFreeGuesses(*rule->letters);
  WordRecognizeStage(rule, kFinalRun);
  EXPECT_EQ(rule, nullptr);
  EXPECT_EQ(line.record().last_word, line.word(0));
}

TEST_F(WordRecognition, TexturesAreNotReadToTheirEnd) {
  DrawnLine line(DrawText(std::string(200, 'o')));
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(BlobCounts(*line.word(0)), "1");
}

// In tight italics the second stroke of a quotation mark stands over the foot of the letter.
TEST_F(WordRecognition, QuotationMarksKeepBothStrokes) {
  const std::string text = "\"But \"The \"for \"have \"Do you \"My \"To all\n";
  const TextPage page = DrawText(
      text, {.font = testkit::InstalledFont("Liberation Sans", "Italic"), .tracking = -0.3});
  EXPECT_EQ(reader_.ReadTrueLines(page), text);
}

// It stands over the foot of the A or the L, but is no accent.
TEST_F(WordRecognition, AnApostropheKeepsClearOfItsLetter) {
  const std::string text = "'All 'And 'Are D'Arcy L'Ami\n";
  const TextPage page =
      DrawText(text, {.font = testkit::InstalledFont("Liberation Serif", "Italic"), .points = 11});
  EXPECT_EQ(reader_.ReadTrueLines(page), text);
}

// Even where the foot begins before it.
TEST_F(WordRecognition, AnApostropheComesBeforeItsLetter) {
  TextPage page = DrawText("All", {.points = 12});
  const Rect& box = page.chars[0].box;
  const Rect mark = {box.left + 1, box.top, box.left + 4, box.top + 10};
  page.image.Fill(mark);
  DrawnLine line(page);
  SegmentWord(*line.word(0), kFirstRun);
  EXPECT_EQ(BlobCounts(*line.word(0)), "1 1 1 1");
  EXPECT_EQ(line.word(0)->letters->box, mark);
}

}  // namespace
}  // namespace dorvane
