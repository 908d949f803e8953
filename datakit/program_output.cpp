/*
 * Runs a shell command through a pipe, collects its output as raw bytes and throws unless it ends
 * with status 0.
 */
#include "datakit/program_output.h"

#include <array>
#include <cstdio>
#include <stdexcept>

namespace dorvane::datakit {

std::string OutputOf(const std::string& command) {
  FILE* output = popen(command.c_str(), "r");
  if (output == nullptr) throw std::runtime_error("can't run " + command);
  std::string text;
  std::array<char, 1 << 16> part;
  for (size_t read; (read = fread(part.data(), 1, part.size(), output)) > 0;) {
    text.append(part.data(), read);
  }
  // popen succeeds even when the shell can't find the command; that shows only here.
  if (pclose(output) != 0) throw std::runtime_error("fails: " + command);
  return text;
}

}  // namespace dorvane::datakit
