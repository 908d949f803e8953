// The page that one run of layout analysis works on: its regions, what the run may do, and what the
// passes have found out. The run driver fills it from the zones, hands it to an analysis entry
// (layout_passes.h), writes the result back and lets it go.
#ifndef DORVANE_ENGINE_LAYOUT_LAYOUT_PAGE_H_
#define DORVANE_ENGINE_LAYOUT_LAYOUT_PAGE_H_

#include <cstdint>
#include <optional>

#include "engine/layout/region_store.h"

namespace dorvane {

// What the passes may do.
struct LaOptions {
  bool flow_joins = true;        // joins a region with the single one below it
  bool caption_merge = true;     // merges the captions of one picture
  bool frame_merge = true;       // merges the text regions within a frame
  bool keep_lists = false;       // lists stay lists, and are joined with lists only
  bool margin_zones = true;      // headers and footers get a position, and are merged by it
  bool merge_margins = false;    // all headers become one, and all footers
  bool flatten_margins = false;  // headers and footers become plain text
  bool join_zones = true;        // merging regions across a picture joins their zones, too
};

// Measures over all regions of a page. An extent without regions is 0 wide.
struct LaPageStats {
  // A box that grows from nothing.
  struct Span {
    void Add(int32_t first, int32_t last) {
      start = std::min(start, first);
      end = std::max(end, last);
    }
    int32_t start = kLaFar;
    int32_t end = 0;
  };
  struct Area {
    void Add(const LARgn& region) {
      across.Add(region.Left(), region.Right());
      down.Add(region.Top(), region.Bottom());
      seen = true;
    }
    Span across;
    Span down;
    bool seen = false;
  };
  // Where the outermost headers, or footers, begin and end.
  struct Margin {
    std::optional<int32_t> left;
    std::optional<int32_t> right;
  };
  struct Text {
    Area all;
    Area body;
    int32_t separate_bottom = 0;
    Margin headers;
    Margin footers;
    int64_t size_sum = 0;  // over all lines
    int64_t line_sum = 0;
  };

  bool HasContent() const { return pictures.seen || text.all.seen; }
  int32_t TextWidth() const;
  int32_t ContentWidth() const;
  int32_t ContentHeight() const;
  int32_t ContentLeft() const;
  int32_t ContentRight() const;
  int32_t ContentRightWithExtents() const { return std::max(ContentRight(), extra_right); }
  int32_t ContentTop() const;
  int32_t TextLeft() const { return text.all.seen ? text.all.across.start : 0; }
  int32_t BodyLeft() const { return text.body.seen ? text.body.across.start : 0; }
  int32_t BodyTop() const { return text.body.seen ? text.body.down.start : 0; }
  int32_t UsableWidth() const { return ContentRight() - ContentLeft() - 149; }

  int32_t width = 0;  // of the page
  int32_t height = 0;
  Area pictures;  // unmerged ones
  Text text;
  int32_t extra_right = 0;  // the rightmost free space that the extents have reached
};

struct LaPage;

// A horizontal section of the page with common columns.
struct LaRegionGroup {
  struct Column {
    int32_t left = 0;
    int32_t right = 0;
    int64_t size = 0;  // of its text
    int32_t top = kLaFar;
    int32_t top_with_extent = kLaFar;  // counting the space above wide regions
    int32_t weight = 0;
    bool styled = true;  // all its regions are
  };

  int32_t Height() const { return bottom - top + 1; }

  int32_t index = 0;
  EngineVector<Column> columns;
  uint32_t head_picture = 0;        // spans the group above its text
  bool column_flag = false;         // its columns are regular
  bool strict_column_flag = false;  // the same, more strictly
  bool ruled = false;               // vertical rulings part its columns
  int32_t top = kLaFar;             // of its groupable text
  int32_t bottom = 0;
  int32_t wide_top = kLaFar;  // of the wide regions among it
  int32_t wide_bottom = 0;
  int32_t previous_bottom = -1;  // of the group above
  int32_t previous_wide_bottom = -1;
};

struct LaPage {
  LaPage(int32_t width, int32_t height, LaCallbackTable* callbacks);

  const LaRegionGroup* Group(int32_t index) const {
    return index >= 0 && index < static_cast<int32_t>(groups.size()) ? &groups[index] : nullptr;
  }

  LaOptions options;
  LaRegionStore regions;
  LaPageStats stats;
  EngineVector<LaRegionGroup> groups;  // from top to bottom, once LaMainPasses has run
  int32_t group_count = 0;             // known before: see LaGroupTextRegions
  std::optional<LaExtent> header_span;
  std::optional<LaExtent> footer_span;
  std::optional<bool> is_short;       // see LaPageShortTest
  std::optional<LaExtent> middle;     // see LaHorizontalPosition
  std::optional<int32_t> text_size;   // see LaPageTextSize
  EngineVector<uint8_t> scan_buffer;  // one mark for each x position, for LaAbove
  bool pre_pass_done = false;
  bool group_text_pass = true;
};

// Measure the regions anew: after regions have been merged, removed or given another subtype.
void LaStatsCollect(LaPage& page);
void LaStatsCollectNonText(LaPage& page);
void LaStatsCollectText(LaPage& page);

// Makes room in the scan buffer for the widest region.
void LaScanBufferFit(LaPage& page);

// Five times the mean text size.
int32_t LaPageTextSize(LaPage& page);

// Whether a region stands in the left two fifths, the middle or the right of the text.
LaPosition LaHorizontalPosition(LaPage& page, const LARgn& region);

// From the first header, or footer, to the last one. Found once.
const LaExtent& LaPageHeaderSpan(LaPage& page);
const LaExtent& LaPageFooterSpan(LaPage& page);

// Whether the text is too low for headers and footers. Found once.
bool LaPageShortTest(LaPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_LAYOUT_PAGE_H_
