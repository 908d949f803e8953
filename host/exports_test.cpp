#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "host/dorvane.h"
#include "hostkit/host_page.h"
#include "hostkit/host_setup.h"
#include "testkit/small_data.h"

namespace dorvane {
namespace {

TEST(ExportsTest, TheModuleShowsThreeFunctions) {
  std::FILE* output = popen("nm --dynamic --defined-only --format=posix " DORVANE_MODULE, "r");
  ASSERT_NE(output, nullptr);
  std::string names;
  char name[256];
  while (std::fscanf(output, "%255s %*[^\n]", name) == 1) (names += name) += ' ';
  EXPECT_EQ(pclose(output), 0);
  EXPECT_EQ(names, "DorvaneInit DorvaneQuit DorvaneRec ");
}

TEST(ExportsTest, TheModuleCanBeUnloadedWithItsEngineRunning) {
  const testkit::TemporaryFolder data;
  testkit::WriteSmallData(data);
  SetHostDataFolder(data.Path(""));
  HostPage page({.info = {.width = 64,
                          .height = 50,
                          .x_resolution = 300,
                          .y_resolution = 300,
                          .row_bytes = 8,
                          .unused_20 = 0,
                          .bits_per_pixel = 1,
                          .unused_26 = 0},
                 .bits = std::vector<uint8_t>(8 * 50)});
  page.AddZone(page.Area());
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
