// Parts of the page image as the PDF and PostScript writers put them into the text, for words that
// were not read with certainty.
#ifndef DORVANE_ENGINE_OUTPUT_PAGE_PICTURE_H_
#define DORVANE_ENGINE_OUTPUT_PAGE_PICTURE_H_

#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

class EngineStream;

// Cuts the box at the page's edges. False when nothing is left of it, or no page image is loaded.
bool PdfPictureBoxClip(Rect& box);

struct PagePictureForm {
  bool is_ascii85 = false;   // with its end mark
  bool is_inverted = false;  // 1 is white
};

// Writes the packed rows of a box. Returns the bytes that the stream has taken: 0 for a box that is
// empty or leaves the page.
int PdfPictureData(const Rect& box, EngineStream& stream, PagePictureForm form,
                   int32_t& bytes_per_row);

// Appends the text of the bytes, without the end mark "~>".
void Ascii85Encode(std::span<const uint8_t> bytes, EngineVector<uint8_t>& text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PAGE_PICTURE_H_
