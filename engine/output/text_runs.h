// The text of a line as PostScript and PDF set it: each word stands at its own place, whatever
// blanks there are. Used by both writers.
#ifndef DORVANE_ENGINE_OUTPUT_TEXT_RUNS_H_
#define DORVANE_ENGINE_OUTPUT_TEXT_RUNS_H_

#include <cstdint>

#include "engine/document/page_document.h"

namespace dorvane {

// The characters of a line between two gaps. Lengths are tenths of a millimetre, on the page.
struct TextRun {
  const DocWord& Word() const { return before != nullptr ? before->word : line->first_word; }

  const DocLine* line = nullptr;
  const WhiteMarkup* before = nullptr;  // null at the line's start
  const WhiteMarkup* after = nullptr;   // null at its end
  int32_t first = 0;                    // positions in the zone; last < first for an empty run
  int32_t last = -1;
  int32_t left = 0;
  int32_t right = 0;  // where the next gap begins
  int32_t baseline = 0;
};

// Walks over a line that is not deleted.
class TextRuns {
 public:
  TextRuns(const DocPage& page, const DocLine& line);

  bool IsAtEnd() const { return is_at_end_; }
  const TextRun& operator*() const { return run_; }
  const TextRun* operator->() const { return &run_; }
  void Next();

 private:
  void Place();

  const DocPage& page_;
  TextRun run_;
  int32_t origin_x_ = 0;  // of the line's coordinates
  int32_t told_baseline_ = 0, baseline_ = 0;
  bool is_at_end_ = false;
};

// Follows the font changes of a zone.
class TextFonts {
 public:
  void StartZone(const DocZone& zone);

  // The font that begins before the character at `position`; null when it stays as it was.
  const DocFont* FontFrom(int32_t position);

 private:
  const DocZone* zone_ = nullptr;
  const FontChange* next_ = nullptr;
  bool is_due_ = false;
};

// A character that shows. Unrecognised ones are tildes, and a word that was divided has its hyphen.
struct TextCode {
  uint8_t code = 0;
  int32_t position = 0;
};
void TextRunCodes(const TextRun& run, EngineVector<TextCode>& codes);

// A character within the parentheses of a text.
void PutStringCharacter(uint8_t code);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_TEXT_RUNS_H_
