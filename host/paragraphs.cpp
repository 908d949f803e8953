#include "host/paragraphs.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/quote_codes.h"

namespace dorvane {
namespace {

struct Paragraph {
  const VELD_TZONE* zone = nullptr;
  int line_count = 0;
  int32_t left = 0;           // of its first line
  bool begins_small = false;  // with a small letter
  bool begins_speech = false;
  VELD_CBOX* end = nullptr;  // of its last line
};

bool HasOneLine(const VELD_TZONE& zone) {
  return std::ranges::count_if(zone.boxes, &VELD_CBOX::ends_line) == 1;
}

// How the first lines of a zone's paragraphs stand beside the second ones.
struct FirstLines {
  std::optional<int32_t> indent;  // where they begin, when that is to the right
  bool hang_out = false;          // they begin to the left, as in a dictionary and in many a verse
};

FirstLines FirstLinesOf(const VELD_TZONE& zone, int32_t least) {
  FirstLines lines;
  int paragraphs = 0, indented = 0, hanging = 0;  // of several lines
  const VELD_STLINE* first = nullptr;  // of a paragraph, while the line below isn't known
  bool begins_paragraph = true;
  for (const VELD_CBOX& box : zone.boxes) {
    if (box.line) {
      if (first != nullptr) {
        const int32_t indent = first->left - box.line->left;
        if (indent >= least && !lines.indent) lines.indent = first->left;
        ++paragraphs;
        indented += indent >= least;
        hanging += 2 * indent <= -least;
      }
      first = begins_paragraph ? &*box.line : nullptr;
      begins_paragraph = false;
    }
    if (!box.ends_paragraph) continue;
    first = nullptr;
    begins_paragraph = true;
  }
  // Entries of one line each look like one paragraph of several.
  lines.hang_out = hanging > indented && 4 * hanging >= paragraphs;
  return lines;
}

class ParagraphMarker {
 public:
  explicit ParagraphMarker(int32_t resolution)
      : least_indent_(ToPixels(kLeastIndent, resolution)) {}

  void AddZone(VELD_TZONE& zone) {
    current_ = {.zone = &zone};
    first_lines_ = FirstLinesOf(zone, least_indent_);
    for (VELD_CBOX& box : zone.boxes) AddBox(box);
    EndParagraph();
    for (VELD_TZONE& cell : zone.cells) AddZone(cell);
  }

 private:
  static constexpr int32_t kLeastIndent = 20;  // in 1/10 mm

  // Such as one that the end of a column has cut, be it behind its first line. Where paragraphs are
  // indented, what isn't goes on, though it begins with a name.
  bool IsOneParagraph(const Paragraph& above, const Paragraph& below) const {
    if (above.zone == below.zone) {
      return below.begins_small && above.line_count > 1 && below.line_count > 1 &&
             above.end->line_feeds <= 1;
    }
    const bool is_outside =
        first_lines_.indent && below.left + least_indent_ / 2 < *first_lines_.indent;
    return (below.begins_small || is_outside) && !HasOneLine(*above.zone) &&
           !HasOneLine(*below.zone) && !CharClassTest(above.end->character, kSentenceEnd);
  }

  // Zones stand apart, but for the cells of a table. In a zone, paragraphs of one line that follow
  // one another closely are a list, a table or an address, unless they are indented as others are
  // or somebody answers. First lines that hang out show where paragraphs begin.
  bool AreApart(const Paragraph& above, const Paragraph& below) const {
    if (IsOneParagraph(above, below)) return false;
    if (above.zone != below.zone) return above.zone->kind != 'c' || below.zone->kind != 'c';
    const bool has_room = above.end->line_feeds > 1;
    if (has_room || first_lines_.hang_out) return has_room;
    const std::optional<int32_t>& indent = first_lines_.indent;
    const bool is_indented = indent && std::abs(below.left - *indent) < least_indent_ / 2;
    const bool is_answer = below.begins_speech && CodeClosesQuote(above.end->character);
    return above.line_count > 1 || below.line_count > 1 || is_indented || is_answer;
  }

  void AddBox(VELD_CBOX& box) {
    if (box.line) {
      if (++current_.line_count == 1) current_.left = box.line->left;
      line_has_begun_ = false;
    } else if (!std::exchange(line_has_begun_, true) && current_.line_count == 1) {
      current_.begins_small = CharClassTest(box.character, kSmallLetter);
      current_.begins_speech = CodeOpensQuote(box.character);
    }
    if (!box.ends_line) return;
    current_.end = &box;
    if (box.ends_paragraph) EndParagraph();
  }

  void EndParagraph() {
    const VELD_TZONE* zone = current_.zone;
    if (current_.end != nullptr) {
      if (last_.end != nullptr) last_.end->space_follows = AreApart(last_, current_);
      last_ = current_;
    }
    current_ = {.zone = zone};
  }

  const int32_t least_indent_;
  FirstLines first_lines_;  // of the zone's paragraphs
  Paragraph last_, current_;
  bool line_has_begun_ = false;
};

}  // namespace

void MarkParagraphs(VELD_STPAGE& page) {
  ParagraphMarker marker(page.x_resolution);
  for (VELD_TZONE& zone : page.zones) marker.AddZone(zone);
}

}  // namespace dorvane
