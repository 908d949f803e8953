/*
 * Keeps one exported text in memory and hands it out in portions, and feeds a stream to the reader
 * of such a text. The formatter and the reader take plain functions without a context, so both
 * directions pass through g_streams, and only one text and one import can exist at a time. The
 * chosen form outlives the text.
 */
#include "engine/api/format_streams.h"

#include <array>
#include <memory>

#include "engine/document/format_text.h"
#include "engine/runtime/error.h"
#include "engine/runtime/mem_buffer.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

struct {
  FormatTextForm form = FormatTextForm::kPlain;
  std::unique_ptr<MemBuffer> text;
  EngineStream* import = nullptr;  // while FaStateLoad runs
} g_streams;

void ExportPutByte(uint8_t byte) {
  constexpr int32_t kFirstBytes = 2000, kGrowthStep = 1000;
  // The buffer comes with the first byte. If none is written or it can't be created, text stays
  // null and FaExportStart answers -1.
  if (g_streams.text == nullptr) g_streams.text = MemBufferCreate(kFirstBytes, kGrowthStep);
  if (g_streams.text == nullptr || !MemBufferPutByte(*g_streams.text, byte)) {
    ReportFatalStep(FatalStepCode::kOutputBuffer);
  }
}

int32_t ImportGetByte() {
  return g_streams.import == nullptr ? -1 : g_streams.import->GetByte();
}

}  // namespace

int ExportModeSelect(int mode) {
  constexpr std::array kForms = {FormatTextForm::kPlain, FormatTextForm::kWithAliases,
                                 FormatTextForm::kWithState};
  constexpr int kAsBefore = -1;
  // This comes before the checks, so a waiting text is lost even when the mode is refused; the
  // form is then kept.
  FaExportDrop();
  if (mode == kAsBefore) return 0;
  if (mode < 0 || mode >= static_cast<int>(kForms.size())) {
    return Result(EngineError::kBadArgument);
  }
  g_streams.form = kForms[static_cast<size_t>(mode)];
  return 0;
}

int FaExportStart(int mode) {
  if (const int refused = ApiStateCheck(ApiCall::kFormatExport)) return refused;
  if (const int error = ExportModeSelect(mode)) return error;
  FaExportWrite(g_streams.form, ExportPutByte);
  return g_streams.text == nullptr ? -1 : static_cast<int>(g_streams.text->Unread().size());
}

int FaExportRead(EngineStream& stream) {
  if (const int refused = ApiStateCheck(ApiCall::kFormatExportRead)) return refused;
  if (g_streams.text == nullptr) return Result(EngineError::kNothingToOutput);
  const int copied = MemBufferCopyTo(*g_streams.text, stream);
  if (g_streams.text->Unread().empty()) FaExportDrop();
  return copied;
}

void ExportRewind() {
  if (g_streams.text != nullptr) g_streams.text->read = 0;
}

void FaExportDrop() {
  g_streams.text.reset();
}

int FaStateLoad(EngineStream& stream) {
  if (const int refused = ApiStateCheck(ApiCall::kFormatImport)) return refused;
  g_streams.import = &stream;
  FaStateRead(ImportGetByte);
  // The stream belongs to the caller, so the pointer must not outlast the call.
  g_streams.import = nullptr;
  // The reader returns nothing; a failure shows only as the fatal state.
  if (!StateHasAny(EngineState::kFatalError)) return 0;
  ForgiveDamagedData();
  return Result(EngineError::kMalformedData);
}

}  // namespace dorvane
