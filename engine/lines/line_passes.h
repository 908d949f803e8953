// The passes of line building, in the order in which ZoneLinePass (zone_lines.cpp) runs them over a
// zone. Between them it deskews the fragments and measures the references of each line.
#ifndef DORVANE_ENGINE_LINES_LINE_PASSES_H_
#define DORVANE_ENGINE_LINES_LINE_PASSES_H_

#include <cstdint>

#include "engine/fragments/fragment_containers.h"
#include "engine/fragments/region_query.h"
#include "engine/lines/line_builder.h"

namespace dorvane {

// Before the builder starts: parts the text from pictures and texture. False when there is nothing
// to part; else `text` holds what lines are made from, and `fragments` is used up.
bool ZoneFragmentClassify(const RegionQuery& query, int zone, FragmentVector& fragments,
                          FragmentVector& text, const LineBuildParams& params);

// Moves the source into the working list and cuts wide bars out of it.
void WideFragmentPass(LineBuilder& builder);

// Makes lines from the rows where much of the text stands. False when there are none.
bool LineBuilderGroupLines(LineBuilder& builder);

// Finds lines of marks alone among what is too small for others; part of grouping.
void LineBuilderFindMarkLines(LineBuilder& builder);
// What is known of letters comes from the line beside it.
void MarkLineBorrowReferences(LineRecord& line);

// Places what grouping has left over.
void LineAssignLeftovers(LineBuilder& builder);

// A price beside two lines of small print may become a part of the upper one, and its comma one of
// the lower, where nothing else stands near.
void LineBuilderTakeCommasBack(LineBuilder& builder);

// With references: moves specks out of the text, and finds the marks that belong to its letters.
void LineCleanNoiseAndMarks(LineRecord& line, const LineBuildParams& params);

// Cuts underlines off the letters that they touch.
void LineUnderlinePass(LineBuilder& builder);

// Finds the words. Fragments have no deskewed rows afterwards: row_offset becomes a right edge.
void LineWordMarks(LineBuilder& builder);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_PASSES_H_
