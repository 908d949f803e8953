/*
 * Tries PartTouchingStrokes on blank glyphs, where only the readings, a drawn bar and the piece
 * count can decide.
 */
#include "engine/words/settle/roman_numbers.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(RomanNumbers, AreReadWithCapitals) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // "VHl," gives V, II and I, so its l changes with the H; "X11" is a number too, but has no H to
  // part.
  const struct {
    const char* read;
    bool has_bar;  // in the middle of an H
    const char* text;
    uint16_t pieces = 1;
  } kCases[] = {
      {"VHl,", false, "VIII,"}, {"VHI,", true, "VHI,"}, {"H", false, "II"},
      {"H.", false, "H.", 2},   {"X11", false, "X11"},  {"XIIII", false, "XIIII"},
      {"IIl", false, "IIl"},    {"Vl", false, "Vl"},
  };
  for (const auto& [read, has_bar, text, pieces] : kCases) {
    testkit::MadeWord word = testkit::MadeWord::Of(read);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->piece_count = pieces;
      letter->guesses->confidence = kFullConfidence;  // as other passes may leave it
      letter->glyph.Reset(letter->box.Width(), letter->box.Height());
      // Row 15 of 30 lies in the middle third, rows 10 to 19, where a bar is looked for.
      if (has_bar) letter->glyph.Row(letter->glyph.height / 2)[letter->glyph.width / 2] = 1;
    }
    PartTouchingStrokes(*word);
    EXPECT_EQ(word.Text(), text) << read;
  }
}

}  // namespace
}  // namespace dorvane
