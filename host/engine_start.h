// The engine's life in the module: the first page starts it, and it stays for the pages to come.
#ifndef DORVANE_HOST_ENGINE_START_H_
#define DORVANE_HOST_ENGINE_START_H_

#include "host/fault_guard.h"
#include "hostkit/host_api.h"

namespace dorvane {

// kOk or kStartFailed. An engine that met a fatal error is taken down first and starts anew.
HostResult EnsureEngineStarted();

// Frees all that the engine holds. Does nothing unless it was started.
void StopEngine();

// The same after work in the engine that broke off, whatever state that left.
void AbandonEngine(WorkEnd end) noexcept;

}  // namespace dorvane

#endif  // DORVANE_HOST_ENGINE_START_H_
