#include "pagescan/specks.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <iterator>

#include "pagescan/even_light.h"
#include "pagescan/ink.h"

namespace dorvane {
namespace {

// Where letters stand that are far smaller than most, and what belongs to them.
PixPointer SmallPrint(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink) {
  PixPointer places = Checked(pixCreateTemplate(ink));
  for (const auto& [left, top, width, height] : shapes) {
    const bool is_letter = height >= kSmallestLetter && 10 * height > text_height;
    if (!is_letter || 3 * height >= 2 * text_height) continue;
    const int32_t reach = height / 2;
    pixRasterop(places.get(), left - reach, top - reach, width + 2 * reach, height + 2 * reach,
                PIX_SET, nullptr, 0, 0);
  }
  return places;
}

// Where the dots of i and j are: close above a stem.
void AddPlacesOfDots(const std::vector<ShapeBox>& shapes, Pix* places) {
  for (const auto& [left, top, width, height] : shapes) {
    if (height < kSmallestLetter || 5 * width > 3 * height) continue;
    const int32_t reach = height / 2;
    pixRasterop(places, left, top - reach, width, reach, PIX_SET, nullptr, 0, 0);
  }
}

// Where full stops and decimal points are: close behind a letter, at its foot, or so many rows
// above that.
void AddPlacesOfStops(const std::vector<ShapeBox>& shapes, int32_t text_height, int32_t largest,
                      Pix* places, int32_t above = 0) {
  for (const auto& [left, top, width, height] : shapes) {
    if (3 * height < 2 * text_height || height > 2 * text_height) continue;
    pixRasterop(places, left + width, top + height - 2 - largest - above, text_height / 2,
                3 + largest, PIX_SET, nullptr, 0, 0);
  }
}

bool IsIn(const ShapeBox& shape, Pix* places) {
  l_uint32 is_in = 0;
  pixGetPixel(places, shape.left, shape.top, &is_in);
  return is_in != 0;
}

// Where the upper dots of colons are: above another dot. Italics lean to the right.
void AddPlacesOfColons(const std::vector<ShapeBox>& shapes, int32_t text_height, int32_t largest,
                       Pix* places) {
  constexpr int32_t kLean = 4;  // rows to a column
  const int32_t reach = 2 * text_height / 3;
  std::vector<ShapeBox> dots;
  std::ranges::copy_if(shapes, std::back_inserter(dots), [&](const ShapeBox& shape) {
    return std::max(shape.width, shape.height) <= 2 * largest && IsIn(shape, places);
  });
  for (const auto& [left, top, width, height] : dots) {
    pixRasterop(places, left - 1, top - reach, width + 1 + reach / kLean, reach, PIX_SET, nullptr,
                0, 0);
  }
}

// --- Dust all over a page ---

// Pixels.
constexpr size_t kLargestDust = 9;
constexpr size_t kSmallestDust = 4;  // there is none without specks of this size or smaller

int32_t LongestSide(const ShapeBox& shape) {
  return std::max(shape.width, shape.height);
}

// Shapes of one size.
struct SizeCount {
  static constexpr size_t kCellsAcross = 8;

  size_t count = 0;
  std::array<bool, kCellsAcross * kCellsAcross> is_in_cell{};  // which parts of the page have some
};

// The size up to which shapes are dust; 0 on a clean page. There are too many of each size for the
// dots of letters. Specks of one size lie all over the page, or on half of it if they're single
// pixels, and more than all else: others may be dots of small print or of a picture. There are
// about as many or fewer of the next size, while the smallest letters are far more than their dots.
size_t DustSize(const std::vector<ShapeBox>& shapes, int32_t width, int32_t height) {
  constexpr size_t kCells = SizeCount::kCellsAcross, kFewest = 100;
  constexpr ptrdiff_t kMostClean = 4, kHalf = kCells * kCells / 2;
  std::array<SizeCount, kLargestDust + 1> sizes;
  size_t letters = 0;
  for (const ShapeBox& shape : shapes) {
    const auto size = static_cast<size_t>(LongestSide(shape));
    if (size > kLargestDust) {
      ++letters;
      continue;
    }
    ++sizes[size].count;
    const size_t column = static_cast<size_t>(shape.left) * kCells / static_cast<size_t>(width);
    const size_t row = static_cast<size_t>(shape.top) * kCells / static_cast<size_t>(height);
    sizes[size].is_in_cell[row * kCells + column] = true;
  }
  const auto are_many = [&](size_t size) {
    return sizes[size].count > std::max(kFewest, letters / 4);
  };
  const auto are_spread = [&](size_t size) {
    const bool may_be_dots = size > 1 || 2 * sizes[size].count <= shapes.size();
    return std::ranges::count(sizes[size].is_in_cell, false) <= (may_be_dots ? kMostClean : kHalf);
  };
  if (letters < kFewest) return 0;  // no text to save
  size_t largest = kSmallestDust;
  while (largest > 0 && !(are_many(largest) && are_spread(largest))) --largest;
  if (largest == 0) return 0;
  while (largest < kLargestDust && are_many(largest + 1) &&
         sizes[largest + 1].count <= 2 * sizes[largest].count) {
    ++largest;
  }
  return largest;
}

bool StandsAlone(const ShapeBox& speck, Pix* ink) {
  constexpr int32_t kClose = 3;  // pixels
  const auto pixels_within = [&](int32_t reach) {
    return CountPixels(Clipped(ink, speck.left - reach, speck.top - reach, speck.width + 2 * reach,
                               speck.height + 2 * reach)
                           .get());
  };
  return pixels_within(kClose) == pixels_within(0);
}

// Where dots of letters, full stops and colons stand, which may be as small as the largest dust.
// There is no such place if specks are hardly more frequent there than all over the page.
PixPointer PlacesOfMarks(const std::vector<ShapeBox>& shapes, int32_t largest, Pix* ink) {
  constexpr double kMoreFrequent = 1.3;  // times
  const int32_t text_height = MeasurePrint(shapes, ink).text;
  PixPointer places = Checked(pixCreateTemplate(ink));
  AddPlacesOfDots(shapes, places.get());
  AddPlacesOfStops(shapes, text_height, largest, places.get());
  AddPlacesOfColons(shapes, text_height, largest, places.get());
  int32_t specks = 0, in_places = 0;
  for (const ShapeBox& shape : shapes) {
    if (LongestSide(shape) > largest) continue;
    ++specks;
    in_places += IsIn(shape, places.get());
  }
  const double share_of_page =
      1.0 * CountPixels(places.get()) / pixGetWidth(ink) / pixGetHeight(ink);
  if (in_places <= kMoreFrequent * share_of_page * specks) {
    pixClearAll(places.get());
  }
  return places;
}

// --- Pale full stops ---

// Nothing stands above a full stop up to the head of its line. Above a piece of a letter, others
// do.
bool HasInkAbove(const ShapeBox& stop, int32_t text_height, Pix* ink) {
  for (int32_t y = std::max(stop.top - text_height, 0); y < stop.top; ++y) {
    for (int32_t x = stop.left; x < stop.Right(); ++x) {
      if (GET_DATA_BIT(PixRow(ink, y), x)) return true;
    }
  }
  return false;
}

// Until its darkest pixel is nearly black, if that's at least so far from paper now. Enlarged, a
// black one would touch the letter before it.
void Darken(const ShapeBox& stop, int32_t farthest, Pix* even) {
  constexpr int32_t kDark = 3 * kPaper / 4;  // from paper
  const auto for_each = [&](auto change) {
    for (int32_t y = stop.top; y < stop.Bottom(); ++y) {
      l_uint32* const row = PixRow(even, y);
      for (int32_t x = stop.left; x < stop.Right(); ++x) change(row, x);
    }
  };
  for_each([&](l_uint32* row, int32_t x) {
    farthest = std::max(farthest, kPaper - static_cast<int32_t>(GET_DATA_BYTE(row, x)));
  });
  for_each([&](l_uint32* row, int32_t x) {
    const int32_t from_paper = kPaper - static_cast<int32_t>(GET_DATA_BYTE(row, x));
    if (from_paper > 0) SET_DATA_BYTE(row, x, kPaper - kDark * from_paper / farthest);
  });
}

// --- Points of amounts ---

// Between two figures of an amount: where its point is, or the paper that's left of it.
struct PlaceOfPoint {
  int32_t left, right;  // its columns, the first and the last one
  int32_t top, foot;    // rows of the figures
};

// Two figures end an amount. Those on both sides of its point stand further apart than they do.
std::vector<PlaceOfPoint> PlacesOfPoints(const std::vector<ShapeBox>& shapes, int32_t text_height) {
  std::vector<ShapeBox> figures;
  std::ranges::copy_if(shapes, std::back_inserter(figures), [=](const ShapeBox& shape) {
    return 3 * shape.height >= 2 * text_height && shape.height <= 2 * text_height;
  });
  std::vector<PlaceOfPoint> places;
  if (figures.size() > kMostLetters) return places;
  const auto are_alike = [](const ShapeBox& a, const ShapeBox& b) {
    const int32_t play = a.height / 8 + 1;
    return std::abs(a.height - b.height) <= play && std::abs(a.Bottom() - b.Bottom()) <= play;
  };
  for (const std::vector<ShapeBox>& row : RowsOfLetters(std::move(figures))) {
    const auto white_behind = [&row](size_t i) {
      return i + 1 < row.size() ? row[i + 1].left - row[i].Right() : INT32_MAX;
    };
    for (size_t i = 0; i + 2 < row.size(); ++i) {
      const ShapeBox &before = row[i], &behind = row[i + 1], &last = row[i + 2];
      const int32_t white = white_behind(i), height = before.height;
      if (5 * white < 2 * height || 4 * white > 5 * height || white_behind(i + 1) >= white ||
          white_behind(i + 2) < white || !are_alike(before, behind) || !are_alike(before, last)) {
        continue;
      }
      places.push_back({before.Right(), behind.left - 1, std::max(before.top, behind.top),
                        std::max(before.Bottom(), behind.Bottom()) - 1});
    }
  }
  return places;
}

// Darkens what is hardly there, but no trace of noise: a lens spreads a point over some pixels, and
// nothing else in its place is nearly as dark. The edges of the figures may reach into that.
void DarkenPalePoint(const PlaceOfPoint& place, Pix* even) {
  constexpr int32_t kLeast = 9, kPale = 2 * (kPaper - kPalestOfPrint);  // from paper
  constexpr int32_t kFewest = 4, kMost = 10;  // pixels, if all were as dark as the darkest
  const int32_t size = std::max((place.foot - place.top + 1) / 5, 2);
  const int32_t first = place.foot - size, last = std::min(place.foot + 1, pixGetHeight(even) - 1);
  const auto from_paper = [even](int32_t x, int32_t y) {
    return std::max(kPaper - static_cast<int32_t>(GET_DATA_BYTE(PixRow(even, y), x)), 0);
  };
  const auto darkest = [&](int32_t x, int32_t from, int32_t to) {
    int32_t most = 0;
    for (int32_t y = from; y <= to; ++y) most = std::max(most, from_paper(x, y));
    return most;
  };
  std::vector<int32_t> feet;
  for (int32_t x = place.left; x <= place.right; ++x) feet.push_back(darkest(x, first, last));
  auto begin = feet.begin(), end = std::prev(feet.end());
  while (begin != end && begin[1] < begin[0]) ++begin;
  while (begin != end && end[-1] < end[0]) --end;
  const auto point = std::max_element(begin, end);
  const int32_t middle = place.left + static_cast<int32_t>(point - feet.begin());
  const int32_t others = std::max({*begin, *end, darkest(middle, place.top, first - size)});
  if (*point < kLeast || *point >= kPale || 4 * others > *point) return;
  const int32_t half = std::max(size / 2, 1);
  int32_t ink = 0;
  for (int32_t y = first; y <= last; ++y) {
    for (int32_t x = middle - half; x <= middle + half; ++x) ink += from_paper(x, y);
  }
  if (ink < kFewest * *point || ink > kMost * *point) return;
  Darken({middle - half, first, 2 * half + 1, last - first + 1}, *point, even);
}

}  // namespace

void DarkenStops(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even) {
  const int32_t largest = std::max(text_height / 5, 2);
  // Commas of few pixels have tails so pale that enlarging would make full stops of them.
  const auto is_comma = [=](const ShapeBox& shape) {
    return 5 * largest > text_height && shape.height == 2 * largest;
  };
  std::vector<ShapeBox> pale = ShapeBoxes(DarkerThan(even, kPalestOfPrint).get());
  std::erase_if(pale, [&](const ShapeBox& shape) {
    return shape.width > largest || (shape.height > largest && !is_comma(shape));
  });
  const auto behind_letters = [&](int32_t above) {
    const PixPointer places = Checked(pixCreateTemplate(ink));
    AddPlacesOfStops(shapes, text_height, largest, places.get(), above);
    std::vector<ShapeBox> found;
    std::ranges::copy_if(pale, std::back_inserter(found), [&](const ShapeBox& shape) {
      return IsIn(shape, places.get()) && !HasInkAbove(shape, text_height, ink);
    });
    return found;
  };
  std::vector<ShapeBox> stops = behind_letters(0);
  // Grain, and what JPEG leaves around letters, is as small and pale, but as often halfway up.
  constexpr size_t kFewest = 3;  // full stops to a speck there
  if (stops.size() < kFewest * behind_letters(text_height / 2 + 1).size()) stops.clear();
  for (const ShapeBox& stop : stops) {
    constexpr int32_t kMost = 6;  // times as far from paper as it is
    if (!is_comma(stop)) {
      Darken(stop, kPaper / kMost, even);
      continue;
    }
    // Darker at the top, it would be a semicolon.
    for (int32_t y = stop.top + 1; y < stop.Bottom(); ++y) {
      Darken({stop.left, y, stop.width, 1}, 0, even);
    }
  }
  for (const PlaceOfPoint& place : PlacesOfPoints(shapes, text_height)) {
    DarkenPalePoint(place, even);
  }
}

bool RemoveDust(std::vector<ShapeBox>& shapes, Pix* ink) {
  const int32_t width = pixGetWidth(ink), height = pixGetHeight(ink);
  const size_t largest = DustSize(shapes, width, height);
  if (largest == 0) return false;
  // Leaders have as many dots, and the pieces of small worn letters are as many, but each of these
  // has others close by.
  std::vector<ShapeBox> lone = WithoutLeaders(shapes, ink);
  std::erase_if(lone, [ink](const ShapeBox& shape) {
    return static_cast<size_t>(LongestSide(shape)) <= kLargestDust && !StandsAlone(shape, ink);
  });
  if (DustSize(lone, width, height) == 0) return false;
  const PixPointer marks = PlacesOfMarks(shapes, static_cast<int32_t>(largest), ink);
  std::erase_if(shapes, [&](const ShapeBox& shape) {
    const bool is_speck = static_cast<size_t>(LongestSide(shape)) <= largest;
    if (!is_speck || IsIn(shape, marks.get())) return false;
    MakePaper(shape, ink, nullptr);
    return true;
  });
  return true;
}

void RemoveSpecks(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even) {
  const int32_t largest = text_height / 10;
  if (largest == 0) return;
  const PixPointer places = SmallPrint(shapes, text_height, ink);
  AddPlacesOfDots(shapes, places.get());
  if (largest > 1) {
    AddPlacesOfStops(shapes, text_height, largest, places.get());
    AddPlacesOfColons(shapes, text_height, largest, places.get());
  }
  for (const ShapeBox& shape : shapes) {
    if (LongestSide(shape) <= largest && !IsIn(shape, places.get())) MakePaper(shape, ink, even);
  }
}

}  // namespace dorvane
