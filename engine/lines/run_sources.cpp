/*
 * Each source hands out one run and its zone per call, keeps its own place in between, and answers
 * kEndOfInput once nothing is left.
 */
#include "engine/lines/run_sources.h"

#include "engine/bitmap/bit_rows.h"
#include "engine/zones/page_record.h"

namespace dorvane {

TrackerEndCode ZoneRowSource::operator()(Span& run, int& zone) {
  ZoneRun next;
  // A scan that failed to begin looks just like an empty one here; error() tells them apart.
  if (error_ != 0 || !scan_.Next(next)) return TrackerEndCode::kEndOfInput;
  run = {next.row, next.columns.first, next.columns.last};
  zone = next.zone;
  return TrackerEndCode::kNone;
}

TrackerEndCode PageRowSource::operator()(Span& run, int& zone) {
  const PageRecord& page = CurrentPage();
  // Returning a run skips the loop's step, so the next call looks at the same row again; column_
  // goes back to 0 only when no more ink is found there.
  for (; row_ < page.height; ++row_, column_ = 0) {
    if (BitRowNextSet(page.Row(row_), column_, page.width) < 0) continue;
    const int32_t first = column_;
    run = {row_, first, BitRowBlackRunEnd(page.Row(row_), column_, page.width)};
    zone = zone_;
    return TrackerEndCode::kNone;
  }
  return TrackerEndCode::kEndOfInput;
}

TrackerEndCode RunListSource::operator()(Span& run, int& zone) {
  if (runs_.empty()) return TrackerEndCode::kEndOfInput;
  run = runs_.front();
  runs_ = runs_.subspan(1);
  zone = zone_;
  return TrackerEndCode::kNone;
}

}  // namespace dorvane
