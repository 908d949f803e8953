#include "pagescan/print_restorer.h"

// Plain arrays and no templates of the standard library: this file is compiled again for other
// processors, and nothing of that may get into the rest of the program.
//
// Each lane of a register sums up one note of a square. Four squares share the weights that were
// read for them.

namespace dorvane {
namespace {

#ifdef __AVX512VNNI__
constexpr size_t kLanes = 16;
#elif defined(__AVX2__)
constexpr size_t kLanes = 8;
#else
constexpr size_t kLanes = 4;
#endif
using Sums [[gnu::vector_size(4 * kLanes)]] = int32_t;
using FourBytes [[gnu::vector_size(4 * kLanes), gnu::may_alias]] = int32_t;  // in each lane
using FourNotes [[gnu::may_alias]] = int32_t;
using Notes [[gnu::vector_size(kLanes), gnu::may_alias]] = uint8_t;

constexpr int32_t kSquares = 4;
constexpr size_t kRegisters = 3, kSummed = kRegisters * kLanes;  // of each square at a time
static_assert(PrintRestorer::kNotes % kSummed == 0);

// Adds four products in each lane, of notes and weights.
Sums AddProducts(Sums sums, FourBytes notes, FourBytes weights) {
#ifdef __AVX512VNNI__
  return __builtin_ia32_vpdpbusd_v16si(sums, notes, weights);
#elif defined(__SSSE3__)
  using Chars [[gnu::vector_size(4 * kLanes)]] = char;
  using Shorts [[gnu::vector_size(4 * kLanes)]] = int16_t;
  const auto notes_8 = reinterpret_cast<Chars>(notes), weights_8 = reinterpret_cast<Chars>(weights);
#ifdef __AVX2__
  const Shorts pairs = __builtin_ia32_pmaddubsw256(notes_8, weights_8);
  return sums + reinterpret_cast<Sums>(__builtin_ia32_pmaddwd256(pairs, Shorts{} + 1));
#else
  const Shorts pairs = __builtin_ia32_pmaddubsw128(notes_8, weights_8);
  return sums + reinterpret_cast<Sums>(__builtin_ia32_pmaddwd128(pairs, Shorts{} + 1));
#endif
#else
  using Bytes [[gnu::vector_size(4 * kLanes)]] = uint8_t;
  using SignedBytes [[gnu::vector_size(4 * kLanes)]] = int8_t;
  const auto notes_8 = reinterpret_cast<Bytes>(notes);
  const auto weights_8 = reinterpret_cast<SignedBytes>(weights);
  for (size_t i = 0; i < 4 * kLanes; ++i) sums[i / 4] += notes_8[i] * weights_8[i];
  return sums;
#endif
}

Notes NotesOf(Sums sums) {
  constexpr int32_t kStep = PrintRestorer::kOneOfSum / PrintRestorer::kOneOfNote;
  sums += kStep / 2;
  sums = (sums > 0 ? sums : 0) / kStep;
  return __builtin_convertvector(sums < UINT8_MAX ? sums : UINT8_MAX, Notes);
}

}  // namespace

void NextNotes(const PrintRestorer::Layer& layer, const PrintRestorer::Notes* const rows[3],
               int32_t step, int32_t count, PrintRestorer::Notes* notes) {
  constexpr size_t kFours = PrintRestorer::kNotes / PrintRestorer::kAtOnce;
  for (int32_t first = 0; first < count; first += kSquares) {
    const int32_t squares = count - first < kSquares ? count - first : kSquares;
    for (size_t from = 0; from < PrintRestorer::kNotes; from += kSummed) {
      Sums sums[kSquares][kRegisters];
      for (auto& of_square : sums) {
        for (size_t k = 0; k < kRegisters; ++k) {
          of_square[k] = *reinterpret_cast<const FourBytes*>(&layer.biases[from + k * kLanes]);
        }
      }
      for (size_t around = 0; around < PrintRestorer::kAround; ++around) {
        const int32_t side = (static_cast<int32_t>(around % 3) - 1) * step;
        const PrintRestorer::Notes* const beside = rows[around / 3] + first + side;
        for (size_t four = 0; four < kFours; ++four) {
          const auto* const weights =
              reinterpret_cast<const FourBytes*>(layer.weights[around][four][from]);
#pragma GCC unroll 4
          for (int32_t i = 0; i < kSquares; ++i) {
            const FourBytes seen =
                FourBytes{} + reinterpret_cast<const FourNotes*>(&beside[i])[four];
#pragma GCC unroll 3
            for (size_t k = 0; k < kRegisters; ++k) {
              sums[i][k] = AddProducts(sums[i][k], seen, weights[k]);
            }
          }
        }
      }
      for (int32_t i = 0; i < squares; ++i) {
        for (size_t k = 0; k < kRegisters; ++k) {
          *reinterpret_cast<Notes*>(&notes[first + i].of_square[from + k * kLanes]) =
              NotesOf(sums[i][k]);
        }
      }
    }
  }
}

}  // namespace dorvane
