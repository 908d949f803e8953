// Text in HTML: a DIV for each paragraph, in it FONT and U tags where they are needed. Font n of
// the document is class fn.
//
// Whatever closes a DIV closes the tags in it, and the text behind it opens them again.
#ifndef DORVANE_ENGINE_OUTPUT_HTML_TEXT_H_
#define DORVANE_ENGINE_OUTPUT_HTML_TEXT_H_

#include <cstdint>
#include <string>

#include "engine/document/document_records.h"

namespace dorvane {

struct HtmlPlace {
  int32_t left, top;  // in points
};

// Where the lines of a paragraph end: where the browser's window does, or only on purpose.
enum class LineBreaks { kBrowsers, kOwn };

class HtmlText {
 public:
  HtmlText();

  void StartZone(const DocZone& zone);
  void StartLine(const DocLine& line) { event_ = line.events.first; }
  // An underline ends, too, but for one in a word that goes on. The next line may continue it.
  void EndLine(bool is_word_joined);

  // The characters from `first` to before `end`.
  void HtmlCharsWrite(int32_t first, int32_t end);
  void PutSpace();

  bool NeedsDiv() const { return needs_div_; }
  void HtmlDivOpen(int32_t font, const HtmlPlace* place = nullptr,
                   LineBreaks breaks = LineBreaks::kBrowsers);  // and closes the last one
  void HtmlDivClose();
  void HtmlFontClose();

  int32_t font() const { return font_; }  // of the text that has been written last

  // Text in tables is smaller.
  void SetInTable(bool is_in_table) { is_in_table_ = is_in_table; }

 private:
  void OpenTag(const char* tag, int32_t font, LineBreaks breaks = LineBreaks::kBrowsers) const;
  void EndTagLine() const;
  void SetUnderline(bool is_open);
  void ApplyEvents(int32_t position);

  const uint8_t reject_mark_;
  bool is_in_table_ = false;

  const DocZone* zone_ = nullptr;
  const FontChange* font_change_ = nullptr;  // the next one
  const LineAttrEvent* event_ = nullptr;     // likewise
  int32_t font_ = 0;
  bool is_underlined_ = false;

  bool is_div_open_ = false;
  bool needs_div_ = true;
  int32_t div_font_ = 0;
  bool is_font_open_ = false;
  int32_t shown_font_ = 0;
  bool is_underline_open_ = false;
  bool is_in_word_ = false;  // behind a character of it
  std::string characters_;   // being written
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_HTML_TEXT_H_
