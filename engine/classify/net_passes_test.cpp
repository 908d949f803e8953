#include "engine/classify/net_passes.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "engine/classify/character_set.h"
#include "engine/classify/networks.h"
#include "testkit/letter_art.h"
#include "testkit/network_writer.h"

namespace dorvane {
namespace {

using testkit::DataStream;
using testkit::DataWriter;

// What a net answers whatever it sees, by code: from -128 to 127 for outputs from -499 to 499. All
// other codes get the least.
using Answers = std::map<int, int>;

testkit::Network FixedNet(const std::vector<int>& codes, const Answers& answers) {
  testkit::NetworkLayer layer{.inputs = 91, .bias = {}, .weights = {}, .scale = 4 * 384};
  testkit::Network net;
  for (const int code : codes) {
    const auto answer = answers.find(code);
    layer.bias.push_back(static_cast<int8_t>(answer == answers.end() ? -128 : answer->second));
    net.codes.push_back(static_cast<uint16_t>(code));
  }
  layer.weights.resize(91 * codes.size());
  net.layers = {layer};
  return net;
}

class NetPasses : public testing::Test {
 protected:
  void SetUp() override {
    DataWriter writer;
    writer.U8(2).U8(0).U8(3);
    writer.U8('e').Bytes(
        {"\xE9\0\0\0\0\xEB\xE8\0\0\0\0\0\0\0\0", 15});  // acute 1, diaeresis 6, grave 7
    writer.U8('a').Bytes({"\xE1\0\0\0\0\0\0\0\0\0\xE5\0\0\0\0", 15});  // acute 1, ring 11
    writer.U8('c').Bytes({"\0\0\0\0\xE7\0\0\0\0\0\0\0\0\0\0", 15});    // cedilla 5
    const std::string codes =
        "e\xE9\xEB\xE8"
        "a\xE1\xE5"
        "c\xE7"
        "oO1378.";
    writer.U16(static_cast<uint32_t>(codes.size()));
    for (size_t i = 0; i < codes.size(); ++i) {
      const auto code = static_cast<uint8_t>(codes[i]);
      const int key = i < 4 ? 'e' : i < 7 ? 'a' : i < 9 ? 'c' : code == 'o' ? 'o' : 0;
      writer.U16(code).U16(code).U16(0).U8(0).U16(0).U8(key).Text("", 15);
      writer.U16(0).U16(0).U16(0).U16(code == 'O' ? kBlocksDigitNet : 0);
      writer.U32(kDefined | (code == '.' ? kPunctuation : kSmallLetter)).U8(0).U8(0).U8(0).U8(1);
    }
    DataStream stream(writer.bytes);
    ASSERT_EQ(CharsetSectionLoad(0, 1252, stream), 0);
    LoadNets({}, {});

    // A letter with a mark above it.
    letter_.glyph.Reset(12, 20);
    for (int y = 0; y < 20; ++y) {
      for (int x = 3; x < 9; ++x) letter_.glyph.Row(y)[x] = y < 5 || y > 7;
    }
  }
  void TearDown() override {
    LetterFreeContents(letter_);
    NnModelFree();
    CharacterSetsFree();
  }

  static void LoadNets(const Answers& accent, const Answers& digit) {
    NnModelFree();
    DataWriter writer;
    writer.U16(3).U32(0).U16(0).U16(0);
    const testkit::Network confidence = FixedNet({0}, {});
    WriteNetwork(writer, confidence);
    WriteNetwork(writer, confidence);
    // An output behind the last accent counts for nothing.
    WriteNetwork(writer,
                 FixedNet({99, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}, accent));
    WriteNetwork(writer, FixedNet({'1', '3', '7', '8', '9'}, digit));
    DataStream stream(writer.bytes);
    ASSERT_EQ(NnModelLoad(stream), 0);
  }

  void SetReadings(const std::vector<std::pair<std::string, int>>& readings) {
    LetterFreeGuesses(letter_);
    for (const auto& [text, confidence] : readings) {
      GuessInsert(letter_, text, nullptr, confidence, kFromClassifier);
    }
  }
  std::string Readings() const { return testkit::ReadingsOf(letter_); }

  Letter letter_;
};

TEST_F(NetPasses, OutputsBecomeConfidences) {
  const int expected[][2] = {{2000, 1000}, {1999, 999}, {451, 767}, {450, 700}, {0, 200},
                             {-1, 200},    {-499, 101}, {-999, 1},  {-1000, 0}};
  for (const auto& [output, confidence] : expected) {
    EXPECT_EQ(NnOutputToConfidence(output), confidence);
  }
}

TEST_F(NetPasses, AccentsAreAskedForWhereTheUpperPartShowsThem) {
  struct Case {
    std::vector<std::pair<std::string, int>> readings;
    bool expected;
  };
  const Case cases[] = {
      {{}, false},
      {{{"e", 700}}, true},
      {{{"o", 700}}, false},              // has no accents
      {{{".", 700}, {"e", 650}}, false},  // a mark
      {{{"o", 700}, {"e", 400}}, true},
      {{{"o", 700}, {"e", 399}}, false},     // too weak to matter
      {{{"\xE7", 700}, {"c", 650}}, false},  // hangs below
      {{{"\xE7", 700}, {"\xE9", 650}}, false},
      {{{"c", 700}, {"\xE7", 650}}, true},
  };
  for (const Case& c : cases) {
    SetReadings(c.readings);
    EXPECT_EQ(NnPass1Gate(letter_), c.expected) << Readings();
  }
  SetReadings({{"e", 700}});
  letter_.guesses->sources |= kFromPassOneNet;
  EXPECT_FALSE(NnPass1Gate(letter_)) << "once is enough";
}

TEST_F(NetPasses, TheNetChoosesTheAccent) {
  struct Case {
    Answers answers;
    std::vector<std::pair<std::string, int>> readings;
    std::string expected;
  };
  const Case cases[] = {
      // It strengthens the reading with its accent and drops the others.
      {{{1, 127}}, {{"e", 700}, {"\xE9", 650}}, "\xE9 790, e 0"},
      // It brings the letter when no reading had it.
      {{{1, 127}}, {{"e", 700}, {"o", 600}}, "\xE9 702, o 600, e 0"},
      // Without opinion it changes nothing: a plain letter, or too faint an accent.
      {{{0, 127}, {1, 100}}, {{"e", 700}, {"\xE9", 650}}, "e 700, \xE9 650"},
      {{{1, -10}}, {{"e", 700}, {"\xE9", 650}}, "e 700, \xE9 650"},
      // A diaeresis spares weak readings. The dot, which no letter here has, speaks for it.
      {{{13, 127}}, {{"e", 700}, {"\xEB", 650}}, "\xEB 790, e 700"},
      // Three faint accents make a ring, for letters that may have one.
      {{{6, -20}, {11, -20}, {13, -20}}, {{"a", 700}}, "\xE5 702, a 700"},
      {{{6, -20}, {11, -20}, {13, -20}}, {{"e", 700}}, "e 700"},
      {{{99, 127}}, {{"e", 700}}, "e 700"},
      {{{1, 127}}, {{"o", 700}}, "o 700"},  // has a key but no accented forms
  };
  for (const Case& c : cases) {
    LoadNets(c.answers, {});
    SetReadings(c.readings);
    NnPass1(letter_);
    EXPECT_EQ(Readings(), c.expected);
  }
}

TEST_F(NetPasses, OnlyWeakDigitsAreReadAgain) {
  SetReadings({{"3", 700}});
  EXPECT_TRUE(DigitNetGate(letter_));
  SetReadings({{"3", 701}});
  EXPECT_FALSE(DigitNetGate(letter_));
  SetReadings({{"3", 600}, {"O", 500}});
  EXPECT_FALSE(DigitNetGate(letter_)) << "may be a letter";
  SetReadings({{"o", 600}});
  EXPECT_FALSE(DigitNetGate(letter_));
}

TEST_F(NetPasses, TheNetReplacesADigit) {
  struct Case {
    Answers answers;
    std::vector<std::pair<std::string, int>> readings;
    std::string expected;
  };
  const Case cases[] = {
      {{{'1', 127}, {'8', 26}}, {{"3", 600}}, "1 602, 3 600"},
      {{{'1', 127}, {'8', 26}}, {{"3", 600}, {"1", 100}}, "1 602, 3 600"},
      {{{'1', 127}, {'8', 26}}, {{"7", 600}}, "7 600"},  // a 7 needs a clear lead
      {{{'1', 127}}, {{"7", 600}}, "1 602, 7 600"},
      {{{'1', 127}, {'8', 60}}, {{"3", 600}}, "3 600"},
      {{{'9', 127}}, {{"3", 600}}, "3 600"},  // not in the character set
  };
  for (const Case& c : cases) {
    LoadNets({}, c.answers);
    SetReadings(c.readings);
    DigitNetPass(letter_);
    EXPECT_EQ(Readings(), c.expected);
  }
}

}  // namespace
}  // namespace dorvane
