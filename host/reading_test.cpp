// Whole pages through the module: their text must come out.
#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <iostream>
#include <iterator>
#include <numbers>
#include <random>
#include <set>
#include <sstream>
#include <string>
#include <utility>

#include "hostkit/host_setup.h"
#include "testkit/document_pages.h"
#include "testkit/language_pages.h"
#include "testkit/pix.h"
#include "testkit/read_page.h"
#include "testkit/reading_pages.h"
#include "testkit/reading_score.h"
#include "testkit/source_path.h"
#include "testkit/wear.h"
#include "testkit/word_host.h"

namespace dorvane {
namespace {

using testkit::PageState;
using testkit::ReadingPage;
using testkit::ReadingScore;

// Scores are added up by group, so a bad page may be made good by others of its group; each group
// then has to stay within its own limit. Only pages with mistakes are printed one by one.
TEST(Reading, DrawnPagesAreReadAlmostWithoutMistakes) {
  // In the order of testkit::kGroupNames. A page's group is the index into both, so a new group
  // needs a limit here.
  constexpr double kMostWrongPercent[] = {0.3, 0.8, 0.8, 5, 3};
  SetHostDataFolder(testkit::SourcePath("data"));
  std::array<ReadingScore, std::size(kMostWrongPercent)> scores;
  for (const ReadingPage& page :
       testkit::DrawReadingPages(std::getenv("DORVANE_LONG") != nullptr)) {
    const testkit::PageReading reading =
        testkit::ReadPage(testkit::ScanOf(page.page.image, page.page.dpi));
    const ReadingScore score = testkit::ScoreReading(page.page.Text(), reading.text);
    if (score.wrong != 0) PrintScore(page.name, score, std::cout);
    scores[static_cast<size_t>(page.group)].Add(score);
  }
  // The data folder is set before the first page, and DorvaneQuit ends what the test has started.
  // The tests below keep to the same frame, so that none goes on with an engine that another has
  // used.
  DorvaneQuit();
  for (size_t i = 0; i < scores.size(); ++i) {
    PrintScore(testkit::kGroupNames[i], scores[i], std::cout, 0);
    EXPECT_LE(scores[i].WrongPercent(), kMostWrongPercent[i]) << testkit::kGroupNames[i];
  }
}

// Leptonica takes radians and, with an area map, mixes neighbouring pixels, so edges turn grey as
// in a scan. Given the picture's own width and height it makes room first, so that the corners
// aren't cut off, and fills the new ones with white. The picture passed in stays as it is and can
// be turned again by another angle.
PixPointer Askew(Pix* picture, int degrees) {
  const auto angle = static_cast<float>(degrees * std::numbers::pi / 180);
  return Checked(pixRotate(picture, angle, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE,
                           pixGetWidth(picture), pixGetHeight(picture)));
}

// As scans in colour that say nothing about their resolution, and with JPEG's noise.
TEST(Reading, DocumentsAreReadAlmostWithoutMistakes) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr testkit::DocumentFile kFile = {
      .name = "scan", .dpi = 200, .stated_dpi = 0, .jpeg_quality = 75};
  for (const testkit::DocumentKind& kind : testkit::AllDocumentKinds()) {
    if (kind.name != "receipt" && kind.name != "statement" && kind.name != "mail") continue;
    const testkit::DrawnDocument drawn = testkit::DrawDocumentPage(kind, kFile);
    // Each angle starts from the drawn picture and not from the one turned before, so blur doesn't
    // add up.
    for (const int degrees : {0, -35, 16}) {
      const testkit::PageReading reading =
          testkit::ReadPicture(MakePageScan(Askew(drawn.picture.get(), degrees)));
      const ReadingScore score = testkit::ScoreInAnyOrder(drawn.text, reading.text);
      const std::string name = kind.name + ", askew by " + std::to_string(degrees);
      PrintScore(name, score, std::cout);
      EXPECT_LE(score.WrongPercent(), 1.5) << name;
      EXPECT_EQ(score.jumps, 0) << name;
    }
  }
  DorvaneQuit();
}

// Columns, tables, notes and pictures. Each page comes as one of several files, or with
// DORVANE_LONG as all of them.
TEST(Reading, PagesAreReadInTheirOrder) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const bool all = std::getenv("DORVANE_LONG") != nullptr;
  size_t number = 0;
  for (const testkit::DocumentKind& kind : testkit::DocumentsInOrder()) {
    // Takes the files in turn: if there were three, page 0 would get file 0 and page 3 file 0
    // again. A kind added to the list therefore shifts the files of those after it.
    const size_t chosen = number++ % std::size(testkit::kOrderFiles);
    for (size_t i = 0; i < std::size(testkit::kOrderFiles); ++i) {
      if (i != chosen && !all) continue;
      const testkit::DocumentFile& file = testkit::kOrderFiles[i];
      testkit::DrawnDocument drawn = testkit::DrawDocumentPage(kind, file);
      const testkit::PageReading reading =
          testkit::ReadPicture(MakePageScan(std::move(drawn.picture)));
      const ReadingScore score = testkit::ScoreInAnyOrder(drawn.text, reading.text);
      // At least 95 percent of the words must be right, and at most 1 percent moved: of 400 words,
      // 380 and 4. Multiplying both sides keeps whole numbers, so nothing is rounded.
      EXPECT_GE(20 * score.words_right, 19 * score.words) << kind.name << ", " << file.name;
      EXPECT_LE(100 * score.words_moved, score.words) << kind.name << ", " << file.name;
    }
  }
  DorvaneQuit();
}

// One language of each code page, or with DORVANE_LONG all of them.
TEST(Reading, EveryLanguageIsRead) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const bool all = std::getenv("DORVANE_LONG") != nullptr;
  std::set<int> code_pages;
  for (const testkit::LanguagePages& language : testkit::AllLanguagePages()) {
    // insert tells whether the code page is new, so the first language listed for a code page is
    // the one that stands for it.
    if (!code_pages.insert(language.code_page).second && !all) continue;
    for (const PageState state : {PageState::kClean, PageState::kWorn}) {
      if (state == PageState::kWorn && !all) continue;
      const testkit::TextPage page = testkit::DrawLanguagePage(language, state);
      const testkit::PageReading reading =
          testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {language.language});
      const ReadingScore score = testkit::ScoreReading(page.Text(), reading.text);
      const std::string name =
          std::string(language.name) + (state == PageState::kWorn ? ", worn" : "");
      PrintScore(name, score, std::cout);
      EXPECT_LE(score.WrongPercent(), language.most_wrong_percent) << name;
    }
  }
  DorvaneQuit();
}

// A host gets the letters of the language's code page.
TEST(Reading, OnlyReadersGetTheCommasOfRomanian) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextPage page = testkit::DrawText("Dimineața în grădină");
  const PageScan scan = testkit::ScanOf(page.image, page.dpi);
  // The two results differ in one letter: ţ with a cedilla for the host, as code page 1250 has it,
  // and ț with a comma below, as it's printed, for readers. Both come from the same scan.
  EXPECT_EQ(testkit::ReadPage(scan, {}, {HostLanguage::kRomanian}).text, "Dimineaţa în grădină\n");
  EXPECT_EQ(testkit::ReadPicture(scan, {HostLanguage::kRomanian}).text, "Dimineața în grădină\n");
  DorvaneQuit();
}

// Turns clockwise: the pixel at (x, y) goes to (height - 1 - y, x). On an image 3 pixels high the
// top left one lands at (2, 0), the new top right corner. Width and height change places, and four
// turns give the image back.
testkit::PageImage QuarterTurned(const testkit::PageImage& image) {
  testkit::PageImage turned(image.height, image.width);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) turned.Set(image.height - 1 - y, x, image.Get(x, y));
  }
  return turned;
}

// Whichever way a page lies in the scanner, it's read, and its letters tell where they are there.
TEST(Reading, PagesMayLieAnyWay) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // A full page, single words in two sizes and a page in another alphabet: a word has far fewer
  // letters to tell the way from than a page.
  std::vector<std::pair<testkit::TextPage, HostLanguage>> pages;
  pages.emplace_back(testkit::DrawReadingPages(false)[0].page, HostLanguage::kEnglish);
  pages.emplace_back(testkit::DrawText("Invoice"), HostLanguage::kEnglish);
  pages.emplace_back(testkit::DrawText("Hamburg", {.points = 24}), HostLanguage::kEnglish);
  for (const testkit::LanguagePages& language : testkit::AllLanguagePages()) {
    if (language.language != HostLanguage::kRussian) continue;
    pages.emplace_back(testkit::DrawLanguagePage(language, PageState::kClean), language.language);
  }
  for (const auto& [page, language] : pages) {
    const testkit::PageReading upright =
        testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi), {language});
    // Begins with the boxes of the upright page and is turned along with the image, so after each
    // quarter it holds where the letters must be found.
    std::vector<HostRect> boxes;
    for (const ReadLetter& letter : upright.letters) boxes.push_back(letter.box);
    testkit::PageImage image = page.image;
    for (int quarters = 1; quarters < 4; ++quarters) {
      SCOPED_TRACE(quarters);
      // Kept from before the turn, since the boxes are turned by the height that the image had
      // then.
      const int32_t height = image.height;
      image = QuarterTurned(image);
      const testkit::PageReading turned =
          testkit::ReadPicture(testkit::ScanOf(image, page.dpi), {language});
      EXPECT_EQ(turned.text, upright.text);
      ASSERT_EQ(turned.letters.size(), boxes.size());
      for (size_t i = 0; i < boxes.size(); ++i) {
        HostRect& box = boxes[i];
        // The right and bottom edges lie just outside a box, so no 1 is taken off as in
        // QuarterTurned. With a height of 100, {10, 20, 30, 40} becomes {60, 10, 80, 30}. The new
        // rectangle is complete before it's assigned, so box may stand on both sides.
        box = {height - box.bottom, box.left, height - box.top, box.right};
        EXPECT_EQ(turned.letters[i].box, box) << upright.letters[i].text;
      }
    }
  }
  DorvaneQuit();
}

// What is taken for text in the pictures of a page may read better upside down.
TEST(Reading, ACaptionTellsHowItsPicturesLie) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string caption = "The bridge seen from the tower in 1920";
  const testkit::PageSetup size = {.width = 320, .height = 400, .margin = 10};
  testkit::TextPage page = testkit::DrawPage(size, {{.runs = {{caption}}}});
  std::vector<testkit::TextBlock> marks;
  // Six marks in two columns, 60 and 170 points from the left, each 50 points further down than
  // the last, from 40 to 290. size() is still that of the list before the new mark joins it.
  for (const char* const mark : {"h", "&", "R", "y", "F", "G"}) {
    marks.push_back({.runs = {{mark, {.points = 16}}},
                     .left = 60.0 + 110 * static_cast<double>(marks.size() % 2),
                     .top = 40 + 50 * static_cast<double>(marks.size())});
  }
  const testkit::PageImage pictures = testkit::DrawPage(size, marks).image;
  // Copies the ink of the marks onto the caption's page turned by half, so the caption stands
  // upright and they stand on their heads. Only black pixels are copied, so nothing of the caption
  // is wiped out.
  for (int y = 0; y < pictures.height; ++y) {
    for (int x = 0; x < pictures.width; ++x) {
      if (pictures.Get(x, y)) page.image.Set(pictures.width - 1 - x, pictures.height - 1 - y);
    }
  }
  const std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, 300)).text;
  // Only the caption is judged. If the page were turned the way the marks ask for, it couldn't
  // come first as printed; what is made of the marks doesn't matter.
  EXPECT_TRUE(text.starts_with(caption)) << text;
  DorvaneQuit();
}

// Figures stand in columns as straight as their lines, and upside down they read nearly as well.
TEST(Reading, FiguresMayLieAnyWay) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const struct {
    const char* font;
    std::string text;
  } cases[] = {{"Lato", "$634.39\n£77.74\n699.16\n€374.37\n558.71\n$862.98\n71.83\n£693.27\n"},
               {"Liberation Mono",
                "12 47 35 90\n24 51 73 68\n45 32 17 54\n73 29 84 15\n"
                "37 42 56 21\n95 74 43 62\n57 23 14 79\n34 75 92 47\n"}};
  for (const auto& [font, text] : cases) {
    // The image is turned at the end of each round, so round 0 reads it upright and round 3 with
    // three quarters behind it. The expected text stays the same throughout.
    testkit::PageImage image =
        testkit::DrawText(text, {.font = testkit::InstalledFont(font), .points = 13}).image;
    for (int quarters = 0; quarters < 4; ++quarters) {
      SCOPED_TRACE(testing::Message() << font << ", " << quarters);
      PixPointer scan = testkit::ToPix(image);
      pixSetResolution(scan.get(), 300, 300);
      EXPECT_EQ(testkit::ReadPicture(MakePageScan(std::move(scan))).text, text);
      image = QuarterTurned(image);
    }
  }
  DorvaneQuit();
}

// One below the other, they stand closer than in their rows.
TEST(Reading, SingleFiguresMayLieAnyWay) {
  SetHostDataFolder(testkit::SourcePath("data"));
  std::string figures, text;
  for (int i = 0; i < 120; ++i) {
    // For i = 3, 9 % 11 % 7 = 2 gives a 4. There is no 0, 1 or 8 among the figures, which look
    // much the same upright and upside down.
    figures += "2345679"[i * i % 11 % 7];
    text += figures.back() + std::string(i % 4 == 3 ? "\n" : "            ");
  }
  testkit::PageImage image = testkit::DrawText(text).image;
  for (int quarters = 0; quarters < 4; ++quarters) {
    SCOPED_TRACE(quarters);
    PixPointer scan = testkit::ToPix(image);
    pixSetResolution(scan.get(), 300, 300);
    std::string read = testkit::ReadPicture(MakePageScan(std::move(scan))).text;
    // Spacing and line ends aren't judged, only the figures and their order: read along the
    // columns, they would come in another one.
    std::erase_if(read, [](char character) { return character == ' ' || character == '\n'; });
    EXPECT_EQ(read, figures);
    image = QuarterTurned(image);
  }
  DorvaneQuit();
}

// Upside down or on their sides, digits and capitals look like others.
TEST(Reading, NumbersAreReadTheWayTheyCame) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // Turned by half, a 9 is a 6, while 0 and 8 stay what they are, so a reading upside down may
  // look as good as the right one. The page already lies as it should, and must be left so.
  for (const std::string text : {"997.98", "44.00", "SN 261518588", "127.56", "JJ7-4473-S"}) {
    const testkit::TextPage page = testkit::DrawText(text, {.points = 30});
    EXPECT_EQ(
        testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi), {HostLanguage::kEnglish}).text,
        text + '\n');
  }
  DorvaneQuit();
}

// Its pixels are twice as high as wide.
TEST(Reading, AFaxMayLieOnItsSide) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "The wheel stopped again.\nNobody knew why.\n";
  const testkit::TextPage page = testkit::DrawText(text, {.points = 14}, 200);
  // Every other row is dropped, which leaves 200 dots per inch across and 100 down. An odd last
  // row is lost, so 2 * y stays inside the page.
  testkit::PageImage fax(page.image.width, page.image.height / 2);
  for (int y = 0; y < fax.height; ++y) {
    std::copy_n(page.image.Row(2 * y), page.image.stride, fax.Row(y));
  }
  // The quarter turn swaps the two resolutions as well: the 100 that ran down the page now run
  // across it.
  PageScan scan = testkit::ScanOf(QuarterTurned(fax), 200);
  scan.x_resolution = 100;
  EXPECT_EQ(testkit::ReadPicture(std::move(scan)).text, text);
  DorvaneQuit();
}

// Rows that stand closer together than columns make these look like the lines of a page on its
// side.
TEST(Reading, ColumnsOfFiguresAreNoLines) {
  SetHostDataFolder(testkit::SourcePath("data"));
  std::string figures;
  // The product is reduced first: row 6 gives 822 % 700 = 122 and so 334. The numbers lie from 212
  // to 911 and have three digits each, so the columns have straight edges.
  for (int row = 0; row < 60; ++row) figures += std::to_string(212 + 137 * row % 700) + '\n';
  std::vector<testkit::TextBlock> columns;
  for (int column = 0; column < 12; ++column) {
    columns.push_back(
        {.runs = {{figures, {.points = 6.5}}}, .left = 40.0 * column, .line_spacing = 1.25});
  }
  const testkit::TextPage page = testkit::DrawPage({.width = 520, .height = 540}, columns);
  const size_t letters = testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).letters.size();
  // Counts letters and doesn't compare them: more than nine tenths as many as were printed must
  // come out.
  EXPECT_GT(10 * letters, 9 * page.chars.size());
  DorvaneQuit();
}

// Read in full, it would take longer than a page of text.
TEST(Reading, DustIsGivenUpSoon) {
  SetHostDataFolder(testkit::SourcePath("data"));
  testkit::PageImage page(2480, 1700);
  std::mt19937 random(1);
  const auto below = [&random](int end) {
    return static_cast<int>(random() % static_cast<unsigned>(end));
  };
  for (int speck = 0; speck < 50'000; ++speck) {
    // Specks are 1 to 6 pixels on a side, as Fill includes the last row and column; taking 6 off
    // the range keeps them on the page.
    const int left = below(page.width - 6), top = below(page.height - 6);
    page.Fill({left, top, left + below(6), top + below(6)});
  }
  // Giving up shows in the number of letters and not in a time, which would depend on the machine:
  // 50,000 specks must yield fewer than 2000.
  EXPECT_LT(testkit::ReadPicture(testkit::ScanOf(page, 300)).letters.size(), 2000u);
  DorvaneQuit();
}

TEST(Reading, APageMayHaveTwoLanguages) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string english = "The wheel stopped, and then began to move again.\n";
  const struct {
    HostLanguage other;
    std::string text;
  } kCases[] = {
      {HostLanguage::kGerman, "Das Rad ächzte, stand still und drehte sich größer denn je.\n"},
      {HostLanguage::kRussian, "Колесо заскрипело, остановилось и снова начало вращаться.\n"},
  };
  // The other language stands between two English lines, so the reader has to change over and back
  // within one page. An ß or a whole line of Russian shows that English hasn't been taken for all
  // of it.
  for (const auto& [other, text] : kCases) {
    const testkit::TextPage page = testkit::DrawText(
        english + text + english, {.font = testkit::InstalledFont("Lato"), .points = 11});
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {},
                                {HostLanguage::kEnglish, other})
                  .text,
              english + text + english);
  }
  DorvaneQuit();
}

// Some of these touch, and are read as one.
TEST(Reading, EveryLetterHasABoxOfItsOwn) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextPage page = testkit::DrawText(
      "The staff will fill the first office.", {.font = testkit::InstalledFont("Liberation Sans")});
  const std::vector<ReadLetter> letters =
      testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).letters;
  // The right edge lies just outside a box, so this lets two neighbours overlap by a single pixel,
  // while one box given to both letters of a touching pair fails. All the text is on one line, so
  // each letter has its neighbour before it.
  for (size_t i = 1; i < letters.size(); ++i) {
    EXPECT_LE(letters[i - 1].box.right, letters[i].box.left + 1) << letters[i].text << i;
  }
  DorvaneQuit();
}

TEST(Reading, ForeignNamesKeepTheirAlphabet) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // Codes such as AB-410 and Т-34 are made of letters that both alphabets have: the first is Latin
  // here, the second Russian.
  const std::pair<HostLanguage, std::string> kCases[] = {
      {HostLanguage::kRussian, "Сервер Linux или Mac OS, почта maria@post.com, при 20 °C.\n"},
      {HostLanguage::kRussian, "Насос AB-410, кабель USB-B и танк Т-34.\n"},
      {HostLanguage::kRussian, "Читать СТРОКА1 и СТРОКА2.\n"},
      {HostLanguage::kGreek, "Το πρόγραμμα Linux Mint, maria@post.com, στους 20 °C.\n"},
      {HostLanguage::kGreek, "Η αντλία AB-410 και το καλώδιο USB-B.\n"},
      {HostLanguage::kGreek, "Το γραφείο του GNOME και το ταμείο της EGNATIA.\n"},
  };
  // Only the text's own language is enabled; the Latin words have to come out without English.
  // Whole lines are compared, so a Latin letter that came out as its Russian or Greek double
  // fails, though it looks the same.
  for (const auto& [language, text] : kCases) {
    for (const char* family : {"Liberation Sans", "Liberation Serif", "Lato"}) {
      const testkit::TextPage page =
          testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11});
      EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {language}).text, text)
          << family;
    }
  }
  DorvaneQuit();
}

// Small Russian letters look like capitals. Beside a word whose first letter may be one, too, those
// of a whole word did. In italics, a small д is as high as its capital.
TEST(Reading, RussianWordsKeepTheirCase) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // The same line comes in two sizes, as small print shows less of a difference in height. БЫЛА is
  // there for the other direction: real capitals must not be made small.
  const struct {
    const char *family, *style;
    double points;
    std::string text;
  } kCases[] = {
      {"Liberation Sans", "Regular", 9,
       "Открыть предварительный просмотр рядом с помощью списка ввода.\n"},
      {"Liberation Sans", "Regular", 11,
       "Открыть предварительный просмотр рядом с помощью списка ввода.\n"},
      {"Liberation Sans", "Regular", 11, "Эта дорога БЫЛА долгой.\n"},
      {"Liberation Sans", "Italic", 11, "Дети ушли, а дом стоит у дороги.\n"},
      {"Liberation Serif", "Italic", 11, "Отсюда до дома далеко.\n"},
  };
  for (const auto& [family, style, points, text] : kCases) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family, style), .points = points});
    EXPECT_EQ(
        testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kRussian}).text,
        text)
        << family << ' ' << style;
  }
  DorvaneQuit();
}

TEST(Reading, SignsOfTradeAreKnown) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "Teflon® pans cost £65.20, €75.10 or ¥12,400. © Acme\n";
  const testkit::TextPage page = testkit::DrawText(text, {.points = 11});
  for (const HostLanguage language : {HostLanguage::kEnglish, HostLanguage::kGreek}) {
    const auto read = [&] {
      return testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {language}).text;
    };
    EXPECT_EQ(read(), text);
    // Switched off, the setting must keep the sign out of the text altogether. It's put back at
    // once, because settings outlast the page: the next language, and tests after this one, expect
    // the sign to be read.
    SetHostSetting("Kernel.Ocr.DVO.RecognizeYen", 0);
    EXPECT_EQ(read().find("¥"), std::string::npos);
    SetHostSetting("Kernel.Ocr.DVO.RecognizeYen", 1);
  }
  DorvaneQuit();
}

// Where г and у touch, they look like a Latin "ry", and old-style zeros like the letter о.
TEST(Reading, RussianHasItsOwnLettersAndNumbers) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // printed and text differ only in the second case, where a Russian о is drawn in place of an
  // old-style zero and the figures are expected back. A tracking below 0 draws letters closer
  // together, so that г and у touch.
  const struct {
    const char* family;
    double tracking;
    std::string printed, text;
  } kCases[] = {
      {"Charis SIL", -0.3, "Мы шли гулять.\n", "Мы шли гулять.\n"},
      {"Liberation Serif", 0, "Дом 8о стоит с 2оо2 года.\n", "Дом 80 стоит с 2002 года.\n"},
      {"Old Standard TT", 0, "Счёт № 44, квартира № 7.\n", "Счёт № 44, квартира № 7.\n"},
  };
  for (const auto& [family, tracking, printed, text] : kCases) {
    const testkit::TextPage page = testkit::DrawText(
        printed, {.font = testkit::InstalledFont(family), .points = 11, .tracking = tracking});
    EXPECT_EQ(
        testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kRussian}).text,
        text);
  }
  DorvaneQuit();
}

// It stands beside the letter, as an apostrophe does.
TEST(Reading, GreekCapitalsKeepTheirAccent) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // The accent before a capital and the quote before 'Αθήνα' look alike, and the line has both:
  // one belongs to its letter, the other must stay a mark of its own.
  const std::string text = "Όχι, είπε. Ύστερα «Έφυγε» ο Ήλιος. Ώρα δύο. Είδε την 'Αθήνα' εκεί.\n";
  for (const char* family : {"Liberation Sans", "Liberation Serif", "DejaVu Sans", "Lato"}) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11});
    EXPECT_EQ(
        testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kGreek}).text,
        text)
        << family;
  }
  DorvaneQuit();
}

// The φ of many fonts is a ring on a high stem, as the one of formulas is.
TEST(Reading, TheGreekPhHasTwoForms) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // Printed with ϕ, U+03D5, and expected with φ, U+03C6: the form of formulas comes out as the
  // ordinary letter of Greek text.
  const testkit::TextPage page = testkit::DrawText(
      "Οι ϕίλοι ϕεύγουν.\n", {.font = testkit::InstalledFont("DejaVu Serif"), .points = 11});
  EXPECT_EQ(
      testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kGreek}).text,
      "Οι φίλοι φεύγουν.\n");
  DorvaneQuit();
}

// Worn, it looks like the 0 and the O that other languages have.
TEST(Reading, GreekSentencesMayBeginWithAnO) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // This begins with the Greek Ο, U+039F. A Latin O would look the same in the message of a
  // failure, but it isn't equal.
  const std::string text = "Ο καλύτερος τρόπος.\n";
  for (const double points : {9, 10, 11, 12}) {
    const testkit::TextPage page =
        Worn(testkit::DrawText(text, {.font = testkit::InstalledFont("Lato"), .points = points}),
             testkit::kOfficeScan, 1);
    EXPECT_EQ(
        testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kGreek}).text,
        text)
        << points;
  }
  DorvaneQuit();
}

// A Greek semicolon is a raised full stop. The second accent of a Vietnamese letter stands beside
// the first, and one letter has the code of a dash.
TEST(Reading, DotsAndAccentsAreToldByTheirPlace) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // The Greek line has a raised dot and a full stop, both after figures, so that neither can be
  // told by what stands before it, only by its height.
  const std::pair<HostLanguage, std::string> kCases[] = {
      {HostLanguage::kGreek, "Βαγόνι 6· πόρτα 2.\n"},
      {HostLanguage::kVietnamese, "Sáng hôm ấy trời mưa. Cần mấy ấm nước?\n"},
  };
  for (const auto& [language, text] : kCases) {
    for (const char* family : {"DejaVu Serif", "Lato"}) {
      const testkit::TextPage page =
          testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 12});
      EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {language}).text, text)
          << family;
    }
  }
  DorvaneQuit();
}

// Each accent is told by its own shape, whatever the font.
TEST(Reading, VietnameseLettersKeepBothAccents) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // Letters such as ố and ỗ, or ể and ề, differ only in their second mark, so one mark mistaken
  // for another gives another word.
  const std::string text = "Có thể cần một số chỗ để trở về hệ thống.\n";
  for (const char* family : {"DejaVu Serif", "DejaVu Sans", "Lato"}) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 10});
    const testkit::PageReading reading =
        testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kVietnamese});
    EXPECT_EQ(reading.text, text) << family;
  }
  DorvaneQuit();
}

TEST(Reading, VietnameseLettersThatTouchKeepTheirDotBelow) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "Bạn có một loại ngoại lệ.\n";
  // Tracking of -0.8 at 9 points pushes the letters into one another, so a dot below has to be
  // given to its letter within a joined shape, as in ạ, ộ and ệ.
  const testkit::TextPage page = testkit::DrawText(
      text, {.font = testkit::InstalledFont("Lato"), .points = 9, .tracking = -0.8});
  EXPECT_EQ(
      testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kVietnamese})
          .text,
      text);
  DorvaneQuit();
}

// The dots of an ä may be as small as specks, also where letters touch.
TEST(Reading, LettersThatTouchKeepTheirWornDots) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "Det är här.\n";
  testkit::TextPage page = testkit::DrawText(text, {.font = testkit::InstalledFont("DejaVu Serif"),
                                                    .points = 10,
                                                    .weight = 0.3,
                                                    .tracking = -0.5});
  // Takes the top off each ä, and with it part of the dots: on a box 40 pixels high, rows 0 to 4
  // become white. The other letters stay whole.
  for (const testkit::TrueChar& character : page.chars) {
    const Rect& box = character.box;
    if (character.code != U'ä') continue;
    page.image.Fill({box.left, box.top, box.right, box.top + box.Height() / 10}, false);
  }
  EXPECT_EQ(
      testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kSwedish}).text,
      text);
  DorvaneQuit();
}

// The engine has no codes for most accented capitals.
TEST(Reading, VietnameseCapitalsKeepTheirCase) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // Two lines are all in capitals, and in one they only begin words, so neither a rule for whole
  // words nor one for first letters would do alone.
  const std::pair<const char*, std::string> kCases[] = {
      {"Lato", "CỘNG HÒA XÃ HỘI CHỦ NGHĨA VIỆT NAM\n"},
      {"Lato", "Ông Bảy ra đồng.\n"},
      {"DejaVu Serif", "KẾT QUẢ HỌC TẬP\n"},
  };
  for (const auto& [family, text] : kCases) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11});
    const testkit::PageReading reading =
        testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kVietnamese});
    EXPECT_EQ(reading.text, text) << family;
  }
  DorvaneQuit();
}

// The engine has no code for the capital, and reads it as the small letter.
TEST(Reading, VietnameseZonesKeepToTheirCharacters) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextPage page =
      testkit::DrawText("MỤC LỤC", {.font = testkit::InstalledFont("Lato")});
  // The same picture is read twice. A zone that allows ụ gets the small letter though a capital is
  // printed, and one that allows Ụ gets the capital. The plain letters are allowed both times, so
  // only this one depends on the set.
  for (const auto& [allowed, text] :
       {std::pair(u"CLMUcluụ ", "MụC LụC\n"), std::pair(u"CLMUcluỤ ", "MỤC LỤC\n")}) {
    HostPage host(testkit::ScanOf(page.image, page.dpi));
    host.EnableLanguage(HostLanguage::kVietnamese);
    host.AddZone(host.Area(), host.AddCharacterSet(allowed));
    CLetterCont letters;
    const uint32_t result = DorvaneRec(host.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0);
    EXPECT_EQ(testkit::TakeReading(result, letters, host).text, text);
  }
  DorvaneQuit();
}

// No lexicon knows all compounds, and in small print the halves of an m look like an r and an n.
TEST(Reading, UnknownWordsKeepTheirM) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "Kommentarnummeret og Harmsimau.\n";
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Liberation Serif"),
                                    .points = 9};
  const testkit::TextPage page =
      Worn(testkit::DrawPage({.width = 512, .height = 560, .margin = 36, .dpi = 200},
                             {{.runs = {{text, style}}}}),
           testkit::kCleanScan, 4);
  EXPECT_EQ(
      testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kDanish}).text,
      text);
  DorvaneQuit();
}

// A middle dot looks like a full stop, and a lost one breaks its word. A comma looks like the quote
// that opens a German quotation, and a zero like a word of many languages.
TEST(Reading, LanguagesKeepTheirSmallThings) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // Some lines set a zero where a word could stand: "O gato tem 0 anos" has both the article and
  // the figure, and in the second Catalan line the zero comes first in its line, with no other
  // figure beside it to help.
  const std::pair<HostLanguage, std::string> kCases[] = {
      {HostLanguage::kCatalan, "El col·legi vol una instal·lació nova. Quina il·lusió!\n"},
      {HostLanguage::kCatalan, "Comanda de l'11/06/2024: 3 llums, 10 cargols i\n0 peces.\n"},
      {HostLanguage::kFrench,
       "Les profils obtenus : trois. Remise : 5 % dès demain ; qui veut ?\n"},
      {HostLanguage::kGerman, "Zwei Lampen zu 48,50 €, sofort lieferbar.\n"},
      {HostLanguage::kPortuguese, "O gato tem 0 anos. O outro come 0 peixes.\n"},
      {HostLanguage::kPortuguese, "«Tem 0 anos.» O gato dorme.\n"},
      {HostLanguage::kPolish, "PODANIE O ZWROT KOSZTÓW\n"},
      {HostLanguage::kCzech, "Vlaky jezdí k jihu, kde zrají hrozny.\n"},
      {HostLanguage::kSpanish, "«¿Qué?», dijo. «¡No cantes! ¡Ya es tarde!»\n"},
      {HostLanguage::kSpanish, "Venga pronto (¡hoy!) a las ¡¡rebajas!!\n"},
      {HostLanguage::kSwedish, "Gamle Jöns hade en båt.\n"},
      {HostLanguage::kEnglish, "0 errors were found in 0 files.\n"},
  };
  for (const auto& [language, text] : kCases) {
    for (const char* family : {"Liberation Sans", "Liberation Serif", "Lato", "Caladea"}) {
      const testkit::TextPage page =
          testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11});
      EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {language}).text, text)
          << family;
    }
  }
  DorvaneQuit();
}

// In some fonts the rings of a percent sign stand apart from its stroke, and look like ordinals.
TEST(Reading, PercentSignsAreNoOrdinals) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "El 7% de la casa, 50% y 12,5% del total; 100% puro.\n";
  const testkit::TextPage page =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Caladea"), .points = 10}, 200);
  EXPECT_EQ(
      testkit::ReadPage(testkit::ScanOf(page.image, page.dpi), {}, {HostLanguage::kSpanish}).text,
      text);
  DorvaneQuit();
}

// Marks that no lexicon helps with.
TEST(Reading, MarksAndNumbersAreReadInEveryFont) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // In the second text the same two marks are feet and inches after a figure, an apostrophe in a
  // word and quotes around a number. The texts have no line end of their own; the reading adds
  // one.
  for (const std::string text :
       {"It was I. The cost: $1,250.00 or 37% of 1/2 & more @ home? E-mail: a.b@c.org!",
        "He is 5' 10\" tall, a 3.5\" disk is not. I'll say it's '10' or \"20\"."}) {
    for (const char* family : {"Liberation Sans", "Liberation Serif", "Lato", "Caladea"}) {
      const testkit::TextPage page =
          testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11});
      EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text, text + '\n')
          << family;
    }
  }
  DorvaneQuit();
}

// As the fields of a form are read.
TEST(Reading, ANumberMayBeAllThereIs) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // No other text on the page gives the size of letters or the height of a line, so a minus or a
  // full stop has only a few figures to be measured by. The last case has lines of one or two
  // characters, some with a sign and some without.
  const struct {
    const char *text, *font;
    double points;
    int dpi;
  } kCases[] = {{"37.50", "Liberation Sans", 8, 300},
                {"81.33", "Liberation Serif", 9, 200},
                {"82.02", "Liberation Mono", 10, 400},
                {"2.80", "DejaVu Sans Mono", 9, 300},
                {"-5", "Roboto", 12, 400},
                {"-6", "Carlito", 14, 300},
                {"-3\n7\n-1\n12\n-1\n0", "Carlito", 13, 400}};
  for (const auto& [text, font, points, dpi] : kCases) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(font), .points = points}, dpi);
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, dpi)).text, std::string(text) + '\n')
        << font;
  }
  DorvaneQuit();
}

// As it's cut out of a page, in a picture far smaller than a sheet.
TEST(Reading, ASingleLineMayHaveLargeLetters) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Liberation Sans"),
                                    .points = 14};
  const testkit::TextPage page =
      testkit::DrawPage({.margin = 2, .dpi = 600}, {{.runs = {{"see help now", style}}}});
  // Drawn at 600 dots per inch and halved, each grey pixel comes from four black or white ones: 14
  // points at 300 dots per inch, smooth as in a scan. The margin of 2 points leaves hardly any
  // white around the line.
  PixPointer line = Checked(pixScaleToGray2(testkit::ToPix(page.image).get()));
  EXPECT_EQ(testkit::ReadPicture(MakePageScan(std::move(line))).text, "see help now\n");
  DorvaneQuit();
}

// In black and white they have every other pixel.
TEST(Reading, GreyLabelsStandBesideBlackText) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr int kDpi = 200;
  const testkit::TextStyle label = {.font = testkit::InstalledFont("DejaVu Sans"), .points = 8},
                           text = {.font = label.font, .points = 14};
  testkit::TextPage ticket =
      testkit::DrawPage({.dpi = kDpi}, {{.runs = {{"Invoice date", label}}},
                                        {.runs = {{"Chidi Okafor, seat 17", text}}, .top = 15}});
  const Rect grey = ticket.Boxes(&testkit::TrueChar::block)[0];
  // Leaves a chequerboard: even rows lose the pixels at left, left + 2 and so on, odd rows those
  // between. About half of the label's ink is gone, while the text below stays black.
  for (int y = grey.top; y <= grey.bottom; ++y) {
    for (int x = grey.left + y % 2; x <= grey.right; x += 2) ticket.image.Fill({x, y, x, y}, false);
  }
  PixPointer scan = testkit::ToPix(ticket.image);
  pixSetResolution(scan.get(), kDpi, kDpi);
  // Label and text have to stay two lines with an empty one between them; a label taken for dirt
  // would be missing here.
  EXPECT_EQ(testkit::ReadPicture(MakePageScan(std::move(scan))).text,
            "Invoice date\n\nChidi Okafor, seat 17\n");
  DorvaneQuit();
}

// Short and long ones, also in the last line.
TEST(Reading, FormsKeepTheirBlanks) {
  SetHostDataFolder(testkit::SourcePath("data"));
  for (const auto& [spaces, dpi] : {std::pair(10, 200), {22, 240}, {22, 400}, {60, 400}}) {
    testkit::TextBlock form;
    form.line_spacing = 1.6;
    for (int line = 0; line < 6; ++line) {
      form.runs.push_back({"Name of the owner: "});
      form.runs.push_back({std::string(static_cast<size_t>(spaces), ' '), {.underline = true}});
      form.runs.push_back({" of this town\n"});
    }
    const testkit::TextPage page =
        testkit::DrawPage({.width = 480, .height = 260, .margin = 40, .dpi = dpi}, {form});
    std::istringstream lines(testkit::ReadPicture(testkit::ScanOf(page.image, dpi)).text);
    int count = 0;
    for (std::string line; std::getline(lines, line);) {
      if (line.empty()) continue;  // between paragraphs
      ++count;
      // How many underscores a blank gives isn't fixed: at least two must follow the first words
      // and one must come before the last ones. The words around it must be complete.
      EXPECT_TRUE(line.starts_with("Name of the owner: __") && line.ends_with("_ of this town"))
          << dpi << ": " << line;
    }
    // Without the count, lines that are lost altogether would pass.
    EXPECT_EQ(count, 6);
  }
  DorvaneQuit();
}

// At the foot of a contract. One zone holds them and the text above.
TEST(Reading, SignaturesSideBySideKeepTheirBlanks) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Liberation Sans"),
                                    .points = 11};
  std::vector<testkit::TextBlock> blocks = {
      {.runs = {{"The parties have read this agreement, and each has been given a copy.", style}}}};
  // Both blocks have the same three lines at the same heights, 240 points apart, so reading
  // straight across would mix them.
  for (const auto& [name, left] :
       {std::pair("M. E. Pike (Landlord)", 0), {"J. Virtanen (Tenant)", 240}}) {
    blocks.push_back({.runs = {{"Signed: ______________________\n" + std::string(name) +
                                    "\nDate: ____ / ____ / 20____",
                                style}},
                      .left = static_cast<double>(left),
                      .top = 34,
                      .line_spacing = 1.5});
  }
  const testkit::TextPage page =
      testkit::DrawPage({.width = 480, .height = 140, .margin = 30, .dpi = 300}, blocks);
  std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, 300)).text;
  text = text.substr(text.find("Signed"));
  std::erase(text, '\n');
  // With the line ends gone, this shortens runs of underscores to one, so the checks hold whatever
  // length was read: "Signed: ____" and the name below it become "Signed: _M. E. Pike". Other
  // doubled letters stay, as the predicate asks for '_'.
  text.erase(std::ranges::unique(text, [](char a, char b) { return a == b && a == '_'; }).begin(),
             text.end());
  EXPECT_TRUE(text.starts_with("Signed: _M. E. Pike (Landlord)Date: _")) << text;
  EXPECT_NE(text.find("Signed: _J. Virtanen (Tenant)Date: _"), std::string::npos) << text;
  DorvaneQuit();
}

// Whether the boxes touch or not. The figures of a table stay apart.
TEST(Reading, LettersInBoxesMakeWords) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr double kBox = 18, kMargin = 20;  // points
  constexpr int kDpi = 300;
  // Prints each character in a frame of its own; across and down are the distances in points from
  // one frame to the next. A space gives an empty frame. The result has neither line ends nor
  // double spaces.
  const auto read = [](const std::vector<std::string>& rows, double across, double down) {
    std::vector<testkit::TextBlock> letters;
    for (size_t row = 0; row < rows.size(); ++row) {
      for (size_t i = 0; i < rows[row].size(); ++i) {
        letters.push_back({.runs = {{std::string(1, rows[row][i])}},
                           .left = across * static_cast<double>(i) + 5,
                           .top = down * static_cast<double>(row) + 3,
                           .width = kBox});
      }
    }
    testkit::TextPage page =
        testkit::DrawPage({.width = 320, .height = 160, .margin = kMargin}, letters);
    // Adds the margin, so a length is the difference of two places: pixel(18) - pixel(0) = 158 -
    // 83 = 75.
    const auto pixel = [](double points) {
      return static_cast<int>((kMargin + points) * kDpi / 72);
    };
    for (size_t row = 0; row < rows.size(); ++row) {
      for (size_t i = 0; i < rows[row].size(); ++i) {
        const int left = pixel(across * static_cast<double>(i)), size = pixel(kBox) - pixel(0);
        const int top = pixel(down * static_cast<double>(row));
        // Draws all four sides at once, three pixels thick: at runs along a side, and side gives
        // the rows and columns near both edges.
        for (int at = 0; at <= size; ++at) {
          for (const int side : {0, 1, 2, size - 2, size - 1, size}) {
            page.image.Set(left + at, top + side, true);
            page.image.Set(left + side, top + at, true);
          }
        }
      }
    }
    std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, kDpi)).text;
    std::erase(text, '\n');
    const auto are_blanks = [](char a, char b) { return a == ' ' && b == ' '; };
    text.erase(std::ranges::unique(text, are_blanks).begin(), text.end());
    return text;
  };
  EXPECT_EQ(read({"WILLIAM   "}, kBox, 0), "WILLIAM");
  EXPECT_EQ(read({"HG4 2AB   "}, kBox + 3, 0), "HG4 2AB");
  // In three rows the frames are the cells of a table, and 4 and 6 must not be joined.
  EXPECT_EQ(read({"46207", "13850", "92746"}, kBox, kBox).find("46"), std::string::npos);
  DorvaneQuit();
}

// They look like a v or an I, which would be read with the words beside them.
TEST(Reading, TicksInBoxesAreNoLetters) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr double kMargin = 20, kLeft = 122;  // points
  constexpr int kDpi = 300, kSide = 38;
  testkit::TextPage page =
      testkit::DrawPage({.width = 220, .height = 80, .margin = kMargin},
                        {{.runs = {{"Are you a student? Yes"}}},
                         {.runs = {{"No"}}, .left = kLeft + 14},
                         {.runs = {{"Please sign below and send it to us."}}, .top = 20}});
  // The foot of the first capital is the line that the letters stand on; the frame reaches 2
  // pixels below it.
  const int bottom = page.chars.front().box.bottom;
  const int left = static_cast<int>((kMargin + kLeft) * kDpi / 72), top = bottom - kSide + 3;
  for (const int at : {0, kSide - 2}) {
    page.image.Fill({left + at, top, left + at + 1, top + kSide - 1});
    page.image.Fill({left, top + at, left + kSide - 1, top + at + 1});
  }
  for (int i = 0; i <= 17; ++i) {  // down, and up again
    // Six steps go down from 20 to 25, then the tick climbs from 26 to 10 at 3 rows for 2 columns.
    // Each step is a dot of 4 by 4 pixels, so the strokes have no gaps and stay inside the frame.
    const int x = left + 8 + i, y = top + (i < 6 ? 20 + i : 26 - (i - 6) * 3 / 2);
    page.image.Fill({x, y, x + 3, y + 3});
  }
  const std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, kDpi)).text;
  EXPECT_NE(text.find("x No\n"), text.npos) << text;
  DorvaneQuit();
}

// Their 1 is as low as an x, their 0 is an o, and others reach below the line.
TEST(Reading, OldStyleFiguresMakeNumbers) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text =
      "It was sold for 1,115.20 in 1836, and\nagain on 1/2/1953 for 11.00 to\n117 people.\n";
  for (const auto& [family, style] :
       {std::pair("CMU Serif", "Roman"), {"CMU Concrete", "Italic"}}) {
    const testkit::TextPage page = testkit::DrawText(
        text, {.font = testkit::InstalledFont(family, style), .points = 11, .old_style = true});
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text, text)
        << family << " " << style;
  }
  DorvaneQuit();
}

// A long dash is thinner for its length than any other character.
TEST(Reading, DashesDoNotGetLost) {
  SetHostDataFolder(testkit::SourcePath("data"));
  for (const int dpi : {200, 300, 600}) {
    // Long dashes are printed and hyphens expected, the form that PlainMark gives for them. The
    // spaces on both sides must stay, too.
    const testkit::TextPage page =
        testkit::DrawText("The first gate broke — nobody knew why — and fell.", {}, dpi);
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, dpi)).text,
              "The first gate broke - nobody knew why - and fell.\n");
  }
  DorvaneQuit();
}

// So is an upright bar, though it may pass for an I.
TEST(Reading, BarsDoNotGetLost) {
  SetHostDataFolder(testkit::SourcePath("data"));
  for (const double points : {9, 11, 14}) {
    const testkit::TextPage page =
        testkit::DrawText("Tea | Coffee | Milk and sugar", {.points = points});
    std::string text = testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text;
    std::ranges::replace(text, 'I', '|');
    EXPECT_EQ(text, "Tea | Coffee | Milk and sugar\n") << points;
  }
  DorvaneQuit();
}

TEST(Reading, DotsBetweenFieldsAreNoFullStops) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "TURNER · MILL LANE · LEEDS\nHome · About us · Shop · Contact\n";
  for (const char* family : {"Liberation Sans", "DejaVu Sans Mono", "Caladea"}) {
    const testkit::TextPage page =
        testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 9});
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text, text) << family;
  }
  DorvaneQuit();
}

// Such as the number of page 1. Without serifs an I, an l and a bar look the same.
TEST(Reading, AStrokeMayBeALine) {
  SetHostDataFolder(testkit::SourcePath("data"));
  for (const char* family : {"Liberation Sans", "Liberation Serif", "DejaVu Sans"}) {
    for (const char* stroke : {"I", "l", "1", "|"}) {
      const testkit::TextPage page =
          testkit::DrawText(stroke, {.font = testkit::InstalledFont(family), .points = 11});
      const std::string text = testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text;
      // Which of the four was printed can't be told from the picture in every font, so each passes
      // for each. What fails is an empty page, another character or a second one.
      EXPECT_TRUE(text == "I\n" || text == "l\n" || text == "1\n" || text == "|\n")
          << family << ", " << stroke << ": " << text;
    }
  }
  DorvaneQuit();
}

// Marks alone are too low for a line, and dirt would look like them.
TEST(Reading, MarksMayBeALine) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string above = "The first gate broke in the night,\nand nobody knew why it fell.\n",
                    below = "In the morning the water was gone.\nOnly mud was left of the road.\n";
  for (const char* family : {"Liberation Serif", "Liberation Sans"}) {
    for (const double points : {11, 12}) {
      // The marks stand once between the lines and once at the very end, where no text below shows
      // that they're a line.
      for (const std::string marks : {"...\n", ". . .\n", "–\n"}) {
        const testkit::TextPage page =
            testkit::DrawText(above + marks + below + marks,
                              {.font = testkit::InstalledFont(family), .points = points});
        std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).text;
        // Empty lines between paragraphs aren't judged. After each removal the search starts anew,
        // so three line ends in a row shrink to one as well.
        for (size_t i; (i = text.find("\n\n")) != std::string::npos;) text.erase(i, 1);
        const std::string read = marks == "–\n" ? "-\n" : marks;
        EXPECT_EQ(text, above + read + below + read) << family << ' ' << points;
      }
    }
  }
  DorvaneQuit();
}

// Each dash stands alone in its column, far from other text.
TEST(Reading, TablesKeepTheirDashes) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::vector<std::string> names = {"Item", "Loans",   "Stock", "Heating",
                                          "Cash", "Postage", "Wages", "Seeds"};
  const std::vector<std::vector<std::string>> columns = {
      {"2023", "-", "272.79", "-", "11.10", "-", "-", "-"},
      {"2024", "1", "-", "-", "7.00", "-", "-", "593.24"}};
  for (const char* family : {"Liberation Sans", "Carlito"}) {
    const testkit::TextStyle style = {.font = testkit::InstalledFont(family), .points = 11};
    std::vector<testkit::TextBlock> cells;
    std::string text;
    for (size_t row = 0; row < names.size(); ++row) {
      const double top = 24.0 * static_cast<double>(row);
      cells.push_back({.runs = {{names[row], style}}, .top = top, .width = 90});
      text += names[row];
      for (size_t i = 0; i < columns.size(); ++i) {
        // Right-aligned, so that a dash stands under the last figure of its column, with most of
        // the cell empty before it.
        cells.push_back({.runs = {{columns[i][row], style}},
                         .left = 170.0 * static_cast<double>(i + 1),
                         .top = top,
                         .width = 80,
                         .alignment = testkit::Alignment::kRight});
        text += ' ' + columns[i][row];
      }
      text += '\n';
    }
    const testkit::TextPage page = testkit::DrawPage(testkit::kA4, cells);
    std::string read = testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).text;
    for (size_t i; (i = read.find("  ")) != std::string::npos;) read.erase(i, 1);
    EXPECT_EQ(read, text) << family;
  }
  DorvaneQuit();
}

TEST(Reading, SmallStarsAndBulletsMayBeALine) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string above = "The first gate broke in the night,\nand nobody knew why it fell.\n",
                    below = "In the morning the water was gone.\nOnly mud was left of the road.\n";
  // A bullet comes out as it's printed, since PlainMark has no other form for it. Here the marks
  // stand between lines only, not at the end of the page.
  const std::pair<const char*, std::string> cases[] = {{"Caladea", "*\n"},
                                                       {"Caladea", "***\n"},
                                                       {"Caladea", "•\n"},
                                                       {"Liberation Serif", "* * *\n"},
                                                       {"Liberation Sans", "•\n"}};
  for (const auto& [family, marks] : cases) {
    const testkit::TextPage page = testkit::DrawText(
        above + marks + below, {.font = testkit::InstalledFont(family), .points = 9});
    std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).text;
    for (size_t i; (i = text.find("\n\n")) != std::string::npos;) text.erase(i, 1);
    EXPECT_EQ(text, above + marks + below);
  }
  DorvaneQuit();
}

// The dots stand so far from their letters that zoning parts them.
TEST(Reading, LargeLettersKeepTheirDots) {
  SetHostDataFolder(testkit::SourcePath("data"));
  for (const double points : {48, 68}) {
    const testkit::TextStyle large = {.font = testkit::InstalledFont("Liberation Sans"),
                                      .points = points};
    const testkit::TextPage page = testkit::DrawPage({}, {{.runs = {{"via univers in", large}}}});
    EXPECT_EQ(testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).text, "via univers in\n")
        << points;
  }
  DorvaneQuit();
}

// A zone that lies askew, and the lines of an open book. Letters are found where they are printed.
TEST(Reading, LinesNeedNotRunLevel) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::ReadingPage straight = testkit::DrawReadingPages(false).front();
  // Skewed, curved, and both at once, from the same straight page and with the same seed.
  for (const testkit::Wear& wear : {testkit::Wear{.skew = 3}, testkit::Wear{.curve = 60},
                                    testkit::Wear{.skew = 1, .curve = 110}}) {
    SCOPED_TRACE(wear.curve);
    const testkit::TextPage page = testkit::Worn(straight.page, wear, 1);
    const testkit::PageReading reading = testkit::ReadPage(testkit::ScanOf(page.image, page.dpi));
    EXPECT_LE(testkit::ScoreReading(page.Text(), reading.text).WrongPercent(), 0.5);
    // The middle of the letter's box must lie in the box of some printed character, not
    // necessarily its own; which letters were read has been scored above. page.chars are those of
    // the worn page, not of the straight one.
    const auto stands_in_place = [&page](const ReadLetter& letter) {
      const int x = (letter.box.left + letter.box.right) / 2;
      const int y = (letter.box.top + letter.box.bottom) / 2;
      return std::ranges::any_of(page.chars, [x, y](const testkit::TrueChar& truth) {
        return truth.box.left <= x && x <= truth.box.right && truth.box.top <= y &&
               y <= truth.box.bottom;
      });
    };
    const auto in_place = std::ranges::count_if(reading.letters, stands_in_place);
    EXPECT_GE(in_place * 100, std::ssize(reading.letters) * 98);
  }
  DorvaneQuit();
}

// What is thin beside the headline is no dirt. The line is also read upside down, as too few of its
// letters show which way up they stand.
TEST(Reading, SmallPrintStaysWholeBesideLargeType) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextStyle small = {.font = testkit::InstalledFont("Lato"), .points = 8},
                           large = {.font = testkit::InstalledFont("Lato", "Bold"), .points = 20};
  const auto without_spaces = [](std::string text) {
    std::erase(text, ' ');
    return text;
  };
  // Full stops and commas of 8 points are tiny beside letters of 20 points in the same line, and
  // must all be there.
  for (const std::string text : {"3.5 kilos. Limit: six.", "1 , 2 , 3 only"}) {
    const testkit::TextPage page =
        testkit::DrawPage({}, {{.runs = {{text + "  ", small}, {"Sale", large}}}});
    EXPECT_EQ(without_spaces(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text),
              without_spaces(text + "Sale\n"));
  }
  DorvaneQuit();
}

TEST(Reading, LargeFiguresStandBesideSmallType) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextStyle small = {.font = testkit::InstalledFont("Lato"), .points = 11},
                           large = {.font = testkit::InstalledFont("Lato", "Bold"), .points = 48};
  // Large runs stand at the start of a line and at the end of one, so the small type has to share
  // their line on either side. The joined runs are the expected text.
  const std::vector<testkit::TextRun> runs = {
      {"24", large},        {" hours a day\n", small},
      {"A4", large},        {" paper and card\nDue before 3 June ", small},
      {"£976.20\n", large}, {"Open daily from nine to six.\n", small},
  };
  std::string text;
  for (const testkit::TextRun& run : runs) text += run.text;
  const testkit::TextPage drawn = testkit::DrawPage({}, {{.runs = runs}});
  std::string read = testkit::ReadPicture(testkit::ScanOf(drawn.image, drawn.dpi)).text;
  // An empty line may stand between lines of different sizes; a run of line ends is shortened to
  // one.
  const auto empty_lines =
      std::ranges::unique(read, [](char last, char next) { return last == '\n' && next == '\n'; });
  read.erase(empty_lines.begin(), empty_lines.end());
  EXPECT_EQ(read, text);
  DorvaneQuit();
}

// The figure comes first, whose middle is below that of the first small line.
TEST(Reading, SmallLinesStandBesideALargeFigure) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextStyle large = {.font = testkit::InstalledFont("Lato", "Bold"), .points = 54};
  const testkit::TextPage page =
      testkit::DrawPage({.width = 400, .height = 100},
                        {{.runs = {{"14", large}}},
                         {.runs = {{"Tuesday\nrain towards evening\n"}}, .left = 76, .top = 22}});
  std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).text;
  // Line ends count as spaces, so 14 may stand in a line of its own, but an empty line would leave
  // two spaces and fail.
  std::ranges::replace(text, '\n', ' ');
  EXPECT_EQ(text, "14 Tuesday rain towards evening ");
  DorvaneQuit();
}

TEST(Reading, ABraceMayEndAListing) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextStyle small = {.font = testkit::InstalledFont("Caladea"), .points = 9};
  // The listing is smaller than the text above and stands apart from it. Only its last line is
  // judged, a single brace that must come out in a line of its own at the very end.
  const testkit::TextPage page = testkit::DrawPage(
      {.width = 400, .height = 150},
      {{.runs = {{"The clients are listed in a file:\n"}}},
       {.runs = {{"group {\n  next-server 192.168.1.3;\n}\n", small}}, .top = 60}});
  EXPECT_TRUE(testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).text.ends_with("\n}\n"));
  DorvaneQuit();
}

TEST(Reading, FoldsBesideTheTextAreNone) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "The first gate broke in the night,\nand nobody knew why it fell.\n";
  testkit::TextPage page =
      testkit::DrawPage({.width = 400, .height = 100}, {{.runs = {{text}}, .left = 100}});
  // A stroke 4 pixels wide and 33 high in the empty strip to the left of the text. It must not
  // come out as a bar or an I.
  page.image.Fill({150, 260, 153, 292});
  EXPECT_EQ(testkit::ReadPicture(testkit::ScanOf(page.image, page.dpi)).text, text);
  DorvaneQuit();
}

TEST(Reading, CaptionsBesideEachOtherAreReadOneByOne) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const char* const kText =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across with their shoes in their hands. Nobody paid.";
  const testkit::TextStyle kSmall = {.points = 8.5};
  testkit::TextPage page = testkit::DrawPage(
      {.width = 440, .height = 500, .margin = 20},
      {{.runs = {{kText}}},
       {.runs = {{"The ferry at low water, as the keeper of the mill saw it on the last day of "
                  "August, before the rain came",
                  kSmall}},
        .top = 206,
        .width = 190},
       {.runs = {{"Visitors on their way across the mud, with their shoes in their hands, on the "
                  "first Sunday in September",
                  kSmall}},
        .left = 205,
        .top = 206,
        .width = 190},
       {.runs = {{kText}}, .top = 270}});
  std::mt19937 random(1);
  // Two pictures of random dots, about a third of them black, fill the space between the text and
  // the captions. Their left edges at 84 and 938 pixels are those of the captions, 20 and 225
  // points, and they end at 920 pixels, just above the captions' 942.
  for (const int left : {84, 938}) {
    for (int y = 320; y < 920; ++y) {
      for (int x = left; x < left + 790; ++x) page.image.Set(x, y, random() % 3 == 0);
    }
  }
  const std::string text = testkit::ReadPicture(testkit::ScanOf(page.image, 300)).text;
  // The last words of the left caption must come before the first of the right one. Read across
  // the gap of 15 points, the second caption would begin after the first line of the other.
  EXPECT_LT(text.find("rain came"), text.find("Visitors on")) << text;
  DorvaneQuit();
}

TEST(Reading, FractionsAreNoPercentSigns) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // ½ and ¾ must come out as single characters, also right behind a figure: 10½ is neither 101/2
  // nor 10%.
  const std::string text = "Take ½ cup of oats, 10½ pounds of plums and ¾ of the milk.\n";
  for (const char* font : {"Liberation Sans", "DejaVu Serif", "Caladea", "Lato"}) {
    const testkit::TextPage page = testkit::DrawText(text, {.font = testkit::InstalledFont(font)});
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text, text) << font;
  }
  DorvaneQuit();
}

// No lexicon knows them, and none may turn them into the words that it knows.
TEST(Reading, BracketsNumbersSignsAndCodesAreReadAsPrinted) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // Figures stand next to letters in 30KG, 5GB, B10 and H2O, and brackets next to letters in
  // word(s) and [r]easonable, so that a known word is often close to what is printed.
  const std::string text =
      "Add 30KG to the word(s) in f(x) on the 11th in room 0.\n"
      "Sort by <name> | <size> when a + b > 12 and b < 5.\n"
      "It is [r]easonable: 0 errors in 5GB of B10, H2O, 10km.\n"
      "Write to us (jill@dover.example) or to him.\n";
  for (const char* font : {"Liberation Sans", "Liberation Serif", "DejaVu Serif"}) {
    const testkit::TextPage page = testkit::DrawText(text, {.font = testkit::InstalledFont(font)});
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text, text) << font;
  }
  DorvaneQuit();
}

// The page around a field may show that its 1 looks like an I, and a row of dots is no text there.
TEST(Reading, AZoneHasOnlyCharactersThatItAllows) {
  constexpr char kText[] =
      "In Illinois Irene said: I will sell it if I can. Is it sold? I sold oil in Iowa.\n"
      "I think I am ill, and I will call Olga or Otto. On 11 May 2011 I paid 1 or 10 dollars.\n";
  // No field is made of digits alone: letters that look like some, marks or a row of dots are
  // mixed in. SOLD has no digit at all, so at least one of its letters must be read as the digit
  // it resembles for the first check to hold.
  constexpr const char* kFields[] = {"47 I 20 O I5", "SOLD", "BOIL 1O0", "12 .............. 70",
                                     "\"12\" 3'4 5;6"};
  SetHostDataFolder(testkit::SourcePath("data"));
  for (const char* font : {"Liberation Sans", "Liberation Serif"}) {
    for (const char* field : kFields) {
      const testkit::TextPage drawn =
          testkit::DrawText(std::string(kText) + field, {.font = testkit::InstalledFont(font)});
      HostPage page(testkit::ScanOf(drawn.image, drawn.dpi));
      page.EnableLanguage(HostLanguage::kEnglish);
      // The field is the last line. The zones meet 4 pixels above it, so it lies wholly in the
      // second one, which has the set of digits.
      const Rect line = drawn.Boxes(&testkit::TrueChar::line).back();
      const int32_t top = line.top - 4, right = drawn.image.width, bottom = drawn.image.height;
      page.AddZone(HostRect{0, 0, right, top});
      page.AddZone(HostRect{0, top, right, bottom}, page.AddCharacterSet(u"0123456789"));
      CLetterCont letters;
      ASSERT_EQ(DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0), 0u);
      const std::string text = TextOf(letters);
      const std::string read = text.substr(text.find('\n', text.find("dollars")) + 1);
      EXPECT_NE(read.find_first_of("0123456789"), read.npos) << field;
      // The three bytes are U+FFFD in UTF-8, the mark of what stayed unread; a letter or a
      // punctuation mark in the field fails.
      EXPECT_EQ(read.find_first_not_of("0123456789 \n\xEF\xBF\xBD"), read.npos) << read;
    }
  }
  DorvaneQuit();
}

// With "~" for what stays unread.
std::string ReadWithCharacters(const testkit::TextPage& drawn, const char16_t* allowed,
                               HostLanguage language = HostLanguage::kEnglish) {
  HostPage page(testkit::ScanOf(drawn.image, drawn.dpi));
  page.EnableLanguage(language);
  page.AddZone(page.Area(), page.AddCharacterSet(allowed));
  CLetterCont letters;
  EXPECT_EQ(DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0), 0u);
  std::string text = TextOf(letters);
  constexpr std::string_view kUnread = "\xEF\xBF\xBD";
  // One "~" takes the place of three bytes, so that an unread character counts as one in the
  // expected strings. The loop comes to an end, since "~" has none of those bytes.
  for (size_t at; (at = text.find(kUnread)) != text.npos;) text.replace(at, kUnread.size(), "~");
  return text;
}

// Marks that it refuses stay unread, and change nothing beside them.
TEST(Reading, AFilterLeavesTheCharactersThatItAllowsAsTheyArePrinted) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr char kAmounts[] = "1,250.75 2,059.02\n3/10 (48) 15%\n", kCode[] = "KIVNZNYCJM\n";
  // A refused mark is to leave one "~" in its place: 1,250.75 becomes 1~250~75 with digits alone,
  // and 1~250.75 when the full stop is allowed. Spaces and line ends stay, although none of the
  // sets has them. The code is allowed as a whole and must come back unchanged, though it's no
  // word.
  const struct {
    const char* printed;
    const char16_t* allowed;
    const char* read;
  } kCases[] = {
      {kAmounts, u"0123456789", "1~250~75 2~059~02\n3~10 ~48~ 15~\n"},
      {kAmounts, u"0123456789.", "1~250.75 2~059.02\n3~10 ~48~ 15~\n"},
      {kCode, u"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789", kCode},
      {"She said \"yes\" and isn't ac-\nting\n", u"Sacdeginstyh'",
       "She said ~yes~ and isn't ac~\nting\n"},
  };
  for (const char* font : {"Liberation Sans", "Liberation Serif", "Lato", "Carlito"}) {
    for (const auto& [printed, allowed, read] : kCases) {
      const testkit::TextPage drawn =
          testkit::DrawText(printed, {.font = testkit::InstalledFont(font)});
      EXPECT_EQ(ReadWithCharacters(drawn, allowed), read) << font;
    }
  }
  DorvaneQuit();
}

// Here another is printed over it.
TEST(Reading, TheMarkOfAnUnreadableWordCoversIt) {
  SetHostDataFolder(testkit::SourcePath("data"));
  testkit::TextPage drawn = testkit::DrawText("Nobody reads Total here");
  // Both lines begin with the same words in the same type, so the third word starts at the same
  // place in both images.
  const testkit::TextPage over = testkit::DrawText("Nobody reads ##### here");
  const Rect word = drawn.Boxes(&testkit::TrueChar::word)[2];
  // Copies ink only within the box of Total; what ##### has beyond it is left out, so that the box
  // stays the true size of the word.
  for (int y = word.top; y <= word.bottom; ++y) {
    for (int x = word.left; x <= word.right; ++x) {
      if (over.image.Get(x, y)) drawn.image.Set(x, y);
    }
  }
  HostPage page(testkit::ScanOf(drawn.image, drawn.dpi));
  page.EnableLanguage(HostLanguage::kEnglish);
  page.AddZone(page.Area());
  CLetterCont letters;
  ASSERT_EQ(DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0), 0u);
  // One mark for the whole word, not one for each letter. This has to hold before the loop below,
  // which relies on finding such a mark to come to an end.
  ASSERT_EQ(TextOf(letters), "Nobody reads \uFFFD here\n");
  int32_t count = 0;
  const LETTER* letter = letters.GetText(&count);
  while (letter->code != 0xFFFD) ++letter;
  EXPECT_NEAR(letter->x, word.left, 3);
  EXPECT_NEAR(letter->width, word.Width(), 6);
  DorvaneQuit();
}

TEST(Reading, ARuleToWriteOnHasUnderscoresOnlyWhereTheZoneAllowsThem) {
  SetHostDataFolder(testkit::SourcePath("data"));
  testkit::TextPage drawn =
      testkit::DrawPage({.width = 400, .height = 300, .margin = 30},
                        {{.runs = {{"4821\n1998      2004\n77350\n"}}, .line_spacing = 2}});
  // Draws a rule 3 pixels thick and 389 long behind each line, 12 pixels from its last figure and
  // just below its foot.
  for (const Rect& line : drawn.Boxes(&testkit::TrueChar::line)) {
    drawn.image.Fill({line.right + 12, line.bottom + 1, line.right + 400, line.bottom + 3});
  }
  // Where underscores aren't allowed the rule leaves nothing at all, not even the "~" of an unread
  // character, while the wide gap in the second line stays as spaces.
  EXPECT_EQ(ReadWithCharacters(drawn, u"0123456789"), "4821\n1998   2004\n77350\n");
  EXPECT_TRUE(ReadWithCharacters(drawn, u"0123456789_").starts_with("4821 ____"));
  DorvaneQuit();
}

TEST(Reading, AHyphenThatTheHostHasAcceptedStandsThoughTheZoneRefusesIt) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextPage page = testkit::DrawText("We are here and re-\nading\n");
  EXPECT_EQ(ReadWithCharacters(page, u"Wadeghinr"), "We are here and re~\nading\n");
  // It isn't handed to ReadWithCharacters: being alive is enough for it to be asked, so the
  // reading without a host has to come before it.
  testkit::WordHost host({}, true);
  // Answers with the word itself, taken out of the brackets around the question: "[here]" gives
  // "here". So it accepts whatever it's shown.
  host.reads = [&host] {  // what it was shown
    return host.questions.back().substr(1, host.questions.back().size() - 2);
  };
  EXPECT_EQ(ReadWithCharacters(page, u"Wadeghinr"), "We are here and re-\nading\n");
  DorvaneQuit();
}

TEST(Reading, LettersThatTheHostTakesOutLeaveNoGap) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextPage page = testkit::DrawText("We see some stars here\n");
  EXPECT_EQ(ReadWithCharacters(page, u"Waehmorst"), "We see some stars here\n");
  testkit::WordHost host({}, true);
  // Only "some" gets another word for an answer; an empty answer leaves the others as they were
  // read. The m and the e are gone from the result, with neither a "~" nor a second space in their
  // place.
  host.reads = [&host] { return host.questions.back() == "[some]" ? "so" : ""; };
  EXPECT_EQ(ReadWithCharacters(page, u"Waehmorst"), "We see so stars here\n");
  DorvaneQuit();
}

TEST(Reading, CodesInRussianTextAreLatinWhereTheZoneAllowsNoOtherLetters) {
  SetHostDataFolder(testkit::SourcePath("data"));
  // H, E, B, O and T look the same in both alphabets, so the picture can't tell which is meant.
  const testkit::TextPage page = testkit::DrawText("HE 12\nBOT\n");
  const auto read = [&page](const char16_t* allowed) {
    return ReadWithCharacters(page, allowed, HostLanguage::kRussian);
  };
  // The two sets look alike, but the first has Latin letters and the second Russian ones. The
  // results follow the set, though Russian is the language both times.
  EXPECT_EQ(read(u"BEHOT12"), "HE 12\nBOT\n");
  EXPECT_EQ(read(u"ВЕНОТ12"), "НЕ 12\nВОТ\n");
  DorvaneQuit();
}

// Others are allowed below. Above, an O is no zero, and no letter is like those that had to become
// another one.
TEST(Reading, EachZoneIsJudgedByItsOwnCharacters) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const struct {
    std::string text, field;
    const char16_t* allowed;
    const char* read;
  } kCases[] = {
      {"He sold oil in ILLINOIS, O best of all. On 11 May 2011 I paid 10.\n", "12 20 47",
       u"0123456789", "12 20 47\n"},
      {"I tell you: Ill winds blow 100 or 101 ills.\n", "Yes / No", u"/X", "/ \xEF\xBF\xBD\n"},
  };
  for (const auto& [text, field, allowed, read] : kCases) {
    const testkit::TextPage drawn =
        testkit::DrawText(text + field, {.font = testkit::InstalledFont("Liberation Mono")}, 200);
    HostPage page(testkit::ScanOf(drawn.image, drawn.dpi));
    page.EnableLanguage(HostLanguage::kEnglish);
    const int32_t top = drawn.Boxes(&testkit::TrueChar::line).back().top - 4;
    page.AddZone(HostRect{0, 0, drawn.image.width, top});
    page.AddZone(HostRect{0, top, drawn.image.width, drawn.image.height},
                 page.AddCharacterSet(allowed));
    CLetterCont letters;
    const uint32_t result = DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0);
    EXPECT_EQ(testkit::TakeReading(result, letters, page).text, text + read);
  }
  DorvaneQuit();
}

// The field for a code was filled in with small letters, which it reads as capitals.
TEST(Reading, AZoneOfCapitalsTeachesOthersNone) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text = "you owe us some\n";
  for (const char* font : {"Liberation Mono", "Liberation Serif"}) {
    const testkit::TextPage drawn =
        testkit::DrawText("so 100\n" + text, {.font = testkit::InstalledFont(font)}, 200);
    HostPage page(testkit::ScanOf(drawn.image, drawn.dpi));
    page.EnableLanguage(HostLanguage::kEnglish);
    const int32_t top = drawn.Boxes(&testkit::TrueChar::line).back().top - 4;
    // This zone has no small letters, so "so" comes out as SO. The zone below has the same s and o
    // in the same type; if it took over how they were read here, capitals would turn up in its
    // words.
    page.AddZone(HostRect{0, 0, drawn.image.width, top},
                 page.AddCharacterSet(u"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789"));
    page.AddZone(HostRect{0, top, drawn.image.width, drawn.image.height});
    CLetterCont letters;
    const uint32_t result = DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0);
    EXPECT_EQ(testkit::TakeReading(result, letters, page).text, "SO 100\n" + text) << font;
  }
  DorvaneQuit();
}

// Worn ones take over the letters of others, but no l that is an I.
TEST(Reading, ReturningWordsAreReadAlike) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::string text =
      "Call getItem or isInteger, readIndex and getItem, then\n"
      "setInput, isInteger, getItem and readIndex as the old\n"
      "getItem did: isInteger, getItem, setInput, readIndex.\n";
  const testkit::TextPage drawn =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Lato")}, 200);
  // Each seed wears the same drawing in another way, so other letters are damaged. The names in
  // the text return: getItem comes five times, isInteger and readIndex three times and setInput
  // twice.
  for (const uint64_t seed : {2, 3, 4}) {
    const testkit::TextPage page = Worn(drawn, testkit::kOfficeScan, seed);
    EXPECT_EQ(testkit::ReadPage(testkit::ScanOf(page.image, page.dpi)).text, text) << seed;
  }
  DorvaneQuit();
}

// What an apostrophe is printed like is then the best that a letter of it can be read as.
TEST(Reading, ZonesOfLettersAloneKeepTheirWords) {
  std::u16string letters_alone;
  // Gives aA, bB and so on to zZ, 52 letters and no mark. The cast is needed because the sum is an
  // int, which braces won't narrow.
  for (char16_t small = 'a'; small <= 'z'; ++small) {
    letters_alone += {small, static_cast<char16_t>(small - 'a' + 'A')};
  }
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextPage drawn = testkit::DrawText("It's the dog's toy, and that isn't ours.",
                                                    {.font = testkit::InstalledFont("Lato")});
  HostPage page(testkit::ScanOf(drawn.image, drawn.dpi));
  page.EnableLanguage(HostLanguage::kEnglish);
  page.AddZone(page.Area(), page.AddCharacterSet(letters_alone));
  CLetterCont letters;
  ASSERT_EQ(DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0), 0u);
  const std::string text = TextOf(letters);
  // Only words without an apostrophe are asked for: what It's, dog's and isn't become is left
  // open, but the words around them must stay whole.
  for (const char* word : {"the", "toy", "and", "that", "ours"})
    EXPECT_NE(text.find(word), text.npos) << text;
  DorvaneQuit();
}

}  // namespace
}  // namespace dorvane
