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

// Texts are UTF-8.
struct Language {
  int id;  // the engine's number
  std::string_view name;
  int code_page;
  std::string_view alphabet;              // small letters and capitals
  std::string_view script_letters;        // occur in its texts without being its own
  std::string_view file;                  // its lexicon file
  std::string_view letters_by_frequency;  // at most 25 small letters
  struct Marks {
    char32_t thousands, decimal;
    char32_t open_single, close_single, open_double, close_double;
  } marks;
  std::vector<std::string_view> word_lists;  // files with one word a line
  std::string_view left_out;     // rare words that common ones are misread as: tho for the
  std::string_view short_words;  // all its words of one or two letters
};

std::span<const Language> Languages();

// The bytes of UTF-8 text in a code page (1250 to 1257). Throws when it lacks a character.
std::string ToCodePage(std::string_view text, int code_page);
// The code of one character, or 0 when the code page lacks it.
int CodeInPage(char32_t character, int code_page);

// The whole file "charsettable.chr": the alphabets of all languages.
void WriteCharsetTable(testkit::DataWriter& writer);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_LANGUAGES_H_
