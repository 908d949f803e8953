/*
 * Splits a line at a white run: the characters from the run's position on become a new line behind
 * the old one. CutLine sets the ranges of both lines first, since CutEvents and CutFontChanges
 * compare with the new line's first position. White runs and events are relinked to the new line,
 * whereas of the font changes only the ends of each line's range are set.
 */
#include "engine/document/line_cut.h"

#include <string_view>

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"

namespace dorvane {
namespace {

// Underlines and raised or lowered text that reach over the cut end before it and begin again
// behind it.
void CutEvents(DocLine& line, DocLine& moved) {
  constexpr std::string_view kToggles = "UBS";
  bool is_open[kToggles.size()] = {};
  for (LineAttrEvent *event = line.events.first, *next; event != nullptr; event = next) {
    next = event->next;
    const size_t toggle = kToggles.find(event->tag);
    // An end right at the cut stays with the old line, while a start there moves. With U at 5 and
    // 12 and a cut at 12, the new line gets neither.
    const bool ends_at_cut =
        event->position == moved.first_position && toggle != kToggles.npos && is_open[toggle];
    if (event->position < moved.first_position || ends_at_cut) {
      if (toggle != kToggles.npos) is_open[toggle] = !is_open[toggle];
      continue;
    }
    line.events.Remove(event);
    moved.events.Append(event);
  }
  for (size_t i = 0; i < kToggles.size(); ++i) {
    if (!is_open[i]) continue;
    LineAttrNew(line, kToggles[i], moved.first_position);
    // With U at 5 and 20 and a cut at 12, both lines get a U at 12. Here it must precede the one
    // at 20, hence the move to the front.
    LineAttrEvent* start = LineAttrNew(moved, kToggles[i], moved.first_position);
    moved.events.Remove(start);
    moved.events.InsertAfter(nullptr, start);
  }
}

void CutFontChanges(DocLine& line, DocLine& moved) {
  FontChange* change = line.first_font_change;
  FontChange* const last = line.last_font_change;
  while (change != nullptr && change->position < moved.first_position) {
    // The walk ends at `last`, not at a null link. Of changes at 3, 10 and 18, a cut at 10 leaves
    // the old line only 3.
    change = change == last ? nullptr : change->next;
  }
  if (change == nullptr) return;
  moved.first_font_change = change;
  moved.last_font_change = last;
  const bool moves_all = change == line.first_font_change;
  line.last_font_change = moves_all ? nullptr : change->previous;
  if (moves_all) line.first_font_change = nullptr;
}

}  // namespace

DocLine* CutLine(DocLine& line, WhiteMarkup& white) {
  DocZone& zone = *line.zone;
  DocLine& moved = *DocLineNew(zone);
  zone.lines.InsertAfter(&line, &moved);
  moved.sequence = white.sequence;
  moved.flags = line.flags & (kLineUnderlined | kLineItalic | kLineBold | kLineWritten);
  moved.first_position = white.position;
  moved.last_position = line.last_position;
  moved.left = moved.true_left = white.end;
  moved.right = line.right;
  moved.true_right = line.true_right;
  moved.baseline = line.baseline;
  moved.start_font = FontAtPosition(zone, white.position);
  moved.main_font = line.main_font;
  moved.largest_font = line.largest_font;
  moved.has_single_font = line.has_single_font;
  moved.first_word = white.word;
  line.last_position = white.position - 1;
  line.right = line.true_right = white.start;

  // The cut run itself is unlinked last, as its `next` leads to those behind it.
  while (white.next != nullptr) {
    WhiteMarkup* following = white.next;
    line.whites.Remove(following);
    following->line = &moved;
    moved.whites.Append(following);
  }
  line.whites.Remove(&white);
  WhiteMarkupFree(&white);
  CutEvents(line, moved);
  CutFontChanges(line, moved);
  return &moved;
}

}  // namespace dorvane
