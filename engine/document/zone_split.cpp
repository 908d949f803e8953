/*
 * Splits a zone in two, at a height or at a place across. The lines are first brought to page
 * coordinates, then a LineCut for each tells from which character on its text moves. Split shares
 * out the text and puts the new zone after the old one, and the callers measure both again before
 * the lines go back into their zones. When no split is possible the zone keeps its text and its
 * lines return to where they were.
 */
#include "engine/document/zone_split.h"

#include <algorithm>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/line_blocks.h"
#include "engine/document/line_cut.h"
#include "engine/document/line_groups.h"
#include "engine/document/page_document.h"
#include "engine/document/zone_text_builder.h"

namespace dorvane {
namespace {

constexpr int32_t kNoZone = -1;

// Gives the lowest free id. Text zones and extra zones are both searched, as an id must be unique
// among the two.
int32_t DocNewZoneId(const DocPage& page) {
  for (int32_t id = 1; id <= kLastDocZone; ++id) {
    if (DocZoneById(page, id) == nullptr && DocExtraZoneById(page, id) == nullptr) return id;
  }
  return kNoZone;
}

// ---- Places ----

// Lines that stand in their zone already come back to the page while it is split, as its corner
// moves.
void MoveLines(const DocPage& page, DocZone& zone, int32_t direction) {
  if (!page.are_lines_relative) return;
  // The corner is read at the time of the call. Going back after a split therefore uses the new
  // corner, and after a failed one the old, which undoes the first move exactly.
  const int32_t x = direction * zone.line_left;
  const int32_t y = direction * zone.text_box.top;
  for (DocLine& line : zone.lines) {
    if (line.IsDeleted()) continue;
    for (int32_t* place : {&line.left, &line.right, &line.true_left, &line.true_right}) *place += x;
    line.baseline += y;
    for (WhiteMarkup& white : line.whites) {
      white.start += x;
      white.end += x;
      if (!white.HasLeader()) continue;
      white.leader_start += x;
      white.leader_end += x;
    }
  }
}

// Leaders may reach out of their lines.
void ZoneExtentFromLines(DocZone& zone) {
  // The zone must have a line. The top of the text box is left alone, for the caller to set.
  zone.line_left = zone.lines.first->left;
  zone.line_right = zone.lines.first->right;
  const auto add = [&zone](int32_t left, int32_t right) {
    zone.line_left = std::min(zone.line_left, left);
    zone.line_right = std::max(zone.line_right, right);
  };
  for (const DocLine& line : zone.lines) {
    add(line.left, line.right);
    for (const WhiteMarkup& white : line.whites) {
      if (white.HasLeader()) {
        add(white.leader_start, white.leader_end);
      } else {
        add(white.end, white.start);
      }
    }
  }
  const DocLine& last = *zone.lines.last;
  zone.text_box.left = zone.line_left;
  zone.text_box.right = zone.line_right;
  zone.text_box.bottom = last.baseline + DocFontEdgeHeight(last.main_font);
}

// ---- Lines ----

// The characters of a line from `position` on move. `white` is the run before them, null when the
// line isn't cut.
struct LineCut {
  DocLine* line = nullptr;
  int32_t position = 0;
  WhiteMarkup* white = nullptr;
};
using LineCuts = EngineVector<LineCut>;

// One past the last character, so that nothing moves. MovingLine gives the first one, so that
// everything does; PartsText relies on both.
LineCut StayingLine(DocLine& line) {
  return {&line, line.last_position + 1};
}
LineCut MovingLine(DocLine& line) {
  return {&line, line.first_position};
}

// A line is cut at the first gap that reaches to x or beyond it. The margin before the line counts
// as one.
LineCut CutAtX(DocLine& line, int32_t x) {
  if (line.left >= x) return MovingLine(line);
  // A word that x falls into stays. With gaps from 200 to 220 and from 300 to 330, x at 250 cuts
  // at the second gap, and x at 210 at the first.
  WhiteMarkup* white = line.whites.first;
  while (white != nullptr && white->end < x) white = white->next;
  // Without a gap that reaches x, or with only one after the last character, nothing is left to
  // move.
  if (white == nullptr || white->position > line.last_position) return StayingLine(line);
  if (white->position <= line.first_position) return MovingLine(line);
  return {&line, white->position, white};
}

// ---- Zones ----

bool PartsText(const LineCuts& cuts) {
  // Both zones must get at least one character, so a zone without lines isn't split either.
  const auto stays = [](const LineCut& cut) { return cut.position > cut.line->first_position; };
  const auto moves = [](const LineCut& cut) { return cut.position <= cut.line->last_position; };
  return std::ranges::any_of(cuts, stays) && std::ranges::any_of(cuts, moves);
}

// What analysis has found out about the lines no longer holds.
void ForgetFormat(DocZone& zone) {
  LineGroupsFree(zone);
  LineBlocksFree(zone);
  LineBlocksMarkLines(zone);
  zone.text_kind = ZoneText::kUnset;
  zone.state &= ~uint32_t{kZoneAnalysed};
  for (DocLine& line : zone.lines) {
    line.label_white = line.first_tab = nullptr;
    for (WhiteMarkup& white : line.whites) white.next_tab = nullptr;
  }
}

// Lines change their zones, with their fonts. The new zone begins with `font`.
void ZoneSplitLines(const LineCuts& cuts, int32_t font, DocZone& zone, DocZone& added) {
  struct Part {
    DocLine* line = nullptr;
    int32_t font = 0;
    bool moves = false;
  };
  EngineVector<Part> parts;
  for (const LineCut& cut : cuts) {
    const bool moves = cut.position <= cut.line->first_position;
    // Fonts are looked up while the characters still stand in the old zone and before the line is
    // cut.
    parts.push_back({cut.line, FontAtPosition(zone, cut.line->first_position), moves});
    if (cut.white == nullptr) continue;
    DocLine* moved = CutLine(*cut.line, *cut.white);
    parts.push_back({moved, moved->start_font, true});
  }
  ZoneTextBuilder staying(FontAtPosition(zone, -1), zone.characters.size());
  ZoneTextBuilder moving(font, zone.characters.size());
  for (const Part& part : parts) {
    ZoneTextBuilder& text = part.moves ? moving : staying;
    text.Move(*part.line, part.font, zone);
    text.AddLine(*part.line);
  }
  added.font = font;
  // Only after the last Move, as each of them takes its text from `zone`.
  staying.Install(zone);
  moving.Install(added);
}

// Null when all text would stay, or move, or when the page can't have another zone.
DocZone* Split(DocPage& page, DocZone& zone, const LineCuts& cuts, int32_t font) {
  // Settled before anything is changed, so a null result leaves the zone's text and format as they
  // were.
  const int32_t id = PartsText(cuts) ? DocNewZoneId(page) : kNoZone;
  if (id == kNoZone) return nullptr;
  ForgetFormat(zone);
  DocZone& added = *DocZoneNew();
  ZoneSplitLines(cuts, font, zone, added);
  added.id = id;
  added.order = zone.order;
  added.code_page = zone.code_page;
  added.current_font = zone.current_font;
  page.zones.InsertAfter(&zone, &added);
  for (DocZone* part : {&zone, &added}) {
    part->languages.clear();
    part->state |= kZoneSplit;
    // The places of single characters on the image are not kept.
    for (DocChar& character : part->characters) character.box = {};
  }
  return &added;
}

template <typename CutOf>
LineCuts CutLines(const DocZone& zone, CutOf cut_of) {
  LineCuts cuts;
  // Calls cut_of once for each line, in order. DocZoneSplitAtY needs this, as its answer depends
  // on the lines before.
  for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    cuts.push_back(cut_of(*line));
  }
  return cuts;
}

}  // namespace

DocZone* DocZoneSplitAtY(DocPage& page, DocZone& zone, int32_t y) {
  MoveLines(page, zone, 1);
  const DocLine* lower = DocLineFirst(zone);
  while (lower != nullptr && lower->baseline <= y) lower = DocLineNext(*lower);
  bool is_below = false;
  const LineCuts cuts = CutLines(zone, [&](DocLine& line) {
    // Once the first lower line is found, all after it move too, whatever their baselines. With
    // baselines 140, 190 and 240 and y at 190, only the last one moves.
    is_below = is_below || &line == lower;
    return is_below ? MovingLine(line) : StayingLine(line);
  });
  // Read before Split, which takes the text out of the zone. The 0 is not used, since without a
  // lower line nothing moves and Split returns null.
  const int32_t font = lower == nullptr ? 0 : FontAtPosition(zone, lower->first_position);
  DocZone* added = Split(page, zone, cuts, font);
  if (added != nullptr) {
    ZoneExtentFromLines(zone);
    ZoneExtentFromLines(*added);
    // `lower` is now the first line of the new zone.
    added->text_box.top = lower->baseline - DocFontCoreHeight(lower->main_font);
    zone.box = zone.text_box;
    added->box = added->text_box;
    MoveLines(page, *added, -1);
  }
  MoveLines(page, zone, -1);
  return added;
}

DocZone* DocZoneSplitAtX(DocPage& page, DocZone& zone, int32_t x) {
  MoveLines(page, zone, 1);
  const LineCuts cuts = CutLines(zone, [x](DocLine& line) { return CutAtX(line, x); });
  DocZone* added = Split(page, zone, cuts, zone.font);
  if (added != nullptr) {
    // Takes only the lines' own ends, so unlike a split at y, leaders don't widen the zones.
    const auto right_end = [](const DocZone& part) {
      int32_t right = part.lines.first->right;
      for (const DocLine& line : part.lines) right = std::max(right, line.right);
      return right;
    };
    added->line_left = added->lines.first->left;
    for (const DocLine& line : added->lines) {
      added->line_left = std::min(added->line_left, line.left);
    }
    // Both zones keep the old top and bottom, even if the lines of one don't fill that height.
    added->text_box = zone.text_box;
    added->text_box.left = added->line_left;
    for (DocZone* part : {&zone, added}) {
      part->line_right = part->text_box.right = right_end(*part);
      part->box = part->text_box;
    }
    MoveLines(page, *added, -1);
  }
  MoveLines(page, zone, -1);
  return added;
}

// `position` is in page coordinates, also when the lines already stand in their zones. Returns the
// id of the new zone, or kNoZone if the id is unknown or nothing was split.
int32_t DocZoneSplitById(int32_t id, ZoneSplitMode mode, int32_t position) {
  DocPage& page = CurrentDocument().page;
  DocZone* zone = DocZoneById(page, id);
  if (zone == nullptr) return kNoZone;
  const DocZone* added = mode == ZoneSplitMode::kAtY ? DocZoneSplitAtY(page, *zone, position)
                                                     : DocZoneSplitAtX(page, *zone, position);
  return added == nullptr ? kNoZone : added->id;
}

}  // namespace dorvane
