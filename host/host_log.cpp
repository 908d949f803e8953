#include "host/host_log.h"

namespace dorvane {
namespace {

struct CallFormat {
  const char* prefix;
  const char* suffix;
};
constexpr CallFormat kEntry = {"[%i]>%s(", ");"};
constexpr CallFormat kMessage = {"[%i] %s:", ""};

void Write(int module, const CallFormat& call, const LogContext& context, int32_t level,
           const char* format, va_list arguments) {
  LogModule* log = g_RecLogModules[module];
  if (log == nullptr) return;
  log->RecordCall(call.prefix, RmGetSID4Log(), context.function, format, arguments, call.suffix,
                  level, context.file, context.line);
}

HostResult WriteReturn(int module, const LogContext& context, int32_t level, HostResult result) {
  if (LogModule* log = g_RecLogModules[module]) {
    log->RecordReturn("[%i] %s Return 0x%x", RmGetSID4Log(), context.function,
                      static_cast<uint32_t>(result), level, context.file, context.line);
  }
  return result;
}

}  // namespace

void TraceEntry(LogContext context, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Write(kInformationLogModule, kEntry, context, kLogInformation, format, arguments);
  va_end(arguments);
}

void TraceMessage(LogContext context, int32_t level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Write(kInformationLogModule, kMessage, context, level, format, arguments);
  va_end(arguments);
}

void TraceError(LogContext context, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Write(kErrorLogModule, kMessage, context, kLogError, format, arguments);
  va_end(arguments);
}

HostResult TraceReturn(LogContext context, HostResult result, int32_t level) {
  return WriteReturn(kInformationLogModule, context, level, result);
}

HostResult TraceErrorReturn(LogContext context, HostResult result) {
  return WriteReturn(kErrorLogModule, context, kLogError, result);
}

std::string Utf8(std::u16string_view text) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    char32_t code = text[i];
    if (code >= 0xD800 && code < 0xE000) {
      const bool is_pair =
          code < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000;
      code = is_pair ? 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00) : 0xFFFD;
    }
    const auto add = [&](char32_t byte) { result += static_cast<char>(byte); };
    if (code < 0x80) {
      add(code);
      continue;
    }
    if (code < 0x800) {
      add(0xC0 | code >> 6);
    } else {
      if (code < 0x10000) {
        add(0xE0 | code >> 12);
      } else {
        add(0xF0 | code >> 18);
        add(0x80 | (code >> 12 & 0x3F));
      }
      add(0x80 | (code >> 6 & 0x3F));
    }
    add(0x80 | (code & 0x3F));
  }
  return result;
}

}  // namespace dorvane
