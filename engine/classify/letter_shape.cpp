#include "engine/classify/letter_shape.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

#include "engine/classify/word.h"
#include "engine/runtime/median.h"

namespace dorvane {

uint64_t InkBits(std::span<const uint8_t> pixels) {
  uint64_t bits = 0;
  const auto add_eight = [&](size_t first) {
    uint64_t eight;
    std::memcpy(&eight, &pixels[first], sizeof(eight));
    if constexpr (std::endian::native == std::endian::big) eight = __builtin_bswap64(eight);
    constexpr uint64_t kLow = 0x7f7f'7f7f'7f7f'7f7f;
    const uint64_t ink = (((eight & kLow) + kLow) | eight) >> 7 & 0x0101'0101'0101'0101;
    bits |= (ink * 0x0102'0408'1020'4080) >> 56 << first;
  };
  size_t next = 0;
  for (; next + 8 <= pixels.size(); next += 8) add_eight(next);
  if (pixels.size() >= 8) {
    add_eight(pixels.size() - 8);
  } else {
    for (; next < pixels.size(); ++next) bits |= uint64_t{pixels[next] != 0} << next;
  }
  return bits;
}

namespace {

template <typename Visit>
void ForEachRunOfGlyph(const Letter& letter, Visit visit) {
  const ByteMap& glyph = letter.glyph;
  const auto width = static_cast<size_t>(glyph.width);
  for (int y = 0; y < glyph.height; ++y) {
    Span run{letter.box.top + y, 0, letter.box.left + glyph.width - 1};
    bool is_ink = false;
    for (size_t x = 0; x < width; x += kInkBits) {
      const uint64_t ink = InkBits({glyph.Row(y) + x, std::min(width - x, kInkBits)});
      for (uint64_t changes = ink ^ (ink << 1 | is_ink); changes != 0; changes &= changes - 1) {
        const int change = letter.box.left + static_cast<int>(x) + std::countr_zero(changes);
        if (is_ink) {
          visit(Span{run.row, run.first, change - 1});
        } else {
          run.first = change;
        }
        is_ink = !is_ink;
      }
    }
    if (is_ink) visit(run);
  }
}

// Calls visit(const Span&) for every run of ink; runs may reach out of the letter's box.
template <typename Visit>
void ForEachRun(const Letter& letter, Visit visit) {
  if (letter.combs == nullptr) ForEachRunOfGlyph(letter, visit);
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    if ((comb->blob->flags & kBlobRemoved) != 0) continue;
    for (const Span& span : comb->blob->spans) visit(span);
  }
}

// The length below which half of the runs lie. `counts` tells how many there are of each length,
// and `total` how many in all.
int MedianRun(std::span<const int32_t> counts, int total) {
  const int middle = std::min((total + 1) / 2, total - 1);
  int median = 0, before = 0;
  while (before + counts[static_cast<size_t>(median)] <= middle) {
    before += counts[static_cast<size_t>(median++)];
  }
  const int until = before + counts[static_cast<size_t>(median)];
  // The middle lies among the first runs of this length, right behind many shorter ones.
  const bool is_shorter = until - middle > middle - before && before > middle - middle / 4;
  return is_shorter ? median - 1 : median;
}

}  // namespace

EngineVector<InkExtent> LetterRowExtents(const Letter& letter) {
  return LetterRowExtents(letter, letter.box);
}

EngineVector<InkExtent> LetterRowExtents(const Letter& letter, const Rect& box) {
  EngineVector<InkExtent> extents(static_cast<size_t>(box.Height()));
  ForEachRun(letter, [&](const Span& run) {
    if (run.row < box.top || run.row > box.bottom) return;
    const int first = std::max(run.first, box.left);
    const int last = std::min(run.last, box.right);
    if (first <= last) extents[static_cast<size_t>(run.row - box.top)].Add(first, last);
  });
  return extents;
}

EngineVector<int32_t> LetterLeftProfile(const Letter& letter) {
  EngineVector<int32_t> profile;
  for (const InkExtent& row : LetterRowExtents(letter)) {
    profile.push_back(row.HasInk() ? row.first : -1);
  }
  return profile;
}

EngineVector<int32_t> LetterRightProfile(const Letter& letter) {
  EngineVector<int32_t> profile;
  for (const InkExtent& row : LetterRowExtents(letter)) {
    profile.push_back(row.HasInk() ? row.last : -1);
  }
  return profile;
}

bool IsPlainBar(const Letter& letter) {
  return 5 * letter.box.Width() <= 6 * letter.stroke_width + 5;
}

bool LeansFar(const Letter& letter) {
  constexpr int kLeastLean = 7;  // rows for each column
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const size_t third = rows.size() / 3;
  int64_t lean = 0;  // of both sides, summed over the rows of the upper and the lower third
  for (size_t row = 0; row < third; ++row) {
    const InkExtent &upper = rows[row], &lower = rows[rows.size() - 1 - row];
    if (!upper.HasInk() || !lower.HasInk()) return false;
    lean += upper.first + upper.last - lower.first - lower.last;
  }
  const auto rows_between = static_cast<int64_t>(rows.size() - third);
  return lean > 0 && lean * kLeastLean >= 2 * rows_between * static_cast<int64_t>(third);
}

void LetterStrokeWidth(Letter& letter) {
  const int height = letter.box.Height();
  const int width = letter.box.Width();
  const int smaller_side = std::min(height, width);
  const int short_limit = smaller_side / 16 + smaller_side / 2;
  const int margin = height / 8;

  EngineVector<int32_t> counts(static_cast<size_t>(width) + 1);  // by length
  int all = 0, short_ones = 0;
  ForEachRun(letter, [&](const Span& run) {
    if (run.row < letter.box.top + margin || run.row > letter.box.bottom - margin) return;
    const int length = run.last - run.first + 1;
    if (length > width) return;
    ++counts[static_cast<size_t>(length)];
    ++all;
    short_ones += length <= short_limit;
  });
  const bool enough_short_ones = short_ones > std::max(1, all / 16);
  const int total = enough_short_ones ? short_ones : all;
  letter.stroke_width =
      total == 0 ? 0 : static_cast<uint16_t>(std::min(MedianRun(counts, total), smaller_side));
}

int64_t LetterPixelCount(const Letter& letter) {
  int64_t pixels = 0;
  if (letter.combs == nullptr) {
    ForEachRunOfGlyph(letter, [&](const Span& run) { pixels += run.last - run.first + 1; });
  }
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    pixels += comb->blob->pixel_count;
  }
  return pixels;
}

bool MayOpenWord(const WordChunk& word, const Letter& letter) {
  if (letter.box.left == word.box.left) return true;
  if (word.line == nullptr || !word.line->references.is_known) return false;
  const LineReferences& line = word.line->references;
  const Blob* blob = word.blobs;
  while (blob != nullptr && blob->box.left < letter.box.left) {
    if (12 * (line.baseline - blob->box.bottom) < line.x_height) return false;
    blob = blob->next;
  }
  return word.blobs != nullptr;
}

const ByteMap& LetterGlyph(const Letter& letter, ByteMap& scratch) {
  if (!letter.glyph.IsEmpty()) return letter.glyph;
  scratch.Reset(letter.box.Width(), letter.box.Height());
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    ByteMapPaintRuns(*comb->blob, letter.box, 1, scratch);
  }
  return scratch;
}

int ItalicLeanAt(int row) {
  return row / 4;
}

ByteMap UprightGlyph(const ByteMap& italic) {
  ByteMap upright(italic.width + ItalicLeanAt(italic.height - 1), italic.height);
  for (int y = 0; y < italic.height; ++y) {
    std::copy_n(italic.Row(y), italic.width, upright.Row(y) + ItalicLeanAt(y));
  }
  return upright;
}

ByteMap TightUprightGlyph(const ByteMap& italic) {
  ByteMap upright = UprightGlyph(italic);
  int top = 0, left = 0;
  ByteMapInkBox(upright, top, left);
  return upright;
}

bool IsStemOfL(const EngineVector<InkExtent>& rows, int32_t x_height) {
  if (x_height <= 0 || 5 * static_cast<int>(rows.size()) < 6 * x_height) return false;
  EngineVector<int> widths;
  for (const InkExtent& row : rows) widths.push_back(row.HasInk() ? row.last - row.first + 1 : 0);
  const auto middle = widths.begin() + static_cast<std::ptrdiff_t>(widths.size() / 2);
  const auto below_top = widths.begin() + static_cast<std::ptrdiff_t>(widths.size() / 12 + 1);
  const int narrowest = *std::min_element(below_top, middle);
  return 10 * narrowest >= 7 * Median(EngineVector<int>(middle, widths.end()));
}

}  // namespace dorvane
