/*
 * Finds the heights of print from the boxes of the black shapes on a page. MeasurePrint() first
 * drops shapes that crowd together as in pictures, then dots and dashes in long rows across and
 * down, and measures what has the proportions of a letter. The text height comes from all letters
 * at once, the smallest and largest print from the means of rows. LettersBefore() links the
 * letters of a row; it needs them sorted by their left edges and returns indices into that list,
 * so the order must not change afterwards.
 */
#include "pagescan/print_size.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <ranges>
#include <utility>

#include "ipcore/ip_row_scan.h"
#include "pagescan/page_resolution.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Dots and dashes aren't narrow as the letter l.
bool MayBeDot(const ShapeBox& shape) {
  // Width has a lower limit but no upper one, so long dashes pass. A shape 9 high needs a width of
  // 5, as 3 * 6 >= 18; an l of 4 by 24 fails, as 15 < 48.
  constexpr int32_t kHighest = 50;
  return shape.height <= kHighest && 3 * (shape.width + 1) >= 2 * shape.height;
}

// Counts whole words of 32 pixels, the leftmost pixel in the highest bit, and masks what lies
// outside the box in the first and last word. For pixels 5 to 11 the first mask clears the upper 5
// bits and the second keeps the upper 12, which leaves 7. Both apply when the box lies within one
// word.
int32_t CountInk(const ShapeBox& shape, const PixRows& rows) {
  constexpr int32_t kBits = 32;
  const int32_t end = shape.Right(), last_word = (end - 1) / kBits;
  int32_t pixels = 0;
  for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
    for (int32_t word = shape.left / kBits; word <= last_word; ++word) {
      uint32_t ink = rows[y][word];
      if (word * kBits < shape.left) ink &= ~uint32_t{0} >> shape.left % kBits;
      if (word == last_word) ink &= ~uint32_t{0} << (kBits - 1 - (end - 1) % kBits);
      pixels += std::popcount(ink);
    }
  }
  return pixels;
}

// But for the corners of small round dots. Those of few rows fill half of their box, as small
// letters do, but have no white inside.
bool IsSolid(const ShapeBox& shape, const PixRows& rows) {
  // Two thirds of ink is enough, less than half is too little, and between them the runs decide. A
  // diamond of 7 by 7 has 25 of 49 pixels: 75 < 98, but 50 >= 49, and its 7 rows have one run
  // each, so it is solid.
  const int32_t pixels = CountInk(shape, rows), area = shape.width * shape.height;
  if (3 * pixels >= 2 * area) return true;
  if (2 * pixels < area) return false;
  int32_t runs = 0;
  for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
    IpVisitRuns(rows[y], {shape.left, shape.Right() - 1}, true, [&runs](IpRun) { ++runs; });
  }
  return runs == shape.height;
}

int32_t ToleranceInRow(const ShapeBox& shape) {
  return 1 + shape.height / 8;
}

// The tolerance is that of the first box, so the order of the arguments matters. Without() passes
// the new shape first, as it has chosen the bands to search by the same tolerance.
bool AreInRow(const ShapeBox& a, const ShapeBox& b) {
  const int32_t tolerance = ToleranceInRow(a);
  return std::abs(a.height - b.height) <= tolerance && std::abs(a.top - b.top) <= tolerance;
}

enum class Leaders { kAcross, kDown };

// Most dots of a leader are solid, but worn ones may not be.
std::vector<ShapeBox> Without(Leaders leaders, std::vector<ShapeBox> shapes, Pix* ink) {
  // Each dot is linked to the nearest fitting one on its left, which makes chains. A chain is a
  // leader if it has at least kFewest dots and at least half of them are solid; all else goes into
  // the result.
  constexpr int32_t kFewest = 10, kWidestStep = 10;
  constexpr size_t kNone = SIZE_MAX;
  struct Dot {
    ShapeBox box;
    size_t before = kNone;  // the next one to the left
    int32_t count = 1;      // up to here; likewise the solid ones
    int32_t solid = 0;
    bool is_in_long_row = false;
    bool is_of_leader = false;
  };
  // Boxes of columns are turned so that the same search from left to right serves both directions.
  // The pixels aren't turned, so IsSolid() needs the box turned back.
  const bool are_flipped = leaders == Leaders::kDown;
  if (are_flipped) std::ranges::transform(shapes, shapes.begin(), Flipped);
  // By this order a dot's neighbour on the left has the smaller index, which lets the passes below
  // go through the dots once, forwards or backwards.
  std::ranges::sort(shapes, {}, &ShapeBox::left);
  const PixRows rows(ink);
  std::vector<Dot> dots;
  constexpr int32_t kBand = 16;  // pixels
  int32_t lowest = 0;
  for (const ShapeBox& shape : shapes) lowest = std::max(lowest, shape.top);
  // A dot is at most 50 high, so its tolerance is at most 7, less than a band. The search thus
  // goes no further than one band below the lowest top, for which the second extra band is there.
  std::vector<std::vector<size_t>> in_band(static_cast<size_t>(lowest / kBand) +
                                           2);  // by their tops
  std::vector<ShapeBox> others;
  for (const ShapeBox& shape : shapes) {
    if (!MayBeDot(shape)) {
      others.push_back(shape);
      continue;
    }
    Dot dot = {.box = shape};
    // The letters of a column are farther apart than the dashes of a frame.
    const int32_t widest_step = are_flipped ? 2 * shape.width : kWidestStep * shape.height;
    const int32_t farthest = shape.left - widest_step;
    const int32_t tolerance = ToleranceInRow(shape);
    for (int32_t band = std::max(shape.top - tolerance, 0) / kBand;
         band <= (shape.top + tolerance) / kBand; ++band) {
      // The newest dots come first, so the first that fits is the nearest of its band. Looking
      // further is useless beyond the widest step, or once the dots are older than the one found
      // in another band.
      for (const size_t i : in_band[static_cast<size_t>(band)] | std::views::reverse) {
        if (dots[i].box.left < farthest || (dot.before != kNone && i < dot.before)) break;
        if (!AreInRow(shape, dots[i].box)) continue;
        dot.before = i;
        break;
      }
    }
    if (dot.before != kNone) dot.count = dots[dot.before].count + 1;
    in_band[static_cast<size_t>(shape.top / kBand)].push_back(dots.size());
    dots.push_back(dot);
  }
  // The count reaches kFewest at the tenth dot at the earliest. Going backwards hands the mark on
  // to the dots before it.
  for (size_t i = dots.size(); i-- > 0;) {
    Dot& dot = dots[i];
    dot.is_in_long_row |= dot.count >= kFewest;
    if (dot.is_in_long_row && dot.before != kNone) dots[dot.before].is_in_long_row = true;
  }
  // Pixels are counted just for long rows, as this is the slow part. Going forwards, the total of
  // the dot before is ready, and that dot is in a long row too.
  for (Dot& dot : dots) {
    if (!dot.is_in_long_row) continue;
    if (dot.before != kNone) dot.solid = dots[dot.before].solid;
    dot.solid += IsSolid(are_flipped ? Flipped(dot.box) : dot.box, rows);
  }
  // A dot qualifies by the chain up to itself, for instance with 5 solid ones of 10, and takes all
  // dots before it along. Dots after the last that qualifies are kept as shapes.
  for (size_t i = dots.size(); i-- > 0;) {
    Dot& dot = dots[i];
    dot.is_of_leader |= dot.count >= kFewest && 2 * dot.solid >= dot.count;
    if (!dot.is_of_leader) {
      others.push_back(dot.box);
    } else if (dot.before != kNone) {
      dots[dot.before].is_of_leader = true;
    }
  }
  if (are_flipped) std::ranges::transform(others, others.begin(), Flipped);
  return others;
}

// Each letter counts as much as it is high, so that specks do not outvote letters.
int32_t TextHeight(const std::vector<ShapeBox>& letters) {
  constexpr int32_t kLargest = 200;
  constexpr int64_t kFewest = 20;
  std::array<int64_t, kLargest + 1> heights = {};  // the sum of those that have this height
  int64_t count = 0, sum = 0;
  for (const ShapeBox& letter : letters) {
    if (letter.height > kLargest) continue;
    heights[static_cast<size_t>(letter.height)] += letter.height;
    sum += letter.height;
    ++count;
  }
  if (count < kFewest) return 0;
  int32_t height = 0;
  // Stops at the height where a quarter of the sum is reached, which happens at the latest at the
  // highest letter. With 30 specks of 5 and 40 letters of 24 the sum is 1110; the specks make 150,
  // and 600 < 1110, so the result is 24. Counted by number, the specks would have been more than a
  // quarter.
  for (int64_t smaller = heights[0]; 4 * smaller < sum;) {
    smaller += heights[static_cast<size_t>(++height)];
  }
  return height;
}

// A letter 24 high may be 5 to 71 pixels wide.
bool MayBeLetter(const ShapeBox& shape) {
  return shape.height >= kSmallestLetter && shape.width < 3 * shape.height &&
         shape.height < 5 * shape.width;
}

// The shared rows must be more than half of the higher letter, so one of 10 rows never stands
// beside one of 24. Boxes that overlap sideways have a negative gap and pass.
bool StandBeside(const ShapeBox& left, const ShapeBox& right) {
  const int32_t shared = std::min(left.Bottom(), right.Bottom()) - std::max(left.top, right.top);
  return 2 * shared > std::max(left.height, right.height) &&  // rarely
         right.left - left.Right() < right.height;
}

}  // namespace

// A letter covers the middle of the one that it stands beside, so only those are looked at.
std::vector<size_t> LettersBefore(const std::vector<ShapeBox>& letters) {
  // Each band keeps a chained list of the letters whose middles lie in it: `last` has the newest,
  // and before_in_band leads on to older ones.
  constexpr int32_t kBand = 16;  // pixels
  constexpr size_t kNone = SIZE_MAX;
  int32_t lowest = 0;
  for (const ShapeBox& letter : letters) lowest = std::max(lowest, letter.Bottom());
  std::vector<size_t> last(static_cast<size_t>(lowest / kBand) + 1, kNone);  // by their middles
  std::vector<size_t> before_in_band(letters.size()), before(letters.size());
  for (size_t i = 0; i < letters.size(); ++i) {
    const ShapeBox& right = letters[i];
    size_t nearest = kNone;
    for (int32_t band = right.top / kBand; band <= right.Bottom() / kBand; ++band) {
      // The list goes from right to left, so the search ends where left edges are more than four
      // heights apart, or where a nearer letter is known from another band.
      for (size_t left = last[static_cast<size_t>(band)];
           left != kNone && right.left - letters[left].left <= 4 * right.height &&
           (nearest == kNone || left > nearest);
           left = before_in_band[left]) {
        if (StandBeside(letters[left], right)) nearest = left;
      }
    }
    // A letter without a neighbour gets its own index, by which callers know the beginning of a
    // row.
    before[i] = nearest == kNone ? i : nearest;
    const auto middle = static_cast<size_t>((right.top + right.height / 2) / kBand);
    // The letter joins its band after the search, or it would find itself.
    before_in_band[i] = std::exchange(last[middle], i);
  }
  return before;
}

// A second call gives the box back, which Without() uses to return its shapes as they lay on the
// page.
ShapeBox Flipped(const ShapeBox& shape) {
  return {shape.top, shape.left, shape.height, shape.width};
}

std::vector<std::vector<ShapeBox>> RowsOfLetters(std::vector<ShapeBox> letters) {
  std::ranges::sort(letters, {}, &ShapeBox::left);
  std::vector<size_t> row_of = LettersBefore(letters);
  std::vector<std::vector<ShapeBox>> rows;
  for (size_t i = 0; i < letters.size(); ++i) {
    const bool is_first = row_of[i] == i;
    // Neighbours are replaced by row numbers in place. That works because a neighbour comes
    // earlier and already has its number: {0, 0, 2, 1} becomes {0, 0, 1, 0}.
    row_of[i] = is_first ? rows.size() : row_of[row_of[i]];
    if (is_first) rows.emplace_back();
    rows[row_of[i]].push_back(letters[i]);
  }
  return rows;
}

// The column must not be empty, as its highest mark is looked up. Three quarters of the marks must
// agree in the same way, all by heads, all by feet or all by middles.
bool StandInLinesOfText(const std::vector<ShapeBox>& column, const std::vector<ShapeBox>& letters) {
  constexpr int32_t kFarthest = 8;  // heights from a mark to a letter beside it
  const int32_t highest = std::ranges::max(column, {}, &ShapeBox::height).height;
  int64_t marks = 0, heads = 0, feet = 0, middles = 0;
  for (const ShapeBox& mark : column) {
    if (2 * mark.height < highest) continue;  // the point of an i
    ++marks;
    const int32_t little = 1 + mark.height / 10;
    bool has_head = false, has_foot = false, has_middle = false;
    for (const ShapeBox& letter : letters) {
      // Negative if the two overlap sideways, which also rules out the mark itself where it is
      // among the letters.
      const int32_t gap = std::max(letter.left - mark.Right(), mark.left - letter.Right());
      if (gap < 0 || gap > kFarthest * mark.height || 2 * letter.height < mark.height ||
          2 * mark.height < letter.height) {
        continue;
      }
      const int32_t head = letter.top - mark.top, foot = letter.Bottom() - mark.Bottom();
      has_head |= std::abs(head) <= little;
      has_foot |= std::abs(foot) <= little;
      // The sum is twice the distance of the middles. A mark of 20 rows and a letter of 10 that
      // begins 5 lower have 5 and -5, so they share the middle but neither head nor foot.
      has_middle |= std::abs(head + foot) <= little;
    }
    heads += has_head;
    feet += has_foot;
    middles += has_middle;
  }
  return 4 * std::max({heads, feet, middles}) >= 3 * marks;
}

int64_t CountInRows(std::vector<ShapeBox> letters, int64_t fewest) {
  std::ranges::sort(letters, {}, &ShapeBox::left);
  const auto are_in_line = [](const ShapeBox& a, const ShapeBox& b) {
    const int32_t higher = std::max(a.height, b.height), lower = std::min(a.height, b.height);
    const int32_t heads = std::abs(a.top - b.top);
    const int32_t feet = std::abs(a.Bottom() - b.Bottom());
    // Either heads or feet may differ, so that a letter that rises above its neighbour or hangs
    // below it doesn't end the row. Each is compared with its neighbour alone, so a sloping row
    // may drift far.
    return 2 * lower >= higher && std::min(heads, feet) <= 1 + higher / 6;
  };
  std::vector<size_t> row_of = LettersBefore(letters);
  std::vector<int64_t> rows;
  for (size_t i = 0; i < letters.size(); ++i) {
    const size_t before = row_of[i];
    const bool goes_on = before != i && are_in_line(letters[before], letters[i]);
    // Unlike in RowsOfLetters(), a neighbour that doesn't fit in height or position begins a new
    // row here.
    row_of[i] = goes_on ? row_of[before] : rows.size();
    if (!goes_on) rows.push_back(0);
    ++rows[row_of[i]];
  }
  int64_t in_rows = 0;
  for (const int64_t row : rows) in_rows += row < fewest ? 0 : row;
  return in_rows;
}

// Keeps the order, so that sorted shapes give sorted letters; MeasurePrint() needs that.
std::vector<ShapeBox> LetterBoxes(const std::vector<ShapeBox>& shapes) {
  std::vector<ShapeBox> letters;
  std::ranges::copy_if(shapes, std::back_inserter(letters), MayBeLetter);
  return letters;
}

std::vector<ShapeBox> OutsidePictures(const std::vector<ShapeBox>& shapes) {
  constexpr int32_t kCell = 32;  // pixels, too few for a picture to hide the text beside it
  constexpr int32_t kMostInCell = 24;
  constexpr int32_t kCellsInRow = kLongestPageSide / kCell + 1;
  // A shape belongs to the cell of its middle, and cells are numbered row by row. A middle at 103
  // across and 69 down is in cell 2 * kCellsInRow + 3.
  const auto cell_of = [](const ShapeBox& shape) {
    return static_cast<size_t>((shape.top + shape.height / 2) / kCell * kCellsInRow +
                               (shape.left + shape.width / 2) / kCell);
  };
  size_t last = 0;
  for (const ShapeBox& shape : shapes) last = std::max(last, cell_of(shape));
  std::vector<int32_t> counts(last + 1);
  for (const ShapeBox& shape : shapes) ++counts[cell_of(shape)];
  std::vector<ShapeBox> outside;
  std::ranges::copy_if(shapes, std::back_inserter(outside), [&](const ShapeBox& shape) {
    return counts[cell_of(shape)] <= kMostInCell;
  });
  return outside;
}

// Too many shapes come back as they are. Otherwise the leaders across go first, and those down the
// page are sought in what remains.
std::vector<ShapeBox> WithoutLeaders(std::vector<ShapeBox> shapes, Pix* ink) {
  if (shapes.size() > kMostLetters) return shapes;
  return Without(Leaders::kDown, Without(Leaders::kAcross, std::move(shapes), ink), ink);
}

PrintSizes MeasurePrint(std::vector<ShapeBox> shapes, Pix* ink) {
  // A word may be all there is of the largest print. Dust makes short rows, too.
  constexpr int32_t kWord = 3, kLongRow = 10;
  // Pictures go first, so that their dots form no leaders and don't count towards the limit of
  // WithoutLeaders().
  shapes = WithoutLeaders(OutsidePictures(shapes), ink);
  // Taking out leaders has mixed up the order, which LettersBefore() needs.
  std::ranges::sort(shapes, {}, &ShapeBox::left);
  const std::vector<ShapeBox> letters = LetterBoxes(shapes);
  PrintSizes sizes = {.text = TextHeight(letters)};
  // On a page full of dust some of it clings together, and is as high as the smallest letters.
  if (2 * letters.size() < shapes.size() && sizes.text <= kSmallestLetter + 1) return {};
  // The text height needs no rows and is still given; smallest and largest stay 0.
  if (letters.size() > kMostLetters) return sizes;
  struct Row {
    int32_t letters = 0, heights = 0;
  };
  const std::vector<size_t> before = LettersBefore(letters);
  std::vector<Row> rows(letters.size());  // up to each letter
  for (size_t i = 0; i < letters.size(); ++i) {
    const ShapeBox& letter = letters[i];
    // Goes on from the sums of the neighbour. The first letter of a row is its own neighbour and
    // starts from zeros.
    Row& row = rows[i] = rows[before[i]];
    ++row.letters;
    row.heights += letter.height;
    const double mean = 1.0 * row.heights / row.letters;
    if (row.letters >= kWord) sizes.largest = std::max(sizes.largest, mean);
    // Each beginning of a row counts as well, from the third letter for the largest and from the
    // tenth for the smallest. A row of nine leaves the smallest at 0.
    if (row.letters >= kLongRow && (sizes.smallest == 0 || mean < sizes.smallest)) {
      sizes.smallest = mean;
    }
  }
  return sizes;
}

// A pixel more to each side joins the pieces. It also joins dust, but that stands in no long rows.
PrintSizes MeasureBrokenPrint(Pix* ink) {
  // A brick of 3 by 3 adds a pixel above and one below, so heights grow by 2.
  constexpr int32_t kGrown = 2;
  const PixPointer whole = Dilated(ink, kGrown + 1, kGrown + 1);
  PrintSizes print = MeasurePrint(ShapeBoxes(whole.get()), whole.get());
  // Without a row of ten letters the joined shapes may be dust, so even their text height is
  // dropped.
  if (print.smallest == 0) return {};
  return {print.text - kGrown, print.smallest - kGrown, print.largest - kGrown};
}

}  // namespace dorvane
