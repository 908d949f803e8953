/*
 * Turns a stream of bytes into lines, and each line into a keyword with its numbers. Next() drops
 * comments and blank lines and has the first other line split up. The keyword and the text are
 * views into the line buffer, so they hold only until Next() is called again.
 */
#include "engine/document/format_text_reader.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <optional>

#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

constexpr std::string_view kBlanks = " \t";

// Digits behind an optional '-'. Numbers that are too large end at the largest one.
std::optional<int32_t> NumberOf(std::string_view word) {
  const bool is_negative = word.starts_with('-');
  const std::string_view digits = word.substr(is_negative ? 1 : 0);
  if (digits.find_first_not_of("0123456789") != digits.npos) return std::nullopt;
  int32_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // from_chars leaves the number untouched in this case. The sign comes later, so the lowest
  // result is -2147483647. A lone '-' gives 0.
  if (error == std::errc::result_out_of_range) number = std::numeric_limits<int32_t>::max();
  return is_negative ? -number : number;
}

}  // namespace

bool FormatTextReader::Next() {
  while (FaLineRead()) {
    const std::string_view line(line_.data(), length_);
    if (line.starts_with('#') || line.find_first_not_of(kBlanks) == line.npos) continue;
    FaTokenize();
    return true;
  }
  return false;
}

// A last line without its end doesn't count.
bool FormatTextReader::FaLineRead() {
  length_ = 0;
  for (int32_t byte = get_(); byte >= 0; byte = get_()) {
    // The byte that finds the buffer full is dropped: of 301 letters, the last is lost.
    if (byte == '\n' || length_ == kLongestLine) {
      if (length_ > 0 && line_[length_ - 1] == '\r') --length_;
      return true;
    }
    line_[length_++] = static_cast<char>(byte);
  }
  return false;
}

void FormatTextReader::FaTokenize() {
  std::string_view line(line_.data(), length_);
  line.remove_prefix(std::min(line.find_first_not_of(kBlanks), line.size()));
  const size_t sign = line.find('=');
  keyword_ = line.substr(0, std::min(sign, kLongestKeyword));
  text_ = {};
  value_count_ = 0;
  // Without a '=' close enough, the start of the line is the keyword and there are no values.
  if (sign == line.npos || sign > kLongestKeyword) return;
  text_ = line.substr(sign + 1);
  if (keyword_ == "VERSION" && text_ != kFormatTextVersion) {
    ReportFatalStep(FatalStepCode::kFormatAnalysisVersion);
  }
  // Counts as one value, so that Is("name", 1) holds whatever the name contains.
  if (keyword_ == "name") {
    value_count_ = 1;
    values_[0] = 0;
    return;
  }
  std::string_view rest = text_;
  while (value_count_ < kMostValues) {
    const size_t start = rest.find_first_not_of(kBlanks);
    if (start == rest.npos) return;
    rest.remove_prefix(start);
    const std::string_view word = rest.substr(0, rest.find_first_of(kBlanks));
    const std::optional<int32_t> number = NumberOf(word);
    // The first word that isn't a number ends the values; those before it stay.
    if (!number.has_value()) return;
    values_[value_count_++] = *number;
    rest.remove_prefix(word.size());
  }
}

}  // namespace dorvane
