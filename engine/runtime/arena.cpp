#include "engine/runtime/arena.h"

#include <algorithm>
#include <cassert>
#include <cstdint>

#include "engine/runtime/error.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/poison.h"

// A chunk is cut into blocks of whole 16-byte units, each behind a header of one unit. Headers
// count the units of their own and of the preceding block, so a freed block finds both neighbours
// at once and merges with those that are free. Free blocks are linked by their place in the chunk.
// Block 0 of a chunk heads its free list; a block in use at the end stops the merging.

namespace dorvane {
namespace {

constexpr uint32_t kInUse = UINT32_MAX;
constexpr uint32_t kFirstChunkUnits = 262'400;
constexpr uint32_t kLaterChunkUnits = 11'008;

struct Unit {
  uint32_t units;
  uint32_t units_before;
  uint32_t next_free;  // kInUse, or the next free block
  uint32_t previous_free;
};
static_assert(sizeof(Unit) == 16);

struct Chunk {
  Chunk* next;
  uint32_t units;
  uint32_t padding;

  Unit* At(uint32_t place) { return reinterpret_cast<Unit*>(this + 1) + place; }
  size_t Bytes() const { return sizeof(Chunk) + size_t{units} * sizeof(Unit); }
};
static_assert(sizeof(Chunk) == 16);

Chunk* g_chunks = nullptr;

void Unlink(Chunk* chunk, Unit* block) {
  chunk->At(block->previous_free)->next_free = block->next_free;
  chunk->At(block->next_free)->previous_free = block->previous_free;
}

void LinkFirst(Chunk* chunk, uint32_t place) {
  Unit* head = chunk->At(0);
  Unit* block = chunk->At(place);
  block->next_free = head->next_free;
  block->previous_free = 0;
  chunk->At(head->next_free)->previous_free = place;
  head->next_free = place;
}

void SetUnits(Chunk* chunk, uint32_t place, uint32_t units) {
  chunk->At(place)->units = units;
  chunk->At(place + units)->units_before = units;
}

Chunk* AddChunk(uint32_t units) {
  auto* chunk = static_cast<Chunk*>(HeapAllocate(sizeof(Chunk) + size_t{units} * sizeof(Unit)));
  if (chunk == nullptr) return nullptr;
  *chunk = {g_chunks, units, 0};
  *chunk->At(0) = {1, 0, 0, 0};
  *chunk->At(1) = {0, 1, 0, 0};
  *chunk->At(units - 1) = {1, 0, kInUse, 0};
  SetUnits(chunk, 1, units - 2);
  LinkFirst(chunk, 1);
  PoisonMemory(chunk->At(2), size_t{units - 3} * sizeof(Unit));
  g_chunks = chunk;
  MemoryCharge(static_cast<int64_t>(chunk->Bytes()));
  return chunk;
}

// Cuts `need` units from the end of the first free block that has them.
void* AllocIn(Chunk* chunk, uint32_t need) {
  for (uint32_t place = chunk->At(0)->next_free; place != 0; place = chunk->At(place)->next_free) {
    Unit* block = chunk->At(place);
    if (block->units < need) continue;
    const uint32_t rest = block->units - need;
    if (rest < 2) {
      need = block->units;
      Unlink(chunk, block);
    } else {
      UnpoisonMemory(chunk->At(place + rest), sizeof(Unit));
      SetUnits(chunk, place, rest);
      place += rest;
      SetUnits(chunk, place, need);
    }
    chunk->At(place)->next_free = kInUse;
    UnpoisonMemory(chunk->At(place + 1), size_t{need - 1} * sizeof(Unit));
    return chunk->At(place + 1);
  }
  return nullptr;
}

Chunk* ChunkOf(const void* block) {
  for (Chunk* chunk = g_chunks; chunk != nullptr; chunk = chunk->next) {
    if (block > chunk && block < chunk->At(chunk->units)) return chunk;
  }
  return nullptr;
}

}  // namespace

int ArenaCreate() {
  return AddChunk(kFirstChunkUnits) != nullptr ? 0 : Result(EngineError::kOutOfMemory);
}

void ArenaDestroy() {
  while (g_chunks != nullptr) {
    Chunk* chunk = g_chunks;
    g_chunks = chunk->next;
    MemoryCharge(-static_cast<int64_t>(chunk->Bytes()));
    UnpoisonMemory(chunk, chunk->Bytes());
    C_free(chunk);
  }
}

void* ArenaAlloc(size_t bytes) {
  if (bytes > INT32_MAX) return nullptr;
  const auto need = std::max<uint32_t>(static_cast<uint32_t>((bytes + 15) / sizeof(Unit)) + 1, 2);
  for (Chunk* chunk = g_chunks; chunk != nullptr; chunk = chunk->next) {
    if (void* block = AllocIn(chunk, need)) return block;
  }
  Chunk* chunk = AddChunk(std::max(need + 2, kLaterChunkUnits));
  return chunk == nullptr ? nullptr : AllocIn(chunk, need);
}

void ArenaFree(void* block) {
  Chunk* chunk = ChunkOf(block);
  assert(chunk != nullptr);
  auto place = static_cast<uint32_t>(static_cast<Unit*>(block) - chunk->At(0)) - 1;
  uint32_t units = chunk->At(place)->units;
  PoisonMemory(block, size_t{units - 1} * sizeof(Unit));

  Unit* after = chunk->At(place + units);
  if (after->next_free != kInUse) {
    Unlink(chunk, after);
    units += after->units;
    PoisonMemory(after, sizeof(Unit));
  }
  const uint32_t units_before = chunk->At(place)->units_before;
  if (place > 1 && chunk->At(place - units_before)->next_free != kInUse) {
    PoisonMemory(chunk->At(place), sizeof(Unit));
    place -= units_before;
    Unlink(chunk, chunk->At(place));
    units += units_before;
  }
  SetUnits(chunk, place, units);
  LinkFirst(chunk, place);
}

}  // namespace dorvane
