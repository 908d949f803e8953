#include "hostkit/word_checker.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <map>
#include <stdexcept>
#include <utility>

#include "hostkit/host_text.h"

namespace dorvane {
namespace {

constexpr int32_t kWordKnown = 3;  // the least status of a word that counts as known

std::vector<std::u16string> ReadWords(const std::string& path) {
  std::ifstream file(path);
  std::vector<std::u16string> words;
  for (std::string line; std::getline(file, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (!line.empty()) words.push_back(ToUtf16(line));
  }
  if (!file.eof()) throw std::runtime_error(path + ": cannot be read: " + std::strerror(errno));
  return words;
}

std::u16string LowerCased(std::u16string_view word) {
  std::u16string result(word);
  std::transform(result.begin(), result.end(), result.begin(), LowerCase);
  return result;
}

std::u16string_view WithoutPunctuation(std::u16string_view word) {
  const auto first = std::find_if(word.begin(), word.end(), IsLetter);
  const auto last = std::find_if(word.rbegin(), word.rend(), IsLetter).base();
  return first < last ? std::u16string_view(first, last) : std::u16string_view();
}

std::map<int32_t, std::shared_ptr<const Dictionary>>& MainDictionaries() {
  static std::map<int32_t, std::shared_ptr<const Dictionary>> dictionaries;
  return dictionaries;
}

// Other languages have lexicons of the engine. The data folder may change.
const Dictionary* VietnameseWords() {
  constexpr int32_t kId = 1;
  static std::string path;
  static std::unique_ptr<const Dictionary> words;
  std::string folder(kHostGetDataPathU8(nullptr, 0) + 1, '\0');
  folder.resize(kHostGetDataPathU8(folder.data(), folder.size()));
  const std::string wanted = folder + "vietnamese_words.txt";
  if (wanted != std::exchange(path, wanted)) {
    words = std::ifstream(path) ? std::make_unique<const Dictionary>(kId, path) : nullptr;
  }
  return words.get();
}

}  // namespace

Dictionary::Dictionary(int32_t id, const std::string& path) : Dictionary(id, ReadWords(path)) {}

Dictionary::Dictionary(int32_t id, std::vector<std::u16string> words)
    : id_(id), words_(std::move(words)) {
  std::sort(words_.begin(), words_.end());
  words_.erase(std::unique(words_.begin(), words_.end()), words_.end());
}

bool Dictionary::Lists(std::u16string_view word) const {
  return std::binary_search(words_.begin(), words_.end(), word, std::less<std::u16string_view>());
}

bool Dictionary::Knows(std::u16string_view word) const {
  if (word.empty()) return false;
  if (Lists(word)) return true;
  const std::u16string small = LowerCased(word);
  std::u16string capitalised = small;
  capitalised[0] = word[0];
  if (word == capitalised) return Lists(small);  // begins a sentence
  const bool all_capitals = std::none_of(word.begin(), word.end(), [](char16_t character) {
    return IsLetter(character) && LowerCase(character) == character;
  });
  return all_capitals && (Lists(small) || Lists(capitalised));
}

void WordChecker::Add(std::shared_ptr<const Dictionary> dictionary) {
  dictionaries_.push_back(std::move(dictionary));
}

const Dictionary* WordChecker::Find(std::u16string_view word) const {
  const std::u16string_view letters = WithoutPunctuation(word);
  for (const auto& dictionary : dictionaries_) {
    if (dictionary->Knows(letters)) return dictionary.get();
  }
  return nullptr;
}

void SetMainDictionary(HostLanguage language, std::shared_ptr<const Dictionary> dictionary) {
  MainDictionaries()[static_cast<int32_t>(language)] = std::move(dictionary);
}

uint32_t ChkZoneWord(PageHandle /*page*/, int32_t /*zone*/, WordChecker* checker, int32_t /*which*/,
                     const char16_t* word, int32_t* status, const Dictionary** dictionary,
                     int32_t /*reserved*/) {
  *dictionary = checker == nullptr ? nullptr : checker->Find(word);
  *status = *dictionary == nullptr ? 0 : kWordKnown;
  return 0;
}

uint32_t ChkGetDictDesc(const Dictionary* dictionary, DICT_DESC* description) {
  *description = {};
  description->id = dictionary == nullptr ? -1 : dictionary->id();
  return dictionary == nullptr ? 1 : 0;
}

uint32_t ChkGetMDMD(int32_t language, const Dictionary** dictionary) {
  const auto found = MainDictionaries().find(language);
  if (found != MainDictionaries().end()) {
    *dictionary = found->second.get();
  } else {
    const bool is_vietnamese = language == static_cast<int32_t>(HostLanguage::kVietnamese);
    *dictionary = is_vietnamese ? VietnameseWords() : nullptr;
  }
  return 0;
}

uint32_t DMD_EnumerateDict(const Dictionary* dictionary,
                           int32_t (*callback)(const char16_t* word, void* context),
                           void* context) {
  if (dictionary == nullptr) return 1;
  for (const std::u16string& word : dictionary->words()) callback(word.c_str(), context);
  return 0;
}

int32_t ChrRecommendLanguageDvn(int32_t language, const int32_t* states) {
  constexpr int32_t kFirstCyrillic = 30, kLastCyrillic = 38;
  const auto russian = static_cast<int32_t>(HostLanguage::kRussian);
  const bool cyrillic = language >= kFirstCyrillic && language <= kLastCyrillic;
  if (cyrillic && states[russian] != 0) return russian;
  return static_cast<int32_t>(HostLanguage::kEnglish);
}

}  // namespace dorvane
