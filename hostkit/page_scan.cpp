#include "hostkit/page_scan.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <new>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "hostkit/dot_screen.h"
#include "hostkit/light_print.h"
#include "hostkit/print_size.h"

namespace dorvane {
namespace {

bool IsPlainOneBit(Pix* picture) {
  return pixGetDepth(picture) == 1 && pixGetColormap(picture) == nullptr;
}

// ---- From colour to ink ----

// What is transparent shows white paper.
PixPointer OnWhitePaper(PixPointer picture) {
  if (PixColormap* colormap = pixGetColormap(picture.get())) {
    l_int32 opaque = 1;
    pixcmapIsOpaque(colormap, &opaque);
    if (!opaque) picture = Checked(pixRemoveColormap(picture.get(), REMOVE_CMAP_WITH_ALPHA));
  }
  if (pixGetDepth(picture.get()) == 32 && pixGetSpp(picture.get()) == 4) {
    picture = Checked(pixAlphaBlendUniform(picture.get(), 0xFFFFFF00));
  }
  return picture;
}

// White print on a dark ground, as on slides. Letters take less room than what they stand on, and
// so differ more from the mean around them: cubes of the differences add up to their side. A badly
// lit page is dark, too, or a sheet on a dark table, but its ink is darker.
bool IsLightOnDark(Pix* grey) {
  constexpr int32_t kDark = 128, kAround = 20;  // a grey, and pixels to each side
  constexpr int32_t kStep = 3;                  // some pixels tell enough
  const auto row_of = [](Pix* pix, int32_t y) {
    return pixGetData(pix) + ptrdiff_t{y} * pixGetWpl(pix);
  };
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  int64_t dark = 0, pixels = 0;
  for (int32_t y = 0; y < height; y += kStep) {
    const l_uint32* row = row_of(grey, y);
    for (int32_t x = 0; x < width; x += kStep, ++pixels) dark += GET_DATA_BYTE(row, x) < kDark;
  }
  if (2 * dark < pixels) return false;  // as nearly all pages are

  const PixPointer ground(pixBlockconvGray(grey, nullptr, kAround, kAround));
  if (!ground) return false;
  int64_t lighter = 0;
  for (int32_t y = 0; y < height; y += kStep) {
    const l_uint32 *row = row_of(grey, y), *ground_row = row_of(ground.get(), y);
    for (int32_t x = 0; x < width; x += kStep) {
      const int64_t difference = GET_DATA_BYTE(row, x) - GET_DATA_BYTE(ground_row, x);
      lighter += difference * difference * difference;
    }
  }
  return lighter > 0;
}

// Takes coloured ground out of a map that tells how bright the paper is at each tile of a page.
// Light changes little from a tile to the next, so what it reaches from the brightest tiles is
// paper. What lies in the dark behind an edge was printed so, and gets the value of ordinary paper.
void RemovePrintedGround(Pix* paper) {
  constexpr l_uint32 kLeastOfNeighbour = 90, kDark = 60, kBright = 90;  // percent
  const l_int32 width = pixGetWidth(paper), height = pixGetHeight(paper);
  l_uint32 ordinary = 0;
  pixGetRankValue(paper, 1, 0.9f, &ordinary);
  ordinary = std::min(ordinary, l_uint32{255});
  const auto value_at = [paper](l_int32 x, l_int32 y) {
    l_uint32 value = 0;
    pixGetPixel(paper, x, y, &value);
    return value;
  };
  std::vector<bool> is_lit(static_cast<size_t>(width) * static_cast<size_t>(height));
  std::vector<std::pair<l_int32, l_int32>> pending;
  const auto reach = [&](l_int32 x, l_int32 y, l_uint32 least) {
    if (x < 0 || y < 0 || x >= width || y >= height || value_at(x, y) < least) return;
    const size_t tile =
        static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x);
    if (!is_lit[tile]) pending.emplace_back(x, y);
    is_lit[tile] = true;
  };
  for (l_int32 y = 0; y < height; ++y) {
    for (l_int32 x = 0; x < width; ++x) reach(x, y, ordinary * kBright / 100);
  }
  while (!pending.empty()) {
    const auto [x, y] = pending.back();
    pending.pop_back();
    const l_uint32 least = value_at(x, y) * kLeastOfNeighbour / 100;
    for (const auto& [dx, dy] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
      reach(x + dx, y + dy, least);
    }
  }
  for (size_t tile = 0; tile < is_lit.size(); ++tile) {
    const auto x = static_cast<l_int32>(tile % static_cast<size_t>(width));
    const auto y = static_cast<l_int32>(tile / static_cast<size_t>(width));
    if (!is_lit[tile] && value_at(x, y) < ordinary * kDark / 100) {
      pixSetPixel(paper, x, y, ordinary);
    }
  }
}

constexpr int kPaper = 200;
constexpr int32_t kTileWidth = 10, kTileHeight = 15;  // smaller than a word

// How bright the paper is at each tile: the middle one of its pixels that are no ink, so that pale
// strokes don't count as darker paper. A tile that is all ink takes the answer of its neighbours.
// Null when all are, or the picture has no whole tile.
PixPointer PaperMap(Pix* grey) {
  constexpr uint8_t kInkBelow = 60;
  constexpr int32_t kLeastPaper = 40;  // pixels
  const int32_t width = pixGetWidth(grey), height = pixGetHeight(grey);
  const int32_t across = width / kTileWidth, down = height / kTileHeight;
  if (across == 0 || down == 0) return nullptr;
  PixPointer map = Checked(pixCreate((width + kTileWidth - 1) / kTileWidth,
                                     (height + kTileHeight - 1) / kTileHeight, 8));
  std::array<uint8_t, kTileWidth * kTileHeight> paper;
  for (int32_t tile_y = 0; tile_y < down; ++tile_y) {
    for (int32_t tile_x = 0; tile_x < across; ++tile_x) {
      size_t pixels = 0;
      for (int32_t y = tile_y * kTileHeight; y < (tile_y + 1) * kTileHeight; ++y) {
        const l_uint32* row = pixGetData(grey) + ptrdiff_t{y} * pixGetWpl(grey);
        for (int32_t x = tile_x * kTileWidth; x < (tile_x + 1) * kTileWidth; ++x) {
          paper[pixels] = GET_DATA_BYTE(row, x);
          pixels += paper[pixels] >= kInkBelow;
        }
      }
      if (pixels < kLeastPaper) continue;
      const auto middle = paper.begin() + static_cast<ptrdiff_t>(pixels / 2);
      std::nth_element(paper.begin(), middle, paper.begin() + static_cast<ptrdiff_t>(pixels));
      pixSetPixel(map.get(), tile_x, tile_y, *middle);
    }
  }
  // Those at the right and lower edge that are cut off take it, too.
  if (pixFillMapHoles(map.get(), pixGetWidth(map.get()), pixGetHeight(map.get()), L_FILL_BLACK) !=
      0) {
    return nullptr;
  }
  return map;
}

// Brings the paper to the same grey everywhere, so that one threshold serves for the whole page, as
// light falls off slowly.
PixPointer EvenlyLit(Pix* grey) {
  const PixPointer paper = PaperMap(grey);
  if (paper) RemovePrintedGround(paper.get());
  const PixPointer factors(paper ? pixGetInvBackgroundMap(paper.get(), kPaper, 2, 1) : nullptr);
  // A picture without any paper, or smaller than a few tiles, has no light to even out.
  if (!factors) return Checked(pixClone(grey));
  return Checked(pixApplyInvBackgroundGrayMap(grey, factors.get(), kTileWidth, kTileHeight));
}

// The standard deviation of the paper's greys. A third of a page at least is paper, and even but
// for its grain.
int32_t GrainOf(Pix* grey) {
  constexpr int32_t kApart = 3;  // pixels; closer ones may share their grain
  constexpr int32_t kStep = 3;   // some rows tell enough
  std::array<int64_t, 256> differences = {};
  int64_t pixels = 0;
  for (int32_t y = 0; y < pixGetHeight(grey); y += kStep) {
    const l_uint32* row = pixGetData(grey) + ptrdiff_t{y} * pixGetWpl(grey);
    for (int32_t x = kApart; x < pixGetWidth(grey); x += kApart, ++pixels) {
      const int32_t difference = GET_DATA_BYTE(row, x) - GET_DATA_BYTE(row, x - kApart);
      ++differences[static_cast<size_t>(std::abs(difference))];
    }
  }
  int32_t third = 0;
  for (int64_t smaller = differences[0]; 3 * smaller < pixels;) {
    smaller += differences[static_cast<size_t>(++third)];
  }
  return third * 5 / 3;  // as normally distributed greys differ
}

// Where paper ends and ink begins, for each tile of the page. Half way between ground and print, a
// letter is as thick as it was printed. How far print stands out depends on what is around it: thin
// strokes, small letters and coloured words never reach the black of a headline, and on a dark band
// never the white of the paper.
class InkThresholds {
 public:
  static constexpr int32_t kTile = 16;

  explicit InkThresholds(Pix* even)
      : across_((pixGetWidth(even) + kTile - 1) / kTile),
        down_((pixGetHeight(even) + kTile - 1) / kTile),
        dark_(static_cast<size_t>(across_) * static_cast<size_t>(down_)),
        light_(dark_.size()) {
    const int32_t grain = 4 * GrainOf(even);  // hardly any pixel is so far from its ground
    palest_ = std::clamp(kPaper - grain, kPaper / 4, kPalest);
    const int32_t apart = std::max(grain, kApart);
    for (int32_t y = 0; y < down_; ++y) {
      for (int32_t x = 0; x < across_; ++x) {
        dark_[Index(x, y)] = Sum(even, x, y, [this](int32_t grey) { return grey < palest_; });
      }
    }
    for (int32_t y = 0; y < down_; ++y) {
      for (int32_t x = 0; x < across_; ++x) {
        const Greys ground = Around(dark_, x, y);
        if (!IsGround(ground)) continue;
        const int32_t least = ground.sum / ground.pixels + apart;
        light_[Index(x, y)] = Sum(even, x, y, [=](int32_t grey) { return grey > least; });
      }
    }
  }

  int32_t Of(int32_t tile_x, int32_t tile_y) const {
    const Greys dark = Around(dark_, tile_x, tile_y);
    if (dark.pixels == 0) return palest_;
    const Greys light = IsGround(dark) ? Around(light_, tile_x, tile_y) : Greys();
    const int32_t paper = light.pixels == 0 ? kPaper : light.sum / light.pixels;
    return std::min((dark.sum / dark.pixels + paper) / 2, palest_);
  }

 private:
  static constexpr int32_t kPalest = 170;
  static constexpr int32_t kApart = 32;
  static constexpr int32_t kAcross = 2, kDown = 1;  // tiles on each side; a word is wider than high

  struct Greys {
    int32_t sum = 0, pixels = 0;
    int32_t area = 0;  // pixels, too, with those that don't count
  };

  // Print never covers so much of its ground.
  static bool IsGround(const Greys& dark) { return 5 * dark.pixels > 3 * dark.area; }

  template <class Counts>
  static Greys Sum(Pix* even, int32_t tile_x, int32_t tile_y, Counts counts) {
    Greys greys;
    for (int32_t y = tile_y * kTile; y < std::min((tile_y + 1) * kTile, pixGetHeight(even)); ++y) {
      const l_uint32* row = pixGetData(even) + ptrdiff_t{y} * pixGetWpl(even);
      const int32_t end = std::min((tile_x + 1) * kTile, pixGetWidth(even));
      for (int32_t x = tile_x * kTile; x < end; ++x) {
        const int32_t grey = GET_DATA_BYTE(row, x);
        greys.sum += counts(grey) ? grey : 0;
        greys.pixels += counts(grey);
        ++greys.area;
      }
    }
    return greys;
  }

  Greys Around(const std::vector<Greys>& tiles, int32_t tile_x, int32_t tile_y) const {
    Greys greys;
    for (int32_t y = std::max(tile_y - kDown, 0); y <= std::min(tile_y + kDown, down_ - 1); ++y) {
      for (int32_t x = std::max(tile_x - kAcross, 0); x <= std::min(tile_x + kAcross, across_ - 1);
           ++x) {
        greys.sum += tiles[Index(x, y)].sum;
        greys.pixels += tiles[Index(x, y)].pixels;
        greys.area += tiles[Index(x, y)].area;
      }
    }
    return greys;
  }

  size_t Index(int32_t x, int32_t y) const {
    return static_cast<size_t>(y) * static_cast<size_t>(across_) + static_cast<size_t>(x);
  }

  int32_t across_, down_;
  std::vector<Greys> dark_;   // what may be ink
  std::vector<Greys> light_;  // what stands out from a dark ground
  int32_t palest_;            // what is paler may be grain, which must not become ink
};

PixPointer Ink(Pix* even) {
  const InkThresholds thresholds(even);
  const int32_t width = pixGetWidth(even), height = pixGetHeight(even);
  PixPointer ink = Checked(pixCreate(width, height, 1));
  constexpr int32_t kTile = InkThresholds::kTile;
  for (int32_t top = 0; top < height; top += kTile) {
    for (int32_t left = 0; left < width; left += kTile) {
      const int32_t threshold = thresholds.Of(left / kTile, top / kTile);
      for (int32_t y = top; y < std::min(top + kTile, height); ++y) {
        const l_uint32* from = pixGetData(even) + ptrdiff_t{y} * pixGetWpl(even);
        l_uint32* to = pixGetData(ink.get()) + ptrdiff_t{y} * pixGetWpl(ink.get());
        for (int32_t x = left; x < std::min(left + kTile, width); ++x) {
          if (GET_DATA_BYTE(from, x) < threshold) SET_DATA_BIT(to, x);
        }
      }
    }
  }
  return ink;
}

// ---- Resolution ----

struct Resolution {
  int32_t x, y;
  bool operator==(const Resolution&) const = default;
};

constexpr int32_t kLowestOfScanners = 150;    // below stand screens and guesses
constexpr int32_t kHighestOfScanners = 2400;  // above stand mistakes

int32_t NearestUsual(double resolution) {
  constexpr std::array kUsual = {75, 100, 150, 200, 300, 400, 600, 1200};
  return *std::min_element(kUsual.begin(), kUsual.end(), [=](double a, double b) {
    return std::abs(std::log(a / resolution)) < std::abs(std::log(b / resolution));
  });
}

struct BoxaDeleter {
  void operator()(Boxa* boxes) const { boxaDestroy(&boxes); }
};
using BoxaPointer = std::unique_ptr<Boxa, BoxaDeleter>;

bool FarApart(double a, double b) {
  return std::max(a, b) > 1.5 * std::min(a, b);
}

constexpr int32_t kSmallestLetter = 5;  // pixels

// The shapes that may be letters.
std::vector<LetterBox> LetterBoxes(Boxa* shapes) {
  std::vector<LetterBox> letters;
  for (l_int32 i = 0; i < boxaGetCount(shapes); ++i) {
    l_int32 x = 0, y = 0, width = 0, height = 0;
    boxaGetBoxGeometry(shapes, i, &x, &y, &width, &height);
    if (height >= kSmallestLetter && width < 3 * height && height < 5 * width) {
      letters.push_back({x, y, width, height});
    }
  }
  return letters;
}

// The resolution at which the small print of a page has the size of a book's; 0 when it has too few
// letters to tell. Each counts as much as it is high, so that specks do not outvote letters.
constexpr double kLetterHeight = 0.067;  // inches; what a quarter of ordinary text falls short of
double TextResolution(const std::vector<LetterBox>& letters) {
  constexpr int32_t kLargest = 200;
  constexpr int64_t kFewest = 20;
  std::array<int64_t, kLargest + 1> heights = {};  // the sum of those that have this height
  int64_t count = 0, sum = 0;
  for (const LetterBox& letter : letters) {
    if (letter.height > kLargest) continue;
    heights[static_cast<size_t>(letter.height)] += letter.height;
    sum += letter.height;
    ++count;
  }
  if (count < kFewest) return 0;
  int32_t height = 0;
  for (int64_t smaller = 0; 4 * smaller < sum; ++height) {
    smaller += heights[static_cast<size_t>(height)];
  }
  return (height - 1) / kLetterHeight;
}

// Where letters stand that are far smaller than most, and what belongs to them.
PixPointer SmallPrint(Boxa* shapes, double letter_height, Pix* ink) {
  PixPointer places = Checked(pixCreateTemplate(ink));
  for (l_int32 i = 0; i < boxaGetCount(shapes); ++i) {
    l_int32 x = 0, y = 0, width = 0, height = 0;
    boxaGetBoxGeometry(shapes, i, &x, &y, &width, &height);
    const bool is_letter = height >= kSmallestLetter && 10 * height > letter_height;
    if (!is_letter || height > letter_height || !FarApart(height, letter_height)) continue;
    const l_int32 reach = height / 2;
    pixRasterop(places.get(), x - reach, y - reach, width + 2 * reach, height + 2 * reach, PIX_SET,
                nullptr, 0, 0);
  }
  return places;
}

// Dust that is smaller than any dot of the letters around it, which it would grow up to when
// enlarged.
void RemoveSpecks(Boxa* shapes, double text_resolution, Pix* ink, Pix* even) {
  const double letter_height = text_resolution * kLetterHeight;
  const auto largest = static_cast<l_int32>(letter_height / 10);
  if (largest == 0) return;
  const PixPointer small_print = SmallPrint(shapes, letter_height, ink);
  for (l_int32 i = 0; i < boxaGetCount(shapes); ++i) {
    l_int32 x = 0, y = 0, width = 0, height = 0;
    boxaGetBoxGeometry(shapes, i, &x, &y, &width, &height);
    if (width > largest || height > largest) continue;
    l_uint32 is_dot = 0;
    pixGetPixel(small_print.get(), x, y, &is_dot);
    if (is_dot != 0) continue;
    pixRasterop(ink, x, y, width, height, PIX_CLR, nullptr, 0, 0);
    for (l_int32 row = y; row < y + height; ++row) {
      for (l_int32 column = x; column < x + width; ++column) pixSetPixel(even, column, row, kPaper);
    }
  }
}

// What the file says, unless it says nothing or what the letters deny: programs write a screen's 72
// or 96 into any file, scans too, and leave a scanner's 300 in a picture that they make smaller.
// Letters that are small on paper are no different: they have as few pixels, and are read as well
// when they count as ordinary ones of a lower resolution. Most other pictures are whole sheets,
// whose size tells; the letters show which are not.
//
// Pictures of a screen hold print far smaller than most of theirs, and are small enough to give it
// room as long as they are grey.
//
// The engine overlooks letters that are far too small or too large on paper. So an estimate leaves
// room for the notes at the foot of a poster, and for a picture of one large word.
Resolution PlausibleResolution(Resolution stated, double text, const PrintSizes& print,
                               int32_t sheet, bool is_grey) {
  constexpr double kSmallestPrint = 0.055, kLargestPrint = 0.5;  // inches
  constexpr int32_t kScreen = 100, kRoomOnScreen = 150;
  if (stated.x <= 1) stated.x = stated.y;
  if (stated.y <= 1) stated.y = stated.x;
  const int32_t higher = std::max(stated.x, stated.y);
  const bool is_of_scanner = higher >= kLowestOfScanners && higher <= kHighestOfScanners;
  if (is_of_scanner && (text == 0 || stated.y < text || !FarApart(stated.y, text))) return stated;
  int32_t estimate = sheet;
  if (text > 0 && FarApart(text, estimate)) estimate = NearestUsual(text);
  if (is_grey && sheet <= kScreen) estimate = std::min(estimate, kRoomOnScreen);
  if (estimate * kLargestPrint < print.largest) {
    estimate = NearestUsual(print.largest / kLargestPrint);
  }
  if (print.smallest > 0 && estimate * kSmallestPrint > print.smallest) {
    estimate = NearestUsual(print.smallest / kSmallestPrint);
  }
  if (higher > 1 && !FarApart(higher, text > 0 ? text : estimate)) return stated;
  return {estimate, estimate};
}

// The resolution that tells how large the paper is, which may well have small print. What the file
// says holds, unless a program made the picture smaller: then a whole sheet would be a small card.
int32_t PaperResolution(Resolution stated, Resolution of_print, Pix* picture) {
  constexpr double kWidestSheet = 1.25, kNarrowestSheet = 1.45;  // times as high as wide
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  const double shape = 1.0 * std::max(width, height) / std::min(width, height);
  const bool is_sheet = shape > kWidestSheet && shape < kNarrowestSheet;
  const int32_t sheet = SheetResolution(width, height);
  const int32_t higher = std::max(stated.x, stated.y), print = std::max(of_print.x, of_print.y);
  const bool is_of_scanner = higher >= kLowestOfScanners && higher <= kHighestOfScanners;
  const bool is_made_smaller = is_sheet && higher >= 2 * sheet && !FarApart(print, sheet);
  if (is_of_scanner && !is_made_smaller) return higher;
  return is_sheet ? std::max(print, sheet) : print;
}

// ---- Square pixels ----

// The engine wants square pixels, or twice as many one way as the other, as fax machines have them.
// Everything else becomes square here.
Resolution EvenedResolution(Resolution resolution) {
  const auto [lower, higher] = std::minmax(resolution.x, resolution.y);
  const bool nearly_square = 2 * (higher - lower) < lower;
  const bool fax = (lower < 150 && higher >= 150 && higher < 250) ||
                   (lower >= 150 && lower < 250 && higher >= 350 && higher < 475);
  if (nearly_square || fax) return resolution;
  // More pixels than 600 an inch only cost time, but none are taken from both ways.
  const int32_t even = std::max(lower, std::min(higher, 600));
  return {even, even};
}

// Letters of few pixels tell more in grey than in black and white, but only when they have room. A
// picture that is large already gets what room there is.
Resolution RoomyResolution(Resolution resolution, int32_t width, int32_t height) {
  constexpr double kSmall = 210, kRoomy = 300, kMostPixels = 5e7;
  const int32_t lower = std::min(resolution.x, resolution.y);
  if (lower >= kSmall) return resolution;
  const double scale = std::min({kRoomy / lower, std::sqrt(kMostPixels / width / height),
                                 1.0 * kLongestPageSide / std::max(width, height)});
  if (scale <= 1) return resolution;
  const auto scaled = [=](int32_t value) { return static_cast<int32_t>(value * scale + 1e-6); };
  return {scaled(resolution.x), scaled(resolution.y)};
}

// Where a pixel of an enlarged row or column lies between two of the original.
struct Between {
  int32_t first, second;
  int32_t share;  // of the second, in 256ths
};

std::vector<Between> PlacesOf(int32_t enlarged, int32_t original) {
  std::vector<Between> places(static_cast<size_t>(enlarged));
  for (size_t i = 0; i < places.size(); ++i) {
    const double at = static_cast<double>(i) * original / enlarged;
    const auto first = static_cast<int32_t>(std::floor(at));
    places[i] = {first, std::min(first + 1, original - 1),
                 static_cast<int32_t>(256 * (at - first))};
  }
  return places;
}

// At whole factors every pixel of the original stays as dark as it was, and with it thin strokes.
PixPointer Enlarged(Pix* grey, int32_t width, int32_t height) {
  const std::vector<Between> across = PlacesOf(width, pixGetWidth(grey));
  const std::vector<Between> down = PlacesOf(height, pixGetHeight(grey));
  PixPointer result = Checked(pixCreate(width, height, 8));
  const auto words = static_cast<size_t>(pixGetWpl(grey));
  std::vector<uint16_t> row(4 * words);  // between two rows, in 256ths of a grey
  for (int32_t y = 0; y < height; ++y) {
    const Between& place = down[static_cast<size_t>(y)];
    const l_uint32* first = pixGetData(grey) + static_cast<size_t>(place.first) * words;
    const l_uint32* second = pixGetData(grey) + static_cast<size_t>(place.second) * words;
    for (size_t i = 0; i < words; ++i) {
      for (size_t byte = 0; byte < 4; ++byte) {
        const size_t shift = 24 - 8 * byte;
        row[4 * i + byte] = static_cast<uint16_t>((first[i] >> shift & 255) * (256 - place.share) +
                                                  (second[i] >> shift & 255) * place.share);
      }
    }
    l_uint32* to = pixGetData(result.get()) + ptrdiff_t{y} * pixGetWpl(result.get());
    for (size_t x = 0; x < across.size(); ++x) {
      const auto& [left, right, share] = across[x];
      SET_DATA_BYTE(to, x, (row[left] * (256 - share) + row[right] * share) >> 16);
    }
  }
  return result;
}

// Pixels of ink are repeated where nothing gets smaller; all else is averaged, which leaves greys.
PixPointer Scaled(PixPointer picture, double x_scale, double y_scale) {
  const auto x = static_cast<float>(x_scale), y = static_cast<float>(y_scale);
  if (IsPlainOneBit(picture.get())) {
    if (x >= 1 && y >= 1) return Checked(pixScaleBySampling(picture.get(), x, y));
    picture = Checked(pixConvert1To8(nullptr, picture.get(), kPaper, 0));
  }
  if (x < 1 || y < 1) return Checked(pixScaleGeneral(picture.get(), x, y, 0.0f, 0));
  return Enlarged(picture.get(), static_cast<int32_t>(pixGetWidth(picture.get()) * x_scale),
                  static_cast<int32_t>(pixGetHeight(picture.get()) * y_scale));
}

void RefuseLongSides(Pix* picture) {
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  if (std::max(width, height) <= kLongestPageSide) return;
  throw std::runtime_error("is " + std::to_string(width) + " x " + std::to_string(height) +
                           " pixels; a page has at most " + std::to_string(kLongestPageSide) +
                           " a side");
}

void CopyBits(Pix* ink, PageScan* scan) {
  pixSetPadBits(ink, 0);
  const size_t words_per_row = static_cast<size_t>(pixGetWpl(ink));
  scan->info.width = pixGetWidth(ink);
  scan->info.height = pixGetHeight(ink);
  scan->info.row_bytes = static_cast<int32_t>(4 * words_per_row);
  scan->info.bits_per_pixel = 1;
  scan->bits.resize(4 * words_per_row * static_cast<size_t>(scan->info.height));
  const l_uint32* words = pixGetData(ink);
  for (size_t i = 0; i < scan->bits.size(); i += 4, ++words) {
    const uint32_t first_pixel_first = __builtin_bswap32(*words);
    std::memcpy(&scan->bits[i], &first_pixel_first, 4);
  }
}

}  // namespace

void PixDeleter::operator()(Pix* pix) const {
  pixDestroy(&pix);
}

PixPointer Checked(Pix* pix) {
  if (pix == nullptr) throw std::bad_alloc();
  return PixPointer(pix);
}

int32_t SheetResolution(int32_t width, int32_t height) {
  constexpr double kSheetArea = 8.4 * 11.35;  // square inches, between A4 and Letter
  return NearestUsual(std::sqrt(1.0 * width * height / kSheetArea));
}

PageScan MakePageScan(PixPointer picture) {
  RefuseLongSides(picture.get());
  const Resolution stated = {pixGetXRes(picture.get()), pixGetYRes(picture.get())};
  const bool is_grey = !IsPlainOneBit(picture.get());
  if (is_grey) {
    picture = OnWhitePaper(std::move(picture));
    picture = WithoutDots(Checked(pixConvertTo8(picture.get(), 0)));
    if (IsLightOnDark(picture.get())) picture = Checked(pixInvert(nullptr, picture.get()));
    picture = EvenlyLit(picture.get());
  }
  const auto to_ink = [](Pix* pix) {
    return IsPlainOneBit(pix) ? Checked(pixClone(pix)) : Ink(pix);
  };
  PixPointer ink = to_ink(picture.get());

  PageScan scan;
  const BoxaPointer shapes(pixConnCompBB(ink.get(), 8));
  const std::vector<LetterBox> letters = LetterBoxes(shapes.get());
  const double text = TextResolution(letters);
  if (is_grey) RemoveSpecks(shapes.get(), text, ink.get(), picture.get());
  const int32_t sheet = SheetResolution(pixGetWidth(ink.get()), pixGetHeight(ink.get()));
  const Resolution resolution =
      PlausibleResolution(stated, text, MeasurePrint(letters), sheet, is_grey);
  scan.size_on_paper = 1.0 * std::max(resolution.x, resolution.y) /
                       PaperResolution(stated, resolution, picture.get());
  Resolution even = EvenedResolution(resolution);
  if (is_grey) {
    even = RoomyResolution(even, pixGetWidth(picture.get()), pixGetHeight(picture.get()));
  }
  if (even != resolution) {
    scan.x_scale = 1.0 * even.x / resolution.x;
    scan.y_scale = 1.0 * even.y / resolution.y;
    picture = Scaled(std::move(picture), scan.x_scale, scan.y_scale);
    RefuseLongSides(picture.get());
    ink = to_ink(picture.get());
  }
  TurnLightPrint(ink.get(), text * kLetterHeight * scan.y_scale);
  CopyBits(ink.get(), &scan);
  scan.info.x_resolution = even.x;
  scan.info.y_resolution = even.y;
  return scan;
}

}  // namespace dorvane
