// Writes the records of tagged page text into the page-text buffer.
//
// A record is a bracket, the letter of its tag, and its fields: [c;2]. Without fields it has no
// closing bracket either: [U. Attribute events of a line keep the form of a token, whose first
// field follows the letter at once: [i"text"].
#ifndef DORVANE_ENGINE_OUTPUT_VELD_RECORDS_H_
#define DORVANE_ENGINE_OUTPUT_VELD_RECORDS_H_

#include <cstdint>
#include <initializer_list>
#include <span>
#include <variant>

#include "engine/document/document_records.h"

namespace dorvane {

// Which sides of a table cell are drawn: four digits without anything between them.
struct VeldBorders {
  bool top = false, left = false, bottom = false, right = false;

  friend bool operator==(const VeldBorders&, const VeldBorders&) = default;
};

// A text is written in quotes; null is an empty one.
using VeldField = std::variant<int32_t, char, const char*, VeldBorders>;

void VeldRecordWrite(char tag, std::span<const VeldField> fields = {});
inline void VeldRecordWrite(char tag, std::initializer_list<VeldField> fields) {
  VeldRecordWrite(tag, std::span(fields.begin(), fields.size()));
}

// An attribute event in the form of a token.
void VeldEventWrite(const LineAttrEvent& event);

// Between records, as Setting::kRecordSeparator says.
void VeldSeparatorWrite();

// A record that begins a line of the stream.
inline void VeldRecordOnNewLine(char tag, std::span<const VeldField> fields) {
  VeldSeparatorWrite();
  VeldRecordWrite(tag, fields);
}
inline void VeldRecordOnNewLine(char tag, std::initializer_list<VeldField> fields) {
  VeldRecordOnNewLine(tag, std::span(fields.begin(), fields.size()));
}

// Readers know an unset place by this number.
constexpr int32_t VeldPlace(int32_t coordinate) {
  constexpr int32_t kUnsetPlace = 65534;
  return coordinate == kDocUnset ? kUnsetPlace : coordinate;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_VELD_RECORDS_H_
