/*
 * Runs recognition on small drawn pages and checks the text, the states and the calls that reach
 * the host. The fixture provides a session with English data and a page of three lines, and tests
 * load other pages where they need them; what was read is taken from the zones of the current
 * document. A run goes from D_ResetRecognition to a recognising call, and the tests lean on that
 * order, since a run that has ended must be reset before the next. Hooks without captures report
 * through static variables, which the tests set back themselves.
 */
#include "engine/api/recognition.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <random>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/classify/font_table.h"
#include "engine/classify/letter.h"
#include "engine/document/page_document.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/prep_options.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "engine/runtime/word_event.h"
#include "engine/words/host_words/host_words.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_calls.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/engine_reading.h"
#include "testkit/wear.h"
#include "testkit/word_host.h"

namespace dorvane {
namespace {

constexpr int kCancelled = Result(EngineError::kCancelled);
constexpr int kNotAllowed = Result(EngineError::kNotAllowed);

class Recognition : public testkit::EngineSessionTest {
 protected:
  void SetUp() override {
    EngineSessionTest::SetUp();
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    ASSERT_EQ(testkit::LoadEnglish(), 0);
    ASSERT_EQ(testkit::LoadPage(testkit::ThreeLinesOfText()), 0);
  }
  void TearDown() override {
    // The hook goes first, so that nothing the base class does while ending the session calls into
    // a finished test.
    SetInteractionHook(nullptr);
    EngineSessionTest::TearDown();
  }

  // What the last run has read, without blanks.
  static std::string TextRead() {
    std::string text;
    for (const DocZone& zone : CurrentDocument().page.zones) {
      for (const DocChar& character : zone.characters) text += static_cast<char>(character.code);
    }
    return text;
  }
  static size_t CharactersRead() { return TextRead().size(); }
};

TEST_F(Recognition, ReadsAPageWithoutZonesAsAWhole) {
  EXPECT_EQ(D_Recognize(), kNotAllowed);
  // The second run finds the zone that the first one added for the whole page. The count must stay
  // at 1, so that zone is replaced and not joined by another.
  for (int run = 1; run <= 2; ++run) {
    ASSERT_EQ(D_ResetRecognition(1), 0);
    EXPECT_EQ(D_ResetRecognition(1), kNotAllowed);
    EXPECT_EQ(EndPage(), kNotAllowed);
    EXPECT_EQ(D_Recognize(), 0);
    EXPECT_EQ(CharactersRead(), testkit::kCharactersOfText) << run;
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), 1);
    EXPECT_EQ(ZoneGetBox(1), CurrentPage().Box());
    EXPECT_EQ(D_Recognize(), kNotAllowed) << "each run has its reset";
  }
}

TEST_F(Recognition, NeedsAnImageAndRecognitionData) {
  StateClear(EngineState::kRecognitionDataLoaded);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  // Missing data is noticed before the run is touched, so the next D_Recognize succeeds without
  // another reset.
  EXPECT_EQ(D_Recognize(), Result(EngineError::kNoRecognitionData));
  StateSet(EngineState::kRecognitionDataLoaded);
  EXPECT_EQ(D_Recognize(), 0);

  EXPECT_EQ(EndPage(), 0);
  // The reset has no objection to a missing image; D_Recognize has, and ends the run in doing so,
  // after which EndPage is allowed again.
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), Result(EngineError::kEmptyImage));
  EXPECT_EQ(EndPage(), 0) << "the run is over";
}

TEST_F(Recognition, TakesCoarsePagesAsSuch) {
  // Resolution, mode and the setting that must come out. Mode 1 goes by the page, giving 3 at 200
  // and 2 at 300; modes 2 and 3 are taken as they are, here against what the page would suggest.
  for (const auto& [resolution, mode, expected] :
       {std::tuple{200, 1, 3}, {300, 1, 2}, {200, 2, 2}, {300, 3, 3}}) {
    ASSERT_EQ(testkit::LoadPage(Bitmap(100, 50), resolution), 0);
    ASSERT_EQ(D_ResetRecognition(mode), 0);
    EXPECT_EQ(SettingGet(Setting::kResolutionMode), expected) << resolution << " " << mode;
    RecognitionTeardown(RunEnd::kDrop);
  }
}

TEST_F(Recognition, StopsWhileThePageIsPrepared) {
  // The hook asks for a stop at every step, before the page is ready to be recognised;
  // StopRecognition allows it because of kPreprocessing. The cancelled preparation must leave the
  // page fit for a second attempt.
  SetInteractionHook([](TraceStepCode) { EXPECT_EQ(StopRecognition(), 0); });
  EXPECT_EQ(D_ResetRecognition(1), kCancelled);
  EXPECT_FALSE(StateHasAny(EngineState::kPreprocessing | EngineState::kReadyToRecognize));
  SetInteractionHook(nullptr);
  EXPECT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0);
  EXPECT_EQ(CharactersRead(), testkit::kCharactersOfText);
}

TEST_F(Recognition, StopsFromWithin) {
  static int units, last_unit;
  // Counts the units of one reset and run, and asks for a stop at unit stop_at. Counting begins
  // with 1, so 0 never stops.
  const auto recognise = [](int stop_at) {
    units = 0;
    last_unit = stop_at;
    EXPECT_EQ(D_ResetRecognition(1), 0);
    return D_Recognize();
  };
  EXPECT_EQ(StopRecognition(), kNotAllowed);
  SetInteractionHook([](TraceStepCode) {
    if (++units == last_unit) {
      EXPECT_EQ(StopRecognition(), 0);
    }
  });
  ASSERT_EQ(recognise(0), 0) << "the first run also prepares the page";
  ASSERT_EQ(recognise(0), 0);
  const int all_units = units;
  ASSERT_GT(all_units, 10);
  for (const int stop_at : {1, all_units / 2, all_units - 1}) {
    EXPECT_EQ(recognise(stop_at), kCancelled);
    EXPECT_LE(units, stop_at + 2) << "it has no time to lose";
    EXPECT_FALSE(PageDocumentHasPage());
  }
  EXPECT_EQ(recognise(0), 0) << "the next run knows nothing of it";
  EXPECT_EQ(CharactersRead(), testkit::kCharactersOfText);

  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(StopRecognition(), 0) << "before the run begins";
  units = 0;
  // The request is found by PrepareZones once the zones are up to date, before EmitPageText runs,
  // so no unit is reported.
  EXPECT_EQ(D_Recognize(), kCancelled);
  EXPECT_EQ(units, 0);
}

TEST_F(Recognition, ReadsSingleTextZones) {
  const int text = CreateZone(kNewZone, {}, RectList{CurrentPage().Box()});
  const int picture =
      CreateZone(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}}, RectList{{0, 0, 3, 3}});
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(RecognizeZone(picture), Result(EngineError::kNoSuchZone));
  EXPECT_EQ(RecognizeZone(77), Result(EngineError::kNoSuchZone));
  EXPECT_EQ(RecognizeZone(text), 0);
  EXPECT_EQ(StatusGet(StatusWord::kZoneInWork), 0);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  // The source steps through these; 77 is no zone and the picture is no text, so
  // RecognizeZoneLines passes over both, and 0 ends the run.
  const int zones[] = {77, picture, text, 0};
  EXPECT_EQ(RecognizeZoneLines([next = zones]() mutable { return *next++; }), 0);
  EXPECT_EQ(CharactersRead(), testkit::kCharactersOfText);

  static int units;
  units = 0;
  SetInteractionHook([](TraceStepCode) { ++units; });
  // Taken before the trials, this count shows whether their teardown has put the font table back:
  // a trial that left its words in the table would raise it.
  const int words = FontRecordGet(kFirstFont)->big_height.count;
  EXPECT_GT(words, 0);
  ZoneTrial trial;
  // A limit that can't be reached lets the trial read the zone to its end; the limit of 0 further
  // down ends it at the first word.
  EXPECT_TRUE(ZoneTrialRecognize(text, INT32_MAX, trial));
  EXPECT_EQ(units, 0) << "the host hears nothing of a trial";
  EXPECT_EQ(SettingGet(Setting::kReportProgress), 1);
  EXPECT_FALSE(StateHasAny(EngineState::kReadyToRecognize | EngineState::kRecognizing));
  EXPECT_EQ(FontRecordGet(kFirstFont)->big_height.count, words) << "nor does the document";
  EXPECT_TRUE(ZoneTrialRecognize(text, 0, trial));
  EXPECT_GT(trial.items_read, 0);
  EXPECT_EQ(StatusGet(StatusWord::kWordsStarted), 1) << "one word tells that there is text";
  EXPECT_FALSE(ZoneTrialRecognize(77, 0, trial));
}

// The lines of a zone stay while others are tried, and with them the blanks that are to be filled
// in.
TEST_F(Recognition, KeepsBlanksThroughTrialsOfOtherZones) {
  testkit::PageImage form = testkit::DrawText("Three tall trees\nThree").image;
  const Rect label = form.InkBox({0, form.height / 2, form.width - 1, form.height - 1});
  // A blank to be filled in: a bar 171 pixels wide and 3 high that starts 15 pixels right of the
  // label, level with its foot.
  form.Fill({label.right + 15, label.bottom - 2, label.right + 185, label.bottom});
  ASSERT_EQ(testkit::LoadPage(testkit::BitmapFromPage(form)), 0);
  Rect upper = CurrentPage().Box(), lower = upper;
  // Box edges are inclusive, so the halves meet without a shared row: at height 100 they are 0 to
  // 49 and 50 to 99.
  upper.bottom = form.height / 2 - 1;
  lower.top = form.height / 2;
  const int other = CreateZone(kNewZone, {}, RectList{upper});
  const int form_zone = CreateZone(kNewZone, {}, RectList{lower});
  ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(PrepOption::kMeasureZones)), 0);
  // The lines of the form are built before the trial. If the trial of the other zone threw them
  // away, the underscore at the end of the expected text could be lost.
  BuildZoneLines(form_zone);
  ZoneTrial trial;
  EXPECT_TRUE(ZoneTrialRecognize(other, INT32_MAX, trial));
  ASSERT_EQ(D_ResetRecognition(1), 0);
  ASSERT_EQ(D_Recognize(), 0);
  EXPECT_TRUE(TextRead().starts_with("ThreetalltreesThree_")) << TextRead();
}

// Dust costs more time than text. What the engine takes for a zone of text may begin with it.
TEST_F(Recognition, ReadsTextBelowDust) {
  testkit::PageImage page =
      testkit::DrawPage({.width = 400, .height = 330, .margin = 20},
                        {{.runs = {{"Three tall trees stand in the garden"}}, .top = 260}})
          .image;
  std::mt19937 random(1);
  const auto below = [&random](int end) {
    return static_cast<int>(random() % static_cast<unsigned>(end));
  };
  // Each speck is 1 to 6 pixels wide and high. The values are drawn in a fixed order, so the same
  // seed gives the same page.
  for (int speck = 0; speck < 20'000; ++speck) {
    const int left = below(page.width - 6), top = below(1100);
    page.Fill({left, top, left + below(6), top + below(6)});
  }
  ASSERT_EQ(testkit::LoadPage(testkit::BitmapFromPage(page)), 0);
  ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}}, RectList{CurrentPage().Box()});
  ASSERT_EQ(D_ResetRecognition(1), 0);
  ASSERT_EQ(D_Recognize(), 0);
  // Some dust may be read as characters ahead of the text, so only the end is compared; the limit
  // below allows fewer than one character for ten specks.
  EXPECT_TRUE(TextRead().ends_with("Threetalltreesstandinthegarden")) << TextRead();
  EXPECT_LT(CharactersRead(), 2000u);
}

// Zones that were measured on the page as it came are read as it is now: turned back as a whole, or
// below a dark block that stands beside black text.
TEST_F(Recognition, ReadsThePageAsPreparationHasLeftIt) {
  const Bitmap image = testkit::ThreeLinesOfText();
  Bitmap negative = BitmapCloneBlank(image);
  RasterOp(image, negative, RasterOpCode::kNotCopy);
  constexpr int32_t kMargin = 160;
  // Room for both images side by side with a margin left, between and right, which makes three
  // across and two down. The inverted text goes to the left, the text as drawn to the right of it.
  Bitmap block(2 * image.width() + 3 * kMargin, image.height() + 2 * kMargin);
  BitmapCopyRect(negative, 0, 0, image.width(), image.height(), block, kMargin, kMargin);
  BitmapCopyRect(image, 0, 0, image.width(), image.height(), block, image.width() + 2 * kMargin,
                 kMargin);
  const struct {
    const Bitmap& page;
    ZoneInversion inversion;
    PrepOption change;
    size_t characters;
  } cases[] = {
      {negative, ZoneInversion::kNormal, PrepOption::kInvert, testkit::kCharactersOfText},
      {block, ZoneInversion::kToBeTested, PrepOption::kNone, 2 * testkit::kCharactersOfText}};
  for (const auto& [page, inversion, change, characters] : cases) {
    SCOPED_TRACE(static_cast<int>(inversion));
    ZonesRemoveAll();
    ASSERT_EQ(testkit::LoadPage(page), 0);
    const int zone = CreateZone(kNewZone, {{ZoneProperty::kInversion, inversion}},
                                RectList{CurrentPage().Box()});
    ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(PrepOption::kMeasureZones)), 0);
    // The lines are built on the page as it came. In the first case the page is inverted only
    // afterwards, so lines that were kept from here would no longer fit the image.
    BuildZoneLines(zone);
    if (change != PrepOption::kNone) {
      ASSERT_EQ(D_Preprocess(static_cast<uint32_t>(change)), 0);
    }
    ASSERT_EQ(D_ResetRecognition(1), 0);
    ASSERT_EQ(D_Recognize(), 0);
    EXPECT_EQ(CharactersRead(), characters) << TextRead();
  }
}

TEST_F(Recognition, WordsOfATableGoToItsCells) {
  const Rect page = CurrentPage().Box();
  const int table = ZoneUpdate(
      kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}, {ZoneProperty::kType, ZoneType::kTable}},
      RectList{page});
  const int32_t middle = page.right * 36 / 100;  // behind "Three"
  int last = table;
  for (const Rect& box : {Rect{page.left, page.top, middle, page.bottom},
                          Rect{middle + 1, page.top, page.right, page.bottom}}) {
    const int cell = ZoneUpdate(kNewZone,
                                {{ZoneProperty::kClass, ZoneClass::kText},
                                 {ZoneProperty::kType, ZoneType::kTableCell},
                                 {ZoneProperty::kTable, table}},
                                RectList{box});
    ZoneSetInt(last, ZoneProperty::kNextInChain, cell);
    last = cell;
  }
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0);
  std::vector<size_t> counts;
  for (const DocZone& zone : CurrentDocument().page.zones) counts.push_back(zone.characters.size());
  // The table itself gets nothing. Three lines of "Three" make 15 characters for the left cell,
  // and three of "talltrees" make 27 for the right one.
  EXPECT_EQ(counts, (std::vector<size_t>{0, 15, 27}));
}

// Whatever the host answers, each word comes out once.
TEST_F(Recognition, AsksTheHostAboutDoubtfulWords) {
  using Code = HostWordCode;
  const std::string expected = "ThreetalltreesThreetalltreesThreetalltrees";
  // With the threshold at full confidence, the host is also asked about words that are read
  // without trouble; the page has nine words, hence at least nine questions.
  SettingSet(Setting::kSuspectConfidence, kFullConfidence);
  for (const bool whole_words : {false, true}) {
    for (const Code code :
         {Code::kNextGroup, Code::kDone, Code::kGrowRight, Code::kGrowLeft, Code::kMoveRight,
          Code::kMoveLeft, Code::kRestart, Code::kAccept, Code::kCancel, Code::kRewind}) {
      testkit::WordHost host({{code}, {code}, {Code::kAccept}, {code}}, whole_words);
      ASSERT_EQ(D_ResetRecognition(1), 0);
      EXPECT_EQ(D_Recognize(), 0);
      EXPECT_GE(host.questions.size(), 9u);
      EXPECT_EQ(TextRead(), expected) << static_cast<int>(code) << whole_words;
    }
  }
  testkit::WordHost host({{Code::kDone, "Four"}}, true);
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0);
  // Only the first word is replaced: "Three" has five letters, and the rest of the expected text
  // follows "Four".
  EXPECT_EQ(TextRead(), "Four" + expected.substr(5));

  host.also = [] { StopRecognition(); };
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), kCancelled);
  EXPECT_EQ(HostWordPendingWord(), nullptr);
}

// A page whose lines hang at their ends, as in a book that doesn't lie flat.
testkit::TextPage CurvedPage(const std::string& text) {
  const testkit::TextPage page = testkit::DrawPage({.width = 500}, {{.runs = {{text}}}});
  return Worn(page, {.curve = 60}, 1);
}

// The word that a box told to the host lies on, or -1.
int WordAt(const testkit::TextPage& page, const Rect& box) {
  const std::vector<Rect> words = page.Boxes(&testkit::TrueChar::word);
  for (size_t i = 0; i < words.size(); ++i) {
    const Rect& word = words[i];
    // The edges told by the engine needn't match the drawn ones to the pixel, so each side may be
    // off by 4.
    const auto is_near = [](int32_t a, int32_t b) { return std::abs(a - b) <= 4; };
    if (is_near(box.left, word.left) && is_near(box.top, word.top) &&
        is_near(box.right, word.right) && is_near(box.bottom, word.bottom)) {
      return static_cast<int>(i);
    }
  }
  return -1;
}

std::string CharactersOfDocument() {
  std::string text;
  for (const DocZone& zone : CurrentDocument().page.zones) {
    for (const DocChar& character : zone.characters) text += static_cast<char>(character.code);
  }
  return text;
}

// It finds each word by its box, and knows what is printed there. Much of it looks wrong, or like
// something else on the page.
TEST_F(Recognition, WordsStayAsTheHostHasAnsweredThem) {
  const testkit::TextPage page = CurvedPage(
      "Part 1O1 at 20\u00B0 of the B\u00E4r by getItem with vvww.com\n"
      "Name VHI or the pH in your eBay says |x and Il to lO\n"
      "Some more lines of the usual text that any page is made of\n"
      "and one with a harbour, a hacbour and \"quoted\" words in-\n"
      "side the text of the last paragraph on this page.");
  ASSERT_EQ(testkit::LoadPage(testkit::BitmapFromPage(page.image)), 0);
  SettingSet(Setting::kSuspectConfidence, kFullConfidence);
  std::vector<std::string> words;
  std::string text;
  for (const testkit::TrueChar& character : page.chars) {
    // This relies on characters that come in the order of their words: the last entry is then the
    // word being built, and a higher word number opens a new one.
    words.resize(static_cast<size_t>(character.word) + 1);
    words.back() += static_cast<char>(character.code);
    text += static_cast<char>(character.code);
  }
  std::vector<bool> is_asked(words.size());
  testkit::WordHost host({}, true);
  host.also = [&] {
    const auto told = [&host](size_t i) { return static_cast<int32_t>(host.boxes[i]); };
    // The host is told left, top, width and height, while WordAt compares inclusive edges: a box
    // at 100 that is 50 wide ends at 149.
    const int word = WordAt(page, {told(0), told(1), told(0) + told(2) - 1, told(1) + told(3) - 1});
    // A box that lies on no printed word gets no reply from here. A word that is never matched
    // stays unmarked in is_asked, which the check after the run reports.
    if (word < 0) return;
    is_asked[static_cast<size_t>(word)] = true;
    std::string reply;
    for (const char character : words[static_cast<size_t>(word)]) {
      reply += {character, 0, 0, 0};
    }
    testkit::DataStream stream(reply);
    HostWordWriteReply(stream);
  };
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0);
  for (size_t i = 0; i < words.size(); ++i) EXPECT_TRUE(is_asked[i]) << words[i];
  EXPECT_EQ(CharactersOfDocument(), text);
}

TEST_F(Recognition, EventsTellWhereWordsStand) {
  static std::vector<WordEventRecord> events;
  events.clear();
  const testkit::TextPage page = CurvedPage(
      "A page of plain words that stand in long lines across the paper\n"
      "so that a host can see on each of them where the engine reads.\n"
      "A page of plain words that stand in long lines across the paper\n"
      "so that a host can see on each of them where the engine reads.");
  ASSERT_EQ(testkit::LoadPage(testkit::BitmapFromPage(page.image)), 0);
  SettingSet(Setting::kReportWordEvents, 1);
  SetInteractionHook([](TraceStepCode code) {
    WordEventRecord event;
    if (code == TraceStepCode::kWordEvent && WordEventGet(event) == 0) events.push_back(event);
  });
  ASSERT_EQ(D_ResetRecognition(1), 0);
  EXPECT_EQ(D_Recognize(), 0);
  size_t finished = 0;
  for (const WordEventRecord& event : events) {
    if (event.kind != WordEventKind::kFinished) continue;
    ++finished;
    // Event boxes carry right and bottom edges, so unlike the box of a host question they need no
    // conversion before WordAt compares them.
    EXPECT_GE(WordAt(page, {event.left, event.top, event.right, event.bottom}), 0) << event.text;
  }
  // The loop shows that finished events lie on printed words; the equal count adds that their
  // number is right, so a single word left out or told twice is noticed.
  EXPECT_EQ(finished, page.Boxes(&testkit::TrueChar::word).size());
}

}  // namespace
}  // namespace dorvane
