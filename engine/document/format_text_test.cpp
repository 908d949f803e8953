/*
 * Tests the format text by writing what a document has learnt, reading it back and comparing.
 * Learn() fills the lists with a small known document, Write() collects the text, and Read()
 * starts afresh and feeds a text to FaStateRead. The text travels through two globals, because
 * sinks and sources are plain function pointers. Other tests cut or change the text, give the line
 * reader odd input, or check the choice of paper. After each test the fixture starts a new page
 * and expects that no format record is left in the pools.
 */
#include "engine/document/format_text.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <random>
#include <string>

#include "engine/document/document_lifetime.h"
#include "engine/document/format_text_reader.h"
#include "engine/document/page_document.h"
#include "engine/document/page_geometry.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/table_description.h"
#include "engine/document/table_relations.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

std::string g_text;
size_t g_place = 0;

// The cast keeps bytes above 127 positive. As negative numbers they would end the text early.
int32_t NextByte() {
  return g_place < g_text.size() ? static_cast<uint8_t>(g_text[g_place++]) : -1;
}

class FormatText : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    StatusInit();
    PageDocumentNewPage();
  }
  void TearDown() override {
    // Has to come before the count, as the records that a test has learnt are still alive until
    // then.
    PageDocumentNewPage();
    EXPECT_EQ(PoolsLiveCount(kFormatAnalysisLifetime), 0);
    StatusInit();
  }

  static std::string Write(FormatTextForm form) {
    g_text.clear();
    FaExportWrite(form, [](uint8_t byte) { g_text.push_back(static_cast<char>(byte)); });
    // Hands the text over and leaves the global empty for the next use.
    return std::exchange(g_text, {});
  }

  // Into a fresh session. False when a fault was reported.
  static bool Read(std::string_view text) {
    // Clears the status first, so that a fault from an earlier Read() isn't taken for one of this
    // text.
    StatusInit();
    PageDocumentNewPage();
    g_text = text;
    g_place = 0;
    FaStateRead(NextByte);
    return StatusGet(StatusWord::kFatalStep) == 0;
  }

  static DocFont& Font(int id) { return CurrentDocument().fonts[id]; }

  // Two kinds of paragraphs, and a table with numbers.
  static void Learn() {
    // Font 3 starts as a copy of font 0, so only its name and style are its own.
    Font(3) = Font(0);
    Font(3).name = {'S', 'e', 'r', 'i', 'f'};
    Font(3).style = DocFontStyle::kBold;
    // The two differ only in where the first line starts, which is enough for two descriptions.
    // They get the ids 1 and 2 in this order, and the table below gets 3.
    for (const int32_t left : {300, 100}) {
      PpdRecord& paragraph = *PpdInitPage(ParagraphKind::kNormal);
      paragraph.font = 3;
      PpdFuzzyAdd(left, paragraph, FuzzyType::kFirstLineLeft);
      PpdFuzzyAdd(100, paragraph, FuzzyType::kOtherLinesLeft);
      PpdFuzzyAdd(50, paragraph, FuzzyType::kLineSpacing);
      RightFitAdd(900, 950, paragraph);
      PpdSetJustify(paragraph, Justification::kRagged);
      PpdMakePermanent(paragraph);
    }
    // Gives the page values an average to write, besides those that descriptions hold.
    FuzzyValueSet(CurrentDocument().paragraph_distance,
                  PermFuzzyAverageAdd(80, FuzzyType::kParagraphDistance, 3));

    TpdRecord& table = *TpdInitPage();
    table.font = 3;
    // The columns must exist before the calls below, which name them by index.
    table.columns.resize(2);
    table.columns[0].kind = TabKind::kLeft;
    table.columns[1].kind = TabKind::kDecimal;
    table.columns[1].left = 500;
    table.columns[1].right = 700;
    TpdColumnFuzzyCreate(100, table, 0, TabKind::kLeft);
    TpdColumnFuzzyCreate(620, table, 1, TabKind::kDecimal);
    TpdSpacingAdd(50, table);
    TpdMakePermanent(table);
    // RelationNew() gives a relation that is in no list, so it is appended by hand at the end. It
    // points to the table itself, which therefore has to be the permanent one.
    RelationRecord& relation = *RelationNew();
    relation.tables = {&table};
    relation.columns = {{0, 400}, {500, 700}};
    LearntFormats().relations.Append(&relation);
  }
};

TEST_F(FormatText, OfAnEmptyDocument) {
  // Even with nothing learnt, the text ends with a normal paragraph of id 0, which NUM_PPD doesn't
  // count.
  EXPECT_EQ(Write(FormatTextForm::kPlain),
            "VERSION=FA.11.0\n\nDECSEP=\nTHOUSEP=\n\n"
            "NUM_PPD=0\nMAX_PPD_NUM=0\n \nNUM_FONT=1\nMAX_FONT_NUM=0\n \n"
            "\nPAGESIZE=LETTER\n\nPTMARG=254 254 1905 2540\nLTMARG=254 254 2540 1905\nSCALING=100\n"
            "\nPPDID=0\nTYPE=NORMAL\nCOUNT=1\nFONT=0\nJUST=RAGGED\n\nEND\n");
}

TEST_F(FormatText, TellsWhatWasLearnt) {
  Learn();
  const std::string text = Write(FormatTextForm::kPlain);
  // Each part is looked for on its own, so their order in the text isn't tested. The three
  // descriptions are the two paragraphs and the table.
  for (const char* part :
       {"NUM_PPD=3\nMAX_PPD_NUM=3\n", "FONTID=3\nNAME=Serif\nSTYLE=BOLD\nCOLW=720\nLINEH=12\n",
        "RELATION_BEGIN\n\nCOLUMN_POS=0 400\nCOLUMN_POS=500 700\nPPDID=3\nTYPE=TABLE\n",
        "TABSTOP=49 620 DECIMAL 0 0 0 0 0 0 1 1  65535 0  0\nRELATION_END\n",
        "PPDID=2\nTYPE=NORMAL\nCOUNT=1\nFONT=3\nLINESP=2 50\nJUST=RAGGED\nL1MARG=8 100\n",
        "PPDID=1\n"}) {
    EXPECT_NE(text.find(part), text.npos) << part << " in\n" << text;
  }
  EXPECT_TRUE(text.ends_with("\nEND\n"));
}

TEST_F(FormatText, ComesBackAsItWas) {
  Learn();
  const std::string text = Write(FormatTextForm::kWithState);
  ASSERT_TRUE(Read(text));
  EXPECT_EQ(LearntFormats().last_id, 3);
  // Writing again compares every field that the text carries, without naming one.
  EXPECT_EQ(Write(FormatTextForm::kWithState), text);
}

TEST_F(FormatText, TellsOfLongDocuments) {
  constexpr int kPages = 100'000, kPlace = 1900;
  Learn();
  PpdRecord& paragraph = *LearntFormats().paragraphs.first;
  paragraph.usage_count = LearntFormats().tables.first->usage_count = 10 * kPages;
  // The assignment below empties the average but keeps its link, permanent references, type and
  // font, so the list and the holders stay intact. Setting both ends of the range to 1900 matches
  // the samples to come.
  FuzzyAverage*& left = paragraph.Slot(FuzzyType::kFirstLineLeft);
  *left = {.next = left->next,
           .permanent_references = left->permanent_references,
           .type = left->type,
           .font = left->font,
           .min = kPlace,
           .max = kPlace};
  // Five million samples of 1900 add up to 9,500,000,000, well beyond 32 bits, so the writer has
  // to scale sum and count down.
  for (int i = 0; i < 50 * kPages; ++i) FuzzyAverageSample(kPlace, *left);
  EXPECT_EQ(FuzzyAverageMean(*left), kPlace);
  ASSERT_TRUE(Read(Write(FormatTextForm::kWithState)));
  const PpdRecord& read = *LearntFormats().paragraphs.first;
  EXPECT_EQ(FuzzyAverageMean(*read.Average(FuzzyType::kFirstLineLeft)), kPlace);
  // The writer's limit: the million set above doesn't come back.
  EXPECT_EQ(read.usage_count, 65535);
}

// Whatever becomes of the text, what was read of it can be used and written.
TEST_F(FormatText, DamagedTextDoesNoHarm) {
  Learn();
  const std::string text = Write(FormatTextForm::kWithState);
  // The engine's own part starts behind the first END line, whose five characters include both
  // line ends.
  const size_t state = text.find("\nEND\n") + 5;
  // Writes both forms and then learns one more paragraph, so that lists and references left by a
  // broken read are walked, extended and merged into.
  const auto use = [] {
    Write(FormatTextForm::kWithAliases);
    Write(FormatTextForm::kWithState);
    PpdRecord* paragraph = PpdInitPage(ParagraphKind::kNormal);
    PpdFuzzyAdd(100, *paragraph, FuzzyType::kFirstLineLeft);
    if (PpdRecord* known = PpdFindPermanent(*paragraph))
      PpdMergeDelete(paragraph, *known);
    else
      PpdMakePermanent(*paragraph);
  };
  // Starts ten bytes early, so that some texts end within the last lines of the first part, and
  // then cuts at every later byte.
  for (size_t length = state - 10; length < text.size(); ++length) {
    Read(text.substr(0, length));
    use();
  }
  // The fixed seed makes each run try the same changes, so a failure can be repeated.
  std::mt19937 random(1);
  const auto below = [&random](size_t count) { return random() % count; };
  // Mostly digits, with the signs, blanks and line ends that give a line its structure. A 9 is
  // twice as likely as any other byte.
  constexpr std::string_view kBytes = "0123456789-= \n9";
  const int changes = std::getenv("DORVANE_LONG") != nullptr ? 100'000 : 1'000;
  for (int change = 0; change < changes; ++change) {
    std::string changed = text;
    // The limit is drawn anew on each pass. The first pass always runs, the second in two cases of
    // three, the third in one of three after that, and a fourth never, so one to three bytes
    // change.
    for (size_t i = 0; i <= below(3); ++i) {
      changed[state + below(text.size() - state)] = kBytes[below(kBytes.size())];
    }
    Read(changed);
    use();
  }
}

TEST_F(FormatText, RefusesWhatCannotBe) {
  // Leaves out font and range, which a sound average may do. It has no closing line for its list,
  // so that cases can add their own.
  const std::string average = "permfztype=0\npermfz\nid=1\nfztype=0\ncount=1\nxavg=50\nendpermfz\n";
  const struct {
    const char* what;
    std::string state;
    bool is_sound;
  } cases[] = {
      {"nothing", "", true},
      {"a fresh average", average + "endpermfztype\nend\n", true},
      {"the id of another place", "permfztype=0\npermfz\nid=2\nendpermfz\nendpermfztype\n", false},
      {"a ninth list", "permfztype=8\nendpermfztype\n", false},
      {"an average of another list",
       "permfztype=0\npermfz\nid=1\nfztype=4\nendpermfz\nendpermfztype\n", false},
      {"a font before the table", "font\nid=-5\nendfont\n", false},
      {"an average that isn't there", "ppd\nppdfz=1 0 0 0 0 0\nendppd\n", false},
      {"a table that isn't there", "relation\nntpds=1\nreltpd=7\nendrelation\n", false},
      {"unknown keywords of a relation", "relation\nnews=1\nendrelation\nend\n", true},
      {"other unknown keywords", "news=1\n", false},
      {"a number of many digits", "pgwd=99999999999999999999\n", false},
      {"an open block", "ppd\n", false},
  };
  for (const auto& [what, state, is_sound] : cases) {
    // The END line closes the first part, so that each case is read as the engine's own part.
    EXPECT_EQ(Read("VERSION=FA.11.0\nEND\n" + state), is_sound) << what;
  }
  // A last line without its line end doesn't count, so the reader never sees END.
  EXPECT_FALSE(Read("END")) << "without its line's end";
  EXPECT_FALSE(Read("VERSION=FA.11.1\nEND\n"));
  // The version is compared with everything behind the '=', so a trailing blank makes it a
  // different one.
  EXPECT_FALSE(Read("VERSION=FA.11.0 \nEND\n"));
}

TEST_F(FormatText, IdsGoOnBehindTheLargest) {
  // Id 0 asks for a fresh one: 40 is the largest so far, so it becomes 41. The 3 that follows
  // keeps its id and doesn't lower last_id.
  ASSERT_TRUE(Read("END\nppd\ncompid=40\nendppd\nppd\ncompid=0\nendppd\nppd\ncompid=3\nendppd\n"));
  EXPECT_EQ(LearntFormats().last_id, 41);
  EXPECT_EQ(LearntFormats().paragraphs.first->next->id, 41) << "an id of its own";
  EXPECT_EQ(LearntFormats().paragraphs.last->id, 3);
}

TEST_F(FormatText, LongLinesAreCut) {
  // The first line fills the buffer with 300 letters, and the b that finds it full is dropped. The
  // c's then count as a line of their own, without the carriage return.
  g_text =
      std::string(300, 'a') + "b" + std::string(9, 'c') + "\r\n# comment\n \t\n  x = 1 -2 - 3x 4\n";
  g_place = 0;
  FormatTextReader reader(NextByte);
  ASSERT_TRUE(reader.Next());
  EXPECT_EQ(reader.keyword(), std::string(15, 'a'));
  ASSERT_TRUE(reader.Next());
  EXPECT_EQ(reader.keyword(), std::string(9, 'c'));
  ASSERT_TRUE(reader.Next());
  // Blanks before the keyword are removed, but the one in front of the '=' stays.
  EXPECT_EQ(reader.keyword(), "x ");
  // The lone '-' reads as 0, and 3x ends the values, so the 4 is never reached.
  EXPECT_EQ(std::vector<int32_t>(reader.values().begin(), reader.values().end()),
            (std::vector<int32_t>{1, -2, 0}));
  EXPECT_FALSE(reader.Next());
}

TEST_F(FormatText, PagesChooseTheirPaper) {
  const struct {
    int width, height;
    bool is_metric;
    PaperSize paper;
    int scaling;
  } cases[] = {{2400, 2000, false, PaperSize::kA3, 100},
               {2000, 3100, false, PaperSize::kLegal, 100},
               {2000, 2900, true, PaperSize::kA4, 98}};
  for (const auto& c : cases) {
    // A new page for each case, since the last one expects a largest scaling of 98 after two cases
    // with 100.
    PageDocumentNewPage();
    PageDocument& document = CurrentDocument();
    document.has_metric_paper = c.is_metric;
    // Both edges belong to the content, so 100 to 99 + width spans exactly the width.
    document.page_extents.push_back({.pictures = {-1, -1, -1, -1},
                                     .content_left = 100,
                                     .content_right = 99 + c.width,
                                     .zones_top = 100,
                                     .zones_bottom = 99 + c.height,
                                     .is_landscape = false,
                                     .layout_matters = true});
    const PageGeometry geometry = FaPageGeometry(document);
    EXPECT_EQ(geometry.paper, c.paper);
    EXPECT_EQ(geometry.scaling, c.scaling);
    EXPECT_EQ(document.largest_scaling, c.scaling);
  }
}

}  // namespace
}  // namespace dorvane
