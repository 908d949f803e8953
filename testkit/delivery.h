// A stream that gets its data little by little, as from a scanner that is still at work.
#ifndef DORVANE_TESTKIT_DELIVERY_H_
#define DORVANE_TESTKIT_DELIVERY_H_

#include <algorithm>
#include <cstdint>
#include <vector>

#include "engine/runtime/stream.h"

namespace dorvane::testkit {

// Has `available` bytes of the data now, and more later. The data must outlive it.
class Delivery : public EngineStream {
 public:
  explicit Delivery(const std::vector<uint8_t>& data) : Delivery(data, data.size()) {}
  Delivery(const std::vector<uint8_t>& data, size_t available)
      : data_(data), available_(std::min(available, data.size())) {}

  int GetByte() override { return position_ < available_ ? data_[position_++] : -1; }
  uint32_t Read(void* buffer, int32_t size, int32_t count) override {
    const auto item = static_cast<size_t>(size);
    const size_t items = std::min(static_cast<size_t>(count), (available_ - position_) / item);
    std::copy_n(data_.begin() + static_cast<ptrdiff_t>(position_), items * item,
                static_cast<uint8_t*>(buffer));
    position_ += items * item;
    return static_cast<uint32_t>(items);
  }
  bool AtEnd() override { return position_ == data_.size(); }
  void Deliver(size_t bytes) { available_ += std::min(bytes, data_.size() - available_); }

 private:
  const std::vector<uint8_t>& data_;
  size_t position_ = 0;
  size_t available_;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_DELIVERY_H_
