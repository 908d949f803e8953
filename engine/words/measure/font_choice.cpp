/*
 * Gives a word the number of a known font, the first free number for a new one, or 0 while the
 * answer must wait. FontChoose walks through the table in rising order, CompareFont turns a font
 * into points or a refusal, FontRanking keeps the leaders and Decide weighs them against the font
 * that the surroundings suggest. The points come from heights, slant, pitch, serifs and stroke
 * weight. With is_last set, the same path ends in a font number instead of 0.
 */
#include "engine/words/measure/font_choice.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

constexpr int kOutsideFont = 1;  // of all words outside the band of rows that is read
constexpr int kFewLetters = 3;

// Sums of five scores: so much must speak for a font.
constexpr int kGoodFont = 810;
// Four full scores make 800, so that a font needs something from all five for 810. The likely font
// passes with 741.
constexpr int kLikelyFont = 741;
constexpr int kFairFont = 740;

// In percent of the smaller mean.
int64_t Difference(const RunningAverage& a, const RunningAverage& b) {
  // A missing mean counts as no difference, which also avoids a division by zero. Means of 40 and
  // 50 differ by 10 * 100 / 40 = 25 percent.
  if (a.mean == 0 || b.mean == 0) return 0;
  return std::abs(int64_t{a.mean} - b.mean) * 100 / std::min(a.mean, b.mean);
}

// Without letters of the same kind, capitals are compared with small letters.
int MatchUnlikeHeights(const FontRecord& a, const FontRecord& b) {
  constexpr int kTallShare = 145, kMostDifference = 30;
  const auto samples = [](const FontRecord& font) {
    return int64_t{font.big_height.count} + font.third_height.count;
  };
  // Small heights are drawn in, for both sides, only when one side has neither of the other two
  // kinds.
  const bool takes_small = samples(a) == 0 || samples(b) == 0;
  const auto weigh = [&](const FontRecord& font, int64_t& divisor) {
    divisor = samples(font) + (takes_small ? font.small_height.count : 0);
    const auto sum = [](const RunningAverage& height) {
      return int64_t{height.count} * height.mean;
    };
    const int64_t total = sum(font.big_height) * kTallShare + sum(font.third_height) * 100 +
                          (takes_small ? sum(font.small_height) * kTallShare : 0);
    return divisor == 0 ? 0 : total / divisor;
  };
  int64_t a_divisor = 0, b_divisor = 0;
  const int64_t difference = std::abs(weigh(a, a_divisor) - weigh(b, b_divisor));
  const int64_t divisor = std::min(a_divisor, b_divisor);
  // The outcome is 0 or the full negative, and CompareFont refuses the font on either.
  return divisor > 0 && difference * 100 / divisor > kMostDifference ? -kFontMatch : 0;
}

// 1 when the first of two votes leads, -1 when the second does.
int Lead(const FontVotes& votes) {
  return votes.FirstLeads() ? 1 : votes.SecondLeads() ? -1 : 0;
}

// The word's own votes, or those of its line where they are clearer.
int SerifLeadInLine(const FontQuestion& question) {
  const FontVotes& votes = question.measured.serif;
  const int own = static_cast<int>(votes.first - votes.second);
  const TextLineRec* line = question.word.line;
  if (line == nullptr) return own;
  const int in_line = line->serif_votes - line->sans_serif_votes;
  if (in_line == 0 || (own > 0 && in_line > 0) || (own < 0 && in_line < 0)) return own;
  // With 3 of its own against -8 in the line, the word takes -8; against -2 it keeps its 3.
  // Without votes of its own it follows the line.
  return std::abs(in_line) > std::abs(own) ? in_line : own;
}

// The first font of a document is opened by a word of which everything is known.
int OpenFirstFont(const FontQuestion& question) {
  // Heights with stroke widths give 400, slant and pitch 200 each. If one of them is missing, 600
  // is the most, so all must be known.
  constexpr int kEnoughKnown = 610;
  const FontRecord& word = question.measured;
  if (question.is_last) return kFirstFont;
  if (question.usable_letters < kFewLetters) return 0;
  int known = 0;
  if (word.big_height.mean > 0 || word.small_height.mean > 0 || word.third_height.mean > 0) {
    known += word.stroke_weight.mean > 0 ? 2 * kFontMatch : kFontMatch;
  }
  if (word.slant.first > 0 || word.slant.second > 0) known += kFontMatch;
  if (word.pitch.first > 0 || word.pitch.second > 0) known += kFontMatch;
  const bool has_serif_votes = word.serif.first > 0 || word.serif.second > 0;
  return has_serif_votes && known >= kEnoughKnown ? kFirstFont : 0;
}

struct FontPoints {
  int sure = 0;
  int neutral = 0;  // for what nothing is known of
  bool is_refused = false;
};

FontPoints CompareFont(const FontQuestion& question, int number, const FontRecord& font,
                       int serif_lead) {
  const FontRecord& word = question.measured;
  FontPoints points;
  const auto give_neutral = [&points](bool is_expected) {
    (is_expected ? points.sure : points.neutral) += kFontMatch;
  };
  const int heights = FontMatchScore(word, font, !question.has_sure_heights);
  points.is_refused = heights <= 0;
  points.sure = heights;

  // The product is -1 when both are decided and contradict each other, and 0 when either is
  // undecided.
  const int slant = Lead(word.slant) * Lead(font.slant);
  if (slant < 0) points.is_refused = true;
  // An unknown slant is credited as sure only to the neighbours' font; other fonts get it as
  // neutral points.
  give_neutral(slant > 0 || number == question.neighbour_font);

  if (Lead(word.pitch) * Lead(font.pitch) < 0) points.is_refused = true;
  // Given for an unknown pitch too. With at least 1 from the heights, a font that isn't refused
  // has 201 points or more.
  points.sure += kFontMatch;

  const int font_lead = Lead(font.serif);
  // The lead must reach half of the third number of the votes: of 6, a lead of 3 is enough and one
  // of 2 leaves the serifs undecided.
  const bool can_compare = serif_lead != 0 && font_lead != 0 &&
                           std::abs(serif_lead) >= static_cast<int>(word.serif.third / 2);
  if (!can_compare) {
    give_neutral(number == question.likely_font);
  } else if ((serif_lead > 0) == (font_lead > 0)) {
    points.sure += kFontMatch;
  } else {
    points.is_refused = true;
  }

  const int weight = FontWeightScore(word.stroke_weight, font.stroke_weight, question.characters,
                                     question.is_last);
  if (weight == 0) give_neutral(number == question.neighbour_font);
  if (weight < 0) points.is_refused = true;
  if (weight > 0) points.sure += weight;
  return points;
}

// How the fonts of the table compare. Of equal ones the last is the best.
struct FontRanking {
  void Add(int font, const FontPoints& points) {
    if (points.is_refused) return;
    if (font == likely_font) likely_points = points.sure;
    if (points.sure >= best_points) {
      // The old best must move to second place before it is overwritten.
      second = best;
      second_points = best_points;
      best = font;
      best_points = points.sure;
    } else if (points.sure > second_points) {
      second = font;
      second_points = points.sure;
    }
    if (points.sure + points.neutral > most_in_all) {
      best_in_all = font;
      most_in_all = points.sure + points.neutral;
    }
  }

  int likely_font = 0;
  int likely_points = 0;
  int best = 0;
  int best_points = 0;
  int second = 0;
  int second_points = 0;
  int best_in_all = 0;  // with the neutral points
  int most_in_all = 0;
};

int Decide(const FontQuestion& question, FontRanking ranking, int new_font) {
  const int lead = ranking.best_points - ranking.second_points;
  const int likely = question.likely_font;
  if (ranking.best != likely) {
    // The likely font wins with 810 points even when another has more.
    if (likely != 0 && ranking.likely_points >= kGoodFont) return likely;
    if (!question.is_last) {
      // Two good fonts, neither of them the likely one, leave the word waiting.
      if (ranking.second_points >= kGoodFont) return 0;
    } else if (ranking.second == likely && ranking.second_points >= kFairFont) {
      ranking.best = likely;
      ranking.best_points = ranking.second_points;
    }
  }
  // A rival has at least 201 points. A best font below 810 can therefore lead by more than 740
  // only when no other was let in.
  if (ranking.best_points >= kGoodFont ||
      (ranking.best_points >= kLikelyFont && ranking.best == likely) ||
      (likely == 0 && lead > kFairFont)) {
    return ranking.best;
  }
  const bool has_room = new_font < kFontTableFull;
  if (!question.is_last) {
    // As long as the neutral points could lift a known font to 810, no new one is opened.
    if (ranking.most_in_all >= kGoodFont ||
        (question.usable_letters < kFewLetters && !question.takes_all_letters)) {
      return 0;
    }
    return has_room ? new_font : ranking.best;
  }
  if (ranking.best != 0 && ranking.best_points >= kFairFont) return ranking.best;
  if (ranking.best_in_all != 0 && ranking.most_in_all >= kFairFont) return ranking.best_in_all;
  if (has_room) return new_font;
  // With a full table and every font refused, its last number has to serve.
  return ranking.best != 0 ? ranking.best : kFontTableFull - 1;
}

}  // namespace

int FontMatchScore(const FontRecord& a, const FontRecord& b, bool is_tolerant) {
  int64_t sum = 0, samples = 0;
  for (const auto height :
       {&FontRecord::big_height, &FontRecord::small_height, &FontRecord::third_height}) {
    // A kind of height weighs as much as the smaller of its two counts, so one that either side
    // lacks drops out.
    const int common = std::min((a.*height).count, (b.*height).count);
    samples += common;
    sum += common * Difference(a.*height, b.*height);
  }
  if (samples < 1) return MatchUnlikeHeights(a, b);
  const int64_t difference = sum / samples;
  const int limit = is_tolerant ? 30 : 15;
  if (difference < limit) return kFontMatch;
  // With the limit 15, a difference of 18 gives -20 and one of 45 gives -200. Exactly 15 would
  // give 0, which CompareFont refuses, and is raised to 1.
  const int64_t score = (limit - difference) * 100 / limit;
  return score == 0 ? 1 : static_cast<int>(std::max<int64_t>(score, -kFontMatch));
}

int FontWeightScore(const RunningAverage& word, const RunningAverage& font, int characters,
                    bool is_last) {
  struct Tolerance {
    int percent;
    int least;  // thinner strokes, or fewer samples, say little
  };
  constexpr int kSlightlyHeavier = -50;
  const auto [percent, least] = PageIsCoarse() ? Tolerance{56, 2500} : Tolerance{36, 1500};
  if (!is_last && (word.count < characters / 2 || word.count < 2)) return 0;
  if ((word.mean < least && font.mean < least) || word.mean == 0 || font.mean == 0 ||
      word.mean == font.mean) {
    return 0;
  }
  const int difference = static_cast<int>(std::min<int64_t>(Difference(word, font), 100));
  // With 36 percent allowed, a difference of 18 gives 50 and one of 54 gives -50. One of 36 would
  // give 0, which means undecided, and becomes 1.
  int score = (percent - difference) * 100 / percent;
  if (score == 0) score = 1;
  if (is_last && score < 0) {
    const bool has_samples = word.count >= least && font.count >= least;
    if (!has_samples && score >= kSlightlyHeavier) return 0;
  }
  // Before the last call, closeness counts only when the difference rounds down to 0 percent: 1 of
  // 36 gives 97 and is undecided.
  if (!is_last && score >= 1 && score < 100) return 0;
  return std::clamp(score, -kFontMatch, kFontMatch);
}

int FontChoose(const FontQuestion& question) {
  if ((question.word.marks & kOutsideRowBand) != 0) return kOutsideFont;
  if (!question.is_last && question.measured.HeightSamples() == 0) return 0;
  const int new_font = FontFirstFree();
  if (new_font == kFirstFont) return OpenFirstFont(question);

  const int serif_lead = SerifLeadInLine(question);
  FontRanking ranking{.likely_font = question.likely_font};
  for (int number = kFirstFont; number < new_font; ++number) {
    const FontRecord& font = *FontRecordGet(number);
    // An entry that names a lower number as related isn't ranked; as the likely font it keeps 0
    // points.
    if (font.related >= 1 && font.related < number) continue;
    ranking.Add(number, CompareFont(question, number, font, serif_lead));
  }
  return Decide(question, ranking, new_font);
}

}  // namespace dorvane
