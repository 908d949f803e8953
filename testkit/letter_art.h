// Letters for tests: from lines of text, where every kind of character but '.' is a blob, or from
// an image, cut into its connected pieces.
//
//   DrawnLetter i({"o", ".", "#", "#"}, 300, 100);   // the stem's blob comes first
//   LetterStrokeWidth(i.letter);
#ifndef DORVANE_TESTKIT_LETTER_ART_H_
#define DORVANE_TESTKIT_LETTER_ART_H_

#include <algorithm>
#include <list>
#include <map>
#include <string>
#include <vector>

#include "engine/classify/letter.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

// "a 700, o 600"
inline std::string ReadingsOf(const Letter& letter) {
  std::string text;
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (!text.empty()) text += ", ";
    text += std::string(guess->Text()) + " " + std::to_string(guess->confidence);
  }
  return text;
}

class DrawnLetter {
 public:
  // There must be at least one line, and the first sets the width of the box, so the others should
  // be as long. All runs of one character go to the same blob, even where they don't touch, and no
  // holes are counted.
  explicit DrawnLetter(const std::vector<std::string>& lines, int left = 0, int top = 0)
      : DrawnLetter(left, top, static_cast<int>(lines[0].size()), static_cast<int>(lines.size())) {
    std::map<char, Blob> found;
    for (int y = 0; y < letter.box.Height(); ++y) {
      const std::string& line = lines[static_cast<size_t>(y)];
      for (size_t x = 0; x < line.size(); ++x) {
        const size_t first = x;
        while (x + 1 < line.size() && line[x + 1] == line[first]) ++x;
        if (line[first] != '.') AddRun(found[line[first]], y, first, x);
      }
    }
    // The map gives its blobs in the order of character codes, so '#' (35) comes before 'o' (111)
    // wherever they stand in the drawing.
    for (auto& [character, blob] : found) AddBlob(blob);
  }

  explicit DrawnLetter(const PageImage& image, int left = 0, int top = 0)
      : DrawnLetter(left, top, image.width, image.height) {
    // The blobs of the row above that a run touches become one with it. Where it touches one of
    // them twice, it closes a hole.
    std::list<Blob> found;
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x) {
        if (!image.Get(x, y)) continue;
        const int first = x;
        while (image.Get(x + 1, y)) ++x;
        Blob joined;
        for (auto blob = found.begin(); blob != found.end();) {
          const auto touching =
              std::count_if(blob->spans.begin(), blob->spans.end(), [&](const Span& span) {
                // Spans are kept in page coordinates, hence `left` and `top`. The margin of one
                // column on either side lets runs touch that meet only at a corner.
                return span.row == top + y - 1 && span.first <= left + x + 1 &&
                       span.last >= left + first - 1;
              });
          if (touching > 0) {
            // In a ring of three rows, the bottom run touches both sides, which are already one
            // blob through the top run: 0 + 0 + 2 - 1 makes one hole.
            joined.hole_count =
                static_cast<uint16_t>(joined.hole_count + blob->hole_count + touching - 1);
            joined.spans.insert(joined.spans.end(), blob->spans.begin(), blob->spans.end());
            joined.pixel_count += blob->pixel_count;
            BoxUnion(joined.box, blob->box);
            blob = found.erase(blob);
          } else {
            ++blob;
          }
        }
        AddRun(joined, y, static_cast<size_t>(first), static_cast<size_t>(x));
        found.push_back(std::move(joined));
      }
    }
    // Each run moves its blob to the end, so the list is in the order of last runs. Reversed, the
    // blob that reaches lowest comes first, as the stem of an i before its dot.
    found.reverse();
    for (Blob& blob : found) {
      // Joining puts the spans of whole blobs behind one another, so their rows may be out of
      // order until here.
      std::sort(blob.spans.begin(), blob.spans.end(), [](const Span& a, const Span& b) {
        return a.row != b.row ? a.row < b.row : a.first < b.first;
      });
      AddBlob(blob);
    }
  }

  ~DrawnLetter() { LetterFreeContents(letter); }
  DrawnLetter(const DrawnLetter&) = delete;
  DrawnLetter& operator=(const DrawnLetter&) = delete;

  std::string Readings() const { return ReadingsOf(letter); }

  Letter letter;
  // A list, because its elements stay where they are while it grows, and LetterAddComb has been
  // given the addresses of the earlier ones.
  std::list<Blob> blobs;  // in the order of their characters

 private:
  DrawnLetter(int left, int top, int width, int height) {
    letter.box = {left, top, left + width - 1, top + height - 1};
  }

  // `y`, `first` and `last` count from the corner of the letter's box, and `last` still belongs to
  // the run: 2 to 4 are three pixels.
  void AddRun(Blob& blob, int y, size_t first, size_t last) {
    const Span span{letter.box.top + y, letter.box.left + static_cast<int>(first),
                    letter.box.left + static_cast<int>(last)};
    blob.spans.push_back(span);
    blob.pixel_count += static_cast<uint32_t>(last - first + 1);
    BoxUnion(blob.box, {span.first, span.row, span.last, span.row});
  }
  void AddBlob(Blob& blob) {
    blobs.push_back(std::move(blob));
    LetterAddComb(letter, &blobs.back());
    ++letter.piece_count;
  }
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_LETTER_ART_H_
