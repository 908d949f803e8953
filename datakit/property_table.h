// What the engine is told about each character: characters.txt, read and worked out.
//
// The text file has one row for each Unicode character, with the choices that a person makes. What
// follows from them by rule is worked out here for one code page at a time: look-alike groups,
// alternate codes, lexicon bytes. The result is in the engine's own records, so a section written
// from it loads back as the same thing.
#ifndef DORVANE_DATAKIT_PROPERTY_TABLE_H_
#define DORVANE_DATAKIT_PROPERTY_TABLE_H_

#include <string>
#include <string_view>
#include <vector>

#include "engine/classify/character_set.h"
#include "testkit/data_writer.h"

namespace dorvane::datakit {

struct Character {
  int code = 0;         // in the engine's code page; from 256 on letters that print as one
  bool is_read = true;  // from images, so it needs templates
  int looks_like = 0;   // the same number: alike but for size and place, as o O 0
  CharInfo info;        // its spellings count in `spelling_names`
  std::string Text() const {
    return code < kFirstMultiLetterCode ? std::string(1, char(code)) : info.name;
  }
};

// The characters of one code page, ordered by code.
struct CodePageCharacters {
  const Character* Find(int code) const;  // null when there is none
  bool LookAlike(int code, int other) const;

  int code_page = 0;
  std::vector<Character> characters;
  std::vector<std::string> spelling_names;
  std::vector<LookalikeGroup> groups;
};

class PropertyTable {
 public:
  // Throws std::runtime_error("characters.txt:12: ...") when a row can't be understood.
  explicit PropertyTable(std::string_view text, std::string name = "characters.txt");
  static PropertyTable Read(const std::string& path);

  CodePageCharacters ForCodePage(int code_page) const;

 private:
  struct Row;
  std::vector<Row> rows_;
};

// Section 's' of a recognition data file.
void WriteCharacterSection(testkit::DataWriter& writer, const CodePageCharacters& characters);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_PROPERTY_TABLE_H_
