#include "engine/plan/cards.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <functional>

namespace dorvane {
namespace {

// From the begin of a card to its end, down or across the sheet.
struct Extent {
  int32_t begin, end;
};

// Whether cards begin at even distances, end there or have their middles there: few fill their
// place, and none is longer.
bool AreEven(const EngineVector<Extent>& cards, int32_t play) {
  const auto are_even = [&](auto place) {
    EngineVector<int32_t> distances;
    for (size_t i = 1; i < cards.size(); ++i) {
      distances.push_back(place(cards[i]) - place(cards[i - 1]));
    }
    const auto [least, most] = std::ranges::minmax(distances);
    return most - least <= play && std::ranges::all_of(cards, [most = most](const Extent& card) {
             return card.end - card.begin < most;
           });
  };
  return are_even([](const Extent& card) { return card.begin; }) ||
         are_even([](const Extent& card) { return card.end; }) ||
         are_even([](const Extent& card) { return (card.begin + card.end) / 2; });
}

constexpr ptrdiff_t kFewestLines = 3;  // of a card on a sheet

// Whether all have several lines, with more white between them than stanzas have. Less will do on a
// full sheet if some have fewer lines than those beside them.
bool AreCards(const EngineVector<EngineVector<TextCells>>& rows, int32_t distance) {
  constexpr int32_t kFarApart = 3;  // in lines
  constexpr size_t kFullSheet = 5;
  constexpr ptrdiff_t kFewestUneven = 2;
  ptrdiff_t uneven = 0;
  bool are_far_apart = true;
  for (const EngineVector<TextCells>& row : rows) {
    ptrdiff_t fewest = PTRDIFF_MAX, most = 0;
    for (const TextCells& cells : row) {
      if (cells.empty()) continue;
      const TextColumn card(cells);
      fewest = std::min(fewest, card.size());
      most = std::max(most, card.size());
      are_far_apart &= distance / kFarApart >= ClosestPitch(card);
    }
    if (fewest < kFewestLines) return false;
    uneven += fewest < most;
  }
  return are_far_apart || (rows.size() >= kFullSheet && uneven >= kFewestUneven);
}

// One of text: others hold what is left of dotted frames.
struct TextRow {
  size_t index;
  int32_t baseline;
};

EngineVector<TextRow> TextRowsOf(std::span<const TextCells> rows, int32_t letter_size) {
  const auto is_text = [letter_size](const TextCell& cell) { return 2 * cell.size >= letter_size; };
  EngineVector<TextRow> text;
  for (size_t i = 0; i < rows.size(); ++i) {
    const auto cell = std::ranges::find_if(rows[i], is_text);
    if (cell != rows[i].end()) text.push_back({i, cell->baseline});
  }
  return text;
}

// Rows that are closer to each other than to others: a row of cards.
struct Band {
  size_t first_row;
  Extent lines;  // their baselines
};

EngineVector<Band> BandsOf(const EngineVector<TextRow>& rows, int32_t least_distance) {
  EngineVector<Band> bands = {{0, {rows[0].baseline, rows[0].baseline}}};
  for (size_t i = 1; i < rows.size(); ++i) {
    const auto& [index, baseline] = rows[i];
    if (baseline - rows[i - 1].baseline >= least_distance) bands.push_back({index, {baseline, 0}});
    bands.back().lines.end = baseline;
  }
  return bands;
}

// How far a line is from the one above it, and the line that stands beside it at the same height:
// in lines of their columns.
struct LinePair {
  const TextCell* line;
  double distance;
  double beside_distance = 0;  // 0 if there's none
};

double DistanceAbove(const TextColumn& column, ptrdiff_t line) {
  return static_cast<double>(column.lines[line].baseline - column.lines[line - 1].baseline) /
         ClosestPitch(column);
}

// The same for the line of another column that stands at this height; 0 if there's none.
double DistanceBeside(const TextCell& line, const TextColumn& other) {
  for (ptrdiff_t i = 1; i < other.size(); ++i) {
    const TextCell& beside = other.lines[i];
    const double offset = line.BaselineAt(beside.box.MiddleX()) - beside.baseline;
    if (8 * std::abs(offset) <= other.letter_size) return DistanceAbove(other, i);
  }
  return 0;
}

// Below the first lines of both.
EngineVector<LinePair> PairsOf(const TextColumn& column, const TextColumn& other) {
  EngineVector<LinePair> pairs;
  for (ptrdiff_t i = 1; i < column.size(); ++i) {
    const TextCell& line = column.lines[i];
    const double top = other.lines[0].BaselineAt(line.box.MiddleX());
    if (8 * (line.baseline - top) <= column.letter_size) continue;
    pairs.push_back({&line, DistanceAbove(column, i), DistanceBeside(line, other)});
  }
  return pairs;
}

}  // namespace

EngineVector<EngineVector<TextCells>> FindCardSheet(std::span<const TextCells> rows,
                                                    int32_t letter_size) {
  constexpr size_t kFewestRows = 3;
  const EngineVector<TextRow> text_rows = TextRowsOf(rows, letter_size);
  if (text_rows.size() < kFewestRows * kFewestLines) return {};
  TextCells text;
  for (const TextRow& row : text_rows) {
    text.insert(text.end(), rows[row.index].begin(), rows[row.index].end());
  }
  const EngineVector<Gutter> gutters = FindGutters(text);
  EngineVector<Extent> columns;
  for (const TextCells& column : PartsBetween(gutters, text)) {
    const Rect box = BoundsOf(column);
    columns.push_back({box.left, box.right});
  }
  if (gutters.empty() || !AreEven(columns, 2 * letter_size)) return {};
  EngineVector<int32_t> distances;
  for (size_t i = 1; i < text_rows.size(); ++i) {
    distances.push_back(text_rows[i].baseline - text_rows[i - 1].baseline);
  }
  std::ranges::sort(distances, std::greater());
  // The widest part rows of cards. Where all of them do, the distances are even; where only some
  // are taken, they may be so, too.
  for (size_t count = text_rows.size() / kFewestLines; count >= kFewestRows; --count) {
    const EngineVector<Band> bands = BandsOf(text_rows, distances[count - 2]);
    EngineVector<Extent> extents;
    for (const Band& band : bands) extents.push_back(band.lines);
    if (bands.size() != count || !AreEven(extents, letter_size / 2)) continue;
    EngineVector<EngineVector<TextCells>> cards;
    for (size_t i = 0; i < count; ++i) {
      const size_t first = bands[i].first_row;
      const size_t next = i + 1 < count ? bands[i + 1].first_row : rows.size();
      cards.push_back(PartsBetween(gutters, CellsOf(rows.subspan(first, next - first))));
    }
    if (AreCards(cards, distances[count - 2])) return cards;
  }
  return {};
}

TextCells FindCardRows(const TextColumn& left, const TextColumn& right) {
  constexpr double kApart = 1.25, kFarApart = 2.5;  // in lines: stanzas are closer
  constexpr double kUneven = 0.25;
  constexpr size_t kFewestOfProse = 3;
  const EngineVector<LinePair> pairs = PairsOf(left, right);
  double widest = 1;  // within the cards
  for (const EngineVector<LinePair>& lines : {pairs, PairsOf(right, left)}) {
    for (const LinePair& pair : lines) {
      if (pair.beside_distance == 0) widest = std::max(widest, pair.distance);
    }
  }
  EngineVector<TextColumn> columns;  // each side may have several
  for (const TextColumn* side : {&left, &right}) {
    for (TextCells& column : PartsBetweenGutters(side->cells)) columns.emplace_back(column);
  }
  TextCells starts;
  double unevenness = 0;
  bool are_rows = false;
  size_t card = 0, single_lines = 0;
  for (size_t line = 1; line <= pairs.size(); ++line) {
    const auto& [cell, distance, beside_distance] = pairs[line - 1];
    const double least = std::min(distance, beside_distance);
    if (least <= kApart * widest) continue;
    starts.push_back(*cell);
    // Text that only goes on has the same white above each paragraph.
    for (const TextColumn& column : columns) {
      unevenness = std::max(unevenness, DistanceBeside(*cell, column) - least);
    }
    are_rows |= unevenness > kUneven || least >= kFarApart;
    single_lines += line - card == 1;
    card = line;
  }
  // Headings are one line each, and paragraphs may begin at one height by chance, but hardly with a
  // line more above one of them.
  const bool may_be_chance = (left.is_running || right.is_running) && unevenness < 1;
  const size_t fewest = may_be_chance ? kFewestOfProse : 1;
  return are_rows && starts.size() >= fewest && 3 * single_lines <= starts.size() ? starts
                                                                                  : TextCells();
}

}  // namespace dorvane
