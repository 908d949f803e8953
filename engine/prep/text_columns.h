// Whether text that stands side by side is read across or down. A table is read row by row; columns
// of prose, of an index or of a list are read one after the other.
//
// Both look alike from afar, and a table without rules falls into zones as a newspaper does. What
// tells them apart is what a column goes on with: the text of columns runs on from one to the next,
// so they are all of one kind and set as close as other text. The cells of a row belong to each
// other: they stand on one line, and numbers, labels and words have columns of their own.
#ifndef DORVANE_ENGINE_PREP_TEXT_COLUMNS_H_
#define DORVANE_ENGINE_PREP_TEXT_COLUMNS_H_

namespace dorvane {

// Makes one zone of each table, and one of each column as far as nothing lies between its parts.
// Zones that reach over two columns are cut.
void ZonesFollowColumns();

// What stands side by side on the page and isn't read row by row.
struct TextBeside {
  bool columns = false;
  bool boxes = false;  // of a form
};
TextBeside FindTextBeside();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TEXT_COLUMNS_H_
