// The alphabets of all languages, from the file "charsettable.chr".
#ifndef DORVANE_ENGINE_CLASSIFY_CHARSET_TABLE_H_
#define DORVANE_ENGINE_CLASSIFY_CHARSET_TABLE_H_

#include <cstdint>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

class EngineStream;

struct CharsetTableRow {
  int language = 0;  // 0 when the row is empty
  int kind = 0;      // 1: without lists of letters
  uint32_t value = 0;
  EngineVector<char> name;
  EngineVector<char> alphabet;
  EngineVector<char> script_letters;  // occur in the language without being its own
};

// 0, kBadCharsetTable or kCharsetTableLoaded. What doesn't fit is cut off: names after 29 bytes,
// lists after 255 letters, rows of languages that don't exist.
int LoadCharsetTable(EngineStream& stream);
const CharsetTableRow* CharsetTableFind(int language);
void CharsetTableFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_CHARSET_TABLE_H_
