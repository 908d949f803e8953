/*
 * Splits a line into runs at its gaps, finds where each run stands on the page, and supplies its
 * fonts and the codes to show. TextRuns stands on the first run once constructed, and Next moves
 * on until IsAtEnd. Place derives a run's edges from the gaps on both sides, while the baseline is
 * only looked for again when a new cell begins. TextFonts needs StartZone first and then rising
 * positions, since it moves only forward through the font changes.
 */
#include "engine/output/text_runs.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_tokens.h"
#include "engine/output/page_text_buffer.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

constexpr uint8_t kUnrecognisedMark = '~';

bool IsBlank(uint8_t code) {
  return code == ' ' || code == '\t' || code == '\n' || code == '\f' || code == '\r';
}

// The end of the line counts as well, which is what ends the search in PrintedBaseline.
bool PartsCells(const WhiteMarkup* white) {
  return white == nullptr || (white->tab_flags & (kWideWhite | kVeryWideWhite)) != 0;
}

// On the page, of words that stand level: `first` and those behind the gaps from `gap` on, before
// `end`. 0 for others, or when it isn't known.
int32_t BaselineOfWords(const DocWord& first, const WhiteMarkup* gap, const WhiteMarkup* end) {
  constexpr int32_t kLevel = 6;  // tenths of a millimetre, as the next
  int32_t highest = first.baseline, lowest = highest;
  for (; gap != end; gap = gap->next) {
    // Later words without a baseline are left out. If `first` has none, `highest` stays at 0 or
    // below and the answer is 0.
    if (gap->word.baseline <= 0) continue;
    highest = std::min(highest, gap->word.baseline);
    lowest = std::max(lowest, gap->word.baseline);
  }
  // kLevel is in tenths of a millimetre, so pixels have to be converted before the comparison.
  if (SettingGet(Setting::kBoxesInPixels) != 0) {
    highest = TenthMmFromY(highest);
    lowest = TenthMmFromY(lowest);
  }
  // Baselines of 1000 and 1004 give 1002; 1000 and 1007 are not level and give 0.
  return highest > 0 && lowest - highest <= kLevel ? std::midpoint(highest, lowest) : 0;
}

// Lines are told one below the other, and where they would begin at the zone's left edge. Those
// beside a logo, or far from that edge, may be told far from their words. The cells of a table's
// row may each have another number of lines, and so be printed at different heights; `run` begins
// one.
int32_t PrintedBaseline(const DocPage& page, const TextRun& run, int32_t told) {
  constexpr int32_t kFarOff = 10;
  // A skewed page gets more tolerance: with a right edge of 2000 and a skew of 100 or -100 it is
  // 20 more. Without skew there is nothing to divide by.
  const int32_t slope = page.applied_skew == 0 ? 0 : page.box.right / std::abs(page.applied_skew);
  int32_t printed = BaselineOfWords(run.line->first_word, run.line->whites.first, nullptr);
  // The line as a whole is not level, so only the words up to the next wide gap are asked.
  if (printed == 0) {
    const WhiteMarkup* end = run.after;
    while (!PartsCells(end)) end = end->next;
    printed = BaselineOfWords(run.Word(), run.after, end);
  }
  // With no skew, a told 500 stands against a printed 508, but gives way to 515.
  return printed > 0 && std::abs(printed - told) > kFarOff + slope ? printed : told;
}

}  // namespace

TextRuns::TextRuns(const DocPage& page, const DocLine& line) : page_(page) {
  const DocZone& zone = *line.zone;
  const bool is_relative = page.are_lines_relative;
  origin_x_ = is_relative ? zone.line_left : 0;
  told_baseline_ = line.baseline + (is_relative ? zone.text_box.top : 0);
  run_ = {.line = &line, .after = line.whites.first, .first = line.first_position};
  // Gaps at or before the first character would only make empty runs. The last of them stays as
  // `before`, so the first run begins at its end.
  while (run_.after != nullptr && run_.after->position <= run_.first) {
    run_.before = run_.after;
    run_.after = run_.after->next;
  }
  baseline_ = PrintedBaseline(page_, run_, told_baseline_);
  Place();
  if (!line.has_lead_box) return;
  // Comes after Place because it replaces what was set there, for the first run only; Next goes
  // back to baseline_. These are taken as they stand, without the origin.
  run_.left = line.lead_box.box.left;
  run_.baseline = line.lead_box.box.bottom;
}

void TextRuns::Next() {
  // At the end the last run stays in place, so calling again changes nothing.
  is_at_end_ = run_.after == nullptr;
  if (is_at_end_) return;
  run_.before = run_.after;
  run_.after = run_.before->next;
  run_.first = run_.before->position;
  if (PartsCells(run_.before)) baseline_ = PrintedBaseline(page_, run_, told_baseline_);
  Place();
}

void TextRuns::Place() {
  const DocLine& line = *run_.line;
  // A gap's position is that of the character behind it. Two gaps at 12 make an empty run, from 12
  // to 11.
  run_.last = run_.after != nullptr ? run_.after->position - 1 : line.last_position;
  run_.left = origin_x_ + (run_.before != nullptr ? run_.before->end : line.true_left);
  run_.right = origin_x_ + (run_.after != nullptr ? run_.after->start : line.right);
  run_.baseline = baseline_;
}

void TextFonts::StartZone(const DocZone& zone) {
  // Only pointers are kept, so the zone has to outlive its use here.
  zone_ = &zone;
  next_ = zone.font_changes.first;
  is_due_ = true;
}

const DocFont* TextFonts::FontFrom(int32_t position) {
  int32_t font = kDocUnset;
  // The first call in a zone may come after several changes; it asks for the font in force and
  // passes over the changes that led to it.
  if (is_due_) {
    font = FontAtPosition(*zone_, position);
    is_due_ = false;
    while (next_ != nullptr && next_->position <= position) next_ = next_->next;
  }
  for (; next_ != nullptr && next_->position <= position; next_ = next_->next) {
    // Of several changes, the last with a known font counts; unknown ones are skipped.
    if (DocFontGet(next_->font) != nullptr) font = next_->font;
  }
  if (font == kDocUnset) return nullptr;
  PageDocument& document = CurrentDocument();
  document.current_font = font;
  DocFont& selected = document.fonts[static_cast<size_t>(font)];
  selected.is_used_on_page = true;
  return &selected;
}

void TextRunCodes(const TextRun& run, EngineVector<TextCode>& codes) {
  codes.clear();
  const DocLine& line = *run.line;
  const LineAttrEvent* event = line.events.first;
  while (event != nullptr && event->position < run.first) event = event->next;
  const auto add_hyphens = [&](int32_t position) {
    for (; event != nullptr && event->position <= position; event = event->next) {
      if (event->tag == 'H') codes.push_back({'-', position});
    }
  };
  for (int32_t position = run.first; position <= run.last; ++position) {
    // A hyphen at a character's position goes before that character.
    add_hyphens(position);
    const uint8_t code = line.zone->characters[static_cast<size_t>(position)].code;
    if (IsBlank(code)) continue;
    codes.push_back({code == kUnrecognisedCode ? kUnrecognisedMark : code, position});
  }
  // The hyphen of a divided word stands behind the last character, where the loop does not get,
  // and belongs to the line's last run alone.
  if (run.after == nullptr) add_hyphens(line.last_position + 1);
}

void PutStringCharacter(uint8_t code) {
  constexpr std::string_view kSpecial = "%()<>[\\]{}";
  if (code < ' ' || code > '~') {
    // Always three octal digits, so that a digit that follows is not taken for part of the code:
    // 233 becomes \351.
    PageTextPrint("\\%03o", code);
    return;
  }
  if (kSpecial.find(static_cast<char>(code)) != kSpecial.npos) PageTextPutByte('\\');
  PageTextPutByte(code);
}

}  // namespace dorvane
