/*
 * Keeps the one record of the last word event and lends it to the host while the interaction hook
 * runs. A report fills the record, marks an event as pending and takes a trace step. WordEventGet,
 * called from inside that hook, copies the record and clears the mark, so a second read is
 * refused.
 */
#include "engine/runtime/word_event.h"

#include <algorithm>

#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

struct WordEvents {
  WordEventRecord record{};
};
WordEvents g_events;

void SetBox(WordEventKind kind, const Rect& box) {
  // The value and the text stay as they were, so a box event still carries those of the last
  // finished word.
  WordEventRecord& record = g_events.record;
  record.kind = kind;
  record.top = box.top;
  record.bottom = box.bottom;
  record.left = box.left;
  record.right = box.right;
}

// Offers the record to the host for as long as the hook runs.
void WordEventReport() {
  if (StateHasAny(EngineState::kCancelRequested)) return;
  const StateScope pending(EngineState::kWordEventPending);
  TraceStep(TraceStepCode::kWordEvent);
}

}  // namespace

bool WordEventsEnabled() {
  return SettingGet(Setting::kReportWordEvents) != 0 && SettingGet(Setting::kReportProgress) != 0;
}

void ReportBoxEvent(WordEventKind kind, const Rect& box) {
  if (!WordEventsEnabled()) return;
  SetBox(kind, box);
  WordEventReport();
}

void ReportWordEvent(const Rect& box, int32_t value, std::string_view text) {
  if (!WordEventsEnabled()) return;
  SetBox(WordEventKind::kFinished, box);
  WordEventRecord& record = g_events.record;
  record.value = value;
  // A text of 50 bytes is cut to 43. The fill then zeroes the rest, so that nothing of a longer
  // earlier text remains.
  text = text.substr(0, sizeof(record.text) - 1);
  std::fill(std::copy(text.begin(), text.end(), record.text), std::end(record.text), '\0');
  WordEventReport();
}

int WordEventGet(WordEventRecord& record) {
  if (const int refused = ApiStateCheck(ApiCall::kWordEventGet)) return refused;
  record = g_events.record;
  StateClear(EngineState::kWordEventPending);
  return 0;
}

}  // namespace dorvane
