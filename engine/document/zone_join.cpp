/*
 * Merges the second zone into the first. Each reason to refuse is checked before the first change,
 * so a refusal leaves both zones as they were. Lines are paired down the page by their baselines,
 * then moved in that order into a new text for the first zone; where two stand side by side, the
 * second is added to the first and freed. At the end boxes and flags are merged, and the second
 * zone is removed.
 */
#include "engine/document/zone_join.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/line_blocks.h"
#include "engine/document/line_groups.h"
#include "engine/document/page_document.h"
#include "engine/document/zone_text_builder.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

constexpr int32_t kSameBaseline = 15;

// A line of the joined zone: one of either, or one of both side by side.
struct LinePair {
  DocLine* line = nullptr;
  DocLine* joined = nullptr;
};

// Empty when two lines stand in each other's way.
EngineVector<LinePair> PairLines(const DocZone& zone, const DocZone& joined) {
  EngineVector<LinePair> pairs;
  DocLine* x = DocLineFirst(zone);
  DocLine* y = DocLineFirst(joined);
  while (x != nullptr || y != nullptr) {
    LinePair pair = {x, y};
    if (x != nullptr && y != nullptr) {
      // With the second line farther right, baselines 14 apart still make one line; at 15 the
      // higher line goes first, alone.
      const bool is_beside =
          y->left > x->left && std::abs(x->baseline - y->baseline) < kSameBaseline;
      // On one baseline, with the second line not farther right, neither can go first, so the
      // whole join is refused.
      if (!is_beside && x->baseline == y->baseline) return {};
      if (!is_beside) (x->baseline < y->baseline ? pair.joined : pair.line) = nullptr;
    }
    if (pair.line != nullptr) x = DocLineNext(*x);
    if (pair.joined != nullptr) y = DocLineNext(*y);
    pairs.push_back(pair);
  }
  return pairs;
}

// The second zone may begin beside the first one, but not above it or in the middle of it.
bool LiesClear(const DocZone& zone, const DocZone& joined) {
  const DocLine& first = *DocLineFirst(joined);
  // A text box wholly to the right passes at any height. Otherwise the first line may be up to 15
  // higher if it starts right of the zone, and the lines below it may then reach under the zone.
  if (first.baseline > DocLineLast(zone)->baseline || joined.text_box.left > zone.text_box.right) {
    return true;
  }
  return first.baseline >= DocLineFirst(zone)->baseline - kSameBaseline &&
         first.left > zone.text_box.right;
}

// The second line goes on where the first one ends, behind a white run.
void Append(DocLine& joined, DocLine& line) {
  WhiteMarkup* white = WhiteMarkupNew(line);
  // The new white run spans the gap between the lines, so line.right is read here before it moves
  // on below.
  white->start = line.right;
  white->end = joined.left;
  white->position = joined.first_position;
  white->sequence = joined.sequence;
  white->word = joined.first_word;
  joined.whites.Clear([&](WhiteMarkup* other) {
    other->line = &line;
    line.whites.Append(other);
  });
  joined.events.Clear([&](LineAttrEvent* event) { line.events.Append(event); });
  // The changes of one line may be part of a longer chain, so the walk stops at last_font_change,
  // not at null.
  for (FontChange* change = joined.first_font_change; change != nullptr;
       change = change == joined.last_font_change ? nullptr : change->next) {
    change->line = &line;
  }
  if (line.first_font_change == nullptr) line.first_font_change = joined.first_font_change;
  if (joined.last_font_change != nullptr) line.last_font_change = joined.last_font_change;
  line.last_position = joined.last_position;
  line.right = joined.right;
  line.true_right = joined.true_right;
  line.has_single_font =
      line.has_single_font && joined.has_single_font && line.main_font == joined.main_font;
  DocLineFree(&joined);
}

// Puts the lines of both zones together in the first one.
void JoinText(DocZone& zone, DocZone& joined_zone, const EngineVector<LinePair>& pairs) {
  EngineVector<std::pair<int32_t, int32_t>> fonts;
  // All fonts are looked up before the first move, while both zones still have their old text. The
  // 0 for a missing line is never used.
  for (const auto& [line, joined] : pairs) {
    fonts.emplace_back(line == nullptr ? 0 : FontAtPosition(zone, line->first_position),
                       joined == nullptr ? 0 : FontAtPosition(joined_zone, joined->first_position));
  }
  zone.font = pairs.front().line != nullptr ? fonts.front().first : fonts.front().second;
  ZoneTextBuilder text(zone.font, zone.characters.size() + joined_zone.characters.size());
  for (size_t i = 0; i < pairs.size(); ++i) {
    const auto [line, joined] = pairs[i];
    if (line != nullptr) text.Move(*line, fonts[i].first, zone);
    if (joined != nullptr) text.Move(*joined, fonts[i].second, joined_zone);
    // Append frees the second line, so it must have been moved before; from here on only the first
    // one may be used.
    if (line != nullptr && joined != nullptr) Append(*joined, *line);
    text.AddLine(line != nullptr ? *line : *joined);
  }
  text.Install(zone);
}

}  // namespace

bool JoinZones(int32_t id, int32_t joined_id) {
  DocPage& page = CurrentDocument().page;
  DocZone* const zone = DocZoneById(page, id);
  DocZone* const joined = DocZoneById(page, joined_id);
  if (zone == nullptr || joined == nullptr || zone == joined) return false;
  if (DocLineFirst(*zone) == nullptr || DocLineFirst(*joined) == nullptr) return false;
  if (zone->is_marked || joined->is_marked) return false;
  const bool mixes_list = zone->kind != joined->kind &&
                          (zone->kind == DocZoneKind::kList || joined->kind == DocZoneKind::kList);
  if (mixes_list && SettingGet(Setting::kKeepListZones) == 1) return false;
  if (!LiesClear(*zone, *joined)) return false;
  const EngineVector<LinePair> pairs = PairLines(*zone, *joined);
  if (pairs.empty()) return false;

  // A list that is joined with another kind stops being one: either the first zone takes the other
  // kind here, or it has it already.
  if (zone->kind == DocZoneKind::kList) zone->kind = joined->kind;
  LineGroupsFree(*zone);
  // Blocks name lines, and JoinText frees some of those, so the blocks go first and the lines are
  // marked anew without them.
  for (DocZone* part : {zone, joined}) {
    LineBlocksFree(*part);
    LineBlocksMarkLines(*part);
  }
  JoinText(*zone, *joined, pairs);
  BoxUnion(zone->text_box, joined->text_box);
  BoxUnion(zone->box, joined->box);
  zone->line_left = std::min(zone->line_left, joined->line_left);
  zone->line_right = std::max(zone->line_right, joined->line_right);
  zone->layout_flags |= joined->layout_flags & (kContinuedBelow | kFlowsOn);
  zone->state |= kZoneChanged | kZoneSplit;
  page.zones.Remove(joined);
  DocZoneFree(joined);
  return true;
}

}  // namespace dorvane
