// How a picture is read of which nothing is known but its languages: the engine turns it upright
// and finds its zones. Only programs that have the engine built in include this.
#ifndef DORVANE_PROGRAM_PICTURE_JOB_H_
#define DORVANE_PROGRAM_PICTURE_JOB_H_

#include "host/page_driver.h"
#include "hostkit/host_page.h"

namespace dorvane {

inline PageJob PictureJob(const HostPage& page, CLetterCont* letters) {
  return {.page = page.Handle(),
          .checker = nullptr,
          .callback = nullptr,
          .context = nullptr,
          .letters = letters,
          .has_dots = false,
          .document = nullptr,
          .size_on_paper = page.SizeOnPaper(),
          .letters_for = LettersFor::kReader,
          .finds_zones = true,
          .drops_noise = true,
          .is_level = page.IsLevel(),
          .slope = page.Slope(),
          .has_rows = page.HasRows(),
          .has_lines = page.HasLines(),
          .photographs = page.Photographs(),
          .text_boxes = page.TextBoxes()};
}

}  // namespace dorvane

#endif  // DORVANE_PROGRAM_PICTURE_JOB_H_
