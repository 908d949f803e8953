// A page of the page-text document, told by hand with the tokens that recognition sends:
//
//   testkit::ToldPage page;
//   page.Zone(1, {100, 100, 900, 500});
//   page.Line(1, 140).Word("Two").Gap().Word("words").EndLine();
//   page.End();
//
// A pixel is 1/10 mm. Characters are 18 pixels wide, stand on the baseline and begin every 20.
#ifndef DORVANE_TESTKIT_TOLD_PAGE_H_
#define DORVANE_TESTKIT_TOLD_PAGE_H_

#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/document/document_lifetime.h"
#include "engine/document/finalisation.h"
#include "engine/document/line_blocks.h"
#include "engine/document/line_groups.h"
#include "engine/document/page_document.h"
#include "engine/document/veld_builder.h"

namespace dorvane::testkit {

// Keeps a pen position, x_, that words, gaps and leaders move to the right, so a test gives only
// text and widths. The calls write to the current page document, not to the object, so one page is
// told at a time. Zone comes before the lines in it, and each Line before its words.
class ToldPage {
 public:
  static constexpr int kResolution = 254;
  static constexpr int kPitch = 20, kWidth = 18, kHeight = 24;

  ToldPage() {
    PageDocumentNewPage();
    Token('a', {std::string_view("VELD.12.0"), 'L', std::string_view("DVN12.6f")});
    Token('d', {std::string_view()});
    Token('p', {0, 'P', 1, 'S', 0, 0, kResolution, kResolution});
  }

  // The span points into the caller's argument list, which lives only until the end of the call's
  // full expression.
  ToldPage& Token(char tag, std::initializer_list<VeldArg> args = {}) {
    VeldTokenWrite({tag, std::span(args.begin(), args.size())});
    return *this;
  }

  ToldPage& Zone(int id, const Rect& box, char kind = 'C') {
    constexpr std::string_view kNone;
    // Kept for Line and EndLine, which need the zone's edges. The id is the index, so it must lie
    // between 0 and 19.
    boxes_[id] = box;
    // The bottom row belongs to the box, hence the + 1: rows 100 to 500 make a height of 401.
    return Token('t', {id, id, box.top, box.bottom - box.top + 1, kind, kNone, kNone, kNone,
                       box.top, box.left, box.right, box.bottom, 0, 0, 0, 0, 0});
  }

  // Begins `indent` behind the zone's left edge.
  ToldPage& Line(int zone, int baseline, int indent = 0) {
    zone_ = zone;
    baseline_ = baseline;
    x_ = boxes_[zone].left + indent;
    return Token('s', {zone, boxes_[zone].left, indent, sequence_++});
  }
  ToldPage& Word(std::string_view characters, int confidence = 700) {
    const int length = static_cast<int>(characters.size());
    // The word's box goes out before its characters, so its right end is computed from their
    // number. For "Two" at 100 the characters begin at 100, 120 and 140, and x_ ends at 160.
    Token('b', {x_, baseline_ - kHeight, x_ + length * kPitch - 2, baseline_, baseline_, 0});
    Token('w', {confidence});
    for (const char character : characters) {
      Token('Y', {x_, baseline_ - kHeight, x_ + kWidth - 1, baseline_});
      Token('q', {confidence});
      // Without the cast, a character from 0x80 up could arrive as a negative number.
      VeldCharAdd(static_cast<uint8_t>(character));
      x_ += kPitch;
    }
    return *this;
  }
  ToldPage& Gap(int width = kPitch) {
    // Lines, gaps and leaders draw their numbers from the same counter.
    Token('h', {x_, width, sequence_++});
    x_ += width;
    return *this;
  }
  ToldPage& Leader(char character, int width) {
    Token('l', {std::string_view(&character, 1), x_, width, sequence_++});
    x_ += width;
    return *this;
  }
  ToldPage& EndLine() {
    const int right = boxes_[zone_].right;
    // The second value is the white left up to the zone's edge: with the edge at 900 and x_ at 280
    // it is 620.
    return Token('y', {right, right - x_, baseline_});
  }
  void End(int skew = kNoSkew) { Token('g', {skew, 0, 0, 2000, 3000}); }

  int x() const { return x_; }

 private:
  Rect boxes_[20] = {};
  int zone_ = 0, baseline_ = 0, x_ = 0;
  int sequence_ = 1;
};

// Finalises the page and forgets its paragraphs and columns: each line stands for itself.
inline void FinaliseLines() {
  // Has to run first, as the loop below removes what it has made of paragraphs and columns.
  FinalizePageDocument(Finalisation::kAnalysis);
  PageDocument& document = CurrentDocument();
  for (DocZone& zone : document.page.zones) {
    LineGroupsFree(zone);
    LineBlocksFree(zone);
    for (DocLine& line : zone.lines) {
      // Clears these three flags and leaves the line's others as they are.
      line.flags &= ~uint32_t{kLineInactive | kLineCentred | kParagraphEnds};
      line.label_white = nullptr;
    }
  }
  FaListsFree();
  document.page.last_local_id = 0;
  document.page.ends_with_paragraph = true;
  document.primary_font = kDocUnset;
}

// The lines of a zone, with their white runs as blanks.
inline std::string TextOf(const DocZone& zone) {
  std::string text;
  for (const DocLine& line : zone.lines) {
    const WhiteMarkup* white = line.whites.first;
    // The last position is part of the line. The white runs are walked once alongside the
    // characters, so they have to be in order of position; each gives a blank before the character
    // at its position, and one behind the last character is not shown.
    for (int32_t position = line.first_position; position <= line.last_position; ++position) {
      for (; white != nullptr && white->position == position; white = white->next) text += ' ';
      text += static_cast<char>(zone.characters[static_cast<size_t>(position)].code);
    }
    // Closes every line, the last and empty ones too: "Two words/".
    text += '/';
  }
  return text;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_TOLD_PAGE_H_
