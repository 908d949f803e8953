// Where the first lines of a zone's paragraphs begin, when they are indented and all others are
// not.
//
// In such a zone an indented line begins a paragraph, also where short replies follow one another.
#ifndef DORVANE_ENGINE_DOCUMENT_PARAGRAPH_INDENT_H_
#define DORVANE_ENGINE_DOCUMENT_PARAGRAPH_INDENT_H_

#include <cstdint>

#include "engine/document/document_records.h"

namespace dorvane {

int32_t ParagraphIndent(const DocZone& zone);  // kDocUnset when the zone has none

// The next line's first word has no room behind the line.
bool IsLineFull(const DocLine& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PARAGRAPH_INDENT_H_
