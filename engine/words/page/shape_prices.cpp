#include "engine/words/page/shape_prices.h"

#include <algorithm>
#include <optional>

#include "engine/classify/text_characters.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// How much wider a character is than the figures of its word, which are as wide as a zero in nearly
// every type, while an O is wider; nothing without any but 1 and 0.
std::optional<float> WidthInFigures(const PageWord& word, size_t place) {
  EngineVector<int32_t> widths;
  for (size_t i = 0; i < word.text.size(); ++i) {
    const bool is_full = IsFigure(word.text[i]) && word.text[i] != '1' && word.text[i] != '0';
    if (is_full) widths.push_back(word.characters[i].box.Width());
  }
  if (widths.empty()) return std::nullopt;
  return static_cast<float>(word.characters[place].box.Width()) /
         static_cast<float>(Median(widths));
}

// By how much it's likelier an O than a zero; fitted, as all numbers here, to codes in twenty
// types.
float LeadOfCapitalO(const PageWord& word, size_t place, bool has_marked_zeros) {
  constexpr float kSure = 10;
  if (has_marked_zeros) return word.characters[place].has_mark_within ? -kSure : kSure;
  const Rect& box = word.characters[place].box;
  const float slimness = static_cast<float>(box.Width()) / static_cast<float>(box.Height());
  const std::optional<float> width = WidthInFigures(word, place);
  if (!width) return 53 * (slimness - 0.774f);
  return 1.25f + 45 * (slimness - 0.77f) + 37 * (*width - 1.2f);
}

// By how much it's likelier an I than a 1. The flag of a 1 reaches to the left alone, feet and
// serifs to both sides.
float LeadOfCapitalI(const PageCharacter& character) {
  const StrokeProfile& profile = *character.profile;
  const float flag = std::max({profile[0], profile[2], profile[4]}) -
                     std::max({profile[1], profile[3], profile[5]});
  const char read = character.guesses[0].reading;
  return (read == 'I' ? 6.9f : read == '1' ? 0.1f : 3) - 60 * flag;
}

}  // namespace

MarkedZeros MarkedZerosOf(const EngineVector<PageWord>& words) {
  constexpr int kMany = 10, kHardlyAny = 5;  // one of so many
  int marked = 0, plain = 0;
  for (const PageWord& word : words) {
    for (const PageRun& run : word.runs) {
      // An O that reads 0 in a word is no plain zero, and small print may fill a letter.
      if (!std::ranges::all_of(word.TextOf(run), IsFigure)) continue;
      for (size_t place = run.begin; place < run.end; ++place) {
        const bool is_marked = word.characters[place].has_mark_within;
        marked += is_marked;
        plain += !is_marked && word.text[place] == '0';
      }
    }
  }
  return {.are_most = marked > 0 && marked >= plain,
          .are_all = marked >= kMany && marked >= kHardlyAny * plain};
}

FormPrices PricesOfShape(const PageWord& word, size_t place, std::string_view forms,
                         bool has_marked_zeros) {
  constexpr float kMost = 5, kLeastOfOne = 3, kMostOfL = 3;
  FormPrices prices{};
  const PageCharacter& character = word.characters[place];
  const size_t family = word.LookAlikeAt(place)->family;
  if (!character.profile || family == kTwins) return prices;
  const float lead =
      family == kRounds ? LeadOfCapitalO(word, place, has_marked_zeros) : LeadOfCapitalI(character);
  for (size_t form = 0; form < forms.size(); ++form) {
    if (forms[form] == 'l') {  // its flag is smaller than that of a 1
      prices[form] = std::clamp(-lead - kLeastOfOne, 0.0f, kMostOfL);
      continue;
    }
    prices[form] = std::clamp(IsFigure(forms[form]) ? lead : -lead, 0.0f, kMost);
  }
  return prices;
}

}  // namespace dorvane
