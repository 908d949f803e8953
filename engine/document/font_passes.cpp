#include "engine/document/font_passes.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "engine/classify/character_codes.h"
#include "engine/classify/font_table.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"

namespace dorvane {
namespace {

bool IsValid(int32_t font) {
  return DocFontGet(font) != nullptr;
}

void Unlink(DocZone& zone, FontChange* change) {
  zone.font_changes.Remove(change);
  FontChangeFree(change);
}

// ---- Relations ----

void DropChangesWithinOneLook(DocZone& zone) {
  int32_t font = zone.font;
  for (FontChange* change = zone.font_changes.first; change != nullptr;) {
    const int32_t next_font = change->font;
    const bool is_pointless = FontsLookAlike(next_font, font);
    change = is_pointless ? FontChangeRemove(zone, change) : change->next;
    font = next_font;
  }
}

void MoveFontToBullet(DocLine& line) {
  const DocZone& zone = *line.zone;
  FontChange* change = line.first_font_change;
  const WhiteMarkup* white = line.whites.first;
  const int32_t bullet = line.first_position;
  if (change == nullptr || white == nullptr || line.CharCount() < 1 ||
      zone.characters[static_cast<size_t>(bullet)].code != kBulletMark) {
    return;
  }
  if (change->position != white->position) {
    FontChange* const next = change->next;
    if (change == line.last_font_change || change->position != bullet || next == nullptr ||
        next->position != white->position) {
      return;
    }
    Unlink(*line.zone, change);
    line.first_font_change = change = next;
  }
  change->position = bullet;
  line.start_font = change->font;
}

// ---- Attributes of lines ----

struct FontShare {
  int32_t font;
  int32_t count;  // of the line's characters
};

// The fonts of a line in the order in which they first appear. `change` moves on behind the line;
// the answer is the font at its end.
int32_t CollectFonts(const DocLine& line, int32_t font, const FontChange*& change,
                     EngineVector<FontShare>& shares) {
  shares.clear();
  int32_t from = line.first_position;
  const auto add = [&](int32_t to) {
    const auto known = std::ranges::find(shares, font, &FontShare::font);
    if (known != shares.end()) {
      known->count += to - from;
    } else {
      shares.push_back({font, to - from});
    }
    from = to;
  };
  for (; change != nullptr && change->position <= line.last_position; change = change->next) {
    const FontChange* const next = change->next;
    if (next != nullptr && next->position <= change->position) continue;
    add(change->position);
    font = change->font;
  }
  add(line.last_position + 1);
  return font;
}

bool IsBold(DocFontStyle style) {
  return style == DocFontStyle::kBold || style == DocFontStyle::kBoldItalic;
}
bool IsItalic(DocFontStyle style) {
  return style == DocFontStyle::kItalic || style == DocFontStyle::kBoldItalic;
}

int32_t LargestFont(const EngineVector<FontShare>& shares) {
  constexpr int32_t kFewestCharacters = 3;
  const auto size = [](const DocFont& font) {
    return std::tuple(font.point_size, font.char_width);
  };
  int32_t largest = shares.front().font;
  for (const auto& [font, count] : shares) {
    const DocFont* const candidate = DocFontGet(font);
    const DocFont* const known = DocFontGet(largest);
    if (candidate == nullptr || count < kFewestCharacters) continue;
    if (known == nullptr || size(*candidate) > size(*known)) largest = font;
  }
  return largest;
}

bool IsUnderlined(const DocLine& line) {
  bool is_on = false;
  int32_t off_since = line.first_position;
  for (const LineAttrEvent& event : line.events) {
    if (event.position > line.last_position) break;
    if (event.tag != 'U') continue;
    const int32_t position = std::max(event.position, line.first_position);
    if (!is_on && position != off_since) return false;
    is_on = !is_on;
    off_since = position;
  }
  return is_on;
}

void SetAttributes(DocLine& line, const EngineVector<FontShare>& shares) {
  line.flags &= ~static_cast<uint32_t>(kLineUnderlined | kLineItalic | kLineBold);
  const auto all = [&](bool (*has_style)(DocFontStyle)) {
    return std::ranges::all_of(shares, [&](const FontShare& share) {
      const DocFont* const font = DocFontGet(share.font);
      return font != nullptr && has_style(font->style);
    });
  };
  if (all(IsBold)) line.flags |= kLineBold;
  if (all(IsItalic)) line.flags |= kLineItalic;
  if (IsUnderlined(line)) line.flags |= kLineUnderlined;

  const int32_t main_font = std::ranges::max_element(shares, {}, &FontShare::count)->font;
  const int32_t largest_font = LargestFont(shares);
  line.main_font = IsValid(main_font) ? main_font : 0;
  line.largest_font = IsValid(largest_font) ? largest_font : 0;
  const FontChange* const change = line.first_font_change;
  if (change == nullptr ||
      (change == line.last_font_change && change->position == line.first_position)) {
    line.has_single_font = true;
  }
}

// ---- Normal form ----

void MergeIntoZoneFont(DocZone& zone, int32_t first_position) {
  FontChange* change;
  while ((change = zone.font_changes.first) != nullptr &&
         (change->position <= first_position || !IsValid(zone.font))) {
    zone.font = change->font;
    Unlink(zone, change);
  }
  if (!IsValid(zone.font)) zone.font = 0;
  while ((change = zone.font_changes.first) != nullptr &&
         (change->font == zone.font || !IsValid(change->font))) {
    Unlink(zone, change);
  }
}

// Moves a change to the characters that are left for it. False when there are none.
bool AnchorFontChange(FontChange& change) {
  DocLine* line = change.line;
  if (line == nullptr || line->IsDeleted() || change.position > line->last_position) {
    line = line == nullptr ? nullptr : DocLineNext(*line);
    if (line == nullptr) return false;
    change.position = line->first_position;
  }
  change.position = std::max(change.position, line->first_position);
  change.line = line;
  return true;
}

void AnchorFontChanges(DocZone& zone) {
  for (FontChange *change = zone.font_changes.first, *next; change != nullptr; change = next) {
    next = change->next;
    if (!AnchorFontChange(*change)) Unlink(zone, change);
  }
  int32_t font = zone.font;
  for (FontChange *change = zone.font_changes.first, *next; change != nullptr; change = next) {
    next = change->next;
    if ((next != nullptr && next->position <= change->position) || change->font == font) {
      Unlink(zone, change);
    } else {
      font = change->font;
    }
  }
}

// Text in a font that nobody knows takes the font behind it when it stands nearer to that text than
// to the one before, else the font before it.
bool BelongsToNext(const FontChange& change, const FontChange& next, const DocLine& first_line) {
  if (change.line == &first_line && next.line == &first_line) {
    const auto width = [&](int32_t from, int32_t to) {
      return to - from + LineWhiteChars(first_line, from, to);
    };
    return width(change.position, next.position) <
           width(first_line.first_position, change.position);
  }
  const auto distance = [&](const DocLine& line) {
    return std::abs(change.line->baseline - line.baseline);
  };
  return distance(*next.line) < distance(first_line);
}

void DropUnknownFonts(DocZone& zone, const DocLine& first_line) {
  const auto is_unknown = [](int32_t font) { return font == 0 || !IsValid(font); };
  while (is_unknown(zone.font) && zone.font_changes.first != nullptr) {
    zone.font = zone.font_changes.first->font;
    Unlink(zone, zone.font_changes.first);
  }
  for (FontChange *change = zone.font_changes.first, *next; change != nullptr; change = next) {
    next = change->next;
    if (!is_unknown(change->font)) continue;
    if (next != nullptr && BelongsToNext(*change, *next, first_line)) {
      next->position = change->position;
      next->line = change->line;
    }
    Unlink(zone, change);
  }
}

void LinkLinesToFontChanges(DocZone& zone) {
  for (DocLine& line : zone.lines) line.first_font_change = line.last_font_change = nullptr;
  for (FontChange& change : zone.font_changes) {
    if (change.line->first_font_change == nullptr) change.line->first_font_change = &change;
    change.line->last_font_change = &change;
  }
}

}  // namespace

void ZoneFontRelationsPass(DocPage& page) {
  for (DocZone& zone : page.zones) {
    DropChangesWithinOneLook(zone);
    for (DocLine& line : zone.lines) {
      if (!line.IsDeleted()) MoveFontToBullet(line);
    }
  }
}

void ZoneLineAttributes(DocZone& zone) {
  if ((zone.state & kZoneAnalysed) != 0) return;
  int32_t font = zone.font;
  for (const FontChange& change : zone.font_changes) {
    if (IsValid(font)) break;
    font = change.font;
  }
  if (!IsValid(font)) font = 0;

  const FontChange* change = zone.font_changes.first;
  EngineVector<FontShare> shares;
  for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    for (; change != nullptr && change->position <= line->first_position; change = change->next) {
      if (IsValid(change->font)) font = change->font;
    }
    const int32_t last_font = CollectFonts(*line, font, change, shares);
    if (IsValid(last_font)) font = last_font;
    SetAttributes(*line, shares);
  }
}

void FontChangeNormalize(DocPage& page) {
  for (DocZone& zone : page.zones) {
    const DocLine* first_line = DocLineFirst(zone);
    if (first_line == nullptr) continue;
    MergeIntoZoneFont(zone, first_line->first_position);
    AnchorFontChanges(zone);
    DropUnknownFonts(zone, *first_line);
    LinkLinesToFontChanges(zone);
  }
}

}  // namespace dorvane
