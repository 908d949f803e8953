// Words that are more than words: bullets, numberings, labels.
#ifndef DORVANE_ENGINE_DOCUMENT_WORD_PATTERNS_H_
#define DORVANE_ENGINE_DOCUMENT_WORD_PATTERNS_H_

#include <cstdint>
#include <span>

#include "engine/document/document_records.h"

namespace dorvane {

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

bool IsNullValueWord(std::span<const DocChar> characters);  // "N/A", "--" and their like

bool IsDigit(const DocChar& character);

// Up to the first white run.
std::span<const DocChar> LineFirstWord(const DocLine& line);
bool LineStartsWithMarker(const DocLine& line);
bool RomanNumeralField(std::span<const DocChar> characters);  // also an empty one

enum class BulletKind : int32_t { kNone = 0, kDash = 1, kDot = 2 };
BulletKind BulletCharKind(std::span<const DocChar> characters);  // of the first one

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_WORD_PATTERNS_H_
