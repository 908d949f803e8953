/*
 * Checks where the arena places its runs, that they never overlap and which sizes it refuses, then
 * the answers for compiling. The fixture sets up a new arena for each test, so the first
 * allocation starts at block 0 and later addresses can be predicted from it.
 */
#include "ipcore/ip_strel_arena.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace dorvane {
namespace {

constexpr size_t kBlock = 256;

class StrelCodeArena : public testing::Test {
 protected:
  void SetUp() override { StrelCodeArenaInit(); }
  void TearDown() override { StrelCodeArenaRelease(); }

  static uint8_t* Alloc(size_t bytes) { return static_cast<uint8_t*>(StrelCodeAlloc(bytes)); }
};

TEST_F(StrelCodeArena, TakesTheLowestBlocksThatAreFree) {
  uint8_t* first = Alloc(300);
  ASSERT_NE(first, nullptr);
  EXPECT_EQ(Alloc(300), first + 2 * kBlock);
  StrelCodeFree(first + kBlock);  // not a start
  StrelCodeFree(first + 1);
  StrelCodeFree(nullptr);
  EXPECT_EQ(Alloc(1), first + 4 * kBlock);
  StrelCodeFree(first);
  EXPECT_EQ(Alloc(3 * kBlock), first + 5 * kBlock) << "the gap holds two blocks only";
  EXPECT_EQ(Alloc(kBlock), first);
  EXPECT_EQ(Alloc(kBlock), first + kBlock);
}

TEST_F(StrelCodeArena, EveryBlockCanBeUsedAndIsUsedOnce) {
  std::vector<uint8_t*> runs;
  // Lengths 1 to 63 take 2016 blocks; 64 no longer fit, and the loop below fills the other 32 one
  // by one.
  for (size_t blocks = 1; uint8_t* run = Alloc(blocks * kBlock); blocks = blocks % 127 + 1) {
    std::memset(run, static_cast<int>(blocks), blocks * kBlock);
    runs.push_back(run);
  }
  while (uint8_t* run = Alloc(kBlock)) {
    std::memset(run, 1, kBlock);
    runs.push_back(run);
  }
  EXPECT_EQ(runs.back(), runs.front() + 2047 * kBlock);
  for (size_t i = 0; i + 1 < runs.size(); ++i) {
    // The first byte of a run holds its length in blocks, so it also tells where the next run
    // starts.
    ASSERT_EQ(runs[i + 1], runs[i] + *runs[i] * kBlock) << "run " << i << " was written over";
  }
  StrelCodeFree(runs.back());
  EXPECT_EQ(Alloc(kBlock), runs.back());
}

TEST_F(StrelCodeArena, RefusesSizesThatTheMapCannotHold) {
  EXPECT_EQ(Alloc(0), nullptr);
  EXPECT_EQ(Alloc(127 * kBlock + 1), nullptr);
  // Rounding this size up to blocks would wrap around to 0, so the limit must be tested first.
  EXPECT_EQ(Alloc(SIZE_MAX), nullptr);
}

TEST(IpStrelCompile, IsNotSupported) {
  const uint8_t cells[] = {1, 1};
  const IpStrel element{2, 1, 0, 0, cells};
  uint32_t size = 7;
  uint32_t parameter = 7;
  void* code = &size;
  EXPECT_EQ(IpStrelCodeSize(nullptr, element, &size), kIpNotSupported);
  EXPECT_EQ(size, 0u);
  size = 7;
  EXPECT_EQ(IpStrelCompile(nullptr, element, &parameter, &code, &size), kIpNotSupported);
  EXPECT_EQ(size, 0u);
  EXPECT_EQ(code, nullptr);
  EXPECT_EQ(parameter, 7u);
}

}  // namespace
}  // namespace dorvane
