/*
 * Answers questions about the lines, characters, fonts and white runs of a zone, and turns lengths
 * into fractions of a character or line. Positions are indexes into the zone's characters, and a
 * line's last_position is inclusive. Deleted lines stay in their list, so walks go through
 * DocLineNext, DocLineNextActive and their like, which pass over them. The few functions that
 * change a zone also mend the positions, flags or links that depend on the change.
 */
#include "engine/document/document_queries.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/font_table.h"
#include "engine/document/page_document.h"
#include "engine/runtime/trace.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

bool IsLive(const DocLine& line) {
  return !line.IsDeleted();
}
bool IsActive(const DocLine& line) {
  return line.IsActive();
}

// May return `line` itself, so callers that want the one after it pass line.next.
template <typename Accept>
DocLine* Forward(DocLine* line, Accept accept) {
  while (line != nullptr && !accept(*line)) line = line->next;
  return line;
}
template <typename Accept>
DocLine* Back(DocLine* line, Accept accept) {
  while (line != nullptr && !accept(*line)) line = line->previous;
  return line;
}

// A font that isn't set counts as ten to an inch here, not as font 0 as in DocFontOrDefault.
int32_t CharWidth(int32_t font) {
  const DocFont* record = DocFontGet(font);
  return record == nullptr ? kTenToAnInch : record->char_width;
}

// Truncates toward zero, also where the product is large.
int32_t Scale(int32_t value, int32_t factor, int32_t divisor) {
  // Half the divisor rounds positive values to the nearest, but pulls negative ones toward zero:
  // with 400 and 2540, 10 gives 2 and -10 gives -1. Callers that want a distance pass it without
  // its sign.
  return static_cast<int32_t>((int64_t{value} * factor + divisor / 2) / divisor);
}

// Between white runs.
struct LinePiece {
  int32_t start = 0;
  int32_t end = 0;
  int32_t position = 0;  // of its first character
};

// A line with two white runs has three pieces; the last one, up to the line's right end, is
// counted after the loop.
template <typename Accept>
int CountPieces(const DocLine& line, Accept accept) {
  int count = 0;
  LinePiece piece = {.start = line.left, .position = line.first_position};
  for (const WhiteMarkup& white : line.whites) {
    piece.end = white.start;
    count += accept(piece);
    piece = {.start = white.end, .position = white.position};
  }
  piece.end = line.right;
  return count + accept(piece);
}

int CountClass(const DocLine& line, uint32_t char_class) {
  return static_cast<int>(
      std::ranges::count_if(LineCharacters(line), [char_class](const DocChar& character) {
        return CharClassTest(character.code, char_class);
      }));
}

}  // namespace

// --- Lines ---

DocLine* DocLineFirst(const DocZone& zone) {
  return Forward(zone.lines.first, IsLive);
}
DocLine* DocLineLast(const DocZone& zone) {
  return Back(zone.lines.last, IsLive);
}
DocLine* DocLineNext(const DocLine& line) {
  return Forward(line.next, IsLive);
}
DocLine* DocLinePrev(const DocLine& line) {
  return Back(line.previous, IsLive);
}
DocLine* DocLineFirstActive(const DocZone& zone) {
  return Forward(zone.lines.first, IsActive);
}
DocLine* DocLineLastActive(const DocZone& zone) {
  return Back(zone.lines.last, IsActive);
}
DocLine* DocLineNextActive(const DocLine& line) {
  return Forward(line.next, IsActive);
}
DocLine* DocLinePrevActive(const DocLine& line) {
  return Back(line.previous, IsActive);
}

// Hands the paragraph ends to the live line above, so that the paragraph still ends somewhere. The
// record stays in the list and its characters stay in the zone, but LineCharacters finds none for
// a first_position of -1.
void DocLineDelete(DocLine& line) {
  DocLine* const above = DocLinePrev(line);
  if (above != nullptr) above->flags |= line.flags & kParagraphEnds;
  line.first_position = -1;
}

int32_t ZoneLineSpan(const DocZone& zone) {
  return zone.text_box.Across();
}
DocSpan ZoneWordSpan(const DocZone& zone) {
  return {0, zone.line_right - zone.line_left};
}

// --- Characters ---

std::span<const DocChar> ZoneCharacters(const DocZone& zone, int32_t first, int32_t last) {
  // Empty spans come with `last` just below `first`. Other ranges must lie within the zone's
  // characters, as subspan doesn't check them.
  if (first < 0 || last < first) return {};
  return std::span(zone.characters).subspan(first, last - first + 1);
}
std::span<const DocChar> LineCharacters(const DocLine& line) {
  return ZoneCharacters(*line.zone, line.first_position, line.last_position);
}

// Replaces `count` characters from `first` on, and moves the positions in lines, white runs,
// events and font changes to match. `characters` must not be the zone's own, which change while it
// is read.
void ReplaceCharacters(DocZone& zone, int32_t first, int32_t count,
                       const EngineVector<DocChar>& characters) {
  const auto place = zone.characters.begin() + first;
  zone.characters.insert(zone.characters.erase(place, place + count), characters.begin(),
                         characters.end());
  const auto new_count = static_cast<int32_t>(characters.size());
  // Positions behind the replaced text shift by the difference; those inside it that have no new
  // character go to the last new one. With 5 characters at 10 replaced by 2, 15 becomes 12, 13
  // becomes 11, and 11 stays.
  const auto move = [&](int32_t& position) {
    if (position >= first + count) {
      position += new_count - count;
    } else if (position >= first + new_count) {
      position = first + std::max(new_count - 1, 0);
    }
  };
  for (DocLine& line : zone.lines) {
    if (line.IsDeleted()) continue;
    // The end is moved as the position behind the last character, so that a line grows with its
    // text. If 2 characters at 10 become 5, a line ending at 11 has its end moved from 12 to 15
    // and now ends at 14; 11 itself would not have moved.
    int32_t end = line.last_position + 1;
    move(line.first_position);
    move(end);
    line.last_position = end - 1;
    for (WhiteMarkup& white : line.whites) move(white.position);
    for (LineAttrEvent& event : line.events) move(event.position);
  }
  for (FontChange& change : zone.font_changes) move(change.position);
}

// Null for a number out of range and for a record that isn't set.
DocFont* DocFontGet(int32_t font) {
  if (font < 0 || font > kLastDocFont) return nullptr;
  DocFont& record = CurrentDocument().fonts[font];
  return record.IsSet() ? &record : nullptr;
}

const DocFont& DocFontOrDefault(int32_t font) {
  const DocFont* record = DocFontGet(font);
  return record == nullptr ? CurrentDocument().fonts[0] : *record;
}

// Relies on the font changes being in order of position, as it stops at the first one behind
// `position`. Changes to a font that isn't set are passed over, and the font before them goes on.
int32_t FontAtPosition(const DocZone& zone, int32_t position) {
  int32_t font = DocFontGet(zone.font) == nullptr ? 0 : zone.font;
  for (const FontChange& change : zone.font_changes) {
    if (change.position > position) break;
    if (DocFontGet(change.font) != nullptr) font = change.font;
  }
  return font;
}

// Counts lines, not characters. The lowest number wins a tie, and a zone with no line to count
// gets font 1.
int32_t ZoneDominantFont(const DocZone& zone) {
  std::array<int32_t, kLastDocFont> counts = {};
  for (const DocLine& line : zone.lines) {
    if (IsLive(line) && line.main_font >= 0 && line.main_font < kLastDocFont) {
      ++counts[line.main_font];
    }
  }
  const auto most = std::ranges::max_element(counts);
  return *most == 0 ? 1 : static_cast<int32_t>(most - counts.begin());
}

// Also removes the next change if it would now change nothing: in a zone of font 1 with changes to
// 2 and back to 1, removing the first takes both. Returns the change that follows, so that a
// caller can go on walking.
FontChange* FontChangeRemove(DocZone& zone, FontChange* change) {
  const auto remove = [&zone](FontChange* removed) {
    // Read before the record is unlinked, as Remove clears its links. The line's own first and
    // last pointers must let go of it too.
    FontChange* next = removed->next;
    DocLine& line = *removed->line;
    const bool is_only = line.first_font_change == line.last_font_change;
    if (line.first_font_change == removed) line.first_font_change = is_only ? nullptr : next;
    if (line.last_font_change == removed) {
      line.last_font_change = is_only ? nullptr : removed->previous;
    }
    zone.font_changes.Remove(removed);
    FontChangeFree(removed);
    return next;
  };
  // Must be read before `change` is freed.
  const int32_t font_before = change->previous == nullptr ? zone.font : change->previous->font;
  FontChange* next = remove(change);
  return next != nullptr && next->font == font_before ? remove(next) : next;
}

int32_t LineRejectCount(const DocLine& line, int32_t first, int32_t last) {
  return static_cast<int32_t>(std::ranges::count(ZoneCharacters(*line.zone, first, last),
                                                 uint8_t{kUnrecognisedCode}, &DocChar::code));
}

int LineCapitalCount(const DocLine& line) {
  return CountClass(line, kCapital);
}
int LineSmallLetterCount(const DocLine& line) {
  return CountClass(line, kSmallLetter);
}

int LinePiecesStartingSmall(const DocLine& line) {
  return CountPieces(line, [&line](const LinePiece& piece) {
    // A white run at the end of the line has no character behind it, so the position is checked
    // before it is read.
    return piece.position <= line.last_position &&
           CharClassTest(line.zone->characters[piece.position].code, kSmallLetter);
  });
}

bool LineEndsHyphenated(const DocLine& line) {
  const auto characters = LineCharacters(line);
  const uint8_t last = characters.empty() ? 0 : characters.back().code;
  if (last == '-' || last == kSoftHyphen) return true;
  for (const LineAttrEvent& event : line.events) {
    // An 'H' event behind the last character counts as a hyphen though the text has none.
    if (event.tag == 'H' && event.position > line.last_position) return true;
  }
  return false;
}

// --- Widths and white runs ---

int32_t CharsInWidth(int32_t start, int32_t end, bool at_least_one, int32_t font) {
  // Counts whole characters only: a width of 60 at a char_width of 2540 gives 2. Without a set
  // font or any width it gives 0, or 1 if at_least_one is set.
  const DocFont* record = DocFontGet(font);
  const int32_t count =
      record == nullptr || end <= start ? 0 : (end - start) * 100 / record->char_width;
  return at_least_one ? std::max(count, 1) : count;
}

int32_t LineWhiteChars(const DocLine& line, int32_t first, int32_t last) {
  int32_t count = 0;
  for (const WhiteMarkup& white : line.whites) {
    // A white run has the position of the character after it, so one in front of `first` is left
    // out and one in front of `last` counts.
    if (white.position <= first || white.position > last) continue;
    count += CharsInWidth(white.start, white.end, true, FontAtPosition(*line.zone, white.position));
  }
  return count;
}

// Where the line would end if it took in a space and the first piece of the next active line. With
// right at 1500, a space of 25 and a next piece from 100 to 250, that is 1675.
int32_t LineFitWidth(const DocLine& line) {
  const int32_t end = line.right + (DocFontOrDefault(line.main_font).char_width + 50) / 100;
  const DocLine* next = DocLineNextActive(line);
  if (next == nullptr) return end;
  return end + (next->whites.IsEmpty() ? next->right : next->whites.first->start) - next->left;
}

// Pieces that only touch an edge of the range don't count.
int LineTextRunsIn(const DocLine& line, int32_t left, int32_t right) {
  return CountPieces(
      line, [&](const LinePiece& piece) { return piece.start < right && piece.end > left; });
}

// The leader must fill more than half of the gap.
bool HasLongLeader(const WhiteMarkup& gap) {
  return gap.HasLeader() && 2 * (gap.leader_end - gap.leader_start) > gap.end - gap.start;
}

bool IsUnderlineGap(const WhiteMarkup* gap) {
  return gap != nullptr && gap->leader == '_' && HasLongLeader(*gap);
}

// The first and last live lines have nothing to compare and pass. Otherwise the distances above
// and below may differ by less than two quarters of the line height: by up to 15 where it is 41.
bool LineEvenlySpaced(const DocLine& line) {
  const DocLine* above = DocLinePrev(line);
  const DocLine* below = DocLineNext(line);
  if (above == nullptr || below == nullptr) return true;
  const int32_t difference =
      std::abs((line.baseline - above->baseline) - (below->baseline - line.baseline));
  return ToQuarterUnits(difference, DocFontOrDefault(line.main_font).line_height) < 2;
}

// Finds the pieces of the line that belong to the column, between the white runs white_before and
// white_after. In a column from 300 to 500, white runs at 100-200, 280-320 and 480-540 leave the
// text from 320 to 480.
ColumnSpan LineColumnSpan(const BlockColumn& column, const DocLine& line) {
  TraceStep(TraceStepCode::kWorkUnit);
  ColumnSpan span;
  if (line.left >= column.right) {
    // An empty span still has a place: before the line's first character here, and behind its last
    // one when the line ends left of the column.
    span.first_position = line.first_position;
    span.last_position = line.first_position - 1;
    return span;
  }
  if (line.right <= column.left) {
    span.last_position = line.last_position;
    span.first_position = line.last_position + 1;
    return span;
  }
  const WhiteMarkup* white = line.whites.first;
  span.first_position = line.first_position;
  span.start = line.left;
  if (white != nullptr && white->start < column.left) {
    // Goes on to the last white run that begins at or before the column's left edge, unless an
    // earlier one already reaches the edge.
    while (white->end < column.left && white->next != nullptr &&
           white->next->start <= column.left) {
      white = white->next;
    }
    span.first_position = white->position;
    span.start = white->end;
    span.white_before = white;
    white = white->next;
  }
  while (white != nullptr && white->end <= column.right) white = white->next;
  span.white_after = white;
  span.last_position = white == nullptr ? line.last_position : white->position - 1;
  span.end = white == nullptr ? line.right : white->start;
  return span;
}

// Index of the column whose text begins right after `white`, or at the start of the line if that
// is null; -1 if there is none. The span must start exactly there, and its text must also lie on
// the edge that the column's kind aligns; centred columns have no such edge to check.
int BlockColumnAtWhite(const WhiteMarkup* white, const DocLine& line, const LineBlock& block) {
  const int32_t one = QuarterCharsToTenthMm(4, line.main_font);
  const int32_t most_of_one = QuarterCharsToTenthMm(3, line.main_font);
  const int32_t position = white == nullptr ? line.first_position : white->position;

  // Text on the left edge of its column, or behind a leader that the column has.
  const auto begins_left = [&](const BlockColumn& column) {
    if (white == nullptr) return line.left + one > column.left;
    const bool has_leader = column.leader != 0 && column.leader != ' ';
    if (white->tab_flags == 0 && !has_leader) return false;
    // The text may begin up to a character left of the column, and the white run must begin well
    // before it. At 25 to a character, a run from 270 to 290 fits a column that begins at 300: 300
    // < 315, and 30 is more than 19.
    return column.left < white->end + one && column.left - white->start > most_of_one;
  };
  // Text on the right edge: the next column begins behind it.
  const auto ends_right = [&](const BlockColumn& column, const WhiteMarkup* after) {
    if (after == nullptr) return line.right - one < column.right;
    // Calls itself for the next white run, which must lead to a column too. Each call moves on to
    // the right, so this ends with the line.
    if (BlockColumnAtWhite(after, line, block) < 0 || after->start - one >= column.right) {
      return false;
    }
    const bool is_beside_value = column.kind == TabKind::kDecimal &&
                                 (after->tab_flags & (kNumberFollows | kNullValueFollows));
    return after->end - column.right > most_of_one || is_beside_value;
  };

  for (size_t i = 0; i < block.columns.size(); ++i) {
    const BlockColumn& column = block.columns[i];
    const ColumnSpan span = LineColumnSpan(column, line);
    if (span.IsEmpty() || span.first_position != position) continue;
    const bool is_at_edge = column.kind == TabKind::kRight || column.kind == TabKind::kDecimal;
    if (column.kind == TabKind::kLeft ? begins_left(column)
                                      : !is_at_edge || ends_right(column, span.white_after)) {
      return static_cast<int>(i);
    }
  }
  return -1;
}

// --- Units ---

int32_t ToQuarterChars(int32_t value, int32_t font) {
  // Character widths are in hundredths, so the factor is 4 times 100. At a char_width of 2540, 51
  // gives 8, or two characters.
  return Scale(value, 400, CharWidth(font));
}
int32_t ToHalfChars(int32_t value, int32_t font) {
  return Scale(value, 200, CharWidth(font));
}
int32_t ToQuarterUnits(int32_t value, int32_t unit) {
  // Without a usable unit the value counts as one whole unit.
  return unit < 1 ? 4 : Scale(value, 4, unit);
}
int32_t ToHalfUnits(int32_t value, int32_t unit) {
  return unit < 1 ? 1 : Scale(value, 2, unit);
}

// Distances between lines and paragraphs are measured by line height, the other averages by
// character width.
int32_t FuzzyToQuarterUnits(int32_t value, const FuzzyAverage& average) {
  const bool is_vertical =
      average.type == FuzzyType::kLineSpacing || average.type == FuzzyType::kParagraphDistance;
  return is_vertical ? ToQuarterUnits(value, DocFontOrDefault(average.font).line_height)
                     : ToQuarterChars(value, average.font);
}

// Back from quarters, rounded down: 3 quarters of 41 are 30.
int32_t QuarterUnitsScale(int32_t value, int32_t unit) {
  return static_cast<int32_t>(int64_t{value} * unit >> 2);
}
int32_t QuarterCharsToTenthMm(int32_t value, int32_t font) {
  return static_cast<int32_t>((int64_t{value} * CharWidth(font) + 50) / 100 / 4);
}

int32_t DocFontCoreHeight(int32_t font) {
  // Takes 69 percent of the point size, at 72 points and 254 tenths of a millimetre to the inch:
  // 10 points give 24. DocFontEdgeHeight does the same with 15 percent and gets 5.
  return (69 * 254 * DocFontOrDefault(font).point_size + 3600) / 7200;
}
int32_t DocFontEdgeHeight(int32_t font) {
  return (15 * 254 * DocFontOrDefault(font).point_size + 3600) / 7200;
}

// Rises from 0 at `a` to `max` at `b`, and stays at those values outside. If `a` is the larger, it
// falls as x grows: with a max of 10, 25 between 0 and 100 gives 3, and between 100 and 0 gives 7.
// Equal bounds return before the division.
int32_t LinearInterpolate(int32_t x, int32_t a, int32_t b, int32_t max) {
  const auto [low, high] = std::minmax(a, b);
  const bool falls = a > b;
  if (x <= low) return falls ? max : 0;
  if (x >= high) return falls ? 0 : max;
  const int32_t value =
      static_cast<int32_t>((int64_t{x - low} * max + (high - low) / 2) / (high - low));
  return falls ? max - value : value;
}

}  // namespace dorvane
