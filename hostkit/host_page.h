// What a program that is the host works with: it opens a file, makes zones on its pages, hands each
// page to the module and reads the letters back.
//
//   ImageFile file(path);
//   for (int32_t i = 0; i < file.PageCount(); ++i) {
//     HostPage page(file.ReadPage(i), path, i);
//     page.EnableLanguage(HostLanguage::kEnglish);
//     page.AddZone(page.Area());
//     CLetterCont letters;
//     const uint32_t result =
//         DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0);
//     if (result == 0) {
//       std::cout << TextOf(letters);
//     } else {  // see HostResult; kStartFailed where data/ isn't found
//       std::cerr << path << ": " << std::hex << result << '\n';
//     }
//   }
//
// Coordinates in this header are those of the image file, whatever size the engine's image has.
#ifndef DORVANE_HOSTKIT_HOST_PAGE_H_
#define DORVANE_HOSTKIT_HOST_PAGE_H_

#include <array>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostkit/host_api.h"
#include "hostkit/image_file.h"

#pragma GCC visibility push(default)

namespace dorvane {

class HostPage final : public CPage {
 public:
  // A scan with fewer `bits` than its rows need makes a page without an image, which isn't read.
  explicit HostPage(PageScan scan, std::string path = {}, int32_t number = 0);
  ~HostPage() override;

  // Another scan of the same page. Zones and languages stay.
  void SetScan(PageScan scan);

  PageHandle Handle() const { return static_cast<const CPage*>(this); }
  HostRect Area() const;  // the whole page

  // Adds a text zone for the engine; null when no part of it lies on the page, or when it has more
  // than 65,535 rectangles there. The zone may be changed afterwards, to stand for a picture, say.
  CZone* AddZone(HostRect area, uint32_t character_set = kCharacterSetAll);
  CZone* AddZone(std::span<const HostRect> rectangles, uint32_t character_set = kCharacterSetAll);

  // A set for the zones of this page; several are joined with |. A page has room for 31.
  uint32_t AddCharacterSet(std::u16string_view characters);
  std::u16string CharactersOf(uint32_t character_set) const;  // in rising order

  void EnableLanguage(HostLanguage language);

  const IMG_INFO& ImageInfo() const { return image_.info(); }  // of the engine's image
  HostRect ToFile(HostRect box) const;                         // from there
  PictureCorners CornersInFile(const PictureCorners& corners) const;
  double SizeOnPaper() const { return scan_.size_on_paper; }
  bool IsLevel() const { return scan_.is_level; }
  double Slope() const { return scan_.slope; }  // as in a PageScan
  std::optional<bool> HasRows() const { return scan_.has_rows; }
  bool HasLines() const { return scan_.has_lines; }
  bool HadUprightLines() const { return scan_.had_upright_lines; }  // these were left out
  bool IsDamaged() const { return scan_.is_damaged; }  // a part of it is missing in its file
  int32_t Quarters() const { return scan_.quarters; }
  // On the engine's image, where they are blank.
  const std::vector<HostRect>& Photographs() const { return photographs_; }
  const std::vector<HostRect>& TextBoxes() const { return text_boxes_; }  // see PageScan

  int32_t GetPage() const override { return number_; }
  const char* GetPathName() const override { return path_.empty() ? nullptr : path_.c_str(); }
  LanguageFlags GetEnabledLanguages() const override { return languages_; }
  int32_t OCRZoneCount() const override { return static_cast<int32_t>(zones_.size()); }
  const CZone& OCRZone(int32_t index) const override;
  HostImage* GetImage(int32_t image_index) override;

 private:
  struct ZoneRecord {
    CZone zone = {};
    std::vector<HostRect> rectangles;
  };

  HostPoint PictureSize() const;  // that the engine's image was made from

  PageScan scan_;  // without its bits, which the image has
  HostImage image_ = {{}, {}};
  std::vector<HostRect> photographs_, text_boxes_;
  std::string path_;
  int32_t number_;
  std::array<uint32_t, kHostLanguageCount> languages_ = {};
  std::deque<ZoneRecord> zones_;  // stay where they are while others are added
  std::vector<std::u16string> character_sets_;
};

// As Leptonica has it, with 1 bit a pixel.
PixPointer InkOf(const HostImage& image);

// The module gives some characters as unknown, with the one that is printed beside it: ¾ and ÷.
char16_t PrintedCharacter(CLetterCont& letters, const LETTER& letter);

// The page's text in UTF-8, each of its lines ended by '\n'. Empty lines stand between paragraphs
// where letters tell of them.
std::string TextOf(CLetterCont& letters);

struct ReadLetter {
  std::string text;
  HostRect box;
  int32_t zone;
  int32_t confidence;  // percent, 100 = certain; 0 for a character that was not recognised
  bool verified;       // a dictionary knows its word, or the page had no checker
  bool ends_line;
  std::vector<std::string> alternatives;
};
std::vector<ReadLetter> LettersOf(CLetterCont& letters, const HostPage& page);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_HOST_PAGE_H_
