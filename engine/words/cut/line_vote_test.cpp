/*
 * Runs the vote on drawn lines and on made-up words, and checks the verdict, the two answers kept
 * for the page and that the words come out unchanged. Words are drawn and read first, then
 * LineVotePass() is called on one of them and votes for its whole line. Votes add up in state that
 * outlives a call, so each test starts from the fixture's SetUp().
 */
#include "engine/words/cut/line_vote.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/records/word_runs.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;
using testkit::DrawText;
using testkit::TextPage;

class LineVoting : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    // Where the lexicons know the language, a page's first lines need a known word for a verdict;
    // otherwise the count of characters would be enough.
    reader_.SelectEnglish();
    ReadingState::ForgetAll();
    // With a verdict already set, LineVotePass() returns before it counts a line.
    StatusSet(StatusWord::kLineVote, 0);
  }

  static int Verdict() { return StatusGet(StatusWord::kLineVote); }

  testkit::WordReader reader_;
};

// Left and right, top and bottom change places: in an image 100 wide, a box from 10 to 19 goes to
// 80 to 89. Characters and word numbers are reversed to stay in reading order. The page needs at
// least one character.
TextPage HalfTurn(const TextPage& page) {
  TextPage turned = page;
  const int right = page.image.width - 1, bottom = page.image.height - 1;
  for (int y = 0; y <= bottom; ++y) {
    for (int x = 0; x <= right; ++x) turned.image.Set(right - x, bottom - y, page.image.Get(x, y));
  }
  std::reverse(turned.chars.begin(), turned.chars.end());
  const int last_word = page.chars.back().word;
  for (testkit::TrueChar& character : turned.chars) {
    const Rect box = character.box;
    character.box = {right - box.right, bottom - box.bottom, right - box.left, bottom - box.top};
    character.word = last_word - character.word;
    character.baseline = character.box.bottom;
  }
  return turned;
}

// All that a turned reading touches.
std::string Snapshot(const WordChunk& word) {
  std::ostringstream out;
  const auto add = [&out](const Rect& box) {
    out << box.left << ',' << box.top << ',' << box.right << ',' << box.bottom << ' ';
  };
  add(word.box);
  // The pass marks the word it is given as done, which is no damage, so that flag is left out.
  out << word.marks << ' ' << (word.flags & ~kLineVoteDone) << ' ' << DrawnLine::TextOf(word);
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    add(blob->box);
    out << blob->flags << ' ';
    for (const Span& span : blob->spans) {
      out << span.row << ':' << span.first << '-' << span.last << ' ';
    }
  }
  return out.str();
}

TEST_F(LineVoting, SeesWhichWayUpAPageIs) {
  const struct {
    const char* text;
    bool is_upright;
    int verdict;
  } cases[] = {{"Great gables", true, 2},
               {"Great gables", false, 0},  // a few letters don't turn a page
               {"A long line has many letters that look like others upside down", false, -2}};
  for (const auto& [text, is_upright, verdict] : cases) {
    // Cases must not add to each other's sums.
    SetUp();
    const TextPage page = DrawText(text);
    DrawnLine line(is_upright ? page : HalfTurn(page));
    std::vector<std::string> before;
    for (size_t i = 0; i < line.size(); ++i) {
      // The vote scores the letters of every word in the line, so all are read beforehand.
      WordRecognizeStage(line.word(i), kFirstRun);
      before.push_back(Snapshot(*line.word(i)));
    }
    LineVotePass(line.word(0), kFirstRun);
    // Upright takes a sum of 5, upside down one of -10, as long as more lines may come.
    EXPECT_EQ(Verdict(), verdict) << text;
    for (size_t i = 0; i < line.size(); ++i) EXPECT_EQ(Snapshot(*line.word(i)), before[i]);
  }
}

// Some figures read as letters upside down, and the others not at all.
TEST_F(LineVoting, AnAmountAloneTellsTheWayUp) {
  for (const char* family : {"Liberation Serif", "Liberation Sans", "Carlito", "Roboto"}) {
    const TextPage page = DrawText("1,250.00", {.font = testkit::InstalledFont(family)});
    for (const bool is_upright : {true, false}) {
      SetUp();
      DrawnLine line(is_upright ? page : HalfTurn(page));
      WordRecognizeStage(line.word(0), kFirstRun);
      LineVotePass(line.word(0), kFirstRun);
      // This goes by confidence, at least 100 in favour of upside down, so it needs no verdict.
      EXPECT_EQ(LinesReadBetterUpsideDown(), !is_upright) << family;
    }
  }
}

TEST_F(LineVoting, LeadersKeepTheirDots) {
  DrawnLine line(DrawText("up ......"));
  WordRecognizeStage(line.word(0), kFirstRun);
  // The mark makes the vote skip the turned reading, which would leave but one of the dots.
  line.word(1)->marks |= kLeaderWord;
  LineVotePass(line.word(0), kFirstRun);
  EXPECT_EQ(WordBlobCount(*line.word(1)), 6);
  EXPECT_TRUE(line.word(1)->marks & kLeaderWord);
}

TEST_F(LineVoting, LinesAddUpUntilTheyAreClear) {
  // State is kept between the rounds on purpose: 3 is below the 5 required, 3 + 3 is enough.
  for (const int verdict : {0, 2}) {  // three characters each
    testkit::MadeWord word = testkit::MadeWord::Of("bad");
    LineVotePass(word.get(), kFirstRun);
    LineVotePass(word.get(), kFirstRun);  // a line votes once
    EXPECT_EQ(Verdict(), verdict);
    EXPECT_TRUE(LinesHoldKnownWords());
  }
}

// A row of heads in a photograph.
TEST_F(LineVoting, WhatMakesNoWordsTellsNothing) {
  testkit::MadeWord word = testkit::MadeWord::Of("trwwwtrtrf");
  LineVotePass(word.get(), kFirstRun);
  EXPECT_EQ(Verdict(), 0);
  EXPECT_FALSE(LinesHoldKnownWords());
}

TEST_F(LineVoting, WithoutEvidenceAPageIsUpright) {
  testkit::MadeWord word({""});
  LineVotePass(word.get(), kFirstRun);
  EXPECT_EQ(Verdict(), 0);
  // The final run decides before it looks whether the line has voted, and what is still open then
  // counts as upright.
  LineVotePass(word.get(), kFinalRun);
  EXPECT_EQ(Verdict(), 2);
}

}  // namespace
}  // namespace dorvane
