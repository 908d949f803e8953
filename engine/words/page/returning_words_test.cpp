#include "engine/words/page/returning_words.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "engine/runtime/reading_state.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Notes the words of a printed text as what they were read as, and returns what they are. Where one
// has lost or gained letters, they share out its width.
std::string Mended(const testkit::TextPage& page, std::string_view readings, int confidence,
                   size_t first_italic = std::string::npos) {
  EngineVector<Rect> boxes;  // of the letters of `text`
  std::string text;
  const std::vector<Rect> words = page.Boxes(&testkit::TrueChar::word);
  for (size_t word = 0; word < words.size(); ++word) {
    const Rect& box = words[word];
    const std::string_view reading = readings.substr(0, readings.find(' '));
    readings.remove_prefix(std::min(reading.size() + 1, readings.size()));
    std::vector<Rect> letters;
    for (const testkit::TrueChar& character : page.chars) {
      if (character.word == static_cast<int>(word)) letters.push_back(character.box);
    }
    testkit::MadeWord made = testkit::MadeWord::Of(reading);
    for (size_t i = 0; i < reading.size(); ++i) {
      Letter& letter = made.letter(static_cast<int>(i));
      letter.box =
          letters.size() == reading.size() ? letters[i] : BoxOfPart(box, i, reading.size());
      letter.guesses->confidence = static_cast<uint16_t>(confidence);
      if (word >= first_italic) letter.guesses->style.italic = kMarkYes;
      boxes.push_back(letter.box);
    }
    NotePageWord(*made);
    text += reading;
    if (word + 1 < words.size()) text += ' ', boxes.push_back({});
  }
  PageWords& noted = NotedWords();
  MendReturningWords(noted);
  for (const RecutLetters& recut : noted.recut) {
    const auto found = std::ranges::search(boxes, recut.read);
    const auto place = found.begin() - boxes.begin();
    text.replace(static_cast<size_t>(place), recut.read.size(), recut.meant);
    boxes.insert(boxes.erase(found.begin(), found.end()), recut.boxes.begin(), recut.boxes.end());
  }
  ReadingState::ForgetAll();
  return text;
}

TEST(ReturningWords, DoubtfulWordsAreThoseThatLookTheSame) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const std::string known = "the harbour came back each month, an open fjord ";
  const struct {
    const char *printed, *read, *mended;
    int confidence = 900;
  } cases[] = {
      {"(harbour) is", "(hacbour) is", "(harbour) is"},
      {"harbour, is", "h>nbour, is", "harbour, is"},
      {"month is", "mon<lh is", "month is"},
      {"Torben Tarben Torben", "Torben Tarben Torben", "Torben Tarben Torben"},
      {"Torben Torben is", "Torben Tcrben is", "Torben Torben is"},
      {"month is", "mouth is", "month is", 550},
      {"month is", "mouth is", "mouth is"},
      // Worn until it looks like another word, but right.
      {"month mouth is", "mouth mouth is", "mouth mouth is", 550},
      {"harbaur is", "harbaur is", "harbaur is"},
      {"B12 is B17", "B12 is B1?", "B12 is B1?"},
      {"/* is /*", "/* is I*", "/* is I*"},
      {"It is in Islands islands", "It is in Islands islands", "It is in Islands islands", 550},
  };
  for (const auto& [printed, read, mended, confidence] : cases) {
    const testkit::TextPage page =
        Worn(testkit::DrawText(known + printed, {.points = 9}), testkit::kOfficeScan, 7);
    const testkit::ZonedPage zoned(page.image);
    EXPECT_EQ(Mended(page, known + read, confidence), known + mended);
  }
}

// An italic a looks like no upright one, but an italic u does.
TEST(ReturningWords, LettersAreComparedWithThoseOfTheirSlant) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const testkit::TextStyle upright = {.font = testkit::InstalledFont("Lato"), .points = 7},
                           italic = {.font = testkit::InstalledFont("Lato", "Italic"), .points = 7};
  const std::string known = "the harbour came back each month, but ", months = "Jan Jun";
  const testkit::TextPage page =
      Worn(testkit::DrawPage({}, {{.runs = {{known, upright}, {months, italic}}}}),
           testkit::kOfficeScan, 1);
  const testkit::ZonedPage zoned(page.image);
  EXPECT_EQ(Mended(page, known + months, 550, 7), known + months);
}

}  // namespace
}  // namespace dorvane
