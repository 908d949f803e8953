#include "engine/words/settle/measure_signs.h"

#include <algorithm>
#include <string>
#include <utility>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/median.h"
#include "engine/runtime/status.h"
#include "engine/words/records/letter_choice.h"

namespace dorvane {
namespace {

constexpr char kPlusMinusSign = '\xB1', kDivisionSign = '\xF7', kMicroSign = '\xB5';

// Greek and Cyrillic pages have a letter in its place.
bool HasDivisionSign() {
  const int page = StatusGet(StatusWord::kCodePage);
  return page != kGreekCodePage && page != kCyrillicCodePage;
}

// What the rows of the letter look like from its top to its foot: '-' for a bar as wide as the
// letter, '.' for a stem or a dot in its middle, ' ' for white, each once for all its rows. Empty
// when there is more to see than these, or the letter is narrow. Rows at the edge of a bar may be
// anything.
std::string BarsAndDots(const Letter& letter) {
  const int width = letter.box.Width();
  if (3 * width < 2 * letter.box.Height()) return "";  // an i
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const int middle = letter.box.left + letter.box.right;
  std::string parts;
  int others = 0;
  for (const InkExtent& row : rows) {
    const int reach = row.HasInk() ? row.last - row.first + 1 : 0;
    char part = ' ';
    if (8 * reach >= 7 * width) {
      part = '-';
    } else if (reach > 0) {
      const bool is_central = 4 * std::abs(row.first + row.last - middle) <= width;
      if (5 * reach > 2 * width || !is_central) {
        if (8 * ++others > static_cast<int>(rows.size())) return "";
        continue;
      }
      part = '.';
    }
    // The serif of an old-style 1 has no arm above it, only uneven ink.
    const bool is_edge = part == '-' && parts == "." && 8 * (&row - rows.data()) < std::ssize(rows);
    if (is_edge) parts.clear();
    if (!parts.ends_with(part)) parts += part;
  }
  return parts;
}

// White beside its stem from the top down to where the bowl of a p is long closed. Further right,
// a µ may have a serif.
bool IsOpenAtTop(const Letter& letter) {
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  const int first = glyph.width * 2 / 5, last = glyph.width / 2;
  for (int y = 0; y < glyph.height / 2; ++y) {
    const uint8_t* row = glyph.Row(y);
    if (std::any_of(row + first, row + last + 1, [](uint8_t pixel) { return pixel != 0; })) {
      return false;
    }
  }
  return true;
}

// "µg" and "µmol" begin with the sign, and have no more letters.
bool MayBeginUnit(const Letter* before, const Letter& letter) {
  constexpr int kMostBehind = 3;
  int letters = 0;
  for (const Letter* next = letter.next; FirstReadingIs(next, kLetterClass); next = next->next) {
    ++letters;
  }
  return !FirstReadingIs(before, kLetterClass) && letters <= kMostBehind;
}

// --- Percent signs ---

struct InkRun {
  int first = 0, last = -1;
};

// Of a row, from its first pixel to its last one.
InkRun ExtentOf(const ByteMap& glyph, int y) {
  const uint8_t* row = glyph.Row(y);
  InkRun run{0, glyph.width - 1};
  while (run.first <= run.last && row[run.first] == 0) ++run.first;
  while (run.last >= run.first && row[run.last] == 0) --run.last;
  return run;
}

// How wide the stroke is half-way down, where it stands alone; 0 where it doesn't.
int WidthOfLoneStroke(const ByteMap& glyph) {
  int width = 0;
  for (int y = glyph.height * 9 / 20; y <= glyph.height * 11 / 20; ++y) {
    const auto [first, last] = ExtentOf(glyph, y);
    const uint8_t* row = glyph.Row(y);
    if (last < first || std::count(row + first, row + last + 1, 0) > 0) return 0;
    width = std::max(width, last - first + 1);
  }
  return 5 * width <= 2 * glyph.width ? width : 0;
}

// The ends of a 2 and a Z are flat.
bool HasWhiteAtTop(const ByteMap& glyph) {
  for (int y = 0; y <= glyph.height / 8; ++y) {
    const auto [first, last] = ExtentOf(glyph, y);
    const uint8_t* row = glyph.Row(y);
    if (8 * std::count(row + first, row + last + 1, 0) >= glyph.width) return true;
  }
  return false;
}

// What of a row in the upper half stands before the stroke, which leans to the right: it ends
// behind where it ends half-way down.
InkRun BeforeStroke(const ByteMap& glyph, int y, int stroke, int waist_end) {
  const auto [first, last] = ExtentOf(glyph, y);
  if (last < waist_end) return {first, last};
  const uint8_t* row = glyph.Row(y);
  const auto end = static_cast<int>(std::find(row + first, row + last + 1, 0) - row);
  return {first, std::min(end - 1, last - stroke)};
}

// The arm of an X leans, too.
bool HasDotBeforeStroke(const ByteMap& glyph, int stroke) {
  if (!HasWhiteAtTop(glyph)) return false;
  const int half = glyph.height / 2, waist_end = ExtentOf(glyph, half).last;
  if (8 * (ExtentOf(glyph, glyph.height / 6).last - waist_end) < glyph.width) return false;
  EngineVector<int> middles;  // doubled, row by row
  int widest = 0;
  for (int y = 0; y < half; ++y) {
    const auto [first, last] = BeforeStroke(glyph, y, stroke, waist_end);
    if (last <= first) continue;
    middles.push_back(first + last);
    widest = std::max(widest, last - first + 1);
  }
  const auto rows = static_cast<std::ptrdiff_t>(middles.size());
  if (4 * rows < glyph.height || 4 * widest < glyph.width) return false;
  const auto middle = middles.begin() + rows / 2;
  const int lean = Median(EngineVector<int>(middle, middles.end())) -
                   Median(EngineVector<int>(middles.begin(), middle));
  return 5 * std::abs(lean) <= glyph.width;
}

ByteMap HalfTurned(const ByteMap& glyph) {
  ByteMap turned;
  turned.Reset(glyph.width, glyph.height);
  for (int y = 0; y < glyph.height; ++y) {
    std::reverse_copy(glyph.Row(y), glyph.Row(y) + glyph.width, turned.Row(glyph.height - 1 - y));
  }
  return turned;
}

// On its head, the sign looks the same.
bool ShowsPercent(const Letter& letter) {
  constexpr int kLeastHeight = 10;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  if (glyph.height < kLeastHeight) return false;
  const int stroke = WidthOfLoneStroke(glyph);
  return stroke > 0 && HasDotBeforeStroke(glyph, stroke) &&
         HasDotBeforeStroke(HalfTurned(glyph), stroke);
}

}  // namespace

void SettlePlusMinus(WordChunk& word) {
  if (VietnameseEnabled()) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const std::string parts = BarsAndDots(*letter);
    if (parts == ".-. -" || parts == ".-.-") ReadAs(*letter, kPlusMinusSign);
    if (parts == ". - ." && HasDivisionSign()) ReadAs(*letter, kDivisionSign);
  }
}

void SettleMicro(WordChunk& word) {
  if (VietnameseEnabled()) return;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (letter->Text() == "p" && MayBeginUnit(before, *letter) && IsOpenAtTop(*letter)) {
      ReadAs(*letter, kMicroSign);
    }
  }
}

void SettlePercent(WordChunk& word) {
  constexpr int kClear = 500;
  const Letter* before = nullptr;
  Letter* last = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kPunctuation)) continue;
    before = std::exchange(last, letter);
  }
  if (FirstReadingIs(before, kDigit) && before->next == last &&
      LetterTopConfidence(last) < kClear && last->HasInk() && ShowsPercent(*last)) {
    ReadAs(*last, '%');
  }
}

void SettleCelsius(WordChunk& word) {
  constexpr std::string_view kBehind = ".,;:!?)";  // "51°0'" has minutes
  const Letter* figure = nullptr;
  for (Letter* ring = word.letters; ring != nullptr; figure = ring, ring = ring->next) {
    Letter* sign = ring->next;
    if (ring->Text() != CodeText(kDegreeSign) || sign == nullptr ||
        !FirstReadingIs(figure, kDigit)) {
      continue;
    }
    const bool is_last =
        sign->next == nullptr || kBehind.find(sign->next->Text()) != std::string_view::npos;
    if (is_last && (sign->Text() == "O" || sign->Text() == "0")) ReadAs(*sign, 'C');
  }
}

}  // namespace dorvane
