// Passes over the fonts of the finished page: font changes that recognition has guessed are put in
// order, and each line learns which fonts it is printed in.
#ifndef DORVANE_ENGINE_DOCUMENT_FONT_PASSES_H_
#define DORVANE_ENGINE_DOCUMENT_FONT_PASSES_H_

#include "engine/document/document_records.h"

namespace dorvane {

// Drops changes between fonts that look alike, and gives a bullet the font of the text behind it.
void ZoneFontRelationsPass(DocPage& page);

// The main font of every line, its largest font, and whether all of it is bold, italic or
// underlined.
void ZoneLineAttributes(DocZone& zone);

// Leaves only changes between fonts that are defined, each in a line that is still there.
void FontChangeNormalize(DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FONT_PASSES_H_
