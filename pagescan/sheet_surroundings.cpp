#include "pagescan/sheet_surroundings.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <utility>
#include <vector>

#include "pagescan/sheet_sides.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kLeastPrint = 60;  // that its greys differ by

// The edge of the sheet, which belongs neither to it nor to what lies outside. Places are told in
// parts of the sheet's sides.
class SheetEdge {
 public:
  explicit SheetEdge(const PictureCorners& corners)
      : aside_(kEdge / Distance(corners[0], corners[1])),
        above_(kEdge / Distance(corners[0], corners[3])) {}

  bool IsOutside(PicturePoint place) const { return !IsWithin(place, aside_, above_); }
  bool IsInside(PicturePoint place) const { return IsWithin(place, -aside_, -above_); }

 private:
  static constexpr int32_t kEdge = 3;  // pixels

  static bool IsWithin(PicturePoint place, double aside, double above) {
    const auto [across, down] = place;
    return across > -aside && across < 1 + aside && down > -above && down < 1 + above;
  }

  double aside_, above_;
};

template <class Visit>
void ForEachSquare(Pix* squares, const PictureCorners& corners, Visit visit) {
  const int32_t width = pixGetWidth(squares), height = pixGetHeight(squares);
  const PictureMap to_sheet = PictureMap::OfCorners(1, 1, corners).Back();
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) visit(to_sheet({1.0 * x, 1.0 * y}), x, y);
  }
}

template <class Visit>
void ForEachPlace(Pix* greys, const PictureCorners& corners, Visit visit) {
  const PixRows rows(greys);
  ForEachSquare(greys, corners, [&](PicturePoint place, int32_t x, int32_t y) {
    visit(place, static_cast<int32_t>(GET_DATA_BYTE(rows[y], x)));
  });
}

// The greys of what lies outside the sheet.
template <class Visit>
void ForEachOutside(Pix* greys, const PictureCorners& corners, Visit visit) {
  const SheetEdge edge(corners);
  ForEachPlace(greys, corners, [&](PicturePoint place, int32_t grey) {
    if (edge.IsOutside(place)) visit(place, grey);
  });
}

using GreyCounts = std::array<int32_t, 256>;

// What the quieter places of a ground differ by. Whoever prints leaves much of it blank.
int32_t QuietGrain(const GreyCounts& counts) {
  constexpr int32_t kQuiet = 4;  // a part of all
  const int32_t all = std::accumulate(counts.begin(), counts.end(), 0);
  int32_t grain = 0;
  for (int32_t below = counts[0]; kQuiet * below < all; ++grain) {
    below += counts[static_cast<size_t>(grain) + 1];
  }
  return grain;
}

// The strongest grain of each part of what is outside, or of the sheet.
class StrongestByPart {
 public:
  void Add(PicturePoint place, int32_t differs_by) {
    const auto part = [](double at) {
      return static_cast<size_t>(std::clamp(kParts * at + kBeyond, 0.0, kAll - 1.0));
    };
    int32_t& strongest = parts_[part(place.y) * kAll + part(place.x)];
    strongest = std::max(strongest, differs_by);
  }

  // That of the part which so many percent of them aren't stronger than.
  int32_t OfPart(size_t percent) const {
    std::vector<int32_t> seen;
    std::ranges::copy_if(parts_, std::back_inserter(seen), [](int32_t part) { return part >= 0; });
    if (seen.empty()) return 0;
    const auto part = seen.begin() + static_cast<ptrdiff_t>(percent * (seen.size() - 1) / 100);
    std::ranges::nth_element(seen, part);
    return *part;
  }

 private:
  static constexpr size_t kParts = 8, kBeyond = 4, kAll = kParts + 2 * kBeyond;  // a side
  std::vector<int32_t> parts_ = std::vector<int32_t>(kAll * kAll, -1);
};

// By how much the greys of a table's grain may differ. The grain of wood, cloth or stone is
// everywhere, and hardly stronger anywhere than so many times what it is in the quieter places.
// Checks and specks are, but these are everywhere, too, on a ground that is rougher than the paper,
// and weaker than the print of the sheet. A page around a picture or a panel has print as strong.
// What was taken away beyond a spine is black, and tells nothing of the table; most of a picture is
// only black on a screen.
int32_t GrainOutside(const SheetSquares& small, const PictureCorners& corners) {
  constexpr int32_t kStrongest = 4;
  constexpr int32_t kRougher = 150, kPattern = 125, kWeaker = 87;  // percent
  constexpr size_t kUsual = 50, kPrinted = 90;  // percent of parts; much of a sheet may be blank
  GreyCounts outside = {}, inside = {};
  StrongestByPart strongest, print;
  int32_t black = 0, others = 0;  // outside
  const SheetEdge edge(corners);
  const PixRows lightest(small.lightest.get()), contrast(small.contrast.get());
  ForEachSquare(small.contrast.get(), corners, [&](PicturePoint place, int32_t x, int32_t y) {
    const int32_t differs_by = GET_DATA_BYTE(contrast[y], x);
    const bool is_outside = edge.IsOutside(place);
    if (is_outside) {
      const bool is_black = GET_DATA_BYTE(lightest[y], x) == 0;
      ++(is_black ? black : others);
      if (is_black) return;
      strongest.Add(place, differs_by);
    }
    ++(is_outside ? outside : inside)[static_cast<size_t>(differs_by)];
    if (edge.IsInside(place)) print.Add(place, differs_by);
  });
  if (black > others) outside[0] += black;
  const int32_t quiet = QuietGrain(outside), grain = kStrongest * quiet;
  const int32_t pattern = strongest.OfPart(kUsual);
  if (100 * quiet < kRougher * std::max(QuietGrain(inside), 1) ||
      100 * pattern > kWeaker * print.OfPart(kPrinted)) {
    return grain;
  }
  return std::max(grain, kPattern * pattern / 100);
}

// What lies outside the sheet, and where there is print. `contrast` has the difference between the
// lightest and the darkest grey of some pixels.
template <class Visit>
int32_t ForEachPrintOutside(Pix* contrast, int32_t grain, const PictureCorners& corners,
                            Visit visit) {
  const int32_t print = std::max(kLeastPrint, grain);
  int32_t outside = 0;
  ForEachOutside(contrast, corners, [&](PicturePoint place, int32_t differs_by) {
    ++outside;
    if (differs_by > print) visit(place);
  });
  return outside;
}

// Whether much of the picture is one grey, without any grain. No camera sees a table like that.
bool IsOfScreen(const SheetSquares& small) {
  constexpr int32_t kBlack = 20, kWhite = 235;  // scans in black and white have these alone
  constexpr int32_t kLeast = 4;                 // a part of the picture
  const int32_t width = pixGetWidth(small.contrast.get());
  const int32_t height = pixGetHeight(small.contrast.get());
  const PixRows contrast(small.contrast.get()), lightest(small.lightest.get());
  int32_t even = 0;
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) {
      const int32_t grey = GET_DATA_BYTE(lightest[y], x);
      even += GET_DATA_BYTE(contrast[y], x) == 0 && grey > kBlack && grey < kWhite;
    }
  }
  return kLeast * even > width * height;
}

// The joints of a table's boards are long lines that are thinner than any print.
PixPointer WithoutJoints(Pix* contrast) {
  constexpr int32_t kLong = 15, kPrint = 3;  // squares
  const PixPointer across = OpenedGrey(contrast, kLong, 1);
  const PixPointer down = OpenedGrey(contrast, 1, kLong);
  const PixPointer high = OpenedGrey(contrast, 1, kPrint);
  const PixPointer wide = OpenedGrey(contrast, kPrint, 1);
  PixPointer print = Checked(pixCopy(nullptr, contrast));
  for (const auto& [line, thick] :
       {std::pair(across.get(), high.get()), {down.get(), wide.get()}}) {
    const PixPointer joints = Checked(pixSubtractGray(nullptr, line, thick));
    pixSubtractGray(print.get(), print.get(), joints.get());
  }
  return print;
}

// On a screen, a window may have no more than a few words beside it. A card that was copied takes
// little of its page, and so does a line above it.
bool HasPrintOutside(const SheetSquares& small, int32_t grain, const PictureCorners& corners) {
  constexpr int32_t kMost = 200;   // a part of what is outside
  constexpr double kMostRoom = 4;  // times the place itself; what is outside beyond that is blank
  constexpr int32_t kWord = 6;     // squares
  const auto room = static_cast<int32_t>(kMostRoom * AreaOf(corners));
  const auto has_print = [&](Pix* contrast) {
    int32_t print = 0;
    const int32_t outside =
        ForEachPrintOutside(contrast, grain, corners, [&](PicturePoint) { ++print; });
    return kMost * print > std::min(outside, room) || (print >= kWord && IsOfScreen(small));
  };
  Pix* const contrast = small.contrast.get();
  return has_print(contrast) && has_print(WithoutJoints(contrast).get());
}

// What lies under a sheet goes on beneath it: there is print all along the edges, however close.
// Whoever lays out a page leaves a gap around a box, if only behind its frame.
bool CutsPrint(Pix* contrast, int32_t grain, const PictureCorners& corners) {
  constexpr size_t kClose = 5;              // squares from the edge
  constexpr size_t kSides = 4, kParts = 4;  // of each side; there are gaps between columns, too
  struct Part {
    bool is_seen = false;
    std::array<bool, kClose> has_print = {};  // so many squares from the edge
  };
  std::array<Part, kSides * kParts> parts;
  const double width = Distance(corners[0], corners[1]), height = Distance(corners[0], corners[3]);
  ForEachPlace(contrast, corners, [&](PicturePoint place, int32_t differs_by) {
    const auto [across, down] = place;
    const auto look_at = [&](size_t side, double beyond, double along) {
      if (beyond < 0 || beyond >= kClose || along < 0 || along >= 1) return;
      Part& part = parts[side * kParts + static_cast<size_t>(kParts * along)];
      part.is_seen = true;
      part.has_print[static_cast<size_t>(beyond)] |= differs_by > std::max(kLeastPrint, grain);
    };
    look_at(0, -across * width, down);
    look_at(1, (across - 1) * width, down);
    look_at(2, -down * height, across);
    look_at(3, (down - 1) * height, across);
  });
  const auto seen = std::ranges::count_if(parts, &Part::is_seen);
  const auto cut = std::ranges::count_if(
      parts, [](const Part& part) { return std::ranges::count(part.has_print, false) == 0; });
  return 4 * seen >= 3 * std::ssize(parts) && 4 * cut >= 3 * seen;
}

// Newspapers and keys are nearly as light as the sheet. Photographs have details all along the
// edges, too, but may be the ground of a page, with titles beside a box; panels are darker than
// their page.
bool IsOnGroundAsLight(Pix* ground, const PictureCorners& corners) {
  constexpr int64_t kDarkest = 65, kLightest = 105;  // percent of the sheet's grey
  struct Greys {
    int64_t sum = 0, squares = 0;
  } inside, outside;
  const SheetEdge edge(corners);
  ForEachPlace(ground, corners, [&](PicturePoint place, int32_t grey) {
    auto& [sum, squares] = edge.IsOutside(place) ? outside : inside;
    sum += grey;
    ++squares;
  });
  const int64_t of_sheet = inside.sum * outside.squares;
  const int64_t around = 100 * outside.sum * inside.squares;
  return around >= kDarkest * of_sheet && around <= kLightest * of_sheet;
}

// Where letters stand out from a dark ground.
PixPointer LightPrint(const SheetSquares& small, int32_t grain) {
  constexpr int32_t kGround = 76;  // percent of its print, at most
  constexpr int32_t kLeast = 20, kWhite = 255;
  constexpr int32_t kWord = 3;  // squares; what is narrower may be a spark on the table
  PixPointer print = Checked(pixCreateTemplate(small.lightest.get()));
  const PixRows of_print(print.get()), ground(small.ground.get()), lightest(small.lightest.get());
  for (int32_t y = 0; y < pixGetHeight(print.get()); ++y) {
    for (int32_t x = 0; x < pixGetWidth(print.get()); ++x) {
      const int32_t grey = GET_DATA_BYTE(lightest[y], x), around = GET_DATA_BYTE(ground[y], x);
      if (100 * around <= kGround * grey && grey - around >= std::max(kLeast, grain)) {
        SET_DATA_BYTE(of_print[y], x, kWhite);
      }
    }
  }
  return OpenedGrey(print.get(), kWord, 1);
}

// Panels go on beyond their print. Where the table is lighter, they have an edge, which would look
// like print.
PictureCorners WithEdges(Pix* contrast, int32_t grain, const PictureCorners& corners) {
  constexpr size_t kFarthest = 48;  // squares
  const double width = Distance(corners[0], corners[1]), height = Distance(corners[0], corners[3]);
  std::array<std::array<int32_t, kFarthest>, 4> beyond = {};  // the left, right, upper, lower side
  const auto count = [&beyond](size_t side, double squares) {
    if (squares >= 0 && squares < kFarthest) ++beyond[side][static_cast<size_t>(squares)];
  };
  ForEachPrintOutside(contrast, grain, corners, [&](PicturePoint place) {
    const auto [across, down] = place;
    if (down > 0 && down < 1) count(across < 0 ? 0 : 1, width * std::max(-across, across - 1));
    if (across > 0 && across < 1) count(down < 0 ? 2 : 3, height * std::max(-down, down - 1));
  });
  // So many squares beyond a side there is an edge. Slopes and blur spread it over two of them.
  const auto edge = [&beyond](size_t side, double length) {
    const auto& print = beyond[side];
    for (size_t i = 1; i < kFarthest; ++i) {
      if (2 * (print[i - 1] + print[i]) > length) return static_cast<double>(i);
    }
    return 0.0;
  };
  return PartOf(corners, -edge(0, height) / width, 1 + edge(1, height) / width,
                -edge(2, width) / height, 1 + edge(3, width) / height);
}

}  // namespace

bool HasPrintBeside(const SheetSquares& small, const PictureCorners& corners) {
  constexpr double kBlank = 0.01;  // share of the sheet's own margin that may have print
  Pix* const contrast = small.contrast.get();
  const int32_t grain = GrainOutside(small, corners);
  const bool lies_on_print = PrintInMargin(contrast, corners) <= kBlank &&
                             CutsPrint(contrast, grain, corners) &&
                             IsOnGroundAsLight(small.ground.get(), corners);
  return !lies_on_print && HasPrintOutside(small, grain, corners);
}

std::optional<PictureCorners> WithDarkPanels(const SheetSquares& small,
                                             const PictureCorners& corners) {
  constexpr double kWidest = 2;     // for one of the rest; farther off, its sides tell too little
  constexpr double kMargin = 0.02;  // on both sides of its print; what is nearer is the edge
  constexpr int32_t kLeast = 1000;  // a part of what is outside; less print are sparks on the table
  Pix* const contrast = small.contrast.get();
  const int32_t grain = GrainOutside(small, corners);
  const PixPointer light_print = LightPrint(small, grain);
  double left = 0, right = 1, top = 0, bottom = 1;
  // What is left out within the edge mustn't reach the print.
  const double aside = kMargin + kWithinEdge / Distance(corners[0], corners[1]);
  const double above = kMargin + kWithinEdge / Distance(corners[0], corners[3]);
  const auto reach = [](double place, double margin, double& first, double& last) {
    if (place < -kMargin) first = std::min(first, place - margin);
    if (place > 1 + kMargin) last = std::max(last, place + margin);
  };
  int32_t print = 0;
  const int32_t outside =
      ForEachPrintOutside(light_print.get(), 0, corners, [&](PicturePoint place) {
        const auto [across, down] = place;
        ++print;
        if (down > 0 && down < 1) reach(across, aside, left, right);
        if (across > 0 && across < 1) reach(down, above, top, bottom);
      });
  if (kLeast * print < outside) left = top = 0, right = bottom = 1;
  if (std::max(right - left, bottom - top) > 1 + kWidest) return std::nullopt;
  PictureCorners all = PartOf(corners, left, right, top, bottom);
  if (right - left > 1 || bottom - top > 1) all = WithEdges(contrast, grain, all);
  if (HasPrintOutside(small, grain, all)) return std::nullopt;
  return all;
}

double PrintInMargin(Pix* contrast, const PictureCorners& corners) {
  constexpr double kEdge = 7, kMargin = 11;  // squares
  const double width = Distance(corners[0], corners[1]), height = Distance(corners[0], corners[3]);
  const auto print_beyond = [&](double margin) {
    const double aside = margin / width, above = margin / height;
    int32_t print = 0;
    ForEachPrintOutside(contrast, 0, PartOf(corners, aside, 1 - aside, above, 1 - above),
                        [&](PicturePoint) { ++print; });
    return print;
  };
  return (print_beyond(kMargin) - print_beyond(kEdge)) / ((kMargin - kEdge) * 2 * (width + height));
}

}  // namespace dorvane
