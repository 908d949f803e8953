// Commas and semicolons that lost their tails in worn print: they look like full stops and colons,
// and hang a little lower. The word behind them tells.
#ifndef DORVANE_ENGINE_WORDS_WORN_TAILS_H_
#define DORVANE_ENGINE_WORDS_WORN_TAILS_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words, when the next one has been read.
void RestoreWornTails(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_WORN_TAILS_H_
