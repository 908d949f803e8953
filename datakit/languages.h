// The languages that data is made for: one row each, with everything that differs between them.
// A new language starts here.
#ifndef DORVANE_DATAKIT_LANGUAGES_H_
#define DORVANE_DATAKIT_LANGUAGES_H_

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Where other languages have code page 1252, Vietnamese puts letters of its own.
inline constexpr int kVietnamesePage = 1258;

// Texts are UTF-8.
struct Language {
  int id = 0;  // the engine's number
  std::string_view name = {};
  int code_page = 0;
  std::string alphabet = {};                   // small letters; their capitals belong to them
  std::string script_letters = {};             // occur in its texts without being its own
  std::string_view file = {};                  // its lexicon: a ".lng" file, or plain words
  std::string_view letters_by_frequency = {};  // at most 25 small letters
  struct Marks {
    char32_t thousands = 0, decimal = 0;
    char32_t open_single = 0, close_single = 0, open_double = 0, close_double = 0;
  } marks = {};
  // Files with one word a line, and dictionaries of spelling checkers (".dic").
  std::vector<std::string_view> word_lists = {};
  // Big lists are full of words that hardly anyone writes. They only give those that this thesaurus
  // names, in all their forms, and others of at most `longest_rare_word` letters.
  std::string_view thesaurus = {};
  size_t longest_rare_word = SIZE_MAX;
  // Where words have too many forms for a list, or a thesaurus names too few: a folder of texts,
  // and the program that tells the sound words among theirs.
  std::string_view texts = {};
  std::string_view checker = {};
  std::string_view left_out = {};       // rare words that common ones are misread as: tho for the
  std::string_view short_words = {};    // all its words of one or two letters
  std::string_view elided_words = {};   // those that an apostrophe joins to the next one: l'eau
  std::string_view abbreviations = {};  // words with their full stops alone: n., e.g.
  std::string_view names = {};          // that its lists lack, though they look like words of them
  std::string_view technical = {};      // words of manuals and programs that its lists lack
};

std::span<const Language> Languages();  // those with a lexicon
const Language& Vietnamese();           // the host brings its words

// The bytes of UTF-8 text in a code page (1250 to 1258). Throws when it lacks a character.
std::string ToCodePage(std::string_view text, int code_page);
// The code of one character, or 0 when the code page lacks it.
int CodeInPage(char32_t character, int code_page);

// In the code page, where it has one; otherwise the letter itself.
char32_t CapitalOf(char32_t letter, int code_page);

// The whole file "charsettable.chr": the alphabets of these languages and of all without a lexicon.
// Throws when two have the same number.
void WriteCharsetTable(testkit::DataWriter& writer,
                       std::span<const Language> with_lexicon = Languages());

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_LANGUAGES_H_
