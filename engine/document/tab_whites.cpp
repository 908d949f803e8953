/*
 * Marks the white runs in a zone's lines that may be tabs, in two passes. The first takes each
 * line alone: it splits the text into fields at the white runs, flags the runs by what stands
 * beside them and by their width, and links the flagged ones into the line's tab list. The second
 * looks for white channels that run through several lines and adds flags to runs inside them. It
 * builds on the flags of the first pass and leaves the tab lists as they are.
 */
#include "engine/document/tab_whites.h"

#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/document/column_measures.h"
#include "engine/document/page_document.h"
#include "engine/document/white_channels.h"
#include "engine/document/word_patterns.h"

namespace dorvane {
namespace {

using Text = std::span<const DocChar>;

// The text between two white runs, or between one and an end of its line. A line may begin with a
// leader: there is no text before it.
struct Field {
  bool EndsWithComma() const { return !text.empty() && text.back().code == ','; }

  Text text;
  WhiteMarkup* before = nullptr;
  WhiteMarkup* after = nullptr;
  bool is_number = false;
  bool is_null_value = false;
};
using Fields = EngineVector<Field>;

// Gives one field more than the line has white runs, so there is at least one, and for i > 0
// fields[i].before is the run that ends fields[i - 1]. A white run's position is that of the first
// character behind it. A run at the very start of the line therefore gives an empty first field.
void ReadFields(const DocLine& line, Fields& fields) {
  fields.clear();
  ColumnSpan span{.first_position = line.first_position, .start = line.left};
  // The span is carried from call to call: this sets its end, and the loop below moves its start
  // behind the white run just added.
  const auto add = [&](WhiteMarkup* after) {
    span.last_position = after != nullptr ? after->position - 1 : line.last_position;
    span.end = after != nullptr ? after->start : line.right;
    span.white_after = after;
    Field field{.text = ZoneCharacters(*line.zone, span.first_position, span.last_position),
                .before = fields.empty() ? nullptr : fields.back().after,
                .after = after};
    if (!field.text.empty()) {
      field.is_number = NumberFieldInfo(span, line).is_number;
      field.is_null_value = IsNullValueWord(field.text);
    }
    fields.push_back(field);
  };
  for (WhiteMarkup& white : line.whites) {
    add(&white);
    span.first_position = white.position;
    span.start = white.end;
    span.white_before = &white;
  }
  add(nullptr);
}

// What stands before a field: a white run, or the start of the line.
void FlagBefore(const Field& field, TabFlag white_flag, DocLineFlag line_flag, DocLine& line) {
  if (field.before != nullptr)
    field.before->tab_flags |= white_flag;
  else
    line.flags |= line_flag;
}

void FlagNumbers(const Fields& fields, DocLine& line) {
  for (const Field& field : fields) {
    if (!field.is_number) continue;
    const bool is_first = field.before == nullptr;
    // A number with a comma behind it, as "1998," in running text, flags neither of its white
    // runs. At the start of a line it still sets the line's flag.
    if (is_first || !field.EndsWithComma()) {
      FlagBefore(field, kNumberFollows, kStartsWithNumber, line);
    }
    if (field.after != nullptr && !field.EndsWithComma()) field.after->tab_flags |= kNumberPrecedes;
  }
  // A sign that stands apart from its number, as a currency's may.
  for (const Field& field : fields) {
    // In "Total $ 45" the white before 45 already has kNumberFollows. If "$" is in both classes,
    // that white gets kNumberPrecedes too, and the one before "$" gets kNumberFollows. This needs
    // the flags of the loop above. Of two signs in a row only the one next to the number counts,
    // as the fields are taken from left to right.
    if (field.after == nullptr || (field.after->tab_flags & kNumberFollows) == 0 ||
        field.text.size() != 1 || !CharClassTest(field.text[0].code, kNumbering) ||
        !CharClassTest(field.text[0].code, kStandsAlone)) {
      continue;
    }
    field.after->tab_flags |= kNumberPrecedes;
    FlagBefore(field, kNumberFollows, kStartsWithNumber, line);
  }
}

// Measured in quarters of a character, so that one threshold serves all font sizes: 4 is one
// character, 8 is two.
int32_t QuarterWidth(const WhiteMarkup& white) {
  const DocLine& line = *white.line;
  const int32_t font =
      line.has_single_font ? line.main_font : FontAtPosition(*line.zone, white.position);
  return ToQuarterChars(white.end - white.start, font);
}

void FlagFirstField(const Field& first, DocLine& line) {
  constexpr int32_t kWideGap = 8;
  if (first.text.empty()) return;
  if (first.is_null_value) line.flags |= kStartsWithNullValue;
  WhiteMarkup* gap = first.after;
  if (gap == nullptr) return;
  if (first.is_null_value) gap->tab_flags |= kNullValuePrecedes;
  // Numbering makes its gap a label's whatever the width. Roman numerals need two characters of
  // white, because "I" or "mix" may as well be a word.
  if (ClassifyWordPattern(first.text) == WordPattern::kNumbering ||
      (RomanNumeralField(first.text) && QuarterWidth(*gap) >= kWideGap)) {
    gap->tab_flags |= kLabelOrChannel;
  }
}

// Rules stand where they are on the page, lines in their zone.
bool IsCrossedByRule(const WhiteMarkup& white) {
  const DocLine& line = *white.line;
  const DocZone& zone = *line.zone;
  // The middle of the line's height, moved from the zone to the page, as rules are measured there.
  // The rule's x goes the other way, to be compared with the white run.
  const int32_t y =
      line.baseline - DocFontOrDefault(line.main_font).line_height / 2 + zone.text_box.top;
  for (const DocRuleLine& rule : CurrentDocument().page.rule_lines) {
    const int32_t x = rule.centre_x - zone.line_left;
    // The line's middle must lie within the rule's extent: a rule of length 100 centred at 300
    // reaches from 250 to 350.
    if (!rule.is_horizontal && white.start <= x && x <= white.end &&
        2 * std::abs(rule.centre_y - y) <= rule.length) {
      return true;
    }
  }
  return false;
}

bool HasUnderscores(const WhiteMarkup& white) {
  // The underscores must fill at least a quarter of the white run: 20 of 80 is enough.
  return white.leader == '_' &&
         4 * (white.leader_end - white.leader_start) >= white.end - white.start;
}

// A form has lines to write on.
bool IsInForm(const WhiteMarkup& white) {
  constexpr int kLeastGaps = 3;
  if (white.HasLeader() && !HasUnderscores(white)) return false;
  int count = 0;
  for (const WhiteMarkup& gap : white.line->whites) {
    if (QuarterWidth(gap) < 1) continue;
    // The run asked about counts even without underscores, but any other gap without them ends the
    // count. Counting starts at the first gap of the line, not at the one asked about.
    if (&gap != &white && !HasUnderscores(gap)) break;
    ++count;
  }
  return count >= kLeastGaps;
}

void FlagGap(const Field& field, bool has_columns) {
  constexpr int32_t kNarrow = 4, kWide = 8, kVeryWide = 24;
  // Needs a field with white before it, so the caller starts at the second.
  WhiteMarkup& white = *field.before;
  const int32_t width = QuarterWidth(white);
  if (width < kNarrow) return;
  if (IsCrossedByRule(white)) {
    white.tab_flags |= kRuleCrosses | kWideWhite;
  } else if ((has_columns && width >= kVeryWide) || IsInForm(white)) {
    white.tab_flags |= kVeryWideWhite;
  }
  // A bullet behind the gap makes it wide from one character on; other text needs two.
  if (width >= kWide || BulletCharKind(field.text) != BulletKind::kNone) {
    white.tab_flags |= kWideWhite;
  }
}

void FlagNullValues(const Fields& fields) {
  // The first field is left to FlagFirstField, since it has no white before it to flag.
  for (size_t i = 1; i < fields.size(); ++i) {
    const Field& field = fields[i];
    if (!field.is_null_value) continue;
    if (!fields[i - 1].EndsWithComma()) field.before->tab_flags |= kNullValueFollows;
    if (field.after != nullptr) field.after->tab_flags |= kNullValuePrecedes;
  }
}

// Behind one that isn't a tab there is none, unless the line has gaps that can be nothing else.
void ListTabs(DocLine& line) {
  constexpr uint16_t kSureTab = kWideWhite | kVeryWideWhite | kRuleCrosses;
  uint16_t flags = 0;
  for (const WhiteMarkup& white : line.whites) flags |= white.tab_flags;
  // Points to where the next tab is to be written, first the head of the list and then the last
  // tab's next_tab. The null written at the end also gives an empty list when nothing was flagged.
  WhiteMarkup** link = &line.first_tab;
  for (WhiteMarkup& white : line.whites) {
    if (white.tab_flags != 0) {
      *link = &white;
      link = &white.next_tab;
    } else if ((flags & kSureTab) == 0) {
      break;
    }
  }
  *link = nullptr;
}

void TabWhiteFlags(DocZone& zone) {
  constexpr int32_t kNarrow = 4;
  constexpr int kLeastColumns = 3;
  Fields fields;
  for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    // Flags are only ever added further down, so those of an earlier run have to go first.
    line->flags &= ~uint32_t{kStartsWithNumber | kStartsWithNullValue};
    for (WhiteMarkup& white : line->whites) white.tab_flags = 0;
    ReadFields(*line, fields);
    FlagNumbers(fields, *line);
    FlagFirstField(fields[0], *line);
    FlagNullValues(fields);
    const bool has_columns = LineTextRunsIn(*line, line->left, line->right) >= kLeastColumns;
    for (size_t i = 1; i < fields.size(); ++i) FlagGap(fields[i], has_columns);
    // White below one character is no tab, whatever stands beside it. This has to come after the
    // other flags: a narrow gap between a sign and its number must first pass kNumberFollows on to
    // the white before the sign. It has to come before ListTabs, which links whatever still has
    // flags.
    for (WhiteMarkup& white : line->whites) {
      if (QuarterWidth(white) < kNarrow) white.tab_flags = 0;
    }
    ListTabs(*line);
  }
}

// ---- Channels ----

template <typename Visit>
void ForEachLine(const WhiteChannel& channel, Visit visit) {
  for (DocLine* line = channel.first_line;
       line != nullptr && line->number <= channel.last_line->number; line = DocLineNext(*line)) {
    visit(*line);
  }
}

// True when several lines have white there. Where half of the others start behind the channel, it
// stands behind labels.
bool IsTabChannel(const WhiteChannel& channel) {
  constexpr int32_t kLongChannel = 10;
  int32_t white_lines = 0, lines_behind = 0;
  ForEachLine(channel, [&](const DocLine& line) {
    if (ChannelWhiteAt({channel.left, channel.right}, line).white != nullptr)
      ++white_lines;
    else if (line.left >= channel.right)
      ++lines_behind;
  });
  if (white_lines < 2) return false;
  const int32_t lines = channel.last_line->number - channel.first_line->number + 1;
  // The half is taken of all lines in the channel: with 12 lines, 6 must start behind it. Lines
  // whose text runs through the channel count for neither side. The flag set here is what
  // TabChannels looks for later.
  if (lines >= kLongChannel && 2 * lines_behind >= lines) {
    ForEachLine(channel, [&](const DocLine& line) {
      WhiteMarkup* white = ChannelWhiteAt({channel.left, channel.right}, line).white;
      if (white != nullptr) white->tab_flags |= kLabelOrChannel;
    });
  }
  return true;
}

void TabChannels(DocZone& zone) {
  constexpr int32_t kShortestChannel = 3;
  ChannelList kept;
  for (DocLine* line = DocLineFirst(zone); line != nullptr;) {
    const ChannelScanResult scan = ChannelScan(*line, ChannelSpacing::kIgnored);
    if (!scan.HasFound()) break;
    for (const WhiteChannel& channel : scan.channels) {
      const int32_t lines = channel.last_line->number - channel.first_line->number + 1;
      // Ends the loop at the first channel of fewer than three lines, so the order of the scan's
      // channels matters: those listed behind it aren't looked at.
      if (lines < kShortestChannel) break;
      if (IsTabChannel(channel)) ChannelKeep(channel, kept);
    }
    line = DocLineNext(*scan.last_line);
  }
  for (const WhiteChannel& channel : kept) {
    ForEachLine(channel, [&](const DocLine& line) {
      WhiteMarkup* white = ChannelWhiteAt({channel.left, channel.right}, line).white;
      // Standing in a channel isn't enough. The line must be evenly spaced, and the white must
      // belong to a label or have values on both sides; a value on one side alone doesn't do.
      if (white == nullptr || !LineEvenlySpaced(line)) return;
      if ((white->tab_flags & kLabelOrChannel) != 0 ||
          ((white->tab_flags & kValueFollows) != 0 && (white->tab_flags & kValuePrecedes) != 0)) {
        white->tab_flags |= kTabChannel;
      }
    });
  }
}

}  // namespace

void TabWhiteClassify(DocZone& zone) {
  TabWhiteFlags(zone);
  TabChannels(zone);
}

}  // namespace dorvane
