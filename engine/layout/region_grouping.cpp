// Divides a page into groups: horizontal sections, from top to bottom, each with columns of its own
// (a title, the body, the notes). Sections whose columns go on below each other are joined again.
#include <algorithm>
#include <numeric>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

bool IsFlowOrCaption(const LATextRgn& text) {
  return text.IsBodyText() || text.subtype == TextRegionSubtype::kCaption;
}
// Text at the right edge is left out here; FindSections lets such flow text and captions in when
// nothing else gives any rows.
bool TakesRows(const LATextRgn& text) {
  return !text.at_right_edge &&
         (IsFlowOrCaption(text) || text.subtype == TextRegionSubtype::kSetApart);
}

bool HasWideAbove(const LATextRgn& text) {
  return text.place && LaHasWide(text.place->upper);
}
bool HasWideBelow(const LATextRgn& text) {
  return text.place && LaHasWide(text.place->lower);
}

// The rows of the page that hold something: sorted, and further apart than the tolerance.
class Sections {
 public:
  explicit Sections(int32_t tolerance) : tolerance_(tolerance) {}

  const EngineVector<LaExtent>& rows() const { return rows_; }

  // Walks upwards from the last row until one ends more than the tolerance above the new region,
  // and puts the region after it. A row within reach takes the region in instead. With a tolerance
  // of 10 and the rows 0 to 100 and 200 to 300, a region from 105 to 195 first makes the lower row
  // 105 to 300; Absorb then finds the upper one 5 away and leaves a single row from 0 to 300.
  void Insert(const LARgn& region) {
    const LaExtent added = {region.Top(), region.Bottom()};
    auto place = rows_.end();
    for (; place != rows_.begin(); --place) {
      LaExtent& before = *(place - 1);
      if (before.end + tolerance_ < added.start) break;
      if (before.start <= added.end + tolerance_) {
        before = {std::min(before.start, added.start), std::max(before.end, added.end)};
        Absorb(place - 1);
        return;
      }
    }
    rows_.insert(place, added);
  }

  // Gives text that stands alone a section of its own.
  void Split(const LATextRgn& text) {
    // The row that holds the text whole is cut: 100 to 500 with a text from 200 to 240 gives 100
    // to 199, 200 to 240 and 241 to 500. These parts touch and may be closer than the tolerance
    // that Insert relies on, so the Insert calls have to come before the first Split.
    const LaExtent own = {text.Top(), text.Bottom()};
    for (size_t i = 0; i < rows_.size(); ++i) {
      const LaExtent old = rows_[i];
      if (old.start == own.start && own.end <= old.end) {
        if (own.end == old.end) return;
        rows_[i] = own;
        rows_.insert(rows_.begin() + i + 1, {own.end + 1, old.end});
        return;
      }
      // The search goes on until a row begins above the text and holds it whole; without one the
      // rows stay as they are.
      if (old.start >= own.start || own.end > old.end) continue;
      // A single line that ends the last row stays in it and gets no section of its own.
      if (own.end == old.end && i + 1 == rows_.size() && text.weight == 1) return;
      rows_[i] = {old.start, own.start - 1};
      rows_.insert(rows_.begin() + i + 1, own);
      if (own.end < old.end) rows_.insert(rows_.begin() + i + 2, {own.end + 1, old.end});
      return;
    }
  }

 private:
  // Takes in what a section has grown together with.
  void Absorb(EngineVector<LaExtent>::iterator grown) {
    // One pass is enough: the rows were further apart than the tolerance before, so those that are
    // near now lie next to the grown one. `place` counts the kept rows above it, which keeps the
    // result sorted.
    LaExtent section = *grown;
    const auto index = grown - rows_.begin();
    EngineVector<LaExtent> rest;
    int64_t place = 0;
    for (int64_t i = 0; i < static_cast<int64_t>(rows_.size()); ++i) {
      if (i == index) {
        place = static_cast<int64_t>(rest.size());
        continue;
      }
      const LaExtent& other = rows_[i];
      const bool near = i < index ? other.end + tolerance_ >= section.start
                                  : section.end + tolerance_ >= other.start;
      if (near) {
        section = {std::min(section.start, other.start), std::max(section.end, other.end)};
      } else {
        rest.push_back(other);
      }
    }
    rest.insert(rest.begin() + place, section);
    rows_ = std::move(rest);
  }

  int32_t tolerance_;
  EngineVector<LaExtent> rows_;
};

// Whether nothing else stands beside a text.
bool StandsAlone(const LaPage& page, const LATextRgn& text) {
  constexpr int32_t kMargin = 2;
  // A single line needs at least 2 units of clear space above and below, while a longer text may
  // share up to 2 units of its rows with a neighbour.
  const int32_t margin = text.weight == 1 ? kMargin : -kMargin;
  const auto overlaps = [&](const LARgn& other) {
    return std::min(other.Bottom(), text.Bottom() + margin) >
           std::max(other.Top(), text.Top() - margin);
  };
  for (const LATextRgn& other : page.regions.texts) {
    if (&other != &text && overlaps(other)) return false;
  }
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged && overlaps(picture)) return false;
  }
  return true;
}

// Whether a text is as wide as two others that stand side by side: it parts the columns above it
// from those below.
bool SpansColumns(const LaPage& page, const LATextRgn& text) {
  LaTextList spanned;
  for (LATextRgn& other : page.regions.texts) {
    // Ends are inclusive, hence the 1. A region counts as a column when the text covers more than
    // half of its width.
    const int32_t shared =
        std::min(other.Right(), text.Right()) - std::max(other.Left(), text.Left()) + 1;
    if (&other != &text && other.IsBodyText() && other.wide && 2 * shared > other.Width()) {
      spanned.push_back(&other);
    }
  }
  for (const LATextRgn* a : spanned) {
    for (const LATextRgn* b : spanned) {
      // Both orders of a pair come up, so testing for `a` on the left is enough.
      if (a->Right() < b->Left() && a->Top() <= b->Bottom() && b->Top() <= a->Bottom()) return true;
    }
  }
  return false;
}

// How far apart the rows of one section may be: about a line.
int32_t FindTolerance(const LaPage& page) {
  EngineVector<float> line_heights, lines;
  for (const LATextRgn& text : page.regions.texts) {
    if (text.subtype != TextRegionSubtype::kPlain) continue;
    line_heights.push_back(LaRatio(text.Height(), text.weight));
    lines.push_back(static_cast<float>(text.weight));
  }
  // Regions weigh as much as they have lines, so a few large headings hardly shift the value. A
  // median line height of 24 gives 20, the fraction being dropped; a page without plain text gives
  // 0.
  return static_cast<int32_t>(LaWeightedMedian(line_heights, lines) * 0.85F);
}

EngineVector<LaExtent> FindSections(const LaPage& page, int32_t tolerance) {
  constexpr int32_t kLeastRuling = 64, kLeastLine = 75;
  Sections sections(tolerance);
  for (const LATextRgn& text : page.regions.texts) {
    if (TakesRows(text)) sections.Insert(text);
  }
  for (const LAPicRgn& picture : page.regions.pictures) {
    // A picture of at least 51 percent of the content height would pull the sections beside it
    // into one, so it adds no row.
    if (!picture.merged && !LaTallRegion(page, picture)) sections.Insert(picture);
  }
  const int32_t left = page.stats.TextLeft(), right = page.stats.text.all.across.end;
  const int32_t centre = (left + right) / 2;
  // Vertical rulings count in the middle of the text: with text from 0 to 999 the centre is 499
  // and `half` is 330, so a ruling has to lie between 169 and 829. The rows along it then form one
  // section.
  const int32_t half = (right - left + 1) * 33 / 100;
  for (const LAVRulingRgn& ruling : page.regions.v_rulings) {
    if (ruling.link_a == 0 && ruling.Height() >= kLeastRuling && ruling.Left() >= centre - half &&
        ruling.Right() <= centre + half) {
      sections.Insert(ruling);
    }
  }
  // Nothing took rows, for instance because all text is at the right edge: flow text and captions
  // then count wherever they stand.
  if (sections.rows().empty()) {
    for (const LATextRgn& text : page.regions.texts) {
      if (IsFlowOrCaption(text)) sections.Insert(text);
    }
  }
  for (const LATextRgn& text : page.regions.texts) {
    // A text of several lines has to span columns as well, else a lone paragraph would be cut out
    // of the section it belongs to.
    if (TakesRows(text) && text.Right() - text.Left() >= kLeastLine && StandsAlone(page, text) &&
        (text.weight == 1 || SpansColumns(page, text))) {
      sections.Split(text);
    }
  }
  return sections.rows();
}

// Joins neighbouring groups as long as the columns of one go on in the next.
class GroupJoin {
 public:
  GroupJoin(LaPage& page, int32_t tolerance)
      : page_(page),
        tolerance_(tolerance),
        texts_(LaFindTextBelow(page, false)),
        ends_(std::max(page.group_count, 0)) {
    // Linking comes first, since Count reads `text.place`.
    LaLinkNeighbours(texts_);
    for (const LATextRgn& text : page.regions.texts) {
      // A group below 0 stands for no section and would index before the start of `ends_`.
      if (!text.IsBodyText() || text.group < 0) continue;
      if (text.wide) Count(text);
      ends_[text.group].has_table |= text.subtype == TextRegionSubtype::kTable;
    }
  }

  void Run() {
    for (int32_t group = 0; group + 1 < page_.group_count;) {
      if (GoesOn(group)) {
        // The index stays after a join, so the grown group is compared with the one that now
        // follows it.
        Join(group);
      } else {
        ++group;
      }
    }
    // A page with nothing but pictures ends up here with one group that holds no text, and then
    // counts as having none.
    if (page_.group_count == 1 && ends_[0].below == 0 && ends_[0].above == 0 && !HasBodyText()) {
      page_.group_count = 0;
    }
  }

 private:
  // The wide regions of a group with none above, and with none below them.
  struct Ends {
    int32_t above = 0;
    int32_t below = 0;
    bool has_table = false;
  };

  void Count(const LATextRgn& text) {
    if (!HasWideAbove(text)) ++ends_[text.group].above;
    if (!HasWideBelow(text)) ++ends_[text.group].below;
  }

  bool GoesOn(int32_t group) {
    const Ends& upper = ends_[group];
    const Ends& lower = ends_[group + 1];
    const int32_t a = upper.below, b = lower.above;
    // Without a wide region on one side there are no columns to compare, so the groups join.
    if (a == 0 || b == 0) return true;
    // A group with a table and a single column at the border stays apart from its neighbour, say a
    // table above two columns.
    if ((a != b || a == 1) && ((upper.has_table && a == 1) || (lower.has_table && b == 1))) {
      return false;
    }
    // Across a ruling, only one column over one goes on; two over two stay apart without
    // LaParallelGroups being asked.
    if (RulingBetween(group)) return a == 1 && b == 1;
    if (b >= 2) return LaParallelGroups(page_, group);
    // Here `b` is 1. One over one joins, two over one joins when a single region of the upper
    // group stands over the lower text, and three over one stays apart.
    return a == 1 || (a == 2 && SingleAlongside(group));
  }

  void Join(int32_t group) {
    // The lower group takes the number of the upper one, and body text after it moves up by one.
    // `ends_` loses the matching entry below, so that its index stays the group number.
    for (LATextRgn& text : page_.regions.texts) {
      if (text.IsBodyText() && text.group > group) --text.group;
    }
    LaLinkNeighbours(texts_);
    // The joined group counts as one with a table only if both parts did. This has to be worked
    // out before the erase.
    ends_[group].has_table &= ends_[group + 1].has_table;
    ends_.erase(ends_.begin() + group + 1);
    --page_.group_count;
    // The counts start again from 0 and are taken from the links renewed above.
    ends_[group].above = ends_[group].below = 0;
    for (const LATextRgn& text : page_.regions.texts) {
      if (text.IsBodyText() && text.wide && text.group == group) Count(text);
    }
  }

  bool RulingBetween(int32_t group) const {
    int32_t bottom = 0, top = kLaFar, left = kLaFar, right = 0;
    for (const LATextRgn& text : page_.regions.texts) {
      if (!text.IsBodyText() || (text.group != group && text.group != group + 1)) continue;
      if (text.group == group) {
        bottom = std::max(bottom, text.Bottom());
      } else {
        top = std::min(top, text.Top());
      }
      left = std::min(left, text.Left());
      right = std::max(right, text.Right());
    }
    for (const LAHRulingRgn& ruling : page_.regions.h_rulings) {
      // The ruling may lie up to the tolerance inside either group. `top` is still kLaFar when the
      // lower group has no body text, so the sum is taken in 64 bits to keep it from overflowing.
      if (!ruling.IsLinked() && bottom - tolerance_ <= ruling.Bottom() &&
          ruling.Bottom() <= int64_t{top} + tolerance_ && ruling.Left() >= left &&
          ruling.Right() <= right) {
        return true;
      }
    }
    return false;
  }

  // Whether a single region of the group stands above the text of the next one.
  bool SingleAlongside(int32_t group) const {
    // First comes the span of the texts that begin the next group, then the number of texts at the
    // end of this one that share columns with it. Narrow texts count too, unlike in Ends. If the
    // next group is empty, the span stays reversed, nothing matches and the result is false.
    int32_t left = kLaFar, right = 0;
    for (const LATextRgn& text : page_.regions.texts) {
      if (text.group != group + 1 || text.IsSuppressed() || HasWideAbove(text)) continue;
      left = std::min(left, text.Left());
      right = std::max(right, text.Right());
    }
    int32_t above = 0;
    for (const LATextRgn& text : page_.regions.texts) {
      if (text.group == group && !text.IsSuppressed() && !HasWideBelow(text) &&
          std::min(right, text.Right()) > std::max(left, text.Left())) {
        ++above;
      }
    }
    return above == 1;
  }

  bool HasBodyText() const {
    for (const LATextRgn& text : page_.regions.texts) {
      if (text.IsBodyText()) return true;
    }
    return false;
  }

  LaPage& page_;
  int32_t tolerance_;
  EngineVector<LaTextBelow> texts_;
  EngineVector<Ends> ends_;
};

}  // namespace

// Both spans need the same length. Of two values the one with the greater weight wins, the second
// on a tie. Longer lists are sorted and their weights added up until half the total is reached:
// 10, 20 and 30 with the weights 1, 1 and 5 have a half of 3.5 and the sums 1, 2 and 7, which
// gives 30.
float LaWeightedMedian(std::span<const float> values, std::span<const float> weights) {
  if (values.empty()) return 0;
  if (values.size() == 1) return values[0];
  if (values.size() == 2) return weights[1] >= weights[0] ? values[1] : values[0];
  EngineVector<float> sorted(values.begin(), values.end());
  EngineVector<float> sorted_weights(weights.begin(), weights.end());
  LaSortPairs(sorted, sorted_weights);
  const float half = 0.5F * std::accumulate(sorted_weights.begin(), sorted_weights.end(), 0.0F);
  float sum = 0;
  for (size_t i = 0; i < sorted.size(); ++i) {
    sum += sorted_weights[i];
    if (sum >= half) return sorted[i];
  }
  return sorted.back();
}

// Sorts both arrays in place by key, with the values moving along. Equal keys keep their order.
// `values` must be at least as long as `keys`.
void LaSortPairs(std::span<float> keys, std::span<float> values) {
  EngineVector<std::pair<float, float>> pairs;
  pairs.reserve(keys.size());
  for (size_t i = 0; i < keys.size(); ++i) pairs.emplace_back(keys[i], values[i]);
  std::stable_sort(pairs.begin(), pairs.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  for (size_t i = 0; i < keys.size(); ++i) std::tie(keys[i], values[i]) = pairs[i];
}

void LaGroupTextRegions(LaPage& page) {
  const int32_t tolerance = FindTolerance(page);
  const EngineVector<LaExtent> sections = FindSections(page, tolerance);
  page.group_count = static_cast<int32_t>(sections.size());
  for (LATextRgn& text : page.regions.texts) {
    if (!text.IsGroupable() && text.subtype != TextRegionSubtype::kCaption) continue;
    // The bottom of a text decides: with sections that end at 199, 240 and 500, a bottom of 230
    // gives group 1. Text below the last section falls into that one. Without sections the result
    // is -1, which GroupJoin skips.
    const auto section =
        std::find_if(sections.begin(), sections.end(),
                     [&text](const LaExtent& rows) { return text.Bottom() <= rows.end; });
    text.group = std::min(static_cast<int32_t>(section - sections.begin()), page.group_count - 1);
  }
  GroupJoin(page, tolerance).Run();
}

}  // namespace dorvane
