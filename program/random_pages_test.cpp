// Crowded pages made by chance, several in one process and in every kind of output: whatever stands
// on them, the engine reads on, and no page changes the text of another.
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <new>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "host/dorvane.h"
#include "hostkit/host_setup.h"
#include "program/picture_job.h"
#include "testkit/leaflet.h"
#include "testkit/read_page.h"
#include "testkit/source_path.h"

namespace dorvane {
namespace {

constexpr unsigned kPagesOfDocument = 3;

// Document N has the pages 3 N, 3 N + 1 and 3 N + 2, and one of six kinds of output.
std::string ReadDocument(unsigned document) {
  constexpr DocumentFormat kFormats[] = {DocumentFormat::kVeld, DocumentFormat::kPostScript,
                                         DocumentFormat::kPdf, DocumentFormat::kHtml};
  const unsigned kind = document % 6;
  std::ostringstream stream;
  DocumentOutput output(kFormats[kind % std::size(kFormats)], stream);
  const bool is_text = kind >= std::size(kFormats);
  for (unsigned i = 0; i < kPagesOfDocument; ++i) {
    const unsigned seed = document * kPagesOfDocument + i;
    const testkit::Leaflet leaflet = testkit::DrawLeaflet(seed);
    HostPage page(testkit::ScanOf(leaflet.image, leaflet.dpi));
    page.EnableLanguage(HostLanguage::kEnglish);
    page.AddZone(page.Area());
    CLetterCont letters;
    PageJob job = PictureJob(page, &letters);
    job.document = is_text ? nullptr : &output;
    job.finds_zones = kind != 5;
    const uint32_t result = RecognisePage(job);
    EXPECT_EQ(result, 0U) << "page " << seed << ": " << output.TakeProblem();
    if (is_text) stream << TextOf(letters);
  }
  EXPECT_EQ(output.Finish(), HostResult::kOk) << document;
  return stream.str();
}

// Every so often, one that was read before must come out as it did then.
void ReadDocuments(unsigned first, unsigned step, unsigned end, unsigned& current) {
  constexpr unsigned kAgainAfter = 5;  // so that each kind of output has its turn
  SetHostDataFolder(testkit::SourcePath("data"));
  unsigned earlier = first, count = 0;
  std::string earlier_text;
  for (current = first; current < end; current += step, ++count) {
    const std::string text = ReadDocument(current);
    if (count % kAgainAfter != 0) continue;
    if (count > 0) {
      EXPECT_TRUE(ReadDocument(earlier) == earlier_text) << "document " << earlier;
    }
    earlier = current;
    earlier_text = text;
  }
  DorvaneQuit();
}

TEST(RandomPages, AreReadWithoutAFaultAndEachForItself) {
  const bool all = std::getenv("DORVANE_LONG") != nullptr;
  // Among the few stands one that the engine once broke off at.
  const unsigned first = all ? 0 : 10, end = all ? 7'000 : 27;
  const unsigned readers = all ? std::max(1U, std::thread::hardware_concurrency()) : 2;
  // Each reader is a process of its own, and tells where it is.
  void* shared = mmap(nullptr, readers * sizeof(unsigned), PROT_READ | PROT_WRITE,
                      MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  ASSERT_NE(shared, MAP_FAILED);
  auto* current = new (shared) unsigned[readers]();
  std::vector<pid_t> processes;
  for (unsigned reader = 0; reader < readers; ++reader) {
    processes.push_back(fork());
    if (processes.back() != 0) continue;
    ReadDocuments(first + reader, readers, end, current[reader]);
    std::fflush(nullptr);
    _exit(HasFailure() ? 1 : 0);
  }
  for (unsigned reader = 0; reader < readers; ++reader) {
    int status = -1;
    waitpid(processes[reader], &status, 0);
    EXPECT_EQ(status, 0) << "the last document was " << current[reader];
  }
  munmap(shared, readers * sizeof(unsigned));
}

}  // namespace
}  // namespace dorvane
