// The reduced images of a page that its preparation works on, and the masks it finds there.
//
// Level 1 has the working resolution (engine/zones/working_resolution.h), level 2 half of it, level
// 3 a quarter. Zones are told apart on level 2. All images have margins of 32, stay in engine order
// between passes, and live as long as the preparation of their page.
#ifndef DORVANE_ENGINE_PREP_PREP_BITMAPS_H_
#define DORVANE_ENGINE_PREP_PREP_BITMAPS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/zones/page_record.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {

struct PrepBitmaps {
  PrepBitmaps(const PageRecord& page, const WorkingResolution& resolution);

  // Level 1.
  Bitmap page_level1;       // any ink in a block marks the pixel; loses the masks below
  Bitmap rule_mask_level1;  // the rules at this level, and room for the passes that find them

  // Level 2.
  Bitmap solid_mask;   // pictures, halftones and other dense ink
  Bitmap h_rule_mask;  // horizontal rules
  Bitmap v_rule_mask;

  // Level 2, for automatic zoning; without memory until a step makes them.
  Bitmap page_level2_text;    // ink without rules and pictures
  Bitmap text_mask;           // areas of text, long lines included
  Bitmap text_line_mask;      // long lines of text
  Bitmap inverse_block_mask;  // dark blocks with white text
  Bitmap solid_blob_image;    // dark areas that turned out to be text
  Bitmap picture_mask;        // solid regions that are pictures

  // Level 3.
  Bitmap page_level3;
  Bitmap page_level3_solid;  // only where a block is full of ink

  // For finding white text on black. Made by whoever wants them filled, both or neither.
  Bitmap page_level1_strict;  // level 1, only where most of a block is ink
  Bitmap page_level2;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PREP_BITMAPS_H_
