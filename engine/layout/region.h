// What layout analysis works on: everything that stands on a page becomes a region, read from the
// zones, pictures and rule lines of a LaCallbackTable. The passes classify, group, link, merge and
// order regions; the write-back turns them into the layout of their zones.
//
// All measures are 1/254 inch when the page's zones are analysed, and the page text's own tenths of
// a millimetre otherwise: practically the same. Boxes are inclusive.
//
// Regions live until their LaPage ends, removed ones too, so that lists, links and neighbours may
// point to them.
#ifndef DORVANE_ENGINE_LAYOUT_REGION_H_
#define DORVANE_ENGINE_LAYOUT_REGION_H_

#include <cstdint>
#include <memory>
#include <optional>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// Where the search for a smallest value starts; also "none found", and an edge that is unset.
inline constexpr int32_t kLaFar = 1'222'333'444;
inline constexpr float kLaFarFloat = 1'222'333'440.0F;

// Rules compare measures in single precision.
inline float LaRatio(int64_t measure, int64_t other) {
  return static_cast<float>(measure) / static_cast<float>(other);
}

struct LaExtent {
  int32_t Width() const { return end - start + 1; }

  int32_t start = 0;
  int32_t end = 0;
};

// The common part: a box with the free space around it, which the passes may widen.
struct LARgn {
  LARgn(uint32_t region_id, const Rect& region_box)
      : id(region_id),
        box(region_box),
        across{region_box.left, region_box.right},
        down{region_box.top, region_box.bottom} {}
  virtual ~LARgn() = default;
  LARgn(const LARgn&) = delete;
  LARgn& operator=(const LARgn&) = delete;

  static void* operator new(size_t size) { return PartitionAllocOwned(size); }
  static void operator delete(void* region) { PoolFree(region); }

  int32_t Left() const { return box.left; }
  int32_t Top() const { return box.top; }
  int32_t Right() const { return box.right; }
  int32_t Bottom() const { return box.bottom; }
  int32_t Width() const { return box.right - box.left + 1; }
  int32_t Height() const { return box.bottom - box.top + 1; }
  int64_t Area() const { return int64_t{Width()} * Height(); }
  int32_t LeftPlusRight() const { return box.left + box.right; }  // twice the centre
  int32_t TopPlusBottom() const { return box.top + box.bottom; }
  bool InsideBox(const Rect& outer) const {
    return box.left >= outer.left && box.top >= outer.top && box.right <= outer.right &&
           box.bottom <= outer.bottom;
  }

  uint32_t id;  // of its zone, table or rule line: those of rule lines and zones overlap
  Rect box;
  LaExtent across;  // the horizontal extent
  LaExtent down;    // the vertical extent
};

// `a` covers `b`, too; its extents shrink to what both have in common, but never below the box.
void UniteRegions(LARgn& a, const LARgn& b);

struct LAFrameRgn;

struct LAPicRgn : LARgn {
  LAPicRgn(uint32_t region_id, const Rect& region_box) : LARgn(region_id, region_box) {
    SaveGeometry();
  }
  void SaveGeometry() {
    saved_across = across;
    saved_box = box;
  }

  LAFrameRgn* frame = nullptr;
  LaExtent saved_across;
  Rect saved_box;
  bool merged = false;  // into another picture: most walks leave it out
};

struct LARulingRgn : LARgn {
  using LARgn::LARgn;
  bool IsLinked() const { return in_frame || link_a != 0 || link_b != 0; }

  uint32_t link_a = 0;  // the rulings it forms a frame with; 0 is none
  uint32_t link_b = 0;
  bool in_frame = false;
};
struct LAHRulingRgn : LARulingRgn {
  using LARulingRgn::LARulingRgn;
  uint32_t partner = 0;
};
struct LAVRulingRgn : LARulingRgn {
  using LARulingRgn::LARulingRgn;
  bool inside_box = false;  // of some other region
};

enum class TextRegionSubtype : uint32_t {
  kPlain = 1,
  kFooter = 2,
  kHeader = 3,
  kCaption = 4,   // of the picture in its LaAuxBlock
  kSeparate = 5,  // kept out of the flow of text
  kTableCell = 6,
  kTable = 7,
  kList = 8,
  kSetApart = 9,  // beside the flow: an inset, a marginal note, the text of a frame
};

// What a style attribute of a region says.
enum class LaStyle : int32_t { kNo = 0, kUnknown = 1, kYes = 2 };

enum class LaAlignment : int32_t { kUneven = 0, kUnknown = 1, kFlush = 2 };
enum class LaLastLine : int32_t { kShort = 0, kUnknown = 1, kFull = 2 };
enum class LaPosition : int32_t { kNone = 0, kLeft = 1, kCentre = 2, kRight = 3 };

struct LATextRgn;
using LaTextList = EngineVector<LATextRgn*>;

// The place of a region among its neighbours. Regions that are separate from the start have none.
struct LaIdListBlock {
  // Forgets the neighbours; links and flags stay.
  void Reset();
  // Takes `region` out of the lists.
  void Forget(const LATextRgn* region);

  bool EitherSide() const { return text_on_left || text_on_right; }
  bool EitherWideSide() const { return wide_text_on_left || wide_text_on_right; }

  LATextRgn* link = nullptr;  // what follows in the chain of regions that count as one: no circle
  bool suppressed = false;    // absorbed by the region whose chain holds it
  bool text_on_left = false;
  bool text_on_right = false;
  bool wide_text_on_left = false;
  bool wide_text_on_right = false;
  LaTextList upper;   // neighbours directly above
  LaTextList placed;  // those of them that a walk has passed
  LaTextList lower;
};

// Why a region is set apart.
enum class LaReason : uint32_t {
  kNone = 0,
  kInFrame = 1,
  kUnderRule = 2,   // a note at the foot of the page
  kStraddling = 3,  // two columns
  kInset = 4,
  kOddColumn = 5,
  kPageEdge = 6,
};

struct LaAuxBlock {
  uint32_t picture = 0;  // that a caption belongs to
  bool side = true;
  bool join = false;
  LaReason reason = LaReason::kNone;
};

struct LaTextAttributes {
  LaStyle style_a = LaStyle::kUnknown;
  LaStyle style_b = LaStyle::kUnknown;
  LaStyle style_c = LaStyle::kUnknown;
  int32_t size = 0;  // of the text, in points
  int32_t lines = 1;
};

struct LATextRgn : LARgn {
  static constexpr int32_t kUnmeasuredSize = 65'535;
  static constexpr int32_t kWide = 191;

  LATextRgn(uint32_t region_id, const Rect& region_box, const LaTextAttributes& attributes,
            bool separate = false);

  void SetAttributes(const LaTextAttributes& attributes);  // at least one line

  // Keeps an auxiliary block for captions and text set apart, and for these alone.
  void SetSubtype(TextRegionSubtype value);
  void SetAndSaveSubtype(TextRegionSubtype value) {
    saved_subtype = value;
    SetSubtype(value);
  }
  void SetApart(LaReason reason) {
    SetSubtype(TextRegionSubtype::kSetApart);
    aux->reason = reason;
  }

  bool IsSuppressed() const { return place && place->suppressed; }
  LATextRgn* Link() const { return place ? place->link : nullptr; }
  bool IsGroupable() const;  // plain, list, table
  bool IsBodyText() const { return !IsSuppressed() && IsGroupable(); }
  bool IsPlainBody() const {  // plain, list
    return !IsSuppressed() &&
           (subtype == TextRegionSubtype::kPlain || subtype == TextRegionSubtype::kList);
  }
  bool HasStyle() const {
    return style_a != LaStyle::kNo || style_b != LaStyle::kNo || style_c != LaStyle::kNo;
  }
  bool EndsColumn() const { return ended_by_wrap || followed_by_next; }

  // These compare with the page's text size, five times the mean (LaPageTextSize).
  bool NormalSizeTest(int32_t page_text_size) const;
  int32_t HeadingScore(int32_t page_text_size) const;
  bool IsHeadingLike(int32_t page_text_size) const { return HeadingScore(page_text_size) >= 4; }

  std::optional<LaIdListBlock> place;
  std::optional<LaAuxBlock> aux;
  int32_t size = 0;
  LaStyle style_a = LaStyle::kUnknown;
  LaStyle style_b = LaStyle::kUnknown;
  LaStyle style_c = LaStyle::kUnknown;
  int32_t weight = 1;  // its lines
  LaAlignment alignment = LaAlignment::kUnknown;
  LaLastLine last_line = LaLastLine::kUnknown;
  bool zone_mark = false;  // its zone is white on black
  TextRegionSubtype subtype = TextRegionSubtype::kPlain;
  TextRegionSubtype saved_subtype = TextRegionSubtype::kPlain;
  LaPosition position = LaPosition::kNone;  // of headers and footers

  int32_t group = -1;  // index of its LaRegionGroup
  int32_t column = 0;  // within the group
  bool first_in_group = false;
  bool at_right_edge = false;
  bool in_open_frame = false;
  bool between_neighbours = false;
  bool wide;
  bool ended_by_wrap = false;  // its column ends here; sets the next, too
  bool followed_by_next = false;
  float score = 0;  // as a caption

  // The nearest region of any kind on each side, null for none; see LaRegionFindNeighbours.
  struct Neighbours {
    LARgn* left = nullptr;
    LARgn* right = nullptr;
    LARgn* above = nullptr;
    LARgn* below = nullptr;
  };
  std::optional<Neighbours> neighbours;

  bool removed = false;  // its zone has gone into another one
};

// Sets alignment and last line by the edges of the region's lines.
void ClassifyAlignment(LATextRgn& region, const EngineVector<LaExtent>& lines);

// Folds `b` into `a`; `b` stays as it is.
void MergeTextRegions(LATextRgn& a, const LATextRgn& b);

struct LATableRgn : LATextRgn {
  LATableRgn(uint32_t region_id, const Rect& region_box);

  EngineVector<int32_t> column_bounds;  // one more than there are columns
  int32_t rows = 0;
  int32_t columns = 0;
};

// A rectangle of rulings, with what lies in it.
struct LAFrameRgn : LARgn {
  using LARgn::LARgn;
  void AddPicture(LAPicRgn& picture);
  void CountText(const LATextRgn& text);
  bool MostlyPicture() const;
  // Whether a region lies in the frame, give or take 30 units, with its centre well inside.
  bool Contains(const LARgn& region) const;

  bool closed = false;  // all four sides are there
  LaTextList texts;
  EngineVector<LAPicRgn*> pictures;
  LAPicRgn* largest_picture = nullptr;
  int64_t text_area = 0;
  int32_t text_lines = 0;
};

struct LaCellBorders {
  bool top = false, left = false, right = false, bottom = false;
};

struct LACellRgn : LARgn {
  LACellRgn(uint32_t region_id, const Rect& region_box, uint32_t table, const LaCellBorders& sides)
      : LARgn(region_id, region_box), table_id(table), borders(sides) {}

  uint32_t table_id;
  LaCellBorders borders;
  int32_t first_row = 0;
  int32_t last_row = 0;
  int32_t first_column = 0;
  int32_t last_column = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_REGION_H_
