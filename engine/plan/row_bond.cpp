#include "engine/plan/row_bond.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <tuple>

#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Logarithms of how many times likelier something is in rows than by chance.
constexpr double kLevel = 1.4;   // a line level with another: one of four is
constexpr double kUneven = 2.5;  // a line beside others, but level with none: the other way round
constexpr double kEnough = 2.5;

int32_t DistanceBetween(const TextCell& upper, const TextCell& lower) {
  return lower.baseline - upper.baseline;
}

// The text's line beside each head. Others stand beside lines but are level with none, or beside
// white in the midst of the text, as headings do.
struct Steps {
  struct Step {
    const TextCell* head;
    ptrdiff_t line;
  };
  EngineVector<Step> level;
  ptrdiff_t uneven = 0, beside_white = 0;
};

// That on which most of these agree, but for some play. Of several, the one nearest to 0.
double MostCommon(EngineVector<double> offsets, double play) {
  std::ranges::sort(offsets);
  double common = 0;
  ptrdiff_t most = 0;
  for (auto first = offsets.begin(); first != offsets.end(); ++first) {
    const ptrdiff_t count = std::upper_bound(first, offsets.end(), *first + play) - first;
    const double middle = first[count / 2];
    if (count > most || (count == most && std::abs(middle) < std::abs(common))) {
      common = middle;
      most = count;
    }
  }
  return common;
}

Steps StepsOf(const TextColumn& heads, const TextColumn& text) {
  // In letter sizes. The rows of creased paper may be a little uneven.
  constexpr double kLevelTo = 0.125, kUnevenFrom = 0.3;
  const auto distance_to = [](const TextCell& line, const TextCell& head) {
    return head.baseline - line.BaselineAt(head.box.MiddleX());
  };
  // Type of another size may all stand higher or lower: what its lines are higher comes on top.
  const double farthest =
      2 * std::abs(text.letter_size - heads.letter_size) + kLevelTo * text.letter_size;
  EngineVector<double> offsets = {0};
  for (const TextCell& head : heads.lines) {
    for (const TextCell& line : text.lines) {
      const double offset = distance_to(line, head);
      if (std::abs(offset) <= farthest) offsets.push_back(offset);
    }
  }
  const double usual = MostCommon(std::move(offsets), 2 * kLevelTo * text.letter_size);
  Steps steps;
  for (const TextCell& head : heads.lines) {
    const auto unevenness = [&](const TextCell& line) {
      return std::abs(distance_to(line, head) - usual) / text.letter_size;
    };
    const auto is_beside = [&head](const TextCell& line) {
      return line.box.top < head.box.bottom && line.box.bottom > head.box.top;
    };
    const auto nearest = std::ranges::min_element(text.lines, {}, unevenness);
    if (unevenness(*nearest) <= kLevelTo) {
      steps.level.push_back({&head, nearest - text.lines.begin()});
    } else if (unevenness(*nearest) > kUnevenFrom) {
      const bool is_uneven = std::ranges::any_of(text.lines, is_beside);
      steps.uneven += is_uneven;
      steps.beside_white +=
          !is_uneven && head.box.top > text.box.top && head.box.bottom < text.box.bottom;
    }
  }
  return steps;
}

// How well the heads agree with the lines at which something begins: those after white, or after a
// line that ends early.
double WeighBeginnings(const Steps& steps, const TextColumn& text, int32_t pitch) {
  constexpr double kOfHeads = 0.8;  // the share of those that do
  const auto begins = [&](ptrdiff_t line) {
    if (line == 0) return true;
    const TextCell &above = text.lines[line - 1], &own = text.lines[line];
    return 8 * int64_t{DistanceBetween(above, own)} > 9 * int64_t{pitch} ||
           above.box.right + own.first_word.Width() + text.letter_size < text.box.right;
  };
  ptrdiff_t beginnings = 0;
  for (ptrdiff_t i = 0; i < text.size(); ++i) beginnings += begins(i);
  const double share = (beginnings + 1.0) / (text.size() + 2.0);
  double weight = 0;
  for (const Steps::Step& step : steps.level) {
    weight +=
        begins(step.line) ? std::log(kOfHeads / share) : std::log((1 - kOfHeads) / (1 - share));
  }
  return weight;
}

double WeighRows(const Steps& steps, const TextColumn& heads, const TextColumn& text) {
  const int32_t pitch = ClosestPitch(text);
  EngineVector<int32_t> distances;
  for (ptrdiff_t i = 1; i < heads.size(); ++i) {
    distances.push_back(DistanceBetween(heads.lines[i - 1], heads.lines[i]));
  }
  if (distances.empty()) return 0;
  const ptrdiff_t apart = std::ranges::count_if(
      distances, [pitch](int32_t distance) { return 2 * int64_t{distance} > 3 * int64_t{pitch}; });
  const bool are_apart = 4 * apart >= 3 * std::ssize(distances);
  // Where all lines are set closely, blocks of them may stand in rows, as addresses do.
  const auto [shorter, longer] = std::minmax(heads.length, text.length);
  if (!are_apart && longer < 1.6 * shorter) return 0;
  const int32_t usual = Median(distances);
  double weight = kLevel * static_cast<double>(steps.beside_white);
  if (are_apart) weight += WeighBeginnings(steps, text, pitch);
  for (size_t i = 1; i < steps.level.size(); ++i) {
    const auto& [above, line_above] = steps.level[i - 1];
    const auto& [head, line] = steps.level[i];
    // A list that is set as closely as the text may have white of its own beside its lines.
    const bool is_common = are_apart || line == line_above + 1;
    if (is_common && 4 * std::abs(DistanceBetween(*above, *head) - usual) > text.letter_size) {
      weight += kLevel;
    }
  }
  return weight;
}

RowBond BondOf(const TextColumn& heads, const TextColumn& text) {
  const Steps steps = StepsOf(heads, text);
  const double uneven = kUneven * static_cast<double>(steps.uneven);
  const double level = kLevel * static_cast<double>(steps.level.size());
  if (steps.uneven > 1 && uneven > level + kLevel) return RowBond::kNone;
  if (WeighRows(steps, heads, text) - uneven <= kEnough) return RowBond::kUnknown;
  return std::ssize(steps.level) == text.size() ? RowBond::kEachLine : RowBond::kSure;
}

// Lines that follow each other as closely as any.
struct Cell {
  const TextCell *first, *last;
  ptrdiff_t lines = 1;
};

EngineVector<Cell> CellsIn(const TextColumn& column, int32_t pitch) {
  EngineVector<Cell> cells;
  for (const TextCell& line : column.lines) {
    if (!cells.empty() &&
        8 * int64_t{DistanceBetween(*cells.back().last, line)} <= 9 * int64_t{pitch}) {
      cells.back().last = &line;
      ++cells.back().lines;
    } else {
      cells.push_back({&line, &line});
    }
  }
  return cells;
}

// The lines of two columns between white that goes across both, as a note and its entry.
struct RowBand {
  TextCells heads, text;
};

// Where a date of several lines ends with its last year, the next one begins, with or without
// white.
EngineVector<double> BeginningsAfterYears(const TextColumn& dates, int32_t column) {
  // Words may have letters of one height, too, but these are low, or few.
  const auto is_year = [&dates](const TextCell& line) {
    return line.is_figure && !line.ends_in_colon && 5 * line.size >= 4 * dates.letter_size &&
           2 * line.box.Width() >= 3 * dates.letter_size;
  };
  EngineVector<double> beginnings;
  for (ptrdiff_t i = 1; i < dates.size(); ++i) {
    const TextCell& line = dates.lines[i];
    if (line.is_figure || !is_year(dates.lines[i - 1])) continue;
    beginnings.push_back(line.BaselineAt(column) - dates.letter_size / 2.0);
  }
  return beginnings;
}

// Where a note with white above it stands beside a paragraph: the line before that ends early.
void AddParagraphs(const TextColumn& notes, const TextColumn& text, EngineVector<double>& rows) {
  const EngineVector<Cell> cells =
      CellsIn(notes, std::min(ClosestPitch(notes), ClosestPitch(text)));
  for (ptrdiff_t i = 1; i < text.size(); ++i) {
    const TextCell& line = text.lines[i];
    if (text.IsFull(i - 1)) continue;
    const auto is_level = [&](const Cell& note) {
      return 4 * std::abs(note.first->BaselineAt(line.box.MiddleX()) - line.baseline) <=
             text.letter_size;
    };
    if (std::ranges::any_of(cells, is_level)) {
      rows.push_back(line.BaselineAt(text.box.left) - text.letter_size / 2.0);
    }
  }
}

// White is what is wider than the distances between lines, which differ little among themselves.
EngineVector<RowBand> BandsOf(const TextColumn& heads, const TextColumn& text) {
  struct Line {
    double baseline;
    const TextCell* cell;
    bool is_head;
  };
  const int32_t column = text.box.left;
  EngineVector<Line> lines;
  for (const TextCell& head : heads.lines) lines.push_back({head.BaselineAt(column), &head, true});
  for (const TextCell& line : text.lines) lines.push_back({line.BaselineAt(column), &line, false});
  std::ranges::sort(lines, {}, &Line::baseline);
  EngineVector<int32_t> distances;
  for (const TextColumn* side : {&text, &heads}) {
    // Notes in smaller type have closer lines, which tell nothing about the text's.
    const int32_t least =
        distances.empty() ? text.letter_size / 2 + 1 : std::ranges::min(distances);
    for (ptrdiff_t i = 1; i < side->size(); ++i) {
      const int32_t distance = DistanceBetween(side->lines[i - 1], side->lines[i]);
      if (distance >= least) distances.push_back(distance);
    }
  }
  if (distances.empty()) return {};
  std::ranges::sort(distances);
  const auto white = std::ranges::adjacent_find(
      distances, [](int32_t narrow, int32_t wide) { return 5 * wide > 6 * narrow; });
  const int32_t widest =
      white != distances.end() ? *white + text.letter_size / 10 : distances.back();
  EngineVector<double> beginnings = BeginningsAfterYears(heads, column);
  if (text.is_running) AddParagraphs(heads, text, beginnings);
  EngineVector<RowBand> bands(1);
  for (size_t i = 0; i < lines.size(); ++i) {
    const auto begins = [&](double row) {
      return row > lines[i - 1].baseline && row <= lines[i].baseline;
    };
    if (i > 0 && (lines[i].baseline - lines[i - 1].baseline > widest ||
                  std::ranges::any_of(beginnings, begins))) {
      bands.emplace_back();
    }
    (lines[i].is_head ? bands.back().heads : bands.back().text).push_back(*lines[i].cell);
  }
  return bands;
}

double WeighDistance(double distance, int32_t letter_size) {
  constexpr double kLevelTo = 0.125;  // in letter sizes
  return std::abs(distance) <= kLevelTo * letter_size ? kLevel : -kUneven;
}

// Whether these are cells of one, two or three lines that stand in the middle of their rows, or at
// the foot. Few of their lines are level then.
bool AreCellsOfRows(const TextColumn& a, const TextColumn& b) {
  const int32_t pitch = std::min(ClosestPitch(a), ClosestPitch(b));
  const int32_t size = a.letter_size;
  double in_middle = 0, at_foot = 0;
  const EngineVector<Cell> others = CellsIn(b, pitch);
  for (const Cell& cell : CellsIn(a, pitch)) {
    for (const Cell& other : others) {
      const int32_t column = other.first->box.MiddleX();
      const double top = cell.first->BaselineAt(column) - other.first->baseline;
      const double foot = cell.last->BaselineAt(column) - other.last->baseline;
      const double height = other.last->baseline - other.first->baseline;
      const bool are_beside = top < height + size && foot > -height - size;
      if (!are_beside || cell.lines == other.lines) continue;
      in_middle += WeighDistance((top + foot) / 2, size);
      at_foot += WeighDistance(foot, size);
    }
  }
  return std::max(in_middle, at_foot) > kEnough;
}

}  // namespace

NotedEntries FindNotedEntries(const TextColumn& notes, const TextColumn& text) {
  constexpr size_t kLongestNote = 4;
  if (3 * notes.box.Width() > 2 * text.box.Width()) return {};
  NotedEntries found = {.starts = {}, .are_rows = true};
  EngineVector<double> offsets;
  ptrdiff_t rows = 0, others = 0;
  for (const RowBand& band : BandsOf(notes, text)) {
    if (band.heads.empty() || band.text.empty()) {
      others += band.heads.size() != 1;  // which may be a heading
      continue;
    }
    if (band.heads.size() > kLongestNote) return {};
    const TextCell &first = band.heads.front(), &last = band.heads.back();
    if (!offsets.empty()) found.starts.push_back(first);
    // Each line of a date tells something by itself, unlike those of a longer note.
    found.are_rows &= band.heads.size() == 1 || notes.holds_figures ||
                      std::ranges::all_of(band.heads, &TextCell::holds_number);
    const bool are_alike = first.is_figure == last.is_figure ||
                           2 * std::abs(first.box.Width() - last.box.Width()) < notes.letter_size;
    rows += band.heads.size() == band.text.size() && are_alike;
    const auto offset = [&text = band.text.front()](const TextCell& head) {
      return head.baseline - text.BaselineAt(head.box.MiddleX());
    };
    // A heading may stand above the note.
    const auto head = std::ranges::find_if(
        band.heads, [&](const TextCell& line) { return 2 * offset(line) > -text.letter_size; });
    offsets.push_back(offset(head != band.heads.end() ? *head : first));
  }
  if (offsets.size() < 2 || 2 * rows > std::ssize(offsets)) return {};
  const double usual = Median(EngineVector<double>(offsets));
  if (std::abs(usual) > text.letter_size) return {};
  double weight = -kLevel - kUneven * static_cast<double>(others);  // one of them is level anyway
  for (const double offset : offsets) weight += WeighDistance(offset - usual, text.letter_size);
  return weight > kEnough ? found : NotedEntries();
}

RowBond RowBondOf(const TextColumn& a, const TextColumn& b) {
  if (AreCellsOfRows(a, b)) return RowBond::kEachLine;
  constexpr double kShortestLine = 8;  // of prose: dates may fill their column, too
  const auto is_prose = [](const TextColumn& column) {
    return column.is_running || (column.HoldsProse() && column.length >= kShortestLine);
  };
  const auto is_one_column = [](const TextColumn& column) {
    return column.size() == 1 || column.pitch >= 1;
  };
  if (!is_one_column(a) || !is_one_column(b)) return RowBond::kUnknown;
  if (is_prose(a) && is_prose(b)) return RowBond::kUnknown;  // it may be set on common lines
  const auto& [heads, text] = a.size() <= b.size() ? std::tie(a, b) : std::tie(b, a);
  const RowBond bond = BondOf(heads, text);
  // Where nearly each line has its own of the other column, either may hold headings, too.
  const bool may_be_heads = 4 * heads.size() >= 3 * text.size();
  return bond == RowBond::kUnknown && may_be_heads ? BondOf(text, heads) : bond;
}

}  // namespace dorvane
