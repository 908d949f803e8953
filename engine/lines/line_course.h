// The course that the lines of a zone take across the page: askew, or bent as those of an open
// book. It is found before the lines are, as the one that makes their rows stand apart most
// sharply.
#ifndef DORVANE_ENGINE_LINES_LINE_COURSE_H_
#define DORVANE_ENGINE_LINES_LINE_COURSE_H_

#include "engine/fragments/fragment_containers.h"
#include "engine/lines/level_shift.h"
#include "engine/lines/row_range.h"

namespace dorvane {

double TangentOf(double degrees);

// What makes the lines that these fragments stand in run level. Nothing when they don't tell.
LevelShift CourseOfFragments(const FragmentVector& fragments);

// Gives every fragment its row offset. Returns the deskewed rows that they cover.
RowRange DeskewFragments(FragmentList& fragments, const LevelShift& course);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_COURSE_H_
