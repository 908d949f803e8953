#include "engine/words/cut/resegmentation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>
#include <string>
#include <utility>

#include "engine/bitmap/shape_drawing.h"
#include "engine/classify/reading_listener.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/page_strips.h"
#include "engine/words/cut/reseg_chunks.h"
#include "engine/words/cut/reseg_context.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/estimate_record.h"
#include "engine/zones/page_record.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// In this font, at this size, r touches the letter behind it.
TEST(Resegmentation, PartsLettersThatTouch) {
  testkit::WordReader reader;
  const std::string text = "forty words carry the party forward\n";
  const testkit::TextPage page =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Caladea"), .points = 11});
  EXPECT_EQ(reader.ReadTrueLines(page), text);
  EXPECT_EQ(reader.live_records(), 0);
}

class PieceCounter : public ReadingListener {
 public:
  PieceCounter() { SetReadingListener(this); }
  ~PieceCounter() override { SetReadingListener(nullptr); }
  void OnLetterRead(const WordChunk&, const Letter&) override {}
  void OnPieceRead(const WordChunk&, const Letter&) override { ++pieces; }
  void OnRowJudged(const WordChunk&, int, bool) override {}
  void OnPass(const WordChunk&, const char*, RunMode) override {}
  void OnPageRule(const Rect&, const char*, std::string_view) override {}

  size_t pieces = 0;
};

// A word that a lexicon knows need not be cut in all other ways, too.
TEST(Resegmentation, EndsWithAWordThatIsKnown) {
  testkit::WordReader reader;
  const std::string text = "the government explained another country\n";
  const testkit::TextStyle tight = {
      .font = testkit::InstalledFont("Caladea"), .points = 9, .tracking = -0.5};
  PieceCounter counter;
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, tight)), text);
  EXPECT_LT(counter.pieces, 350);  // 390 when everything is tried
}

// Most have a known word beside them: "Felling", "Husker", "Chads", "Brock".
TEST(Resegmentation, KeepsNamesThatNoLexiconKnows) {
  const struct {
    std::string text;
    const char* font;
    double points;
  } kCases[] = {
      {"we met Pelling at the house\n", "Caladea", 8},
      {"the letter that Hasker wrote\n", "Caladea", 9},
      {"we met Halle and Charls\n", "Liberation Serif", 8},
      {"the letter that Alleen wrote\n", "Caladea", 11},
      {"we met Zehra and Broek\n", "Caladea", 12},
      {"we met Cordella in June\n", "DejaVu Sans", 9},  // its J hangs below the line, as a j does
  };
  for (const auto& [text, font, points] : kCases) {
    testkit::WordReader reader;
    const testkit::TextStyle style = {.font = testkit::InstalledFont(font), .points = points};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style, 200)), text);
  }
}

// Nor need fair letters be cut where the lexicons know hardly any word.
TEST(Resegmentation, TrustsFairLettersOfStrangeLanguages) {
  testkit::WordReader reader;
  const std::string text =
      "uestibulumque lapis penetrabile concipit unus\n"
      "nomina apostolici fulgent bis sena senatus\n"
      "spiritus his titulis arcana recondita mentis\n"
      "ambit et electos uocat in praecordia sensus\n"
      "cordis adit castisque colit sacraria uotis\n"
      "seu pueros sol primus agat, seu feruor ephebos\n";
  const testkit::TextStyle small = {.font = testkit::InstalledFont("Lato"), .points = 7};
  const testkit::TextPage page =
      testkit::Worn(testkit::DrawText(text, small), testkit::kSmeared, 1);
  PieceCounter counter;
  std::string read = reader.ReadTrueLines(page);
  std::ranges::replace(read, 'I', 'l');  // they look the same in this type
  EXPECT_EQ(read, text);
  EXPECT_LT(counter.pieces, 400);  // 487 when they are
}

// Read as English, Russian letters are never words, however they are cut.
TEST(Resegmentation, SearchesNoWordsInOtherAlphabets) {
  testkit::WordReader reader;
  const testkit::TextPage page = testkit::DrawText(
      "Когда дым рассеялся, на берегу уже никого не было. Старый рыбак\n"
      "медленно поднялся, отряхнул колени и посмотрел на воду. Река текла\n"
      "спокойно, как будто ничего не случилось, и только сломанная лодка\n"
      "напоминала о ночной буре. Он вспомнил, как много лет назад его отец\n"
      "учил его читать погоду по облакам и по крику птиц.\n",
      {.font = testkit::InstalledFont("DejaVu Serif"), .points = 11});
  PieceCounter counter;
  reader.ReadTrueLines(page);
  EXPECT_LT(counter.pieces, 2500);  // 4766 when all cuts are tried
}

// Noise is thousands of words that read badly, in whatever way they are cut.
TEST(Resegmentation, GivesUpOnPagesOfNoise) {
  constexpr int kWidth = 2400, kHeight = 2400, kCell = 5;
  testkit::PageImage noise(kWidth, kHeight);
  std::mt19937 random(1);
  for (int y = 0; y < kHeight; y += kCell) {
    for (int x = 0; x < kWidth; x += kCell) {
      if (random() % 5 == 0) noise.Fill({x, y, x + kCell - 1, y + kCell - 1});
    }
  }
  testkit::WordReader reader;
  const testkit::ZonedPage page(noise);
  PieceCounter counter;
  reader.Read(page.AddPageZone());
  EXPECT_LT(counter.pieces, 15000);
}

// An earlier search may have found that nothing of it belongs to the line.
TEST(Resegmentation, SearchesNoWordThatHasLostAllBlobs) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  SetRecognitionResolution(300, 300);
  const testkit::TextPage page = testkit::DrawText("dart");
  testkit::DrawnLine line(page);
  line.ReadTruly(page);
  WordChunk& word = *line.word(0);
  Letter* letter = word.letters;
  for (Blob* blob = word.blobs; blob != nullptr; blob = blob->next, letter = letter->next) {
    blob->flags |= kBlobRemoved;
    LetterAddComb(*letter, blob);
  }
  EXPECT_EQ(ResegContextBuild(word, kLaterRun), nullptr);
  EXPECT_EQ(word.letters, nullptr);
}

// A time beside lessons of two lines each stands between these, while its line is that of one.
TEST(Resegmentation, KeepsTheMarksOfWordsThatStandHigh) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  SetRecognitionResolution(300, 300);
  constexpr int32_t kLower = 20;
  const testkit::TextPage page = testkit::DrawText("09:05-09:50");
  testkit::DrawnLine line(page);
  line.ReadTruly(page);
  WordChunk& word = *line.word(0);
  word.line->estimate = EstimateCreate();
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Rect box = letter->box;
    letter->box.top += kLower;
    letter->box.bottom += kLower;
    EstimateAddLetter(word, *letter, *word.line->estimate);
    letter->box = box;
  }
  ResegContextBuild(word, kLaterRun);
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    EXPECT_EQ(blob->flags & kBlobRemoved, 0u) << blob->box.left;
  }
}

// Letters that touch look like others: ey like ty, re like m, ru like m, 96 like a percent sign.
// Only their parts tell, however many touch.
TEST(Resegmentation, PartsPairsThatLookLikeOthers) {
  const struct {
    const char *font, *style;
    double points, tracking;
    std::string text;
  } kCases[] = {{"Caladea", "Regular", 9, -0.4, "the money came right over\n"},
                {"Liberation Serif", "Regular", 10, -0.7, "there are roads from here\n"},
                {"Caladea", "Bold", 12, -0.6, "that in 1967, the price\n"},
                {"Liberation Serif", "Regular", 9, -0.5, "running in the morning\n"},
                {"Liberation Serif", "Bold", 11, -0.7, "a count of the time\n"},
                {"Caladea", "Regular", 9, -0.7, "a count of the time\n"},
                {"Liberation Sans", "Regular", 9, -0.7, "swim under a bridge\n"},
                {"Liberation Serif", "Bold", 11, -0.5, "Prudentius is a city boy\n"},
                {"Caladea", "Regular", 12, -0.5, "of type X11 and others\n"}};
  for (const auto& [font, style, points, tracking, text] : kCases) {
    testkit::WordReader reader;
    const testkit::TextStyle tight = {
        .font = testkit::InstalledFont(font, style), .points = points, .tracking = tracking};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, tight)), text);
  }
}

TEST(Resegmentation, PartsColonsFromTheLetterBefore) {
  testkit::WordReader reader;
  for (const auto& [style, text] : {std::pair("Regular", "by the track; there it was\n"),
                                    std::pair("Bold", "they are back: why?\n")}) {
    const testkit::TextStyle tight = {
        .font = testkit::InstalledFont("Liberation Serif", style), .points = 9, .tracking = -0.7};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, tight)), text);
  }
}

// With the zero behind it, one looks like a 4.
TEST(Resegmentation, PartsDashesFromFigures) {
  testkit::WordReader reader;
  const testkit::TextStyle tight = {
      .font = testkit::InstalledFont("Nimbus Roman", "Bold"), .points = 11, .tracking = -0.4};
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText("14:00–04:00 20:30–00:45\n", tight)),
            "14:00-04:00 20:30-00:45\n");
}

// In faint print the tail of the y read as a full stop.
TEST(Resegmentation, SerifsAreNoMarks) {
  testkit::WordReader reader;
  const std::string text = "Verney Papers, KENT\n";
  const testkit::TextStyle faint = {
      .font = testkit::InstalledFont("Lato"), .points = 10, .weight = -0.2, .tracking = 1.5};
  const testkit::TextPage page =
      testkit::Worn(testkit::DrawText(text, faint), testkit::kThinned, 1);
  EXPECT_EQ(reader.ReadTrueLines(page), text);
}

// The rules between the boxes of a form stay on the page, and look like ones.
TEST(Resegmentation, ClosesOnlyTheInkOfItsZone) {
  constexpr Rect kWord = {100, 100, 139, 129}, kRule = {120, 100, 122, 129};
  Bitmap drawn(300, 300);
  RowsFillBox(drawn, {100, 100, 109, 129});
  RowsFillBox(drawn, kRule);
  const testkit::ZonedPage page(std::move(drawn));
  EngineVector<uint32_t> memory;
  const PageRecord found = PageCopy(CurrentPage(), memory);
  Bitmap text = PageView(found);
  RowsClearBox(text, kRule);
  PageLinesSetFoundImage(found, std::move(memory));
  testkit::MadeWord word({"1 700"});
  word->zone_id = static_cast<uint16_t>(page.AddPageZone());
  word->box = kWord;
  ResegContext context(*word);
  context.image.Reset(kWord.Width(), kWord.Height());
  ResegRefineImage(context);
  EXPECT_EQ(context.image.Row(15)[5], 1);
  EXPECT_EQ(context.image.Row(15)[kRule.left - kWord.left + 1], 0);
}

// Ink that worn letters have lost or gained: parts of a letter's box, in percent.
TEST(Resegmentation, ReadsWornLetters) {
  const struct {
    std::string text;
    const char* font;
    double points;
    char32_t letter;
    int left, top, right, bottom;
    bool has_gained;
  } kCases[] = {
      {"any way by my house\n", "Liberation Serif", 10, U'y', 0, 78, 100, 92, false},  // its tail
      {"go for a form of forward\n", "Caladea", 12, U'f', 56, 0, 73, 30, false},       // its drop
      {"some good food\n", "Liberation Serif", 11, U'o', 10, -25, 40, 0, true},
      {"a long distance from here\n", "Liberation Serif", 11, U't', 20, 20, 60, 35, false},
      // Both parts are clear letters: "olclest", "StOUTly".
      {"the oldest people told us\n", "Caladea", 9, U'd', 70, 0, 76, 100, false},
      {"the stormy weather came\n", "Liberation Serif", 10, U'm', 50, 0, 55, 100, false},
  };
  for (const auto& [text, font, points, letter, left, top, right, bottom, has_gained] : kCases) {
    testkit::WordReader reader;
    testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(font), .points = points});
    for (const testkit::TrueChar& c : page.chars) {
      if (c.code != letter) continue;
      const Rect& box = c.box;
      const int width = box.Width(), height = box.Height();
      page.image.Fill({box.left + left * width / 100, box.top + top * height / 100,
                       box.left + right * width / 100, box.top + bottom * height / 100},
                      has_gained);
    }
    EXPECT_EQ(reader.ReadTrueLines(page), text);
  }
}

// Stems without the hairlines between them read as letters, too.
TEST(Resegmentation, ReadsLettersThatLostTheirHairlines) {
  const testkit::Wear worn = {.blur = 0.5, .spread = -0.45, .roughness = 0.25, .unevenness = 0.3};
  for (const auto& [font, text] :
       {std::pair("Caladea", std::string("the mother and the children came home\n")),
        std::pair("Liberation Serif", std::string("there was another in the house\n"))}) {
    testkit::WordReader reader;
    const testkit::TextStyle style = {.font = testkit::InstalledFont(font), .points = 10};
    EXPECT_EQ(reader.ReadTrueLines(testkit::Worn(testkit::DrawText(text, style), worn, 2)), text);
  }
}

// It has no other letters to tell where its lines are. Its arm, which broke off, gives wrong ones.
TEST(Resegmentation, ReadsALoneLetterThatFellApart) {
  testkit::WordReader reader;
  testkit::TextPage page = testkit::DrawText("V\n", {.points = 10, .weight = -0.2});
  const Rect& box = page.chars[0].box;
  const int gap = box.top + 35 * box.Height() / 100;
  page.image.Fill({box.MiddleX(), gap, box.right, gap + 1}, false);
  EXPECT_EQ(reader.ReadTrueLines(page), "v\n");
}

// A clear c reads as a C, too, and with the l behind it as a d.
TEST(Resegmentation, KeepsLettersApartThatDoNotTouch) {
  const std::string text = "close the clock and clear the class\n";
  for (const double points : {7, 10}) {
    testkit::WordReader reader;
    const testkit::TextStyle style = {.font = testkit::InstalledFont("Carlito"), .points = points};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text);
  }
}

// In small print a comma is as small as dirt.
TEST(Resegmentation, KeepsTheCommasOfNumbers) {
  testkit::WordReader reader;
  const std::string text = "from 74,313 to 57,427 and 31,991\n";
  const struct {
    const char* font;
    double points;
  } kCases[] = {{"Lato", 6.5}, {"Liberation Sans", 7}, {"DejaVu Sans", 6}};
  for (const auto& [font, points] : kCases) {
    const testkit::TextStyle small = {.font = testkit::InstalledFont(font), .points = points};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, small)), text);
  }
}

// Pieces of two figures read as letters, and a point that touches one is soon taken for its foot.
TEST(Resegmentation, KeepsTheFiguresOfAmounts) {
  const struct {
    const char* font;
    double points, tracking;
    std::string text;
  } kCases[] = {{"Caladea", 8, -0.45, "$65,982.04 $58,447.10 $61,895.14\n"},
                {"Caladea", 8.5, -0.3, "$17,811.66 $80,468.07\n"},
                {"Caladea", 9, -0.6, "01:55 11:23 43.66\n"},
                {"Liberation Sans", 9, -0.2, "code B9948, type 2N3904, 12th\n"}};
  for (const auto& [font, points, tracking, text] : kCases) {
    testkit::WordReader reader;
    const testkit::TextStyle tight = {
        .font = testkit::InstalledFont(font), .points = points, .tracking = tracking};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, tight)), text);
  }
}

// In heavy italics the tail of an f lies under the i before it, whose dot is as large as dirt.
TEST(Resegmentation, PartsLettersThatReachUnderEachOther) {
  testkit::WordReader reader;
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Caladea", "Bold Italic"),
                                    .points = 14};
  const std::string text = "it is difficult to lift\n";
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text);
}

// The dot of an i tells it from what it touches: "is" isn't an a, and "ig" no y.
TEST(Resegmentation, PartsHeavyItalics) {
  const struct {
    const char *font, *style;
    double weight, tracking;
    std::string text;
  } kCases[] = {
      {"Caladea", "Italic", 0.15, -0.1, "at night it is in sight\n"},
      {"Liberation Serif", "Italic", 0.15, -0.3, "at night it is in sight\n"},
      {"Liberation Serif", "Bold Italic", 0.05, -0.2, "at night it is in sight\n"},
      {"Liberation Serif", "Bold Italic", 0.05, -0.2, "by the end of the day, it fell.\n"}};
  for (const auto& [font, style, weight, tracking, text] : kCases) {
    testkit::WordReader reader;
    const testkit::TextStyle heavy = {.font = testkit::InstalledFont(font, style),
                                      .points = 8,
                                      .weight = weight,
                                      .tracking = tracking};
    const testkit::TextPage page =
        testkit::Worn(testkit::DrawText(text, heavy), testkit::kSmeared, 1);
    EXPECT_EQ(reader.ReadTrueLines(page), text);
  }
}

// The search took the question mark and both strokes of the quote for one letter.
TEST(Resegmentation, KeepsTheMarksBehindAMark) {
  testkit::WordReader reader;
  const testkit::TextPage page =
      testkit::DrawText("\u201CWhy should it?\u201D asked Mr. Jackson, who kept the only shop.\n",
                        {.font = testkit::InstalledFont("Lato"), .points = 14});
  EXPECT_EQ(reader.ReadTrueLines(page),
            "\"Why should it?\" asked Mr. Jackson, who kept the only shop.\n");
}

// In small print the dot of an i has little more ink than dirt. Without it, "in" is a clear m.
TEST(Resegmentation, KeepsTheDotsOfLettersThatTouch) {
  testkit::WordReader reader;
  const std::string text = "since nine in plain paint since Christmas\n";
  const testkit::TextStyle heavy = {.font = testkit::InstalledFont("Nimbus Roman"),
                                    .points = 9,
                                    .weight = 0.15,
                                    .tracking = -0.3};
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, heavy, 200)), text);
}

// Typewriter letters may touch on both sides, and only their pitch tells where one ends.
TEST(Resegmentation, CutsTypedWordsBetweenTheirPlaces) {
  const std::string text =
      "The same winter 1,588 people came home\n"
      "from 268 camps near Minneapolis, Kansas\n"
      "where they had been told to stay until\n"
      "the books were sold in 1926 or later.\n";
  for (const char* weight : {"Regular", "Bold"}) {
    testkit::WordReader reader;
    const testkit::TextStyle tight = {
        .font = testkit::InstalledFont("Liberation Mono", weight), .points = 11, .tracking = -1.4};
    const testkit::ZonedPage page(testkit::DrawText(text, tight).image);
    EXPECT_EQ(reader.Read(page.AddPageZone()), text) << weight;
  }
}

// Their m is narrow, and its stems may stand as those of an r and an n do. But it has one place.
TEST(Resegmentation, ReadsNoTwoLettersInATypedPlace) {
  testkit::WordReader reader;
  const std::string text = "Via Roma Tiramisu\nPalma Simone Ramoni\n";
  const testkit::TextStyle typed = {.font = testkit::InstalledFont("Liberation Mono", "Bold")};
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, typed, 200)), text);
}

// Beside typed words they stand anywhere in the places of the line.
TEST(Resegmentation, CutsNoOrdinaryWordsBetweenTypedPlaces) {
  const testkit::TextStyle typed = {.font = testkit::InstalledFont("Liberation Mono"),
                                    .points = 11};
  for (const char* family : {"Liberation Serif", "Caladea", "DejaVu Sans", "Lato"}) {
    testkit::WordReader reader;
    const testkit::TextStyle prose = {
        .font = testkit::InstalledFont(family), .points = 11, .tracking = -0.6};
    testkit::TextBlock block;
    std::string text;
    for (const char* answer : {"Always\n", "Never\n", "Always\n", "Never\n"}) {
      const std::string option = "cursor format reset module ";
      block.runs.push_back({option, typed});
      block.runs.push_back({answer, prose});
      text += option + answer;
    }
    const testkit::ZonedPage page(testkit::DrawPage({.width = 600, .height = 200}, {block}).image);
    EXPECT_EQ(reader.Read(page.AddPageZone()), text) << family;
  }
}

// An underscore is a hyphen at another place. It touches the letter before it, or lies as low as
// dirt.
TEST(Resegmentation, KeepsUnderscores) {
  testkit::WordReader reader;
  const std::string text = "ask total_final_9.txt, ending_07.pdf and plan_email@filter.net\n";
  for (const auto& [font, points] : {std::pair("Caladea", 10), std::pair("DejaVu Serif", 11)}) {
    const testkit::TextStyle style = {.font = testkit::InstalledFont(font),
                                      .points = static_cast<double>(points)};
    EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text);
  }
}

}  // namespace
}  // namespace dorvane
