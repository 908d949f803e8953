/*
 * Checks the signs of money by code page and the masks of card numbers, each from a table of
 * cases.
 */
#include "engine/classify/number_characters.h"

#include <gtest/gtest.h>

#include <cstddef>

#include "engine/classify/code_page_table.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

TEST(NumberCharacters, SignsOfMoneyAreThoseOfTheCodePage) {
  const struct {
    int code_page;
    char character;
    bool is_sign;
  } kCases[] = {{kWesternCodePage, '\xA3', true},
                {kCentralEuropeanCodePage, '\xA3', false},  // a Polish letter
                {kCentralEuropeanCodePage, '\x80', true},
                {kCyrillicCodePage, '\x80', false},
                {kCyrillicCodePage, '\x88', true}};
  for (const auto& [code_page, character, is_sign] : kCases) {
    StatusSet(StatusWord::kCodePage, code_page);
    EXPECT_EQ(IsMoneySign(character), is_sign) << code_page << ' ' << int{character};
  }
  // The code page is shared state, so it's set to 0 again for the tests that follow.
  StatusSet(StatusWord::kCodePage, 0);
}

TEST(NumberCharacters, ACardsNumberIsMaskedBeforeItsLastFigures) {
  // Of the texts that give 0, "***" has no figure behind its stars, "***2" has only one, and
  // "2*3*12" has only two stars.
  const struct {
    const char* text;
    size_t masked;
  } kCases[] = {{"************1234", 12},
                {"****A***1234", 8},
                {"****8***1234", 8},
                {"************72~6", 12},
                {"MID***99999", 6},
                {"***", 0},
                {"***2", 0},
                {"2*3*12", 0},
                {"1234", 0}};
  for (const auto& [text, masked] : kCases) EXPECT_EQ(CountMasked(text), masked) << text;
}

}  // namespace
}  // namespace dorvane
