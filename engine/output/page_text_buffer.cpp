/*
 * Gathers what the page writers produce in one growing buffer that they all share, made at the
 * first write. Each write passes through Put, which asks for a fatal step when less is taken than
 * was given. The unread part can be measured, cut back from its end or copied to a stream.
 */
#include "engine/output/page_text_buffer.h"

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdio>
#include <memory>

#include "engine/runtime/mem_buffer.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

constexpr int32_t kFirstBytes = 2000;
constexpr int32_t kGrowthStep = 1000;

std::unique_ptr<MemBuffer> g_buffer;

int Put(const void* data, int size, int count) {
  if (g_buffer == nullptr) g_buffer = MemBufferCreate(kFirstBytes, kGrowthStep);
  const int written = g_buffer == nullptr ? 0 : MemBufferWrite(*g_buffer, data, size, count);
  if (written < count) ReportFatalStep(FatalStepCode::kOutputBuffer);
  return written;
}

}  // namespace

int PageTextPutByte(uint8_t byte) {
  return Put(&byte, 1, 1);
}

int PageTextPutUnit(char16_t unit) {
  const uint8_t bytes[] = {static_cast<uint8_t>(unit), static_cast<uint8_t>(unit >> 8)};
  return Put(bytes, 2, 1);
}

void PageTextPut(std::string_view text) {
  Put(text.data(), 1, static_cast<int>(text.size()));
}

void PageTextPrint(const char* format, ...) {
  std::array<char, 256> text;
  va_list arguments;
  va_start(arguments, format);
  const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
  va_end(arguments);
  // vsnprintf answers the length of the whole text, or a negative number on failure. The clamp
  // keeps 0 to 255: a text of 300 characters is cut to its first 255.
  PageTextPut({text.data(), std::min(static_cast<size_t>(std::max(length, 0)), text.size() - 1)});
}

int PageTextPending() {
  return g_buffer == nullptr ? 0 : static_cast<int>(g_buffer->Unread().size());
}

EngineString PageTextTakeBack(int kept) {
  if (PageTextPending() <= kept) return {};
  const std::span<const uint8_t> taken = g_buffer->Unread().subspan(static_cast<size_t>(kept));
  EngineString text(taken.begin(), taken.end());
  // The copy above must come first, as the next write goes over these bytes.
  g_buffer->write -= taken.size();
  return text;
}

int PageTextCopyTo(EngineStream& stream) {
  return g_buffer == nullptr ? 0 : MemBufferCopyTo(*g_buffer, stream);
}

void PageTextBufferFree() {
  g_buffer.reset();
}

}  // namespace dorvane
