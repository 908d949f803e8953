/*
 * Keeps the host's boxes as given on the image and maps a copy through the page's present origin
 * at each call.
 */
#include "engine/zones/text_boxes.h"

#include <utility>

#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

RectList g_boxes;

}  // namespace

void TextBoxesSet(RectList boxes) {
  g_boxes = std::move(boxes);
}

RectList TextBoxes() {
  RectList boxes = g_boxes;
  for (Rect& box : boxes) box = CurrentPage().origin.WithinPage(box);
  return boxes;
}

}  // namespace dorvane
