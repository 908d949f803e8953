/*
 * Finds ink that recognition left unread by taking away what is known and looking at the rest. The
 * page is reduced to a coarse bitmap of cells, the cells under read letters and known pictures are
 * cleared, and what remains is joined into shapes. StrayLetters decides which lines are too short
 * and doubtful to count as text, so that their ink stays in. Everything works on the engine's
 * current page, which must be the one that the given DocPage was read from.
 */
#include "host/unread_ink.h"

#include <algorithm>
#include <cstdlib>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/median.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int32_t kCell = 8;  // pixels: the ink is looked at from afar

Bitmap InkCells() {
  return MaskReduced(MaskReduced(MaskReduced(PageView(CurrentPage()))));
}

// With the cells that the box touches.
void ClearCells(const Rect& box, Bitmap& cells) {
  // Edges are inclusive pixels: a box from 17 to 30 touches cells 2 and 3. The touched cells are
  // clipped to the bitmap, since a grown box may reach beyond the page.
  if (box.IsEmpty()) return;
  const Rect touched = {box.left / kCell, box.top / kCell, box.right / kCell, box.bottom / kCell};
  const Rect inside = RectIntersection(touched, {0, 0, cells.width() - 1, cells.height() - 1});
  if (!inside.IsEmpty()) RowsClearBox(cells, inside);
}

// From the top down; strokes that nearly touch are one.
std::vector<Rect> ShapesOf(const Bitmap& cells) {
  constexpr int32_t kNear = 2;  // cells
  Bitmap joined = BitmapCloneBlank(cells);
  MorphDilateLine(cells, joined, kNear);
  MorphDilateVLine(joined, joined, kNear);
  std::vector<Rect> shapes;
  for (const CcrObject& shape : CcrExtract(joined)) {
    // Turns cells back into inclusive pixels: left cell 2 and right cell 5 give pixels 24 to 47.
    const auto& [left, top, right, bottom] = shape.box;  // a cell more at the left and above
    shapes.push_back(
        {(left + 1) * kCell, (top + 1) * kCell, (right + 1) * kCell - 1, (bottom + 1) * kCell - 1});
  }
  std::ranges::sort(shapes, RectCompareTopLeft);
  return shapes;
}

template <class Visit>
void ForEachLine(const DocPage& page, Visit visit) {
  for (const DocZone& zone : page.zones) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      visit(*line);
    }
  }
}

}  // namespace

Rect LineBox(const DocLine& line) {
  Rect box;
  if (line.IsDeleted()) return box;
  for (const DocChar& character : LineCharacters(line)) {
    // A negative left edge marks a character without a place on the image, which would stretch the
    // box.
    if (character.box.left >= 0) BoxUnion(box, character.box);
  }
  return box;
}

StrayLetters::StrayLetters(const DocPage& page) {
  EngineVector<int32_t> heights;
  ForEachLine(page, [&heights](const DocLine& line) { heights.push_back(LineBox(line).Height()); });
  if (!heights.empty()) usual_height_ = Median(heights);
}

// Compares sums, so nothing is divided: three characters with 950, 900 and 800 give 2650, below
// 2700, and are stray.
bool StrayLetters::Are(const DocLine& line) const {
  constexpr int32_t kMost = 4, kDoubt = 900, kFarLarger = 3;
  int32_t characters = 0, confidence = 0;
  for (const DocChar& character : LineCharacters(line)) {
    ++characters;
    confidence += character.confidence;
  }
  return characters <= kMost &&
         (confidence < kDoubt * characters || LineBox(line).Height() > kFarLarger * usual_height_);
}

std::vector<Rect> FindUnreadInk(const DocPage& page, const std::vector<Rect>& pictures) {
  constexpr int32_t kAround = 4;                          // pixels beside a letter that are its own
  constexpr int32_t kLeastWidth = 30, kLeastHeight = 15;  // hundredths of an inch
  const PageRecord& image = CurrentPage();
  if (!PageHasPixels()) return {};
  Bitmap ink = InkCells();
  const StrayLetters stray(page);
  ForEachLine(page, [&](const DocLine& line) {
    if (stray.Are(line)) return;
    for (const DocChar& letter : LineCharacters(line)) {
      const Rect& box = letter.box;
      // An unrecognised character keeps its ink, so that it can still become part of a shape.
      if (box.left < 0 || letter.code == kUnrecognisedCode) continue;
      ClearCells(RectGrown(box, kAround, kAround), ink);
    }
  });
  for (const Rect& picture : pictures) ClearCells(picture, ink);
  const auto is_at_edge = [&image](const Rect& shape) {
    return shape.left < kCell || shape.top < kCell || shape.right >= image.width - kCell ||
           shape.bottom >= image.height - kCell;
  };
  std::vector<Rect> shapes;
  for (const Rect& shape : ShapesOf(ink)) {
    // At 300 pixels to the inch a shape must be at least 90 wide and 45 high, and more than twice
    // as high as a usual line.
    const bool is_large = 100 * shape.Width() >= kLeastWidth * image.x_resolution &&
                          100 * shape.Height() >= kLeastHeight * image.y_resolution &&
                          shape.Height() > 2 * stray.usual_height();
    if (!is_large || is_at_edge(shape)) continue;
    bool has_text = false;
    ForEachLine(page, [&](const DocLine& line) {
      // One line of real text that lies wholly inside the shape makes it a frame.
      const Rect box = LineBox(line);
      has_text |= !stray.Are(line) && !box.IsEmpty() && RectIntersection(box, shape) == box;
    });
    if (!has_text) shapes.push_back(shape);
  }
  return shapes;
}

}  // namespace dorvane
