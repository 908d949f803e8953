// Fonts are measured word by word, and few letters tell little: a number often comes out smaller
// than the words beside it, or in another face. Pages that are shown want quieter lines.
#ifndef DORVANE_ENGINE_DOCUMENT_EVEN_FONTS_H_
#define DORVANE_ENGINE_DOCUMENT_EVEN_FONTS_H_

#include "engine/document/page_document.h"

namespace dorvane {

// Gives each line one face and one size, those of most of its letters, and lines of a zone that
// hardly differ in size one face. Words stay bold or slanted, and what is plainly of another size
// or pitch stays so.
void EvenOutFonts(PageDocument& document);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_EVEN_FONTS_H_
