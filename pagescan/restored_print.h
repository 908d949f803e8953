// Small print in black and white as it was before a scanner had too few pixels for it.
//
// An e of seven rows keeps its left curve and a dot, or runs full, and no change of all the ink
// makes an e of them. A network of the program's own has learnt how letters look that a scan or a
// fax has left like that. It draws each pixel as four, by the ink around it, as far as a letter
// reaches. datakit makes it from text that is drawn twice: as it was printed, and as scanners have
// it.
#ifndef DORVANE_PAGESCAN_RESTORED_PRINT_H_
#define DORVANE_PAGESCAN_RESTORED_PRINT_H_

#include <cstddef>
#include <cstdint>
#include <iterator>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Twice as wide and high as `ink`, which has 1 bit a pixel.
PixPointer RestoredPrint(Pix* ink);

// The network. It goes over the page by squares of 2 x 2 pixels. Each layer notes some things about
// each square near ink, from what the layer before it noted about that one and eight around it; the
// first one, from the ink. All else is paper, of which every note is 0. No note is below 0, either.
struct PrintRestorer {
  static constexpr int32_t kNear = 3;     // pixels from ink, each way
  static constexpr int32_t kSquare = 2;   // pixels a side
  static constexpr int32_t kInkSide = 6;  // of what the first layer sees, around one
  static constexpr int32_t kSteps[] = {1, 1, 2, 2, 1, 1, 1};  // from a square to those around it
  static constexpr size_t kInk = size_t{kInkSide} * kInkSide, kLayers = std::size(kSteps),
                          kAround = 9, kNotes = 48;
  static constexpr size_t kDrawnSide = 2 * kSquare, kDrawn = kDrawnSide * kDrawnSide;
  static constexpr int32_t kOneOfWeight = 256, kOneOfNote = 128;  // what stands for 1

  using Note = int16_t;
  Note ink[kInk][kNotes];  // what each black pixel adds to the first notes, row by row
  Note ink_bias[kNotes];
  struct Layer {
    int16_t weights[kNotes][kAround][kNotes];  // row by row
    Note biases[kNotes];
  } layers[kLayers];
  int16_t drawn[kDrawn][kNotes];  // the pixels of a square at twice the resolution, row by row
  Note drawn_biases[kDrawn];      // the sum is above 0 for ink
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_RESTORED_PRINT_H_
