#include "host/vietnamese_capitals.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

namespace dorvane {
namespace {

// By what stands above their bodies, and each one with its capital behind it.
constexpr std::u16string_view kNothingAbove = u"ạẠẹẸịỊọỌụỤỵỴ";
constexpr std::u16string_view kHorn = u"ơƠợỢưƯựỰ";
constexpr std::u16string_view kOneAccent = u"ăĂặẶậẬệỆộỘảẢẻẺẽẼỉỈĩĨỏỎủỦũŨỳỲỷỶỹỸứỨừỪửỬữỮớỚờỜởỞỡỠ";
constexpr std::u16string_view kTwoAccents = u"ấẤầẦẩẨẫẪắẮằẰẳẲẵẴếẾềỀểỂễỄốỐồỒổỔỗỖ";

// In percent of a plain capital's height: what lies above is a capital.
struct Kind {
  std::u16string_view letters;
  int32_t highest_small;
};
constexpr Kind kKinds[] = {{kNothingAbove, 90}, {kHorn, 95}, {kOneAccent, 117}, {kTwoAccents, 129}};

struct OpenLetter {
  char16_t capital = 0;  // 0: the engine tells its case
  int32_t highest_small = 0;
};

OpenLetter FindOpenLetter(char16_t character) {
  for (const Kind& kind : kKinds) {
    const size_t place = kind.letters.find(character);
    if (place != kind.letters.npos && place % 2 == 0) {
      return {kind.letters[place + 1], kind.highest_small};
    }
  }
  return {};
}

bool IsCapital(char16_t character) {
  return (character >= u'A' && character <= u'Z') || character == u'Đ' ||
         (character >= u'À' && character <= u'Ý');
}
bool IsSmall(char16_t character) {
  return (character >= u'a' && character <= u'z') || character == u'đ' ||
         (character >= u'à' && character <= u'ý');
}

int32_t Rise(const LETTER& letter) {
  return letter.baseline - letter.y;
}

// How high plain capitals rise in the line, 0 if nothing tells. Some small letters rise as high.
int32_t CapitalHeight(std::span<const LETTER> line) {
  constexpr std::u16string_view kTallLetters = u"ABCDEGHIKLMNOPRSTUVXYbhkl";
  std::vector<int32_t> heights;
  for (const LETTER& letter : line) {
    if (kTallLetters.find(letter.code) != kTallLetters.npos) heights.push_back(Rise(letter));
  }
  if (heights.empty()) return 0;
  const auto middle = heights.begin() + static_cast<ptrdiff_t>(heights.size() / 2);
  std::nth_element(heights.begin(), middle, heights.end());
  return *middle;
}

// An l is an I beside letters that were read as small ones.
bool HasCase(const LETTER& letter) {
  return letter.code != u'l' && (IsCapital(letter.code) || IsSmall(letter.code));
}

// Whether most letters within the line's words are capitals. The first ones may always be.
std::optional<bool> IsInCapitals(std::span<const LETTER> line) {
  int capitals = 0, all = 0;
  for (size_t i = 1; i < line.size(); ++i) {
    if (line[i - 1].code == u' ' || !HasCase(line[i])) continue;
    ++all;
    capitals += IsCapital(line[i].code);
  }
  if (all == 0) return std::nullopt;
  return 2 * capitals > all;
}

// The same of the letters beside it in its word. Small ones prove nothing of the first letter.
std::optional<bool> IsAmongCapitals(std::span<const LETTER> word, size_t place) {
  const auto next = std::ranges::find_if(word.subspan(place + 1), HasCase);
  if (next != word.end() && (place > 0 || IsCapital(next->code))) return IsCapital(next->code);
  for (size_t i = place; i > 1; --i) {
    if (HasCase(word[i - 1])) return IsCapital(word[i - 1].code);
  }
  return std::nullopt;
}

// "HỘl", "TẠ0": these followed the letters that were read as small ones.
void RestoreLookAlikes(std::span<LETTER> word, const MayBecome& may_become) {
  const auto is_small = [](const LETTER& letter) {
    return (HasCase(letter) && IsSmall(letter.code)) || FindOpenLetter(letter.code).capital != 0;
  };
  if (std::ranges::any_of(word, is_small)) return;
  for (LETTER& letter : word.subspan(1)) {
    if (letter.code == u'l' && may_become(letter, u'I')) letter.code = u'I';
    if (letter.code == u'0' && may_become(letter, u'O')) letter.code = u'O';
  }
}

// Calls use(part) for each part of the letters, with the letter that ends it.
void ForEachPart(std::span<LETTER> letters, auto ends_part, auto use) {
  while (!letters.empty()) {
    const auto end = std::ranges::find_if(letters, ends_part);
    const auto length = static_cast<size_t>(end - letters.begin()) + (end != letters.end());
    use(letters.first(length));
    letters = letters.subspan(length);
  }
}

void RestoreInLine(std::span<LETTER> line, const MayBecome& may_become) {
  const int32_t capital_height = CapitalHeight(line);
  const std::optional<bool> is_in_capitals = IsInCapitals(line);
  const auto is_capital = [&](std::span<const LETTER> word, size_t place, const OpenLetter& open) {
    if (!may_become(word[place], open.capital)) return false;
    if (!may_become(word[place], word[place].code)) return true;
    if (const auto is_among_capitals = IsAmongCapitals(word, place)) return *is_among_capitals;
    if (place > 0 && is_in_capitals) return *is_in_capitals;
    return capital_height > 0 && 100 * Rise(word[place]) > open.highest_small * capital_height;
  };
  const auto is_space = [](const LETTER& letter) { return letter.code == u' '; };
  ForEachPart(line, is_space, [&](std::span<LETTER> word) {
    bool is_restored = false;
    for (size_t i = 0; i < word.size(); ++i) {
      const OpenLetter open = FindOpenLetter(word[i].code);
      if (open.capital == 0 || !is_capital(word, i, open)) continue;
      word[i].code = open.capital;
      is_restored = true;
    }
    if (is_restored) RestoreLookAlikes(word, may_become);
  });
}

}  // namespace

char16_t SmallOfVietnameseCapital(char16_t character) {
  for (const Kind& kind : kKinds) {
    const size_t place = kind.letters.find(character);
    if (place != kind.letters.npos && place % 2 == 1) return kind.letters[place - 1];
  }
  return 0;
}

void RestoreVietnameseCapitals(std::span<LETTER> letters, const MayBecome& may_become) {
  const auto ends_line = [](const LETTER& letter) { return (letter.flags & kLetterLineEnd) != 0; };
  ForEachPart(letters, ends_line, [&](std::span<LETTER> line) { RestoreInLine(line, may_become); });
}

}  // namespace dorvane
