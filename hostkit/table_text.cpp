#include "hostkit/table_text.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "hostkit/host_text.h"

namespace dorvane {
namespace {

struct Column {
  int32_t left, right;  // on the page
  size_t width = 0;     // in characters
  size_t start = 0;
  int64_t ragged_left = 0, ragged_right = 0;

  bool IsFlushRight() const { return ragged_right < ragged_left; }
};

// Letters begin a little before or behind one another.
bool IsIn(const Column& column, const LineCell& cell) {
  const int32_t play = cell.font_height / 4;
  return cell.left + play >= column.left && cell.right <= column.right + play;
}

constexpr int32_t kFewestSpaces = 3;

// Justified prose has gaps, too, but of a single space each.
bool IsRow(const LineCells& line) {
  return std::ranges::any_of(line,
                             [](const LineCell& cell) { return cell.spaces >= kFewestSpaces; });
}

// Whether a line stands so little below a row that it's none of its own, with room for its cells.
bool BelongsTo(const LineCells& row, const LineCells& line) {
  if (row.empty() || line.empty()) return false;
  const auto [top, bottom] = std::minmax(row[0].baseline, line[0].baseline);
  const auto has_room = [&row](const LineCell& cell) {
    return std::ranges::none_of(row, [&cell](const LineCell& other) {
      return other.left <= cell.right && cell.left <= other.right;
    });
  };
  return bottom - top < line[0].font_height && std::ranges::all_of(line, has_room);
}

size_t IndentOf(const LineCell& cell) {
  return std::min(cell.text.find_first_not_of(u' '), cell.text.size());
}

// Cells have their places on the page as it lay: if that was turned, lines run in other ways there.
bool RunAcross(std::span<const LineCells> lines) {
  constexpr int64_t kNarrowest = 5;  // so many letters are as wide as one is high
  int64_t width = 0, least = 0;
  for (const LineCells& line : lines) {
    for (const LineCell& cell : line) {
      width += cell.right - cell.left;
      const auto letters = static_cast<int64_t>(cell.text.size() - IndentOf(cell));
      least += letters * cell.font_height / kNarrowest;
    }
  }
  return width >= least;
}

// Where a cell of a row has two lines, the others may stand halfway between them. They belong
// beside the first.
std::vector<LineCells> WholeRows(std::span<const LineCells> lines) {
  if (!RunAcross(lines)) return {lines.begin(), lines.end()};
  std::vector<LineCells> rows;
  for (const LineCells& line : lines) {
    if (rows.empty() || !BelongsTo(rows.back(), line)) {
      rows.push_back(line);
      continue;
    }
    LineCells& row = rows.back();
    row.insert(row.end(), line.begin(), line.end());
    std::ranges::sort(row, {}, &LineCell::left);
    int32_t width = 0, letters = 0;  // of all cells: a narrow one may be a mark
    for (LineCell& cell : row) {
      if (&cell != &row.front()) cell.text.erase(0, IndentOf(cell));  // that its own line had
      width += cell.right - cell.left;
      letters += static_cast<int32_t>(cell.text.size() - IndentOf(cell));
    }
    for (size_t i = 1; i < row.size(); ++i) {
      const int32_t gap = row[i].left - row[i - 1].right;
      row[i].spaces = std::max(gap * letters / std::max(width, 1), 1);
    }
  }
  return rows;
}

// Beside a 1 words stand nearly as far apart as cells may. These are parted in the rows around
// them, too.
void JoinWords(std::vector<LineCells>& lines) {
  constexpr size_t kNear = 8;
  for (size_t i = 0; i < lines.size(); ++i) {
    const size_t first = i - std::min(i, kNear), end = std::min(i + kNear + 1, lines.size());
    const std::span<const LineCells> near(lines.begin() + static_cast<ptrdiff_t>(first),
                                          lines.begin() + static_cast<ptrdiff_t>(end));
    LineCells& line = lines[i];
    for (size_t next = 1; next < line.size();) {
      LineCell &word = line[next - 1], &cell = line[next];
      const auto is_covered = [&](const LineCells& other) {
        return IsRow(other) && std::ranges::any_of(other, [&](const LineCell& covering) {
                 return covering.left < word.right && covering.right > cell.left;
               });
      };
      if (cell.spaces > 1 || cell.left - word.right >= word.font_height ||
          std::ranges::none_of(near, is_covered)) {
        ++next;
        continue;
      }
      (word.text += u' ') += cell.text;
      word.right = cell.right;
      line.erase(line.begin() + static_cast<ptrdiff_t>(next));
    }
  }
}

// From left to right, with those that overlap made one.
std::vector<Column> Joined(std::vector<Column> covered) {
  std::ranges::sort(covered, {}, &Column::left);
  std::vector<Column> columns;
  for (const Column& cell : covered) {
    if (columns.empty() || cell.left > columns.back().right) {
      columns.push_back(cell);
    } else {
      columns.back().right = std::max(columns.back().right, cell.right);
    }
  }
  return columns;
}

// Whether a line begins with the mark or number of a list, and has no other gap.
bool IsOfList(const LineCells& line) {
  constexpr size_t kLongest = 3;
  const std::u16string& text = line[0].text;
  const bool ends_in_mark = !IsLetter(text.back()) && (text.back() < u'0' || text.back() > u'9');
  return line.size() == 2 && ends_in_mark && text.size() <= kLongest;
}

// Whether a line that is no row has a gap between cells. The space of a typewriter is hardly wider
// than a letter.
bool IsNarrowRow(const LineCells& line) {
  if (line.size() < 2 || line[1].is_typed || IsRow(line) || IsOfList(line)) return false;
  int64_t gap = 0, width = 0, letters = 0;
  for (size_t i = 0; i < line.size(); ++i) {
    if (i > 0) gap = std::max<int64_t>(gap, line[i].left - line[i - 1].right);
    width += line[i].right - line[i].left;
    letters += std::ssize(line[i].text);
  }
  return 5 * gap * letters > 7 * width;
}

// Makes room in each column for its cell of one more line. False where there's none.
bool WidenColumns(const LineCells& line, std::vector<Column>& columns) {
  if (line.size() != columns.size()) return false;
  for (size_t i = 0; i < line.size(); ++i) {
    columns[i].left = std::min(columns[i].left, line[i].left);
    columns[i].right = std::max(columns[i].right, line[i].right);
    if (i > 0 && columns[i].left <= columns[i - 1].right) return false;
  }
  return true;
}

// The cells of a narrow table are as near as words of justified prose, but all its lines have them,
// below one another. Their gaps are widened, so that these are rows.
void WidenNarrowTables(std::vector<LineCells>& lines) {
  constexpr ptrdiff_t kFewestRows = 3;
  for (auto first = lines.begin(); first != lines.end();) {
    std::vector<Column> columns;
    for (const LineCell& cell : *first) columns.push_back({cell.left, cell.right});
    const auto end = std::find_if(first + 1, lines.end(), [&columns](const LineCells& line) {
      return !line.empty() && !WidenColumns(line, columns);
    });
    const std::span<LineCells> table(first, end);
    if (std::ranges::count_if(table, IsNarrowRow) >= kFewestRows) {
      for (LineCells& line : table) {
        for (size_t i = 1; i < line.size(); ++i) {
          line[i].spaces = std::max(line[i].spaces, kFewestSpaces);
        }
      }
    }
    first = end;
  }
}

// What the rows cover.
std::vector<Column> FindColumns(std::span<const LineCells> lines) {
  std::vector<Column> covered;
  for (const LineCells& line : lines) {
    if (!IsRow(line)) continue;
    for (const LineCell& cell : line) covered.push_back({cell.left, cell.right});
  }
  return Joined(std::move(covered));
}

// Whether each cell of a row has a column of its own, but for specks.
bool AreCellsApart(std::span<const LineCells> lines, const std::vector<Column>& columns) {
  return std::ranges::all_of(lines, [&columns](const LineCells& line) {
    return std::ranges::all_of(columns, [&line](const Column& column) {
      return std::ranges::count_if(line, [&](const LineCell& cell) {
               const bool is_speck = 2 * cell.font_height < line.front().font_height;
               return !is_speck && IsIn(column, cell);
             }) <= 1;
    });
  });
}

// Each column begins behind the longest text of the one before, with a gap as on the page.
void PlaceColumns(std::span<const LineCells> lines, std::vector<Column>& columns) {
  constexpr int32_t kNarrowestGap = 2;
  int64_t pixels = 0, characters = 1;
  for (const LineCells& line : lines) {
    for (const LineCell& cell : line) {
      pixels += cell.right - cell.left;
      characters += std::ssize(cell.text);
      for (Column& column : columns) {
        if (!IsIn(column, cell)) continue;
        column.width = std::max(column.width, cell.text.size());
        column.ragged_left += cell.left - column.left;
        column.ragged_right += column.right - cell.right;
      }
    }
  }
  const auto letter = static_cast<int32_t>(std::max<int64_t>(pixels / characters, 1));
  for (size_t i = 1; i < columns.size(); ++i) {
    const Column& before = columns[i - 1];
    const int32_t gap = std::max((columns[i].left - before.right) / letter, kNarrowestGap);
    columns[i].start = before.start + before.width + static_cast<size_t>(gap);
  }
}

// Where text that begins there on the page does, in characters.
size_t PlaceOf(int32_t left, const std::vector<Column>& columns) {
  const auto next = std::ranges::find_if(columns, [=](const Column& c) { return c.left >= left; });
  if (next == columns.begin()) return 0;
  const Column& before = next[-1];
  if (next == columns.end()) return before.start;
  const int64_t places = static_cast<int64_t>(next->start - before.start) * (left - before.left);
  return before.start + static_cast<size_t>(places / (next->left - before.left));
}

std::u16string PlainLine(const LineCells& line) {
  std::u16string text;
  for (const LineCell& cell : line) {
    text.append(static_cast<size_t>(cell.spaces), u' ') += cell.text;
  }
  return text;
}

// Whether the words of a line go on across the columns, as those of prose between a table's rows
// do.
bool IsProse(const LineCells& line, const std::vector<Column>& columns) {
  constexpr int32_t kWidestSpace = 3;  // in justified lines, in heights of the font
  const auto is_across = [&columns](const LineCell& words) {
    return std::ranges::none_of(columns, [&](const Column& column) { return IsIn(column, words); });
  };
  const auto are_apart = [](const LineCell& words, const LineCell& next) {
    return next.left - words.right > kWidestSpace * words.font_height;
  };
  return line.size() > 1 && !IsRow(line) && std::any_of(line.begin() + 1, line.end(), is_across) &&
         std::ranges::adjacent_find(line, are_apart) == line.end();
}

// Text of one piece that doesn't keep to the columns stays as it is. Headings that reach over
// several of them stand where they do on the page. The last cell may reach beyond its own, as what
// goes on below an entry does, and the label of a total ends where a column of numbers does.
std::u16string LineInColumns(const LineCells& line, const std::vector<Column>& columns) {
  const bool is_prose = IsProse(line, columns);
  std::u16string text;
  for (const LineCell& cell : line) {
    if (is_prose && !text.empty()) {
      text.append(static_cast<size_t>(cell.spaces), u' ') += cell.text;
      continue;
    }
    const bool may_be_label = line.size() > 1 && cell.left - columns[0].left > cell.font_height;
    const auto ends_there = [&](const Column& column) {
      return may_be_label && column.IsFlushRight() &&
             2 * std::abs(cell.right - column.right) <= cell.font_height;
    };
    const auto begins_there = [&](const Column& column) {
      return std::abs(cell.left - column.left) <= cell.font_height;
    };
    auto column = std::ranges::find_if(columns, [&](const Column& c) { return IsIn(c, cell); });
    if (column == columns.end()) column = std::ranges::find_if(columns, ends_there);
    if (column == columns.end()) column = std::ranges::find_if(columns, begins_there);
    if (column == columns.end()) {
      if (line.size() == 1) return PlainLine(line);
      if (text.empty() || cell.spaces >= kFewestSpaces) {
        const size_t least = text.empty() ? 0 : text.size() + 1;
        text.resize(std::max(PlaceOf(cell.left, columns), least), u' ');
      } else {
        text.append(static_cast<size_t>(std::max(cell.spaces, 1)), u' ');
      }
      text += cell.text;
      continue;
    }
    const size_t end = column->start + column->width;
    const bool is_flush_right =
        ends_there(*column) ||
        (column != columns.begin() && column->IsFlushRight() && cell.text.size() <= column->width);
    const size_t start = is_flush_right ? end - std::min(cell.text.size(), end) : column->start;
    const size_t least = text.empty() ? 0 : text.size() + 1;
    text.resize(std::max(start, least), u' ');
    text += cell.text;
  }
  return text;
}

// Whether rows that end below one another on the page also do with its own spaces, as those of
// typewriters and tills.
bool DoPlainRowsMeet(std::span<const LineCells> lines) {
  int pairs = 0, meeting = 0;
  const LineCells* above = nullptr;
  for (const LineCells& line : lines) {
    if (!IsRow(line)) continue;
    const LineCell& last = line.back();
    if (above != nullptr && 2 * std::abs(above->back().right - last.right) <= last.font_height) {
      ++pairs;
      meeting += PlainLine(*above).size() == PlainLine(line).size();
    }
    above = &line;
  }
  return pairs > 0 && 3 * meeting >= 2 * pairs;
}

// Whether an entry of a row has a further line below it.
bool GoesOnBelow(const LineCells& row, const LineCells& line) {
  if (!IsRow(row) || line.size() != 1 || IndentOf(line[0]) > 0) return false;
  return std::any_of(row.begin() + 1, row.end(), [&line](const LineCell& cell) {
    return 4 * std::abs(line[0].left - cell.left) <= cell.font_height;
  });
}

// The most lines that share columns. Others may stand right above them, as those of a letterhead,
// or a heading whose words are too close to be cells. Empty when they are few.
std::span<const LineCells> LinesInColumns(std::span<const LineCells> lines) {
  constexpr ptrdiff_t kFewestRows = 3;  // or two, where an entry goes on
  const ptrdiff_t rows = std::ranges::count_if(lines, IsRow);
  const bool goes_on = std::ranges::adjacent_find(lines, GoesOnBelow) != lines.end();
  if (rows + goes_on < kFewestRows) return {};
  if (AreCellsApart(lines, FindColumns(lines))) return lines;
  if (DoPlainRowsMeet(lines)) return {};
  std::span<const LineCells> longest;
  for (size_t first = 0, end = 1; end <= lines.size(); ++end) {
    std::span<const LineCells> part = lines.subspan(first, end - first);
    for (; !AreCellsApart(part, FindColumns(part)); ++first) part = part.subspan(1);
    if (part.size() > longest.size()) longest = part;
  }
  const ptrdiff_t rows_in_columns = std::ranges::count_if(longest, IsRow);
  const bool are_many = rows_in_columns >= kFewestRows && 3 * rows_in_columns >= rows;
  return are_many ? longest : std::span<const LineCells>();
}

std::u16string TextOfTable(std::span<const LineCells> lines) {
  const std::span<const LineCells> table = LinesInColumns(lines);
  std::vector<Column> columns = FindColumns(table);
  const bool is_table = columns.size() > 1;
  if (is_table) PlaceColumns(table, columns);
  std::u16string text;
  for (const LineCells& line : lines) {
    (text += is_table ? LineInColumns(line, columns) : PlainLine(line)) += u'\n';
  }
  return text;
}

// With the empty line behind it.
size_t LengthOfParagraph(std::span<const LineCells> lines) {
  const auto end = std::ranges::find_if(lines, &LineCells::empty);
  return static_cast<size_t>(end - lines.begin()) + (end != lines.end() ? 1 : 0);
}

// How many of a table's columns have text in both of its parts.
ptrdiff_t CountShared(const std::vector<Column>& table, const std::vector<Column>& above,
                      const std::vector<Column>& below) {
  const auto has_text_of = [](const Column& column, const std::vector<Column>& part) {
    return std::ranges::any_of(part, [&column](const Column& own) {
      return own.left >= column.left && own.right <= column.right;
    });
  };
  return std::ranges::count_if(table, [&](const Column& column) {
    return has_text_of(column, above) && has_text_of(column, below);
  });
}

// Where the rows of a table stand apart, each is a paragraph.
size_t LengthOfTable(std::span<const LineCells> lines) {
  constexpr ptrdiff_t kFewestShared = 2;
  size_t length = LengthOfParagraph(lines);
  std::vector<Column> columns = FindColumns(lines.first(length));
  while (length < lines.size()) {
    const size_t added = LengthOfParagraph(lines.subspan(length));
    const std::vector<Column> below = FindColumns(lines.subspan(length, added));
    std::vector<Column> both = columns;
    both.insert(both.end(), below.begin(), below.end());
    both = Joined(std::move(both));
    if (CountShared(both, columns, below) < kFewestShared ||
        !AreCellsApart(lines.first(length + added), both)) {
      break;
    }
    columns = std::move(both);
    length += added;
  }
  return length;
}

}  // namespace

std::u16string TextOfLines(std::span<const LineCells> all_lines) {
  std::vector<LineCells> lines = WholeRows(all_lines);
  WidenNarrowTables(lines);
  JoinWords(lines);
  std::u16string text;
  for (std::span<const LineCells> rest(lines); !rest.empty();) {
    const size_t length = LengthOfTable(rest);
    text += TextOfTable(rest.first(length));
    rest = rest.subspan(length);
  }
  return text;
}

}  // namespace dorvane
