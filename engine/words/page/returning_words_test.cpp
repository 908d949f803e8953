#include "engine/words/page/returning_words.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/runtime/reading_state.h"
#include "testkit/glyph_image.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Where the letters of a word stand when it reads so. Those that are wrong share out the width of
// the right ones.
std::vector<Rect> BoxesOf(std::string_view reading, std::span<const testkit::TrueChar> printed) {
  const size_t read = reading.size(), right = printed.size();
  const auto is_code = [](char letter, char32_t code) {
    return static_cast<uint8_t>(letter) == code;
  };
  size_t front = 0, back = 0;
  while (front < right && is_code(reading[front], printed[front].code)) ++front;
  while (front + back < right &&
         is_code(reading[read - back - 1], printed[right - back - 1].code)) {
    ++back;
  }
  Rect wrong;
  for (size_t i = front; i < right - back; ++i) BoxUnion(wrong, printed[i].box);
  std::vector<Rect> boxes;
  for (size_t i = 0; i < read; ++i) {
    const bool is_wrong = i >= front && i < read - back;
    boxes.push_back(is_wrong ? BoxOfPart(wrong, i - front, read - front - back)
                             : printed[i < front ? i : i + right - read].box);
  }
  return boxes;
}

// Notes the words of a printed text as what they were read as, and returns what they are.
std::string Mended(const testkit::TextPage& page, std::string_view readings, int confidence,
                   size_t first_italic = std::string::npos) {
  EngineVector<Rect> boxes;  // of the letters of `text`
  std::string text;
  const auto low = std::ranges::find(page.chars, U'a', &testkit::TrueChar::code);
  for (std::span<const testkit::TrueChar> left = page.chars; !left.empty();) {
    const auto next = std::ranges::find_if(
        left, [&](const testkit::TrueChar& other) { return other.word != left[0].word; });
    const auto printed = left.first(static_cast<size_t>(next - left.begin()));
    left = left.subspan(printed.size());
    const std::string_view reading = readings.substr(0, readings.find(' '));
    readings.remove_prefix(std::min(reading.size() + 1, readings.size()));
    const std::vector<Rect> letters = BoxesOf(reading, printed);
    testkit::MadeWord made = testkit::MadeWord::Of(reading);
    made.line().references.x_height = low->box.Height();
    for (size_t i = 0; i < reading.size(); ++i) {
      Letter& letter = made.letter(static_cast<int>(i));
      letter.box = letters[i];
      letter.glyph = testkit::GlyphFromImage(page.image.Crop(letter.box));
      letter.guesses->confidence = static_cast<uint16_t>(confidence);
      if (text.size() >= first_italic) letter.guesses->style.italic = kMarkYes;
      boxes.push_back(letter.box);
    }
    NotePageWord(*made);
    text += reading;
    if (!left.empty()) text += ' ', boxes.push_back({});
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
      {"month is", "mouth is", "month is", 450},
      {"month is", "mouth is", "mouth is"},
      // Worn until it looks like another word, but right.
      {"month mouth is", "mouth mouth is", "mouth mouth is", 450},
      {"harbaur is", "harbaur is", "harbaur is"},
      {"B12 is B17", "B12 is B1?", "B12 is B1?"},
      {"/* is /*", "/* is I*", "/* is I*"},
      {"It is in Islands islands", "It is in Islands islands", "It is in Islands islands", 450},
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
  EXPECT_EQ(Mended(page, known + months, 450, known.size()), known + months);
}

}  // namespace
}  // namespace dorvane
