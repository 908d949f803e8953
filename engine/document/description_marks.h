// What paragraph and table descriptions have in common: values that one of them may not know.
#ifndef DORVANE_ENGINE_DOCUMENT_DESCRIPTION_MARKS_H_
#define DORVANE_ENGINE_DOCUMENT_DESCRIPTION_MARKS_H_

#include <algorithm>
#include <cstdint>

#include "engine/document/format_records.h"

namespace dorvane {

// The functions below loop over these members, so a mark added here is compared and filled in by
// all of them.
inline constexpr int32_t FormatMarks::*kFormatMarks[] = {
    &FormatMarks::underlined, &FormatMarks::first_superscript, &FormatMarks::bullet};

// A negative mark is unknown and agrees with anything: -1 agrees with 2, but 0 doesn't.
inline bool MarksAgree(const FormatMarks& a, const FormatMarks& b) {
  return std::ranges::all_of(kFormatMarks, [&](int32_t FormatMarks::*mark) {
    return a.*mark < 0 || b.*mark < 0 || a.*mark == b.*mark;
  });
}

// Works both ways. Two set values stay as they are, even if they differ.
inline void FillUnset(int32_t& a, int32_t& b) {
  if (a == kDocUnset) a = b;
  if (b == kDocUnset) b = a;
}

inline void FillUnsetMarks(FormatMarks& a, FormatMarks& b) {
  for (int32_t FormatMarks::*mark : kFormatMarks) FillUnset(a.*mark, b.*mark);
}

inline void TakeUnsetMarks(const FormatMarks& source, FormatMarks& target) {
  for (int32_t FormatMarks::*mark : kFormatMarks) {
    if (target.*mark == kDocUnset) target.*mark = source.*mark;
  }
}

// A negative spacing is unknown: 30 and 20 leave 20, -1 and 20 leave 20, and a source of -1
// changes nothing.
inline void TakeSmallerSpacing(int32_t source, int32_t& target) {
  if (source >= 0) target = target < 0 ? source : std::min(source, target);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_DESCRIPTION_MARKS_H_
