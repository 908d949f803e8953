#include "engine/document/white_channels.h"

#include <algorithm>
#include <utility>

#include "engine/document/word_patterns.h"

namespace dorvane {
namespace {

// DocLine::margins_taken: where channels have passed beside a line. Those with kLabelOrChannel and
// the others keep out of each other's margins.
enum MarginTaken : uint32_t {
  kLeftByLabels = 0x1,
  kLeftByOthers = 0x2,
  kRightByLabels = 0x4,
  kRightByOthers = 0x8,
};

constexpr int32_t kNarrowestMargin = 5, kNarrowestWhite = 5;  // quarter characters

bool IsLabelChannel(const WhiteChannel& channel) {
  return (channel.tab_flags & kLabelOrChannel) != 0;
}

// It would tell nothing new.
bool IsNested(const WhiteChannel& channel, const ChannelList& list) {
  return std::ranges::any_of(list, [&](const WhiteChannel& other) {
    return channel.left < other.right && other.left < channel.right &&
           channel.first_line->number >= other.first_line->number &&
           channel.last_line->number <= other.last_line->number;
  });
}

// ---- How a channel goes on at a line. Each test adds what goes on to `list`. ----

bool StandsApartAlike(const WhiteChannel& channel, const DocLine& line) {
  return ((channel.first_line->flags ^ line.flags) & (kApartLeft | kApartRight)) == 0;
}

bool KeepPart(WhiteChannel part, int32_t narrowest, const DocLine& line, ChannelList& list) {
  if (ToQuarterChars(part.Across(), line.main_font) < narrowest) return false;
  ChannelKeep(part, list);
  return true;
}

// To the left of the line.
bool ChannelLeftClose(WhiteChannel channel, DocLine& line, ChannelList& list) {
  const bool is_label = IsLabelChannel(channel);
  const uint32_t taken = is_label ? kLeftByOthers : kLeftByLabels;
  if (channel.is_margin || (line.margins_taken & taken) != 0 || !StandsApartAlike(channel, line) ||
      line.left <= channel.left) {
    return false;
  }
  const bool is_cut = line.left < channel.right;
  if (is_cut) channel.right = line.left;
  if (!KeepPart(channel, is_cut ? kNarrowestMargin : 0, line, list)) return false;
  line.margins_taken |= is_label ? kLeftByLabels : kLeftByOthers;
  return true;
}

// To the right of the line. Only a line that is a numeral lets the channel behind labels pass.
bool ChannelRightClose(WhiteChannel channel, DocLine& line, ChannelList& list) {
  const bool is_label = IsLabelChannel(channel);
  const uint32_t taken = is_label ? kRightByOthers : kRightByLabels;
  if (channel.is_margin || (line.margins_taken & taken) != 0 || !StandsApartAlike(channel, line) ||
      line.right >= channel.right) {
    return false;
  }
  const auto text = LineCharacters(line);
  if (is_label && (!line.whites.IsEmpty() || ClassifyWordPattern(text) != WordPattern::kNumbering ||
                   !RomanNumeralField(text))) {
    return false;
  }
  const bool is_cut = line.right > channel.left;
  if (is_cut) channel.left = line.right;
  if (!KeepPart(channel, is_cut ? kNarrowestMargin : 0, line, list)) return false;
  line.margins_taken |= is_label ? kRightByLabels : kRightByOthers;
  return true;
}

// Through the white runs within the line.
bool ChannelContinue(WhiteChannel channel, const DocLine& line, ChannelList& list) {
  if (!StandsApartAlike(channel, line)) return false;
  bool goes_on = false;
  for (const WhiteMarkup& white : line.whites) {
    if (white.start > channel.right) break;
    if (white.end < channel.left || (channel.is_margin && white.tab_flags == 0) ||
        ((white.tab_flags ^ channel.tab_flags) & kLabelOrChannel) != 0) {
      continue;
    }
    if (channel.leader == 0 && channel.second_leader == 0) {
      channel.leader = white.leader;
      channel.second_leader = white.second_leader;
    } else if (channel.leader != white.leader || channel.second_leader != white.second_leader) {
      continue;
    }
    WhiteChannel part = channel;
    part.left = std::max(channel.left, white.start);
    part.right = std::min(channel.right, white.end);
    part.is_margin = false;
    part.tab_flags |= white.tab_flags;
    goes_on |= KeepPart(part, kNarrowestWhite, line, list);
  }
  return goes_on;
}

bool GoesOn(const WhiteChannel& channel, DocLine& line, ChannelList& list) {
  const bool left = ChannelLeftClose(channel, line, list);
  const bool right = ChannelRightClose(channel, line, list);
  return ChannelContinue(channel, line, list) || left || right;
}

// ---- The scan ----

class Scan {
 public:
  Scan(ChannelSpacing spacing, bool may_look_ahead)
      : spacing_(spacing), may_look_ahead_(may_look_ahead) {}
  ChannelScanResult Run(DocLine& start);

 private:
  // The next line is nearer than this one is to the line after it, or to the one above.
  static bool IsTightBelow(const DocLine& line);

  DocLine* Walk(DocLine& start);  // where it stopped, null at the end of the zone
  bool FollowTo(DocLine& line);   // false when no channel goes on
  void OpenAt(DocLine& line);
  void Close(const WhiteChannel& channel);
  void TakeRange();
  bool StopsBefore(DocLine& line);
  bool StartsAfreshAt(DocLine& line, int32_t least_lines) const;
  void ExtendUp(const DocLine& start);

  ChannelSpacing spacing_ = ChannelSpacing::kIgnored;
  bool may_look_ahead_ = true;
  bool has_checked_spacing_ = false;
  DocLine* first_line_ = nullptr;
  DocLine* last_line_ = nullptr;
  ChannelList open_;  // they never overlap
  ChannelList found_;
};

bool Scan::IsTightBelow(const DocLine& line) {
  const DocLine* above = DocLinePrev(line);
  const DocLine* below = DocLineNext(line);
  if (above == nullptr || below == nullptr) return false;
  const int32_t gap = below->baseline - line.baseline;
  if (gap >= line.baseline - above->baseline) return false;
  const DocLine* next = DocLineNext(*below);
  return LineEvenlySpaced(*below) || (next != nullptr && gap < next->baseline - below->baseline);
}

ChannelScanResult Scan::Run(DocLine& start) {
  for (DocLine* line = &start;;) {
    line = Walk(*line);
    for (const WhiteChannel& channel : std::exchange(open_, {})) Close(channel);
    if (!found_.empty()) break;
    if (line == nullptr) return {};
    has_checked_spacing_ = false;
  }
  TakeRange();
  ExtendUp(start);
  return {first_line_, last_line_, std::move(found_)};
}

DocLine* Scan::Walk(DocLine& start) {
  for (DocLine* line = &start; line != nullptr; line = DocLineNext(*line)) {
    const WhiteMarkup* white = line->whites.first;
    const bool has_label = white != nullptr && (white->tab_flags & kLabelOrChannel) != 0;
    line->margins_taken = has_label ? uint32_t{kLeftByOthers} : 0;
    if (!open_.empty()) {
      TakeRange();
      if (spacing_ == ChannelSpacing::kWatched && StopsBefore(*line)) return line;
      if (!FollowTo(*line)) return line;
    }
    OpenAt(*line);
  }
  return nullptr;
}

bool Scan::FollowTo(DocLine& line) {
  ChannelList next;
  for (const WhiteChannel& channel : open_) {
    WhiteChannel longer = channel;
    longer.last_line = &line;
    if (!GoesOn(longer, line, next)) Close(channel);
  }
  open_ = std::move(next);
  return !open_.empty();
}

void Scan::OpenAt(DocLine& line) {
  const auto open_at = [&](int32_t left, int32_t right, const WhiteMarkup* white) {
    if (std::ranges::any_of(open_, [&](const WhiteChannel& other) {
          return left < other.right && other.left < right;
        })) {
      return;
    }
    WhiteChannel channel;
    channel.left = left;
    channel.right = right;
    channel.first_line = channel.last_line = &line;
    channel.tab_flags = white != nullptr ? white->tab_flags : 0;
    channel.is_margin = white == nullptr;
    ChannelKeep(channel, open_);
  };
  const DocSpan words = ZoneWordSpan(*line.zone);
  if (words.start < line.left) open_at(words.start, line.left, nullptr);
  for (const WhiteMarkup* tab = line.first_tab; tab != nullptr; tab = tab->next_tab) {
    if (tab->position > line.first_position && tab->position <= line.last_position) {
      open_at(tab->start, tab->end, tab);
    }
  }
  if (line.right < words.end) open_at(line.right, words.end, nullptr);
}

void Scan::Close(const WhiteChannel& channel) {
  if (!channel.is_margin && !IsNested(channel, found_)) ChannelKeep(channel, found_);
}

void Scan::TakeRange() {
  first_line_ = last_line_ = nullptr;
  for (const ChannelList* list : {&open_, &found_}) {
    for (const WhiteChannel& channel : *list) {
      if (first_line_ == nullptr || channel.first_line->number < first_line_->number) {
        first_line_ = channel.first_line;
      }
      if (last_line_ == nullptr || channel.last_line->number > last_line_->number) {
        last_line_ = channel.last_line;
      }
    }
  }
}

// Another table may begin where the lines change their distance.
bool Scan::StopsBefore(DocLine& line) {
  const bool is_last = DocLineNext(line) == nullptr;
  const bool is_even = LineEvenlySpaced(line);
  if (!has_checked_spacing_) {
    has_checked_spacing_ =
        is_last || is_even || !(IsTightBelow(line) || (may_look_ahead_ && StartsAfreshAt(line, 1)));
    return !has_checked_spacing_;
  }
  const DocLine* above = DocLinePrev(line);
  if (above != nullptr && !LineEvenlySpaced(*above)) return true;
  if (is_last || is_even) return false;
  const int32_t lines = std::max(last_line_->number - first_line_->number, 2);
  return IsTightBelow(line) || (may_look_ahead_ && StartsAfreshAt(line, lines));
}

// A scan that began here would find more channels that run all the way.
bool Scan::StartsAfreshAt(DocLine& line, int32_t least_lines) const {
  const auto count_whole = [](const ChannelList& list, const DocLine* first, const DocLine* last) {
    return std::ranges::count_if(list, [&](const WhiteChannel& channel) {
      return channel.first_line == first && channel.last_line == last;
    });
  };
  const ChannelScanResult result = Scan(ChannelSpacing::kWatched, false).Run(line);
  return result.HasFound() && result.first_line == &line &&
         result.last_line->number - line.number >= least_lines &&
         count_whole(result.channels, result.first_line, result.last_line) >
             count_whole(open_, first_line_, last_line_);
}

// The first lines of a table may have nothing in some of its columns.
void Scan::ExtendUp(const DocLine& start) {
  const bool watches = spacing_ == ChannelSpacing::kWatched;
  DocLine* below = last_line_;
  for (DocLine* line = DocLinePrev(*below); line != nullptr && line->number >= start.number;
       below = line, line = DocLinePrev(*line)) {
    const DocLine* above = DocLinePrev(*line);
    const int32_t gap_above = above != nullptr ? line->baseline - above->baseline : 0;
    const bool is_skipped =
        watches && ((below != last_line_ && !LineEvenlySpaced(*below)) ||
                    (below->baseline - line->baseline > gap_above && !LineEvenlySpaced(*line)));
    bool is_extended = false;
    if (!is_skipped) {
      ChannelList extended;
      std::erase_if(found_, [&](const WhiteChannel& channel) {
        WhiteChannel longer = channel;
        longer.first_line = line;
        return channel.first_line == below && GoesOn(longer, *line, extended);
      });
      for (const WhiteChannel& channel : extended) ChannelKeep(channel, found_);
      is_extended = !extended.empty();
    }
    if (line->number >= first_line_->number) continue;
    if (!is_extended) break;
    first_line_ = line;
  }
}

}  // namespace

void ChannelKeep(const WhiteChannel& channel, ChannelList& list) {
  list.insert(std::ranges::lower_bound(list, channel.left, {}, &WhiteChannel::left), channel);
}

ChannelScanResult ChannelScan(DocLine& start, ChannelSpacing spacing) {
  return Scan(spacing, true).Run(start);
}

SpanningWhite ChannelWhiteAt(DocSpan channel, const DocLine& line) {
  SpanningWhite result;
  if (line.left >= channel.end || line.right <= channel.start) return result;
  for (WhiteMarkup& white : line.whites) {
    if (white.start > channel.start) break;
    result.passes_label |= (white.tab_flags & kLabelOrChannel) != 0;
    if (white.end < channel.end) continue;
    result.white = &white;
    break;
  }
  return result;
}

}  // namespace dorvane
