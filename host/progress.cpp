#include "host/progress.h"

#include <algorithm>
#include <chrono>

#include "engine/api/recognition.h"
#include "engine/lines/next_line.h"
#include "host/host_log.h"

namespace dorvane {
namespace {

using Clock = std::chrono::steady_clock;

// Now and then the host is called without news: it may want to stop the page.
constexpr std::chrono::milliseconds kLongestSilence(200);
constexpr int32_t kManyCalls = 2000;  // from here on the host is called even without news

struct ProgressState {
  ProgressBlock block = {};
  int32_t last_percent = 0;  // that the host was told, on this page or an earlier one
  Clock::time_point last_call;
};
ProgressState g_progress;

// A long page takes far more units of work than others, and is at most as far as its lines are.
int32_t MostOfRecognition() {
  constexpr double kBegin = 20, kEnd = 90;  // words are read some lines later
  return static_cast<int32_t>(kBegin + (kEnd - kBegin) * ShareOfTextTaken());
}

int32_t PercentOf(const ProgressBlock& block) {
  if (block.step < 0) return block.percent;
  if (block.step == 0) return std::min(block.calls / 5, 10);
  if (block.step == 1) return std::min(10 + block.calls / 15, MostOfRecognition());
  return std::min(90 + block.calls / 10, 100);
}

bool IsLogged(const ProgressBlock& block) {
  return block.step < 0 || block.calls % (block.calls <= kManyCalls ? 100 : 1000) == 1;
}

uint32_t CallHost(ProgressBlock& block) {
  const uint32_t answer = block.callback == nullptr ? 0 : block.callback(&block, block.context);
  g_progress.last_call = Clock::now();
  return answer;
}

}  // namespace

void ProgressStart(ProgressCallback callback, void* context) {
  ProgressBlock& block = g_progress.block;
  block = {};
  block.size_word = 4;
  block.callback = callback;
  block.context = context;
  CallHost(block);
}

void ProgressSetStep(PageStep step) {
  g_progress.block.step = static_cast<int32_t>(step);
  if (g_progress.block.step >= 0) g_progress.block.calls = 0;
}

void C_interact(TraceStepCode code) {
  if (code != TraceStepCode::kWorkUnit) return;
  ProgressBlock& block = g_progress.block;
  ++block.calls;
  block.percent = PercentOf(block);
  if (IsLogged(block)) {
    TraceMessage("C_interact", kLogInformation, "C_interact step=%d, calls=%d, %d%%", block.step,
                 block.calls, block.percent);
    if (block.calls > kManyCalls) g_progress.last_percent = 0;
  }
  if (block.percent == g_progress.last_percent &&
      Clock::now() - g_progress.last_call < kLongestSilence) {
    return;
  }
  g_progress.last_percent = block.percent;
  const uint32_t answer = CallHost(block);
  if (answer == 0) return;
  block.cancel_code = answer;
  TraceMessage("C_interact", kLogInformation, "%d%% CB: %x, cancel", block.percent, answer);
  StopRecognition();
}

uint32_t ProgressCancelCode() {
  return g_progress.block.cancel_code;
}

uint32_t ProgressFinish() {
  g_progress.block.percent = 100;
  return CallHost(g_progress.block);
}

void ProgressEnd() {
  g_progress.block.callback = nullptr;
}

void TraceLastProgress() {
  const ProgressBlock& block = g_progress.block;
  TraceMessage("DorvaneRec", kLogInformation, "last C_interact step=%d, calls=%d, %d%%", block.step,
               block.calls, block.percent);
}

}  // namespace dorvane
