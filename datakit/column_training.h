// Fits the prices of the signs that tell columns from the rows of a table
// (engine/plan/column_judge.h).
#ifndef DORVANE_DATAKIT_COLUMN_TRAINING_H_
#define DORVANE_DATAKIT_COLUMN_TRAINING_H_

#include <filesystem>
#include <ostream>
#include <vector>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// From drawn documents, and from all pages in the folders that have their true text beside them, in
// reading order: MENU-scan300.png and MENU-scan300.txt. What stands before the first hyphen is the
// design.
void WriteColumnPrices(testkit::DataWriter& writer,
                       const std::vector<std::filesystem::path>& folders, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_COLUMN_TRAINING_H_
