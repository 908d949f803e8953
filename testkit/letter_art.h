// Letters as tests write them: lines of text, where every kind of character but '.' is a blob.
//
//   DrawnLetter i({"o", ".", "#", "#"}, 300, 100);   // the stem's blob comes first
//   LetterStrokeWidth(i.letter);
#ifndef DORVANE_TESTKIT_LETTER_ART_H_
#define DORVANE_TESTKIT_LETTER_ART_H_

#include <list>
#include <map>
#include <string>
#include <vector>

#include "engine/classify/letter.h"

namespace dorvane::testkit {

class DrawnLetter {
 public:
  explicit DrawnLetter(const std::vector<std::string>& lines, int left = 0, int top = 0) {
    const int height = static_cast<int>(lines.size());
    const int width = static_cast<int>(lines[0].size());
    letter.box = {left, top, left + width - 1, top + height - 1};
    std::map<char, Blob> found;
    for (int y = 0; y < height; ++y) {
      const std::string& line = lines[static_cast<size_t>(y)];
      for (size_t x = 0; x < line.size(); ++x) {
        if (line[x] == '.') continue;
        const size_t first = x;
        while (x + 1 < line.size() && line[x + 1] == line[first]) ++x;
        const Span span{top + y, left + static_cast<int>(first), left + static_cast<int>(x)};
        Blob& blob = found[line[first]];
        blob.spans.push_back(span);
        blob.pixel_count += static_cast<uint32_t>(x - first + 1);
        BoxUnion(blob.box, {span.first, span.row, span.last, span.row});
      }
    }
    for (auto blob = found.rbegin(); blob != found.rend(); ++blob) {
      blobs.push_front(std::move(blob->second));
      LetterAddComb(letter, &blobs.front());
      ++letter.piece_count;
    }
  }
  ~DrawnLetter() { LetterFreeContents(letter); }
  DrawnLetter(const DrawnLetter&) = delete;
  DrawnLetter& operator=(const DrawnLetter&) = delete;

  // "a 700, o 600"
  std::string Readings() const {
    std::string text;
    for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
      if (!text.empty()) text += ", ";
      text += std::string(guess->Text()) + " " + std::to_string(guess->confidence);
    }
    return text;
  }

  Letter letter;
  std::list<Blob> blobs;  // in the order of their characters
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_LETTER_ART_H_
