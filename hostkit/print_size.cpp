#include "hostkit/print_size.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>

namespace dorvane {
namespace {

struct BoxaDeleter {
  void operator()(Boxa* boxes) const { boxaDestroy(&boxes); }
};

bool StandBeside(const ShapeBox& left, const ShapeBox& right) {
  const int32_t shared =
      std::min(left.top + left.height, right.top + right.height) - std::max(left.top, right.top);
  return right.left - (left.left + left.width) < right.height &&
         2 * shared > std::max(left.height, right.height);
}

// Whether both may be dots or dashes of one leader or rule. Letters stand closer together.
bool AreLikeDots(const ShapeBox& left, const ShapeBox& right) {
  const auto differ = [](int32_t a, int32_t b) { return std::abs(a - b) > 1 + std::max(a, b) / 8; };
  return !differ(left.width, right.width) && !differ(left.height, right.height) &&
         2 * std::abs(left.top - right.top) <= right.height &&
         2 * (right.left - left.left - left.width) >= right.height;
}

// Tables of contents have more dots than letters. `shapes` go from left to right.
std::vector<ShapeBox> WithoutLeaders(const std::vector<ShapeBox>& shapes) {
  constexpr int32_t kFewest = 5, kWidestStep = 10, kUneven = 2;
  struct Dot {
    size_t before = 0;            // the next one to the left, if there is one
    int32_t step = 0, count = 1;  // from that one, and all at such steps so far
    bool is_of_leader = false;
  };
  std::vector<Dot> dots(shapes.size());
  for (size_t i = 0; i < shapes.size(); ++i) {
    const ShapeBox& shape = shapes[i];
    const int32_t widest = kWidestStep * std::max(shape.width, shape.height);
    for (size_t j = i; j-- > 0 && shape.left - shapes[j].left <= widest;) {
      if (!AreLikeDots(shapes[j], shape)) continue;
      const int32_t step = shape.left - shapes[j].left;
      const bool goes_on = dots[j].count > 1 && std::abs(step - dots[j].step) <= kUneven;
      dots[i] = {.before = j, .step = step, .count = goes_on ? dots[j].count + 1 : 2};
      break;
    }
  }
  std::vector<ShapeBox> others;
  for (size_t i = shapes.size(); i-- > 0;) {
    if (dots[i].count < kFewest && !dots[i].is_of_leader) {
      others.push_back(shapes[i]);
    } else if (dots[i].count > 1) {
      dots[dots[i].before].is_of_leader = true;
    }
  }
  std::ranges::reverse(others);
  return others;
}

// Those that may be letters.
std::vector<ShapeBox> LetterBoxes(const std::vector<ShapeBox>& shapes) {
  std::vector<ShapeBox> letters;
  for (const ShapeBox& shape : shapes) {
    const auto& [left, top, width, height] = shape;
    if (height >= kSmallestLetter && width < 3 * height && height < 5 * width) {
      letters.push_back(shape);
    }
  }
  return letters;
}

// Each letter counts as much as it is high, so that specks do not outvote letters.
int32_t TextHeight(const std::vector<ShapeBox>& letters) {
  constexpr int32_t kLargest = 200;
  constexpr int64_t kFewest = 20;
  std::array<int64_t, kLargest + 1> heights = {};  // the sum of those that have this height
  int64_t count = 0, sum = 0;
  for (const ShapeBox& letter : letters) {
    if (letter.height > kLargest) continue;
    heights[static_cast<size_t>(letter.height)] += letter.height;
    sum += letter.height;
    ++count;
  }
  if (count < kFewest) return 0;
  int32_t height = 0;
  for (int64_t smaller = heights[0]; 4 * smaller < sum;) {
    smaller += heights[static_cast<size_t>(++height)];
  }
  return height;
}

}  // namespace

std::vector<ShapeBox> ShapeBoxes(Pix* ink) {
  const std::unique_ptr<Boxa, BoxaDeleter> boxes(pixConnCompBB(ink, 8));
  if (!boxes) throw std::bad_alloc();
  std::vector<ShapeBox> shapes(static_cast<size_t>(boxaGetCount(boxes.get())));
  l_int32 i = 0;
  for (auto& [left, top, width, height] : shapes) {
    boxaGetBoxGeometry(boxes.get(), i++, &left, &top, &width, &height);
  }
  return shapes;
}

PrintSizes MeasurePrint(std::vector<ShapeBox> shapes) {
  constexpr size_t kMostLetters = 20'000;  // what has more is no poster, or no text
  // A word may be all there is of the largest print. Dust makes short rows, too.
  constexpr int32_t kWord = 3, kLongRow = 10;
  std::ranges::sort(shapes, {}, &ShapeBox::left);
  if (shapes.size() <= kMostLetters) shapes = WithoutLeaders(shapes);
  const std::vector<ShapeBox> letters = LetterBoxes(shapes);
  PrintSizes sizes = {.text = TextHeight(letters)};
  // On a page full of dust some of it clings together, and is as high as the smallest letters.
  if (2 * letters.size() < shapes.size() && sizes.text <= kSmallestLetter + 1) return {};
  if (letters.size() > kMostLetters) return sizes;
  struct Row {
    int32_t letters = 0, heights = 0;
  };
  std::vector<Row> rows(letters.size());  // up to each letter
  for (size_t i = 0; i < letters.size(); ++i) {
    const ShapeBox& letter = letters[i];
    for (size_t j = i; j-- > 0 && letter.left - letters[j].left <= 4 * letter.height;) {
      if (!StandBeside(letters[j], letter)) continue;
      rows[i] = rows[j];
      break;
    }
    Row& row = rows[i];
    ++row.letters;
    row.heights += letter.height;
    const double mean = 1.0 * row.heights / row.letters;
    if (row.letters >= kWord) sizes.largest = std::max(sizes.largest, mean);
    if (row.letters >= kLongRow && (sizes.smallest == 0 || mean < sizes.smallest)) {
      sizes.smallest = mean;
    }
  }
  return sizes;
}

}  // namespace dorvane
