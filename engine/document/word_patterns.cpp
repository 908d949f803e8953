#include "engine/document/word_patterns.h"

#include <algorithm>
#include <cctype>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/document/document_queries.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

using Word = std::span<const DocChar>;

bool IsOneOf(uint8_t code, std::string_view codes) {
  return codes.find(static_cast<char>(code)) != codes.npos;
}
bool IsOneOf(const DocChar& character, std::string_view codes) {
  return IsOneOf(character.code, codes);
}
bool LooksLikeDigit(const DocChar& character) {
  return IsDigit(character) || IsOneOf(character, "Oilo");
}
bool IsClosing(const DocChar& character) {
  return IsOneOf(character, ")./\\]}");
}
bool IsOpening(const DocChar& character) {
  return IsOneOf(character, "({[");
}
bool IsSeparator(const DocChar& character) {
  return IsOneOf(character, "-.>") || character.code == kEmDash;
}
bool IsRoman(Word word) {
  return std::ranges::all_of(word, [](const DocChar& c) { return IsOneOf(c, "IVXilvx"); });
}
bool BeginsNumber(const DocChar& character) {
  return CharClassTest(character.code, kNumbering) && CharClassTest(character.code, kStandsAlone);
}

// "1.", "a)", "(12)", "[x]"
bool IsClosedLabel(Word word) {
  if (!IsClosing(word.back())) return false;
  switch (word.size()) {
    case 2:
      return true;
    case 3:
      return word[1].code == ')' || IsOpening(word[0]) ||
             (LooksLikeDigit(word[0]) && LooksLikeDigit(word[1]));
    case 4:
      return IsOpening(word[0]) && LooksLikeDigit(word[1]) && LooksLikeDigit(word[2]);
    default:
      return false;
  }
}

// "J.S."
bool IsInitials(Word word) {
  const auto is_mark = [](const DocChar& character) { return IsOneOf(character, ",."); };
  return word.size() == 4 && CharClassTest(word[0].code, kCapital) && is_mark(word[1]) &&
         CharClassTest(word[2].code, kCapital) && is_mark(word[3]);
}

// Short pieces between separators: "1.2.", "A-3", "12.50"
bool IsDividedLabel(Word word) {
  size_t start = 0;
  for (size_t i = 0; i < word.size(); ++i) {
    if (!IsSeparator(word[i])) continue;
    const Word piece = word.subspan(start, i - start);
    if (piece.size() == 1 && !CharClassTest(piece[0].code, kLetterOrDigit)) continue;
    const bool is_short = piece.size() == 1 || (piece.size() == 2 && LooksLikeDigit(piece[0]) &&
                                                LooksLikeDigit(piece[1]));
    if (!is_short) return false;
    if (i + 1 == word.size()) return true;
    start = i + 1;
  }
  const Word rest = word.subspan(start);
  return start > 0 && rest.size() <= 2 && std::ranges::all_of(rest, IsDigit);
}

bool IsRomanLabel(Word word) {
  if (word.size() == 1 && word[0].code == 'I') return false;
  return IsRoman(word) ||
         (word.size() > 1 && IsClosing(word.back()) && IsRoman(word.first(word.size() - 1)));
}

// An amount, a year: not a label, however much it looks like one.
bool IsPlainNumber(Word word) {
  const uint8_t decimal = LanguageMark(Setting::kDecimalSeparator);
  const uint8_t thousands = LanguageMark(Setting::kThousandsSeparator);
  const auto is_in_amount = [=](const DocChar& c) { return IsDigit(c) || c.code == thousands; };
  if (word.size() >= 4 && BeginsNumber(word[0]) &&
      !std::ranges::all_of(
          word, [&](const DocChar& c) { return is_in_amount(c) || c.code == decimal; })) {
    return true;
  }
  const size_t count = std::ranges::find_if_not(word, is_in_amount) - word.begin();
  if (count > 3 && (count == word.size() || word[count].code == decimal)) return true;
  return (word.size() == 4 || word.size() == 5) && word[0].code == '1' && word[1].code == '9' &&
         IsDigit(word[2]) && IsDigit(word[3]);
}

}  // namespace

bool IsNullValueWord(std::span<const DocChar> characters) {
  constexpr std::string_view kNullValues[] = {"-",    "--",  "---", "-0-", "NONE", "None",
                                              "none", "N/A", "n/a", "N/a", "n/A"};
  const auto equals = [characters](std::string_view text) {
    return std::ranges::equal(characters, text, {}, &DocChar::code,
                              [](char c) { return static_cast<uint8_t>(c); });
  };
  if (std::ranges::any_of(kNullValues, equals)) return true;
  const bool is_initial = characters.size() == 2 && characters[1].code == '.' &&
                          CharClassTest(characters[0].code, kLetterClass);
  return !is_initial && ClassifyWordPattern(characters) != WordPattern::kNone;
}

bool IsDigit(const DocChar& character) {
  return CharClassTest(character.code, kDigit);
}

WordPattern ClassifyWordPattern(Word word) {
  constexpr size_t kLongestNumber = 15;
  const auto all_are = [word](char c) {
    return std::ranges::all_of(word, [c](const DocChar& other) { return other.code == c; });
  };
  if (word.empty()) return WordPattern::kNone;
  if (all_are('*')) return WordPattern::kStars;
  if (all_are('+')) return WordPattern::kPluses;
  if (word.size() == 1 && (IsOneOf(word[0], "=OX`ox,-.0") || word[0].code == kUnrecognisedCode ||
                           word[0].code == kBulletMark || word[0].code == kDegreeSign)) {
    return WordPattern::kBullet;
  }
  if (IsClosedLabel(word)) return WordPattern::kNumbering;
  if (IsInitials(word)) return WordPattern::kNone;
  if (IsDividedLabel(word) || IsRomanLabel(word)) return WordPattern::kNumbering;
  if (CharClassTest(word[0].code, kCapital) && word.back().code == ':') {
    return std::ranges::count(word, ':', &DocChar::code) > 1 ? WordPattern::kNone
                                                             : WordPattern::kLabel;
  }
  if (word.size() > kLongestNumber || IsPlainNumber(word)) return WordPattern::kNone;
  const Word rest = BeginsNumber(word[0]) ? word.subspan(1) : word;
  const bool is_pattern = std::ranges::all_of(rest, [](const DocChar& character) {
    return IsSeparator(character) || IsOneOf(character, "*+,`") || IsDigit(character);
  });
  return is_pattern && std::ranges::any_of(word, IsSeparator) ? WordPattern::kDigitPattern
                                                              : WordPattern::kNone;
}

Word LineFirstWord(const DocLine& line) {
  const WhiteMarkup* white = line.whites.first;
  return white == nullptr ? LineCharacters(line)
                          : ZoneCharacters(*line.zone, line.first_position, white->position - 1);
}

bool LineStartsWithMarker(const DocLine& line) {
  return ClassifyWordPattern(LineFirstWord(line)) != WordPattern::kNone ||
         BulletCharKind(LineCharacters(line)) != BulletKind::kNone;
}

bool RomanNumeralField(Word word) {
  return IsRoman(word);
}

BulletKind BulletCharKind(Word word) {
  if (word.empty()) return BulletKind::kNone;
  const uint8_t code = word[0].code;
  if (code == '-' || code == kEmDash) return BulletKind::kDash;
  const bool is_dot = IsOneOf(code, "*>") || code == kBulletMark || code == kDegreeSign;
  return is_dot ? BulletKind::kDot : BulletKind::kNone;
}

}  // namespace dorvane
