/*
 * Copies ranges of words out of the lines of existing zones and gathers them in new zones, one for
 * each id. AddLine works on a copy: it puts the line alone in a scratch zone, cuts it down to the
 * words wanted, moves these to the builder of the target zone and frees the scratch zone, so the
 * source isn't changed. Until Commit hands the new zones to the page, this class owns them, and
 * Reset frees them. They reach the page in the order in which their ids were first used.
 */
#include "engine/document/text_output.h"

#include <algorithm>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/line_cut.h"
#include "engine/document/page_document.h"

namespace dorvane {
namespace {

// Links and owners stay those of the copy.
void CopyWhite(const WhiteMarkup& white, DocLine& line) {
  // Taking over the whole value would link the copy into the source's list, so its own neighbours
  // are put into the value before it is stored.
  WhiteMarkup& copy = *WhiteMarkupNew(line);
  WhiteMarkup value = white;
  value.next = copy.next;
  value.previous = copy.previous;
  value.next_tab = nullptr;
  value.line = &line;
  copy = value;
}

// A copy of a line, alone in a zone.
DocLine& CopyLine(const DocLine& line, DocZone& zone) {
  const DocZone& source = *line.zone;
  const int32_t start = line.first_position;
  const auto characters = LineCharacters(line);
  zone.characters.assign(characters.begin(), characters.end());
  zone.font = FontAtPosition(source, start);

  DocLine& copy = *DocLineNew(zone);
  zone.lines.Append(&copy);
  copy.sequence = line.sequence;
  copy.flags = line.flags & (kLineUnderlined | kLineItalic | kLineBold | kLineWritten);
  copy.last_position = line.last_position - start;
  copy.left = line.left;
  copy.right = line.right;
  copy.true_left = line.true_left;
  copy.true_right = line.true_right;
  copy.baseline = line.baseline;
  copy.start_font = line.start_font;
  copy.main_font = line.main_font;
  copy.largest_font = line.largest_font;
  copy.has_single_font = line.has_single_font;
  copy.first_word = line.first_word;
  for (const WhiteMarkup& white : line.whites) CopyWhite(white, copy);
  for (WhiteMarkup& white : copy.whites) white.position -= start;
  for (const LineAttrEvent& event : line.events) {
    LineAttrNew(copy, event.tag, event.position - start)->text = event.text;
  }
  // The changes of later lines may follow in the same chain, so the loop stops at this line's last
  // one rather than at the chain's end.
  for (const FontChange* change = line.first_font_change; change != nullptr;
       change = change == line.last_font_change ? nullptr : change->next) {
    FontChange* added = FontChangeNew();
    added->font = change->font;
    added->position = change->position - start;
    added->line = &copy;
    zone.font_changes.Append(added);
    if (copy.first_font_change == nullptr) copy.first_font_change = added;
    copy.last_font_change = added;
  }
  return copy;
}

// A white carries the number of the word behind it. The line's first word has no such white; its
// number is the line's own.
WhiteMarkup* WhiteBefore(const DocLine& line, int32_t word) {
  WhiteMarkup* white = line.whites.first;
  while (white != nullptr && white->sequence != word) white = white->next;
  return white;
}

const DocLine* LineWithWord(const DocZone& zone, int32_t word) {
  const DocLine* line = DocLineFirst(zone);
  while (line != nullptr && line->sequence != word && WhiteBefore(*line, word) == nullptr) {
    line = DocLineNext(*line);
  }
  return line;
}

bool PartsLine(const WhiteMarkup* white, const DocLine& line) {
  return white != nullptr && white->position > line.first_position &&
         white->position <= line.last_position;
}

// What is left of a line between two of its words, with them.
DocLine& KeepWords(DocLine& line, int32_t first_word, int32_t last_word) {
  // Of words 1 to 4, keeping 2 and 3 cuts at the white before 2, goes on with the part behind it,
  // and cuts that at the white before 4.
  WhiteMarkup* before = line.sequence == first_word ? nullptr : WhiteBefore(line, first_word);
  DocLine& kept = PartsLine(before, line) ? *CutLine(line, *before) : line;
  WhiteMarkup* last = kept.sequence == last_word ? nullptr : WhiteBefore(kept, last_word);
  // The last word isn't on this line, so everything to the line's end is kept.
  if (last == nullptr && kept.sequence != last_word) return kept;
  WhiteMarkup* after = last == nullptr ? kept.whites.first : last->next;
  if (PartsLine(after, kept)) CutLine(kept, *after);
  return kept;
}

}  // namespace

void TextOutput::Reset() {
  for (NewZone& added : zones_) {
    added.text.Install(*added.zone);
    DocZoneFree(added.zone);
  }
  zones_.clear();
}

bool TextOutput::AddLine(const DocZone& source, int32_t id, int32_t first_word, int32_t last_word) {
  const DocLine* line = LineWithWord(source, first_word);
  // Both checks come before anything is made, so a refusal leaves no zone behind.
  if (line == nullptr || id < 0 || id > kLastDocZone) return false;
  DocZone& scratch = *DocZoneNew();
  DocLine& words = KeepWords(CopyLine(*line, scratch), first_word, last_word);
  const int32_t font = FontAtPosition(scratch, words.first_position);
  auto place = std::ranges::find(zones_, id, [](const NewZone& added) { return added.zone->id; });
  if (place == zones_.end()) {
    DocZone* zone = DocZoneNew();
    zone->id = id;
    zone->code_page = source.code_page;
    zone->font = font;
    zones_.push_back({zone, ZoneTextBuilder(font, source.characters.size())});
    place = zones_.end() - 1;
  }
  place->text.Move(words, font, scratch);
  place->text.AddLine(words);
  DocZoneFree(&scratch);
  return true;
}

void TextOutput::Commit(DocPage& page) {
  for (NewZone& added : zones_) {
    DocZone& zone = *added.zone;
    added.text.Install(zone);
    // A zone is made only when a line is about to be added to it, so there is a first one. The box
    // runs from baseline to baseline, and a single line gives it no height.
    const DocLine& first = *zone.lines.first;
    Rect box = {first.left, first.baseline, first.right, first.baseline};
    for (const DocLine& line : zone.lines) {
      box.left = std::min(box.left, line.left);
      box.top = std::min(box.top, line.baseline);
      box.right = std::max(box.right, line.right);
      box.bottom = std::max(box.bottom, line.baseline);
    }
    zone.box = zone.text_box = box;
    zone.line_left = box.left;
    zone.line_right = box.right;
    page.zones.Append(&zone);
  }
  // The page has the zones now. Left here, they would be freed by Reset in the destructor.
  zones_.clear();
}

}  // namespace dorvane
