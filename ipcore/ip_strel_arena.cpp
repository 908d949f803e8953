/*
 * Hands out runs of 256-byte blocks from one reserved region whose first 2048 bytes map the
 * blocks. An allocation searches the map from the hint upwards, makes the pages up to the end of
 * its run accessible and only then marks the run; freeing reads the length back from the map and
 * lowers the hint. All of it shares `arena` without a lock, so calls must not overlap. The entry
 * points for compiling and running code only report that they are not supported.
 */
#include "ipcore/ip_strel_arena.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>

namespace dorvane {
namespace {

constexpr int kBlockCount = 2048;
constexpr size_t kBlockSize = 256;
constexpr size_t kMapSize = kBlockCount;
constexpr size_t kRegionSize = kMapSize + kBlockCount * kBlockSize;
// Has to cover at least the map, which is read without a further check; beyond it there is room
// for (32768 - 2048) / 256 = 120 blocks.
constexpr size_t kFirstCommit = 32768;

// The region starts with its block map, one byte a block: 0 for a free block, the length of an
// allocation at its first block, kContinued at the others.
constexpr int8_t kContinued = -1;
constexpr size_t kLongestRun = 127;

struct ArenaState {
  uint8_t* base = nullptr;  // null: no arena
  size_t committed = 0;     // usable bytes from the base on
  size_t page_size = 0;     // 0: not yet initialised
  int hint = 0;             // every block below it is in use
} arena;

int8_t* BlockMap() {
  return reinterpret_cast<int8_t*>(arena.base);
}

// Makes the region usable up to `end`, in whole pages.
bool CommitTo(size_t end) {
  if (end <= arena.committed) return true;
  const size_t missing = end - arena.committed;
  // `committed` stays a multiple of the page size, as mprotect needs. It can pass kRegionSize, but
  // not the last page of the mapping.
  const size_t size = (missing + arena.page_size - 1) / arena.page_size * arena.page_size;
  if (mprotect(arena.base + arena.committed, size, PROT_READ | PROT_WRITE) != 0) return false;
  arena.committed += size;
  return true;
}

// The first of `count` free blocks in a row, or -1.
int FindFreeRun(int count) {
  const int last_start = kBlockCount - count;
  if (arena.hint > last_start) return -1;
  const int8_t* map = BlockMap();
  bool met_free_block = false;
  for (int block = arena.hint; block <= last_start;) {
    if (map[block] != 0) {
      block += std::max<int>(map[block], 1);
      continue;
    }
    // Only the first free block may move the hint: when a run of two is too short for three
    // blocks, the search goes on, but the two must still be found later.
    if (!met_free_block) arena.hint = block;
    met_free_block = true;
    const int8_t* run = map + block;
    const auto length = static_cast<int>(
        std::find_if(run, run + count, [](int8_t state) { return state != 0; }) - run);
    if (length == count) return block;
    block += length;
  }
  return -1;
}

}  // namespace

void StrelCodeArenaInit() {
  if (arena.page_size != 0) return;
  // Set before mapping, so that a failed attempt counts as done and is not repeated by each
  // allocation.
  arena.page_size = static_cast<size_t>(sysconf(_SC_PAGESIZE));
  void* region = mmap(nullptr, kRegionSize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (region == MAP_FAILED) return;
  arena.base = static_cast<uint8_t*>(region);
  arena.committed = 0;
  arena.hint = 0;
  if (!CommitTo(kFirstCommit)) {
    munmap(region, kRegionSize);
    arena.base = nullptr;
  }
}

void StrelCodeArenaRelease() {
  if (arena.base != nullptr) munmap(arena.base, kRegionSize);
  arena = {};
}

void* StrelCodeAlloc(size_t bytes) {
  if (arena.base == nullptr) StrelCodeArenaInit();
  if (arena.base == nullptr || bytes == 0 || bytes > kLongestRun * kBlockSize) return nullptr;
  const int count = static_cast<int>((bytes + kBlockSize - 1) / kBlockSize);
  const int block = FindFreeRun(count);
  if (block < 0) return nullptr;
  const size_t start = kMapSize + static_cast<size_t>(block) * kBlockSize;
  // A failure here leaves the map as it was, so the blocks stay free.
  if (!CommitTo(start + static_cast<size_t>(count) * kBlockSize)) return nullptr;
  std::fill_n(BlockMap() + block, count, kContinued);
  BlockMap()[block] = static_cast<int8_t>(count);
  return arena.base + start;
}

void StrelCodeFree(void* code) {
  const auto address = reinterpret_cast<uintptr_t>(code);
  const auto first = reinterpret_cast<uintptr_t>(arena.base) + kMapSize;
  if (arena.base == nullptr || address < first || (address - first) % kBlockSize != 0) return;
  const size_t block = (address - first) / kBlockSize;
  // Free blocks hold 0 and continued ones -1, so only the first block of an allocation passes.
  if (block >= kBlockCount || BlockMap()[block] <= 0) return;
  std::fill_n(BlockMap() + block, BlockMap()[block], int8_t{0});
  arena.hint = std::min(arena.hint, static_cast<int>(block));
}

IpStatus IpStrelCodeSize(IpContext*, const IpStrel&, uint32_t* size) {
  *size = 0;
  return kIpNotSupported;
}

// Clears both results but leaves the parameter as it was.
IpStatus IpStrelCompile(IpContext*, const IpStrel&, uint32_t*, void** code, uint32_t* size) {
  *code = nullptr;
  *size = 0;
  return kIpNotSupported;
}

IpStatus IpRunStrelCode(IpContext*, const IpStrel&) {
  return kIpNotSupported;
}

}  // namespace dorvane
