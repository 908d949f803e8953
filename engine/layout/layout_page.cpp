/*
 * Measures a page's regions and answers questions derived from those measures. The collect
 * functions refill the stats from the regions and then fit the scan buffer to them. Answers found
 * on demand are kept in the page: text size and middle are dropped when the text is measured anew,
 * but the header span, footer span and shortness keep their first result, so the stats must be
 * filled before these are asked for.
 */
#include "engine/layout/layout_page.h"

#include <algorithm>

namespace dorvane {
namespace {

// A side that no header or footer has set falls back to the edge of the text, or to that of the
// pictures when there is no text.
LaExtent MarginSpan(const LaPageStats& stats, const LaPageStats::Margin& margin) {
  const LaPageStats::Span& text = stats.text.all.across;
  const LaPageStats::Span& pictures = stats.pictures.across;
  const bool has_text = stats.text.all.seen;
  return {margin.left.value_or(has_text ? text.start : stats.ContentLeft()),
          margin.right.value_or(has_text ? text.end : std::max(text.end, pictures.end))};
}

// A region with neither position leaves both sides unset, which leads to the fallback in
// MarginSpan.
void AddToMargin(LaPageStats::Margin& margin, const LATextRgn& region) {
  if (region.position == LaPosition::kLeft) {
    margin.left = std::min(margin.left.value_or(kLaFar), region.Left());
  } else if (region.position == LaPosition::kRight) {
    margin.right = std::max(margin.right.value_or(0), region.Right());
  }
}

void AddText(LaPage& page, const LATextRgn& region) {
  LaPageStats::Text& text = page.stats.text;
  text.all.Add(region);
  if (region.subtype == TextRegionSubtype::kSeparate) {
    text.separate_bottom = std::max(text.separate_bottom, region.Bottom());
  }
  // Regions of unmeasured size stay out of both sums, or they would distort the mean.
  if (region.size < LATextRgn::kUnmeasuredSize) {
    text.line_sum += region.weight;
    // Widened first, so that the product is formed in 64 bits.
    text.size_sum += int64_t{region.weight} * region.size;
  }
  if (region.IsBodyText()) text.body.Add(region);
  if (region.subtype == TextRegionSubtype::kFooter) AddToMargin(text.footers, region);
  if (region.subtype == TextRegionSubtype::kHeader) AddToMargin(text.headers, region);
}

}  // namespace

int32_t LaPageStats::TextWidth() const {
  // Both edges count: text from 200 to 1000 is 801 wide.
  return text.all.seen ? text.all.across.end - text.all.across.start + 1 : 0;
}

int32_t LaPageStats::ContentWidth() const {
  return HasContent() ? ContentRight() - ContentLeft() + 1 : 0;
}

int32_t LaPageStats::ContentHeight() const {
  if (!HasContent()) return 0;
  return std::max(text.body.down.end, pictures.down.end) -
         std::min(text.body.down.start, pictures.down.start) + 1;
}

int32_t LaPageStats::ContentLeft() const {
  // Without content both starts are still kLaFar, hence the test. The right edge needs none, as an
  // empty span ends at 0.
  return HasContent() ? std::min(text.all.across.start, pictures.across.start) : 0;
}

int32_t LaPageStats::ContentRight() const {
  return std::max(text.all.across.end, pictures.across.end);
}

int32_t LaPageStats::ContentTop() const {
  // A separate region wins over pictures, and pictures win over text even if the text starts
  // higher. A bottom of 0 means that there is no separate region.
  if (text.separate_bottom != 0) return text.separate_bottom;
  if (pictures.seen) return pictures.down.start;
  return text.all.seen ? text.all.down.start : 0;
}

LaPage::LaPage(int32_t width, int32_t height, LaCallbackTable* callbacks) {
  stats.width = width;
  stats.height = height;
  regions.callbacks = callbacks;
}

void LaStatsCollectNonText(LaPage& page) {
  page.stats.pictures = {};
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged) page.stats.pictures.Add(picture);
  }
  LaScanBufferFit(page);
}

void LaStatsCollectText(LaPage& page) {
  page.stats.text = {};
  page.stats.extra_right = 0;
  // Both derive from the text measures and would be stale after this.
  page.middle.reset();
  page.text_size.reset();
  for (const LATextRgn& region : page.regions.texts) AddText(page, region);
  LaScanBufferFit(page);
}

void LaStatsCollect(LaPage& page) {
  // This call still sizes the buffer with the old text measures; the one after it corrects that.
  LaStatsCollectNonText(page);
  LaStatsCollectText(page);
}

void LaScanBufferFit(LaPage& page) {
  const int32_t right = page.stats.ContentRightWithExtents();
  // Marks run from the left edge, or from 0 if that is further left, up to and including the right
  // edge: -20 to 1900 takes 1921.
  page.scan_buffer.resize(std::max(right + 1 - std::min(0, page.stats.ContentLeft()), 0));
}

int32_t LaPageTextSize(LaPage& page) {
  constexpr int32_t kUnknownSize = 50;
  const LaPageStats::Text& text = page.stats.text;
  if (!page.text_size) {
    page.text_size =
        text.line_sum < 1
            ? kUnknownSize
            : static_cast<int32_t>((text.size_sum * 5 + text.line_sum / 2) / text.line_sum);
  }
  return *page.text_size;
}

LaPosition LaHorizontalPosition(LaPage& page, const LARgn& region) {
  if (!page.middle) {
    const int32_t left = page.stats.TextLeft();
    const int32_t right = page.stats.text.all.across.end;
    // Positions are doubled to avoid halving centres. Text from 200 to 1900 gives 680 and a middle
    // from 1420 to 2780, so a region from 200 to 1000, with the sum 1200, is left.
    const int32_t fifths = (2 * (right - left) + 2) / 5;
    page.middle = {left + right - fifths, left + right + fifths};
  }
  if (region.LeftPlusRight() <= page.middle->start) return LaPosition::kLeft;
  return region.LeftPlusRight() < page.middle->end ? LaPosition::kCentre : LaPosition::kRight;
}

const LaExtent& LaPageHeaderSpan(LaPage& page) {
  if (!page.header_span) page.header_span = MarginSpan(page.stats, page.stats.text.headers);
  return *page.header_span;
}

const LaExtent& LaPageFooterSpan(LaPage& page) {
  if (!page.footer_span) page.footer_span = MarginSpan(page.stats, page.stats.text.footers);
  return *page.footer_span;
}

bool LaPageShortTest(LaPage& page) {
  constexpr int32_t kShortText = 850;
  const LaPageStats::Span& text = page.stats.text.all.down;
  // Without text the span runs from kLaFar to 0, so the page counts as short.
  if (!page.is_short) page.is_short = text.end - text.start + 1 < kShortText;
  return *page.is_short;
}

}  // namespace dorvane
