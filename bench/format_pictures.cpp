// format_pictures FOLDER SCAN...: draws the paragraphs and columns that format analysis finds over
// each scan, into SCAN.png in the folder.
#include <filesystem>
#include <iostream>
#include <stdexcept>

#include "bench/scan_image.h"
#include "engine/api/page_text.h"
#include "engine/api/recognition.h"
#include "engine/api/session.h"
#include "engine/document/page_document.h"
#include "engine/runtime/settings.h"
#include "testkit/bitmap_art.h"
#include "testkit/engine_fixture.h"
#include "testkit/engine_reading.h"
#include "testkit/format_layers.h"

namespace dorvane::testkit {
namespace {

// Takes scans one by one through loading, recognition and format analysis, and draws what was
// found over the scan. The engine starts once in main, and each page is ended before the next is
// loaded. A negative answer from the engine becomes an exception with the file's name, which main
// prints before it returns 1, so the scans after it are not drawn.
void DrawScan(const std::filesystem::path& file, const std::filesystem::path& folder) {
  const ScanImage scan(file);
  const auto check = [&file](int result) {
    if (result < 0) throw std::runtime_error(file.string() + ": " + std::to_string(result));
  };
  check(LoadPage(BitmapFromPage(scan.image), scan.dpi));
  check(D_ResetRecognition(1));
  check(D_Recognize());
  check(D_AnalyzePageText());
  Overlay picture(scan.image);
  // Reads the engine's current document, so it has to come before EndPage.
  DrawFormat(picture, CurrentDocument().page, scan.dpi);
  picture.WritePng(folder / file.stem().concat(".png"));
  EndPage();
}

}  // namespace
}  // namespace dorvane::testkit

int main(int count, char** arguments) {
  using namespace dorvane;
  try {
    // The program's own name counts too: three means the folder and one scan.
    if (count < 3) throw std::runtime_error("format_pictures FOLDER SCAN...");
    std::filesystem::create_directories(arguments[1]);
    // Each step runs only if the one before it answered 0.
    if (D_StartupIcr({{StartupProperty::kZoneShapeForm, 2}}) != 0 || D_StartSession() != 0 ||
        testkit::LoadEnglish() != 0) {
      throw std::runtime_error("the engine doesn't start");
    }
    for (int i = 2; i < count; ++i) testkit::DrawScan(arguments[i], arguments[1]);
    EndSession();
    EngineShutdown();
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
  }
}
