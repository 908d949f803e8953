/*
 * Routes a request for a page's text by its format. Two formats go to VeldPageWriter, the column
 * layout gets a page without any text put into the page text buffer, and other formats leave the
 * buffer as it is. The empty page is built from bracketed records, with its size and resolution
 * read from the current page.
 */
#include <initializer_list>
#include <string>

#include "engine/output/page_text_buffer.h"
#include "engine/output/page_writers.h"
#include "engine/output/veld_page_writer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// The line break stands in front of a record, so EmptyPage has to add one more behind its last.
// Record('d', {"\"\""}) gives a line break and [d;""].
std::string Record(char tag, std::initializer_list<std::string> fields) {
  std::string record = {'\r', '\n', '[', tag};
  for (const std::string& field : fields) record += ';' + field;
  return record + ']';
}

std::string InTenthsOfMillimetre(int32_t pixels, int32_t resolution) {
  // Multiplied in 64 bits and rounded to the nearest: 2550 pixels at 300 an inch give (647700 +
  // 150) / 300 = 2159. Without a resolution the size is 0.
  return std::to_string(resolution > 0 ? (int64_t{pixels} * 254 + resolution / 2) / resolution : 0);
}

// The shortest page text there is.
std::string EmptyPage(int page_number) {
  const PageRecord& page = CurrentPage();
  const std::string right = InTenthsOfMillimetre(page.width, page.x_resolution);
  const std::string bottom = InTenthsOfMillimetre(page.height, page.y_resolution);
  const std::string unit = SettingGet(Setting::kBoxesInPixels) == 1 ? "2" : "1";
  return Record('a', {"\"VELD.12.0\"", "E", '"' + std::string(kEngineVersion) + '"'}) +
         Record('d', {"\"\""}) +
         Record('p', {std::to_string(page_number), "P", "0", "S", "0", "0",
                      std::to_string(page.x_resolution), std::to_string(page.y_resolution), "0",
                      "0", right, bottom, "1", "1", unit}) +
         Record('g', {"3810", "0", "0", right, bottom, "O"}) + "\r\n";
}

}  // namespace

// Only the tagged text for hosts is written. Whoever asks for the column layout gets an empty page,
// the others nothing.
void WritePageText(const PageTextRequest& request) {
  switch (request.format) {
    case OutputFormat::kVeld:
    case OutputFormat::kVeldLayout:
      VeldPageWriter(request);
      break;
    case OutputFormat::kVeldColumns:
      PageTextPut(EmptyPage(request.page));
      break;
    default:
      break;
  }
}

}  // namespace dorvane
