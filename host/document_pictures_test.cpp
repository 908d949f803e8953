// What is read in photographs, told by a host that knows where they are.
#include <gtest/gtest.h>

#include "hostkit/host_setup.h"
#include "hostkit/page_pictures.h"
#include "testkit/read_page.h"
#include "testkit/source_path.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

// Answers with the list it was built with, whatever corners and size it is asked about, so the
// test alone decides what counts as a photograph.
class KnownPhotographs : public PagePictures {
 public:
  explicit KnownPhotographs(std::vector<HostRect> photographs)
      : photographs_(std::move(photographs)) {}

  std::vector<HostRect> Photographs(const PictureCorners& /*corners*/,
                                    HostPoint /*size*/) override {
    // An empty list becomes an exception: this plays a host that fails to tell, not a page without
    // photographs. The last case of OnlyTextIsReadInPhotographs rests on it, and expects the page
    // to be read with its marks all the same.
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

// Reads the page in English as one zone over its whole area, with the given rectangles as the
// host's answer, and gives back the text. The job holds pointers to `pictures` and `letters`, so
// both have to live until RecognisePage returns.
std::string TextOf(const testkit::TextPage& page, const std::vector<HostRect>& photographs) {
  HostPage host_page(testkit::ScanOf(page.image, page.dpi));
  host_page.EnableLanguage(HostLanguage::kEnglish);
  host_page.AddZone(host_page.Area());
  KnownPhotographs pictures(photographs);
  CLetterCont letters;
  PageJob job = PictureJob(host_page, &letters);
  job.pictures = &pictures;
  return testkit::TakeReading(RecognisePage(job), letters, host_page).text;
}

// A caption may stand between two photographs that touch, and a number on one.
TEST(DocumentPictures, OnlyTextIsReadInPhotographs) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr char kText[] = "The harbour of the old town\nwas built by many hands";
  // The letter 'z' stands in these marks and in neither of the other texts, so a single 'z' in the
  // result tells that marks were read.
  constexpr char kMarks[] = "x z n r v";
  constexpr char kCaption[] = "Boats in winter\nB4";
  const testkit::TextPage page =
      testkit::DrawPage({.width = 400, .height = 300}, {{.runs = {{kText}}},
                                                        {.runs = {{kMarks}}, .top = 100},
                                                        {.runs = {{kCaption}}, .top = 150},
                                                        {.runs = {{kMarks}}, .top = 200}});
  const HostRect lower_half = {0, 450, page.image.width, page.image.height};
  // The middle of the first block's width: a photograph that ends here cuts through the lines of
  // text instead of holding them whole.
  const int32_t in_the_text = page.Boxes(&testkit::TrueChar::block)[0].MiddleX();
  const struct {
    const char* what;
    std::vector<HostRect> photographs;
    bool has_marks;
  } cases[] = {
      {"a photograph", {lower_half}, false},
      {"paper in the shade", {{0, 0, in_the_text, page.image.height}}, true},
      {"elsewhere", {{0, 0, page.image.width, 40}}, true},
      {"photographs can't be told", {}, true},
  };
  for (const auto& [what, photographs, has_marks] : cases) {
    SCOPED_TRACE(what);
    const std::string text = TextOf(page, photographs);
    EXPECT_NE(text.find("harbour"), std::string::npos) << text;
    EXPECT_NE(text.find("Boats in winter"), std::string::npos) << text;
    EXPECT_NE(text.find("B4"), std::string::npos) << text;
    // One row of marks stands above the caption and one below it. The first case passes only if
    // both rows are gone, while "B4" between them has to be there.
    EXPECT_EQ(text.find('z') != std::string::npos, has_marks) << text;
  }
  DorvaneQuit();
}

// As receipts are, in uneven light.
TEST(DocumentPictures, AListOfShortLinesIsNoPhotograph) {
  SetHostDataFolder(testkit::SourcePath("data"));
  const testkit::TextPage page = testkit::DrawPage(
      {.width = 400, .height = 300}, {{.runs = {{"Tea\nJam\nOil\nEgg\nHam\nx z n r v"}}}});
  // The photograph covers the whole page, yet the marks in the last line have to stay, though the
  // test above expects the same marks to be dropped from its lower half.
  const std::string text = TextOf(page, {{0, 0, page.image.width, page.image.height}});
  EXPECT_NE(text.find('z'), std::string::npos) << text;
  DorvaneQuit();
}

// Without them, the columns would end where both have a blank place.
TEST(Photographs, ColumnsGoOnBesideThem) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr char kText[] =
      "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
      "thing forgotten. People walked across.";
  constexpr double kWidth = 180, kSecond = 200;
  const testkit::TextPage page =
      testkit::DrawPage({.width = 420, .height = 300, .margin = 20},
                        {{.runs = {{kText}}, .width = kWidth},
                         {.runs = {{"Boats in winter"}}, .top = 160, .width = kWidth},
                         {.runs = {{kText}}, .left = kSecond, .width = kWidth},
                         {.runs = {{kText}}, .left = kSecond, .top = 180, .width = kWidth}});
  const std::vector<Rect> blocks = page.Boxes(&testkit::TrueChar::block);
  HostPage host_page(testkit::ScanOf(page.image, page.dpi));
  host_page.EnableLanguage(HostLanguage::kEnglish);
  host_page.AddZone(host_page.Area());
  // Tells whether the left column is read to its end first: true if its caption comes before the
  // text of the right column.
  const auto read = [&](std::vector<HostRect> photographs) {
    CLetterCont letters;
    PageJob job = PictureJob(host_page, &letters);
    job.photographs = std::move(photographs);
    const std::string text = testkit::TakeReading(RecognisePage(job), letters, host_page).text;
    // The left column opens with "The river" too, at position 0 of the text. The search from 1
    // passes over it and finds the right column's.
    const size_t caption = text.find("Boats"), second = text.find("The river", 1);
    EXPECT_NE(caption, std::string::npos) << text;
    EXPECT_NE(second, std::string::npos) << text;
    return caption < second;
  };
  constexpr int32_t kMargin = 10;
  // The strip between two blocks of a column, as wide as the upper block and 10 pixels away from
  // either.
  const auto between = [&](const Rect& above, const Rect& below) {
    return HostRect{above.left, above.bottom + kMargin, above.right, below.top - kMargin};
  };
  // Without photographs the caption is expected after the start of the right column. This shows
  // that it's the rectangles of the next line that change the order.
  EXPECT_FALSE(read({}));
  // The blocks come in the order in which they were drawn: 0 and 1 are the left column, 2 and 3
  // the right one.
  EXPECT_TRUE(read({between(blocks[0], blocks[1]), between(blocks[2], blocks[3])}));
  DorvaneQuit();
}

TEST(Photographs, CaptionsStandBetweenThem) {
  SetHostDataFolder(testkit::SourcePath("data"));
  constexpr int32_t kGap = 3;  // pixels between a caption and a photograph
  const testkit::TextPage page =
      testkit::DrawPage({.width = 400, .height = 300, .margin = 20},
                        {{.runs = {{"The old quay at low tide"}}, .top = 90},
                         {.runs = {{"Boats drawn up for winter"}}, .top = 180}});
  const std::vector<Rect> captions = page.Boxes(&testkit::TrueChar::block);
  // The left edge of the text serves as the margin on all four sides of the photographs.
  const int32_t left = captions[0].left, right = page.image.width - left;
  HostPage host_page(testkit::ScanOf(page.image, page.dpi));
  host_page.EnableLanguage(HostLanguage::kEnglish);
  host_page.AddZone(host_page.Area());
  CLetterCont letters;
  PageJob job = PictureJob(host_page, &letters);
  // Three photographs, one above the other, fill the page from margin to margin and leave just the
  // two captions free, with 3 pixels above and below each.
  job.photographs = {{left, left, right, captions[0].top - kGap},
                     {left, captions[0].bottom + kGap, right, captions[1].top - kGap},
                     {left, captions[1].bottom + kGap, right, page.image.height - left}};
  const std::string text = testkit::TakeReading(RecognisePage(job), letters, host_page).text;
  EXPECT_NE(text.find("The old quay at low tide"), std::string::npos) << text;
  EXPECT_NE(text.find("Boats drawn up for winter"), std::string::npos) << text;
  DorvaneQuit();
}

}  // namespace
}  // namespace dorvane
