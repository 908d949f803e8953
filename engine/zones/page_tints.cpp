/*
 * Keeps the tints as the host gave them and maps a copy through the page's present origin at each
 * call.
 */
#include "engine/zones/page_tints.h"

#include <utility>

#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

RectList g_tints;

}  // namespace

void PageTintsSet(RectList tints) {
  g_tints = std::move(tints);
}

RectList PageTints() {
  RectList tints = g_tints;
  for (Rect& tint : tints) tint = CurrentPage().origin.WithinPage(tint);
  return tints;
}

}  // namespace dorvane
