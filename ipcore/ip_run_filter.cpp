/*
 * Filters each row within the destination: the source row is copied there unless it is the same
 * memory, then IpVisitRuns reports its runs and Invert flips those that IsSelected picks. Rows
 * that cannot hold the full width are refused before anything is written.
 */
#include "ipcore/ip_run_filter.h"

#include <algorithm>

#include "ipcore/ip_row_scan.h"

namespace dorvane {
namespace {

bool IsSelected(IpRun run, int32_t width, const IpRunSelection& selection) {
  // A run at the row's edge in the outside colour fails any range, however short it is: with white
  // outside, white columns 0 to 4 are picked only when in_range is false.
  const bool endless =
      selection.ink == selection.outside_ink && (run.first == 0 || run.last == width - 1);
  const bool in_range =
      !endless && run.Length() >= selection.least && run.Length() <= selection.greatest;
  return in_range == selection.in_range;
}

void Invert(uint32_t* row, IpRun run) {
  const int32_t first_word = run.first / 32, last_word = run.last / 32;
  // Both masks include their end column: run 30 to 33 flips the last two bits of one word and the
  // first two of the next.
  const uint32_t first_mask = ~0u >> run.first % 32, last_mask = IpLastWordMask(run.last + 1);
  if (first_word == last_word) {
    row[first_word] ^= first_mask & last_mask;
    return;
  }
  row[first_word] ^= first_mask;
  for (int32_t word = first_word + 1; word < last_word; ++word) row[word] = ~row[word];
  row[last_word] ^= last_mask;
}

}  // namespace

IpStatus IpEncodeRowRuns(IpContext*, IpRows destination, IpSourceRows source, int32_t full_width,
                         int32_t full_height, const IpRunSelection& selection) {
  if (!destination.Hold(full_width) || !source.Hold(full_width)) return kIpBadArgument;
  const IpRows filtered = destination.Inside();
  const IpSourceRows rows = source.Inside();
  const int32_t width = full_width - 2 * kIpMargin, height = full_height - 2 * kIpMargin;
  for (int32_t y = 0; y < height; ++y) {
    uint32_t* row = filtered[y];
    if (rows[y] != row) std::copy_n(rows[y], IpRowWords(width), row);
    // The scan has read a run's words by the time it reports the run.
    IpVisitRuns(row, {0, width - 1}, selection.ink, [&](IpRun run) {
      if (IsSelected(run, width, selection)) Invert(row, run);
    });
  }
  return kIpOk;
}

}  // namespace dorvane
