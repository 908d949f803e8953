// Frames of thin rules: the boxes of forms and charts, buttons, the grids of tables, tick boxes,
// those around the links of a document. Zoning parts text by them. Afterwards they are only ink
// beside letters, and what lies in a zone would be read.
#ifndef DORVANE_ENGINE_PREP_PAGE_FRAMES_H_
#define DORVANE_ENGINE_PREP_PAGE_FRAMES_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/run_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {

struct PageFrame {
  RunShape ink;
  RunShape rows, uprights;  // its rules; none when it parts nothing: a tick box, a word's frame
  RunShape slanted = {};    // lines between the boxes of a chart, and its diamonds
};
using PageFrames = EngineVector<PageFrame>;

// The page's pieces that are as large as a tick box, without their shapes. Rings and frames are
// both told among them, so that most pages are taken apart only once for them.
CcrResult PagePieces();

// What they hold is no part of them, even where it touches them. The lines between the boxes of a
// chart count as one more frame.
PageFrames FindPageFrames(const CcrResult& pieces = PagePieces());

// The page without their ink.
Bitmap WithoutFrames(const PageFrames& frames, const Bitmap& page);

// The horizontal, vertical or slanted rules of all, in a mask of that size and scale.
Bitmap FrameRulesMask(const PageFrames& frames, RunShape PageFrame::*rules, const Bitmap& like,
                      const ReductionShifts& scale);

// Takes them out of the image that zones are made from, but for those that belong to a picture. The
// sides of tick boxes join the page's rule lines, which have those of others already. Zones without
// other text go. Boxed text is plain from then on, so that the fields of a form may join their
// labels.
void ErasePageFrames(const PageFrames& frames);

// Has zones of the host read without the frames that they hold: they are drawn around the boxes of
// a form.
void HideFramesFromHostZones();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_FRAMES_H_
