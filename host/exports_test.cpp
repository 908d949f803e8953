#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "host/dorvane.h"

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

TEST(ExportsTest, TheModuleCanBeUnloaded) {
  void* module = dlopen(DORVANE_MODULE, RTLD_NOW | RTLD_LOCAL);
  ASSERT_NE(module, nullptr) << dlerror();
  const auto read = reinterpret_cast<decltype(&DorvaneRec)>(dlsym(module, "DorvaneRec"));
  ASSERT_NE(read, nullptr);
  CLetterCont letters;
  EXPECT_EQ(read(nullptr, nullptr, nullptr, nullptr, &letters, 0, 0),
            static_cast<uint32_t>(HostResult::kInvalidPage));
  EXPECT_EQ(dlclose(module), 0);
}

}  // namespace
}  // namespace dorvane
