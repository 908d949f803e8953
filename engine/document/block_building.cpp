// A block starts with one line and grows downwards. Whenever its lines stop fitting its columns,
// the columns are made again for all of them; the candidate whose lines fit best wins.
#include "engine/document/block_building.h"

#include <algorithm>
#include <cstdlib>

#include "engine/document/block_columns.h"
#include "engine/document/column_measures.h"
#include "engine/document/line_blocks.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

// The score starts from this value. Line bonuses can lift it higher, so it is not an upper limit.
constexpr int32_t kPerfectFit = 200;
constexpr int32_t kGoodFit = 100;  // a block needs more
// Growing stops when the current candidate falls this far behind the best one, and so does the
// search for a later start.
constexpr int32_t kClearlyLess = 15;

// A block on trial together with its score. BlockFitScore reads compared_to without a check, so it
// must be set before the first scoring.
struct Candidate {
  LineBlock block;
  DocLine* compared_to =
      nullptr;  // its fit counts the lines up to this one, within the block or not
  int32_t fit = 0;
};

bool HasTextIn(const LineBlock& block, const DocLine& line, size_t column) {
  return !LineColumnSpan(block.columns[column], line).IsEmpty();
}
bool HasTextBehindFirst(const LineBlock& block, const DocLine& line) {
  for (size_t i = 1; i < block.columns.size(); ++i) {
    if (HasTextIn(block, line, i)) return true;
  }
  return false;
}

// ---- How well lines fit the columns ----

class BlockFit {
 public:
  // Keeps a reference to the block, which must outlive this object and stay unchanged while lines
  // are added.
  BlockFit(const LineBlock& block, bool is_final) : block_(block), is_final_(is_final) {}

  void Add(const DocLine& line);
  int32_t Score() const;

 private:
  // Of the gaps and margins, how much is where it should not be.
  void Measure(int32_t size, int32_t misfit) {
    all_ += size;
    misfit_ += misfit;
  }
  void AddEdges(const DocLine& line);
  void AddNumbers(const DocLine& line, bool is_inside);
  void AddTab(const WhiteMarkup& tab, bool is_inside);
  int32_t WellPlaced(const WhiteMarkup& tab) const;

  const LineBlock& block_;
  const bool is_final_;
  bool has_first_text_ = false;
  int32_t line_bonus_ = 0;
  int64_t misfit_ = 0, all_ = 0;
  int placed_tabs_ = 0;
};

// Lines behind the block's last line are measured as well, up to compared_to. They earn no bonus
// and their tabs count wholly as misfit, so a short block pays for the tabs it leaves out and can
// be compared with a longer one.
void BlockFit::Add(const DocLine& line) {
  constexpr int32_t kLineBonus = 15;
  const EngineVector<BlockColumn>& columns = block_.columns;
  const bool is_inside = line.number <= block_.last_line->number;
  const bool is_wide = 4 * line.Across() > block_.Across();
  // A centred line earns a bonus only if it has a tab and takes up more than a quarter of the
  // block's width; otherwise it may well be a heading.
  if (is_inside && (!CenteredLine(line) || (line.first_tab != nullptr && is_wide))) {
    // The first line with text in the first column gets no bonus. Three such lines therefore give
    // 30, not 45.
    if (!has_first_text_ && HasTextIn(block_, line, 0))
      has_first_text_ = true;
    else
      line_bonus_ += kLineBonus;
  }
  AddEdges(line);
  AddNumbers(line, is_inside);
  // In the final scoring, right-aligned or decimal text takes a bonus back when the white before
  // it belongs to no column of the block.
  for (size_t i = 0; is_final_ && is_inside && i < columns.size(); ++i) {
    if (columns[i].kind != TabKind::kRight && columns[i].kind != TabKind::kDecimal) continue;
    const ColumnSpan span = LineColumnSpan(columns[i], line);
    if (!span.IsEmpty() && BlockColumnAtWhite(span.white_before, line, block_) < 0) {
      line_bonus_ -= kLineBonus;
    }
  }
  for (const WhiteMarkup* tab = line.first_tab; tab != nullptr; tab = tab->next_tab) {
    if ((tab->tab_flags & (kNullValueFollows | kNullValuePrecedes | kWideWhite)) != 0) {
      AddTab(*tab, is_inside);
    }
  }
}

void BlockFit::AddEdges(const DocLine& line) {
  const BlockColumn &first = block_.columns.front(), &last = block_.columns.back();
  // Text in a left-aligned first column should touch the block's left edge. An indent of 6 adds 6
  // to both sums, so it counts as all misfit; text at the edge adds nothing.
  if (first.kind == TabKind::kLeft) {
    const ColumnSpan span = LineColumnSpan(first, line);
    const int32_t indent = span.start - block_.left;
    if (!span.IsEmpty() && indent > 0) Measure(indent, indent);
  }
  if (last.kind == TabKind::kRight) {
    const ColumnSpan span = LineColumnSpan(last, line);
    const int32_t indent = block_.right - span.end;
    if (!span.IsEmpty() && indent > 0) Measure(indent, indent);
  }
}

void BlockFit::AddNumbers(const DocLine& line, bool is_inside) {
  constexpr int32_t kWordsPenalty = 15;
  constexpr int kMostWords = 2;
  for (const BlockColumn& column : block_.columns) {
    if (column.kind != TabKind::kDecimal) continue;
    const ColumnSpan span = LineColumnSpan(column, line);
    if (span.IsEmpty()) continue;
    const NumberField field = NumberFieldInfo(span, line);
    // Without a number or a point there is no alignment position to use, so the end of the text is
    // compared with that of the column.
    const int32_t x = field.is_number || field.has_point ? field.alignment_x : span.end;
    const int32_t distance = std::abs(x - column.alignment_x);
    Measure(distance, distance);
    // More than two runs of text that form no number are taken for words, which speak against a
    // decimal column.
    if (is_inside && !field.is_number && LineTextRunsIn(line, span.start, span.end) > kMostWords) {
      line_bonus_ -= kWordsPenalty;
    }
  }
}

// The part of the width that is not well placed becomes misfit. One tab inside the block with a
// placed part is enough for Score to give more than zero.
void BlockFit::AddTab(const WhiteMarkup& tab, bool is_inside) {
  const int32_t width = tab.end - tab.start;
  const int32_t placed = is_inside ? WellPlaced(tab) : 0;
  Measure(width, width - placed);
  if (placed > 0) ++placed_tabs_;
}

// A tab lies between columns, but text that is aligned to the right may begin anywhere in its
// column, and text aligned to the left end anywhere.
int32_t BlockFit::WellPlaced(const WhiteMarkup& tab) const {
  // Takes from the tab's width what reaches into its neighbours. For a tab from 40 to 100, a
  // right-aligned column from 10 to 50 and a left-aligned one from 90 to 150, 10 is lost on each
  // side and 40 of 60 remains.
  const EngineVector<BlockColumn>& columns = block_.columns;
  const auto stop = std::ranges::find_if(columns, [&](const BlockColumn& column) {
    return column.left > tab.end || column.right > tab.end;
  });
  int32_t width = tab.end - tab.start;
  if (stop != columns.end() && stop->right > tab.end) {
    // The column begins before the tab and ends behind it, so the white lies inside the column and
    // separates nothing.
    if (stop->left < tab.start) return 0;
    if (stop->kind == TabKind::kLeft) width -= std::max(tab.end - stop->left, 0);
  }
  for (auto column = stop; column != columns.begin();) {
    --column;
    // Columns that begin within the tab are passed over; the one that begins at or before its
    // start is the neighbour on the left.
    if (column->left > tab.start) continue;
    if (column->kind == TabKind::kRight) width -= std::max(column->right - tab.start, 0);
    break;
  }
  return width;
}

// Takes the average misfit of the columns and the misfit of the white in percent from the perfect
// fit. With a bonus of 15, columns at 6 and gaps at 20, the result is 200 + 15 - 6 - 20 = 189. The
// block must have columns, as their count is a divisor.
int32_t BlockFit::Score() const {
  constexpr int32_t kSmallMisfit = 3;
  if (placed_tabs_ == 0) return 0;
  const int32_t count = static_cast<int32_t>(block_.columns.size());
  // Starting with half the count rounds the average to the nearest number: misfits of 4, 5 and 8
  // give (1 + 17) / 3 = 6.
  int32_t columns = count / 2;
  for (const BlockColumn& column : block_.columns) columns += column.misfit;
  columns /= count;
  int32_t gaps =
      all_ == 0 ? 0 : static_cast<int32_t>((std::min(misfit_, all_) * 100 + all_ / 2) / all_);
  if (columns < kSmallMisfit) columns = 0;
  if (gaps < kSmallMisfit) gaps = 0;
  // Penalties can use up the bonus but not go below it, so they never pull the score under what
  // columns and gaps allow.
  return std::max(kPerfectFit + std::max(line_bonus_, 0) - columns - gaps, 0);
}

// The final scoring differs by one added check, which can only take bonuses away. The same
// candidate never scores higher with it than while growing.
enum class FitKind { kGrowing, kFinal };

int32_t BlockFitScore(const Candidate& candidate, FitKind kind) {
  // One column has no gap to judge, and a score of zero keeps such a block from being accepted.
  if (candidate.block.columns.size() < 2) return 0;
  BlockFit fit(candidate.block, kind == FitKind::kFinal);
  ForEachLine(candidate.block.first_line, candidate.compared_to->number,
              [&](const DocLine& line) { fit.Add(line); });
  return fit.Score();
}

// ---- Growing ----

// Every gap between the columns has white in the line.
bool LineFits(const LineBlock& block, const DocLine& line) {
  constexpr int32_t kLeastTolerance = 8;
  const int32_t least = QuarterCharsToTenthMm(kLeastTolerance, line.main_font);
  const WhiteMarkup* white = nullptr;  // null stands for the margin before the line
  DocSpan gap = {std::min(block.left, line.left), line.left};
  bool is_at_end = false;
  // Steps through the whites of the line and then once to the margin behind it. That margin is of
  // no use when the line reaches beyond the block's right edge, so the step fails there.
  const auto next_gap = [&] {
    if (is_at_end) return false;
    white = white == nullptr ? line.whites.first : white->next;
    is_at_end = white == nullptr;
    gap = is_at_end ? DocSpan{line.right, block.right} : DocSpan{white->start, white->end};
    return !is_at_end || line.right <= block.right;
  };
  for (size_t i = 1; i < block.columns.size(); ++i) {
    const int32_t start = block.columns[i - 1].right, end = block.columns[i].left;
    // The gap moves on only while it ends before the space between the columns. One wide white can
    // thus serve several spaces, as in a line that leaves columns empty.
    while (gap.end < start) {
      if (!next_gap()) return false;
    }
    const int32_t tolerance = std::max((end - start) / 10, least);
    // One edge in place is enough, because aligned text leaves the other one ragged. Between
    // columns at 300 and 400 with a tolerance of 10, white from 305 to 350 fits, though it ends 50
    // too early.
    if (std::abs(gap.start - start) > tolerance && std::abs(gap.end - end) > tolerance) {
      return false;
    }
  }
  return true;
}

// Text may begin here: the line isn't the second one of something that started above.
bool BlockStartOk(const LineBlock& block) {
  const DocLine& line = *block.first_line;
  const DocLine* below = DocLineNext(line);
  const DocLine* above = DocLinePrev(line);
  if (block.columns.empty() || below == nullptr) return false;
  if (above == nullptr) return true;
  // Positive when the line stands closer to the one above than to the one below. Baselines at 100,
  // 140 and 240 give 60, a hint that the line belongs to what is above it; equal distances give 0.
  const int32_t gap_grows = (below->baseline - line.baseline) - (line.baseline - above->baseline);
  if (gap_grows <= QuarterUnitsScale(2, DocFontOrDefault(line.main_font).line_height)) return true;
  for (size_t i = 1; i < block.columns.size(); ++i) {
    // Both lines have text in the same column behind the first, so they are rows of one table, and
    // the wider space below doesn't matter.
    if (HasTextIn(block, line, i) && HasTextIn(block, *above, i)) return true;
  }
  const int32_t indent = QuarterCharsToTenthMm(4, line.main_font);
  // What is left is decided by the indent: a line that begins well to the right of the one below,
  // or of first-column text above, is taken for a continuation.
  if (line.left > below->left + indent) return false;
  return !HasTextIn(block, *above, 0) || line.left <= above->left + indent;
}

class BlockBuilder {
 public:
  BlockBuilder(ChannelList& channels, LineBlockList& list) : channels_(channels), list_(list) {}

  void Build(DocLine& first, DocLine& last);

 private:
  bool BlockGrow(DocLine& start, DocLine& last, Candidate& best);
  void BlockExtend(DocLine& line, Candidate& grown, Candidate& best);
  bool FindBest(DocLine* start, DocLine& last, Candidate& best);
  void BuildUpTo(DocLine& first, const DocLine& end);

  ChannelList& channels_;
  LineBlockList& list_;
  // Counts the nested calls of Build, which stops at a fixed depth.
  int depth_ = 0;
};

// Extends the grown block down to the line and compares it with the best so far. Several lines may
// be added at once, so the edges are widened over all lines from the old last one on, and the
// columns are made after that, since BlockColumns is given the block as it then stands.
void BlockBuilder::BlockExtend(DocLine& line, Candidate& grown, Candidate& best) {
  LineBlock& block = grown.block;
  const DocLine& old_last = *block.last_line;
  if (line.number > grown.compared_to->number) grown.compared_to = &line;
  block.last_line = &line;
  block.left = std::min(block.left, BlockTextLeft(old_last, line.number));
  block.right = std::max(block.right, BlockTextRight(old_last, line.number));
  BlockColumns(channels_, block);
  grown.fit = BlockFitScore(grown, FitKind::kGrowing);
  // Here the best candidate keeps its old fit and its old range of comparison.
  if (grown.fit < best.fit) return;

  // The best so far may fit the new lines as well.
  if (best.compared_to != grown.compared_to) {
    // The variant has the lines of the best candidate with the new columns and edges. Only its
    // score is taken over, as a higher mark for the grown block to reach; the best candidate's own
    // columns stay.
    Candidate variant = best;
    variant.block.left = block.left;
    variant.block.right = block.right;
    variant.block.columns = block.columns;
    best.fit = std::max(best.fit, BlockFitScore(variant, FitKind::kGrowing));
  }
  best.compared_to = grown.compared_to;
  best.fit = std::max(best.fit, BlockFitScore(best, FitKind::kGrowing));
  // On a tie the longer block wins.
  if (grown.fit >= best.fit) best = grown;
}

// Grows a block from the start line, at most to the last one, and leaves the best stage in best.
// True means that its fit is above kGoodFit. The first two returns leave best untouched, so a
// caller must not read it after false.
bool BlockBuilder::BlockGrow(DocLine& start, DocLine& last, Candidate& best) {
  TraceStep(TraceStepCode::kWorkUnit);
  if (StateHasAny(EngineState::kOutputCloseRequested)) return false;
  if (&start == &last && start.CharCount() <= 0) return false;
  Candidate grown;
  grown.block.first_line = grown.block.last_line = grown.compared_to = &start;
  grown.block.left = BlockTextLeft(start, start.number);
  grown.block.right = BlockTextRight(start, start.number);
  BlockColumns(channels_, grown.block);
  grown.fit = BlockFitScore(grown, FitKind::kGrowing);
  best = grown;
  // A line that is no proper start may still stand as a block of its own, but nothing is added to
  // it.
  if (!BlockStartOk(grown.block)) return best.fit > kGoodFit;

  DocLine* fitting = &start;  // lines that fit are taken together
  for (DocLine* line = DocLineNext(start); line != nullptr && line->number <= last.number;
       line = DocLineNext(*line)) {
    // With one column there are no gaps to test, so each line is taken along until the columns are
    // next made.
    if (grown.block.columns.size() == 1 || LineFits(grown.block, *line)) {
      fitting = line;
    } else {
      if (fitting != grown.block.last_line) BlockExtend(*fitting, grown, best);
      BlockExtend(*line, grown, best);
      fitting = line;
    }
    if (best.fit > grown.fit + kClearlyLess) break;
  }
  // Lines that still wait when the range ends have not been scored yet.
  if (fitting != grown.block.last_line) BlockExtend(*fitting, grown, best);
  return best.fit > kGoodFit;
}

// ---- Finishing ----

// Joins columns that hardly stand apart, when that makes the fit better.
void BlockColumnsSimplify(Candidate& best) {
  constexpr int32_t kNarrowGap = 8;
  Candidate tried = best;
  const int32_t fit = BlockFitScore(tried, FitKind::kFinal);
  // The final check found nothing to hold against the columns, so they stay as they are.
  if (fit >= best.fit) return;
  best.fit = tried.fit = fit;
  // At the top of each round, tried and best are equal. After a successful join the index stays,
  // so that the widened column is tested against its next neighbour.
  for (size_t i = 1; i < best.block.columns.size();) {
    EngineVector<BlockColumn>& columns = tried.block.columns;
    const BlockColumn column = columns[i];
    BlockColumn& before = columns[i - 1];
    const int32_t gap = ToQuarterChars(column.left - before.right, best.block.last_line->main_font);
    const bool has_values =
        (column.tab_flags & kValueFollows) != 0 && (column.tab_flags & kValuePrecedes) != 0;
    // A wide gap, a label or channel mark, or values on both sides keep the columns apart.
    if (gap >= kNarrowGap || (column.tab_flags & kLabelOrChannel) != 0 || has_values) {
      ++i;
      continue;
    }
    before.right = column.right;
    ColumnKindChoose(before, *best.block.first_line, best.block.last_line->number);
    columns.erase(columns.begin() + static_cast<ptrdiff_t>(i));
    tried.fit = BlockFitScore(tried, FitKind::kFinal);
    // A join must improve the score to be kept. Joining the last two columns scores zero, so a
    // block with two never shrinks to one.
    if (tried.fit > best.fit) {
      best = tried;
    } else {
      tried = best;
      ++i;
    }
  }
}

// Whole means that the block can be added, perhaps after losing lines at its end. Split means that
// just its first line was moved; edges and columns are out of date and the lines must be built
// again.
enum class SplitResult { kWhole, kSplit };

// Looks for the line at which the columns change. The block then begins there, or ends before.
class BlockSplitter {
 public:
  explicit BlockSplitter(LineBlock& block) : block_(block), last_(block.last_line->number) {}

  SplitResult Run();

 private:
  enum class Verdict { kNone, kSplit, kCut };

  SplitResult SplitAt(DocLine& line) {
    block_.first_line = &line;
    return SplitResult::kSplit;
  }
  SplitResult CutBefore(const DocLine& line);
  bool StandsBeside(const DocLine& line) const;
  Verdict CompareColumns(const DocLine& line) const;
  Verdict CompareColumn(const BlockColumn& column, const DocLine& line) const;
  bool LastLineDiffers() const;

  LineBlock& block_;
  const int32_t last_;
};

// The line must come after the first one, or the block would be left with no lines. The edges
// shrink to the lines that remain, while the columns are kept.
SplitResult BlockSplitter::CutBefore(const DocLine& line) {
  block_.last_line = DocLinePrev(line);
  const int32_t last = block_.last_line->number;
  block_.left = BlockTextLeft(*block_.first_line, last);
  block_.right = BlockTextRight(*block_.first_line, last);
  return SplitResult::kWhole;
}

// Nothing above the line reaches as far to a side as all from it on.
bool BlockSplitter::StandsBeside(const DocLine& line) const {
  const int32_t above = DocLinePrev(line)->number;
  return BlockTextRight(*block_.first_line, above) < BlockTextLeft(line, last_) ||
         BlockTextLeft(*block_.first_line, above) > BlockTextRight(line, last_);
}

// Would the column be aligned otherwise, if the block began with the line?
BlockSplitter::Verdict BlockSplitter::CompareColumn(const BlockColumn& column,
                                                    const DocLine& line) const {
  constexpr int32_t kPoorFit = 10;
  // Starts inside out, so the first text sets both edges. In a column from 100 to 200, texts at
  // 120 to 180 and 130 to 190 give an extent of 120 to 190.
  DocSpan extent = {column.right, column.left};
  int lines = 0;
  ForEachLine(&line, last_, [&](const DocLine& below) {
    const ColumnSpan span = LineColumnSpan(column, below);
    if (span.IsEmpty()) return;
    ++lines;
    extent.start = std::min(extent.start, std::max(span.start, column.left));
    extent.end = std::max(extent.end, std::min(span.end, column.right));
  });
  // A single line with text proves no alignment.
  if (lines < 2 || extent.start >= extent.end) return Verdict::kNone;
  BlockColumn changed = column;
  changed.left = extent.start;
  changed.right = extent.end;
  ColumnKindChoose(changed, line, last_);
  const bool is_no_worse = changed.misfit <= column.misfit;
  // A poorly fitting column needs a gain of at least 10 to split the block: from 25 to 14 is
  // enough, from 25 to 16 is not. Turning decimal is enough without a gain, if the misfit doesn't
  // grow.
  if (column.misfit > kPoorFit) {
    const bool becomes_decimal =
        changed.kind == TabKind::kDecimal && column.kind != TabKind::kDecimal;
    return changed.misfit + kPoorFit <= column.misfit || (becomes_decimal && is_no_worse)
               ? Verdict::kSplit
               : Verdict::kNone;
  }
  // In a column that fits well, only the loss of centring counts. The lines above the change then
  // stay a block, and those below are built anew.
  const bool was_centred = column.kind == TabKind::kCentre && changed.kind != TabKind::kCentre;
  return was_centred && is_no_worse ? Verdict::kCut : Verdict::kNone;
}

BlockSplitter::Verdict BlockSplitter::CompareColumns(const DocLine& line) const {
  for (const BlockColumn& column : block_.columns) {
    // Columns from a label or channel on are not compared, but the check of the first column below
    // still takes place.
    if ((column.tab_flags & kLabelOrChannel) != 0) break;
    const Verdict verdict = CompareColumn(column, line);
    if (verdict != Verdict::kNone) return verdict;
  }
  const BlockColumn& first = block_.columns.front();
  BlockColumn changed = first;
  // Now the first column is tried from the left edge of the lower lines instead of its own, which
  // shows left alignment that a centred heading above had hidden.
  changed.left = BlockTextLeft(line, last_);
  if (changed.left >= first.right) return Verdict::kNone;
  ColumnKindChoose(changed, line, last_);
  return changed.kind == TabKind::kLeft && first.kind != TabKind::kLeft &&
                 changed.misfit <= first.misfit
             ? Verdict::kSplit
             : Verdict::kNone;
}

// A sum, or the first line of what follows.
bool BlockSplitter::LastLineDiffers() const {
  constexpr int32_t kNear = 3, kFar = 12;
  const DocLine& line = *block_.last_line;
  bool has_text = false, all_decimal = true, all_off = true, any_far = false;
  bool other_centred_stays = false, last_turns_decimal = false;
  for (size_t i = 1; i < block_.columns.size(); ++i) {
    const BlockColumn& column = block_.columns[i];
    // The same column, aligned by the last line alone. The differences from the whole block's
    // alignment decide below.
    BlockColumn alone = column;
    ColumnKindChoose(alone, line, last_);
    has_text |= HasTextIn(block_, line, i);
    if (column.kind == TabKind::kCentre) {
      const bool turns_decimal = alone.kind == TabKind::kDecimal;
      if (i + 1 == block_.columns.size())
        last_turns_decimal = turns_decimal;
      else
        other_centred_stays |= !turns_decimal;
    }
    if (column.kind != TabKind::kDecimal || alone.kind != TabKind::kDecimal) {
      all_decimal = false;
      continue;
    }
    const int32_t distance =
        ToQuarterChars(std::abs(alone.alignment_x - column.alignment_x), line.main_font);
    all_off &= distance > kNear;
    any_far |= distance > kFar;
  }
  // The last column turns decimal while another centred one does not, as when a total stands under
  // a single column.
  if (last_turns_decimal && other_centred_stays) return true;
  if (!has_text) {
    LineBlock next = block_;
    next.first_line = block_.last_line;
    if (BlockStartOk(next)) return true;
  }
  // A small shift must show in all the columns behind the first, and all must be decimal:
  // distances of 5 and 6 count, 5 and 2 do not. A shift of more than 12 in one column is enough by
  // itself.
  return (all_decimal && all_off) || any_far;
}

SplitResult BlockSplitter::Run() {
  constexpr int32_t kMostLines = 15;
  DocLine& first = *block_.first_line;
  if (&first == block_.last_line) return SplitResult::kWhole;
  // A first line with text in the first column alone is split off as a heading. A next line
  // exists, because the block has more than one here.
  if (!HasTextBehindFirst(block_, first)) return SplitAt(*DocLineNext(first));
  const int32_t limit = std::min((first.number + last_) / 2 + 1, first.number + kMostLines);
  for (DocLine* line = DocLineNext(first); line != nullptr && line->number <= last_;
       line = DocLineNext(*line)) {
    if (StandsBeside(*line)) return SplitAt(*line);
    if (line->number > limit) continue;
    const Verdict verdict = CompareColumns(*line);
    if (verdict == Verdict::kSplit) return SplitAt(*line);
    if (verdict == Verdict::kCut) return CutBefore(*line);
  }
  return LastLineDiffers() ? CutBefore(*block_.last_line) : SplitResult::kWhole;
}

// ---- A range of lines ----

// Headings are centred, too. Null when nothing is left.
DocLine* SkipCentredLines(DocLine& first, const DocLine& last) {
  constexpr int32_t kLongRun = 4;
  // In a long run of evenly spaced lines, centring may be mere chance of full lines, so nothing is
  // skipped.
  bool is_even = last.number > first.number + kLongRun;
  for (const DocLine* line = &first; is_even && line != &last; line = DocLineNext(*line)) {
    is_even = (line->flags & kEvenlySpaced) != 0;
  }
  if (is_even) return &first;
  const auto has_wide_white = [](const DocLine& line) {
    for (const WhiteMarkup& white : line.whites) {
      if ((white.tab_flags & kWideWhite) != 0) return true;
    }
    return false;
  };
  DocLine* line = &first;
  while (line != nullptr && line->number <= last.number && CenteredLine(*line) &&
         !has_wide_white(*line)) {
    line = DocLineNext(*line);
  }
  return line != nullptr && line->number <= last.number ? line : nullptr;
}

// A later start may give a better block.
bool BlockBuilder::FindBest(DocLine* start, DocLine& last, Candidate& best) {
  // Moves the start down until a block is good enough. When even the last line gives none, the
  // range has no block.
  for (; !BlockGrow(*start, last, best); start = DocLineNext(*start)) {
    if (start == &last) return false;
  }
  Candidate other;
  while (start != &last && start->number < best.block.last_line->number) {
    start = DocLineNext(*start);
    if (!BlockGrow(*start, last, other)) continue;
    if (other.fit + kClearlyLess < best.fit) break;
    // More columns win even with a slightly lower fit: 170 with four columns replaces 180 with
    // three, as the difference is within kClearlyLess.
    if (other.fit > best.fit || other.block.columns.size() > best.block.columns.size()) {
      best = other;
    }
  }
  return true;
}

// Does nothing when both are the same line, since the range before it would then be empty.
void BlockBuilder::BuildUpTo(DocLine& first, const DocLine& end) {
  if (first.number < end.number) Build(first, *DocLinePrev(end));
}

// Finds the best block in the range, then treats the lines above it, the block itself and the
// lines below in this order, so blocks are added from top to bottom. Each nested call gets a
// shorter range, which ends the recursion even before the depth limit.
void BlockBuilder::Build(DocLine& first, DocLine& last) {
  constexpr int kDeepest = 100;
  TraceStep(TraceStepCode::kWorkUnit);
  if (depth_ >= kDeepest) return;
  DocLine* start = SkipCentredLines(first, last);
  Candidate best;
  if (start == nullptr || !FindBest(start, last, best)) return;
  BlockColumnsSimplify(best);

  ++depth_;
  LineBlock& block = best.block;
  // The splitter may move both ends of the block, so the original ones are kept here to find the
  // lines that it gave up.
  DocLine& block_first = *block.first_line;
  DocLine& block_last = *block.last_line;
  BuildUpTo(first, block_first);
  if (block.columns.size() > 1) {
    if (BlockSplitter(block).Run() == SplitResult::kSplit) {
      BuildUpTo(block_first, *block.first_line);
      Build(*block.first_line, block_last);
    } else {
      LineBlock* added = LineBlockNew(block);
      // A block that the list doesn't take still belongs to this method and is freed here.
      if (LineBlockListAdd(list_, added) == nullptr) LineBlockFree(added);
      // A single line that was cut off is a sum, or the first one of what follows. More are the
      // rows below a heading that is aligned otherwise.
      DocLine* rest = DocLineNext(*block.last_line);
      if (rest != nullptr && rest->number < block_last.number) Build(*rest, block_last);
    }
  }
  if (block_last.number < last.number) Build(*DocLineNext(block_last), last);
  --depth_;
}

}  // namespace

// Both end lines belong to the range. Blocks found are added to the list, and a range without a
// good one leaves it as it was.
void BuildBlocks(ChannelList& channels, DocLine& first, DocLine& last, LineBlockList& list) {
  BlockBuilder(channels, list).Build(first, last);
}

}  // namespace dorvane
