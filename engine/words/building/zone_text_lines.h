// The finished lines of each zone, from top to bottom, and how recognised words get into them.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_ZONE_TEXT_LINES_H_
#define DORVANE_ENGINE_WORDS_BUILDING_ZONE_TEXT_LINES_H_

#include "engine/classify/word.h"

namespace dorvane {

void ZoneTextLineFile(int zone, TextLineRec& line);
void ZoneTextLineUnlink(int zone, TextLineRec& line);

// Gives the word's line an estimate from the word's letters and files it in its zone. For words
// without a line, and for those whose line has no estimate yet. False when the letters say too
// little; in mode 1 anything will do.
bool WordAttachToLine(WordChunk& word, int mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_ZONE_TEXT_LINES_H_
