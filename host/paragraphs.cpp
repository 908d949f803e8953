#include "host/paragraphs.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/quote_codes.h"

namespace dorvane {
namespace {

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

struct Paragraph {
  const VELD_TZONE* zone;
  FirstLines first_lines;  // of its zone
  int line_count = 0;
  int32_t left = 0, baseline = 0;  // of its first line
  bool begins_small = false;       // with a small letter
  bool begins_speech = false;
  bool has_wide_gap = false;
  bool has_room = false;     // below
  VELD_CBOX* end = nullptr;  // of its last line

  bool IsRow() const { return line_count == 1 && has_wide_gap; }
};

class ParagraphMarker {
 public:
  explicit ParagraphMarker(int32_t resolution)
      : least_indent_(ToPixels(kLeastIndent, resolution)) {}

  void AddZone(VELD_TZONE& zone) {
    const Paragraph empty = {&zone, FirstLinesOf(zone, least_indent_)};
    Paragraph current = empty;
    for (VELD_CBOX& box : zone.boxes) {
      AddBox(box, current);
      if (!box.ends_paragraph) continue;
      AddParagraph(std::exchange(current, empty));
    }
    AddParagraph(current);
    for (VELD_TZONE& cell : zone.cells) AddZone(cell);
  }

  void Mark() {
    CloseTables();
    for (size_t i = 0; i + 1 < paragraphs_.size(); ++i) {
      paragraphs_[i].end->space_follows = AreApart(paragraphs_[i], paragraphs_[i + 1]);
    }
  }

 private:
  static constexpr int32_t kLeastIndent = 20;  // in 1/10 mm

  // Such as one that the end of a column has cut, be it behind its first line. Where paragraphs are
  // indented, what isn't goes on, though it begins with a name.
  bool IsOneParagraph(const Paragraph& above, const Paragraph& below) const {
    if (above.zone == below.zone) {
      return below.begins_small && above.line_count > 1 && below.line_count > 1 && !above.has_room;
    }
    const std::optional<int32_t>& indent = below.first_lines.indent;
    const bool is_outside = indent && below.left + least_indent_ / 2 < *indent;
    return (below.begins_small || is_outside) && !HasOneLine(*above.zone) &&
           !HasOneLine(*below.zone) && !CharClassTest(above.end->character, kSentenceEnd);
  }

  // From a row of a table to the next one.
  std::optional<int32_t> RowPitch(size_t above) const {
    if (above + 1 >= paragraphs_.size()) return {};
    const Paragraph &row = paragraphs_[above], &next = paragraphs_[above + 1];
    if (row.zone != next.zone || !row.IsRow() || !next.IsRow()) return {};
    return next.baseline - row.baseline;
  }

  // However wide a table is set, its rows only stand apart where others are closer.
  void CloseTables() {
    for (size_t row = 0; row < paragraphs_.size(); ++row) {
      const size_t first = row;
      std::vector<int32_t> pitches;
      for (; const std::optional<int32_t> pitch = RowPitch(row); ++row) pitches.push_back(*pitch);
      if (pitches.size() < 2) continue;
      std::vector<int32_t> sorted = pitches;
      std::ranges::sort(sorted);
      const int32_t usual = sorted[(sorted.size() - 1) / 2];
      for (size_t i = 0; i < pitches.size(); ++i) {
        if (2 * pitches[i] <= 3 * usual) paragraphs_[first + i].has_room = false;
      }
    }
  }

  // Zones stand apart, but for the cells of a table. In a zone, paragraphs of one line that follow
  // one another closely are a list, a table or an address, unless they are indented as others are
  // or somebody answers. First lines that hang out show where paragraphs begin.
  bool AreApart(const Paragraph& above, const Paragraph& below) const {
    if (IsOneParagraph(above, below)) return false;
    if (above.zone != below.zone) return above.zone->kind != 'c' || below.zone->kind != 'c';
    if (above.has_room || below.first_lines.hang_out) return above.has_room;
    const std::optional<int32_t>& indent = below.first_lines.indent;
    const bool is_indented = indent && std::abs(below.left - *indent) < least_indent_ / 2;
    const bool is_answer = below.begins_speech && CodeClosesQuote(above.end->character);
    return above.line_count > 1 || below.line_count > 1 || is_indented || is_answer;
  }

  void AddBox(VELD_CBOX& box, Paragraph& paragraph) {
    constexpr int32_t kWideGap = 3;  // in spaces
    if (box.line) {
      if (++paragraph.line_count == 1) {
        paragraph.left = box.line->left;
        paragraph.baseline = box.line->baseline;
      }
      line_has_begun_ = false;
    } else if (std::exchange(line_has_begun_, true)) {
      paragraph.has_wide_gap |= box.spaces_before >= kWideGap;
    } else if (paragraph.line_count == 1) {
      paragraph.begins_small = CharClassTest(box.character, kSmallLetter);
      paragraph.begins_speech = CodeOpensQuote(box.character);
    }
    if (!box.ends_line) return;
    paragraph.end = &box;
    paragraph.has_room = box.line_feeds > 1;
  }

  void AddParagraph(const Paragraph& paragraph) {
    if (paragraph.end != nullptr) paragraphs_.push_back(paragraph);
  }

  const int32_t least_indent_;
  std::vector<Paragraph> paragraphs_;  // in reading order
  bool line_has_begun_ = false;
};

}  // namespace

void MarkParagraphs(VELD_STPAGE& page) {
  ParagraphMarker marker(page.x_resolution);
  for (VELD_TZONE& zone : page.zones) marker.AddZone(zone);
  marker.Mark();
}

}  // namespace dorvane
