/*
 * Sends what a document has learnt through an export and back, and checks that the second export
 * equals the first. Export drains the text in portions as a host would. The other tests cover the
 * chosen form, rewinding, and damaged input, which must leave the session as it was and usable.
 */
#include "engine/api/format_streams.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/api/page_text.h"
#include "engine/document/page_document.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/runtime/trace.h"
#include "testkit/data_writer.h"
#include "testkit/engine_fixture.h"
#include "testkit/random_page.h"

namespace dorvane {
namespace {

class FormatStreams : public testkit::EngineSessionTest {
 protected:
  static std::string Export(int mode) {
    const int size = FaExportStart(mode);
    std::string text;
    // A text of 2,300 bytes takes three turns. An error or an empty portion breaks the loop, which
    // would not end otherwise, and the size check below then fails.
    while (static_cast<int>(text.size()) < size) {
      std::vector<uint8_t> room(1000);
      MemStream stream(room);
      const int taken = FaExportRead(stream);
      if (taken < 1) break;
      text.append(room.begin(), room.begin() + taken);
    }
    EXPECT_EQ(static_cast<int>(text.size()), size);
    return text;
  }
};

TEST_F(FormatStreams, WhatWasLearntGoesToAnotherSession) {
  for (unsigned seed = 1; seed <= 20; ++seed) {
    const testkit::RandomPage page(seed);
    ASSERT_EQ(D_AnalyzePageText(), 0);
    // A letter of another code page in a font's name doesn't end the text.
    DocFont& font = CurrentDocument().fonts[3] = CurrentDocument().fonts[0];
    // As a signed char 0xFF is -1, the value that the import uses for no byte. It has to travel as
    // 255.
    font.name = {'\xFF', 'x'};
    font.is_used_on_page = true;
    const std::string text = Export(2);
    EXPECT_NE(text.find("\xFFx"), std::string::npos);
    ASSERT_EQ(EndSession(), 0);
    ASSERT_EQ(D_StartSession(), 0);
    testkit::DataStream stream(text);
    ASSERT_EQ(FaStateLoad(stream), 0);
    // Mode -1 repeats the form of Export(2), which the change of session has not reset.
    ASSERT_TRUE(Export(-1) == text) << "page " << seed;
  }
}

TEST_F(FormatStreams, TheFormAndWhatWaits) {
  const std::string plain = Export(0);
  EXPECT_TRUE(plain.ends_with("\nEND\n"));
  EXPECT_EQ(Export(-1), plain);
  EXPECT_EQ(FaExportStart(3), Result(EngineError::kBadArgument));

  std::vector<uint8_t> room(10);
  MemStream nothing(room);
  EXPECT_EQ(FaExportRead(nothing), Result(EngineError::kNothingToOutput));
  // The text must be longer than the 10-byte room: its last byte would drop it, and ExportRewind
  // would have nothing to go back to.
  EXPECT_GT(FaExportStart(0), 100);
  for (int i = 0; i < 2; ++i) {
    MemStream stream(room);
    EXPECT_EQ(FaExportRead(stream), 10);
    EXPECT_EQ(std::string(room.begin(), room.end()), plain.substr(0, 10));
    ExportRewind();
  }
}

// A paragraph of the text holds what the document had learnt before.
TEST_F(FormatStreams, DamagedTextLeavesTheSessionAsItWas) {
  const testkit::RandomPage page(1);
  ASSERT_EQ(D_AnalyzePageText(), 0);
  const std::string before = Export(2);
  const std::string damaged = "END\nppd\nppdfz=1 1 0 0 0 0\nendppd\nbi=1\nnews=1\n";
  // The second turn shows that the first failure left no fatal state behind that would refuse the
  // call. The cause can still be read afterwards.
  for (int i = 0; i < 2; ++i) {
    testkit::DataStream stream(damaged);
    EXPECT_EQ(FaStateLoad(stream), Result(EngineError::kMalformedData));
    EXPECT_EQ(StatusGet(StatusWord::kFatalStep),
              static_cast<int>(FatalStepCode::kBadFormatAnalysis));
    EXPECT_EQ(Export(2), before);
  }

  // Here the fatal step comes from the stream and not from the text. The load reports the same
  // error, but the fatal state is not forgiven, so the session can't be ended.
  struct FailingStream : EngineStream {
    int GetByte() override {
      ReportFatalStep(FatalStepCode::kOutputBuffer);
      return -1;
    }
  } failing;
  EXPECT_EQ(FaStateLoad(failing), Result(EngineError::kMalformedData));
  EXPECT_EQ(EndSession(), Result(EngineError::kNotAllowed)) << "not the data alone";
}

TEST_F(FormatStreams, DamagedTextIsRefusedOrDoesNoHarm) {
  const std::string nothing = Export(2);
  const testkit::RandomPage page(1);
  ASSERT_EQ(D_AnalyzePageText(), 0);
  const std::string whole = Export(2);
  const auto load = [](const std::string& text) {
    EXPECT_EQ(EndSession(), 0);
    EXPECT_EQ(D_StartSession(), 0);
    testkit::DataStream stream(text);
    return FaStateLoad(stream);
  };
  // This is the position just behind the last END. Every shorter text lacks at least its final
  // letter and must be refused.
  const size_t end = whole.rfind("END") + 3;
  constexpr size_t kStep = 7;
  for (size_t length = 0; length < end; length += kStep) {
    ASSERT_EQ(load(whole.substr(0, length)), Result(EngineError::kMalformedData)) << length;
    ASSERT_EQ(Export(2), nothing) << length;
  }
  constexpr int kChanges[] = {1, 0x10, 0x80};
  for (size_t at = 0; at < end; at += kStep) {
    std::string changed = whole;
    // One bit is flipped. As 7 % 3 is 1, the three masks take turns: position 0 gets 1, 7 gets
    // 0x10, 14 gets 0x80.
    changed[at] = static_cast<char>(changed[at] ^ kChanges[at % std::size(kChanges)]);
    // A changed text may still be valid, so neither result is an error. If it was loaded,
    // exporting it must work too.
    if (load(changed) == 0) Export(2);
  }
}

}  // namespace
}  // namespace dorvane
