#include "engine/words/type_runs.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/word_white.h"

// Sizes are told apart by the tallest letters of each group, since low ones are in any size half as
// high. Then those letters are looked for whose centres keep a pitch, though the gaps between them
// don't keep a width.

namespace dorvane {
namespace {

// Blobs that stand above one another, as a letter and its accent, and the strokes of a quote.
struct Character {
  Rect box;
  int first;  // blob
  int end;
  int type = 0;
  int left = 0;  // of its place, with a fixed pitch
  int right = 0;
};
using Characters = EngineVector<Character>;

bool IsMuchLower(const Rect& letter, const Rect& mark) {
  return letter.Height() > mark.Height() && letter.MiddleY() > mark.bottom;
}

// Whether the second stroke of a quote is at this place.
bool EndsQuote(std::span<const Blob* const> blobs, size_t at) {
  if (at == 0) return false;
  const Rect &first = blobs[at - 1]->box, &second = blobs[at]->box;
  const bool are_alike =
      std::abs(first.top - second.top) <= 1 && std::abs(first.bottom - second.bottom) <= 1;
  return are_alike && second.left - first.right < second.Height() &&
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

// --- Typed words ---

// How far a character stands from the one before it, and how well that suits prose. All misfits are
// negative logarithms of likelihoods.
struct Step {
  double distance;  // from centre to centre, in pixels
  double in_prose;
  double at_change;  // where a typed word begins or ends
  bool may_be_typed;
};

double CentreOf(const Rect& box) {
  return (box.left + box.right) / 2.0;
}

// Letters that touch take a place each. Returns how many places the middles of the first and the
// last one lie from the centre.
double ReachOf(const Rect& box, double pitch) {
  return std::max(std::ceil(box.Width() / pitch - 1.0 / 8) - 1, 0.0) / 2;
}

constexpr double kBlanksAreRarer = 1.5, kColumnsPart = 3.5;

// As parts of the height, as all whites.
constexpr double kWhiteSpread = 0.09, kBlank = 0.36, kBlankSpread = 0.12;

// One of the two is a comma, a quote, a dash ...
bool IsMarkBeside(const Rect& a, const Rect& b) {
  return 2 * std::min(a.Height(), b.Height()) <= std::max(a.Height(), b.Height());
}

Step StepTo(const Character& next, const Character& previous, double white, double usual) {
  constexpr double kLettersTouch = 2.5, kIsStray = 5, kTypeChanges = 1.5, kAtMark = 2,
                   kWithinWord = 3;
  const auto misfit = [white](double expected, double spread) {
    const double miss = (white - expected) / spread;
    return miss * miss / 2;
  };
  const double as_blank = misfit(usual + kBlank, kBlankSpread) + kBlanksAreRarer;
  const bool is_blank = white > usual + kBlank / 2;
  const double as_other = white < usual            ? kLettersTouch
                          : white > usual + kBlank ? kColumnsPart
                                                   : kIsStray;
  return {.distance = CentreOf(next.box) - CentreOf(previous.box),
          .in_prose = std::min({misfit(usual, kWhiteSpread), as_blank, as_other}),
          .at_change = kTypeChanges + (is_blank                               ? kBlanksAreRarer
                                       : IsMarkBeside(previous.box, next.box) ? kAtMark
                                                                              : kWithinWord),
          .may_be_typed = next.type == previous.type};
}

// In places of one width, by how many the next character stands further; 0 in a broken one.
struct PlaceStep {
  double places;
  double misfit;
};
PlaceStep StepInPlaces(const Character& previous, const Character& next, double distance,
                       double pitch) {
  constexpr double kSpread = 0.055, kMarkSpread = 0.085, kPixelSpread = 0.4, kIsOff = 12,
                   kIsBroken = 4, kTouches = 1;
  constexpr double kRarelyByChance = 0.4;
  const double reach = ReachOf(previous.box, pitch) + ReachOf(next.box, pitch);
  const double places = distance / pitch - reach;
  const double whole = std::floor(places + 0.5);
  const bool is_mark = IsMarkBeside(previous.box, next.box);
  if (whole < 1) return {0, kIsBroken};
  if (whole > 3) return {whole + reach, kColumnsPart};
  const double miss =
      (places - whole) / std::hypot(is_mark ? kMarkSpread : kSpread, kPixelSpread / pitch);
  return {whole + reach, std::min(miss * miss / 2, kIsOff) + (whole > 1 ? kBlanksAreRarer : 0) +
                             (reach > 0 ? kTouches : 0) - kRarelyByChance};
}

class TypedWords {
 public:
  TypedWords(Characters& characters, std::span<const Blob* const> blobs);

  // Returns their pitch, 0 without any.
  double Find(double& known_pitch);

  // Gives the characters of typed words this type, and places.
  void Mark(double pitch, int type);

 private:
  double GainAt(double pitch, EngineVector<bool>* is_typed) const;
  void Place(size_t first, size_t end, double pitch, int type);

  Characters& characters_;
  EngineVector<Step> steps_;  // to each character; that to the first one says nothing
  double height_ = 0;
};

TypedWords::TypedWords(Characters& characters, std::span<const Blob* const> blobs)
    : characters_(characters), steps_(1) {
  EngineVector<int> heights;
  for (const Character& character : characters) heights.push_back(character.box.Height());
  std::sort(heights.begin(), heights.end());
  const int usual_height = heights[heights.size() / 2];
  for (const int height : heights) {
    if (2 * height <= 3 * usual_height) height_ = height;
  }
  EngineVector<double> whites(1);
  for (size_t i = 1; i < characters.size(); ++i) {
    const auto last = static_cast<size_t>(characters[i - 1].end) - 1;
    const auto first = static_cast<size_t>(characters[i].first);
    whites.push_back(WhiteBetween({blobs[last], blobs[first]}, height_));
  }
  EngineVector<double> sorted(whites.begin() + 1, whites.end());
  std::sort(sorted.begin(), sorted.end());
  // Wide letters of typed words leave as little white as those of prose do, and narrow ones more.
  // Only where characters stand alone as words, there is much white everywhere.
  constexpr double kWidestWhite = 0.37;  // that is usual in prose
  const size_t pairs = sorted.size();
  const double usual =
      pairs == 0 ? 0 : std::min(sorted[pairs / 2], std::max(kWidestWhite, sorted[pairs / 8]));
  for (size_t i = 1; i < characters.size(); ++i) {
    steps_.push_back(StepTo(characters[i], characters[i - 1], whites[i], usual));
  }
}

// How much likelier the line is with typed words than without. Of all ways to tell them from prose,
// the likeliest one counts.
double TypedWords::GainAt(double pitch, EngineVector<bool>* is_typed) const {
  struct Best {
    double prose, typed;
  };
  Best best{0, 0};
  double all_prose = 0;
  // Whether the likeliest way to each kind of character changes the type there.
  EngineVector<std::pair<bool, bool>> changes;
  for (size_t i = 1; i < steps_.size(); ++i) {
    const Step& step = steps_[i];
    all_prose += step.in_prose;
    const double placed =
        step.may_be_typed
            ? StepInPlaces(characters_[i - 1], characters_[i], step.distance, pitch).misfit
            : std::numeric_limits<double>::infinity();
    const double prose = best.prose + step.in_prose, to_prose = best.typed + step.at_change;
    const double typed = best.typed + placed, to_typed = best.prose + step.at_change;
    if (is_typed != nullptr) changes.push_back({to_prose < prose, to_typed < typed});
    best = {std::min(prose, to_prose), std::min(typed, to_typed)};
  }
  bool at_typed = best.typed < best.prose;
  if (is_typed != nullptr) {
    is_typed->assign(characters_.size(), false);
    for (size_t i = characters_.size(); i-- > 0;) {
      (*is_typed)[i] = at_typed;
      if (i > 0 && (at_typed ? changes[i - 1].second : changes[i - 1].first)) at_typed = !at_typed;
    }
  }
  return all_prose - std::min(best.prose, best.typed);
}

double TypedWords::Find(double& known_pitch) {
  constexpr double kNarrowest = 0.5, kWidest = 1.3, kFactor = 1.03;  // of the height
  constexpr double kSure = 6, kSureOfKnown = 2;
  double best = 0, most = 0;
  const auto try_pitch = [&](double pitch, double least) {
    const double gain = GainAt(pitch, nullptr) - least;
    if (gain <= most) return;
    most = gain;
    best = pitch;
  };
  if (known_pitch > 0) try_pitch(known_pitch, kSureOfKnown);
  for (double pitch = kNarrowest * height_; pitch < kWidest * height_; pitch *= kFactor) {
    try_pitch(pitch, kSure);
  }
  if (best > 0) known_pitch = best;
  return best;
}

void TypedWords::Mark(double pitch, int type) {
  EngineVector<bool> is_typed;
  GainAt(pitch, &is_typed);
  for (size_t first = 0, end = 0; first < is_typed.size(); first = end) {
    end = first + 1;
    if (!is_typed[first]) continue;
    while (end < is_typed.size() && is_typed[end]) ++end;
    Place(first, end, pitch, type);
  }
}

// The middles of the places lie on the line through the centres that fits best.
void TypedWords::Place(size_t first, size_t end, double pitch, int type) {
  EngineVector<double> places(1);
  double count = 0, place_sum = 0, centres = 0, place_squares = 0, products = 0;
  for (size_t i = first; i < end; ++i) {
    if (i > first) {
      places.push_back(
          places.back() +
          StepInPlaces(characters_[i - 1], characters_[i], steps_[i].distance, pitch).places);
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
  const double start = (centres - own_pitch * place_sum) / count;
  for (size_t i = first; i < end; ++i) {
    Character& character = characters_[i];
    const double middle = start + places[i - first] * own_pitch;
    const double half_width = (ReachOf(character.box, own_pitch) + 0.5) * own_pitch;
    character.left = static_cast<int>(std::lround(middle - half_width));
    character.right = static_cast<int>(std::lround(middle + half_width));
    character.type = type;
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

LineTypes FindLineTypes(std::span<const Blob* const> blobs, double& known_pitch) {
  Characters characters = FindCharacters(blobs);
  LineTypes types;
  types.pitches.resize(static_cast<size_t>(FindSizes(characters)));
  TypedWords typed(characters, blobs);
  const double pitch = typed.Find(known_pitch);
  if (pitch > 0) {
    typed.Mark(pitch, static_cast<int>(types.pitches.size()));
    types.pitches.push_back(pitch);
  }
  AddBlobs(characters, types);
  return types;
}

LineTypes PlaceTypedLine(std::span<const Blob* const> blobs, const TypedPlaces& places) {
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
