/*
 * Finds one run by searching words for a colour and then for its opposite, and lists a row's runs
 * by storing what IpVisitRuns reports.
 */
#include "ipcore/ip_row_scan.h"

namespace dorvane {
namespace {

// The first column from `from` to `last` with the given colour, or last + 1.
int32_t FindPixel(const uint32_t* row, int32_t from, int32_t last, bool ink) {
  const uint32_t flip = ink ? 0 : ~uint32_t{0};
  // Hides the columns before `from`, in the first word only: for column 35, the top three bits of
  // word 1.
  uint32_t inside = ~uint32_t{0} >> from % 32;
  for (int32_t word = from / 32; word <= last / 32; ++word) {
    const uint32_t pixels = (row[word] ^ flip) & inside;
    // The last word may hold a match beyond `last`; the cut turns it into the answer for none.
    if (pixels != 0) return std::min(word * 32 + std::countl_zero(pixels), last + 1);
    inside = ~uint32_t{0};
  }
  return last + 1;
}

}  // namespace

std::optional<IpRun> IpFindRowExtent(const uint32_t* row, IpRun columns, bool ink) {
  if (columns.first < 0 || columns.first > columns.last) return std::nullopt;
  const int32_t first = FindPixel(row, columns.first, columns.last, ink);
  if (first > columns.last) return std::nullopt;
  return IpRun{first, FindPixel(row, first, columns.last, !ink) - 1};
}

IpStatus IpEncodeRuns(const uint32_t* row, IpRun columns, std::span<IpRun> records, size_t* count) {
  if (row == nullptr || records.empty() || count == nullptr) return kIpBadArgument;
  size_t found = 0;
  IpVisitRuns(row, columns, true, [&](IpRun run) {
    if (found < records.size()) records[found] = run;
    // Counts on past a full array, which tells too many runs from an exact fit.
    ++found;
  });
  *count = std::min(found, records.size());
  return found > records.size() ? kIpRunBufferFull : kIpOk;
}

}  // namespace dorvane
