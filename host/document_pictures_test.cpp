// What is read in photographs, told by a host that knows where they are.
#include <gtest/gtest.h>

#include "hostkit/host_setup.h"
#include "hostkit/page_pictures.h"
#include "testkit/read_page.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

class KnownPhotographs : public PagePictures {
 public:
  explicit KnownPhotographs(std::vector<HostRect> photographs)
      : photographs_(std::move(photographs)) {}

  std::vector<HostRect> Photographs(const PictureCorners& /*corners*/,
                                    HostPoint /*size*/) override {
    if (photographs_.empty()) throw std::runtime_error("can't tell");
    return photographs_;
  }
  PagePicture Part(const PictureCorners& /*corners*/, HostPoint /*size*/,
                   std::span<const HostRect> /*text*/) override {
    return {};
  }

 private:
  const std::vector<HostRect> photographs_;
};

// A caption may stand between two photographs that touch, and a number on one.
TEST(DocumentPictures, OnlyTextIsReadInPhotographs) {
  SetHostDataFolder(DORVANE_SOURCE_DIR "/data");
  constexpr char kText[] = "The harbour of the old town\nwas built by hand";
  constexpr char kMarks[] = "x z n r v";
  constexpr char kCaption[] = "Boats in winter\nB4";
  const testkit::TextPage page =
      testkit::DrawPage({.width = 400, .height = 300}, {{.runs = {{kText}}},
                                                        {.runs = {{kMarks}}, .top = 100},
                                                        {.runs = {{kCaption}}, .top = 150},
                                                        {.runs = {{kMarks}}, .top = 200}});
  const HostRect lower_half = {0, 450, page.image.width, page.image.height};
  const struct {
    const char* what;
    std::vector<HostRect> photographs;
    bool has_marks;
  } cases[] = {
      {"a photograph", {lower_half}, false},
      {"elsewhere", {{0, 0, page.image.width, 40}}, true},
      {"photographs can't be told", {}, true},
  };
  for (const auto& [what, photographs, has_marks] : cases) {
    SCOPED_TRACE(what);
    HostPage host_page(testkit::ScanOf(page.image, page.dpi));
    host_page.EnableLanguage(HostLanguage::kEnglish);
    host_page.AddZone(host_page.Area());
    KnownPhotographs pictures(photographs);
    CLetterCont letters;
    PageJob job = PictureJob(host_page, &letters);
    job.pictures = &pictures;
    const std::string text = testkit::TakeReading(RecognisePage(job), letters, host_page).text;
    EXPECT_NE(text.find("harbour"), std::string::npos) << text;
    EXPECT_NE(text.find("Boats in winter"), std::string::npos) << text;
    EXPECT_NE(text.find("B4"), std::string::npos) << text;
    EXPECT_EQ(text.find('z') != std::string::npos, has_marks) << text;
  }
  DorvaneQuit();
}

}  // namespace
}  // namespace dorvane
