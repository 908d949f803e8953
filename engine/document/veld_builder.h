// The builder of the page-text document: it applies one token after the other. Recognition sends
// them (emission.h), and so does the reader of page text.
//
//   VeldTokenWrite({'s', {zone, left, indent, sequence}});
//   VeldCharAdd('A');
//
// Which arguments a tag has stands in veld_tags.h; here, they count from 0. Missing ones read as 0
// or "". A token that makes no sense where it stands is dropped.
#ifndef DORVANE_ENGINE_DOCUMENT_VELD_BUILDER_H_
#define DORVANE_ENGINE_DOCUMENT_VELD_BUILDER_H_

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "engine/document/veld_tags.h"

namespace dorvane {

// A number, a character or a text. The text must outlive the token.
struct VeldArg {
  VeldArg() = default;
  VeldArg(int32_t value) : kind(VeldArgKind::kNumber), number(value) {}
  VeldArg(char value) : kind(VeldArgKind::kCharacter), number(static_cast<uint8_t>(value)) {}
  VeldArg(std::string_view value) : kind(VeldArgKind::kString), text(value) {}

  VeldArgKind kind = VeldArgKind::kNone;
  int32_t number = 0;
  std::string_view text;
};

// A place on a page, or a length. Measures of a page fit 16 bits; whatever text from outside says,
// its places do, too, so that products of them with a font's measures can't overflow.
constexpr int32_t ToPlace(int32_t value) {
  return std::clamp<int32_t>(value, -INT16_MAX, INT16_MAX);
}

struct VeldToken {
  static constexpr size_t kMaxArgs = 2000;

  // Numbers come from outside, too: none is so large that sums of a few could overflow.
  int32_t Number(size_t index) const {
    constexpr int32_t kLargest = 1'000'000;
    return index < args.size() ? std::clamp(args[index].number, -kLargest, kLargest) : 0;
  }
  int32_t Place(size_t index) const { return ToPlace(Number(index)); }
  char Character(size_t index) const { return static_cast<char>(Number(index)); }
  std::string_view Text(size_t index) const {
    return index < args.size() ? args[index].text : std::string_view{};
  }

  char tag = 0;
  std::span<const VeldArg> args;
};

enum class VeldResult { kGoOn, kPageEnds, kPageDropped };
VeldResult VeldTokenWrite(const VeldToken& token);

// A character of the current line, with the box and the confidence that were told last.
void VeldCharAdd(uint8_t code);

// Blanks are left out: white runs say where there is space.
bool VeldCharIsBlank(uint8_t code);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_VELD_BUILDER_H_
