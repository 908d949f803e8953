/*
 * Finds a letter that stands over a stroke of its own and reads it again without the stroke.
 * RowsAboveLine decides for both entry points whether there is one. ReadUnderlinedLetter then cuts
 * the rows above it into a temporary letter, has that classified, and replaces the readings of the
 * real letter only if SignOf finds a sign that is known.
 */
#include "engine/classify/underlined_letter.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_candidates.h"
#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// The rows of the letter above the white over its line; 0 when there is no such line.
int RowsAboveLine(const Letter& letter) {
  constexpr int kFewestRows = 6;
  if (letter.piece_count < 2) return 0;
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const int height = static_cast<int>(rows.size());
  // Scans upwards from the bottom, first over the line and then over the white. With ink in rows 0
  // to 13 and 17 to 19, line is 17 and body 14; the line's 3 rows pass, as up to a third of body
  // is allowed. Without any white both end at 0, which is too few rows.
  int line = height;  // its first row
  while (line > 0 && rows[static_cast<size_t>(line - 1)].HasInk()) --line;
  int body = line;  // the row behind its last one
  while (body > 0 && !rows[static_cast<size_t>(body - 1)].HasInk()) --body;
  const int width = letter.box.Width();
  const bool is_mark = 2 * width < body;  // "!"
  if (body < kFewestRows || 3 * (height - line) > body || is_mark) return 0;
  const bool is_wide = std::any_of(rows.begin() + line, rows.end(), [width](const InkExtent& row) {
    return 4 * (row.last - row.first + 1) >= 3 * width;
  });
  return is_wide ? body : 0;
}

// Whether one of the texts is among the best readings.
bool ReadsAsAny(const Letter& letter, std::initializer_list<std::string_view> texts) {
  constexpr int kNear = 100;
  return std::any_of(texts.begin(), texts.end(), [&letter](std::string_view text) {
    // A guess that was found also means that the list isn't empty, so its head can be read. If
    // that has 700, a text counts from 600 on.
    const Guess* guess = LetterFindGuess(letter, text);
    return guess != nullptr && guess->confidence + kNear >= letter.guesses->confidence;
  });
}

// 0 for letters that are underlined for other reasons.
int SignOf(const Letter& letter) {
  // The o goes first, so it wins where an a is as near.
  if (ReadsAsAny(letter, {"o", "O", "0", CodeText(kDegreeSign)})) {
    return CharIsOrdinal(kMasculineOrdinal) ? int{kMasculineOrdinal} : int{kDegreeSign};
  }
  return ReadsAsAny(letter, {"a"}) && CharIsOrdinal(kFeminineOrdinal) ? kFeminineOrdinal : 0;
}

}  // namespace

bool IsUnderlinedAlone(const Letter& letter) {
  return RowsAboveLine(letter) != 0;
}

void ReadUnderlinedLetter(const WordChunk& word, Letter& letter, int mode) {
  constexpr int kConfidence = 800;
  const int rows = RowsAboveLine(letter);
  if (rows == 0) return;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  Letter body;
  body.box = letter.box;
  body.glyph.Reset(glyph.width, rows);
  // Pixels lie row by row from the top, so the first width * rows of them leave out the white and
  // the line.
  std::copy_n(glyph.pixels.begin(), body.glyph.pixels.size(), body.glyph.pixels.begin());
  int top = 0, left = 0;
  if (!ByteMapInkBox(body.glyph, top, left)) return;
  body.box.left += left;
  body.box.right = body.box.left + body.glyph.width - 1;
  body.box.top += top;
  body.box.bottom = body.box.top + body.glyph.height - 1;
  body.piece_count = 1;
  ChooseBlobCandidates(body, word, mode);
  // The old readings go only now, so that a letter without a sign keeps them.
  if (const int sign = SignOf(body); sign != 0 && CharIsKnown(sign)) {
    LetterFreeGuesses(letter);
    GuessInsertCode(letter, sign, kConfidence, kFromClassifier);
  }
  LetterFreeContents(body);
}

}  // namespace dorvane
