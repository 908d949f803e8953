#include "host/paragraphs.h"

#include <utility>

#include "engine/classify/character_codes.h"

namespace dorvane {
namespace {

struct Paragraph {
  const VELD_TZONE* zone = nullptr;
  int line_count = 0;
  bool begins_small = false;  // with a small letter
  VELD_CBOX* end = nullptr;   // of its last line
};

// Such as one that the end of a column has cut.
bool IsOneParagraph(const Paragraph& above, const Paragraph& below) {
  if (above.line_count == 1 || below.line_count == 1 || !below.begins_small) return false;
  if (above.zone == below.zone) return above.end->line_feeds <= 1;
  return !CharClassTest(above.end->character, kSentenceEnd);
}

// Zones stand apart, but for the cells of a table. In a zone, paragraphs of one line that follow
// one another closely are a list, a table or an address.
bool AreApart(const Paragraph& above, const Paragraph& below) {
  if (IsOneParagraph(above, below)) return false;
  if (above.zone != below.zone) return above.zone->kind != 'c' || below.zone->kind != 'c';
  return above.end->line_feeds > 1 || above.line_count > 1 || below.line_count > 1;
}

class ParagraphMarker {
 public:
  void AddZone(VELD_TZONE& zone) {
    current_ = {.zone = &zone};
    for (VELD_CBOX& box : zone.boxes) AddBox(box);
    EndParagraph();
    for (VELD_TZONE& cell : zone.cells) AddZone(cell);
  }

 private:
  void AddBox(VELD_CBOX& box) {
    if (box.line) {
      ++current_.line_count;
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

  Paragraph last_, current_;
  bool line_has_begun_ = false;
};

}  // namespace

void MarkParagraphs(VELD_STPAGE& page) {
  ParagraphMarker marker;
  for (VELD_TZONE& zone : page.zones) marker.AddZone(zone);
}

}  // namespace dorvane
