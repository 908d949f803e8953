// The steps of LineBuilderGroupLines (line_passes.h), in their order.
#ifndef DORVANE_ENGINE_LINES_LINE_GROUPING_H_
#define DORVANE_ENGINE_LINES_LINE_GROUPING_H_

#include "engine/lines/line_builder.h"

namespace dorvane {

// Measures on the main fragments of each line where its text stands and how thick its strokes are,
// and draws the border between the claims of neighbours of the same size.
void LineBuilderMeasureLines(LineBuilder& builder);

// Lines that are too thin for text, such as dots and accents by themselves, join a neighbour.
void LineBuilderMergeThinLines(LineBuilder& builder);

// Places the fragments below text height, most of them beside the text of a line.
void LineBuilderAssignSmall(LineBuilder& builder);

// Sorts out which small fragments of a line belong to its text.
void LineSortSmall(LineRecord& line, const LineBuildParams& params);

// Hands the rules of the builder to the lines that they lie in.
void LineBuilderAttachRules(LineBuilder& builder);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_GROUPING_H_
