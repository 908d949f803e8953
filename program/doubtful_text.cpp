#include "program/doubtful_text.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/runtime/median.h"
#include "pagescan/print_size.h"
#include "pagescan/steep_page.h"
#include "pictures/pix_parts.h"
#include "program/alphabets.h"

namespace dorvane {
namespace {

constexpr double kLeastCertainty = 0.8;  // of letters that are mostly right

// Marks are none.
int32_t CountLetters(CLetterCont& letters) {
  int32_t count = 0;
  const LETTER* const text = letters.GetText(&count);
  const auto marks = std::count_if(text, text + count,
                                   [](const LETTER& letter) { return IsPlainMark(letter.code); });
  return count - static_cast<int32_t>(marks);
}

// Pages in Latin letters are surer even when they're read in the wrong language. A few letters tell
// only when hardly any is sure.
bool AreManyDoubtful(CLetterCont& letters) {
  constexpr int32_t kFew = 10, kMany = 50;
  constexpr double kLeastOfFew = 0.55;
  const int32_t count = CountLetters(letters);
  return count >= kFew && CertaintyOf(letters) < (count < kMany ? kLeastOfFew : kLeastCertainty);
}

// Figures are the same in all languages. A few letters among many of them may be misread ones.
bool MayBeInOtherLanguage(CLetterCont& letters) {
  constexpr int32_t kFew = 10;  // one of so many
  int32_t count = 0;
  const LETTER* const text = letters.GetText(&count);
  CLetterCont others;
  for (const LETTER& letter : std::span(text, static_cast<size_t>(count))) {
    if (letter.code < u'0' || letter.code > u'9') others.AddLetter(letter);
  }
  return AreManyDoubtful(others) && kFew * CountLetters(others) > CountLetters(letters);
}

// In lines; 0 where there are none. Some shapes of a photograph may stand in line, too.
size_t CountPrinted(Pix* ink) {
  constexpr size_t kFewest = 100;
  const std::vector<ShapeBox> shapes = ShapeBoxes(ink);
  const size_t letters = LetterBoxes(shapes).size();
  return letters >= kFewest && DirectionOfLines(shapes) ? letters : 0;
}

// Whether most letters have too few pixels to be told apart.
bool IsSmallPrint(CLetterCont& letters, const HostPage& page) {
  constexpr int32_t kLowest = 10;
  std::vector<int32_t> heights;
  for (const ReadLetter& letter : LettersOf(letters, page)) {
    if (IsPlainMark(static_cast<uint8_t>(letter.text[0]))) continue;
    heights.push_back(letter.box.bottom - letter.box.top);
  }
  return !heights.empty() && Median(heights) < kLowest;
}

}  // namespace

bool IsHardlyRead(CLetterCont& letters, HostPage& page) {
  constexpr int32_t kMany = 200, kHardlyAny = 10;  // letters, and one of so many
  const int32_t count = CountLetters(letters);
  const double certainty = CertaintyOf(letters);
  const bool is_read = count >= kMany && certainty >= kLeastCertainty;  // as on most pages
  if (is_read || !page.HasLines()) return false;
  const PixPointer ink = InkOf(*page.GetImage(kRecognitionImage));
  const int64_t pixels = int64_t{pixGetWidth(ink.get())} * pixGetHeight(ink.get());
  const bool is_dark = 2 * CountPixels(ink.get()) > pixels;  // with light print
  if (is_dark) pixInvert(ink.get(), ink.get());
  int32_t with_marks = 0;  // as dots of leaders are printed, too
  letters.GetText(&with_marks);
  return kHardlyAny * certainty * with_marks < static_cast<double>(CountPrinted(ink.get()));
}

std::string_view HelpForDoubtful(CLetterCont& letters, const HostPage& page) {
  if (!AreManyDoubtful(letters)) return {};
  if (IsSmallPrint(letters, page)) {
    return "the print is too small, and a larger picture of it would read better";
  }
  return MayBeInOtherLanguage(letters)
             ? "if this is in another language, name that with --languages"
             : "a clearer picture would read better";
}

}  // namespace dorvane
