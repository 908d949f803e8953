#include "pagescan/restored_print.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "ipcore/ip_row_scan.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Trained by datakit.
constexpr PrintRestorer kRestorer = {
#include "pagescan/print_restorer.inc"
};

constexpr size_t kNotes = PrintRestorer::kNotes;
constexpr int32_t kSquare = PrintRestorer::kSquare, kInkSide = PrintRestorer::kInkSide,
                  kInkReach = (kInkSide - kSquare) / 2;
constexpr int32_t kLongestStep = std::ranges::max(PrintRestorer::kSteps);

using Notes = std::array<PrintRestorer::Note, kNotes>;

// What the first layer adds up for a row of its square, by the black pixels there.
using NotesByRow = std::array<std::array<Notes, 1 << kInkSide>, kInkSide>;
constexpr NotesByRow kNotesByRow = [] {
  NotesByRow by_row = {};
  for (size_t y = 0; y < kInkSide; ++y) {
    for (size_t row = 0; row < by_row[y].size(); ++row) {
      for (size_t x = 0; x < kInkSide; ++x) {
        if ((row >> (kInkSide - 1 - x) & 1) == 0) continue;
        for (size_t i = 0; i < kNotes; ++i) {
          by_row[y][row][i] = static_cast<PrintRestorer::Note>(by_row[y][row][i] +
                                                               kRestorer.ink[y * kInkSide + x][i]);
        }
      }
    }
  }
  return by_row;
}();

// The last rows of a layer's notes, with paper on both sides. More aren't needed at a time.
class NotedRows {
 public:
  explicit NotedRows(int32_t width)
      : width_(static_cast<size_t>(width + 2 * kLongestStep)), notes_(kRows * width_) {}

  // The same as that of the row so many before.
  Notes* Row(int32_t y) { return &notes_[static_cast<size_t>(y) % kRows * width_ + kLongestStep]; }

  static constexpr int32_t kRows = 16;
  static_assert(kRows > 2 * kLongestStep);

 private:
  size_t width_;
  std::vector<Notes> notes_;
};

Notes NotesOfInk(const PixRows& ink, int32_t left, int32_t top) {
  Notes notes;
  std::ranges::copy(kRestorer.ink_bias, notes.begin());
  for (int32_t y = 0; y < kInkSide; ++y) {
    constexpr int32_t kWord = 32;
    const uint32_t* const words = ink[top + y] + left / kWord;
    const uint64_t pixels = (uint64_t{words[0]} << kWord | words[1]) << left % kWord;
    const Notes& of_row = kNotesByRow[static_cast<size_t>(y)][pixels >> (2 * kWord - kInkSide)];
    for (size_t i = 0; i < kNotes; ++i) {
      notes[i] = static_cast<PrintRestorer::Note>(notes[i] + of_row[i]);
    }
  }
  for (PrintRestorer::Note& note : notes) note = std::max<PrintRestorer::Note>(note, 0);
  return notes;
}

// Most of the work is done here. Newer processors sum up two or four times as many products at a
// time.
#if defined(__x86_64__)
[[gnu::target_clones("arch=x86-64-v4", "avx2", "default")]]
#endif
Notes NotesOfNotes(const PrintRestorer::Layer& layer, const std::array<const Notes*, 3>& rows,
                   int32_t x, int32_t step) {
  constexpr int32_t kMost = 8191;  // the sum of all products stays within 32 bits
  std::array<Notes, PrintRestorer::kAround> around;
  for (size_t i = 0; i < rows.size(); ++i) {
    const Notes* const middle = rows[i] + x;
    around[3 * i] = middle[-step];
    around[3 * i + 1] = middle[0];
    around[3 * i + 2] = middle[step];
  }
  const PrintRestorer::Note* const values = around[0].data();
  std::array<int32_t, kNotes> sums = {};
  for (size_t i = 0; i < kNotes; i += 4) {  // the compiler sums up eight products at a time of each
    const int16_t *const a = layer.weights[i][0], *const b = layer.weights[i + 1][0],
                         *const c = layer.weights[i + 2][0], *const d = layer.weights[i + 3][0];
    int32_t of_a = 0, of_b = 0, of_c = 0, of_d = 0;
#pragma GCC unroll 32
    for (size_t k = 0; k < PrintRestorer::kAround * kNotes; ++k) {
      of_a += values[k] * a[k];
      of_b += values[k] * b[k];
      of_c += values[k] * c[k];
      of_d += values[k] * d[k];
    }
    sums[i] = of_a;
    sums[i + 1] = of_b;
    sums[i + 2] = of_c;
    sums[i + 3] = of_d;
  }
  Notes notes;
  for (size_t i = 0; i < kNotes; ++i) {
    const int32_t note = sums[i] / PrintRestorer::kOneOfWeight + layer.biases[i];
    notes[i] = static_cast<PrintRestorer::Note>(std::min(std::max(note, 0), kMost));
  }
  return notes;
}

// The ink of a square, at twice its resolution.
void Draw(const Notes& notes, int32_t x, int32_t y, const PixRows& restored) {
  constexpr size_t kSide = PrintRestorer::kDrawnSide;
  for (size_t i = 0; i < PrintRestorer::kDrawn; ++i) {
    const int32_t bias = kRestorer.drawn_biases[i] * PrintRestorer::kOneOfWeight;
    if (std::inner_product(notes.begin(), notes.end(), kRestorer.drawn[i], bias) > 0) {
      const auto down = static_cast<int32_t>(i / kSide), right = static_cast<int32_t>(i % kSide);
      SET_DATA_BIT(restored[2 * kSquare * y + down], 2 * kSquare * x + right);
    }
  }
}

}  // namespace

PixPointer RestoredPrint(Pix* ink) {
  constexpr int32_t kNear = 2 * PrintRestorer::kNear + 1;
  constexpr int32_t kSpare = 64;  // rows are read by two words
  constexpr size_t kLayers = PrintRestorer::kLayers;
  // In squares; those at the right and lower edges may be cut.
  const int32_t width = (pixGetWidth(ink) + 1) / kSquare,
                height = (pixGetHeight(ink) + 1) / kSquare;
  const PixPointer seen =
      Checked(pixAddBorderGeneral(ink, kInkReach, kSpare, kInkReach, kSpare, 0));
  const PixPointer whole = Checked(pixAddBorderGeneral(ink, 0, kSquare, 0, kSquare, 0));
  const PixPointer near_pixels = Dilated(whole.get(), kNear, kNear);
  const PixPointer near = Checked(pixReduceRankBinary2(near_pixels.get(), 1, nullptr));
  PixPointer restored = Checked(pixCreate(2 * kSquare * width, 2 * kSquare * height, 1));
  const PixRows near_rows(near.get()), seen_rows(seen.get()), restored_rows(restored.get());

  // Calls note(x) for the squares near ink of a row, if the page has it.
  const auto for_each_near = [&](int32_t y, auto note) {
    if (y < 0 || y >= height) return;
    IpVisitRuns(near_rows[y], {0, width - 1}, true, [&](IpRun run) {
      for (int32_t x = run.first; x <= run.last; ++x) note(x);
    });
  };
  const auto begin_row = [&](NotedRows& rows, int32_t y) {
    Notes* const row = rows.Row(y);
    for_each_near(y - NotedRows::kRows, [row](int32_t x) { row[x] = {}; });
    return row;
  };
  // Each layer follows the one before it as soon as the rows are there that it needs.
  std::vector<NotedRows> noted(kLayers + 1, NotedRows(width));
  const int32_t delay =
      std::accumulate(std::begin(PrintRestorer::kSteps), std::end(PrintRestorer::kSteps), 0);
  for (int32_t first = 0; first < height + delay; ++first) {
    int32_t y = first;
    Notes* row = begin_row(noted[0], y);
    for_each_near(y, [&](int32_t x) { row[x] = NotesOfInk(seen_rows, kSquare * x, kSquare * y); });
    for (size_t i = 0; i < kLayers; ++i) {
      const int32_t step = PrintRestorer::kSteps[i];
      y -= step;
      row = begin_row(noted[i + 1], y);
      const std::array<const Notes*, 3> rows = {noted[i].Row(y - step), noted[i].Row(y),
                                                noted[i].Row(y + step)};
      for_each_near(y,
                    [&](int32_t x) { row[x] = NotesOfNotes(kRestorer.layers[i], rows, x, step); });
    }
    for_each_near(y, [&](int32_t x) { Draw(row[x], x, y, restored_rows); });
  }
  restored = Checked(pixRemoveBorderGeneral(restored.get(), 0,
                                            pixGetWidth(restored.get()) - 2 * pixGetWidth(ink), 0,
                                            pixGetHeight(restored.get()) - 2 * pixGetHeight(ink)));
  pixSetResolution(restored.get(), 2 * pixGetXRes(ink), 2 * pixGetYRes(ink));
  return restored;
}

}  // namespace dorvane
