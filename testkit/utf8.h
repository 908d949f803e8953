// UTF-8 to Unicode codes and back, for the texts that tests write down. Text that is not UTF-8 is
// a mistake in the test: decoding throws.
#ifndef DORVANE_TESTKIT_UTF8_H_
#define DORVANE_TESTKIT_UTF8_H_

#include <stdexcept>
#include <string>
#include <string_view>

namespace dorvane::testkit {

// Decodes UTF-8 into code points, one lead byte and its followers at a time, and encodes a single
// code point onto the end of a string. The functions share no state, and only decoding looks for
// errors.
inline std::u32string FromUtf8(std::string_view text) {
  std::u32string codes;
  for (size_t i = 0; i < text.size();) {
    const auto first = static_cast<unsigned char>(text[i++]);
    const int more = first < 0x80 ? 0 : first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    // Stray followers, the leads 0xC0 and 0xC1, and sequences cut off by the end are refused here;
    // the loop below reads without a length check of its own.
    if ((first >= 0x80 && first < 0xC2) || first > 0xF4 ||
        text.size() - i < static_cast<size_t>(more)) {
      throw std::invalid_argument("not UTF-8: " + std::string(text));
    }
    // With two followers the mask is 0x0F: E2 82 AC starts as 2, becomes 0x82, then 0x20AC.
    char32_t code = more == 0 ? first : first & (0x3F >> more);
    for (int k = 0; k < more; ++k) {
      const auto next = static_cast<unsigned char>(text[i++]);
      if ((next & 0xC0) != 0x80) throw std::invalid_argument("not UTF-8: " + std::string(text));
      code = code << 6 | (next & 0x3F);
    }
    codes += code;
  }
  return codes;
}

inline void AppendUtf8(std::string& text, char32_t code) {
  const auto add = [&](char32_t byte) { text += static_cast<char>(byte); };
  if (code < 0x80) {
    add(code);
  } else if (code < 0x800) {
    add(0xC0 | code >> 6);
    add(0x80 | (code & 0x3F));
  } else if (code < 0x10000) {
    add(0xE0 | code >> 12);
    add(0x80 | (code >> 6 & 0x3F));
    add(0x80 | (code & 0x3F));
  } else {
    add(0xF0 | code >> 18);
    add(0x80 | (code >> 12 & 0x3F));
    add(0x80 | (code >> 6 & 0x3F));
    add(0x80 | (code & 0x3F));
  }
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_UTF8_H_
