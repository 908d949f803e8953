// Logs, and the small helpers for text and files.
#include <cstdlib>
#include <cstring>
#include <memory>

#include "hostkit/host_api.h"
#include "hostkit/host_setup.h"

namespace dorvane {
namespace {

// Formats in two passes: the first vsnprintf only measures, the second writes. One pass uses up a
// va_list, so the copy has to be taken before the first. A failed measurement gives a negative
// length and ends as an empty text.
std::string FormattedList(const char* format, va_list arguments) {
  va_list again;
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, arguments);
  std::string text(length > 0 ? static_cast<size_t>(length) : 0, '\0');
  // The size counts the terminating null, which lands on the string's own terminator and so stays
  // in bounds.
  std::vsnprintf(text.data(), text.size() + 1, format, again);
  va_end(again);
  return text;
}

std::string Formatted(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  std::string text = FormattedList(format, arguments);
  va_end(arguments);
  return text;
}

class LogFile final : public LogModule {
 public:
  // With line buffering each finished line leaves the buffer at once, so the last messages before
  // a crash aren't lost.
  explicit LogFile(std::FILE* file) : file_(file) { std::setvbuf(file_, nullptr, _IOLBF, 4096); }
  ~LogFile() override {
    // stderr belongs to the process and must stay open after the log is gone.
    if (file_ != stderr) std::fclose(file_);
  }

  void Record(int32_t level, const char* file, int32_t line, const char* format, ...) override {
    va_list arguments;
    va_start(arguments, format);
    Write(level, file, line, FormattedList(format, arguments));
    va_end(arguments);
  }

  // Both formats of these two come from the module that logs, never from outside.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
  void RecordCall(const char* prefix, int32_t session, const char* function, const char* format,
                  va_list arguments, const char* suffix, int32_t level, const char* file,
                  int32_t line) override {
    // The prefix is a format that takes the session and the function name, in this order. The
    // suffix is appended as plain text, so a percent sign in it does no harm.
    Write(level, file, line,
          Formatted(prefix, session, function) + FormattedList(format, arguments) + suffix);
  }

  void RecordReturn(const char* format, int32_t session, const char* function, uint32_t result,
                    int32_t level, const char* file, int32_t line) override {
    Write(level, file, line, Formatted(format, session, function, result));
  }
#pragma GCC diagnostic pop

 private:
  void Write(int32_t level, const char* file, int32_t line, const std::string& text) {
    std::fprintf(file_, "%s%s:%d: %s\n", level == kLogError ? "error: " : "", find_name(file), line,
                 text.c_str());
  }

  std::FILE* file_;
};

std::unique_ptr<LogFile>& OpenLog() {
  static std::unique_ptr<LogFile> log;
  return log;
}

}  // namespace

// A null slot means that messages of this kind are dropped. The pointers are borrowed from
// OpenLog(), and two slots may share one log.
LogModule* g_RecLogModules[kLogModuleCount] = {};

// The path "-" selects stderr. The earlier log is closed first, so after a result of false nothing
// is logged at all.
bool OpenHostLog(const std::string& path, HostLogDetail detail) {
  CloseHostLog();
  std::FILE* file = path == "-" ? stderr : fopenU8(path.c_str(), "w");
  if (file == nullptr) return false;
  OpenLog() = std::make_unique<LogFile>(file);
  g_RecLogModules[kErrorLogModule] = OpenLog().get();
  if (detail == HostLogDetail::kEverything) {
    g_RecLogModules[kInformationLogModule] = OpenLog().get();
  }
  return true;
}

void CloseHostLog() {
  // The slots are cleared before the log is destroyed, so none of them is left pointing to a
  // deleted object.
  for (LogModule*& module : g_RecLogModules) module = nullptr;
  OpenLog().reset();
}

int32_t RmGetSID4Log() {
  return kGetSID();
}

// Hands back the code it was given, so a caller can log and return an error in one expression.
uint32_t _kHostSetError(uint32_t code, int32_t /*reserved*/, const void* /*reserved2*/,
                        int32_t /*reserved3*/, const char* file, int32_t line) {
  if (LogModule* log = g_RecLogModules[kErrorLogModule]) {
    log->Record(kLogError, file, line, "host error 0x%x", code);
  }
  return code;
}

void kHostFree(void* block) {
  std::free(block);
}

// The filler is called twice: with no buffer it tells the length without the terminating null,
// then it fills a buffer whose size includes it.
buff_of<char>::buff_of(Filler filler) {
  text_.resize(filler(nullptr, 0));
  filler(text_.data(), text_.size() + 1);
}

buff_of<char>& buff_of<char>::add(std::string_view text) {
  text_ += text;
  return *this;
}

const char* find_name(const char* path) {
  const char* separator = std::strrchr(path, '/');
  return separator == nullptr ? path : separator + 1;
}

// The dot is part of the result: "page.tif" gives ".tif". Without a dot the result is the empty
// end of the name, not null, so it can be compared without a check.
const char* find_ext(const char* name) {
  const char* dot = std::strrchr(name, '.');
  return dot == nullptr ? name + std::strlen(name) : dot;
}

std::FILE* fopenU8(const char* path, const char* mode) {
  return std::fopen(path, mode);
}

}  // namespace dorvane
