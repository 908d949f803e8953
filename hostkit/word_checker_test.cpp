#include "hostkit/word_checker.h"

#include <gtest/gtest.h>

#include "hostkit/host_setup.h"
#include "hostkit/host_text.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

TEST(WordChecker, KnowsWordsAsATextWritesThem) {
  const testkit::TemporaryFolder folder;
  const auto words = std::make_shared<const Dictionary>(
      4, folder.Write("words.txt", "élan\r\nOslo\nwell-known\n\ndon't\nмир\nελιά"));
  WordChecker checker;
  checker.Add(words);
  const std::pair<const char16_t*, bool> cases[] = {
      {u"élan", true},     {u"Élan", true},  {u"ÉLAN", true},   {u"éLan", false},
      {u"Oslo", true},     {u"OSLO", true},  {u"oslo", false},  {u"(well-known),", true},
      {u"“Don't!”", true}, {u"МИР", true},   {u"ΕΛΙΆ", true},   {u"élans", false},
      {u"", false},        {u"12.5", false}, {u"Oslo's", false}};
  for (const auto& [word, known] : cases) {
    int32_t status = -1;
    const Dictionary* dictionary = nullptr;
    EXPECT_EQ(ChkZoneWord(nullptr, 0, &checker, -2, word, &status, &dictionary, 1), 0u);
    EXPECT_EQ(dictionary != nullptr && status >= 3, known) << ToUtf8(word);
    DICT_DESC description;
    ChkGetDictDesc(dictionary, &description);
    EXPECT_EQ(description.id, known ? 4 : -1);
  }
  EXPECT_THROW(Dictionary(1, folder.Path("none.txt")), std::runtime_error);
  EXPECT_THROW(Dictionary(1, folder.Path("")), std::runtime_error);
}

TEST(WordChecker, MainDictionariesAreEnumerated) {
  const testkit::TemporaryFolder data;
  data.Write("vietnamese_words.txt", "nước\n");
  SetHostDataFolder(data.Path(""));
  const Dictionary* dictionary = nullptr;
  EXPECT_EQ(ChkGetMDMD(0, &dictionary), 0u);
  EXPECT_EQ(dictionary, nullptr);
  ASSERT_EQ(ChkGetMDMD(126, &dictionary), 0u);
  ASSERT_NE(dictionary, nullptr);
  EXPECT_TRUE(dictionary->Knows(u"nước"));
  SetMainDictionary(HostLanguage::kVietnamese,
                    std::make_shared<const Dictionary>(
                        9, std::vector<std::u16string>{u"nước", u"người", u"nước"}));
  ASSERT_EQ(ChkGetMDMD(126, &dictionary), 0u);
  std::u16string all;
  const auto collect = [](const char16_t* word, void* context) {
    (*static_cast<std::u16string*>(context) += word) += u' ';
    return -1;  // one refused word does not end the list
  };
  EXPECT_EQ(DMD_EnumerateDict(dictionary, collect, &all), 0u);
  EXPECT_EQ(all, u"người nước ");
}

TEST(HostText, BadTextBecomesValid) {
  const std::pair<std::string, std::u16string> cases[] = {
      {"aé€𝄞", u"aé€𝄞"},
      {"a\xFFz", u"a\uFFFDz"},
      {"\xC0\xAF", u"\uFFFD\uFFFD"},            // '/' written too long
      {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},  // half a pair
      {"\xE2\x82", u"\uFFFD\uFFFD"},            // cut off
      {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"}};
  for (const auto& [utf8, utf16] : cases) EXPECT_EQ(ToUtf16(utf8), utf16);
  EXPECT_EQ(ToUtf8(u"aé€𝄞"), "aé€𝄞");
  EXPECT_EQ(ToUtf8(std::u16string{0xD834, u'a', 0xDD1E}), "\uFFFDa\uFFFD");
}

}  // namespace
}  // namespace dorvane
