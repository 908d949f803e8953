// What the codes of a page's text stand for, and which of them the standard fonts can show. The
// fonts of a document have the letters of code page 1252 to begin with; others are told by name.
#ifndef DORVANE_ENGINE_OUTPUT_TEXT_ENCODING_H_
#define DORVANE_ENGINE_OUTPUT_TEXT_ENCODING_H_

#include <array>
#include <cstdint>
#include <string>

#include "engine/document/document_records.h"

namespace dorvane {

struct TextEncoding {
  // By code.
  std::array<char16_t, 256> letters = {};  // 0 where there is none
  std::array<uint8_t, 256> like = {};      // the code of a character in 1252 that is as wide
  std::array<bool, 256> is_missing = {};   // no standard font has the letter

  // Those of 1252 are as they are; the others as PostScript and PDF name them in an encoding, each
  // row behind its first code: "140/Sacute/Tcaron". Empty for a western text.
  std::string other_letters;
};

TextEncoding EncodingOf(const DocPage& page);

// A line is shown in one way: as text, or else all of it as it is printed.
bool HasMissingLetters(const DocLine& line, const TextEncoding& encoding);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_TEXT_ENCODING_H_
