/*
 * Finds ink that hangs over or under a neighbouring letter, such as the slanted ends of italics
 * and dots beside their stems, and bends cutting paths around it. Each overhang has an extent of
 * columns for each of its rows and a root, the place where it joins its letter.
 * LeadAroundOverhangs() compares a path with the root to learn which side the ink belongs to, so
 * both must use the columns and rows of the word's image.
 */
#include "engine/words/cut/reseg_overhangs.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/take_ink.h"

namespace dorvane {
namespace {

// The ink from `first_row` to `last_row`, as far as it goes on in `root_row` above or below them.
void AddOverhangs(const ByteMap& word, int first_row, int last_row, int root_row,
                  EngineVector<Overhang>& overhangs) {
  // A copy, because the ink is taken out piece by piece, so that a later column starts only on
  // what is left.
  ByteMap image = word;
  EngineVector<InkPixel> ink;
  // The block's row next to the root. Ink that doesn't reach it is no overhang.
  const int nearest = root_row < first_row ? first_row : last_row;
  for (int x = 0; x < image.width; ++x) {
    if (image.Row(nearest)[x] == 0) continue;
    TakeInk(image, {x, nearest}, first_row, last_row, SIZE_MAX, ink);
    Overhang found;
    found.first_row = first_row;
    found.rows.resize(static_cast<size_t>(last_row - first_row + 1));
    for (const InkPixel& pixel : ink) {
      found.rows[static_cast<size_t>(pixel.y - first_row)].Add(pixel.x, pixel.x);
    }
    found.root_row = root_row;
    found.root = found.rows[static_cast<size_t>(nearest - first_row)];
    overhangs.push_back(std::move(found));
  }
}

Overhang OverhangOf(const HangingDot& dot, const Rect& word) {
  const Rect& box = dot.dot->box;
  // From the page to the word's image: with the word at 200, a box from 210 to 214 and a stem at
  // 212 give rows of 10 to 14 and a root of 12.
  const int stem_x = dot.stem_x - word.left;
  Overhang overhang;
  overhang.first_row = box.top - word.top;
  overhang.rows.assign(static_cast<size_t>(box.Height()),
                       {box.left - word.left, box.right - word.left});
  overhang.root_row = dot.stem_y - word.top;
  overhang.root = {stem_x, stem_x};
  return overhang;
}

}  // namespace

EngineVector<Overhang> FindOverhangs(const ResegContext& context) {
  EngineVector<Overhang> overhangs;
  if (!context.HasLines()) return overhangs;
  const Rect& word = context.word.box;
  if (context.is_italic) {
    // The margin keeps uneven tops and feet of small letters out: 24 rows of x-height give 4. Both
    // blocks need at least one row, and their root rows must lie in the image.
    const int margin = context.XHeight() / 8 + 1, last_row = context.image.height - 1;
    const int top = context.bands.x.value - word.top - margin;
    const int bottom = context.bands.base.value - word.top + margin;
    if (top > 0 && top <= last_row) AddOverhangs(context.image, 0, top - 1, top, overhangs);
    if (bottom >= 0 && bottom < last_row) {
      AddOverhangs(context.image, bottom + 1, last_row, bottom, overhangs);
    }
  }
  for (const HangingDot& dot : context.dots) {
    // What was taken for dirt is still among the word's blobs, but may lie outside its box.
    const bool is_inside = dot.dot->box.top >= word.top && dot.stem_y <= word.bottom;
    if (is_inside) overhangs.push_back(OverhangOf(dot, word));
  }
  return overhangs;
}

void LeadAroundOverhangs(const ResegContext& context, EngineVector<uint16_t>& path) {
  for (const Overhang& overhang : context.overhangs) {
    // The path needs a column for every row of the image.
    const int x = path[static_cast<size_t>(overhang.root_row)];
    const bool is_left = x > overhang.root.last;  // of the cut
    // The cut goes through the root itself, so the overhang belongs to neither side and the path
    // stays.
    if (!is_left && x >= overhang.root.first) continue;
    for (size_t i = 0; i < overhang.rows.size(); ++i) {
      const InkExtent& ink = overhang.rows[i];
      uint16_t& column = path[static_cast<size_t>(overhang.first_row) + i];
      // Moves only the rows that would cut the ink or leave it on the wrong side. With a root of
      // 10 to 12 and the cut at 14 there, a row with ink up to 18 moves the path from 15 to 19.
      if (is_left && column <= ink.last) {
        column = static_cast<uint16_t>(std::min(ink.last + 1, context.image.width - 1));
      } else if (!is_left && column >= ink.first) {
        column = static_cast<uint16_t>(std::max(ink.first - 1, 0));
      }
    }
  }
}

}  // namespace dorvane
