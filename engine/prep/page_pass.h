// The pass over a loaded page that finds what isn't text: solid regions, rules, places where
// pictures may be. Afterwards the engine knows the page's rule lines, the zones that keep these
// places (page_findings.h) and StatusWord::kRunLengthClass. The page itself loses nothing but
// specks.
#ifndef DORVANE_ENGINE_PREP_PAGE_PASS_H_
#define DORVANE_ENGINE_PREP_PAGE_PASS_H_

#include "engine/prep/prep_options.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// How far the pass goes: most of it needs nothing that comes later.
enum class PrepPass { kWhole, kSplitTest, kTextDirection };

// 0, or kPreprocessingRefused for a page whose two resolutions don't go together.
int PreprocessPage(const PageRecord& page, PrepOption options, PrepPass pass = PrepPass::kWhole);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_PASS_H_
