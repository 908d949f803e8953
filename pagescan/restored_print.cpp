/*
 * Runs a small network with fixed weights over a black and white page and draws the result at
 * twice the resolution. The page is divided into squares: NotesOfInk() turns the pixels around a
 * square into its first notes, each layer mixes them with those of squares a step away, and Draw()
 * makes pixels of the last ones. All layers advance together, each some rows behind the one
 * before, so NotedRows keeps just a few rows of each. Squares far from ink are skipped and stay
 * white.
 */
#include "pagescan/restored_print.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <vector>

#include "ipcore/ip_row_scan.h"
#include "ipcore/ip_wide_loops.h"
#include "pagescan/print_restorer.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Trained by datakit.
constexpr PrintRestorer kRestorer = {
#include "pagescan/print_restorer.inc"
};

constexpr size_t kNotes = PrintRestorer::kNotes;
// kInkReach is how far the pixels that are looked at go beyond the square on each side.
constexpr int32_t kSquare = PrintRestorer::kSquare, kInkSide = PrintRestorer::kInkSide,
                  kInkReach = (kInkSide - kSquare) / 2;
constexpr int32_t kLongestStep = std::ranges::max(PrintRestorer::kSteps);

using Notes = PrintRestorer::Notes;

// What the first layer adds up for a row of its square, by the black pixels there.
using Sums = std::array<int16_t, kNotes>;
// Worked out by the compiler for every pattern of black pixels in each row, the leftmost pixel in
// the highest bit. NotesOfInk() then adds one entry a row instead of testing each pixel.
constexpr auto kSumsByRow = [] {
  std::array<std::array<Sums, 1 << kInkSide>, kInkSide> by_row = {};
  for (size_t y = 0; y < kInkSide; ++y) {
    for (size_t row = 0; row < by_row[y].size(); ++row) {
      for (size_t x = 0; x < kInkSide; ++x) {
        if ((row >> (kInkSide - 1 - x) & 1) == 0) continue;
        for (size_t i = 0; i < kNotes; ++i) {
          by_row[y][row][i] =
              static_cast<int16_t>(by_row[y][row][i] + kRestorer.ink[y * kInkSide + x][i]);
        }
      }
    }
  }
  return by_row;
}();

// The last rows of a layer's notes, with paper on both sides. More aren't needed at a time.
class NotedRows {
 public:
  // Notes begin as zeros, which stand for paper. The margin of kLongestStep on both sides keeps a
  // layer's reads beside the first and last square within the buffer.
  explicit NotedRows(int32_t width)
      : width_(static_cast<size_t>(width + 2 * kLongestStep)), notes_(kRows * width_ + kSpare) {}

  // The same as that of the row so many before.
  Notes* Row(int32_t y) { return &notes_[static_cast<size_t>(y) % kRows * width_ + kLongestStep]; }

  // Must be a power of two: rows above the page have negative numbers, which wrap around as
  // size_t, and row -1 lands in place 15 as it should.
  static constexpr int32_t kRows = 16;
  static constexpr size_t kSpare = 3;  // NextNotes() reads so many more
  // A layer reads from `step` rows above to `step` rows below, and all of these must still be
  // there.
  static_assert(kRows > 2 * kLongestStep);

 private:
  size_t width_;
  std::vector<Notes> notes_;
};

// Chosen once as the program starts, from the most demanding instructions to the plain version
// that runs anywhere.
const auto g_next_notes = [] {
#ifdef __x86_64__
  if (__builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512vnni")) {
    return NextNotesAvx512;
  }
  if (__builtin_cpu_supports("avx2")) return NextNotesAvx2;
#endif
  return NextNotes;
}();

IP_WIDE_LOOPS Notes NotesOfInk(const PixRows& ink, int32_t left, int32_t top) {
  Sums sums = std::to_array(kRestorer.ink_bias);
  for (int32_t y = 0; y < kInkSide; ++y) {
    constexpr int32_t kWord = 32;
    const uint32_t* const words = ink[top + y] + left / kWord;
    // Two words are joined because the pixels may lie across the border of a word. For a left of
    // 40 they are words 1 and 2, shifted by 8, and the first pixel comes to the top.
    const uint64_t pixels = (uint64_t{words[0]} << kWord | words[1]) << left % kWord;
    const Sums& of_row = kSumsByRow[static_cast<size_t>(y)][pixels >> (2 * kWord - kInkSide)];
    for (size_t i = 0; i < kNotes; ++i) sums[i] = static_cast<int16_t>(sums[i] + of_row[i]);
  }
  Notes notes;
  for (size_t i = 0; i < kNotes; ++i) {
    constexpr int32_t kOne = PrintRestorer::kOneOfInk / PrintRestorer::kOneOfNote;
    // Half of kOne is added so that the division rounds to the nearest. Negative sums become 0,
    // and large ones stop at the highest value of a byte.
    const int32_t note = std::max(sums[i] + kOne / 2, 0) / kOne;
    notes.of_square[i] = static_cast<uint8_t>(std::min(note, UINT8_MAX));
  }
  return notes;
}

// Above 0 where a pixel of the square's print is ink.
IP_WIDE_LOOPS std::array<int32_t, PrintRestorer::kDrawn> SumsOfDrawn(const Notes& notes) {
  std::array<int32_t, PrintRestorer::kDrawn> sums;
  for (size_t i = 0; i < sums.size(); ++i) {
    sums[i] = std::inner_product(notes.of_square, notes.of_square + kNotes, kRestorer.drawn[i],
                                 kRestorer.drawn_biases[i]);
  }
  return sums;
}

// The ink of a square, at twice its resolution.
void Draw(const Notes& notes, int32_t x, int32_t y, const PixRows& restored) {
  constexpr int32_t kSide = PrintRestorer::kDrawnSide, kSquaresInWord = 32 / kSide;
  const std::array<int32_t, PrintRestorer::kDrawn> sums = SumsOfDrawn(notes);
  const int32_t* sum = sums.data();
  for (int32_t row = 0; row < kSide; ++row) {
    uint32_t pixels = 0;
    for (int32_t i = 0; i < kSide; ++i) pixels = 2 * pixels + (*sum++ > 0);
    // The first square of a word goes to its highest bits. Squares share words, so the pixels are
    // added to what is there, and the picture must be white at the start.
    restored[kSide * y + row][x / kSquaresInWord] |=
        pixels << kSide * (kSquaresInWord - 1 - x % kSquaresInWord);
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
  // The border on the left and above shifts the page by kInkReach, so that pixels read from
  // kSquare * x on lie evenly around square x.
  const PixPointer seen =
      Checked(pixAddBorderGeneral(ink, kInkReach, kSpare, kInkReach, kSpare, 0));
  // Halving drops an odd last column or row; the added paper keeps it, so that `near` has a pixel
  // for each square.
  const PixPointer whole = Checked(pixAddBorderGeneral(ink, 0, kSquare, 0, kSquare, 0));
  const PixPointer near_pixels = Dilated(whole.get(), kNear, kNear);
  const PixPointer near = Checked(pixReduceRankBinary2(near_pixels.get(), 1, nullptr));
  PixPointer restored = Checked(pixCreate(2 * kSquare * width, 2 * kSquare * height, 1));
  const PixRows near_rows(near.get()), seen_rows(seen.get()), restored_rows(restored.get());

  // Calls note(run) for the squares near ink of a row, if the page has it.
  const auto for_each_near = [&](int32_t y, auto note) {
    // Layers run ahead of the page and behind it, so rows outside it come up and are passed over.
    if (y >= 0 && y < height) IpVisitRuns(near_rows[y], {0, width - 1}, true, note);
  };
  // Makes a row paper again before it is used anew. Just the runs that the row 16 before has
  // filled need clearing.
  const auto begin_row = [&](NotedRows& rows, int32_t y) {
    Notes* const row = rows.Row(y);
    for_each_near(y - NotedRows::kRows,
                  [row](IpRun run) { std::fill(row + run.first, row + run.last + 1, Notes{}); });
    return row;
  };
  // Each layer follows the one before it as soon as the rows are there that it needs.
  std::vector<NotedRows> noted(kLayers + 1, NotedRows(width));
  const int32_t delay =
      std::accumulate(std::begin(PrintRestorer::kSteps), std::end(PrintRestorer::kSteps), 0);
  // Goes on below the page until the last layer has caught up. With steps of 1 and 2, say, row 5
  // of the first notes allows row 4 of the first layer and row 2 of the second, so 3 more rounds
  // are needed.
  for (int32_t first = 0; first < height + delay; ++first) {
    int32_t y = first;
    Notes* row = begin_row(noted[0], y);
    for_each_near(y, [&](IpRun run) {
      for (int32_t x = run.first; x <= run.last; ++x) {
        row[x] = NotesOfInk(seen_rows, kSquare * x, kSquare * y);
      }
    });
    for (size_t i = 0; i < kLayers; ++i) {
      const int32_t step = PrintRestorer::kSteps[i];
      y -= step;
      // Needed for rows below the page, too: the next layer reads them as paper, and old notes
      // would still be there.
      row = begin_row(noted[i + 1], y);
      for_each_near(y, [&](IpRun run) {
        const Notes* const rows[] = {noted[i].Row(y - step) + run.first,
                                     noted[i].Row(y) + run.first,
                                     noted[i].Row(y + step) + run.first};
        g_next_notes(kRestorer.layers[i], rows, step, run.last - run.first + 1, row + run.first);
      });
    }
    for_each_near(y, [&](IpRun run) {
      for (int32_t x = run.first; x <= run.last; ++x) Draw(row[x], x, y, restored_rows);
    });
  }
  // Squares at the edges may reach beyond the page; what they drew there is cut off to give
  // exactly twice its size.
  restored = Checked(pixRemoveBorderGeneral(restored.get(), 0,
                                            pixGetWidth(restored.get()) - 2 * pixGetWidth(ink), 0,
                                            pixGetHeight(restored.get()) - 2 * pixGetHeight(ink)));
  // With twice the pixels, twice the resolution keeps the size on paper.
  pixSetResolution(restored.get(), 2 * pixGetXRes(ink), 2 * pixGetYRes(ink));
  return restored;
}

}  // namespace dorvane
