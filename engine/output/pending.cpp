#include "engine/document/pending.h"

#include <string>

#include "engine/output/page_text_buffer.h"
#include "engine/output/page_writers.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

std::string EmptyPage(int page_number) {
  const PageRecord& page = CurrentPage();
  const std::string resolutions =
      std::to_string(page.x_resolution) + ";" + std::to_string(page.y_resolution);
  const std::string size = std::to_string(page.width) + ";" + std::to_string(page.height);
  return "\r\n[a;\"VELD.12.0\";E;\"" + std::string(kEngineVersion) + "\"]\r\n[d;\"\"]\r\n[p;" +
         std::to_string(page_number) + ";P;0;S;0;0;" + resolutions + ";0;0;" + size +
         ";1;1;2]\r\n[g\r\n";
}

}  // namespace

// There are no page writers yet: every format gets the tagged text of an empty page.
void WritePageText(const PageTextRequest& request) {
  const RecognitionStandIn* stand_in = GetRecognitionStandIn();
  const bool has_text = stand_in != nullptr && !stand_in->page_text.empty();
  PageTextPut(has_text ? stand_in->page_text : EmptyPage(request.page));
}

}  // namespace dorvane
