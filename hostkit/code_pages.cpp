// Conversion between the engine's one-byte code pages and Unicode.
#include <algorithm>
#include <iterator>

#include "engine/classify/code_page_table.h"
#include "hostkit/host_api.h"

namespace dorvane {
namespace {

// Null for a value that is none of these, such as HostCodePage{3}; both conversions then answer 1.
const CodePage* TableOf(HostCodePage code_page) {
  switch (code_page) {
    case HostCodePage::k1250:
      return FindCodePage(kCentralEuropeanCodePage);
    case HostCodePage::k1251:
      return FindCodePage(kCyrillicCodePage);
    case HostCodePage::k1252:
      return FindCodePage(kWesternCodePage);
    case HostCodePage::k1253:
      return FindCodePage(kGreekCodePage);
    case HostCodePage::k1254:
      return FindCodePage(kTurkishCodePage);
    case HostCodePage::k1257:
      return FindCodePage(kBalticCodePage);
  }
  return nullptr;
}

}  // namespace

uint32_t ChrConvCP2Unicode(HostCodePage code_page, uint8_t byte, char16_t* character) {
  const CodePage* table = TableOf(code_page);
  if (table == nullptr) return 1;
  const char16_t found = byte < 0x80 ? byte : table->upper_half[byte - 0x80];
  // A 0 in the table marks a byte without a character. Byte 0 itself is a real character, so it
  // must pass.
  if (found == 0 && byte != 0) return 1;
  *character = found;
  return 0;
}

uint32_t ChrConvUnicode2CP(char16_t character, HostCodePage code_page, uint8_t* byte) {
  const CodePage* table = TableOf(code_page);
  if (table == nullptr) return 1;
  if (character < 0x80) {
    *byte = static_cast<uint8_t>(character);
    return 0;
  }
  // The place in the table gives the byte: a character found at index 0x69 becomes 0xE9. Character
  // 0 was answered above, so the search can't stop at the 0 of an unused byte.
  const char16_t* found =
      std::find(std::begin(table->upper_half), std::end(table->upper_half), character);
  if (found == std::end(table->upper_half)) return 1;
  *byte = static_cast<uint8_t>(0x80 + (found - table->upper_half));
  return 0;
}

// The answer 0 is ambiguous: U+0000 gives it, and so does any character from U+0100 on.
uint8_t U2I(char16_t character) {
  return character < 0x100 ? static_cast<uint8_t>(character) : 0;
}

}  // namespace dorvane
