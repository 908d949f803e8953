// Drawn pages by which automatic zoning is judged: columns, headlines, pictures, tables. Each knows
// which of its text belongs apart, and where its pictures are.
#ifndef DORVANE_TESTKIT_ZONING_PAGES_H_
#define DORVANE_TESTKIT_ZONING_PAGES_H_

#include <string>
#include <vector>

#include "engine/runtime/rect.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane::testkit {

struct ZoningPage {
  std::string name;
  TextPage page;                                // text of two blocks of it must not share a zone,
  std::vector<int> columns;                     // if both are named here
  std::vector<Rect> pictures;                   // in pixels
  std::vector<Rect> inverted;                   // white text on black
  std::vector<int> headers, footers, captions;  // blocks
};

// Pages of A4 size.
std::vector<ZoningPage> DrawZoningPages(int dpi = 300);

// Pages by which layout analysis is judged. Their blocks stand in reading order.
std::vector<ZoningPage> DrawLayoutPages(int dpi = 300);

// The same page as a scanner sees it. Pictures and inverted areas stay where they are, so the skew
// has to be small where there are any.
ZoningPage Worn(const ZoningPage& page, const Wear& wear, uint64_t seed);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_ZONING_PAGES_H_
