/*
 * Turns recognition's character codes into plain text and passes it to the page-text buffer. The
 * output format chooses the path: Unicode units looked up in a code page table, or bytes, which
 * kPlainText narrows further to printable characters. Codes 16 to 18 stand for signs that no code
 * page has, so both paths deal with them before anything else. In a Unicode format SetCodePage
 * must come before TextCharWrite, which dereferences a table pointer that starts out null.
 */
#include "engine/output/plain_text_characters.h"

#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/output/page_text_buffer.h"

namespace dorvane {
namespace {

constexpr uint8_t kNotEqual = 16, kLessOrEqual = 17, kGreaterOrEqual = 18;

// 0 for a character that is left out.
uint8_t ToPrintable(uint8_t code) {
  switch (code) {
    case kLowSingleQuote:
      return ',';
    case kLowDoubleQuote:
    case kOpeningDoubleQuote:
    case kClosingDoubleQuote:
      return '"';
    case kOpeningSingleQuote:
      return '`';
    case kClosingSingleQuote:
      return '\'';
    case kBulletMark:
      return '*';
    case kEnDash:
    case kEmDash:
      return '-';
    default:
      // Control codes, and those from 127 to 160 that no case above names, become 0; 161 and up
      // pass unchanged.
      return (32 <= code && code <= 126) || code > 160 ? code : 0;
  }
}

char16_t ToUnicode(uint8_t code, const CodePage& code_page) {
  constexpr uint8_t kOldNotEqual = 19;
  constexpr char16_t kNoCharacter = 0xFFFD;
  // Signs come before the ASCII test, which would pass 16 to 19 through as control characters.
  // Code 19 is a second code for "not equal", known only here.
  if (const char16_t sign = SignLetter(code == kOldNotEqual ? kNotEqual : code); sign != 0) {
    return sign;
  }
  if (code < 0x80) return code;
  // The table starts at 0x80, so code 0x85 reads entry 5. An entry of 0 becomes U+FFFD, so the
  // character still leaves a trace.
  const char16_t character = code_page.upper_half[code - 0x80];
  return character != 0 ? character : kNoCharacter;
}

}  // namespace

std::string_view SignText(uint8_t code) {
  switch (code) {
    case kNotEqual:
      return "!=";
    case kLessOrEqual:
      return "\xAB=";
    case kGreaterOrEqual:
      return "\xBB=";
    default:
      return {};
  }
}

char16_t SignLetter(uint8_t code) {
  switch (code) {
    case kNotEqual:
      return u'\u2260';
    case kLessOrEqual:
      return u'\u2264';
    case kGreaterOrEqual:
      return u'\u2265';
    default:
      return 0;
  }
}

uint8_t MarkSetting(Setting setting) {
  const char* const text = SettingGetString(setting);
  // Only the first byte of a longer setting counts.
  return static_cast<uint8_t>(text != nullptr && text[0] != 0 ? text[0] : '~');
}

void PlainTextCharacters::SetCodePage(int32_t code_page) {
  const CodePage* found = FindCodePage(code_page);
  code_page_ = found != nullptr ? found : FindCodePage(kWesternCodePage);
}

void PlainTextCharacters::Start() const {
  constexpr char16_t kByteOrderMark = 0xFEFF;
  if (format_ == OutputFormat::kPlainText106) PageTextPutUnit(kByteOrderMark);
}

void PlainTextCharacters::TextCharWrite(uint8_t code) const {
  if (IsUnicode()) {
    PageTextPutUnit(ToUnicode(code, *code_page_));
    return;
  }
  // ToPrintable would turn these codes into 0 and lose them, so they are written first.
  if (const std::string_view sign = SignText(code); !sign.empty()) {
    PageTextPut(sign);
    return;
  }
  const uint8_t byte = format_ == OutputFormat::kPlainText ? ToPrintable(code) : code;
  if (byte != 0) PageTextPutByte(byte);
}

void PlainTextCharacters::TextLineEnd() const {
  if (!IsUnicode()) {
    PageTextPutByte('\n');
  } else {
    PageTextPutUnit(format_ == OutputFormat::kPlainText106 ? u'\r' : u'\n');
  }
}

}  // namespace dorvane
