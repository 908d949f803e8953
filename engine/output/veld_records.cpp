/*
 * Turns tags and typed fields into the bytes of tagged page text. A record is put together in a
 * small array on the stack and reaches the page-text buffer when that array is full or the writing
 * function returns. std::visit picks the form of a field by its type.
 */
#include "engine/output/veld_records.h"

#include <array>
#include <charconv>
#include <string_view>

#include "engine/output/page_text_buffer.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

// Gathers the bytes of a record, so that the page-text buffer gets them in one piece.
class RecordText {
 public:
  RecordText() = default;
  // Hands over what is left; without it, short records would be lost.
  ~RecordText() { Flush(); }
  RecordText(const RecordText&) = delete;
  RecordText& operator=(const RecordText&) = delete;

  void operator()(char byte) {
    if (length_ == bytes_.size()) Flush();
    bytes_[length_++] = byte;
  }
  void operator()(int32_t number) {
    // The longest number is -2147483648, with 11 characters. With that much room std::to_chars
    // can't fail, so its error code isn't looked at.
    constexpr size_t kMostDigits = 11;
    if (bytes_.size() - length_ < kMostDigits) Flush();
    char* const end = bytes_.data() + bytes_.size();
    const auto written = std::to_chars(bytes_.data() + length_, end, number);
    length_ = static_cast<size_t>(written.ptr - bytes_.data());
  }
  void operator()(const char* text) {
    (*this)('"');
    for (; text != nullptr && *text != 0; ++text) {
      // A quote inside a text is doubled: a"b becomes "a""b".
      if (*text == '"') (*this)('"');
      (*this)(*text);
    }
    (*this)('"');
  }
  void operator()(const VeldBorders& borders) {
    for (const bool side : {borders.top, borders.left, borders.bottom, borders.right}) {
      (*this)(side ? '1' : '0');
    }
  }

 private:
  void Flush() {
    PageTextPut({bytes_.data(), length_});
    length_ = 0;
  }

  std::array<char, 256> bytes_;
  size_t length_ = 0;
};

}  // namespace

void VeldRecordWrite(char tag, std::span<const VeldField> fields) {
  RecordText text;
  text('[');
  text(tag);
  for (const VeldField& field : fields) {
    text(';');
    std::visit(text, field);
  }
  if (!fields.empty()) text(']');
}

void VeldEventWrite(const LineAttrEvent& event) {
  RecordText text;
  text('[');
  text(event.tag);
  // Other tags are left without fields or closing bracket, as in [U.
  if (event.tag != 'i') return;
  text(event.text.c_str());
  text(']');
}

void VeldSeparatorWrite() {
  switch (SettingGet(Setting::kRecordSeparator)) {
    case 1:
      return PageTextPut("\n");
    case 2:
      return PageTextPut("\r");
    default:
      return PageTextPut("\r\n");
  }
}

}  // namespace dorvane
