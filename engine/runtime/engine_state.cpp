/*
 * Keeps the engine state as one process-wide word of bits; sets are not counted, so one StateClear
 * undoes any number of StateSet calls.
 */
#include "engine/runtime/engine_state.h"

namespace dorvane {
namespace {

uint32_t g_bits = 0;

}  // namespace

EngineState StateGet() {
  return static_cast<EngineState>(g_bits);
}

bool StateHasAny(EngineState bits) {
  return (g_bits & static_cast<uint32_t>(bits)) != 0;
}

void StateSet(EngineState bits) {
  g_bits |= static_cast<uint32_t>(bits);
}

void StateClear(EngineState bits) {
  g_bits &= ~static_cast<uint32_t>(bits);
}

}  // namespace dorvane
