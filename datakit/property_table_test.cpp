/*
 * Checks the rules that turn rows of characters.txt into engine records, and that the engine reads
 * those records back with the same meaning. Tests on the fixture build one code page, write its
 * section to memory, load it and question the engine's global character set, so loading must come
 * before any question. Tests of the table alone use rows given as strings and need no engine. The
 * last test does the same round trip for the alphabets, and also compares the written bytes with
 * the committed file.
 */
#include "datakit/property_table.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "datakit/languages.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/charset_table.h"
#include "engine/classify/languages.h"
#include "engine/runtime/status.h"
#include "testkit/source_path.h"

namespace dorvane::datakit {
namespace {

using testkit::DataStream;
using testkit::DataWriter;

// What a character set that the engine has loaded says about a character, in one line.
std::string Describe(int code) {
  // The engine answers for its current character set, so this needs a set loaded by the fixture's
  // Load. Codes from 256 on index the same array.
  const CharInfo& info = CurrentCharacterSet()->chars[static_cast<size_t>(code)];
  std::ostringstream text;
  // The first five numbers are hex, and kDefined is masked out so that the text shows only what
  // the row chose.
  text << std::hex << (info.char_class & ~uint32_t{kDefined}) << ' ' << info.shape << ' '
       << info.style << ' ' << info.extent << ' ' << info.role << std::dec;
  if (info.alt_code != 0) text << " alt=" << char(info.alt_code);
  // The plus turns a byte-sized number into an int, which prints as digits instead of as a
  // character. Decimal is back on by here, so position 13 reads i@13 and not i@d.
  if (info.lookalike_key != 0)
    text << ' ' << char(info.lookalike_key) << '@' << +info.group_position;
  // Each kind is one bit, so doubling visits 1, 2, 4 up to 0x80. Kinds print in hex: k10 is bit
  // 0x10.
  for (int kind = 1; kind <= 0x80; kind *= 2) {
    if (kind == kCodeStringSpelling) continue;
    CharSpellings spellings(code, static_cast<uint32_t>(kind));
    while (spellings.Next()) text << " k" << std::hex << kind << std::dec << '=' << spellings.text;
  }
  text << " slot=" << +info.generator_slot << " pieces=" << +info.weight;
  return text.str();
}

// Languages must be set up before a section can be loaded for one. What the engine holds is
// global, so it's released after each test and the next one starts anew.
class PropertyTableInEngine : public testing::Test {
 protected:
  void SetUp() override { LanguagesInit(); }
  void TearDown() override {
    CharacterSetsFree();
    LanguagesShutdown();
    StatusInit();
  }
  // The engine must accept the section and use up every byte of it, so a field that only the
  // writer or only the loader knows shows up here. A failed ASSERT leaves this function alone; the
  // test that called it goes on.
  static void Load(const CodePageCharacters& characters) {
    DataWriter writer;
    WriteCharacterSection(writer, characters);
    DataStream stream(writer.bytes);
    ASSERT_EQ(CharsetSectionLoad(kDefaultLanguage, characters.code_page, stream), 0);
    EXPECT_TRUE(stream.AtEnd());
  }
};

// A file that can't be opened gives an empty string, not an error.
std::string FileText(const std::string& path) {
  std::ifstream file(testkit::SourcePath(path), std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(PropertyTableInEngine, SaysWhatTheRowsMean) {
  Load(PropertyTable::Read().ForCodePage(1252));
  // Read 0xE9 as: class 1000, shape 13, style 0, extent 25, role 2, other case 0xC9, position 1 in
  // the group of e, a spelling e of kind 2, slot 0, two pieces. Parts that are zero or absent
  // between role and slot are left out, as for 0xDF, which has no other case.
  const std::pair<int, const char*> kExpected[] = {
      {'A', "800 10 2 21 0 alt=a A@0 slot=0 pieces=1"},
      {'B', "800 10 1 21 41 alt=b k1=8 slot=0 pieces=1"},
      {'I', "800 288 31 21 48 alt=i I@0 slot=2 pieces=1"},
      {'J', "800 8 1 61 4 alt=j slot=0 pieces=1"},
      {'Q', "800 10 0 61 40 alt=q slot=0 pieces=1"},
      {'a', "9000 10 0 24 0 alt=A a@0 slot=0 pieces=1"},
      {'b', "1000 10 1 21 40 alt=B slot=0 pieces=1"},
      {'e', "9000 10 0 24 0 alt=E e@0 slot=11 pieces=1"},
      {'g', "1000 10 0 44 40 alt=G slot=0 pieces=1"},
      {'i', "9000 b 21 25 10 alt=I i@13 k10=j slot=1 pieces=2"},
      {'j', "1000 b 1 45 4 alt=J slot=0 pieces=2"},
      {'l', "1000 288 31 21 48 alt=L slot=2 pieces=1"},
      {'o', "9000 90 2 24 55 alt=O o@0 k1=0 k10=g slot=0 pieces=1"},
      {'p', "1000 10 21 44 4 alt=P slot=0 pieces=1"},
      {'t', "9000 8 1 25 0 alt=T slot=0 pieces=1"},
      {'f', "1000 108 21 61 0 alt=F slot=0 pieces=1"},
      {'1', "a080 288 21 21 8 slot=2 pieces=1"},
      {'0', "a080 90 2 21 3 k1=O k2=O k2=o slot=0 pieces=1"},
      {'7', "a080 110 0 21 0 slot=0 pieces=1"},
      {'.', "14246 8c 0 28 10 k10=, slot=0 pieces=1"},
      {',', "4046 88 0 68 0 slot=5 pieces=1"},
      {':', "4246 89 0 28 0 slot=0 pieces=2"},
      {';', "4002 89 0 68 0 slot=0 pieces=2"},
      {'\'', "4007 88 0 81 0 slot=4 pieces=1"},
      {'"', "4003 89 0 81 0 slot=0 pieces=2"},
      {'-', "1446c 8c 0 88 0 slot=0 pieces=1"},
      {'(', "c001 88 0 61 0 slot=0 pieces=1"},
      {')', "c002 88 0 61 0 slot=0 pieces=1"},
      {'/', "4064 188 0 61 0 slot=0 pieces=1"},
      {'&', "24 20 0 21 0 slot=0 pieces=1"},
      {'%', "60 a1 0 21 0 slot=0 pieces=3"},
      {'@', "24 20 0 61 0 slot=0 pieces=1"},
      {0xE9, "1000 13 0 25 2 alt=\xC9 e@1 k2=e slot=0 pieces=2"},
      {0xF1, "1000 13 31 25 2 alt=\xD1 n@12 k2=n slot=0 pieces=2"},
      {0xED, "1000 b 21 25 2 alt=\xCD i@1 k2=i slot=0 pieces=2"},
      {0xE7, "1000 10 0 64 4 alt=\xC7 c@5 k2=c slot=0 pieces=1"},
      {0xDF, "1000 10 0 61 0 slot=0 pieces=1"},
      {256, "1000 10 0 21 0 k2=fi slot=6 pieces=1"},
      {264, "1000 10 0 25 0 k2=ti k2=tl k2=fi slot=0 pieces=2"},
      {kLeftPieceCode, "0 0 0 0 0 slot=0 pieces=1"},
  };
  for (const auto& [code, expected] : kExpected) EXPECT_EQ(Describe(code), expected) << code;
  EXPECT_EQ(CharCodeOfText("ffi"), 8);
  EXPECT_EQ(CharLexByte('A'), 'a');
  EXPECT_EQ(CharLexByte(0xC9), 0xE9);
  EXPECT_EQ(CharFirstSpellingChar(0x92), '\'');
  // Both must be unknown for this to pass.
  EXPECT_FALSE(CharIsKnown(3) || CharIsKnown(' '));
}

TEST_F(PropertyTableInEngine, EnglishHasAllItsCharacters) {
  const CodePageCharacters characters = PropertyTable::Read().ForCodePage(1252);
  Load(characters);
  for (int code = '!'; code <= '~'; ++code) EXPECT_TRUE(CharIsKnown(code)) << code;
  // These bytes lie above 127, where a plain char may be negative, hence the cast before they
  // serve as codes.
  for (const char code : ToCodePage("‘’“”–—•\u00AD", 1252)) EXPECT_TRUE(CharIsKnown(uint8_t(code)));
  for (int code = 256; code <= 260; ++code) EXPECT_TRUE(CharIsKnown(code)) << code;
  EXPECT_EQ(CharLookalikeKey('i'), 'i') << "its dot belongs to it";
  EXPECT_EQ(CharLookalikeKey(0xE9), 'e');
  EXPECT_EQ(CharLookalikeKey('b'), 0) << "it has no accented forms";

  EXPECT_TRUE(characters.LookAlike('0', 'o') && characters.LookAlike('l', '1'));
  EXPECT_TRUE(characters.LookAlike('c', 'C') && characters.LookAlike('|', 'I'));
  EXPECT_FALSE(characters.LookAlike('a', 'A') || characters.LookAlike('L', 'l'));
  // The soft hyphen is known to the engine, as checked above, yet isn't read from images and so
  // needs no templates.
  EXPECT_FALSE(characters.Find(0xAD)->is_read);
}

// Code page 1254 has ı at 253 and İ at 221. The small group is therefore led by 253, with i as its
// member at 13, and í joins that group although its row names i as the base. In 1252, which lacks
// ı, i is its own key but keeps position 13.
TEST(PropertyTable, DotlessLettersLeadTheirGroupWhereTheyExist) {
  const PropertyTable table("I capital\nı small\ni small dotted=ı\ní = i acute\nİ = I dot\n");
  const auto turkish = table.ForCodePage(1254);
  ASSERT_EQ(turkish.groups.size(), 2u);
  EXPECT_EQ(turkish.groups[0].AtPosition(13), 221);
  EXPECT_EQ(turkish.groups[1].key, 253);
  EXPECT_EQ(turkish.groups[1].AtPosition(13), 'i');
  EXPECT_EQ(turkish.groups[1].AtPosition(1), 0xED);
}

TEST(PropertyTable, NamesTheRowThatIsWrong) {
  const std::pair<const char*, const char*> kWrong[] = {
      {"a smal", "unknown word 'smal'"},
      {"a size=3", "unknown word 'size='"},
      {"ab small", "'ab' is not one character"},
      {"a small\na small", "'a' has a row already"},
      {"é = e acute", "the row of 'e' must come first"},
      {"e small\né = e sharp", "unknown accent 'sharp'"},
      {"a pieces=many", "'many' is not a number from 0 to 9"},
      {"a pair=abc", "a pair is 2 characters"},
      {"a touching=t", "a pair is 2 characters"},
      {"\xFF small", "not UTF-8"},
  };
  for (const auto& [rows, message] : kWrong) {
    const std::string text = std::string("// A comment\n\n") + rows;
    // The faulty row is the last one, so its line is the number of line breaks plus one: 3 for a
    // single row after the comment and the blank line, 4 where a good row precedes it.
    const auto line = std::to_string(std::count(text.begin(), text.end(), '\n') + 1);
    try {
      PropertyTable table(text);
      // Reached only when the constructor accepts the row. It records the failure and the loop
      // goes on to the other rows.
      ADD_FAILURE() << rows;
    } catch (const std::runtime_error& error) {
      EXPECT_TRUE(std::string(error.what()).starts_with("characters.txt:" + line + ": " + message))
          << error.what();
    }
  }
}

TEST_F(PropertyTableInEngine, AlphabetsReachTheEngine) {
  DataWriter writer;
  WriteCharsetTable(writer);
  // A difference here doesn't end the test: what follows loads the bytes just written, not those
  // of the file.
  EXPECT_EQ(FileText("data/charsettable.chr"), writer.bytes) << "run datakit again";
  DataStream stream(writer.bytes);
  ASSERT_EQ(LoadCharsetTable(stream), 0);
  EXPECT_TRUE(StateHasAny(EngineState::kCharsetTableLoaded));
  for (const Language& language : Languages()) {
    const CharsetTableRow* row = CharsetTableFind(language.id);
    ASSERT_NE(row, nullptr);
    const auto text = [](const EngineVector<char>& v) { return std::string(v.begin(), v.end()); };
    EXPECT_EQ(text(row->name), language.name);
    // Small letters come after their capitals.
    const std::string alphabet = ToCodePage(language.alphabet, language.code_page);
    const std::string others = ToCodePage(language.script_letters, language.code_page);
    EXPECT_TRUE(text(row->alphabet).ends_with(alphabet)) << language.name;
    EXPECT_TRUE(text(row->script_letters).ends_with(others)) << language.name;
    // Nearly every small letter should bring a capital, but some have none, such as ß in 1252.
    // Five may be missing: 30 letters need a row of at least 55.
    EXPECT_GE(row->alphabet.size(), 2 * alphabet.size() - 5) << language.name;
  }
}

}  // namespace
}  // namespace dorvane::datakit
