#include "datakit/glyph_samples.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "testkit/glyph_image.h"

namespace dorvane::datakit {
namespace {

using testkit::Font;
using testkit::GreyImage;
using testkit::PageImage;

// The width of the white between two letters of equally high images, where it's narrowest; ink
// touches across corners, too. Letters without a common row touch when one begins above the other.
int NarrowestGap(const PageImage& left, const PageImage& right) {
  int gap = std::numeric_limits<int>::max();
  int last_ink[3] = {-1, -1, -1};  // of the left letter, in this row and the two above
  for (int y = 0; y <= left.height; ++y) {
    last_ink[y % 3] = -1;
    for (int x = 0; x < left.width; ++x) {
      if (left.Get(x, y)) last_ink[y % 3] = x;
    }
    int first_ink = 0;
    while (first_ink < right.width && !right.Get(first_ink, y - 1)) ++first_ink;
    const int ink = *std::max_element(std::begin(last_ink), std::end(last_ink));
    if (first_ink < right.width && ink >= 0) gap = std::min(gap, first_ink - ink - 1);
  }
  if (gap == std::numeric_limits<int>::max()) gap = right.InkBox().left - left.InkBox().right + 1;
  return gap;
}

// Draws two letters that touch; those that are too far apart for that give an empty image.
GreyImage DrawTouching(Font& font, const std::u32string& pair, int em, int margin, double shift) {
  constexpr double kWidestGap = 0.12;  // of the size
  const auto make_image = [&] { return GreyImage(3 * em + 2 * margin, 2 * em + 2 * margin); };
  const double x = em / 2 + shift, y = 1.4 * em - shift;
  const double advance = font.Advance(pair[0]) + font.Kerning(pair[0], pair[1]);
  GreyImage image = make_image(), second = make_image();
  font.Draw(pair[0], x, y, image);
  font.Draw(pair[1], x + advance, y, second);
  const int gap = NarrowestGap(image.Threshold(), second.Threshold());
  if (gap > kWidestGap * em) return {};
  font.Draw(pair[1], x + advance - std::max(gap, 0), y, image);
  return image;
}

}  // namespace

void DrawGlyphSamples(std::span<const testkit::FontFile> fonts, std::u32string_view characters,
                      const std::function<void(const GlyphSample&)>& use, const SampleKind& kind) {
  constexpr double kPointsPerInch = 72;
  constexpr int kMargin = 3;  // room for the spread
  // Pairs count their own, so that letters look the same with and without them.
  uint64_t letter_seed = 0, pair_seed = 0;
  for (const testkit::FontFile& file : fonts) {
    for (const int em : kind.em_sizes) {
      Font font({.font = file, .points = kPointsPerInch, .old_style = kind.old_style}, em);
      for (const char32_t character : characters) {
        std::vector<std::u32string> texts = {{character}};
        if (kind.pairs != nullptr && kind.pairs->contains(character)) {
          texts = kind.pairs->at(character);
        }
        for (const std::u32string& text : texts) {
          if (!font.Has(text.front())) continue;
          for (const testkit::Wear& print : kind.prints) {
            const uint64_t seed = text.size() == 2 ? ++pair_seed : ++letter_seed;
            const double shift = static_cast<double>(seed % 8) / 8;  // against the scanner's grid
            const GreyImage ink = text.size() == 2 ? DrawTouching(font, text, em, kMargin, shift)
                                                   : font.Draw(text, kMargin, shift, 1 - shift).ink;
            if (ink.width == 0) continue;
            GlyphSample sample{character, &file, em,
                               testkit::GlyphFromImage(Worn(ink, print, seed))};
            if (!sample.glyph.IsEmpty()) use(sample);
          }
        }
      }
    }
  }
}

}  // namespace dorvane::datakit
