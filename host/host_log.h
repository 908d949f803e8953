// What the adapter writes into the host's logs: the calls with their arguments, what happens on the
// way, and the results. Nothing is formatted while the host keeps no log.
#ifndef DORVANE_HOST_HOST_LOG_H_
#define DORVANE_HOST_HOST_LOG_H_

#include <cstdint>

#include "hostkit/host_api.h"

namespace dorvane {

// Made from a function's name, it takes the place of the call with it:
//   TraceEntry("DorvaneQuit", "void");
struct LogContext {
  LogContext(const char* function_name, const char* file_name = __builtin_FILE(),
             int line_number = __builtin_LINE())
      : function(function_name), file(file_name), line(line_number) {}

  const char* function;
  const char* file;
  int line;
};

void TraceEntry(LogContext context, const char* format, ...) DORVANE_PRINTF(2, 3);
void TraceMessage(LogContext context, int32_t level, const char* format, ...) DORVANE_PRINTF(3, 4);
void TraceError(LogContext context, const char* format, ...) DORVANE_PRINTF(2, 3);

// Both answer the result.
HostResult TraceReturn(LogContext context, HostResult result, int32_t level = kLogInformation);
HostResult TraceErrorReturn(LogContext context, HostResult result);

}  // namespace dorvane

#endif  // DORVANE_HOST_HOST_LOG_H_
