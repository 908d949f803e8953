#include "engine/plan/facing_pages.h"

#include <algorithm>
#include <iterator>

#include "engine/plan/column_rules.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

int32_t WidthOf(const Gutter& gutter) {
  return gutter.right - gutter.left + 1;
}

// Columns of one page stand closer together than its text and that of the next page.
bool IsWidest(const Gutter& gutter, const TextCells& page) {
  return std::ranges::all_of(FindGutters(page), [&gutter](const Gutter& other) {
    return 2 * WidthOf(gutter) >= 3 * WidthOf(other);
  });
}

bool IsLandscape(const PageRecord& image) {
  return int64_t{7} * image.width * image.y_resolution >=
         int64_t{8} * image.height * image.x_resolution;
}

// Whether a line fills most of its page, as those of running text do.
bool IsFull(const TextCell& cell, int32_t text_width) {
  return 4 * cell.box.Width() >= 3 * text_width;
}

// The heads of both pages may have become one line, and so may their numbers. But where more lines
// go on behind the gutter, they are rows of a table, unless most of them are running text: all
// pages of a book have their lines at the same heights.
bool IsWithinTable(const TextCells& left, const TextCells& right) {
  constexpr ptrdiff_t kMostSharedLines = 2;
  const int32_t left_width = BoundsOf(left).Width(), right_width = BoundsOf(right).Width();
  EngineVector<int32_t> shared, running;
  for (const TextCell& cell : left) {
    for (const TextCell& other : right) {
      if (other.line != cell.line) continue;
      if (std::ranges::find(shared, cell.line) == shared.end()) shared.push_back(cell.line);
      if (IsFull(cell, left_width) && IsFull(other, right_width)) running.push_back(cell.line);
    }
  }
  return std::ssize(shared) > kMostSharedLines && 2 * running.size() < shared.size();
}

// By a picture, or by a headline in white on black.
bool IsCrossed(const Gutter& gutter) {
  const auto is_across = [&gutter](int zone) {
    const Rect box = ZoneGetBox(zone);
    return box.left < gutter.left && box.right > gutter.right;
  };
  for (const int picture : ZoneWalk(ZoneClass::kPicture)) {
    if (is_across(picture)) return true;
  }
  for (const int text : ZoneWalk(ZoneClass::kText)) {
    if (ZoneGetInt(text, ZoneProperty::kInversion) != 0 && is_across(text)) return true;
  }
  return false;
}

}  // namespace

std::optional<Gutter> FindBookGutter(TextCells cells, const PageRecord& image) {
  if (!IsLandscape(image)) return std::nullopt;
  constexpr int32_t kInnerMargins = 4;  // both together, in letters
  const int32_t letter_size = LetterSize(cells);
  const int32_t play = image.width / 16;
  const int32_t middle_left = image.width / 2 - play, middle_right = image.width / 2 + play;
  // The shadow where the pages meet may look like letters.
  std::erase_if(cells, [&](const TextCell& cell) {
    return cell.box.left > middle_left && cell.box.right < middle_right &&
           cell.box.Width() < 2 * cell.size;
  });
  for (const Gutter& gutter : FindGutters(cells)) {
    if (gutter.left > middle_right || gutter.right < middle_left) continue;
    if (WidthOf(gutter) < kInnerMargins * letter_size || IsCrossed(gutter)) continue;
    const EngineVector<TextCells> pages = PartsBetween({gutter}, cells);
    const TextCells &left = pages[0], &right = pages[1];
    if (IsWithinTable(left, right) || AreInRuledRows(TextColumn(left), TextColumn(right))) continue;
    const auto [narrower, wider] = std::minmax({BoundsOf(left).Width(), BoundsOf(right).Width()});
    if (5 * narrower >= 4 * wider && 10 * narrower >= 3 * image.width && IsWidest(gutter, left) &&
        IsWidest(gutter, right)) {
      return gutter;
    }
  }
  return std::nullopt;
}

}  // namespace dorvane
