/*
 * Turns the engine's letters into words with their baselines in the file. The course of the lines
 * is found first, from all letters together, since each letter is then placed along and across it.
 * Letters gather in a line until it ends, and only then is it cut into words, because a word's
 * baseline and room depend on its neighbours. Corners are turned back to the page's image and from
 * there to the file by HostPage.
 */
#include "scanpdf/words_in_file.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>
#include <string_view>

#include "engine/runtime/median.h"

namespace dorvane {
namespace {

PicturePoint MiddleOf(const LETTER& letter) {
  return {letter.x + letter.width / 2.0, letter.y + letter.height / 2.0};
}

// A letter on its line: from where to where it goes, and how deep its foot stands on the page.
struct PlacedLetter {
  double start, end, foot;
  int32_t font_height;
  char16_t character;
  bool begins_word;
};

// How lines run on the page's image. Places are told along the lines, and across them.
class LineCourse {
 public:
  // Long lines tell most.
  explicit LineCourse(std::span<const LETTER> letters) {
    // Adds up the ways from the first to the last letter of the lines, so a line counts by its
    // length. Ways of (300, 4) and (100, 0) make (400, 4), which is a direction of about (1,
    // 0.01).
    PicturePoint sum;
    const LETTER* first = nullptr;
    for (const LETTER& letter : letters) {
      if (letter.code == u' ') continue;
      if (first == nullptr) first = &letter;
      if ((letter.flags & kLetterLineEnd) == 0) continue;
      const PicturePoint from = MiddleOf(*first), to = MiddleOf(letter);
      sum = {sum.x + to.x - from.x, sum.y + to.y - from.y};
      first = nullptr;
    }
    const double length = std::hypot(sum.x, sum.y);
    // With no line, or lines of one letter only, there's no way to measure and nothing to divide
    // by: the course stays level.
    if (length >= 1) right_ = {sum.x / length, sum.y / length};
  }

  // Turns the letter's middle into the course's own axes; its box swaps sides where lines run more
  // down than across. With `right_` at (0, 1), a box at x 50, y 200, 30 wide and 20 high has its
  // middle at (65, 210). It goes from 200 to 220 along the line, and its foot is -65 + 15 = -50,
  // the box's left edge.
  PlacedLetter Place(const LETTER& letter) const {
    const bool is_level = std::abs(right_.x) > std::abs(right_.y);
    const double width = is_level ? letter.width : letter.height;
    const double height = is_level ? letter.height : letter.width;
    const PicturePoint middle = MiddleOf(letter);
    const double along = middle.x * right_.x + middle.y * right_.y;
    return {.start = along - width / 2,
            .end = along + width / 2,
            .foot = middle.y * right_.x - middle.x * right_.y + height / 2,
            .font_height = letter.font_height,
            .character = letter.code,
            .begins_word = false};
  }

  // Undoes the turn made in Place, which works without a division because `right_` is one unit
  // long. From the example there, (200, -50) comes back as (50, 200).
  PicturePoint OnImage(double along, double across) const {
    return {along * right_.x - across * right_.y, along * right_.y + across * right_.x};
  }

 private:
  PicturePoint right_ = {1, 0};  // one unit long
};

// Most letters around a word stand on its baseline, even if its own don't. Some readers see a blank
// only where there is white, so a word leaves room for that.
WordInFile PlacedWord(std::span<const PlacedLetter> line, size_t first, size_t end,
                      const LineCourse& course, const HostPage& page) {
  constexpr size_t kAround = 8;                    // letters to each side
  constexpr double kCapital = 0.72, kBlank = 0.2;  // of a font's height
  constexpr std::u16string_view kHanging = u"*-–—=~'\"‘’“”^°";
  WordInFile word;
  double left = line[first].start, right = line[first].end;
  for (const PlacedLetter& letter : line.subspan(first, end - first)) {
    left = std::min(left, letter.start);
    right = std::max(right, letter.end);
    word.text += letter.character;
  }
  std::vector<double> feet, heights;
  // The smaller of `first` and kAround is taken off, since an unsigned index would wrap below
  // zero. Letters 3 to 6 of a line of 20 look at letters 0 to 14.
  const size_t from = first - std::min(first, kAround), to = std::min(end + kAround, line.size());
  for (const PlacedLetter& letter : line.subspan(from, to - from)) {
    // These marks hang above the baseline and would lift the median of the feet. Their font height
    // still counts.
    if (kHanging.find(letter.character) == kHanging.npos) feet.push_back(letter.foot);
    heights.push_back(letter.font_height);
  }
  // Nothing but hanging marks nearby: the word's first letter has to do.
  if (feet.empty()) feet = {line[first].foot};
  const double foot = Median(feet), height = Median(heights) / kCapital, top = foot - height;
  if (end < line.size()) {
    // Ends the word a blank before the next one, but never left of its own middle, so that it
    // keeps some width. With a height of 50, a word from 100 to 200 before one at 205 ends at 195.
    right = std::max(std::min(right, line[end].start - kBlank * height), (left + right) / 2);
  }
  const double middle = (line.front().start + line.back().end) / 2;
  const PictureCorners places =
      page.CornersInFile({{course.OnImage(left, foot), course.OnImage(right, foot),
                           course.OnImage(left, top), course.OnImage(middle, foot)}});
  word.start = places[0];
  word.end = places[1];
  word.top = places[2];
  word.middle = places[3];
  return word;
}

}  // namespace

std::vector<WordInFile> WordsInFile(CLetterCont& letters, const HostPage& page) {
  int32_t count = 0;
  const LETTER* const first = letters.GetText(&count);
  const std::span all(first, static_cast<size_t>(count));
  const LineCourse course(all);
  std::vector<WordInFile> words;
  std::vector<PlacedLetter> line;
  const auto end_line = [&] {
    for (size_t start = 0, end; start < line.size(); start = end) {
      // A word takes its first letter whatever that letter's flag, so each round moves on, and a
      // line's start needs no flag.
      for (end = start + 1; end < line.size() && !line[end].begins_word;) ++end;
      words.push_back(PlacedWord(line, start, end, course, page));
    }
    line.clear();
  };
  bool begins_word = true;
  for (const LETTER& letter : all) {
    if (letter.code != u' ') {
      line.push_back(course.Place(letter));
      line.back().character = PrintedCharacter(letters, letter);
      line.back().begins_word = begins_word;
    }
    // Spaces aren't placed, but they part words, and their line end flag counts as well.
    begins_word = letter.code == u' ' || (letter.flags & kLetterWordEnd) != 0;
    if ((letter.flags & kLetterLineEnd) != 0) end_line();
  }
  // For letters after the last line end. If there are none, the line is empty and adds no word.
  end_line();
  return words;
}

}  // namespace dorvane
