#include "engine/words/verify/print_clarity.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/touching_tops.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

// Of the latest words.
struct MendedCounts {
  void Add(bool is_mended) {
    constexpr int kMany = 400;
    if (all == kMany) *this = {all / 2, mended / 2};
    ++all;
    mended += is_mended;
  }

  int all = 0;
  int mended = 0;
};
constinit MendedCounts g_mended;
const ReadingState g_mended_state(g_mended);

// Whether the letter was read as another one, whatever its case and its accent.
bool IsExchanged(const Guess& reading, const Letter& letter) {
  const std::string_view text = reading.Text(), first = letter.guesses->Text();
  const auto is_letter = [](char character) {
    return CharClassTest(static_cast<uint8_t>(character), kLetterClass);
  };
  if (!std::ranges::all_of(text, is_letter) || !std::ranges::all_of(first, is_letter)) return false;
  if (text.size() != first.size()) return true;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto read = static_cast<uint8_t>(first[i]), meant = static_cast<uint8_t>(text[i]);
    if (!CharShapeTest(read, kSingleStroke) && CharPlainLetter(read) != CharPlainLetter(meant)) {
      return true;
    }
  }
  return false;
}

// Bad print takes the bar of an e, gives one to a c, closes the foot of an h and puts hooks and
// bars on strokes, and all of these read well.
bool MayBeWorn(const Guess& reading, const Letter& letter) {
  constexpr std::string_view kReadAndMeant[] = {"ce", "ec", "nu", "un", "bh",
                                                "Jl", "JI", "TI", "Ti", "Tl"};
  const char read = letter.guesses->text[0], meant = reading.text[0];
  return reading.IsSingleChar() && letter.guesses->IsSingleChar() &&
         std::ranges::any_of(kReadAndMeant, [=](std::string_view pair) {
           return pair[0] == read && pair[1] == meant;
         });
}

// "Christal" is no "Christa!": lexicons pass over marks, so that an l which may be one is free.
bool IsFarMark(const Guess& reading, const Letter& letter) {
  constexpr int kFarBehind = 200;
  return CharClassTest(reading.FirstCode(), kClosingMark) &&
         FirstReadingIs(&letter, kLetterClass) &&
         reading.confidence + kFarBehind < letter.guesses->confidence;
}

}  // namespace

bool PrintIsClear() {
  // As if there had been so many words before, of which one was mended.
  constexpr int kWordsBefore = 50, kLeastForEachMended = 100;
  return g_mended.all + kWordsBefore >= kLeastForEachMended * (g_mended.mended + 1);
}

void NoteFoundWord(const WordChunk& word, const VerifyCandidate& found) {
  constexpr int kShortest = 3;
  int letters = 0;
  bool is_mended = false;
  size_t i = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess& guess = *found.guesses[i++];
    const int code = guess.FirstCode();
    if (CharClassTest(code, kCapital | kDigit)) return;
    letters += CharClassTest(code, kSmallLetter);
    is_mended |= IsExchanged(guess, *letter);
  }
  if (letters >= kShortest) g_mended.Add(is_mended);
}

bool IsClearlyOther(const Guess& reading, const Letter& letter) {
  constexpr int kFair = 600, kClear = 700;
  // Letters that touch look like many others: "Mill" like "Mffl".
  if (!letter.guesses->IsSingleChar()) return false;
  const int confidence = letter.guesses->confidence;
  if (PrintIsClear()) {
    return IsFarMark(reading, letter) || (confidence >= kFair && IsExchanged(reading, letter));
  }
  return confidence >= kClear && IsExchanged(reading, letter) && !MayBeWorn(reading, letter);
}

int32_t XHeightWithin(const WordChunk& word) {
  int32_t x_height = XHeightOf(word);
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kSmallLetter) && CharExtentTest(letter->FirstCode(), kTopAtXLine)) {
      x_height = std::min(x_height, letter->box.Height());
    }
  }
  return x_height;
}

bool LacksDotOrBar(std::string_view reading, const Letter& letter, int32_t x_height) {
  const auto is_new = [&](char character) {
    return letter.Text().find(character) == std::string_view::npos;
  };
  return (is_new('i') && LacksDot(letter, reading, x_height)) ||
         (is_new('t') && LacksBar(letter, reading));
}

}  // namespace dorvane
