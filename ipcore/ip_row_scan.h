// Finding runs in a row of a packed 1-bit image: the ground floor of run encoding, component
// extraction and run statistics. The work goes by edges, 64 pixels at a time, never by pixels.
//
// Column ranges and runs are the same thing here: first and last column, both included. Only the
// words that hold the range's columns are read.
//
// Only tests call IpEncodeRuns and IpFindRowExtent so far.
#ifndef DORVANE_IPCORE_IP_ROW_SCAN_H_
#define DORVANE_IPCORE_IP_ROW_SCAN_H_

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "ipcore/ip_context.h"

namespace dorvane {

struct IpRun {
  int32_t first, last;

  int32_t Length() const { return last - first + 1; }
  bool operator==(const IpRun&) const = default;
};

// The first run that begins in `columns`, cut at their end; a run that comes in from the left
// begins at the first column.
std::optional<IpRun> IpFindRowExtent(const uint32_t* row, IpRun columns, bool ink);

// Writes the runs of ink in `columns`, cut at both ends, and their number. With more runs than
// records the answer is kIpRunBufferFull and the records hold the first ones.
IpStatus IpEncodeRuns(const uint32_t* row, IpRun columns, std::span<IpRun> records, size_t* count);

// Calls visit(IpRun) for each run of ink (or of white) in `columns`, cut at both ends, from left
// to right. load(word) answers 64 pixels from column 32 * word on, the first one on top; a run has
// been loaded in full by the time it's reported.
template <typename Load, typename Visit>
inline void IpVisitLoadedRuns(Load&& load, IpRun columns, bool ink, Visit&& visit) {
  if (columns.first < 0 || columns.first > columns.last) return;
  constexpr uint64_t kAll = ~uint64_t{0};
  const uint64_t flip = ink ? 0 : kAll;
  uint64_t inside = kAll >> columns.first % 32;
  uint64_t open = 0;  // all bits while a run goes on
  int32_t start = 0;  // of that run
  for (int32_t word = columns.first / 32; word <= columns.last / 32; word += 2) {
    const int32_t base = word * 32;
    if (columns.last - base < 63) inside &= kAll << (63 - (columns.last - base));
    // Each pixel that differs from those before it begins or ends a run.
    uint64_t others = ((load(word) ^ flip) & inside) ^ open;
    inside = kAll;
    while (others != 0) {
      const int bit = std::countl_zero(others);
      others ^= kAll >> bit;
      open = ~open;
      if (open != 0) {
        start = base + bit;
      } else {
        visit(IpRun{start, base + bit - 1});
      }
    }
  }
  if (open != 0) visit(IpRun{start, columns.last});
}

// The same in a row of words. With kByteOrder the row is one in engine order.
template <bool kByteOrder = false, typename Visit>
inline void IpVisitRuns(const uint32_t* row, IpRun columns, bool ink, Visit&& visit) {
  const int32_t last_word = columns.last / 32;
  if (ink && columns.first >= 0) {  // much of a page is white, and most rows begin so
    int32_t word = columns.first / 32;
    const auto is_white = [row](int32_t i) {
      return (row[i] | row[i + 1] | row[i + 2] | row[i + 3]) == 0;
    };
    while (word + 3 < last_word && is_white(word)) word += 4;
    columns.first = std::max(columns.first, 32 * word);
  }
  const auto word_at = [row](int32_t word) -> uint64_t {
    return kByteOrder ? __builtin_bswap32(row[word]) : row[word];
  };
  const auto load = [&](int32_t word) {
    return word_at(word) << 32 | (word < last_word ? word_at(word + 1) : 0);
  };
  IpVisitLoadedRuns(load, columns, ink, visit);
}

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_ROW_SCAN_H_
