#include "datakit/glyph_samples.h"

#include <string>

namespace dorvane::datakit {
namespace {

ByteMap ToGlyph(const testkit::PageImage& image) {
  const Rect box = image.InkBox();
  ByteMap glyph(box.Width(), box.Height());
  for (int y = 0; y < glyph.height; ++y) {
    for (int x = 0; x < glyph.width; ++x) {
      glyph.Row(y)[x] = image.Get(box.left + x, box.top + y);
    }
  }
  return glyph;
}

}  // namespace

void DrawGlyphSamples(std::span<const testkit::FontFile> fonts, std::u32string_view characters,
                      const std::function<void(const GlyphSample&)>& use, const SampleKind& kind) {
  constexpr double kPointsPerInch = 72;
  constexpr int kMargin = 3;  // room for the spread
  uint64_t seed = 0;
  for (const testkit::FontFile& file : fonts) {
    for (const int em : kind.em_sizes) {
      testkit::Font font({.font = file, .points = kPointsPerInch}, em);
      for (const char32_t character : characters) {
        if (!font.Has(character)) continue;
        for (const testkit::Wear& print : kind.prints) {
          ++seed;
          const double shift = static_cast<double>(seed % 8) / 8;  // against the scanner's grid
          const testkit::DrawnText drawn =
              font.Draw(std::u32string(1, character), kMargin, shift, 1 - shift);
          GlyphSample sample{character, &file, em, ToGlyph(Worn(drawn.ink, print, seed))};
          if (!sample.glyph.IsEmpty()) use(sample);
        }
      }
    }
  }
}

}  // namespace dorvane::datakit
