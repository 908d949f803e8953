/*
 * Chooses the writer by the requested format. Several formats share a writer, and each writer is
 * handed just what its constructor takes: the whole request, the page, the format or nothing.
 */
#include "engine/output/page_writers.h"

#include "engine/output/html_page_writer.h"
#include "engine/output/pdf_page_writer.h"
#include "engine/output/ps_page_writer.h"
#include "engine/output/text_field_writer.h"
#include "engine/output/veld_columns_writer.h"
#include "engine/output/veld_page_writer.h"

namespace dorvane {

void WritePageText(const PageTextRequest& request) {
  // There is no default case: a number that is none of the enumerators falls through, and nothing
  // is written.
  switch (request.format) {
    case OutputFormat::kVeld:
    case OutputFormat::kVeldLayout:
      VeldPageWriter(request);
      break;
    case OutputFormat::kPostScript:
      PsPageWriter(request.page);
      break;
    case OutputFormat::kPdf:
      PdfPageWriter();
      break;
    case OutputFormat::kVeldColumns:
      VeldPageWriter3(request);
      break;
    case OutputFormat::kHtml:
    case OutputFormat::kHtml108:
    case OutputFormat::kHtml109:
    case OutputFormat::kHtml110:
      HtmlPageWriter(request.format);
      break;
    case OutputFormat::kPlainText0:
    case OutputFormat::kPlainText:
    case OutputFormat::kPlainText105:
    case OutputFormat::kPlainText106:
      TextFieldWriter(request);
      break;
  }
}

}  // namespace dorvane
