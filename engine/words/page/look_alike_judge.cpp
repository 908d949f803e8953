#include "engine/words/page/look_alike_judge.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_set.h"
#include "engine/classify/known_word.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/median.h"
#include "engine/words/page/amounts.h"
#include "engine/words/page/expected_kinds.h"
#include "engine/words/page/look_alike_context.h"
#include "engine/words/page/look_alike_forms.h"
#include "engine/words/page/look_alike_marks.h"
#include "engine/words/page/proven_forms.h"
#include "engine/words/page/shape_prices.h"
#include "engine/words/page/type_heights.h"

namespace dorvane {
namespace {

constexpr float kImpossible = 1000;
constexpr size_t kNeighbours = LookAlikeNet::kNeighbours;

struct Page {
  ProvenForms forms;
  TypeHeights heights;
  MarkedZeros marked_zeros;
  std::string text;  // of all words, with blanks between them
};

float PriceOfLead(const PageCharacter& character, char other, bool may_be_high = false) {
  constexpr float kLeadOfOne = 50, kMost = 2;
  const float price = static_cast<float>(character.LeadOver(other)) / kLeadOfOne;
  return may_be_high ? price : std::min(price, kMost);
}

// An l and most 1 have a flag on the left, while the serifs of an I reach as far to both sides.
float PriceOfFlag(const StrokeProfile& profile) {
  constexpr float kMostOfSerifs = 0.03f, kPrice = 40, kMost = 1.2f;
  return std::clamp(kPrice * (profile[0] - profile[1] - kMostOfSerifs), 0.0f, kMost);
}

// As ExpectedKindsOf tells them.
bool IsOfKind(char character, char kind) {
  if (kind == 'l') return character == kind;
  return kind == '0' ? IsFigure(character) : kind == 'A' && IsCapital(character);
}

// What shapes and classifiers tell.
FormPrices PricesOfLook(const PageWord& word, const PageRun& run, size_t place, const Page& page,
                        char expected) {
  constexpr float kOther = 0.6f, kOtherRound = 0.8f, kMostWithoutFlag = 0.7f, kNotSmall = 2.5f,
                  kTooHigh = 6, kTooRound = 3,
                  kHighestSmall = 1.2f;  // in heights of small letters
  const LookAlike look = *word.LookAlikeAt(place);
  const auto [family, read] = look;
  const std::string_view forms = kLookAlikes[family];
  const PageCharacter& character = word.characters[place];
  const Rect& box = character.box;
  ProvenForms::Prices of_shape;
  if (character.profile) {
    of_shape =
        page.forms.PricesOf({&word, word.TextOf(run), place, nullptr, box.Width(), box.Height()});
  }
  const bool is_address = word.text.find('@') != word.text.npos;
  const float small = family == kStrokes ? page.heights.LeadOfSmall(box.Height(), word) : 0;
  const bool is_high = character.profile && character.profile->back() > kHighestSmall;
  // Figures may be as low and round as an o, but no high zero is as wide as most capitals.
  const bool is_round = is_high && 100 * box.Width() > 86 * box.Height();
  FormPrices prices;
  prices.fill(kImpossible);
  for (size_t form = 0; form < forms.size(); ++form) {
    // An old-style 1 may read as an i whose dot is lost.
    const bool is_low_one = forms[read] == kUndottedI && forms[form] == '1' && expected == '0';
    if (!MayBeMeant(look, form) && !is_low_one) continue;
    const bool is_twin = form != read && family == kTwins;
    if (is_twin && !of_shape.is_shown[form] && !IsOfKind(forms[form], expected)) continue;
    prices[form] = of_shape.prices[form];
    if (is_address && family == kStrokes && forms[form] != 'l') prices[form] += kNotSmall;
    if (form != read && forms[form] == 'o' && is_high) prices[form] += kTooHigh;
    if (forms[form] == '0' && is_round) prices[form] += kTooRound;
    if (forms[form] == 'I') {
      prices[form] += std::max(small, 0.0f);
      if (character.profile && !of_shape.is_shown[form]) {
        prices[form] += PriceOfFlag(*character.profile);
      }
    }
    if (forms[form] == 'l') prices[form] += std::max(-small, 0.0f);
    if (forms[form] == '1' && !of_shape.is_shown[form]) {
      prices[form] += std::min(PricesOfShape(word, place, "1", page.marked_zeros.are_most)[0],
                               kMostWithoutFlag);
    }
    if (form == read || forms[read] == kUndottedI) continue;
    // The classifiers tell figures from letters, but hardly an I from an l.
    const bool is_telling = family != kStrokes || IsFigure(forms[read]) != IsFigure(forms[form]);
    prices[form] += family == kStrokes ? kOther : kOtherRound;
    if (!is_telling) continue;
    prices[form] += PriceOfLead(character, FormsOf(family)[form], family == kTwins);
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
  while (begin > 0 && IsOfClass(run[begin - 1], kSmallLetter)) --begin;
  if (begin > 0 && begin < end && !IsFigure(run[begin - 1])) --begin;  // its capital
  return run.substr(begin, end - begin);
}

// How many letters stand for figures in "6ooo"; none in "0o17", which is an octal number,
// nor in "1o", which may be an ordinal one. Other alphabets have neither of these and no l, but in
// Russian "ООО" is a word.
int LettersInNumber(std::string_view run) {
  const std::string_view rounds = FormsOf(kRounds);
  const bool is_latin = rounds == kLookAlikes[kRounds];
  const std::string_view strokes = is_latin ? "" : "Il";
  const auto is_of_number = [=](char c) {
    return IsFigure(c) || rounds.find(c) != rounds.npos || strokes.find(c) != strokes.npos;
  };
  const size_t shortest = is_latin ? 3 : 2;
  if (run.size() < shortest || run.starts_with("0o") || !std::ranges::all_of(run, is_of_number)) {
    return 0;
  }
  const auto figures = static_cast<size_t>(std::ranges::count_if(run, IsFigure));
  return figures > 0 || is_latin ? static_cast<int>(run.size() - figures) : 0;
}

// "Ol" is rather 01.
int LettersInShortNumber(std::string_view run) {
  if (run.size() != 2 || (run[0] != '0' && run[0] != 'O')) return 0;
  const std::optional<LookAlike> look = LookAlikeOf(run[1]);
  if (!look || look->family != kStrokes || IsKnownWord(run)) return 0;
  return !IsFigure(run[0]) + !IsFigure(run[1]);
}

// The longer a word, the more it tells that the lexicons know it.
float PriceOfRun(std::string_view run) {
  constexpr float kMisread = 3, kNoNumber = 8, kNoShortNumber = 1.5f,
                  kKnown[] = {0, 1, 0.75f, 2, 3}, kKnownPart = 3, kKnownBeforeOne = 1.5f;
  constexpr size_t kShortestPart = 4;
  constexpr std::string_view kBehindNumbers[] = {"st", "nd", "rd", "th", "pt", "em",
                                                 "ex", "mm", "cm", "ml", "cl"};
  // "III" is printed far more often than "Ill".
  const bool is_bars = run.find_first_not_of("Il") == run.npos && run.find('l') != run.npos;
  if (is_bars && run.size() > 2) return kMisread;
  if (const int letters = LettersInNumber(run)) {
    return kNoNumber * static_cast<float>(letters);
  }
  if (const int letters = LettersInShortNumber(run)) {
    return kNoShortNumber * static_cast<float>(letters);
  }
  if (IsKnownWord(run)) return -kKnown[std::min(run.size(), std::size(kKnown) - 1)];
  const std::string_view last = LastWordIn(run);
  if (last.size() == run.size()) return 0;
  const bool is_measure =  // "1ex", but not "A1ex"
      run.ends_with(last) &&
      std::ranges::all_of(run.substr(0, run.size() - last.size()), IsFigure) &&
      std::ranges::find(kBehindNumbers, last) != std::end(kBehindNumbers);
  const bool is_name = run.size() == last.size() + 2 && run.starts_with("Mc");
  const size_t before = run.rfind(last);
  const bool is_behind_number =  // "1tree" is ltree, too
      before > 0 && IsFigure(run[before - 1]) && (before == 1 || IsFigure(run[before - 2]));
  const bool is_known = last.size() >= kShortestPart && !is_behind_number && IsKnownWord(last);
  // Many names are a word beside an l: "Daniel" in Polish, and "Bellmoor".
  const bool may_be_name =
      IsCapital(run[0]) && (before > 0 ? run[before - 1] == '1' : run.substr(last.size()) == "1");
  if (is_known && may_be_name) return -kKnownBeforeOne;
  return is_measure || is_name || is_known ? -kKnownPart : 0;
}

// The 1 of many books is a bar with serifs, but as low as an x. So are small capitals, which stand
// among others, and an i that lost its dot, which stands among letters.
bool IsOldStyleOne(const PageWord& word, const PageRun& run, size_t place, std::string_view before,
                   const TypeHeights& heights) {
  const auto is_low_bar = [&](size_t at) {
    const std::optional<LookAlike> look = word.LookAlikeAt(at);
    return look && look->family == kStrokes && kLookAlikes[kStrokes][look->form] != kUndottedI &&
           heights.IsLow(word.characters[at].box.Height(), word);
  };
  if (!is_low_bar(place)) return false;
  for (size_t at = run.begin; at < run.end; ++at) {
    const bool is_clear_figure = IsFigure(word.text[at]) && word.text[at] != '1';
    if (!is_clear_figure && !is_low_bar(at)) return false;
  }
  while (!before.empty() && !IsLetterOrFigure(before.back())) {
    before.remove_suffix(1);
  }
  return !before.empty() && !IsCapital(before.back());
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
    {"H2", 'O', " ", -4},    //
    {"H2", 'O', ",", -4},    //
    {" ", 'O', "(", -2},     // "O(1)"
    {" ", 'l', "'1", -4},    // "l'11"
    {" ", 'l', "'ll/", -4},  // "l'11/06", as long as its figures read as letters
    {"'", '1', "l/", -4},    // and the first of these
    {" ", 'l', "'", -1},     // "l'Orca"
    {"0", 'l', " ", -2.5f},  // "100l"
    {"0", 'l', ",", -2.5f},  // and before marks
    {" ", 'I', ".", -1},     // "I. Vance"
    {" A", 'I', " ", -2},    // "AI", which is younger than most texts
    {" A", 'I', "'s", -2},   //
};

bool EndsIn(std::string_view text, std::string_view pattern) {
  return text.size() >= pattern.size() &&
         std::ranges::equal(text.substr(text.size() - pattern.size()), pattern,
                            [](char character, char expected) {
                              return expected == '0' ? IsFigure(character) : character == expected;
                            });
}

float PriceOfSeldom(std::string_view before, char form, std::string_view behind) {
  constexpr std::string_view kVowels = "aeiou";
  for (const auto& seldom : kSeldom) {
    const bool is_behind = seldom.behind == "a" ? kVowels.find(behind[0]) != kVowels.npos
                                                : behind.starts_with(seldom.behind);
    if (form == seldom.form && is_behind && EndsIn(before, seldom.before)) return seldom.price;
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
  while (IsOfClass(before.back(), kClosingMark) && kEnds.find(before.back()) == kEnds.npos) {
    before.remove_suffix(1);  // "He said: «Go.» O ..."
  }
  const char last = before.back();
  const bool may_be_word = last == ' ' || IsCapital(last) || kEnds.find(last) != kEnds.npos;
  const bool is_word = may_be_word && !LanguageIsEnglish() && LexiconsAcceptString({&form, 1});
  return is_word ? kWord : kNoWord;
}

// "S8TA0WKN". What is usual between neighbours tells nothing there, but the shapes do.
bool IsInCode(const PageWord& word, const PageRun& run, size_t place, const Page& page) {
  constexpr size_t kShort = 4;
  const size_t family = word.LookAlikeAt(place)->family;
  if (family == kTwins) return false;
  int capitals = 0;
  bool has_figure = false;
  for (size_t i = run.begin; i < run.end; ++i) {
    const std::optional<LookAlike> other = word.LookAlikeAt(i);
    // A name may have an O that reads 0, and an I that reads 1.
    const bool are_alike = other && other->family == family;
    const bool is_figure = IsFigure(word.text[i]) && !are_alike;
    has_figure |= is_figure || (page.marked_zeros.are_most && word.characters[i].has_mark_within);
    if (other && other->family != kTwins) continue;
    if (IsOfClass(word.text[i], kSmallLetter)) return false;
    capitals += IsCapital(word.text[i]);
  }
  return has_figure && capitals >= (run.end - run.begin <= kShort ? 2 : 1);
}

// "A1", "B10" and "E101", as seats, rooms and roads have them, but also "Al" and "BIO": where all
// behind a capital may be figures, shapes tell as much as neighbours do. Only in narrow type, "NO"
// looks like N0.
bool MayBeShortCode(std::string_view run) {
  constexpr size_t kMostFigures = 4;
  const auto may_be_figure = [run](char character) {
    const std::optional<LookAlike> look = LookAlikeOf(character);
    if (look && look->family == kRounds && run.size() == 2) {
      return !IsKnownWord(std::string{run[0], FormsOf(kRounds)[1]});
    }
    return IsFigure(character) || (look && look->family != kTwins);
  };
  return run.size() > 1 && run.size() <= kMostFigures + 1 && IsCapital(run[0]) &&
         std::ranges::all_of(run.substr(1), may_be_figure);
}

// A code has no small letters, and most begin with all their letters: "K56100". Nothing else is
// known of it.
FormPrices PricesInCode(std::string_view forms, bool is_behind_figures) {
  constexpr float kSmall = 4, kBehindFigures = 3;
  FormPrices prices{};
  for (size_t form = 0; form < forms.size(); ++form) {
    if (IsOfClass(forms[form], kSmallLetter)) prices[form] = kSmall;
    if (is_behind_figures && !IsFigure(forms[form])) prices[form] += kBehindFigures;
  }
  return prices;
}

// From the first figure of the run on, all may be figures.
bool IsBehindFigures(const PageWord& word, const PageRun& run, size_t place) {
  const std::string_view text = word.TextOf(run);
  const auto first = std::ranges::find_if(text, IsFigure);
  return first < text.begin() + (place - run.begin) &&
         std::all_of(first, text.end(),
                     [](char character) { return IsFigure(character) || LookAlikeOf(character); });
}

// "м0розы", but not "О-10"
bool HasClearLetters(std::string_view run) {
  constexpr int kFewest = 2;
  int letters = 0;
  for (const char character : run) {
    if (LookAlikeOf(character)) continue;
    if (!IsOfClass(character, kLetterClass)) return false;
    ++letters;
  }
  return letters >= kFewest;
}

// Each of them with the next character, in each form that it may have.
Readings WithNext(const Readings& readings, const PageWord& word, const PageRun& run, size_t place,
                  const Page& page, std::string_view behind, char expected) {
  const size_t family = word.LookAlikeAt(place)->family;
  const FormPrices of_look = PricesOfLook(word, run, place, page, expected);
  std::string forms, plain;  // in its own alphabet, and as the network knows them
  for (size_t form = 0; form < kLookAlikes[family].size(); ++form) {
    if (of_look[form] == kImpossible) continue;
    forms += FormsOf(family)[form];
    plain += kLookAlikes[family][form];
  }
  const bool is_in_code = IsInCode(word, run, place, page);
  FormPrices of_context =
      is_in_code ? PricesInCode(plain, IsBehindFigures(word, run, place)) : FormPrices();
  // By itself, a marked ring is a zero, too. But "E.&.O.E." is often typed with zeros.
  const bool are_marks_telling = family == kRounds && page.marked_zeros.are_all &&
                                 (!word.characters[place].has_mark_within || word.text.size() == 1);
  const bool is_shape_telling =
      is_in_code || are_marks_telling || (place > run.begin && MayBeShortCode(word.TextOf(run)));
  const FormPrices of_shape = is_shape_telling
                                  ? PricesOfShape(word, place, plain, page.marked_zeros.are_most)
                                  : FormPrices();
  constexpr float kLowLetter = 6, kLetterInAmount = 6, kUnexpected = 7;
  const std::string_view before =
      std::string_view(readings[0].text).substr(0, kNeighbours + run.begin);
  const bool is_old_one = IsOldStyleOne(word, run, place, before, page.heights);
  const bool is_in_amount = LooksLikeAmount(word.text);
  // The network has only learnt languages that write an O as English does. But in the midst of a
  // word, a ring is a letter everywhere.
  const bool knows_context = !is_in_code && (forms == plain || HasClearLetters(word.TextOf(run)));
  Readings longer;
  for (const Reading& reading : readings) {
    if (knows_context) of_context = PricesOfContext(reading.text, plain, behind);
    for (size_t i = 0; i < forms.size(); ++i) {
      const float price = of_look[kLookAlikes[family].find(plain[i])] + of_context[i] +
                          of_shape[i] + PriceOfSeldom(reading.text, plain[i], behind) +
                          (plain[i] == 'O' ? PriceOfCapitalO(reading.text, forms[i], behind) : 0) +
                          (is_old_one && plain[i] != '1' ? kLowLetter : 0) +
                          (is_in_amount && !IsFigure(plain[i]) ? kLetterInAmount : 0) +
                          (expected != ' ' && !IsOfKind(plain[i], expected) ? kUnexpected : 0);
      longer.push_back({reading.text + forms[i], reading.price + price});
    }
  }
  return longer;
}

bool BeginsAsName(std::string_view word) {
  return word.size() > 1 && IsCapital(word[0]) && IsOfClass(word[1], kSmallLetter);
}

// Most words that no lexicon knows are names, the more so beside others: "Laura Iyer".
float PriceOfSmallWord(std::string_view run, bool is_by_name) {
  constexpr size_t kShortest = 3;
  constexpr float kUnknown = 1.5f, kByName = 4;
  if (run.size() < kShortest || run[0] != 'l' || IsKnownWord(run)) return 0;
  // "llums": others have many such words, but none like "llfracombe".
  constexpr std::string_view kConsonants = "bcdfghjklmnpqrstvwxz";
  const bool may_be_word = run[1] == 'l' && kConsonants.find(run[2]) == kConsonants.npos;
  if (may_be_word && !LanguageIsEnglish()) return 0;
  return is_by_name ? kByName : kUnknown;
}

// The cheapest reading of a word whose text begins there on the page.
std::string Judged(const PageWord& word, size_t begin, const Page& page,
                   const std::string& expected_kinds) {
  constexpr size_t kMostReadings = 8;
  constexpr float kLostWord = 2;
  const std::string_view text = page.text;
  Readings readings(1);
  readings[0].text = text.substr(begin - kNeighbours, kNeighbours);
  const std::string_view last = text.substr(text.rfind(' ', begin - 2) + 1);
  const std::string_view next = text.substr(begin + word.text.size() + 1);
  const bool is_by_name = BeginsAsName(last) || BeginsAsName(next);
  const bool is_rest = text[begin - 2] == '-';  // of a word that the last line began
  auto run = word.runs.begin();
  for (size_t place = 0; place < word.text.size(); ++place) {
    if (word.LookAlikeAt(place)) {
      const std::string_view behind = text.substr(begin + place + 1, kNeighbours);
      readings = WithNext(readings, word, *run, place, page, behind, expected_kinds[place]);
    } else {
      for (Reading& reading : readings) reading.text += word.text[place];
    }
    if (run != word.runs.end() && place + 1 == run->end) {
      const bool is_begin =
          run->begin == 0 ? !is_rest : run->begin == 1 && IsOfClass(word.text[0], kOpeningMark);
      for (Reading& reading : readings) {
        const std::string_view read = reading.text;
        const std::string_view meant = read.substr(kNeighbours + run->begin);
        // "IDA" may be the end of a postcode, whatever the lexicons know.
        const bool is_number = expected_kinds[run->begin] == '0';
        const float of_run = is_number ? 0 : PriceOfRun(meant);
        // "0pt" is as good as "Opt", and "A1" as "Al", though no lexicon knows them.
        const bool is_lost = !is_number && of_run >= 0 && !MayBeShortCode(word.TextOf(*run)) &&
                             LosesWord(word.TextOf(*run), meant);
        reading.price += of_run + (is_lost ? kLostWord : 0);
        if (is_begin) reading.price += PriceOfSmallWord(meant, is_by_name);
      }
      ++run;
    }
    std::ranges::sort(readings, {}, &Reading::price);
    if (readings.size() > kMostReadings) readings.resize(kMostReadings);
  }
  return readings[0].text.substr(kNeighbours);
}

bool HasLookAlike(const PageWord& word) {
  for (size_t place = 0; place < word.text.size(); ++place) {
    if (word.LookAlikeAt(place)) return true;
  }
  return false;
}

void SetSizes(PageWord& word, const TypeHeights& heights) {
  word.x_height = heights.XHeightOf(word);
  for (size_t place = 0; place < word.text.size(); ++place) {
    PageCharacter& character = word.characters[place];
    const std::optional<LookAlike> look = word.LookAlikeAt(place);
    if (!character.profile || !look || look->family == kTwins || word.x_height <= 0) continue;
    character.profile->back() =
        static_cast<float>(character.box.Height()) / static_cast<float>(word.x_height);
  }
}

// --- Bars and slashes ---

// A worn stroke may read as a bracket, which nothing has opened then. What closes a word stays.
bool IsLoneBracket(const EngineVector<PageWord>& words, size_t word, size_t place) {
  constexpr size_t kReach = 60;
  const std::string& own = words[word].text;
  if (own[place] != ']') return false;
  if (place > 0 && place + 1 == own.size() && !IsFigure(own[place - 1])) return false;
  std::string_view text = std::string_view(own).substr(0, place);
  for (size_t i = 0;; text = words[word - i].text) {
    const size_t bracket = text.find_last_of("[]");
    if (bracket != text.npos) return text[bracket] == ']';
    if (++i > std::min(word, kReach)) return true;
  }
}

void TellMarks(PageWords& page) {
  for (size_t i = 0; i < page.words.size(); ++i) {
    PageWord& word = page.words[i];
    bool is_selected = false;
    for (size_t place = 0; place < word.text.size(); ++place) {
      const PageCharacter& character = word.characters[place];
      const char read = word.text[place];
      const std::optional<LookAlike> look = LookAlikeOf(read);
      if (!character.profile || character.has_dot || (look && look->family != kStrokes)) continue;
      if (!std::exchange(is_selected, true)) SelectZoneLanguage(word.zone, word.box);
      const bool is_mark = read == '|' || read == '/';
      char meant = MarkShownAt(page.words, i, place);
      if (meant == '|' && !look && !is_mark) continue;  // a J hangs below the line, too
      if (meant == 0 && (is_mark || IsLoneBracket(page.words, i, place))) {
        meant = 'l';  // or another letter or figure, as is judged next
      }
      if (meant != 0 && meant != read) page.ReadAs(word, place, meant, "judge");
    }
  }
}

}  // namespace

void JudgeLookAlikes(PageWords& words, const PageAlphabet& alphabet) {
  TellMarks(words);
  const TypeHeights heights(words.words);
  for (PageWord& word : words.words) SetSizes(word, heights);
  const std::string blanks(kNeighbours, ' ');
  Page page{ProvenForms(alphabet), heights, MarkedZerosOf(words.words), blanks};
  for (const PageWord& word : words.words) page.text += word.text + ' ';
  page.text += blanks;
  size_t begin = blanks.size();
  for (size_t i = 0; i < words.words.size(); ++i) {
    PageWord& word = words.words[i];
    if (!word.is_final && HasLookAlike(word)) {
      SelectZoneLanguage(word.zone, word.box);
      std::string judged = Judged(word, begin, page, ExpectedKindsOf(words.words, i));
      for (size_t place = word.text.size(); place-- > 0;) {
        if (judged[place] == word.text[place]) continue;
        words.ReadAs(word, place, judged[place], "judge");
      }
      page.text.replace(begin, word.text.size(), word.text);  // for the next words
    }
    begin += word.text.size() + 1;
  }
}

}  // namespace dorvane
