/*
 * Builds, compares and combines the regions of a page. SetAttributes gives a text region its
 * styles, size and line count, and NormalSizeTest, HeadingScore and MergeTextRegions judge or
 * average by these. The weight is kept at one or more, because a merge divides by the sum of two
 * weights. SetSubtype keeps the auxiliary block in step with the subtype, so a subtype that needs
 * the block has to be set through it. A frame gathers its pictures and text totals first, and
 * MostlyPicture then answers from those sums.
 */
#include "engine/layout/region.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

// What both extents share, and at least the box.
LaExtent CommonExtent(const LaExtent& a, const LaExtent& b, int32_t start, int32_t end) {
  // The inner min and max intersect the extents, the outer ones widen the result to the box.
  // Extents 0 to 100 and 50 to 200 share 50 to 100, but a box from 20 to 120 makes it 20 to 120.
  return {std::min(std::max(a.start, b.start), start), std::max(std::min(a.end, b.end), end)};
}

void Forget(LaTextList& list, const LATextRgn* region) {
  std::erase(list, region);
}

// The common left or right edge of lines. Those near the mean count, and the mean is theirs.
struct CommonEdge {
  int32_t lines = 0;
  int32_t place = 0;
};

// Needs at least two lines, since it divides by their number less one. Starts of 100, 100, 100 and
// 200 before the last line have a mean of 125; the 200 is 75 away and drops out, so the result is
// three lines at 100.
CommonEdge FindCommonEdge(const EngineVector<LaExtent>& lines, int32_t LaExtent::*edge) {
  constexpr int32_t kNear = 36;
  const auto count = static_cast<int32_t>(lines.size()) - 1;  // the last line may be short
  int64_t sum = 0;
  for (int32_t i = 0; i < count; ++i) sum += lines[i].*edge;
  // Adding half the divisor rounds to the nearest unit instead of down.
  const auto mean = static_cast<int32_t>((count / 2 + sum) / count);
  CommonEdge common;
  sum = 0;
  for (int32_t i = 0; i < count; ++i) {
    if (std::abs(lines[i].*edge - mean) >= kNear) continue;
    ++common.lines;
    sum += lines[i].*edge;
  }
  if (common.lines > 0) {
    common.place = static_cast<int32_t>((common.lines / 2 + sum) / common.lines);
  }
  return common;
}

}  // namespace

void UniteRegions(LARgn& a, const LARgn& b) {
  // The box has to grow first, because the extents are then held to the new box.
  a.box = {std::min(a.box.left, b.box.left), std::min(a.box.top, b.box.top),
           std::max(a.box.right, b.box.right), std::max(a.box.bottom, b.box.bottom)};
  a.across = CommonExtent(a.across, b.across, a.box.left, a.box.right);
  a.down = CommonExtent(a.down, b.down, a.box.top, a.box.bottom);
}

void LaIdListBlock::Reset() {
  upper.clear();
  placed.clear();
  lower.clear();
}

void LaIdListBlock::Forget(const LATextRgn* region) {
  // The qualifier is needed: inside the class, the member of the same name hides the free
  // function.
  dorvane::Forget(upper, region);
  dorvane::Forget(placed, region);
  dorvane::Forget(lower, region);
}

LATextRgn::LATextRgn(uint32_t region_id, const Rect& region_box, const LaTextAttributes& attributes,
                     bool separate)
    : LARgn(region_id, region_box), wide(Width() >= kWide) {
  SetAttributes(attributes);
  if (separate) {
    subtype = saved_subtype = TextRegionSubtype::kSeparate;
  } else {
    // Neighbour lists and links exist only for regions in the flow, so code that reads them must
    // check place first.
    place.emplace();
  }
}

void LATextRgn::SetAttributes(const LaTextAttributes& attributes) {
  style_a = attributes.style_a;
  style_b = attributes.style_b;
  style_c = attributes.style_c;
  size = attributes.size;
  weight = std::max(attributes.lines, 1);
}

void LATextRgn::SetSubtype(TextRegionSubtype value) {
  subtype = value;
  if (value != TextRegionSubtype::kCaption && value != TextRegionSubtype::kSetApart) {
    // Dropping the block also loses a caption's picture and the reason for being set apart. A
    // change between those two subtypes keeps the block with its contents.
    aux.reset();
  } else if (!aux) {
    aux.emplace();
  }
}

bool LATextRgn::IsGroupable() const {
  return subtype == TextRegionSubtype::kPlain || subtype == TextRegionSubtype::kTable ||
         subtype == TextRegionSubtype::kList;
}

bool LATextRgn::NormalSizeTest(int32_t page_text_size) const {
  const bool linked = Link() != nullptr;
  if (weight < 2 && !linked) return false;
  // The page size is five times the mean, so 29 percent of it is about 1.45 times the mean. With a
  // mean of 10 the page size is 50 and the limit is 15 points; two lines or a link bring it to 14,
  // and a style on top of that to 13.
  const int32_t factor = weight == 2 || linked ? 27 : 29;
  const int32_t styled = style_a == LaStyle::kYes || style_b == LaStyle::kYes ? 1 : 0;
  return size <= ((factor - styled) * page_text_size + 50) / 100;
}

int32_t LATextRgn::HeadingScore(int32_t page_text_size) const {
  // An unknown style scores like a present one here, while NormalSizeTest asks for kYes. The size
  // mark needs more than 1.5 times the mean: at a page size of 50, more than 15 points.
  return (style_a != LaStyle::kNo ? 4 : 0) + (style_b != LaStyle::kNo ? 4 : 0) +
         (zone_mark ? 6 : 0) + (int64_t{size} * 50 > int64_t{page_text_size} * 15 ? 10 : 0);
}

void ClassifyAlignment(LATextRgn& region, const EngineVector<LaExtent>& lines) {
  const auto count = static_cast<int32_t>(lines.size());
  if (count < 2) return;
  const CommonEdge left = FindCommonEdge(lines, &LaExtent::start);
  // Ten lines need 6 common left edges and 7 common right ones among the first nine. With two
  // lines just one is compared, which is below the minimum of 2, so the result is kUneven.
  const CommonEdge right = FindCommonEdge(lines, &LaExtent::end);
  if (left.lines < std::max((count * 62 - 12) / 100, 2) ||
      right.lines < std::max((count * 80 - 30) / 100, 2)) {
    region.alignment = LaAlignment::kUneven;
    return;
  }
  region.alignment = LaAlignment::kFlush;
  // Edges at 100 and 599 make a column of 500, and a last line narrower than 470 is short.
  const int32_t full = (right.place - left.place + 1) * 94 / 100;
  region.last_line = lines.back().Width() < full ? LaLastLine::kShort : LaLastLine::kFull;
}

void MergeTextRegions(LATextRgn& a, const LATextRgn& b) {
  UniteRegions(a, b);
  a.wide |= b.wide;
  // The mean is weighted by lines: 12 points in three lines and 10 in one give 46 / 4 = 11. The
  // cast turns kUnmeasuredSize into -1 and the mask turns it back, so two unmeasured regions stay
  // unmeasured.
  const int64_t sizes = int64_t{static_cast<int16_t>(a.size)} * a.weight +
                        int64_t{static_cast<int16_t>(b.size)} * b.weight;
  a.size = static_cast<int32_t>(sizes / (a.weight + b.weight)) & 0xFFFF;
  if (a.weight < b.weight) {
    a.style_a = b.style_a;
    a.style_b = b.style_b;
    a.style_c = b.style_c;
  }
  // Comes after the size and the styles, which both need the old weight.
  a.weight += b.weight;
  if (a.subtype != b.subtype) {
    // The first subtype in this order that either region has wins. If neither has one of them, as
    // with a caption and a table, `a` keeps its own.
    for (const TextRegionSubtype stronger :
         {TextRegionSubtype::kPlain, TextRegionSubtype::kList, TextRegionSubtype::kHeader,
          TextRegionSubtype::kFooter}) {
      if (a.subtype != stronger && b.subtype != stronger) continue;
      a.SetSubtype(stronger);
      break;
    }
  }
  // These describe the end of the text, so the order of arguments matters: `b` is taken as the
  // part that comes last.
  a.alignment = b.alignment;
  a.last_line = b.last_line;
}

LATableRgn::LATableRgn(uint32_t region_id, const Rect& region_box)
    : LATextRgn(region_id, region_box, {.size = 0, .lines = 12}) {
  // Leaves saved_subtype at kPlain, unlike SetAndSaveSubtype.
  SetSubtype(TextRegionSubtype::kTable);
}

void LAFrameRgn::AddPicture(LAPicRgn& picture) {
  pictures.push_back(&picture);
  // Of pictures equal in area, the first one added stays the largest.
  if (largest_picture == nullptr || picture.Area() > largest_picture->Area()) {
    largest_picture = &picture;
  }
}

void LAFrameRgn::CountText(const LATextRgn& text) {
  text_area += text.Area();
  text_lines += text.weight;
}

bool LAFrameRgn::MostlyPicture() const {
  constexpr int32_t kMostLines = 10;
  const int64_t picture_area = largest_picture == nullptr ? 0 : largest_picture->Area();
  // Text may cover up to 1.25 times the area of the largest picture: beside a picture of 1000,
  // 1249 passes and 1250 doesn't. Without a picture the comparison is against zero and fails.
  return text_lines <= kMostLines && text_area * 80 < picture_area * 100;
}

bool LAFrameRgn::Contains(const LARgn& region) const {
  constexpr int32_t kMargin = 30;
  const int32_t x = (region.LeftPlusRight() + 1) / 2;
  const int32_t y = (region.TopPlusBottom() + 1) / 2;
  // The centre test keeps out what merely sits on a side. For a frame that starts at 100, a region
  // from 75 to 110 is within the margin, but its centre of 93 is outside.
  return region.InsideBox(
             {box.left - kMargin, box.top - kMargin, box.right + kMargin, box.bottom + kMargin}) &&
         x > box.left && x < box.right && y > box.top && y < box.bottom;
}

}  // namespace dorvane
