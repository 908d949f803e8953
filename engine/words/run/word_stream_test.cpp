/*
 * Reads drawn pages whole, with and without a cancel in the middle, and checks the text and that
 * no record stays alive. The FinishedLines tests go round recognition: lines built by hand are
 * filed in their zones, which are marked as prepared, and ReadAll turns what NextRecognizedWord
 * gives into one string whose order is compared. The fixture starts a run before each test and
 * ends it afterwards, so lines must be filed in between.
 */
#include "engine/words/run/word_stream.h"

#include <gtest/gtest.h>

#include "engine/classify/letter.h"
#include "engine/runtime/trace.h"
#include "engine/words/building/zone_text_lines.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawText;
using testkit::PageImage;
using testkit::WordReader;

TEST(WordStream, ReadsDrawnLines) {
  WordReader reader;
  const std::string text = "The quick brown fox jumps over\nthe lazy dog and runs away\n";
  EXPECT_EQ(reader.ReadTrueLines(DrawText(text)), text);
  EXPECT_EQ(reader.live_records(), 0);
}

TEST(WordStream, CancelledRunsLeaveNothing) {
  WordReader reader;
  // Static, so that the hook can count it down without a capture.
  static int steps_left;
  steps_left = 12;
  SetInteractionHook([](TraceStepCode) {
    // The count goes on below zero, so the cancel is requested at the twelfth step and not again.
    if (--steps_left == 0) StateSet(EngineState::kCancelRequested);
  });
  const std::string text = "The quick brown fox\njumps over\nthe lazy dog\nand runs away\n";
  const std::string read = reader.ReadTrueLines(DrawText(text));
  // Taken back before the checks, so that neither the hook nor the request is left for later
  // tests.
  SetInteractionHook(nullptr);
  StateClear(EngineState::kCancelRequested);
  EXPECT_LT(read.size(), text.size());
  EXPECT_EQ(reader.live_records(), 0);
}

// Finished lines in their zones, handed out without any recognition.
class FinishedLines : public testing::Test {
 protected:
  void SetUp() override {
    LineRecReset([] { return 0; });
  }
  void TearDown() override {
    LineRecRelease();
    // Nothing may be left after the release, whether ReadAll took the filed lines or not.
    EXPECT_EQ(PoolsLiveCount(kPassLifetime), 0);
  }

  // Each word is given by its letters, which stand in cells of 20 columns.
  void AddLine(int zone, int top, const std::vector<std::string>& words) {
    TextLineRec* line = LineAlloc();
    line->estimate = EstimateCreate();
    int left = 0;
    for (const std::string& text : words) {
      WordChunk* word = WordAlloc();
      word->zone_id = static_cast<uint16_t>(zone);
      word->previous = line->last_word;
      (line->last_word != nullptr ? line->last_word->next : line->first_word) = word;
      line->last_word = word;
      // Points at the link to fill next, first the word's own and then that of the latest letter,
      // so the first letter needs no case of its own.
      Letter** end = &word->letters;
      for (const char code : text) {
        Letter* letter = *end = LetterAlloc();
        end = &letter->next;
        letter->box = {left, top, left + 15, top + 30};
        letter->guesses = GuessAlloc();
        GuessSetText(*letter->guesses, {&code, 1});
        left += 20;
      }
      WordBoxFromLetters(*word);
      // With the step after the last letter this leaves 25 columns between words, against 5
      // between letters: "d" ends at 15 and "e" begins at 40.
      left += 20;
    }
    LineBoxFromWords(*line);
    ZoneTextLineFile(zone, *line);
    ZoneSetFlags(zone, ZoneFlag::kWordsPrepared);
  }

  // What the stream gives until the page ends: words, '|' for the end of a line, and the zones that
  // end.
  static std::string ReadAll() {
    std::string all;
    for (;;) {
      WordChunk* word = nullptr;
      int zone = 0;
      switch (NextRecognizedWord(word, zone)) {
        case WordResult::kWord:
          for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
            all += letter->guesses->Text();
          }
          EXPECT_EQ(word->next, nullptr);
          EXPECT_NE(word->line, nullptr);
          WordFree(word);
          break;
        case WordResult::kLineEnd:
          all += '|';
          break;
        case WordResult::kZoneEnd:
          all += std::to_string(zone);
          break;
        case WordResult::kPageEnd:
          return all;
        default:
          break;
      }
      all += ' ';
    }
  }

  testkit::ZonedPage page_{PageImage(1000, 600)};
};

TEST_F(FinishedLines, ComeFromTopToBottomZoneByZone) {
  const int first = page_.AddZone({0, 0, 400, 599});
  const int second = page_.AddZone({500, 0, 999, 599});
  ASSERT_EQ(first, 1);
  ASSERT_EQ(second, 2);
  // Filed in the reverse of the reading order, so the result can't come from the order of filing.
  AddLine(second, 100, {"fg"});
  AddLine(first, 200, {"d", "e"});
  AddLine(first, 100, {"a", "b", "c"});
  EXPECT_EQ(ReadAll(), "a b c | d e | 1 fg | 2 ");
}

// A large initial reaches down beside the lines below its own, which may be finished before it.
TEST_F(FinishedLines, InitialsBeginTheTopmostLineBesideThem) {
  const int zone = page_.AddPageZone();
  AddLine(zone, 100, {"Q", "a"});
  TextLineRec* const line = kZoneTextLines.Get(zone);
  ZoneTextLineUnlink(zone, *line);
  line->first_word->marks |= kBlobSpecialFragment;
  line->box.bottom = 220;
  // This line ends at 170, above the lower edge of the initial's line at 220, but the top of that
  // one at 100 puts "Q a" first.
  AddLine(zone, 140, {"b"});
  ZoneTextLineFile(zone, *line);
  EXPECT_EQ(ReadAll(), "Q a | b | 1 ");
}

TEST_F(FinishedLines, HostsPartWordsBehindALetter) {
  const int zone = page_.AddPageZone();
  AddLine(zone, 100, {"abcde"});
  Letter* second = kZoneTextLines.Get(zone)->first_word->letters->next;
  // The host's split mark on the "b" ends a word behind it. No '|' comes between the parts, as
  // they stay in one line.
  second->guesses->marks |= kSplitMark;
  second->guesses->sources |= kFromHost;
  EXPECT_EQ(ReadAll(), "ab cde | 1 ");
}

}  // namespace
}  // namespace dorvane
