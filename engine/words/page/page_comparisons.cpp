#include "engine/words/page/page_comparisons.h"

#include "engine/classify/page_digits.h"
#include "engine/classify/page_strokes.h"
#include "engine/words/page/page_decimals.h"
#include "engine/words/page/page_letters.h"
#include "engine/words/page/page_marks.h"
#include "engine/words/page/page_twins.h"

namespace dorvane {

void NoteForComparisons(const WordChunk& word) {
  NotePageDecimals(word);
  NotePageDigits(word);
  NotePageLetters(word);
  NotePageStrokes(word);
  NotePageTwins(word);
}

void NoteForComparisons(const TextLineRec& line) {
  NotePageMarks(line);
}

EngineVector<SettledCharacter> ComparePageCharacters() {
  EngineVector<SettledCharacter> all;
  for (const auto settle : {SettlePageDecimals, SettlePageTwins, SettlePageDigits,
                            SettlePageStrokes, SettlePageLetters, SettlePageMarks}) {
    const EngineVector<SettledCharacter> settled = settle();
    all.insert(all.end(), settled.begin(), settled.end());
  }
  return all;
}

void PageComparisonsReset() {
  PageDecimalsReset();
  PageDigitsReset();
  PageLettersReset();
  PageStrokesReset();
  PageMarksReset();
  PageTwinsReset();
}

}  // namespace dorvane
