// Word events tell a host that wants it (Setting::kReportWordEvents) about single words while
// recognition runs.
//
// An event fills the one record that the engine keeps and calls the interaction hook. Only from
// inside the hook can the host read it, with WordEventGet; an event that is not read is lost.
#ifndef DORVANE_ENGINE_RUNTIME_WORD_EVENT_H_
#define DORVANE_ENGINE_RUNTIME_WORD_EVENT_H_

#include <cstdint>
#include <string_view>

#include "engine/runtime/rect.h"

namespace dorvane {

enum class WordEventKind : uint32_t {
  kInWork = 1,     // a pass looks at the word, or has done so
  kFinished = 2,   // with its text
  kLeftQueue = 3,  // just before kFinished
  kPrepared = 4,   // before its first pass
};

// The host reads this record byte for byte.
struct WordEventRecord {
  WordEventKind kind;
  int32_t top;
  int32_t bottom;
  int32_t left;
  int32_t right;
  int32_t value;  // this and the text are those of the last finished word
  char text[44];  // in the engine's code page, at most 43 bytes and a zero
};
static_assert(sizeof(WordEventRecord) == 68);

// Whether an event would reach the host; ask before putting a text together.
bool WordEventsEnabled();

void ReportBoxEvent(WordEventKind kind, const Rect& box);

// `text` holds the first guess of each letter, "~" for a letter without one; what does not fit into
// the record is cut off.
void ReportWordEvent(const Rect& box, int32_t value, std::string_view text);

// An engine call: kNotAllowed unless an event is waiting.
int WordEventGet(WordEventRecord& record);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_WORD_EVENT_H_
