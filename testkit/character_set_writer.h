// Writes small character sets for tests, as recognition data files hold them.
//
//   LoadCharacters({{.code = 'e', .char_class = kSmallLetter}, {.code = 'E', ...}});
#ifndef DORVANE_TESTKIT_CHARACTER_SET_WRITER_H_
#define DORVANE_TESTKIT_CHARACTER_SET_WRITER_H_

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "engine/classify/character_set.h"
#include "testkit/data_writer.h"

namespace dorvane::testkit {

struct CharacterRow {
  int code;
  uint32_t char_class = kSmallLetter;  // kDefined comes by itself
  uint32_t shape = 0;
  uint32_t extent = 0;
  uint32_t role = 0;
  int alt_code = 0;
  std::vector<std::pair<std::string, int>> spellings = {};  // text of up to 4 letters, kind
  int slot = 0;
  int weight = 1;
  int lookalike_key = 0;
  int unicode = 0;  // that of the code, if not given
};

inline std::string CharacterSection(const std::vector<CharacterRow>& rows) {
  std::vector<std::string> names;
  for (const CharacterRow& row : rows) {
    for (const auto& [text, kind] : row.spellings) names.push_back(text);
  }
  DataWriter writer;
  writer.U8(2).U8(static_cast<uint32_t>(names.size()));
  for (const std::string& name : names) writer.Text(name, 4);
  writer.U8(0).U16(static_cast<uint32_t>(rows.size()));
  for (const CharacterRow& row : rows) {
    writer.U16(row.code)
        .U16(row.unicode != 0 ? row.unicode : row.code)
        .U16(0)
        .U8(row.alt_code)
        .U16(0);
    writer.U8(row.lookalike_key).Text("", 15);
    writer.U16(row.shape).U16(0).U16(row.extent).U16(row.role).U32(row.char_class | kDefined);
    writer.U8(static_cast<uint32_t>(row.spellings.size()));
    for (const auto& [text, kind] : row.spellings) {
      writer.U8(static_cast<uint32_t>(std::find(names.begin(), names.end(), text) - names.begin()));
    }
    for (const auto& [text, kind] : row.spellings) writer.U16(kind);
    writer.U8(row.slot).U8(0).U8(row.weight);
  }
  return writer.bytes;
}

// Makes them the current set; CharacterSetsFree ends it.
inline bool LoadCharacters(const std::vector<CharacterRow>& rows) {
  const std::string bytes = CharacterSection(rows);
  DataStream stream(bytes);
  return CharsetSectionLoad(kDefaultLanguage, 1252, stream) == 0;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_CHARACTER_SET_WRITER_H_
