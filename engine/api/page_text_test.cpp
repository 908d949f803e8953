#include "engine/api/page_text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/runtime/error.h"
#include "engine/runtime/stream.h"
#include "testkit/data_writer.h"
#include "testkit/engine_fixture.h"
#include "testkit/failing_heap.h"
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

TEST_F(PageText, SomeFormatsKnowOnlyWesternLetters) {
  for (const int code_page : {1252, 1251}) {
    testkit::ToldPage page;
    page.Zone(1, {0, 0, 2000, 3000}).Token('e', {1}).Token('O', {code_page});
    page.Line(1, 40).Word("word").EndLine().End();
    EXPECT_EQ(D_AnalyzePageText(), 0);
    for (const OutputFormat format : {OutputFormat::kPostScript, OutputFormat::kPdf}) {
      const int result = Get(format, 20'000);
      if (code_page == 1252) {
        EXPECT_GT(result, 100);
      } else {
        EXPECT_EQ(result, Result(EngineError::kWrongCodePage));
      }
    }
  }
}

TEST_F(PageText, StaysPendingWhileTheStreamIsFull) {
  TellPage(1);
  EXPECT_EQ(D_AnalyzePageText(), 0);
  EXPECT_EQ(Get(OutputFormat::kVeld, 0), 0);
  const int length = PageTextPending();
  EXPECT_GT(length, 100);
  EXPECT_EQ(Get(OutputFormat::kVeld, length - 10), length - 10);
  EXPECT_GE(PageTextPending(), 10);
  EXPECT_NE(text.find("word"), std::string::npos);
  EXPECT_EQ(EndPage(), 0);
  EXPECT_EQ(PageTextPending(), 0);

  EXPECT_EQ(PageTextPutUnit(u'é'), 1);
  std::vector<uint8_t> block(2);
  MemStream stream(block);
  EXPECT_EQ(PageTextCopyTo(stream), 2);
  EXPECT_EQ(block, std::vector<uint8_t>({0xE9, 0}));
}

TEST_F(PageText, EndsWhenTheHostClosesIt) {
  EXPECT_EQ(D_AnalyzePageText(), 0);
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

}  // namespace
}  // namespace dorvane
