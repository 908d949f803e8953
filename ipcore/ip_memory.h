// Containers over a context's allocators, for work memory whose size shows only on the way.
// Both hold plain records alone, answer a failed allocation instead of throwing, and keep their
// memory until they go.
#ifndef DORVANE_IPCORE_IP_MEMORY_H_
#define DORVANE_IPCORE_IP_MEMORY_H_

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <type_traits>

#include "ipcore/ip_context.h"

namespace dorvane {

template <typename T>
class IpArray {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  explicit IpArray(IpContext* context) : context_(context) {}
  ~IpArray() { IpCtxFree(context_, data_); }
  IpArray(const IpArray&) = delete;
  IpArray& operator=(const IpArray&) = delete;

  size_t size() const { return size_; }
  T* data() const { return data_; }
  T* begin() const { return data_; }
  T* end() const { return data_ + size_; }
  T& operator[](size_t i) const { return data_[i]; }

  void Clear() { size_ = 0; }
  void Truncate(size_t size) { size_ = size; }

  // False when there is no memory; the array is then as it was.
  bool Add(const T& value) {
    if (size_ == capacity_ && !Grow(size_ + 1)) return false;
    data_[size_++] = value;
    return true;
  }
  // What is in it then is unknown.
  bool Resize(size_t size) {
    if (size > capacity_ && !Grow(size)) return false;
    size_ = size;
    return true;
  }
  bool ResizeZeroed(size_t size) {
    if (!Resize(size)) return false;
    std::fill_n(data_, size, T{});
    return true;
  }

 private:
  bool Grow(size_t least) {
    const size_t capacity = std::max({least, 2 * capacity_, size_t{64}});
    auto* data = static_cast<T*>(IpCtxAlloc(context_, capacity * sizeof(T)));
    if (data == nullptr) return false;
    if (size_ > 0) std::memcpy(data, data_, size_ * sizeof(T));
    IpCtxFree(context_, data_);
    data_ = data;
    capacity_ = capacity;
    return true;
  }

  IpContext* context_;
  T* data_ = nullptr;
  size_t size_ = 0;
  size_t capacity_ = 0;
};

// Hands out records one at a time; what comes back is handed out again first. T has a pointer
// `next` to T, which links the free records and is the user's while a record is in use.
template <typename T, size_t kItemsPerBlock>
class IpPool {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  explicit IpPool(IpContext* context) : context_(context) {}
  ~IpPool() {
    while (first_ != nullptr) {
      Block* block = first_;
      first_ = block->next;
      IpCtxFree(context_, block);
    }
  }
  IpPool(const IpPool&) = delete;
  IpPool& operator=(const IpPool&) = delete;

  // A record with unknown content, or null when there is no memory.
  T* Get() {
    if (free_ != nullptr) {
      T* item = free_;
      free_ = item->next;
      return item;
    }
    if (used_ == kItemsPerBlock && !NextBlock()) return nullptr;
    return &current_->items[used_++];
  }

  void Put(T* item) { PutChain(item, item); }

  // Takes back all records from `first` along the links to `last`.
  void PutChain(T* first, T* last) {
    last->next = free_;
    free_ = first;
  }

  // Takes back everything that was handed out.
  void Reset() {
    free_ = nullptr;
    current_ = nullptr;
    used_ = kItemsPerBlock;
  }

 private:
  struct Block {
    Block* next;
    T items[kItemsPerBlock];
  };

  bool NextBlock() {
    Block*& link = current_ == nullptr ? first_ : current_->next;
    if (link == nullptr) {
      link = static_cast<Block*>(IpCtxAlloc(context_, sizeof(Block)));
      if (link == nullptr) return false;
      link->next = nullptr;
    }
    current_ = link;
    used_ = 0;
    return true;
  }

  IpContext* context_;
  Block* first_ = nullptr;
  Block* current_ = nullptr;
  size_t used_ = kItemsPerBlock;  // records handed out of the current block
  T* free_ = nullptr;
};

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_MEMORY_H_
