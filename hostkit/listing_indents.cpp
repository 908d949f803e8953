/*
 * Cuts a run of letters into lines, a new one after each kLetterLineEnd, and has FindTypedLines()
 * judge them all together.
 */
#include "hostkit/listing_indents.h"

namespace dorvane {

std::vector<TypedLine> LinesOfListings(std::span<const LETTER> letters) {
  std::vector<PlacedLine> lines;
  bool is_new = true;
  for (const LETTER& letter : letters) {
    // The first letter gives the whole line its baseline and font height.
    if (is_new) {
      lines.push_back(
          {.characters = {}, .baseline = letter.baseline, .font_height = letter.font_height});
    }
    lines.back().characters.push_back({letter.code, letter.x + letter.width / 2.0});
    is_new = (letter.flags & kLetterLineEnd) != 0;
  }
  return FindTypedLines(lines);
}

}  // namespace dorvane
