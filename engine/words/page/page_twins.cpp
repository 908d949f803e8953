#include "engine/words/page/page_twins.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shade.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

constexpr std::string_view kKinds = "B8S5";  // capitals, and the figures like them

struct PageTwin {
  Rect box;
  char reading;
  LetterShade shade;
};

struct {
  std::array<EngineVector<LetterShade>, kKinds.size()> proven;
  EngineVector<PageTwin> open;
} g_twins;
const ReadingState g_twins_state(g_twins);

EngineVector<LetterShade>& ProvenOfKind(char kind) {
  return g_twins.proven[kKinds.find(kind)];
}

bool IsTwin(const Letter& letter) {
  return letter.Text().size() == 1 && kKinds.find(letter.Text()) != kKinds.npos && letter.HasInk();
}

// Capitals and figures of one type keep their proportions in all sizes.
LetterShade ShadeOf(const Letter& letter) {
  constexpr float kCellsOfHeight = 14;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  return {glyph, static_cast<float>(glyph.height) / kCellsOfHeight};
}

struct WordContent {
  int digits = 0, capitals = 0, small = 0;
};

WordContent ContentOf(const WordChunk& word) {
  WordContent content;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    content.digits += FirstReadingIs(letter, kDigit);
    content.capitals += FirstReadingIs(letter, kCapital);
    content.small += FirstReadingIs(letter, kSmallLetter);
  }
  return content;
}

// From the one of the kind that looks most like it. Far more than any two differ where the page has
// none.
int DifferenceFrom(size_t kind, const LetterShade& shade) {
  int least = INT_MAX / 2;
  for (const LetterShade& other : g_twins.proven[kind]) {
    least = std::min(least, shade.DifferenceFrom(other));
  }
  return least;
}

// Where the page has none that is proven to be what it reads as, it must look the same as another.
char MeaningOf(const PageTwin& twin) {
  constexpr int kAlike = 8, kSame = 25, kClear = 2;  // parts of its ink
  const size_t own = kKinds.find(twin.reading);
  size_t best = own;
  int least = INT_MAX;
  for (size_t kind = 0; kind < kKinds.size(); ++kind) {
    const int difference = DifferenceFrom(kind, twin.shade);
    if (difference < least) {
      least = difference;
      best = kind;
    }
  }
  const int most = twin.shade.weight / (g_twins.proven[own].empty() ? kSame : kAlike);
  const bool is_clear = least < most && kClear * least < DifferenceFrom(own, twin.shade);
  return is_clear ? kKinds[best] : twin.reading;
}

// Whether the letters beside it, or the figures, tell which kind it is.
bool IsToldByNeighbours(const WordContent& content, const Letter* before, const Letter& letter) {
  constexpr int kLongNumber = 5, kLongWord = 3;
  const bool is_beside_figure =
      FirstReadingIs(before, kDigit) || FirstReadingIs(letter.next, kDigit);
  if (FirstReadingIs(&letter, kDigit)) {
    if (content.capitals + content.small > 0) return false;
    return content.digits >= kLongNumber ||
           (FirstReadingIs(before, kDigit) && FirstReadingIs(letter.next, kDigit));
  }
  if (is_beside_figure) return false;
  const bool is_short = content.capitals + content.small < kLongWord;  // "MS" may be "M5"
  const auto is_clear_letter = [](const Letter* other) {
    return FirstReadingIs(other, kLetterClass) && !IsTwin(*other);
  };
  return FirstReadingIs(letter.next, kSmallLetter) ||
         (!is_short && (is_clear_letter(before) || is_clear_letter(letter.next)));
}

}  // namespace

void NotePageTwins(const WordChunk& word) {
  constexpr size_t kEnough = 40;
  const WordContent content = ContentOf(word);
  const Letter* before = nullptr;
  for (const Letter* letter = word.letters; letter != nullptr;
       before = letter, letter = letter->next) {
    if (!IsTwin(*letter)) continue;
    const char reading = letter->Text()[0];
    if (IsToldByNeighbours(content, before, *letter)) {
      EngineVector<LetterShade>& proven = ProvenOfKind(reading);
      if (proven.size() < kEnough) proven.push_back(ShadeOf(*letter));
    } else if (content.small == 0) {
      g_twins.open.push_back({BoxOnPage(word, letter->box), reading, ShadeOf(*letter)});
    }
  }
}

EngineVector<SettledCharacter> SettlePageTwins() {
  EngineVector<SettledCharacter> settled;
  for (const PageTwin& twin : g_twins.open) {
    const char meaning = MeaningOf(twin);
    if (meaning != twin.reading) settled.push_back({twin.box, twin.reading, meaning});
  }
  return settled;
}

}  // namespace dorvane
