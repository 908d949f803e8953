#include "engine/runtime/engine_state.h"

namespace dorvane {
namespace {

uint32_t g_state = 0;

}  // namespace

EngineState StateGet() {
  return static_cast<EngineState>(g_state);
}

bool StateHasAny(EngineState bits) {
  return (g_state & static_cast<uint32_t>(bits)) != 0;
}

void StateSet(EngineState bits) {
  g_state |= static_cast<uint32_t>(bits);
}

void StateClear(EngineState bits) {
  g_state &= ~static_cast<uint32_t>(bits);
}

}  // namespace dorvane
