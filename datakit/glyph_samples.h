// Characters as pages show them, to learn from: in many fonts and sizes, in thin, normal and heavy
// print with rough edges. The same call always gives the same samples.
#ifndef DORVANE_DATAKIT_GLYPH_SAMPLES_H_
#define DORVANE_DATAKIT_GLYPH_SAMPLES_H_

#include <functional>
#include <span>
#include <string_view>

#include "engine/bitmap/byte_map.h"
#include "testkit/font.h"

namespace dorvane::datakit {

struct GlyphSample {
  char32_t character = 0;
  const testkit::FontFile* font = nullptr;
  int em = 0;     // the font's size in pixels
  ByteMap glyph;  // cropped to its ink
};

// Calls use(sample) for all characters that the fonts have.
void DrawGlyphSamples(std::span<const testkit::FontFile> fonts, std::u32string_view characters,
                      const std::function<void(const GlyphSample&)>& use);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_GLYPH_SAMPLES_H_
