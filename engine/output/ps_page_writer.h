// Writes the page-text document as a page of PostScript: the text where it was found, and what is
// known of the page's structure in colours and labels, for looking at. The pages of a document
// make one program.
#ifndef DORVANE_ENGINE_OUTPUT_PS_PAGE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_PS_PAGE_WRITER_H_

namespace dorvane {

// `page_number`: of a page that has none itself.
void PsPageWriter(int page_number);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PS_PAGE_WRITER_H_
