// The parts of an HTML page that are not its text: head, scripts, pictures, navigation bar. And the
// two files that belong to a published series of pages: style sheet and index.
//
// A host publishes the series. It names files and folders in the settings; names and titles are
// written as they come.
#ifndef DORVANE_ENGINE_OUTPUT_HTML_PARTS_H_
#define DORVANE_ENGINE_OUTPUT_HTML_PARTS_H_

#include <cstdint>
#include <string>
#include <string_view>

namespace dorvane {

class EngineStream;

int32_t HtmlPoints(int32_t tenths_of_millimetre);  // truncated

// A character of the page's text, which never becomes markup.
void HtmlCharAppend(std::string& text, uint8_t code);

// --- Into the page-text buffer ---

void HtmlHeadWrite(int32_t code_page, std::string_view folder, std::string_view style_sheet);

// Each page of a series comes in two forms. The scripts send a browser to the one it can show.
void HtmlRedirectScript(std::string_view folder, std::string_view fixed_page);
void HtmlFallbackScript(std::string_view folder, std::string_view page);

// In points.
struct HtmlBox {
  int32_t left, top, width, height;
};

// `name` is that of the zone, without an extension.
void HtmlPictureImg(std::string_view folder, std::string_view name);
void HtmlAbsPictureImg(const HtmlBox& box, std::string_view folder, std::string_view name);

void HtmlPageTableOpen(int32_t width);
void HtmlPageTableClose();

struct HtmlNavigation {
  int32_t page_number;
  std::string_view page_folder, first_page_folder;
  std::string_view next_page, previous_page, index_page;  // empty: there is none
  bool has_first_page_folder;                             // the series uses it
  int32_t left, top;                                      // 0, 0 in the flow of the page
};

// Nothing for a page without neighbours.
void HtmlNavBar(const HtmlNavigation& navigation);

// --- Files of a series ---

// A class for each font of the document.
void HtmlStyleSheetWrite(EngineStream& stream);

// A table of all pages that have been written.
void HtmlIndexPageWrite(EngineStream& stream);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_HTML_PARTS_H_
