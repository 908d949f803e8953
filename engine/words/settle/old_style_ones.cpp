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

// From the same ink so many columns further right, and so many rows lower.
int DifferenceWhenMoved(const ByteMap& glyph, int columns, int rows) {
  Difference difference;
  for (int y = std::max(-rows, 0); y < glyph.height - std::max(rows, 0); ++y) {
    difference.Add(glyph.Row(y), glyph.Row(y + rows) + columns, glyph.width - columns);
  }
  return difference.Percent();
}

struct Columns {
  int first = 0;
  int end = 0;
};

// What white parts from top to bottom.
EngineVector<Columns> PiecesOf(const ByteMap& glyph) {
  EngineVector<Columns> pieces;
  for (int x = 0; x < glyph.width; ++x) {
    if (ByteMapIsColumnWhite(glyph, x)) continue;
    if (pieces.empty() || pieces.back().end < x) pieces.push_back({x, x});
    pieces.back().end = x + 1;
  }
  return pieces;
}

const Difference& Lesser(const Difference& one, const Difference& other) {
  return one.Percent() < other.Percent() ? one : other;
}

// Of a piece from the same ink upside down, up to so many rows higher or lower: mirrored, or turned
// round, as leaning bars have to be.
Difference DifferenceUpsideDown(const ByteMap& glyph, const Columns& piece, int most_rows) {
  const int width = piece.end - piece.first;
  EngineVector<uint8_t> backwards(static_cast<size_t>(width));
  Difference least = {.ink = 1, .unlike = 1};
  for (int rows = -most_rows; rows <= most_rows; ++rows) {
    Difference mirrored, turned;
    for (int y = std::max(rows, 0); y < glyph.height + std::min(rows, 0); ++y) {
      const uint8_t* const row = glyph.Row(y) + piece.first;
      const uint8_t* const other = glyph.Row(glyph.height - 1 - y + rows) + piece.first;
      std::reverse_copy(other, other + width, backwards.begin());
      mirrored.Add(row, other, width);
      turned.Add(row, backwards.data(), width);
    }
    least = Lesser(Lesser(mirrored, turned), least);
  }
  return least;
}

// How much so many bars differ from each other, and from themselves upside down. On a tilted page,
// bars that stand apart are a row higher or lower than the next one.
int DifferenceOfBars(const ByteMap& glyph, const EngineVector<Columns>& pieces, int bars) {
  const int most_rows = pieces.size() > 1 ? 1 : 0;
  int moved = INT_MAX;
  for (int step = glyph.width / bars; step <= 4 * glyph.width / (3 * bars); ++step) {
    for (int rows = -most_rows; rows <= most_rows; ++rows) {
      moved = std::min(moved, DifferenceWhenMoved(glyph, step, rows));
    }
  }
  Difference upside_down;
  for (const Columns& piece : pieces) {
    const Difference of_piece = DifferenceUpsideDown(glyph, piece, most_rows);
    upside_down.ink += of_piece.ink;
    upside_down.unlike += of_piece.unlike;
  }
  return moved + upside_down.Percent();
}

// How many bars the glyph is, each like the next one and with the same serifs at its top and its
// foot. An n and a u have an arch at one end; 0 for them and all else.
size_t BarsIn(const ByteMap& glyph) {
  constexpr int kMostDifference = 23;
  const int width = glyph.width, height = glyph.height;
  const EngineVector<Columns> pieces = PiecesOf(glyph);
  // Most are 0.6 times as wide as high. Where all stand apart, their width doesn't matter.
  const int likely = (10 * width + 3 * height) / (6 * height);
  for (const int bars : {3, 2}) {  // two steps further, three look alike, too
    const bool may_be = bars == likely || static_cast<size_t>(bars) == pieces.size();
    if (may_be && DifferenceOfBars(glyph, pieces, bars) <= kMostDifference) {
      return static_cast<size_t>(bars);
    }
  }
  return 0;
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
