#include "engine/words/page/figure_ink.h"

#include <cstddef>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/number_characters.h"

namespace dorvane {
namespace {

struct FigureCounts {
  explicit FigureCounts(const WordChunk& word) {
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      ++(FirstReadingIs(letter, kDigit) ? digits : others);
    }
  }

  int digits = 0, others = 0;
};

// A sign that could hardly be read, and is as high as the digits around it. No digit is as wide as
// a percent sign, so that one stays.
bool MayBeLostDigit(const WordChunk& word, const FigureCounts& counts, const Letter& letter) {
  constexpr int kWeak = 300;
  return counts.digits >= 2 && counts.others == 1 && letter.guesses->confidence < kWeak &&
         letter.Text() != "%" && 8 * letter.box.Height() > 7 * word.box.Height();
}

bool MayBeFigure(const WordChunk& word, const Letter& letter) {
  // A word that the host has looked at comes again without its ink.
  if (letter.Text().size() != 1 || !letter.HasInk() ||
      (letter.guesses->marks & kToldByNeighbours) != 0) {
    return false;
  }
  const FigureCounts counts(word);
  return counts.digits >= counts.others &&
         (FirstReadingIs(&letter, kDigit) || IsMoneySign(letter) ||
          MayBeLostDigit(word, counts, letter));
}

}  // namespace

std::optional<FigureInk> FigureInkOf(const WordChunk& word, const Letter& letter) {
  if (!MayBeFigure(word, letter)) return std::nullopt;
  // The network knows print that is worn, but not all typefaces: some have a 1 like its 7.
  constexpr int kClear = 800;
  const float of_reading = letter.guesses->confidence < kClear ? 0.3f : 0.6f;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  FigureInk ink{LetterShade(glyph), VoteForDigits(glyph)};
  for (float& vote : ink.votes) vote *= 1 - of_reading;
  const bool is_digit = FirstReadingIs(&letter, kDigit);
  ink.votes[is_digit ? static_cast<size_t>(letter.Text()[0] - '0') : kNoDigit] += of_reading;
  return ink;
}

}  // namespace dorvane
