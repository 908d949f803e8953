// How a picture is read of which nothing is known but its languages: the engine turns it upright
// and finds its zones. Only programs that have the engine built in include this.
#ifndef DORVANE_PROGRAM_PICTURE_JOB_H_
#define DORVANE_PROGRAM_PICTURE_JOB_H_

#include "host/page_driver.h"
#include "hostkit/host_page.h"

namespace dorvane {

// What the page's scan tells of it.
inline void DescribePage(const HostPage& page, PageJob& job) {
  job.size_on_paper = page.SizeOnPaper();
  job.is_level = page.IsLevel();
  job.slope = page.Slope();
  job.has_rows = page.HasRows();
  job.has_lines = page.HasLines();
  job.photographs = page.Photographs();
  job.text_boxes = page.TextBoxes();
}

inline PageJob PictureJob(const HostPage& page, CLetterCont* letters) {
  PageJob job = {.page = page.Handle(),
                 .checker = nullptr,
                 .callback = nullptr,
                 .context = nullptr,
                 .letters = letters,
                 .has_dots = false,
                 .letters_for = LettersFor::kReader,
                 .finds_zones = true,
                 .drops_noise = true};
  DescribePage(page, job);
  return job;
}

}  // namespace dorvane

#endif  // DORVANE_PROGRAM_PICTURE_JOB_H_
