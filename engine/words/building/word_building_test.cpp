#include "engine/words/building/word_building.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "engine/classify/letter.h"
#include "engine/lines/next_line.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/records/word_records.h"
#include "engine/zones/zone_row_scan.h"
#include "testkit/blob_chain.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::LetterBoxes;
using testkit::MakeBlobChain;
using testkit::PageImage;

class WordBuilding : public testing::Test {
 protected:
  void SetUp() override {
    SetWordHooks({.word_building = WordReleaseCurrent});
    ReadingState::ForgetAll();
    ZoneLineIterStart([] { return 0; });
  }
  void TearDown() override {
    LinePoolRelease();
    SetWordHooks({});
    ReadingState::ForgetAll();
    EXPECT_EQ(PoolsLiveCount(kPassLifetime), 0);
  }

  // How many blobs the words have that come out of a line.
  std::vector<int> WordSizes(const std::vector<Rect>& boxes) {
    BuildLine(boxes);
    std::vector<int> sizes;
    marks_.clear();
    WordChunk* word = nullptr;
    while (LinePrepare(word) == WordResult::kWord) {
      sizes.push_back(WordBlobCount(*word));
      marks_.push_back(word->marks);
    }
    return sizes;
  }

  void BuildLine(const std::vector<Rect>& boxes) {
    Blob* const blobs = MakeBlobChain(boxes, zone_);
    for (Blob* blob = blobs; blob != nullptr; blob = blob->next) {
      const bool is_dash = blob->box.Width() > 2 * blob->box.Height();
      if (is_dash) blob->pixel_count = blob->box.Width() * blob->box.Height();
    }
    LineWordsBuild({.blobs = blobs, .zone_id = zone_, .references = {}});
  }

  testkit::ZonedPage page_{PageImage(1000, 300)};
  int zone_ = page_.AddPageZone();
  std::vector<uint16_t> marks_;
};

std::vector<Rect> WithDots(std::vector<Rect> boxes, int count) {
  int left = boxes.back().right + 15;
  for (int i = 0; i < count; ++i, left += 20) boxes.push_back({left, 126, left + 4, 130});
  return boxes;
}

TEST_F(WordBuilding, CutsAtWordGapsAndSetsLeadersApart) {
  const std::vector<Rect> text = LetterBoxes({0, 4, 4, 4, 16, 4, 4, 4, 4, 16, 4, 4});
  EXPECT_EQ(WordSizes(text), (std::vector{4, 5, 3}));

  EXPECT_EQ(WordSizes(WithDots(text, 5)), (std::vector{4, 5, 3, 5}));
  EXPECT_EQ(marks_.back(), kLeaderWord);

  WordSizes(WithDots(text, 4));
  EXPECT_EQ(std::count(marks_.begin(), marks_.end(), kLeaderWord), 0);

  // Two dots that run together.
  std::vector<Rect> joined = WithDots(text, 4);
  const int next = joined.back().right + 16;
  joined.push_back({next, 126, next + 24, 130});
  joined.push_back({next + 40, 126, next + 44, 130});
  EXPECT_EQ(WordSizes(joined), (std::vector{4, 5, 3, 6}));
  EXPECT_EQ(marks_.back(), kLeaderWord);

  // Most of them run together.
  std::vector<Rect> worn = text;
  const int start = text.back().right + 15;
  for (const auto& [left, right] :
       {std::pair(0, 30), {32, 100}, {102, 106}, {108, 112}, {114, 132}}) {
    worn.push_back({start + left, 126, start + right, 130});
  }
  EXPECT_EQ(WordSizes(worn), (std::vector{4, 5, 3, 5}));
  EXPECT_EQ(marks_.back(), kLeaderWord);

  // Dashes as high as small letters.
  std::vector<Rect> dashes;
  for (int left = 100; left < 500; left += 50) dashes.push_back({left, 100, left + 30, 112});
  EXPECT_EQ(WordSizes(dashes), std::vector{8});
  EXPECT_EQ(marks_.back(), kLeaderWord);

  // A page number close to the dots, with a speck on their row beside it.
  std::vector<Rect> entry = WithDots(text, 5);
  const int right = entry.back().right;
  entry.push_back({right + 6, 100, right + 22, 130});
  entry.push_back({right + 24, 126, right + 28, 130});
  EXPECT_EQ(WordSizes(entry), (std::vector{4, 5, 3, 5, 2}));

  // Four dots and a quotation mark above them.
  std::vector<Rect> quoted = text;
  for (int i = 0, left = text.back().right + 6; i < 6; ++i, left += 8) {
    quoted.push_back(i < 4 ? Rect{left, 128, left + 2, 130} : Rect{left, 100, left + 2, 106});
  }
  WordSizes(quoted);
  EXPECT_EQ(std::count(marks_.begin(), marks_.end(), kLeaderWord), 0);
}

// A worn rule of a form would join the words under it, and the corner of a frame the first two. The
// stroke of a logo would join the last two.
TEST_F(WordBuilding, RulesAndFramesAreNoneOfTheWords) {
  const std::vector<Rect> text = LetterBoxes({0, 4, 4, 4, 40, 4, 4, 4, 4, 40, 4, 4});
  std::vector<Rect> ruled = text, accented = text;
  for (int left = 90; left < 500; left += 35) ruled.push_back({left, 76, left + 24, 79});
  ruled.push_back({120, 77, 122, 79});  // a crumb between its pieces
  ruled.push_back({140, 60, 290, 140});
  ruled.push_back({350, 88, 500, 98});
  EXPECT_EQ(WordSizes(ruled), (std::vector{4, 5, 3}));

  accented.push_back({100, 93, 120, 96});    // a macron
  accented.push_back({196, 134, 220, 137});  // an underscore
  EXPECT_EQ(WordSizes(accented), (std::vector{6, 5, 3}));
}

TEST_F(WordBuilding, LowLinesAreNoText) {
  EXPECT_EQ(WordSizes({{100, 100, 140, 104}, {200, 100, 240, 104}}), std::vector<int>());
}

TEST_F(WordBuilding, UpperLinesComeFirst) {
  BuildLine({{10, 200, 30, 230}});
  BuildLine({{10, 100, 30, 130}});
  EXPECT_TRUE(LinePreparationPending(zone_, 150));
  WordChunk* word = nullptr;
  ASSERT_EQ(LinePrepare(word), WordResult::kWord);
  EXPECT_EQ(word->box.top, 100);
  EXPECT_FALSE(LinePreparationPending(zone_, 150));
  EXPECT_TRUE(LinePreparationPending(zone_, 250));
}

Letter* AddLetter(WordChunk& word, int left) {
  Letter* letter = LetterAlloc();
  letter->box = {left, 100, left + 20, 130};
  Letter** link = &word.letters;
  while (*link != nullptr) link = &(*link)->next;
  return *link = letter;
}

// Joining a word with one that hasn't been handed out yet must not lose the rest of the line.
TEST_F(WordBuilding, JoinedWordsStayInTheirLine) {
  BuildLine(LetterBoxes({0, 4, 4, 4, 16, 4, 4, 4, 4, 16, 4, 4}));
  WordChunk* first = nullptr;
  ASSERT_EQ(LinePrepare(first), WordResult::kWord);
  first->flags = 0;  // its passes have begun
  WordChunk* second = first->next;
  WordChunk* third = second->next;
  Letter* left = AddLetter(*first, 100);
  Letter* right = AddLetter(*second, 200);
  WordJoinNext(*first, second);
  EXPECT_EQ(second, nullptr);
  EXPECT_EQ(WordBlobCount(*first), 9);
  EXPECT_EQ(first->letters, left);
  EXPECT_EQ(left->next, right);
  EXPECT_EQ(first->next, third);
  EXPECT_EQ(third->previous, first);

  WordChunk* next = nullptr;
  ASSERT_EQ(LinePrepare(next), WordResult::kWord);
  EXPECT_EQ(next, third);

  // The one on the left joins in from there, and without letters on one side none stay.
  WordJoinKeepFont(*third, first);
  EXPECT_EQ(third->line->first_word, third);
  EXPECT_EQ(third->letters, nullptr);
  EXPECT_EQ(WordBlobCount(*third), 12);
  EXPECT_EQ(third->box.left, 100);
}

TEST_F(WordBuilding, WordsCountUpToManyLetters) {
  WordChunk* word = WordAlloc();
  EXPECT_EQ(WordLetterCount(*word), 0);
  for (int i = 0; i < 110; ++i) {
    Letter* letter = LetterAlloc();
    letter->next = word->letters;
    word->letters = letter;
  }
  EXPECT_EQ(WordLetterCount(*word), kManyLetters);
  WordFree(word);
}

}  // namespace
}  // namespace dorvane
