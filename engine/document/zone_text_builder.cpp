/*
 * Gathers lines into a new text and then puts it into a zone. Each line goes through Move, which
 * renumbers its places, and AddLine, which lists it; Install comes last, because it frees whatever
 * the zone still lists. The font at the end of the text is tracked, so a line gets an extra font
 * change only where it would go on in a wrong one.
 */
#include "engine/document/zone_text_builder.h"

#include <utility>

#include "engine/document/page_document.h"

namespace dorvane {

void ZoneTextBuilder::Move(DocLine& line, int32_t font, DocZone& from) {
  // With 5 characters gathered, a line at 12 to 15 shifts by -7 and comes to stand at 5 to 8.
  const auto shift = static_cast<int32_t>(characters_.size()) - line.first_position;
  const auto characters = from.characters.begin();
  characters_.insert(characters_.end(), characters + line.first_position,
                     characters + line.last_position + 1);
  from.lines.Remove(&line);
  line.first_position += shift;
  line.last_position += shift;
  for (WhiteMarkup& white : line.whites) white.position += shift;
  for (LineAttrEvent& event : line.events) event.position += shift;

  FontChange* change = line.first_font_change;
  const FontChange* const last = line.last_font_change;
  line.first_font_change = line.last_font_change = nullptr;
  if (font != font_) {
    FontChange* start = FontChangeNew();
    start->font = font;
    start->position = line.first_position;
    AddFontChange(line, start);
  }
  while (change != nullptr) {
    // Read before the change is relinked into the other list. The line's last change ends the
    // walk, as the zone's list may go on with those of later lines.
    FontChange* const next = change == last ? nullptr : change->next;
    from.font_changes.Remove(change);
    change->position += shift;
    AddFontChange(line, change);
    change = next;
  }
}

void ZoneTextBuilder::AddFontChange(DocLine& line, FontChange* change) {
  font_changes_.Append(change);
  font_ = change->font;
  change->line = &line;
  if (line.first_font_change == nullptr) line.first_font_change = change;
  line.last_font_change = change;
}

void ZoneTextBuilder::AddLine(DocLine& line) {
  line.number = lines_.IsEmpty() ? 0 : lines_.last->number + 1;
  lines_.Append(&line);
}

void ZoneTextBuilder::Install(DocZone& zone) {
  zone.lines.Clear(DocLineFree);
  zone.font_changes.Clear(FontChangeFree);
  zone.lines = lines_;
  zone.font_changes = font_changes_;
  zone.characters = std::move(characters_);
  for (DocLine& line : zone.lines) line.zone = &zone;
}

}  // namespace dorvane
