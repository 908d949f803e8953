/*
 * Looks at the built module from outside, as a host does: one test lists its dynamic symbols with
 * nm, the other loads it, reads a page and unloads it.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "host/dorvane.h"
#include "hostkit/host_page.h"
#include "hostkit/host_setup.h"
#include "testkit/read_page.h"
#include "testkit/small_data.h"

namespace dorvane {
namespace {

TEST(ExportsTest, TheModuleShowsThreeFunctions) {
  std::FILE* output = popen("nm --dynamic --defined-only --format=posix " DORVANE_MODULE, "r");
  ASSERT_NE(output, nullptr);
  std::string names;
  // A line of nm's posix format starts with the symbol's name. The scan keeps at most 255
  // characters of it, which leaves room for the final zero.
  char name[256];
  while (std::fscanf(output, "%255s %*[^\n]", name) == 1) (names += name) += ' ';
  EXPECT_EQ(pclose(output), 0);
  EXPECT_EQ(names, "DorvaneInit DorvaneQuit DorvaneRec ");
}

TEST(ExportsTest, TheModuleCanBeUnloadedWithItsEngineRunning) {
  const testkit::TemporaryFolder data;
  testkit::WriteSmallData(data);
  SetHostDataFolder(data.Path(""));
  HostPage page(testkit::ScanOf(testkit::PageImage(64, 50), 300));
  page.AddZone(page.Area());
  // The second round loads the module anew, after a first one that closed it without calling
  // DorvaneQuit.
  for (int round = 0; round < 2; ++round) {
    void* module = dlopen(DORVANE_MODULE, RTLD_NOW | RTLD_LOCAL);
    ASSERT_NE(module, nullptr) << dlerror();
    const auto read = reinterpret_cast<decltype(&DorvaneRec)>(dlsym(module, "DorvaneRec"));
    ASSERT_NE(read, nullptr);
    CLetterCont letters;
    EXPECT_EQ(read(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0), 0u);
    EXPECT_EQ(dlclose(module), 0);
  }
}

}  // namespace
}  // namespace dorvane
