#include "host/paragraphs.h"

#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/classify/character_codes.h"

namespace dorvane {
namespace {

struct Paragraph {
  const VELD_TZONE* zone = nullptr;
  int line_count = 0;
  int32_t left = 0;           // of its first line
  bool begins_small = false;  // with a small letter
  VELD_CBOX* end = nullptr;   // of its last line
};

// Such as one that the end of a column has cut.
bool IsOneParagraph(const Paragraph& above, const Paragraph& below) {
  if (above.line_count == 1 || below.line_count == 1 || !below.begins_small) return false;
  if (above.zone == below.zone) return above.end->line_feeds <= 1;
  return !CharClassTest(above.end->character, kSentenceEnd);
}

// Where paragraphs of several lines begin, when that is to the right of their other lines.
std::optional<int32_t> IndentOf(const VELD_TZONE& zone, int32_t least) {
  const VELD_STLINE* first = nullptr;  // of a paragraph, while the line below isn't known
  bool begins_paragraph = true;
  for (const VELD_CBOX& box : zone.boxes) {
    if (box.line) {
      if (first != nullptr && first->left - box.line->left >= least) return first->left;
      first = begins_paragraph ? &*box.line : nullptr;
      begins_paragraph = false;
    }
    if (!box.ends_paragraph) continue;
    first = nullptr;
    begins_paragraph = true;
  }
  return std::nullopt;
}

class ParagraphMarker {
 public:
  explicit ParagraphMarker(int32_t resolution)
      : least_indent_(ToPixels(kLeastIndent, resolution)) {}

  void AddZone(VELD_TZONE& zone) {
    current_ = {.zone = &zone};
    indent_ = IndentOf(zone, least_indent_);
    for (VELD_CBOX& box : zone.boxes) AddBox(box);
    EndParagraph();
    for (VELD_TZONE& cell : zone.cells) AddZone(cell);
  }

 private:
  static constexpr int32_t kLeastIndent = 20;  // in 1/10 mm

  // Zones stand apart, but for the cells of a table. In a zone, paragraphs of one line that follow
  // one another closely are a list, a table or an address, unless they are indented as others are.
  bool AreApart(const Paragraph& above, const Paragraph& below) const {
    if (IsOneParagraph(above, below)) return false;
    if (above.zone != below.zone) return above.zone->kind != 'c' || below.zone->kind != 'c';
    const bool is_indented = indent_ && std::abs(below.left - *indent_) < least_indent_ / 2;
    return above.end->line_feeds > 1 || above.line_count > 1 || below.line_count > 1 || is_indented;
  }

  void AddBox(VELD_CBOX& box) {
    if (box.line) {
      if (++current_.line_count == 1) current_.left = box.line->left;
      line_has_begun_ = false;
    } else if (!std::exchange(line_has_begun_, true) && current_.line_count == 1) {
      current_.begins_small = CharClassTest(box.character, kSmallLetter);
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
  std::optional<int32_t> indent_;  // of the zone's paragraphs
  Paragraph last_, current_;
  bool line_has_begun_ = false;
};

}  // namespace

void MarkParagraphs(VELD_STPAGE& page) {
  ParagraphMarker marker(page.x_resolution);
  for (VELD_TZONE& zone : page.zones) marker.AddZone(zone);
}

}  // namespace dorvane
