/*
 * Reduces the lines of a zone to word extents and judges from them what kind of text it holds.
 * ZoneLineShapes makes the shapes, the constructor of ZoneAlignStats measures them once, and the
 * Is methods then only compare the stored numbers with limits. Most of these are variances of
 * edges and gaps, where a small value means well aligned and -1 means not measured.
 */
#include "engine/layout/zone_shape_stats.h"

#include <algorithm>

#include "engine/document/document_queries.h"

namespace dorvane {
namespace {

// Serves both as the play allowed at an edge and as the least width of a white channel.
constexpr int32_t kNarrow = 20;
// About 28 units of standard deviation.
constexpr int32_t kUneven = 800;  // a variance

// Whether at least two stretches of white run down through most lines.
bool HasWhiteChannels(const EngineVector<LineShape>& lines, int32_t left, int32_t right) {
  if (lines.size() < 2 || right < left) return false;
  // Up to four lines must all be white at a place; of more, eight in ten, rounded down: 4 of 5, 7
  // of 9.
  const size_t most = lines.size() > 4 ? 8 * lines.size() / 10 : lines.size();
  // A difference array: each gap adds 1 where it starts and takes 1 off where it ends, and the
  // running sum is the number of lines that are white there. The extra slot takes the ends clamped
  // beyond the right edge.
  EngineVector<int32_t> changes(right - left + 2, 0);
  const auto place = [&](int32_t x) { return std::clamp(x - left, 0, right - left + 1); };
  for (const LineShape& line : lines) {
    for (size_t i = 1; i < line.words.size(); ++i) {
      const int32_t start = place(line.words[i - 1].end + 1), end = place(line.words[i].start);
      if (start >= end) continue;
      ++changes[start];
      --changes[end];
    }
  }
  int32_t channels = 0, width = 0, covered = 0;
  for (const int32_t change : changes) {
    covered += change;
    width = covered >= static_cast<int32_t>(most) ? width + 1 : 0;
    // Counts at the moment the width is reached, so a wider channel still counts once.
    if (width == kNarrow) ++channels;
  }
  return channels >= 2;
}

}  // namespace

EngineVector<LineShape> ZoneLineShapes(const DocZone& zone) {
  EngineVector<LineShape> lines;
  for (const DocLine& line : zone.lines) {
    if (line.IsDeleted() || line.left < zone.text_box.left || line.baseline < zone.text_box.top) {
      continue;
    }
    // The line begins as one word, which the whites then split. A line from 100 to 500 with whites
    // 200-220 and 300-310 becomes 100-200, 220-300 and 310-500.
    LineShape shape = {
        .baseline = line.baseline,
        .top =
            line.baseline - DocFontOrDefault(FontAtPosition(zone, line.first_position)).line_height,
        .words = {{line.left, line.right}}};
    for (const WhiteMarkup& white : line.whites) {
      // Whites at either end of the line would leave an empty or reversed word.
      if (white.start <= shape.words.back().start || white.end >= line.right) continue;
      shape.words.back().end = white.start;
      shape.words.push_back({white.end, line.right});
    }
    lines.push_back(std::move(shape));
  }
  return lines;
}

int32_t StatVariance(std::span<const int32_t> values) {
  const auto count = static_cast<int64_t>(values.size());
  // No values give -1, a single one gives 0.
  if (count < 2) return static_cast<int32_t>(count) - 1;
  int64_t sum = 0, squares = 0;
  for (const int64_t value : values) {
    sum += value;
    squares += value * value;
  }
  // The sample variance, in whole numbers: 10, 20, 30 give 1400 / 2 - 3600 / 6 = 100.
  return static_cast<int32_t>(squares / (count - 1) - sum * sum / ((count - 1) * count));
}

ZoneAlignStats::ZoneAlignStats(const EngineVector<LineShape>& lines, int32_t left, int32_t right)
    : lines_(static_cast<int32_t>(lines.size())),
      has_white_channels_(HasWhiteChannels(lines, left, right)) {
  EngineVector<int32_t> lefts, rights, centres, gap_starts, gap_ends, words;
  EngineVector<int32_t> lefts_after_full, rights_before_start;
  int64_t heights = 0;
  for (size_t i = 0; i < lines.size(); ++i) {
    const LineShape& line = lines[i];
    const bool has_gap = line.words.size() > 1;
    lefts.push_back(line.Left() - left);
    rights.push_back(line.Right() - left);
    centres.push_back((line.Left() + line.Right()) / 2 - left);
    // A line without a gap counts as if its gap began at the right edge and ended at 0, so mixing
    // such lines with gappy ones drives both variances up.
    gap_starts.push_back((has_gap ? line.words[0].end : right) - left);
    gap_ends.push_back(has_gap ? line.words[1].start - left : 0);
    words.push_back(static_cast<int32_t>(line.words.size()));
    words_ += words.back();
    text_width_ += line.Right() - line.Left();
    for (size_t k = 1; k < line.words.size(); ++k) {
      gap_width_ += line.words[k].start - line.words[k - 1].end;
    }
    heights += line.baseline - line.top;
    if (i == 0) continue;
    const LineShape& before = lines[i - 1];
    // Only lines that begin at the left edge tell about the line before: where it ended, and, if
    // it was full, how exactly this one returns to the edge.
    if (line.Left() - left < kNarrow) {
      rights_before_start.push_back(before.Right() - left);
      if (right - before.Right() < kNarrow) lefts_after_full.push_back(line.Left() - left);
    }
    // With the right edge at 1000 and the line before ending at 850, a first word 100 wide would
    // have fitted into the 150 left over.
    if (line.words[0].end - line.Left() < right - before.Right()) ++early_breaks_;
  }
  left_ = StatVariance(lefts);
  if (lines_ > 2) left_but_first_ = StatVariance({lefts.begin() + 1, lefts.end()});
  // With samples from half the lines or fewer it stays -1, which passes the upper limits in
  // IsProse.
  if (2 * lefts_after_full.size() > lines.size()) left_after_full_ = StatVariance(lefts_after_full);
  right_ = StatVariance(rights);
  if (2 * rights_before_start.size() > lines.size()) {
    right_before_start_ = StatVariance(rights_before_start);
  }
  centre_ = StatVariance(centres);
  gap_start_ = StatVariance(gap_starts);
  gap_end_ = StatVariance(gap_ends);
  words_per_line_ = StatVariance(words);
  if (lines_ > 0) line_height_ = static_cast<int32_t>(heights / lines_);
}

bool ZoneAlignStats::IsGappy() const {
  // More than 35 percent of the width, which includes the gaps: at 1000 wide, 351 is enough and
  // 350 is not.
  return gap_width_ * 20 > text_width_ * 7 || has_white_channels_;
}

bool ZoneAlignStats::IsRagged() const {
  return lines_ >= 2 && (left_ > kUneven || right_ > kUneven);
}

bool ZoneAlignStats::IsUneven() const {
  return lines_ >= 2 && IsGappy() && gap_start_ > kUneven;
}

bool ZoneAlignStats::IsListLike() const {
  constexpr int32_t kVeryUneven = 3200;
  // A single line has no alignment to judge, so the word count decides.
  if (lines_ == 1) return words_ < 3;
  if (words_ <= lines_ + 2 && gap_end_ < kUneven && gap_start_ < kUneven) return true;
  // From here on about two words a line at most, in nearly equal numbers: five lines may hold 12.
  if (words_ > 2 * lines_ + 2 || words_per_line_ < 0 || words_per_line_ > 1) return false;
  // One side must be even; the other may vary up to the higher limit.
  if (left_ < kUneven ? right_ < kVeryUneven : right_ < kUneven && left_ < kVeryUneven) return true;
  const bool both_even = left_ < kUneven && right_ < kUneven;
  const bool both_uneven = left_ > kVeryUneven && right_ > kVeryUneven;
  if (centre_ < kUneven && (both_even || both_uneven)) return true;
  // Lets the first line begin elsewhere than the rest.
  return left_but_first_ < kUneven && right_ < kVeryUneven;
}

bool ZoneAlignStats::IsProse() const {
  constexpr int32_t kEven = 400;
  if (!IsPlainBlock()) return false;
  // Seven words a line or more are prose whatever the edges look like, three or fewer never are.
  // Between these the alignment decides.
  if (words_ >= 7 * lines_) return true;
  if (words_ <= 3 * lines_) return false;
  if (left_after_full_ < kEven && right_before_start_ < kEven) return true;
  if ((left_ >= kEven && left_but_first_ >= kEven) || lines_ < 3) return false;
  // Fewer than a fifth of the lines may break early: of ten lines, one.
  return early_breaks_ * 10 < 2 * lines_;
}

}  // namespace dorvane
