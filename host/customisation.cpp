/*
 * Defines the program's own flags as global objects and builds file names from patterns.
 * ExpandFileNamePattern walks through the pattern once: '*' stands for a part of the page's path,
 * a field between '%' signs for a number, and other characters are copied.
 */
#include "host/customisation.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace dorvane {

IntegerFlag::IntegerFlag(const char* name, int32_t initial, const char* type)
    : THRESHOLD(name, 0, 0, type) {
  // Set before extract() and update() run, so that these find the initial value.
  value = default_value = initial;
  extract();
  update();
}

TextFlag::TextFlag(const char* name) : ARRAY_THRESHOLD(name, "", 260, 0, 0) {}

IntegerFlag dvn_fix_cyrillic("dvn_fix_cyrillic", 1, "int");
IntegerFlag dvn_load_Vie_dict("dvn_load_Vie_dict", 0, "int");
IntegerFlag dvn_vie_disables_eng("dvn_vie_disables_eng", 1, "int");
IntegerFlag dvn_vie_suspectshorteng("dvn_vie_suspectshorteng", 0, "int");
IntegerFlag dvn_correct_char_baseline("dvn_correct_char_baseline", 1, "bool_");
IntegerFlag dvn_exact_hyphen_box("dvn_exact_hyphen_box", 1, "bool_");
TextFlag dvn_save_veld("dvn_save_veld");
TextFlag dvn_debug_logfile("dvn_debug_logfile");
TextFlag _save_suspect1F("_save_suspect1F");

namespace {

struct PagePath {
  std::string_view folder;  // with its '/'
  std::string_view stem;
  std::string_view extension;  // without its dot
};

// The parts are views into `path`, so it must outlive them. "/in/scan.tif" gives "/in/", "scan"
// and "tif".
PagePath SplitPath(const std::string& path) {
  const char* name = find_name(path.c_str());
  const char* extension = find_ext(name);
  return {{path.c_str(), name}, {name, extension}, extension + (*extension == '.' ? 1 : 0)};
}

bool IsDigit(char sign) {
  return sign >= '0' && sign <= '9';
}

// "%" [ "/" prefix "/" {"/"} ] {"="} {digit} {"+"} ["*"] "%"
struct NumberField {
  size_t length = 0;  // in the pattern
  std::optional<std::string_view> prefix;
  int64_t offset = 0;  // added to the page's number
  int digits = 0;
  int width = 0;
  int auto_numbers = 0;
  bool file_name = false;
};

// `pattern` begins with '%'.
std::optional<NumberField> ReadNumberField(std::string_view pattern) {
  NumberField field;
  size_t at = 1;
  const auto take = [&](char sign) {
    if (at >= pattern.size() || pattern[at] != sign) return false;
    ++at;
    return true;
  };
  if (take('/')) {
    const size_t end = pattern.find('/', at);
    if (end == pattern.npos) return std::nullopt;
    field.prefix = pattern.substr(at, end - at);
    at = end + 1;
    while (take('/')) ++field.offset;
  }
  while (take('=')) ++field.width;
  for (; at < pattern.size() && IsDigit(pattern[at]); ++at) {
    // Held at the largest 32-bit value after each digit, so a long row of digits can't overflow
    // the 64-bit sum.
    field.offset = std::min<int64_t>(field.offset * 10 + (pattern[at] - '0'),
                                     std::numeric_limits<int32_t>::max());
    ++field.digits;
  }
  // Digits count twice, as offset and as width: "%==5%" adds 5 and pads to 3 places, so page 2
  // gives "007".
  field.width += field.digits;
  while (take('+')) ++field.auto_numbers;
  if (field.offset == 0) field.file_name = take('*');
  // Without the closing '%' this is no field, and the caller copies the first '%' as it is.
  if (!take('%')) return std::nullopt;
  field.length = at;
  return field;
}

std::string PaddedWithZeros(std::string text, int width) {
  const size_t wanted = static_cast<size_t>(width);
  if (text.size() < wanted) text.insert(0, wanted - text.size(), '0');
  return text;
}

std::string ExpandNumberField(const NumberField& field, int32_t page_number, const PagePath& path) {
  int64_t value = page_number;
  // Each '+' uses up one automatic number, and the last one taken replaces the page's number.
  for (int i = 0; i < field.auto_numbers; ++i) value = Glob::AutoNum++;
  std::string text;
  int width = field.width;
  if (!field.prefix) {
    value += field.offset;
  } else if (field.digits > 0 || value != 0) {
    text = *field.prefix;
    value += field.offset;
  } else {
    // Number 0 gets neither prefix nor digits: for scan.tif, "*%/-/%" gives "scan" on page 0 and
    // "scan-1" on page 1.
    width = 0;
  }
  if (field.file_name) return text + PaddedWithZeros(std::string(path.stem), width);
  if (value == 0 && width == 0) return text;
  return text + PaddedWithZeros(std::to_string(value), width);
}

}  // namespace

std::string ExpandFileNamePattern(const std::string& page_path, int32_t page_number,
                                  std::string_view pattern) {
  const PagePath path = SplitPath(page_path);
  std::string result;
  for (size_t i = 0; i < pattern.size(); ++i) {
    const char sign = pattern[i];
    if (sign == '*') {
      const char next = i + 1 < pattern.size() ? pattern[i + 1] : '\0';
      if (next == '/' || next == '\\') {
        result += path.folder;
        ++i;
      } else {
        result += i > 0 && pattern[i - 1] == '.' ? path.extension : path.stem;
      }
      continue;
    }
    if (sign == '%') {
      if (const auto field = ReadNumberField(pattern.substr(i))) {
        result += ExpandNumberField(*field, page_number, path);
        // One less than the field's length, as the loop adds the last step.
        i += field->length - 1;
        continue;
      }
    }
    result += sign;
  }
  return result;
}

}  // namespace dorvane
