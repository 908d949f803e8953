// Characters as pages show them, to learn from: in many fonts and sizes, in thin and heavy print
// with rough edges. The same call always gives the same samples.
#ifndef DORVANE_DATAKIT_GLYPH_SAMPLES_H_
#define DORVANE_DATAKIT_GLYPH_SAMPLES_H_

#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/bitmap/byte_map.h"
#include "testkit/font.h"
#include "testkit/wear.h"

namespace dorvane::datakit {

struct GlyphSample {
  char32_t character = 0;
  const testkit::FontFile* font = nullptr;
  int em = 0;     // the font's size in pixels
  ByteMap glyph;  // cropped to its ink
};

// Thin, normal and heavy print. All lengths are pixels, so small letters suffer more.
inline constexpr testkit::Wear kOrdinaryPrints[] = {
    {.blur = 0.4, .spread = -0.15, .roughness = 0.1},
    {.blur = 0.4, .spread = 0.1, .roughness = 0.15},
    {.blur = 0.6, .spread = 0.4, .roughness = 0.2},
};
// From 10 points at 150 dpi to 13 points at 600 dpi.
inline constexpr int kOrdinarySizes[] = {21, 28, 34, 42, 50, 75, 110};

// Characters that stand for pairs of letters whose ink touches.
using TouchingPairs = std::map<char32_t, std::vector<std::u32string>>;

struct SampleKind {
  std::span<const int> em_sizes = kOrdinarySizes;
  std::span<const testkit::Wear> prints = kOrdinaryPrints;
  const TouchingPairs* pairs = nullptr;
  bool old_style = false;  // see testkit::TextStyle
};

// Calls use(sample) for all characters that the fonts have, in every size and print.
void DrawGlyphSamples(std::span<const testkit::FontFile> fonts, std::u32string_view characters,
                      const std::function<void(const GlyphSample&)>& use,
                      const SampleKind& kind = {});

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_GLYPH_SAMPLES_H_
