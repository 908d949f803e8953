/*
 * Makes random text from word lists that are read once, when a Babble is built. Each word is then
 * drawn from one generator with a fixed seed, so a new Babble with the same accents repeats the
 * same text, while a second call on the same one goes on where the first stopped.
 */
#include "datakit/babble.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <string_view>

#include "datakit/languages.h"
#include "datakit/word_lists.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

bool IsPlain(const std::string& word) {
  return std::ranges::none_of(word, [](char byte) { return (byte & 0x80) != 0; });
}

// An œ or the like, which many fonts lack.
bool HasRareLetter(const std::string& word) {
  // The mask finds the bytes 0x80 to 0x9f: 0x9c gives 0x80, but an é, 0xe9, gives 0xe0 and stays.
  return std::ranges::any_of(word, [](char byte) { return (byte & 0xe0) == 0x80; });
}

// In UTF-8.
std::vector<std::string> WordsOf(std::string_view name, Babble::Accents accents) {
  const auto language = std::ranges::find(Languages(), name, &Language::name);
  std::vector<std::string> words = ReadWords(*language);
  if (accents == Babble::Accents::kNone) std::erase_if(words, std::not_fn(IsPlain));
  // Has to run before the change to UTF-8, where an É becomes 0xc3 0x89 and its second byte would
  // count as a rare letter.
  std::erase_if(words, HasRareLetter);
  for (std::string& word : words) {
    std::string text;
    // Each byte is taken as a Unicode code. That holds for the bytes left here, as 0x80 to 0x9f
    // are gone. The cast keeps bytes above 0x7f from turning negative.
    for (const char byte : word) testkit::AppendUtf8(text, static_cast<uint8_t>(byte));
    word = text;
  }
  return words;
}

}  // namespace

Babble::Babble(Accents accents)
    : words_(WordsOf("English", Accents::kNone)), foreign_(WordsOf("German", accents)) {
  if (accents == Accents::kNone) return;
  const std::vector<std::string> french = WordsOf("French", accents);
  foreign_.insert(foreign_.end(), french.begin(), french.end());
}

std::string Babble::Text(size_t words) {
  std::string text;
  for (size_t i = 0; i < words; ++i) text += Word() + ' ';
  return text;
}

// Of twenty draws, two give a foreign word, three some kind of figure or code, six a short word
// and nine a word of the lexicon.
std::string Babble::Word() {
  constexpr std::string_view kShort[] = {"the", "of", "and", "to", "in", "a",  "is",
                                         "for", "it", "was", "on", "I",  "be", "at"};
  constexpr std::string_view kEnds[] = {",", ",", ".", ".", ";", ":", "?", "!"};
  std::string word;
  switch (Below(20)) {
    case 0:
    case 1:
      word = foreign_[Below(foreign_.size())];
      break;
    case 2:
      word = std::to_string(Below(2100));
      break;
    case 3:
      word = '(' + std::to_string(Below(99)) + '.' + std::to_string(Below(99)) + "%)";
      break;
    case 4:
      for (int i = 0; i < 6; ++i) word += "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789"[Below(36)];
      break;
    case 5:
    case 6:
    case 7:
    case 8:
    case 9:
    case 10:
      word = kShort[Below(std::size(kShort))];
      break;
    default:
      word = words_[Below(words_.size())];
  }
  // One word in 40 gets capitals throughout, five in 40 only at the start. Bytes of accented
  // letters are left as they are.
  const size_t capitals = Below(40);
  for (size_t i = 0; i < word.size() && (capitals == 0 || (capitals < 6 && i == 0)); ++i) {
    if (word[i] >= 'a' && word[i] <= 'z') word[i] = static_cast<char>(word[i] - 'a' + 'A');
  }
  if (Below(8) == 0) word += kEnds[Below(std::size(kEnds))];
  return word;
}

}  // namespace dorvane::datakit
