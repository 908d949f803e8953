// Takes out of the running text what doesn't belong to its columns: quotes that straddle two of
// them, insets, odd columns and notes at the edge of a group.
#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

using Column = LaRegionGroup::Column;

int32_t Width(const Column& column) {
  // Both edges belong to the column, so 200 to 999 is 800 wide.
  return column.right - column.left + 1;
}

void SetApartToJoin(LATextRgn& region, LaReason reason) {
  region.SetApart(reason);
  // JoinMarked finds the regions to join by this flag.
  region.aux->join = true;
}

// Whether a region begins in one column and ends in the next, with about as much in both.
bool Straddles(const LATextRgn& region, const EngineVector<Column>& columns) {
  // With columns 200 to 999 and 1100 to 1899, a region from 600 to 1499 covers 400 of 800 in each.
  // Both shares are 50 percent, so it straddles them.
  constexpr int32_t kLeast = 15, kMost = 90, kDifference = 20;
  bool began = false;
  int32_t share_before = 0;
  for (const Column& column : columns) {
    // Starts in the margin or in the gap before this column, so it began in none.
    if (region.Left() < column.left && !began) return false;
    if (column.left <= region.Right() && region.Right() <= column.right) {
      // Begins and ends in the same column.
      if (region.Left() >= column.left && !began) return false;
      const int32_t share = (region.Right() - column.left + 1) * 100 / Width(column);
      if (share >= kLeast && share <= kMost && std::abs(share - share_before) <= kDifference) {
        return true;
      }
    } else if (column.left <= region.Left() && region.Left() <= column.right) {
      began = true;
      share_before = (column.right - region.Left() + 1) * 100 / Width(column);
      // Covers too little or nearly all of the column it begins in.
      if (share_before < kLeast || share_before > kMost) return false;
    }
  }
  return false;
}

bool MarkStraddling(LaPage& page) {
  bool found = false;
  const int32_t text_size = LaPageTextSize(page);
  for (LATextRgn& region : page.regions.texts) {
    const LaRegionGroup* group = page.Group(region.group);
    // Only large text with neighbours on either side qualifies, as a quote set between two columns
    // has.
    if (region.IsPlainBody() && region.place && region.place->EitherSide() && region.wide &&
        region.IsHeadingLike(text_size) && group != nullptr && group->columns.size() >= 2 &&
        Straddles(region, group->columns)) {
      SetApartToJoin(region, LaReason::kStraddling);
      found = true;
    }
  }
  return found;
}

// Whether a region spans columns from edge to edge, or begins left of the one it ends in.
bool SpansColumns(const LATextRgn& region, const EngineVector<Column>& columns) {
  constexpr int32_t kNear = 25;
  bool began = false;
  for (const Column& column : columns) {
    // Begins left of this column by more than the tolerance, without having begun at an earlier
    // one.
    if (region.Left() + kNear < column.left && !began) return false;
    // Decided at the first column that reaches as far right as the region. From 190 to 1890 over
    // columns 200 to 999 and 1100 to 1899, the region begins at the first and ends in the second,
    // so it spans both.
    if (region.Right() <= column.right + kNear) return region.Left() < column.left || began;
    began |= std::abs(region.Left() - column.left) <= kNear;
  }
  return false;
}

// Whether narrower blocks of text stand right above and below a region, as around an inset.
bool StandsBetweenBlocks(LaPage& page, const LATextRgn& region) {
  constexpr int32_t kNear = 200, kLeastLines = 6;
  // For an inset 1000 wide, the blocks around it may be at most 900 wide.
  const int32_t narrower = region.Width() * 90 / 100;
  const auto is_block = [&](const LATextRgn& text) {
    return text.wide && text.weight >= kLeastLines && text.Width() <= narrower;
  };
  // The region must have a place; MarkInsets tests that before it asks.
  const LaTextList& lower = region.place->lower;
  if (std::none_of(lower.begin(), lower.end(), [&](const LATextRgn* text) {
        return is_block(*text) && text->Top() - region.Bottom() <= kNear;
      })) {
    return false;
  }
  const LATextRgn* rightmost = nullptr;
  for (const LATextRgn* text : region.place->upper) {
    if (is_block(*text) && region.Top() - text->Bottom() <= kNear &&
        LaAbove(page, *text, region, false, {.rulings = true}) &&
        (rightmost == nullptr || text->Right() > rightmost->Right())) {
      rightmost = text;
    }
  }
  // The last line of the rightmost block must not be short: a short one ends its text there, so
  // the inset doesn't interrupt it.
  return rightmost != nullptr && rightmost->last_line != LaLastLine::kShort;
}

bool MarkInsets(LaPage& page) {
  bool found = false;
  const int32_t text_size = LaPageTextSize(page);
  for (LATextRgn& region : page.regions.texts) {
    const LaRegionGroup* group = page.Group(region.group);
    // The cheap tests come first, and the one that compares the blocks above and below last.
    if (region.IsPlainBody() && region.wide && region.weight >= 2 &&
        region.IsHeadingLike(text_size) && region.place && LaHasWide(region.place->upper) &&
        LaHasWide(region.place->lower) && group != nullptr && group->columns.size() >= 2 &&
        SpansColumns(region, group->columns) && StandsBetweenBlocks(page, region)) {
      SetApartToJoin(region, LaReason::kInset);
      found = true;
    }
  }
  return found;
}

// Joins `b` into `a`, and the text that stands between them.
void JoinAcross(LaPage& page, LATextRgn& a, LATextRgn& b) {
  // Both limits are read before the loop, as each merge can change the extent of the first region.
  const int32_t bottom = b.Bottom();
  const int32_t top = a.Top();
  // Walks a copy of the order, so that merges can't disturb the loop.
  for (LATextRgn* text : LaTextList(page.regions.order)) {
    if (text->removed || text == &a || text == &b || text->IsSuppressed()) continue;
    const bool is_plain =
        text->subtype == TextRegionSubtype::kPlain || text->subtype == TextRegionSubtype::kList;
    // Text between the two is taken in only if it lies near their axis and is less than 1.7 times
    // as wide as the wider of them.
    if (is_plain && text->Top() > top && text->Bottom() < bottom &&
        LaOffsetPercent(a, *text) < 150 &&
        text->Width() * 100 < 170 * std::max(a.Width(), b.Width())) {
      LaMergePair(page, a, *text);
    }
  }
  LaMergePair(page, a, b);
}

void JoinMarked(LaPage& page) {
  LaTextList marked;
  for (LATextRgn& region : page.regions.texts) {
    if (region.aux && region.aux->join) marked.push_back(&region);
  }
  // From top to bottom, so that each region is compared with the one above it.
  std::stable_sort(marked.begin(), marked.end(),
                   [](const LATextRgn* a, const LATextRgn* b) { return a->Top() < b->Top(); });
  LATextRgn* a = nullptr;
  for (LATextRgn* b : marked) {
    // JoinAcross may already have taken this region in as text between two others.
    if (b->removed) continue;
    // The first region stays in place after a join and is compared, as it has grown, with the
    // next. So a quote in several parts becomes one; a gap of 150 or more starts a new one.
    if (a != nullptr && LaAboveGeom(*a, *b) && LaOffsetPercent(*a, *b) < 21 &&
        b->Top() - a->Bottom() < 150) {
      JoinAcross(page, *a, *b);
    } else {
      a = b;
    }
  }
}

// What the other columns of a group look like, seen from the first or last one.
struct Neighbours {
  // The next column is the direct neighbour and the far one is at the other end of the group. The
  // means leave out the column in question.
  int64_t next_width, far_width, mean_width;
  int64_t next_weight, mean_weight;
};

bool IsOddColumn(const LaRegionGroup& group, const Column& column, const Neighbours& others) {
  const int64_t width = Width(column);
  // Next to columns 800 wide, a plain column is narrow below 520 and a styled one below 600. Its
  // weight must also be under 30 percent of theirs, or 65 if styled.
  if (width < std::min(others.next_width, others.far_width) &&
      width * 100 < std::min(others.mean_width, others.next_width) * (column.styled ? 75 : 65) &&
      int64_t{column.weight} * 100 <
          std::min(others.mean_weight, others.next_weight) * (column.styled ? 65 : 30)) {
    return true;  // narrow and light
  }
  const int64_t whole = group.wide_bottom - group.wide_top + 1;
  const int64_t with_space = group.wide_bottom - int64_t{column.top_with_extent} + 1;
  const int64_t own = group.wide_bottom - int64_t{column.top} + 1;
  // In a wide span of 2000 from 200 to 2199, a column whose text begins at 1000 fills 60 percent.
  // If the space above it is free from 300 on, that makes 95, so it is odd.
  return whole >= 1 && with_space >= 1 && own >= 1 && own * 100 / whole <= 60 &&
         with_space * 100 / whole >= 80;  // begins low, with free space above
}

bool SetColumnApart(LaPage& page, const LaRegionGroup& group, size_t column) {
  bool found = false;
  for (LATextRgn& region : page.regions.texts) {
    if (region.group != group.index || region.column != static_cast<int32_t>(column) ||
        !region.IsPlainBody()) {
      continue;
    }
    region.SetApart(LaReason::kOddColumn);
    found = true;
  }
  // False when the column has no plain text left, and the caller goes on to try another.
  return found;
}

Neighbours OthersOf(const EngineVector<Column>& columns, size_t index, size_t next, size_t far) {
  Neighbours others = {Width(columns[next]), Width(columns[far]), 0, columns[next].weight, 0};
  for (size_t i = 0; i < columns.size(); ++i) {
    if (i == index) continue;
    others.mean_width += Width(columns[i]);
    others.mean_weight += columns[i].weight;
  }
  // Needs at least two columns, as this is a divisor; the caller asks for three.
  const auto count = static_cast<int64_t>(columns.size()) - 1;
  others.mean_width /= count;
  others.mean_weight /= count;
  return others;
}

// Whether the other columns are equally wide, and this one isn't.
bool HasOddWidth(const EngineVector<Column>& columns, size_t index) {
  int64_t narrowest = kLaFar, widest = 0, sum = 0;
  for (size_t i = 0; i < columns.size(); ++i) {
    if (i == index) continue;
    const int64_t width = Width(columns[i]);
    narrowest = std::min(narrowest, width);
    widest = std::max(widest, width);
    sum += width;
  }
  const int64_t mean = sum / (static_cast<int64_t>(columns.size()) - 1);
  const int64_t width = Width(columns[index]);
  // Others of 800 and 700 are even enough, as 700 is at least 75 percent of 800. Their mean is
  // 750, so this one is odd above 1005 or below 563.
  return widest * 75 <= narrowest * 100 && (width * 100 > mean * 134 || width * 100 < mean * 75);
}

void SetOddColumnsApart(LaPage& page, const LaRegionGroup& group) {
  const EngineVector<Column>& columns = group.columns;
  // With two columns there is no telling which one is odd.
  if (columns.size() < 3) return;
  const size_t last = columns.size() - 1;
  // At most one column of a group is set apart: the first and the last are tried before the search
  // by width, and the first success ends it.
  if (IsOddColumn(group, columns[0], OthersOf(columns, 0, 1, last)) &&
      SetColumnApart(page, group, 0)) {
    return;
  }
  if (IsOddColumn(group, columns[last], OthersOf(columns, last, last - 1, 0)) &&
      SetColumnApart(page, group, last)) {
    return;
  }
  for (size_t i = 0; i < columns.size(); ++i) {
    if (HasOddWidth(columns, i) && SetColumnApart(page, group, i)) return;
  }
}

// Whether a region stands beside the columns of its group, or at their edge as a heading does.
bool IsAtGroupEdge(LaPage& page, const LaRegionGroup& group, const LATextRgn& region) {
  constexpr int32_t kEdge = 120;
  // The group must have columns; LaGroupTextPass skips those without.
  const int32_t left = group.columns.front().left, right = group.columns.back().right;
  if (!region.wide && (region.Right() < left || region.Left() > right)) return true;
  // The part of the region that lies right of the group's left edge: from 100 to 349 with the edge
  // at 200, it is 150 of 250, or 60 percent.
  const int32_t inside_left = region.Right() - left + 1;
  const int32_t inside_right = right - region.Left() + 1;
  if (!region.wide || region.weight <= 4) {
    const int32_t centre = region.LeftPlusRight() / 2;
    const bool at_edge = (centre < left + kEdge && inside_left * 100 <= region.Width() * 80) ||
                         (centre >= right - kEdge && inside_right * 100 <= region.Width() * 80);
    if (at_edge && region.IsHeadingLike(LaPageTextSize(page))) return true;
  }
  const int32_t top = std::max(group.wide_top, region.down.start);
  const int64_t height = group.wide_bottom - group.wide_top + 1;
  // What is left needs free space above it of more than 28 percent of the wide text's height, so
  // text that simply follows other text stays.
  if (int64_t{region.Top() - top} * 100 <= height * 28) return false;
  // No more than a third of the region may lie within the columns.
  return (region.Left() < left && inside_left * 100 <= region.Width() * 33) ||
         (region.Right() > right && inside_right * 100 <= region.Width() * 33);
}

void SetEdgesApart(LaPage& page, const LaRegionGroup& group) {
  const int32_t span = group.columns.back().right - group.columns.front().left + 1;
  for (LATextRgn& region : page.regions.texts) {
    // Anything wider than four fifths of all columns together is running text or a heading across
    // them, not a note.
    if (region.group == group.index && region.IsPlainBody() && region.Width() * 100 <= span * 80 &&
        IsAtGroupEdge(page, group, region)) {
      region.SetApart(LaReason::kPageEdge);
    }
  }
}

// On a page that is mostly notes and captions, all text stands apart.
void SetRestApart(LaPage& page) {
  int64_t apart = 0, body = 0;
  for (const LATextRgn& region : page.regions.texts) {
    if ((region.subtype == TextRegionSubtype::kCaption ||
         region.subtype == TextRegionSubtype::kSetApart) &&
        !region.IsSuppressed()) {
      apart += region.Area();
    } else if (region.IsPlainBody()) {
      body += region.Area();
    }
  }
  // Judged by area: 800 apart and 200 of body is exactly 80 percent and enough. A page without
  // either kind is left alone.
  if (apart + body < 1 || apart * 100 < (apart + body) * 80) return;
  for (LATextRgn& region : page.regions.texts) {
    if (region.IsPlainBody()) region.SetApart(LaReason::kOddColumn);
  }
}

}  // namespace

void LaGroupTextPass(LaPage& page) {
  // The marks below rest on the columns of the rough pass, so this runs between the two column
  // passes.
  LaSideFlags(page);
  const bool straddling = MarkStraddling(page);
  const bool insets = MarkInsets(page);
  // Quotes and insets are all marked before they are joined, so parts of either kind can be joined
  // with each other.
  if (straddling || insets) JoinMarked(page);
  for (const LaRegionGroup& group : page.groups) {
    if (group.columns.empty()) continue;
    SetOddColumnsApart(page, group);
    SetEdgesApart(page, group);
  }
  // Comes last, because it weighs all that stands apart by now against the body that remains.
  SetRestApart(page);
}

}  // namespace dorvane
