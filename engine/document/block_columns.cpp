/*
 * Cuts a block into columns at the white channels that run through its lines. BlockColumns clips
 * each channel to the block and narrows it to the white found there, then joins or drops channels
 * that overlap, tests the rest against the lines, and makes columns of what lies between the
 * survivors. The steps hand their results on in the channels themselves (is_used, fitted,
 * kept_first, kept_last, longest_run), so their order matters. ColumnAlignmentTest and
 * ChannelFitLines also work alone, on channels that a caller has filled in.
 */
#include "engine/document/block_columns.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/document/column_measures.h"
#include "engine/document/line_blocks.h"

namespace dorvane {
namespace {

constexpr int32_t kNarrowestChannel = 3;  // quarter characters

bool TextReaches(const DocLine& line, DocSpan span) {
  return line.left < span.end && line.right > span.start;
}
bool Overlap(DocSpan a, DocSpan b) {
  return a.start < b.end && b.start < a.end;
}
int32_t Width(DocSpan span) {
  return span.end - span.start;
}
const DocLine* Earlier(const DocLine* a, const DocLine* b) {
  return a->number <= b->number ? a : b;
}
const DocLine* Later(const DocLine* a, const DocLine* b) {
  return a->number >= b->number ? a : b;
}

// ---- Channels that are one, or stand in each other's way ----

template <typename Visit>
void ForEachPair(ChannelList& channels, Visit visit) {
  // The visitor may drop either channel of a pair, so both flags are read again before each visit,
  // and a dropped first channel ends its inner loop.
  for (size_t i = 0; i < channels.size(); ++i) {
    for (size_t j = i + 1; j < channels.size() && channels[i].is_used; ++j) {
      if (channels[j].is_used) visit(channels[i], channels[j]);
    }
  }
}

void JoinNeighbours(ChannelList& channels) {
  for (size_t i = 0; i < channels.size(); ++i) {
    WhiteChannel& a = channels[i];
    for (size_t j = i + 1; j < channels.size() && a.is_used; ++j) {
      WhiteChannel& b = channels[j];
      if (!b.is_used) continue;
      // The list is taken to run from left to right, so a channel that starts beyond a gap of more
      // than one unit ends the search. With a at 100 to 120, b may start at 121 but not at 122.
      if (a.fitted.end + 1 < b.fitted.start) break;
      if (a.kept_first != b.kept_first || a.kept_last != b.kept_last ||
          a.fitted.end >= b.fitted.end || a.fitted.start >= b.fitted.start) {
        continue;
      }
      // The grown end counts for the next b, so a chain of touching channels over the same lines
      // ends up in its first one.
      a.fitted.end = b.fitted.end;
      b.is_used = false;
    }
  }
}

// The narrower of two that overlap stands for what they have in common.
void ShareExtent(WhiteChannel& a, WhiteChannel& b) {
  constexpr int32_t kWide = 8, kNear = 4;
  const DocSpan common = {std::max(a.fitted.start, b.fitted.start),
                          std::min(a.fitted.end, b.fitted.end)};
  if (Width(common) <= 0) return;
  // The font for the widths comes from b: from its last line when b ends above the first line of
  // a, otherwise from its first.
  const DocLine* line = b.kept_last->number < a.kept_first->number ? b.kept_last : b.kept_first;
  const auto quarters = [line](int32_t width) {
    return ToQuarterChars(std::abs(width), line->main_font);
  };
  const int32_t width = quarters(Width(common));
  if (width < kNarrowestChannel) return;
  // A common part under 8 quarter characters is not enough when both edges differ by more than 4.
  // The two then keep their own extents and lines, and ChannelsMerge drops the wider.
  if (width < kWide && quarters(a.fitted.end - b.fitted.end) > kNear &&
      quarters(a.fitted.start - b.fitted.start) > kNear) {
    return;
  }
  // Example: a at 100 to 160 and b at 140 to 180 have 140 to 160 in common. b is narrower and
  // takes that extent together with the lines of both; a is now the wider and goes in the next
  // pass of ChannelsMerge.
  WhiteChannel& narrow = Width(a.fitted) < Width(b.fitted) ? a : b;
  narrow.fitted = common;
  narrow.longest_run = std::max(a.longest_run, b.longest_run);
  narrow.kept_first = Earlier(a.kept_first, b.kept_first);
  narrow.kept_last = Later(a.kept_last, b.kept_last);
}

// Joining comes first, so that two touching pieces of one channel are not treated as rivals.
// Extents are shared before the wider of an overlapping pair is dropped, since the narrower takes
// over its lines there.
void ChannelsMerge(ChannelList& channels) {
  JoinNeighbours(channels);
  ForEachPair(channels, ShareExtent);
  ForEachPair(channels, [](WhiteChannel& a, WhiteChannel& b) {
    if (!Overlap(a.fitted, b.fitted)) return;
    (Width(a.fitted) > Width(b.fitted) ? a : b).is_used = false;
  });
}

// Two channels that run through the same white runs are one: the less likely goes.
void KeepLikelier(WhiteChannel& a, WhiteChannel& b, const DocLine& first, int32_t last) {
  // A channel is apart once a line shows it on its own: the two have different white there, and
  // the text does not reach the channel or its white is a tab. When both have been apart, both
  // stay.
  bool is_a_apart = false, is_b_apart = false;
  int32_t plain_a = 0, plain_b = 0;
  for (const DocLine* line = &first; line != nullptr && line->number <= last;
       line = DocLineNext(*line)) {
    const WhiteMarkup* in_a = ChannelWhiteAt(a.fitted, *line).white;
    const WhiteMarkup* in_b = ChannelWhiteAt(b.fitted, *line).white;
    plain_a += in_a != nullptr && in_a->tab_flags == 0;
    plain_b += in_b != nullptr && in_b->tab_flags == 0;
    // The same white for both, or none for either, does not tell them apart.
    if (in_a == in_b) continue;
    const auto is_apart = [line](const WhiteChannel& channel, const WhiteMarkup* white) {
      return !TextReaches(*line, channel.fitted) || (white != nullptr && white->tab_flags != 0);
    };
    is_a_apart |= is_apart(a, in_a);
    is_b_apart |= is_apart(b, in_b);
    if (is_a_apart && is_b_apart) return;
  }
  // Fewer lines with plain white are better. With plain counts of 3 for a and 1 for b, a is worse;
  // with equal counts it is the one farther left.
  const bool is_a_worse =
      plain_b < plain_a || (plain_b == plain_a && a.fitted.start < b.fitted.start);
  // The flags can be equal here only when neither channel was apart, as two true ones have
  // returned above. Then the counts decide; otherwise the one that stood apart stays.
  const bool drops_a = is_a_apart == is_b_apart ? is_a_worse : is_b_apart;
  (drops_a ? a : b).is_used = false;
}

void ChannelsValidate(ChannelList& channels, const DocLine& first, int32_t last) {
  // The alignment test looks at neighbours that are still in use, so a channel rejected here is no
  // neighbour any more for those after it.
  for (size_t i = 0; i < channels.size(); ++i) {
    WhiteChannel& channel = channels[i];
    if (!channel.is_used) continue;
    const int32_t width = ToQuarterChars(Width(channel.fitted), channel.kept_first->main_font);
    channel.is_used = width >= kNarrowestChannel &&
                      ColumnAlignmentTest(channels, i, first, last) != ColumnAlignment::kNone;
  }
  ForEachPair(channels, [&](WhiteChannel& a, WhiteChannel& b) { KeepLikelier(a, b, first, last); });
  // At least one channel has to run from the first line of the block to the last. Without one, all
  // are dropped and AddColumns finds nothing to cut at.
  const bool has_whole = std::ranges::any_of(channels, [&](const WhiteChannel& channel) {
    return channel.is_used && channel.kept_first->number <= first.number &&
           channel.kept_last->number >= last;
  });
  if (has_whole) return;
  for (WhiteChannel& channel : channels) channel.is_used = false;
}

// ---- Alignment ----

// Collects what the lines tell of a channel.
class AlignmentEvidence {
 public:
  AlignmentEvidence(const ChannelList& channels, size_t index, bool is_single_line)
      : channels_(channels),
        index_(index),
        channel_(channels[index]),
        width_(Width(channel_.fitted)),
        is_single_line_(is_single_line) {}

  void Add(const DocLine& line);
  ColumnAlignment Judge(const DocLine& first, const DocLine& last, int32_t lines) const;

 private:
  bool HasLabels() const { return (channel_.tab_flags & kLabelOrChannel) != 0; }
  // The nearest other channel on a side that the line's text reaches has the same white run.
  std::optional<bool> IsSharedTo(int step, const WhiteMarkup* white, const DocLine& line) const;
  void AddTab(const WhiteMarkup& white, const DocLine& line, bool is_aligned);
  // `enough` hints are still too few, and the one after them makes the evidence strong: with 1 it
  // takes a second hint, with 2 a third.
  void CountHint(int& count, int enough) { is_strong_ |= ++count > enough; }

  const ChannelList& channels_;
  const size_t index_;
  const WhiteChannel& channel_;
  const int32_t width_;
  const bool is_single_line_;

  bool is_strong_ = false;
  bool is_possible_ = true;
  int crossed_ = 0;  // lines that reach over the channel ...
  int white_ = 0;    // ... with white in it ...
  int aligned_ = 0;  // ... which begins or ends where the channel does
  int labels_ = 0, label_whites_ = 0;
  int hints_ = 0, values_after_ = 0, values_before_ = 0;
  bool all_have_value_after_ = true, all_have_value_before_ = true;
};

std::optional<bool> AlignmentEvidence::IsSharedTo(int step, const WhiteMarkup* white,
                                                  const DocLine& line) const {
  // A step of -1 from index 0 wraps round to the largest size_t, so the same condition ends the
  // walk on both sides. An empty result means that the line's text reaches no used channel on that
  // side.
  for (size_t i = index_ + step; i < channels_.size(); i += step) {
    if (!channels_[i].is_used || !TextReaches(line, channels_[i].fitted)) continue;
    return ChannelWhiteAt(channels_[i].fitted, line).white == white;
  }
  return std::nullopt;
}

// Counts one line. A line wholly beside a wide channel is a hint for it, but does not enter
// crossed_, white_ or aligned_, which Judge sets against each other.
void AlignmentEvidence::Add(const DocLine& line) {
  const DocSpan fitted = channel_.fitted;
  if (width_ > QuarterCharsToTenthMm(16, line.main_font) &&
      (line.left >= fitted.end || line.right <= fitted.start)) {
    CountHint(hints_, 1);
  }
  if (!TextReaches(line, fitted)) return;
  ++crossed_;
  const SpanningWhite spanning = ChannelWhiteAt(fitted, line);
  label_whites_ += spanning.passes_label;
  if (spanning.white == nullptr) return;
  const WhiteMarkup& white = *spanning.white;
  ++white_;
  labels_ += HasLabels() && (white.tab_flags & kLabelOrChannel) != 0;
  const int32_t near = QuarterCharsToTenthMm(12, line.main_font);
  // The white is aligned when it starts or ends within 12 quarter characters of the channel, or
  // when no neighbour shares it. The neighbour on the right decides on that; the left one is asked
  // when there is none on the right.
  const bool is_aligned =
      std::abs(white.start - fitted.start) <= near || std::abs(white.end - fitted.end) <= near ||
      !IsSharedTo(1, &white, line).value_or(IsSharedTo(-1, &white, line).value_or(false));
  aligned_ += is_aligned;
  // With strong evidence Judge returns before it reads is_possible_, so later lines need no closer
  // look.
  if (is_strong_ || white.tab_flags == 0)
    is_possible_ = false;
  else
    AddTab(white, line, is_aligned);
}

void AlignmentEvidence::AddTab(const WhiteMarkup& white, const DocLine& line, bool is_aligned) {
  const bool is_wide = width_ > QuarterCharsToTenthMm(12, line.main_font);
  const bool is_very_wide = width_ > QuarterCharsToTenthMm(16, line.main_font);
  const auto has = [&white](uint16_t flags) { return (white.tab_flags & flags) != 0; };
  // A single line cannot be compared with others, so its white needs one of these flags to leave
  // kPossible open.
  if (is_single_line_ && !has(kLabelOrChannel | kWideWhite)) is_possible_ = false;
  if (is_wide && white.end - white.start >= QuarterCharsToTenthMm(24, line.main_font)) {
    is_strong_ = true;
  }
  // A missing neighbour counts as one that does not share the white.
  if (has(kTabChannel) && !IsSharedTo(-1, &white, line).value_or(false) &&
      !IsSharedTo(1, &white, line).value_or(false)) {
    is_strong_ = true;
  }
  if (has(kWideWhite) && (is_aligned || is_very_wide)) CountHint(hints_, 1);
  const auto count_values = [&](uint16_t flags, int& count, bool& all) {
    if (!has(flags))
      all = false;
    else if (is_aligned || is_wide)
      CountHint(count, 2);
  };
  count_values(kNumberFollows | kNullValueFollows, values_after_, all_have_value_after_);
  count_values(kNumberPrecedes | kNullValuePrecedes, values_before_, all_have_value_before_);
}

ColumnAlignment AlignmentEvidence::Judge(const DocLine& first, const DocLine& last,
                                         int32_t lines) const {
  if (HasLabels() && (labels_ >= 2 || 2 * label_whites_ >= crossed_)) return ColumnAlignment::kSure;
  const int32_t wide = QuarterCharsToTenthMm(12, first.main_font);
  const bool all_white = white_ == crossed_;
  // A long run makes up for a low share of lines with white. If 12 quarter characters are 60 tenth
  // millimetres, a channel 100 wide needs a run of 3, as 100 * 3 reaches 5 * 60.
  const bool has_run = 5 * wide <= width_ * channel_.longest_run;
  // white_ is tested for zero ahead of both divisions; it is at most crossed_, so that one is not
  // zero either. White in 3 of 5 crossed lines is 60 percent and passes, 2 of 5 needs has_run.
  // With up to three lines, all that cross must have white.
  if ((lines <= 3 && !all_white) || white_ == 0 || (white_ * 100 / crossed_ < 60 && !has_run) ||
      (!all_white && width_ < wide && aligned_ * 100 / white_ < 80)) {
    return ColumnAlignment::kNone;
  }
  if (is_strong_ || width_ >= QuarterCharsToTenthMm(24, last.main_font) ||
      (width_ >= wide && (all_have_value_after_ || all_have_value_before_))) {
    return ColumnAlignment::kSure;
  }
  // The weaker answer is enough for ChannelsValidate to keep a channel, while GapScore::IsAligned
  // asks for kSure.
  const bool is_possible = is_possible_ && width_ >= QuarterCharsToTenthMm(12, last.main_font) &&
                           (lines == 1 || crossed_ >= 2);
  return is_possible ? ColumnAlignment::kPossible : ColumnAlignment::kNone;
}

// ---- Columns ----

void AddColumns(const ChannelList& channels, LineBlock& block) {
  constexpr size_t kMostColumns = 24;
  constexpr int32_t kNarrowestColumn = 5, kWideChannel = 7, kNarrowestLast = 1;
  const int32_t font = block.first_line->main_font;
  EngineVector<BlockColumn>& columns = block.columns;
  columns.clear();
  // A channel closes the open column at its left edge and opens the next at its right. A block
  // from 0 to 1000 with channels at 300 to 350 and 600 to 700 gets the columns 0 to 300, 350 to
  // 600 and 700 to 1000.
  columns.push_back({.left = block.left});
  for (const WhiteChannel& channel : channels) {
    if (columns.size() >= kMostColumns) break;
    if (!channel.is_used || channel.right <= block.left || channel.left >= block.right) continue;
    BlockColumn& column = columns.back();
    column.right = channel.fitted.start;
    // Passes over a channel that starts left of the open column, or one where column and channel
    // are both very narrow. The right side just set is then provisional: the next channel or the
    // block's own right side replaces it.
    if (column.right < column.left || (ToQuarterChars(column.Across(), font) < kNarrowestColumn &&
                                       ToQuarterChars(channel.Across(), font) < kWideChannel)) {
      continue;
    }
    columns.push_back({.left = channel.fitted.end,
                       .tab_flags = channel.tab_flags,
                       .leader = channel.leader,
                       .second_leader = channel.second_leader});
  }
  columns.back().right = block.right;
  // A channel that runs up to the block's right side would leave an empty column behind it.
  if (ToQuarterChars(block.right - columns.back().left, font) < kNarrowestLast) columns.pop_back();
  for (BlockColumn& column : columns) {
    ColumnKindChoose(column, *block.first_line, block.last_line->number);
  }
}

}  // namespace

ColumnAlignment ColumnAlignmentTest(const ChannelList& channels, size_t index, const DocLine& first,
                                    int32_t last) {
  AlignmentEvidence evidence(channels, index, first.number == last);
  const DocLine* last_line = &first;
  ForEachLine(&first, last, [&](const DocLine& line) {
    evidence.Add(line);
    last_line = &line;
  });
  return evidence.Judge(first, *last_line, last - first.number + 1);
}

int32_t ChannelFitLines(WhiteChannel& channel, const DocLine& first, int32_t last) {
  // Starts with the whole zone and shrinks from line to line. The caller must have set
  // channel.fitted, as the white is looked up with it; it stays unchanged until the end.
  DocSpan fitted = {0, ZoneLineSpan(*first.zone)};
  int32_t matched = 0, run = 0;
  channel.longest_run = 0;
  ForEachLine(&first, last, [&](const DocLine& line) {
    const auto is_wide = [&line](int32_t left, int32_t right) {
      return left < right && ToQuarterChars(right - left, line.main_font) >= kNarrowestChannel;
    };
    // A line that begins right of the channel's left side shows its margin there instead of white
    // between words. The margin may limit the extent, but the line neither matches nor breaks a
    // run.
    if (channel.left < line.left) {
      if (is_wide(fitted.start, std::min(channel.right, line.left))) {
        fitted.end = std::min(fitted.end, line.left);
      }
      return;
    }
    if (channel.right > line.right) {
      if (is_wide(std::max(channel.left, line.right), fitted.end)) {
        fitted.start = std::max(fitted.start, line.right);
      }
      return;
    }
    const WhiteMarkup* white = ChannelWhiteAt(channel.fitted, line).white;
    if (white == nullptr) {
      run = 0;
      return;
    }
    const DocSpan common = {std::max(fitted.start, white->start), std::min(fitted.end, white->end)};
    // White that would leave under 3 quarter characters is passed over, so a line with an odd gap
    // cannot squeeze the channel to nothing. Whites at 100 to 180 and 120 to 200 give 120 to 180.
    if (!is_wide(common.start, common.end)) return;
    if (white->tab_flags == 0) {
      run = 0;
      return;
    }
    ++matched;
    channel.longest_run = std::max(channel.longest_run, ++run);
    fitted = common;
  });
  // On this way out channel.fitted keeps the caller's value, though longest_run has been
  // overwritten.
  if (fitted.start > fitted.end) return 0;
  channel.fitted = fitted;
  return matched;
}

void BlockColumns(ChannelList& channels, LineBlock& block) {
  const DocLine& first = *block.first_line;
  const int32_t last = block.last_line->number;
  const int32_t text_left = BlockTextLeft(first, last);
  const int32_t text_right = BlockTextRight(first, last);
  for (WhiteChannel& channel : channels) {
    // Set for skipped channels too, because the later steps walk the whole list and go by this
    // flag.
    channel.is_used = false;
    channel.kept_first = Later(channel.first_line, &first);
    channel.kept_last = Earlier(channel.last_line, block.last_line);
    if (channel.kept_first->number > channel.kept_last->number || channel.right < text_left ||
        channel.left > text_right) {
      continue;
    }
    channel.fitted = {channel.left, channel.right};
    channel.is_used = ChannelFitLines(channel, first, last) > 0;
  }
  ChannelsMerge(channels);
  ChannelsValidate(channels, first, last);
  AddColumns(channels, block);
}

}  // namespace dorvane
