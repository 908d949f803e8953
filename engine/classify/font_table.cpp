/*
 * Measures and votes of words are summed up by font number, and later turned into a size, widths,
 * a face and flags. FontRecordAddWord feeds the live table; FontTableFinalise first works out each
 * font by itself and then compares the fonts with one another for boldness and likeness. It keeps
 * the sums, so more words can be added afterwards and it can run again. It stops at the first
 * unused number from kFirstFont on, so fonts have to be numbered without gaps.
 */
#include "engine/classify/font_table.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int kLastFont = 1001;

struct FontTable {
  FontRecord* Find(int font) {
    return font >= 0 && font <= kLastFont && is_used[font] ? &records[font] : nullptr;
  }

  std::array<bool, kLastFont + 1> is_used = {};
  std::array<FontRecord, kLastFont + 1> records;
};

struct {
  FontTable live;
  FontTable saved;
} g_fonts;

// Pages have few fonts, and the table has room for many.
void CopyUsed(const FontTable& from, FontTable& to) {
  // The flags are copied whole, so a number that is unused in the source becomes free in the
  // target too, though its old record stays behind there.
  to.is_used = from.is_used;
  for (size_t font = 0; font < from.records.size(); ++font) {
    if (from.is_used[font]) to.records[font] = from.records[font];
  }
}

int64_t Percent(int64_t value, int percent) {
  return (value * percent + 50) / 100;
}

// How high a font's letters are follows from any of its measures; the others are filled in.
void EstimateHeights(FontRecord& font) {
  constexpr int kBigOfThird = 145, kThirdOfBig = 69, kSizeOfThird = 206;
  constexpr int kHeightOfNothing = 30;
  // A mean taken from the third height is set without a sample, so it doesn't count in the size
  // below. The other two branches add a sample, since without one the size would come out as 0.
  if (font.big_height.mean < 1) {
    if (font.third_height.mean > 0) {
      font.big_height.mean = static_cast<int32_t>(Percent(font.third_height.mean, kBigOfThird));
    } else if (font.small_height.mean > 0) {
      font.big_height.Add(font.small_height.mean);
    } else {
      font.small_height.Add(kHeightOfNothing);
      font.big_height.Add(kHeightOfNothing);
    }
  }
  if (font.third_height.mean < 1) {
    font.third_height.mean = static_cast<int32_t>(Percent(font.big_height.mean, kThirdOfBig));
  }
  if (font.small_height.mean < 1) font.small_height.mean = font.big_height.mean;
  // Both sums are brought to the scale of the size before they are averaged. Ten third heights of
  // 20 pixels give 200 * 206% = 412, and a size of 412 / 10 = 41 pixels.
  const int64_t sum =
      Percent(font.big_height.sum, kBigOfThird) + Percent(font.third_height.sum, kSizeOfThird);
  const int count = font.third_height.count + font.big_height.count;
  font.size = static_cast<int32_t>(sum / std::max(count, 1));
}

// In percent of what is normal for the face at this size.
int WidthPercent(const FontRecord& font) {
  constexpr int kNarrowest = 50, kNormal = 100, kWidest = 200;
  struct NormalWidths {  // in hundredths of the size, by width class
    int first, second;
  };
  const NormalWidths normal = font.pitch.FirstLeads()   ? NormalWidths{62, 54}
                              : font.serif.FirstLeads() ? NormalWidths{69, 43}
                                                        : NormalWidths{59, 41};
  const RunningAverage& first = font.widths[0];
  const RunningAverage& second = font.widths[1];
  // The factor of 1.0 moves the products into floating point, as the counts of a long document
  // times a width and a size can exceed an int.
  const double expected =
      (double{1} * first.count * normal.first + double{1} * second.count * normal.second) *
      font.size;
  const PageRecord& page = CurrentPage();
  if (expected < 1 || page.x_resolution < 1) return kNormal;
  const double measured = static_cast<double>(first.sum + second.sum) * 10'000;
  // Widths are measured across the page and the size down it, so the two resolutions have to be
  // evened out.
  const double percent =
      (measured + expected / 2) / expected * page.y_resolution / page.x_resolution;
  return static_cast<int>(std::clamp<double>(percent, kNarrowest, kWidest));
}

void EstimateWidths(FontRecord& font) {
  constexpr int kMicronsInInch = 25'400;
  const auto& [first, second, third] = font.widths;
  int64_t mean = 0;
  if (const int64_t count = int64_t{first.count} + second.count; count > 0) {
    // Widths of the second class are scaled by 1.1 to match the first. The third class, scaled by
    // 1.8, is used when the other two have no samples.
    mean = (first.sum + (second.sum * 11 + 5) / 10 + count / 2) / count;
  } else if (third.count > 0) {
    mean = ((third.sum * 18 + 5) / 10 + third.count / 2) / third.count;
  }
  const int resolution = std::max(CurrentPage().x_resolution, 1);
  // A tenth is added to the mean: 22 pixels become 24, which at 300 pixels to the inch are 2032
  // micrometres.
  font.char_width = static_cast<int32_t>((mean * 11 + 5) / 10 * kMicronsInInch / resolution);
  // This also keeps the division below from meeting a zero.
  if (font.char_width <= 0) font.char_width = kTenToAnInch;
  font.pitch_per_inch =
      font.pitch.FirstLeads() ? (kMicronsInInch + font.char_width / 2) / font.char_width : 0;
  font.width_percent = WidthPercent(font);
}

void EstimateFace(FontRecord& font) {
  const bool has_serifs = font.serif.FirstLeads();
  const bool is_fixed = font.pitch.FirstLeads();
  // The flags are set afresh, which drops the bold flag of an earlier run until MarkBoldFonts
  // decides again. A tied vote gives a sans-serif, proportional or upright font.
  font.flags = static_cast<uint16_t>((has_serifs ? kFontSerif : kFontSansSerif) |
                                     (is_fixed ? kFontFixedPitch : 0) |
                                     (font.slant.FirstLeads() ? kFontItalic : kFontUpright));
  font.face = is_fixed ? 'C' : has_serifs ? 'T' : 'H';
}

// A font is bold when its strokes are much heavier for its size than those of the page's others.
void MarkBoldFonts(std::span<FontRecord> fonts) {
  constexpr int kHeadlineSize = 18, kBoldExcess = 19;
  const auto heaviness = [](const FontRecord& font) {
    const int64_t weight = font.stroke_weight.mean / font.size;
    return font.size >= kHeadlineSize ? weight * 3 / 2 : weight;
  };
  int64_t sum = 0, count = 0;
  for (const FontRecord& font : fonts) {
    if (font.size >= kHeadlineSize) continue;
    sum += font.stroke_weight.sum / font.size;
    count += font.stroke_weight.count;
  }
  if (count == 0) return;
  const int64_t mean = (sum + count / 2) / count;
  for (FontRecord& font : fonts) {
    if (heaviness(font) >= mean + mean * kBoldExcess / 100) font.flags |= kFontBold;
  }
}

// Fonts are told apart while little is known of them. Those that turn out to look the same are all
// related to the first.
void RelateFonts(std::span<FontRecord> fonts, int first_number) {
  // Relations of an earlier run are dropped first, as words added since may have changed a font's
  // look.
  for (FontRecord& font : fonts) font.related = -1;
  for (size_t i = 0; i < fonts.size(); ++i) {
    if (fonts[i].related > 0) continue;
    // The span begins with the font itself, so the first of a group is related to its own number.
    // Those after it that match get that number too and are then passed over as leaders.
    for (FontRecord& font : fonts.subspan(i)) {
      const bool is_alike =
          font.size == fonts[i].size && font.flags == fonts[i].flags && font.face == fonts[i].face;
      if (font.related < 1 && is_alike) font.related = static_cast<int16_t>(first_number + i);
    }
  }
}

}  // namespace

void RunningAverage::Add(int32_t value) {
  sum += value;
  ++count;
  // A sample equal to the rounded mean can't move it, so the division is saved.
  if (value != mean) mean = static_cast<int32_t>((sum + count / 2) / count);
}

void RunningAverage::Merge(const RunningAverage& other) {
  // Without samples there is nothing to divide by, and a mean that was filled in by
  // EstimateHeights has to stay.
  if (other.count <= 0) return;
  sum += other.sum;
  count += other.count;
  mean = static_cast<int32_t>((sum + count / 2) / count);
}

void FontVotes::Add(const FontVotes& other) {
  first += other.first;
  second += other.second;
  third += other.third;
}

FontRecord* FontRecordGet(int font) {
  return g_fonts.live.Find(font);
}

FontRecord* FontRecordInit(int font) {
  if (font < 0 || font > kLastFont) return nullptr;
  // A number already in use starts again from an empty record.
  g_fonts.live.is_used[font] = true;
  g_fonts.live.records[font] = {};
  return &g_fonts.live.records[font];
}

int FontFirstFree() {
  int font = kFirstFont;
  while (font < kFontTableFull && g_fonts.live.is_used[font]) ++font;
  return font;
}

void FontTableClear() {
  // The records keep their old contents; FontRecordInit empties one when its number is taken
  // again.
  g_fonts.live.is_used.fill(false);
  g_fonts.saved.is_used.fill(false);
}
void FontTableSave() {
  CopyUsed(g_fonts.live, g_fonts.saved);
}
void FontTableRestore() {
  CopyUsed(g_fonts.saved, g_fonts.live);
}

bool FontRecordAddWord(const WordChunk& word, int font, const FontRecord& measured) {
  FontRecord* record = FontRecordGet(font);
  if (record == nullptr) {
    record = FontRecordInit(font);
    if (record == nullptr) return false;
    StatusSet(StatusWord::kFontRecords, 1);
  }
  record->big_height.Merge(measured.big_height);
  record->small_height.Merge(measured.small_height);
  record->third_height.Merge(measured.third_height);
  record->fourth_height.Merge(measured.fourth_height);
  for (size_t i = 0; i < record->widths.size(); ++i) record->widths[i].Merge(measured.widths[i]);
  record->stroke_weight.Merge(measured.stroke_weight);
  record->slant.Add(measured.slant);
  record->pitch.Add(measured.pitch);
  record->serif.Add(measured.serif);
  // The italic flag follows the votes from word to word, while the other flags wait for
  // FontTableFinalise.
  record->flags &= static_cast<uint16_t>(~kFontItalic);
  if (record->slant.FirstLeads()) record->flags |= kFontItalic;
  if (TextLineRec* line = word.line) {
    line->serif_votes += static_cast<uint16_t>(measured.serif.first);
    line->sans_serif_votes += static_cast<uint16_t>(measured.serif.second);
  }
  return true;
}

void FontTableFinalise() {
  constexpr int kPointsInInch = 72, kSmallestSize = 4;
  // Fonts get their numbers one after the other.
  const int count = FontFirstFree() - kFirstFont;
  const std::span fonts(&g_fonts.live.records[kFirstFont], count);
  const int resolution = std::max(CurrentPage().y_resolution, 1);
  for (FontRecord& font : fonts) {
    // Heights come first, because WidthPercent needs the size in pixels. The size is turned into
    // points only after the widths are done: 41 pixels at 300 to the inch give (41 * 72 + 150) /
    // 300 = 10.
    EstimateHeights(font);
    EstimateWidths(font);
    EstimateFace(font);
    const int64_t points =
        (std::abs(int64_t{font.size}) * kPointsInInch + resolution / 2) / resolution;
    // The lower limit also keeps MarkBoldFonts from dividing by zero.
    font.size = static_cast<int32_t>(std::max<int64_t>(points, kSmallestSize));
  }
  MarkBoldFonts(fonts);
  RelateFonts(fonts, kFirstFont);
}

bool FontsLookAlike(int font, int other) {
  if (font == other) return true;
  const auto [first, last] = std::minmax(font, other);
  const FontRecord* record = FontRecordGet(last);
  // The higher number is the one to ask, as a relation names the first font of its group. The test
  // for 1 keeps a font number of -1 from matching the -1 of an unrelated record.
  return first >= 1 && record != nullptr && record->related == first;
}

}  // namespace dorvane
