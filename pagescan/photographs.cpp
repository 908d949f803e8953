#include "pagescan/photographs.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

#include "engine/runtime/median.h"
#include "pictures/bricks.h"

namespace dorvane {
namespace {

// The lightest grey of each place. What is left at the right and lower edge goes.
PixPointer LightestOf(Pix* page, int32_t place) {
  const int32_t width = pixGetWidth(page) / place, height = pixGetHeight(page) / place;
  PixPointer lightest = Checked(pixCreate(width, height, 8));
  const PixRows from(page), to(lightest.get());
  std::vector<uint32_t> words(static_cast<size_t>(pixGetWpl(page)));
  auto* const columns = reinterpret_cast<uint8_t*>(words.data());
  const size_t last = 4 * words.size() - 1;
  for (int32_t y = 0; y < height; ++y) {
    std::copy_n(from[y * place], words.size(), words.begin());
    for (int32_t below = 1; below < place; ++below) {
      const uint8_t* const row = from.Plain(y * place + below);
      for (size_t i = 0; i <= last; ++i) columns[i] = std::max(columns[i], row[i]);
    }
    for (uint32_t& word : words) word = __builtin_bswap32(word);  // from left to right
    for (int32_t behind = 1; behind < place; ++behind) {
      for (size_t i = 0; i < last; ++i) columns[i] = std::max(columns[i], columns[i + 1]);
    }
    for (int32_t x = 0; x < width; ++x) SET_DATA_BYTE(to[y], x, columns[x * place]);
  }
  return lightest;
}

double CoveredShare(Pix* shape) {
  const PixPointer holes = Checked(pixHolesByFilling(shape, 8));
  return static_cast<double>(CountPixels(shape) + CountPixels(holes.get())) /
         (pixGetWidth(shape) * pixGetHeight(shape));
}

// Panels have one, and so have large letters but for their edges and what they surround. `shape` is
// what is dark of `grey`.
bool HasManyGreys(Pix* grey, Pix* shape, int fewest) {
  constexpr l_int32 kStep = 16;
  constexpr double kShare = 0.03;  // of the pixels that a grey takes
  constexpr int kFewestInside = 3;
  using Counts = std::array<int32_t, 256 / kStep>;
  const PixPointer inner = Eroded(shape, 3, 3);
  Counts all = {}, inside = {};
  for (l_int32 y = 0; y < pixGetHeight(grey); ++y) {
    const uint32_t *const row = PixRow(grey, y), *const inner_row = PixRow(inner.get(), y);
    for (l_int32 x = 0; x < pixGetWidth(grey); ++x) {
      const l_int32 step = GET_DATA_BYTE(row, x) / kStep;
      ++all[step];
      inside[step] += GET_DATA_BIT(inner_row, x);
    }
  }
  const auto greys_in = [](const Counts& counts) {
    const double least = kShare * std::accumulate(counts.begin(), counts.end(), 0);
    return std::ranges::count_if(counts, [least](int32_t count) { return count > least; });
  };
  return greys_in(inside) >= kFewestInside && greys_in(all) >= fewest;
}

// The usual greys of a picture's columns, which lie so many pixels further right at its foot than
// at its head, and how many percent of their pixels are much the same.
struct Columns {
  std::vector<int32_t> greys;
  int64_t alike = 0;
};
Columns ColumnsOf(const PixRows& rows, int32_t width, int32_t height, int32_t slant) {
  constexpr int32_t kGrain = 12;  // greys
  Columns columns;
  int64_t alike = 0, pixels = 0;
  std::vector<int32_t> column;
  for (int32_t first = -std::abs(slant); first < width + std::abs(slant); ++first) {
    column.clear();
    for (int32_t y = 0; y < height; ++y) {
      const int32_t x = first + slant * y / height;
      if (x >= 0 && x < width) column.push_back(GET_DATA_BYTE(rows[y], x));
    }
    if (2 * std::ssize(column) < height) continue;  // it leaves the picture
    const int32_t usual = columns.greys.emplace_back(Median(column));
    pixels += std::ssize(column);
    alike += std::ranges::count_if(
        column, [usual](int32_t grey) { return std::abs(grey - usual) <= kGrain; });
  }
  columns.alike = 100 * alike / std::max<int64_t>(pixels, 1);
  return columns;
}

// The shadow at the spine of a book runs along the whole page, and gets darker from one side, or
// from both, as evenly at its head as at its foot. The book may lie a little askew. `page` and
// `part` have a pixel a place.
bool IsShadowOfSpine(Pix* page, Pix* part) {
  constexpr int32_t kWhole = 90, kAlike = 75;  // percent
  constexpr int32_t kSteepest = 12;            // rows for a column
  constexpr int32_t kBrighter = 3;             // greys; less is grain
  const bool is_upright = pixGetWidth(part) < pixGetHeight(part);
  const int32_t length = is_upright ? pixGetHeight(page) : pixGetWidth(page);
  const PixPointer upright = Checked(pixRotateOrth(part, is_upright ? 0 : 1));
  const int32_t width = pixGetWidth(upright.get()), height = pixGetHeight(upright.get());
  if (100 * height < kWhole * length) return false;
  const PixRows rows(upright.get());
  Columns best;
  const int32_t most = std::min(height / kSteepest, width);
  for (int32_t slant = -most; slant <= most; ++slant) {
    Columns columns = ColumnsOf(rows, width, height, slant);
    if (columns.alike > best.alike) best = std::move(columns);
  }
  if (best.alike < kAlike) return false;
  const std::vector<int32_t>& greys = best.greys;
  const auto darkest = std::ranges::min_element(greys);
  const auto gets_lighter = [](int32_t a, int32_t b) { return b > a + kBrighter; };
  const auto gets_darker = [=](int32_t a, int32_t b) { return gets_lighter(b, a); };
  return std::adjacent_find(greys.begin(), darkest, gets_lighter) == darkest &&
         std::adjacent_find(darkest, greys.end(), gets_darker) == greys.end();
}

}  // namespace

PaperGrey PaperOf(Pix* grey) {
  constexpr int32_t kStep = 8, kDarkest = 128, kWhite = 255, kGrain = 3;
  std::array<int32_t, kWhite + 1 + kGrain> counts = {};
  int32_t pixels = 0;
  for (int32_t y = 0; y < pixGetHeight(grey); y += kStep) {
    const uint32_t* const row = PixRow(grey, y);
    for (int32_t x = 0; x < pixGetWidth(grey); x += kStep, ++pixels) {
      ++counts[GET_DATA_BYTE(row, x)];
    }
  }
  const auto most = std::max_element(counts.begin() + kDarkest, counts.end());
  if (*most == 0) return {kWhite, 0};
  return {static_cast<int32_t>(most - counts.begin()),
          1.0 * std::accumulate(most - kGrain, most + kGrain + 1, 0) / pixels};
}

std::vector<ShapeBox> FindPhotographs(Pix* page, const PhotographSearch& search) {
  constexpr int32_t kLine = 3;  // places
  const int32_t place = search.place, scale = search.times_smaller * place;
  if (std::min(pixGetWidth(page), pixGetHeight(page)) < kSmallestPhotograph * place) {
    return {};
  }
  const PixPointer lightest = LightestOf(page, place);
  PixPointer covered = DarkerThan(lightest.get(), search.paper);
  covered = Opened(covered.get(), kLine, kLine);
  covered = Checked(pixCloseSafeBrick(nullptr, covered.get(), search.gap, search.gap));
  std::vector<ShapeBox> found;
  for (const auto& [shape, left, top] :
       ConnectedShapes(covered.get(), 8, kSmallestPhotograph, kSmallestPhotograph)) {
    const int32_t width = pixGetWidth(shape.get()), height = pixGetHeight(shape.get());
    const PixPointer part = Clipped(lightest.get(), left, top, width, height);
    if (CoveredShare(shape.get()) < search.least_covered ||
        !HasManyGreys(part.get(), shape.get(), search.fewest_greys) ||
        IsShadowOfSpine(lightest.get(), part.get())) {
      continue;
    }
    found.push_back({scale * left, scale * top, scale * width, scale * height});
  }
  return found;
}

}  // namespace dorvane
