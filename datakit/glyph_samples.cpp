#include "datakit/glyph_samples.h"

#include <string>

#include "testkit/glyph_image.h"

namespace dorvane::datakit {
namespace {}  // namespace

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
          GlyphSample sample{character, &file, em,
                             testkit::GlyphFromImage(Worn(drawn.ink, print, seed))};
          if (!sample.glyph.IsEmpty()) use(sample);
        }
      }
    }
  }
}

}  // namespace dorvane::datakit
