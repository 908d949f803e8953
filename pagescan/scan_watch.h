// Long pages are prepared for seconds. Whoever waits for one may look in now and then, and stop it.
#ifndef DORVANE_PAGESCAN_SCAN_WATCH_H_
#define DORVANE_PAGESCAN_SCAN_WATCH_H_

#include <exception>

#pragma GCC visibility push(default)

namespace dorvane {

// What ends MakePageScan() then.
struct ScanStopped : std::exception {
  const char* what() const noexcept override { return "the page was stopped"; }
};

using ScanWatch = bool (*)();        // false stops the page
void SetScanWatch(ScanWatch watch);  // null for none

// For the steps of a scan: throws when nobody wants the page any more.
void CheckScanWatch();

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_SCAN_WATCH_H_
