// The lines of a zone in PostScript. The words are texts at their places, or pictures of themselves
// when recognition has its doubts or a letter of the line is in no standard font.
#ifndef DORVANE_ENGINE_OUTPUT_PS_LINE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_PS_LINE_WRITER_H_

#include "engine/document/page_document.h"
#include "engine/output/text_encoding.h"
#include "engine/output/text_runs.h"

namespace dorvane {

class PsLineWriter {
 public:
  PsLineWriter(const DocPage& page, const TextEncoding& encoding, int32_t page_height);

  void StartZone(const DocZone& zone) { fonts_.StartZone(zone); }

  // The current point is at the line's end afterwards. `block` is the one that the line lies in,
  // null for none.
  void PsLineWrite(const DocLine& line, const LineBlock* block);

 private:
  void PsRunWrite(const TextRun& run);
  bool WritePicture(const TextRun& run) const;

  const DocPage& page_;
  const TextEncoding& encoding_;
  const int32_t page_height_;
  const bool fits_text_;
  const bool word_pictures_;
  TextFonts fonts_;
  EngineVector<TextCode> codes_;  // of the word that is being written
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PS_LINE_WRITER_H_
