/*
 * Tells which characters may belong to a number, and how much of a card's number is masked. The
 * overloads for a Letter go through SingleCharacter, which gives 0 for a text of any other length,
 * and that counts as no figure, sign or mark. Bytes of the upper half are judged by the code page
 * set at the time of the call.
 */
#include "engine/classify/number_characters.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "engine/classify/code_page_table.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/worn_glyph.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

struct LikeFigure {
  char figure;
  std::string_view letters, cyrillic;
};
constexpr LikeFigure kLikeFigures[] = {
    {'0', "oO", "\xCE\xEE"}, {'1', "Iil|", "\xB2\xB3"}, {'2', "zZ", ""}, {'3', "", "\xC7\xE7"},
    {'5', "sS", ""},         {'6', "", "\xE1"},         {'8', "B", ""},
};

char SingleCharacter(const Letter& letter) {
  return letter.Text().size() == 1 ? letter.Text()[0] : char{0};
}

}  // namespace

char FigureLike(char character) {
  if (IsFigure(character)) return character;
  const bool is_cyrillic = StatusGet(StatusWord::kCodePage) == kCyrillicCodePage;
  for (const LikeFigure& like : kLikeFigures) {
    if (like.letters.find(character) != like.letters.npos) return like.figure;
    // In other code pages these bytes are other characters, so an equal byte there mustn't pass
    // for a figure.
    if (is_cyrillic && like.cyrillic.find(character) != like.cyrillic.npos) return like.figure;
  }
  return 0;
}

char FigureLike(const Letter& letter) {
  return FigureLike(SingleCharacter(letter));
}

bool IsMoneySign(char character) {
  constexpr uint8_t kUpperHalf = 0x80;
  // char may be signed; as a uint8_t, 0xA3 gives index 35 of the upper half.
  const auto code = static_cast<uint8_t>(character);
  if (code < kUpperHalf) return character == '$';
  const CodePage* page = FindCodePage(StatusGet(StatusWord::kCodePage));
  return page != nullptr &&
         kMoneySigns.find(page->upper_half[code - kUpperHalf]) != kMoneySigns.npos;
}

bool IsMoneySign(const Letter& letter) {
  return IsMoneySign(SingleCharacter(letter));
}

bool IsMarkWithinNumbers(char character) {
  constexpr std::string_view kMarks = ".,:/-";
  return kMarks.find(character) != kMarks.npos;
}

bool IsMarkWithinNumbers(const Letter& letter) {
  return IsMarkWithinNumbers(SingleCharacter(letter));
}

size_t CountMasked(std::string_view text) {
  static constexpr std::string_view kFigures = "0123456789";
  constexpr int kFewestStars = 3, kFewestFigures = 2;
  const auto stars = static_cast<size_t>(std::ranges::count(text, '*'));
  if (stars < kFewestStars) return 0;
  // Searched from the last star on, so the 8 within "****8***1234" doesn't end the mask: the
  // answer is 8, the place of the 1.
  const size_t masked = text.find_first_of(kFigures, text.rfind('*'));
  // At least a third of the masked part must be stars: three of them allow 9 characters, so
  // "MID***99999" passes with 6.
  if (masked == text.npos || 3 * stars < masked) return 0;
  const auto is_figure = [](char character) { return kFigures.find(character) != kFigures.npos; };
  return std::ranges::count_if(text.substr(masked), is_figure) >= kFewestFigures ? masked : 0;
}

}  // namespace dorvane
