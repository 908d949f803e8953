/*
 * Turns the blobs of one zone after another into lines of text and hands them out singly. Blobs
 * that can't be letters leave while the zone is read. The rest are filed into segments, pieces of
 * lines within upright strips of the page called slots; these are rid of shading, joined with
 * their stray parts and linked from left to right, and a chain of links becomes a line. Blobs pass
 * from blobs_ to a segment, to lines_ and then to the caller, and the destructor frees those that
 * have stopped on the way.
 */
#include "engine/lines/line_segments.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/lines/blob_groups.h"
#include "engine/lines/blob_shape.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/rule_segments.h"
#include "engine/lines/segment_line.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// Two thirds of an inch: 200 columns at 300 dots an inch.
int32_t SlotWidth() {
  return 2 * CurrentResolution().x / 3;
}

bool IsPrintThin() {
  constexpr int32_t kThinRuns = 1;
  return StatusGet(StatusWord::kRunLengthClass) == kThinRuns;
}

// Heights of segments are measured from row to row.
int32_t HeightOf(const Rect& box) {
  return box.Down();
}
// Both end rows count: 10 to 20 and 15 to 30 share 6. The result is 0 or less when the boxes have
// no row in common, here -4 for 10 to 20 and 25 to 30, and callers rely on that.
int32_t SharedRows(const Rect& a, const Rect& b) {
  return std::min(a.bottom, b.bottom) - std::max(a.top, b.top) + 1;
}

// A thin blob is a rule: it goes to the page's rule segments.
void RuleSegmentFromBlob(const Blob& blob, bool is_vertical) {
  const Rect& box = blob.box;
  RuleSegment rule{.is_vertical = is_vertical, .flags = blob.flags, .zone_id = blob.zone_id};
  const Span &first = blob.spans.front(), &last = blob.spans.back();
  if (is_vertical) {
    rule.x0 = (first.first + first.last) / 2;
    rule.y0 = first.row;
    rule.x1 = (last.first + last.last) / 2;
    rule.y1 = last.row;
    rule.thickness = std::abs(rule.x0 - rule.x1);
  } else {
    constexpr int32_t kWornRows = 2;
    // When the topmost span begins in the left half, the rule falls to the right, so its left end
    // gets the upper row. Both ends are set 2 rows inwards: a box from row 100 to 110 gives 102
    // and 108.
    const bool falls = first.first < box.MiddleX();
    rule.x0 = box.left;
    rule.y0 = falls ? box.top + kWornRows : box.bottom - kWornRows;
    rule.x1 = box.right;
    rule.y1 = falls ? box.bottom - kWornRows : box.top + kWornRows;
    rule.thickness = std::abs(rule.y0 - rule.y1);
  }
  RuleSegmentFile(rule);
}

enum class BlobKind {
  kText,
  kDropped,
  kNoText,
  kVerticalRule,
  kHorizontalRule,
  kVerticalStroke,    // holds a stroke that can be cut out,
  kHorizontalStroke,  // and is none of the others if it can't
};

// The order of the tests matters: the first that fits decides, and later ones count on what
// earlier ones have taken out. Only the stroke kinds are provisional; AcceptBlob settles them
// after trying to cut.
BlobKind KindOf(const Blob& blob) {
  using enum BlobKind;
  const RecognitionResolution& sizes = CurrentResolution();
  const int32_t width = blob.box.Width(), height = blob.box.Height();
  const int32_t tall = sizes.max_char_height + sizes.max_char_height / 2;
  const int32_t wide = 2 * sizes.max_char_width;
  const bool is_inverted = ZoneIsInvertedFlag(blob.zone_id);
  if (is_inverted && BlobOutsideZoningMask(blob)) return kDropped;
  // In a list zone height alone decides, so nothing there is taken for a rule because of its
  // shape.
  if (ZoneGetType(blob.zone_id) == ZoneType::kList) return height <= tall ? kText : kDropped;

  // The division drops fractions: 3 columns by 64 rows is a rule, as 3 < 4, but a blob of less
  // than 16 rows never passes, since its sixteenth is 0.
  if (width < height / 16 && width < sizes.min_char_width) return kVerticalRule;
  if (width < height / 16 || (width < height / 8 && height > sizes.max_char_height)) {
    return kVerticalStroke;
  }
  if (height < width / 16 && height < sizes.min_char_height) {
    return height < 2 && blob.box.top < 4 ? kDropped : kHorizontalRule;
  }
  if (height < width / 16 || (height < width / 8 && width > sizes.max_char_width)) {
    return kHorizontalStroke;
  }
  if (height > tall || width > wide) return height > width ? kVerticalStroke : kHorizontalStroke;

  constexpr int kManyHoles = 15;
  const int32_t quarter_inch = sizes.y / 4;
  // More than 15 holes in all, and more than 15 for each quarter inch of height. With 75 rows to
  // the quarter inch, a blob of 150 rows needs 31.
  const bool is_net = !is_inverted && blob.hole_count > kManyHoles &&
                      blob.hole_count * quarter_inch > kManyHoles * height;
  if (is_net) return kNoText;
  if ((blob.flags & kBlobCut) != 0) return BlobGroupNear(blob) ? kNoText : kVerticalRule;
  // Ink must fill at least 9 percent of the box: 36 pixels of 20 by 20. The product is taken in 64
  // bits, as it could outgrow 32 for a large blob.
  return 100 * int64_t{blob.pixel_count} < 9 * RectArea(blob.box) ? kDropped : kText;
}

// Where there is no stroke in it to cut out, most of what is too large for a letter is no text.
bool IsTooLarge(const Blob& blob, BlobKind kind) {
  const RecognitionResolution& sizes = CurrentResolution();
  const int32_t width = blob.box.Width(), wide = 2 * sizes.max_char_width;
  const int32_t tall = sizes.max_char_height + sizes.max_char_height / 2;
  if (kind == BlobKind::kVerticalStroke) return true;
  return width > 2 * wide || (width > wide && blob.box.Height() > tall / 2);
}

// Whether the blobs stand together like letters.
bool HasLetters(const LineSegment& segment) {
  constexpr int kEnough = 5;
  if (100 * int64_t{segment.pixel_count} <= 9 * RectArea(segment.box)) return false;
  const int32_t first_right = segment.blobs->box.right;
  int score = segment.blobs->hole_count > 0 ? 2 : 1;
  for (const Blob* blob = segment.blobs->next; blob != nullptr; blob = blob->next) {
    score += (blob->box.Height() >= CurrentResolution().min_char_height) + (blob->hole_count > 0);
    if (blob->box.Width() > blob->box.left - first_right) score += 2;
  }
  return score >= kEnough;
}

// Whether those letters fill so much of a slot that they are text for sure.
bool IsText(const LineSegment& segment) {
  int32_t low_width = 0, high_width = 0;
  for (const Blob* blob = segment.blobs; blob != nullptr; blob = blob->next) {
    const bool is_high = blob->box.Height() >= CurrentResolution().min_char_height;
    (is_high ? high_width : low_width) += blob->box.Width();
  }
  const int32_t slot = SlotWidth();
  // With slots of 200 columns, low blobs must cover more than 75 together, or high ones more than
  // 100.
  return (8 * low_width > 3 * slot || 2 * high_width > slot) && HasLetters(segment);
}

// An initial beside the lines that it begins belongs to none of them.
bool DifferentSize(const LineSegment& a, const LineSegment& b) {
  if ((!a.starts_zone && !b.starts_zone) || SharedRows(a.box, b.box) <= 0) return false;
  const RecognitionResolution& sizes = CurrentResolution();
  // Rows are converted to the scale of columns, with rounding, so that height and width compare on
  // pages with unequal resolutions: 100 rows at 100 an inch count as 200 where columns are 200 an
  // inch.
  const auto height = [&sizes](const Rect& box) {
    return (box.Height() * sizes.x + sizes.y / 2) / sizes.y;
  };
  const auto [lower, taller] = std::minmax(a.box, b.box, [&](const Rect& one, const Rect& other) {
    return height(one) < height(other);
  });
  // The difference must exceed a quarter of the smaller height: beside 40, a height of 51 is
  // different and 50 is not.
  return 2 * height(taller) > taller.Width() && height(lower) > sizes.min_char_height &&
         height(taller) - height(lower) > height(lower) / 4;
}

// Two lines above each other rather than a line and its marks.
bool AreSeparate(const Rect& a, const Rect& b) {
  // Here `lower` is the one of less height, wherever it stands on the page.
  const auto [lower, taller] = std::minmax(
      a, b, [](const Rect& one, const Rect& other) { return HeightOf(one) < HeightOf(other); });
  if (2 * HeightOf(lower) > HeightOf(taller)) return true;
  // Below a third of an inch a mark of up to half the height belongs to the line. In larger print
  // a mark wholly above is separate, and one wholly below only if it is higher than a third: under
  // 120 rows, 45 is separate and 40 is not.
  if (HeightOf(taller) < CurrentResolution().y / 3) return false;
  if (lower.bottom < taller.top) return true;
  return lower.top > taller.bottom && HeightOf(taller) < 3 * HeightOf(lower);
}

// Box, ink and chain have to grow together, since later tests weigh the ink against the box. The
// chain stays sorted by left edge.
void Add(LineSegment& segment, Blob* blobs, const Rect& box, uint32_t pixel_count) {
  segment.blobs = BlobChainMergeByLeft(segment.blobs, blobs);
  BoxUnion(segment.box, box);
  segment.pixel_count += pixel_count;
}

void Join(LineSegment& segment, LineSegment& other) {
  // The other segment gives up its chain here, so it can be erased without the blobs having two
  // owners.
  Add(segment, std::exchange(other.blobs, nullptr), other.box, other.pixel_count);
  segment.starts_zone |= other.starts_zone;
}

// How far a row lies from the blobs of a segment, on average.
int32_t DistanceFrom(const LineSegment& segment, int32_t row) {
  // A blob that covers the row counts as 0: for blobs in rows 10 to 30 and 20 to 30, row 14 gives
  // (0 + 6) / 2 = 3. An empty segment would divide by zero.
  int64_t sum = 0, count = 0;
  for (const Blob* blob = segment.blobs; blob != nullptr; blob = blob->next, ++count) {
    sum += std::max({blob->box.top - row, row - blob->box.bottom, 0});
  }
  return static_cast<int32_t>(sum / count);
}

// What a dot, an accent or a part of a broken letter belongs to: the nearest line with letters, or
// else the nearest taller mark.
LineSegment* LineAround(const LineSegment& part, auto& slot) {
  const int32_t row = part.box.MiddleY();
  LineSegment* line = nullptr;
  std::pair<bool, int32_t> best;
  for (LineSegment& other : slot) {
    const int32_t height = HeightOf(other.box);
    const bool is_near = row >= other.box.top - height && row <= other.box.bottom + height;
    // Asking for a greater height also keeps the part from finding itself, as it stands in the
    // same slot.
    if (!is_near || height <= HeightOf(part.box) || other.spans_lines ||
        DifferentSize(part, other) || AreSeparate(part.box, other.box)) {
      continue;
    }
    // Pairs compare their first member first, and false comes before true: a segment of text beats
    // a nearer one that is none. Among equals the first found stays.
    const std::pair found(!other.is_text, DistanceFrom(other, row));
    if (2 * found.second > height || (line != nullptr && found >= best)) continue;
    line = &other;
    best = found;
  }
  return line;
}

}  // namespace

LineSegmentPass::LineSegmentPass(ZoneSource zones)
    : source_(std::move(zones)),
      tracker_(IsPrintThin() || PageIsCoarse() ? IpConnectivity::kEight : IpConnectivity::kFour) {
  const RecognitionResolution& sizes = CurrentResolution();
  const bool keeps_all = IsPrintThin() || AcqIsLowResolution();
  // At 300 dots an inch the tolerance is 300 / 100 - 2 = 1.
  tracker_.SetTolerances(keeps_all ? 0 : sizes.x / 100 - 2, keeps_all ? 0 : sizes.y / 100 - 2);
}

LineSegmentPass::~LineSegmentPass() {
  // Blobs are still here if a read was cancelled and the pass is then given up. Lines already
  // handed out have left lines_ and aren't freed.
  for (Blob* const blob : blobs_) BlobFree(blob);
  for (const BlobLine& line : lines_) BlobFreeChain(line.blobs);
  for (const Slot& slot : slots_) {
    for (const LineSegment& segment : slot) BlobFreeChain(segment.blobs);
  }
  BlobGroupsFree();
}

NextLine LineSegmentPass::TrackLineSegments(BlobLine& line) {
  line = {};
  if (lines_.empty()) {
    if (is_at_end_) return NextLine::kNoMoreZones;
    const TrackerEndCode end = ReadZone();
    // The blobs read so far stay in blobs_, and the next call goes on with the same zone.
    if (end == TrackerEndCode::kCancelled) return NextLine::kNotNow;
    // The end of the input is only noted, because the zone that came with it still has to be
    // worked through. The next call that finds no line left reports it.
    is_at_end_ = end == TrackerEndCode::kEndOfInput;
    DropSpecks();
    for (Blob* const blob : std::exchange(blobs_, {})) File(blob);
    // Shading goes first, before its pieces can be marked as text or joined to real lines.
    for (Slot& slot : slots_) DropTexture(slot);
    MarkText();
    // Slots go from left to right, so what moves into the slot on the right takes part when that
    // one is joined within itself.
    for (size_t i = 0; i < kSlotCount; ++i) {
      JoinWithinSlot(slots_[i]);
      JoinAcrossSlots(i);
    }
    Link();
  }
  if (lines_.empty()) return NextLine::kZoneEnd;
  line = lines_.back();
  lines_.pop_back();
  return NextLine::kLine;
}

TrackerEndCode LineSegmentPass::ReadZone() {
  for (;;) {
    Blob* blob = nullptr;
    const TrackerEndCode end = tracker_.NextBlob(source_, blob);
    if (end != TrackerEndCode::kNone) return end;
    if (blobs_.empty()) {
      zone_ = blob->zone_id;
      zone_box_ = ZoneGetBox(zone_);
    }
    // What is left when a stroke was cut out of a blob is looked at again.
    for (Blob* waiting = blob; waiting != nullptr;) {
      // Blobs are taken one by one off the front of the chain and cut loose, since AcceptBlob and
      // File treat a blob as a single one.
      Blob* const next = std::exchange(waiting, waiting->next);
      next->next = nullptr;
      Blob* pieces = nullptr;
      if (AcceptBlob(next, pieces)) blobs_.push_back(next);
      while (pieces != nullptr) {
        Blob* const piece = std::exchange(pieces, pieces->next);
        // Pieces go in front of those that wait, so a blob is cut up completely before the next
        // one is looked at.
        piece->next = std::exchange(waiting, piece);
      }
    }
  }
}

// False when the blob is gone; what was left of it is among the pieces.
bool LineSegmentPass::AcceptBlob(Blob* blob, Blob*& pieces) {
  constexpr int kCutPiece = kBlobCut | kBlobSplitPiece;
  BlobKind kind = KindOf(*blob);
  const bool is_vertical =
      kind == BlobKind::kVerticalStroke ||
      (kind != BlobKind::kHorizontalStroke && blob->box.Height() >= blob->box.Width());
  const bool may_hold_stroke = kind == BlobKind::kVerticalStroke ||
                               kind == BlobKind::kHorizontalStroke ||
                               (blob->flags & kCutPiece) == kCutPiece;
  // A blob that held a stroke is used up by the cut. If none is found, the blob comes back whole
  // and its size decides below.
  if (may_hold_stroke && FitSegmentLine(blob, is_vertical, pieces)) return false;
  if (kind == BlobKind::kVerticalStroke || kind == BlobKind::kHorizontalStroke) {
    kind = IsTooLarge(*blob, kind) ? BlobKind::kNoText : BlobKind::kText;
  }
  switch (kind) {
    case BlobKind::kText:
      return true;
    case BlobKind::kNoText:
      // The blob now belongs to the groups and must not be freed here, unlike a rule, of which
      // only the measures are kept.
      FilterAndGroupBlobs(blob);
      return false;
    case BlobKind::kVerticalRule:
    case BlobKind::kHorizontalRule:
      RuleSegmentFromBlob(*blob, kind == BlobKind::kVerticalRule);
      break;
    default:
      break;
  }
  BlobFree(blob);
  return false;
}

// Where there are many letters, what is much smaller than any of their dots is dirt.
void LineSegmentPass::DropSpecks() {
  constexpr int32_t kFewestLetters = 16, kSpeckAt300 = 15;
  const RecognitionResolution& sizes = CurrentResolution();
  // At 300 dots an inch a letter is higher than 4 * 300 / 72 = 16 rows, and a speck has 15 pixels
  // at most; at 200 it has 6.
  const int32_t least_letter = 4 * sizes.y / 72;
  const int64_t speck = int64_t{kSpeckAt300} * sizes.x * sizes.y / (300 * 300);
  const auto inch_of = [&](const Blob* blob) {
    const int32_t column = blob->box.MiddleX() - zone_box_.left;
    return static_cast<size_t>(std::max(column, 0) / sizes.x);
  };
  EngineVector<int32_t> letters(static_cast<size_t>(CurrentPage().width / sizes.x + 1));
  // Letters are counted by inch-wide columns over the whole height of the zone. The count must be
  // complete before anything is erased, as it decides which columns are cleaned.
  for (const Blob* const blob : blobs_) letters[inch_of(blob)] += blob->box.Height() > least_letter;
  std::erase_if(blobs_, [&](Blob* blob) {
    if (letters[inch_of(blob)] < kFewestLetters || blob->pixel_count > speck) return false;
    BlobFree(blob);
    return true;
  });
}

LineSegmentPass::Slot& LineSegmentPass::SlotOf(const Rect& box) {
  const int32_t slot = box.MiddleX() / SlotWidth();
  return slots_[std::min(static_cast<size_t>(std::max(slot, 0)), kSlotCount - 1)];
}

// Into the segment of its slot whose rows it shares, or into one of its own.
void LineSegmentPass::File(Blob* blob) {
  const Rect& box = blob->box;
  const int32_t height = HeightOf(box);
  Slot& slot = SlotOf(box);
  // For a segment of height 40 a blob must share 10 rows, reach no more than 30 beyond either end
  // and be at least 15 high. Smaller marks get a segment of their own, and JoinWithinSlot finds
  // their line later.
  const auto takes = [&](const LineSegment& segment) {
    const int32_t its_height = HeightOf(segment.box);
    // A large character at the start of the zone takes no ordinary letters: beside letters of
    // height 32 it counts as an initial from 51 on.
    const bool is_initial = segment.starts_zone && its_height > height + height / 2 + height / 16 &&
                            height > CurrentResolution().min_char_height;
    const int32_t reach = 3 * its_height / 4;
    return !is_initial && 4 * SharedRows(box, segment.box) >= its_height &&
           box.top >= segment.box.top - reach && box.bottom <= segment.box.bottom + reach &&
           8 * height >= 3 * its_height;
  };
  for (LineSegment& segment : slot) {
    // Slots run from the bottom of the page upwards, so the ones that follow end higher still.
    if (segment.box.bottom < box.top) break;
    if (!takes(segment)) continue;
    Add(segment, blob, box, blob->pixel_count);
    return;
  }
  LineSegment segment{.box = box, .blobs = blob, .pixel_count = blob->pixel_count};
  // Near the upper left corner of the zone, measured by the blob's own height.
  segment.starts_zone = box.left - zone_box_.left < height / 2 && box.top - zone_box_.top < height;
  const auto place = std::ranges::find_if(
      slot, [&box](const LineSegment& other) { return other.box.bottom <= box.bottom; });
  slot.insert(place, segment);
}

// Many low segments closely above each other are a shading.
void LineSegmentPass::DropTexture(Slot& slot) {
  constexpr size_t kMany = 30;
  const RecognitionResolution& sizes = CurrentResolution();
  if (slot.size() < kMany) return;
  // The next segment in the list is the one above. The topmost has none and counts as crowded.
  const auto is_crowded = [&](Slot::const_iterator segment) {
    const auto above = std::next(segment);
    const bool is_apart = above != slot.end() && segment->box.top - above->box.bottom >
                                                     std::max(HeightOf(segment->box), 1);
    const bool is_high = HeightOf(segment->box) >= sizes.min_char_height;
    return !is_apart && !(is_high && HasLetters(*segment));
  };
  EngineVector<Slot::iterator> crowded;
  for (auto segment = slot.begin(); segment != slot.end(); ++segment) {
    if (is_crowded(segment)) crowded.push_back(segment);
  }
  // At least 30, and at least three quarters of the slot: with 41 segments it takes 31.
  if (crowded.size() < kMany || 4 * crowded.size() < 3 * slot.size()) return;
  // They were gathered before any is erased, because erasing one would change the neighbours by
  // which the others are judged.
  for (const Slot::iterator segment : crowded) {
    if (HeightOf(segment->box) >= sizes.y / 16) continue;
    BlobFreeChain(segment->blobs);
    slot.erase(segment);
  }
}

void LineSegmentPass::MarkText() {
  // The marks for all slots must be there before the second loop, which counts segments of text in
  // the slots on either side too.
  for (Slot& slot : slots_) {
    for (LineSegment& segment : slot) segment.is_text = IsText(segment);
  }
  for (size_t i = 0; i < kSlotCount; ++i) {
    for (LineSegment& segment : slots_[i]) {
      if (HeightOf(segment.box) > CurrentResolution().max_char_height) continue;
      const auto lies_inside = [&segment](const LineSegment& other) {
        const int32_t row = other.box.MiddleY();
        return &other != &segment && other.is_text && segment.box.top <= row &&
               row <= segment.box.bottom;
      };
      for (size_t j = i == 0 ? 0 : i - 1; j < std::min(i + 2, kSlotCount); ++j) {
        // Two middles in one slot are needed, so a brace beside two lines spans them, while a
        // letter beside a single line doesn't. Such a segment is then kept out of joins and links.
        segment.spans_lines |= std::ranges::count_if(slots_[j], lies_inside) >= 2;
      }
    }
  }
}

void LineSegmentPass::JoinWithinSlot(Slot& slot) {
  for (auto segment = slot.begin(); segment != slot.end();) {
    // The iterator moves on first, since the part may be erased below.
    const auto part = segment++;
    LineSegment* const line = part->spans_lines ? nullptr : LineAround(*part, slot);
    if (line == nullptr) continue;
    Join(*line, *part);
    slot.erase(part);
  }
}

// What stands at the border of its slot may belong to a segment on the other side.
void LineSegmentPass::JoinAcrossSlots(size_t slot) {
  const int32_t width = SlotWidth(), margin = CurrentResolution().y / 100;
  const int32_t left = static_cast<int32_t>(slot) * width;
  for (auto segment = slots_[slot].begin(); segment != slots_[slot].end();) {
    const auto part = segment++;
    // The part must lie wholly in the outer quarter. With slots of 200 columns, slot 1 begins at
    // 200: a part goes left if it ends before 250, and right if it begins after 350.
    const bool is_left = part->box.right < left + width / 4;
    const bool is_right = part->box.left > left + width - width / 4;
    if (part->spans_lines || (is_left ? slot == 0 : !is_right || slot + 1 == kSlotCount)) continue;
    Slot& neighbours = slots_[is_left ? slot - 1 : slot + 1];
    // The other segment must cover the part's rows, give or take a hundredth of an inch, so a part
    // never makes a line much higher.
    const auto line = std::ranges::find_if(neighbours, [&](const LineSegment& other) {
      return !other.spans_lines && other.box.top <= part->box.top + margin &&
             other.box.bottom >= part->box.bottom - margin;
    });
    if (line == neighbours.end()) continue;
    Join(*line, *part);
    slots_[slot].erase(part);
  }
}

// Each segment goes on in the one further right that shares most of its rows.
void LineSegmentPass::Link() {
  const auto fits = [](const LineSegment& left, const LineSegment& right) {
    const int32_t a = HeightOf(left.box), b = HeightOf(right.box);
    const auto [lower, taller] = std::minmax({a, b});
    if (right.is_continued || right.spans_lines) return false;
    // Text doesn't go on in something more than three times as high or as low.
    if ((left.is_text || right.is_text) && taller > 3 * lower) return false;
    // Something lower than a character, such as a dash, needs only one shared row. Others share
    // half of the lesser height: 15 rows for 30 beside 50.
    return lower < CurrentResolution().min_char_height ||
           2 * SharedRows(left.box, right.box) >= lower;
  };
  for (size_t i = 0; i < kSlotCount; ++i) {
    for (LineSegment& segment : slots_[i]) {
      if (segment.spans_lines) continue;
      // A wide word may cover the next slot.
      const size_t reach = segment.box.Width() >= SlotWidth() ? 2 : 1;
      for (size_t j = i + 1; j <= std::min(i + reach, kSlotCount - 1); ++j) {
        int32_t most = 0;
        for (LineSegment& other : slots_[j]) {
          const int32_t shared = SharedRows(segment.box, other.box);
          if (shared <= most || !fits(segment, other)) continue;
          most = shared;
          segment.right = &other;
        }
        // A match in the nearer slot wins, even if the one after it has a segment that shares more
        // rows.
        if (segment.right != nullptr) break;
      }
      // A segment is continued from one on its left at most; otherwise two lines would claim the
      // same blobs.
      if (segment.right != nullptr) segment.right->is_continued = true;
    }
  }

  for (Slot& slot : slots_) {
    for (LineSegment& segment : slot) {
      // Lines are gathered only after all links are set, as only then is it certain which segments
      // begin one.
      if (segment.is_continued) continue;
      if (Blob* const blobs = TakeLine(segment)) {
        lines_.push_back({.blobs = blobs, .zone_id = zone_, .references = {}});
      }
    }
  }
  // The links point into the slots, so these can be emptied only now, when the chains have been
  // followed and hold no blobs any more.
  for (Slot& slot : slots_) slot.clear();
  // The lowest line comes first, because TrackLineSegments takes from the back and so gives the
  // topmost first.
  std::ranges::stable_sort(lines_, std::ranges::greater(),
                           [](const BlobLine& line) { return line.blobs->box.bottom; });
}

// The blobs of a line; null when they are no text.
Blob* LineSegmentPass::TakeLine(LineSegment& first) {
  constexpr int kFewBlobs = 9;
  const RecognitionResolution& sizes = CurrentResolution();
  Blob* line = nullptr;
  for (LineSegment* segment = &first; segment != nullptr; segment = segment->right) {
    // The segment lets go of its blobs, so that from here on the line alone owns them.
    line = BlobChainMergeByLeft(line, std::exchange(segment->blobs, nullptr));
  }
  int count = 0;
  for (const Blob* blob = line; blob != nullptr; blob = blob->next) ++count;
  const bool is_speck = count == 1 && (line->box.Height() < sizes.min_char_height ||
                                       line->box.Width() < sizes.min_char_width);
  if (is_speck) {
    BlobFree(line);
    return nullptr;
  }
  // Ten blobs or more are a line wherever they stand. Fewer that lie near a group of blobs that
  // are no text join it instead.
  if (count > kFewBlobs || !BlobGroupNear(*line)) return line;
  FilterAndGroupBlobs(line);
  return nullptr;
}

}  // namespace dorvane
