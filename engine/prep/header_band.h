// The line that a fax machine prints at the very top of a page, often with a long bar below it. Its
// small dotted print is made readable, and it gets a zone of its own.
#ifndef DORVANE_ENGINE_PREP_HEADER_BAND_H_
#define DORVANE_ENGINE_PREP_HEADER_BAND_H_

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_params.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// How likely the page is a fax: how much a band has to look like a header line.
enum class HeaderSearch {
  kRoughPage = 1,
  kVeryRoughPage = 2,  // the page is read with more tolerance once a header is found
  kExpected = 3,
  kCoarsePage = 4,
};

// Looks for a band of text above a bar in the page at level 1, rules and all. When there is one,
// its print in the page is thickened if it's dotted, and the row band (engine/runtime/row_band.h)
// begins below it.
void HeaderBandDetect(const PageRecord& page, const PrepMaskParams& params, HeaderSearch search,
                      const Bitmap& page_level1);

// Makes a zone of the rows above the row band.
void HeaderBandZone();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_HEADER_BAND_H_
