// Cleans the strips of the candidate that was chosen for a group.
#include <algorithm>
#include <cmath>

#include "engine/layout/layout_passes.h"
#include "engine/layout/small_regions.h"
#include "engine/layout/strip_sets.h"

namespace dorvane {
namespace {

// The median of a measure over the larger regions of all strips, by lines; -1 without any.
template <typename Measure>
float WeightedMedian(const LaStripSet& set, Measure measure) {
  EngineVector<float> values, lines;
  for (const auto& strip : set.strips) {
    for (const LATextRgn* region : strip->regions) {
      // A single line has no distance to a next one to measure, so such regions are left out. A
      // set with nothing but single lines gives -1.
      if (region->weight < 2) continue;
      values.push_back(static_cast<float>(measure(*region)));
      lines.push_back(static_cast<float>(region->weight));
    }
  }
  return values.empty() ? -1 : LaWeightedMedian(values, lines);
}

// What the text of a group is like.
struct GroupText {
  // With a group pitch of 40, a region of 44 differs by 0.1. The pitch must be above 0, which
  // LaStripSetFinish checks before it starts a cleaner.
  float PitchDifference(const LATextRgn& region) const {
    return std::abs(LaRegionLinePitch(region) - pitch) / pitch;
  }

  float pitch;
  int32_t group;
  int32_t height;  // of all strips
  int32_t least_lines;
};

// Members that don't belong are only listed in `aside_` at first; the strip keeps them until the
// end of Run. That lets the tests see the strip together with what is listed, and a rescue only
// takes a region off the list.
class StripCleaner {
 public:
  StripCleaner(LaPage& page, LaStripSet& set, LaTextBlock& strip, const GroupText& text)
      : page_(page), set_(set), strip_(strip), text_(text), least_lines_(text.least_lines) {}

  void Run() {
    for (LATextRgn* region : strip_.regions) LaNeighboursOf(page_, *region);
    const int32_t strip_width = strip_.Width();
    const bool stands_alone = strip_.regions.size() == 1;
    for (LATextRgn* region : LaTextList(strip_.regions)) {
      if (!Belongs(*region, strip_width)) aside_.push_back(region);
    }
    Rescue([this](LATextRgn& region) { return JoinsText(region); });
    // Comes after the plain text is settled, as the attach test reads `aside_`. A list put aside
    // here can still come back through the two rescues below.
    if (set_.strips.size() > 1) SetListsAside(stands_alone);
    Rescue([this](LATextRgn& region) {
      return JoinsList(region, LaSubtype1JoinsSubtype8(SetAside(), region));
    });
    Rescue([this](LATextRgn& region) {
      return JoinsList(region, LaSmallRegionBetweenNeighbours(SetAside(), region));
    });
    for (LATextRgn* region : aside_) {
      region->SetApart(LaReason::kOddColumn);
      strip_.Remove(*region);
      set_.leftover.Add(*region);
    }
  }

 private:
  LaSetAside SetAside() const { return {page_, strip_, aside_}; }

  // Whether a region goes with the text of its strip, by size and pitch.
  bool Belongs(LATextRgn& region, int32_t strip_width) {
    if (region.group >= 0 && region.group != text_.group) return false;
    if (region.subtype != TextRegionSubtype::kPlain &&
        region.subtype != TextRegionSubtype::kSetApart) {
      return true;
    }
    if (region.zone_mark) return false;
    // Fewer than four lines also need a fifth of the strip's width: in a strip 1000 wide, a region
    // of 3 lines fails at 190 and passes at 200.
    if (region.weight < least_lines_ || (region.weight < 4 && region.Width() * 5 < strip_width)) {
      return false;
    }
    const float difference = text_.PitchDifference(region);
    // Between 0.1 and 0.2 only plain text of 11 lines or more stays. A region that was set apart
    // before gets no such allowance.
    if (difference > 0.1F) {
      return region.subtype == TextRegionSubtype::kPlain && region.weight >= 11 &&
             difference < 0.2F;
    }
    region.SetSubtype(TextRegionSubtype::kPlain);
    return true;
  }

  // Takes regions back until none is left that belongs: each may bring its neighbours with it.
  template <typename Test>
  void Rescue(Test belongs) {
    for (bool rescued = true; rescued;) {
      rescued = false;
      // Walks a copy, because `aside_` shrinks inside the loop. A further round needs a rescue in
      // the last one, so the rounds come to an end.
      for (LATextRgn* region : LaTextList(aside_)) {
        if (!belongs(*region)) continue;
        std::erase(aside_, region);
        rescued = true;
      }
    }
  }

  bool JoinsText(LATextRgn& region) {
    if (LaSmallRegionJoinsStack(SetAside(), region, least_lines_)) {
      region.SetSubtype(TextRegionSubtype::kPlain);
    } else if (region.weight < 6 || text_.PitchDifference(region) >= 0.2F ||
               !LaRegionAlignsWithBlock(SetAside(), region)) {
      return false;
    }
    // Lowers the bar for the rest of this strip: once a single line has joined, later stack tests
    // run with 1.
    least_lines_ = std::min(least_lines_, region.weight);
    return true;
  }

  static bool JoinsList(LATextRgn& region, bool joins) {
    if (joins) region.SetSubtype(TextRegionSubtype::kList);
    return joins;
  }

  void SetListsAside(bool stands_alone) {
    for (LATextRgn* region : strip_.regions) {
      // A lone region taller than 80% of the height of all strips stays: with a height of 1000,
      // that is from 801 on.
      const bool fills_strip =
          stands_alone && (region->Bottom() - region->Top()) * 10 > text_.height * 8;
      if (region->group == text_.group && region->subtype == TextRegionSubtype::kList &&
          !fills_strip && !SetAside().Has(region) &&
          LaSubtype8RegionAttaches(SetAside(), *region, set_.leftover)) {
        aside_.push_back(region);
      }
    }
  }

  LaPage& page_;
  LaStripSet& set_;
  LaTextBlock& strip_;
  const GroupText& text_;
  int32_t least_lines_;
  LaTextList aside_;
};

void MergeContinuations(LaPage& page, LaStripSet& set) {
  int32_t merged = 0;
  for (auto& strip : set.strips) merged += LaTextBlockMergeContinuations(page, *strip);
  if (merged == 0) return;
  // Merging changes what lies next to what, so the neighbours kept in the regions are dropped for
  // the whole page.
  for (LATextRgn& region : page.regions.texts) region.neighbours.reset();
}

int32_t HeightOf(const LaStripSet& set) {
  // Without any filled strip the result is negative. No pitch is found then either, so the
  // cleaner, which reads the height, isn't run.
  int32_t top = kLaFar, bottom = 0;
  for (const auto& strip : set.strips) {
    if (strip->regions.empty()) continue;
    top = std::min(top, strip->top);
    bottom = std::max(bottom, strip->bottom);
  }
  return bottom - top;
}

// The member of a strip that the other strip covers best, and by how many lines for each of its
// own.
struct Match {
  LATextRgn* region = nullptr;
  float share = 0;
};

Match BestMatch(const LaTextBlock& strip, const LaTextBlock& other) {
  const auto least =
      static_cast<int32_t>(static_cast<float>(std::min(strip.Width(), other.Width())) * 0.05F);
  Match best;
  for (LATextRgn* region : strip.regions) {
    // A short region across much text scores high: 2 lines that overlap members of 10 and 4 lines
    // give 14 / 2 = 7. Overlaps up to 5% of the narrower strip are ignored.
    int32_t lines = 0;
    for (const LATextRgn* member : other.regions) {
      if (LaSpanOverlap(*region, *member) > least) lines += member->weight;
    }
    const float share = LaRatio(lines, region->weight);
    if (share > best.share) best = {region, share};
  }
  return best;
}

bool Overlap(const LaTextBlock& a, const LaTextBlock& b) {
  const int32_t width = std::max(a.Width(), b.Width());
  return width != 0 && LaShared(a.left, a.right, b.left, b.right) * 10 > width;
}

void Separate(LaTextBlock& a, LaTextBlock& b, LaTextBlock& leftover) {
  constexpr int32_t kManyLines = 10;
  // These hold what is taken out until the outcome is clear. It goes to `leftover`, unless a
  // region of more than 10 lines is next to go: then everything returns to its strip and the two
  // still overlap.
  LaTextBlock from_a, from_b;
  while (Overlap(a, b)) {
    const Match in_a = BestMatch(a, b), in_b = BestMatch(b, a);
    if (in_a.region == nullptr || in_b.region == nullptr) break;
    // On equal shares the region with more lines goes, and that of `b` when these are equal, too.
    const bool takes_a = in_a.share > in_b.share ||
                         (in_a.share == in_b.share && in_a.region->weight > in_b.region->weight);
    LATextRgn& region = *(takes_a ? in_a : in_b).region;
    if (region.weight > kManyLines) {  // they can't be parted
      from_a.MoveAllTo(a);
      from_b.MoveAllTo(b);
      return;
    }
    (takes_a ? a : b).Remove(region);
    (takes_a ? from_a : from_b).Add(region);
  }
  from_a.MoveAllTo(leftover);
  from_b.MoveAllTo(leftover);
}

}  // namespace

void LaStripSetResolveOverlaps(LaStripSet& set) {
  // Only strips next to each other in the set are compared. Each pair sees what the pair before
  // left of the strip they share.
  for (size_t i = 1; i < set.strips.size(); ++i) {
    Separate(*set.strips[i - 1], *set.strips[i], set.leftover);
  }
}

void LaStripSetJoinLeftover(const LaPage& page, LaStripSet& set) {
  constexpr LaSimilarity kRow = {.height = 0.9F, .lines = 0.9F, .width = 0.2F};
  LaTextBlock rows;
  for (auto& strip : set.strips) {
    if (strip->child == nullptr) continue;
    for (LATextRgn* region : strip->child->regions) {
      strip->Remove(*region);
      rows.Add(*region);
    }
    strip->child.reset();
  }
  // By index, since `rows` grows while it is walked. A neighbour that was added has its own
  // neighbours looked at in turn, so a row can be followed across several strips.
  for (size_t i = 0; i < rows.regions.size(); ++i) {
    LATextRgn& region = *rows.regions[i];
    const LATextRgn::Neighbours near = LaNeighboursOf(page, region);
    for (LARgn* neighbour : {near.left, near.right}) {
      LATextRgn* text = LaAsText(neighbour);
      if (text != nullptr && LaSimilarPair(*text, region, kRow)) rows.Add(*text);
    }
  }
  for (auto& strip : set.strips) {
    for (const LATextRgn* region : rows.regions) strip->Remove(*region);
  }
  rows.MoveAllTo(set.leftover);
}

void LaStripSetFinish(LaPage& page, LaStripSet& set, int32_t least_lines) {
  MergeContinuations(page, set);
  // Measured after the merge, so that the medians are those of the merged regions. The least
  // number of lines is capped at 2, whatever the caller passes.
  const GroupText text = {.pitch = WeightedMedian(set, LaRegionLinePitch),
                          .group = static_cast<int32_t>(WeightedMedian(
                              set, [](const LATextRgn& region) { return region.group; })),
                          .height = HeightOf(set),
                          .least_lines = std::min(least_lines, 2)};
  const bool has_pitch = text.pitch > 0;
  if (has_pitch) {
    for (auto& strip : set.strips) StripCleaner(page, set, *strip, text).Run();
  }
  LaStripSetResolveOverlaps(set);
  // Comes last, since both the cleaners and the overlap step add to `leftover`. Without a pitch
  // the group isn't compared.
  for (LATextRgn* region : set.leftover.regions) {
    const bool is_text =
        region->subtype == TextRegionSubtype::kPlain || region->subtype == TextRegionSubtype::kList;
    if (is_text && (!has_pitch || region->group == text.group)) {
      region->SetApart(LaReason::kInset);
    }
  }
}

}  // namespace dorvane
