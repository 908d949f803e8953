#include "engine/prep/page_ornaments.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/bitmap/zone_shape_rows.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

struct Piece {
  int zone;
  Rect box;
  uint32_t ink;

  bool IsSolid() const { return int64_t{4} * ink >= 3 * RectArea(box); }
};
using Pieces = EngineVector<Piece>;

Pieces TextPieces() {
  Pieces pieces;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (ZoneIsOfHost(zone)) continue;
    for (const LineRecord& line : BuildZoneLines(zone)) {
      for (const FragmentList* fragments : {&line.main, &line.secondary}) {
        for (const auto& fragment : *fragments) {
          pieces.push_back({zone, fragment->box, fragment->pixel_count});
        }
      }
    }
  }
  return pieces;
}

int32_t ElementAt(EngineVector<int32_t> values, ptrdiff_t percent) {
  const auto place = values.begin() + (std::ssize(values) - 1) * percent / 100;
  std::ranges::nth_element(values, place);
  return *place;
}

// A line of dashes, down the page or across it.
struct Chain {
  Pieces dashes;
  Rect box;
};

class BorderSearch {
 public:
  explicit BorderSearch(const Pieces& pieces) {
    EngineVector<int32_t> heights;
    for (const Piece& piece : pieces) heights.push_back(piece.box.Height());
    if (heights.empty()) return;
    longest_ = ElementAt(std::move(heights), 90) / 2;
    down_ = FindChains(pieces, &Rect::left, &Rect::top, &Rect::bottom);
    if (!down_.empty()) across_ = FindChains(pieces, &Rect::top, &Rect::left, &Rect::right);
  }

  // A row of hyphens is text unless a line of dashes goes on from it. Where there are many lines,
  // they are a ground of dots.
  EngineVector<Chain> Borders() const {
    constexpr size_t kMost = 8;
    if (down_.size() > kMost) return {};
    EngineVector<Chain> borders = down_;
    for (const Chain& chain : across_) {
      const int32_t reach = 4 * longest_;
      const bool meets = std::ranges::any_of(down_, [&](const Chain& other) {
        return std::min(std::abs(chain.box.top - other.box.top),
                        std::abs(chain.box.bottom - other.box.bottom)) <= reach;
      });
      if (meets) borders.push_back(chain);
    }
    return borders;
  }

 private:
  using Side = int32_t Rect::*;

  // `across` is where the pieces of a line agree, `from` and `to` are their ends along it.
  EngineVector<Chain> FindChains(Pieces pieces, Side across, Side from, Side to) const {
    std::erase_if(pieces, [&](const Piece& piece) {
      return !piece.IsSolid() || piece.box.*to - piece.box.*from + 1 > longest_;
    });
    std::ranges::sort(pieces, {}, [across](const Piece& piece) { return piece.box.*across; });
    EngineVector<Chain> chains;
    for (auto first = pieces.begin(); first != pieces.end();) {
      auto last = std::next(first);
      while (last != pieces.end() && last->box.*across - first->box.*across <= 2) ++last;
      AddChains({first, last}, from, to, chains);
      first = last;
    }
    return chains;
  }

  // The dashes of a line are of one length and stand close. Dots and strokes of letters that stand
  // below one another do not, and whole letters are not solid.
  static void AddChains(Pieces pieces, Side from, Side to, EngineVector<Chain>& chains) {
    constexpr size_t kFewest = 10;
    std::ranges::sort(pieces, {}, [from](const Piece& piece) { return piece.box.*from; });
    Chain chain;
    const auto finish = [&] {
      if (chain.dashes.size() >= kFewest) chains.push_back(std::move(chain));
      chain = {};
    };
    for (const Piece& piece : pieces) {
      if (!chain.dashes.empty()) {
        const Rect& before = chain.dashes.back().box;
        const int32_t length = before.*to - before.*from + 1;
        const int32_t gap = piece.box.*from - before.*to - 1;
        const int32_t difference = piece.box.*to - piece.box.*from + 1 - length;
        if (gap < 1 || gap > 2 * length || 4 * std::abs(difference) > length + 4) finish();
      }
      chain.dashes.push_back(piece);
      BoxUnion(chain.box, piece.box);
    }
    finish();
  }

  int32_t longest_ = 0;  // dashes are short beside letters
  EngineVector<Chain> down_, across_;
};

// Corners may be round: the short pieces that go on from a border belong to it. Letters beside it,
// which have more ink, don't.
Pieces WithCorners(const EngineVector<Chain>& borders, Pieces others) {
  Pieces found;
  for (const Chain& border : borders) {
    found.insert(found.end(), border.dashes.begin(), border.dashes.end());
  }
  for (size_t i = 0; i < found.size(); ++i) {
    const auto [zone, dash, ink] = found[i];
    const int32_t length = std::max(dash.Width(), dash.Height());
    const Rect reach = RectGrown(dash, length, length);
    const auto near = std::ranges::partition(others, [&](const Piece& piece) {
      return !RectsOverlap(reach, piece.box) ||
             std::max(piece.box.Width(), piece.box.Height()) > 3 * length / 2 ||
             2 * piece.ink > 3 * ink;
    });
    found.insert(found.end(), near.begin(), near.end());
    others.erase(near.begin(), near.end());
  }
  return found;
}

void Erase(const Piece& piece) {
  const bool is_white = ZoneGetInt(piece.zone, ZoneProperty::kInversion) != 0;
  for (int32_t y = piece.box.top; y <= piece.box.bottom; ++y) {
    uint8_t* const row = CurrentPage().Row(y);
    (is_white ? BitSpanSet : BitSpanClear)(row, piece.box.left, piece.box.right);
  }
}

bool IsBlank(int zone) {
  RunShape built;
  const ZoneShape own = ZoneGetRunShape(zone, built);
  return own.shape != nullptr &&
         RunShapeCountInk(*own.shape, PageView(CurrentPage()), {.y_shift = own.row_shift}) == 0;
}

// Zoning takes a box for a table. Without its rules, the text in it is like any other.
BoxedTexts TreatBoxesAsText(const PageFrames& frames) {
  BoxedTexts texts;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    const ZoneType type = ZoneGetType(zone);
    if (type != ZoneType::kTable && type != ZoneType::kFramed) continue;
    bool has_box = false, has_grid = false;
    for (const PageFrame& frame : frames) {
      if (!RectsOverlap(frame.ink.box, ZoneGetBox(zone))) continue;
      (RunShapeHoleCount(frame.ink) == 1 ? has_box : has_grid) = true;
    }
    if (!has_box || has_grid) continue;
    ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kPlain}});
    texts.push_back({zone, ZoneGetBox(zone)});
  }
  return texts;
}

}  // namespace

BoxedTexts PageEraseOrnaments(const PageFrames& frames) {
  ErasePageFrames(frames);
  const BoxedTexts texts = TreatBoxesAsText(frames);
  if (!frames.empty()) ZoneLinesResetAll();
  const Pieces pieces = TextPieces();
  const Pieces dashes = WithCorners(BorderSearch(pieces).Borders(), pieces);
  std::ranges::for_each(dashes, Erase);
  if (!dashes.empty()) ZoneLinesResetAll();
  if (frames.empty() && dashes.empty()) return texts;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (!ZoneIsOfHost(zone) && IsBlank(zone)) ZoneRemove(zone);
  }
  return texts;
}

void BoxedTextsBecomeFramed(const BoxedTexts& texts) {
  for (const auto& [zone, box] : texts) {
    if (ZoneGetType(zone) == ZoneType::kPlain && ZoneGetBox(zone) == box) {
      ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kFramed}});
    }
  }
}

}  // namespace dorvane
