/*
 * Holds a scanned page for the recognition engine and turns what the engine finds back into text
 * and places in the file. Three systems of coordinates meet here: the file, the flattened picture,
 * and the scaled image that the engine reads. AddZone leads from the file to the image, ToFile and
 * CornersInFile lead back, and all use the scale and place of the current scan, so the scan has to
 * be set before zones are added. Page handles are looked up among the living pages before they are
 * used. After recognition, TextOf and LettersOf walk the same run of letters, one for laid-out
 * text, the other for single letters with their boxes.
 */
#include "hostkit/host_page.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <set>
#include <stdexcept>
#include <utility>
#include <vector>

#include "hostkit/listing_indents.h"
#include "hostkit/table_text.h"
#include "pagescan/page_resolution.h"
#include "pagescan/print_size.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr uint16_t kUnknownCharacter = 0xFFFD;
constexpr size_t kMostCharacterSets = 31;  // bit 0 stands for all characters

// Holds the addresses of the pages between construction and destruction. A lookup compares
// addresses only, so even a handle to a deleted page can be checked without touching its memory.
std::set<PageHandle>& LivePages() {
  static std::set<PageHandle> pages;
  return pages;
}

// The right and bottom edges lie outside the rectangle, so equal edges already mean that it's
// empty.
bool IsEmpty(const HostRect& rect) {
  return rect.left >= rect.right || rect.top >= rect.bottom;
}

HostRect Union(const HostRect& a, const HostRect& b) {
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

// The smallest rectangle of whole pixels that covers the scaled one, cut to `limit`.
HostRect ScaledWithin(const HostRect& rect, double x_scale, double y_scale, HostPoint limit) {
  const auto scaled = [](int32_t value, double scale, double (*round)(double), int32_t most) {
    // The value is cut while still a double, because converting one too large for int32_t would be
    // undefined.
    return static_cast<int32_t>(std::clamp(round(value * scale), 0.0, 1.0 * most));
  };
  // The small tolerance keeps rounding errors from adding a pixel: 110 * 1.1 comes out just above
  // 121, and a plain ceil would make it 122.
  const auto down = [](double value) { return std::floor(value + 1e-6); };
  const auto up = [](double value) { return std::ceil(value - 1e-6); };
  return {scaled(rect.left, x_scale, down, limit.x), scaled(rect.top, y_scale, down, limit.y),
          scaled(rect.right, x_scale, up, limit.x), scaled(rect.bottom, y_scale, up, limit.y)};
}

// The corners run around the rectangle, so that each one and the next, with the last followed by
// the first, form a side. OutlineFromFile relies on this order.
PictureCorners CornersOf(const HostRect& rect) {
  const double left = rect.left, top = rect.top, right = rect.right, bottom = rect.bottom;
  return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
}

// The sides of a rectangle in a file become curves on a page that was flattened.
std::vector<PicturePoint> OutlineFromFile(const HostRect& rect, const PlaceInFile& place) {
  constexpr int32_t kSteps = 32;  // a side
  const PictureCorners corners = CornersOf(rect);
  std::vector<PicturePoint> outline;
  for (size_t i = 0; i < corners.size(); ++i) {
    const PicturePoint from = corners[i], to = corners[(i + 1) % corners.size()];
    for (int32_t step = 0; step < kSteps; ++step) {
      // The share stays below 1, as the end of a side is the first point of the next. Four sides
      // give 128 points with no corner twice.
      const double share = 1.0 * step / kSteps;
      outline.push_back(
          place.FromFile({from.x + share * (to.x - from.x), from.y + share * (to.y - from.y)}));
    }
  }
  return outline;
}

// The smallest rectangle that covers all points, cut to a size.
HostRect BoxAround(std::span<const PicturePoint> points, HostPoint size) {
  // There must be at least one point, since minmax has no result for an empty range. Unlike
  // ScaledWithin, this rounds to the nearest pixel and not outwards.
  const auto [left, right] = std::ranges::minmax(points, {}, &PicturePoint::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &PicturePoint::y);
  const auto within = [](double value, int32_t most) {
    return static_cast<int32_t>(std::clamp(std::round(value), 0.0, 1.0 * most));
  };
  return {within(left.x, size.x), within(top.y, size.y), within(right.x, size.x),
          within(bottom.y, size.y)};
}

// The area within an outline, as level strips.
std::vector<HostRect> StripsOf(std::span<const PicturePoint> outline, HostPoint size) {
  constexpr int32_t kStrip = 8;
  const HostRect box = BoxAround(outline, size);
  std::vector<HostRect> strips;
  for (int32_t top = box.top; top < box.bottom; top += kStrip) {
    // Each strip takes its width from the outline at half its height: a strip from 0 to 8 is
    // measured at 4.
    const double middle = top + kStrip / 2.0;
    // The limits start out reversed, so a strip that no side crosses stays empty and is skipped
    // below.
    double left = box.right, right = box.left;
    for (size_t i = 0; i < outline.size(); ++i) {
      const PicturePoint a = outline[i], b = outline[(i + 1) % outline.size()];
      // Only a side with its ends on different sides of the middle crosses it. This also passes
      // over level sides, for which the division below would be by zero.
      if ((a.y < middle) == (b.y < middle)) continue;
      const double x = a.x + (b.x - a.x) * (middle - a.y) / (b.y - a.y);
      left = std::min(left, x);
      right = std::max(right, x);
    }
    const HostRect strip = {std::max(box.left, static_cast<int32_t>(left)), top,
                            std::min(box.right, static_cast<int32_t>(right)),
                            std::min(top + kStrip, box.bottom)};
    if (strip.left >= strip.right) continue;
    // A strip as wide as the one above just lengthens it, so an outline with upright sides, 24
    // pixels high, gives one rectangle instead of three.
    if (!strips.empty() && strips.back().left == strip.left && strips.back().right == strip.right) {
      strips.back().bottom = strip.bottom;
    } else {
      strips.push_back(strip);
    }
  }
  return strips;
}

// Gives null for a handle that isn't a living page, and also for a living page of another class.
const HostPage* FindHostPage(PageHandle handle) {
  return dynamic_cast<const HostPage*>(CPage::CheckHandle(handle));
}

// A field of a form may hold a single figure, too few to make a row. 0 where there's only dust.
int32_t HeightOfLoneLetter(const std::vector<ShapeBox>& shapes) {
  constexpr int32_t kLowest = 16;  // pixels
  int32_t height = 0;
  for (const ShapeBox& letter : LetterBoxes(shapes)) height = std::max(height, letter.height);
  return height < kLowest ? 0 : height;
}

}  // namespace

// ---- What every page has ----

CPage::CPage() {
  LivePages().insert(this);
}
CPage::~CPage() {
  LivePages().erase(this);
}

// The constructor stored the address of the CPage part, so a handle must be made from a CPage
// pointer for the lookup and the cast back to be right.
CPage* CPage::CheckHandle(PageHandle handle) {
  if (!LivePages().contains(handle)) return nullptr;
  return static_cast<CPage*>(const_cast<void*>(handle));
}

CPageRef::CPageRef(PageHandle handle, int32_t /*type*/) : page(CPage::CheckHandle(handle)) {}

// Returns the index of the first rectangle that holds the point, or -1. A zone without rectangles
// is judged by its box and answers 0. Right and bottom edges don't count, so neighbours that share
// an edge never both claim a point.
int32_t CZone::PntInZone(HostPoint point) const {
  const auto holds = [=](const HostRect& rect) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top &&
           point.y < rect.bottom;
  };
  if (rectangle_count == 0) return holds(box) ? 0 : -1;
  const HostRect* end = rectangles + rectangle_count;
  const HostRect* found = std::find_if(rectangles, end, holds);
  return found == end ? -1 : static_cast<int32_t>(found - rectangles);
}

HostImage::HostImage(const IMG_INFO& info, std::vector<uint8_t> bits)
    : info_(info), bits_(std::move(bits)) {}

// Mode 0 is the only one accepted; 1 reports failure. The data still belongs to the image, and
// CloseData just clears the view of it.
uint32_t HostImage::OpenData(int32_t mode) {
  if (mode != 0) return 1;
  data = bits_.data();
  height = info_.height;
  row_bytes = info_.row_bytes;
  return 0;
}

void HostImage::CloseData() {
  data = nullptr;
  height = row_bytes = 0;
}

uint32_t ImgGetImg(PageHandle handle, int32_t image_index, HostImage** image) {
  CPage* page = CPage::CheckHandle(handle);
  *image = page == nullptr ? nullptr : page->GetImage(image_index);
  return *image == nullptr ? 1 : 0;
}

// Copies the whole image only; asking for an area or another size fails. On success the caller
// owns the bits and has to release them with kHostFree, which matches the malloc here. On failure
// they are null.
uint32_t ImgGetArea(const HostImage* image, const HostRect* area, const HostPoint* size,
                    IMG_INFO* info, uint8_t** bits) {
  *bits = nullptr;
  if (image == nullptr || area != nullptr || size != nullptr) return 1;
  const auto source = image->bits();
  *bits = static_cast<uint8_t*>(std::malloc(source.size()));
  if (*bits == nullptr) return 1;
  std::ranges::copy(source, *bits);
  *info = image->info();
  return 0;
}

// Cards may be scanned at 1200, but often it's no more than a wrong number, with which the engine
// would overlook all print as far too small.
int32_t ChangeResToEstimated(int32_t resolution, const CPage& page) {
  constexpr int32_t kCredible = 600;  // for any page
  // Values from 2 to 600 are taken as they are. A value of 1 or less counts as unknown and is
  // replaced by an estimate from the size of the sheet; only a value above 600 is worth the cost
  // of measuring the print.
  if (resolution > 1 && resolution <= kCredible) return resolution;
  const HostImage* image = const_cast<CPage&>(page).GetImage(kRecognitionImage);
  if (image == nullptr) return resolution;
  const int32_t sheet = SheetResolution(image->info().width, image->info().height);
  if (resolution <= 1) return sheet;
  const PixPointer ink = InkOf(*image);
  const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
  PrintSizes print = MeasurePrint(shapes, ink.get());
  // The fallbacks go from the best evidence to the weakest: the size of running text, then the
  // largest print, then a single letter. Each is tried only if the one before gave 0.
  if (print.text == 0) print.text = static_cast<int32_t>(print.largest);  // of a word or two
  if (print.text == 0) print.text = HeightOfLoneLetter(shapes);
  return PlausibleResolution({resolution, resolution}, print, sheet, false).y;
}

int32_t ChrPageGetNumberOfEnabledInSet(PageHandle handle, uint32_t character_set) {
  const HostPage* page = FindHostPage(handle);
  return page == nullptr ? 0 : static_cast<int32_t>(page->CharactersOf(character_set).size());
}

// The buffer must have room for as many characters as ChrPageGetNumberOfEnabledInSet reports for
// the same set. No terminating null is written.
uint32_t ChrPageUGetEnabledInSet(PageHandle handle, uint32_t character_set, char16_t* characters) {
  const HostPage* page = FindHostPage(handle);
  if (page == nullptr) return 1;
  std::ranges::copy(page->CharactersOf(character_set), characters);
  return 0;
}

// ---- HostPage ----

HostPage::HostPage(PageScan scan, std::string path, int32_t number)
    : path_(std::move(path)), number_(number) {
  SetScan(std::move(scan));
}

void HostPage::SetScan(PageScan scan) {
  // The bits are moved out of the scan, so they exist once, in the image, and scan_ is later kept
  // without them.
  image_ = HostImage({.width = scan.width,
                      .height = scan.height,
                      .x_resolution = scan.x_resolution,
                      .y_resolution = scan.y_resolution,
                      .row_bytes = scan.row_bytes,
                      .unused_20 = 0,
                      .bits_per_pixel = 1,
                      .unused_26 = 0},
                     std::exchange(scan.bits, {}));
  const auto rects = [](const std::vector<ShapeBox>& places) {
    std::vector<HostRect> found;
    for (const auto& [left, top, width, height] : places) {
      // Turns sizes into edges: left 10, top 20, width 30 and height 40 become 10, 20, 40, 60.
      found.push_back({left, top, left + width, top + height});
    }
    return found;
  };
  photographs_ = rects(scan.photographs);
  text_boxes_ = rects(scan.text_boxes);
  // This comes last, because the lines above still read from the scan.
  scan_ = std::move(scan);
}

HostPage::~HostPage() = default;

// The size before scaling: an image 2000 wide with a scale of 2 comes from a picture 1000 wide.
HostPoint HostPage::PictureSize() const {
  const IMG_INFO& info = image_.info();
  return {static_cast<int32_t>(std::lround(info.width / scan_.x_scale)),
          static_cast<int32_t>(std::lround(info.height / scan_.y_scale))};
}

// Undoes the scale first: an edge at 200 with a scale of 2 becomes 100. If the page has a place in
// the file, the four corners are then mapped one by one, and the result is the upright box around
// them, which may cover more than the slanted area itself.
HostRect HostPage::ToFile(HostRect box) const {
  const HostPoint size = PictureSize();
  const HostRect in_picture = ScaledWithin(box, 1 / scan_.x_scale, 1 / scan_.y_scale, size);
  if (!scan_.place) return in_picture;
  PictureCorners corners = CornersOf(in_picture);
  for (PicturePoint& corner : corners) corner = scan_.place->ToFile(corner);
  return BoxAround(corners, {scan_.place->width, scan_.place->height});
}

// Takes the same way as ToFile, but keeps fractions and doesn't cut to the page.
PictureCorners HostPage::CornersInFile(const PictureCorners& corners) const {
  PictureCorners in_file;
  std::ranges::transform(corners, in_file.begin(), [this](const PicturePoint& corner) {
    const PicturePoint in_picture = {corner.x / scan_.x_scale, corner.y / scan_.y_scale};
    return scan_.place ? scan_.place->ToFile(in_picture) : in_picture;
  });
  return in_file;
}

HostRect HostPage::Area() const {
  return ToFile({0, 0, image_.info().width, image_.info().height});
}

CZone* HostPage::AddZone(HostRect area, uint32_t character_set) {
  return AddZone(std::span(&area, 1), character_set);
}

// Takes rectangles in file coordinates. Parts outside the page are cut off and empty ones dropped;
// the result is null if nothing remains.
CZone* HostPage::AddZone(std::span<const HostRect> rectangles, uint32_t character_set) {
  ZoneRecord record;
  const auto add = [&](const HostRect& rectangle) {
    const HostRect scaled = ScaledWithin(rectangle, scan_.x_scale, scan_.y_scale,
                                         {image_.info().width, image_.info().height});
    if (!IsEmpty(scaled)) record.rectangles.push_back(scaled);
  };
  for (const HostRect& rectangle : rectangles) {
    if (scan_.place) {
      // On a flattened page the rectangle has curved sides, which the engine's upright rectangles
      // can't express, so it's passed on as a stack of strips.
      std::ranges::for_each(StripsOf(OutlineFromFile(rectangle, *scan_.place), PictureSize()), add);
    } else {
      add(rectangle);
    }
  }
  // The zone counts its rectangles in 16 bits, so a longer list is refused rather than cut short.
  if (record.rectangles.empty() || record.rectangles.size() > UINT16_MAX) return nullptr;
  zones_.push_back(std::move(record));

  CZone& zone = zones_.back().zone;
  const std::vector<HostRect>& area = zones_.back().rectangles;
  // Starts from a real rectangle, since a box of zeros would stretch the union to the corner of
  // the page.
  zone.box = area.front();
  for (const HostRect& rectangle : area) zone.box = Union(zone.box, rectangle);
  zone.engine = kZoneEngineDorvane;
  // The zone only borrows the list of its own record, so that list must not change from here on.
  zone.rectangles = area.data();
  zone.rectangle_count = static_cast<uint16_t>(area.size());
  zone.character_set = character_set;
  return &zone;
}

uint32_t HostPage::AddCharacterSet(std::u16string_view characters) {
  // Each set needs a bit of its own in a uint32_t and bit 0 is taken, which leaves 31. One more
  // would shift by 32, which is undefined.
  if (character_sets_.size() == kMostCharacterSets) {
    throw std::length_error("a page has at most 31 character sets");
  }
  character_sets_.emplace_back(characters);
  // The size already counts the new set, so the first gets 2, the second 4, and the last bit 31.
  return uint32_t{1} << character_sets_.size();
}

std::u16string HostPage::CharactersOf(uint32_t character_set) const {
  // Set i belongs to bit i + 1, so a mask of 6 joins the first two sets. The std::set drops
  // characters found in both and puts the rest in order. Bit 0 alone selects none.
  std::set<char16_t> characters;
  for (size_t i = 0; i < character_sets_.size(); ++i) {
    if (character_set >> (i + 1) & 1) {
      characters.insert(character_sets_[i].begin(), character_sets_[i].end());
    }
  }
  return {characters.begin(), characters.end()};
}

void HostPage::EnableLanguage(HostLanguage language) {
  languages_[static_cast<size_t>(language)] = 1;
}

const CZone& HostPage::OCRZone(int32_t index) const {
  // A negative index becomes a huge size_t, which at() rejects with an exception as it does any
  // index past the end.
  return zones_.at(static_cast<size_t>(index)).zone;
}

HostImage* HostPage::GetImage(int32_t image_index) {
  const IMG_INFO& info = image_.info();
  // Multiplied in 64 bits, as the size of a large page may not fit in 32. The image is given out
  // only if its bits cover every row, on which InkOf relies when it copies.
  const int64_t size = int64_t{info.height} * info.row_bytes;
  const bool is_whole = std::cmp_greater_equal(image_.bits().size(), size);
  return image_index == kRecognitionImage && is_whole ? &image_ : nullptr;
}

PixPointer InkOf(const HostImage& image) {
  const IMG_INFO& info = image.info();
  PixPointer ink = Checked(pixCreate(info.width, info.height, 1));
  const auto words = static_cast<size_t>(pixGetWpl(ink.get()));
  const auto row_bytes = static_cast<size_t>(info.row_bytes);
  for (int32_t y = 0; y < info.height; ++y) {
    uint32_t* const row = PixRow(ink.get(), y);
    // The two row lengths may differ, so the shorter one counts. For a width of 100 Leptonica has
    // 4 words, or 16 bytes; from rows of 13 bytes only 13 are copied and the rest stays blank.
    std::memcpy(row, &image.bits()[static_cast<size_t>(y) * row_bytes],
                std::min(row_bytes, 4 * words));
    // Leptonica reads each 32-bit word from its highest bit down, which on a little-endian machine
    // isn't the order of the bytes just copied.
    TurnWords(row, words, row);
  }
  // The source may have bits set beyond the width, and operations on whole words would take them
  // for ink.
  pixSetPadBits(ink.get(), 0);
  return ink;
}

// ---- Letters ----

char16_t PrintedCharacter(CLetterCont& letters, const LETTER& letter) {
  // An unknown character with exactly one alternative carries its real reading there. With
  // several, the choice is open and the unknown character is kept.
  const bool is_kept_beside = letter.code == kUnknownCharacter && letter.alternative_count == 1;
  return is_kept_beside ? letters.Alternative(letter, 0)[0] : letter.code;
}

namespace {

// As between the cells of a table. Spaces between words take less than a third of the font's
// height.
bool IsWideGap(const LETTER& space, const LETTER& before) {
  // Whole-number form of a width above 0.7 of the font's height: for a height of 40, a gap of 28
  // isn't wide and one of 29 is.
  return 10 * space.width > 7 * before.font_height;
}

}  // namespace

std::string TextOf(CLetterCont& letters) {
  int32_t count = 0;
  const LETTER* letter = letters.GetText(&count);
  // Describes the lines in the same order as the letters, so listed_line moves on by one at each
  // line end and nowhere else.
  std::vector<TypedLine> listed = LinesOfListings(std::span(letter, static_cast<size_t>(count)));
  auto listed_line = listed.begin();
  std::vector<LineCells> lines(1);
  int32_t spaces = 0;
  for (; count > 0; --count, ++letter) {
    LineCells& line = lines.back();
    // That the line isn't empty also ensures that there is a letter before this one for IsWideGap
    // to look at.
    if (letter->code == u' ' && !line.empty()) {
      // Taking the value and leaving 0 applies the listing's indent just once, to the first gap of
      // the line. Later gaps are judged by their width.
      const size_t indent = std::exchange(listed_line->behind_number, 0);
      spaces = std::max(static_cast<int32_t>(letter->space_count), 1);
      if (indent > 0) {
        line.back().text.append(indent, u' ');
      } else if (IsWideGap(*letter, letter[-1])) {
        // A wide gap opens a new cell, which starts where the gap ends and remembers how many
        // spaces it stood for.
        line.push_back({.text = {},
                        .left = letter->x + letter->width,
                        .spaces = spaces,
                        .is_typed = listed_line->IsTyped()});
      } else {
        line.back().text.append(static_cast<size_t>(spaces), u' ');
      }
      continue;
    }
    if (line.empty()) {
      line.push_back({.text = std::u16string(listed_line->indent, u' '), .left = letter->x});
    }
    line.back().text += PrintedCharacter(letters, *letter);
    line.back().baseline = letter->baseline;
    // The cell keeps its tallest font, but the baseline and right edge of its latest letter.
    line.back().font_height = std::max<int32_t>(line.back().font_height, letter->font_height);
    line.back().right = letter->x + letter->width;
    if (letter->flags & kLetterLineEnd) {
      lines.emplace_back();
      const bool has_space = (letter->flags & kLetterSpaceBelow) != 0;
      // What the listing says about an empty line below wins; only if it says nothing does the
      // letter's own flag decide. An entry without cells stands for the empty line.
      if (listed_line->is_empty_below.value_or(has_space)) lines.emplace_back();
      // After the last line this may reach the end of the list, which is harmless as no letter
      // follows to read it.
      ++listed_line;
    } else if ((letter->flags & kLetterWordEnd) && count > 1 && letter[1].code != u' ') {
      // The check of count before this keeps the look at the next letter within the text.
      line.back().text += u' ';  // slanted words may touch: there is no white between their boxes
    }
  }
  // The last line end has opened a line that nothing filled. For a page without letters this
  // removes the initial line.
  if (lines.back().empty()) lines.pop_back();
  return ToUtf8(TextOfLines(lines));
}

std::vector<ReadLetter> LettersOf(CLetterCont& letters, const HostPage& page) {
  int32_t count = 0;
  const LETTER* first = letters.GetText(&count);
  std::vector<ReadLetter> result;
  for (const LETTER& letter : std::span(first, static_cast<size_t>(count))) {
    // Spaces have no entry of their own; words are told apart by the boxes, lines by ends_line.
    if (letter.code == u' ') continue;
    // The engine's number grows with doubt and shares its field with the unverified flag. Without
    // the flag, 15 becomes a confidence of 85, and anything above 100 becomes 0. An unknown
    // character always gets 0 and keeps its own code as text, unlike in TextOf; its possible
    // readings are among the alternatives.
    ReadLetter read = {
        .text = ToUtf8({&letter.code, 1}),
        .box = page.ToFile({letter.x, letter.y, letter.x + letter.width, letter.y + letter.height}),
        .zone = letter.zone,
        .confidence = letter.code == kUnknownCharacter
                          ? 0
                          : std::max(100 - (letter.confidence & ~kLetterUnverified), 0),
        .verified = (letter.confidence & kLetterUnverified) == 0,
        .ends_line = (letter.flags & kLetterLineEnd) != 0,
        .alternatives = {}};
    for (int32_t i = 0; i < letter.alternative_count; ++i) {
      read.alternatives.push_back(ToUtf8(letters.Alternative(letter, i)));
    }
    result.push_back(std::move(read));
  }
  return result;
}

}  // namespace dorvane
