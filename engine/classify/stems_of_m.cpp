#include "engine/classify/stems_of_m.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/classify/letter_shape.h"
#include "engine/lines/ink_extents.h"

namespace dorvane {
namespace {

// The stretches of ink in one row of a glyph.
struct RowOfInk {
  static constexpr size_t kMost = 4;

  RowOfInk(const ByteMap& glyph, int y) {
    const uint8_t* const pixels = glyph.Row(y);
    for (int x = 0; x < glyph.width; ++x) {
      if (pixels[x] == 0) continue;
      const int first = x;
      while (x + 1 < glyph.width && pixels[x + 1] != 0) ++x;
      if (count < kMost) stretches[count] = {first, x};
      ++count;
    }
  }

  std::array<InkExtent, kMost> stretches;
  size_t count = 0;  // also of those beyond the most
};

constexpr int kTopPercent = 35;  // of the height; serifs and arches end there

struct Stems {
  double ratio = 0;  // how much farther the second one is from the first than from the third
  InkExtent second;
  bool leans = false;
};

// As they stand between the arches and the feet. The ratio is 0 where no three stems are seen.
Stems FindStems(const ByteMap& glyph) {
  const int top = glyph.height * kTopPercent / 100, bottom = glyph.height * 80 / 100;
  int rows = 0, first = 0, last = 0;
  int64_t first_gap = 0, second_gap = 0;
  InkExtent highest, lowest;  // of the second stem
  for (int y = top; y < bottom; ++y) {
    const RowOfInk row(glyph, y);
    if (row.count != 3) continue;
    const auto& [left, middle, right, none] = row.stretches;
    if (rows++ == 0) highest = middle;
    lowest = middle;
    first += middle.first;
    last += middle.last;
    first_gap += middle.first + middle.last - left.first - left.last;
    second_gap += right.first + right.last - middle.first - middle.last;
  }
  const bool is_clear = 3 * rows >= 2 * (bottom - top) && second_gap > 0;
  if (!is_clear) return {};
  const int drift = highest.first + highest.last - lowest.first - lowest.last;
  return {static_cast<double>(first_gap) / static_cast<double>(second_gap),
          {first / rows, last / rows},
          4 * drift > bottom - top};
}

// Whether white parts the end of an r's arm from the head of the stem behind it. The arch of an m
// runs into that stem.
bool HasArmOfR(const ByteMap& glyph, const InkExtent& second_stem) {
  constexpr int kFewestRows = 2, kRowsOfHeight = 12;
  int rows = 0;
  for (int y = 0; y < glyph.height * kTopPercent / 100; ++y) {
    const RowOfInk row(glyph, y);
    if (row.count != 4) continue;
    const auto& [serif, arm, head, arch] = row.stretches;
    rows += arm.last < second_stem.first && head.first <= second_stem.last &&
            head.last >= second_stem.first;
  }
  return rows >= std::max(glyph.height / kRowsOfHeight, kFewestRows);
}

// Whether all stems reach up to this row, and none runs into the next one there.
bool AreApart(const RowOfInk& stems, const uint8_t* row) {
  const uint8_t* before = nullptr;
  for (size_t i = 0; i < stems.count; ++i) {
    const uint8_t* const stem = row + (stems.stretches[i].first + stems.stretches[i].last) / 2;
    if (*stem == 0 || (before != nullptr && std::find(before, stem, 0) == stem)) return false;
    before = stem;
  }
  return true;
}

// How much ink a row has before a column.
int64_t InkBefore(const uint8_t* row, int column) {
  return column - std::count(row, row + column, 0);
}

// How many strokes stand by themselves from the top down to long feet, which run into each other or
// nearly do. The first one has a flag, which hangs lower than a serif. 0 where it's anything else.
size_t OnesOnJoinedFeet(const ByteMap& glyph) {
  constexpr size_t kMostOnes = 3;
  const int height = glyph.height, flags = height * kTopPercent / 100, feet = height * 85 / 100;
  const RowOfInk stems(glyph, height * 60 / 100);
  if (stems.count < 2 || stems.count > kMostOnes) return 0;
  const InkExtent &first = stems.stretches[0], &last = stems.stretches[stems.count - 1];
  const int pitch = (last.first - first.first) / static_cast<int>(stems.count - 1);
  int rows_of_flag = 0;
  for (int y = height / 12; y < height * 75 / 100; ++y) {
    if (!AreApart(stems, glyph.Row(y))) return 0;
    if (y >= flags && RowOfInk(glyph, y).count != stems.count) return 0;
    rows_of_flag += y < flags && 6 * InkBefore(glyph.Row(y), first.first) > pitch;
  }
  if (12 * rows_of_flag < height) return 0;
  for (int y = feet; y < height; ++y) {
    const uint8_t* const row = glyph.Row(y);
    const auto white = std::count(row + first.first, row + last.last, 0);
    if (8 * InkBefore(row, first.first) > pitch && 4 * white <= pitch) return stems.count;
  }
  return 0;
}

}  // namespace

void TellMFromRn(Letter& letter) {
  constexpr double kEven = 1.08, kUneven = 1.17;
  constexpr int kBehind = 150;
  const bool reads_m = letter.Text() == "m";
  if (!reads_m && letter.Text() != "rn") return;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  const Stems stems = FindStems(glyph);
  if (stems.ratio == 0) return;
  const bool may_be_rn = !stems.leans;
  const bool has_arm = may_be_rn && HasArmOfR(glyph, stems.second);
  const bool is_m = stems.ratio <= kEven && !has_arm;
  if (!is_m && !has_arm && (stems.ratio < kUneven || !may_be_rn)) return;
  if (is_m != reads_m) LetterReadAs(letter, is_m ? "m" : "rn", kFromClassifier);
  Guess* const other = LetterFindGuess(letter, is_m ? "rn" : "m");
  if (other == nullptr) return;
  const int most = std::max(letter.guesses->confidence - kBehind, 0);
  other->confidence = static_cast<uint16_t>(std::min<int>(other->confidence, most));
  LetterSortGuesses(letter);
}

void DropLettersOfOnes(Letter& letter, int32_t x_height) {
  constexpr std::string_view kLetters[] = {"m", "rn", "u", "U", "n", "H"};
  const bool is_high = x_height > 0 && 6 * letter.box.Height() >= 7 * x_height;
  if (!is_high) return;
  const bool may_be_letter = std::ranges::any_of(kLetters, [&letter](std::string_view text) {
    return LetterFindGuess(letter, text) != nullptr;
  });
  if (!may_be_letter) return;
  ByteMap scratch;
  const size_t ones = OnesOnJoinedFeet(LetterGlyph(letter, scratch));
  if (ones == 0) return;
  const int confidence = LetterTopConfidence(&letter);
  for (const std::string_view text : kLetters) {
    Guess* guess = LetterFindGuess(letter, text);
    if (guess != nullptr) LetterRemoveGuess(letter, guess);
  }
  if (letter.guesses == nullptr) {
    GuessInsert(letter, std::string(ones, '1'), nullptr, confidence, kFromClassifier);
  }
}

}  // namespace dorvane
