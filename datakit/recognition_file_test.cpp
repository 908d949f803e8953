#include "datakit/recognition_file.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <sstream>
#include <stdexcept>
#include <string>

#include "datakit/fonts.h"
#include "testkit/source_path.h"

namespace dorvane::datakit {
namespace {

// So data can be made anew from its own templates as often as one likes, and what is committed is
// what the sources say.
TEST(RecognitionFile, KeptTemplatesComeOutUnchanged) {
  try {
    OldStyleFonts();
    PrinterFonts();
  } catch (const std::runtime_error& missing) {
    GTEST_SKIP() << missing.what();  // tests do without most fonts of the data
  }
  constexpr int kTurkish = 1254;
  const std::string path = testkit::SourcePath("data/turkish.shp");
  std::ifstream file(path, std::ios::binary);
  const std::string old_file((std::istreambuf_iterator<char>(file)), {});
  ASSERT_FALSE(old_file.empty());
  testkit::DataWriter writer;
  std::ostringstream report;
  WriteRecognitionFile(writer, kTurkish, report, path);
  EXPECT_TRUE(writer.bytes == old_file) << report.str();
}

}  // namespace
}  // namespace dorvane::datakit
