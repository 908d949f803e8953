// zone_pictures FOLDER [SCAN]...: draws the zones that automatic zoning finds over each scan, into
// SCAN.png in the folder. Without a scan, it shows the drawn pages that zoning is tested with.
// Labels say: place in the reading order (zone, type).
//
// It also tells how the page's text was planned: which gutters part columns (green) and which don't
// (orange), and why.
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <iomanip>
#include <iostream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <utility>

#include "bench/scan_image.h"
#include "engine/api/acquisition.h"
#include "engine/api/session.h"
#include "engine/plan/page_plan.h"
#include "engine/runtime/settings.h"
#include "engine/zones/page_record.h"
#include "engine/zones/text_boxes.h"
#include "engine/zones/zone_calls.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "host/page_driver.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/overlay.h"
#include "testkit/zoning_pages.h"
#include "testkit/zoning_score.h"

namespace dorvane::testkit {
namespace {

// Turns a negative engine result into an exception that carries the page's name and the code, such
// as "page: -3". Zero and positive results pass. main catches the exception, prints it and returns
// 1.
void Check(const std::string& name, int result) {
  if (result < 0) throw std::runtime_error(name + ": " + std::to_string(result));
}

// The class is tested first, so a picture stays red whatever its inversion says. Purple and blue
// tell inverted zones from the rest.
Colour ColourOf(int zone) {
  if (ZoneGetClass(zone) == ZoneClass::kPicture) return kRed;
  return ZoneGetInt(zone, ZoneProperty::kInversion) != 0 ? kPurple : kBlue;
}

// The page as its zones lie on it.
PageImage LevelPage() {
  const PageRecord& page = CurrentPage();
  PageImage image(page.width, page.height);
  // Copies as many elements as a row of the new image holds, so a row of the engine's page must be
  // at least that long.
  for (int y = 0; y < page.height; ++y) std::copy_n(page.Row(y), image.stride, image.Row(y));
  return image;
}

// "rows +8.2, prose -3.7, gap -2.5": what speaks for the rows of a table, and against them.
std::string ToldReason(const ColumnReason& reason) {
  // A reason given in words goes before any signs, which are then not shown.
  if (!reason.what.empty()) return std::string(reason.what);
  std::ostringstream told;
  told << std::showpos << std::fixed << std::setprecision(1);
  for (const ColumnSign& sign : reason.signs) {
    // The first sign without weight ends the list, even if a later one has some. The signs that
    // count must therefore stand at the front.
    if (sign.Weight() == 0) break;
    // Nothing has been written before the first sign, so the comma only comes between two of them.
    told << (told.tellp() > 0 ? ", " : "") << sign.name << ' ' << sign.Weight();
  }
  return told.str();
}

// Labels each gutter g1, g2 and so on in the picture, and prints the same name with its reason, so
// that a line of text can be matched to a box. It reads the last plan, so it has to run after
// zoning and before the next page is zoned.
void ShowPlan(Overlay& picture) {
  int number = 0;
  for (const PlanGutter& gutter : LastPagePlan().gutters) {
    const auto& [left, top, right, bottom] = gutter.box;
    const Colour colour = gutter.parts_columns ? kGreen : kOrange;
    const std::string name = 'g' + std::to_string(++number);
    picture.Box(gutter.box, colour);
    picture.Label(left, top, name, colour);
    std::cout << "  " << name << ", columns " << left << '-' << right << ", rows " << top << '-'
              << bottom << (gutter.parts_columns ? ": parts columns, " : ": within a table, ")
              << ToldReason(gutter.reason) << "; above it " << gutter.above << ", below "
              << gutter.below << '\n';
  }
}

// Takes one page through the engine: load it, set what is known of it, level it, add its
// photographs as zones, find the other zones, then draw and print the result. The steps share the
// engine's current page, so their order matters. A slope only counts where is_level is false, and
// without a truth no score is printed.
void DrawZones(const PageImage& image, int dpi, const std::string& name,
               const std::filesystem::path& folder, const ZoningPage* truth = nullptr,
               const std::vector<ShapeBox>& photographs = {}, bool is_level = true,
               const std::vector<ShapeBox>& text_boxes = {}, double slope = 0) {
  Check(name, LoadPage(BitmapFromPage(image), dpi));
  if (!is_level) ExpectSlope(slope);
  RectList grounds;
  for (const auto& [left, top, width, height] : text_boxes) {
    // The boxes come with width and height, but a Rect names its last column and row: left 10 and
    // width 5 give right 14.
    grounds.push_back({left, top, left + width - 1, top + height - 1});
  }
  // Called with an empty list too, so that each page states its own boxes.
  TextBoxesSet(std::move(grounds));
  // This run comes before any zone is made, because the photographs below are placed by the page's
  // origin, which is read after it.
  Check(name, D_Preprocess(static_cast<uint32_t>(OptionToLevel(is_level))));
  for (const auto& [left, top, width, height] : photographs) {
    // Again the last column and row are part of the box, hence the - 1.
    const Rect place = {left, top, left + width - 1, top + height - 1};
    CreateZone(kNewZone,
               {{ZoneProperty::kClass, ZoneClass::kPicture},
                {ZoneProperty::kType, ZoneType::kSolidPicture}},
               RectList{CurrentPage().origin.WithinPage(place)});
  }
  constexpr uint32_t kOptions = 0x324004;
  // Only the run that finds zones is timed. Loading, the first run and drawing stay out of the
  // figure.
  const auto start = std::chrono::steady_clock::now();
  Check(name, D_Preprocess(kOptions));
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  // Drawn on a copy of the engine's page, not on the image passed in, because the zones' boxes
  // refer to the page as the engine now holds it.
  Overlay picture(LevelPage());
  int count = 0;
  for (const int zone : ZoneWalk(kEveryZone)) {
    // Parked zones are neither counted nor drawn.
    if (ZoneGetClass(zone) == ZoneClass::kParked) continue;
    ++count;
    const Rect box = ZoneGetBox(zone);
    // Draws all the rectangles of a zone, while its label sits at the corner of the box around
    // them. A label "3 (7 t1)" means third in the order's numbering, zone 7, type 1.
    picture.Boxes(ZoneRectList(zone), ColourOf(zone));
    picture.Label(box.left, box.top,
                  std::to_string(ZoneGetInt(zone, ZoneProperty::kOutputOrder)) + " (" +
                      std::to_string(zone) + " t" +
                      std::to_string(ZoneGetInt(zone, ZoneProperty::kType)) + ")",
                  ColourOf(zone));
  }
  std::cout << name << ": " << count << " zones, " << time.count() << " ms";
  if (truth != nullptr) {
    const ZoningScore score = ScoreZones(*truth);
    // A good score isn't printed, so a line without one means either a good result or a page
    // without truth.
    if (!score.IsGood()) std::cout << ": " << score;
  }
  std::cout << '\n';
  ShowPlan(picture);
  picture.WritePng(folder / (name + ".png"));
  // Clears the page and its zones for the next call, since main draws many pages in one session.
  // The plan and the zones have to be shown before this.
  EndPage();
  ZonesRemoveAll();
}

// The picture takes the scan's name without folder and extension, so scans drawn in one run need
// different stems. Nothing is known about the right zones of a scan, so it gets no score.
void DrawScan(const std::filesystem::path& file, const std::filesystem::path& folder) {
  const ScanImage scan(file);
  DrawZones(scan.image, scan.dpi, file.stem(), folder, nullptr, scan.photographs, scan.is_level,
            scan.text_boxes, scan.slope);
}

}  // namespace
}  // namespace dorvane::testkit

int main(int count, char** arguments) {
  using namespace dorvane;
  try {
    if (count < 2) throw std::runtime_error("zone_pictures FOLDER [SCAN]...");
    std::filesystem::create_directories(arguments[1]);
    // The session is only started if the startup returned 0.
    if (D_StartupIcr({{StartupProperty::kZoneShapeForm, 2}}) != 0 || D_StartSession() != 0) {
      throw std::runtime_error("the engine doesn't start");
    }
    for (int i = 2; i < count; ++i) testkit::DrawScan(arguments[i], arguments[1]);
    // Only the folder was given, so the drawn pages take the place of scans.
    if (count == 2) {
      for (const int dpi : {100, 150, 200, 300, 400, 600}) {
        for (const testkit::ZoningPage& page : testkit::DrawZoningPages(dpi)) {
          // The resolution is part of the name, or the six pictures of a page would overwrite each
          // other.
          testkit::DrawZones(page.page.image, dpi, page.name + ' ' + std::to_string(dpi),
                             arguments[1], &page);
        }
      }
      for (const testkit::ZoningPage& page : testkit::DrawLayoutPages()) {
        // These pages are passed without a truth, so they are drawn and planned but not scored.
        testkit::DrawZones(page.page.image, 300, page.name, arguments[1]);
      }
      const testkit::Wear skewed = {.skew = 2};
      for (const auto& [name, wear] :
           {std::pair("clean", testkit::kCleanScan), std::pair("office", testkit::kOfficeScan),
            std::pair("copy", testkit::kPhotocopy), std::pair("skewed", skewed)}) {
        for (const testkit::ZoningPage& page : testkit::DrawZoningPages(300)) {
          const testkit::ZoningPage worn = testkit::Worn(page, wear, 1);
          // The worn page is its own truth, so the zones are scored against that page and not
          // against the one it was made from.
          testkit::DrawZones(worn.page.image, 300, page.name + ' ' + name, arguments[1], &worn);
        }
      }
    }
    EndSession();
    EngineShutdown();
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
