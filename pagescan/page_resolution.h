// At which resolution the engine is to take a page: files say nothing about it, or something wrong,
// and some have too few pixels an inch for the engine or more one way than the other.
#ifndef DORVANE_PAGESCAN_PAGE_RESOLUTION_H_
#define DORVANE_PAGESCAN_PAGE_RESOLUTION_H_

#include <cstdint>

#include "pagescan/print_size.h"

namespace dorvane {

struct Resolution {
  int32_t x, y;
  bool operator==(const Resolution&) const = default;
};

inline constexpr int32_t kLongestPageSide = 31999;  // the engine refuses more

// What the file says. Pixels that are far wider than high, or the other way round, no scanner and
// no fax machine makes: then nothing is known.
Resolution StatedResolution(int32_t x, int32_t y);

// What the file says, unless it says nothing or what the letters deny: programs write a screen's 72
// or 96 into any file, scans too, and leave a scanner's 300 in a picture that they make smaller.
// Letters that are small on paper are no different: they have as few pixels, and are read as well
// when they count as ordinary ones of a lower resolution. Most other pictures are whole sheets,
// whose size tells; the letters show which are not.
//
// Pictures of a screen hold print far smaller than most of theirs, and are small enough to give it
// room as long as they are grey.
//
// The engine overlooks letters that are far too small or too large on paper. So an estimate leaves
// room for the notes at the foot of a poster, and for a picture of one large word. The scan of a
// poster counts as one of a higher resolution.
Resolution PlausibleResolution(Resolution stated, const PrintSizes& print, int32_t sheet,
                               bool is_grey);

// Whether there are twice as many pixels one way as the other, and as many as fax machines have.
bool IsOfFax(Resolution resolution);

// The engine wants square pixels, or twice as many one way as the other, as fax machines have them.
// Everything else becomes square here.
Resolution EvenedResolution(Resolution resolution);

// Letters of few pixels tell more in grey than in black and white, but only when they have room. A
// picture that is large already gets what room there is.
Resolution RoomyResolution(Resolution resolution, int32_t width, int32_t height);

// The resolution that tells how large the paper is, which may well have small print. What the file
// says holds, unless a program made the picture smaller: then a whole sheet would be a small card.
int32_t PaperResolution(Resolution stated, Resolution of_print, int32_t width, int32_t height);

// The resolution that makes an image of this size one sheet of paper, as a scanner would call it.
int32_t SheetResolution(int32_t width, int32_t height);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_PAGE_RESOLUTION_H_
