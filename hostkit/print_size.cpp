#include "hostkit/print_size.h"

#include <algorithm>
#include <cstddef>

namespace dorvane {
namespace {

bool StandBeside(const LetterBox& left, const LetterBox& right) {
  const int32_t shared =
      std::min(left.top + left.height, right.top + right.height) - std::max(left.top, right.top);
  return right.left - (left.left + left.width) < right.height &&
         2 * shared > std::max(left.height, right.height);
}

}  // namespace

PrintSizes MeasurePrint(std::vector<LetterBox> letters) {
  constexpr size_t kMostLetters = 20'000;  // what has more is no poster, or no text
  // A word may be all there is of the largest print. Dust makes short rows, too.
  constexpr int32_t kWord = 3, kLongRow = 10;
  if (letters.size() > kMostLetters) return {};
  std::ranges::sort(letters, {}, &LetterBox::left);
  struct Row {
    int32_t letters = 0, heights = 0;
  };
  std::vector<Row> rows(letters.size());  // up to each letter
  PrintSizes sizes;
  for (size_t i = 0; i < letters.size(); ++i) {
    const LetterBox& letter = letters[i];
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
