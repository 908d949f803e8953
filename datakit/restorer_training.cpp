/*
 * Makes training data for the print restorer and puts the result of the training into the writer.
 * Numbered scans are drawn in parallel and saved in a temporary folder, one file for training and
 * one from held-out fonts. A Python script then gets the folder, and what it prints becomes the
 * output, so both files must be complete before it starts.
 */
#include "datakit/restorer_training.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "datakit/fonts.h"
#include "datakit/in_parallel.h"
#include "datakit/program_output.h"
#include "datakit/small_scans.h"
#include "testkit/source_path.h"

namespace dorvane::datakit {
namespace {

// There is most to learn from thin print.
std::vector<testkit::FontFile> FontsToRestore() {
  // Repeats in the list act as weights.
  constexpr size_t kTimes = 4;
  std::vector<testkit::FontFile> fonts = TrainingFonts();
  for (const testkit::FontFile& font : ThinFonts()) fonts.insert(fonts.end(), kTimes, font);
  return fonts;
}

// The letters of each scan, its bits and those of its print, one after the other.
void Save(const SmallScans& scans, const std::vector<testkit::FontFile>& fonts, uint32_t count,
          const std::filesystem::path& path) {
  // Batches limit how many scans are in memory. They're always whole, so a count of 1500 would
  // write 2000; callers pass multiples of 1000.
  constexpr uint32_t kAtOnce = 1000;
  std::ofstream file(path, std::ios::binary);
  for (uint32_t first = 0; first < count; first += kAtOnce) {
    std::vector<SmallScan> drawn(kAtOnce);
    // Each task fills only its own element, and saving waits for all, so the file's order doesn't
    // depend on the threads.
    InParallel(drawn.size(),
               [&](size_t i) { drawn[i] = scans.Draw(fonts, first + static_cast<uint32_t>(i)); });
    for (const SmallScan& scan : drawn) {
      for (const auto* bytes : {&scan.letters.ink, &scan.ink.bytes, &scan.printed.bytes}) {
        file.write(reinterpret_cast<const char*>(bytes->data()), std::ssize(*bytes));
      }
    }
  }
  // Also catches a file that never opened or an earlier failed write, since the stream keeps its
  // error.
  if (!file.flush()) throw std::runtime_error("can't write " + path.string());
}

}  // namespace

void WritePrintRestorer(testkit::DataWriter& writer, std::ostream& report) {
  constexpr uint32_t kScans = 160'000, kOfOtherFonts = 1'000;
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "print_restorer";
  std::filesystem::create_directories(folder);
  const SmallScans scans;
  Save(scans, FontsToRestore(), kScans, folder / "scans");
  Save(scans, HeldOutFonts(), kOfOtherFonts, folder / "scans_of_other_fonts");
  report << "scans are drawn" << std::endl;
  writer.Bytes(OutputOf("/usr/bin/python3 " + testkit::SourcePath("datakit/restorer_training.py") +
                        ' ' + folder.string() + ' ' +
                        testkit::SourcePath("pagescan/print_restorer.inc")));
  std::filesystem::remove_all(folder);
}

}  // namespace dorvane::datakit
