#include "pagescan/broken_rules.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>
#include <optional>
#include <vector>

#include "pagescan/steep_page.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Columns `from` to `to` of a row that follows the slope. It is counted where the first column is.
struct Rule {
  int32_t row, from, to, ink;
};

// The page's ink with its rows straightened out, one byte a pixel.
class LevelInk {
 public:
  LevelInk(Pix* ink, double slope) : width_(pixGetWidth(ink)), height_(pixGetHeight(ink)) {
    const PixRows rows(ink);
    pixels_.resize(static_cast<size_t>(width_) * static_cast<size_t>(height_));
    for (int32_t x = 0; x < width_; ++x) {
      shifts_.push_back(static_cast<int32_t>(std::lround(x * slope)));
    }
    for (int32_t y = 0; y < height_; ++y) {
      uint8_t* const row = Row(y);
      for (int32_t x = 0; x < width_; ++x) {
        const int32_t from = y + shifts_[static_cast<size_t>(x)];
        row[x] = from >= 0 && from < height_ && GET_DATA_BIT(rows[from], x) != 0;
      }
    }
  }

  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  int32_t Shift(int32_t x) const { return shifts_[static_cast<size_t>(x)]; }
  uint8_t* Row(int32_t y) { return pixels_.data() + static_cast<ptrdiff_t>(y) * width_; }

  // Ink in the row or beside it: rules are rough.
  std::vector<uint8_t> Near(int32_t y) {
    std::vector<uint8_t> near(Row(y), Row(y) + width_);
    for (const int32_t beside : {y - 1, y + 1}) {
      const uint8_t* const row = Row(beside);
      for (int32_t x = 0; x < width_; ++x) near[static_cast<size_t>(x)] |= row[x];
    }
    return near;
  }

  int32_t Ink(int32_t y, int32_t from, int32_t to) {
    return std::accumulate(Row(y) + from, Row(y) + to + 1, 0);
  }

 private:
  int32_t width_, height_;
  std::vector<int32_t> shifts_;
  std::vector<uint8_t> pixels_;
};

constexpr int32_t kBeside = 4;     // pixels from the middle of a thin rule to the paper beside it
constexpr int32_t kLittle = 6;     // the paper's ink is so small a part of the rule's
constexpr int32_t kWidestGap = 3;  // heights of text

// Rows that have much more ink than those beside them, with short gaps alone.
std::vector<Rule> ThinRules(LevelInk& ink, int32_t text_height) {
  const int32_t shortest = 8 * text_height, widest_gap = kWidestGap * text_height;
  std::vector<Rule> rules;
  const auto add = [&](const Rule& rule) {
    const int32_t length = rule.to - rule.from + 1;
    if (length < shortest || 10 * rule.ink < 3 * length) return;
    for (const int32_t y : {rule.row - kBeside, rule.row + kBeside}) {
      if (kLittle * ink.Ink(y, rule.from, rule.to) > rule.ink) return;
    }
    const auto is_same = [&rule](const Rule& other) {
      return rule.row - other.row <= kBeside && rule.from <= other.to && rule.to >= other.from;
    };
    const auto is_more = [&](const Rule& other) { return is_same(other) && other.ink >= rule.ink; };
    if (std::ranges::any_of(rules, is_more)) return;
    std::erase_if(rules, is_same);
    rules.push_back(rule);
  };
  for (int32_t y = kBeside; y < ink.height() - kBeside; ++y) {
    const std::vector<uint8_t> near = ink.Near(y);
    if (std::accumulate(near.begin(), near.end(), 0) < shortest / 3) continue;
    Rule rule = {y, 0, -1, 0};
    for (int32_t x = 0; x < ink.width(); ++x) {
      if (near[static_cast<size_t>(x)] == 0) continue;
      if (rule.ink > 0 && x - rule.to > widest_gap) {
        add(rule);
        rule.ink = 0;
      }
      if (rule.ink++ == 0) rule.from = x;
      rule.to = x;
    }
    if (rule.ink > 0) add(rule);
  }
  return rules;
}

// A rule that breaks up does so again and again. A few gaps part boxes that stand in a row, and so
// does one with a crossing at each end.
void FillGaps(LevelInk& level, const Rule& rule, const std::vector<int32_t>& crossings,
              int32_t text_height, Pix* ink) {
  struct Gap {
    int32_t from, to;
  };
  const std::vector<uint8_t> near = level.Near(rule.row);
  std::vector<Gap> gaps;
  for (int32_t x = rule.from; x <= rule.to; ++x) {
    if (near[static_cast<size_t>(x)] != 0) continue;
    if (gaps.empty() || gaps.back().to != x - 1) gaps.push_back({x, x});
    gaps.back().to = x;
  }
  if (10 * static_cast<int32_t>(gaps.size()) * text_height < rule.to - rule.from) return;
  const auto is_crossed = [&crossings](int32_t first, int32_t last) {
    return std::ranges::any_of(crossings, [=](int32_t at) { return first <= at && at <= last; });
  };
  for (const Gap& gap : gaps) {
    const int32_t middle = (gap.from + gap.to) / 2;
    if (is_crossed(gap.from - kBeside, middle) && is_crossed(middle + 1, gap.to + kBeside)) {
      continue;
    }
    for (int32_t x = gap.from; x <= gap.to; ++x) {
      const int32_t y = rule.row + level.Shift(x);
      pixSetPixel(ink, x, y, 1);
      pixSetPixel(ink, x, y + 1, 1);
    }
  }
}

// Where a row and a column cross, as a place in each of them.
struct Crossing {
  int32_t along_row, along_column;
};

// Whether a rule runs on beside those that it crosses at these places. Letters that stand in a line
// keep away from rules.
bool RunsOn(LevelInk& level, const Rule& rule, const std::vector<int32_t>& crossings,
            int32_t fewest) {
  const std::vector<uint8_t> near = level.Near(rule.row);
  int32_t sides = 0, inked = 0;
  for (const int32_t at : crossings) {
    for (const int32_t side : {at - kBeside, at + kBeside}) {
      if (side <= rule.from || side >= rule.to) continue;
      const auto first = near.begin() + side - 1;
      ++sides;
      inked += std::find(first, first + 3, 1) != first + 3;
    }
  }
  return inked >= fewest && 10 * (inked - 1) >= 3 * sides;
}

// How far the page's rows slope down to the right. Letters tell it roughly, and rules better.
std::optional<double> SlopeOfRules(const std::vector<ShapeBox>& shapes, Pix* ink) {
  constexpr int32_t kCoarse = 4, kFine = 2;
  constexpr l_float32 kFinest = 0.01f;
  const std::optional<LineDirection> lines = DirectionOfLines(shapes);
  const double middle = lines ? lines->slope / kDegree : 0;
  const l_float32 reach = lines ? 1 : 7, step = reach / 7;
  l_float32 angle = 0, confidence = 0, score = 0;
  const l_int32 severity = setMsgSeverity(L_SEVERITY_ERROR);  // it warns of pages without a slope
  const bool failed = pixFindSkewSweepAndSearchScorePivot(
      ink, &angle, &confidence, &score, kCoarse, kFine, static_cast<l_float32>(middle), reach, step,
      kFinest, L_SHEAR_ABOUT_CORNER);
  setMsgSeverity(severity);
  if (failed) return std::nullopt;
  return -std::tan(angle * kDegree);
}

}  // namespace

bool MendRules(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink) {
  constexpr int32_t kFewestOfColumn = 6, kFewestOfRow = 3;  // sides of crossings with ink
  if (text_height < 3 * kBeside) return false;              // its lines are as thin as rules
  const std::optional<double> slope = SlopeOfRules(shapes, ink);
  if (!slope) return false;
  LevelInk level(ink, *slope);
  std::vector<Rule> across = ThinRules(level, text_height);
  if (across.size() < 2) return false;
  const PixPointer turned = Checked(pixRotateOrth(ink, 1));
  LevelInk upright(turned.get(), *slope);
  std::vector<Rule> down = ThinRules(upright, text_height);

  const int32_t bottom = pixGetHeight(ink) - 1;
  const auto crossing = [&](const Rule& row, const Rule& column) -> std::optional<Crossing> {
    double x = column.row, y = 0;
    for (int round = 0; round < 3; ++round) {
      y = row.row + x * *slope;
      x = column.row + (bottom - y) * *slope;
    }
    const Crossing place = {static_cast<int32_t>(x), static_cast<int32_t>(bottom - y)};
    const auto reaches = [text_height](const Rule& rule, int32_t at) {
      return rule.from - text_height <= at && at <= rule.to + text_height;
    };
    if (!reaches(row, place.along_row) || !reaches(column, place.along_column)) return std::nullopt;
    return place;
  };
  const auto along_column = [&](const Rule& column) {
    std::vector<int32_t> places;
    for (const Rule& row : across) {
      if (const auto place = crossing(row, column)) places.push_back(place->along_column);
    }
    return places;
  };
  const auto along_row = [&](const Rule& row) {
    std::vector<int32_t> places;
    for (const Rule& column : down) {
      if (const auto place = crossing(row, column)) places.push_back(place->along_row);
    }
    return places;
  };
  std::erase_if(down, [&](const Rule& column) {
    const std::vector<int32_t> places = along_column(column);
    if (places.empty()) return true;
    const auto [first, last] = std::ranges::minmax(places);
    const int32_t dirt = kWidestGap * text_height;  // beyond the ends
    return first > column.from + dirt || last < column.to - dirt ||
           !RunsOn(upright, column, places, kFewestOfColumn);
  });
  std::erase_if(across,
                [&](const Rule& row) { return !RunsOn(level, row, along_row(row), kFewestOfRow); });
  if (across.empty() || down.empty()) return false;

  const PixPointer columns = Checked(pixCreateTemplate(turned.get()));
  for (const Rule& column : down) {
    FillGaps(upright, column, along_column(column), text_height, columns.get());
  }
  for (const Rule& row : across) FillGaps(level, row, along_row(row), text_height, ink);
  const PixPointer upright_again = Checked(pixRotateOrth(columns.get(), 3));
  pixOr(ink, ink, upright_again.get());
  return true;
}

}  // namespace dorvane
