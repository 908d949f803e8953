#include "datakit/templates.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstdlib>
#include <iomanip>
#include <map>
#include <functional>
#include <span>
#include <thread>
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
  int room = 99;  // distance to the nearest character that looks different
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

static int P(const char* n, int d) { return getenv(n) ? atoi(getenv(n)) : d; }
// Calls work(i) for 0 to count - 1 on all processors.
void InParallel(size_t count, const std::function<void(size_t)>& work) {
  std::atomic<size_t> next = 0;
  std::vector<std::jthread> threads;
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
    threads.emplace_back([&] {
      for (size_t item = next++; item < count; item = next++) work(item);
    });
  }
}

// Finds how far each sample is from characters that look different.
void MeasureRooms(Samples& samples, const CodePageCharacters& characters) {
  constexpr int kAspects = 5;
  static const size_t kStep = P("KS",7);
  struct Part { size_t first, last; int code; };
  std::vector<Part> parts;
  for (size_t i = 0; i < samples.size(); ++i) {
    if (parts.empty() || samples[i].code != parts.back().code) parts.push_back({i, i, samples[i].code});
    parts.back().last = i + 1;
  }
  InParallel(parts.size(), [&](size_t own) {
    for (const Part& other : parts) {
      if (other.code == parts[own].code || characters.LookAlike(other.code, parts[own].code)) continue;
      for (size_t i = parts[own].first; i < parts[own].last; ++i) {
        Sample& sample = samples[i];
        for (size_t j = other.first; j < other.last; j += kStep) {
          if (std::abs(sample.aspect - samples[j].aspect) > kAspects) continue;
          sample.room = std::min(sample.room, sample.signature.DistanceTo(samples[j].signature));
        }
      }
    }
  });
}

int Radius(const Sample& sample) {
  static const int kLeast = P("KL",28), kMost = 48;
  return std::clamp(sample.room, kLeast, kMost);
}

// The template that stands for most samples comes first, then the one for most of the others, until
// each sample has its own.
Templates Cover(std::span<const Sample> samples) {
  constexpr int kAspects = 2;
  static const int kShare = P("KC", 40);
  const size_t count = samples.size();
  std::vector<std::vector<uint32_t>> covers(count), covered_by(count);
  for (size_t i = 0; i < count; ++i) {
    if (samples[i].room < P("KX", 0)) continue;
    const int reach = Radius(samples[i]) * kShare / 100;
    for (size_t j = 0; j < count; ++j) {
      if (std::abs(samples[i].aspect - samples[j].aspect) > kAspects) continue;
      if (samples[i].signature.DistanceTo(samples[j].signature) > reach) continue;
      covers[i].push_back(static_cast<uint32_t>(j));
      covered_by[j].push_back(static_cast<uint32_t>(i));
    }
  }
  std::vector<size_t> gain(count);
  for (size_t i = 0; i < count; ++i) gain[i] = covers[i].size();

  Templates templates;
  std::vector<bool> is_covered(count);
  while (true) {
    const size_t best =
        static_cast<size_t>(std::max_element(gain.begin(), gain.end()) - gain.begin());
    if (count == 0 || gain[best] < static_cast<size_t>(templates.empty() ? 1 : P("KM", 2))) return templates;
    Template chosen{.sample = samples[best]};
    for (const uint32_t i : covers[best]) {
      if (is_covered[i]) continue;
      is_covered[i] = true;
      ++chosen.covered;
      for (const uint32_t j : covered_by[i]) --gain[j];
      const Sample& sample = samples[i];
      chosen.aspect_spread =
          std::max(chosen.aspect_spread, std::abs(sample.aspect - chosen.sample.aspect));
      (sample.italic ? chosen.all_upright : chosen.all_italic) = false;
    }
    chosen.radius = Radius(chosen.sample);
    templates.push_back(chosen);
  }
}

// One set from the samples, which are ordered by code.
Templates MakeSet(Samples& samples, const CodePageCharacters& characters) {
  MeasureRooms(samples, characters);
  Templates templates;
  std::vector<std::span<const Sample>> parts;
  for (auto first = samples.begin(); first != samples.end();) {
    const auto last = std::find_if(
        first, samples.end(), [&](const Sample& sample) { return sample.code != first->code; });
    parts.emplace_back(first, last);
    first = last;
  }
  std::vector<Templates> chosen(parts.size());
  InParallel(parts.size(), [&](size_t i) { chosen[i] = Cover(parts[i]); });
  for (const Templates& part : chosen) templates.insert(templates.end(), part.begin(), part.end());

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
