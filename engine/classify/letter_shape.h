// Measures of a letter's ink: how far it reaches in each row, and how thick its strokes are.
//
// The ink is that of the letter's blobs; letters that re-segmentation cut out of a word's image
// have none, and their glyph serves instead. Columns and rows are the page's.
#ifndef DORVANE_ENGINE_CLASSIFY_LETTER_SHAPE_H_
#define DORVANE_ENGINE_CLASSIFY_LETTER_SHAPE_H_

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/bitmap/ink_grid.h"
#include "engine/classify/letter.h"
#include "engine/lines/ink_extents.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct WordChunk;

// One entry for each row of the box, the letter's or a part of it, inside which the ink is clipped.
EngineVector<InkExtent> LetterRowExtents(const Letter& letter);
EngineVector<InkExtent> LetterRowExtents(const Letter& letter, const Rect& box);

// Whether the rows are a stem as high as an l and whole up to its top. That of an i ends below its
// dot, and at the height of an x where the dot has gone.
bool IsStemOfL(const EngineVector<InkExtent>& rows, int32_t x_height);

// The first and the last column with ink for each row of the box, -1 for rows without ink.
EngineVector<int32_t> LetterLeftProfile(const Letter& letter);
EngineVector<int32_t> LetterRightProfile(const Letter& letter);

// Whether the letter's top lies far to the right of its foot, by more than skewed print brings: a
// stroke that does so in upright print is a slash.
bool LeansFar(const Letter& letter);

// Finds the letter's stroke width, which is the median length of its short runs, and stores it.
void LetterStrokeWidth(Letter& letter);

// 0 where the ink was given back.
int64_t LetterPixelCount(const Letter& letter);

// Whether an opening mark may stand there: at the start of the word, or behind nothing but marks
// that float above the baseline, as in "«¿Y".
bool MayOpenWord(const WordChunk& word, const Letter& letter);

// The letter's glyph, or else its blobs drawn into `scratch`.
const ByteMap& LetterGlyph(const Letter& letter, ByteMap& scratch);

struct GlyphSize {
  int width, height;
};
GlyphSize LetterGlyphSize(const Letter& letter);

// Calls use(row, first, last) for each run of that glyph, which isn't drawn for it.
template <typename Use>
void ForEachRunOfGlyph(const Letter& letter, Use use) {
  for (int row = 0; row < letter.glyph.height; ++row) {
    ForEachRunOfRow(letter.glyph, row, [&](int first, int last) { use(row, first, last); });
  }
  if (!letter.glyph.IsEmpty()) return;
  const Rect& box = letter.box;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    for (const Span& span : comb->blob->spans) {
      const int first = std::max(span.first, box.left), last = std::min(span.last, box.right);
      if (span.row < box.top || span.row > box.bottom || first > last) continue;
      use(span.row - box.top, first - box.left, last - box.left);
    }
  }
}

InkGrid LetterInkGrid(const Letter& letter, int columns, int rows);

// How many columns the top row of italics stands further right than this one.
int ItalicLeanAt(int row);
ByteMap UprightGlyph(const ByteMap& italic);       // each row moved there
ByteMap TightUprightGlyph(const ByteMap& italic);  // and cut to its ink

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LETTER_SHAPE_H_
