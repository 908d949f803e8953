/*
 * Checks how status words take values, how a list of them is read, which calls the state bits
 * allow and when a code page matches. StatusInit runs before a test, so the words start at 0 apart
 * from those of the started engine. Enter then replaces the whole state, which keeps bits that a
 * test did not name out of the answer. The state is cleared again at the end because it outlives
 * the test.
 */
#include "engine/runtime/status.h"

#include <gtest/gtest.h>

#include "engine/runtime/error.h"
#include "engine/runtime/property.h"

namespace dorvane {
namespace {

constexpr int kNotAllowed = Result(EngineError::kNotAllowed);

class Status : public testing::Test {
 protected:
  void SetUp() override { StatusInit(); }
  void TearDown() override { StatusSet(StatusWord::kState, 0); }

  static void Enter(EngineState state) {
    // StateSet adds to what is there, and StatusInit has left kStarted, which would have
    // kStartupIcr refused.
    StatusSet(StatusWord::kState, 0);
    StateSet(state);
  }
};

TEST_F(Status, EachWordTakesValuesInItsOwnWay) {
  const struct {
    StatusWord word;
    int32_t before, value, after;
  } kCases[] = {
      {StatusWord::kState, 0x10F0, -0x30, 0x10C0},
      {StatusWord::kState, 0x10F1, -1, 0x10F0},
      {StatusWord::kState, 0x10F0, 0x3, 0x10F3},
      {StatusWord::kState, 0x10F0, 0, 0},
      {StatusWord::kState, 0x3FFFFFF, -0xFFFFFF, 0x3000000},
      {StatusWord::kWordsFinished, 1, -5, 0},
      {StatusWord::kWordsFinished, 7, -5, 2},
      {StatusWord::kWordsFinished, 7, 0, 0},
      {StatusWord::kItemsRead, INT32_MAX, 1, INT32_MAX},
      {StatusWord::kProgressPercent, 70, 40, 70},
      {StatusWord::kProgressPercent, 70, 90, 90},
      {StatusWord::kProgressPercent, 70, -1, 0},
      {StatusWord::kLineVote, 2, -2, -2},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(testing::Message() << static_cast<int>(c.word) << " set with " << c.value);
    // 0 resets counters and the maximum and clears the state, so nothing is left over from the row
    // above.
    StatusSet(c.word, 0);
    StatusSet(c.word, c.before);
    // A value that is clamped or has no effect is still a success.
    EXPECT_EQ(StatusSet(c.word, c.value), 0);
    EXPECT_EQ(StatusGet(c.word), c.after);
  }
}

TEST_F(Status, ListReadsNumbersAndTheVersionUpToTheFirstUnknownWord) {
  StatusSet(StatusWord::kCodePage, 1252);
  StatusSet(StatusWord::kVersion, 5);  // is not for setting
  char version[16];
  PropertyRequest requests[] = {
      PropertyRequest::ReadInto(StatusWord::kVersion, version),
      PropertyRequest(StatusWord::kCodePage),
      PropertyRequest(static_cast<StatusWord>(25)),
      PropertyRequest(StatusWord::kStartedUp),
  };
  EXPECT_EQ(StatusGetList(requests), Result(EngineError::kNoSuchProperty));
  EXPECT_STREQ(version, "DVN12.6f");
  EXPECT_EQ(requests[1].value, 1252);
  // kStartedUp is 1 since StatusInit, so kNotRead in the last request shows that reading stopped
  // at 25, a gap between the ids. The two answers before it stay.
  EXPECT_EQ(requests[2].value, kNotRead);
  EXPECT_EQ(requests[3].value, kNotRead);
  EXPECT_EQ(StatusGet(static_cast<StatusWord>(25)), kNotRead);
}

TEST_F(Status, CallsRunOnlyInTheirStates) {
  using S = EngineState;
  // A state here holds just the bits named. kStartSession with kSessionOpen alone is refused for
  // want of kStarted, and kReadyToRecognize refuses kEndPage but not kEndSession.
  const struct {
    ApiCall call;
    S state;
    bool allowed;
  } kCases[] = {
      {ApiCall::kStartupIcr, S::kNone, true},
      {ApiCall::kStartupIcr, S::kStarted, false},
      {ApiCall::kStartSession, S::kStarted, true},
      {ApiCall::kStartSession, S::kSessionOpen, false},
      {ApiCall::kStartSession, S::kStarted | S::kFatalError, false},
      {ApiCall::kEngineShutdown, S::kStarted | S::kFatalError, true},
      {ApiCall::kEngineShutdown, S::kSessionOpen, false},
      {ApiCall::kRecognizeZone, S::kReadyToRecognize, false},
      {ApiCall::kRecognizeZone, S::kReadyToRecognize | S::kImageLoaded, true},
      {ApiCall::kEndPage, S::kSessionOpen | S::kReadyToRecognize, false},
      {ApiCall::kEndSession, S::kSessionOpen | S::kReadyToRecognize, true},
      {ApiCall::kResetAcquisition, S::kSessionOpen | S::kAcquisitionSetUp, false},
      {ApiCall::kCreateZone, S::kNone, true},
      {ApiCall::kCreateZone, S::kRecognizing, false},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(testing::Message() << static_cast<int>(c.call) << " in state " << std::hex
                                    << static_cast<uint32_t>(c.state));
    Enter(c.state);
    EXPECT_EQ(ApiStateCheck(c.call), c.allowed ? 0 : kNotAllowed);
  }
}

TEST_F(Status, ScopeHoldsItsBitAlone) {
  Enter(EngineState::kSessionOpen);
  {
    const StateScope writing(EngineState::kWritingOutput);
    // kWritingOutput is one of the busy bits. When the scope ends it goes alone: kEndPage still
    // needs kSessionOpen and finds it.
    EXPECT_EQ(ApiStateCheck(ApiCall::kEndPage), kNotAllowed);
  }
  EXPECT_EQ(ApiStateCheck(ApiCall::kEndPage), 0);
}

TEST_F(Status, EveryCodePageFitsUntilDataIsLoaded) {
  // StatusInit has left kCodePage at 0, which stands for no data.
  EXPECT_TRUE(CodePageMatches(1251));
  StatusSet(StatusWord::kCodePage, 1250);
  EXPECT_FALSE(CodePageMatches(1251));
  EXPECT_TRUE(CodePageMatches(1250));
}

}  // namespace
}  // namespace dorvane
