// Gives the letters of a made word the ink of printed ones, each worn in its own way and in a place
// of its own.
#ifndef DORVANE_TESTKIT_PRINTED_LETTERS_H_
#define DORVANE_TESTKIT_PRINTED_LETTERS_H_

#include <cstdint>
#include <string_view>

#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/made_word.h"
#include "testkit/wear.h"

namespace dorvane::testkit {

// One character for each letter. The seed goes on with each of them.
inline void PrintLetters(MadeWord& word, std::string_view printed, Font& font, int& seed,
                         const Wear& wear = kOfficeScan) {
  for (size_t i = 0; i < printed.size(); ++i) {
    const char32_t character = static_cast<uint8_t>(printed[i]);
    Letter& letter = word.letter(static_cast<int>(i));
    letter.glyph = GlyphFromImage(Worn(font.Draw({&character, 1}, 3).ink, wear, ++seed));
    letter.box = {seed, 0, seed + letter.glyph.width - 1, letter.glyph.height - 1};
  }
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PRINTED_LETTERS_H_
