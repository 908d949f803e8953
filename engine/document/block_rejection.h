// Many blocks that white channels propose are none: numbered lists, labels before text, a wide gap
// in a single line. They go before the blocks become part of the document.
#ifndef DORVANE_ENGINE_DOCUMENT_BLOCK_REJECTION_H_
#define DORVANE_ENGINE_DOCUMENT_BLOCK_REJECTION_H_

#include "engine/document/format_records.h"

namespace dorvane {

// Lines are inactive afterwards exactly when they lie in one of the blocks that are left.
void RejectWeakLineBlocks(DocZone& zone);

enum class BlockVerdict {
  kWeak,  // its columns say little
  kColumns,
  kLabels,  // before text that is no column of its own
};
BlockVerdict ClassifyLabelColumnBlock(const LineBlock& block);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_BLOCK_REJECTION_H_
