/*
 * Decides which blocks of a zone hold real columns and dissolves the others. RejectWeakLineBlocks
 * scores a block by how much of its white lies in the gaps between its columns, and corrects the
 * score by relations, labels and the lines around it. Blocks of two columns that prove to be
 * labels with text become paragraphs with a hanging indent. Lines set free this way are
 * surroundings for the blocks that remain, so the tests run in rounds and need the lines' flags to
 * be up to date.
 */
#include "engine/document/block_rejection.h"

#include <algorithm>
#include <optional>

#include "engine/document/block_columns.h"
#include "engine/document/column_measures.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/line_blocks.h"
#include "engine/document/word_patterns.h"

namespace dorvane {
namespace {

constexpr int32_t kWideGap = 24;  // quarter characters

// ---- Labels ----

bool StartsWithLabel(std::span<const DocChar> text) {
  return ClassifyWordPattern(text) != WordPattern::kNone;
}

std::span<const DocChar> FirstWordIn(const DocLine& line, const BlockColumn& column) {
  const ColumnSpan span = LineColumnSpan(column, line);
  // Looks for the first white behind the start of the column's text. With text from position 12
  // and whites at 11 and 15, the word is 12 to 14.
  const WhiteMarkup* white =
      span.white_before != nullptr ? span.white_before->next : line.whites.first;
  while (white != nullptr && white->position <= span.first_position) white = white->next;
  const int32_t end = white != nullptr ? white->position - 1 : line.last_position;
  return ZoneCharacters(*line.zone, span.first_position, std::min(end, span.last_position));
}

// What the lines have in the two columns of a block.
struct LabelLines {
  int lines = 0;
  int continued = 0;             // begin in the second column, with a label of their own
  bool has_long_labels = false;  // or such that are only the first words of a sentence
  bool has_label_alone = false;
};

// The gap behind a label is wider than those in the text.
bool GapLooksLikeOthers(const DocLine& line, int32_t label_end) {
  constexpr int kEnoughGaps = 4;
  const WhiteMarkup* label_gap = nullptr;
  int64_t sum = 0;
  int count = 0;
  for (const WhiteMarkup& white : line.whites) {
    // White within the label or behind the last character is passed over; the first one left is
    // the gap behind the label.
    if (white.end <= label_end || white.position > line.last_position) continue;
    if (label_gap == nullptr) {
      label_gap = &white;
      continue;
    }
    sum += white.end - white.start;
    ++count;
  }
  // True when the label gap is at most 1.2 times the mean of the others, worked out in whole
  // numbers. With four others that add up to 40, a label gap of 12 is like them, as 5 * 4 * 12 =
  // 240 equals 6 * 40, and one of 13 is not. Fewer than four others give false.
  return count >= kEnoughGaps && 5 * count * int64_t{label_gap->end - label_gap->start} <= 6 * sum;
}

LabelLines ReadLabelLines(const LineBlock& block) {
  constexpr int kLongLabel = 4;
  const BlockColumn &labels = block.columns[0], &text = block.columns[1];
  LabelLines found;
  ForEachLine(block, [&](const DocLine& line) {
    ++found.lines;
    const int pieces = LineTextRunsIn(line, labels.left, labels.right);
    // Nothing stands in the label column, so the line continues the text above, unless it opens
    // with a label or bullet of its own, which speaks against this layout.
    if (pieces == 0) {
      const auto word = FirstWordIn(line, text);
      found.continued += StartsWithLabel(word) || BulletCharKind(word) != BulletKind::kNone;
    } else if (LineTextRunsIn(line, text.left, text.right) == 0) {
      found.has_label_alone = true;
    } else if (pieces >= kLongLabel || GapLooksLikeOthers(line, labels.right)) {
      found.has_long_labels = true;
    }
  });
  return found;
}

// ---- How sure the columns are ----

struct ColumnScore {
  int32_t percent = 0;
  int wide_lines = 0;  // that show a gap clearly: the most of any gap
};

class GapScore {
 public:
  explicit GapScore(const LineBlock& block) : block_(block) {}

  ColumnScore Run();

 private:
  // Weighs the margin like white that starts at the block's left side. A line that begins farther
  // left than the block has none.
  int64_t LeftMargin(const DocLine& line) const {
    return int64_t{block_.Across()} * std::max(line.left - block_.left, 0) / 16;
  }
  int64_t AllWhite() const;
  int AddGap(DocSpan gap);  // lines that show it
  bool IsAligned() const;

  const LineBlock& block_;
  int64_t sum_ = 0;
};

// White counts the more the farther left it lies.
int64_t GapScore::AllWhite() const {
  int64_t sum = 0;
  ForEachLine(block_, [&](const DocLine& line) {
    sum += LeftMargin(line);
    for (const WhiteMarkup& white : line.whites) {
      // Dividing by 16 matches the shift by 4 in AddGap, so that the gaps and all white are on one
      // scale.
      sum += int64_t{white.end - white.start} * (block_.right - white.start) / 16;
    }
  });
  return sum;
}

int GapScore::AddGap(DocSpan gap) {
  constexpr int32_t kNarrowGap = 4, kWideTab = 12;
  int lines = 0;
  ForEachLine(block_, [&](const DocLine& line) {
    // The width is tested for each line, as the same gap can be wide enough in a small font and
    // too narrow in a large one.
    if (ToQuarterChars(gap.end - gap.start, line.main_font) < kNarrowGap) return;
    const WhiteMarkup* tab = line.first_tab;
    while (tab != nullptr && (tab->end <= gap.start || tab->start >= gap.end)) tab = tab->next_tab;
    if (tab != nullptr) {
      const bool is_between_values = (tab->tab_flags & kValueFollows) != 0 &&
                                     (tab->tab_flags & kValuePrecedes) != 0 &&
                                     LineEvenlySpaced(line);
      const int64_t area = int64_t{block_.right - tab->start} * (tab->end - tab->start);
      // A gap between two values counts four times as much. A tab 50 wide that starts 400 before
      // the block's right side has an area of 20000, which adds 1250, or 5000 between values. The
      // percentage can therefore pass 100.
      sum_ += area >> (is_between_values ? 2 : 4);
      lines += ToQuarterChars(tab->end - tab->start, line.main_font) >= kWideTab;
    } else if (line.left >= gap.end && gap.start > block_.left) {
      // The line begins behind the gap, so its margin stands for the gap.
      sum_ += LeftMargin(line);
      ++lines;
    }
  });
  return lines;
}

bool GapScore::IsAligned() const {
  const DocLine& first = *block_.first_line;
  const int32_t last = block_.last_line->number;
  // The gaps are put into the form of channels, so that ColumnAlignmentTest can judge them. All
  // are collected before the first is tested, because the test also looks at the neighbours.
  ChannelList gaps;
  for (size_t i = 1; i < block_.columns.size(); ++i) {
    const BlockColumn& column = block_.columns[i];
    WhiteChannel gap;
    gap.left = block_.columns[i - 1].right;
    gap.right = column.left;
    gap.tab_flags = column.tab_flags;
    gap.fitted = {gap.left, gap.right};
    gap.is_used = gap.left < gap.right;
    // Called for longest_run, which the alignment test reads. The extent it fits is set back to
    // the full gap right after.
    if (gap.is_used) ChannelFitLines(gap, first, last);
    gap.fitted = {gap.left, gap.right};
    gaps.push_back(gap);
  }
  for (size_t i = 0; i < gaps.size(); ++i) {
    if (gaps[i].is_used && ColumnAlignmentTest(gaps, i, first, last) == ColumnAlignment::kSure) {
      return true;
    }
  }
  return false;
}

ColumnScore GapScore::Run() {
  const int64_t all = AllWhite();
  // A block without white scores nothing, and the division below needs a divisor above zero.
  if (all < 1) return {};
  ColumnScore score;
  for (size_t i = 1; i < block_.columns.size(); ++i) {
    const DocSpan gap = {block_.columns[i - 1].right, block_.columns[i].left};
    // AddGap also adds to sum_, so the percentage can be taken only after this loop, and a
    // GapScore is good for one run.
    if (gap.start < gap.end) score.wide_lines = std::max(score.wide_lines, AddGap(gap));
  }
  score.percent = static_cast<int32_t>(sum_ * 100 / all);
  // Without one sure gap the share is halved: 90 becomes 45, which by itself does not pass the
  // limit of 50 in IsWorthKeeping.
  if (!IsAligned()) score.percent /= 2;
  return score;
}

ColumnScore LineBlockColumnScore(const LineBlock& block) {
  return GapScore(block).Run();
}

// ---- What stands around ----

bool InRegularRun(const DocLine& line) {
  // Looks for evenly spaced lines that are active: two in a row above, two below, or one on each
  // side with the line itself between them. A kEvenlySpaced flag settles it without measuring, on
  // the line above if that is active, or on the line itself if the one below is.
  const auto free = [](const DocLine* near) { return near != nullptr && near->IsActive(); };
  const auto is_regular = [&](const DocLine* near) {
    return free(near) && LineEvenlySpaced(*near);
  };
  const DocLine* above = DocLinePrev(line);
  const DocLine* below = DocLineNext(line);
  if (free(above)) {
    if ((above->flags & kEvenlySpaced) != 0) return true;
    if (LineEvenlySpaced(*above)) {
      if (is_regular(DocLinePrev(*above))) return true;
      if (!free(below)) return false;
      if (LineEvenlySpaced(line) && LineEvenlySpaced(*below)) return true;
    }
  }
  if (!free(below)) return false;
  if ((line.flags & kEvenlySpaced) != 0) return true;
  return LineEvenlySpaced(*below) && is_regular(DocLineNext(*below));
}

bool HasWideGap(const DocLine& line) {
  for (const WhiteMarkup& white : line.whites) {
    if (ToQuarterChars(white.end - white.start, line.main_font) >= kWideGap) return true;
  }
  return false;
}

// Text outside the columns, and tabs within them.
int CountMisfits(const LineBlock& block) {
  const EngineVector<BlockColumn>& columns = block.columns;
  int count = 0;
  ForEachLine(block, [&](const DocLine& line) {
    count += line.left > columns.front().right;
    count += line.right < columns.back().left;
    for (const WhiteMarkup* tab = line.first_tab; tab != nullptr; tab = tab->next_tab) {
      // Counts a tab that begins inside a column and runs out over its right side. One line can
      // add several misfits.
      count += std::ranges::any_of(columns, [tab](const BlockColumn& column) {
        return column.left <= tab->start && tab->start < column.right && tab->end > column.right;
      });
    }
  });
  return count;
}

// ---- Rejection ----

bool IsWorthKeeping(LineBlock& block) {
  constexpr int32_t kLeast = 50, kFewLines = 5;
  constexpr size_t kManyColumns = 8;
  const ColumnScore columns = LineBlockColumnScore(block);
  const bool has_relation = RelationForBlock(block) != nullptr;
  const size_t count = block.columns.size();
  const int32_t lines = LineCount(block);
  const DocLine& first = *block.first_line;
  int32_t score = columns.percent;
  if (has_relation) score += count > 2 ? 20 : 10;
  if (CountMisfits(block) < lines / 2) score -= 5;
  // To escape the deduction, one gap has to show clearly in at least 5 lines, or in as many as a
  // shorter block has.
  if (columns.wide_lines < std::min(kFewLines, lines)) score -= 5;
  if (ClassifyLabelColumnBlock(block) == BlockVerdict::kLabels) {
    const BlockColumn& text = block.columns[1];
    const bool has_wide_text =
        4 * (text.left - block.left) <= block.Across() && (text.tab_flags & kVeryWideWhite) != 0;
    const bool stands_alone = !InRegularRun(first) && !InRegularRun(*block.last_line);
    // Three lines gain 20 and then 40 up or down: 60 in all when no regular lines adjoin them, -20
    // when they do, unless the text starts within the first quarter of the block behind a very
    // wide gap.
    score += 10 * (lines - 1) + (stands_alone || has_wide_text ? 40 : -40);
  }
  if (lines == 1 && count > kManyColumns && !has_relation) return false;
  // One gap of less than six characters in a line among regular ones is taken for a space in
  // running text, whatever the score.
  if (lines == 1 && count == 2 && InRegularRun(first) &&
      ToQuarterChars(block.columns[1].left - block.columns[0].right, first.main_font) < kWideGap) {
    return false;
  }
  return score > kLeast;
}

// A single line has to make up for what stands around it.
bool IsSureSingleLine(LineBlock& block) {
  constexpr int32_t kSure = 80, kLeast = 50;
  const DocLine& line = *block.first_line;
  int32_t score = LineBlockColumnScore(block).percent;
  if (score > kSure) return true;
  const size_t columns = block.columns.size();
  // A relation adds nothing for two columns, 10 for three and 20 for more. At 75 percent, a line
  // of four columns in a regular run gets 75 + 20 - 40 = 55 and stays; with three columns it gets
  // 45 and goes.
  if (RelationForBlock(block) != nullptr) score += (columns > 3 ? 10 : 0) + (columns != 2 ? 10 : 0);
  if (InRegularRun(line)) score -= 40;
  if (CenteredLine(line) && !HasWideGap(line)) score -= 40;
  return score >= kLeast;
}

// Each removal can change what the others have in common, so the walk begins again.
template <typename Keep>
void RemoveUnless(LineBlockList& list, Keep keep) {
  for (size_t i = 0; i < list.blocks.size();) {
    LineBlock& block = *list.blocks[i];
    if (block.is_exempt || keep(block)) {
      ++i;
      continue;
    }
    // Cleared before the block goes, so that InRegularRun takes these lines for free text when the
    // others are tested again.
    ForEachLine(block, [](DocLine& line) { line.flags &= ~uint32_t{kLineInactive}; });
    LineBlockDissolve(list, i);
    // The walk still comes to an end, as each new start follows the removal of a block.
    i = 0;
  }
}

// The lines become paragraphs with a hanging indent. Their first tab is the one behind the label.
void MarkLabelLines(const LineBlock& block) {
  const BlockColumn& labels = block.columns[0];
  PermFuzzyAverageAdd(block.columns[1].left, FuzzyType::kOtherLinesLeft,
                      block.last_line->main_font);
  bool has_label_above = false;
  for (DocLine* line = block.first_line; line != nullptr && line->number <= block.last_line->number;
       line = DocLineNext(*line)) {
    const ColumnSpan label = LineColumnSpan(labels, *line);
    // Lines without a label are left alone above the first label; below it they continue its
    // paragraph and are marked too.
    if (label.IsEmpty() && !has_label_above) continue;
    has_label_above = true;
    // A label without a tab behind it ends the marking, and the lines above keep their marks.
    if (!label.IsEmpty() && line->first_tab == nullptr) break;
    line->flags = (line->flags | kHangingLabel) & ~uint32_t{kEvenlySpaced};
    if (label.IsEmpty()) continue;
    for (WhiteMarkup& white : line->whites) {
      if (white.end <= label.end) continue;
      white.tab_flags |= kVeryWideWhite;
      // The white becomes the head of the tab list, and tabs up to its own start drop out, itself
      // included if it was one. With tabs at 80, 200 and 500 and the white at 200, the list
      // becomes 200, 500.
      WhiteMarkup* next = line->first_tab;
      while (next != nullptr && next->start <= white.start) next = next->next_tab;
      white.next_tab = next;
      line->first_tab = &white;
      break;
    }
  }
}

}  // namespace

BlockVerdict ClassifyLabelColumnBlock(const LineBlock& block) {
  constexpr int32_t kClearlyWorse = 3, kFewCharacters = 8;
  constexpr int kMostLabelWords = 3;
  // Callers read columns[1] of a kLabels block without asking for the count, so that verdict must
  // stay limited to two columns.
  if (block.columns.size() != 2) return BlockVerdict::kColumns;
  const BlockColumn &labels = block.columns[0], &text = block.columns[1];
  const DocLine& first = *block.first_line;
  if (text.kind != TabKind::kLeft && text.kind != TabKind::kRight) return BlockVerdict::kColumns;
  // Measures a right-aligned text column again without the first line; a misfit that rises by 3 or
  // more, say from 4 to 7, means columns. The line count is tested first, because there has to be
  // a second line.
  if (text.kind == TabKind::kRight && LineCount(block) > 1 &&
      AlignmentMisfit(text, *DocLineNext(first), block.last_line->number) >=
          text.misfit + kClearlyWorse) {
    return BlockVerdict::kColumns;
  }
  const DocSpan words = ZoneWordSpan(*first.zone);
  const int32_t centre = (words.start + words.end) / 2;
  if (labels.right > centre) return BlockVerdict::kColumns;
  const int32_t gap = text.left - labels.right;
  // Wide text ends beyond three fifths of the zone's words and covers at least half their width.
  // With words from 100 to 1100 it has to reach 700 and be 500 wide.
  const bool is_text_wide =
      text.right >= (3 * words.end + 2 * words.start) / 5 && text.Across() >= words.end - centre;
  // Narrow text can still belong to labels, if the first line opens with one and the gap behind it
  // is not wide.
  if (!is_text_wide && (!StartsWithLabel(FirstWordIn(first, labels)) ||
                        ToQuarterChars(gap, first.main_font) >= kWideGap)) {
    return BlockVerdict::kColumns;
  }
  const LabelLines lines = ReadLabelLines(block);
  if (lines.has_label_alone) return BlockVerdict::kColumns;
  const bool has_labels =
      !lines.has_long_labels && LineTextRunsIn(first, labels.left, labels.right) <= kMostLabelWords;
  // Fewer than 21 percent of the lines may start afresh in the text column: 1 of 5 passes with 100
  // against 105, 1 of 4 fails with 100 against 84.
  if (100 * lines.continued < 21 * lines.lines && has_labels) return BlockVerdict::kLabels;
  const bool is_apart =
      CharsInWidth(labels.right, text.left, false, first.main_font) >= kFewCharacters;
  // Text in the right half behind a gap of at least 8 characters is left as columns. The rest is
  // weak and gets dissolved without marks.
  return text.left >= centre && is_apart ? BlockVerdict::kColumns : BlockVerdict::kWeak;
}

void RejectWeakLineBlocks(DocZone& zone) {
  LineBlockList& list = *zone.blocks;
  LineBlocksMarkLines(zone);
  RemoveUnless(list, IsWorthKeeping);
  // The verdict rests on the block's own lines and the zone's words, so removing one block does
  // not call for a new start. Exempt blocks are not spared here.
  for (size_t i = 0; i < list.blocks.size();) {
    const LineBlock& block = *list.blocks[i];
    const BlockVerdict verdict = ClassifyLabelColumnBlock(block);
    if (verdict == BlockVerdict::kColumns) {
      ++i;
      continue;
    }
    // Marking reads the columns and lines of the block, so it has to come before the block is
    // dissolved.
    if (verdict == BlockVerdict::kLabels) MarkLabelLines(block);
    LineBlockDissolve(list, i);
  }
  LineBlocksMarkLines(zone);
  // Scored again, because lines freed above can now form regular runs beside the blocks that are
  // left. Single lines come last, when their surroundings have settled.
  RemoveUnless(list, IsWorthKeeping);
  RemoveUnless(list,
               [](LineBlock& block) { return LineCount(block) > 1 || IsSureSingleLine(block); });
}

}  // namespace dorvane
