#include "datakit/templates.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "datakit/broken_letter.h"
#include "datakit/fonts.h"
#include "datakit/glyph_samples.h"
#include "datakit/in_parallel.h"
#include "engine/bitmap/byte_map.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/signature_data.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

// Glyphs of fewer rows are looked for in a set of their own.
constexpr int kSmallRows = 12;

constexpr int kFarAway = 255;

struct Sample {
  int AspectClass() const { return aspect >> 4; }

  int code = 0;
  GlyphSignature signature;
  int aspect = 0;
  int rows = 0;
  int em = 0;
  bool is_half = false;  // of a letter that broke apart
  bool italic = false;
  bool is_mark = false;  // neither a letter nor made of digits
  bool is_pair = false;  // of letters that touch
  bool is_accented = false;
  bool is_foreign = false;        // others take no notice of it
  bool is_footnote_mark = false;  // nor do foreign ones
  bool is_added = false;          // to templates that stay as they are
  bool is_of_printer = false;     // likewise, but looked for only where those don't help
  int room = kFarAway;            // distance to the nearest character that looks different
};
using Samples = std::vector<Sample>;  // ordered by code, foreign ones last

struct Template {
  Sample sample;
  int aspect_spread = 0;  // of the samples that it stands for
  bool all_italic = true, all_upright = true;
};
using Templates = std::vector<Template>;

// Most pages are scanned so that letters get these sizes, and the smaller a letter is, the more it
// changes with its place on the scanner's grid.
constexpr int kPageSizes[] = {20, 21, 22, 23, 25, 26, 28, 30, 32, 34, 37, 42, 46, 50, 58, 75, 110};

// Accented letters are many, and each one is rare.
constexpr int kAccentedSizes[] = {21, 23, 26, 30, 34, 42, 50, 75, 110};

constexpr int kCoarseSizes[] = {19, 21, 23, 25, 28, 31};
constexpr testkit::Wear kCoarsePrints[] = {
    {.blur = 0.7, .spread = -0.1, .roughness = 0.15},
    {.blur = 0.8, .spread = 0.3, .roughness = 0.2},
};
// Typewriters strike until letters fill in. In other faces an n would become a u.
constexpr testkit::Wear kTypedPrints[] = {{.blur = 0.5, .spread = 1.3, .roughness = 0.1}};

// Most western pages need nothing else. Letters that print as one count, too.
bool IsOfEnglish(char32_t drawn, const Character& character) {
  constexpr std::u32string_view kMarks = U"–—‘’“”•";
  return drawn < 0x80 || kMarks.find(drawn) != kMarks.npos ||
         character.code >= kFirstMultiLetterCode;
}

bool IsFraction(char32_t drawn) {
  return drawn == U'½' || drawn == U'¼' || drawn == U'¾';
}

bool IsFootnoteMark(char32_t drawn) {
  return drawn == U'†' || drawn == U'‡' || drawn == U'¶';
}

bool IsAccented(const Character& character) {
  return character.info.group_position != 0 && character.code >= 0x80;
}

void OrderSamples(Samples& samples) {
  std::ranges::stable_sort(samples, {}, [](const Sample& sample) {
    return std::tuple(sample.is_footnote_mark, sample.is_foreign, sample.code);
  });
}

struct SampleKinds {
  std::vector<testkit::FontFile> fonts = TrainingFonts();
  std::vector<testkit::FontFile> more_fonts = {};  // for letters that English lacks
  std::span<const int> plain, accented;
  std::span<const testkit::Wear> prints = kOrdinaryPrints;
  bool old_style = false;  // figures; see testkit::TextStyle
};

Samples DrawSamples(const CodePageCharacters& characters, const SampleKinds& kinds) {
  const bool is_western = characters.code_page == kWesternCodePage;
  std::u32string english, foreign, accented, fractions, footnote_marks;
  std::map<char32_t, const Character*> known;
  TouchingPairs pairs;
  for (const Character& character : characters.characters) {
    if (!character.is_read || character.info.unicode < ' ') continue;
    for (const char32_t drawn : character.also_drawn + char32_t{character.info.unicode}) {
      known[drawn] = &character;
      (IsOfEnglish(drawn, character) ? english
       : IsAccented(character)       ? accented
       : IsFraction(drawn)           ? fractions
       : IsFootnoteMark(drawn)       ? footnote_marks
                                     : foreign) += drawn;
    }
    if (!character.pairs.empty()) pairs[character.info.unicode] = character.pairs;
  }
  Samples samples;
  ByteMap small(kSignatureSide, kSignatureSide);
  const auto add = [&](const GlyphSample& sample) {
    const ByteMap& glyph = sample.glyph;
    const int aspect = SignatureAspect(glyph.width, glyph.height, 1, 1);
    if (aspect < 0 || !ByteMapRescale(glyph, small)) return;
    const Character& character = *known.at(sample.character);
    samples.push_back({.code = character.code,
                       .signature = GlyphSignaturePack(small),
                       .aspect = aspect,
                       .rows = glyph.height,
                       .em = sample.em,
                       .italic = sample.font->italic,
                       .is_mark = (character.info.char_class & kLetterOrDigit) == 0 &&
                                  !IsFraction(sample.character),
                       .is_pair = !character.pairs.empty(),
                       .is_accented = IsAccented(character),
                       .is_foreign = IsFraction(sample.character) ||
                                     IsFootnoteMark(sample.character) ||
                                     (is_western && !IsOfEnglish(sample.character, character)),
                       .is_footnote_mark = IsFootnoteMark(sample.character)});
  };
  // One by one, so that the others look the same whatever else the code page has.
  DrawGlyphSamples(kinds.fonts, english, add, {kinds.plain, kinds.prints, &pairs, kinds.old_style});
  DrawGlyphSamples(kinds.fonts, foreign, add, {kinds.plain, kinds.prints});
  DrawGlyphSamples(kinds.more_fonts, foreign, add, {kinds.plain, kinds.prints});
  DrawGlyphSamples(kinds.fonts, accented, add, {kinds.accented, kinds.prints});
  DrawGlyphSamples(kinds.more_fonts, accented, add, {kinds.accented, kinds.prints});
  DrawGlyphSamples(kinds.fonts, fractions, add, {kinds.plain, kinds.prints});
  DrawGlyphSamples(kinds.fonts, footnote_marks, add, {kinds.plain, kinds.prints});
  return samples;
}

std::vector<std::span<Sample>> SplitByCode(Samples& samples) {
  std::vector<std::span<Sample>> parts;
  for (auto first = samples.begin(); first != samples.end();) {
    const auto last = std::find_if(
        first, samples.end(), [&](const Sample& sample) { return sample.code != first->code; });
    parts.emplace_back(first, last);
    first = last;
  }
  return parts;
}

// The fewest pixels that differ; a distance is never less.
int DifferentPixels(const GlyphSignature& a, const GlyphSignature& b) {
  return std::popcount(a.words[0] ^ b.words[0]) + std::popcount(a.words[1] ^ b.words[1]) +
         std::popcount(a.words[2] ^ b.words[2]);
}

// `others` look different from `samples`. Some of them are enough to tell: each `step`-th.
void MeasureRoom(std::span<Sample> samples, std::span<const Sample> others, size_t step) {
  constexpr int kAspects = 5;  // the classifier compares no others
  for (Sample& sample : samples) {
    for (size_t i = 0; i < others.size(); i += step) {
      if (std::abs(sample.AspectClass() - others[i].AspectClass()) > kAspects ||
          DifferentPixels(sample.signature, others[i].signature) >= sample.room) {
        continue;
      }
      sample.room = std::min(sample.room, SignatureDistance(sample.signature, others[i].signature));
    }
  }
}

// A template reaches as far as there is room, and the classifier's confidence falls from 1000 in
// its middle to 240 at its edge. Letters reach out further: what lies between an l and a bracket is
// far more often an l. Two letters that touch reach no further than the most crowded one. Foreign
// ones count as reaching less, so that there are more of them.
int Radius(const Sample& sample) {
  constexpr int kLeast = 36, kLeastOfOthers = 22, kMost = 48, kMostOfForeign = 30;
  constexpr int kOfHalves = 24, kOfAdded = 24, kMostOfPrinter = 40;
  if (sample.is_half) return kOfHalves;
  if (sample.is_of_printer) return std::clamp(sample.room, kOfAdded, kMostOfPrinter);
  if (sample.is_added) return kOfAdded;
  const int least = sample.is_mark || sample.is_pair ? kLeastOfOthers : kLeast;
  const int radius = std::clamp(sample.room, least, sample.is_pair ? kLeast : kMost);
  return sample.is_foreign ? std::min(radius, kMostOfForeign) : radius;
}

// Only their proportions and their place in the line tell these from other bars and from each
// other, so clean ones have hardly any room. A full stop that came out wide would be found in every
// dash.
bool IsBar(const Sample& sample) {
  constexpr std::string_view kBars = "-\x96\x97'";
  constexpr int kWidestStop = 10;
  return sample.code == '.' ? sample.AspectClass() <= kWidestStop
                            : kBars.find(static_cast<char>(sample.code)) != kBars.npos;
}

// Which samples each one would stand for as a template: those that it reads with a confidence of
// 700 or more, at which the engine looks no further. Templates of accented letters reach further:
// there are many of them, and each one costs time on every page.
std::vector<std::vector<uint32_t>> FindCovered(std::span<const Sample> samples) {
  constexpr int kAspects = 2, kPercentOfRadius = 40, kPercentOfAccented = 60;
  constexpr int kLeastRoom = 12;  // a letter worn so much that it's nearly another one is no model
  std::vector<std::vector<uint32_t>> covered(samples.size());
  for (size_t i = 0; i < samples.size(); ++i) {
    if (samples[i].room < kLeastRoom && !IsBar(samples[i])) continue;
    const int percent = samples[i].is_accented ? kPercentOfAccented : kPercentOfRadius;
    const int reach = Radius(samples[i]) * percent / 100;
    for (size_t j = 0; j < samples.size(); ++j) {
      if (std::abs(samples[i].AspectClass() - samples[j].AspectClass()) > kAspects) continue;
      if (DifferentPixels(samples[i].signature, samples[j].signature) > reach ||
          SignatureDistance(samples[i].signature, samples[j].signature) > reach) {
        continue;
      }
      covered[i].push_back(static_cast<uint32_t>(j));
    }
  }
  return covered;
}

// Takes the sample that stands for most samples of its character, then the one for most of the
// others, until only noise is left. Usually each character gets one at least.
Templates Choose(std::span<const Sample> samples, size_t least_covered, size_t least_of_first = 1) {
  const std::vector<std::vector<uint32_t>> covered = FindCovered(samples);
  std::vector<std::vector<uint32_t>> covered_by(samples.size());
  std::vector<size_t> gains(samples.size());
  for (size_t i = 0; i < samples.size(); ++i) {
    gains[i] = covered[i].size();
    for (const uint32_t j : covered[i]) covered_by[j].push_back(static_cast<uint32_t>(i));
  }

  Templates templates;
  std::vector<bool> is_done(samples.size());
  while (true) {
    const auto best = std::max_element(gains.begin(), gains.end());
    const size_t least = templates.empty() ? least_of_first : least_covered;
    if (best == gains.end() || *best < least) return templates;
    const auto chosen = static_cast<size_t>(best - gains.begin());
    Template item{.sample = samples[chosen]};
    for (const uint32_t i : covered[chosen]) {
      if (is_done[i]) continue;
      is_done[i] = true;
      for (const uint32_t j : covered_by[i]) --gains[j];
      const int aspects = std::abs(samples[i].AspectClass() - item.sample.AspectClass());
      item.aspect_spread = std::max(item.aspect_spread, aspects);
      (samples[i].italic ? item.all_upright : item.all_italic) = false;
    }
    templates.push_back(item);
  }
}

// The classifier turns to this number when a narrow letter is nearly as solid as a hyphen.
void PlaceSolidLine(Templates& templates) {
  constexpr size_t kNumber = 59;
  const auto solidity = [](const Template& item) {
    const int ink = SignatureDistance(item.sample.signature, {});
    return item.sample.code == 'l' && item.all_upright ? ink : -1;
  };
  const auto solid = std::max_element(
      templates.begin(), templates.end(),
      [&](const Template& a, const Template& b) { return solidity(a) < solidity(b); });
  if (templates.size() > kNumber) std::iter_swap(solid, templates.begin() + kNumber);
}

// English letters don't make room for foreign ones: pages that have none are read as if there were
// none.
Templates MakeSet(Samples samples, size_t least_covered, const CodePageCharacters& characters) {
  constexpr size_t kStep = 25, kStepAmongEnglish = 7;
  const bool is_western = characters.code_page == kWesternCodePage;
  const std::vector<std::span<Sample>> parts = SplitByCode(samples);
  InParallel(parts.size(), [&](size_t i) {
    const Sample& own = parts[i][0];
    const size_t step = is_western && !own.is_foreign ? kStepAmongEnglish : kStep;
    for (const std::span<Sample> others : parts) {
      const Sample& other = others[0];
      if (other.is_foreign && !own.is_foreign) continue;
      if (other.is_footnote_mark && !own.is_footnote_mark) continue;
      if (other.code == own.code || characters.LookAlike(other.code, own.code)) continue;
      MeasureRoom(parts[i], others, step);
    }
  });
  std::vector<Templates> chosen(parts.size());
  InParallel(parts.size(), [&](size_t i) { chosen[i] = Choose(parts[i], least_covered); });

  Templates templates;
  for (const Templates& part : chosen) templates.insert(templates.end(), part.begin(), part.end());
  PlaceSolidLine(templates);
  return templates;
}

Samples SamplesOf(SignatureSet set, const Samples& samples) {
  // A heading's marks are tall, too, and look like those of the largest samples.
  constexpr int kHeadingSize = 75;
  Samples chosen;
  std::copy_if(samples.begin(), samples.end(), std::back_inserter(chosen), [=](const Sample& item) {
    const bool is_small = item.rows < kSmallRows;
    return set == SignatureSet::kSmallGlyphs ? is_small : !is_small || item.em >= kHeadingSize;
  });
  return chosen;
}

// Those that no template of the other sets stands for.
Samples Unlike(const Samples& samples, std::span<const Templates> sets) {
  constexpr int kDistance = 10;
  Samples unlike;
  std::copy_if(samples.begin(), samples.end(), std::back_inserter(unlike), [&](const Sample& item) {
    return std::none_of(sets.begin(), sets.end(), [&](const Templates& templates) {
      return std::any_of(templates.begin(), templates.end(), [&](const Template& known) {
        return known.sample.code == item.code &&
               SignatureDistance(known.sample.signature, item.signature) <= kDistance;
      });
    });
  });
  return unlike;
}

// Halves of letters that break in light print, so that they're joined again and not taken for an l
// or a bracket. Those that look much like a character would cost more than they bring, and so would
// the halves of rounder letters.
Templates HalfLetters(const Templates& whole) {
  constexpr std::u32string_view kLetters = U"hmnuHKN";
  constexpr int kSizes[] = {34, 42, 46, 50, 58};
  constexpr int kLeastRoom = 20;
  constexpr size_t kLeastCovered = 4;
  Samples halves[2];
  ByteMap small(kSignatureSide, kSignatureSide);
  const auto add = [&](const GlyphSample& sample, const ByteMap& half, int code) {
    const int aspect = SignatureAspect(half.width, half.height, 1, 1);
    if (aspect < 0 || half.height < kSmallRows || !ByteMapRescale(half, small)) return;
    halves[code == kRightPieceCode].push_back({.code = code,
                                               .signature = GlyphSignaturePack(small),
                                               .aspect = aspect,
                                               .is_half = true,
                                               .italic = sample.font->italic});
  };
  const auto break_letter = [&](const GlyphSample& sample) {
    const std::optional<LetterHalves> broken = BreakLetter(sample.glyph);
    if (!broken) return;
    add(sample, broken->left, kLeftPieceCode);
    add(sample, broken->right, kRightPieceCode);
  };
  DrawGlyphSamples(TrainingFonts(), kLetters, break_letter, {.em_sizes = kSizes});

  Samples known;
  for (const Template& item : whole) {
    if (!item.sample.is_footnote_mark) known.push_back(item.sample);
  }
  Templates chosen[2];
  InParallel(std::size(halves), [&](size_t i) {
    MeasureRoom(halves[i], known, 1);
    std::erase_if(halves[i], [](const Sample& half) { return half.room < kLeastRoom; });
    chosen[i] = Choose(halves[i], kLeastCovered);
  });
  chosen[0].insert(chosen[0].end(), chosen[1].begin(), chosen[1].end());
  return chosen[0];
}

// How far a template reaches in the end on western pages, where these values proved best.
int WesternRadius(const Sample& sample, SignatureSet set) {
  constexpr int kOfForeignLetter = 38, kOfForeignMark = 22;
  constexpr int kPercentOfPair = 112, kPercentOfMark = 90;
  const int radius = Radius(sample);
  if (sample.is_foreign) return sample.is_mark ? kOfForeignMark : kOfForeignLetter;
  if (sample.is_pair) return radius * kPercentOfPair / 100;
  const bool is_large_mark = sample.is_mark && set == SignatureSet::kMain;
  return is_large_mark ? radius * kPercentOfMark / 100 : radius;
}

void Write(testkit::DataWriter& writer, const Template& item, int radius) {
  constexpr int kMostSpread = 3;
  constexpr uint32_t kTellsProportion = 0x80;
  constexpr std::string_view kSolid = ".-_|lI'1\x95\x96\x97";  // only their proportions differ
  const auto code = static_cast<uint32_t>(item.sample.code);
  writer.U16(code | (item.all_italic ? kItalicTemplate : 0) |
             (item.all_upright ? kUprightTemplate : 0));
  for (int i = 0; i < kSignatureBytes; ++i) writer.U8(item.sample.signature.Byte(i));
  const bool is_solid =
      code < kFirstMultiLetterCode && kSolid.find(static_cast<char>(code)) != kSolid.npos;
  writer.U8(static_cast<uint32_t>(radius));
  writer.U8(static_cast<uint32_t>(item.sample.AspectClass() |
                                  std::min(item.aspect_spread, kMostSpread) << 5) |
            (is_solid ? kTellsProportion : 0));
}

// How many templates each character has in all sets together.
void ReportByCharacter(const std::vector<Templates>& sets, const CodePageCharacters& characters,
                       std::ostream& report) {
  std::map<int, int> counts;
  for (const Templates& templates : sets) {
    for (const Template& item : templates) ++counts[item.sample.code];
  }
  report << "templates of each character:";
  for (const auto& [code, count] : counts) {
    const CharInfo& info = characters.Find(code)->info;
    std::string name;
    if (code >= ' ' && code < kFirstMultiLetterCode) {
      testkit::AppendUtf8(name, info.unicode);
    } else {
      name = info.name;
    }
    report << "  " << name << " " << count;
  }
  report << std::endl;
}

// A template as the section has it.
struct Written {
  int Confidence(const Sample& other) const {
    constexpr int kAspects = 2;
    if (std::abs(sample.AspectClass() - other.AspectClass()) > kAspects) return 0;
    const int distance = SignatureDistance(sample.signature, other.signature);
    return distance < radius ? 1000 - 760 * distance / radius : 0;
  }

  Sample sample;
  int radius = 0;
};

constexpr size_t kSectionHeader = 8, kSetHeader = 8, kTemplateSize = 4 + kSignatureBytes;

int NumberAt(std::string_view bytes, size_t place) {
  return static_cast<uint8_t>(bytes[place]) << 8 | static_cast<uint8_t>(bytes[place + 1]);
}

std::vector<Written> ReadSet(std::string_view bytes) {
  std::vector<Written> known;
  for (; !bytes.empty(); bytes.remove_prefix(kTemplateSize)) {
    std::array<uint8_t, kSignatureBytes> signature;
    std::copy_n(bytes.begin() + 2, kSignatureBytes, signature.begin());
    const auto aspect = static_cast<uint8_t>(bytes[kTemplateSize - 1]);
    known.push_back({{.code = NumberAt(bytes, 0) & kTemplateCode,
                      .signature = GlyphSignature::OfBytes(signature),
                      .aspect = (aspect & 15) << 4},
                     static_cast<uint8_t>(bytes[kTemplateSize - 2])});
  }
  return known;
}

// Templates for the samples of which the known ones aren't sure.
Templates Lacking(Samples samples, const std::vector<Written>& known,
                  const CodePageCharacters& characters, size_t least_covered = 3) {
  constexpr int kSureConfidence = 700;
  const std::vector<std::span<Sample>> parts = SplitByCode(samples);
  std::vector<Templates> chosen(parts.size());
  InParallel(parts.size(), [&](size_t i) {
    const int code = parts[i][0].code;
    Samples others, lacking;
    for (const Written& item : known) {
      const int other = item.sample.code;
      const bool is_piece = other == kLeftPieceCode || other == kRightPieceCode;
      if (is_piece || other == code || characters.LookAlike(other, code)) continue;
      others.push_back(item.sample);
    }
    for (const Sample& sample : parts[i]) {
      const bool is_read = std::ranges::any_of(known, [&](const Written& item) {
        return item.sample.code == code && item.Confidence(sample) >= kSureConfidence;
      });
      if (!is_read) lacking.push_back(sample);
    }
    for (Sample& sample : lacking) sample.is_added = true;
    MeasureRoom(lacking, others, 1);
    if (!lacking.empty()) chosen[i] = Choose(lacking, least_covered, least_covered);
  });
  Templates templates;
  for (const Templates& part : chosen) templates.insert(templates.end(), part.begin(), part.end());
  return templates;
}

// Calls use(set, header, templates) for each set of a section.
template <typename Use>
void ForEachSet(std::string_view section, Use use) {
  for (size_t place = kSectionHeader; place < section.size();) {
    const std::string_view header = section.substr(place, kSetHeader);
    const auto count = static_cast<size_t>(NumberAt(header, kSetHeader - 2));
    const std::string_view templates = section.substr(place + kSetHeader, count * kTemplateSize);
    use(static_cast<SignatureSet>(NumberAt(header, 2)), header, templates);
    place += kSetHeader + templates.size();
  }
}

// The section with templates for the samples that its own don't read.
std::string WithLacking(const std::string& section, Samples samples,
                        const CodePageCharacters& characters, std::string_view what,
                        std::ostream& report) {
  OrderSamples(samples);
  testkit::DataWriter writer;
  writer.Bytes(section.substr(0, kSectionHeader));
  ForEachSet(section, [&](SignatureSet set, std::string_view header, std::string_view old) {
    Templates added;
    if (set == SignatureSet::kMain || set == SignatureSet::kSmallGlyphs) {
      added = Lacking(SamplesOf(set, samples), ReadSet(old), characters);
    }
    const size_t count = old.size() / kTemplateSize + added.size();
    writer.Bytes(header.substr(0, kSetHeader - 2)).U16(static_cast<uint32_t>(count));
    writer.Bytes(old);
    for (const Template& item : added) Write(writer, item, Radius(item.sample));
    report << added.size() << " templates added for " << what << std::endl;
  });
  return writer.bytes;
}

std::string WithProgramText(const std::string& section, const CodePageCharacters& characters,
                            std::ostream& report) {
  constexpr std::u16string_view kStrokes = u"1Il|'";  // what other fonts have is close enough
  CodePageCharacters english = characters;
  std::erase_if(english.characters, [=](const Character& character) {
    return character.code >= kFirstMultiLetterCode ||
           kStrokes.find(static_cast<char16_t>(character.info.unicode)) != kStrokes.npos ||
           !IsOfEnglish(character.info.unicode, character);
  });
  const SampleKinds kinds = {.fonts = ProgramTextFonts(), .plain = kPageSizes, .accented = {}};
  return WithLacking(section, DrawSamples(english, kinds), characters, "program text", report);
}

// A set of its own for letters of which the others aren't sure.
std::string WithPrinterDots(const std::string& section, const CodePageCharacters& characters,
                            std::ostream& report) {
  constexpr uint32_t kSets = 4;
  constexpr size_t kLeastCovered = 2;
  constexpr std::string_view kStrokes = "1Il|'\"";  // worn letters have pieces like these
  testkit::DataWriter writer;
  writer.Bytes(section.substr(0, kSectionHeader - 4)).U32(kSets);
  std::vector<Written> known;
  ForEachSet(section, [&](SignatureSet set, std::string_view header, std::string_view old) {
    if (set == SignatureSet::kPrinterDots) return;
    writer.Bytes(header).Bytes(old);
    if (set == SignatureSet::kCoarsePages) return;
    std::ranges::copy(ReadSet(old), std::back_inserter(known));
  });
  CodePageCharacters letters = characters;
  std::erase_if(letters.characters, [](const Character& character) {
    return character.code >= kFirstMultiLetterCode || IsFootnoteMark(character.info.unicode) ||
           IsFraction(character.info.unicode);
  });
  Samples samples = DrawSamples(
      letters, {.fonts = PrinterFonts(), .plain = kPageSizes, .accented = kAccentedSizes});
  std::erase_if(samples, [=](const Sample& sample) {
    return sample.code < 0x80 && kStrokes.find(static_cast<char>(sample.code)) != kStrokes.npos;
  });
  OrderSamples(samples);
  for (Sample& sample : samples) sample.is_of_printer = true;
  const Templates templates = Lacking(std::move(samples), known, characters, kLeastCovered);
  writer.U32(static_cast<uint32_t>(SignatureSet::kPrinterDots)).U8(0).U8(0);
  writer.U16(static_cast<uint32_t>(templates.size()));
  for (const Template& item : templates) Write(writer, item, Radius(item.sample));
  report << templates.size() << " templates of printers' dots" << std::endl;
  return writer.bytes;
}

bool IsRareSign(const Character& character) {
  constexpr std::u16string_view kRare = u"®¥№";
  return kRare.find(static_cast<char16_t>(character.info.unicode)) != kRare.npos;
}

// They take no room from the others, which are read as if there were none.
CodePageCharacters WithoutRareSigns(CodePageCharacters characters) {
  std::erase_if(characters.characters, IsRareSign);
  return characters;
}

std::string WithRareSigns(const std::string& section, const CodePageCharacters& characters,
                          std::ostream& report) {
  CodePageCharacters signs = characters;
  std::erase_if(signs.characters, std::not_fn(IsRareSign));
  const SampleKinds kinds = {.plain = kAccentedSizes, .accented = {}};
  return WithLacking(section, DrawSamples(signs, kinds), characters, "rare signs", report);
}

// Those that are small rings or strokes are known from letters.
std::string WithOldStyleFigures(const std::string& section, const CodePageCharacters& characters,
                                std::ostream& report) {
  constexpr std::u16string_view kFigures = u"23456789\u00A3";
  CodePageCharacters figures = characters;
  std::erase_if(figures.characters, [=](const Character& character) {
    return kFigures.find(static_cast<char16_t>(character.info.unicode)) == kFigures.npos;
  });
  const SampleKinds kinds = {
      .fonts = OldStyleFonts(), .plain = kPageSizes, .accented = {}, .old_style = true};
  return WithLacking(section, DrawSamples(figures, kinds), characters, "old-style figures", report);
}

}  // namespace

std::string WithRareForms(const std::string& section, const CodePageCharacters& characters,
                          std::ostream& report) {
  const std::string usual =
      WithOldStyleFigures(WithProgramText(section, characters, report), characters, report);
  return WithPrinterDots(WithRareSigns(usual, characters, report), characters, report);
}

void WriteTemplateSection(testkit::DataWriter& section, const CodePageCharacters& characters,
                          std::ostream& report) {
  constexpr uint32_t kVersion = 5, kHasTree = 0, kSpare = 0;
  // Fewer samples are noise. Small letters look different on each page, so more templates of them
  // stand for few samples.
  constexpr size_t kLeastCovered = 6, kLeastCoveredSmall = 4;
  const std::vector<testkit::FontFile> more_fonts =
      characters.code_page == kGreekCodePage ? GreekFonts() : std::vector<testkit::FontFile>();
  const CodePageCharacters usual = WithoutRareSigns(characters);
  Samples samples = DrawSamples(
      usual, {.more_fonts = more_fonts, .plain = kPageSizes, .accented = kAccentedSizes});
  OrderSamples(samples);
  report << samples.size() << " samples" << std::endl;
  Samples coarse = DrawSamples(usual, {.more_fonts = more_fonts,
                                       .plain = kCoarseSizes,
                                       .accented = kCoarseSizes,
                                       .prints = kCoarsePrints});
  std::ranges::copy(DrawSamples(usual, {.fonts = TypewriterFonts(),
                                        .plain = kCoarseSizes,
                                        .accented = kCoarseSizes,
                                        .prints = kTypedPrints}),
                    std::back_inserter(coarse));
  OrderSamples(coarse);
  std::vector<Templates> sets;
  sets.push_back(MakeSet(SamplesOf(SignatureSet::kMain, samples), kLeastCovered, characters));
  sets.push_back(
      MakeSet(SamplesOf(SignatureSet::kSmallGlyphs, samples), kLeastCoveredSmall, characters));
  sets.push_back(MakeSet(Unlike(coarse, sets), kLeastCoveredSmall, characters));
  std::ranges::copy(HalfLetters(sets[0]), std::back_inserter(sets[0]));

  const bool is_western = characters.code_page == kWesternCodePage;
  testkit::DataWriter writer;
  writer.U32(kVersion).U32(static_cast<uint32_t>(sets.size()));
  for (uint32_t slot = 0; slot < sets.size(); ++slot) {
    const Templates& templates = sets[slot];
    writer.U32(slot).U8(kHasTree).U8(kSpare).U16(static_cast<uint32_t>(templates.size()));
    for (const Template& item : templates) {
      const auto set = static_cast<SignatureSet>(slot);
      Write(writer, item, is_western ? WesternRadius(item.sample, set) : Radius(item.sample));
    }
    report << "set " << slot << ": " << templates.size() << " templates" << std::endl;
  }
  ReportByCharacter(sets, characters, report);
  section.Bytes(WithRareForms(writer.bytes, characters, report));
}

}  // namespace dorvane::datakit
