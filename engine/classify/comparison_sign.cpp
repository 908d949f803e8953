#include "engine/classify/comparison_sign.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

constexpr int kNotEqual = 16, kLessOrEqual = 17, kGreaterOrEqual = 18;

using Rows = std::span<const InkExtent>;

int ReachOf(const InkExtent& row) {
  return row.HasInk() ? row.last - row.first + 1 : 0;
}

// The edge of one that isn't quite level may be shorter.
bool IsBar(const InkExtent& row, int width) {
  return 4 * ReachOf(row) >= 3 * width;
}

// The middle of its ink, in half columns.
int MiddleOf(const InkExtent& row) {
  return row.first + row.last;
}

// The angle of < or >, whose arms are straight: a C and a ) are bent. 0 for neither.
int SignOfAngle(Rows rows, int width) {
  const auto has_ink = [](const InkExtent& row) { return row.HasInk(); };
  if (rows.size() < 5 || !std::ranges::all_of(rows, has_ink)) return 0;
  const int last = static_cast<int>(rows.size()) - 1, edge = (last + 1) / 10, tip = last / 2;
  const auto from_tip = [&](int row) {
    return MiddleOf(rows[static_cast<size_t>(row)]) - MiddleOf(rows[static_cast<size_t>(tip)]);
  };
  for (const int end : {edge, last - edge}) {
    const int halfway = (end + tip) / 2;
    const int straight = from_tip(end) * (halfway - tip) / (end - tip);
    if (std::abs(from_tip(end)) < width || 3 * std::abs(from_tip(halfway) - straight) > width) {
      return 0;
    }
  }
  const bool opens_right = from_tip(edge) > 0;
  if (opens_right != (from_tip(last - edge) > 0)) return 0;
  return opens_right ? kLessOrEqual : kGreaterOrEqual;
}

// Above a bar that stands clear of it.
int SignAboveBar(Rows rows, int width) {
  while (!rows.empty() && 8 * ReachOf(rows.back()) < width) rows = rows.first(rows.size() - 1);
  size_t end = rows.size();
  while (end > 0 && IsBar(rows[end - 1], width)) --end;
  const size_t bar = rows.size() - end;
  if (end > 0 && rows[end - 1].HasInk()) --end;  // its edge may be rough
  while (end > 0 && !rows[end - 1].HasInk()) --end;
  const bool is_clear = bar > 0 && end + bar < rows.size() && 4 * bar < rows.size();
  return is_clear && 2 * end > rows.size() ? SignOfAngle(rows.first(end), width) : 0;
}

// Two bars with a stroke through both, which leans and reaches beyond them. A # has two, and that
// of a ‡ is upright.
bool IsCrossedOut(Rows rows, int width) {
  const size_t least = rows.size() / 12 + 1;
  size_t begin = 0;
  for (const bool is_bar : {false, true, false, true, false}) {
    size_t end = begin;
    while (end < rows.size() && rows[end].HasInk() && IsBar(rows[end], width) == is_bar) ++end;
    if (end - begin < least) return false;
    begin = end;
  }
  const InkExtent &top = rows.front(), &foot = rows.back();
  return begin == rows.size() && 3 * ReachOf(top) <= width && 3 * ReachOf(foot) <= width &&
         2 * (MiddleOf(top) - MiddleOf(foot)) >= width;
}

// Hardly any row has two strokes side by side, as most rows of letters have.
bool HasSingleStrokes(const ByteMap& glyph) {
  int others = 0;
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* const row = glyph.Row(y);
    int strokes = 0;
    for (int x = 0; x < glyph.width; ++x) strokes += row[x] != 0 && (x == 0 || row[x - 1] == 0);
    others += strokes > 1;
  }
  return 10 * others <= glyph.height;
}

}  // namespace

void ReadComparisonSign(Letter& letter) {
  constexpr int kWeak = 500, kClear = 700, kLeastHeight = 10;
  const Rect& box = letter.box;
  if (LetterTopConfidence(&letter) >= kWeak || box.Height() < kLeastHeight ||
      3 * box.Width() < 2 * box.Height() || !letter.HasInk() || !CharIsKnown(kNotEqual)) {
    return;
  }
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const int code = IsCrossedOut(rows, box.Width()) ? kNotEqual : SignAboveBar(rows, box.Width());
  ByteMap scratch;
  if (code == 0 || !HasSingleStrokes(LetterGlyph(letter, scratch))) return;
  if (!LetterReadAs(letter, CodeText(code), kFromClassifier)) return;
  GuessSetConfidence(*letter.guesses, kClear, kFromClassifier);
}

}  // namespace dorvane
