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

// Whether the lines follow each other at one distance whatever stands beside them: the list at the
// side of a web page is level with some lines of its text by chance.
bool KeepsItsPace(const TextColumn& list, const TextColumn& text) {
  constexpr ptrdiff_t kFewestLines = 3;
  if (list.size() < kFewestLines) return false;
  EngineVector<int32_t> pitches;
  for (ptrdiff_t i = 1; i < list.size(); ++i) {
    pitches.push_back(list.lines[i].baseline - list.lines[i - 1].baseline);
  }
  const auto [closest, widest] = std::ranges::minmax(pitches);
  const auto is_level = [&text](const TextCell& line) {
    return std::ranges::any_of(text.lines, [&](const TextCell& other) {
      return 8 * DistanceTo(other, line) <= text.letter_size;
    });
  };
  return 4 * (widest - closest) <= list.letter_size && !std::ranges::all_of(list.lines, is_level);
}

// The widest distance between lines of one entry. Most entries may have a single line: what parts
// these is wider than the closest lines.
int32_t PitchWithinEntries(const TextColumn& notes, const TextColumn& text) {
  EngineVector<int32_t> pitches;
  for (const TextColumn* column : {&notes, &text}) {
    for (ptrdiff_t i = 1; i < column->size(); ++i) {
      const int32_t pitch = column->lines[i].baseline - column->lines[i - 1].baseline;
      if (pitch >= text.letter_size) pitches.push_back(pitch);
    }
  }
  std::ranges::sort(pitches);
  const auto widest = std::ranges::adjacent_find(
      pitches, [](int32_t close, int32_t apart) { return 6 * apart > 7 * close; });
  const int32_t closest = std::min(ClosestPitch(notes), ClosestPitch(text));
  return widest != pitches.end() ? std::min(*widest, closest) : closest;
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

NotedEntries FindNotedEntries(const TextColumn& notes, const TextColumn& text) {
  constexpr ptrdiff_t kFewestEntries = 2, kLongestNote = 4;
  if (notes.is_running || 3 * notes.box.Width() > 2 * text.box.Width()) return {};
  if (KeepsItsPace(notes, text)) return {};
  const int32_t pitch = PitchWithinEntries(notes, text);
  const auto is_close_below = [&](const TextCell& line, const TextColumn& column) {
    return std::ranges::any_of(column.lines, [&](const TextCell& above) {
      const double distance = line.baseline - above.BaselineAt(line.box.MiddleX());
      return 2 * distance > text.letter_size && 8 * distance < 9.0 * pitch;
    });
  };
  // From one column to the other, as either may have less lines.
  const auto goes_on = [&](const TextCell& line) {
    return is_close_below(line, notes) || is_close_below(line, text);
  };
  // A dash alone in its line may have been taken for dirt, so that a note seems to go on after a
  // gap, once. But where most notes are single lines, no white stands above some of the entries.
  ptrdiff_t single = 0, after_gap = 0, in_a_row = 0, most_in_a_row = 0;
  for (ptrdiff_t i = 0; i < notes.size(); ++i) {
    const bool may_go_on = goes_on(notes.lines[i]);
    const bool is_after_gap = may_go_on && !is_close_below(notes.lines[i], notes);
    after_gap += is_after_gap;
    in_a_row = is_after_gap ? in_a_row + 1 : 0;
    most_in_a_row = std::max(most_in_a_row, in_a_row);
    single += !may_go_on && (i + 1 == notes.size() || !goes_on(notes.lines[i + 1]));
  }
  const bool may_lack_dashes = after_gap > single && most_in_a_row == 1;
  // Words may have letters of one height, too, but these are low, or few.
  const auto is_year = [&notes](const TextCell& line) {
    return line.is_figure && !line.ends_in_colon && 5 * line.size >= 4 * notes.letter_size &&
           2 * line.box.Width() >= 3 * notes.letter_size;
  };
  // A date may go on in a second line, and ends with its last year.
  const auto note_goes_on = [&](ptrdiff_t i) {
    const TextCell& line = notes.lines[i];
    if (is_year(notes.lines[i - 1]) && !line.is_figure) return false;
    return may_lack_dashes ? goes_on(line) : is_close_below(line, notes);
  };
  NotedEntries found = {.starts = {}, .are_rows = true};
  ptrdiff_t entries = 0, others = 0, headings = 0;
  for (ptrdiff_t first = 0, next = 0; first < notes.size(); first = next) {
    const TextCell& note = notes.lines[first];
    for (next = first + 1; next < notes.size() && note_goes_on(next);) ++next;
    if (next - first > kLongestNote) return {};  // a column of its own
    if (first > 0) found.starts.push_back(note);
    // Each line of a date tells something by itself, unlike those of a longer note.
    found.are_rows &= next == first + 1 || notes.holds_figures;
    const auto is_beside = [&note](const TextCell& line) {
      return line.box.top < note.box.bottom && line.box.bottom > note.box.top;
    };
    const ptrdiff_t start = LineBeside(note, text);
    if (start < 0) {  // a heading has nothing beside it
      if (std::ranges::any_of(text.lines, is_beside)) return {};
      ++headings;
      continue;
    }
    // The lines of a column of its own stand beside any line of the text.
    if (goes_on(text.lines[start]) && !goes_on(note)) return {};
    const ptrdiff_t next_start = next < notes.size() ? LineBeside(notes.lines[next], text) : -1;
    ptrdiff_t end = start + 1;
    while (end < text.size() && end != next_start && goes_on(text.lines[end])) ++end;
    // The rows of a table have as many cells in each column, and these are of one kind.
    const TextCell& last = notes.lines[next - 1];
    const bool are_alike = note.is_figure == last.is_figure ||
                           2 * std::abs(note.box.Width() - last.box.Width()) < notes.letter_size;
    const bool may_be_rows = end - start == next - first && are_alike;
    ++(may_be_rows ? others : entries);
  }
  // Some lines of a panel may stand beside white by chance: headings are few.
  const bool are_entries =
      entries + others >= std::max(kFewestEntries, 2 * headings) && 2 * entries >= others;
  return are_entries ? found : NotedEntries();
}

}  // namespace dorvane
