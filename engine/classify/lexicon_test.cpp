/*
 * Tests lexicons by comparing their answers with what is known from elsewhere: a hand-made
 * automaton, a plain map or the bytes from before a change. LexiconFind gives 0 for an unknown
 * word, the classes for a loaded one and the negated classes for one added at run time. Records
 * come from the testkit's writer or are put together byte by byte, and the random tests have fixed
 * seeds, so a failure can be repeated.
 */
#include "engine/classify/lexicon.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "engine/runtime/error.h"
#include "testkit/lexicon_writer.h"

namespace dorvane {
namespace {

using testkit::ArcLists;
using testkit::DataStream;
using testkit::DataWriter;
using testkit::SmallLexicon;

std::optional<Lexicon> Load(const std::string& record) {
  DataStream stream(record);
  return LexiconLoad(stream);
}

// Every text of up to `length` letters.
std::vector<std::string> AllTexts(const std::string& letters, size_t length) {
  std::vector<std::string> texts = {""};
  // The list grows while it is walked: each text gets one more letter, and the walk stops at the
  // first text of full length, because shorter ones come first. Three letters and length 3 give 1
  // + 3 + 9 + 27 = 40 texts.
  for (size_t i = 0; i < texts.size() && texts[i].size() < length; ++i) {
    for (const char letter : letters) texts.push_back(texts[i] + letter);
  }
  return texts;
}

TEST(Lexicon, ReadsTheSmallestAutomatonByteForByte) {
  const std::vector<std::string> words = {"\x04", "\x04\x38"};  // a, an
  ArcLists lists;
  const int first_letters = lists.AddPlainWords(words);
  const testkit::Automaton automaton = testkit::WriteAutomaton(lists, first_letters, 1);
  const uint8_t expected[] = {0x00, 0x41, 0x00, 0x40, 0x01, 0x00, 0x01, 0x42,
                              0x01, 0x00, 0x01, 0x79, 0x01, 0x00, 0x03, 0x45,
                              0x01, 0x00, 0x07, 0x40, 0x01, 0x00, 0x0f};
  EXPECT_EQ(automaton.bytes, std::string(std::begin(expected), std::end(expected)));
  // The root is written last, as the final four of the 23 bytes.
  EXPECT_EQ(automaton.root, 19u);

  const std::vector<std::string> texts = {"a", "an"};
  const std::optional<Lexicon> lexicon = Load(SmallLexicon(texts));
  ASSERT_TRUE(lexicon);
  EXPECT_EQ(LexiconFind(*lexicon, "An"), 1);
  for (const char* text : {"", "n", "ann", "na", "a ", "\xE9"}) {
    EXPECT_EQ(LexiconFind(*lexicon, text), 0) << text;
  }
}

// What other writers may use: links in all lengths, with counts behind them, lists in place of a
// link, lists that go on elsewhere, a table of arcs, a wide character map.
TEST(Lexicon, ReadsEveryFormOfLink) {
  DataWriter record;
  // Moves to an offset by resizing, so the offsets must rise: a smaller one would cut off what is
  // already written behind it.
  const auto at = [&record](size_t offset) -> DataWriter& {
    record.bytes.resize(offset);
    return record;
  };
  at(0x05).U8(2).U8(1).U8(110).U8(120).U8(128).U16(0).U16(92).U16(98);
  at(0x12).U16(154).U16(134).U8(0).U8(40);
  at(0x20).U8(92).U8(0).U8(3).U8(60);
  at(0x2A).U16(100).U16(0).U8(0).U8(1);
  at(0x44).U32(47);
  at(0x52).U8(1);
  at(92).U16(1).U16(19).U16(21).U16(5).U16(102);
  at(102 + 9).U8(0).U16(42);
  at(134).U8(14).U8(0).U8(0).U8(0).U8(0).U8('a').U16(3).U16(148);
  at(148).U8(4).U8(0).U8(8).U8(0).U8(12).U8(0);
  const uint8_t automaton[] = {
      0,                                  // 0
      131, 0,   149, 0,                   // 1: classes 0 and 5
      128, 1,                             // 5: the end of a word
      134, 137, 120, 0, 5,   0,   7, 7,   // 7: a, and in place below it b
      139, 110, 0,   2,                   // 15: b, and the rest at 19
      188, 3,                             // 19: the others in a table
      188, 0,   0,   0, 188, 0,   0, 0,   // 21
      188, 0,   0,   0, 140, 120, 0, 37,  // 29: there is only c
      133, 120, 0,   5, 4,                // 37: a
      128, 120, 0,   7, 4,                // 42: the root
  };
  record.Bytes({reinterpret_cast<const char*>(automaton), sizeof automaton});
  const std::optional<Lexicon> lexicon = Load(record.bytes);
  ASSERT_TRUE(lexicon);
  for (const std::string& text : AllTexts("abc", 3)) {
    const bool is_word = text == "ab" || text == "b" || text == "ca";
    // Classes 0 and 5 are the bits 1 and 32, together 0x21.
    EXPECT_EQ(LexiconFind(*lexicon, text), is_word ? 0x21 : 0) << text;
  }
}

// Words come and go at random. After each change all texts are as a plain map has them.
TEST(Lexicon, TakesWordsAndGivesThemBack) {
  const std::vector<std::string> texts = AllTexts("ab\xE9'", 4);
  std::mt19937 random(5);
  const auto pick = [&](size_t count) { return random() % count; };
  std::vector<std::string> loaded;
  for (int i = 0; i < 60; ++i) loaded.push_back(texts[1 + pick(texts.size() - 1)]);
  std::optional<Lexicon> lexicon = Load(SmallLexicon(loaded, true));
  ASSERT_TRUE(lexicon);
  std::map<std::string, int> as_loaded;
  for (const std::string& word : loaded) as_loaded[word] = 1;

  for (int period = 0; period < 3; ++period) {
    // LexiconCommit brings back the loaded words, so each period begins from them again.
    std::map<std::string, int> words = as_loaded;
    for (int i = 0; i < 150; ++i) {
      const std::string& word = texts[1 + pick(texts.size() - 1)];
      // About one change in four has no classes, which takes the word out, even a loaded one.
      const auto classes = static_cast<uint32_t>(pick(4) == 0 ? 0 : 1 + pick(1023));
      ASSERT_EQ(LexiconInsertWord(*lexicon, word, classes), 0);
      words[word] = -static_cast<int>(classes);
      // All 341 texts are compared only on every fifteenth change, beginning with the first. A
      // text that the map lacks is created there with 0, the answer for an unknown word.
      if (i % 15 != 0) continue;
      for (const std::string& text : texts) ASSERT_EQ(LexiconFind(*lexicon, text), words[text]);
    }
    LexiconCommit(*lexicon);
    for (const std::string& text : texts) ASSERT_EQ(LexiconFind(*lexicon, text), as_loaded[text]);
  }
}

TEST(Lexicon, RefusesWordsThatItCannotHold) {
  const std::vector<std::string> words = {"a"};
  std::optional<Lexicon> fixed = Load(SmallLexicon(words));
  std::optional<Lexicon> lexicon = Load(SmallLexicon(words, true));
  ASSERT_TRUE(fixed && lexicon);
  const int refused = Result(EngineError::kOutOfMemory);
  // The same words written without the second argument true make a lexicon that takes no more.
  EXPECT_EQ(LexiconInsertWord(*fixed, "b", 1), refused);
  EXPECT_EQ(LexiconInsertWord(*lexicon, "b c", 1), refused);
  EXPECT_EQ(LexiconInsertWord(*lexicon, std::string(159, 'b'), 1), refused);
  EXPECT_EQ(LexiconInsertWord(*lexicon, std::string(158, 'b'), 1), 0);
  // The limit is 158 codes: 79 letters of two codes just fit, and 80 would need 160.
  EXPECT_EQ(LexiconInsertWord(*lexicon, std::string(79, '\xE9'), 1), 0) << "two codes a letter";
  EXPECT_EQ(LexiconInsertWord(*lexicon, std::string(80, '\xE9'), 1), refused);

  // Different words until it is full; those that were taken stay.
  int count = 0;
  const auto word = [](int number) {
    std::string text(120, 'a');
    // The letters come from a running product modulo 65521, so the same number makes the same word
    // again when the words are checked below. From 1 come 31 and 961, hence "f" and "z" at the
    // start.
    for (char& letter : text) letter = static_cast<char>('a' + (number = number * 31 % 65521) % 26);
    return text;
  };
  while (count < 65521 && LexiconInsertWord(*lexicon, word(count + 1), 2) == 0) ++count;
  EXPECT_LE(lexicon->automaton.size(), lexicon->size_limit);
  // Without this, a lexicon that refuses words far too early would pass as well.
  EXPECT_GT(lexicon->automaton.size(), lexicon->size_limit - 2000);
  for (int i = 0; i < count; i += 97) ASSERT_EQ(LexiconFind(*lexicon, word(i + 1)), -2);
}

TEST(Lexicon, RefusesRecordsThatContradictThemselves) {
  const std::vector<std::string> words = {"cat", "dog"};
  const std::string sound = SmallLexicon(words);
  // A record must not load with its end missing, whatever byte it breaks off at.
  for (size_t length = 0; length < sound.size(); ++length) {
    ASSERT_FALSE(Load(sound.substr(0, length))) << length;
  }
  constexpr struct {
    const char* what;
    size_t offset;
    uint8_t high, low;
  } kCases[] = {
      {"tables that end inside the header", 0x12, 0, 91},
      {"an unknown header", 0x20, 80, 0},
      {"fewer labels than links", 0x08, 65, 64},
      {"no character map", 0x14, 0, 0},
      {"a character map outside", 0x14, 2, 160},
      {"a map for a slot that isn't there", 411 + 3, 1, 0},
      {"a class directory outside", 0x2A, 2, 163},
      {"a class outside", 233, 2, 150},
      {"more bytes than pages", 0x44, 0, 17},
  };
  for (const auto& damage : kCases) {
    std::string record = sound;
    // Each case overwrites two bytes, the high one first: 2 and 160 make 672.
    record[damage.offset] = static_cast<char>(damage.high);
    record[damage.offset + 1] = static_cast<char>(damage.low);
    EXPECT_FALSE(Load(record)) << damage.what;
  }
}

// Whatever a damaged record holds, looking up and adding words ends, and the loaded part stays.
TEST(Lexicon, SurvivesDamage) {
  const std::vector<std::string> words = {"cat", "cats", "dog", "doge", "it's", "caf\xE9"};
  const std::string sound = SmallLexicon(words, true);
  const int runs = std::getenv("DORVANE_LONG") != nullptr ? 100000 : 2000;
  std::mt19937 random(11);
  for (int run = 0; run < runs; ++run) {
    std::string record = sound;
    for (int i = 0; i < 1 + run % 4; ++i) {
      record[random() % record.size()] = static_cast<char>(random());
    }
    std::optional<Lexicon> lexicon = Load(record);
    // Refusing a damaged record is a good outcome; only those that load are tried further.
    if (!lexicon) continue;
    // A copy from before the changes; the commit must bring back exactly these bytes.
    const EngineVector<uint8_t> loaded = lexicon->automaton;
    // The second pass meets what the first one left behind: words that were added and words that
    // were taken out.
    for (int pass = 0; pass < 2; ++pass) {
      for (const std::string& word : words) {
        LexiconFind(*lexicon, word);
        // The results are ignored, as a damaged lexicon may refuse words.
        LexiconInsertWord(*lexicon, word + "s", random());
        LexiconInsertWord(*lexicon, word, 0);
      }
    }
    LexiconCommit(*lexicon);
    ASSERT_EQ(lexicon->automaton, loaded);
  }
}

}  // namespace
}  // namespace dorvane
