#include "pagescan/page_scan.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>

#include "pagescan/book_spine.h"
#include "pagescan/chart_bars.h"
#include "pagescan/coloured_ink.h"
#include "pagescan/dashed_frames.h"
#include "pagescan/discs.h"
#include "pagescan/dot_screen.h"
#include "pagescan/dotted_panels.h"
#include "pagescan/even_ground.h"
#include "pagescan/even_light.h"
#include "pagescan/faint_print.h"
#include "pagescan/focus.h"
#include "pagescan/folds.h"
#include "pagescan/grain.h"
#include "pagescan/highlights.h"
#include "pagescan/ink.h"
#include "pagescan/light_letters.h"
#include "pagescan/light_print.h"
#include "pagescan/lost_rows.h"
#include "pagescan/page_bend.h"
#include "pagescan/page_overview.h"
#include "pagescan/page_photographs.h"
#include "pagescan/page_resolution.h"
#include "pagescan/pale_print.h"
#include "pagescan/panels.h"
#include "pagescan/picture_boxes.h"
#include "pagescan/print_size.h"
#include "pagescan/restored_print.h"
#include "pagescan/scaling.h"
#include "pagescan/scan_watch.h"
#include "pagescan/sheet.h"
#include "pagescan/specks.h"
#include "pagescan/steep_page.h"
#include "pagescan/table_rules.h"
#include "pagescan/upright_lines.h"
#include "pagescan/upside_down.h"
#include "pagescan/whole_letters.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

bool IsPlainOneBit(Pix* picture) {
  return pixGetDepth(picture) == 1 && pixGetColormap(picture) == nullptr;
}

// Many programs write a page in black and white as one in greys.
bool IsBlackAndWhite(Pix* grey) {
  const PixRows rows(grey);
  const int32_t words = pixGetWidth(grey) / 4;  // the last few pixels of a row are like others
  for (int32_t y = 0; y < pixGetHeight(grey); ++y) {
    uint32_t other_greys = 0;  // each of their bytes has two bits side by side that differ
    for (int32_t i = 0; i < words; ++i) other_greys |= (rows[y][i] ^ rows[y][i] >> 1) & 0x7F7F7F7F;
    if (other_greys != 0) return false;
  }
  return true;
}

PlaceInFile& PlaceOf(Pix* picture, PageScan* scan) {
  if (!scan->place) scan->place = {{}, pixGetWidth(picture), pixGetHeight(picture)};
  return *scan->place;
}

// Goes on with what the page's picture became.
void Replace(PixPointer* picture, MovedPicture by, PageScan* scan) {
  PlaceInFile& place = PlaceOf(picture->get(), scan);
  place.to_file = by.to_former.Then(place.to_file);
  *picture = std::move(by.picture);
}

void CopyBits(Pix* ink, PageScan* scan) {
  pixSetPadBits(ink, 0);
  const size_t words_per_row = static_cast<size_t>(pixGetWpl(ink));
  scan->width = pixGetWidth(ink);
  scan->height = pixGetHeight(ink);
  scan->row_bytes = static_cast<int32_t>(4 * words_per_row);
  const size_t words = words_per_row * static_cast<size_t>(scan->height);
  scan->bits.resize(4 * words);
  const l_uint32* const from = pixGetData(ink);
  uint8_t* const to = scan->bits.data();
  for (size_t i = 0; i < words; ++i) {
    const uint32_t first_pixel_first = __builtin_bswap32(from[i]);
    std::memcpy(to + 4 * i, &first_pixel_first, 4);
  }
}

// Blurred print is sharpened later, which would make lines of any steps in its light.
struct LitPicture {
  PixPointer even;
  bool is_blurred;
};
LitPicture InEvenLight(Pix* grey, const PaperLight& light) {
  PixPointer even = EvenlyLit(grey, light);
  const bool is_blurred = IsBlurred(even.get());
  if (is_blurred) even = EvenlyLit(grey, light, LightChange::kGradually);
  return {std::move(even), is_blurred};
}

// Fax machines leave out every other row, or send twice as many, which no measure of letters knows
// of. Very long ones stay so.
void MakePixelsOfFaxSquare(PixPointer* picture, Resolution* stated, PageScan* scan) {
  if (!IsOfFax(*stated)) return;
  const int32_t across = stated->x < stated->y ? 2 : 1, down = 3 - across;
  const double width = pixGetWidth(picture->get()), height = pixGetHeight(picture->get());
  if (std::max(across * width, down * height) > kLongestPageSide) return;
  const PictureMap to_former = PictureMap::OfCorners(
      across * width, down * height, {{{0, 0}, {width, 0}, {width, height}, {0, height}}});
  Replace(picture, {Scaled(Checked(pixClone(picture->get())), across, down), to_former}, scan);
  *stated = {across * stated->x, down * stated->y};
}

// A picture of 8 bits a pixel as a page of dark print on evenly lit paper.
PixPointer DarkPrintOnPaper(PixPointer picture, bool is_cut_out, PageScan* scan) {
  picture = WellExposed(std::move(picture));
  if (IsLightOnDark(picture.get())) picture = Checked(pixInvert(nullptr, picture.get()));
  PagePhotographs photographs(picture.get(), is_cut_out);
  picture = WithoutDots(std::move(picture));
  scan->text_boxes.clear();
  LightenFolds(picture.get());
  RemoveTableRules(picture.get());
  CheckScanWatch();
  const bool may_have_grounds = MayHaveGrounds(picture.get());
  PaperLight light = LightOf(picture.get());
  const bool has_shadows = light.is_uneven;
  if (may_have_grounds) {
    std::vector<ShapeBox> highlights;
    picture = WithoutHighlights(std::move(picture), &highlights);
    photographs.LeaveOut(highlights);
    if (!highlights.empty()) light = LightOf(picture.get());
  }
  PixPointer as_lit;
  if (has_shadows || light.has_grounds) as_lit = Checked(pixClone(picture.get()));
  // A panel is told by its grey, which means nothing in the shade.
  if (has_shadows) {
    picture = InEvenLight(picture.get(), light).even;
    RemoveTableRules(picture.get());  // the shade hid some
  }
  const Pix* const with_panels = picture.get();
  if (may_have_grounds) {
    std::vector<ShapeBox> panels;
    picture = WithoutPanels(std::move(picture), PanelPrint::kAny, &panels);
    photographs.LeaveOut(panels);
    scan->text_boxes.insert(scan->text_boxes.end(), panels.begin(), panels.end());
  }
  if (has_shadows || picture.get() != with_panels) light = LightOf(picture.get());
  CheckScanWatch();
  auto [even, is_blurred] = InEvenLight(picture.get(), light);
  std::optional<PrintOnGrounds> print;
  if (as_lit) print.emplace(std::move(as_lit));
  if (print) {
    const std::vector<ShapeBox> panels = print->DarkenOnPanels(even.get());
    scan->text_boxes.insert(scan->text_boxes.end(), panels.begin(), panels.end());
  }
  picture = std::move(even);
  CheckScanWatch();
  SettlePalePrint(picture.get());
  if (print) print->DarkenLarge(picture.get());  // what is pale beside it has gone
  print.reset();
  picture = WithoutStrongGrain(std::move(picture));
  if (is_blurred) SharpenPrint(picture.get());
  scan->photographs = photographs.LeavePrintAlone(picture.get());
  return picture;
}

// The steps stand in this order for a reason:
//  - Rows that a fax lost are filled before anything looks at its letters, which they cut in two.
//  - The overview shows the page as it came. What else lies around a photographed sheet is neither
//    its paper nor its ink, so the sheet is cut out before its light is measured.
//  - A stamp over print looks like a picture around it, and goes before pictures do.
//  - Bars of charts join what they cross, so they go before anything is told by its shapes.
//  - Lines are made level and straight before print is measured: the shapes of steep letters have
//    other heights.
//  - Dust and dashed frames are told by their size beside that of the print.
//  - Enlarging comes last, as it takes the size of the print, and makes large specks of small ones.
class ScanMaker {
 public:
  explicit ScanMaker(PixPointer picture)
      : picture_(std::move(picture)),
        stated_(StatedResolution(pixGetXRes(picture_.get()), pixGetYRes(picture_.get()))),
        came_in_greys_(!IsPlainOneBit(picture_.get())) {
    if (!came_in_greys_) return;
    picture_ = Grey(OnWhitePaper(std::move(picture_)));
    is_grey_ = !IsBlackAndWhite(picture_.get());
    if (!is_grey_) picture_ = DarkerThan(picture_.get(), UINT8_MAX);
  }

  PageScan Make(PixPointer* overview, const ReadColours& read_colours, PageNotUpright not_upright) {
    if (!is_grey_) FillLostRows(picture_.get());
    if (overview != nullptr) *overview = OverviewOf(picture_.get());
    if (not_upright == PageNotUpright::kIsTurned && SeemsUpsideDown(picture_.get())) {
      scan_.quarters = 2;
      picture_ = Checked(pixRotateOrth(picture_.get(), scan_.quarters));
    }
    MakePixelsOfFaxSquare(&picture_, &stated_, &scan_);
    if (is_grey_) {
      sheet_ = CutOutPage();
      picture_ = DarkPrintOnPaper(std::move(picture_), sheet_.has_value(), &scan_);
    } else {
      ClearAroundSheet(picture_.get());
      TellPrintFromDots(picture_.get());
    }
    CheckScanWatch();
    FindInkOfPage();
    if (is_grey_ && read_colours) TellInksByColour(read_colours);
    if (RemovePicturesAroundPrint(ink_.get(), picture_.get())) shapes_ = ShapeBoxes(ink_.get());
    if (TurnLettersOnDiscs(shapes_, ink_.get(), picture_.get())) FindInkAndShapes();

    CheckScanWatch();
    const SheetSize sheet = LayLevel();
    if (came_in_greys_) Flatten();
    const PrintSizes print = is_grey_ ? MeasureGreyPrint() : CleanAndMeasure();
    // Words may lie on a ground of dots.
    if (!scan_.has_lines) scan_.has_lines = DirectionOfLines(shapes_).has_value();
    // On a page that lies on its side, leaders stand upright.
    Pix* const even = is_grey_ ? picture_.get() : nullptr;
    if (scan_.has_rows.value_or(false)) {
      RemoveDashedFrames(shapes_, print.text, ink_.get(), even);
      scan_.had_upright_lines = RemoveUprightLines(shapes_, ink_.get(), even);
    }
    CheckScanWatch();
    if (is_grey_) RemoveSpecks(shapes_, print.text, ink_.get(), picture_.get());
    ScaleToRead(print, sheet);
    if (!is_grey_) TurnLightPrint(ink_.get(), print.text * scan_.y_scale);
    CopyBits(ink_.get(), &scan_);
    ScalePlaces();
    return std::move(scan_);
  }

 private:
  // Takes away what lies around a photographed sheet, or beyond the spine of a book. Answers the
  // corners of the sheet.
  std::optional<PictureCorners> CutOutPage() {
    constexpr uint32_t kTable = 0;  // as dark as one may be
    Pix* const picture = picture_.get();
    spine_ = FindSpine(picture);
    if (spine_) {
      LightenBeside(*spine_, picture);
      FillBeyond(*spine_, kTable, picture);
    }
    const std::optional<PictureCorners> corners = FindSheet(picture);
    if (corners) {
      MovedPicture sheet = SeenFromAbove(picture, *corners);
      if (IsLightOnDark(sheet.picture.get())) return std::nullopt;  // a table on a dark slide
      Replace(&picture_, std::move(sheet), &scan_);
    } else if (spine_) {
      FillBeyond(*spine_, spine_->paper, picture);
    }
    return corners;
  }

  // Even a picture in black and white is grey once it was turned or made smaller.
  void FindInk() {
    Pix* const picture = picture_.get();
    ink_ = IsPlainOneBit(picture) ? Checked(pixClone(picture)) : Ink(picture, ink_limits_);
  }

  void FindInkAndShapes() {
    FindInk();
    shapes_ = ShapeBoxes(ink_.get());
  }

  void FindInkOfPage() {
    FindInk();
    RemoveChartBars(ink_.get(), picture_.get());
    shapes_ = ShapeBoxes(ink_.get());
  }

  // Stamps hide rules and tables, and look like pictures: a page that had some is prepared anew.
  void TellInksByColour(const ReadColours& read_colours) {
    const std::vector<ShapeBox> places = PlacesOfCrossedInk(shapes_, ink_.get());
    if (places.empty()) return;
    PixPointer colours = read_colours();
    if (colours && scan_.quarters != 0) {
      colours = Checked(pixRotateOrth(colours.get(), scan_.quarters));
    }
    if (colours && sheet_) {
      colours = pixGetDepth(colours.get()) == 8 ? SeenFromAbove(colours.get(), *sheet_).picture
                                                : ColoursFromAbove(colours.get(), *sheet_);
    }
    // Those of a fax have other pixels.
    if (!colours || pixGetWidth(colours.get()) != pixGetWidth(picture_.get()) ||
        pixGetHeight(colours.get()) != pixGetHeight(picture_.get())) {
      return;
    }
    PixPointer picture = WithoutColouredStrokes(colours.get(), places);
    if (!picture) return;
    if (spine_ && !sheet_) {
      LightenBeside(*spine_, picture.get());
      FillBeyond(*spine_, spine_->paper, picture.get());
    }
    picture_ = DarkPrintOnPaper(std::move(picture), sheet_.has_value(), &scan_);
    FindInkOfPage();
  }

  // As nearly as those of a fax, with 204 to the inch across and 196 down the page.
  bool HasSquarePixels() const { return 20 * std::abs(stated_.x - stated_.y) <= stated_.x; }

  // Notes how the lines run.
  std::optional<LineDirection> LookAtLines() {
    constexpr double kLevel = 0.35 * kDegree;
    const std::optional<LineDirection> lines =
        HasSquarePixels() ? DirectionOfLines(shapes_) : std::nullopt;
    if (lines) {
      scan_.is_level = std::abs(lines->slope) < kLevel;
      scan_.slope = lines->slope;
      scan_.has_rows = lines->are_upright;
    }
    scan_.has_lines = !shapes_.empty() && (lines || !HasSquarePixels() || !StandInNoLines(shapes_));
    return lines;
  }

  // Steep lines are made level; answers the size of the sheet then.
  SheetSize LayLevel() {
    constexpr double kSteep = 12.5 * kDegree;  // the engine levels what slopes less
    const int32_t width = pixGetWidth(ink_.get()), height = pixGetHeight(ink_.get());
    const std::optional<LineDirection> lines = LookAtLines();
    if (!lines || std::abs(lines->slope) <= kSteep ||
        std::hypot(width, height) >= kLongestPageSide) {
      return {width, height};
    }
    scan_.photographs.clear();  // steep, they would cover what stands beside them
    scan_.text_boxes.clear();
    const SheetSize sheet = SheetWithin(picture_.get(), lines->slope);
    Replace(&picture_, Turned(picture_.get(), lines->slope), &scan_);
    scan_.slope = 0;
    FindInkAndShapes();
    return sheet;
  }

  // A page that lies on its side keeps its bend.
  void Flatten() {
    if (!scan_.has_rows.value_or(true)) return;
    const std::optional<PageBend> bend = FindBend(shapes_);
    if (!bend) return;
    PlaceOf(picture_.get(), &scan_).bend = bend;
    picture_ = Flattened(picture_.get(), *bend);
    scan_.slope = 0;
    for (std::vector<ShapeBox>* places : {&scan_.photographs, &scan_.text_boxes}) {
      for (auto& [left, top, width, height] : *places) {
        const PicturePoint middle = {left + width / 2.0, top + height / 2.0};
        top += static_cast<int32_t>(std::lround(bend->ToFlat(middle).y - middle.y));
      }
    }
    FindInkAndShapes();
    if (!scan_.has_rows) LookAtLines();
  }

  PrintSizes MeasureGreyPrint() {
    PrintSizes print = MeasurePrint(shapes_, ink_.get());
    if (HasBrokenLetters(shapes_, print)) {
      ink_limits_ = LimitsOfWholeLetters(picture_.get());
      FindInkAndShapes();
      print = MeasurePrint(shapes_, ink_.get());
    }
    return print;
  }

  // For scans in black and white, whose ink is all there is.
  PrintSizes CleanAndMeasure() {
    // Pixels high. Notes below larger print are told from pictures by being smaller yet.
    constexpr int32_t kSmallPrint = 12, kLargestBesideIt = 16, kSmallNotes = 11;
    Pix* const ink = ink_.get();
    PrintSizes print = MeasurePrint(shapes_, ink);
    if (RemoveDust(shapes_, ink)) print = MeasurePrint(shapes_, ink);
    if (print.text == 0) print = MeasureBrokenPrint(ink);
    const bool has_words = scan_.has_lines && print.largest > 0;  // noise and leaders have none
    const int32_t smallest = print.text <= kLargestBesideIt ? kSmallPrint : kSmallNotes;
    const bool has_notes = print.smallest > 0 && print.smallest <= smallest;
    has_small_print_ = has_words && print.text > 0 && (print.text <= kSmallPrint || has_notes);
    if (has_small_print_) return print;
    if (JoinDottedStrokes(ink)) shapes_ = ShapeBoxes(ink);
    if (!IsFaint(shapes_, print.text, ink)) return print;
    Thicken(ink);
    return MeasurePrint(ShapeBoxes(ink), ink);
  }

  // Gives the page a resolution at which its print is as large as the engine likes it. Its ink is
  // all that is left then.
  void ScaleToRead(const PrintSizes& print, const SheetSize& sheet) {
    constexpr int32_t kSmallText = 15;  // pixels high
    const Resolution resolution =
        PlausibleResolution(stated_, print, SheetResolution(sheet.width, sheet.height), is_grey_);
    Resolution even = EvenedResolution(resolution);
    if (is_grey_) even = RoomyResolution(even, pixGetWidth(ink_.get()), pixGetHeight(ink_.get()));
    scan_.size_on_paper = 1.0 * std::max(resolution.x, resolution.y) /
                          PaperResolution(stated_, resolution, sheet.width, sheet.height);
    if (even != resolution) {
      scan_.x_scale = 1.0 * even.x / resolution.x;
      scan_.y_scale = 1.0 * even.y / resolution.y;
      if (is_grey_ && scan_.x_scale > 1) {
        DarkenStops(shapes_, print.text, ink_.get(), picture_.get());
        if (print.text <= kSmallText) SharpenSmallPrint(ink_.get(), picture_.get());
      }
      picture_ = ScaledToPlain(std::move(picture_), scan_.x_scale, scan_.y_scale);
      RefuseLongSides(picture_.get());
      ink_ = IsPlainOneBit(picture_.get()) ? std::move(picture_)
                                           : InkOfPlain(picture_.get(), ink_limits_);
      picture_.reset();
    } else if (is_grey_) {
      ink_ = InkToRead(std::move(picture_), ink_limits_);
    }
    if (has_small_print_ &&
        2 * std::max(pixGetWidth(ink_.get()), pixGetHeight(ink_.get())) <= kLongestPageSide) {
      ink_ = RestoredPrint(ink_.get());
      even = {2 * even.x, 2 * even.y};
      scan_.x_scale *= 2;
      scan_.y_scale *= 2;
    }
    scan_.x_resolution = even.x;
    scan_.y_resolution = even.y;
  }

  void ScalePlaces() {
    const auto scaled = [](int32_t length, double scale) {
      return static_cast<int32_t>(length * scale);
    };
    for (std::vector<ShapeBox>* places : {&scan_.photographs, &scan_.text_boxes}) {
      for (auto& [left, top, width, height] : *places) {
        left = scaled(left, scan_.x_scale);
        top = scaled(top, scan_.y_scale);
        width = scaled(width, scan_.x_scale);
        height = scaled(height, scan_.y_scale);
      }
    }
  }

  PixPointer picture_;
  Resolution stated_;
  const bool came_in_greys_;  // as photographs do, black and white ones too; scanners press flat
  bool is_grey_ = false;
  bool has_small_print_ = false;  // in black and white
  InkLimits ink_limits_;
  PageScan scan_;
  PixPointer ink_;  // of the picture, which it shares its pixels with if that is black and white
  std::vector<ShapeBox> shapes_;
  std::optional<BookSpine> spine_;
  std::optional<PictureCorners> sheet_;  // where it lay in the photograph that it was cut out of
};

}  // namespace

PicturePoint PlaceInFile::ToFile(PicturePoint point) const {
  return to_file(bend ? bend->ToBent(point) : point);
}

PicturePoint PlaceInFile::FromFile(PicturePoint point) const {
  const PicturePoint in_picture = to_file.Back()(point);
  return bend ? bend->ToFlat(in_picture) : in_picture;
}

void RefuseLongSides(Pix* picture, int32_t times_smaller) {
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  if (std::max(width, height) <= kLongestPageSide) return;
  throw std::runtime_error("is " + std::to_string(times_smaller * width) + " x " +
                           std::to_string(times_smaller * height) + " pixels; a page has at most " +
                           std::to_string(kLongestPageSide) + " a side");
}

PageScan MakePageScan(PixPointer picture, PixPointer* overview, const ReadColours& read_colours,
                      PageNotUpright not_upright) {
  RefuseLongSides(picture.get());
  return ScanMaker(std::move(picture)).Make(overview, read_colours, not_upright);
}

}  // namespace dorvane
