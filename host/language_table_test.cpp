/*
 * Holds the language table to the rules that its users rely on: files in data/ are named
 * somewhere, host numbers are unique and in range, and languages with a lexicon can be looked up
 * by name and by code. The tests walk the table itself, so a new row is checked without a change
 * here.
 */
#include "host/language_table.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "testkit/source_path.h"

namespace dorvane {
namespace {

TEST(LanguageTable, NamesEveryFileOfTheData) {
  // The alphabets of all languages, and the words that a host brings for Vietnamese.
  std::set<std::string> named = {"charsettable.chr", "vietnamese_words.txt", kVietnameseShapes,
                                 kEnglishBesideOthers};
  for (const ShapeFile& file : kShapeFiles) named.insert(file.name);
  for (const LanguageRow& row : kLanguageTable) {
    if (row.file != nullptr) named.insert(row.file);
  }
  for (const auto& file : std::filesystem::directory_iterator(testkit::SourcePath("data"))) {
    EXPECT_TRUE(named.contains(file.path().filename()))
        << file.path() << " is never read: no row of host/language_table.h names it";
  }
}

TEST(LanguageTable, EachLanguageHasItsOwnNumber) {
  std::set<int32_t> numbers;
  for (const LanguageRow& row : kLanguageTable) {
    EXPECT_LT(row.host_language, kHostLanguageCount);
    // insert() returns false as its second value for a number that an earlier row has.
    EXPECT_TRUE(numbers.insert(row.host_language).second) << row.host_language << " is taken";
  }
}

TEST(LanguageTable, LanguagesWithWordsHaveNames) {
  for (const LanguageRow& row : kLanguageTable) {
    ASSERT_EQ(row.name != nullptr, row.file != nullptr) << row.host_language;
    if (row.name != nullptr) {
      EXPECT_EQ(LanguageByName(row.name), HostLanguage{row.host_language});
      EXPECT_EQ(LanguageByName(row.code), HostLanguage{row.host_language});
    }
  }
  EXPECT_EQ(LanguageByName("German"), HostLanguage::kGerman);
  // One is found by its code in small letters, the other by its name; both lead to number 45.
  EXPECT_EQ(LanguageByName("pt-BR"), LanguageByName("brazilian"));
  EXPECT_EQ(LanguageByName("klingon"), std::nullopt);
}

}  // namespace
}  // namespace dorvane
