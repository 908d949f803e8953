// Writes lines of format text (format_text.h).
#ifndef DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_WRITER_H_
#define DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_WRITER_H_

#include <charconv>
#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "engine/document/format_text.h"

namespace dorvane {

// Turns keywords and numbers into lines of text and hands them to a sink byte by byte. Text and
// Number return the writer so that calls can be chained, and Line and List are built on them. No
// text is held back between calls.
class FormatTextWriter {
 public:
  explicit FormatTextWriter(FormatTextSink put) : put_(put) {}

  FormatTextWriter& Text(std::string_view text) {
    for (const char c : text) put_(static_cast<uint8_t>(c));
    return *this;
  }
  FormatTextWriter& Number(int64_t value) {
    // The longest int64_t takes 20 characters with its sign, so to_chars can't run out of room.
    char digits[24];
    const auto end = std::to_chars(std::begin(digits), std::end(digits), value).ptr;
    return Text({digits, end});
  }

  // Values are separated by one blank.
  void Line(std::string_view keyword, std::initializer_list<int64_t> values) {
    Text(keyword);
    // The first value gets '=' in front, later ones a blank: {1, 2} gives "=1 2" behind the
    // keyword. Without values the '=' is missing too.
    char before = '=';
    for (const int64_t value : values) {
      Text({&before, 1}).Number(value);
      before = ' ';
    }
    Text("\n");
  }

  // A long list: `behind` stands behind each value.
  template <typename Values, typename ValueOf>
  void List(std::string_view keyword, const Values& values, ValueOf value_of,
            std::string_view behind = "  ") {
    // Unlike Line, this writes the '=' for an empty list too.
    Text(keyword).Text("=");
    for (const auto& value : values) Number(value_of(value)).Text(behind);
    Text("\n");
  }

 private:
  FormatTextSink put_;
};

// The second part.
void FaStateWrite(FormatTextWriter& writer);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_WRITER_H_
