#include "pagescan/pale_print.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <numeric>
#include <optional>
#include <ranges>
#include <utility>
#include <vector>

#include "pagescan/even_light.h"
#include "pagescan/ink.h"
#include "pagescan/print_size.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kDark = 100, kPale = 140;  // greys; between them dark print ends

// Whether there are places with something pale and nothing dark, as few pages have.
bool MayHavePalePrint(Pix* even) {
  constexpr int32_t kTile = 16, kFewestTiles = 8;
  constexpr int32_t kStep = 4;  // rows; letters are higher
  const int32_t across = pixGetWidth(even) / kTile, down = pixGetHeight(even) / kTile;
  // Whole tiles don't mind the order of the bytes in a row.
  const std::vector<uint8_t> tiles =
      ChosenOfTiles<kTile>(PixRows(even), across * kTile, down * kTile, kDarker, kStep);
  const auto is_pale = [&](int32_t x, int32_t y) {
    const auto tile = tiles.begin() + ptrdiff_t{y} * across + x;
    if (*tile >= kPalestInk) return false;
    return std::ranges::all_of(std::array{-across, 0, across}, [=](int32_t row) {
      return *std::min_element(tile + row - 1, tile + row + 2) >= kDark;
    });
  };
  int32_t pale = 0;
  for (int32_t y = 1; y < down - 1; ++y) {
    for (int32_t x = 1; x < across - 1; ++x) pale += is_pale(x, y);
  }
  return pale >= kFewestTiles;
}

// Where dark print ends and pale print begins: the grey that fewest pixels are near to.
l_int32 EndOfDarkPrint(Pix* even) {
  constexpr l_int32 kStep = 4;  // some pixels tell enough
  constexpr l_int32 kNear = 10;
  const l_int32 width = pixGetWidth(even);
  std::array<int32_t, kPale + kNear> counts = {};
  for (l_int32 y = 0; y < pixGetHeight(even); y += kStep) {
    const l_uint32* row = PixRow(even, y);
    for (l_int32 x = 0; x < width; ++x) {
      const size_t grey = GET_DATA_BYTE(row, x);
      if (grey < counts.size()) ++counts[grey];  // few are
    }
  }
  int64_t fewest = INT64_MAX;
  l_int32 end = kPale;
  for (l_int32 grey = kPale; grey >= kDark; --grey) {
    const auto first = counts.begin() + grey - kNear;
    const int64_t near = std::accumulate(first, first + 2 * kNear, int64_t{0});
    if (near > fewest) continue;
    fewest = near;
    end = grey;
  }
  return end;
}

constexpr int32_t kLowest = 9;         // pixels; grain and the remains of printed dots are lower
constexpr int32_t kFewestOfBack = 10;  // letters; there are always some stains

// Whether any page has so few letters, whichever side is up.
bool MayHaveLetters(Pix* ink) {
  return std::ranges::count_if(ShapeBoxes(ink), [](const ShapeBox& shape) {
           return std::max(shape.width, shape.height) >= kLowest;
         }) > kFewestOfBack;
}

struct PaleInk {
  PixPointer all;
  PixPointer apart;           // those of its shapes that dark print doesn't touch
  bool is_behind_dark_print;  // in part, as print of one side never is
  PixPointer dark;            // print
  PixPointer around_dark;     // with its edges
};

// None where the pale ink is only the thin strokes of dark letters, or the dark ink only the
// thickest strokes of pale ones.
std::optional<PaleInk> FindPaleInk(Pix* even) {
  constexpr l_int32 kEdge = 5;       // pixels around dark print that it may have blurred
  constexpr int64_t kWithEdges = 3;  // times their dark pixels; dark letters have fewer in all
  PixPointer sharp = DarkerThan(even, EndOfDarkPrint(even));
  PixPointer dark = Dilated(sharp.get(), 2 * kEdge + 1, 2 * kEdge + 1);
  PixPointer pale = Ink(even, {.palest = kPalestInk}, dark.get());
  if (!MayHaveLetters(pale.get())) return std::nullopt;  // as most scans, for all their grain
  const PixPointer all = Checked(pixOr(nullptr, pale.get(), dark.get()));
  const PixPointer touching = InkAround(dark.get(), all.get());
  PixPointer apart = Checked(pixSubtract(nullptr, pale.get(), touching.get()));
  const int64_t apart_pixels = CountPixels(apart.get());
  const int64_t touching_pixels = CountPixels(pale.get()) - apart_pixels;
  const int64_t dark_pixels = CountPixels(sharp.get());
  const bool is_behind_dark_print = 4 * touching_pixels > apart_pixels;
  if (is_behind_dark_print && touching_pixels > dark_pixels) return std::nullopt;
  const PixPointer print = DarkerThan(even, kPalestOfPrint);
  const PixPointer letters = Checked(pixAnd(nullptr, print.get(), dark.get()));
  if (CountPixels(letters.get()) > kWithEdges * dark_pixels) return std::nullopt;
  return PaleInk{std::move(pale), std::move(apart), is_behind_dark_print, std::move(sharp),
                 std::move(dark)};
}

struct LetterPair {
  ShapeBox left, right;  // neighbours in a row
};

std::vector<ShapeBox> HighLetters(const std::vector<ShapeBox>& shapes) {
  std::vector<ShapeBox> letters = LetterBoxes(shapes);
  std::erase_if(letters, [](const ShapeBox& letter) { return letter.height < kLowest; });
  return letters;
}

std::vector<LetterPair> LetterPairs(Pix* ink) {
  std::vector<ShapeBox> letters = HighLetters(ShapeBoxes(ink));
  std::ranges::sort(letters, {}, &ShapeBox::left);
  const std::vector<size_t> before = LettersBefore(letters);
  std::vector<LetterPair> pairs;
  for (size_t i = 0; i < letters.size(); ++i) {
    if (before[i] != i) pairs.push_back({letters[before[i]], letters[i]});
  }
  return pairs;
}

// How many pairs have their heads or feet on one line.
struct Alignment {
  explicit Alignment(const std::vector<LetterPair>& pairs)
      : all(static_cast<int32_t>(pairs.size())) {
    for (const auto& [left, right] : pairs) {
      const int32_t little = 1 + right.height / 10;
      const auto is_near = [=](int32_t a, int32_t b) { return std::abs(a - b) <= little; };
      const bool same_head = is_near(left.top, right.top);
      const bool same_foot = is_near(left.Bottom(), right.Bottom());
      both += same_head && same_foot;
      alike += same_head && same_foot && std::abs(left.width - right.width) <= 1;
      heads += same_head && !same_foot;
      feet += same_foot && !same_head;
    }
  }

  // Stains stand anywhere.
  bool IsOfPrint() const {
    const int32_t odd = all - both - std::max(heads, feet);
    return 4 * both > all && 5 * odd < 2 * all;
  }

  bool AreAlike() const { return 10 * alike > 7 * all; }

  int32_t all, both = 0, alike = 0;
  int32_t heads = 0, feet = 0;  // those that share only these
};

// What was printed on the same side stands on the lines of dark print, or clear of them.
class PlaceAmongLines {
 public:
  PlaceAmongLines(const std::vector<LetterPair>& pairs, std::vector<ShapeBox> dark_letters)
      : dark_letters_(std::move(dark_letters)) {
    std::ranges::sort(dark_letters_, {}, &ShapeBox::left);
    for (const LetterPair& pair : pairs) Add(pair.right);
  }

  bool IsOdd() const { return 2 * between_ > near_; }
  bool IsOfBack() const { return IsOdd() && between_ >= kFewestOfBack; }

 private:
  void Add(const ShapeBox& letter) {
    const int32_t reach = 4 * letter.height, foot = letter.Bottom();
    const int32_t little = 1 + letter.height / 10;
    bool is_near = false;
    for (auto dark =
             std::ranges::lower_bound(dark_letters_, letter.left - reach, {}, &ShapeBox::left);
         dark != dark_letters_.end() && dark->left <= letter.left + reach; ++dark) {
      const int32_t dark_foot = dark->Bottom();
      if (dark->top + little > foot || dark_foot < letter.top + little) continue;
      if (2 * dark->height < letter.height || dark->height > 2 * letter.height) continue;
      is_near = true;
      if (std::abs(dark->top - letter.top) <= little || std::abs(dark_foot - foot) <= little) {
        ++near_;
        return;
      }
    }
    near_ += is_near;
    between_ += is_near;
  }

  std::vector<ShapeBox> dark_letters_;
  int32_t near_ = 0, between_ = 0;  // letters close to dark ones, and those on none of their lines
};

// How much farther the ink of a letter is from the right side of its box than from the left one, as
// a part of the box.
double OpennessToRight(const ShapeBox& letter, Pix* ink) {
  int32_t sum = 0;
  for (int32_t y = letter.top; y < letter.Bottom(); ++y) {
    const l_uint32* row = PixRow(ink, y);
    int32_t first = letter.left, last = letter.Right() - 1;
    while (first < last && !GET_DATA_BIT(row, first)) ++first;
    while (first < last && !GET_DATA_BIT(row, last)) --last;
    if (first < last) sum += letter.Right() - 1 - last - (first - letter.left);
  }
  return 1.0 * sum / (letter.width * letter.height);
}

// Full stops and commas stand close behind a letter, at its foot, in every alphabet; on a page that
// stands on its head, close before it and at its head. Those that are mirrored do the opposite.
// None if there are too few of them to tell. Asterisks and quotation marks stand at the head of an
// upright page's letters, so marks there count only if it may stand on its own head.
std::optional<bool> HasMirroredStops(Pix* ink, bool may_be_on_head) {
  constexpr int32_t kSmallestStop = 8;  // as a part of a letter's height
  std::vector<ShapeBox> shapes = ShapeBoxes(ink);
  const int32_t height = UsualHeight(HighLetters(shapes)), reach = 2 * height;
  if (height == 0) return std::nullopt;
  // Grain lies anywhere, and there may be more of it than of letters.
  std::erase_if(shapes, [height](const ShapeBox& shape) {
    return kSmallestStop * std::max(shape.width, shape.height) < height;
  });
  std::ranges::sort(shapes, {}, &ShapeBox::left);
  // Only what reaches the rows around a stop can stand beside it.
  const int32_t band = 2 * height + 1;
  std::vector<std::vector<const ShapeBox*>> near_band(
      static_cast<size_t>((pixGetHeight(ink) + height) / band) + 1);
  for (const ShapeBox& shape : shapes) {
    for (int32_t i = std::max(shape.top - height, 0) / band; i <= (shape.Bottom() + height) / band;
         ++i) {
      near_band[static_cast<size_t>(i)].push_back(&shape);
    }
  }
  int32_t usual = 0, mirrored = 0;
  for (const ShapeBox& stop : shapes) {
    if (3 * stop.width > height || 2 * stop.height > height) continue;
    const int32_t middle = stop.top + stop.height / 2;
    int32_t before = reach, behind = reach;  // how far the next letters are
    bool is_low = false, is_high = false;
    const auto& around = near_band[static_cast<size_t>(middle / band)];
    for (auto place = std::ranges::lower_bound(around, stop.left - 2 * reach, {}, &ShapeBox::left);
         place != around.end() && (*place)->left < stop.Right() + reach; ++place) {
      const ShapeBox* const letter = *place;
      const int32_t below_top = middle - letter->top;
      if (below_top < -height || below_top - letter->height > height || letter == &stop) continue;
      const int32_t gap_before = stop.left - letter->left - letter->width;
      const int32_t gap_behind = letter->left - stop.left - stop.width;
      int32_t& gap = gap_before > gap_behind ? before : behind;
      gap = std::min(gap, std::max(gap_before, gap_behind));
      if (2 * letter->height < height) continue;  // another mark
      is_low |= 4 * below_top > 3 * letter->height;
      is_high |= 4 * below_top < letter->height;
    }
    const auto [near, far] = std::minmax(before, behind);
    if (near < 0 || 4 * near > height || 2 * far < height || is_low == is_high) continue;
    if (is_high && !may_be_on_head) continue;
    ++((before < behind) == is_low ? usual : mirrored);
  }
  const int32_t more = usual - mirrored;
  if (more * more < 4 * std::max(usual + mirrored, 4)) return std::nullopt;  // two standard errors
  return more < 0;
}

// Where no stop tells, letters do: most have their stem on the left and are open to the right.
// Those of other alphabets and of a page on its head, whose feet aren't on one line as often as
// their heads, tell nothing, nor do figures and capitals. `errors` are the standard ones that the
// answer must exceed.
bool AreMirrored(const std::vector<LetterPair>& pairs, const Alignment& alignment, Pix* ink,
                 double errors) {
  const bool may_be_on_head = alignment.heads > alignment.feet;
  if (const auto are_mirrored = HasMirroredStops(ink, may_be_on_head)) return *are_mirrored;
  if (2 * alignment.heads > alignment.feet || 5 * alignment.feet < alignment.all) return false;
  double sum = 0, squares = 0;
  for (const LetterPair& pair : pairs) {
    const double openness = OpennessToRight(pair.right, ink);
    sum += openness;
    squares += openness * openness;
  }
  return -sum > errors * std::sqrt(squares);
}

// The ink on the rows of these letters, with its blurred edges. Not all of it stands in pairs:
// there are points, single letters, and words whose letters touch.
PixPointer RowsOf(const std::vector<LetterPair>& pairs, Pix* ink) {
  constexpr l_int32 kEdge = 2;  // pixels
  PixPointer rows = Checked(pixCreateTemplate(ink));
  for (const LetterPair& pair : pairs) {
    const auto& [left, top, width, height] = pair.right;
    pixRasterop(rows.get(), 0, top - height / 2, pixGetWidth(ink), 2 * height, PIX_SET, nullptr, 0,
                0);
  }
  const PixPointer thick = Dilated(ink, 2 * kEdge + 1, 2 * kEdge + 1);
  return Checked(pixAnd(nullptr, rows.get(), thick.get()));
}

template <class Change>
void ChangeGreys(Pix* even, Pix* places, Change change) {
  for (int32_t y = 0; y < pixGetHeight(even); ++y) {
    l_uint32* row = PixRow(even, y);
    const l_uint32* mask = PixRow(places, y);
    for (int32_t x = 0; x < pixGetWidth(even); ++x) {
      if (GET_DATA_BIT(mask, x)) SET_DATA_BYTE(row, x, change(GET_DATA_BYTE(row, x)));
    }
  }
}

// How dark the strokes of these letters are, away from their blurred edges.
l_int32 CoreOf(const std::vector<LetterPair>& pairs, Pix* even, Pix* ink) {
  constexpr float kCore = 0.2f;  // of their pixels
  const PixPointer letters = Checked(pixCreateTemplate(ink));
  for (const auto& [left, top, width, height] : pairs | std::views::transform(&LetterPair::right)) {
    pixRasterop(letters.get(), left, top, width, height, PIX_SRC, ink, left, top);
  }
  return GreyOfInk(even, letters.get(), kCore);
}

// Takes away what is as pale as this ink. Darker print keeps smooth edges.
void RemovePale(Pix* even, Pix* ink) {
  constexpr float kDarkest = 0.01f;  // the rest may lie over something else
  constexpr int32_t kSmooth = 20;
  const l_int32 darkest = GreyOfInk(even, ink, kDarkest);
  const PixPointer all = Checked(pixCreateTemplate(ink));
  pixSetAll(all.get());
  ChangeGreys(even, all.get(), [=](int32_t grey) {
    const int32_t share = std::clamp(grey - darkest + kSmooth, 0, kSmooth);
    return grey + std::max(kPaper - grey, 0) * share / kSmooth;
  });
}

// How many pixels ink takes to become paper, at the sides of strokes.
class EdgeWidth {
 public:
  // Those of a shape, as dark as its darkest pixel. What is hidden doesn't count.
  void Add(const PixPart& shape, Pix* even, Pix* hidden = nullptr) {
    const int32_t contrast = kPaper - static_cast<int32_t>(GreyUnder(even, shape.mask.get(),
                                                                     shape.left, shape.top, kCore));
    const PixPart whole = Grown(shape, kReach);
    const int32_t left = std::max(whole.left, 0), top = std::max(whole.top, 0);
    const int32_t right = std::min(whole.left + pixGetWidth(whole.mask.get()), pixGetWidth(even));
    const int32_t bottom = std::min(whole.top + pixGetHeight(whole.mask.get()), pixGetHeight(even));
    enum class Side : uint8_t { kNone, kInk, kPaper };
    std::vector<Side> above(static_cast<size_t>(std::max(right - left, 0)));
    const auto is_edge = [](Side a, Side b) {
      return a != b && a != Side::kNone && b != Side::kNone;
    };
    for (int32_t y = top; y < bottom; ++y) {
      const l_uint32* const row = PixRow(even, y);
      const l_uint32* const mask = PixRow(whole.mask.get(), y - whole.top);
      const l_uint32* const hidden_row = hidden != nullptr ? PixRow(hidden, y) : nullptr;
      Side before = Side::kNone;
      for (int32_t x = left; x < right; ++x) {
        Side here = Side::kNone;
        if (GET_DATA_BIT(mask, x - whole.left) &&
            (hidden_row == nullptr || !GET_DATA_BIT(hidden_row, x))) {
          const int32_t depth = 4 * (kPaper - static_cast<int32_t>(GET_DATA_BYTE(row, x)));
          here = depth > 2 * contrast ? Side::kInk : Side::kPaper;
          between_ += depth > contrast && depth < 3 * contrast;
        }
        Side& up = above[static_cast<size_t>(x - left)];
        edges_ += is_edge(before, here) + is_edge(up, here);
        before = up = here;
      }
    }
  }

  void Add(const EdgeWidth& other) {
    between_ += other.between_;
    edges_ += other.edges_;
  }

  // Than so many times those of print. A picture that was sharpened leaves these next to none, so
  // they count as wide as on any scan.
  bool IsWider(const EdgeWidth& print, int64_t times) const {
    constexpr int64_t kSharp = 75;  // hundredths of a pixel
    return 100 * between_ > kSharp * times * edges_ &&
           between_ * print.edges_ > times * print.between_ * edges_;
  }

 private:
  static constexpr int32_t kReach = 3;   // pixels around the ink
  static constexpr float kCore = 0.05f;  // of its pixels are as dark as it gets

  int64_t between_ = 0, edges_ = 0;  // pixels neither as dark as the ink nor as light as paper
};

// Pale print on this side has edges as sharp as dark print has. Those of the back don't, as it's
// seen through the paper, nor has what even light leaves of large pale letters behind the text.
// Such ink becomes paper. Whether there was any.
bool RemoveBlurred(const PaleInk& pale, Pix* even) {
  constexpr int32_t kEdge = 4, kLeast = 3;         // pixels
  constexpr size_t kManyLetters = 200;             // tell enough
  constexpr int64_t kAlone = 3, kAmongOthers = 2;  // times as wide as those of print
  EdgeWidth print;
  size_t letters = 0;
  for (const PixPart& letter : ConnectedShapes(pale.dark.get(), 8, kLowest / 2, kLowest)) {
    print.Add(letter, even);
    if (++letters == kManyLetters) break;
  }
  if (letters < kFewestOfBack) return false;
  const std::vector<PixPart> shapes = ConnectedShapes(pale.all.get(), 8, kLeast, kLeast);
  std::vector<EdgeWidth> edges;
  EdgeWidth together;
  for (const PixPart& shape : shapes) {
    EdgeWidth& edge = edges.emplace_back();
    edge.Add(shape, even, pale.around_dark.get());
    together.Add(edge);
  }
  const int64_t times = together.IsWider(print, kAmongOthers) ? kAmongOthers : kAlone;
  bool has_any = false;
  for (size_t i = 0; i < shapes.size(); ++i) {
    const PixPart& shape = shapes[i];
    if (!edges[i].IsWider(print, times)) continue;
    has_any = true;
    const PixPart whole = Grown(shape, kEdge);
    const PixPointer print_there = Within(whole, pale.around_dark.get());
    const PixPointer places = Checked(pixSubtract(nullptr, whole.mask.get(), print_there.get()));
    pixPaintThroughMask(even, places.get(), whole.left, whole.top, kPaper);
  }
  return has_any;
}

// What is half as dark as a stroke belongs to it. That must be dark enough to be ink, unless it can
// hardly be seen: the ground of a heading is as pale.
void DarkenFaint(const std::vector<LetterPair>& pairs, Pix* even, Pix* ink) {
  constexpr int32_t kContrast = 2 * (kPaper - kPalestOfPrint), kLeastContrast = 12;
  const int32_t contrast = kPaper - CoreOf(pairs, even, ink);
  if (contrast < kLeastContrast || contrast >= kContrast) return;
  ChangeGreys(even, RowsOf(pairs, ink).get(), [=](int32_t grey) {
    return std::clamp(kPaper - kContrast * (kPaper - grey) / contrast, 0, 255);
  });
}

}  // namespace

void SettlePalePrint(Pix* even) {
  constexpr size_t kFewest = 30;
  if (!MayHavePalePrint(even)) return;
  std::optional<PaleInk> pale = FindPaleInk(even);
  if (!pale) return;
  const PixPointer turned = Checked(pixRotateOrth(pale->apart.get(), 1));
  std::vector<LetterPair> pairs = LetterPairs(pale->apart.get());
  std::vector<LetterPair> pairs_on_side = LetterPairs(turned.get());
  // Letters are closer to others of their line than to the next line. Grain and dots are not.
  const auto [fewer, more] = std::minmax({pairs.size(), pairs_on_side.size()});
  const bool have_lines = 2 * fewer <= more;
  const bool is_on_side = pairs_on_side.size() > pairs.size();
  if (is_on_side) pairs = std::move(pairs_on_side);
  Pix* const ink = is_on_side ? turned.get() : pale->apart.get();
  const Alignment alignment(pairs);
  const bool are_dots = alignment.AreAlike() && !have_lines;  // printed, in rows both ways
  if (pairs.size() < kFewestOfBack || !alignment.IsOfPrint() || are_dots) {
    RemoveBlurred(*pale, even);
    return;
  }
  const PlaceAmongLines place(
      pairs, is_on_side ? std::vector<ShapeBox>() : LetterBoxes(ShapeBoxes(pale->dark.get())));
  const double errors = pale->is_behind_dark_print ? 1 : 4;
  if (place.IsOfBack() || AreMirrored(pairs, alignment, ink, errors)) {
    RemovePale(even, pale->apart.get());
  } else if (RemoveBlurred(*pale, even) || !have_lines || pairs.size() < kFewest || place.IsOdd() ||
             AreMirrored(pairs, alignment, ink, 0)) {
    return;  // the back's may stay as pale as it is
  } else if (!is_on_side) {
    DarkenFaint(pairs, even, ink);
  } else {
    const PixPointer upright = Checked(pixRotateOrth(even, 1));
    DarkenFaint(pairs, upright.get(), ink);
    pixCopy(even, Checked(pixRotateOrth(upright.get(), 3)).get());
  }
}

}  // namespace dorvane
