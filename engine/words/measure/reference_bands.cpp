/*
 * Finds the rows where a word's capitals, small letters, baseline and descenders lie, each as a
 * band with a middle, limits and a size. WordReferenceBands first estimates the lines roughly,
 * marks the readings that stand raised or lowered, gathers the tops and bottoms of the other
 * letters, and settles which line each level belongs to. ReferenceBandsComplete then places the
 * lines that weren't seen, and ReferenceBandLimits needs its values to set the limits. When a word
 * can't tell by itself, its bands may come from a neighbour or from the estimate for its place;
 * those paths end in the same two steps.
 */
#include "engine/words/measure/reference_bands.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/classify/character_codes.h"
#include "engine/lines/line_measures.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/words/measure/raised_print.h"

namespace dorvane {
namespace {

constexpr uint32_t kKinds = kTopKinds | kBottomKinds;

int KindsOf(int code) {
  return static_cast<int>(CharExtentGet(code, kKinds));
}
// A reading of several characters gets the extent of them all together, from TextExtentKinds.
int KindsOf(const Guess& guess) {
  return guess.IsSingleChar() ? KindsOf(guess.FirstCode()) : TextExtentKinds(guess.Text());
}

bool AnyHasShape(std::string_view text, uint32_t mask) {
  return std::ranges::any_of(
      text, [mask](char c) { return CharShapeTest(static_cast<uint8_t>(c), mask); });
}

// --- Raised and lowered readings ---

struct MarkState {
  WordLines lines;
  // A fifth of the distance from mean line to baseline. It is the slack for a raised letter's top
  // below the word's top, and for a lowered one's foot above the baseline.
  int32_t tolerance = 0;
  bool is_number = false;
  // Belongs to the last letter that had readings; one without any leaves it as it was.
  bool previous_is_marked = false;
};

// Only some characters are ever printed raised or lowered, and they would otherwise stand on a
// line.
bool MayBeRaised(const MarkState& state, int kinds, const Letter& letter, const Guess& guess) {
  const int code = guess.FirstCode();
  // Where one letter told the baseline, its neighbours may still end a little higher.
  const int32_t uneven = (state.lines.baseline - state.lines.mean_line) / 8;
  if (!CharClassTest(code, kRaisedOrLowered)) return false;
  if (CharClassTest(code, kPunctuation) && !state.previous_is_marked) return false;
  // A digit passes here whatever its height. A letter must end above the baseline by more than the
  // scatter of the baselines and an eighth of the x-height: with lines at 60 and 100 and a scatter
  // of 3, the limit is 5, so one ending at 95 is refused and one at 94 goes on.
  if (!CharClassTest(code, kDigit) &&
      (!CharClassTest(code, kLetterClass) ||
       state.lines.baseline - letter.box.bottom <= std::max(state.lines.bottom_spread, uneven))) {
    return false;
  }
  // At least one side has to belong to a line, or there would be no row to measure the shift from.
  const bool has_top = (kinds & kReachesTopLine) != 0 && (kinds & kTopNotAboveXLine) == 0;
  const bool has_bottom = (kinds & kReachesBottomLine) != 0 && (kinds & kBottomAboveBaseline) == 0;
  return has_top || has_bottom;
}

// Adds up how far the letter's foot and top lie above their lines and compares the sum with about
// nine sixteenths of its height, averaged with the x-height. With lines at 60 and 100, a figure
// from 40 to 64 has a mean height of 32 and a limit of 18; 36 + 20 is far above it, so it is
// raised if it also begins near the word's top.
void RaisedLoweredMark(const MarkState& state, const WordChunk& word, int kinds, Letter& letter,
                       Guess& guess) {
  // Cleared before the early return, so that marks from an earlier pass don't outlive lines that
  // are no longer known.
  guess.marks &= static_cast<uint16_t>(~(kRaisedReading | kLoweredReading));
  const WordLines& lines = state.lines;
  if (!lines.is_known || !MayBeRaised(state, kinds, letter, guess)) return;
  const int height = ((lines.baseline - lines.mean_line) + letter.box.Down()) / 2;
  const int limit = height / 16 + height / 2;
  // An old-style 9 is no lowered one: it reaches below the line by its form.
  const bool stands_on_baseline =
      (kinds & kReachesBottomLine) != 0 &&
      !(CharClassTest(guess.FirstCode(), kDigit) && (kinds & kBottomKinds) == kBottomAtDescender);
  // A side that reaches no line adds nothing, and the other must exceed the limit alone.
  const int below = stands_on_baseline ? lines.baseline - letter.box.bottom : 0;
  const int above = (kinds & kReachesTopLine) != 0 ? lines.mean_line - letter.box.top : 0;
  // The figures of "152.9p" are taller than its p, but stand on the same line.
  const bool stands_on_line =
      state.is_number && CharClassTest(guess.FirstCode(), kDigit) && 4 * below < height;
  if (above + below > limit && !stands_on_line && letter.box.top - word.box.top < state.tolerance) {
    guess.marks |= kRaisedReading;
  } else if (-(above + below) > limit &&
             (word.box.bottom < letter.box.bottom || below < state.tolerance)) {
    guess.marks |= kLoweredReading;
  } else {
    return;
  }
  // One flag serves both marks, lowered ones too. CountLetter reads it to keep the letter out of
  // the bands. It isn't cleared here, since an earlier reading of the same letter may have set it.
  letter.flags |= kHasRaisedReading;
}

// --- Bands from letters ---

void Add(RefBand& band, int32_t row, int32_t size = 0) {
  // The band keeps its outermost rows and largest size, not the rows themselves, so one stray
  // letter widens it for good.
  band.min = std::min(band.min, row);
  band.max = std::max(band.max, row);
  band.size = std::max(band.size, size);
  ++band.count;
}

// A letter whose readings allow both lines is added to the top band but to neither the capital nor
// the x band. ResolveTopBands has to place it afterwards.
void AddTop(ReferenceBands& bands, int kinds, int32_t top, int32_t size, bool is_alphanumeric) {
  if ((kinds & kReachesTopLine) == 0) return;
  Add(bands.top, top, size);
  if ((kinds & kTopKinds) == kTopAtCapitalLine) Add(bands.cap, top, size);
  if ((kinds & kTopKinds) == kTopAtXLine) Add(bands.x, top, size);
  if (is_alphanumeric) Add(bands.letter_top, top, size);
}

// Unlike the top band, the bottom band keeps the smallest size. ResolveTopBands subtracts one from
// the other to see how much the letters differ in height.
void AddBottom(ReferenceBands& bands, int kinds, int32_t bottom, int32_t size) {
  const int32_t smallest = std::min(bands.bottom.size, size);
  Add(bands.bottom, bottom);
  bands.bottom.size = smallest;
  if ((kinds & kReachesBottomLine) == kBottomAtBaseline) Add(bands.base, bottom);
  if ((kinds & kReachesBottomLine) == kBottomAtDescender) Add(bands.descender, bottom, size);
}

// What the counted letters have in common.
struct LetterSurvey {
  // Starts with all bits set and loses those that a counted letter lacks, so what remains is true
  // of each of them.
  int common_kinds = static_cast<int>(kKinds);
  bool is_complete = true;  // every letter was counted
};

// The p of "132.8p" has the shape of a P, but hangs below its figures.
bool IsHangingP(const Letter& letter, const Letter* previous) {
  // The foot must hang by more than a sixth of the height: a P 30 high beside a figure ending at
  // 100 passes at 106 (36 > 30) but not at 105. The previous letter's box is read only once
  // FirstReadingIs has accepted it.
  return letter.Text() == "P" && FirstReadingIs(previous, kDigit) &&
         6 * (letter.box.bottom - previous->box.bottom) > letter.box.Height();
}

// All kinds that the letter's readings have, and a clear figure's likely ones.
int KindsOfReadings(const WordChunk& word, const MarkState& state, Letter& letter,
                    const Letter* previous) {
  constexpr int kClear = 700;
  // It takes the extents of a p before any reading is marked, so its foot doesn't pull the
  // baseline down.
  if (state.is_number && IsHangingP(letter, previous)) return KindsOf('p');
  Guess& first = *letter.guesses;
  int kinds = KindsOf(first);
  RaisedLoweredMark(state, word, kinds, letter, first);
  // In a word that fits a pattern the figure is settled. Its other readings neither add kinds nor
  // get marks.
  if ((word.flags & kFitsPattern) != 0 && CharClassTest(first.FirstCode(), kDigit)) return kinds;
  const bool follows_number = FirstReadingIs(previous, kAfterDigit | kNumbering);
  // A clear 8 may also be a B, but hardly an s.
  const bool is_clear = first.confidence >= kClear && FirstReadingIs(&letter, kDigit);
  // Kinds are joined, so that one reading for each line leaves the question open. For a clear
  // figure, weak rivals don't count: beside a first reading of 800, one of 400 adds its kinds and
  // one of 399 doesn't. Both are still marked as raised or lowered where they seem so.
  for (Guess* guess = first.next; guess != nullptr; guess = guess->next) {
    if (guess->FirstCode() == kDegreeSign && !follows_number) continue;
    const int own = KindsOf(*guess);
    RaisedLoweredMark(state, word, own, letter, *guess);
    if (!is_clear || 2 * guess->confidence >= first.confidence) kinds |= own;
  }
  return kinds;
}

void CountLetter(const WordChunk& word, Letter& letter, int kinds, int32_t least_height,
                 ReferenceBands& bands, LetterSurvey& survey) {
  const Rect& box = letter.box;
  // Dashes, dots and the like stand off the lines. Those nearly as high as a letter are let
  // through, as they may be letters after all.
  const bool is_mark =
      (kinds & (kTopNotAboveXLine | kBottomAboveBaseline)) != 0 && box.Down() < least_height;
  // A letter left out makes the survey incomplete. Then the remaining ones can't prove that a line
  // is absent from the word.
  if (is_mark || letter.HasFlags(kHasRaisedReading) || (kinds & kReachesTopLine) == 0 ||
      (kinds & kReachesBottomLine) == 0 || IsInRaisedPrint(word, box)) {
    survey.is_complete = false;
    return;
  }
  const Guess& first = *letter.guesses;
  // Without its accent or dot, or the letter would seem to reach a higher line than its body does.
  const int32_t top = LetterCorrectedTop(letter, first.Text());
  const int32_t size = box.bottom - top;
  survey.common_kinds &= kinds;
  // The letter still counts, but its top may be reckoned rather than seen, which is too weak to
  // exclude the other line.
  survey.is_complete &= !letter.HasFlags(kStackedPieces);
  AddTop(bands, kinds, top, size, CharClassTest(first.FirstCode(), kLetterOrDigit));
  AddBottom(bands, kinds, box.bottom, size);
}

// --- Which lines the tops and bottoms stand on ---

// Whether a word begins with a capital may still be open when its other letters are known.
bool MayStartEitherWay(const WordChunk& word, const Letter& letter) {
  return &letter == word.letters && CharRoleTest(letter.FirstCode(), kOfferAltCode);
}

// As an o that could as well be a 0.
bool HasReadingOfOtherKind(const Letter& letter, int kind_mask, int kind) {
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if ((KindsOf(*guess) & kind_mask) != kind) return true;
  }
  return false;
}

// The first letter of a neighbour that stands at the same height and is of one kind.
int KindOfNeighbour(const WordChunk* word, const RefBand& band, int kind_mask, int one_kind,
                    int other_kind) {
  if (word == nullptr || word->flags < kMatchedLexicon) return 0;
  const bool is_top = kind_mask == kTopKinds;
  for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    if (guess == nullptr || !guess->IsSingleChar()) continue;
    // For tops, a first letter that may be of either case would answer with the very doubt in
    // question. For bottoms, punctuation is passed over.
    if (is_top ? MayStartEitherWay(*word, *letter)
               : CharClassTest(guess->FirstCode(), kPunctuation)) {
      continue;
    }
    const int32_t row = is_top ? letter->box.top : letter->box.bottom;
    const int kind = KindsOf(guess->FirstCode()) & kind_mask;
    if (is_top && HasReadingOfOtherKind(*letter, kind_mask, kind)) continue;
    // The first letter that qualifies decides; later ones aren't weighed against it. The row must
    // lie inside the band, as a neighbour at another height says nothing of this one.
    if (band.min <= row && row <= band.max && (kind == one_kind || kind == other_kind)) return kind;
  }
  return 0;
}
// The word before has precedence, and the one after is asked only when it gives no answer. 0 means
// that neither could tell.
int KindOfNeighbours(const WordChunk& word, const RefBand& band, int kind_mask, int one_kind,
                     int other_kind) {
  const int kind = KindOfNeighbour(word.previous, band, kind_mask, one_kind, other_kind);
  if (kind != 0) return kind;
  return KindOfNeighbour(word.next, band, kind_mask, one_kind, other_kind);
}

// The two lines of one side: where the letters of this word all stand at one level, it is one or
// the other.
struct LinePair {
  // Both refer into the caller's bands, so that SpreadBands and FillBands change these directly.
  RefBand& upper;
  RefBand& lower;
};

// They lie too close to each other: the rows that were seen are split between them.
bool SpreadBands(const LinePair& lines, const RefBand& all, int32_t least_distance) {
  // False means that nothing was changed: one line has no letter, or they are far enough apart.
  // With a least distance of 4, an upper band ending at 12 and a lower one starting at 14 are too
  // close; if the rows seen run from 10 to 18, the lines become 10 and 18.
  if (lines.upper.count == 0 || lines.lower.count == 0 ||
      lines.lower.min - lines.upper.max >= least_distance) {
    return false;
  }
  lines.upper.min = lines.upper.max = all.min;
  lines.lower.min = lines.lower.max = all.max;
  ++lines.upper.count;
  ++lines.lower.count;
  return true;
}
// Used when the rows do show two lines: one without letters of its own gets the outermost row on
// its side, and one that has some is left alone.
void FillBands(const LinePair& lines, const RefBand& all) {
  if (lines.upper.count == 0) {
    lines.upper.min = lines.upper.max = all.min;
    lines.upper.count = 1;
  }
  if (lines.lower.count == 0) {
    lines.lower.min = lines.lower.max = all.max;
    lines.lower.count = 1;
  }
}

// A word of capitals, or of letters without ascenders: false when nobody can say which.
bool ResolveLevelTops(const WordChunk& word, const LetterSurvey& survey, int32_t spread,
                      int32_t tolerance, ReferenceBands& bands) {
  const int common = survey.common_kinds & kTopKinds;
  // The other line is ruled out only if no letter was left out and the tops agree more closely
  // than the tolerance asks.
  const bool excludes_other = survey.is_complete && spread < tolerance - 1;
  int kind = kTopAtCapitalLine;
  // What all letters share comes first, then the majority. An even count without a shared kind
  // leaves it open as 0.
  if (common != kTopAtCapitalLine && bands.cap.count <= bands.x.count) {
    kind = common == kTopAtXLine || bands.x.count > bands.cap.count ? kTopAtXLine : 0;
  }
  // The chosen line takes all the tops, also those of letters whose readings allowed both.
  if (kind != 0) {
    (kind == kTopAtXLine ? bands.x : bands.cap) = bands.top;
    if (excludes_other) (kind == kTopAtXLine ? bands.cap : bands.x).is_excluded = true;
    return true;
  }
  if (bands.top.max - bands.top.min < tolerance) {
    kind = KindOfNeighbours(word, bands.top, kTopKinds, kTopAtCapitalLine, kTopAtXLine);
  }
  // With no answer both lines get the same rows and false is returned, so the caller knows that
  // the choice is still open.
  if (kind != kTopAtXLine) bands.cap = bands.top;
  if (kind != kTopAtCapitalLine) bands.x = bands.top;
  if (kind == kTopAtXLine) bands.cap.is_excluded = true;
  if (kind == kTopAtCapitalLine) bands.x.is_excluded = true;
  return kind != 0;
}

bool ResolveTopBands(const WordChunk& word, const LetterSurvey& survey, int32_t tolerance,
                     ReferenceBands& bands) {
  const int32_t distance = bands.top.max - bands.top.min;
  // Letters can be equally tall and yet begin at different rows, like b and p. With a tolerance of
  // 4, tops at 10 and 18 and sizes of 30 and 29, the size spread of 1 is replaced by 8, and the
  // word is taken to have two lines rather than one.
  int32_t size_spread = bands.top.size - bands.bottom.size;
  if (size_spread < tolerance && distance > tolerance) size_spread = 2 * tolerance;
  const int32_t spread = std::min(distance, size_spread);
  if (spread <= tolerance) return ResolveLevelTops(word, survey, spread, tolerance, bands);

  const LinePair lines{bands.cap, bands.x};
  const RefBand& letters = bands.letter_top;
  // Letters and digits tell better than marks. Their tops must differ by an eighth to a half of
  // the largest size: at size 32, tops from 10 to 18 put the x line at 18 with a size of at least
  // 24, and the capitals at 10 to 11. Outside that range the bands stay as the letters filled
  // them, perhaps empty.
  if (letters.count > 0) {
    const int32_t letter_distance = letters.max - letters.min;
    if (letters.size / 8 <= letter_distance && letter_distance <= letters.size / 2) {
      const int32_t lowest_capital = letters.min + (letter_distance >= 4 ? 1 : 0);
      bands.x.min = std::min(bands.x.min, letters.max);
      bands.x.max = std::max(bands.x.max, letters.max);
      bands.x.count = std::max(bands.x.count, 1);
      bands.x.size = std::max(bands.x.size, letters.size - letter_distance);
      bands.cap.min = std::min(bands.cap.min, letters.min);
      bands.cap.max = std::max(bands.cap.max, lowest_capital);
      bands.cap.count = std::max(bands.cap.count, 1);
    }
  } else if (!SpreadBands(lines, bands.top, tolerance - 1)) {
    FillBands(lines, bands.top);
  }
  return bands.x.count > 0 || bands.cap.count > 0;
}

bool ResolveBottomBands(const WordChunk& word, const LetterSurvey& survey, int32_t tolerance,
                        ReferenceBands& bands) {
  const int32_t distance = bands.bottom.max - bands.bottom.min;
  // Feet further apart than the tolerance can't share a line, so both the baseline and the
  // descender line are in the word.
  if (distance > tolerance) {
    const LinePair lines{bands.base, bands.descender};
    if (!SpreadBands(lines, bands.bottom, tolerance - 1)) FillBands(lines, bands.bottom);
    return true;
  }
  const int common = survey.common_kinds & kBottomKinds;
  const bool excludes_other = survey.is_complete && distance < tolerance - 1;
  // Checked like the tops: the kind that all share or the majority, and after that the neighbours.
  if (common == kBottomAtBaseline || bands.base.count > bands.descender.count) {
    bands.base = bands.bottom;
    if (excludes_other) bands.descender.is_excluded = true;
    return true;
  }
  if (common == kBottomAtDescender || bands.descender.count > bands.base.count) {
    bands.descender = bands.bottom;
    if (excludes_other) bands.base.is_excluded = true;
    return true;
  }
  int kind = 0;
  if (distance < tolerance) {
    kind =
        KindOfNeighbours(word, bands.bottom, kBottomKinds, kBottomAtBaseline, kBottomAtDescender);
  }
  // An open answer gives both lines the same rows. One from a neighbour fills a single line but,
  // unlike with the tops, doesn't exclude the other.
  if (kind != kBottomAtDescender) bands.base = bands.bottom;
  if (kind != kBottomAtBaseline) bands.descender = bands.bottom;
  return kind != 0;
}

// --- The lines that no letter stands on ---

void PlaceAround(RefBand& band, int32_t value, int32_t distance) {
  // Count and size stay as they were; a caller that invents a line has to set the count itself.
  band.value = value;
  band.min = value - distance;
  band.max = value + distance;
}

// Usual proportions of type tell them from the others.
void ReferenceBandsComplete(ReferenceBands& bands) {
  for (RefBand* band : {&bands.top, &bands.cap, &bands.x, &bands.base, &bands.descender,
                        &bands.bottom, &bands.letter_top}) {
    if (band->count > 0) band->value = (band->min + band->max) >> 1;
  }
  const auto guess = [](RefBand& band, int32_t value, int32_t distance) {
    PlaceAround(band, value, distance);
    // From here on the guessed line looks like a seen one. Its size stays unset, and
    // ReferenceBandLimits relies on that for the x line.
    band.count = 1;
  };
  // Measured between the lines that were seen, preferring the x line and the baseline. With these
  // at 60 and 100 the height is 40, so the capitals are put at 50 and the descenders at 110, each
  // give or take 3.
  const int32_t height = (bands.base.count > 0 ? bands.base : bands.descender).value -
                         (bands.x.count > 0 ? bands.x : bands.cap).value;
  const int32_t quarter = height >> 2;
  const int32_t doubt = std::max((height + 8) >> 4, 1);
  if (bands.cap.count == 0 && bands.x.count > 0) {
    guess(bands.cap, bands.x.value - quarter, doubt);
  } else if (bands.x.count == 0 && bands.cap.count > 0) {
    guess(bands.x, bands.cap.value + std::max(quarter, 4), doubt);
  }
  if (bands.base.count == 0 && bands.descender.count > 0) {
    guess(bands.base, bands.descender.value - quarter, doubt);
  } else if (bands.descender.count == 0 && bands.base.count > 0) {
    guess(bands.descender, bands.base.value + quarter, doubt);
  }

  if (SettingGet(Setting::kResolutionMode) == static_cast<int32_t>(ResolutionMode::kCoarse)) return;
  const auto widen = [](RefBand& band, int32_t distance) {
    // The middle lies on an edge when a band is just one or two rows high: 10 and 11 give 10. Such
    // a band is too narrow to judge by, while broader ones keep the spread that was seen.
    if (band.min == band.value || band.max == band.value) PlaceAround(band, band.value, distance);
  };
  const int32_t between_tops = std::max((bands.x.value - bands.cap.value + 2) >> 2, 1);
  widen(bands.cap, between_tops);
  widen(bands.x, between_tops);
  const int32_t between_bottoms = std::max((bands.descender.value - bands.base.value + 2) >> 2, 1);
  widen(bands.base, between_bottoms);
  // Replaced even if it was broad, unlike the other three.
  PlaceAround(bands.descender, bands.descender.value, between_bottoms);
}

void ReferenceBandLimits(ReferenceBands& bands) {
  RefBand &cap = bands.cap, &x = bands.x, &base = bands.base, &descender = bands.descender;
  const int32_t size = bands.top.size;
  const int32_t eighth = (size + 4) >> 3;
  const int32_t tolerance = std::max(eighth, 2);
  // Half the scatter of the baselines and one row more: feet from 98 to 102 give 3. A line of
  // uneven print so gets wider limits everywhere.
  const int32_t waviness = base.count > 1 ? ((base.max - base.min) >> 1) + 1 : 1;
  for (RefBand* band : {&cap, &x, &base, &descender}) band->tolerance = tolerance;

  cap.lower_limit = 0;
  // The border lies midway to the x line, and the two ranges overlap a little, so that a top in
  // between may be either. With capitals at 50 and x at 60, each give or take 3, and a waviness of
  // 1, this limit is 55 and the lower one of x is 54.
  cap.upper_limit = std::max((x.min + cap.max) >> 1, cap.max + waviness);
  x.lower_limit = std::min(((cap.value + 1 + x.value) >> 1) - 1, x.min - waviness);
  x.upper_limit = std::max(x.value + eighth + (size >= 8 ? 1 : 0), x.max + waviness);
  // No letter was measured on the x line, so its size is taken as about seven eighths of a
  // capital's: 32 gives 28. If the capital line was guessed too, the largest size seen stands in
  // for it.
  if (x.size == 0) {
    const int32_t capital = cap.size == 0 && cap.count > 0 ? size : cap.size;
    x.size = capital - ((capital + 4) >> 3);
  }
  const int32_t between = (descender.value + 1 + base.value) >> 1;
  base.lower_limit = std::min(base.min - eighth, base.min - waviness);
  base.upper_limit = std::max(between, base.max + waviness);
  descender.lower_limit = std::min(between - 1, descender.min - waviness);
  descender.upper_limit = std::max(descender.value + eighth, descender.max + waviness);
}

// An empty band is passed over, as its rows mean nothing. The joined band has no middle yet;
// ReferenceBandsComplete has to set it.
RefBand UnionOf(const RefBand& a, const RefBand& b) {
  if (b.count == 0) return a;
  if (a.count == 0) return b;
  RefBand both;
  both.min = std::min(a.min, b.min);
  both.max = std::max(a.max, b.max);
  both.size = std::max(a.size, b.size);
  both.count = a.count + b.count;
  return both;
}

// --- The word's lines ---

// What all readings of a letter say; nothing when one of them is no letter.
struct TallLetter {
  int kinds = static_cast<int>(kKinds);
  bool may_be_raised = false;
};
// Kinds are intersected here, whereas KindsOfReadings joins them: a line is believed only if each
// reading agrees on it. The letter must have readings, or all kinds would remain set.
std::optional<TallLetter> TallLetterOf(const Letter& letter) {
  TallLetter tall;
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    const int code = guess->FirstCode();
    if (!CharClassTest(code, kLetterClass)) return std::nullopt;
    tall.may_be_raised |= CharClassTest(code, kRaisedOrLowered);
    tall.kinds &= KindsOf(code);
  }
  return tall;
}

// It must be under half the word's height, end well above its foot and begin at its top. In a word
// from 40 to 100, one from 40 to 60 does: 21 < 30 and 40 > 10. The word must have a line, which
// WordLineEstimate has checked.
bool StandsRaised(const Letter& letter, const WordChunk& word) {
  const int32_t height = letter.box.Down();
  const int32_t stroke = word.line->references.median_stroke_width;
  return height + 1 < (word.box.bottom - word.box.top + 1) / 2 &&
         word.box.bottom - letter.box.bottom > (height + 1) / 2 &&
         letter.box.top <= word.box.top + stroke / 2;
}

// Where no letter tells, as in numbers, the tallest character stands on both lines. Smaller figures
// are those of a note then.
WordLines LinesOfTallest(const WordChunk& word) {
  constexpr int kAsCapital = kTopAtCapitalLine | kBottomAtBaseline;
  const Letter* tallest = nullptr;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!FirstReadingIs(letter, kLetterOrDigit)) continue;
    if (tallest == nullptr || letter->box.Height() > tallest->box.Height()) tallest = letter;
  }
  WordLines lines;
  // Another extent, such as a descender's, would put the lines wrong. They stay unknown then, and
  // RaisedLoweredMark marks nothing.
  if (tallest == nullptr || KindsOf(*tallest->guesses) != kAsCapital) return lines;
  lines.is_known = true;
  lines.mean_line = tallest->box.top + (tallest->box.Down() >> 3);
  lines.baseline = tallest->box.bottom;
  return lines;
}

// The entry that most letters speak for. The first one may be from an opening bracket that touches
// its j and reads as an O, which would stand where both end.
const EstEntry* MostTold(const EstEntry* first) {
  // At equal counts the earlier entry stays. An empty list gives null, which the caller has to
  // check.
  const EstEntry* most = first;
  for (const EstEntry* entry = first; entry != nullptr; entry = entry->next) {
    if (entry->sample_count > most->sample_count) most = entry;
  }
  return most;
}

// Those of the small figures beside the 1 of a price say nothing of it: they're raised, or it's
// higher than a bar would be among them.
bool AreOfSmallerType(const ReferenceBands& bands, const WordChunk& word, const WordChunk& donor) {
  // The bands are the donor's. A word more than seven quarters as high as its capitals can't be
  // measured by them: with 20 rows from capital line to baseline, one 36 high is refused and one
  // 35 high isn't.
  return bands.cap.count > 0 &&
         (4 * word.box.Height() > 7 * (bands.base.value - bands.cap.value + 1) ||
          IsRaisedBeside(donor.box, word.box));
}

// The sign of "3 × 10" is above the baseline.
bool MayBeTimesSign(const WordChunk& word) {
  const Letter* letter = word.letters;
  return letter != nullptr && letter->next == nullptr &&
         (letter->Text() == "x" || letter->Text() == "X");
}

}  // namespace

// The outermost extent wins: a single character at the capital line settles the top for the whole
// text, and one with a descender the bottom. Empty text has no kinds at all.
int TextExtentKinds(std::string_view text) {
  int tops = 0, bottoms = 0;
  for (const char character : text) {
    // Through uint8_t, as a plain char may be negative above 127 and would then be no valid code.
    const int kinds = KindsOf(static_cast<uint8_t>(character));
    const int top = kinds & kTopKinds, bottom = kinds & kBottomKinds;
    if (tops != kTopAtCapitalLine) tops = top == kTopAtCapitalLine ? top : tops | top;
    if (bottoms != kBottomAtDescender)
      bottoms = bottom == kBottomAtDescender ? bottom : bottoms | bottom;
  }
  return tops | bottoms;
}

int GuessExtentKinds(const Guess& guess, const Letter& letter) {
  if (!guess.IsSingleChar()) return TextExtentKinds(guess.Text());
  const int code = guess.FirstCode();
  const int kinds = KindsOf(code);
  // Its shape doesn't tell the case, so the top may be at either line; the bottom is known.
  if (CharIsOfBothCases(code)) return (kinds & kBottomKinds) | kReachesTopLine;
  // The kinds of the body without its mark, to match the top that LetterCorrectedTop gives. The
  // two must change together.
  if (!letter.HasFlags(kStackedPieces) || letter.combs == nullptr ||
      !CharClassTest(code, kLetterClass) || !CharShapeTest(code, kSeparateParts)) {
    return kinds;
  }
  return (kinds & kBottomKinds) |
         (CharShapeTest(code, kBodyOfXHeight) ? kTopAtXLine : kTopAtCapitalLine);
}

int32_t LetterCorrectedTop(const Letter& letter, std::string_view text) {
  const Rect& box = letter.box;
  if (!letter.HasFlags(kStackedPieces) || letter.combs == nullptr ||
      !AnyHasShape(text, kSeparateParts) || !TextHasClass(text, kLetterClass)) {
    return box.top;
  }
  const int32_t height = box.Down();
  // Mark and body are one piece, so there is no gap to measure. The top is put lower by a share of
  // the height: at 32, by 4 for a body of x-height and by 2 for others.
  if (letter.combs->next == nullptr) {
    return box.top + (AnyHasShape(text, kBodyOfXHeight) ? height >> 3 : height >> 4);
  }
  // What ends as high as the uppermost piece lies above the body, and so does a second mark below
  // it.
  int32_t mark_bottom = box.bottom, tallest = 0;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    mark_bottom = std::min(mark_bottom, comb->blob->box.bottom);
    tallest = std::max(tallest, comb->blob->box.Height());
  }
  const int32_t level = ((height + 1) >> 3) + 1;
  int32_t top = box.bottom;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    // For an i 32 high, the level is 5. A dot is less than half as tall as the stem and is
    // skipped, so the stem's top is returned.
    const Rect& piece = comb->blob->box;
    const bool is_mark =
        2 * piece.Height() <= tallest || std::abs(piece.bottom - mark_bottom) <= level;
    if (!is_mark) top = std::min(top, piece.top);
  }
  return top;
}

WordLines WordLineEstimate(const WordChunk& word) {
  WordLines lines;
  if (word.line == nullptr) return lines;
  const int32_t usual_height = SpacingOf(word).letter_height;
  // Five eighths of the usual height: at 40, anything below 25 is too small to tell a line.
  const int32_t least_height = (usual_height >> 3) + (usual_height >> 1);
  // Of mean lines and of baselines, and of the letters' own sides.
  int32_t top_sum = 0, tops = 0, bottom_sum = 0, bottoms = 0;
  int32_t highest_baseline = word.box.bottom, lowest_baseline = 0;
  int32_t highest_top = kUnknownBox.top, highest_bottom = kUnknownBox.top;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Rect& box = letter->box;
    const int32_t height = box.Down();
    if (letter->guesses == nullptr || height < least_height || IsInRaisedPrint(word, box)) continue;
    const std::optional<TallLetter> tall = TallLetterOf(*letter);
    // Once four letters have told the baseline, a small one at the top may be left out as raised.
    // Before that there is too little to judge it by.
    if (!tall || (bottoms >= 4 && tall->may_be_raised && StandsRaised(*letter, word))) continue;

    highest_top = std::min(highest_top, box.top);
    highest_bottom = std::min(highest_bottom, box.bottom);
    const int bottom_kind = tall->kinds & kBottomKinds;
    // A descender is taken as a quarter of the letter's height: a p 52 high that ends at 112 puts
    // the baseline at 99. Readings that disagree tell nothing here, but their letter still counts
    // for the fallback rows above.
    if (bottom_kind == kBottomAtBaseline || bottom_kind == kBottomAtDescender) {
      const int32_t baseline =
          bottom_kind == kBottomAtBaseline ? box.bottom : box.bottom - (height >> 2);
      bottom_sum += baseline;
      ++bottoms;
      highest_baseline = std::min(highest_baseline, baseline);
      lowest_baseline = std::max(lowest_baseline, baseline);
    }
    const int top_kind = tall->kinds & kReachesTopLine;
    if (top_kind == kTopAtXLine || top_kind == kTopAtCapitalLine) {
      top_sum += top_kind == kTopAtXLine ? box.top : box.top + (height >> 3);
      ++tops;
    }
  }
  if (highest_top == kUnknownBox.top) return lines;
  lines.is_known = true;
  // False when the rows below are just the highest top and foot of letters whose kinds are open.
  // WordReferenceBands then tries LinesOfTallest.
  lines.are_told = tops + bottoms > 0;
  lines.mean_line = tops > 0 ? top_sum / tops : highest_top;
  lines.baseline = bottoms > 0 ? bottom_sum / bottoms : highest_bottom;
  if (bottoms > 0) lines.bottom_spread = lowest_baseline - highest_baseline;
  return lines;
}

bool WordReferenceBands(WordChunk& word, BandsFor purpose, ReferenceBands& bands) {
  bands = {};
  // The smallest size is sought, so it has to start from a large value rather than from 0.
  bands.bottom.size = RefBand{}.min;
  const int32_t usual_height = word.line != nullptr ? SpacingOf(word).letter_height : 0;
  // Without a line this is -1, and no mark is left out for being small.
  const int32_t least_height = usual_height - (usual_height >> 3) - 1;
  MarkState state;
  state.lines = WordLineEstimate(word);
  // The p of "167.5p" may be a P, so that its figures would stand raised.
  if (!state.lines.are_told) state.lines = LinesOfTallest(word);
  state.tolerance = (state.lines.baseline - state.lines.mean_line) / 5;
  state.is_number = IsMostlyNumber(word);
  LetterSurvey survey;
  // The letters of a neighbour can't show which lines this word lacks, so nothing is excluded by
  // them.
  survey.is_complete = purpose == BandsFor::kWordItself;
  const Letter* previous = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // Cleared on each pass, since RaisedLoweredMark only ever sets the flag.
    letter->flags &= ~(kHasRaisedReading | kBandChecked);
    if (letter->guesses != nullptr) {
      // Has to come before CountLetter, which reads the flag that is set here.
      const int kinds = KindsOfReadings(word, state, *letter, previous);
      CountLetter(word, *letter, kinds, least_height, bands, survey);
      state.previous_is_marked = letter->HasFlags(kHasRaisedReading);
    }
    previous = letter;
  }
  const int32_t tolerance = (bands.top.size + 4) >> 3;
  const bool knows_top = bands.top.count > 0 && ResolveTopBands(word, survey, tolerance, bands);
  const bool knows_bottom =
      bands.bottom.count > 0 && ResolveBottomBands(word, survey, tolerance, bands);
  // Done even if a side is undecided. The caller gets usable bands, and false says that they are
  // partly guessed.
  ReferenceBandsComplete(bands);
  ReferenceBandLimits(bands);
  return knows_top && knows_bottom;
}

// Looks outwards on both sides, the nearer word first, and returns the one whose bands were taken,
// or null when both sides are an inch away. The words tried have their letters marked anew, and on
// null the bands may hold what the last of them left.
const WordChunk* NeighbourReferenceBands(const WordChunk& word, ReferenceBands& bands) {
  constexpr int32_t kNone = 32'767;
  const int32_t inch = CurrentResolution().x;
  WordChunk* previous = word.previous;
  WordChunk* next = word.next;
  for (;;) {
    // Measured to the far edge, so a neighbour has to lie within the inch with its whole width.
    // Without a neighbour the distance is kNone, which ends the search on that side.
    const int32_t to_previous = previous != nullptr ? word.box.left - previous->box.left : kNone;
    const int32_t to_next = next != nullptr ? next->box.right - word.box.right : kNone;
    if (to_previous >= inch && to_next >= inch) return nullptr;
    // A reference to the pointer itself, so that the step at the end of the loop moves this side
    // and leaves the other where it is.
    WordChunk*& nearer = to_previous > to_next ? next : previous;
    if (!MayBeTimesSign(*nearer) && WordReferenceBands(*nearer, BandsFor::kNeighbour, bands) &&
        !AreOfSmallerType(bands, word, *nearer)) {
      // Beside a lone 0 there may well be small letters.
      bands.cap.is_excluded = bands.x.is_excluded = false;
      return nearer;
    }
    nearer = to_previous > to_next ? next->next : previous->previous;
  }
}

bool ReferenceBandsFromEstimate(WordChunk& word, ReferenceBands& bands) {
  constexpr int kLeastWeight = 2;
  const int32_t height = word.box.bottom - word.box.top + 1;
  const int32_t doubt = height < 16 ? 1 : height / 16;
  bands = {};
  Estimate* estimate = EstimateForWord(word, word.box.left);
  const auto take = [&](ReferenceList list, RefBand& band) {
    const EstEntry* entry = MostTold(estimate->lists[list]);
    // An entry of too little weight counts as none, and its line is left to
    // ReferenceBandsComplete.
    if (entry == nullptr || entry->weight < kLeastWeight) return;
    PlaceAround(band, entry->value, doubt);
    band.count = entry->sample_count;
  };
  take(kBaseline, bands.base);
  take(kMeanLine, bands.x);
  take(kTopLine, bands.cap);
  take(kBottomLine, bands.descender);
  // The entries go with it. Only values and counts were copied out, so nothing points to them
  // afterwards.
  EstimateFree(estimate);

  // The sizes below are measured from the baseline, and without it there is nothing to build on.
  if (bands.base.count == 0) return false;
  if (bands.cap.count > 0) bands.cap.size = bands.base.max - bands.cap.min + 1;
  if (bands.x.count > 0) {
    bands.x.size = bands.base.max - bands.x.min + 1;
    // The x line lies below the baseline, so the two contradict each other and neither can be
    // relied on.
    if (bands.x.size < 1) {
      bands.x.count = 0;
      return false;
    }
  }
  // Joined after the sizes are set, because ReferenceBandLimits derives its tolerances from the
  // size of the top band.
  bands.top = UnionOf(bands.cap, bands.x);
  bands.bottom = UnionOf(bands.base, bands.descender);
  ReferenceBandsComplete(bands);
  ReferenceBandLimits(bands);
  return bands.top.count > 0;
}

}  // namespace dorvane
