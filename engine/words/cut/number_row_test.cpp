/*
 * Checks which kind of number a text is taken for, by way of the overload that needs only letters,
 * with no cuts or chunks.
 */
#include "engine/words/cut/number_row.h"

#include <gtest/gtest.h>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Behind a comma stand groups of three figures, or decimals.
TEST(NumberRow, TellsWhichNumbersAreSound) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  const struct {
    const char* text;
    NumberKind kind;
  } kCases[] = {{"12,345.60", NumberKind::kSound},  {"0.9285", NumberKind::kSound},
                {"0,9285", NumberKind::kSound},     {"-2,6939", NumberKind::kSound},
                {"12,9285", NumberKind::kBroken},   {"$2,6939", NumberKind::kBroken},
                {"1,234,5678", NumberKind::kBroken}};
  for (const auto& [text, kind] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(text);
    // A text that fails is named, and the cases behind it still run.
    EXPECT_EQ(NumberKindOf(word->letters), kind) << text;
  }
}

}  // namespace
}  // namespace dorvane
