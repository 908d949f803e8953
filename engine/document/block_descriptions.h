// What the blocks of a zone have in common: each gets a TpdRecord, and where one seems to have
// other columns than its neighbours, the list as a whole decides.
#ifndef DORVANE_ENGINE_DOCUMENT_BLOCK_DESCRIPTIONS_H_
#define DORVANE_ENGINE_DOCUMENT_BLOCK_DESCRIPTIONS_H_

#include "engine/document/format_records.h"

namespace dorvane {

// From the block's columns.
void BlockDescribe(LineBlock& block);

// Moves blocks into the list of their zone, as far as they fit there, and frees the others. Lines
// that stand far apart become blocks of their own.
void LineBlocksCommit(LineBlockList& blocks, DocZone& zone);

void ColumnKindSmoothing(LineBlockList& list);

// Blocks with fewer columns take those of others that have the same ones and more.
void LineBlocksSubsume(LineBlockList& list);

// Puts the blocks of each relation on common columns, where these fit the lines of all.
void RelationsMergeBlocks(LineBlockList& list);

void LineBlocksMakePermanent(LineBlockList& list);
void LineBlocksDropEmptyColumns(LineBlockList& list);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_BLOCK_DESCRIPTIONS_H_
