// What format analysis has found on a page, as layers of an Overlay:
//
//   DrawFormat(picture, CurrentDocument().page, 300);
//
// Paragraphs are blue boxes, centred ones purple, with their number among the document's and the
// gap behind a label; lists have orange bars. Blocks are green, with their columns.
#ifndef DORVANE_TESTKIT_FORMAT_LAYERS_H_
#define DORVANE_TESTKIT_FORMAT_LAYERS_H_

#include <algorithm>
#include <string>

#include "engine/document/document_queries.h"
#include "testkit/overlay.h"

namespace dorvane::testkit {

// Works on one zone: it holds the picture and the zone by reference, so both must outlive it, and
// converts the zone's own coordinates into pixels of the picture.
class FormatLayers {
 public:
  FormatLayers(Overlay& picture, const DocZone& zone, int dpi)
      : picture_(picture), zone_(zone), dpi_(dpi) {}

  void Draw() {
    for (const LineGroup* group = zone_.groups; group != nullptr; group = group->next) {
      DrawParagraph(*group);
    }
    // A zone may have no blocks at all; its paragraphs are drawn even then.
    if (zone_.blocks == nullptr) return;
    for (const LineBlock* block : zone_.blocks->blocks) DrawBlock(*block);
  }

 private:
  // Lines are relative to their zone by then.
  double X(int32_t x) const { return Pixels(x + zone_.line_left); }
  // The two axes have different origins: x counts from the line edge of the zone, y from the top
  // of its text box.
  double Y(int32_t y) const { return Pixels(y + zone_.text_box.top); }
  // An inch has 254 tenths of a millimetre, so at 300 dpi a length of 127 becomes 150 pixels.
  // Dividing by a double keeps the fraction until BoxAround cuts it off.
  double Pixels(int32_t tenths_of_mm) const { return tenths_of_mm * dpi_ / 254.0; }

  Rect BoxAround(const DocLine& first, const DocLine& last, int32_t left, int32_t right) const {
    const int32_t top = first.baseline - DocFontCoreHeight(first.main_font);
    const int32_t bottom = last.baseline + DocFontEdgeHeight(last.main_font);
    return {static_cast<int32_t>(X(left)), static_cast<int32_t>(Y(top)),
            static_cast<int32_t>(X(right)), static_cast<int32_t>(Y(bottom))};
  }

  // The group needs a first line and a member. The box covers the lines from the first one to the
  // line its member points at.
  void DrawParagraph(const LineGroup& group) {
    const LineGroupMember& member = *group.members;
    const PpdRecord& paragraph = *member.paragraph;
    int32_t left = group.first_line->left, right = group.first_line->right;
    // Stops at the number of the member's line or at the end of the list, and widens the box to
    // the outermost line edges on the way.
    for (const DocLine* line = group.first_line;
         line != nullptr && line->number <= member.line->number; line = DocLineNext(*line)) {
      left = std::min(left, line->left);
      right = std::max(right, line->right);
      if ((line->flags & kListItem) != 0) {
        picture_.Line(X(line->left) - 8, Y(line->baseline) - 16, X(line->left) - 8,
                      Y(line->baseline), kOrange);
      }
    }
    const bool is_centred = paragraph.kind == ParagraphKind::kCentred;
    const Colour colour = is_centred ? kPurple : kBlue;
    const Rect box = BoxAround(*group.first_line, *member.line, left, right);
    picture_.Box(box, colour);
    // Centring goes before justification: paragraph 12 is labelled "12c" when it's centred, else
    // "12f" when flush and "12r" otherwise.
    const char* kind = is_centred                                         ? "c"
                       : paragraph.justification == Justification::kFlush ? "f"
                                                                          : "r";
    picture_.Label(box.left, box.top, std::to_string(paragraph.id) + kind, colour);
    if (const WhiteMarkup* label = group.first_line->label_white) {
      const DocLine& line = *group.first_line;
      picture_.Tint(BoxAround(line, line, label->start, label->end), kRed);
    }
  }

  void DrawBlock(const LineBlock& block) {
    for (const BlockColumn& column : block.columns) {
      const Rect box = BoxAround(*block.first_line, *block.last_line, column.left, column.right);
      constexpr const char* kKinds[] = {"left", "right", "decimal", "centre"};
      // Kinds count from 1, so 1 takes the first name. A kind of 0 wraps round to the largest
      // size_t, and the limit of 3 below turns it, like any kind above 4, into "centre".
      const size_t kind = static_cast<size_t>(column.kind) - 1;
      picture_.Box(box, kGreen);
      picture_.Label(box.left, box.top, kKinds[std::min<size_t>(kind, 3)], kGreen);
    }
  }

  Overlay& picture_;
  const DocZone& zone_;
  const int dpi_;
};

inline void DrawFormat(Overlay& picture, const DocPage& page, int dpi) {
  for (const DocZone& zone : page.zones) FormatLayers(picture, zone, dpi).Draw();
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_FORMAT_LAYERS_H_
