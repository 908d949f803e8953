// One page on its way through the engine: the image and the zones in, the text out and into the
// host's letters.
#ifndef DORVANE_HOST_PAGE_DRIVER_H_
#define DORVANE_HOST_PAGE_DRIVER_H_

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "engine/prep/prep_options.h"
#include "host/document_output.h"
#include "host/streams.h"
#include "host/upright_page.h"
#include "host/veld_letters.h"
#include "hostkit/host_api.h"
#include "hostkit/page_pictures.h"

namespace dorvane {

struct HostImageDeleter {
  void operator()(uint8_t* bits) const { kHostFree(bits); }
};

// What the host gives for a page.
struct PageJob {
  PageHandle page;
  WordChecker* checker;  // null for none
  ProgressCallback callback;
  void* context;
  CLetterCont* letters;  // may be null for a document
  bool has_dots;         // printed by a dot matrix

  DocumentOutput* document = nullptr;      // takes the page, too
  CLetterCont* other_alphabets = nullptr;  // lines of its page, see TakeLinesOfOtherAlphabets
  double size_on_paper = 1;                // of the document's page: PageScan::size_on_paper
  PagePictures* pictures = nullptr;        // null: only the engine's image

  LettersFor letters_for = LettersFor::kHost;

  // The engine turns the page upright and looks for its zones itself, whatever those of the host.
  bool finds_zones = false;
  bool drops_noise = false;           // what was read where there's hardly any text
  bool is_level = false;              // then it isn't straightened, whatever slopes on it
  double slope = 0;                   // that of its lines in radians, if the page can't tell it
  std::optional<bool> has_rows = {};  // false: it lies on its side; nothing: the engine looks
  bool has_lines = true;              // false: nothing on it is worth being turned upright
  // Places on its image that are blank for reading. Text isn't looked for across them.
  std::vector<HostRect> photographs = {};
  std::vector<HostRect> text_boxes = {};  // the text on each belongs together
  // Turns the page by half where it comes from, and tells anew how it looks: places that were found
  // upside down aren't quite those of an upright page. Without it the engine turns the image.
  std::function<void(PageJob& job)> turn_over = {};
};

// For pages whose zones are looked for: small print reads better once it's level, and rules are
// only found where they are nearly so.
PrepOption OptionToLevel(bool is_level);

// Of the page that has just been loaded, as a PageJob tells it.
void ExpectSlope(double slope);

// Owns what a page needs outside the engine, so that it's released whatever becomes of Run. After
// an exception or a fault in Run the engine must be stopped.
class PageDriver {
 public:
  explicit PageDriver(const PageJob& job) : job_(job), settings_(kGetSID()) {}
  ~PageDriver() { kSetSID(settings_); }
  PageDriver(const PageDriver&) = delete;
  PageDriver& operator=(const PageDriver&) = delete;

  // A HostResult, or the host's answer that stopped the page.
  uint32_t Run();

 private:
  uint32_t ReadPage(CPage& page, bool is_new_session);
  uint32_t LoadTurned(CPage& page, PageWay way);
  uint32_t FindZones(PrepOption turn);
  void AddPhotographs();
  uint32_t Recognise();
  uint32_t Analyse();
  HostResult LoadPageImage(CPage& page);
  HostResult GetHostImage(CPage& page);
  HostResult GetPageText();
  HostResult MakeLetters(const CPage& page);
  void CheckLetters(const CPage& page);

  PageJob job_;
  PageWay way_ = PageWay::kAsItCame;
  const int32_t settings_;  // of the host, which the page's image needs to change
  IMG_INFO image_info_ = {};
  std::unique_ptr<uint8_t, HostImageDeleter> image_;
  CLetterCont letters_;  // of this page alone, until they join those of the job
  CIoBufferObj text_;
};

// Reads a page, whatever goes wrong in it. The answer is that of DorvaneRec.
uint32_t RecognisePage(const PageJob& job) noexcept;

}  // namespace dorvane

#endif  // DORVANE_HOST_PAGE_DRIVER_H_
