// What the engine is doing, and what there is to work on. The bits stand in StatusWord::kState
// (status.h); calls and properties are refused while some of them are set.
#ifndef DORVANE_ENGINE_RUNTIME_ENGINE_STATE_H_
#define DORVANE_ENGINE_RUNTIME_ENGINE_STATE_H_

#include <cstdint>

namespace dorvane {

enum class EngineState : uint32_t {
  kNone = 0,
  kStarted = 0x1,  // and no session is open
  kSessionOpen = 0x2,
  kCancelRequested = 0x4,
  kOutputCloseRequested = 0x8,
  kAcquisitionSetUp = 0x10,
  kLoadingImage = 0x20,
  kReadyToRecognize = 0x40,
  kRecognizing = 0x80,
  kPreprocessing = 0x100,
  kWritingOutput = 0x200,
  kZoneRecheck = 0x400,
  kRecognitionDataLoaded = 0x800,
  kWordEventPending = 0x1000,
  kHostExchangePending = 0x2000,
  kImageLoaded = 0x10000,
  kLoadingPageText = 0x80000,
  kPageTextAnalysed = 0x200000,
  kAnalysingPageText = 0x400000,
  kPageAutoZoned = 0x800000,
  kFatalError = 0x1000000,  // until the engine is shut down
  kCharsetTableLoaded = 0x2000000,
};

constexpr EngineState operator|(EngineState a, EngineState b) {
  return static_cast<EngineState>(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}
constexpr EngineState operator&(EngineState a, EngineState b) {
  return static_cast<EngineState>(static_cast<uint32_t>(a) & static_cast<uint32_t>(b));
}

EngineState StateGet();
bool StateHasAny(EngineState bits);
void StateSet(EngineState bits);
void StateClear(EngineState bits);

// Holds state bits for as long as it lives.
class StateScope {
 public:
  explicit StateScope(EngineState bits) : bits_(bits) { StateSet(bits); }
  ~StateScope() { StateClear(bits_); }
  StateScope(const StateScope&) = delete;
  StateScope& operator=(const StateScope&) = delete;

 private:
  EngineState bits_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ENGINE_STATE_H_
