// White letters on coloured paper that isn't dark, as posters and covers have them beside dark
// ones. What is lighter than the paper would be lost.
#ifndef DORVANE_PAGESCAN_LIGHT_LETTERS_H_
#define DORVANE_PAGESCAN_LIGHT_LETTERS_H_

#include "pagescan/even_light.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel and this light, and `even` is what EvenlyLit() made of it. There, such
// letters become as dark as others.
void DarkenLightLetters(Pix* grey, const PaperLight& light, Pix* even);

// The same for panels in uneven light, which may be as bright as paper in the shade, and have no
// edge to the table that a sheet lies on. `even` is what became of `grey`. Lines of light letters
// that aren't dark there yet become so, on a ground that is paper as far as it reaches.
void DarkenPrintOnPanels(Pix* grey, Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_LIGHT_LETTERS_H_
