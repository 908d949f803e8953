// Which characters look alike, so that a figure, a capital and a small letter are taken for each
// other.
#ifndef DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_FORMS_H_
#define DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_FORMS_H_

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <optional>
#include <string_view>

namespace dorvane {

// An i belongs to them when its dot has run into its stem.
inline constexpr std::string_view kLookAlikes[] = {"1Ili", "0Oo", "58SB"};
inline constexpr size_t kFamilies = std::size(kLookAlikes);
inline constexpr size_t kStrokes = 0, kRounds = 1, kTwins = 2;
inline constexpr size_t kMostForms = 4;
static_assert(std::ranges::max(kLookAlikes, {}, &std::string_view::size).size() <= kMostForms);
inline constexpr char kUndottedI = 'i';

// In the alphabet that is read, as others have round letters of their own.
std::string_view FormsOf(size_t family);

struct LookAlike {
  size_t family, form;
};

std::optional<LookAlike> LookAlikeOf(char reading);

// An i without a dot of its own may be an I, but is no other stroke. Whether an O is a small one,
// another judge tells (case_judge.h).
bool MayBeMeant(const LookAlike& read, size_t form);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_FORMS_H_
