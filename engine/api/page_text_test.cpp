/*
 * Checks the page text calls from both ends: what D_GetPageText writes for pages in various
 * states, and what LoadPageText makes of stored text that comes whole, in pieces or damaged. Tests
 * that load text they have stored write it as kVeldColumns, the format that must come before the
 * analysis, and then call PageDocumentNewPage, because LoadPageText refuses to start while the
 * engine holds a page. Engine state outlives a call, so the order of analysis, output and close
 * matters within a test.
 */
#include "engine/api/page_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/runtime/trace.h"
#include "testkit/data_writer.h"
#include "testkit/engine_fixture.h"
#include "testkit/failing_heap.h"
#include "testkit/rich_page.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

class PageText : public testkit::EngineSessionTest {
 protected:
  // The result, and in `text` what came out.
  int Get(OutputFormat format, size_t room = 5000) {
    std::vector<uint8_t> block(room);
    MemStream stream(block);
    const int result = D_GetPageText(stream, {.format = format, .page = 3});
    // An error is a negative result; taking at least 0 leaves the text empty then, instead of
    // building a range that ends before the block.
    text.assign(block.begin(), block.begin() + std::max(result, 0));
    return result;
  }

  static void TellPage(int lines) {
    testkit::ToldPage page;
    page.Zone(1, {0, 0, 2000, 3000});
    for (int i = 1; i <= lines; ++i) page.Line(1, i * 40).Word("some").Gap().Word("word").EndLine();
    page.End();
  }

  std::string text;
};

TEST_F(PageText, IsWrittenAfterItsAnalysis) {
  constexpr int kBadArgument = Result(EngineError::kBadArgument);
  constexpr int kNotAllowed = Result(EngineError::kNotAllowed);
  constexpr int kWritten = 1, kNothing = Result(EngineError::kNothingToOutput);
  // What Get gives before and after the analysis, with a byte count cut to kWritten. An unknown
  // format is told apart only after the analysis, because PrepareText tests for the analysis
  // first. PDF passes PrepareText in both states, but finds nothing to write, as no page content
  // was told.
  const struct {
    OutputFormat format;
    int before, after;
  } cases[] = {
      {OutputFormat::kVeld, kNotAllowed, kWritten},
      {OutputFormat::kVeldLayout, kNotAllowed, kWritten},
      {OutputFormat::kVeldColumns, kWritten, kBadArgument},
      {OutputFormat::kPdf, kNothing, kNothing},
      {OutputFormat::kHtml, kNotAllowed, kWritten},
      {static_cast<OutputFormat>(50), kNotAllowed, kBadArgument},
  };
  for (const auto& [format, before, after] : cases) {
    EXPECT_EQ(std::min(Get(format), kWritten), before) << static_cast<int>(format);
    EXPECT_EQ(D_AnalyzePageText(), 0);
    EXPECT_EQ(std::min(Get(format), kWritten), after) << static_cast<int>(format);
    EXPECT_EQ(CloseOutput(), 0);
    EXPECT_FALSE(StateHasAny(EngineState::kPageTextAnalysed));
  }
  EXPECT_EQ(StatusGet(StatusWord::kOutputPage), 3);
}

TEST_F(PageText, OnlyPlainTextIsBoundToWesternLetters) {
  for (const int code_page : {1252, 1251}) {
    testkit::ToldPage page;
    page.Zone(1, {0, 0, 2000, 3000}).Token('e', {1}).Token('O', {code_page});
    page.Line(1, 40).Word("word").EndLine().End();
    EXPECT_EQ(D_AnalyzePageText(), 0);
    EXPECT_GT(Get(OutputFormat::kPostScript, 20'000), 100);
    EXPECT_GT(Get(OutputFormat::kPdf, 20'000), 100);
    const int plain = Get(OutputFormat::kPlainText);
    // The word's four letters and two more bytes make 6. With code page 1251 the call is refused
    // in PrepareText, before anything is written, while the two formats above went through with
    // the same page.
    EXPECT_EQ(plain, code_page == 1252 ? 6 : Result(EngineError::kWrongCodePage));
  }
}

TEST_F(PageText, StaysPendingWhileTheStreamIsFull) {
  TellPage(1);
  EXPECT_EQ(D_AnalyzePageText(), 0);
  // A stream without room takes 0 bytes, which is not an error: the written text stays pending and
  // gives the length for the next call.
  EXPECT_EQ(Get(OutputFormat::kVeld, 0), 0);
  const int length = PageTextPending();
  EXPECT_GT(length, 100);
  EXPECT_EQ(Get(OutputFormat::kVeld, length - 10), length - 10);
  EXPECT_GE(PageTextPending(), 10);
  EXPECT_NE(text.find("word"), std::string::npos);
  EXPECT_EQ(EndPage(), 0);
  EXPECT_EQ(PageTextPending(), 0);

  // A unit goes out as two bytes, low byte first: 0xE9 becomes E9 00.
  EXPECT_EQ(PageTextPutUnit(u'é'), 1);
  std::vector<uint8_t> block(2);
  MemStream stream(block);
  EXPECT_EQ(PageTextCopyTo(stream), 2);
  EXPECT_EQ(block, std::vector<uint8_t>({0xE9, 0}));
}

// Of some of its zones, a page shows no layout. The next page has one when the host says so again.
TEST_F(PageText, LayoutIsLeftOutWithAListOfZones) {
  const OutputZone zones[] = {{1, 1}};
  for (int page = 1; page <= 2; ++page) {
    // D_GetPageText clears this setting when it is given zones, so it must be set again before
    // each page is told; the second pass shows that nothing from the first one holds the layout
    // back.
    SettingSet(Setting::kDocumentLayout, 1);
    TellPage(1);
    EXPECT_EQ(D_AnalyzePageText(), 0);
    EXPECT_NE(CurrentDocument().page.flags & kLayoutMatters, 0U) << page;
    std::vector<uint8_t> block(5000);
    MemStream stream(block);
    EXPECT_GT(D_GetPageText(stream, {.zones = zones}), 0);
    EXPECT_EQ(CurrentDocument().page.flags & kLayoutMatters, 0U) << page;
    EXPECT_EQ(SettingGet(Setting::kDocumentLayout), 0) << page;
  }
}

TEST_F(PageText, EndsWhenTheHostClosesIt) {
  EXPECT_EQ(D_AnalyzePageText(), 0);
  // Acts as a writer at work: with this bit set, CloseOutput can only free the buffer and leave
  // kOutputCloseRequested behind. The next Get finds the request, clears it and returns
  // kNothingToOutput; the one after that writes as usual.
  StateSet(EngineState::kWritingOutput);
  PageTextPutByte('x');
  EXPECT_EQ(CloseOutput(), 0) << "from within a writer";
  EXPECT_EQ(PageTextPending(), 0);
  StateClear(EngineState::kWritingOutput);
  EXPECT_EQ(Get(OutputFormat::kVeld), Result(EngineError::kNothingToOutput));
  EXPECT_GT(Get(OutputFormat::kVeld), 0) << "the next one is whole again";
}

TEST_F(PageText, IsWholeOrAnErrorWithoutMemory) {
  std::vector<uint8_t> block(20'000);
  int refusals = 0, whole_length = 0;
  // Each pass lets one more allocation succeed before the refusal, until a pass gets through
  // without one; refusals then stays as it is, and whole_length holds the length of the full text.
  for (bool is_refused = true; is_refused; refusals += is_refused) {
    TellPage(40);
    EXPECT_EQ(D_AnalyzePageText(), 0);
    MemStream stream(block);
    int result;
    {
      const testkit::FailingHeap heap(refusals + 1);
      result = CallResult([&stream] { return D_GetPageText(stream, {}); });
      is_refused = heap.Refused();
    }
    EXPECT_TRUE(result < 0 || !is_refused) << refusals;
    whole_length = result;
    // The engine is started afresh, so that nothing left by a call that ran out of memory reaches
    // the next pass. That is also why each pass tells its page again.
    EngineShutdown();
    ASSERT_EQ(D_StartupIcr({}), 0);
    ASSERT_EQ(D_StartSession(), 0);
  }
  EXPECT_GE(refusals, 3) << "the buffer, its first room and more";
  EXPECT_GT(whole_length, 2000) << "or the buffer would not have to grow";
}

TEST_F(PageText, IsReadBackInPieces) {
  const std::string piece = "[a;\"VELD.12.0\"";
  testkit::DataStream stream(piece);
  EXPECT_EQ(LoadPageText(stream, true), 1);
  EXPECT_TRUE(stream.AtEnd());
  EXPECT_EQ(EndSession(), 0);
  EXPECT_EQ(LoadPageText(stream, true), Result(EngineError::kNotAllowed));
}

TEST_F(PageText, ComesBackAndIsAnalysed) {
  testkit::TellRichPage();
  ASSERT_GT(Get(OutputFormat::kVeldColumns), 1000);
  // Cut behind the last bracket, since loading stops at the byte that completes the page. The loop
  // expects 1 for each piece but the last: with 1050 bytes, the piece at 900 still gives 1 and the
  // one at 1000 gives 0.
  const std::string stored = text.substr(0, text.rfind(']') + 1);
  PageDocumentNewPage();
  for (size_t start = 0; start < stored.size(); start += 100) {
    const std::string piece = stored.substr(start, 100);
    testkit::DataStream stream(piece);
    ASSERT_EQ(LoadPageText(stream, start == 0), start + 100 < stored.size() ? 1 : 0) << start;
  }
  EXPECT_EQ(D_AnalyzePageText(), 0);
  ASSERT_GT(Get(OutputFormat::kVeldLayout), 100);
  EXPECT_NE(text.find("]one [c;3][U(two, thr[Uee"), std::string::npos) << text;
}

TEST_F(PageText, LoadedAndRecognisedPagesKeepApart) {
  testkit::TellRichPage();
  ASSERT_GT(Get(OutputFormat::kVeldColumns), 1000);
  const std::string stored = text;
  PageDocumentNewPage();
  testkit::DataStream stream(stored);
  ASSERT_EQ(LoadPageText(stream, true), 0);
  EXPECT_FALSE(CurrentDocument().page.is_recognised);
  SettingSet(Setting::kBoxesInPixels, 1);
  TellPage(1);
  EXPECT_TRUE(CurrentDocument().page.is_recognised);
  EXPECT_EQ(SettingGet(Setting::kBoxesInPixels), 1) << "only page text brings its own";
}

TEST_F(PageText, ManyTextsCanBeLoaded) {
  testkit::TellRichPage();
  ASSERT_GT(Get(OutputFormat::kVeldColumns), 1000);
  PageDocumentNewPage();
  // The document's font numbers are used up, as if many texts had come before; a text that starts
  // a page must load all the same.
  CurrentDocument().highest_font = kLastDocFont;
  testkit::DataStream stream(text);
  EXPECT_EQ(LoadPageText(stream, true), 0);
}

TEST_F(PageText, DamagedTextIsForgotten) {
  testkit::TellRichPage();
  ASSERT_GT(Get(OutputFormat::kVeldColumns), 1000);
  const std::string stored = text;
  PageDocumentNewPage();
  SettingSet(Setting::kBoxesInPixels, 1);
  const std::string first = stored.substr(0, stored.size() / 2), second = "[f;900;x]";
  const std::string rest = stored.substr(stored.find("[f;"));
  testkit::DataStream first_piece(first), second_piece(second), third_piece(rest), whole(stored);
  EXPECT_EQ(LoadPageText(first_piece, true), 1);
  EXPECT_EQ(LoadPageText(second_piece, false), Result(EngineError::kMalformedData));
  // The refusal has dropped the remembered state, so this piece takes a new copy of it, fails in
  // its turn because the beginning of the text is gone, and puts everything back once more.
  EXPECT_EQ(LoadPageText(third_piece, false), Result(EngineError::kMalformedData));
  EXPECT_EQ(StatusGet(StatusWord::kFatalStep), static_cast<int>(FatalStepCode::kBadPageTextToken));
  EXPECT_EQ(SettingGet(Setting::kBoxesInPixels), 1);
  EXPECT_EQ(CurrentDocument().highest_font, 0);
  EXPECT_FALSE(CurrentDocument().has_header);
  EXPECT_EQ(LoadPageText(whole, true), 0);
}

// Whoever sends it: page text is cut anywhere and changed at random, and goes the whole way.
TEST_F(PageText, DamagedTextDoesNoHarm) {
  testkit::TellRichPage();
  ASSERT_GT(Get(OutputFormat::kVeldColumns), 1000);
  const std::string stored = text;
  int loaded = 0;
  constexpr OutputFormat kFormats[] = {OutputFormat::kVeld,       OutputFormat::kVeldLayout,
                                       OutputFormat::kHtml,       OutputFormat::kPdf,
                                       OutputFormat::kPostScript, OutputFormat::kPlainText};
  int uses = 0;
  // Takes one text through loading, output without and with an analysis, and the close. Results
  // are ignored but for a completed load, which must leave no fatal error. The formats take turns,
  // starting with kVeldLayout, as uses is raised before it serves as an index.
  const auto use = [&](const std::string& damaged) {
    PageDocumentNewPage();
    testkit::DataStream stream(damaged);
    if (LoadPageText(stream, true) == 0) {
      ++loaded;
      EXPECT_FALSE(StateHasAny(EngineState::kFatalError)) << damaged;
    }
    Get(OutputFormat::kVeldColumns);
    PageTextBufferFree();
    D_AnalyzePageText();
    Get(kFormats[++uses % std::size(kFormats)]);
    CloseOutput();
  };
  for (size_t length = 0; length < stored.size(); ++length) use(stored.substr(0, length));
  std::mt19937 random(1);
  const auto below = [&random](size_t count) { return random() % count; };
  constexpr std::string_view kBytes = "0123456789-;[]\"aTcVU9";
  const int changes = std::getenv("DORVANE_LONG") != nullptr ? 100'000 : 1'000;
  for (int change = 0; change < changes; ++change) {
    std::string changed = stored;
    // The bound is drawn anew on each pass: the first change is certain, a second comes in 3 of 4
    // cases, and i = 4 never passes, so a text gets one to four changes.
    for (size_t i = 0; i <= below(4); ++i) {
      const size_t at = below(changed.size());
      if (below(4) == 0) {
        changed.insert(at, 1, kBytes[below(kBytes.size())]);
      } else {
        changed[at] = kBytes[below(kBytes.size())];
      }
    }
    use(changed);
  }
  EXPECT_GT(loaded, changes / 4) << "or little of it was tried";
  StateClear(EngineState::kFatalError);
}

}  // namespace
}  // namespace dorvane
