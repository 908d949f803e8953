/*
 * Writes the current page as an HTML document, either with everything at fixed places (kHtml108)
 * or as text and pictures that flow. Run puts out the head, a navigation bar, the body and a
 * second bar, in that order, through the shared page text buffer. What links pages to each other
 * lives in the document's HtmlSeries, which outlasts the Writer made for each call. Pages must
 * therefore be written in their order, and a kHtml page before the kHtml108 page that belongs to
 * it.
 */
#include "engine/output/html_page_writer.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/code_page_table.h"
#include "engine/document/page_document.h"
#include "engine/output/html_parts.h"
#include "engine/output/html_zone_writer.h"
#include "engine/output/page_text_buffer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

// Names of files that the document remembers.
EngineString Shortened(std::string_view name, size_t most) {
  // Makes a copy, so the name no longer depends on the setting's text. Names within the limit stay
  // whole.
  return EngineString(name.substr(0, most));
}

constexpr size_t kLongestName = 255, kLongestListedName = 250;
constexpr int32_t kBarTop = 3, kTextTop = 28;  // of pages with fixed places, in points

class Writer {
 public:
  explicit Writer(OutputFormat format)
      : format_(format),
        page_(CurrentDocument().page),
        series_(CurrentDocument().html),
        zones_(format, kTextTop) {}

  void Run();

 private:
  bool IsFixed() const { return format_ == OutputFormat::kHtml108; }

  void WriteHead() const;
  void WriteNavigation(int32_t top) const;
  void WriteFixedPage();
  void WriteFlow();
  void RememberNames() const;

  const OutputFormat format_;
  const DocPage& page_;
  HtmlSeries& series_;
  HtmlZoneWriter zones_;
};

void Writer::Run() {
  TraceStep(TraceStepCode::kWorkUnit);
  // Leaves before the series changes, so a page that isn't written takes no number.
  if (StateHasAny(EngineState::kOutputCloseRequested)) return;
  series_.has_fixed_pages = IsFixed() || format_ == OutputFormat::kHtml;
  // The first zone speaks for the whole page; a page without zones counts as Western.
  series_.code_page = page_.zones.IsEmpty() ? kWesternCodePage : page_.zones.first->code_page;
  WriteHead();
  if (!IsFixed()) {
    // Has to come before the navigation, which shows the number of entries as the page number, and
    // before WriteFlow, which passes the last entry on. A kHtml108 page adds none: if the third
    // page is written as kHtml and then as kHtml108, both show 3.
    series_.pages.push_back(
        {.number = static_cast<int32_t>(series_.pages.size()) + 1,
         .file = Shortened(SettingGetText(Setting::kHtmlPageFile), kLongestListedName),
         .title = {}});
  }
  WriteNavigation(kBarTop);
  if (IsFixed()) {
    WriteFixedPage();
  } else {
    WriteFlow();
  }
  // Below the page's lower edge: if that is at 792 points, the bar stands at 28 + 792 + 3 = 823.
  // Flowing pages ignore the place.
  WriteNavigation(kTextTop + HtmlPoints(page_.box.bottom) + kBarTop);
  // Only after both bars, as each links to the previous page and would otherwise link to this one.
  // A kHtml page leaves the names alone, because its kHtml108 page still needs those of the page
  // before.
  if (format_ != OutputFormat::kHtml) RememberNames();
  PageTextPut("</BODY>\n</HTML>\n");
  TraceStep(TraceStepCode::kWorkUnit);
}

void Writer::WriteHead() const {
  const std::string_view folder = SettingGetText(Setting::kHtmlPageFolder);
  PageTextPut("<HTML>\n<HEAD>\n");
  HtmlHeadWrite(series_.code_page, folder, SettingGetText(Setting::kHtmlStyleSheet));
  PageTextPut("<TITLE>");
  PageTextPut(SettingGetText(Setting::kHtmlPageTitle));
  PageTextPut("</TITLE>\n</HEAD>\n<BODY bgcolor=\"#FFFFFF\">\n");
  // The two forms of a page name each other's files here; formats that only flow get no script.
  if (format_ == OutputFormat::kHtml) {
    HtmlRedirectScript(folder, SettingGetText(Setting::kHtmlFixedPageFile));
  } else if (IsFixed()) {
    HtmlFallbackScript(SettingGetText(Setting::kHtmlFirstPageFolder),
                       SettingGetText(Setting::kHtmlPageFile));
  }
}

void Writer::WriteNavigation(int32_t top) const {
  HtmlNavBar({
      .page_number = static_cast<int32_t>(series_.pages.size()),
      .page_folder = SettingGetText(Setting::kHtmlPageFolder),
      .first_page_folder = SettingGetText(Setting::kHtmlFirstPageFolder),
      .next_page =
          SettingGetText(IsFixed() ? Setting::kHtmlNextFixedPageFile : Setting::kHtmlNextPageFile),
      .previous_page = IsFixed() ? series_.previous_fixed_file : series_.previous_file,
      .index_page = SettingGetText(Setting::kHtmlIndexFile),
      .has_first_page_folder = !IsFixed(),
      .left = IsFixed() ? HtmlPoints(page_.box.left) : 0,
      .top = IsFixed() ? top : 0,
  });
}

void Writer::WriteFixedPage() {
  constexpr int32_t kRoomBeside = 200;
  for (const DocExtraZone& zone : page_.extra_zones) {
    // Width and height are differences of converted edges, so that a picture's right and lower
    // edges agree with other places converted in the same way.
    const int32_t left = HtmlPoints(zone.box.left), top = HtmlPoints(zone.box.top);
    HtmlAbsPictureImg({.left = left,
                       .top = kTextTop + top,
                       .width = HtmlPoints(zone.box.right) - left,
                       .height = HtmlPoints(zone.box.bottom) - top},
                      SettingGetText(Setting::kHtmlPageFolder), zone.name);
  }
  HtmlPageTableOpen(HtmlPoints(page_.box.right) + kRoomBeside);
  // Fixed pages have no entry of their own in the series, hence the null.
  for (const DocZone& zone : page_.zones) zones_.HtmlZoneWrite(zone, nullptr);
  zones_.Finish();
  HtmlPageTableClose();
}

// Text and pictures in their common order. A picture never stands within a table, and only those
// that have a name have a file.
void Writer::WriteFlow() {
  // Run has just added this entry. The reference holds as long as no further page is added.
  HtmlPageEntry& entry = series_.pages.back();
  const DocZone* zone = page_.zones.first;
  const DocExtraZone* picture = page_.extra_zones.first;
  while (zone != nullptr || picture != nullptr) {
    // Merges two lists by their order, with text first where both are equal. Table cells go ahead
    // of a waiting picture whatever its order: a picture of order 4 between cells of order 3 and 5
    // follows the second cell. Once the text runs out, the remaining pictures follow.
    const bool is_text_next =
        zone != nullptr &&
        (picture == nullptr || zone->order <= picture->order || zone->HasLayoutFlags(kTableCell));
    if (is_text_next) {
      zones_.HtmlZoneWrite(*zone, &entry);
      zone = zone->next;
    } else {
      const std::string_view name = picture->name;
      // A picture with a next_line is passed over here as well.
      if (!name.empty() && picture->next_line == nullptr) {
        HtmlPictureImg(SettingGetText(Setting::kHtmlPageFolder), name);
      }
      picture = picture->next;
    }
  }
  zones_.Finish();
}

// The next page links back to this one.
void Writer::RememberNames() const {
  // Copied because the settings will name other files by the time the next page is written.
  series_.previous_file = Shortened(SettingGetText(Setting::kHtmlPageFile), kLongestName);
  series_.previous_fixed_file =
      Shortened(SettingGetText(Setting::kHtmlFixedPageFile), kLongestName);
}

}  // namespace

void HtmlPageWriter(OutputFormat format) {
  Writer(format).Run();
}

}  // namespace dorvane
