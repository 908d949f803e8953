// Titles, subtitles and notes that are printed over a photograph. Behind them is anything but
// paper, so nothing tells their ink but the letters themselves.
#ifndef DORVANE_PAGESCAN_PICTURE_TITLES_H_
#define DORVANE_PAGESCAN_PICTURE_TITLES_H_

#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {

// A letter, or a mark beside some. All pixels of the box are print that are darker than the
// threshold. Both are meant for the inverted picture when the letter is light.
struct TitleLetter {
  ShapeBox box;
  int32_t threshold;
  bool is_light;
};

// `grey` has 8 bits a pixel.
std::vector<TitleLetter> FindTitles(Pix* grey);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_PICTURE_TITLES_H_
