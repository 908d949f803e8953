// Words that are more than words: bullets, numberings, labels.
#ifndef DORVANE_ENGINE_DOCUMENT_WORD_PATTERNS_H_
#define DORVANE_ENGINE_DOCUMENT_WORD_PATTERNS_H_

#include <cstdint>
#include <span>

#include "engine/document/document_records.h"

namespace dorvane {

// Marks of the engine's code page that lists, labels and sentences are told by.
enum MarkCode : uint8_t {
  kOpeningSingleQuote = 145,
  kClosingSingleQuote = 146,
  kOpeningDoubleQuote = 147,
  kClosingDoubleQuote = 148,
  kBulletMark = 149,
  kEmDash = 151,
  kOpeningAngleQuote = 171,
  kSoftHyphen = 173,
  kDegreeSign = 176,
  kClosingAngleQuote = 187,
};

enum class WordPattern : int32_t {
  kNone = 0,
  kStars = 3,
  kPluses = 4,
  kBullet = 5,
  kNumbering = 6,
  kDigitPattern = 8,  // dotted or dashed
  kLabel = 9,
};
WordPattern ClassifyWordPattern(std::span<const DocChar> characters);

// Up to the first white run.
std::span<const DocChar> LineFirstWord(const DocLine& line);
bool LineStartsWithMarker(const DocLine& line);
bool RomanNumeralField(std::span<const DocChar> characters);  // also an empty one

enum class BulletKind : int32_t { kNone = 0, kDash = 1, kDot = 2 };
BulletKind BulletCharKind(std::span<const DocChar> characters);  // of the first one

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_WORD_PATTERNS_H_
