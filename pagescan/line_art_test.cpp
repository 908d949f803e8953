/*
 * Draws pages of L-shaped letters, branches and boxes and checks which lines disappear. ExpectLeft
 * runs a removal on a page and its grey copy, then compares both with a second page that holds
 * only what should stay. The test of sideways pages compares counts of ink after MakePageScan
 * instead.
 */
#include "pagescan/line_art.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <bit>
#include <utility>
#include <vector>

#include "pagescan/even_light.h"
#include "pagescan/page_scan.h"

namespace dorvane {
namespace {

constexpr int32_t kTextHeight = 20, kThin = 2;

struct Page {
  Page() : ink(pixCreate(600, 400, 1)) {}

  void Fill(int32_t left, int32_t top, int32_t width, int32_t height) const {
    pixRasterop(ink.get(), left, top, width, height, PIX_SET, nullptr, 0, 0);
  }
  // Letters L, one beside the other.
  void Word(int32_t left, int32_t top, int32_t letters) const {
    for (int32_t i = 0; i < letters; ++i) {
      Fill(left + 18 * i, top, 3, kTextHeight);
      Fill(left + 18 * i, top + kTextHeight - 3, 12, 3);
    }
  }
  // With text 20 high, a height of 22 ends the upright at its arm, and 42 lets it go on below. The
  // arm's 55 pixels lie within the 40 to 100 that a branch may be wide.
  void Branch(int32_t left, int32_t top, int32_t height) const {
    Fill(left, top, kThin, height);
    Fill(left, top + 20, 55, kThin);
  }

  PixPointer ink;
};

// Compares what is left of `page`, in black and white and in grey, with `expected`.
template <class Remove>
void ExpectLeft(const Page& page, const Page& expected, Remove remove) {
  // Made before the removal, so the grey copy has the branches too, and they must be cleared there
  // separately.
  const PixPointer even(pixConvert1To8(nullptr, page.ink.get(), kPaper, 0));
  remove(ShapeBoxes(page.ink.get()), page.ink.get(), even.get());
  l_int32 is_same = 0, is_same_in_grey = 0;
  pixEqual(page.ink.get(), expected.ink.get(), &is_same);
  pixEqual(DarkerThan(even.get(), kPaper / 2).get(), expected.ink.get(), &is_same_in_grey);
  EXPECT_TRUE(is_same != 0) << CountPixels(page.ink.get()) << " for "
                            << CountPixels(expected.ink.get());
  EXPECT_TRUE(is_same_in_grey != 0);
}

// Ones that lie on their side have the form of branches.
TEST(LineArt, BranchesOfAPageOnItsSideAreLetters) {
  for (const bool has_rows : {true, false}) {
    const auto count_ink = [has_rows](bool has_branches) {
      Page page;
      for (int32_t line = 0; line < 6; ++line) {
        for (int32_t letter = 0; letter < 14; ++letter) {
          const int32_t along = 10 + 26 * letter, across = 10 + 60 * line;
          page.Word(200 + (has_rows ? along : across), has_rows ? across : along, 1);
        }
      }
      for (int32_t i = 0; has_branches && i < 4; ++i) page.Branch(40, 40 + 50 * i, 42);
      pixSetResolution(page.ink.get(), 300, 300);
      int64_t ink = 0;
      for (const uint8_t byte : MakePageScan(std::move(page.ink)).bits) ink += std::popcount(byte);
      return ink;
    };
    // With rows, the branches must vanish and both counts agree; with columns, they must stay and
    // add ink.
    EXPECT_EQ(count_ink(true) == count_ink(false), has_rows);
  }
}

TEST(LineArt, TreesOfFoldersLeaveTheirNames) {
  const auto remove = [](const auto& shapes, Pix* ink, Pix* even) {
    RemoveTreeLines(shapes, kTextHeight, ink, even);
  };
  Page listing, names;
  for (const int32_t row : {0, 1, 2, 3}) {
    for (const Page* page : {&listing, &names}) page->Word(200, 50 + 50 * row, 5);
  }
  listing.Branch(40, 40, 42);
  // Too narrow for a branch, it goes only because it continues one that ends 8 pixels above it in
  // the same column.
  listing.Fill(40, 90, kThin, 42);  // of a deeper one, whose own branch is beside it
  listing.Branch(120, 90, 22);
  listing.Branch(40, 140, 42);
  listing.Branch(40, 190, 22);
  ExpectLeft(listing, names, remove);

  Page frame, same;  // with a gap in its lower side, and a bar between words
  for (const Page* page : {&frame, &same}) {
    // One branch is fewer than the three that a tree needs, so the bar stays too, though it's tall
    // enough for an upright.
    page->Branch(40, 40, 22);
    page->Word(200, 50, 5);
    page->Fill(320, 45, kThin, 35);
  }
  ExpectLeft(frame, same, remove);

  Page form, boxes;  // one letter in each
  for (const Page* page : {&form, &boxes}) {
    // Only its right side keeps an empty box from passing for a branch: it has ink there in all 50
    // rows, and half is the most allowed. Three boxes are empty, enough for a tree.
    for (const int32_t left : {40, 100, 160, 220}) {
      for (const int32_t side : {0, 48}) {
        page->Fill(left, 40 + side, 50, kThin);
        page->Fill(left + side, 40, kThin, 50);
      }
    }
    page->Word(120, 55, 1);
  }
  ExpectLeft(form, boxes, remove);
}

}  // namespace
}  // namespace dorvane
