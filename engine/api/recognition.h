// The engine calls that recognise a loaded page.
//
// Every run needs a D_ResetRecognition of its own. While it lasts, the engine calls the interaction
// hook for each unit of work (engine/runtime/trace.h), and StopRecognition may be called from
// there. A run without memory leaves as an EngineStop; the engine must be shut down then.
#ifndef DORVANE_ENGINE_API_RECOGNITION_H_
#define DORVANE_ENGINE_API_RECOGNITION_H_

#include <cstdint>

namespace dorvane {

class ZoneSource;  // zone_row_scan.h

// Mode 1 takes coarse pages as such; another mode is the ResolutionMode to use.
int D_ResetRecognition(int mode);

// Recognises the text zones of the page, or the whole page when it has no zones. 0 or an error:
// kNoRecognitionData, kEmptyImage without a loaded image, kCancelled.
int D_Recognize();

// One text zone, or those that the source answers.
int RecognizeZone(int zone);
int RecognizeZoneLines(ZoneSource zones);

int StopRecognition();

// --- Within the engine ---

// What recognising a zone gives, until it has read something and as many characters for certain as
// are asked for; for layout analysis.
struct ZoneTrial {
  int32_t items_read = 0;
  int32_t characters_certain = 0;
  int32_t vertical_strokes = 0;  // rules and underlines
  int32_t horizontal_strokes = 0;
};
bool ZoneTrialRecognize(int zone, int32_t certain_characters, ZoneTrial& trial);

// What becomes of the glyphs that were learnt on the page.
enum class RunEnd { kDrop, kKeepTemplates, kTrial };
void RecognitionTeardown(RunEnd end);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_RECOGNITION_H_
