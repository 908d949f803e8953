// Pools: where the engine's linked records live (letters, guesses, words, lines, blobs ...).
//
//   Pool<Guess> guesses{"guess", kPassLifetime, 80};   // in the module's state
//   Guess* guess = guesses.New();                      // never null; EngineStop without memory
//   guesses.Free(guess);
//
// Objects are freed by whoever owns them. Clearing the pools of one lifetime is the net below:
// it runs the destructors of what is still alive, and the debug build names it. A destructor may
// free vectors of its own record, never objects of another pool.
//
// A pool needs no start-up: it joins the list of pools with its first block.
#ifndef DORVANE_ENGINE_RUNTIME_POOL_H_
#define DORVANE_ENGINE_RUNTIME_POOL_H_

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

namespace dorvane {

// How long the objects of a pool live at most. A pool may belong to several lifetimes.
enum PoolLifetime : uint32_t {
  kPermanentLifetime = 1,
  kPageLifetime = 2,
  kPassLifetime = 4,  // one recognition run
  kDocumentLifetime = 8,
  kFormatAnalysisLifetime = 32,
  kImageLifetime = 256,
  kLanguagesLifetime = 512,
  kComponentsLifetime = 16384,
  kAllLifetimes = 65535,
};

struct PoolBlock;

// The pool below Pool<T>: objects of one size, many to a block. With an object size of 0 it hands
// out blocks of any size, one object each.
class MemPool {
 public:
  using Destroy = void (*)(void* object);

  constexpr MemPool(const char* name, uint32_t lifetime, size_t object_size = 0,
                    int objects_per_block = 1, Destroy destroy = nullptr,
                    bool keeps_last_block = false)
      : name_(name),
        lifetime_(lifetime),
        object_size_(object_size),
        objects_per_block_(objects_per_block),
        destroy_(destroy),
        keeps_last_block_(keeps_last_block) {}
  ~MemPool();
  MemPool(const MemPool&) = delete;
  MemPool& operator=(const MemPool&) = delete;

  void* Alloc();     // EngineStop when the heap refuses
  void* TryAlloc();  // null when the heap refuses
  void* AllocSized(size_t size);
  void* TryAllocSized(size_t size);

  // As AllocSized, but clearing the pool leaves the block to its owner.
  void* AllocOwned(size_t size);

  // Ends every object and gives all blocks back.
  void Clear();

  // Gives the blocks back when no object is alive.
  void ReleaseEmpty();

  // Calls visit(object, context) for every live object; it may free the object it is given.
  void ForEach(void (*visit)(void* object, void* context), void* context);

  const char* name() const { return name_; }
  uint32_t lifetime() const { return lifetime_; }
  int live() const { return live_; }
  int peak_live() const { return peak_live_; }
  MemPool* next_pool() const { return next_pool_; }

 private:
  friend void PoolFree(void* object);

  PoolBlock* AddBlock(size_t object_size, int slots);
  void* TakeSlot(PoolBlock* block);
  void ReturnSlot(PoolBlock* block, void* object);
  void ReleaseBlock(PoolBlock* block);
  void DetachBlock(PoolBlock* block);

  const char* name_;
  uint32_t lifetime_;
  size_t object_size_;
  int objects_per_block_;
  Destroy destroy_;
  bool keeps_last_block_;
  bool registered_ = false;
  int live_ = 0;
  int peak_live_ = 0;
  PoolBlock* blocks_ = nullptr;  // newest first
  PoolBlock* open_ = nullptr;    // those with free slots
  MemPool* next_pool_ = nullptr;
};

// Returns an object to the pool it came from, without running its destructor. Ignores null.
void PoolFree(void* object);

// The size that an object was asked for with, and the pool that it belongs to.
size_t PoolObjectSize(const void* object);
const MemPool* PoolOf(const void* object);

// These act on every pool that shares a lifetime with the mask.
void PoolsClearByLifetime(uint32_t mask);
void PoolsReleaseEmpty(uint32_t mask);
int PoolsLiveCount(uint32_t mask);

// Frees what vectors still hold of pools that have been cleared. See MemoryAfterFault.
void PoolsFreeDetached();

template <typename T>
class Pool {
 public:
  constexpr Pool(const char* name, uint32_t lifetime, int objects_per_block = 64,
                 bool keeps_last_block = false)
      : pool_(name, lifetime, sizeof(T), objects_per_block, DestroyFunction(), keeps_last_block) {
    static_assert(alignof(T) <= 8);
  }

  template <typename... Args>
  T* New(Args&&... args) {
    return Construct(pool_.Alloc(), std::forward<Args>(args)...);
  }

  // Null when the heap refuses.
  template <typename... Args>
  T* TryNew(Args&&... args) {
    void* slot = pool_.TryAlloc();
    return slot == nullptr ? nullptr : Construct(slot, std::forward<Args>(args)...);
  }

  void Free(T* object) {
    if (object == nullptr) return;
    object->~T();
    PoolFree(object);
  }

  template <typename Visit>
  void ForEach(Visit visit) {
    pool_.ForEach([](void* object,
                     void* context) { (*static_cast<Visit*>(context))(static_cast<T*>(object)); },
                  &visit);
  }

  void Clear() { pool_.Clear(); }
  int live() const { return pool_.live(); }
  int peak_live() const { return pool_.peak_live(); }

 private:
  template <typename... Args>
  static T* Construct(void* slot, Args&&... args) {
    if constexpr (std::is_nothrow_constructible_v<T, Args...>) {
      return new (slot) T{std::forward<Args>(args)...};
    } else {
      try {
        return new (slot) T{std::forward<Args>(args)...};
      } catch (...) {
        PoolFree(slot);
        throw;
      }
    }
  }

  static constexpr MemPool::Destroy DestroyFunction() {
    if constexpr (std::is_trivially_destructible_v<T>) {
      return nullptr;
    } else {
      return [](void* object) { static_cast<T*>(object)->~T(); };
    }
  }

  MemPool pool_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_POOL_H_
