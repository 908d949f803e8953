// The words of a printed page as they were read, with mistakes, for the tests of those that compare
// their ink.
#ifndef DORVANE_TESTKIT_MISREAD_PAGE_H_
#define DORVANE_TESTKIT_MISREAD_PAGE_H_

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/runtime/reading_state.h"
#include "engine/words/page/page_alphabet.h"
#include "engine/words/page/page_words.h"
#include "testkit/glyph_image.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"

namespace dorvane::testkit {

// Where the letters of a word stand when it reads so. Those that are wrong share out the width of
// the right ones.
inline std::vector<Rect> BoxesOf(std::string_view reading, std::span<const TrueChar> printed) {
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

// Notes the words of a printed text as what they were read as, and returns them as `mend` leaves
// them. The page must be the current one.
inline std::string Mended(void (*mend)(PageWords& page, const PageAlphabet& alphabet),
                          const TextPage& page, std::string_view readings, int confidence = 900,
                          size_t first_italic = std::string::npos) {
  EngineVector<Rect> boxes;  // of the letters of `text`
  std::string text;
  const auto low = std::ranges::find(page.chars, U'a', &TrueChar::code);
  for (std::span<const TrueChar> left = page.chars; !left.empty();) {
    const auto next = std::ranges::find_if(
        left, [&](const TrueChar& other) { return other.word != left[0].word; });
    const auto printed = left.first(static_cast<size_t>(next - left.begin()));
    left = left.subspan(printed.size());
    const std::string_view reading = readings.substr(0, readings.find(' '));
    readings.remove_prefix(std::min(reading.size() + 1, readings.size()));
    const std::vector<Rect> letters = BoxesOf(reading, printed);
    MadeWord made = MadeWord::Of(reading);
    made.line().references.x_height = low->box.Height();
    for (size_t i = 0; i < reading.size(); ++i) {
      Letter& letter = made.letter(static_cast<int>(i));
      letter.box = letters[i];
      letter.glyph = GlyphFromImage(page.image.Crop(letter.box));
      letter.guesses->confidence = static_cast<uint16_t>(confidence);
      if (text.size() >= first_italic) letter.guesses->style.italic = kMarkYes;
      boxes.push_back(letter.box);
    }
    NotePageWord(*made);
    text += reading;
    if (!left.empty()) text += ' ', boxes.push_back({});
  }
  PageWords& noted = NotedWords();
  mend(noted, PageAlphabet(noted));
  for (const RecutLetters& recut : noted.recut) {
    const auto found = std::ranges::search(boxes, recut.read);
    const auto place = found.begin() - boxes.begin();
    text.replace(static_cast<size_t>(place), recut.read.size(), recut.meant);
    boxes.insert(boxes.erase(found.begin(), found.end()), recut.boxes.begin(), recut.boxes.end());
  }
  ReadingState::ForgetAll();
  return text;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_MISREAD_PAGE_H_
