/*
 * Measures the distance between a glyph's signature and stored templates and turns it into
 * candidates with confidences, by two routes. The full route works out from the line how
 * generously to search, collects candidates set by set into one list, lets shape rules object, and
 * then ranks. If that leaves it unsure, it tries the letter as drawn out to double height, and at
 * last searches again with the glyph's core, adding to the same list. The restricted route sorts
 * templates into buckets by distance and does without margins, trees, rules and ranking. Both need
 * a current character set, and both clear the caller's list before anything else.
 */
#include "engine/classify/signature_classifier.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/neural_net.h"
#include "engine/classify/signature_rules.h"
#include "engine/classify/word.h"
#include "engine/lines/blob_shape.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/zones/zone_table.h"

// A template accepts a glyph whose distance is below its radius and whose proportions are close;
// the nearer, the higher the confidence, 240 at the radius itself. The margin lets glyphs in that
// are a little too far away: worn print, small type, passes that want more alternatives.
//
// Candidates are found in the order of the templates, which decides between equals and so is part
// of the result.

namespace dorvane {
namespace {

// Confidence at a distance equal to the radius. The 760 in the formulas below is the rest of the
// way up to full confidence, so the scale meets this value without a jump.
constexpr int kAtRadius = 240;
// From here on a result counts as settled: the printer-dot templates, the attempt at double height
// and the second pass are all skipped.
constexpr int kSureConfidence = 700;
constexpr size_t kHyphenNearMiss = 59;  // the template that stands for a hyphen nearly met

// How far one search reaches. `margin` is added to a template's radius, and a distance must stay
// below the sum. `leaves` and `ratio` matter for sets that have a tree: how many leaves are opened
// at most, and how weak a later one may be.
struct SearchMode {
  int margin;
  int margin_without_opinion;  // with Setting::kSecondOpinion off
  int leaves;
  int ratio;  // of the first leaf's score that a further one needs, in 512
};
// The first three rows are the caller's modes as they stand, the last three what LookAround shifts
// them to. A ratio of 51 in 512 asks a later leaf for about a tenth of the first one's score, 26
// for about a twentieth.
constexpr std::array<SearchMode, 6> kSearchModes = {{
    {0, 0, 5, 51},
    {8, 6, 5, 51},
    {12, 10, 5, 51},
    {10, 6, 6, 26},
    {16, 12, 7, 26},
    {20, 16, 8, 26},
}};
// Added after the row is chosen, and only with the second opinion on. Mode 1 on a coarse page with
// lexicons takes the row with margin 16 and so searches this set with 18.
constexpr int kExtraMargin = 2;  // of the set for coarse pages

// What the letter's surroundings say about how to search.
struct Circumstances {
  // This default holds for a letter without a line; otherwise it is a fraction of the text height.
  // A narrower glyph is not accepted as a hyphen.
  int least_hyphen_width = 5;
  bool is_tall = false;  // the line's letters: type of 11 points or more
  bool is_very_tall = false;
  bool is_narrow = false;
  bool is_small_line = false;
  bool is_list = false;
  bool has_fixed_pitch = false;  // so its letters vary little in width
  // Index into kSearchModes, already shifted for the page and the line.
  int search_mode = 0;
  int text_height = 0;
  int times_higher = 1;  // than its type is, as the totals on the slips of tills
};

// Derives the search conditions from the line, the zone and the page. With `times_higher` at 2 the
// line's letter height is halved first, so each limit based on it is that of the type before it
// was stretched. Without a word or a line the defaults stay, and only the page can still change
// the mode.
Circumstances LookAround(const Letter& letter, const WordChunk* word, int mode,
                         int times_higher = 1) {
  Circumstances around;
  around.times_higher = times_higher;
  around.search_mode = mode;
  const bool has_lexicons = LexiconsLoaded();
  const TextLineRec* line = word != nullptr ? word->line : nullptr;
  if (line != nullptr) {
    const LineSpacing& spacing = SpacingOf(*word);
    const int text_height = spacing.letter_height / times_higher;
    const int eleven_points = CurrentResolution().eleven_points;
    // Text 40 pixels high asks a hyphen for 10 pixels of width, or 8 in mode 2, which accepts
    // weaker likenesses.
    around.least_hyphen_width = text_height / (mode == 2 ? 5 : 4);
    around.text_height = text_height;
    around.is_tall = text_height >= eleven_points;
    around.is_very_tall = text_height >= 2 * eleven_points;
    // Either the line's letters are more than two and a half times as high as wide, or this
    // letter's own box is more than three times as high as wide. Both count only in very tall
    // type.
    around.is_narrow = around.is_very_tall && (2 * text_height > 5 * spacing.letter_width ||
                                               3 * letter.box.Width() < letter.box.Height());
    // The second condition keeps out a large letter that stands in a line of small type.
    around.is_small_line = text_height < kSignatureSide && letter.box.Height() < 2 * text_height;
    around.has_fixed_pitch = spacing.line_class == kFixedPitchLine;
  }
  if (word != nullptr) around.is_list = ZoneGetType(word->zone_id) == ZoneType::kList;

  // The branches exclude one another, so modes 0 to 2 end at 5 at most, the last row of the table.
  // A coarse page clears the small-line flag because SearchAll asks for the page's coarseness
  // separately. Very tall type moves up two rows, mode 0 to row 2, and needs no lexicons for it.
  if (PageIsCoarse()) {
    around.is_small_line = false;
    if (word == nullptr || has_lexicons) around.search_mode += 3;
  } else if (around.is_small_line) {
    if (has_lexicons) around.search_mode += 3;
  } else if (around.is_very_tall) {
    around.search_mode += 2;
  }
  return around;
}

// A ring that is open somewhere is a worn o or, as often, a c whose ends are close.
bool IsOpenShape(const Letter& letter) {
  // Judged from the blob, and only for a letter that has no glyph image of its own and consists of
  // a single comb. Letters of several combs are not taken for open rings, whatever their holes.
  return letter.glyph.IsEmpty() && letter.combs != nullptr && letter.combs->next == nullptr &&
         BlobHoleCount(*letter.combs->blob) == 0;
}
bool IsRing(int code) {
  return code == 'o' || code == 'O' || code == '0';
}

// One letter against the templates.
class Search {
 public:
  // Keeps references to its arguments, so they must outlive it. The character set must exist,
  // which the public functions check before they get here.
  Search(SignatureCandidateList& list, const SignatureGlyph& glyph, const Letter& letter,
         const Circumstances& around)
      : list_(list),
        glyph_(glyph),
        box_(letter.box),
        letter_(letter),
        around_(around),
        enabled_(CurrentCharacterSet()->enabled) {}

  // For the glyph's core; `weakens_strokes` when the whole glyph looked like a single stroke.
  void SetSecondPass(bool weakens_strokes) {
    is_second_pass_ = true;
    weakens_strokes_ = weakens_strokes;
  }

  // Picks the template sets; what they find piles up in one list, where a character may still
  // occur several times. A small glyph skips the main set unless the page is coarse or the line
  // small, where size tells less. The printer-dot set must come last, since it is searched only if
  // nothing before it was sure.
  void SearchAll() {
    const bool is_small = glyph_.is_small || around_.is_small_line;
    if (is_small) SearchSet(SignatureSet::kSmallGlyphs);
    if (!is_small || PageIsCoarse() || around_.is_small_line) SearchSet(SignatureSet::kMain);
    if (PageIsCoarse() || around_.is_small_line) SearchSet(SignatureSet::kCoarsePages);
    if (around_.has_fixed_pitch && !IsSure()) SearchSet(SignatureSet::kPrinterDots);
  }

 private:
  // Looks at the confidences as they were added, before rules and ranking lower them. In the
  // second pass the candidates of the first are in the list and count, too.
  bool IsSure() const {
    return std::ranges::any_of(list_.candidates, [](const SignatureCandidate& candidate) {
      return candidate.confidence >= kSureConfidence;
    });
  }
  void SearchSet(SignatureSet set);
  void ScanLeaves(const SignatureTemplateSet& set, const SearchMode& mode);
  void SignatureFullScan(SignatureSet id);
  void GlyphTemplateScan();

  // The number of differing pixels is not the whole measure: touching differences weigh more than
  // scattered ones.
  int DistanceTo(const SignatureTemplate& t) const {
    return SignatureDistance(glyph_.signature, t.signature);
  }
  bool IsOffered(const SignatureTemplate& t) const {
    return enabled_[static_cast<size_t>(t.Code())];
  }
  bool IsShortHyphen(const SignatureTemplate& t) const {
    return t.Code() == '-' && box_.Width() < around_.least_hyphen_width;
  }
  bool AspectFits(const SignatureTemplate& t) const { return t.FitsAspect(glyph_.AspectClass()); }
  void Add(const SignatureTemplate& t, int distance);

  SignatureCandidateList& list_;
  const SignatureGlyph& glyph_;
  const Rect& box_;
  const Letter& letter_;
  const Circumstances& around_;
  const CharFlags& enabled_;
  int margin_ = 0;
  bool is_second_pass_ = false;
  bool weakens_strokes_ = false;
};

// Turns a distance into a confidence. With radius 30, distance 10 gives 1000 - 253 = 747. Beyond
// the radius the loss is spread over the margin: with margin 8, distance 33 gives 240 - 40 = 200.
// The first branch can't divide by zero, because a distance below the radius implies a radius
// above 0.
void Search::Add(const SignatureTemplate& t, int distance) {
  const int radius = t.radius;
  int confidence = kAtRadius;
  if (distance < radius) {
    confidence = kFullConfidence - distance * 760 / radius;
  } else if (distance > radius) {
    // The near-miss hyphen comes with a distance taken from another template's reach, so it may
    // lie further outside its own radius than the margin; the cut at 0 keeps the later cast to an
    // unsigned type from wrapping.
    confidence = std::max((radius - distance) * 120 / (margin_ + 1) + kAtRadius, 0);
  }
  if (is_second_pass_) {
    // The core is a derived shape, so it must beat the whole glyph by more than 60 to lead. Values
    // up to 120 all become 60 instead of sinking to nothing. A full 1000 becomes 940, and 846 if
    // the whole glyph looked like a stroke.
    confidence = confidence <= 120 ? 60 : confidence - 60;
    if (weakens_strokes_) confidence = confidence * 9 / 10;
  }
  if (IsRing(t.Code()) && IsOpenShape(letter_)) confidence = confidence * 3 / 4;
  list_.candidates.push_back({t.code_word, static_cast<uint16_t>(confidence),
                              static_cast<uint16_t>(distance), t.aspect, false});
}

// How much of an inner node's score goes to the left, in 1024.
int LeftShare(const DecisionTreeNode& node, const ByteMap& glyph) {
  int64_t value = 0;
  for (size_t i = 0; i < node.weights.size(); ++i) {
    if (glyph.pixels[i] != 0) value += 127 - node.weights[i];
  }
  if ((node.flags & DecisionTreeNode::kSoft) == 0) {
    // A sum of value and bias of 256 or more doubles to the upper limit and goes wholly to the
    // left, -256 or less wholly to the right. Between them the squashing function shares the score
    // out.
    const int64_t x = std::clamp<int64_t>(2 * (value + node.bias), -512, 512);
    if (std::abs(x) > 511) return x < 0 ? 0 : 1024;
    return (500 + NnSquash(static_cast<int>(x))) * 1024 / 1000;
  }
  // A soft node measures how far the value lies below its centre, in units of the bias. A bias of
  // 0 makes this a plain step, with an even split exactly at the centre, and avoids the division.
  const int64_t distance = node.centre - value;
  const int64_t share = node.bias != 0 ? distance * 500 / node.bias + 500
                        : distance > 0 ? 1000
                        : distance < 0 ? 0
                                       : 500;
  const int64_t p = std::clamp<int64_t>(share, 0, 1000);
  // Sharpens the share: 750 of 1000 becomes 921 of 1024 rather than 768, while 500 stays an even
  // 512. The divisor can't be 0, as p and 1000 - p are not both 0.
  return static_cast<int>(p * p * 1024 / ((1000 - p) * (1000 - p) + p * p));
}

// Takes the leaves of the tree in the order of their scores.
class LeafWalk {
 public:
  struct Entry {
    const DecisionTreeNode* node;
    int64_t score;
  };

  // The tree must not be empty, since its first node is the root; SearchSet sends sets without a
  // tree elsewhere. The starting score of 100,000 leaves room for many divisions before whole
  // numbers run out.
  explicit LeafWalk(const EngineVector<DecisionTreeNode>& tree) : tree_(tree) {
    open_.push_back({&tree.front(), 100'000});
  }

  // The next leaf; a null node at the end.
  template <typename LeftShareOf>
  Entry Next(LeftShareOf left_share) {
    while (!open_.empty()) {
      const Entry entry = open_.front();
      open_.erase(open_.begin());
      if (entry.node->IsLeaf()) return entry;
      const int share = left_share(*entry.node);
      Open(entry.node->left, share, entry.score);
      // Opened after the left child, so on an even split the right one is taken first.
      Open(entry.node->right, 1024 - share, entry.score);
    }
    return {nullptr, 0};
  }

 private:
  void Open(uint32_t node, int share, int64_t score) {
    // A branch with less than about a tenth of its parent's score is given up. The two shares add
    // up to 1024, so at least one child survives.
    if (share < 101) return;
    const Entry entry{&tree_[node], share * score >> 10};
    // Goes in front of entries with the same score, so among equals the one opened last leads.
    // This order reaches the result, because equal candidates keep the order in which they were
    // found.
    const auto place =
        std::ranges::find_if(open_, [&](const Entry& other) { return other.score <= entry.score; });
    open_.insert(place, entry);
  }

  const EngineVector<DecisionTreeNode>& tree_;
  EngineVector<Entry> open_;
};

// Compares only the templates in the most promising leaves. With the second opinion off that is a
// single leaf.
void Search::ScanLeaves(const SignatureTemplateSet& set, const SearchMode& mode) {
  EngineVector<bool> seen(set.templates.size());
  LeafWalk walk(set.tree);
  const ByteMap glyph = GlyphSignatureUnpack(glyph_.signature);
  const auto share = [&](const DecisionTreeNode& node) { return LeftShare(node, glyph); };
  const int most = SettingGet(Setting::kSecondOpinion) != 0 ? mode.leaves : 1;
  int64_t least_score = 0;
  for (int leaves = 0; leaves < most; ++leaves) {
    const LeafWalk::Entry leaf = walk.Next(share);
    if (leaf.node == nullptr || leaf.score < least_score) return;
    // The first leaf sets the bar for the others. If it scored 50,000 and the ratio is 51, a later
    // one needs 51 * 50,000 / 512 = 4,980. As the leaves come in falling order, the first one
    // below the bar ends the search.
    if (leaves == 0) least_score = mode.ratio * leaf.score >> 9;
    for (const uint16_t index : leaf.node->templates) {
      // Leaves may share templates, and one that was compared needs no second look. An index
      // beyond the set is passed over, so a leaf may name templates that the set doesn't have.
      if (index >= set.templates.size() || seen[index]) continue;
      seen[index] = true;
      const SignatureTemplate& t = set.templates[index];
      if (!IsOffered(t) || IsShortHyphen(t) || !AspectFits(t)) continue;
      if (const int distance = DistanceTo(t); distance < t.radius + margin_) Add(t, distance);
    }
  }
}

// Compares the whole set, for want of a tree. Glyphs with the proportions of a mark are treated
// more leniently: a long mark may be half as far again as its reach, or have other proportions,
// but is then scored as if it lay just inside the reach.
void Search::SignatureFullScan(SignatureSet id) {
  const SignatureTemplateSet& set = SignatureTemplates(id);
  const bool may_be_mark = (kMarkAspects >> glyph_.AspectClass() & 1) != 0;
  // As near as a mark may be, or as any other character.
  const auto near = SignatureTemplateScan(id, enabled_).Near(glyph_, margin_, may_be_mark);
  // The scan goes through so much that the processor's caches have lost what they are.
  for (const SignatureScan::Neighbour& neighbour : near) {
    __builtin_prefetch(&set.kinds[neighbour.place]);
  }
  // A neighbour yields one candidate at most, so this is room enough.
  list_.candidates.reserve(list_.candidates.size() + near.size());
  for (const auto [place, distance] : near) {
    const SignatureTemplate t = set.kinds[place];
    const bool is_mark = may_be_mark && IsLongMark(t.Code());
    const bool fits = AspectFits(t) && !IsShortHyphen(t);
    if (!fits && !is_mark) continue;
    const int reach = t.radius + margin_;
    if (fits && distance < reach) {
      Add(t, distance);
    } else if (is_mark && t.Code() == '-') {
      // Long commas and short hyphens come close to one another.
      if (distance < 3 * reach / 2 && set.templates.size() > kHyphenNearMiss) {
        Add(set.templates[kHyphenNearMiss], reach - 1);
      }
    } else if (is_mark && distance <= 3 * reach / 2) {
      Add(t, reach - 1);
    }
  }
}

// Goes through the built-in templates, which belong to no set, and drops a few characters that the
// signature or the proportions speak against. A slash, for example, is refused when its width is
// below 23 hundredths of its height.
void Search::GlyphTemplateScan() {
  const GlyphSignature& glyph = glyph_.signature;
  const int width = box_.Across();
  const int height = box_.Down();
  const auto contradicts = [&](int code) {
    switch (code) {
      case 'n':
        return glyph.Byte(2) == 0x11 && glyph.Byte(3) == 0;
      case '/':
        return 100 * width < 23 * height;
      case 'J':
        return (glyph.Byte(4) & 0x31) == 0 || (glyph.Byte(17) & 0x13) != 0 || width < height / 2;
      default:
        return false;
    }
  };
  for (const SignatureTemplate& t : BuiltInTemplates()) {
    if (!IsOffered(t) || IsShortHyphen(t) || !AspectFits(t) || contradicts(t.Code())) continue;
    if (const int distance = DistanceTo(t); distance < t.radius + margin_) Add(t, distance);
  }
}

// Sets the margin before any scan starts, as the scans and Add all read it. The built-in templates
// are compared again after each set except the printer dots, with that set's margin, so one
// character can be added repeatedly; DropWeakCandidates sorts that out.
void Search::SearchSet(SignatureSet set) {
  const bool searches_wide = SettingGet(Setting::kSecondOpinion) != 0;
  const int last = static_cast<int>(kSearchModes.size()) - 1;
  // The index is cut to the table because a mode beyond it is allowed here: it takes the last
  // row's margin and forces the full scan.
  const SearchMode& mode = kSearchModes[static_cast<size_t>(std::min(around_.search_mode, last))];
  margin_ = searches_wide ? mode.margin : mode.margin_without_opinion;
  if (set == SignatureSet::kCoarsePages && searches_wide) margin_ += kExtraMargin;
  if (set == SignatureSet::kPrinterDots) margin_ = 0;  // other letters come near, too
  const SignatureTemplateSet& templates = SignatureTemplates(set);
  if (templates.tree.empty() || around_.search_mode > last) {
    SignatureFullScan(set);
  } else {
    ScanLeaves(templates, mode);
  }
  if (set != SignatureSet::kPrinterDots) GlyphTemplateScan();
}

// --- Ranking ---

int AspectDifference(const SignatureCandidate& candidate, int aspect) {
  return std::abs(aspect - (candidate.aspect & 15));
}

// Takes from candidates whose templates have other proportions than the nearest one.
void WeighAspects(EngineVector<SignatureCandidate>& candidates, int aspect, bool has_fixed_pitch) {
  constexpr std::array<int, 16> kFactors = {1000, 885, 840, 790, 745, 560, 500, 400,
                                            400,  400, 400, 400, 400, 400, 400, 400};
  if (candidates.size() < 2) return;
  int nearest = 16;
  for (const auto& candidate : candidates) {
    nearest = std::min(nearest, AspectDifference(candidate, aspect));
  }
  // Fixed pitch squeezes and stretches letters to one width, so up to three classes of difference
  // say nothing there.
  if (has_fixed_pitch) nearest = std::max(nearest, 3);
  for (auto& candidate : candidates) {
    const int tolerance = std::max(nearest, candidate.aspect >> 5 & 3);
    const int excess = AspectDifference(candidate, aspect) - tolerance;
    if (excess <= 0) continue;
    const int factor = kFactors[static_cast<size_t>(std::min(excess, 15))];
    candidate.confidence = static_cast<uint16_t>(candidate.confidence * factor / 1000);
  }
}

// Keeps the most confident candidate of each character, if it is worth at least half the best one.
void DropWeakCandidates(EngineVector<SignatureCandidate>& candidates, int best) {
  constexpr uint16_t kTaken = UINT16_MAX;
  std::array<uint16_t, kTemplateCode + 1> strongest{};
  for (const SignatureCandidate& candidate : candidates) {
    uint16_t& confidence = strongest[static_cast<size_t>(candidate.Code())];
    confidence = std::max(confidence, candidate.confidence);
  }
  std::erase_if(candidates, [&](const SignatureCandidate& candidate) {
    uint16_t& confidence = strongest[static_cast<size_t>(candidate.Code())];
    if (candidate.confidence != confidence || 2 * confidence < best) return true;
    // Confidences don't reach this value, so a later candidate of the same character no longer
    // matches and is dropped, even with equal confidence. The list's order thus decides which
    // duplicate stays.
    confidence = kTaken;
    return false;
  });
}

// The order of the steps matters. Proportions are weighed first, and characters impossible at this
// height removed, before the best confidence is taken; otherwise a letter that is about to go
// could push out the comma that should remain.
void SignatureCandidateRank(SignatureCandidateList& list, const SignatureGlyph& glyph,
                            const Circumstances& around, int letter_height) {
  auto& candidates = list.candidates;
  WeighAspects(candidates, glyph.AspectClass(), around.has_fixed_pitch);

  constexpr int kLeastLetterHeight = 6;
  constexpr int kSpeckHeight = 4;
  if (letter_height < std::max(kLeastLetterHeight, CurrentResolution().min_char_height)) {
    std::erase_if(candidates, [&](const SignatureCandidate& candidate) {
      const int code = candidate.Code();
      return CharClassTest(code, kLetterOrDigit) ||
             (letter_height < kSpeckHeight && code != '-' && code != '.');
    });
  }
  int best = 0;
  for (const SignatureCandidate& candidate : candidates) {
    best = std::max<int>(best, candidate.confidence);
  }
  list.score_floor = std::max(160, best / (around.is_tall || around.is_list ? 2 : 4));
  DropWeakCandidates(candidates, best);
  // Stable, so that equals stay in the order in which they were found.
  std::ranges::stable_sort(candidates, std::greater(), &SignatureCandidate::confidence);
}

int FirstConfidence(const SignatureCandidateList& list) {
  return list.candidates.empty() ? 0 : list.candidates.front().confidence;
}

// One complete attempt with the whole glyph. It returns 0 and adds nothing if no signature can be
// built.
int SignatureClassify(SignatureCandidateList& list, Letter& letter, const Circumstances& around) {
  SignatureGlyph glyph;
  if (!SignatureGlyphBuild(glyph, letter, around.is_narrow, around.text_height)) return 0;
  constexpr int kWidestAspect = 255;
  // A letter stretched to double height looks half as wide as its template, so its proportion is
  // doubled before it is compared.
  glyph.aspect = std::min(around.times_higher * glyph.aspect, kWidestAspect);
  list.slant = glyph.slant;
  Search(list, glyph, letter, around).SearchAll();
  // Before the ranking, so that a candidate the rules weaken can't set the standard for the rest.
  SignatureShapeRules(list, glyph.signature, letter.box);
  SignatureCandidateRank(list, glyph, around, letter.box.Height());
  if (!list.candidates.empty() && list.candidates.front().Code() == '1' &&
      letter.piece_count >= 2 && SignatureOneTest(glyph.signature)) {
    // The list is not sorted again: the 1 stays in front with 0, which makes the result 0 and
    // sends the caller on to the second pass.
    list.candidates.front().confidence = 0;
  }
  return FirstConfidence(list);
}

// Whether the letter may be one of a line that was printed twice as high as its type. Strokes look
// the same at any height.
bool MayBeDrawnOut(const Letter& letter, const WordChunk* word) {
  if (word == nullptr || word->line == nullptr) return false;
  const LineSpacing& spacing = SpacingOf(*word);
  const int height = letter.box.Height();
  return 2 * spacing.letter_height > 5 * spacing.letter_width &&
         2 * height > spacing.letter_height && height < 4 * letter.box.Width();
}

bool LooksLikeStroke(int code) {
  return code == '1' || code == 'i' || code == 'l' || code == 't';
}

// The same with the core of a heavy glyph, whose holes have closed.
int SignatureSearchPasses(SignatureCandidateList& list, Letter& letter,
                          const Circumstances& around) {
  const bool looks_like_stroke =
      !list.candidates.empty() && LooksLikeStroke(list.candidates.front().Code());
  SignatureGlyph glyph;
  if (!SignatureCoreBuild(glyph, letter)) return 0;
  list.slant = glyph.slant;
  std::ranges::reverse(list.candidates);  // among equals the last one leads
  Search search(list, glyph, letter, around);
  search.SetSecondPass(looks_like_stroke);
  search.SearchAll();
  SignatureCandidateRank(list, glyph, around, letter.box.Height());
  return FirstConfidence(list);
}

// --- Restricted classification ---

constexpr int kFarthest = 75;       // no candidate is at this distance
constexpr int kBestAndBehind = 40;  // how far behind the best one the others may be

// The character whose templates stand for this one: itself, its capital or small form, or the plain
// stroke. 0 when none does.
int SignatureRepresentativeCode(int code) {
  constexpr int kFirstRepresented = 6;
  if (code >= kFirstMultiLetterCode || HasSignatureTemplate(code)) return code;
  if (code < kFirstRepresented) return 0;
  const int key = CharLookalikeKey(code);
  if (CharRoleTest(code, kOfferAltCode) && key != 0 && HasSignatureTemplate(key)) return key;
  return CharRoleTest(code, kOfferCodeString) ? 'I' : 0;
}

// Those of the enabled characters whose templates are compared; without any wanted ones, all.
CharFlags CodesToCompare(std::span<const int> wanted) {
  const CharFlags& enabled = CurrentCharacterSet()->enabled;
  if (wanted.empty()) return enabled;
  CharFlags codes = {};
  for (const int code : wanted) {
    const auto own = static_cast<size_t>(SignatureRepresentativeCode(code));
    if (own > 0 && own < codes.size()) codes[own] = enabled[own];
  }
  return codes;
}

// Templates by their distance, the last one found first.
class NearestTemplates {
 public:
  NearestTemplates(const SignatureGlyph& glyph, const Letter& letter, int least_hyphen_width)
      : glyph_(glyph), letter_(letter), least_hyphen_width_(least_hyphen_width) {}

  void SignatureCandidateSearch(SignatureSet set, const CharFlags& codes);
  void Gather(SignatureCandidateList& list, int count) const;

 private:
  bool Fits(const SignatureTemplate& t) const {
    const bool is_short_hyphen = t.Code() == '-' && letter_.box.Width() < least_hyphen_width_;
    return !is_short_hyphen && t.FitsAspect(glyph_.AspectClass());
  }
  int Limit() const { return std::min(best_ + kBestAndBehind, kFarthest); }

  const SignatureGlyph& glyph_;
  const Letter& letter_;
  int least_hyphen_width_;
  int best_ = kFarthest;
  std::array<EngineVector<const SignatureTemplate*>, kFarthest> buckets_;
};

void NearestTemplates::SignatureCandidateSearch(SignatureSet set, const CharFlags& codes) {
  for (const std::span<const SignatureTemplate> row : SignatureTemplates(set).rows) {
    // A row holds templates of one character, so its first one speaks for all; rows must not be
    // empty.
    if (!codes[static_cast<size_t>(row[0].Code())]) continue;
    for (const SignatureTemplate& t : row) {
      const int distance = SignatureDistance(glyph_.signature, t.signature);
      if (distance >= Limit() || !Fits(t)) continue;
      buckets_[static_cast<size_t>(distance)].push_back(&t);
      best_ = std::min(best_, distance);
    }
  }
}

// Reads the buckets from the nearest outwards, so a repeated code word keeps its smallest
// distance. It stops after a whole bucket, and the list may therefore exceed `count`. If nothing
// was found, the loop doesn't start and the list stays empty.
void NearestTemplates::Gather(SignatureCandidateList& list, int count) const {
  auto& candidates = list.candidates;
  int largest_radius = 0;
  // The limit shrinks while templates are found, so the buckets may still hold some from before
  // the best one that are too far behind it. They are cut off here.
  const int last = std::min(best_ + kBestAndBehind, kFarthest - 1);
  for (int distance = best_; distance <= last; ++distance) {
    const auto& bucket = buckets_[static_cast<size_t>(distance)];
    for (auto found = bucket.rbegin(); found != bucket.rend(); ++found) {
      const SignatureTemplate& t = **found;
      largest_radius = std::max<int>(largest_radius, t.radius);
      if (std::ranges::find(candidates, t.code_word, &SignatureCandidate::code_word) !=
          candidates.end()) {
        continue;
      }
      candidates.push_back({t.code_word, 0, static_cast<uint16_t>(distance), t.aspect, false});
    }
    if (static_cast<int>(candidates.size()) >= count) break;
  }
  // All are measured against the largest radius met, not their own, so that confidence falls with
  // distance alone and the list needs no sorting. With radius 30, distance 40 gives 240 - 1200 /
  // 61 = 221. Nothing ends below 10.
  for (SignatureCandidate& candidate : candidates) {
    const int distance = candidate.distance;
    int confidence = kAtRadius;
    if (distance < largest_radius) {
      confidence = kFullConfidence - distance * 760 / largest_radius;
    } else if (distance > largest_radius) {
      confidence = (largest_radius - distance) * 120 / (2 * largest_radius + 1) + kAtRadius;
    }
    candidate.confidence = static_cast<uint16_t>(std::max(confidence, 10));
  }
}

}  // namespace

int SignatureClassifyLetter(SignatureCandidateList& list, Letter& letter, const WordChunk* word,
                            int mode) {
  list = {};
  if (CurrentCharacterSet() == nullptr) return 0;
  const Circumstances around = LookAround(letter, word, mode);
  int confidence = SignatureClassify(list, letter, around);
  if (confidence < kSureConfidence && MayBeDrawnOut(letter, word)) {
    SignatureCandidateList drawn_out;
    const int other = SignatureClassify(drawn_out, letter, LookAround(letter, word, mode, 2));
    // On a tie the reading at normal height stays.
    if (other > confidence) {
      list = std::move(drawn_out);
      confidence = other;
    }
  }
  if (confidence >= kSureConfidence) return confidence;
  // The second pass answers 0 for a letter without a core; the first result then still stands.
  return std::max(confidence, SignatureSearchPasses(list, letter, around));
}

int SignatureClassifyFor(SignatureCandidateList& list, Letter& letter, const WordChunk* word,
                         int count, std::span<const int> wanted) {
  list = {};
  if (CurrentCharacterSet() == nullptr) return 0;
  const TextLineRec* line = word != nullptr ? word->line : nullptr;
  int least_hyphen_width = 5;
  int text_height = 0;
  bool is_narrow = false;
  bool is_small_line = false;
  if (line != nullptr) {
    const LineSpacing& spacing = SpacingOf(*word);
    text_height = spacing.letter_height;
    least_hyphen_width = text_height / 4;
    is_narrow = text_height >= 2 * CurrentResolution().eleven_points &&
                2 * text_height > 5 * spacing.letter_width;
    is_small_line = text_height < kSignatureSide && letter.box.Height() < 2 * text_height;
  }
  SignatureGlyph glyph;
  if (!SignatureGlyphBuild(glyph, letter, is_narrow, text_height)) return 0;
  list.slant = glyph.slant;

  const CharFlags codes = CodesToCompare(wanted);
  NearestTemplates nearest(glyph, letter, least_hyphen_width);
  // The main set is searched even for small glyphs, unlike in SearchAll. Neither the rules nor the
  // ranking run afterwards, so `score_floor` stays 0.
  nearest.SignatureCandidateSearch(SignatureSet::kMain, codes);
  if (glyph.is_small) nearest.SignatureCandidateSearch(SignatureSet::kSmallGlyphs, codes);
  if (PageIsCoarse() || is_small_line) {
    nearest.SignatureCandidateSearch(SignatureSet::kCoarsePages, codes);
  }
  nearest.Gather(list, count);
  return FirstConfidence(list);
}

}  // namespace dorvane
