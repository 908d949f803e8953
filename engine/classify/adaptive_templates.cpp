/*
 * Compares letters with learnt glyph classes, adds the readings of near classes as guesses, and
 * learns letters whose reading has evidence. Matching goes from MpdPrecheckLetter through
 * MpdBestMatches, which filters the current slot by size and density and keeps up to three
 * classes, to MpdApplyMatches. Learning goes from MpdMatchLetter to Learn, which searches in the
 * same way and creates a class only when no known one fits. Both rely on g_templates:
 * MpdResolutionChanged must have set its cell, tolerances and scale, and MpdPageStart resets its
 * counters for each page.
 */
#include "engine/classify/adaptive_templates.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <string>

#include "engine/classify/alt_generators.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/glyph_grid_building.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/word.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/error.h"
#include "engine/runtime/row_band.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constexpr int kMatchLimit = 300;
constexpr int kSureMatchLimit = 600;  // when the host has the last word
constexpr int kCoarseMatchLimit = 750;
constexpr int kNearDistance = 81;
constexpr int kSameGlyphDistance = 20;
constexpr int kSmallestTolerance = 100;
constexpr int kConfidenceDrop = 350;  // that a poor match may lie behind the first guess

// How much the sides of a letter may differ from a learnt one: an eighth, within limits that
// depend on the resolution.
struct SideTolerance {
  // With limits of 2 and 10, a side of 40 may differ by 5, one of 8 by 2 instead of 1, and one of
  // 100 by 10 instead of 12.
  int For(int length) const { return std::clamp(length / 8, least, most); }

  int least = 0;
  int most = 0;
};

struct AdaptiveTemplates {
  MpdCellSize cell;
  SideTolerance height;
  SideTolerance width;
  int scale = 1;  // from the mean squared difference of cells to a distance

  // A document that repeats its letters to the pixel is compared more strictly.
  bool may_rescale = false;
  // Both counters only run while may_rescale holds; their ratio decides in CountExactMatches.
  int checked_letters = 0;
  int exact_matches = 0;
  int half_inch = 0;  // in rows
};

constinit AdaptiveTemplates g_templates;

// `share` is the part of a cell's squared area that counts as a full difference.
int DistanceScale(int share) {
  // Rounded to nearest and never below 1, as a scale of 0 would make all distances 0. With an area
  // of 25, a share of 23 gives 21, 18 gives 27 and 1 gives 480: the smaller the share, the
  // stricter the comparison.
  const int64_t area = g_templates.cell.Area();
  const int64_t divisor = share * area * area;
  return static_cast<int>(std::max<int64_t>((300'000 + divisor / 2) / divisor, 1));
}

// A null `learnt` marks an unused place in a MatchList. The default distance is far above every
// limit used here, so unused places sort behind all real matches.
struct Match {
  MpdClass* learnt = nullptr;
  int distance = 100'000;
  uint32_t readings = 0;
};

// Two classes with the same readings have the same key.
uint32_t ReadingsKey(const MpdClass& learnt) {
  uint32_t key = 0;
  for (const MpdAlter* alter = learnt.alters; alter != nullptr; alter = alter->next) {
    // The key is a sum, so the order of the readings in the list doesn't matter. The serif mark
    // counts too: the same text with another serif is another reading.
    key += static_cast<uint32_t>(static_cast<int8_t>(alter->style.serif) + 256) << 16;
    for (const char c : alter->Text()) key += 4096 + static_cast<uint8_t>(c);
  }
  return key;
}

// The nearest classes, nearest first, only one for each set of readings. Classes that matched
// before are preferred to those that never did.
class MatchList {
 public:
  explicit MatchList(int limit) : limit_(limit) {}

  bool IsFull() const { return matches_.back().learnt != nullptr; }

  // The largest distance at which any class still gets in, and this one.
  int Bound() const { return IsFull() ? matches_.back().distance : limit_; }
  // A class with the same readings as a kept one must beat that one, not the last. If the kept
  // distance is 100 and both or neither have matched before, the bound is 99. If only the kept one
  // has, it is 20. If only the new one has, it may be up to 179, but must stay below the next
  // match, so that it can take the kept one's place without breaking the order.
  int BoundFor(const MpdClass& learnt, uint32_t readings) const {
    const int worst = Bound();
    const size_t at = Find(readings);
    if (at == matches_.size()) return worst;
    const Match& kept = matches_[at];
    const bool kept_has_matches = kept.learnt->match_count > 0;
    const bool has_matches = learnt.match_count > 0;
    if (kept_has_matches == has_matches) return std::max(kept.distance - 1, 0);
    if (kept_has_matches) return std::max(kept.distance - kMatchesBonus, 0);
    const bool has_next = at + 1 < matches_.size() && matches_[at + 1].learnt != nullptr;
    const int next = has_next ? matches_[at + 1].distance : worst;
    return std::max(std::min(kept.distance + kMatchesBonus, next) - 1, 0);
  }

  // Whether a class that just gets in at its bound has matched more often than the last one.
  bool WinsTie(const MpdClass& learnt) const {
    return !IsFull() || learnt.match_count > matches_.back().learnt->match_count;
  }

  void Insert(const Match& match) {
    // The new one takes the place of the class with the same readings, or of the last.
    const size_t replaced = std::min(Find(match.readings), matches_.size() - 1);
    // This ends within the list because AddMatch lets nothing in beyond the bound: in a full list
    // the last distance stops it, otherwise an unused place does.
    size_t at = 0;
    while (matches_[at].distance < match.distance) ++at;
    // A preferred class may be farther away than the one it replaces; BoundFor has kept it nearer
    // than the next, so it goes into the same place.
    if (replaced < at) {
      matches_[replaced] = match;
    } else {
      const auto begin = matches_.begin();
      // Moves those between back by one, over the replaced match. Inserting 20 with new readings
      // into 10, 30, 50 gives 10, 20, 30, and 50 drops out.
      std::move_backward(begin + at, begin + replaced, begin + replaced + 1);
      matches_[at] = match;
    }
  }

  const Match* begin() const { return matches_.data(); }
  const Match* end() const {
    return std::find_if(begin(), begin() + matches_.size(),
                        [](const Match& match) { return match.learnt == nullptr; });
  }

 private:
  static constexpr int kMatchesBonus = 80;

  // Gives the size of the list when no match has these readings. Unused places are skipped, as
  // their key of 0 says nothing.
  size_t Find(uint32_t readings) const {
    size_t at = 0;
    while (at < matches_.size() &&
           (matches_[at].learnt == nullptr || matches_[at].readings != readings)) {
      ++at;
    }
    return at;
  }

  int limit_;
  // Sorted by distance, with the unused places at the end; IsFull and end() depend on both.
  std::array<Match, 3> matches_;
};

// The distance of a letter's template to the classes, given up as soon as it exceeds a bound.
class DistanceMeter {
 public:
  struct Distance {
    int whole = 0;
    int highest = 0;  // after any quarter, which is what bounds hold for
  };

  DistanceMeter(const MpdTemplate& letter, int limit)
      : letter_(letter), corner_(MpdCornerOf(letter)) {
    int most_cells = 0;
    for (const MpdGrid& grid : letter.grids) most_cells = std::max(most_cells, grid.CellCount());
    most_in_quarter_ = int64_t{3} * limit * most_cells;
  }

  std::optional<Distance> To(const MpdEntry& entry, int bound) const {
    const int64_t scale = g_templates.scale;
    const int64_t quarter_cells = letter_.grids.back().CellCount();
    const int64_t least_in_quarter = scale * MpdCornerDistance(corner_, entry.corner);
    // Takes the distance of the corners as the least that the first quarter can reach, and drops
    // the class before its grids are compared. This is the rounded division of the loop below,
    // multiplied out: true exactly when the quotient would exceed the bound.
    if (least_in_quarter + quarter_cells / 2 >= (int64_t{bound} + 1) * quarter_cells) {
      return std::nullopt;
    }
    int64_t sum = 0, cells = 0;
    Distance distance;
    for (int quarter = 0; quarter < 4; ++quarter) {
      const int64_t difference = MpdGridDistance(letter_, entry.learnt->glyph, quarter);
      // One quarter alone rules a class out when its difference passes one and a half times the
      // limit, 450 for a limit of 300, even if the other quarters fit well.
      if (2 * scale * difference > most_in_quarter_) return std::nullopt;
      sum += difference;
      cells += quarter_cells;
      // The rounded mean over the quarters so far. With a bound of 300, a first quarter at 310
      // ends the comparison, although three more at 100 would bring the mean down to about 153.
      distance.whole = static_cast<int>((scale * sum + cells / 2) / cells);
      distance.highest = std::max(distance.highest, distance.whole);
      if (distance.whole > bound) return std::nullopt;
    }
    return distance;
  }

 private:
  // Not owned: the template must outlive the meter.
  const MpdTemplate& letter_;
  const MpdCorner corner_;
  int64_t most_in_quarter_;
};

bool HasImage(const Letter& letter) {
  return !letter.glyph.IsEmpty() || letter.combs != nullptr;
}

// Builds the template on first use and keeps it with the letter, so that matching and later
// learning share one.
const MpdTemplate& LetterTemplate(Letter& letter) {
  if (letter.learnt_template == nullptr) {
    letter.learnt_template = MpdTemplateBuild(letter, g_templates.cell);
  }
  return *letter.learnt_template;
}

// Small letters get more room. With block sides of 10, a letter of 30 by 4 has area enough but is
// too low to count as large, so it gets 80, or 120 when the limit is above kMatchLimit.
int DensityTolerance(int width, int height, int limit) {
  const int block_width = g_templates.width.most;
  const int block_height = g_templates.height.most;
  const bool is_large = width * height >= block_width * block_height &&
                        2 * height >= block_height && 2 * width >= block_width;
  const int tolerance = is_large ? 45 : 80;
  return limit > kMatchLimit ? tolerance * 3 / 2 : tolerance;
}

// The letter itself was learnt as this class.
bool WasLearntFrom(const MpdClass& learnt, const Letter& letter) {
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (guess->learnt_class == &learnt && (guess->marks & kGuessLearnt) != 0) return true;
  }
  return false;
}

// Adds the class, if it is near enough.
void AddMatch(const MpdEntry& entry, const DistanceMeter& meter, const Letter& letter,
              MatchList& matches) {
  // The list's own bound is never tighter than the one for given readings, so this cheaper test
  // loses nothing, and the readings are only looked up for classes that pass it.
  const auto distance = meter.To(entry, matches.Bound());
  if (!distance) return;
  MpdClass& learnt = *entry.learnt;
  const uint32_t readings = ReadingsKey(learnt);
  const int bound = matches.BoundFor(learnt, readings);
  if (distance->highest > bound) return;
  if (distance->whole == bound && !matches.WinsTie(learnt)) return;
  // Otherwise a letter would find its own image again and seem confirmed by it.
  if (distance->whole == 0 && WasLearntFrom(learnt, letter)) return;
  matches.Insert({&learnt, distance->whole, readings});
}

MatchList MpdBestMatches(Letter& letter, int limit) {
  MatchList matches(limit);
  const MpdSlot& slot = MpdCurrentSlot();
  const int width = letter.box.Width();
  const int height = letter.box.Height();
  // Nothing to compare with, nothing to compare, or a letter more than a quarter larger than the
  // largest class: with a largest height of 40, 50 still passes and 51 doesn't.
  if (slot.alter_count == 0 || !HasImage(letter) || 4 * height > 5 * slot.largest_height ||
      4 * width > 5 * slot.largest_width) {
    return matches;
  }

  const MpdTemplate& glyph = LetterTemplate(letter);
  const DistanceMeter meter(glyph, limit);
  const int height_tolerance = g_templates.height.For(height);
  const int width_tolerance = g_templates.width.For(width);
  const int density_tolerance = DensityTolerance(width, height, limit);
  const MpdMeasures least(height - height_tolerance, width - width_tolerance,
                          glyph.density - density_tolerance);
  const MpdMeasures most(height + height_tolerance, width + width_tolerance,
                         glyph.density + density_tolerance);

  EngineVector<const MpdEntry*> alike;
  alike.reserve(static_cast<size_t>(slot.alter_count));  // no bucket has more classes
  const auto check_bucket = [&](int number) {
    const MpdSlot::Bucket& bucket = slot.buckets[static_cast<size_t>(number)];
    // A processor can't foresee which classes have the letter's measures. So all are noted, and
    // each takes the place of the one before if that had others.
    alike.resize(bucket.size());
    size_t count = 0;
    for (const MpdEntry& entry : bucket) {
      // `count` grows by at most one per entry, so this write stays within the resized list.
      alike[count] = &entry;
      count += entry.measures.AreWithin(least, most);
    }
    for (const MpdEntry* entry : std::span(alike).first(count)) {
      AddMatch(*entry, meter, letter, matches);
    }
  };

  // From the letter's own width outwards.
  const int middle = width / MpdSlot::kBucketWidth;
  const int first = std::max(width - width_tolerance, 0) / MpdSlot::kBucketWidth;
  const int last =
      std::min((width + width_tolerance) / MpdSlot::kBucketWidth, MpdSlot::kBuckets - 1);
  // Near widths come first because good matches tighten the bound and let later comparisons stop
  // early. With middle 3, first 2 and last 5 the order is 3, 4, 2, 5. A middle beyond the last
  // bucket only steps down until it reaches it.
  for (int step = 0; middle - step >= first || middle + step <= last; ++step) {
    if (middle + step <= last) check_bucket(middle + step);
    if (step != 0 && middle - step >= first && middle - step <= last) check_bucket(middle - step);
  }
  return matches;
}

// Only called after a match, so learnt_template is set. Every letter with a match is counted, but
// low or dense ones, those in the top half inch and those in excluded rows don't count as exact.
void CountExactMatches(const Letter& letter, int distance) {
  constexpr int kFewMatches = 10, kDenseLetter = 310, kLowestLetter = 10;
  if (!g_templates.may_rescale || SettingGet(Setting::kStrictTemplates) != 0) return;
  ++g_templates.checked_letters;
  if (distance == 0 && letter.box.Height() > kLowestLetter &&
      letter.learnt_template->density < kDenseLetter && letter.box.bottom > g_templates.half_inch &&
      !RowBandExcludes(letter.box)) {
    ++g_templates.exact_matches;
  }
  // More than 10 exact matches, and more than about 29 percent: 11 of 37 suffice, 11 of 38 don't.
  // Clearing may_rescale ends the counting for this page.
  if (g_templates.exact_matches > kFewMatches &&
      g_templates.exact_matches * 1024 > g_templates.checked_letters * 300) {
    g_templates.scale = DistanceScale(1);
    g_templates.may_rescale = false;
  }
}

int MpdApplyMatches(Letter& letter, const MatchList& matches, int floor, bool is_first_in_word) {
  // Read before any guess is added, so that the readings inserted below don't raise the mark for
  // later ones.
  const int first_confidence = LetterTopConfidence(&letter);
  int best = 0;
  for (const Match& match : matches) {
    for (MpdAlter* alter = match.learnt->alters; alter != nullptr; alter = alter->next) {
      const int code = static_cast<uint8_t>(alter->text[0]);
      if (!is_first_in_word && CharOnlyBeginsWords(code)) continue;
      const int confidence = MpdMatchConfidence(match.distance, *alter, floor);
      // Behind a first guess of 700, a match at distance 400 is dropped with confidence 350 and
      // added with 351. Matches up to kMatchLimit are added whatever their confidence.
      if (confidence <= first_confidence - kConfidenceDrop && match.distance > kMatchLimit) {
        continue;
      }
      Guess* guess = GuessInsert(letter, alter->Text(), &alter->style, confidence, kFromLearnt);
      if (guess == nullptr) continue;
      if (alter->quality >= kSteadyQuality) guess->sources |= kFromSteadyTemplate;
      if (alter->quality >= kSteadiestQuality) guess->sources |= kFromSteadiestTemplate;
      // A guess that MpdFindAlter can already trace to a learnt reading keeps its class.
      // FindTarget starts from this link when the letter is learnt.
      if (MpdFindAlter(*guess) == nullptr) {
        guess->learnt_class = match.learnt;
        guess->match_distance = static_cast<uint16_t>(match.distance);
      }
      best = std::max<int>(best, guess->confidence);
      RunAltGenerators(letter, *guess, confidence, floor);
    }
  }
  return best;
}

MpdAlter* FindAlter(const MpdClass& learnt, const Guess& guess) {
  MpdAlter* alter = learnt.alters;
  while (alter != nullptr && !alter->Reads(guess)) alter = alter->next;
  return alter;
}

// Where a letter is learnt: in a class that looks like it, under a reading that is there or not.
struct LearningTarget {
  // With both pointers set the reading is confirmed; with a class alone it gains a new reading;
  // with neither a new class is created.
  MpdClass* learnt = nullptr;
  MpdAlter* alter = nullptr;
  int distance = 0;
};

// The same glyph, so that the letter adds a reading to it.
bool IsSameGlyph(const Letter& letter, const MpdClass& learnt, int distance, const Guess& guess) {
  // Only the first character has to agree, so a class that reads "f" can gain "fi" but not "t". A
  // class without readings takes any.
  return distance <= kSameGlyphDistance && letter.piece_count == learnt.blob_count &&
         (letter.combs == nullptr || MpdPixelSum(letter) == learnt.pixel_sum) &&
         (learnt.alters == nullptr || learnt.alters->text[0] == guess.text[0]);
}

// A class that looked like the letter and reads otherwise is trusted less from now on.
void Penalise(MpdClass& learnt, int distance, MpdEvidence evidence) {
  for (MpdAlter* alter = learnt.alters; alter != nullptr; alter = alter->next) {
    alter->penalties += evidence == MpdEvidence::kLexicon ? 2 : 1;
    // Puts the tolerance just below this distance, so that confidence falls off faster next time.
    // A tolerance of 250 becomes 179 after a distance of 180, and 100 after one of 60.
    alter->tolerance = std::max(std::min(alter->tolerance, distance - 1), kSmallestTolerance);
    alter->UpdateQuality();
  }
  // At 0 the class also loses its preference in the MatchList.
  learnt.match_count = std::max(learnt.match_count - 1, 0);
}

LearningTarget FindTarget(Letter& letter, const Guess& guess, MpdEvidence evidence) {
  MpdClass* known = guess.learnt_class;
  // The guess came from a near class that still has this reading, so no new search is needed.
  if (known != nullptr && guess.match_distance < kNearDistance) {
    if (MpdAlter* alter = FindAlter(*known, guess)) return {known, alter, guess.match_distance};
  }

  const MatchList matches = MpdBestMatches(letter, kMatchLimit);
  const int limit = guess.Text().size() > 2 ? kNearDistance - 1 : kMatchLimit;
  // An empty list gives the default distance here, which is then not used.
  const int best_distance = matches.begin()->distance;
  for (const Match& match : matches) {
    MpdAlter* alter = match.distance <= limit ? FindAlter(*match.learnt, guess) : nullptr;
    if (alter == nullptr) continue;
    // Only the nearest class with this reading is considered. It must be less than 81 farther away
    // than the best match, and with lexicon evidence and a confidence above 400 less than 31; else
    // the letter looks more like another class and isn't added to this one.
    const int excess = match.distance - best_distance;
    const bool is_doubtful =
        evidence == MpdEvidence::kLexicon && excess >= 31 && guess.confidence > 400;
    if (excess < kNearDistance && !is_doubtful) return {match.learnt, alter, match.distance};
    break;
  }

  const bool has_match = matches.begin() != matches.end();
  MpdClass* nearest = has_match ? matches.begin()->learnt : known;
  const int distance = has_match ? best_distance : guess.match_distance;
  if (nearest == nullptr) return {};
  if (IsSameGlyph(letter, *nearest, distance, guess)) return {nearest, nullptr, distance};
  // The nearest class reads otherwise, so it is penalised, and the empty target makes Learn create
  // a class of its own for the letter.
  if (nearest->alters != nullptr && nearest->alters->text[0] != guess.text[0]) {
    Penalise(*nearest, distance, evidence);
  }
  return {};
}

// Adds one piece of evidence. Lexicon words 7, 7 and 9 leave `word` at 7, 7 and then
// kSeveralWords; a word of 0 is counted but doesn't change a word already noted. Evidence from the
// host counts as several words at once.
void Confirm(MpdAlter& alter, const Guess& guess, MpdEvidence evidence, uint32_t word) {
  alter.best_confidence = std::max(alter.best_confidence, guess.confidence);
  switch (evidence) {
    case MpdEvidence::kLetters:
      ++alter.letter_count;
      break;
    case MpdEvidence::kLexicon:
      if (alter.word == 0) {
        alter.word = word;
      } else if (word != 0 && word != alter.word) {
        alter.word = MpdAlter::kSeveralWords;
      }
      ++alter.lexicon_count;
      break;
    case MpdEvidence::kHost:
      alter.word = MpdAlter::kSeveralWords;
      ++alter.host_count;
      break;
  }
  alter.UpdateQuality();
}

bool CanLearn(const Letter& letter) {
  // Keeps the bucket number, width divided by kBucketWidth, below kBuckets.
  const int most_width =
      std::min(g_templates.cell.width * 100 - 1, MpdSlot::kBuckets * MpdSlot::kBucketWidth - 1);
  return HasImage(letter) && !letter.box.IsEmpty() && letter.box.Width() <= most_width &&
         letter.box.Height() <= g_templates.cell.height * 100;
}

void Learn(Letter& letter, Guess& guess, MpdEvidence evidence, uint32_t word) {
  const int32_t stamp = MpdNextStamp();
  LearningTarget target = FindTarget(letter, guess, evidence);
  if (target.learnt == nullptr) {
    LetterTemplate(letter);
    target.learnt = MpdClassCreate(letter);
    // Leaves the guess as it was, without a link to a class.
    if (target.learnt == nullptr) return;
  } else {
    ++target.learnt->match_count;
  }
  target.learnt->learn_stamp = stamp;
  if (target.alter != nullptr) {
    Confirm(*target.alter, guess, evidence, word);
  } else if (MpdAlter* alter = MpdAlterCreate(*target.learnt, guess)) {
    // A reading created from kLetters evidence isn't passed to Confirm; only the next letter with
    // it is.
    if (evidence != MpdEvidence::kLetters) Confirm(*alter, guess, evidence, word);
  }
  guess.sources |= kFromLearnt;
  guess.learnt_class = target.learnt;
  guess.match_distance = static_cast<uint16_t>(target.distance);
}

// Joins the letters before `end` into one and returns its reading, null without memory.
Guess* MpdMergeLetterRun(const Letter& first, const Letter* end, Letter& joined) {
  // Each letter of the run must have a guess. The joined reading is only as sure as its least sure
  // part, and takes the first serif and italic marks that are set.
  std::string text;
  StyleMarks style;
  int confidence = kFullConfidence;
  joined.box = {};
  for (const Letter* letter = &first; letter != end; letter = letter->next) {
    const Guess& guess = *letter->guesses;
    text += guess.Text();
    if (style.serif == 0) style.serif = guess.style.serif;
    if (style.italic == 0) style.italic = guess.style.italic;
    confidence = std::min<int>(confidence, guess.confidence);
    BoxUnion(joined.box, letter->box);
    joined.piece_count = static_cast<uint16_t>(joined.piece_count + letter->piece_count);
  }
  joined.stroke_width = first.stroke_width;
  joined.glyph.Reset(joined.box.Width(), joined.box.Height());
  // A second pass, because the glyph can only be sized and the parts placed once the box covers
  // all letters.
  for (const Letter* letter = &first; letter != end; letter = letter->next) {
    ByteMap scratch;
    ByteMapPaste(LetterGlyph(*letter, scratch), joined.glyph, letter->box.left - joined.box.left,
                 letter->box.top - joined.box.top);
  }
  return GuessInsert(joined, text, &style, confidence, 0);
}

}  // namespace

void MpdResolutionChanged(int context) {
  const int x = CurrentResolution().x;
  const int y = CurrentResolution().y;
  // At a resolution of 300 the cells are 5 by 5 and the tolerances run from 2 to 10. A cell side
  // is at least 1, as DistanceScale divides by the area.
  g_templates.cell = {std::max((x + 32) / 65, 1), std::max((y + 32) / 65, 1)};
  g_templates.width = {(x + 65) / 130, (x + 15) / 30};
  g_templates.height = {(y + 65) / 130, (y + 15) / 30};
  // Has to follow the new cell size, which it reads.
  g_templates.scale = DistanceScale(23);
  MpdSelectSlot(context, x, y);
}

void MpdPageStart() {
  // Only a page that starts without learnt classes may switch to the stricter scale.
  g_templates.may_rescale = MpdCurrentSlot().alter_count == 0;
  g_templates.checked_letters = 0;
  g_templates.exact_matches = 0;
  g_templates.half_inch = CurrentResolution().y / 2;
}

// Returns the best confidence reached, 0 without a match. Mode 2 searches farther, up to 600 or
// 750.
int MpdPrecheckLetter(Letter& letter, const WordChunk& word, int floor, int mode) {
  if (!LexiconsLoaded()) g_templates.scale = DistanceScale(18);
  int limit = kMatchLimit;
  if (mode == 2) {
    const bool is_fine = !PageIsCoarse() && StatusGet(StatusWord::kRunLengthClass) == 1;
    limit = is_fine ? kSureMatchLimit : kCoarseMatchLimit;
  }
  const MatchList matches = MpdBestMatches(letter, limit);
  if (matches.begin() == matches.end()) return 0;
  CountExactMatches(letter, matches.begin()->distance);
  return MpdApplyMatches(letter, matches, floor, MayOpenWord(word, letter));
}

// Falls in a straight line from `top` at distance 0 to `floor` at `farthest`. On a page that isn't
// coarse, quality 20 with floor 100 gives a top of 400, if kFullConfidence allows it; a tolerance
// of 150 is cut to 120, so distance 60 gives 250. `farthest` is at least 100, so the division is
// always defined.
int MpdMatchConfidence(int distance, const MpdAlter& alter, int floor) {
  const int top = alter.quality < 35
                      ? std::min(std::max(20 * alter.quality, floor), kFullConfidence)
                      : kFullConfidence;
  const int farthest =
      std::min(std::max(alter.tolerance, kSmallestTolerance), PageIsCoarse() ? 300 : 120);
  int above_floor = top - floor;
  if (above_floor > 0) above_floor -= above_floor * distance / farthest;
  int confidence = above_floor + floor;
  if (SettingGet(Setting::kStrictTemplates) != 0 && !PageIsCoarse() && distance >= kNearDistance) {
    confidence /= 4;
  }
  // Each lexicon confirmation beyond the penalties lets the result rise 25 above the best
  // confidence seen, up to 250 from ten on.
  const int gain = std::clamp((alter.lexicon_count - alter.penalties) * 25, 0, 250);
  confidence = std::min({confidence, alter.best_confidence + gain, kFullConfidence});
  // Distances beyond `farthest` would end below the floor, which therefore has the last word.
  return std::max(std::clamp(confidence, 0, top), floor);
}

void MpdMatchLetter(Letter& letter, Guess& guess, MpdEvidence evidence, uint32_t word) {
  if (!CanLearn(letter)) return;
  // A copy, since the guess may change its text for learning: a soft hyphen is learnt as "-". The
  // old text is put back even when learning stops for lack of memory.
  const std::string text(guess.Text());
  if (guess.IsSingleChar() && guess.FirstCode() == kSoftHyphen) GuessSetText(guess, "-");
  // Other characters are still learnt, but no word is noted for them.
  if (!CharClassTest(guess.FirstCode(), kLetterClass | kInnerMark | kHyphenMark)) word = 0;
  try {
    Learn(letter, guess, evidence, word);
  } catch (const EngineStop&) {
    // Without memory for its glyph the letter isn't learnt.
  }
  GuessSetText(guess, text);
}

void MpdMatchLetterRun(const Letter& first, MpdEvidence evidence, uint32_t word) {
  constexpr size_t kLongestText = 2;
  size_t length = 0;
  const Letter* end = &first;
  int count = 0;
  // Collects letters with kCutRight up to the first without it; `end` isn't part of the run. Texts
  // "r", "n", "m" stop at the third, as length would pass 2, and the first two are joined.
  for (; end != nullptr && end->HasFlags(kCutRight) && end->guesses != nullptr; end = end->next) {
    length += end->guesses->Text().size();
    if (length > kLongestText) break;
    ++count;
  }
  if (count < 2) return;

  Letter joined;
  Guess* guess = MpdMergeLetterRun(first, end, joined);
  if (guess != nullptr) MpdMatchLetter(joined, *guess, evidence, word);
  // The joined letter was only needed for learning; its glyph and guess go with it.
  LetterFreeContents(joined);
}

}  // namespace dorvane
