/*
 * Checks how words are sorted into fonts, on lines drawn with installed typefaces and on words
 * made by hand. A drawn line is read, its letters are measured, and its words go to
 * InheritWordFont in order, so that what one word leaves in the font table can decide the font of
 * the next. Words made by hand meet an empty table or records that the test has filled in. The
 * table outlives a word, a line and a test, so it has to be cleared wherever a case must begin
 * without fonts. The last two tests call the font comparison and the vote on slants directly.
 */
#include "engine/words/measure/word_font.h"

#include <gtest/gtest.h>

#include "engine/classify/font_table.h"
#include "engine/classify/letter_shape.h"
#include "engine/words/measure/font_choice.h"
#include "engine/words/measure/stroke_style.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;
using testkit::DrawText;
using testkit::MadeWord;

class WordFont : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
    FontTableClear();
  }
  // Cleared on leaving as well, as records would otherwise stay behind for tests of other fixtures
  // in the same program.
  void TearDown() override { FontTableClear(); }

  // The fonts that the words get, one after the other.
  static std::vector<int> FontsOf(const testkit::TextPage& page, DrawnLine& line, RunMode mode) {
    line.ReadTruly(page);
    std::vector<int> fonts;
    for (size_t i = 0; i < line.size(); ++i) {
      // Bound to the line's own pointer, not to a copy: InheritWordFont takes it by reference and
      // may set it, and the font is read through it afterwards.
      WordChunk*& word = line.word(i);
      for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
        // The width is dropped, so the call counts for what it leaves behind before the word's
        // font is sought.
        LetterStrokeWidth(*letter);
      }
      InheritWordFont(word, mode);
      fonts.push_back(word->font_id);
    }
    return fonts;
  }

  testkit::WordReader reader_;
};

TEST_F(WordFont, SeesHowTextIsPrinted) {
  const struct {
    const char* family;
    const char* style;
    double points;
    bool has_serifs;
    bool is_italic;
  } kCases[] = {
      {"Liberation Serif", "Regular", 12, true, false},
      {"Liberation Serif", "Italic", 12, true, true},
      {"Liberation Serif", "Bold", 12, true, false},
      {"Liberation Serif", "Regular", 40, true, false},  // measured on every second row
      {"Liberation Sans", "Regular", 12, false, false},
      {"Liberation Sans", "Italic", 12, false, true},
      {"Liberation Sans", "Regular", 40, false, false},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(std::string(test.family) + ' ' + test.style);
    // SetUp runs once for the whole test, not for each case: without this, the italic line would
    // meet the record that the regular one had left.
    FontTableClear();
    const testkit::TextPage page =
        DrawText("Hills turn minimum Handful say my it, print",
                 {.font = testkit::InstalledFont(test.family, test.style), .points = test.points});
    DrawnLine line(page);
    // The text has eight words, "it," with its comma being one, and all of them must land in a
    // single font.
    EXPECT_EQ(FontsOf(page, line, kFirstRun), std::vector<int>(8, kFirstFont));
    const FontRecord* font = FontRecordGet(kFirstFont);
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(font->serif.FirstLeads(), test.has_serifs);
    EXPECT_EQ(font->slant.FirstLeads(), test.is_italic);
    const WordChunk& last = *line.word(line.size() - 1);
    // The last word is taken because seven others have gone into the record before it. The mark is
    // signed: 0 would fail with serifs and without.
    EXPECT_EQ(last.serif, test.has_serifs ? 1 : -1);
    EXPECT_EQ(last.letters->guesses->style.italic, test.is_italic ? kMarkYes : kMarkNo);
  }
}

// Ordinary letters may stand at even distances as well.
TEST_F(WordFont, OnlyTypedLinesHaveAFixedPitch) {
  const testkit::TextPage page = DrawText("Hills turn minimum Handful say my it, print");
  for (const bool is_typed : {false, true}) {
    FontTableClear();
    DrawnLine line(page);
    LineSpacing& spacing = line.word(0)->line->spacing;
    // Both passes claim a fixed pitch and differ in is_typed alone, so the line class can't
    // explain the outcome. It is set before FontsOf reads the line and has to survive that.
    spacing.line_class = kFixedPitchLine;
    spacing.is_typed = is_typed;
    FontsOf(page, line, kFinalRun);
    const FontRecord* font = FontRecordGet(kFirstFont);
    ASSERT_NE(font, nullptr);
    EXPECT_EQ(font->pitch.FirstLeads(), is_typed);
  }
}

TEST_F(WordFont, AWordThatStandsOutIsAnotherFont) {
  const testkit::TextStyle plain = {.font = testkit::InstalledFont("Liberation Serif", "Regular")};
  for (const char* style : {"Bold", "Italic"}) {
    FontTableClear();
    const testkit::TextStyle other = {.font = testkit::InstalledFont("Liberation Serif", style)};
    const testkit::TextPage page = testkit::DrawPage(
        {}, {{.runs = {{"turned humble ", plain}, {"Handful ", other}, {"printing mill", plain}}}});
    DrawnLine line(page);
    // Five words, the third in the other style. It gets a new font, 3, and the two behind it must
    // return to 2 instead of staying with 3 or opening another.
    EXPECT_EQ(FontsOf(page, line, kFinalRun), (std::vector{2, 2, 3, 2, 2})) << style;
  }
}

TEST_F(WordFont, LongDocumentsKeepTheirFonts) {
  const testkit::TextPage page = DrawText("Hills turn minimum Handful say my it, print");
  DrawnLine first(page), later(page);
  FontsOf(page, first, kFirstRun);
  // A count of 40'000 is beyond the 32'767 that a signed 16-bit number holds. The table isn't
  // cleared before the second line, which has to join this very record.
  FontRecordGet(kFirstFont)->serif = {40'000, 0, 40'000};
  EXPECT_EQ(FontsOf(page, later, kFirstRun), std::vector<int>(8, kFirstFont));
}

TEST_F(WordFont, LeadersTakeTheFontOfTheLineBefore) {
  MadeWord before = MadeWord::Of("list"), leader = MadeWord::Of(".");
  // No record is made for font 7, so the leader can get this number from the word before it, but
  // not from a comparison of fonts.
  before->font_id = 7;
  leader.line().previous = &before.line();
  leader->marks |= kLeaderWord;
  InheritWordFont(leader.get(), kFirstRun);
  EXPECT_EQ(leader->font_id, 7);
  EXPECT_TRUE(leader->flags & kFontPassDone);
  EXPECT_EQ(FontRecordGet(7), nullptr) << "it was not measured";
  // Undone before the two words are destroyed, so that neither line refers to the other by then.
  leader.line().previous = nullptr;
}

TEST_F(WordFont, OnlyTheFinalRunTakesAnyWordForTheFirstFont) {
  MadeWord word = MadeWord::Of("house");  // nothing is known of its ink
  InheritWordFont(word.get(), kFirstRun);
  EXPECT_EQ(word->font_id, 0);
  // Without the flag the word stays open, and the final run can still settle it.
  EXPECT_FALSE(word->flags & kFontPassDone);
  InheritWordFont(word.get(), kFinalRun);
  EXPECT_EQ(word->font_id, kFirstFont);
  EXPECT_TRUE(word->flags & kFontPassDone);
}

TEST_F(WordFont, AFinishedWordMovesToAFontOfItsHeight) {
  MadeWord word = MadeWord::Of("house");
  // Font 2 is twice as high as the word's letters and font 3 exactly as high, so a word that
  // starts in 2 has one better place to go.
  FontRecordInit(2)->third_height.Add(2 * MadeWord::kLetterHeight);
  FontRecordInit(3)->third_height.Add(MadeWord::kLetterHeight);
  for (const int font : {2, 3}) FontRecordGet(font)->big_height = FontRecordGet(font)->third_height;
  word->font_id = 2;
  LineFontPass(*word);
  EXPECT_EQ(word->font_id, 3);
  // A second pass must not move it again: the font that fits is kept.
  LineFontPass(*word);
  EXPECT_EQ(word->font_id, 3);
}

TEST_F(WordFont, ALeaningStrokeInUprightPrintIsASlash) {
  const struct {
    bool is_upright;
    const char* stroke;
    int lean;  // of its ink, in columns
    const char* expected;
    bool is_hosts = false;
  } kCases[] = {
      {true, "I 700 / 600", 0, "a/b"},   // as its readings say
      {true, "I 700 l 600", 12, "a/b"},  // as its ink says
      {true, "I 700 l 600", 5, "a/b"},   // steep, as in bold print
      {true, "I 700 l 600", 3, "aIb"},   // no more than skewed print
      {false, "I 700 / 600", 12, "aIb"},
      {true, "I 700 / 600", 12, "aIb", true},  // as the host says
  };
  for (const auto& [is_upright, stroke, lean, expected, is_hosts] : kCases) {
    FontTableClear();
    FontRecord& font = *FontRecordInit(kFirstFont);
    (is_upright ? font.slant.second : font.slant.first) = 50;
    font.big_height.Add(MadeWord::kLetterHeight);
    MadeWord word({"a 800", stroke, "b 800"});
    for (const int i : {0, 2}) {
      word.letter(i).guesses->style.italic = is_upright ? kMarkNo : kMarkYes;
    }
    // The stroke is marked italic in all cases, so its own mark doesn't make it a slash: between
    // italic letters, in an italic font, it stays an I.
    word.letter(1).guesses->style.italic = kMarkYes;
    if (is_hosts) word.letter(1).guesses->sources |= kFromHost;
    ByteMap& ink = word.letter(1).glyph;
    ink.Reset(MadeWord::kLetterWidth, MadeWord::kLetterHeight);
    // One dot a row, from column `lean` in row 0 towards column 0. With a lean of 3 it stands in
    // columns 3, 2 and 1 for about a third of the rows each; with 0 it is vertical.
    for (int y = 0; y < ink.height; ++y) ink.Row(y)[lean - lean * y / ink.height] = 1;
    InheritWordFont(word.get(), kFinalRun);
    EXPECT_EQ(word.Text(), expected) << stroke << ", lean " << lean;
    // The leaning stroke has no say in the word's style: between two upright letters the word is
    // still -1.
    EXPECT_EQ(word->italic, is_upright ? -1 : 1);
  }
}

TEST_F(WordFont, OneUprightLetterLeavesItalicsWithoutSlashes) {
  FontRecord& font = *FontRecordInit(kFirstFont);
  font.slant.first = 50;
  font.big_height.Add(MadeWord::kLetterHeight);
  MadeWord word({"a 800", "I 700 / 600", "b 800"});
  word.letter(0).guesses->style.italic = kMarkNo;
  InheritWordFont(word.get(), kFinalRun);
  EXPECT_EQ(word.Text(), "aIb");
}

// "--file=NAME": what stands between two marks is in one type, whatever the font says.
TEST_F(WordFont, ItalicsBehindAMarkHaveNoSlashes) {
  for (const bool are_italics : {false, true}) {
    FontTableClear();
    FontRecord& font = *FontRecordInit(kFirstFont);
    font.slant.second = 50;
    font.big_height.Add(MadeWord::kLetterHeight);
    MadeWord word({"t 800", "o 800", "= 800", "F 800", "i 700", "L 800", "E 800"});
    const uint8_t behind = are_italics ? kMarkYes : kMarkNo;
    // The equals sign is marked neither way. The "i" is italic in both passes, so the letters
    // around it, F, L and E, make the difference.
    const uint8_t marks[] = {kMarkNo, kMarkNo, 0, behind, kMarkYes, behind, behind};
    for (int i = 0; i < 7; ++i) word.letter(i).guesses->style.italic = marks[i];
    // In one piece, the "i" has no separate dot and can pass for a stroke. No slash is among its
    // readings, so the one expected below has to come from its ink.
    word.letter(4).piece_count = 1;
    ByteMap& ink = word.letter(4).glyph;
    ink.Reset(MadeWord::kLetterWidth, MadeWord::kLetterHeight);
    for (int y = 0; y < ink.height; ++y) ink.Row(y)[12 - 12 * y / ink.height] = 1;
    InheritWordFont(word.get(), kFinalRun);
    EXPECT_EQ(word.Text(), are_italics ? "to=FiLE" : "to=F/LE");
    EXPECT_EQ(word.letter(3).guesses->style.italic, behind);
  }
}

TEST_F(WordFont, HeightsMayDifferALittle) {
  const struct {
    int height, strict, tolerant;
  } kCases[] = {
      {100, 200, 200}, {110, 200, 200}, {115, 1, 200}, {120, -33, 200}, {200, -200, -200}};
  for (const auto& test : kCases) {
    FontRecord a, b;
    a.third_height.Add(100);
    b.third_height.Add(test.height);
    // Nothing but the height is known of either font, so it alone makes the score. At 110 to 100
    // both ways of matching give 200; at 120 the strict one is down to -33 while the tolerant one
    // still gives 200.
    EXPECT_EQ(FontMatchScore(a, b, false), test.strict) << test.height;
    EXPECT_EQ(FontMatchScore(a, b, true), test.tolerant) << test.height;
  }
}

TEST_F(WordFont, SlantsVote) {
  const struct {
    std::vector<int> bins;
    StyleVote vote;
  } kCases[] = {
      {{}, StyleVote::kNothing}, {{57}, StyleVote::kUnclear}, {{50}, StyleVote::kYes},
      {{64}, StyleVote::kNo},    {{50, 64}, StyleVote::kYes}, {{50, 64, 64}, StyleVote::kNo},
  };
  for (const auto& test : kCases) {
    StrokeStyle::Histogram slants{};
    // A bin named twice counts twice. Bins 50 and 64 vote for opposite sides: one of each ends in
    // kYes, and a second 64 turns that to kNo. Bin 57 is for neither, which still differs from no
    // slants at all.
    for (const int bin : test.bins) ++slants[static_cast<size_t>(bin)];
    EXPECT_EQ(StrokeStyle::SlantVote(slants), test.vote) << testing::PrintToString(test.bins);
  }
}

}  // namespace
}  // namespace dorvane
