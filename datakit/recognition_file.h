// Puts the recognition data of a code page together: a ".shp" file.
#ifndef DORVANE_DATAKIT_RECOGNITION_FILE_H_
#define DORVANE_DATAKIT_RECOGNITION_FILE_H_

#include <ostream>
#include <string>

#include "testkit/data_writer.h"

namespace dorvane::datakit {

// Progress and what was made go to `report`. Templates take minutes; those of `old_file` are kept
// where it names one.
void WriteRecognitionFile(testkit::DataWriter& writer, int code_page, std::ostream& report,
                          const std::string& old_file = {});

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_RECOGNITION_FILE_H_
