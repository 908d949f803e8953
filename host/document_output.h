// Pages as a document, in place of letters: for a program that is a host and has the engine built
// in. The module hands out letters only.
#ifndef DORVANE_HOST_DOCUMENT_OUTPUT_H_
#define DORVANE_HOST_DOCUMENT_OUTPUT_H_

#include <ostream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "host/document_pictures.h"
#include "hostkit/host_api.h"

namespace dorvane {

struct CodePage;

enum class DocumentFormat { kVeld, kPostScript, kPdf, kHtml };

// A document is one session of the engine, which stays open from page to page.
class DocumentOutput {
 public:
  DocumentOutput(DocumentFormat format, std::ostream& stream) : format_(format), stream_(stream) {}

  // Writes the page that the engine holds; `text` is its tagged text. Without `pictures`, they are
  // those of the engine's image.
  HostResult WritePage(std::string_view text, bool is_new_session,
                       PagePictures* pictures = nullptr);

  // Behind the last page, before the engine stops or reads anything else. Ends the session.
  HostResult Finish();

  // Why the last page or the end could not be written, or not as a whole. Empty when that was not
  // the reason.
  std::string TakeProblem() { return std::string(std::exchange(problem_, {})); }

 private:
  HostResult Fail(std::string_view problem);
  std::vector<DocumentPicture> PicturesFrom(PagePictures* host);
  HostResult WriteEnd();
  bool WritePdfPage(const std::vector<DocumentPicture>& pictures);
  bool WriteHtmlPage(const std::vector<DocumentPicture>& pictures);

  const DocumentFormat format_;
  std::ostream& stream_;
  int page_count_ = 0;
  bool is_lost_ = false;                      // a PDF whose beginning doesn't fit what would follow
  const CodePage* html_code_page_ = nullptr;  // that the document's head names
  std::string_view problem_;  // of a text that stays; there may be no memory for another
};

}  // namespace dorvane

#endif  // DORVANE_HOST_DOCUMENT_OUTPUT_H_
