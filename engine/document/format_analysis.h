// Format analysis: paragraphs, lists, columns and tables within the lines of a zone. Its parts call
// each other; finalisation calls the first three for every zone.
//
// A line lies in a LineBlock of its zone exactly while it has kLineInactive: the writers write the
// others with their paragraphs.
#ifndef DORVANE_ENGINE_DOCUMENT_FORMAT_ANALYSIS_H_
#define DORVANE_ENGINE_DOCUMENT_FORMAT_ANALYSIS_H_

#include <span>

#include "engine/document/format_records.h"
#include "engine/document/table_relations.h"

namespace dorvane {

// Finds the paragraphs of a zone. The last one of the zone analysed before may run on into it; null
// for the first zone.
void ZoneFormatAnalysis(DocZone& zone, const DocZone* previous);

void ZoneBlockAnalysis(DocZone& zone);  // columns and tables

// --- Growing and choosing paragraphs ---

// One member for each paragraph of the zone, from top to bottom.
using ParagraphPath = EngineVector<LineGroupMember*>;
ParagraphPath ParagraphKindSearch(DocZone& zone);
void LineGroupsKeepBestPath(DocZone& zone, const ParagraphPath& path);

void LineGroupMemberExtend(LineGroupMember& member);  // by the next active line
void LineGroupPpdsMakePermanent(DocZone& zone);

// a - b, or 0 when that is within 3 quarter characters, or a quarter of a line height.
int32_t AlignDiff(int32_t a, int32_t b, bool by_line_height, const DocLine& line);

// --- Centred lines ---

bool CenteredLine(const DocLine& line);
bool CenteredWith(const DocLine& a, const DocLine& b);
bool LineGroupIsCentered(const LineGroup& group);
void CenteredLinesPass(DocZone& zone);
void TableCellAlignment(DocZone& zone);

// --- Blocks ---

// Null when the list is full: the block stays the caller's.
LineBlock* LineBlockListAdd(LineBlockList& list, LineBlock* block);
// Frees the block and gives up its description (TpdDrop).
void LineBlockListRemove(LineBlockList& list, size_t index);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FORMAT_ANALYSIS_H_
