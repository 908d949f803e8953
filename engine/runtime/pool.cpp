#include "engine/runtime/pool.h"

#include <array>
#include <cassert>
#include <cstdio>
#include <utility>

#include "engine/runtime/error.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/poison.h"

// A slot is one word followed by the object. While the object is alive the word leads to its
// block, and the block to its pool; in a free slot it leads to the next free one. The word is
// poisoned together with free slots, so a write past an object is found at once.

namespace dorvane {

struct PoolBlock {
  // What every allocation and release touches comes first, in one cache line.
  MemPool* pool;  // null once the pool has left the block to its owner
  void* free_slots;
  PoolBlock* next_open;
  PoolBlock* previous_open;
  int32_t live;
  int32_t slots;
  uint32_t object_size;
  bool owned;  // by a vector
  PoolBlock* next;
  PoolBlock* previous;
  size_t bytes;
  // The first slot follows: its word ends on a multiple of 16, where objects may want to start.
};
static_assert((sizeof(PoolBlock) + sizeof(void*)) % 16 == 0);

namespace {

constexpr size_t kLargestObject = INT32_MAX;

constinit MemPool* g_first_pool = nullptr;
constinit PoolBlock* g_detached = nullptr;  // blocks that pools have left to their owners

DORVANE_UNCHECKED void* LoadWord(const void* slot) {
  return *static_cast<void* const*>(slot);
}
DORVANE_UNCHECKED void StoreWord(void* slot, void* value) {
  *static_cast<void**>(slot) = value;
}

void* SlotOf(const void* object) {
  return const_cast<char*>(static_cast<const char*>(object)) - sizeof(void*);
}
void* ObjectOf(void* slot) {
  return static_cast<char*>(slot) + sizeof(void*);
}
PoolBlock* BlockOf(const void* object) {
  return static_cast<PoolBlock*>(LoadWord(SlotOf(object)));
}

size_t SlotBytes(size_t object_size) {
  return sizeof(void*) + (object_size + 7) / 8 * 8;
}
void* SlotAt(PoolBlock* block, int i) {
  return reinterpret_cast<char*>(block + 1) +
         static_cast<size_t>(i) * SlotBytes(block->object_size);
}
bool IsLive(PoolBlock* block, void* slot) {
  return LoadWord(slot) == block;
}

// Vectors come and go by the million, and the heap takes long to part its blocks and to join them
// again. So small ones wait here for the next vector of about their size, until the page ends. The
// sanitizer wants to see them go.
class SpareBlocks {
 public:
  void* Take(size_t bytes) {
    const size_t size = SizeClass(bytes);
    if (size >= first_.size()) return HeapAllocate(bytes);
    if (first_[size] == nullptr) return HeapAllocate(size * kStep);
    return std::exchange(first_[size], LoadWord(first_[size]));
  }

  void Put(void* block, size_t bytes) {
    const size_t size = SizeClass(bytes);
    if (size >= first_.size()) return C_free(block);
    StoreWord(block, std::exchange(first_[size], block));
  }

  void Release() {
    for (void*& first : first_) {
      while (first != nullptr) C_free(std::exchange(first, LoadWord(first)));
    }
  }

 private:
#if defined(__SANITIZE_ADDRESS__)
  static constexpr size_t kLargest = 0;
#else
  static constexpr size_t kLargest = 1 << 14;
#endif
  static constexpr size_t kStep = 64;  // bytes
  static size_t SizeClass(size_t bytes) {
    return (bytes + kStep - 1) / kStep;
  }

  std::array<void*, kLargest / kStep + 1> first_ = {};  // each leads to the next of its size
};

constinit SpareBlocks g_spare;

template <PoolBlock* PoolBlock::*kNext, PoolBlock* PoolBlock::*kPrevious>
void Link(PoolBlock*& head, PoolBlock* block) {
  block->*kNext = head;
  block->*kPrevious = nullptr;
  if (head != nullptr) head->*kPrevious = block;
  head = block;
}

template <PoolBlock* PoolBlock::*kNext, PoolBlock* PoolBlock::*kPrevious>
void Unlink(PoolBlock*& head, PoolBlock* block) {
  (block->*kPrevious != nullptr ? block->*kPrevious->*kNext : head) = block->*kNext;
  if (block->*kNext != nullptr) block->*kNext->*kPrevious = block->*kPrevious;
}

constexpr auto LinkBlock = Link<&PoolBlock::next, &PoolBlock::previous>;
constexpr auto UnlinkBlock = Unlink<&PoolBlock::next, &PoolBlock::previous>;
constexpr auto LinkOpen = Link<&PoolBlock::next_open, &PoolBlock::previous_open>;
constexpr auto UnlinkOpen = Unlink<&PoolBlock::next_open, &PoolBlock::previous_open>;

void GiveBack(PoolBlock* block) {
  UnpoisonMemory(block, block->bytes);
  MemoryCharge(-static_cast<int64_t>(block->bytes));
  g_spare.Put(block, block->bytes);
}

void* OrStop(void* object) {
  if (object == nullptr) throw EngineStop{EngineError::kOutOfMemory};
  return object;
}

template <typename Action>
void ForPools(uint32_t mask, Action action) {
  for (MemPool* pool = g_first_pool; pool != nullptr; pool = pool->next_pool()) {
    if ((pool->lifetime() & mask) != 0) action(*pool);
  }
}

}  // namespace

MemPool::~MemPool() {
  Clear();
  if (!registered_) return;
  if (g_first_pool == this) {
    g_first_pool = next_pool_;
    return;
  }
  MemPool* before = g_first_pool;
  while (before->next_pool_ != this) before = before->next_pool_;
  before->next_pool_ = next_pool_;
}

void* MemPool::Alloc() {
  return OrStop(TryAlloc());
}
void* MemPool::AllocSized(size_t size) {
  return OrStop(TryAllocSized(size));
}

void* MemPool::TryAlloc() {
  if (open_ == nullptr) {
    PoolBlock* block = AddBlock(object_size_, objects_per_block_);
    if (block == nullptr) return nullptr;
    LinkOpen(open_, block);
  }
  void* object = TakeSlot(open_);
  if (open_->free_slots == nullptr) UnlinkOpen(open_, open_);
  return object;
}

void* MemPool::TryAllocSized(size_t size) {
  PoolBlock* block = AddBlock(size, 1);
  return block == nullptr ? nullptr : TakeSlot(block);
}

void* MemPool::AllocOwned(size_t size) {
  void* object = AllocSized(size);
  BlockOf(object)->owned = true;
  return object;
}

PoolBlock* MemPool::AddBlock(size_t object_size, int slots) {
  if (object_size > kLargestObject) return nullptr;
  // The guard word behind the last slot is poisoned as the next slot's word would be.
  const size_t bytes =
      sizeof(PoolBlock) + static_cast<size_t>(slots) * SlotBytes(object_size) + sizeof(void*);
  void* memory = g_spare.Take(bytes);
  if (memory == nullptr) return nullptr;
  MemoryCharge(static_cast<int64_t>(bytes));

  auto* block = new (memory) PoolBlock{};
  block->pool = this;
  block->slots = slots;
  block->object_size = static_cast<uint32_t>(object_size);
  block->bytes = bytes;
  for (int i = slots - 1; i >= 0; --i) {
    void* slot = SlotAt(block, i);
    StoreWord(slot, block->free_slots);
    block->free_slots = slot;
  }
  PoisonMemory(block + 1, bytes - sizeof(PoolBlock));
  LinkBlock(blocks_, block);
  if (!registered_) {
    registered_ = true;
    next_pool_ = g_first_pool;
    g_first_pool = this;
  }
  return block;
}

void* MemPool::TakeSlot(PoolBlock* block) {
  void* slot = block->free_slots;
  block->free_slots = LoadWord(slot);
  StoreWord(slot, block);
  ++block->live;
  if (++live_ > peak_live_) peak_live_ = live_;
  void* object = ObjectOf(slot);
  UnpoisonMemory(object, block->object_size);
  return object;
}

void MemPool::ReturnSlot(PoolBlock* block, void* object) {
  void* slot = SlotOf(object);
  PoisonMemory(object, block->object_size);
  if (block->free_slots == nullptr) LinkOpen(open_, block);
  StoreWord(slot, block->free_slots);
  block->free_slots = slot;
  --live_;
  --block->live;
}

void MemPool::ReleaseBlock(PoolBlock* block) {
  UnlinkBlock(blocks_, block);
  if (block->free_slots != nullptr) UnlinkOpen(open_, block);
  GiveBack(block);
}

void MemPool::DetachBlock(PoolBlock* block) {
  UnlinkBlock(blocks_, block);
  block->pool = nullptr;
  LinkBlock(g_detached, block);
  --live_;
}

void PoolFree(void* object) {
  if (object == nullptr) return;
  PoolBlock* block = BlockOf(object);
  MemPool* pool = block->pool;
  if (pool == nullptr) {
    UnlinkBlock(g_detached, block);
    GiveBack(block);
    return;
  }
  // Most blocks are a vector's, which come and go too fast for lists of free slots.
  if (block->slots == 1 && block->live == 1 && !pool->keeps_last_block_) {
    --pool->live_;
    pool->ReleaseBlock(block);
    return;
  }
  pool->ReturnSlot(block, object);
  if (block->live == 0 && !(pool->keeps_last_block_ && pool->live_ == 0)) pool->ReleaseBlock(block);
}

void MemPool::Clear() {
#ifndef NDEBUG
  int left = 0;
  for (PoolBlock* block = blocks_; block != nullptr; block = block->next) {
    if (!block->owned) left += block->live;
  }
  if (left > 0 && destroy_ != nullptr) {
    std::fprintf(stderr, "pool \"%s\": cleared with %d live objects\n", name_, left);
  }
#endif
  while (blocks_ != nullptr) {
    PoolBlock* block = blocks_;
    if (block->owned) {
      DetachBlock(block);
      continue;
    }
    for (int i = 0; i < block->slots; ++i) {
      void* slot = SlotAt(block, i);
      if (!IsLive(block, slot)) continue;
      if (destroy_ != nullptr) destroy_(ObjectOf(slot));
      ReturnSlot(block, ObjectOf(slot));
    }
    ReleaseBlock(block);
  }
}

void MemPool::ReleaseEmpty() {
  if (live_ > 0) return;
  while (blocks_ != nullptr) ReleaseBlock(blocks_);
}

void MemPool::ForEach(void (*visit)(void* object, void* context), void* context) {
  for (PoolBlock* block = blocks_; block != nullptr;) {
    // Counted as one more live object, the block outlasts what visit frees.
    ++block->live;
    for (int i = 0; i < block->slots; ++i) {
      void* slot = SlotAt(block, i);
      if (IsLive(block, slot)) visit(ObjectOf(slot), context);
    }
    PoolBlock* next = block->next;
    if (--block->live == 0) ReleaseBlock(block);
    block = next;
  }
}

size_t PoolObjectSize(const void* object) {
  return BlockOf(object)->object_size;
}
const MemPool* PoolOf(const void* object) {
  return BlockOf(object)->pool;
}

void PoolsClearByLifetime(uint32_t mask) {
  ForPools(mask, [](MemPool& pool) { pool.Clear(); });
}
void PoolsReleaseEmpty(uint32_t mask) {
  ForPools(mask, [](MemPool& pool) { pool.ReleaseEmpty(); });
  g_spare.Release();
}
void PoolsFreeDetached() {
  while (g_detached != nullptr) {
    PoolBlock* block = g_detached;
    UnlinkBlock(g_detached, block);
    GiveBack(block);
  }
}
int PoolsLiveCount(uint32_t mask) {
  int live = 0;
  ForPools(mask, [&live](MemPool& pool) { live += pool.live(); });
  return live;
}

}  // namespace dorvane
