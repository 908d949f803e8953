// Pages with text side by side, drawn by chance: lists that go on in the next column, tables, alone
// or beside others, and prose. They teach what tells columns from the rows of a table.
#ifndef DORVANE_DATAKIT_COLUMN_PAGES_H_
#define DORVANE_DATAKIT_COLUMN_PAGES_H_

#include <cstdint>
#include <string>
#include <vector>

#include "testkit/text_page.h"

namespace dorvane::datakit {

struct ColumnDesign {
  std::string name;  // "things and prices in 2"
  // What the rows of each part hold (see column_pages.cpp). One part is read after the other.
  std::vector<std::string_view> parts = {};
};
const std::vector<ColumnDesign>& ColumnDesigns();

struct ColumnPage {
  testkit::TextPage page;
  std::string text;  // in reading order
};
ColumnPage DrawColumnPage(const ColumnDesign& design, uint32_t seed);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_COLUMN_PAGES_H_
