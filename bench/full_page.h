// An A4 page full of text at 300 dpi, drawn once.
#ifndef DORVANE_BENCH_FULL_PAGE_H_
#define DORVANE_BENCH_FULL_PAGE_H_

#include <string>

#include "engine/bitmap/bitmap.h"
#include "testkit/bitmap_art.h"
#include "testkit/text_page.h"

namespace dorvane {

inline const Bitmap& FullPage() {
  static const Bitmap page = [] {
    std::string text;
    for (int i = 0; i < 700; ++i) text += "Some words of an ordinary page. ";
    return testkit::BitmapFromPage(testkit::DrawPage(testkit::kA4, {{.runs = {{text}}}}).image);
  }();
  return page;
}

}  // namespace dorvane

#endif  // DORVANE_BENCH_FULL_PAGE_H_
