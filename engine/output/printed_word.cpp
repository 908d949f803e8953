/*
 * Works out which part of the page's image shows a word, and where that cutting goes on the
 * written page. The box ends up in pixels and is clipped to the image, while the position stays in
 * tenths of a millimetre.
 */
#include "engine/output/printed_word.h"

#include "engine/document/page_tokens.h"
#include "engine/output/page_picture.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

int32_t Pixels(int32_t tenths_of_millimetre, int32_t resolution) {
  // An inch has 254 tenths of a millimetre, and 127 rounds to the nearest pixel: 100 at 300 dpi
  // gives 30127 / 254 = 118. The product is 64 bits wide so that it can't overflow.
  return static_cast<int32_t>((int64_t{tenths_of_millimetre} * resolution + 127) / 254);
}

}  // namespace

std::optional<PrintedWord> PrintedWordOf(const TextRun& run) {
  if (!StateHasAny(EngineState::kImageLoaded)) return std::nullopt;
  const DocWord& word = run.Word();
  const PageRecord& page = CurrentPage();
  PrintedWord printed = {.box = word.box, .left = run.left};
  int32_t below_baseline = word.box.bottom - word.baseline;
  if (SettingGet(Setting::kBoxesInPixels) != 0) {
    // Here the box is in pixels already, so only the depth below the baseline needs converting.
    below_baseline = TenthMmFromY(word.box.bottom) - TenthMmFromY(word.baseline);
  } else {
    printed.box = {.left = Pixels(word.box.left, page.x_resolution),
                   .top = Pixels(word.box.top, page.y_resolution),
                   .right = Pixels(word.box.right, page.x_resolution),
                   .bottom = Pixels(word.box.bottom, page.y_resolution)};
  }
  // The run's baseline may differ from the word's own, so the depth is carried over to it.
  printed.bottom = run.baseline + below_baseline;
  if (!PdfPictureBoxClip(printed.box)) return std::nullopt;
  return printed;
}

}  // namespace dorvane
