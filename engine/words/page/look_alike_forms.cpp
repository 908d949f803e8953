/*
 * Finds the family of a character and its place there, and tells which other places it may stand
 * for. A place means the same in each alphabet, so the rounds must keep their order: zero,
 * capital, small.
 */
#include "engine/words/page/look_alike_forms.h"

#include "engine/classify/code_page_table.h"
#include "engine/classify/text_characters.h"
#include "engine/runtime/status.h"

namespace dorvane {

std::string_view FormsOf(size_t family) {
  if (family != kRounds) return kLookAlikes[family];
  switch (StatusGet(StatusWord::kCodePage)) {
    case kCyrillicCodePage:
      return "0\xCE\xEE";
    case kGreekCodePage:
      return "0\xCF\xEF";
    default:
      return kLookAlikes[family];
  }
}

std::optional<LookAlike> LookAlikeOf(char reading) {
  for (size_t family = 0; family < kFamilies; ++family) {
    const size_t form = FormsOf(family).find(reading);
    if (form != std::string_view::npos) return LookAlike{family, form};
  }
  return std::nullopt;
}

bool MayBeMeant(const LookAlike& read, size_t form) {
  const std::string_view forms = kLookAlikes[read.family];
  // What was read may always be meant, and a place beyond the family never.
  if (form >= forms.size() || form == read.form) return form < forms.size();
  if (read.family == kStrokes) {
    return forms[read.form] == kUndottedI ? forms[form] == 'I' : forms[form] != kUndottedI;
  }
  // Only figures and letters are exchanged: a 5 may be an S or B, but not an 8.
  return IsFigure(forms[form]) != IsFigure(forms[read.form]);
}

}  // namespace dorvane
