// How the page was printed: white on black, in dots, roughly.
#ifndef DORVANE_ENGINE_PREP_PAGE_TESTS_H_
#define DORVANE_ENGINE_PREP_PAGE_TESTS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// Whether the page is white print on black. A sheet on a dark table is not, however small it is,
// though StatusWord::kPageInverted, which this sets, tells the host of both.
bool InvertedPageTest(const PageRecord& page);

// The solid regions of the page don't count.
bool DotMatrixTest(const Bitmap& solid_mask);

// Print with smooth outlines, with ragged ones, and what lies between them.
enum class PageTexture { kClean = 0, kRough = 1, kWorn = 2 };

// Looks at so many places of the page outside the solid regions, once for a page. `page_level1` is
// that of PrepBitmaps.
PageTexture PageTextureTest(const Bitmap& solid_mask, const Bitmap& page_level1, int samples);

// For a new page.
void TextureStateReset();

// True when the test has found the current page clean.
bool PageIsKnownClean();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_TESTS_H_
