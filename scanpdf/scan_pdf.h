// A PDF that shows pages as they came. Their text lies over the print, where nobody sees it, so
// that it can be searched, selected and copied.
#ifndef DORVANE_SCANPDF_SCAN_PDF_H_
#define DORVANE_SCANPDF_SCAN_PDF_H_

#include <cstdint>
#include <ostream>
#include <string>
#include <string_view>

#include "engine/output/pdf_objects.h"
#include "host/streams.h"
#include "hostkit/host_page.h"
#include "scanpdf/image_objects.h"
#include "scanpdf/shown_picture.h"

namespace dorvane {

class ScanPdf {
 public:
  ScanPdf(std::ostream& stream, std::string_view title, std::string_view language);
  ScanPdf(const ScanPdf&) = delete;
  ScanPdf& operator=(const ScanPdf&) = delete;

  // The letters are places on the page, which was made from the picture.
  void AddPage(const ShownPicture& shown, const HostPage& page, CLetterCont& letters);

  // Behind the last page. Without any, nothing is written.
  void Finish();

 private:
  HostStream stream_;
  const std::u16string title_;
  const std::string language_;
  PdfObjects pdf_;
  ImageObjects images_{pdf_};
  int32_t font_ = 0;  // number of its object; 0 before the first page
};

}  // namespace dorvane

#endif  // DORVANE_SCANPDF_SCAN_PDF_H_
