// Reads lines of format text (format_text.h). Whatever the text holds, a line comes out as a short
// keyword with a few numbers.
#ifndef DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_READER_H_
#define DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_READER_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "engine/document/format_text.h"

namespace dorvane {

class FormatTextReader {
 public:
  static constexpr size_t kLongestLine = 300;
  static constexpr size_t kLongestKeyword = 15;
  static constexpr size_t kMostValues = 51;

  explicit FormatTextReader(FormatTextSource get) : get_(get) {}

  // The next line that is neither blank nor a comment; false at the end. A longer line is cut, and
  // what follows counts as another one. A wrong version is reported, and reading goes on.
  bool Next();

  std::string_view keyword() const { return keyword_; }
  std::span<const int32_t> values() const { return std::span(values_).first(value_count_); }
  std::string_view text() const { return text_; }  // all behind the '='

  bool Is(std::string_view keyword, size_t value_count) const {
    return keyword_ == keyword && value_count_ == value_count;
  }

 private:
  bool FaLineRead();
  void FaTokenize();

  FormatTextSource get_;
  std::array<char, kLongestLine> line_;
  size_t length_ = 0;
  std::string_view keyword_;
  std::string_view text_;
  std::array<int32_t, kMostValues> values_;
  size_t value_count_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_READER_H_
