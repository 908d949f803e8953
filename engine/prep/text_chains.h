// Which components of the page stand in lines, as letters do: by that text is told from the grains
// and strokes of a picture.
#ifndef DORVANE_ENGINE_PREP_TEXT_CHAINS_H_
#define DORVANE_ENGINE_PREP_TEXT_CHAINS_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/box_chains.h"
#include "engine/bitmap/components.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// Components that are smaller both ways are counted and left out.
struct SmallComponents {
  int32_t count = 0;
  int64_t pixel_count = 0;
};
CcrResult ExtractLargeComponents(const ImageRegion& region, int32_t width, int32_t height,
                                 SmallComponents& small);

// Deals the components out to lines of text and the rest. Nothing for 32,767 or more.
std::optional<BoxGroups> ChainLineFit(std::span<const CcrObject> components,
                                      const PageRecord& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TEXT_CHAINS_H_
