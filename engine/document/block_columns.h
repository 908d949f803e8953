// The columns of a block, from the white channels that run through its lines.
#ifndef DORVANE_ENGINE_DOCUMENT_BLOCK_COLUMNS_H_
#define DORVANE_ENGINE_DOCUMENT_BLOCK_COLUMNS_H_

#include "engine/document/white_channels.h"

namespace dorvane {

// Sets the columns of a block, its lines and sides given. The channels' fields for block building
// are overwritten.
void BlockColumns(ChannelList& channels, LineBlock& block);

// How many lines have white in a channel that may be a tab. Narrows the fitted extent to what is
// white in all of them. Lines are those from `first` to the one numbered `last`.
int32_t ChannelFitLines(WhiteChannel& channel, const DocLine& first, int32_t last);

// Does a channel part columns, or only words that happen to stand below each other?
enum class ColumnAlignment { kNone, kPossible, kSure };
ColumnAlignment ColumnAlignmentTest(const ChannelList& channels, size_t index, const DocLine& first,
                                    int32_t last);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_BLOCK_COLUMNS_H_
