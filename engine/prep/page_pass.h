// The pass over a loaded page that finds what isn't text: solid regions, rules, places where
// pictures may be. Afterwards the engine knows the page's rule lines, the zones that keep these
// places (page_findings.h) and StatusWord::kRunLengthClass. The page itself loses nothing but
// specks.
#ifndef DORVANE_ENGINE_PREP_PAGE_PASS_H_
#define DORVANE_ENGINE_PREP_PAGE_PASS_H_

#include <optional>

#include "engine/prep/page_gutter.h"
#include "engine/prep/prep_options.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// How far the pass goes: most of it needs nothing that comes later.
enum class PrepPass { kWhole, kSplitTest, kTextDirection };

// What has become of the pass. Only a whole one prepares the page for recognition.
enum class PassEnd {
  kWhole,
  kEarly,         // as it was asked to, or as there was nothing to do
  kVerticalText,  // the page has to be turned first
  kDotMatrix,     // the page has to be prepared as dot-matrix print
};

struct PassResult {
  int error = 0;  // kPreprocessingRefused for a page whose two resolutions don't go together
  PassEnd end = PassEnd::kWhole;
  std::optional<PageGutter> gutter = {};  // that PrepPass::kSplitTest has found
};

PassResult PreprocessPage(const PageRecord& page, PrepOption options,
                          PrepPass pass = PrepPass::kWhole);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_PASS_H_
