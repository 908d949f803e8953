#include "datakit/column_pages.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

#include "engine/bitmap/rect_list.h"

namespace dorvane::datakit {
namespace {

std::vector<std::string> SortedWords(const std::string& text) {
  std::istringstream stream(text);
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);
  std::ranges::sort(words);
  return words;
}

// Cells that are too long for their place would run into the next one, or out of the page.
TEST(ColumnPages, HoldTheirWholeText) {
  uint32_t seed = 0;
  for (const ColumnDesign& design : ColumnDesigns()) {
    const ColumnPage drawn = DrawColumnPage(design, ++seed);
    EXPECT_EQ(SortedWords(drawn.page.Text()), SortedWords(drawn.text)) << design.name;
    std::vector<Rect> cells = drawn.page.Boxes(&testkit::TrueChar::block);
    for (size_t i = 0; i < cells.size(); ++i) {
      for (size_t k = i + 1; k < cells.size(); ++k) {
        EXPECT_FALSE(RectsOverlap(cells[i], cells[k]))
            << design.name << ", cells " << i << ", " << k;
      }
    }
  }
}

}  // namespace
}  // namespace dorvane::datakit
