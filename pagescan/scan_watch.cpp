/*
 * Holds one watch for the whole program and throws ScanStopped once it returns false.
 */
#include "pagescan/scan_watch.h"

namespace dorvane {
namespace {

ScanWatch g_watch = nullptr;

}  // namespace

void SetScanWatch(ScanWatch watch) {
  g_watch = watch;
}

void CheckScanWatch() {
  if (g_watch != nullptr && !g_watch()) throw ScanStopped();
}

}  // namespace dorvane
