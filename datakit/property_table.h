// What the engine is told about each character: characters.txt, read and worked out.
//
// The text file has one row for each Unicode character, with the choices that a person makes. What
// follows from them by rule is worked out here, for one code page at a time: look-alike groups, the
// other case, lexicon bytes. The result is in the engine's own records, so a section written from
// it loads back as the same thing.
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
  std::vector<std::u32string> pairs;  // of letters that touch: it's drawn as all of them
  std::u32string also_drawn;          // other characters that are read as it
  char32_t looks_like = 0;  // the same for characters that differ in size and place alone: o O 0
  CharInfo info;            // its spellings count in `spelling_names`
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

// A row of the text file.
struct PropertyRow {
  struct Spelling {
    std::u32string text;
    uint16_t kind = 0;  // CharSpelling
    uint16_t role = 0;  // what the character does with it
  };

  char32_t character = 0;
  int fixed_code = 0;  // the same in every code page
  bool is_read = true;
  std::vector<std::u32string> pairs;  // of touching letters, drawn for it
  std::u32string also_drawn;          // other characters that are read as it
  std::string name;                   // of codes that are no single character
  char32_t looks_like = 0;            // 0: itself, or its capital where that has the same shape
  char32_t base = 0;                  // of an accented letter
  int position = 0;                   // of its accent, in the group of the base letter
  uint32_t char_class = 0;
  uint16_t shape = 0, style = 0, extent = 0, role = 0;
  uint8_t slot = 0, pieces = 1;
  std::vector<Spelling> spellings;
};

class PropertyTable {
 public:
  // Throws std::runtime_error("characters.txt:12: ...") for a row that it can't understand.
  explicit PropertyTable(std::string_view text);
  static PropertyTable Read();  // characters.txt

  CodePageCharacters ForCodePage(int code_page) const;

 private:
  std::vector<PropertyRow> rows_;
};

// Section 's' of a recognition data file.
void WriteCharacterSection(testkit::DataWriter& writer, const CodePageCharacters& characters);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_PROPERTY_TABLE_H_
