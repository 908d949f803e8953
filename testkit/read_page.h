// Reads pages with the whole engine, as a host does. A program that includes this links the host's
// library and the module.
#ifndef DORVANE_TESTKIT_READ_PAGE_H_
#define DORVANE_TESTKIT_READ_PAGE_H_

#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "host/dorvane.h"
#include "hostkit/host_page.h"
#include "program/picture_job.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

struct PageReading {
  std::string text;
  std::vector<ReadLetter> letters;  // those with ink
};

inline PageScan ScanOf(const PageImage& image, int dpi) {
  return {.width = image.width,
          .height = image.height,
          .x_resolution = dpi,
          .y_resolution = dpi,
          .row_bytes = static_cast<int32_t>(image.stride),
          .bits = image.bytes};
}

inline PageReading TakeReading(uint32_t result, CLetterCont& letters, const HostPage& page) {
  if (result != 0) throw std::runtime_error("the page ends with " + std::to_string(result));
  return {TextOf(letters), LettersOf(letters, page)};
}

// Without zones, the whole page is one. Throws when the page can't be read.
inline PageReading ReadPage(PageScan scan, const std::vector<HostRect>& zones = {},
                            const std::vector<HostLanguage>& languages = {HostLanguage::kEnglish}) {
  HostPage page(std::move(scan));
  for (const HostLanguage language : languages) page.EnableLanguage(language);
  if (zones.empty()) page.AddZone(page.Area());
  for (const HostRect& zone : zones) page.AddZone(zone);
  CLetterCont letters;
  const uint32_t result = DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0);
  return TakeReading(result, letters, page);
}

// As ./recognise reads it: the engine finds the zones. Needs the engine built into the program.
inline PageReading ReadPicture(PageScan scan, const std::vector<HostLanguage>& languages = {
                                                  HostLanguage::kEnglish}) {
  HostPage page(std::move(scan));
  for (const HostLanguage language : languages) page.EnableLanguage(language);
  page.AddZone(page.Area());
  CLetterCont letters;
  const uint32_t result = RecognisePage(PictureJob(page, &letters));
  return TakeReading(result, letters, page);
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_READ_PAGE_H_
