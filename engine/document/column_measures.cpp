/*
 * Measures how far the lines of a block stray from one alignment of a column, as a misfit where 0
 * is a perfect fit and 100 the worst average. PartsIn first collects what each line has in the
 * column; for centred and decimal columns a fits test then sets column.alignment_x, and MisfitOf
 * averages the distances from that axis or from a column edge. ColumnMeasure does this for a given
 * kind, ColumnKindChoose compares the kinds, and AlignmentMisfit uses the kind and axis that the
 * column already has. Each part's alignment_x must be filled in before a decimal misfit is taken.
 */
#include "engine/document/column_measures.h"

#include <algorithm>
#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/document/word_patterns.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

constexpr int32_t kAligned = 6;  // quarter characters

// What a line has in the column. Lines with nothing there don't count.
struct ColumnPart {
  const DocLine* line = nullptr;
  ColumnSpan span;
  int32_t alignment_x = 0;  // of its number, once that is known
};
using ColumnParts = EngineVector<ColumnPart>;

// DocLineNext skips deleted lines, so the test for them matters for `first`, which may be deleted
// itself. The walk stops by number, which relies on numbers rising along the list.
ColumnParts PartsIn(const BlockColumn& column, const DocLine& first, int32_t last) {
  ColumnParts parts;
  for (const DocLine* line = &first; line != nullptr && line->number <= last;
       line = DocLineNext(*line)) {
    if (line->IsDeleted()) continue;
    const ColumnSpan span = LineColumnSpan(column, *line);
    if (!span.IsEmpty()) parts.push_back({.line = line, .span = span});
  }
  return parts;
}

class RunningMean {
 public:
  void Add(int32_t value) {
    sum_ += value;
    ++count_;
  }
  int32_t count() const { return count_; }
  // Rounds to the nearest for positive sums: 100 and 101 give (201 + 1) / 2 = 101. Needs at least
  // one value, which IsFar checks before it calls.
  int32_t Value() const { return static_cast<int32_t>((sum_ + count_ / 2) / count_); }
  bool IsFar(int32_t value, int32_t font) const {
    return count_ > 0 && ToQuarterChars(std::abs(value - Value()), font) > kAligned;
  }

 private:
  int64_t sum_ = 0;
  int32_t count_ = 0;
};

int32_t Middle(const ColumnSpan& span) {
  return (span.start + span.end) / 2;
}

// Each part scores from 0 to 100 by its distance, and reaches 100 at half the column's width,
// though never below 24 quarter characters, so that narrow columns aren't judged too harshly. In a
// column of 160 quarter characters the limit is 80, and a part 20 off scores 25.
int32_t MisfitOf(const BlockColumn& column, TabKind kind, const ColumnParts& parts) {
  constexpr int32_t kNarrowest = 24;
  const auto distance = [&](const ColumnPart& part) {
    switch (kind) {
      case TabKind::kRight:
        return column.right - part.span.end;
      case TabKind::kDecimal:
        return column.alignment_x - part.alignment_x;
      case TabKind::kCentre:
        return column.alignment_x - Middle(part.span);
      default:
        return column.left - part.span.start;
    }
  };
  if (parts.empty()) return 0;
  const int32_t count = static_cast<int32_t>(parts.size());
  // Half the count rounds the mean: 0, 25 and 50 give (1 + 75) / 3 = 25.
  int32_t sum = count / 2;
  for (const ColumnPart& part : parts) {
    const int32_t font = part.line->main_font;
    const int32_t width = ToQuarterChars(column.Across(), font) / 2;
    sum += LinearInterpolate(ToQuarterChars(std::abs(distance(part)), font), 0,
                             std::max(width, kNarrowest), 100);
  }
  return sum / count;
}

// Text that fills the column to the end of the zone would be aligned left anywhere.
bool RightEdgeNearZone(const DocLine& first, const ColumnParts& parts) {
  constexpr int32_t kNear = 7;
  if (parts.empty()) return false;
  // The end furthest to the left decides, so one short part is enough to make this false.
  const int32_t end =
      std::ranges::min(parts, {}, [](const ColumnPart& part) { return part.span.end; }).span.end;
  return ToQuarterChars(ZoneLineSpan(*first.zone) - end, first.main_font) < kNear;
}

int32_t LeftMisfit(const BlockColumn& column, const DocLine& first, int32_t last,
                   const ColumnParts& parts) {
  const DocLine* last_line = DocLineLast(*first.zone);
  const bool is_at_end =
      &first == DocLineFirst(*first.zone) || (last_line != nullptr && last_line->number == last);
  // Only at the top or bottom of the zone does filled text lose its claim to be aligned left.
  // ColumnKindChoose turns this 100 into kCannotAlign.
  if (is_at_end && RightEdgeNearZone(first, parts)) return 100;
  return MisfitOf(column, TabKind::kLeft, parts);
}

// Compares each middle with the mean of those above it, so the order of the parts matters. A
// single part sets the axis but doesn't prove that the column is centred.
bool CenterColumnFits(BlockColumn& column, const ColumnParts& parts) {
  RunningMean middles;
  for (const ColumnPart& part : parts) {
    const int32_t font = FontAtPosition(*part.line->zone, part.span.last_position);
    if (middles.IsFar(Middle(part.span), font)) return false;
    middles.Add(Middle(part.span));
  }
  if (middles.count() > 0) column.alignment_x = middles.Value();
  return middles.count() > 1;
}

// Sets alignment_x in the parts as well as in the column, because MisfitOf reads both.
bool DecimalColumnFits(BlockColumn& column, ColumnParts& parts) {
  constexpr int32_t kFirstLines = 3;
  RunningMean points, numbers;
  int32_t lines = 0;
  for (ColumnPart& part : parts) {
    const NumberField field = NumberFieldInfo(part.span, *part.line);
    part.alignment_x = field.alignment_x;
    ++lines;
    if (!field.is_number) continue;
    numbers.Add(field.alignment_x);
    if (!field.has_point) continue;
    // The points of the first three parts go into the mean unchecked; from the fourth on, one that
    // is far from the mean rules the kind out.
    if (lines > kFirstLines && points.IsFar(field.alignment_x, part.line->main_font)) return false;
    points.Add(field.alignment_x);
  }
  if (numbers.count() == 0) return false;
  const int32_t mean = points.count() > 0 ? points.Value() : numbers.Value();
  // The axis is the place of a real part, the one nearest to the mean, so at least that part has
  // no distance. A number was found, so `parts` isn't empty here.
  column.alignment_x = std::ranges::min_element(parts, {}, [mean](const ColumnPart& part) {
                         return std::abs(part.alignment_x - mean);
                       })->alignment_x;
  // Half of the parts, rounded down, must be numbers: two of five will do.
  return numbers.count() >= lines >> 1;
}

}  // namespace

void ColumnMeasure(BlockColumn& column, const DocLine& first, TabKind kind, int32_t last) {
  column.kind = kind;
  ColumnParts parts = PartsIn(column, first, last);
  switch (kind) {
    case TabKind::kDecimal:  // one that has no numbers is left to those who ask for the misfit
      column.misfit = DecimalColumnFits(column, parts) ? MisfitOf(column, kind, parts) : 0;
      break;
    case TabKind::kCentre:
      // Fewer than two parts can't be centred and get kCannotAlign, whereas an empty column
      // measures 0 in the other kinds.
      column.misfit =
          CenterColumnFits(column, parts) ? MisfitOf(column, kind, parts) : kCannotAlign;
      break;
    case TabKind::kRight:
      column.misfit = MisfitOf(column, kind, parts);
      break;
    default:
      column.misfit = LeftMisfit(column, first, last, parts);
      break;
  }
}

// Numbers and centred text are aligned left or right as well, more or less.
void ColumnKindChoose(BlockColumn& column, const DocLine& first, int32_t last) {
  constexpr int32_t kRightMustBeBetterBy = 3, kOthersMayBeWorseBy = 5;
  TraceStep(TraceStepCode::kWorkUnit);
  ColumnParts parts = PartsIn(column, first, last);
  const int32_t left = LeftMisfit(column, first, last, parts);
  const int32_t right = MisfitOf(column, TabKind::kRight, parts);
  column.kind = TabKind::kLeft;
  column.misfit = left == 100 ? kCannotAlign : left;
  // With left at 20, right wins at 16 but not at 17.
  if (right + kRightMustBeBetterBy < column.misfit) {
    column.kind = TabKind::kRight;
    column.misfit = right;
  }
  const auto try_kind = [&](TabKind kind, auto fits) {
    // Works on a copy, since a fits test may move alignment_x before it fails.
    BlockColumn tried = column;
    if (!fits(tried, parts)) return;
    tried.kind = kind;
    tried.misfit = MisfitOf(tried, kind, parts);
    // The bar moves with each kind accepted: from 10, centre may take the column at 15, and
    // decimal then at 20.
    if (tried.misfit <= column.misfit + kOthersMayBeWorseBy) column = tried;
  };
  try_kind(TabKind::kCentre, CenterColumnFits);
  try_kind(TabKind::kDecimal, DecimalColumnFits);
}

int32_t AlignmentMisfit(const BlockColumn& column, const DocLine& first, int32_t last) {
  ColumnParts parts = PartsIn(column, first, last);
  if (column.kind == TabKind::kDecimal) {
    for (ColumnPart& part : parts) {
      part.alignment_x = NumberFieldInfo(part.span, *part.line).alignment_x;
    }
  }
  return MisfitOf(column, column.kind, parts);
}

NumberField NumberFieldInfo(const ColumnSpan& span, const DocLine& line) {
  if (span.IsEmpty()) return {.is_number = true, .alignment_x = span.end};
  constexpr size_t kLongField = 5;  // in which a letter may stand for a digit
  constexpr std::string_view kSigns = "()+-", kDigitLetters = "Olo";
  const uint8_t decimal = LanguageMark(Setting::kDecimalSeparator);
  const auto text = ZoneCharacters(*line.zone, span.first_position, span.last_position);
  const bool is_null_value = text.size() > 1 && IsNullValueWord(text);

  int32_t digits = 0, signs = 0, points = 0, places = 0;
  // From the right, so the last decimal mark sets `places`, which counts the mark too: "12.34"
  // with a point as the mark gives 3. Further marks only raise `points`, and two of them rule out
  // a number.
  for (size_t i = text.size(); i-- > 0;) {
    const char code = static_cast<char>(text[i].code);
    if (decimal != 0 && text[i].code == decimal && points++ == 0) {
      places = static_cast<int32_t>(text.size() - i);
    }
    if (is_null_value || CharClassTest(text[i].code, kDigit) ||
        (text.size() >= kLongField && kDigitLetters.find(code) != kDigitLetters.npos)) {
      ++digits;
    } else if (kSigns.find(code) != kSigns.npos) {
      ++signs;
    }
  }
  int32_t gaps = 0;
  const WhiteMarkup* white =
      span.white_before != nullptr ? span.white_before->next : line.whites.first;
  // Counts the white runs inside the span; more than one means separate words, not a number.
  for (; white != nullptr && white != span.white_after; white = white->next) ++gaps;

  const int32_t width = places * DocFontOrDefault(line.main_font).char_width;
  const int32_t x = span.end - (places > 0 ? (width + 50) / 100 : 0);
  NumberField field;
  // At least half of the characters other than signs and marks must be digits. As `digits` is
  // tested first, text[0] is read only when there is text.
  field.is_number = digits > 0 && points <= 1 && gaps <= 1 &&
                    2 * digits >= static_cast<int32_t>(text.size()) - signs - points &&
                    !CharClassTest(text[0].code, kCapital);
  field.has_point = x > 0 && x < span.end;
  // A point that would fall left of zero, or a number without one, is aligned by its end.
  field.alignment_x = x < 0 || (field.is_number && !field.has_point) ? span.end : x;
  return field;
}

}  // namespace dorvane
