/*
 * Gives the same random notes, weights and biases to each version of NextNotes that this processor
 * can run, and compares the results with a plain loop that adds one product at a time. They must
 * agree exactly.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "pagescan/print_restorer.h"

namespace dorvane {
namespace {

using Notes = PrintRestorer::Notes;

Notes PlainlySummedUp(const PrintRestorer::Layer& layer, const Notes* const rows[3], int32_t step,
                      int32_t x) {
  Notes notes;
  for (size_t i = 0; i < PrintRestorer::kNotes; ++i) {
    int32_t sum = layer.biases[i];
    for (size_t around = 0; around < PrintRestorer::kAround; ++around) {
      // Neighbours are counted row by row: 5 is in the middle row, `step` squares to the right.
      const Notes& seen = rows[around / 3][x + (static_cast<int32_t>(around % 3) - 1) * step];
      for (size_t k = 0; k < PrintRestorer::kNotes; ++k) {
        constexpr size_t kAtOnce = PrintRestorer::kAtOnce;
        sum += seen.of_square[k] * layer.weights[around][k / kAtOnce][i][k % kAtOnce];
      }
    }
    // Half a unit is added first, so that the division rounds to the nearest note.
    const int32_t note = std::max(0, sum + PrintRestorer::kOneOfWeight / 2);
    notes.of_square[i] =
        static_cast<uint8_t>(std::min(UINT8_MAX, note / PrintRestorer::kOneOfWeight));
  }
  return notes;
}

// Whatever a processor multiplies at a time.
TEST(NextNotes, AllProcessorsNoteTheSame) {
  std::vector processors = {NextNotes};
#ifdef __x86_64__
  // A version whose instructions the processor lacks can't be called, so it's left out there.
  if (__builtin_cpu_supports("avx2")) processors.push_back(NextNotesAvx2);
  if (__builtin_cpu_supports("avx512vnni")) processors.push_back(NextNotesAvx512);
#endif
  // Seven squares make a full group of four and a rest of three.
  constexpr int32_t kStep = 2, kSquares = 7, kOne = PrintRestorer::kOneOfWeight;
  std::mt19937 random(1);
  const auto below = [&](uint32_t limit) { return static_cast<int32_t>(random() % limit); };
  std::vector<Notes> seen[3];
  const Notes* rows[3];
  for (size_t i = 0; i < 3; ++i) {
    // Neighbours lie up to kStep away on both sides. A last group is read as four squares even if
    // just one is wanted, hence three more.
    seen[i].resize(kStep + kSquares + kStep + 3);
    for (Notes& notes : seen[i]) {
      // About half the notes become 255, and about half the weights below plus or minus kOne. Some
      // versions add pairs of products in 16 bits, where such extremes would overflow first.
      for (uint8_t& note : notes.of_square) note = static_cast<uint8_t>(std::min(below(512), 255));
    }
    rows[i] = &seen[i][kStep];
  }
  PrintRestorer::Layer layer;
  for (auto& of_square : layer.weights) {
    for (auto& of_four : of_square) {
      for (auto& of_note : of_four) {
        for (int8_t& weight : of_note) {
          weight = static_cast<int8_t>(std::clamp(below(4 * kOne) - 2 * kOne, -kOne, kOne));
        }
      }
    }
  }
  for (int32_t& bias : layer.biases) bias = below(200'000) - 100'000;

  for (const auto next_notes : processors) {
    std::vector<Notes> notes(kSquares + 1);
    next_notes(layer, rows, kStep, kSquares, notes.data());
    for (int32_t x = 0; x < kSquares; ++x) {
      EXPECT_TRUE(std::ranges::equal(notes[static_cast<size_t>(x)].of_square,
                                     PlainlySummedUp(layer, rows, kStep, x).of_square))
          << x;
    }
    // The spare element must still be zero, as nothing may be stored past the count.
    EXPECT_EQ(std::ranges::count(notes.back().of_square, 0), PrintRestorer::kNotes);
  }
}

}  // namespace
}  // namespace dorvane
