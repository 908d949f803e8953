/*
 * Judges whether a paragraph ends at a line where a group member ends. LineStartVote wraps the
 * member in a LineEnd, runs the weighted tests of kFeatureVotes on it and adds up one sum for
 * flush and one for ragged text, which end as the two votes stored in the member. MemberVote later
 * picks one of these, so it needs LineStartVote to have run. JustifyVote guesses the justification
 * from the right edges, and LabelledEndVote gives a quicker verdict from a few of the same tests.
 * The tests change nothing and can call each other.
 */
#include "engine/document/paragraph_votes.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/classify/character_codes.h"
#include "engine/classify/quote_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/format_analysis.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/paragraph_indent.h"
#include "engine/document/word_patterns.h"

namespace dorvane {
namespace {

// What the tests look at. Neighbours are null at the ends of the zone.
struct LineEnd {
  // Fields are initialised in the order of their declaration, so `line` must stay declared before
  // the neighbours and `next` before `after_next`. The references need the member to outlive this
  // object.
  explicit LineEnd(const LineGroupMember& member)
      : paragraph(*member.paragraph),
        line(*member.line),
        zone(*member.line->zone),
        group(*member.group),
        below(DocLineNext(line)),
        next(DocLineNextActive(line)),
        after_next(next != nullptr ? DocLineNextActive(*next) : nullptr),
        previous(DocLinePrevActive(line)) {}

  bool IsFirst() const { return group.first_line == &line; }
  const FuzzyAverage* Average(FuzzyType type) const { return paragraph.Average(type); }
  int32_t QuarterChars(int32_t count) const { return QuarterCharsToTenthMm(count, line.main_font); }
  // Sizes are counted in quarter characters of the line's main font, so Chars(2) asks for 8 of
  // them.
  int32_t Chars(int32_t count) const { return QuarterChars(4 * count); }
  int32_t Width() const { return line.Across(); }
  int32_t Centre() const { return (line.left + line.right) / 2; }

  const PpdRecord& paragraph;
  const DocLine& line;
  const DocZone& zone;
  const LineGroup& group;
  const DocLine* below;  // may lie in a block
  const DocLine* next;   // this and the next two: active
  const DocLine* after_next;
  const DocLine* previous;
};

int32_t HeightOf(int32_t font) {
  const int32_t height = DocFontOrDefault(font).line_height;
  // At least 1 in every case, since callers divide by it. A font without a height borrows that of
  // font 0.
  return height > 0 ? height : std::max(DocFontOrDefault(0).line_height, 1);
}

uint8_t LastCode(const DocLine& line) {
  const auto characters = LineCharacters(line);
  // An empty line gives 0, so callers can test the code without asking first.
  return characters.empty() ? 0 : characters.back().code;
}
uint8_t FirstCode(const DocLine& line) {
  const auto characters = LineCharacters(line);
  return characters.empty() ? 0 : characters.front().code;
}

bool HasAll(const DocLine& line, uint32_t flags) {
  return (line.flags & flags) == flags;
}
bool HasAny(const DocLine* line, uint32_t flags) {
  // Takes a pointer so that a neighbour beyond the zone's end simply has no flags.
  return line != nullptr && (line->flags & flags) != 0;
}

template <typename... Codes>
bool IsAnyOf(uint8_t code, Codes... codes) {
  return ((code == static_cast<uint8_t>(codes)) || ...);
}

// ---- The tests: 0 to 100 percent of their weight, or kJoins ----

constexpr int32_t kJoins = 65535;  // the next line goes on, unless something else was found before
constexpr int32_t kLeastGap = 8;

int32_t NextLineInactive(const LineEnd& end) {
  // Has to look at `below`: `next` skips inactive lines and would never show one.
  return HasAny(end.below, kLineInactive) ? 100 : 0;
}

int32_t NextLineBulleted(const LineEnd& end) {
  if (end.below == nullptr) return 0;
  const DocLine& next = *end.below;
  const auto word = LineFirstWord(next);
  const bool has_bullet = BulletCharKind(word) != BulletKind::kNone;
  if (!has_bullet && ClassifyWordPattern(word) == WordPattern::kNone) return 0;
  if (has_bullet || next.whites.IsEmpty()) return 100;
  const WhiteMarkup& white = *next.whites.first;
  // Without a bullet, the gap behind the label decides. A gap of 12 gives 50 if a capital follows
  // and 25 if not, which is 250 or 125 points at a weight of 500.
  const int32_t score = LinearInterpolate(white.end - white.start, 0, 24, 100);
  const auto rest = ZoneCharacters(end.zone, white.position, next.last_position);
  const bool starts_afresh = !rest.empty() && CharClassTest(rest[0].code, kCapital);
  return starts_afresh ? score : score / 2;
}

int32_t LineEndJoins(const LineEnd& end) {
  const uint8_t last = LastCode(end.line);
  const bool is_running_text = HasAll(end.line, kEvenlySpaced) && !HasAll(end.line, kListItem);
  // A comma in a list item or in an unevenly spaced line proves nothing, unless the zone is
  // numbered.
  if (last == ',' && (is_running_text || (end.zone.state & kZoneNumbered) != 0)) return kJoins;
  const LineAttrEvent* event = end.line.events.last;
  return last == kEmDash || (event != nullptr && event->tag == 'H') ? kJoins : 0;
}

int32_t NextLineChangesCase(const LineEnd& end) {
  constexpr int kFewPercent = 10, kMostPercent = 80;
  if (end.next == nullptr) return 0;
  const DocLine &line = end.line, &next = *end.next;
  // Besides settling these cases, this keeps empty lines away from the divisions by CharCount
  // below.
  if (next.has_lead_box || IsHeaderKind(end.zone.kind) || IsFooterKind(end.zone.kind) ||
      line.CharCount() < 1 || next.CharCount() < 1 || LastCode(line) == ':' ||
      (end.zone.state & kZoneNumbered) != 0) {
    return 100;
  }
  const int small = LineSmallLetterCount(line) * 100 / line.CharCount();
  const int next_small = LineSmallLetterCount(next) * 100 / next.CharCount();
  // The order of the lines doesn't matter: 5 percent small letters above 85 counts the same as 85
  // above 5.
  const auto [less, more] = std::minmax(small, next_small);
  const bool changes_case = less < kFewPercent && more > kMostPercent;
  const bool both_begin_with_numbers =
      CharClassTest(FirstCode(line), kNumbering) && CharClassTest(FirstCode(next), kNumbering);
  return changes_case || both_begin_with_numbers ? 100 : 0;
}

int32_t NextLineFontChange(const LineEnd& end) {
  if (end.next == nullptr) return 0;
  const DocFont& font = DocFontOrDefault(end.line.main_font);
  const DocFont& next_font = DocFontOrDefault(end.next->main_font);
  const auto is_bold = [](const DocFont& tested) {
    return tested.style == DocFontStyle::kBold || tested.style == DocFontStyle::kBoldItalic;
  };
  if (end.line.has_single_font && end.next->has_single_font) {
    if (font.face_class != next_font.face_class) return 100;
    // A change between plain and italic isn't enough, as bold has to be on one side.
    if (font.style != next_font.style && (is_bold(font) || is_bold(next_font))) return 100;
  }
  // A size difference of 1 gives 0 and one of 2 gives 100.
  return LinearInterpolate(2 * std::abs(font.point_size - next_font.point_size), 2, 4, 100);
}

// Both begin with labels, and behind wide gaps their texts stand below each other.
int32_t NextLineIsRow(const LineEnd& end) {
  if (end.next == nullptr || AlignDiff(end.line.left, end.next->left, false, end.line) != 0) {
    return 0;
  }
  for (const WhiteMarkup& white : end.line.whites) {
    if ((white.tab_flags & kVeryWideWhite) == 0) continue;
    for (const WhiteMarkup& other : end.next->whites) {
      const bool is_wide = (other.tab_flags & kVeryWideWhite) != 0;
      if (is_wide && AlignDiff(white.end, other.end, false, end.line) == 0) return 100;
    }
  }
  return 0;
}

// Speech is answered in a paragraph of its own.
int32_t NextLineAnswers(const LineEnd& end) {
  const auto characters = LineCharacters(end.line);
  // Two characters are needed, because the one before the quote is read as well.
  if (end.next == nullptr || characters.size() < 2) return 0;
  const bool ends_speech = CodeClosesQuote(characters.back().code) &&
                           CharClassTest(characters[characters.size() - 2].code, kSentenceEnd);
  return ends_speech && CodeOpensQuote(FirstCode(*end.next)) ? 100 : 0;
}

int32_t SentenceEnd(const LineEnd& end) {
  const uint8_t last = LastCode(end.line);
  const bool closes_quote = CodeClosesQuote(last);
  // Goes beyond 100 when a closing quote meets an opening one: 50 + 100 = 150, or 300 points at a
  // weight of 200. A full stop alone gives 100 points, which VoteOf still takes for a paragraph
  // that goes on.
  int32_t score =
      closes_quote || CharClassTest(last, kSentenceEnd) || IsAnyOf(last, ')', ':', ']', '}') ? 50
                                                                                             : 0;
  if (end.next != nullptr && CodeOpensQuote(FirstCode(*end.next))) score += closes_quote ? 100 : 50;
  return score;
}

// Full lines at the indent may be a quotation that is set apart.
int32_t NextLineIndented(const LineEnd& end) {
  const int32_t indent = end.zone.paragraph_indent;
  if (indent == kDocUnset || end.next == nullptr) return 0;
  const auto is_indented = [indent](const DocLine& line) {
    return AlignDiff(line.left, indent, false, line) == 0;
  };
  if (!is_indented(*end.next)) return 0;
  // SentenceEnd is also above 0 when the next line opens a quote, so then the indent counts as a
  // new paragraph even behind a full line.
  const bool may_go_on = is_indented(end.line) && IsLineFull(end.line) && SentenceEnd(end) == 0;
  return may_go_on ? 0 : 100;
}

int32_t ListLineBreak(const LineEnd& end) {
  constexpr uint32_t kItem = kEvenlySpaced | kListItem;
  const DocLine& line = end.line;
  const bool is_spaced = HasAll(line, kEvenlySpaced);
  // The order of the tests matters: an evenly spaced item ends here whatever follows, and only
  // then does the next line get its say. Further down, the next line is missing or not evenly
  // spaced.
  if (HasAll(line, kItem)) return 100;
  if (end.next != nullptr && HasAll(*end.next, kEvenlySpaced)) {
    return !is_spaced && HasAll(*end.next, kItem) ? 100 : 0;
  }
  // Lines that fill two thirds of the zone are too long for a loose list: a width of 60 in a span
  // of 90 gives 180 against 180 and returns 0.
  if (end.Width() * 3 >= ZoneLineSpan(end.zone) * 2 || LineStartsWithMarker(line)) return 0;
  const DocLine* above = DocLinePrev(line);
  const int32_t last_number = DocLineLast(end.zone)->number;
  if (above != nullptr) return last_number > 1 && !HasAll(*above, kEvenlySpaced) ? 100 : 0;
  const bool stands_apart =
      end.below != nullptr && end.below->baseline - line.baseline > HeightOf(line.largest_font);
  return last_number == 1 && stands_apart ? 100 : 0;
}

int32_t SpacingSoFar(const LineEnd& end) {
  const FuzzyAverage* spacing = end.Average(FuzzyType::kLineSpacing);
  // Without an average the distance to the line above stands in, so `previous` must not be null
  // then. GapExceedsSpacing tests it before calling.
  return spacing != nullptr ? FuzzyAverageMean(*spacing)
                            : end.line.baseline - end.previous->baseline;
}

int32_t GapExceedsSpacing(const LineEnd& end) {
  if (end.next == nullptr || end.previous == nullptr) return 0;
  const int32_t half = HeightOf(end.line.largest_font) / 2;
  const int32_t gap = end.next->baseline - end.line.baseline;
  // With a height of 40, `half` is 20; a gap of 58 after a spacing of 44 exceeds it by 14, halfway
  // from 8 to 20, and gives 50. For tiny heights the range would turn round, so they give 0.
  return half < kLeastGap ? 0 : LinearInterpolate(gap - SpacingSoFar(end), kLeastGap, half, 100);
}

int32_t GapGrows(const LineEnd& end) {
  if (end.next == nullptr || end.after_next == nullptr) return 0;
  const int32_t most = HeightOf(end.next->largest_font) * 3 / 4;
  const int32_t gap = end.next->baseline - end.line.baseline;
  const int32_t next_gap = end.after_next->baseline - end.next->baseline;
  // Both gaps must be near a full line, or parts of the same line could pass for a change. With a
  // height of 40 the floor is 30; gaps of 60 and then 41 differ by 19, halfway from 8 to 30, which
  // at a weight of 900 makes 450 points.
  if (most < kLeastGap || gap < most || next_gap < most) return 0;
  return LinearInterpolate(gap - next_gap, kLeastGap, most, 100);
}

// Indented or outdented against the lines of the paragraph, or against those of the zone.
int32_t IndentBreak(const LineEnd& end) {
  constexpr int32_t kLeastIndent = 12;
  if (end.next == nullptr) return 0;
  const int32_t left = end.next->left;
  if (!end.IsFirst()) {
    const FuzzyAverage* lines = end.Average(FuzzyType::kOtherLinesLeft);
    if (lines == nullptr) return 0;
    const int32_t most = std::max(end.Chars(2), kLeastIndent);
    // Measured from the outermost left edges, not from the mean, so lines that already vary leave
    // more room. With edges from 100 to 104 and two characters being 40 wide, a next line at 130
    // lies halfway from 116 to 144 and gives 50.
    return left >= FuzzyAverageMean(*lines)
               ? LinearInterpolate(left, lines->max + kLeastIndent, lines->max + most, 100)
               : LinearInterpolate(left, lines->min - kLeastIndent, lines->min - most, 100);
  }
  const FuzzyAverage* usual = end.zone.dominant_left;
  const FuzzyAverage* first = end.Average(FuzzyType::kFirstLineLeft);
  // After a first line there are no other lines to compare with, so both this line and the next
  // must begin clearly to the right of the zone's usual edge.
  if (usual == nullptr || FaValueAccepts(left, *usual) || left <= FuzzyAverageMean(*usual) ||
      first == nullptr || FaCompatible(first, usual) ||
      FuzzyAverageMean(*first) <= FuzzyAverageMean(*usual)) {
    return 0;
  }
  constexpr int32_t kLongRun = 5;
  int32_t run = 0;
  for (const DocLine* line = end.next; HasAny(line, kEvenlySpaced) && run < kLongRun;
       line = DocLineNext(*line)) {
    ++run;
  }
  // The fewer evenly spaced lines follow, the higher the score: a run of 0 gives 25, one of 5
  // gives 0. It doubles when the next line begins where this one did, so this branch reaches 50 at
  // most.
  const int32_t score = LinearInterpolate(run, kLongRun, 0, 25);
  return FaValueAccepts(left, *first) ? 2 * score : score;
}

int32_t NextAtFirstIndent(const LineEnd& end) {
  const FuzzyAverage* first = end.Average(FuzzyType::kFirstLineLeft);
  const FuzzyAverage* others = end.Average(FuzzyType::kOtherLinesLeft);
  // Both slots can point to one average; then there is no first indent to return to.
  if (first == nullptr || others == nullptr || first == others || end.below == nullptr) return 0;
  const int32_t left = end.below->left;
  return FaValueAccepts(left, *first) && !FaValueAccepts(left, *others) ? 100 : 0;
}

int32_t FirstLineLeftOfCentre(const LineEnd& end) {
  if (!end.IsFirst()) return 0;
  // Weak up to 10 characters left of the middle, full from 40 on; 25 characters give 50.
  const int32_t distance = ZoneLineSpan(end.zone) / 2 - end.Centre();
  return distance > end.Chars(10) ? LinearInterpolate(distance, end.Chars(10), end.Chars(40), 100)
                                  : 0;
}

int32_t NextStartsFarLeft(const LineEnd& end) {
  if (end.next == nullptr) return 0;
  return LinearInterpolate(end.line.left - end.next->left, end.Width() / 2, end.Width(), 100);
}

int32_t NextStartsRightOfCentre(const LineEnd& end) {
  if (end.next == nullptr) return 0;
  return LinearInterpolate(end.next->left - end.Centre(), 0, end.next->Across(), 100);
}

// The last word of the line goes on in the next one.
bool EndsInsideWord(const DocLine& line) {
  const auto characters = LineCharacters(line);
  if (characters.empty()) return false;
  const uint8_t last = characters.back().code;
  // Behind a small letter no hyphen is among the characters, so LineEndsHyphenated has to tell.
  if (CharClassTest(last, kSmallLetter)) return LineEndsHyphenated(line);
  if (!IsAnyOf(last, '-', kEmDash, kSoftHyphen) || characters.size() < 2) return false;
  const WhiteMarkup* white = line.whites.last;
  // A dash with a gap before it is punctuation between words, not a divided word.
  const bool stands_alone = white != nullptr && white->position >= line.last_position;
  return !stands_alone && CharClassTest(characters[characters.size() - 2].code, kSmallLetter);
}

int32_t HyphenContinues(const LineEnd& end) {
  constexpr int32_t kRatherNot = 50;
  if (!EndsInsideWord(end.line)) return 0;
  constexpr int32_t (*kBreaks[])(const LineEnd&) = {
      GapExceedsSpacing,       GapGrows,          IndentBreak,          NextStartsFarLeft,
      NextStartsRightOfCentre, NextAtFirstIndent, FirstLineLeftOfCentre};
  // The layout can overrule the hyphen: one of these tests above 50 makes the result 0, which
  // leaves the decision to the other votes.
  const bool breaks =
      std::ranges::any_of(kBreaks, [&end](auto* test) { return test(end) > kRatherNot; });
  return breaks ? 0 : kJoins;
}

int32_t RaggedWordWouldFit(const LineEnd& end) {
  const FuzzyAverage* fit = end.Average(FuzzyType::kRightFit);
  if (end.previous == nullptr || end.next == nullptr || fit == nullptr ||
      HasAll(end.line, kObstacleRight) || end.line.right >= fit->min) {
    return 0;
  }
  // LineFitWidth tells how far the line would reach with the next line's first word. If that stays
  // below what other lines allow, the break wasn't forced; 7 characters of spare room give 100.
  const int32_t width = LineFitWidth(end.line);
  if (width >= fit->max) return 0;
  return LinearInterpolate(width, fit->max, fit->max - QuarterCharsToTenthMm(4 * 7, fit->font),
                           100);
}

int32_t RaggedNextStartsRight(const LineEnd& end) {
  if (end.next == nullptr || HasAll(end.line, kObstacleRight)) return 0;
  const FuzzyAverage* fit = end.Average(FuzzyType::kRightFit);
  const DocLine& next = *end.next;
  // The next line begins where the lines of this paragraph already end, so it can't be their
  // continuation.
  if (next.left >= (fit != nullptr ? std::min(fit->extra, fit->min) : end.line.right)) return 100;
  // Where the last word of the next line begins. If even that lies beyond the paragraph's right
  // limit, the next line belongs to wider text.
  const int32_t last_word = next.whites.IsEmpty() ? next.left : next.whites.last->end;
  const int32_t distance =
      last_word - (fit != nullptr ? std::max(fit->extra, fit->max) : LineFitWidth(end.line));
  return distance > 0 ? LinearInterpolate(distance, 0, end.Chars(3), 100) : 0;
}

int32_t FlushShorterThanPrevious(const LineEnd& end) {
  constexpr int32_t kLeast = 12;
  if (end.previous == nullptr || end.Average(FuzzyType::kFlushRight) == nullptr ||
      HasAll(end.line, kObstacleRight)) {
    return 0;
  }
  const int32_t distance = end.previous->right - end.line.right;
  const int32_t most = end.QuarterChars(6);
  // With `most` at 42, a line that ends 27 before the one above is halfway from 12 to 42 and gives
  // 50. The lower bound is never above the upper one, also in very small fonts.
  return distance > kLeast ? LinearInterpolate(distance, std::min(most, kLeast), most, 100) : 0;
}

int32_t FlushNextLonger(const LineEnd& end) {
  // An obstacle beside this line or the one above cuts the lines short, so a longer next line
  // means nothing.
  if (end.next == nullptr || HasAll(end.line, kObstacleRight) ||
      HasAny(DocLinePrev(end.line), kObstacleRight)) {
    return 0;
  }
  const FuzzyAverage* flush = end.Average(FuzzyType::kFlushRight);
  const int32_t mean = flush != nullptr ? FuzzyAverageMean(*flush) : end.line.right;
  const int32_t longest = flush != nullptr ? flush->max : end.line.right;
  const int32_t most = mean + end.QuarterChars(10);
  return LinearInterpolate(end.next->right, std::min(most, longest), most, 100);
}

// The gap below against the one above, in percent of a line height.
int32_t GapChange(const LineEnd& end) {
  if (end.IsFirst() || end.next == nullptr || end.previous == nullptr) return 0;
  const int32_t below =
      100 * (end.line.baseline - end.next->baseline) / HeightOf(end.next->largest_font);
  const int32_t above =
      100 * (end.line.baseline - end.previous->baseline) / HeightOf(end.line.largest_font);
  // The two values have opposite signs, so their sum is the difference. With a height of 40, a gap
  // of 60 below gives -150 and one of 40 above gives 100: a change of 50 out of 75. A gap that
  // shrinks counts like one that grows.
  return LinearInterpolate(std::abs(below + above), 0, 75, 100);
}

int32_t LargeGap(const LineEnd& end) {
  if (end.next == nullptr) return 0;
  const int32_t height = HeightOf(end.line.largest_font);
  // With a height of 40 the score starts at 120 and is full at 240, so a gap of 180 gives 50.
  return LinearInterpolate(end.next->baseline - end.line.baseline, 3 * height, 6 * height, 100);
}

int32_t LastLineShort(const LineEnd& end) {
  // Meant for the end of the zone, where tests that need a next line return 0.
  if (end.next != nullptr || end.previous == nullptr) return 0;
  const int32_t distance = end.previous->right - end.line.right;
  return distance >= 1 ? LinearInterpolate(distance, end.Chars(1), end.Chars(12), 100) : 0;
}

// The line spacing of the paragraph above, in percent of a line height; 0 when there is none.
int32_t SpacingAbove(const LineEnd& end) {
  if (end.previous == nullptr) return 0;
  int32_t spacing = 0, last_number = -1;
  for (const LineGroup* group = end.zone.groups;
       group != nullptr && group->first_line->number <= end.previous->number; group = group->next) {
    for (const LineGroupMember* member = group->members; member != nullptr; member = member->next) {
      // Single-line members have no line spacing of their own, and members that end no later than
      // one already seen add nothing. The search stops when one reaches the line above; otherwise
      // the last usable spacing stands.
      if (member->line == group->first_line || member->line->number <= last_number) continue;
      last_number = member->line->number;
      const FuzzyAverage* average = member->paragraph->Average(FuzzyType::kLineSpacing);
      const int32_t height = HeightOf(member->line->largest_font);
      if (average == nullptr || FuzzyAverageMean(*average) < height) continue;
      spacing = 100 * FuzzyAverageMean(*average) / height;
      if (last_number >= end.previous->number) return spacing;
    }
  }
  return spacing;
}

int32_t GapAfterFirstLine(const LineEnd& end) {
  if (!end.IsFirst() || end.next == nullptr) return 0;
  const int32_t above = SpacingAbove(end);
  if (above == 0) return 0;
  const int32_t gap =
      100 * (end.next->baseline - end.line.baseline) / HeightOf(end.line.largest_font);
  // The gap must be a whole line height wider than the spacing above. With a height of 40 and a
  // spacing of 110, a gap of 84 makes 210 and passes, one of 83 makes 207 and doesn't.
  return gap - above >= 100 ? 100 : 0;
}

bool IsUnderlinedAtStart(const DocLine& line) {
  bool is_underlined = false;
  for (const LineAttrEvent& event : line.events) {
    // Relies on events in order of position. Each 'U' switches underlining over, so an odd number
    // of them up to the first character means underlined.
    if (event.position > line.first_position) break;
    if (event.tag == 'U') is_underlined = !is_underlined;
  }
  return is_underlined;
}

// A heading in a style of its own.
int32_t FirstLineEmphasis(const LineEnd& end) {
  if (!end.IsFirst() || end.below == nullptr) return 0;
  // These flags speak for the whole line above, while the style below is read at its first
  // character.
  const bool is_bold = HasAll(end.line, kLineBold), is_italic = HasAll(end.line, kLineItalic);
  const DocFontStyle next_style =
      DocFontOrDefault(FontAtPosition(end.zone, end.below->first_position)).style;
  if (is_bold || is_italic) {
    const DocFontStyle style = !is_bold    ? DocFontStyle::kItalic
                               : is_italic ? DocFontStyle::kBoldItalic
                                           : DocFontStyle::kBold;
    if (next_style != style) return 100;
  }
  return HasAll(end.line, kLineUnderlined) && !IsUnderlinedAtStart(*end.below) ? 100 : 0;
}

int32_t SingleTextPiece(const LineEnd& end) {
  // One piece of text gives 100 and two or more give 0. Its 400 points need help from another test
  // to make the break certain.
  return LinearInterpolate(LineTextRunsIn(end.line, end.line.left, end.line.right), 2, 1, 100);
}

// The weight is what a result of 100 adds. The two switches keep tests about one kind of right
// edge out of the other sum.
struct FeatureVote {
  int32_t (*test)(const LineEnd& end);
  int32_t weight;
  bool for_flush = true;
  bool for_ragged = true;
};

// Cheap and decisive tests come first: the vote ends as soon as it is certain.
constexpr FeatureVote kFeatureVotes[] = {
    {NextLineInactive, 500},
    {NextLineBulleted, 500},
    {LineEndJoins, 500},
    {NextLineChangesCase, 500},
    {NextLineFontChange, 400},
    {NextLineIsRow, 500},
    {NextLineAnswers, 500},
    {SentenceEnd, 200},
    {NextLineIndented, 500},
    {ListLineBreak, 500},
    {HyphenContinues, 500},
    {RaggedWordWouldFit, 500, false, true},
    {RaggedNextStartsRight, 500, false, true},
    {FlushShorterThanPrevious, 500, true, false},
    {FlushNextLonger, 500, true, false},
    {GapChange, 500},
    {GapExceedsSpacing, 500},
    {GapGrows, 900},
    {IndentBreak, 500},
    {LargeGap, 500},
    {LastLineShort, 500},
    {FirstLineLeftOfCentre, 200},
    {GapAfterFirstLine, 300},
    {FirstLineEmphasis, 250},
    {NextAtFirstIndent, 300},
    {SingleTextPiece, 400},
    {NextStartsFarLeft, 400},
    {NextStartsRightOfCentre, 400},
};

// In points: below 200 the paragraph goes on, from 500 on a new one is certain. Tests with a
// weight of 500 or more can therefore decide alone.
constexpr int32_t kUncertain = 200, kCertain = 500;

int32_t VoteOf(int32_t score) {
  if (score < kUncertain) return kParagraphGoesOn;
  return score >= kCertain ? kNewParagraph : score;
}

}  // namespace

void LineStartVote(LineGroupMember& member) {
  const LineEnd end(member);
  const Justification justification = member.paragraph->justification;
  int32_t flush = 0, ragged = 0;
  for (const FeatureVote& vote : kFeatureVotes) {
    // A decided record skips the tests of the other justification, so the sum for that one stays
    // incomplete; MemberVote and the search read the matching vote.
    if ((justification == Justification::kFlush && !vote.for_flush) ||
        (justification == Justification::kRagged && !vote.for_ragged)) {
      continue;
    }
    const int32_t result = vote.test(end);
    if (result == kJoins) {
      // A sign that the text goes on ends the vote while both sums are 0. Once points have been
      // found it is ignored, so the order of the table decides which evidence gets in first.
      if (flush == 0 && ragged == 0) break;
      continue;
    }
    const int32_t score = (vote.weight * result + 50) / 100;
    if (result > 0 && vote.for_flush) flush += score;
    if (result > 0 && vote.for_ragged) ragged += score;
    // The sum that won't be read counts as certain, so a decided record needs just one sum to
    // reach 500.
    const bool flush_is_certain = flush >= kCertain || justification == Justification::kRagged;
    const bool ragged_is_certain = ragged >= kCertain || justification == Justification::kFlush;
    if (flush_is_certain && ragged_is_certain) break;
  }
  member.flush_vote = VoteOf(flush);
  member.ragged_vote = VoteOf(ragged);
}

int32_t MemberVote(const LineGroupMember& member) {
  const int32_t flush = member.flush_vote, ragged = member.ragged_vote;
  switch (member.paragraph->justification) {
    case Justification::kFlush:
      return flush;
    case Justification::kRagged:
      return ragged;
    case Justification::kUndecided:
      break;
  }
  // For an undecided record the flush vote comes first. The ragged one is used when flush is below
  // 1: 0 and 300 give 300.
  if (flush == ragged || flush >= 1) return flush;
  return ragged > 0 ? ragged : kNotVoted;
}

Justification JustifyVote(const LineGroupMember& member) {
  const DocLine& last = *member.line;
  const auto quarter_chars = [&last](int32_t count) {
    return QuarterCharsToTenthMm(count, last.main_font);
  };
  const FuzzyAverage* flush = member.paragraph->Average(FuzzyType::kFlushRight);
  // Ends that vary by more than four characters rule out flush text before the lines are looked
  // at.
  if (flush != nullptr && flush->max - flush->min > quarter_chars(4 * 4)) {
    return Justification::kRagged;
  }

  // The last line may well end earlier.
  const DocLine* line = member.group->first_line;
  int32_t most = line->right, least = line->right, lines = 0;
  while (line != &last) {
    const int32_t right_above = line->right;
    line = DocLineNext(*line);
    // Guards against running past the member's last line if the chain of lines never meets it.
    if (line == nullptr || line->number > last.number) break;
    // A last line that is shorter than the one above is left out of the spread, while one that
    // reaches as far counts like the others.
    if (line == &last && line->right < right_above) break;
    most = std::max(most, line->right);
    least = std::min(least, line->right);
    ++lines;
  }
  const int32_t spread = most - least;
  // A spread above 6 quarter characters means ragged, one up to 3 may mean flush, and between them
  // the question stays open.
  if (lines > 0 && spread > quarter_chars(6)) return Justification::kRagged;

  const DocFont& font = DocFontOrDefault(last.main_font);
  // `lines` leaves out the first line and a short last one. A proportional font thus needs four
  // lines of equal length, and other fonts, where equal ends come about by chance more easily,
  // need six.
  const int32_t enough_lines = font.pitch == DocFont::kProportional ? 3 : 5;
  const ZoneText text = last.zone->text_kind;
  if ((text != ZoneText::kUnset && text != ZoneText::kFlush) || lines < enough_lines ||
      spread > quarter_chars(3)) {
    return Justification::kUndecided;
  }
  return Justification::kFlush;
}

int32_t LabelledEndVote(const LineGroupMember& member, Justification justification) {
  const LineEnd end(member);
  // The sentence end counts for little here: its 50 becomes 12, its 150 becomes 37.
  const int32_t score = (SentenceEnd(end) >> 2) + LastLineShort(end) + FirstLineLeftOfCentre(end);
  const int32_t shortness = justification == Justification::kFlush ? FlushShorterThanPrevious(end)
                                                                   : RaggedWordWouldFit(end);
  // Shortness helps to reach 100 but isn't part of what is returned: 60 with a score of 30 returns
  // 30, while 70 with 30 makes a new paragraph. Undecided text is tested as ragged.
  return shortness + score < 100 ? score : kNewParagraph;
}

}  // namespace dorvane
