// Stands in for the recognition module, so that tests see what the program itself does with pages
// and their letters. Every zone of a page reads as the first letter of the file's name and the
// page's number, in a box as large as the zone: "a1". The second page of a file can't be read when
// its name begins with x, and a name that begins with d has doubtful letters.
#include <filesystem>

#include "host/dorvane.h"
#include "host/page_driver.h"

namespace dorvane {
namespace {

LETTER MakeLetter(char16_t code, const HostRect& box, bool is_doubtful) {
  LETTER letter = {};
  letter.x = static_cast<uint16_t>(box.left);
  letter.y = static_cast<uint16_t>(box.top);
  letter.width = static_cast<uint16_t>(box.right - box.left);
  letter.height = letter.font_height = static_cast<uint16_t>(box.bottom - box.top);
  letter.confidence = is_doubtful ? 50 : 20;
  letter.code = code;
  return letter;
}

}  // namespace
}  // namespace dorvane

uint32_t DorvaneInit() noexcept {
  return 0;
}

uint32_t dorvane::RecognisePage(const PageJob& job) noexcept {
  const CPage& page = *CPageRef(job.page, 0).page;
  const std::string name = std::filesystem::path(page.GetPathName()).filename();
  if (name[0] == 'x' && page.GetPage() == 1) {
    return static_cast<uint32_t>(HostResult::kFault);
  }
  for (int32_t i = 0; i < page.OCRZoneCount(); ++i) {
    const HostRect& box = page.OCRZone(i).box;
    const bool is_doubtful = name[0] == 'd';
    LETTER letter = MakeLetter(static_cast<char16_t>(name[0]), box, is_doubtful);
    job.letters->insertAltern(&letter.alternatives, &letter.alternative_count, 0, u"é", 0);
    job.letters->AddLetter(letter);
    const auto number = static_cast<char16_t>(u'1' + page.GetPage());
    job.letters->AddLetter(MakeLetter(number, box, is_doubtful));
    job.letters->AddLineEnd();
  }
  return 0;
}

uint32_t DorvaneQuit() noexcept {
  return 0;
}
