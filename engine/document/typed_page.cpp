/*
 * Finds the typed lines of a page. The constructor turns each line that has characters into
 * character centres and blanks, hands them all to FindTypedLines at once, and keeps the answers
 * under the address of the line, where Of looks them up. The page's lines must therefore stay
 * where they are while this object is in use.
 */
#include "engine/document/typed_page.h"

#include <algorithm>
#include <vector>

#include "engine/document/document_queries.h"

namespace dorvane {
namespace {

// Codes beyond ASCII may be of any alphabet.
char16_t PlainCode(uint8_t code) {
  constexpr uint8_t kFirstOther = 0x80;
  return code < kFirstOther ? code : 0;
}

PlacedLine Placed(const DocLine& line, int32_t top) {
  PlacedLine placed{.characters = {}, .baseline = top + line.baseline, .font_height = 0};
  const WhiteMarkup* white = line.whites.first;
  int32_t position = line.first_position;
  for (const DocChar& character : LineCharacters(line)) {
    // White runs have no position of their own: one at position 3 puts its blank before character
    // 3, and one before the first character puts none.
    for (; white != nullptr && white->position <= position; white = white->next) {
      if (!placed.characters.empty()) placed.characters.push_back({.code = u' '});
    }
    placed.characters.push_back(
        {PlainCode(character.code), (character.box.left + character.box.right + 1) / 2.0});
    placed.font_height = std::max(placed.font_height, character.box.Height());
    ++position;
  }
  return placed;
}

}  // namespace

TypedPage::TypedPage(const DocPage& page) {
  std::vector<const DocLine*> lines;
  std::vector<PlacedLine> placed;
  for (const DocZone& zone : page.zones) {
    const int32_t top = page.are_lines_relative ? zone.text_box.top : 0;
    for (const DocLine& line : zone.lines) {
      if (LineCharacters(line).empty()) continue;
      lines.push_back(&line);
      placed.push_back(Placed(line, top));
    }
  }
  // Both vectors skip the same lines, so an index means the same line in each.
  const std::vector<TypedLine> typed = FindTypedLines(placed);
  for (size_t i = 0; i < lines.size(); ++i) lines_.emplace(lines[i], typed[i]);
}

const TypedLine& TypedPage::Of(const DocLine& line) const {
  static constexpr TypedLine kNone;
  const auto found = lines_.find(&line);
  return found == lines_.end() ? kNone : found->second;
}

}  // namespace dorvane
