/*
 * Keeps the one set of hooks that callers of Layout() see by reference.
 */
#include "engine/prep/layout_hooks.h"

namespace dorvane {
namespace {

LayoutHooks g_hooks;

}  // namespace

void SetLayoutHooks(const LayoutHooks& hooks) {
  g_hooks = hooks;
}

const LayoutHooks& Layout() {
  return g_hooks;
}

}  // namespace dorvane
