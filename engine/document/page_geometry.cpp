/*
 * Chooses a paper for all pages of a document and places a text box on it for each orientation.
 * Measure reduces the extents of the pages to the largest text sizes and an average corner,
 * ChoosePaper and ScalingFor fit these to a paper, and PlaceText sets the boxes. The sizes are
 * scaled between the last two steps, since the paper is chosen for the full size and the boxes
 * hold the reduced text. If the layout of no page matters, plain margins replace all this.
 */
#include "engine/document/page_geometry.h"

#include <algorithm>

namespace dorvane {
namespace {

constexpr int32_t kBorder = 64;  // that printers leave free

// Held upright; for landscape the caller swaps the sides.
struct Paper {
  int32_t width;
  int32_t height;
};

constexpr Paper PaperOf(PaperSize size) {
  switch (size) {
    case PaperSize::kLegal:
      return {2159, 3556};
    case PaperSize::kA3:
      return {2970, 4200};
    case PaperSize::kA4:
      return {2100, 2970};
    case PaperSize::kLetter:
      break;
  }
  return {2159, 2794};
}

// The largest text of the pages in each orientation.
struct TextSizes {
  int32_t portrait_width = 0, portrait_height = 0;
  int32_t landscape_width = 0, landscape_height = 0;
  int32_t left = 0, top = 0;  // on average
  bool is_single = false;
  bool layout_matters = false;

  // Landscape pages lie on the same paper turned, so their height runs along its short side.
  int32_t ShortSide() const { return std::max(portrait_width, landscape_height); }
  int32_t LongSide() const { return std::max(portrait_height, landscape_width); }
};

TextSizes Measure(const PageDocument& document) {
  TextSizes sizes;
  int64_t left = 0, top = 0;
  for (const DocPageExtent& page : document.page_extents) {
    Rect text = {page.content_left, page.zones_top, page.content_right, page.zones_bottom};
    // A negative right side means that the page has no pictures.
    if (page.pictures.right >= 0) BoxUnion(text, page.pictures);
    // Both edges belong to the text: 100 to 299 is 200 wide.
    const int32_t width = text.right - text.left + 1, height = text.bottom - text.top + 1;
    int32_t& widest = page.is_landscape ? sizes.landscape_width : sizes.portrait_width;
    int32_t& highest = page.is_landscape ? sizes.landscape_height : sizes.portrait_height;
    widest = std::max(widest, width);
    highest = std::max(highest, height);
    left += text.left;
    top += text.top;
    sizes.layout_matters |= page.layout_matters;
  }
  const auto count = static_cast<int64_t>(document.page_extents.size());
  // Keeps the averages from dividing by zero. layout_matters is still false then, so the caller
  // uses plain margins.
  if (count == 0) return sizes;
  // An average of 40 becomes 64, as the printer's border has to stay free.
  sizes.left = std::max(static_cast<int32_t>(left / count), kBorder);
  sizes.top = std::max(static_cast<int32_t>(top / count), kBorder);
  sizes.is_single = count == 1;
  return sizes;
}

// The limits lie above the paper's own sides, because text that is a little too large is reduced
// rather than moved to larger paper. Text 2268 wide still gets A4, which is 2100 wide, and a
// scaling of 86 percent.
PaperSize ChoosePaper(const TextSizes& sizes, bool is_metric) {
  const int32_t width = sizes.ShortSide(), height = sizes.LongSide();
  if (is_metric) return width > 2268 || height > 3268 ? PaperSize::kA3 : PaperSize::kA4;
  if (width > 2336 || height > 3942) return PaperSize::kA3;
  return height > 3066 ? PaperSize::kLegal : PaperSize::kLetter;
}

int32_t ScalingFor(const TextSizes& sizes, const Paper& paper) {
  // Rounds down, so that the text surely fits: 2200 on letter paper gives 100 * 2031 / 2200 = 92.
  // Text is never enlarged, and the 1 guards against a size of 0.
  const int32_t by_width = 100 * (paper.width - 2 * kBorder) / std::max(sizes.ShortSide(), 1);
  const int32_t by_height = 100 * (paper.height - 2 * kBorder) / std::max(sizes.LongSide(), 1);
  return std::min({by_width, by_height, 100});
}

// Text of one page stands where it stood, text of many in the middle.
Rect PlaceText(const TextSizes& sizes, int32_t width, int32_t height, const Paper& paper) {
  Rect box;
  // A single page moves left if its text would reach into the right border. On letter paper, text
  // 1800 wide that began at 400 begins at 2159 - 1800 - 64 = 295. For many pages it would begin at
  // 179.
  box.left = sizes.is_single ? std::min(sizes.left, std::max(paper.width - width - kBorder, 0))
                             : (paper.width - width) / 2;
  box.right = box.left + width - 1;
  if (sizes.is_single) box.right = std::min(box.right, paper.width - kBorder);
  // Text begins no lower than the border's width above the place that would centre it, and never
  // above the paper.
  box.top = std::min(sizes.top, std::max((paper.height - height) / 2 - kBorder, 0));
  box.bottom = std::min(box.top + height - 1, paper.height - kBorder);
  return box;
}

}  // namespace

PageGeometry FaPageGeometry(PageDocument& document) {
  constexpr int32_t kInch = 254, kLargestFoot = 381;
  PageGeometry geometry;
  TextSizes sizes = Measure(document);
  if (!sizes.layout_matters) {
    geometry.paper = document.has_metric_paper ? PaperSize::kA4 : PaperSize::kLetter;
    const Paper paper = PaperOf(geometry.paper);
    // An inch on each side; on letter paper the box is 254, 254, 1905, 2540. The scaling stays at
    // 100 and the document's own is left alone.
    geometry.portrait = {kInch, kInch, paper.width - kInch, paper.height - kInch};
    geometry.landscape = {kInch, kInch, paper.height - kInch, paper.width - kInch};
    return geometry;
  }

  geometry.paper = ChoosePaper(sizes, document.has_metric_paper);
  const Paper paper = PaperOf(geometry.paper);
  geometry.scaling = ScalingFor(sizes, paper);
  // Only ever goes down, so a later call with smaller pages can't raise it again.
  document.largest_scaling = std::min(document.largest_scaling, geometry.scaling);
  // Rounds to the nearest: 92 percent of 1805 is 1661. A size of 0 stays 0, which the choice of
  // boxes below relies on.
  for (int32_t* side : {&sizes.portrait_width, &sizes.portrait_height, &sizes.landscape_width,
                        &sizes.landscape_height}) {
    *side = (geometry.scaling * *side + 50) / 100;
  }

  // Where there are no pages of one orientation, the other one's margins serve.
  const int32_t longer = paper.height - paper.width;
  const Rect portrait = PlaceText(sizes, sizes.portrait_width, sizes.portrait_height, paper);
  const Rect landscape =
      PlaceText(sizes, sizes.landscape_width, sizes.landscape_height, {paper.height, paper.width});
  // A borrowed box keeps its distance to all four edges. Letter paper is 635 longer than wide, so
  // the right side moves in and the bottom down by that much.
  geometry.portrait = sizes.portrait_width > 0
                          ? portrait
                          : Rect{landscape.left, landscape.top, landscape.right - longer,
                                 landscape.bottom + longer};
  geometry.landscape =
      sizes.landscape_width > 0
          ? landscape
          : Rect{portrait.left, portrait.top, portrait.right + longer, portrait.bottom - longer};
  // Leaves at most 38.1 mm free at the foot, however short the text is: on upright letter paper
  // the box reaches at least 2413. This comes last, so that it holds for borrowed boxes too.
  geometry.portrait.bottom = std::max(geometry.portrait.bottom, paper.height - kLargestFoot);
  geometry.landscape.bottom = std::max(geometry.landscape.bottom, paper.width - kLargestFoot);
  return geometry;
}

}  // namespace dorvane
