#include "engine/lines/level_text.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

#include "engine/lines/blob_shape.h"
#include "engine/runtime/median.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// The line's own course: that of its zone, and what is left of a bend then, as the parabola through
// the baselines of the line's three thirds. Most letters stand on the baseline,
// so the median of a third's bottoms is there. None for lines of few letters.
std::optional<LevelShift> FitLine(const LineRecord& line) {
  constexpr size_t kFewestInThird = 12;
  struct Third {
    double x = 0, y = 0;
  };
  std::array<Third, 3> thirds;
  EngineVector<const FragmentBox*> letters;
  for (const SmartFragmentPointer& fragment : line.main) {
    if (fragment->box.Height() > 3 * line.references.x_height / 4)
      letters.push_back(&fragment->box);
  }
  if (letters.size() < kFewestInThird * thirds.size()) return std::nullopt;
  for (size_t i = 0; i < thirds.size(); ++i) {
    EngineVector<double> columns, bottoms;
    for (size_t k = letters.size() * i / 3; k < letters.size() * (i + 1) / 3; ++k) {
      const int32_t column = letters[k]->MiddleX();
      columns.push_back(column - line.course.column);
      bottoms.push_back(letters[k]->bottom + line.course.At(column));
    }
    thirds[i] = {Median(columns), Median(bottoms)};
  }
  const auto& [left, middle, right] = thirds;
  if (left.x >= middle.x || middle.x >= right.x) return std::nullopt;  // no line of text
  const double left_slope = (middle.y - left.y) / (middle.x - left.x);
  const double right_slope = (right.y - middle.y) / (right.x - middle.x);
  const double bend = (right_slope - left_slope) / (right.x - left.x);
  LevelShift course = line.course;
  course.slope += bend * (left.x + middle.x) - left_slope;
  course.bend -= bend;
  return course;
}

// What most of the lines around one agree on; single lines may be misled by what stands in them.
LevelShift ShiftAmong(std::span<const std::optional<LevelShift>> fits, const LevelShift& course) {
  constexpr size_t kFewestLines = 3;
  EngineVector<double> slopes, bends;
  for (const std::optional<LevelShift>& fit : fits) {
    if (!fit) continue;
    slopes.push_back(fit->slope);
    bends.push_back(fit->bend);
  }
  if (slopes.size() < kFewestLines) return course;
  return {Median(slopes), Median(bends), course.twist, course.column};
}

}  // namespace

EngineVector<LevelShift> LevelShiftsOf(int zone, const ZoneLineList& lines) {
  constexpr size_t kLinesAround = 3;
  EngineVector<LevelShift> shifts(lines.size());
  // The parts of a compound zone say where its words are, so those stay.
  if (lines.empty() || ZoneTypeIsCompound(zone)) return shifts;
  EngineVector<std::optional<LevelShift>> fits;
  for (const LineRecord& line : lines) fits.push_back(FitLine(line));
  size_t i = 0;
  for (const LineRecord& line : lines) {
    const size_t first = i - std::min(i, kLinesAround);
    const size_t end = std::min(i + kLinesAround + 1, fits.size());
    shifts[i++] = ShiftAmong(std::span(fits).subspan(first, end - first), line.course);
  }
  return shifts;
}

void BlobMakeLevel(Blob& blob, const LevelShift& level) {
  // A step of one row within a letter would do more harm than its slope.
  if (std::abs(level.At(blob.box.left) - level.At(blob.box.right)) <= 1) {
    const int32_t shift = level.At(blob.box.MiddleX());
    for (Span& span : blob.spans) span.row += shift;
    blob.box.top += shift;
    blob.box.bottom += shift;
    return;
  }
  BlobHoleCount(blob);  // while the ink is whole
  // A run falls into pieces where the shift changes; pieces that meet in a row become one run.
  EngineVector<Span> pieces;
  for (const Span& span : blob.spans) {
    for (int32_t x = span.first; x <= span.last;) {
      const int32_t shift = level.At(x);
      const int32_t first = x;
      while (x <= span.last && level.At(x) == shift) ++x;
      pieces.push_back({span.row + shift, first, x - 1});
    }
  }
  std::ranges::sort(pieces, {}, [](const Span& span) { return std::pair(span.row, span.first); });
  blob.spans.clear();
  blob.box = {};
  for (const Span& piece : pieces) {
    Span* const last = blob.spans.empty() ? nullptr : &blob.spans.back();
    if (last != nullptr && last->row == piece.row && last->last + 1 == piece.first) {
      last->last = piece.last;
    } else {
      blob.spans.push_back(piece);
    }
    BoxUnion(blob.box, {piece.first, piece.row, piece.last, piece.row});
  }
}

}  // namespace dorvane
