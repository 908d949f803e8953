#include "pagescan/light_letters.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "pagescan/print_size.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kLight = 218;  // a grey, where paper has kPaper

// Nothing stands out from paper that is nearly white.
bool HasColouredPaper(Pix* map) {
  constexpr l_int32 kNearlyWhite = 255 * kPaper / kLight;
  constexpr int64_t kLeast = 20;  // a part of the page
  const PixPointer coloured = DarkerThan(map, kNearlyWhite);
  return kLeast * CountPixels(coloured.get()) >= int64_t{pixGetWidth(map)} * pixGetHeight(map);
}

// Heavy letters fill whole tiles of the map, and pass for paper there.
PaperLight BehindLetters(const PaperLight& light) {
  constexpr l_int32 kAcross = 9, kDown = 7;  // tiles
  return {.map = Checked(pixOpenGray(light.map.get(), kAcross, kDown)),
          .is_uneven = light.is_uneven};
}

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

  Row Grown(int32_t across, int32_t down, Pix* page) const {
    return {letters, std::max(left - across, 0), std::max(top - down, 0),
            std::min(right + across, pixGetWidth(page)),
            std::min(bottom + down, pixGetHeight(page))};
  }
};

std::vector<Row> RowsOfLetters(std::vector<ShapeBox> letters) {
  constexpr int32_t kFewest = 3;
  std::ranges::sort(letters, {}, &ShapeBox::left);
  std::vector<size_t> row_of(letters.size());
  std::vector<Row> rows;
  for (size_t i = 0; i < letters.size(); ++i) {
    const auto before = LetterBefore(letters, i);
    row_of[i] = before ? row_of[*before] : rows.size();
    if (row_of[i] == rows.size()) rows.emplace_back();
    rows[row_of[i]].Add(letters[i]);
  }
  std::erase_if(rows, [](const Row& row) { return row.letters < kFewest; });
  return rows;
}

template <class Act>
void ForEachPixel(const Row& row, Pix* even, Act act) {
  for (int32_t y = row.top; y < row.bottom; ++y) {
    l_uint32* pixels = PixRow(even, y);
    for (int32_t x = row.left; x < row.right; ++x) act(pixels, x, GET_DATA_BYTE(pixels, x));
  }
}

// Paper that shows between dark letters, or between printed dots, is lighter than the mean around
// it, too, and so is grain where the light wasn't told well. Light letters have even paper around
// them.
bool IsOnEvenPaper(const Row& row, Pix* even) {
  constexpr int32_t kEven = 12;  // greys
  std::array<int64_t, 256> counts = {};
  int64_t pixels = 0;
  ForEachPixel(row, even, [&](l_uint32*, int32_t, int32_t grey) {
    ++counts[static_cast<size_t>(grey)];
    ++pixels;
  });
  int32_t usual = 0;
  for (int64_t up_to = counts[0]; 2 * up_to < pixels;)
    up_to += counts[static_cast<size_t>(++usual)];
  int64_t paper = 0, lighter = 0, darker = 0;
  for (int32_t grey = 0; grey < std::ssize(counts); ++grey) {
    const int64_t count = counts[static_cast<size_t>(grey)];
    if (std::abs(grey - usual) <= kEven) paper += count;
    (grey > usual ? lighter : darker) += count * std::abs(grey - usual);
  }
  return 2 * paper > pixels && 4 * darker < lighter;
}

// What is as light as the letters becomes black.
void Darken(const Row& row, Pix* even) {
  int32_t lightest = kLight;
  ForEachPixel(row, even,
               [&](l_uint32*, int32_t, int32_t grey) { lightest = std::max(lightest, grey); });
  ForEachPixel(row, even, [&](l_uint32* pixels, int32_t x, int32_t grey) {
    if (grey <= kPaper) return;
    SET_DATA_BYTE(pixels, x, kPaper * (lightest - grey) / (lightest - kPaper));
  });
}

}  // namespace

void DarkenLightLetters(Pix* grey, const PaperLight& light, Pix* even) {
  constexpr int32_t kAcross = 30, kDown = 45;  // pixels; so far letters change the light
  if (!light.map || !HasColouredPaper(light.map.get())) return;
  const PixPointer behind = EvenlyLit(grey, BehindLetters(light));
  const PixPointer others = DarkerThan(behind.get(), kLight);
  const PixPointer letters = Checked(pixInvert(nullptr, others.get()));
  std::vector<Row> rows = RowsOfLetters(LetterBoxes(ShapeBoxes(letters.get())));
  for (Row& row : rows) {
    const int32_t marks = (row.bottom - row.top) / 3;  // they stand a little beside the letters
    row = row.Grown(marks, marks, even);
  }
  std::erase_if(rows, [&](const Row& row) { return !IsOnEvenPaper(row, behind.get()); });
  for (const Row& row : rows) Darken(row, behind.get());
  for (const Row& row : rows) {
    const auto& [count, left, top, right, bottom] = row.Grown(kAcross, kDown, even);
    pixRasterop(even, left, top, right - left, bottom - top, PIX_SRC, behind.get(), left, top);
  }
}

}  // namespace dorvane
