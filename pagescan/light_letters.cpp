#include "pagescan/light_letters.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <utility>
#include <vector>

#include "ipcore/ip_wide_loops.h"
#include "pagescan/even_light.h"
#include "pagescan/print_size.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

struct Row {
  int32_t letters = 0;
  int32_t left = 0, top = 0, right = 0, bottom = 0;  // the last two are beyond it

  void Add(const ShapeBox& letter) {
    const int32_t end = letter.Right(), foot = letter.Bottom();
    if (letters++ == 0) left = letter.left, top = letter.top, right = end, bottom = foot;
    top = std::min(top, letter.top);
    right = std::max(right, end);
    bottom = std::max(bottom, foot);
  }

  int32_t MiddleX() const { return (left + right) / 2; }
  int32_t MiddleY() const { return (top + bottom) / 2; }

  Row Grown(int32_t across, int32_t down, Pix* page) const {
    return {letters, std::max(left - across, 0), std::max(top - down, 0),
            std::min(right + across, pixGetWidth(page)),
            std::min(bottom + down, pixGetHeight(page))};
  }
};

template <class Act>
void ForEachPixel(const Row& row, Pix* grey, Act act) {
  for (int32_t y = row.top; y < row.bottom; ++y) {
    const l_uint32* const pixels = PixRow(grey, y);
    for (int32_t x = row.left; x < row.right; ++x) {
      act(x, y, static_cast<int32_t>(GET_DATA_BYTE(pixels, x)));
    }
  }
}

// Half as wide and high, each pixel one of the middle two of four.
template <class Choose>
PixPointer HalfByRank(Pix* plain, Choose choose) {
  const int32_t width = pixGetWidth(plain) / 2, height = pixGetHeight(plain) / 2;
  PixPointer half = Checked(pixCreateNoInit(width, height, 8));
  const PixRows from(plain), to(half.get());
  // Of each two pixels that stand one above the other. What every second of them comes to with its
  // neighbour isn't needed, but costs less than leaving it out.
  std::vector<uint8_t> darker(static_cast<size_t>(2 * width) + 1), lighter(darker.size());
  uint8_t *const dark = darker.data(), *const light = lighter.data();
  for (int32_t y = 0; y < height; ++y) {
    const uint8_t *const above = from.Plain(2 * y), *const below = from.Plain(2 * y + 1);
    for (int32_t x = 0; x < 2 * width; ++x) {
      dark[x] = std::min(above[x], below[x]);
      light[x] = std::max(above[x], below[x]);
    }
    for (int32_t x = 0; x < 2 * width; ++x) {
      dark[x] = choose(std::max(dark[x], dark[x + 1]), std::min(light[x], light[x + 1]));
    }
    uint8_t* const chosen = to.Plain(y);
    for (int32_t x = 0; x < width; ++x) chosen[x] = dark[2 * x];
  }
  return half;
}

// How bright the ground is at each tile of a picture, be it paper, a panel or the table. Letters
// are too small to count.
class Ground {
 public:
  static constexpr int32_t kTile = 16;   // pixels to each side
  static constexpr int32_t kFewest = 9;  // tiles to each side

  explicit Ground(Pix* plain) {
    map_ = HalfByRank(plain, kDarker);  // by turns, this comes close to the middle of all
    map_ = HalfByRank(map_.get(), kLighter);
    map_ = HalfByRank(map_.get(), kDarker);
    map_ = HalfByRank(map_.get(), kLighter);
    TurnFromPlain(map_.get());
    constexpr l_int32 kAcross = 9, kDown = 7;  // tiles
    const PixPointer tiles = std::move(map_);
    map_ = Checked(pixMedianFilter(tiles.get(), kAcross, kDown));
    width_ = pixGetWidth(map_.get());
    height_ = pixGetHeight(map_.get());
    LeaveOutLetters(tiles.get());
  }

  int32_t At(int32_t x, int32_t y) const { return OfTile(TileAt(x, y)); }

  // The tiles that have the same ground as this pixel.
  std::vector<bool> Around(int32_t x, int32_t y) const {
    std::vector<bool> reached(static_cast<size_t>(width_ * height_));
    for (const int32_t tile : Reach(TileAt(x, y), reached)) {
      reached[static_cast<size_t>(tile)] = true;
    }
    return reached;
  }

  // Around some of the tiles, in pixels.
  ShapeBox BoxAround(const std::vector<bool>& tiles) const {
    int32_t left = width_, top = height_, right = 0, bottom = 0;
    for (int32_t tile = 0; tile < width_ * height_; ++tile) {
      if (!tiles[static_cast<size_t>(tile)]) continue;
      left = std::min(left, tile % width_);
      right = std::max(right, tile % width_ + 1);
      top = std::min(top, tile / width_);
      bottom = std::max(bottom, tile / width_ + 1);
    }
    return {kTile * left, kTile * top, kTile * (right - left), kTile * (bottom - top)};
  }

  // Those of a page that some of the tiles have, each with the grey of its ground.
  template <class Act>
  void ForEachPixel(const std::vector<bool>& tiles, int32_t width, int32_t height, Act act) const {
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t column = 0; column < width_; ++column) {
        const int32_t left = column * kTile, tile = TileAt(left, y);
        if (!tiles[static_cast<size_t>(tile)]) continue;
        const int32_t end = column < width_ - 1 ? left + kTile : width, ground = OfTile(tile);
        for (int32_t x = left; x < end; ++x) act(x, y, ground);
      }
    }
  }

  // Pixels beyond the last whole tile belong to that.
  int32_t TileAt(int32_t x, int32_t y) const {
    return std::min(y / kTile, height_ - 1) * width_ + std::min(x / kTile, width_ - 1);
  }

 private:
  int32_t OfTile(int32_t tile) const {
    return std::max<int32_t>(GET_DATA_BYTE(PixRow(map_.get(), tile / width_), tile % width_), 1);
  }

  // Whether a tile holds a bit of two grounds. Where their edge isn't level, such tiles would lead
  // from one to the other, step by step.
  bool IsOnEdge(int32_t tile) const {
    constexpr int32_t kDarker = 84;  // percent
    const int32_t column = tile % width_, grey = OfTile(tile);
    const auto is_between = [=, this](int32_t before, int32_t behind) {
      const auto [darker, lighter] = std::minmax({OfTile(before), OfTile(behind)});
      return 100 * darker < kDarker * grey && 100 * grey < kDarker * lighter;
    };
    return (column > 0 && column < width_ - 1 && is_between(tile - 1, tile + 1)) ||
           (tile >= width_ && tile < width_ * (height_ - 1) &&
            is_between(tile - width_, tile + width_));
  }

  // The tiles with the same ground as this one that weren't reached yet: light changes little from
  // one to the next.
  std::vector<int32_t> Reach(int32_t first, std::vector<bool>& reached) const {
    constexpr int32_t kMostApart = 12;  // percent
    std::vector<int32_t> tiles;
    const auto reach = [&](int32_t tile) {
      if (!reached[static_cast<size_t>(tile)]) tiles.push_back(tile);
      reached[static_cast<size_t>(tile)] = true;
    };
    reach(first);
    for (size_t next = 0; next < tiles.size(); ++next) {
      const int32_t tile = tiles[next], grey = OfTile(tile), column = tile % width_;
      if (IsOnEdge(tile)) continue;
      const auto go_on = [&](bool is_inside, int32_t to) {
        if (is_inside && 100 * std::abs(OfTile(to) - grey) <= kMostApart * grey + 100) reach(to);
      };
      go_on(column > 0, tile - 1);
      go_on(column < width_ - 1, tile + 1);
      go_on(tile >= width_, tile - width_);
      go_on(tile < width_ * (height_ - 1), tile + width_);
    }
    return tiles;
  }

  // Large letters that stand close together fill so many tiles that they pass for a ground of their
  // own, which lies within another one.
  void LeaveOutLetters(Pix* tiles) {
    constexpr size_t kFewestAround = 50;  // tiles
    std::vector<bool> reached(static_cast<size_t>(width_ * height_));
    const PixPointer letters = Checked(pixCreate(width_, height_, 1));
    for (int32_t first = 0; first < width_ * height_; ++first) {
      if (reached[static_cast<size_t>(first)]) continue;
      const std::vector<int32_t> around = Reach(first, reached);
      if (around.size() < kFewestAround) continue;
      const PixPointer ground = Checked(pixCreate(width_, height_, 1));
      for (const int32_t tile : around) {
        SET_DATA_BIT(PixRow(ground.get(), tile / width_), tile % width_);
      }
      const PixPointer holes = Checked(pixHolesByFilling(ground.get(), 8));
      for (const PixPart& hole : ConnectedShapes(holes.get(), 8)) {
        if (!GoesOnBeside(hole, ground.get(), tiles)) continue;
        const auto& [mask, left, top] = Grown(hole, 1);  // its edge is a mixture
        pixRasterop(letters.get(), left, top, pixGetWidth(mask.get()), pixGetHeight(mask.get()),
                    PIX_SRC | PIX_DST, mask.get(), 0, 0);
      }
    }
    if (CountPixels(letters.get()) == 0) return;
    const PixRows greys(map_.get());
    for (int32_t tile = 0; tile < width_ * height_; ++tile) {
      const int32_t x = tile % width_, y = tile / width_;
      const bool is_letter = GET_DATA_BIT(PixRow(letters.get(), y), x);
      SET_DATA_BYTE(greys[y], x, is_letter ? 0 : OfTile(tile));
    }
    pixFillMapHoles(map_.get(), width_, height_, L_FILL_BLACK);
  }

  // Whether many tiles of the ground beside a hole in it are rather like the hole: strokes of the
  // same letters. A panel ends at its edge.
  bool GoesOnBeside(const PixPart& hole, Pix* ground, Pix* tiles) const {
    constexpr l_int32 kBeside = 3;  // tiles
    constexpr int32_t kLeast = 6;   // a part of them
    const float grey = GreyUnder(map_.get(), hole.mask.get(), hole.left, hole.top, 0.5f);
    const auto& [mask, left, top] = Grown(hole, kBeside);
    const int32_t right = std::min(left + pixGetWidth(mask.get()), width_);
    const int32_t bottom = std::min(top + pixGetHeight(mask.get()), height_);
    int32_t beside = 0, strokes = 0;
    for (int32_t y = std::max(top, 0); y < bottom; ++y) {
      const l_uint32* const in_mask = PixRow(mask.get(), y - top);
      const l_uint32* const of_ground = PixRow(ground, y);
      const l_uint32* const greys = PixRow(tiles, y);
      for (int32_t x = std::max(left, 0); x < right; ++x) {
        if (!GET_DATA_BIT(in_mask, x - left) || !GET_DATA_BIT(of_ground, x)) continue;
        const int32_t own = GET_DATA_BYTE(greys, x);
        ++beside;
        strokes += std::abs(own - grey) < std::abs(own - OfTile(y * width_ + x));
      }
    }
    return kLeast * strokes > beside;
  }

  PixPointer map_;
  int32_t width_ = 0, height_ = 0;
};

// Paper that shows between dark letters, or between printed dots, is lighter than the mean around
// it, too, and so is grain where the light wasn't told well. Light letters have even paper around
// them, as dark ones have.
bool IsOnEvenPaper(const Row& row, bool is_light, const Ground& ground, Pix* paper) {
  constexpr int32_t kEven = 12;  // greys
  std::array<int64_t, 256> counts = {};
  int64_t pixels = 0;
  int32_t here = 0;
  const int32_t in_middle = ground.At(row.MiddleX(), row.MiddleY());
  ForEachPixel(row, paper, [&](int32_t x, int32_t y, int32_t grey) {
    if (x == row.left || x % Ground::kTile == 0) here = ground.At(x, y);
    const int32_t evenly_lit = here == in_middle ? grey : grey * in_middle / here;
    ++counts[static_cast<size_t>(std::min(evenly_lit, UINT8_MAX))];
    ++pixels;
  });
  int32_t usual = 0;
  for (int64_t up_to = counts[0]; 2 * up_to < pixels;)
    up_to += counts[static_cast<size_t>(++usual)];
  int64_t on_paper = 0, lighter = 0, darker = 0;
  for (int32_t grey = 0; grey < std::ssize(counts); ++grey) {
    const int64_t count = counts[static_cast<size_t>(grey)];
    if (std::abs(grey - usual) <= kEven) on_paper += count;
    (grey > usual ? lighter : darker) += count * std::abs(grey - usual);
  }
  if (!is_light) std::swap(lighter, darker);
  return 2 * on_paper > pixels && 4 * darker < lighter;
}

// Blackens the pixels of a row that are darker than the threshold of their tile, on the negative if
// they are to `turn`. `greys` has room for all tiles.
IP_WIDE_LOOPS
void SetPrint(const uint8_t* row, int32_t width, uint8_t turn, const uint8_t* thresholds,
              uint8_t* greys, uint32_t* print) {
  for (int32_t x = 0; x < width; ++x) greys[x] = row[x] ^ turn;
  for (int32_t x = 0; x < width; x += Ground::kTile) {
    const uint32_t bits = DarkBits(greys + x, Ground::kTile, thresholds[x / Ground::kTile]);
    print[x / 32] |= x % 32 == 0 ? bits << Ground::kTile : bits;
  }
}

// What is far lighter than its ground, or far darker.
PixPointer PrintOn(const Ground& ground, bool is_light, Pix* plain) {
  constexpr int32_t kLeastContrast = 24;
  const int32_t width = pixGetWidth(plain);
  const uint8_t turn = is_light ? UINT8_MAX : 0;  // light print is dark on the negative
  PixPointer print = Checked(pixCreate(width, pixGetHeight(plain), 1));
  const PixRows from(plain), to(print.get());
  std::vector<uint8_t> row(static_cast<size_t>(width + Ground::kTile), UINT8_MAX);
  std::vector<uint8_t> thresholds(row.size() / Ground::kTile);  // of the tiles of a row
  for (int32_t y = 0; y < pixGetHeight(plain); ++y) {
    for (size_t i = 0; y % Ground::kTile == 0 && i < thresholds.size(); ++i) {
      const int32_t grey = ground.At(static_cast<int32_t>(i) * Ground::kTile, y) ^ turn;
      thresholds[i] = static_cast<uint8_t>(std::max(grey - kLeastContrast, 0));
    }
    SetPrint(from.Plain(y), width, turn, thresholds.data(), row.data(), to[y]);
  }
  return print;
}

// Whether the letters are far darker than what is around them.
bool IsDarkPrint(const Row& row, Pix* letters, Pix* even) {
  constexpr int64_t kLeastContrast = 60;
  int64_t print = 0, print_pixels = 0, others = 0, other_pixels = 0;
  for (int32_t y = row.top; y < row.bottom; ++y) {
    const l_uint32 *const mask = PixRow(letters, y), *const greys = PixRow(even, y);
    for (int32_t x = row.left; x < row.right; ++x) {
      const bool is_print = GET_DATA_BIT(mask, x);
      (is_print ? print : others) += GET_DATA_BYTE(greys, x);
      ++(is_print ? print_pixels : other_pixels);
    }
  }
  return print_pixels > 0 && other_pixels > 0 &&
         print / print_pixels + kLeastContrast < others / other_pixels;
}

// Whether the ground is paper as far as it reaches. Where its light wasn't told well, it has grain
// as dark as ink.
bool IsEvenPaper(const Ground& ground, const std::vector<bool>& tiles, Pix* grey, Pix* even) {
  constexpr int32_t kDark = kPaper * 3 / 4;  // a grey
  constexpr int32_t kMostApart = 15;         // percent of the ground; other greys may be print
  constexpr int64_t kMostGrain = 50;         // a part of its pixels
  const PixRows from(grey), to(even);
  int64_t pixels = 0, grain = 0;
  const auto count = [&](int32_t x, int32_t y, int32_t usual) {
    ++pixels;
    const int32_t own = GET_DATA_BYTE(from[y], x);
    grain += GET_DATA_BYTE(to[y], x) < kDark && 100 * std::abs(own - usual) <= kMostApart * usual;
  };
  ground.ForEachPixel(tiles, pixGetWidth(even), pixGetHeight(even), count);
  return kMostGrain * grain <= pixels;
}

// How many times as light as its ground the print of a row is, which is the same in any light.
double LightnessOf(const Row& row, const Ground& ground, Pix* grey) {
  constexpr size_t kLighter = 20;  // a part of the pixels; the edges of letters are darker
  std::vector<int32_t> greys;
  ForEachPixel(row, grey, [&](int32_t, int32_t, int32_t pixel) { greys.push_back(pixel); });
  const auto print = greys.begin() + std::ssize(greys) - 1 - std::ssize(greys) / kLighter;
  std::ranges::nth_element(greys, print);
  return 1.0 * *print / ground.At(row.MiddleX(), row.MiddleY());
}

// The ground becomes paper, and what is lighter gets darker than that. What is darker stays so if
// it may be print; behind the letters on a photograph it's anything else.
void TurnLightPrint(const Ground& ground, const std::vector<bool>& tiles, double lightness,
                    bool has_dark_print, Pix* grey, Pix* even) {
  const PixRows from(grey), to(even);
  const auto turn = [&](int32_t x, int32_t y, int32_t usual) {
    const double times = 1.0 * GET_DATA_BYTE(from[y], x) / usual;
    const double share = times > 1        ? (lightness - times) / (lightness - 1)
                         : has_dark_print ? times
                                          : 1;
    SET_DATA_BYTE(to[y], x, static_cast<int32_t>(kPaper * std::max(share, 0.0)));
  };
  ground.ForEachPixel(tiles, pixGetWidth(even), pixGetHeight(even), turn);
}

// Letters of one grey on another, as print is, and folds and shadows aren't. The checks of a cloth
// are, but leave less of their ground.
void DarkenRow(const Row& row, const Ground& ground, Pix* letters, Pix* grey, Pix* even) {
  constexpr double kSame = 0.08;
  const PixRows mask(letters), from(grey), to(even);
  const auto times_at = [&](int32_t x, int32_t y) {
    return 1.0 * GET_DATA_BYTE(from[y], x) / ground.At(x, y);
  };
  std::vector<double> print, others;
  for (int32_t y = row.top; y < row.bottom; ++y) {
    for (int32_t x = row.left; x < row.right; ++x) {
      (GET_DATA_BIT(mask[y], x) ? print : others).push_back(times_at(x, y));
    }
  }
  const auto middle = print.begin() + std::ssize(print) / 2;
  std::ranges::nth_element(print, middle);
  const double lightness = *middle;
  const auto are_near = [](const std::vector<double>& all, double usual) {
    const auto near = [=](double one) { return std::abs(one - usual) < kSame; };
    return 4 * std::ranges::count_if(all, near) > 3 * std::ssize(all);
  };
  if (3 * print.size() > 2 * others.size() || !are_near(print, lightness) || !are_near(others, 1)) {
    return;
  }
  for (int32_t y = row.top; y < row.bottom; ++y) {
    for (int32_t x = row.left; x < row.right; ++x) {
      const double share = (times_at(x, y) - lightness) / (1 - lightness);
      const double sharp = std::clamp(2 * share - 0.5, 0.0, 1.0);  // without the ground's grain
      SET_DATA_BYTE(to[y], x, static_cast<int32_t>(kPaper * sharp));
    }
  }
}

std::vector<Row> RowsOf(Pix* letters) {
  constexpr size_t kFewest = 3;
  std::vector<Row> rows;
  for (const std::vector<ShapeBox>& of_row : RowsOfLetters(LetterBoxes(ShapeBoxes(letters)))) {
    if (of_row.size() < kFewest) continue;
    Row& row = rows.emplace_back();
    for (const ShapeBox& letter : of_row) row.Add(letter);
  }
  return rows;
}

// Those on even paper, with their marks, which stand a little beside the letters.
std::vector<Row> RowsOnEvenPaper(Pix* letters, bool are_light, const Ground& ground, Pix* paper) {
  std::vector<Row> rows = RowsOf(letters);
  for (Row& row : rows) {
    const int32_t marks = (row.bottom - row.top) / 3;
    row = row.Grown(marks, marks, paper);
  }
  std::erase_if(rows,
                [&](const Row& row) { return !IsOnEvenPaper(row, are_light, ground, paper); });
  return rows;
}

}  // namespace

struct PrintOnGrounds::Found {
  explicit Found(Pix* plain)
      : ground(plain), light(PrintOn(ground, true, plain)), dark(PrintOn(ground, false, plain)) {}

  Ground ground;
  PixPointer light, dark;
};

PrintOnGrounds::PrintOnGrounds(PixPointer grey) : grey_(std::move(grey)) {
  if (std::min(pixGetWidth(grey_.get()), pixGetHeight(grey_.get())) <
      Ground::kFewest * Ground::kTile) {
    return;
  }
  found_ = std::make_unique<Found>(PlainGrey(grey_.get()).get());
}

PrintOnGrounds::~PrintOnGrounds() = default;

std::vector<ShapeBox> PrintOnGrounds::DarkenOnPanels(Pix* even) const {
  constexpr double kLeastLightness = 1.1;
  if (!found_) return {};
  const auto& [ground, letters, dark_letters] = *found_;
  Pix* const grey = grey_.get();
  std::vector<Row> rows = RowsOnEvenPaper(letters.get(), true, ground, grey);
  if (rows.empty()) return {};
  const std::vector<Row> dark_rows = RowsOnEvenPaper(dark_letters.get(), false, ground, grey);
  std::vector<ShapeBox> panels;
  while (!rows.empty()) {
    const std::vector<bool> tiles = ground.Around(rows[0].MiddleX(), rows[0].MiddleY());
    const auto is_on_ground = [&](const Row& row) {
      return tiles[static_cast<size_t>(ground.TileAt(row.MiddleX(), row.MiddleY()))];
    };
    const auto others = std::ranges::partition(rows, is_on_ground);
    // A ground is larger than its print. Tiles at the edge of one have no ground around them.
    int64_t print = 0;
    for (auto row = rows.begin(); row != others.begin(); ++row) {
      print += int64_t{row->right - row->left} * (row->bottom - row->top);
    }
    const bool is_edge = std::ranges::count(tiles, true) * Ground::kTile * Ground::kTile < print;
    const bool is_dark = std::all_of(rows.begin(), others.begin(), [&](const Row& row) {
      return IsDarkPrint(row, letters.get(), even);
    });
    if (is_edge || (is_dark && IsEvenPaper(ground, tiles, grey, even))) {
      rows.erase(rows.begin(), others.begin());
      continue;
    }
    std::vector<double> lightness;
    for (auto row = rows.begin(); row != others.begin(); ++row) {
      lightness.push_back(LightnessOf(*row, ground, grey));
    }
    rows.erase(rows.begin(), others.begin());
    const auto middle = lightness.begin() + std::ssize(lightness) / 2;
    std::ranges::nth_element(lightness, middle);
    if (*middle < kLeastLightness) continue;  // paper between large letters, at the edge of a shade
    TurnLightPrint(ground, tiles, *middle, std::ranges::any_of(dark_rows, is_on_ground), grey,
                   even);
    panels.push_back(ground.BoxAround(tiles));
  }
  return panels;
}

void PrintOnGrounds::DarkenLarge(Pix* even) const {
  constexpr int32_t kLarge = 50;  // pixels; strokes of smaller letters are thinner than a tile
  constexpr int32_t kFewest = 4;  // fewer may be a pattern
  if (!found_) return;
  Pix* const letters = found_->dark.get();
  for (const Row& row : RowsOf(letters)) {
    if (row.letters >= kFewest && row.bottom - row.top >= kLarge &&
        !IsDarkPrint(row, letters, even)) {
      DarkenRow(row, found_->ground, letters, grey_.get(), even);
    }
  }
}

}  // namespace dorvane
