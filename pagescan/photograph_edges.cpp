/*
 * Turns rough boxes around photographs into exact shapes, and repairs the paper beside them.
 * Exactly first cuts each box at rows and columns that are nearly free of dark pixels, then looks
 * for the four sides of each part: StripsOf gathers where the dark may end, SideThrough lays a
 * line through those ends, and Edge steps in where no line is found. RestorePaperBeside takes one
 * such photograph and compares the evened page with the original, tile by tile. All of it reads
 * the same original greys and measures in places, so that limits grow with the size of a place.
 */
#include "pagescan/photograph_edges.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "pagescan/even_light.h"
#include "pagescan/photographs.h"
#include "pictures/bricks.h"

namespace dorvane {
namespace {

constexpr double kPaperShare = 0.05;      // of a row or column without ink that may be dark
constexpr double kPhotographShare = 0.7;  // of one in a photograph that is dark; captions have less

// The sides are in pixels of the page, the shape in pixels of its box, hence the subtractions. The
// shape starts full and loses what lies beyond each side; At names the last pixel that still
// belongs to the photograph, so clearing starts one behind it. pixRasterop clips to the picture,
// so a side that runs outside the box does no harm.
PixPointer ShapeWithin(const ShapeBox& box, const std::array<PhotographSide, 4>& sides) {
  const auto& [upper, lower, first, last] = sides;
  PixPointer shape = Checked(pixCreate(box.width, box.height, 1));
  pixSetAll(shape.get());
  for (int32_t x = 0; x < box.width; ++x) {
    const int32_t above = upper.At(box.left + x) - box.top;
    const int32_t below = lower.At(box.left + x) - box.top + 1;
    pixRasterop(shape.get(), x, 0, 1, above, PIX_CLR, nullptr, 0, 0);
    pixRasterop(shape.get(), x, below, 1, box.height - below, PIX_CLR, nullptr, 0, 0);
  }
  for (int32_t y = 0; y < box.height; ++y) {
    const int32_t before = first.At(box.top + y) - box.left;
    const int32_t behind = last.At(box.top + y) - box.left + 1;
    pixRasterop(shape.get(), 0, y, before, 1, PIX_CLR, nullptr, 0, 0);
    pixRasterop(shape.get(), behind, y, box.width - behind, 1, PIX_CLR, nullptr, 0, 0);
  }
  return shape;
}

}  // namespace

// For a paper of 200 `shown_through_` is 170: greys from 170 to 199 are darker than paper, but may
// be print from the back.
PhotographEdges::PhotographEdges(Pix* grey, int32_t paper, int32_t place)
    : rows_(grey),
      width_(pixGetWidth(grey)),
      height_(pixGetHeight(grey)),
      paper_(paper),
      shown_through_(paper * 85 / 100),
      place_(place) {}

// The result needn't match `found` one to one: a box may be cut into several photographs, or
// vanish when all its parts are too small.
std::vector<Photograph> PhotographEdges::Exactly(const std::vector<ShapeBox>& found) const {
  std::vector<ShapeBox> parts;
  for (const ShapeBox& area : found) Cut(area, true, false, parts);
  std::vector<Photograph> photographs;
  for (const ShapeBox& part : parts) photographs.push_back(ToItsEdges(part));
  return photographs;
}

// Between rows, then between columns, and so on in turn. `is_whole` tells that the other way has
// just found nothing to cut.
void PhotographEdges::Cut(const ShapeBox& area, bool between_rows, bool is_whole,
                          std::vector<ShapeBox>& parts) const {
  const auto& [left, top, width, height] = area;
  const std::vector<Part> found =
      between_rows ? PartsOf(DarkInRows(area), width) : PartsOf(DarkInColumns(area), height);
  // One part of full size means that there was nothing to cut. One smaller part is what remained
  // after others were dropped, and counts as a cut. Each cut makes the area smaller, so the
  // recursion ends.
  const bool is_same = found.size() == 1 && found[0].size == (between_rows ? height : width);
  // An area is done only when both ways leave it whole. After a cut in one way the other is tried
  // afresh, since a gap that was hidden by a neighbour may now run through.
  if (is_same && is_whole) {
    parts.push_back(area);
    return;
  }
  for (const auto& [first, size] : found) {
    const ShapeBox part = between_rows ? ShapeBox{left, top + first, width, size}
                                       : ShapeBox{left + first, top, size, height};
    Cut(part, !between_rows, is_same, parts);
  }
}

// `dark` tells how many pixels are, for rows or columns of `length` pixels. Two parts have one
// without ink between them; others there may have a caption.
std::vector<PhotographEdges::Part> PhotographEdges::PartsOf(const std::vector<int32_t>& dark,
                                                            int32_t length) const {
  const auto end = static_cast<int32_t>(dark.size());
  std::vector<Part> parts;
  // Starts true so that the first dark row opens a part, and `parts.back()` below has one to refer
  // to. Shares of 0.8, 0.3, 0.8, 0.02 and 0.9 give the parts {0, 3} and {4, 1}: the 0.3 doesn't
  // divide, the 0.02 does.
  bool had_paper = true;
  for (int32_t i = 0; i < end; ++i) {
    const double share = 1.0 * dark[static_cast<size_t>(i)] / length;
    had_paper |= share < kPaperShare;
    if (share < kPhotographShare) continue;
    if (had_paper) parts.push_back({i, 0});
    parts.back().size = i + 1 - parts.back().first;
    had_paper = false;
  }
  // With no gap the area stays as it was found, its margins too; trimming them is left to
  // ToItsEdges. That also keeps a photograph that has no row dark enough.
  if (parts.size() < 2) return {{0, end}};
  std::erase_if(parts,
                [this](const Part& part) { return part.size < kSmallestPhotograph * place_; });
  return parts;
}

Photograph PhotographEdges::ToItsEdges(const ShapeBox& found) const {
  struct Way {
    bool is_row;
    int32_t outwards;
  };
  // Upper, lower, first and last, in the order in which ShapeWithin and the bindings below take
  // them apart.
  constexpr std::array<Way, 4> kWays = {{{true, -1}, {true, 1}, {false, -1}, {false, 1}}};
  std::array<std::optional<PhotographSide>, 4> known;
  std::optional<double> slope;  // of its rows; its columns lean as much the other way
  for (size_t i = 0; i < kWays.size(); ++i) {
    const auto [is_row, outwards] = kWays[i];
    known[i] = SideThrough(StripsOf(found, is_row, outwards), std::max(place_ / 4, 1));
    // The first side that is found sets the slope for those that aren't. Rows that sink by 0.02 go
    // with columns that move by -0.02, two pixels to the left for every 100 down.
    if (known[i] && !slope) slope = is_row ? known[i]->Slope() : -known[i]->Slope();
  }
  const auto side = [&](size_t i) {
    if (known[i]) return *known[i];
    const auto [is_row, outwards] = kWays[i];
    const double own = is_row ? slope.value_or(0) : -slope.value_or(0);
    const int32_t middle = is_row ? found.left + found.width / 2 : found.top + found.height / 2;
    // A single place in the middle, from which At follows the slope both ways. If no side was
    // found, the slope is 0 and the photograph is taken as level.
    return PhotographSide({{middle, Edge(found, is_row, outwards, own)}}, own);
  };
  const std::array<PhotographSide, 4> sides = {side(0), side(1), side(2), side(3)};
  const auto& [upper, lower, first, last] = sides;
  const int32_t x = found.left + found.width / 2, y = found.top + found.height / 2;
  const int32_t left = first.At(y), top = upper.At(x);
  // Measured through the middle only. Askew sides reach further at the corners: with a slope of
  // 0.02 and 500 rows the left side moves by 10 columns. So the corners below decide how large the
  // box must be.
  const ShapeBox level = {left, top, last.At(y) - left + 1, lower.At(x) - top + 1};
  const auto [leftmost, rightmost] =
      std::minmax({first.At(top), first.At(level.Bottom()), last.At(top), last.At(level.Bottom())});
  const auto [highest, lowest] = std::minmax(
      {upper.At(left), upper.At(level.Right()), lower.At(left), lower.At(level.Right())});
  // Lines that go on to a corner may leave the page, but the box may not.
  ShapeBox box = {std::max(leftmost, 0), std::max(highest, 0), 0, 0};
  box.width = std::min(rightmost + 1, width_) - box.left;
  box.height = std::min(lowest + 1, height_) - box.top;
  return {box, ShapeWithin(box, sides)};
}

// Where the dark rows of each strip may end, from the inside outwards. A line of text is never as
// dark all over.
std::vector<SideStrip> PhotographEdges::StripsOf(const ShapeBox& found, bool is_row,
                                                 int32_t outwards) const {
  constexpr int32_t kLongest = 8, kOutwards = 4;  // places
  constexpr int32_t kFewest = 6;
  constexpr double kSolid = 0.85;
  constexpr int32_t kSteepest = 20;  // columns for a row
  const auto& [left, top, width, height] = found;
  const int32_t first = is_row ? left : top, length = is_row ? width : height;
  const int32_t depth = is_row ? height : width;
  const int32_t edge = is_row ? (outwards < 0 ? top : found.Bottom() - 1)
                              : (outwards < 0 ? left : found.Right() - 1);
  // With a place of 10, a box of 600 by 300 and its upper side, this is min(30 + 40, 100) = 70
  // rows inwards. The first term leaves room for a lean of one row in 20 columns, and the third of
  // the depth keeps the search away from the opposite side.
  const int32_t inwards = std::min(length / kSteepest + kOutwards * place_, depth / 3);
  // In that example min(80, 100) = 80, which gives seven strips; the last 40 columns belong to
  // none.
  const int32_t size = std::min(kLongest * place_, length / kFewest);
  std::vector<SideStrip> strips;
  for (int32_t from = first; from + size <= first + length; from += size) {
    // A strip is kept even if it gets no end, as SideThrough asks for more than half of all
    // strips.
    SideStrip& strip = strips.emplace_back(SideStrip{from + size / 2, {}});
    // Ends against `paper_` come first in the list, and the first that fits the line is taken. The
    // darker limit finds ends that print from the back would hide.
    for (const int32_t paper : {paper_, shown_through_}) {
      int32_t dark = 0, blurred = 0;  // rows
      for (int32_t i = -inwards; i <= kOutwards * place_; ++i) {
        const int32_t at = edge + outwards * i;
        const double share = DarkShare({is_row, at, from, size}, paper);
        if (share >= kSolid) {
          // Blurred rows count as dark once a solid one follows, so light spots within the
          // photograph don't break the run.
          dark += 1 + blurred;
          blurred = 0;
        } else if (share >= kPaperShare) {
          ++blurred;
        } else {
          // The run needs a place of dark rows, and its fading edge may take half a place at most.
          // With a place of 8, ten solid rows and three blurred ones end at the third blurred row;
          // with five blurred ones there is no end.
          if (dark >= place_ && 2 * blurred <= place_) strip.ends.push_back(at - outwards);
          dark = blurred = 0;
        }
      }
    }
  }
  return strips;
}

// A photograph may go on for most of another place, or end where a line of text begins that is too
// small to leave one free.
int32_t PhotographEdges::Edge(const ShapeBox& found, bool is_row, int32_t outwards,
                              double slope) const {
  constexpr int32_t kLine = 4;  // places
  constexpr double kMostly = 0.5;
  const auto& [left, top, width, height] = found;
  const int32_t depth = is_row ? height : width;
  int32_t edge = is_row ? (outwards < 0 ? top : found.Bottom() - 1)
                        : (outwards < 0 ? left : found.Right() - 1);
  const auto dark = [&](int32_t at) {
    return DarkShare({is_row, at, is_row ? left : top, is_row ? width : height, slope}, paper_);
  };
  // From the inside outwards, so that the first free row ends the photograph and a line of text
  // behind it stays outside.
  for (int32_t inwards = std::min(kLine * place_, depth / 3); inwards >= 0; --inwards) {
    const int32_t at = edge - outwards * inwards;
    if (dark(at) < kPaperShare) return at - outwards;
  }
  // Only reached if no free row was found. Beyond the page DarkShare counts nothing as dark, so
  // this stops there as well.
  const int32_t farthest = edge + outwards * place_;
  while (edge != farthest && dark(edge + outwards) > kMostly) edge += outwards;
  return edge;
}

// Letters that reach from one tile into another are restored whole.
void PhotographEdges::RestorePaperBeside(const Photograph& photograph, Pix* even) const {
  constexpr int32_t kReach = 3, kTile = 3;  // places
  const ShapeBox& box = photograph.box;
  const int32_t reach = kReach * place_, tile = kTile * place_;
  const int32_t left = std::max(box.left - reach, 0), right = std::min(box.Right() + reach, width_);
  const int32_t top = std::max(box.top - reach, 0),
                bottom = std::min(box.Bottom() + reach, height_);
  // Rounded up: 360 pixels in tiles of 30 make 12, and 365 make 13, of which `area` cuts the last
  // to 5.
  const int32_t across = (right - left + tile - 1) / tile, down = (bottom - top + tile - 1) / tile;
  const PixPointer paper = Checked(pixCreate(across, down, 1));
  const PixPointer changed = Checked(pixCreate(across, down, 1));
  const auto area = [=](int32_t x, int32_t y) {
    const int32_t first = left + x * tile, upper = top + y * tile;
    return ShapeBox{first, upper, std::min(tile, right - first), std::min(tile, bottom - upper)};
  };
  const PixRows paper_rows(paper.get()), changed_rows(changed.get());
  for (int32_t y = 0; y < down; ++y) {
    for (int32_t x = 0; x < across; ++x) {
      if (photograph.Covers(area(x, y))) continue;
      // All tiles are judged before any is restored, since RestorePaper writes to the same `even`
      // that is read here.
      const std::optional<bool> has_changed = HasChanged(area(x, y), photograph, even);
      if (has_changed) SET_DATA_BIT(paper_rows[y], x);
      if (has_changed.value_or(false)) SET_DATA_BIT(changed_rows[y], x);
    }
  }
  const PixPointer around = Dilated(changed.get(), 3, 3);
  // Growing the changed tiles by one to each side takes in the rest of a letter; the mask of paper
  // keeps that from reaching into panels or other photographs.
  const PixPointer restored = Checked(pixAnd(nullptr, around.get(), paper.get()));
  for (int32_t y = 0; y < down; ++y) {
    const uint32_t* const row = PixRow(restored.get(), y);
    for (int32_t x = 0; x < across; ++x) {
      if (GET_DATA_BIT(row, x)) RestorePaper(area(x, y), photograph, even);
    }
  }
}

// None for what is no paper, as other photographs and panels.
std::optional<bool> PhotographEdges::HasChanged(const ShapeBox& area, const Photograph& photograph,
                                                Pix* even) const {
  constexpr int64_t kFewest = 50;  // a part of the area that is dark and shouldn't be
  constexpr int64_t kLost = 20;    // a part of its print that is paper now
  const PixRows now(even);
  int64_t pixels = 0, dark = 0, dark_paper = 0, print = 0, lost = 0;
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    for (int32_t x = area.left; x < area.Right(); ++x) {
      if (photograph.Covers(x, y)) continue;
      const bool is_dark = GET_DATA_BYTE(now[y], x) < kPaper / 2;
      const int32_t grey = GET_DATA_BYTE(rows_[y], x);
      ++pixels;
      dark += grey < shown_through_;
      // Print from the back is left out of `dark_paper` only if it was dark on the page, so what
      // has turned dark from a grey of `shown_through_` or more is counted.
      dark_paper += is_dark && grey >= shown_through_;
      if (2 * grey >= paper_) continue;
      ++print;
      lost += !is_dark;
    }
  }
  // A tile without pixels outside the photograph ends here too, as 0 >= 0, and is left alone.
  if (static_cast<double>(dark) >= kPhotographShare * static_cast<double>(pixels)) {
    return std::nullopt;
  }
  // Of 900 pixels 19 that turned dark are enough, as 50 * 19 = 950, but 18 are not. Of 100 pixels
  // of print six must be lost. Without print the second test is 0 > 0 and fails.
  return kFewest * dark_paper > pixels || kLost * lost > print;
}

void PhotographEdges::RestorePaper(const ShapeBox& area, const Photograph& photograph,
                                   Pix* even) const {
  const PixRows to(even);
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    for (int32_t x = area.left; x < area.Right(); ++x) {
      if (photograph.Covers(x, y)) continue;
      const int32_t grey = GET_DATA_BYTE(rows_[y], x);
      // Scales the page so that `paper_` becomes kPaper and half of it half of that; anything
      // lighter is capped there.
      SET_DATA_BYTE(to[y], x, std::min(grey * kPaper / paper_, kPaper));
    }
  }
}

// A grey equal to `paper_` is paper. Coordinates aren't checked, so the areas given to Exactly
// must lie on the page.
bool PhotographEdges::IsDark(int32_t x, int32_t y) const {
  return GET_DATA_BYTE(rows_[y], x) < paper_;
}

std::vector<int32_t> PhotographEdges::DarkInRows(const ShapeBox& area) const {
  std::vector<int32_t> dark;
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    int32_t& count = dark.emplace_back(0);
    for (int32_t x = area.left; x < area.Right(); ++x) count += IsDark(x, y);
  }
  return dark;
}

std::vector<int32_t> PhotographEdges::DarkInColumns(const ShapeBox& area) const {
  std::vector<int32_t> dark(static_cast<size_t>(area.width));
  for (int32_t y = area.top; y < area.Bottom(); ++y) {
    int32_t x = area.left;
    // Goes row by row, adding to all columns at once; `x` starts anew for each row.
    for (int32_t& count : dark) count += IsDark(x++, y);
  }
  return dark;
}

double PhotographEdges::DarkShare(const Stretch& stretch, int32_t paper) const {
  const auto& [is_row, at, first, size, slope] = stretch;
  int32_t dark = 0;
  for (int32_t i = 0; i < size; ++i) {
    // `at` holds for the middle of the stretch. With a slope of 0.02 and 200 pixels the first lies
    // two rows above it and the last two below.
    const int32_t across =
        slope == 0 ? at : at + static_cast<int32_t>(std::lround(slope * (i - size / 2)));
    const int32_t x = is_row ? first + i : across, y = is_row ? across : first + i;
    dark += x >= 0 && x < width_ && y >= 0 && y < height_ && GET_DATA_BYTE(rows_[y], x) < paper;
  }
  // Pixels beyond the page count in `size` but not as dark, so a stretch outside looks like paper.
  // `size` must not be 0.
  return 1.0 * dark / size;
}

}  // namespace dorvane
