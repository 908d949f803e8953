// The image library's context, results and image layout.
//
// Every operation of the library takes an IpContext first: work memory comes only from its
// allocators and goes back before the operation returns, and long operations ask its progress
// callback whether to go on. Nothing is ever thrown; an allocator that has no memory answers null.
//
// A packed image is a block of rows of native 32-bit words, rows a stride (in bytes, a multiple
// of 4) apart, with 1, 2, 4, 8 or 16 bits a pixel; the first pixel is in the most significant
// bits of its word. At one bit a pixel, a set bit is ink. The engine keeps its own 1-bit images in
// byte order instead: IpConvertRows leads from one order to the other and back.
//
// A bordered image has a margin of kIpMargin pixels on every side. It is given as the address of
// the whole buffer with a width and height that count the margins.
#ifndef DORVANE_IPCORE_IP_CONTEXT_H_
#define DORVANE_IPCORE_IP_CONTEXT_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

enum IpStatus : int {
  kIpOk = 0,
  kIpNoMemory = 1,
  kIpBadArgument = 2,
  kIpTooLittleContent = 3,
  kIpRunBufferFull = 7,
  kIpBadDepth = 8,
  kIpAngleOutOfRange = 9,
  kIpNothingFound = 10,
  kIpStoppedByCallback = 13,
  kIpCancelled = 14,
  kIpNoContext = 121,
};

inline constexpr int kIpMargin = 32;

struct IpAllocators {
  void* (*allocate)(size_t bytes, void* user) = nullptr;
  void* (*allocate_zeroed)(size_t count, size_t size, void* user) = nullptr;
  void (*release)(void* block, void* user) = nullptr;
  void* user = nullptr;
};

struct IpContext {
  IpAllocators memory;
  int (*progress)(void* user) = nullptr;  // anything but 0 cancels the running operation
  void* progress_user = nullptr;
};

// Allocators that are null become the standard library's.
IpStatus IpContextInit(IpContext* context, const IpAllocators& memory,
                       int (*progress)(void* user) = nullptr, void* progress_user = nullptr);

// Turns rows from engine order into library order or back, in place.
IpStatus IpConvertRows(IpContext* context, void* first_row, uint32_t stride, int32_t row_count);

// Null when there is no context or no memory.
void* IpCtxAlloc(IpContext* context, size_t bytes);
void* IpCtxAllocZeroed(IpContext* context, size_t count, size_t size);
void IpCtxFree(IpContext* context, void* block);

// True when the host wants the running operation to end.
inline bool IpCancelled(const IpContext* context) {
  return context->progress != nullptr && context->progress(context->progress_user) != 0;
}

// Work memory of one operation; false when the context had none to give.
enum class IpWorkStart { kUnset, kZero };
template <typename T>
class IpWork {
 public:
  IpWork(IpContext* context, size_t count, IpWorkStart start = IpWorkStart::kUnset)
      : context_(context),
        data_(static_cast<T*>(Allocate(context, count > 0 ? count : 1, start))) {}
  ~IpWork() { IpCtxFree(context_, data_); }
  IpWork(const IpWork&) = delete;
  IpWork& operator=(const IpWork&) = delete;

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }
  T& operator[](size_t i) const { return data_[i]; }

 private:
  static void* Allocate(IpContext* context, size_t count, IpWorkStart start) {
    return start == IpWorkStart::kZero ? IpCtxAllocZeroed(context, count, sizeof(T))
                                       : IpCtxAlloc(context, count * sizeof(T));
  }

  IpContext* context_;
  T* data_;
};

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_CONTEXT_H_
