// Which columns of a word are good places for a cut, by the outlines of its ink: letters that touch
// leave a notch above and below.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_PROFILES_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_PROFILES_H_

#include "engine/words/cut/reseg_context.h"
#include "engine/words/cut/reseg_paths.h"

namespace dorvane {

// Scores the columns of the band, in which the letter lies. Scores stay for the whole search.
void ScoreColumns(ResegContext& context, const CutBand& band, const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_PROFILES_H_
