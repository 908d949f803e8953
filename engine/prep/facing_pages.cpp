#include "engine/prep/facing_pages.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "engine/prep/text_sections.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

int32_t WidthOf(const Gutter& gutter) {
  return gutter.right - gutter.left + 1;
}

// How wide the text of a page is set.
int32_t TextWidth(const TextCells& cells) {
  Rect bounds;
  for (const TextCell& cell : cells) BoxUnion(bounds, cell.box);
  return bounds.Width();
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

// Whether a line fills most of its page, as those of running text do.
bool IsFull(const TextCell& cell, int32_t text_width) {
  return 4 * cell.box.Width() >= 3 * text_width;
}

// The heads of both pages may have become one line, and so may their numbers. But where more lines
// go on behind the gutter, they are rows of a table, unless most of them are running text: all
// pages of a book have their lines at the same heights.
bool IsWithinTable(const TextCells& left, const TextCells& right) {
  constexpr ptrdiff_t kMostSharedLines = 2;
  const int32_t left_width = TextWidth(left), right_width = TextWidth(right);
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

// Whether some of its lines are parted, as "Ctrl+C   copy" is.
bool HoldsList(const TextCells& panel) {
  constexpr int kFewestEntries = 4;
  int entries = 0;
  VisitTextRows(panel, [&entries](const TextCells& row) { entries += !FindGutters(row).empty(); });
  return entries >= kFewestEntries;
}

bool ShareLines(const TextCells& panel, const TextCells& other) {
  const auto has_line = [&other](const TextCell& cell) {
    return std::ranges::any_of(other, [&cell](const TextCell& beside) {
      const int32_t distance = std::min(std::abs(cell.box.top - beside.box.top),
                                        std::abs(cell.box.bottom - beside.box.bottom));
      return 10 * distance <= cell.size;
    });
  };
  return 4 * std::ranges::count_if(panel, has_line) >= 3 * std::ssize(panel);
}

}  // namespace

EngineVector<Gutter> FindPanelGutters(const TextCells& cells) {
  const EngineVector<Gutter> all = FindGutters(cells);
  const EngineVector<TextCells> parts = PartsBetweenGutters(cells);
  // No line may go across from an entry to what it means. Then both parts make a panel.
  EngineVector<Gutter> gutters;
  EngineVector<TextCells> panels(1);
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i > 0 && (HoldsList(panels.back()) || HoldsList(parts[i]))) {
      gutters.push_back(all[i - 1]);
      panels.emplace_back();
    }
    panels.back().insert(panels.back().end(), parts[i].begin(), parts[i].end());
  }
  std::erase_if(panels, [](const TextCells& panel) { return !HoldsList(panel); });
  const bool has_lines_across = std::ranges::any_of(
      panels, [](const TextCells& panel) { return FindGutters(panel).empty(); });
  if (panels.size() < 2 || !has_lines_across || std::ranges::any_of(gutters, IsCrossed)) return {};
  for (size_t i = 1; i < panels.size(); ++i) {
    if (ShareLines(panels[i - 1], panels[i]) || ShareLines(panels[i], panels[i - 1])) return {};
  }
  return gutters;
}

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
    TextCells left, right;
    std::ranges::partition_copy(
        cells, std::back_inserter(left), std::back_inserter(right),
        [&gutter](const TextCell& cell) { return cell.box.right < gutter.left; });
    if (IsWithinTable(left, right)) continue;
    const auto [narrower, wider] = std::minmax({TextWidth(left), TextWidth(right)});
    if (5 * narrower >= 4 * wider && 10 * narrower >= 3 * image.width && IsWidest(gutter, left) &&
        IsWidest(gutter, right)) {
      return gutter;
    }
  }
  return std::nullopt;
}

}  // namespace dorvane
