#include "scanpdf/scan_pdf.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "hostkit/host_text.h"
#include "scanpdf/blank_font.h"
#include "scanpdf/pdf_data.h"
#include "scanpdf/words_in_file.h"

namespace dorvane {
namespace {

// Of the picture as it's shown. A file may say anything: this is what the page was read at.
HostPoint PixelsPerInch(const HostPage& page) {
  constexpr double kStep = 100;  // from the middle, as photographs differ from place to place
  const IMG_INFO& info = page.ImageInfo();
  const double x = info.width / 2.0, y = info.height / 2.0;
  const PictureCorners places =
      page.CornersInFile({{{x, y}, {x + kStep, y}, {x, y + kStep}, {x, y}}});
  const auto resolution = [&](PicturePoint place, int32_t on_image) {
    const double length = std::hypot(place.x - places[0].x, place.y - places[0].y);
    return std::max(
        static_cast<int32_t>(std::lround(length / kStep * on_image / page.SizeOnPaper())), 1);
  };
  const int32_t x_resolution = resolution(places[1], info.x_resolution);
  const int32_t y_resolution = resolution(places[2], info.y_resolution);
  const bool is_on_its_side =
      std::abs(places[1].x - places[0].x) < std::abs(places[1].y - places[0].y);
  return is_on_its_side ? HostPoint{y_resolution, x_resolution}
                        : HostPoint{x_resolution, y_resolution};
}

// A PDF measures in points, from the lower left corner.
class Paper {
 public:
  Paper(const ShownPicture& shown, HostPoint pixels_per_inch) {
    constexpr double kPointsPerInch = 72;
    width_ = shown.times_smaller * shown.picture.width;
    height_ = shown.times_smaller * shown.picture.height;
    if (IsTurned(shown.picture)) std::swap(width_, height_);
    x_scale_ = kPointsPerInch / pixels_per_inch.x;
    y_scale_ = kPointsPerInch / pixels_per_inch.y;
  }

  double Width() const { return width_ * x_scale_; }
  double Height() const { return height_ * y_scale_; }

  // From pixels of the file, as it's shown.
  PicturePoint At(PicturePoint point) const {
    return {point.x * x_scale_, (height_ - point.y) * y_scale_};
  }

  // Puts the picture on all of the paper, the way up that its file tells.
  std::string Placement(const StoredPicture& picture) const {
    const auto corner = [&](double right, double down) {
      if (IsTurned(picture)) std::swap(right, down);
      const int way = picture.orientation % 4;
      if (way == 2 || way == 3) right = 1 - right;
      if (way == 3 || way == 0) down = 1 - down;
      return At({right * width_, down * height_});
    };
    const PicturePoint start = corner(0, 1), end = corner(1, 1), top = corner(0, 0);
    return Printed("%.3f %.3f %.3f %.3f %.3f %.3f cm", end.x - start.x, end.y - start.y,
                   top.x - start.x, top.y - start.y, start.x, start.y);
  }

 private:
  static bool IsTurned(const StoredPicture& picture) { return picture.orientation > 4; }

  double width_, height_;  // of the picture, in pixels of the file
  double x_scale_, y_scale_;
};

// Readers take a word apart whose letters stand one above the other, be it by half a point, and mix
// the words of lines that aren't level. So a word of such a line lies level itself, and as high as
// the line's middle if that's near: then it still lies over its print.
WordInFile LevelOnPaper(WordInFile word, const Paper& paper) {
  constexpr double kNear = 0.35;  // of the font's height
  PicturePoint &start = word.start, &end = word.end, &top = word.top;
  for (PicturePoint* point : {&start, &end, &top, &word.middle}) *point = paper.At(*point);
  const double x = end.x - start.x, y = end.y - start.y;
  const double height = std::hypot(top.x - start.x, top.y - start.y);
  const auto level = [height](double from, double to, double middle) {
    const double own = (from + to) / 2;
    return own + std::clamp(middle - own, -kNear * height, kNear * height);
  };
  if (std::abs(x) >= std::abs(y)) {
    start.y = end.y = level(start.y, end.y, word.middle.y);
    top = {start.x, start.y + std::copysign(height, x)};
  } else {
    start.x = end.x = level(start.x, end.x, word.middle.x);
    top = {start.x - std::copysign(height, y), start.y};
  }
  return word;
}

// Browsers only see a new line where it's at least a unit of the matrix away, which is half of the
// font's height here: where a page slopes, the next line may begin not much lower.
std::string TextObject(const std::vector<WordInFile>& words) {
  constexpr int kHidden = 3, kUnits = 2;
  std::string text = Printed("BT %d Tr /F %d Tf\n", kHidden, kUnits);
  for (const WordInFile& word : words) {
    const PicturePoint &start = word.start, &end = word.end, &top = word.top;
    const double width = kUnits * kBlankLetterWidth * static_cast<double>(word.text.size());
    text += Printed("%.4f %.4f %.3f %.3f %.2f %.2f Tm <", (end.x - start.x) / width,
                    (end.y - start.y) / width, (top.x - start.x) / kUnits,
                    (top.y - start.y) / kUnits, start.x, start.y);
    for (const char16_t letter : word.text) text += Printed("%04X", unsigned{letter});
    text += "0020> Tj\n";
  }
  return text + "ET";
}

// By how much readers turn the page clockwise, so that its lines run to the right.
int TurnOf(const std::vector<WordInFile>& words) {
  double x = 0, y = 0;
  for (const WordInFile& word : words) {
    x += word.end.x - word.start.x;
    y += word.end.y - word.start.y;
  }
  if (std::abs(x) >= std::abs(y)) return x < 0 ? 180 : 0;
  return y < 0 ? 270 : 90;
}

}  // namespace

ScanPdf::ScanPdf(std::ostream& stream, std::string_view title, std::string_view language)
    : stream_(stream), title_(ToUtf16(title)), language_(language) {
  pdf_.WriteTo(stream_);
}

void ScanPdf::AddPage(const ShownPicture& shown, const HostPage& page, CLetterCont& letters) {
  if (font_ == 0) {
    pdf_.Start("1.5", language_);
    font_ = PutBlankFont(pdf_);
  }
  const Paper paper(shown, PixelsPerInch(page));
  std::vector<WordInFile> words = WordsInFile(letters, page);
  for (WordInFile& word : words) word = LevelOnPaper(std::move(word), paper);
  const int32_t image = images_.Put(shown.picture);
  const int32_t content = PutDeflated(
      pdf_, "", "q " + paper.Placement(shown.picture) + " /Scan Do Q\n" + TextObject(words));
  pdf_.AddPage(
      PutObject(pdf_, Printed("/Type /Page /Parent %d 0 R /MediaBox [0 0 %.2f %.2f] /Rotate %d\n"
                              "/Contents %d 0 R\n"
                              "/Resources << /Font << /F %d 0 R >> /XObject << /Scan %d 0 R >> >>",
                              PdfObjects::kPageTree, paper.Width(), paper.Height(), TurnOf(words),
                              content, font_, image)));
}

void ScanPdf::Finish() {
  if (font_ == 0) return;
  pdf_.Finish({.information = pdf_.NewNumber(), .title = title_});
}

}  // namespace dorvane
