#include "engine/words/settle/old_style_ones.h"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <string_view>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

// How much two rows of ink differ, and how much ink there is to compare.
struct Difference {
  void Add(const uint8_t* row, const uint8_t* other, int columns) {
    for (int x = 0; x < columns; ++x) {
      const bool is_ink = row[x] != 0, is_other = other[x] != 0;
      ink += is_ink + is_other;
      unlike += is_ink != is_other;
    }
  }
  int Percent() const { return 100 * unlike / std::max(ink, 1); }

  int ink = 0, unlike = 0;
};

// From the same ink so many columns further right.
int DifferenceWhenMoved(const ByteMap& glyph, int columns) {
  Difference difference;
  for (int y = 0; y < glyph.height; ++y) {
    difference.Add(glyph.Row(y), glyph.Row(y) + columns, glyph.width - columns);
  }
  return difference.Percent();
}

// From the same ink upside down: mirrored, or turned round, as leaning bars have to be.
int DifferenceUpsideDown(const ByteMap& glyph) {
  Difference mirrored, turned;
  EngineVector<uint8_t> backwards(static_cast<size_t>(glyph.width));
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* const row = glyph.Row(glyph.height - 1 - y);
    std::reverse_copy(row, row + glyph.width, backwards.begin());
    mirrored.Add(glyph.Row(y), row, glyph.width);
    turned.Add(glyph.Row(y), backwards.data(), glyph.width);
  }
  return std::min(mirrored.Percent(), turned.Percent());
}

// How many bars the glyph is, each like the next one and with the same serifs at its top and its
// foot. An n and a u have an arch at one end; 0 for them and all else.
size_t BarsIn(const ByteMap& glyph) {
  constexpr int kMostDifference = 23;
  const int width = glyph.width, height = glyph.height;
  const int bars = (10 * width + 3 * height) / (6 * height);  // each is 0.6 times as wide as high
  if (bars < 2 || bars > 3) return 0;
  int difference = INT_MAX;
  for (int step = width / bars; step <= 4 * width / (3 * bars); ++step) {
    difference = std::min(difference, DifferenceWhenMoved(glyph, step));
  }
  return difference + DifferenceUpsideDown(glyph) <= kMostDifference ? static_cast<size_t>(bars)
                                                                     : 0;
}

}  // namespace

std::string OldStyleOnesIn(const Letter& letter, bool stands_in_number) {
  constexpr std::string_view kMayTouch = "num";
  if (!FiguresAreOldStyle() || letter.Text().size() != 1 || !letter.HasInk() ||
      !FirstReadingIs(&letter, kLetterClass)) {
    return {};
  }
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  // In some types an n is hardly anything else than two bars, and a Cyrillic п is just that. But
  // these are of one piece.
  const bool may_touch = stands_in_number && kMayTouch.find(letter.Text()) != kMayTouch.npos;
  return may_touch || ByteMapHasWhiteColumn(glyph) ? std::string(BarsIn(glyph), '1')
                                                   : std::string();
}

}  // namespace dorvane
