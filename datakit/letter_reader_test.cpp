#include "datakit/letter_reader.h"

#include <gtest/gtest.h>

#include <iostream>

#include "datakit/letter_score.h"

namespace dorvane::datakit {
namespace {

// The committed recognition data must read letters and digits of fonts that it wasn't made from.
TEST(LetterReader, ReadsLettersOfNewFonts) {
  // No language narrows the choice here, so accents cost some: an i is often taken for an í, and
  // accented letters for each other.
  constexpr double kAll = 0.95, kEachPlainLetter = 0.8;
  LetterReader reader(DORVANE_SOURCE_DIR "/data/latin1.shp");
  const LetterScores scores =
      ScoreLetters(PropertyTable::Read().ForCodePage(1252),
                   [&](const LetterSample& sample) { return reader.Read(sample); });
  PrintScores(scores, std::cout);
  EXPECT_GE(scores.Share(), kAll);
  for (const LetterScores::Character& character : scores.characters) {
    if (character.code >= 0x80) continue;
    EXPECT_GE(character.Share(), kEachPlainLetter) << static_cast<char>(character.code);
  }
}

}  // namespace
}  // namespace dorvane::datakit
