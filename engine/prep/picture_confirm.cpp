/*
 * Finds the pictures of a page and takes them out of its ink and rule masks. Wide runs of white
 * explain away what they can, and ink connected to the remainder becomes a candidate. Other ink
 * closes up into text blocks, lines of large type leave the candidates, and the rest is grouped
 * into seeds whose components PictureTest judges one by one. Accepted shapes make up picture_mask,
 * which then joins the solid mask. FindCandidates has to answer true before FindPictures may run,
 * since it fills the masks that the search works on.
 */
#include "engine/prep/picture_confirm.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/picture_candidates.h"
#include "engine/prep/picture_verdict.h"
#include "engine/prep/text_chains.h"
#include "engine/runtime/prep_abort.h"
#include "engine/runtime/settings.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

using enum ReconstructMode;

// Long gaps between columns and between lines.
Bitmap WhiteGapMask(const Bitmap& level1) {
  constexpr int kTall = 30, kWide = 25;
  Bitmap gaps = MaskGaps(level1, GapDirection::kVertical, kTall, RasterOpCode::kAnd);
  MaskAdd(gaps, MaskGaps(level1, GapDirection::kHorizontal, kWide, RasterOpCode::kAnd));
  return gaps;
}

// Its masks are of level 2, where a pixel spans two of params_.resolution's in each direction: x /
// 2 columns are an inch, x / 8 a quarter of one.
class PictureSearch {
 public:
  PictureSearch(const Bitmap& page, const PrepMaskParams& params, PrepBitmaps& bitmaps)
      : page_(page), params_(params), bitmaps_(bitmaps) {}

  // True when there is anything that may be a picture.
  bool FindCandidates(const WideRuns& wide) {
    const Bitmap ink = MaskReduced(bitmaps_.page_level1);
    Bitmap unexplained = BitmapClone(ink);
    MaskRemove(unexplained, wide.explained);
    Bitmap all = BitmapClone(bitmaps_.page_level1);
    MaskAdd(all, bitmaps_.rule_mask_level1);
    // A component of ink and rules at level 1 is taken whole as soon as unexplained ink touches
    // it.
    candidates_ = MaskReduced(MaskReached(MaskExpanded(unexplained), all, kEightConnected));
    if (BitmapIsEmpty(candidates_)) return false;
    const int x_shift = params_.resolution.shifts.x + 1;
    // Half an inch in columns of level 2: at 300 dpi and a shift of 2 that's 150 >> 2 = 37.
    bands_ = MaskAfter(MorphCloseLine, MaskReached(wide.bands, ink, kEightConnected),
                       CurrentPage().x_resolution / 2 >> x_shift);
    gaps_ = WhiteGapMask(all);
    other_ink_ = BitmapClone(ink);
    MaskRemove(other_ink_, candidates_);
    return true;
  }

  int FindPictures() {
    FindTextBlocks();
    RemoveBandsOfText();
    PrepCheckAbort();
    if (BitmapIsEmpty(candidates_)) return 0;
    const CcrResult components = CcrExtract(PictureSeedImage(), {.with_shapes = true});

    Bitmap rules = BitmapClone(bitmaps_.v_rule_mask);
    MaskAdd(rules, bitmaps_.h_rule_mask);
    // The seeds were made with the rules still among the candidates, but the test has to weigh
    // candidates without them. It refers to these masks, so they must stay alive until the last
    // verdict.
    MaskRemove(candidates_, rules);
    Bitmap ink = MaskReduced(bitmaps_.page_level1);
    MaskAdd(ink, bitmaps_.solid_mask);
    MaskAdd(ink, rules);
    const PictureTest test(params_, {page_, candidates_, text_blocks_, rules, ink});
    bitmaps_.picture_mask = BitmapCloneBlank(candidates_);
    int count = 0;
    const auto judge = [&](const CcrObject& component) {
      PrepCheckAbort();
      const PictureVerdict verdict = test.Judge(component);
      if (verdict == PictureVerdict::kPicture) {
        RunShapeDraw(component.shape, bitmaps_.picture_mask);
        ++count;
      }
      return verdict;
    };
    for (const CcrObject& component : components) {
      if (judge(component) != PictureVerdict::kSplit) continue;
      Bitmap alone = BitmapCloneBlank(candidates_);
      RunShapeDraw(component.shape, alone);
      // Opening cuts thin bridges between text and picture. Each part gets just one more verdict:
      // a part that answers kSplit again is dropped.
      MorphOpen(alone, alone, kStrelBox6x6);
      for (const CcrObject& part : CcrExtract(alone, {.with_shapes = true})) judge(part);
    }
    return count;
  }

 private:
  // Ink that closes up into wide and high blocks, but not across gaps.
  void FindTextBlocks() {
    const int x = params_.resolution.x, y = params_.resolution.y;
    Bitmap blocks = MaskAfter(MorphCloseLine, other_ink_, x / 8);
    // Gaps are cut before the lines close up vertically, or columns that the first closing joined
    // would stay one block.
    MaskRemove(blocks, gaps_);
    MorphCloseVLine(blocks, blocks, y / 8);
    // Only blocks an inch wide and a quarter of an inch high give cores, but a core brings back
    // its whole block, ragged edges included.
    const Bitmap wide = MaskAfter(MorphOpenLine, blocks, x / 2);
    const Bitmap cores = MaskAfter(MorphOpenVLine, wide, y / 8);
    text_blocks_ = MaskAfter(MorphCloseLine, MaskReached(cores, blocks, kEightConnected), x / 2);
    if (bitmaps_.inverse_block_mask) MaskAdd(text_blocks_, bitmaps_.inverse_block_mask);
    // What remains is the loose ink that PictureSeedImage may add to a picture.
    MaskRemove(other_ink_, text_blocks_);
  }

  // Large type between wide margins.
  void RemoveBandsOfText() {
    const Bitmap bands = MaskReached(candidates_, bands_, kEightConnected);
    Bitmap text = BitmapClone(bands);
    for (const CcrObject& band : CcrExtract(bands, {.with_shapes = true})) {
      if (IsLineOfText(band.box)) continue;
      Bitmap other = BitmapCloneBlank(bands);
      RunShapeDraw(band.shape, other);
      MaskRemove(text, other);
    }
    MaskRemove(candidates_, text);
    MaskAdd(text_blocks_, text);
  }

  bool IsLineOfText(const Rect& band) const {
    const int x = params_.resolution.x, y = params_.resolution.y;
    // More than half an inch high, less than 1.5 times the largest letter, and wider than high.
    // With y = 150 and a largest character of 72, bands of 38 to 111 rows pass.
    if (band.Height() >= SettingGet(Setting::kLargestCharacter) * y / 96 ||
        band.Width() * y <= band.Height() * x || band.Height() <= y / 4) {
      return false;
    }
    const PageRecord& page = CurrentPage();
    const int x_shift = params_.resolution.shifts.x + 1, y_shift = params_.resolution.shifts.y + 1;
    // Right and bottom are inclusive, so they move to the last page pixel of their block: with a
    // shift of 2, columns 10 to 19 become 40 to 79.
    const Rect box = {band.left << x_shift, band.top << y_shift, ((band.right + 1) << x_shift) - 1,
                      ((band.bottom + 1) << y_shift) - 1};
    SmallComponents small;
    const CcrResult components =
        ExtractLargeComponents({page_, box}, page.x_resolution / 30, page.y_resolution / 10, small);
    constexpr size_t kTooMany = 1000;
    if (components.empty() || components.size() >= kTooMany) return false;
    const std::optional<BoxGroups> groups = ChainLineFit(components, page);
    // Without an answer from the line fit the band counts as text, and so it does below when
    // fitted and other ink are equal.
    if (!groups) return true;
    const auto ink_of = [&components](const BoxIds& ids) {
      int64_t ink = 0;
      for (const int32_t id : ids) ink += components[static_cast<size_t>(id)].pixel_count;
      return ink;
    };
    return ink_of(groups->rest) <= ink_of(groups->fitted);
  }

  // Candidates that lie close together are one, and take in the loose ink around them.
  Bitmap PictureSeedImage() const {
    const int x = params_.resolution.x, y = params_.resolution.y;
    Bitmap seeds = MaskExpanded(MaskClosedByBox(MaskReduced(candidates_), x / 4, y / 4));
    // Closing may have run over text and white gaps, so both are cut out again before components
    // are taken.
    MaskRemove(seeds, text_blocks_);
    MaskRemove(seeds, gaps_);
    Bitmap loose = MaskAfter(MorphCloseLine, other_ink_, x / 8);
    MaskRemove(loose, gaps_);
    MaskAdd(seeds, MaskReached(seeds, loose, kEightConnected));
    return seeds;
  }

  const Bitmap& page_;
  const PrepMaskParams& params_;
  PrepBitmaps& bitmaps_;

  Bitmap candidates_, bands_, gaps_;
  Bitmap other_ink_, text_blocks_;
};

}  // namespace

// When no picture is found, the solid mask, the page, the rule masks and the flags in `rules` stay
// as they were.
PicturesFound PictureConfirm(const Bitmap& page, const PrepMaskParams& params, RulesFound& rules,
                             PrepBitmaps& bitmaps) {
  const WideRuns wide = FindWideRuns(page, params, bitmaps, WideBands::kFind);
  PicturesFound found = {.candidates = MaskInverse(wide.explained)};
  PictureSearch search(page, params, bitmaps);
  if (!search.FindCandidates(wide)) return found;
  found.count = search.FindPictures();
  if (found.count == 0) return found;

  MaskAdd(bitmaps.solid_mask, bitmaps.picture_mask);
  const Bitmap solid_level1 = MaskExpanded(bitmaps.solid_mask);
  MaskRemove(bitmaps.page_level1, solid_level1);
  MaskRemove(bitmaps.rule_mask_level1, solid_level1);
  MaskRemove(bitmaps.v_rule_mask, bitmaps.solid_mask);
  MaskRemove(bitmaps.h_rule_mask, bitmaps.solid_mask);
  // A flag can only be lost here, when the pictures took the last rule of its direction.
  rules.horizontal = rules.horizontal && !BitmapIsEmpty(bitmaps.h_rule_mask);
  rules.vertical = rules.vertical && !BitmapIsEmpty(bitmaps.v_rule_mask);
  return found;
}

}  // namespace dorvane
