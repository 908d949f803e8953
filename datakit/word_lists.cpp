#include "datakit/word_lists.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>
#include <stdexcept>

#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

constexpr size_t kShortWord = 2;
constexpr std::string_view kCapitals = "ABCDEFGHIJKLMNOPQRSTUVWXYZ";

// Without these words the engine would rather read 150 for ISO and 11 for II.
constexpr std::string_view kLikeDigits = "BDGIOQSZ";
constexpr int kLastRomanNumeral = 39;

bool HasOnly(std::string_view text, std::string_view characters) {
  return text.find_first_not_of(characters) == text.npos;
}

std::set<std::string, std::less<>> Split(std::string_view text) {
  std::istringstream stream{std::string(text)};
  return {std::istream_iterator<std::string>(stream), {}};
}

std::string_view WithoutEnding(std::string_view word) {
  for (const std::string_view ending : {"'s", "s"}) {
    if (word.ends_with(ending)) return word.substr(0, word.size() - ending.size());
  }
  return word;
}

std::string RomanNumeral(int number) {
  constexpr const char* kOnes[] = {"", "i", "ii", "iii", "iv", "v", "vi", "vii", "viii", "ix"};
  return std::string(static_cast<size_t>(number / 10), 'x') + kOnes[number % 10];
}

}  // namespace

bool IsLexiconWord(std::string_view word, const Language& language) {
  const std::u32string letters = testkit::FromUtf8(word);
  const std::u32string known = testkit::FromUtf8(std::string(language.alphabet) +
                                                 std::string(language.script_letters) + "'-");
  if (letters.find_first_not_of(known) != letters.npos) return false;

  const std::string_view stem = word.ends_with("'s") ? word.substr(0, word.size() - 2) : word;
  if (testkit::FromUtf8(stem).size() <= kShortWord) {
    return Split(language.short_words).contains(stem);
  }
  if (Split(language.left_out).contains(word)) return false;
  const std::string_view abbreviation = WithoutEnding(word);
  return !HasOnly(abbreviation, kCapitals) || HasOnly(abbreviation, kLikeDigits);
}

std::vector<std::string> ReadWords(const Language& language) {
  std::set<std::string> words;
  const auto add = [&](std::string_view word) {
    words.insert(ToCodePage(word, language.code_page));
  };
  for (const std::string_view path : language.word_lists) {
    std::ifstream file{std::string(path)};
    if (!file) throw std::runtime_error("can't read " + std::string(path));
    for (std::string word; std::getline(file, word);) {
      if (IsLexiconWord(word, language)) add(word);
    }
  }
  for (const std::string& word : Split(language.short_words)) add(word);
  for (int number = 2; number <= kLastRomanNumeral; ++number) {
    const std::string numeral = RomanNumeral(number);
    if (numeral.size() > 1) add(numeral);
  }
  return {words.begin(), words.end()};
}

}  // namespace dorvane::datakit
