#include "engine/words/type_runs.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/lines/recognition_resolution.h"

// Sizes are told apart by the tallest letters of each group, since low ones are in any size half as
// high. Then those letters are looked for whose centres keep a pitch, though the gaps between them
// don't keep a width.

namespace dorvane {
namespace {

// Blobs that stand above one another, as a letter and its accent.
struct Character {
  Rect box;
  int first;  // blob
  int end;
  int type = 0;
  int left = 0;  // of its place, with a fixed pitch
  int right = 0;
};
using Characters = EngineVector<Character>;

Characters FindCharacters(const EngineVector<Rect>& blobs) {
  Characters characters;
  for (int i = 0; i < static_cast<int>(blobs.size()); ++i) {
    const Rect& box = blobs[static_cast<size_t>(i)];
    if (!characters.empty()) {
      Character& last = characters.back();
      const int shared = last.box.right - box.left + 1;
      if (2 * shared > std::min(box.Width(), last.box.Width())) {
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

// A comma and the quote behind it are marks of one word, but share no row.
bool AreNeighbours(const Rect& letter, const Rect& next) {
  return 2 * (next.left - letter.right) <= std::min(letter.Height(), next.Height()) &&
         letter.top <= next.bottom && next.top <= letter.bottom;
}

EngineVector<Group> FindGroups(const Characters& characters) {
  constexpr int kFewestLetters = 3;
  const int least_height = CurrentResolution().min_char_height;
  EngineVector<Group> groups;
  const auto drop_short = [&groups] {
    if (!groups.empty() && groups.back().letters < kFewestLetters) groups.pop_back();
  };
  const Character* previous = nullptr;  // letter
  for (int i = 0; i < static_cast<int>(characters.size()); ++i) {
    const Character& character = characters[static_cast<size_t>(i)];
    const int height = character.box.Height();
    if (height < least_height) continue;
    const bool goes_on = previous != nullptr && AreNeighbours(previous->box, character.box);
    previous = &character;
    if (!goes_on) {
      drop_short();
      groups.push_back({i, i, 0, 0});
    }
    Group& group = groups.back();
    group.end = i + 1;
    group.height = std::max(group.height, height);
    ++group.letters;
  }
  drop_short();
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
        at(first).type = at(first - 1).type;
        ++first;
      } else {
        at(end - 1).type = at(end).type;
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
    if (!IsSmallType(characters, smaller, height)) smaller.clear();
    for (const Group* group : left) {
      for (int i = group->first; i < group->end; ++i) {
        characters[static_cast<size_t>(i)].type = sizes;
      }
    }
    ++sizes;
    left = smaller;
  }
  if (sizes > 1) ShareOthers(characters, groups);
  return std::max(sizes, 1);
}

// --- Pitches ---

// Characters in a row whose centres lie one pitch apart, or two where there is a space.
struct PitchRun {
  int first = 0;  // character
  int end = 0;
  int steps = 0;  // of one pitch

  // How much likelier it is that the centres were to keep the pitch than that the gaps were to keep
  // a width, as a logarithm.
  double likelihood = 0;
};

double CentreOf(const Rect& box) {
  return (box.left + box.right) / 2.0;
}

// Letters that touch take a place each. Returns how many places the middles of the first and the
// last one lie from the centre.
double ReachOf(const Rect& box, double pitch) {
  return std::max(std::ceil(box.Width() / pitch - 1.0 / 8) - 1, 0.0) / 2;
}

// How many places further the next character stands; 0 when it keeps no pitch. Most keep none, and
// are asked at many pitches: what tells most is looked at first.
int StepsBetween(const Character& character, const Character& next, double pitch) {
  if (next.type != character.type) return 0;
  const double distance = CentreOf(next.box) - CentreOf(character.box);
  const double steps = std::floor(distance / pitch + 0.5);
  if (steps > 2 || 7 * std::abs(distance - steps * pitch) > pitch) return 0;
  const auto is_wide = [pitch](const Rect& box) { return ReachOf(box, pitch) > 0; };
  return is_wide(character.box) || is_wide(next.box) ? 0 : static_cast<int>(steps);
}

// A bar between spaces stands in the middle of its white, as in a place.
bool IsBar(const Rect& box) {
  return 8 * box.Width() < box.Height();
}

// Whether the page's typewriter print is known to have a pitch. If not, gaps of like letters in
// prose are as even.
enum class Pitch { kTried, kKnown };

PitchRun FindPitchRun(const Characters& characters, int first, double pitch, Pitch kind) {
  // How far centres miss a pitch and gaps their usual width, as parts of the pitch.
  constexpr double kPitchSpread = 0.03, kWidestGapSpread = 0.08;
  PitchRun run{first, first + 1};
  double misses = 0, gaps = 0, squares = 0, widest = 0;
  int spaces = 0;
  for (; run.end < static_cast<int>(characters.size()); ++run.end) {
    const Character& previous = characters[static_cast<size_t>(run.end) - 1];
    const Character& next = characters[static_cast<size_t>(run.end)];
    const int steps = StepsBetween(previous, next, pitch);
    if (steps == 0) break;
    const double miss = (CentreOf(next.box) - CentreOf(previous.box)) / pitch - steps;
    misses += miss * miss;
    if (steps > 1) {
      ++spaces;
      continue;
    }
    if (IsBar(previous.box) || IsBar(next.box)) continue;
    ++run.steps;
    const double gap = (next.box.left - previous.box.right) / pitch;
    gaps += gap;
    squares += gap * gap;
    widest = std::max(widest, gap);
  }
  if (run.steps < 2) return run;
  // In prose, the widest gap may be one between words.
  gaps -= widest;
  const double gap_misses = squares - widest * widest - gaps * gaps / (run.steps - 1);
  const double gap_spread = kind == Pitch::kKnown ? kWidestGapSpread
                                                  : std::clamp(std::sqrt(gap_misses / run.steps),
                                                               kPitchSpread, kWidestGapSpread);
  // And a space may have any width.
  const double any_width = std::sqrt(2 * std::numbers::pi) * kPitchSpread;
  run.likelihood = run.steps * std::log(gap_spread / kPitchSpread) - spaces * std::log(any_width) +
                   gap_misses / (2 * gap_spread * gap_spread) -
                   misses / (2 * kPitchSpread * kPitchSpread);
  return run;
}

// The places of a run's characters: their middles lie on the line through the centres that fits
// best.
class Places {
 public:
  Places(const Characters& characters, const PitchRun& run, double pitch) : pitch_(pitch) {
    double count = 0, places = 0, centres = 0, place_squares = 0, products = 0;
    int place = 0;
    for (int i = run.first; i < run.end; ++i) {
      const Character& character = characters[static_cast<size_t>(i)];
      if (i > run.first) {
        place += StepsBetween(characters[static_cast<size_t>(i) - 1], character, pitch);
      }
      const double centre = CentreOf(character.box);
      ++count;
      places += place;
      centres += centre;
      place_squares += place * place;
      products += place * centre;
    }
    constexpr int kEnoughPlaces = 6;
    if (place >= kEnoughPlaces) {
      pitch_ = (count * products - places * centres) / (count * place_squares - places * places);
    }
    start_ = (centres - pitch_ * places) / count;
  }

  // Whether the character stands in its places, though less exactly than those of the run.
  bool Holds(const Character& character) const {
    const double reach = ReachOf(character.box, pitch_);
    // A wide letter of prose, as a Ж, ends before the middle of a second place.
    const bool touches = character.box.Width() >= (2 * reach + 0.5) * pitch_;
    return (reach == 0 || touches) &&
           4 * std::abs(CentreOf(character.box) - MiddleOfPlaces(character)) <= pitch_;
  }

  void Put(Character& character) const {
    const double middle = MiddleOfPlaces(character);
    const double half_width = (ReachOf(character.box, pitch_) + 0.5) * pitch_;
    character.left = static_cast<int>(std::lround(middle - half_width));
    character.right = static_cast<int>(std::lround(middle + half_width));
  }

 private:
  double MiddleOfPlaces(const Character& character) const {
    const double reach = ReachOf(character.box, pitch_);
    const double first = std::round((CentreOf(character.box) - start_) / pitch_ - reach);
    return start_ + (first + reach) * pitch_;
  }

  double pitch_;
  double start_;
};

// Where the word that a run stands in begins and ends. In prose that keeps the pitch by chance,
// letters beside the run reach into its places, and there is no such word.
class PlacedWord {
 public:
  PlacedWord(const Characters& characters, const PitchRun& run, double pitch)
      : characters_(characters), places_(characters, run, pitch), pitch_(pitch) {
    first_ = FindEdge(run.first, run.end - 1, -1);
    last_ = FindEdge(run.end - 1, run.first, 1);
  }

  bool IsFound() const { return first_ != kNone && last_ != kNone && first_ + 1 < last_; }
  int first() const { return first_; }
  int last() const { return last_; }
  const Places& places() const { return places_; }

 private:
  static constexpr int kNone = -1;

  const Character& At(int i) const { return characters_[static_cast<size_t>(i)]; }
  bool IsInLine(int i) const { return i >= 0 && i < static_cast<int>(characters_.size()); }

  // A space sets the word apart from prose. Behind the run, letters may stand less exactly in their
  // places; before the space, a letter or two of prose may keep the pitch by chance.
  int FindEdge(int edge, int other_edge, int outwards) const {
    constexpr int kByChance = 3;
    const auto is_set_apart = [&](int i) {
      return WhiteBeside(i, outwards) > pitch_ * 3 / 10 && !IsMarkBeside(i, i + outwards);
    };
    int outer = edge;
    while (!is_set_apart(outer) && IsInLine(outer + outwards) &&
           IsBeside(At(outer), At(outer + outwards))) {
      outer += outwards;
    }
    if (is_set_apart(outer)) return outer;
    const int innermost = edge - outwards * std::min(kByChance, std::abs(edge - other_edge));
    for (int i = edge; i != innermost; i -= outwards) {
      if (is_set_apart(i) && StepsAlong(i, i + outwards) < 2) return i;
    }
    for (const int i : {outer, edge}) {
      if (WhiteBeside(i, outwards) > -pitch_ / 10) return i;
    }
    return kNone;
  }

  int StepsAlong(int i, int next) const {
    return StepsBetween(At(std::min(i, next)), At(std::max(i, next)), pitch_);
  }

  bool IsBeside(const Character& character, const Character& next) const {
    const double places = ReachOf(character.box, pitch_) + ReachOf(next.box, pitch_) + 1.5;
    return places_.Holds(next) &&
           std::abs(CentreOf(next.box) - CentreOf(character.box)) < places * pitch_;
  }

  // Marks, such as a comma or a quote, fill little of their places.
  bool IsMarkBeside(int i, int next) const {
    if (!IsInLine(next) || !IsBeside(At(i), At(next))) return false;
    const double distance = std::abs(CentreOf(At(next).box) - CentreOf(At(i).box));
    if (5 * std::abs(distance - pitch_) > pitch_) return false;
    const bool is_lower = At(next).box.Height() < At(i).box.Height();
    const Rect &mark = At(is_lower ? next : i).box, &letter = At(is_lower ? i : next).box;
    const int middle = (letter.top + letter.bottom) / 2;
    return mark.top > middle || mark.bottom < middle;
  }

  // From the character's place to the next ink.
  double WhiteBeside(int i, int outwards) const {
    if (!IsInLine(i + outwards)) return pitch_;
    const Rect& next = At(i + outwards).box;
    Character character = At(i);
    places_.Put(character);
    return outwards > 0 ? next.left - character.right : character.left - next.right;
  }

  const Characters& characters_;
  const Places places_;
  const double pitch_;
  int first_ = kNone;
  int last_ = kNone;
};

double PitchLikelihood(const Characters& characters, double pitch, Pitch kind) {
  const int fewest_steps = kind == Pitch::kKnown ? 2 : 4;
  double likelihood = 0;
  for (int i = 0; i < static_cast<int>(characters.size());) {
    const PitchRun run = FindPitchRun(characters, i, pitch, kind);
    if (run.steps >= fewest_steps && run.likelihood > 0 &&
        PlacedWord(characters, run, pitch).IsFound()) {
      likelihood += run.likelihood;
    }
    i = run.end;
  }
  return likelihood;
}

// The pitch that most speaks for; 0 without one. A few characters are enough for one that the page
// is known to have.
double FindPitch(const Characters& characters, double& known) {
  constexpr double kSure = 6, kLikely = 2;
  int height = 0;
  for (const Character& character : characters) height = std::max(height, character.box.Height());
  double best = 0, most = kSure;
  for (double pitch = height / 3.0; pitch < height * 1.5; pitch += 0.5) {
    const double likelihood = PitchLikelihood(characters, pitch, Pitch::kTried);
    if (likelihood <= most) continue;
    most = likelihood;
    best = pitch;
  }
  if (best > 0) return known = best;
  const bool is_known = known > 0 && PitchLikelihood(characters, known, Pitch::kKnown) > kLikely;
  return is_known ? known : 0;
}

void MarkFixedPitch(Characters& characters, double pitch, int type) {
  for (int i = 0; i < static_cast<int>(characters.size());) {
    const PitchRun run = FindPitchRun(characters, i, pitch, Pitch::kKnown);
    i = run.end;
    if (run.likelihood <= 0) continue;
    const PlacedWord word(characters, run, pitch);
    if (!word.IsFound()) continue;
    for (int k = word.first(); k <= word.last(); ++k) {
      Character& character = characters[static_cast<size_t>(k)];
      word.places().Put(character);
      character.type = type;
    }
    i = std::max(word.last() + 1, run.first + 1);
  }
}

void AddBlobs(const Characters& characters, LineTypes& types) {
  for (const Character& character : characters) {
    for (int i = character.first; i < character.end; ++i) {
      types.blobs.push_back({character.type, character.left, character.right});
    }
  }
}

}  // namespace

LineTypes FindLineTypes(const EngineVector<Rect>& blobs, double& known_pitch) {
  Characters characters = FindCharacters(blobs);
  LineTypes types;
  types.pitches.resize(static_cast<size_t>(FindSizes(characters)));
  const double pitch = FindPitch(characters, known_pitch);
  if (pitch > 0) {
    MarkFixedPitch(characters, pitch, static_cast<int>(types.pitches.size()));
    types.pitches.push_back(pitch);
  }
  AddBlobs(characters, types);
  return types;
}

LineTypes PlaceTypedLine(const EngineVector<Rect>& blobs, const TypedPlaces& places) {
  Characters characters = FindCharacters(blobs);
  for (Character& character : characters) {
    const PlaceRange range = places.Of(character.box.left, character.box.right);
    character.left = static_cast<int>(std::lround(places.LeftEdge(range.first)));
    character.right = static_cast<int>(std::lround(places.LeftEdge(range.end)));
  }
  LineTypes types;
  types.pitches.push_back(places.pitch);
  AddBlobs(characters, types);
  return types;
}

}  // namespace dorvane
