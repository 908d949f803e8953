// The lines of a zone in PDF. Each word is a text at its own place, scaled to the width that it has
// on the page. Words that recognition is not sure of can show as pictures of themselves, and lines
// with letters that no standard font has do; their text is there, too, but hidden.
#ifndef DORVANE_ENGINE_OUTPUT_PDF_LINE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_PDF_LINE_WRITER_H_

#include <span>

#include "engine/document/page_document.h"
#include "engine/output/pdf_emitters.h"
#include "engine/output/printed_word.h"
#include "engine/output/text_encoding.h"
#include "engine/output/text_runs.h"

namespace dorvane {

// Setting::kPdfPageLook. With any other value the text is plainly visible.
enum class PdfPageLook : int32_t {
  kAsPrinted = 1,  // with underlines and pictures of words
  kHidden = 2,     // nothing but hidden text
  kEmpty = 3,
};

class PdfLineWriter {
 public:
  PdfLineWriter(const DocPage& page, int32_t page_height, bool as_printed);

  void StartZone(const DocZone& zone);
  // `is_hidden`: the text may be found, but shows in another way already.
  void PdfLineWrite(const DocLine& line, bool is_hidden);

 private:
  struct Underline {
    int32_t start = 0;
    int32_t end = 0;
  };

  bool IsPicture(const DocWord& word) const;
  void PdfRunWrite(const TextRun& run);
  void ApplyEvents(int32_t position, bool is_open);
  void WritePicture(const PrintedWord& word) const;

  int32_t TextWidth(std::span<const TextCode> codes) const;

  const DocPage& page_;
  const TextEncoding encoding_;
  const int32_t page_height_;
  const bool as_printed_;
  const int32_t lowest_confidence_;
  const bool unverified_as_pictures_;
  const bool marked_as_pictures_;

  TextFonts fonts_;
  StandardFont font_;
  EngineVector<TextCode> codes_;  // of the word that is being written
  EngineVector<Underline> underlines_;
  const LineAttrEvent* event_ = nullptr;  // the next one of the line
  bool is_underlined_ = false;
  bool is_raised_ = false;
  bool is_lowered_ = false;
};

// How much a text must be stretched from its natural width to fill another, in hundredths of a
// percent.
int32_t PdfFitPercent(int32_t width, int32_t natural);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PDF_LINE_WRITER_H_
