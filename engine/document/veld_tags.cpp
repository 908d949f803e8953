#include "engine/document/veld_tags.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace dorvane {
namespace {

struct VeldTag {
  char letter;
  std::string_view kinds;  // 's' string, 'n' number, 'c' character
};

// Those of each character come first.
constexpr VeldTag kVeldTagTable[] = {
    {'Y', "nnnn"},       {'q', "n"},          {'l', "snnnnn"},     {'c', "n"},
    {'e', "n"},          {'f', "nsccncnnnn"}, {'r', "nncncnnncn"}, {'h', "nnnnn"},
    {'a', "scs"},        {'d', "s"},          {'p', "ncncnnnnnn"}, {'g', "nnnnnc"},
    {'t', "nnnncsssnn"}, {'x', "nnnnnnnsnn"}, {'s', "nnnnncnnn"},  {'y', "nnnnc"},
    {'i', "s"},          {'b', "nnnnnn"},     {'X', "n"},          {'w', "n"},
    {'v', "n"},          {'R', "n"},          {'u', "nnnnnn"},     {'k', "cnnnnnnnnn"},
    {'j', "nnnnnnnnnn"}, {'o', "nnnnnnnnnn"}, {'n', "nnnnnnnn"},   {'G', "nnnnnnnnnn"},
    {'O', "nnnnnnnnnn"}, {'D', "nnnnnnnnnn"}, {'m', "nnnnnnnnnn"}, {'V', "nn"},
    {'N', "c"},          {'P', "n"},          {'C', "nn"},
};
constexpr size_t kListedKinds = 10;

}  // namespace

VeldArgKind VeldTagArgKind(char tag, size_t index) {
  const VeldTag* found = std::ranges::find(kVeldTagTable, tag, &VeldTag::letter);
  if (found == std::end(kVeldTagTable)) return VeldArgKind::kNone;
  if (index >= kListedKinds) return VeldArgKind::kNumber;
  if (index >= found->kinds.size()) return VeldArgKind::kNone;
  switch (found->kinds[index]) {
    case 's':
      return VeldArgKind::kString;
    case 'c':
      return VeldArgKind::kCharacter;
    default:
      return VeldArgKind::kNumber;
  }
}

}  // namespace dorvane
