// Pools and partitions against plain malloc, each with 5,000 live records that come and go.
#include <benchmark/benchmark.h>

#include <array>
#include <cstdlib>
#include <random>
#include <vector>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

// Times the release and renewal of records, with fixed-size structs and then with vectors of 100
// ints, by the standard allocator and by the engine's own. All four benchmarks share one loop: it
// fills kLive slots, then empties and refills one slot a pass, so the number of live records stays
// the same.
constexpr size_t kLive = 5000;

struct Record {
  std::array<int64_t, 12> fields;
};

// Drawn ahead with a fixed seed: each benchmark visits the same slots, and no random numbers are
// made in the timed loop.
std::vector<uint32_t> RandomOrder() {
  std::mt19937 random(1);
  std::vector<uint32_t> order(1 << 16);
  for (uint32_t& slot : order) slot = random() % kLive;
  return order;
}

template <typename Allocate, typename Release>
void Churn(benchmark::State& state, Allocate allocate, Release release) {
  const std::vector<uint32_t> order = RandomOrder();
  std::vector<decltype(allocate())> live(kLive);
  for (auto& record : live) record = allocate();
  size_t i = 0;
  for (auto _ : state) {
    auto& record = live[order[i++ % order.size()]];
    release(record);
    record = allocate();
    benchmark::DoNotOptimize(record);
  }
  for (auto& record : live) release(record);
}

// With calloc, clearing the 96 bytes of a record is part of the measured time.
void MallocRecords(benchmark::State& state) {
  Churn(
      state, [] { return static_cast<Record*>(std::calloc(1, sizeof(Record))); },
      [](Record* record) { std::free(record); });
}
void PoolRecords(benchmark::State& state) {
  Pool<Record> pool("record", kPassLifetime, 80);
  Churn(
      state, [&] { return pool.New(); }, [&](Record* record) { pool.Free(record); });
}
// Swapping with an empty temporary frees the storage when that temporary ends; clear() would keep
// the capacity.
void MallocVectors(benchmark::State& state) {
  Churn(
      state, [] { return std::vector<int>(100); },
      [](std::vector<int>& values) { std::vector<int>().swap(values); });
}
void PartitionVectors(benchmark::State& state) {
  Churn(
      state, [] { return EngineVector<int>(100); },
      [](EngineVector<int>& values) { EngineVector<int>().swap(values); });
}

BENCHMARK(MallocRecords);
BENCHMARK(PoolRecords);
BENCHMARK(MallocVectors);
BENCHMARK(PartitionVectors);

}  // namespace
}  // namespace dorvane
