/*
 * Chooses signature templates from print drawn with the training fonts and writes them as rows of
 * source text. Samples of all characters are drawn once and shared by both ways of choosing. For
 * characters that the data knows, the print that its templates serve worst is added, one at a
 * time. For those it lacks, the most typical print is taken, and radii are dealt out by how near
 * other characters are.
 */
#include "datakit/built_in_templates.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iomanip>
#include <limits>
#include <numeric>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "datakit/fonts.h"
#include "datakit/glyph_samples.h"
#include "datakit/letter_reader.h"
#include "datakit/property_table.h"
#include "engine/classify/signature_data.h"
#include "testkit/source_path.h"

namespace dorvane::datakit {
namespace {

// Searches for the nearest start from this value, so it is also the answer where nothing was
// found.
constexpr int kMostDistance = 360;  // of two signatures

// Print of a character that the data tends to miss, in the proportions of a glyph of this size.
// The character is its own code.
struct MissedPrint {
  char32_t character;
  int height, width;
  int radius;
};
// The height comes before the width: the first entry is 24 high and 18 wide. A repeated entry is
// meant to give a second template, since the first one counts as known by then.
constexpr MissedPrint kMissedPrints[] = {
    {'U', 24, 18, 31}, {'#', 24, 12, 31}, {'n', 18, 21, 24}, {U'á', 34, 18, 24}, {'t', 34, 15, 24},
    {'f', 38, 15, 24}, {'4', 34, 17, 24}, {'4', 32, 20, 24}, {'J', 28, 17, 30},  {'J', 28, 17, 30},
    {'@', 22, 22, 30}, {'0', 34, 24, 24}, {'0', 19, 16, 24}, {'0', 26, 20, 24},  {'/', 31, 8, 24},
    {'/', 29, 8, 24},  {'/', 34, 14, 24},
};

// One template is known pixel by pixel.
constexpr MissedPrint kGivenPrint = {'H', 22, 16, 31};
constexpr std::array<uint16_t, kSignatureSide> kGivenRows = {
    0xe03, 0xe03, 0xe03, 0xe03, 0xfff, 0xfff, 0x607, 0x603, 0xe03, 0x603, 0x603, 0x603};

// Characters that the data knows nothing of.
struct ExtraCharacter {
  // The code goes into the template, while the character is what gets drawn from the fonts. The
  // two differ for many of these letters.
  int code;
  char32_t character;
  int templates;
};
constexpr ExtraCharacter kVietnameseLetters[] = {
    {250, U'ú', 1}, {249, U'ù', 2}, {6, U'ừ', 6},   {19, U'ả', 2},  {240, U'đ', 2}, {20, U'ứ', 5},
    {21, U'ư', 5},  {22, U'ộ', 4},  {23, U'ặ', 3},  {24, U'ậ', 4},  {25, U'ớ', 3},  {26, U'ệ', 1},
    {27, U'ụ', 3},  {28, U'ử', 3},  {29, U'ạ', 2},  {30, U'ợ', 3},  {133, U'ủ', 2}, {134, U'ữ', 1},
    {135, U'ơ', 1}, {136, U'ờ', 3}, {139, U'ở', 4}, {141, U'ề', 1}, {142, U'ế', 2}, {143, U'ể', 2},
    {127, U'ố', 2}, {129, U'ồ', 1}, {131, U'ổ', 1}, {150, U'ấ', 2}, {152, U'ầ', 1}, {157, U'ắ', 1},
    {158, U'ằ', 1}, {160, U'ẳ', 2}, {155, U'ă', 1},
};
constexpr ExtraCharacter kSectionSign[] = {{167, U'§', 19}};

// How many of a group's templates have which radius. Those nearest to other characters come first.
struct RadiusShare {
  int radius;
  int templates;
};
// The shares must add up to the templates asked for above, here 7 + 3 + 67 = 77 and below 14 + 5 =
// 19. With more, ChooseExtra would run past its list; with fewer, some templates would keep radius
// 0.
constexpr RadiusShare kVietnameseRadii[] = {{24, 7}, {30, 3}, {40, 67}};
constexpr RadiusShare kSectionSignRadii[] = {{25, 14}, {40, 5}};

// Beside the characters of the data, so that an accent isn't taken for another.
constexpr std::u32string_view kAccentedLetters = U"àáâãäå";

struct Sample {
  // The same shift as in MakeTemplate, so that samples and templates can be compared by class.
  int AspectClass() const { return aspect >> 4; }

  char32_t character;
  GlyphSignature signature;
  int aspect;
  double proportion;  // width by height
  // Points into the list of fonts, which must outlive the samples. It also tells whether two
  // samples are of the same font.
  const testkit::FontFile* font;
};
using Samples = std::vector<Sample>;

// Every glyph is scaled to the same square, which loses its proportions. That is why a sample
// keeps its aspect beside the signature.
GlyphSignature Signature(const ByteMap& glyph) {
  ByteMap small(kSignatureSide, kSignatureSide);
  ByteMapRescale(glyph, small);
  return GlyphSignaturePack(small);
}

Samples DrawSamples(std::span<const testkit::FontFile> fonts, const std::u32string& characters) {
  constexpr int kLeastRows = 12;  // the data has a set of its own for lower glyphs
  Samples samples;
  DrawGlyphSamples(fonts, characters, [&](const GlyphSample& sample) {
    const ByteMap& glyph = sample.glyph;
    const int aspect = SignatureAspect(glyph.width, glyph.height, 1, 1);
    // Glyphs under 12 rows and those without a valid aspect give no sample, so a character may end
    // up with fewer samples than fonts, or none.
    if (glyph.height < kLeastRows || aspect < 0) return;
    samples.push_back({sample.character, Signature(glyph), aspect,
                       static_cast<double>(glyph.width) / glyph.height, sample.font});
  });
  return samples;
}

SignatureTemplate MakeTemplate(const GlyphSignature& signature, int code, int radius, int aspect) {
  return {signature, static_cast<uint16_t>(code), static_cast<uint8_t>(radius),
          static_cast<uint8_t>(aspect >> 4)};
}

SignatureTemplate MakeTemplate(const GlyphSignature& signature, const MissedPrint& print) {
  // The aspect comes from the size in the table, not from the sample, whose proportions may differ
  // by the tolerance of the search.
  return MakeTemplate(signature, static_cast<int>(print.character), print.radius,
                      SignatureAspect(print.width, print.height, 1, 1));
}

// How near the nearest sample is that looks_different(its character).
template <typename LooksDifferent>
int DistanceToOthers(const Sample& sample, const Samples& samples, LooksDifferent looks_different) {
  constexpr int kAspects = 5;
  int nearest = kMostDistance;
  for (const Sample& other : samples) {
    // Print more than five aspect classes away isn't compared at all, however alike the signatures
    // are.
    if (std::abs(other.AspectClass() - sample.AspectClass()) > kAspects) continue;
    const int distance = SignatureDistance(sample.signature, other.signature);
    // The sample finds itself at distance 0, but both callers' tests reject its own character. The
    // test is only made for samples nearer than the best so far.
    if (distance < nearest && looks_different(other.character)) nearest = distance;
  }
  return nearest;
}

// --- Print that the data misses ---

class MissedPrintChooser {
 public:
  MissedPrintChooser(const Samples& samples, const CodePageCharacters& characters)
      : samples_(samples), characters_(characters) {
    // Starts from a copy of the main set, to which Choose adds, so the engine's own templates stay
    // unchanged.
    const auto& known = SignatureTemplates(SignatureSet::kMain).templates;
    known_.assign(known.begin(), known.end());
  }

  // The worst served sample that can't be taken for another character. Where all can (a slash is
  // never far from an italic l), the one that is least likely to.
  SignatureTemplate Choose(const MissedPrint& print) {
    constexpr int kClearance = 5;
    const Sample* chosen = nullptr;
    int most = 0;
    // Goes from the worst served sample on and stops at the first with enough clearance: for
    // radius 31, one that is at least 36 from other characters. If none has that, the one with the
    // greatest distance remains.
    for (const Sample* sample : WorstServedFirst(print)) {
      const int distance = DistanceToOthers(
          *sample, samples_, [&](char32_t other) { return !LookAlike(other, print.character); });
      // Since most starts at 0, a sample that equals another character's print is never chosen.
      if (distance <= most) continue;
      chosen = sample;
      most = distance;
      if (distance >= print.radius + kClearance) break;
    }
    if (chosen == nullptr) throw std::runtime_error("the data misses no such print");
    // From now on this template counts as known. The next call for the same character measures its
    // samples against it too, so the order of kMissedPrints affects the result.
    known_.push_back(MakeTemplate(chosen->signature, print));
    return known_.back();
  }

 private:
  // Looks at print of nearly the wanted proportions; less nearly where the fonts have none.
  std::vector<const Sample*> WorstServedFirst(const MissedPrint& print) const {
    constexpr double kFirstTolerance = 0.1, kLastTolerance = 0.5;
    // Widens the tolerance from 0.1 in steps of 0.05 until some sample fits, and gives up before
    // 0.5.
    for (double tolerance = kFirstTolerance; tolerance < kLastTolerance; tolerance += 0.05) {
      const auto samples = WorstServedFirst(print, tolerance);
      if (!samples.empty()) return samples;
    }
    return {};
  }

  std::vector<const Sample*> WorstServedFirst(const MissedPrint& print, double tolerance) const {
    const double proportion = static_cast<double>(print.width) / print.height;
    std::vector<std::pair<double, const Sample*>> missed;
    for (const Sample& sample : samples_) {
      if (sample.character != print.character) continue;
      // Compares the ratio of proportions: for a print 24 high and 18 wide, 0.75, a tolerance of
      // 0.1 admits about 0.68 to 0.83.
      if (std::abs(sample.proportion / proportion - 1) > tolerance) continue;
      // Never the same again.
      if (const double miss = Miss(sample); miss > 0) missed.emplace_back(miss, &sample);
    }
    // The stable sort keeps equal misses in the order of the samples, so the same samples give the
    // same choice.
    std::ranges::stable_sort(missed, std::greater(), &std::pair<double, const Sample*>::first);
    std::vector<const Sample*> result;
    for (const auto& [miss, sample] : missed) result.push_back(sample);
    return result;
  }

  // The distance to the template that serves the sample best, in radii.
  double Miss(const Sample& sample) const {
    constexpr int kAspects = 2;
    // Stays this high if no known template has the character and a similar aspect, which puts such
    // samples first.
    double miss = kMostDistance;
    for (const SignatureTemplate& t : known_) {
      if (t.Code() != static_cast<int>(sample.character)) continue;
      if (std::abs(t.AspectClass() - sample.AspectClass()) > kAspects) continue;
      const int distance = SignatureDistance(t.signature, sample.signature);
      // Dividing by the radius makes templates comparable: a distance of 48 is 2 for radius 24 and
      // 1.2 for radius 40. Above 1 the sample lies outside the template's radius.
      miss = std::min(miss, static_cast<double>(distance) / t.radius);
    }
    return miss;
  }

  bool LookAlike(char32_t a, char32_t b) const {
    return a == b || characters_.LookAlike(static_cast<int>(a), static_cast<int>(b));
  }

  // Only references are held, so the samples and the characters must outlive the chooser.
  const Samples& samples_;
  const CodePageCharacters& characters_;
  std::vector<SignatureTemplate> known_;
};

// --- Characters that the data doesn't have ---

// The samples, each of another font, that all print of the character is nearest to.
std::vector<const Sample*> ChooseTypical(const Samples& samples, const ExtraCharacter& extra) {
  std::vector<const Sample*> own;
  for (const Sample& sample : samples) {
    if (sample.character == extra.character) own.push_back(&sample);
  }
  // For each sample of the character, the distance to the nearest one chosen so far. It can only
  // shrink.
  std::vector<int> nearest(own.size(), kMostDistance);
  const auto distance_with = [&](const Sample& sample, size_t i) {
    // What would remain if this sample were chosen as well: with 50 so far, a distance of 30 gives
    // 30, and one of 70 leaves 50.
    return std::min(nearest[i], SignatureDistance(sample.signature, own[i]->signature));
  };
  std::vector<const Sample*> chosen;
  // Picks greedily: each round takes the sample that leaves the smallest sum of distances over all
  // print of the character. The first is thus the most central one, and later ones cover what is
  // still far away.
  while (static_cast<int>(chosen.size()) < extra.templates) {
    const Sample* best = nullptr;
    int64_t least = std::numeric_limits<int64_t>::max();
    for (const Sample* sample : own) {
      // A font that already gave a template is passed over, so the character needs at least as
      // many fonts as templates.
      if (std::ranges::find(chosen, sample->font, &Sample::font) != chosen.end()) continue;
      int64_t sum = 0;
      for (size_t i = 0; i < own.size(); ++i) sum += distance_with(*sample, i);
      if (sum >= least) continue;
      best = sample;
      least = sum;
    }
    if (best == nullptr) throw std::runtime_error("too few fonts have a character");
    // Must be updated before the next round, or that would choose as if this sample weren't there.
    for (size_t i = 0; i < own.size(); ++i) nearest[i] = distance_with(*best, i);
    chosen.push_back(best);
  }
  return chosen;
}

// Works in two passes, because a radius depends on how a template ranks among the whole group. The
// first pass makes templates with radius 0 and measures the room around each, the second sets the
// radii.
std::vector<SignatureTemplate> ChooseExtra(const Samples& samples,
                                           std::span<const ExtraCharacter> characters,
                                           std::span<const RadiusShare> radii) {
  std::vector<SignatureTemplate> templates;
  std::vector<int> room;  // around each template
  for (const ExtraCharacter& extra : characters) {
    for (const Sample* sample : ChooseTypical(samples, extra)) {
      templates.push_back(MakeTemplate(sample->signature, extra.code, 0, sample->aspect));
      room.push_back(DistanceToOthers(*sample, samples,
                                      [&](char32_t other) { return other != extra.character; }));
    }
  }
  std::vector<size_t> order(templates.size());
  std::iota(order.begin(), order.end(), 0);
  // Sorts indexes and not the templates, so the rows are still written in the order of the
  // characters.
  std::ranges::stable_sort(order, {}, [&](size_t i) { return room[i]; });
  auto next = order.begin();
  for (const RadiusShare& share : radii) {
    for (int i = 0; i < share.templates; ++i) {
      // For the Vietnamese letters, the 7 templates with the least room get radius 24, the next 3
      // get 30 and the other 67 get 40.
      templates[*next++].radius = static_cast<uint8_t>(share.radius);
    }
  }
  return templates;
}

// --- The file ---

std::string Row(std::string_view group, const SignatureTemplate& t) {
  std::ostringstream row;
  row << "{" << group << ", {{{" << std::hex << std::setfill('0');
  // The width only holds for the next value and is set again for each word. The fill and the base
  // stay until changed, hence std::dec before the code.
  for (const uint64_t word : t.signature.words) row << "0x" << std::setw(16) << word << ',';
  // Radius and aspect are cast because a stream would print a uint8_t as a character.
  row << "}}, " << std::dec << t.Code() << ',' << int{t.radius} << ',' << int{t.aspect} << "}},\n";
  return row.str();
}

SignatureTemplate GivenTemplate() {
  ByteMap map(kSignatureSide, kSignatureSide);
  for (int y = 0; y < kSignatureSide; ++y) {
    for (int x = 0; x < kSignatureSide; ++x) {
      // The highest of the kSignatureSide bits is the leftmost pixel: x = 0 shifts by
      // kSignatureSide - 1, the last x by 0.
      map.Row(y)[x] = kGivenRows[static_cast<size_t>(y)] >> (kSignatureSide - 1 - x) & 1;
    }
  }
  return MakeTemplate(GlyphSignaturePack(map), kGivenPrint);
}

std::u32string CharactersToDraw(const CodePageCharacters& characters) {
  std::u32string drawn(kAccentedLetters);
  const auto add = [&](char32_t character) {
    // A character listed twice would be drawn twice, and its samples would then count double in
    // the sums of ChooseTypical.
    if (drawn.find(character) == drawn.npos) drawn += character;
  };
  for (const Character& character : characters.characters) {
    // Control codes are left out, as are characters that aren't read.
    if (character.is_read && character.info.unicode >= ' ') add(character.info.unicode);
  }
  for (const ExtraCharacter& extra : kVietnameseLetters) add(extra.character);
  for (const ExtraCharacter& extra : kSectionSign) add(extra.character);
  return drawn;
}

}  // namespace

// Writes the given template first, then one for each missed print in the order of the table, then
// the Vietnamese letters and the section sign. All of them choose from the same samples.
void WriteBuiltInTemplates(testkit::DataWriter& writer, std::ostream& report) {
  const CodePageCharacters characters = PropertyTable::Read().ForCodePage(1252);
  const LetterReader loaded_data(testkit::SourcePath("data/latin1.shp"));
  // Kept in a variable to the end, since the samples hold pointers to these fonts.
  const std::vector<testkit::FontFile> fonts = TrainingFonts();
  const Samples samples = DrawSamples(fonts, CharactersToDraw(characters));
  report << samples.size() << " samples" << std::endl;

  writer.Bytes(Row("kAllLanguages", GivenTemplate()));
  // One chooser serves all the missed prints, because it remembers what it has already chosen.
  MissedPrintChooser chooser(samples, characters);
  for (const MissedPrint& print : kMissedPrints) {
    writer.Bytes(Row("kAllLanguages", chooser.Choose(print)));
  }
  for (const auto& t : ChooseExtra(samples, kVietnameseLetters, kVietnameseRadii)) {
    writer.Bytes(Row("kVietnamese", t));
  }
  for (const auto& t : ChooseExtra(samples, kSectionSign, kSectionSignRadii)) {
    writer.Bytes(Row("kLanguage124", t));
  }
}

}  // namespace dorvane::datakit
