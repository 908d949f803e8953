#include "host/document_pictures.h"

#include <algorithm>
#include <new>
#include <stdexcept>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/runtime/rect.h"
#include "engine/zones/page_record.h"
#include "host/unread_ink.h"

namespace dorvane {
namespace {

constexpr int32_t kResolution = 300;  // more than pictures need
constexpr int32_t kTenthsPerInch = 254;

DocPage& Page() {
  return CurrentDocument().page;
}

bool IsMostlyWithin(const Rect& inner, const Rect& outer) {
  return 2 * RectArea(RectIntersection(inner, outer)) > RectArea(inner);
}

// Places on the page's image, and in the document.
Rect InPixels(const Rect& box) {
  const PageRecord& page = CurrentPage();
  const auto pixels = [](int32_t length, int32_t resolution) {
    return length * resolution / kTenthsPerInch;
  };
  return RectIntersection(
      {pixels(box.left, page.x_resolution), pixels(box.top, page.y_resolution),
       pixels(box.right, page.x_resolution), pixels(box.bottom, page.y_resolution)},
      page.Box());
}
Rect InTenths(const Rect& box) {
  const PageRecord& page = CurrentPage();
  const auto tenths = [](int32_t length, int32_t resolution) {
    return length * kTenthsPerInch / resolution;
  };
  return {tenths(box.left, page.x_resolution), tenths(box.top, page.y_resolution),
          tenths(box.right, page.x_resolution), tenths(box.bottom, page.y_resolution)};
}

PictureCorners CornersOnImage(const Rect& box) {
  const auto corner = [](int32_t x, int32_t y) {
    const auto [image_x, image_y] = CurrentPage().origin.OnImage(x, y);
    return PicturePoint{image_x, image_y};
  };
  return {corner(box.left, box.top), corner(box.right + 1, box.top),
          corner(box.right + 1, box.bottom + 1), corner(box.left, box.bottom + 1)};
}

void AddPicture(const Rect& box) {
  DocExtraZone* const zone = DocExtraZoneNew(Page());
  zone->box = zone->working_box = InTenths(box);
}

Rect RuleBox(const DocRuleLine& rule) {
  const int32_t half = rule.length / 2;
  const int32_t x = rule.is_horizontal ? half : 0, y = rule.is_horizontal ? 0 : half;
  return InPixels({rule.centre_x - x, rule.centre_y - y, rule.centre_x + x, rule.centre_y + y});
}

// ---- Photographs ----

// Other than the noise that is read in photographs: a few signs, most of them in doubt.
bool HasWords(const DocLine& line) {
  constexpr int kFewest = 5, kSure = 900;
  int characters = 0, letters = 0, confidence = 0;
  for (const DocChar& character : LineCharacters(line)) {
    ++characters;
    confidence += character.confidence;
    letters += CharClassTest(character.code, kLetterOrDigit);
  }
  return letters >= kFewest && 3 * letters >= 2 * characters && confidence >= kSure * characters;
}

// Has a word of fair letters, or a short one of sure letters and figures: a title, a price, or a
// caption between photographs that touch.
bool MayBeText(const DocLine& line) {
  constexpr int kLong = 4, kShort = 2, kFair = 500, kSure = 900;
  int fair = 0, sure = 0;
  const WhiteMarkup* white = line.whites.first;
  for (int32_t position = line.first_position; position <= line.last_position; ++position) {
    while (white != nullptr && white->position < position) white = white->next;
    if (white != nullptr && white->position == position) fair = sure = 0;
    const DocChar& character = line.zone->characters[static_cast<size_t>(position)];
    const bool is_letter = CharClassTest(character.code, kLetterOrDigit);
    fair = is_letter && character.confidence >= kFair ? fair + 1 : 0;
    sure = is_letter && character.confidence >= kSure ? sure + 1 : 0;
    if (fair == kLong || sure == kShort) return true;
  }
  return false;
}

// A panel, or paper in the shade: it's full of text, or lines go on across its side.
bool IsGroundOfText(const Rect& area) {
  constexpr int64_t kMuch = 10;  // percent
  constexpr int kFewestAcross = 2;
  int64_t text = 0;
  int across = 0;
  for (const DocZone& zone : Page().zones) {
    for (const DocLine& line : zone.lines) {
      const Rect box = LineBox(line), common = RectIntersection(box, area);
      if (common.IsEmpty() || 2 * common.Height() < box.Height() || !HasWords(line)) continue;
      if (IsMostlyWithin(box, area)) text += RectArea(box);
      const bool has_one_end_within = (box.left < area.left) != (box.right > area.right);
      const int32_t shorter_part = std::min(common.Width(), box.Width() - common.Width());
      across += has_one_end_within && shorter_part > 3 * box.Height();
    }
  }
  return across >= kFewestAcross || 100 * text > kMuch * RectArea(area);
}

bool HasNoise() {
  for (const DocZone& zone : Page().zones) {
    for (const DocLine& line : zone.lines) {
      if (!line.IsDeleted() && !MayBeText(line)) return true;
    }
  }
  return false;
}

template <class Visit>
void ForEachLineIn(const Rect& photograph, Visit visit) {
  for (DocZone& zone : Page().zones) {
    for (DocLine& line : zone.lines) {
      const Rect box = LineBox(line);
      if (!box.IsEmpty() && IsMostlyWithin(box, photograph)) visit(line);
    }
  }
}

// Paper in uneven light looks like a photograph, but most of its lines may be text. The others are
// short ones then: dates and amounts.
bool IsSheet(const Rect& photograph) {
  constexpr int kFewest = 5;
  int text = 0, others = 0;
  ForEachLineIn(photograph, [&](const DocLine& line) { ++(MayBeText(line) ? text : others); });
  return text >= kFewest && text > others;
}

Rect TextBox(const DocZone& zone) {
  Rect box;
  for (const DocLine& line : zone.lines) {
    if ((line.flags & kLineInPhotograph) == 0) BoxUnion(box, LineBox(line));
  }
  return box;
}

// What the engine has found in a photograph becomes a part of it. Answers its box with all that,
// unless it reaches into another one.
Rect TakeOver(const Rect& photograph, const std::vector<Rect>& photographs) {
  constexpr int32_t kEdge = 30;  // pixels
  const Rect with_edges = RectGrown(photograph, kEdge, kEdge);
  Rect all = photograph;
  for (DocExtraZone* zone = Page().extra_zones.first; zone != nullptr;) {
    DocExtraZone* const next = zone->next;
    const Rect box = InPixels(zone->box);
    if (IsMostlyWithin(box, with_edges) || IsMostlyWithin(photograph, box)) {
      BoxUnion(all, box);
      DocExtraZoneFree(Page(), zone);
    }
    zone = next;
  }
  ForEachLineIn(photograph, [](DocLine& line) { line.flags |= kLineInPhotograph; });
  const auto overlaps = std::ranges::count_if(
      photographs, [&](const Rect& other) { return !RectIntersection(all, other).IsEmpty(); });
  return overlaps > 1 ? photograph : all;
}

std::vector<Rect> PhotographsOfPage(PagePictures& host) {
  const Rect page = CurrentPage().Box();
  std::vector<Rect> photographs;
  for (const HostRect& rect :
       host.Photographs(CornersOnImage(page), {page.Width(), page.Height()})) {
    const Rect area = {rect.left, rect.top, rect.right - 1, rect.bottom - 1};
    if (!IsGroundOfText(area)) photographs.push_back(area);
  }
  return photographs;
}

std::vector<Rect> PlacesOfPictures() {
  std::vector<Rect> places;
  for (const DocExtraZone& zone : Page().extra_zones) places.push_back(InPixels(zone.box));
  return places;
}

// Logos, signatures and the like. Letters that were read in them leave the document.
void FindDrawings() {
  constexpr int32_t kThick = 8;  // pixels: half a rule, and how far it may be off
  std::vector<Rect> known = PlacesOfPictures();
  for (const DocRuleLine& rule : Page().rule_lines) {
    known.push_back(RectGrown(RuleBox(rule), kThick, kThick));
  }
  const StrayLetters stray(Page());
  for (const Rect& drawing : FindUnreadInk(Page(), known)) {
    for (const DocZone& zone : Page().zones) {
      for (DocLine& line : zone.lines) {
        const Rect box = LineBox(line);
        if (!box.IsEmpty() && IsMostlyWithin(box, drawing) && stray.Are(line)) DocLineDelete(line);
      }
    }
    AddPicture(drawing);
  }
}

// One may be found in another, as what is printed in the middle of a stamp. That shows it already.
void DropPicturesInOthers() {
  constexpr int32_t kEdge = 8;  // pixels
  for (DocExtraZone* zone = Page().extra_zones.first; zone != nullptr;) {
    DocExtraZone* const next = zone->next;
    const Rect box = InPixels(zone->box);
    const bool is_shown = std::ranges::any_of(PlacesOfPictures(), [&box](const Rect& other) {
      return RectArea(other) > RectArea(box) &&
             RectIntersection(box, RectGrown(other, kEdge, kEdge)) == box;
    });
    if (is_shown) DocExtraZoneFree(Page(), zone);
    zone = next;
  }
}

// ---- Pictures ----

int32_t Reduced(int32_t length, int32_t resolution) {
  return length * std::min(resolution, kResolution) / resolution;
}

PictureInfo InfoOf(const Rect& box, bool is_colour) {
  constexpr int32_t kJpeg = 14, kRedGreenBlue = 2;
  const PageRecord& page = CurrentPage();
  return {.width = Reduced(box.Width(), page.x_resolution),
          .height = Reduced(box.Height(), page.y_resolution),
          .x_resolution = std::min(page.x_resolution, kResolution),
          .y_resolution = std::min(page.y_resolution, kResolution),
          .depth = 8,
          .compression = PictureCompression{kJpeg},
          .top = box.top,
          .bottom = box.bottom,
          .left = box.left,
          .right = box.right,
          .colour_kind = is_colour ? kRedGreenBlue : 0};
}

// The lines that the page's text has in a picture.
std::vector<HostRect> TextIn(const Rect& picture) {
  const PageRecord& page = CurrentPage();
  std::vector<HostRect> lines;
  for (const DocZone& zone : Page().zones) {
    for (const DocLine& line : zone.lines) {
      if ((line.flags & kLineInPhotograph) != 0) continue;
      const Rect common = RectIntersection(LineBox(line), picture);
      if (common.IsEmpty()) continue;
      lines.push_back({Reduced(common.left - picture.left, page.x_resolution),
                       Reduced(common.top - picture.top, page.y_resolution),
                       Reduced(common.right + 1 - picture.left, page.x_resolution) + 1,
                       Reduced(common.bottom + 1 - picture.top, page.y_resolution) + 1});
    }
  }
  return lines;
}

// The picture shows them.
void TakeRulesOut(const Rect& picture) {
  for (DocRuleLine* rule = Page().rule_lines.first; rule != nullptr;) {
    DocRuleLine* const next = rule->next;
    if (IsMostlyWithin(RuleBox(*rule), picture)) DocRuleLineFree(Page(), rule);
    rule = next;
  }
}

bool BeginsParagraph(const DocLine& line) {
  const DocLine* const above = DocLinePrev(line);
  return above == nullptr || (above->flags & kParagraphEnds) != 0;
}

// Within a zone, a picture stands between paragraphs, or text runs around it: from the beginning of
// a paragraph on.
PictureSide PlaceAmongLines(const Rect& picture, const DocZone& text, DocExtraZone& zone) {
  const DocLine* line = DocLineFirst(text);
  while (line != nullptr && LineBox(*line).bottom <= picture.top) line = DocLineNext(*line);
  if (line == nullptr) return PictureSide::kNone;
  const Rect beside = LineBox(*line);
  const bool is_beside = beside.bottom < picture.bottom;
  while (line != nullptr && !BeginsParagraph(*line)) {
    line = is_beside ? DocLinePrev(*line) : DocLineNext(*line);
  }
  zone.next_line = line;
  if (!is_beside) return PictureSide::kNone;
  return beside.left < picture.left ? PictureSide::kRight : PictureSide::kLeft;
}

// Others stand behind the text above them.
PictureSide PlaceInOrder(const Rect& picture, DocExtraZone& zone) {
  zone.order = 0;
  for (const DocZone& text : Page().zones) {
    const Rect box = TextBox(text);
    if (box.IsEmpty() || box.right < picture.left || picture.right < box.left) continue;
    if (box.top < picture.top) zone.order = std::max(zone.order, text.order);
    if (IsMostlyWithin(picture, box)) return PlaceAmongLines(picture, text, zone);
  }
  return PictureSide::kNone;
}

}  // namespace

void DropNoiseInPhotographs(PagePictures& host) try {
  if (!HasNoise()) return;  // most pages, whose photographs needn't be found
  for (const Rect& photograph : PhotographsOfPage(host)) {
    if (IsSheet(photograph)) continue;
    ForEachLineIn(photograph, [](DocLine& line) {
      if (!MayBeText(line)) line.first_position = line.last_position = -1;
    });
  }
} catch (const std::runtime_error&) {  // a host that can't tell them is no reason to lose the page
} catch (const std::bad_alloc&) {
}

std::vector<DocumentPicture> PicturesOfPage(PagePictures& host) {
  const std::vector<Rect> photographs = PhotographsOfPage(host);
  for (const Rect& photograph : photographs) AddPicture(TakeOver(photograph, photographs));
  FindDrawings();
  DropPicturesInOthers();
  std::vector<DocumentPicture> pictures;
  for (DocExtraZone& zone : Page().extra_zones) {
    const Rect box = InPixels(zone.box);
    const PictureInfo size = InfoOf(box, false);
    if (size.width <= 0 || size.height <= 0) continue;
    PagePicture picture = host.Part(CornersOnImage(box), {size.width, size.height}, TextIn(box));
    if (picture.jpeg.empty()) continue;
    TakeRulesOut(box);
    const PictureInfo info = InfoOf(box, picture.is_colour);
    pictures.push_back({&zone, info, std::move(picture), PlaceInOrder(box, zone)});
  }
  return pictures;
}

}  // namespace dorvane
