// The columns of each region group, and what spans or parts them.
//
// A group's regions are walked in reading order. One that starts higher up and further right than
// those before it opens a new column.
#include <algorithm>
#include <array>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// The space ColumnFit keeps between one column and the next.
constexpr int32_t kColumnGap = 20;

enum class Columns {
  // This pass serves LaGroupTextPass, which needs columns to find what doesn't fit them.
  kRough,  // means over the regions, before the reading order is final
  kFinal,  // the outermost edges, made to fit the page
};

// A column while its regions are being added up.
struct ColumnSum {
  // In the rough pass a sum of left edges times heights, until Finish divides it by the weight. In
  // the final pass an edge from the start.
  int64_t left = 0;
  int64_t weight = 0;
  int64_t plain_left = 0;  // this and the next: without headings
  int64_t plain_weight = 0;
  int32_t width = 0;
  // When this is above 0, Finish takes it instead of the width, even if it is smaller.
  int32_t linked_width = 0;  // of text of normal size
};

LaTextList RegionsOf(const LaPage& page, const LaRegionGroup& group) {
  LaTextList regions;
  // Follows the order as it stands at the time of the call, so a list taken before a reordering is
  // out of date after it.
  for (LATextRgn* region : page.regions.order) {
    if (region->group == group.index) regions.push_back(region);
  }
  return regions;
}

int32_t WideLowerCount(const LATextRgn& region) {
  if (!region.place) return 0;
  const LaTextList& lower = region.place->lower;
  return static_cast<int32_t>(
      std::count_if(lower.begin(), lower.end(), [](const LATextRgn* text) { return text->wide; }));
}

void LaGroupExtent(const LaPage& page, LaRegionGroup& group) {
  const uint32_t head_picture = group.head_picture;
  const int32_t index = group.index;
  // Everything from an earlier pass is cleared, the columns too; only the index and the head
  // picture are carried over.
  group = {};
  group.index = index;
  group.head_picture = head_picture;
  for (const LATextRgn* region : RegionsOf(page, group)) {
    if (!region->IsBodyText()) continue;
    group.top = std::min(group.top, region->Top());
    group.bottom = std::max(group.bottom, region->Bottom());
    if (!region->wide) continue;
    group.wide_top = std::min(group.wide_top, region->Top());
    group.wide_bottom = std::max(group.wide_bottom, region->Bottom());
  }
  // Without any wide region the wide span would stay at its starting values. These two lines bring
  // it back to the group: its bottom to the group's top or below, its top to the group's bottom or
  // above.
  group.wide_bottom = std::max(group.wide_bottom, group.top);
  group.wide_top = std::min(group.wide_top, group.bottom);
}

// Walks a group once and adds its regions up into columns. The extent of the group must be up to
// date before this is built, as the limits for odd wraps are computed in the constructor.
class ColumnWalk {
 public:
  ColumnWalk(LaPage& page, const LaRegionGroup& group, Columns mode)
      : page_(page),
        group_(group),
        mode_(mode),
        text_size_(LaPageTextSize(page)),
        wrap_top_(DownTo(60)),
        wrap_bottom_(std::min(group.bottom - 88, DownTo(94))) {}

  void Run() {
    const LaTextList& order = page_.regions.order;
    bool is_first = true;
    for (size_t i = 0; i < order.size(); ++i) {
      LATextRgn& region = *order[i];
      if (region.group != group_.index) continue;
      // Adds to the flag, so a region marked in the rough pass keeps it even if another comes
      // first in the final one.
      region.first_in_group |= is_first;
      is_first = false;
      // Regions that don't shape a column, such as headings across several, still get the number
      // of the column that is open; before the first opens that is 0.
      region.column = Current();
      if (Counts(region, i + 1 < order.size() ? order[i + 1] : nullptr)) Place(region);
    }
    for (ColumnSum& column : columns_) Finish(column);
  }

  EngineVector<ColumnSum>& columns() { return columns_; }
  bool has_odd_wrap() const { return has_odd_wrap_; }

 private:
  // The height of a group without text is far below 0.
  int32_t DownTo(int32_t percent) const {
    // Rounds to the nearest: from a top of 200 and a height of 1001, 60 percent down is 200 + 601
    // = 801. The product is taken in 64 bits for the extreme heights.
    return static_cast<int32_t>(group_.top + (int64_t{group_.Height()} * percent + 50) / 100);
  }

  int32_t Current() const {
    return std::max<int32_t>(static_cast<int32_t>(columns_.size()) - 1, 0);
  }

  bool Counts(const LATextRgn& region, const LATextRgn* next) const {
    if (!region.IsBodyText()) return false;
    // A heading or list above two or more wide regions spans their columns, and its width would
    // spoil that of a single one.
    if (WideLowerCount(region) > 1 &&
        (region.IsHeadingLike(text_size_) || region.subtype == TextRegionSubtype::kList)) {
      return false;
    }
    const bool shapes_column = region.wide || region.subtype == TextRegionSubtype::kTable;
    const bool goes_on = next != nullptr && next->group == group_.index && next->IsBodyText();
    // Narrow text may open the first column only if no body text of the group comes right after
    // it. So a group with a single narrow region still gets a column.
    return shapes_column || (columns_.empty() && !goes_on);
  }

  void Place(LATextRgn& region) {
    is_heading_ = region.IsHeadingLike(text_size_);
    // Open and Add read the width measured here, so this must come before either.
    MeasureNormalText(region);
    if (columns_.empty()) {
      Open(region);
    } else if (Wraps(region)) {
      // Has to be asked before Open, which replaces the top of the column's first region that the
      // test looks at.
      if (IsOddWrap()) {
        previous_->ended_by_wrap = previous_->followed_by_next = true;
        has_odd_wrap_ = true;
      }
      Open(region);
    } else {
      Add(region);
    }
    // Updated after Wraps, which compares the region with those before it. The value is kept
    // across columns, so each new column must reach further right than all earlier ones.
    most_right_ = std::max(most_right_, normal_right_);
    region.column = Current();
    previous_ = &region;
  }

  // A heading tells little about its column: the text it is linked with does.
  void MeasureNormalText(const LATextRgn& region) {
    // Both stay 0 when neither the region nor any it links to has normal size; they then change no
    // maximum.
    normal_width_ = normal_right_ = 0;
    const auto measure = [this](const LATextRgn& text) {
      normal_width_ = std::max(normal_width_, text.Width());
      normal_right_ = std::max(normal_right_, text.Right());
    };
    // The final pass takes a heading of normal size at its own width; the rough one asks the text
    // it is linked with.
    if (region.NormalSizeTest(text_size_) && (mode_ == Columns::kFinal || !is_heading_)) {
      measure(region);
      return;
    }
    for (const LATextRgn* link = region.Link(); link != nullptr; link = link->Link()) {
      if (link->NormalSizeTest(text_size_)) measure(*link);
    }
  }

  bool Wraps(const LATextRgn& region) {
    constexpr int32_t kFurther = 64;
    // With a column before that ends at 2500 and reaches right to 1000, a region at top 500 and
    // right 1900 wraps: it starts higher and lies more than 64 further right. Regions that stand
    // below each other, or overlap by 53 percent or more, stay in one column.
    return region.Top() < previous_->Bottom() && region.Right() > most_right_ + kFurther &&
           region.Right() > previous_->Right() + kFurther &&
           !LaAbove(page_, *previous_, region, false) && LaOverlapPercent(region, *previous_) < 53;
  }

  // Whether the column before ends where it shouldn't.
  bool IsOddWrap() {
    constexpr int32_t kShort = 310;
    // Text that goes on below settles it: the column was left early for a reason other than its
    // end.
    if (LaNeighbourBelow(page_, *previous_)) return false;
    if (previous_->Bottom() < wrap_bottom_ || previous_->Bottom() - group_.top < kShort)
      return true;
    // A column that began far down the group, with nothing above it, makes the wrap odd too.
    return opener_top_ > wrap_top_ && !LaNeighbourAbove(page_, *previous_);
  }

  void Open(const LATextRgn& region) {
    // Set at each change of column, odd or not; only an odd wrap also sets ended_by_wrap.
    if (previous_ != nullptr) previous_->followed_by_next = true;
    opener_top_ = region.Top();
    ColumnSum column = {.width = region.Width(), .linked_width = normal_width_};
    if (mode_ == Columns::kFinal) {
      column.left = region.Left();
      // A weight of 1 makes the division in Finish leave the edge as it is.
      column.weight = 1;
    } else {
      AddRough(column, region);
    }
    columns_.push_back(column);
  }

  void AddRough(ColumnSum& column, const LATextRgn& region) const {
    // Tall regions count more: a left of 200 over a height of 300 and one of 230 over 100 give
    // 83000 / 400, rounded to 208.
    column.left += int64_t{region.Left()} * region.Height();
    column.weight += region.Height();
    // Headings go only into the first pair of sums, which Finish uses when the column has nothing
    // else.
    if (is_heading_) return;
    column.plain_left += int64_t{region.Left()} * region.Height();
    column.plain_weight += region.Height();
  }

  void Add(const LATextRgn& region) {
    size_t index = columns_.size() - 1;
    // Before the reading order is final, a region of the column before may turn up after the next
    // column has opened. Its numbers then go where it stands.
    if (mode_ == Columns::kRough && index > 0 && BelongsToColumnBefore(region, index)) --index;
    ColumnSum& column = columns_[index];
    if (mode_ == Columns::kFinal) {
      column.left = std::min<int64_t>(column.left, region.Left());
    } else {
      AddRough(column, region);
    }
    column.width = std::max(column.width, region.Width());
    column.linked_width = std::max(column.linked_width, normal_width_);
  }

  bool BelongsToColumnBefore(const LATextRgn& region, size_t index) {
    const ColumnSum& column = columns_[index];
    const ColumnSum& before = columns_[index - 1];
    // The weights are tested first, as both are divisors below.
    if (column.plain_weight <= 0 || before.plain_weight < 1 ||
        LaAbove(page_, region, *previous_, true) || LaOverlapPercent(region, *previous_) >= 53) {
      return false;
    }
    const int32_t centre = region.LeftPlusRight() / 2;
    // With lefts of 1100 for this column and 200 for the one before, whose text is 800 wide, the
    // centre must lie left of 1000.
    return centre < column.plain_left / column.plain_weight &&
           centre < before.plain_left / before.plain_weight + before.linked_width;
  }

  void Finish(ColumnSum& column) const {
    if (column.linked_width > 0) column.width = column.linked_width;
    // In the final pass no plain weight is gathered, so the outermost edge stands.
    if (column.plain_weight >= 1) {
      column.left = column.plain_left;
      column.weight = column.plain_weight;
    }
    // Half the weight is added to round to the nearest.
    if (column.weight > 0) column.left = (column.weight / 2 + column.left) / column.weight;
  }

  // The constructor calls DownTo, which reads the group, while it sets the limits below. So group_
  // must stay declared before them.
  LaPage& page_;
  const LaRegionGroup& group_;
  Columns mode_;
  int32_t text_size_;
  int32_t wrap_top_;
  // A column that ends above this is left too early. With the group's bottom at 1200 and the 94
  // percent mark at 1140, it is 1112.
  int32_t wrap_bottom_;
  EngineVector<ColumnSum> columns_;
  LATextRgn* previous_ = nullptr;
  int32_t opener_top_ = 0;  // of the region that opened the current column
  int32_t most_right_ = 0;
  bool has_odd_wrap_ = false;
  // Of the region being placed.
  bool is_heading_ = false;
  int32_t normal_width_ = 0;
  int32_t normal_right_ = 0;
};

// Columns that reach beyond the page give way: the narrowest are dropped, the others shrink.
class ColumnFit {
 public:
  // Needs at least one column: the first and the last are read without a test. FindColumns sees to
  // that.
  ColumnFit(const LaTextList& regions, EngineVector<ColumnSum>& columns, int32_t edge)
      : regions_(regions), columns_(columns), edge_(edge) {}

  void Run() {
    int64_t excess = ExcessPercent();
    // More than a fifth too much is taken as a false column, not as loose edges. Measured anew
    // after each drop, since one may be enough.
    while (excess > 20 && columns_.size() >= 2) {
      DropNarrowest();
      excess = ExcessPercent();
    }
    if (excess > 0) {
      for (ColumnSum& column : columns_) {
        // An excess of 10 makes a width of 800 into 720.
        column.width = static_cast<int32_t>((100 - excess) * column.width / 100);
      }
      // From left to right, as each column is placed by the one before it, already moved.
      for (size_t i = 1; i < columns_.size(); ++i) columns_[i].left = EndBefore(i);
    }
    KeepApart();
    // How far the last column passes the edge: left 1100 and width 800 end at 1899, which is 99
    // beyond 1800.
    int64_t beyond = columns_.back().left + columns_.back().width - edge_ - 1;
    if (beyond < 1) return;
    for (size_t i = 1; i < columns_.size(); ++i) {
      // A column moves left no further than the free space before it. That leaves more room for
      // the next, and only the shift of the last one brings the right edge back.
      const int64_t room = std::min(beyond, columns_[i].left - EndBefore(i));
      columns_[i].left -= room;
      if (i + 1 == columns_.size()) beyond -= room;
    }
    if (beyond < 1) return;
    columns_[0].left = std::max<int64_t>(columns_[0].left - beyond, 0);
    KeepApart();
  }

 private:
  int64_t EndBefore(size_t i) const {
    // Where a column may begin at the earliest: after one at 200 that is 800 wide, at 1020.
    return columns_[i - 1].left + kColumnGap + columns_[i - 1].width;
  }

  void KeepApart() {
    for (size_t i = 1; i < columns_.size(); ++i) {
      columns_[i].left = std::max(columns_[i].left, EndBefore(i));
    }
  }

  int64_t ExcessPercent() const {
    int64_t total = 0;
    for (const ColumnSum& column : columns_) total += column.width;
    // Widths, the gaps between them and the left margin, against the edge. Two columns of 900 from
    // 200 with the edge at 1900 are 120 over, or 7 percent of 1800.
    const int64_t over = total + kColumnGap * static_cast<int64_t>(columns_.size()) +
                         columns_[0].left - edge_ - kColumnGap;
    if (over <= 0) return 0;
    // The cap of 75 leaves each column at least about a quarter of its width.
    return std::min<int64_t>((total / 2 + 100 * over) / std::max<int64_t>(total, 1), 75);
  }

  void DropNarrowest() {
    const auto narrowest =
        std::min_element(columns_.begin(), columns_.end(),
                         [](const ColumnSum& a, const ColumnSum& b) { return a.width < b.width; });
    const auto index = static_cast<int32_t>(narrowest - columns_.begin());
    if (index == 0) columns_[1].left = columns_[0].left;  // the first column begins where it did
    columns_.erase(narrowest);
    for (LATextRgn* region : regions_) {
      // Regions of the dropped column go to the one before it and those further right move down by
      // one: without column 1, 1 becomes 0 and 2 becomes 1. Those of a dropped first column stay
      // at 0, now the next one.
      if (region->column >= index) region->column = std::max(region->column - 1, 0);
    }
  }

  const LaTextList& regions_;
  EngineVector<ColumnSum>& columns_;
  int32_t edge_;
};

void RecordColumns(const LaTextList& regions, const EngineVector<ColumnSum>& sums,
                   LaRegionGroup& group) {
  group.columns.clear();
  for (const ColumnSum& sum : sums) {
    const auto left = static_cast<int32_t>(sum.left);
    group.columns.push_back({.left = left, .right = left + sum.width});
  }
  const auto last = static_cast<int32_t>(sums.size()) - 1;
  for (const LATextRgn* region : regions) {
    if (!region->IsBodyText()) continue;
    // Clamped because a region's number need not match a column that is still there.
    LaRegionGroup::Column& column = group.columns[std::clamp(region->column, 0, last)];
    column.size += int64_t{region->size} * region->weight;
    // One region without a style is enough to clear this.
    column.styled &= region->HasStyle();
    column.top = std::min(column.top, region->Top());
    // Takes in the free space above wide text. IsOddColumn compares it with the plain top to find
    // columns that begin low.
    column.top_with_extent =
        std::min(column.top_with_extent, region->wide ? region->down.start : region->Top());
    column.weight += region->weight;
    // Until now size was a sum of sizes times weights; the region that ends the column turns it
    // into the mean. Its own weight must be added before.
    if (region->EndsColumn()) column.size = column.weight < 1 ? 12 : column.size / column.weight;
  }
}

void FindColumns(LaPage& page, LaRegionGroup& group, Columns mode) {
  // Comes first: it clears the group, and the walk takes its limits from the extent.
  LaGroupExtent(page, group);
  ColumnWalk walk(page, group, mode);
  walk.Run();
  const LaTextList regions = RegionsOf(page, group);
  EngineVector<ColumnSum>& columns = walk.columns();
  if (!columns.empty()) {
    if (mode == Columns::kFinal) ColumnFit(regions, columns, page.stats.ContentRight()).Run();
    RecordColumns(regions, columns, group);
  }
  if (mode == Columns::kRough) return;
  // Two columns with an odd wrap fail both flags; three or more with one fail only the strict
  // flag.
  group.strict_column_flag = columns.size() < 2 || !walk.has_odd_wrap();
  group.column_flag = group.strict_column_flag || columns.size() > 2;
}

// Whether vertical rulings part the columns of a group.
bool IsRuled(const LaPage& page, const LaRegionGroup& group) {
  constexpr int32_t kNear = 64;
  struct Cluster {
    int32_t centre;
    int64_t height;
  };
  const auto column_count = static_cast<int32_t>(group.columns.size());
  // A single column has nothing to part.
  if (column_count < 2) return false;
  int32_t first = kLaFar, last = 0;
  for (const LATextRgn* region : RegionsOf(page, group)) {
    if (!region->IsGroupable()) continue;
    // Only rulings between the centres of the outermost regions can part columns; those in the
    // margins are passed over. Without any groupable region no ruling qualifies.
    first = std::min(first, region->LeftPlusRight() / 2);
    last = std::max(last, region->LeftPlusRight() / 2);
  }
  EngineVector<Cluster> clusters;
  for (const LAVRulingRgn& ruling : page.regions.v_rulings) {
    // A linked ruling is the side of a box, and counts only if it runs along at least half of the
    // group.
    const int32_t shared =
        std::min(ruling.Bottom(), group.bottom) - std::max(ruling.Top(), group.top) + 1;
    if ((ruling.IsLinked() && shared < group.Height() * 50 / 100) || ruling.inside_box ||
        ruling.Bottom() <= group.top || ruling.Top() >= group.bottom || ruling.Height() < kNear ||
        ruling.Left() <= first || ruling.Right() >= last) {
      continue;
    }
    const auto cluster = std::find_if(clusters.begin(), clusters.end(), [&](const Cluster& other) {
      // Pieces of one broken line are gathered around the centre of the first piece, which doesn't
      // move as others join.
      return ruling.Left() + kNear >= other.centre && ruling.Right() - kNear <= other.centre;
    });
    if (cluster == clusters.end()) {
      clusters.push_back({ruling.LeftPlusRight() / 2, ruling.Height()});
    } else {
      cluster->height += ruling.Height();
    }
  }
  const auto rules = std::count_if(clusters.begin(), clusters.end(), [&](const Cluster& cluster) {
    // Short pieces add up, but a line needs a tenth of the group's height in all.
    return cluster.height * 100 >= 10 * int64_t{group.Height()};
  });
  // One line fewer than there are columns is needed: one for two columns, two for three, three for
  // four.
  return rules + std::min(0, 2 - column_count) > 0;
}

// The width that two pictures cover together.
int32_t CommonWidth(const LAPicRgn& a, const LAPicRgn& b) {
  // Side by side, the space between them isn't counted: 800 and 700 wide make 1500. Otherwise it
  // is the distance between the outer edges.
  if (a.Right() < b.Left() || b.Right() < a.Left()) return a.Width() + b.Width();
  return std::max(a.Right(), b.Right()) - std::min(a.Left(), b.Left()) + 1;
}

// A picture, or a row of them, that spans the page above the text of a group.
void FindHeadPicture(const LaPage& page, LaRegionGroup& group) {
  const int32_t usable = page.stats.UsableWidth();
  const LAPicRgn* candidate = nullptr;
  for (const LAPicRgn& picture : page.regions.pictures) {
    // The picture may begin up to 40 above the end of the group before and reach 240 into the wide
    // text, as long as its middle lies above that text.
    if (picture.merged || picture.Top() < group.previous_bottom - 40 ||
        picture.Bottom() > group.wide_top + 240 || picture.TopPlusBottom() / 2 >= group.wide_top) {
      continue;
    }
    if (picture.Width() >= usable) {
      const LAPicRgn* head = page.regions.pictures.Find(group.head_picture);
      if (group.head_picture == 0 ||
          (head != nullptr && head != &picture && head->Bottom() < picture.Bottom())) {
        group.head_picture = picture.id;
      }
    } else if (group.head_picture == 0) {
      if (candidate == nullptr) {
        candidate = &picture;
        continue;
      }
      // Measured before the candidate can change, as it needs both pictures. The wider of the two
      // then stands for the row.
      const int32_t width = CommonWidth(*candidate, picture);
      if (picture.Width() > candidate->Width()) candidate = &picture;
      if (width >= usable) group.head_picture = candidate->id;
    }
  }
}

}  // namespace

void LaMainPasses(LaPage& page) {
  // A negative count gives no groups.
  page.groups.assign(std::max(page.group_count, 0), {});
  for (int32_t i = 0; i < page.group_count; ++i) page.groups[i].index = i;
  // The rough columns must be there before the group text pass, which does nothing to a group's
  // columns if it has none.
  for (LaRegionGroup& group : page.groups) FindColumns(page, group, Columns::kRough);
  if (page.group_text_pass) LaGroupTextPass(page);
  page.regions.TruncateOrder();
  LaNeighbourPass(page);
  LaFlowJoinPass(page);
  // Joining the flow changes regions, so the neighbours found before it are worked out again.
  LaNeighbourPass(page);
  LaExtentsAll(page);
  LaGroupOrderPass(page);
  // Builds the columns anew from the final order; those of the rough pass are thrown away.
  for (LaRegionGroup& group : page.groups) FindColumns(page, group, Columns::kFinal);
  int32_t bottom = 0, wide_bottom = 0;
  for (LaRegionGroup& group : page.groups) {
    // Set before FindHeadPicture, which uses it to leave out pictures that belong to the group
    // above.
    group.previous_bottom = bottom;
    group.previous_wide_bottom = wide_bottom;
    group.ruled = IsRuled(page, group);
    FindHeadPicture(page, group);
    bottom = group.bottom;
    wide_bottom = group.wide_bottom;
  }
}

}  // namespace dorvane
