// White letters on coloured paper that isn't dark, as posters and covers have them, and on panels
// in uneven light, which may be as bright as paper in the shade, and have no edge to the table that
// a sheet lies on. What is lighter than the paper would be lost.
#ifndef DORVANE_PAGESCAN_LIGHT_LETTERS_H_
#define DORVANE_PAGESCAN_LIGHT_LETTERS_H_

#include <memory>
#include <vector>

#include "pictures/pix_parts.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// What is far lighter or darker than the ground of a page before its light is evened. Takes time to
// find, and serves for both.
class PrintOnGrounds {
 public:
  explicit PrintOnGrounds(PixPointer grey);  // 8 bits a pixel
  ~PrintOnGrounds();

  // `even` is what became of the page in even light. Lines of light letters that aren't dark there
  // yet, or stand among dark grain, become so, on a ground that is paper as far as it reaches.
  // Answers where such grounds are.
  std::vector<ShapeBox> DarkenOnPanels(Pix* even) const;

  // The strokes of large letters that aren't black, as headings in colour, are wider than the
  // places by which the light is measured: they became as light as paper in the shade. They get
  // black.
  void DarkenLarge(Pix* even) const;

 private:
  struct Found;

  PixPointer grey_;
  std::unique_ptr<const Found> found_;  // null on small pages
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_LIGHT_LETTERS_H_
