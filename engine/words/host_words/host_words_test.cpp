/*
 * Checks the exchange with a WordHost that plays a list of answers and notes the questions put to
 * it. Brackets in these notes mark the letters in focus, so "co[r]ner" asks about the third. Ask
 * offers a word and collects it at once; where a test does the two apart, it shows that an answer
 * reaches the letters only on collection. The last tests cover a silent host, the limits, and the
 * raw numbers and bits that the host gets.
 */
#include "engine/words/host_words/host_words.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "engine/runtime/error.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "testkit/made_word.h"
#include "testkit/word_host.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;
using testkit::WordHost;
using Code = HostWordCode;

constexpr int kNotAllowed = Result(EngineError::kNotAllowed);

// With ink. Capitals stand for doubtful small letters: "coRNer".
class InkedWord : public MadeWord {
 public:
  explicit InkedWord(const std::string& text) : MadeWord(Readings(text)) {
    int i = 0;
    for (const char c : text) {
      Letter& inked = letter(i++);
      // Each letter is filled with ink up to its box, as the focus grows only onto letters with
      // ink.
      inked.glyph.Reset(inked.box.Width(), inked.box.Height());
      inked.glyph.pixels.assign(inked.glyph.pixels.size(), 1);
      if (c < 'a') inked.flags |= kSuspect;
    }
  }

 private:
  static std::vector<std::string> Readings(const std::string& text) {
    std::vector<std::string> readings;
    // Setting bit 32 makes a capital small: 'R' is 0x52, 'r' is 0x72. Each letter gets a single
    // guess.
    for (const char c : text)
      readings.push_back(std::string(1, static_cast<char>(c | 32)) + " 700");
    return readings;
  }
};

class HostWords : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }
  // The engine keeps a plain pointer to the waiting word, while the words here live only as long
  // as their test.
  void TearDown() override { ReadingState::ForgetAll(); }

  // Offers the word and takes it back.
  static std::string Ask(MadeWord& word) {
    WordChunk* offered = word.get();
    EXPECT_EQ(HostWordOffer(offered), 0);
    // Nothing waited before, so null comes back in the place of the word.
    EXPECT_EQ(offered, nullptr);
    EXPECT_EQ(HostWordPendingWord(), word.get());
    EXPECT_EQ(HostWordCollect(), word.get());
    EXPECT_EQ(HostWordPendingWord(), nullptr);
    return word.Text();
  }

 private:
  testkit::WordReader reader_;
};

TEST_F(HostWords, TheFocusGoesWhereTheHostWants) {
  // In the second case the focus grows from r to letters 3 and 4, and "m" replaces both: "comer".
  // In "CorNer" the "k" replaces letters 1 to 3, so moving right lands on n, letter 4. The "xx"
  // sent with kRestart is lost, as the map is built anew. In "corner" no letter is doubtful: the
  // focus starts at letter 1 and stays there, having nothing to its left.
  const struct {
    const char* word;
    std::vector<WordHost::Answer> answers;
    std::vector<std::string> questions;
    const char* text;
  } cases[] = {
      {"coRNer", {{Code::kDone}}, {"co[r]ner"}, "corner"},
      {"coRNer", {{Code::kGrowRight}, {Code::kDone, "m"}}, {"co[r]ner", "co[rn]er"}, "comer"},
      {"coRNer", {{Code::kNextGroup, "x"}, {Code::kNextGroup}}, {"co[r]ner", "cox[n]er"}, "coxner"},
      {"CorNer",
       {{Code::kMoveRight}, {Code::kGrowRight}, {Code::kGrowLeft}, {Code::kMoveRight, "k"}},
       {"[c]orner", "c[o]rner", "c[or]ner", "[cor]ner", "k[n]er"},
       "kner"},
      {"corNer",
       {{Code::kMoveLeft}, {Code::kRestart, "xx"}, {Code::kCancel}},
       {"cor[n]er", "co[r]ner", "cor[n]er"},
       "corner"},
      {"corner",
       {{Code::kMoveLeft}, {Code::kGrowLeft}},
       {"[c]orner", "[c]orner", "[c]orner"},
       "corner"},
      {"Mill", {{Code::kAccept, "hi"}}, {"[m]ill"}, "hiill"},
  };
  for (const auto& [text, answers, questions, expected] : cases) {
    WordHost host(answers);
    InkedWord word(text);
    EXPECT_EQ(Ask(word), expected);
    EXPECT_EQ(host.questions, questions) << text;
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      // Holds after kCancel too, and for letters that were never in focus, like the n of the first
      // case.
      EXPECT_FALSE(letter->HasFlags(kSuspect));
      EXPECT_EQ(letter->guesses->confidence, kFullConfidence);
    }
    // Even "kner" and "hiill" end up marked as matched.
    EXPECT_NE(word->flags & kMatchedLexicon, 0u);
  }
}

// The host reads the whole word: its characters find their letters by themselves.
TEST_F(HostWords, WholeWordsAreAligned) {
  // Letters are joined, split or read anew to fit the answer: r and n share the m of "map", the m
  // between c and e becomes "orn", and the i of the last case takes its own second guess, l. The
  // dot that "ab" leaves out remains as a letter with code 1.
  const struct {
    std::vector<std::string> letters;
    const char* answer;
    std::vector<std::string> expected;
  } cases[] = {
      {{"c 900", "a 900", "t 900"}, "cat", {"c", "a", "t"}},
      {{"c 900", "o 900", "t 900"}, "cat", {"c", "a", "t"}},
      {{"r 500", "n 500", "a 900", "p 900"}, "map", {"m", "a", "p"}},
      {{"c 900", "m 400", "e 900"}, "corne", {"c", "orn", "e"}},
      {{"a 900", ". 300", "b 900"}, "ab", {"a", "\x01", "b"}},
      {{"i 900 l 800", "t 900"}, "lt", {"l", "t"}},
  };
  for (const auto& [letters, answer, expected] : cases) {
    WordHost host({{Code::kDone, answer}}, true);
    MadeWord word(letters);
    Ask(word);
    std::vector<std::string> readings;
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      readings.emplace_back(letter->guesses->Text());
    }
    EXPECT_EQ(readings, expected) << answer;
  }
}

TEST_F(HostWords, AnyAnswerDoesNoHarm) {
  // The fixed seed gives the same 300 rounds on each run, so a failure can be repeated.
  std::mt19937 random(1);
  const auto below = [&random](size_t count) { return random() % count; };
  for (int round = 0; round < 300; ++round) {
    std::vector<WordHost::Answer> answers(below(6));
    for (auto& [code, text] : answers) {
      // The codes run from 0 to 10, and 10 is none that HostWordSetAnswer accepts.
      code = static_cast<Code>(below(11));
      // Up to seven characters, more than the five that a group may get. A 0 can be among them,
      // which ends the reply early.
      for (size_t length = below(8); length > 0; --length) {
        text += below(4) == 0 ? ' ' : static_cast<char>(below(2) == 0 ? below(256) : 'a');
      }
    }
    // Even rounds go by whole words, odd ones group by group.
    WordHost host(answers, round % 2 == 0);
    host.wanted_image = {.rows = static_cast<int32_t>(1 + below(80)),
                         .columns = static_cast<int32_t>(1 + below(80)),
                         .frame_style = static_cast<int32_t>(below(3)),
                         .range = static_cast<int32_t>(below(2)),
                         .ruler = static_cast<uint16_t>(below(2))};
    std::string text;
    // One to nine letters, of which B and D are doubtful.
    for (size_t length = 1 + below(9); length > 0; --length) text += "aBcDi"[below(5)];
    InkedWord word(text);
    Ask(word);
    EXPECT_NE(word->letters, nullptr);
  }
}

TEST_F(HostWords, TheExchangeIsOneWordBehind) {
  // Played in this order: "x" for the first word, a restart from the second, "y" for the first
  // again, "z" for the second.
  WordHost host({{Code::kDone, "x"}, {Code::kRestart}, {Code::kDone, "y"}, {Code::kDone, "z"}},
                true);
  MadeWord first = MadeWord::Of("a"), second = MadeWord::Of("b");
  WordChunk* offered = first.get();
  EXPECT_EQ(HostWordOffer(offered), 0);
  EXPECT_EQ(offered, nullptr);
  // The x is only in the map so far.
  EXPECT_EQ(first.Text(), "a");
  offered = second.get();
  EXPECT_EQ(HostWordOffer(offered), 0) << "the host goes back to the first word meanwhile";
  EXPECT_EQ(offered, first.get());
  // The second reading started from the letters again, so y took the place of x, which never
  // reached the word.
  EXPECT_EQ(first.Text(), "y");
  EXPECT_EQ(host.questions, (std::vector<std::string>{"[a]", "[b]", "[a]", "[b]"}));

  HostWordExchangeRun();
  EXPECT_EQ(host.questions.size(), 4u) << "nobody has asked for it";
  // Outside of a request kDone is refused, but kRestart is noted, and the next HostWordExchangeRun
  // asks about the second word, which is the one waiting now.
  EXPECT_EQ(HostWordSetAnswer({Code::kDone}), kNotAllowed);
  EXPECT_EQ(HostWordSetAnswer({Code::kRestart}), 0);
  HostWordExchangeRun();
  EXPECT_EQ(host.questions.size(), 5u);
  EXPECT_EQ(HostWordCollect(), second.get());
}

TEST_F(HostWords, AHostThatSaysNothingChangesNothing) {
  WordHost host;
  // Shuts the request without an answer, so kCancel stands and the dialog ends after one question,
  // though the N is doubtful too.
  host.also = [] { StateClear(EngineState::kHostExchangePending); };
  InkedWord word("coRNer");
  EXPECT_EQ(Ask(word), "corner");
  EXPECT_EQ(host.questions.size(), 1u);

  // One letter above the limit of 100 in HostWordMap::Build, so the word comes back and nothing is
  // asked.
  std::string text(101, 'i');
  MadeWord long_word = MadeWord::Of(text);
  WordChunk* offered = long_word.get();
  EXPECT_EQ(HostWordOffer(offered), 0);
  EXPECT_EQ(offered, long_word.get()) << "too long to be told";
  EXPECT_EQ(host.questions.size(), 1u);
}

TEST_F(HostWords, WhatTheHostSeesAndMayDo) {
  WordHost host;
  InkedWord word("aB");
  uint32_t size = 0;
  EXPECT_EQ(HostWordGetImage({}, size), kNotAllowed);
  host.wanted_image = {.rows = 15, .columns = 44, .frame_style = 1, .ruler = 0};
  host.also = [&] {
    constexpr int kBadReply = Result(EngineError::kBadHostReply);
    constexpr int kBadArgument = Result(EngineError::kBadArgument);
    // One side alone is refused, as is a negative one.
    EXPECT_EQ(HostWordGetImage({.rows = 10}, size), kBadArgument);
    EXPECT_EQ(HostWordGetImage({.rows = -1, .columns = 5}, size), kBadArgument);
    // One above kRewind, the highest code that a host may send.
    EXPECT_EQ(HostWordSetAnswer({static_cast<Code>(10)}), kBadArgument);
    // 24 bytes are 6 characters, one more than a group may get.
    std::vector<uint8_t> reply(24, 'x');
    MemStream long_reply(reply, 24);
    EXPECT_EQ(HostWordWriteReply(long_reply), kBadReply);
    EXPECT_EQ(HostWordSetAnswer({Code::kRewind}), 0);
    // After kRewind the request can be read from its start; its 20 bytes leave part of the 100
    // unused, so the stream is not at its end.
    std::vector<uint8_t> room(100);
    MemStream again(room);
    EXPECT_EQ(HostWordReadRequest(again), 0);
    EXPECT_FALSE(again.AtEnd());
  };
  EXPECT_EQ(Ask(word), "ab");
  constexpr uint32_t kLetter = kRequestWord | kRequestLetter;
  // The count of 3 takes in the space, which carries no flags. Only the b is doubtful, so it alone
  // is in focus.
  EXPECT_EQ(host.request,
            (std::vector<uint32_t>{512, 3, kLetter | 'a',
                                   kLetter | kRequestDoubtful | kRequestFocus | 'b', ' '}));
  // The focus begins at 23 and is 20 wide, so it ends at 43, the right edge of the word.
  EXPECT_EQ(host.boxes, (std::array<uint32_t, 9>{0, 0, 43, 30, 23, 0, 20, 30, 0}));
  // Half as large as on the page: the first letter dotted, the second one solid.
  ASSERT_EQ(host.image.size(), 15u * 8);
  // A row has 8 bytes for its 44 columns. In the first one 0x88 and the top bit of 0x9F are dots
  // at columns 0, 4 and 8. From column 11, half of 23 rounded down, ten bits run on through 0xF8
  // to column 20: half the width of the second letter.
  const std::vector<uint8_t> row(host.image.begin(), host.image.begin() + 4);
  EXPECT_EQ(row, (std::vector<uint8_t>{0x88, 0x9F, 0xF8, 0}));
}

}  // namespace
}  // namespace dorvane
