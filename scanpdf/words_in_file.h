// The words of a page at the places where they're printed in its file, however the page lies there
// and whatever was done to it for reading.
#ifndef DORVANE_SCANPDF_WORDS_IN_FILE_H_
#define DORVANE_SCANPDF_WORDS_IN_FILE_H_

#include <string>
#include <vector>

#include "hostkit/host_page.h"

namespace dorvane {

// Its foot is the part of the baseline from `start` to `end`, and `top` is the height of its font
// above the start. `middle` lies on this baseline, where half of the line is over.
struct WordInFile {
  std::u16string text;
  PicturePoint start, end, top, middle;
};

// In the order in which they're read.
std::vector<WordInFile> WordsInFile(CLetterCont& letters, const HostPage& page);

}  // namespace dorvane

#endif  // DORVANE_SCANPDF_WORDS_IN_FILE_H_
