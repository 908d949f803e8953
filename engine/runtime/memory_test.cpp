/*
 * Checks budget, plain blocks, typed pools and partitions through the one global set of counters.
 * The fixture notes the bytes charged before a test and expects the same number afterwards, so a
 * lost block fails a test whose own checks pass. Pools local to a test have ended by then, which
 * leaves the static ones to inspect. A test that changes the limits must put them back.
 */
#include "engine/runtime/memory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <memory>
#include <random>
#include <set>
#include <vector>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/error.h"
#include "engine/runtime/plain_memory.h"
#include "engine/runtime/pool.h"
#include "testkit/failing_heap.h"

namespace dorvane {
namespace {

// Records as the engine has them: a letter with its guesses, and a shape that owns its runs.
struct TestGuess {
  int confidence = 0;
  TestGuess* next = nullptr;
};
// The vector member gives this type a destructor that must run, so its pool gets a destroy
// function, while the pool of TestGuess gets null.
struct TestLetter {
  explicit TestLetter(int count) : runs(static_cast<size_t>(count)) {}
  EngineVector<int> runs;
  TestGuess* guesses = nullptr;
};

class Memory : public testing::Test {
 protected:
  void SetUp() override { used_before_ = MemoryUseGet().used; }
  void TearDown() override {
    EXPECT_EQ(PoolsLiveCount(kAllLifetimes), 0);
    // Empty blocks that a pool has kept are still charged, so they have to go before the byte
    // counts are compared.
    PoolsReleaseEmpty(kAllLifetimes);
    EXPECT_EQ(MemoryUseGet().used, used_before_);
  }

 private:
  int64_t used_before_ = 0;
};

TEST_F(Memory, BudgetTakesOnlySoundLimits) {
  EXPECT_EQ(MemoryInit(1000, 1000), Result(EngineError::kBadArgument));
  EXPECT_EQ(MemoryInit(0, 0), Result(EngineError::kBadArgument));
  EXPECT_EQ(MemoryInit(-1, 1000), 0);
  EXPECT_EQ(MemoryUseGet().limit, kUnlimitedMemory);

  ASSERT_EQ(MemoryInit(1000, 100), 0);
  EXPECT_FALSE(MemoryIsLow());
  // A request must stay below what is available: with nothing charged, 1000 of 1000 is refused and
  // 999 goes on to the heap.
  EXPECT_FALSE(MemoryCanAllocate(1000));
  EXPECT_TRUE(MemoryCanAllocate(999));
  void* block = MemAlloc(2000);  // the budget refuses nothing
  EXPECT_TRUE(MemoryIsLow());
  MemFree(block);
  EXPECT_GT(MemoryUseGet().peak_used, 2000);
  MemoryInit(-1, 0);
}

TEST_F(Memory, CountsFromFilesCannotWrapToASmallBlock) {
  // The product is 4295032832, which 32 bits would cut to 65536. The next one would wrap to -8 in
  // 64 bits.
  EXPECT_THROW(MemCalloc(0x10001, 0x10000), EngineStop);
  EXPECT_THROW(MemCalloc(INT64_MAX, 8), EngineStop);
  auto* block = static_cast<char*>(MemCalloc(3, 5));
  EXPECT_EQ(std::count(block, block + 15, 0), 15);
  std::memset(block, 7, 15);
  block = static_cast<char*>(MemRealloc(block, 100));
  EXPECT_EQ(std::count(block, block + 15, 7), 15);
  MemFree(block);
}

TEST_F(Memory, PoolKeepsItsLastBlockOnlyWhenAsked) {
  for (const bool keeps : {false, true}) {
    Pool<TestGuess> pool("guess", kPassLifetime, 10, keeps);
    const int64_t before = MemoryUseGet().used;
    pool.Free(pool.New());
    // Without keeps, the block goes with its last object; with it, the charge stays until
    // PoolsReleaseEmpty.
    EXPECT_EQ(MemoryUseGet().used > before, keeps);
    PoolsReleaseEmpty(kPassLifetime);
    EXPECT_EQ(MemoryUseGet().used, before);
  }
}

TEST_F(Memory, RandomUseOfAPoolNeverHandsOutALiveObject) {
  Pool<TestGuess> pool("guess", kPassLifetime, 7);
  std::mt19937 random(1);
  std::vector<TestGuess*> live;
  for (int i = 0; i < 5000; ++i) {
    // About 60 percent of the first 2500 steps allocate, then about 40, so the pool first grows
    // and then shrinks across its blocks of seven.
    if (live.empty() || random() % 100 < (i < 2500 ? 60u : 40u)) {
      live.push_back(pool.New(i));
    } else {
      std::swap(live[random() % live.size()], live.back());
      pool.Free(live.back());
      live.pop_back();
    }
  }
  std::set<TestGuess*> seen;
  pool.ForEach([&](TestGuess* guess) { seen.insert(guess); });
  EXPECT_EQ(seen, std::set<TestGuess*>(live.begin(), live.end()));
  EXPECT_EQ(pool.live(), static_cast<int>(live.size()));
  pool.ForEach([&](TestGuess* guess) { pool.Free(guess); });
  EXPECT_EQ(pool.live(), 0);
}

TEST_F(Memory, ClearingALifetimeEndsItsObjectsAndTheirVectors) {
  Pool<TestLetter> letters("letter", kPassLifetime);
  Pool<TestLetter> page_letters("page letter", kPageLifetime);
  TestLetter* kept = page_letters.New(5);
  for (int i = 0; i < 100; ++i) letters.New(i);
  // Runs the destructors of the 100 letters, which free their vectors; page_letters has no
  // lifetime in the mask.
  PoolsClearByLifetime(kPassLifetime);
  EXPECT_EQ(letters.live(), 0);
  EXPECT_EQ(kept->runs.size(), 5u);
  page_letters.Free(kept);
}

TEST_F(Memory, AVectorOutlivesItsPartitionAndGoesBackFromAnywhere) {
  EngineVector<int> numbers;
  {
    PartitionScope recognition(Partition::kRecognition);
    numbers.assign(1000, 3);
    EXPECT_NE(PartitionAllocTry(10), nullptr);
  }
  {
    PrivatePartition scratch;
    numbers.push_back(4);
    // Not freed by hand: the block goes when the private partition ends.
    PartitionAllocTry(10);
  }
  EngineVector<int> in_call;
  {
    PartitionScope call(Partition::kCall);
    in_call.assign(10, 5);
  }
  // Covers kAcquisition to kScratch, and with them the partition of in_call; kRecognition needs
  // its own call.
  PartitionsClear(Partition::kAcquisition);
  PartitionsClear(Partition::kRecognition);
  EXPECT_EQ(numbers.back(), 4);
  EXPECT_EQ(in_call[9], 5);
}

TEST_F(Memory, EveryRefusalOfTheHeapLeavesNothingBehind) {
  int refusals = 0;
  for (int n = 1;; ++n) {
    // Declared before the heap so that it outlives it. With two letters to a block, the five
    // letters need three blocks.
    Pool<TestLetter> letters("letter", kPassLifetime, 2);
    testkit::FailingHeap heap(n);
    try {
      std::vector<int> plain(10);
      for (int i = 1; i < 6; ++i) letters.New(i)->runs.resize(50);
      MemFree(PermAlloc(10));
    } catch (const EngineStop& stop) {
      EXPECT_EQ(stop.code, EngineError::kOutOfMemory);
    } catch (const std::bad_alloc&) {
    }
    if (!heap.Refused()) break;
    ++refusals;
    PoolsClearByLifetime(kAllLifetimes);
  }
  EXPECT_GE(refusals, 12);
  PoolsClearByLifetime(kAllLifetimes);
}

#if defined(__SANITIZE_ADDRESS__)
using MemoryDeathTest = Memory;

TEST_F(MemoryDeathTest, SanitizerFindsUseOfWhatIsNotThere) {
  Pool<TestGuess> pool("guess", kPassLifetime, 10);
  // Keeps the block in use, so that freeing the second object only poisons its slot.
  TestGuess* kept = pool.New();
  volatile TestGuess* freed = pool.New();
  pool.Free(const_cast<TestGuess*>(freed));
  EXPECT_DEATH(freed->confidence = 1, "use-after-poison");
  // Right behind the 16-byte object lies the next slot's word, which stays poisoned.
  EXPECT_DEATH(*reinterpret_cast<volatile int*>(kept + 1) = 1, "use-after-poison");
  pool.Free(kept);

  EngineVector<char> bytes(10);
  volatile char* end = bytes.data() + 10;
  EXPECT_DEATH(*end = 1, "use-after-poison");

  void* permanent = PermAlloc(100);
  volatile char* gone = static_cast<char*>(permanent);
  MemFree(permanent);
  // A block of 100 bytes goes back to the heap whole, so the report may also be the heap's own.
  EXPECT_DEATH(*gone = 1, "use-after-poison|use-after-free");
}
#endif

}  // namespace
}  // namespace dorvane
