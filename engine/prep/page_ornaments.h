// Ink within text zones that isn't text, but would be read as letters: frames, tick boxes, and the
// dashed borders of tickets and coupons.
#ifndef DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_
#define DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_

#include "engine/prep/page_frames.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// The text of a single box, and where its zone was.
struct BoxedText {
  int zone;
  Rect box;
};
using BoxedTexts = EngineVector<BoxedText>;

// Takes them out of the image that zones are made from. Zones without other text go. Boxed text is
// plain from then on, so that the fields of a form may join their labels.
BoxedTexts PageEraseOrnaments(const PageFrames& frames);

// What has joined nothing is framed text in the end.
void BoxedTextsBecomeFramed(const BoxedTexts& texts);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_
