/*
 * Takes two neighbouring columns and finds out whether the narrower one holds notes to paragraphs
 * of the other. The narrow column is cut into notes, each note is matched with a paragraph that
 * starts at its height, and if enough of them match, the text lines where the noted paragraphs
 * start are returned. An empty result means that the columns are not text and notes.
 */
#include "engine/prep/side_notes.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

struct Note {
  ptrdiff_t first, last;  // of the notes' lines
};

EngineVector<Note> NotesIn(const TextColumn& column, const TextColumn& text) {
  EngineVector<Note> notes;
  // The first line opens a note, so back() has something to return. With letters of 20 and a pitch
  // of 1.5, lines up to 37.5 pixels apart stay in one note.
  for (ptrdiff_t i = 0; i < column.size(); ++i) {
    const bool goes_on = i > 0 && 4 * (column.lines[i].baseline - column.lines[i - 1].baseline) <=
                                      5 * text.pitch * text.letter_size;
    if (!goes_on) notes.push_back({i, i});
    notes.back().last = i;
  }
  return notes;
}

// After a line that ends early, or indented. Ragged lines may all end a little early.
bool BeginsParagraph(const TextColumn& text, ptrdiff_t line) {
  if (line == 0) return true;
  const TextCell &above = text.lines[line - 1], &own = text.lines[line];
  // If the line above had room for this line's first word, it was ended on purpose.
  return above.box.right + own.first_word.Width() + text.letter_size < text.box.right ||
         2 * (own.box.left - above.box.left) > text.letter_size;
}

// Where a paragraph of several lines begins on the same line; -1 if none does. Single ones are the
// rows of a table.
ptrdiff_t ParagraphBeside(const TextCell& note, const TextColumn& text) {
  for (ptrdiff_t i = 0; i < text.size(); ++i) {
    const double baseline = text.lines[i].BaselineAt(note.box.MiddleX());
    // The first text line within half a letter size of the note's baseline decides, even if the
    // answer is -1.
    if (2 * std::abs(baseline - note.baseline) < text.letter_size) {
      const bool goes_on = i + 1 < text.size() && !BeginsParagraph(text, i + 1);
      return goes_on && BeginsParagraph(text, i) ? i : -1;
    }
  }
  return -1;
}

}  // namespace

TextCells FindNotedLines(const TextColumn& left, const TextColumn& right) {
  const bool are_behind = right.box.Width() < left.box.Width();
  const TextColumn &text = are_behind ? left : right, &column = are_behind ? right : left;
  // Notes take at most half the width of running text, and are not running text themselves.
  if (!text.is_running || column.is_running || 2 * column.box.Width() > text.box.Width()) return {};
  const EngineVector<Note> notes = NotesIn(column, text);
  const bool are_lines =
      std::ranges::all_of(notes, [](const Note& note) { return note.first == note.last; });
  // Notes of single lines count only to the right of the text.
  if (notes.size() < 2 || (are_lines && !are_behind)) return {};
  EngineVector<ptrdiff_t> starts;
  size_t beside = 0;
  for (const Note& note : notes) {
    const ptrdiff_t start = ParagraphBeside(column.lines[note.first], text);
    if (start < 0) continue;
    ++beside;
    starts.push_back(start);
    if (!are_behind) continue;
    // A note on the right also marks where its paragraph ends: at the next one that begins no
    // higher than the note's bottom.
    ptrdiff_t next = start + 1;
    while (next < text.size() && (text.lines[next].box.top < column.lines[note.last].box.bottom ||
                                  !BeginsParagraph(text, next))) {
      ++next;
    }
    if (next < text.size()) starts.push_back(next);
  }
  // Three quarters must match: three notes of four will do, two of three won't.
  if (4 * beside < 3 * notes.size()) return {};
  // The end of one noted paragraph may be the start of the next. Sorting brings such doubles
  // together, so that a look at the last line added is enough to drop them.
  std::ranges::sort(starts);
  TextCells lines;
  for (const ptrdiff_t start : starts) {
    const bool is_known = !lines.empty() && lines.back().line == text.lines[start].line;
    if (start > 0 && !is_known) lines.push_back(text.lines[start]);
  }
  return lines;
}

}  // namespace dorvane
