// Writes the page-text document as the content of a PDF page (pdf_document.h puts the file around
// it): rule lines, frames of table cells, and the text where it was found. The text may be visible,
// or hidden for a reader who puts the page's image behind it (Setting::kPdfPageLook).
#ifndef DORVANE_ENGINE_OUTPUT_PDF_PAGE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_PDF_PAGE_WRITER_H_

namespace dorvane {

void PdfPageWriter();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PDF_PAGE_WRITER_H_
