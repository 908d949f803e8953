#include "engine/plan/side_notes.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

namespace dorvane {
namespace {

struct Note {
  ptrdiff_t first, last;  // of the notes' lines
};

bool GoesOn(const TextColumn& column, ptrdiff_t line, int32_t pitch) {
  return line > 0 && 4 * int64_t{column.lines[line].baseline - column.lines[line - 1].baseline} <=
                         5 * int64_t{pitch};
}

EngineVector<Note> NotesIn(const TextColumn& column, int32_t pitch) {
  EngineVector<Note> notes;
  for (ptrdiff_t i = 0; i < column.size(); ++i) {
    if (!GoesOn(column, i, pitch)) notes.push_back({i, i});
    notes.back().last = i;
  }
  return notes;
}

// After a line that ends early, or indented, or with white above it. Ragged lines may all end a
// little early.
bool BeginsParagraph(const TextColumn& text, ptrdiff_t line, int32_t pitch) {
  if (!GoesOn(text, line, pitch)) return true;
  const TextCell &above = text.lines[line - 1], &own = text.lines[line];
  return above.box.right + own.first_word.Width() + text.letter_size < text.box.right ||
         2 * (own.box.left - above.box.left) > text.letter_size;
}

double DistanceTo(const TextCell& line, const TextCell& note) {
  return std::abs(line.BaselineAt(note.box.MiddleX()) - note.baseline);
}

// The text's line beside a note; -1 if there is none.
ptrdiff_t LineBeside(const TextCell& note, const TextColumn& text) {
  const auto line = std::ranges::find_if(text.lines, [&](const TextCell& other) {
    return 2 * DistanceTo(other, note) < text.letter_size;
  });
  return line != text.lines.end() ? line - text.lines.begin() : -1;
}

}  // namespace

TextCells FindNotedLines(const TextColumn& left, const TextColumn& right) {
  const bool are_behind = right.box.Width() < left.box.Width();
  const TextColumn &text = are_behind ? left : right, &column = are_behind ? right : left;
  if (!text.is_running || column.is_running || 2 * column.box.Width() > text.box.Width()) return {};
  const int32_t pitch = ClosestPitch(text);
  const EngineVector<Note> notes = NotesIn(column, pitch);
  const bool are_lines =
      std::ranges::all_of(notes, [](const Note& note) { return note.first == note.last; });
  if (notes.size() < 2 || (are_lines && !are_behind)) return {};
  // Among short lines each begins something. Notes are level with those that have white above them.
  ptrdiff_t begins = 0;
  for (ptrdiff_t i = 0; i < text.size(); ++i) begins += BeginsParagraph(text, i, pitch);
  const bool are_short = 2 * begins > text.size();
  EngineVector<ptrdiff_t> starts;
  TextCells lines;
  size_t beside = 0, uneven = 0;  // in a table each line of one has its line of the other
  for (const Note& note : notes) {
    const TextCell& first = column.lines[note.first];
    const ptrdiff_t start = LineBeside(first, text);
    if (start < 0) {
      // A heading of the notes that follow has nothing beside it.
      const auto is_beside = [&first](const TextCell& line) {
        return line.box.top < first.box.bottom && line.box.bottom > first.box.top;
      };
      if (note.first > 0 && std::ranges::none_of(text.lines, is_beside)) lines.push_back(first);
      continue;
    }
    const bool is_level = 8 * DistanceTo(text.lines[start], first) <= text.letter_size;
    beside +=
        are_short ? is_level && !GoesOn(text, start, pitch) : BeginsParagraph(text, start, pitch);
    ptrdiff_t end = start + 1;
    while (end < text.size() && GoesOn(text, end, pitch)) ++end;
    const bool runs_on = start + 1 < text.size() && !BeginsParagraph(text, start + 1, pitch);
    uneven += are_lines ? runs_on : end - start != note.last - note.first + 1;
    starts.push_back(start);
    if (!are_behind) continue;
    ptrdiff_t next = start + 1;
    while (next < text.size() && (text.lines[next].box.top < column.lines[note.last].box.bottom ||
                                  !BeginsParagraph(text, next, pitch))) {
      ++next;
    }
    if (next < text.size()) starts.push_back(next);
  }
  const size_t headings = lines.size();
  if (4 * (beside + headings) < 3 * notes.size() || beside < 2 * headings || uneven < 2 ||
      5 * uneven < beside) {
    return {};
  }
  std::ranges::sort(starts);
  for (const ptrdiff_t start : starts) {
    const bool is_known = !lines.empty() && lines.back().line == text.lines[start].line;
    if (start > 0 && !is_known) lines.push_back(text.lines[start]);
  }
  return lines;
}

}  // namespace dorvane
