// The network that RestoredPrint() draws with.
//
// It goes over the page by squares of 2 x 2 pixels. Each layer notes some things about each square
// near ink, from what the layer before it noted about that one and eight around it; the first one,
// from the ink. All else is paper, of which every note is 0. No note is below 0, either.
#ifndef DORVANE_PAGESCAN_PRINT_RESTORER_H_
#define DORVANE_PAGESCAN_PRINT_RESTORER_H_

#include <cstddef>
#include <cstdint>

#pragma GCC visibility push(default)

namespace dorvane {

struct PrintRestorer {
  static constexpr int32_t kNear = 3;     // pixels from ink, each way
  static constexpr int32_t kSquare = 2;   // pixels a side
  static constexpr int32_t kInkSide = 6;  // of what the first layer sees, around one
  // Of each layer: from a square to those around it.
  static constexpr int32_t kSteps[] = {1, 1, 2, 2, 2, 1, 3, 2, 1, 1, 1, 1};
  static constexpr size_t kInk = size_t{kInkSide} * kInkSide,
                          kLayers = sizeof kSteps / sizeof *kSteps, kAround = 9, kNotes = 48;
  static constexpr size_t kDrawnSide = 2 * kSquare, kDrawn = kDrawnSide * kDrawnSide;
  static constexpr size_t kAtOnce = 4;  // notes that processors multiply at a time
  // What stands for 1. No weight is above it in a layer: more than one product wouldn't fit into
  // the 16 bits in which some processors add up two.
  static constexpr int32_t kOneOfInk = 256, kOneOfNote = 16, kOneOfWeight = 64,
                           kOneOfSum = kOneOfNote * kOneOfWeight;

  struct alignas(16) Notes {
    uint8_t of_square[kNotes];
  };
  struct alignas(64) Layer {
    int8_t weights[kAround][kNotes / kAtOnce][kNotes][kAtOnce];  // of the notes around, row by row
    int32_t biases[kNotes];
  };

  int16_t ink[kInk][kNotes];  // what each black pixel adds to the first notes, row by row
  int16_t ink_bias[kNotes];
  Layer layers[kLayers];
  int8_t drawn[kDrawn][kNotes];  // the pixels of a square at twice the resolution, row by row
  int32_t drawn_biases[kDrawn];  // the sum is above 0 for ink
};

// Nearly all time goes by here: notes what a layer has about `count` squares side by side. `rows`
// are of the layer before it, `step` apart, and begin at the first square. Up to three squares more
// are read behind the last one.
void NextNotes(const PrintRestorer::Layer& layer, const PrintRestorer::Notes* const rows[3],
               int32_t step, int32_t count, PrintRestorer::Notes* notes);

// The same for processors with AVX2.
void NextNotesAvx2(const PrintRestorer::Layer& layer, const PrintRestorer::Notes* const rows[3],
                   int32_t step, int32_t count, PrintRestorer::Notes* notes);

// And with AVX-512 and its instructions for networks (VNNI).
void NextNotesAvx512(const PrintRestorer::Layer& layer, const PrintRestorer::Notes* const rows[3],
                     int32_t step, int32_t count, PrintRestorer::Notes* notes);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PRINT_RESTORER_H_
