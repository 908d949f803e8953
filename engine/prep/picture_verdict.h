// Is a part of the page a picture or text? A step of PictureConfirm.
#ifndef DORVANE_ENGINE_PREP_PICTURE_VERDICT_H_
#define DORVANE_ENGINE_PREP_PICTURE_VERDICT_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/box_chains.h"
#include "engine/bitmap/components.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

enum class PictureVerdict { kNoPicture, kPicture, kSplit };  // the last: look at its parts

// All masks are of level 2.
class PictureTest {
 public:
  struct Images {
    const Bitmap& page;
    const Bitmap& candidates;
    const Bitmap& text_blocks;
    const Bitmap& rules;
    Bitmap& ink;
  };
  PictureTest(const PrepMaskParams& params, const Images& images);

  // A component of level 2, with its shape.
  PictureVerdict Judge(const CcrObject& component) const;

 private:
  struct Parts;

  bool StandsAmongText(const Rect& box, const Parts& parts) const;
  bool StartsHeading(const Parts& parts) const;
  bool IsSlantedTable(const Rect& box, const Parts& parts, const BoxGroups& groups) const;
  bool HoldsLines(const Rect& box, Parts& parts) const;

  const PrepMaskParams& params_;
  const Images images_;
  const int x_shift_, y_shift_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PICTURE_VERDICT_H_
