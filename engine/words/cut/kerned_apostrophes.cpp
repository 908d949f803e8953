/*
 * Tells an apostrophe from accents and broken pieces by its box and by how far the other blob's
 * ink keeps away from it, row by row. Where such a mark follows a body whose middle is further
 * right, the two change places in the chain.
 */
#include "engine/words/cut/kerned_apostrophes.h"

#include <algorithm>

#include "engine/classify/code_page_table.h"
#include "engine/lines/blob.h"
#include "engine/lines/ink_extents.h"
#include "engine/runtime/status.h"

namespace dorvane {

bool IsApostropheBeside(const Blob& mark, const Blob& body) {
  const Rect &a = mark.box, &b = body.box;
  const int width = a.Width(), height = a.Height();
  const bool is_before = a.MiddleX() < b.MiddleX();
  if (height <= width || a.right < b.left || a.left > b.right || 2 * a.bottom > b.top + b.bottom ||
      2 * (a.bottom - b.top) <= height) {
    return false;
  }
  // An ľ has its accent there.
  if (!is_before && StatusGet(StatusWord::kCodePage) == kCentralEuropeanCodePage) return false;
  const auto keeps_clear = [&](int bottom, int distance) {
    const EngineVector<InkExtent> rows = BlobRowExtents(body, {b.left, b.top, b.right, bottom});
    return std::ranges::none_of(rows, [&](const InkExtent& row) {
      return row.HasInk() && (is_before ? row.first - a.right : a.left - row.last) < distance;
    });
  };
  // Beside a mark 4 wide that ends at column 12, the ink may start at column 16; for another
  // mark's height below, at column 13.
  return keeps_clear(a.bottom, width) && keeps_clear(a.bottom + height, 1);
}

void MoveLettersBehindApostrophes(WordChunk& word) {
  for (Blob* blob = word.blobs; blob != nullptr && blob->next != nullptr; blob = blob->next) {
    Blob* const mark = blob->next;
    if (mark->box.MiddleX() >= blob->box.MiddleX() || !IsApostropheBeside(*mark, *blob)) continue;
    BlobMoveBehind(word.blobs, *blob, *mark);
    // The loop thus goes on from the moved body, which may have to pass a second mark.
    blob = mark;
  }
}

}  // namespace dorvane
