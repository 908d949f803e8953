/*
 * Finds the text lines of a zone when they are first asked for, and keeps them with the zone next
 * to the region query they were read by. BuildZoneLines extracts the fragments, lets a classifier
 * choose those that are text and sends them through the passes of ZoneLinePass. PageLinesInit has
 * to come first, as it sets the measures in g_state that the passes use. Queries point into the
 * page images held there, so the zones are reset before an image is replaced or dropped. After
 * LineBuildParamsInvalidate, the next call compares old and new queries and keeps the lines whose
 * ink is unchanged.
 */
#include "engine/lines/zone_lines.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <list>
#include <optional>
#include <utility>

#include "engine/bitmap/zone_shape_rows.h"
#include "engine/lines/bent_lines.h"
#include "engine/lines/line_course.h"
#include "engine/lines/line_measures.h"
#include "engine/lines/line_passes.h"
#include "engine/lines/rule_segments.h"
#include "engine/lines/side_by_side.h"
#include "engine/lines/worn_dot.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// What a zone's lines depend on.
struct ZoneInk {
  // Where the region differs, the lines still hold if both regions have the same ink in them, as
  // when a zone only grew over white. Inverted zones need the very same region. The image isn't
  // compared, since changing it resets all zones.
  bool GivesLinesOf(const ZoneInk& other) const {
    const RegionQuery &a = query, &b = other.query;
    return type == other.type && is_speckled == other.is_speckled &&
           a.connectivity == b.connectivity && a.inverted == b.inverted &&
           (HasRegionOf(other) || (!a.inverted && RegionsHoldSameInk(a, b)));
  }
  // SetArea fills either the box or the shape with its shift, so all three have to agree.
  bool HasRegionOf(const ZoneInk& other) const {
    const RegionQuery &a = query, &b = other.query;
    return a.box == b.box && a.shape == b.shape && a.scale.y_shift == b.scale.y_shift;
  }

  RegionQuery query;
  ZoneType type;
  bool is_speckled;
};

struct ZoneText {
  ZoneLineList lines;
  EngineVector<RuleSegment> rules;  // that were cut off them
};

constinit Pool<ZoneText> g_texts{"zone lines", kPageLifetime, 16};
constinit Pool<ZoneInk> g_inks{"region query", kPageLifetime, 16};

constexpr ZoneAttachment<ZoneText> kZoneText(ZoneProperty::kLineList);
constexpr ZoneAttachment<ZoneInk> kZoneInk(ZoneProperty::kRegionQuery);

// PageLinesInit names this and ZoneInkFree as the way to release what is attached to a zone, since
// both kinds come from pools.
void ZoneTextFree(ZoneText* text) {
  g_texts.Free(text);
}
void ZoneInkFree(ZoneInk* ink) {
  g_inks.Free(ink);
}

// The page as region queries see it.
struct PageImage {
  explicit PageImage(const PageRecord& page)
      : image({.width = page.width,
               .height = page.height,
               .margins = kNoMargins,
               .stride = page.stride},
              reinterpret_cast<uint32_t*>(page.data), PixelOrder::kEngine),
        allocator{
            .image = image, .x_resolution = page.x_resolution, .y_resolution = page.y_resolution} {}
  // Region queries keep the address of the allocator, so a page image has to stay where it was
  // made.
  PageImage(const PageImage&) = delete;
  PageImage& operator=(const PageImage&) = delete;

  // Has to stand before the allocator, which is built from it.
  Bitmap image;
  SpanAllocator allocator;
};

struct State {
  LineBuildParams params;
  bool are_lines_valid = false;
  std::optional<PageImage> page;   // made when the first zone needs it: only then it's complete
  std::optional<PageImage> found;  // for zones that zoning finds, if it isn't the same
  EngineVector<uint32_t> page_memory, found_memory;
};
State g_state;

// The region of most zones is one box, and then needs no shape.
void SetArea(RegionQuery& query, const RunShape& shape, int row_shift) {
  const Rect& box = shape.box;
  // A shape with as many pixels as its box has no holes or notches. A shifted one stays a shape,
  // as the box has no place for the shift.
  const bool is_box = row_shift == 0 && RunShapeArea(shape) == int64_t{box.Width()} * box.Height();
  if (is_box) {
    query.box = box;
  } else {
    query.shape = shape;
    query.scale.y_shift = row_shift;
  }
}

enum class Side { kLeft, kRight };

void TakeSide(FragmentList& from, const SideBySide& sides, Side side, FragmentList& to) {
  for (auto next = from.begin(); next != from.end();) {
    // Stepped past before the splice, which carries the iterator over into the other list.
    const auto fragment = next++;
    const int32_t row = DeskewedCentre(**fragment);
    const int32_t column = (*fragment)->box.MiddleX();
    // A fragment whose middle is right on the dividing column goes to the right side, so none is
    // left between the two.
    if (sides.rows.top <= row && row <= sides.rows.bottom &&
        (column < sides.column) == (side == Side::kLeft)) {
      to.splice(to.end(), from, fragment);
    }
  }
}

// Turns the working fragments into lines.
void FindTextLines(LineBuilder& builder) {
  // Text that stands side by side is taken out first, and each side is searched by a call of its
  // own; otherwise rows of the left and right would join into one line. The rest goes through the
  // orientation vote, and is grouped here if that builds no lines. Deskewing comes first because
  // TakeSide sorts by deskewed rows.
  const RowRange rows = DeskewFragments(builder.working, builder.course);
  struct TextBeside {
    int32_t top;
    ZoneLineList lines;
  };
  // Kept apart until the rest has its lines, as only then can their place among them be found.
  std::list<TextBeside> beside;
  for (const SideBySide& sides : FindSidesBySide(builder.working, builder.params)) {
    ZoneLineList& lines = beside.emplace_back(TextBeside{sides.rows.top, {}}).lines;
    for (const Side side : {Side::kLeft, Side::kRight}) {
      // Stays empty: the part gets its fragments straight into its working list.
      FragmentVector no_source;
      ZoneLineList found;
      LineBuilder part(builder.params, builder.course, builder.zone_id, no_source, builder.query,
                       found);
      TakeSide(builder.working, sides, side, part.working);
      TakeSide(builder.rules, sides, side, part.rules);
      FindTextLines(part);
      // The left side comes first, so its lines stand before those of the right.
      lines.splice(lines.end(), found);
    }
  }

  ZoneLineList& lines = builder.lines;
  OrientationVote vote(builder.params, builder.course, builder.zone_id, builder.working, lines);
  OrientationVoteSetLimits(vote, rows);
  if (!OrientationVoteBuildLines(vote)) {
    LineBuilderGroupLines(builder);
    LineAssignLeftovers(builder);
  }
  for (TextBeside& part : beside) {
    // The first line that begins below the rows that were side by side, or the end if there is
    // none. Splicing moves whole nodes, so pointers from one line to another stay good.
    const auto place = std::ranges::find_if(
        lines, [&part](const LineRecord& line) { return line.text.top > part.top; });
    lines.splice(place, part.lines);
  }
}

// Rows that were taken for one line are searched by themselves. Marks that stood beside it stand
// beside one of them then.
void PartRows(LineBuilder& builder) {
  ZoneLineList& lines = builder.lines;
  for (auto line = lines.begin(); line != lines.end();) {
    EngineVector<FragmentList> rows = TakeRowsApart(*line);
    // The new lines go in between this one and the next, so the loop doesn't visit them again.
    const auto parted = line++;
    if (rows.empty()) continue;
    for (FragmentList& row : rows) {
      FragmentVector no_source;
      ZoneLineList found;
      LineBuilder part(builder.params, builder.course, builder.zone_id, no_source, builder.query,
                       found);
      part.working = std::move(row);
      FindTextLines(part);
      lines.splice(line, found);
    }
    // The first of the new lines that has reference rows, as marks borrow theirs from the line
    // beside them.
    const auto measured =
        std::find_if(std::next(parted), line, std::mem_fn(&LineRecord::has_reference_rows));
    // Has to happen before the line is erased, or the marks would point to a line that is gone.
    for (LineRecord& marks : lines) {
      if (marks.letters_beside == &*parted) {
        marks.letters_beside = measured != line ? &*measured : nullptr;
      }
    }
    lines.erase(parted);
  }
}

// Noise makes lines of more fragments than they have columns. No text is so dense, and later steps
// would take minutes over them.
bool IsNoise(const LineRecord& line) {
  constexpr int32_t kMany = 1000;
  // A line of up to 1000 fragments stays however narrow it is; 1500 of them in 1200 columns are
  // noise.
  return std::ssize(line.main) > std::max(BoundingBox(line.main).Width(), kMany);
}

void DropNoise(ZoneLineList& lines) {
  // Marks beside noise go first, while the line they point to still exists.
  lines.remove_if([](const LineRecord& line) {
    return line.letters_beside != nullptr && IsNoise(*line.letters_beside);
  });
  lines.remove_if(IsNoise);
}

// The order matters: each pass relies on what the ones before it have done.
void ZoneLinePass(int zone, FragmentVector& fragments, const RegionQuery& query, ZoneText& text) {
  ZoneLineList& lines = text.lines;
  const LineBuildParams& params = g_state.params;
  const LevelShift course = CourseOfFragments(fragments);
  LineBuilder builder(params, course, zone, fragments, query, lines);
  builder.is_rule_zone = ZoneGetType(zone) == ZoneType::kFramed;

  WideFragmentPass(builder);
  FindTextLines(builder);
  LineBuilderTakeCommasBack(builder);
  PartRows(builder);
  DropNoise(lines);
  for (LineRecord& line : lines) {
    line.zone_id = zone;
    line.course = course;
    LineComputeReferences(line);
  }
  // A loop of its own, because the line that marks borrow from may come after them in the list.
  for (LineRecord& line : lines) {
    if (line.letters_beside != nullptr) MarkLineBorrowReferences(line);
  }
  // Needs the x-heights of all lines, and their specks before cleaning. One value serves the whole
  // zone, as a single line seldom has enough dots.
  const int32_t dot_ink = LeastInkOfDots(lines);
  for (LineRecord& line : lines) {
    line.references.dot_ink = dot_ink;
    LineCleanNoiseAndMarks(line, params);
  }
  LineUnderlinePass(builder);
  LineWordMarks(builder);
  text.rules = std::move(builder.rule_segments);
}

void FindText(int zone, ZoneText& found) {
  const RegionQuery& query = ZoneRegionQuery(zone);
  const bool is_solid = ZoneGetType(zone) == ZoneType::kSolidBlock;
  FragmentVector fragments =
      is_solid ? RegionQueryExtract(query, FragmentShapes::kAtOnce, SmallComponentFilter)
               : RegionQueryExtract(query, FragmentShapes::kAtOnce);
  // The text stays empty, and BuildZoneLines keeps it like any other, so a blank zone isn't
  // searched again.
  if (fragments.empty()) return;

  FragmentVector text;
  const bool is_classified =
      !query.inverted && ZoneFragmentClassify(query, zone, fragments, text, g_state.params);
  // Inverted zones, and those the classifier gives no answer for, use all their fragments.
  FragmentVector& chosen = is_classified ? text : fragments;
  if (!chosen.empty()) ZoneLinePass(zone, chosen, query, found);
}

void ForgetImages() {
  // The images go before the memory that their pixels are in.
  g_state.page.reset();
  g_state.found.reset();
  VectorFree(g_state.page_memory);
  VectorFree(g_state.found_memory);
}

PageImage& ImageOf(int zone) {
  // Zones of the host always read this one; found zones do so as long as they have no image of
  // their own.
  if (!g_state.page) g_state.page.emplace(CurrentPage());
  return g_state.found && !ZoneIsOfHost(zone) ? *g_state.found : *g_state.page;
}

ZoneInk ZoneInkOf(int zone) {
  PageImage& image = ImageOf(zone);
  const PartitionScope memory(Partition::kPage);

  // Text that is thin or broken is held together by its corners.
  constexpr int32_t kThinRuns = 1;
  const bool joins_corners = StatusGet(StatusWord::kRunLengthClass) == kThinRuns || PageIsCoarse();
  ZoneInk ink = {
      .query = {.allocator = &image.allocator,
                .connectivity = joins_corners ? IpConnectivity::kEight : IpConnectivity::kFour,
                .inverted = ZoneGetInt(zone, ZoneProperty::kInversion) ==
                            static_cast<int32_t>(ZoneInversion::kWhiteOnBlack)},
      .type = ZoneGetType(zone),
      .is_speckled = ZoneTestFlags(zone, ZoneFlag::kSpeckled)};
  RunShape built;
  const ZoneShape area = ZoneGetRunShape(zone, built);
  // Without a shape to point to, the area is in the one built above.
  SetArea(ink.query, area.shape != nullptr ? *area.shape : built, area.row_shift);
  return ink;
}

}  // namespace

// At a resolution of 300, text is 12 to 600 pixels high and small sizes are 1. Products are formed
// before the division, which rounds down: below 167 the small sizes become 0.
LineBuildParams LineBuildParamsFor(int32_t x_resolution, int32_t y_resolution) {
  return {.x_resolution = x_resolution,
          .y_resolution = y_resolution,
          .max_text_height = 2 * y_resolution,
          .min_text_height = y_resolution * 40 / 1000,
          .x_small_size = x_resolution * 6 / 1000,
          .y_small_size = y_resolution * 6 / 1000};
}

void PageLinesInit() {
  ZoneLinesResetAll();
  const PageRecord& page = CurrentPage();
  ForgetImages();
  g_state.params = LineBuildParamsFor(page.x_resolution, page.y_resolution);
  kZoneText.ReleaseWith<ZoneTextFree>();
  kZoneInk.ReleaseWith<ZoneInkFree>();
  g_state.are_lines_valid = true;
}

void PageLinesSetFoundImage(const PageRecord& image, EngineVector<uint32_t> memory) {
  ZoneLinesResetAll();
  // Found zones and the host's own image aren't kept together here: the page itself takes the
  // place of the latter.
  PageLinesDropHostImage();
  g_state.page.emplace(CurrentPage());
  g_state.found.emplace(image);
  g_state.found_memory = std::move(memory);
}

void PageLinesSetHostImage(const PageRecord& image, EngineVector<uint32_t> memory) {
  ZoneLinesResetAll();
  g_state.page.emplace(image);
  // Memory that isn't empty is also the sign by which PageLinesDropHostImage knows that the host
  // has set an image.
  g_state.page_memory = std::move(memory);
}

void PageLinesDropHostImage() {
  if (g_state.page_memory.empty()) return;
  ZoneLinesResetAll();
  // The next zone that needs the page makes it anew from the current one.
  g_state.page.reset();
  VectorFree(g_state.page_memory);
}

void PageLinesFree() {
  ZoneLinesResetAll();
  RuleSegmentsFree();
  ForgetImages();
}

void ZoneLinesReset(int zone) {
  // Lines and query go together, since the fragments in the lines refer to the query.
  kZoneText.Set(zone, nullptr);
  kZoneInk.Set(zone, nullptr);
}

void ZoneLinesResetAll() {
  for (const int zone : ZoneWalk(kEveryZone)) ZoneLinesReset(zone);
}

void LineBuildParamsInvalidate() {
  // Only a note. The zones are compared when lines are next asked for, so several changes in a row
  // cost one comparison.
  g_state.are_lines_valid = false;
}

const Bitmap& ZoneImage(int zone) {
  return ImageOf(zone).image;
}

const RegionQuery& ZoneRegionQuery(int zone) {
  if (const ZoneInk* known = kZoneInk.Get(zone)) return known->query;
  const PartitionScope memory(Partition::kPage);
  // Kept in the pool, so the reference handed out stays good until the zone is reset. A comparison
  // in BuildZoneLines may change what it holds, but not where it is.
  ZoneInk* const ink = g_inks.New(ZoneInkOf(zone));
  kZoneInk.Set(zone, ink);
  return ink->query;
}

ZoneLineList& BuildZoneLines(int zone) {
  if (!g_state.are_lines_valid) {
    for (const int other : ZoneWalk(kEveryZone)) {
      ZoneInk* const known = kZoneInk.Get(other);
      // Without a query there is nothing to compare, and the zone gets one when it's first read.
      if (known == nullptr) continue;
      ZoneInk ink = ZoneInkOf(other);
      if (ink.GivesLinesOf(*known)) {
        *known = std::move(ink);  // fragments ask it where it stands
      } else {
        ZoneLinesReset(other);
      }
    }
    g_state.are_lines_valid = true;
  }
  if (ZoneText* known = kZoneText.Get(zone)) return known->lines;
  const PartitionScope memory(Partition::kPage);
  ZoneText found;
  FindText(zone, found);
  // Attached only when it is complete. Moving the list leaves the lines where they are, so
  // pointers between them still hold.
  ZoneText* const text = g_texts.New(std::move(found));
  kZoneText.Set(zone, text);
  return text->lines;
}

void FileZoneRules(int zone) {
  // Doesn't search for lines itself: a zone whose lines haven't been built files nothing.
  const ZoneText* const text = kZoneText.Get(zone);
  if (text != nullptr) std::ranges::for_each(text->rules, RuleSegmentFile);
}

}  // namespace dorvane
