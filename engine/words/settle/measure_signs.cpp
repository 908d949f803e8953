#include "engine/words/settle/measure_signs.h"

#include <algorithm>
#include <string>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/status.h"
#include "engine/words/records/letter_choice.h"

namespace dorvane {
namespace {

constexpr char kSquareSign = '\xB2', kCubeSign = '\xB3';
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

// What has a square or a cube: the letters before its figure, from their beginning.
bool MayHavePower(const std::string& letters) {
  constexpr std::string_view kLengths[] = {"mm", "cm", "dm", "km", "ft", "in", "yd"};
  return letters.size() == 1 || std::ranges::find(kLengths, letters) != std::end(kLengths);
}

bool StandsRaisedBehind(const Letter& before, const Letter& letter) {
  const int height = before.box.Height();
  return 4 * (before.box.bottom - letter.box.bottom) >= height &&
         4 * (letter.box.top - before.box.top) <= height;
}

}  // namespace

void SettlePowers(WordChunk& word) {
  std::string letters;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (FirstReadingIs(letter, kLetterClass)) {
      letters += letter->Text();
      continue;
    }
    const char sign = letter->Text() == "2" ? kSquareSign : letter->Text() == "3" ? kCubeSign : 0;
    if (sign != 0 && MayHavePower(letters) && !FirstReadingIs(letter->next, kLetterOrDigit) &&
        StandsRaisedBehind(*before, *letter) &&
        CharClassTest(static_cast<uint8_t>(sign), kPunctuation)) {
      ReadAs(*letter, sign);
    }
    letters.clear();
  }
}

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
