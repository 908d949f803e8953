#include "engine/plan/word_blanks.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <iterator>

#include "engine/lines/typed_places.h"
#include "engine/lines/zone_lines.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// In typed text the blanks of many lines stand below one another by chance, as in a listing whose
// lines begin with the same word. Columns stand further apart.
bool IsTypedBlank(const ColumnPair& pair, TypedPitches& typed) {
  constexpr double kWidestBlank = 1.7;  // in places
  const Rect& gutter = pair.gutter.box;
  return std::ranges::all_of(std::array{&pair.left, &pair.right}, [&](const auto* side) {
    return side->empty() ||  // its lines go on across the gutter
           gutter.Width() < kWidestBlank * typed.Of(side->front().zone);
  });
}

// The spaces of a few justified lines may lie below one another by chance. But they leave less
// white in common than most of them have, unlike lines that end at a gutter.
bool IsRiver(const ColumnPair& pair) {
  constexpr size_t kMostLines = 6;
  if (pair.height > kMostLines) return false;
  EngineVector<int32_t> spaces = {0};
  for (const TextCells* side : {&pair.left, &pair.right}) {
    for (const TextCell& cell : *side) {
      EngineVector<int32_t> widths;
      for (const auto& [gap, next_letter] : SpacesIn(cell)) {
        widths.push_back(gap.right - gap.left);
      }
      // The letters of a word may stand apart, too.
      std::ranges::sort(widths, std::greater());
      const auto count = std::min<size_t>(widths.size(), cell.words - 1);
      spaces.insert(spaces.end(), widths.begin(), widths.begin() + count);
    }
  }
  return pair.gutter.box.Width() < Median(spaces);
}

}  // namespace

double TypedPitches::Of(int zone) {
  const auto known = std::ranges::find(known_, zone, &std::pair<int, double>::first);
  if (known != known_.end()) return known->second;
  double pitch = 0;
  const EngineVector<TypedPlaces> lines = TypedPlacesOf(BuildZoneLines(zone), pitch);
  const ptrdiff_t typed =
      std::ranges::count_if(lines, [](const TypedPlaces& places) { return !places.IsNone(); });
  return known_.emplace_back(zone, 2 * typed > std::ssize(lines) ? pitch : 0).second;
}

bool IsBetweenWords(const ColumnPair& pair, TypedPitches& typed) {
  return IsTypedBlank(pair, typed) || IsRiver(pair);
}

// The gap is still far wider than the spaces between their words, and behind it stand letters at
// which cells of other rows begin.
EngineVector<const Fragment*> FindJoinedCells(std::span<const TextCells> rows,
                                              int32_t letter_size) {
  constexpr double kNarrowest = 0.4, kWide = 0.6;  // in letter sizes
  constexpr ptrdiff_t kFewestBelowOneAnother = 2;
  constexpr size_t kFarthestRow = 6;
  EngineVector<const Fragment*> starts;
  for (size_t i = 0; i < rows.size(); ++i) {
    const size_t first = i - std::min(i, kFarthestRow);
    const auto near = rows.subspan(first, std::min(i + kFarthestRow + 1, rows.size()) - first);
    for (const TextCell& cell : rows[i]) {
      const EngineVector<WordSpace> spaces = SpacesIn(cell);
      const int32_t size = std::max(letter_size, cell.size);  // headlines have wide spaces
      for (const WordSpace& space : spaces) {
        const auto width = [](const WordSpace& other) { return other.gap.right - other.gap.left; };
        const auto is_narrow = [&](const WordSpace& other) {
          return 3 * width(other) <= 2 * width(space);
        };
        if (width(space) < kNarrowest * size ||
            (width(space) < kWide * size && std::ranges::none_of(spaces, is_narrow))) {
          continue;
        }
        const auto begins_there = [&](const TextCells& row) {
          return std::any_of(std::next(row.begin()), row.end(), [&](const TextCell& other) {
            return 8 * std::abs(other.box.left - space.gap.right) <= letter_size;
          });
        };
        if (std::ranges::count_if(near, begins_there) >= kFewestBelowOneAnother) {
          starts.push_back(space.next_letter);
        }
      }
    }
  }
  return starts;
}

}  // namespace dorvane
