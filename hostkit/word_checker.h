// Word lists, and the checker that a host hands to the module with a page: the letters of words
// that a list knows come back as verified.
#ifndef DORVANE_HOSTKIT_WORD_CHECKER_H_
#define DORVANE_HOSTKIT_WORD_CHECKER_H_

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "hostkit/host_api.h"

#pragma GCC visibility push(default)

namespace dorvane {

// A list of words in UTF-8, one a line. A capital letter in a text also matches a small one in the
// list, where a sentence or a headline would make it one: "Word" and "WORD", but not "wOrd".
class Dictionary {
 public:
  // `id` is what letters of known words carry; below 0xFFFF. Throws std::runtime_error with one
  // line when the file cannot be read.
  Dictionary(int32_t id, const std::string& path);
  Dictionary(int32_t id, std::vector<std::u16string> words);

  int32_t id() const { return id_; }
  const std::vector<std::u16string>& words() const { return words_; }  // sorted
  bool Knows(std::u16string_view word) const;

 private:
  bool Lists(std::u16string_view word) const;

  int32_t id_;
  std::vector<std::u16string> words_;
};

class WordChecker {
 public:
  void Add(std::shared_ptr<const Dictionary> dictionary);

  // The first dictionary that knows the word, without the punctuation around it; null when none
  // does.
  const Dictionary* Find(std::u16string_view word) const;

 private:
  std::vector<std::shared_ptr<const Dictionary>> dictionaries_;
};

// Makes a list the host's main dictionary of a language, from which the engine can build a lexicon.
// That of Vietnamese is in the data folder unless another one is set.
void SetMainDictionary(HostLanguage language, std::shared_ptr<const Dictionary> dictionary);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_WORD_CHECKER_H_
