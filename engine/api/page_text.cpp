#include "engine/api/page_text.h"

#include <memory>

#include "engine/classify/code_page_table.h"
#include "engine/document/document_lifetime.h"
#include "engine/document/emission.h"
#include "engine/document/finalisation.h"
#include "engine/document/page_document.h"
#include "engine/document/veld_text_reader.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/runtime/trace.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr auto kBusy = EngineState::kWritingOutput | EngineState::kAnalysingPageText;

// While recognition runs, the text of a zone may be had that is recognised by itself; a compound
// one must be finished.
int TextStateCheck() {
  if (!StateHasAny(EngineState::kRecognizing)) return ApiStateCheck(ApiCall::kPageText);
  const int zone = StatusGet(StatusWord::kZoneInWork);
  const bool is_ready =
      zone > 0 && (!ZoneTypeIsCompound(zone) || ZoneTestFlags(zone, ZoneFlag::kFinished));
  return is_ready ? 0 : Result(EngineError::kNotAllowed);
}

bool IsFormat(OutputFormat format) {
  switch (format) {
    case OutputFormat::kPlainText0:
    case OutputFormat::kVeld:
    case OutputFormat::kVeldColumns:
    case OutputFormat::kVeldLayout:
    case OutputFormat::kPostScript:
    case OutputFormat::kPlainText:
    case OutputFormat::kPdf:
    case OutputFormat::kPlainText105:
    case OutputFormat::kPlainText106:
    case OutputFormat::kHtml:
    case OutputFormat::kHtml108:
    case OutputFormat::kHtml109:
    case OutputFormat::kHtml110:
      return true;
  }
  return false;
}

// The column layout makes its own analysis, PDF takes the text as it is, all others need it.
int PrepareText(OutputFormat format) {
  if (const int code_page = PageDocumentCodePage();
      format == OutputFormat::kPlainText && code_page != 0 && code_page != kWesternCodePage) {
    return Result(EngineError::kWrongCodePage);
  }
  const bool is_analysed = StateHasAny(EngineState::kPageTextAnalysed);
  if (format == OutputFormat::kPdf) return 0;
  if (format != OutputFormat::kVeldColumns) {
    if (!is_analysed) return Result(EngineError::kNotAllowed);
    return IsFormat(format) ? 0 : Result(EngineError::kBadArgument);
  }
  if (is_analysed) return Result(EngineError::kBadArgument);
  EmitStateReset();
  FinalizePageDocument(Finalisation::kOutput);
  return 0;
}

// What page text changes beside its page, as it was before the first piece.
struct BeforeText {
  DocumentHead head = CurrentDocument();
  int32_t plain_layout = SettingGet(Setting::kPlainLayout);
  int32_t keep_zone_layout = SettingGet(Setting::kKeepZoneLayout);
  int32_t boxes_in_pixels = SettingGet(Setting::kBoxesInPixels);
};
std::unique_ptr<const BeforeText> g_before_text;  // while the page is incomplete

void DropLoadedText() {
  PageDocumentClear();
  VeldTextReaderReset();
  static_cast<DocumentHead&>(CurrentDocument()) = g_before_text->head;
  SettingSet(Setting::kPlainLayout, g_before_text->plain_layout);
  SettingSet(Setting::kKeepZoneLayout, g_before_text->keep_zone_layout);
  SettingSet(Setting::kBoxesInPixels, g_before_text->boxes_in_pixels);
}

// True when the host has closed the output.
bool OutputIsClosed() {
  if (!StateHasAny(EngineState::kOutputCloseRequested)) return false;
  PageDocumentClear();
  PageTextBufferFree();
  StateClear(EngineState::kOutputCloseRequested);
  return true;
}

}  // namespace

int D_AnalyzePageText() {
  if (const int refused = TextStateCheck()) return refused;
  const StateScope analysing(EngineState::kAnalysingPageText);
  EmitStateReset();
  FinalizePageDocument(Finalisation::kAnalysis);
  StateSet(EngineState::kPageTextAnalysed);
  if (!StateHasAny(EngineState::kCancelRequested)) return 0;
  StateClear(EngineState::kCancelRequested);
  return Result(EngineError::kCancelled);
}

int D_GetPageText(EngineStream& stream, const PageTextRequest& request) {
  if (const int refused = TextStateCheck()) return refused;
  if (const int refused = PrepareText(request.format)) return refused;
  StatusSet(StatusWord::kOutputPage, request.page);
  if (OutputIsClosed()) return Result(EngineError::kNothingToOutput);
  const StateScope writing(EngineState::kWritingOutput);
  // Some of the zones don't show how the document was laid out. A host that wants the layout of its
  // next page says so again.
  if (!request.zones.empty()) {
    SettingSet(Setting::kDocumentLayout, 0);
    CurrentDocument().page.flags &= ~uint32_t{kLayoutMatters};
  }
  WritePageText(request);
  const bool is_cut = StateHasAny(EngineState::kFatalError);
  if (OutputIsClosed() || is_cut || PageTextPending() == 0) {
    return Result(EngineError::kNothingToOutput);
  }
  return PageTextCopyTo(stream);
}

int LoadPageText(EngineStream& stream, bool starts_page) {
  if (const int refused = ApiStateCheck(ApiCall::kLoadPageText)) return refused;
  const StateScope loading(EngineState::kLoadingPageText);
  if (starts_page) {
    if (PageDocumentHasPage()) return Result(EngineError::kNothingToOutput);
    VeldTextReaderReset();
    g_before_text.reset();
  }
  // Hosts may go on with the pieces of a text that was refused.
  if (g_before_text == nullptr) g_before_text = std::make_unique<BeforeText>();
  bool is_complete = false;
  for (int byte = 0; !is_complete && (byte = stream.GetByte()) >= 0;) {
    is_complete = VeldTextRead(static_cast<uint8_t>(byte));
  }
  const bool is_damaged = StateHasAny(EngineState::kFatalError);
  if (is_damaged) {
    DropLoadedText();
    ForgiveDamagedData();
  }
  if (is_damaged || is_complete) g_before_text.reset();
  return is_damaged ? Result(EngineError::kMalformedData) : is_complete ? 0 : 1;
}

int CloseOutput() {
  if (const int refused = ApiStateCheck(ApiCall::kCloseOutput)) return refused;
  PageOutputReset();
  return 0;
}

void PageOutputReset() {
  if (StateHasAny(kBusy)) {
    StateSet(EngineState::kOutputCloseRequested);
  } else {
    EmitStateReset();
    PageDocumentClear();
    StateClear(EngineState::kOutputCloseRequested);
  }
  PageTextBufferFree();
}

}  // namespace dorvane
