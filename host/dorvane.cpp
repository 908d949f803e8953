/*
 * Passes the host's calls on to the page driver and to the engine's end, and logs how they went.
 * The two flags in g_page tie reading and quitting together: a page in work holds is_reading, and
 * a quit that comes meanwhile only leaves a mark in ends_engine. DorvaneRec acts on that mark when
 * the page is done, before it lets go of is_reading.
 */
#include "host/dorvane.h"

#include <atomic>

#include "host/engine_start.h"
#include "host/fault_guard.h"
#include "host/host_log.h"
#include "host/page_driver.h"

using dorvane::HostResult;

namespace {

// The host's callback may call the module while its page is read.
struct {
  std::atomic<bool> is_reading = false;
  std::atomic<bool> ends_engine = false;  // once the page is done
} g_page;

}  // namespace

uint32_t DorvaneInit() noexcept {
  return 0;
}

uint32_t DorvaneRec(dorvane::PageHandle page, dorvane::WordChecker* checker,
                    dorvane::ProgressCallback callback, void* context,
                    dorvane::CLetterCont* letters, int32_t dot_matrix, int32_t trade_off) noexcept {
  dorvane::TraceEntry("DorvaneRec",
                      "hPage=%p,hChk=%p,pCallBack=%p,pContext=%p,pLC=%p,bDot=%i,tradeoff=%i", page,
                      static_cast<void*>(checker), reinterpret_cast<void*>(callback), context,
                      static_cast<void*>(letters), dot_matrix, trade_off);
  if (letters == nullptr) {
    return static_cast<uint32_t>(
        dorvane::TraceErrorReturn("DorvaneRec", HostResult::kPageTextFailed));
  }
  // Tests and claims in one step. A call from within the callback leaves here without clearing the
  // flag, which belongs to the outer page.
  if (g_page.is_reading.exchange(true)) {
    return static_cast<uint32_t>(dorvane::TraceErrorReturn("DorvaneRec", HostResult::kPageInWork));
  }
  const uint32_t result = dorvane::RecognisePage({.page = page,
                                                  .checker = checker,
                                                  .callback = callback,
                                                  .context = context,
                                                  .letters = letters,
                                                  .has_dots = dot_matrix != 0});
  // The mark is cleared as it is read, or the next page would end the engine too. The page's
  // result is already settled and stands whatever becomes of the end.
  if (g_page.ends_engine.exchange(false)) dorvane::RunGuarded(dorvane::StopEngine);
  g_page.is_reading = false;
  dorvane::TraceReturn("DorvaneRec", static_cast<HostResult>(result));
  return result;
}

uint32_t DorvaneQuit() noexcept {
  dorvane::TraceEntry("DorvaneQuit", "void");
  if (g_page.is_reading) {
    g_page.ends_engine = true;
  } else {
    dorvane::RunGuarded(dorvane::StopEngine);
  }
  dorvane::TraceReturn("DorvaneQuit", HostResult::kOk);
  return 0;
}
