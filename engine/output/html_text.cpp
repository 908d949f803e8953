/*
 * Turns runs of a zone's characters into HTML, and opens or closes tags as fonts and underlines
 * change. Font changes and line events are lists walked forward only, so StartZone and StartLine
 * come first and runs follow in ascending position. Tags nest as U in FONT in DIV, and the shown
 * state is kept apart from the state of the text, so that a closed tag can be opened again.
 */
#include "engine/output/html_text.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/output/html_parts.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/plain_text_characters.h"
#include "engine/runtime/settings.h"

namespace dorvane {

HtmlText::HtmlText() : reject_mark_(MarkSetting(Setting::kRejectMark)) {}

void HtmlText::StartZone(const DocZone& zone) {
  zone_ = &zone;
  font_change_ = zone.font_changes.first;
  font_ = zone.font;
  is_underlined_ = false;
  needs_div_ = true;
}

void HtmlText::EndLine(bool is_word_joined) {
  // Events behind the last written character still count, or the next line would begin with the
  // wrong underline state.
  for (; event_ != nullptr; event_ = event_->next) {
    if (event_->tag == 'U') is_underlined_ = !is_underlined_;
  }
  if (is_word_joined) return;
  // Cleared before the underline ends, so that EndTagLine may put a line break behind the tag.
  is_in_word_ = false;
  SetUnderline(false);
}

void HtmlText::HtmlCharsWrite(int32_t first, int32_t end) {
  if (first >= end) return;
  // Only changes up to the start of the run are taken; one further inside waits for the next call.
  // A change to an unknown font keeps the one before.
  for (; font_change_ != nullptr && font_change_->position <= first;
       font_change_ = font_change_->next) {
    if (DocFontGet(font_change_->font) != nullptr) font_ = font_change_->font;
  }
  if (font_ != shown_font_) {
    // The underline lies inside FONT and has to close first. ApplyEvents opens it again before the
    // next character.
    SetUnderline(false);
    HtmlFontClose();
    OpenTag("FONT", font_);
    EndTagLine();
    is_font_open_ = true;
    shown_font_ = font_;
  }
  for (int32_t position = first; position < end; ++position) {
    ApplyEvents(position);
    const uint8_t code = zone_->characters[static_cast<size_t>(position)].code;
    HtmlCharAppend(characters_, code == kUnrecognisedCode ? reject_mark_ : code);
    is_in_word_ = true;
  }
  PageTextPut(characters_);
  characters_.clear();
}

void HtmlText::PutSpace() {
  PageTextPut(" ");
  is_in_word_ = false;
}

void HtmlText::HtmlDivOpen(int32_t font, const HtmlPlace* place, LineBreaks breaks) {
  HtmlDivClose();
  if (place == nullptr) {
    OpenTag("DIV", font, breaks);
    EndTagLine();
  } else {
    PageTextPrint("<DIV CLASS=f%d STYLE=\"position:absolute; top: %dpt; left: %dpt\">\n",
                  std::max(font, 0), place->top, place->left);
  }
  is_div_open_ = true;
  needs_div_ = false;
  // Text in the DIV's own font then needs no FONT tag.
  div_font_ = shown_font_ = font;
}

void HtmlText::HtmlDivClose() {
  is_in_word_ = false;
  SetUnderline(false);
  HtmlFontClose();
  if (is_div_open_) PageTextPut("</DIV>\n");
  is_div_open_ = false;
  needs_div_ = true;
}

void HtmlText::HtmlFontClose() {
  if (is_font_open_) {
    PageTextPut("</FONT>");
    EndTagLine();
  }
  is_font_open_ = false;
  // Behind the closed tag the DIV's font applies again.
  shown_font_ = div_font_;
}

void HtmlText::OpenTag(const char* tag, int32_t font, LineBreaks breaks) const {
  constexpr int32_t kSmallestReduced = 9;
  const DocFont* const record = DocFontGet(font);
  const bool is_reduced =
      is_in_table_ && record != nullptr && record->point_size >= kSmallestReduced;
  const bool has_style = is_reduced || breaks == LineBreaks::kOwn;
  PageTextPrint("<%s CLASS=f%d%s", tag, std::max(font, 0), has_style ? " style=\"" : "");
  if (breaks == LineBreaks::kOwn) PageTextPut("white-space: nowrap");
  if (is_reduced) {
    // The inline size overrides that of the class: 12 points become 10, and 9 become 8.
    PageTextPrint(
        "%sfont-size: %dpt", breaks == LineBreaks::kOwn ? "; " : "",
        record->point_size - static_cast<int32_t>(int64_t{record->point_size} * 20 / 100));
  }
  PageTextPut(has_style ? "\">" : ">");
}

// Browsers show the end of a line as a space, which has no place within a word.
void HtmlText::EndTagLine() const {
  if (!is_in_word_) PageTextPut("\n");
}

void HtmlText::SetUnderline(bool is_open) {
  if (is_open == is_underline_open_) return;
  // Characters collected so far belong before the tag, so they are written first.
  PageTextPut(characters_);
  characters_.clear();
  PageTextPut(is_open ? "<U>" : "</U>");
  EndTagLine();
  is_underline_open_ = is_open;
}

void HtmlText::ApplyEvents(int32_t position) {
  for (; event_ != nullptr && event_->position <= position; event_ = event_->next) {
    if (event_->tag == 'U') is_underlined_ = !is_underlined_;
  }
  // Set once after all events up to here, so two toggles at one position cancel out and leave no
  // empty tags.
  SetUnderline(is_underlined_);
}

}  // namespace dorvane
