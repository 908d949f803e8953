// The tags of page text: which arguments follow each letter.
//
// Page text tells a page's zones, lines and fonts in records such as [c;2], with the recognised
// characters as plain bytes between them. A letter that has no arguments here stands alone behind
// its bracket: [E.
#ifndef DORVANE_ENGINE_DOCUMENT_VELD_TAGS_H_
#define DORVANE_ENGINE_DOCUMENT_VELD_TAGS_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

enum class VeldArgKind : uint8_t {
  kNone,
  kString,     // in double quotes, which are doubled inside
  kNumber,     // decimal
  kCharacter,  // one byte, whatever it is
};

// Arguments count from 0; all from the eleventh on are numbers.
VeldArgKind VeldTagArgKind(char tag, size_t index);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_VELD_TAGS_H_
