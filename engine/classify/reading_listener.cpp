/*
 * Holds the one listener by bare pointer, so it must live until it is replaced.
 */
#include "engine/classify/reading_listener.h"

namespace dorvane {
namespace {

constinit ReadingListener* g_listener = nullptr;

}  // namespace

void SetReadingListener(ReadingListener* listener) {
  g_listener = listener;
}

ReadingListener* CurrentReadingListener() {
  return g_listener;
}

}  // namespace dorvane
