#include "datakit/letter_reader.h"

#include <gtest/gtest.h>

#include <iostream>

#include "datakit/letter_score.h"

namespace dorvane::datakit {
namespace {

// The committed recognition data must read letters and digits of fonts that it wasn't made from.
// Only those of English are offered, as on its pages.
TEST(LetterReader, ReadsLettersOfNewFonts) {
  // No language narrows the choice here, so accents cost some: an i is often taken for an í, and
  // accented letters for each other.
  constexpr double kAll = 0.95, kEachPlainLetter = 0.8;
  LetterReader reader(DORVANE_SOURCE_DIR "/data/latin1.shp");
  CodePageCharacters characters = PropertyTable::Read().ForCodePage(1252);
  std::erase_if(characters.characters, [](const Character& c) { return c.code >= 0x80; });
  std::string offered;
  for (const Character& c : characters.characters) offered += static_cast<char>(c.code);
  CharacterSetSelect(0, offered);
  const LetterScores scores =
      ScoreLetters(characters, [&](const LetterSample& sample) { return reader.Read(sample); });
  PrintScores(scores, std::cout);
  EXPECT_GE(scores.Share(), kAll);
  for (const LetterScores::Character& character : scores.characters) {
    if (character.code >= 0x80) continue;
    EXPECT_GE(character.Share(), kEachPlainLetter) << static_cast<char>(character.code);
  }
}

}  // namespace
}  // namespace dorvane::datakit
