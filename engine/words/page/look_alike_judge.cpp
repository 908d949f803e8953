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
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/runtime/median.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/records/sentence_start.h"

namespace dorvane {
namespace {

enum Kind : size_t { kFigure, kCapitalLetter, kSmall, kKinds };

Kind KindOf(char character) {
  const auto code = static_cast<uint8_t>(character);
  if (CharClassTest(code, kDigit)) return kFigure;
  if (CharClassTest(code, kCapital)) return kCapitalLetter;
  return CharClassTest(code, kSmallLetter) ? kSmall : kKinds;
}

// Characters that look alike, ordered by their kinds. An i belongs to them when its dot has run
// into its stem.
constexpr std::string_view kFamilies[] = {"1Ili", "0Oo", "58SB"};
constexpr size_t kStrokes = 0, kRounds = 1, kTwins = 2;
constexpr size_t kMostForms = 4;

struct Place {
  size_t family, form;
};

std::optional<Place> PlaceOf(char reading) {
  for (size_t i = 0; i < std::size(kFamilies); ++i) {
    const size_t form = kFamilies[i].find(reading);
    if (form != std::string_view::npos) return Place{i, form};
  }
  return std::nullopt;
}

// --- Shapes ---

// How far the ink reaches to both sides of its stem's middle, from top to bottom, as parts of its
// height; and its height, as a part of the line's small letters.
constexpr size_t kBands = 8;
using Shape = std::array<float, 2 * kBands + 1>;

Shape ShapeOf(const WordChunk& word, const Letter& letter) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  EngineVector<int> middles;
  for (size_t row = rows.size() / 3; row < rows.size() * 2 / 3; ++row) {
    if (rows[row].HasInk()) middles.push_back(rows[row].first + rows[row].last);
  }
  const float middle = middles.empty() ? static_cast<float>(letter.box.MiddleX())
                                       : static_cast<float>(Median(middles)) / 2;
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
  const int32_t x_height = word.line != nullptr ? word.line->references.x_height : 0;
  shape.back() = x_height > 0 ? height / static_cast<float>(x_height) : 0;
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

// --- Words ---

struct Character {
  bool IsOf(size_t family) const { return place && place->family == family; }
  // Its neighbours count on it. The classifiers tell an S from a 5 well enough for that.
  bool IsClear() const { return !place || IsOf(kTwins); }
  // What another form would make of it.
  size_t KindAs(size_t form) const {
    if (!place) return form;
    const std::string_view forms = kFamilies[place->family];
    return form < forms.size() ? KindOf(forms[form]) : kKinds;
  }

  Rect box;
  char reading = 0;
  Kind kind = kKinds;  // that of a mark
  std::optional<Place> place = {};
  std::optional<Shape> shape = {};
  std::array<bool, kMostForms> is_far_behind{};  // as a reading of the classifiers
};

// Letters and figures between two marks.
struct Run {
  size_t begin, end;  // its characters
  Origin origin = {};
  bool is_known = false;  // a number, or a word of a lexicon
  bool is_clear = false;  // not all of it looks like something else
  bool is_three = false;  // "Ill", which only a sentence starts with
};

struct Word {
  EngineVector<Character> characters;
  EngineVector<Run> runs;
  bool is_address = false;
  bool is_typed = false;
  bool is_number = false;  // as "1.03", "11:20"
};

struct {
  std::array<ProvenForms, std::size(kFamilies)> proven;
  std::array<std::array<size_t, kMostForms>, std::size(kFamilies)> seen;  // in known words
  EngineVector<Word> words;
} g_judge;
const ReadingState g_judge_state(g_judge);

// One of those that the letter reads as, if strokes touch.
Character CharacterOf(const WordChunk& word, const Letter& letter, size_t part) {
  constexpr int kFarBehind = 50;
  const std::string_view text = letter.Text();
  Character character{.box = BoxOnPage(word, BoxOfPart(letter.box, part, text.size())),
                      .reading = text[part],
                      .kind = KindOf(text[part])};
  const bool is_one_kind = text.find_first_not_of(text[0]) == text.npos;  // "ll"
  if (letter.piece_count > text.size() || !is_one_kind) return character;
  character.place = PlaceOf(character.reading);
  if (!character.place) return character;
  if (letter.HasInk() && text.size() == 1) character.shape = ShapeOf(word, letter);
  if (character.shape && character.IsOf(kTwins)) character.shape->back() = 0;  // all equally high
  const std::string_view forms = kFamilies[character.place->family];
  for (size_t form = 0; form < forms.size(); ++form) {
    const Guess* guess = LetterFindGuess(letter, std::string(text.size(), forms[form]));
    character.is_far_behind[form] =
        guess == nullptr || guess->confidence + kFarBehind <= letter.guesses->confidence;
  }
  return character;
}

// "word", "Word" or "WORD"
bool HasUsualCase(std::span<const Character> run) {
  const auto is_capital = [](const Character& c) { return c.kind == kCapitalLetter; };
  const auto capitals = static_cast<size_t>(std::ranges::count_if(run, is_capital));
  return capitals == 0 || capitals == run.size() || (capitals == 1 && is_capital(run[0]));
}

// A 1 alone may be an I, "11" may be "II", and "00" the end of "WOO".
bool IsNumber(std::span<const Character> run) {
  const auto reads = [run](char figure) {
    return std::ranges::find(run, figure, &Character::reading) != run.end();
  };
  const auto is_other = [](const Character& c) { return c.reading != '0' && c.reading != '1'; };
  return std::ranges::all_of(run, [](const Character& c) { return c.kind == kFigure; }) &&
         ((reads('0') && reads('1')) || std::ranges::any_of(run, is_other));
}

void AddRun(Word& word, size_t begin, size_t end, bool starts_sentence) {
  constexpr size_t kEnough = 60, kShortestProof = 3;
  if (begin == end) return;
  const std::span<const Character> characters(&word.characters[begin], end - begin);
  std::string text;
  for (const Character& character : characters) text += character.reading;
  const bool is_number = IsNumber(characters);
  Run run{begin, end};
  const bool is_figures = std::ranges::all_of(
      characters, [](const Character& character) { return character.kind == kFigure; });
  const bool has_full_stop =
      end < word.characters.size() && word.characters[end].reading == '.';  // "III. DISCUSSION"
  const bool is_quoted = begin > 0 && word.characters[begin - 1].kind == kKinds;  // "Ill"
  run.is_three = text == "Ill" && ((!starts_sentence && !is_quoted) || has_full_stop);
  run.is_known = is_number || (!is_figures && !run.is_three && HasUsualCase(characters) &&
                               LexiconsAcceptString(text));
  run.is_clear =
      is_number || std::ranges::any_of(characters, [](const Character& c) { return c.IsClear(); });
  for (char& character : text) {
    if (character >= 'A' && character <= 'Z') character = static_cast<char>(character - 'A' + 'a');
  }
  run.origin = {std::hash<std::string_view>()(text), word.is_typed};
  for (const Character& character : characters) {
    if (!run.is_known || !run.is_clear || !character.shape) continue;
    if (character.IsOf(kTwins) && end - begin < kShortestProof) continue;  // "MS" may be "M5"
    const auto [family, form] = *character.place;
    ++g_judge.seen[family][form];
    const bool may_be_litres = !word.is_typed && is_number && &character == &characters.back();
    if (family == kStrokes && may_be_litres) continue;  // "51" or "5l"
    EngineVector<ProvenShape>& shapes = g_judge.proven[family][form];
    if (shapes.size() < kEnough) shapes.push_back({*character.shape, run.origin});
  }
  word.runs.push_back(run);
}

// --- Prices ---

// Each kind that a character may be has its price. One more is as bad as looking twice as strange.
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
    return forms[place.form] == 'i' ? forms[form] == 'I' : forms[form] != 'i';
  }
  return (KindOf(forms[form]) == kFigure) != (KindOf(forms[place.form]) == kFigure);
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

bool IsStroke(const Character& character) {
  return character.place && character.place->family == kStrokes;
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
  constexpr float kNear = 4, kFar = 6, kMostOfOne = 1.5f;
  float least = *strangeness[base];
  for (const auto& one : strangeness) least = std::min(least, one.value_or(least));
  const float trust = std::clamp((kFar - least) / (kFar - kNear), 0.0f, 1.0f);
  // What a stroke's form has shown a few times tells little of how else it may look.
  const auto most = [family](size_t form) {
    return kMostOfOne * std::log2(1 + static_cast<float>(g_judge.seen[family][form]));
  };
  for (size_t form = 0; form < kMostForms; ++form) {
    const bool is_i = form < kFamilies[family].size() && kFamilies[family][form] == 'i';
    const Border& border = page.borders[family][form][base];
    float& price = result.prices[form];
    if (form == base) continue;
    price = strangeness[form].value_or(is_i ? kStrangeI : kStrange) - *strangeness[base];
    if (result.is_seen[form]) {
      price = (price - border.middle) * border.weight;
      if (IsStroke(character)) price = trust * std::clamp(price, -most(base), most(form));
    } else if (!is_i && !character.IsOf(kTwins)) {
      price = std::clamp(price, 0.0f, form == character.place->form ? kUnseenAsRead : kUnseen);
    }
  }
  if (family == kRounds && character.place->form == kFigure) {
    // What looks like a letter is a capital or a small one by its neighbours.
    float &capital = result.prices[kCapitalLetter], &small = result.prices[kSmall];
    capital = small = std::min(capital, small);
  }
  return result;
}

// Whether a stroke stands before small letters and behind no others, perhaps with other strokes:
// "tells", "lld".
bool StandsAmongSmallLetters(const Word& word, const Run& run, size_t place) {
  size_t first = place, last = place;
  while (first > run.begin && IsStroke(word.characters[first - 1])) --first;
  while (last + 1 < run.end && IsStroke(word.characters[last + 1])) ++last;
  return (first == run.begin || word.characters[first - 1].kind == kSmall) && last + 1 < run.end &&
         word.characters[last + 1].kind == kSmall;
}

Prices PricesOf(const Word& word, const Run& run, size_t place, const PageShapes& page) {
  constexpr float kOther = 0.5f, kUnclear = 0.25f, kFarBehind = 1.5f, kOtherThanOne = 2.5f,
                  kOtherRound = 1.5f, kOtherTwin = 1.5f, kUnsure = 3, kNumberOrWord = 4,
                  kBareWord = 3;
  const Character& character = word.characters[place];
  Prices prices;
  prices.fill(kImpossible);
  if (!character.place) {
    prices[character.kind] = 0;
    return prices;
  }
  const bool is_round = character.place->family == kRounds;
  const bool has_flag = character.reading == '1' &&
                        !(run.origin.is_typed && StandsAmongSmallLetters(word, run, place));
  const ShapePrices of_shape = PricesOfShape(character, run.origin, page);
  for (size_t form = 0; form < kMostForms; ++form) {
    if (!MayBe(*character.place, form)) continue;
    prices[form] = of_shape.prices[form];
    if (form == character.place->form) continue;
    if (character.IsOf(kTwins)) {
      prices[form] += !of_shape.is_seen[form]
                          ? kImpossible
                          : kOtherTwin + (character.is_far_behind[form] ? kFarBehind : 0);
    } else if ((run.is_known && run.is_clear) || character.reading == 'i') {
      const bool is_unit = !is_round && character.kind == kFigure && form == kSmall;  // "100l"
      const bool is_short = run.end - run.begin == 2 && form == kFigure;              // "a1"
      prices[form] += is_unit || is_short ? kUnsure : kNumberOrWord;
    } else if (!of_shape.is_seen[form] && !of_shape.is_seen[character.place->form]) {
      // In many types an I looks like an l, but a 1 has a flag. A typewriter's l has one, too.
      prices[form] += kUnclear + (has_flag ? kOtherThanOne : 0);
    } else if (run.is_known && (!is_round || run.end - run.begin > 1)) {
      prices[form] += kBareWord;
    } else if (is_round) {
      prices[form] += kOtherRound;  // the classifiers can't tell an O from a 0
    } else {
      // The classifiers tell figures from letters, but hardly an I from an l.
      const bool is_figure = form == kFigure || character.place->form == kFigure;
      prices[form] += kOther + (is_figure && character.is_far_behind[form] ? kFarBehind : 0);
    }
  }
  return prices;
}

std::string TextOf(const Word& word, size_t begin, size_t end) {
  std::string text;
  for (size_t i = begin; i < end; ++i) text += word.characters[i].reading;
  return text;
}

// Whether a word begins there with a capital, as in "getItem", or a name as in "McIntyre".
bool BeginsWord(const Word& word, const Run& run, size_t place) {
  const Character& first = word.characters[place];
  if (run.is_known || !IsStroke(first)) return false;
  if (place == run.begin + 2 && word.characters[run.begin].reading == 'M' &&
      word.characters[run.begin + 1].reading == 'c') {
    return true;
  }
  std::string text = "I";
  for (size_t i = place + 1; i < run.end && word.characters[i].kind == kSmall; ++i) {
    text += word.characters[i].reading;
  }
  // "ls" is as good as "Is", and "utils" is one word.
  size_t before = place;
  while (before > run.begin && word.characters[before].kind != kCapitalLetter) --before;
  if (text.size() == 2 && (place == run.begin || IsStroke(word.characters[place - 1]) ||
                           IsStroke(word.characters[place + 1]) ||
                           !LexiconsAcceptString(TextOf(word, before, place)))) {
    return false;
  }
  return text.size() > 1 && LexiconsAcceptString(text);
}

// Whether a lexicon knows the run with an l there, but for figures behind it: "seal", "lib32".
bool MakesWord(const Word& word, const Run& run, size_t place) {
  if (run.is_known || run.is_three || !IsStroke(word.characters[place])) return false;
  std::string text;
  for (size_t i = run.begin; i < run.end; ++i) {
    if (i > place && word.characters[i].kind == kFigure) break;
    text += i == place ? 'l' : word.characters[i].reading;
  }
  const size_t shortest = text.size() == run.end - run.begin ? 2 : 3;  // "A10" is no "Al0"
  return text.size() >= shortest && LexiconsAcceptString(text);
}

// Whether a number follows a word there, as in "spec1" and "aes128".
bool CountsWord(const Word& word, const Run& run, size_t place) {
  constexpr size_t kShortest = 4;
  if (run.is_known || place < run.begin + kShortest) return false;
  const auto rest = std::span(word.characters).subspan(place, run.end - place);
  const auto may_be_figure = [](const Character& c) { return c.kind == kFigure || c.place; };
  return std::ranges::all_of(rest, may_be_figure) &&
         LexiconsAcceptString(TextOf(word, run.begin, place));
}

// Whether figures usually stand there by themselves: "ls(1)", "#1", "n=0", "p[1]", "so.1".
bool StandsForNumber(const Word& word, const Run& run) {
  if (run.is_clear || run.begin == 0) return false;
  constexpr std::string_view kBeforeNumbers = "#=", kOpening = "([{";
  const char before = word.characters[run.begin - 1].reading;
  if (kOpening.find(before) != kOpening.npos) {
    return run.begin > 1 && word.characters[run.begin - 2].kind != kKinds;
  }
  const bool is_lone_stroke = run.end == run.begin + 1 && IsStroke(word.characters[run.begin]);
  return kBeforeNumbers.find(before) != kBeforeNumbers.npos ||
         (before == '.' && is_lone_stroke && !word.is_address);
}

// Whether only what may be figures stands before an ending of numbers: "1st", "11th", "10pt".
bool IsMeasure(const Word& word, const Run& run) {
  constexpr std::string_view kEndings[] = {"st", "nd", "rd", "th", "pt", "em", "ex", "mm", "cm"};
  size_t place = run.begin;
  const auto may_be_figure = [](const Character& c) {
    return c.kind == kFigure || (c.place && !c.IsOf(kTwins));
  };
  while (place < run.end && may_be_figure(word.characters[place])) ++place;
  return place > run.begin &&
         std::ranges::find(kEndings, TextOf(word, place, run.end)) != std::end(kEndings);
}

// No number but "0" itself and "0x1F" begins like that: "Open", "OIDs".
bool IsLeadingZero(const Word& word, const Run& run, size_t place) {
  if (place > run.begin || place + 1 == run.end || !word.characters[place].IsOf(kRounds)) {
    return false;
  }
  const Character& next = word.characters[place + 1];
  return next.kind != kFigure && !next.place && next.reading != 'x' && next.reading != 'X';
}

// Few names begin with an I before a vowel, and hardly any word has one between small letters.
bool IsUnlikelyI(const Word& word, const Run& run, size_t place) {
  constexpr std::string_view kVowels = "aeiouy";
  if (place + 1 == run.end || !IsStroke(word.characters[place])) return false;
  const Character& next = word.characters[place + 1];
  if (place > run.begin) return next.kind == kSmall && !IsStroke(next);
  const int base = CharLookalikeKey(static_cast<uint8_t>(next.reading));
  return kVowels.find(base != 0 ? static_cast<char>(base) : next.reading) != kVowels.npos;
}

// Spanish and Catalan words do, as "llum". Both have an inverted question mark, as no others have.
bool MayBeginWithLl(const Word& word, const Run& run, size_t place) {
  constexpr int kInvertedQuestion = 191;
  return place == run.begin && place + 2 < run.end && IsStroke(word.characters[place]) &&
         IsStroke(word.characters[place + 1]) && !IsStroke(word.characters[place + 2]) &&
         CharIsKnown(kInvertedQuestion) && CharClassTest(kInvertedQuestion, kPunctuation);
}

// Of a kind by itself, at its place in the word.
float PriceOfPlace(const Word& word, const Run& run, size_t place, size_t kind) {
  constexpr float kUnlikely = 2, kUnlikelyFirst = 0.2f, kLoneStroke = 3, kArticle = 4, kBeforeL = 2,
                  kWordWithin = -2, kCapitalOfAddress = 1.5f, kInNumber = 2, kNumberBehind = 3,
                  kLeadingZero = 1.5f;
  const Character& character = word.characters[place];
  float price = word.is_number && kind != kFigure ? kInNumber : 0;
  if (kind == kFigure && character.place && IsMeasure(word, run)) price += kWordWithin;
  if (kind == kFigure && character.place && CountsWord(word, run, place)) price += kWordWithin;
  if (kind != kFigure && StandsForNumber(word, run)) price += kNumberBehind;
  if (kind == kFigure && IsLeadingZero(word, run, place)) price += kLeadingZero;
  if (kind == kCapitalLetter) {
    if (BeginsWord(word, run, place)) {
      price += kWordWithin;
    } else if (!run.is_known && IsUnlikelyI(word, run, place)) {
      price += place > run.begin ? kUnlikely : kUnlikelyFirst;
    }
    if (!run.is_known && MayBeginWithLl(word, run, place)) price += kBeforeL;
    if (word.is_address) price += kCapitalOfAddress;
  }
  if (kind == kSmall && MakesWord(word, run, place)) price += kWordWithin;
  if (kind != kSmall || run.is_clear || !IsStroke(character)) return price;
  const auto characters = std::span(word.characters).subspan(run.begin, run.end - run.begin);
  if (std::ranges::find(characters, 'o', &Character::reading) != characters.end()) {
    return price;  // "lo0"
  }
  if (run.is_three) return price + kLoneStroke;
  const char before = run.begin > 0 ? word.characters[run.begin - 1].reading : 0;
  const char behind = run.end < word.characters.size() ? word.characters[run.end].reading : 0;
  if (behind == '\'') {  // word lists have the article by itself, or with what may follow
    return LexiconsAcceptString("l'") || LexiconsAcceptString("l'a") ? price - kArticle : price;
  }
  // No word is an l alone, but for "-l", and "'ll" is the end of one.
  const bool is_unit = place > run.begin && word.characters[place - 1].kind == kFigure;  // "1l"
  const bool is_alone = !is_unit && std::ranges::none_of(word.runs, &Run::is_clear);
  return is_alone && before != '-' && before != '\'' ? price + kLoneStroke : price;
}

// From one kind to the next, in one run.
float PriceOfStep(const Word& word, const Run& run, size_t place, size_t from, size_t to) {
  constexpr float kSecondCapital = 2.5f, kSmallEnd = 1.5f, kOxygen = -0.5f,
                  kBehindCapitals = 2;  // "lMG", "H2O"
  const EngineVector<Character>& characters = word.characters;
  const bool is_second = place == run.begin + 1;
  if (from == to) return 0;
  if (from == kFigure && is_second && characters[place].reading == 'x' && place + 1 < run.end) {
    return 0;  // "0x1F"
  }
  const bool ends_oxide = from == kFigure && to == kCapitalLetter && place + 1 == run.end &&
                          !is_second && !characters[place].IsClear() &&
                          characters[place - 1].reading == '2' &&
                          characters[place - 2].kind == kCapitalLetter;
  if (ends_oxide) return kOxygen;
  if (from == kSmall && to == kCapitalLetter && is_second && IsStroke(characters[run.begin])) {
    return kSecondCapital;
  }
  if (from == kCapitalLetter && to == kSmall) {
    const bool ends_in_strokes = IsStroke(characters[place]) && IsStroke(characters[run.end - 1]);
    if (run.is_clear && is_second && ends_in_strokes) return kSmallEnd;         // "T1", "X11"
    return !is_second && characters[place - 2].kind == kCapitalLetter ? 1 : 0;  // "EBlTDA"
  }
  // "FBI" is more usual than "FB1".
  const bool ends_capitals = from == kCapitalLetter && !is_second && IsStroke(characters[place]) &&
                             characters[place - 2].kind == kCapitalLetter;
  return ends_capitals ? kBehindCapitals : 1;
}

// The same across a mark.
float PriceOfCrossing(char mark, const Run& run, size_t from, size_t to) {
  constexpr float kBehindApostrophe = 2, kBehindFigure = 1.5f, kOther = 0.5f;
  constexpr std::string_view kParting = "()[]{}<>=|\\\"";  // what stands on both sides is apart
  if (mark == '\'' && from != kFigure) {                   // "I'll", "l'Orca", "l'11"
    const bool may_be = to == kSmall || (to == kFigure && (run.is_known || !run.is_clear));
    return may_be ? 0 : kBehindApostrophe;
  }
  if (from == to || (from == kCapitalLetter && to == kSmall) ||
      kParting.find(mark) != kParting.npos) {
    return 0;
  }
  return from == kFigure ? kBehindFigure : kOther;
}

// --- The cheapest reading of a word ---

void JudgeWord(const Word& word, const PageShapes& page, EngineVector<SettledCharacter>& settled) {
  struct Step {
    size_t place;
    Prices total;                           // of all up to here, by what this one is
    std::array<size_t, kMostForms> from{};  // what the one before it is then
  };
  EngineVector<Step> steps;
  for (const Run& run : word.runs) {
    for (size_t place = run.begin; place < run.end; ++place) {
      Step step{place, PricesOf(word, run, place, page)};
      for (size_t form = 0; form < kMostForms; ++form) {
        const size_t kind = word.characters[place].KindAs(form);
        step.total[form] += PriceOfPlace(word, run, place, kind);
        if (steps.empty()) continue;
        float least = std::numeric_limits<float>::infinity();
        for (size_t from = 0; from < kMostForms; ++from) {
          const size_t kind_before = word.characters[steps.back().place].KindAs(from);
          const float price =
              steps.back().total[from] +
              (place == run.begin
                   ? PriceOfCrossing(word.characters[place - 1].reading, run, kind_before, kind)
                   : PriceOfStep(word, run, place, kind_before, kind));
          if (price >= least) continue;
          least = price;
          step.from[form] = from;
        }
        step.total[form] += least;
      }
      steps.push_back(step);
    }
  }
  const Prices& last = steps.back().total;
  auto form = static_cast<size_t>(std::ranges::min_element(last) - last.begin());
  for (size_t i = steps.size(); i-- > 0; form = steps[i].from[form]) {
    const Character& character = word.characters[steps[i].place];
    if (!character.place || form == character.place->form) continue;
    settled.push_back(
        {character.box, character.reading, kFamilies[character.place->family][form], "judge"});
  }
}

// "1.03" and "12/10", but neither "I/O" nor "O(1)"
bool IsNumberWithMarks(const Word& word) {
  constexpr std::string_view kMarksOfNumbers = ".,:";
  bool is_clear = false, has_other_marks = false;
  for (const Character& character : word.characters) {
    if (character.kind == kKinds) {
      has_other_marks |= kMarksOfNumbers.find(character.reading) == kMarksOfNumbers.npos;
    } else if (character.IsClear()) {
      if (character.kind != kFigure) return false;
      is_clear = true;
    }
  }
  const auto has_figure = [&word](const Run& run) {
    const auto characters = std::span(word.characters).subspan(run.begin, run.end - run.begin);
    return std::ranges::find(characters, kFigure, &Character::kind) != characters.end();
  };
  return word.runs.size() > 1 && (is_clear || !has_other_marks) &&
         std::ranges::all_of(word.runs, has_figure);
}

}  // namespace

void NoteLookAlikes(const WordChunk& word) {
  Word noted;
  noted.is_typed = word.line != nullptr && SpacingOf(word).is_typed;
  const bool starts_sentence = StartsSentence(word);
  size_t begin = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    for (size_t part = 0; part < letter->Text().size(); ++part) {
      noted.characters.push_back(CharacterOf(word, *letter, part));
      const Character& character = noted.characters.back();
      noted.is_address |= character.reading == '@';
      if (character.kind != kKinds) continue;
      AddRun(noted, begin, noted.characters.size() - 1, starts_sentence);
      begin = noted.characters.size();
    }
  }
  AddRun(noted, begin, noted.characters.size(), starts_sentence);
  for (Run& run : noted.runs) run.is_known &= run.is_clear || !noted.is_address;  // "l.f@a.org"
  noted.is_number = IsNumberWithMarks(noted);
  const bool is_open = std::ranges::any_of(
      noted.characters, [](const Character& character) { return character.place.has_value(); });
  if (is_open) g_judge.words.push_back(std::move(noted));
}

EngineVector<SettledCharacter> JudgeLookAlikes() {
  EngineVector<SettledCharacter> settled;
  const PageShapes page = ShapesOfPage();
  for (const Word& word : g_judge.words) JudgeWord(word, page, settled);
  return settled;
}

}  // namespace dorvane
