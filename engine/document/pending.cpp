#include "engine/document/pending.h"

#include "engine/document/emission.h"
#include "engine/document/page_document.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

const RecognitionStandIn* g_stand_in = nullptr;

}  // namespace

void SetRecognitionStandIn(const RecognitionStandIn* stand_in) {
  g_stand_in = stand_in;
}
const RecognitionStandIn* GetRecognitionStandIn() {
  return g_stand_in;
}

// There is no page document yet, and no word ever reaches it.
int EmitSessionStart() {
  return 0;
}
void EmitSessionEnd() {}
void EmitPageText() {
  if (g_stand_in != nullptr && g_stand_in->recognise) g_stand_in->recognise();
}
void EmitStateReset() {
  StateClear(EngineState::kPageTextAnalysed);
}
void PageDocumentClear() {}
bool PageDocumentHasPage() {
  return false;
}
int PageDocumentCodePage() {
  return 0;
}
void FinalizePageDocument(Finalisation) {}

// Page text that is loaded goes nowhere.
void VeldTextReaderReset() {}
bool VeldTextRead(uint8_t) {
  return false;
}
void VeldTextReaderFree() {}

}  // namespace dorvane
