// Rings around text: those that a pen draws around a figure, and the rims of round stamps. Their
// ink lies beside the letters of a line, and with a table's rules it would make a picture of the
// table.
#ifndef DORVANE_ENGINE_PREP_PAGE_RINGS_H_
#define DORVANE_ENGINE_PREP_PAGE_RINGS_H_

#include "engine/bitmap/components.h"
#include "engine/prep/page_frames.h"

namespace dorvane {

// Takes them out of the image that zones are made from and leaves what they hold, but for the
// inscription that goes round a stamp. So it comes before anything is looked for. A stamp that
// stands alone is a picture, and stays, and so does all that reaches into a zone of the host's own.
// Whether there was any.
bool ErasePageRings(const CcrResult& pieces = PagePieces());

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_RINGS_H_
