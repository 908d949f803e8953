#include "ipcore/ip_blit.h"

#include <algorithm>
#include <array>
#include <utility>

namespace dorvane {
namespace {

constexpr int kWordBits = 32;

// A blit after clipping, in bits. A destination row is a partly covered first word, full words
// and a partly covered last word. Destination word i takes its bits from the source words
// i + source_lead and i + source_lead + 1, joined by the two shifts. The masks and what the source
// words answer are in the destination's order, so that its own words are never turned.
struct IpBlitPlan {
  uint32_t* destination;         // the word of the current row's first pixel
  ptrdiff_t destination_stride;  // words
  const uint32_t* source;        // null: `pattern` instead
  ptrdiff_t source_stride;
  int64_t row_count;
  uint32_t first_mask;
  uint32_t tail_mask;
  ptrdiff_t full_words;
  ptrdiff_t source_words;  // the rectangle's words of a source row; no other may be read
  ptrdiff_t source_lead;   // 0 or -1
  int left_shift;          // 0: source and destination are aligned alike
  uint32_t pattern;
  bool turn_source;       // out of byte order
  bool turn_destination;  // into it
};

template <bool kTurn>
uint32_t Turned(uint32_t word) {
  return kTurn ? __builtin_bswap32(word) : word;
}

// Where a row's source words come from.
struct PatternWords {
  explicit PatternWords(const IpBlitPlan& plan) : pattern(plan.pattern) {}
  uint32_t At(ptrdiff_t) const { return pattern; }
  uint32_t AtEdge(ptrdiff_t) const { return pattern; }
  void NextRow() {}
  uint32_t pattern;
};

template <bool kTurn>
struct AlignedWords {
  explicit AlignedWords(const IpBlitPlan& plan) : words(plan.source), stride(plan.source_stride) {}
  uint32_t At(ptrdiff_t i) const { return Turned<kTurn>(words[i]); }
  uint32_t AtEdge(ptrdiff_t i) const { return At(i); }
  void NextRow() { words += stride; }
  const uint32_t* words;
  ptrdiff_t stride;
};

template <bool kTurnSource, bool kTurnDestination>
struct ShiftedWords {
  explicit ShiftedWords(const IpBlitPlan& plan)
      : words(plan.source),
        stride(plan.source_stride),
        lead(plan.source_lead),
        count(plan.source_words),
        left(plan.left_shift),
        right(kWordBits - plan.left_shift) {}
  uint32_t At(ptrdiff_t i) const {
    return Join(Turned<kTurnSource>(words[i + lead]), Turned<kTurnSource>(words[i + lead + 1]));
  }
  // The first and the last word may need one source word only. Where the other doesn't exist, any
  // will do: the mask leaves out its bits.
  uint32_t AtEdge(ptrdiff_t i) const { return Join(Word(i + lead), Word(i + lead + 1)); }
  uint32_t Word(ptrdiff_t i) const {
    return Turned<kTurnSource>(words[std::clamp<ptrdiff_t>(i, 0, count - 1)]);
  }
  uint32_t Join(uint32_t word, uint32_t next) const {
    return Turned<kTurnDestination>(word << left | next >> right);
  }
  void NextRow() { words += stride; }
  const uint32_t* words;
  ptrdiff_t stride, lead, count;
  int left, right;
};

template <int kTable>
constexpr uint32_t Combine(uint32_t s, uint32_t d) {
  constexpr int kFunction = kTable * 2;
  if constexpr (kFunction == kIpBlitClear) return 0;
  if constexpr (kFunction == kIpBlitNor) return ~(s | d);
  if constexpr (kFunction == kIpBlitClearWhereSource) return ~s & d;
  if constexpr (kFunction == kIpBlitCopyInverted) return ~s;
  if constexpr (kFunction == kIpBlitSourceWhereClear) return s & ~d;
  if constexpr (kFunction == kIpBlitInvert) return ~d;
  if constexpr (kFunction == kIpBlitXor) return s ^ d;
  if constexpr (kFunction == kIpBlitNand) return ~(s & d);
  if constexpr (kFunction == kIpBlitAnd) return s & d;
  if constexpr (kFunction == kIpBlitXnor) return ~(s ^ d);
  if constexpr (kFunction == kIpBlitNothing) return d;
  if constexpr (kFunction == kIpBlitOrInverted) return ~s | d;
  if constexpr (kFunction == kIpBlitCopy) return s;
  if constexpr (kFunction == kIpBlitOrDestinationInverted) return s | ~d;
  if constexpr (kFunction == kIpBlitOr) return s | d;
  if constexpr (kFunction == kIpBlitSet) return ~0u;
}

template <int kTable, typename SourceWords>
void BlitRows(const IpBlitPlan& plan) {
  uint32_t* row = plan.destination;
  SourceWords source(plan);
  const auto blend = [&](ptrdiff_t i, uint32_t mask) {
    row[i] = (row[i] & ~mask) | (Combine<kTable>(source.AtEdge(i), row[i]) & mask);
  };
  const auto next_row = [&] {
    row += plan.destination_stride;
    source.NextRow();
  };
  if (plan.full_words == 0 && plan.tail_mask == 0) {  // most letters are as narrow
    for (int64_t y = 0; y < plan.row_count; ++y, next_row()) blend(0, plan.first_mask);
    return;
  }
  for (int64_t y = 0; y < plan.row_count; ++y, next_row()) {
    blend(0, plan.first_mask);
    for (ptrdiff_t i = 1; i <= plan.full_words; ++i) {
      row[i] = Combine<kTable>(source.At(i), row[i]);
    }
    if (plan.tail_mask != 0) blend(plan.full_words + 1, plan.tail_mask);
  }
}

using BlitKernel = void (*)(const IpBlitPlan& plan);

template <typename SourceWords, int... kTable>
constexpr std::array<BlitKernel, 16> Kernels(std::integer_sequence<int, kTable...>) {
  return {BlitRows<kTable, SourceWords>...};
}
template <typename SourceWords>
constexpr auto kKernels = Kernels<SourceWords>(std::make_integer_sequence<int, 16>());

void RunPlan(const IpBlitPlan& plan, int table) {
  const bool in = plan.turn_source, out = plan.turn_destination;
  if (plan.source == nullptr) return kKernels<PatternWords>[table](plan);
  if (plan.left_shift == 0) {
    return (in == out ? kKernels<AlignedWords<false>> : kKernels<AlignedWords<true>>)[table](plan);
  }
  if (in) {
    return (out ? kKernels<ShiftedWords<true, true>>
                : kKernels<ShiftedWords<true, false>>)[table](plan);
  }
  return (out ? kKernels<ShiftedWords<false, true>>
              : kKernels<ShiftedWords<false, false>>)[table](plan);
}

// One direction of the rectangle, in bits or rows; wide enough for any argument.
struct Span {
  int64_t position, size, source_position;

  // Drops what lies before position `first` of the destination.
  void ClipDestination(int64_t first) {
    const int64_t missing = first - position;
    if (missing <= 0) return;
    position += missing;
    source_position += missing;
    size -= missing;
  }
  void ClipSource() {
    if (source_position >= 0) return;
    position -= source_position;
    size += source_position;
    source_position = 0;
  }
};

// The masks and full words of a destination row.
void ShapeRow(IpBlitPlan& plan, int64_t first_bit, int64_t width) {
  const int first_bits = kWordBits - static_cast<int>(first_bit % kWordBits);
  plan.first_mask = ~0u >> (kWordBits - first_bits);
  if (width < first_bits) {
    plan.first_mask &= ~(~0u >> (kWordBits - first_bits + width));
    plan.full_words = 0;
    plan.tail_mask = 0;
    return;
  }
  plan.full_words = (width - first_bits) / kWordBits;
  const int tail_bits = static_cast<int>((width - first_bits) % kWordBits);
  plan.tail_mask = tail_bits == 0 ? 0 : ~0u << (kWordBits - tail_bits);
}

template <typename Word>
Word* WordAt(const IpBlitImage<Word>& image, int64_t bit, int64_t row) {
  return image.rows + row * static_cast<int64_t>(image.stride / 4) + (bit >> 5);
}

}  // namespace

IpStatus IpBlit(IpContext*, const IpBlitTarget& destination, int x, int y, int width, int height,
                int op, const IpBlitSource& source, int source_x, int source_y) {
  const int depth = destination.depth;
  const bool has_source = source.rows != nullptr;
  if (has_source && source.depth != depth) return kIpBadDepth;
  if (depth != 1 && depth != 2 && depth != 4 && depth != 8 && depth != 16) return kIpBadDepth;
  if (destination.rows == nullptr) return kIpBadArgument;

  const auto bits = [depth](int pixels) { return int64_t{pixels} * depth; };
  Span columns{bits(x), bits(width), has_source ? bits(source_x) : 0};
  Span rows{y, height, has_source ? source_y : 0};
  const bool unbounded = (op & kIpBlitUnbounded) != 0;
  columns.ClipDestination(unbounded ? -bits(destination.origin_x) : 0);
  rows.ClipDestination(unbounded ? -int64_t{destination.origin_y} : 0);
  if (!unbounded) {
    columns.ClipSource();
    rows.ClipSource();
  }
  if (columns.size == 0 || rows.size == 0) return kIpOk;
  if (columns.size < 0 || rows.size < 0) return kIpBadArgument;
  if (!unbounded) {
    columns.size = std::min(columns.size, bits(destination.width) - columns.position);
    rows.size = std::min(rows.size, destination.height - rows.position);
    if (has_source) {
      columns.size = std::min(columns.size, bits(source.width) - columns.source_position);
      rows.size = std::min(rows.size, source.height - rows.source_position);
    }
    if (columns.size <= 0 || rows.size <= 0) return kIpOk;
  }
  const int table = op >> 1 & 15;
  if (table * 2 == kIpBlitNothing) return kIpOk;

  IpBlitPlan plan{};
  const int64_t first_bit = bits(destination.origin_x) + columns.position;
  plan.destination = WordAt(destination, first_bit, destination.origin_y + rows.position);
  plan.destination_stride = destination.stride / 4;
  plan.row_count = rows.size;
  plan.pattern = op >= kIpBlitOnes ? ~0u : 0;
  ShapeRow(plan, first_bit, columns.size);
  if (destination.byte_order) {
    plan.turn_destination = true;
    plan.first_mask = __builtin_bswap32(plan.first_mask);
    plan.tail_mask = __builtin_bswap32(plan.tail_mask);
  }
  if (has_source) {
    const int64_t source_bit = bits(source.origin_x) + columns.source_position;
    const int ahead = static_cast<int>((source_bit & 31) - (first_bit & 31));
    plan.source = WordAt(source, source_bit, source.origin_y + rows.source_position);
    plan.source_stride = source.stride / 4;
    plan.source_words = ((source_bit & 31) + columns.size + 31) / kWordBits;
    plan.source_lead = ahead < 0 ? -1 : 0;
    plan.left_shift = ahead & 31;
    plan.turn_source = source.byte_order;
  }
  RunPlan(plan, table);
  return kIpOk;
}

}  // namespace dorvane
