#include "datakit/templates.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <iomanip>
#include <map>
#include <vector>

#include "datakit/fonts.h"
#include "datakit/glyph_samples.h"
#include "engine/bitmap/byte_map.h"

namespace dorvane::datakit {
namespace {

// A character's image as the classifier compares it: 12 x 12 pixels in tiles of 4 x 4, in the order
// of the file.
struct Signature {
  static constexpr int kSide = 12, kTile = 4, kBytes = 18;

  explicit Signature(const ByteMap& glyph) {
    ByteMap small(kSide, kSide);
    ByteMapRescale(glyph, small);
    for (int y = 0; y < kSide; ++y) {
      for (int x = 0; x < kSide; ++x) {
        if (small.Row(y)[x] == 0) continue;
        const int tile = y / kTile * (kSide / kTile) + x / kTile;
        const int bit = 15 - (y % kTile * kTile + x % kTile);
        words[static_cast<size_t>(tile / kTile)] |= uint64_t{1} << (48 - tile % 4 * 16 + bit);
      }
    }
  }

  // Every differing pixel counts, and once more for each neighbour that differs, too.
  int DistanceTo(const Signature& other) const {
    int distance = 0;
    for (size_t i = 0; i < words.size(); ++i) {
      const uint64_t differs = words[i] ^ other.words[i];
      const uint64_t to_the_right = (differs & 0x7777777777777777) << 1 & differs;
      const uint64_t below = (differs & 0x0FFF0FFF0FFF0FFF) << 4 & differs;
      distance += std::popcount(differs) + std::popcount(to_the_right) + std::popcount(below);
    }
    return distance;
  }

  int Ink() const {
    return std::popcount(words[0]) + std::popcount(words[1]) + std::popcount(words[2]);
  }

  std::array<uint64_t, 3> words = {};
};

struct Sample {
  int code = 0;
  Signature signature;
  int aspect = 0;  // class of its width by its height, 0 to 15
  int rows = 0;
  int em = 0;
  bool italic = false;
};
using Samples = std::vector<Sample>;

struct Template {
  Sample sample;
  int covered = 0;  // samples that it stands for
  int aspect_spread = 0;
  bool all_italic = true, all_upright = true;
  int radius = 0;
};
using Templates = std::vector<Template>;

// Glyphs of fewer rows are searched in the second set.
constexpr int kSmallRows = 12;

int AspectClass(const ByteMap& glyph) {
  return std::min(255, 128 * glyph.width / glyph.height) >> 4;
}

Samples DrawSamples(const CodePageCharacters& characters) {
  std::u32string drawn;
  std::map<char32_t, int> codes;
  for (const Character& character : characters.characters) {
    if (!character.is_read || character.info.unicode < ' ') continue;
    codes[character.info.unicode] = character.code;
    drawn += static_cast<char32_t>(character.info.unicode);
  }
  Samples samples;
  DrawGlyphSamples(TrainingFonts(), drawn, [&](const GlyphSample& sample) {
    samples.push_back({codes[sample.character], Signature(sample.glyph), AspectClass(sample.glyph),
                       sample.glyph.height, sample.em, sample.font->italic});
  });
  std::stable_sort(samples.begin(), samples.end(),
                   [](const Sample& a, const Sample& b) { return a.code < b.code; });
  return samples;
}

// The template that stands for most samples comes first, then the one for most of the others, until
// each sample has its own.
Templates Cover(std::span<const Sample> samples) {
  constexpr int kDistance = 10, kAspects = 2;
  const size_t count = samples.size();
  std::vector<std::vector<uint32_t>> near(count);
  for (size_t i = 0; i < count; ++i) {
    near[i].push_back(static_cast<uint32_t>(i));
    for (size_t j = 0; j < i; ++j) {
      if (std::abs(samples[i].aspect - samples[j].aspect) > kAspects) continue;
      if (samples[i].signature.DistanceTo(samples[j].signature) > kDistance) continue;
      near[i].push_back(static_cast<uint32_t>(j));
      near[j].push_back(static_cast<uint32_t>(i));
    }
  }
  std::vector<size_t> gain(count);
  for (size_t i = 0; i < count; ++i) gain[i] = near[i].size();

  Templates templates;
  std::vector<bool> is_covered(count);
  while (true) {
    const size_t best =
        static_cast<size_t>(std::max_element(gain.begin(), gain.end()) - gain.begin());
    // A single sample is noise.
    if (count == 0 || gain[best] < (templates.empty() ? 1 : 2)) return templates;
    Template chosen{.sample = samples[best]};
    for (const uint32_t i : near[best]) {
      if (is_covered[i]) continue;
      is_covered[i] = true;
      ++chosen.covered;
      for (const uint32_t j : near[i]) --gain[j];
      const Sample& sample = samples[i];
      chosen.aspect_spread =
          std::max(chosen.aspect_spread, std::abs(sample.aspect - chosen.sample.aspect));
      (sample.italic ? chosen.all_upright : chosen.all_italic) = false;
    }
    templates.push_back(chosen);
  }
}

// A template reaches to the nearest character that looks different.
int Radius(const Template& chosen, const Samples& samples, const CodePageCharacters& characters) {
  constexpr int kAspects = 5, kLeast = 28, kMost = 48;
  int radius = kMost;
  int code = 0;
  bool looks_alike = false;
  for (const Sample& sample : samples) {
    if (sample.code != code) {
      code = sample.code;
      looks_alike = code == chosen.sample.code || characters.LookAlike(code, chosen.sample.code);
    }
    if (looks_alike || std::abs(sample.aspect - chosen.sample.aspect) > kAspects) continue;
    radius = std::min(radius, sample.signature.DistanceTo(chosen.sample.signature));
  }
  return std::max(radius, kLeast);
}

// One set from the samples, which are ordered by code.
Templates MakeSet(const Samples& samples, const CodePageCharacters& characters) {
  Templates templates;
  for (auto first = samples.begin(); first != samples.end();) {
    const auto last = std::find_if(
        first, samples.end(), [&](const Sample& sample) { return sample.code != first->code; });
    for (Template& chosen : Cover({first, last})) {
      chosen.radius = Radius(chosen, samples, characters);
      templates.push_back(chosen);
    }
    first = last;
  }

  // The classifier turns to this number when a narrow letter is nearly as solid as a hyphen.
  constexpr size_t kSolidLine = 59;
  const auto solid = std::max_element(
      templates.begin(), templates.end(), [](const Template& a, const Template& b) {
        const auto solidity = [](const Template& item) {
          return item.sample.code == 'l' && item.all_upright ? item.sample.signature.Ink() : -1;
        };
        return solidity(a) < solidity(b);
      });
  if (templates.size() > kSolidLine) std::iter_swap(solid, templates.begin() + kSolidLine);
  return templates;
}

void Write(testkit::DataWriter& writer, uint32_t slot, const Templates& templates) {
  constexpr uint32_t kAllItalic = 0x4000, kAllUpright = 0x8000;
  constexpr uint32_t kHasTree = 0, kSpare = 0;
  constexpr std::string_view kTellProportion = ".-_|lI'1\x95\x96\x97";
  writer.U32(slot).U8(kHasTree).U8(kSpare).U16(static_cast<uint32_t>(templates.size()));
  for (const Template& item : templates) {
    const auto code = static_cast<uint32_t>(item.sample.code);
    writer.U16(code | (item.all_italic ? kAllItalic : 0) | (item.all_upright ? kAllUpright : 0));
    for (int i = 0; i < Signature::kBytes; ++i) {
      const uint64_t word = item.sample.signature.words[static_cast<size_t>(i / 8)];
      writer.U8(static_cast<uint32_t>(word >> (56 - i % 8 * 8)) & 0xFF);
    }
    const bool tells_proportion =
        code < 256 && kTellProportion.find(static_cast<char>(code)) != kTellProportion.npos;
    writer.U8(static_cast<uint32_t>(item.radius))
        .U8(static_cast<uint32_t>(item.sample.aspect | std::min(item.aspect_spread, 3) << 5 |
                                  (tells_proportion ? 0x80 : 0)));
  }
}

}  // namespace

void WriteTemplateSection(testkit::DataWriter& writer, const CodePageCharacters& characters,
                          std::ostream& report) {
  const Samples samples = DrawSamples(characters);
  report << samples.size() << " samples" << std::endl;

  Samples large, small;
  for (const Sample& sample : samples) {
    (sample.rows < kSmallRows ? small : large).push_back(sample);
  }
  constexpr uint32_t kVersion = 5;
  const Templates sets[] = {MakeSet(large, characters), MakeSet(small, characters), {}};
  writer.U32(kVersion).U32(std::size(sets));
  for (uint32_t slot = 0; slot < std::size(sets); ++slot) {
    Write(writer, slot, sets[slot]);
    report << "set " << slot << ": " << sets[slot].size() << " templates" << std::endl;
  }
}

}  // namespace dorvane::datakit
