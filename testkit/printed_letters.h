// Gives the letters of a made word the ink of printed ones, each worn in its own way and in a place
// of its own.
#ifndef DORVANE_TESTKIT_PRINTED_LETTERS_H_
#define DORVANE_TESTKIT_PRINTED_LETTERS_H_

#include <cmath>
#include <cstdint>
#include <string_view>

#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/made_word.h"
#include "testkit/wear.h"

namespace dorvane::testkit {

// The seed tells its wear and its place.
inline void PrintLetter(Letter& letter, char32_t printed, Font& font, int seed,
                        const Wear& wear = kOfficeScan) {
  constexpr int32_t kBaseline = 100;
  const DrawnText drawn = font.Draw({&printed, 1}, 3);
  letter.glyph = GlyphFromImage(Worn(drawn.ink, wear, seed));
  const int32_t bottom =
      kBaseline + drawn.boxes[0].bottom - static_cast<int32_t>(std::lround(drawn.baseline));
  letter.box = {seed, bottom - letter.glyph.height + 1, seed + letter.glyph.width - 1, bottom};
}

// One character for each letter. The seed goes on with each of them.
inline void PrintLetters(MadeWord& word, std::string_view printed, Font& font, int& seed,
                         const Wear& wear = kOfficeScan) {
  for (size_t i = 0; i < printed.size(); ++i) {
    PrintLetter(word.letter(static_cast<int>(i)), static_cast<uint8_t>(printed[i]), font, ++seed,
                wear);
  }
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PRINTED_LETTERS_H_
