// The fonts that recognition meets in a document.
//
// The font pass of word recognition gathers measures and votes of each word under a font number.
// Before fonts are told to the page text, FontTableFinalise turns them into a face, a point size
// and a width. The table stays from page to page.
#ifndef DORVANE_ENGINE_CLASSIFY_FONT_TABLE_H_
#define DORVANE_ENGINE_CLASSIFY_FONT_TABLE_H_

#include <array>
#include <cstdint>

#include "engine/classify/word.h"

namespace dorvane {

inline constexpr int kFirstFont = 2;
inline constexpr int kFontTableFull = 1000;  // the answer in place of a free number

// The width of a character, in micrometres, where a font tells none.
inline constexpr int kTenToAnInch = 2540;

// A mean that goes with its samples.
struct RunningAverage {
  void Add(int32_t value);
  void Merge(const RunningAverage& other);

  int64_t sum = 0;
  int32_t mean = 0;
  int32_t count = 0;
};

struct FontVotes {
  bool FirstLeads() const { return first > second; }
  bool SecondLeads() const { return second > first; }
  void Add(const FontVotes& other);

  uint32_t first = 0;
  uint32_t second = 0;
  uint32_t third = 0;
};

enum FontFlag : uint16_t {
  kFontUpright = 0x2,
  kFontItalic = 0x4,
  kFontBold = 0x8,
  kFontSerif = 0x10,
  kFontSansSerif = 0x20,
  kFontFixedPitch = 0x200,
};

struct FontRecord {
  int32_t HeightSamples() const {
    return big_height.count + small_height.count + third_height.count;
  }

  // Of glyphs, in pixels: those of big words, of small words, and two more classes.
  RunningAverage big_height;
  RunningAverage small_height;
  RunningAverage third_height;
  RunningAverage fourth_height;
  std::array<RunningAverage, 3> widths;  // of characters, by class, in pixels
  // In 1024ths of a pixel.
  RunningAverage stroke_weight;
  FontVotes pitch;  // fixed, proportional
  FontVotes slant;  // italic, upright
  FontVotes serif;  // with serifs, without

  // Made by FontTableFinalise.
  int32_t size = 10;           // in points then, before in pixels
  int32_t char_width = 0;      // micrometres
  int32_t pitch_per_inch = 0;  // 0 for a proportional font
  int32_t width_percent = 0;   // of the face's normal width
  char face = 'T';             // 'C' fixed pitch, 'T' with serifs, 'H' without
  uint16_t flags = 0;          // FontFlag
  int16_t related = -1;        // the first font that looks the same
};

FontRecord* FontRecordGet(int font);   // null when the table hasn't got it
FontRecord* FontRecordInit(int font);  // null for numbers that cannot be
int FontFirstFree();                   // kFontTableFull when there is none

void FontTableClear();
void FontTableSave();  // one copy, for the page that may have to be read again
void FontTableRestore();

// Adds what was measured on a word. False for a number that cannot be.
bool FontRecordAddWord(const WordChunk& word, int font, const FontRecord& measured);

void FontTableFinalise();

// Two numbers for one look?
bool FontsLookAlike(int font, int other);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_FONT_TABLE_H_
