/*
 * Writes calls, messages and results into the host's logs, of which g_RecLogModules holds one for
 * information and one for errors. The variadic functions collect their arguments in a va_list and
 * hand it to Write; those that answer a result go through WriteReturn. Both do nothing but return
 * when the log's entry is null.
 */
#include "host/host_log.h"

#include <new>

namespace dorvane {
namespace {

// What goes around the formatted arguments. The prefix has places for the number from RmGetSID4Log
// and for the function's name, which Write passes in this order.
struct CallFormat {
  const char* prefix;
  const char* suffix;
};
constexpr CallFormat kEntry = {"[%i]>%s(", ");"};
constexpr CallFormat kMessage = {"[%i] %s:", ""};

void Write(int module, const CallFormat& call, const LogContext& context, int32_t level,
           const char* format, va_list arguments) {
  // Looked up at each call, so a log that the host adds or takes away counts from the next line
  // on.
  LogModule* log = g_RecLogModules[module];
  if (log == nullptr) return;
  try {
    log->RecordCall(call.prefix, RmGetSID4Log(), context.function, format, arguments, call.suffix,
                    level, context.file, context.line);
  } catch (const std::bad_alloc&) {
    // The line is lost. What it tells of may well be that there is no memory.
  }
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

}  // namespace dorvane
