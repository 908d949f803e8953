/*
 * Sizes the seven bitmaps needed from the start; the others stay default-constructed.
 */
#include "engine/prep/prep_bitmaps.h"

namespace dorvane {

PrepBitmaps::PrepBitmaps(const PageRecord& page, const WorkingResolution& resolution) {
  constexpr int32_t kWord = 32;
  const int32_t width = page.stride * 8;
  // Rounded up to whole words, so 3300 rows become 3328; with a y shift of 1 the levels get 1664,
  // 832 and 416.
  const int32_t height = (page.height + kWord - 1) / kWord * kWord;
  const auto level = [&](int number) {
    return Bitmap(width >> (resolution.shifts.x + number - 1),
                  height >> (resolution.shifts.y + number - 1));
  };
  for (Bitmap* bitmap : {&page_level1, &rule_mask_level1}) *bitmap = level(1);
  for (Bitmap* bitmap : {&solid_mask, &h_rule_mask, &v_rule_mask}) *bitmap = level(2);
  for (Bitmap* bitmap : {&page_level3, &page_level3_solid}) *bitmap = level(3);
}

}  // namespace dorvane
