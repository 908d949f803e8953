// Where the reference lines of a word's text lie: ranges of page rows, from the word's own letters
// or from what its line knows.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_REFERENCE_BANDS_H_
#define DORVANE_ENGINE_WORDS_MEASURE_REFERENCE_BANDS_H_

#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

// The rows at which tops or bottoms of one kind were seen. Readings of that kind are accepted
// between the two limits; beyond them they lose confidence, all of it at `tolerance` rows.
struct RefBand {
  int32_t value = 0;  // the middle
  int32_t min = 32'767;
  int32_t max = 0;
  int32_t lower_limit = 0;
  int32_t upper_limit = 32'767;
  int32_t tolerance = 1;
  int32_t size = 0;          // a letter's height
  int32_t count = 0;         // of letters; 0: there is no such band
  bool is_excluded = false;  // the word has no letters of this kind
};

struct ReferenceBands {
  RefBand top;  // of all letters
  RefBand cap;
  RefBand x;
  RefBand base;
  RefBand descender;
  RefBand bottom;  // of all letters
  RefBand letter_top;
};

// From the word's letters and their readings, for the word itself or for one beside it. Marks the
// readings that stand raised or lowered. False when the letters don't tell small letters from
// capitals, or the baseline from descenders.
enum class BandsFor { kWordItself, kNeighbour };
bool WordReferenceBands(WordChunk& word, BandsFor purpose, ReferenceBands& bands);

// From the nearest word, no further than an inch away, whose letters tell. Returns that word, or
// null.
const WordChunk* NeighbourReferenceBands(const WordChunk& word, ReferenceBands& bands);

// From the word's estimate. False when it says too little.
bool ReferenceBandsFromEstimate(WordChunk& word, ReferenceBands& bands);

// The mean line and the baseline as far as the word's tall letters show them.
struct WordLines {
  bool is_known = false;
  bool are_told = false;  // one of them at least; otherwise these are the sides of open letters
  int32_t mean_line = 0;
  int32_t baseline = 0;
  int32_t bottom_spread = -1;  // how far the letters that stand on the baseline differ
};
WordLines WordLineEstimate(const WordChunk& word);

// How high a reading reaches (CharExtent), without kTopAboveCapital.
constexpr int kTopKinds = 0x1d;
constexpr int kBottomKinds = 0xe0;
constexpr int kReachesTopLine = kTopAtCapitalLine | kTopAtXLine;
constexpr int kReachesBottomLine = kBottomAtBaseline | kBottomAtDescender;
int TextExtentKinds(std::string_view text);
int GuessExtentKinds(const Guess& guess, const Letter& letter);  // without the letter's accents

// The top of the letter's body, when the text has something above it.
int32_t LetterCorrectedTop(const Letter& letter, std::string_view text);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_REFERENCE_BANDS_H_
