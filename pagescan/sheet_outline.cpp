#include "pagescan/sheet_outline.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <vector>

#include "pagescan/sheet_sides.h"
#include "pagescan/ways.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kWhite = 255;

// Notes how sharply the greys change from one way to the next; 0 where they don't, or only bit by
// bit, as shadows do. A step is told by some pixels along it, so that grain doesn't count.
void NoteSteps(const Ways& greys, const Ways& steps) {
  constexpr int32_t kBeside = 4, kFar = 5;  // pixels along a step, and across it
  constexpr int32_t kLeast = 22;            // thousandths of the lighter grey
  const int32_t along = greys.along(), across = greys.across();
  std::vector<int32_t> sums(static_cast<size_t>(across));
  for (int32_t at = 0; at < along; ++at) {
    for (int32_t way = 0; way < across; ++way) {
      int32_t& sum = sums[static_cast<size_t>(way)] = 0;
      for (int32_t i = at - kBeside; i <= at + kBeside; ++i) {
        sum += greys.Grey(std::clamp(i, 0, along - 1), way);
      }
    }
    for (int32_t way = kFar; way < across - kFar; ++way) {
      const auto here = sums.begin() + way;
      const int32_t before = here[-2] + here[-1], behind = here[1] + here[2];
      const int32_t step = std::abs(before - behind), light = std::max(before, behind);
      if (1000 * step <= kLeast * light || step < std::abs(here[-kFar] - here[kFar])) continue;
      steps.Set(at, way,
                std::max(steps.Grey(at, way), std::min(2 * kWhite * step / light, kWhite)));
    }
  }
}

// The first step on a line across the ways, from one of its ends; -1 without any. What lies around
// a sheet may make some, too: its shadow a weaker one close by, and streaks of wood much weaker
// ones.
int32_t FirstStep(const Ways& steps, int32_t at, bool is_from_end) {
  constexpr int32_t kShadow = 10, kClose = 24;  // pixels
  const int32_t across = steps.across();
  int32_t first = -1, strongest = 0, end_of_shadow = across, end = across;
  for (int32_t i = 0; i < end; ++i) {
    const int32_t way = is_from_end ? across - 1 - i : i;
    const int32_t step = steps.Grey(at, way);
    if (step <= (i < end_of_shadow ? strongest : 2 * strongest)) continue;
    if (first < 0) {
      end_of_shadow = i + kShadow;
      end = std::min(end, i + kClose);
    }
    first = way;
    strongest = step;
  }
  return first;
}

int32_t AreaOf(const ShapeBox& box) {
  return box.width * box.height;
}

// The places without steps that end within the picture, as the table goes on. What only a fold
// parts is one. Where checks or flowers of a cloth are as light as the sheet, its edges have gaps,
// but no wide ones.
PixPointer EvenPlaces(Pix* even) {
  constexpr int32_t kGap = 31, kFold = 13, kRim = kGap / 2 + 1;  // pixels
  constexpr int32_t kAround = kGap + kFold - 1;
  const PixPointer apart = Eroded(even, kGap, kGap);
  pixSetOrClearBorder(apart.get(), kRim, kRim, kRim, kRim, PIX_SET);
  const PixPointer inside = Checked(pixRemoveBorderConnComps(apart.get(), 4));
  return Dilated(inside.get(), kAround, kAround);
}

// Nothing where another place is nearly as large: either may be a part of the sheet.
PixPointer LargestEvenPlace(Pix* edges) {
  constexpr int32_t kStep = 5, kAround = 2 * kStep - 1;  // pixels
  constexpr int32_t kOther = 10;                         // a part of the largest place
  const PixPointer even = Checked(pixThresholdToBinary(edges, 1));
  const PixPointer places = EvenPlaces(even.get());
  std::vector<ShapeBox> boxes = ShapeBoxes(places.get());
  std::ranges::sort(boxes, std::greater(), AreaOf);
  if (boxes.empty() || (boxes.size() > 1 && kOther * AreaOf(boxes[1]) > AreaOf(boxes[0]))) {
    return Checked(pixCreateTemplate(edges));
  }
  const auto& [left, top, width, height] = boxes[0];
  const PixPointer largest = Checked(pixCreateTemplate(even.get()));
  pixRasterop(largest.get(), left, top, width, height, PIX_SRC, places.get(), left, top);
  pixAnd(largest.get(), largest.get(), even.get());
  const PixPointer whole = Dilated(Eroded(largest.get(), kStep, kStep).get(), kAround, kAround);
  return Checked(pixConvert1To8(nullptr, whole.get(), 0, kWhite));
}

// How far an edge runs on from here. A few pixels may be missing.
double LengthOfEdge(Pix* edges, PicturePoint from, PicturePoint step) {
  constexpr double kMissing = 0.05, kGap = 3;
  double length = 0, missing = 0;
  for (double at = 1; missing <= kGap + kMissing * at; ++at) {
    bool is_edge = false;
    for (const int32_t aside : {0, -1, 1}) {
      const double x = from.x + at * step.x - aside * step.y;
      const double y = from.y + at * step.y + aside * step.x;
      l_uint32 grey = 0;  // beyond the picture, too
      pixGetPixel(edges, static_cast<int32_t>(std::floor(x)), static_cast<int32_t>(std::floor(y)),
                  &grey);
      is_edge |= grey > 0;
    }
    missing += !is_edge;
    if (missing <= kMissing * at) length = at;
  }
  return length;
}

PicturePoint StepTo(PicturePoint from, PicturePoint to) {
  const double distance = Distance(from, to);
  return {(to.x - from.x) / distance, (to.y - from.y) / distance};
}

// Where a side of the sheet goes on.
struct SideBeyond {
  PicturePoint end, step;
  double length = 0;

  PicturePoint At(double beyond) const {
    return {end.x + beyond * step.x, end.y + beyond * step.y};
  }
};

// The place and the slope of a short side may be a little wrong.
SideBeyond SideBeyondEnd(Pix* edges, PicturePoint start, PicturePoint end) {
  constexpr int32_t kAside = 2, kTurns = 4;
  constexpr double kTurn = 0.005;
  const auto [x, y] = StepTo(start, end);
  SideBeyond longest;
  for (int32_t aside = -kAside; aside <= kAside; ++aside) {
    for (int32_t turn = -kTurns; turn <= kTurns; ++turn) {
      SideBeyond side = {{end.x - aside * y, end.y + aside * x},
                         {x - turn * kTurn * y, y + turn * kTurn * x}};
      side.length = LengthOfEdge(edges, side.end, side.step);
      if (side.length > longest.length) longest = side;
    }
  }
  return longest;
}

// Moves the end of the sheet between two of its corners to the next edge that joins its sides where
// one of them ends. The other may run into an edge of the table; checks and boards make edges that
// join, too, but theirs go on.
bool GoesOn(Pix* edges, PicturePoint start, PicturePoint other_start, PicturePoint& end,
            PicturePoint& other_end) {
  constexpr double kLeast = 8, kAskew = 0.01, kSlope = 0.1, kSeen = 0.95;
  constexpr double kLate = 3, kLateShare = 0.09;  // a side may seem longer than it is
  const SideBeyond side = SideBeyondEnd(edges, start, end);
  const SideBeyond other = SideBeyondEnd(edges, other_start, other_end);
  const double askew = kAskew * Distance(end, other_end);
  bool goes_on = false;
  for (double i = kLeast; i <= side.length; ++i) {
    const double slope = askew + kSlope * i;
    bool is_edge = false;
    for (double j = std::max(kLeast, i - slope); j <= std::min(other.length, i + slope); ++j) {
      if (std::min(side.length - i, other.length - j) > std::max(kLate, kLateShare * i)) continue;
      const PicturePoint from = side.At(i), to = other.At(j);
      if (LengthOfEdge(edges, from, StepTo(from, to)) < kSeen * Distance(from, to)) continue;
      end = from;
      other_end = to;
      is_edge = goes_on = true;
    }
    if (goes_on && !is_edge) break;
  }
  return goes_on;
}

}  // namespace

PictureCorners ToEndOfSides(Pix* edges, PictureCorners sheet) {
  auto& [a, b, c, d] = sheet;
  while (GoesOn(edges, d, c, a, b) || GoesOn(edges, a, d, b, c) || GoesOn(edges, b, a, c, d) ||
         GoesOn(edges, c, b, d, a)) {
  }
  return sheet;
}

SheetOutline OutlineOn(Pix* ground) {
  constexpr int32_t kStreak = 11;  // pixels
  SheetOutline outline = {
      .edges = Checked(pixCreateTemplate(ground)), .within = nullptr, .even = nullptr};
  for (const bool are_rows : {true, false}) {
    NoteSteps(Ways(ground, are_rows), Ways(outline.edges.get(), are_rows));
  }
  const PixPointer within = Checked(pixCreateTemplate(ground));
  pixSetAllArbitrary(within.get(), kWhite);
  for (const bool are_rows : {true, false}) {
    const Ways edges(outline.edges.get(), are_rows), places(within.get(), are_rows);
    for (int32_t at = 0; at < places.along(); ++at) {
      const int32_t first = FirstStep(edges, at, false), last = FirstStep(edges, at, true);
      for (int32_t way = 0; way < places.across(); ++way) {
        if (first < 0 || way <= first || way >= last) places.Set(at, way, 0);
      }
    }
  }
  // Single marks on the table make streaks beside the sheet, and gaps in its edges make some in it.
  const PixPointer without_marks = OpenedGrey(within.get(), kStreak, kStreak);
  outline.within = ClosedGrey(without_marks.get(), kStreak, kStreak);
  outline.even = LargestEvenPlace(outline.edges.get());
  return outline;
}

}  // namespace dorvane
