/*
 * Checks on made Cyrillic words, small and capital, when a soft sign and щ are really ы and д.
 */
#include "engine/words/settle/yeru.h"

#include <gtest/gtest.h>

#include "engine/classify/code_page_table.h"
#include "engine/runtime/status.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(Yeru, ItsStemMayTouchADe) {
  testkit::WordReader reader;
  StatusSet(StatusWord::kCodePage, kCyrillicCodePage);
  const struct {
    // The last word has a true ь before its щ, so it must come out as it went in.
    const char *read, *meant;
  } kCases[] = {
      {"\xC2\xFC\xF9\xE0\xF7\xE0", "\xC2\xFB\xE4\xE0\xF7\xE0"},  // Вьщача
      {"\xC2\xDC\xD9\xC0", "\xC2\xDB\xC4\xC0"},                  // ВЬЩА
      {"\xE8\xEB\xFC\xF9\xE8\xEA", "\xE8\xEB\xFC\xF9\xE8\xEA"},  // ильщик
  };
  for (const auto& [read, meant] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    PartYeruFromDe(*word);
    EXPECT_EQ(word.Text(), meant);
  }
}

}  // namespace
}  // namespace dorvane
