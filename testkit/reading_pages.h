// The drawn pages by which reading is judged: the same text in several fonts, sizes, resolutions
// and states of wear.
#ifndef DORVANE_TESTKIT_READING_PAGES_H_
#define DORVANE_TESTKIT_READING_PAGES_H_

#include <string>
#include <vector>

#include "testkit/text_page.h"

namespace dorvane::testkit {

struct ReadingPage {
  // Templates are made from known fonts, never from others.
  enum class Group {
    kKnownFonts,
    kOtherFonts,
    kLightWear,
    kHeavyWear,
    kLightPrint,
    kTyped,
    kTouchingItalics,
    kBrokenStrokes
  };

  std::string name;
  Group group;
  TextPage page;
};
inline constexpr const char* kGroupNames[] = {"known fonts",      "other fonts",   "light wear",
                                              "heavy wear",       "light print",   "typed",
                                              "touching italics", "broken strokes"};

// An A4 page with some 3,000 characters of the same text.
TextPage DrawFullReadingPage();

// With `all`, every size of every font; otherwise a few pages that show most of it.
std::vector<ReadingPage> DrawReadingPages(bool all);

// Hard print as scans of old pages show it: groups kTyped and below.
std::vector<ReadingPage> DrawHardPages();

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_READING_PAGES_H_
