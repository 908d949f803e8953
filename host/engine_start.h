// The engine's life in the module: the first page starts it, and it stays for the pages to come.
#ifndef DORVANE_HOST_ENGINE_START_H_
#define DORVANE_HOST_ENGINE_START_H_

#include "hostkit/host_api.h"

namespace dorvane {

// kOk or kStartFailed. An engine that met a fatal error is taken down first and starts anew.
HostResult EnsureEngineStarted();

// Frees all that the engine holds. Does nothing unless it was started.
void StopEngine();

// The same after an exception or a fault in the engine, whatever state that left.
void AbandonEngine() noexcept;

}  // namespace dorvane

#endif  // DORVANE_HOST_ENGINE_START_H_
