/*
 * Converts text between UTF-8 and UTF-16 and judges letters by ranges of codes. ToUtf16 takes one
 * character at a time from NextCharacter and splits those above U+FFFF into a pair; ToUtf8 joins
 * such pairs and passes whole characters to AppendUtf8. Neither direction reports an error: what
 * can't be read becomes U+FFFD and the rest is still converted.
 */
#include "hostkit/host_text.h"

#include "hostkit/host_api.h"

namespace dorvane {
namespace {

constexpr char32_t kReplacement = 0xFFFD;

bool IsSurrogate(char32_t character) {
  return character >= 0xD800 && character <= 0xDFFF;
}

// The character at `*position`, which moves behind it; of an invalid sequence only the first byte
// is taken.
char32_t NextCharacter(std::string_view text, size_t* position) {
  // Moves by one byte now and by the others only after every check, so a good character behind a
  // broken one is kept: E2 41 gives U+FFFD and then "A".
  const auto lead = static_cast<unsigned char>(text[(*position)++]);
  if (lead < 0x80) return lead;
  const size_t more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
  // Bytes 80 to BF can't begin a character, C0 and C1 would begin needlessly long forms, and those
  // above F4 lead beyond U+10FFFF.
  if (lead < 0xC2 || lead > 0xF4 || text.size() - *position < more) return kReplacement;
  // Keeps the lead's own bits: 5, 4 or 3 of them for 1, 2 or 3 more bytes. E2 82 AC begins with 2,
  // goes on to 0x82 and ends as 0x20AC.
  char32_t character = lead & (0x3Fu >> more);
  for (size_t i = 0; i < more; ++i) {
    const auto byte = static_cast<unsigned char>(text[*position + i]);
    if ((byte & 0xC0) != 0x80) return kReplacement;
    character = character << 6 | (byte & 0x3F);
  }
  // The least character for each number of further bytes. A smaller one was written too long, such
  // as E0 80 80 for 0.
  constexpr char32_t kSmallest[] = {0, 0x80, 0x800, 0x10000};
  if (character < kSmallest[more] || character > 0x10FFFF || IsSurrogate(character)) {
    return kReplacement;
  }
  *position += more;
  return character;
}

void AppendUtf8(char32_t character, std::string* text) {
  // Writes the six bits that begin at `shift`, so calls go from the highest shift down to 0.
  const auto tail = [&](int shift) {
    text->push_back(static_cast<char>(0x80 | (character >> shift & 0x3F)));
  };
  if (character < 0x80) {
    text->push_back(static_cast<char>(character));
  } else if (character < 0x800) {
    text->push_back(static_cast<char>(0xC0 | character >> 6));
    tail(0);
  } else if (character < 0x10000) {
    text->push_back(static_cast<char>(0xE0 | character >> 12));
    tail(6), tail(0);
  } else {
    text->push_back(static_cast<char>(0xF0 | character >> 18));
    tail(12), tail(6), tail(0);
  }
}

}  // namespace

std::string ToUtf8(std::u16string_view text) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    char32_t character = text[i];
    if (IsSurrogate(character)) {
      // 0 stands for the end of the text and can't be the second half of a pair.
      const char32_t next = i + 1 < text.size() ? text[i + 1] : 0;
      if (character < 0xDC00 && next >= 0xDC00 && next <= 0xDFFF) {
        // Each half carries ten bits: D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600.
        character = 0x10000 + ((character - 0xD800) << 10) + (next - 0xDC00);
        ++i;
      } else {
        character = kReplacement;
      }
    }
    AppendUtf8(character, &result);
  }
  return result;
}

std::u16string ToUtf16(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (size_t position = 0; position < text.size();) {
    const char32_t character = NextCharacter(text, &position);
    if (character < 0x10000) {
      result.push_back(static_cast<char16_t>(character));
    } else {
      // 0xD7C0 is 0xD800 less the 0x40 that 0x10000 leaves after the shift. For 0x1F600 this is
      // 0xD7C0 + 0x7D = 0xD83D.
      result.push_back(static_cast<char16_t>(0xD7C0 + (character >> 10)));
      result.push_back(static_cast<char16_t>(0xDC00 + (character & 0x3FF)));
    }
  }
  return result;
}

char16_t LowerCase(char16_t character) {
  const auto within = [character](int first, int last) {
    return character >= first && character <= last;
  };
  const auto shifted = [character](int by) { return static_cast<char16_t>(character + by); };
  // 0xD7 is the multiplication sign, in the middle of the capitals.
  if (within('A', 'Z') || (within(0xC0, 0xDE) && character != 0xD7)) return shifted(32);
  // Extended Latin alternates capital and small letter. Where a letter without a partner breaks the
  // rhythm, the capitals change from even to odd codes and back.
  if (character == 0x130) return u'i';
  // The partner lies back in Latin-1. Likewise 0x130 above is taken before the next range, which
  // would make it 0x131, the i without a dot.
  if (character == 0x178) return 0xFF;
  if (within(0x100, 0x137) || within(0x14A, 0x177) || within(0x1E00, 0x1E95) ||
      within(0x1EA0, 0x1EFF) || within(0x1F8, 0x21F)) {
    // Capitals are even here, so this moves them to their partner and leaves small letters alone.
    return static_cast<char16_t>(character | 1);
  }
  // Capitals are odd here: 0x141 gets 1 added and becomes 0x142, while 0x142 gets 0.
  if (within(0x139, 0x148) || within(0x179, 0x17E)) return shifted(character & 1);
  if (character == 0x1A0 || character == 0x1AF) return shifted(1);
  if (character == 0x386) return 0x3AC;
  // Accented Greek capitals lie at other distances from their small letters than the plain ones
  // do, so they are taken piece by piece.
  if (within(0x388, 0x38A)) return shifted(37);
  if (character == 0x38C) return 0x3CC;
  if (within(0x38E, 0x38F)) return shifted(63);
  if (within(0x391, 0x3AB) && character != 0x3A2) return shifted(32);
  if (within(0x400, 0x40F)) return shifted(80);
  if (within(0x410, 0x42F)) return shifted(32);
  if (within(0x460, 0x481) || within(0x48A, 0x4BF) || within(0x4D0, 0x52F)) {
    return static_cast<char16_t>(character | 1);
  }
  return character;
}

bool IsLetter(char16_t character) {
  if (character < 0x80) return LowerCase(character) >= 'a' && LowerCase(character) <= 'z';
  // The two ordinal signs and the micro sign are the letters among the Latin-1 symbols.
  if (character < 0xC0) return character == 0xAA || character == 0xB5 || character == 0xBA;
  // Leaves out the signs × and ÷, which lie among the Latin-1 letters. Further up, whole blocks
  // count.
  return character != 0xD7 && character != 0xF7 &&
         (character < 0x2B0 || (character >= 0x370 && character < 0x530) ||
          (character >= 0x1E00 && character < 0x2000));
}

}  // namespace dorvane
