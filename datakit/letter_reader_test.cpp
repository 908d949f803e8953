#include "datakit/letter_reader.h"

#include <gtest/gtest.h>

#include <iostream>

#include "datakit/fonts.h"
#include "datakit/letter_score.h"
#include "testkit/source_path.h"

namespace dorvane::datakit {
namespace {

// The committed recognition data must read letters and digits of fonts that it wasn't made from.
// Only those of English are offered, as on its pages.
TEST(LetterReader, ReadsLettersOfNewFonts) {
  // No language narrows the choice here, so accents cost some: an i is often taken for an í, and
  // accented letters for each other.
  constexpr double kAll = 0.95, kAllMarks = 0.9, kEachPlainOne = 0.8;
  LetterReader reader(testkit::SourcePath("data/latin1.shp"));
  CodePageCharacters characters = PropertyTable::Read().ForCodePage(1252);
  std::erase_if(characters.characters, [](const Character& c) { return c.code >= 0x80; });
  std::string offered;
  for (const Character& c : characters.characters) offered += static_cast<char>(c.code);
  CharacterSetSelect(0, offered);
  const auto read = [&](const LetterSample& sample) { return reader.Read(sample); };
  const std::vector<testkit::FontFile> fonts = HeldOutFonts();
  const LetterScores scores = ScoreLetters(fonts, characters, read);
  PrintScores("letters and digits read", scores, std::cout);
  EXPECT_GE(scores.Share(), kAll);
  for (const LetterScores::Character& character : scores.characters) {
    EXPECT_GE(character.Share(), kEachPlainOne) << static_cast<char>(character.code);
  }

  // What is missing here can't come back by its place in the line or by its word.
  constexpr std::string_view kOfRunningText = ".,;:!?'\"-()";
  const LetterScores marks = ScoreMarks(fonts, characters, read);
  PrintScores("marks among the readings", marks, std::cout);
  EXPECT_GE(marks.Share(), kAllMarks);
  for (const LetterScores::Character& mark : marks.characters) {
    const char character = static_cast<char>(mark.code);
    if (kOfRunningText.find(character) == kOfRunningText.npos) continue;
    EXPECT_GE(mark.Share(), kEachPlainOne) << character;
  }
}

}  // namespace
}  // namespace dorvane::datakit
