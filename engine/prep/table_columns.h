// A table without rules falls into zones as the columns of a newspaper do, but it's read row by
// row. Here a column of figures joins the entries that stand to its left.
#ifndef DORVANE_ENGINE_PREP_TABLE_COLUMNS_H_
#define DORVANE_ENGINE_PREP_TABLE_COLUMNS_H_

namespace dorvane {

// Joins text zones that are columns of one table.
void ZonesJoinTableColumns();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TABLE_COLUMNS_H_
