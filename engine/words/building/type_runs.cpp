#include "engine/words/building/type_runs.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <optional>
#include <utility>

#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/median.h"
#include "engine/words/measure/word_white.h"

// Sizes are told apart by the tallest letters of each group, since low ones are in any size half as
// high. Typed words are those whose letters keep a pitch rather than the white between them.

namespace dorvane {
namespace {

// Blobs that stand above one another, as a letter and its accent, and the strokes of a quote.
struct Character {
  Rect box;
  int first;  // blob
  int end;
  TypedBlob typed = {0};
};
using Characters = EngineVector<Character>;

bool IsMuchLower(const Rect& letter, const Rect& mark) {
  return 2 * (letter.bottom - mark.bottom) > mark.Height();
}

// Whether the second stroke of a quote is at this place.
bool EndsQuote(std::span<const Blob* const> blobs, size_t at) {
  if (at == 0) return false;
  const Rect &first = blobs[at - 1]->box, &second = blobs[at]->box;
  return StandAlike(first, second, 1) && second.left - first.right < second.Height() &&
         ((at >= 2 && IsMuchLower(blobs[at - 2]->box, first)) ||
          (at + 1 < blobs.size() && IsMuchLower(blobs[at + 1]->box, second)));
}

Characters FindCharacters(std::span<const Blob* const> blobs) {
  Characters characters;
  for (int i = 0; i < static_cast<int>(blobs.size()); ++i) {
    const Rect& box = blobs[static_cast<size_t>(i)]->box;
    if (!characters.empty()) {
      Character& last = characters.back();
      const int shared = last.box.right - box.left + 1;
      if (2 * shared > std::min(box.Width(), last.box.Width()) ||
          EndsQuote(blobs, static_cast<size_t>(i))) {
        BoxUnion(last.box, box);
        last.end = i + 1;
        continue;
      }
    }
    characters.push_back({box, i, i + 1});
  }
  return characters;
}

// --- Sizes ---

// Letters that stand near to one another. A few may be marks as well, and say nothing of a size.
struct Group {
  int first;  // character
  int end;
  int height;  // of the tallest
  int letters;
};

// A comma and the quote behind it are marks of one word, but share no row. Where the size changes,
// little white may stand between both types.
bool AreNeighbours(const Rect& letter, const Rect& next) {
  const int lower = std::min(letter.Height(), next.Height());
  const int higher = std::max(letter.Height(), next.Height());
  return 2 * (next.left - letter.right) <= lower && 5 * lower > 2 * higher &&
         letter.top <= next.bottom && next.top <= letter.bottom;
}

// A few letters tell a size only when they tower above all others, as large figures do.
void DropFewLetters(EngineVector<Group>& groups) {
  constexpr int kFewestLetters = 3;
  int tallest = 0;
  for (const Group& group : groups) {
    if (group.letters >= kFewestLetters) tallest = std::max(tallest, group.height);
  }
  std::erase_if(groups, [tallest](const Group& group) {
    return group.letters < kFewestLetters && (tallest == 0 || group.height < 2 * tallest);
  });
}

EngineVector<Group> FindGroups(const Characters& characters) {
  const int least_height = CurrentResolution().min_char_height;
  EngineVector<Group> groups;
  const Character* previous = nullptr;  // letter
  for (int i = 0; i < static_cast<int>(characters.size()); ++i) {
    const Character& character = characters[static_cast<size_t>(i)];
    const int height = character.box.Height();
    if (height < least_height) continue;
    const bool goes_on = previous != nullptr && AreNeighbours(previous->box, character.box);
    previous = &character;
    if (!goes_on) groups.push_back({i, i, 0, 0});
    Group& group = groups.back();
    group.end = i + 1;
    group.height = std::max(group.height, height);
    ++group.letters;
  }
  DropFewLetters(groups);
  return groups;
}

// Whether most letters of these groups are less than half as high as those of a larger type.
bool IsSmallType(const Characters& characters, const EngineVector<const Group*>& groups,
                 int larger) {
  int letters = 0, low = 0;
  for (const Group* group : groups) {
    letters += group->letters;
    for (int i = group->first; i < group->end; ++i) {
      if (2 * characters[static_cast<size_t>(i)].box.Height() < larger) ++low;
    }
  }
  return 2 * low > letters;
}

// "12 Mill Lane          I N V O I C E": what stands far from a larger type may be a little smaller
// only, but has letters of both heights. Those of "sum" are all low.
EngineVector<const Group*> GroupsOfSmallerColumns(const Characters& characters,
                                                  const EngineVector<const Group*>& groups,
                                                  int larger) {
  constexpr int kFewest = 2;  // letters of each height
  const auto box_of = [&](int i) -> const Rect& { return characters[static_cast<size_t>(i)].box; };
  EngineVector<const Group*> smaller;
  for (size_t first = 0, end = 0; first < groups.size(); first = end) {
    int height = 0;
    do {
      height = std::max(height, groups[end++]->height);
    } while (end < groups.size() &&
             box_of(groups[end]->first).left - box_of(groups[end - 1]->end - 1).right < 3 * larger);
    if (4 * height >= 3 * larger) continue;
    int tall = 0, low = 0;
    for (size_t group = first; group < end; ++group) {
      for (int i = groups[group]->first; i < groups[group]->end; ++i) {
        const int letter = box_of(i).Height();
        tall += 8 * letter >= 7 * height;
        low += 5 * letter < 4 * height && 2 * letter > height;
      }
    }
    if (std::min(tall, low) < kFewest) continue;
    for (size_t group = first; group < end; ++group) smaller.push_back(groups[group]);
  }
  return smaller;
}

// What stands between two groups belongs to the nearer.
void ShareOthers(Characters& characters, const EngineVector<Group>& groups) {
  const auto at = [&](int i) -> Character& { return characters[static_cast<size_t>(i)]; };
  for (size_t next = 0; next <= groups.size(); ++next) {
    const bool has_previous = next > 0, has_next = next < groups.size();
    int first = has_previous ? groups[next - 1].end : 0;
    int end = has_next ? groups[next].first : static_cast<int>(characters.size());
    while (first < end) {
      if (!has_next || (has_previous && at(first).box.left - at(first - 1).box.right <=
                                            at(end).box.left - at(end - 1).box.right)) {
        at(first).typed.type = at(first - 1).typed.type;
        ++first;
      } else {
        at(end - 1).typed.type = at(end).typed.type;
        --end;
      }
    }
  }
}

// Returns how many sizes there are.
int FindSizes(Characters& characters) {
  const EngineVector<Group> groups = FindGroups(characters);
  EngineVector<const Group*> left;
  for (const Group& group : groups) left.push_back(&group);
  int sizes = 0;
  while (!left.empty()) {
    int height = 0;
    for (const Group* group : left) height = std::max(height, group->height);
    EngineVector<const Group*> smaller;
    for (const Group* group : left) {
      if (16 * group->height < 9 * height) smaller.push_back(group);
    }
    if (!IsSmallType(characters, smaller, height)) {
      smaller = GroupsOfSmallerColumns(characters, left, height);
    }
    for (const Group* group : left) {
      for (int i = group->first; i < group->end; ++i) {
        characters[static_cast<size_t>(i)].typed.type = sizes;
      }
    }
    ++sizes;
    left = smaller;
  }
  if (sizes > 1) ShareOthers(characters, groups);
  return std::max(sizes, 1);
}

// --- Typed words ---

// From a character to the next one. All misfits are negative logarithms of likelihoods.
struct Step {
  bool IsAtMark() const { return starts_at_mark || ends_at_mark; }

  double in_prose = 0;   // how badly the white between both suits prose
  double at_change = 0;  // where a typed word begins or ends
  bool may_be_typed = false;
  bool starts_at_mark = false, ends_at_mark = false;
  bool are_figures = false;  // what it begins and ends at may be some
  int brackets = 0;
};

double CentreOf(const Rect& box) {
  return (box.left + box.right) / 2.0;
}

// Letters that touch take a place each. Returns how many places the middles of the first and the
// last one lie from the centre.
double ReachOf(const Rect& box, double pitch) {
  return std::max(std::ceil(box.Width() / pitch - 1.0 / 8) - 1, 0.0) / 2;
}

constexpr double kBlanksAreRarer = 1.5, kColumnsPart = 3.5, kTypeChanges = 1.5;
constexpr double kMostPlaces = 3;  // farther apart stand columns, which say nothing of a pitch

// As parts of the height, as all whites.
constexpr double kWhiteSpread = 0.09, kBlank = 0.36, kBlankSpread = 0.12;

bool IsBracket(const Rect& box, int height) {
  return box.Height() >= height && 5 * box.Width() <= 2 * box.Height();
}

// A comma, a quote, a dash or a bracket.
bool IsMark(const Rect& box, int height) {
  return 9 * box.Height() < 4 * height || 3 * box.Width() <= box.Height() || IsBracket(box, height);
}

// A full stop between letters. Nobody puts a blank before one, but typed ones have white on both
// sides, as in "main.cpp".
bool IsInnerDot(std::span<const Character> characters, size_t at) {
  if (at + 1 == characters.size()) return false;
  const Rect &before = characters[at - 1].box, &dot = characters[at].box;
  return 3 * dot.Height() < std::min(before.Height(), characters[at + 1].box.Height()) &&
         3 * (dot.bottom - before.top) > 2 * before.Height();
}

// The point or the comma of "2,80".
bool IsInnerPoint(std::span<const Character> characters, size_t at) {
  if (at + 1 == characters.size()) return false;
  const Rect &before = characters[at - 1].box, &mark = characters[at].box;
  return 9 * mark.Height() < 5 * std::min(before.Height(), characters[at + 1].box.Height()) &&
         3 * (mark.bottom - before.top) > 2 * before.Height();
}

// What stands between letters of prose. Wide letters of typed words leave as little, and narrow
// ones more. Only where characters stand alone as words, there is much white everywhere.
double UsualWhite(EngineVector<double> whites) {
  constexpr double kWidest = 0.37;
  if (whites.empty()) return 0;
  std::sort(whites.begin(), whites.end());
  return std::min(whites[whites.size() / 2], std::max(kWidest, whites[whites.size() / 4]));
}

Step StepTo(const Character& next, const Character& previous, double white, double usual,
            int height, bool is_inner_dot) {
  constexpr double kLettersTouch = 2.5, kIsStray = 5, kAtMark = 2, kWithinWord = 3, kBeforeDot = 3;
  const auto misfit = [white](double expected, double spread) {
    const double miss = (white - expected) / spread;
    return miss * miss / 2;
  };
  const double before_dot = is_inner_dot ? kBeforeDot : 0;
  const double as_blank = misfit(usual + kBlank, kBlankSpread) + kBlanksAreRarer + before_dot;
  const bool is_blank = white > usual + kBlank / 2;
  // A larger type has another pitch.
  const bool is_larger = next.box.Height() > 2 * height || previous.box.Height() > 2 * height;
  Step step = {.may_be_typed = !is_larger,
               .starts_at_mark = IsMark(previous.box, height),
               .ends_at_mark = IsMark(next.box, height),
               .brackets = IsBracket(previous.box, height) + IsBracket(next.box, height)};
  const double as_other = white < usual
                              ? kLettersTouch
                              : (white > usual + kBlank ? kColumnsPart : kIsStray) + before_dot;
  step.in_prose = std::min({misfit(usual, kWhiteSpread), as_blank, as_other});
  const double change = is_blank ? kBlanksAreRarer : step.IsAtMark() ? kAtMark : kWithinWord;
  step.at_change = std::max(kTypeChanges + change, step.in_prose);  // it accounts for no odd white
  return step;
}

// From one character to another where all take places of one width.
struct PlaceStep {
  double Places() const { return whole + reach; }

  double whole;  // 0 between parts of one character
  double reach;  // more than 0 where letters touch
  double off;    // how far the other one stands beside its place
};
// `reach` is that of both, which the caller knows as it goes from one to the next.
PlaceStep StepInPlaces(const Character& from, const Character& to, double reach, double pitch) {
  const double places = (CentreOf(to.box) - CentreOf(from.box)) / pitch - reach;
  const double whole = std::floor(places + 0.5);
  if (whole < 1) return {0, 0, 0};
  return {whole, reach, places - whole};
}

class TypedWords {
 public:
  TypedWords(std::span<Character> characters, std::span<const Blob* const> blobs);

  // Gives the characters of typed words this type, and places. Returns the pitch, 0 without any.
  double Mark(KnownPitches& known_pitches, int type);

 private:
  // The likeliest way to tell typed words of one pitch from prose.
  struct Fit {
    double gain = 0;  // how much likelier it is than that all is prose, as a logarithm
    double pitch = 0;
    EngineVector<bool> is_typed;  // each character
  };

  void MeasureHeight();
  int FigureHeight() const;
  std::optional<Fit> FitTo(double pitch, double rarely_by_chance, double least_gain,
                           bool is_known) const;
  Fit FindFit(const KnownPitches& known_pitches) const;
  double MisfitInPlaces(const Step& step, const PlaceStep& places, double pitch) const;
  bool HasLettersSideBySide(const Fit& fit) const;
  void Place(size_t first, size_t end, double pitch, int type, KnownPitches& known_pitches);

  const std::span<Character> characters_;
  EngineVector<Step> steps_;  // to each character; that to the first one says nothing
  int height_ = 0;            // of tall letters
  bool is_amount_ = false;    // "2.80", whose point takes as much room as a figure or much less
};

TypedWords::TypedWords(std::span<Character> characters, std::span<const Blob* const> blobs)
    : characters_(characters), steps_(1) {
  constexpr size_t kLongestAmount = 10;
  MeasureHeight();
  const double width = CurrentResolution().Columns(height_);
  EngineVector<double> whites(1);
  for (size_t i = 1; i < characters.size(); ++i) {
    const auto last = static_cast<size_t>(characters[i - 1].end) - 1;
    const auto first = static_cast<size_t>(characters[i].first);
    whites.push_back(WhiteBetween({blobs[last], blobs[first]}, width));
  }
  const double usual = UsualWhite({whites.begin() + 1, whites.end()});
  const int figure = FigureHeight();
  const auto may_be_figure = [figure](const Rect& box) {  // or several that touch
    return figure > 0 && 8 * box.Height() >= 7 * figure;
  };
  for (size_t i = 1; i < characters.size(); ++i) {
    const Character &previous = characters[i - 1], &next = characters[i];
    steps_.push_back(StepTo(next, previous, whites[i], usual, height_, IsInnerDot(characters, i)));
    steps_.back().are_figures = may_be_figure(previous.box) && may_be_figure(next.box);
    is_amount_ |= IsInnerPoint(characters, i);
  }
  // Figures are all as high. Other letters, and words that touch, are none.
  is_amount_ &= characters.size() <= kLongestAmount &&
                std::ranges::all_of(characters, [this](const Character& character) {
                  const Rect& box = character.box;
                  const bool is_figure = 8 * box.Height() >= 7 * height_;
                  return box.Width() <= height_ && (is_figure || 9 * box.Height() < 5 * height_);
                });
}

// Brackets are taller, and so is an initial. A drawing beside the text may have left more specks
// than there are letters.
void TypedWords::MeasureHeight() {
  EngineVector<int> heights;
  for (const Character& character : characters_) heights.push_back(character.box.Height());
  const auto is_speck = [least = CurrentResolution().min_char_height](int height) {
    return height < least;
  };
  if (!std::ranges::all_of(heights, is_speck)) std::erase_if(heights, is_speck);
  std::sort(heights.begin(), heights.end());
  const int highest = heights[heights.size() / 2] * 3 / 2;
  height_ = *(std::upper_bound(heights.begin(), heights.end(), highest) - 1);
}

// 0 where no small letters stand beside them: a line of capitals and figures has little else to
// tell whether it's typed.
int TypedWords::FigureHeight() const {
  EngineVector<int> tall;
  for (const Character& character : characters_) {
    if (4 * character.box.Height() > 3 * height_) tall.push_back(character.box.Height());
  }
  const int height = Median(tall);  // a J or a bracket is taller
  const auto is_small = [height](const Character& character) {
    return 2 * character.box.Height() > height && 8 * character.box.Height() < 7 * height;
  };
  return std::ranges::any_of(characters_, is_small) ? height : 0;
}

// Marks often stand to one side in their places. A comma of prose stands nearer to the letter
// before it, though what follows may keep the pitch by chance. Both of "][" may.
double TypedWords::MisfitInPlaces(const Step& step, const PlaceStep& places, double pitch) const {
  constexpr double kSpread = 0.055, kMarkSpread = 0.1, kNearMarkSpread = 0.07, kPixelSpread = 0.4;
  constexpr double kWidestAside = 0.18, kOfBracket = 0.09, kIsAside = 2.2;
  constexpr double kIsOff = 12, kIsBroken = 4, kTouches = 1;
  if (places.whole < 1) return kIsBroken;
  if (places.whole > kMostPlaces) return kColumnsPart;
  const bool is_near =
      (step.ends_at_mark && places.off < 0) || (step.starts_at_mark && places.off > 0);
  const double spread = is_near ? kNearMarkSpread : step.IsAtMark() ? kMarkSpread : kSpread;
  const double pixel = kPixelSpread / pitch;
  const double misfit = places.off * places.off / (2 * (spread * spread + pixel * pixel));
  // An r or a k may stand to one side, too.
  const double widest_aside = kWidestAside + step.brackets * kOfBracket;
  const double most = std::abs(places.off) < widest_aside ? kIsAside : kIsOff;
  return std::min(misfit, most) + (places.whole > 1 ? kBlanksAreRarer : 0) +
         (places.reach > 0 ? kTouches : 0);
}

// Nothing else proves a pitch: a figure and a mark have one wherever they stand, and have it again
// in each column of "7.2  3.2  9.6".
bool TypedWords::HasLettersSideBySide(const Fit& fit) const {
  for (size_t i = 1; i < fit.is_typed.size(); ++i) {
    const int gap = characters_[i].box.left - characters_[i - 1].box.right;
    if (fit.is_typed[i - 1] && fit.is_typed[i] && gap < kMostPlaces * fit.pitch &&
        !steps_[i].IsAtMark()) {
      return true;
    }
  }
  return false;
}

// None when it doesn't gain more than that. Nearly all types give their figures places of one
// width, so neighbouring ones speak for typed words only where letters of the page have kept the
// pitch, or where it is wider than print has it.
std::optional<TypedWords::Fit> TypedWords::FitTo(double pitch, double rarely_by_chance,
                                                 double least_gain, bool is_known) const {
  constexpr double kWidestOfPrint = 0.9;  // of the height
  const bool may_be_figures_of_print =
      !is_known && pitch < kWidestOfPrint * CurrentResolution().Columns(height_);
  // The least misfit up to a character that is set in prose, and to one that is typed.
  double in_prose = 0, typed = 0, all_prose = 0;
  // Whether the likeliest way to either begins with a change before it.
  EngineVector<std::pair<bool, bool>> changes(steps_.size());
  double reach_before = ReachOf(characters_[0].box, pitch);
  for (size_t i = 1; i < steps_.size(); ++i) {
    const Step& step = steps_[i];
    const double reach = ReachOf(characters_[i].box, pitch);
    const PlaceStep places =
        StepInPlaces(characters_[i - 1], characters_[i], reach_before + reach, pitch);
    double placed = step.may_be_typed ? MisfitInPlaces(step, places, pitch) - rarely_by_chance
                                      : std::numeric_limits<double>::infinity();
    const bool are_columns = places.whole > kMostPlaces;
    const double at_change = are_columns ? step.in_prose + kTypeChanges : step.at_change;
    const bool may_be_print = may_be_figures_of_print && step.are_figures && places.whole < 2;
    if (may_be_print || are_columns) placed = std::max(placed, step.in_prose);
    reach_before = reach;
    const double to_prose = typed + at_change, to_typed = in_prose + at_change;
    all_prose += step.in_prose;
    in_prose += step.in_prose;
    typed += placed;
    changes[i] = {to_prose < in_prose, to_typed < typed};
    in_prose = std::min(in_prose, to_prose);
    typed = std::min(typed, to_typed);
  }
  const double gain = all_prose - std::min(in_prose, typed);
  if (gain <= least_gain) return std::nullopt;
  Fit fit{gain, pitch, EngineVector<bool>(characters_.size())};
  bool is_typed = typed < in_prose;
  for (size_t i = characters_.size(); i-- > 0;) {
    fit.is_typed[i] = is_typed;
    if (is_typed ? changes[i].second : changes[i].first) is_typed = !is_typed;
  }
  if (!is_known && !is_amount_ && !HasLettersSideBySide(fit)) return std::nullopt;
  return fit;
}

TypedWords::Fit TypedWords::FindFit(const KnownPitches& known_pitches) const {
  constexpr double kNarrowest = 0.5, kWidest = 1.15, kFactor = 1.03;  // of the height
  constexpr double kSure = 6, kSureOfAmount = 1, kSureOfKnown = 2;
  constexpr double kRarelyByChance = 0.5, kRarelyWhereMuchIsTyped = 0.8;
  constexpr int kMuch = 40;  // characters
  Fit best;
  double most = 0;
  const auto try_pitch = [&](double pitch, double rarely_by_chance, double least_gain,
                             bool is_known = false) {
    std::optional<Fit> fit = FitTo(pitch, rarely_by_chance, most + least_gain, is_known);
    if (!fit) return;
    most = fit->gain - least_gain;
    best = *std::move(fit);
  };
  for (const auto& [pitch, characters] : known_pitches.list) {
    if (characters == 0) continue;
    try_pitch(pitch, characters < kMuch ? kRarelyByChance : kRarelyWhereMuchIsTyped, kSureOfKnown,
              true);
  }
  const double width = CurrentResolution().Columns(height_);
  for (double pitch = kNarrowest * width; pitch < kWidest * width; pitch *= kFactor) {
    try_pitch(pitch, kRarelyByChance, is_amount_ ? kSureOfAmount : kSure);
  }
  return best;
}

double TypedWords::Mark(KnownPitches& known_pitches, int type) {
  const Fit fit = FindFit(known_pitches);
  if (fit.pitch == 0) return 0;
  for (size_t first = 0, end = 0; first < fit.is_typed.size(); first = end) {
    end = first + 1;
    if (!fit.is_typed[first]) continue;
    while (end < fit.is_typed.size() && fit.is_typed[end]) ++end;
    Place(first, end, fit.pitch, type, known_pitches);
  }
  return fit.pitch;
}

// The middles of the places lie on the line through the centres that fits best.
void TypedWords::Place(size_t first, size_t end, double pitch, int type,
                       KnownPitches& known_pitches) {
  EngineVector<double> places = {ReachOf(characters_[first].box, pitch)};
  double count = 0, place_sum = 0, centres = 0, place_squares = 0, products = 0;
  for (size_t i = first; i < end; ++i) {
    if (i > first) {
      const Character &before = characters_[i - 1], &here = characters_[i];
      const double reach = ReachOf(before.box, pitch) + ReachOf(here.box, pitch);
      places.push_back(places.back() + StepInPlaces(before, here, reach, pitch).Places());
    }
    const double place = places.back(), centre = CentreOf(characters_[i].box);
    ++count;
    place_sum += place;
    centres += centre;
    place_squares += place * place;
    products += place * centre;
  }
  constexpr int kEnoughPlaces = 6;
  double own_pitch = pitch;
  if (places.back() >= kEnoughPlaces) {
    own_pitch =
        (count * products - place_sum * centres) / (count * place_squares - place_sum * place_sum);
  }
  known_pitches.Add(own_pitch, static_cast<int>(count));
  const double first_centre = (centres - own_pitch * place_sum) / count;
  const TypedPlaces typed{own_pitch, first_centre - (own_pitch - 1) / 2};
  for (size_t i = first; i < end; ++i) {
    const double reach = ReachOf(characters_[i].box, own_pitch);
    characters_[i].typed = {type,
                            typed,
                            {static_cast<int>(std::lround(places[i - first] - reach)),
                             static_cast<int>(std::lround(places[i - first] + reach)) + 1}};
  }
}

// Marks the characters of this size that stand in typed words with `type`. The dots of a leader
// keep a pitch, too, but say nothing of letters.
double MarkTypedWords(Characters& characters, std::span<const Blob* const> blobs,
                      KnownPitches& known_pitches, int size, int type) {
  const auto others = std::ranges::stable_partition(characters, [=](const Character& letter) {
    return letter.typed.type == size &&
           (blobs[static_cast<size_t>(letter.first)]->flags & kBlobLeader) == 0;
  });
  const std::span letters(characters.begin(), others.begin());
  const double pitch = letters.empty() ? 0 : TypedWords(letters, blobs).Mark(known_pitches, type);
  std::ranges::sort(characters, {}, &Character::first);
  return pitch;
}

void AddBlobs(const Characters& characters, LineTypes& types) {
  for (const Character& character : characters) {
    for (int i = character.first; i < character.end; ++i) {
      types.blobs.push_back(character.typed);
    }
  }
}

}  // namespace

void KnownPitches::Add(double pitch, int characters) {
  constexpr double kSame = 0.01;
  auto known = std::ranges::find_if(
      list, [pitch](const Known& other) { return std::abs(other.pitch - pitch) < kSame * pitch; });
  if (known == list.end()) {
    known = list.end() - 1;
    *known = {};
  }
  const int sum = known->characters + characters;
  *known = {(known->pitch * known->characters + pitch * characters) / sum, sum};
  std::ranges::stable_sort(list, std::greater(), &Known::characters);
}

LineTypes FindLineTypes(std::span<const Blob* const> blobs, KnownPitches& known_pitches) {
  Characters characters = FindCharacters(blobs);
  LineTypes types;
  const int sizes = FindSizes(characters);
  types.pitches.resize(static_cast<size_t>(sizes));
  for (int size = 0; size < sizes; ++size) {
    const auto typed = static_cast<int>(types.pitches.size());
    const double pitch = MarkTypedWords(characters, blobs, known_pitches, size, typed);
    if (pitch > 0) types.pitches.push_back(pitch);
  }
  AddBlobs(characters, types);
  return types;
}

LineTypes PlaceTypedLine(std::span<const Blob* const> blobs, const TypedPlaces& places) {
  Characters characters = FindCharacters(blobs);
  for (Character& character : characters) {
    character.typed = {0, places, places.Of(character.box.left, character.box.right)};
  }
  LineTypes types;
  types.pitches.push_back(places.pitch);
  AddBlobs(characters, types);
  return types;
}

TypedPlaces PlacesOfTypedLine(const LineTypes& types) {
  const double pitch = types.pitches.back();
  const auto typed = static_cast<int>(types.pitches.size()) - 1;
  const bool is_whole = pitch > 0 && std::ranges::all_of(types.blobs, [typed](const TypedBlob& b) {
                          return b.type == typed;
                        });
  return is_whole ? TypedPlaces{pitch, types.blobs.front().places.start} : TypedPlaces{};
}

bool GoesOnInPlaces(std::span<const Blob* const> blobs, const TypedPlaces& above) {
  constexpr size_t kFew = 8;
  constexpr double kAgreement = 0.85;        // 1 when each stands in the middle of its place
  constexpr double kWidestCharacter = 1.15;  // in places
  if (above.IsNone()) return false;
  const Characters characters = FindCharacters(blobs);
  if (characters.size() >= kFew) return false;
  const auto is_larger = [&above](const Character& character) {
    return character.box.Width() > kWidestCharacter * above.pitch;
  };
  if (2 * std::ranges::count_if(characters, is_larger) > std::ssize(characters)) return false;
  double sum = 0;
  for (const Character& character : characters) {
    const double place = (CentreOf(character.box) - above.start) / above.pitch;
    sum -= std::cos(2 * std::numbers::pi * place);
  }
  return sum > kAgreement * static_cast<double>(characters.size());
}

}  // namespace dorvane
