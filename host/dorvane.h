// The module's three functions: all that libdorvane.so shows. They are called from one thread at a
// time, and nothing that goes wrong in a page leaves them but as its result.
#ifndef DORVANE_HOST_DORVANE_H_
#define DORVANE_HOST_DORVANE_H_

#include "hostkit/host_api.h"

extern "C" {
#pragma GCC visibility push(default)

// Does nothing, and answers 0: the first page starts the engine.
uint32_t DorvaneInit() noexcept;

// Reads the zones of a page that are meant for this engine and adds their letters to `letters`.
// Answers a dorvane::HostResult, or the callback's answer when that stopped the page. An error
// leaves `letters` as they were. `checker` and `callback` may be null. `dot_matrix` is not 0 for
// print that is made of dots. `trade_off` changes nothing.
//
// The engine reads one page at a time: asked for another from within a page's callback, this
// answers dorvane::HostResult::kPageInWork, and the first page is read as if nobody had asked.
uint32_t DorvaneRec(dorvane::PageHandle page, dorvane::WordChecker* checker,
                    dorvane::ProgressCallback callback, void* context,
                    dorvane::CLetterCont* letters, int32_t dot_matrix, int32_t trade_off) noexcept;

// Frees all that the engine holds, from within a page's callback as soon as the page is done.
// Answers 0. The next page starts it again.
uint32_t DorvaneQuit() noexcept;

#pragma GCC visibility pop
}

#endif  // DORVANE_HOST_DORVANE_H_
