// Blocks of lines with common columns, from the white channels of a scan.
#ifndef DORVANE_ENGINE_DOCUMENT_BLOCK_BUILDING_H_
#define DORVANE_ENGINE_DOCUMENT_BLOCK_BUILDING_H_

#include "engine/document/white_channels.h"

namespace dorvane {

// Adds the blocks that lie between two lines to a list; they have no description yet. The channels'
// fields for block building are overwritten.
void BuildBlocks(ChannelList& channels, DocLine& first, DocLine& last, LineBlockList& list);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_BLOCK_BUILDING_H_
