// The blocks of a zone, and what the passes share that find and weed them out. Blocks are made here
// and belong to the list that holds them.
#ifndef DORVANE_ENGINE_DOCUMENT_LINE_BLOCKS_H_
#define DORVANE_ENGINE_DOCUMENT_LINE_BLOCKS_H_

#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"

namespace dorvane {

LineBlock* LineBlockNew(const LineBlock& block);
void LineBlockFree(LineBlock* block);  // its description is somebody else's

LineBlockList& LineBlocksOf(DocZone& zone);  // its list; there is one from then on

// Frees the blocks that are left in a list, with the descriptions that only they have.
void LineBlockListClear(LineBlockList& list);
void LineBlocksFree(DocZone& zone);  // with the list

// Takes a block out of its relation first.
void LineBlockDissolve(LineBlockList& list, size_t index);

// A line is inactive while it lies in a block, and only then: a line without either would be lost,
// one with both would be written twice.
void LineBlocksMarkLines(DocZone& zone);
bool LineBlocksHoldInactiveLines(const DocZone& zone);

inline int32_t LineCount(const LineBlock& block) {
  return block.last_line->number - block.first_line->number + 1;
}

// Where the text of lines begins and ends, without leaders at their ends. Lines are those from
// `first` to the one numbered `last`.
int32_t BlockTextLeft(const DocLine& first, int32_t last);
int32_t BlockTextRight(const DocLine& first, int32_t last);

template <typename Line, typename Visit>
void ForEachLine(Line* first, int32_t last, Visit visit) {
  for (Line* line = first; line != nullptr && line->number <= last; line = DocLineNext(*line)) {
    visit(*line);
  }
}
template <typename Visit>
void ForEachLine(const LineBlock& block, Visit visit) {
  ForEachLine(block.first_line, block.last_line->number, visit);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_LINE_BLOCKS_H_
