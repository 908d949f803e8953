#include "engine/output/html_lines.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>

#include "engine/document/document_queries.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Where the places of its lines count from.
int32_t StartOfLines(const DocPage& page, const DocZone& zone) {
  return page.are_lines_relative ? zone.line_left : 0;
}

// Around its lines, on the page: the box of text in a single column is as wide as that of all.
Rect BoxOfLines(const DocPage& page, const DocZone& zone) {
  Rect box = zone.text_box;
  box.left = box.right;
  box.right = 0;
  const int32_t start = StartOfLines(page, zone);
  for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    box.left = std::min(box.left, start + line->left);
    box.right = std::max(box.right, start + line->right);
  }
  return box;
}

// Where lines that flow would end at the latest; prose has wide ones. Of the paper beside a zone
// they take up most, as far as no other one is there.
//
// Among many lines, a head or noise may stick out.
int32_t RightOfFlow(const DocPage& page, const DocZone& zone, bool skips_widest) {
  constexpr size_t kManyLines = 10;
  constexpr int32_t kShare = 60;  // percent
  EngineVector<int32_t> rights;
  for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    rights.push_back(line->right);
  }
  if (rights.empty()) return 0;
  const auto widest = rights.begin() + (skips_widest && rights.size() >= kManyLines ? 1 : 0);
  std::ranges::nth_element(rights, widest, std::greater());
  if (zone.HasLayoutFlags(kTableCell)) return *widest;

  const int32_t start = StartOfLines(page, zone);
  Rect text = BoxOfLines(page, zone);
  text.right = start + *widest;
  int32_t margin = text.left, edge = page.box.right;
  const auto add_neighbour = [&text, &edge](const Rect& box) {
    const bool is_beside = box.top < text.bottom && text.top < box.bottom;
    if (is_beside && box.left > text.left && box.right > text.right)
      edge = std::min(edge, box.left);
  };
  for (const DocZone& other : page.zones) {
    if (&other == &zone || other.lines.IsEmpty()) continue;
    const Rect box = BoxOfLines(page, other);
    margin = std::min(margin, box.left);
    add_neighbour(box);
  }
  for (const DocExtraZone& picture : page.extra_zones) add_neighbour(picture.box);
  const int32_t room = std::min(edge, page.box.right - margin) - text.left;
  return std::max(*widest, text.left - start + room * kShare / 100);
}

bool IsBesideObstacle(const DocPage& page, const DocLine& line) {
  if ((line.flags & kObstacleRight) != 0) return true;
  const DocZone& zone = *line.zone;
  const int32_t x = line.right + StartOfLines(page, zone);
  const int32_t y = line.baseline + (page.are_lines_relative ? zone.text_box.top : 0);
  for (const DocExtraZone& picture : page.extra_zones) {
    if (picture.box.top <= y && y <= picture.box.bottom && x <= picture.box.left) return true;
  }
  return false;
}

// For the next line's first word. Typists leave some.
bool HasRoom(const DocPage& page, const DocLine& line, int32_t right) {
  const DocFont& font = DocFontOrDefault(line.main_font);
  const int32_t spare_characters = font.pitch < 0 ? 1 : 8;
  return LineFitWidth(line) + spare_characters * font.char_width / 100 < right &&
         !IsBesideObstacle(page, line);
}

// From line to line, where there are enough of them to tell; or else 0. Manuscripts and drafts have
// more white there than books do.
int32_t StepWithin(const DocLine& first, const DocLine& last) {
  constexpr size_t kFewest = 3;
  EngineVector<int32_t> steps;
  for (const DocLine* line = &first; line != &last; line = DocLineNext(*line)) {
    steps.push_back(DocLineNext(*line)->baseline - line->baseline);
  }
  return steps.size() < kFewest ? 0 : Median(steps);
}

// Half a letter's width is no indentation, and neither is what puts text at the other edge.
int BlanksWithin(int32_t distance, const DocLine& line) {
  constexpr int kFewest = 3, kMost = 24;
  constexpr int kOfHeight = 5;  // a blank takes that part of the line's height
  const int32_t height = DocFontOrDefault(line.main_font).line_height;
  const int32_t blanks = height > 0 ? kOfHeight * distance / height : 0;
  return blanks < kFewest || blanks > kMost ? 0 : blanks;
}

}  // namespace

HtmlLines::HtmlLines(const DocPage& page) : page_(page), typed_(page) {
  for (const DocZone& zone : page.zones) {
    if (zone.blocks != nullptr) {
      for (const LineBlock* const block : zone.blocks->blocks) {
        if (!block->columns.empty()) AddBlock(*block);
      }
    }
    const int32_t widest = RightOfFlow(page, zone, false), usual = RightOfFlow(page, zone, true);
    const DocLine* first = DocLineFirst(zone);
    int32_t left = first != nullptr ? first->left : 0;
    for (const DocLine* line = first; line != nullptr; line = DocLineNext(*line)) {
      left = std::min(left, line->left);
    }
    for (const DocLine* line = first; line != nullptr; line = DocLineNext(*line)) {
      const DocLine* const next = DocLineNext(*line);
      const bool goes_on = next != nullptr && (line->flags & kParagraphEnds) == 0 &&
                           BlockOf(*next) == BlockOf(*line);
      if (goes_on) continue;
      const bool has_two_lines = DocLineNext(*first) == line;
      AddParagraph(*first, *line, left, has_two_lines ? widest : usual);
      first = next;
    }
  }
}

// Its lines end on purpose where most of them have room for the next word.
void HtmlLines::AddParagraph(const DocLine& first, const DocLine& last, int32_t left,
                             int32_t right) {
  int lines = 0, short_lines = 0;  // before the last one
  for (const DocLine* line = &first; line != &last; line = DocLineNext(*line)) {
    ++lines;
    short_lines += HasRoom(page_, *line, right);
  }
  const bool keeps_lines = 2 * short_lines > lines;
  const int32_t step = keeps_lines ? 0 : StepWithin(first, last);
  // The first line of prose begins further in than the others.
  const int32_t edge = keeps_lines || &first == &last ? left : DocLineNext(first)->left;
  for (const DocLine* line = &first;; line = DocLineNext(*line)) {
    const TypedLine& typed = typed_.Of(*line);
    const bool goes_on = line != &last && !typed.is_listed &&
                         4 * (DocLineNext(*line)->baseline - line->baseline) <= 5 * step;
    Form form = {
        .keeps_lines = keeps_lines || typed.is_listed, .goes_on = goes_on, .block = BlockOf(*line)};
    if (line == &first || form.keeps_lines) {
      form.blanks =
          typed.IsTyped() ? static_cast<int>(typed.indent) : BlanksWithin(line->left - edge, *line);
    }
    forms_[line] = form;
    if (line == &last) return;
  }
}

int HtmlLines::TypedBlanks(const WhiteMarkup& white) const {
  const DocLine& line = *white.line;
  const EngineVector<DocChar>& characters = line.zone->characters;
  const double pitch = typed_.Of(line).pitch;
  if (pitch <= 0 || white.position <= line.first_position || white.position > line.last_position) {
    return 1;
  }
  const auto middle = [](const DocChar& character) {
    return (character.box.left + character.box.right) / 2.0;
  };
  const auto behind = characters.begin() + white.position;
  const double places = (middle(*behind) - middle(behind[-1])) / pitch;
  return std::max(static_cast<int>(std::lround(places)) - 1, 1);
}

int HtmlLines::BlanksAt(const WhiteMarkup& white) const {
  return IsListed(*white.line) ? TypedBlanks(white) : 1;
}

std::optional<int32_t> HtmlLines::EmptyLinesBelow(const DocLine& line) const {
  if (Of(line).goes_on) return 0;
  return IsListed(line) ? typed_.Of(line).is_empty_below : std::nullopt;
}

// A single blank parts words, and more of them part a line's number from its text.
bool HtmlLines::HasTypedCells(const DocLine& line) const {
  const bool is_numbered = typed_.Of(line).behind_number > 0;
  for (const WhiteMarkup& white : line.whites) {
    const bool is_behind_number = is_numbered && &white == line.whites.first;
    if (!is_behind_number && (white.HasLeader() || TypedBlanks(white) > 1)) return true;
  }
  return false;
}

// Typed lines have its columns only where most of them have cells.
void HtmlLines::AddBlock(const LineBlock& block) {
  const DocLine* const end = DocLineNext(*block.last_line);
  int typed = 0, rows = 0;
  for (const DocLine* row = block.first_line; row != end; row = DocLineNext(*row)) {
    if (!typed_.Of(*row).IsTyped()) continue;
    ++typed;
    rows += HasTypedCells(*row);
  }
  if (2 * rows < typed) return;
  for (const DocLine* row = block.first_line; row != end; row = DocLineNext(*row)) {
    forms_[row].block = &block;
  }
}

const HtmlLines::Form& HtmlLines::Of(const DocLine& line) const {
  static constexpr Form kNone;
  const auto found = forms_.find(&line);
  return found == forms_.end() ? kNone : found->second;
}

}  // namespace dorvane
