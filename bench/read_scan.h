// Reads pages as ./recognise does.
#ifndef DORVANE_BENCH_READ_SCAN_H_
#define DORVANE_BENCH_READ_SCAN_H_

#include <cstdint>
#include <utility>

#include "hostkit/host_page.h"
#include "hostkit/image_file.h"
#include "program/file_pictures.h"
#include "program/picture_job.h"

namespace dorvane {

// The page and its overview come from the file. Answers a HostResult.
inline uint32_t ReadScan(const ImageFile& file, HostPage& page, PixPointer overview,
                         CLetterCont& letters) {
  page.EnableLanguage(HostLanguage::kEnglish);
  page.AddZone(page.Area());
  FilePictures pictures(file, page, std::move(overview));
  PageJob job = PictureJob(page, &letters);
  job.pictures = &pictures;
  return RecognisePage(job);
}

}  // namespace dorvane

#endif  // DORVANE_BENCH_READ_SCAN_H_
