// How everybody measures and walks the page-text document: lines, the font at a character, widths
// in characters, and units of a font.
//
// A deleted line has no characters left; an inactive one is written with its LineBlock. Divisions
// truncate unless a comment says that the answer is rounded.
#ifndef DORVANE_ENGINE_DOCUMENT_DOCUMENT_QUERIES_H_
#define DORVANE_ENGINE_DOCUMENT_DOCUMENT_QUERIES_H_

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/document/document_records.h"
#include "engine/document/format_records.h"

namespace dorvane {

// --- Lines. Null behind the ends. ---

DocLine* DocLineFirst(const DocZone& zone);
DocLine* DocLineLast(const DocZone& zone);
DocLine* DocLineNext(const DocLine& line);
DocLine* DocLinePrev(const DocLine& line);
DocLine* DocLineFirstActive(const DocZone& zone);
DocLine* DocLineLastActive(const DocZone& zone);
DocLine* DocLineNextActive(const DocLine& line);
DocLine* DocLinePrevActive(const DocLine& line);

// Where it ended a paragraph, the one above does.
void DocLineDelete(DocLine& line);

// Lines are relative to their zone while it is analysed: how wide it is, and where its words start
// and end, then.
int32_t ZoneLineSpan(const DocZone& zone);
DocSpan ZoneWordSpan(const DocZone& zone);

// The cells of a table follow its zone in the page's list. Other zones have none.
template <typename Use>
void ForEachTableCell(const DocZone& zone, Use use) {
  if (!zone.HasLayoutFlags(kTableZone)) return;
  for (DocZone* cell = zone.next; cell != nullptr && cell->table_id == zone.id; cell = cell->next) {
    use(*cell);
  }
}

// --- Characters ---

std::span<const DocChar> LineCharacters(const DocLine& line);
std::span<const DocChar> ZoneCharacters(const DocZone& zone, int32_t first, int32_t last);

// Puts others in place of `count` from `first`. All that names a place behind them moves along.
void ReplaceCharacters(DocZone& zone, int32_t first, int32_t count,
                       const EngineVector<DocChar>& characters);

// Null for a font number that the document doesn't define.
DocFont* DocFontGet(int32_t font);
const DocFont& DocFontOrDefault(int32_t font);
int32_t FontAtPosition(const DocZone& zone, int32_t position);
int32_t ZoneDominantFont(const DocZone& zone);  // of most lines; 1 without lines

// Frees a font change, and the next one if that has become pointless. Answers the one behind.
FontChange* FontChangeRemove(DocZone& zone, FontChange* change);

int32_t LineRejectCount(const DocLine& line, int32_t first, int32_t last);
int LineCapitalCount(const DocLine& line);
int LineSmallLetterCount(const DocLine& line);
int LinePiecesStartingSmall(const DocLine& line);
bool LineEndsHyphenated(const DocLine& line);

// --- Widths and white runs ---

int32_t CharsInWidth(int32_t start, int32_t end, bool at_least_one, int32_t font);

// The white runs behind the characters from `first` to before `last`, in characters.
int32_t LineWhiteChars(const DocLine& line, int32_t first, int32_t last);

// Where the line would end with the next one's first word in it.
int32_t LineFitWidth(const DocLine& line);

// How many pieces of text between white runs reach into a span.
int LineTextRunsIn(const DocLine& line, int32_t left, int32_t right);

// A leader that takes up most of its gap.
bool HasLongLeader(const WhiteMarkup& gap);

// A line to write on. An underline may go on through it. `gap` may be null.
bool IsUnderlineGap(const WhiteMarkup* gap);

// Alike distances to the lines above and below.
bool LineEvenlySpaced(const DocLine& line);

// The part of a line that stands in a column of its block.
struct ColumnSpan {
  bool IsEmpty() const { return last_position < first_position; }

  int32_t first_position = 0;
  int32_t last_position = -1;
  int32_t start = 0;
  int32_t end = 0;
  const WhiteMarkup* white_before = nullptr;
  const WhiteMarkup* white_after = nullptr;
};
ColumnSpan LineColumnSpan(const BlockColumn& column, const DocLine& line);

// The column in which the text behind a white run begins, or without one the line. -1 for none.
int BlockColumnAtWhite(const WhiteMarkup* white, const DocLine& line, const LineBlock& block);

// --- Units ---

int32_t ToQuarterChars(int32_t value, int32_t font);  // rounded
int32_t ToHalfChars(int32_t value, int32_t font);     // rounded
int32_t ToQuarterUnits(int32_t value, int32_t unit);  // rounded; 4 for a unit below 1
int32_t ToHalfUnits(int32_t value, int32_t unit);     // rounded; 1 for a unit below 1
int32_t FuzzyToQuarterUnits(int32_t value, const FuzzyAverage& average);
int32_t QuarterUnitsScale(int32_t value, int32_t unit);
int32_t QuarterCharsToTenthMm(int32_t value, int32_t font);
int32_t DocFontCoreHeight(int32_t font);  // what stands above the baseline
int32_t DocFontEdgeHeight(int32_t font);  // and below

// 0 at a, max at b, in between by distance.
int32_t LinearInterpolate(int32_t x, int32_t a, int32_t b, int32_t max);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_DOCUMENT_QUERIES_H_
