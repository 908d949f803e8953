// Decides which text is the caption of which picture. Small networks judge every pair by size,
// distance and style: one for text below a picture, one for text above it, one for text beside it.
#include <algorithm>
#include <array>
#include <cmath>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// Judge matches inputs to scaling rows and weights by index alone, so a change to the order in
// Measure changes which numbers each input meets. Adding or moving one means new tables and new
// weights for all three networks.
constexpr int kFeatures = 18;
// Index 6 is the overlap of picture and text in the list that Measure returns.
constexpr int kOverlapFeature = 6;  // scaled in single precision
using Features = std::array<float, kFeatures>;

// An input x becomes factor * x - offset. With the pair 2.1505376 and 1.1505376, an input of 1
// becomes 1 and 0.07 becomes -1.
struct Scaling {
  double factor, offset;
};
// Yields tanh(bias + the sum of weights times scaled inputs), so its result stays between -1 and
// 1.
struct HiddenUnit {
  Features weights;
  float bias;
};
// Takes the two hidden results and yields factor * tanh(sum) + offset. The offset is added here,
// while in Scaling it is subtracted.
struct OutputUnit {
  float bias;
  std::array<float, 2> weights;
  double factor, offset;
};
// The scaling is held by reference, so a net has to refer to a table that lasts as long as the
// net, as the constants at namespace scope do.
struct PairNet {
  const std::array<Scaling, kFeatures>& scaling;
  std::array<HiddenUnit, 2> hidden;
  std::array<OutputUnit, 2> outputs;  // for a caption, and against it
};

// Shared by the nets for text below and beside a picture, so a change here moves both. The row of
// zeros at index 9 turns the style_c mark into 0, whatever its weights are. The row at index 6 has
// no effect, because Judge works that input out again.
constexpr std::array<Scaling, kFeatures> kOutsideScaling = {{{2.1505376, 1.1505376},
                                                             {2.2471909, 1.0674157},
                                                             {2.1978023, 1.0879121},
                                                             {2.247191, 1.1123596},
                                                             {2.0408163, 1.0},
                                                             {0.3944773, 1.0},
                                                             {2.0, 1.0},
                                                             {1.0, 0.0},
                                                             {1.0, 0.0},
                                                             {0.0, 0.0},
                                                             {2.5974027, 1.3116883},
                                                             {0.41841002, 1.0},
                                                             {1.0, 0.0},
                                                             {2.0408163, 1.0},
                                                             {0.006006006, 1.0},
                                                             {3.5714286, 1.0},
                                                             {1.0, 0.0},
                                                             {0.24330902, 1.0024331}}};
// Unlike the other table, this one lets the style_c mark at index 9 through unchanged, so it
// counts for text above a picture.
constexpr std::array<Scaling, kFeatures> kAboveScaling = {{{2.1505376, 1.1505376},
                                                           {2.0408163, 1.0408163},
                                                           {2.0833333, 1.0416667},
                                                           {2.1276596, 1.0},
                                                           {2.0408163, 1.0},
                                                           {0.38095238, 1.0},
                                                           {2.0, 1.0},
                                                           {1.0, 0.0},
                                                           {1.0, 0.0},
                                                           {1.0, 0.0},
                                                           {1.904762, 1.1904762},
                                                           {0.41407868, 1.0},
                                                           {2.0408163, 1.0},
                                                           {0.006006006, 1.0},
                                                           {1.2738853, 1.0},
                                                           {1.0, 0.0},
                                                           {0.1858736, 1.0018587},
                                                           {0.20876827, 1.0}}};
// The wide factor of the first output doesn't make its answers large. Its bias holds the tanh
// between about -0.96 and -0.65, which the factor and offset turn into about -0.92 to 0.86. The
// answer against a caption runs from about -0.85 to 0.97.
constexpr PairNet kBelowNet = {
    kOutsideScaling,
    {{{{0.19677766F, -0.9970049F, 0.3142024F, -0.3475515F, -2.5378435F, -0.8650999F, 0.46912646F,
        1.967691F, 4.113157F, -0.19248946F, -1.3865757F, -1.972112F, -1.2894955F, 1.5699159F,
        -0.6686887F, -3.252734F, 2.892812F, -0.48025078F},
       0.84073085F},
      {{1.1646453F, -1.5582002F, -0.5434324F, 0.18380493F, -4.0254064F, -0.98544604F, 2.1591113F,
        5.7416224F, 7.905779F, 0.14244044F, -1.4435556F, -3.8065586F, -3.3777666F, -0.14575386F,
        0.43622655F, -1.8256032F, 3.6024196F, 0.86394167F},
       -0.44240433F}}},
    {{{-1.365105F, {0.08185265F, 0.5082412F}, 5.7437497, 4.5949998},
      {0.10026287F, {-0.07922159F, -0.8455081F}, 1.25, 0.0}}}};
// The two outputs weigh the hidden units with opposite signs, so what raises the answer for a
// caption lowers the answer against it.
constexpr PairNet kAboveNet = {
    kAboveScaling,
    {{{{0.17647329F, -0.0810399F, -1.1843696F, 0.2569894F, -0.77369237F, -0.8363755F, -1.3072395F,
        -0.533976F, -1.5322357F, -0.7550107F, -0.5833338F, -0.33062232F, -0.29283696F, -0.6532617F,
        -0.49271542F, -0.9101635F, -0.6499974F, -0.8855557F},
       0.58089864F},
      {{-0.32168663F, -2.773927F, -2.1478481F, 3.4754364F, 2.8852725F, 0.25302133F, -5.9346256F,
        -1.8584188F, -1.7747191F, -0.8303114F, 1.8584119F, 0.30923158F, 2.3222249F, 0.0065202666F,
        -0.12445959F, 1.8219225F, -1.1254493F, -0.46256584F},
       0.75864196F}}},
    {{{-0.9661579F, {1.10521F, -1.1551802F}, 1.25, 0.0},
      {0.7425468F, {-0.88158834F, 1.1551843F}, 1.25, 0.0}}}};
constexpr PairNet kBesideNet = {
    kOutsideScaling,
    {{{{-0.41796166F, -0.3747263F, -0.03629434F, 0.024097476F, -0.23352225F, 0.0032392647F,
        -0.46091008F, -0.5924695F, -0.56101125F, 0.027898487F, -0.52274764F, 0.26669022F,
        0.08923418F, 0.9248764F, -0.302411F, 0.7282802F, 0.38726664F, -0.09307358F},
       0.42904714F},
      {{0.12193734F, 0.18410271F, -0.10637575F, 0.23305872F, 0.82103807F, 0.53498596F, 0.76776135F,
        0.51923984F, -0.5130184F, -0.21285322F, 0.5395066F, 0.6316847F, 0.01682082F, -42.95433F,
        0.88857174F, 1.7042444F, -1.2116809F, 0.9865646F},
       -1.0758345F}}},
    {{{-1.928886F, {0.041916553F, -0.1287243F}, 5.7437497, 4.5949998},
      {0.77584887F, {0.10508382F, 0.052241787F}, 1.25, 0.0}}}};

// How sure the network is that the pair belongs together; negative when it doesn't.
float Judge(const PairNet& net, const Features& features) {
  Features scaled;
  for (int i = 0; i < kFeatures; ++i) {
    // The product and difference are taken in double precision and rounded to float once at the
    // end. Rounding earlier could shift scores that lie close together.
    scaled[i] = static_cast<float>(net.scaling[i].factor * features[i] - net.scaling[i].offset);
  }
  // The same 2 * x - 1 as the table row gives, but computed in float throughout. It has to follow
  // the loop, which would otherwise overwrite it. An overlap of 0.75 becomes 0.5.
  scaled[kOverlapFeature] = features[kOverlapFeature] + features[kOverlapFeature] - 1;
  std::array<float, 2> hidden;
  for (int unit = 0; unit < 2; ++unit) {
    // The sum starts from the bias and adds in index order in float, so another order of adding
    // could change the last digits.
    float sum = net.hidden[unit].bias;
    for (int i = 0; i < kFeatures; ++i) sum += net.hidden[unit].weights[i] * scaled[i];
    hidden[unit] = static_cast<float>(std::tanh(double{sum}));
  }
  std::array<float, 2> answers;
  for (int unit = 0; unit < 2; ++unit) {
    const OutputUnit& output = net.outputs[unit];
    const float sum = output.bias + output.weights[0] * hidden[0] + output.weights[1] * hidden[1];
    const auto answer = static_cast<float>(std::tanh(double{sum}));
    answers[unit] = static_cast<float>(output.factor * answer + output.offset);
  }
  // An answer of 0.5 for a caption and 0.2 against it gives 0.3; the other way round gives -0.3.
  return answers[0] - answers[1];
}

float Ratio(int64_t part, int64_t whole) {
  // Keeps a zero whole away from the division: 0 of 0 counts as 0, and anything else of 0 counts
  // as 1.
  if (whole == 0) return part == 0 ? 0.0F : 1.0F;
  return LaRatio(part, whole);
}

// Yes and no lie at equal distances from zero, so a missing style pulls on the sums as strongly as
// a present one.
float Mark(bool set) {
  return set ? 1.0F : -1.0F;
}

// Builds the inputs in the fixed order that Judge expects. Any style value other than kNo counts
// as set. The cross size is raised to at least 1 before it divides the gap. The caller has to make
// sure that the page's height and content width are positive.
Features Measure(LaPage& page, const LAPicRgn& picture, const LATextRgn& text) {
  const int32_t height = page.stats.height;
  const auto gap = static_cast<float>(LaGap(picture, text));
  return {Ratio(picture.Width(), page.stats.ContentWidth()),
          Ratio(picture.Height(), height),
          Ratio(text.Top(), height),
          Ratio(height - picture.Bottom(), height),
          Ratio(text.Area(), picture.Area()),
          static_cast<float>(LaOffsetPercent(text, picture)) / 100,
          static_cast<float>(LaOverlapPercent(picture, text)) / 100,
          Mark(text.style_b != LaStyle::kNo),
          Mark(text.style_a != LaStyle::kNo),
          Mark(text.style_c != LaStyle::kNo),
          Ratio(text.size, LaPageTextSize(page)),
          static_cast<float>(LaEdgeGap(picture, text)) / 254,
          gap / 125,
          static_cast<float>(LaOutsidePercent(picture, text)),
          gap / static_cast<float>(std::max(LaCrossSize(picture, text), 1)),
          Mark(text.between_neighbours),
          static_cast<float>(LaAspectPercent(picture, text)) / 400,
          static_cast<float>(LaNearestEdgeGap(picture, text)) / 100};
}

const PairNet& NetFor(const LAPicRgn& picture, const LATextRgn& text) {
  // Sums of opposite edges are twice the centre, so the differences are compared without losing
  // halves to rounding.
  const int32_t dx = text.LeftPlusRight() - picture.LeftPlusRight();
  const int32_t dy = text.TopPlusBottom() - picture.TopPlusBottom();
  const int32_t centre = (text.LeftPlusRight() + 1) / 2;
  const bool within = picture.Left() <= centre && centre <= picture.Right();
  // Text counts as beside only if its centre is outside the picture's width and lies further off
  // sideways than up or down. For a picture from 100 to 300 across and 100 to 200 down, text from
  // 320 to 400 and 140 to 160 has dx 320 and dy 0, so it is beside.
  if (!within && std::abs(dx) > std::abs(dy)) return kBesideNet;
  // Text whose centre is level with the picture's goes to the net for text above, since dy is then
  // 0.
  return dy < 1 ? kAboveNet : kBelowNet;
}

// Whether the text goes with this picture better than with any before.
bool ScorePair(LaPage& page, const LAPicRgn& picture, LATextRgn& text) {
  constexpr int32_t kFar = 125, kHigh = 500;
  // Cheap limits come before the network. They are inclusive: a gap of exactly 125, a height of
  // 500 or an area equal to the picture's still gets a score.
  if (LaGap(picture, text) > kFar || text.Height() > kHigh || text.Area() > picture.Area()) {
    return false;
  }
  const float score = Judge(NetFor(picture, text), Measure(page, picture, text));
  // A tie leaves the text with the earlier picture. Written this way round, the test also turns
  // down a score that is not a number.
  if (!(score > text.score)) return false;
  // The score stays in the text, so each later picture has to beat it.
  text.score = score;
  return true;
}

// Joins the captions on one side of a picture.
void MergeCaptions(LaPage& page, const LaTextList& captions) {
  // One overlapping pair is enough to leave the whole side unjoined, not just that pair.
  if (captions.size() < 2 || LaVerticalOverlapPair(captions)) return;
  const LaTextList sorted = LaSortStarts(captions);
  // Every later caption goes into the first of the sorted list, which remains as the joined one.
  for (size_t i = 1; i < sorted.size(); ++i) LaMergePair(page, *sorted[0], *sorted[i]);
}

}  // namespace

// Tries every usable picture against every body text and leaves each text with the picture that
// scored best. LaCaptionMergePass depends on the picture ids written here, so it has to come
// later.
void LaCaptionScorePass(LaPage& page) {
  for (const LAPicRgn& picture : page.regions.pictures) {
    // Measure divides by the page's height and content width, so pages without a positive size get
    // no captions.
    if (picture.merged || page.stats.ContentWidth() < 1 || page.stats.width < 1 ||
        page.stats.height < 1 || !LaNotPageSized(page, picture)) {
      continue;
    }
    for (LATextRgn& text : page.regions.texts) {
      // Texts that are captions already stay in the running, so that a later picture with a higher
      // score can take them over.
      if (!text.IsPlainBody() && text.subtype != TextRegionSubtype::kCaption) continue;
      if (!ScorePair(page, picture, text)) continue;
      text.SetSubtype(TextRegionSubtype::kCaption);
      text.aux->picture = picture.id;
      // True when the text starts at or below the picture's middle. For a picture from 100 to 300
      // down, a top of 200 gives true and 199 gives false.
      text.aux->side = text.Top() >= picture.TopPlusBottom() / 2;
    }
  }
}

// Joins the captions that LaCaptionScorePass gave to the same picture, but only with others on the
// same side. The lists hold pointers into the page's texts, so that container must not move its
// elements while a picture is being handled.
void LaCaptionMergePass(LaPage& page) {
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (picture.merged) continue;
    LaTextList above, below, left, right;
    for (LATextRgn& text : page.regions.texts) {
      if (text.subtype != TextRegionSubtype::kCaption || !text.aux ||
          text.aux->picture != picture.id) {
        continue;
      }
      const int32_t centre = text.TopPlusBottom() / 2;
      // Only a centre strictly beyond the top or bottom edge counts as above or below. For a
      // picture from 100 to 300 down, a centre of 100 goes to the left or right list.
      if (centre < picture.Top()) {
        above.push_back(&text);
      } else if (centre > picture.Bottom()) {
        below.push_back(&text);
      } else {
        (text.LeftPlusRight() >= picture.LeftPlusRight() ? right : left).push_back(&text);
      }
    }
    for (const LaTextList* side : {&above, &below, &left, &right}) MergeCaptions(page, *side);
  }
  // Joining changes the texts, so the statistics are gathered again once every picture is done.
  LaStatsCollectText(page);
}

}  // namespace dorvane
