#include "engine/words/page/look_alike_judge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <functional>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/known_word.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/median.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "engine/words/page/look_alike_context.h"

namespace dorvane {
namespace {

// Characters that look alike. An i belongs to them when its dot has run into its stem.
constexpr std::string_view kFamilies[] = {"1Ili", "0Oo", "58SB"};
constexpr size_t kStrokes = 0, kRounds = 1, kTwins = 2;
constexpr size_t kMostForms = 4;
constexpr char kUndottedI = 'i';

// Other alphabets have round letters of their own.
std::string_view FormsOf(size_t family) {
  if (family != kRounds) return kFamilies[family];
  switch (StatusGet(StatusWord::kCodePage)) {
    case kCyrillicCodePage:
      return "0\xCE\xEE";
    case kGreekCodePage:
      return "0\xCF\xEF";
    default:
      return kFamilies[family];
  }
}

struct Place {
  size_t family, form;
};

std::optional<Place> PlaceOf(char reading) {
  for (size_t i = 0; i < std::size(kFamilies); ++i) {
    const size_t form = FormsOf(i).find(reading);
    if (form != std::string_view::npos) return Place{i, form};
  }
  return std::nullopt;
}

// --- Shapes ---

// How far the ink reaches to both sides of its stem's middle, from top to bottom, as parts of its
// height; and its height, as a part of small letters' (SetSizes).
constexpr size_t kBands = 8;
using Shape = std::array<float, 2 * kBands + 1>;

Shape ShapeOf(const Letter& letter, const Rect& box) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter, box);
  EngineVector<int> middles;
  for (size_t row = rows.size() / 3; row < rows.size() * 2 / 3; ++row) {
    if (rows[row].HasInk()) middles.push_back(rows[row].first + rows[row].last);
  }
  const float middle =
      middles.empty() ? static_cast<float>(box.MiddleX()) : static_cast<float>(Median(middles)) / 2;
  const auto height = static_cast<float>(rows.size());
  Shape shape{};
  std::array<float, kBands> counts{};
  for (size_t row = 0; row < rows.size(); ++row) {
    if (!rows[row].HasInk()) continue;
    const size_t band = row * kBands / rows.size();
    shape[2 * band] += (middle - static_cast<float>(rows[row].first)) / height;
    shape[2 * band + 1] += (static_cast<float>(rows[row].last) - middle) / height;
    ++counts[band];
  }
  for (size_t i = 0; i < 2 * kBands; ++i) shape[i] /= std::max(counts[i / 2], 1.0f);
  return shape;
}

// What a character's shape is compared with: others of its type, but none of words that read the
// same, as one that was misread would prove itself.
struct Origin {
  bool MayCompareWith(const Origin& other) const {
    return run != other.run && is_typed == other.is_typed;
  }

  size_t run;     // the same for all that read the same, but for their case
  bool is_typed;  // by a typewriter, whose l has a foot as a 1
};

struct ProvenShape {
  Shape shape;
  Origin origin;
};
using ProvenForms = std::array<EngineVector<ProvenShape>, kMostForms>;

// In most faces without serifs an I and an l are the same bar, but small letters reach above
// capitals there.
struct Heights {
  void Add(float height) {
    ++count;
    sum += height;
    squares += height * height;
  }
  float Mean() const { return sum / count; }
  float Variance() const { return std::max(squares / count - Mean() * Mean(), 0.0f); }

  float count = 0, sum = 0, squares = 0;
};

struct TypeHeights {
  Heights capitals, small;
};

// --- Words ---

struct Character {
  bool IsOf(size_t family) const { return place && place->family == family; }

  Rect box;
  char reading = 0;
  std::optional<Place> place = {};
  std::optional<Shape> shape = {};
  std::array<int, kMostForms> lead{};  // by how much the classifiers prefer the reading
};

// Letters and figures between two marks.
struct Run {
  size_t begin, end;  // its characters
  Origin origin;
};

struct Word {
  // Words are finished in no order, but judged as they are read.
  std::array<int32_t, 3> Order() const { return {line.top, line.left, box.left}; }

  int zone;
  Rect line, box;
  int32_t x_height;
  std::string text = {};
  size_t begin = 0;                         // in the text of the page
  EngineVector<Character> characters = {};  // none where nothing looks alike
  EngineVector<Run> runs = {};
};

struct {
  std::array<ProvenForms, std::size(kFamilies)> proven;
  std::array<std::array<size_t, kMostForms>, std::size(kFamilies)> seen;  // in known words
  std::array<EngineVector<TypeHeights>, 2> heights;  // typed or not, by the height of an x
  EngineVector<Word> words;
  std::string text;  // of all words, with blanks between them
} g_judge;
const ReadingState g_judge_state(g_judge);

// One of those that the letter reads as, if strokes touch.
Character CharacterOf(const WordChunk& word, const Letter& letter, size_t part) {
  constexpr int kLargestLead = 200;
  const std::string_view text = letter.Text();
  const Rect box = BoxOfPart(letter.box, part, text.size());
  Character character{.box = BoxOnPage(word, box), .reading = text[part]};
  const bool is_one_kind = text.find_first_not_of(text[0]) == text.npos;  // "ll"
  character.place = is_one_kind ? PlaceOf(character.reading) : std::nullopt;
  // Its dot makes an i, but a zero may have one, too.
  if (character.IsOf(kStrokes) && letter.piece_count > text.size()) character.place.reset();
  if (!character.place) return character;
  if (letter.HasInk()) character.shape = ShapeOf(letter, box);
  const std::string_view forms = FormsOf(character.place->family);
  for (size_t form = 0; form < forms.size(); ++form) {
    const Guess* guess = LetterFindGuess(letter, std::string(text.size(), forms[form]));
    const int lead = letter.guesses->confidence - (guess != nullptr ? guess->confidence : 0);
    character.lead[form] = std::min(lead, kLargestLead);
  }
  return character;
}

// Of letters that stand on the baseline and are flat at their tops. Lines of one size differ by a
// pixel.
void NoteHeight(const Letter& letter, int32_t x_height, bool is_typed) {
  constexpr std::string_view kCapitals = "ABDEFHKLMNPRTVWXYZ", kSmall = "bdhk";
  const std::string_view text = letter.Text();
  const bool is_capital = kCapitals.find(text) != text.npos;
  if (text.size() != 1 || (!is_capital && kSmall.find(text) == text.npos)) return;
  EngineVector<TypeHeights>& heights = g_judge.heights[is_typed];
  const auto size = static_cast<size_t>(std::max(x_height, 1));
  heights.resize(std::max(heights.size(), size + 2));
  for (TypeHeights& near : std::span(heights).subspan(size - 1, 3)) {
    (is_capital ? near.capitals : near.small).Add(static_cast<float>(letter.box.Height()));
  }
}

bool IsFigure(char character) {
  return CharClassTest(static_cast<uint8_t>(character), kDigit);
}

bool IsCapital(char character) {
  return CharClassTest(static_cast<uint8_t>(character), kCapital);
}

// A 1 alone may be an I, "11" may be "II", and "00" the end of "WOO".
bool IsNumber(std::string_view run) {
  const bool has_both = run.find('0') != run.npos && run.find('1') != run.npos;
  return std::ranges::all_of(run, IsFigure) &&
         (has_both || run.find_first_not_of("01") != run.npos);
}

// Numbers and words whose letters aren't all like others. The classifiers tell an S from a 5 well
// enough for that.
bool IsProof(std::span<const Character> run, std::string_view text) {
  const auto is_clear = [](const Character& c) { return !c.place || c.IsOf(kTwins); };
  return IsNumber(text) || (std::ranges::any_of(run, is_clear) && IsKnownWord(text));
}

void AddRun(Word& word, size_t begin, size_t end, bool is_typed) {
  if (begin == end) return;
  std::string text = word.text.substr(begin, end - begin);
  for (char& character : text) {
    if (character >= 'A' && character <= 'Z') character = static_cast<char>(character - 'A' + 'a');
  }
  word.runs.push_back({begin, end, {std::hash<std::string_view>()(text), is_typed}});
}

void AddProof(const Word& word, const Run& run) {
  constexpr size_t kEnough = 60, kShortestProof = 3, kMostLitres = 3;  // characters
  const size_t length = run.end - run.begin;
  const std::span<const Character> characters(&word.characters[run.begin], length);
  const std::string_view text = std::string_view(word.text).substr(run.begin, length);
  if (!IsProof(characters, text)) return;
  const bool may_end_in_litres =
      !run.origin.is_typed && IsNumber(text) && length <= kMostLitres;  // "51" or "5l"
  for (const Character& character : characters) {
    if (!character.shape) continue;
    if (character.IsOf(kTwins) && length < kShortestProof) continue;  // "MS" may be "M5"
    const auto [family, form] = *character.place;
    ++g_judge.seen[family][form];
    if (family == kStrokes && may_end_in_litres && &character == &characters.back()) continue;
    EngineVector<ProvenShape>& shapes = g_judge.proven[family][form];
    if (shapes.size() < kEnough) shapes.push_back({*character.shape, run.origin});
  }
}

// Lines without small letters take their capitals for such. Others of the page tell how high small
// letters are beside these.
int32_t XHeightOf(const Word& word, bool is_typed) {
  constexpr float kLeastRise = 1.15f, kSame = 1;
  const EngineVector<TypeHeights>& heights = g_judge.heights[is_typed];
  const auto measured = static_cast<size_t>(std::max(word.x_height, 1));
  const auto has_small = [&heights](size_t size) {
    return heights[size].capitals.Mean() > kLeastRise * static_cast<float>(size);
  };
  if (measured >= heights.size() || heights[measured].capitals.count == 0 || has_small(measured)) {
    return word.x_height;
  }
  size_t best = measured;
  float most = 0;
  for (size_t size = 1; size < measured; ++size) {
    const Heights& capitals = heights[size].capitals;
    if (capitals.count <= most || !has_small(size)) continue;
    if (std::abs(capitals.Mean() - heights[measured].capitals.Mean()) > kSame) continue;
    most = capitals.count;
    best = size;
  }
  return static_cast<int32_t>(best);
}

void SetSizes(Word& word) {
  if (word.runs.empty()) return;
  word.x_height = XHeightOf(word, word.runs[0].origin.is_typed);
  for (Character& character : word.characters) {
    if (!character.shape || character.IsOf(kTwins) || word.x_height <= 0) continue;
    character.shape->back() =
        static_cast<float>(character.box.Height()) / static_cast<float>(word.x_height);
  }
}

// --- Prices ---

// Each form that a character may have has its price. One more is as bad as looking twice as
// strange.
using Prices = std::array<float, kMostForms>;
constexpr float kImpossible = 1000;

// Shapes of one form differ little in some places, and much in others.
Shape UsualDifferences() {
  constexpr float kLeast = 0.01f;
  Shape differences{};
  float count = 1;
  for (const ProvenForms& family : g_judge.proven) {
    for (const EngineVector<ProvenShape>& form : family) {
      Shape mean{};
      for (const ProvenShape& other : form) {
        for (size_t i = 0; i < mean.size(); ++i) {
          mean[i] += other.shape[i] / static_cast<float>(form.size());
        }
      }
      for (const ProvenShape& other : form) {
        for (size_t i = 0; i < mean.size(); ++i) {
          differences[i] += std::abs(other.shape[i] - mean[i]);
        }
      }
      count += static_cast<float>(form.size());
    }
  }
  for (float& difference : differences) difference = kLeast + difference / count;
  return differences;
}

// From the few of a form that look most like it; none where the page has none to compare with.
std::optional<float> DifferenceFrom(const EngineVector<ProvenShape>& form, const Shape& shape,
                                    const Origin& origin, const Shape& usual) {
  constexpr size_t kNearest = 3;
  std::array<float, kNearest> nearest;
  nearest.fill(std::numeric_limits<float>::infinity());
  size_t count = 0;
  for (const ProvenShape& other : form) {
    if (!origin.MayCompareWith(other.origin)) continue;
    ++count;
    float sum = 0;
    for (size_t i = 0; i < shape.size(); ++i) {
      const float difference = (shape[i] - other.shape[i]) / usual[i];
      sum += difference * difference;
    }
    if (sum >= nearest.back()) continue;
    nearest.back() = sum;
    std::ranges::sort(nearest);
  }
  if (count == 0) return std::nullopt;
  count = std::min(count, kNearest);
  float sum = 0;
  for (size_t i = 0; i < count; ++i) sum += nearest[i];
  return sum / static_cast<float>(count);
}

// An i without a dot of its own may be an I, but is no other stroke. Whether an O is a small one,
// another judge tells (case_judge.h).
bool MayBe(const Place& place, size_t form) {
  const std::string_view forms = kFamilies[place.family];
  if (form >= forms.size() || form == place.form) return form < forms.size();
  if (place.family == kStrokes) {
    return forms[place.form] == kUndottedI ? forms[form] == 'I' : forms[form] != kUndottedI;
  }
  return IsFigure(forms[form]) != IsFigure(forms[place.form]);
}

// How strange the character looks as each form; none that the page doesn't show.
using Strangeness = std::array<std::optional<float>, kMostForms>;

Strangeness StrangenessOf(size_t family, const Shape& shape, const Origin& origin,
                          const Shape& usual) {
  constexpr float kSame = 2;
  Strangeness strangeness;
  for (size_t form = 0; form < kFamilies[family].size(); ++form) {
    const auto difference = DifferenceFrom(g_judge.proven[family][form], shape, origin, usual);
    if (difference) strangeness[form] = std::log2(*difference + kSame);
  }
  return strangeness;
}

// Of two forms, how much stranger a character looks as the first one where both are as likely, and
// how much that tells. In many types an I differs from an l by less than the scanner makes of it,
// and the form that the page has more of always finds a twin.
struct Border {
  float middle = 0, weight = 1;
};

struct PageShapes {
  Shape usual;  // differences within a form
  std::array<std::array<std::array<Border, kMostForms>, kMostForms>, std::size(kFamilies)> borders;
};

Border BorderBetween(std::span<const Strangeness> of_first, std::span<const Strangeness> of_second,
                     size_t first, size_t second) {
  constexpr float kLeastSpread = 0.3f;
  float means[2] = {}, squares = 0, count = 0;
  for (const size_t side : {0, 1}) {
    EngineVector<float> leads;
    for (const Strangeness& one : side == 0 ? of_first : of_second) {
      if (one[first] && one[second]) leads.push_back(*one[first] - *one[second]);
    }
    if (leads.empty()) return {};
    for (const float lead : leads) means[side] += lead / static_cast<float>(leads.size());
    for (const float lead : leads) squares += (lead - means[side]) * (lead - means[side]);
    count += static_cast<float>(leads.size());
  }
  const float spread = kLeastSpread + squares / count;
  return {(means[0] + means[1]) / 2, std::clamp((means[1] - means[0]) / spread, 0.0f, 1.0f)};
}

PageShapes ShapesOfPage() {
  PageShapes page{UsualDifferences(), {}};
  for (size_t family = 0; family < std::size(kFamilies); ++family) {
    std::array<EngineVector<Strangeness>, kMostForms> proven;
    for (size_t form = 0; form < kMostForms; ++form) {
      for (const ProvenShape& one : g_judge.proven[family][form]) {
        proven[form].push_back(StrangenessOf(family, one.shape, one.origin, page.usual));
      }
    }
    for (size_t first = 0; first < kMostForms; ++first) {
      for (size_t second = 0; second < kMostForms; ++second) {
        if (first == second) continue;
        page.borders[family][first][second] =
            BorderBetween(proven[first], proven[second], first, second);
      }
    }
  }
  return page;
}

struct ShapePrices {
  Prices prices{};
  std::array<bool, kMostForms> is_seen{};  // on the page
};

// By its look alone. A form that the page doesn't show is hardly better or worse than the others,
// only an i without a dot is strange where all others have theirs.
ShapePrices PricesOfShape(const Character& character, const Origin& origin,
                          const PageShapes& page) {
  constexpr float kStrange = 5.7f, kStrangeI = 7.7f, kUnseen = 1.5f, kUnseenAsRead = 0.5f;
  ShapePrices result;
  if (!character.shape) return result;
  const size_t family = character.place->family;
  const Strangeness strangeness = StrangenessOf(family, *character.shape, origin, page.usual);
  for (size_t form = 0; form < kMostForms; ++form) {
    result.is_seen[form] = MayBe(*character.place, form) && strangeness[form].has_value();
  }
  size_t base = character.place->form;  // what all others are compared with
  for (size_t form = 0; form < kMostForms && !result.is_seen[character.place->form]; ++form) {
    if (!result.is_seen[form]) continue;
    if (!strangeness[base] || *strangeness[form] < *strangeness[base]) base = form;
  }
  if (!strangeness[base]) return result;
  // In another type than all that the page proves, one form is hardly likelier than the others.
  constexpr float kNear = 4, kFar = 6, kMostOfOne = 2;
  float least = *strangeness[base];
  for (const auto& one : strangeness) least = std::min(least, one.value_or(least));
  const float trust = std::clamp((kFar - least) / (kFar - kNear), 0.0f, 1.0f);
  // What a stroke's form has shown a few times tells little of how else it may look.
  const auto most = [family](size_t form) {
    return kMostOfOne * std::log2(1 + static_cast<float>(g_judge.seen[family][form]));
  };
  for (size_t form = 0; form < kMostForms; ++form) {
    const bool is_i = form < kFamilies[family].size() && kFamilies[family][form] == kUndottedI;
    const Border& border = page.borders[family][form][base];
    float& price = result.prices[form];
    if (form == base) continue;
    price = strangeness[form].value_or(is_i ? kStrangeI : kStrange) - *strangeness[base];
    if (result.is_seen[form]) {
      price = (price - border.middle) * border.weight;
      if (family == kStrokes) price = trust * std::clamp(price, -most(base), most(form));
    } else if (!is_i && !character.IsOf(kTwins)) {
      price = std::clamp(price, 0.0f, form == character.place->form ? kUnseenAsRead : kUnseen);
    }
  }
  return result;
}

// How much likelier the height is that of a small letter than of a capital.
float LeadOfSmall(const Character& character, int32_t x_height, bool is_typed) {
  constexpr float kFewest = 2, kUnsure = 0.5f, kMost = 3;
  const EngineVector<TypeHeights>& heights = g_judge.heights[is_typed];
  const auto size = static_cast<size_t>(std::max(x_height, 1));
  if (size >= heights.size()) return 0;
  const auto& [capitals, small] = heights[size];
  if (capitals.count < kFewest || small.count < kFewest) return 0;
  const float height = static_cast<float>(character.box.Height());
  const float from_capitals = height - capitals.Mean(), from_small = height - small.Mean();
  const float variance = kUnsure + capitals.Variance() + small.Variance();
  return std::clamp((from_capitals * from_capitals - from_small * from_small) / (2 * variance),
                    -kMost, kMost);
}

// What shapes and classifiers tell.
Prices PricesOfLook(const Character& character, const Origin& origin, const PageShapes& page,
                    const Word& word) {
  constexpr float kOther = 1, kOtherRound = 0.8f, kLeadOfOne = 50, kMostOfLead = 2,
                  kNotSmall = 2.5f, kTooHigh = 6, kTooRound = 3,
                  kHighestSmall = 1.2f;  // in heights of small letters
  const auto [family, read] = *character.place;
  const std::string_view forms = kFamilies[family];
  const ShapePrices of_shape = PricesOfShape(character, origin, page);
  const bool is_address = word.text.find('@') != word.text.npos;
  const float small =
      family == kStrokes ? LeadOfSmall(character, word.x_height, origin.is_typed) : 0;
  const bool is_high = character.shape && character.shape->back() > kHighestSmall;
  // Figures may be as low and round as an o, but no high zero is as wide as most capitals.
  const bool is_round = is_high && 100 * character.box.Width() > 86 * character.box.Height();
  Prices prices;
  prices.fill(kImpossible);
  for (size_t form = 0; form < forms.size(); ++form) {
    if (!MayBe(*character.place, form)) continue;
    if (form != read && family == kTwins && !of_shape.is_seen[form]) continue;
    prices[form] = of_shape.prices[form];
    if (is_address && family == kStrokes && forms[form] != 'l') prices[form] += kNotSmall;
    if (form != read && forms[form] == 'o' && is_high) prices[form] += kTooHigh;
    if (forms[form] == '0' && is_round) prices[form] += kTooRound;
    if (forms[form] == 'I') prices[form] += std::max(small, 0.0f);
    if (forms[form] == 'l') prices[form] += std::max(-small, 0.0f);
    if (form == read || forms[read] == kUndottedI) continue;
    // The classifiers tell figures from letters, but hardly an I from an l.
    const bool is_telling = family != kStrokes || IsFigure(forms[read]) != IsFigure(forms[form]);
    prices[form] += family == kStrokes ? kOther : kOtherRound;
    if (!is_telling) continue;
    const float lead = static_cast<float>(character.lead[form]) / kLeadOfOne;
    prices[form] += family == kTwins ? lead : std::min(lead, kMostOfLead);
  }
  return prices;
}

// The word that a run ends with, but for figures or a capital behind it: "getItem", "sha1sums",
// "spec1", "partI".
std::string_view LastWordIn(std::string_view run) {
  size_t end = run.size();
  while (end > 0 && IsFigure(run[end - 1])) --end;
  if (end > 1 && IsCapital(run[end - 1]) && !IsCapital(run[end - 2])) --end;
  size_t begin = end;
  while (begin > 0 && CharClassTest(static_cast<uint8_t>(run[begin - 1]), kSmallLetter)) --begin;
  if (begin > 0 && begin < end && !IsFigure(run[begin - 1])) --begin;  // its capital
  return run.substr(begin, end - begin);
}

// The longer a word, the more it tells that the lexicons know it.
float PriceOfRun(std::string_view run) {
  constexpr float kMisread = 3, kKnown[] = {0, 1, 0.75f, 2, 3}, kKnownPart = 3;
  constexpr size_t kShortestPart = 4;
  constexpr std::string_view kBehindNumbers[] = {"st", "nd", "rd", "th", "pt",
                                                 "em", "ex", "mm", "cm"};
  // "III" is printed far more often than "Ill".
  const bool is_bars = run.find_first_not_of("Il") == run.npos && run.find('l') != run.npos;
  if (is_bars && run.size() > 2) return kMisread;
  if (IsKnownWord(run)) return -kKnown[std::min(run.size(), std::size(kKnown) - 1)];
  const std::string_view last = LastWordIn(run);
  if (last.size() == run.size()) return 0;
  const bool is_measure = run.ends_with(last) && IsFigure(run[run.size() - last.size() - 1]) &&
                          std::ranges::find(kBehindNumbers, last) != std::end(kBehindNumbers);
  const bool is_name = run.size() == last.size() + 2 && run.starts_with("Mc");
  const size_t before = run.rfind(last);
  const bool is_behind_number =
      before > 1 && IsFigure(run[before - 1]) && IsFigure(run[before - 2]);
  const bool is_known = last.size() >= kShortestPart && !is_behind_number && IsKnownWord(last);
  return is_measure || is_name || is_known ? -kKnownPart : 0;
}

// --- The cheapest reading of a word ---

struct Reading {
  std::string text;  // with the neighbours of the word before it
  float price = 0;
};
using Readings = EngineVector<Reading>;  // the cheapest first

// What texts have too seldom for the network to learn it; the first that fits counts. A 0 stands
// for each figure, an a for each small vowel.
constexpr struct {
  std::string_view before;
  char form;
  std::string_view behind;
  float price;
} kSeldom[] = {
    {"-", 'l', " ", -2},      // "ls -l"
    {" ", 'l', "'1", -4},     // "l'11"
    {" ", 'l', "'ll/", -4},   // "l'11/06", as long as its figures read as letters
    {"'", '1', "l/", -4},     // and the first of these
    {" ", 'l', "'", -1},      // "l'Orca"
    {"H2", 'O', " ", -4},     // and before marks
    {"H2", 'O', ",", -4},     //
    {" ", 'O', "(", -2},      // "O(1)"
    {" ", 'l', "n(", -3},     // "ln(10)"
    {" (", 'I', ")", -2.2f},  // "Part (I)"
    {"0", 'l', " ", -2.5f},   // "100l"
    {" ", 'I', ".", -1},      // "I. Vance"
    {" A", 'I', " ", -3},     // "AI", which is younger than most texts
    {" A", 'I', "'s", -3},    //
    {" ", 'I', "a", -2},      // "Iulia"
};

float PriceOfSeldom(std::string_view before, char form, std::string_view behind) {
  constexpr std::string_view kVowels = "aeiou";
  for (const auto& seldom : kSeldom) {
    const bool is_behind = seldom.behind == "a" ? kVowels.find(behind[0]) != kVowels.npos
                                                : behind.starts_with(seldom.behind);
    const bool is_before =
        seldom.before == "0" ? IsFigure(before.back()) : before.ends_with(seldom.before);
    if (form == seldom.form && is_before && is_behind) return seldom.price;
  }
  return 0;
}

// By itself. In many languages it's a word that begins a sentence, as in "O gato", or stands among
// capitals. English has "0 errors" there.
float PriceOfCapitalO(std::string_view before, char form, std::string_view behind) {
  constexpr std::string_view kEnds = ".!?:";
  constexpr float kWord = -4, kNoWord = 2;
  if (before.back() != ' ' || behind[0] != ' ') return 0;
  before.remove_suffix(1);
  while (CharClassTest(static_cast<uint8_t>(before.back()), kClosingMark) &&
         kEnds.find(before.back()) == kEnds.npos) {
    before.remove_suffix(1);  // "He said: «Go.» O ..."
  }
  const char last = before.back();
  const bool may_be_word = last == ' ' || IsCapital(last) || kEnds.find(last) != kEnds.npos;
  const bool is_word = may_be_word && !LanguageIsEnglish() && LexiconsAcceptString({&form, 1});
  return is_word ? kWord : kNoWord;
}

// "S8TA0WKN". What is usual between neighbours tells nothing there, so the classifiers decide where
// the page proves no such character.
bool IsUnprovenInCode(const Character& character, const Word& word) {
  constexpr int kFewestCapitals = 2;
  const size_t family = character.place->family;
  if (std::ranges::any_of(g_judge.seen[family], std::identity())) return false;
  int capitals = 0;
  bool has_figure = false;
  for (const Character& other : word.characters) {
    // A name may have an O that reads 0.
    has_figure |= IsFigure(other.reading) && !(other.IsOf(kRounds) && character.IsOf(kRounds));
    if (other.place && !other.IsOf(kTwins)) continue;
    if (CharClassTest(static_cast<uint8_t>(other.reading), kSmallLetter)) return false;
    capitals += IsCapital(other.reading);
  }
  return has_figure && capitals >= kFewestCapitals;
}

// Each of them with each form of the next character.
Readings WithNext(const Readings& readings, const Character& character, const Prices& of_look,
                  bool has_context, std::string_view behind) {
  const size_t family = character.place->family;
  std::string forms, plain;  // in its own alphabet, and as the network knows them
  for (size_t form = 0; form < kFamilies[family].size(); ++form) {
    if (of_look[form] == kImpossible) continue;
    forms += FormsOf(family)[form];
    plain += kFamilies[family][form];
  }
  Readings longer;
  for (const Reading& reading : readings) {
    // The network has only learnt languages that write an O as English does.
    const std::array<float, kMostForms> of_context =
        forms == plain && has_context ? PricesOfContext(reading.text, plain, behind)
                                      : std::array<float, kMostForms>();
    for (size_t i = 0; i < forms.size(); ++i) {
      const float price = of_look[kFamilies[family].find(plain[i])] + of_context[i] +
                          PriceOfSeldom(reading.text, plain[i], behind) +
                          (plain[i] == 'O' ? PriceOfCapitalO(reading.text, forms[i], behind) : 0);
      longer.push_back({reading.text + forms[i], reading.price + price});
    }
  }
  return longer;
}

void JudgeWord(const Word& word, const PageShapes& page, EngineVector<SettledCharacter>& settled) {
  constexpr size_t kMostReadings = 8;
  constexpr float kLostWord = 2;
  const std::string_view text = g_judge.text;
  Readings readings(1);
  readings[0].text = text.substr(word.begin - LookAlikeNet::kNeighbours, LookAlikeNet::kNeighbours);
  auto run = word.runs.begin();
  for (size_t place = 0; place < word.characters.size(); ++place) {
    const Character& character = word.characters[place];
    if (character.place) {
      readings = WithNext(readings, character, PricesOfLook(character, run->origin, page, word),
                          !IsUnprovenInCode(character, word),
                          text.substr(word.begin + place + 1, LookAlikeNet::kNeighbours));
    } else {
      for (Reading& reading : readings) reading.text += character.reading;
    }
    if (run != word.runs.end() && place + 1 == run->end) {
      for (Reading& reading : readings) {
        const std::string_view meant =
            std::string_view(reading.text).substr(LookAlikeNet::kNeighbours + run->begin);
        const bool is_lost =
            LosesWord(std::string_view(word.text).substr(run->begin, meant.size()), meant);
        reading.price += PriceOfRun(meant) + (is_lost ? kLostWord : 0);
      }
      ++run;
    }
    std::ranges::sort(readings, {}, &Reading::price);
    if (readings.size() > kMostReadings) readings.resize(kMostReadings);
  }
  for (size_t place = word.characters.size(); place-- > 0;) {
    const Character& character = word.characters[place];
    const char meant = readings[0].text[LookAlikeNet::kNeighbours + place];
    if (meant == character.reading) continue;
    settled.push_back({character.box, character.reading, meant, "judge"});
    g_judge.text[word.begin + place] = meant;  // for the next words
  }
}

}  // namespace

void NoteLookAlikes(const WordChunk& word) {
  const bool is_in_line = word.line != nullptr;
  Word noted{.zone = word.zone_id,
             .line = is_in_line ? word.line->box : word.box,
             .box = word.box,
             .x_height = is_in_line ? word.line->references.x_height : 0};
  const bool is_typed = is_in_line && SpacingOf(word).is_typed;
  size_t begin = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    NoteHeight(*letter, noted.x_height, is_typed);
    for (size_t part = 0; part < letter->Text().size(); ++part) {
      noted.characters.push_back(CharacterOf(word, *letter, part));
      const char reading = noted.characters.back().reading;
      noted.text += reading;
      if (CharClassTest(static_cast<uint8_t>(reading), kLetterOrDigit)) continue;
      AddRun(noted, begin, noted.characters.size() - 1, is_typed);
      begin = noted.characters.size();
    }
  }
  AddRun(noted, begin, noted.characters.size(), is_typed);
  const bool is_open = std::ranges::any_of(
      noted.characters, [](const Character& character) { return character.place.has_value(); });
  if (!is_open) {
    noted.characters.clear();
    noted.runs.clear();
  }
  g_judge.words.push_back(std::move(noted));
}

EngineVector<SettledCharacter> JudgeLookAlikes() {
  EngineVector<SettledCharacter> settled;
  for (Word& word : g_judge.words) {
    SetSizes(word);
    for (const Run& run : word.runs) AddProof(word, run);
  }
  const PageShapes page = ShapesOfPage();
  const std::string blanks(LookAlikeNet::kNeighbours, ' ');
  std::ranges::stable_sort(g_judge.words, {}, &Word::Order);
  g_judge.text = blanks;
  for (Word& word : g_judge.words) {
    word.begin = g_judge.text.size();
    g_judge.text += word.text + ' ';
  }
  g_judge.text += blanks;
  for (const Word& word : g_judge.words) {
    if (word.characters.empty()) continue;
    SelectZoneLanguage(word.zone, word.box);
    JudgeWord(word, page, settled);
  }
  return settled;
}

}  // namespace dorvane
